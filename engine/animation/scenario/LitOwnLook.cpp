#include "engine/animation/scenario/LitOwnLook.h"

#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitKeyOwner.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/group/LitKAssyGroup.h"

#include <algorithm>

/// The animation leads navigators, and cameras that move: these go on looking at the same point, or
/// from the same one.
static bool IsLed(const CLitModifiable& object) {
    const auto* const owner = dynamic_cast<const CLitIKeyOwner*>(&object);
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    const auto isMoving = [](const auto& entry) { return !entry.second->GetOnlyValue(); };
    return (owner && owner->GetKeyOwnerKind() == LIT_KEYS_OF_NAVIGATORS) ||
           (group && group->IsCameraActor() && std::ranges::any_of(object.GetTracks(), isMoving));
}

std::vector<LitRef<CLitTrack>> LitListOwnLook(const CLitKeyframer& keyframer) {
    std::vector<LitRef<CLitTrack>> look;
    for (const LitRef<CLitModifiable>& object : keyframer.GetAnimatedObjects()) {
        if (IsLed(*object)) continue;
        for (const auto& [id, track] : object->GetTracks())
            // What comes from another scenario isn't the document's.
            if (!track->GetOrigin() && track->GetOnlyValue() && !track->IsOfAnimation())
                look.push_back(track);
    }
    return look;
}

void LitReturnOwnLook(CLitKeyframer& keyframer, std::vector<LitRef<CLitTrack>> look) {
    for (const LitRef<CLitModifiable>& object : keyframer.GetAnimatedObjects())
        for (const auto& [id, track] : object->GetTracks())
            track->SetOfAnimation();
    std::erase_if(look, [](const LitRef<CLitTrack>& track) {
        const CLitModifiable* const owner = track->GetOwner();
        return !owner || owner->GetTrack(track->GetPropertyId());
    });
    std::vector<CLitTrack*> changed;
    for (const LitRef<CLitTrack>& track : look) {
        // Later keys would make the animation longer.
        const auto keys = LitMake<CLitKeyMap>();
        keys->AddKeyValue(0, track->GetKeyMap()->GetValueAt(0));
        track->SetKeyMap(keys);
        changed.push_back(track.get());
    }
    keyframer.AttachTracks(look);
    keyframer.Send(&CLitIObsKeyframer::OnTracksChanged, &keyframer, changed);
}
