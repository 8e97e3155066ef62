#pragma once

#include "engine/geometry/math/LitFrame.h"

#include <cstdint>

/// How a texture is laid onto the geometry of an actor.
enum LitTextureProjection : std::int32_t {
    LIT_PROJECTION_NONE = 0,
    LIT_PROJECTION_PLANAR = 1,
    LIT_PROJECTION_CYLINDRICAL = 2,
    LIT_PROJECTION_SPHERICAL = 3,
    /// By the coordinates that came with the geometry.
    LIT_PROJECTION_IMPORTED = 4
};

/// The frame from which a texture is projected.
class CLitFrameTex : public CLitFrame {
public:
    CLitFrameTex() = default;
    CLitFrameTex(const CLitFrame& frame, std::int32_t mode)
        : CLitFrame(frame), m_nProjectionMode(mode) {}

    CLitFrameTex* Clone() const override { return new CLitFrameTex(*this); }
    std::size_t GetObjectSize() const override { return sizeof(*this); }

    bool operator==(const CLitFrameTex& other) const {
        return m_nProjectionMode == other.m_nProjectionMode && CLitFrame::operator==(other);
    }
    /// Frames are near as those of CLitFrame are.
    bool IsNear(const CLitFrameTex& other) const {
        return m_nProjectionMode == other.m_nProjectionMode && CLitFrame::IsNear(other);
    }

    /// A LitTextureProjection; documents may hold others, which project nothing.
    std::int32_t GetProjectionMode() const { return m_nProjectionMode; }
    void SetProjectionMode(std::int32_t mode) { m_nProjectionMode = mode; }

private:
    std::int32_t m_nProjectionMode = LIT_PROJECTION_NONE;
};
