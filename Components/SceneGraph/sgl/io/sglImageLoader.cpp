/*
 * Converts blocks of pixels to another component type or another channel layout, each time into a
 * newly allocated block while the source stays as it is. Both public conversions hand a generic
 * lambda to withComponent(), which turns the OpenGL constant into a C++ type, so the loops are
 * compiled once per type; changeImageType() nests two such calls for source and target. The result
 * starts as null and is set only inside the lambda, so a refused type and a failed allocation look
 * alike to the caller. Pixels are taken as tightly packed, without padding at the end of a row.
 */
#include "sgl/io/sglImageLoader.h"

#include "sgl/base/sglOStream.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace {

/// What a component type stands for: integers use their whole range, floats 0 to 1.
template <typename T>
constexpr double rangeMinimum() {
    // A double holds every 32-bit integer exactly, so these ends carry no rounding: -128 for
    // std::int8_t, 0 for the unsigned types and for float.
    return std::is_floating_point_v<T> ? 0 : double(std::numeric_limits<T>::min());
}
template <typename T>
constexpr double rangeMaximum() {
    return std::is_floating_point_v<T> ? 1 : double(std::numeric_limits<T>::max());
}

/// Truncates for integers; what lies outside their range (a float above 1) becomes its end.
template <typename T, typename Number>
T toComponent(Number value) {
    // Floats aren't clamped, so a float of 1.5 stays 1.5 here but becomes 255 as a byte.
    if constexpr (std::is_floating_point_v<T>) {
        return T(value);
    } else {
        // Written as a negated comparison so that NaN, for which every comparison is false, also
        // ends here and never reaches the cast.
        if (!(value > Number(std::numeric_limits<T>::min()))) return std::numeric_limits<T>::min();
        // The equality matters for 32-bit integers: as a float, 2147483647 rounds up to
        // 2147483648, which would overflow in the cast below.
        if (value >= Number(std::numeric_limits<T>::max())) return std::numeric_limits<T>::max();
        return T(value);
    }
}

/// Calls `function` with a value of the component type; false after a line on the log for a type
/// that can't be converted.
template <typename Function>
bool withComponent(GLenum type, const char* caller, Function function) {
    // The value passed is a mere carrier of the type; the lambdas look at its decltype and ignore
    // the zero in it.
    switch (type) {
    case GL_BYTE:
        function(std::int8_t());
        return true;
    case GL_UNSIGNED_BYTE:
        function(std::uint8_t());
        return true;
    case GL_SHORT:
        function(std::int16_t());
        return true;
    case GL_UNSIGNED_SHORT:
        function(std::uint16_t());
        return true;
    case GL_INT:
        function(std::int32_t());
        return true;
    case GL_UNSIGNED_INT:
        function(std::uint32_t());
        return true;
    case GL_FLOAT:
        function(float());
        return true;
    case 0:
        sglOStream(SGL_WARNING) << caller << " currently doesn't support compressed images"
                                << std::endl;
        return false;
    case GL_BITMAP:
        sglOStream(SGL_WARNING) << caller << " currently doesn't support bitmap images"
                                << std::endl;
        return false;
    default:
        sglOStream(SGL_WARNING) << caller << " unkown data type = " << type << std::endl;
        return false;
    }
}

/// Null when there is no such block, because a size is below 1 or the memory doesn't suffice.
sglPixels allocate(int width, int height, int channels, std::size_t componentSize) {
    // Can't overflow, with at most 4 channels of 4 bytes; the two checked products add width and
    // height. For 3 x 2 pixels of RGB in 16 bits the size goes 6, 18, 36. The signs are tested
    // first because a negative width would turn into a huge std::size_t.
    std::size_t size = componentSize * channels;
    if (width < 1 || height < 1 || __builtin_mul_overflow(size, std::size_t(width), &size) ||
        __builtin_mul_overflow(size, std::size_t(height), &size))
        return nullptr;
    // The memory comes from malloc(), so it has to go back through free(), and it isn't cleared:
    // the conversions must write every channel of every pixel.
    return sglPixels(static_cast<std::uint8_t*>(std::malloc(size)));
}

/// Place of the alpha among the channels of a pixel, or -1.
int alphaPlace(GLenum format) {
    switch (format) {
    case GL_ALPHA:
        return 0;
    case GL_LUMINANCE_ALPHA:
        return 1;
    case GL_RGBA:
        return 3;
    default:
        return -1;
    }
}

// GL_RED, GL_GREEN and GL_BLUE don't count as coloured: they hold one value, which reformat()
// copies unweighted when the target has a single value too.
bool isColored(GLenum format) { return format == GL_RGB || format == GL_RGBA; }

/// The red, green and blue of a pixel.
template <typename T>
void readColor(const T* from, GLenum format, T* to) {
    // Channels that the format lacks keep this 0, so GL_ALPHA, which has no case below, gives
    // black. A fourth value in the target is left to the caller.
    to[0] = to[1] = to[2] = 0;
    switch (format) {
    case GL_RED:
        to[0] = from[0];
        break;
    case GL_GREEN:
        to[1] = from[0];
        break;
    case GL_BLUE:
        to[2] = from[0];
        break;
    case GL_RGB:
    case GL_RGBA:
        std::copy_n(from, 3, to);
        break;
    case GL_LUMINANCE:
    case GL_LUMINANCE_ALPHA:
        to[0] = to[1] = to[2] = from[0];
        break;
    }
}

/// The single value that stands for a coloured pixel.
template <typename T>
T reduceColor(const T* color, GLenum format) {
    // The format is that of the target, and `color` must have three values. A colour turned into
    // GL_ALPHA gives its brightness. The weights add up to 1: the bytes 200, 100, 50 give 58.7 +
    // 59.8 + 5.7 = 124.2, stored as 124.
    switch (format) {
    case GL_GREEN:
        return color[1];
    case GL_BLUE:
        return color[2];
    case GL_ALPHA:
    case GL_LUMINANCE:
    case GL_LUMINANCE_ALPHA:
        return toComponent<T>(0.587f * float(color[1]) + 0.299f * float(color[0]) +
                              0.114f * float(color[2]));
    default:
        return color[0];
    }
}

template <typename T>
void reformat(const T* from, GLenum format, T* to, GLenum newFormat, std::size_t pixelCount) {
    // Colour and alpha are handled apart. The pair 90, 128 of GL_LUMINANCE_ALPHA becomes 90, 90,
    // 90 through readColor() and then gets 128 in place 3 of GL_RGBA.
    const int step = sglImageLoader::getChannelCount(format);
    const int newStep = sglImageLoader::getChannelCount(newFormat);
    const int alpha = alphaPlace(format);
    const int newAlpha = alphaPlace(newFormat);
    for (; pixelCount; --pixelCount, from += step, to += newStep) {
        // From one format with alpha to GL_ALPHA there is no colour to write; the alpha is copied
        // below.
        if (newFormat != GL_ALPHA || alpha < 0) {
            if (isColored(newFormat))
                readColor(from, format, to);
            else
                to[0] = isColored(format) ? reduceColor(from, newFormat) : from[0];
        }
        // The second test is `> 0`, not `>= 0`: for GL_ALPHA the place is 0, which already holds
        // the brightness and would be overwritten with opaque.
        if (newAlpha >= 0 && alpha >= 0)
            to[newAlpha] = from[alpha];
        else if (newAlpha > 0)
            to[newAlpha] = T(rangeMaximum<T>());
    }
}

} // namespace

// Formats not named here count as one value per pixel and aren't refused, so callers have to pass
// a format they know.
int sglImageLoader::getChannelCount(GLenum format) {
    switch (format) {
    case GL_LUMINANCE_ALPHA:
        return 2;
    case GL_RGB:
        return 3;
    case GL_RGBA:
        return 4;
    default:
        return 1;
    }
}

sglPixels sglImageLoader::changeImageType(GLenum format, GLenum type, int width, int height,
                                          GLenum newType, const void* pixels) {
    static constexpr char caller[] = "sglImageLoader::changeImageType()";
    sglPixels result;
    withComponent(type, caller, [&](auto source) {
        withComponent(newType, caller, [&](auto target) {
            using Source = decltype(source);
            using Target = decltype(target);
            // The format matters only for the number of values; their order and meaning stay.
            const int channels = getChannelCount(format);
            result = allocate(width, height, channels, sizeof(Target));
            // Leaves the inner lambda only; withComponent() still returns true, and the null
            // result tells the caller.
            if (!result) return;
            constexpr double low = rangeMinimum<Source>();
            // Computed in double because the extent of std::int32_t, 4294967295, doesn't fit the
            // type itself.
            constexpr double extent = rangeMaximum<Source>() - low;
            constexpr double newLow = rangeMinimum<Target>();
            constexpr double newExtent = rangeMaximum<Target>() - newLow;
            const Source* from = static_cast<const Source*>(pixels);
            std::transform(from, from + std::size_t(width) * height * channels,
                           reinterpret_cast<Target*>(result.get()), [&](Source value) {
                               // Shifts to 0, scales to 0..1, then stretches to the new range. The
                               // float 0.5 becomes the byte 127 (127.5 truncated), and the
                               // std::int8_t values -128 and 127 become the bytes 0 and 255.
                               return toComponent<Target>((value - low) / extent * newExtent +
                                                          newLow);
                           });
        });
    });
    return result;
}

sglPixels sglImageLoader::reformatImage(GLenum format, GLenum type, int width, int height,
                                        GLenum newFormat, const void* pixels) {
    sglPixels result;
    withComponent(type, "sglImageLoader::reformatImage()", [&](auto component) {
        using T = decltype(component);
        // Sized by the new format, as the number of channels may grow or shrink while the
        // component type stays.
        result = allocate(width, height, getChannelCount(newFormat), sizeof(T));
        if (result)
            reformat(static_cast<const T*>(pixels), format, reinterpret_cast<T*>(result.get()),
                     newFormat, std::size_t(width) * height);
    });
    return result;
}
