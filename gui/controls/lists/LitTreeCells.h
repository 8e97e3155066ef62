#pragma once

#include <QAbstractScrollArea>

class CLitColumnTreeCtrl;
class QHeaderView;

/// The further columns of a tree with their captions, row by row beside it. It has the vertical
/// scroll bar of both, and hands the mouse on to the tree.
class LitTreeCells : public QAbstractScrollArea {
public:
    LitTreeCells(CLitColumnTreeCtrl& tree, QWidget* parent);

    QHeaderView& GetHeader() const { return *m_pHeader; }
    /// After the window or a column has been resized.
    void Layout(int headerHeight);

protected:
    bool viewportEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    void UpdateGeometries();
    void ForwardMouse(const QMouseEvent& event);

    CLitColumnTreeCtrl& m_tree;
    QHeaderView* m_pHeader; // a child
};
