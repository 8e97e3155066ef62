/*
 * Converts line strip sets to flat arrays of points with a length per polyline and back, thins
 * such polylines out, and measures lists of separate segments. Simplifying takes two passes: a
 * cheap one drops points crowding the last one kept, then a Douglas-Peucker pass drops those close
 * to the chords that remain. Both compare squared distances with the squared tolerance, which
 * spares the square roots.
 */
#include "engine/geometry/outline/LitPolylines.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglLineStripSet.h"

namespace {

float SquaredLength(const sglVec3f& vector) { return vector.dot(vector); }

// Beyond either end of the segment the nearest end counts. When both ends coincide, as in a closed
// polyline, `along` is 0 and the first return is taken, so the division below never sees a zero
// square.
float SquaredDistanceToSegment(const sglVec3f& point, const sglVec3f& from, const sglVec3f& to) {
    const sglVec3f segment = to - from, offset = point - from;
    const float along = offset.dot(segment), square = SquaredLength(segment);
    if (along <= 0) return SquaredLength(offset);
    if (along >= square) return SquaredLength(point - to);
    return SquaredLength(offset - segment * (along / square));
}

// Needs at least one point. The last point is kept however close it is, so a closed polyline stays
// closed.
std::vector<sglVec3f> DropClosePoints(float squaredTolerance, std::span<const sglVec3f> points) {
    std::vector<sglVec3f> kept{points.front()};
    for (std::size_t i = 1; i < points.size(); ++i)
        if (i + 1 == points.size() || SquaredLength(points[i] - kept.back()) >= squaredTolerance)
            kept.push_back(points[i]);
    return kept;
}

} // namespace

LitPolylines ReadPolylines(const sglLineStripSet& set) {
    LitPolylines polylines;
    if (!set.getVertices().isUsable() || !set.getStripLengths().isUsable()) return polylines;
    for (unsigned strip = 0; strip < set.getNumPrimitives(); ++strip)
        polylines.m_lengths.push_back(set.getStripLengths()[strip]);
    polylines.m_points.resize(geoset::CountCorners(set));
    for (std::size_t i = 0; i < polylines.m_points.size(); ++i)
        polylines.m_points[i] = set.getVertices().getPoint<float>(i);
    return polylines;
}

sglRef<sglLineStripSet> MakeLineStripSet(const LitPolylines& polylines, const sglVec4f& color) {
    const auto set = sglMake<sglLineStripSet>();
    set->setNumPrimitives(unsigned(polylines.m_lengths.size()));
    set->setStripLengths(geoset::Copy(polylines.m_lengths));
    set->setVertices(geoset::Copy(polylines.m_points));
    set->setColors(SGL_OVERALL, geoset::Copy(std::vector{color}));
    return set;
}

double GetLength(const LitSegments& segments) {
    double length = 0;
    for (const auto& [start, end] : segments)
        length += start.distance(end);
    return length;
}

std::optional<sglVec3f> FindMiddle(const LitSegments& segments) {
    double rest = GetLength(segments) / 2;
    // Also ends here for an empty list or a NaN length.
    if (!(rest > 0)) return {};
    for (const auto& [start, end] : segments) {
        const double length = start.distance(end);
        // As `rest` is above 0, so is `length` here. With pieces of 2 and 6, `rest` is 4, then 2,
        // and the point lies a third along the second piece.
        if (length >= rest) return start + (end - start) * float(rest / length);
        rest -= length;
    }
    return {};
}

std::vector<sglVec3f> SimplifyPolyline(float tolerance, std::span<const sglVec3f> points) {
    if (points.empty()) return {};
    const float squaredTolerance = tolerance * tolerance;
    const std::vector<sglVec3f> spaced = DropClosePoints(squaredTolerance, points);

    // The range in hand goes from the last point kept to the top of the stack.
    std::vector<sglVec3f> kept{spaced.front()};
    // Indices still to be reached, the nearest on top.
    std::vector<std::size_t> ends;
    if (spaced.size() > 1) ends.push_back(spaced.size() - 1);
    for (std::size_t first = 0; !ends.empty();) {
        const std::size_t last = ends.back();
        std::size_t farthest = first;
        // Starting at the tolerance leaves `farthest` at `first` when no point exceeds it.
        float largest = squaredTolerance;
        for (std::size_t i = first + 1; i < last; ++i) {
            const float square = SquaredDistanceToSegment(spaced[i], spaced[first], spaced[last]);
            if (!(square > largest)) continue;
            largest = square;
            farthest = i;
        }
        if (farthest != first) {
            // Splits the range: with 0 to 4 split at 2, the stack holds 4 and 2, so 0 to 2 is
            // settled before 2 to 4 and points are kept in order.
            ends.push_back(farthest);
            continue;
        }
        kept.push_back(spaced[last]);
        first = last;
        ends.pop_back();
    }
    return kept;
}

LitPolylines SimplifyPolylines(float tolerance, const LitPolylines& polylines) {
    LitPolylines simple;
    polylines.ForEach([&](std::span<const sglVec3f> points) {
        const std::vector<sglVec3f> kept = SimplifyPolyline(tolerance, points);
        simple.m_points.insert(simple.m_points.end(), kept.begin(), kept.end());
        // An empty polyline still gets its length of 0, so indices match those of the input.
        simple.m_lengths.push_back(std::uint32_t(kept.size()));
    });
    return simple;
}
