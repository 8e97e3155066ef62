/*
 * Cuts the characters of an SVG text into pieces of one style, gathers these in lines and moves
 * each line to its anchor. Open notes from which letter on an element's lists of places count, and
 * Add asks MoveToLetter whether a letter's place breaks the piece. FinishLine measures the pieces
 * of a line together, since only the whole width tells where an anchored line begins. Until then
 * the pen doesn't know the lengths of the pieces.
 */
#include "engine/vectorize/read/LitSvgText.h"

#include "engine/vectorize/read/LitSvgGeometry.h"

#include <algorithm>
#include <utility>

namespace {

/// Longer lines are set in several steps: the time for one grows with its square.
constexpr std::size_t MOST_PIECES = 500;

bool IsXmlSpace(QChar character) {
    return character == u' ' || character == u'\t' || character == u'\n' || character == u'\r';
}

/// The share of a line that lies left of its anchor.
float GetAnchorShare(const CLitVectorStyle& style) {
    // For text from right to left the start is the right edge: an end anchor gives 1 from left to
    // right, but 0 from right to left.
    if (style.m_textAnchor == LitTextAnchor::LIT_MIDDLE) return 0.5f;
    const bool isAtEnd = style.m_textAnchor == LitTextAnchor::LIT_END;
    return isAtEnd == style.m_rightToLeft.value_or(false) ? 0 : 1;
}

} // namespace

void LitSvgTextSetter::Open(const QXmlStreamAttributes& attributes, const CLitVectorStyle& style) {
    const char* const names[] = {"x", "y", "dx", "dy"};
    Places& places = m_open.emplace_back(m_nLetters);
    for (std::size_t i = 0; i < std::size(names); ++i)
        places.m_lists[i] = ReadSvgLengths(attributes.value(QLatin1String(names[i])).toString(),
                                           style.GetFontSize());
}

bool LitSvgTextSetter::MoveToLetter() {
    std::array<std::optional<float>, 4> place;
    // The innermost element comes last and overrides the others, but only for letters that its
    // list reaches. With a first letter of 4 and two values, letters 4 and 5 have one; letter 6
    // falls back on the elements around.
    for (const Places& each : m_open)
        for (std::size_t i = 0; i < place.size(); ++i)
            if (m_nLetters - each.m_nFirst < each.m_lists[i].size())
                place[i] = each.m_lists[i][m_nLetters - each.m_nFirst];
    ++m_nLetters;
    const auto [x, y, right, down] = place;
    if (x || y) {
        // Moves the pen to the end of the line before it is read below: a letter with only a "y"
        // goes on from there.
        FinishLine();
        m_bBlankDue = false;
    }
    const sglVec3f shift{right.value_or(0), down.value_or(0), 0};
    m_pen = sglVec3f{x.value_or(m_pen.x), y.value_or(m_pen.y), 0} + shift;
    return x || y || shift != sglVec3f{0, 0, 0};
}

void LitSvgTextSetter::Add(const QString& characters, const CLitVectorStyle& style, bool keepSpace,
                           bool shown) {
    LitRef<CLitVectorElementText> piece;
    for (const QChar character : characters) {
        const bool isBlank = IsXmlSpace(character), isLoose = isBlank && !keepSpace;
        if (isLoose && (m_bBlankDue || m_nLetters == 0)) continue;
        // What belongs to the letter before stays with it.
        if (character.isLowSurrogate() || character.isMark())
            ++m_nLetters;
        else if (MoveToLetter())
            piece = nullptr;
        // The blank has used up its entry in the lists, but is written only with the next letter;
        // so one at the very end is never written.
        if (isLoose) {
            m_bBlankDue = true;
            continue;
        }
        if (!piece) {
            if (m_line.size() == MOST_PIECES) FinishLine();
            piece = LitMake<CLitVectorElementText>();
            piece->m_style = style;
            const float lowered = style.m_fBaseline * style.GetFontSize();
            piece->m_start = m_pen + sglVec3f{0, lowered - style.m_fRaise, 0};
            m_line.push_back(piece);
            if (shown) m_group.AddChild(piece);
        }
        if (std::exchange(m_bBlankDue, false)) piece->m_text += u' ';
        piece->m_text += isBlank ? u' ' : character;
    }
}

void LitSvgTextSetter::FinishLine() {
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
    // With a middle anchor at 100 and a width of 40 the shift is 20: the line runs from 80 to 120,
    // and from left to right the pen goes on at 120. Without fonts the shift is 0.
    const float shift = left - start + (right - left) * GetAnchorShare(style);
    for (const LitRef<CLitVectorElementText>& piece : m_line)
        piece->m_start.x -= shift;
    m_pen.x = (isRightToLeft ? left : right) - shift;
    m_line.clear();
}
