#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/viewport/LitICompass.h"
#include "sgl/base/sglRef.h"
#include "sgl/nodes/sglNode.h"

#include <QRect>

/// The figure of the compass: the world's axes as a viewport's camera sees them, in a square of
/// that viewport. Either three translucent planes with an arrow each, or a geometry of the
/// author's. Viewports that aren't current always show the planes, in their upper right corner.
///
/// It is drawn over the finished scene and has no node in the scene graph.
class CLitDrawCompass {
public:
    static constexpr std::int32_t DEFAULT_PIXELS = 80;
    static constexpr float DEFAULT_SIZE = 0.1f;

    /// Side of the square in device pixels.
    int GetPixelSize(const CLitViewport& viewport) const;
    /// In device pixels from the top.
    QRect GetSquare(const CLitViewport& viewport) const;

    /// With the viewport's render context current.
    /// @{
    void Draw(const CLitViewport& viewport) const;
    void DrawHighlight(const CLitViewport& viewport, CLitICompass::Handle plane) const;
    /// @}
    /// The nearest plane, or arrow of one, under the pixel. A custom geometry has none.
    CLitICompass::Handle HitTest(const QPoint& point, const CLitViewport& viewport) const;

    /// Hovering and clicking react.
    bool m_bSensitive = true;
    /// The side is `m_nSizePixel` pixels of an ordinary screen, else `m_fSize` of the viewport's
    /// width.
    /// @{
    bool m_bAbsoluteSize = true;
    std::int32_t m_nSizePixel = DEFAULT_PIXELS;
    float m_fSize = DEFAULT_SIZE;
    /// @}
    /// From the upper right corner, in parts of the viewport's size; y downwards.
    sglVec3f m_vPosition;
    /// Null for the planes.
    sglRef<sglNode> m_pCustomGeometry;
    /// Turns the custom geometry.
    CLitFrame m_frAxes;

private:
    bool ShowsCustomGeometry(const CLitViewport& viewport) const;
    void DrawCustomGeometry() const;
};
