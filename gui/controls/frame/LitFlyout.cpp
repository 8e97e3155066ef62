/*
 * Shows the buttons of a toolbar resource in a popup and lets the user pick one with the mouse
 * held down. Choose places and shows the popup, then waits in a local event loop that hideEvent
 * ends. Meanwhile the popup gets the mouse events itself: moving presses the button under the
 * mouse, letting go stores its command in m_nChosen and closes. Choose only returns that number;
 * nothing here runs the command.
 */
#include "gui/controls/frame/LitFlyout.h"

#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/frame/LitMenuResource.h"
#include "platform/WindowHold.h"

#include <QAction>
#include <QGridLayout>
#include <QMouseEvent>
#include <QScreen>
#include <QToolButton>

namespace {

// Below a horizontal bar a new column begins after this many buttons.
constexpr int MAX_ROWS = 8;
constexpr int DISTANCE = 2;

} // namespace

CFlyout::CFlyout(CLitCommands& commands, int toolBar, Qt::Orientation barOrientation)
    : QFrame(nullptr, Qt::Popup), m_barOrientation(barOrientation) {
    setFrameStyle(QFrame::StyledPanel | QFrame::Plain);
    auto* const grid = new QGridLayout(this);
    grid->setContentsMargins(2, 2, 2, 2);
    grid->setSpacing(0);
    int count = 0;
    for (const LitMenuItem& item : GetToolBarResource(toolBar)) {
        // Separators have no place in the grid and don't count for the position.
        if (item.m_nId == 0) continue;
        auto* const button = new QToolButton(this);
        button->setDefaultAction(commands.GetAction(item.m_nId));
        button->setAutoRaise(true);
        // The popup follows the mouse itself: the button that opened it is still held down.
        button->setAttribute(Qt::WA_TransparentForMouseEvents);
        // Fills column by column: the button with index 9 goes to row 1 of column 1. Beside a
        // vertical bar all buttons share one row.
        if (barOrientation == Qt::Horizontal)
            grid->addWidget(button, count % MAX_ROWS, count / MAX_ROWS);
        else
            grid->addWidget(button, 0, count);
        ++count;
    }
    // Lets moves arrive even when no mouse button is held.
    setMouseTracking(true);
}

int CFlyout::Choose(const QToolButton& button) {
    const platform::WindowHold hold(&button);
    const QRect place(button.mapToGlobal(QPoint()), button.size());
    const QSize size = sizeHint();
    const QRect screen = button.screen()->availableGeometry();
    QPoint position = m_barOrientation == Qt::Horizontal
                          ? QPoint(place.left(), place.bottom() + 1 + DISTANCE)
                          : QPoint(place.right() + 1 + DISTANCE, place.top());
    // Turns to the other side of the button where the screen ends. With a button at 1040 to 1063,
    // a popup 90 high and a screen down to 1079, the position 1066 would reach 1156, so it becomes
    // 1040 - 90 - 2 = 948.
    if (position.y() + size.height() > screen.bottom())
        position.setY(place.top() - size.height() - DISTANCE);
    if (position.x() + size.width() > screen.right())
        position.setX(place.left() - size.width() - DISTANCE);
    move(position);
    show();
    // Returns once the popup is hidden, for whatever reason. If it was dismissed without a choice,
    // m_nChosen is still 0.
    m_wait.exec();
    return m_nChosen;
}

QToolButton* CFlyout::GetButtonAt(const QPoint& globalPosition) const {
    // The buttons are transparent for the mouse and get no events, so the hit test is done here,
    // in the coordinates of each button.
    for (QToolButton* const button : findChildren<QToolButton*>())
        if (button->rect().contains(button->mapFromGlobal(globalPosition))) return button;
    return nullptr;
}

void CFlyout::mouseMoveEvent(QMouseEvent* event) {
    const QToolButton* const hot = GetButtonAt(event->globalPosition().toPoint());
    // Goes through all buttons, so that the one the mouse has left comes up again. A disabled one
    // is never shown pressed.
    for (QToolButton* const button : findChildren<QToolButton*>())
        button->setDown(button == hot && button->isEnabled());
}

void CFlyout::mouseReleaseEvent(QMouseEvent* event) {
    const QToolButton* const button = GetButtonAt(event->globalPosition().toPoint());
    // Letting go beside the buttons or over a disabled one chooses nothing, but closes the popup
    // all the same.
    if (button && button->isEnabled()) m_nChosen = GetCommandOfAction(button->defaultAction());
    close();
}

void CFlyout::hideEvent(QHideEvent* event) {
    QFrame::hideEvent(event);
    m_wait.quit();
}
