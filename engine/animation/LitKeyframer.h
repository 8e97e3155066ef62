#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "Fennix/LitDispatcher.h"

/// The timeline of a document: its time, the objects that are animated, and playback.
class CLitKeyframer : public CLitDispatcher<CLitIObsKeyframer> {
public:
    /// Fractional frames.
    float GetTime() const { return m_fTime; }
    /// The playback loop runs.
    bool IsRunning() const { return m_bPlaying; }

    /// Gives each track to its owner and applies it at the present time; a track without keys takes
    /// the owner's away.
    void AddTracks(const std::vector<LitRef<CLitTrack>>& tracks);

protected:
    float m_fTime = 0.0f;
    bool m_bPlaying = false;
};
