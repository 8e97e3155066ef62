#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/geometry/math/LitLocation.h"
#include "sgl/base/sglRef.h"
#include "sgl/nodes/sglCamera.h"

#include <array>

class sglViewPlatform;
template <typename T>
class sglTransform;

/// Where a viewport looks from, at what, and how it projects: the camera of its navigator.
///
/// The camera looks along the negative Z axis of its frame. The target, which it turns around and
/// moves with, is the frame attached to it. Angles are radians. The field of view spans the height
/// of the picture; in windows narrower than the reference aspect it spans the width that a window
/// of that aspect would have. Zoom and pan are those of the paper that the viewport shows, the pan
/// in parts of the window's size, to the right and down.
class CLitCamera : public CLitObject, public CLitVornicHandler {
public:
    using Perspective = sglPerspectiveCamera::Perspective;
    using Pan = std::array<float, 2>;

    /// At the origin, looking along (-1, -1, -1). The core may be null.
    explicit CLitCamera(CLitVornic* core, bool perspective = true);
    CLitCamera(const CLitCamera& other);
    ~CLitCamera() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCamera); }
    CLitCamera* Clone() const override { return new CLitCamera(*this); }
    /// Place and projection.
    CLitCamera& CopyFrom(const CLitCamera& source);
    CLitCamera& operator=(const CLitCamera& source) { return CopyFrom(source); }
    /// The same frame and projection; the target, the planes and the paper don't count.
    bool IsEqual(const CLitCamera& other) const;
    bool operator==(const CLitCamera& other) const { return IsEqual(other); }

    /// Place and target
    /// @{
    const CLitFrame& GetFrame() const { return m_location.GetFrame(); }
    /// The target moves along.
    void SetFrame(const CLitFrame& frame);
    const CLitLocation& GetLocation() const { return m_location; }
    void SetLocation(const CLitLocation& location);
    /// The target's frame; the camera's own while there is no target.
    const CLitFrame& GetTargetFrame() const;
    void SetTargetFrame(const CLitFrame& frame);
    sglVec3f GetTargetPosition() const { return GetTargetFrame().GetOrigin(); }
    void SetTargetPosition(const sglVec3f& point);
    /// Along the view axis; setting it puts the target on that axis.
    /// @{
    float GetTargetDistance() const;
    void SetTargetDistance(float distance);
    /// @}
    /// From the eye to the depth of the target; of length 1 when the target has no depth, and with
    /// `axisOnly`.
    sglVec3f GetViewDirection(bool axisOnly = false) const;
    /// From the eye; without perspective along the view axis.
    float DistanceToPoint(const sglVec3f& point) const;
    /// A tenth of what the picture is high at the point: for things that keep their size on the
    /// screen.
    float GetScaleAtPoint(const sglVec3f& point) const;
    /// @}

    /// Kind of projection. Changing it keeps place, target, planes and, as far as that goes, what
    /// is seen.
    /// @{
    bool IsPerspective() const { return m_bPerspective; }
    void SetPerspectiveMode(bool on);
    void SetOrthographic(bool on) { SetPerspectiveMode(!on); }
    /// The source's place and projection, in this camera's kind of projection.
    void CopyProjection(const CLitCamera& source);
    /// @}

    /// With perspective; without it the getters answer 0 and the setters do nothing
    /// @{
    double GetFieldOfView() const;
    void SetFieldOfView(double fieldOfView, double referenceAspect, double zoom, const Pan& pan);
    /// False, with nothing changed, for values that give no picture.
    bool SetPerspective(const Perspective& perspective);
    Perspective GetProjectionParams() const;
    /// @}

    /// Without perspective: height of the scene that a window of at least the reference aspect
    /// shows
    /// @{
    double GetOrthoSize() const { return m_dOrthoSize; }
    void SetOrthoSize(double size, bool apply = true);
    void SetOrthoSizeAndApply(double size, double near, double far);
    /// Of the window as it is shown; 0 with perspective.
    /// @{
    double GetOrthoAspect() const;
    double GetOrthoHeight() const;
    /// @}
    void SetOrthoWindow(const sglWindow& window, double near, double far);
    /// Fits the window to size, aspect and paper.
    /// @{
    void ApplyOrtho(double near, double far);
    void ReapplyOrtho();
    /// @}
    /// @}

    /// Both kinds
    /// @{
    /// When the viewport is resized: width by height.
    void SetAspect(double aspect, double referenceAspect, double zoom, const Pan& pan);
    void SetZoomPan(double zoom, const Pan& pan);
    void SetPan(const Pan& pan);
    /// Distances of the planes between which the scene is seen. What is seen keeps its place in the
    /// picture.
    /// @{
    double GetNear() const;
    double GetFar() const;
    void SetNearFar(double near, double far);
    /// @}
    /// What the picture shows, measured on the near plane.
    const sglWindow& GetFrustum() const;
    /// Until the camera fits itself to the viewport again.
    void SetFrustum(const sglWindow& window);
    /// @}

    /// Scene graph
    /// @{
    /// The scene-graph camera for the present projection.
    sglCamera* GetSglCamera() const;
    sglViewPlatform* GetViewPlatform() const { return m_viewPlatform.get(); }
    /// Carries the camera's frame; what hangs below it travels with the camera.
    sglTransform<float>& GetNode() const { return *m_node; }
    /// Takes over what hangs below the node of the camera that this one replaces.
    void AdoptNodes(CLitCamera& former);
    /// The place and the projection of a new camera.
    void Rebuild();
    /// @}

private:
    void BuildProjection();
    /// Looks through the present projection.
    void PlacePlatform(bool rotated);
    void PlaceNode();
    sglWindow FitOrthoWindow() const;

    const sglRef<sglTransform<float>> m_node;
    sglRef<sglViewPlatform> m_viewPlatform;
    // One of the two: that of the present kind.
    sglRef<sglPerspectiveCamera> m_perspectiveCamera;
    sglRef<sglOrthographicCamera> m_orthographicCamera;
    bool m_bPerspective;
    double m_dOrthoSize = 1.0;
    double m_dAspect = 1.0;
    double m_dReferenceAspect = 1.0;
    double m_dZoom = 1.0;
    Pan m_pan{};
    CLitLocation m_location;
};
