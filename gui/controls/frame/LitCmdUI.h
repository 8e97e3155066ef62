#pragma once

#include "engine/views/LitUICommand.h"

#include <QString>

#include <optional>

class QAction;

/// Asks for a command's state and then shows it in its action, all at once. A command is enabled
/// unless it is told otherwise.
class CLitCmdUI : public CLitUICommand {
public:
    void Enable(bool on) override { m_bEnabled = on; }
    void SetCheck(int state) override { m_nCheck = state; }
    void SetRadio(bool on) override { m_nCheck = on; }
    void SetText(const QString& text) override { m_text = text; }

    bool IsEnabled() const { return m_bEnabled; }
    bool IsChecked() const { return m_nCheck == 1; }
    void ShowIn(QAction& action) const;

private:
    bool m_bEnabled = true;
    std::optional<int> m_nCheck;
    std::optional<QString> m_text;
};
