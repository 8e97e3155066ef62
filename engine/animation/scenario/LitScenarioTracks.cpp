/*
 * Moves animation keys to other frames, either into a fresh map or while the tracks of one
 * scenario are merged into another's.
 */
#include "engine/animation/scenario/LitScenarioTracks.h"

#include "engine/animation/LitTrack.h"

#include <algorithm>
#include <cmath>

// Halves round up: frame 5 at scale 0.5 and offset 0 gives 3. The clamp comes before the cast, as
// a double outside the range of the integer can't be converted.
std::int32_t LitRetiming::GetFrame(std::int32_t frame) const {
    // Of those that a float can hold.
    constexpr double LAST_FRAME = 2147483520;
    return std::int32_t(
        std::clamp(std::floor(frame * m_dScale + m_nOffset + 0.5), -1.0, LAST_FRAME));
}

static void AddRetimedKeys(const CLitKeyMap& source, CLitKeyMap& target,
                           const LitRetiming& retiming) {
    for (const auto& [time, key] : source.GetKeys()) {
        key->SetTime(retiming.GetFrame(time));
        target.AddKey(key);
    }
}

LitRef<CLitKeyMap> LitRetime(const CLitKeyMap& keys, const LitRetiming& retiming) {
    const auto retimed = LitMake<CLitKeyMap>();
    // The clone is what gets changed, since retiming sets the time on the key objects themselves.
    AddRetimedKeys(*LitClone(keys), *retimed, retiming);
    return retimed;
}

std::int32_t MergeTracks(LitScenarioTracks&& source, LitScenarioTracks& target,
                         const LitRetiming& retiming, LitApplyMode mode) {
    const bool movesKeys = retiming.m_nOffset != 0 || retiming.m_dScale != 1;
    std::int32_t lastFrame = 0;
    for (const auto& [object, tracks] : source)
        for (const auto& [id, track] : tracks) {
            // Holds the old map while its track gets a new one below.
            const LitRef<CLitKeyMap> keys = track->GetKeyMap();
            if (!keys) continue;
            // Counted in the source's own frames, before retiming.
            lastFrame = std::max(lastFrame, keys->GetLastTime());
            LitRef<CLitTrack>& place = target[object][id];
            if (place && mode == LIT_APPLY_MERGE) {
                place->SetOrigin(track->GetOrigin());
            } else {
                place = track;
                if (!movesKeys) continue;
                place->SetKeyMap(LitMake<CLitKeyMap>());
            }
            AddRetimedKeys(*keys, *place->GetKeyMap(), retiming);
        }
    return lastFrame;
}
