#include "engine/geometry/mesh/LitGeoSetCopy.h"

#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <gtest/gtest.h>

namespace {

template <class T>
sglRef<sglDataPtr> ArrayOf(std::initializer_list<T> values) {
    auto array = std::make_unique<T[]>(values.size());
    std::copy(values.begin(), values.end(), array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

sglRef<sglDataPtr> MakePoints(int count) {
    auto points = std::make_unique<sglVec3f[]>(std::size_t(count));
    for (int i = 0; i < count; ++i)
        points[std::size_t(i)] = {float(i), 0, 0};
    return sglMake<sglDeleteableDataPtr<sglVec3f>>(std::move(points));
}

TEST(LitGeoSetCopy, CopiesWhatTheIndicesReachWithItsTextureCoordinates) {
    const auto strips = sglMake<sglMonoIndexedTriangleStripSet>();
    strips->setNumPrimitives(1);
    strips->setVertices(MakePoints(10));
    strips->setIndices(ArrayOf<std::uint32_t>({5, 3, 4}));
    strips->setStripLengths(ArrayOf<std::uint32_t>({3}));
    strips->setTexCoords({sglTexCoordPtr(MakePoints(10), SGL_FLOAT, 3)});

    const auto copy = sglRefCast<sglMonoIndexedTriangleStripSet>(CopyGeoSet(strips.get()));
    ASSERT_TRUE(copy);
    EXPECT_NE(copy->getVertices().getElements(), strips->getVertices().getElements());
    EXPECT_EQ(copy->getVertices().getPoint<float>(copy->getIndices()[0]), (sglVec3f{5, 0, 0}));
    EXPECT_EQ(copy->getNormalBinding(), SGL_OFF);
    const sglTexCoordList& texCoords = copy->getStateSet(0)->getTexCoords();
    ASSERT_EQ(texCoords.size(), 1u);
    EXPECT_EQ(texCoords[0].getTexCoord(5).x, 5);
    EXPECT_EQ(copy->getBound().max.x, 5);
}

TEST(LitGeoSetCopy, KeepsSeparateNormalsAndTheFirstColour) {
    const auto triangles = sglMake<sglIndexedTriangleSet>();
    triangles->setNumPrimitives(1);
    triangles->setVertices(MakePoints(4));
    triangles->setNormals(SGL_PER_VERTEX, ArrayOf<sglVec3f>({{1, 0, 0}, {0, 1, 0}}));
    triangles->setVertexIndices(ArrayOf<std::uint32_t>({0, 1, 3}));
    triangles->setNormalIndices(ArrayOf<std::uint32_t>({1, 1, 0}));
    const auto copy = sglRefCast<sglIndexedTriangleSet>(CopyGeoSet(triangles.get()));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getNormals().getNormal(copy->getNormalIndices()[0]), (sglVec3f{0, 1, 0}));

    const auto points = sglMake<sglPointSet>();
    points->setNumPrimitives(2);
    points->setVertices(MakePoints(2));
    points->setColors(SGL_PER_VERTEX, ArrayOf<sglVec4f>({{1, 0, 0, 1}, {0, 1, 0, 1}}));
    const sglRef<sglGeoSet> dots = CopyGeoSet(points.get());
    ASSERT_TRUE(dots);
    EXPECT_EQ(dots->getColorBinding(), SGL_OVERALL);
    EXPECT_EQ(dots->getColors().getColor(0), (sglVec4f{1, 0, 0, 1}));
}

TEST(LitGeoSetCopy, LeavesOutWhatItDoesntKnow) {
    const auto lines = sglMake<sglLineSet>();
    lines->setNumPrimitives(1);
    lines->setVertices(MakePoints(2));
    EXPECT_FALSE(CopyGeoSet(lines.get()));
    EXPECT_FALSE(CopyGeoSet(sglMake<sglPointSet>().get()));
    EXPECT_FALSE(CopyGeoSet(nullptr));
}

} // namespace
