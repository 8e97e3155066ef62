/*
 * Steps the camera by turns and shifts, and leads it from one whole view to another. The turns
 * change a copy of the camera's frame and pass it to MoveCamera, which stores it, marks the boxes
 * stale, renews the clip planes and asks for a picture. A View bundles location, projection, look
 * flag and window room: GetView reads one, SetView applies one, Blend computes one in between.
 * Glide shows such blends until the time is up or input waits, then sets the end view exactly.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/tree/LitUntold.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "platform/Input.h"

#include <QQuaternion>

#include <cmath>
#include <numbers>

// How the camera moves: step by step, and from one view to another.

void CLitNavigator::MoveCamera(const CLitFrame& frame) {
    BeginMove();
    CLitFrame straight = frame;
    straight.Orthonormalize(); // thousands of small turns add up
    m_camera->SetFrame(straight);
    OnCameraMoved();
}

void CLitNavigator::OnCameraMoved() {
    m_bBoxesValid = false;
    UpdateClipPlanes();
    if (m_pViewport) m_pViewport->DrawSoon();
}

void CLitNavigator::Orbit(float horizontal, float vertical, bool constrained,
                          const std::optional<sglVec3f>& pivot) {
    if (!m_camera || m_bRotationLocked) return;
    const sglVec3f center = pivot.value_or(m_camera->GetTargetPosition());
    CLitFrame frame = m_camera->GetFrame();
    // Copied before the tilt, so a free turn goes around the Y axis the camera had at the start.
    // The vertical axis keeps a level horizon level.
    const sglVec3f axis = constrained ? GetVerticalAxisVector() : frame.GetYAxis();
    frame.RotateAround(center, frame.GetXAxis(), vertical);
    frame.RotateAround(center, axis, horizontal);
    MoveCamera(frame);
}

// Through a narrow lens the head turns more slowly, so that the picture moves no faster.
void CLitNavigator::LookAround(float horizontal, float vertical, bool constrained) {
    const double usual = CLitPreferences::GetInstance().GetCameraPerspectiveDefault();
    // With a usual angle of 0.8, an angle of 0.4 halves the turn; 1.2 would give 1.5 and is capped
    // at 1.
    const float part =
        m_camera->IsPerspective() ? float(std::min(m_camera->GetFieldOfView() / usual, 1.0)) : 1;
    Orbit(horizontal * part, vertical * part, constrained, m_camera->GetFrame().GetOrigin());
}

void CLitNavigator::Roll(float angle) {
    if (!m_camera || m_bRotationLocked) return;
    CLitFrame frame = m_camera->GetFrame();
    frame.RotateAround(m_camera->GetTargetPosition(), frame.GetZAxis(), angle);
    MoveCamera(frame);
}

// What lies at the depth of the target follows the pointer.
void CLitNavigator::PanByPixels(float x, float y) {
    if (!m_camera || m_bPanLocked || !m_pViewport || m_pViewport->GetSize().isEmpty()) return;
    const sglWindow& window = m_camera->GetFrustum();
    // The frustum window is measured at the near plane, and in perspective lengths grow with
    // depth. A window 0.2 high over 1000 pixels gives 0.0002 a pixel; a target at 5 and a near
    // plane at 0.1 make it 0.01.
    double unit = (window.top - window.bottom) / m_pViewport->GetSize().height();
    if (m_camera->IsPerspective()) unit *= m_camera->GetTargetDistance() / m_camera->GetNear();
    const CLitFrame& frame = m_camera->GetFrame();
    // The camera goes against the pointer; y counts downward on the screen, hence no minus there.
    m_step.m_way = (frame.GetXAxis() * -x + frame.GetYAxis() * y) * float(unit);
    Translate(m_step.m_way);
}

void CLitNavigator::Translate(const sglVec3f& way) {
    if (!m_camera) return;
    CLitFrame frame = m_camera->GetFrame();
    frame.Translate(way);
    MoveCamera(frame);
}

// The target is read before the move and put back after it, so it stays in space and its distance
// changes. The camera looks along -Z: with the target 5 ahead, a distance of 1 leaves it 6 ahead.
void CLitNavigator::Dolly(float distance) {
    if (!m_camera) return;
    BeginMove();
    const sglVec3f target = m_camera->GetTargetPosition();
    CLitFrame frame = m_camera->GetFrame();
    frame.Translate(frame.GetZAxis() * distance);
    m_camera->SetFrame(frame);
    m_camera->SetTargetPosition(target);
    OnCameraMoved();
}

// Views

bool CLitNavigator::View::LooksLike(const View& other) const {
    // Window parts count just where both windows are the same, and the value of the unused
    // projection is ignored. Floats are compared because the navigator keeps former values as
    // floats, and rounding would count as a difference.
    return m_bPerspective == other.m_bPerspective &&
           m_location.GetFrame() == other.m_location.GetFrame() &&
           (m_room.m_window != other.m_room.m_window || m_room == other.m_room) &&
           (m_bPerspective ? float(m_dFieldOfView) == float(other.m_dFieldOfView)
                           : float(m_dOrthoSize) == float(other.m_dOrthoSize));
}

// The visible height follows the tangent of half the angle, so the tangent is scaled and not the
// angle. A scale of 2 turns 90 degrees into about 126.9, as the tangent goes from 1 to 2.
void CLitNavigator::View::Widen(double scale) {
    if (m_bPerspective)
        m_dFieldOfView = 2 * std::atan(std::tan(m_dFieldOfView / 2) * scale);
    else
        m_dOrthoSize *= scale;
}

namespace {

// Takes the view and the animation time when it is made. It holds the navigator by reference, so
// the navigator must outlive it.
class FormerView final : public LitUntold {
public:
    explicit FormerView(CLitNavigator& navigator)
        : m_navigator(navigator), m_view(navigator.GetView()), m_fTime(GetTime()) {}

    bool IsPresent() const override {
        if (!m_navigator.GetCamera()) return true;
        const CLitNavigator::View present = m_navigator.GetView();
        return present.LooksLike(m_view) && present.m_bLook == GetFormer().m_bLook;
    }
    void Restore() override { m_navigator.SetView(GetFormer()); }
    std::size_t GetMemoryUsage() const override { return sizeof(FormerView); }

private:
    float GetTime() const {
        const CLitVornic* const core =
            m_navigator.GetViewport() ? m_navigator.GetViewport()->GetVornic() : nullptr;
        return core && core->GetKeyframer() ? core->GetKeyframer()->GetTime() : 0;
    }
    // The animation's camera is elsewhere at another time.
    CLitNavigator::View GetFormer() const {
        CLitNavigator::View view = m_view;
        // The flag can be switched on here but not off. A view taken at time 10 without it comes
        // back with it at time 25.
        view.m_bLook |= GetTime() != m_fTime;
        return view;
    }

    CLitNavigator& m_navigator;
    const CLitNavigator::View m_view;
    const float m_fTime;
};

} // namespace

void CLitNavigator::AppendUntold(LitUntoldList& list) {
    if (m_camera) list.push_back(std::make_unique<FormerView>(*this));
}

CLitNavigator::View CLitNavigator::GetViewOf(const CLitCamera& camera) const {
    const bool perspective = camera.IsPerspective();
    return {camera.GetLocation(),
            perspective,
            perspective ? camera.GetFieldOfView() : m_fFormerFov,
            perspective ? m_fFormerHeight : camera.GetOrthoSize(),
            m_bLook,
            m_pViewport ? m_pViewport->GetRoom() : LitWindowRoom()};
}

CLitNavigator::View CLitNavigator::GetView() const { return GetViewOf(*m_camera); }

void CLitNavigator::SetProjection(const View& view) {
    // Both values are kept, though the camera receives just the one in use, so that a later switch
    // of projection finds the other.
    m_fFormerFov = float(view.m_dFieldOfView);
    m_fFormerHeight = float(view.m_dOrthoSize);
    if (view.m_bPerspective != m_camera->IsPerspective())
        m_camera->SetPerspectiveMode(view.m_bPerspective);
    if (view.m_bPerspective)
        SetFieldOfView(*m_camera, view.m_dFieldOfView);
    else
        m_camera->SetOrthoSize(view.m_dOrthoSize);
}

// The clip planes come after the projection, the location and the stale mark, so that they are
// computed for the new view.
void CLitNavigator::SetView(const View& view) {
    SetProjection(view);
    m_camera->SetLocation(view.m_location);
    m_bLook = view.m_bLook;
    m_bBoxesValid = false;
    UpdateClipPlanes();
    if (m_pViewport) m_pViewport->ReturnToRoom(view.m_room);
}

// The camera turns the shorter way while what it looks at slides over: it never passes through the
// model on its way to the other side.
CLitNavigator::View CLitNavigator::Blend(const View& from, const View& to, float time) {
    // Eases in and out: a time of 0.25 gives about 0.146, 0.5 gives 0.5 and 1 gives 1.
    const float u = (1 - std::cos(time * std::numbers::pi_v<float>)) / 2;
    struct Pose {
        QQuaternion m_rotation;
        sglVec3f m_center;
        float m_fDistance;
    };
    const auto getPose = [](const CLitLocation& location) {
        const CLitFrame frame = location.GetFrame().CopyWithoutScale();
        const sglVec3f x = frame.GetXAxis(), y = frame.GetYAxis(), z = frame.GetZAxis();
        const CLitFrame* const target = location.FindAttachedFrame();
        // The target's depth along the view direction, -Z. A target behind the camera, or none,
        // gives 0, and the center is then the eye itself.
        const float distance =
            target ? std::max(-frame.PointToLocal(target->GetOrigin()).z, 0.0f) : 0.0f;
        return Pose{QQuaternion::fromAxes({x.x, x.y, x.z}, {y.x, y.y, y.z}, {z.x, z.y, z.z}),
                    frame.GetOrigin() - z * distance, distance};
    };
    const Pose a = getPose(from.m_location), b = getPose(to.m_location);
    QVector3D axes[3];
    QQuaternion::slerp(a.m_rotation, b.m_rotation, u).getAxes(&axes[0], &axes[1], &axes[2]);
    const auto vector = [](const QVector3D& v) { return sglVec3f{v.x(), v.y(), v.z()}; };
    const sglVec3f z = vector(axes[2]);
    const sglVec3f center = a.m_center + (b.m_center - a.m_center) * u;
    const float distance = std::lerp(a.m_fDistance, b.m_fDistance, u);

    View view = to;
    // The eye is set back from the blended center along the blended axis. Between opposite views
    // 10 away from one center it stays 10 away, where a straight line between the eyes would cross
    // the center.
    view.m_location.SetFrame(CLitFrame(center + z * distance, vector(axes[0]), vector(axes[1])),
                             false);
    CLitFrame target;
    target.SetOrigin(center);
    view.m_location.SetAttachedFrameCopy(target);
    view.m_dFieldOfView = std::lerp(from.m_dFieldOfView, to.m_dFieldOfView, double(u));
    view.m_dOrthoSize = std::lerp(from.m_dOrthoSize, to.m_dOrthoSize, double(u));
    // What is seen in a window of another size gets its room when it is there.
    const LitSheetPart &room = from.m_room.m_shown,
                       next = to.m_room.m_window == from.m_room.m_window ? to.m_room.m_shown
                                                                         : LitSheetPart();
    // The window stays that of the start. Where the end has another window, the part shown heads
    // for the default, and Glide's last SetView brings the real room.
    view.m_room = {
        from.m_room.m_window,
        {std::lerp(room.m_fZoom, next.m_fZoom, u),
         {std::lerp(room.m_pan[0], next.m_pan[0], u), std::lerp(room.m_pan[1], next.m_pan[1], u)}}};
    return view;
}

// Refuses a second glide inside the first, which painting widgets could start, and a glide during
// undo or redo.
bool CLitNavigator::CanGlide() const {
    const CLitViewportManager* const manager = m_pViewport ? m_pViewport->GetManager() : nullptr;
    const CLitVornic* const core = manager ? manager->GetVornic() : nullptr;
    const CLitCommandManager* const commands = core ? core->GetCommandManager() : nullptr;
    return manager && manager->GetCameraSmoothTime() > 0 && manager->CanDrawCurrent() &&
           !m_pViewport->IsRedrawing() && !m_bGliding &&
           !(commands && (commands->IsUndoing() || commands->IsRedoing()));
}

void CLitNavigator::Glide(const View& from, const View& to) {
    // Blend takes the kind of projection from the end view, so a change of kind is made in one
    // jump.
    if (from.m_bPerspective == to.m_bPerspective && CanGlide() && !from.LooksLike(to)) {
        // Painting below can run other code; this reference keeps the navigator alive until the
        // end.
        const LitRef<CLitNavigator> held(this);
        const float length = float(m_pViewport->GetManager()->GetCameraSmoothTime());
        m_bGliding = true;
        // A whole picture that was asked for before would hold up the camera on its way.
        m_pViewport->PushRedrawLock(true);
        QElapsedTimer time;
        time.start();
        // Progress follows the clock, not the count of pictures: 100 milliseconds of 400 are a
        // quarter of the time. The viewport is tested each round, as painting may take it away.
        for (float gone = 0; gone < length && m_pViewport; gone = float(time.elapsed())) {
            SetView(Blend(from, to, gone / length));
            m_pViewport->Draw();
            platform::paintChangedWidgets();
            if (m_bKeepGliding ? platform::escapeWaiting() : platform::actionWaiting()) break;
        }
        m_bGliding = false;
        if (m_pViewport) m_pViewport->PopRedrawLock();
    }
    if (!m_pViewport) return;
    SetView(to);
    m_pViewport->Redraw();
}

void CLitNavigator::MoveTo(const CLitCamera& target, const LitWindowRoom& room) {
    if (!m_camera || !m_pViewport) return;
    RecordMove();
    m_bLook = false;
    View to = GetViewOf(target);
    to.m_room = room;
    Glide(GetView(), to);
}

void CLitNavigator::SetCamera(const LitForwardRef<CLitCamera>& camera, bool redraw) {
    if (camera.get() == m_camera.get()) return;
    // From here GetView reads the new camera. A first camera has no former view to glide from and
    // appears at once.
    const LitForwardRef<CLitCamera> former = std::exchange(m_camera, camera);
    m_bBoxesValid = false;
    m_start.reset();
    if (!camera || !m_pViewport) return;
    if (former) camera->AdoptNodes(*former);
    if (former) Glide(GetViewOf(*former), GetView());
    if (redraw) m_pViewport->Redraw();
}
