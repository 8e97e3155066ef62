/*
 * Builds the measurements that rest on picked points: distance, angle, arc length, and radius or
 * diameter through three points. FindCandidate and Accepts decide what may be picked next, and
 * Build turns the collected references into an actor, mostly through a static BuildQuotation that
 * works without a tool object. Points that coincide with an earlier pick are refused by way of
 * IsPickedAlready. The arc and circle tools compute with ways from the first point where precision
 * counts, and return null when no arc or circle can be fitted.
 */
#include "engine/measurements/tools/LitQueryPoints.h"

#include "engine/geometry/measure/LitMeasure.h"
#include "engine/measurements/arcs/LitQuotationAngle.h"
#include "engine/measurements/arcs/LitQuotationArc.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/tools/LitQueryEdges.h"
#include "platform/Texts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Three prompts for the points and a fourth for placing the text, shared by the angle, arc and
// circle tools.
std::vector<LitToolText> MakeThreePointPrompts() {
    return {LIT_PROMPT_POINT, LIT_PROMPT_SECOND_POINT, LIT_PROMPT_THIRD_POINT,
            LIT_PROMPT_POSITION_TEXT};
}

/// A preview tells by the colour of its dots whether the last point has snapped.
LitAttachKind GetDotKind(const LitPlacement& placement, LitReferences points) {
    // Reads the last reference, so the list must not be empty. Outside a preview the kind is
    // fixed, and how the last point was picked leaves no trace in the document.
    return placement.IsPreview() ? points.back().m_nKind : LIT_ATTACH_MODEL;
}

/// No circle passes through a point twice, and no angle has an arm that ends in its corner: the
/// user would be left without a way to go on.
bool IsPickedAlready(LitReferences fixed, const LitReference& candidate) {
    // Compares positions exactly and ignores the actor, so a corner of another part at the very
    // same place counts as picked too. An empty list refuses nothing.
    return std::ranges::any_of(
        fixed, [&](const LitReference& point) { return point.GetPoint() == candidate.GetPoint(); });
}

// Gives the start, the end, a point between them and a fourth point that is zero when unused. With
// a radius of 10 and a sweep of a quarter turn, the local points are (10,0), (0,10) and about
// (7.07,7.07).
LitArcPoints GetPointsOfEdge(const LitReference& arc) {
    constexpr float TURN = 2 * std::numbers::pi_v<float>, GAP = 1e-3f;
    const CLitFrame frame = arc.GetFrame();
    const auto at = [&](float x, float y) {
        return frame.PointToGlobal({x * arc.m_fSize, y * arc.m_fSize, 0});
    };
    const float sweep = arc.m_fSweep;
    // Start and end of a full turn coincide, so three points could not fix the circle and a fourth
    // is needed. The gap lets a sweep that falls short by rounding count as full: 6.283 does, 6.28
    // does not.
    if (sweep < TURN - GAP)
        return {at(1, 0), at(std::cos(sweep), std::sin(sweep)),
                at(std::cos(sweep / 2), std::sin(sweep / 2)), sglVec3f()};
    // The world's origin would stand for no point at all.
    const sglVec3f side = at(0, 1).length() >= at(0, -1).length() ? at(0, 1) : at(0, -1);
    return {at(-1, 0), at(-1, 0), at(1, 0), side};
}

/// Far from the world's origin, its coordinates are coarser than what is measured.
std::optional<float> MeasureArc(LitReferences references) {
    constexpr float TURN = 2 * std::numbers::pi_v<float>;
    const LitReference &first = references.front(), &last = references.back();
    // A picked edge knows its radius and sweep, so nothing is fitted. The cap keeps a sweep
    // slightly above a full turn from giving more than the circumference: radius 10 and sweep 6.3
    // give about 62.83, not 63.
    if (last.GetShape() == LitReference::ARC) return last.m_fSize * std::min(last.m_fSweep, TURN);
    // The first point becomes zero and the others are ways from it, in the order start, end,
    // middle. Near 1,000,000 a float moves in steps of 0.0625, which would show in a short arc.
    // Without an edge, three references are required here.
    const auto arc = LitMeasuredArc::Fit(
        {sglVec3f(), references[1].GetWayFrom(first), last.GetWayFrom(first), sglVec3f()});
    return arc ? std::optional(arc->GetLength()) : std::nullopt;
}

/// Leaves only what lies between the points, unless they lie all around the centre.
void ShortenTo(CLitArc& circle, const std::array<sglVec3f, 3>& points) {
    constexpr double CIRCLE = 2 * std::numbers::pi;
    std::array<double, 3> angles;
    std::ranges::transform(points, angles.begin(), [&](const sglVec3f& point) {
        const sglVec3f local = circle.GetFrame().PointToLocal(point);
        return std::atan2(local.y, local.x);
    });
    std::ranges::sort(angles);
    // Each round tries the span that begins at one angle and runs round to the one before it, so
    // that it covers all three points. For sorted angles of -170, 160 and 170 degrees, the first
    // span is 340 and is skipped; the second runs from 160 to 190 and is kept as 30. At most one
    // span can be below half a turn. If none is, the circle stays whole.
    for (const std::size_t i : {0, 1, 2}) {
        const double start = angles[i], end = i > 0 ? angles[i - 1] + CIRCLE : angles[2];
        if (end - start >= CIRCLE / 2) continue;
        const CLitFrame& frame = circle.GetFrame();
        const auto at = [&](double angle) {
            return frame.VectorToGlobal({float(std::cos(angle)), float(std::sin(angle)), 0});
        };
        // The new frame has its first axis at the start angle, so that the sweep counts from zero.
        // It is built completely before the assignment, which matters because the lambda reads the
        // very frame that is replaced.
        circle.GetFrame() = {frame.GetOrigin(), at(start), at(start + CIRCLE / 4)};
        circle.SetAngle(end - start);
        return;
    }
}

} // namespace

// Without an actor under the pointer there is no reference. Alt makes no difference on a
// coordinate system, which takes the snapped point either way.
std::optional<LitReference> FindPointOrCenter(const LitPick& pick) {
    if (!pick.m_pActor) return {};
    return IsAltHeld(pick) && !pick.m_pActor->IsCoordinateSystem()
               ? LitReference::FindArcCenter(pick)
               : LitReference::AtSnappedPoint(pick);
}

// Distance

CLitQueryQuotationBetweenPoints::CLitQueryQuotationBetweenPoints()
    : CLitQueryLinked(
          {LIT_PROMPT_POINT_OR_CENTER, LIT_PROMPT_POINT_OR_CENTER, LIT_PROMPT_POSITION_TEXT}) {}

std::optional<LitReference>
CLitQueryQuotationBetweenPoints::FindCandidate(const LitPick& pick) const {
    return FindPointOrCenter(pick);
}

bool CLitQueryQuotationBetweenPoints::Accepts(const LitReference& candidate) const {
    return !IsPickedAlready(m_references, candidate);
}

LitRef<CLitActor> CLitQueryQuotationBetweenPoints::Build(const LitPlacement& placement,
                                                         LitReferences points) const {
    return BuildQuotation(placement, points);
}

LitRef<CLitQuotation> CLitQueryQuotationBetweenPoints::BuildQuotation(const LitPlacement& placement,
                                                                      LitReferences points) {
    const auto distance = placement.StartMeasurement<CLitQuotationBetweenPoints>(
        points, GetDotKind(placement, points));
    placement.Finish(*distance, GetMiddle(points), LIT_WORD_LINEAR);
    return distance;
}

// Angle

CLitQueryQuotationAngle::CLitQueryQuotationAngle() : CLitQueryCreation(MakeThreePointPrompts()) {}

std::optional<LitReference> CLitQueryQuotationAngle::FindCandidate(const LitPick& pick) const {
    // A centre of an arc wins over the snapped point without Alt being held. The fallback means
    // that there is always a candidate, even over empty space, which is why Accepts has to check
    // for an actor.
    return LitReference::FindArcCenter(pick).value_or(LitReference::AtSnappedPoint(pick));
}

bool CLitQueryQuotationAngle::Accepts(const LitReference& candidate) const {
    return candidate.GetActor() && !IsPickedAlready(m_references, candidate);
}

LitRef<CLitActor> CLitQueryQuotationAngle::Build(const LitPlacement& placement,
                                                 LitReferences points) const {
    return BuildQuotation(placement, points);
}

LitRef<CLitQuotation> CLitQueryQuotationAngle::BuildQuotation(const LitPlacement& placement,
                                                              LitReferences points) {
    const auto angle =
        placement.StartMeasurement<CLitQuotationAngle>(points, GetDotKind(placement, points));
    placement.Finish(*angle, GetMiddle(points), LIT_WORD_ANGLE);
    return angle;
}

// Arc length

CLitQueryQuotationArc::CLitQueryQuotationArc() : CLitQueryCreation(MakeThreePointPrompts()) {}

std::optional<LitReference> CLitQueryQuotationArc::FindCandidate(const LitPick& pick) const {
    if (IsAltHeld(pick)) return LitReference::FindArc(pick);
    // Without Alt only vertices of meshes count. A vertex that was picked before is dropped here
    // already and so never becomes a candidate.
    if (!pick.m_pActor || !pick.m_pActor->IsMesh()) return {};
    const LitReference vertex = LitReference::AtVertex(pick);
    return IsPickedAlready(m_references, vertex) ? std::nullopt : std::optional(vertex);
}

bool CLitQueryQuotationArc::IsComplete(LitReferences references) const {
    // One arc is enough in place of three points. As only the last reference is examined, an arc
    // picked after one or two points completes the measurement as well, and BuildQuotation then
    // ignores those points.
    return CLitQueryCreation::IsComplete(references) ||
           (!references.empty() && references.back().GetShape() == LitReference::ARC);
}

LitToolText CLitQueryQuotationArc::GetPrompt(LitReferences fixed,
                                             const LitReference* candidate) const {
    if (candidate && candidate->GetShape() == LitReference::ARC) return LIT_PROMPT_ARC;
    return CLitQueryCreation::GetPrompt(fixed, candidate);
}

LitRef<CLitActor> CLitQueryQuotationArc::Build(const LitPlacement& placement,
                                               LitReferences references) const {
    return BuildQuotation(placement, references);
}

// Works on two tracks: the points in the world place the drawn arc, while MeasureArc finds the
// displayed length separately. If either fails, null is returned before any measurement is
// started.
LitRef<CLitQuotation> CLitQueryQuotationArc::BuildQuotation(const LitPlacement& placement,
                                                            LitReferences references) {
    const bool isEdge = references.back().GetShape() == LitReference::ARC;
    const LitArcPoints points =
        isEdge ? GetPointsOfEdge(references.back())
               : LitArcPoints{references[0].GetPoint(), references[1].GetPoint(),
                              references[2].GetPoint(), sglVec3f()};
    const std::optional<LitMeasuredArc> fitted = LitMeasuredArc::Fit(points);
    const std::optional<float> length = MeasureArc(references);
    if (!fitted || !length) return nullptr;
    // The measurement hangs on a single reference that has the frame of the fitted arc and the
    // actor of the edge, or else that of the first point.
    const LitReference start(LitReference::POINT, fitted->m_frame,
                             (isEdge ? references.back() : references.front()).GetActor());
    const auto arc = placement.StartMeasurement<CLitQuotationArc>({&start, 1}, LIT_ATTACH_MODEL);
    // Corners of other parts aren't found on the one that the arc hangs on.
    arc->GetDrawableAs<CLitDrawQuotationArc>()->m_bBetweenCorners =
        isEdge || std::ranges::all_of(references, [&](const LitReference& point) {
            return point.m_bOfShape && point.GetActor() == start.GetActor();
        });
    arc->FitArc(points);
    // Set after FitArc, so that the length from MeasureArc is the one that stands in the end.
    arc->GetDrawableAs<CLitDrawQuotationArc>()->m_fLength = *length;
    arc->SetPreString(platform::text(LIT_WORD_LENGTH) + QStringLiteral(" ="));
    placement.Finish(*arc, points[LIT_ARC_MIDDLE], LIT_WORD_LENGTH);
    return arc;
}

// Circle through three points

CLitQueryQuotationRadius3Points::CLitQueryQuotationRadius3Points(bool radiusMode)
    : CLitQueryCreation(MakeThreePointPrompts()), m_bRadiusMode(radiusMode) {}

std::optional<LitReference>
CLitQueryQuotationRadius3Points::FindCandidate(const LitPick& pick) const {
    // After the first point, anything on another actor is ignored.
    if (!m_references.empty() && pick.m_pActor != m_references.front().GetActor()) return {};
    const std::optional<LitReference> point =
        LitReference::FindArcCenterOr(pick, LitReference::AtVertex(pick));
    return point && IsPickedAlready(m_references, *point) ? std::nullopt : point;
}

// The other points would be sought on a part that can't be clicked any more.
void CLitQueryQuotationRadius3Points::PrepareStep(const LitPick&) {
    // Accepts turns away candidates without an actor, and the unchecked GetActor here relies on
    // that.
    if (!m_references.empty() && !m_references.front().GetActor()->IsVisible()) Reset();
}

CLitActor* CLitQueryQuotationRadius3Points::GetHighlightedActor(CLitActor* picked) const {
    return m_references.empty() ? CLitQueryCreation::GetHighlightedActor(picked)
                                : m_references.front().GetActor();
}

QPoint CLitQueryQuotationRadius3Points::GetPreviewPixel(const LitPick& pick, LitReferences) const {
    return pick.m_mouse.m_point;
}

LitRef<CLitActor> CLitQueryQuotationRadius3Points::Build(const LitPlacement& placement,
                                                         LitReferences points) const {
    // Seen from the first one.
    const std::array ways = {sglVec3f(), points[1].GetWayFrom(points[0]),
                             points[2].GetWayFrom(points[0])};
    LitValue<CLitArc> circle;
    // Points on a straight line have no circle through them and give no measurement.
    if (!CircleFromThreePoints(*circle, ways[0], ways[1], ways[2])) return nullptr;
    // Circle and points are both still relative to the first point here, so this must come before
    // the origin is moved into the world.
    ShortenTo(*circle, ways);
    const sglVec3f center = circle->GetFrame().GetOrigin();
    // The fitted centre is a way from the first point. If it is (1,1,0) and that point lies at
    // (100,50,0), the centre in the world is (101,51,0).
    circle->GetFrame().SetOrigin(points[0].GetPoint() + center);
    LitReference arc(LitReference::ARC, circle->GetFrame(), points[0].GetActor());
    // The centre is also given in the owner's own coordinates. The way to it is turned as a
    // vector, without the owner's position, and added to the first point's own origin, so the sum
    // avoids the coarser world coordinates.
    if (const CLitActor* const owner = arc.GetAnchorOwner())
        arc.SetOwnPoint(points[0].GetOwnFrame().GetOrigin() +
                        owner->GetWorldFrame().VectorToLocal(center));
    arc.m_fSize = float(circle->GetRadius());
    arc.m_fSweep = float(circle->GetAngle());
    // The arc counts as part of the shape only if all three points do.
    arc.m_bOfShape = std::ranges::all_of(points, &LitReference::m_bOfShape);
    return m_bRadiusMode ? CLitQueryQuotationRadius::BuildQuotation(placement, arc)
                         : CLitQueryQuotationDiameter::BuildQuotation(placement, arc);
}
