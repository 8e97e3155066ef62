/*
 * Keeps a gizmo's components at a constant size on the screen, draws and picks them, and previews
 * the objects a drag moves. Drawing and picking first update the one scale that they share with
 * the bound. PickDepth leaves the best hit as the active sensor, which the highlight pass then
 * draws alone. PreviewLocation notes where an object stood before its first move, and
 * RestoreLocations returns it there.
 */
#include "engine/interaction/gizmos/LitGizmo.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/interaction/gizmos/LitGizmoDrawing.h"
#include "engine/interaction/gizmos/LitGizmoHandles.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitDC.h"

#include <cmath>

namespace {

void PlaceGizmoTarget(CLitDraw& object, const CLitLocation& location) {
    auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
    if (!group) return object.SetLocalLocation(location);
    const CLitVornic* const core = group->GetVornic();
    // Has to live until SetLocation is done, so that a preview sets no key.
    const LitUntrackedChange untracked(core ? core->GetKeyframer() : nullptr, false);
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    property->SetValue(location);
    group->SetLocation(property.get());
}

} // namespace

CLitGizmo::CLitGizmo(CLitKSelectionManager* manager)
    : m_pSelectionManager(manager),
      m_nSizeInPixels(CLitPreferences::GetInstance().GetGizmosSize()) {}

CLitGizmo::~CLitGizmo() = default;

CLitVornic* CLitGizmo::GetVornic() const {
    return m_pSelectionManager ? m_pSelectionManager->GetVornic() : nullptr;
}

// Components

void CLitGizmo::AddComponent(const LitRef<CLitGizmoHandle>& component) {
    if (component) m_components.push_back(component);
}

void CLitGizmo::ClearComponents() { m_components.clear(); }

void CLitGizmo::SetActiveSensor(CLitGizmoHandle* sensor) { m_activeSensor = sensor; }

void CLitGizmo::UpdateScreenScale(CLitDC* dc) {
    constexpr float NOTABLE_CHANGE = 0.2f;
    const auto projection = LitViewProjection::Of(dc ? dc->GetViewport() : nullptr);
    if (!projection) return;
    const float scale = projection->GetPixelLength(GetLocalFrame().GetOrigin()) *
                        float(m_nSizeInPixels) * dc->GetPixelRatio();
    // Written as a negation so that NaN is refused too. The last usable scale then stays in force.
    if (!(scale > 0) || !std::isfinite(scale)) return;
    // From a scale of 10, a new one of 11.5 is simply taken over, while 12.5 also invalidates the
    // bound.
    if (std::abs(scale - m_fScale) > NOTABLE_CHANGE * m_fScale) InvalidateBound();
    m_fScale = scale;
}

void CLitGizmo::ComputeBound() {
    m_bound = CLitBBox();
    for (const LitRef<CLitGizmoHandle>& component : m_components) {
        const CLitBBox box = component->GetTransformedBound();
        // Components are measured in units of the screen size: an edge at 1 lies at 10 when the
        // scale is 10.
        m_bound.Merge(CLitBBox(box.min * m_fScale, box.max * m_fScale));
    }
}

// Drawing and picking

void CLitGizmo::DrawContent(CLitDC* dc) {
    UpdateScreenScale(dc);
    // Works by its lifetime: it scales and sets up OpenGL for the components, and its destructor
    // undoes that on either way out.
    const LitGizmoDrawing drawing(m_fScale);
    if (m_activeSensor && dc->m_nPass == LIT_PASS_HIGHLIGHT) return m_activeSensor->Draw(dc);
    for (const LitRef<CLitGizmoHandle>& component : m_components)
        component->Draw(dc);
}

bool CLitGizmo::HitTest(CLitDC* dc, const CLitAxis* ray) {
    UpdateScreenScale(dc);
    // Called for its effect, not its result: a bound invalidated by the new scale is computed
    // again before the components are tested.
    GetBound();
    if (m_components.empty()) return CLitSensor::HitTest(dc, ray);
    const LitGizmoDrawing drawing(m_fScale);
    return std::ranges::any_of(m_components, [dc](const LitRef<CLitGizmoHandle>& component) {
        return component->HitTestInFrame(dc, nullptr);
    });
}

double CLitGizmo::PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) {
    UpdateScreenScale(dc);
    GetBound();
    if (m_components.empty()) return CLitSensor::PickDepth(dc, buffer, ray);
    const LitGizmoDrawing drawing(m_fScale);
    CLitGizmoHandle* best = nullptr;
    std::pair<bool, double> bestRank{true, -1};
    for (const LitRef<CLitGizmoHandle>& component : m_components) {
        // Pairs compare their first member first, and false sorts before true. An axis sensor at
        // depth 0.9 therefore beats another component at 0.2; depth decides only within a kind.
        const std::pair rank{!dynamic_cast<CLitSensAxis*>(component.get()),
                             component->PickDepthInFrame(dc, buffer, nullptr)};
        // A negative depth is a miss. On a tie the component added earlier wins, and without a hit
        // the result stays -1.
        if (rank.second < 0 || (best && rank >= bestRank)) continue;
        best = component.get();
        bestRank = rank;
    }
    const auto getId = [](const CLitGizmoHandle* handle) {
        return handle ? handle->m_nHandle : -1;
    };
    // Has to precede SetActiveSensor, which replaces the old handle. Comparing ids rather than
    // pointers lets a rebuilt component count as the same one.
    m_bActiveChanged = getId(best) != getId(m_activeSensor.get());
    SetActiveSensor(best);
    return bestRank.second;
}

bool CLitGizmo::IsSame(const CLitSensor* sensor) const {
    return sensor == this && !m_bActiveChanged;
}

// Preview

void CLitGizmo::PreviewLocation(CLitDraw& object, const CLitLocation& location) {
    // Does nothing for an object already in the map, so after previews at 3 and 5 an object that
    // began at 0 still returns to 0.
    m_savedLocations.try_emplace(LitRef<CLitDraw>(&object), object.GetLocalLocation());
    PlaceGizmoTarget(object, location);
}

void CLitGizmo::RestoreLocations() {
    if (m_savedLocations.empty()) return;
    // The member is empty before the first object moves, while the exchanged map keeps the objects
    // alive through the loop.
    for (const auto& [object, location] : std::exchange(m_savedLocations, {}))
        PlaceGizmoTarget(*object, location);
    PublishLocations();
}

void CLitGizmo::PublishLocations() const {
    CLitVornic* const core = GetVornic();
    if (!core || !core->GetSceneManager()) return;
    const LitUntrackedChange untracked(core->GetKeyframer(), false);
    core->GetSceneManager()->GetAssyRoot()->PublishChanges();
}
