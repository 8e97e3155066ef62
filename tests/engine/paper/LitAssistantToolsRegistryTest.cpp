/*
 * Checks how the registry picks one of several alignment tools near the pointer and how long it
 * keeps that tool lit. Each GuideLine enters itself in the registry when built; during Catch() it
 * answers the hit test and reports its distance through Record(). A tool that has been clicked
 * stays lit, wherever the pointer goes, until EndMove() and the next Catch().
 */
#include "engine/paper/LitAssistantToolsRegistry.h"
#include "engine/paper/LitIAssistantTools.h"
#include "Fennix/object/LitRef.h"

#include <gtest/gtest.h>

namespace {

/// One tool, which reaches 5 pixels to each side of a vertical line.
struct GuideLine : CLitIAssistantTools, CLitIDrawAssistantTools {
    GuideLine(CLitAssistantToolsRegistry& registry, int x) : m_registry(registry), m_nX(x) {
        m_tools = {1};
        m_bToolsEnabled = true;
        registry.Register(*this);
    }
    bool HitTestTool(const QPoint& cursor, std::int32_t tool) override {
        // Negative within reach and 0 at its limit, so a line at 10 is still hit from 15: |15 -
        // 10| - 5 = 0.
        const int distance = std::abs(cursor.x() - m_nX) - 5;
        m_registry.Record(this, tool, float(distance));
        return distance <= 0;
    }
    bool OnToolClick(std::int32_t, CLitObject*) override { return ++m_nAligned; }
    CLitIDrawAssistantTools* GetDrawAssistantTools() override { return this; }
    sglVec2f GetToolPosition(CLitViewport&, std::int32_t) override { return {}; }
    bool IsDrawable(CLitViewport&) const override { return true; }

    CLitAssistantToolsRegistry& m_registry;
    int m_nX, m_nAligned = 0;
};

TEST(LitAssistantToolsRegistryTest, TheFirstToolCatchesAndStaysLitWhileItAligns) {
    const auto registry = LitMake<CLitAssistantToolsRegistry>();
    GuideLine first(*registry, 10), second(*registry, 14);
    EXPECT_FALSE(registry->Catch({50, 0}, nullptr));
    EXPECT_FALSE(registry->Catch({40, 0}, nullptr));
    EXPECT_FALSE(registry->HasChanged());
    // Both lines are hit, at distances 0 and -4. The second is nearer, but the one registered
    // first wins and the other is only dimmed.
    EXPECT_TRUE(registry->Catch({15, 0}, nullptr));
    EXPECT_TRUE(registry->HasChanged());
    EXPECT_EQ(first.m_nIconAlpha, 255);
    EXPECT_EQ(second.m_nIconAlpha, registry->m_nDimAlpha);

    EXPECT_TRUE(registry->Catch({12, 0}, registry.get()));
    EXPECT_EQ(std::pair(first.m_nAligned, second.m_nAligned), std::pair(1, 0));
    registry->Catch({50, 0}, nullptr);
    EXPECT_FALSE(registry->HasChanged());
    EXPECT_TRUE(first.IsHovered(1) && first.IsSelected(1));

    registry->EndMove();
    registry->Catch({50, 0}, nullptr);
    EXPECT_TRUE(registry->HasChanged());
    EXPECT_FALSE(first.IsHovered(1) || first.IsSelected(1));
}

} // namespace
