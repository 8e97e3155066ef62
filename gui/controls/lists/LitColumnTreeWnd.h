#pragma once

#include "gui/controls/frame/LitSmartUpdateUI.h"
#include "gui/controls/lists/LitColumnTreeCtrl.h"

#include <QFrame>

class LitTreeCells;
class QHeaderView;

/// Holds a tree and, in column mode, shows the further columns of its model beside it, under
/// captions by which the user resizes and sorts them. Tree and columns scroll sideways separately.
class CLitColumnTreeWnd : public QFrame, public CLitSmartUpdateUI {
public:
    /// The tree has its model, and becomes a child.
    explicit CLitColumnTreeWnd(CLitColumnTreeCtrl* tree, QWidget* parent = nullptr);

    CLitColumnTreeCtrl& GetTree() const { return *m_pTree; }

    bool IsColumnMode() const { return m_bColumnMode; }
    void SetColumnMode(bool on);
    /// Asks the tree for the widths of the columns again.
    void RebuildColumns();
    /// Repaints the further columns.
    void UpdateCells();

    /// A click on a caption sorts by its column.
    void SetSortable(bool on);
    /// Sorts the model and shows the arrow; column -1 for the model's own order.
    void SetSort(int column, bool ascending);
    int GetSortColumn() const { return m_nSortColumn; }
    bool IsSortAscending() const { return m_bSortAscending; }

    /// The caption bar that shows the column.
    QHeaderView& GetHeader(int column) const;

    CLitSmartUpdateUI* GetUpdateRoot() override;
    QSize sizeHint() const override { return m_pTree->sizeHint(); }

protected:
    void resizeEvent(QResizeEvent*) override { Layout(); }
    /// Captions have the menu of their tree.
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void ConnectHeader(QHeaderView& header);
    void OnCaptionClicked(int column);
    void ShowSortArrow();
    /// Of the tree's column, in a window of this width.
    int GetTreeWidth(int available) const;
    void Layout();

    // Children.
    CLitColumnTreeCtrl* m_pTree;
    QHeaderView* m_pTreeHeader;
    LitTreeCells* m_pCells;
    QWidget* m_pTreeBorder;

    int m_nSortColumn = -1;
    bool m_bSortAscending = true;
    // As the user has last dragged it here; it then gives way to no other column.
    int m_nChosenTreeWidth = -1;
    bool m_bColumnMode = false;
    // Sections are being resized by the program, not by the user.
    bool m_bResizing = false;
};
