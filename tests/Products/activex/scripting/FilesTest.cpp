/*
 * Checks how the scripting calls save, open, merge and insert files. The tests act through Call,
 * Put and Get as a page's script would, and then look at the answer, the files on disk and the
 * document after opening it again. Most turn on one distinction: saving a document in its own file
 * settles its changes, while saving under another name makes a copy and leaves the open document
 * as it was. The tests of units build their files with WriteWedge, whose numbers stay the same
 * while their unit varies.
 */
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/interaction/clipboard/LitCopyPasteManager.h"
#include "engine/measurements/values/LitQuotationProperty.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitLink.h"
#include "tests/Products/activex/scripting/ScriptedDocument.h"

#include <QClipboard>
#include <QDateTime>
#include <QDir>
#include <QGuiApplication>
#include <QImage>
#include <QProcess>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <set>
#include <string_view>

namespace {

class ScriptedFiles : public ScriptedDocument {
protected:
    // Asks GetCore anew on each call, so the count before an Open can be compared with the one
    // after it.
    std::size_t CountActors() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        return actors.size();
    }
};

/// With a part "Wedge" at a height of 2, and a volume of 3 in a unit of its own.
bool WriteWedge(const QString& path, std::int32_t unit,
                std::int32_t volumeUnit = CLitUnit::LIT_UNIT_MILLIMETER) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const auto wedge = AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "Wedge", "Wedge", 2);
    wedge->StoreVolume(3);
    wedge->AddNeutralProperty(IdOf(u"Actor.Prop.Volume"));
    // Of something that is gone.
    const auto measured = LitMake<CLitQuotationVolume>(core.get());
    measured->SetName("Measured");
    core->GetSceneManager()->GetAssyRoot()->AddChild(measured.get());
    // The label takes over the wedge's volume as a value and has no measured object behind it, so
    // whoever converts units has to convert this value itself.
    measured->SetNeutralValue(wedge->GetNeutralProperty(IdOf(u"Actor.Prop.Volume")));
    measured->ResetToNeutral(IdOf(u"Actor.Prop.Volume"));
    TakeInEverything(*core);
    CLitUnitManager& units = *core->GetUnitManager();
    CLitUnit length = units.GetLengthUnit(), volume = units.GetVolumeUnit();
    // The units are set after the numbers, which stay 2 and 3. Only their meaning changes: with
    // metres for the length the height stands for 2000 mm, and with metres for the volume the 3
    // stands for 3e9 cubic millimetres.
    length.SetRangeLitToSI(unit);
    volume.SetRangeLitToSI(volumeUnit);
    units.SetLengthUnit(length);
    units.SetVolumeUnit(volume);
    return core->GetIOManager()->SaveByExtension({}, path, {});
}

} // namespace

TEST_F(ScriptedFiles, a_saved_document_opens_with_its_password_only) {
    // Nothing has been opened yet, so there is nothing to save.
    EXPECT_FALSE(Call("SaveVRK", m_user.path("none.vrk"), "").toBool());
    OpenSample();
    const std::size_t actors = CountActors();
    EXPECT_TRUE(Call("SaveVRK", m_user.path("locked.vrk"), "gear").toBool());
    // With -t unzip only tests the archive, and any code but 0 means that the wrong password
    // didn't open it.
    EXPECT_NE(QProcess::execute("unzip", {"-tqq", "-P", "wrong", m_user.path("locked.vrk")}), 0);

    // Which the script has just given.
    Open("locked.vrk");
    EXPECT_EQ(CountActors(), actors);
    EXPECT_EQ(Get("Password").toString(), "gear");

    // A missing folder isn't made for the sake of saving.
    EXPECT_FALSE(Call("SaveVRK", m_user.path("no/such/folder.vrk"), "").toBool());
    // A new password is a change of the document by itself, although nothing in the scene is
    // touched.
    Put("Password", "other");
    EXPECT_EQ(Get("Password").toString(), "other");
    EXPECT_TRUE(m_api.m_bModified);
}

TEST_F(ScriptedFiles, a_saved_document_is_of_the_kind_that_its_name_says) {
    OpenSample();
    const std::size_t actors = CountActors();
    // Each file is saved from the one that the round before has opened, so the kinds are turned
    // into one another in a chain, and a loss in any of them would show in the count.
    for (const char* const name : {"copy.vrk", "copy.vrkXml", "other.vrkProj", "manual.xml"}) {
        SCOPED_TRACE(name);
        EXPECT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool());
        Open(name);
        EXPECT_EQ(CountActors(), actors);
    }
    QFile copy(m_user.path("copy.vrkXml"));
    ASSERT_TRUE(copy.open(QFile::ReadOnly));
    // Other programs know a section by its class.
    const QRegularExpression strange(R"(<Server Type="\w*[^\w"])");
    EXPECT_FALSE(QString::fromUtf8(copy.readAll()).contains(strange));
    // Only packages are encrypted.
    for (const char* const name : {"locked.vrkXml", "locked.vrkGeom"}) {
        // A password that the kind of file can't honour makes the call fail, rather than leave an
        // unencrypted file that the script believes to be locked.
        EXPECT_FALSE(Call("SaveVRK", m_user.path(name), "gear").toBool());
        EXPECT_FALSE(QFile::exists(m_user.path(name)));
    }
    // Its geometry alone would take the place of what the document leads to.
    Open("copy.vrkXml");
    // "copy.vrkGeom" has the title of the open "copy.vrkXml" and is refused. "shapes.vrkGeom"
    // belongs to no document there and may be written.
    EXPECT_FALSE(Call("SaveVRK", m_user.path("copy.vrkGeom"), "").toBool());
    EXPECT_TRUE(Call("SaveVRK", m_user.path("shapes.vrkGeom"), "").toBool());
    Open("shapes.vrkGeom");
    EXPECT_GT(CountActors(), 50u);

    const QByteArray model = "0 0 0  0.1 0.1 0.1  1 0 0  1 1 1  20 1\n"
                             "1 3  3  0 0 0  1 0 0  0 1 0";
    m_user.write("rotor.scm", model);
    Open("rotor.scm");
    // This kind of file can be opened but not saved. The answer is false, and the bytes on disk
    // must stay as they were.
    EXPECT_FALSE(Call("SaveVRK", m_user.path("rotor.scm"), "").toBool());
    QFile file(m_user.path("rotor.scm"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), model);
}

TEST_F(ScriptedFiles, parts_that_were_saved_alone_arent_replaced_by_a_document) {
    OpenSample();
    for (const char* const part : {"a.vrkView", "b.vrkSce", "c.vrkGeom"}) {
        SCOPED_TRACE(part);
        // Everything before the last dot: "a.vrkView" gives the path that ends in "a", to which
        // the other extensions are added below.
        const QString path = m_user.path(part), title = path.section(u'.', 0, -2);
        ASSERT_TRUE(Call("SaveVRK", path, "").toBool());
        const qint64 size = QFileInfo(path).size();
        for (const char* const extension : {".vrkXml", ".vrkProj"}) {
            // A document of this title would write its own parts beside itself under the same
            // names. The call has to fail before it writes anything, so neither the document
            // appears nor the part changes its size.
            EXPECT_FALSE(Call("SaveVRK", title + extension, "").toBool());
            EXPECT_FALSE(QFile::exists(title + extension));
        }
        EXPECT_EQ(QFileInfo(path).size(), size);
        // A package holds its parts inside, so it may share the title.
        EXPECT_TRUE(Call("SaveVRK", title + ".vrk", "").toBool());
    }
    // Those of a former copy go with it.
    for (int i = 0; i < 2; ++i)
        for (const char* const copy : {"d.vrkXml", "d.vrkProj"})
            EXPECT_TRUE(Call("SaveVRK", m_user.path(copy), "").toBool()) << copy;
}

TEST_F(ScriptedFiles, a_document_saved_in_its_own_file_has_nothing_more_to_save) {
    OpenSample();
    // The copy comes first, while the changes are still unsaved. It must leave both marks of
    // change set and the password empty; only saving in "sample.vrk" clears the marks and takes
    // the password over.
    for (const char* const name : {"copy.vrk", "sample.vrk"}) {
        Call("CreateDummyObject", "-1");
        // The player keeps a mark of its own beside that of the command manager, and it is set by
        // hand here.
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

TEST_F(ScriptedFiles, what_others_have_saved_in_the_document_since_isnt_replaced) {
    OpenSample();
    const QString path = m_user.path("sample.vrk");
    // A second core opens the same file and writes it again, so what is on disk is no longer what
    // the player has read.
    ASSERT_TRUE(OpenDocument(path)->GetIOManager()->SaveByExtension(path, path, {}));
    const auto read = [&] {
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        return file.readAll();
    };
    const QByteArray others = read();
    m_api.m_bModified = true;
    // The script gets false and no question is asked. The file keeps the other one's bytes, and
    // the document still counts as changed, so its work can go into a file of another name.
    EXPECT_FALSE(Call("SaveVRK", path, "").toBool());
    EXPECT_TRUE(read() == others);
    EXPECT_TRUE(m_api.m_bModified);
    EXPECT_EQ(m_prompts.texts, QStringList());
    EXPECT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
}

TEST_F(ScriptedFiles, a_copy_leaves_the_document_its_files_and_versions) {
    OpenSample();
    ASSERT_TRUE(Call("SaveVRK", m_user.path("gear.vrkProj"), "").toBool());
    for (const char* const name : {"sample.vrk", "gear.vrkProj"}) {
        SCOPED_TRACE(name);
        Open(name);
        const std::size_t actors = CountActors();
        // Reads the history of whatever document is open at the moment, as the loop opens several.
        const auto countVersions = [this] {
            return GetCore().GetIOManager()->GetVersionHistory()->m_entries.size();
        };
        const std::size_t versions = countVersions();
        for (const char* const copy : {"copy.vrk", "copy.vrkXml", "copy.vrkProj"})
            EXPECT_TRUE(Call("SaveVRK", m_user.path(copy), "").toBool()) << copy;
        // Three copies add nothing to the history; the ordinary save further down adds exactly one
        // version. It must also ask nothing, so the copies can't have made the document's own file
        // look foreign.
        EXPECT_EQ(countVersions(), versions);
        Call("CreateDummyObject", "-1");
        EXPECT_TRUE(m_frame.GetView()->OnFileSave());
        EXPECT_EQ(m_prompts.texts, QStringList());
        EXPECT_EQ(countVersions(), versions + 1);
        // The copy was made before the dummy object and has the old count. The document's own file
        // was saved after it and has one more.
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
        // The product to insert is the document itself. For "gear.vrkProj" that is the
        // "gear.vrkXml" beside it; "motor.vrkXml" contains no "vrkProj" and stays as it is.
        const QString product = m_user.path(name).replace("vrkProj", "vrkXml");
        ASSERT_TRUE(Call("AddProductIn2", product, "-1", "second").toBool());
        const std::size_t actors = CountActors();
        // Saving replaces the very file that the inserted product came from. If the product were
        // then read from it again, each round would add another copy of the whole, so the count is
        // checked twice.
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
    // Written by hand to get a project whose product has another title than the project. Saving
    // one as "gear.vrkProj" would have named the product "gear.vrkXml".
    m_user.write("gear.vrkProj", R"(<CLitProjectSet Version="6.9"><ProductRoot )"
                                 R"(Value="engine.vrkXml"/></CLitProjectSet>)");
    Open("gear.vrkProj");
    const QDir folder(m_user.path({}));
    // The name has to be free for the folder that is made in the loop.
    QFile::remove(m_user.path("gear.vrkProj"));
    const auto listFiles = [&folder] {
        return folder.entryList(QDir::Files).join(u' ').toStdString();
    };
    const std::string files = listFiles();
    for (const char* const name : {"other.vrkProj", "gear.vrkProj", "gear.vrkProj"}) {
        // A folder of that name keeps the project file from being written. The last name comes
        // twice, because a failed attempt must not change how the next one ends. The list holds
        // files only, so these folders don't appear in it.
        folder.mkpath(name);
        EXPECT_FALSE(m_frame.GetView()->SaveDocumentAs(m_user.path(name)));
        EXPECT_EQ(listFiles(), files) << "nothing is left of the attempt";
    }
    folder.rmdir("gear.vrkProj");
    // The product is taken away so that the last save has to write it anew. It must come back as
    // "engine.vrkXml", since the project goes on with its own product instead of starting one
    // under the project's title.
    QFile::remove(m_user.path("engine.vrkXml"));
    EXPECT_TRUE(m_frame.GetView()->SaveDocumentAs(m_user.path("gear.vrkProj")));
    EXPECT_TRUE(QFile::exists(m_user.path("engine.vrkXml")));
    EXPECT_FALSE(QFile::exists(m_user.path("gear.vrkXml")));
}

TEST_F(ScriptedFiles, a_document_means_its_own_files_after_a_copy) {
    m_user.write("site/own.txt", "text");
    OpenSample();
    CLitLink link("file://" + m_user.path("site/own.txt"), false);
    // Marks the linked file as one that goes along with the document, which is why it is expected
    // in the backup folder later.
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
    // Asks the document which file on disk it means by its reference. The result is empty when no
    // reference ends in that name.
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
    // There are now two files "own.txt". The open document still has to mean the one in "site", or
    // later edits of the backup would find their way into it.
    EXPECT_EQ(findFile(), m_user.path("site/own.txt"));
}

TEST_F(ScriptedFiles, what_a_copy_lacks_isnt_put_beside_it) {
    const QString chapter = m_user.path("chapter.vrk");
    ASSERT_TRUE(WriteWedge(chapter, CLitUnit::LIT_UNIT_MILLIMETER));
    OpenSample();
    // Sets the link on all actors of that type, and an empty target takes it away again.
    const auto link = [&](const QString& target) {
        Call("SetPropertySet", Call("GetAllActorsByType", "CLitActorMesh").toString(),
             QString(R"(<CLitPropertySet><Link Value="%1" AutoLink="0" ResourcePack="1"/>
                        </CLitPropertySet>)")
                 .arg(target));
    };
    link("file://" + chapter);
    GetCore().GetIOManager()->GetFileOrigins().AddChosen(chapter);
    // Saved in its own file, the document now carries the chapter inside its package.
    ASSERT_TRUE(Call("SaveVRK", m_user.path("sample.vrk"), "").toBool());
    ASSERT_TRUE(CLitVRKReader::ListContents(m_user.path("sample.vrk")).contains("chapter.vrk"));
    // Both the file and the link to it go, so the package on disk holds something that the
    // document no longer needs. The copy must be written alone, without a "chapter.vrk" beside it
    // to make up for the loss.
    QFile::remove(chapter);
    link({});
    ASSERT_TRUE(QDir().mkpath(m_user.path("backup")));
    EXPECT_TRUE(Call("SaveVRK", m_user.path("backup/sample.vrk"), "").toBool());
    EXPECT_EQ(QDir(m_user.path("backup")).entryList(QDir::Files), QStringList("sample.vrk"));
}

TEST_F(ScriptedFiles, a_file_that_was_away_counts_again_whatever_was_copied_meanwhile) {
    OpenSample();
    ASSERT_TRUE(QDir().mkpath(m_user.path("backup")));
    const QString note = m_user.path("site/note.txt");
    m_user.write("site/note.txt", "former");
    Call("SetPropertySet", Call("GetAllActorsByType", "CLitActorMesh").toString(),
         QString(R"(<CLitPropertySet><Link Value="file://%1" AutoLink="0" ResourcePack="1"/>
                    </CLitPropertySet>)")
             .arg(note));
    // Used for the document's own file as well as for the copies, so the order of the calls below
    // is what each case is about.
    const auto save = [this](const char* name) {
        EXPECT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool()) << name;
    };
    save("sample.vrk");
    for (const char* const copy : {"copy.vrk", "backup/copy.vrkXml"})
        for (const bool isAway : {true, false}) {
            // The copy is a package in the same folder or a "vrkXml" in another one. It is made
            // either while the note is missing or after it has come back, which gives four cases.
            SCOPED_TRACE(testing::Message() << copy << isAway);
            QFile::remove(note);
            // This save has to manage without the note, and the document must not conclude that
            // the note is gone for good.
            save("sample.vrk");
            if (isAway) save(copy);
            // The text differs in each round, "copy.vrk1" and then "copy.vrk0", so a note left
            // over from the round before can't pass for the new one.
            const QByteArray corrected = copy + QByteArray::number(isAway);
            m_user.write("site/note.txt", corrected);
            if (!isAway) save(copy);
            save("sample.vrk");
            const QTemporaryDir folder;
            CLitVRKReader::ResourceMap resources;
            CLitVRKReader::Unpack(m_user.path("sample.vrk"), folder.path(), {}, resources);
            QFile packed(folder.filePath("note.txt"));
            ASSERT_TRUE(packed.open(QFile::ReadOnly));
            EXPECT_EQ(packed.readAll(), corrected);
        }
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
    // The linked file is gone from its first place. From here on the note exists only in the
    // package and in the folder where the opened package was laid out.
    Open("copy.vrk");
    const QDir workFolder(GetCore().GetIOManager()->CopyPathList().value(0));
    // The first round removes the whole folder, the second one only the note. The second also
    // relies on the first save having filled the folder again, since removing a file that isn't
    // there would fail.
    for (const bool isWhole : {true, false}) {
        SCOPED_TRACE(isWhole);
        ASSERT_TRUE(isWhole ? QDir(workFolder).removeRecursively()
                            : QFile::remove(workFolder.filePath("note.txt")));
        ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
        // The note from the unpacking before is removed, or the check would find it even if the
        // new package lacked it.
        QFile::remove(folder.filePath("note.txt"));
        CLitVRKReader::Unpack(m_user.path("copy.vrk"), folder.path(), {}, resources);
        EXPECT_TRUE(QFile::exists(folder.filePath("note.txt")));
    }
    // What is newer there stays.
    QFile note(workFolder.filePath("note.txt"));
    ASSERT_TRUE(note.open(QFile::WriteOnly) && note.write("newer") == 5);
    note.close();
    // Without this entry the folder is incomplete, and the save has to restore it from the
    // package. The note that was changed a moment ago must not be overwritten by its packed form
    // in doing so.
    ASSERT_TRUE(QFile::remove(workFolder.filePath(QString::fromUtf16(LIT_ENTRY_XML))));
    ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    ASSERT_TRUE(note.open(QFile::ReadOnly));
    EXPECT_EQ(note.readAll(), "newer");
}

TEST_F(ScriptedFiles, a_picture_that_was_written_anew_is_shown_when_it_is_named_again) {
    OpenSample();
    // The first is where the picture is written, the second how the script names it. The lambdas
    // take both by reference, so the later parts of the test only assign new values.
    QString file = m_user.path("site/trend.png"), given = file;
    ASSERT_TRUE(QDir().mkpath(m_user.path("site")));
    // The dates are set by hand, because files written in quick succession could have the same
    // one. The number is a day in January 2020, and only the order of the days matters.
    const auto date = [](const QString& path, int day) {
        QFile written(path);
        ASSERT_TRUE(written.open(QFile::ReadWrite));
        written.setFileTime(QDateTime(QDate(2020, 1, day), QTime()), QFile::FileModificationTime);
    };
    const auto write = [&](const QColor& color, int day) {
        QImage picture(4, 4, QImage::Format_RGB888);
        picture.fill(color);
        ASSERT_TRUE(picture.save(file));
        date(file, day);
    };
    const QString part = Call("GetAllActorsByType", "CLitActorMesh").toString();
    // Gives the same path again without any change of the value. That alone must be enough to read
    // a newer picture, both for the texture of the parts and for the background.
    const auto name = [&] {
        const QString values = R"(<CLitPropertySet><%1 Value="%2"/></CLitPropertySet>)";
        Call("SetPropertySet", part, values.arg("Texture.Map.Path", given));
        Call("SetViewport", values.arg("Viewport.Bk.Image.Path", given));
    };
    const auto expectShown = [&](const QColor& color) {
        const LitRef<CLitSelection> parts = m_api.SelectionFromText(part, false);
        const auto& actor = dynamic_cast<CLitActor&>(*parts->GetList().front());
        for (const CLitImage* const image : {actor.GetShownTexture()->GetImage(),
                                             GetViewport().GetRenderer().GetBackgroundImage()}) {
            ASSERT_TRUE(image);
            // The pictures have a single colour, so one pixel tells which of them is shown.
            const std::uint8_t* const pixel = image->GetPixel(0, 0);
            EXPECT_EQ(QColor(pixel[0], pixel[1], pixel[2]), color);
        }
    };
    write(Qt::red, 1);
    name();
    expectShown(Qt::red);
    write(Qt::blue, 2);
    name();
    expectShown(Qt::blue);
    const QString copy = m_user.path("copy.vrk");
    ASSERT_TRUE(Call("SaveVRK", copy, "").toBool());
    EXPECT_EQ(m_prompts.texts, QStringList());
    // The package keeps what it was saved with until there is something newer.
    date(copy, 4);
    // The package is dated day 4. A green picture of day 3 is older, so the packed blue one stays;
    // the same picture dated day 5 is newer and takes its place.
    write(Qt::green, 3);
    Open("copy.vrk");
    name();
    expectShown(Qt::blue);
    write(Qt::green, 5);
    name();
    expectShown(Qt::green);

    // Beside the document.
    file = m_user.path("level.png");
    // Now the script gives only a name, which has to be looked up beside the document. The package
    // holds the red picture of day 1, and the blue one of day 5 has to win over it.
    given = "level.png";
    write(Qt::red, 1);
    name();
    ASSERT_TRUE(Call("SaveVRK", copy, "").toBool());
    date(copy, 4);
    Open("copy.vrk");
    write(Qt::blue, 5);
    name();
    expectShown(Qt::blue);

    // Deleted as soon as it is shown.
    file = given = m_user.path("site/once.png");
    write(Qt::red, 1);
    name();
    expectShown(Qt::red);
    // No file is left to pack, so the red picture can only come from what the player holds in
    // memory.
    ASSERT_TRUE(QFile::remove(file));
    ASSERT_TRUE(Call("SaveVRK", copy, "").toBool());
    const QTemporaryDir folder;
    CLitVRKReader::ResourceMap resources;
    CLitVRKReader::Unpack(copy, folder.path(), {}, resources);
    EXPECT_EQ(QImage(folder.filePath("once.png")).pixelColor(0, 0), QColor(Qt::red));
}

TEST_F(ScriptedFiles, a_picture_whose_file_was_taken_away_is_saved_as_it_is_shown) {
    OpenSample();
    QImage picture(4, 2, QImage::Format_RGB888);
    picture.fill(Qt::red);
    // One corner of another colour shows whether the picture was turned over or had its channels
    // exchanged on the way.
    picture.setPixelColor(0, 0, Qt::blue);
    QGuiApplication::clipboard()->setImage(picture);
    CLitCopyPasteManager clipboard;
    clipboard.SetVornic(&GetCore());
    // Pasting makes a "bmp" file in the picture folder. That folder is removed before saving, so
    // the package has to get the picture from memory, under the same file name.
    ASSERT_TRUE(clipboard.Paste(GetCore().GetCurrentViewport()));
    QDir workFolder(GetCore().GetIOManager()->GetPictureFolder());
    const QStringList made = workFolder.entryList({"*.bmp"});
    ASSERT_EQ(made.size(), 1);
    ASSERT_TRUE(workFolder.removeRecursively());
    ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    const QTemporaryDir folder;
    CLitVRKReader::ResourceMap resources;
    CLitVRKReader::Unpack(m_user.path("copy.vrk"), folder.path(), {}, resources);
    // A loaded picture may have another pixel format, and pictures of different formats never
    // count as equal.
    EXPECT_EQ(QImage(folder.filePath(made[0])).convertToFormat(picture.format()), picture);
}

TEST_F(ScriptedFiles, what_is_being_typed_is_saved) {
    OpenSample();
    // Looks the label up on each call, because Open replaces the document and a reference kept
    // from before would lead nowhere. The document has to hold a label of that name.
    const auto findLabel = [this]() -> CLitText& {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        return dynamic_cast<CLitText&>(**std::ranges::find(
            actors, QStringLiteral("Label Planet gear z18"), &CLitActor::GetDisplayName));
    };
    m_frame.GetCommands().Run(COMMAND_FIRST_VIEW + 2);
    GetCore().GetSelectionManager()->Select(&findLabel());
    m_frame.GetView()->TakeFocus();
    // F2 opens the label for editing and one letter is typed. The editing is deliberately not
    // ended, as the test is about text that hasn't been taken over yet.
    for (const char* const action : {"key F2", "type b"})
        ASSERT_TRUE(sendAndHandle(toCommands(m_frame, {action})));
    ASSERT_TRUE(GetCore().GetSelectionManager()->GetTextEditing());
    const QString typed = findLabel().GetTextString();
    const auto takePicture = [this] {
        EXPECT_TRUE(Call("SaveImage", m_user.path("typed.png")).toBool());
        return QImage(m_user.path("typed.png"));
    };
    // Taken while the typing goes on and compared later with the label after its editing has
    // ended, so the picture has to show the text without any sign of the editing.
    const QImage picture = takePicture();
    EXPECT_FALSE(GetCore().GetCommandManager()->IsModified()) << "a picture takes nothing over";
    // The file gets the typed text, yet the editing must still be open afterwards. Ending it here
    // would take the text field from under the user's hands.
    EXPECT_TRUE(Call("SaveVRK", m_user.path("typed.vrk"), "").toBool());
    ASSERT_TRUE(GetCore().GetSelectionManager()->GetTextEditing()) << "people type on";
    GetCore().GetSelectionManager()->GetTextEditing()->ValidateTextEdit();
    EXPECT_EQ(picture, takePicture());
    Open("typed.vrk");
    EXPECT_EQ(findLabel().GetTextString(), typed);
}

TEST_F(ScriptedFiles, a_document_without_the_right_is_not_saved) {
    OpenSample();
    LitDocumentRecord& record = GetCore().GetIOManager()->m_record;
    // Clears this one right and leaves the others, so the refusal can only be due to it.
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
        // The middle shows the model and the pixel near the corner the background. In an empty
        // picture both would be the same.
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
    // The dummy object leaves a step to undo in a document that counts as saved. If the document
    // is modified afterwards, it is by the merge, and if the step can still be undone, the merge
    // hasn't emptied the history.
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

TEST_F(ScriptedFiles, an_inserted_product_has_its_real_size_whatever_its_unit) {
    ASSERT_TRUE(WriteWedge(m_user.path("millimetres.vrkXml"), CLitUnit::LIT_UNIT_MILLIMETER));
    ASSERT_TRUE(WriteWedge(m_user.path("metres.vrk"), CLitUnit::LIT_UNIT_METER));
    ASSERT_TRUE(WriteWedge(m_user.path("inches.vrkXml"), CLitUnit::LIT_UNIT_INCH));
    const struct {
        const char *file, *parent, *name;
        // The height in the millimetres of the open document. Two metres make 2000 and two inches
        // 2 * 25.4 = 50.8. The "Door" is a metre file inside another metre file and still has
        // 2000, so the factor of a parent must not be applied once more to its children.
        float height;
    } cases[] = {{"millimetres.vrkXml", "-1", "Screw", 2},
                 {"metres.vrk", "-1", "Hall", 2000},
                 {"metres.vrk", "Hall", "Door", 2000},
                 {"inches.vrkXml", "Hall.Door", "Handle", 50.8f},
                 {"millimetres.vrkXml", "Hall.Door", "Lock", 2}};
    Open("millimetres.vrkXml");
    for (const auto& c : cases)
        ASSERT_TRUE(Call("AddProductIn2", m_user.path(c.file), c.parent, c.name).toBool());
    // The empty name stands for the document as it is before any saving; the other two are saved
    // and opened first, the last one from the copy before it.
    for (const char* const copy : {"", "copy.vrkXml", "copy.vrk"}) {
        if (*copy) {
            ASSERT_TRUE(Call("SaveVRK", m_user.path(copy), "").toBool());
            Open(copy);
        }
        GetCore().GetSceneManager()->GetSceneRoot();
        for (const auto& [file, parent, name, height] : cases) {
            SCOPED_TRACE(testing::Message() << copy << ' ' << name);
            // "-1" is the top of the document and gives "Screw.Wedge". The parent "Hall.Door"
            // gives "Hall.Door.Handle.Wedge".
            const QString above =
                parent == std::string_view("-1") ? QString() : parent + QString('.');
            CLitAssyNode* const part =
                GetCore().GetSceneManager()->FindNodeByPath(above + name + ".Wedge");
            ASSERT_TRUE(part);
            const float z = part->AsKGroup()->GetWorldBound().GetCenter().z;
            // The tolerance grows with the height, 0.02 for 2000, because the factors are applied
            // in float.
            EXPECT_NEAR(z, height, height * 1e-5f);
        }
    }
}

TEST_F(ScriptedFiles, merged_files_and_geometry_keep_their_real_size) {
    const QString metres = m_user.path("metres.vrkXml");
    ASSERT_TRUE(WriteWedge(metres, CLitUnit::LIT_UNIT_METER));
    ASSERT_TRUE(WriteWedge(m_user.path("own.vrk"), CLitUnit::LIT_UNIT_MILLIMETER));
    const auto heights = [this] {
        // Whole millimetres hide the rounding of float, and a multiset compares the heights
        // without regard to the order of the parts, while equal ones still count separately.
        std::multiset<int> list;
        GetCore().GetSceneManager()->GetSceneRoot();
        for (CLitActor* const part :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
            list.insert(int(std::lround(part->GetWorldBound().GetCenter().z)));
        return list;
    };
    Open("own.vrk");
    Call("Merge", metres);
    EXPECT_EQ(heights(), (std::multiset{2, 2000}));
    ASSERT_TRUE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    // Without the merged file the copy can only show what it holds itself, so the merge has to be
    // saved with its size and not as a reference.
    ASSERT_TRUE(QFile::remove(metres));
    Open("copy.vrk");
    EXPECT_EQ(heights(), (std::multiset{2, 2000}));

    ASSERT_TRUE(WriteWedge(metres, CLitUnit::LIT_UNIT_METER));
    Open("own.vrk");
    m_api.m_bUseGUID = true;
    EXPECT_TRUE(
        Call("ReplaceGeometry", metres, "Wedge", "<CLitSelection>Wedge#</CLitSelection>").toBool());
    // The part with the height of 2 is replaced, not joined, so one height is left, and it is
    // converted like that of a merged part.
    EXPECT_EQ(heights(), (std::multiset{2000}));
}

TEST_F(ScriptedFiles, what_comes_from_a_document_of_another_unit_has_its_real_volume) {
    const QString other = m_user.path("other.vrkXml");
    ASSERT_TRUE(WriteWedge(m_user.path("own.vrk"), CLitUnit::LIT_UNIT_MILLIMETER));
    const auto getVolumes = [this] {
        std::multiset<float> list;
        GetCore().GetSceneManager()->GetSceneRoot();
        for (const CLitActor* const part :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY)) {
            const LitRef<CLitProperty> volume =
                FindShownProperty(*part, IdOf(u"Actor.Prop.Volume"));
            list.insert(dynamic_cast<CLitPropNumerical<float>&>(*volume).GetValue());
        }
        return list;
    };
    m_api.m_bUseGUID = true;
    constexpr std::int32_t MILLIMETRE = CLitUnit::LIT_UNIT_MILLIMETER;
    constexpr std::int32_t METRE = CLitUnit::LIT_UNIT_METER;
    const struct {
        std::int32_t length, volume;
        // The unit of the volume alone decides: 3 cubic metres are 3 * 1000 * 1000 * 1000 = 3e9
        // cubic millimetres. The second case has lengths in metres but volumes in millimetres, and
        // its 3 must stay a 3.
        float inCubicMillimetres;
    } cases[] = {{METRE, METRE, 3e9f}, {METRE, MILLIMETRE, 3}, {MILLIMETRE, METRE, 3e9f}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.length << ' ' << c.volume);
        ASSERT_TRUE(WriteWedge(other, c.length, c.volume));
        Open("own.vrk");
        Call("Merge", other);
        EXPECT_EQ(getVolumes(), (std::multiset{3.0f, c.inCubicMillimetres}));
        Open("own.vrk");
        EXPECT_TRUE(Call("AddProductIn2", other, "-1", "Other").toBool());
        const CLitAssyNode* const measured =
            GetCore().GetSceneManager()->FindNodeByPath("Other.Measured");
        ASSERT_TRUE(measured);
        // The label measures nothing that still exists, so its volume can't be worked out again
        // from a converted shape. The stored number itself has to be converted.
        EXPECT_EQ(dynamic_cast<CLitPropNumerical<float>&>(
                      *measured->GetPropertyById(IdOf(u"Actor.Prop.Volume")))
                      .GetValue(),
                  c.inCubicMillimetres);
        EXPECT_EQ(getVolumes(), (std::multiset{3.0f, c.inCubicMillimetres}));
        // The second file is saved from the first one after opening it, so a factor that was
        // applied again on each opening would show here.
        for (const char* const copy : {"copy.vrkXml", "copy.vrk"}) {
            ASSERT_TRUE(GetCore().GetIOManager()->SaveByExtension({}, m_user.path(copy), {}));
            Open(copy);
            EXPECT_EQ(getVolumes(), (std::multiset{3.0f, c.inCubicMillimetres})) << copy;
        }
        Open("own.vrk");
        EXPECT_TRUE(Call("ReplaceGeometry", other, "Wedge", "<CLitSelection>Wedge#</CLitSelection>")
                        .toBool());
        EXPECT_EQ(getVolumes(), (std::multiset{c.inCubicMillimetres}));
    }
}

TEST_F(ScriptedFiles, a_merged_file_without_parts_leaves_no_group) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    CLitUnit length = core->GetUnitManager()->GetLengthUnit();
    // The unit differs from that of the open document, so the merge has a conversion to prepare
    // although there is nothing to convert. A group made for that purpose must not stay behind.
    length.SetRangeLitToSI(CLitUnit::LIT_UNIT_METER);
    core->GetUnitManager()->SetLengthUnit(length);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("empty.vrk"), {}));
    ASSERT_TRUE(WriteWedge(m_user.path("own.vrk"), CLitUnit::LIT_UNIT_MILLIMETER));
    Open("own.vrk");
    const auto& root = *GetCore().GetSceneManager()->GetAssyRoot();
    const auto count = root.GetChildCount();
    Call("Merge", m_user.path("empty.vrk"));
    EXPECT_EQ(root.GetChildCount(), count);
}

TEST_F(ScriptedFiles, what_an_undo_brings_back_beside_a_merged_file_keeps_apart_from_it) {
    OpenSample();
    CLitAssyRoot& root = *GetCore().GetSceneManager()->GetAssyRoot();
    const auto& views = GetCore().GetViewportManager()->GetViews();
    // The references keep the node and the view alive after their removal, so they can be
    // recognised when an undo brings them back.
    const LitRef<CLitAssyNode> motor = root.GetFirstChild();
    const LitRef<CLitView> view = *std::ranges::find_if(
        views, [](const LitRef<CLitView>& known) { return !known->m_bBuiltIn; });
    const QString motorName = motor->GetName(), viewName = view->GetName();

    CLitCommandManager& commands = *GetCore().GetCommandManager();
    const auto remove = LitMake<CLitCmdChangeActors>(&GetCore());
    remove->RemoveActor(motor.get());
    commands.PushCommand(remove);
    EXPECT_TRUE(Call("RemoveViews", view->GetDisplayName()).toBool());
    // The same file is merged into the document it came from. The names of the motor and the view
    // are free at this moment, so the merged ones take them.
    Call("Merge", m_user.path("sample.vrk"));
    const CLitAssyNode* const merged = root.FindChild(motorName);
    ASSERT_TRUE(merged);

    // The first undo brings back the view and the second one the motor. The merge is no step of
    // its own in between, so the merged objects are still there and hold the names.
    commands.Undo();
    commands.Undo();
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(motor->GetParent(), &root);
        // The one that came later keeps the name, and the returning motor gets a new one. A search
        // by name would otherwise find either of two objects.
        EXPECT_EQ(root.FindChild(motorName), merged);
        EXPECT_NE(motor->GetName(), motorName);
        EXPECT_TRUE(views.Contains(view.get()));
        EXPECT_EQ(std::ranges::count(views, viewName, &CLitView::GetName), 1);
        const QString name = motor->GetName();
        // Takes the motor out and in again. A new name on each undo would break whatever was
        // recorded with the name from the first one, so it is chosen once and then kept.
        commands.Redo();
        commands.Undo();
        EXPECT_EQ(motor->GetName(), name) << "what was done since goes on meaning it";
    }
}

TEST_F(ScriptedFiles, what_comes_into_a_template_is_seen_as_if_it_were_opened) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("template.vrk"), {}));
    OpenSample();
    ASSERT_TRUE(GetCore().GetIOManager()->SaveByExtension({}, m_user.path("parts.vrkGeom"), {}));
    for (const char* const name : {"sample.vrk", "parts.vrkGeom"}) {
        SCOPED_TRACE(name);
        Open(name);
        // The look after an ordinary opening is the measure for the merge below.
        const std::string look = GetLook();
        // The player lets go of the old document before the frame replaces it, and is given the
        // new one afterwards.
        m_api.SetVornic(nullptr);
        EXPECT_FALSE(m_frame.Open(m_user.path("template.vrk"))) << "it has no parts";
        m_api.SetVornic(m_frame.GetVornic());
        // The template has to have been shown once before the merge, as it would be for a user.
        ASSERT_TRUE(waitFor([this] { return GetViewport().WasPainted(); }));
        CLitCameraActor& camera = *GetCore().GetViewportManager()->GetCameraActor();
        // The camera takes over the view of the empty template and keeps it as its neutral state.
        // The merge still has to end with the look of the opened file, so this view of nothing
        // must not prevail.
        camera.CaptureFromViewport();
        camera.CaptureNeutralSet();
        Call("Merge", m_user.path(name));
        EXPECT_EQ(GetLook(), look);
    }
}
