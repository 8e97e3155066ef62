/*
 * Handles the keys of one viewport. A press runs down a fixed chain, where several links may end
 * it: the text being edited, a filter for running drags, a tool that places text, the menus, the
 * modifier flags and the shortcuts. What is left goes to the selection or to the active tool,
 * depending on the mode. A release clears its modifier flag first and later runs the single-letter
 * commands, but only for a key whose press was remembered in m_plainKeys. The lower half holds
 * what the shortcuts do.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitITextPlacing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropNumerical.h"

#include <QGuiApplication>

#include <numbers>

namespace {

// Qt numbers the four arrows in a row as Left, Up, Right, Down, so a range check covers them.
bool IsArrow(int key) { return key >= Qt::Key_Left && key <= Qt::Key_Down; }

// Just the three keys that have a flag in the viewport; TrackModifierKey relies on this check.
bool IsModifier(int key) {
    return key == Qt::Key_Control || key == Qt::Key_Shift || key == Qt::Key_Alt;
}

/// Plays and pauses.
bool IsPlayKey(int key) {
    return key == Qt::Key_Space || key == Qt::Key_P || key == Qt::Key_Return ||
           key == Qt::Key_Enter;
}

bool IsSpeedKey(int key) {
    return key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_Plus ||
           key == Qt::Key_Equal || key == Qt::Key_Minus;
}

/// Letters, digits, signs and the space bar.
bool IsTyped(int key, Qt::KeyboardModifiers keys) {
    // Qt::Key_Escape is the first of Qt's special keys, and printable characters have lower codes.
    // Shift is let through, since capitals are typed with it.
    return key < Qt::Key_Escape && !(keys & (Qt::ControlModifier | Qt::AltModifier));
}

/// Puts a text that hangs on the pointer where it is seen, and opens it for typing. False when
/// nothing is typed for the tool.
bool PlaceText(const CLitViewport& viewport, CLitQueryManager& queries) {
    // Without an active tool the cast gives null, and the key goes on as usual.
    const auto* const tool = dynamic_cast<const LitITextPlacing*>(queries.GetActiveQuery());
    if (tool && tool->HasLostText()) return true;
    if (!tool || !tool->IsPlacingText()) return false;
    // With the pointer outside the viewport nothing is placed, yet the key still counts as used,
    // so that a letter meant for the text does not set off a shortcut.
    if (const std::optional<QPoint> point = viewport.GetCursorPos();
        point && QRect({}, viewport.GetSize()).contains(*point)) {
        // A press and a release at the same point reach the tool like a click of the user.
        queries.OnLButtonDown({*point, Qt::LeftButton});
        queries.OnLButtonUp({*point});
    }
    return true;
}

} // namespace

// Presses

void CLitViewport::OnKeyDown(int key) {
    if (!m_pManager || !m_navigator) return;
    // Keeps a reference until the end of the call, because members are still used after handlers
    // that may let go of the viewport.
    const LitRef<CLitViewport> held(this);
    CLitITextEditing* const text = GetTextEditing();
    if (text && text->OnKeyDown(key)) return;
    // Of keys that are pressed during a drag, only those that change or end it are meant.
    CLitKSelectionManager* const selections = GetSelectionManager();
    // A lens that was just opened hangs on the pointer without a button: its keys close it again.
    const bool isLensDragged = IsInspectorActive() && m_inspector->IsDragging() &&
                               QGuiApplication::mouseButtons() != Qt::NoButton;
    const bool isDragging =
        m_navigator->IsDragged() || (selections && selections->IsInteracting()) || isLensDragged;
    // While a drag runs, Escape and the modifiers pass, as do speed keys in flight and play keys
    // during playback. A press that stops here is not added to m_plainKeys either, so it does not
    // prepare a command for its release.
    if (isDragging && key != Qt::Key_Escape && !IsModifier(key) &&
        !(m_navigator->IsFlying() && IsSpeedKey(key)) && !(IsPlaying() && IsPlayKey(key)))
        return;
    if (m_nMode == LitViewportMode::LIT_QUERY && GetQueries() && IsTyped(key, GetKeys()) &&
        PlaceText(*this, *GetQueries()))
        return;
    // Ctrl together with Alt goes on, which is how AltGr arrives on Windows.
    if (key < Qt::Key_Escape && m_bAltDown && !m_bCtrlDown) return; // for the menus
    // Remembers that the key went down without Ctrl. For Ctrl+H nothing is stored, so H does not
    // hide the selection even if Ctrl is let go first.
    if (!m_bCtrlDown) m_plainKeys.insert(key);
    if (key == Qt::Key_Escape) m_navigator->CancelDrag();
    // The arrow is not used up here: Up and Down still reach the fly speed in HandleShortcut.
    if (IsArrow(key) && CLitPreferences::GetInstance().GetKeyboardNavigation())
        KeyboardNavigate(key);
    if (IsModifier(key) && TrackModifierKey(key, true)) return; // repeats itself
    if (IsModifier(key) && m_nMode == LitViewportMode::LIT_SELECT) UpdateCursor();
    if (HandleShortcut(key)) return;

    CLitQueryManager* const queries = GetQueries();
    // Where a tool leaves clicks to the selection, Tab makes way for them, too.
    const bool selects =
        m_nMode == LitViewportMode::LIT_SELECT || (m_nMode == LitViewportMode::LIT_QUERY_SELECT &&
                                                   (key == Qt::Key_Tab || key == Qt::Key_Backtab));
    if (selects && selections)
        selections->OnKeyDown(key);
    else if (m_nMode == LitViewportMode::LIT_QUERY && queries)
        queries->OnKeyDown(key);
}

// True when nothing changes.
bool CLitViewport::TrackModifierKey(int key, bool down) {
    // Whatever is neither Ctrl nor Shift is taken for Alt, so callers must check IsModifier first.
    // The exchange returns the old state: the first press of Ctrl finds false and reports a
    // change, its repeats find true.
    bool& flag = key == Qt::Key_Control ? m_bCtrlDown
                 : key == Qt::Key_Shift ? m_bShiftDown
                                        : m_bAltDown;
    return std::exchange(flag, down) == down;
}

// Overwrites the three flags together, which also corrects one whose press or release never got
// here.
void CLitViewport::TrackModifierKeys(Qt::KeyboardModifiers keys) {
    m_bCtrlDown = keys & Qt::ControlModifier;
    m_bShiftDown = keys & Qt::ShiftModifier;
    m_bAltDown = keys & Qt::AltModifier;
}

Qt::KeyboardModifiers CLitViewport::GetKeys() const {
    Qt::KeyboardModifiers keys;
    keys.setFlag(Qt::ControlModifier, m_bCtrlDown);
    keys.setFlag(Qt::ShiftModifier, m_bShiftDown);
    keys.setFlag(Qt::AltModifier, m_bAltDown);
    return keys;
}

// True when the key has done what it is for.
bool CLitViewport::HandleShortcut(int key) {
    CLitVornic* const core = GetVornic();
    CLitKSelectionManager* const selections = GetSelectionManager();
    // F2 does not return here. Without Ctrl or Shift it runs on to the default case, which ends
    // the navigator's interaction.
    if (selections && key == Qt::Key_F2) {
        selections->BeginTextEdit();
        Redraw();
    }
    if (selections && m_bCtrlDown) {
        if (key == Qt::Key_A) {
            // Used up even when the selection is locked; with an active tool it would otherwise
            // reach the plain A below.
            if (!selections->IsSelectionLocked()) selections->SelectAll();
            return true;
        }
        // If one of these has nothing to do, its key goes on, and the next condition lets these
        // four letters pass.
        if ((key == Qt::Key_C && selections->Copy()) || (key == Qt::Key_X && selections->Cut()) ||
            (key == Qt::Key_V && selections->Paste()) ||
            (key == Qt::Key_M && selections->CopyProperties()))
            return true;
    }
    // Keeps combinations such as Ctrl+S from acting as the plain letter while no tool is active. A
    // press of Ctrl or Shift itself ends here too, as its flag is already set.
    if ((m_bCtrlDown || m_bShiftDown) && !HasActiveQuery() && key != Qt::Key_Tab &&
        key != Qt::Key_Backtab && key != Qt::Key_C && key != Qt::Key_M && key != Qt::Key_V &&
        key != Qt::Key_X)
        return true;

    CLitPreferences& preferences = CLitPreferences::GetInstance();
    switch (key) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_P:
        return core && core->IsAnimationMode() && TogglePlay(true);
    case Qt::Key_Space:
        // Space belongs to the animation only while it runs or has a stop frame; otherwise it
        // switches the digger.
        if (core && core->IsAnimationMode() && core->GetKeyframer() &&
            (core->GetKeyframer()->IsRunning() || core->GetKeyframer()->HasStopFrame()))
            return TogglePlay(false);
        return ToggleDigger(), true;
    case Qt::Key_X:
        // Reached by a Ctrl+X that cut nothing, which must not switch the digger.
        if (m_bCtrlDown) return false;
        if (!IsPlaying()) ToggleDigger();
        return true;
    case Qt::Key_Up:
    case Qt::Key_Plus:
    case Qt::Key_Equal:
        // One step up and one down do not cancel out: 1.1 times 0.9 leaves 0.99 of the speed. The
        // false result lets the selection or the tool see the key as well.
        ChangeFlySpeed(1.1f);
        return false;
    case Qt::Key_Down:
    case Qt::Key_Minus:
        ChangeFlySpeed(0.9f);
        return false;
    case Qt::Key_A:
        m_navigator->CancelInteraction();
        Redraw(LIT_REDRAW_HIGH_QUALITY);
        return false;
    case Qt::Key_R:
        ResetDisplayWithPrompt();
        return false;
    case Qt::Key_S:
        m_navigator->CancelInteraction();
        preferences.SetStatsDisplay(!preferences.GetStatsDisplay());
        ResetAverageFps();
        Redraw();
        return false;
    default:
        // Arrows are spared because KeyboardNavigate may just have moved the view with the same
        // press.
        if (!IsModifier(key) && !IsArrow(key)) m_navigator->CancelInteraction();
        return false;
    }
}

// Releases

void CLitViewport::OnKeyUp(int key) {
    if (!m_pManager || !m_navigator) return;
    const LitRef<CLitViewport> held(this);
    // The flag and the remembered press are cleared before the first handler that can return, so
    // neither is left behind when the text takes the release.
    if (IsModifier(key)) TrackModifierKey(key, false);
    const bool plain = m_plainKeys.erase(key) > 0;
    CLitITextEditing* const text = GetTextEditing();
    if (text && text->OnKeyUp(key)) return;
    if (key == Qt::Key_Escape && IsInspectorActive() && m_inspector->IsDragging())
        return m_inspector->TakeBackDrag();
    m_navigator->CancelInteraction();
    const bool querying =
        m_nMode == LitViewportMode::LIT_QUERY || m_nMode == LitViewportMode::LIT_QUERY_SELECT;
    // A tool is active but the viewport is in another mode, such as navigation: the release brings
    // all viewports back to the tool and does nothing more.
    if (HasActiveQuery() && !querying)
        return m_pManager->SetInteractionModeAll(LitViewportMode::LIT_QUERY);
    CLitVornic* const core = GetVornic();
    if (core && core->GetKeyframer() && core->GetKeyframer()->OnKey(key)) return;

    CLitKSelectionManager* const selections = GetSelectionManager();
    CLitQueryManager* const queries = GetQueries();
    if (m_nMode == LitViewportMode::LIT_SELECT && selections) {
        selections->OnKeyUp(key);
    } else if (querying && queries) {
        queries->OnKeyUp(key);
    } else if (m_nMode == LitViewportMode::LIT_NAVIGATE && key == Qt::Key_Escape && plain) {
        if (m_renderContext) m_renderContext->PopSavedImage();
        SetInteractionMode(LitViewportMode::LIT_SELECT);
    }
    CLitPreferences& preferences = CLitPreferences::GetInstance();

    if (key == Qt::Key_Escape) {
        // Nested captures shrink to one, 3 to 1 while 0 stays 0, so that the single EndCapture is
        // enough.
        m_nCaptures = std::min(m_nCaptures, 1);
        EndCapture();
    } else if (plain && !m_bCtrlDown) {
        switch (key) {
        case Qt::Key_F:
            RunCommand(LIT_TOGGLE_PMI);
            break;
        case Qt::Key_H:
            RunCommand(LIT_HIDE_SELECTION);
            break;
        case Qt::Key_T:
            RunCommand(LIT_TOGGLE_COLLABORATION);
            break;
        case Qt::Key_I:
            ToggleInertia();
            break;
        case Qt::Key_U:
            preferences.SetShowDiggerCP(!preferences.GetShowDiggerCP());
            Redraw();
            break;
        }
    }
    UpdateCursor();
}

void CLitViewport::OnChar(const QString& text) {
    if (CLitITextEditing* const editing = GetTextEditing()) editing->OnChar(text);
}

// What keys do

// False when there is nothing to play. `paused`: the key is one of those whose press makes a
// playing animation pause for a moment.
bool CLitViewport::TogglePlay(bool paused) {
    // Needs a document, which HandleShortcut checks before both of its calls.
    CLitKKeyframer* const keyframer = GetVornic()->GetKeyframer();
    if (!keyframer) return false;
    if (keyframer->IsRunning() || (paused && keyframer->IsAutoPlayArmed())) {
        keyframer->Stop(true);
        return true;
    }
    // Without a key at time 1 or later the press is not used up and goes on to the selection or
    // the tool.
    if (keyframer->GetLastKeyTime() < 1) return false;
    // A shown view is left by a step of its own, which undo leads back from.
    GetVornic()->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    keyframer->StartAgain();
    return true;
}

void CLitViewport::ToggleDigger() {
    m_navigator->CancelInteraction();
    // Another active inspector does not count as the digger, so in that case the digger is shown.
    if (IsInspectorActive() && m_inspector.get() == GetDiggerAsInspector())
        HideDigger();
    else
        ShowDigger();
}

void CLitViewport::ChangeFlySpeed(float factor) {
    if (!IsFlyMode(m_navigator->GetMode())) return;
    const auto speed = LitMake<CLitPropNumerical<float>>(u"Navigator.Fly.Speed");
    speed->SetValue(m_navigator->GetFlySpeed() * factor);
    // The new speed is set by a command on the navigator's property, not directly: a speed of 10
    // and a factor of 1.1 make a property of 11, which takes effect with Apply.
    const auto command = LitMake<CLitCmdChangePropertyMap>(GetVornic()->GetPropertyManager());
    command->GetMap().SetProperty(m_navigator.get(), speed);
    command->Apply();
    if (!m_navigator->IsFlying()) Redraw();
}

void CLitViewport::ToggleInertia() {
    if (m_navigator->IsRotationLocked()) return;
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetCameraInertia(!preferences.GetCameraInertia());
    // Clicks go on with what they are for: whoever pressed the key by mistake wants nothing else.
    if (preferences.GetCameraInertia())
        m_navigator->StartInertia(false);
    else
        m_navigator->StopInertia();
    preferences.SavePreferences(false, true, false);
}

// One step a press, with a frame. Those that follow each other closely are one move, which takes
// hold of what lies under the pointer as a drag does.
void CLitViewport::KeyboardNavigate(int key) {
    const bool horizontal = key == Qt::Key_Left || key == Qt::Key_Right;
    const Qt::KeyboardModifiers keys = QGuiApplication::keyboardModifiers();
    const bool rolls = horizontal && keys & Qt::ShiftModifier;
    // Shift rolls with Left and Right only, so Shift+Up does nothing, and neither does an arrow
    // alone.
    if (!(keys & (Qt::ControlModifier | Qt::AltModifier)) && !rolls) return;
    if (m_navigator->IsBusy()) m_navigator->CancelInteraction(); // the wheel has done its part
    const std::optional<QPoint> pointer = GetCursorPos();
    // Only the first step of a series picks the pivot. Later ones find an unrecorded move and keep
    // it, even if something else has come under the pointer.
    if (pointer && !m_navigator->HasUnrecordedMove()) m_navigator->PickPivot(*pointer);

    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    const float sign = key == Qt::Key_Left || key == Qt::Key_Up ? -1.0f : 1.0f;
    // From degrees to radians: a setting of 15 gives about 0.26, negative for Left and Up.
    const float angle =
        sign * float(preferences.GetKeyboardRotation()) * std::numbers::pi_v<float> / 180;
    const float step = sign * float(preferences.GetKeyboardTranslation() * GetPixelRatio());
    // Ctrl wins over Alt and both win over Shift, so Ctrl+Shift+Left orbits.
    if (keys & Qt::ControlModifier) {
        m_navigator->Orbit(horizontal ? angle : 0, horizontal ? 0 : angle);
    } else if (keys & Qt::AltModifier) {
        m_navigator->PanByPixels(horizontal ? step : 0, horizontal ? 0 : step);
    } else {
        m_navigator->Roll(angle);
    }
    if (!m_navigator->HasUnrecordedMove()) m_navigator->UpdateTargetDistance(); // it is locked
}
