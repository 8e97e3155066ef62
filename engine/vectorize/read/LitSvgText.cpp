#include "engine/vectorize/read/LitSvgText.h"

#include "engine/vectorize/read/LitSvgGeometry.h"

namespace {

/// Longer lines are set in several steps: the time for one grows with its square.
constexpr std::size_t MOST_PIECES = 500;

bool IsXmlSpace(QChar character) {
    return character == u' ' || character == u'\t' || character == u'\n' || character == u'\r';
}

/// The share of a line that lies left of its anchor.
float GetAnchorShare(const CLitVectorStyle& style) {
    if (style.m_textAnchor == LitTextAnchor::LIT_MIDDLE) return 0.5f;
    const bool isAtEnd = style.m_textAnchor == LitTextAnchor::LIT_END;
    return isAtEnd == style.m_rightToLeft.value_or(false) ? 0 : 1;
}

} // namespace

void LitSvgTextSetter::MovePen(const QXmlStreamAttributes& attributes,
                               const CLitVectorStyle& style) {
    const float em = style.GetFontSize();
    const QStringView x = attributes.value("x"), y = attributes.value("y");
    if (!x.isEmpty() || !y.isEmpty()) FinishLine();
    if (!x.isEmpty()) m_pen.x = ReadSvgLength(x, em);
    if (!y.isEmpty()) m_pen.y = ReadSvgLength(y, em);
    m_pen.x += ReadSvgLength(attributes.value("dx"), em);
    m_pen.y += ReadSvgLength(attributes.value("dy"), em);
}

QString LitSvgTextSetter::NormalizeSpace(const QString& characters, bool keep) {
    QString text;
    for (const QChar character : characters) {
        if (!IsXmlSpace(character)) {
            if (m_bBlankDue) text += u' ';
            text += character;
            m_bBlankDue = false;
        } else if (keep) {
            text += u' ';
        } else {
            m_bBlankDue = !text.isEmpty() || !m_line.empty();
        }
    }
    return text;
}

void LitSvgTextSetter::Add(const QString& characters, const CLitVectorStyle& style, bool keepSpace,
                           bool shown) {
    const QString text = NormalizeSpace(characters, keepSpace);
    if (text.isEmpty()) return;
    if (m_line.size() == MOST_PIECES) FinishLine();
    const auto piece = LitMake<CLitVectorElementText>();
    piece->m_style = style;
    piece->m_start = m_pen;
    piece->m_text = text;
    m_line.push_back(piece);
    if (shown) m_group.AddChild(piece);
}

void LitSvgTextSetter::FinishLine() {
    m_bBlankDue = false;
    if (m_line.empty()) return;
    QList<LitTextPart> parts;
    for (const LitRef<CLitVectorElementText>& piece : m_line) {
        const CLitVectorStyle& style = piece->m_style;
        parts.push_back({piece->m_text,
                         style.m_fontFamily.value_or(QStringLiteral("Arial Unicode MS")),
                         style.m_bBold ? 700 : 400, style.m_bItalic, style.GetFontSize()});
    }
    const CLitVectorStyle& style = m_line.front()->m_style;
    const bool isRightToLeft = style.m_rightToLeft.value_or(false);
    const float start = m_line.front()->m_start.x;
    float left = start, right = start;
    if (m_pFonts) {
        const CLitVectorFontServer::GlyphLines glyphs = m_pFonts->GetGlyphs(parts, isRightToLeft);
        for (std::size_t i = 0; i < glyphs.size(); ++i) {
            CLitVectorElementText& piece = *m_line[i];
            piece.SetGlyphs(glyphs[i]);
            piece.m_start.x += glyphs[i]->m_fLeft * parts[i].m_fEm;
            left = std::min(left, piece.m_start.x);
            right = std::max(right, piece.m_start.x + glyphs[i]->m_fAdvance * parts[i].m_fEm);
        }
    }
    const float shift = left - start + (right - left) * GetAnchorShare(style);
    for (const LitRef<CLitVectorElementText>& piece : m_line)
        piece->m_start.x -= shift;
    m_pen.x = (isRightToLeft ? left : right) - shift;
    m_line.clear();
}
