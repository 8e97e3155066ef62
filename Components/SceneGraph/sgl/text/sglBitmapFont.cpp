/*
 * Draws text as bitmaps at the raster position, one display list a glyph, numbered from
 * m_firstList by character code. The constructors reserve the lists and compile them; draw() then
 * turns UTF-8 into codes and calls the lists in batches. Zero in m_firstList marks a font without
 * lists, which draws nothing. A clone runs the constructor again, as lists belong to the contexts
 * they were made in.
 */
#include "sgl/text/sglBitmapFont.h"

#include "platform/GlyphFont.h"
#include "sgl/base/sglOStream.h"
#include "sgl/sgl.h"
#include "sgl/text/sglBitmapFontGlyphs.h"
#include "sgl/text/sglUtf8.h"

#include <array>

#include <GL/gl.h>

namespace {

/// Rows of whole bytes without gaps, for as long as it lives.
class PackedBitmaps {
public:
    // glBitmap reads client memory by these settings, also while a list is compiled. With the
    // default alignment of 4, the rows of an 8 pixel wide glyph, one byte each, would be read four
    // bytes apart.
    PackedBitmaps() {
        glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
        glPixelStorei(GL_UNPACK_SKIP_ROWS, 0);
        glPixelStorei(GL_UNPACK_SKIP_PIXELS, 0);
        glPixelStorei(GL_UNPACK_LSB_FIRST, GL_FALSE);
    }
    ~PackedBitmaps() { glPopClientAttrib(); }
    PackedBitmaps(const PackedBitmaps&) = delete;
    PackedBitmaps& operator=(const PackedBitmaps&) = delete;
};

} // namespace

// Characters without a glyph are skipped but still use up `count`. A negative count never gets to
// 0, so the end of the text stops the loop.
void sglBitmapFont::draw(std::string_view text, int count) const {
    if (!m_firstList) return;
    std::array<GLubyte, 256> codes;
    GLsizei pending = 0;
    const auto flush = [&] {
        glCallLists(pending, GL_UNSIGNED_BYTE, codes.data());
        pending = 0;
    };

    glListBase(m_firstList);
    for (; count != 0 && !text.empty(); --count) {
        const char32_t character = sgl::nextCharacter(text);
        if (character >= GLYPHS) continue;
        codes[pending++] = GLubyte(character);
        if (pending == GLsizei(codes.size())) flush();
    }
    flush();
    glListBase(0);
}

int sglBitmapFont::getTextWidth(std::string_view text) const {
    int width = 0;
    while (!text.empty())
        width += getCharWidth(sgl::nextCharacter(text));
    return width;
}

void sglBitmapFont::deleteDisplayLists() {
    // Another context may be current, or none.
    for (int code = 0; m_firstList && code < GLYPHS; ++code)
        sgl::releaseDisplayList(m_firstList + code, m_group);
    m_firstList = 0;
}

// The group is noted here because the lists may be released while another context is current.
bool sglBitmapFont::allocateLists() {
    m_group = sgl::getCurrentGroup();
    m_firstList = glGenLists(GLYPHS);
    return m_firstList != 0;
}

// When no lists are to be had, height, descent and widths all stay 0.
sglBitmapFontWGL::sglBitmapFontWGL(std::shared_ptr<const platform::GlyphFont> font)
    : m_font(std::move(font)) {
    if (!allocateLists()) {
        sglOStream(SGL_WARNING) << "glGenLists failed during font creation: " << std::endl;
        return;
    }
    m_height = m_font->height();
    m_descent = m_font->descent();
    const PackedBitmaps packed;
    for (int code = 0; code < GLYPHS; ++code) {
        platform::GlyphFont::Glyph glyph = m_font->glyph(char32_t(code));
        m_charWidths[code] = glyph.advance;
        // Some drivers refuse a picture of no size, and then don't move the pen.
        if (glyph.rows.empty()) {
            glyph.width = glyph.height = 1;
            glyph.rows = {0};
        }
        glNewList(m_firstList + code, GL_COMPILE);
        // The origin is given relative to the picture, hence the signs: a `left` of 1 becomes -1
        // and puts the picture one pixel to the right of the pen.
        glBitmap(glyph.width, glyph.height, float(-glyph.left), float(-glyph.bottom),
                 float(glyph.advance), 0, glyph.rows.data());
        glEndList();
    }
}

sglBitmapFontWGL* sglBitmapFontWGL::clone(unsigned) const { return new sglBitmapFontWGL(m_font); }

int sglBitmapFontWGL::getCharWidth(char32_t character) const {
    return character < GLYPHS ? m_charWidths[character] : 0;
}

sglBitmapFont8x13::sglBitmapFont8x13() {
    if (!allocateLists()) {
        sglOStream(SGL_WARNING) << "glGenLists failed during font creation" << std::endl;
        return;
    }
    const PackedBitmaps packed;
    for (int code = 0; code < GLYPHS; ++code) {
        glNewList(m_firstList + code, GL_COMPILE);
        // The pen goes further than getCharWidth says: the letters stand two pixels apart.
        glBitmap(8, 13, 0, 2, 10, 0, sglGlyphs8x13[code].rows.data());
        glEndList();
    }
}

sglBitmapFont8x13* sglBitmapFont8x13::clone(unsigned) const { return new sglBitmapFont8x13; }
