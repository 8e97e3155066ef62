#pragma once

#include "engine/selection/LitQuery.h"
#include "platform/Texts.h"

/// Active while the user chooses the object whose property a text is to show. It only prompts:
/// objects are selected as ever, which the linked-text dialog watches. It lasts until it is ended.
class CLitQueryInsertLinkedText : public CLitQuery {
public:
    CLitQueryInsertLinkedText() {
        m_strPrompt = platform::text(PROMPT);
        SetRepeatCount(-1);
    }

    void Reset() override { m_strPrompt = QStringLiteral(" "); }
    bool LeavesClicksToSelection() const override { return true; }

private:
    static constexpr int PROMPT = 11671;
};
