#include "engine/animation/scenario/LitScenarioTracks.h"

#include "engine/animation/LitTrack.h"

#include <algorithm>

namespace {

void AddRetimedKeys(const CLitKeyMap& source, CLitKeyMap& target, const LitRetiming& retiming) {
    // The largest float that is a frame.
    constexpr float LAST_FRAME = 2147483520.0f;
    for (const auto& [time, key] : source.GetKeys()) {
        const float frame = float(time) * retiming.m_fScale + float(retiming.m_nOffset) + 0.5f;
        key->SetTime(std::int32_t(std::clamp(frame, -1.0f, LAST_FRAME)));
        target.AddKey(key);
    }
}

} // namespace

std::int32_t MergeTracks(LitScenarioTracks&& source, LitScenarioTracks& target,
                         const LitRetiming& retiming, LitApplyMode mode) {
    const bool movesKeys = retiming.m_nOffset != 0 || retiming.m_fScale != 1;
    std::int32_t lastFrame = 0;
    for (const auto& [object, tracks] : source)
        for (const auto& [id, track] : tracks) {
            const LitRef<CLitKeyMap> keys = track->GetKeyMap();
            if (!keys) continue;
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
