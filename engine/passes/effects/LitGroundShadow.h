#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/render/renderer/LitIRenderPasses.h"

#include <chrono>
#include <optional>

class LitShadowCasters;

/// The soft shadow under the model: a small image of its parts from straight above, which is
/// blurred and laid on the ground. The image is made again when the parts, the cutting planes or
/// the ground have changed; where that takes long, not for every frame of a drag or an animation.
class LitGroundShadow : public LitIGroundShadow {
public:
    explicit LitGroundShadow(CLitRenderer& renderer) : m_renderer(renderer) {}

    bool IsValid() const override;
    /// The image is small enough to be blurred whenever it is made.
    /// @{
    void RenderGroundShadowTexture(bool /*blur*/) override { Update(); }
    void UpdateGroundShadowTexture(bool /*blur*/) override { Update(); }
    /// @}
    void DrawGroundShadowFromFrameBuffer() override { DrawGroundShadow(); }
    void DrawGroundShadow() override;
    void ReleaseGroundShadowTexture() override;
    void InvalidateGroundShadow() override { m_fingerprint.reset(); }

private:
    /// The ground's place in the world, turned as the world is rather than as the ground.
    CLitFrame GetPlane() const;
    /// The radius of the blur, in pixels of the image unless the scene is wide and flat.
    int GetSoftness() const;
    std::size_t GetFingerprint(const LitShadowCasters& casters) const;
    void Update();
    std::vector<std::uint8_t> MakeImage(const LitShadowCasters& casters) const;
    void Upload(const std::vector<std::uint8_t>& image);

    CLitRenderer& m_renderer;
    /// Of the scene that the image shows.
    std::optional<std::size_t> m_fingerprint;
    /// When the image was ready, and how long it took.
    /// @{
    std::chrono::steady_clock::time_point m_made;
    std::chrono::steady_clock::duration m_effort{};
    /// @}
    /// GL name; 0 without an image.
    std::uint32_t m_nTexture = 0;
    /// The image covers a square around the origin of this frame of the world.
    /// @{
    CLitFrame m_place;
    float m_fHalfSize = 0;
    int m_nSide = 0;
    /// @}
};
