#include "gui/player/LitPWEmbedFrameWnd.h"

#include "platform/Embedding.h"

CLitPWEmbedFrameWnd::CLitPWEmbedFrameWnd() = default;

CLitPWEmbedFrameWnd::~CLitPWEmbedFrameWnd() = default;

void CLitPWEmbedFrameWnd::Create() { CLitPWFrameWnd::Create(); }

bool CLitPWEmbedFrameWnd::Embed(std::uintptr_t hostWindow, const QRect& place) {
    m_embedding = platform::Embedding::create(*this, hostWindow, place);
    return m_embedding != nullptr;
}

void CLitPWEmbedFrameWnd::SetPlace(const QRect& place) {
    if (m_embedding) m_embedding->setPlace(place);
}

void CLitPWEmbedFrameWnd::Detach() { m_embedding.reset(); }
