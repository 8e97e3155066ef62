#pragma once

#include "gui/controls/frame/LitMenuResource.h"

#include <QMenu>

#include <set>

class CLitCommands;

/// A menu of commands, as the resources describe it, with their icons, keys and states.
class CLitMenu : public QMenu {
public:
    explicit CLitMenu(CLitCommands& commands, QWidget* parent = nullptr);

    /// False when there is no such menu. With a filter, of the commands only those in it.
    bool LoadMenu(int number, const std::set<int>* filter = nullptr);
    void AddItems(const LitMenuItems& items);
    /// Opens as a context menu and waits until it has closed.
    void ShowAt(const QPoint& globalPosition);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    CLitCommands& m_commands;
};

/// Fills a menu bar: each item of the resource is a menu.
class QMenuBar;
void LoadMenuBar(QMenuBar& bar, int number, CLitCommands& commands);
