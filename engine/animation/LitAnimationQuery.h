#pragma once

#include <cstdint>
#include <set>
#include <vector>

class CLitActor;
class CLitVornic;

/// Queries for vectorizing an animated document: which actors really change their place or opacity,
/// and at which frames the camera moves. Asking changes no track.
class CLitAnimationQuery {
public:
    using Actors = std::set<CLitActor*>;

    CLitAnimationQuery(const CLitVornic& core, Actors candidates)
        : m_core(core), m_setCandidates(std::move(candidates)) {}

    /// Adds all actors of each changing branch that holds a candidate.
    void CollectAnimated(Actors& animated) const;
    /// Adds the other candidates.
    void CollectStatic(Actors& still) const;
    /// Appends a frame for each quarter of a second in which the current viewport's camera moves,
    /// and those of the start. Ranges that touch repeat frames.
    void GetCameraFrames(std::vector<std::int32_t>& frames) const;

private:
    void AddFrameSteps(std::vector<std::int32_t>& frames, std::int32_t first,
                       std::int32_t last) const;

    const CLitVornic& m_core;
    const Actors m_setCandidates;
};
