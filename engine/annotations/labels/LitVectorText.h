#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/vectorize/LitVectorFontServer.h"
#include "Fennix/object/LitRef.h"

#include <memory>

class LitTextCoverage;

/// One line of text as outlines, to be drawn at any size and angle from the origin of the current
/// coordinates, which is the start of its base line. A size is the distance between two lines;
/// `flip` is for coordinates whose y grows downwards.
class CLitVectorText : public CLitObject {
public:
    /// Without a server every text is empty.
    explicit CLitVectorText(CLitVectorFontServer* server);
    ~CLitVectorText() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorText); }

    /// The font's size doesn't count.
    void SetText(const QString& text, const CLitLogFont& font);
    void SetGlyphs(const std::shared_ptr<const LitGlyphLine>& line);
    void Clear();
    bool IsEmpty() const { return m_line->m_glyphs.empty(); }
    /// In em units.
    const LitGlyphLine& GetGlyphs() const { return *m_line; }

    /// The length of an em in a text of that size.
    static float GetEmSize(float size) { return size / 0.9f; }
    /// Flat, y upwards: the ink and the point where the pen ends. Empty for an empty text.
    CLitBBox GetScaledBound(float size) const;
    /// How far the pen moves.
    float GetAdvance(float size) const { return m_line->m_fAdvance * GetEmSize(size); }

    /// In the current colour
    /// @{
    void DrawFilled(float size, bool flip) const;
    /// Always flipped.
    void DrawOutline(float size) const;
    /// @}
    /// Filled, with smooth edges, at `size` times `scale`. Text that stands upright on the screen
    /// begins on a whole pixel.
    void DrawSmooth(float size, bool flip, float scale, const sglVec4f& color) const;

private:
    const LitTextCoverage& GetCoverage(float emPixels) const;

    LitRef<CLitVectorFontServer> m_pFontServer;
    /// Never null.
    std::shared_ptr<const LitGlyphLine> m_line;
    CLitBBox m_bound{true};
    // For the last sizes, the latest first: each viewport may have its own.
    mutable std::vector<std::shared_ptr<const LitTextCoverage>> m_coverages;
};
