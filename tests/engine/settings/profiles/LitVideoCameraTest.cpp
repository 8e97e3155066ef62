/*
 * Checks how many anti-aliasing passes a picture gets while a video is captured: the number of the
 * current video profile where that profile asks for it, otherwise the one in the global
 * preferences. The test moves the keyframer's time to cause a redraw, and a small viewport
 * manager, registered with the core, writes down the mode and pass count it finds at that moment.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitVideoCameraManager.h"
#include "engine/viewport/LitViewportManager.h"

#include <gtest/gtest.h>

namespace {

/// Notes with which settings it was drawn.
struct Screen : CLitViewportManager {
    void RedrawCurrent(int mode) override {
        m_nMode = mode;
        // Read during the redraw because the profile's number holds only then; afterwards the
        // preference reads 3 again, as the test checks.
        m_nPasses = CLitPreferences::GetInstance().GetAntiAliasingNbPass();
    }

    int m_nMode = -1;
    std::uint32_t m_nPasses = 0;
};

TEST(LitVideoCameraTest, pictures_of_a_video_are_drawn_as_its_profile_says) {
    const LitRef<CLitVornic> core = LitMake<CLitVornic>();
    const LitRef<Screen> screen = LitMake<Screen>();
    core->SetManager<CLitViewportManager>(screen);
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetAntiAliasingNbPass(3);
    CLitKKeyframer* const keyframer = core->GetKeyframer();
    keyframer->SetCapturing(true);
    keyframer->SetTimePos(1, keyframer, true);
    EXPECT_EQ(screen->m_nMode, 0);
    EXPECT_EQ(screen->m_nPasses, 3u);

    CLitVideoCameraProperties* const video = core->GetVideoCameraManager()->GetCurrentProfile();
    video->SetVideoCameraAA(true);
    video->SetVideoCameraAAPassNumber(7);
    keyframer->SetTimePos(2, keyframer, true);
    EXPECT_EQ(screen->m_nMode, 3);
    EXPECT_EQ(screen->m_nPasses, 7u);
    EXPECT_EQ(preferences.GetAntiAliasingNbPass(), 3u);

    // Type 0 brings back the 3 passes of the preferences, though the profile still has
    // anti-aliasing on with 7.
    video->SetVideoCameraAAType(0);
    keyframer->SetTimePos(3, keyframer, true);
    EXPECT_EQ(screen->m_nPasses, 3u);
    // The preferences are one instance for the whole process, so the 3 set here would otherwise
    // carry over into later tests.
    preferences.RemoveAll();
}

} // namespace
