#pragma once

#include "gui/controls/frame/LitWidgetDrag.h"
#include "gui/controls/lists/LitListKeys.h"
#include "gui/panels/properties/LitPropRow.h"

#include <QTreeView>

#include <vector>

class LitPropRowModel;

/// A list of two columns: names on the left, and on the right the controls of the rows that are in
/// view. Groups can be collapsed; the border between the columns can be dragged.
class CLitPropRowView : public QTreeView, public LitIDraggedWidget {
public:
    explicit CLitPropRowView(QWidget* parent = nullptr);
    ~CLitPropRowView() override;

    /// Rows
    /// @{
    /// Replaces all rows. What was typed into the former ones is discarded.
    void SetRows(CLitPropRow::Rows rows);
    void RemoveAllRows() { SetRows({}); }
    /// Groups and their sub-rows, in the order shown; also those of collapsed groups.
    const std::vector<CLitPropRow*>& GetShownRows() const;
    QModelIndex FindRow(const CLitPropRow* row) const;
    /// @}

    /// Selection
    /// @{
    /// Null for none.
    CLitPropRow* GetCurrentRow() const;
    void SetCurrentRow(const CLitPropRow* row);
    std::vector<CLitPropRow*> GetSelectedRows() const;
    /// A single one becomes current, and its control has the keyboard if the user is `editing`.
    /// Neither scrolls nor counts as the user's choice.
    void RestoreSelection(const std::vector<CLitPropRow*>& rows, bool editing = false);
    /// @}

    /// A flat list sorted by name, without groups.
    /// @{
    bool IsAlphabetic() const { return m_bAlphabetic; }
    void SetAlphabetic(bool on);
    /// @}
    void ExpandAll(bool expand);
    /// The border between the columns.
    /// @{
    bool IsDragged() const override { return m_bTrackingColumn; }
    void TakeBackDrag() override;
    /// @}
    /// The keyboard focus is in a row's control.
    bool IsEditing() const;
    /// The user has come to a row to type there, and hasn't begun.
    bool AwaitsTyping() const;

protected:
    virtual void OnViewModeChanged() {}
    /// The user has expanded or collapsed a group.
    virtual void OnGroupToggled(CLitPropRow& /*group*/) {}
    /// The user has chosen a row.
    virtual void OnSelectionChanged() {}

    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                 const QModelIndex& index) const override;
    void selectionChanged(const QItemSelection& selected,
                          const QItemSelection& deselected) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    bool focusNextPrevChild(bool next) override;
    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    friend class CLitPropRow;
    void AdoptControl(CLitPropRow& row);
    /// Null when the window is no part of a row's control.
    CLitPropRow* FindRowOfControl(const QWidget* window) const;

    void Arrange();
    void RepositionRows();
    void SetNameWidth(int pixels);
    /// The width that the names would have if their column ended there.
    int GetNameWidthAt(const QPoint& point) const;
    bool IsOnColumnBorder(const QPoint& point) const;
    bool HandleRowKey(const QKeyEvent& key);
    /// Also while the pointer is over something else that knows the key.
    bool WantsKey(const QKeyEvent& key) const;
    /// Moves the keyboard into the control of the next row that has one to use; false for none.
    bool EditNextRow(const CLitPropRow& row, bool forward);

    CLitPropRow::Rows m_rows;
    LitPropRowModel* m_pModel; // a child
    /// Of the names in the list's width.
    double m_fNameShare = 0.5;
    double m_fFormerNameShare = 0.5;
    bool m_bAlphabetic = false;
    bool m_bTrackingColumn = false;
    bool m_bPositioning = false;
    /// The user has come to the current row to type there, and hasn't finished that with Return or
    /// by a choice with the mouse.
    bool m_bAwaitsTyping = false;
    /// Also used by who has typed a value.
    LitListKeys m_keys;
    /// Selection and expansion change without the user.
    bool m_bRestoring = false;
};
