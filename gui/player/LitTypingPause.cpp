#include "gui/player/LitTypingPause.h"

#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "gui/controls/inputs/LitLentKeyboard.h"
#include "gui/player/LitKeyTarget.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/Input.h"
#include "platform/Prompts.h"

#include <QAbstractItemDelegate>
#include <QAbstractItemView>
#include <QApplication>
#include <QFocusEvent>
#include <QLineEdit>

#include <algorithm>

static CLitITextEditing* FindTextEditing(const CLitVornic* core) {
    const CLitKSelectionManager* const selections = core ? core->GetSelectionManager() : nullptr;
    return selections ? selections->GetTextEditing() : nullptr;
}

LitTypingPause::LitTypingPause(const CLitOGLWnd& view) : m_core(view.GetVornic()) {
    const platform::TypedWork own;
    if (CLitITextEditing* const text = FindTextEditing()) text->PauseTextEdit();
    const CLitPWFrameWnd* const frame = view.GetFrame();
    if (!frame) return;
    // Sessions end, and the task bar closes windows, while a dialog or another program has the
    // keyboard.
    m_field = LitLentKeyboard::FindField();
    if (!m_field) m_field = FindTypedField(*frame);
    if (!m_field || !platform::isInputFor(*frame, *m_field, QEvent(QEvent::None))) return;
    if (const auto* const line = qobject_cast<QLineEdit*>(m_field)) {
        m_nSelected = int(line->selectedText().size());
        m_nCaret = line->cursorPosition();
        // Negative when the caret is at the start of the selection.
        if (line->selectionStart() == m_nCaret) m_nSelected = -m_nSelected;
    }
    TakeOverField();
}

void LitTypingPause::TakeOverField() {
    QWidget* above = m_field->parentWidget();
    while (above && !qobject_cast<QAbstractItemView*>(above))
        above = above->parentWidget();
    // The name of an item is edited in a field that goes when it loses the keyboard.
    if (auto* const list = static_cast<QAbstractItemView*>(above);
        list && list->isPersistentEditorOpen(list->currentIndex())) {
        emit list->itemDelegate()->commitData(m_field);
        return;
    }
    // Others hand over their text then.
    const QPointer<QWidget> field = m_field;
    if (!field->hasFocus()) {
        QFocusEvent left(QEvent::FocusOut, Qt::OtherFocusReason);
        QCoreApplication::sendEvent(field, &left);
        return;
    }
    field->clearFocus();
    if (field) field->setFocus();
}

LitTypingPause::~LitTypingPause() {
    if (CLitITextEditing* const text = FindTextEditing()) text->ResumeTextEdit();
    if (auto* const line = qobject_cast<QLineEdit*>(m_field))
        line->setSelection(std::min(m_nCaret - m_nSelected, int(line->text().size())), m_nSelected);
}

CLitITextEditing* LitTypingPause::FindTextEditing() const {
    return ::FindTextEditing(m_core.get());
}
