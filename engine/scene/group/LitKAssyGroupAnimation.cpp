/*
 * Ties the group's location to its animation track: the interpolation mode picks the interpolator
 * between the keys, and the time function is set on it as its mode. Both numbers are kept in the
 * group, so they hold without a track, and CreateInterpolator uses them when one is asked for. The
 * setters, bound to modifiers that carry the current value, also bring an existing track in line
 * at once. When time moves, ApplyTimeChange runs over the group's tracks, not just the location's.
 */
#include "engine/animation/LitInterpolator.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"

namespace {

enum InterpolationMode : std::int32_t { STRAIGHT = 0, BEZIER = 2, CUBIC = 4, FOLLOWING_TARGET = 5 };

LitRef<CLitInterpolator> MakeInterpolator(std::int32_t mode, std::int32_t timeFunction) {
    LitRef<CLitInterpolator> interpolator = LitInterpolators<CLitPropLocation>::Create(mode);
    if (interpolator) interpolator->SetMode(timeFunction);
    return interpolator;
}

} // namespace

LitRef<CLitInterpolator> CLitKAssyGroup::CreateInterpolator(std::int32_t id) {
    if (id != GetLocationId()) return nullptr;
    // A stored mode outside this list, such as 3, gives a straight path here, while the stored
    // number stays as it is.
    const bool known = m_nInterpolationMode == BEZIER || m_nInterpolationMode == CUBIC ||
                       m_nInterpolationMode == FOLLOWING_TARGET;
    return MakeInterpolator(known ? m_nInterpolationMode : STRAIGHT, m_nTimeFunction);
}

void CLitKAssyGroup::SetInterpolationMode(CLitPropEnum* property) {
    if (!property || std::int32_t(property->GetValue()) == m_nInterpolationMode) return;
    StoreInterpolationMode(std::int32_t(property->GetValue()));
    CLitTrack* const track = GetTrack(GetLocationId());
    if (track) {
        // Unknown modes become paths that the user can bend.
        const bool known = m_nInterpolationMode == STRAIGHT || m_nInterpolationMode == CUBIC ||
                           m_nInterpolationMode == FOLLOWING_TARGET;
        // The new interpolator replaces the old one, so the time function has to be handed over
        // again or it would be lost.
        track->SetInterpolator(
            MakeInterpolator(known ? m_nInterpolationMode : BEZIER, m_nTimeFunction));
    }
    Send(&CLitIObsActor::OnInterpolationModeChanged, this, property);
    // A view that is shown has the group where it wants it.
    const bool isAnimated = m_pVornic && !m_pVornic->GetViewOfAnimation();
    const CLitKKeyframer* const keyframer = isAnimated ? m_pVornic->GetKeyframer() : nullptr;
    // The new curve may put the group elsewhere at the same moment, so the location is evaluated
    // again at the current time. The -1 takes the place of an earlier time, as in ApplyTimeChange.
    if (track && keyframer) track->Evaluate(-1, keyframer->GetTime());
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeInterpolationModeModifier() {
    // Built once, at the first call, and shared by all groups. What depends on a single group must
    // go on the clone.
    static const LitRef<CLitPropEnum> s_prototype = [] {
        const auto property = LitMake<CLitPropEnum>(u"Actor.Interpolator.Location");
        property->SetLabelId(11062);
        property->SetAnimatable(false);
        property->SetGroup(8);
        property->SetOrder(15);
        property->AddItemById(STRAIGHT, 11197, 0);
        property->AddItemById(CUBIC, 11699, 2);
        return property;
    }();
    const auto property = LitClone(*s_prototype);
    // Only documents bring the handles that it needs.
    if (m_nInterpolationMode == BEZIER) property->AddItemById(BEZIER, 11281, 1);
    property->SetValue(std::uint32_t(m_nInterpolationMode));
    return LitBind<&CLitKAssyGroup::SetInterpolationMode>(this, property);
}

void CLitKAssyGroup::SetTimeFunction(CLitPropEnum* property) {
    if (!property || std::int32_t(property->GetValue()) == m_nTimeFunction) return;
    m_nTimeFunction = std::int32_t(property->GetValue());
    CLitTrack* const track = GetTrack(GetLocationId());
    if (!track) return;
    // The interpolator stays and only changes its mode; the location isn't evaluated again here.
    if (CLitInterpolator* interpolator = track->GetInterpolator())
        interpolator->SetMode(m_nTimeFunction);
}

LitRef<CLitIModifier> CLitKAssyGroup::MakeTimeFunctionModifier() {
    static const LitRef<CLitPropEnum> s_prototype = [] {
        const auto property = LitMake<CLitPropEnum>(u"Actor.Time.Func");
        property->SetLabelId(11151);
        property->SetAnimatable(false);
        property->SetGroup(8);
        property->SetOrder(15);
        property->AddItemById(0, 11197, 0);
        property->AddItemById(1, 11279, 1);
        return property;
    }();
    const auto property = LitClone(*s_prototype);
    property->SetValue(std::uint32_t(m_nTimeFunction));
    return LitBind<&CLitKAssyGroup::SetTimeFunction>(this, property);
}

// A negative start means that there is no earlier time to build on. If alpha reaches 0 on a step
// from 2 to 3, the tracks visited after it rest, except the location's; on a step from -1 to 3
// they still run.
void CLitKAssyGroup::ApplyTimeChange(float from, float to) {
    if (!m_pVornic || from == to) return;
    const CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    // What isn't seen only moves while the animation plays, along with what is fastened to it.
    bool onlyMoves = keyframer && keyframer->IsRunning() && GetVisibilityMode() == LIT_INVISIBLE;
    static const std::int32_t s_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    // Kept to notice when the alpha track changes the opacity. If that goes from 0 to 128, the
    // tracks visited after it get -1 instead of the start time, as they can't build on steps they
    // missed.
    const std::uint8_t alpha = GetAlpha();
    // The next track is looked up by id because Evaluate may erase the current entry and leave its
    // iterator invalid. With ids 3, 7 and 9, upper_bound(3) still finds 7 after 3 is gone.
    for (auto next = GetTracks().begin(); next != GetTracks().end();) {
        // A setter may take its own track away.
        const auto [id, track] = *next;
        // The others have rested while the group was transparent.
        if (!onlyMoves || id == GetLocationId())
            track->Evaluate(GetAlpha() == alpha ? from : -1, to);
        // Only while playing: an edit or an undo may make the group opaque at any other time.
        if (id == s_nAlpha && GetAlpha() == 0 && from >= 0) onlyMoves = true;
        next = GetTracks().upper_bound(id);
    }
}
