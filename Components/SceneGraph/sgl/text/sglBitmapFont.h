#pragma once

#include "sgl/base/sglObject.h"

#include <array>
#include <memory>
#include <string_view>

namespace platform {
class GlyphFont;
}

/// Font for short texts at OpenGL's current raster position, without textures. It has a glyph for
/// each character of ISO 8859-1 and draws no others. The glyphs are display lists of the context
/// that was current when the font was made.
class sglBitmapFont : public sglObject {
public:
    ~sglBitmapFont() override { deleteDisplayLists(); }

    /// A font of the same kind, built in the current context; callers use sglClone.
    virtual sglBitmapFont* clone(unsigned mode = 0) const = 0;
    /// Draws that many characters of a UTF-8 text, all of them with a negative count.
    virtual void draw(std::string_view text, int count = -1) const;

    /// All in pixels: above the baseline, below it, and the way to the next character.
    virtual int getHeight() const = 0;
    virtual int getDescent() const = 0;
    virtual int getCharWidth(char32_t character) const = 0;
    int getTextWidth(std::string_view text) const;

    /// The font stays, but draws nothing any more.
    void deleteDisplayLists();

protected:
    static constexpr int GLYPHS = 256;

    sglBitmapFont() = default;

    /// One list a glyph, to be compiled; false when OpenGL has none to give.
    bool allocateLists();

    /// 0 when there are none.
    unsigned m_firstList = 0;

private:
    int m_group = 0; ///< of the contexts that have the lists
};

/// Built from a font of the system.
class sglBitmapFontWGL : public sglBitmapFont {
public:
    explicit sglBitmapFontWGL(std::shared_ptr<const platform::GlyphFont> font);

    sglBitmapFontWGL* clone(unsigned mode = 0) const override;
    int getHeight() const override { return m_height; }
    int getDescent() const override { return m_descent; }
    int getCharWidth(char32_t character) const override;

    const platform::GlyphFont& getSource() const { return *m_font; }

private:
    std::shared_ptr<const platform::GlyphFont> m_font;
    int m_height = 0;
    int m_descent = 0;
    std::array<int, GLYPHS> m_charWidths{};
};

/// Built in, 8 by 13 pixels: needs no font of the system.
class sglBitmapFont8x13 : public sglBitmapFont {
public:
    sglBitmapFont8x13();

    sglBitmapFont8x13* clone(unsigned mode = 0) const override;
    int getHeight() const override { return 13; }
    int getDescent() const override { return 2; }
    int getCharWidth(char32_t) const override { return 8; }
};
