/*
 * Sets the size of points, multiplied by the pixel scale only on its way to OpenGL, so print and
 * getSize give the unscaled one.
 */
#include "sgl/state/sglPointSize.h"

#include "sgl/state/sglLineWidth.h"

#include <GL/gl.h>

sglPointSize::sglPointSize(float size) : sglStatelet(sglStateletType::PointSize) { setSize(size); }

void sglPointSize::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "point size = " << m_size << '\n';
}

void sglPointSize::apply(sglStateCache&) const { glPointSize(m_size * sgl::s_pixel_scale); }

void sglPointSize::setSize(float size) {
    // NaN fails the comparison too and becomes 1.
    m_size = size > 0 ? size : 1;
    m_index = m_size == 1 ? 0 : UniqueIndex;
}
