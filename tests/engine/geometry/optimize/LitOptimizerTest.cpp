/*
 * Checks how geometry is flipped, joined, merged, transformed, split and counted, mostly on sets
 * small enough to list their expected indices. Most tests build sets, hang them in a geode with
 * MakeGeode, call the optimizer, which changes geode and sets in place, and then look at what the
 * geode holds. Where many kinds of set are run through the same check, corners are turned into
 * whole numbers and counted in maps, so neither the order of the output nor tiny rounding errors
 * matter.
 */
#include "engine/geometry/optimize/LitOptimizer.h"

#include "engine/geometry/mesh/LitGeometryQueries.h"
#include "engine/geometry/mesh/LitGeoSetCopy.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"
#include "sgl/geosets/sglTriangleWalk.h"
#include "sgl/nodes/sglTransform.h"
#include "tests/engine/geometry/GeoSets.h"
#include "tests/engine/storage/GeometryFixture.h"

#include <gtest/gtest.h>

#include <array>
#include <map>

namespace {

using namespace test;
using Strips = std::vector<std::vector<std::uint32_t>>;

// Gives the geode a CLitUserData record as well. Several tests cast getUserData() to that type
// without a check, so they depend on a geode made here or by the optimizer.
sglRef<sglGeode> MakeGeode(const std::vector<sglRef<sglDrawable>>& drawables,
                           std::int32_t kind = 0) {
    const auto geode = sglMake<sglGeode>();
    for (const auto& drawable : drawables)
        geode->addGeometry(drawable.get());
    const auto record = sglMake<CLitUserData>();
    record->m_nKind = kind;
    geode->setUserData(record);
    return geode;
}

/// What is drawn at a corner, in hundredths.
std::vector<int> Describe(const geometryFixture::Corner& corner) {
    // Whole numbers can be keys of a map and be compared exactly. A coordinate of 0.3333 becomes
    // 33, and so does 0.3334.
    std::vector<int> values;
    const auto add = [&](const auto& vector, int size) {
        for (int i = 0; i < size; ++i)
            values.push_back(int(std::lround(vector[i] * 100)));
    };
    add(corner.position, 3);
    add(corner.normal, 3);
    add(corner.color, 4);
    add(corner.texCoord0, 2);
    add(corner.texCoord2, 2);
    return values;
}

/// How often each triangle comes, from its least corner on.
using Triangles = std::map<std::vector<std::vector<int>>, int>;
Triangles ListTriangles(const sglGeoSet& set, bool turned) {
    const std::vector<geometryFixture::Corner> corners = geometryFixture::cornersOf(set);
    Triangles triangles;
    sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), set.getTopology().lengths,
                      [&](std::size_t a, std::size_t b, std::size_t c) {
                          // Undoes a flip: a set that was flipped and is then listed as turned
                          // must give the same map as before the flip.
                          if (turned) std::swap(b, c);
                          std::vector<std::vector<int>> triangle{
                              Describe(corners[a]), Describe(corners[b]), Describe(corners[c])};
                          // A triangle may start at any of its corners, so a b c, b c a and c a b
                          // become one key. Rotating keeps the direction, so a c b remains a
                          // different triangle.
                          std::ranges::rotate(triangle, std::ranges::min_element(triangle));
                          ++triangles[triangle];
                      });
    return triangles;
}

TEST(LitOptimizer, TurnsTrianglesOfAllKindsWithAllThatTheirCornersHave) {
    using namespace geometryFixture;
    for (const int kind : kinds)
        for (const int binding : {SGL_OFF, SGL_OVERALL, SGL_PER_PRIMITIVE, SGL_PER_VERTEX}) {
            SCOPED_TRACE(testing::Message() << "kind " << kind << ", binding " << binding);
            const sglRef<sglGeoSet> set = makeSet(kind, binding, binding);
            // Has to be listed first, as FlipGeoSet changes the set itself.
            const Triangles former = ListTriangles(*set, false);
            CLitOptimizer::FlipGeoSet(set.get(), false);
            EXPECT_EQ(ListTriangles(*set, true), former);
        }
}

TEST(LitOptimizer, AMergedSubtreeHasEverythingThatItsPartsHave) {
    using namespace geometryFixture;
    // Counts how often each corner comes in all the sets together, so it doesn't matter how the
    // merge spreads them over geodes and geometries.
    const auto list = [](const std::vector<const sglGeoSet*>& sets) {
        std::map<std::vector<int>, int> corners;
        for (const sglGeoSet* set : sets)
            for (const Corner& corner : cornersOf(*set))
                ++corners[Describe(corner)];
        return corners;
    };
    for (const int kind : kinds)
        for (const int binding : {SGL_OFF, SGL_PER_PRIMITIVE, SGL_PER_VERTEX})
            for (const bool hasMaterial : {false, true}) {
                SCOPED_TRACE(testing::Message() << "kind " << kind << ", binding " << binding);
                // The two sets are made with different attributes, so the merge can't treat them
                // alike just because they are of one kind.
                const sglRef<sglGeoSet> sets[] = {makeSet(kind, binding, binding),
                                                  makeSet(kind, binding, SGL_OFF, false)};
                for (const auto& set : sets)
                    if (hasMaterial) set->setStatelets(0, {MakeMaterial(1)});
                const auto root = sglMake<sglGroup>();
                root->addChild(MakeGeode({sets[0], sets[1]}).get());
                // The second set hangs in two geodes and must therefore come out twice, as the
                // expected list below has it.
                root->addChild(MakeGeode({sets[1]}).get());

                std::vector<const sglGeoSet*> merged;
                const sglRef<sglGroup> group = CLitOptimizer().MergeSubtree(root.get(), {});
                for (std::size_t i = 0; i < group->getNumChildren(); ++i) {
                    const auto& geode = dynamic_cast<sglGeode&>(*group->getChild(i));
                    for (std::size_t j = 0; j < geode.getNumGeometries(); ++j)
                        merged.push_back(dynamic_cast<sglGeoSet*>(geode.getGeometry(j)));
                }
                EXPECT_EQ(list(merged), list({sets[0].get(), sets[1].get(), sets[1].get()}));
            }
}

TEST(LitOptimizer, JoinsWhatLooksAlikeInEachGeode) {
    // The first set has 4 vertices, so the indices of the second move up by 4: 0 1 2 becomes 4 5 6
    // and 3 4 5 becomes 7 8 9. Vertex 9 of the joined set is then vertex 5 of the second.
    const auto first = MakeStrips({{0, 1, 2, 3}}), second = MakeStrips({{0, 1, 2}, {3, 4, 5}});
    const auto other = MakeStrips({{0, 1, 2}}, 0.5f);
    const auto geode = MakeGeode({first, second, other});
    const auto group = sglMake<sglGroup>();
    group->addChild(geode.get());
    CLitOptimizer().Optimize(group.get());

    ASSERT_EQ(geode->getNumGeometries(), 2u);
    const auto* const joined = dynamic_cast<sglMonoIndexedTriangleStripSet*>(geode->getGeometry(0));
    ASSERT_TRUE(joined);
    EXPECT_EQ(GetStrips(*joined), (Strips{{0, 1, 2, 3}, {4, 5, 6}, {7, 8, 9}}));
    EXPECT_EQ(joined->getVertices().getPoint<float>(9), (sglVec3f{5, 1, 0}));
    EXPECT_EQ(joined->getNormals().getNormal(9), (sglVec3f{0, 0, 1}));
    EXPECT_EQ(GetGeoSetMaterial(joined), GetGeoSetMaterial(first.get()));
    // The set that was made with another value isn't joined, and the geode still holds the very
    // same object.
    EXPECT_EQ(geode->getGeometry(1), other.get());

    const auto marked = MakeGeode({first, second});
    // A record with m_nMerge at 0 keeps the geode's sets apart, although these two were joined
    // above.
    static_cast<CLitUserData*>(marked->getUserData())->m_nMerge = 0;
    CLitOptimizer().OptimizeGeode(marked.get());
    EXPECT_EQ(marked->getNumGeometries(), 2u);
}

TEST(LitOptimizer, LeavesAloneWhatAJoinedSetCannotShow) {
    // Of three triangles just one has colours for its vertices. The two plain ones are to become
    // one set, and the coloured one has to stay as the same object, which leaves 2.
    const auto colored = MakeTriangles({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    colored->setColors(SGL_PER_VERTEX, MakeArray(std::vector<sglVec4f>(3, {0, 1, 0, 1})));
    const auto geode = MakeGeode({colored, MakeTriangles({{0, 0, 1}, {1, 0, 1}, {0, 1, 1}}),
                                  MakeTriangles({{0, 0, 2}, {1, 0, 2}, {0, 1, 2}})});
    CLitOptimizer().OptimizeGeode(geode.get());
    ASSERT_EQ(geode->getNumGeometries(), 2u);
    EXPECT_NE(geode->indexOfGeometry(colored.get()), sglGeode::NotFound);
}

TEST(LitOptimizer, KeepsApartWhatDiffersInMoreThanColour) {
    using Change = void (*)(sglMaterial&);
    const Change changes[] = {
        [](sglMaterial& material) { material.setEmission(1, 0, 0, GL_FRONT_AND_BACK); },
        [](sglMaterial& material) { material.setShininess(5, GL_FRONT_AND_BACK); },
        [](sglMaterial& material) {
            material.lineColor = {1, 0, 0, 1};
        },
        [](sglMaterial& material) { material.lineWidth = 4; },
        [](sglMaterial& material) {
            material.textureLayers[0].name = "a";
            material.textureLayers[0].mapping = 2;
        },
    };
    for (const Change change : changes) {
        const auto plain = MakeStrips({{0, 1, 2}}), special = MakeStrips({{0, 1, 2}});
        const auto material = sglMake<sglMaterial>();
        // The change is made to a copy, so that the special set differs from the plain ones in
        // exactly one respect.
        CopySglMaterial(*GetGeoSetMaterial(plain.get()), *material);
        change(*material);
        special->setStatelets(0, {material});
        // The special set stands between the two plain ones, so these have to be joined across it.
        const auto geode = MakeGeode({plain, special, MakeStrips({{0, 1, 2}})});
        CLitOptimizer().OptimizeGeode(geode.get());
        // The loop variable is a reference into the array, so this difference of addresses is the
        // index of the case that failed.
        ASSERT_EQ(geode->getNumGeometries(), 2u) << &change - changes;
        EXPECT_NE(geode->indexOfGeometry(special.get()), sglGeode::NotFound);
    }
}

TEST(LitOptimizer, ASetWithoutNormalsOrTextureCoordinatesTakesThemFromNoOther) {
    // The set that lacks something comes first, in the middle and last, as a join that takes its
    // attributes from the first set could go wrong in one of these places only.
    for (const int lacking : {0, 1, 2})
        for (const bool lacksNormals : {false, true}) {
            std::vector<sglRef<sglDrawable>> sets;
            for (int i = 0; i < 3; ++i) {
                const auto set = MakeStrips({{0, 1, 2}});
                GetGeoSetMaterial(set.get())->textureLayers[0].name = "a";
                GetGeoSetMaterial(set.get())->textureLayers[0].mapping = 2;
                // If normals are what is lacking, all three sets get texture coordinates and the
                // chosen one loses its normals in the next step. Otherwise the chosen one is left
                // without coordinates.
                if (i != lacking || lacksNormals)
                    set->setTexCoords(
                        {{MakeArray(std::vector<sglVec2f>(3, {0.5f, 0.25f})), SGL_FLOAT, 2}});
                if (i == lacking && lacksNormals) set->setNormals(SGL_OFF, nullptr);
                sets.push_back(set);
            }
            const auto geode = MakeGeode(sets);
            CLitOptimizer().OptimizeGeode(geode.get());
            ASSERT_EQ(geode->getNumGeometries(), 2u) << lacking;
            const std::size_t left = geode->indexOfGeometry(sets[std::size_t(lacking)].get());
            ASSERT_NE(left, sglGeode::NotFound);
            // There are two geometries and one of them is at `left`, 0 or 1, so the joined one is
            // at the other index.
            const auto* const joined = dynamic_cast<sglGeoSet*>(geode->getGeometry(1 - left));
            ASSERT_TRUE(joined);
            EXPECT_TRUE(joined->getNormals().isUsable());
            EXPECT_EQ(CountMatchingTextureLayers(joined), 1);
        }
}

TEST(LitOptimizer, JoinsLinesOfOneColourWhereverItComesFrom) {
    // The colour is also the x of the line's end, so the bound of a joined set tells which colour
    // its lines had. With colours of its own, a line gets a material of 1 - red, which is wrong on
    // purpose: makeLine(0.2f, true) has a material of 0.8 but is drawn with 0.2.
    const auto makeLine = [](float red, bool hasColors) {
        const auto line = sglMake<sglLineStripSet>();
        line->setNumPrimitives(1);
        line->setVertices(MakeArray<sglVec3f>({{0, 0, 0}, {red, 0, 0}}));
        line->setStripLengths(MakeArray<std::uint32_t>({2}));
        line->setStatelets(0, {MakeMaterial(hasColors ? 1 - red : red)});
        if (hasColors) line->setColors(SGL_OVERALL, MakeArray<sglVec4f>({{red, 0, 0, 1}}));
        return line;
    };
    const auto geode = MakeGeode({makeLine(0.2f, false), makeLine(1, false), makeLine(0.2f, true),
                                  makeLine(1, true), makeLine(0.2f, false)});
    CLitOptimizer().OptimizeGeode(geode.get());
    ASSERT_EQ(geode->getNumGeometries(), 2u);
    for (std::size_t i = 0; i < 2; ++i) {
        auto& lines = dynamic_cast<sglLineStripSet&>(*geode->getGeometry(i));
        // Three lines are drawn with 0.2 and two with 1. The joined material must have the colour
        // that was drawn, wherever a line had it from.
        EXPECT_EQ(GetGeoSetMaterial(&lines)->getDiffuse().x, lines.getBound().max.x);
        EXPECT_EQ(lines.getNumPrimitives(), lines.getBound().max.x == 1 ? 2u : 3u);
    }
}

TEST(LitOptimizer, PutsTheLargestChildrenFirst) {
    const auto group = sglMake<sglGroup>();
    // Node 0 is an empty group, node 1 has the size 1, and nodes 2 and 3 have the size 3. The
    // empty one is to come last, and of the two equal ones the later is to come first.
    std::vector<sglRef<sglNode>> nodes{sglMake<sglGroup>()};
    for (const float size : {1.0f, 3.0f, 3.0f})
        nodes.push_back(MakeGeode({MakeTriangles({{0, 0, 0}, {size, 0, 0}, {0, size, 0}})}));
    for (const auto& node : nodes)
        group->addChild(node.get());
    CLitOptimizer().Optimize(group.get());
    for (std::size_t place = 0; const std::size_t former : {3, 2, 1, 0})
        EXPECT_EQ(group->getChild(place++), nodes[former].get());
}

TEST(LitOptimizer, MergesASubtreeIntoOneGeodeInWorldCoordinates) {
    const auto moved = sglMake<sglTransform<float>>();
    // The shift by 10 stands above the first geode alone. Its point (1, 1, 1) must come out at
    // (11, 1, 1), while the triangle of the second geode stays where it is.
    moved->setMatrix(sglMatrixf::translation({10, 0, 0}));
    const auto points = sglMake<sglPointSet>();
    points->setNumPrimitives(1);
    points->setVertices(MakeArray<sglVec3f>({{1, 1, 1}}));
    moved->addChild(MakeGeode({MakeTriangles({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), points}, 4).get());
    const auto root = sglMake<sglGroup>();
    root->addChild(moved.get());
    root->addChild(MakeGeode({MakeTriangles({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}})}, 1).get());

    const sglRef<sglGroup> merged = CLitOptimizer().MergeSubtree(root.get(), "all");
    ASSERT_TRUE(merged);
    ASSERT_EQ(merged->getNumChildren(), 2u);
    // Points and triangles go into geodes of their own, the points first.
    const auto* const pointGeode = dynamic_cast<sglGeode*>(merged->getChild(0));
    EXPECT_EQ(pointGeode->getGeometry(0)->getBound().max, (sglVec3f{11, 1, 1}));
    auto* const geode = dynamic_cast<sglGeode*>(merged->getChild(1));
    EXPECT_EQ(geode->getName(), "all");
    ASSERT_EQ(geode->getNumGeometries(), 1u);
    EXPECT_EQ(geode->getGeometry(0)->getNumTriangles(), 2u);
    EXPECT_EQ(geode->getGeometry(0)->getBound().max, (sglVec3f{11, 1, 0}));
    const auto* const record = static_cast<const CLitUserData*>(geode->getUserData());
    // The geodes had the kinds 4 and 1, and the merged triangles are to have 1. The record also
    // gets an identifier of 16 characters.
    EXPECT_EQ(record->m_nKind, 1);
    EXPECT_EQ(record->m_strIdent.size(), 16u);

    // With nothing to merge there is no group at all, so callers have to test the result.
    EXPECT_FALSE(CLitOptimizer().MergeSubtree(sglMake<sglGroup>().get(), {}));
    EXPECT_FALSE(CLitOptimizer().MergeSubtree(nullptr, {}));
}

TEST(LitOptimizer, FlipsStripsIntoStrips) {
    // A strip with an odd number of indices is turned by reversing it: 4 3 2 is the opposite of 2
    // 3 4. With an even number, reversing gives the same directions again, so 0 1 2 3 has to be
    // split into the triangles 0 2 1 and 1 2 3.
    const struct {
        Strips strips, flipped;
    } cases[] = {{{{0, 1, 2, 3}}, {{0, 2, 1}, {1, 2, 3}}},
                 {{{0, 1, 2, 3, 4}}, {{4, 3, 2, 1, 0}}},
                 {{{0, 1, 2}, {3, 4, 5, 6}}, {{2, 1, 0}, {3, 5, 4}, {4, 5, 6}}}};
    for (const auto& c : cases) {
        const auto set = MakeStrips(c.strips);
        CLitOptimizer::FlipGeoSet(set.get(), true);
        EXPECT_EQ(GetStrips(*set), c.flipped);
        EXPECT_EQ(set->getNormals().getNormal(0), (sglVec3f{0, 0, -1}));
    }
}

TEST(LitOptimizer, FlipsNoMoreNormalIndicesThanThereAre) {
    const auto strips = sglMake<sglIndexedTriangleStripSet>();
    strips->setStripLengths(MakeArray<std::uint32_t>({3, 3}));
    const sglRef<sglIndexedGeoSet> sets[] = {sglMake<sglIndexedTriangleSet>(), strips};
    for (const sglRef<sglIndexedGeoSet>& set : sets) {
        set->setNumPrimitives(2);
        set->setVertices(MakeArray<sglVec3f>({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}));
        set->setVertexIndices(MakeArray<std::uint32_t>({0, 1, 2, 0, 3, 1}));
        // Two triangles have two normals, so just the first two normal indices count, while there
        // are six vertex indices. A flip that moved normal indices along with the corners would
        // bring 777 to the front.
        set->setNormals(SGL_PER_PRIMITIVE, MakeArray<sglVec3f>({{0, 1, 0}, {0, 0, 1}}));
        // One a triangle; what lies behind them isn't the set's.
        set->setNormalIndices(MakeArray<std::uint32_t>({1, 0, 777, 777, 777, 777}));

        CLitOptimizer::FlipGeoSet(set.get(), false);
        EXPECT_NE(set->getVertexIndices()[2], 2u);
        EXPECT_EQ(set->getNormalIndices()[0], 1u);
        EXPECT_EQ(set->getNormalIndices()[1], 0u);
    }
}

TEST(LitOptimizer, TurnsMirroredTrianglesRound) {
    const auto set = MakeTriangles({{0, 0, 1}, {1, 0, 1}, {0, 1, 1}});
    set->setNormals(SGL_PER_VERTEX, MakeArray(std::vector<sglVec3f>(3, sglVec3f{0, 0, 1})));
    const auto data = sglMake<CLitUserDataGeoset>();
    data->m_fRoundedTo = 0.1f;
    set->setUserData(data);
    // Taken before the change, to show that the copy has user data of its own: its step stays at
    // 0.1 while that of the set doubles.
    const sglRef<sglGeoSet> copy = CopyGeoSet(set.get());
    sglMatrixf mirror;
    // Element 10 is the third on the diagonal, so z is multiplied by -2. That mirrors the
    // triangle, and its corners 1 and 2 have to change places for it to face the right way.
    mirror[10] = -2;
    CLitOptimizer::TransformGeoSet(set.get(), mirror, true, true);
    EXPECT_EQ(GetStoredStep({set}), 0.2f);
    EXPECT_EQ(GetStoredStep({copy}), 0.1f);
    EXPECT_EQ(set->getVertices().getPoint<float>(1), (sglVec3f{0, 1, -2}));
    EXPECT_EQ(set->getVertices().getPoint<float>(2), (sglVec3f{1, 0, -2}));
    EXPECT_EQ(set->getNormals().getNormal(0), (sglVec3f{0, 0, -1}));
    EXPECT_EQ(set->getBound().min.z, -2);
    // The set already lies at z = -2, and applying the mirror once more gives 4. The set itself
    // isn't changed by asking.
    EXPECT_EQ(CLitOptimizer::GetGeoSetBound(set.get(), mirror).max.z, 4);
}

TEST(LitOptimizer, NormalsStayUprightOnStretchedSurfaces) {
    const sglVec3f corners[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const auto findNormal = [](const sglGeoSet& set) {
        const sglVec3f a = set.getVertices().getPoint<float>(0);
        return (set.getVertices().getPoint<float>(1) - a)
            .cross(set.getVertices().getPoint<float>(2) - a)
            .normalized();
    };
    // Multiplying a normal by the matrix would be wrong here. With z stretched by 3 the triangle's
    // normal turns from (1, 1, 1) to the direction (3, 3, 1), not (1, 1, 3). The second scale is
    // tiny, and the third mirrors one axis.
    for (const sglVec3f& scale :
         {sglVec3f{1, 1, 3}, sglVec3f{0.001f, 0.001f, 0.002f}, sglVec3f{1, -5, 2}}) {
        const auto set = MakeTriangles({corners[0], corners[1], corners[2]});
        set->setNormals(SGL_PER_VERTEX, MakeArray(std::vector<sglVec3f>(3, findNormal(*set))));
        sglMatrixf matrix = MatrixFromAxisAngle({1, 2, 3}, 1);
        // Scaling the columns of the rotation stretches the triangle along its own axes first and
        // turns it afterwards.
        for (int i = 0; i < 3; ++i)
            matrix.setColumn(i, matrix.column(i) * scale[i]);
        CLitOptimizer::TransformGeoSet(set.get(), matrix, false, true);
        EXPECT_TRUE(set->getNormals().getNormal(0).equals(findNormal(*set), 1e-5)) << scale;
    }
}

TEST(LitOptimizer, SplitsStripsByTheVerticesTheyShare) {
    // The first strip shares vertex 7 with the third and vertex 9 with the fourth, so these three
    // are one part, and 1 2 3 is the other. The part's vertices 4, 7, 9, 11, 12, 14 and 15 are
    // numbered anew from 0 in that order, which makes 12 11 7 into 4 3 1.
    const auto set = MakeStrips({{4, 7, 9}, {1, 2, 3}, {12, 11, 7}, {9, 14, 15}});
    std::vector<sglRef<sglGeoSet>> parts;
    CLitOptimizer::SplitConnectedStrips(set.get(), parts);
    ASSERT_EQ(parts.size(), 2u);
    const auto* const part = dynamic_cast<sglMonoIndexedTriangleStripSet*>(parts[0].get());
    EXPECT_EQ(GetStrips(*part), (Strips{{0, 1, 2}, {4, 3, 1}, {2, 5, 6}}));
    EXPECT_EQ(part->getVertices().getPoint<float>(4), (sglVec3f{12, 0, 0}));
    EXPECT_EQ(parts[1]->getNumTriangles(), 1u);
}

TEST(LitOptimizer, ChangesTheTextureLayersOfOneGeodeOnly) {
    const auto material = MakeMaterial(1);
    material->textureLayers[0].name = "old.bmp";
    material->textureLayers[0].mapping = 2;
    const auto set = MakeTriangles({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    set->setStatelets(0, {material});
    const auto geode = MakeGeode({set});
    CLitOptimizer::SetTextureName(geode.get(), "new.bmp");
    CLitOptimizer::SetTextureWrap(geode.get(), 1);
    EXPECT_EQ(GetGeoSetMaterial(set.get())->textureLayers[0].name, "new.bmp");
    EXPECT_EQ(GetGeoSetMaterial(set.get())->textureLayers[0].wrap, 1);
    // The optimizer must give the set a material of its own before it changes a layer. Another set
    // that used the same material would otherwise change too.
    EXPECT_EQ(material->textureLayers[0].name, "old.bmp");
    CLitOptimizer::ResetTextureLayers(geode.get());
    EXPECT_EQ(GetGeoSetMaterial(set.get())->getTextureCount(), 0);
}

TEST(LitGeometryQueries, CountsInstancesOnceUnlessToldOtherwise) {
    const auto group = sglMake<sglGroup>();
    // Strips of 4, 5 and 3 indices have 2 + 3 + 1 = 6 triangles. Both geodes get the same
    // identifier, so by default they count as one part, and with the last argument true as two.
    for (int i = 0; i < 2; ++i) {
        const auto geode = MakeGeode({MakeStrips({{0, 1, 2, 3}, {4, 5, 6, 7, 8}, {9, 10, 11}})});
        static_cast<CLitUserData*>(geode->getUserData())->m_strIdent = "bolt";
        group->addChild(geode.get());
    }
    LitGeometryCounts once, all;
    CountGeometry(group.get(), once);
    CountGeometry(group.get(), all, true);
    EXPECT_EQ(once.m_nTriangles, 6u);
    EXPECT_EQ(once.m_nVertices, 12u);
    EXPECT_EQ(once.m_nPrimitives, 3u);
    EXPECT_EQ(all.m_nTriangles, 12u);
    EXPECT_EQ(all.m_nDrawables, 2u);

    const auto plain = sglMake<sglTriangleStripSet>();
    plain->setNumPrimitives(3);
    plain->setVertices(MakeArray(std::vector<sglVec3f>(12)));
    plain->setStripLengths(MakeArray<std::uint32_t>({4, 5, 3}));
    LitGeometryCounts counts;
    CountGeometry(MakeGeode({plain}).get(), counts, true);
    EXPECT_EQ(counts.m_nTriangles, 6u) << "strips without indices count too";
    EXPECT_EQ(counts.m_nVertices, 12u);
}

} // namespace
