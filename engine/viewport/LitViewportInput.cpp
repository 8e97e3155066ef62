/*
 * Decides who gets each mouse event and timer of a viewport, and finds the actors below a pixel. A
 * left press is offered to the text being edited, the compass and the lens before the interaction
 * mode picks navigator, selection or tool. The middle and right buttons switch to navigation for
 * as long as one is held, with the user's mode waiting in m_savedMode, so changes of mode in the
 * meantime go there. Press, move and release share the flags that tell a click from a drag, and
 * many handlers hold a reference to the viewport because those they call may close it.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitICompass.h"
#include "engine/viewport/LitIHotSpot.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitISizedInPixels.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/values/LitLink.h"
#include "platform/Cursors.h"
#include "platform/InputWatch.h"

#include <QGuiApplication>
#include <QWindow>

#include <algorithm>
#include <chrono>
#include <functional>
#include <limits>

// How the mouse and the timers of a viewport are shared among those who want them.

namespace {

constexpr int CURSOR_THIN_CROSS = 11001;
constexpr int RESET_DISPLAY_DELAY = 2000;
/// After which a hand that moved the mouse is taken to rest.
constexpr std::chrono::milliseconds SHORT_REST{300};

// Null if there is no core, no scene manager or no compass object, so callers need just one test.
CLitICompass* GetCompass(const CLitVornic* core) {
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    return scene ? dynamic_cast<CLitICompass*>(scene->GetCompassObject()) : nullptr;
}

/// Such as curves, paths and redlines that are drawn over whatever hides them.
bool IsMarkOnTop(const CLitActor& actor) {
    const auto* const mark =
        actor.HasKind(LIT_KIND_PUBLICATION) ? dynamic_cast<const CLitPub*>(&actor) : nullptr;
    return mark && mark->IsStayOnTop();
}

} // namespace

// Left button

void CLitViewport::OnLButtonDown(const LitMouse& mouse, bool isSecond) {
    if (!m_pManager || !m_navigator) return;
    // To a tool a double-click is one click, also when that has ended it.
    if (std::exchange(m_bOneClick, false) && isSecond) return;
    // Keeps the viewport alive until the method returns, even if a handler gives up the last other
    // reference. The members used after the calls depend on it.
    const LitRef<CLitViewport> held(this);
    m_lastMouse = m_pressPoint = mouse.m_point;
    m_navigator->CancelInteraction();
    // Says that the press may still become a plain click. A move or a double-click takes it back,
    // and OnLButtonUp reads it. A press meant for a tool doesn't count.
    m_bLeftClickPending = !HasActiveQuery();
    // Set to zero in advance, so that a press taken by the text, the compass or the lens breaks
    // the series. Only a press that goes past them to navigation or selection is counted again
    // below.
    const int formerPresses = std::exchange(m_nScenePresses, std::uint8_t(0));
    CLitITextEditing* const text = GetTextEditing();
    if (text && text->OnLButtonDown(mouse)) return;
    m_bCompassHit = !IsPlaying() && PressCompass(mouse.m_point);
    // From here on the press is used up. The compass flag is kept because the cursor depends on
    // it.
    if (m_bCompassHit || OfferToInspector(&CLitInspector::OnLButtonDown, mouse)) return;
    m_bOneClick = m_nMode == LitViewportMode::LIT_QUERY;
    // Two presses on the scene count 0, 1, 2, and further ones stay at 2, the value that
    // OnLButtonDblClk asks for. If the compass takes one in between, the count starts again from
    // 0.
    if (!m_bOneClick) m_nScenePresses = std::uint8_t(std::min(formerPresses + 1, 2));

    switch (m_nMode) {
    case LitViewportMode::LIT_NAVIGATE:
        m_navigator->OnButtonDown(mouse);
        break;
    case LitViewportMode::LIT_SELECT:
    case LitViewportMode::LIT_QUERY_SELECT:
        if (CLitKSelectionManager* const selections = GetSelectionManager()) {
            const CLitSelection& selection = *GetVornic()->GetSelectionManager()->GetSelection();
            // A copy of the selected objects, compared after the press. OnLButtonUp needs the
            // answer: a click that has just selected a text mustn't open it for editing as well.
            const auto before = selection.GetObjects();
            selections->OnLButtonDown(mouse);
            m_bClickChangedSelection = selection.GetObjects() != before;
        }
        break;
    case LitViewportMode::LIT_QUERY:
        if (CLitQueryManager* const queries = GetQueries()) queries->OnLButtonDown(mouse);
        break;
    }
}

void CLitViewport::OnLButtonUp(const LitMouse& mouse) {
    if (!m_pManager || !m_navigator) return;
    const LitRef<CLitViewport> held(this);
    CLitITextEditing* const text = GetTextEditing();
    if (text && text->OnLButtonUp(mouse)) return;
    CLitKSelectionManager* const selections = GetSelectionManager();
    // Done before the lens and the selection see the release, while the selection is still as the
    // press left it.
    if (selections && m_bLeftClickPending && !m_bClickChangedSelection && !m_bShiftDown)
        EditClickedText(*selections);
    if (OfferToInspector(&CLitInspector::OnLButtonUp, mouse)) return;

    switch (m_nMode) {
    case LitViewportMode::LIT_NAVIGATE:
        // A drag that began as a selection ends as one.
        if (selections && selections->IsInteracting()) {
            SetInteractionMode(LitViewportMode::LIT_SELECT);
            selections->OnLButtonUp(mouse);
        }
        break;
    case LitViewportMode::LIT_SELECT:
    case LitViewportMode::LIT_QUERY_SELECT:
        if (selections) selections->OnLButtonUp(mouse);
        break;
    case LitViewportMode::LIT_QUERY:
        if (CLitQueryManager* const queries = GetQueries()) queries->OnLButtonUp(mouse);
        break;
    }
    // Tested again, because a handler above may have closed the viewport and taken the navigator
    // with it.
    if (m_navigator) m_navigator->OnButtonUp(mouse);
}

void CLitViewport::EndClick(bool repeats) {
    // If the click doesn't repeat, the second press of a double-click is swallowed by
    // OnLButtonDown. If it does, that press is treated as a new one. The count of scene presses
    // starts over in both cases.
    m_bOneClick = !repeats;
    m_nScenePresses = 0;
}

// A second click on a selected text: the user wants to change it.
void CLitViewport::EditClickedText(CLitKSelectionManager& selections) {
    const CLitSelection& selection = *GetVornic()->GetSelectionManager()->GetSelection();
    const auto* const actor = dynamic_cast<CLitActor*>(selections.GetActiveSensor());
    // Editing needs exactly one selected object, the actor under the pointer itself, and no link
    // on it, as a click on a link has another meaning. The count is tested before begin() is
    // dereferenced.
    if (!actor || selection.GetCount() != 1 || actor->GetLink().IsDefined() ||
        static_cast<const CLitModifiable*>(actor) != selection.GetObjects().begin()->get())
        return;
    selections.BeginTextEdit();
}

bool CLitViewport::OnLButtonDblClk(const LitMouse&) {
    m_bLeftClickPending = false;
    // True only if both presses went to the scene. A first press that the compass, the lens or a
    // tool has taken makes it false.
    return m_nScenePresses == 2;
}

// The second press has begun a drag like any other.
void CLitViewport::OnOtherButtonDblClk(const LitMouse&) { m_bLeftClickPending = false; }

// The other buttons navigate, whatever the left one does.

void CLitViewport::StartTemporaryNavigation() {
    m_navigator->CancelInteraction();
    // The lens gives up its drag before the mode changes, since its release would no longer reach
    // it in the usual way.
    if (IsInspectorActive()) m_inspector->TakeBackDrag();
    // Saved only once: with the middle button down in select mode, pressing the right one as well
    // finds m_nMode at LIT_NAVIGATE, which mustn't overwrite the saved LIT_SELECT.
    if (!m_savedMode) m_savedMode = m_nMode;
    m_nMode = LitViewportMode::LIT_NAVIGATE;
}

void CLitViewport::EndTemporaryNavigation(const LitMouse& mouse) {
    if (mouse.m_buttons & (Qt::MiddleButton | Qt::RightButton)) return; // the other one goes on
    // The saved mode is emptied at the same time, which tells SetInteractionMode that changes
    // apply to m_nMode directly again.
    if (m_savedMode) m_nMode = *std::exchange(m_savedMode, {});
    UpdateCursor();
}

void CLitViewport::OnMButtonDown(const LitMouse& mouse) {
    if (!m_navigator) return;
    StartTemporaryNavigation();
    m_navigator->OnMiddleButtonDown(mouse);
}

void CLitViewport::OnMButtonUp(const LitMouse& mouse) {
    if (!m_navigator) return;
    const LitRef<CLitViewport> held(this);
    // The navigator handles the release while the mode is still navigation; the user's mode
    // returns afterwards.
    m_navigator->OnMiddleButtonUp(mouse);
    EndTemporaryNavigation(mouse);
}

void CLitViewport::OnRButtonDown(const LitMouse& mouse) {
    if (!m_navigator) return;
    StartTemporaryNavigation();
    CLitKSelectionManager* const selections = GetSelectionManager();
    // The right button also ends a selection drag, which the middle button leaves running.
    if (selections) selections->CancelInteraction();
    m_navigator->OnRightButtonDown(mouse);
}

void CLitViewport::OnRButtonUp(const LitMouse& mouse) {
    if (!m_navigator) return;
    const LitRef<CLitViewport> held(this);
    m_navigator->OnRightButtonUp(mouse);
    EndTemporaryNavigation(mouse);
}

void CLitViewport::OnMouseWheel(const LitMouse& mouse, int delta) {
    CLitKSelectionManager* const selections = GetSelectionManager();
    if (!m_navigator || (selections && selections->IsInteracting())) return;
    const LitRef<CLitViewport> held(this);
    // Something else will lie below the pointer; the next move looks for it.
    if (selections) selections->DropHover();
    // Without this, a move event at the same point would be dropped by OnMouseMove as no move at
    // all, and nothing would be highlighted after zooming.
    m_lastMouse.reset();
    if (mouse.m_keys & Qt::ControlModifier)
        m_navigator->StepViewZoom(delta);
    else
        m_navigator->OnWheelZoom(mouse, delta);
}

// Moves

void CLitViewport::OnMouseMove(const LitMouse& mouse) {
    if (!m_renderContext || !m_pManager || !m_navigator) return;
    const LitRef<CLitViewport> held(this);
    TrackModifierKeys(mouse.m_keys);
    // A release may have gone to a dialog or to another program.
    m_navigator->FollowButtons(mouse);
    // Does nothing while the middle or right button is still down. If its release was missed, the
    // first move without them brings the user's mode back.
    if (m_savedMode) EndTemporaryNavigation(mouse);
    // FollowButtons may have ended a drag with side effects, so the navigator is tested again.
    // Events that repeat the last point are dropped.
    if (!m_navigator || m_lastMouse == mouse.m_point) return;
    // What lies below the pointer is found in the picture, which still has to come.
    if (m_requestedRedraw == LIT_REDRAW_HIGH_QUALITY && mouse.m_buttons == Qt::NoButton) return;
    // Stored only after the return above, so that a move dropped while waiting for the picture
    // isn't remembered and the same point still counts as new later.
    m_lastMouse = mouse.m_point;
    m_bLeftClickPending = false;
    m_pManager->SetPointerViewport(this);
    if (CLitITextEditing* const text = GetTextEditing()) text->OnMouseMove(mouse);

    // The compass lies over everything else and is asked first. A hit drops the hover below it, so
    // that two things are never highlighted at once.
    m_bCompassHit = HoverCompass(mouse);
    CLitKSelectionManager* const selections = GetSelectionManager();
    if (m_bCompassHit) {
        if (selections) selections->DropHover();
        return SetCursor(CURSOR_THIN_CROSS);
    }

    // The lens isn't asked while the camera moves by itself. The flag remains for UpdateCursor,
    // which runs without a mouse event.
    m_bInspectorHasMouse = !m_navigator->IsTimedMove() && !IsPlaying() &&
                           OfferToInspector(&CLitInspector::OnMouseMove, mouse);
    if (m_bInspectorHasMouse) {
        m_inspector->SetCursor();
        if (selections) selections->DropHover();
        return KillTimer(LIT_TIMER_TOOLTIP);
    }
    if (m_nMode == LitViewportMode::LIT_NAVIGATE || m_navigator->IsDragged()) {
        // The part that lay below the pointer moves away from it.
        if (selections && m_navigator->IsDragged()) selections->DropHover();
        return m_navigator->OnMouseMove(mouse);
    }
    // A camera that still moves, or a wheel that may turn on, isn't stopped by a trembling hand.
    if (m_navigator->IsBusy() || m_navigator->IsTimedMove() || IsPlaying()) return;
    // Both selecting modes come here, also the one that runs beside a tool. Only the pure tool
    // mode sends its moves to the queries.
    if (m_nMode != LitViewportMode::LIT_QUERY) {
        if (selections) selections->OnMouseMove(mouse);
    } else if (CLitQueryManager* const queries = GetQueries()) {
        queries->OnMouseMove(mouse);
    }
}

void CLitViewport::OnMouseLeave() {
    m_lastMouse.reset();
    if (CLitICompass* const compass = GetCompass(GetVornic())) compass->Hover({}, *this);
    CLitKSelectionManager* const selections = GetSelectionManager();
    // A selection drag goes on outside the window and keeps what it has hold of.
    if (selections && !selections->IsInteracting()) selections->DropHover();
}

bool CLitViewport::OfferToInspector(bool (CLitInspector::*handler)(const LitMouse&),
                                    const LitMouse& mouse) {
    const CLitKSelectionManager* const selections = GetSelectionManager();
    // While another drag is going on the lens is passed over, so the one that began the drag also
    // gets its moves and its release.
    if (!IsInspectorActive() || m_navigator->IsDragged() ||
        (selections && selections->IsInteracting()))
        return false;
    const LitCurrentDC dc(m_renderer->GetDC());
    const LitForwardRef<CLitInspector> lens = m_inspector; // it may put itself away
    return ((*lens).*handler)(mouse);
}

// Compass

bool CLitViewport::PressCompass(const QPoint& point) {
    CLitICompass* const compass = GetCompass(GetVornic());
    const CLitCamera* const camera = GetCamera();
    if (!compass || !camera || m_navigator->IsRotationLocked()) return false;
    const CLitICompass::Handle handle = compass->HitTest(point, *this);
    if (handle == CLitICompass::NOTHING) return false;
    // The view is about to turn away from under the pointer, so the handle loses its highlight
    // first.
    compass->Hover({}, *this);
    sglVec3f axis;
    // The handles are numbered downwards from X_AXIS: that one gives index 0, the one numbered one
    // less gives 1, and the next gives 2. Changing their order in the enumeration would turn the
    // view to the wrong axis.
    axis[CLitICompass::X_AXIS - handle] = 1;
    // Against the axis; pressed again, along it.
    const sglVec3f view = camera->GetViewDirection();
    // For the X handle with a view vector of length 10, direction becomes (-10, 0, 0), and the
    // camera is placed at the target plus (10, 0, 0). Pressed again, the normalised view already
    // equals (-1, 0, 0), so the direction flips and the camera moves to the other side. The
    // tolerance absorbs rounding from the first turn.
    sglVec3f direction = -axis;
    if (view.normalized().equals(direction, 1e-5)) direction = axis;
    direction *= view.length();
    // Stays in force until the method returns, so the change of camera happens within it.
    const CLitNavigator::Move move(*m_navigator);
    m_navigator->OrientCameraDirection(camera->GetTargetPosition() - direction, direction, 0);
    return true;
}

bool CLitViewport::HoverCompass(const LitMouse& mouse) {
    CLitICompass* const compass = GetCompass(GetVornic());
    const CLitKSelectionManager* const selections = GetSelectionManager();
    const bool isBusy = mouse.m_buttons != Qt::NoButton || m_navigator->IsBusy() ||
                        m_navigator->IsTimedMove() || m_navigator->IsRotationLocked() ||
                        IsPlaying() || (selections && !selections->IsHighlightEnabled());
    // Hover is called even when busy, then without a point, so that a handle highlighted earlier
    // is released instead of staying lit.
    return compass && compass->Hover(isBusy ? std::nullopt : std::optional(mouse.m_point), *this);
}

// Modes and cursor

void CLitViewport::OnSetFocus() {
    // Keys that went down or up elsewhere.
    m_plainKeys.clear();
    // Asks for the present state of the keyboard, as the last key event may have gone to another
    // window.
    TrackModifierKeys(QGuiApplication::queryKeyboardModifiers());
    if (m_pManager) m_pManager->SetCurrentViewport(this);
}

void CLitViewport::SetInteractionMode(LitViewportMode mode, bool spread) {
    // With the preference set, the manager takes over and nothing below runs in this call.
    if (spread && m_pManager && CLitPreferences::GetInstance().GetSpreadViewportMode())
        return m_pManager->SetInteractionModeAll(mode);
    // A tool that leaves clicks to the selection gets the mixed mode, so that it stays active
    // while the user selects.
    if (mode == LitViewportMode::LIT_QUERY && HasActiveQuery() &&
        GetQueries()->GetActiveQuery()->LeavesClicksToSelection())
        mode = LitViewportMode::LIT_QUERY_SELECT;
    if (mode == LitViewportMode::LIT_SELECT && m_navigator) m_navigator->CancelInteraction();
    // Clicks that select are lost to the tool at work.
    if (mode == LitViewportMode::LIT_SELECT && HasActiveQuery()) {
        // Only the plain select mode ends the tool; LIT_QUERY_SELECT, chosen above, doesn't come
        // here.
        GetQueries()->EndActiveQuery();
        GetVornic()->RedrawAll();
    }
    // A click no longer takes what lies below the resting pointer.
    CLitKSelectionManager* const selections = GetSelectionManager();
    if (mode == LitViewportMode::LIT_NAVIGATE && selections && !selections->IsInteracting())
        selections->DropHover();
    // The picture names the speed of flying.
    if (m_nMode == LitViewportMode::LIT_NAVIGATE && m_navigator &&
        IsFlyMode(m_navigator->GetMode()))
        Redraw();
    // A drag with another button isn't disturbed.
    (m_savedMode ? *m_savedMode : m_nMode) = mode;
    // Leaving navigation also drops its kind, such as flying, so that it doesn't go on in the new
    // mode. The cursor is updated last because it depends on the mode just stored.
    if (mode != LitViewportMode::LIT_NAVIGATE && m_navigator)
        m_navigator->SetMode(LIT_NAVIGATION_NONE, true);
    UpdateCursor();
}

bool CLitViewport::IsAtWork() const {
    const CLitKSelectionManager* const selections = GetSelectionManager();
    // False only in plain select mode with nothing under way. Since m_nMode is asked and not the
    // saved mode, navigation with a held button counts as work too.
    return m_nMode != LitViewportMode::LIT_SELECT || HasActiveQuery() || GetTextEditing() ||
           (selections && (selections->IsInteracting() || selections->IsRedlineMode() ||
                           selections->HasGhosts())) ||
           (IsInspectorActive() && m_inspector->IsDragging()) ||
           (m_navigator && (m_navigator->IsBusy() || m_navigator->IsTimedMove()));
}

void CLitViewport::UpdateCursor() {
    if (!GetVornic() || !m_navigator) return;
    // The order is that of the mouse handlers: compass, lens, then whoever the mode names. A drag
    // of the view overrides the compass.
    if (m_bCompassHit && !m_navigator->IsDragged()) return SetCursor(CURSOR_THIN_CROSS);
    // The flag dates from the last move, and the lens may have been put away since, so it has to
    // be active still.
    if (m_bInspectorHasMouse && IsInspectorActive()) return m_inspector->SetCursor();
    CLitKSelectionManager* const selections = GetSelectionManager();
    CLitQueryManager* const queries = GetQueries();
    if (m_nMode == LitViewportMode::LIT_NAVIGATE)
        m_navigator->UpdateCursor();
    else if (m_nMode != LitViewportMode::LIT_QUERY && selections)
        selections->UpdateCursor();
    else if (m_nMode == LitViewportMode::LIT_QUERY && queries)
        queries->UpdateCursor();
    else
        SetCursor(CURSOR_THIN_CROSS);
}

void CLitViewport::SetCursor(int cursor) {
    if (m_pWindow) m_pWindow->setCursor(platform::cursor(cursor));
}

void CLitViewport::BeginCapture() {
    // While a button is down the window has the mouse anyway.
    if (m_nCaptures++ == 0 && m_pWindow && QGuiApplication::mouseButtons() == Qt::NoButton)
        m_pWindow->setMouseGrabEnabled(true);
}

void CLitViewport::EndCapture() {
    // Captures are counted: after two calls of BeginCapture, the first EndCapture only lowers the
    // count and the second releases the mouse. A surplus call finds 0 and is ignored, so the count
    // can't wrap.
    if (m_nCaptures == 0 || --m_nCaptures > 0) return;
    if (m_pWindow) m_pWindow->setMouseGrabEnabled(false);
}

// Timers

void CLitViewport::OnTimer(int timer) {
    if (!m_pWindow || !m_navigator) return;
    const LitRef<CLitViewport> held(this);
    CLitKSelectionManager* const selections = GetSelectionManager();
    switch (timer) {
    case LIT_TIMER_TOOLTIP:
        // A single shot: stopped first, as the timer would otherwise fire again.
        KillTimer(timer);
        if (selections) selections->ShowToolTip(*this);
        break;
    case LIT_TIMER_REDRAW:
        // Leaves the switch without stopping the timer, so the next tick tries again and the
        // picture isn't lost.
        if (IsRedrawLocked()) break; // until the lock is gone
        // The hand that ended the last picture would end the next one, too.
        if (IsPictureUnfinished() && !m_bDraft && !platform::isInputResting(SHORT_REST)) break;
        // Stopped before the drawing and not after it, so that a timer started during the drawing
        // survives.
        KillTimer(timer);
        {
            const LitYieldingPicture picture(m_pWindow);
            RedrawNow(LIT_REDRAW_FULL);
        }
        // The request is cleared whether or not the preference allows the reset, so it counts for
        // one picture only.
        if (std::exchange(m_bResetDisplay, false) &&
            CLitPreferences::GetInstance().GetHardwareSupportResetDisplay())
            SetTimer(LIT_TIMER_RESET_DISPLAY, RESET_DISPLAY_DELAY);
        break;
    case LIT_TIMER_THUMBNAILS:
        MakeThumbnails();
        break;
    case LIT_TIMER_RESET_DISPLAY:
        KillTimer(timer);
        if (m_pManager) m_pManager->ResetDisplay(false);
        break;
    case LIT_TIMER_QUERY:
        if (CLitQueryManager* const queries = GetQueries()) queries->OnTimer(timer);
        break;
    case LIT_TIMER_BLINK:
        // While something else is going on the pulse pauses, but the timer keeps ticking, so
        // blinking resumes by itself.
        if (!selections || IsPlaying() || m_navigator->IsDragged() || selections->IsInteracting() ||
            HasActiveQuery() || (IsInspectorActive() && m_inspector->RefusesHighlights()))
            break;
        selections->TogglePulse();
        // Only the overlay changes with the pulse, so the scene isn't asked for again.
        Redraw(LIT_REDRAW_OVERLAY);
        break;
    default:
        // Timers not listed above belong to the navigator.
        m_navigator->OnTimer(timer);
    }
}

// Objects under a pixel

void CLitViewport::GetPickCandidates(const QPoint& pixel, std::vector<CLitActor*>& actors,
                                     bool hidden) const {
    // Without a ray, the list stays as the caller passed it.
    const std::optional<Ray> ray = ScreenToWorld(pixel);
    CLitVornic* const core = GetVornic();
    if (!ray || !core || !core->GetSceneManager()) return;
    // Normalised, so that the depths below are distances along the ray and can be compared with
    // one another.
    const sglVec3f direction = ray->m_direction.normalized();
    const auto getDepth = [&](const sglVec3f& point) {
        return direction.dot(point - ray->m_origin);
    };
    // What lies behind the surface that is to be seen there can't be meant.
    // Ghosts hide nothing, but the picture may have their depth.
    const CLitKSelectionManager* const selections = GetSelectionManager();
    const bool hasGhosts =
        m_pManager->GetVisibilityCount(LIT_MODE_GHOSTED) || (selections && selections->HasGhosts());
    sglVec3f surface;
    // The custom mode draws parts of higher priority over nearer ones.
    const bool layered = m_renderer->GetDrawnMode() == LIT_RENDER_CUSTOM;
    // The depth of the picture is used only where it tells the truth. If hidden actors are wanted,
    // with ghosts or in the custom mode, everything along the ray is a candidate.
    const bool seen = !hidden && !hasGhosts && !layered && ReadPointAtPixel(pixel, surface);
    // A thousandth is added for rounding: for a surface at 100 the limit is 100.1, so an actor
    // that starts at 100 is kept and one that starts at 101 is dropped.
    const float limit = seen ? std::abs(getDepth(surface)) * 1.001f : 0;

    std::vector<std::pair<float, CLitActor*>> hits;
    const auto meetsRay = [&](const CLitBBox& box) {
        return box.IntersectsLine(ray->m_origin, direction);
    };
    for (CLitActor* const actor : m_pManager->GetActorBoxes().FindActors(meetsRay)) {
        // Actors with a fixed size in pixels have a bound that depends on this viewport, so their
        // world bound isn't used below.
        auto* const sized =
            actor->IsSpecialActor() ? dynamic_cast<CLitISizedInPixels*>(actor) : nullptr;
        // These have no bound that would tell their depth. They enter the result at once, ahead of
        // all sorted hits and without a test against the surface.
        if (actor->IsTarget() || actor->Is2dOverlay() || (actor->m_bPickWithoutBound && !sized) ||
            (actor->IsAnnotationKind() && actor->GetLink().IsDefined())) {
            actors.push_back(actor);
            continue;
        }
        CLitBBox box = sized ? sized->GetSeenBound(*this) : actor->GetWorldBound();
        // Widened by the whole scene, so that a light is still offered where the pointer is over
        // the scene and not on the light itself.
        if (actor->IsLight()) box.Merge(core->GetSceneManager()->GetSceneBounds());
        if (box.isEmpty()) continue;
        // A margin of a twentieth of the diagonal, 1 for a diagonal of 20. It also gives thickness
        // to flat boxes, which a ray could otherwise miss.
        box.Inflate(0.05 * box.GetDiagonal());
        // These kinds skip the second test against the box, but still have to pass the test of
        // depth below.
        const bool always = actor->IsCoordinateSystem() || actor->IsCameraActor() ||
                            actor->IsGrid() || actor->IsCuttingPlane() || actor->IsPointKind() ||
                            actor->IsAxis() || actor->IsMagnetLine();
        if (!always && !meetsRay(box)) continue;
        // Depths of the corners that lie nearest and farthest along the ray.
        const sglVec3f center = box.GetCenter(), half = box.GetSize() * 0.5f;
        // Half the length of the box as seen along the ray. With half sizes 1, 2, 3 and a ray
        // along z it is 3, so a centre at depth 10 gives a span from 7 to 13.
        const float reach = std::abs(half.x * direction.x) + std::abs(half.y * direction.y) +
                            std::abs(half.z * direction.z);
        const float depth = getDepth(center);
        // The far end must lie in front of the ray's origin. The near end must come before the
        // surface, unless the picture's depth isn't used or the actor is a mark that stays on top.
        if (depth + reach > 0 && (!seen || depth - reach < limit || IsMarkOnTop(*actor)))
            hits.emplace_back(depth - reach, actor);
    }
    // Sorted by the near end. Actors at the same depth stay in the order in which they were found.
    std::stable_sort(hits.begin(), hits.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    // Marks may stand before any of them.
    if (layered)
        std::ranges::stable_sort(hits, std::greater(), [](const auto& hit) {
            // This second sort is stable, so depth still decides among equal priorities. Meshes of
            // priority 1 and 5 and a curve come out as curve, 5, 1, because anything but a mesh
            // gets the highest value.
            return hit.second->IsMesh() ? hit.second->GetPriority()
                                        : std::numeric_limits<std::int32_t>::max();
        });
    // Appended, not assigned: what the caller had in the list and the actors without a depth stay
    // in front.
    for (const auto& [depth, actor] : hits)
        actors.push_back(actor);
    // The lens comes last because it has to see the complete list, including the entries that
    // weren't sorted.
    if (IsInspectorActive()) m_inspector->FilterPickList(pixel, actors);
}

bool CLitViewport::HasLinkAt(const QPoint& pixel) const {
    std::vector<CLitActor*> actors;
    GetPickCandidates(pixel, actors);
    // Any candidate will do, not just the nearest. A link may belong to the actor or to its hot
    // spot; disabled hot spots don't count, since FindHotSpot passes over them.
    return std::ranges::any_of(actors, [this](const CLitActor* actor) {
        const CLitIHotSpot* const hotSpot = FindHotSpot(*actor);
        return actor->GetLink().IsDefined() || (hotSpot && hotSpot->GetLink().IsDefined());
    });
}
