/*
 * Lays a line editor over the selected entry and writes its text back when it closes. Keys, mouse,
 * focus, scrolling and resizing all end in BeginEdit() or EndEdit(), and m_pEdit is set just
 * between the two.
 */
#include "gui/controls/lists/LitListBox.h"

#include "gui/controls/inputs/LitEdit.h"

#include <QKeyEvent>

#include <utility>

CLitListBox::CLitListBox(QWidget* parent) : QListWidget(parent) { setEditTriggers(NoEditTriggers); }

// Nothing is committed, as a derived class with its MakeItemText() is already gone by now.
CLitListBox::~CLitListBox() { EndEdit(false); }

void CLitListBox::BeginEdit() {
    if (!m_bEditable || IsEditing() || !currentItem() || !currentItem()->isSelected()) return;
    scrollToItem(currentItem());
    m_edited = currentIndex();
    m_pEdit = new QLineEdit(GetItemText(currentRow()), viewport());
    // Two pixels taller at top and bottom than the entry, but cut to the visible area.
    m_pEdit->setGeometry(visualRect(m_edited).adjusted(0, -2, 0, 2) & viewport()->rect());
    m_pEdit->installEventFilter(this);
    m_pEdit->selectAll();
    m_pEdit->show();
    m_pEdit->setFocus();
}

void CLitListBox::EndEdit(bool commit) {
    // Cleared first: setFocus() and hide() below can take the focus from the editor, whose
    // FocusOut comes back here through eventFilter(). The nested call then finds no editor and
    // returns.
    QLineEdit* const edit = std::exchange(m_pEdit, nullptr);
    if (!edit) return;
    if (edit->hasFocus()) setFocus();
    edit->hide();
    // The call may come from the editor's own event, so it has to outlive that event.
    edit->deleteLater();
    const QString typed = GetTypedLine(*edit);
    if (!commit || !m_edited.isValid() || typed == GetItemText(m_edited.row())) return;
    QListWidgetItem* const entry = item(m_edited.row());
    const QString oldText = entry->text();
    entry->setText(MakeItemText(m_edited.row(), typed));
    setCurrentItem(entry);
    if (m_onEntryChanged) m_onEntryChanged(row(entry), oldText);
}

bool CLitListBox::eventFilter(QObject* receiver, QEvent* event) {
    if (receiver != m_pEdit) return QListWidget::eventFilter(receiver, event);
    // A popup, such as the editor's context menu, takes the focus just for a while and doesn't end
    // the edit.
    if (event->type() == QEvent::FocusOut &&
        static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason)
        EndEdit(true);
    if (event->type() != QEvent::KeyPress) return false;
    // These keys would also close the dialog.
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter && key != Qt::Key_Escape) return false;
    EndEdit(key != Qt::Key_Escape);
    return true;
}

void CLitListBox::keyPressEvent(QKeyEvent* event) {
    if (m_bEditable && (event->key() == Qt::Key_F2 || event->key() == Qt::Key_Insert))
        return BeginEdit();
    QListWidget::keyPressEvent(event);
}

void CLitListBox::mouseReleaseEvent(QMouseEvent* event) {
    QListWidget::mouseReleaseEvent(event);
    if (event->button() == Qt::RightButton && itemAt(event->pos()) == currentItem()) BeginEdit();
}

void CLitListBox::resizeEvent(QResizeEvent* event) {
    EndEdit(true);
    QListWidget::resizeEvent(event);
}

void CLitListBox::scrollContentsBy(int dx, int dy) {
    QListWidget::scrollContentsBy(dx, dy);
    EndEdit(true);
}
