/*
 * Checks geometry sets from their arrays up to the rays that hit them. The first tests cover the
 * pointers that describe an array by type, size, offset and stride and decide whether OpenGL could
 * use it. The next ones give small sets of several kinds a primitive count, strip lengths and
 * indices, and compare bounds, statistics and printed mode with numbers worked out by hand. The
 * last ones shoot rays through `shoot` or a probe of their own, where a hit shortens the probe's
 * segment to the distance of the surface.
 */
#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglProbe.h"
#include "sgl/geosets/sglIndexedPolygonSet.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"

#include "tests/sgl/GeoSetBuilder.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

/// Tells when it goes.
struct Watched : sglDataPtr {
    // Keeps a reference, so the flag has to outlive the data.
    explicit Watched(bool& gone) : gone(gone) {}
    ~Watched() override { gone = true; }
    void* getData() const override { return nullptr; }
    bool& gone;
};

/// Vertices 0, 1, 2 ... at (i, 10 i, 0).
sglRef<sglDataPtr> makeVertices(int count) {
    std::vector<sglVec3f> vertices;
    for (int i = 0; i < count; ++i)
        vertices.push_back({float(i), float(10 * i), 0});
    return makeData(vertices);
}

} // namespace

TEST(sglDataPtr, GoesWithItsLastHolder) {
    bool gone = false;
    sglPointSet first;
    {
        sglPointSet second;
        second.setVertices(sglMake<Watched>(gone));
        // `second` ends with the scope, so from there on `first` alone keeps the data alive.
        first.setVertices(second.getVertices().getHolder());
        // Setting the data that is already held must not release it before it is taken again, or
        // the last holder would destroy it on the way.
        first.setVertices(first.getVertices().getHolder());
    }
    EXPECT_FALSE(gone);
    first.setVertices(nullptr);
    EXPECT_TRUE(gone);
}

TEST(sglMultiTypePtr, TakesTheTypesThatOpenGLHasForAnAttribute) {
    // 32 bytes, enough for one element of the largest layout, four doubles.
    const auto data = makeData<std::uint32_t>({0, 0, 0, 0, 0, 0, 0, 0});
    // Gives one digit per type in the order of the constants, the first for SGL_BYTE and the last
    // for SGL_DOUBLE. The pointer is taken by value, so each call starts from a fresh one.
    const auto usable = [&](auto pointer, int size) {
        std::string types;
        for (int type = SGL_BYTE; type <= SGL_DOUBLE; ++type) {
            pointer.set(data, type, size, 0, 0);
            types += pointer.isUsable() ? '1' : '0';
        }
        return types;
    };
    EXPECT_EQ("00000000", usable(sglVertexPtr(), 1));
    for (int size = 2; size <= 4; ++size)
        EXPECT_EQ("00101011", usable(sglVertexPtr(), size));
    // Unlike glVertexPointer, glNormalPointer also takes signed bytes, hence the leading 1.
    EXPECT_EQ("10101011", usable(sglNormalPtr(), 3));
    EXPECT_EQ("00000000", usable(sglNormalPtr(), 4));
    EXPECT_EQ("00000000", usable(sglColorPtr(), 2));
    EXPECT_EQ("11111111", usable(sglColorPtr(), 3));
    EXPECT_EQ("11111111", usable(sglColorPtr(), 4));
    EXPECT_EQ("00101011", usable(sglTexCoordPtr(), 1));
}

TEST(sglMultiTypePtr, FindsElementsByOffsetAndStride) {
    const auto data = makeData<float>({9, 1, 2, 3, 9, 4, 5, 6});
    sglVertexPtr pointer;
    // Offset and stride count bytes: element 1 starts at 4 + 1 * 16 = 20, which is the sixth
    // float, 4. The nines are what a wrong offset would pick up.
    pointer.set(data, SGL_FLOAT, 3, 4, 16);
    EXPECT_EQ((sglVec3f{4, 5, 6}), pointer.getPoint<float>(1));
    pointer.set(data, SGL_FLOAT, 3, 0, 0);
    // A stride of 0 means tightly packed. It is reported as given, while the byte stride is the
    // real step of 3 * 4 bytes.
    EXPECT_EQ(0, pointer.getStride());
    EXPECT_EQ(12, pointer.getByteStride());
    pointer.set(data, SGL_FLOAT, 3, 0, -12);
    EXPECT_FALSE(pointer.isUsable());

    // The fourth component is a divisor: 7, 9 and 11 over 2.
    pointer.set(makeData<std::int16_t>({7, 9, 11, 2}), SGL_SHORT, 4, 0, 0);
    EXPECT_EQ((sglVec3f{3.5f, 4.5f, 5.5f}), pointer.getPoint<float>(0));

    sglColorPtr color;
    // Integer colours are scaled to 0 to 1, so 51 becomes 51 / 255 = 0.2, and a missing alpha
    // counts as 1.
    color.set(makeData<std::uint8_t>({255, 0, 51}), SGL_UNSIGNED_BYTE, 3, 0, 0);
    EXPECT_EQ((sglVec4f{1, 0, 0.2f, 1}), color.getColor(0));
}

TEST(sglIndexPtr, CutsStridesToWholeIndices) {
    std::ostringstream log;
    sgl::setNotifyStream(&log);
    sgl::setNotifyLevel(SGL_WARNING);
    const auto data = makeData<std::uint32_t>({7, 8, 9, 10});
    // Strides in bytes and the steps in indices of four bytes that they become. 0 stands for
    // packed, and 6 is cut to 6 / 4 = 1 with a warning, the single line that the log may hold.
    const struct { int stride, elementStride; } cases[] = {{0, 1}, {4, 1}, {12, 3}, {6, 1}};
    for (const auto& [stride, elementStride] : cases) {
        sglIndexPtr pointer;
        pointer.set(data, 0, stride);
        EXPECT_EQ(elementStride, pointer.getElementStride()) << stride;
        EXPECT_EQ(7u + elementStride, pointer[1]) << stride;
    }
    // `log` is local, so the stream is taken back before it goes.
    sgl::setNotifyStream(nullptr);
    EXPECT_EQ("sglIndexPtr::set() stride: 6 is not a multiple of index type size\n", log.str());
}

TEST(sglGeoSet, BindsOnlyUsableArrays) {
    sglPointSet set;
    const auto normals = makeData<sglVec3f>({{0, 0, 1}});
    set.setNormals(SGL_PER_PRIMITIVE, normals);
    EXPECT_EQ(SGL_PER_PRIMITIVE, set.getNormalBinding());
    set.setNormals(SGL_PER_PRIMITIVE, nullptr);
    EXPECT_EQ(SGL_OFF, set.getNormalBinding());
    // The array is usable here; it is the binding 4 that is turned into SGL_OFF.
    set.setNormals(4, normals);
    EXPECT_EQ(SGL_OFF, set.getNormalBinding());
    // Colours need three or four components, so two of them leave the binding off.
    set.setColors(SGL_OVERALL, normals, SGL_FLOAT, 2);
    EXPECT_EQ(SGL_OFF, set.getColorBinding());
}

TEST(sglGeoSet, BoundsWhatItsPrimitivesUse) {
    // Two primitives each: the last vertex that they use.
    const auto lengths = makeData<std::uint32_t>({4, 3, 50});
    const auto indices = makeData<std::uint32_t>({3, 4, 5, 6, 5, 4, 3, 99});
    // Vertex i lies at (i, 10 i, 0), so both coordinates grow with i and the corners of the bound
    // name the first and last vertex used. Lengths and indices have to be set before the call,
    // since the bound is read as soon as the vertices are there. The set is left with no
    // primitives.
    const auto check = [](sglGeoSet& set, float first, float last) {
        set.setNumPrimitives(2);
        EXPECT_TRUE(set.getBound().isEmpty()) << set.getClassName();
        set.setVertices(makeVertices(100));
        EXPECT_EQ((sglVec3f{first, 10 * first, 0}), set.getBound().min) << set.getClassName();
        EXPECT_EQ((sglVec3f{last, 10 * last, 0}), set.getBound().max) << set.getClassName();
        set.setNumPrimitives(0);
        EXPECT_TRUE(set.getBound().isEmpty()) << set.getClassName();
    };
    sglPointSet points;
    check(points, 0, 1);
    sglLineSet lines;
    check(lines, 0, 3);
    sglTriangleSet triangles;
    check(triangles, 0, 5);
    sglLineStripSet lineStrips;
    lineStrips.setStripLengths(lengths);
    // The first two strips take 4 + 3 = 7 vertices, 0 to 6. The length of 50 belongs to a third
    // strip and must not count.
    check(lineStrips, 0, 6);
    sglIndexedTriangleSet indexed;
    indexed.setVertexIndices(indices);
    // Two triangles read six indices, the strips below seven; all of these lie between 3 and 6.
    // Index 99 would be a valid vertex, so reading too far shows up as a larger bound.
    check(indexed, 3, 6);
    sglIndexedTriangleStripSet indexedStrips;
    indexedStrips.setVertexIndices(indices);
    indexedStrips.setStripLengths(lengths);
    check(indexedStrips, 3, 6);
    sglMonoIndexedTriangleStripSet monoIndexed;
    monoIndexed.setIndices(indices);
    monoIndexed.setStripLengths(lengths);
    check(monoIndexed, 3, 6);

    // `check` ended with a count of 0, so the set first needs its primitives back. Without lengths
    // the strips have no known extent and the bound is empty again.
    monoIndexed.setNumPrimitives(2);
    EXPECT_FALSE(monoIndexed.getBound().isEmpty());
    monoIndexed.setStripLengths(nullptr);
    EXPECT_TRUE(monoIndexed.getBound().isEmpty());
}

TEST(sglGeoSet, CountsItselfUnderItsKind) {
    const auto lengths = makeData<std::uint32_t>({4, 5, 2});
    // `kind` is the row of the statistics that the set must add to. No vertices are set, so the
    // numbers have to come from the primitive count and the strip lengths alone.
    const auto check = [](sglGeoSet& set, int kind, float vertices, float triangles,
                          unsigned numTriangles) {
        set.setNumPrimitives(3);
        sglRenderStats stats;
        set.accumulateStatistics(stats);
        const sglRenderStats::Geometry& row = stats.geometry[kind];
        EXPECT_EQ(1, row.sets) << set.getClassName();
        EXPECT_EQ(3, row.primitives) << set.getClassName();
        EXPECT_EQ(vertices, row.vertices) << set.getClassName();
        EXPECT_EQ(triangles, row.triangles) << set.getClassName();
        EXPECT_EQ(numTriangles, set.getNumTriangles()) << set.getClassName();
    };
    sglPointSet points;
    check(points, 0, 3, 0, 0);
    sglLineSet lines;
    check(lines, 1, 6, 0, 0);
    sglTriangleSet triangles;
    check(triangles, 3, 9, 3, 3);
    sglIndexedTriangleSet indexed;
    check(indexed, 12, 9, 3, 3);
    sglLineStripSet lineStrips;
    lineStrips.setStripLengths(lengths);
    check(lineStrips, 2, 11, 0, 0);
    sglTriangleStripSet strips;
    strips.setStripLengths(lengths);
    // Three strips of 4, 5 and 2 vertices make 11 vertices and 2 + 3 + 0 = 5 triangles; a strip of
    // two gives none. For strips and polygons without indices getNumTriangles() answers 0 although
    // the statistics count the triangles.
    check(strips, 5, 11, 5, 0);
    sglIndexedTriangleStripSet indexedStrips;
    indexedStrips.setStripLengths(lengths);
    check(indexedStrips, 14, 11, 5, 5);
    sglIndexedPolygonSet polygons;
    polygons.setStripLengths(lengths);
    check(polygons, 17, 11, 5, 0);
    sglMonoIndexedTriangleStripSet monoIndexed;
    monoIndexed.setStripLengths(lengths);
    check(monoIndexed, 23, 11, 5, 5);
}

TEST(sglGeoSet, PrintsItsMode) {
    sglPointSet set;
    set.setNormals(SGL_PER_VERTEX, makeData<sglVec3f>({{0, 0, 1}}));
    set.setColors(SGL_OVERALL, makeData<sglVec4f>({{1, 0, 0, 1}}));
    std::ostringstream out;
    set.print(out, "  ");
    // The five belongs to the case of one texture unit.
    const std::string text = out.str();
    EXPECT_TRUE(text.ends_with("\n  sglGeoSet mode 0x7 [need to add stuff], \n") ||
                text.ends_with("\n  sglGeoSet mode 0x17 [need to add stuff], \n"))
        << text;
}

namespace {

/// Where a ray from z = 10 downwards at (x, y) hits, or -1.
template <typename T>
double shoot(sglDrawable& drawable, double x, double y,
             unsigned options = SGL_PROBE_EXACT | SGL_PROBE_NORMAL) {
    sglProbeTemplate<T> probe(options);
    probe.segment = {{T(x), T(y), 10}, {0, 0, -1}, 100};
    // The segment is 100 long, so a hit gives the distance from z = 10: 10 for a surface at z = 0
    // and 9 for one at z = 1.
    return drawable.probe(probe) ? double(probe.segment.length) : -1;
}

} // namespace

TEST(sglGeoSet, FindsTheTriangleThatARayHits) {
    for (const GeoSetBuilder::Kind kind : GeoSetBuilder::TRIANGLES) {
        // Two unit squares, the left one at z = 0, the right one at z = 1.
        GeoSetBuilder builder(kind);
        builder.addSquare({0, 0, 0}, 1);
        builder.addSquare({2, 0, 1}, 1);
        const sglRef<sglGeoSet> set = builder.build();
        SCOPED_TRACE(set->getClassName());
        // 0.2 and 0.8 at y = 0.3 lie on either side of both diagonals of the left square, so each
        // of its two triangles is hit however it is split. 1.5 falls into the gap between the
        // squares.
        for (const auto& [x, distance] :
             {std::pair(0.2, 10.), {0.8, 10.}, {1.5, -1.}, {2.2, 9.}, {2.8, 9.}}) {
            EXPECT_EQ(distance, shoot<double>(*set, x, 0.3)) << x;
            EXPECT_EQ(distance, shoot<float>(*set, x, 0.3)) << x;
        }
        // The squares face upwards, so a ray from above meets their front.
        EXPECT_EQ(10, shoot<double>(*set, 0.2, 0.3, SGL_PROBE_FRONT_FACES));
        EXPECT_EQ(-1, shoot<double>(*set, 0.2, 0.3, SGL_PROBE_BACK_FACES));
    }
    GeoSetBuilder builder(GeoSetBuilder::LINE_STRIPS);
    builder.addSquare({0, 0, 0}, 1);
    // The ray runs through the outline itself, but lines have no triangles to hit.
    EXPECT_EQ(-1, shoot<double>(*builder.build(), 0.5, 0));
}

TEST(sglGeoSet, TellsTheNormalOfWhatWasHit) {
    // Steep faces, also one whose normal lies midway between two axes.
    for (const sglVec3f& normal : {sglVec3f{0, 0, 1}, sglVec3f{1, 0, 1}, sglVec3f{0, -1, 1},
                                   sglVec3f{1, 1, 0}, sglVec3f{3, -2, 1}}) {
        const sglVec3f unit = normal.normalized();
        // Any vector that is not parallel to the normal would do; with a parallel one the cross
        // product would be zero and could not be normalized.
        const sglVec3f side = unit.cross({0.3f, 0.2f, -0.9f}).normalized();
        const sglVec3f up = unit.cross(side);
        sglTriangleSet set;
        set.setNumPrimitives(1);
        // Counterclockwise around `unit`, with the origin inside. The ray starts 5 units out along
        // the normal and comes straight back, so it must hit at exactly that distance.
        set.setVertices(makeData<sglVec3f>({-side - up, side - up, up}));
        sglProbeTemplate<double> probe(SGL_PROBE_EXACT | SGL_PROBE_NORMAL);
        probe.segment = {sglVec3d(unit) * 5., -sglVec3d(unit), 100};
        ASSERT_EQ(1, set.probe(probe)) << normal;
        EXPECT_NEAR(5, probe.segment.length, 1e-6) << normal;
        EXPECT_TRUE(probe.hitNormal.equals(unit, 1e-6)) << normal << probe.hitNormal;
    }
}

TEST(sglGeoSet, KeepsANearerHit) {
    GeoSetBuilder builder(GeoSetBuilder::TRIANGLE_SET);
    builder.addSquare({0, 0, 0}, 1);
    const sglRef<sglGeoSet> set = builder.build();
    sglProbeTemplate<double> probe;
    // The surface lies at distance 10, just where the segment ends. A hit has to be nearer than
    // that, so the probe reports none and keeps its length.
    probe.segment = {{0.5, 0.5, 10}, {0, 0, -1}, 10};
    EXPECT_EQ(0, set->probe(probe));
    EXPECT_EQ(10, probe.segment.length);
}

TEST(sglGeoSet, FindsTheNearestOfManyTriangles) {
    // Squares of 1.5 units, one unit apart, that overlap at different heights.
    const auto getHeight = [](int x, int y) { return float((x * 7 + y * 13) % 5); };
    GeoSetBuilder builder(GeoSetBuilder::MONO_INDEXED_TRIANGLE_STRIPS);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 40; ++x)
            builder.addSquare({float(x), float(y), getHeight(x, y)}, 1.5f);
    const sglRef<sglGeoSet> set = builder.build();
    for (int i = 0; i < 60; ++i) {
        const double x = 1.1234 + i * 0.6123, y = 1.2345 + i * 0.5321;
        float highest = 0;
        // A square covers x from its left edge to 1.5 further on, so one or two columns and rows
        // lie below a point. For i = 0 they are columns 0 and 1 and rows 0 and 1 with heights 0,
        // 2, 3 and 0, so the ray stops at 10 - 3 = 7.
        for (int left = int(x - 0.5); left <= int(x); ++left)
            for (int lower = int(y - 0.5); lower <= int(y); ++lower)
                highest = std::max(highest, getHeight(left, lower));
        EXPECT_EQ(10 - highest, shoot<double>(*set, x, y)) << x << ' ' << y;
        EXPECT_EQ(10 - highest, shoot<float>(*set, x, y)) << x << ' ' << y;
    }
    // A change is seen by the next ray.
    static_cast<sglVec3f*>(set->getVertices().getElements())->z = 0;
    // One primitive is left, far from (20, 20). Whatever the set worked out for the rays before
    // must not answer this one.
    set->setNumPrimitives(1);
    EXPECT_EQ(-1, shoot<double>(*set, 20, 20));
}
