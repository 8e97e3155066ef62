/*
 * Checks how a location's frame and its optional attached frame, the pivot, move, copy and compare
 * together. The helper places frames along X, so expected positions can be worked out by hand. A
 * missing pivot is a state of its own: the finder returns null for it, while comparison treats it
 * as a pivot equal to the frame.
 */
#include "engine/geometry/math/LitLocation.h"

#include <gtest/gtest.h>

namespace {

CLitFrame at(float x) {
    CLitFrame frame;
    frame.SetOrigin({x, 0, 0});
    return frame;
}

} // namespace

TEST(LitLocation, PivotMovesAlongOrStays) {
    CLitLocation location;
    location.SetFrame(at(1), false);
    location.SetAttachedFrameCopy(at(2));

    // The pivot sits 1 along the frame's X axis. That axis now points along global Y from (10, 0,
    // 0), so a pivot carried along lands at (10, 1, 0).
    location.SetFrame(CLitFrame({10, 0, 0}, {0, 1, 0}, {-1, 0, 0}), true);
    EXPECT_TRUE(location.GetAttachedFrame().GetOrigin().equals({10, 1, 0}, 1e-5));
    location.SetFrame(at(0), false);
    EXPECT_TRUE(location.GetAttachedFrame().GetOrigin().equals({10, 1, 0}, 1e-5));
    location.Translate({0, 0, 1});
    EXPECT_TRUE(location.GetFrame().GetOrigin().equals({0, 0, 1}, 1e-5));
    EXPECT_TRUE(location.GetAttachedFrame().GetOrigin().equals({10, 1, 1}, 1e-5));
}

TEST(LitLocation, PivotHasNoScaleAndOneHolderACopy) {
    sglMatrixf large;
    for (int c = 0; c < 3; ++c)
        large.setColumn(c, large.column(c) * 2.0f);
    CLitFrame frame;
    frame.SetMatrix(large);

    CLitLocation location;
    EXPECT_EQ(location.FindAttachedFrame(), nullptr);
    location.SetFrame(frame, false);
    EXPECT_EQ(location.GetAttachedFrame().GetScale(), (sglVec3f{1, 1, 1}));
    EXPECT_EQ(location.GetFrame().GetScale(), (sglVec3f{2, 2, 2}));

    // The copy is taken after the getter has given the location a pivot, so a shared pivot would
    // show the 9s in both.
    const CLitLocation copy = location;
    location.GetAttachedFrame().SetOrigin({9, 9, 9});
    EXPECT_EQ(copy.FindAttachedFrame()->GetOrigin(), (sglVec3f{0, 0, 0}));
}

TEST(LitLocation, MissingPivotEqualsTheFrame) {
    CLitLocation a, b;
    a.SetFrame(at(1), false);
    b.SetFrame(at(1), false);
    b.SetAttachedFrameCopy(at(1));
    EXPECT_EQ(a, b);
    b.SetAttachedFrameCopy(at(1.001f));
    EXPECT_NE(a, b);
    EXPECT_TRUE(a.IsNearTol(b, 0.01));
    b = a;
    b.SetFlag(1);
    EXPECT_NE(a, b);
}

TEST(LitLocation, FollowsAnotherThatAMatrixMoves) {
    CLitLocation source;
    source.SetFrame(at(1), false);
    source.SetAttachedFrameCopy(at(2));
    const sglMatrixf turn = MatrixFromAxisAngle({0, 0, 1}, 1.5707963);
    CLitLocation moved = source;
    moved.ApplyMatrix(turn);

    CLitLocation follower;
    follower.SetMoved(source, turn);
    EXPECT_TRUE(follower == moved);
    source.SetAttachedFrame(nullptr);
    follower.SetMoved(source, sglIdentity<float>);
    EXPECT_TRUE(follower == source);
    // The comparison above would also accept a leftover pivot equal to the frame, so its absence
    // needs its own check.
    EXPECT_EQ(follower.FindAttachedFrame(), nullptr);
}
