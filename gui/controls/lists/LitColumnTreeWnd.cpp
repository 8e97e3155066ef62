/*
 * Puts a tree, a caption bar for it and a view of the model's further columns side by side so that
 * they look like one list. Both caption bars use the tree's model, and each hides the columns that
 * the other shows. Resizing by the user is handed to the tree, which keeps the widths, and then
 * Layout places all parts anew. While the window itself sets widths, m_bResizing keeps them from
 * being stored as the user's. The tree must have its model before it comes here.
 */
#include "gui/controls/lists/LitColumnTreeWnd.h"

#include "gui/controls/lists/LitTreeCells.h"

#include <QCoreApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyle>

#include <algorithm>
#include <cassert>

namespace {

/// Added to the widest cell when a double-click fits a column to its content.
constexpr int COLUMN_FIT_MARGIN = 16;
/// However wide the tree's column is, so much of a narrow window is left to the others.
constexpr int LEAST_CELLS_WIDTH = 70;
/// Down to this the tree's column gives way to further columns that then fit in whole.
constexpr int LEAST_TREE_WIDTH = 120;
constexpr int LEAST_COLUMN_WIDTH = 16;
constexpr int MOST_COLUMN_WIDTH = 4000;

/// The right half of the border between the captions of the tree and of the other columns, which
/// the caption bar of the tree doesn't reach. That bar takes what the mouse does here.
class TreeBorder : public QWidget {
public:
    TreeBorder(QHeaderView& header, QWidget* parent) : QWidget(parent), m_header(header) {
        setCursor(Qt::SplitHCursor);
        // The outermost pixel of a caption doesn't count.
        setFixedWidth(style()->pixelMetric(QStyle::PM_HeaderGripMargin) - 1);
    }

protected:
    bool event(QEvent* event) override {
        // Covers presses, moves, releases and double-clicks alike; other events are handled as
        // usual.
        auto* const mouse = dynamic_cast<QMouseEvent*>(event);
        if (!mouse) return QWidget::event(event);
        // Shifts the place by this widget's width into the caption bar, where its grip is. With a
        // border 3 wide beside a tree of 200, the pointer at 201 counts as 198. In a right-to-left
        // layout the bar lies on the other side.
        const QPointF towardsHeader(isRightToLeft() ? width() : -width(), 0);
        const QPointF place =
            m_header.viewport()->mapFromGlobal(mouse->globalPosition()) + towardsHeader;
        QMouseEvent forwarded(mouse->type(), place, mouse->globalPosition(), mouse->button(),
                              mouse->buttons(), mouse->modifiers());
        return QCoreApplication::sendEvent(m_header.viewport(), &forwarded);
    }

private:
    QHeaderView& m_header;
};

} // namespace

CLitColumnTreeWnd::CLitColumnTreeWnd(CLitColumnTreeCtrl* tree, QWidget* parent)
    : QFrame(parent),
      m_pTree(tree),
      m_pTreeHeader(new QHeaderView(Qt::Horizontal, this)),
      m_pCells(new LitTreeCells(*tree, this)),
      m_pTreeBorder(new TreeBorder(*m_pTreeHeader, this)) {
    // The caption bars and the connections below are tied to this very model, so the tree must not
    // get another one later.
    assert(tree->model());
    // The window takes over the tree's frame before the tree loses it, so that one frame surrounds
    // all parts.
    setFrameStyle(tree->frameStyle());
    tree->setParent(this);
    tree->setFrameStyle(QFrame::NoFrame);
    tree->setHeaderHidden(true);
    // Focus given to the window goes to the tree, which handles the keyboard.
    setFocusProxy(tree);
    ConnectHeader(*m_pTreeHeader);
    ConnectHeader(m_pCells->GetHeader());

    const QAbstractItemModel* const model = tree->model();
    connect(model, &QAbstractItemModel::modelReset, this, &CLitColumnTreeWnd::RebuildColumns);
    connect(model, &QAbstractItemModel::columnsInserted, this, &CLitColumnTreeWnd::RebuildColumns);
    connect(model, &QAbstractItemModel::columnsRemoved, this, &CLitColumnTreeWnd::RebuildColumns);
    connect(model, &QAbstractItemModel::dataChanged, this, &CLitColumnTreeWnd::UpdateCells);
    RebuildColumns();
}

void CLitColumnTreeWnd::ConnectHeader(QHeaderView& header) {
    header.setModel(m_pTree->model());
    header.setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    header.setTextElideMode(Qt::ElideRight);
    header.setMinimumSectionSize(LEAST_COLUMN_WIDTH);
    header.setMaximumSectionSize(MOST_COLUMN_WIDTH);
    connect(&header, &QHeaderView::sectionClicked, this, &CLitColumnTreeWnd::OnCaptionClicked);
    connect(&header, &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        // Hiding a section reports a width of 0, which must not be stored, nor must widths that
        // the window sets itself.
        if (m_bResizing || width == 0) return;
        // Remembered so that GetTreeWidth can tell a width chosen here from a default or stored
        // one.
        if (column == 0) m_nChosenTreeWidth = width;
        m_pTree->OnColumnWidthChanged(column, width);
        Layout();
    });
    connect(&header, &QHeaderView::sectionHandleDoubleClicked, this, [this, &header](int column) {
        // The flag isn't set here, so the new width passes through the handler above and is stored
        // like one that was dragged.
        header.resizeSection(column, m_pTree->MeasureColumn(column) + COLUMN_FIT_MARGIN);
    });
}

QHeaderView& CLitColumnTreeWnd::GetHeader(int column) const {
    return column == 0 ? *m_pTreeHeader : m_pCells->GetHeader();
}

CLitSmartUpdateUI* CLitColumnTreeWnd::GetUpdateRoot() {
    // A tree that takes part in these updates itself goes before the window.
    auto* const tree = dynamic_cast<CLitSmartUpdateUI*>(m_pTree);
    return tree ? tree : this;
}

void CLitColumnTreeWnd::SetColumnMode(bool on) {
    m_bColumnMode = on;
    RebuildColumns();
}

void CLitColumnTreeWnd::RebuildColumns() {
    // Layout sets the flag as well, but its rollback restores the value it found, so the flag
    // holds until the end of this method.
    const QScopedValueRollback resizing(m_bResizing, true);
    QHeaderView& others = m_pCells->GetHeader();
    for (int column = 0; column < m_pTree->model()->columnCount(); ++column) {
        // The tree and its bar keep column 0 only, the other bar everything else. This is done for
        // each column again because a reset or new columns bring sections whose state isn't known.
        m_pTree->setColumnHidden(column, column != 0);
        m_pTreeHeader->setSectionHidden(column, column != 0);
        others.setSectionHidden(column, column == 0);
        // Widths come from documents too.
        if (column != 0)
            others.resizeSection(column, std::clamp(m_pTree->GetColumnWidth(column),
                                                    LEAST_COLUMN_WIDTH, MOST_COLUMN_WIDTH));
    }
    ShowSortArrow();
    Layout();
}

void CLitColumnTreeWnd::UpdateCells() { m_pCells->viewport()->update(); }

void CLitColumnTreeWnd::contextMenuEvent(QContextMenuEvent* event) {
    // For clicks on parts that don't handle the event themselves, so the tree's menu also opens
    // there.
    QCoreApplication::sendEvent(m_pTree->viewport(), event);
}

void CLitColumnTreeWnd::SetSortable(bool on) {
    for (QHeaderView* const header : {m_pTreeHeader, &m_pCells->GetHeader()}) {
        // A bar that isn't clickable emits no sectionClicked, so this alone switches sorting by
        // captions on and off.
        header->setSectionsClickable(on);
        header->setSortIndicatorShown(on);
    }
    ShowSortArrow();
}

void CLitColumnTreeWnd::OnCaptionClicked(int column) {
    // Captions take no keyboard, and sorting would drop a name that is being typed.
    m_pTree->setFocus(Qt::MouseFocusReason);
    // Another column starts ascending; a further click on the same one reverses the order.
    const bool ascending = column != m_nSortColumn || !m_bSortAscending;
    m_pTree->OnSortChanged(column, ascending);
    SetSort(column, ascending);
}

void CLitColumnTreeWnd::SetSort(int column, bool ascending) {
    // Doesn't call OnSortChanged, so the tree is told only of orders that the user picks.
    m_nSortColumn = column;
    m_bSortAscending = ascending;
    ShowSortArrow();
    m_pTree->model()->sort(column, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
}

void CLitColumnTreeWnd::ShowSortArrow() {
    // Both bars get the same column, and the arrow appears in the one that shows it. This doesn't
    // sort; SetSort does.
    for (QHeaderView* const header : {m_pTreeHeader, &m_pCells->GetHeader()})
        header->setSortIndicator(m_nSortColumn,
                                 m_bSortAscending ? Qt::AscendingOrder : Qt::DescendingOrder);
}

int CLitColumnTreeWnd::GetTreeWidth(int available) const {
    const int wanted = m_pTree->GetColumnWidth(0);
    int width = std::min(wanted, available - LEAST_CELLS_WIDTH);
    // A width that the user has dragged is kept, apart from the part left to the cells; any other
    // may shrink further.
    if (wanted != m_nChosenTreeWidth) {
        // The last of the others that can be seen is then seen whole.
        const QHeaderView& others = m_pCells->GetHeader();
        // With 400 available, 300 wanted, a scroll bar of 15 and three columns of 100, the rest
        // falls to 285, 185 and 85. The last is below 120, so the tree gets 185 and two columns
        // fit whole.
        int left = available - m_pCells->verticalScrollBar()->sizeHint().width();
        for (int column = 1; column < others.count(); ++column)
            if (left -= others.sectionSize(column); left >= LEAST_TREE_WIDTH)
                width = std::min(wanted, left);
    }
    // In a window narrower than the reserved part the difference is negative, and this limit holds
    // instead.
    return std::max(LEAST_COLUMN_WIDTH, width);
}

void CLitColumnTreeWnd::Layout() {
    const QRect area = contentsRect();
    m_pTreeHeader->setVisible(m_bColumnMode);
    m_pCells->setVisible(m_bColumnMode);
    m_pTreeBorder->setVisible(m_bColumnMode);
    // In column mode the cells have the vertical scroll bar, at the far side of the window.
    m_pTree->setVerticalScrollBarPolicy(m_bColumnMode ? Qt::ScrollBarAlwaysOff
                                                      : Qt::ScrollBarAsNeeded);
    if (!m_bColumnMode) {
        m_pTree->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
        m_pTree->setGeometry(area);
        return;
    }

    const QScopedValueRollback resizing(m_bResizing, true);
    const int treeWidth = GetTreeWidth(area.width());
    // The taller bar decides for both, so that the first rows on either side start at the same
    // height.
    const int headerHeight =
        std::max(m_pTreeHeader->sizeHint().height(), m_pCells->GetHeader().sizeHint().height());
    // With the flag set, a width reduced for a narrow window doesn't overwrite the wanted one,
    // which returns when there is room again.
    m_pTreeHeader->resizeSection(0, treeWidth);
    const auto place = [&](QWidget& part, const QRect& rect) {
        // The rectangles are written for left to right and mirrored within the area for right to
        // left.
        part.setGeometry(QStyle::visualRect(layoutDirection(), area, rect));
    };
    place(*m_pTreeHeader, {area.left(), area.top(), treeWidth, headerHeight});
    place(*m_pTree,
          {area.left(), area.top() + headerHeight, treeWidth, area.height() - headerHeight});
    // Lies over the beginning of the cells' captions, just past the end of the tree's bar.
    place(*m_pTreeBorder,
          {area.left() + treeWidth, area.top(), m_pTreeBorder->width(), headerHeight});
    place(*m_pCells, area.adjusted(treeWidth, 0, 0, 0));
    // After the cells have their geometry, since they divide it between captions and rows by this
    // height.
    m_pCells->Layout(headerHeight);
}
