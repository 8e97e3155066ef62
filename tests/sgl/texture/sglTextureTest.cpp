/*
 * Checks how 2D textures fit images to a driver. The scaling functions are called directly on
 * small one-channel images whose results can be worked out by hand. The fixture then pretends a
 * driver with a 512 pixel limit, no odd sizes and no mipmap generation, so that setImage must
 * scale and mipmaps must be made in the program. Messages of the library go to the fixture's log,
 * where the tests look for the reason.
 */
#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglCapabilities.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/texture/sglTexture2D.h"

#include <gtest/gtest.h>

#include <cstring>
#include <sstream>

namespace {

template <typename T>
std::vector<T> valuesOf(const sglPixels& pixels, std::size_t count) {
    // No pixels give an empty vector, so the comparison in the test fails instead of the copy.
    std::vector<T> values(pixels ? count : 0);
    std::memcpy(values.data(), pixels.get(), values.size() * sizeof(T));
    return values;
}

template <typename T>
std::vector<T> halve(GLenum type, int width, int height, bool border, const std::vector<T>& image) {
    sglPixels result;
    EXPECT_TRUE(
        sglTexture2D::halveImage(GL_LUMINANCE, type, width, height, border, image.data(), result));
    // By now halveImage has changed width and height to the new size, 5 by 3 to 2 by 1, so the
    // product counts the result's values.
    return valuesOf<T>(result, std::size_t(width) * height);
}

std::vector<int> resize(int width, int height, int newWidth, int newHeight, bool border,
                        const std::vector<int>& image) {
    sglPixels result;
    EXPECT_TRUE(sglTexture2D::resizeImage(GL_LUMINANCE, GL_INT, width, height, border, newWidth,
                                          newHeight, image.data(), result));
    return valuesOf<int>(result, std::size_t(newWidth) * newHeight);
}

// In the first image 1, 2, 4 and 5 average to 3, and 11, 12, 14 and 15 to 13. The 90s would show
// if they were counted.
TEST(sglTexture2D, halvesImages) {
    using Bytes = std::vector<std::uint8_t>;
    // The last row and column of odd sizes don't count.
    EXPECT_EQ(
        (std::vector<int>{3, 13}),
        halve<int>(GL_INT, 5, 3, false, {1, 2, 11, 12, 90, 4, 5, 14, 15, 90, 90, 90, 90, 90, 90}));
    // Fractions are dropped: 1 and 2 average to 1.5, which gives 1.
    EXPECT_EQ((Bytes{1, 3, 5, 7}),
              halve<std::uint8_t>(GL_UNSIGNED_BYTE, 1, 8, false, {1, 2, 3, 4, 5, 6, 7, 8}));
    // Dropped towards zero for negative values too: -1.5 gives -1.
    EXPECT_EQ((std::vector<std::int8_t>{-1}), halve<std::int8_t>(GL_BYTE, 2, 1, false, {-1, -2}));
    EXPECT_EQ((std::vector<int>{7}), halve<int>(GL_INT, 1, 1, false, {7}));
    // A border keeps its corners, and everything its place.
    EXPECT_EQ((std::vector<int>{1, 15, 35, 4, //
                                5, 25, 45, 8, //
                                9, 75, 95, 12}),
              halve<int>(GL_INT, 6, 3, true,
                         {1, 10, 20, 30, 40, 4, //
                          5, 20, 30, 40, 50, 8, //
                          9, 70, 80, 90, 100, 12}));
}

TEST(sglTexture2D, resizesImages) {
    // Growing interpolates with the ends held in place: the new pixels lie at 0, 1/3, 2/3 and 1 of
    // the way from 30 to 0.
    EXPECT_EQ((std::vector<int>{30, 20, 10, 0}), resize(2, 1, 4, 1, false, {30, 0}));
    // Shrinking averages all that a new pixel covers: 1, 2, 2 and 3 give 2, and 3, 4, 4 and 5 give
    // 4.
    EXPECT_EQ((std::vector<int>{2, 4}), resize(4, 2, 2, 1, false, {1, 2, 3, 4, 2, 3, 4, 5}));
    // Uneven ratios such as 11 to 7 must not lose brightness by rounding, or 255 would come out as
    // 254.
    EXPECT_EQ((std::vector<int>{255, 255, 255, 255, 255, 255, 255}),
              resize(11, 3, 7, 1, false, std::vector<int>(33, 255)));
    EXPECT_EQ((std::vector<int>{1, 2, 3, 4, 5, 6, 7, 8, 9}),
              resize(4, 4, 3, 3, true, {1, 2, 2, 3, 4, 5, 5, 6, 4, 5, 5, 6, 7, 8, 8, 9}));
}

TEST(sglTexture2D, leavesAloneWhatCannotBeScaled) {
    int width = 2, height = 2;
    const std::uint8_t pixels[16] = {};
    sglPixels result;
    for (GLenum type : {0, GL_BITMAP}) {
        EXPECT_FALSE(sglTexture2D::halveImage(GL_RGB, type, width, height, false, pixels, result));
        EXPECT_FALSE(sglTexture2D::resizeImage(GL_RGB, type, 2, 2, false, 4, 4, pixels, result));
    }
    // A refusal leaves the size alone, so it still fits the image that the caller holds.
    EXPECT_EQ(2, width);
    EXPECT_FALSE(result);
}

/// A texture as a driver with few abilities takes it.
class sglTexturePlain : public ::testing::Test {
protected:
    sglTexturePlain() {
        sgl::s_max_texture_size = 512;
        sgl::s_npot_textures = false;
        sgl::s_generate_mipmap = false;
        sgl::setNotifyStream(&log);
    }
    ~sglTexturePlain() override {
        sgl::s_max_texture_size = m_maxSize;
        sgl::s_npot_textures = m_npot;
        sgl::s_generate_mipmap = m_generate;
        // Comes before the member `log` is destroyed, or the library would keep a pointer to a
        // dead stream.
        sgl::setNotifyStream(nullptr);
    }

    // Four zeroed bytes a pixel, which is what GL_RGBA with GL_UNSIGNED_BYTE takes.
    static sglRef<sglDataPtr> makeImage(int width, int height) {
        return sglMake<sglFreeableDataPtr>(std::calloc(std::size_t(width) * height, 4));
    }

    std::ostringstream log;

private:
    // These are initialised before the constructor's body changes the capabilities, so they hold
    // the real values.
    const int m_maxSize = sgl::s_max_texture_size;
    const bool m_npot = sgl::s_npot_textures;
    const bool m_generate = sgl::s_generate_mipmap;
};

TEST_F(sglTexturePlain, scalesImagesToWhatTheDriverTakes) {
    // Sizes go up to the next power of 2 even when the lower one is nearer: 300 becomes 512, not
    // 256. 1024 is a power of 2 but beyond the limit of 512.
    const struct {
        int width, height, newWidth, newHeight;
        const char* reason;
    } cases[] = {
        {256, 64, 256, 64, ""},
        {200, 100, 256, 128, "size (200, 100) not powers of 2; auto resizing\n"},
        {300, 200, 512, 256, ") not powers of 2; auto resizing\n"},
        {1024, 1024, 512, 512, ") > GL_MAX_TEXTURE_SIZE; auto resizing\n"},
    };
    for (const auto& test : cases) {
        log.str({});
        sglTexture2D texture;
        EXPECT_TRUE(texture.setImage(makeImage(test.width, test.height), GL_RGBA, GL_UNSIGNED_BYTE,
                                     test.width, test.height));
        EXPECT_EQ(test.newWidth, texture.getWidth());
        EXPECT_EQ(test.newHeight, texture.getHeight());
        EXPECT_NE(std::string::npos, log.str().find(test.reason)) << log.str();
        EXPECT_EQ(sglStatelet::UniqueIndex, texture.getIndex());
    }
}

TEST_F(sglTexturePlain, makesItsMipmapsItself) {
    sglTexture2D texture;
    ASSERT_TRUE(texture.setImage(makeImage(256, 64), GL_RGBA, GL_UNSIGNED_BYTE, 256, 64));
    texture.setAutoMipmap(true);
    // The levels below 256 by 64, from 128 by 32 down to 1 by 1; the image itself isn't counted.
    EXPECT_EQ(8u, texture.getMipmapCount());
    ASSERT_TRUE(texture.setImage(makeImage(4, 4), GL_RGBA, GL_UNSIGNED_BYTE, 4, 4));
    EXPECT_EQ(2u, texture.getMipmapCount());
    // 16 + 4 + 1 pixels of 4 bytes each. The automatic mipmaps stayed on for the new image.
    EXPECT_EQ(21u * 4, texture.estimateMemorySize());
    texture.setAutoMipmap(false);
    EXPECT_EQ(0u, texture.getMipmapCount());
}

TEST_F(sglTexturePlain, isNotValidWithoutAnImageThatTheDriverTakes) {
    sglTexture2D texture;
    EXPECT_FALSE(texture.setImage(nullptr, GL_RGBA, GL_UNSIGNED_BYTE, 4, 4));
    // A border of 1 on each side leaves nothing inside an image 2 wide.
    EXPECT_FALSE(texture.setImage(makeImage(4, 4), GL_RGBA, GL_UNSIGNED_BYTE, 2, 2, 1));
    // With type 0 the format is taken as a compression format, and GL_RGBA, 0x1908, is none.
    EXPECT_FALSE(texture.setImage(makeImage(4, 4), GL_RGBA, 0, 4, 4, 0, 64));
    EXPECT_NE(std::string::npos, log.str().find("compression format 0x1908 not supported"));
    EXPECT_FALSE(texture.isValid());
    EXPECT_EQ(0, texture.getIndex());
}

TEST_F(sglTexturePlain, readsBackItsWrapModes) {
    sglTexture2D texture;
    int s = -1, t = -1;
    texture.setWrapMode(1, 0);
    texture.getWrapMode(s, t);
    EXPECT_EQ(1, s);
    EXPECT_EQ(0, t);
    // Magnifying uses no mipmaps, so only the linear part of the filter remains.
    texture.setMagFilter(GL_LINEAR_MIPMAP_LINEAR);
    EXPECT_EQ(GLenum(GL_LINEAR), texture.getMagFilter());
}

} // namespace
