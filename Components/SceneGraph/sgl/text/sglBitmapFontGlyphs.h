#pragma once

#include <array>
#include <cstdint>

/// One byte a row of pixels, from the bottom up, the leftmost pixel in the highest bit. The
/// baseline lies above the second row.
struct sglGlyph8x13 {
    std::array<std::uint8_t, 13> rows;
};

/// By their codes in ISO 8859-1.
extern const sglGlyph8x13 sglGlyphs8x13[256];
