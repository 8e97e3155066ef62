/*
 * Keeps a straight arrow and its two end anchors in agreement, and handles its drags.
 * PlaceFromAnchors derives the frame, with X from start to end, and the length from the anchors;
 * PlaceAnchors goes the other way, and SetLength moves the end anchor. Size handles lie in a
 * ribbon plane that depends on the current viewport, and DragSize reads the pointer in that same
 * plane. While an end is dragged, m_guide holds the arrow's earlier line, to which the end can
 * snap.
 */
#include "engine/annotations/arrows/LitRLArrowLinear.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/arrows/LitArrowHeadDrag.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/viewport/LitViewport.h"

#include <numbers>

namespace {

void SetWorldOrigin(CLitAnchor& anchor, const sglVec3f& point) {
    // An anchor with an owner keeps its origin in the owner's coordinates, so the world point has
    // to be converted first.
    const CLitFrame* const owner = anchor.FindOwnerFrame();
    anchor.SetOrigin(owner ? owner->PointToLocal(point) : point);
}

} // namespace

CLitRLArrowLinear* CLitRLArrowLinear::Clone() const {
    auto* const copy = new CLitRLArrowLinear(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

CLitDrawRLArrowLinear* CLitRLArrowLinear::GetDrawable() const {
    return FindDrawable<CLitDrawRLArrowLinear>();
}

const CLitRLArrow::Table& CLitRLArrowLinear::GetKindProperties() const {
    static const auto properties = [] {
        constexpr std::int32_t LENGTH_LABEL = 11035;
        Table table;
        table.Add(MakeLengthPrototype(u"Length", {LENGTH_LABEL, SIZE_GROUP, 0xFFFF, LIT_PROP_SAVE}),
                  &CLitRLArrow::GetLength, [](CLitRLArrow& arrow, float length) {
                      if (auto* const straight = dynamic_cast<CLitRLArrowLinear*>(&arrow))
                          straight->SetLength(length);
                  });
        return table;
    }();
    return properties;
}

float CLitRLArrowLinear::GetLength() const { return GetDrawable() ? GetDrawable()->m_fLength : 0; }

void CLitRLArrowLinear::SetLength(float length) {
    if (!GetDrawable() || !std::isfinite(length)) return;
    // The same length once more sets a key while keys are being recorded.
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    // An unchanged length is dropped unless auto key is on, the keyframer is not running and the
    // document is in animation mode. Without a keyframer it goes through as well.
    if (length == GetLength() && keyframer &&
        (!keyframer->IsAutoKey() || keyframer->IsRunning() || !m_pVornic->IsAnimationMode()))
        return;
    const CLitAnchor *const start = FindAnchor(0), *const end = FindAnchor(1);
    // With an anchor missing there is nothing to derive the length from, so it is written to the
    // drawable directly.
    if (!start || !end) {
        GetDrawable()->m_fLength = length;
        return OnShapeChanged();
    }
    const sglVec3f from = start->GetWorldFrame().GetOrigin();
    sglVec3f direction = end->GetWorldFrame().GetOrigin() - from;
    // normalize() returns the former length. Anchors that coincide give no direction, so the
    // world's X is used. Otherwise the line is kept: from the origin through (3, 4, 0), length 10
    // ends at (6, 8, 0).
    if (direction.normalize() < 1e-8f) direction = {1, 0, 0};
    // The new place is set on a clone and passed on as a property change, not written to the
    // arrow's own anchor.
    const LitRef<CLitAnchor> moved = LitClone(*end);
    SetWorldOrigin(*moved, from + direction * length);
    ChangeProperty(LitMake<CLitPropAnchor>(*moved), false);
}

// Placement

void CLitRLArrowLinear::PlaceFromAnchors() {
    CLitDrawRLArrowLinear* const arrow = GetDrawable();
    const CLitAnchor *const start = FindAnchor(0), *const end = FindAnchor(1);
    if (!arrow || !start) return;
    const CLitFrame from = start->GetWorldFrame();
    const sglVec3f way = end ? end->GetWorldFrame().GetOrigin() - from.GetOrigin() : sglVec3f();
    CLitFrame frame;
    // With no end anchor, or with both at one point, the arrow lies along the start anchor's X
    // axis.
    frame.SetFromOriginAndXAxis(from.GetOrigin(), way.length() > 0 ? way : from.GetXAxis());
    PlaceAt(frame);
    // The drawable needs the guide in the arrow's coordinates, which have just changed. This must
    // come before the return below, which is taken when the length is the same.
    if (m_guide) arrow->m_guideAxis = frame.AxisToLocal(*m_guide);
    if (!end || way.length() == arrow->m_fLength) return;
    arrow->m_fLength = way.length();
    OnShapeChanged();
}

void CLitRLArrowLinear::PlaceAnchors() {
    CLitAnchor *const start = FindAnchor(0), *const end = FindAnchor(1);
    if (start) SetWorldOrigin(*start, GetWorldFrame().GetOrigin());
    // The end lies on the frame's X axis, one length from its origin, the same relation that
    // PlaceFromAnchors sets up.
    if (end) SetWorldOrigin(*end, GetWorldFrame().PointToGlobal({GetLength(), 0, 0}));
    OnShapeChanged();
}

CLitFrame CLitRLArrowLinear::GetRibbonFrame() const {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    return LitLineEnd::Orient(LitVectorView(GetWorldFrame(), viewport).GetEye(), false);
}

void CLitRLArrowLinear::PlaceHandles(const CLitDrawRLArrow& arrow) {
    ShowSizeHandles(arrow, HANDLE_WIDTH);
    if (!IsWorldSized()) return;
    CLitFrame ribbon = GetRibbonFrame();
    // The ribbon frame is in the arrow's coordinates and the handles are placed in the world.
    ribbon.ApplyMatrix(GetWorldFrame().GetMatrix());
    const auto [width, head, halfWidth, back] = arrow.GetSizes(0);
    const float length = arrow.m_fLength, across = std::numbers::pi_v<float> / 2;
    // The middle of the visible shaft, not of the whole arrow: length 100 with a head of 10 at the
    // end only gives 45, halfway between 0 and 90.
    const float middle =
        (length + (arrow.HasStartHead() ? head : 0) - (arrow.HasEndHead() ? head : 0)) / 2;
    PlaceHandle(HANDLE_WIDTH, ribbon, {middle, width / 2, 0}, across);
    // On the opposite edge from the width handle, so that the two do not cover each other.
    PlaceHandle(HANDLE_SIZE, ribbon, {middle, -halfWidth, 0}, across);
    PlaceHandle(HANDLE_FIRST_BARB, ribbon, {head, halfWidth, 0});
    PlaceHandle(HANDLE_SECOND_BARB, ribbon, {length - head, halfWidth, 0});
    // Measured from the tip at X 0. A positive `back` brings the junction nearer to the tip, here
    // and at the other end.
    PlaceHandle(HANDLE_FIRST_HEAD, ribbon, {head - back, 0, 0});
    PlaceHandle(HANDLE_SECOND_HEAD, ribbon, {length - head + back, 0, 0});
    for (const std::int32_t id : std::initializer_list<std::int32_t>{
             HANDLE_WIDTH, HANDLE_SIZE, HANDLE_FIRST_HEAD, HANDLE_SECOND_HEAD})
        if (CLitAnchor* const handle = FindAnchor(id))
            handle->m_nHighlightStyle = LIT_ARROWS_ALONG_X;
}

// Drags

void CLitRLArrowLinear::BeginDrag() {
    // The length follows from the anchors.
    m_drag.Begin({u"ActorArrow.OldVersion", u"Actor.Thickness2", u"ActorArrow.Extremity.x",
                  u"ActorArrow.Extremity.y", u"ActorArrow.Extremity.Head"});
}

bool CLitRLArrowLinear::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!FindAnchor(0) || !FindAnchor(1) || !CLitRLArrow::OnAnchorDragStart(anchor)) return false;
    // Other handles change sizes and need no guide.
    if (anchor->m_nId != 0 && anchor->m_nId != 1) return true;
    const sglVec3f fixed = FindAnchor(1 - anchor->m_nId)->GetWorldFrame().GetOrigin();
    // The guide runs from the end that stays through the place where the dragged end started; `1 -
    // id` swaps 0 and 1.
    m_guide = CLitAxis(fixed, FindAnchor(anchor->m_nId)->GetWorldFrame().GetOrigin() - fixed);
    return true;
}

void CLitRLArrowLinear::OnDragOver() {
    // Both copies have to go, since PlaceFromAnchors would hand a remaining m_guide to the
    // drawable again.
    m_guide.reset();
    if (GetDrawable()) GetDrawable()->m_guideAxis.reset();
}

bool CLitRLArrowLinear::SnapEndToGuide(CLitAnchor& anchor, const LitDraggedHandle& pointer) {
    constexpr float SNAP_PIXELS = 5;
    sglVec3f nearest;
    // `nearest` becomes the point of the guide closest to the pointer's ray; a negative distance
    // means there is none to use.
    if (!m_guide || m_guide->Distance(pointer.m_ray, &nearest) < 0) return false;
    // The guide is shown on the side that the end has been dragged to.
    if ((nearest - m_guide->GetOrigin()).dot(m_guide->GetDirection()) < 0)
        m_guide = CLitAxis(m_guide->GetOrigin(), -m_guide->GetDirection());
    const float distance = (pointer.Project(nearest) - pointer.Project(pointer.m_point)).length();
    // Closeness is judged on the screen, where a pixel ratio of 2 makes the limit 10. With Alt
    // down the end stays on the line however far the pointer is.
    if (!pointer.m_viewport.IsAltDown() &&
        distance >= SNAP_PIXELS * float(pointer.m_viewport.GetPixelRatio()))
        return false;
    SetWorldOrigin(anchor, nearest);
    return true;
}

void CLitRLArrowLinear::DragPlacement(CLitAnchor& anchor, const LitDraggedHandle& pointer,
                                      bool dropped) {
    const bool isOnGuide = SnapEndToGuide(anchor, pointer);
    // Until the drop the end only follows the guide; attaching to a part waits for it.
    if (!dropped) return;
    const bool keepsLine = isOnGuide && pointer.m_viewport.IsAltDown();
    // Read after the snap and before PickAnchorTarget, which can move the anchor: the end's pixel,
    // point and ray must be those on the guide.
    const LitDraggedHandle end = *LitDraggedHandle::Find(*this, &anchor);
    // With Alt the part under the pointer is chosen, although the end itself stays on the line;
    // otherwise the part under the end.
    PickAnchorTarget(anchor, (keepsLine ? pointer : end).GetPixel(), false);
    if (!isOnGuide) return;
    // The part's surface lies nearer or farther than the line: only with Alt, the end stays there.
    // Otherwise it is still seen on the line, to the fraction of a pixel.
    sglVec3f place = end.m_point;
    if (!keepsLine) end.m_ray.ProjectPoint(anchor.GetWorldFrame().GetOrigin(), place);
    SetWorldOrigin(anchor, place);
}

void CLitRLArrowLinear::DragSize(CLitDrawRLArrow& arrow, std::int32_t id, const CLitAxis& ray) {
    const sglVec3f point = IntersectAxisWithCoordinatePlane(GetRibbonFrame().AxisToLocal(ray), 2);
    const LitArrowHeadDrag head(arrow);
    const float length = arrow.m_fLength;
    const bool atEnd = id == HANDLE_SECOND_BARB || id == HANDLE_SECOND_HEAD;
    // Both heads are edited as distances from their own tip: with length 100, X 92 is 8 from the
    // tip at the end.
    const float fromTip = atEnd ? length - point.x : point.x;
    switch (id) {
    case HANDLE_WIDTH:
        return arrow.SetThickness(2 * head.LimitHalfThickness(point.y));
    case HANDLE_FIRST_BARB:
    case HANDLE_SECOND_BARB: {
        const sglVec2f barb = head.DragBarb(fromTip, point.y, length);
        FollowBarb(arrow, barb.y);
        // Only the head changes here. The arrow's length belongs to the anchors, so a longer head
        // takes its room from the shaft.
        arrow.m_fHeadLength = barb.x;
        arrow.m_fHeadHalfWidth = barb.y;
        return;
    }
    case HANDLE_FIRST_HEAD:
    case HANDLE_SECOND_HEAD:
        arrow.m_fHeadBack = head.DragJunction(fromTip, length);
        return;
    case HANDLE_SIZE: {
        // The head never outgrows the arrow.
        const auto [width, headLength, halfWidth, back] = arrow.GetSizes(0);
        // The smaller of the pointer's factor and the room there is. Length 20, head 5, half width
        // 2 and no back, with the pointer 12 across, give min(6, 4) = 4. A back of -4 sets the
        // junction behind the barbs and lowers the second value to 16 / 5 = 3.2.
        arrow.ScaleSizes(
            std::min(std::abs(point.y) / halfWidth, std::min(length, length + back) / headLength));
        return;
    }
    }
}
