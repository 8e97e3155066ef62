#pragma once

#include "sgl/sglVec.h"
#include "sgl/texture/sglTexturingStatelet.h"

#include <array>

#include <GL/gl.h>

/// Makes texture coordinates from where a vertex lies and how it faces.
class sglTexGen : public sglTexturingStatelet {
public:
    /// Mode of a coordinate that isn't generated.
    static constexpr int Off = -1;

    sglTexGen();

    void print(std::ostream& stream, const std::string& indent) const override;
    using sglTexturingStatelet::apply;
    void apply(sglStateCache& cache, unsigned unit) const override;

    /// The coordinate is GL_S, GL_T, GL_R or GL_Q, the mode Off, GL_EYE_LINEAR, GL_OBJECT_LINEAR,
    /// GL_SPHERE_MAP, GL_NORMAL_MAP or GL_REFLECTION_MAP; the last two need cube maps.
    void setMode(GLenum coordinate, int mode);
    /// The plane that a linear mode measures the distance from.
    void setPlane(GLenum coordinate, const sglVec4f& plane);

private:
    std::array<int, 4> m_modes{Off, Off, Off, Off};
    std::array<sglVec4f, 4> m_planes{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
};
