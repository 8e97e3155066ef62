/*
 * Checks how a track turns its keys into values, when it spares its owner a setter call, and which
 * keys a key map takes in. The track tests drive a gauge through Evaluate, from a former time to a
 * new one, and read back its level or its count of setter calls.
 */
#include "tests/engine/animation/Gauge.h"

#include "engine/animation/LitInterpolValue.h"

#include <gtest/gtest.h>

TEST(LitTrack, starts_from_the_neutral_value) {
    const auto gauge = LitMake<Gauge>();
    const auto track = gauge->MakeTrack({{10, 5}, {20, 15}});
    gauge->SetTrack(track);
    // Before the first key the value runs from the neutral 0 at time 0, so time 5 gives 2.5, half
    // of the 5 at key 10. Behind the last key its value holds.
    const struct { float time, level; } cases[] = {{0, 0}, {5, 2.5f}, {10, 5}, {15, 10}, {30, 15}};
    for (const auto& [time, level] : cases) {
        track->Evaluate(-1, time);
        EXPECT_FLOAT_EQ(gauge->m_fLevel, level) << "at " << time;
        EXPECT_EQ(track->GetKeyCount(), 2);
    }

    // The start has not counted as a key so far, so the first call makes one and the second finds
    // it.
    EXPECT_TRUE(track->EnsureKeyAt(0));
    EXPECT_FALSE(track->EnsureKeyAt(0));
    EXPECT_EQ(track->GetKeyCount(), 3);
}

TEST(LitTrack, curves_begin_at_the_neutral_value_too) {
    const auto gauge = LitMake<Gauge>();
    const auto track = gauge->MakeTrack({{10, 10}, {20, 20}});
    track->SetInterpolator(LitMake<CLitInterpolCubicNum<float>>());
    gauge->SetTrack(track);
    track->Evaluate(-1, 15);
    // A Catmull-Rom curve through 0, 10 and 20, with the last point repeated, gives 15.625
    // halfway; without the neutral 0 it would be 15.
    EXPECT_FLOAT_EQ(gauge->m_fLevel, 15.625f);
}

TEST(LitTrack, spares_values_that_stay_while_playing) {
    const struct {
        Levels levels;
        // Owner's setter calls for each of the times.
        std::vector<std::pair<float, int>> times;
        bool cubic = false;
    } cases[] = {
        // Resting from 10 to 20, rising to 30, then at the end.
        {{{10, 5}, {20, 5}, {30, 9}},
         {{9, 1}, {11, 1}, {12, 0}, {19.5f, 0}, {20.5f, 1}, {22, 1}, {31, 1}, {32, 0}}},
        // At rest before its first key.
        {{{10, 0}, {20, 5}}, {{1, 1}, {2, 0}, {9.5f, 0}, {10.5f, 1}, {12, 1}}},
        {{{0, 5}, {10, 5}, {20, 5}, {30, 5}, {40, 6}}, {{11, 1}, {12, 0}, {21, 1}, {22, 1}}, true}};
    for (const auto& [levels, times, cubic] : cases) {
        const auto gauge = LitMake<Gauge>();
        const auto track = gauge->MakeTrack(levels);
        // A curve also heeds the keys next to its span: from 20 to 30 both ends are 5, yet the 6
        // at 40 bends it, so 21 and 22 set a value.
        if (cubic) track->SetInterpolator(LitMake<CLitInterpolCubicNum<float>>());
        gauge->SetTrack(track);
        float former = -1;
        for (const auto& [time, set] : times) {
            const int before = gauge->m_nSet;
            track->Evaluate(former, time);
            EXPECT_EQ(gauge->m_nSet - before, set) << "from " << former << " to " << time;
            former = time;
        }

        // Unless the values may be others than the tracks'.
        gauge->SetTracksInSync(false);
        const int before = gauge->m_nSet;
        track->Evaluate(former, former + 1);
        EXPECT_EQ(gauge->m_nSet - before, 1);
    }
}

TEST(LitKeyMap, keeps_one_key_a_frame_of_one_property) {
    const auto keys = LitMake<CLitKeyMap>();
    EXPECT_FALSE(keys->AddKeyValue(-1, Gauge::MakeLevel(1)));
    EXPECT_FALSE(keys->AddKey(LitMake<CLitKey>(5, nullptr)));
    EXPECT_TRUE(keys->AddKeyValue(10, Gauge::MakeLevel(1)));
    EXPECT_FALSE(keys->AddKeyValue(20, LitMake<Level>(u"Gauge.Other")));
    const auto second = Gauge::MakeLevel(2);
    EXPECT_TRUE(keys->AddKeyValue(10, second));
    EXPECT_EQ(keys->GetCount(), 1);
    EXPECT_EQ(keys->GetValueAt(10), second);

    keys->AddKeyValue(20, Gauge::MakeLevel(3));
    // Time 3 lies before both keys and gets the first one.
    const std::pair<int, int> places[] = {{3, 10}, {10, 10}, {15, 10}, {25, 20}};
    for (const auto& [time, found] : places)
        EXPECT_EQ(keys->FindKeyAtOrBefore(time)->GetTime(), found);
}
