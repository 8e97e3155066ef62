#include "Fennix/property/LitCmp.h"

#include <limits>

#include <gtest/gtest.h>

TEST(LitCmp, ToleranceIsInclusive) {
    const CLitCmp<double> cmp(0.5);
    EXPECT_TRUE(cmp.IsZero(-0.5));
    EXPECT_FALSE(cmp.IsZero(0.501));
    EXPECT_FALSE(cmp.IsZero(std::numeric_limits<double>::quiet_NaN()));
    EXPECT_TRUE(cmp.IsEqual(0.25, 0.75));
    EXPECT_FALSE(cmp.IsEqual(0.875, 0.25));
    EXPECT_FALSE(cmp.IsLess(1, 1.5));
    EXPECT_TRUE(cmp.IsLess(1, 1.6));
    EXPECT_FALSE(cmp.IsGreater(1.5, 1));
    EXPECT_TRUE(cmp.IsLessOrEqual(1.5, 1));
    EXPECT_TRUE(cmp.IsGreaterOrEqual(0.5, 1));
    EXPECT_TRUE(cmp.IsBetween(5, 10, 0));
    EXPECT_TRUE(cmp.IsBetween(10.5, 10, 0));
    EXPECT_FALSE(cmp.IsBetween(-0.6, 0, 10));
}

TEST(LitCmp, DefaultsShareTheSinglePrecisionTolerance) {
    EXPECT_TRUE(CLitCmp<float>::Default().IsZero(1e-10f));
    EXPECT_TRUE(CLitCmp<double>::Default().IsZero(1e-10));
    EXPECT_EQ(CLitCmp<double>::Default().GetTolerance(), 1.000000013351432e-10);
}

TEST(LitCmp, EqualNeedsToleranceAndRange) {
    EXPECT_EQ(CLitCmp<float>(0.5f, 5, -3), CLitCmp<float>(0.5f, -3, 5));
    EXPECT_NE(CLitCmp<float>(0.5f, 5, -3), CLitCmp<float>(0.5f, -3, 6));
}
