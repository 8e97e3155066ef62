#pragma once

#include "gui/controls/lists/LitDropSource.h"

#include <QListWidget>

#include <memory>
#include <vector>

class CLitBufferColor;
class QLabel;

/// A list of small pictures with their names below. Clicking one, or pressing Return on it, chooses
/// it. Derived lists may let the selected items be dragged onto other windows of the program.
class CLitThumbnailListCtrl : public QListWidget, public CLitDropSource {
public:
    enum class FrameStyle { Plain, FilmStrip };

    explicit CLitThumbnailListCtrl(QWidget* parent = nullptr);
    ~CLitThumbnailListCtrl() override;

    /// Without a picture, its place is kept free.
    void AddThumbnail(const QString& name, const CLitBufferColor* picture, int value);
    /// Marks the item of that value without choosing it; none for another value.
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
    bool IsDragging() const { return bool(m_dragImage); }

protected:
    virtual void OnChosen(int value) = 0;

    /// Dragging. Points are those of the screen, rows ascend.
    /// @{
    virtual bool CanBeginDrag() const;
    virtual bool CanDropOutside(const QPoint& point) { return DragOverPoint(point); }
    virtual void DropOutside(const QPoint& /*point*/, const std::vector<int>& /*rows*/) {}
    /// The one on which the drag began.
    int GetDraggedRow() const { return m_nDraggedRow; }
    bool m_bDragOut = false;
    /// The pointer says "copy" while Ctrl is held.
    bool m_bCopyWithCtrl = false;
    /// @}

    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void BeginImageDrag();
    void EndImageDrag();

    float m_fScale = 1.5f;
    FrameStyle m_frameStyle = FrameStyle::Plain;
    QPoint m_pressPoint;
    /// -1 unless the left button went down on an item.
    int m_nDraggedRow = -1;
    /// Until the button is released.
    bool m_bDragCancelled = false;
    /// Follows the pointer during a drag.
    std::unique_ptr<QLabel> m_dragImage;
    int m_nContextMenu = -1;
};
