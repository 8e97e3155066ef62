#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/views/navigation/LitNavigator.h"

#include <optional>

/// Part of a step that changes the picture in passing: undone, the camera is where it was when this
/// was made, and redone, where the undo has found it.
class LitReturnToView : public CLitCommand {
public:
    explicit LitReturnToView(CLitNavigator& navigator)
        : m_navigator(&navigator), m_before(navigator.GetView()) {}

    std::size_t GetObjectSize() const override { return sizeof(LitReturnToView); }
    bool IsIndependent() const override { return true; }
    bool Apply() override {
        if (m_bUndone) {
            m_after = m_navigator->GetView();
            m_navigator->SetView(m_before);
        } else if (m_after) {
            m_navigator->SetView(*m_after);
        } else {
            ChangeView();
        }
        return true;
    }
    bool Swap() override {
        m_bUndone = !m_bUndone;
        return true;
    }
    void Capture() override {}

protected:
    /// When the step is first done, unless something else in it does so.
    virtual void ChangeView() {}

    const LitRef<CLitNavigator> m_navigator;

private:
    const CLitNavigator::View m_before;
    std::optional<CLitNavigator::View> m_after;
    bool m_bUndone = false;
};
