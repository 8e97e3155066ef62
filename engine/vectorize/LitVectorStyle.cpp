/*
 * Completes a style from the group above it, and sorts GL stipple patterns into the dash kinds of
 * vector output.
 */
#include "engine/vectorize/LitVectorStyle.h"

#include <bit>

void CLitVectorStyle::InheritFrom(const CLitVectorStyle& parent) {
    const auto inherit = [&](auto... members) {
        ((this->*members ? void() : void(this->*members = parent.*members)), ...);
    };
    using Style = CLitVectorStyle;
    // Multiplied, not inherited: 0.5 within 0.5 gives 0.25. A second call with the same parent
    // would fade the element again.
    m_opacity *= parent.m_opacity;
    inherit(&Style::m_color, &Style::m_lineFill, &Style::m_lineStroke, &Style::m_fillMode,
            &Style::m_fillColor, &Style::m_fillOpacity, &Style::m_fillRule, &Style::m_strokeMode,
            &Style::m_strokeColor, &Style::m_strokeWidth, &Style::m_strokeOpacity,
            &Style::m_strokeRoundEnds, &Style::m_strokeBelowFill, &Style::m_fontFamily,
            &Style::m_bBold, &Style::m_bItalic, &Style::m_fontSize, &Style::m_textAnchor,
            &Style::m_rightToLeft, &Style::m_dash);
}

// Tries all 16 rotations, so it doesn't matter where the pattern starts: 0xF00F turned by 4 is
// 0xFF00, the complement of 0x00FF, hence kind 1.
int ClassifyStipplePattern(std::uint16_t pattern) {
    // The complement of each is of the same kind.
    constexpr std::pair<std::uint16_t, int> KINDS[] = {
        {0x00FF, 1}, {0x0303, 2}, {0x03CF, 3}, {0x000F, 4}, {0x0F0F, 5}, {0x3333, 5}, {0x0C00, 6}};
    for (int turn = 0; turn < 16; ++turn)
        for (const auto& [known, kind] : KINDS) {
            const std::uint16_t turned = std::rotr(pattern, turn);
            // The cast cuts the complement back to 16 bits, as ~ works on an int.
            if (turned == known || turned == std::uint16_t(~known)) return kind;
        }
    return 0;
}
