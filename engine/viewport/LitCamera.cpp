/*
 * Keeps a camera's place and projection in step with its scene graph. The location gives the
 * matrix of the node; below that node a view platform looks through the one scene-graph camera
 * that matches m_bPerspective. Whoever replaces that camera must call PlacePlatform() afterwards,
 * or the platform goes on with the former one. With perspective, changes are read from the
 * scene-graph camera, altered and set again; without it, the window is computed from the stored
 * size, aspects, zoom and pan.
 */
#include "engine/viewport/LitCamera.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitCmp.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/nodes/sglViewPlatform.h"

#include <numbers>

namespace {

bool IsSame(double a, double b) { return CLitCmp<double>::Default().IsEqual(a, b); }

// The usual isometric direction.
CLitFrame GetInitialFrame() {
    // X and Z are at right angles, as -1 + 1 + 0 = 0. The camera looks along negative Z, so from
    // (1, 1, 1) towards the origin's far side.
    CLitFrame frame;
    frame.SetFromXAndZAxes({}, {-1, 1, 0}, {1, 1, 1});
    return frame;
}

sglRef<sglPerspectiveCamera> CopySglCamera(const sglPerspectiveCamera& source) {
    const auto copy = sglMake<sglPerspectiveCamera>();
    CLitCamera::Perspective perspective;
    const bool fitted = source.getPerspective(perspective);
    copy->setPerspective(perspective);
    // Window and planes come last, so that they prevail over the parameters where those don't
    // describe the source's frustum.
    if (!fitted) copy->setFrustum(source.getWindow(), source.getNear(), source.getFar());
    return copy;
}

sglRef<sglOrthographicCamera> CopySglCamera(const sglOrthographicCamera& source) {
    const auto copy = sglMake<sglOrthographicCamera>();
    copy->setOrtho(source.getWindow(), source.getNear(), source.getFar());
    return copy;
}

} // namespace

CLitCamera::CLitCamera(CLitVornic* core, bool perspective)
    : m_node(sglMake<sglTransform<float>>()), m_bPerspective(perspective) {
    m_pVornic = core;
    Rebuild();
}

// Gets a node of its own, so nothing that hangs below the other camera is shared or copied.
CLitCamera::CLitCamera(const CLitCamera& other)
    : CLitObject(other),
      CLitVornicHandler(other),
      m_node(sglMake<sglTransform<float>>()),
      m_bPerspective(other.m_bPerspective) {
    CopyFrom(other);
}

CLitCamera::~CLitCamera() = default;

// Leaves m_pVornic alone, so a camera that is assigned to keeps its core. The kind and the new
// scene-graph camera must be in place before PlacePlatform(), which picks the camera by them.
CLitCamera& CLitCamera::CopyFrom(const CLitCamera& source) {
    if (&source == this) return *this;
    m_bPerspective = source.m_bPerspective;
    m_dOrthoSize = source.m_dOrthoSize;
    m_dAspect = source.m_dAspect;
    m_dReferenceAspect = source.m_dReferenceAspect;
    m_dZoom = source.m_dZoom;
    m_pan = source.m_pan;
    m_perspectiveCamera = m_bPerspective ? CopySglCamera(*source.m_perspectiveCamera) : nullptr;
    m_orthographicCamera = m_bPerspective ? nullptr : CopySglCamera(*source.m_orthographicCamera);
    PlacePlatform(source.m_viewPlatform->isRotated());
    SetLocation(source.m_location);
    return *this;
}

bool CLitCamera::IsEqual(const CLitCamera& other) const {
    if (m_bPerspective != other.m_bPerspective || !(GetFrame() == other.GetFrame())) return false;
    if (!m_bPerspective)
        return IsSame(GetOrthoAspect(), other.GetOrthoAspect()) &&
               IsSame(GetOrthoHeight(), other.GetOrthoHeight());
    const Perspective a = GetProjectionParams();
    const Perspective b = other.GetProjectionParams();
    return IsSame(a.fieldOfView, b.fieldOfView) && IsSame(a.aspect, b.aspect);
}

// Keeps the kind of projection and the stored size, aspects, zoom and pan. An orthographic camera
// has its initial window until the next fit applies them.
void CLitCamera::Rebuild() {
    SetFrame(GetInitialFrame());
    m_perspectiveCamera = nullptr;
    m_orthographicCamera = nullptr;
    BuildProjection();
    PlacePlatform(false);
}

void CLitCamera::BuildProjection() {
    if (!m_bPerspective) {
        m_orthographicCamera = sglMake<sglOrthographicCamera>();
        return;
    }
    m_perspectiveCamera = sglMake<sglPerspectiveCamera>();
    // Read from the new camera, so that apart from the field of view its own initial values stay.
    Perspective perspective = GetProjectionParams();
    perspective.fieldOfView = CLitPreferences::GetInstance().GetCameraPerspectiveDefault();
    SetPerspective(perspective);
}

// Makes a new platform each time and takes the former one off the node, so a pointer from
// GetViewPlatform() must be fetched again after a change of projection.
void CLitCamera::PlacePlatform(bool rotated) {
    const auto platform = sglMake<sglViewPlatform>(GetSglCamera());
    platform->setRotated(rotated);
    if (m_viewPlatform) m_node->removeChild(m_viewPlatform.get());
    m_node->addChild(platform.get());
    m_viewPlatform = platform;
}

void CLitCamera::AdoptNodes(CLitCamera& former) {
    if (&former == this) return;
    // The index moves on only past the platform, since taking a child out shifts the rest down.
    // From A, platform, B: A goes at 0, the platform is passed at 0, B goes at 1.
    for (std::size_t i = 0; i < former.m_node->getNumChildren();) {
        if (former.m_node->getChild(i) == former.m_viewPlatform.get())
            ++i;
        else
            m_node->addChild(former.m_node->removeChildAt(i).get());
    }
}

sglCamera* CLitCamera::GetSglCamera() const {
    if (m_bPerspective) return m_perspectiveCamera.get();
    return m_orthographicCamera.get();
}

void CLitCamera::PlaceNode() { m_node->setMatrix(GetFrame().GetMatrix()); }

void CLitCamera::SetFrame(const CLitFrame& frame) {
    m_location.SetFrame(frame, true);
    PlaceNode();
}

void CLitCamera::SetLocation(const CLitLocation& location) {
    m_location = location;
    PlaceNode();
}

// The reference points into the location, or to the camera's own frame. In the second case
// GetTargetDistance() is 0.
const CLitFrame& CLitCamera::GetTargetFrame() const {
    const CLitFrame* const target = m_location.FindAttachedFrame();
    return target ? *target : GetFrame();
}

void CLitCamera::SetTargetFrame(const CLitFrame& frame) { m_location.SetAttachedFrameCopy(frame); }

// Moves the origin alone; the target keeps its axes, or takes the camera's if there was no target.
void CLitCamera::SetTargetPosition(const sglVec3f& point) {
    CLitFrame frame = GetTargetFrame();
    frame.SetOrigin(point);
    SetTargetFrame(frame);
}

// Only the depth counts: a target at (3, 0, -4) in the camera's frame is 4 away, not 5.
float CLitCamera::GetTargetDistance() const {
    return std::abs(GetFrame().PointToLocal(GetTargetPosition()).z);
}

// The sign is dropped, so the target lands in front of the eye. It also takes over the camera's
// axes.
void CLitCamera::SetTargetDistance(float distance) {
    CLitFrame frame = GetFrame();
    frame.SetOrigin(frame.PointToGlobal({0, 0, -std::abs(distance)}));
    SetTargetFrame(frame);
}

// A target at depth -4 gives the local vector (0, 0, -4), whatever its offset to the side. A depth
// of zero would give no direction, hence the unit axis instead.
sglVec3f CLitCamera::GetViewDirection(bool axisOnly) const {
    const float depth = axisOnly ? 0 : GetFrame().PointToLocal(GetTargetPosition()).z;
    if (CLitCmp<float>::Default().IsZero(depth)) return -GetFrame().GetZAxis();
    return GetFrame().VectorToGlobal({0, 0, depth});
}

float CLitCamera::DistanceToPoint(const sglVec3f& point) const {
    if (m_bPerspective) return point.distance(GetFrame().GetOrigin());
    return std::abs(GetFrame().PointToLocal(point).z);
}

// At distance d the picture is 2 * tan(angle / 2) * d high, and a tenth of that is the product by
// 5. With an angle of 90 degrees and a distance of 10 it is 20 high, and the result is 2. Without
// perspective the point doesn't matter.
float CLitCamera::GetScaleAtPoint(const sglVec3f& point) const {
    if (!m_bPerspective) return float(m_dOrthoSize / 10);
    return float(std::tan(GetFieldOfView() / 2) * point.distance(GetFrame().GetOrigin()) / 5);
}

void CLitCamera::SetPerspectiveMode(bool on) {
    if (on == m_bPerspective) return;
    // Window and planes are copied before the flag changes, because the getters choose the camera
    // by it, and the camera that holds them is released below.
    const sglWindow window = GetFrustum();
    const double near = GetNear();
    const double far = GetFar();
    m_bPerspective = on;
    if (on) {
        m_orthographicCamera = nullptr;
        m_perspectiveCamera = sglMake<sglPerspectiveCamera>();
        // Without perspective the planes may lie behind the eye.
        const double depth = far > 0 ? far : far - near;
        // A perspective needs a near plane in front of the eye. Planes at -50 and 100 become 0.1
        // and 100; planes at -100 and 0 become 0.1 and 100 too, from their distance.
        const double front = near > 0 ? near : depth / 1000;
        const double angle = std::acos(front / std::hypot(window.right, front));
        SetPerspective({.fieldOfView = std::min(angle, std::numbers::pi / 4),
                        .aspect = (window.right - window.left) / (window.top - window.bottom),
                        .near = front,
                        .far = depth});
    } else {
        m_dOrthoSize = std::abs(std::tan(GetFieldOfView()) * near);
        m_perspectiveCamera = nullptr;
        m_orthographicCamera = sglMake<sglOrthographicCamera>();
        ApplyOrtho(near, far);
    }
    PlacePlatform(m_viewPlatform->isRotated());
}

// CopyFrom() also takes over the source's kind. If that differs, this camera's own aspects are put
// back before the switch, since fitting an orthographic window reads them. With the same kind, the
// source's aspects stay.
void CLitCamera::CopyProjection(const CLitCamera& source) {
    const bool perspective = m_bPerspective;
    const double aspect = m_dAspect;
    const double referenceAspect = m_dReferenceAspect;
    CopyFrom(source);
    if (perspective == m_bPerspective) return;
    m_dAspect = aspect;
    m_dReferenceAspect = referenceAspect;
    SetPerspectiveMode(perspective);
}

CLitCamera::Perspective CLitCamera::GetProjectionParams() const {
    if (!m_perspectiveCamera) return {.aspect = 0, .near = 0, .far = 0};
    Perspective perspective;
    m_perspectiveCamera->getPerspective(perspective);
    return perspective;
}

bool CLitCamera::SetPerspective(const Perspective& perspective) {
    return m_perspectiveCamera && m_perspectiveCamera->setPerspective(perspective);
}

double CLitCamera::GetFieldOfView() const { return GetProjectionParams().fieldOfView; }

// Starts from the present parameters, so aspect and planes are kept.
void CLitCamera::SetFieldOfView(double fieldOfView, double referenceAspect, double zoom,
                                const Pan& pan) {
    Perspective perspective = GetProjectionParams();
    perspective.fieldOfView = fieldOfView;
    perspective.aspectThreshold = referenceAspect;
    perspective.zoom = zoom;
    perspective.shift = {pan[0], pan[1]};
    SetPerspective(perspective);
}

// The values are stored with perspective too, because a later switch to orthographic fits its
// window from them.
void CLitCamera::SetAspect(double aspect, double referenceAspect, double zoom, const Pan& pan) {
    m_dAspect = aspect;
    m_dReferenceAspect = referenceAspect;
    m_dZoom = zoom;
    m_pan = pan;
    if (!m_bPerspective) return ReapplyOrtho();
    Perspective perspective = GetProjectionParams();
    perspective.aspect = aspect;
    perspective.aspectThreshold = referenceAspect;
    perspective.zoom = zoom;
    perspective.shift = {pan[0], pan[1]};
    SetPerspective(perspective);
}

void CLitCamera::SetZoomPan(double zoom, const Pan& pan) {
    m_dZoom = zoom;
    m_pan = pan;
    if (!m_bPerspective) return ReapplyOrtho();
    Perspective perspective = GetProjectionParams();
    perspective.zoom = zoom;
    perspective.shift = {pan[0], pan[1]};
    SetPerspective(perspective);
}

void CLitCamera::SetPan(const Pan& pan) { SetZoomPan(m_dZoom, pan); }

// Without `apply` the size is only stored, and the window stays as it is until the next fit.
void CLitCamera::SetOrthoSize(double size, bool apply) {
    if (m_bPerspective) return;
    m_dOrthoSize = size;
    if (apply) ReapplyOrtho();
}

void CLitCamera::SetOrthoSizeAndApply(double size, double near, double far) {
    if (m_bPerspective) return;
    m_dOrthoSize = size;
    ApplyOrtho(near, far);
}

double CLitCamera::GetOrthoAspect() const {
    if (m_bPerspective) return 0;
    const sglWindow& window = GetFrustum();
    return (window.right - window.left) / (window.top - window.bottom);
}

double CLitCamera::GetOrthoHeight() const {
    return m_bPerspective ? 0 : GetFrustum().top - GetFrustum().bottom;
}

void CLitCamera::SetOrthoWindow(const sglWindow& window, double near, double far) {
    if (m_orthographicCamera) m_orthographicCamera->setOrtho(window, near, far);
}

// With size 10, zoom 1 and reference aspect 1, an aspect of 2 gives 20 by 10. An aspect of 0.5 is
// narrow and gives 10 by 20: the width stays that of the reference, and the height grows. The
// aspect must not be 0 there, as it divides. A pan of 0.1 to the right turns a width of 20 into -8
// to 12; a positive second value lowers the window.
sglWindow CLitCamera::FitOrthoWindow() const {
    const bool narrow = m_dReferenceAspect > m_dAspect;
    const double size = m_dOrthoSize * m_dZoom;
    const double width = (narrow ? m_dReferenceAspect : m_dAspect) * size;
    const double height = narrow ? width / m_dAspect : size;
    return {(m_pan[0] - 0.5) * width, (m_pan[0] + 0.5) * width, (-0.5 - m_pan[1]) * height,
            (0.5 - m_pan[1]) * height};
}

void CLitCamera::ApplyOrtho(double near, double far) {
    SetOrthoWindow(FitOrthoWindow(), near, far);
}

// Fits the window anew between the planes that the camera has now.
void CLitCamera::ReapplyOrtho() {
    if (!m_bPerspective) ApplyOrtho(GetNear(), GetFar());
}

double CLitCamera::GetNear() const { return GetSglCamera()->getNear(); }
double CLitCamera::GetFar() const { return GetSglCamera()->getFar(); }

// Refers into the present scene-graph camera, so a caller that replaces the camera needs a copy.
const sglWindow& CLitCamera::GetFrustum() const {
    return m_bPerspective ? m_perspectiveCamera->getWindow() : m_orthographicCamera->getWindow();
}

// Size, aspects, zoom and pan aren't touched, so the next fit computes the window from them again.
void CLitCamera::SetFrustum(const sglWindow& window) {
    if (m_bPerspective)
        m_perspectiveCamera->setFrustum(window, GetNear(), GetFar());
    else
        SetOrthoWindow(window, GetNear(), GetFar());
}

// With perspective the window lies on the near plane and must grow with its distance to keep the
// angles: moving the plane from 1 to 2 turns a right edge of 0.5 into 1. Parallel rays need no
// such change. A former distance of zero can't divide, so the new one serves as the factor.
void CLitCamera::SetNearFar(double near, double far) {
    if (!m_bPerspective) return SetOrthoWindow(GetFrustum(), near, far);
    const double former = GetNear();
    const double scale = CLitCmp<double>::Default().IsZero(former) ? near : near / former;
    const sglWindow& window = GetFrustum();
    m_perspectiveCamera->setFrustum(
        {window.left * scale, window.right * scale, window.bottom * scale, window.top * scale},
        near, far);
}
