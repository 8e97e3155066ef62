#pragma once

#include "gui/controls/frame/LitMenuResource.h"

#include <QToolBar>

#include <map>
#include <set>

class CLitCommands;
class CLitMenu;
class CLitToolButton;

/// A toolbar of commands, as the resources describe it. A button may have a menu beside it, or open
/// further buttons when it is held down; what is chosen there takes the button's place.
class CLitToolBar : public QToolBar {
public:
    explicit CLitToolBar(CLitCommands& commands, QWidget* parent = nullptr);
    ~CLitToolBar() override;

    CLitCommands& GetCommands() const { return m_commands; }

    /// False when there is no such toolbar.
    bool LoadToolBar(int number);
    void DeleteButton(int command);
    /// Deletes every button whose command isn't in the set.
    void FilterButtons(const std::set<int>& commands);
    /// The command's button stays in place but isn't seen. It is known by its first command.
    void SetButtonHidden(int command, bool hidden);
    /// Null when there is none.
    CLitToolButton* GetButton(int command) const;

    /// Gives the button a menu. Unless `split`, the whole button opens it. Without a menu's number,
    /// LoadDropDownMenu knows what to show.
    void AddDropDownButton(int command, int menu, bool split = true);
    /// Whatever is chosen there, the button stays what it is.
    void KeepButtonImage(int command);
    /// Commands that a menu may show; one without a filter shows all.
    void SetMenuFilters(std::map<int, std::set<int>> filters) {
        m_menuFilters = std::move(filters);
    }

    /// The buttons of a toolbar open when this one is held down.
    void AddFlyoutButton(int command, int toolBar);

    /// Fills the menu of a button just before it is shown; false when it stays empty.
    virtual bool LoadDropDownMenu(int command, int menu, CLitMenu& popup);

private:
    void CleanButtonSeparators();

    CLitCommands& m_commands;
    // By the first command of each button.
    std::map<int, CLitToolButton*> m_buttons;
    std::map<int, std::set<int>> m_menuFilters;
};
