#pragma once

#include "engine/scene/drawn/LitPub.h"

class CLitDrawPoint;

/// A single point of the model, shown by a marker and picked in front of everything else.
class CLitActorPoint : public CLitPub {
public:
    explicit CLitActorPoint(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorPoint); }
    CLitActorPoint* Clone() const override;
    std::uint32_t GetKinds() const override { return CLitPub::GetKinds() | LIT_KIND_POINT; }
    float GetPickBias() const override { return -11000.0f; }

    /// Null until the actor has its geode.
    CLitDrawPoint* GetDrawPoint() const;

    /// The marker has its own colours, and neither material nor outline.
    /// @{
    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    void SetColor(CLitPropColor* property) override;
    using CLitPub::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;
    LitRef<CLitIModifier> MakeColorModifier() override;
    LitRef<CLitIModifier> MakeAlphaModifier() override;
    void UpdateRenderStates(const CLitMaterial&, unsigned = 0) override {}
    void BuildRepresentation(std::int32_t) override {}
    /// @}

    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
};
