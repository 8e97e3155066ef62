/*
 * Cuts a pattern of 32 by 32 bits out of filled polygons, or switches that off.
 */
#include "sgl/state/sglPolygonStipple.h"

#include <iomanip>

#include <GL/gl.h>

sglPolygonStipple::sglPolygonStipple() : sglStatelet(sglStateletType::PolygonStipple) {}

void sglPolygonStipple::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    if (!m_on) {
        stream << indent << "polygon stipple: disabled\n";
        return;
    }
    stream << indent << "polygon stipple: pattern = \n" << std::hex << std::setfill('0');
    for (std::size_t i = 0; i < m_pattern.size(); ++i) {
        // Four bytes make one row of 32 bits, so the 128 bytes print as 32 lines.
        if (i % 4 == 0) stream << indent << "   ";
        // Without the cast a byte would print as a character. The width holds for one output only
        // and is set each time: 10 prints as 0x0a.
        stream << "0x" << std::setw(2) << int(m_pattern[i]) << ' ';
        if (i % 4 == 3) stream << '\n';
    }
    stream << std::dec << std::setfill(' ');
}

void sglPolygonStipple::apply(sglStateCache&) const {
    if (!m_on) {
        glDisable(GL_POLYGON_STIPPLE);
        return;
    }
    // OpenGL reads the pattern by the unpack settings, which belong to the context and may be left
    // over from a texture upload.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_SKIP_ROWS, 0);
    glPixelStorei(GL_UNPACK_SKIP_PIXELS, 0);
    glPolygonStipple(m_pattern.data());
    glEnable(GL_POLYGON_STIPPLE);
}

void sglPolygonStipple::setPattern(const Pattern* pattern) {
    // Null leaves the old pattern in place, unused while the stipple is off.
    if (pattern) m_pattern = *pattern;
    m_on = pattern != nullptr;
    m_index = m_on ? UniqueIndex : 0;
}
