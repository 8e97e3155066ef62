#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"

class CLitCameraActor;

/// Gives a camera actor its bound and its place in the scene. It draws nothing: cameras can't be
/// seen.
class CLitDrawCameraActor : public CLitDrawComponent {
public:
    explicit CLitDrawCameraActor(CLitCameraActor* actor);

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawCameraActor); }
    CLitDrawCameraActor* Clone() const override;
    void GetModifiers(CLitModifierList&, bool) override {}
    void computeBound() override;
    bool isValid() const override { return false; }

    /// Not owned; null when the actor has given its node up.
    CLitCameraActor* GetOwner() const { return m_pActor; }
    void SetOwner(CLitCameraActor* actor) { m_pActor = actor; }

private:
    CLitCameraActor* m_pActor;
};
