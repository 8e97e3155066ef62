/*
 * Loads a file's animation in place of the present one and carries over what people have set on
 * things that don't move. Edits aren't marked as such: they are the constant values that differ
 * from those noted when the present animation was opened. They are listed before loading and put
 * back afterwards, where the new animation has no track of its own. In between, the new constant
 * values are noted for the next time.
 */
#include "engine/animation/scenario/LitOpenAnimation.h"

#include "engine/animation/LitKeyOwner.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewportManager.h"

#include <algorithm>

namespace {

/// The one value that the track gives its owner at all times. Null if that changes or is the one at
/// rest, and for what comes from a scenario that others play, too.
CLitProperty* GetOnlyValue(CLitTrack& track) {
    // With a first key after frame 0 the object is at rest until then, so the key's value isn't
    // the only one.
    if (track.IsEmpty() || track.GetFirstKeyTime() > 0 || track.GetOrigin()) return nullptr;
    std::vector<std::pair<std::int32_t, std::int32_t>> changes;
    track.AppendChanges(changes);
    return changes.empty() ? track.GetKeyMap()->GetValueAt(0) : nullptr;
}

std::vector<LitRef<CLitTrack>> ListStillTracks(const CLitKeyframer& keyframer) {
    std::vector<LitRef<CLitTrack>> tracks;
    for (const LitRef<CLitModifiable>& object : keyframer.GetAnimatedObjects()) {
        const auto* const owner = dynamic_cast<const CLitIKeyOwner*>(object.get());
        // The animation leads the camera.
        if (owner && owner->GetKeyOwnerKind() == LIT_KEYS_OF_NAVIGATORS) continue;
        for (const auto& [id, track] : object->GetTracks())
            if (GetOnlyValue(*track)) tracks.push_back(track);
    }
    return tracks;
}

/// People's edits are kept as keys, too.
std::vector<LitRef<CLitTrack>> ListEdited(const CLitKeyframer& keyframer,
                                          const CLitScenario& present) {
    std::vector<LitRef<CLitTrack>> tracks = ListStillTracks(keyframer);
    // A constant value counts as brought by the animation only if it was noted for the same object
    // and property and is still equal. If an opacity of 0.5 was noted, 0.5 is dropped here and 0.8
    // is kept, as is a value that was never noted.
    std::erase_if(tracks, [&present](const LitRef<CLitTrack>& track) {
        const auto brought =
            present.m_stillValues.find({track->GetOwner(), track->GetPropertyId()});
        return brought != present.m_stillValues.end() &&
               brought->second->IsEqual(GetOnlyValue(*track));
    });
    return tracks;
}

void ReturnEdited(CLitKeyframer& keyframer, std::vector<LitRef<CLitTrack>> tracks) {
    // What the animation says itself holds.
    std::erase_if(tracks, [](const LitRef<CLitTrack>& track) {
        const CLitModifiable* const owner = track->GetOwner();
        return !owner || owner->GetTrack(track->GetPropertyId());
    });
    std::vector<CLitTrack*> changed;
    for (const LitRef<CLitTrack>& track : tracks) {
        // Later keys would make the animation longer.
        const auto keys = LitMake<CLitKeyMap>();
        // A track with the same value at 0 and 500 is left with the key at 0.
        keys->AddKeyValue(0, track->GetKeyMap()->GetValueAt(0));
        track->SetKeyMap(keys);
        changed.push_back(track.get());
    }
    // Observers are told after the tracks are attached, so that they find them in place.
    keyframer.AttachTracks(tracks);
    keyframer.Send(&CLitIObsKeyframer::OnTracksChanged, &keyframer, changed);
}

} // namespace

bool LitOpenAnimation(CLitVornic& core, const QString& path) {
    CLitScenarioManager* const scenarios = core.GetScenarioManager();
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!scenarios || !keyframer) return false;
    CLitViewportManager* const viewports = core.GetViewportManager();
    if (viewports) viewports->PushRedrawLockAll(true);
    // This has to come before loading, while the present tracks and the noted values still belong
    // together. The references keep the tracks alive until ReturnEdited.
    const std::vector<LitRef<CLitTrack>> edited =
        ListEdited(*keyframer, scenarios->GetRootScenario());
    const bool isRead = scenarios->LoadScenario(path);
    if (isRead) {
        // Asked for anew, as loading can replace the root scenario.
        CLitScenario& scenario = scenarios->GetRootScenario();
        // Noted before the edits return. Otherwise they would pass for values of this file, and be
        // dropped when the next one is opened. The copies stay as they are when the values in the
        // tracks are edited later.
        for (const LitRef<CLitTrack>& track : ListStillTracks(*keyframer))
            scenario.m_stillValues[{track->GetOwner(), track->GetPropertyId()}] =
                LitClone(*GetOnlyValue(*track));
        ReturnEdited(*keyframer, edited);
        keyframer->StayWithinAnimation();
        // Former steps mean keys that are gone.
        if (CLitCommandManager* const commands = core.GetCommandManager()) commands->ClearHistory();
    }
    // Also after a failed read, to match the push above.
    if (viewports) viewports->PopRedrawLockAll();
    core.RedrawAll();
    return isRead;
}
