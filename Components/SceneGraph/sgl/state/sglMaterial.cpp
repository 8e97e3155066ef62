/*
 * Keeps the light colours of both sides and sends them to OpenGL. Setters change only the stored
 * values, through changeSides(), and apply() sends them later. It has two ways: a flat line colour
 * and width while lineColorMode is set, otherwise the whole material, which also depends on the
 * polygon styles in the cache.
 */
#include "sgl/state/sglMaterial.h"

#include "sgl/base/sglValueName.h"
#include "sgl/state/sglPolyStyle.h"
#include "sgl/state/sglStateCache.h"

#include <algorithm>

int sglMaterial::lineColorMode = 0;
float sglMaterial::lineWidthFactor = 1;

sglMaterial::sglMaterial() : sglStatelet(sglStateletType::Material, UniqueIndex) {}

void sglMaterial::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    const auto printSide = [&](const Side& side, const char* name) {
        stream << indent << name << " ambient color:  " << side.ambient << '\n'
               << indent << name << " diffuse color:  " << side.diffuse << '\n'
               << indent << name << " specular color: " << side.specular << '\n'
               << indent << name << " emission color: " << side.emission << '\n'
               << indent << name << " shininess: " << side.shininess << '\n'
               << indent << name << " alpha: " << side.diffuse.w << '\n';
    };
    printSide(m_front, "front");
    printSide(m_back, "back ");

    static constexpr sglValueName modes[] = {
        {0, "disabled"},           {GL_AMBIENT, "AMBIENT"},
        {GL_DIFFUSE, "DIFFUSE"},   {GL_SPECULAR, "SPECULAR"},
        {GL_EMISSION, "EMISSION"}, {GL_AMBIENT_AND_DIFFUSE, "AMBIENT_AND_DIFFUSE"}};
    static constexpr sglValueName faces[] = {
        {GL_FRONT, "FRONT"}, {GL_BACK, "BACK"}, {GL_FRONT_AND_BACK, "FRONT_AND_BACK"}};
    stream << indent << "color mode: " << sglNameOf(modes, m_colorMaterialMode) << '\n'
           << indent << "color mode side: " << sglNameOf(faces, m_colorMaterialFace) << '\n';
}

void sglMaterial::apply(sglStateCache& cache) const {
    if (lineColorMode) {
        glColor4fv(lineColor.data());
        glLineWidth(lineWidth * lineWidthFactor);
        return;
    }

    // The front's diffuse colour counts for both sides, and for what is drawn without lights.
    glEnable(GL_COLOR_MATERIAL);
    glColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
    // Colour tracking must be on by now, as this call is what stores the diffuse colour in the
    // material; applySide() doesn't send it. The material keeps it when tracking is switched off
    // below.
    glColor4fv(m_front.diffuse.data());

    using namespace sglStateletType;
    // Takes the style from the cache, so the polygon styles have to be applied before the
    // material.
    const auto drawsLines = [&](int side) {
        return cache.getApplied<sglPolyStyle>(side).getStyle() == sglPolyStyle::eLINE;
    };
    // One side drawn as lines is enough to make both sides track ambient and diffuse, whatever
    // setColorMaterial() chose.
    if (drawsLines(PolyFrontStyle) || drawsLines(PolyBackStyle))
        glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    else if (m_colorMaterialMode)
        glColorMaterial(m_colorMaterialFace, m_colorMaterialMode);
    else
        glDisable(GL_COLOR_MATERIAL);
    // OpenGL ignores a value sent for a colour that is being tracked. With line styles the ambient
    // colours sent here therefore have no effect, and the current colour counts.
    applySide(GL_FRONT, m_front);
    applySide(GL_BACK, m_back);
}

void sglMaterial::applySide(GLenum face, const Side& side) {
    glMaterialfv(face, GL_EMISSION, side.emission.data());
    glMaterialfv(face, GL_AMBIENT, side.ambient.data());
    glMaterialfv(face, GL_SPECULAR, side.specular.data());
    glMaterialf(face, GL_SHININESS, side.shininess);
}

// Runs the change once for each chosen side, so the setters needn't tell faces apart.
template <typename Change>
void sglMaterial::changeSides(GLenum face, Change change) {
    if (face == GL_FRONT || face == GL_FRONT_AND_BACK) change(m_front);
    if (face == GL_BACK || face == GL_FRONT_AND_BACK) change(m_back);
}

// The member pointer picks the colour to change. Its old alpha is read before the assignment:
// setDiffuse(1.5, 0.5, -1) with an alpha of 0.4 gives 1, 0.5, 0, 0.4.
void sglMaterial::setColor(sglVec4f Side::*color, float red, float green, float blue, GLenum face) {
    changeSides(face, [&](Side& side) {
        side.*color = {std::clamp(red, 0.f, 1.f), std::clamp(green, 0.f, 1.f),
                       std::clamp(blue, 0.f, 1.f), (side.*color).w};
    });
}

void sglMaterial::setAmbient(float red, float green, float blue, GLenum face) {
    setColor(&Side::ambient, red, green, blue, face);
}

void sglMaterial::setDiffuse(float red, float green, float blue, GLenum face) {
    setColor(&Side::diffuse, red, green, blue, face);
}

void sglMaterial::setSpecular(float red, float green, float blue, GLenum face) {
    // One channel above 0 is enough: 0.1, 0, 0 becomes full white.
    const float white = red > 0 || green > 0 || blue > 0 ? 1 : 0;
    setColor(&Side::specular, white, white, white, face);
}

void sglMaterial::setEmission(float red, float green, float blue, GLenum face) {
    setColor(&Side::emission, red, green, blue, face);
}

void sglMaterial::setAlpha(float alpha, GLenum face) {
    // Changes the diffuse alpha only; the alphas of the other colours stay.
    changeSides(face, [&](Side& side) { side.diffuse.w = std::clamp(alpha, 0.f, 1.f); });
}

void sglMaterial::setShininess(float shininess, GLenum face) {
    changeSides(face, [&](Side& side) { side.shininess = std::clamp(shininess, 0.f, 128.f); });
}

void sglMaterial::setColorMaterial(GLenum face, GLenum mode) {
    m_colorMaterialFace = face;
    m_colorMaterialMode = mode;
}

int sglMaterial::getTextureCount() const {
    int count = 0;
    // The bound is tested first, so a full array isn't read past its end. Counting stops at the
    // first unused layer: with layers 0 and 2 filled, the result is 1.
    while (count < TEXTURE_MAXCOUNT && !textureLayers[count].name.empty() &&
           textureLayers[count].mapping != 0)
        ++count;
    return count;
}

// Fresh layers have mapping 0, so the count is 0 afterwards.
void sglMaterial::resetTextureLayers() { textureLayers = {}; }
