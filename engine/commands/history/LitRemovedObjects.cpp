/*
 * Records what removing objects takes away with them and puts it back when they return. Remove
 * notes the tracks, the selection and the blinking before it notifies the scene manager's
 * observers, and afterwards keeps only the tracks that were really lost. If there are any,
 * ShortenAnimation deals with the time. Return relies on the state of the latest Remove and uses
 * it up, so a second Return finds nothing to restore.
 */
#include "engine/commands/history/LitRemovedObjects.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCuttingTimes.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/selection/LitKSelectionManager.h"

LitRemovedObjects::LitRemovedObjects() = default;

LitRemovedObjects::~LitRemovedObjects() = default;

void LitRemovedObjects::Remove(CLitVornic& core, const std::vector<CLitActor*>& actors,
                               const std::set<CLitKAssyGroup*>& groups) {
    m_tracks.clear();
    m_selected = nullptr;
    m_stilled.clear();
    // Actors that have a pulse mode but don't pulse now; Return takes them out of the pulsing ones
    // again.
    for (CLitActor* const actor : actors)
        if (actor->GetPulseMode() && !LitIsPulsing(*actor)) m_stilled.emplace_back(actor);
    const CLitKKeyframer* const keyframer = core.GetKeyframer();
    // Read before anyone is notified, since losing tracks can move the end.
    const std::int32_t end = keyframer ? keyframer->GetEnd() : 0;
    // What isn't in the tree, such as a texture, may go with a group.
    const auto mayGo = [&groups](const CLitModifiable& object, bool others) {
        auto* const node = dynamic_cast<CLitAssyNode*>(const_cast<CLitModifiable*>(&object));
        return node ? groups.contains(node->AsKGroup()) : others;
    };
    if (keyframer)
        for (const LitRef<CLitModifiable>& object : keyframer->GetAnimatedObjects())
            if (mayGo(*object, true))
                for (const auto& [id, track] : object->GetTracks())
                    m_tracks.emplace_back(object, track);
    // One selected object that goes is enough to copy the whole selection, because Return sets it
    // as a whole. Objects outside the tree don't count here.
    if (const CLitKSelectionManager* const manager = core.GetSelectionManager()) {
        const CLitSelection::ObjectSet& selected = manager->GetSelection()->GetObjects();
        if (std::ranges::any_of(selected,
                                [&](const auto& object) { return mayGo(*object, false); }))
            m_selected = LitMake<CLitSelection>(*manager->GetSelection());
    }
    LeaveCuttingPlanes(core, actors);
    LitReturnReplacedPlanes(core, actors);

    CLitSceneManager* const scene = core.GetSceneManager();
    scene->Send(&CLitIObsSceneManager::OnActorsRemoved, scene, actors, groups);
    // The notification decides what was lost: an object that still has the very same track keeps
    // it, and its entry goes.
    std::erase_if(m_tracks, [](const auto& entry) {
        return entry.first->GetTrack(entry.second->GetPropertyId()) == entry.second.get();
    });
    if (!m_tracks.empty()) ShortenAnimation(core, end);
}

void LitRemovedObjects::ShortenAnimation(CLitVornic& core, std::int32_t formerEnd) {
    // Called only with tracks recorded, which takes a keyframer, so there is one.
    CLitKKeyframer& keyframer = *core.GetKeyframer();
    const float time = keyframer.GetTime();
    const CLitCommandManager* const commands = core.GetCommandManager();
    // Steps of the animation are still there when nothing moves any more.
    const bool isAtStep = time <= float(keyframer.GetLastMarkerTime());
    // Who was behind the end before wants to be there, unless nothing is left, and an undo leads to
    // where it was.
    const bool wasWithin = time <= float(formerEnd) || keyframer.GetEnd() == 0;
    if (wasWithin && !isAtStep && !keyframer.IsRunning() && !(commands && commands->IsUndoing()))
        keyframer.StayWithinAnimation();
    // If the time was 80 and staying within a shorter animation makes it 50, this holds 80 and 50.
    // Return goes back to 80 only while the time is still 50, so a later move is respected.
    m_times = {time, keyframer.GetTime()};
    keyframer.Send(&CLitIObsKeyframer::OnTracksChanged, &keyframer, std::vector<CLitTrack*>());
}

void LitRemovedObjects::LeaveCuttingPlanes(CLitVornic& core,
                                           const std::vector<CLitActor*>& actors) {
    m_cut.clear();
    const CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    // With m_cut already cleared, the planes stay as they are and Return has nothing to add.
    if (loader && loader->IsActive() && !loader->IsExplicitRequest()) return;
    // A pair is noted only where RemoveActor answers true, so Return adds no actor to a plane that
    // wasn't limited to it.
    for (CLitActor* const special :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL))
        if (auto* const plane = dynamic_cast<LitIClipPlane*>(special))
            for (CLitActor* const actor : actors)
                if (plane->RemoveActor(actor)) m_cut.emplace_back(special, actor);
}

void LitRemovedObjects::Return(CLitVornic& core, CLitObject* sender) {
    for (const auto& [plane, actor] : std::exchange(m_cut, {}))
        dynamic_cast<LitIClipPlane&>(*plane).AddActor(actor.get());
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (keyframer && !m_tracks.empty()) {
        if (keyframer->GetTime() == m_times.second)
            keyframer->SetTimePos(m_times.first, sender, false);
        std::vector<LitRef<CLitTrack>> tracks;
        std::vector<CLitTrack*> changed;
        for (const auto& [object, track] : m_tracks) {
            tracks.push_back(track);
            changed.push_back(track.get());
        }
        keyframer->AttachTracks(tracks);
        keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, sender, changed);
    }
    CLitKSelectionManager* const manager = core.GetSelectionManager();
    for (const LitRef<CLitActor>& actor : std::exchange(m_stilled, {}))
        if (manager) manager->GetPulsingActors().Remove(actor.get());
    if (manager && m_selected) manager->SetSelection(*m_selected);
    m_tracks.clear();
    m_selected = nullptr;
}
