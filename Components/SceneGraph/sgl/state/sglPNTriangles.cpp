/*
 * Switches ATI's PN triangles on or off and sets how they are interpolated and how finely they are
 * divided. One that is off has index 0, so the state cache takes it as equal to others that are
 * off; one that is on has UniqueIndex and is applied whenever it replaces another statelet.
 */
#include "sgl/state/sglPNTriangles.h"

#include "sgl/sgl.h"

sglPNTriangles::sglPNTriangles(int level, GLenum pointMode, GLenum normalMode, bool on)
    : sglStatelet(sglStateletType::PNTriangles, on ? UniqueIndex : 0),
      m_level(level),
      m_pointMode(pointMode),
      m_normalMode(normalMode),
      m_on(on) {}

void sglPNTriangles::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "Point Interpolation: "
           << (m_pointMode == GL_PN_TRIANGLES_POINT_MODE_LINEAR_ATI ? "eLINEAR" : "eCUBIC") << '\n'
           << indent << "Normal Interpolation: "
           << (m_normalMode == GL_PN_TRIANGLES_NORMAL_MODE_LINEAR_ATI ? "eLINEAR" : "eQUADRATIC")
           << '\n'
           << indent << "Tesselation Level: " << m_level << '\n';
}

void sglPNTriangles::apply(sglStateCache&) const {
    // Leaves OpenGL alone here, since even glDisable raises GL_INVALID_ENUM for a capability that
    // the driver doesn't know.
    if (!sgl::s_pn_triangles) return;
    if (!m_on) {
        glDisable(GL_PN_TRIANGLES_ATI);
        return;
    }
    glEnable(GL_PN_TRIANGLES_ATI);
    sgl::glPNTrianglesiATI(GL_PN_TRIANGLES_POINT_MODE_ATI, m_pointMode);
    sgl::glPNTrianglesiATI(GL_PN_TRIANGLES_NORMAL_MODE_ATI, m_normalMode);
    sgl::glPNTrianglesiATI(GL_PN_TRIANGLES_TESSELATION_LEVEL_ATI, m_level);
}
