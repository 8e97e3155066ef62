#pragma once

#include "platform/Prompts.h"

#include <vector>

namespace platform {

/// While one lives, what `tell` says waits for its end, and the same is said once: for work during
/// which windows can't be painted, or show something else. User-interface thread only.
class TellLater {
public:
    TellLater();
    ~TellLater();
    TellLater(const TellLater&) = delete;
    TellLater& operator=(const TellLater&) = delete;

private:
    friend void tell(const QString& text, PromptIcon icon);

    /// Within another one, that one's end is awaited.
    const bool m_isOutermost;
    std::vector<Prompt> m_messages;
};

} // namespace platform
