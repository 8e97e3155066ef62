#include "engine/storage/io/LitFileProgress.h"

#include "engine/document/core/LitVornic.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"

LitFileProgress::LitFileProgress(const CLitVornic& core, Text text)
    : m_bar(s_bOpen ? nullptr : core.GetProgressBar()), m_eText(text) {
    if (m_bar) s_bOpen = true;
    m_sinceShown.start();
}

LitFileProgress::~LitFileProgress() {
    if (m_bar) s_bOpen = false;
    if (!m_bShown) return;
    m_bar->PopStep();
    m_bar->SetHandlesEvents(true);
}

void LitFileProgress::Set(double share) {
    constexpr int momentMs = 40;
    if (!m_bar || m_sinceShown.elapsed() < momentMs) return;
    if (!std::exchange(m_bShown, true)) {
        m_bar->SetHandlesEvents(false);
        m_bar->BeginStep(1, platform::text(m_eText).trimmed());
    }
    m_bar->SetPos(share, true);
    m_sinceShown.start();
}
