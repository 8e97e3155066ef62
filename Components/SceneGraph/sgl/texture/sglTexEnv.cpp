/*
 * Holds the texture environment of one unit and sends it to OpenGL. The setters only store values;
 * those for the mode, the LOD bias and the coordinate replacement also recompute the index that
 * tells which objects are interchangeable. setMode replaces modes that the driver lacks, so apply
 * can send the stored mode without asking again.
 */
#include "sgl/texture/sglTexEnv.h"

#include "sgl/base/sglValueName.h"
#include "sgl/sgl.h"

sglTexEnv::sglTexEnv() : sglTexturingStatelet(sglStateletType::TexEnv) {
    // Gives GL_BUMP_ENVMAP_ATI a rotation to send even if setBump is never called.
    if (sgl::s_envmap_bumpmap) m_bumpRotation = sgl::s_bump_matrix;
}

void sglTexEnv::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName modes[] = {
        {GL_MODULATE, "eMODULATE"},   {GL_DECAL, "eDECAL"}, {GL_REPLACE, "eREPLACE"},
        {GL_BLEND, "eBLEND"},         {GL_ADD, "eADD"},     {GL_COMBINE, "eCOMBINE"},
        {GL_BUMP_ENVMAP_ATI, "eEMBM"}};
    stream << indent << "mode: " << sglNameOf(modes, m_mode) << '\n';
    if (m_mode == GL_BLEND || m_mode == GL_COMBINE)
        stream << indent << "blend color: " << m_blendColor << '\n';
    if (m_mode == GL_COMBINE) {
        stream << indent << "combiner params: ";
        if (m_combiner) {
            stream << '\n';
            m_combiner->print(stream, indent);
        } else {
            stream << "NULL\n";
        }
    }
    if (m_mode == GL_BUMP_ENVMAP_ATI)
        stream << indent << "target: " << m_bumpTarget << '\n'
               << indent << "rot matrix: " << static_cast<const void*>(m_bumpRotation.data())
               << '\n';
    if (sgl::s_texture_lod_bias) stream << indent << "LOD bias: " << m_levelOfDetailBias << '\n';
    if (sgl::s_point_sprite)
        stream << indent << "Coord Replace: : " << sglNameOf(m_coordinateReplace) << '\n';
}

void sglTexEnv::apply(sglStateCache&, unsigned unit) const {
    // Has to come first, because glTexEnv acts on the active unit.
    selectUnit(unit);
    if (m_mode == GL_COMBINE && m_combiner) {
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_COMBINE);
        glTexEnvfv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_COLOR, m_blendColor.data());
        m_combiner->apply();
    } else if (m_mode == GL_COMBINE) {
        // Without parameters GL_COMBINE would run with whatever an earlier combiner left in this
        // unit.
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    } else if (m_mode == GL_BUMP_ENVMAP_ATI) {
        // Bump mapping isn't an environment mode to OpenGL but a function of GL_COMBINE, so the
        // mode takes two calls. A target of 1 then names GL_TEXTURE1.
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_COMBINE);
        glTexEnvi(GL_TEXTURE_ENV, GL_COMBINE_RGB, GL_BUMP_ENVMAP_ATI);
        glTexEnvi(GL_TEXTURE_ENV, GL_BUMP_TARGET_ATI, GL_TEXTURE0 + m_bumpTarget);
        sgl::glTexBumpParameterfvATI(GL_BUMP_ROT_MATRIX_ATI, m_bumpRotation.data());
    } else {
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, m_mode);
        if (m_mode == GL_BLEND)
            glTexEnvfv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_COLOR, m_blendColor.data());
    }
    // Sent in every mode, even when 0, since the unit would otherwise keep the bias of the texture
    // environment applied before.
    if (sgl::s_texture_lod_bias)
        glTexEnvf(GL_TEXTURE_FILTER_CONTROL, GL_TEXTURE_LOD_BIAS, m_levelOfDetailBias);
    if (sgl::s_point_sprite) glTexEnvi(GL_POINT_SPRITE, GL_COORD_REPLACE, m_coordinateReplace);
}

void sglTexEnv::setMode(GLenum mode) {
    const bool supported = mode == GL_ADD               ? sgl::s_texenv_add
                           : mode == GL_COMBINE         ? sgl::s_texenv_combine
                           : mode == GL_BUMP_ENVMAP_ATI ? sgl::s_envmap_bumpmap
                                                        : true;
    m_mode = supported ? mode : GL_MODULATE;
    updateIndex();
}

void sglTexEnv::setLevelOfDetailBias(float bias) {
    m_levelOfDetailBias = bias;
    updateIndex();
}

void sglTexEnv::setCoordinateReplace(bool replace) {
    m_coordinateReplace = replace;
    updateIndex();
}

// The driver reads a 2x2 matrix through the bare pointer, so the rotation needs at least four
// floats. The index needs no update, as the bump mode is unique anyway.
void sglTexEnv::setBump(unsigned targetUnit, std::vector<float> rotation) {
    m_bumpTarget = targetUnit;
    m_bumpRotation = std::move(rotation);
}

void sglTexEnv::updateIndex() {
    // The place of a mode is its index; the others have colours and functions of their own.
    static constexpr sglValueName modes[] = {
        {GL_MODULATE, ""}, {GL_DECAL, ""}, {GL_REPLACE, ""}, {GL_ADD, ""}};
    // The index says nothing of bias or coordinate replacement, so either makes the object unique.
    // GL_REPLACE alone gives 2; with a bias of 0.5 it gives UniqueIndex, as GL_BLEND does without
    // one.
    const bool plain = m_levelOfDetailBias == 0 && !m_coordinateReplace;
    m_index = plain ? sglPlaceOf(modes, m_mode, UniqueIndex) : UniqueIndex;
}
