/*
 * Paints the rows of a tree, and on request the cells of its further columns, so that both get the
 * same colours and selection. The window beside it is found through the parent widget. Each paint
 * of the tree asks that window to repaint its cells. Without its own header the tree also keeps
 * its column as wide as the widest item seen, measured on layout and on vertical scrolling.
 */
#include "gui/controls/lists/LitColumnTreeCtrl.h"

#include "gui/controls/lists/LitColumnTreeWnd.h"

#include <QHeaderView>
#include <QPainter>

#include <algorithm>

namespace {

constexpr int DEFAULT_TREE_COLUMN_WIDTH = 100;
/// Rows that are measured beyond the screen when a column is fitted to its content.
constexpr int MEASURED_TREE_ROWS = 1000;
constexpr QMargins TREE_SWATCH_MARGINS(6, 2, 9, 3);
constexpr QColor TREE_SWATCH_FRAME(192, 192, 192);

} // namespace

CLitColumnTreeCtrl::CLitColumnTreeCtrl(QWidget* parent) : CTreeCtrlEx(parent) {
    // With 0 only the rows on the screen are measured, which keeps the frequent measuring for the
    // tree's width cheap.
    header()->setResizeContentsPrecision(0);
    // Measured with the new layout: many branches may collapse at once.
    connect(this, &QTreeView::collapsed, this, [this] { m_nTreeContentWidth = 0; });
}

CLitColumnTreeWnd* CLitColumnTreeCtrl::GetColumnTreeWnd() const {
    // Null without a parent or with one of another class; nothing has to be kept up to date when
    // the tree is moved elsewhere.
    return dynamic_cast<CLitColumnTreeWnd*>(parentWidget());
}

bool CLitColumnTreeCtrl::IsColumnMode() const {
    const CLitColumnTreeWnd* const window = GetColumnTreeWnd();
    return window && window->IsColumnMode();
}

int CLitColumnTreeCtrl::GetColumnWidth(int column) const {
    const auto found = m_columnWidths.find(column);
    return found == m_columnWidths.end() ? DEFAULT_TREE_COLUMN_WIDTH : found->second;
}

int CLitColumnTreeCtrl::MeasureColumn(int column) const {
    // Raised just for this call; the precision must go back to 0, or each scroll would measure up
    // to this many rows.
    header()->setResizeContentsPrecision(MEASURED_TREE_ROWS);
    const int width = sizeHintForColumn(column);
    header()->setResizeContentsPrecision(0);
    return width;
}

void CLitColumnTreeCtrl::FillRow(QPainter& painter, QStyleOptionViewItem& option,
                                 const QModelIndex& item, const QRect& rect) const {
    const QColor color = GetRowColor(item);
    if (!color.isValid()) return;
    painter.fillRect(rect, color);
    // The row's colour doesn't follow the theme, so a light text of a dark theme could be
    // unreadable on it.
    option.palette.setColor(QPalette::Text, Qt::black);
}

void CLitColumnTreeCtrl::drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                                 const QModelIndex& item) const {
    QStyleOptionViewItem row = option;
    // From the left edge over the whole viewport, so that the colour also lies under the
    // indentation. It must be painted before the base class draws the row on top.
    FillRow(*painter, row, item, {0, option.rect.top(), viewport()->width(), option.rect.height()});
    CTreeCtrlEx::drawRow(painter, row, item);
}

void CLitColumnTreeCtrl::DrawCell(QPainter& painter, const QModelIndex& cell,
                                  const QRect& rect) const {
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.rect = rect;
    const QModelIndex item = cell.siblingAtColumn(0);
    // The selection is looked up for the item in column 0, so the further cells look selected
    // along with the tree's row.
    option.state.setFlag(QStyle::State_Selected, selectionModel()->isSelected(item));
    FillRow(painter, option, item, rect);
    itemDelegateForIndex(cell)->paint(&painter, option, cell);

    const auto swatch = cell.data(LIT_SWATCH_ROLE).value<QColor>();
    // The margins take 15 pixels of the width and 5 of the height: a cell of 100 by 20 gets a
    // swatch of 85 by 15, and one only 15 wide gets none.
    if (!swatch.isValid() || !(rect - TREE_SWATCH_MARGINS).isValid()) return;
    painter.setPen(TREE_SWATCH_FRAME);
    painter.setBrush(swatch);
    painter.drawRect(rect - TREE_SWATCH_MARGINS);
}

void CLitColumnTreeCtrl::paintEvent(QPaintEvent* event) {
    CTreeCtrlEx::paintEvent(event);
    // Whatever changes a row here changes it there.
    if (CLitColumnTreeWnd* const window = GetColumnTreeWnd()) window->UpdateCells();
}

void CLitColumnTreeCtrl::reset() {
    // The widest item of the former content says nothing about the new one.
    m_nTreeContentWidth = 0;
    CTreeCtrlEx::reset();
}

void CLitColumnTreeCtrl::updateGeometries() {
    // First, so that the base class sets up the scroll bars for the new column width.
    UpdateTreeContentWidth();
    CTreeCtrlEx::updateGeometries();
}

void CLitColumnTreeCtrl::scrollContentsBy(int dx, int dy) {
    CTreeCtrlEx::scrollContentsBy(dx, dy);
    // Only vertical scrolling brings other rows onto the screen.
    if (dy) UpdateTreeContentWidth();
}

// A tree without its own header is as wide as its items, and scrolls sideways to show them.
void CLitColumnTreeCtrl::UpdateTreeContentWidth() {
    if (!isHeaderHidden() || !model() || !isVisible()) return;
    // A stretched last section would be held to the viewport's width, and there would be nothing
    // to scroll.
    header()->setStretchLastSection(false);
    // Grows only, so the column doesn't jump while wide items scroll out of sight. With a viewport
    // of 200, a widest item of 300 gives 300, and one of 150 gives 200.
    m_nTreeContentWidth = std::max(m_nTreeContentWidth, sizeHintForColumn(0));
    setColumnWidth(0, std::max(m_nTreeContentWidth, viewport()->width()));
}
