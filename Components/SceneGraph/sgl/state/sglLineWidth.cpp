/*
 * Sends the line width, scaled to device pixels, and holds the scale that line stipples use too.
 */
#include "sgl/state/sglLineWidth.h"

#include <GL/gl.h>

float sgl::s_pixel_scale = 1;

sglLineWidth::sglLineWidth(float width) : sglStatelet(sglStateletType::LineWidth) {
    setWidth(width);
}

void sglLineWidth::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "line width = " << m_width << '\n';
}

void sglLineWidth::apply(sglStateCache&) const { glLineWidth(m_width * sgl::s_pixel_scale); }

void sglLineWidth::setWidth(float width) {
    // Written so that NaN becomes 1 as well.
    m_width = width > 0 ? width : 1;
    // Compares the width before scaling.
    m_index = m_width == 1 ? 0 : UniqueIndex;
}
