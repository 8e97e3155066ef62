/*
 * Shows one page in a scroll area and lets plug-ins draw and handle their annotations on it.
 * Positions are in device pixels from the page's upper left corner at the current scale, and
 * aperture tells which part of that plane the window shows. Changes of page, scale, size or
 * scrolling pass through update, which tells the plug-ins first, then adjusts the scroll bars and
 * redraws. The result is kept in m_picture, and painting only copies it. Mouse events look for the
 * topmost item under them and go to its handler, or choose the selection while selecting is on.
 */
#include "hosts/reader/PageView.h"

#include "hosts/reader/PlugIns.h"

#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTimer>

#include <algorithm>

namespace platform::pdf {
namespace {

// The flags are bits: 36 contains 32 and hides the annotation, while 4 contains neither and
// doesn't.
bool isHiddenByAuthor(QPDFObjectHandle annotation) {
    constexpr int hidden = 2;
    constexpr int onPaperOnly = 32;
    QPDFObjectHandle flags = annotation.getKey("/F");
    return flags.isInteger() && (flags.getIntValueAsInt() & (hidden | onPaperOnly));
}

// PDF allows a single object in place of a list of one. A missing list yields one null, which
// callers have to tolerate.
std::vector<QPDFObjectHandle> itemsOf(QPDFObjectHandle list) {
    return list.isArray() ? list.getArrayAsVector() : std::vector{list};
}

// Layers are on unless listed under /OFF. With the base state /OFF it is the reverse, and only
// those under /ON are on.
bool isLayerOn(const QPDFObjectHandle& layer, QPDFObjectHandle catalog) {
    const auto isIn = [&layer](const QPDFObjectHandle& list) {
        return std::ranges::any_of(itemsOf(list), [&layer](const QPDFObjectHandle& each) {
            return each.isSameObjectAs(layer);
        });
    };
    QPDFObjectHandle settings = catalog.getKeyIfDict("/OCProperties").getKeyIfDict("/D");
    return settings.getKeyIfDict("/BaseState").isNameAndEquals("/OFF")
               ? isIn(settings.getKeyIfDict("/ON"))
               : !isIn(settings.getKeyIfDict("/OFF"));
}

/// Whether the annotation's layer, or those that it depends on, are switched on in the file.
bool isOnVisibleLayer(QPDFObjectHandle annotation, const QPDFObjectHandle& catalog) {
    QPDFObjectHandle membership = annotation.getKey("/OC");
    if (!membership.isDictionaryOfType("/OCMD"))
        return !membership.isDictionary() || isLayerOn(membership, catalog);
    int on = 0;
    int off = 0;
    for (QPDFObjectHandle layer : itemsOf(membership.getKey("/OCGs")))
        if (layer.isDictionary()) ++(isLayerOn(layer, catalog) ? on : off);
    // Without any layers to depend on, the annotation is visible.
    if (on + off == 0) return true;
    QPDFObjectHandle policy = membership.getKey("/P");
    // With two layers on and one off, /AllOn and /AllOff hide the annotation, while /AnyOff and
    // the default, at least one on, show it.
    return policy.isNameAndEquals("/AllOn")    ? off == 0
           : policy.isNameAndEquals("/AnyOff") ? off > 0
           : policy.isNameAndEquals("/AllOff") ? on == 0
                                               : on > 0;
}

} // namespace

PageView::PageView(QWidget* parent) : QAbstractScrollArea(parent) {
    // From here on the scale is in device pixels a point.
    m_scale *= devicePixelRatio();
    // Needed for mouseMoveEvent to adjust the cursor while no button is held.
    viewport()->setMouseTracking(true);
    // Plug-ins put windows of their own over the page.
    viewport()->setAttribute(Qt::WA_NativeWindow);
}

// Setting a scroll bar's range or value calls scrollContentsBy, which comes back here. The flag
// stops that, so plug-ins are told and the page is drawn once for each change. A nested call's
// change is dropped, not postponed.
template <class Change>
void PageView::update(Change change) {
    if (m_isUpdating) return;
    const QScopedValueRollback updating(m_isUpdating, true);
    if (m_page) PlugIns::instance().notify(PlugIns::instance().pageViewChanging, this);
    change();
    updateScrollBars();
    redraw();
}

void PageView::setPage(Page* page) {
    // Must happen while the old page is still set, since select finds the handler to tell among
    // that page's items.
    select({});
    update([&] {
        m_page = page;
        verticalScrollBar()->setValue(0);
    });
}

// Scrolls only if the middle of the part is out of sight, and then centres it as far as the scroll
// bars' ranges allow.
void PageView::reveal(Page* page, const PageRect& part) {
    if (page != m_page) setPage(page);
    const QPoint middle = toView(part).center();
    const QRect seen = aperture();
    if (seen.contains(middle)) return;
    horizontalScrollBar()->setValue(middle.x() - seen.width() / 2);
    verticalScrollBar()->setValue(middle.y() - seen.height() / 2);
}

void PageView::setScale(double scale) {
    update([&] {
        // What is in the middle stays there.
        const double ratio = scale / m_scale;
        // Taken before the scale changes. From scale 1 to 2, a centre at (300, 400) moves to (600,
        // 800), and a window of 500 by 300 then starts at (350, 650).
        const QPointF middle = QPointF(aperture().center()) * ratio;
        m_scale = scale;
        // The ranges have to fit the new scale first, or the values set below would be cut off at
        // the old limits.
        updateScrollBars();
        const QSize half = aperture().size() / 2;
        horizontalScrollBar()->setValue(int(middle.x()) - half.width());
        verticalScrollBar()->setValue(int(middle.y()) - half.height());
    });
}

QRect PageView::pageRect() const {
    return m_page ? QRect(QPoint(), (m_page->size() * m_scale).toSize()) : QRect();
}

// A page smaller than the window is centred by a negative start: with a window 1000 wide and a
// page of 600, it is -200. Otherwise the scroll bar gives the start.
QRect PageView::aperture() const {
    const QSize window = (QSizeF(viewport()->size()) * devicePixelRatio()).toSize();
    const QSize beside = (window - pageRect().size()) / 2;
    return {QPoint(beside.width() > 0 ? -beside.width() : horizontalScrollBar()->value(),
                   beside.height() > 0 ? -beside.height() : verticalScrollBar()->value()),
            window};
}

void PageView::updateScrollBars() {
    const QSize window = aperture().size();
    // A page 1400 wide in a window of 1000 gives a range from 0 to 400. One that fits gives 0 to
    // 0.
    const QSize hidden = pageRect().size() - window;
    constexpr int step = 40;
    horizontalScrollBar()->setRange(0, std::max(0, hidden.width()));
    horizontalScrollBar()->setPageStep(window.width());
    horizontalScrollBar()->setSingleStep(step);
    verticalScrollBar()->setRange(0, std::max(0, hidden.height()));
    verticalScrollBar()->setPageStep(window.height());
    verticalScrollBar()->setSingleStep(step);
}

QRect PageView::toView(const PageRect& rect) const {
    if (!m_page) return {};
    const QRectF points(QPointF(rect.left, rect.bottom), QPointF(rect.right, rect.top));
    const QRectF seen = m_page->toView().mapRect(points.normalized());
    return QRectF(seen.topLeft() * m_scale, seen.size() * m_scale).toRect();
}

// Several calls before the event loop runs again lead to one redraw. If something else redraws in
// the meantime, m_isDue is cleared and the timer does nothing.
void PageView::invalidate() {
    if (std::exchange(m_isDue, true)) return;
    QTimer::singleShot(0, this, [this] {
        if (m_isDue) redraw();
    });
}

// Collects the annotations that have a handler and may be seen, the lowest first. Boxes and layers
// are asked of the plug-ins anew each time.
std::vector<PageView::Item> PageView::items() {
    std::vector<Item> found;
    if (!m_page) return found;
    PlugIns& plugIns = PlugIns::instance();
    const QPDFObjectHandle catalog = m_page->document->objects.getRoot();
    for (const Annotation annotation : m_page->annotations()) {
        QPDFObjectHandle dictionary = m_page->document->dictionaryOf(annotation);
        const AnnotationHandler* handler = plugIns.handlerOf(dictionary);
        if (!handler || isHiddenByAuthor(dictionary) || !isOnVisibleLayer(dictionary, catalog))
            continue;
        const ViewRect box = plugIns.call(handler->getViewBox, handler, this, annotation);
        found.push_back(
            {annotation, handler,
             QRect(QPoint(box.left, box.top), QSize(box.right - box.left, box.bottom - box.top)),
             plugIns.call(handler->getLayer, handler, this, annotation)});
    }
    // Stable, so that annotations on the same layer keep the page's order.
    std::ranges::stable_sort(found, {}, &Item::layer);
    return found;
}

std::optional<PageView::Item> PageView::itemIn(const QRect& part) {
    std::optional<Item> topmost;
    for (const Item& item : items())
        if (item.box.intersects(part)) topmost = item;
    return topmost;
}

void PageView::redraw() {
    // Cleared at the start, so that an invalidate during drawing still brings another redraw.
    m_isDue = false;
    const QRect seen = aperture();
    m_picture = QImage(seen.size(), QImage::Format_RGB32);
    m_picture.fill(palette().color(QPalette::Dark));
    if (m_page) {
        QPainter painter(&m_picture);
        // From here on everything is painted in the page's pixels, which is what the handlers'
        // boxes and drawUpperAnnotations use.
        painter.translate(-seen.topLeft());
        const QRect part = seen & pageRect();
        painter.drawImage(part.topLeft(), m_page->draw(m_scale, part));
        // Lets drawAppearance paint while handlers draw. It is null at other times, when such
        // calls do nothing.
        m_painter = &painter;
        for (const Item& item : items()) {
            if (!item.box.intersects(seen)) continue;
            PlugIns::instance().call(item.handler->draw, item.handler, this, item.annotation);
            if (item.annotation != m_selected) continue;
            constexpr int distance = 3; // beside what may cover the annotation
            painter.setPen(QPen(palette().color(QPalette::Highlight), 2, Qt::DashLine));
            painter.drawRect(item.box.adjusted(-distance, -distance, distance, distance));
        }
        // Must come after the items, since it blends with what they have painted.
        m_page->drawUpperAnnotations(painter, m_scale, part);
        m_painter = nullptr;
    }
    // Set only after painting, or the painter would scale its coordinates by this ratio.
    m_picture.setDevicePixelRatio(devicePixelRatio());
    viewport()->update();
}

// The form is fitted to the whole rectangle, but only the visible part is drawn. If the rectangle
// starts at (100, 100) and the view at (150, 0), the part starts at (150, 100), which is (50, 0)
// within the form.
void PageView::drawAppearance(const QPDFObjectHandle& form, const QRect& rect) {
    if (!m_painter) return;
    const QRect part = rect & aperture();
    m_painter->drawImage(part.topLeft(), drawForm(form, m_page->turn(), rect.size(),
                                                  part.translated(-rect.topLeft())));
}

void PageView::paintEvent(QPaintEvent*) { QPainter(viewport()).drawImage(0, 0, m_picture); }

void PageView::resizeEvent(QResizeEvent*) {
    update([] {});
}

// Nothing is shifted on the screen. The visible part is drawn anew, after the plug-ins have been
// told.
void PageView::scrollContentsBy(int, int) {
    update([] {});
}

void PageView::setSelecting(bool isSelecting) {
    m_isSelecting = isSelecting;
    if (!isSelecting) select({});
}

// An empty annotation clears the selection. The new one is stored before the handlers are called,
// and an annotation that isn't among the items gets no call.
void PageView::select(Annotation annotation) {
    if (annotation == m_selected) return;
    PlugIns& plugIns = PlugIns::instance();
    const Annotation before = std::exchange(m_selected, annotation);
    for (const Item& item : items()) {
        if (item.annotation == before)
            plugIns.call(item.handler->removedFromSelection, item.handler, this, before);
        if (item.annotation == annotation)
            plugIns.call(item.handler->addedToSelection, item.handler, this, annotation);
    }
    if (onSelected) onSelected();
}

void PageView::deleteSelected() {
    const Annotation annotation = m_selected;
    const std::vector<Item> all = items();
    const auto item = std::ranges::find(all, annotation, &Item::annotation);
    if (item == all.end()) return;
    // The handler may delete the annotation itself and says so by returning true. Otherwise it is
    // taken off the page here.
    const bool isDone = PlugIns::instance().call(item->handler->operate, item->handler, this,
                                                 annotation, Operation::Delete);
    if (!isDone) m_page->remove(annotation);
    select({});
    invalidate();
}

// With a ratio of 2, the position (10, 20) becomes (20, 40). If the aperture starts at (-200, 0),
// the result is (-180, 40), left of the page.
QPoint PageView::placeOf(const QMouseEvent* event) const {
    return (event->position() * devicePixelRatio()).toPoint() + aperture().topLeft();
}

// Qt sends a press before a double click, so a handler gets a count of 1 first and then 2.
void PageView::click(const QMouseEvent* event, int count) {
    const QPoint place = placeOf(event);
    const std::optional<Item> item = itemIn({place, QSize(1, 1)});
    if (!item || m_isSelecting || event->button() != Qt::LeftButton) return;
    PlugIns::instance().call(item->handler->click, item->handler, this, item->annotation, place.x(),
                             place.y(), std::uint32_t(event->modifiers()), count);
}

void PageView::mousePressEvent(QMouseEvent* event) {
    // Kept as the corner from which mouseReleaseEvent spans its band.
    m_pressed = placeOf(event);
    click(event, 1);
}

void PageView::mouseDoubleClickEvent(QMouseEvent* event) { click(event, 2); }

void PageView::mouseMoveEvent(QMouseEvent* event) {
    const std::optional<Item> item = itemIn({placeOf(event), QSize(1, 1)});
    // A handler that returns true has set the cursor itself, so it must not be overwritten.
    if (item && !m_isSelecting &&
        PlugIns::instance().call(item->handler->adjustCursor, item->handler, this,
                                 item->annotation))
        return;
    viewport()->setCursor(m_isSelecting ? Qt::CrossCursor : Qt::ArrowCursor);
}

void PageView::mouseReleaseEvent(QMouseEvent* event) {
    if (!m_isSelecting || event->button() != Qt::LeftButton) return;
    // A band from beside it also selects an annotation that a plug-in's window covers.
    const std::optional<Item> item = itemIn(QRect(m_pressed, placeOf(event)).normalized());
    // A band that touches nothing clears the selection. A click without dragging makes a band of
    // one pixel.
    select(item ? item->annotation : Annotation());
}

} // namespace platform::pdf
