#pragma once

#include <QListWidget>

class CLitBufferColor;

/// A list of small pictures with their names below. Clicking one, or pressing Return on it, chooses
/// it.
class CLitThumbnailListCtrl : public QListWidget {
public:
    explicit CLitThumbnailListCtrl(QWidget* parent = nullptr);

    /// Without a picture, its place is kept free.
    void AddThumbnail(const QString& name, const CLitBufferColor* picture, int value);
    /// Marks the item of that value without choosing it; none for another value.
    void MarkValue(int value);

    /// With the name.
    QSize GetItemSize() const;

    /// The menu resource that a right click opens; -1 for none.
    void SetContextMenu(int menu) { m_nContextMenu = menu; }

protected:
    virtual void OnChosen(int value) = 0;

    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    int m_nContextMenu = -1;
};
