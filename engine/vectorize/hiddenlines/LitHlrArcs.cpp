/*
 * Replaces runs of short outline segments by elliptical arcs where an actor has recognised
 * circular features. FindOutlineCircles brings the circles into camera space, and
 * SeparateArcSegments takes the chords that lie on them out of the actor's segments. ProjectCircle
 * gives the ellipse that a circle makes in the window, and ExtractEllipseArcs fits strips of
 * window points to it, handing back as plain segments what doesn't fit. PruneEllipseArcs finally
 * settles arcs whose ends meet. Tolerances of the first two steps are in camera units, those of
 * the later ones in pixels.
 */
#include "engine/vectorize/hiddenlines/LitHlrArcs.h"

#include "engine/geometry/math/LitCurve.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/vectorize/hiddenlines/LitHlrView.h"

#include <algorithm>

namespace {

bool IsSameCircle(const HlrCircle& a, const HlrCircle& b, double tolerance) {
    return a.m_center.distance(b.m_center) < tolerance &&
           std::abs(a.m_dRadius - b.m_dRadius) < tolerance &&
           std::abs(a.m_normal.dot(b.m_normal)) > std::cos(std::atan2(tolerance, a.m_dRadius));
}

/// The squared distances of the segment's ends from the circle; empty when it is no short chord.
std::optional<double> GetChordError(const HlrSegment& segment, const HlrCircle& circle,
                                    double tolerance) {
    double error = 0;
    HlrSegment inPlane;
    for (int i = 0; i < 2; ++i) {
        // Each end is split into its height above the circle's plane and its distance aside from
        // the rim within that plane. Both must be within the tolerance.
        const double height = circle.m_normal.dot(segment[i] - circle.m_center);
        if (std::abs(height) > tolerance) return {};
        inPlane[i] = segment[i] - circle.m_center - circle.m_normal * height;
        const double aside = inPlane[i].length() - circle.m_dRadius;
        if (std::abs(aside) > tolerance) return {};
        error += height * height + aside * aside;
    }
    // The middle of a chord lies inside the circle, at the radius times the cosine of half its
    // angle. The bound of 0.9 thus admits chords of up to about 51 degrees. The chord must also be
    // nearly at a right angle to the radius through its middle.
    sglVec3d middle = (inPlane[0] + inPlane[1]) / 2;
    const double distance = middle.normalize();
    if (distance < 0.9 * circle.m_dRadius || distance > circle.m_dRadius ||
        std::abs(middle.dot((inPlane[1] - inPlane[0]).normalized())) > 0.1)
        return {};
    return error;
}

// Sets one bit for each quadrant around the centre that holds a point; a point right of and above
// it in y sets bit 3. Points level with the centre in x or y don't count.
bool SurroundsCenter(std::span<const sglVec3f> points, const sglVec3f& center) {
    unsigned quadrants = 0;
    for (const sglVec3f& point : points)
        if (point.x != center.x && point.y != center.y)
            quadrants |= 1u << ((point.x > center.x) + 2 * (point.y > center.y));
    return quadrants == 0xF;
}

/// The index of the last point before the first sharp turn, or of the one that closes a loop; 0
/// when there is no run of two segments.
std::size_t FindSmoothRun(std::span<const sglVec3f> points) {
    // A cosine of 0.1 permits turns of up to about 84 degrees between neighbouring segments.
    constexpr float SAME_POINT = 0.001f, LEAST_COSINE = 0.1f;
    std::size_t last = 0;
    for (std::size_t i = 2; i < points.size(); ++i) {
        sglVec3f before = points[i - 1] - points[i - 2], after = points[i] - points[i - 1];
        if (before.normalize() < SAME_POINT || after.normalize() < SAME_POINT ||
            before.dot(after) <= LEAST_COSINE)
            break;
        last = i;
        if (points[i].equals(points[0], SAME_POINT)) break;
    }
    return last;
}

/// Makes the whole ellipse the arc that the strip begins with. Returns the index of the point where
/// that ends; 0 when there is none.
std::size_t FitEllipseArc(std::span<const sglVec3f> strip, CLitVectoEllipseArc& arc) {
    constexpr std::size_t FEWEST_POINTS_OF_LOOP = 7;
    if (strip.size() <= 2) return 0;
    const auto isLoop = [&](std::span<const sglVec3f> points) {
        return points.size() >= FEWEST_POINTS_OF_LOOP && SurroundsCenter(points, arc.m_center);
    };
    // A strip that closes on itself is either the whole ellipse, which arc still is at this point,
    // or no arc at all.
    if (strip.front() == strip.back()) return isLoop(strip) ? strip.size() - 1 : 0;

    std::vector<sglVec3f> points;
    for (const sglVec3f& point : strip)
        points.push_back(arc.ProjectPoint(point));
    const std::size_t last = FindSmoothRun(points);
    if (!last) return 0;
    // The closing point is left out of the loop test, as it repeats the first one.
    if (points[last].equals(points[0], 0.001))
        return isLoop(std::span(points).first(last)) ? last : 0;

    const sglVec3f middle = points[last / 2];
    arc.m_start = points[0];
    arc.m_end = points[last];
    // An arc whose middle point is within a pixel of an end is too small to fit and stays as
    // segments.
    if (middle.distance(arc.m_start) <= 1 || middle.distance(arc.m_end) <= 1) return 0;
    // Puts all arcs in the same sense of rotation. For a start (0, 0), middle (5, 3) and end (10,
    // 0) the cross product is -30, so the ends are swapped.
    if ((middle - arc.m_start).cross(arc.m_end - arc.m_start).z < 0)
        std::swap(arc.m_start, arc.m_end);
    arc.m_bFullEllipse = false;
    // Must follow the final choice of the ends, on which the flag depends.
    arc.UpdateLargeArcFlag();
    return last;
}

} // namespace

std::vector<HlrCircle> FindOutlineCircles(CLitActor& actor, const sglMatrixd& toCamera,
                                          double tolerance) {
    constexpr double EDGE_ON = 0.02;
    std::vector<HlrCircle> circles;
    // The radius of a feature is used unscaled below, so a scaled actor gets no circles.
    if (actor.GetWorldFrame().GetScale().distance({1, 1, 1}) >= 0.001f) return circles;
    std::vector<LitRef<CLitObject>> features;
    actor.GetRecognizedFeatures(features);
    for (const LitRef<CLitObject>& feature : features) {
        const auto* const arc = dynamic_cast<const CLitArc*>(feature.get());
        if (!arc) continue;
        const CLitFrame& frame = arc->GetFrame();
        const HlrCircle circle{
            TransformPoint4x4d(toCamera, frame.GetOrigin()),
            TransformVec4(sglVec3d(frame.GetZAxis()), 0.0, toCamera).xyz().normalized(),
            arc->GetRadius()};
        // A circle seen almost edge-on would project to a sliver: below 0.02 the short axis is
        // under a fiftieth of the long one. Its outline stays as segments.
        if (std::abs(circle.m_normal.z) >= EDGE_ON &&
            std::ranges::none_of(circles, [&](const HlrCircle& known) {
                return IsSameCircle(circle, known, tolerance);
            }))
            circles.push_back(circle);
    }
    return circles;
}

std::map<int, HlrSegments>
SeparateArcSegments(HlrSegments& segments, std::span<const HlrCircle> circles, double tolerance) {
    std::map<int, HlrSegments> chords;
    // Each segment goes to the circle with the least error, so none is used twice; on a tie the
    // earlier circle keeps it. The keys of the result are indices into circles.
    std::erase_if(segments, [&](const HlrSegment& segment) {
        int best = HLR_NO_CIRCLE;
        double least = 0;
        for (int i = 0; i < std::ssize(circles); ++i) {
            const std::optional<double> error = GetChordError(segment, circles[i], tolerance);
            if (error && (best == HLR_NO_CIRCLE || *error < least)) {
                best = i;
                least = *error;
            }
        }
        if (best != HLR_NO_CIRCLE) chords[best].push_back(segment);
        return best != HLR_NO_CIRCLE;
    });
    // A lone chord is no evidence of an arc. It goes back to the segments before its entry is
    // erased, or the line would be lost.
    for (const auto& [circle, list] : chords)
        if (list.size() == 1) segments.push_back(list.front());
    std::erase_if(chords, [](const auto& entry) { return entry.second.size() == 1; });
    return chords;
}

CLitVectoEllipseArc ProjectCircle(const HlrCircle& circle, const HlrView& view) {
    CLitVectoEllipseArc ellipse;
    ellipse.m_center = sglVec3f(view.ToWindow(circle.m_center));
    ellipse.m_center.z = 0;
    // The long axis is at a right angle to the normal, whose y points down in the window.
    ellipse.m_fRotation = float(std::atan2(-circle.m_normal.x, -circle.m_normal.y));
    ellipse.m_fRadiusX = float(circle.m_dRadius / view.GetPixelSize());
    // The tilt shortens one axis: a normal with z = 0.5 turns a long radius of 100 pixels into a
    // short one of 50.
    ellipse.m_fRadiusY = float(std::abs(circle.m_normal.z) * ellipse.m_fRadiusX);
    return ellipse;
}

std::vector<CLitVectoEllipseArc> ExtractEllipseArcs(const LitPolylines& strips,
                                                    const CLitVectoEllipseArc& ellipse,
                                                    std::vector<sglVec3f>& rest) {
    std::vector<CLitVectoEllipseArc> arcs;
    strips.ForEach([&](std::span<const sglVec3f> strip) {
        CLitVectoEllipseArc arc = ellipse;
        const std::size_t last = FitEllipseArc(strip, arc);
        if (last) arcs.push_back(arc);
        // Starts where the arc ended. With 10 points and last = 6, the three segments from point 6
        // on are left over; with last = 0 the whole strip is.
        for (std::size_t i = last + 1; i < strip.size(); ++i)
            rest.insert(rest.end(), {strip[i - 1], strip[i]});
    });
    return arcs;
}

void PruneEllipseArcs(std::vector<HlrArc>& arcs) {
    const auto isClosed = [](const CLitVectoEllipseArc& arc) {
        return !arc.m_bFullEllipse && arc.m_start.distance(arc.m_end) < 1;
    };
    // A large arc whose ends are less than a pixel apart is a full turn. This must come before the
    // erase, which drops the remaining closed arcs as specks but spares full ellipses.
    for (HlrArc& arc : arcs)
        if (isClosed(arc.m_ellipse) && arc.m_ellipse.m_bLargeArc)
            arc.m_ellipse.m_bFullEllipse = true;
    std::erase_if(arcs, [&](const HlrArc& arc) { return isClosed(arc.m_ellipse); });
}
