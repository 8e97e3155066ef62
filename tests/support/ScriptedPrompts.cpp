/*
 * Answers the program's prompts from queues that a test fills beforehand, and records each
 * question before answering it. While no script is installed, a fallback responder turns the
 * prompts it overrides into test failures and returns a cancelling or empty answer, so that the
 * caller can go on.
 */
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

class NoPrompts : public PromptResponder {
public:
    // Registers during static initialization, so a ScriptedPrompts made in a test finds this
    // object in place and puts it back at its end.
    NoPrompts() { setPromptResponder(this); }
    PromptAnswer ask(const Prompt& prompt) override {
        ADD_FAILURE() << "unexpected message box: " << qPrintable(prompt.text);
        return PromptAnswer::Cancel;
    }
    FileAnswer askForFile(const FilePrompt& prompt) override {
        ADD_FAILURE() << "unexpected file dialog: " << qPrintable(prompt.title);
        return {};
    }
    std::optional<QString> askForPassword(const QString& text) override {
        ADD_FAILURE() << "unexpected question for a password: " << qPrintable(text);
        return {};
    }
} g_noPrompts;

// Takes the front answer. With only No queued, the first YesNo question gets No and the second
// gets the fallback, Yes.
template <class Answer>
Answer next(std::deque<Answer>& answers, Answer otherwise) {
    if (answers.empty()) return otherwise;
    Answer answer = std::move(answers.front());
    answers.pop_front();
    return answer;
}

} // namespace

PromptAnswer ScriptedPrompts::ask(const Prompt& prompt) {
    texts.append(prompt.text);
    prompts.push_back(prompt);
    if (prompt.isOptionChosen) *prompt.isOptionChosen = takesOption;
    // All button sets share one queue, and a queued answer isn't checked against the buttons; only
    // the fallback depends on them.
    switch (prompt.buttons) {
    case PromptButtons::YesNo:
    case PromptButtons::YesNoCancel:
        return next(answers, PromptAnswer::Yes);
    case PromptButtons::SaveDiscardCancel:
        return next(answers, PromptAnswer::Discard);
    default:
        return next(answers, PromptAnswer::Ok);
    }
}

FileAnswer ScriptedPrompts::askForFile(const FilePrompt& prompt) {
    filePrompts.push_back(prompt);
    return next(files, FileAnswer());
}

std::optional<QString> ScriptedPrompts::askForPassword(const QString& text) {
    texts.append(text);
    // Without this check, next() would give an empty string, which counts as an entered password
    // and not as a refusal.
    if (passwords.empty()) return {};
    return next(passwords, QString());
}

std::optional<Login> ScriptedPrompts::askForLogin(const QString& text) {
    texts.append(text);
    if (logins.empty()) return {};
    return next(logins, Login());
}
