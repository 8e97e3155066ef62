/*
 * Checks when two strip sets count as the same geometry, and that cleaning makes sets equal that
 * look alike but store their normals differently. Shape holds a small valid strip set that a case
 * can alter before Make builds it, so each case sets an untouched Shape against a changed one. The
 * cleaning test builds indexed triangles by hand, cleans them and compares two of them with the
 * same function.
 */
#include "Products/cadhost/conversion/LitSameGeometry.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitGeoSetCleaning.h"
#include "Products/cadhost/conversion/LitTriangleStrips.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"

#include <gtest/gtest.h>

namespace {

struct Shape {
    std::vector<sglVec3f> positions{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {2, 1, 0}};
    std::vector<sglVec3f> normals = std::vector<sglVec3f>(5, {0, 0, 1});
    // The strips {0, 1, 2} and {1, 2, 3, 4} use all five vertices, so a change to any position or
    // normal above is one that can be seen.
    LitTriangleStrips strips{{3, 4}, {0, 1, 2, 1, 2, 3, 4}};

    sglRef<sglMonoIndexedTriangleStripSet> Make() const {
        return MakeStripSet(positions, normals, strips);
    }
};

TEST(LitSameGeometry, ComparesWhatIsSeen) {
    const struct {
        const char* what;
        void (*change)(Shape& shape);
        bool isSame;
    } cases[] = {
        {"nothing", [](Shape&) {}, true},
        {"a vertex that no triangle uses",
         [](Shape& s) {
             s.positions.push_back({9, 9, 9});
         },
         true},
        {"the last vertex", [](Shape& s) { s.positions.back().z = 0.001f; }, false},
        {"a normal",
         [](Shape& s) {
             s.normals[1] = {0, 1, 0};
         },
         false},
        {"the lengths",
         [](Shape& s) {
             // Still adds up to seven indices, but cuts them into {0, 1, 2, 1} and {2, 3, 4},
             // which are other triangles.
             s.strips.lengths = {4, 3};
         },
         false},
        {"the indices", [](Shape& s) { std::swap(s.strips.indices[0], s.strips.indices[1]); },
         false},
    };
    for (const auto& [what, change, isSame] : cases) {
        Shape changed;
        change(changed);
        EXPECT_EQ(IsSameGeoSet(*Shape().Make(), *changed.Make()), isSame) << what;
    }
}

// Two triangles with a common edge, whose normals have an order of their own.
TEST(CleanGeoSet, BringsNormalsInTheOrderOfTheVertices) {
    using Indices = std::vector<std::uint32_t>;
    const auto make = [](const std::vector<sglVec3f>& normals, const Indices& normalIndices) {
        const auto set = sglMake<sglIndexedTriangleSet>();
        set->setNumPrimitives(2);
        set->setVertices(
            geoset::Copy(std::vector<sglVec3f>{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}));
        set->setVertexIndices(geoset::Copy(Indices{0, 1, 2, 1, 3, 2}));
        set->setNormals(SGL_PER_VERTEX, geoset::Copy(normals));
        set->setNormalIndices(geoset::Copy(normalIndices));
        CleanGeoSet(*set);
        return set;
    };
    const sglVec3f up{0, 0, 1}, slanted{0, 0.6f, 0.8f};
    const auto plain = make({up, slanted, up, up}, {0, 1, 2, 1, 3, 2});
    // Corner by corner this picks up, slanted, up, slanted, up, up, just as plain does with one
    // entry for each vertex.
    const auto mixed = make({slanted, up}, {1, 0, 1, 0, 1, 1});
    EXPECT_TRUE(IsSameGeoSet(*plain, *mixed));
    // An edge that has two normals at a vertex stays sharp.
    const auto sharp = make({up, slanted}, {0, 0, 0, 1, 1, 1});
    // Corners 1 and 3 are both vertex 1, yet each keeps the normal of its own triangle.
    EXPECT_EQ(sharp->getNormalIndices()[1], 0u);
    EXPECT_EQ(sharp->getNormalIndices()[3], 1u);
}

} // namespace
