/*
 * Lays out and edits an arrow whose two legs run from the bend at the frame's origin, one along X
 * and one along Y. m_fLength and m_fLength2 measure the legs up to the base of their heads, so a
 * tip lies one head length farther. The end head, with the "second" handles, belongs to the X leg,
 * and the start head, with the "first" ones, to the Y leg. PlaceHandles puts the handles at points
 * derived from these lengths, and DragSize solves the same relations backwards.
 */
#include "engine/annotations/arrows/LitRLArrowCorner.h"

#include "engine/annotations/arrows/LitArrowHeadDrag.h"
#include "engine/annotations/arrows/LitDrawRLArrow.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitPropertyTable.h"

#include <algorithm>
#include <numbers>

namespace {

/// How far from the origin, in a direction, a ray comes nearest.
float GetNearestAlong(const sglVec3f& direction, const CLitAxis& ray) {
    const CLitAxis line({}, direction);
    sglVec3f nearest;
    line.Distance(ray, &nearest);
    // Signed, so negative when the nearest point lies behind the origin.
    return nearest.dot(line.GetDirection());
}

} // namespace

CLitRLArrowCorner* CLitRLArrowCorner::Clone() const {
    auto* const copy = new CLitRLArrowCorner(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

const CLitRLArrow::Table& CLitRLArrowCorner::GetKindProperties() const {
    static const auto properties = [] {
        Table table;
        AddLengthRow(table, u"Length", &LitArrowData::m_fLength);
        AddLengthRow(table, u"Actor.Length2", &LitArrowData::m_fLength2);
        return table;
    }();
    return properties;
}

void CLitRLArrowCorner::PlaceHandles(const CLitDrawRLArrow& arrow) {
    constexpr float UP = std::numbers::pi_v<float> / 2;
    const CLitFrame& frame = GetWorldFrame();
    const auto [width, head, halfWidth, back] = arrow.GetSizes(arrow.GetScreenScale());
    const float x = arrow.m_fLength, y = arrow.m_fLength2;
    PlaceHandle(HANDLE_X_LEG, frame, {x + (arrow.HasEndHead() ? head : 0), 0, 0});
    PlaceHandle(HANDLE_Y_LEG, frame, {0, y + (arrow.HasStartHead() ? head : 0), 0}, UP);
    ShowSizeHandles(arrow, HANDLE_WIDTH);
    if (!IsWorldSized()) return;
    // The legs are centred on the axes, so half a width back along both is the outer corner; the
    // handle points along the diagonal.
    PlaceHandle(HANDLE_WIDTH, frame, {-width / 2, -width / 2, 0}, UP / 2);
    PlaceHandle(HANDLE_SECOND_BARB, frame, {x, halfWidth, 0});
    PlaceHandle(HANDLE_FIRST_BARB, frame, {halfWidth, y, 0});
    // Where the shaft meets the head: a positive `back` moves it from the barbs' level towards the
    // tip.
    PlaceHandle(HANDLE_SECOND_HEAD, frame, {x + back, 0, 0});
    PlaceHandle(HANDLE_FIRST_HEAD, frame, {0, y + back, 0}, UP);
    PlaceHandle(HANDLE_SIZE, frame, {x, y, 0});
}

void CLitRLArrowCorner::DragBody(CLitViewport& viewport, const QPoint& press,
                                 const QPoint& current) {
    CLitRLArrow::DragBody(viewport, press, current);
    if (!FindAnchor(0)) return;
    // The target is sought at the bend's own pixel, because the body may have been grabbed far
    // from it. That happens on a clone, which is then handed to MoveAnchor as a property.
    const LitRef<CLitAnchor> bend = LitClone(*FindAnchor(0));
    const auto place = LitDraggedHandle::Find(*this, bend.get());
    if (!place) return;
    PickAnchorTarget(*bend, place->GetPixel(), true);
    MoveAnchor(LitMake<CLitPropAnchor>(*bend).get());
}

void CLitRLArrowCorner::DragSize(CLitDrawRLArrow& arrow, std::int32_t id, const CLitAxis& ray) {
    const LitArrowHeadDrag head(arrow);
    const CLitDrawRLArrow::Sizes sizes = arrow.GetSizes(arrow.GetScreenScale());
    const bool onX = id == HANDLE_X_LEG || id == HANDLE_SECOND_BARB || id == HANDLE_SECOND_HEAD;
    const sglVec3f along = onX ? sglVec3f{1, 0, 0} : sglVec3f{0, 1, 0};
    float& leg = onX ? arrow.m_fLength : arrow.m_fLength2;
    // Taken before anything changes: the barb drag below writes the head length and the leg, and
    // needs the old tip.
    const float tip = leg + sizes.m_fHeadLength, half = sizes.m_fWidth / 2;
    switch (id) {
    case HANDLE_X_LEG:
    case HANDLE_Y_LEG: {
        const float reach = std::abs(GetNearestAlong(along, ray));
        const bool headed = onX ? arrow.HasEndHead() : arrow.HasStartHead();
        // The pointer holds the tip, so the head is taken off: with head 4 and width 2, a reach of
        // 20 gives a leg of 16. The leg does not shrink below half the width.
        leg = headed ? std::max(half, reach - sizes.m_fHeadLength) : reach;
        return;
    }
    case HANDLE_WIDTH: {
        // Turns the distance along the diagonal into half a width: a corner at (-1, -1) is sqrt(2)
        // away and gives 1, a thickness of 2.
        const float outward = GetNearestAlong({-1, -1, 0}, ray) / std::numbers::sqrt2_v<float>;
        return arrow.SetThickness(
            2 * head.LimitHalfThickness(std::min({outward, arrow.m_fLength, arrow.m_fLength2})));
    }
    case HANDLE_FIRST_BARB:
    case HANDLE_SECOND_BARB: {
        const sglVec3f point = FindPointInPlane(id, ray);
        const sglVec2f barb =
            head.DragBarb(tip - point.dot(along), onX ? point.y : point.x, tip - half);
        FollowBarb(arrow, barb.y);
        arrow.m_fHeadLength = barb.x;
        arrow.m_fHeadHalfWidth = barb.y;
        // The leg takes up what the head gains or loses, so the tip stays: with the tip at 20, a
        // head of 6 leaves a leg of 14.
        leg = tip - barb.x;
        return;
    }
    case HANDLE_FIRST_HEAD:
    case HANDLE_SECOND_HEAD:
        arrow.m_fHeadBack = head.DragJunction(tip - GetNearestAlong(along, ray), tip - half);
        return;
    case HANDLE_SIZE: {
        const sglVec3f diagonal{arrow.m_fLength, arrow.m_fLength2, 0};
        const float factor = std::abs(GetNearestAlong(diagonal, ray)) / diagonal.length();
        // The legs must not grow when the sizes refuse the factor, or the arrow would lose its
        // proportions.
        if (!arrow.ScaleSizes(factor)) return;
        arrow.m_fLength *= factor;
        arrow.m_fLength2 *= factor;
        return;
    }
    }
}
