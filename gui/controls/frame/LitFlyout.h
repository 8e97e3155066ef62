#pragma once

#include <QEventLoop>
#include <QFrame>

class CLitCommands;
class QToolButton;

/// Further buttons of a toolbar's button that is held down: the one over which the mouse is let go
/// is chosen.
class CFlyout : public QFrame {
public:
    /// A column below a horizontal bar, a row beside a vertical one.
    CFlyout(CLitCommands& commands, int toolBar, Qt::Orientation barOrientation);

    /// Opens beside the button and waits. 0 when nothing was chosen.
    int Choose(const QToolButton& button);

protected:
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    QToolButton* GetButtonAt(const QPoint& globalPosition) const;

    Qt::Orientation m_barOrientation;
    QEventLoop m_wait;
    int m_nChosen = 0;
};
