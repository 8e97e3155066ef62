#include "engine/vectorize/read/LitSvgText.h"

#include "engine/vectorize/read/LitSvgGeometry.h"

namespace {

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
    if (m_line.empty()) m_fLineStart = m_pen.x;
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
    const auto piece = LitMake<CLitVectorElementText>(m_pFonts);
    piece->m_style = style;
    piece->m_start = m_pen;
    piece->m_text = text;
    piece->BuildGlyphs();
    m_pen.x += piece->GetAdvance();
    m_line.push_back(piece);
    if (shown) m_group.AddChild(piece);
}

void LitSvgTextSetter::FinishLine() {
    m_bBlankDue = false;
    if (m_line.empty()) return;
    const float shift = (m_pen.x - m_fLineStart) * GetAnchorShare(m_line.front()->m_style);
    for (const LitRef<CLitVectorElementText>& piece : m_line)
        piece->m_start.x -= shift;
    m_pen.x -= shift;
    m_line.clear();
}
