/*
 * Answers from the keyframes which actors change during the animation and at which frames the
 * camera needs a look. Tracks are first flattened into lists of frame and value, and the tests for
 * movement, fading and transparent textures work on those lists. Static actors are the candidates
 * left over once the animated ones are taken away.
 */
#include "engine/animation/LitAnimationQuery.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>
#include <iterator>

namespace {

template <class Property>
struct TrackValue {
    // The property is borrowed from the track or the object, so an entry must not outlive either
    // of them.
    std::int32_t frame;
    const Property* property;
};

/// The keys of a property by frame, led by its neutral value where frame 0 has none.
template <class Property>
std::vector<TrackValue<Property>> ListTrackValues(const CLitModifiable& object, QStringView key) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    const CLitTrack* const track = object.GetTrack(id);
    std::vector<TrackValue<Property>> values;
    if (!track || track->IsEmpty()) return values;
    const auto add = [&](std::int32_t frame, const CLitProperty* value) {
        // Values of another property type are skipped silently.
        if (const auto* const property = dynamic_cast<const Property*>(value))
            values.push_back({frame, property});
    };
    // A first key at frame 10 alone thus yields two values, the neutral one at 0 and the key, and
    // a change between them is noticed.
    if (track->GetFirstKeyTime() != 0) add(0, object.GetNeutralProperty(id));
    for (const auto& [frame, held] : track->GetKeyMap()->GetKeys())
        add(frame, held->GetValue());
    return values;
}

bool AreAtSamePlace(const TrackValue<CLitPropLocation>& a, const TrackValue<CLitPropLocation>& b) {
    return a.property->GetValue().GetFrame().IsNear(b.property->GetValue().GetFrame());
}

bool MovesInAnimation(const CLitModifiable& object) {
    // Comparing with the first place is enough: if all equal it, nothing moves. An empty list
    // never reaches front().
    const auto places = ListTrackValues<CLitPropLocation>(object, u"Actor.Location");
    return std::ranges::any_of(
        places, [&](const auto& place) { return !AreAtSamePlace(place, places.front()); });
}

bool FadesInAnimation(const CLitModifiable& object) {
    const auto alphas = ListTrackValues<CLitPropUChar>(object, u"Actor.Alpha");
    // Needs two values, but not different ones: two keys of 128 count as well, while a single key
    // at frame 0 doesn't.
    return alphas.size() > 1 && std::ranges::any_of(alphas, [](const auto& alpha) {
               return alpha.property->GetValue() != 255;
           });
}

bool GetsTransparentTextures(const CLitModifiable& object) {
    // Only the first value of the switch decides, whereas a texture path may turn up at any key.
    const auto switches = ListTrackValues<CLitProp<bool>>(object, u"Texture.Transparency");
    return !switches.empty() && switches.front().property->GetValue() &&
           std::ranges::any_of(
               ListTrackValues<CLitPropPath>(object, u"Texture.Map.Path"),
               [](const auto& path) { return !path.property->GetValue().isEmpty(); });
}

} // namespace

void CLitAnimationQuery::CollectAnimated(Actors& animated) const {
    const CLitKKeyframer* const keyframer = m_core.GetKeyframer();
    if (!keyframer) return;
    for (const auto& object : keyframer->GetAnimatedObjects()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(&*object);
        if (!group || group->GetVisibilityMode() != LIT_MODE_SHOWN) continue;
        if (!MovesInAnimation(*group) && !FadesInAnimation(*group) &&
            !GetsTransparentTextures(*group))
            continue;
        std::vector<CLitActor*> branch;
        CollectBranchActors(group, branch, true);
        // One candidate in the branch brings in the whole branch, so the result can hold actors
        // that aren't candidates.
        if (std::ranges::any_of(branch,
                                [&](CLitActor* actor) { return m_setCandidates.contains(actor); }))
            animated.insert(branch.begin(), branch.end());
    }
}

void CLitAnimationQuery::CollectStatic(Actors& still) const {
    Actors animated;
    CollectAnimated(animated);
    // Needs both sets in the same sort order. Without a keyframer nothing is animated and every
    // candidate is still. Results are added to what the caller's set already holds.
    std::ranges::set_difference(m_setCandidates, animated, std::inserter(still, still.end()));
}

void CLitAnimationQuery::GetCameraFrames(std::vector<std::int32_t>& frames) const {
    const CLitViewport* const viewport = m_core.GetCurrentViewport();
    if (!viewport || !viewport->GetNavigator() || !m_core.GetKeyframer()) return;
    const auto places =
        ListTrackValues<CLitPropLocation>(*viewport->GetNavigator(), u"Actor.Location");
    // Adds the start even if the camera never moves; with a step of 6 these are frames 0 and 6.
    if (!places.empty()) AddFrameSteps(frames, 0, 0);
    for (std::size_t i = 1; i < places.size(); ++i)
        if (!AreAtSamePlace(places[i - 1], places[i]))
            AddFrameSteps(frames, places[i - 1].frame, places[i].frame);
}

void CLitAnimationQuery::AddFrameSteps(std::vector<std::int32_t>& frames, std::int32_t first,
                                       std::int32_t last) const {
    // A quarter of a second, but at least one frame, since a step of zero would never end the
    // loop.
    const std::int64_t step = std::max<std::int64_t>(m_core.GetKeyframer()->GetFPS() / 4, 1);
    // Runs one step beyond the last frame so that the end of the span is covered: 10 to 20 at 24
    // frames per second gives 10, 16 and 22. The 64-bit arithmetic keeps frames near the 32-bit
    // limit from overflowing.
    const std::int64_t end =
        std::min<std::int64_t>(last + step, std::numeric_limits<std::int32_t>::max());
    for (std::int64_t frame = first; frame <= end; frame += step)
        frames.push_back(std::int32_t(frame));
}
