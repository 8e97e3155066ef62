#pragma once

#include "platform/Prompts.h"

#include <QHash>

namespace platform {

/// While one lives, a question that comes again gets the answer that it has had: an edit of many
/// objects asks once, not for each of them. User-interface thread only.
class AskOnce {
public:
    AskOnce();
    ~AskOnce();
    AskOnce(const AskOnce&) = delete;
    AskOnce& operator=(const AskOnce&) = delete;

private:
    friend PromptAnswer ask(const Prompt& prompt);

    /// Within another one, that one's answers hold.
    const bool m_isOutermost;
    QHash<QString, PromptAnswer> m_answers;
};

} // namespace platform
