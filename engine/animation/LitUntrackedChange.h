#pragma once

#include "engine/animation/LitKeyframer.h"

/// While one lives, changes of objects aren't the user's edits: they become no keys.
class LitUntrackedChange {
public:
    /// Null is allowed. With `touch` the next time change puts the objects back.
    explicit LitUntrackedChange(CLitKeyframer* keyframer, bool touch = true)
        : m_keyframer(keyframer),
          m_bBusy(keyframer && keyframer->IsPlaying()),
          m_bTouch(keyframer && keyframer->IsTouchedWhileBusy()) {
        Set(true, touch);
    }
    ~LitUntrackedChange() { Set(m_bBusy, m_bTouch); }
    LitUntrackedChange(const LitUntrackedChange&) = delete;
    LitUntrackedChange& operator=(const LitUntrackedChange&) = delete;

private:
    void Set(bool busy, bool touch) const {
        if (!m_keyframer) return;
        m_keyframer->SetUpdating(busy);
        m_keyframer->SetTouchedWhileBusy(touch);
    }

    const LitRef<CLitKeyframer> m_keyframer;
    const bool m_bBusy;
    const bool m_bTouch;
};
