#pragma once

#include "sgl/sglVec.h"
#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// Fades what is far away into a colour.
class sglFog : public sglStatelet {
public:
    /// Mode 0 is no fog; start and end count for GL_LINEAR, the density for GL_EXP and GL_EXP2.
    explicit sglFog(GLenum mode = 0, float start = 0, float end = 1, float density = 1,
                    GLenum distanceMode = GL_EYE_PLANE_ABSOLUTE_NV, const sglVec4f& color = {});

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

private:
    GLenum m_mode;
    float m_start;
    float m_end;
    float m_density;
    GLenum m_distanceMode;
    sglVec4f m_color;
};
