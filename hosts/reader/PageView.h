#pragma once

#include "hosts/reader/Document.h"

#include <QAbstractScrollArea>
#include <QImage>
#include <QPainter>

#include <functional>
#include <vector>

namespace platform::pdf {

/// Shows one page, scrolled and enlarged, with the annotations that the plug-ins draw. Rectangles
/// are in pixels from the page's upper left corner.
struct PageView : QAbstractScrollArea {
public:
    explicit PageView(QWidget* parent);

    /// Null shows nothing.
    void setPage(Page* page);
    /// Turns to the page and scrolls to the middle of that part, unless it is seen already.
    void reveal(Page* page, const PageRect& part);
    Page* page() const { return m_page; }
    /// In pixels a point.
    void setScale(double scale);
    double scale() const { return m_scale; }

    /// What the window shows; it reaches beyond a small page.
    QRect aperture() const;
    QRect toView(const PageRect& rect) const;
    /// The view is drawn again once the program has nothing else to do.
    void invalidate();
    /// While an annotation is drawn.
    void drawAppearance(const QPDFObjectHandle& form, const QRect& rect);

    /// Whether the left button selects annotations or uses them.
    void setSelecting(bool isSelecting);
    Annotation selected() const { return m_selected; }
    void select(Annotation annotation);
    void deleteSelected();
    std::function<void()> onSelected;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    /// An annotation that a plug-in knows, and where it is.
    struct Item {
        Annotation annotation;
        const AnnotationHandler* handler;
        QRect box;
        double layer;
    };

    /// The topmost last.
    std::vector<Item> items();
    /// The topmost in that part of the view.
    std::optional<Item> itemIn(const QRect& part);
    QRect pageRect() const;
    QPoint placeOf(const QMouseEvent* event) const;
    void click(const QMouseEvent* event, int count);
    /// After `change` to the page, its place or its scale.
    template <class Change>
    void update(Change change);
    void updateScrollBars();
    void redraw();

    Page* m_page = nullptr;
    double m_scale = 4.0 / 3; // in true size on a common screen
    bool m_isUpdating = false;
    bool m_isDue = false;
    QImage m_picture;
    QPainter* m_painter = nullptr;
    bool m_isSelecting = false;
    Annotation m_selected;
    QPoint m_pressed;
};

} // namespace platform::pdf
