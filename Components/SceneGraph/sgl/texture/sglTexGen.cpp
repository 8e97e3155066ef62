/*
 * Controls, for each of the coordinates S, T, R and Q, whether OpenGL generates it and from what.
 * The setters turn the coordinate's enum into a place from 0 to 3 in the arrays of modes and
 * planes, and apply turns that place back into enums. Nothing reaches OpenGL before apply.
 */
#include "sgl/texture/sglTexGen.h"

#include "sgl/base/sglValueName.h"
#include "sgl/sgl.h"

#include <algorithm>

namespace {

// GL_S to GL_Q follow each other, as do the switches of their generation.
int placeOf(GLenum coordinate) {
    // GL_T gives 1 and GL_Q gives 3. Any other value gives -1, on which the setters do nothing.
    return coordinate >= GL_S && coordinate <= GL_Q ? int(coordinate - GL_S) : -1;
}

} // namespace

sglTexGen::sglTexGen() : sglTexturingStatelet(sglStateletType::TexGen) {}

void sglTexGen::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName modes[] = {
        {unsigned(Off), "disabled"},          {GL_EYE_LINEAR, "eEYE_LINEAR"},
        {GL_OBJECT_LINEAR, "eOBJECT_LINEAR"}, {GL_SPHERE_MAP, "eSPHERE_MAP"},
        {GL_NORMAL_MAP, "eNORMAL_MAP"},       {GL_REFLECTION_MAP, "eREFLECTION_MAP"}};
    for (int i = 0; i < 4; ++i) {
        stream << indent << "STRQ"[i] << " coord: " << sglNameOf(modes, m_modes[i]) << '\n';
        if (m_modes[i] == GL_EYE_LINEAR || m_modes[i] == GL_OBJECT_LINEAR)
            stream << indent << "    plane: " << m_planes[i] << '\n';
    }
}

void sglTexGen::apply(sglStateCache&, unsigned unit) const {
    selectUnit(unit);
    for (int i = 0; i < 4; ++i) {
        const GLenum coordinate = GL_S + i;
        const GLenum generation = GL_TEXTURE_GEN_S + i;
        switch (m_modes[i]) {
        case Off:
            // The switch must be turned off explicitly, since an earlier statelet may have left it
            // on in this unit.
            glDisable(generation);
            break;
        case GL_EYE_LINEAR:
        case GL_OBJECT_LINEAR:
            glTexGeni(coordinate, GL_TEXTURE_GEN_MODE, m_modes[i]);
            // OpenGL transforms an eye plane by the inverse of the modelview matrix current at
            // this call, so the result depends on when apply runs. An object plane is taken as it
            // is.
            glTexGenfv(coordinate, m_modes[i] == GL_EYE_LINEAR ? GL_EYE_PLANE : GL_OBJECT_PLANE,
                       m_planes[i].data());
            glEnable(generation);
            break;
        case GL_SPHERE_MAP:
        case GL_NORMAL_MAP:
        case GL_REFLECTION_MAP:
            glTexGeni(coordinate, GL_TEXTURE_GEN_MODE, m_modes[i]);
            glEnable(generation);
            break;
        }
    }
}

void sglTexGen::setMode(GLenum coordinate, int mode) {
    const int place = placeOf(coordinate);
    if (place < 0) return;
    const bool needsCubeMap = mode == GL_NORMAL_MAP || mode == GL_REFLECTION_MAP;
    m_modes[place] = needsCubeMap && !sgl::s_cube_map ? Off : mode;
    // Objects with all four coordinates off do the same whatever their planes, so they share index
    // 0. One generated coordinate is enough to make the object unique.
    const bool off = std::all_of(m_modes.begin(), m_modes.end(), [](int m) { return m == Off; });
    m_index = off ? 0 : UniqueIndex;
}

void sglTexGen::setPlane(GLenum coordinate, const sglVec4f& plane) {
    if (const int place = placeOf(coordinate); place >= 0) m_planes[place] = plane;
}
