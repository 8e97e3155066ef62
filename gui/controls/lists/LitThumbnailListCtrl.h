#pragma once

#include "gui/controls/lists/LitDropSource.h"
#include "gui/controls/lists/LitListKeys.h"

#include <QListWidget>
#include <QTimer>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class CLitBufferColor;
class QLabel;
class QLineEdit;

/// A list of small pictures with their names below. Clicking one, or pressing Return on it, chooses
/// it. Derived lists may let the user rename items, and drag the selected ones within the list or
/// onto other windows of the program.
class CLitThumbnailListCtrl : public QListWidget, public CLitDropSource {
public:
    enum class FrameStyle { Plain, FilmStrip };

    explicit CLitThumbnailListCtrl(QWidget* parent = nullptr);
    ~CLitThumbnailListCtrl() override;

    /// Without a picture, its place is kept free.
    void AddThumbnail(const QString& name, const CLitBufferColor* picture, int value);
    void SetPicture(int row, const CLitBufferColor* picture);
    /// Marks the item of that value without choosing it; none for another value. While an item is
    /// renamed, that one stays marked until then.
    void MarkValue(int value);

    /// With the name.
    QSize GetItemSize() const;

    /// The menu resource that a right click opens; -1 for none.
    void SetContextMenu(int menu) { m_nContextMenu = menu; }

    /// By how much the pictures are smaller than their full size.
    /// @{
    float GetScale() const { return m_fScale; }
    void SetScale(float scale);
    virtual void SaveScale() const;
    /// @}
    QSize GetPictureSize() const;
    void SetFrameStyle(FrameStyle style);
    FrameStyle GetFrameStyle() const { return m_frameStyle; }

    /// Draws over an item's picture.
    virtual void DrawItemExtra(QPainter& /*painter*/, const QRect& /*picture*/, int /*row*/) const {
    }
    virtual void DeleteSelection() {}
    /// Where an item with this rectangle has its name.
    QRect GetNameRect(const QRect& item) const;
    /// Takes over what the user has typed.
    void TakeName(int row, QLineEdit& field);

    void reset() override;
    void keyboardSearch(const QString& typed) override;
    using QListWidget::edit;
    bool IsDragging() const { return bool(m_dragImage); }

protected:
    virtual void OnChosen(int value) = 0;
    /// A click only selects; Return still chooses.
    bool m_bChoosesByClick = true;
    /// When the button is released. The row is -1 beside the items.
    virtual void OnDoubleClicked(int /*row*/) {}
    int GetValue(int row) const { return item(row)->data(Qt::UserRole).toInt(); }

    /// By F2, or by a click on the name of the selected item.
    /// @{
    void EnableRenaming();
    /// Returns the name that the item has now: its owner may have taken another one.
    virtual QString OnRenamed(int /*value*/, const QString& name) { return name; }
    /// Filling the list or marking another item would take the editor from the user: while one is
    /// open, these return true and make the call when it has closed, the mark after the fill. A
    /// mark is dropped if the user has pressed on the list by then.
    bool PostponeFill(std::function<void()> fill);
    bool PostponeMark(std::function<void()> mark);
    /// @}

    /// Dragging. Points are those of the screen, rows ascend.
    /// @{
    virtual bool CanBeginDrag() const;
    virtual bool CanDropOutside(const QPoint& point) { return DragOverPoint(point); }
    virtual void DropOutside(const QPoint& /*point*/, const std::vector<int>& /*rows*/) {}
    /// Between items; `before` is -1 for the end.
    virtual void OnReorderDrop(int /*before*/, const std::vector<int>& /*rows*/) {}
    /// Onto an item other than the one on which the drag began.
    virtual void OnDropOnItem(int /*target*/, const std::vector<int>& /*rows*/) {}
    /// The one on which the drag began.
    int GetDraggedRow() const { return m_nDraggedRow; }
    bool m_bDragOut = false;
    /// Items that can be dragged out can be dropped in the list too.
    bool m_bDropInside = false;
    /// The pointer says "copy" while Ctrl is held.
    bool m_bCopyWithCtrl = false;
    /// @}

    /// The key that was pressed last belongs to a name that somebody looks for.
    bool m_bKeyInName = false;

    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    /// Where in the list dragged items would go.
    struct DropPlace {
        enum Side { BEFORE, ONTO, AFTER };
        int m_nRow;
        Side m_eSide;
    };

    /// The point is in the viewport. Nothing where no drop is possible.
    std::optional<DropPlace> FindDropPlace(const QPoint& point) const;
    void BeginImageDrag();
    /// The point is one of the screen.
    void MoveImageDrag(const QPoint& point);
    void ScrollNearEdge();
    void EndImageDrag();
    void CancelDrag();

    float m_fScale = 1.5f;
    FrameStyle m_frameStyle = FrameStyle::Plain;
    QPoint m_pressPoint;
    /// -1 unless the left button went down on an item.
    int m_nDraggedRow = -1;
    /// The press was with Ctrl, on an item that wasn't selected.
    bool m_bCopiesOne = false;
    /// Until the button is released.
    bool m_bDragCancelled = false;
    /// Follows the pointer during a drag.
    std::unique_ptr<QLabel> m_dragImage;
    std::optional<DropPlace> m_dropPlace;
    /// Runs during a drag: a pointer that rests near an edge scrolls on.
    QTimer m_dragScroll;
    std::function<void()> m_postponedFill, m_postponedMark;
    bool m_bDoubleClick = false;
    LitListKeys m_keys;
    int m_nContextMenu = -1;
};
