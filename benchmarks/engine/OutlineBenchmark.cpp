// The outlines of a million triangles that come without indices, against sorting the keys of their
// edges.

#include "benchmarks/support/Bench.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/outline/LitOutline.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglTriangleSet.h"

#include <algorithm>
#include <memory>

namespace {

/// Sheets of squares with a ridge in every tenth row.
class RidgedSheets {
public:
    RidgedSheets() {
        for (int sheet = 0; sheet < SHEETS; ++sheet)
            AddSheet(float(sheet));
    }

    void Outline() const {
        for (const auto& set : m_sets)
            CLitOutline().BuildGeoSetOutline(*set);
    }
    void SortKeys() const {
        // Copied by value on purpose: the keys must be unsorted again at the next run, so the copy
        // is part of the floor's cost.
        for (std::vector<std::uint64_t> keys : m_keys)
            std::ranges::sort(keys);
    }

private:
    static constexpr std::uint32_t SIDE = 100;
    // 50 sheets of 100 by 100 squares, with two triangles each, make the million triangles.
    static constexpr int SHEETS = 50;

    void AddSheet(float height) {
        std::vector<std::uint32_t> indices;
        for (std::uint32_t square = 0; square < SIDE * SIDE; ++square) {
            // A row has SIDE + 1 = 101 points, one more than it has squares, so a skips one point
            // for each row passed. Square 100, the first of the second row, gets a = 101 and b =
            // 202.
            const std::uint32_t a = square + square / SIDE, b = a + SIDE + 1;
            indices.insert(indices.end(), {a, a + 1, b + 1, a, b + 1, b});
        }
        std::vector<sglVec3f> corners;
        std::vector<std::uint64_t>& keys = m_keys.emplace_back();
        for (std::size_t i = 0; i < indices.size(); ++i) {
            const std::uint32_t row = indices[i] / (SIDE + 1), column = indices[i] % (SIDE + 1);
            corners.push_back({float(column), float(row), height + (row % 10 ? 0 : 1)});
            // The third corner of a triangle wraps back to its first: the corners 3, 4 and 5 give
            // the edges 3-4, 4-5 and 5-3.
            const auto [from, to] = std::minmax(indices[i], indices[i % 3 == 2 ? i - 2 : i + 1]);
            // With the smaller index in the upper half, both triangles at an edge give the same
            // key. The diagonal of the first square, 102-0 in one and 0-102 in the other, becomes
            // 0 << 32 | 102 twice.
            keys.push_back(std::uint64_t(from) << 32 | to);
        }
        const auto set = sglMake<sglTriangleSet>();
        set->setNumPrimitives(unsigned(corners.size() / 3));
        set->setVertices(geoset::Copy(corners));
        m_sets.push_back(set);
    }

    std::vector<sglRef<sglTriangleSet>> m_sets;
    std::vector<std::vector<std::uint64_t>> m_keys;
};

const bench::Benchmark outlineBuild("outline.build", 4, [] {
    const auto sheets = std::make_shared<RidgedSheets>();
    return bench::Comparison{[sheets] { sheets->Outline(); }, [sheets] { sheets->SortKeys(); }};
});

} // namespace
