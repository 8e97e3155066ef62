/*
 * Computes a square shadow image on the processor. LitMakeShadowImage shares the casters out among
 * threads; in each, HoldUpLight cuts the triangles at the caster's planes and Light rasterizes
 * them, starting from full light and dimming each covered pixel. Every thread has a Light of its
 * own, so pixels need no locking. At the end the lights are multiplied together and inverted into
 * shadow.
 */
#include "engine/passes/effects/LitShadowImage.h"

#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <future>
#include <thread>

namespace {

/// Parts of a pixel that corners are rounded to, so that neighbours share no pixel and leave none.
constexpr int SUBPIXELS = 256;
/// Triangles that are worth a thread.
constexpr std::size_t SHADOW_THREAD_TRIANGLES = 5000;

// In parts of a pixel, 256 to each. Products of differences need 64 bits: corners up to 1e6 pixels
// away differ by up to 5.12e8 parts, and the product of two such differences is about 2.6e17.
struct ShadowCorner {
    std::int64_t x, y;
};

/// What is left of the light.
class Light {
public:
    explicit Light(int side) : m_nSide(side), m_left(std::size_t(side) * std::size_t(side), 255) {}

    void HoldUp(ShadowCorner a, ShadowCorner b, ShadowCorner c, std::uint8_t opacity) {
        // Twice the area, with a sign for the direction of turning. Swapping two corners makes
        // every triangle turn the same way, so that inside means 0 or more at each edge; without
        // area there is no inside.
        const std::int64_t area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        if (!area) return;
        if (area < 0) std::swap(b, c);
        // Pixels whose middles may lie inside.
        const auto first = [](std::int64_t least) {
            // Pixel 0 has its middle at 128. A least value of 128 gives 255 / 256 = 0 and includes
            // it; 129 gives 256 / 256 = 1 and does not.
            return std::max<std::int64_t>((least + SUBPIXELS / 2 - 1) / SUBPIXELS, 0);
        };
        const auto last = [this](std::int64_t most) {
            // The counterpart: a most value of 128 gives 256 / 256 - 1 = 0, while 127 gives -1, so
            // that pixel 0 is left out.
            return std::min<std::int64_t>((most + SUBPIXELS / 2) / SUBPIXELS, m_nSide) - 1;
        };
        const std::int64_t left = first(std::min({a.x, b.x, c.x}));
        const std::int64_t right = last(std::max({a.x, b.x, c.x}));
        const std::int64_t bottom = first(std::min({a.y, b.y, c.y}));
        const std::int64_t top = last(std::max({a.y, b.y, c.y}));
        // The triangle lies outside the image, or slips between the middles of pixels.
        if (left > right || bottom > top) return;

        const std::array edges{Edge(a, b, left, bottom), Edge(b, c, left, bottom),
                               Edge(c, a, left, bottom)};
        for (std::int64_t y = bottom; y <= top; ++y) {
            std::uint8_t* const row = m_left.data() + y * m_nSide;
            std::array<std::int64_t, 3> heights;
            for (std::size_t i = 0; i < edges.size(); ++i)
                heights[i] = edges[i].m_start + edges[i].m_upward * (y - bottom);
            for (std::int64_t x = left; x <= right; ++x) {
                // The combined number is negative as soon as one of the three is, so one test
                // covers the three edges. Adding 127 rounds to the nearest: full light under an
                // opacity of 128 becomes (255 * 127 + 127) / 255 = 127.
                if ((heights[0] | heights[1] | heights[2]) >= 0)
                    row[x] = std::uint8_t((row[x] * (255 - opacity) + 127) / 255);
                for (std::size_t i = 0; i < edges.size(); ++i)
                    heights[i] += edges[i].m_rightward;
            }
        }
    }
    // Light that passes both is the product: 127 and 127 leave (127 * 127 + 127) / 255 = 63, as if
    // one Light had met both casters. The two must have the same side.
    void HoldUpAs(const Light& other) {
        for (std::size_t i = 0; i < m_left.size(); ++i)
            m_left[i] = std::uint8_t((m_left[i] * other.m_left[i] + 127) / 255);
    }
    // Gives the pixels away, so the Light cannot be used afterwards.
    std::vector<std::uint8_t> TakeShadow() {
        for (std::uint8_t& pixel : m_left)
            pixel = std::uint8_t(255 - pixel);
        return std::move(m_left);
    }

private:
    /// On which side of an edge a pixel's middle lies: 0 and more is inside.
    struct Edge {
        Edge(const ShadowCorner& from, const ShadowCorner& to, std::int64_t x, std::int64_t y)
            : m_rightward((from.y - to.y) * SUBPIXELS), m_upward((to.x - from.x) * SUBPIXELS) {
            constexpr int MIDDLE = SUBPIXELS / 2;
            m_start = (to.x - from.x) * (y * SUBPIXELS + MIDDLE - from.y) -
                      (to.y - from.y) * (x * SUBPIXELS + MIDDLE - from.x);
            // What lies on an edge belongs to one of its sides.
            const bool owns = to.y < from.y || (to.y == from.y && to.x > from.x);
            // Two neighbours run along their shared edge in opposite directions, so one of them
            // owns it. For the other, a middle exactly on the edge goes from 0 to -1 and lies
            // outside; otherwise translucent surfaces would show darker seams. The numbers are
            // whole, so no other pixel is affected.
            m_start -= !owns;
        }
        std::int64_t m_start, m_rightward, m_upward;
    };

    int m_nSide;
    std::vector<std::uint8_t> m_left;
};

using Polygon = std::vector<sglVec3f>;

// Not divided by the normal's length: the sign and the ratio of two heights are right for any
// length, and CutBehind uses nothing else.
float GetHeight(const sglVec4f& plane, const sglVec3f& point) {
    return plane.x * point.x + plane.y * point.y + plane.z * point.z + plane.w;
}

void CutBehind(const sglVec4f& plane, Polygon& polygon) {
    Polygon kept;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const sglVec3f &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        const float start = GetHeight(plane, from), end = GetHeight(plane, to);
        if (start >= 0) kept.push_back(from);
        // Heights of 3 and -1 put the new corner at 3 / (3 + 1) = 0.75 of the way. The signs
        // differ here, so the divisor is not 0. A polygon wholly behind the plane ends up empty.
        if ((start >= 0) != (end >= 0))
            kept.push_back(from + (to - from) * (start / (start - end)));
    }
    polygon = std::move(kept);
}

void HoldUpLight(const LitShadowCaster& caster, Light& light) {
    const sglMatrixf& m = caster.m_toPixels;
    const auto place = [&m](const sglVec3f& point) {
        const auto round = [](float value) {
            // What is broken or far away stands at the edge.
            constexpr float FAR = 1e6f;
            // A value that is not a number fails both comparisons and becomes 0 as well. The limit
            // also keeps the products in Light within 64 bits.
            return value > -FAR && value < FAR ? std::llround(value * SUBPIXELS) : 0;
        };
        // The third coordinate is dropped, since the order along the light does not matter for
        // what is left of it. There is no division by w, so the matrix has to be affine.
        return ShadowCorner{round(m[0] * point.x + m[4] * point.y + m[8] * point.z + m[12]),
                            round(m[1] * point.x + m[5] * point.y + m[9] * point.z + m[13])};
    };
    const sglGeoSet& surface = *caster.m_pSurface;
    const sglVertexPtr& vertices = surface.getVertices();
    const sglGeoTopology topology = surface.getTopology();
    const auto getPoint = [&](std::size_t corner) {
        return vertices.getPoint<float>(topology.vertexIndices ? (*topology.vertexIndices)[corner]
                                                               : corner);
    };
    Polygon polygon;
    sglVisitTriangles(surface.getPrimitiveMode(), surface.getNumPrimitives(), topology.lengths,
                      [&](std::size_t a, std::size_t b, std::size_t c) {
                          const sglVec3f corners[] = {getPoint(a), getPoint(b), getPoint(c)};
                          if (caster.m_bounds.empty())
                              return light.HoldUp(place(corners[0]), place(corners[1]),
                                                  place(corners[2]), caster.m_nOpacity);
                          polygon.assign(std::begin(corners), std::end(corners));
                          for (const sglVec4f& plane : caster.m_bounds)
                              CutBehind(plane, polygon);
                          // The cut polygon is still convex, so a fan from its first corner fills
                          // it: four corners give 0-1-2 and 0-2-3, fewer than three give nothing.
                          for (std::size_t i = 2; i < polygon.size(); ++i)
                              light.HoldUp(place(polygon[0]), place(polygon[i - 1]),
                                           place(polygon[i]), caster.m_nOpacity);
                      });
}

} // namespace

std::vector<std::uint8_t> LitMakeShadowImage(int side, std::vector<LitShadowCaster> casters) {
    const auto getSize = [](const LitShadowCaster& caster) {
        return caster.m_pSurface->getNumTriangles();
    };
    // The last ones are soon done, and no thread waits long for another.
    std::ranges::sort(casters, std::greater(), getSize);
    std::size_t triangles = 0;
    for (const LitShadowCaster& caster : casters)
        triangles += getSize(caster);
    // Each index is handed out once, so no caster is drawn twice, and a thread that finishes early
    // takes the next one.
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
        Light light(side);
        for (std::size_t i = next++; i < casters.size(); i = next++)
            HoldUpLight(casters[i], light);
        return light;
    };
    // Counts the threads besides this one. With 8 processors, 3 casters and 12000 triangles it is
    // min(7, 3, 2) = 2. An unknown processor count is reported as 0 and leads to none.
    std::vector<std::future<Light>> others(
        std::min({std::size_t(std::max(std::thread::hardware_concurrency(), 1u)) - 1,
                  casters.size(), triangles / SHADOW_THREAD_TRIANGLES}));
    // A task may be deferred until get() is called. By then the casters are taken, and it returns
    // full light, which changes nothing when multiplied in.
    for (auto& other : others)
        other = std::async(std::launch::async | std::launch::deferred, work);
    Light light = work();
    for (auto& other : others)
        light.HoldUpAs(other.get());
    return light.TakeShadow();
}
