/*
 * Checks the interpolators that properties create for numbers, colours, vectors and fonts. At
 * turns a list of times and values into a key map, asks a property for an interpolator of the
 * given type, and returns the value at one time. The expected numbers show where results are cut
 * off, clamped or taken from a key unchanged.
 */
#include "engine/animation/LitInterpolValue.h"
#include "engine/animation/LitKeyMap.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"

#include <gtest/gtest.h>

namespace {

template <class Property>
using Keys = std::vector<std::pair<int, typename Property::ValueType>>;

template <class Property>
LitRef<CLitKeyMap> MakeKeys(const Keys<Property>& values) {
    const auto keys = LitMake<CLitKeyMap>();
    for (const auto& [time, value] : values) {
        const auto property = LitMake<Property>(u"Test.Value");
        property->SetValue(value);
        keys->AddKeyValue(time, property);
    }
    return keys;
}

/// The property's own interpolator of that type at a time; null when it gives nothing.
template <class Property>
LitRef<Property> At(const Keys<Property>& values, int type, float time, int mode = 0) {
    const auto keys = MakeKeys<Property>(values);
    const LitRef<CLitInterpolator> interpolator = Property(u"Test.Value").CreateInterpolator(type);
    interpolator->SetKeyMap(keys);
    interpolator->SetMode(mode);
    // The returned reference is made before the temporary from Interpolate goes away, so a freshly
    // blended value survives the return.
    return dynamic_cast<Property*>(interpolator->Interpolate(time).get());
}

using Float = CLitPropNumerical<float>;
using Int = CLitPropNumerical<std::int32_t>;
using UInt = CLitPropNumerical<std::uint32_t>;

// The values are handed to CreateInterpolator as they are.
enum { LINEAR = 0, SINE = 1, CUBIC = 5 };

} // namespace

TEST(LitInterpolNum, gives_numbers_between_keys) {
    const Keys<Float> rise{{0, 0}, {10, 100}}, offset{{0, 10}, {10, 20}};
    const Keys<Float> zigzag{{0, 0}, {10, 10}, {20, 0}, {30, 10}};
    const Keys<Float> late{{0, 0}, {10, 10}, {20, 20}, {30, 100}};
    const Keys<Float> uneven{{0, 0}, {10, 10}, {40, 40}, {50, 50}};
    // The sine follows sin(t * PI / 2) and counts whole frames: 100 * 0.7071 at frame 5, but 0 at
    // 0.5. Mode 1 leaves linear numbers as they are. The cubic gives (-a + 9b + 9c - d) / 16 in
    // the middle between b and c, so 0, 10, 20, 100 makes 10.625. At the ends the outer key stands
    // in for its absent neighbour: 0, 0, 10, 20 makes 4.375.
    const struct {
        const Keys<Float>& keys;
        int type;
        float time, value;
        int mode = 0;
    } cases[] = {{rise, LINEAR, 5, 50},
                 {rise, LINEAR, 1, 10},
                 {rise, LINEAR, 0.5f, 5},
                 {offset, LINEAR, -3, 10},
                 {offset, LINEAR, 40, 20},
                 {rise, LINEAR, 2.5f, 25, 1},
                 {rise, SINE, 5, 70.7107f},
                 {rise, SINE, 0.5f, 0},
                 {offset, SINE, 5, 17.0711f},
                 {rise, CUBIC, 5, 50},
                 {late, CUBIC, 15, 10.625f},
                 {late, CUBIC, 5, 4.375f},
                 {zigzag, CUBIC, 15, 5},
                 {zigzag, CUBIC, 5, 5.625f},
                 {uneven, CUBIC, 25, 25},
                 // Eased, a quarter of the way counts as 0.1464.
                 {rise, CUBIC, 2.5f, 10.225f, 1}};
    for (const auto& [keys, type, time, value, mode] : cases) {
        const auto result = At<Float>(keys, type, time, mode);
        ASSERT_TRUE(result);
        EXPECT_NEAR(result->GetValue(), value, 0.001f) << "type " << type << " at " << time;
    }
}

TEST(LitInterpolNum, cuts_whole_numbers_off_and_keeps_them_in_range) {
    EXPECT_EQ(At<Int>({{0, 0}, {10, 3}}, LINEAR, 4)->GetValue(), 1);
    // -1.2 is cut towards zero; rounding down would give -2.
    EXPECT_EQ(At<Int>({{0, 0}, {10, -3}}, LINEAR, 4)->GetValue(), -1);
    // 100 - 70.7 leaves 29.3. The fall must not be computed in unsigned numbers, where 0 - 100
    // wraps around.
    EXPECT_EQ(At<UInt>({{0, 100}, {10, 0}}, SINE, 5)->GetValue(), 29u);
    // The curve swings below 0 and above 255.
    const Keys<CLitPropUChar> peak{{0, 0}, {10, 0}, {20, 255}, {30, 255}};
    // The curve gives -255 / 16, about -16, here and about 271 at frame 25. Without the limits
    // both would wrap around in a byte.
    EXPECT_EQ(At<CLitPropUChar>(peak, CUBIC, 5)->GetValue(), 0);
    EXPECT_EQ(At<CLitPropUChar>(peak, CUBIC, 25)->GetValue(), 255);
}

TEST(LitInterpolNum, answers_the_keys_own_value_where_there_is_one) {
    const auto keys = MakeKeys<Float>({{0, 10}, {10, 20}});
    const auto interpolator = LitMake<CLitInterpolLinearNum<float>>();
    EXPECT_FALSE(interpolator->Interpolate(5)) << "no keys";
    interpolator->SetKeyMap(keys);
    interpolator->SetMode(1);
    // At a key, and before the first one, the answer is the very object in the map, so changing it
    // would change the key. Between keys it is another object.
    EXPECT_EQ(interpolator->Interpolate(10), keys->GetValueAt(10));
    EXPECT_EQ(interpolator->Interpolate(-1), keys->GetValueAt(0));
    EXPECT_NE(interpolator->Interpolate(5), keys->GetValueAt(0));

    const auto copy = LitClone(*interpolator);
    EXPECT_EQ(copy->GetKeyMap(), keys);
    // A clone shares the key map but starts again with mode 0.
    EXPECT_EQ(copy->GetMode(), 0);
}

TEST(LitInterpolValue, blends_colours_while_both_are_defined) {
    CLitColor none;
    none.m_bDefined = false;
    const CLitColor black(0, 0, 0, 0), white(200, 100, 255, 255);
    using Color = CLitPropColor;
    // Half of 255 is 127.5, and the fraction is cut off.
    EXPECT_EQ(At<Color>({{0, black}, {10, white}}, LINEAR, 5)->GetValue(),
              CLitColor(100, 50, 127, 127));
    EXPECT_EQ(At<Color>({{0, black}, {10, white}}, SINE, 5)->GetValue(),
              CLitColor(141, 70, 180, 180));
    // If either colour is undefined, the earlier key's colour holds, whichever of the two it is.
    EXPECT_EQ(At<Color>({{0, none}, {10, white}}, LINEAR, 5)->GetValue(), none);
    EXPECT_EQ(At<Color>({{0, white}, {10, none}}, LINEAR, 5)->GetValue(), white);
    EXPECT_EQ(At<Color>({{0, none}, {10, none}}, LINEAR, 5)->GetValue(), none);
}

TEST(LitInterpolValue, blends_vectors_and_sizes_of_fonts) {
    const auto vector =
        At<CLitPropVect>({{0, sglVec3f(0, 10, 0)}, {10, sglVec3f(10, 0, -5)}}, LINEAR, 5);
    EXPECT_EQ(vector->GetValue(), sglVec3f(5, 5, -2.5f));

    CLitLogFont small, large;
    small.SetPointSize(12);
    small.SetBold(true);
    large.SetPointSize(24);
    const auto font = At<CLitPropLogFont>({{0, small}, {10, large}}, LINEAR, 5);
    // The size is blended, while the bold weight comes from the first font, though the second was
    // never made bold.
    EXPECT_EQ(font->GetValue().GetPointSize(), 18);
    EXPECT_LT(font->GetValue().m_Font.height, 0);
    EXPECT_EQ(font->GetValue().m_Font.weight, 700);
}
