/*
 * Lays text out with Qt at 512 pixels an em and turns its glyphs into merged outlines and
 * triangles in em units. GetGlyphs looks a line up in m_lines by its parts and direction, and has
 * LayOut make it if it is new. LayOut takes the glyph runs of each part and shares their shapes
 * through m_fonts, where BuildGlyphShape adds those not yet met. The static methods use neither
 * cache, but start from the same outline font.
 */
#include "engine/vectorize/LitVectorFontServer.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "Fennix/values/LitLogFont.h"

#include <QFontMetricsF>
#include <QGlyphRun>
#include <QTextLayout>

#include <algorithm>

namespace {

const LitManagerRegistrar<CLitVectorFontServer> s_fontServerRegistrar;

/// The size at which text is laid out and curves are flattened, to half a pixel.
constexpr int EM_PIXELS = 512;

// Without hinting, letters keep their proportions instead of being fitted to the pixel grid, so
// one shape serves other sizes too. The size of the given font is ignored.
QFont MakeOutlineFont(const CLitLogFont& font) {
    QFont outline = font.ToFont();
    outline.setPixelSize(EM_PIXELS);
    outline.setHintingPreference(QFont::PreferNoHinting);
    outline.setStyleStrategy(QFont::ForceOutline);
    return outline;
}

// Exchanges characters one for one, so that positions in the text still hold: the ranges in LayOut
// and FindStretches count on that. A line separator left in would end the only line that
// LayOutLine creates.
QString MakeSingleLine(QString text) {
    for (QChar& character : text)
        if (character.category() == QChar::Other_Control || character == QChar::LineSeparator ||
            character == QChar::ParagraphSeparator)
            character = u' ';
    return text;
}

/// The text of the layout as one line that begins on the left.
QTextLine LayOutLine(QTextLayout& layout, bool rightToLeft) {
    // AlignAbsolute keeps left on the left; otherwise Qt would mirror the alignment for
    // right-to-left text.
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setWrapMode(QTextOption::NoWrap);
    option.setTextDirection(rightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    option.setFlags(QTextOption::IncludeTrailingSpaces);
    layout.setTextOption(option);
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();
    // The line is only a handle into the layout, which must outlive it.
    return line;
}

/// For letters that no installed font has there is a face without a file, which draws a box for
/// each code, even for U+FFFF, which never stands for a character.
bool IsPlaceholder(const QRawFont& font) { return font.supportsCharacter(0xFFFFu); }

/// Letters without a font are boxes. The placeholder's own one is as thin as a hair, and the first
/// glyph of a font, which stands for all that it lacks, may be empty.
QPainterPath GetOutline(const QRawFont& font, std::uint32_t index) {
    const QPainterPath outline = font.pathForGlyph(index);
    if (!IsPlaceholder(font) && !(index == 0 && outline.isEmpty())) return outline;
    constexpr double WIDTH = EM_PIXELS / 16.0;
    const double advance = font.advancesForGlyphIndexes({index}).value(0).x();
    QPainterPath box;
    // With an advance of 300, the pen's path runs from x 32 to 268 and from y -384 to -16; the
    // stroke of 32 adds 16 on each side, so the frame stands on the base line.
    box.addRect(
        QRectF(0, -EM_PIXELS, advance, EM_PIXELS).adjusted(WIDTH, 4 * WIDTH, -WIDTH, -WIDTH / 2));
    QPainterPathStroker pen;
    pen.setWidth(WIDTH);
    pen.setJoinStyle(Qt::MiterJoin);
    return pen.createStroke(box);
}

std::shared_ptr<const LitGlyphShape> BuildGlyphShape(const QRawFont& font, std::uint32_t index) {
    // The contours of a glyph may overlap: merged, they can be filled by the even-odd rule.
    QPainterPath flat;
    // A path's default is the odd-even rule, under which overlapping contours would leave holes
    // when merged.
    flat.setFillRule(Qt::WindingFill);
    // Curves become polygons here, while an em is still 512 units long; flattened after the
    // scaling to 1, they would be far too coarse.
    for (const QPolygonF& contour : GetOutline(font, index).toSubpathPolygons())
        flat.addPolygon(contour);
    // Also turns y upwards: (256, -384) becomes (0.5, 0.75).
    const QTransform toEm = QTransform::fromScale(1.0 / EM_PIXELS, -1.0 / EM_PIXELS);
    const QPainterPath merged = toEm.map(flat.simplified());

    const auto shape = std::make_shared<LitGlyphShape>();
    shape->m_blackBox = merged.boundingRect();
    std::vector<LitContour> contours;
    for (QPolygonF contour : merged.toSubpathPolygons()) {
        // A closed polygon ends with its first point again, which m_outlines must not contain.
        if (contour.isClosed()) contour.removeLast();
        if (contour.size() < 3) continue;
        std::vector<sglVec2f>& outline = shape->m_outlines.emplace_back();
        contours.emplace_back();
        for (const QPointF& point : contour) {
            outline.push_back({float(point.x()), float(point.y())});
            contours.back().push_back({float(point.x()), float(point.y()), 0});
        }
        shape->m_path.addPolygon(contour);
        shape->m_path.closeSubpath();
    }
    for (const sglVec3f& corner : TessellateContours(contours))
        shape->m_triangles.push_back({corner.x, corner.y});
    return shape;
}

} // namespace

std::shared_ptr<const LitGlyphLine> CLitVectorFontServer::GetGlyphs(const QString& text,
                                                                    const CLitLogFont& font) {
    if (text.isEmpty()) return std::make_shared<LitGlyphLine>();
    const LitLogFont& face = font.m_Font;
    return GetGlyphs({{text, face.faceName, face.weight, face.italic != 0}}, IsRightToLeft(text))
        .front();
}

// Needs at least one part, as LayOut takes the largest em and the first font. The pointers are
// copied, so the result survives a clearing of m_lines.
CLitVectorFontServer::GlyphLines CLitVectorFontServer::GetGlyphs(const QList<LitTextPart>& parts,
                                                                 bool rightToLeft) {
    constexpr qsizetype MOST_LINES = 20'000;
    const std::pair key(parts, rightToLeft);
    if (const auto known = m_lines.constFind(key); known != m_lines.cend()) return *known;
    // The whole table goes at once; the shapes in m_fonts remain, so lines asked for again are
    // laid out but not tessellated anew.
    if (m_lines.size() >= MOST_LINES) m_lines.clear();
    return *m_lines.insert(key, LayOut(parts, rightToLeft));
}

CLitVectorFontServer::GlyphLines CLitVectorFontServer::LayOut(const QList<LitTextPart>& parts,
                                                              bool rightToLeft) {
    const float largest = std::ranges::max(parts, {}, &LitTextPart::m_fEm).m_fEm;
    QString text;
    QList<QTextLayout::FormatRange> fonts;
    // The largest part gets 512 pixels, the others their share: ems of 10 and 20 give 256 and 512.
    const auto getEm = [&](const LitTextPart& part) {
        return std::max(1.0, double(EM_PIXELS * part.m_fEm / largest));
    };
    for (const LitTextPart& part : parts) {
        QFont font = MakeOutlineFont(CLitLogFont(
            {.weight = part.m_nWeight, .italic = part.m_bItalic, .faceName = part.m_face}));
        font.setPixelSize(qRound(getEm(part)));
        fonts.push_back({int(text.size()), int(part.m_text.size()), {}});
        fonts.back().format.setFont(font);
        text += part.m_text;
    }
    QTextLayout layout(MakeSingleLine(text), fonts.front().format.font());
    if (fonts.size() > 1) layout.setFormats(fonts);
    const QTextLine line = LayOutLine(layout, rightToLeft);

    GlyphLines lines;
    for (qsizetype i = 0; i < parts.size(); ++i) {
        const QFont font = fonts[i].format.font();
        const double em = getEm(parts[i]);
        const QList<QGlyphRun> runs = line.glyphRuns(fonts[i].start, fonts[i].length);
        QRectF box;
        for (const QGlyphRun& run : runs)
            box |= run.boundingRect();
        // In the part's own em: one of 256 pixels whose box runs from 512 to 768 has an advance of
        // 1 and a left edge of 2.
        LitGlyphLine part{{}, float(box.width() / em), float(box.left() / em)};
        for (const QGlyphRun& run : runs) {
            QRawFont face = run.rawFont();
            // Smaller parts have smaller faces in the layout, but shapes are shared by all sizes
            // and so are built at the full one.
            face.setPixelSize(EM_PIXELS);
            // Asking a placeholder for its family would crash.
            const QString family = IsPlaceholder(face) ? QString() : face.familyName();
            // A face without a bold or italic form is thickened or slanted as the font asks.
            GlyphTable& table = m_fonts[QStringLiteral("%1/%2/%3/%4")
                                            .arg(family, face.styleName())
                                            .arg(int(font.weight()))
                                            .arg(int(font.italic()))];
            const QList<quint32> indexes = run.glyphIndexes();
            const QList<QPointF> positions = run.positions();
            for (qsizetype i = 0; i < indexes.size(); ++i) {
                std::shared_ptr<const LitGlyphShape>& shape = table[indexes[i]];
                if (!shape) shape = BuildGlyphShape(face, indexes[i]);
                // Relative to the part's left edge and the line's common base line: with an ascent
                // of 480 and an em of 512, a glyph at y 352 is raised by 0.25.
                part.m_glyphs.push_back({shape,
                                         {float((positions[i].x() - box.left()) / em),
                                          float((line.ascent() - positions[i].y()) / em)}});
            }
        }
        // Runs needn't come in the order in which they are seen. Glyphs at the same x keep theirs.
        std::ranges::stable_sort(part.m_glyphs, {},
                                 [](const VectorGlyph& glyph) { return glyph.m_position.x; });
        lines.push_back(std::make_shared<LitGlyphLine>(std::move(part)));
    }
    return lines;
}

void CLitVectorFontServer::ReleaseAll() {
    m_fonts.clear();
    m_lines.clear();
}

float CLitVectorFontServer::MeasureText(const QString& text, const CLitLogFont& font) {
    return float(QFontMetricsF(MakeOutlineFont(font)).horizontalAdvance(MakeSingleLine(text)) /
                 EM_PIXELS);
}

float CLitVectorFontServer::GetLineSpacing(const CLitLogFont& font) {
    return float(QFontMetricsF(MakeOutlineFont(font)).lineSpacing() / EM_PIXELS);
}

// The range includes `from` but not `to`. A box from 256 to 768 pixels and an em of 20 give a
// stretch from 10 to 30.
std::vector<LitTextStretch> CLitVectorFontServer::FindStretches(const QString& text, int from,
                                                                int to, const CLitLogFont& font,
                                                                float em) {
    std::vector<LitTextStretch> stretches;
    if (from >= to) return stretches;
    QTextLayout layout(MakeSingleLine(text), MakeOutlineFont(font));
    const QTextLine line = LayOutLine(layout, IsRightToLeft(text));
    for (const QGlyphRun& run : line.glyphRuns(from, to - from)) {
        const QRectF box = run.boundingRect();
        const LitTextStretch stretch{float(box.left()) * em / EM_PIXELS,
                                     float(box.right()) * em / EM_PIXELS, run.isRightToLeft()};
        // Letters from several faces have the same box.
        if (stretches.empty() || stretches.back().m_fLeft != stretch.m_fLeft)
            stretches.push_back(stretch);
    }
    return stretches;
}

// Arabic letters have a direction class of their own, DirAL. Digits and blanks don't count, so a
// text of these alone is read from the left.
bool CLitVectorFontServer::IsRightToLeft(const QString& text) {
    return std::ranges::any_of(text, [](QChar character) {
        return character.direction() == QChar::DirR || character.direction() == QChar::DirAL;
    });
}
