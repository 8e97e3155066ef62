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

QFont MakeOutlineFont(const CLitLogFont& font) {
    QFont outline = font.ToFont();
    outline.setPixelSize(EM_PIXELS);
    outline.setHintingPreference(QFont::PreferNoHinting);
    outline.setStyleStrategy(QFont::ForceOutline);
    return outline;
}

QString MakeSingleLine(QString text) {
    for (QChar& character : text)
        if (character.category() == QChar::Other_Control || character == QChar::LineSeparator ||
            character == QChar::ParagraphSeparator)
            character = u' ';
    return text;
}

/// The text of the layout as one line that begins on the left.
QTextLine LayOutLine(QTextLayout& layout) {
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setWrapMode(QTextOption::NoWrap);
    option.setTextDirection(CLitVectorFontServer::IsRightToLeft(layout.text()) ? Qt::RightToLeft
                                                                               : Qt::LeftToRight);
    option.setFlags(QTextOption::IncludeTrailingSpaces);
    layout.setTextOption(option);
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();
    return line;
}

std::shared_ptr<const LitGlyphShape> BuildGlyphShape(const QRawFont& font, std::uint32_t index) {
    // The contours of a glyph may overlap: merged, they can be filled by the even-odd rule.
    QPainterPath flat;
    flat.setFillRule(Qt::WindingFill);
    for (const QPolygonF& contour : font.pathForGlyph(index).toSubpathPolygons())
        flat.addPolygon(contour);
    const QTransform toEm = QTransform::fromScale(1.0 / EM_PIXELS, -1.0 / EM_PIXELS);
    const QPainterPath merged = toEm.map(flat.simplified());

    const auto shape = std::make_shared<LitGlyphShape>();
    shape->m_blackBox = merged.boundingRect();
    std::vector<LitContour> contours;
    for (QPolygonF contour : merged.toSubpathPolygons()) {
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
    constexpr qsizetype MOST_LINES = 20'000;
    if (text.isEmpty()) return std::make_shared<LitGlyphLine>();
    const LineKey key{text, font.m_Font.faceName, font.m_Font.weight, font.m_Font.italic != 0};
    if (const auto known = m_lines.constFind(key); known != m_lines.cend()) return *known;
    if (m_lines.size() >= MOST_LINES) m_lines.clear();
    return *m_lines.insert(key, std::make_shared<LitGlyphLine>(LayOut(text, font)));
}

LitGlyphLine CLitVectorFontServer::LayOut(const QString& text, const CLitLogFont& font) {
    const QFont outlineFont = MakeOutlineFont(font);
    QTextLayout layout(MakeSingleLine(text), outlineFont);
    const QTextLine line = LayOutLine(layout);

    LitGlyphLine result{.m_glyphs = {}, .m_fAdvance = MeasureText(text, font)};
    for (const QGlyphRun& run : layout.glyphRuns()) {
        const QRawFont face = run.rawFont();
        // A face without a bold or italic form is thickened or slanted as the font asks.
        GlyphTable& table = m_fonts[QStringLiteral("%1/%2/%3/%4")
                                        .arg(face.familyName(), face.styleName())
                                        .arg(int(outlineFont.weight()))
                                        .arg(int(outlineFont.italic()))];
        const QList<quint32> indexes = run.glyphIndexes();
        const QList<QPointF> positions = run.positions();
        for (qsizetype i = 0; i < indexes.size(); ++i) {
            std::shared_ptr<const LitGlyphShape>& shape = table[indexes[i]];
            if (!shape) shape = BuildGlyphShape(face, indexes[i]);
            result.m_glyphs.push_back({shape,
                                       {float(positions[i].x() / EM_PIXELS),
                                        float((line.ascent() - positions[i].y()) / EM_PIXELS)}});
        }
    }
    std::ranges::stable_sort(result.m_glyphs, {},
                             [](const VectorGlyph& glyph) { return glyph.m_position.x; });
    return result;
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

std::vector<LitTextStretch> CLitVectorFontServer::FindStretches(const QString& text, int from,
                                                                int to, const CLitLogFont& font,
                                                                float em) {
    std::vector<LitTextStretch> stretches;
    if (from >= to) return stretches;
    QTextLayout layout(MakeSingleLine(text), MakeOutlineFont(font));
    for (const QGlyphRun& run : LayOutLine(layout).glyphRuns(from, to - from)) {
        const QRectF box = run.boundingRect();
        const LitTextStretch stretch{float(box.left()) * em / EM_PIXELS,
                                     float(box.right()) * em / EM_PIXELS, run.isRightToLeft()};
        // Letters from several faces have the same box.
        if (stretches.empty() || stretches.back().m_fLeft != stretch.m_fLeft)
            stretches.push_back(stretch);
    }
    return stretches;
}

bool CLitVectorFontServer::IsRightToLeft(const QString& text) {
    return std::ranges::any_of(text, [](QChar character) {
        return character.direction() == QChar::DirR || character.direction() == QChar::DirAL;
    });
}
