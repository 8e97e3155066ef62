#pragma once

#include "sgl/geosets/sglDrawable.h"
#include "sgl/text/sglTextureFont.h"

#include <string>

/// One line of text in the scene: a quad a character, cut out of the atlas of a font.
class sglTexturedTextSet : public sglDrawable {
public:
    /// Without a font nothing is drawn.
    explicit sglTexturedTextSet(sglRef<sglTextureFont> font = nullptr);

    void print(std::ostream& stream, const std::string& indent) const override;
    void accumulateStatistics(sglRenderStats& stats) const override;
    int probe(sglProbeTemplate<double>& probe) override;
    int probe(sglProbeTemplate<float>& probe) override;
    void computeBound() override;

    sglTextureFont* getFont() const { return m_font.get(); }
    void setFont(sglRef<sglTextureFont> font);
    /// UTF-8.
    const std::string& getText() const { return m_text; }
    void setText(const std::string& text);
    /// Of a character, in the units of the scene.
    float getHeight() const { return m_height; }
    void setHeight(float height);
    float getWidth() const;
    /// Characters one below the other.
    void setVertical(bool on);
    /// The lower left corner of the first character; the upper left one of vertical text.
    void setPosition(const sglVec3f& position);
    const sglVec4f& getColor() const { return m_color; }
    void setColor(const sglVec4f& color) { m_color = color; }

private:
    template <typename T>
    int probeQuads(sglProbeTemplate<T>& probe);
    void rebuild();
    void drawQuads();

    sglRef<sglTextureFont> m_font;
    std::string m_text;
    float m_height = 1;
    bool m_vertical = false;
    sglVec3f m_position;
    sglVec4f m_color{1, 1, 1, 1};
    sglTextureFont::Quads m_quads;
    unsigned m_fontStamp = 0; ///< when the quads were built
};
