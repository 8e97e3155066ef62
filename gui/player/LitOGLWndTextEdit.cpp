#include "engine/commands/LitCommandIds.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/player/LitKeyTarget.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/LitTypingPause.h"

#include <QCursor>
#include <QKeyEvent>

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

/// Fields know these commands as keys.
void SendEditKey(QWidget& field, LitEditCommand command) {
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
    CLitITextEditing* const text = FindTextEditing(m_viewport.get());
    const std::optional<LitEditCommand> edit = ToEditCommand(command);
    if (text && edit) {
        if (state)
            state->Enable(text->IsCommandEnabled(*edit));
        else
            text->OnCommand(*edit);
        return true;
    }
    if (QWidget* const field = edit && GetFrame() ? FindTypedField(*GetFrame()) : nullptr) {
        if (state)
            state->Enable(true);
        else
            SendEditKey(*field, *edit);
        return true;
    }
    // From there nobody sees what would change in the document.
    if (edit && !state && IsInDialog()) return true;
    // After a save people type on.
    const bool saves = command == COMMAND_SAVE || command == COMMAND_SAVE_AS;
    if (!state && !saves) {
        if (text) text->ValidateTextEdit();
        // What was typed in a pane is meant for what the command finds selected.
        const LitTypingPause typing(*this);
    }
    return CLitCommandTarget::OnCmdMsg(command, state);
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
