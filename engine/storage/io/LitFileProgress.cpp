/*
 * Shows progress on the program's bar and, for a slow load, also in the waiting view. An object
 * takes the bar only if the shared flag s_bOpen is clear, then sets it until its destructor runs;
 * one made meanwhile gets a null bar and Set returns at once.
 */
#include "engine/storage/io/LitFileProgress.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"

namespace {

/// Null while the document has a scene to show.
CLitViewport* FindWaitingViewport(const CLitVornic& core) {
    const CLitSceneManager* const scene = core.GetSceneManager();
    return scene && !scene->IsSceneReady() ? core.GetCurrentViewport() : nullptr;
}

} // namespace

LitFileProgress::LitFileProgress(const CLitVornic& core, Text text)
    : m_bar(s_bOpen ? nullptr : core.GetProgressBar()),
      m_eText(text),
      m_screen(text == LIT_LOADING ? FindWaitingViewport(core) : nullptr) {
    if (m_bar) s_bOpen = true;
    m_sinceBegun.start();
    m_sinceShown.start();
}

LitFileProgress::~LitFileProgress() {
    if (m_bar) s_bOpen = false;
    if (!m_bShown) return;
    m_bar->PopStep();
    m_bar->SetHandlesEvents(true);
}

void LitFileProgress::Set(double share) {
    constexpr int momentMs = 40, longWaitMs = 500;
    // The clock starts in the constructor, so a file done within 40 ms shows nothing; later calls
    // redraw at most once per 40 ms.
    if (!m_bar || m_sinceShown.elapsed() < momentMs) return;
    if (!std::exchange(m_bShown, true)) {
        m_bar->SetHandlesEvents(false);
        m_bar->BeginStep(1, platform::text(m_eText).trimmed());
    }
    m_bar->SetPos(share, true);
    if (m_sinceBegun.hasExpired(longWaitMs)) m_screen.Draw(float(share));
    m_sinceShown.start();
}
