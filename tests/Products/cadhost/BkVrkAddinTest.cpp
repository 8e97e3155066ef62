/*
 * Drives the add-in that exports the CAD program's active document, and checks the files that it
 * leaves in a temporary folder. Each test calls members by name, as the CAD program or a converter
 * would, then looks at the status, at the folder and at what OpenDocument reads back.
 * ScriptedPrompts supplies the answers to dialogs and records what the user was asked or told.
 * Much of it concerns files that exist already: when they are replaced, when they are kept beside
 * the export, and when the export is refused. The preferences are shared by all tests, so a test
 * that changes them puts them back itself.
 */
#include "Products/cadhost/BkVrkAddin.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/values/LitLink.h"
#include "hosts/cad/CadApplication.h"
#include "platform/Texts.h"
#include "platform/Xml.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/Products/cadhost/conversion/ConvertedModel.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QMainWindow>
#include <QMenuBar>

using platform::InvokeKind;
using platform::Status;

namespace {

/// A window of the CAD program with a part in it, "Pump".
class BkVrkAddinTest : public ::testing::Test {
protected:
    // Connects the add-in to an application that already has an active part. If connecting fails,
    // the body of the test is skipped, but TearDown still runs.
    void SetUp() override {
        addBlock(m_part, 0.1, 0.2, 0.2);
        // The corners of the box are given to match the block just added, from the origin to 0.1,
        // 0.2 and 0.2.
        m_part.m_box = {0, 0, 0, 0.1, 0.2, 0.2};
        m_application.setActiveDocument(&m_part);
        bool connected = false;
        m_addin->connect(m_application, 1, connected);
        ASSERT_TRUE(connected);
    }
    // A test may have disconnected the add-in itself, as the first one does, so disconnecting a
    // second time has to be harmless.
    void TearDown() override {
        bool disconnected = false;
        m_addin->disconnect(disconnected);
    }

    // Gives back the status alone. Members are found whatever the case of their names, which is
    // why "writevrk2" works as well as "WriteVrk2".
    Status Call(const char* member, const QVariantList& arguments = {}) {
        return m_addin->invokeByName(member, InvokeKind::Call, arguments).status;
    }
    /// Of the add-in's menu; empty without one.
    QStringList GetMenuItems() {
        // A hidden menu counts as none, so the add-in may either hide or remove it when it
        // disconnects.
        QStringList items;
        for (const QAction* const menu : m_window.menuBar()->actions())
            if (menu->isVisible() && menu->text() == u"Kavro Vornic")
                for (const QAction* const item : menu->menu()->actions())
                    items.append(item->text());
        return items;
    }
    // Files only, without folders or what lies in them, sorted by name. The expected lists have to
    // be written in that order.
    QStringList GetFiles() { return QDir(m_folder.path()).entryList(QDir::Files); }

    // Members are destroyed from the last to the first: the add-in goes before the application
    // that it was connected to, and the application before its window and the document that it
    // points to. Keep this order when adding members.
    QTemporaryDir m_folder;
    ModelDocument m_part{DocumentType::Part, QStringLiteral("/models/Pump.BLKPRT")};
    QMainWindow m_window;
    CadApplication m_application{&m_window};
    std::shared_ptr<CBkVrkAddin> m_addin = std::make_shared<CBkVrkAddin>();
};

TEST_F(BkVrkAddinTest, TheMenuIsThereWhileItIsConnected) {
    const QStringList items{"Export to Kavro Vornic...", "About..."};
    EXPECT_EQ(GetMenuItems(), items);
    m_application.setActiveDocument(nullptr);
    EXPECT_EQ(GetMenuItems(), items);

    bool disconnected = false;
    // The status says that the call isn't implemented, but the disconnection counts by the flag,
    // and the menu is gone.
    EXPECT_EQ(m_addin->disconnect(disconnected), Status::NotImplemented);
    EXPECT_TRUE(disconnected);
    EXPECT_EQ(GetMenuItems(), QStringList());
}

TEST_F(BkVrkAddinTest, TheMenuAsksForAFile) {
    ScriptedPrompts user;
    const QString path = m_folder.filePath("Pump.vrk");
    // Answers for three dialogs: cancelled, a good path, and a path that treats Pump.vrk as a
    // folder. The third fails because the second call has created a file of that name.
    user.files = {{}, {{path}}, {{m_folder.filePath("Pump.vrk/below a file.vrk")}}};

    // Cancelling isn't a failure: the status is Ok, with nothing written and nothing said.
    EXPECT_EQ(Call("MenuCallback"), Status::Ok);
    EXPECT_EQ(user.filePrompts.at(0).path, u"Pump.vrk");
    EXPECT_EQ(GetFiles(), QStringList()) << "cancelled";
    EXPECT_EQ(Call("MenuCallback"), Status::Ok);
    EXPECT_EQ(GetFiles(), QStringList{"Pump.vrk"});
    EXPECT_TRUE(user.texts.isEmpty());
    EXPECT_EQ(Call("MenuCallback"), Status::Failed);
    EXPECT_EQ(user.texts.size(), 1) << "the user hears of it";
    EXPECT_TRUE(user.texts.value(0).contains("There is no folder"));

    const LitRef<CLitVornic> core = OpenDocument(path);
    EXPECT_EQ(ErrorsOf(*core), "");
    const LitActorList& parts = core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
    ASSERT_EQ(parts.size(), 1u);
    // The block measures 0.2 in y in the CAD program and comes out as 200 in the document, a
    // factor of 1000.
    EXPECT_NEAR(parts[0]->GetWorldBound().GetSize().y, 200, 0.1);
}

TEST_F(BkVrkAddinTest, TheCadProgramTellsWhenItCannotSaveAs) {
    ScriptedPrompts user;
    user.files = {{}, {{m_folder.filePath("Pump.vrk")}}, {{m_folder.filePath("Pump.vrk/a.vrk")}}};
    // Files and messages are totals after each round. Cancelling gives none of either, the good
    // path gives one file, and the impossible path adds a message but no file.
    for (const auto& [files, told] : {std::pair(0, 0), std::pair(1, 0), std::pair(1, 1)}) {
        m_application.saveAs();
        EXPECT_EQ(GetFiles().size(), files);
        EXPECT_EQ(user.texts.size(), told);
    }
    // A name without it gets it before the user is asked about replacing a file.
    EXPECT_EQ(user.filePrompts.at(0).defaultExtension, u"vrk");
    EXPECT_EQ(user.filePrompts.at(0).filter, u"Kavro Vornic (*.vrk)|*.vrk|");
}

TEST_F(BkVrkAddinTest, TheSaveDialogOfTheCadProgramNamesTheFile) {
    // The files are those in the folder after each row, so they add up. A name of the CAD
    // program's own type is left alone, "Pump.VRK" is written with a lower-case extension, and
    // "Valve.vrk.blkprt" loses only what was appended to it.
    const struct {
        const char* name;
        QStringList files;
        Status status;
    } cases[] = {{"Pump.blkprt", {}, Status::False},
                 {"Pump.VRK", {"Pump.vrk"}, Status::Ok},
                 {"Valve.vrk.blkprt", {"Pump.vrk", "Valve.vrk"}, Status::Ok}};
    for (const auto& [name, files, status] : cases) {
        EXPECT_EQ(Call("writevrk2", {m_folder.filePath(name)}), status) << name;
        EXPECT_EQ(GetFiles(), files) << name;
    }
    // The dialog knows nothing of a file whose name isn't spelt as the typed one.
    ScriptedPrompts user;
    // The typed "Pump.VRK" leads to the existing "Pump.vrk", so the add-in has to ask by itself,
    // and the answer here is no.
    user.answers = {platform::PromptAnswer::No};
    const QString path = m_folder.filePath("Pump.vrk");
    // Emptied so that a write would show: if the file still has no bytes afterwards, the refusal
    // was respected.
    ASSERT_TRUE(QFile::resize(path, 0));
    EXPECT_EQ(Call("WriteVrk2", {m_folder.filePath("Pump.VRK")}), Status::False);
    EXPECT_EQ(QFileInfo(path).size(), 0);
    EXPECT_EQ(user.texts.size(), 1);
}

TEST_F(BkVrkAddinTest, AConverterChoosesTheOptions) {
    // The folder doesn't exist yet, and the export has to create it. This format also puts the
    // geometry into a second file beside the document.
    const QString path = m_folder.filePath("new folder/Pump.VrkXml");
    EXPECT_EQ(Call("WriteVrk", {path}), Status::Ok);
    QFile document(path);
    ASSERT_TRUE(document.open(QIODevice::ReadOnly));
    EXPECT_TRUE(document.readAll().contains("Exported from Blockara 18.0.0"));
    EXPECT_TRUE(QFile::exists(m_folder.filePath("new folder/Pump.vrkGeom")));

    // Only now do the options set by the caller count. With import as bodies turned off, the block
    // arrives as one actor for each of its six faces instead of a single one.
    Call("SetFromConverter", {1});
    Call("SetIOImportAsBodies", {0});
    EXPECT_EQ(Call("WriteVrk", {path}), Status::Ok);
    const LitRef<CLitVornic> core = OpenDocument(path);
    constexpr std::size_t FACES = 6;
    EXPECT_EQ(core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).size(), FACES);

    ModelDocument drawing(DocumentType(3), "/models/Pump.blkdrw");
    // Neither a lack of a document nor a drawing can be exported, and both must fail without
    // leaving a file.
    for (ModelDocument* const other : {static_cast<ModelDocument*>(nullptr), &drawing}) {
        m_application.setActiveDocument(other);
        EXPECT_EQ(Call("WriteVrk", {m_folder.filePath("none.vrk")}), Status::Failed);
    }
    // The earlier exports lie in the subfolder, which GetFiles doesn't enter, so an empty list
    // means that "none.vrk" was not written.
    EXPECT_EQ(GetFiles(), QStringList());
}

TEST_F(BkVrkAddinTest, WhatThePlayerHasStoredSinceHoldsForTheNextExportButNotForAConverter) {
    const UserFolder user;
    const QString path = m_folder.filePath("Pump.vrk");
    const auto countActors = [&] {
        EXPECT_EQ(Call("WriteVrk", {path}), Status::Ok);
        return OpenDocument(path)
            ->GetSceneManager()
            ->GetActors(LitActorCategory::LIT_GEOMETRY)
            .size();
    };
    // Stores the option through an object of its own, as a player running beside the CAD program
    // does. The add-in can learn of it only by reading the stored preferences again for each
    // export.
    const auto store = [](bool asBodies) {
        const auto player = LitMake<CLitVornicPropertiesBase>();
        player->SetIOImportAsBodies(asBodies);
        player->SaveToPreferencesKey();
    };
    constexpr std::size_t FACES = 6;
    EXPECT_EQ(countActors(), 1u);
    store(false);
    EXPECT_EQ(countActors(), FACES);
    store(true);
    EXPECT_EQ(countActors(), 1u);
    // The stored option is true at this point, and the converter asks for the opposite. Six actors
    // instead of one show that the converter's choice wins.
    Call("SetFromConverter", {1});
    Call("SetIOImportAsBodies", {0});
    EXPECT_EQ(countActors(), FACES);
}

TEST_F(BkVrkAddinTest, ADocumentNeverLiesBesideTheGeometryOfAnother) {
    const QString path = m_folder.filePath("Pump.vrkXml");
    // Reads the document first and its geometry second, so index 1 below is the geometry.
    const auto readFiles = [&] {
        QByteArrayList contents;
        for (const QString& name : {path, m_folder.filePath("Pump.vrkGeom")}) {
            QFile file(name);
            EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(name);
            contents.append(file.readAll());
        }
        return contents;
    };
    ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);
    const QByteArrayList former = readFiles();

    // A second block makes the next geometry differ from the first, so a file that has been
    // replaced too early can be told from the former one.
    addBlock(m_part, 0.3, 0.1, 0.1);
    for (const char* const file : {"Pump.vrkXml", "Pump.vrkGeom"}) {
        // A folder of this name keeps a file from being created under it, which makes the saving
        // of one file fail at a time. Whichever fails, both former files must stay as they were,
        // since a new document beside old geometry would not belong together.
        const QString inTheWay = m_folder.filePath(file) + ".saving";
        ASSERT_TRUE(QDir().mkdir(inTheWay));
        EXPECT_EQ(Call("WriteVrk", {path}), Status::Failed) << file;
        EXPECT_EQ(readFiles(), former) << file;
        ASSERT_TRUE(QDir().rmdir(inTheWay));
    }
    EXPECT_EQ(Call("WriteVrk", {path}), Status::Ok);
    EXPECT_NE(readFiles()[1], former[1]);
    // After a success only the two files remain, and none with the name used while saving.
    EXPECT_EQ(GetFiles(), QStringList({"Pump.vrkGeom", "Pump.vrkXml"}));
}

TEST_F(BkVrkAddinTest, WriteProtectedDocumentsStay) {
    const auto read = [&](const char* name) {
        QFile file(m_folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    };
    // Each pair names the document to export and the file that is write-protected. In the last
    // pair only the geometry is protected, and that alone has to stop the export before the
    // document is touched.
    for (const auto& [document, released] : {std::pair("Pump.vrk", "Pump.vrk"),
                                             {"Pump.vrkXml", "Pump.vrkXml"},
                                             {"Valve.vrkXml", "Valve.vrkGeom"}}) {
        const QString path = m_folder.filePath(document);
        ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);
        ASSERT_TRUE(QFile::setPermissions(m_folder.filePath(released), QFile::ReadOwner));
        const QByteArray content = read(document);
        EXPECT_EQ(Call("WriteVrk", {path}), Status::Failed) << released;
        EXPECT_EQ(read(document), content) << released;
    }
    // One package, and two documents with a geometry file each, make five. A copy or a leftover of
    // a refused export would raise the number.
    EXPECT_EQ(GetFiles().size(), 5);

    // The dialog stays open for another name.
    ScriptedPrompts user;
    // No file is prepared, so the dialog counts as cancelled. It is opened only to get hold of the
    // check that it would run on a chosen name.
    EXPECT_EQ(Call("MenuCallback"), Status::Ok);
    // This refers to an entry in the recorded dialogs, so no further file dialog may be opened
    // while it is in use.
    const auto& confirm = user.filePrompts.at(0).confirm;
    EXPECT_FALSE(confirm({{m_folder.filePath("Pump.vrk")}}));
    EXPECT_TRUE(user.texts.value(0).contains("Pump.vrk\" is write-protected"));
    EXPECT_TRUE(confirm({{m_folder.filePath("Other.vrk")}}));

    // Nor does anybody wait for an export into a folder that takes no files.
    const QString released = m_folder.filePath("Released");
    ASSERT_TRUE(QDir().mkdir(released));
    // The owner may read and enter the folder but not write to it. The check has to find this out
    // when the name is chosen, and a direct export must fail too.
    ASSERT_TRUE(QFile::setPermissions(released, QFile::ReadOwner | QFile::ExeOwner));
    EXPECT_FALSE(confirm({{released + "/Pump.vrk"}}));
    EXPECT_TRUE(user.texts.value(1).contains("Released\" is write-protected"));
    EXPECT_EQ(Call("WriteVrk", {released + "/Pump.vrk"}), Status::Failed);
    EXPECT_TRUE(QDir(released).isEmpty());
}

TEST_F(BkVrkAddinTest, WhoeverReplacesADocumentHearsThatSomebodyHasWorkedInIt) {
    const QString path = m_folder.filePath("Pump.vrk");
    ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);
    ScriptedPrompts user;
    // Opens a dialog only to get hold of the question that it asks before replacing a file.
    EXPECT_EQ(Call("MenuCallback"), Status::Ok);
    const auto& askToReplace = user.filePrompts.at(0).askToReplace;
    EXPECT_EQ(askToReplace(path), "Pump.vrk already exists.\nDo you want to replace it?");
    // The CAD program's own dialog has asked already.
    EXPECT_EQ(Call("WriteVrk2", {path}), Status::Ok);
    // An export that nobody has changed since is replaced without a word.
    EXPECT_EQ(user.texts, QStringList());

    // Saving with the document's own manager is what counts as somebody's work, even if nothing
    // was edited. From here on the questions change.
    ASSERT_TRUE(OpenDocument(path)->GetIOManager()->SaveByExtension(path, path, {}));
    const qint64 size = QFileInfo(path).size();
    EXPECT_TRUE(askToReplace(path).startsWith("Somebody has worked in Pump.vrk."));
    // The first answer keeps the file, the second lets the export replace it. After that the file
    // is a plain export again, and the question returns to the usual one.
    user.answers = {platform::PromptAnswer::No, platform::PromptAnswer::Yes};
    EXPECT_EQ(Call("WriteVrk2", {path}), Status::False);
    EXPECT_EQ(QFileInfo(path).size(), size);
    EXPECT_EQ(Call("WriteVrk2", {path}), Status::Ok);
    EXPECT_TRUE(askToReplace(path).startsWith("Pump.vrk already exists"));
}

TEST_F(BkVrkAddinTest, AConverterLeavesSomebodysWorkBesideTheExport) {
    ModelDocument drawing(DocumentType::None, "/models/Pump.blkdrw");
    for (const QString& extension : {QStringLiteral("vrk"), QStringLiteral("vrkXml")}) {
        const QString path = m_folder.filePath("Pump." + extension);
        ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);
        {
            // The block lets go of the player before the export replaces the file that it was
            // opened from.
            const LitRef<CLitVornic> player = OpenDocument(path);
            // The marker is the work to be preserved. It has to be found in the copy later and
            // must be absent from the new export.
            player->GetKeyframer()->AddMarker(LitMake<CLitMarker>(30, "Step"));
            ASSERT_TRUE(player->GetIOManager()->SaveByExtension(path, path, {}));
        }
        const QStringList former = GetFiles();
        // An export that fails must not set anything aside, or each failed attempt would leave
        // another copy.
        m_application.setActiveDocument(&drawing);
        EXPECT_EQ(Call("WriteVrk", {path}), Status::Failed);
        EXPECT_EQ(GetFiles(), former);

        m_application.setActiveDocument(&m_part);
        const QString copy = m_folder.filePath("Pump (before the export)." + extension);
        // The first export finds work and names the copy in the status text. The second finds only
        // the export just made, so it replaces it without a new copy.
        for (const bool hasWork : {true, false}) {
            EXPECT_EQ(Call("WriteVrk", {path}), Status::Ok);
            EXPECT_EQ(m_application.statusText().contains(copy), hasWork);
        }
        const LitRef<CLitVornic> work = OpenDocument(copy);
        EXPECT_EQ(work->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).size(), 1u);
        EXPECT_EQ(ErrorsOf(*work), "");
        EXPECT_EQ(work->GetKeyframer()->GetMarkers().size(), 1u);
        const LitRef<CLitVornic> exported = OpenDocument(path);
        EXPECT_EQ(ErrorsOf(*exported), "");
        EXPECT_TRUE(exported->GetKeyframer()->GetMarkers().empty());
        // Every file of the document has been set aside, not just the main one, so the folder
        // holds twice as many.
        EXPECT_EQ(GetFiles().size(), 2 * former.size());
        // Somebody may save the animation alone.
        const auto getAnimation = [this](const char* name) {
            return m_folder.filePath(name + QStringLiteral(".vrkSce"));
        };
        // Removing succeeds only where the format keeps the animation in a file of its own, so the
        // rest is skipped for the others. The copied file then stands for an animation saved
        // alone, and its copy gets a 2 because the first name is taken.
        if (QFile::remove(getAnimation("Pump"))) {
            ASSERT_TRUE(
                QFile::copy(getAnimation("Pump (before the export)"), getAnimation("Pump")));
            EXPECT_EQ(Call("WriteVrk", {path}), Status::Ok);
            EXPECT_TRUE(QFile::exists(getAnimation("Pump (before the export) 2")));
        }
        // Empties the folder, so that the counts for the next extension start from nothing.
        for (const QString& file : GetFiles())
            QFile::remove(m_folder.filePath(file));
    }
}

TEST_F(BkVrkAddinTest, WhatSomebodySavesDuringAnExportStaysBesideIt) {
    const QString path = m_folder.filePath("Pump.vrk"), work = m_folder.filePath("Work.vrk"),
                  copy = m_folder.filePath("Pump (before the export).vrk");
    auto& tessellate = m_part.m_bodies.front()->m_tessellate;
    // Slips a save into the middle of an export: when the geometry is asked for, Work.vrk takes
    // the place of Pump.vrk. The former function is captured by value and still does the
    // tessellation. Once Work.vrk has been moved, further calls only pass through.
    tessellate = [&, former = tessellate](double chord, double angle) {
        if (QFile::exists(work) && QFile::remove(path)) QFile::rename(work, path);
        return former(chord, angle);
    };
    // Both calls keep the other person's file, but only WriteVrk2, which has a user in front of
    // it, also tells of the copy in a message.
    for (const auto& [command, told] : {std::pair("WriteVrk", 0), {"WriteVrk2", 1}}) {
        // There is no Work.vrk yet, so this export runs undisturbed and provides the document that
        // somebody then saves under the other name.
        ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);
        ASSERT_TRUE(OpenDocument(path)->GetIOManager()->SaveByExtension(path, work, {}));
        // Taken now, because the export moves the file. The copy is recognised by having the same
        // size.
        const qint64 size = QFileInfo(work).size();
        ScriptedPrompts user;
        EXPECT_EQ(Call(command, {path}), Status::Ok);
        EXPECT_EQ(GetFiles(), QStringList({"Pump (before the export).vrk", "Pump.vrk"})) << command;
        EXPECT_EQ(QFileInfo(copy).size(), size) << command;
        EXPECT_EQ(user.texts.filter(copy).size(), told) << command;
        EXPECT_EQ(user.texts.size(), told) << command;
        // Frees the name, or the next round would have to choose another one for its copy.
        QFile::remove(copy);
    }
}

TEST_F(BkVrkAddinTest, OnlyWhoKnowsThePasswordReplacesADocumentThatHasOne) {
    const QString path = m_folder.filePath("Pump.vrk");
    ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);
    QString identifier;
    {
        const LitRef<CLitVornic> core = OpenDocument(path);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension(path, path, "secret"));
        // Kept in order to check at the end that the exports over this file have not given it a
        // new identity.
        identifier = core->GetIOManager()->GetFileIdent();
    }
    const auto read = [&] {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    };
    const QByteArray former = read();
    ScriptedPrompts user;
    EXPECT_EQ(Call("WriteVrk", {path}), Status::Failed);
    // WriteVrk has nobody to ask, so it refuses and gives the reason in the status text alone.
    EXPECT_TRUE(m_application.statusText().contains("without its password"));
    EXPECT_EQ(user.texts, QStringList()) << "nobody is there to be asked";
    user.passwords = {"wrong"};
    // When no right password follows, the call counts as cancelled and not as failed, and the file
    // keeps every byte.
    EXPECT_EQ(Call("WriteVrk2", {path}), Status::False);
    EXPECT_EQ(read(), former);

    // Only then can anybody know that somebody has worked in it.
    user.passwords = {"wrong", "secret", "secret"};
    // The first call takes "wrong", then "secret", and is answered with no. The second takes the
    // remaining "secret" and is answered with yes. A wrong password can thus be followed by
    // another try, and each call has to ask for it again.
    user.answers = {platform::PromptAnswer::No, platform::PromptAnswer::Yes};
    EXPECT_EQ(Call("WriteVrk2", {path}), Status::False);
    EXPECT_EQ(read(), former);
    EXPECT_EQ(Call("WriteVrk2", {path}), Status::Ok);
    EXPECT_NE(read(), former);
    EXPECT_EQ(user.prompts.size(), 2);
    user.passwords = {"secret"};
    EXPECT_EQ(Call("WriteVrk2", {path}), Status::Ok);
    // The password is still needed, but the last save was an export, so the question about
    // somebody's work doesn't come a third time.
    EXPECT_EQ(user.prompts.size(), 2) << "nobody has since";
    // The export keeps the protection of the file that it has replaced.
    EXPECT_TRUE(CLitVRKReader::IsEncrypted(path));
    user.passwords = {"secret"};
    EXPECT_EQ(OpenDocument(path)->GetIOManager()->GetFileIdent(), identifier);
}

TEST_F(BkVrkAddinTest, LinkedExportsAreTakenAlongWithWhatIsAddedToThem) {
    const QString pump = m_folder.filePath("Pump.vrk"),
                  contents = m_folder.filePath("Contents.vrk");
    ASSERT_EQ(Call("WriteVrk", {pump}), Status::Ok);
    {
        const LitRef<CLitVornic> core = OpenDocument(pump);
        const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
        // Links a part to the exported file, so that the document saved below takes that file
        // along inside it.
        link->SetValue(CLitLink("file://" + pump));
        core->GetSceneManager()
            ->GetActors(LitActorCategory::LIT_GEOMETRY)
            .front()
            ->SetNeutralValue(link.get());
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, contents, {}));
    }
    // Opens the linking document afresh and asks which file now stands for the link: the one on
    // disk, if it is the same document as the packed copy, or else another path.
    const auto find = [&] {
        const LitRef<CLitVornic> core = OpenDocument(contents);
        CLitIOManager& io = *core->GetIOManager();
        std::vector<QString> links;
        core->GetSceneManager()->CollectFileReferences(links);
        // Pictures that the program has itself come before it.
        const QString packed = io.FindResourceFile(links.back());
        EXPECT_TRUE(LitIsPassingFile(packed)) << packed.toStdString();
        return LitFindPresentState(io, links.back(), packed).toStdString();
    };
    EXPECT_EQ(find(), pump.toStdString());
    ASSERT_TRUE(OpenDocument(pump)->GetIOManager()->SaveByExtension(pump, pump, {}));
    EXPECT_EQ(find(), pump.toStdString());
    // Corrected in the CAD program, it is still the same document.
    for (const int isConverter : {0, 1}) {
        // A new export, with or without a converter, has to keep the identity of the file that it
        // replaces. Otherwise the link would fall back to the packed copy.
        Call("SetFromConverter", {isConverter});
        ASSERT_EQ(Call("WriteVrk", {pump}), Status::Ok);
        EXPECT_EQ(find(), pump.toStdString()) << isConverter;
    }
    // Another document of the same name isn't meant.
    const LitRef<CLitVornic> another = MakeDocument();
    // A document made from scratch and saved at the same path has an identity of its own, so the
    // path alone isn't enough for a match.
    another->GetSceneManager()->CreateScene();
    ASSERT_TRUE(another->GetIOManager()->SaveByExtension({}, pump, {}));
    EXPECT_NE(find(), pump.toStdString());
}

TEST_F(BkVrkAddinTest, TheSettingsDecideWhetherLightweightComponentsAreLoaded) {
    CLitVornicPreferences& settings = CLitVornicPreferences::GetInstance();
    for (const bool leavesThem : {true, false}) {
        settings.SetIOImportBKLightweight(leavesThem);
        ModelDocument assembly(DocumentType::Assembly, "/models/Press.blkasm");
        ModelComponent& pump = assembly.top().add(m_part, "Pump-1", translation(0, 0, 0));
        // Set anew for each round, as an export that loads the component changes its state to
        // resolved.
        pump.m_state = Component::Lightweight;
        m_application.setActiveDocument(&assembly);
        EXPECT_EQ(Call("WriteVrk", {m_folder.filePath("Press.vrk")}), Status::Ok);
        EXPECT_EQ(pump.state(), leavesThem ? Component::Lightweight : Component::Resolved);
        // The assembly lives only for this round, so the application has to let go of it before it
        // is destroyed.
        m_application.setActiveDocument(nullptr);
    }
    settings.SetIOImportBKLightweight(true);
}

TEST_F(BkVrkAddinTest, GeometryIsStoredAsTheUserWantsThatOfNewDocuments) {
    // Small files differ by no more than what they say of their making.
    for (int i = 1; i <= 200; ++i)
        addBlock(m_part, 0.1 + 0.00137 * i, 0.2 + 0.00071 * i, 0.2);
    // The preferences are shared, so the unit is remembered here and the changed values are put
    // back once the second export has been read.
    CLitVornicPreferences& settings = CLitVornicPreferences::GetInstance();
    const CLitUnit unit = settings.GetLengthUnit();
    // Exports and reads the options back from the file itself, not from the preferences. The size
    // of the geometry file comes along, to show that the options have had an effect on the data.
    const auto store = [&] {
        const QString path = m_folder.filePath("Pump.vrkXml");
        EXPECT_EQ(Call("WriteVrk", {path}), Status::Ok);
        const LitRef<CLitVornic> core = OpenDocument(path);
        const CLitIOManager& io = *core->GetIOManager();
        return std::tuple(io.GetIOCompressionBits(), io.GetIOWriteNormals(),
                          io.GetIOReduceAccuracy(), std::lround(io.GetIOReduceAccuracyValue()),
                          QFileInfo(m_folder.filePath("Pump.vrkGeom")).size());
    };
    const auto [bits, normals, reduced, step, size] = store();
    EXPECT_EQ(bits, 32u);
    EXPECT_TRUE(normals && !reduced);

    CLitUnit metres = unit;
    metres.m_nRange = CLitUnit::LIT_UNIT_METER;
    settings.SetLengthUnit(metres);
    settings.SetIOCompressionBits(8);
    settings.SetIOWriteNormals(false);
    settings.SetIOReduceAccuracy(true);
    // The value counts in the unit set above, metres, and the document has it in its own: 0.002
    // becomes a step of 2.
    settings.SetIOReduceAccuracyValue(0.002f);
    const auto [smallBits, noNormals, isReduced, smallStep, smallSize] = store();
    // Everything is put back before the expectations, in readiness for the tests that follow.
    settings.SetLengthUnit(unit);
    settings.SetIOCompressionBits(bits);
    settings.SetIOWriteNormals(true);
    settings.SetIOReduceAccuracy(false);
    settings.SetIOReduceAccuracyValue(0.1f);
    EXPECT_EQ(smallBits, 8u);
    EXPECT_TRUE(!noNormals && isReduced);
    EXPECT_EQ(smallStep, 2);
    // Fewer bits, no normals and reduced accuracy must together make a smaller file. The many
    // blocks are there so that this outweighs the small differences between any two exports.
    EXPECT_LT(smallSize, size);
}

TEST_F(BkVrkAddinTest, ModelsKeepTheirSizeWhateverUnitThePlayerPrefers) {
    const QString path = m_folder.filePath("Pump.vrk");
    CLitVornicPreferences& settings = CLitVornicPreferences::GetInstance();
    const CLitUnit unit = settings.GetLengthUnit();
    CLitUnit metres = unit;
    metres.m_nRange = CLitUnit::LIT_UNIT_METER;
    metres.SetRangeLitToSI(CLitUnit::LIT_UNIT_METER);
    for (const int isConverter : {0, 1}) {
        Call("SetFromConverter", {isConverter});
        ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);
        // Metres are preferred only while the document is opened, and the former unit is back
        // right after it. The export itself runs under the usual unit.
        settings.SetLengthUnit(metres);
        const LitRef<CLitVornic> core = OpenDocument(path);
        settings.SetLengthUnit(unit);
        const LitActorList& parts =
            core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
        ASSERT_EQ(parts.size(), 1u);
        // The length of a metre in the document's own unit. With millimetres the factor is 0.001,
        // so a metre is 1000 and a size of 200 gives 0.2; with metres it would be 0.2 divided by
        // 1. The check thus holds for either unit.
        const double metre = 1 / core->GetUnitManager()->GetLengthUnit().GetFactorToSI();
        EXPECT_NEAR(parts[0]->GetWorldBound().GetSize().y / metre, 0.2, 1e-4);
    }
}

TEST_F(BkVrkAddinTest, ThePlayerLooksFromWhereTheCadProgramDid) {
    // From the right, with y up.
    m_part.m_view.m_orientation = {0, 0, -1, 0, 1, 0, 1, 0, 0, 0, 0, 0, 1};
    const QString path = m_folder.filePath("Pump.vrk");
    ASSERT_EQ(Call("WriteVrk", {path}), Status::Ok);

    // The view has to be applied to a real viewport, so the document is opened here as the player
    // does it and not with OpenDocument. The model is only queued at first, and UpdateScene must
    // run before the camera is read.
    const auto core = LitMake<CLitSmartVornic>();
    ASSERT_TRUE(core->PrepareHeadless());
    core->GetSceneManager()->QueueModel(path);
    core->GetSceneManager()->UpdateScene();
    const CLitNavigator& navigator = *core->GetCurrentViewport()->GetNavigator();
    // The third triple of the orientation, 1 0 0, is expected as the z axis of the camera, which
    // points from the model to the eye.
    const sglVec3f eye = navigator.GetCamera()->GetFrame().GetZAxis();
    EXPECT_NEAR(eye.x, 1, 1e-5) << eye.y << ' ' << eye.z;
    constexpr int Y_UP = 1;
    EXPECT_EQ(int(navigator.GetVerticalMode()), Y_UP);
    EXPECT_FALSE(navigator.GetCamera()->IsPerspective());
}

} // namespace
