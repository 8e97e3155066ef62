/*
 * Turns the chosen cull mode into OpenGL's cull face and its switch; the mode itself is the index.
 */
#include "sgl/state/sglCullMode.h"

#include "sgl/base/sglValueName.h"

#include <GL/gl.h>

sglCullMode::sglCullMode(Mode mode) : sglStatelet(sglStateletType::CullMode) { setMode(mode); }

void sglCullMode::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName names[] = {
        {eBACK, "eBACK"}, {eOFF, "eOFF"}, {eFRONT, "eFRONT"}, {eFRONT_AND_BACK, "eFRONT_AND_BACK"}};
    stream << indent << "cull mode = " << sglNameOf(names, m_mode) << '\n';
}

void sglCullMode::apply(sglStateCache&) const {
    switch (m_mode) {
    // Returns before the glEnable() at the end, which the three culling modes share.
    case eOFF:
        glDisable(GL_CULL_FACE);
        return;
    case eBACK:
        glCullFace(GL_BACK);
        break;
    case eFRONT:
        glCullFace(GL_FRONT);
        break;
    case eFRONT_AND_BACK:
        glCullFace(GL_FRONT_AND_BACK);
        break;
    // A value outside the enum leaves OpenGL's culling as it was.
    default:
        return;
    }
    glEnable(GL_CULL_FACE);
}

void sglCullMode::setMode(Mode mode) {
    m_mode = mode;
    // eBACK gives 0 and eFRONT_AND_BACK gives 3.
    m_index = mode;
}
