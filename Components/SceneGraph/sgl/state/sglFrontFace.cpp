/*
 * Tells OpenGL which winding is the front, either a chosen one or clockwise for good.
 */
#include "sgl/state/sglFrontFace.h"

sglFrontFace::sglFrontFace(GLenum winding) : sglStatelet(sglStateletType::FrontFace) {
    setWinding(winding);
}

void sglFrontFace::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "front face winding: " << (m_winding == GL_CCW ? "eCCW" : "eCW") << '\n';
}

void sglFrontFace::apply(sglStateCache&) const { glFrontFace(m_winding); }

void sglFrontFace::setWinding(GLenum winding) {
    m_winding = winding;
    // Clockwise is 1, the same index that sglFrontFaceCW passes to the base class.
    m_index = winding == GL_CW;
}

void sglFrontFaceCW::apply(sglStateCache&) const { glFrontFace(GL_CW); }
