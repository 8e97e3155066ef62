/*
 * Blends frames directly and through key maps, and compares the results with places, turns and
 * scales worked out by hand. At builds a frame, MakeValue wraps it with an optional pivot into a
 * property, and Between hands the key map to an interpolator and reads the location at a time. The
 * later tests add what a pivot changes: objects turn around it, keep their scale beside it, or
 * face it as a target.
 */
#include "engine/animation/LitInterpolLocation.h"

#include "engine/animation/LitFrameBlend.h"
#include "engine/geometry/math/LitPropFrame.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr double PI = std::numbers::pi;

CLitFrame At(const sglVec3f& origin, double angle = 0, float scale = 1) {
    sglMatrixf matrix = MatrixFromAxisAngle({0, 0, 1}, angle);
    // Scaling the three axis columns leaves the origin alone, because the translation is
    // multiplied on from the left afterwards.
    for (int axis = 0; axis < 3; ++axis)
        matrix.setColumn(axis, matrix.column(axis) * scale);
    CLitFrame frame;
    frame.SetMatrix(sglMatrixf::translation(origin) * matrix);
    return frame;
}

LitRef<CLitPropLocation> MakeValue(const CLitFrame& frame, const CLitFrame* pivot = nullptr) {
    CLitLocation location;
    location.SetFrame(frame, false);
    if (pivot) location.SetAttachedFrameCopy(*pivot);
    const auto value = LitMake<CLitPropLocation>(u"Actor.Location");
    value->SetValue(location);
    return value;
}

// Needs a map with at least one key: an empty one gives a null value, which is dereferenced here.
CLitLocation Between(CLitInterpolator& interpolator, const LitRef<CLitKeyMap>& keys, float time) {
    interpolator.SetKeyMap(keys);
    const LitRef<CLitProperty> value = interpolator.Interpolate(time);
    return dynamic_cast<CLitPropLocation&>(*value).GetValue();
}

} // namespace

TEST(LitFrameBlend, turns_the_shorter_way_and_keeps_scales) {
    // From 0.9 PI to -0.9 PI the shorter way is 0.2 PI, across PI. Halfway the angle is therefore
    // PI and not 0, with the origin at 2 and the scale at 3.
    const CLitFrame from = At({0, 0, 0}, 0.9 * PI, 2), to = At({4, 0, 0}, -0.9 * PI, 4);
    EXPECT_TRUE(LerpFrame(from, to, 0.5f).IsNearTol(At({2, 0, 0}, PI, 3), 1e-4));
    // The ends are compared exactly, without a tolerance, so the blend must not send them through
    // its decomposition and lose digits.
    EXPECT_TRUE(LerpFrame(from, to, 0) == from);
    EXPECT_TRUE(LerpFrame(from, to, 1) == to);
    // Half a turn, where the largest part of a quaternion isn't the last one.
    CLitFrame flipped;
    flipped.SetMatrix(MatrixFromAxisAngle({1, 1, 0}, PI));
    EXPECT_TRUE(LerpFrame(flipped, flipped, 0.5f).IsNearTol(flipped, 1e-5));
}

TEST(LitFrameBlend, follows_control_points_if_both_frames_have_theirs) {
    CLitFrame from = At({0, 0, 0});
    CLitFrame to = At({4, 0, 0});
    const sglVec3f above{0, 4, 0}, aboveEnd{4, 4, 0};
    from.SetRightCtrl(&above);
    // One control point alone has no effect; the way stays straight and passes (2, 0, 0).
    EXPECT_EQ(BezierFrame(from, to, 0.5f).GetOrigin(), (sglVec3f{2, 0, 0}));
    to.SetLeftCtrl(&aboveEnd);
    // Control points are places, not offsets from the origins. At one half the weights are 1/8,
    // 3/8, 3/8 and 1/8, so y is 3/8 * 4 + 3/8 * 4 = 3.
    EXPECT_EQ(BezierFrame(from, to, 0.5f).GetOrigin(), (sglVec3f{2, 3, 0}));
}

TEST(LitFrameBlend, cubic_ways_are_smooth_and_keep_even_motion) {
    std::array<CLitFrame, 4> frames;
    LitFramePath path{{}, {0, 10, 20, 30}};
    for (int i = 0; i < 4; ++i) {
        frames[i] = At({float(i), 0, 0}, 0.5 * i, 2);
        // The path holds pointers, so a later change to the array reaches it without setting it
        // again.
        path.m_frames[i] = &frames[i];
    }
    // The blend runs between the two middle frames: a quarter of the way from 1 to 2 is 1.25, and
    // the angle is 0.5 * 1.25 = 0.625.
    EXPECT_TRUE(CubicFrame(path, 0.25f).IsNearTol(At({1.25f, 0, 0}, 0.625, 2), 1e-4));
    // With equal middle frames the object has to rest, although the outer neighbours would pull a
    // plain curve away from them.
    frames[2] = frames[1];
    EXPECT_EQ(CubicFrame(path, 0.25f), frames[1]);
}

TEST(LitInterpolLocation, goes_through_its_keys) {
    const auto keys = LitMake<CLitKeyMap>();
    CLitInterpolLinearLocation linear;
    // Holds the count of an object on the stack above zero, so that a passing reference can't
    // delete it.
    linear.AddRef();
    // The map is shared and not copied: the keys added below are found without setting it again.
    linear.SetKeyMap(keys);
    EXPECT_FALSE(linear.Interpolate(0));

    keys->AddKeyValue(0, MakeValue(At({0, 0, 0})));
    keys->AddKeyValue(10, MakeValue(At({10, 0, 0}, PI / 2, 3)));
    EXPECT_EQ(linear.Interpolate(-1).get(), keys->GetValueAt(0));
    EXPECT_EQ(linear.Interpolate(10).get(), keys->GetValueAt(10));
    EXPECT_EQ(linear.Interpolate(99).get(), keys->GetValueAt(10));
    // Half a frame of 10 is a twentieth of the way: x is 0.5, the angle PI / 40 and the scale 1 +
    // 2 / 20 = 1.1.
    EXPECT_TRUE(
        Between(linear, keys, 0.5f).GetFrame().IsNearTol(At({0.5f, 0, 0}, PI / 40, 1.1f), 1e-4));
    linear.SetMode(1); // slow at both ends
    // Even motion would have reached x = 1 here.
    EXPECT_LT(Between(linear, keys, 1).GetFrame().GetOrigin().x, 0.5f);
}

TEST(LitInterpolLocation, kinds_differ_in_how_the_pivot_leads) {
    // Half a turn of an arm of length 2 about a pivot that stays.
    const CLitFrame start = At({0, 0, 0}), end = At({0, 0, 0}, PI - 1e-3);
    const auto keys = LitMake<CLitKeyMap>();
    keys->AddKeyValue(0, MakeValue(At({2, 0, 0}), &start));
    keys->AddKeyValue(10, MakeValue(At({-2, 0, 0}, PI - 1e-3), &end));
    CLitInterpolLinearLocation linear;
    linear.AddRef();
    // Halfway the pivot has made a quarter turn, which swings the arm from (2, 0, 0) to (0, 2, 0).
    EXPECT_TRUE(Between(linear, keys, 5).GetFrame().GetOrigin().equals({0, 2, 0}, 0.01));
    linear.SetLocationMode(CLitInterpolLinearLocation::ORBIT);
    EXPECT_TRUE(Between(linear, keys, 5).GetFrame().GetOrigin().equals({0, 2, 0}, 0.01));
    // Here the origin ignores the pivot and takes the straight line from x = 2 to x = -2, through
    // the pivot itself.
    linear.SetLocationMode(CLitInterpolLinearLocation::INDEPENDENT);
    EXPECT_TRUE(Between(linear, keys, 5).GetFrame().GetOrigin().equals({0, 0, 0}, 0.01));

    CLitInterpolBezierLocation bezier;
    bezier.AddRef();
    EXPECT_TRUE(Between(bezier, keys, 5).GetFrame().GetOrigin().equals({0, 2, 0}, 0.01));
}

TEST(LitInterpolLocation, a_scaled_object_keeps_its_scale_around_its_pivot) {
    const CLitFrame start = At({1, 0, 0}), end = At({5, 0, 0});
    const auto keys = LitMake<CLitKeyMap>();
    keys->AddKeyValue(0, MakeValue(At({0, 0, 0}, 0, 2), &start));
    keys->AddKeyValue(10, MakeValue(At({4, 0, 0}, 0, 4), &end));
    CLitInterpolLinearLocation linear;
    linear.AddRef();
    const CLitLocation location = Between(linear, keys, 5);
    // The pivot stays 1 beside the object while the object's scale goes from 2 to 4. The object's
    // scale must not leak into that distance or into the pivot's own scale.
    EXPECT_TRUE(location.GetFrame().IsNearTol(At({2, 0, 0}, 0, 3), 1e-4));
    EXPECT_TRUE(location.FindAttachedFrame()->IsNearTol(At({3, 0, 0}), 1e-4));
}

TEST(LitInterpolLocation, mirrored_and_slanted_objects_leave_and_reach_their_keys_smoothly) {
    const auto placed = [](const sglMatrixf& stretch, float turn) {
        CLitFrame frame;
        // The stretch is applied first, along the object's own axes, and the turn afterwards.
        frame.SetMatrix(MatrixFromAxisAngle({1, 2, 3}, turn) * stretch);
        return frame;
    };
    const auto scale = [](float x, float y, float z) {
        return sglMatrixf{{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1}};
    };
    // Uneven scaling after a turn leaves axes that are no longer perpendicular, which a rotation
    // and three scales can't express.
    const sglMatrixf slant = scale(1, 2, 1) * MatrixFromAxisAngle({0, 0, 1}, 0.7);
    const std::pair<CLitFrame, CLitFrame> cases[] = {
        {placed({}, 0), placed(scale(-1, 1, 1), 0.4f)},
        {placed(scale(1, -1, 2), 1), placed(slant, 0)},
        {placed(scale(-1, 1, 1), 0), placed(scale(-2, 1, 1), 2.5f)},
        {placed(slant, 0), placed(slant, 2)},
        {placed({}, 0), placed(scale(-1, -1, -1), 0)},
    };
    for (const auto& [from, to] : cases) {
        for (const int type : {LIT_INTERPOLATE_LINEAR, LIT_INTERPOLATE_BEZIER,
                               LIT_INTERPOLATE_CUBIC, LIT_INTERPOLATE_CUBIC_OTHER}) {
            for (const bool hasPivot : {false, true}) {
                const auto keys = LitMake<CLitKeyMap>();
                keys->AddKeyValue(0, MakeValue(from, hasPivot ? &from : nullptr));
                // With keys 1000 frames apart, a tenth of a frame is a ten-thousandth of the way.
                // A larger distance from the key than the tolerance means that the object jumps as
                // it leaves or arrives.
                keys->AddKeyValue(1000, MakeValue(to, hasPivot ? &to : nullptr));
                const LitRef<CLitInterpolator> way(keys->GetValueAt(0)->CreateInterpolator(type));
                EXPECT_TRUE(Between(*way, keys, 0.1f).GetFrame().IsNearTol(from, 0.01));
                EXPECT_TRUE(Between(*way, keys, 999.9f).GetFrame().IsNearTol(to, 0.01));
            }
        }
    }
    // It turns no more than it has to.
    EXPECT_TRUE(LerpFrame(placed({}, 0), placed(scale(-1, 1, 1), 0), 0.25f)
                    .IsNearTol(placed(scale(0.5f, 1, 1), 0), 1e-5));
}

TEST(LitInterpolLocation, a_camera_looks_at_its_target_all_the_way) {
    const CLitFrame target = At({0, 0, 0});
    const auto keys = LitMake<CLitKeyMap>();
    keys->AddKeyValue(0, MakeValue(At({0, 0, 5}), &target));
    // This key's own Z axis is (0, 0, 1) and doesn't point away from the target, so blending the
    // two keys' turns wouldn't be enough.
    keys->AddKeyValue(10, MakeValue(At({5, 0, 5}), &target));
    const LitRef<CLitInterpolator> interpolator(
        keys->GetValueAt(0)->CreateInterpolator(LIT_INTERPOLATE_CUBIC_OTHER));
    ASSERT_TRUE(interpolator);
    EXPECT_EQ(interpolator->GetType(), LIT_INTERPOLATE_CUBIC_OTHER);
    const CLitFrame camera = Between(*interpolator, keys, 5).GetFrame();
    // The target lies at the origin, so the camera's normalized place is also the direction from
    // target to camera, which its Z axis must follow.
    EXPECT_TRUE(camera.GetZAxis().equals(camera.GetOrigin().normalized(), 1e-5));
    // The key's value is answered as it is.
    EXPECT_EQ(interpolator->Interpolate(0).get(), keys->GetValueAt(0));
}

TEST(LitInterpolLocation, a_stretched_or_mirrored_object_turns_to_its_target_as_it_is) {
    CLitFrame target;
    // The sign carries the mirroring: equal lengths alone would also accept an object that has
    // lost its reflection.
    const auto getScales = [](const CLitFrame& frame) {
        const sglVec3f scale = frame.GetScale();
        return CLitFrame::IsMirrored(frame.GetMatrix()) ? -scale : scale;
    };
    const sglMatrixf stretches[] = {{{2, 0, 0, 0, 0, 1, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1}},
                                    {{-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1}}};
    for (const sglMatrixf& stretch : stretches) {
        // The first place already has the target along Z; the other two need a quarter turn.
        for (const sglVec3f& place : {sglVec3f{0, 0, 5}, {5, 0, 0}, {0, 5, 0}}) {
            CLitFrame start, end;
            start.SetMatrix(sglMatrixf::translation(place) * stretch);
            end.SetMatrix(sglMatrixf::translation(place * 2.0f) * stretch);
            const auto keys = LitMake<CLitKeyMap>();
            keys->AddKeyValue(0, MakeValue(start, &target));
            keys->AddKeyValue(10, MakeValue(end, &target));
            const LitRef<CLitInterpolator> way(
                keys->GetValueAt(0)->CreateInterpolator(LIT_INTERPOLATE_CUBIC_OTHER));
            const CLitFrame frame = Between(*way, keys, 5).GetFrame();
            EXPECT_TRUE(getScales(frame).equals(getScales(start), 1e-4)) << place.x;
            // The Z axis carries a stretch of 3 or 2, so it is normalized before its direction is
            // compared.
            EXPECT_TRUE(frame.GetZAxis().normalized().equals(place.normalized(), 1e-4)) << place.x;
        }
    }
}
