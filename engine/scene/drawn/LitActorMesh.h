#pragma once

#include "engine/scene/actor/LitActor.h"
#include "Fennix/values/LitColor.h"

/// How a mesh is drawn while the viewport draws each object as it is told ("Actor.Rendering").
enum LitMeshRendering : std::int32_t {
    LIT_RENDERING_SMOOTH = 0,
    LIT_RENDERING_SMOOTH_OUTLINE = 1,
    LIT_RENDERING_TECHNICAL = 2,
    LIT_RENDERING_FLAT_TECHNICAL = 3,
    /// Only depth, so that nothing but the outline is seen.
    LIT_RENDERING_SILHOUETTE = 4
};

/// A hidden property that documents keep at rest: which picture and reflections came with the shape
/// that replaced the part's own. A part that has others by now was given them itself.
constexpr QStringView LIT_COVER_OF_SHAPE = u"Actor.CoverOfShape";

/// A tessellated part of the product: adds shine, reflections, a rendering style, the hatching of
/// its sections and the length of pipes to what all actors have.
class CLitActorMesh : public CLitActor {
public:
    explicit CLitActorMesh(CLitVornic* core);
    CLitActorMesh(const CLitActorMesh& other);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorMesh); }
    CLitActorMesh* Clone() const override;

    std::uint32_t GetKinds() const override { return LIT_KIND_MESH; }
    bool IsOrdinaryActor() const override { return true; }

    /// Modifiers
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    /// Null for a property that meshes don't have, or, without `all`, that doesn't apply now.
    virtual LitRef<CLitIModifier> MakeModifierForId(std::int32_t id, bool all);
    bool PrefersModifierLookup() const override { return true; }
    LitRef<CLitIModifier> MakeEmissionModifier();
    LitRef<CLitIModifier> MakeShininessModifier();
    LitRef<CLitIModifier> MakeOutlineWidthModifier();
    LitRef<CLitIModifier> MakeOutlineColorModifier();
    LitRef<CLitIModifier> MakeOutlineAngleModifier();
    LitRef<CLitIModifier> MakeHatchPlaneModifier();
    LitRef<CLitIModifier> MakeHatchColorModifier();
    LitRef<CLitIModifier> MakeHatchThicknessModifier();
    LitRef<CLitIModifier> MakeHatchAngleModifier();
    LitRef<CLitIModifier> MakeLayerOpacityModifier();
    LitRef<CLitIModifier> MakeEnvEffectModifier();
    LitRef<CLitIModifier> MakeRenderingModifier();
    /// @}

    /// Setters of the properties; null is ignored
    /// @{
    virtual void SetEmission(CLitPropNumerical<float>* property);
    virtual void SetShininess(CLitPropNumerical<float>* property);
    using CLitActor::SetOutlineWidth;
    virtual void SetOutlineWidth(CLitPropNumerical<float>* property);
    using CLitActor::SetOutlineColor;
    virtual void SetOutlineColor(CLitPropColor* property);
    using CLitActor::SetOutlineAngle;
    /// Outlines anew; the actors that share the geometry follow.
    virtual void SetOutlineAngle(CLitPropNumerical<float>* property);
    virtual void SetHatchPlane(CLitPropNumerical<std::uint32_t>* property);
    virtual void SetHatchColor(CLitPropColor* property);
    virtual void SetHatchThickness(CLitPropUChar* property);
    virtual void SetHatchAngle(CLitPropNumerical<std::uint32_t>* property);
    virtual void SetLayerOpacity(CLitPropUChar* property);
    virtual void SetEnvEffect(CLitPropEnum* property);
    virtual void SetRenderingFromProperty(CLitPropEnum* property);
    /// @}

    /// What it shows of its surroundings (LitEnvEffect).
    std::int32_t GetEnvEffect() const override { return m_eEnvEffect; }
    void SetPriority(std::int32_t priority) override { StorePriority(priority); }
    std::uint8_t GetLayerOpacity() const { return m_byLayerOpacity; }

    /// Rendering style (LitMeshRendering), seen in the custom render mode only
    /// @{
    std::int32_t GetRendering() const { return m_eRendering; }
    bool HasOutlinedRendering() const { return m_eRendering > 0 && m_eRendering <= 4; }
    void ApplyRendering(std::int32_t style);
    void SetLightingEnabled(bool on);
    /// Off, the mesh only writes depth.
    void SetColorWritesEnabled(bool on);
    /// @}

    /// Hatching of sections. What keeps its first value is left to the cutting plane.
    /// @{
    static constexpr std::uint32_t FIRST_HATCH_PLANE = 1;
    static constexpr std::uint8_t FIRST_HATCH_THICKNESS = 1;
    static inline const CLitColor FIRST_HATCH_COLOR{0, 0, 0, 255};
    /// Lines; 0 to 500.
    std::uint32_t GetHatchPlane() const { return m_nHatchPlane; }
    const CLitColor& GetHatchColor() const { return m_clrHatch; }
    std::uint8_t GetHatchThickness() const { return m_byHatchThickness; }
    /// In degrees.
    std::uint32_t GetHatchAngle() const { return m_nHatchAngle; }
    /// A cutting plane of the document hatches each object in its own way.
    bool IsHatchByActorInUse() const;
    /// @}

    /// Along the axis of a pipe; -1 and false for other meshes
    /// @{
    float GetCurveLength() const override;
    bool GetCurveMidPoint(sglVec3f& point) const override;
    /// @}

private:
    void KeepEffectPicture();
    void BringPictureBack();
    void ChangeMaterial(float CLitMaterial::*member, float value);
    bool IsLastToChangeAngle() const;

    CLitColor m_clrHatch = FIRST_HATCH_COLOR;
    std::int32_t m_eEnvEffect = 0;
    std::int32_t m_eRendering = LIT_RENDERING_SMOOTH;
    std::uint32_t m_nHatchPlane = FIRST_HATCH_PLANE;
    std::uint32_t m_nHatchAngle = 0;
    std::uint8_t m_byLayerOpacity = 128;
    std::uint8_t m_byHatchThickness = FIRST_HATCH_THICKNESS;
};
