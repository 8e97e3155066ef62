/*
 * Checks the frame, a matrix with an origin and three axes that may carry scale, skew and optional
 * control points. The tests take points to global space and back, change frames step by step,
 * rebuild them from axes or angles, and strip scale or skew again. Most start from scaledFrame,
 * whose turn, scale and offset differ enough that a mixed-up axis or order shows. Matrices that
 * can't be inverted and axes parallel to a plane have fixed results of their own.
 */
#include "engine/geometry/math/LitFrame.h"

#include <numbers>

#include <gtest/gtest.h>

#include "engine/geometry/math/LitAxis.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitCmp.h"
#include "Fennix/values/LitColor.h"
#include "sgl/nodes/sglTransform.h"
#include "tests/support/GlFixture.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

/// Quarter turn about z, twice as large along x, moved.
CLitFrame scaledFrame() {
    CLitFrame frame({1, 2, 3}, {0, 1, 0}, {-1, 0, 0});
    sglMatrixf matrix = frame.GetMatrix();
    // From here a local step of 1 along x is a global step of 2 along y.
    matrix.setColumn(0, matrix.column(0) * 2.0f);
    frame.SetMatrix(matrix);
    return frame;
}

void expectNear(const sglVec3f& a, const sglVec3f& b, double tolerance = 1e-5) {
    EXPECT_TRUE(a.equals(b, tolerance)) << a << " is not " << b;
}

void expectOrthonormal(const CLitFrame& frame) {
    const sglVec3f x = frame.GetXAxis(), y = frame.GetYAxis(), z = frame.GetZAxis();
    // This covers z altogether: if x and y are of unit length and at right angles, their cross
    // product is too, and a mirrored frame fails.
    expectNear(x.cross(y), z);
    EXPECT_NEAR(x.length(), 1, 1e-5);
    EXPECT_NEAR(y.length(), 1, 1e-5);
    EXPECT_NEAR(x.dot(y), 0, 1e-5);
}

} // namespace

TEST(LitFrame, TakesPointsDirectionsAndAxesThereAndBack) {
    const CLitFrame frame = scaledFrame();
    // The origin (1, 2, 3) plus (0, 2, 0) for x and (-1, 0, 0) for y. The vector below gets the
    // same sum without the origin.
    expectNear(frame.PointToGlobal({1, 1, 0}), {0, 4, 3});
    expectNear(frame.VectorToGlobal({1, 1, 0}), {-1, 2, 0});
    expectNear(frame.PointToLocal({0, 4, 3}), {1, 1, 0});
    expectNear(frame.VectorToLocal({-1, 2, 0}), {1, 1, 0});
    expectNear(frame.GetScale(), {2, 1, 1});

    const CLitAxis axis = frame.AxisToGlobal(CLitAxis({0, 0, 0}, {1, 0, 0}));
    expectNear(axis.GetOrigin(), {1, 2, 3});
    // The direction comes out with unit length, although the matrix stretches it to (0, 2, 0).
    expectNear(axis.GetDirection(), {0, 1, 0});
}

TEST(LitFrame, InverseFollowsEveryChange) {
    CLitFrame frame;
    // An identity frame returns the same matrix object for both calls.
    EXPECT_EQ(&frame.GetMatrix(), &frame.GetInverseMatrix()) << "no matrix for the identity";
    frame.SetOrigin({1, 0, 0});
    // Each change is followed by a use of the inverse, so that one left over from before the
    // change would show.
    expectNear(frame.PointToLocal({1, 0, 0}), {0, 0, 0});
    frame.Translate({0, 5, 0});
    expectNear(frame.PointToLocal({1, 5, 0}), {0, 0, 0});
    frame.RotateAround({1, 5, 0}, {0, 0, 1}, kPi / 2);
    // The quarter turn about the origin (1, 5, 0) points the local x axis along the global y, so a
    // point one step up in y is at local x = 1.
    expectNear(frame.PointToLocal({1, 6, 0}), {1, 0, 0});
    // The argument is a reference that the frame itself returned, so it must be read before
    // anything is overwritten. Afterwards the two directions have changed places.
    frame.SetMatrix(frame.GetInverseMatrix());
    expectNear(frame.PointToGlobal({1, 6, 0}), {1, 0, 0});
    frame.ApplyMatrix(frame.GetInverseMatrix());
    EXPECT_TRUE(Matrix4x4IsNear(frame.GetMatrix(), sglIdentity<float>, 1e-5));
}

TEST(LitFrame, FlatFrameHasNoInverse) {
    sglMatrixf flat;
    // Without a z column, space is squashed to a plane and the matrix has no inverse.
    flat.setColumn(2, {0, 0, 0});
    CLitFrame frame = scaledFrame();
    // As an inverse it is refused and the frame stays as it was. As a plain matrix, below, it is
    // accepted, and the identity stands in for the inverse.
    EXPECT_FALSE(frame.SetInverseMatrix(flat));
    EXPECT_EQ(frame, scaledFrame());
    frame.SetMatrix(flat);
    EXPECT_EQ(frame.GetInverseMatrix(), sglIdentity<float>);
}

TEST(LitFrame, MovingTakesControlPointsAlong) {
    const sglVec3f left{1, 1, 1};
    for (CLitFrame frame : {CLitFrame(), scaledFrame()}) {
        frame.SetLeftCtrl(&left);
        frame.Translate({1, 0, 0});
        // The offset is global even for the scaled frame, whose own x axis points along y. The
        // caller's point is const, so the frame moves a copy.
        EXPECT_EQ(*frame.GetLeftCtrl(), (sglVec3f{2, 1, 1}));
        EXPECT_EQ(frame.GetRightCtrl(), nullptr);
        EXPECT_EQ(CLitFrame(frame), frame);
    }
}

TEST(LitFrame, ComparisonsDifferInControlPointsAndTolerance) {
    CLitFrame a, b;
    const sglVec3f point{1, 0, 0};
    b.SetRightCtrl(&point);
    EXPECT_FALSE(a == b);
    // Equality and IsNearTol look at control points too, so a tolerance of 0.1 doesn't help.
    EXPECT_FALSE(a.IsNearTol(b, 0.1));
    EXPECT_TRUE(a.IsNear(b)) << "matrices alone";

    b = CLitFrame();
    b.SetOrigin({1e-6f, 0, 0});
    EXPECT_TRUE(a.IsNearTol(b, 1e-5));
    EXPECT_FALSE(a.IsNear(b));
    // IsNear takes its tolerance from this shared default, which is put back at the end so that
    // other tests aren't affected.
    const float tolerance = CLitCmp<float>::Default().GetTolerance();
    CLitCmp<float>::Default().SetTolerance(1e-5f);
    EXPECT_TRUE(a.IsNear(b));
    CLitCmp<float>::Default().SetTolerance(tolerance);
}

TEST(LitFrame, BuildsFromAnyTwoAxes) {
    CLitFrame frame;
    // The first axis keeps its direction, and the second gives only the plane: (0, 1, 1) loses its
    // part along x and becomes (0, 0, 1). The z axis is then (0, 1, 0) x (0, 0, 1) = (1, 0, 0).
    frame.SetFromXAndYAxes({}, {0, 2, 0}, {0, 1, 1});
    expectNear(frame.GetXAxis(), {0, 1, 0});
    expectNear(frame.GetZAxis(), {1, 0, 0});
    frame.SetFromYAndXAxes({}, {0, 2, 0}, {1, 1, 0});
    expectNear(frame.GetXAxis(), {1, 0, 0});
    expectNear(frame.GetYAxis(), {0, 1, 0});
    frame.SetFromXAndZAxes({}, {0, 0, 3}, {0, 1, 1});
    expectNear(frame.GetXAxis(), {0, 0, 1});
    expectNear(frame.GetZAxis(), {0, 1, 0});
    frame.SetFromYAndZAxes({}, {1, 0, 0}, {0, 5, 0});
    expectNear(frame.GetXAxis(), {0, 0, 1});
    expectNear(frame.GetYAxis(), {1, 0, 0});
    // With false the axes stay as given, neither normalized nor squared up, and z is their plain
    // cross product.
    frame.SetFromXAndYAxes({}, {2, 0, 0}, {1, 1, 0}, false);
    EXPECT_EQ(frame.GetYAxis(), (sglVec3f{1, 1, 0}));
    EXPECT_EQ(frame.GetZAxis(), (sglVec3f{0, 0, 2}));

    // Directions along the coordinate axes matter here, because a helper axis parallel to one of
    // them would give a null cross product.
    for (const sglVec3f& direction :
         {sglVec3f{0, 5, 0}, sglVec3f{0, 0, 2}, sglVec3f{1, 2, 3}, sglVec3f{-1, 0, 0}}) {
        SCOPED_TRACE(direction.y);
        frame.SetFromOriginAndZAxis({1, 1, 1}, direction);
        expectOrthonormal(frame);
        expectNear(frame.GetZAxis(), direction.normalized());
        frame.SetFromOriginAndXAxis({1, 1, 1}, direction);
        expectOrthonormal(frame);
        expectNear(frame.GetXAxis(), direction.normalized());
        expectNear(frame.GetOrigin(), {1, 1, 1});
    }
}

TEST(LitFrame, ScaleAndMirrorComeApart) {
    CLitFrame frame = scaledFrame();
    EXPECT_EQ(frame.RemoveScale(), (sglVec3f{2, 1, 1}));
    expectOrthonormal(frame);
    expectNear(frame.GetOrigin(), {1, 2, 3});

    sglVec3f scale{7, 7, 7};
    CLitFrame unscaled;
    // Without any scale the function reports false and leaves its outputs alone.
    EXPECT_FALSE(CLitFrame::DecomposeScale(frame.GetMatrix(), scale, unscaled));
    EXPECT_EQ(scale, (sglVec3f{7, 7, 7}));

    sglMatrixf mirror = frame.GetMatrix();
    // One flipped axis makes the frame left-handed. The flip is reported as -1 on z, whichever
    // axis it came from, and the remaining frame is right-handed again.
    mirror.setColumn(1, -mirror.column(1));
    EXPECT_TRUE(CLitFrame::DecomposeScale(mirror, scale, unscaled));
    expectNear(scale, {1, 1, -1});
    expectOrthonormal(unscaled);

    sglMatrixf flat;
    flat.setColumn(1, {0, 0, 0});
    frame.SetMatrix(flat);
    // A null axis can't be brought to unit length, so the matrix stays and the scale is reported
    // as ones.
    EXPECT_EQ(frame.RemoveScale(), (sglVec3f{1, 1, 1}));
    EXPECT_EQ(frame.GetYAxis(), (sglVec3f{0, 0, 0}));
}

TEST(LitFrame, RotationAnglesRebuildTheRotation) {
    // With y at a quarter turn, the x and z angles turn about the same line and many triples give
    // one rotation. The test therefore compares the rebuilt rotations and not the angles.
    for (const sglVec3f& angles : {sglVec3f{0.3f, 0.2f, 0.1f}, sglVec3f{-2, -1, 3},
                                   sglVec3f{0.5f, kPi / 2, 0.25f}, sglVec3f{0, -kPi / 2, 1}}) {
        const sglMatrixf rotation = CLitFrame::MakeRotationXYZ(angles);
        const sglMatrixf product = MatrixFromAxisAngle({1, 0, 0}, angles.x) *
                                   MatrixFromAxisAngle({0, 1, 0}, angles.y) *
                                   MatrixFromAxisAngle({0, 0, 1}, angles.z);
        EXPECT_TRUE(Matrix4x4IsNear(rotation, product, 1e-6));
        CLitFrame frame;
        frame.SetMatrix(rotation);
        EXPECT_TRUE(
            Matrix4x4IsNear(CLitFrame::MakeRotationXYZ(frame.GetRotationAngles()), rotation, 1e-3))
            << angles;
    }
    // The arguments come in the order of the name: 0.3 about z, 0.2 about x, 0.1 about y.
    EXPECT_TRUE(
        Matrix4x4IsNear(CLitFrame::MakeRotationZXY(0.3, 0.2, 0.1),
                        MatrixFromAxisAngle({0, 0, 1}, 0.3) * MatrixFromAxisAngle({1, 0, 0}, 0.2) *
                            MatrixFromAxisAngle({0, 1, 0}, 0.1),
                        1e-6));
}

TEST(LitFrame, OrthonormalizingKeepsTheChosenAxis) {
    CLitFrame skewed;
    skewed.SetFromXAndYAxes({1, 2, 3}, {2, 0, 0}, {0, 3, 0}, false);
    sglMatrixf matrix = skewed.GetMatrix();
    // Leans z towards x, so that one of the two has to give way.
    matrix.setColumn(2, {1, 0, 1});
    skewed.SetMatrix(matrix);

    CLitFrame frame = skewed.CopyOrthonormalized();
    // Here z keeps its direction and x is adjusted; OrthonormalizeKeepX does the reverse.
    expectNear(frame.GetZAxis(), sglVec3f{1, 0, 1}.normalized());
    EXPECT_NEAR(frame.GetXAxis().dot(frame.GetZAxis()), 0, 1e-6);
    frame = skewed;
    frame.OrthonormalizeKeepX();
    expectNear(frame.GetXAxis(), {1, 0, 0});
    EXPECT_NEAR(frame.GetXAxis().dot(frame.GetZAxis()), 0, 1e-6);
    expectNear(frame.GetOrigin(), {1, 2, 3});
}

TEST(LitFrame, MeetsAxesOnItsPlanes) {
    const CLitFrame frame = scaledFrame();
    // Index 2 is the plane across the frame's z axis, at z = 3. The second axis runs parallel to
    // it, which gives the frame's origin.
    expectNear(frame.IntersectAxisWithPlane(CLitAxis({5, 5, 9}, {0, 0, -1}), 2), {5, 5, 3});
    expectNear(frame.IntersectAxisWithPlane(CLitAxis({5, 5, 9}, {1, 0, 0}), 2), {1, 2, 3});
}

TEST(LitFrame, PlacesTransformNodes) {
    const auto node = sglMake<sglTransform<float>>();
    scaledFrame().ApplyToTransform(node.get());
    EXPECT_EQ(node->getMatrix(), scaledFrame().GetMatrix());
    EXPECT_EQ(CLitFrame(*node), scaledFrame());
    // An identity frame must also clear the matrix that the node had; a null node is allowed.
    CLitFrame().ApplyToTransform(node.get());
    EXPECT_TRUE(node->isIdentity());
    CLitFrame().ApplyToTransform(nullptr);
}

class LitFrameDrawing : public GlFixture {};

TEST_F(LitFrameDrawing, AxesAppearWhereTheFrameIs) {
    CLitFrame frame;
    // Keeps the axes off the edge between two pixels. With a length of 1 they pass through pixel
    // 60, while (60, 60) lies between them.
    frame.SetOrigin({-0.49f, -0.49f, 0});
    frame.DrawAxes(1, CLitColor(255, 0, 0));
    EXPECT_EQ(pixel(25, 25), (GlPixel{255, 0, 0}));
    EXPECT_EQ(pixel(60, 25), (GlPixel{255, 0, 0}));
    EXPECT_EQ(pixel(25, 60), (GlPixel{255, 0, 0}));
    EXPECT_EQ(pixel(60, 60), (GlPixel{}));

    clear();
    frame.PushGLMatrix();
    // Under the pushed matrix the identity frame's axes land where the frame's own were.
    CLitFrame().DrawAxes(1, CLitColor(0, 255, 0));
    glPopMatrix();
    EXPECT_EQ(pixel(60, 25), (GlPixel{0, 255, 0}));
}
