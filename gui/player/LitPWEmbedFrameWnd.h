#pragma once

#include "gui/player/LitPWFrameWnd.h"

#include <cstdint>
#include <memory>

namespace platform {
class Embedding;
}

/// The player's frame inside a window of another program, which it leaves as it is: keys and
/// styles of the host stay the host's.
///
/// In a host that uses the same toolkit it can also be an ordinary child of one of its widgets.
class CLitPWEmbedFrameWnd : public CLitPWFrameWnd {
public:
    CLitPWEmbedFrameWnd();
    ~CLitPWEmbedFrameWnd() override;

    void Create() override;

    /// Shows the frame in a window of the host, at this place in its pixels. False when there is no
    /// such window.
    bool Embed(std::uintptr_t hostWindow, const QRect& place);
    /// In the pixels of the host's window.
    void SetPlace(const QRect& place);
    /// Leaves the host's window at once, so that the host may destroy it.
    void Detach();

private:
    std::unique_ptr<platform::Embedding> m_embedding;
};
