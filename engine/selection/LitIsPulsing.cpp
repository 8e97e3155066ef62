/*
 * Tells whether an actor is in the selection manager's list of pulsing actors, and whether its
 * pulse is on at the present time. The second answer comes from the pulse mode and the track, not
 * from the list, so the two can differ.
 */
#include "engine/selection/LitIsPulsing.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

bool LitIsPulsing(const CLitActor& actor) {
    const CLitVornic* const core = actor.GetPulseMode() ? actor.GetVornic() : nullptr;
    CLitKSelectionManager* const selections = core ? core->GetSelectionManager() : nullptr;
    return selections &&
           std::ranges::any_of(selections->GetPulsingActors().GetActors(),
                               [&actor](const auto& other) { return other.get() == &actor; });
}

bool LitIsToPulse(const CLitActor& actor) {
    static const std::int32_t s_nPulse = CLitPropIDServer::Instance().GetID(u"Actor.Pulse");
    if (!actor.GetPulseMode()) return false;
    const CLitVornic* const core = actor.GetVornic();
    const CLitKKeyframer* const keyframer = core ? core->GetKeyframer() : nullptr;
    const CLitTrack* const track = actor.GetTrack(s_nPulse);
    // Where there are no keys to go by, the pulse mode alone decides. The cast drops fractions: at
    // time 12.7 the key at 12 is asked for.
    return !track || !keyframer || !core->IsAnimationMode() || !track->GetKeyMap() ||
           track->GetKeyMap()->HasKey(std::int32_t(keyframer->GetTime()));
}
