/*
 * Loads uncompressed TGA pictures of 24 or 32 bits as RGB or RGBA bytes. The header fields and the
 * extent of the pixels are checked before the image is allocated, and one loop then copies the
 * pixels in the new channel order. Any failure logs a line and returns an empty image.
 */
#include "sgl/base/sglOStream.h"
#include "sgl/io/sglImageFormat.h"

namespace {

constexpr std::size_t tgaHeaderSize = 18;

sglImage failTga(const char* reason, const std::string& path) {
    sglOStream(SGL_WARNING) << "loadImageTGA(): " << reason << ' ' << path << std::endl;
    return {};
}

/// Reads uncompressed true-colour pictures, with their rows as they are stored.
sglImage loadImageTGA(const std::string& path) {
    sglImageBytes file;
    if (!file.load(path)) return failTga("Error opening file", path);
    if (!file.has(0, tgaHeaderSize)) return failTga("unexpected end of file", path);

    const int width = file.littleEndian16(12);
    const int height = file.littleEndian16(14);
    const int bits = *file.at(16);
    if (width == 0) return failTga("invalid width in file", path);
    if (height == 0) return failTga("invalid height in file", path);
    if (*file.at(2) != 2) return failTga("compressed images not supported", path);
    if (*file.at(1) != 0) return failTga("color mapped images not supported", path);
    if (bits != 24 && bits != 32) return failTga("24 & 32 bit depths supported", path);

    const std::size_t pixelSize = bits / 8;
    const std::size_t pixelCount = std::size_t(width) * height;
    // The first header byte is the length of that identification: with 10, the pixels start at
    // byte 28.
    const std::size_t start = tgaHeaderSize + *file.at(0); // after the image's identification
    // Covers the whole copy below, which has no checks of its own.
    if (!file.has(start, pixelCount * pixelSize)) return failTga("unexpected end of file", path);

    sglImage image = sglMakeImage(width, height, bits == 24 ? GL_RGB : GL_RGBA);
    if (!image) return failTga("invalid size in file", path);
    const std::uint8_t* from = file.at(start);
    std::uint8_t* to = image.pixels.get();
    for (std::size_t i = 0; i < pixelCount; ++i, from += pixelSize, to += pixelSize) {
        // Pixels are stored as blue, green, red: 10 20 30 becomes 30 20 10. Alpha, if there is
        // one, is last in both.
        to[0] = from[2];
        to[1] = from[1];
        to[2] = from[0];
        if (pixelSize == 4) to[3] = from[3];
    }
    if (pixelSize == 4) sglFillUnusedAlpha(image);
    return image;
}

const sglImageFormat tgaReader({"tga"}, sglReadImageWith<loadImageTGA>);

} // namespace
