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
    const auto apply = [&](std::uint32_t time, bool draws) {
        viewports->m_gauge->m_fLevel = 4;
        viewports->m_frames.clear();
        viewports->SetCameraSmoothTime(time);
        viewports->m_bDraws = draws;
        EXPECT_TRUE(command->Apply());
        EXPECT_EQ(viewports->m_gauge->m_fLevel, 8);
    };
    apply(40, true);
    ASSERT_GT(viewports->m_frames.size(), 1u);
    EXPECT_EQ(viewports->m_frames.front(), 4);
    EXPECT_TRUE(std::ranges::is_sorted(viewports->m_frames));
    EXPECT_LT(viewports->m_frames.back(), 8.1f);
    apply(1, true);
    EXPECT_TRUE(viewports->m_frames.empty());
    apply(40, false);
    EXPECT_TRUE(viewports->m_frames.empty());
    EXPECT_EQ(viewports->m_nRedrawn, 3);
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
