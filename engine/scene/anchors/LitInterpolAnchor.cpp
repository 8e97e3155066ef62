/*
 * Computes an anchor's value at a time between keys, on a linear, Bezier or cubic way. Each
 * Interpolate looks up the keys around the time and returns the single value when the time isn't
 * between two. If IsWayBetween finds no way, the earlier value is held until the next key.
 * Otherwise the frames are blended, and the result keeps the owner and attributes of the earlier
 * key.
 */
#include "engine/scene/anchors/LitInterpolAnchor.h"

#include "engine/animation/LitFrameBlend.h"
#include "engine/animation/LitKeyInterval.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitDraw.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyGroup.h"

#include <algorithm>
#include <array>
#include <optional>

namespace {

// Null when the key has no value or one of another type; the interpolators then return null.
const CLitPropAnchor* valueOf(const CLitKey& key) {
    return dynamic_cast<const CLitPropAnchor*>(key.GetValue());
}

std::optional<bool> IsOnScreen(const CLitPropAnchor& value) {
    // An owner that is a group decides by itself. Without one, the answer is what the value says,
    // and an empty result means that it isn't known.
    const auto* const owner = dynamic_cast<const CLitKAssyGroup*>(value.GetValue().GetOwner());
    return owner ? owner->Is2dOverlay() : value.IsOnScreen();
}

/// Whether there is a way from one to the other. Places on the screen are fractions of a panel, or
/// of the view: they have nothing to do with the world, nor with those of another panel.
bool IsWayBetween(const CLitPropAnchor& a, const CLitPropAnchor& b) {
    const std::optional<bool> first = IsOnScreen(a), second = IsOnScreen(b);
    // What isn't known doesn't stand in the way.
    if (!first || !second) return true;
    // Two places in the world always have a way between them. Two on the screen need the same
    // owner, and two null owners count as the same.
    return first == second && (!*first || a.GetValue().GetOwner() == b.GetValue().GetOwner());
}

/// The earlier one. While the parts of both are missing, it goes along from place to place.
CLitAnchor3D MakeAnchor(const CLitAnchor3D& earlier, const CLitAnchor3D& later, float u) {
    CLitAnchor3D anchor(earlier);
    const CLitFrame *const from = earlier.FindOwnerFrame(), *const to = later.FindOwnerFrame();
    // The blended place is used only while both owners are missing, with known and different
    // frames. In other cases the copy keeps the earlier anchor's own place.
    if (from && to && *from != *to && LacksOwner(earlier) && LacksOwner(later))
        anchor.SetOwnerHandle(earlier.GetOwnerHandle(),
                              LitMake<CLitFrame>(LerpFrame(*from, *to, u)));
    return anchor;
}

} // namespace

// The frame is in the world. MakeAnchor settles the owner first, because SetWorldFrame converts
// the frame by it.
LitRef<CLitProperty> CLitInterpolAnchor::MakeValue(const CLitPropAnchor& earlier,
                                                   const CLitPropAnchor& later, float u,
                                                   const CLitFrame& frame) {
    CLitAnchor3D anchor = MakeAnchor(earlier.GetValue(), later.GetValue(), u);
    anchor.SetWorldFrame(frame);
    LitRef<CLitPropAnchor> value = LitClone(earlier);
    value->SetValue(anchor);
    return value;
}

CLitInterpolLinearAnchor* CLitInterpolLinearAnchor::Clone() const {
    return new CLitInterpolLinearAnchor(*this);
}

LitRef<CLitProperty> CLitInterpolLinearAnchor::Interpolate(float time) {
    const LitKeyInterval interval(GetKeyMap(), time, false);
    if (!interval.IsBetween()) {
        const CLitProperty* value = interval.GetSingleValue();
        // A copy, so that the caller doesn't get the key's own value.
        return value ? LitClone(*value) : nullptr;
    }
    const CLitKey &earlier = interval.GetFrom(), &later = interval.GetTo();
    const CLitPropAnchor *from = valueOf(earlier), *to = valueOf(later);
    if (!from || !to) return nullptr;
    if (!IsWayBetween(*from, *to)) return LitClone(*from);
    const auto start = float(earlier.GetTime()), end = float(later.GetTime());
    // With keys at 10 and 30, time 15 gives u = 5 / 20 = 0.25.
    const float u = (time - start) / (end - start);
    const CLitAnchor3D &first = from->GetValue(), &last = to->GetValue();
    // Frames of different owners can only be compared in the world. With a common owner the local
    // frames are blended below, so the anchor follows the owner's own movement.
    if (first.GetOwner() != last.GetOwner())
        return MakeValue(*from, *to, u, LerpFrame(first.GetWorldFrame(), last.GetWorldFrame(), u));
    CLitAnchor3D anchor = MakeAnchor(first, last, u);
    // The cast assigns the frame alone and leaves the owner and attributes that MakeAnchor set.
    static_cast<CLitFrame&>(anchor) = LerpFrame(first, last, u);
    LitRef<CLitPropAnchor> value = LitClone(*from);
    value->SetValue(anchor);
    return value;
}

CLitInterpolBezierAnchor* CLitInterpolBezierAnchor::Clone() const {
    return new CLitInterpolBezierAnchor(*this);
}

LitRef<CLitProperty> CLitInterpolBezierAnchor::Interpolate(float time) {
    const LitKeyInterval interval(GetKeyMap(), time);
    if (!interval.IsBetween()) return interval.GetSingleValue();
    const CLitKey &earlier = interval.GetFrom(), &later = interval.GetTo();
    const CLitPropAnchor *from = valueOf(earlier), *to = valueOf(later);
    if (!from || !to) return nullptr;
    if (!IsWayBetween(*from, *to)) return LitClone(*from);
    const float u = GetParam(time, float(earlier.GetTime()), float(later.GetTime()));
    // The blend runs in world coordinates even when both keys share an owner; MakeValue converts
    // the result back.
    return MakeValue(
        *from, *to, u,
        BezierFrame(from->GetValue().GetWorldFrame(), to->GetValue().GetWorldFrame(), u));
}

CLitInterpolCubicAnchor* CLitInterpolCubicAnchor::Clone() const {
    return new CLitInterpolCubicAnchor(*this);
}

LitRef<CLitProperty> CLitInterpolCubicAnchor::Interpolate(float time) {
    const LitKeyInterval interval(GetKeyMap(), time);
    if (!interval.IsBetween()) return interval.GetSingleValue();
    std::array<const CLitPropAnchor*, 4> values{
        valueOf(interval.GetBefore()), valueOf(interval.GetFrom()), valueOf(interval.GetTo()),
        valueOf(interval.GetAfter())};
    if (std::ranges::find(values, nullptr) != values.end()) return nullptr;
    if (!IsWayBetween(*values[1], *values[2])) return LitClone(*values[1]);
    // An outer key without a way to its neighbour is replaced by that neighbour. If key 0 is on
    // the screen and the others are in the world, the path runs through keys 1, 1, 2 and 3.
    for (const auto& [outer, nearer] : {std::pair(0, 1), {3, 2}})
        if (!IsWayBetween(*values[outer], *values[nearer])) values[outer] = values[nearer];
    // The path holds pointers into this array, so it has to live until CubicFrame is done.
    std::array<CLitFrame, 4> frames;
    LitFramePath path{{}, interval.GetTimes()};
    for (int i = 0; i < 4; ++i) {
        frames[i] = values[i]->GetValue().GetWorldFrame();
        path.m_frames[i] = &frames[i];
    }
    // The parameter runs between the two inner keys; the outer ones enter only through the path.
    const float u = GetParam(time, path.m_times[1], path.m_times[2]);
    return MakeValue(*values[1], *values[2], u, CubicFrame(path, u));
}
