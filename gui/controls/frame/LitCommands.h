#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

#include <functional>
#include <map>

class CLitUICommand;
class QAction;
class QKeyEvent;
class QMenu;
class QWidget;

/// The commands of a window as its menus, toolbars and keys show them: one action a number, with
/// text, prompt, icon and keys from the resources. Triggering one sends the command on its way;
/// their states are asked for whenever the program has done something and waits for events again.
///
/// A command's text has three lines: the prompt for the status bar, the tool tip, and the caption
/// in menus when it differs.
class CLitCommands : public QObject {
public:
    /// Runs a command, or asks for its state; false when nobody takes it.
    using Route = std::function<bool(int command, CLitUICommand* state)>;

    CLitCommands(QWidget* window, Route route);

    /// Made when it is first asked for.
    QAction* GetAction(int command);
    /// False when it is disabled or nobody takes it.
    bool Run(int command);

    /// Asks for the states now.
    /// @{
    void UpdateStates();
    void UpdateState(QAction& action);
    /// @}

    /// Menus say when they close: what was chosen in one runs once the window below it is painted.
    void OnMenuClosed() { m_sinceMenu.start(); }

    /// From `resources/accelerators/<number>.txt`: keys and a command a line. They work in the
    /// whole window; or only where somebody asks for them by `FindAccelerator`, when the window
    /// belongs to another program, whose keys these mustn't take.
    void LoadAccelerators(int number, bool inWindow = true);
    /// The command of that key; 0 without one.
    int FindAccelerator(const QKeyEvent& key) const;

private:
    void OnIdle();
    void OnTriggered(int command);

    QWidget* m_pWindow;
    Route m_route;
    std::map<int, QAction*> m_actions;
    QElapsedTimer m_sinceUpdate;
    QElapsedTimer m_sinceMenu;
    QTimer m_updateTimer;
    bool m_bUpdateDue = false;
};

/// The number of a command's action; 0 for others.
int GetCommandOfAction(const QAction* action);
