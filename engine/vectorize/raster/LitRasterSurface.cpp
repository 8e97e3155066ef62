/*
 * Copies the colour pixels of an off-screen buffer into the surface, packed as alpha, red, green
 * and blue from the top byte down.
 */
#include "engine/vectorize/raster/LitRasterSurface.h"

#include "engine/render/gl/LitGLFrameBuffer.h"

#include <cassert>

bool CLitRasterSurface::ReadColor(CLitGLFrameBuffer* buffer, int channels, bool flip) {
    if (!buffer || !Resize(buffer->GetWidth(), buffer->GetHeight(), 32)) return false;
    const std::vector<std::uint8_t> bytes = buffer->ReadPixels(LIT_ATTACH_COLOR, channels);
    if (bytes.empty()) return false;
    // Rows are padded to a multiple of four bytes: five pixels of three channels take 16 bytes,
    // not 15.
    const std::size_t stride = std::size_t(channels * GetWidth() + 3) & ~std::size_t(3);
    assert(bytes.size() >= stride * std::size_t(GetHeight()));
    for (int y = 0; y < GetHeight(); ++y) {
        const std::uint8_t* pixel = &bytes[stride * std::size_t(flip ? GetHeight() - 1 - y : y)];
        for (int x = 0; x < GetWidth(); ++x, pixel += channels) {
            const std::uint32_t alpha = channels == 4 ? pixel[3] : 0;
            SetPixel(x, y, alpha << 24 | std::uint32_t(pixel[0] << 16 | pixel[1] << 8 | pixel[2]));
        }
    }
    return true;
}
