#pragma once

#include "Fennix/object/LitObject.h"
#include "sgl/sglVec.h"

#include <QHash>
#include <QPainterPath>
#include <QRectF>
#include <QString>

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

class CLitLogFont;

/// The shape of a glyph in em units, with the pen at the origin and y upwards.
struct LitGlyphShape {
    /// Three corners a triangle.
    std::vector<sglVec2f> m_triangles;
    /// Closed loops that don't cross; the first point isn't repeated.
    std::vector<std::vector<sglVec2f>> m_outlines;
    /// The same for the toolkit's painter.
    QPainterPath m_path;
    /// Around the ink; top() is the smallest y. Null for a blank.
    QRectF m_blackBox;
};

/// A glyph at its place in a line of text, in em units.
struct VectorGlyph {
    /// Never null.
    std::shared_ptr<const LitGlyphShape> m_shape;
    /// The pen, from the start of the base line; y upwards.
    sglVec2f m_position;
};

/// One line of text, laid out from the left, or a part of one. In em units.
struct LitGlyphLine {
    std::vector<VectorGlyph> m_glyphs;
    /// Where the pen ends.
    float m_fAdvance = 0;
    /// Of a part, from the left end of its line.
    float m_fLeft = 0;
};

/// A part of a line, in a font of its own.
struct LitTextPart {
    QString m_text, m_face;
    std::int32_t m_nWeight = 400;
    bool m_bItalic = false;
    /// The length of an em, compared with those of the other parts.
    float m_fEm = 1;

    bool operator==(const LitTextPart&) const = default;
    friend std::size_t qHash(const LitTextPart& part, std::size_t seed = 0) {
        return qHashMulti(seed, part.m_text, part.m_face, part.m_nWeight, part.m_bItalic,
                          part.m_fEm);
    }
};

/// Letters of a line that stand beside each other and are read in one direction, by their edges
/// from the start of the base line.
struct LitTextStretch {
    float m_fLeft, m_fRight;
    bool m_bRightToLeft;

    float GetStart() const { return m_bRightToLeft ? m_fRight : m_fLeft; }
    float GetEnd() const { return m_bRightToLeft ? m_fLeft : m_fRight; }
    float GetMiddle() const { return (m_fLeft + m_fRight) / 2; }
};

/// Turns text into outlines and triangles. Each glyph of a face and style is built once, for all
/// sizes. The geometry is plain memory: it needs no GL context and outlives the server.
class CLitVectorFontServer : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitVectorFontServer); }

    /// In display order, with fallback fonts for characters that the face lacks. Only the font's
    /// face, weight and slant count. Line breaks are blanks. Never null; mostly the same object for
    /// the same text.
    std::shared_ptr<const LitGlyphLine> GetGlyphs(const QString& text, const CLitLogFont& font);
    using GlyphLines = std::vector<std::shared_ptr<const LitGlyphLine>>;
    /// The same for parts that follow each other in one line, which is read in the given direction.
    GlyphLines GetGlyphs(const QList<LitTextPart>& parts, bool rightToLeft);
    /// The advance of the same layout, in em units.
    static float MeasureText(const QString& text, const CLitLogFont& font);
    /// From one line to the next, as the font wants it, in em units.
    static float GetLineSpacing(const CLitLogFont& font);
    /// Where the characters between two positions stand in that layout, for an em of the given
    /// length. Several stretches where words of both directions meet.
    static std::vector<LitTextStretch> FindStretches(const QString& text, int from, int to,
                                                     const CLitLogFont& font, float em);
    /// A text with right-to-left letters anywhere is read from the right.
    static bool IsRightToLeft(const QString& text);
    /// Empties the cache.
    void ReleaseAll();

private:
    GlyphLines LayOut(const QList<LitTextPart>& parts, bool rightToLeft);

    using GlyphTable = std::map<std::uint32_t, std::shared_ptr<const LitGlyphShape>>;

    std::map<QString, GlyphTable> m_fonts;
    /// The lines that were asked for last: copies of a label have the same, and undo brings them
    /// back.
    QHash<std::pair<QList<LitTextPart>, bool>, GlyphLines> m_lines;
};
