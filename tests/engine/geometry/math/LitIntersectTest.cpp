/*
 * Checks what an axis hits in geometry sets and which result is kept. Each call gets a set, an
 * axis and a picked point, and fills a result with the surface point, the nearest vertex, the
 * normal and a distance. Surfaces must really be crossed to count as hit, while lines and points
 * answer with what lies nearest. Several drawables share one result, in which a hit outranks a
 * miss however near the miss is.
 */
#include "engine/geometry/math/LitIntersect.h"

#include <cstdint>
#include <vector>

#include <gtest/gtest.h>

#include "engine/geometry/math/LitFrame.h"
#include "engine/geometry/mesh/LitGeoSetKinds.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"

namespace {

template <class T>
sglRef<sglDataPtr> arrayOf(const std::vector<T>& values) {
    auto array = std::make_unique<T[]>(values.size());
    std::copy(values.begin(), values.end(), array.get());
    return sglRef<sglDataPtr>(new sglDeleteableDataPtr<T>(std::move(array)));
}

/// One triangle at the height, facing up.
sglRef<sglTriangleSet> triangleAt(float z, float x = 0) {
    auto set = sglMake<sglTriangleSet>();
    set->setVertices(arrayOf<sglVec3f>({{x, 0, z}, {x + 4, 0, z}, {x, 4, z}}));
    set->setNumPrimitives(1);
    return set;
}

// Passes through x = 1, y = 0.5, inside a triangle that starts at x = 0 but beside one that starts
// at x = 2.
const CLitAxis down({1, 0.5f, 100}, {0, 0, -1});

} // namespace

TEST(LitIntersect, HitGivesVertexSurfaceAndNormalAgainstTheAxis) {
    const auto set = triangleAt(2);
    CLitIntersectResult result;
    ASSERT_TRUE(CLitIntersect::IntersectGeoSet(*set, down, {1, 0.5f, 2}, result, 0));
    EXPECT_EQ(result.m_vNearestVertex, (sglVec3f{0, 0, 2}));
    EXPECT_EQ(result.m_vSurfacePoint, (sglVec3f{1, 0.5f, 2}));
    EXPECT_EQ(result.m_vNormal, (sglVec3f{0, 0, 1}));
    EXPECT_EQ(result.m_vTriangle[1], (sglVec3f{4, 0, 2}));
    // The squared distance from the picked point to the vertex (0, 0, 2): 1 + 0.25.
    EXPECT_NEAR(result.m_dDistance, 1.25, 1e-6);

    const CLitAxis up({1, 0.5f, -100}, {0, 0, 1});
    ASSERT_TRUE(CLitIntersect::IntersectGeoSet(*set, up, {1, 0.5f, 2}, result, 0));
    // Seen from below, the normal turns to face the viewer, and two corners change places so that
    // the winding still agrees with it.
    EXPECT_EQ(result.m_vNormal, (sglVec3f{0, 0, -1}));
    EXPECT_EQ(result.m_vTriangle[1], (sglVec3f{0, 4, 2}));

    result.Transform(sglMatrixf::translation({10, 0, 0}));
    EXPECT_EQ(result.m_vSurfacePoint, (sglVec3f{11, 0.5f, 2}));
    // A translation moves the points but must not touch the normal.
    EXPECT_EQ(result.m_vNormal, (sglVec3f{0, 0, -1}));
}

TEST(LitIntersect, ASmallFacetFarFromTheOriginHasTheNormalOfItsFace) {
    const auto set = triangleAt(0);
    const std::vector<sglVec3f> corners{{400, 0, 0}, {400.3f, 0, 0}, {400, 0.3f, 0}};
    set->setVertices(arrayOf(corners));
    set->setNormals(SGL_PER_VERTEX, arrayOf(std::vector<sglVec3f>(3, {0, 0, 1})));
    CLitIntersectResult result;
    ASSERT_TRUE(CLitIntersect::IntersectGeoSet(*set, {{400.1f, 0.1f, 100}, {0, 0, -1}},
                                               {400.1f, 0.1f, 0}, result, 0));
    CLitFrame frame;
    // Coordinates are now in the thousands, where neighbouring floats are up to about 2e-4 apart.
    // A normal worked out again from corners 0.3 apart would be off by far more than 1e-6, so the
    // normal itself has to be turned.
    frame.SetFromOriginAndZAxis({3000, 2000, 1000}, sglVec3f(1, 2, 3).normalized());
    result.Transform(frame.GetMatrix());
    EXPECT_TRUE(result.m_vNormal.equals(frame.GetZAxis(), 1e-6)) << result.m_vNormal;
}

TEST(LitIntersect, FartherHitBeatsNearerMiss) {
    // The axis passes beside the first, whose vertex is only 1.25 (squared) from the picked point.
    // It crosses the other two, and of these the one at z = 2 is nearer.
    const auto missed = triangleAt(10, 2), hit = triangleAt(2), below = triangleAt(-5);
    const auto geode = sglMake<sglGeode>();
    for (const auto& set : {missed, below, hit})
        geode->addGeometry(set.get());

    CLitIntersectResult result;
    CLitIntersect::IntersectGeode(*geode, down, {1, 0.5f, 10}, result, 0);
    EXPECT_EQ(result.m_vSurfacePoint.z, 2);

    sglDrawable* const onlyMissed[] = {missed.get()};
    CLitIntersect::IntersectDrawables(onlyMissed, down, {1, 0.5f, 10}, result, 0, false);
    EXPECT_EQ(result.m_vNearestVertex, (sglVec3f{2, 0, 10})) << "a miss is better than nothing";
    // The last argument asks for the bounding box to be met first. This box starts at x = 2 and
    // the axis is at x = 1, so nothing is tried and the earlier result is cleared.
    CLitIntersect::IntersectDrawables(onlyMissed, down, {1, 0.5f, 10}, result, 0, true);
    EXPECT_EQ(result.m_dDistance, CLitIntersectResult::NOTHING) << "its box isn't met";
}

TEST(LitIntersect, StripsAreWalkedOneByOne) {
    // Two squares apart; nothing may join them.
    const auto set = sglMake<sglMonoIndexedTriangleStripSet>();
    set->setVertices(arrayOf<sglVec3f>(
        {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {5, 0, 3}, {6, 0, 3}, {5, 1, 3}, {6, 1, 3}}));
    // Differs from the normal of the squares' faces, (0, 0, 1), to show which of the two is
    // returned.
    const sglVec3f slanted = sglVec3f{0, 1, 1}.normalized();
    set->setNormals(SGL_PER_VERTEX, arrayOf(std::vector<sglVec3f>(8, slanted)));
    set->setIndices(arrayOf<std::uint32_t>({0, 1, 2, 3, 4, 5, 6, 7}));
    set->setStripLengths(arrayOf<std::uint32_t>({4, 4}));
    set->setNumPrimitives(2);

    CLitIntersectResult result;
    EXPECT_TRUE(CLitIntersect::IntersectGeoSet(*set, CLitAxis({5.9f, 0.9f, 9}, {0, 0, -1}),
                                               {5.9f, 0.9f, 3}, result, 0));
    EXPECT_EQ(result.m_vNearestVertex, (sglVec3f{6, 1, 3}));
    EXPECT_EQ(result.m_vNormal, slanted) << "the normal that the vertices share";
    // The axis goes through the midpoint between vertices 3 and 4, where a triangle would lie if
    // the strips were joined.
    EXPECT_FALSE(CLitIntersect::IntersectGeoSet(*set, CLitAxis({3, 0.5f, 9}, {0, 0, -1}),
                                                {3, 0.5f, 0}, result, 0));
}

TEST(LitIntersect, EveryKindOfSurfaceIsHit) {
    const sglVec3f a{0, 0, 2}, b{4, 0, 2}, c{0, 4, 2}, d{4, 4, 2};
    // The same square in three orders: two separate triangles, a zigzag for strips, and a walk
    // round the outline for the polygon.
    const std::vector<sglVec3f> triangles{a, b, c, c, b, d}, strip{a, b, c, d}, polygon{a, b, d, c};
    const struct {
        int kind;
        std::vector<sglVec3f> corners;
    } cases[] = {{SGL_KIND_TRIANGLES, triangles},
                 {SGL_KIND_INDEXED_TRIANGLES, triangles},
                 {SGL_KIND_TRIANGLE_STRIPS, strip},
                 {SGL_KIND_INDEXED_TRIANGLE_STRIPS, strip},
                 {SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS, strip},
                 {SGL_KIND_INDEXED_POLYGONS, polygon}};
    for (const auto& [kind, corners] : cases) {
        SCOPED_TRACE(kind);
        const auto count = std::uint32_t(corners.size());
        LitGeoSetIndices indices;
        indices.m_lengths.set(arrayOf<std::uint32_t>({count}));
        // Long enough for the six corners of the separate triangles; strips and the polygon use
        // the first four, as their length says.
        indices.m_vertices.set(arrayOf<std::uint32_t>({0, 1, 2, 3, 4, 5}));
        const auto set = MakeGeoSet(kind);
        set->setVertices(arrayOf(corners));
        indices.GiveTo(*set);
        // Kinds with a fixed number of vertices per primitive get 6 / 3 = 2 triangles. The others
        // get one primitive, whose length is in the array above.
        set->setNumPrimitives(set->getVerticesPerPrimitive() ? count / 3 : 1);
        // One point in each half of the square, so that a kind whose second triangle is skipped or
        // misplaced fails.
        for (const sglVec3f& point : {sglVec3f{1, 0.5f, 2}, sglVec3f{3, 3.5f, 2}}) {
            CLitIntersectResult result;
            const CLitAxis axis(point + sglVec3f{0, 0, 9}, {0, 0, -1});
            EXPECT_TRUE(CLitIntersect::IntersectGeoSet(*set, axis, point, result, 0));
            EXPECT_TRUE(result.m_vSurfacePoint.equals(point, 1e-5));
        }
    }
}

TEST(LitIntersect, LinesAndPointsGiveTheNearest) {
    const std::vector<sglVec3f> corners{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};
    const auto lines = sglMake<sglLineStripSet>();
    lines->setVertices(arrayOf(corners));
    lines->setStripLengths(arrayOf<std::uint32_t>({3}));
    lines->setNumPrimitives(1);
    CLitIntersectResult result;
    EXPECT_TRUE(CLitIntersect::IntersectGeoSet(*lines, CLitAxis({7, 0.5f, 9}, {0, 0, -1}),
                                               {7, 0.5f, 0}, result, 0));
    // The nearest place on the line may lie between vertices; the nearest vertex is then the
    // closer end, 3 away in x instead of 7.
    EXPECT_TRUE(result.m_vSurfacePoint.equals({7, 0, 0}, 1e-5));
    EXPECT_EQ(result.m_vNearestVertex, corners[1]);
    // For a line the normal holds the direction of the segment.
    EXPECT_EQ(result.m_vNormal, (sglVec3f{1, 0, 0}));

    // Wide lines are seen beyond their ends and outside their corners.
    const struct {
        sglVec3f seen, expected;
    } beyond[] = {{{-0.5f, 0.2f, 0}, corners[0]},
                  {{10.4f, -0.3f, 0}, corners[1]},
                  {{9.8f, 10.5f, 0}, corners[2]}};
    for (const auto& [seen, expected] : beyond) {
        const CLitAxis axis(seen + sglVec3f{0, 0, 9}, {0, 0, -1});
        EXPECT_TRUE(CLitIntersect::IntersectGeoSet(*lines, axis, seen, result, 0));
        // Beyond an end the surface point stops at the corner instead of following the segment's
        // extension.
        EXPECT_EQ(result.m_vSurfacePoint, expected);
    }

    const auto points = sglMake<sglPointSet>();
    points->setVertices(arrayOf(corners));
    points->setNumPrimitives(3);
    // Among points the picked point decides: the axis passes close to the first corner, yet the
    // last one is returned.
    EXPECT_TRUE(CLitIntersect::IntersectGeoSet(*points, down, {9, 9, 0}, result, 0));
    EXPECT_EQ(result.m_vSurfacePoint, corners[2]);

    EXPECT_EQ(CLitIntersect::FindNearestPoint(corners, {1, 1, 0})->x, 0);
    // Without corners there is nothing to point to, so callers have to expect null.
    EXPECT_EQ(CLitIntersect::FindNearestPoint({}, {1, 1, 0}), nullptr);
}
