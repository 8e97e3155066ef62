#include "engine/passes/effects/LitShadowImage.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglTriangleSet.h"

#include <gtest/gtest.h>

namespace {

constexpr int SIDE = 8;

/// Pixels by how much of the light they hold up, from the lower left corner.
using Image = std::vector<std::uint8_t>;

sglRef<sglTriangleSet> MakeSurface(const std::vector<sglVec3f>& corners) {
    const auto surface = sglMake<sglTriangleSet>();
    surface->setNumPrimitives(unsigned(corners.size() / 3));
    surface->setVertices(
        geoset::Fill<sglVec3f>(corners.size(), [&](std::size_t i) { return corners[i]; }));
    return surface;
}

/// Of the pixels from `first` to before `end` in both directions.
Image MakeSquare(int first, int end, int value) {
    Image image(SIDE * SIDE);
    for (int y = first; y < end; ++y)
        std::fill_n(image.begin() + y * SIDE + first, end - first, std::uint8_t(value));
    return image;
}

} // namespace

TEST(LitShadowImage, trianglesThatMeetHoldUpTheLightOnceInEachPixel) {
    // Their common corner and all edges lie on the middles of pixels; one is seen from behind.
    const sglVec3f a{1.5f, 1.5f, 0}, b{6.5f, 1.5f, 0}, c{6.5f, 6.5f, 3}, d{1.5f, 6.5f, 3},
        middle{3.5f, 3.5f, 1};
    const auto surface = MakeSurface({a, b, middle, b, c, middle, d, c, middle, d, a, middle});
    const Image image = LitMakeShadowImage(SIDE, {{surface.get(), {}, {}, 100}});
    EXPECT_EQ(5 * 5, std::ranges::count(image, 100));
    EXPECT_EQ(SIDE * SIDE - 5 * 5, std::ranges::count(image, 0));
}

TEST(LitShadowImage, surfacesAddUpAndEndAtTheirBounds) {
    const auto surface = MakeSurface({{-20, 0, 0}, {20, 0, 0}, {0, 40, 0}});
    struct Case {
        const char* what;
        std::vector<LitShadowCaster> casters;
        Image expected;
    };
    const std::vector<sglVec4f> bounds{{1, 0, 0, -2}, {0, 1, 0, -2}, {-1, 0, 0, 5}, {0, -1, 0, 5}};
    for (const Case& c :
         {Case{"nothing", {}, Image(SIDE * SIDE)},
          Case{"whole", {{surface.get(), {}, {}, 255}}, MakeSquare(0, SIDE, 255)},
          Case{"cut", {{surface.get(), {}, bounds, 255}}, MakeSquare(2, 5, 255)},
          Case{"two",
               {{surface.get(), {}, bounds, 51}, {surface.get(), {}, bounds, 51}},
               MakeSquare(2, 5, 92)},
          Case{
              "behind its bound", {{surface.get(), {}, {{0, 0, 1, -1}}, 255}}, Image(SIDE * SIDE)}})
        EXPECT_EQ(c.expected, LitMakeShadowImage(SIDE, c.casters)) << c.what;
}
