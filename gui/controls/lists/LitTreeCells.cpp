/*
 * Draws the columns after the first of a tree in a pane of its own, lined up with the tree's rows.
 * At each paint the rows' places come from the tree and the columns' places from the header, so no
 * layout is kept here. The vertical scroll bars of the two are tied together, while the horizontal
 * one moves only the header and these cells. Mouse events go on to the tree's viewport, which does
 * the selecting and dragging.
 */
#include "gui/controls/lists/LitTreeCells.h"

#include "gui/controls/frame/LitColors.h"
#include "gui/controls/lists/LitColumnTreeCtrl.h"

#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>

static constexpr int CELLS_SCROLL_STEP = 15; // pixels

LitTreeCells::LitTreeCells(CLitColumnTreeCtrl& tree, QWidget* parent)
    : QAbstractScrollArea(parent), m_tree(tree), m_pHeader(new QHeaderView(Qt::Horizontal, this)) {
    setFrameStyle(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);
    viewport()->setMouseTracking(true);
    horizontalScrollBar()->setSingleStep(CELLS_SCROLL_STEP);

    // The two bars set each other without running in circles, since Qt emits valueChanged only for
    // a value that differs. The range is copied once by hand because the signal reports later
    // changes only.
    QScrollBar* const rows = tree.verticalScrollBar();
    QScrollBar* const own = verticalScrollBar();
    own->setRange(rows->minimum(), rows->maximum());
    connect(rows, &QScrollBar::rangeChanged, own, &QScrollBar::setRange);
    connect(rows, &QScrollBar::valueChanged, own, &QScrollBar::setValue);
    connect(own, &QScrollBar::valueChanged, rows, &QScrollBar::setValue);
}

void LitTreeCells::Layout(int headerHeight) {
    setViewportMargins(0, headerHeight, 0, 0);
    UpdateGeometries();
    viewport()->update();
}

void LitTreeCells::UpdateGeometries() {
    const QRect area = viewport()->geometry();
    m_pHeader->setGeometry(0, 0, area.width(), area.top());
    // Columns of 500 pixels in a viewport of 320 leave 180 to scroll; where all of them fit, the
    // range is 0 and not negative.
    const int hidden = std::max(0, m_pHeader->length() - area.width());
    horizontalScrollBar()->setRange(0, hidden);
    horizontalScrollBar()->setPageStep(area.width());
    // The tree shows no row whose cells the scroll bar covers.
    m_tree.setHorizontalScrollBarPolicy(hidden && isVisible() ? Qt::ScrollBarAlwaysOn
                                                              : Qt::ScrollBarAsNeeded);
}

void LitTreeCells::scrollContentsBy(int, int) {
    // The vertical shift needs no handling here: painting asks the tree where its rows are now.
    m_pHeader->setOffset(horizontalScrollBar()->value());
    viewport()->update();
}

bool LitTreeCells::viewportEvent(QEvent* event) {
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        // An event passed on by hand doesn't move the keyboard focus as a real click does, and
        // this pane takes none itself.
        m_tree.setFocus(Qt::MouseFocusReason);
        [[fallthrough]];
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
        ForwardMouse(*static_cast<QMouseEvent*>(event));
        return true;
    case QEvent::ContextMenu:
    case QEvent::Leave:
        return QApplication::sendEvent(m_tree.viewport(), event);
    case QEvent::Resize:
    case QEvent::Show:
        UpdateGeometries();
        [[fallthrough]];
    default:
        return QAbstractScrollArea::viewportEvent(event);
    }
}

void LitTreeCells::ForwardMouse(const QMouseEvent& event) {
    // The viewports have different origins, so the way goes through screen coordinates. The result
    // lies beside the tree's viewport, which CTreeCtrlEx::HitTest accepts and takes for the label.
    QPointF point = m_tree.viewport()->mapFromGlobal(event.globalPosition());
    // The toolkit's own selection finds items only inside the viewport.
    if (!m_tree.IsMultiSelect()) point.setX(isRightToLeft() ? 0 : m_tree.viewport()->width() - 1);
    QMouseEvent forwarded(event.type(), point, event.globalPosition(), event.button(),
                          event.buttons(), event.modifiers());
    QApplication::sendEvent(m_tree.viewport(), &forwarded);
}

void LitTreeCells::paintEvent(QPaintEvent*) {
    // The connections made in the constructor carry range and value but not the page step, so it
    // is fetched here.
    verticalScrollBar()->setPageStep(m_tree.verticalScrollBar()->pageStep());
    QPainter painter(viewport());
    const QRect area = viewport()->rect();
    const auto getSpan = [this](int column, const QRect& row) {
        return QRect(m_pHeader->sectionViewportPosition(column), row.top(),
                     m_pHeader->sectionSize(column), row.height());
    };
    for (QModelIndex item = m_tree.indexAt({0, 0}); item.isValid();
         item = m_tree.indexBelow(item)) {
        const QRect row = m_tree.visualRect(item);
        if (row.top() >= m_tree.viewport()->height()) break;
        for (int column = 1; column < m_pHeader->count(); ++column)
            if (const QRect cell = getSpan(column, row); cell.intersects(area))
                m_tree.DrawCell(painter, item.siblingAtColumn(column), cell);
    }
    // The grid comes after the cells so that nothing they draw covers it.
    painter.setPen(GetGridLineColor());
    painter.drawLine(area.topLeft(), area.bottomLeft());
    for (int column = 1; column < m_pHeader->count(); ++column) {
        const QRect span = getSpan(column, area);
        painter.drawLine(span.topRight(), span.bottomRight());
    }
}
