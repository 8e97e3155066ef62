/*
 * Pins down the conventions of the vector and matrix code: the right factor of a product acts
 * first, a zero vector or axis is accepted, and a failed inversion leaves its output as it was.
 * transformed() carries points through a matrix, so that the order of factors shows in plain
 * coordinates.
 */
#include "sgl/sglMatrix.h"

#include <numbers>

#include <gtest/gtest.h>

namespace {

constexpr double kPi = std::numbers::pi;

// Treats p as a point, with w = 1, so that translations count.
sglVec3f transformed(const sglMatrixf& m, const sglVec3f& p) {
    return TransformVec4(p, 1.0f, m).xyz();
}

} // namespace

TEST(sglVec, NormalizeReturnsTheFormerLengthAndKeepsZero) {
    sglVec3f v{3, 4, 0};
    EXPECT_EQ(v.normalize(), 5);
    EXPECT_TRUE(v.equals({0.6f, 0.8f, 0}, 1e-7));

    sglVec3f zero;
    EXPECT_EQ(zero.normalize(), 0);
    EXPECT_EQ(zero, sglVec3f{});
}

TEST(sglMatrix, ProductAppliesTheRightFactorFirst) {
    const sglMatrixf move = sglMatrixf::translation({10, 0, 0});
    const sglMatrixf turn = MatrixFromAxisAngle({0, 0, 2}, kPi / 2);

    // {1, 0, 0} is moved to {11, 0, 0}, then turned to {0, 11, 0}; the other order turns first and
    // gives {10, 1, 0}. The axis has length 2, which must not change the angle.
    EXPECT_TRUE(transformed(turn * move, {1, 0, 0}).equals({0, 11, 0}, 1e-5));
    EXPECT_TRUE(transformed(move * turn, {1, 0, 0}).equals({10, 1, 0}, 1e-5));
    // This function takes the factor that acts first as its first argument.
    EXPECT_EQ(Matrix4x4Product(move, turn), turn * move);
}

TEST(sglMatrix, RotationWithoutAxisOrAngleIsTheIdentity) {
    EXPECT_EQ(MatrixFromAxisAngle({0, 0, 0}, 1), sglIdentity<float>);
    EXPECT_EQ(MatrixFromAxisAngle({0, 0, 1}, 0), sglIdentity<float>);
}

TEST(sglMatrix, InverseUndoesAScaledPlacement) {
    sglMatrixf m = MatrixFromAxisAngle({1, 2, 3}, 0.7);
    m.setColumn(0, m.column(0) * 3.0f);
    m.setColumn(3, {5, -6, 7});

    sglMatrixf inverse;
    ASSERT_TRUE(InvertMatrix4x4(inverse, m));
    EXPECT_TRUE(Matrix4x4IsNear(inverse * m, sglIdentity<float>, 1e-5));
    // Works only if the input is no longer needed once the output is being written.
    ASSERT_TRUE(InvertMatrix4x4(m, m)) << "in place";
    EXPECT_EQ(m, inverse);
}

TEST(sglMatrix, SingularMatrixLeavesTheOutputAlone) {
    sglMatrixf flat;
    // A column of zeros makes the determinant 0.
    flat.setColumn(1, {0, 0, 0});
    sglMatrixf out = sglMatrixf::translation({1, 2, 3});
    const sglMatrixf before = out;
    EXPECT_FALSE(InvertMatrix4x4(out, flat));
    EXPECT_EQ(out, before);
}
