#pragma once

#include "gui/player/LitPWSceneManager.h"

#include <functional>

/// Lets the control put its own settings over those of a document that was loaded.
class CLitEmbeddedSceneManager : public CLitPWSceneManager {
public:
    explicit CLitEmbeddedSceneManager(std::function<void()> onUpdated)
        : m_onUpdated(std::move(onUpdated)) {}

protected:
    void OnSceneUpdated() override { m_onUpdated(); }

private:
    std::function<void()> m_onUpdated;
};
