/*
 * Cuts segments and polygons at planes, and drops segments that match others. The height above a
 * plane is linear between two points, so the heights of both ends are enough to find a crossing.
 * HlrInterval gathers the cuts of a region's half spaces as parameters and turns them into points
 * once, at the end.
 */
#include "engine/vectorize/hiddenlines/LitHlrSegment.h"

#include <algorithm>

// From -1 at the start to 3 at the end, the function crosses zero at -1 / (-1 - 3) = 0.25, which
// becomes the new start. The divisor can't be zero, as just one of the values is negative there.
bool HlrInterval::Keep(double atStart, double atEnd) {
    if (atStart < 0 && atEnd < 0) return false;
    if (atStart < 0)
        m_dFrom = std::max(m_dFrom, atStart / (atStart - atEnd));
    else if (atEnd < 0)
        m_dTo = std::min(m_dTo, atStart / (atStart - atEnd));
    // A single point left over, as from -1 to 0, counts as nothing.
    return m_dFrom < m_dTo;
}

HlrSegment HlrInterval::Of(const HlrSegment& segment) const {
    const auto& [a, b] = segment;
    return {a + (b - a) * m_dFrom, m_dTo == 1 ? b : a + (b - a) * m_dTo};
}

HlrSegments ClipSegments(const HlrSegments& segments, const HlrRegion& region) {
    return ClipSegments(segments, std::span(&region, 1));
}

HlrSegments ClipSegments(const HlrSegments& segments, std::span<const HlrRegion> regions) {
    HlrSegments kept;
    kept.reserve(segments.size());
    for (const HlrSegment& segment : segments)
        for (const HlrRegion& region : regions) {
            // Each region starts from the whole segment again, so one segment can yield a piece
            // per region.
            HlrInterval inside;
            if (std::ranges::all_of(region, [&](const HlrHalfSpace& side) {
                    return inside.Keep(side.GetHeight(segment[0]), side.GetHeight(segment[1]));
                }))
                kept.push_back(inside.Of(segment));
        }
    return kept;
}

void ClipPolygon(std::vector<sglVec3d>& polygon, const HlrRegion& region) {
    std::vector<sglVec3d> kept;
    for (const HlrHalfSpace& side : region) {
        kept.clear();
        for (std::size_t i = 0; i < polygon.size(); ++i) {
            const sglVec3d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
            const double from = side.GetHeight(a), to = side.GetHeight(b);
            // A corner on the plane is kept here, and its product of 0 adds no crossing below, so
            // it isn't doubled.
            if (from >= 0) kept.push_back(a);
            if (from * to < 0) kept.push_back(a + (b - a) * (from / (from - to)));
        }
        polygon.swap(kept);
    }
}

void RemoveMatchingSegments(const HlrSegments& probes, HlrSegments& segments, double tolerance) {
    // Midpoints are sorted along a direction that no model is aligned with. Its components add up
    // to 1, so that keys of matching segments differ by less than the tolerance.
    const auto getKey = [](const HlrSegment& segment) {
        return sglVec3d{0.4371, 0.3217, 0.2412}.dot(segment[0] + segment[1]) / 2;
    };
    using Entry = std::pair<double, const HlrSegment*>;
    std::vector<Entry> index;
    index.reserve(probes.size());
    for (const HlrSegment& probe : probes)
        index.emplace_back(getKey(probe), &probe);
    std::ranges::sort(index, {}, &Entry::first);

    std::erase_if(segments, [&](const HlrSegment& segment) {
        const double key = getKey(segment);
        for (auto entry = std::ranges::lower_bound(index, key - tolerance, {}, &Entry::first);
             entry != index.end() && entry->first <= key + tolerance; ++entry) {
            const auto& [a, b] = *entry->second;
            // A probe 0.05 long matches within 0.005 even if the tolerance is 0.01; otherwise very
            // short segments would match their neighbours.
            const double reach = std::min(tolerance, 0.1 * a.distance(b));
            if ((a.equals(segment[0], reach) && b.equals(segment[1], reach)) ||
                (a.equals(segment[1], reach) && b.equals(segment[0], reach)))
                return true;
        }
        return false;
    });
}
