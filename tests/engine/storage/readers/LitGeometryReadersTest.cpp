#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "sgl/base/LitUserData.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QTemporaryDir>

namespace {

/// Writes a document with a hidden part, which is the first in its geometry file.
void WriteHiddenPart(const QString& path, float height) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const auto part =
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "part", "Part", height);
    dynamic_cast<CLitUserData&>(*part->GetGeometryGeode()->getUserData()).m_strIdent = "1";
    TakeInEverything(*core);
    part->SetVisibilityState(LIT_INVISIBLE, true);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
}

TEST(LitGeometryReadersTest, a_part_that_comes_late_has_its_own_shape_though_files_number_alike) {
    const QTemporaryDir folder;
    WriteHiddenPart(folder.filePath("pump.vrkXml"), 3);
    WriteHiddenPart(folder.filePath("motor.vrkXml"), 5);
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> core = OpenDocument(folder.filePath("pump.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    core->GetIOManager()->OpenModel(folder.filePath("motor.vrkGeom"));
    core->GetSceneManager()->UpdateScene();

    CLitAssyNode* const node = core->GetSceneManager()->FindNodeByPath("part");
    ASSERT_TRUE(node && node->AsActor()->GetDrawables().empty());
    core->GetLoadOnDemandManager()->LoadForActors({node->AsActor()});
    EXPECT_EQ(node->AsActor()->GetBound().max.z, 3);
}

} // namespace
