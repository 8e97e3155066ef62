/*
 * Picks what lies under the pointer, keeps it in m_hover and tells observers when the active
 * sensor changes. UpdateHover copies the former hover, has UpdateHoverList and
 * UpdateHoveredDetails fill in the new one, compares the two for the redraw and then calls
 * NotifyHover. The first sensor of the list is the active one, and the highlighted actor and the
 * active gizmo are casts of it. Setting the sensors replaces the whole hover, so anchor, plane,
 * feature and axis have to be filled in afterwards.
 */
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/document/core/LitVornic.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"

// What lies under the pointer. It is picked once a move, and shown over the kept picture.

namespace {

constexpr int TOOL_TIP_DELAY = 500;

bool IsToolAtWork(const CLitVornic& core) {
    return core.GetQueryManager() && core.GetQueryManager()->HasActiveQuery();
}

/// Null unless the nearest of the selected cutting planes covers the actor in the area.
CLitActor* FindSelectedPlaneOver(CLitActor& actor, CLitViewport& viewport,
                                 const CLitSelection& selection, const QRect& area) {
    std::vector<CLitActor*> planes;
    for (const auto& plane : viewport.GetManager()->GetCuttingPlanes())
        if (selection.Contains(plane.get()) && plane->IsPickable() &&
            plane->GetVisibilityMode() == LIT_MODE_SHOWN)
            planes.push_back(plane.get());
    if (planes.empty()) return nullptr;
    // The pass may fail to start; then no plane counts as covering the actor.
    LitPickPass pass(viewport, area);
    if (!pass) return nullptr;
    // A face may lie in the plane that was made on it.
    constexpr double SAME_DEPTH = 1e-5;
    // Smaller depths are nearer. With the actor at 0.5 the limit is 0.50001: a plane at 0.500005
    // still covers it and one at 0.6 doesn't. A further plane at 0.3 then takes over and lowers
    // the limit to 0.3.
    double nearest = pass.GetDepth(actor) + SAME_DEPTH;
    CLitActor* cover = nullptr;
    for (CLitActor* const plane : planes) {
        const double depth = pass.GetDepth(*plane);
        // A depth of zero or less is no hit. At equal depths the later plane wins, as only a
        // greater depth is skipped.
        if (depth <= 0 || depth > nearest) continue;
        cover = plane;
        nearest = depth;
    }
    return cover;
}

} // namespace

// Marks the table row under the pixel and shows the parts that belong to it. Without a pixel, or
// when the table isn't the highlighted actor, the point stays empty and the table is asked to
// update with no position.
void UpdateBomRowHover(CLitKSelectionManager& selections, CLitViewport& viewport,
                       const std::optional<QPoint>& pixel) {
    CLitVectorImageBOM* const table = FindBomTable(viewport.GetVornic());
    if (!table) return;
    std::optional<QPointF> point;
    // The mapping leads from the drawable to the viewport, so its inverse takes the pixel into the
    // table's own coordinates.
    if (pixel && selections.GetHighlightedActor() == table)
        point = table->GetDrawable()->GetMapping(&viewport).inverted().map(QPointF(*pixel));
    const bool changed = table->UpdateRowHighlight(point);
    // A table that is written anew forgets its row, but not the row's parts.
    if (!changed && table->GetHighlightedRow()) return;
    selections.SetBomRowObjects(table->CollectRowObjects());
    if (changed) viewport.Redraw(LIT_REDRAW_REPAINT);
}

bool CLitKSelectionManager::IsHighlightEnabled() const {
    // An active query or feature picking highlights even if the preference is off, the highlight
    // is locked or a pause is set. Otherwise those three all have to allow it.
    return m_pVornic && (IsToolAtWork(*m_pVornic) || IsFeaturePicking() ||
                         (CLitPreferences::GetInstance().GetHighLighting() && !m_bLockHighlight &&
                          m_highlightPauses.none()));
}

bool CLitKSelectionManager::AreToolTipsWanted() const {
    return m_pVornic && !IsToolAtWork(*m_pVornic) && !IsFeaturePicking() &&
           CLitPreferences::GetInstance().GetToolTip();
}

CLitSensor* CLitKSelectionManager::GetActiveSensor() const {
    const auto& sensors = m_interaction->m_hover.m_sensors;
    return sensors.empty() ? nullptr : sensors.front().get();
}

CLitActor* CLitKSelectionManager::GetHighlightedActor() const {
    return dynamic_cast<CLitActor*>(GetActiveSensor());
}

CLitGizmo* CLitKSelectionManager::GetActiveGizmo() const {
    // With gizmos switched off in the preferences this is null even while a gizmo is the active
    // sensor.
    if (!CLitPreferences::GetInstance().GetGizmos()) return nullptr;
    return dynamic_cast<CLitGizmo*>(GetActiveSensor());
}

CLitKSelectionManager::Sensors CLitKSelectionManager::GetHoveredSensors() const {
    Sensors sensors;
    for (const LitRef<CLitSensor>& sensor : m_interaction->m_hover.m_sensors)
        sensors.push_back(sensor.get());
    return sensors;
}

void CLitKSelectionManager::SetHoveredSensors(const Sensors& sensors) {
    // During an anchor drag and in redline mode an empty pick leaves the former hover as it is. A
    // pick that found something still replaces it.
    if (sensors.empty() && (m_interaction->m_anchorDrag || m_bRedlineMode)) return;
    // Starting from a fresh hover drops the former anchor, plane, feature and axis along with the
    // sensors.
    LitHover hover;
    hover.m_sensors.assign(sensors.begin(), sensors.end());
    if (!sensors.empty() && sensors.front()->HasHoverZones())
        hover.m_nPart = sensors.front()->GetHoverZone();
    m_interaction->m_hover = std::move(hover);
}

void CLitKSelectionManager::SetHoveredSensor(CLitSensor* sensor) {
    SetHoveredSensors(sensor ? Sensors{sensor} : Sensors{});
}

void CLitKSelectionManager::DropHover() {
    // The row mark is cleared first, even when no sensor is hovered and the method returns below.
    if (CLitViewport* const viewport = GetViewport()) UpdateBomRowHover(*this, *viewport, {});
    // The reference keeps the sensor alive after the hover lets go of it, until NotifyHover has
    // named it to the observers. The hover has to be empty by then, or NotifyHover would see no
    // change.
    const LitRef<CLitSensor> former = GetActiveSensor();
    if (!former) return;
    m_interaction->m_hover = {};
    HideToolTip();
    RedrawAll(LIT_REDRAW_REPAINT);
    NotifyHover(former.get());
}

std::int32_t CLitKSelectionManager::GetHoveredPart() const {
    return m_interaction->m_hover.m_nPart;
}

CLitAnchor* CLitKSelectionManager::GetHoveredAnchor() const {
    return m_interaction->m_hover.m_anchor.get();
}

CLitCurve* CLitKSelectionManager::GetHoveredFeature() const {
    return m_interaction->m_hover.m_feature.get();
}

const CLitAxis* CLitKSelectionManager::GetHoveredAxis() const {
    const std::optional<CLitAxis>& axis = m_interaction->m_hover.m_axis;
    return axis ? &*axis : nullptr;
}

CLitKSelectionManager::Groups CLitKSelectionManager::GetBomRowObjects() const {
    Groups objects;
    for (const LitRef<CLitKAssyGroup>& object : m_interaction->m_bomRowObjects)
        objects.push_back(object.get());
    return objects;
}

void CLitKSelectionManager::SetBomRowObjects(const Groups& objects) {
    // The order counts too: the same objects in another order are taken as a change and redrawn.
    if (objects == GetBomRowObjects()) return;
    m_interaction->m_bomRowObjects.assign(objects.begin(), objects.end());
    RedrawAll(LIT_REDRAW_REPAINT);
}

// The handles of the selected object come before whatever lies in front of them.
void CLitKSelectionManager::UpdateHoverList(const QPoint& point, bool linksOnly) {
    CLitKAssyGroup* const selected = GetSingleSelectedGroup();
    if (selected && AreHandlesSeen(*selected) &&
        (selected->IsPickable() || selected->IsScreenPicked()))
        if (CLitAnchor* const anchor = PickAnchor(*selected, GetAnchorPickArea(point))) {
            // This has to come before the anchor is stored, because it replaces the whole hover.
            SetHoveredSensor(selected);
            m_interaction->m_hover.m_anchor = anchor;
            return;
        }
    // Redlining picks a single pixel instead of the usual area around the pointer.
    const QRect area = m_bRedlineMode ? QRect(point, QSize(1, 1)) : GetPickArea(point);
    SetHoveredSensors(PickSensors(area, linksOnly, false));
    UpdateHoveredDetails(point);
}

void CLitKSelectionManager::UpdateHoveredDetails(const QPoint& point) {
    CLitActor* const actor = GetHighlightedActor();
    if (!actor || IsPassedOver(*actor)) return;
    LitHover& hover = m_interaction->m_hover;
    // An anchor shuts out the rest: with one found, neither a covering plane nor a feature or axis
    // is looked for.
    hover.m_anchor = PickAnchor(*actor, GetAnchorPickArea(point));
    if (!hover.m_anchor && !actor->IsMouseDraggable() && m_nDragMode == LitDragMode::LIT_NORMAL)
        hover.m_plane =
            FindSelectedPlaneOver(*actor, *GetViewport(), *GetSelection(), GetPickArea(point));
    if (hover.m_anchor || !IsFeaturePicking() || !GetConstraintServer()) return;
    hover.m_feature = LitRef(PickDrawable(*actor, GetPickArea(point)).get());
    // The axis is the fallback for a spot where no feature was picked.
    if (!hover.m_feature) hover.m_axis = GetSurfaceAxis(*actor, point);
}

CLitSensor* CLitKSelectionManager::UpdateHover(const QPoint& point, bool redraw, bool linksOnly) {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return nullptr;
    // This copy also holds references to the former sensors, which keeps the plain pointer below
    // valid until NotifyHover has used it.
    const LitHover former = m_interaction->m_hover;
    CLitSensor* const formerSensor = GetActiveSensor();
    UpdateHoverList(point, linksOnly);

    const LitHover& hover = m_interaction->m_hover;
    const CLitSensor* const sensor = GetActiveSensor();
    // An axis moves with the pointer.
    const bool changed = hover.m_sensors != former.m_sensors ||
                         (sensor && !sensor->IsSame(formerSensor)) ||
                         hover.m_nPart != former.m_nPart || hover.m_anchor != former.m_anchor ||
                         hover.m_feature != former.m_feature || hover.m_axis || former.m_axis;
    // Hiding also stops the timer, so each move starts the tool tip delay anew.
    HideToolTip();
    if (sensor && AreToolTipsWanted())
        viewport->SetTimer(CLitViewport::LIT_TIMER_TOOLTIP, TOOL_TIP_DELAY);
    if (changed && redraw) RedrawAll(LIT_REDRAW_REPAINT);
    // Observers are told even if the caller asked for no redraw.
    NotifyHover(formerSensor);
    // Asked again rather than taken from above, since observers have run in between and may have
    // changed the hover.
    return GetActiveSensor();
}

void CLitKSelectionManager::NotifyHover(CLitSensor* former) {
    // Held by reference because the observers of the lost highlight run before this sensor is
    // announced.
    const LitRef<CLitSensor> active = GetActiveSensor();
    if (active == former) return;
    // A null former sensor, or one that is no CLitModifiable, fails the cast and sends nothing.
    // The loss is sent before the gain.
    if (auto* const object = dynamic_cast<CLitModifiable*>(former))
        Send(&CLitIObsSelection::OnHighlightLost, this, object);
    if (auto* const object = dynamic_cast<CLitModifiable*>(active.get()))
        Send(&CLitIObsSelection::OnHighlightGained, this, object);
}

void CLitKSelectionManager::HideToolTip() {
    if (CLitViewport* const viewport = GetViewport())
        viewport->KillTimer(CLitViewport::LIT_TIMER_TOOLTIP);
    // The redraw is needed only if a tip was on screen; otherwise stopping the timer is enough.
    if (std::exchange(m_interaction->m_bToolTipShown, false)) RedrawAll(LIT_REDRAW_REPAINT);
}
