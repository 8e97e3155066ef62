/*
 * Turns presses, moves, wheel notches and timer ticks into camera moves, and each finished move
 * into one command. A press stores the view in m_start, moves change the camera directly, and the
 * release either finishes the move or lets it coast on with the last step. The wheel gathers its
 * notches in the same way until it rests. Drag, wheel and coasting share m_start, so one has to be
 * finished before the next begins: FinishMove leads to Commit, which goes back to m_start and
 * pushes the whole way at once.
 */
#include "engine/actors/LitTargetObject.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/LitCmdChangePropertyMap.h"
#include "engine/commands/LitCommandManager.h"
#include "engine/document/LitIQueries.h"
#include "engine/document/LitKPropertyManager.h"
#include "engine/document/LitSceneManager.h"
#include "engine/document/LitVornic.h"
#include "engine/geometry/LitPropFrame.h"
#include "engine/paper/LitInspector.h"
#include "engine/render/LitRenderer.h"
#include "engine/settings/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitNavigator.h"
#include "Fennix/LitNavigationMap.h"
#include "Fennix/LitPropNumerical.h"

#include <QGuiApplication>

#include <cmath>
#include <numbers>

// From the mouse to the camera.

namespace {

// Each number names one timer of the viewport: it is started with SetTimer, comes back through
// OnTimer and ends with KillTimer.
enum Timer : int {
    TIMER_WHEEL = 11000,
    TIMER_COAST = 11001,
    TIMER_ZOOM = 11003,
    TIMER_FLY = 11244
};

/// Milliseconds.
constexpr int WHEEL_REST = 750, COAST_PERIOD = 10, FLY_PERIOD = 20;
/// A button that is let go this soon after the last move throws the view on.
constexpr int FLICK_REST = 250;
/// A drag shorter than that keeps the view turning.
constexpr int SPIN_TIME = 100;
/// Pixels within which a press and its release are a click.
constexpr int CLICK_REACH = 5;

// Radians for each pixel: 0.6 degrees, so that a drag over 300 pixels makes half a turn.
constexpr float ROTATION_STEP = std::numbers::pi_v<float> / 300;

/// What one notch of the wheel leaves of the height that is seen.
constexpr double WHEEL_SCALE = 0.8;
// Qt counts wheel angles in eighths of a degree, and a usual notch of 15 degrees makes 120.
constexpr int WHEEL_NOTCH = 120;

// Flying has two modes with neighbouring numbers, and both are treated alike here.
bool IsFly(std::int32_t mode) {
    return mode == LIT_NAVIGATION_FLY || mode == LIT_NAVIGATION_FLY + 1;
}

// Counts on the area modes being numbered in a row from LIT_NAVIGATION_AREA to
// LIT_NAVIGATION_AREA_OUT.
bool IsArea(std::int32_t mode) {
    return mode >= LIT_NAVIGATION_AREA && mode <= LIT_NAVIGATION_AREA_OUT;
}

bool IsPlaying(const CLitViewport& viewport) {
    const CLitVornic* const core = viewport.GetVornic();
    return core && core->GetKeyframer() && core->GetKeyframer()->IsRunning();
}

bool HasActiveQuery(const CLitViewport& viewport) {
    const CLitIQueries* const queries = viewport.GetQueries();
    return queries && queries->HasActiveQuery();
}

} // namespace

std::int32_t CLitNavigator::GetRightButtonAction() const {
    // Left and right together zoom, whatever the user has chosen for the right button alone.
    // OnLButtonDown does the same for the other order of presses.
    if (m_buttons & Qt::LeftButton) return LIT_NAVIGATION_ZOOM;
    return CLitPreferences::GetInstance().GetRightButtonMap().GetCurrentAction();
}

std::int32_t CLitNavigator::GetMiddleButtonAction() {
    return CLitPreferences::GetInstance().GetMiddleButtonMap().GetCurrentAction();
}

// Presses

void CLitNavigator::OnLButtonDown(const LitMouse& mouse) {
    // Asked before the left button is added, to know whether it joins the right one.
    const bool both = m_buttons & Qt::RightButton;
    m_buttons |= Qt::LeftButton;
    BeginDrag(both ? LIT_NAVIGATION_ZOOM : m_nMode, mouse);
}

void CLitNavigator::OnRButtonDown(const LitMouse& mouse) {
    // While flying, the right button keeps that mode, since Fly reads the buttons itself to turn
    // back or to stand still.
    const std::int32_t action = IsFly(m_nMode) ? m_nMode : GetRightButtonAction();
    // A button without an action isn't noted in m_buttons, and so EndDrag ignores its release.
    if (!action) return;
    m_buttons |= Qt::RightButton;
    BeginDrag(action, mouse);
}

void CLitNavigator::OnMButtonDown(const LitMouse& mouse) {
    const std::int32_t action = GetMiddleButtonAction();
    // The middle button works only alone; during another drag it is ignored, and so is its
    // release.
    if (!action || m_buttons != Qt::NoButton) return;
    m_buttons |= Qt::MiddleButton;
    BeginDrag(action, mouse);
}

// The second press of a quick pair comes as a double click instead of a press. Passing it on keeps
// two short drags in a row working.
void CLitNavigator::OnDoubleClick(const LitMouse& mouse) {
    if (mouse.m_buttons & Qt::MiddleButton)
        OnMButtonDown(mouse);
    else if (mouse.m_buttons & Qt::RightButton)
        OnRButtonDown(mouse);
}

// A second button changes what the drag does; it stays one move.
void CLitNavigator::BeginDrag(std::int32_t mode, const LitMouse& mouse) {
    if (!m_pViewport || !m_camera) return;
    // No drag mode means that this is the first button. A second one leaves the start, the press
    // point and m_bMoved alone, which makes it all one step to undo.
    const bool first = m_nDragMode == LIT_NAVIGATION_NONE;
    if (first) {
        // Has to come before m_start is set: a coasting or wheel move that is still open is
        // committed here, and that needs its own start.
        EndInteraction();
        m_start = GetView();
        m_pressPoint = mouse.m_point;
        m_bMoved = false;
        m_step = {};
        m_sincePress.start();
        // Moves outside the window arrive as well until EndDrag ends the capture.
        m_pViewport->BeginCapture();
    }
    m_nDragMode = mode;
    m_lastPoint = mouse.m_point;
    // The pivot is chosen once for a drag; another one in the middle of it would make the view
    // turn around a different place.
    if (first && !IsArea(mode) && !m_bZoomLocked) PickPivot(mouse.m_point);
    if (IsFly(mode)) {
        m_sinceTick.start();
        m_pViewport->SetTimer(TIMER_FLY, FLY_PERIOD);
    }
    UpdateCursor();
}

// The view turns around what the user takes hold of.
void CLitNavigator::PickPivot(const QPoint& point) {
    // The camera looks along its negative z axis, so a box that ends below zero lies wholly in
    // front of it.
    m_bStartedOutside = GetSceneBox(*m_camera).max.z < 0;
    sglVec3f surface;
    if (!m_pViewport->ReadPointAtPixel(point, surface)) return UpdateTargetDistance();
    m_camera->SetTargetPosition(surface);
    // The new target may have changed the camera's location, so the start takes it over. Otherwise
    // going back to m_start would also bring back the former target.
    m_start.m_location = m_camera->GetLocation();
    CLitVornic* const core = m_pViewport->GetVornic();
    if (CLitTargetObject* const focus = core ? CLitTargetObject::Find(*core) : nullptr)
        focus->SetTargetPointAuto(surface);
}

// Moves

void CLitNavigator::OnMouseMove(const LitMouse& mouse) {
    if (!m_pViewport || !m_camera || m_buttons == Qt::NoButton || m_bCoasting) return;
    const std::int32_t mode = GetMode();
    const QPoint way = mouse.m_point - m_lastPoint;
    // Checked before anything is noted: a locked drag doesn't count as moved, and its release
    // leaves nothing to commit.
    if (way.isNull() || IsLocked(mode)) return;
    m_lastPoint = mouse.m_point;
    m_bMoved = true;
    // EndDrag measures from here whether the button was let go in motion.
    m_sinceMove.start();
    if (IsArea(mode)) return DrawArea(mouse.m_point);
    Drag(mode, float(way.x()), float(way.y()));
}

// Modes not named here, such as rotating, rolling, looking around and flying, fall under the
// rotation lock.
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
    default:
        return m_bRotationLocked;
    }
}

// What a lens magnifies moves more slowly under it.
double CLitNavigator::GetLensScale() const {
    // Taken at the press point, so the speed stays the same when the mouse leaves the lens during
    // the drag.
    const CLitInspector* const lens = m_pViewport->GetInspector();
    return lens && lens->IsEnabled() ? lens->GetScaleAt(m_pressPoint) : 1;
}

void CLitNavigator::Drag(std::int32_t mode, float x, float y) {
    const float step = float(GetLensScale()) * ROTATION_STEP;
    const bool free = CLitPreferences::GetInstance().GetCameraFreeRotation();
    // Kept for Coast, which repeats parts of the last step. Ten pixels to the right without a lens
    // give a horizontal angle of about -0.105, or 6 degrees. The way and the dolly start at zero.
    m_step = {mode, -step * x, -step * y, {}, 0};
    switch (mode) {
    case LIT_NAVIGATION_PAN:
        PanByPixels(x, y);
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
        Orbit(m_step.m_fHorizontal, m_step.m_fVertical, !free, m_camera->GetFrame().GetOrigin());
        break;
    case LIT_NAVIGATION_ROLL:
        Roll(step * x);
        break;
    case LIT_NAVIGATION_FLY:
    case LIT_NAVIGATION_FLY + 1:
        // A fifth of the usual angle, around the camera itself, as the flight goes where it looks.
        // The Alt key frees the rotation for as long as it is held.
        Orbit(m_step.m_fHorizontal / 5, m_step.m_fVertical / 5,
              !free && !(QGuiApplication::keyboardModifiers() & Qt::AltModifier),
              m_camera->GetFrame().GetOrigin());
        break;
    case LIT_NAVIGATION_PAN_PAPER:
        DragPaper(x, y);
        break;
    case LIT_NAVIGATION_ZOOM_PAPER:
        StepViewZoom(int(y));
        break;
    }
}

void CLitNavigator::DragZoom(float y) {
    if (CLitPreferences::GetInstance().GetMouseWheelReverse()) y = -y;
    // A drag over the whole height makes 2. In a view 800 pixels high, 80 pixels make 0.2, and an
    // orthographic height grows by exp(0.2), about 1.22. Thanks to the exponent, the same way back
    // restores it.
    const float part = float(GetLensScale()) * 2 * y / float(m_pViewport->GetSize().height());
    if (!m_camera->IsPerspective()) {
        m_camera->SetOrthoSize(m_camera->GetOrthoSize() * std::exp(part));
        return OnCameraMoved();
    }
    // Quick where there is room, fine where the user is near what they look at.
    const float room = GetSceneBox(*m_camera).GetDiagonal() / 2;
    // The distance to the target sets the speed, but no less than a thousandth of half the scene's
    // diagonal and no more than that half. With a half of 10, a distance of 4 moves by 0.8 for
    // 0.2, one of 50 by 2, and at a distance of 0 it still moves by 0.002.
    m_step.m_fDolly = part * std::min(room, std::max(m_camera->GetTargetDistance(), room / 1000));
    Dolly(m_step.m_fDolly);
}

void CLitNavigator::DragPaper(float x, float y) {
    CLitIPaper* const paper = m_pViewport->GetPaper();
    if (!paper || !paper->UpdatePaperFormat()) return;
    const float unit = paper->PaperLengthToScreen(1, *m_pViewport);
    // Written this way round, the test also turns away a value that is not a number, before the
    // division.
    if (!(unit > 0)) return;
    // The pan is kept in units of the paper: at 4 pixels a unit, a drag of 20 pixels changes it by
    // 5.
    const auto [panX, panY] = m_pViewport->GetPan();
    m_pViewport->SetPan({panX - x / unit, panY - y / unit});
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // Whoever moves the paper is to see it; the setting is switched on and saved once, not at
    // every move.
    if (!preferences.GetShowPaper()) {
        preferences.SetShowPaper(true);
        preferences.SavePreferences(false, true, false);
    }
    m_pViewport->DrawSoon();
}

// Releases

void CLitNavigator::OnLButtonUp(const LitMouse& mouse) { EndDrag(Qt::LeftButton, mouse); }

void CLitNavigator::OnMButtonUp(const LitMouse& mouse) { EndDrag(Qt::MiddleButton, mouse); }

void CLitNavigator::OnRButtonUp(const LitMouse& mouse) {
    const bool alone = m_buttons == Qt::RightButton;
    const QPoint way = mouse.m_point - m_pressPoint;
    // 3 pixels each way are 4.2 and still a click; 3 and 4 make 5 and are none.
    const bool click = std::hypot(way.x(), way.y()) < CLICK_REACH;
    if (!alone || !click || !m_pViewport || !HasActiveQuery(*m_pViewport))
        return EndDrag(Qt::RightButton, mouse);
    // A click tells the tool that this was all.
    ClearHold();
    // The small move within a click is taken back without a command.
    if (m_bMoved) SetView(m_start);
    m_pViewport->GetQueries()->OnKeyUp(Qt::Key_End);
    LeaveNavigation();
}

void CLitNavigator::EndDrag(Qt::MouseButton button, const LitMouse& mouse) {
    // The release of a button whose press wasn't taken is ignored.
    if (!(m_buttons & button)) return;
    m_buttons &= ~Qt::MouseButtons(button);
    if (m_buttons != Qt::NoButton) {
        // The other button goes on with what it does alone.
        m_nDragMode = m_buttons & Qt::RightButton    ? GetRightButtonAction()
                      : m_buttons & Qt::MiddleButton ? GetMiddleButtonAction()
                                                     : m_nMode;
        // The remaining button starts from here, so that its first move makes no leap.
        m_lastPoint = mouse.m_point;
        return UpdateCursor();
    }
    // Cleared before the move is finished, so that the next press counts as a first one again.
    const std::int32_t mode = std::exchange(m_nDragMode, std::int32_t(LIT_NAVIGATION_NONE));
    if (!m_pViewport) return;
    m_pViewport->KillTimer(TIMER_FLY);
    m_pViewport->EndCapture();
    if (m_bMoved && IsArea(mode)) {
        ZoomToRectSmooth(m_pressPoint, mouse.m_point);
        FinishMove();
    } else if (m_bMoved) {
        // Only a button let go less than 250 ms after the last move throws the view. Then nothing
        // is committed yet: StopInertia does that, and the drag and the coasting become one step.
        // A press of at least 100 ms runs out slowly, a shorter one keeps turning.
        const bool thrown = CLitPreferences::GetInstance().GetCameraInertia() && !IsFly(mode) &&
                            m_sinceMove.isValid() && m_sinceMove.elapsed() < FLICK_REST;
        if (thrown)
            StartInertia(m_sincePress.elapsed() >= SPIN_TIME);
        else
            FinishMove();
    }
    UpdateCursor();
    // With this setting, navigation lasts for one move. A tool at work comes after it and has the
    // last word.
    if (m_bMoved && CLitPreferences::GetInstance().GetCameraModeVolatile())
        m_pViewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    if (HasActiveQuery(*m_pViewport)) LeaveNavigation();
}

// Back to the tool at work.
void CLitNavigator::LeaveNavigation() {
    m_pViewport->SetInteractionMode(LitViewportMode::LIT_QUERY, false);
}

// The camera rests: the whole picture, and one step to undo.
void CLitNavigator::FinishMove() {
    if (!m_pViewport || !m_camera) return;
    // Before the command is made, since that takes its values from the camera as it stands.
    UpdateTargetDistance();
    Commit();
    m_pViewport->Redraw();
}

void CLitNavigator::Commit() {
    CLitVornic* const core = m_pViewport->GetVornic();
    if (!core || !core->GetCommandManager()) return;
    const auto values = LitMake<CLitPropertySet>();
    // The first argument is empty and only names the class of property to make, as a lambda can't
    // easily be called with a type in angle brackets.
    const auto add = [&]<class Property>(std::type_identity<Property>, QStringView key,
                                         const auto& value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        values->SetProperty(property);
    };
    // Only the size that belongs to the projection is written: the field of view for perspective,
    // the height for an orthographic view.
    const bool perspective = m_camera->IsPerspective();
    add(std::type_identity<CLitProp<bool>>{}, u"Navigator.Camera.Proj.Persp", perspective);
    if (perspective)
        add(std::type_identity<CLitPropNumerical<float>>{}, u"Navigator.Camera.Fov",
            float(m_camera->GetFieldOfView()));
    else
        add(std::type_identity<CLitPropNumerical<float>>{}, u"Navigator.Camera.Height",
            float(m_camera->GetOrthoSize()));
    add(std::type_identity<CLitPropLocation>{}, u"Actor.Location", m_camera->GetLocation());
    add(std::type_identity<CLitPropNumerical<float>>{}, u"Navigator.Fly.Speed", m_fFlySpeed);

    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    command->GetMap().SetObjectSet(this, values);
    // The command takes down where the camera was, then brings it to where it is. Nobody sees it.
    SetView(m_start);
    CLitKKeyframer* const keyframer = core->GetKeyframer();
    // Automatic keys are switched on just for this push; the user's own setting is kept here and
    // put back right after it.
    const bool recording = keyframer && keyframer->IsAutoKey();
    if (keyframer) keyframer->SetAutoKey(true);
    core->GetCommandManager()->PushCommand(command);
    if (keyframer) keyframer->SetAutoKey(recording);
    m_bCameraActorLinked = false;
}

// Wheel

void CLitNavigator::OnWheelZoom(const LitMouse& mouse, int delta) {
    // No wheel during a drag, because both would need m_start for themselves.
    if (m_bZoomLocked || m_buttons != Qt::NoButton || !m_pViewport || !m_camera || !delta) return;
    // Commits a coasting move first, as it still needs the m_start that is replaced below.
    StopInertia();
    // Only the first notch of a row takes the start and reads the depth under the mouse. The ones
    // after it add to the same move.
    if (!m_bWheel) {
        UpdateTargetDistance();
        m_start = GetView();
        m_bStartedOutside = GetSceneBox(*m_camera).max.z < 0;
        m_dWheelDepth = GetDepthAt(mouse.m_point);
        m_bWheel = true;
        UpdateCursor();
    }
    // Set anew at each notch, so EndWheel comes 750 ms after the last one and commits them
    // together.
    m_pViewport->SetTimer(TIMER_WHEEL, WHEEL_REST);
    if (CLitPreferences::GetInstance().GetMouseWheelReverse()) delta = -delta;
    // One notch of 120 gives 0.8, one the other way 1.25, and half a notch about 0.894. Two halves
    // thus make exactly one whole, which fine wheels and touchpads depend on.
    const double scale = std::pow(WHEEL_SCALE, double(delta) / WHEEL_NOTCH);
    const float former = m_camera->GetFrame().PointToLocal({}).z;
    Rescale(*m_camera, scale, mouse.m_point, mouse.m_point, m_dWheelDepth);
    // The camera's way along its view is read from the depth of the world's origin. If that goes
    // from -10 to -8, the camera went 2 ahead, and the point under the mouse is 2 nearer. This
    // saves reading the depth again.
    m_dWheelDepth += former - m_camera->GetFrame().PointToLocal({}).z;
    OnCameraMoved();
}

void CLitNavigator::EndWheel() {
    // EndInteraction calls this as well as the timer; the exchange lets a second call pass without
    // another command.
    if (!std::exchange(m_bWheel, false) || !m_pViewport) return;
    m_pViewport->KillTimer(TIMER_WHEEL);
    FinishMove();
    m_pViewport->UpdateCursor();
}

void CLitNavigator::StepViewZoom(int delta) {
    CLitIPaper* const paper = m_pViewport ? m_pViewport->GetPaper() : nullptr;
    if (!paper || m_bZoomLocked) return;
    // The paper hears of the beginning once for a row of steps, and of the end when EndViewZoom is
    // called by the timer.
    if (!std::exchange(m_bViewZoom, true)) paper->BeginZoom(*m_pViewport);
    m_pViewport->SetTimer(TIMER_ZOOM, WHEEL_REST);
    if (CLitPreferences::GetInstance().GetMouseWheelReverse()) delta = -delta;
    // Only the sign of delta counts: each call changes the zoom by a tenth, however far the wheel
    // or the mouse went.
    m_pViewport->SetZoom(m_pViewport->GetZoom() * (delta > 0 ? 0.9f : 1.1f), true);
}

void CLitNavigator::EndViewZoom() {
    m_pViewport->KillTimer(TIMER_ZOOM);
    CLitIPaper* const paper = m_pViewport->GetPaper();
    if (std::exchange(m_bViewZoom, false) && paper) paper->EndZoom(*m_pViewport);
}

// What moves by itself

void CLitNavigator::OnTimer(int timer) {
    if (!m_pViewport || !m_camera) return;
    switch (timer) {
    case TIMER_WHEEL:
        EndWheel();
        break;
    case TIMER_COAST:
        Coast();
        break;
    case TIMER_ZOOM:
        EndViewZoom();
        break;
    case TIMER_FLY:
        Fly();
        break;
    }
}

// Coasting and wheel commit what they have done; both do nothing if they aren't under way. A zoom
// of the paper is left to its own timer.
void CLitNavigator::EndInteraction() {
    StopInertia();
    EndWheel();
    if (m_pViewport) m_pViewport->KillTimer(TIMER_FLY);
}

void CLitNavigator::StartInertia(bool decays) {
    if (!m_pViewport || (IsPlaying(*m_pViewport) && IsShown())) return;
    if (m_step.m_nMode == LIT_NAVIGATION_NONE) {
        // Nothing to go on with: half a degree every hundredth of a second.
        m_start = GetView();
        // Two degrees here, of which Coast takes a quarter every 10 ms.
        m_step = {LIT_NAVIGATION_ROTATE, 2 * std::numbers::pi_v<float> / 180, 0, {}, 0};
    }
    m_bDecays = decays;
    m_bCoasting = true;
    m_sinceCoast.start();
    m_sinceTick.start();
    m_pViewport->SetTimer(TIMER_COAST, COAST_PERIOD);
}

void CLitNavigator::StopInertia() {
    // The flag falls first, so that a second call returns at once. FinishMove then commits the
    // whole way since m_start, the drag included.
    if (!std::exchange(m_bCoasting, false) || !m_pViewport) return;
    m_pViewport->KillTimer(TIMER_COAST);
    m_step = {};
    FinishMove();
}

void CLitNavigator::Coast() {
    if (IsPlaying(*m_pViewport)) return StopInertia();
    // As far as it would have come since the last time, however long that took to draw.
    float part = 0.25f * float(m_sinceTick.nsecsElapsed()) * 1e-6f / COAST_PERIOD;
    // Restarted before the view is moved and drawn, so that this time counts in the next part. The
    // part is a quarter of the last step for each 10 ms: after 20 ms it is 0.5.
    m_sinceTick.start();
    if (m_bDecays) {
        const CLitViewportManager* const manager = m_pViewport->GetManager();
        // Without a manager the length is 0, and the coasting ends at the first tick, before
        // anything is divided by it.
        const float length = manager ? float(manager->GetCameraSmoothTime()) : 0;
        const float gone = float(m_sinceCoast.elapsed());
        if (gone >= length) return StopInertia();
        // A gentle end: the factor is 1 at first, 0.5 at half the time and close to 0 at the end.
        part *= (1 + std::cos(gone / length * std::numbers::pi_v<float>)) / 2;
    }
    switch (m_step.m_nMode) {
    case LIT_NAVIGATION_PAN:
        Translate(m_step.m_way * part);
        break;
    case LIT_NAVIGATION_ZOOM:
        Dolly(m_step.m_fDolly * part);
        break;
    case LIT_NAVIGATION_ROLL:
        // Drag rolls by the opposite of the horizontal angle that it stores, so the sign has to be
        // turned here to go on the same way.
        Roll(-m_step.m_fHorizontal * part);
        break;
    case LIT_NAVIGATION_ROTATE:
    case LIT_NAVIGATION_ROTATE_FREE:
        Orbit(m_step.m_fHorizontal * part, m_step.m_fVertical * part,
              m_step.m_nMode == LIT_NAVIGATION_ROTATE &&
                  !CLitPreferences::GetInstance().GetCameraFreeRotation());
        break;
    case LIT_NAVIGATION_LOOK_AROUND:
        Orbit(m_step.m_fHorizontal * part, m_step.m_fVertical * part, true,
              m_camera->GetFrame().GetOrigin());
        break;
    // Modes that can't go on by themselves, such as moving the paper, end at their first tick and
    // are committed there.
    default:
        StopInertia();
    }
}

// Forward while a button is down: a quarter of a percent of the scene every fiftieth of a second.
void CLitNavigator::Fly() {
    // Counted in periods of 20 ms, with 5 at most: after a picture that took a second, the flight
    // goes on by 100 ms and doesn't leap.
    const float ticks = std::min(float(m_sinceTick.nsecsElapsed()) * 1e-6f / FLY_PERIOD, 5.0f);
    // Restarted even if the flight stands still below, so that a pause isn't made up for
    // afterwards.
    m_sinceTick.start();
    const CLitVornic* const core = m_pViewport->GetVornic();
    if (m_buttons == Qt::NoButton || m_bRotationLocked || !core || !core->GetSceneManager()) return;
    const Qt::KeyboardModifiers keys = QGuiApplication::keyboardModifiers();
    const bool both = m_buttons.testFlags(Qt::LeftButton | Qt::RightButton);
    // With both buttons or Shift the camera stays in place, while mouse moves still turn it.
    if (both || keys & Qt::ShiftModifier) return;
    // With a speed of 0.005, a diagonal of 200 and one period, the way is -0.5. It is negative
    // because the z axis of the camera points backwards.
    float way = -m_fFlySpeed / 2 * core->GetSceneManager()->GetSceneBounds().GetDiagonal() * ticks;
    // Control and the right button each turn the flight back; together they do so once, not twice.
    if (keys & Qt::ControlModifier || m_buttons & Qt::RightButton) way = -way;
    // The mouse may have rested all the while, and without this the release would commit nothing.
    m_bMoved = true;
    Translate(m_camera->GetFrame().GetZAxis() * way);
}
