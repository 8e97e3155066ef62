#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/views/navigation/LitNavigator.h"

/// Part of a step that changes the picture in passing: undone, the camera is where it was when this
/// was made.
class LitReturnToView : public CLitCommand {
public:
    explicit LitReturnToView(CLitNavigator& navigator)
        : m_navigator(&navigator), m_view(navigator.GetView()) {}

    std::size_t GetObjectSize() const override { return sizeof(LitReturnToView); }
    bool IsIndependent() const override { return true; }
    bool Apply() override {
        if (m_bUndone) m_navigator->SetView(m_view);
        return true;
    }
    bool Swap() override {
        m_bUndone = !m_bUndone;
        return true;
    }
    void Capture() override {}

protected:
    const LitRef<CLitNavigator> m_navigator;
    bool m_bUndone = false;

private:
    const CLitNavigator::View m_view;
};
