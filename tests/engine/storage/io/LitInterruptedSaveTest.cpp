/*
 * Kills a program in the middle of saving and checks that the document on disk is still one whole
 * generation. The parent saves generation 0 itself, so a complete document exists before the first
 * kill. It then starts its own executable with a filter for the disabled test and hands over the
 * path in an environment variable. The child prints a word once its first save is done, and only
 * then does the parent wait a little and kill it.
 */
#include "engine/settings/preferences/LitPreferences.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"

#include <QCoreApplication>
#include <QProcess>

#include <cstdio>
#include <thread>

namespace {

constexpr auto PATH_VARIABLE = "LIT_TEST_DOCUMENT";
constexpr std::size_t PARTS = 100;

/// All parts carry the same number, in their names (XML) and their places (geometry).
void SaveGeneration(const QString& path, int number) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    for (std::size_t i = 0; i < PARTS; ++i)
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), QStringLiteral("p%1").arg(i),
                QString::number(number), float(number));
    TakeInEverything(*core);
    // Aborting also ends the endless loop of the child. If that happens before the child has
    // printed its word, the wait in KillSaves returns false and the test fails.
    if (!core->GetIOManager()->SaveByExtension({}, path, {})) std::abort();
}

void ExpectOneGeneration(const QString& path) {
    const LitRef<CLitVornic> core = OpenDocument(path);
    EXPECT_EQ(ErrorsOf(*core), "");
    LitActorList parts;
    core->GetSceneManager()->GetAllActors(parts);
    // The ground is an actor too and would make the count 101.
    std::erase_if(parts, [](const CLitActor* actor) { return actor->IsGround(); });
    ASSERT_EQ(parts.size(), PARTS);
    for (const CLitActor* part : parts) {
        ASSERT_EQ(part->GetDisplayName(), parts.front()->GetDisplayName());
        ASSERT_EQ(part->GetDrawables().size(), 1u);
        const auto& set = dynamic_cast<const sglGeoSet&>(*part->GetDrawables().front());
        // The name comes from the XML and the corner from the geometry, so names of generation 5
        // with geometry of generation 4 fail here as 4 against 5.
        ASSERT_EQ(same::ListCorners(set).front()[2], part->GetDisplayName().toFloat());
    }
}

void KillSaves(const QString& fileName) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(fileName);
    SaveGeneration(path, 0);

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(PATH_VARIABLE, path);
    // With sharding inherited, the child could find its only test assigned to another shard and
    // exit without saving.
    environment.remove("GTEST_TOTAL_SHARDS");
    environment.remove("GTEST_SHARD_INDEX");
    constexpr int KILLS = 12;
    for (int i = 0; i < KILLS; ++i) {
        QProcess program;
        program.setProcessEnvironment(environment);
        program.start(QCoreApplication::applicationFilePath(),
                      {"--gtest_filter=*DISABLED_saves_until_it_is_killed",
                       "--gtest_also_run_disabled_tests"});
        while (!program.readAllStandardOutput().contains("saving"))
            ASSERT_TRUE(program.waitForReadyRead(-1));
        // Spreads the kills over 50 ms: 0, 7919, 15838 and so on up to 47514 microseconds for i =
        // 6, then 55433 wraps to 5433 for i = 7.
        std::this_thread::sleep_for(std::chrono::microseconds((i * 7919) % 50000));
        program.kill();
        program.waitForFinished();
        SCOPED_TRACE(i);
        ExpectOneGeneration(path);
    }
}

} // namespace

TEST(LitInterruptedSaveTest, leaves_the_old_package_or_the_new_one) { KillSaves("a.vrk"); }

TEST(LitInterruptedSaveTest, leaves_the_old_files_or_the_new_ones) { KillSaves("a.vrkXml"); }

// What the two above start and kill.
TEST(LitInterruptedSaveTest, DISABLED_saves_until_it_is_killed) {
    const QString path = qEnvironmentVariable(PATH_VARIABLE);
    ASSERT_FALSE(path.isEmpty());
    CLitPreferences::GetInstance().SetPathFolderWork(QFileInfo(path).path() + "/work");
    for (int number = 1;; ++number) {
        SaveGeneration(path, number);
        // The word is needed once. Kills therefore fall into generation 2 or later, when there is
        // already a document to replace.
        if (number > 1) continue;
        std::puts("saving");
        // Output to a pipe is buffered, so without the flush the parent would go on waiting for
        // the word.
        std::fflush(stdout);
    }
}
