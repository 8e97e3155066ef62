#pragma once

#include <QStyledItemDelegate>

/// Shows the items of a list or tree, and edits their names. Who opens the menu bar by its key in
/// the middle of that types on when it is left; the item has the name meanwhile.
class LitNameDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    /// Also called when the item changes: what the user has typed stays.
    void setEditorData(QWidget* editor, const QModelIndex& index) const override;

    void setModelData(QWidget* editor, QAbstractItemModel* model,
                      const QModelIndex& index) const override;

protected:
    bool eventFilter(QObject* editor, QEvent* event) override;

private:
    /// Made while the menu bar has the keyboard of the editor.
    QMetaObject::Connection m_menuBarLeft;
};
