/*
 * Turns the raw reports of a 3D mouse into camera moves, one batch at a time. OnRawInput keeps the
 * cap's latest position in m_cap, leaves out what the navigator has locked, and then either ends
 * the motion or moves the camera by what has just come in. The start of a motion cancels other
 * interaction and prepares the pivot and the highlighting; the return to rest closes it. m_bHeld
 * tells whether a motion is under way, so that its end is handled once.
 */
#include "gui/player/LitSpaceMouse.h"

#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <QtEndian>

#include <cmath>
#include <utility>

namespace {

constexpr std::uint16_t SPACE_MOUSE_VENDOR = 0x046D;
enum SpaceMouseReport : char { REPORT_TRANSLATION = 1, REPORT_ROTATION, REPORT_BUTTONS };
// One byte for the kind of report, then three axes of two bytes each. ReadAxes relies on this
// length having been checked.
constexpr qsizetype AXES_REPORT_SIZE = 7;

constexpr float RADIANS_PER_UNIT = 0.0001f;
constexpr float PIXELS_PER_UNIT = 0.1f;

/// The device's Y points at the user and its Z down.
sglVec3f ReadAxes(const QByteArray& report) {
    const auto axis = [&report](int i) {
        return float(qFromLittleEndian<qint16>(report.constData() + 1 + 2 * i));
    };
    // Raw values (10, 20, 30) become (10, -30, -20).
    return {axis(0), -axis(2), -axis(1)};
}

CLitKSelectionManager* GetSelectionOf(const CLitViewport& viewport) {
    return viewport.GetVornic() ? viewport.GetVornic()->GetSelectionManager() : nullptr;
}

} // namespace

void CLitSpaceMouse::OnRawInput(const std::vector<platform::MotionReport>& reports) {
    Motion motion;
    // An empty batch is accepted: it leaves hasAxes false, which clears m_cap below and so ends
    // the motion. A lone button report does the same.
    bool isAccepted = reports.empty(), hasAxes = false;
    for (const auto& [vendor, bytes] : reports) {
        if (vendor != SPACE_MOUSE_VENDOR || bytes.isEmpty()) continue;
        isAccepted |= bytes[0] == REPORT_BUTTONS;
        if (bytes.size() < AXES_REPORT_SIZE) continue;
        // The local motion holds only what this batch brought, while m_cap remembers both halves
        // across batches.
        if (bytes[0] == REPORT_TRANSLATION)
            motion.m_translation = m_cap.m_translation = ReadAxes(bytes);
        else if (bytes[0] == REPORT_ROTATION)
            motion.m_rotation = m_cap.m_rotation = ReadAxes(bytes);
        else
            continue;
        isAccepted = hasAxes = true;
    }
    CLitNavigator* const navigator = m_viewport.GetNavigator();
    if (!isAccepted || !navigator || !navigator->GetCamera()) return;
    if (!hasAxes) m_cap = {};
    // Rest is judged by m_cap and without locked axes: a cap that is only pushed along a locked
    // axis counts as at rest.
    if (WithoutLocked(m_cap, *navigator).IsRest()) return EndNavigation(*navigator);

    navigator->StopInertia();
    // Reports that come during a timed move or a drag are dropped. So are those for an empty
    // viewport, since MoveCamera divides by its size.
    if (navigator->IsTimedMove() || navigator->IsDragged() || m_viewport.GetSize().isEmpty())
        return;
    // What else has moved the camera meanwhile is a step of its own.
    if (!m_bHeld || !navigator->HasUnrecordedMove()) BeginNavigation(*navigator);
    // Moves by this batch alone; with m_cap, a half that wasn't sent again would be applied twice.
    MoveCamera(*navigator, WithoutLocked(motion, *navigator));
    // A tool at work still shows what lies under the pointer.
    CLitKSelectionManager* const selection = GetSelectionOf(m_viewport);
    if (const auto pointer = m_viewport.GetCursorPos();
        pointer && selection && selection->IsHighlightEnabled())
        selection->UpdateHover(*pointer, false);
    m_viewport.DrawSoon();
}

CLitSpaceMouse::Motion CLitSpaceMouse::WithoutLocked(Motion motion,
                                                     const CLitNavigator& navigator) {
    if (navigator.IsRotationLocked()) motion.m_rotation = {};
    if (navigator.IsPanLocked()) motion.m_translation.x = motion.m_translation.y = 0;
    if (navigator.IsZoomLocked()) motion.m_translation.z = 0;
    return motion;
}

void CLitSpaceMouse::BeginNavigation(CLitNavigator& navigator) {
    m_bHeld = true;
    navigator.CancelInteraction();
    navigator.BeginOpenMove();
    if (const auto pointer = m_viewport.GetCursorPos()) navigator.PickPivot(*pointer);
    CLitKSelectionManager* const selection = GetSelectionOf(m_viewport);
    if (!selection) return;
    selection->PauseHighlight(CLitKSelectionManager::LIT_PAUSED_BY_MOTION, true);
    if (!selection->IsHighlightEnabled()) selection->DropHover();
}

void CLitSpaceMouse::EndNavigation(CLitNavigator& navigator) {
    if (!std::exchange(m_bHeld, false)) return;
    navigator.CancelInteraction();
    ResumeHighlight();
    m_viewport.Redraw();
}

void CLitSpaceMouse::ResumeHighlight() {
    if (CLitKSelectionManager* const selection = GetSelectionOf(m_viewport))
        selection->PauseHighlight(CLitKSelectionManager::LIT_PAUSED_BY_MOTION, false);
}

void CLitSpaceMouse::MoveCamera(CLitNavigator& navigator, const Motion& motion) {
    CLitCamera& camera = *navigator.GetCamera();
    const CLitFrame& former = camera.GetFrame();
    const sglVec3f target = camera.GetTargetPosition();
    const sglVec3f angles = motion.m_rotation * RADIANS_PER_UNIT;
    const bool isFree = CLitPreferences::GetInstance().GetCameraFreeRotation();
    CLitFrame frame = former;
    // All three turns take their axes from the former frame, so that an earlier turn doesn't tilt
    // the axis of the next.
    frame.RotateAround(target, former.GetZAxis(), angles.z);
    frame.RotateAround(target, former.GetXAxis(), -angles.x);
    frame.RotateAround(target, isFree ? former.GetYAxis() : navigator.GetVerticalAxisVector(),
                       -angles.y);
    frame.Orthonormalize();

    const sglVec3f pixels = motion.m_translation * PIXELS_PER_UNIT;
    const auto width = float(m_viewport.GetSize().width());
    const auto height = float(m_viewport.GetSize().height());
    sglVec3f aside{}, back{};
    if (camera.IsPerspective()) {
        // The height of what is seen at the depth of the target.
        const float span =
            2 * float(std::tan(camera.GetFieldOfView() / 2)) * camera.GetTargetDistance();
        aside = {-span * pixels.x / width, -span * pixels.y / height, 0};
        // The exponential keeps the factor above zero and lets equal pushes there and back cancel
        // out: at a height of 1000, 10 pixels give about 1.01 and -10 about 0.99.
        back.z = navigator.GetWayBack(std::exp(pixels.z / height));
    } else {
        const auto pixel = float(camera.GetOrthoHeight() * camera.GetOrthoAspect()) / width;
        aside = {-pixel * pixels.x, -pixel * pixels.y, 0};
        const double size = camera.GetOrthoSize() + pixel / camera.GetOrthoAspect() * pixels.z;
        // A parallel view looks the same from any distance, so its size changes instead of its
        // position. A report that would bring the size to zero or below leaves it as it is.
        if (size > 0)
            camera.SetOrthoSize(camera.GetOrthoSize() *
                                navigator.LimitScale(size / camera.GetOrthoSize(), 0));
    }
    // Taken along the axes after the turn. The target gets this shift but not the way back, so its
    // distance changes only with the latter.
    aside = frame.VectorToGlobal(aside);
    frame.Translate(aside + frame.VectorToGlobal(back));
    camera.SetFrame(frame);
    camera.SetTargetPosition(target + aside);
    navigator.InvalidateBoxes();
    // A camera that has come through what it went for goes on to what lies behind that.
    if (frame.PointToLocal(target).z > 0) navigator.UpdateTargetDistance();
    navigator.UpdateClipPlanes();
}
