/*
 * Derives from the keys, once on construction, the spans of frames in which each object changes,
 * and later picks the objects a step in time touches from these spans alone. Keys edited
 * afterwards don't count until another instance is built.
 */
#include "engine/animation/LitMotions.h"

#include "engine/animation/LitTrack.h"
#include "engine/scene/group/LitKAssyGroup.h"

#include <algorithm>
#include <limits>

namespace {

/// Cameras, annotations and what isn't part of the assembly may follow other things than keys.
bool FollowsKeysAlone(const CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group && !group->IsSpecialActor() && object.AreTracksInSync();
}

} // namespace

CLitMotions::CLitMotions(const CLitModifiableSet& objects) {
    std::vector<std::pair<std::int32_t, std::int32_t>> changes;
    for (const LitRef<CLitModifiable>& object : objects) {
        changes.clear();
        if (FollowsKeysAlone(*object)) {
            // A curve swings before and after it changes.
            for (const auto& [id, track] : object->GetTracks())
                track->AppendChanges(changes, track->IsCubic() ? 1 : 0);
            std::sort(changes.begin(), changes.end());
        } else {
            // One span over all frames from 0 on, so such an object is evaluated at each step.
            changes.emplace_back(0, std::numeric_limits<std::int32_t>::max());
        }
        const std::size_t begin = m_motions.size();
        for (const auto& [first, last] : changes) {
            // Sorted spans that overlap or touch become one: 0-10, 5-20 and 20-30 give 0-30. The
            // test against begin keeps the previous object's last span out of this.
            if (m_motions.size() > begin && first <= m_motions.back().m_nLast)
                m_motions.back().m_nLast = std::max(m_motions.back().m_nLast, last);
            else
                m_motions.push_back({first, last, object.get()});
        }
    }
}

void CLitMotions::GetMoving(float oldTime, float newTime,
                            std::vector<LitRef<CLitModifiable>>& moving) const {
    const auto [from, to] = std::minmax(oldTime, newTime);
    for (const Motion& motion : m_motions)
        if (float(motion.m_nFirst) < to && from < float(motion.m_nLast) &&
            (moving.empty() || moving.back() != motion.m_pObject))
            moving.emplace_back(motion.m_pObject);
}
