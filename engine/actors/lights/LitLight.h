#pragma once

#include "engine/actors/lights/LitDrawLight.h"
#include "engine/render/renderer/LitILight.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/drawn/LitDragTransaction.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"

#include <numbers>

template <class Owner>
class LitPropertyTable;

/// A light of the document: a spot, a bulb or a sun. It stands at its source handle and looks at
/// its target handle along its Z axis; both may ride on parts. Viewports use such lights in the
/// lighting mode "of the document", and look for them anew in every frame.
class CLitLight : public CLitActor, public CLitTreeCtrlViz, public LitILight {
public:
    enum Handle : std::int32_t {
        SOURCE = 1000,
        TARGET = 1001,
        /// On the rim of a spot's cone; never saved.
        CUT_OFF = 1002
    };
    /// Half the opening of the widest spot, in radians.
    static constexpr float MAX_CUT_OFF = std::numbers::pi_v<float> / 4;

    explicit CLitLight(CLitVornic* core);
    ~CLitLight() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitLight); }
    CLitLight* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_ANNOTATION | LIT_KIND_LIGHT; }
    bool IsInSceneBound() const override { return false; }

    /// It holds the light's settings. Null without a geode, or when that holds something else.
    CLitDrawLight* GetDrawLight() const;
    sglLight* GetSceneLight() const override { return m_light.get(); }
    void SetGeode(sglNode* node) override;
    /// Its drawable has render states of its own.
    void UpdateRenderStates(const CLitMaterial&, unsigned = 0) override {}

    /// The intensity is kept while it is off. Whoever switches on a light without any gives it the
    /// last one that it had.
    void SetOn(bool on);
    void SetIntensity(float intensity);
    void SetCutOff(float radians);
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;

    /// Placement
    /// @{
    /// The handles follow.
    void SetLocation(CLitPropLocation* property) override;
    void AppendAnchorModifiers(CLitModifierList& list) override;
    void MoveAnchor(CLitPropAnchor* property) override;
    void UpdateFromAnchors() override;
    void ApplyPendingChanges() override;
    void FollowAnchorOwner(CLitKAssyGroup& owner) override;
    using CLitActor::OnLocationChanged;
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;
    /// @}

    /// Handles, which only authors see. Unless Alt is held they come to lie on the part under the
    /// pointer, and the target is attached to it.
    /// @{
    void DrawAnchors(CLitDC* dc) override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// @}

private:
    static const LitPropertyTable<CLitLight>& GetProperties();
    sglVec3f GetHandlePoint(Handle handle) const;
    /// Gives the scene graph's light the settings and the place; a new type makes a new one.
    void UpdateSceneLight();
    void ShowDragPrompt(std::int32_t handle) const;
    void DropOnPart(CLitAnchor& handle);
    void SetCutOffFromHandle(const sglVec3f& point);

    sglRef<sglLight> m_light;
    LitObservedGroups m_observed{*this};
    LitDragTransaction m_drag{*this};
    /// The last one above 0.
    float m_fLastIntensity = 1;
    float m_fCutOff = MAX_CUT_OFF;
    /// How fast a spot fades towards the rim of its cone.
    float m_fExponent = 3;
    /// From the cone's axis to the cut-off handle, in the light's XY plane.
    sglVec3f m_handleDirection{1, 0, 0};
};
