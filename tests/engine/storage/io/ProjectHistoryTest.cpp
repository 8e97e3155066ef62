/*
 * Saves a project once, reopens it, puts its history a year ahead as if the clock had been set
 * back since, and saves four more times. The list of entries has to grow by one per save, and no
 * later entry may take its date from the one that lies ahead.
 */
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/io/LitVersionHistory.h"
#include "tests/engine/storage/DocumentFixture.h"

TEST(ProjectHistoryTest, each_save_is_named_once_also_after_the_clock_was_set_back) {
    const QTemporaryDir folder;
    const auto save = [&folder](const CLitVornic& core, const char* name) {
        return core.GetIOManager()->SaveByExtension(core.GetDocumentPath(), folder.filePath(name),
                                                    {});
    };
    const LitRef<CLitVornic> made = MakeDocument();
    made->GetSceneManager()->CreateScene();
    AddPart(*made, *made->GetSceneManager()->GetAssyRoot(), "gear", "Gear", 5);
    TakeInEverything(*made);
    ASSERT_TRUE(save(*made, "a.vrkProj"));

    const LitRef<CLitVornic> core = OpenDocument(folder.filePath("a.vrkProj"));
    const auto& saves = core->GetProjectSet()->GetVersionHistory().m_entries;
    ASSERT_EQ(saves.size(), 1u);
    const QDateTime ahead = QDateTime::currentDateTime().addYears(1);
    saves[0]->SetDateTime(ahead);
    core->GetIOManager()->GetVersionHistory()->m_entries.at(0)->SetDateTime(ahead);
    for (const char* const name : {"a.vrkProj", "copy.vrk", "a.vrkProj", "a.vrkProj"})
        ASSERT_TRUE(save(*core, name));
    // saves is a reference to the list itself, so it shows what was added meanwhile: 1 entry from
    // the first save and 4 from the loop.
    EXPECT_EQ(saves.size(), 5u);
    for (std::size_t i = 1; i < saves.size(); ++i)
        EXPECT_LT(saves[i]->GetDateTime(), ahead) << i;
}
