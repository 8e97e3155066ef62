/*
 * Keeps a redline arrow's anchors, its size handles and the values in its drawable in step. Saved
 * anchors determine the placement, while the handles are derived from the drawable and put back
 * after each change. A drag therefore splits in two: a saved anchor moves the arrow, and a handle
 * changes sizes in the drawable, after which placement and handles are computed again. Grabbing a
 * barb or head handle first records the proportion of thickness to head that later steps of the
 * drag use. What differs between kinds is left to virtual methods.
 */
#include "engine/annotations/arrows/LitRLArrow.h"

#include "engine/annotations/arrows/LitDrawRLArrow.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"

#include <cmath>

CLitRLArrow::CLitRLArrow(CLitVornic* core, std::initializer_list<std::int32_t> handles)
    : CLitRedline(core) {
    m_bPickWithoutBound = true; // until it has another size than in pixels
    std::vector<std::int32_t> ids(handles);
    // Counts through the ids from 5 to 9, so the enumerators of the common handles have to stay
    // consecutive.
    for (std::int32_t id = HANDLE_SECOND_BARB; id <= HANDLE_SIZE; ++id)
        ids.push_back(id);
    for (const std::int32_t id : ids) {
        const auto handle = LitMake<CLitAnchor3D>();
        handle->m_nId = id;
        handle->m_bDraggable = true;
        // DragHandle tells the two sorts apart by this flag: an anchor that isn't saved changes a
        // size and not the placement.
        handle->m_bSaved = false;
        CLitRedline::AddAnchor(handle.get());
    }
}

void CLitRLArrow::CopyFrom(const CLitModifiable& source) {
    CLitRedline::CopyFrom(source);
    // Values that are copied one by one limit each other.
    const auto* const other = dynamic_cast<const CLitRLArrow*>(&source);
    if (!other || !other->GetArrowDrawable() || !GetArrowDrawable()) return;
    // The drawable is copied as a whole after the base has done its part, so its final values
    // don't depend on the order of setters. The handles are then placed from these values.
    GetArrowDrawable()->CopyFrom(*other->GetArrowDrawable());
    OnShapeChanged();
}

CLitDrawRLArrow* CLitRLArrow::GetArrowDrawable() const { return FindDrawable<CLitDrawRLArrow>(); }

bool CLitRLArrow::IsArrowMarked() const {
    return GetArrowDrawable() && GetArrowDrawable()->m_bOldVersion;
}

bool CLitRLArrow::IsWorldSized() const {
    return GetArrowDrawable() && GetArrowDrawable()->m_nAspectRatio == LIT_SIZING_WORLD;
}

CLitBBox CLitRLArrow::GetSeenBound(const CLitViewport& viewport) {
    CLitBBox box = GetWorldBound();
    const CLitDrawRLArrow* const arrow = GetArrowDrawable();
    const auto projection = LitViewProjection::Of(&viewport);
    if (!arrow || !projection || arrow->m_nAspectRatio != LIT_SIZING_ABSOLUTE || box.isEmpty())
        return box;
    // One pixel length, taken at the arrow's origin, serves for the whole arrow. The ratio turns
    // it into the length of a pixel of an ordinary screen, which GetSizes expects.
    const double pixel =
        projection->GetPixelLength(GetWorldFrame().GetOrigin()) * viewport.GetPixelRatio();
    const CLitDrawRLArrow::Sizes sizes = arrow->GetSizes(float(pixel));
    // The diagonal from the middle of a head's base to its far corner covers a head pointing in
    // any direction. A length of 80 and a half width of 40 add about 89.4 on every side.
    box.Inflate(std::hypot(sizes.m_fHeadLength, sizes.m_fHeadHalfWidth));
    return box;
}

CLitColor CLitRLArrow::GetMarkColor() const {
    return GetArrowDrawable() ? GetArrowDrawable()->m_fillColor : CLitColor();
}

void CLitRLArrow::SetMarkColor(const CLitColor& color) {
    if (CLitDrawRLArrow* const arrow = GetArrowDrawable()) arrow->m_fillColor = color;
}

void CLitRLArrow::GetFramedComponents(std::vector<FramedComponent>& list) {
    if (const CLitDrawRLArrow* const arrow = GetArrowDrawable()) list.push_back({LitClone(*arrow)});
}

// Handles

void CLitRLArrow::UpdateFromAnchors() {
    const CLitDrawRLArrow* const arrow = GetArrowDrawable();
    if (!arrow || AwaitsParts()) return;
    // The order matters: the anchors may change location and size, and the handles are placed from
    // both.
    PlaceFromAnchors();
    PlaceHandles(*arrow);
}

void CLitRLArrow::OnShapeChanged() {
    CLitRedline::OnShapeChanged();
    const CLitDrawRLArrow* const arrow = GetArrowDrawable();
    if (!arrow) return;
    // The bound knows nothing of sizes in pixels.
    m_bPickWithoutBound = arrow->m_nAspectRatio == LIT_SIZING_ABSOLUTE;
    PlaceHandles(*arrow);
}

void CLitRLArrow::DrawAnchors(CLitDC* dc) {
    // Some of them depend on the camera.
    if (const CLitDrawRLArrow* const arrow = GetArrowDrawable()) PlaceHandles(*arrow);
    CLitRedline::DrawAnchors(dc);
}

void CLitRLArrow::PlaceHandle(std::int32_t id, const CLitFrame& frame, const sglVec3f& point,
                              float turn) {
    CLitAnchor* const handle = FindAnchor(id);
    if (!handle) return;
    // Only the frame part of the anchor is assigned; its id, visibility and flags stay. A turn of
    // a quarter circle puts the handle's X on the frame's Y and its Y on the frame's -X.
    handle->CLitFrame::operator=(CLitFrame(
        frame.PointToGlobal(point), frame.VectorToGlobal({std::cos(turn), std::sin(turn), 0}),
        frame.VectorToGlobal({-std::sin(turn), std::cos(turn), 0})));
}

void CLitRLArrow::ShowSizeHandles(const CLitDrawRLArrow& arrow, std::int32_t thicknessHandle) {
    // Two heads look alike: the first one has the handles.
    const bool first = arrow.HasStartHead(), second = arrow.m_nExtremity == LIT_HEAD_END;
    // With heads at both ends, ids 6 and 8 show and 5 and 7 are hidden; without heads only the
    // thickness and size handles remain. Nothing of this shows unless the arrow is sized in world
    // units.
    const std::pair<std::int32_t, bool> handles[] = {
        {thicknessHandle, true},    {HANDLE_SIZE, true},          {HANDLE_FIRST_BARB, first},
        {HANDLE_FIRST_HEAD, first}, {HANDLE_SECOND_BARB, second}, {HANDLE_SECOND_HEAD, second}};
    for (const auto& [id, applies] : handles)
        if (CLitAnchor* const handle = FindAnchor(id))
            handle->m_bVisible = applies && IsWorldSized();
}

// Drags

void CLitRLArrow::BeginDrag() {
    // The keys span the lengths, radius and angle of all kinds, so one list serves them all. The
    // old version is among them because grabbing a head handle can end that style.
    m_drag.Begin({u"ActorArrow.OldVersion", u"Actor.Thickness2", u"ActorArrow.Extremity.x",
                  u"ActorArrow.Extremity.y", u"ActorArrow.Extremity.Head", u"Length",
                  u"Actor.Length2", u"Actor.Radius", u"Actor.Angle"});
}

bool CLitRLArrow::OnAnchorDragStart(CLitAnchor* anchor) {
    CLitDrawRLArrow* const arrow = GetArrowDrawable();
    if (!arrow || !CLitRedline::OnAnchorDragStart(anchor)) return false;
    // Only the barbs and heads, ids 5 to 8, go on from here. Saved anchors and the size handle
    // need no ratio and leave the style as it is.
    if (anchor->m_nId < HANDLE_SECOND_BARB || anchor->m_nId > HANDLE_FIRST_HEAD) return true;
    // In the old style the head always follows the thickness, so a head size that is dragged needs
    // this change first.
    arrow->LeaveOldStyle();
    const CLitDrawRLArrow::Sizes sizes = arrow->GetSizes(0);
    // Pixel length 0 yields the stored sizes. A thickness of 40 with a half width of 80 gives 0.5,
    // so a barb dragged out to 100 makes the thickness 50. If either size is 0, the ratio 1 avoids
    // a division by zero or a thickness stuck at 0.
    m_fBarbRatio = sizes.m_fHeadHalfWidth > 0 && sizes.m_fWidth > 0
                       ? sizes.m_fWidth / sizes.m_fHeadHalfWidth
                       : 1;
    return true;
}

sglVec3f CLitRLArrow::FindPointInPlane(std::int32_t handle, const CLitAxis& ray) const {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    const CLitAnchor* const anchor = FindAnchor(handle);
    // Without a viewport or a handle there is no place to hold on to, so the ray is simply cut
    // with the plane in the arrow's own coordinates.
    if (!viewport || !anchor) return IntersectAxisWithCoordinatePlane(ray, 2);
    const CLitFrame& frame = GetWorldFrame();
    sglVec3f place = frame.PointToLocal(anchor->GetWorldFrame().GetOrigin());
    // The handle may lie off the plane; its projection is the point that the search in world
    // coordinates starts from.
    place.z = 0;
    return frame.PointToLocal(FindPointOnPlane(*viewport, frame.AxisToGlobal(ray),
                                               frame.PointToGlobal(place), frame.GetZAxis()));
}

void CLitRLArrow::DragHandle(const CLitAnchor& handle, bool dropped) {
    CLitDrawRLArrow* const arrow = GetArrowDrawable();
    const std::optional<LitDraggedHandle> pointer = LitDraggedHandle::Find(*this, &handle);
    if (!arrow || !pointer) return;
    if (handle.m_bSaved) {
        // The grabbed anchor is constant, so the kind adjusts a clone, and the base class then
        // carries on with the adjusted position.
        const LitRef<CLitAnchor> moved = LitClone(handle);
        DragPlacement(*moved, *pointer, dropped);
        return CLitRedline::DragHandle(*moved, dropped);
    }
    // Not from the start of the drag: the sizes limit each other, and give way step by step.
    DragSize(*arrow, handle.m_nId, GetWorldFrame().AxisToLocal(pointer->m_ray));
    // The dragged handle itself is put back from the new values too, so a size that was limited
    // holds it there even if the pointer is farther away.
    UpdateFromAnchors();
    OnShapeChanged();
}

void CLitRLArrow::FollowBarb(CLitDrawRLArrow& arrow, float halfWidth) const {
    const CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
    // The ratio dates from the start of the drag, so small steps don't add up errors. A half width
    // of 0 is passed over, since it would make the thickness 0 as well.
    if (!viewport->IsShiftDown() && halfWidth != 0) arrow.SetThickness(m_fBarbRatio * halfWidth);
}

std::optional<CLitFrame> CLitRLArrow::SnapAnchorToEdge(CLitActor& actor,
                                                       const QPoint& pixel) const {
    const CLitKSelectionManager& selections = *m_pVornic->GetSelectionManager();
    const QRect area = selections.GetPickArea(pixel);
    // Half the width is added on every side: an area 10 pixels wide is searched as 20, which makes
    // thin edges easier to catch.
    const int more = area.width() / 2;
    const LitForwardRef<CLitCurve> edge =
        selections.PickDrawable(actor, area.marginsAdded({more, more, more, more}));
    if (!edge) return std::nullopt;
    // An arc offers the axis through its centre, its frame's Z; other curves offer their X axis as
    // the line to snap to.
    const CLitFrame& place = edge->GetFrame();
    const CLitAxis axis = actor.GetWorldFrame().AxisToGlobal(
        {place.GetOrigin(),
         dynamic_cast<const CLitArc*>(edge.get()) ? place.GetZAxis() : place.GetXAxis()});
    sglVec3f nearest = axis.GetOrigin();
    // Seen along the axis, the edge's own place is as good as any.
    constexpr float END_ON = 0.02f;
    const CLitAxis ray = GetSeenAxis(*m_pVornic->GetCurrentViewport(), pixel);
    // For directions of length 1 this is the sine of the angle between them, so the limit is a
    // little over one degree. Closer to parallel, the nearest point would jump along the axis with
    // tiny pointer moves.
    if (axis.GetDirection().cross(ray.GetDirection()).length() > END_ON)
        axis.Distance(ray, &nearest);
    CLitFrame frame;
    frame.SetFromOriginAndZAxis(nearest, axis.GetDirection());
    return frame;
}

void CLitRLArrow::PickAnchorTarget(CLitAnchor& anchor, const QPoint& pixel, bool snap) {
    // SnapAnchorToEdge and FollowBarb use the core's viewport without asking, so snapping relies
    // on this check.
    if (!m_pVornic || !m_pVornic->GetCurrentViewport() || !m_pVornic->GetSelectionManager()) return;
    CLitActor* const target = PickDropTarget(*this, pixel);
    // An actor of another kind leaves the anchor untouched, owner included, whereas empty space
    // goes on and frees it.
    if (target && !target->HasKind(LIT_KIND_MESH | LIT_KIND_PANEL | LIT_KIND_POINT)) return;

    CLitFrame place = anchor.GetWorldFrame();
    if (const auto edge = target && snap ? SnapAnchorToEdge(*target, pixel) : std::nullopt) {
        place = *edge;
        KeepScale(place, anchor.GetWorldFrame());
    } else if (target) {
        // Only the origin moves, so the anchor keeps its directions; without a drop point it stays
        // where it was.
        place.SetOrigin(FindDropPoint(*this, *target, pixel).value_or(place.GetOrigin()));
    }
    // The world frame was read before the owner changes and is written afterwards, so the anchor
    // ends up at that place whichever actor owns it.
    if (target != anchor.GetOwner()) anchor.SetOwner(target);
    anchor.SetWorldFrame(place);
}
