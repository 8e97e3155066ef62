/*
 * Gives an arrow that bends round the Z axis of its frame its property rows, handles and drags.
 * The shape lives in the drawable, where m_fLength is the radius and m_fAngle the sweep in
 * degrees, counted from the frame's X axis; anchor 0 decides where that X axis points. A drag
 * therefore ends in a change to the drawable, in Turn, which rotates the anchor, or in both.
 * PlaceHandles and DragSize build the band and head frames with the same helpers, and the two must
 * stay in step.
 */
#include "engine/annotations/arrows/LitRLArrowCircular.h"

#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"

#include <QtMath>

#include <algorithm>
#include <numbers>

namespace {

enum ArcLabel : std::int32_t {
    ARC_LABEL_STEP = 11282,
    ARC_LABEL_RADIUS = 11701,
    ARC_LABEL_FLAT = 11711,
    ARC_LABEL_SHOW_AXIS = 11761,
    ARC_LABEL_ANGLE = 21011
};

constexpr float QUARTER_TURN = std::numbers::pi_v<float> / 2;

/// A place on the arc with X outward and Y counter-clockwise, or clockwise with `backward`.
CLitFrame GetArcFrame(float radius, float angle, bool backward = false) {
    const sglVec3f outward{std::cos(angle), std::sin(angle), 0};
    // Z crossed with the outward direction gives the tangent: at angle 0 that is (0, 1, 0), or (0,
    // -1, 0) with `backward`.
    return {outward * radius, outward, sglVec3f{0, 0, backward ? -1.0f : 1.0f}.cross(outward)};
}

/// The plane that the band lies in at a place: X across the band, Y along it.
CLitFrame GetBandFrame(const CLitDrawRLArrow& arrow, float angle, bool backward = false) {
    const CLitFrame arc = GetArcFrame(arrow.m_fLength, angle, backward);
    // When not flat, the band stands like a hoop with its width along the axis, so X becomes the
    // arrow's Z while the origin and tangent stay.
    return arrow.m_bFlat ? arc : CLitFrame(arc.GetOrigin(), {0, 0, 1}, arc.GetYAxis());
}

/// The same at the base of a head, with Y towards its tip.
CLitFrame GetArcHeadFrame(const CLitDrawRLArrow& arrow, bool first) {
    // The first head sits at the far end of the sweep and points onward; the second sits at angle
    // 0 and points backward. The frames take radians, m_fAngle is in degrees.
    return GetBandFrame(arrow, first ? qDegreesToRadians(arrow.m_fAngle) : 0, !first);
}

/// Where a ray points in a frame's XY plane. A plane that may be seen edge on is read along its
/// two axes.
sglVec2f PointInBand(const CLitFrame& band, const CLitAxis& ray, bool flat) {
    const CLitAxis local = band.AxisToLocal(ray);
    sglVec3f across = IntersectAxisWithCoordinatePlane(local, 2), along = across;
    if (!flat) {
        // Each coordinate is taken from the point of that axis nearest to the ray, because a ray
        // almost parallel to the plane would meet it far away or not at all.
        CLitAxis({}, {1, 0, 0}).Distance(local, &across);
        CLitAxis({}, {0, 1, 0}).Distance(local, &along);
    }
    return {across.x, along.y};
}

} // namespace

CLitRLArrowCircular::CLitRLArrowCircular(CLitVornic* core)
    : CLitRLArrow(core, {HANDLE_ARC_START, HANDLE_ARC_END, HANDLE_ARC_MIDDLE, HANDLE_THICKNESS}) {
    FindAnchor(HANDLE_ARC_MIDDLE)->m_bVisible = false;
}

CLitRLArrowCircular* CLitRLArrowCircular::Clone() const {
    auto* const copy = new CLitRLArrowCircular(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

CLitDrawRLArrowCircular* CLitRLArrowCircular::GetCircular(const CLitRLArrow& arrow) {
    return dynamic_cast<CLitDrawRLArrowCircular*>(arrow.GetArrowDrawable());
}

const CLitRLArrow::Table& CLitRLArrowCircular::GetKindProperties() const {
    // Built once and shared between arrows, so the accessors work on the arrow they are handed and
    // look up its drawable on each call.
    static const auto properties = [] {
        using Real = CLitPropNumerical<float>;
        Table table;
        table
            .AddField(MakeLengthPrototype(u"Actor.Radius", {ARC_LABEL_RADIUS, SIZE_GROUP, 7}),
                      GetCircular, &LitArrowData::m_fLength)
            .Adjust([](CLitRLArrow&, CLitProperty& radius) { SlideToMultiple(radius, 4); });
        table.Add(
            MakePropertyPrototype<Real, LitPlainUnit::Degree>(
                u"Actor.Angle", {ARC_LABEL_ANGLE, SIZE_GROUP, 10}, 0.0f, 360.0f),
            [](CLitRLArrow& arrow) {
                return GetCircular(arrow) ? GetCircular(arrow)->GetAngle() : 0;
            },
            [](CLitRLArrow& arrow, float degrees) {
                if (GetCircular(arrow)) GetCircular(arrow)->SetAngle(degrees);
            });
        table.Add(
            MakePropertyPrototype<CLitPropNumerical<std::uint32_t>>(
                u"Actor.Step", {ARC_LABEL_STEP, SIZE_GROUP, 8}, 2u, 60u),
            [](CLitRLArrow& arrow) {
                return GetCircular(arrow) ? GetCircular(arrow)->GetStep() : 0;
            },
            [](CLitRLArrow& arrow, std::uint32_t steps) {
                if (GetCircular(arrow)) GetCircular(arrow)->SetStep(steps);
            });
        table.AddField(
            MakePropertyPrototype<CLitProp<bool>>(u"Actor.Flat", {ARC_LABEL_FLAT, SIZE_GROUP, 2}),
            GetCircular, &LitArrowData::m_bFlat);
        table.AddField(
            MakePropertyPrototype<CLitProp<bool>>(u"Text.ShowAxisVertice", {ARC_LABEL_SHOW_AXIS}),
            GetCircular, &LitArrowData::m_bShowAxisVertices);
        table.Since(0).Then([](CLitRLArrow& arrow) {
            if (auto* const circular = dynamic_cast<CLitRLArrowCircular*>(&arrow))
                circular->OnShapeChanged();
        });
        return table;
    }();
    return properties;
}

void CLitRLArrowCircular::GetFramedComponents(std::vector<FramedComponent>& list) {
    CLitRLArrow::GetFramedComponents(list);
    const CLitDrawRLArrow* const arrow = GetArrowDrawable();
    if (!arrow || !arrow->m_bShowAxisVertices) return;
    constexpr std::int32_t DASH_AND_DOT = 3;
    // The dash pattern and width are set on a clone, so that they are not written to the style the
    // arrow holds.
    const auto axis = LitMake<CLitDrawPolyline>(LitClone(*arrow->m_style));
    axis->m_pLineStyle->m_pLineStroke->SetPattern(DASH_AND_DOT);
    axis->m_pLineStyle->m_pLineStroke->m_fWidth = 0.525f;
    // Two radii to either side of the arc's plane: radius 10 gives a line from Z 20 to Z -20.
    axis->SetPoints({{0, 0, 2 * arrow->m_fLength}, {0, 0, -2 * arrow->m_fLength}});
    list.push_back({axis});
}

void CLitRLArrowCircular::PlaceHandles(const CLitDrawRLArrow& arrow) {
    // The frames below are in the arrow's coordinates, while PlaceHandle takes them in the world.
    const auto place = [this](std::int32_t id, CLitFrame frame, const sglVec3f& point, float turn) {
        frame.ApplyMatrix(GetWorldFrame().GetMatrix());
        PlaceHandle(id, frame, point, turn);
    };
    const float radius = arrow.m_fLength, sweep = qDegreesToRadians(arrow.m_fAngle);
    // An empty point means the frame's origin, on the arc itself. The quarter turn points the
    // handle along Y, the tangent, instead of outward.
    place(HANDLE_ARC_START, GetArcFrame(radius, 0), {}, QUARTER_TURN);
    place(HANDLE_ARC_END, GetArcFrame(radius, sweep), {}, QUARTER_TURN);
    place(HANDLE_ARC_MIDDLE, GetArcFrame(radius, sweep / 2), {}, QUARTER_TURN);
    ShowSizeHandles(arrow, HANDLE_THICKNESS);
    if (!IsWorldSized()) return;
    const auto [width, head, halfWidth, back] = arrow.GetSizes(0);
    // At a quarter of the sweep, half a width from the band's middle. A flat arrow with radius 10,
    // width 2 and sweep 180 has it at 45 degrees, 11 from the centre. DragSize reads it back at
    // the same quarter.
    place(HANDLE_THICKNESS, GetBandFrame(arrow, sweep / 4), {width / 2, 0, 0}, 0);
    for (const bool first : {true, false}) {
        const CLitFrame base = GetArcHeadFrame(arrow, first);
        // Y counts from the head's base towards the tip, so a positive `back` puts the barbs
        // behind the base and the tip lies at `head`.
        place(first ? HANDLE_FIRST_BARB : HANDLE_SECOND_BARB, base, {halfWidth, -back, 0}, 0);
        place(first ? HANDLE_FIRST_HEAD : HANDLE_SECOND_HEAD, base, {0, head, 0}, QUARTER_TURN);
    }
    // This corner is sqrt(2) radii from the centre, which DragSize divides out again.
    place(HANDLE_SIZE, {}, {radius, radius, 0}, 0);
    if (CLitAnchor* const size = FindAnchor(HANDLE_SIZE)) size->m_bVisible = !arrow.m_bOldVersion;
}

// The body

void CLitRLArrowCircular::Turn(float angle) {
    CLitAnchor* const center = FindAnchor(0);
    if (!center) return;
    // In its own coordinates: the part that it is attached to may be mirrored or stretched.
    center->SetMatrix(center->GetMatrix() * MatrixFromAxisAngle({0, 0, 1}, angle));
    UpdateFromAnchors();
}

// Clears the radius that DragBody noted before changing it.
void CLitRLArrowCircular::OnDragOver() {
    if (CLitDrawRLArrowCircular* const arrow = GetCircular(*this)) arrow->m_editRadius.reset();
}

void CLitRLArrowCircular::DragBody(CLitViewport& viewport, const QPoint& press,
                                   const QPoint& current) {
    constexpr float EDGE_ON = 0.25f;
    const CLitFrame& frame = GetWorldFrame();
    // What nearly looks like a bar is pulled along it, and not turned.
    const bool isBar = IsSeenEdgeOn(viewport, frame.GetOrigin(), frame.GetZAxis(), EDGE_ON);
    // Perpendicular to both the axis and the line of sight, this is the direction in which the
    // edge-on circle appears as a bar.
    const sglVec3f bar = frame.GetZAxis().cross(viewport.GetPickAxis(press).GetDirection());
    const auto pointAt = [&](const QPoint& pixel) {
        const CLitAxis ray = viewport.GetPickAxis(pixel);
        return isBar ? frame.PointToLocal(FindPointOnAxis(viewport, ray, frame.GetOrigin(), bar, 0))
                     : IntersectAxisWithCoordinatePlane(frame.AxisToLocal(ray), 2);
    };
    CLitDrawRLArrowCircular* const arrow = GetCircular(*this);
    if (!arrow) return;
    // Both points are read before the radius or the anchor changes, since they are expressed in
    // the frame that Turn is about to move.
    const sglVec3f from = pointAt(press), to = pointAt(current);
    float& radius = arrow->m_fLength;
    arrow->m_editRadius = radius;
    // A hand that only means to turn the arrow keeps its radius.
    const float growth = to.length() - from.length();
    // With radius 10, a pull from 10 to 10.4 is within the 0.5 allowance and ignored, while one
    // from 10 to 11 gives 11. The absolute value keeps the radius from going negative: from 12 to
    // the centre gives |10 - 12| = 2.
    if (std::abs(growth) > 0.05f * radius) radius = std::abs(radius + growth);
    // A bar dragged through the centre would otherwise count as half a turn.
    Turn(isBar ? 0 : float(OrientedAngle(from, to, {0, 0, 1})));
    OnShapeChanged();
}

// The handles

void CLitRLArrowCircular::DragPlacement(CLitAnchor& anchor, const LitDraggedHandle& pointer, bool) {
    PickAnchorTarget(anchor, pointer.GetPixel(), true);
}

void CLitRLArrowCircular::DragBarb(CLitDrawRLArrow& arrow, sglVec2f point) const {
    const float head = arrow.GetSizes(0).m_fHeadLength, thickness = float(arrow.m_dThickness);
    // The head length is a divisor below, so an arrow without one is left alone.
    if (!(head > 0)) return;
    // The barb stays on the positive side, between the tip and two head lengths behind the base.
    point = {std::max(point.x, 0.0f), std::clamp(point.y, -2 * head, head)};
    FollowBarb(arrow, point.x);
    // The flank never cuts into the band.
    const sglVec2f tip{0, head}, flank{thickness / 2, -head}, fromTip = point - tip;
    // True when the barb lies inside the line from the tip through the band's edge at the base. It
    // is then moved onto that line at the same distance from the tip. With thickness 2, head 4 and
    // point (0.5, 0), it lands near (0.98, 0.09), and the snaps below make that (1, 0).
    if (flank.x * fromTip.y < flank.y * fromTip.x) {
        point = tip + flank * (fromTip.length() / flank.length());
        point.y = std::max(point.y, -2 * head);
    }
    if (point.y > 0 && std::abs(point.x - thickness / 2) < 0.1f * thickness)
        point.x = thickness / 2;
    if (std::abs(point.y) < 0.1f * head) point.y = 0;
    arrow.m_fHeadHalfWidth = point.x;
    // Stored as a fraction of the head length with the sign reversed: 2 behind the base of a head
    // of 4 gives 0.5, and level with the tip gives -1.
    arrow.m_fHeadBack = -point.y / head;
}

void CLitRLArrowCircular::DragTip(CLitDrawRLArrow& arrow, float forward) {
    const auto [width, head, halfWidth, back] = arrow.GetSizes(0);
    // The head stays between half a band width and six widths long; the limits that follow may
    // still raise it.
    forward = std::max(std::min(forward, 6 * width), width / 2);
    // Keeps the tip from falling behind the barbs. At -1 the barbs are level with the tip, and
    // this limit would stop the head from ever shrinking.
    if (arrow.m_fHeadBack != -1) forward = std::max(forward, -back);
    // The flanks never cut into the band.
    const float overhang = halfWidth - width / 2;
    // The shortest head whose flank still meets the base at the band's edge. Width 2, half width 3
    // and back 4 give 1 * 4 / 2 = 2: the line from (0, 2) to (3, -4) passes through (1, 0).
    if (overhang > 0) forward = std::max(forward, width / 2 * back / overhang);
    arrow.m_fHeadLength = forward;
}

void CLitRLArrowCircular::DragSize(CLitDrawRLArrow& arrow, std::int32_t id, const CLitAxis& ray) {
    CLitDrawRLArrowCircular* const circular = GetCircular(*this);
    if (!circular) return;
    const sglVec3f point = FindPointInPlane(id, ray);
    const auto angle = float(OrientedAngle({1, 0, 0}, point, {0, 0, 1}));
    const float sweep = qDegreesToRadians(arrow.m_fAngle);
    const CLitFrame head =
        GetArcHeadFrame(arrow, id == HANDLE_FIRST_BARB || id == HANDLE_FIRST_HEAD);
    switch (id) {
    case HANDLE_ARC_START:
        // Turning moves the whole arc, so the sweep gives up the same angle and the far end stays
        // put. A sweep of 90 with its start dragged to 30 becomes 60, and still ends where it did.
        Turn(angle);
        return circular->SetAngle(qRadiansToDegrees(sweep - angle));
    case HANDLE_ARC_END:
        return circular->SetAngle(qRadiansToDegrees(angle));
    case HANDLE_ARC_MIDDLE:
        // The sweep is kept: with 90 degrees the middle is at 45, so a drag to 60 turns the arrow
        // by 15.
        return Turn(angle - sweep / 2);
    case HANDLE_THICKNESS: {
        const auto [width, length, halfWidth, back] = arrow.GetSizes(0);
        float half = arrow.m_bFlat ? point.length() - arrow.m_fLength
                                   : PointInBand(GetBandFrame(arrow, sweep / 4), ray, false).x;
        // At the head's base the band stays within the flanks.
        if (back + length > 0) half = std::min(half, halfWidth * length / (back + length));
        return arrow.SetThickness(2 * std::max(half, 0.0f));
    }
    case HANDLE_FIRST_BARB:
    case HANDLE_SECOND_BARB:
        return DragBarb(arrow, PointInBand(head, ray, arrow.m_bFlat));
    case HANDLE_FIRST_HEAD:
    case HANDLE_SECOND_HEAD:
        return DragTip(arrow, head.PointToLocal(point).y);
    case HANDLE_SIZE: {
        const float factor = point.length() / (std::numbers::sqrt2_v<float> * arrow.m_fLength);
        // The radius follows only if the sizes accept the factor, so band and arc keep their
        // proportions.
        if (arrow.ScaleSizes(factor)) arrow.m_fLength *= factor;
        return;
    }
    }
}
