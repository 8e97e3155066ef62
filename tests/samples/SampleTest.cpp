/*
 * Writes a generated document to disk, opens the file and expects the same content, with STEP as
 * the tolerance. The fixture holds the temporary folder and SaveAndOpen, which checks the save and
 * the errors of the opened document on the way. The tests vary the file extension, the undo
 * history or the loading preference around that round trip. Two go further: one exchanges the mesh
 * of a part and looks for readings in the errors, the other starts from a stored file.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/measurements/base/LitChangedParts.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "Fennix/property/LitPropColor.h"
#include "platform/Folders.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/samples/SampleDocument.h"

#include <QCoreApplication>
#include <QDir>

#include <algorithm>

namespace {

/// Half a step of 16 bits over the largest part, with some room for rounding.
constexpr float STEP = 0.002f;

class SampleTest : public testing::Test {
protected:
    // Uses EXPECT, not ASSERT, so a failed save is recorded and the opening is still tried. The
    // file stays in m_folder under this name, and a test may open it again later.
    LitRef<CLitVornic> SaveAndOpen(const CLitVornic& core, const QString& name) {
        const QString path = m_folder.filePath(name);
        EXPECT_TRUE(core.GetIOManager()->SaveByExtension({}, path, {}));
        const LitRef<CLitVornic> again = OpenDocument(path);
        EXPECT_EQ(ErrorsOf(*again), "");
        return again;
    }

    // Made anew for each test and removed with its files afterwards, so tests can reuse names such
    // as sample.vrk.
    QTemporaryDir m_folder;
};

} // namespace

TEST_F(SampleTest, comes_back_from_a_package) {
    const LitRef<CLitVornic> core = MakeSample();
    const LitRef<CLitVornic> again = SaveAndOpen(*core, "sample.vrk");
    ExpectSameDocument(*core, *again, STEP);
    // What was read once is written as it was.
    ExpectSameDocument(*again, *SaveAndOpen(*again, "again.vrk"), STEP);
}

TEST_F(SampleTest, comes_back_from_files_side_by_side) {
    const LitRef<CLitVornic> core = MakeSample();
    ExpectSameDocument(*core, *SaveAndOpen(*core, "sample.vrkXml"), STEP);
}

TEST_F(SampleTest, comes_back_from_a_project) {
    const LitRef<CLitVornic> core = MakeSample();
    // Such views stand in a file of their own.
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
        view->m_bAlwaysSave = false;
    ExpectSameDocument(*core, *SaveAndOpen(*core, "sample.vrkProj"), STEP);
}

TEST_F(SampleTest, comes_back_after_changes_undo_and_redo) {
    const LitRef<CLitVornic> core = SaveAndOpen(*MakeSample(), "sample.vrk");
    LitActorList parts;
    core->GetSceneManager()->GetAllActors(parts);
    // Guards the fixed indices 3 and 20 below.
    ASSERT_GT(parts.size(), 50u);
    // Pushes a command of its own on each call, so the two paintings are separate steps for Undo
    // and Redo. The red value differs between the calls, while green and blue stay at 20 and 30.
    const auto paint = [&](CLitActor* part, std::uint8_t red) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
        const auto color = LitMake<CLitPropColor>(u"Actor.Color");
        color->SetValue({red, 20, 30});
        command->GetMap().SetProperty(part, color);
        core->GetCommandManager()->PushCommand(command);
    };
    paint(parts[3], 200);
    paint(parts[20], 90);
    core->GetCommandManager()->Undo();
    // Saving in the middle of the history must write the document as it stands now, without the
    // step that could still be redone.
    ExpectSameDocument(*core, *SaveAndOpen(*core, "undone.vrk"), STEP);
    core->GetCommandManager()->Redo();
    ExpectSameDocument(*core, *SaveAndOpen(*core, "redone.vrk"), STEP);
}

TEST_F(SampleTest, parts_that_come_later_look_the_same) {
    const LitRef<CLitVornic> core = SaveAndOpen(*MakeSample(), "sample.vrk");
    // The preferences are one instance for the whole process. The switch is on just while the
    // second document opens, and off again before the comparison and before other tests open
    // documents.
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> late = OpenDocument(m_folder.filePath("sample.vrk"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    ExpectSameDocument(*core, *late, STEP);
}

TEST_F(SampleTest, its_dimensions_are_told_once_the_shaft_is_another) {
    ASSERT_TRUE(MakeSample()->GetIOManager()->SaveByExtension({}, m_folder.filePath("a.vrk"), {}));
    // The first pass runs TellOfChangedParts once on the unchanged document, which must give no
    // errors; the second goes without that call. After the exchange of the mesh both must report
    // the same three readings.
    for (const bool wasOpened : {true, false}) {
        SCOPED_TRACE(wasOpened);
        const LitRef<CLitVornic> core = OpenDocument(m_folder.filePath("a.vrk"));
        if (wasOpened) TellOfChangedParts(*core);
        EXPECT_EQ(ErrorsOf(*core), "");
        const LitActorList parts =
            core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
        const auto shaft = std::ranges::find(parts, QString("Planet carrier with output shaft"),
                                             &CLitActor::GetDisplayName);
        ASSERT_NE(shaft, parts.end());
        const auto other = test::AddSolid(*core, test::MakeTubeCorners(12, 0, 30));
        ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(*shaft, other.get()));
        TellOfChangedParts(*core);
        const std::string message = ErrorsOf(*core);
        for (const char* const reading : {"19.00 mm", "32.00 mm", "250.50 mm"})
            EXPECT_NE(message.find(reading), message.npos) << message;
    }
}

// As the first build that could write it has written it.
TEST_F(SampleTest, opens_from_an_earlier_build) {
    // The resources beside the program are a link into the checkout.
    const QDir checkout = QFileInfo(QDir(platform::resourcesFolder()).canonicalPath()).dir();
    // canonicalPath follows the link and dir() takes the parent, so resources found at
    // /work/tree/resources give /work/tree as the checkout.
    const LitRef<CLitVornic> core =
        OpenDocument(checkout.filePath("tests/samples/first-sample.vrk"));
    EXPECT_EQ(ErrorsOf(*core), "");
    LitActorList parts;
    core->GetSceneManager()->GetAllActors(parts);
    // Special actors go first, so the count of 64 and the check for drawables concern the
    // remaining parts alone.
    std::erase_if(parts, [](const CLitActor* part) { return part->IsSpecialActor(); });
    EXPECT_EQ(parts.size(), 64u);
    for (const CLitActor* part : parts)
        EXPECT_FALSE(part->GetDrawables().empty()) << part->GetDisplayName().toStdString();
    EXPECT_EQ(core->GetKeyframer()->GetMarkers().size(), 11u);
    // The copy goes to the temporary folder, which leaves the stored file as it is.
    ExpectSameDocument(*core, *SaveAndOpen(*core, "again.vrk"), STEP);
}
