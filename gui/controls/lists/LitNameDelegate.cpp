#include "gui/controls/lists/LitNameDelegate.h"

#include "gui/controls/inputs/LitEdit.h"
#include "platform/Input.h"

#include <QApplication>
#include <QFocusEvent>

void LitNameDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const {
    const auto* const field = qobject_cast<QLineEdit*>(editor);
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
    auto* const field = qobject_cast<QWidget*>(editor);
    if (!field || event->type() != QEvent::FocusOut)
        return QStyledItemDelegate::eventFilter(editor, event);
    const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
    // The menu that opens tells so before the bar does.
    if (reason == Qt::PopupFocusReason) return false;
    if (reason != Qt::MenuBarFocusReason) return QStyledItemDelegate::eventFilter(editor, event);
    emit commitData(field);
    const auto onFocusChanged = [this, field](QWidget*, QWidget* focus) {
        if (platform::isInMenu(focus)) return;
        disconnect(m_menuBarLeft);
        // Who goes elsewhere from there has ended the editing.
        QFocusEvent left(QEvent::FocusOut, Qt::OtherFocusReason);
        if (focus != field) QStyledItemDelegate::eventFilter(field, &left);
    };
    m_menuBarLeft = connect(qApp, &QApplication::focusChanged, field, onFocusChanged);
    return false;
}
