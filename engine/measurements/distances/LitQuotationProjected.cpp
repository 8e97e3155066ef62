/*
 * Measures a chain of points in its own XY plane, or only along its x axis, and lets the mouse
 * shift each dimension. FollowAnchors turns the anchors into stations, GetDimension derives the
 * geometry from two neighbouring stations, and drawing, components, bounds and dragging all build
 * on that result. The actor's local x axis doubles as the projection axis, so a change of location
 * can change the axis, and the other way round. A drag needs its calls in order: PickDepth notes
 * the segment, OnMouseDown takes it over, and OnMouseUp commits the changed settings anchor.
 */
#include "engine/measurements/distances/LitQuotationProjected.h"

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/base/LitMeasureComponents.h"
#include "engine/measurements/base/LitMeasureGLPainter.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <QScopedValueRollback>

#include <span>

namespace {

// Tolerance for a dimension without any way and for a projection axis parallel to the z axis.
constexpr float NO_EXTENT = 1e-7f;
/// By CLitQuotationProjected::Axis, from X_AXIS on.
constexpr sglVec3f PROJECTION_AXES[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

const LitMeasurementRegistrar<CLitQuotationProjected> s_projectedRegistrar{
    "CLitQuotationProjected"};

/// The points, then the settings of their dimensions.
std::vector<CLitAnchor*> ListChainAnchors(const CLitActor& chain) {
    std::vector<CLitAnchor*> anchors;
    chain.GetAnchors(anchors);
    // The order of the remaining anchors is kept, and callers rely on it: of six anchors, 0 to 2
    // are points and 3 to 5 are settings, so point i belongs with anchor 3 + i.
    std::erase_if(anchors, [](const CLitAnchor* anchor) { return IsControlAnchor(anchor->m_nId); });
    return anchors;
}

} // namespace

// The drawable

void CLitDrawQuotationProjected::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotation::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationProjected*>(&source)) {
        m_stations = other->m_stations;
        m_bProjected = other->m_bProjected;
    }
}

std::optional<CLitDrawQuotationProjected::Dimension>
CLitDrawQuotationProjected::GetDimension(std::size_t index) const {
    // Written as a sum because size() - 1 would wrap around for an empty chain. Three stations
    // give dimensions 0 and 1.
    if (index + 1 >= m_stations.size()) return {};
    const Station &station = m_stations[index], &next = m_stations[index + 1];
    if (station.m_bLost || next.m_bLost) return {};
    LitSpan feet{station.m_point, next.m_point};
    // For points (0,3,0) and (4,5,2) with height 1.5 and position 0.5, projection gives the feet
    // (0,0,0) and (4,0,2), a line from (0,0,1.5) to (4,0,1.5) and the label at (2,0,1.5). Without
    // it the way would be (4,2,0).
    if (m_bProjected) feet.m_from.y = feet.m_to.y = 0;
    const sglVec3f way{feet.m_to.x - feet.m_from.x, feet.m_to.y - feet.m_from.y, 0};
    // Holds for points that differ only in z and, in a projected chain, also for those that differ
    // only in y. Dragging divides by the squared length of the way and relies on this.
    if (way.equals({}, NO_EXTENT)) return {};
    const sglVec3f start = feet.m_from + sglVec3f{0, 0, station.m_fHeight};
    return Dimension{feet, {start, start + way}, start + way * station.m_fPosition};
}

CLitDrawDimension* CLitDrawQuotationProjected::UpdateDimension(std::size_t index) {
    const std::optional<Dimension> dimension = GetDimension(index);
    if (!dimension || !m_pVornic || !m_pVornic->GetUnitManager()) return nullptr;
    // Has to come before the reference is taken, since resizing can move the elements. Drawables
    // of remaining indices are reused, those beyond the chain's end are released.
    m_dimensions.resize(m_stations.size());
    LitRef<CLitDrawDimension>& drawable = m_dimensions[index];
    if (!drawable) drawable = LitMake<CLitDrawDimension>();
    drawable->TakeLook(*this);
    drawable->m_nAlignment = LIT_ALIGN_FREE_3D;
    drawable->SetTextPosition(dimension->m_label);
    drawable->m_line = {dimension->m_feet, dimension->m_ends,
                        dimension->m_feet.m_to == dimension->m_ends.m_to};
    const CLitUnitManager& units = *m_pVornic->GetUnitManager();
    // The value is taken from the level line, not from the feet, so a difference in height doesn't
    // count: feet (0,0,0) and (4,0,2) give 4, not 4.47.
    drawable->m_shown = ComposeMeasureLabel(*drawable, FormatMeasure(units, dimension->m_ends),
                                            units.GetLengthUnit());
    return drawable.get();
}

void CLitDrawQuotationProjected::Paint(LitMeasurePainter& painter) const {
    if (!m_bProjected || m_stations.size() < 2) return;
    for (const Station& station : m_stations) {
        if (station.m_bLost) continue;
        const sglVec3f& point = station.m_point;
        // Ends at y = 0 with x and z unchanged, which is the foot that GetDimension uses in a
        // projected chain.
        painter.Line(point, {point.x, 0, point.z},
                     {.m_color = {16, 16, 16},
                      .m_fWidth = 1,
                      .m_nStipple = LitMarkLook::DASHED,
                      .m_output = LitMarkLook::DIMENSION_LINE});
        painter.Dot(point, LIT_ATTACH_MODEL, LIT_COMPONENT_FOOT);
    }
}

void CLitDrawQuotationProjected::DrawContent(const LitLabelView& view) {
    const std::optional<LitLabelLayout> layout = ComputeLayout(view);
    // The projection lines are left out while a single dimension is drawn for picking; otherwise a
    // hit on them would count as a hit on that dimension.
    if (layout && !m_drawnDimension && s_eRound != LitLabelRound::LIT_TEXTS) {
        LitMeasureGLPainter painter(*this, *layout);
        Paint(painter);
    }
    for (std::size_t i = 0; i < m_stations.size(); ++i) {
        // Without a chosen dimension value_or returns i itself, so none is skipped; with 2 chosen,
        // only index 2 gets through.
        if (m_drawnDimension.value_or(i) != i) continue;
        if (CLitDrawDimension* const dimension = UpdateDimension(i)) dimension->draw({});
    }
}

void CLitDrawQuotationProjected::AppendComponents(std::vector<FramedComponent>& list,
                                                  const CLitViewport* viewport) {
    if (const std::optional<LitWindowLabel> layout = LayOutInWindow(viewport)) {
        LitMeasureComponents painter(list, *this, *layout);
        Paint(painter);
    }
    // Outside the condition above: the dimensions are added even if the chain itself has no layout
    // in the window.
    for (std::size_t i = 0; i < m_stations.size(); ++i)
        if (CLitDrawDimension* const dimension = UpdateDimension(i))
            dimension->AppendComponents(list, viewport);
}

void CLitDrawQuotationProjected::computeBound() {
    CLitBBox bound;
    for (std::size_t i = 0; i < m_stations.size(); ++i) {
        if (!m_stations[i].m_bLost) bound.ExtendBy(m_stations[i].m_point);
        // The label is included separately because its position isn't limited to the range from 0
        // to 1, so it can lie beyond the ends of the line.
        if (const std::optional<Dimension> dimension = GetDimension(i))
            for (const sglVec3f& point :
                 {dimension->m_ends.m_from, dimension->m_ends.m_to, dimension->m_label})
                bound.ExtendBy(point);
    }
    m_bound = bound;
    clearBoundDirty();
}

// The actor

void CLitQuotationProjected::FollowAnchors() {
    Drawable* const drawable = GetDrawable();
    if (!drawable) return;
    const std::vector<CLitAnchor*> anchors = ListChainAnchors(*this);
    const std::size_t count = anchors.size() / 2;
    drawable->m_stations.clear();
    const sglVec3d origin(GetWorldFrame().GetOrigin());
    for (std::size_t i = 0; i < count; ++i) {
        const sglVec3f settings = anchors[count + i]->GetOrigin();
        // The difference is formed in double precision and only then narrowed. Near 1000000
        // neighbouring floats are 0.0625 apart, so small distances would be lost. As the origin is
        // already subtracted, the rest is turned as a vector, not as a point.
        drawable->m_stations.push_back(
            {GetWorldFrame().VectorToLocal(sglVec3f(FindWorldPoint(*anchors[i]) - origin)),
             settings.z, settings.x, LacksOwner(*anchors[i])});
    }
}

void CLitQuotationProjected::SetLocation(CLitPropLocation* property) {
    if (!property) return;
    // Read before the location changes, because the axis is derived from the local frame. Turning
    // an X_AXIS chain by 30 degrees about z makes it USER_AXIS; an unprojected chain stays at
    // NO_AXIS.
    const std::uint32_t former = GetProjectionAxis();
    SetLocalLocation(property->GetValue());
    OnGeometryChanged();
    // Otherwise a document that is opened would turn it back.
    if (GetProjectionAxis() != former && m_pVornic && LitIsEditing(*m_pVornic))
        ChangeValue<CLitPropEnum>(u"Projection.Axis", GetProjectionAxis());
}

// It measures in its own coordinates, which therefore keep their scale.
bool CLitQuotationProjected::MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const {
    if (auto* const stored = dynamic_cast<CLitPropAnchor*>(&value)) {
        const std::vector<CLitAnchor*> anchors = ListChainAnchors(*this);
        const auto settings = std::span(anchors).subspan(anchors.size() / 2);
        if (std::ranges::count(settings, stored->GetValue().m_nId, &CLitAnchor::m_nId)) {
            CLitAnchor3D scaled = stored->GetValue();
            const sglVec3f values = scaled.GetOrigin();
            // Only the height is a length; x is a share of the way and stays. A place that scales
            // by 2 turns height 1.5 into 3 and leaves position 0.5. The factor comes from the
            // first column alone.
            scaled.SetOrigin({values.x, values.y, values.z * place.column(0).length()});
            stored->SetValue(scaled);
            return true;
        }
    }
    return MovePlace(value, place, value.GetID() == GetLocationId());
}

bool CLitQuotationProjected::IsPointAnchor(std::int32_t id) const {
    const auto& anchors = GetAnchorMap();
    const auto count = std::ranges::count_if(
        anchors, [](const auto& entry) { return !IsControlAnchor(entry.first); });
    // Goes by the position in the map, so the points must come before all other entries, control
    // anchors included. An unknown id yields the end, whose distance is never below half the
    // count.
    return std::distance(anchors.begin(), anchors.find(id)) < count / 2;
}

std::uint32_t CLitQuotationProjected::GetProjectionAxis() const {
    if (!GetDrawable() || !GetDrawable()->m_bProjected) return NO_AXIS;
    // The comparison is exact. If no axis matches, find returns the end, index 3, and X_AXIS + 3
    // is USER_AXIS; the array must therefore keep the order of the enum.
    const auto axis = std::ranges::find(PROJECTION_AXES, GetLocalFrame().GetXAxis());
    return X_AXIS + std::uint32_t(axis - std::begin(PROJECTION_AXES));
}

void CLitQuotationProjected::SetProjectionAxis(std::uint32_t axis) {
    if (!GetDrawable() || axis > USER_AXIS) return;
    // Must be determined before m_bProjected changes, since GetProjectionAxis reads it.
    const bool isNew = axis != GetProjectionAxis();
    // What is measured is the same at all times and in all views.
    const LitEditsSettings choice;
    GetDrawable()->m_bProjected = axis != NO_AXIS;
    // USER_AXIS projects along the x axis that the actor has at present, so the frame isn't
    // touched.
    if (axis != NO_AXIS && axis != USER_AXIS) {
        const sglVec3f &x = PROJECTION_AXES[axis - X_AXIS], z = GetLocalFrame().GetZAxis();
        CLitFrame frame;
        // The present z axis is kept where possible. If it is parallel to the new x axis, as for
        // Z_AXIS on a chain that isn't tilted, the two can't span a frame and x alone decides.
        if (x.cross(z).equals({}, NO_EXTENT))
            frame.SetFromOriginAndXAxis(GetLocalFrame().GetOrigin(), x);
        else
            frame.SetFromXAndZAxes(GetLocalFrame().GetOrigin(), x, z);
        CLitLocation location = GetLocalLocation();
        location.SetFrame(frame, true);
        if (!frame.IsNear(GetLocalFrame()))
            ChangeValue<CLitPropLocation>(u"Actor.Location", location);
    }
    OnGeometryChanged();
    // Stores what the frame now says rather than the argument: USER_AXIS chosen while x already
    // points along (0,1,0) is stored as Y_AXIS.
    if (isNew && m_pVornic && LitIsEditing(*m_pVornic))
        ChangeValue<CLitPropEnum>(u"Projection.Axis", GetProjectionAxis());
}

const CLitQuotation::Table& CLitQuotationProjected::GetMeasureProperties() const {
    static const auto s_table = [] {
        constexpr std::int32_t AXIS_PROJECTION = 11755;
        Table table;
        LitQuotationRows::AddDimensionLine(table);
        table.Add(
            MakeChoicePrototype(u"Projection.Axis",
                                {.m_nLabel = AXIS_PROJECTION, .m_nOff = LIT_PROP_ANIMATABLE},
                                {10628, 11089, 11090, 11091, 11088}),
            [](CLitQuotation& chain) {
                return dynamic_cast<CLitQuotationProjected&>(chain).GetProjectionAxis();
            },
            [](CLitQuotation& chain, std::uint32_t axis) {
                dynamic_cast<CLitQuotationProjected&>(chain).SetProjectionAxis(axis);
            });
        return table;
    }();
    return s_table;
}

void CLitQuotationProjected::GetModifiers(CLitModifierList& list, bool all) {
    // The base fills the list first; only then is there something to remove.
    CLitQuotation::GetModifiers(list, all);
    // The chain has no label of its own that these could apply to.
    RemoveModifiers(list, {u"Text.String", u"Text.Callout2D", u"Text.CalloutAlignment", u"Link",
                           u"Link.Resource.Pack"});
}

// Mouse

double CLitQuotationProjected::PickDepth(CLitDC* dc, const std::uint32_t* buffer,
                                         const CLitAxis* ray) {
    // Forgets the former hit, so that a press after a miss doesn't drag anything.
    m_pickedSegment.reset();
    Drawable* const drawable = GetDrawable();
    for (std::size_t i = 0; drawable && i + 1 < drawable->m_stations.size(); ++i) {
        // Draws one dimension per pass, which tells whose hit it is. The rollback restores the
        // full drawing after each pass, also on the early return.
        const QScopedValueRollback only(drawable->m_drawnDimension, std::optional(i));
        const double depth = CLitActorComposite::PickDepth(dc, buffer, ray);
        if (depth < 0) continue;
        m_pickedSegment = i;
        return depth;
    }
    return -1;
}

bool CLitQuotationProjected::OnMouseDown(CLitViewport*, const QPoint&) {
    // A copy of its own, so that picking during the drag can't switch to another dimension.
    m_draggedSegment = m_pickedSegment;
    if (!m_draggedSegment) return false;
    m_drag.Begin();
    return true;
}

void CLitQuotationProjected::OnMouseMove(CLitViewport* viewport, const QPoint& press,
                                         const QPoint& current) {
    if (viewport && m_drag.IsActive()) DragDimension(*viewport, press, current);
}

void CLitQuotationProjected::OnMouseUp(CLitViewport* viewport, const QPoint& press,
                                       const QPoint& release, CLitPropertyMap* changes) {
    if (!viewport || !changes || !m_drag.IsActive()) return m_drag.Cancel();
    // Applies the release position once more, as the last move may have been reported elsewhere.
    DragDimension(*viewport, press, release);
    m_drag.CommitTo(*changes);
}

void CLitQuotationProjected::DragDimension(const CLitViewport& viewport, const QPoint& press,
                                           const QPoint& current) {
    // Back to the state at the press: the shift is always computed from there, so successive moves
    // don't add up.
    m_drag.Restore();
    const auto dimension = GetDrawable() && m_draggedSegment
                               ? GetDrawable()->GetDimension(*m_draggedSegment)
                               : std::nullopt;
    if (!dimension) return;
    const sglVec3f way = dimension->m_ends.m_to - dimension->m_ends.m_from;
    const CLitFrame& frame = GetWorldFrame();
    const sglVec3f label = frame.PointToGlobal(dimension->m_label);
    const sglVec3f along = frame.VectorToGlobal(way), up = frame.VectorToGlobal({0, 0, 1});
    // Of an upright plane that nearly looks like a line, the pointer says only one coordinate.
    constexpr float EDGE_ON = 0.25f, ACROSS = 0.7f;
    const bool isEdgeOn = IsSeenEdgeOn(viewport, label, along.cross(up), EDGE_ON);
    // When the plane is seen edge-on, the pointer follows the direction that shows better: along
    // the dimension when looking from above, up when looking along the dimension.
    const sglVec3f& seen = IsSeenEdgeOn(viewport, label, along, ACROSS) ? along : up;
    const auto pointAt = [&](const QPoint& pixel) {
        const CLitAxis ray = viewport.GetPickAxis(pixel);
        return frame.PointToLocal(isEdgeOn
                                      ? FindPointOnAxis(viewport, ray, label, seen, 0)
                                      : FindPointOnPlane(viewport, ray, label, along.cross(up)));
    };
    // The difference of two points found in the same way, so the label doesn't jump to the pointer
    // when it is grabbed off its centre.
    const sglVec3f moved = pointAt(current) - pointAt(press);
    const std::vector<CLitAnchor*> anchors = ListChainAnchors(*this);
    const LitRef<CLitAnchor> settings = LitClone(*anchors[anchors.size() / 2 + *m_draggedSegment]);
    // Converts the shift into a share of the way: with way (4,0,0) and a shift of (1,0,0.5), x
    // grows by 4/16 = 0.25 and the height by 0.5. The clone is changed, and MoveAnchor receives
    // the result.
    settings->Translate({moved.dot(way) / way.dot(way), 0, moved.z});
    MoveAnchor(LitMake<CLitPropAnchor>(*settings).get());
}
