#pragma once

#include "platform/WindowHold.h"

#include <QDialog>

class CLitVornic;

/// Names the program and its version, and shows what the open document allows.
class CLitPWDlgAbout : public QDialog {
public:
    /// Without a document nothing is allowed. The core is only looked at here.
    explicit CLitPWDlgAbout(const CLitVornic* core, QWidget* parent = nullptr);

private:
    const platform::WindowHold m_hold{parentWidget()};
};
