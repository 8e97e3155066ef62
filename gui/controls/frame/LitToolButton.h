#pragma once

#include <QTimer>
#include <QToolButton>

#include <functional>
#include <vector>

class CLitMenu;
class CLitToolBar;

/// Button of a toolbar: shows the state of a command and runs it.
///
/// One with a menu can be used while its command is disabled. It then stands for the command of
/// its menu that is switched on; without such a one it opens the menu.
class CLitToolButton : public QToolButton {
public:
    CLitToolButton(CLitToolBar& bar, int command);

    /// What it does now.
    int GetCommand() const;
    void SetCommand(int command);

    void SetMenu(int menu, bool split);
    void KeepImage() { m_bKeepsImage = true; }
    void SetFlyout(int toolBar) { m_nFlyout = toolBar; }
    void ShowState();

protected:
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QAction& GetShownAction() const;
    void OpenFlyout();
    /// A choice made beside it takes its place.
    void Choose(int command);

    CLitToolBar& m_bar;
    QAction* m_pAction = nullptr;
    QMetaObject::Connection m_actionChanged;
    /// The commands of its menu that have a picture.
    std::vector<QAction*> m_choices;
    std::function<void()> m_fillMenu;
    QTimer m_holdTimer;
    // 0 for none.
    int m_nMenu = 0;
    int m_nFlyout = 0;
    bool m_bKeepsImage = false;
};
