#pragma once

#include <QToolBar>

/// A toolbar that holds controls instead of buttons, and sets them up once it is in its window.
class CDialogBarEx : public QToolBar {
public:
    explicit CDialogBarEx(QWidget* parent = nullptr);

protected:
    virtual void OnInitDialogBar() {}
};
