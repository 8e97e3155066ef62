/*
 * Builds a toolbar from a numbered list of commands and changes its buttons by command number.
 * Each button is known twice: m_buttons finds the widget, and the data of its QAction holds the
 * command for showing, hiding and removing it. Whatever hides or removes buttons ends with
 * CleanButtonSeparators, so that no separator is left without buttons on both sides. Menus,
 * flyouts and fixed images are passed on to the button.
 */
#include "gui/controls/frame/LitToolBar.h"

#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/controls/frame/LitToolButton.h"

#include <QAction>

namespace {

constexpr int IMAGE_SIZE = 16;

} // namespace

CLitToolBar::CLitToolBar(CLitCommands& commands, QWidget* parent)
    : QToolBar(parent), m_commands(commands) {
    setIconSize(QSize(IMAGE_SIZE, IMAGE_SIZE));
}

CLitToolBar::~CLitToolBar() = default;

bool CLitToolBar::LoadToolBar(int number) {
    const LitMenuItems& items = GetToolBarResource(number);
    for (const LitMenuItem& item : items) {
        if (item.m_nId == 0) {
            addSeparator();
            continue;
        }
        auto* const button = new CLitToolButton(*this, item.m_nId);
        m_buttons[item.m_nId] = button;
        addWidget(button)->setData(item.m_nId);
        // The bar has just enabled it.
        button->ShowState();
    }
    // False for a list without entries; one that holds only separators still counts as loaded.
    return !items.empty();
}

CLitToolButton* CLitToolBar::GetButton(int command) const {
    const auto place = m_buttons.find(command);
    return place == m_buttons.end() ? nullptr : place->second;
}

void CLitToolBar::DeleteButton(int command) {
    for (QAction* const action : actions()) {
        // A separator carries no command, so the check against m_buttons keeps it from matching
        // command 0.
        if (!m_buttons.count(command) || action->data().toInt() != command) continue;
        m_buttons.erase(command);
        removeAction(action);
        // The button goes with its action.
        action->deleteLater();
    }
    CleanButtonSeparators();
}

void CLitToolBar::FilterButtons(const std::set<int>& commands) {
    // Goes through a copy, because DeleteButton erases from m_buttons.
    for (const auto& [command, button] : std::map(m_buttons))
        if (!commands.count(command)) DeleteButton(command);
}

void CLitToolBar::SetButtonHidden(int command, bool hidden) {
    for (QAction* const action : actions())
        if (m_buttons.count(command) && action->data().toInt() == command)
            action->setVisible(!hidden);
    CleanButtonSeparators();
}

void CLitToolBar::CleanButtonSeparators() {
    QAction* waiting = nullptr;
    bool any = false;
    for (QAction* const action : actions()) {
        if (action->isSeparator()) {
            // Each separator is hidden first and shown only once a visible button follows, so the
            // result doesn't depend on earlier calls. In button, separator, separator, button,
            // separator only the second separator appears.
            action->setVisible(false);
            if (any) waiting = action;
        } else if (action->isVisible()) {
            if (waiting) waiting->setVisible(true);
            waiting = nullptr;
            any = true;
        }
    }
}

void CLitToolBar::AddDropDownButton(int command, int menu, bool split) {
    // A command without a button on this bar is ignored, here and in the two functions below.
    if (CLitToolButton* const button = GetButton(command)) button->SetMenu(menu, split);
}

void CLitToolBar::KeepButtonImage(int command) {
    if (CLitToolButton* const button = GetButton(command)) button->KeepImage();
}

void CLitToolBar::AddFlyoutButton(int command, int toolBar) {
    if (CLitToolButton* const button = GetButton(command)) button->SetFlyout(toolBar);
}

bool CLitToolBar::LoadDropDownMenu(int, int menu, CLitMenu& popup) {
    const auto filter = m_menuFilters.find(menu);
    // Null stands for a menu without a filter; otherwise the pointer leads into m_menuFilters,
    // which keeps ownership.
    return popup.LoadMenu(menu, filter == m_menuFilters.end() ? nullptr : &filter->second);
}
