/*
 * Exercises a document core together with what surrounds it: managers, modes, the command factory,
 * preferences and work folders on disk. Most tests make a core, change something through one of
 * its managers and look at what the core or a second one reports. The preferences are single
 * instances shared by the whole process, so tests that change them put the former values back at
 * the end. The last tests work on real folders and on the process's limit for open files.
 */
#include "engine/document/core/LitVornic.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/managers/LitKFluxManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/services/LitErrorManager.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTemporaryFile>

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>

namespace {

struct CountedErrors : CLitErrorManager {
    void OnError(CLitObject*, CLitError*) override { ++m_nErrors; }
    int m_nErrors = 0;
};

TEST(LitVornicTest, ManagersKnowTheirCoreUntilTheyLeaveIt) {
    const auto core = LitMake<CLitVornic>();
    ASSERT_TRUE(core->GetUnitManager());
    EXPECT_EQ(core->GetUnitManager()->GetVornic(), core.get());

    // This reference keeps the old manager alive after the core lets go of it.
    const LitRef<CLitKUnitManager> former = core->GetUnitManager();
    core->SetManager<CLitKUnitManager>(LitMake<CLitKUnitManager>());
    EXPECT_NE(core->GetUnitManager(), former.get());
    EXPECT_EQ(former->GetVornic(), nullptr);
    EXPECT_EQ(core->GetUnitManager()->GetVornic(), core.get());
}

TEST(LitVornicTest, OnlyTheErrorManagerInPlaceHearsOfErrors) {
    const auto core = LitMake<CLitVornic>();
    const auto first = LitMake<CountedErrors>(), second = LitMake<CountedErrors>();
    const auto error = LitMake<CLitError>(CLitError::LIT_XML_FAILED);
    core->SetErrorManager(first);
    core->SetErrorManager(second);
    core->Send(&CLitIObsError::OnError, core.get(), error.get());
    // Takes second out again, so the error sent next is counted nowhere.
    core->SetErrorManager(nullptr);
    core->Send(&CLitIObsError::OnError, core.get(), error.get());
    EXPECT_EQ(first->m_nErrors, 0);
    EXPECT_EQ(second->m_nErrors, 1);
}

TEST(LitVornicTest, EachManagerWritesOneSection) {
    const auto core = LitMake<CLitVornic>();
    platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("DocumentVRK");
    const platform::XmlElement written = root.appendElement("Server");
    written.setAttribute("Type", "CLitUnitManager");
    core->WriteManagers(root, nullptr);
    // The manager finds a section of its type and neither fills nor replaces it.
    EXPECT_FALSE(written.firstChild());

    written.remove();
    core->WriteManagers(root, nullptr);
    int sections = 0;
    for (const platform::XmlElement& section : root.children("Server"))
        if (section.attribute("Type") == "CLitUnitManager") {
            ++sections;
            EXPECT_TRUE(section.child("Unit.Length"));
        }
    EXPECT_EQ(sections, 1);
}

struct Views : CLitViewportManager {
    // Hands back no view, so changing the mode must work without one. The log shows that it was
    // asked for.
    LitForwardRef<CLitView> CaptureView() override {
        m_log += "capture ";
        return nullptr;
    }
    std::string m_log;
};

struct ModeWatch : CLitIObsVornic {
    void OnModeChanged(CLitObject*, const LitVornicMode* mode) override {
        // Logs the mode's number: 1 for the view mode and 0 for the animation mode.
        m_log += "changed" + std::to_string(int(*mode)) + ' ';
    }
    void OnModeApplied(CLitObject*, const LitVornicMode* mode) override {
        m_log += "applied" + std::to_string(int(*mode)) + ' ';
    }
    std::string m_log;
};

TEST(LitVornicTest, ViewModeRestsTheAnimation) {
    const auto core = LitMake<CLitVornic>();
    core->GetSceneManager()->CreateScene();
    CLitKKeyframer& keyframer = *core->GetKeyframer();
    keyframer.SetTimePos(12, nullptr, true);
    ModeWatch watch;
    core->AddObserver(&watch);

    // Without a viewport the request is ignored: the mode stays and observers hear nothing.
    core->SetMode(LitVornicMode::LIT_VIEW_MODE);
    EXPECT_TRUE(core->IsAnimationMode());
    EXPECT_EQ(watch.m_log, "");

    const auto views = LitMake<Views>();
    core->SetManager<CLitViewportManager>(views);
    ASSERT_TRUE(views->AddViewport(LitMake<CLitViewport>().get()));

    core->SetMode(LitVornicMode::LIT_VIEW_MODE);
    EXPECT_EQ(views->m_log, "capture ");
    EXPECT_TRUE(keyframer.IsAutoKey()) << "the animation will record when it returns";
    EXPECT_TRUE(keyframer.IsKeepingPosition());
    // Asking for the mode that is already set tells observers nothing, so the log below has one
    // pair for each real change.
    core->SetMode(LitVornicMode::LIT_VIEW_MODE);
    core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_EQ(watch.m_log, "changed1 applied1 changed0 applied0 ");
    EXPECT_TRUE(keyframer.IsAutoKey());
    EXPECT_FALSE(keyframer.IsKeepingPosition());
    EXPECT_EQ(keyframer.GetTime(), 12);
    // The watch is destroyed before the core, which must not be left with a pointer to it.
    core->RemoveObserver(&watch);
}

TEST(LitVornicTest, CommandsAreMadeByTheNamesThatTheyWrite) {
    const auto core = LitMake<CLitVornic>();
    const CLitCommandInstanceFactory& factory = *core->GetFluxManager()->GetCommandFactory();
    for (const char* name :
         {"CLitCmdChangePropertyMap", "CLitKCmdChangePropertyMap", "CLitCmdChangePropertySet",
          "CLitCmdChangeSelection", "CLitCmdChangeTimePos", "CLitCmdChangeActors",
          "CLitCmdTransform", "CLitCmdFade", "CLitCmdChangeVisibility", "CLitCmdChangeListViews",
          "CLitCmdChangeViewsOrder", "CLitCmdChangeView"}) {
        const LitRef<CLitCommand> command = factory.Create(name);
        ASSERT_TRUE(command) << name;
        // A command saved under its class name can be made again from that name.
        EXPECT_EQ(command->GetClassName(), name);
    }
    // This name gives a plain composite, so the type is checked instead of the name.
    EXPECT_TRUE(dynamic_cast<CLitCmdComposite*>(factory.Create("CLitKCmdComposite").get()));
    EXPECT_FALSE(factory.Create("clitcmdchangepropertymap"));
    EXPECT_FALSE(factory.Create(QString()));
}

TEST(LitVornicTest, PreferencesReachOpenDocuments) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const std::uint32_t former = preferences.GetMaxUndo();
    const auto core = LitMake<CLitVornic>();
    EXPECT_EQ(core->GetCommandManager()->GetUndoLimit(), former);
    // The open document follows at once, without being made anew.
    preferences.SetMaxUndo(former + 7);
    EXPECT_EQ(core->GetCommandManager()->GetUndoLimit(), former + 7);
    preferences.SetMaxUndo(former);
}

TEST(LitVornicTest, NewDocumentsHaveTheUnitsThatTheUserPrefers) {
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    const CLitUnit former = defaults.GetLengthUnit();
    const CLitUnit preferred(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_CENTIMETER, 4, '.',
                             CLitUnit::LIT_UNIT_SHORT_NAME, 1);
    defaults.SetLengthUnit(preferred);
    const auto core = LitMake<CLitVornic>();
    // Set back before the comparison, so the document must have taken the unit when it was made.
    defaults.SetLengthUnit(former);
    EXPECT_EQ(core->GetUnitManager()->GetLengthUnit().FormatValue(25, true),
              preferred.FormatValue(25, true));
}

TEST(LitVornicTest, HowADocumentLoadsChangesNoOther) {
    for (const char* const path : {"", "C:/parts/engine.step", "C:/parts/engine.vrkXml"}) {
        const auto core = LitMake<CLitVornic>();
        core->SetDocumentPath(path);
        const bool former = core->GetProjectOptions().GetLoadProduct();
        core->GetProjectOptions().SetLoadProduct(!former);
        // A document made after the change still has the former value, so the option isn't shared
        // between documents.
        EXPECT_EQ(LitMake<CLitVornic>()->GetProjectOptions().GetLoadProduct(), former) << path;
    }
}

TEST(LitVornicTest, WorkFoldersArePrivate) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString former = preferences.GetPathFolderWork();
    const QTemporaryDir work;
    preferences.SetPathFolderWork(work.path());
    // The first is what a program leaves that is killed.
    const QDir folder(work.path());
    folder.mkdir("pump_0123456789abcdef");
    folder.mkdir("photos");
    // Another computer's, which may be in use.
    folder.mkdir("fan_00000000_0123456789abcdef");
    // One that has gone for good.
    folder.mkdir("old_00000000_0123456789abcdef");
    // Access and modification time, both a billion seconds after the epoch. That is what tells
    // this folder from the fan one, whose name has the same form but which is fresh.
    const timespec longAgo[] = {{1'000'000'000, 0}, {1'000'000'000, 0}};
    utimensat(AT_FDCWD, qPrintable(folder.filePath("old_00000000_0123456789abcdef")), longAgo, 0);
    const auto a = LitMake<CLitVornic>();
    auto b = LitMake<CLitVornic>();
    a->SetDocumentPath("pump.vrk");
    b->SetDocumentPath("pump.vrk");
    EXPECT_TRUE(QFileInfo(a->GetWorkFolder()).isDir());
    EXPECT_TRUE(QFileInfo(a->GetWorkFolder()).fileName().startsWith("pump_"));
    EXPECT_EQ(a->GetWorkFolder(), a->GetWorkFolder());
    EXPECT_NE(a->GetWorkFolder(), b->GetWorkFolder());
    // Left are photos, the fan folder and one each for a and b. The old folder and the pump folder
    // without an owner have been deleted.
    EXPECT_EQ(folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(), 4);
    // A document that was unpacked with another one needs its folder, too.
    auto linked = LitMake<CLitVornic>();
    const QString shared = b->GetWorkFolder();
    // Names a document inside b's folder, which makes linked a second user of it. The folder goes
    // when the last of the two does.
    linked->GetIOManager()->KeepWorkFolder(shared + "/linked.vrk");
    b.reset();
    EXPECT_TRUE(QFileInfo(shared).isDir());
    linked.reset();
    EXPECT_EQ(folder.entryList({"pump_*"}), QStringList{QFileInfo(a->GetWorkFolder()).fileName()});
    // A program that starts later takes a folder for forgotten that nobody says to use.
    ASSERT_TRUE(QDir(a->GetWorkFolder()).removeRecursively());
    const QTemporaryDir links;
    ASSERT_TRUE(QFile::link(work.path(), links.filePath("work")));
    // The document notices that its folder is gone and makes a new one.
    const QString anew = a->GetWorkFolder();
    // Leads to the same place by another path. The folder in use must be recognized through the
    // link, or it would be deleted as forgotten.
    preferences.SetPathFolderWork(links.filePath("work"));
    CLitIO::DeleteForgottenWorkFolders();
    EXPECT_TRUE(QFileInfo(anew).isDir());
    preferences.SetPathFolderWork(former);
}

TEST(LitVornicTest, ADocumentMayHaveMoreWorkFoldersThanAProgramUsuallyHasFiles) {
    rlimit former;
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &former), 0);
    // Set up before the limit is lowered, so that it's restored even if an assertion ends the test
    // early. Declared before the folders and files, it runs after they are gone.
    const auto restore = qScopeGuard([&former] { setrlimit(RLIMIT_NOFILE, &former); });
    // Lowers just the soft limit; with the hard one untouched, the former value can be set again
    // without privileges.
    const rlimit usual{256, former.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &usual), 0);
    // Keeps all 256 folders in existence at once. If each held a file descriptor, they would use
    // up the limit, and the three files below couldn't be opened.
    std::vector<CLitIO::WorkFolder> folders;
    for (rlim_t i = 0; i < usual.rlim_cur; ++i)
        folders.push_back(CLitIO::CreateWorkFolder("part.vrk"));
    QTemporaryFile files[3];
    for (QTemporaryFile& file : files)
        EXPECT_TRUE(file.open());
}

} // namespace
