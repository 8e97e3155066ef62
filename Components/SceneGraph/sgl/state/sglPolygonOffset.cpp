/*
 * Shifts the depths of polygons by a factor and units, or switches the shift off when both are
 * zero.
 */
#include "sgl/state/sglPolygonOffset.h"

#include <GL/gl.h>

sglPolygonOffset::sglPolygonOffset(float factor, float units)
    : sglStatelet(sglStateletType::PolygonOffset) {
    set(factor, units);
}

void sglPolygonOffset::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    if (m_on)
        stream << indent << "polygon offset: factor = " << m_factor << ", units = " << m_units
               << '\n';
    else
        stream << indent << "polygon offset: disabled\n";
}

void sglPolygonOffset::apply(sglStateCache&) const {
    // When it is off the old values may stay in OpenGL, as they do nothing while the three modes
    // below are disabled.
    if (m_on) glPolygonOffset(m_factor, m_units);
    // OpenGL enables the offset separately for each polygon mode, so all three are switched to
    // make it hold for any style.
    for (GLenum mode : {GL_POLYGON_OFFSET_POINT, GL_POLYGON_OFFSET_LINE, GL_POLYGON_OFFSET_FILL})
        m_on ? glEnable(mode) : glDisable(mode);
}

void sglPolygonOffset::set(float factor, float units) {
    m_factor = factor;
    m_units = units;
    m_on = factor != 0 || units != 0;
    m_index = m_on ? UniqueIndex : 0;
}
