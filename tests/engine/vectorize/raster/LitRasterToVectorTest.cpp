/*
 * Checks how a raster image is turned into closed paths, and how pixels come back from a frame
 * buffer. The tests of the converter paint rectangles and discs on a white raster, let Trace
 * convert it and then judge the paths by their number, signed area and shared points. The last
 * test needs a viewport for its GL context and compares single pixels.
 */
#include "engine/vectorize/raster/LitRasterToVector.h"

#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/vectorize/raster/LitRasterSurface.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <gtest/gtest.h>

#include <GL/gl.h>
#include <numbers>

namespace {

constexpr std::uint32_t WHITE = 0xFFFFFF, BLACK = 0, RED = 0xFF0000;

// FillRect takes the left column, the highest row and then the size, going down in rows. The
// highest row of the whole raster is height - 1.
LitRef<CLitRasterSurface> MakeWhiteRaster(int width, int height) {
    const auto raster = LitMake<CLitRasterSurface>(width, height, 32);
    raster->FillRect(0, height - 1, width, height, WHITE);
    return raster;
}

std::vector<CLitRasterToVector::Path> Trace(const CLitRasterSurface& raster,
                                            const LitTraceColors& colors, float scale = 1) {
    const auto converter = LitMake<CLitRasterToVector>();
    // EXPECT and not ASSERT, as the latter can't be used in a function that returns a value.
    EXPECT_TRUE(converter->Convert(raster, colors));
    converter->SetScale(scale);
    std::vector<CLitRasterToVector::Path> paths;
    converter->GetPaths(paths);
    return paths;
}

// Half the sum of the cross products of neighbouring points, where the last point is joined to the
// first. The sign tells the direction: (0,0), (1,0), (1,1), (0,1) gives (0 + 1 + 1 + 0) / 2 = 1,
// and the reverse order -1.
double GetSignedArea(const CLitRasterToVector::Path& path) {
    double area = 0;
    for (std::size_t i = 0; i < path.size(); ++i)
        area += path[i].cross(path[(i + 1) % path.size()]).z / 2;
    return area;
}

} // namespace

TEST(RasterToVector, ARingGivesItsRimAndThenItsHole) {
    const auto raster = MakeWhiteRaster(120, 100);
    raster->FillDisc(50, 40, 30, BLACK);
    raster->FillDisc(50, 40, 15, WHITE);
    raster->SetPixel(110, 90, BLACK); // a speck
    // Half the size: the radii 30 and 15 become 15 and 7.5. The single pixel must not give a path.
    const auto paths = Trace(*raster, {}, 0.5f);
    ASSERT_EQ(paths.size(), 2u);
    for (const auto& [path, radius] : {std::pair(paths[0], 15.0), {paths[1], 7.5}}) {
        // Both ratios are positive, so the hole runs in the same direction as the rim.
        EXPECT_NEAR(GetSignedArea(path) / (std::numbers::pi * radius * radius), 1, 0.05);
        // The rim is about 188 pixels long, so there is far less than one point for each pixel.
        EXPECT_LT(path.size(), 45u);
        // Paths count y from the other end of the raster: (99.5 - 40) / 2 = 29.75.
        for (const sglVec3f& point : path)
            EXPECT_NEAR(point.distance({25, 29.75f, 0}), radius, 0.5);
    }
}

TEST(RasterToVector, NeighboursShareTheirBorderAndCornersDontJoin) {
    const auto raster = MakeWhiteRaster(100, 100);
    raster->FillRect(10, 49, 40, 40, BLACK);
    raster->FillRect(50, 89, 40, 40, BLACK);
    raster->FillDisc(30, 10, 8, RED); // bites into the first square
    const auto paths =
        Trace(*raster, {.m_nCount = 3, .m_palette = {{255, 255, 255}, {0, 0, 0}, {255, 0, 0}}});
    ASSERT_EQ(paths.size(), 3u);
    // Points count as shared if they are exactly equal, so that no slit can open between
    // neighbours.
    const auto countShared = [&](std::size_t a, std::size_t b) {
        return std::ranges::count_if(
            paths[a], [&](const sglVec3f& point) { return std::ranges::count(paths[b], point); });
    };
    // Sorted, as the order of the paths isn't what is tested. The second square is far from the
    // disc (0), the squares touch at one corner (1), and the disc has a whole border in common
    // with the first square.
    std::vector<std::ptrdiff_t> shared{countShared(0, 1), countShared(0, 2), countShared(1, 2)};
    std::ranges::sort(shared);
    EXPECT_EQ(shared[0], 0);
    EXPECT_EQ(shared[1], 1);
    EXPECT_GT(shared[2], 4);
}

TEST(RasterToVector, TheFirstRegionIsNeverAPath) {
    const auto raster = MakeWhiteRaster(60, 60);
    EXPECT_TRUE(Trace(*raster, {.m_nCount = 0}).empty());
    raster->FillDisc(30, 30, 25, BLACK);
    raster->FillDisc(30, 30, 10, RED);
    const auto paths =
        Trace(*raster, {.m_bUseBackground = true, .m_fixed = {{0, 0, 0}, {255, 0, 0}}});
    ASSERT_EQ(paths.size(), 1u);
    // The red disc alone comes back, with pi * 10 * 10 = 314. Neither the white nor the black
    // around it gives a path.
    EXPECT_NEAR(GetSignedArea(paths[0]), 314, 25);
}

using RasterReadBack = ViewportFixture;

TEST_F(RasterReadBack, RowsOfAnyWidthKeepTheirPixels) {
    CLitRC& rc = *m_viewport->GetRenderContext();
    const LitCurrentRC current(&rc);
    CLitGLFrameBuffer buffer(rc);
    // A row of 5 pixels with 3 bytes each has 15 bytes, while GL by default pads rows to a
    // multiple of 4.
    ASSERT_TRUE(buffer.Create(5, 3, LIT_ATTACH_COLOR));
    rc.PushFrameBuffer(&buffer, LIT_ATTACH_COLOR);
    // The scissor limits the clearing to the last pixel of the upper row. It is switched off
    // afterwards, since it is a state of the context and would limit later drawing too.
    glEnable(GL_SCISSOR_TEST);
    glScissor(4, 2, 1, 1);
    glClearColor(1, 0.2f, 0, 0.4f);
    glClear(GL_COLOR_BUFFER_BIT);
    glDisable(GL_SCISSOR_TEST);
    rc.PopFrameBuffer();

    const auto raster = LitMake<CLitRasterSurface>();
    ASSERT_TRUE(raster->ReadColorRGB(&buffer));
    EXPECT_EQ(raster->GetPixel(4, 2), 0xFF3300u);
    ASSERT_TRUE(raster->ReadColorRGBA(&buffer, true));
    // Read upside down, row 2 of 3 becomes row 0. The alpha 0.4 * 255 = 102 = 0x66 is in the
    // highest byte.
    EXPECT_EQ(raster->GetPixel(4, 0), 0x66FF3300u);
}
