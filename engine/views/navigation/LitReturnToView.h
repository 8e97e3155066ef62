#pragma once

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommand.h"
#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"

#include <optional>
#include <utility>

/// Part of a step that changes the picture in passing: undone, the camera is where it was when this
/// was made, and redone, where the undo has found it. At another time of the animation, it changes
/// what is seen then.
class LitReturnToView : public CLitCommand {
public:
    explicit LitReturnToView(CLitNavigator& navigator)
        : m_navigator(&navigator), m_before(navigator.GetView()) {}

    std::size_t GetObjectSize() const override { return sizeof(LitReturnToView); }
    bool IsIndependent() const override { return true; }
    bool Apply() override {
        // The window may be gone.
        if (!m_navigator->GetCamera()) return true;
        if (m_bUndone) {
            m_after = {GetTime(), m_navigator->GetView()};
            m_navigator->SetView(m_before);
        } else if (m_after && m_after->first == GetTime()) {
            m_navigator->SetView(m_after->second);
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
    virtual void ChangeView() = 0;

    const LitRef<CLitNavigator> m_navigator;

private:
    float GetTime() const {
        return m_navigator->GetViewport()->GetVornic()->GetKeyframer()->GetTime();
    }

    const CLitNavigator::View m_before;
    std::optional<std::pair<float, CLitNavigator::View>> m_after;
    bool m_bUndone = false;
};
