/*
 * Lets a toolbar button stand for one command, or for a choice made in its menu or flyout.
 * ShowState copies the look of the shown action onto the button and runs again when the command's
 * action or one of the menu's choices changes. A click triggers the shown action, or opens the
 * menu when that action is disabled. What is picked in the menu or flyout goes through Choose,
 * which may replace the button's command. Holding the left button starts a timer that ends in
 * OpenFlyout unless a release stops it first.
 */
#include "gui/controls/frame/LitToolButton.h"

#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/frame/LitFlyout.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/controls/frame/LitToolBar.h"

#include <QAction>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace {

/// A button that is held down this long opens its further buttons: in milliseconds.
constexpr int HOLD_TIME = 200;
/// A busy program finds the end of the time and a release that came before it waiting together.
constexpr int RELEASE_WAY = 20;

} // namespace

CLitToolButton::CLitToolButton(CLitToolBar& bar, int command) : QToolButton(&bar), m_bar(bar) {
    setAutoRaise(true);
    setFocusPolicy(Qt::NoFocus);
    setIconSize(bar.iconSize());
    connect(&bar, &QToolBar::iconSizeChanged, this, &QToolButton::setIconSize);
    m_holdTimer.setSingleShot(true);
    connect(&m_holdTimer, &QTimer::timeout, this, [this] {
        // The interval tells which of the two stages has ended: after 200 ms the timer starts
        // again with 20 ms, and only the second end opens the flyout.
        if (m_holdTimer.interval() == HOLD_TIME)
            m_holdTimer.start(RELEASE_WAY);
        else
            OpenFlyout();
    });
    connect(this, &QToolButton::clicked, this, [this] {
        // The click has changed the look; the command's state says what it is.
        ShowState();
        if (QAction& action = GetShownAction(); action.isEnabled())
            action.trigger();
        else if (menu())
            showMenu();
    });
    SetCommand(command);
}

// May differ from what SetCommand was given: while that command is disabled, a checked choice of
// the menu answers instead.
int CLitToolButton::GetCommand() const { return GetCommandOfAction(&GetShownAction()); }

QAction& CLitToolButton::GetShownAction() const {
    if (m_pAction->isEnabled() || m_bKeepsImage) return *m_pAction;
    const auto on = std::ranges::find_if(m_choices, [](const QAction* choice) {
        return choice->isEnabled() && choice->isChecked();
    });
    return on == m_choices.end() ? *m_pAction : **on;
}

void CLitToolButton::SetCommand(int command) {
    // Otherwise the action of the former command would go on refreshing the button. On the first
    // call the connection is still empty, and this does nothing.
    disconnect(m_actionChanged);
    m_pAction = m_bar.GetCommands().GetAction(command);
    m_actionChanged = connect(m_pAction, &QAction::changed, this, [this] { ShowState(); });
    ShowState();
}

void CLitToolButton::ShowState() {
    const QAction& action = GetShownAction();
    const bool enabled = action.isEnabled();
    const bool dimmed = !enabled && m_nMenu;
    setEnabled(enabled || m_nMenu);
    setIcon(GetCommandIcon(GetCommand(), dimmed));
    if (icon().isNull()) setText(action.text());
    setCheckable(action.isCheckable());
    setChecked(&action == m_pAction && action.isChecked());
    const QString keys = action.shortcut().toString(QKeySequence::NativeText);
    const QString toolTip = action.toolTip();
    // The tip "Save" with the keys Ctrl+S becomes "Save (Ctrl+S)"; a tip that already names its
    // keys stays as it is.
    setToolTip(keys.isEmpty() || toolTip.contains(keys)
                   ? toolTip
                   : QStringLiteral("%1 (%2)").arg(toolTip, keys));
    setStatusTip(action.statusTip());
    setAccessibleName(toolTip);
}

void CLitToolButton::SetMenu(int menuNumber, bool split) {
    m_nMenu = menuNumber;
    if (menuNumber > 0)
        for (const LitMenuItem& item : GetMenuResource(menuNumber)) {
            if (!item.m_nId || GetCommandIcon(item.m_nId).isNull()) continue;
            m_choices.push_back(m_bar.GetCommands().GetAction(item.m_nId));
            connect(m_choices.back(), &QAction::changed, this, [this] { ShowState(); });
        }
    auto* const popup = new CLitMenu(m_bar.GetCommands(), this);
    // Runs at each opening, so the content fits the command shown at that moment. It is kept as a
    // member because mousePressEvent needs it before the menu shows.
    m_fillMenu = [this, popup] {
        popup->clear();
        m_bar.LoadDropDownMenu(GetCommand(), m_nMenu, *popup);
    };
    connect(popup, &QMenu::aboutToShow, this, m_fillMenu);
    connect(popup, &QMenu::triggered, this,
            [this](QAction* action) { Choose(GetCommandOfAction(action)); });
    // While the menu has the pointer, nobody tells the button that it has left.
    connect(popup, &QMenu::aboutToHide, this, [this] {
        setAttribute(Qt::WA_UnderMouse, rect().contains(mapFromGlobal(QCursor::pos())));
    });
    setMenu(popup);
    setPopupMode(split ? QToolButton::MenuButtonPopup : QToolButton::InstantPopup);
    ShowState();
}

void CLitToolButton::Choose(int command) {
    // A command without a picture would leave the button with nothing to show, so the old one
    // stays.
    if (command && !m_bKeepsImage && !GetCommandIcon(command).isNull()) SetCommand(command);
}

bool CLitToolButton::event(QEvent* event) {
    // When the command of a click has lasted, as playback does, the toolkit takes the pointer to be
    // still where it was then.
    if (event->type() == QEvent::Enter && !rect().contains(mapFromGlobal(QCursor::pos()))) {
        setAttribute(Qt::WA_UnderMouse, false);
        return true;
    }
    return QToolButton::event(event);
}

void CLitToolButton::mousePressEvent(QMouseEvent* event) {
    // The toolkit would open a menu without items, too, unseen.
    if (menu() && !GetShownAction().isEnabled()) {
        // Filling it now tells whether there is anything to open. If not, the press goes no
        // further and no click follows.
        m_fillMenu();
        if (menu()->isEmpty()) return;
    }
    if (m_nFlyout && event->button() == Qt::LeftButton) m_holdTimer.start(HOLD_TIME);
    QToolButton::mousePressEvent(event);
}

void CLitToolButton::mouseReleaseEvent(QMouseEvent* event) {
    m_holdTimer.stop();
    QToolButton::mouseReleaseEvent(event);
}

void CLitToolButton::OpenFlyout() {
    // The toolkit makes a click of a release only while the button is down, so lifting it here
    // keeps the hold from running the button's own command as well.
    setDown(false);
    CFlyout flyout(m_bar.GetCommands(), m_nFlyout, m_bar.orientation());
    const int command = flyout.Choose(*this);
    if (!command) return;
    Choose(command);
    // Runs even when Choose has left the button as it was.
    m_bar.GetCommands().Run(command);
}

void CLitToolButton::paintEvent(QPaintEvent* event) {
    QToolButton::paintEvent(event);
    if (!m_nFlyout) return;
    // A small corner tells that there is more.
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().color(QPalette::Mid).darker());
    // On a button of 24 by 24 the triangle has its corners at (21, 21), (17, 21) and (21, 17).
    const QPointF corner(width() - 3, height() - 3);
    painter.drawPolygon(QPolygonF{{corner, corner - QPointF(4, 0), corner - QPointF(0, 4)}});
}
