#pragma once

#include <QStyledItemDelegate>

/// Shows the items of a list or tree, and edits their names. Who opens a menu in the middle of
/// that, or goes to another program, types on afterwards.
class LitNameDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const override;

    /// Also called when the item changes: what the user has typed stays.
    void setEditorData(QWidget* editor, const QModelIndex& index) const override;

    void setModelData(QWidget* editor, QAbstractItemModel* model,
                      const QModelIndex& index) const override;

protected:
    bool eventFilter(QObject* editor, QEvent* event) override;
};
