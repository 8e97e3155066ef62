/*
 * Moves and turns the cutting plane by depth, axis, offset or mouse. The numeric setters work out
 * a new frame and pass it through ApplyFrame as a change of the location property, while a drag
 * calls SetLocation at each move and hands over a changed location on release. The Z axis of the
 * local frame is the normal of the plane throughout. A drag relies on m_dragMode, which is chosen
 * at the press and read until the button is let go.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/cutting/LitDrawCuttingPlane.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitPlane.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "platform/Cursors.h"

#include <QGuiApplication>

namespace {

constexpr int CURSOR_SLIDE_PLANE = 11240;
constexpr int CURSOR_TURN_PLANE = 11241;
/// Of each component of two normals that count as one.
constexpr double NORMAL_TOLERANCE = 0.001;
/// In pixels: how near to an edge a press turns the plane.
constexpr float EDGE_REACH = 3.1623f;
/// The sine of the angle to the line of sight below which the normal can't be followed.
constexpr float END_ON = 0.5f;
/// The cosine of the angle to the line of sight below which an axis lies across it.
constexpr float ACROSS = 0.5f;

// The plane is given as a frame because the intersection takes one. The result may be empty, so
// callers test it before use.
std::optional<sglVec3f> MeetPlane(const CLitAxis& ray, const sglVec3f& origin,
                                  const sglVec3f& normal) {
    CLitFrame plane;
    plane.SetFromOriginAndZAxis(origin, normal);
    return IntersectFramePlane(ray, plane, 1e-6).m_point;
}

/// For an axis that lies across the line of sight, and the arm from there to what the pointer
/// holds.
float GetTurnByPull(const sglVec3f& toViewer, const sglVec3f& sight, const sglVec3f& axis,
                    const sglVec3f& arm, const sglVec3f& pull) {
    constexpr float HARDLY_SEEN = 0.05f;
    // Lies in the picture, square to the axis, and is flipped to the side where the arm is, so a
    // positive pull leads away from the axis.
    sglVec3f outward = toViewer.cross(axis).normalized();
    if (arm.dot(outward) < 0) outward = -outward;
    // This is where a small positive turn carries the held point. If that is towards the viewer,
    // `sense` becomes -1, so `sense` is the sign of the turn that carries the point away from the
    // viewer.
    sglVec3f away = axis.cross(arm).normalized();
    const float sense = away.dot(toViewer) > 0 ? -1 : 1;
    away *= sense;
    // As the eye sees it: what goes away also nears the middle of the picture.
    const float seen =
        away.dot(outward) - sight.dot(outward) * away.dot(toViewer) / sight.dot(toViewer);
    // A pull inward turns away from the viewer, unless that is seen to lead outward.
    return (seen > HARDLY_SEEN ? sense : -sense) * pull.dot(outward) / arm.length();
}

} // namespace

void CLitCuttingPlane::SetLocation(CLitPropLocation* property) {
    if (!property) return;
    CLitDrawCuttingPlane* const drawable = GetDrawable();
    // The reference has to be taken in global coordinates before the location changes and
    // converted back afterwards. Otherwise it would travel with the plane, and the offset measured
    // from it would never change.
    const sglVec3f reference =
        GetLocalFrame().PointToGlobal(drawable ? drawable->GetOffsetRef() : sglVec3f{});
    SetLocalLocation(property->GetValue());
    if (drawable) drawable->SetOffsetRef(GetLocalFrame().PointToLocal(reference));
    if (CLitSceneManager* const scene = GetScene()) scene->MarkCuttingPlanesDirty();
}

// Depth, axis and offset share this path: they change the location property instead of writing the
// frame themselves.
void CLitCuttingPlane::ApplyFrame(const CLitFrame& frame) {
    CLitLocation location = GetLocalLocation();
    location.SetFrame(frame, true);
    ChangeProperty(MakeLocationProperty(location), false);
}

// Depth, axis and offset

std::uint8_t CLitCuttingPlane::GetDepth() const {
    const CLitBBox box = GetModelBox();
    // The box is in the plane's own coordinates, where the plane lies at z = 0. A box from -30 to
    // 90 gives 30 / 120, which is 25 percent. A flat box gives 0, and a plane outside the box
    // reads as 0 or 100.
    if (!(box.GetSize().z > 0)) return 0;
    return std::uint8_t(std::clamp(-box.min.z / box.GetSize().z, 0.0f, 1.0f) * 100 + 0.5f);
}

void CLitCuttingPlane::SetDepth(CLitPropUChar* property) {
    const CLitBBox box = GetModelBox();
    if (!property || !(box.GetSize().z > 0)) return;
    const CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    const bool recording = keyframer && keyframer->IsAutoKey() && !keyframer->IsPlaying() &&
                           m_pVornic->IsAnimationMode();
    // The depth read back is rounded, so setting 25 on a plane at 25.3 percent would shift it; an
    // equal value is therefore dropped. While keys are recorded it is applied all the same.
    if (property->GetValue() == GetDepth() && !recording) return;
    CLitFrame frame = GetLocalFrame();
    // The reverse of GetDepth: in a box from -30 to 90, a depth of 50 gives z = 30, so the origin
    // moves 30 along the local Z axis.
    const double z = std::lerp(double(box.min.z), double(box.max.z), property->GetValue() / 100.0);
    frame.SetOrigin(frame.PointToGlobal({0, 0, float(z)}));
    ApplyFrame(frame);
}

std::array<sglVec3f, 6> CLitCuttingPlane::GetAxisDirections() const {
    const CLitSceneManager* const scene = GetScene();
    const auto* const system =
        scene ? dynamic_cast<CLitActor*>(scene->GetActiveCSObject()) : nullptr;
    std::array<sglVec3f, 6> directions;
    for (int axis = 0; axis < 3; ++axis) {
        // Without an active coordinate system that is an actor, the first three are the negated
        // world axes, so axis 1 is (-1, 0, 0) and axis 4 is (1, 0, 0).
        directions[axis] = system ? system->GetWorldFrame().GetMatrix().column(axis).normalized()
                                  : -sglIdentity<float>.column(axis);
        directions[axis + 3] = -directions[axis];
    }
    return directions;
}

std::uint32_t CLitCuttingPlane::GetAxis() const {
    const std::array<sglVec3f, 6> directions = GetAxisDirections();
    // The result is the index plus one, because 0 stands for a normal that follows no axis.
    // SetAxis takes the same numbers.
    for (std::uint32_t i = 0; i < directions.size(); ++i)
        if (directions[i].equals(GetLocalFrame().GetZAxis(), NORMAL_TOLERANCE)) return i + 1;
    return 0;
}

void CLitCuttingPlane::SetAxis(CLitPropEnum* property) {
    if (!property || !GetScene() || property->GetValue() > 6) return;
    const std::uint32_t axis = property->GetValue();
    const sglVec3f normal = GetLocalFrame().GetZAxis();
    // Remembers the free normal when an axis is chosen. Going on from one axis to another keeps
    // it, since the normal is then an axis already.
    if (axis && (!m_userNormal || !GetAxis())) m_userNormal = normal;
    // Choosing 0 takes the remembered normal back and clears it, so choosing 0 again finds no
    // target and changes nothing.
    const std::optional<sglVec3f> target =
        axis ? GetAxisDirections()[axis - 1] : std::exchange(m_userNormal, {});
    if (!target || target->equals(normal, NORMAL_TOLERANCE)) return;
    CLitFrame frame = GetLocalFrame();
    frame.SetFromOriginAndZAxis(frame.GetOrigin(), *target);
    ApplyFrame(frame);
}

std::optional<float> CLitCuttingPlane::GetCoordinate() const {
    const std::uint32_t axis = GetAxis();
    if (!axis || !GetScene()) return {};
    const sglVec3f place =
        GetScene()->GetCurrentCSFrame().PointToLocal(GetLocalFrame().GetOrigin());
    // Opposite directions share a component: axes 2 and 5 both give index 1, which is y.
    return place[(axis - 1) % 3];
}

void CLitCuttingPlane::SetOffset(CLitPropNumerical<float>* property) {
    const CLitDrawCuttingPlane* const drawable = GetDrawable();
    if (!property || !drawable) return;
    CLitFrame frame = GetLocalFrame();
    // The type of the property tells what its number means: a position along the axis in the
    // current coordinate system, or a distance from the offset reference. A coordinate is also
    // taken as a distance when the normal follows no axis.
    const bool isCoordinate = dynamic_cast<const LitPropPlaneCoordinate*>(property);
    if (const std::uint32_t axis = GetAxis(); isCoordinate && axis && GetScene()) {
        const CLitFrame system = GetScene()->GetCurrentCSFrame();
        sglVec3f place = system.PointToLocal(frame.GetOrigin());
        place[(axis - 1) % 3] = property->GetValue();
        frame.SetOrigin(system.PointToGlobal(place));
    } else {
        // Sets the origin on the line through the reference along the normal. With a normal of
        // length 1 and a value of 5, SetLocation then finds the reference at local (0, 0, -5),
        // which is why the offset is read back as 0 minus its z.
        frame.SetOrigin(frame.PointToGlobal(drawable->GetOffsetRef()) +
                        frame.GetZAxis() * property->GetValue());
    }
    ApplyFrame(frame);
}

void CLitCuttingPlane::SetOffsetRef(CLitPropVect* property) {
    CLitDrawCuttingPlane* const drawable = GetDrawable();
    if (property && drawable) drawable->SetOffsetRef(property->GetValue());
}

// Dragging

CLitCuttingPlane::DragMode CLitCuttingPlane::FindDragMode(CLitViewport& viewport,
                                                          const QPoint& point) const {
    // Callers must have made sure that there is a drawable.
    std::array<sglVec3f, 4> corners = GetDrawable()->GetCorners();
    for (sglVec3f& corner : corners) {
        corner = viewport.GetRenderer().GetFrameMatrices().GetProjected(
            GetLocalFrame().PointToGlobal(corner), true);
        // Dropping the depth makes the distances below those seen on the screen.
        corner.z = 0;
    }
    const sglVec3f pointer{float(point.x()), float(point.y()), 0};
    const float reach = EDGE_REACH * float(viewport.GetPixelRatio());
    const auto isNear = [&](int from, int to) {
        const CLitAxis edge(corners[from], corners[to] - corners[from]);
        return edge.SquaredDistanceTo(pointer) < reach * reach;
    };
    // Opposite edges lie on each other where the whole plane looks like a line, which is to slide.
    if (isNear(0, 1) != isNear(2, 3)) return DragMode::TURN_ABOUT_X;
    // The other pair of edges was tested first, so near a corner where both pairs qualify the
    // plane turns about X.
    return isNear(0, 3) != isNear(1, 2) ? DragMode::TURN_ABOUT_Y : DragMode::SLIDE;
}

CLitLocation CLitCuttingPlane::GetDraggedLocation(const CLitViewport& viewport, const QPoint& press,
                                                  const QPoint& current) const {
    // Returned unchanged when there is no camera or drawable, or when a pointer ray misses the
    // plane of the turn.
    CLitLocation location = GetLocalLocation();
    if (!viewport.GetCamera() || !GetDrawable()) return location;
    const CLitFrame& frame = GetLocalFrame();
    const CLitAxis from = viewport.GetPickAxis(press), to = viewport.GetPickAxis(current);
    const sglVec3f normal = frame.GetZAxis();
    const sglVec3f grabbed = FindPointOnPlane(viewport, from, frame.GetOrigin(), normal);

    if (m_dragMode == DragMode::SLIDE) {
        // Both ends are found by the same rule, so a pointer that hasn't moved gives no shift and
        // the plane doesn't jump at the start.
        const sglVec3f way = FindPointOnAxis(viewport, to, grabbed, normal, END_ON) -
                             FindPointOnAxis(viewport, from, grabbed, normal, END_ON);
        // Measured in lengths of the normal, as the translation multiplies by the normal again.
        // With a normal of length 2 and a way of 6 along it, z is 12 / 4 = 3, and 3 normals make
        // 6.
        float z = way.dot(normal) / normal.dot(normal);
        // Beyond the model it would cut all or nothing, and soon be out of reach.
        if (const CLitBBox box = GetModelBox(); !box.isEmpty())
            z = std::clamp(z, std::min(box.min.z, 0.0f), std::max(box.max.z, 0.0f));
        location.Translate(normal * z);
        return location;
    }
    const sglVec3f axis =
        (m_dragMode == DragMode::TURN_ABOUT_X ? frame.GetXAxis() : frame.GetYAxis()).normalized();
    // The point of the axis nearest to the grabbed one, so the two differ only across the axis.
    const sglVec3f center = frame.GetOrigin() + axis * axis.dot(grabbed - frame.GetOrigin());
    // Here the circle of the grabbed point is seen nearly edge on, and the rays would meet its
    // plane far off or not at all. The turn is taken from a pull in a plane that faces the viewer
    // instead.
    if (std::abs(axis.dot(from.GetDirection())) < ACROSS) {
        const sglVec3f toViewer = viewport.GetCamera()->GetFrame().GetZAxis();
        const sglVec3f pull = FindPointOnPlane(viewport, to, grabbed, toViewer) -
                              FindPointOnPlane(viewport, from, grabbed, toViewer);
        const std::array<sglVec3f, 4> corners = GetDrawable()->GetCorners();
        // Measured from the middle of the drawn plane, which need not be the origin of the frame.
        // The part along the axis is taken off below, as it adds nothing to the leverage.
        const sglVec3f arm = grabbed - frame.PointToGlobal((corners[0] + corners[2]) * 0.5f);
        location.RotateAround(
            center, axis,
            GetTurnByPull(toViewer, from.GetDirection(), axis, arm - axis * axis.dot(arm), pull));
        return location;
    }
    // The grabbed point goes round the axis, in the plane that stands upright on it.
    const auto start = MeetPlane(from, center, axis), end = MeetPlane(to, center, axis);
    if (start && end)
        location.RotateAround(center, axis,
                              float(OrientedAngle(*start - center, *end - center, axis)));
    return location;
}

bool CLitCuttingPlane::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    if (!viewport || !GetDrawable()) return false;
    // Fixed at the press, so the drag keeps its kind when the pointer later crosses an edge.
    m_dragMode = FindDragMode(*viewport, point);
    return true;
}

void CLitCuttingPlane::OnMouseMove(CLitViewport* viewport, const QPoint& press,
                                   const QPoint& current) {
    if (viewport)
        SetLocation(MakeLocationProperty(GetDraggedLocation(*viewport, press, current)).get());
}

void CLitCuttingPlane::OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                                 CLitPropertyMap* changes) {
    // A press and release that count as a click leave no change behind.
    if (!viewport || !changes || viewport->IsWithinClick(press, release)) return;
    const auto location = MakeLocationProperty(GetDraggedLocation(*viewport, press, release));
    location->SetChanged(true);
    changes->SetProperty(this, location);
}

void CLitCuttingPlane::SetHoverCursor() {
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (!viewport || !GetDrawable()) return;
    const std::optional<QPoint> pointer = viewport->GetCursorPos();
    const bool dragging = QGuiApplication::mouseButtons() & Qt::LeftButton;
    // During a drag the cursor shows the mode chosen at the press, whatever lies under the pointer
    // by then.
    const DragMode mode = pointer && !dragging ? FindDragMode(*viewport, *pointer) : m_dragMode;
    platform::showCursor(mode == DragMode::SLIDE ? CURSOR_SLIDE_PLANE : CURSOR_TURN_PLANE);
}
