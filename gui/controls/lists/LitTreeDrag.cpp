/*
 * Keeps the state of one drag, from Begin to End. The scroll timer runs all that time, and its
 * running is what counts as an active drag. Both a move of the pointer and a tick look for the
 * target again, as scrolling puts other items under a pointer at rest. The tree paints the picture
 * over its rows, and has to read the item and the target before End, which clears them.
 */
#include "gui/controls/lists/LitTreeDrag.h"

#include "gui/controls/lists/LitColumnTreeWnd.h"

#include <QPainter>
#include <QScrollBar>

#include <algorithm>

namespace {

constexpr int DRAG_SCROLL_INTERVAL = 20; // ms
constexpr int DRAG_EXPAND_DELAY = 750;   // ms
/// Width of the bands along the edges in which the tree scrolls, in pixels.
constexpr int DRAG_SCROLL_ZONE = 10;
/// At the start of a band one tick in so many scrolls; every few pixels further, one less.
constexpr int DRAG_SLOWEST_PERIOD = 6;
constexpr int DRAG_PIXELS_A_STEP = 5;
constexpr double DRAG_PICTURE_OPACITY = 0.55;

} // namespace

LitTreeDrag::LitTreeDrag(CTreeCtrlEx& tree) : QObject(&tree), m_tree(tree) {
    m_scrollTimer.setInterval(DRAG_SCROLL_INTERVAL);
    m_scrollTimer.callOnTimeout(this, &LitTreeDrag::Scroll);
    m_expandTimer.setInterval(DRAG_EXPAND_DELAY);
    m_expandTimer.setSingleShot(true);
    m_expandTimer.callOnTimeout(this, [this] {
        if (IsInside()) m_tree.expand(m_tree.HitTest(m_point).m_item);
    });
}

void LitTreeDrag::Begin(const QModelIndex& item, const QPoint& point) {
    m_picture = TakePicture();
    // Both are kept as persistent indexes: they follow their items when rows move, and become
    // invalid when these are removed.
    m_item = m_target = item;
    m_start = m_point = point;
    m_nTicks = 0;
    m_scrollTimer.start();
}

// The viewport with nothing but its selected rows.
QPixmap LitTreeDrag::TakePicture() const {
    const QPixmap all = m_tree.viewport()->grab();
    QPixmap picture(all.size());
    // The grabbed size counts device pixels. Without the same ratio the rows would be drawn at the
    // wrong scale on a high-resolution screen.
    picture.setDevicePixelRatio(all.devicePixelRatio());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    for (QModelIndex item = m_tree.indexAt({0, 0}); item.isValid();
         item = m_tree.indexBelow(item)) {
        const QRect row = m_tree.visualRect(item);
        if (row.top() >= m_tree.viewport()->height()) break;
        if (!m_tree.IsItemSelected(item)) continue;
        painter.setClipRect(row);
        painter.drawPixmap(0, 0, all);
    }
    return picture;
}

void LitTreeDrag::MoveTo(const QPoint& point) {
    m_point = point;
    // Each move starts the delay again, so only a pointer that rests for 750 ms opens an item.
    m_expandTimer.start();
    FindTarget();
    m_tree.viewport()->setCursor(IsInside() ? Qt::ArrowCursor : Qt::ForbiddenCursor);
}

void LitTreeDrag::End() {
    // The tree's reset calls this whether or not there is a drag; without one, the viewport's
    // cursor is left alone.
    if (!IsActive()) return;
    m_scrollTimer.stop();
    m_expandTimer.stop();
    m_item = m_target = QModelIndex();
    m_picture = {};
    m_tree.viewport()->unsetCursor();
    m_tree.viewport()->update();
}

QRect LitTreeDrag::GetArea() const {
    QRect area = m_tree.viewport()->rect();
    if (const auto* const window = dynamic_cast<CLitColumnTreeWnd*>(m_tree.parentWidget()))
        area.setWidth(window->width());
    return area;
}

bool LitTreeDrag::IsInside() const { return GetArea().contains(m_point); }

void LitTreeDrag::FindTarget() {
    // A pointer above or below the tree still picks the row at that edge. Where there is no row,
    // as below the last one, the former target stays.
    const int y = std::clamp(m_point.y(), 0, std::max(0, GetArea().bottom()));
    if (const QModelIndex item = m_tree.HitTest({m_point.x(), y}).m_item; item.isValid())
        m_target = item;
    m_tree.viewport()->update();
}

void LitTreeDrag::Scroll() {
    ++m_nTicks;
    const QRect area = GetArea();
    const QRect calm =
        area.adjusted(DRAG_SCROLL_ZONE, DRAG_SCROLL_ZONE, -DRAG_SCROLL_ZONE, -DRAG_SCROLL_ZONE);
    if (calm.contains(m_point) || m_point.x() < area.left() - DRAG_SCROLL_ZONE ||
        m_point.x() > area.right() + DRAG_SCROLL_ZONE)
        return;
    const auto step = [](QScrollBar* bar, bool back) {
        bar->triggerAction(back ? QScrollBar::SliderSingleStepSub
                                : QScrollBar::SliderSingleStepAdd);
    };
    if (const int depth = std::max(calm.top() - m_point.y(), m_point.y() - calm.bottom());
        depth > 0) {
        // The depth is measured from the inner side of the band and grows on beyond the edge. At 3
        // pixels the period is 6 ticks, or 120 ms a step; at 12 it is 4, or 80 ms; from 25 on,
        // each tick scrolls.
        const int period = std::max(1, DRAG_SLOWEST_PERIOD - depth / DRAG_PIXELS_A_STEP);
        if (m_nTicks % unsigned(period) == 0)
            step(m_tree.verticalScrollBar(), m_point.y() < calm.top());
    }
    // Sideways there is no slower start, and the pointer has to be inside: vertical scrolling goes
    // on outside the tree, this doesn't.
    if (IsInside() && (m_point.x() < calm.left() || m_point.x() > calm.right()))
        step(m_tree.horizontalScrollBar(), m_point.x() < calm.left());
    FindTarget();
}

void LitTreeDrag::Paint(QPainter& painter) const {
    painter.setOpacity(DRAG_PICTURE_OPACITY);
    // The picture was taken from the viewport's origin, so it is shifted by the way of the pointer
    // alone: from (40, 100) to (55, 130) it is drawn at (15, 30).
    painter.drawPixmap(m_point - m_start, m_picture);
}
