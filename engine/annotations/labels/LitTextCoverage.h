#pragma once

#include <QRect>

class CLitBBox;
struct LitGlyphLine;

/// A texture that says how much of each pixel a line of text covers at one size.
class LitTextCoverage {
public:
    /// Small enough for a texture; larger text is smooth enough as polygons. The bound is the
    /// line's, in em units.
    static bool Suits(const CLitBBox& bound, float emPixels);
    /// The pixels that it says something of, from the start of the base line, y upwards.
    static QRect GetArea(const CLitBBox& bound, float emPixels);

    /// Needs a current context; the destructor doesn't.
    LitTextCoverage(const LitGlyphLine& line, const CLitBBox& bound, float emPixels);
    ~LitTextCoverage();
    LitTextCoverage(const LitTextCoverage&) = delete;
    LitTextCoverage& operator=(const LitTextCoverage&) = delete;

    /// It has that size, and the current context has the texture.
    bool Serves(float emPixels) const;
    /// Multiplies the current colour, alpha too. The coordinates are pixels, y upwards.
    void Draw() const;

private:
    float m_fEmPixels;
    QRect m_area;
    unsigned m_nTexture = 0;
    int m_nContextGroup;
};
