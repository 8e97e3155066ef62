#include "engine/animation/scenario/LitOwnLook.h"

#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitKeyOwner.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/views/LitSamePlace.h"
#include "Fennix/property/LitPropIDServer.h"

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

bool LitIsLook(const CLitTrack& track) {
    return !track.IsEmpty() && track.GetOwner() && !IsLed(*track.GetOwner()) &&
           !LitIsPlace(*track.GetKeyMap()->GetKeys().begin()->second->GetValue());
}

/// The new animation says itself what becomes of them.
static void DropAnimated(std::vector<LitRef<CLitTrack>>& tracks) {
    std::erase_if(tracks, [](const LitRef<CLitTrack>& track) {
        const CLitModifiable* const owner = track->GetOwner();
        return !owner || owner->GetTrack(track->GetPropertyId());
    });
}

static void Attach(CLitKeyframer& keyframer, const std::vector<LitRef<CLitTrack>>& tracks) {
    std::vector<CLitTrack*> changed;
    for (const LitRef<CLitTrack>& track : tracks)
        changed.push_back(track.get());
    keyframer.AttachTracks(tracks);
    keyframer.Send(&CLitIObsKeyframer::OnTracksChanged, &keyframer, changed);
}

/// In another frame rate.
static void ScaleTimes(CLitTrack& track, double factor) {
    const CLitKeyMap& former = *track.GetKeyMap();
    const auto keys = LitMake<CLitKeyMap>();
    for (const auto& [time, key] : former.GetKeys()) {
        // What comes at once still does.
        const int isRightBefore = former.HasKey(time + 1) ? 1 : 0;
        keys->AddKeyValue(qRound((time + isRightBefore) * factor) - isRightBefore, key->GetValue());
    }
    track.SetKeyMap(keys);
}

/// What comes later comes at that frame.
static void EndAt(CLitTrack& track, std::int32_t end) {
    const CLitKeyMap& former = *track.GetKeyMap();
    if (former.GetLastTime() <= end) return;
    const auto keys = LitMake<CLitKeyMap>();
    for (const auto& [time, key] : former.GetKeys())
        if (time < end) keys->AddKeyValue(time, key->GetValue());
    if (end > 0) keys->AddKeyValue(end - 1, track.GetValueAt(float(end - 1)));
    keys->AddKeyValue(end, former.GetValueAt(former.GetLastTime()));
    track.SetKeyMap(keys);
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
    DropAnimated(look);
    for (const LitRef<CLitTrack>& track : look) {
        // Later keys would make the animation longer.
        const auto keys = LitMake<CLitKeyMap>();
        keys->AddKeyValue(0, track->GetKeyMap()->GetValueAt(0));
        track->SetKeyMap(keys);
    }
    Attach(keyframer, look);
}

std::vector<LitRef<CLitTrack>> LitListAppearances(const CLitKeyframer& keyframer) {
    std::vector<LitRef<CLitTrack>> appearances;
    for (const LitRef<CLitModifiable>& object : keyframer.GetAnimatedObjects()) {
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(object.get());
        if (!group || !group->IsSpecialActor() || group->IsCameraActor()) continue;
        for (const QStringView name : {u"Actor.Alpha", u"CuttingPlane.Enable"}) {
            CLitTrack* const track = object->GetTrack(CLitPropIDServer::Instance().GetID(name));
            if (track && !track->IsEmpty() && !track->GetOrigin() && !track->GetOnlyValue())
                appearances.push_back(track);
        }
    }
    return appearances;
}

void LitReturnAppearances(CLitKeyframer& keyframer, std::vector<LitRef<CLitTrack>> appearances,
                          std::uint32_t formerRate) {
    DropAnimated(appearances);
    for (const LitRef<CLitTrack>& track : appearances) {
        if (keyframer.GetFPS() != formerRate)
            ScaleTimes(*track, double(keyframer.GetFPS()) / formerRate);
        EndAt(*track, keyframer.GetEnd());
    }
    Attach(keyframer, appearances);
}
