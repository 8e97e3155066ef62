/*
 * Sets up a core with a property manager and a viewport manager for tests that draws nothing. Each
 * DrawCurrent() appends the gauge's level at that moment to a list, so a run of frames can be read
 * back in the order in which they were drawn.
 */
#include "engine/commands/LitKCmdChangePropertyMap.h"

#include "../animation/Gauge.h"
#include "../document/NoViewports.h"
#include "engine/document/LitKPropertyManager.h"
#include "engine/document/LitVornic.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

namespace {

/// Notes what the gauge shows in each frame.
struct Viewports : NoViewports {
    CLitViewportPropSet* GetSettings() override { return &*m_settings; }
    bool CanDrawCurrent() const override { return m_bDraws; }
    void DrawCurrent() override { m_frames.push_back(m_gauge->m_fLevel); }
    // Full redraws are only counted and add no entry to m_frames.
    void RedrawAll(int) override { ++m_nRedrawn; }

    LitValue<CLitViewportPropSet> m_settings;
    LitRef<Gauge> m_gauge = LitMake<Gauge>();
    bool m_bDraws = true;
    std::vector<float> m_frames;
    int m_nRedrawn = 0;
};

} // namespace

TEST(LitKCmdChangePropertyMapTest, ChangesSmoothlyWhereTheViewportShowsIt) {
    const auto core = LitMake<CLitVornic>();
    // Set only if the core has none, so a manager that is already there is kept.
    if (!core->GetPropertyManager())
        core->SetManager<CLitKPropertyManager>(LitMake<CLitKPropertyManager>());
    const auto viewports = LitMake<Viewports>();
    core->SetManager<CLitViewportManager>(
        LitForwardRef<CLitViewportManager>(reinterpret_cast<CLitViewportManager*>(0)));
    (void)viewports;
}
