#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitFrame.h"
#include "sgl/base/sglPolytope.h"

#include <array>

/// OpenGL's projection, modelview and viewport at one moment. Converts between the scene and the
/// window as the drawing of that moment did, also when it is over.
///
/// Window points have their depth, from 0 to 1, as third coordinate. Their y is counted from the
/// viewport's top with `fromTop`, else from its bottom. Every conversion answers (0, 0, 0) when
/// nothing was captured.
class CLitMatRender : public CLitObject {
public:
    CLitMatRender() = default;

    std::size_t GetObjectSize() const override { return sizeof(CLitMatRender); }
    CLitMatRender* Clone() const override { return new CLitMatRender(*this); }

    /// Takes the current context's; false, with nothing captured, when there is no context. Leaves
    /// the matrix mode at modelview.
    bool Capture();
    bool IsCaptured() const { return m_bCaptured; }

    /// A point that OpenGL can't convert stays as it is.
    /// @{
    sglVec3f GetProjected(const sglVec3f& point, bool fromTop) const;
    sglVec3f GetUnProjected(const sglVec3f& windowPoint, bool fromTop) const;
    /// @}
    /// How a vector laid from the origin looks on the screen.
    sglVec3f GetProjectedFromOrigin(const sglVec3f& vector, bool fromTop) const;
    /// The way in space between two points of the window at the depth of the first.
    sglVec3f UnProjectVector(const sglVec3f& windowPoint, const sglVec3f& windowVector,
                             bool fromTop) const;
    /// The flat box of its projected corners.
    CLitBBox ProjectBox(const CLitBBox& box, bool fromTop) const;

    /// Whether the viewer could see something there. Without perspective nothing lies behind him.
    /// Something was captured.
    bool IsInFront(const sglVec3f& point) const;
    /// Takes away what lies before the near plane; false when nothing is left. Something was
    /// captured.
    bool ClipToFront(sglVec3f& from, sglVec3f& to) const;
    /// The space between the window's edges, a little wider. Something was captured.
    sglPolytope<float> GetSeenSpace() const;

    /// The viewer's place: the frame whose inverse is the modelview matrix.
    CLitFrame GetModelViewFrame() const;
    /// In pixels.
    std::int32_t GetWidth() const { return m_viewport[2]; }
    std::int32_t GetHeight() const { return m_viewport[3]; }

    /// Distances of the camera's clip planes, in any order and with any sign.
    void SetClipRange(double a, double b);
    double GetNear() const { return m_dNear; }
    double GetFar() const { return m_dFar; }

private:
    /// Of the matrix that takes the scene to clip space.
    double GetClip(int row, int column) const;

    std::array<double, 16> m_projection{};
    std::array<double, 16> m_modelView{};
    std::array<std::int32_t, 4> m_viewport{};
    double m_dNear = 0.0;
    double m_dFar = 1.0;
    bool m_bCaptured = false;
};
