/*
 * Checks pixel conversion by sending small arrays through sglImageLoader and comparing the results
 * as vectors. One helper changes the number type of a single-channel row, the other the channels
 * of a single pixel. Both turn a refused conversion into an empty vector, which cannot equal a
 * non-empty expectation. The last test calls the loader directly, since there the refusal itself
 * is wanted.
 */
#include "sgl/io/sglImageLoader.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace {

/// Converts a row of values and answers the values of the result.
template <typename To, typename From>
std::vector<To> changeType(GLenum type, const std::vector<From>& values, GLenum newType) {
    // GL_LUMINANCE has one channel, so n values make an image n pixels wide. To has to be the C++
    // type of newType, because the bytes are copied as they are.
    const int count = int(values.size());
    const sglPixels result =
        sglImageLoader::changeImageType(GL_LUMINANCE, type, count, 1, newType, values.data());
    std::vector<To> found(result ? count : 0);
    if (result) std::memcpy(found.data(), result.get(), count * sizeof(To));
    return found;
}

/// Converts one pixel.
template <typename T>
std::vector<T> reformat(GLenum format, GLenum type, const std::vector<T>& pixel, GLenum newFormat) {
    const sglPixels result =
        sglImageLoader::reformatImage(format, type, 1, 1, newFormat, pixel.data());
    std::vector<T> found(result ? sglImageLoader::getChannelCount(newFormat) : 0);
    if (result) std::memcpy(found.data(), result.get(), found.size() * sizeof(T));
    return found;
}

using Bytes = std::vector<std::uint8_t>;
using Shorts = std::vector<std::uint16_t>;

// Full scale maps to full scale: 128 becomes 128 * 257 = 32896, and the signed range is shifted so
// that -32768 gives 0.
TEST(sglImageLoader, mapsTheWholeRangeOfOneTypeToThatOfAnother) {
    EXPECT_EQ((Shorts{0, 32896, 65535}),
              changeType<std::uint16_t>(GL_UNSIGNED_BYTE, Bytes{0, 128, 255}, GL_UNSIGNED_SHORT));
    EXPECT_EQ((Bytes{0, 255}),
              changeType<std::uint8_t>(GL_UNSIGNED_SHORT, Shorts{0, 65535}, GL_UNSIGNED_BYTE));
    EXPECT_EQ((Shorts{0, 65535}),
              changeType<std::uint16_t>(GL_SHORT, std::vector<std::int16_t>{-32768, 32767},
                                        GL_UNSIGNED_SHORT));
    EXPECT_EQ((std::vector<float>{0, 1}),
              changeType<float>(GL_UNSIGNED_BYTE, Bytes{0, 255}, GL_FLOAT));
}

// Floats are held to 0..1 and the product is cut off, not rounded: 0.5 * 255 = 127.5 gives 127.
// NaN gives 0.
TEST(sglImageLoader, keepsFloatsOutsideOfTheirRangeWithinThatOfIntegers) {
    const std::vector<float> values{-2, 0.5f, 7, std::nanf("")};
    EXPECT_EQ((Bytes{0, 127, 255, 0}),
              changeType<std::uint8_t>(GL_FLOAT, values, GL_UNSIGNED_BYTE));
    EXPECT_EQ(INT32_MAX, changeType<std::int32_t>(GL_FLOAT, values, GL_INT)[2]);
}

TEST(sglImageLoader, rearrangesChannels) {
    // Colour reduces to a weighted sum: 10, 20, 30 gives 18, where the plain mean would be 20.
    // GL_ALPHA takes the alpha of the source, or its luminance if it has none. Missing alpha
    // becomes full scale, missing colours 0.
    const struct {
        GLenum format;
        Bytes pixel;
        GLenum newFormat;
        Bytes expected;
    } cases[] = {
        {GL_RGB, {10, 20, 30}, GL_LUMINANCE, {18}},
        {GL_RGB, {10, 20, 30}, GL_ALPHA, {18}},
        {GL_RGB, {10, 20, 30}, GL_GREEN, {20}},
        {GL_RGB, {10, 20, 30}, GL_RGBA, {10, 20, 30, 255}},
        {GL_RGBA, {10, 20, 30, 40}, GL_RGB, {10, 20, 30}},
        {GL_RGBA, {10, 20, 30, 40}, GL_ALPHA, {40}},
        {GL_RGBA, {10, 20, 30, 40}, GL_LUMINANCE_ALPHA, {18, 40}},
        {GL_LUMINANCE_ALPHA, {7, 8}, GL_RGBA, {7, 7, 7, 8}},
        {GL_LUMINANCE_ALPHA, {7, 8}, GL_LUMINANCE, {7}},
        {GL_LUMINANCE, {7}, GL_ALPHA, {7}},
        {GL_ALPHA, {9}, GL_RGBA, {0, 0, 0, 9}},
        {GL_BLUE, {9}, GL_RGB, {0, 0, 9}},
    };
    for (const auto& test : cases)
        EXPECT_EQ(test.expected,
                  reformat(test.format, GL_UNSIGNED_BYTE, test.pixel, test.newFormat))
            << std::hex << test.format << " to " << test.newFormat;
    // Full alpha follows the number type: 65535 here, not 255.
    EXPECT_EQ((Shorts{1, 2, 3, 65535}),
              reformat(GL_RGB, GL_UNSIGNED_SHORT, Shorts{1, 2, 3}, GL_RGBA));
}

TEST(sglImageLoader, refusesWhatIsNoArrayOfNumbers) {
    const Bytes pixel(16);
    for (GLenum type : {0, GL_BITMAP, GL_UNSIGNED_SHORT_5_6_5}) {
        EXPECT_FALSE(sglImageLoader::changeImageType(GL_RGB, type, 1, 1, GL_FLOAT, pixel.data()));
        EXPECT_FALSE(sglImageLoader::changeImageType(GL_RGB, GL_FLOAT, 1, 1, type, pixel.data()));
        EXPECT_FALSE(sglImageLoader::reformatImage(GL_RGB, type, 1, 1, GL_RGBA, pixel.data()));
    }
    EXPECT_FALSE(sglImageLoader::reformatImage(GL_RGB, GL_FLOAT, -1, 1, GL_RGBA, pixel.data()));
}

} // namespace
