/*
 * Checks that a bill of materials shows one volume for equal parts whose groups differ in rotation
 * and scale, and none once the sizes differ. Two parts with the same BOM id are compared through
 * the cell of their common line.
 */
#include "engine/bom/LitKBOMManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

TEST(LitBOMCellTest, EqualPartsHaveOneSizeHoweverTheirGroupsAreTurnedAndScaled) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const auto addPart = [&](const QString& ident, const CLitFrame& place, float volume) {
        const auto group = LitMake<CLitKAssyGroup>(core.get());
        group->SetName("Group " + ident);
        group->SetLocalFrame(place);
        core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
        const auto part = AddPart(*core, *group, ident, "Bolt", 0);
        part->StoreVolume(volume);
        const auto line = LitMake<CLitPropString>(LIT_BOM_ID);
        line->SetValue("1");
        part->SetBomId(line.get());
        part->AddNeutralProperty(line->GetID());
        return part;
    };
    const float angle = 0.7f, scale = 25.4f;
    const sglVec3f x{std::cos(angle), std::sin(angle), 0}, y{-std::sin(angle), std::cos(angle), 0};
    CLitFrame inches;
    inches.SetMatrix({{scale * x.x, scale * x.y, 0, 0, scale * y.x, scale * y.y, 0, 0, 0, 0, scale,
                       0, 0, 0, 0, 1}});
    const float volume = 0.3f;
    // Scale 25.4 multiplies volume by its cube, so 0.3 inside the scaled group equals 0.3 *
    // 16387.06 = 4916.12 outside, shown as 4.92 cm³.
    addPart("A", {}, volume * scale * scale * scale);
    const auto turned = addPart("B", inches, volume);
    TakeInEverything(*core);
    const CLitKBOMManager& bom = *core->GetBOMManager();
    const auto getVolume = [&] {
        return bom.GetCell(bom.GetSortedItems().front().get(), "Actor.Prop.Volume", false)
            .m_Text.toStdString();
    };
    EXPECT_EQ(getVolume(), "4.92 cm³");
    // Eight millionths more would still round to 4.92, so the empty cell shows that the values are
    // compared, not their texts.
    turned->StoreVolume(volume * 1.000008f);
    EXPECT_EQ(getVolume(), "");
}

} // namespace
