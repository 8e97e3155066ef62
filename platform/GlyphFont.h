#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class QFont;

namespace platform {

/// Pictures of the characters of a system font, pixel by pixel, for those who draw texts without
/// the toolkit.
class GlyphFont {
public:
    /// Black and white, in device pixels.
    struct Glyph {
        int width = 0;
        int height = 0;
        /// From the pen on the baseline to the lower left corner; up is positive.
        int left = 0;
        int bottom = 0;
        /// How far the pen moves on.
        int advance = 0;
        /// Rows from the bottom up, each a whole number of bytes, the leftmost pixel in the highest
        /// bit.
        std::vector<std::uint8_t> rows;
    };

    explicit GlyphFont(const QFont& font);
    ~GlyphFont();
    GlyphFont(const GlyphFont&) = delete;
    GlyphFont& operator=(const GlyphFont&) = delete;

    const QFont& font() const { return *m_font; }
    /// Size of the letters, without the room for accents.
    int height() const;
    /// How far letters hang below the baseline.
    int descent() const;
    /// Control characters have no picture.
    Glyph glyph(char32_t character) const;

    /// Of a line, with the room for accents and descenders.
    int cellHeight() const;
    /// The character with smooth edges, as high as a line and as wide as its advance: a byte a
    /// pixel, rows from the bottom up. The width is 0 when no font of the system has it.
    std::vector<std::uint8_t> cell(char32_t character, int& width) const;

private:
    std::unique_ptr<QFont> m_font;
};

} // namespace platform
