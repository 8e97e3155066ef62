/*
 * Computes the frame or location of an animated object at a given time from the keys around it.
 * Each Interpolate finds its interval, returns the single value when the time isn't between two
 * keys, and otherwise blends the key values and packs the result into a clone of the earlier one.
 * For locations the pivot is blended too, and the modes differ in how the object depends on it.
 * PivotFollower serves the modes where the object is carried rigidly. An initializer registers the
 * interpolators by property type.
 */
#include "engine/animation/LitInterpolLocation.h"

#include "engine/animation/LitFrameBlend.h"
#include "engine/animation/LitKeyInterval.h"
#include "engine/geometry/math/LitPropFrame.h"

#include <array>

namespace {

// Null if the key holds another type of property or none; the interpolators then answer null.
template <class Property>
const Property* valueOf(const CLitKey& key) {
    return dynamic_cast<const Property*>(key.GetValue());
}

/// A missing pivot stands where the object does.
CLitFrame pivotOf(const CLitLocation& location) {
    const CLitFrame* pivot = location.FindAttachedFrame();
    return pivot ? *pivot : location.GetFrame().CopyWithoutScale();
}

bool hasPivot(const CLitLocation& location) { return location.FindAttachedFrame(); }

CLitFrame placed(const CLitFrame& frame, const sglMatrixf& matrix) {
    CLitFrame moved(frame);
    moved.ApplyMatrix(matrix);
    return moved;
}

/// The frame as seen from another one.
CLitFrame relativeTo(const CLitFrame& frame, const CLitFrame& base) {
    return placed(frame, base.GetInverseMatrix());
}

LitRef<CLitProperty> makeValue(const CLitPropLocation& earlier, const CLitFrame& frame,
                               const CLitFrame* pivot) {
    // Working on a clone leaves the key untouched. The location is built anew, with flag and
    // mirrored axes from the earlier key; without a pivot passed in, none is attached.
    LitRef<CLitPropLocation> value = LitClone(earlier);
    CLitLocation location;
    location.SetFlag(earlier.GetValue().GetFlag());
    location.SetMirroredAxes(earlier.GetValue().GetMirroredAxes());
    location.SetFrame(frame, false);
    if (pivot) location.SetAttachedFrameCopy(*pivot);
    value->SetValue(location);
    return value;
}

/// An object that follows its pivot rigidly, as the later key holds it. The keys must outlive it.
class PivotFollower {
public:
    PivotFollower(const CLitLocation& from, const CLitLocation& to)
        : m_first(from.GetFrame()),
          m_last(to.GetFrame()),
          m_pivot(pivotOf(to)),
          m_from(m_first),
          m_to(m_last, m_from) {}

    /// Where the pivot would be if the object held it already at the earlier key.
    CLitFrame GetFirstPivot() const {
        // Moves the later pivot by the rigid step that leads from the later object back to the
        // earlier one. With the object going from x = 0 to x = 10 and the later pivot at 12, this
        // gives 2.
        return placed(m_pivot, m_from.GetRigid() * m_to.GetInverseRigid());
    }
    const CLitFrame& GetLastPivot() const { return m_pivot; }

    /// The object on its pivot, with the scale on its way.
    CLitFrame GetPlace(const CLitFrame& pivot, float u) const {
        // An object that stays put is returned exactly, without rounding from the matrices below.
        if (m_first == m_last) return m_last;
        sglMatrixf toPivot;
        InvertMatrix4x4(toPivot, m_pivot.GetMatrix());
        CLitFrame frame;
        // Read from the right: stretch the object, place it as in the later key, express that
        // relative to the later pivot, and put it on the current one. In the example above, a
        // pivot halfway at 7 puts the object at 5.
        frame.SetMatrix(pivot.GetMatrix() * toPivot * m_to.GetRigid() *
                        LerpStretch(m_from, m_to, u));
        return frame;
    }

private:
    const CLitFrame &m_first, &m_last;
    const CLitFrame m_pivot;
    // Initialized in order of declaration: m_to is split against m_from, so it has to come after
    // it.
    const LitPose m_from, m_to;
};

CLitInterpolator* makeForLocations(int type) {
    switch (type) {
    case LIT_INTERPOLATE_BEZIER:
        return new CLitInterpolBezierLocation;
    case LIT_INTERPOLATE_CUBIC:
        return new CLitInterpolCubicLocation;
    case LIT_INTERPOLATE_CUBIC_OTHER:
        return new CLitInterpolCubicFollowingTargetLocation;
    // Types without an interpolator of their own for locations are served by the linear one.
    default:
        return new CLitInterpolLinearLocation;
    }
}

// Initializing this constant does the registering, so it happens without an explicit call. Frames
// get the linear interpolator whatever type is asked for.
[[maybe_unused]] const bool s_bInstalled = [] {
    LitInterpolators<CLitPropLocation>::Install(makeForLocations);
    LitInterpolators<CLitPropFrame>::Install(
        [](int) -> CLitInterpolator* { return new CLitInterpolLinearFrame; });
    return true;
}();

} // namespace

CLitInterpolLinearFrame* CLitInterpolLinearFrame::Clone() const {
    return new CLitInterpolLinearFrame(*this);
}

LitRef<CLitProperty> CLitInterpolLinearFrame::Interpolate(float time) {
    const LitKeyInterval interval(GetKeyMap(), time);
    if (!interval.IsBetween()) return interval.GetSingleValue();
    const CLitKey &earlier = interval.GetFrom(), &later = interval.GetTo();
    const auto *from = valueOf<CLitPropFrame>(earlier), *to = valueOf<CLitPropFrame>(later);
    if (!from || !to) return nullptr;
    // The blend is written into a clone, so the earlier key keeps its value.
    LitRef<CLitPropFrame> value = LitClone(*from);
    value->SetValue(LerpFrame(from->GetValue(), to->GetValue(),
                              GetParam(time, float(earlier.GetTime()), float(later.GetTime()))));
    return value;
}

CLitInterpolLinearLocation* CLitInterpolLinearLocation::Clone() const {
    return new CLitInterpolLinearLocation(*this);
}

LitRef<CLitProperty> CLitInterpolLinearLocation::Interpolate(float time) {
    const LitKeyInterval interval(GetKeyMap(), time);
    if (!interval.IsBetween()) return interval.GetSingleValue();
    const CLitKey &earlier = interval.GetFrom(), &later = interval.GetTo();
    const auto *fromValue = valueOf<CLitPropLocation>(earlier),
               *toValue = valueOf<CLitPropLocation>(later);
    if (!fromValue || !toValue) return nullptr;
    const CLitLocation &from = fromValue->GetValue(), &to = toValue->GetValue();
    const float u = GetParam(time, float(earlier.GetTime()), float(later.GetTime()));
    // Without pivots all modes come to the same.
    if (!hasPivot(from) && !hasPivot(to))
        return makeValue(*fromValue, LerpFrame(from.GetFrame(), to.GetFrame(), u), nullptr);
    const bool moves = !(from.GetFrame() == to.GetFrame());

    // The earlier key's own pivot isn't read here: its place is derived from the later one, so
    // that the object keeps its hold on the pivot all the way.
    if (m_eLocationMode == RIGID) {
        const PivotFollower object(from, to);
        const CLitFrame pivot = LerpFrame(object.GetFirstPivot(), object.GetLastPivot(), u);
        return makeValue(*fromValue, object.GetPlace(pivot, u), &pivot);
    }
    const CLitFrame pivot = LerpFrame(pivotOf(from), pivotOf(to), u);
    // A still object stays where it is even in ORBIT mode, while its pivot may move.
    if (!moves) return makeValue(*fromValue, from.GetFrame(), &pivot);
    if (m_eLocationMode == INDEPENDENT)
        return makeValue(*fromValue, LerpFrame(from.GetFrame(), to.GetFrame(), u), &pivot);
    // Blending the place relative to the pivot keeps the distance. If the object stays 5 away
    // while a fixed pivot makes a quarter turn, it goes round on an arc; a straight line would
    // bring it within 3.54 halfway.
    const CLitFrame orbit = LerpFrame(relativeTo(from.GetFrame(), pivotOf(from)),
                                      relativeTo(to.GetFrame(), pivotOf(to)), u);
    return makeValue(*fromValue, placed(orbit, pivot.GetMatrix()), &pivot);
}

CLitInterpolBezierLocation* CLitInterpolBezierLocation::Clone() const {
    return new CLitInterpolBezierLocation(*this);
}

LitRef<CLitProperty> CLitInterpolBezierLocation::Interpolate(float time) {
    const LitKeyInterval interval(GetKeyMap(), time);
    if (!interval.IsBetween()) return interval.GetSingleValue();
    const CLitKey &earlier = interval.GetFrom(), &later = interval.GetTo();
    const auto *fromValue = valueOf<CLitPropLocation>(earlier),
               *toValue = valueOf<CLitPropLocation>(later);
    if (!fromValue || !toValue) return nullptr;
    const CLitLocation &from = fromValue->GetValue(), &to = toValue->GetValue();
    const float u = GetParam(time, float(earlier.GetTime()), float(later.GetTime()));
    const PivotFollower object(from, to);
    CLitFrame start = object.GetFirstPivot();
    // The start is a moved copy of the later pivot, so the leaving control point has to come from
    // the earlier key. The arriving one is the later pivot's own.
    start.SetRightCtrl(pivotOf(from).GetRightCtrl());
    const CLitFrame pivot = BezierFrame(start, object.GetLastPivot(), u);
    return makeValue(*fromValue, object.GetPlace(pivot, u), &pivot);
}

CLitInterpolCubicLocation* CLitInterpolCubicLocation::Clone() const {
    return new CLitInterpolCubicLocation(*this);
}

LitRef<CLitProperty> CLitInterpolCubicLocation::Interpolate(float time) {
    const LitKeyInterval interval(GetKeyMap(), time);
    if (!interval.IsBetween()) return interval.GetSingleValue();
    const std::array<const CLitPropLocation*, 4> values{
        valueOf<CLitPropLocation>(interval.GetBefore()),
        valueOf<CLitPropLocation>(interval.GetFrom()), valueOf<CLitPropLocation>(interval.GetTo()),
        valueOf<CLitPropLocation>(interval.GetAfter())};
    LitFramePath frames{{}, interval.GetTimes()}, pivots = frames;
    // Pivots are returned by value, so they are kept here for as long as the pointers in the path
    // refer to them.
    std::array<CLitFrame, 4> pivotFrames;
    for (int i = 0; i < 4; ++i) {
        // The outer two keys are needed as well: one unsuitable value among the four leaves no
        // result.
        if (!values[i]) return nullptr;
        frames.m_frames[i] = &values[i]->GetValue().GetFrame();
        pivotFrames[i] = pivotOf(values[i]->GetValue());
        pivots.m_frames[i] = &pivotFrames[i];
    }
    const float u = GetParam(time, frames.m_times[1], frames.m_times[2]);
    const CLitFrame pivot = CubicFrame(pivots, u);
    // Object and pivot each run along their own curve, so the distance between them may vary on
    // the way.
    return makeValue(*values[1], CubicFrame(frames, u), &pivot);
}

CLitInterpolCubicFollowingTargetLocation* CLitInterpolCubicFollowingTargetLocation::Clone() const {
    return new CLitInterpolCubicFollowingTargetLocation(*this);
}

LitRef<CLitProperty> CLitInterpolCubicFollowingTargetLocation::Interpolate(float time) {
    LitRef<CLitProperty> value = CLitInterpolCubicLocation::Interpolate(time);
    auto* const property = dynamic_cast<CLitPropLocation*>(value.get());
    // The values of keys are answered as they are.
    if (!property || !LitKeyInterval(GetKeyMap(), time).IsBetween()) return value;
    CLitLocation location = property->GetValue();
    const CLitFrame pivot = pivotOf(location);
    const sglVec3f origin = location.GetFrame().GetOrigin(), z = origin - pivot.GetOrigin();
    // With the object on its pivot there is no direction to point in, so the smooth path's
    // orientation is kept.
    if (z.equals({}, 1e-7)) return value;
    CLitFrame frame = location.GetFrame(), former, turned;
    // Y leans as little as possible. Scales, slants and mirrored axes turn along.
    const sglVec3f y = frame.GetYAxis().normalized(), formerX = y.cross(frame.GetZAxis()),
                   x = y.cross(z.normalized());
    former.SetFromXAndZAxes(origin, formerX, frame.GetZAxis());
    turned.SetFromXAndZAxes(origin, x.equals({}, 1e-5) ? formerX : x, z);
    // Both helper frames share the object's origin, so this step turns the object without moving
    // it.
    frame.ApplyMatrix(turned.GetMatrix() * former.GetInverseMatrix());
    return makeValue(*property, frame, &pivot);
}
