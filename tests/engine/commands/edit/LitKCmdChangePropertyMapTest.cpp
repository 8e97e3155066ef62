/*
 * Checks that a property change can run smoothly through intermediate values while a viewport
 * draws, and that its switches can be written to XML and read back. Viewports takes the place of
 * the real viewport manager and notes the gauge's level at each drawing, so the first test can
 * follow the course from 4 to 8.
 */
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"

#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "platform/Xml.h"
#include "tests/engine/animation/Gauge.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

/// Notes what the gauge shows in each frame.
struct Viewports : CLitViewportManager {
    bool CanDrawCurrent() const override { return m_bDraws; }
    void DrawCurrent() override { m_frames.push_back(m_gauge->m_fLevel); }
    void RedrawAll(int) override { ++m_nRedrawn; }

    LitRef<Gauge> m_gauge = LitMake<Gauge>();
    bool m_bDraws = true;
    std::vector<float> m_frames;
    int m_nRedrawn = 0;
};

} // namespace

TEST(LitKCmdChangePropertyMapTest, ChangesSmoothlyWhereAViewportShowsIt) {
    const auto core = LitMake<CLitVornic>();
    const auto viewports = LitMake<Viewports>();
    core->SetManager<CLitViewportManager>(viewports);

    const auto command = LitMake<CLitKCmdChangePropertyMap>(core.get());
    command->GetMap().SetProperty(viewports->m_gauge.get(), Gauge::MakeLevel(8));
    command->SetSmooth(true);
    command->SetRefreshing(true);
    // Starts anew from level 4 with no frames noted, so the runs don't influence each other.
    // Whatever the frames show, the level must be 8 in the end.
    const auto apply = [&](std::uint32_t time, bool draws) {
        viewports->m_gauge->m_fLevel = 4;
        viewports->m_frames.clear();
        viewports->SetCameraSmoothTime(time);
        viewports->m_bDraws = draws;
        EXPECT_TRUE(command->Apply());
        EXPECT_EQ(viewports->m_gauge->m_fLevel, 8);
    };
    // A busy machine may need more time until it draws something in between.
    const auto isBetween = [](float level) { return level > 4 && level < 8; };
    // No frames are noted yet, so the first run takes place in any case. The time doubles from 40
    // up to 10240; the next value, 20480, ends the test as failed.
    for (std::uint32_t time = 40; std::ranges::none_of(viewports->m_frames, isBetween); time *= 2) {
        ASSERT_LT(time, 20000u);
        apply(time, true);
        ASSERT_FALSE(viewports->m_frames.empty());
        EXPECT_EQ(viewports->m_frames.front(), 4);
        EXPECT_TRUE(std::ranges::is_sorted(viewports->m_frames));
        EXPECT_LT(viewports->m_frames.back(), 8.1f);
    }
    viewports->m_nRedrawn = 0;
    apply(1, true);
    EXPECT_TRUE(viewports->m_frames.empty());
    apply(40, false);
    EXPECT_TRUE(viewports->m_frames.empty());
    // A time of 1 and a viewport that can't draw both lead to the value without frames in between,
    // with two redrawings in total.
    EXPECT_EQ(viewports->m_nRedrawn, 2);
}

TEST(LitKCmdChangePropertyMapTest, ReadsItsSwitches) {
    const auto command = LitMake<CLitKCmdChangePropertyMap>(nullptr);
    platform::XmlDocument document;
    command->SetSmooth(true);
    command->SaveXml(document.root());
    const platform::XmlElement element = document.documentElement();
    element.setAttribute("Refresh", "true");
    const auto read = LitMake<CLitKCmdChangePropertyMap>(nullptr);
    read->LoadXml(element, nullptr);
    EXPECT_TRUE(read->IsSmooth());
    platform::XmlDocument written;
    read->SaveXml(written.root());
    EXPECT_EQ(written.documentElement().attribute("Refresh"), "0") << "only 1 switches it on";
    EXPECT_FALSE(read->Apply());
}
