/*
 * Checks that an open document keeps what it has read when the folder it came from disappears. The
 * fixture makes two sibling folders, mine for saved results and share for the sources, and
 * SetShareThere renames share to "away" and back, so that paths into it fail while nothing is
 * deleted. The usual course is to open while the share is there, take it away, save into mine and
 * reopen the result to see what it holds. Later tests do the same with unpacked files of a
 * package, which may be tidied away under an open document.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/render/images/LitTexture.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropString.h"
#include "platform/SafeFile.h"
#include "sgl/nodes/sglGeode.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QImage>

namespace {

/// A document on this computer, and the folder of a share that goes while it is open.
class LostFilesTest : public testing::Test {
protected:
    // Leaves share/gear.vrkXml with one part "gear" that is textured with share/wood.png. The
    // document under test is always a newly opened one, as this one is released at the end.
    void SetUp() override {
        QDir(m_folder.path()).mkdir("mine");
        QDir(m_folder.path()).mkdir("share");
        const LitRef<CLitVornic> gear = MakeDocument();
        gear->GetSceneManager()->CreateScene();
        const auto part =
            AddPart(*gear, *gear->GetSceneManager()->GetAssyRoot(), "gear", "Gear", 5);
        TakeInEverything(*gear);
        // The size of 4 by 2 is what the picture test later recognizes the picture by.
        QImage picture(4, 2, QImage::Format_RGB888);
        picture.fill(Qt::red);
        ASSERT_TRUE(picture.save(At("share/wood.png")));
        const auto path = LitMake<CLitPropPath>(u"Texture.Map.Path");
        path->SetValue(At("share/wood.png"));
        part->FindModifier(IdOf(u"Texture.Map.Path"), true)->Apply(path.get());
        part->AddNeutralProperty(IdOf(u"Texture.Map.Path"));
        ASSERT_TRUE(Save(*gear, "share/gear.vrkXml"));
    }
    // Wraps the content in the smallest document the tests need, so callers pass only what stands
    // below the assembly root. Paths within it count from the folder of the written file.
    void Write(const char* name, const QByteArray& content) const {
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                   R"(<CLitAssyRoot Ident="-1">)" +
                   content + "</CLitAssyRoot></Server></DocumentVRK>");
    }
    QString At(const QString& name) const { return m_folder.filePath(name); }
    // Passes on where the document was opened from, next to where it goes. The result is returned
    // and not checked here, because one test expects a save to fail.
    bool Save(const CLitVornic& core, const char* name) const {
        return core.GetIOManager()->SaveByExtension(core.GetDocumentPath(), At(name), {});
    }
    // Calls have to alternate: a rename fails when its source isn't there, so taking the share
    // away twice is reported as a failure.
    void SetShareThere(bool on) const {
        ASSERT_TRUE(QDir(m_folder.path()).rename(on ? "away" : "share", on ? "share" : "away"));
    }

    QTemporaryDir m_folder;
    ScriptedPrompts m_user;
};

// Names its style sheet without a folder, so own.css has to lie beside the drawing wherever that
// is copied to.
constexpr char DRAWING[] =
    R"(<?xml-stylesheet type="text/css" href="own.css"?><svg><path d="M0 0H9"/></svg>)";

// Gives null where the node isn't an actor, so callers check the result before using it.
CLitActor* FindPart(const CLitVornic& core, const QString& path) {
    return dynamic_cast<CLitActor*>(core.GetSceneManager()->FindNodeByPath(path));
}

} // namespace

TEST_F(LostFilesTest, what_was_read_from_them_goes_into_the_saved_document) {
    Write("mine/a.vrkXml", R"(<CLitAssyGroup Ident="g" IsInstanceOf="../share/gear.vrkXml"/>)");
    // A second name for the geometry, which document b refers to directly, without an instance of
    // gear.vrkXml.
    QFile::copy(At("share/gear.vrkGeom"), At("share/shape.vrkGeom"));
    const LitRef<CLitVornic> gear = OpenDocument(At("mine/a.vrkXml"));
    // The reference in b needs the ident of the geometry, which is read here from the loaded part
    // because it isn't known beforehand.
    const QString ident = QString::fromStdString(
        dynamic_cast<CLitUserData&>(*FindPart(*gear, "g.gear")->GetGeode()->getUserData())
            .m_strIdent);
    Write("mine/b.vrkXml",
          QStringLiteral(
              R"(<CLitActorMesh Ident="p" IdentGeom="Ref:Ext:../share/shape.vrkGeom#%1"/>)")
              .arg(ident)
              .toUtf8());
    // Document a takes the part through an instance, b takes only its geometry from an outside
    // file.
    for (const auto& [name, path] : {std::pair("a", "g.gear"), std::pair("b", "p")}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At("mine/%1.vrkXml").arg(name));
        ASSERT_TRUE(FindPart(*core, path));
        // First the share is gone before the save, then it is there during the save and goes
        // afterwards. The same open document serves both, so it must also return to plain
        // references after it had to write everything out.
        for (const bool isThere : {false, true}) {
            if (!isThere) SetShareThere(false);
            ASSERT_TRUE(Save(*core, "mine/saved.vrkXml"));
            EXPECT_NE(ErrorsOf(*core).find("/share/"), std::string::npos);
            if (isThere) SetShareThere(false);
            const LitRef<CLitVornic> saved = OpenDocument(At("mine/saved.vrkXml"));
            const CLitActor* const part = FindPart(*saved, path);
            // Saved without the share, the document holds the geometry itself and shows it. Saved
            // with the share there, it only refers to it, and the part comes up empty or missing
            // now that the share is away.
            EXPECT_EQ(part && !part->GetDrawables().empty(), !isThere);
            // Both rounds get here with the share away, and the next one needs it.
            SetShareThere(true);
        }
    }
}

TEST_F(LostFilesTest, pictures_are_saved_as_they_are_shown) {
    for (const char* const name : {"mine/a.vrkXml", "mine/b.vrk"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At("share/gear.vrkXml"));
        // Taken away before the save, so the picture can't be copied from its own path any more.
        SetShareThere(false);
        EXPECT_TRUE(Save(*core, name));
        EXPECT_EQ(ErrorsOf(*core), "");
        const LitRef<CLitVornic> saved = OpenDocument(At(name));
        CLitActor* const part = FindPart(*saved, "gear");
        ASSERT_TRUE(part && part->GetShownTexture());
        // A picture that can't be read would have the size 0 by 0.
        const QImage picture(part->GetShownTexture()->GetImagePath());
        EXPECT_EQ(picture.size(), QSize(4, 2));
        SetShareThere(true);
    }
    // Of a document whose share was away for a moment they are the same files again.
    const LitRef<CLitVornic> core = OpenDocument(At("share/gear.vrkXml"));
    SetShareThere(false);
    // The target folder itself is missing here, so this save has to fail. It must not spoil the
    // next one.
    EXPECT_FALSE(Save(*core, "share/gear.vrkXml"));
    SetShareThere(true);
    EXPECT_TRUE(Save(*core, "share/gear.vrkXml"));
    // Joining all names shows a second copy as well: "wood.png" alone means that the save used the
    // file already there.
    EXPECT_EQ(QDir(At("share")).entryList({"*.png"}).join(u' ').toStdString(), "wood.png");
}

TEST_F(LostFilesTest, pictures_of_one_name_stay_apart_however_often_they_are_saved) {
    // The id makes the content of each drawing different, so a mix-up shows although the file
    // names are equal.
    const auto draw = [](const QString& name) {
        return QStringLiteral("<svg id='%1'/>").arg(name).toUtf8();
    };
    const QStringList names{"one", "two"};
    QString drawings;
    for (const QString& name : names) {
        // Both drawings are called plan.svg and differ only in their folder, which is lost when
        // they are put side by side.
        const QString path = At("share/" + name + "/plan.svg");
        QDir(m_folder.path()).mkpath("share/" + name);
        ASSERT_TRUE(platform::saveFile(path, draw(name)));
        drawings += QStringLiteral("<CLitVectorImage Ident='%1'><Neutral>"
                                   "<VectorImage.Filepath Value='%2'/></Neutral></CLitVectorImage>")
                        .arg(name, path);
    }
    Write("share/a.vrkXml", drawings.toUtf8());
    ASSERT_TRUE(Save(*OpenDocument(At("share/a.vrkXml")), "mine/sent.vrk"));
    SetShareThere(false);
    // A third plan.svg that belongs to neither drawing lies right where the document is going to
    // be saved.
    ASSERT_TRUE(platform::saveFile(At("mine/plan.svg"), draw("another")));
    const LitRef<CLitVornic> core = OpenDocument(At("mine/sent.vrk"));
    // From the second save on, the files of the save before are in the way too. Neither they nor
    // the foreign one may be taken for the wrong drawing.
    for (int save = 1; save <= 3; ++save) {
        SCOPED_TRACE(save);
        ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
        const LitRef<CLitVornic> saved = OpenDocument(At("mine/a.vrkXml"));
        for (const QString& name : names) {
            const CLitModifiable* const drawing = saved->GetObjGlobalServer()->FindModifiable(name);
            ASSERT_TRUE(drawing);
            const auto path = drawing->GetPropertyById(IdOf(u"VectorImage.Filepath"));
            // The stored path may be relative or renamed, so the lookup of the reopened document
            // decides which file is read.
            QFile file(saved->GetIOManager()->FindResourceFile(
                dynamic_cast<const CLitPropPath&>(*path).GetValue()));
            ASSERT_TRUE(file.open(QFile::ReadOnly));
            EXPECT_EQ(file.readAll(), draw(name));
        }
    }
}

TEST_F(LostFilesTest, drawings_are_saved_with_their_style_sheets) {
    Write("share/a.vrkXml",
          R"(<CLitVectorImage Ident="v"><Neutral>)"
          R"(<VectorImage.Filepath Value="plan.svg"/></Neutral></CLitVectorImage>)");
    ASSERT_TRUE(platform::saveFile(At("share/plan.svg"), DRAWING));
    ASSERT_TRUE(platform::saveFile(At("share/own.css"), ".a{fill:red}"));
    for (const char* const name : {"mine/a.vrkXml", "mine/b.vrk"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At("share/a.vrkXml"));
        SetShareThere(false);
        EXPECT_TRUE(Save(*core, name));
        EXPECT_EQ(ErrorsOf(*core), "");
        const LitRef<CLitVornic> saved = OpenDocument(At(name));
        const CLitModifiable* const drawing = saved->GetObjGlobalServer()->FindModifiable("v");
        ASSERT_TRUE(drawing);
        const auto path = drawing->GetPropertyById(IdOf(u"VectorImage.Filepath"));
        // Lists the sheets that the saved drawing asks for, starting from where that drawing lies
        // now. Opening the one found shows that it was saved along and can be reached from there.
        const QStringList sheets = LitListStyleSheets(saved->GetIOManager()->FindResourceFile(
            dynamic_cast<const CLitPropPath&>(*path).GetValue()));
        ASSERT_EQ(sheets.size(), 1);
        QFile sheet(sheets[0]);
        EXPECT_TRUE(sheet.open(QFile::ReadOnly));
        EXPECT_EQ(sheet.readAll(), ".a{fill:red}");
        SetShareThere(true);
    }
}

TEST_F(LostFilesTest, a_drawing_shown_in_another_document_takes_its_style_sheet_and_photos_along) {
    // The sign has no file of its own. The drawing is given to it later by the document that shows
    // it.
    Write("share/sign.vrkXml", R"(<CLitVectorImage3D Ident="v"/>)");
    Write("mine/a.vrkXml", R"(<CLitAssyGroup Ident="g" IsInstanceOf="../share/sign.vrkXml"/>)");
    QDir(m_folder.path()).mkdir("sent");
    ASSERT_TRUE(platform::saveFile(
        At("mine/plan.svg"),
        QByteArray(DRAWING).replace("<path", "<image href='A&amp;B%201.png'/><path")));
    ASSERT_TRUE(platform::saveFile(At("mine/A&B 1.png"), "photo"));
    ASSERT_TRUE(platform::saveFile(At("mine/own.css"), ".a{fill:red}"));
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    CLitActor* const sign = FindPart(*core, "g.v");
    ASSERT_TRUE(sign);
    const auto change = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    const auto path = LitMake<CLitPropPath>(u"VectorImage.Filepath");
    path->SetValue(At("mine/plan.svg"));
    change->GetMap().SetProperty(sign, path);
    core->GetCommandManager()->PushCommand(change);
    // The change must not have cut the link to sign.vrkXml, or this would test an ordinary part of
    // the document.
    EXPECT_NE(sign->GetParent()->GetInstanceOfPath(), "");
    EXPECT_TRUE(Save(*core, "sent/a.vrkXml"));
    for (const char* const name : {"sent/plan.svg", "sent/own.css", "sent/A&B 1.png"})
        EXPECT_TRUE(QFile::exists(At(name))) << name;
}

TEST_F(LostFilesTest, what_a_package_holds_is_found_after_its_unpacked_files_were_tidied_away) {
    // This full path stays the key for the lookup, even when the share is away and nothing exists
    // there.
    const QString note = At("share/note.txt");
    Write("share/a.vrkXml", R"(<CLitActorMesh Ident="p"><Neutral><Link Value=")" + note.toUtf8() +
                                R"(" ResourcePack="1"/></Neutral></CLitActorMesh>)");
    ASSERT_TRUE(platform::saveFile(note, "read me"));
    ASSERT_TRUE(Save(*OpenDocument(At("share/a.vrkXml")), "mine/a.vrk"));
    SetShareThere(false);
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrk"));
    for (const bool isSaved : {false, true}) {
        // Saves in the second round only. The package is then a new file, and the lookup must be
        // able to read from that one as well.
        ASSERT_TRUE(!isSaved || Save(*core, "mine/a.vrk"));
        const QFileInfo unpacked(core->GetIOManager()->FindResourceFile(note));
        // Removes the whole folder into which the file was unpacked, after making sure that it was
        // there.
        ASSERT_TRUE(unpacked.isFile() && unpacked.dir().removeRecursively());
        // The same question again has to bring the file out of the package once more, not return
        // the path that was just deleted.
        QFile file(core->GetIOManager()->FindResourceFile(note));
        EXPECT_TRUE(file.open(QFile::ReadOnly)) << isSaved;
        EXPECT_EQ(file.readAll(), "read me");
    }
}

TEST_F(LostFilesTest, what_a_chapter_holds_comes_back_from_the_handbook_that_it_came_in) {
    // Writes a document with one part whose link packs the given file. It is used for the chapter,
    // which packs the note, and for the book, which packs the chapter.
    const auto write = [this](const char* name, const QString& linked) {
        Write(name, R"(<CLitActorMesh Ident="p"><Neutral><Link Value=")" + linked.toUtf8() +
                        R"(" ResourcePack="1"/></Neutral></CLitActorMesh>)");
    };
    const QString note = At("share/note.txt"), chapter = At("share/chapter.vrk");
    ASSERT_TRUE(platform::saveFile(note, "read me"));
    write("share/a.vrkXml", note);
    ASSERT_TRUE(Save(*OpenDocument(At("share/a.vrkXml")), "share/chapter.vrk"));
    write("share/b.vrkXml", chapter);
    ASSERT_TRUE(Save(*OpenDocument(At("share/b.vrkXml")), "mine/book.vrk"));
    SetShareThere(false);
    LitRef<CLitVornic> book = OpenDocument(At("mine/book.vrk"));
    const QFileInfo unpacked(book->GetIOManager()->FindResourceFile(chapter));
    ASSERT_TRUE(unpacked.isFile());
    // The chapter is opened from where the book unpacked it, as its own path in the share is gone.
    const LitRef<CLitVornic> core = OpenDocument(unpacked.filePath());
    // The chapter has to manage without the open book, from the file of the book alone.
    book = nullptr;
    const QFileInfo shown(core->GetIOManager()->FindResourceFile(note));
    ASSERT_TRUE(shown.isFile() && shown.dir().removeRecursively());
    // Now the unpacked note and the unpacked chapter are both gone. The note is left only in the
    // chapter inside mine/book.vrk, and the save has to fetch it through both.
    ASSERT_TRUE(unpacked.dir().removeRecursively());
    ASSERT_TRUE(Save(*core, "mine/chapter.vrk"));
    const LitRef<CLitVornic> saved = OpenDocument(At("mine/chapter.vrk"));
    QFile file(saved->GetIOManager()->FindResourceFile(note));
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "read me");
}
