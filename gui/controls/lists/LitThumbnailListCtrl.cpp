#include "gui/controls/lists/LitThumbnailListCtrl.h"

#include "engine/render/images/LitBufferColor.h"
#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/controls/frame/LitMenu.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QPixmapCache>
#include <QStyledItemDelegate>
#include <QTextLayout>

namespace {

constexpr QSize PICTURE_SIZE(106, 66);
constexpr int MARGIN = 4;
constexpr int NAME_LINES = 2;
/// A picture fills its place when at least this much of it is then seen; else it is shown whole.
constexpr double LEAST_SEEN = 0.7;

QSize GetCellSize(const QFontMetrics& metrics) {
    return {PICTURE_SIZE.width() + 2 * MARGIN,
            PICTURE_SIZE.height() + NAME_LINES * metrics.lineSpacing() + 3 * MARGIN};
}

/// Never distorted, and a pixel for each of the screen.
QPixmap FitPicture(const QPixmap& picture, qreal ratio) {
    const QString key = QStringLiteral("thumbnail %1 %2").arg(picture.cacheKey()).arg(ratio);
    QPixmap fitted;
    if (QPixmapCache::find(key, &fitted)) return fitted;
    const QSize place = PICTURE_SIZE * ratio;
    const QSize seen = place.scaled(picture.size(), Qt::KeepAspectRatio);
    if (seen.width() * seen.height() >= LEAST_SEEN * picture.width() * picture.height())
        fitted =
            picture
                .copy(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, seen, picture.rect()))
                .scaled(place, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    else
        fitted = picture.scaled(place, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    fitted.setDevicePixelRatio(ratio);
    QPixmapCache::insert(key, fitted);
    return fitted;
}

/// The picture in a thin frame, which is strong on the current one, and the name below.
class ThumbnailDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const override {
        return GetCellSize(option.fontMetrics);
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        const bool current = option.state & QStyle::State_Selected;
        const bool hot = option.state & QStyle::State_MouseOver;
        const QPalette& palette = option.palette;
        const QRect picture(option.rect.topLeft() + QPoint(MARGIN, MARGIN), PICTURE_SIZE);
        painter->save();
        painter->fillRect(picture, palette.color(QPalette::AlternateBase));
        const auto pixmap = index.data(Qt::DecorationRole).value<QPixmap>();
        if (!pixmap.isNull())
            option.widget->style()->drawItemPixmap(
                painter, picture, Qt::AlignCenter,
                FitPicture(pixmap, option.widget->devicePixelRatio()));
        const QColor accent = palette.color(QPalette::Highlight);
        const int width = current ? 2 : 1;
        const QRegion frame = QRegion(picture.adjusted(-width, -width, width, width)) - picture;
        for (const QRect& side : frame)
            painter->fillRect(side, current || hot ? accent : palette.color(QPalette::Midlight));
        painter->setPen(palette.color(QPalette::Text));
        DrawName(*painter, option.fontMetrics, index.data().toString(),
                 QRect(picture.left(), picture.bottom() + 1 + MARGIN, picture.width(),
                       NAME_LINES * option.fontMetrics.lineSpacing()));
        painter->restore();
    }

private:
    /// Broken between words; the last line says with dots that there is more.
    static void DrawName(QPainter& painter, const QFontMetrics& metrics, const QString& name,
                         QRect place) {
        QTextLayout layout(name, painter.font());
        layout.beginLayout();
        for (int line = 0; line < NAME_LINES; ++line) {
            QTextLine part = layout.createLine();
            if (!part.isValid()) break;
            part.setLineWidth(place.width());
            const bool last = line == NAME_LINES - 1;
            const QString text = name.mid(part.textStart(), last ? -1 : part.textLength());
            painter.drawText(place, Qt::AlignHCenter | Qt::AlignTop,
                             metrics.elidedText(text.trimmed(), Qt::ElideRight, place.width()));
            place.setTop(place.top() + metrics.lineSpacing());
        }
        layout.endLayout();
    }
};

} // namespace

CLitThumbnailListCtrl::CLitThumbnailListCtrl(QWidget* parent) : QListWidget(parent) {
    setViewMode(QListView::IconMode);
    setMovement(QListView::Static);
    setResizeMode(QListView::Adjust);
    setItemDelegate(new ThumbnailDelegate(this));
    setMouseTracking(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerPixel);
    connect(this, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem* item) { OnChosen(item->data(Qt::UserRole).toInt()); });
}

void CLitThumbnailListCtrl::keyPressEvent(QKeyEvent* event) {
    if (currentItem() && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        return OnChosen(currentItem()->data(Qt::UserRole).toInt());
    QListWidget::keyPressEvent(event);
}

void CLitThumbnailListCtrl::AddThumbnail(const QString& name, const CLitBufferColor* picture,
                                         int value) {
    auto* const item = new QListWidgetItem(name, this);
    if (picture) item->setData(Qt::DecorationRole, QPixmap::fromImage(picture->ToImage()));
    item->setData(Qt::UserRole, value);
    // Names come from documents, and tool tips would take them for markup.
    item->setToolTip(QStringLiteral("<nobr>%1</nobr>").arg(name.toHtmlEscaped()));
}

QSize CLitThumbnailListCtrl::GetItemSize() const { return GetCellSize(fontMetrics()); }

void CLitThumbnailListCtrl::MarkValue(int value) {
    for (int row = 0; row < count(); ++row) {
        if (item(row)->data(Qt::UserRole).toInt() != value) continue;
        setCurrentRow(row);
        return;
    }
    setCurrentRow(-1);
}

void CLitThumbnailListCtrl::contextMenuEvent(QContextMenuEvent* event) {
    CLitFrameWnd* const frame = CLitFrameWnd::FindAbove(this);
    if (!frame || m_nContextMenu < 0) return;
    CLitMenu menu(frame->GetCommands(), this);
    if (menu.LoadMenu(m_nContextMenu)) menu.exec(event->globalPos());
}
