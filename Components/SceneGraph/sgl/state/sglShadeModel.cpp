/*
 * Chooses between flat and smooth shading.
 */
#include "sgl/state/sglShadeModel.h"

sglShadeModel::sglShadeModel(GLenum mode) : sglStatelet(sglStateletType::ShadeModel) {
    setMode(mode);
}

void sglShadeModel::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "shade model: " << (m_mode == GL_FLAT ? "eFLAT" : "eSMOOTH") << '\n';
}

void sglShadeModel::apply(sglStateCache&) const { glShadeModel(m_mode); }

void sglShadeModel::setMode(GLenum mode) {
    m_mode = mode;
    // Flat gives index 1 and any other mode 0, so the state cache skips a change between two
    // statelets of the same mode.
    m_index = mode == GL_FLAT;
}
