/*
 * Edits names in a view without losing typed text when the item changes meanwhile. The view calls
 * createEditor(), fills the editor by setEditorData(), which it repeats at changes of the item,
 * and stores the result by setModelData().
 */
#include "gui/controls/lists/LitNameDelegate.h"

#include "gui/controls/inputs/LitEdit.h"
#include "gui/controls/inputs/LitLentKeyboard.h"

QWidget* LitNameDelegate::createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                                       const QModelIndex& index) const {
    QWidget* const editor = QStyledItemDelegate::createEditor(parent, option, index);
    // The editor owns the helper, so both are deleted together.
    if (editor) (new LitLentKeyboard(*editor))->setParent(editor);
    return editor;
}

void LitNameDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const {
    const auto* const field = qobject_cast<QLineEdit*>(editor);
    // Setting an equal text again would still move the cursor to the end and drop the selection.
    if (field && (field->isModified() || field->text() == index.data(Qt::EditRole).toString()))
        return;
    QStyledItemDelegate::setEditorData(editor, index);
}

void LitNameDelegate::setModelData(QWidget* editor, QAbstractItemModel* model,
                                   const QModelIndex& index) const {
    if (const auto* const field = qobject_cast<QLineEdit*>(editor))
        model->setData(index, GetTypedLine(*field));
    else
        QStyledItemDelegate::setModelData(editor, model, index);
}

bool LitNameDelegate::eventFilter(QObject* editor, QEvent* event) {
    // By itself the list would close the field.
    return !LitLentKeyboard::IsLent(*event) && QStyledItemDelegate::eventFilter(editor, event);
}
