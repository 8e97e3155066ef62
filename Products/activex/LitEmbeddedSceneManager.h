#pragma once

#include "engine/document/core/LitVornic.h"
#include "gui/player/LitDlgSignatureSplash.h"
#include "gui/player/LitPWSceneManager.h"
#include "platform/Timers.h"

#include <QPointer>

#include <functional>

/// Lets the control put its own settings over those of a document that was loaded.
class CLitEmbeddedSceneManager : public CLitPWSceneManager {
public:
    ~CLitEmbeddedSceneManager() override { delete m_agreement; }

    /// Before that, nobody sees the document. The frame isn't owned.
    void SetFrame(QWidget& frame, std::function<void()> onUpdated) {
        m_frame = &frame;
        m_onUpdated = std::move(onUpdated);
    }
    /// Unless it was answered, or there is none. Without a window nobody sees the document.
    void ShowAgreement() {
        if (m_agreement && m_frame && m_frame->isVisible()) m_agreement->show();
    }

protected:
    void OnSceneUpdated() override {
        if (m_onUpdated) m_onUpdated();
    }
    /// Later, and without waiting for the answer: a script may have opened the document, and goes
    /// on with it where nobody is there to answer.
    bool ConfirmAgreement() override {
        if (m_frame)
            platform::callLater(m_frame, [core = LitRef(GetVornic()), self = LitRef(this)] {
                self->m_agreement = self->MakeAgreement(self->m_frame).release();
                self->m_agreement->setAttribute(Qt::WA_DeleteOnClose);
                self->m_agreement->setModal(true);
                self->ShowAgreement();
            });
        return true;
    }

private:
    QPointer<QWidget> m_frame;
    std::function<void()> m_onUpdated;
    /// Goes with the document, or when somebody closes it.
    QPointer<QDialog> m_agreement;
};
