#pragma once

#include <QPoint>
#include <QRect>

#include <memory>

class CLitBBox;
class LitCoverageSheet;
struct LitGlyphLine;

/// How much of each pixel a line of text covers at one size. All labels with that text share it.
class LitTextCoverage {
public:
    /// Small enough for a texture; larger text is smooth enough as polygons. The bound is the
    /// line's, in em units.
    static bool Suits(const CLitBBox& bound, float emPixels);
    /// The pixels that it says something of, from the start of the base line, y upwards.
    static QRect GetArea(const CLitBBox& bound, float emPixels);

    /// In the current context.
    static std::shared_ptr<const LitTextCoverage>
    Get(const std::shared_ptr<const LitGlyphLine>& line, const CLitBBox& bound, float emPixels);
    ~LitTextCoverage();
    LitTextCoverage(const LitTextCoverage&) = delete;
    LitTextCoverage& operator=(const LitTextCoverage&) = delete;

    /// It has that size, and the current context has the texture.
    bool Serves(float emPixels) const;
    /// It will never serve again.
    bool IsRetired() const;
    /// Multiplies the current colour, alpha too. The coordinates are pixels, y upwards.
    void Draw() const;

private:
    LitTextCoverage(const std::shared_ptr<const LitGlyphLine>& line, const CLitBBox& bound,
                    float emPixels);

    std::shared_ptr<const LitGlyphLine> m_line;
    float m_fEmPixels;
    QRect m_area;
    std::shared_ptr<LitCoverageSheet> m_sheet;
    /// Of the area in the sheet.
    QPoint m_place;
};
