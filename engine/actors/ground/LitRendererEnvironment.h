/*
 * Puts one document's ground behind the environment interface, so that callers can query and
 * change its grid, shadows, reflection, texture and opacity without handling the ground actor
 * themselves. The reference to the ground is fixed at construction and held until the environment
 * goes.
 */
#pragma once

#include "engine/document/scenemanager/LitIEnvironment.h"
#include "Fennix/object/LitRef.h"

class CLitVornic;

/// Owns a document's ground; the scene manager and the renderers reach it through this.
class CLitRendererEnvironment : public CLitIEnvironment {
public:
    explicit CLitRendererEnvironment(CLitVornic& core);
    ~CLitRendererEnvironment() override;

    CLitActorGround* GetGround() const override { return m_ground.get(); }
    CLitObject* GetGroundObject() const override;
    bool IsGroundVisible() const override;
    CLitFrame GetGroundFrame() const override;
    /// The point is given in the ground's vertical frame.
    bool FitGround(float size, const sglVec3f& point) override;
    void DrawGround() override;

    bool IsGroundGridOn() const override;
    void SetGroundGrid(bool on) override;
    bool AreGroundShadowsOn() const override;
    void SetGroundShadows(bool on) override;
    std::uint32_t GetGroundShadowPasses() const override;
    void SetGroundShadowPasses(std::uint32_t passes) override;
    bool IsGroundReflectOn() const override;
    void SetGroundReflect(bool on) override;
    float GetGroundReflectOpacity() const override;
    void SetGroundReflectOpacity(float opacity) override;
    bool IsGroundReflectBlurOn() const override;
    QString GetGroundTexture() const override;
    void SetGroundTexture(const QString& path) override;
    float GetGroundAlpha() const override;
    void SetGroundAlpha(float alpha) override;

private:
    // Const, so a different ground needs a different environment. GetGround hands out the bare
    // pointer without passing on ownership: a caller must not delete it.
    const LitRef<CLitActorGround> m_ground;
};
