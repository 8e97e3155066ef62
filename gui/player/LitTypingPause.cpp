/*
 * Hands unfinished typing to the document when a LitTypingPause is made, and puts caret, selection
 * and date text back when it goes. The constructor pauses text editing in the view, then looks for
 * a field that is being typed in, notes its state and lets TakeOverField pass its content on. The
 * destructor resumes the one and restores the other.
 */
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
#include <QDateTimeEdit>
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
    // Read before TakeOverField, so that the mark can be set again afterwards.
    const bool isBegun = LitLentKeyboard::IsTypedInto(*m_field);
    if (const QLineEdit* const line = FindLine(*m_field)) {
        if (qobject_cast<QDateTimeEdit*>(m_field)) m_typedDate = line->text();
        m_nSelected = int(line->selectedText().size());
        m_nCaret = line->cursorPosition();
        // Negative when the caret is at the start of the selection.
        if (line->selectionStart() == m_nCaret) m_nSelected = -m_nSelected;
    }
    TakeOverField();
    if (isBegun) LitLentKeyboard::SetBegun(m_field);
}

void LitTypingPause::TakeOverField() {
    QWidget* above = m_field->parentWidget();
    while (above && !qobject_cast<QAbstractItemView*>(above))
        above = above->parentWidget();
    // The name of an item is edited in a field that goes when it loses the keyboard.
    if (auto* const list = static_cast<QAbstractItemView*>(above);
        list && list->isPersistentEditorOpen(list->currentIndex())) {
        // The view writes the text to its model while the editor stays open.
        emit list->itemDelegate()->commitData(m_field);
        return;
    }
    LitLentKeyboard::HandOver(*m_field);
}

LitTypingPause::~LitTypingPause() {
    if (CLitITextEditing* const text = FindTextEditing()) text->ResumeTextEdit();
    // m_field is null by now if the field was deleted meanwhile.
    QLineEdit* const line = m_field ? FindLine(*m_field) : nullptr;
    if (!line) return;
    // Comes before the selection, since setText moves the caret to the end.
    if (!m_typedDate.isNull() && line->text() != m_typedDate) line->setText(m_typedDate);
    // With 3 characters selected and the caret at their start, 2, m_nSelected is -3: the selection
    // starts at 5 and runs back to 2. The limit matters when the text has become shorter.
    line->setSelection(std::min(m_nCaret - m_nSelected, int(line->text().size())), m_nSelected);
}

CLitITextEditing* LitTypingPause::FindTextEditing() const {
    return ::FindTextEditing(m_core.get());
}
