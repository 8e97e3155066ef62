#include "engine/commands/LitCommandIds.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPicturePause.h"
#include "engine/viewport/LitViewport.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/controls/inputs/LitLentKeyboard.h"
#include "gui/player/LitKeyTarget.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/LitTypingPause.h"
#include "platform/Input.h"

#include <QApplication>
#include <QCursor>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QWindow>

#include <algorithm>
#include <map>
#include <optional>

// Commands and the context menu of a text that is edited in the view.

namespace {

constexpr int MENU_EDITED_TEXT = 10040;

CLitITextEditing* FindTextEditing(const CLitViewport* viewport) {
    const CLitKSelectionManager* const selections =
        viewport ? viewport->GetSelectionManager() : nullptr;
    return selections ? selections->GetTextEditing() : nullptr;
}

/// A second number for Select All, which only an edited text answers.
constexpr int COMMAND_SELECT_WHOLE_TEXT = 50002;

/// Where nothing was typed, Undo and Redo are for the document.
template <class IsEnabled>
bool IsForTyping(LitEditCommand command, const IsEnabled& isEnabled) {
    const bool isRedo = command == LitEditCommand::LIT_REDO;
    return (!isRedo && command != LitEditCommand::LIT_UNDO) ||
           isEnabled(LitEditCommand::LIT_UNDO) || (isRedo && isEnabled(command));
}

/// These make nothing of the document, or take over themselves what is typed.
bool LeavesTypingAlone(int command) {
    constexpr int COMMANDS[] = {COMMAND_PRINT_SETUP, COMMAND_OPEN, COMMAND_ABOUT, COMMAND_EXIT,
                                COMMAND_APPLICATION_PREFERENCES};
    return std::ranges::count(COMMANDS, command);
}

/// Fields know these commands as keys. Lines leave two of them to the window, see FindLine.
void SendEditCommand(QWidget& field, LitEditCommand command) {
    QLineEdit* const line = FindLine(field);
    if (line && command == LitEditCommand::LIT_UNDO) return line->undo();
    if (line && command == LitEditCommand::LIT_REDO) return line->redo();
    static const std::map<LitEditCommand, QKeySequence::StandardKey> s_keys{
        {LitEditCommand::LIT_UNDO, QKeySequence::Undo},
        {LitEditCommand::LIT_REDO, QKeySequence::Redo},
        {LitEditCommand::LIT_CUT, QKeySequence::Cut},
        {LitEditCommand::LIT_COPY, QKeySequence::Copy},
        {LitEditCommand::LIT_PASTE, QKeySequence::Paste},
        {LitEditCommand::LIT_DELETE, QKeySequence::Delete},
        {LitEditCommand::LIT_SELECT_ALL, QKeySequence::SelectAll}};
    const QKeyCombination key = QKeySequence(s_keys.at(command))[0];
    QKeyEvent press(QEvent::KeyPress, key.key(), key.keyboardModifiers());
    QCoreApplication::sendEvent(&field, &press);
}

/// Null when the command is for the document.
QWidget* FindEditedField(const CLitPWFrameWnd& frame, LitEditCommand command) {
    if (QWidget* const field = FindTypedField(frame)) return field;
    // What is selected in a text that can't be changed, or in a table, can be copied all the same.
    QWidget* const focus = QApplication::focusWidget();
    return command == LitEditCommand::LIT_COPY && focus &&
                   !focus->inputMethodQuery(Qt::ImCurrentSelection).toString().isEmpty() &&
                   platform::isInputFor(frame, *focus, QEvent(QEvent::None))
               ? focus
               : nullptr;
}

std::optional<LitEditCommand> ToEditCommand(int command) {
    switch (command) {
    case COMMAND_UNDO:
        return LitEditCommand::LIT_UNDO;
    case COMMAND_REDO:
        return LitEditCommand::LIT_REDO;
    case COMMAND_CUT:
        return LitEditCommand::LIT_CUT;
    case COMMAND_COPY:
        return LitEditCommand::LIT_COPY;
    case COMMAND_PASTE:
        return LitEditCommand::LIT_PASTE;
    case COMMAND_EDIT_DELETE:
        return LitEditCommand::LIT_DELETE;
    case COMMAND_EDIT_SELECT_ALL:
    case COMMAND_SELECT_WHOLE_TEXT:
        return LitEditCommand::LIT_SELECT_ALL;
    default:
        return {};
    }
}

} // namespace

bool CLitOGLWnd::OnCmdMsg(int command, CLitUICommand* state) {
    const bool isInDialog = IsInDialog(*this);
    CLitITextEditing* const text = isInDialog ? nullptr : FindTextEditing(m_viewport.get());
    const std::optional<LitEditCommand> edit = ToEditCommand(command);
    if (text && edit &&
        IsForTyping(*edit, [text](LitEditCommand step) { return text->IsCommandEnabled(step); })) {
        if (state)
            state->Enable(text->IsCommandEnabled(*edit));
        else
            text->OnCommand(*edit);
        return true;
    }
    QWidget* const field =
        edit && !text && GetFrame() ? FindEditedField(*GetFrame(), *edit) : nullptr;
    if (field && IsForTyping(*edit, [field](LitEditCommand step) {
            const QLineEdit* const line = FindLine(*field);
            return !line || (step == LitEditCommand::LIT_UNDO ? line->isUndoAvailable()
                                                              : line->isRedoAvailable());
        })) {
        if (state)
            state->Enable(true);
        else
            SendEditCommand(*field, *edit);
        return true;
    }
    // From there nobody sees what would change in the document.
    if (edit && !state && isInDialog) return true;
    if (state || !GetVornic() || LeavesTypingAlone(command))
        return CLitCommandTarget::OnCmdMsg(command, state);
    {
        // What was typed is meant for what the command finds selected.
        const LitTypingPause typing(*this);
    }
    LitLentKeyboard::SetBegun(nullptr);
    const LitPicturePause typing(*GetVornic());
    return CLitCommandTarget::OnCmdMsg(command, state);
}

void CLitOGLWnd::FollowKeyboard() {
    CLitITextEditing* const text = FindTextEditing(m_viewport.get());
    QWindow* const surface = m_viewport->GetWindow();
    const QWindow* const window = QGuiApplication::focusWindow();
    // Whoever looks at another program types on afterwards.
    if (!text || !window || window == surface) return m_keyboardWatch.stop();
    const QWidget* const focus = QApplication::focusWidget();
    const auto* const menus = qobject_cast<const QMenuBar*>(focus);
    if (IsBehindDialog(*this) || (menus && menus->activeAction())) return;
    if (IsInDialog(*this)) {
        // It stays open beside the view, and may need the text. People come back to type on.
        text->PauseTextEdit();
        if (CLitITextEditing* const open = FindTextEditing(m_viewport.get()))
            open->ResumeTextEdit();
        return m_keyboardWatch.stop();
    }
    if (window->isAncestorOf(surface) &&
        (!focus || menus || focus == this || focus == m_pContainer)) {
        // Closed menus, and clicks that are for no field, leave it to the window. The window system
        // overhears a request that is older than the last change.
        surface->requestActivate();
    } else {
        text->ValidateTextEdit();
    }
}

bool CLitOGLWnd::ShowTextMenu(const QPoint& pixel) {
    CLitITextEditing* const text = FindTextEditing(m_viewport.get());
    if (!text || !text->IsOverText(pixel) || !GetFrame()) return false;
    auto* const menu = new CLitMenu(GetFrame()->GetCommands(), this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->LoadMenu(MENU_EDITED_TEXT);
    menu->popup(QCursor::pos());
    return true;
}
