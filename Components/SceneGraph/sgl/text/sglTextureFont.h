#pragma once

#include "sgl/base/sglObject.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <map>
#include <memory>
#include <string_view>
#include <vector>

namespace platform {
class GlyphFont;
}
class sglTexture2D;

/// A font for texts that are part of the scene: one texture, the atlas, holds a picture of each
/// character. It starts with ASCII and grows by what texts need. Texts are UTF-8.
class sglTextureFont : public sglObject {
public:
    /// Characters that the font lacks are drawn as `replacement`; with 0 they are left out.
    sglTextureFont(std::shared_ptr<const platform::GlyphFont> source, char32_t replacement);
    ~sglTextureFont() override;

    /// Always the same object, white with the glyphs as its alpha.
    sglTexture2D* getAtlas() const { return m_atlas.get(); }
    void addCharacters(std::string_view text);
    /// Changes whenever the glyphs move in the atlas, which outdates the quads built before.
    unsigned getStamp() const { return m_stamp; }

    /// In pixels of the atlas.
    /// @{
    int getHeight() const { return m_height; }
    int getCharWidth(char32_t character) const;
    int getTextWidth(std::string_view text) const;
    /// @}

    /// Four corners a character, anticlockwise from the lower left.
    struct Quads {
        std::vector<sglVec3f> vertices;
        std::vector<sglVec2f> texCoords;
    };
    /// Characters `size` high, to the right of the origin and above it; `vertical` stacks them
    /// below it.
    Quads buildQuads(std::string_view text, float size, const sglVec3f& origin,
                     bool vertical) const;

private:
    struct Glyph {
        /// 0 for a character that the font lacks.
        int width = 0;
        std::vector<std::uint8_t> coverage;
        /// In the atlas.
        int x = 0, y = 0;
    };

    /// False when the atlas needn't change.
    bool addGlyph(char32_t character);
    const Glyph* findGlyph(char32_t character) const;
    void placeGlyphs();
    void fillAtlas();

    std::shared_ptr<const platform::GlyphFont> m_source;
    char32_t m_replacement;
    int m_height;
    std::map<char32_t, Glyph> m_glyphs;
    sglRef<sglTexture2D> m_atlas;
    int m_atlasWidth = 0, m_atlasHeight = 0;
    unsigned m_stamp = 0;
};
