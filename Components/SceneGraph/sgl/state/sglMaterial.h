#pragma once

#include "sgl/sglMatrix.h"
#include "sgl/state/sglStatelet.h"

#include <array>
#include <string>

#include <GL/gl.h>

/// How a surface answers light, on its front and its back.
///
/// Faces are GL_FRONT, GL_BACK or GL_FRONT_AND_BACK; a setter ignores any other. Colours are red,
/// green, blue and alpha from 0 to 1. The alpha of a face is that of its diffuse colour.
class sglMaterial : public sglStatelet {
public:
    static constexpr int TEXTURE_MAXCOUNT = 4;

    /// A texture that came with the geometry. The engine makes statelets of it; here it is only
    /// kept.
    struct TextureLayer {
        std::string name; ///< path of the image
        int mapping = 0;  ///< 0 for no layer, 1 for generated coordinates
        sglMatrixf matrix;
        bool alphaTest = false;
        int mode = GL_BLEND; ///< of the texture environment
        int wrap = 0;        ///< 0 repeats, 1 clamps
        bool transparent = false;
    };

    sglMaterial();

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }
    const sglVec4f& getAmbient(GLenum face = GL_FRONT) const { return side(face).ambient; }
    const sglVec4f& getDiffuse(GLenum face = GL_FRONT) const { return side(face).diffuse; }
    const sglVec4f& getSpecular(GLenum face = GL_FRONT) const { return side(face).specular; }
    const sglVec4f& getEmission(GLenum face = GL_FRONT) const { return side(face).emission; }
    float getAlpha(GLenum face = GL_FRONT) const { return side(face).diffuse.w; }
    float getShininess(GLenum face = GL_FRONT) const { return side(face).shininess; }

    /// The colours are clamped to 0..1; their alphas stay.
    void setAmbient(float red, float green, float blue, GLenum face);
    void setDiffuse(float red, float green, float blue, GLenum face);
    /// Highlights are white, or not there when the colour is black.
    void setSpecular(float red, float green, float blue, GLenum face);
    void setEmission(float red, float green, float blue, GLenum face);
    void setAlpha(float alpha, GLenum face);
    /// Clamped to 0..128.
    void setShininess(float shininess, GLenum face);

    /// Which colour the colours of vertices replace; mode 0 for none.
    void setColorMaterial(GLenum face, GLenum mode);
    GLenum getColorMaterialFace() const { return m_colorMaterialFace; }
    GLenum getColorMaterialMode() const { return m_colorMaterialMode; }

    /// Number of leading layers in use.
    int getTextureCount() const;
    void resetTextureLayers();

    /// For the pass that draws the scene once more as lines.
    sglVec4f lineColor{0, 0, 0, 1};
    float lineWidth = 1;

    /// Lighting shaders may light it in place of OpenGL.
    bool litByProgram = false;
    std::array<TextureLayer, TEXTURE_MAXCOUNT> textureLayers;

    /// 1: materials apply only their line colour and width.
    static int lineColorMode;
    /// Multiplies their width then.
    static float lineWidthFactor;

private:
    struct Side {
        sglVec4f ambient{0.2f, 0.2f, 0.2f, 1};
        sglVec4f diffuse{0.8f, 0.8f, 0.8f, 1};
        sglVec4f specular{0, 0, 0, 1};
        sglVec4f emission{0, 0, 0, 1};
        float shininess = 30;
    };

    const Side& side(GLenum face) const { return face == GL_BACK ? m_back : m_front; }
    template <typename Change>
    void changeSides(GLenum face, Change change);
    void setColor(sglVec4f Side::*color, float red, float green, float blue, GLenum face);
    static void applySide(GLenum face, const Side& side);

    Side m_front;
    Side m_back;
    GLenum m_colorMaterialMode = 0;
    GLenum m_colorMaterialFace = GL_FRONT_AND_BACK;
};
