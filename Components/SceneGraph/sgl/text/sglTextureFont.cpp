/*
 * Keeps the glyphs of a font in one texture and cuts text into textured quads. New characters go
 * through addGlyph() into m_glyphs; fillAtlas() then places all glyphs afresh, paints the texture
 * and raises the stamp. Quads hold texture coordinates for one layout, so callers add their
 * characters first, build quads next and compare stamps later.
 */
#include "sgl/text/sglTextureFont.h"

#include "platform/GlyphFont.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/text/sglUtf8.h"
#include "sgl/texture/sglTexture2D.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

/// Between glyphs, so that the smaller images of the atlas don't mix them.
constexpr int ATLAS_GAP = 4;
/// Limits the atlas, whatever the texts of a document hold.
constexpr std::size_t MOST_GLYPHS = 3000;

} // namespace

sglTextureFont::sglTextureFont(std::shared_ptr<const platform::GlyphFont> source,
                               char32_t replacement)
    : m_source(std::move(source)),
      m_replacement(replacement),
      m_height(m_source->cellHeight()),
      m_atlas(sglMake<sglTexture2D>()) {
    constexpr int CLAMP_TO_EDGE = 2;
    m_atlas->setWrapMode(CLAMP_TO_EDGE);
    for (char32_t character = 0; character < 128; ++character)
        addGlyph(character);
    addGlyph(replacement);
    fillAtlas();
}

sglTextureFont::~sglTextureFont() = default;

// A character that the font lacks is stored too, with width 0, so that the source is asked once.
// Such entries count towards MOST_GLYPHS.
bool sglTextureFont::addGlyph(char32_t character) {
    if (m_glyphs.contains(character) || m_glyphs.size() >= MOST_GLYPHS) return false;
    Glyph& glyph = m_glyphs[character];
    glyph.coverage = m_source->cell(character, glyph.width);
    return glyph.width > 0;
}

// The atlas is filled once for the whole text, and not at all if nothing visible was added.
void sglTextureFont::addCharacters(std::string_view text) {
    bool grown = false;
    while (!text.empty())
        grown |= addGlyph(sgl::nextCharacter(text));
    if (grown) fillAtlas();
}

// In rows, from the bottom up.
void sglTextureFont::placeGlyphs() {
    // The area gives a roughly square atlas. 128 glyphs 20 wide and 40 high need 128 * 24 * 44 =
    // 135168 texels, root 367, so the width is 512. 21 fit in a row, the seventh row starts at
    // 264, and 304 is rounded up to a height of 512.
    int area = 0;
    for (const auto& [character, glyph] : m_glyphs)
        area += (glyph.width + ATLAS_GAP) * (m_height + ATLAS_GAP);
    m_atlasWidth = int(std::bit_ceil(std::max(512u, unsigned(std::sqrt(area)))));
    int x = 0, y = 0;
    for (auto& [character, glyph] : m_glyphs) {
        if (!glyph.width) continue;
        // A glyph wider than the atlas widens it. Places already given stay valid, since they are
        // in texels and get divided by the final size only in buildQuads().
        m_atlasWidth = std::max(m_atlasWidth, int(std::bit_ceil(unsigned(glyph.width))));
        if (x + glyph.width > m_atlasWidth) {
            x = 0;
            y += m_height + ATLAS_GAP;
        }
        glyph.x = x;
        glyph.y = y;
        x += glyph.width + ATLAS_GAP;
    }
    m_atlasHeight = int(std::bit_ceil(unsigned(y + m_height)));
}

void sglTextureFont::fillAtlas() {
    placeGlyphs();
    const auto count = std::size_t(m_atlasWidth) * std::size_t(m_atlasHeight);
    // Two bytes a texel: luminance, white everywhere, and alpha, which stays 0 outside the glyphs.
    auto texels = std::make_unique<std::uint8_t[]>(2 * count);
    for (std::size_t i = 0; i < count; ++i)
        texels[2 * i] = 255;
    for (const auto& [character, glyph] : m_glyphs)
        for (int y = 0; y < m_height; ++y)
            for (int x = 0; x < glyph.width; ++x)
                texels[2 * std::size_t((glyph.y + y) * m_atlasWidth + glyph.x + x) + 1] =
                    glyph.coverage[std::size_t(y * glyph.width + x)];
    m_atlas->setImage(sglMake<sglDeleteableDataPtr<std::uint8_t>>(std::move(texels)),
                      GL_LUMINANCE_ALPHA, GL_UNSIGNED_BYTE, m_atlasWidth, m_atlasHeight);
    ++m_stamp;
}

const sglTextureFont::Glyph* sglTextureFont::findGlyph(char32_t character) const {
    // Width 0 counts as missing, so the replacement gets its turn; if that has no width either,
    // the result is null.
    for (const char32_t code : {character, m_replacement})
        if (const auto found = m_glyphs.find(code); found != m_glyphs.end() && found->second.width)
            return &found->second;
    return nullptr;
}

int sglTextureFont::getCharWidth(char32_t character) const {
    const Glyph* const glyph = findGlyph(character);
    return glyph ? glyph->width : 0;
}

int sglTextureFont::getTextWidth(std::string_view text) const {
    int width = 0;
    while (!text.empty())
        width += getCharWidth(sgl::nextCharacter(text));
    return width;
}

sglTextureFont::Quads sglTextureFont::buildQuads(std::string_view text, float size,
                                                 const sglVec3f& origin, bool vertical) const {
    Quads quads;
    sglVec3f pen = origin;
    while (!text.empty()) {
        const Glyph* const glyph = findGlyph(sgl::nextCharacter(text));
        if (!glyph) continue;
        const float width = size * float(glyph->width) / float(m_height);
        // Moving down before drawing hangs the first character below the origin.
        if (vertical) pen.y -= size;
        for (const auto& [right, up] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
            quads.vertices.push_back(pen + sglVec3f{float(right) * width, float(up) * size, 0});
            quads.texCoords.push_back({float(glyph->x + right * glyph->width) / float(m_atlasWidth),
                                       float(glyph->y + up * m_height) / float(m_atlasHeight)});
        }
        if (!vertical) pen.x += width;
    }
    return quads;
}
