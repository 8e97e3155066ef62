/*
 * Registers the commands of the frame and decides who handles them, what may be closed and which
 * keys the window keeps. A command goes first to the view, then to the frame's own table, then to
 * the application, and the first one to accept it ends the search. Most entries pair an action
 * with a function that sets the enabled and checked state from the current panes, rights and
 * viewport. Pane toggles record the user's wish before they touch the widgets, since what is shown
 * depends on both the wish and the document. Closing goes through the tests for unsaved work,
 * which need a view and the right to save.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLeftChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/controls/frame/LitWidgetDrag.h"
#include "gui/pages/LitPropSheetPreferences.h"
#include "gui/panels/LitMarkerListCtrl.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/player/LitDiapoBar.h"
#include "gui/player/LitKeyTarget.h"
#include "gui/player/LitMarkerBar.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPropertyBar.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/LitTypingPause.h"
#include "platform/Input.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/Timers.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDockWidget>
#include <QKeyEvent>
#include <QWindow>

// The way of commands, and those of the frame itself.

namespace {

/// A docked pane that lies behind another one's tab is open, but out of the window.
bool IsSeen(const QWidget& bar) {
    // The cast gives null for a bar that is no dock widget, and then being hidden is the sole
    // test.
    const auto* const pane = qobject_cast<const QDockWidget*>(&bar);
    const QPoint corner = bar.geometry().bottomRight();
    // A pane 300 by 200 that was moved to (-1000, -1000) has its corner at (-701, -801) and counts
    // as behind. Floating panes are left out, because on a screen to the left of the main one
    // their coordinates are rightly negative.
    const bool isBehind = pane && !pane->isFloating() && (corner.x() < 0 || corner.y() < 0);
    return !bar.isHidden() && !isBehind;
}

// Making a tabbed dock visible doesn't select its tab, so it is raised as well. Other widgets are
// just shown or hidden.
void ShowInFront(QWidget& bar, bool shown) {
    bar.setVisible(shown);
    if (shown && qobject_cast<QDockWidget*>(&bar)) bar.raise();
}

} // namespace

bool CLitPWFrameWnd::OnCmdMsg(int command, CLitUICommand* state) {
    // Whoever goes back doesn't want to be taken to the next view.
    if (command == COMMAND_UNDO && !state) m_pDiapoBar->GetViewList()->StopViews();
    return (m_pView && m_pView->OnCmdMsg(command, state)) ||
           CLitFrameWnd::OnCmdMsg(command, state) ||
           (m_pApplication && m_pApplication->OnCmdMsg(command, state));
}

// The toggle starts from what the user sees, not from what is open: a pane behind another tab
// comes to the front on the first call and is hidden on the second.
void CLitPWFrameWnd::ToggleBar(Bar& bar) {
    const bool shown = !IsSeen(*bar.m_pBar);
    ShowInFront(*bar.m_pBar, shown);
    SetBarWanted(bar.m_nCommand, shown);
    OnBarShown(bar.m_nCommand, shown);
}

void CLitPWFrameWnd::AddBarCommands() {
    for (const Bar& bar : m_bars) {
        const int command = bar.m_nCommand;
        // The handlers keep the command number and look the bar up at each call, so they hold no
        // reference into m_bars. A bar registered here must therefore remain findable by its
        // command.
        AddCommand(
            command, [this, command] { ToggleBar(*FindBar(command)); },
            [this, command](CLitUICommand& state) {
                const Bar& own = *FindBar(command);
                state.Enable(IsBarAllowed(own));
                state.SetCheck(IsSeen(*own.m_pBar));
            });
    }
    AddCommand(
        COMMAND_MARKERS_PANE,
        [this] {
            // The new wish is worked out before anything changes and stored before
            // IsMarkerBarShown() reads it. That method also wants at least one marker, so the wish
            // alone doesn't open an empty pane.
            const bool shown = !IsSeen(*m_pMarkerBar);
            SetBarWanted(COMMAND_MARKERS_PANE, shown);
            ShowInFront(*m_pMarkerBar, IsMarkerBarShown());
            OnBarShown(COMMAND_MARKERS_PANE, shown);
        },
        [this](CLitUICommand& state) {
            state.Enable(m_pMarkerBar->GetMarkerList()->count() > 0);
            state.SetCheck(IsSeen(*m_pMarkerBar));
        });
    for (int tab = 0; tab < LIT_TAB_COUNT; ++tab) {
        // The tab number is captured by value, as the loop variable is gone when the command runs.
        // It also indexes s_tabCommands, so the order of that table must follow the tab numbers.
        AddCommand(
            s_tabCommands[tab], [this, tab] { ToggleTab(Tab(tab)); },
            [this, tab](CLitUICommand& state) {
                state.Enable(IsTabAllowed(Tab(tab)));
                state.SetCheck(IsTabInFront(Tab(tab)));
            });
    }
    AddCommand(COMMAND_NEXT_PANE, [this] { GoToPane(+1); });
    AddCommand(COMMAND_PREVIOUS_PANE, [this] { GoToPane(-1); });
    AddCommand(
        COMMAND_FULL_SCREEN, [this] { ToggleFullScreen(); },
        [this](CLitUICommand& state) { state.SetCheck(IsFullScreenMode()); });
}

// Three things must hold: the bar is seen, the tab is both wanted and allowed, and it is the
// current page. A tab that is open behind another one is thus not checked, and its command brings
// it forward.
bool CLitPWFrameWnd::IsTabInFront(Tab tab) const {
    return IsSeen(*m_pDiapoBar) && IsTabShown(tab) && m_pDiapoBar->GetCurrentId() == tab;
}

void CLitPWFrameWnd::ToggleTab(Tab tab) {
    // The argument is evaluated before the wish is stored, so this flips the old state. The lines
    // below ask IsTabShown() again, because a wanted tab can still be refused by the document.
    SetBarWanted(s_tabCommands[tab], !IsTabInFront(tab));
    ShowTab(tab, IsTabShown(tab));
    if (IsTabShown(tab)) m_pDiapoBar->raise();
    OnBarShown(s_tabCommands[tab], IsTabShown(tab));
}

// Walks a ring whose place 0 is the view. If the focus is in none of the other panes, or nowhere,
// the walk starts from the view.
void CLitPWFrameWnd::GoToPane(int way) {
    QWidget* const panes[] = {m_pView, m_pDiapoBar->GetPage(m_pDiapoBar->GetCurrentId()),
                              m_pPropertyBar->widget(), m_pMarkerBar->widget()};
    constexpr int count = int(std::size(panes));
    const QWidget* const focus = QApplication::focusWidget();
    int place = 0;
    for (int i = 1; i < count; ++i)
        if (panes[i] && (panes[i] == focus || panes[i]->isAncestorOf(focus))) place = i;
    // Adding count keeps the remainder from going negative: with four places, going back from 0
    // gives (0 - 1 + 4) % 4 = 3, and going on from 3 gives 4 % 4 = 0. Missing, invisible or
    // disabled panes are passed over, but place 0 stops the loop whatever its state, so it ends
    // even when no other pane can be used.
    do
        place = (place + way + count) % count;
    while (place && (!panes[place] || !panes[place]->isVisible() || !panes[place]->isEnabled()));
    if (place) {
        // The pane may lie behind a tab or float in a window of its own. Its dock is raised and
        // its window activated first, so that the keyboard focus lands where the user can see it.
        for (QDockWidget* const pane : findChildren<QDockWidget*>())
            if (pane->isAncestorOf(panes[place])) pane->raise();
        panes[place]->activateWindow();
        panes[place]->setFocus(Qt::ShortcutFocusReason);
    } else if (m_pView) {
        m_pView->TakeFocus();
    }
}

void CLitPWFrameWnd::AddViewListCommands() {
    // With a single view there is nowhere to go, so stepping, playing and stopping share the
    // condition of at least two.
    const auto update = [this](CLitUICommand& state) {
        state.Enable(m_pDiapoBar->GetViewList()->count() > 1);
    };
    AddCommand(
        COMMAND_GO_TO_PREVIOUS_VIEW, [this] { m_pDiapoBar->GetViewList()->GoToPreviousView(); },
        update);
    AddCommand(
        COMMAND_GO_TO_NEXT_VIEW, [this] { m_pDiapoBar->GetViewList()->GoToNextView(); }, update);
    AddCommand(
        COMMAND_PLAY_VIEWS,
        [this] {
            // The next view would wait for the end of the typing.
            if (FindTypedField(*this)) m_pView->TakeFocus();
            m_pDiapoBar->GetViewList()->PlayViews();
        },
        [this, update](CLitUICommand& state) {
            // The shared test decides on enabling, and the check mark is added to it while the
            // views play.
            update(state);
            state.SetCheck(m_pDiapoBar->GetViewList()->IsPlayingViews());
        });
    AddCommand(
        COMMAND_STOP_VIEWS, [this] { m_pDiapoBar->GetViewList()->StopViews(); }, update);
    AddCommand(
        COMMAND_UPDATE_VIEW, [this] { m_pDiapoBar->GetViewList()->UpdateSelectedViews(); },
        [this](CLitUICommand& state) {
            // The bit test binds tighter than the logical one: first the right to save, then a
            // selection in the list.
            state.Enable(GetRights() & LIT_RIGHT_SAVE &&
                         m_pDiapoBar->GetViewList()->selectionModel()->hasSelection());
        });
}

void CLitPWFrameWnd::AddDocumentCommands() {
    AddCommand(COMMAND_APPLICATION_PREFERENCES,
               [this] { CLitPropSheetPreferences(m_core.get(), this).DoModal(); });
    AddCommand(COMMAND_MOVE_LEFT, [this] { MoveCamera(-1, 0); });
    AddCommand(COMMAND_MOVE_RIGHT, [this] { MoveCamera(+1, 0); });
    AddCommand(COMMAND_MOVE_UP, [this] { MoveCamera(0, -1); });
    AddCommand(COMMAND_MOVE_DOWN, [this] { MoveCamera(0, +1); });

    // Gives null without a core, without a current viewport or when that viewport has no paper.
    // The state functions turn this into enabled or disabled, and COMMAND_FIT_PAPER uses the
    // result directly, so it must run only while it is enabled.
    const auto getPaperViewport = [this]() -> CLitViewport* {
        CLitViewport* const viewport = m_core ? m_core->GetCurrentViewport() : nullptr;
        return viewport && viewport->GetPaper() ? viewport : nullptr;
    };
    AddCommand(
        COMMAND_TOGGLE_PAPER,
        [this] {
            // The paper switch is a preference and not a property of one viewport, hence the
            // redraw of everything.
            LitSetPaperShown(!CLitPreferences::GetInstance().GetShowPaper());
            m_core->RedrawAll();
        },
        [getPaperViewport](CLitUICommand& state) {
            state.Enable(getPaperViewport());
            state.SetCheck(CLitPreferences::GetInstance().GetShowPaper());
        });
    AddCommand(
        COMMAND_FIT_PAPER,
        [getPaperViewport] {
            CLitViewport* const viewport = getPaperViewport();
            viewport->ResetZoom();
            viewport->Redraw();
        },
        [getPaperViewport](CLitUICommand& state) { state.Enable(getPaperViewport()); });
}

// The arguments are directions, with x growing to the right and y downwards. The preference is
// scaled by the pixel ratio: a translation of 10 at ratio 2 makes a step of 20, so (-1, 0) pans by
// (-20, 0).
void CLitPWFrameWnd::MoveCamera(int x, int y) {
    CLitViewport* const viewport = m_core ? m_core->GetCurrentViewport() : nullptr;
    if (!viewport || !viewport->GetNavigator()) return;
    const auto step =
        float(CLitPreferences::GetInstance().GetKeyboardTranslation() * viewport->GetPixelRatio());
    viewport->GetNavigator()->PanByPixels(float(x) * step, float(y) * step);
    m_core->RedrawAll();
}

// Without the right to save, changes don't count. That test also covers m_core, as GetRights()
// gives 0 when there is no core. The typing pause lives until the return and so spans the question
// to the command manager.
bool CLitPWFrameWnd::HasUnsavedChanges() const {
    if (!m_pView || !(GetRights() & LIT_RIGHT_SAVE)) return false;
    const LitTypingPause typing(*m_pView);
    return m_core->GetCommandManager()->IsModified();
}

// Changes that the user didn't make are no reason to ask. Work found by LitFindViewWork() counts
// on its own, even if the command manager reports nothing modified.
bool CLitPWFrameWnd::HasUnsavedWork() const {
    if (HasUnsavedChanges() && m_core->GetCommandManager()->IsModifiedByUser()) return true;
    return m_pView && (GetRights() & LIT_RIGHT_SAVE) && !LitFindViewWork(*m_core).empty();
}

// Reads the path from the view, so callers first make sure through HasUnsavedWork() that there is
// one.
platform::PromptAnswer CLitPWFrameWnd::AskWhetherToSave(platform::PromptButtons buttons) {
    constexpr int saveChangesText = 77234, saveNamelessText = 70005;
    // A script may have built it.
    const QString name = LitGetDocumentName(m_pView->GetPath());
    return platform::ask({.text = name.isEmpty() ? platform::text(saveNamelessText)
                                                 : platform::text(saveChangesText, {name}),
                          .buttons = buttons,
                          .onReturn = platform::PromptAnswer::Save,
                          .owner = this});
}

// True means that the caller may go on: nothing to save, a save that succeeded, or Discard. Cancel
// and a failed save give false and keep the document.
bool CLitPWFrameWnd::OfferToSave() {
    if (!HasUnsavedWork()) return true;
    const LitTypingPause typing(*m_pView);
    const platform::PromptAnswer answer =
        AskWhetherToSave(platform::PromptButtons::SaveDiscardCancel);
    if (answer == platform::PromptAnswer::Save) return m_pView->OnFileSave();
    return answer == platform::PromptAnswer::Discard;
}

void CLitPWFrameWnd::OfferToSaveLast() {
    // There is no Cancel here, so a save that leaves work unsaved leads to the same question
    // again, until the work is saved or the user discards it.
    while (HasUnsavedWork() &&
           AskWhetherToSave(platform::PromptButtons::SaveDiscard) == platform::PromptAnswer::Save)
        m_pView->OnFileSave();
}

void CLitPWFrameWnd::closeEvent(QCloseEvent* event) {
    if (m_pDiapoBar && m_pDiapoBar->GetViewList()->IsPlayingViews()) {
        // The next attempt closes.
        m_pDiapoBar->GetViewList()->StopViews();
        event->ignore();
        // The close is put off until this event has been handled. By then the views are stopped,
        // so the second pass goes on to the question about leaving.
        return platform::callLater(this, [this] { close(); });
    }
    // Who stays goes on watching.
    if (!MayLeaveDocument()) return event->ignore();
    // Stopped only once leaving is settled, so a refused close leaves the animation running.
    if (m_core) m_core->GetKeyframer()->Stop();
    CLitFrameWnd::closeEvent(event);
}

void CLitPWFrameWnd::changeEvent(QEvent* event) {
    // Minimizing ends the playing of views, and restoring the window doesn't resume it. The bar is
    // tested because a state change can come while there is none.
    if (event->type() == QEvent::WindowStateChange && isMinimized() && m_pDiapoBar)
        m_pDiapoBar->GetViewList()->StopViews();
    CLitFrameWnd::changeEvent(event);
}

bool CLitPWFrameWnd::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride && object == FindTypedField(*this) &&
        FindLine(static_cast<QWidget&>(*object))) {
        // Qt first offers a shortcut key to the focused field, which could claim it for its own
        // undo. Ignoring the event and keeping it from the field leaves undo and redo to the
        // shortcuts of the frame.
        const auto& key = static_cast<QKeyEvent&>(*event);
        if (key.matches(QKeySequence::Undo) || key.matches(QKeySequence::Redo)) {
            event->ignore();
            return true;
        }
    }
    // Qt delivers a key to the native window before the focused widget. Handling it just at the
    // window stage means each key is judged once, and before any field has seen it.
    const bool pressed = event->type() == QEvent::KeyPress;
    if ((!pressed && event->type() != QEvent::KeyRelease) || !object->isWindowType() ||
        IsBehindDialog(*this))
        return CLitFrameWnd::eventFilter(object, event);
    auto& key = static_cast<QKeyEvent&>(*event);
    if (LitIsWidgetDragged()) return CLitFrameWnd::eventFilter(object, event);
    switch (FindKeyTarget(*this, *object, key)) {
    case LitKeyTarget::LIT_VIEW:
        if (m_pView->TakeKey(*object, key)) return true;
        break;
    case LitKeyTarget::LIT_FULL_SCREEN:
        // Holding the key down would flip the mode again and again, so auto-repeat doesn't run the
        // command. Repeats and the release are still swallowed, so that no widget gets half of a
        // key stroke.
        if (pressed && !key.isAutoRepeat()) GetCommands().Run(COMMAND_FULL_SCREEN);
        return true;
    case LitKeyTarget::LIT_FOCUS:
        break;
    }
    return CLitFrameWnd::eventFilter(object, event);
}

// Serves as the input test that CreateVornic() gives to the keyframer. Close and title bar events
// reach both the widget and its native window, so either receiver is accepted; all else is left to
// the platform test.
bool CLitPWFrameWnd::IsConcernedBy(const QObject& receiver, const QEvent& event) const {
    const bool isOfWindow = event.type() == QEvent::Close ||
                            event.type() == QEvent::NonClientAreaMouseButtonPress ||
                            event.type() == QEvent::NonClientAreaMouseButtonDblClick;
    if (isOfWindow && (&receiver == window() || &receiver == window()->windowHandle())) return true;
    return platform::isInputFor(*this, receiver, event);
}
