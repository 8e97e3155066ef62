/*
 * Turns presses, mouse moves, wheel notches and timer ticks into camera and sheet changes, and
 * gathers a run of them into one undo step. BeginDrag picks a mode, Drag carries it out and keeps
 * the latest motion in m_step, and EndDrag finishes the move or lets inertia repeat that motion on
 * a timer. BeginMove notes the view in m_start before a change; FinishMove empties it and records.
 * Wheel and sheet zoom have no release, so a timer set anew with each notch ends them.
 * CancelInteraction closes these and any coasting before something new begins.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitTargetObject.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/object/LitNavigationMap.h"

#include <QGuiApplication>

#include <cmath>
#include <numbers>

// From the mouse to the camera.

namespace {

// The numbers come back in OnTimer, which tells the timers apart by them, so they must differ.
enum Timer : int {
    TIMER_STEPS = 11000,
    TIMER_COAST = 11001,
    TIMER_ZOOM = 11003,
    TIMER_FLY = 11244
};

/// Milliseconds.
constexpr int WHEEL_REST = 750, COAST_PERIOD = 10, FLY_PERIOD = 20;
/// So long an animation's camera leaves those alone who have had a closer look while it plays.
constexpr int WHEEL_LOOK = 4000;
/// A button that is let go this soon after the last move throws the view on.
constexpr std::uint32_t FLICK_REST = 250;
/// A drag shorter than that keeps the view turning.
constexpr std::uint32_t SPIN_TIME = 100;

/// Radians for a pixel of an ordinary screen.
constexpr float ROTATION_STEP = std::numbers::pi_v<float> / 300;

/// What one notch of the wheel leaves of the height that is seen.
constexpr double WHEEL_SCALE = 0.8;
// The wheel delta of one notch. A delta of 120 scales the height seen by 0.8, 240 by 0.64 and -120
// by 1.25.
constexpr int WHEEL_NOTCH = 120;

/// What one notch leaves of the sheet's size, or makes of it the other way.
constexpr double SHEET_SMALLER = 0.9, SHEET_LARGER = 1.1;
/// Notches that a drag over the whole height counts for.
constexpr float SHEET_NOTCHES = 20;

// A range test: a mode whose number lies between the two ends counts as a rotation as well.
bool IsRotation(std::int32_t mode) {
    return mode >= LIT_NAVIGATION_ROTATE && mode <= LIT_NAVIGATION_ROTATE_FREE;
}

// Like the two helpers below, it answers false if one of the objects on the way is absent.
bool IsPlaying(const CLitViewport& viewport) {
    const CLitVornic* const core = viewport.GetVornic();
    return core && core->GetKeyframer() && core->GetKeyframer()->IsRunning();
}

bool IsInDialog(const CLitViewport& viewport) {
    const CLitVornic* const core = viewport.GetVornic();
    return core && core->GetKeyframer() && core->GetKeyframer()->IsInDialog();
}

bool HasActiveQuery(const CLitViewport& viewport) {
    const CLitQueryManager* const queries = viewport.GetQueries();
    return queries && queries->HasActiveQuery();
}

} // namespace

std::int32_t CLitNavigator::GetRightButtonAction(const LitMouse& mouse) {
    if (mouse.m_buttons & Qt::LeftButton) return LIT_NAVIGATION_ZOOM;
    return CLitPreferences::GetInstance().GetRightButtonMap().GetCurrentAction();
}

std::int32_t CLitNavigator::GetMiddleButtonAction() {
    return CLitPreferences::GetInstance().GetMiddleButtonMap().GetCurrentAction();
}

// Presses

void CLitNavigator::OnButtonDown(const LitMouse& mouse) {
    // Left pressed while right is down zooms, as does right pressed while left is down, so the
    // order of the buttons doesn't matter. In a fly mode both keep flying.
    const bool zooms = m_buttons & Qt::RightButton && !IsFlyMode(m_nMode);
    BeginDrag(Qt::LeftButton, zooms ? LIT_NAVIGATION_ZOOM : m_nMode, mouse);
}

void CLitNavigator::OnRightButtonDown(const LitMouse& mouse) {
    const std::int32_t action = IsFlyMode(m_nMode) ? m_nMode : GetRightButtonAction(mouse);
    if (action) BeginDrag(Qt::RightButton, action, mouse);
}

void CLitNavigator::OnMiddleButtonDown(const LitMouse& mouse) {
    const std::int32_t action = GetMiddleButtonAction();
    // An action of zero starts no drag, and the middle button can't take over from the right one.
    if (action && !(m_buttons & Qt::RightButton)) BeginDrag(Qt::MiddleButton, action, mouse);
}

// A second button changes what the drag does; it stays one move.
void CLitNavigator::BeginDrag(Qt::MouseButton button, std::int32_t mode, const LitMouse& mouse) {
    if (!m_pViewport || !m_camera) return;
    if (m_buttons == Qt::NoButton) {
        // Has to come before m_buttons is set: EndSteps finishes an open move only while no button
        // counts as down.
        CancelInteraction();
        m_pressPoint = mouse.m_point;
        m_bMoved = false;
        m_step = {};
        m_nPressTime = mouse.m_nTime;
        NoteSheet();
        m_pViewport->BeginCapture();
        // A rectangle needs no pivot, so the target stays where it is.
        if (!IsAreaMode(mode)) PickPivot(mouse.m_point);
    }
    m_buttons |= button;
    m_nDragMode = mode;
    m_lastPoint = mouse.m_point;
    if (IsFlyMode(mode)) {
        // Flight is measured from here, so time before the press isn't flown.
        m_sinceTick.start();
        m_pViewport->SetTimer(TIMER_FLY, FLY_PERIOD);
    }
    UpdateCursor();
}

// The view turns around what the user takes hold of.
void CLitNavigator::PickPivot(const QPoint& pixel) {
    // Cleared before the checks, so that a press with the zoom locked doesn't keep the mark of an
    // earlier pivot.
    m_bPivotPicked = false;
    if (m_bZoomLocked || !m_pViewport || !m_camera) return;
    const std::optional<sglVec3f> surface = FindSurface(pixel);
    m_bPivotPicked = surface.has_value();
    StepOutOfScene();
    // Over empty space the target has no new point to go to, so just its distance is brought up to
    // date.
    if (!surface) return UpdateTargetDistance();
    m_camera->SetTargetPosition(*surface);
    m_lastPivot = surface;
    CLitVornic* const core = m_pViewport->GetVornic();
    if (CLitTargetObject* const focus = core ? CLitTargetObject::Find(*core) : nullptr)
        focus->SetTargetPointAuto(*surface);
}

// Moves

void CLitNavigator::OnMouseMove(const LitMouse& mouse) {
    if (!m_pViewport || !m_camera || m_buttons == Qt::NoButton || m_bCoasting) return;
    const std::int32_t mode = GetMode();
    // The last point is updated even if the mode is locked. Otherwise the whole way made under the
    // lock would come as one jump after unlocking.
    const QPoint way = mouse.m_point - std::exchange(m_lastPoint, mouse.m_point);
    if (way.isNull() || IsLocked(mode)) return;
    // Set after the lock test, so a drag in a locked mode ends like a click.
    m_bMoved = true;
    m_moveTime = mouse.m_nTime;
    if (IsAreaMode(mode)) return DragArea();
    Drag(mode, float(way.x()), float(way.y()));
}

void CLitNavigator::DragArea() {
    // A rectangle drawn to the right zooms in, to the left out. Pressed at x 100, a mouse at 140
    // means in, at 90 or still at 100 it means out.
    const std::int32_t mode =
        m_lastPoint.x() > m_pressPoint.x() ? LIT_NAVIGATION_AREA_IN : LIT_NAVIGATION_AREA_OUT;
    if (std::exchange(m_nDragMode, mode) != mode) UpdateCursor();
    m_pViewport->Redraw(LIT_REDRAW_REPAINT);
}

bool CLitNavigator::IsLocked(std::int32_t mode) const {
    switch (mode) {
    case LIT_NAVIGATION_PAN:
    case LIT_NAVIGATION_PAN_PAPER:
        return m_bPanLocked;
    case LIT_NAVIGATION_ZOOM:
    case LIT_NAVIGATION_WHEEL:
    case LIT_NAVIGATION_AREA:
    case LIT_NAVIGATION_AREA_IN:
    case LIT_NAVIGATION_AREA_OUT:
    case LIT_NAVIGATION_ZOOM_PAPER:
        return m_bZoomLocked;
    // Modes not listed above, flying among them, answer to the rotation lock.
    default:
        return m_bRotationLocked;
    }
}

// What a lens magnifies moves more slowly under it.
double CLitNavigator::GetLensFactor() const {
    // Asked at the point of the press, so the speed doesn't change when the mouse leaves the lens
    // during the drag.
    const CLitInspector* const lens = m_pViewport->GetInspector();
    return lens && lens->IsEnabled() ? lens->GetScaleAt(m_pressPoint) : 1;
}

void CLitNavigator::Drag(std::int32_t mode, float x, float y) {
    const float lens = float(GetLensFactor());
    // With a pixel ratio of 1, 300 pixels make half a turn; with a ratio of 2 it takes 600. Under
    // a lens the angle is multiplied by its factor.
    const float step = lens * ROTATION_STEP / float(m_pViewport->GetPixelRatio());
    const bool free = CLitPreferences::GetInstance().GetCameraFreeRotation();
    // Kept for InertiaStep, which repeats it after the release. The way and the dolly start at
    // zero and are filled in by the modes that use them.
    m_step = {mode, -step * x, -step * y, {}, 0};
    switch (mode) {
    case LIT_NAVIGATION_PAN:
        PanByPixels(lens * x, lens * y);
        break;
    case LIT_NAVIGATION_ZOOM:
        DragZoom(y);
        break;
    case LIT_NAVIGATION_ROTATE:
        Orbit(m_step.m_fHorizontal, m_step.m_fVertical, !free);
        break;
    case LIT_NAVIGATION_ROTATE_FREE:
        Orbit(m_step.m_fHorizontal, m_step.m_fVertical, false);
        break;
    case LIT_NAVIGATION_LOOK_AROUND:
        LookAround(m_step.m_fHorizontal, m_step.m_fVertical, !free);
        break;
    case LIT_NAVIGATION_ROLL:
        // The sign is the opposite of what m_step holds, which is why InertiaStep negates the
        // angle when it rolls.
        Roll(step * x);
        break;
    case LIT_NAVIGATION_FLY:
    case LIT_NAVIGATION_FLY + 1:
        // Flying steers with a fifth of the usual angle. Holding Alt has the same effect here as
        // the preference for free rotation.
        LookAround(m_step.m_fHorizontal / 5, m_step.m_fVertical / 5,
                   !free && !(QGuiApplication::keyboardModifiers() & Qt::AltModifier));
        break;
    case LIT_NAVIGATION_PAN_PAPER:
        DragPaper(x, y);
        break;
    case LIT_NAVIGATION_ZOOM_PAPER:
        // Turned into a wheel delta: in a view 800 high, 40 pixels give 20 * 120 * 40 / 800 = 120,
        // one notch. The preference for a reversed wheel is applied in StepViewZoom, not here.
        StepViewZoom(int(
            std::lround(SHEET_NOTCHES * WHEEL_NOTCH * y / float(m_pViewport->GetSize().height()))));
        break;
    }
}

void CLitNavigator::DragZoom(float y) {
    if (CLitPreferences::GetInstance().GetMouseWheelReverse()) y = -y;
    // The whole height counts as 2, a factor of about 7.4. Being an exponent, two moves of 10
    // pixels give the same as one of 20, apart from the limits.
    const float part = float(GetLensFactor()) * 2 * y / float(m_pViewport->GetSize().height());
    // An orthographic view zooms by its size, not by moving. The dolly in m_step stays zero, so a
    // throw has no zoom to carry on.
    if (!m_camera->IsPerspective()) {
        BeginMove();
        m_camera->SetOrthoSize(m_camera->GetOrthoSize() * LimitScale(std::exp(part), 0));
        return OnCameraMoved();
    }
    m_step.m_fDolly = GetWayBack(std::exp(part));
    Dolly(m_step.m_fDolly);
}

// Quick from afar, fine near what the user looks at, but never so fine that it can't be passed.
float CLitNavigator::GetWayBack(double scale) const {
    // The smallest distance that steps are reckoned from. In a scene with a diagonal of 2000 it is
    // 1, so a camera that has reached or passed its target still gets on.
    const float least = GetSceneBox(*m_camera).GetDiagonal() / 2000;
    // What lies behind the camera would be left behind faster and faster.
    const float depth = -m_camera->GetFrame().PointToLocal(m_camera->GetTargetPosition()).z;
    // The camera looks along its negative z axis, so a target behind it has a negative depth and
    // the least distance takes over.
    const float distance = std::max(depth, least);
    // Positive is backwards. At distance 100 a scale of 0.8 gives -20, and 1.25 gives 25 if the
    // limit allows it. The limit is asked only on the way back.
    return distance * float((scale > 1 ? LimitScale(scale, distance) : scale) - 1);
}

void CLitNavigator::DragPaper(float x, float y) {
    CLitIPaper* const paper = m_pViewport->GetPaper();
    if (!paper || !paper->UpdatePaperFormat()) return;
    const float unit = paper->PaperLengthToScreen(1, *m_pViewport);
    // Written this way round so that a result that isn't a number is turned away too, before the
    // divisions.
    if (!(unit > 0)) return;
    const auto [panX, panY] = m_pViewport->GetPan();
    // The pan is in lengths of paper: with 4 pixels to the unit, a drag of 20 pixels takes 5 from
    // it. The undo step comes at the release, from RecordSheetMove.
    m_pViewport->SetPan({panX - x / unit, panY - y / unit});
    m_pViewport->DrawSoon();
}

// Releases

void CLitNavigator::OnButtonUp(const LitMouse& mouse) { EndDrag(Qt::LeftButton, mouse); }

void CLitNavigator::OnMiddleButtonUp(const LitMouse& mouse) { EndDrag(Qt::MiddleButton, mouse); }

void CLitNavigator::OnRightButtonUp(const LitMouse& mouse) {
    // The special case needs the right button alone, a tool at work and a mouse that has stayed
    // within a click. All else is an ordinary release.
    if (m_buttons != Qt::RightButton || !m_pViewport || !HasActiveQuery(*m_pViewport) ||
        !m_pViewport->IsWithinClick(m_pressPoint, mouse.m_point))
        return EndDrag(Qt::RightButton, mouse);
    // A click tells the tool that this was all.
    CancelDrag();
    m_pViewport->GetQueries()->OnKeyUp(Qt::Key_End);
    // Asked once more, because the key may have ended the query or taken the viewport away.
    if (m_pViewport && HasActiveQuery(*m_pViewport)) LeaveNavigation();
}

// Brings the drag into line with the buttons that are really down, for a release that wasn't
// reported. EndDrag ignores a button that took no part. The last known point is used, so the view
// doesn't jump to where the mouse is now.
void CLitNavigator::FollowButtons(const LitMouse& mouse) {
    if (m_buttons & ~mouse.m_buttons) m_moveTime.reset(); // nothing was thrown
    for (const Qt::MouseButton button : {Qt::LeftButton, Qt::MiddleButton, Qt::RightButton})
        if (!(mouse.m_buttons & button))
            EndDrag(button, {m_lastPoint, mouse.m_buttons, mouse.m_keys});
}

// Needs a viewport. It neither records nor restores anything; the callers settle the move after
// it.
void CLitNavigator::LetGo() {
    m_buttons = Qt::NoButton;
    m_nDragMode = LIT_NAVIGATION_NONE;
    m_pViewport->KillTimer(TIMER_FLY);
    m_pViewport->EndCapture();
    UpdateCursor();
}

void CLitNavigator::CancelDrag() {
    if (m_buttons == Qt::NoButton || !m_pViewport || !m_camera) return;
    // Emptying m_start keeps FinishMove from recording what was just taken back. A flight isn't
    // taken back: its start stays, and FinishMove makes a step of it.
    if (m_start && !IsFlyMode(m_nDragMode)) SetView(*std::exchange(m_start, {}));
    TakeBackSheet();
    LetGo();
    FinishMove();
}

void CLitNavigator::TakeBackSheet() {
    // Copied, because ending the zoom can overwrite m_sheet.
    const auto [zoom, pan, shown] = m_sheet;
    if (m_pViewport->GetZoom() == zoom && m_pViewport->GetPan() == pan) return;
    // CancelDrag calls this before LetGo. The button still counts as down, so EndViewZoom records
    // no step for a zoom that is being undone.
    EndViewZoom();
    m_pViewport->SetZoom(zoom, false);
    m_pViewport->SetPan(pan);
    LitSetPaperShown(shown);
}

void CLitNavigator::EndDrag(Qt::MouseButton button, const LitMouse& mouse) {
    if (!(m_buttons & button) || !m_pViewport || !m_camera) return;
    if (m_buttons != button) {
        // The other button goes on with what it does alone.
        m_buttons &= ~Qt::MouseButtons(button);
        // Of the buttons left, the middle one decides first, then the right one outside the fly
        // modes, then the navigation mode. Start view and press point stay, so the drag remains
        // one move.
        m_nDragMode = m_buttons & Qt::MiddleButton ? GetMiddleButtonAction()
                      : m_buttons & Qt::RightButton && !IsFlyMode(m_nMode)
                          ? GetRightButtonAction(mouse)
                          : m_nMode;
        m_lastPoint = mouse.m_point;
        return UpdateCursor();
    }
    // Saved here because LetGo resets the mode.
    const std::int32_t mode = m_nDragMode;
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    // Before the view is let go: to leave the navigation stops a view that turns by itself.
    const bool toTool = HasActiveQuery(*m_pViewport);
    // With volatile camera modes a drag that moved gives the mouse back, to the tool if one is
    // active, else to selecting. A mere click leaves navigation only for a tool.
    if (m_bMoved && preferences.GetCameraModeVolatile())
        m_pViewport->SetInteractionMode(toTool ? LitViewportMode::LIT_QUERY
                                               : LitViewportMode::LIT_SELECT);
    else if (toTool)
        LeaveNavigation();
    LetGo();
    RecordSheetMove();
    if (!m_bMoved) {
        UpdateTargetDistance(); // from the pivot back to the view axis
    } else if (IsAreaMode(mode)) {
        // A hand that trembles in a click doesn't mean a rectangle.
        if (!m_pViewport->IsWithinClick(m_pressPoint, mouse.m_point)) {
            // Its scope ends before FinishMove, so the zoom is already recorded and m_start empty
            // when FinishMove redraws.
            const Move move(*this);
            ZoomToRectSmooth(m_pressPoint, mouse.m_point);
        }
        FinishMove();
    } else if (preferences.GetCameraInertia() && !IsFlyMode(mode) && m_moveTime &&
               mouse.m_nTime - *m_moveTime < FLICK_REST && !IsPlaying(*m_pViewport)) {
        // Only a turn can go on for ever and keep the model in sight.
        StartInertia(mouse.m_nTime - m_nPressTime >= SPIN_TIME || !IsRotation(m_step.m_nMode));
    } else {
        FinishMove();
    }
    if (m_pViewport) m_pViewport->UpdateCursor();
}

// Back to the tool at work.
void CLitNavigator::LeaveNavigation() {
    m_pViewport->SetInteractionMode(LitViewportMode::LIT_QUERY, false);
}

void CLitNavigator::BeginOpenMove() {
    // An earlier start is kept, so a hundred small changes still make one step. No timer is set
    // here, so the caller has to see to the end.
    if (!m_start) m_start = GetView();
    m_bLook = true;
}

// Before each change that the user makes to the camera.
void CLitNavigator::BeginMove() {
    if (!m_pViewport) return;
    BeginOpenMove();
    // Drags and coasting have an end of their own. Other steps, such as wheel notches, end when
    // 750 milliseconds pass without a new one.
    if (m_buttons == Qt::NoButton && !m_bCoasting) m_pViewport->SetTimer(TIMER_STEPS, WHEEL_REST);
}

// The camera rests: the whole picture, and one step to undo.
void CLitNavigator::FinishMove() {
    // Taken out first, so that a call that comes back here during the recording finds no open move
    // and can't record it twice.
    const std::optional<View> start = std::exchange(m_start, {});
    if (!m_pViewport || !m_camera) return;
    m_pViewport->KillTimer(TIMER_STEPS);
    // A spin that a key starts later goes on with an ordinary turn only.
    if (m_step.m_nMode != LIT_NAVIGATION_ROTATE) m_step = {};
    UpdateTargetDistance();
    if (start) Record(*start);
    m_pViewport->Redraw();
}

// Wheel

void CLitNavigator::OnWheelZoom(const LitMouse& mouse, int delta) {
    if (m_bZoomLocked || m_buttons != Qt::NoButton || !m_pViewport || !m_camera || !delta) return;
    // Just for the first notch of a series. Later it would close the open move and make a step of
    // every notch.
    if (!m_bWheel) CancelInteraction();
    // Notches in one place need no picture between them.
    if (!m_bWheel || !m_pViewport->IsWithinClick(m_lastPoint, mouse.m_point)) {
        UpdateTargetDistance();
        m_dWheelDepth = GetDepthAt(mouse.m_point);
        m_lastPoint = mouse.m_point;
    }
    if (!std::exchange(m_bWheel, true)) UpdateCursor();
    m_sinceWheel.invalidate();
    // The clock is valid only if an animation is playing; OnTimer tells by it how long to wait.
    if (IsPlaying(*m_pViewport)) m_sinceWheel.start();
    BeginMove();
    if (CLitPreferences::GetInstance().GetMouseWheelReverse()) delta = -delta;
    const double scale = std::pow(WHEEL_SCALE, double(delta) / WHEEL_NOTCH);
    const CLitFrame former = m_camera->GetFrame();
    Rescale(*m_camera, LimitScale(scale, m_dWheelDepth), mouse.m_point, mouse.m_point,
            m_dWheelDepth);
    // In the former frame the new origin lies at negative z after a move forward: from depth 100,
    // going 20 ahead leaves 80. So the following notches need no new look at the depth.
    m_dWheelDepth += former.PointToLocal(m_camera->GetFrame().GetOrigin()).z;
    OnCameraMoved();
}

// Of the wheel or of keys.
void CLitNavigator::EndSteps() {
    if (!m_pViewport) return;
    m_pViewport->KillTimer(TIMER_STEPS);
    // The next notch counts as the first of a new series.
    if (std::exchange(m_bWheel, false)) m_pViewport->UpdateCursor();
    // During a drag or coasting the open move belongs to those, and they finish it.
    if (m_start && m_buttons == Qt::NoButton && !m_bCoasting) FinishMove();
}

void CLitNavigator::StepViewZoom(int delta) {
    CLitIPaper* const paper = m_pViewport ? m_pViewport->GetPaper() : nullptr;
    if (!paper || m_bZoomLocked || !delta) return;
    // Within a drag BeginDrag has already done both, and noting the sheet again would lose its
    // start.
    if (!m_bViewZoom && m_buttons == Qt::NoButton) {
        CancelInteraction();
        NoteSheet();
    }
    // BeginZoom comes once in a series and is answered by the EndZoom in EndViewZoom.
    if (!std::exchange(m_bViewZoom, true)) paper->BeginZoom(*m_pViewport);
    m_pViewport->SetTimer(TIMER_ZOOM, WHEEL_REST);
    if (CLitPreferences::GetInstance().GetMouseWheelReverse()) delta = -delta;
    const double scale =
        std::pow(delta > 0 ? SHEET_SMALLER : SHEET_LARGER, std::abs(double(delta)) / WHEEL_NOTCH);
    // A delta of 120 leaves 0.9 of the zoom, 240 leaves 0.81 and -120 makes it 1.1.
    m_pViewport->SetZoom(m_pViewport->GetZoom() * float(scale), true);
}

void CLitNavigator::EndViewZoom() {
    m_pViewport->KillTimer(TIMER_ZOOM);
    CLitIPaper* const paper = m_pViewport->GetPaper();
    // The flag is cleared even if the paper is gone, so the series can't stay open.
    if (!std::exchange(m_bViewZoom, false) || !paper) return;
    paper->EndZoom(*m_pViewport);
    // During a drag the step is left to EndDrag, which records the sheet once for all of it.
    if (m_buttons == Qt::NoButton) RecordSheetMove();
}

// What moves by itself

void CLitNavigator::OnTimer(int timer) {
    if (!m_pViewport || !m_camera) return;
    switch (timer) {
    case TIMER_STEPS:
        // While an animation plays the timer goes on ticking and the move stays open until more
        // than 4000 milliseconds have passed since the last notch. With ticks every 750 the one at
        // 3750 still waits and the one at 4500 ends it.
        if (!IsPlaying(*m_pViewport) || !m_sinceWheel.isValid() ||
            m_sinceWheel.hasExpired(WHEEL_LOOK))
            EndSteps();
        break;
    case TIMER_COAST:
        InertiaStep();
        break;
    case TIMER_ZOOM:
        EndViewZoom();
        break;
    case TIMER_FLY:
        Fly();
        break;
    }
}

void CLitNavigator::CancelInteraction() {
    // A drag with a button held goes on; CancelDrag is what ends that.
    StopInertia();
    EndSteps();
    if (m_pViewport) EndViewZoom();
}

void CLitNavigator::StartInertia(bool decays) {
    // EndDrag lets a turn spin on without end if the whole drag took under 100 milliseconds.
    // Pressed at 0, last moved at 60 and let go at 80, it spins; let go at 150, it fades out.
    if (!m_pViewport || (IsPlaying(*m_pViewport) && IsShown())) return;
    // Nothing to go on with: half a degree every hundredth of a second.
    if (!decays && !IsRotation(m_step.m_nMode))
        m_step = {LIT_NAVIGATION_ROTATE, 2 * std::numbers::pi_v<float> / 180, 0, {}, 0};
    m_bDecays = decays;
    m_bCoasting = true;
    m_sinceCoast.start();
    m_sinceTick.start();
    m_pViewport->SetTimer(TIMER_COAST, COAST_PERIOD);
}

void CLitNavigator::StopInertia() {
    // The flag falls first, so a second call does nothing.
    if (!std::exchange(m_bCoasting, false) || !m_pViewport) return;
    m_pViewport->KillTimer(TIMER_COAST);
    // Cleared before FinishMove, which would keep an ordinary turn. After a stopped coasting a new
    // spin begins with the default turn.
    m_step = {};
    FinishMove();
}

void CLitNavigator::InertiaStep() {
    if (IsPlaying(*m_pViewport) || IsInDialog(*m_pViewport)) return StopInertia();
    // As far as it would have come since the last time, however long that took to draw.
    float part = 0.25f * float(m_sinceTick.nsecsElapsed()) * 1e-6f / COAST_PERIOD;
    // A tick after 10 milliseconds carries a quarter of the last step, one after 40 the whole of
    // it, so slow drawing doesn't slow the motion.
    m_sinceTick.start();
    if (m_bDecays) {
        const CLitViewportManager* const manager = m_pViewport->GetManager();
        // Without a manager the length is zero, and the coasting stops at its first tick.
        const float length = manager ? float(manager->GetCameraSmoothTime()) : 0;
        const float gone = float(m_sinceCoast.elapsed());
        if (gone >= length) return StopInertia();
        // Falls smoothly from 1 to 0: with a length of 1000, half the speed is left at 500.
        part *= (1 + std::cos(gone / length * std::numbers::pi_v<float>)) / 2;
    }
    const bool free = CLitPreferences::GetInstance().GetCameraFreeRotation();
    switch (m_step.m_nMode) {
    case LIT_NAVIGATION_PAN:
        Translate(m_step.m_way * part);
        break;
    case LIT_NAVIGATION_ZOOM:
        Dolly(m_step.m_fDolly * part);
        break;
    case LIT_NAVIGATION_ROLL:
        Roll(-m_step.m_fHorizontal * part);
        break;
    case LIT_NAVIGATION_ROTATE:
    case LIT_NAVIGATION_ROTATE_FREE:
        Orbit(m_step.m_fHorizontal * part, m_step.m_fVertical * part,
              m_step.m_nMode == LIT_NAVIGATION_ROTATE && !free);
        break;
    case LIT_NAVIGATION_LOOK_AROUND:
        LookAround(m_step.m_fHorizontal * part, m_step.m_fVertical * part, !free);
        break;
    default:
        // Other modes have no motion to repeat. Stopping also finishes the move, so it still gets
        // its undo step.
        StopInertia();
    }
}

// Forward while a button is down: a quarter of a percent of the scene every fiftieth of a second.
void CLitNavigator::Fly() {
    // One tick is 20 milliseconds. A pause of 300 would be 15 ticks but counts as 5, so a slow
    // picture doesn't throw the camera far ahead.
    const float ticks = std::min(float(m_sinceTick.nsecsElapsed()) * 1e-6f / FLY_PERIOD, 5.0f);
    // Restarted before the checks below, so time spent standing still isn't made up for later.
    m_sinceTick.start();
    const CLitVornic* const core = m_pViewport->GetVornic();
    if (!IsFlying() || m_bRotationLocked || !core || !core->GetSceneManager()) return;
    const Qt::KeyboardModifiers keys = QGuiApplication::keyboardModifiers();
    const bool both = m_buttons.testFlags(Qt::LeftButton | Qt::RightButton);
    // Both buttons or Shift hold the camera in place, while the mouse can still turn it.
    if (both || keys & Qt::ShiftModifier) return;
    // Negative because forward is against the z axis. With a speed of 0.005 and a diagonal of
    // 1000, one tick goes 2.5 forward.
    float way = -m_fFlySpeed / 2 * core->GetSceneManager()->GetSceneBounds().GetDiagonal() * ticks;
    // Control and the right button together still reverse it just once.
    if (keys & Qt::ControlModifier || m_buttons & Qt::RightButton) way = -way;
    // A flight counts as a move even if the mouse lay still, or EndDrag would treat the release as
    // a click.
    m_bMoved = true;
    Translate(m_camera->GetFrame().GetZAxis() * way);
}
