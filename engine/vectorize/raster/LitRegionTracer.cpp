#include "engine/vectorize/raster/LitRegionTracer.h"

#include "engine/render/images/LitRasterSurfaceBase.h"
#include "platform/Input.h"

#include <algorithm>
#include <cassert>
#include <tuple>

namespace {

/// Asking for Escape costs more than scanning a column.
constexpr int COLUMNS_PER_POLL = 32;

struct TracedRegion {
    LitRegionBoundary m_boundary;
    /// Label and place: the order among regions of which none holds another.
    std::tuple<std::uint32_t, int, int> m_rank;
    /// An index below the region's own.
    std::optional<std::size_t> m_container;
    /// Regions are taken off in rounds by rank, each as soon as it holds no other.
    int m_nRound = 0;
};

/// Walks with the region to its left, from the upper left corner of its leftmost pixel.
LitRegionBoundary FollowBoundary(const CLitRasterSurfaceBase& labels, const QPoint& seed) {
    // Down, right, up, left; and the pixel that lies ahead and to the left of each.
    constexpr QPoint STEPS[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};
    constexpr QPoint AHEAD_LEFT[] = {{0, 0}, {0, -1}, {-1, -1}, {-1, 0}};
    const std::uint32_t label = labels.GetPixel(seed.x(), seed.y());
    const auto isInside = [&](const QPoint& pixel) {
        return labels.Contains(pixel.x(), pixel.y()) &&
               labels.GetPixel(pixel.x(), pixel.y()) == label;
    };
    LitRegionBoundary boundary;
    QPoint corner = seed;
    int heading = 0;
    do {
        boundary.push_back(corner);
        corner += STEPS[heading];
        const int left = (heading + 1) % 4, right = (heading + 3) % 4;
        if (!isInside(corner + AHEAD_LEFT[heading]))
            heading = left;
        else if (isInside(corner + AHEAD_LEFT[right]))
            heading = right;
    } while (corner != seed);
    return boundary;
}

std::vector<LitRegionBoundary> OrderRegions(std::vector<TracedRegion> regions) {
    for (auto region = regions.rbegin(); region != regions.rend(); ++region) {
        if (!region->m_container) continue;
        TracedRegion& container = regions[*region->m_container];
        container.m_nRound =
            std::max(container.m_nRound, region->m_nRound + (region->m_rank > container.m_rank));
    }
    std::ranges::sort(regions, std::greater(), [](const TracedRegion& region) {
        return std::tie(region.m_nRound, region.m_rank);
    });
    std::vector<LitRegionBoundary> boundaries;
    for (TracedRegion& region : regions)
        boundaries.push_back(std::move(region.m_boundary));
    return boundaries;
}

} // namespace

std::optional<std::vector<LitRegionBoundary>> TraceRegions(const CLitRasterSurfaceBase& labels,
                                                           int labelCount) {
    assert(labels.GetBitsPerPixel() == 8);
    // A pixel of a region that has been found holds FIRST_REGION plus its index.
    constexpr std::uint32_t FIRST_REGION = 256;
    CLitRasterSurfaceBase found(labels.GetWidth(), labels.GetHeight(), 32);
    found.CopyFromAt(labels, 0, 0);

    std::vector<TracedRegion> regions;
    for (int x = 0; x < found.GetWidth(); ++x) {
        if (x % COLUMNS_PER_POLL == 0 && platform::escapeWaiting()) return {};
        for (int y = 0; y < found.GetHeight(); ++y) {
            const std::uint32_t label = found.GetPixel(x, y);
            if (label >= std::uint32_t(labelCount)) continue;
            found.FloodFill(x, y, FIRST_REGION + std::uint32_t(regions.size()));
            TracedRegion& region = regions.emplace_back();
            region.m_boundary = FollowBoundary(labels, {x, y});
            region.m_rank = {label, y, x};
            if (const std::uint32_t neighbour = found.GetPixel(x - 1, y); neighbour >= FIRST_REGION)
                region.m_container = neighbour - FIRST_REGION;
        }
    }
    return OrderRegions(std::move(regions));
}
