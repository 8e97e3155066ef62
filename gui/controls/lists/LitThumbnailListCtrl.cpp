/*
 * Shows named pictures as a scalable icon list and turns clicks, keys, renaming and drags into
 * calls of its virtual hooks. The list computes all sizes and its delegate paints and places the
 * editor by them. A drag runs from press through BeginImageDrag() and repeated MoveImageDrag() to
 * release, and EndImageDrag() undoes what the beginning set up. Fills and marks that come during a
 * name edit are stored and run after the editor has closed.
 */
#include "gui/controls/lists/LitThumbnailListCtrl.h"

#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/controls/inputs/LitEdit.h"
#include "gui/controls/lists/LitNameDelegate.h"
#include "platform/Input.h"
#include "platform/Timers.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPixmapCache>
#include <QScrollBar>
#include <QTextLayout>

#include <algorithm>
#include <utility>

namespace {

constexpr QSize FULL_PICTURE_SIZE(159, 99);
constexpr float LEAST_SCALE = 0.25f, GREATEST_SCALE = 4;
/// Height of each perforated edge of a film strip.
constexpr int FILM_EDGE = 7;
constexpr int FILM_HOLES = 10;
/// Beside the pointer, where it doesn't hide the window below from the search for a target.
constexpr QPoint DRAG_IMAGE_OFFSET(14, 14);
constexpr double DISABLED_THUMBNAIL_OPACITY = 0.4;
/// Thickness of the mark where dragged items would go.
constexpr int DROP_MARK = 3;
/// A drag this near to an edge scrolls.
constexpr int DRAG_SCROLL_REACH = 20;
constexpr int DRAG_SCROLL_STEP = 20;
constexpr int DRAG_SCROLL_PERIOD = 50; // ms
constexpr int MARGIN = 4;
constexpr int NAME_LINES = 2;

// The Enter key of the number pad carries the keypad modifier, so that one is let through; with
// Shift, Ctrl or Alt the key doesn't choose.
bool IsChoosing(const QKeyEvent& key) {
    return (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) &&
           !(key.modifiers() & ~Qt::KeypadModifier);
}

// Zero without a film strip, so the sums of sizes below hold for both styles.
int GetFilmEdge(const CLitThumbnailListCtrl& list) {
    return list.GetFrameStyle() == CLitThumbnailListCtrl::FrameStyle::FilmStrip ? FILM_EDGE : 0;
}

void DrawFilmStrip(QPainter& painter, const QRect& film, const QColor& colour,
                   const QColor& background) {
    painter.fillRect(film, colour);
    const int pitch = film.width() / FILM_HOLES;
    for (int hole = 0; hole < FILM_HOLES; ++hole) {
        // Multiplying before dividing spreads the remainder over the strip. With a width of 167
        // the pitch is 16, and the last hole starts at 150 + 4 = 154, where nine whole pitches
        // would give just 144 + 4.
        const int left = film.left() + hole * film.width() / FILM_HOLES + pitch / 4;
        // bottom() is the last row inside the film, hence the + 1. Each hole is 3 pixels high, 2
        // away from either side of its edge.
        for (const int top : {film.top(), film.bottom() + 1 - FILM_EDGE})
            painter.fillRect(left, top + 2, pitch / 2, FILM_EDGE - 4, background);
    }
}

/// Never distorted nor cut, as labels often lie at the edges, and a pixel for each of the screen.
/// It fills whole points, as its frame does.
QPixmap FitPicture(const QPixmap& picture, const QSize& size, qreal ratio) {
    // cacheKey() changes with the contents of the picture, so a replaced picture doesn't find the
    // old entry. The ratio belongs to the key because the same size in points takes more pixels on
    // a denser screen.
    const QString key =
        QStringLiteral("thumbnail %1 %2 %3").arg(picture.cacheKey()).arg(size.width()).arg(ratio);
    QPixmap fitted;
    if (QPixmapCache::find(key, &fitted)) return fitted;
    // A picture of 256 by 256 in a place of 159 by 99 takes 99 by 99 points, which at a ratio of 2
    // are 198 by 198 pixels. The ratio set below makes it draw as 99 by 99 again.
    fitted = picture.scaled(picture.size().scaled(size, Qt::KeepAspectRatio) * ratio,
                            Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    fitted.setDevicePixelRatio(ratio);
    QPixmapCache::insert(key, fitted);
    return fitted;
}

/// The picture in a thin frame of its own shape, which is strong on the current one, and the name
/// below.
class ThumbnailDelegate : public LitNameDelegate {
public:
    explicit ThumbnailDelegate(CLitThumbnailListCtrl& list)
        : LitNameDelegate(&list), m_list(list) {}

    // The model isn't written directly: TakeName() first lets OnRenamed() decide which name the
    // item gets.
    void setModelData(QWidget* editor, QAbstractItemModel*,
                      const QModelIndex& index) const override {
        if (auto* const field = qobject_cast<QLineEdit*>(editor))
            m_list.TakeName(index.row(), *field);
    }

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
        return m_list.GetItemSize();
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        const bool current = option.state & QStyle::State_Selected;
        const bool hot = option.state & QStyle::State_MouseOver;
        const QPalette& palette = option.palette;
        const QColor accent = palette.color(QPalette::Highlight);
        const int edge = GetFilmEdge(m_list);
        const QRect place(option.rect.topLeft() + QPoint(MARGIN, MARGIN + edge),
                          m_list.GetPictureSize());
        QRect picture = place;
        QPixmap fitted;
        if (const auto full = index.data(Qt::DecorationRole).value<QPixmap>(); !full.isNull()) {
            fitted = FitPicture(full, place.size(), option.widget->devicePixelRatio());
            picture = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter,
                                          fitted.deviceIndependentSize().toSize(), place);
        }
        painter->save();
        if (!m_list.isEnabled()) painter->setOpacity(DISABLED_THUMBNAIL_OPACITY);
        if (edge)
            DrawFilmStrip(*painter, place.adjusted(-MARGIN, -edge, MARGIN, edge),
                          current ? accent : QColor(64, 64, 64), palette.color(QPalette::Base));
        // Seen where the picture is transparent. An item without a picture has the whole place
        // filled, as `picture` is then still `place`.
        painter->fillRect(picture, palette.color(QPalette::AlternateBase));
        painter->drawPixmap(picture.topLeft(), fitted);
        // On a film strip the strip's own colour shows the current item, so a frame of one pixel
        // appears just under the pointer. Otherwise the current item has two pixels and the others
        // one.
        const int width = edge ? int(hot) : current ? 2 : 1;
        // The grown rectangle less the picture leaves the sides alone, and nothing at all for a
        // width of 0.
        const QRegion frame = QRegion(picture.adjusted(-width, -width, width, width)) - picture;
        for (const QRect& side : frame)
            painter->fillRect(side, current || hot ? accent : palette.color(QPalette::Midlight));
        m_list.DrawItemExtra(*painter, picture, index.row());
        // The name keeps its full strength when the list is disabled; just the picture fades.
        painter->setOpacity(1);
        painter->setPen(palette.color(QPalette::Text));
        DrawName(*painter, option.fontMetrics, index.data().toString(),
                 m_list.GetNameRect(option.rect));
        painter->restore();
    }

    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex&) const override {
        const QRect name = m_list.GetNameRect(option.rect);
        // As wide as the name, but with the height the editor itself wants, rather than that of
        // two lines.
        editor->setGeometry(name.left(), name.top(), name.width(), editor->sizeHint().height());
    }

private:
    /// Broken between words; the last line says with dots that there is more.
    static void DrawName(QPainter& painter, const QFontMetrics& metrics, const QString& name,
                         QRect place) {
        QTextLayout layout(name, painter.font());
        layout.beginLayout();
        for (int line = 0; line < NAME_LINES; ++line) {
            QTextLine part = layout.createLine();
            // A name that fits on one line leaves no text for the second.
            if (!part.isValid()) break;
            part.setLineWidth(place.width());
            const bool last = line == NAME_LINES - 1;
            // The last line takes all the remaining text, not just what was laid out for it, or
            // there would be nothing to shorten. A single word wider than the place is shortened
            // on the first line, too.
            const QString text = name.mid(part.textStart(), last ? -1 : part.textLength());
            painter.drawText(place, Qt::AlignHCenter | Qt::AlignTop,
                             metrics.elidedText(text.trimmed(), Qt::ElideRight, place.width()));
            place.setTop(place.top() + metrics.lineSpacing());
        }
        layout.endLayout();
    }

    CLitThumbnailListCtrl& m_list;
};

void SetItemName(QListWidgetItem& item, const QString& name) {
    item.setText(name);
    // Names come from documents, and tool tips would take them for markup.
    item.setToolTip(QStringLiteral("<nobr>%1</nobr>").arg(name.toHtmlEscaped()));
}

} // namespace

CLitThumbnailListCtrl::CLitThumbnailListCtrl(QWidget* parent) : QListWidget(parent) {
    setViewMode(QListView::IconMode);
    setMovement(QListView::Static);
    setResizeMode(QListView::Adjust);
    setItemDelegate(new ThumbnailDelegate(*this));
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setMouseTracking(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerPixel);
    connect(this, &QListWidget::itemClicked, this, [this](const QListWidgetItem* item) {
        if (!m_bChoosesByClick) return;
        // With these keys a click only selects.
        if (QGuiApplication::keyboardModifiers() & (Qt::ControlModifier | Qt::ShiftModifier))
            return;
        OnChosen(item->data(Qt::UserRole).toInt());
    });
    // The timer runs just while a drag is on that may end inside the list.
    m_dragScroll.callOnTimeout(this, &CLitThumbnailListCtrl::ScrollNearEdge);
}

// The override cursor belongs to the whole application and would outlast the list.
CLitThumbnailListCtrl::~CLitThumbnailListCtrl() { EndImageDrag(); }

bool CLitThumbnailListCtrl::event(QEvent* event) {
    // An accepted override makes Qt deliver the key as an ordinary press instead of firing a
    // shortcut. During a drag this holds for all keys, which keyPressEvent() then swallows, acting
    // on Escape alone.
    if (event->type() == QEvent::ShortcutOverride) {
        const auto& key = static_cast<QKeyEvent&>(*event);
        // After a click that has chosen the item, Return would only choose it again, unless the
        // user has walked to another.
        const bool isDue = currentItem() && (m_keys.AreUsed() || !m_bChoosesByClick);
        // Who means a view or a marker doesn't want to lose the selected part.
        const bool isMeant =
            m_keys.ComeFirst() && (LitListKeys::IsListKey(key) || key.key() == Qt::Key_Delete ||
                                   key.matches(QKeySequence::Cut));
        if (IsDragging() || key.matches(QKeySequence::SelectAll) || isMeant ||
            (isDue && IsChoosing(key))) {
            event->accept();
            return true;
        }
    }
    // The release of the button may not arrive here after this, and the floating image and cursor
    // would remain.
    if (event->type() == QEvent::Hide || event->type() == QEvent::WindowDeactivate) EndImageDrag();
    if (platform::isReachedByKeys(*event)) m_keys.Begin();
    return QListWidget::event(event);
}

void CLitThumbnailListCtrl::keyboardSearch(const QString& typed) {
    QListWidget::keyboardSearch(typed);
    m_keys.LookFor(typed);
}

void CLitThumbnailListCtrl::keyPressEvent(QKeyEvent* event) {
    if (IsDragging()) {
        if (event->key() == Qt::Key_Escape) CancelDrag();
        return;
    }
    if (currentItem() && state() != EditingState && IsChoosing(*event))
        return OnChosen(currentItem()->data(Qt::UserRole).toInt());
    const int former = currentRow();
    // Asked before the base class handles the key, since that may lead to keyboardSearch(), which
    // starts the timer: even the first character would then seem to continue a name.
    m_bKeyInName = m_keys.IsNameBegun();
    QListWidget::keyPressEvent(event);
    // Who has moved the current row by a key is working by keys, so event() now claims Return for
    // this list even if it chooses by click.
    if (currentRow() != former) m_keys.Begin();
}

void CLitThumbnailListCtrl::AddThumbnail(const QString& name, const CLitBufferColor* picture,
                                         int value) {
    // Made with the list as its parent, the item is already in it, and its row is count() - 1. The
    // value stored below is what OnChosen() receives and MarkValue() looks for.
    auto* const item = new QListWidgetItem(this);
    SetItemName(*item, name);
    SetPicture(count() - 1, picture);
    item->setData(Qt::UserRole, value);
    item->setFlags(item->flags() | Qt::ItemIsEditable);
}

// Null removes the picture; the delegate then paints an empty area of the full size.
void CLitThumbnailListCtrl::SetPicture(int row, const CLitBufferColor* picture) {
    item(row)->setData(Qt::DecorationRole,
                       picture ? QPixmap::fromImage(picture->ToImage()) : QVariant());
}

// The scale divides: 4 gives 40 by 25, and 0.25 gives 636 by 396.
QSize CLitThumbnailListCtrl::GetPictureSize() const { return FULL_PICTURE_SIZE / m_fScale; }

QSize CLitThumbnailListCtrl::GetItemSize() const {
    const int name = NAME_LINES * fontMetrics().lineSpacing();
    // Three margins lie above the picture, between it and the name, and below the name. At scale 1
    // on a film strip, with a line spacing of 15, an item is 167 wide and 99 + 12 + 14 + 30 = 155
    // high.
    return GetPictureSize() + QSize(2 * MARGIN, 3 * MARGIN + 2 * GetFilmEdge(*this) + name);
}

QRect CLitThumbnailListCtrl::GetNameRect(const QRect& item) const {
    const QSize picture = GetPictureSize();
    // Must agree with GetItemSize(): in the same example the name starts at 99 + 2 * 11 = 121 and
    // ends at 151, one margin above the item's end.
    return {item.left() + MARGIN, item.top() + picture.height() + 2 * (MARGIN + GetFilmEdge(*this)),
            picture.width(), NAME_LINES * fontMetrics().lineSpacing()};
}

void CLitThumbnailListCtrl::SetScale(float scale) {
    // 9 becomes 4, while 0, negative values and NaN, for which the comparison fails, become 0.25.
    // GetPictureSize() can thus divide by it.
    m_fScale = scale > LEAST_SCALE ? std::min(scale, GREATEST_SCALE) : LEAST_SCALE;
    scheduleDelayedItemsLayout();
}

void CLitThumbnailListCtrl::SaveScale() const {
    CLitPreferences::GetInstance().SetViewScale(m_fScale);
}

void CLitThumbnailListCtrl::SetFrameStyle(FrameStyle style) {
    m_frameStyle = style;
    scheduleDelayedItemsLayout();
}

void CLitThumbnailListCtrl::MarkValue(int value) {
    // During a name edit the whole call is stored and made again after it, when the rows may be
    // others.
    if (PostponeMark([this, value] { MarkValue(value); })) return;
    for (int row = 0; row < count(); ++row) {
        if (item(row)->data(Qt::UserRole).toInt() != value) continue;
        // Of several items with the same value the first is marked. If none has it, the selection
        // is cleared below.
        setCurrentRow(row, QItemSelectionModel::ClearAndSelect);
        return;
    }
    setCurrentRow(-1, QItemSelectionModel::Clear);
}

void CLitThumbnailListCtrl::contextMenuEvent(QContextMenuEvent* event) {
    CLitFrameWnd* const frame = CLitFrameWnd::FindAbove(this);
    // A menu needs a frame that carries out its commands; a negative number means that the list
    // has none.
    if (!frame || m_nContextMenu < 0 || IsDragging()) return;
    CLitMenu menu(frame->GetCommands(), this);
    if (menu.LoadMenu(m_nContextMenu)) menu.ShowAt(event->globalPos());
}

void CLitThumbnailListCtrl::mouseDoubleClickEvent(QMouseEvent* event) {
    QListWidget::mouseDoubleClickEvent(event);
    // Just noted here: the release that follows calls OnDoubleClicked(), after the base class has
    // dealt with it.
    m_bDoubleClick = event->button() == Qt::LeftButton;
}

// Renaming

void CLitThumbnailListCtrl::EnableRenaming() { setEditTriggers(EditKeyPressed | SelectedClicked); }

bool CLitThumbnailListCtrl::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) {
    // A click on a selected item edits its name if the button went down on the name. On the
    // picture it stays a plain click.
    if (trigger == SelectedClicked && !GetNameRect(visualRect(index)).contains(m_pressPoint))
        return false;
    return QListWidget::edit(index, trigger, event);
}

// True tells the caller to stop, as the fill will run after the edit. One that comes later
// replaces it, so the latest state wins.
bool CLitThumbnailListCtrl::PostponeFill(std::function<void()> fill) {
    if (state() != EditingState) return false;
    m_postponedFill = std::move(fill);
    return true;
}

bool CLitThumbnailListCtrl::PostponeMark(std::function<void()> mark) {
    if (state() != EditingState) return false;
    m_postponedMark = std::move(mark);
    return true;
}

void CLitThumbnailListCtrl::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint) {
    // The hint is dropped, so that Tab doesn't go on to edit the next item.
    QListWidget::closeEditor(editor, QAbstractItemDelegate::NoHint);
    // Put off until the base class and the delegate are done with the editor, since a fill may
    // remove the items they work on.
    platform::callLater(this, [this] {
        // Both are taken out before either runs, so a call that has to be postponed again is kept
        // for the next time. The fill goes first because the mark looks for its value among the
        // new rows.
        const auto fill = std::exchange(m_postponedFill, nullptr);
        const auto mark = std::exchange(m_postponedMark, nullptr);
        if (fill) fill();
        if (mark) mark();
    });
}

void CLitThumbnailListCtrl::TakeName(int row, QLineEdit& field) {
    if (!field.isModified()) return;
    // A repeated commit now ends at the check above, and setEditorData() no longer protects the
    // field, so an open editor can take over the final name.
    field.setModified(false);
    const QString typed = GetTypedLine(field);
    if (typed == item(row)->text()) return;
    // The hook returns the name to show, which may differ from the typed one. It may also change
    // the list, hence the check of the row below.
    const QString name = OnRenamed(GetValue(row), typed);
    // The editor may stay open, and takes over what the item has whenever that changes.
    if (row < count()) SetItemName(*item(row), name);
}

// Dragging

// A list that is filled anew doesn't have the dragged items where they were.
void CLitThumbnailListCtrl::reset() {
    if (IsDragging()) CancelDrag();
    // Another document's list takes the editor along, and what has waited for it.
    if (state() == EditingState) m_postponedFill = m_postponedMark = nullptr;
    QListWidget::reset();
}

bool CLitThumbnailListCtrl::CanBeginDrag() const { return m_bDragOut; }

void CLitThumbnailListCtrl::mousePressEvent(QMouseEvent* event) {
    if (IsDragging()) return;
    m_keys.End();
    // A mark that has waited for an edit would undo the selection this click makes.
    m_postponedMark = nullptr;
    const QListWidgetItem* const pressed = itemAt(event->pos());
    // Worked out before the base class changes the selection. Ctrl has to be the sole modifier,
    // and the item not yet selected.
    m_bCopiesOne = m_bCopyWithCtrl && event->modifiers() == Qt::ControlModifier && pressed &&
                   !pressed->isSelected();
    QListWidget::mousePressEvent(event);
    m_pressPoint = event->pos();
    // With another button, or beside the items, the row is -1; mouseMoveEvent() then finds no item
    // and begins no drag.
    m_nDraggedRow = event->button() == Qt::LeftButton ? indexAt(m_pressPoint).row() : -1;
    m_bDragCancelled = false;
}

void CLitThumbnailListCtrl::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton) || !item(m_nDraggedRow) || !CanBeginDrag())
        return QListWidget::mouseMoveEvent(event);
    if (!IsDragging()) {
        const int way = (event->pos() - m_pressPoint).manhattanLength();
        // Short moves are swallowed as well, or the base class would change the selection before
        // the drag begins. After a cancelled drag this goes on until the next press.
        if (m_bDragCancelled || way < QApplication::startDragDistance()) return;
        BeginImageDrag();
    }
    MoveImageDrag(event->globalPosition().toPoint());
}

void CLitThumbnailListCtrl::MoveImageDrag(const QPoint& point) {
    m_dragImage->move(point + DRAG_IMAGE_OFFSET);
    m_dragImage->show();
    const bool outside = !rect().contains(mapFromGlobal(point));
    // Back over this list, the target outside has to drop its mark.
    if (!outside) LeaveTarget();
    m_dropPlace = outside ? std::nullopt : FindDropPlace(viewport()->mapFromGlobal(point));
    viewport()->update();
    // This replaces the cursor that BeginImageDrag() has pushed, so a single restore at the end is
    // enough.
    if (m_dropPlace) return QGuiApplication::changeOverrideCursor(Qt::ArrowCursor);
    const bool copies =
        m_bCopyWithCtrl && QGuiApplication::keyboardModifiers() & Qt::ControlModifier;
    // Inside the list without a place nothing can be dropped, and CanDropOutside() isn't asked.
    // Outside it decides, and Ctrl just chooses between the two accepting cursors.
    QGuiApplication::changeOverrideCursor(!outside || !CanDropOutside(point) ? Qt::ForbiddenCursor
                                          : copies                           ? Qt::DragCopyCursor
                                                                             : Qt::ArrowCursor);
}

void CLitThumbnailListCtrl::mouseReleaseEvent(QMouseEvent* event) {
    // Taken back at each release, so that the mark of one double click can't reach a later click.
    const bool doubleClick = std::exchange(m_bDoubleClick, false);
    // The release after a cancelled drag isn't passed on, or it would count as a click on the item
    // below.
    if (!IsDragging() && !m_bDragCancelled) {
        QListWidget::mouseReleaseEvent(event);
        if (doubleClick) OnDoubleClicked(indexAt(event->pos()).row());
        return;
    }
    if (event->button() != Qt::LeftButton || !IsDragging()) return;
    // Copied because EndImageDrag() clears it. The drag ends before the hooks run, so they work
    // without the floating image and the override cursor.
    const std::optional<DropPlace> place = m_dropPlace;
    EndImageDrag();

    std::vector<int> rows;
    for (const QModelIndex& index : selectedIndexes())
        rows.push_back(index.row());
    // Qt gives the selection in no particular order; the hooks get the rows ascending.
    std::ranges::sort(rows);
    const QPoint point = event->globalPosition().toPoint();
    if (!rect().contains(mapFromGlobal(point))) return DropOutside(point, rows);
    if (!place) return;
    if (place->m_eSide == DropPlace::ONTO) return OnDropOnItem(place->m_nRow, rows);
    // In a list of five, a drop after row 2 goes before row 3. After row 4 it would go before row
    // 5, which isn't there, so -1 stands for the end.
    const int before = place->m_nRow + (place->m_eSide == DropPlace::AFTER);
    OnReorderDrop(before < count() ? before : -1, rows);
}

std::optional<CLitThumbnailListCtrl::DropPlace>
CLitThumbnailListCtrl::FindDropPlace(const QPoint& point) const {
    if (!m_bDropInside) return {};
    // Both count from the side where a line begins.
    const QRect area = viewport()->rect();
    // In a right-to-left layout the point and the cells are mirrored alike, and the rest can
    // reckon from left to right.
    const int x = QStyle::visualPos(layoutDirection(), area, point).x();
    for (int row = 0; row < count(); ++row) {
        const QRect cell = QStyle::visualRect(layoutDirection(), area, visualItemRect(item(row)));
        if (point.y() > cell.bottom()) continue;
        const bool endsLine =
            row + 1 == count() || visualItemRect(item(row + 1)).top() > cell.top();
        // Right of this cell, but with more items in its line: one of those may lie under the
        // point. Beyond the line's last item the point counts as after it.
        if (x > cell.right() && !endsLine) continue;

        // The middle of an item is the item, its sides are the gaps.
        const int side = cell.width() / 4;
        // With a cell 167 wide, the first 41 pixels mean before it, the last 41 after it, and the
        // 85 between mean the item.
        if (x < cell.left() + side) return DropPlace{row, DropPlace::BEFORE};
        if (x > cell.right() - side) return DropPlace{row, DropPlace::AFTER};
        // An item can't be dropped onto itself, but the gaps at its sides still count.
        if (row == m_nDraggedRow) return {};
        return DropPlace{row, DropPlace::ONTO};
    }
    // Below all items means the end of the list.
    return DropPlace{count() - 1, DropPlace::AFTER};
}

void CLitThumbnailListCtrl::ScrollNearEdge() {
    const QPoint pointer = QCursor::pos();
    if (!rect().contains(mapFromGlobal(pointer))) return;
    const int y = viewport()->mapFromGlobal(pointer).y();
    // -1, 0 or 1: in a viewport 300 high, a pointer at 290 scrolls down by 20 pixels, one at 5
    // scrolls up, and one at 150 not at all.
    const int way = (y > viewport()->height() - DRAG_SCROLL_REACH) - (y < DRAG_SCROLL_REACH);
    const int former = verticalScrollBar()->value();
    verticalScrollBar()->setValue(former + way * DRAG_SCROLL_STEP);
    // Other items lie below the pointer now.
    if (verticalScrollBar()->value() != former) MoveImageDrag(pointer);
}

void CLitThumbnailListCtrl::paintEvent(QPaintEvent* event) {
    // The items come first, so that the mark lies over them.
    QListWidget::paintEvent(event);
    if (!m_dropPlace) return;
    const QRect cell = visualItemRect(item(m_dropPlace->m_nRow));
    // A frame around the item, or a bar at one of its sides.
    QRegion mark = QRegion(cell) - cell.adjusted(DROP_MARK, DROP_MARK, -DROP_MARK, -DROP_MARK);
    // The bar is laid out from left to right and then mirrored within the cell, as FindDropPlace()
    // reckons its sides.
    if (m_dropPlace->m_eSide != DropPlace::ONTO)
        mark = QStyle::visualRect(
            layoutDirection(), cell,
            {m_dropPlace->m_eSide == DropPlace::BEFORE ? cell.left() : cell.right() + 1 - DROP_MARK,
             cell.top(), DROP_MARK, cell.height()});
    QPainter painter(viewport());
    for (const QRect& part : mark)
        painter.fillRect(part, palette().highlight());
}

void CLitThumbnailListCtrl::BeginImageDrag() {
    // Pressed with Ctrl, a selected item leaves the selection; it is dragged all the same.
    item(m_nDraggedRow)->setSelected(true);
    // Another one joins it, but whoever drags that means it alone.
    if (m_bCopiesOne) setCurrentRow(m_nDraggedRow, QItemSelectionModel::ClearAndSelect);
    const QRect selected = visualRegionForSelection(selectionModel()->selection()).boundingRect();
    // A window of its own, since it follows the pointer beyond the list.
    m_dragImage = std::make_unique<QLabel>(nullptr, Qt::ToolTip | Qt::WindowTransparentForInput);
    // Selected items that are scrolled out of view aren't in the image, though they are dragged as
    // well.
    m_dragImage->setPixmap(viewport()->grab(selected & viewport()->rect()));
    m_dragImage->setWindowOpacity(0.75);
    // Pushed once for each drag; it stays forbidden until MoveImageDrag() has found out what lies
    // below.
    QGuiApplication::setOverrideCursor(Qt::ForbiddenCursor);
    if (m_bDropInside) m_dragScroll.start(DRAG_SCROLL_PERIOD);
}

void CLitThumbnailListCtrl::EndImageDrag() {
    // Also called where no drag may be on. Without this check restoreOverrideCursor() would take
    // away a cursor that someone else has set.
    if (!IsDragging()) return;
    m_dragScroll.stop();
    m_dragImage.reset();
    m_dropPlace.reset();
    viewport()->update();
    QGuiApplication::restoreOverrideCursor();
    LeaveTarget();
}

void CLitThumbnailListCtrl::CancelDrag() {
    EndImageDrag();
    // Holds until the next press, so that the button still held down neither begins the drag anew
    // nor ends as a click.
    m_bDragCancelled = true;
}
