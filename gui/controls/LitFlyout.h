#pragma once

#include <QEventLoop>
#include <QFrame>

class CLitCommands;
class QToolButton;

/// Further buttons of a toolbar's button that is held down: the one over which the mouse is let go
/// is chosen.
class CFlyout : public QFrame {
public:
    CFlyout(CLitCommands& commands, int toolBar);

    /// Opens beside the button and waits. 0 when nothing was chosen.
    int Choose(const QToolButton& button, Qt::Orientation barOrientation);

protected:
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    QToolButton* GetButtonAt(const QPoint& globalPosition) const;

    QEventLoop m_wait;
    int m_nChosen = 0;
};
