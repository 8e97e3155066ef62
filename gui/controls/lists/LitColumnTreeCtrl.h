#pragma once

#include "gui/controls/lists/TreeCtrlEx.h"

#include <map>

class CLitColumnTreeWnd;

/// The role under which a model gives the colour (QColor) that fills a cell instead of a text.
inline constexpr int LIT_SWATCH_ROLE = Qt::UserRole + 1;

/// A tree whose model's further columns a CLitColumnTreeWnd shows beside it. Columns count as the
/// model's do: 0 is the tree itself.
class CLitColumnTreeCtrl : public CTreeCtrlEx {
public:
    explicit CLitColumnTreeCtrl(QWidget* parent = nullptr);

    /// The window that holds the tree; null when it stands alone.
    CLitColumnTreeWnd* GetColumnTreeWnd() const;
    bool IsColumnMode() const;

    /// Widths in pixels. The tree keeps what the user has set; derived trees store it elsewhere.
    /// @{
    virtual int GetColumnWidth(int column) const;
    virtual void OnColumnWidthChanged(int column, int width) { m_columnWidths[column] = width; }
    /// @}
    /// The user has clicked a caption; the model is sorted afterwards.
    virtual void OnSortChanged(int /*column*/, bool /*ascending*/) {}
    /// The widest of the column's cells near those on the screen.
    int MeasureColumn(int column) const;

    /// The background of a whole row; invalid for the usual one.
    virtual QColor GetRowColor(const QModelIndex& /*item*/) const { return {}; }
    /// Paints one cell of the further columns.
    void DrawCell(QPainter& painter, const QModelIndex& cell, const QRect& rect) const;

    void reset() override;

protected:
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                 const QModelIndex& item) const override;
    void paintEvent(QPaintEvent* event) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;

private:
    /// Fills the rectangle with the row's colour, and makes the text readable on it.
    void FillRow(QPainter& painter, QStyleOptionViewItem& option, const QModelIndex& item,
                 const QRect& rect) const;
    void UpdateTreeContentWidth();

    std::map<int, int> m_columnWidths;
    // Of the widest item that has been on the screen since the last collapse.
    int m_nTreeContentWidth = 0;
};
