#pragma once

#include "gui/controls/inputs/LitEdit.h"

#include <functional>
#include <optional>

/// The text field of a row. Return and leaving it commit what was typed, Escape discards it.
class LitPropField : public CLitPropListEdit {
public:
    /// Called with a text other than the one shown, or one that was typed and confirmed.
    explicit LitPropField(std::function<void(const QString& text)> onCommit);

    /// Nothing for different values; to empty them all, people type something, remove it and press
    /// Return. What is being typed stays as long as the value does.
    void ShowText(const std::optional<QString>& text);

    bool m_bNumber = false;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Commit();
    void Revert();
    void OnCopied();

    std::function<void(const QString&)> m_onCommit;
    std::optional<QString> m_shown;
    bool m_bConfirmed = false;
};
