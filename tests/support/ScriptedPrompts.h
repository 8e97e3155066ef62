#pragma once

#include "platform/Prompts.h"

#include <deque>

/// Answers message boxes and file dialogs in place of the user while it lives, and keeps what was
/// asked. Without one, a prompt fails the test and is cancelled.
class ScriptedPrompts : public platform::PromptResponder {
public:
    ScriptedPrompts() : m_before(platform::setPromptResponder(this)) {}
    ~ScriptedPrompts() override { platform::setPromptResponder(m_before); }

    /// In the order of the questions; after the last one everything is answered with OK, Yes or
    /// Discard, and file dialogs are cancelled.
    std::deque<platform::PromptAnswer> answers;
    std::deque<platform::FileAnswer> files;
    std::deque<QString> passwords;
    std::deque<platform::Login> logins;
    /// Whether the check box of a question is ticked
    bool takesOption = false;

    QStringList texts;
    std::vector<platform::Prompt> prompts;
    std::vector<platform::FilePrompt> filePrompts;

    platform::PromptAnswer ask(const platform::Prompt& prompt) override;
    platform::FileAnswer askForFile(const platform::FilePrompt& prompt) override;
    std::optional<QString> askForPassword(const QString& text) override;
    std::optional<platform::Login> askForLogin(const QString& text) override;

private:
    platform::PromptResponder* m_before;
};
