/*
 * Works out how annotations of a product have to move when a document's animation moves the
 * product or groups above it. The constructor gathers the place tracks from the product up to the
 * document and turns them into one movement from rest for each frame with a key. Move applies
 * these to copies of an annotation's values, and leaves the given keys as they are.
 */
#include "engine/animation/scenario/LitProductMovement.h"

#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/scene/actor/LitActor.h"
#include "Fennix/property/LitPropIDServer.h"

LitProductMovement::LitProductMovement(CLitKAssyGroup& product, const CLitAssyGroup* document) {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    std::map<const CLitKAssyGroup*, CLitTrack*> tracks;
    for (const CLitKAssyGroup* group = &product; group && group != document;
         group = group->GetFrameParent())
        if (CLitTrack* const track = group->GetTrack(s_nPlace); track && !track->IsEmpty()) {
            tracks.emplace(group, track);
            // Only the frames are noted here, as a movement can be worked out only when the tracks
            // of all groups are known. Keys of one group at 0 and 50 and of another at 30 give
            // movements at 0, 30 and 50.
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                m_movements[time];
        }
    for (auto& [time, movement] : m_movements)
        movement = LitGetMovementFromRest(product, [&](const CLitKAssyGroup& group) {
            const auto track = tracks.find(&group);
            return track != tracks.end() ? track->second->GetValueAt(float(time)) : nullptr;
        });
}

LitRef<CLitKeyMap> LitProductMovement::Move(const CLitActor& annotation,
                                            const CLitKeyMap& keys) const {
    const auto moved = LitMake<CLitKeyMap>();
    const auto add = [&](std::int32_t time, const CLitKey& key, const sglMatrixf& movement) {
        const LitRef<CLitProperty> value = LitClone(*key.GetValue());
        // One value that can't be moved makes the whole result null, so no half-moved keys are
        // returned.
        if (!annotation.MoveStoredValue(*value, movement)) return false;
        value->SetChanged(true);
        return moved->AddKeyValue(time, value);
    };
    if (IsNone() || keys.GetCount() == 0) return {};
    // A single key is repeated for every movement: with movements at 0, 30 and 50 it becomes three
    // keys at those frames, whatever its own time.
    if (keys.GetCount() == 1) {
        for (const auto& [time, movement] : m_movements)
            if (!add(time, *keys.GetKeys().begin()->second, movement)) return {};
        return moved;
    }
    if (m_movements.size() > 1) return {};
    // With a single movement, the annotation's keys keep their times and are all moved by it.
    for (const auto& [time, key] : keys.GetKeys())
        if (!add(time, *key, m_movements.begin()->second)) return {};
    return moved;
}
