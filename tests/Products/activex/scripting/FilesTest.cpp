#include "engine/annotations/text/LitText.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/interaction/clipboard/LitCopyPasteManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/values/LitLink.h"
#include "tests/Products/activex/scripting/ScriptedDocument.h"

#include <QClipboard>
#include <QDir>
#include <QGuiApplication>
#include <QImage>
#include <QProcess>

#include <algorithm>
#include <string_view>

namespace {

class ScriptedFiles : public ScriptedDocument {
protected:
    std::size_t CountActors() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        return actors.size();
    }
};

} // namespace

TEST_F(ScriptedFiles, a_saved_document_opens_with_its_password_only) {
    EXPECT_FALSE(Call("SaveVRK", m_user.path("none.vrk"), "").toBool());
    OpenSample();
    const std::size_t actors = CountActors();
    EXPECT_TRUE(Call("SaveVRK", m_user.path("locked.vrk"), "gear").toBool());
    EXPECT_NE(QProcess::execute("unzip", {"-tqq", "-P", "wrong", m_user.path("locked.vrk")}), 0);

    m_prompts.passwords = {"wrong", "gear"};
    Open("locked.vrk");
    EXPECT_TRUE(m_prompts.passwords.empty());
    EXPECT_EQ(CountActors(), actors);
    EXPECT_EQ(Get("Password").toString(), "gear");

    EXPECT_FALSE(Call("SaveVRK", m_user.path("no/such/folder.vrk"), "").toBool());
    Put("Password", "other");
    EXPECT_EQ(Get("Password").toString(), "other");
    EXPECT_TRUE(m_api.m_bModified);
}

TEST_F(ScriptedFiles, a_saved_document_is_of_the_kind_that_its_name_says) {
    OpenSample();
    const std::size_t actors = CountActors();
    for (const char* const name : {"copy.vrk", "copy.vrkXml", "other.vrkProj", "manual.xml"}) {
        SCOPED_TRACE(name);
        EXPECT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool());
        Open(name);
        EXPECT_EQ(CountActors(), actors);
    }
    // Only packages are encrypted.
    EXPECT_FALSE(Call("SaveVRK", m_user.path("locked.vrkXml"), "gear").toBool());
    EXPECT_FALSE(QFile::exists(m_user.path("locked.vrkXml")));

    const QByteArray model = "0 0 0  0.1 0.1 0.1  1 0 0  1 1 1  20 1\n"
                             "1 3  3  0 0 0  1 0 0  0 1 0";
    m_user.write("rotor.scm", model);
    Open("rotor.scm");
    EXPECT_FALSE(Call("SaveVRK", m_user.path("rotor.scm"), "").toBool());
    QFile file(m_user.path("rotor.scm"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), model);
}

TEST_F(ScriptedFiles, a_document_saved_in_its_own_file_has_nothing_more_to_save) {
    OpenSample();
    for (const char* const name : {"copy.vrk", "sample.vrk"}) {
        Call("CreateDummyObject", "-1");
        m_api.m_bModified = true;
        EXPECT_TRUE(Call("SaveVRK", m_user.path(name), "gear").toBool());
        const bool isOwn = name == std::string_view("sample.vrk");
        EXPECT_EQ(GetCore().GetCommandManager()->IsModified(), !isOwn);
        EXPECT_EQ(m_api.m_bModified, !isOwn) << "what the page holds";
        EXPECT_EQ(Get("Password").toString(), isOwn ? "gear" : "");
    }
    // Nobody else has written it.
    EXPECT_TRUE(m_frame.GetView()->OnFileSave());
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(ScriptedFiles, a_copy_leaves_the_document_its_files_and_versions) {
    OpenSample();
    ASSERT_TRUE(Call("SaveVRK", m_user.path("gear.vrkProj"), "").toBool());
    for (const char* const name : {"sample.vrk", "gear.vrkProj"}) {
        SCOPED_TRACE(name);
        Open(name);
        const std::size_t actors = CountActors();
        const auto countVersions = [this] {
            return GetCore().GetIOManager()->GetVersionHistory()->m_entries.size();
        };
        const std::size_t versions = countVersions();
        for (const char* const copy : {"copy.vrk", "copy.vrkXml", "copy.vrkProj"})
            EXPECT_TRUE(Call("SaveVRK", m_user.path(copy), "").toBool()) << copy;
        EXPECT_EQ(countVersions(), versions);
        Call("CreateDummyObject", "-1");
        EXPECT_TRUE(m_frame.GetView()->OnFileSave());
        EXPECT_EQ(m_prompts.texts, QStringList());
        EXPECT_EQ(countVersions(), versions + 1);
        Open("copy.vrkProj");
        EXPECT_EQ(CountActors(), actors);
        Open(name);
        EXPECT_EQ(CountActors(), actors + 1);
    }
}

TEST_F(ScriptedFiles, a_document_inside_itself_is_there_again) {
    OpenSample();
    for (const char* const name : {"motor.vrkXml", "gear.vrkProj"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool());
        Open(name);
        const QString product = m_user.path(name).replace("vrkProj", "vrkXml");
        ASSERT_TRUE(Call("AddProductIn2", product, "-1", "second").toBool());
        const std::size_t actors = CountActors();
        for (int i = 0; i < 2; ++i) {
            EXPECT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool());
            Open(name);
            EXPECT_EQ(CountActors(), actors);
        }
        EXPECT_EQ(m_prompts.texts, QStringList());
        Open("sample.vrk");
    }
}

TEST_F(ScriptedFiles, a_project_goes_on_when_another_one_cant_be_written) {
    OpenSample();
    ASSERT_TRUE(Call("SaveVRK", m_user.path("engine.vrkXml"), "").toBool());
    m_user.write("gear.vrkProj", R"(<CLitProjectSet Version="6.9"><ProductRoot )"
                                 R"(Value="engine.vrkXml"/></CLitProjectSet>)");
    Open("gear.vrkProj");
    const QDir folder(m_user.path({}));
    QFile::remove(m_user.path("gear.vrkProj"));
    const auto listFiles = [&folder] {
        return folder.entryList(QDir::Files).join(u' ').toStdString();
    };
    const std::string files = listFiles();
    for (const char* const name : {"other.vrkProj", "gear.vrkProj", "gear.vrkProj"}) {
        folder.mkpath(name);
        EXPECT_FALSE(m_frame.GetView()->SaveDocumentAs(m_user.path(name)));
        EXPECT_EQ(listFiles(), files) << "nothing is left of the attempt";
    }
    folder.rmdir("gear.vrkProj");
    QFile::remove(m_user.path("engine.vrkXml"));
    EXPECT_TRUE(m_frame.GetView()->SaveDocumentAs(m_user.path("gear.vrkProj")));
    EXPECT_TRUE(QFile::exists(m_user.path("engine.vrkXml")));
    EXPECT_FALSE(QFile::exists(m_user.path("gear.vrkXml")));
}

TEST_F(ScriptedFiles, a_document_means_its_own_files_after_a_copy) {
    m_user.write("site/own.txt", "text");
    OpenSample();
    CLitLink link("file://" + m_user.path("site/own.txt"), false);
    link.m_bResourcePack = true;
    const auto value = LitMake<CLitProp<CLitLink>>(u"Link");
    value->SetValue(link);
    GetCore()
        .GetSceneManager()
        ->GetActors(LitActorCategory::LIT_ALL)
        .front()
        ->SetNeutralValue(value.get());
    ASSERT_TRUE(Call("SaveVRK", m_user.path("site/gear.vrkXml"), "").toBool());
    Open("site/gear.vrkXml");
    std::vector<QString> references;
    GetCore().GetSceneManager()->CollectFileReferences(references);
    const auto findFile = [&] {
        QString found;
        for (const QString& reference : references)
            if (reference.endsWith(u"own.txt"))
                found = GetCore().GetIOManager()->FindResourceFile(reference);
        return found;
    };
    EXPECT_EQ(findFile(), m_user.path("site/own.txt"));
    ASSERT_TRUE(QDir().mkpath(m_user.path("backup")));
    EXPECT_TRUE(Call("SaveVRK", m_user.path("backup/gear.vrkXml"), "").toBool());
    EXPECT_TRUE(QFile::exists(m_user.path("backup/own.txt")));
    EXPECT_EQ(findFile(), m_user.path("site/own.txt"));
}

TEST_F(ScriptedFiles, a_package_takes_the_files_that_the_script_has_linked) {
    OpenSample();
    const QString part = Call("GetAllActorsByType", "CLitActorMesh").toString();
    m_user.write("elsewhere/note.txt", "text");
    Call("SetPropertySet", part,
         QString(R"(<CLitPropertySet><Link Value="file://%1" AutoLink="0" ResourcePack="1"/>
                    </CLitPropertySet>)")
             .arg(m_user.path("elsewhere/note.txt")));
    ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    const QTemporaryDir folder;
    CLitVRKReader::ResourceMap resources;
    CLitVRKReader::Unpack(m_user.path("copy.vrk"), folder.path(), {}, resources);
    EXPECT_TRUE(QFile::exists(folder.filePath("note.txt")));

    // It keeps them when somebody has emptied the work folder, or has taken away a part of it.
    QFile::remove(m_user.path("elsewhere/note.txt"));
    Open("copy.vrk");
    const QDir workFolder(GetCore().GetIOManager()->CopyPathList().value(0));
    for (const bool isWhole : {true, false}) {
        SCOPED_TRACE(isWhole);
        ASSERT_TRUE(isWhole ? QDir(workFolder).removeRecursively()
                            : QFile::remove(workFolder.filePath("note.txt")));
        ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
        QFile::remove(folder.filePath("note.txt"));
        CLitVRKReader::Unpack(m_user.path("copy.vrk"), folder.path(), {}, resources);
        EXPECT_TRUE(QFile::exists(folder.filePath("note.txt")));
    }
    // What is newer there stays.
    QFile note(workFolder.filePath("note.txt"));
    ASSERT_TRUE(note.open(QFile::WriteOnly) && note.write("newer") == 5);
    note.close();
    ASSERT_TRUE(QFile::remove(workFolder.filePath(QString::fromUtf16(LIT_ENTRY_XML))));
    ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    ASSERT_TRUE(note.open(QFile::ReadOnly));
    EXPECT_EQ(note.readAll(), "newer");
}

TEST_F(ScriptedFiles, a_picture_whose_file_was_taken_away_is_saved_as_it_is_shown) {
    OpenSample();
    QImage picture(4, 2, QImage::Format_RGB888);
    picture.fill(Qt::red);
    picture.setPixelColor(0, 0, Qt::blue);
    QGuiApplication::clipboard()->setImage(picture);
    CLitCopyPasteManager clipboard;
    clipboard.SetVornic(&GetCore());
    ASSERT_TRUE(clipboard.Paste(GetCore().GetCurrentViewport()));
    QDir workFolder(GetCore().GetIOManager()->GetPictureFolder());
    const QStringList made = workFolder.entryList({"*.bmp"});
    ASSERT_EQ(made.size(), 1);
    ASSERT_TRUE(workFolder.removeRecursively());
    ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    const QTemporaryDir folder;
    CLitVRKReader::ResourceMap resources;
    CLitVRKReader::Unpack(m_user.path("copy.vrk"), folder.path(), {}, resources);
    EXPECT_EQ(QImage(folder.filePath(made[0])).convertToFormat(picture.format()), picture);
}

TEST_F(ScriptedFiles, what_is_being_typed_is_saved) {
    OpenSample();
    const auto findLabel = [this]() -> CLitText& {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        return dynamic_cast<CLitText&>(**std::ranges::find(
            actors, QStringLiteral("Label Planet gear z18"), &CLitActor::GetDisplayName));
    };
    m_frame.GetCommands().Run(COMMAND_FIRST_VIEW + 2);
    GetCore().GetSelectionManager()->Select(&findLabel());
    m_frame.GetView()->TakeFocus();
    for (const char* const action : {"key F2", "type b"})
        ASSERT_TRUE(sendAndHandle(toCommands(m_frame, {action})));
    ASSERT_TRUE(GetCore().GetSelectionManager()->GetTextEditing());
    const QString typed = findLabel().GetTextString();
    EXPECT_TRUE(Call("SaveVRK", m_user.path("typed.vrk"), "").toBool());
    EXPECT_TRUE(GetCore().GetSelectionManager()->GetTextEditing()) << "people type on";
    Open("typed.vrk");
    EXPECT_EQ(findLabel().GetTextString(), typed);
}

TEST_F(ScriptedFiles, a_document_without_the_right_is_not_saved) {
    OpenSample();
    LitDocumentRecord& record = GetCore().GetIOManager()->m_record;
    record.m_nRights &= ~std::uint32_t(LIT_RIGHT_SAVE);
    EXPECT_FALSE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    EXPECT_FALSE(QFile::exists(m_user.path("copy.vrk")));
}

TEST_F(ScriptedFiles, images_show_the_viewport) {
    OpenSample();
    for (const char* const method : {"SaveImage", "SaveImageFullViewport"}) {
        SCOPED_TRACE(method);
        const QString path = m_user.path(method) + ".bmp";
        EXPECT_TRUE(Call(method, path).toBool());
        const QImage image(path);
        ASSERT_FALSE(image.isNull());
        EXPECT_NE(image.pixelColor(image.rect().center()), image.pixelColor(3, 3));
        EXPECT_FALSE(Call(method, m_user.path("no/such/folder/a.bmp")).toBool());
    }
}

TEST_F(ScriptedFiles, a_merged_file_joins_the_document) {
    OpenSample();
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "Wedge", "Wedge", 5);
    TakeInEverything(*core);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("wedge.vrk"), {}));

    Call("CreateDummyObject", "-1");
    const CLitCommandManager& commands = *GetCore().GetCommandManager();
    GetCore().GetCommandManager()->SetSaved();
    const std::size_t actors = CountActors();
    m_api.m_events.clear();
    m_api.m_bModified = false;
    Call("Merge", m_user.path("wedge.vrk"));
    EXPECT_EQ(CountActors(), actors + 1);
    EXPECT_TRUE(m_api.m_bModified);
    EXPECT_EQ(m_api.Heard("BeginLoadModel").size(), 1);
    EXPECT_TRUE(m_api.Heard("EndLoadModel").join(u' ').contains("Wedge"));
    EXPECT_TRUE(commands.IsModified());
    EXPECT_TRUE(commands.CanUndo()) << "what was done before";
}
