#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/animation/scenario/LitScenarioTracks.h"

#include <cstdint>
#include <map>
#include <vector>

/// The scenarios that an animation is made of, some of which come at another time than when it was
/// loaded. What people have made for such a step goes along: corrected places, labels, colours,
/// markers and the like.
class LitMovedSteps {
public:
    /// In frames of the whole animation.
    struct Step {
        std::int32_t m_nStart, m_nEnd;
        /// From its first frame on.
        LitRetiming m_retiming;
        /// Until then nothing else moves.
        std::int32_t m_nRestEnd = INT32_MAX;
    };
    void Add(const Step& step, const LitScenarioTracks& content);
    /// One that stays. What it animates doesn't matter, nor its end.
    void AddUnmoved(std::int32_t start) { m_steps.push_back({start, INT32_MAX, {start}}); }
    bool IsNone() const { return m_animating.empty(); }
    /// The document's own animation goes on: what comes after a step has ended isn't made for it.
    void NoteOwnMovement(CLitTrack& track);

    /// Of a track of the document's own; null if it stays.
    LitRef<CLitKeyMap> MoveKeys(CLitTrack& track) const;
    CLitMarkerMap MoveMarkers(const CLitMarkerMap& markers) const;

private:
    /// What happens at a time belongs to the step that has begun last, also after its end.
    std::int32_t GetFrame(std::int32_t time) const;
    LitRef<CLitKeyMap> MoveLook(CLitTrack& track) const;

    std::vector<Step> m_steps;
    /// The moved ones by what they animate.
    std::map<std::pair<const CLitModifiable*, std::int32_t>, std::vector<Step>> m_animating;
};
