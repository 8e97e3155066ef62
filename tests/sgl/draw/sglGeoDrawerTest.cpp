/*
 * Draws small sets of squares in nine kinds of primitives and reads the pixels back, to check
 * colours, normals, textures, stipples, changes to a set and the buffer objects behind it. A test
 * usually lets a builder collect squares and attributes, builds a set from it and draws that with
 * an sglGeoDrawer which ends before the pixels are read. The drawer is told nothing about changes:
 * what it keeps of a set has to follow the set's own setters and dirty marks. The later tests
 * count buffer names in the current context, so the order in which contexts, drawers and sets go
 * is part of what they check.
 */
#include "sgl/draw/sglGeoDrawer.h"
#include "sgl/geosets/sglIndexedGeoStripSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include "tests/sgl/GeoSetBuilder.h"
#include "tests/support/GlFixture.h"

#include <GL/glext.h>

#include <string>

namespace {

const GlPixel BLACK{0, 0, 0}, RED{255, 0, 0}, GREEN{0, 255, 0}, WHITE{255, 255, 255};

// The order matters: two tests pick ALL_KINDS[3 + i % 6], which skips points and lines and takes
// the six kinds that fill their area. A new kind has to go to the matching side, and the 3 and the
// 6 have to follow.
const GeoSetBuilder::Kind ALL_KINDS[] = {
    GeoSetBuilder::POINT_SET,
    GeoSetBuilder::LINE_SET,
    GeoSetBuilder::LINE_STRIPS,
    GeoSetBuilder::TRIANGLE_SET,
    GeoSetBuilder::TRIANGLE_STRIPS,
    GeoSetBuilder::INDEXED_TRIANGLES,
    GeoSetBuilder::INDEXED_TRIANGLE_STRIPS,
    GeoSetBuilder::INDEXED_POLYGONS,
    GeoSetBuilder::MONO_INDEXED_TRIANGLE_STRIPS,
};

} // namespace

/// A unit of the scene is a pixel. Two squares of 20 pixels, at (10, 10) and (60, 10), with values
/// 0 and 1.
class sglGeoDrawerTest : public GlFixture {
protected:
    void SetUp() override {
        GlFixture::SetUp();
        glMatrixMode(GL_PROJECTION);
        glOrtho(0, kSize, 0, kSize, -10, 10);
        glMatrixMode(GL_MODELVIEW);
        // A point of 9 pixels in the middle of a square covers (20, 20) but stays far from (45,
        // 20), and a line of 3 pixels covers the row of the border it runs along. The pixels
        // probed below rely on both.
        glPointSize(9);
        glLineWidth(3);
    }

    static GeoSetBuilder makeSquares(GeoSetBuilder::Kind kind) {
        GeoSetBuilder builder(kind);
        builder.addSquare({10, 10, 0}, 20, 0);
        builder.addSquare({60, 10, 0}, 20, 1);
        return builder;
    }

    // The drawer is a temporary that ends with this statement, so work it leaves to its destructor
    // is done before a caller reads pixels.
    static void draw(sglDrawable& drawable) {
        sglGeoDrawer().draw(drawable, *drawable.getStateSet(0));
    }

    /// On what each kind draws of a square: its centre, or the lower border.
    GlPixel getSquare(GeoSetBuilder::Kind kind, int index) const {
        const bool hasBorders =
            kind == GeoSetBuilder::LINE_SET || kind == GeoSetBuilder::LINE_STRIPS;
        return pixel(index ? 70 : 20, hasBorders ? 10 : 20);
    }

    /// Draws the kinds one after another and compares both squares.
    template <typename Prepare>
    void expectSquares(const GlPixel& left, const GlPixel& right, Prepare&& prepare) {
        for (const GeoSetBuilder::Kind kind : ALL_KINDS) {
            GeoSetBuilder builder = makeSquares(kind);
            // Attributes go in after the squares and before build(). The values 0 and 1 of the
            // squares then choose between the first and the second entry given here.
            prepare(builder);
            const sglRef<sglGeoSet> set = builder.build();
            clear();
            draw(*set);
            EXPECT_EQ(left, getSquare(kind, 0)) << set->getClassName();
            EXPECT_EQ(right, getSquare(kind, 1)) << set->getClassName();
            // The squares span 10 to 30 and 60 to 80, so x = 45 lies in the gap. A strip that ran
            // on from one square into the next would colour it.
            EXPECT_EQ(BLACK, pixel(45, 20)) << set->getClassName();
        }
    }
};

TEST_F(sglGeoDrawerTest, DrawsColoursOfEachBinding) {
    const std::vector<sglVec4f> colors{{1, 0, 0, 1}, {0, 1, 0, 1}};
    const struct {
        sglBinding binding;
        GlPixel left, right;
    } cases[] = {{SGL_OFF, WHITE, WHITE},
                 {SGL_OVERALL, RED, RED},
                 {SGL_PER_PRIMITIVE, RED, GREEN},
                 {SGL_PER_VERTEX, RED, GREEN}};
    for (const auto& [binding, left, right] : cases) {
        SCOPED_TRACE(binding);
        // SGL_OFF falls back on OpenGL's current colour, and sets drawn earlier may have changed
        // that, so each case starts from white.
        glColor3f(1, 1, 1);
        // The copy is needed because C++17 doesn't let a lambda capture a structured binding
        // itself.
        expectSquares(left, right, [&, binding = binding](GeoSetBuilder& builder) {
            builder.setColors(binding, colors);
        });
    }
}

TEST_F(sglGeoDrawerTest, LightsNormalsOfEachBinding) {
    // Light comes from the viewer; the second normal is turned away from it.
    glEnable(GL_LIGHTING);
    glEnable(GL_LIGHT0);
    const float black[] = {0, 0, 0, 1}, white[] = {1, 1, 1, 1};
    // OpenGL's default ambient light of 0.2 on the default ambient material of 0.2 would add 0.04,
    // about 10 of 255, and the square turned away would miss BLACK. The defaults of GL_LIGHT0 do
    // the rest: it shines along the z axis in white, so the normals give 1 and 0.
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, black);
    glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, white);
    const struct {
        sglBinding binding;
        GlPixel left, right;
    } cases[] = {{SGL_OVERALL, WHITE, WHITE},
                 {SGL_PER_PRIMITIVE, WHITE, BLACK},
                 {SGL_PER_VERTEX, WHITE, BLACK}};
    for (const auto& [binding, left, right] : cases) {
        SCOPED_TRACE(binding);
        expectSquares(left, right, [&, binding = binding](GeoSetBuilder& builder) {
            builder.setNormals(binding, {{0, 0, 1}, {1, 0, 0}});
        });
    }
}

TEST_F(sglGeoDrawerTest, PutsTexturesOn) {
    const std::uint8_t pixels[] = {255, 0, 0, 255, 0, 255, 0, 255};
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 2, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
    // The default minifying filter wants mipmaps, and a texture without them counts as incomplete
    // and isn't applied. GL_NEAREST also keeps the two texels from mixing.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glEnable(GL_TEXTURE_2D);
    glColor3f(1, 1, 1);
    expectSquares(RED, GREEN, [](GeoSetBuilder& builder) {
        // With two texels side by side, 0.25 and 0.75 are their centres. Each square has a single
        // coordinate all over, so it shows one texel: red on the left, green on the right.
        builder.setTexCoords({{0.25f, 0.5f}, {0.75f, 0.5f}});
    });
    glDeleteTextures(1, &texture);
}

TEST_F(sglGeoDrawerTest, LeavesOutWhatHasNoIndices) {
    GeoSetBuilder builder = makeSquares(GeoSetBuilder::INDEXED_TRIANGLE_STRIPS);
    builder.setColors(SGL_PER_VERTEX, {{1, 0, 0, 1}, {0, 1, 0, 1}});
    const sglRef<sglGeoSet> set = builder.build();
    auto& indexed = static_cast<sglIndexedGeoStripSet&>(*set);
    // Colours are still bound per vertex here but can't be looked up without indices, so the set
    // has to appear in the current colour. Without strip lengths, further down, there is nothing
    // left to draw.
    indexed.setColorIndices(nullptr);
    glColor3f(1, 1, 1);
    draw(*set);
    EXPECT_EQ(WHITE, pixel(20, 20));
    indexed.setStripLengths(nullptr);
    clear();
    draw(*set);
    EXPECT_EQ(0, drawnPixels());
}

TEST_F(sglGeoDrawerTest, ShadesFlatAsThePrimitivesWould) {
    // Colours differ from corner to corner: red, green, blue, white for a quadrangle.
    glShadeModel(GL_FLAT);
    // Draws the reference in immediate mode. Flat shading takes the last corner of each triangle
    // in a strip, but the first corner of a polygon. The strip 0, 1, 3, 2 is therefore white in
    // its first triangle and blue in its second, while the polygon is red all over. The two pixels
    // lie on either side of the diagonal x + y = 100, with sums of 50 and 150.
    const auto drawQuad = [&](GLenum mode) {
        clear();
        const float corners[4][2] = {{0, 0}, {100, 0}, {100, 100}, {0, 100}};
        const int strip[] = {0, 1, 3, 2}, polygon[] = {0, 1, 2, 3};
        glBegin(mode);
        for (const int i : mode == GL_POLYGON ? polygon : strip) {
            glColor3f(i == 0 || i == 3, i == 1 || i == 3, i >= 2);
            glVertex2fv(corners[i]);
        }
        glEnd();
        return std::pair(pixel(20, 30), pixel(80, 70));
    };
    const std::vector<sglVec4f> colors{{1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1}, {1, 1, 1, 1}};
    for (const auto& [kind, mode] :
         {std::pair(GeoSetBuilder::TRIANGLE_STRIPS, GL_TRIANGLE_STRIP),
          {GeoSetBuilder::MONO_INDEXED_TRIANGLE_STRIPS, GL_TRIANGLE_STRIP},
          {GeoSetBuilder::INDEXED_POLYGONS, GL_POLYGON}}) {
        const auto expected = drawQuad(GLenum(mode));
        GeoSetBuilder builder(kind);
        builder.addSquare({0, 0, 0}, 100);
        const sglRef<sglGeoSet> set = builder.build();
        // A strip meets the corners as 0, 1, 3, 2, so its colours are put in that order too: red,
        // green, white, blue. For the two indexed kinds the list is then turned round, which makes
        // it blue, white, green, red for the mono strips.
        std::vector<sglVec4f> ordered =
            mode == GL_POLYGON ? colors : std::vector{colors[0], colors[1], colors[3], colors[2]};
        if (kind != GeoSetBuilder::TRIANGLE_STRIPS) std::reverse(ordered.begin(), ordered.end());
        set->setColors(SGL_PER_VERTEX, makeData(ordered));
        clear();
        draw(*set);
        EXPECT_EQ(expected.first, pixel(20, 30)) << set->getClassName();
        EXPECT_EQ(expected.second, pixel(80, 70)) << set->getClassName();
    }
}

TEST_F(sglGeoDrawerTest, RunsStipplesAlongStripsAndOutlinesPolygons) {
    glLineWidth(1);
    glColor3f(1, 1, 1);
    // Segments of 5 pixels under a pattern of 8 on, 8 off.
    const auto lengths = makeData<std::uint32_t>({21});
    std::vector<sglVec3f> points;
    for (int i = 0; i <= 20; ++i)
        points.push_back({5.f * float(i), 50.5f, 0});
    auto strip = GeoSetBuilder(GeoSetBuilder::LINE_STRIPS);
    // The square just gives the builder one strip to build. Its length and its vertices are
    // replaced below, while the primitive count of the set stays as built.
    strip.addSquare({}, 1);
    const sglRef<sglGeoSet> set = strip.build();
    static_cast<sglLineStripSet&>(*set).setStripLengths(lengths);
    set->setVertices(makeData(points));
    draw(*set);
    EXPECT_EQ(100, drawnPixels());
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(1, 0x00ff);
    clear();
    draw(*set);
    // The low bits of the pattern come first: pixels 0 to 7 are on, 8 to 15 off, 16 to 23 on. If
    // the pattern began anew at each segment, no segment of 5 pixels would reach the off part and
    // pixel 10 would be white.
    EXPECT_EQ(WHITE, pixel(6, 50));
    EXPECT_EQ(BLACK, pixel(10, 50));
    EXPECT_EQ(WHITE, pixel(18, 50));
    glDisable(GL_LINE_STIPPLE);

    glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
    clear();
    GeoSetBuilder polygon(GeoSetBuilder::INDEXED_POLYGONS);
    polygon.addSquare({10.5f, 10.5f, 0}, 80);
    // The square reaches from 10.5 to 90.5, so the diagonal between two triangles would pass
    // through pixel (50, 50). That pixel stays black only if the polygon is outlined as a whole.
    draw(*polygon.build());
    EXPECT_EQ(WHITE, pixel(10, 50));
    EXPECT_EQ(BLACK, pixel(50, 50));
}

TEST_F(sglGeoDrawerTest, ShowsChangesAtTheNextDraw) {
    const sglRef<sglGeoSet> set = makeSquares(GeoSetBuilder::MONO_INDEXED_TRIANGLE_STRIPS).build();
    // Often enough for every way to keep the geometry.
    for (int round = 0; round < 3; ++round) {
        // The first loop changes the colours before each draw, the second draws an unchanged set
        // again and again. Repeating both shows that a set which has settled follows a change once
        // more.
        for (int i = 0; i < 6; ++i) {
            set->setColors(SGL_OVERALL, makeData<sglVec4f>({{1, 0, 0, 1}}));
            clear();
            draw(*set);
            EXPECT_EQ(RED, pixel(20, 20));
            set->setColors(SGL_PER_PRIMITIVE, makeData<sglVec4f>({{0, 1, 0, 1}, {1, 0, 0, 1}}));
            clear();
            draw(*set);
            EXPECT_EQ(GREEN, pixel(20, 20));
        }
        for (int i = 0; i < 6; ++i) {
            clear();
            draw(*set);
            EXPECT_EQ(GREEN, pixel(20, 20));
        }
    }
    // Written into the array in place.
    auto* const colors = static_cast<sglVec4f*>(set->getColors().getElements());
    colors[0] = {1, 0, 0, 1};
    // The set can't notice a write through the raw pointer, so it has to be marked by hand. The
    // setters used above and setNumPrimitives() below need no such call from here.
    set->setDirty(SGL_DIRTY_GEOMETRY);
    clear();
    draw(*set);
    EXPECT_EQ(RED, pixel(20, 20));
    set->setNumPrimitives(0);
    clear();
    draw(*set);
    EXPECT_EQ(0, drawnPixels());
}

TEST_F(sglGeoDrawerTest, DrawsManySetsInAPass) {
    // A chess board of 400 single squares, in two colours and several vertex formats.
    std::vector<sglRef<sglGeoSet>> sets;
    for (int i = 0; i < 400; ++i) {
        GeoSetBuilder builder(ALL_KINDS[3 + i % 6]);
        builder.addSquare({float(i % 20) * 5, float(i / 20) * 5, 0}, 5);
        // The row is added so that the colours shift from line to line: cells 0 and 21 are red,
        // cells 1 and 20 are white.
        const bool white = (i + i / 20) % 2;
        // Each third set has its colour per vertex. As the kinds repeat after six sets, this falls
        // on TRIANGLE_SET and INDEXED_TRIANGLE_STRIPS; the other four kinds get SGL_OVERALL.
        builder.setColors(i % 3 ? SGL_OVERALL : SGL_PER_VERTEX,
                          {white ? sglVec4f{1, 1, 1, 1} : sglVec4f{1, 0, 0, 1}});
        sets.push_back(builder.build());
    }
    for (int pass = 0; pass < 2; ++pass) {
        clear();
        {
            // One drawer takes all 400 sets, and its scope closes before the pixels are read. The
            // second pass meets the same sets with a new drawer.
            sglGeoDrawer drawer;
            for (const auto& set : sets)
                drawer.draw(*set, *set->getStateSet(0));
        }
        for (int i = 0; i < 400; ++i)
            ASSERT_EQ((i + i / 20) % 2 ? WHITE : RED, pixel(i % 20 * 5 + 2, i / 20 * 5 + 2)) << i;
    }
}

TEST_F(sglGeoDrawerTest, PreparesSetsTogether) {
    // Stripes of enough corners for several threads, each of them named twice.
    std::vector<sglRef<sglGeoSet>> sets;
    std::vector<sglGeoDrawer::Coming> coming;
    for (int i = 0; i < 20; ++i) {
        GeoSetBuilder builder(ALL_KINDS[3 + i % 6]);
        // Lays 20 cells of 5 pixels over each other a hundred times, so a stripe has 2000 squares
        // yet covers just 5 by 100 pixels.
        for (int square = 0; square < 2000; ++square)
            builder.addSquare({float(i) * 5, float(square % 20) * 5, 0}, 5);
        builder.setColors(SGL_OVERALL, {i % 2 ? sglVec4f{1, 1, 1, 1} : sglVec4f{1, 0, 0, 1}});
        sets.push_back(builder.build());
        // The entries hold plain pointers; the references in sets keep the geometry alive until
        // prepare() and the draws are done.
        coming.insert(coming.end(), 2, {sets.back().get(), sets.back()->getStateSet(0)});
    }
    clear();
    {
        sglGeoDrawer drawer;
        // Has to come before the draws: from here on no set may need preparing, although each was
        // named twice.
        drawer.prepare(coming);
        for (const auto& set : sets) {
            EXPECT_FALSE(sglGeoDrawer::needsPreparing(*set));
            drawer.draw(*set, *set->getStateSet(0));
        }
    }
    for (int i = 0; i < 20; ++i)
        EXPECT_EQ(i % 2 ? WHITE : RED, pixel(i * 5 + 2, i * 5 + 2)) << i;
}

TEST_F(sglGeoDrawerTest, LeavesClientArraysAsTheyWere) {
    GeoSetBuilder builder = makeSquares(GeoSetBuilder::TRIANGLE_SET);
    builder.setNormals(SGL_PER_VERTEX, {{0, 0, 1}, {0, 0, 1}});
    builder.setColors(SGL_PER_VERTEX, {{1, 0, 0, 1}, {1, 0, 0, 1}});
    builder.setTexCoords({{0, 0}, {1, 1}});
    const sglRef<sglGeoSet> set = builder.build();
    set->draw(set->getStateSet(0)->getTexCoords());
    EXPECT_EQ(RED, pixel(20, 20));

    // Arrays that somebody left on don't reach the set.
    const float green[] = {0, 1, 0, 0, 1, 0};
    // A stray array of green is left on for a set without colours. If it reached the draw, the
    // point would be green; the set has to show the current white and leave the array on
    // afterwards.
    glEnableClientState(GL_COLOR_ARRAY);
    glColorPointer(3, GL_FLOAT, 0, green);
    glColor3f(1, 1, 1);
    makeSquares(GeoSetBuilder::POINT_SET).build()->draw({});
    EXPECT_EQ(WHITE, pixel(20, 20));
    EXPECT_TRUE(glIsEnabled(GL_COLOR_ARRAY));
    glDisableClientState(GL_COLOR_ARRAY);
    for (const GLenum array :
         {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY, GL_COLOR_ARRAY, GL_TEXTURE_COORD_ARRAY})
        EXPECT_FALSE(glIsEnabled(array));
    for (const GLenum binding : {GL_ARRAY_BUFFER_BINDING, GL_ELEMENT_ARRAY_BUFFER_BINDING}) {
        // Starts from a value that is no buffer name, so a query that writes nothing can't pass
        // for 0.
        GLint buffer = -1;
        glGetIntegerv(binding, &buffer);
        EXPECT_EQ(0, buffer);
    }
}

TEST_F(sglGeoDrawerTest, IsFoundByTheSelectionMode) {
    const sglRef<sglGeoSet> set = makeSquares(GeoSetBuilder::MONO_INDEXED_TRIANGLE_STRIPS).build();
    std::array<GLuint, 64> hits{};
    glSelectBuffer(GLsizei(hits.size()), hits.data());
    const auto select = [&](double x, double y) {
        // Names are ignored outside the selection mode, so it is entered before the name stack is
        // set up. The buffer had to be given even earlier. With a single name on the stack a hit
        // takes four numbers: the count of names, the least and the greatest depth, and the name,
        // which is why hits[3] holds 42.
        glRenderMode(GL_SELECT);
        glInitNames();
        glPushName(42);
        glMatrixMode(GL_PROJECTION);
        glPushMatrix();
        glLoadIdentity();
        glOrtho(x, x + 1, y, y + 1, -10, 10);
        draw(*set);
        glPopMatrix();
        glMatrixMode(GL_MODELVIEW);
        return glRenderMode(GL_RENDER);
    };
    EXPECT_EQ(1, select(20, 20));
    EXPECT_EQ(42u, hits[3]);
    EXPECT_EQ(0, select(45, 20));
}

namespace {

/// Buffer objects among the first names, which a driver gives out first.
int countBuffers() {
    // A name counts once a buffer has been bound to it, not when it is merely reserved. The result
    // belongs to the context that is current at the call.
    const auto isBuffer = reinterpret_cast<PFNGLISBUFFERPROC>(platform::glFunction("glIsBuffer"));
    int count = 0;
    for (GLuint name = 1; name < 1000; ++name)
        count += isBuffer(name);
    return count;
}

} // namespace

TEST_F(sglGeoDrawerTest, LeavesNoBuffersToAGroupThatGoes) {
    const sglRef<sglGeoSet> set = makeSquares(GeoSetBuilder::TRIANGLE_SET).build();
    for (int round = 0; round < 2; ++round) {
        // Stays -1 if the listener doesn't run, which the comparison at the end of the round would
        // notice.
        int left = -1;
        auto alone = platform::GlContext::isolated();
        ASSERT_TRUE(alone && alone->push());
        const int before = countBuffers();
        draw(*set);
        EXPECT_GT(countBuffers(), before);
        // Registered after the draw, and it asks for buffers itself, so it needs the dying group's
        // context to be current. By then the buffers of the set must be gone, although the set
        // lives on and is drawn again in the next group and in the fixture's context.
        const int listener = platform::glWhenGroupGoes([&](int) { left = countBuffers(); });
        platform::GlContext::pop();
        alone.reset();
        platform::glForget(listener);
        EXPECT_EQ(before, left);
    }
    clear();
    draw(*set);
    EXPECT_NE(BLACK, pixel(20, 20));
}

TEST_F(sglGeoDrawerTest, GivesBuffersBackOfSetsThatGo) {
    { sglGeoDrawer collects; }
    // The empty drawer above gives back what earlier sets left behind, so that the starting count
    // doesn't include it. The one after the loop does the same for the five sets, each of which
    // ends with its own statement.
    const int before = countBuffers();
    for (int i = 0; i < 5; ++i)
        draw(*makeSquares(GeoSetBuilder::TRIANGLE_SET).build());
    { sglGeoDrawer collects; }
    EXPECT_EQ(before, countBuffers());
}

TEST_F(sglGeoDrawerTest, KeepsEqualGeometryOnce) {
    // So many points that a set has buffers of its own.
    std::vector<sglVec3f> points;
    // A grid of 300 by 300 points, a third of a pixel apart, puts nine points on each pixel of the
    // 100 by 100 picture, which is why a full draw covers kSize * kSize.
    for (int i = 0; i < 90000; ++i)
        points.push_back({float(i % 300) / 3, float(i / 300) / 3, 0});
    const auto makeSet = [&] {
        auto set = sglMake<sglPointSet>();
        set->setNumPrimitives(unsigned(points.size()));
        set->setVertices(makeData(points));
        return set;
    };
    // The two sets call makeData() separately, so they are equal by content and not by a shared
    // array.
    const auto first = makeSet(), second = makeSet();
    glPointSize(1);
    draw(*first);
    const int numBuffers = countBuffers();
    clear();
    draw(*second);
    EXPECT_EQ(kSize * kSize, drawnPixels());
    EXPECT_EQ(numBuffers, countBuffers());

    // The copy changes; the first stays.
    points.resize(1);
    // Leaves the second set with the point at (0, 0) alone. It must stop using what it shared
    // without changing what the first set draws.
    second->setNumPrimitives(1);
    clear();
    draw(*second);
    EXPECT_EQ(1, drawnPixels());
    clear();
    draw(*first);
    EXPECT_EQ(kSize * kSize, drawnPixels());
}
