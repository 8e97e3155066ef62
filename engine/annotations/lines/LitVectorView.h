#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"

#include <span>

/// A component as vector output sees it: placed by a frame in the world, before the camera of a
/// viewport. Without a camera the world's coordinates stand for the camera's.
class LitVectorView {
public:
    LitVectorView(const CLitFrame& frame, const CLitViewport* viewport);
    LitVectorView(const CLitFrame& frame, const CLitDC* dc);

    /// May be null.
    const CLitViewport* GetViewport() const { return m_pViewport; }
    /// The camera's frame in the component's coordinates.
    const CLitFrame& GetEye() const { return m_eye; }
    sglVec3f ToCamera(const sglVec3f& point) const { return m_eye.PointToLocal(point); }
    /// The length of a device pixel at a point, both in the component's coordinates.
    float GetPixelLength(const sglVec3f& point) const;

    /// Appends the segments between the points, in the camera's coordinates.
    void AppendStrip(CLitDrawComponent::Segments::mapped_type& segments,
                     std::span<const sglVec3f> points, bool closed) const;

private:
    const CLitViewport* m_pViewport;
    CLitFrame m_eye;
};
