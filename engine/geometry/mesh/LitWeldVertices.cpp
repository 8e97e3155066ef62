#include "engine/geometry/mesh/LitWeldVertices.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

/// Points by the cells of an even grid, from which they are taken as they find their place. Cells
/// that share a slot are harmless: whoever searches compares the points.
class Cells {
public:
    /// Searches reach as far as the distance on each axis.
    Cells(const sglVec3f* positions, std::size_t count, double distance)
        : m_positions(positions),
          m_distance(distance),
          m_heads(std::bit_ceil(std::max<std::size_t>(count, 16)), end),
          m_next(count, end) {}

    void Add(std::int32_t point) {
        std::int32_t& head = m_heads[Slot(Cell(sglVec3d(m_positions[point])))];
        m_next[point] = head;
        head = point;
    }

    /// Visits the points around the center, and others. Those for which the function answers true
    /// are taken out.
    template <class F>
    void Take(const sglVec3f& center, F isTaken) {
        if (m_distance <= 0) return TakeFromSlot(Slot(Cell(sglVec3d(center))), isTaken);
        // Cells are wider than a search: it meets at most two on an axis.
        const sglVec3d reach{m_distance, m_distance, m_distance};
        const sglVec3d ends[] = {Cell(sglVec3d(center) - reach), Cell(sglVec3d(center) + reach)};
        for (int i = 0; i < 8; ++i) {
            const int x = i & 1, y = i >> 1 & 1, z = i >> 2;
            if ((x && ends[0].x == ends[1].x) || (y && ends[0].y == ends[1].y) ||
                (z && ends[0].z == ends[1].z))
                continue;
            TakeFromSlot(Slot({ends[x].x, ends[y].y, ends[z].z}), isTaken);
        }
    }

private:
    static constexpr std::int32_t end = -1;

    template <class F>
    void TakeFromSlot(std::size_t slot, F& isTaken) {
        std::int32_t* link = &m_heads[slot];
        while (*link != end)
            if (isTaken(*link))
                *link = m_next[*link];
            else
                link = &m_next[*link];
    }
    sglVec3d Cell(const sglVec3d& point) const {
        // Without a distance every place is a cell. Adding 0 makes one of the two zeros.
        if (m_distance <= 0) return point + sglVec3d{};
        const double size = 4 * m_distance;
        return sglVec3d{std::floor(point.x / size), std::floor(point.y / size),
                        std::floor(point.z / size)} +
               sglVec3d{};
    }
    std::size_t Slot(const sglVec3d& cell) const {
        std::uint64_t hash = 0;
        for (const double number : {cell.x, cell.y, cell.z}) {
            hash = (hash ^ std::bit_cast<std::uint64_t>(number)) * 0x9E3779B97F4A7C15;
            hash ^= hash >> 32;
        }
        return hash & (m_heads.size() - 1);
    }

    const sglVec3f* const m_positions;
    const double m_distance;
    std::vector<std::int32_t> m_heads;
    std::vector<std::int32_t> m_next;
};

/// Of the vertices at one place the first stands for all, so no order has to be made.
void WeldEqualVertices(const sglVec3f* positions, std::size_t count,
                       std::int32_t* representatives) {
    Cells cells(positions, count, 0);
    for (std::int32_t point = 0; point < std::int32_t(count); ++point) {
        std::int32_t& first = representatives[point] = point;
        if (!std::isfinite(positions[point].x + positions[point].y + positions[point].z)) continue;
        cells.Take(positions[point], [&](std::int32_t other) {
            if (positions[other] == positions[point]) first = other;
            return false;
        });
        if (first == point) cells.Add(point);
    }
}

} // namespace

void WeldVertices(const sglVec3f* positions, std::size_t count, std::int32_t* representatives,
                  double tolerance, const LitWeldAttributes& attributes) {
    if (!positions || !representatives || count == 0) return;
    if (tolerance == 0 && !attributes.normals && attributes.texCoords.empty())
        return WeldEqualVertices(positions, count, representatives);

    const auto isNear = [&](std::int32_t a, std::int32_t b) {
        const sglVec3f &p = positions[a], &q = positions[b];
        if (tolerance == 0) return p == q;
        return std::fabs(double(p.x) - q.x) <= tolerance &&
               std::fabs(double(p.y) - q.y) <= tolerance &&
               std::fabs(double(p.z) - q.z) <= tolerance;
    };
    const auto isAlike = [&](std::int32_t a, std::int32_t b) {
        const sglVec3f* normals = attributes.normals;
        if (normals && !(normals[a].dot(normals[b]) >= 1 - attributes.normalTolerance))
            return false;
        return std::all_of(
            attributes.texCoords.begin(), attributes.texCoords.end(), [&](const sglVec2f* unit) {
                return std::fabs(double(unit[a].x) - unit[b].x) < attributes.texTolerance &&
                       std::fabs(double(unit[a].y) - unit[b].y) < attributes.texTolerance;
            });
    };

    // The nearest to a point outside the mesh come first and stand for the others.
    const sglVec3d reference = sglVec3d(positions[0]) * 2.14 + sglVec3d{2.14, 2.14, 2.14};
    std::vector<double> distances(count);
    for (std::size_t i = 0; i < count; ++i)
        distances[i] = (sglVec3d(positions[i]) - reference).length();
    std::vector<std::int32_t> order(count);
    std::iota(order.begin(), order.end(), 0);
    // What isn't a number has no place in an order.
    const auto last = std::partition(order.begin(), order.end(),
                                     [&](std::int32_t i) { return std::isfinite(distances[i]); });
    std::sort(order.begin(), last, [&](std::int32_t a, std::int32_t b) {
        return distances[a] != distances[b] ? distances[a] < distances[b] : a < b;
    });

    std::fill_n(representatives, count, -1);
    Cells cells(positions, count, tolerance);
    for (auto i = order.begin(); i != last; ++i)
        // A point that isn't even like itself, such as one with an empty normal, stays alone.
        if (isAlike(*i, *i)) cells.Add(*i);
    for (const std::int32_t point : order) {
        if (representatives[point] >= 0) continue;
        representatives[point] = point;
        if (!isAlike(point, point) || !std::isfinite(distances[point])) continue;
        cells.Take(positions[point], [&](std::int32_t other) {
            if (representatives[other] >= 0) return true;
            if (distances[other] - distances[point] > tolerance || !isNear(point, other) ||
                !isAlike(point, other))
                return false;
            representatives[other] = point;
            return true;
        });
    }
}
