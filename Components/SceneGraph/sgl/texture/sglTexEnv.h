#pragma once

#include "sgl/sglVec.h"
#include "sgl/texture/sglTexEnvCombiner.h"
#include "sgl/texture/sglTexturingStatelet.h"

#include <vector>

/// How a texture combines with the colour under it.
class sglTexEnv : public sglTexturingStatelet {
public:
    sglTexEnv();

    void print(std::ostream& stream, const std::string& indent) const override;
    using sglTexturingStatelet::apply;
    void apply(sglStateCache& cache, unsigned unit) const override;

    GLenum getMode() const { return m_mode; }
    /// GL_ADD, GL_COMBINE and GL_BUMP_ENVMAP_ATI become GL_MODULATE where the driver lacks them.
    void setMode(GLenum mode);

    /// For GL_BLEND and GL_COMBINE.
    void setBlendColor(const sglVec4f& color) { m_blendColor = color; }

    /// Above 0 smaller mipmaps are taken earlier.
    void setLevelOfDetailBias(float bias);
    /// Gives every point sprite the whole texture.
    void setCoordinateReplace(bool replace);
    /// Parameters of GL_COMBINE; without them it modulates.
    void setCombiner(sglRef<sglTexEnvCombiner> combiner) { m_combiner = std::move(combiner); }
    /// For GL_BUMP_ENVMAP_ATI: the unit whose coordinates the bump map moves, and the rotation.
    void setBump(unsigned targetUnit, std::vector<float> rotation);

private:
    void updateIndex();

    GLenum m_mode = GL_MODULATE;
    sglVec4f m_blendColor;
    float m_levelOfDetailBias = 0;
    bool m_coordinateReplace = false;
    sglRef<sglTexEnvCombiner> m_combiner;
    unsigned m_bumpTarget = 0;
    std::vector<float> m_bumpRotation;
};
