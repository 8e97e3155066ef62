#pragma once

#include "sgl/io/sglImageFile.h"

#include <cstddef>
#include <initializer_list>
#include <span>

// What the built-in image formats share.

/// Gives a reader or a writer its extensions when the program starts.
struct sglImageFormat {
    sglImageFormat(std::initializer_list<const char*> extensions, sglImageReader reader) {
        for (const char* extension : extensions)
            sglRegisterImageReader(extension, reader);
    }
    sglImageFormat(std::initializer_list<const char*> extensions, sglImageWriter writer) {
        for (const char* extension : extensions)
            sglRegisterImageWriter(extension, writer);
    }
};

/// A reader as the tables want it, from a function that answers an image.
template <sglImage (*Read)(const std::string& path)>
void* sglReadImageWith(const char* path, int* width, int* height, GLenum* format, GLenum* type,
                       std::uint32_t* byteCount) {
    sglImage image = Read(path);
    *width = image.width;
    *height = image.height;
    *format = image.format;
    *type = image.type;
    *byteCount = image.byteCount;
    return image.pixels.release();
}

/// An image whose pixels are to be written; none when a size is below 1 or the picture too large.
sglImage sglMakeImage(int width, int height, GLenum format, GLenum type = GL_UNSIGNED_BYTE);

/// Many programs leave the fourth byte of all pixels at 0: their pictures are opaque.
void sglFillUnusedAlpha(sglImage& image);

/// Pixels in the layout that a file format stores: `pixels` themselves, or what they had to be
/// converted to, which `owner` then holds. Null when they can't be converted.
const void* sglConvertPixels(const void* pixels, int width, int height, GLenum format,
                             GLenum newFormat, GLenum type, GLenum newType, sglPixels& owner);

/// Writes a file from its parts; what couldn't be written whole is removed.
bool sglWriteImageBytes(const char* path,
                        std::initializer_list<std::span<const std::uint8_t>> parts);

/// A file as a whole. Whoever reads asks first whether the bytes are there.
class sglImageBytes {
public:
    /// False when the file can't be read.
    bool load(const std::string& path);

    std::size_t size() const { return m_size; }
    bool has(std::size_t offset, std::size_t count) const {
        return offset <= m_size && count <= m_size - offset;
    }
    const std::uint8_t* at(std::size_t offset) const { return m_bytes.get() + offset; }

    std::uint16_t bigEndian16(std::size_t offset) const {
        return std::uint16_t(at(offset)[0] << 8 | at(offset)[1]);
    }
    std::uint32_t bigEndian32(std::size_t offset) const {
        return std::uint32_t(bigEndian16(offset)) << 16 | bigEndian16(offset + 2);
    }
    std::uint16_t littleEndian16(std::size_t offset) const {
        return std::uint16_t(at(offset)[1] << 8 | at(offset)[0]);
    }
    std::uint32_t littleEndian32(std::size_t offset) const {
        return std::uint32_t(littleEndian16(offset + 2)) << 16 | littleEndian16(offset);
    }

private:
    sglPixels m_bytes;
    std::size_t m_size = 0;
};
