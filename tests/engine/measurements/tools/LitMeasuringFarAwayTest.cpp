#include "engine/document/managers/LitKUnitManager.h"
#include "engine/measurements/tools/LitQueryEdges.h"
#include "engine/measurements/tools/LitQueryPlanes.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/annotations/TextFixture.h"

namespace {

/// Two blocks side by side in a product that stands where the world's coordinates are coarser than
/// the digits that are shown.
class LitMeasuringFarAwayTest : public TextFixture {
protected:
    static constexpr sglVec3f PLACE{3000.1f, 2000.2f, 1000.3f};

    void SetUp() override {
        TextFixture::SetUp();
        CLitUnit length = m_core->GetUnitManager()->GetLengthUnit();
        length.m_nPrecision = 5;
        m_core->GetUnitManager()->SetLengthUnit(length);
        const LitRef<CLitKAssyGroup> product = AddGroup("Product");
        product->SetWorldFrame({PLACE, {1, 0.02f, 0}, {0, 1, 0}});
        for (const float side : {-1.0f, 1.0f})
            test::AddSolid(
                *m_core, test::MakeCubeCorners(),
                test::MakeScaled({0.2f, 0.3f, 0.1f}, {side * 0.61234f, 0, side * 0.12345f}),
                product.get());
        CLitCamera& camera = *m_viewport->GetCamera();
        camera.SetFrame({PLACE + sglVec3f{0, 0, 10}, {1, 0, 0}, {0, 1, 0}});
        camera.SetTargetPosition(PLACE);
    }

    /// What it says between two points of the product.
    template <class Tool>
    std::string Measure(const sglVec3f& from, const sglVec3f& to) {
        m_viewport->RedrawNow();
        CLitUIQueryCommands(m_viewport.get(), m_core.get()).StartTool(LitMake<Tool>());
        for (const sglVec3f& point : {from, to})
            Click({int(300 + 200 * point.x), int(200 - 200 * (point.y + 0.02f * point.x))});
        Click({590, 10});
        const auto* const measurement =
            dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
        return measurement ? measurement->GetTextString().toStdString() : std::string();
    }
};

} // namespace

TEST_F(LitMeasuringFarAwayTest, DistancesAreThoseOfTheParts) {
    constexpr sglVec3f LEFT{-0.41234f, 0.3f, 0}, RIGHT{0.41234f, 0.3f, 0};
    EXPECT_EQ(Measure<CLitQueryQuotationBetweenPoints>(LEFT, RIGHT), "0.86085 mm");
    EXPECT_EQ(Measure<CLitQueryQuotationLinePoint>({-0.41234f, 0, 0}, RIGHT), "0.86085 mm");
    EXPECT_EQ(Measure<CLitQueryQuotationBetweenPlanes>({-0.6f, 0, 0}, {0.6f, 0, 0}), "0.24690 mm");
}
