/*
 * Sends a dash pattern to OpenGL, its factor scaled to device pixels, or turns stippling off for
 * solid lines.
 */
#include "sgl/state/sglLineStipple.h"

#include "sgl/state/sglLineWidth.h"

#include <algorithm>
#include <cmath>

#include <GL/gl.h>

sglLineStipple::sglLineStipple(std::uint16_t pattern, int factor)
    : sglStatelet(sglStateletType::LineStipple) {
    setPattern(pattern, factor);
}

void sglLineStipple::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    // The stream goes back to decimal afterwards, or later numbers would come out in hexadecimal.
    stream << indent << "factor = " << m_factor << ", pattern = 0x" << std::hex << m_pattern
           << std::dec << '\n';
}

// A factor of 3 at a pixel scale of 1.5 is 4.5, which rounds to 5.
void sglLineStipple::apply(sglStateCache&) const {
    if (m_pattern == Solid) {
        glDisable(GL_LINE_STIPPLE);
        return;
    }
    // The driver makes it 1 to 256.
    glLineStipple(GLint(std::lround(float(m_factor) * sgl::s_pixel_scale)), m_pattern);
    glEnable(GL_LINE_STIPPLE);
}

void sglLineStipple::setPattern(std::uint16_t pattern, int factor) {
    m_pattern = pattern;
    m_factor = std::clamp(factor, 1, 255);
    // Solid lines look the same with any factor, so they share index 0.
    m_index = pattern == Solid ? 0 : UniqueIndex;
}
