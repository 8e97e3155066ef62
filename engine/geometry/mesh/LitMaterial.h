#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/values/LitColor.h"

class sglMaterial;

/// Everything that a material of the scene graph says: colours, lines, textures.
void CopySglMaterial(const sglMaterial& source, sglMaterial& target);

/// Colour and shine of an actor or drawable. A value: whoever asks an actor gets a copy, and hands
/// it back changed.
class CLitMaterial : public CLitObject {
public:
    CLitMaterial() = default;
    explicit CLitMaterial(const CLitColor& diffuse) : m_diffuse(diffuse) {}
    /// From the front face.
    explicit CLitMaterial(const sglMaterial& material) { SetFromSgl(material); }

    std::size_t GetObjectSize() const override { return sizeof(CLitMaterial); }
    CLitMaterial* Clone() const override { return new CLitMaterial(*this); }

    bool IsEqual(const CLitMaterial& other) const;
    bool operator==(const CLitMaterial& other) const { return IsEqual(other); }

    CLitMaterial& SetFromSgl(const sglMaterial& material);
    /// Both faces; ambient and specular colours stay.
    void ApplyTo(sglMaterial& material) const;

    /// Makes the diffuse colour OpenGL's current one; the caller pops the GL_CURRENT_BIT attributes
    /// after drawing.
    void PushColor() const;

    /// One colour for the whole object. An undefined one leaves each drawable the colour it has.
    bool HasOneColor() const { return m_diffuse.m_bDefined; }
    void SetOneColor(bool on) { m_diffuse.m_bDefined = on; }

    /// Its alpha is the opacity.
    CLitColor m_diffuse;
    /// Of silhouettes and edges.
    CLitColor m_lineColor{0, 0, 0, 255};
    /// In pixels.
    float m_fLineWidth = 1.5f;
    /// Emission is the diffuse colour times this.
    float m_fEmission = 0.0f;
    /// 0 to 128
    float m_fShininess = 30.0f;
};
