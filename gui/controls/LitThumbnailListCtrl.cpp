/*
 * Shows a grid of named pictures, each of which carries a number, and reports the number of the
 * one that is chosen. AddThumbnail stores name, picture and number in the roles of a list item.
 * The delegate paints from these roles, and clicks, activation and MarkValue work with the number.
 * The size of a cell comes from one function, which both the delegate and GetItemSize use.
 */
#include "gui/controls/LitThumbnailListCtrl.h"

#include "engine/render/LitBufferColor.h"
#include "gui/controls/LitFrameWnd.h"
#include "gui/controls/LitMenu.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QTextLayout>

namespace {

constexpr QSize PICTURE_SIZE(102, 72);
constexpr int MARGIN = 5;
constexpr int NAME_LINES = 2;

// The three margins in the height lie above the picture, between picture and name, and below the
// name. With a line spacing of 15 a cell is 102 + 10 = 112 wide and 72 + 30 + 15 = 117 high. The
// layout in paint must change along with this.
QSize GetCellSize(const QFontMetrics& metrics) {
    return {PICTURE_SIZE.width() + 2 * MARGIN,
            PICTURE_SIZE.height() + NAME_LINES * metrics.lineSpacing() + 3 * MARGIN};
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
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        const auto pixmap = index.data(Qt::DecorationRole).value<QPixmap>();
        if (pixmap.isNull())
            painter->fillRect(picture, palette.color(QPalette::AlternateBase));
        else
            painter->drawPixmap(picture, pixmap);
        const QColor accent = palette.color(QPalette::Highlight);
        painter->setPen(QPen(current || hot ? accent : palette.color(QPalette::Midlight),
                             current ? 2 : 1, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        // With a pen of width 1, drawRect covers one pixel more than the rectangle's width and
        // height. Taking one off keeps the frame on the edge of the picture.
        painter->drawRect(picture.adjusted(0, 0, -1, -1));
        painter->setPen(palette.color(QPalette::Text));
        DrawName(*painter, option.fontMetrics, index.data().toString(),
                 QRect(picture.left(), picture.bottom() + MARGIN, picture.width(),
                       NAME_LINES * option.fontMetrics.lineSpacing()));
        painter->restore();
    }

private:
    /// Broken between words; the last line says with dots that there is more.
    static void DrawName(QPainter& painter, const QFontMetrics& metrics, const QString& name,
                         QRect place) {
        QTextLayout layout(name, painter.font());
        layout.beginLayout();
        // A short name ends the loop early, since createLine gives an invalid line once the text
        // is used up.
        for (int line = 0; line < NAME_LINES; ++line) {
            QTextLine part = layout.createLine();
            if (!part.isValid()) break;
            // Only the width decides where the line breaks, so textLength means nothing before
            // this.
            part.setLineWidth(place.width());
            const bool last = line == NAME_LINES - 1;
            // The last line takes all the text that is left, not just what fits, because
            // elidedText puts dots only where text is too long. With two lines, the first gets its
            // own words and the second everything after them.
            const QString text = name.mid(part.textStart(), last ? -1 : part.textLength());
            // A space at the break would count in the centring and push the line aside, so it is
            // trimmed.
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
    const auto choose = [this](const QListWidgetItem* item) {
        OnChosen(item->data(Qt::UserRole).toInt());
    };
    connect(this, &QListWidget::itemClicked, this, choose);
    connect(this, &QListWidget::itemActivated, this, choose);
}

void CLitThumbnailListCtrl::AddThumbnail(const QString& name, const CLitBufferColor* picture,
                                         int value) {
    // Given the list as parent, the item is appended to it and belongs to it.
    auto* const item = new QListWidgetItem(name, this);
    // Without a picture the role stays empty, and the delegate fills the place with a plain
    // colour.
    if (picture) item->setData(Qt::DecorationRole, QPixmap::fromImage(picture->ToImage()));
    item->setData(Qt::UserRole, value);
    item->setToolTip(name);
}

QSize CLitThumbnailListCtrl::GetItemSize() const { return GetCellSize(fontMetrics()); }

// The first item with the number becomes current; when there is none, no item stays current.
// OnChosen is not called, as it hangs on clicks and activation alone, so a caller can show a state
// here without setting off a choice.
void CLitThumbnailListCtrl::MarkValue(int value) {
    for (int row = 0; row < count(); ++row) {
        if (item(row)->data(Qt::UserRole).toInt() != value) continue;
        setCurrentRow(row);
        return;
    }
    setCurrentRow(-1);
}

void CLitThumbnailListCtrl::contextMenuEvent(QContextMenuEvent* event) {
    auto* const frame = dynamic_cast<CLitFrameWnd*>(window());
    // A negative number stands for no menu. The commands come from the frame around the list, so
    // in any other window nothing opens.
    if (!frame || m_nContextMenu < 0) return;
    CLitMenu menu(frame->GetCommands(), this);
    if (menu.LoadMenu(m_nContextMenu)) menu.exec(event->globalPos());
}
