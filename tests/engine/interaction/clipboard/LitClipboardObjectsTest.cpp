#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/selection/LitKSelectionManager.h"
#include "tests/engine/paper/WidgetFixture.h"

namespace {

using LitClipboardObjectsTest = WidgetFixture;

} // namespace

TEST_F(LitClipboardObjectsTest, ALabelWhosePartLiesOutsideTheWindowComesIntoSight) {
    const auto part = AddMesh("Plate", 0, 0);
    AddMesh("Other", 0, 0);
    const auto label = AddText<CLitTextMultiplePoints>("Seal", part.get(), {0.1f, 0, 0});
    GetSelections().Select(label.get());
    Look();
    ASSERT_TRUE(GetSelections().Copy());
    // The last one is behind the camera.
    for (const CLitFrame& place : {At(40, 0), At(-40, 30), At(0, 0, 1000)}) {
        part->SetWorldFrame(place);
        ASSERT_TRUE(GetSelections().Paste());
        auto* const text = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
        ASSERT_TRUE(text);
        Look();
        EXPECT_TRUE(QRectF(QPointF(), SIZE).contains(GetBox(*text)));
        EXPECT_EQ(text->GetAnchorPart(), part.get());
        EXPECT_EQ(text->GetCalloutAlignment(), LIT_ALIGN_FREE_3D);
    }
}

TEST_F(LitClipboardObjectsTest, LabelsWhosePartsLieOutsideTheWindowDontGatherInItsCorner) {
    const auto away = AddMesh("Away", 0, 0), near = AddMesh("Near", 0, 0);
    std::vector<CLitModifiable*> labels;
    for (const auto& [name, part] : {std::pair{"First", away}, {"Second", away}, {"Third", near}})
        labels.push_back(AddText<CLitTextMultiplePoints>(name, part.get(), {0.1f, 0, 0}).get());
    away->SetWorldFrame(At(40, 30));
    // With and without one that is in sight anyway.
    for (const std::size_t count : {3, 2}) {
        const auto selection = LitMake<CLitSelection>();
        for (std::size_t i = 0; i < count; ++i)
            selection->Add(labels[i]);
        GetSelections().SetSelection(*selection);
        Look();
        ASSERT_TRUE(GetSelections().Copy());
        ASSERT_TRUE(GetSelections().Paste());
        Look();
        const auto isSeen = [&](CLitModifiable* text) {
            return QRectF(QPointF(), SIZE).contains(GetBox(dynamic_cast<CLitText&>(*text)));
        };
        const auto pasted = GetSelections().GetSelection()->GetList();
        EXPECT_EQ(pasted.size(), count);
        EXPECT_EQ(std::ranges::count_if(pasted, isSeen), 1) << count;
    }
}
