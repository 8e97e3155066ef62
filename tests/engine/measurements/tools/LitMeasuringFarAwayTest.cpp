/*
 * Measures two blocks inside a product that lies far from the origin and is slightly turned, and
 * compares the shown texts with sizes worked out from the parts' own offsets. Near 3000 a float
 * moves in steps of about 0.00024 while five decimals are shown, so sizes taken from world
 * coordinates would miss the expected digits. Clicks are given in product coordinates to Measure
 * or MeasureWith, which start a tool, place the label and return the text of what is selected
 * then. Overall dimensions come from a command instead and are read from the scene.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/measurements/tools/LitCmdAddDimensions.h"
#include "engine/measurements/tools/LitQueryEdges.h"
#include "engine/measurements/tools/LitQueryPlanes.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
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
        // The unit is a copy, so the five decimals count only once it is handed back.
        CLitUnit length = m_core->GetUnitManager()->GetLengthUnit();
        length.m_nPrecision = 5;
        m_core->GetUnitManager()->SetLengthUnit(length);
        const LitRef<CLitKAssyGroup> product = AddGroup("Product");
        // The axes end up perpendicular and of unit length, a turn of about 0.02 radians; the
        // expected box around both blocks relies on that.
        product->SetWorldFrame({PLACE, {1, 0.02f, 0}, {0, 1, 0}});
        for (const float side : {-1.0f, 1.0f})
            m_blocks.push_back(
                test::AddSolid(
                    *m_core, test::MakeCubeCorners(),
                    test::MakeScaled({0.2f, 0.3f, 0.1f}, {side * 0.61234f, 0, side * 0.12345f}),
                    product.get())
                    .get());
        CLitCamera& camera = *m_viewport->GetCamera();
        camera.SetFrame({PLACE + sglVec3f{0, 0, 10}, {1, 0, 0}, {0, 1, 0}});
        camera.SetTargetPosition(PLACE);
    }

    /// What it says of points of the product.
    template <class Tool>
    std::string Measure(std::initializer_list<sglVec3f> points, auto... settings) {
        return MeasureWith<Tool>({}, points, settings...);
    }
    // The keys go with the clicks on the parts, not with the last one, which puts the label in an
    // empty corner of the window. Unless a single text is selected afterwards, the answer is
    // empty.
    template <class Tool>
    std::string MeasureWith(Qt::KeyboardModifiers keys, std::initializer_list<sglVec3f> points,
                            auto... settings) {
        m_viewport->RedrawNow();
        CLitUIQueryCommands(m_viewport.get(), m_core.get()).StartTool(LitMake<Tool>(settings...));
        // One unit is 200 pixels and the product's origin is at pixel (300, 200). The term with
        // 0.02 follows the product's turn; z is ignored, as the view is along it.
        for (const sglVec3f& point : points)
            Click({int(300 + 200 * point.x), int(200 - 200 * (point.y + 0.02f * point.x))}, keys);
        Click({590, 10});
        const auto* const measurement =
            dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
        return measurement ? measurement->GetTextString().toStdString() : std::string();
    }

    std::vector<CLitActor*> m_blocks;
};

} // namespace

TEST_F(LitMeasuringFarAwayTest, DistancesAreThoseOfTheParts) {
    constexpr sglVec3f LEFT{-0.41234f, 0.3f, 0}, RIGHT{0.41234f, 0.3f, 0};
    // The near upper corners are 0.82468 apart in x and 0.2469 in z, hence 0.86085.
    EXPECT_EQ(Measure<CLitQueryQuotationBetweenPoints>({LEFT, RIGHT}), "0.86085 mm");
    EXPECT_EQ(Measure<CLitQueryQuotationLinePoint>({{-0.41234f, 0, 0}, RIGHT}), "0.86085 mm");
    EXPECT_EQ(Measure<CLitQueryQuotationBetweenPlanes>({{-0.6f, 0, 0}, {0.6f, 0, 0}}),
              "0.24690 mm");
}

TEST_F(LitMeasuringFarAwayTest, CirclesThroughCornersAreThoseOfThePart) {
    const std::initializer_list<sglVec3f> CORNERS = {
        {-0.41234f, 0.3f, 0}, {-0.81234f, 0.3f, 0}, {-0.81234f, -0.3f, 0}};
    // The corners form a right angle, so the side of length sqrt(0.4 * 0.4 + 0.6 * 0.6) = 0.72111
    // is the diameter.
    EXPECT_EQ(Measure<CLitQueryQuotationRadius3Points>(CORNERS, true), "R = 0.36056 mm");
    EXPECT_EQ(Measure<CLitQueryQuotationRadius3Points>(CORNERS, false), "    0.72111 mm");
    const auto* const measured = dynamic_cast<CLitActor*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(measured);
    // The anchor is relative to the block, whose middle is also the circle's centre.
    const sglVec3f center = measured->FindAnchor(0)->GetOrigin();
    EXPECT_NEAR(center.x, 0, 1e-6f);
    EXPECT_NEAR(center.y, 0, 1e-6f);
}

TEST_F(LitMeasuringFarAwayTest, ArcsAreAsLongAsOnThePart) {
    // The first two clicks are the ends and the third lies between them: the arc goes the long way
    // round, 5.10718 radians at radius 0.36056.
    EXPECT_EQ(Measure<CLitQueryQuotationArc>(
                  {{-0.41234f, 0.3f, 0}, {-0.81234f, 0.3f, 0}, {-0.81234f, -0.3f, 0}}),
              "Length = 1.84142 mm");

    GetManager().SetActorVisibilityMode(m_blocks[0], LIT_MODE_HIDDEN);
    CLitFrame place;
    place.SetOrigin({-0.61234f, 0, 0});
    test::AddSolid(*m_core, test::MakeTubeCorners(0.3f, 0.1f, 0.2f), place,
                   m_blocks[0]->GetParent());
    // The click is on the outer rim, 0.3 from the tube's axis, and one Alt-click takes the full
    // circle: 2 * pi * 0.3.
    EXPECT_EQ(MeasureWith<CLitQueryQuotationArc>(Qt::AltModifier, {{-0.31234f, 0, 0}}),
              "Length = 1.88496 mm");
}

TEST_F(LitMeasuringFarAwayTest, OverallDimensionsAreThoseOfTheParts) {
    // A single block is measured along its own axes, both together along the world's: with the
    // turn, 1.62468 by 0.6 becomes 1.63635 by 0.63237.
    const struct {
        std::vector<CLitActor*> parts;
        const char* sizes;
    } cases[] = {{{m_blocks[0]}, "0.20000 mm 0.40000 mm 0.60000 mm"},
                 {m_blocks, "0.44690 mm 1.63635 mm 0.63237 mm"}};
    for (const auto& [parts, sizes] : cases) {
        const auto overall = LitMake<CLitCmdAddDimensions>(*m_core);
        overall->SetObjects(parts);
        GetHistory().PushCommand(overall);
        QStringList texts;
        for (CLitActor* const dimension : GetScene().GetActors(LitActorCategory::LIT_TEXTS)) {
            const auto* const measured = dynamic_cast<CLitQuotation*>(dimension);
            texts << measured->GetTextString();
            // Otherwise nobody tells that the parts have changed.
            EXPECT_EQ(measured->m_radii[1], LIT_ON_BOX) << parts.size();
        }
        EXPECT_EQ(texts.join(u' ').toStdString(), sizes);
        // Otherwise the next case would also list these dimensions.
        GetHistory().Undo();
    }
}

TEST_F(LitMeasuringFarAwayTest, CoordinatesAreThoseOfASystemOnTheProduct) {
    const auto system = LitMake<CLitCS>(m_core.get());
    system->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    m_blocks[0]->GetParent()->AddChild(system.get());
    LitActorList taken;
    GetScene().TakeIn({system.get()}, taken);
    // The system sits at the lower left corner of the left block, so x reads 0.41234 + 0.81234 =
    // 1.22468.
    system->SetLocalFrame({{-0.81234f, -0.3f, 0}, {1, 0, 0}, {0, 1, 0}});
    GetScene().SetActiveCS(system);
    EXPECT_EQ(Measure<CLitQueryText1Point>({{0.41234f, 0.3f, 0}}, LitLabelMode::COORDINATES),
              "x = 1.22468\ny = 0.60000\nz = 0.22345");
}
