/*
 * Tells what people have set on objects from the animation proper, and carries it over to another
 * animation. Constant values go through LitListOwnLook and LitReturnOwnLook, changing ones through
 * LitListAppearances and LitReturnAppearances. The lists are taken from the keyframer while the
 * former animation is there, and returned once the new one is. Both returns drop what the new
 * animation has a track for, shorten or shift the remaining keys to fit, and attach the tracks.
 */
#include "engine/animation/scenario/LitOwnLook.h"

#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitKeyOwner.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/views/LitSamePlace.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <array>

static bool IsNavigator(const CLitModifiable& object) {
    const auto* const owner = dynamic_cast<const CLitIKeyOwner*>(&object);
    return owner && owner->GetKeyOwnerKind() == LIT_KEYS_OF_NAVIGATORS;
}

static bool IsCamera(const CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group && group->IsCameraActor();
}

/// The animation leads navigators, and cameras that move: these go on looking at the same point, or
/// from the same one.
static bool IsLed(const CLitModifiable& object) {
    // One track without a single value is enough for a camera to be led. A camera with constant
    // tracks only isn't, so its place can be kept like that of other objects.
    const auto isMoving = [](const auto& entry) { return !entry.second->GetOnlyValue(); };
    return IsNavigator(object) ||
           (IsCamera(object) && std::ranges::any_of(object.GetTracks(), isMoving));
}

bool LitIsLook(const CLitModifiable& object, const CLitProperty& value) {
    return !LitIsPlace(value) && !IsNavigator(object) && !IsCamera(object);
}

bool LitIsLook(const CLitTrack& track) {
    // The first key's value stands for the whole track, as only its kind matters. The check for an
    // empty track has to come first, since there would be no first key.
    return !track.IsEmpty() && track.GetOwner() &&
           LitIsLook(*track.GetOwner(), *track.GetKeyMap()->GetKeys().begin()->second->GetValue());
}

/// Labels have keys also for what nobody changes.
static bool ChangesLook(CLitTrack& track) {
    std::vector<std::pair<std::int32_t, std::int32_t>> changes;
    if (LitIsLook(track)) track.AppendChanges(changes);
    return !changes.empty();
}

bool LitIsOwnLook(CLitTrack& track) {
    // A constant value counts whatever it is, a place included. One that changes counts only if it
    // is a look, since changing places are the animation itself.
    return !track.IsOfAnimation() && (track.GetOnlyValue() || ChangesLook(track));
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
        // Keys one frame apart stay so, whatever the factor. At 0.5, keys at 99 and 100 go to 49
        // and 50, while plain rounding would put both at 50; at 2 they go to 199 and 200 instead
        // of spreading over two frames.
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
    // The value reached right before the end is fixed, so that the rest of the change takes a
    // single frame. With an end at 100, keys at 50 and 150 become keys at 50, 99 and 100. With an
    // end at 0 there is no frame before it, and just the last value is left.
    if (end > 0) keys->AddKeyValue(end - 1, track.GetValueAt(float(end - 1)));
    keys->AddKeyValue(end, former.GetValueAt(former.GetLastTime()));
    track.SetKeyMap(keys);
}

std::vector<LitRef<CLitTrack>> LitListOwnLook(const CLitKeyframer& keyframer) {
    std::vector<LitRef<CLitTrack>> look;
    for (const LitRef<CLitModifiable>& object : keyframer.GetAnimatedObjects()) {
        // This leaves out the whole object, its constant tracks too.
        if (IsLed(*object)) continue;
        for (const auto& [id, track] : object->GetTracks())
            // What comes from another scenario isn't the document's.
            if (!track->GetOrigin() && track->GetOnlyValue() && !track->IsOfAnimation())
                look.push_back(track);
    }
    return look;
}

void LitReturnOwnLook(CLitKeyframer& keyframer, std::vector<LitRef<CLitTrack>> look) {
    // Marks what the new animation has brought, before the look is attached. The returned tracks
    // are thus left unmarked, and LitListOwnLook finds them again next time. Appearances attached
    // before this call would be marked as well.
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

/// Also in documents that don't tell whose it is.
static bool IsAppearance(const CLitTrack& track) {
    static const std::array s_ids{CLitPropIDServer::Instance().GetID(u"Actor.Alpha"),
                                  CLitPropIDServer::Instance().GetID(u"CuttingPlane.Enable")};
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(track.GetOwner());
    // Only these two properties of special actors count, and they do so even if the track is
    // marked as the animation's.
    return group && group->IsSpecialActor() && !group->IsCameraActor() &&
           std::ranges::count(s_ids, track.GetPropertyId()) > 0;
}

/// What was coloured or faded for steps in between ends with their animation.
static void KeepLastChange(CLitTrack& track) {
    std::vector<std::pair<std::int32_t, std::int32_t>> changes;
    track.AppendChanges(changes);
    const LitRef<CLitProperty> first = track.GetValueAt(0);
    // A single change is the last one already, and without a value at 0 there is nothing to go
    // back to.
    if (changes.size() < 2 || !first) return;
    const CLitKeyMap& former = *track.GetKeyMap();
    const auto& [start, end] = changes.back();
    const auto keys = LitMake<CLitKeyMap>();
    keys->AddKeyValue(0, former.GetValueAt(0));
    // The first value is held until the last change starts. With changes from 99 to 100 and from
    // 199 to 200, the keys are 0 and 199 with the first value, and 200 with the last; what was
    // shown in between is gone.
    keys->AddKeyValue(start, LitClone(*first));
    keys->AddKeyValue(end, former.GetValueAt(former.GetLastTime()));
    track.SetKeyMap(keys);
}

std::vector<LitRef<CLitTrack>> LitListAppearances(const CLitKeyframer& keyframer) {
    std::vector<LitRef<CLitTrack>> appearances;
    for (const LitRef<CLitModifiable>& object : keyframer.GetAnimatedObjects())
        for (const auto& [id, track] : object->GetTracks())
            if (!track->IsEmpty() && !track->GetOrigin() && !track->GetOnlyValue() &&
                (IsAppearance(*track) || LitIsOwnLook(*track)))
                appearances.push_back(track);
    return appearances;
}

void LitReturnAppearances(CLitKeyframer& keyframer, std::vector<LitRef<CLitTrack>> appearances,
                          std::uint32_t formerRate) {
    DropAnimated(appearances);
    for (const LitRef<CLitTrack>& track : appearances) {
        // The order matters: changes are picked in the former frames, then scaled, and only then
        // cut at the end, which is in new frames. At 25 frames a second before and 50 now, a key
        // at 250 goes to 500 first. The former rate is a divisor and must be above zero.
        if (!IsAppearance(*track)) KeepLastChange(*track);
        if (keyframer.GetFPS() != formerRate)
            ScaleTimes(*track, double(keyframer.GetFPS()) / formerRate);
        // The end is read before anything is attached, so it is that of the new animation alone.
        EndAt(*track, keyframer.GetEnd());
    }
    Attach(keyframer, appearances);
}
