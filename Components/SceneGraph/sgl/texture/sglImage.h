#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>

#include <GL/gl.h>

/// A block from malloc; sglFreeableDataPtr takes it over with release().
struct sglFree {
    void operator()(void* block) const { std::free(block); }
};
using sglPixels = std::unique_ptr<std::uint8_t[], sglFree>;

/// A picture as OpenGL takes it: rows from the bottom up, without gaps, the channels of a pixel
/// side by side. Without pixels there is no picture.
struct sglImage {
    int width = 0;
    int height = 0;
    GLenum format = GL_RGB;
    GLenum type = GL_UNSIGNED_BYTE;
    std::uint32_t byteCount = 0;
    sglPixels pixels = nullptr;

    explicit operator bool() const { return pixels != nullptr; }
};
