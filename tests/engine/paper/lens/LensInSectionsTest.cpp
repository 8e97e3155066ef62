/*
 * Checks that peeling with the lens passes over parts that a cutting plane has already taken away,
 * by selecting through the lens at two depths.
 */
#include "engine/paper/lens/LitDigger.h"
#include "engine/views/LitUICommands.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/paper/WidgetFixture.h"

namespace {

using LensInSections = WidgetFixture;

} // namespace

TEST_F(LensInSections, WhatIsTakenAwayIsNotPeeledOnceMore) {
    constexpr QPoint MIDDLE{300, 200};
    const auto addPlate = [this](float z) {
        return AddPart<CLitActorMesh>({MakeRectangle({-0.8, -0.8, 1.6, 1.6}, z)});
    };
    const auto inner = addPlate(-0.5f), outer = addPlate(0.5f);
    for (const float z : {0.7f, 0.8f, 0.9f, 1.0f})
        addPlate(z);
    // The plane at z = 0.6 cuts away the four plates above it, which leaves the plane, outer and
    // inner to peel: 0.4 × 3 = 1.2 takes one of them, 0.7 × 3 = 2.1 takes two.
    test::AddPlane(*m_core, {0, 0, 0.6f}, {0, 0, -1});

    CLitUICommands(m_viewport.get(), m_core.get()).ToggleDigger();
    Click(MIDDLE);
    m_viewport->RedrawNow();
    CLitDigger& lens = *m_viewport->GetDigger();
    for (const LitLensButton button : {LIT_BUTTON_TOOLS, LIT_BUTTON_ONION_SKIN})
        Click(lens.GetButton(button).GetCenter().toPoint());
    // Of three things the plane itself is the first.
    for (const auto& [depth, part] : {std::pair{0.4f, outer}, {0.7f, inner}}) {
        lens.GetCurrentRenderer().m_fDepth = depth;
        Look();
        Click(MIDDLE + QPoint(20, 20));
        EXPECT_EQ(GetSelected(), Objects{part.get()}) << depth;
    }
}
