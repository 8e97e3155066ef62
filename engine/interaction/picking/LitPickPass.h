#pragma once

#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/viewport/LitCurrentDC.h"

#include <QRect>

#include <array>
#include <functional>

class CLitActor;
class CLitSensor;
class CLitViewport;

/// While it lives, OpenGL is set up to tell what a viewport draws inside a rectangle. Depths range
/// from 0 to 2 and are negative for a miss. False, with nothing to be asked, when the viewport has
/// no render context or no camera.
class LitPickPass {
public:
    LitPickPass(CLitViewport& viewport, const QRect& area);
    ~LitPickPass();
    LitPickPass(const LitPickPass&) = delete;
    LitPickPass& operator=(const LitPickPass&) = delete;

    explicit operator bool() const { return m_bActive; }

    /// Without what the cutting planes cut away.
    /// @{
    double GetDepth(CLitSensor& sensor);
    bool Hits(CLitSensor& sensor);
    /// @}
    /// Of whatever the function draws in world coordinates, cut like the actor; whole for null.
    double GetDepth(const std::function<void(CLitDC*)>& draw, const CLitActor* cutAs = nullptr);

    /// Something of it may be hidden.
    bool IsCut(const CLitActor& actor) const;
    bool IsCutAway(const CLitActor& actor, const sglVec3f& point) const;
    /// Through the middle of the rectangle.
    const CLitAxis& GetRay() const { return m_ray; }

    enum class Overlap { LIT_OUTSIDE, LIT_PARTLY, LIT_INSIDE };
    /// Where a box of the world lies, without drawing. A box near a corner may be called partly
    /// inside although it is outside.
    Overlap Classify(const sglVec3f& min, const sglVec3f& max) const;
    /// What lies in a box of the world has at least this depth; infinite where it is missed.
    double GetLeastDepth(CLitBBox box) const;

private:
    void ReadFrustum();
    /// The least depth of what the function finds in the pieces that are seen of an actor.
    template <class Find>
    double FindNearest(const CLitActor* cutAs, Find find) const;
    void FindCutFace(const QRect& area);
    /// From a side of the view, in units of its own.
    double GetHeight(int plane, const sglVec3d& point) const;
    double GetDepthOf(const sglVec3d& point) const;
    const CLitActor* GetClippedActor(const CLitSensor& sensor) const;

    CLitViewport& m_viewport;
    const LitCurrentRC m_context;
    const LitCurrentDC m_dc;
    const CLitAxis m_ray;
    const LitCutAway m_cut;
    /// Whose cut face lies under the middle of the rectangle, and the face's least depth in it.
    const CLitActor* m_pCutPart = nullptr;
    double m_dFaceDepth = -1;
    /// Left, right, bottom, top and near plane; the inside is positive.
    std::array<std::array<double, 4>, 5> m_frustum{};
    std::array<std::uint32_t, 256> m_records{};
    bool m_bActive = false;
};
