#include "engine/geometry/mesh/LitMaterial.h"

#include "engine/geometry/mesh/LitToColor.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>

namespace {

float GetEmissionFactor(const sglVec4f& emission, const sglVec4f& diffuse) {
    constexpr float LEAST = 0.5f / 255; // less is black in CLitColor
    if (diffuse.x >= LEAST) return emission.x / diffuse.x;
    if (diffuse.y >= LEAST) return emission.y / diffuse.y;
    if (diffuse.z >= LEAST) return emission.z / diffuse.z;
    return 0;
}

} // namespace

void CopySglMaterial(const sglMaterial& source, sglMaterial& target) {
    for (const GLenum face : {GL_BACK, GL_FRONT}) {
        const auto set = [&](auto setter, const sglVec4f& color) {
            (target.*setter)(color.x, color.y, color.z, face);
        };
        set(&sglMaterial::setAmbient, source.getAmbient(face));
        set(&sglMaterial::setSpecular, source.getSpecular(face));
        set(&sglMaterial::setDiffuse, source.getDiffuse(face));
        set(&sglMaterial::setEmission, source.getEmission(face));
        target.setShininess(source.getShininess(face), face);
        target.setAlpha(source.getAlpha(face), face);
    }
    target.lineColor = source.lineColor;
    target.lineWidth = source.lineWidth;
    target.litByProgram = source.litByProgram;
    target.textureLayers = source.textureLayers;
    target.setColorMaterial(source.getColorMaterialFace(), source.getColorMaterialMode());
}

bool CLitMaterial::IsEqual(const CLitMaterial& other) const {
    return m_diffuse == other.m_diffuse && m_lineColor == other.m_lineColor &&
           m_fLineWidth == other.m_fLineWidth && m_fShininess == other.m_fShininess &&
           m_fEmission == other.m_fEmission;
}

CLitMaterial& CLitMaterial::SetFromSgl(const sglMaterial& material) {
    m_diffuse = LitToColor(material.getDiffuse());
    m_lineColor = LitToColor(material.lineColor);
    m_fLineWidth = material.lineWidth;
    m_fShininess = material.getShininess();
    m_fEmission = GetEmissionFactor(material.getEmission(), material.getDiffuse());
    return *this;
}

// The colour in the shade goes along with the one in the light. The colour that OpenGL takes when
// there is none suits every surface.
static void RecolorShade(sglMaterial& material, const sglVec3f& diffuse) {
    static const sglVec4f s_neutral = sglMaterial().getAmbient();
    constexpr float MOST = 0.25f; // more would hide the shape of a light surface
    const auto brightest = [](const sglVec4f& color) {
        return std::max({color.x, color.y, color.z});
    };
    for (const GLenum face : {GL_FRONT, GL_BACK}) {
        const sglVec4f &ambient = material.getAmbient(face), &former = material.getDiffuse(face);
        if (ambient.xyz() == s_neutral.xyz() || brightest(former) == 0) continue;
        const sglVec3f shade = diffuse * std::min(brightest(ambient) / brightest(former), MOST);
        material.setAmbient(shade.x, shade.y, shade.z, face);
    }
}

// What glows in another colour than its surface goes on to do so, stronger or weaker. The diffuse
// colour is the one that the material has already.
static void ChangeGlow(sglMaterial& material, float factor) {
    const sglVec4f& diffuse = material.getDiffuse();
    const float former = GetEmissionFactor(material.getEmission(), diffuse);
    // A glow that has no part of the surface's colour can't be measured by it, and stays.
    if (former == 0 && (factor == 0 || material.getEmission().xyz() != sglVec3f())) return;
    for (const GLenum face : {GL_FRONT, GL_BACK}) {
        const sglVec3f glow = former == 0 ? diffuse.xyz() * factor
                                          : material.getEmission(face).xyz() * (factor / former);
        material.setEmission(glow.x, glow.y, glow.z, face);
    }
}

void CLitMaterial::ApplyTo(sglMaterial& material) const {
    constexpr GLenum BOTH = GL_FRONT_AND_BACK;
    // A surface that is made to shine has highlights.
    if (m_fShininess != material.getShininess()) material.setSpecular(1, 1, 1, BOTH);
    const float red = m_diffuse.m_nRed / 255.0f;
    const float green = m_diffuse.m_nGreen / 255.0f;
    const float blue = m_diffuse.m_nBlue / 255.0f;
    const bool isRecolored = !m_diffuse.IsEqualRGB(LitToColor(material.getDiffuse()));
    if (isRecolored) RecolorShade(material, {red, green, blue});
    material.setDiffuse(red, green, blue, BOTH);
    material.lineColor = {m_lineColor.m_nRed / 255.0f, m_lineColor.m_nGreen / 255.0f,
                          m_lineColor.m_nBlue / 255.0f, m_lineColor.m_nAlpha / 255.0f};
    material.lineWidth = m_fLineWidth;
    material.setAlpha(m_diffuse.m_nAlpha / 255.0f, BOTH);
    material.setShininess(m_fShininess, BOTH);
    if (isRecolored)
        material.setEmission(red * m_fEmission, green * m_fEmission, blue * m_fEmission, BOTH);
    else
        ChangeGlow(material, m_fEmission);
}

void CLitMaterial::PushColor() const {
    glPushAttrib(GL_CURRENT_BIT);
    glColor4ub(m_diffuse.m_nRed, m_diffuse.m_nGreen, m_diffuse.m_nBlue, m_diffuse.m_nAlpha);
}
