#pragma once

#include "engine/document/core/LitVornic.h"
#include "gui/player/LitPWSceneManager.h"
#include "platform/Timers.h"

#include <QPointer>

#include <functional>

/// Lets the control put its own settings over those of a document that was loaded.
class CLitEmbeddedSceneManager : public CLitPWSceneManager {
public:
    /// The frame isn't owned.
    CLitEmbeddedSceneManager(QObject& frame, std::function<void()> onUpdated)
        : m_frame(&frame), m_onUpdated(std::move(onUpdated)) {}

protected:
    void OnSceneUpdated() override { m_onUpdated(); }
    /// Later, since a script may have opened the document, whose call waits for nobody.
    bool ConfirmAgreement() override {
        if (m_frame)
            platform::callLater(m_frame, [core = LitRef(GetVornic()), self = LitRef(this)] {
                self->CLitPWSceneManager::ConfirmAgreement();
            });
        return true;
    }

private:
    const QPointer<QObject> m_frame;
    std::function<void()> m_onUpdated;
};
