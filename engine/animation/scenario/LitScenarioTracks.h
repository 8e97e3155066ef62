#pragma once

#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenario.h"

/// Tracks on their way from scenario files to their objects, by object and property.
using LitScenarioTracks = std::map<LitRef<CLitModifiable>, CLitTrackMap>;

/// Where the keys of a scenario come to lie: at frame * scale + offset, rounded. Those that would
/// lie before frame 0 are dropped.
struct LitRetiming {
    std::int32_t m_nOffset = 0;
    double m_dScale = 1;

    std::int32_t GetFrame(std::int32_t frame) const;
};

/// A copy of the keys.
LitRef<CLitKeyMap> LitRetime(const CLitKeyMap& keys, const LitRetiming& retiming);

/// Moves the tracks into the target, where they replace those of the same object and property or
/// add their keys to them. Returns the last frame that the source had.
std::int32_t MergeTracks(LitScenarioTracks&& source, LitScenarioTracks& target,
                         const LitRetiming& retiming, LitApplyMode mode);
