/*
 * Moves, copies and renames folders with documents in them and checks which picture files their
 * drawings still reach. WriteDocument and Drawing write the first version as plain XML;
 * OpenDocument and Save then turn it into what the engine writes, and the folders move between or
 * during these steps. Show asks the engine for the file behind a drawing and returns its bytes,
 * while ListPictures takes the paths from the saved text, whether the files exist or not. A
 * distinct svg text tells apart pictures of the same name.
 */
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/io/LitProjectSet.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/io/FolderFixture.h"

#include <QFile>
#include <QImage>
#include <QRegularExpression>
#include <QScopeGuard>

namespace {

/// Loose documents in folders that are moved or copied together.
class MovedFilesTest : public FolderFixture {
protected:
    void WriteDocument(const QString& name, const QByteArray& tree) const {
        Write(name, R"(<DocumentVRK Version="6.9" FileIdent=")" + name.toUtf8() +
                        R"("><Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1">)" +
                        tree + "</CLitAssyRoot></Server></DocumentVRK>");
    }
    /// It shows the picture at rest and in the animation.
    static QByteArray Drawing(const QByteArray& ident, const QString& path) {
        // The path goes between apostrophes as it is, so it must hold neither an apostrophe nor an
        // ampersand. Both uses of the value count once in the set of ListPictures.
        const QByteArray value = "<VectorImage.Filepath Value='" + path.toUtf8() + "'/>";
        return "<CLitVectorImage3D Ident='" + ident + "'><Neutral>" + value +
               "</Neutral><Tracks><Track><Key Time='0'>" + value +
               "</Key></Track></Tracks></CLitVectorImage3D>";
    }
    // A rename makes no parent folders and needs a free target name, so callers prepare both. A
    // failed ASSERT ends just this helper; the calling test runs on.
    void Move(const char* from, const char* to) const {
        ASSERT_TRUE(QDir(m_folder.path()).rename(from, to));
    }
    /// What the drawing shows; empty when its file is missing.
    static std::string Show(const CLitVornic& core, const char* path) {
        // A missing node or a property of another type ends in an empty file name, which does not
        // open, so the result is empty as for a missing picture. An expected empty text does not
        // tell these cases apart.
        const CLitAssyNode* const node = core.GetSceneManager()->FindNodeByPath(path);
        const LitRef<CLitProperty> value =
            node ? node->GetPropertyById(IdOf(u"VectorImage.Filepath")) : nullptr;
        const auto* const name = dynamic_cast<const CLitPropPath*>(value.get());
        QFile file(name ? core.GetIOManager()->FindResourceFile(name->GetValue()) : QString());
        return file.open(QFile::ReadOnly) ? file.readAll().toStdString() : "";
    }
    std::string Show(const char* document, const char* path) const {
        return Show(*OpenDocument(At(document)), path);
    }
    QByteArray Read(const QString& name) const {
        QFile file(At(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    void Copy(const QString& from, const QString& to) const {
        QDir().mkpath(At(to));
        for (const QFileInfo& entry :
             QDir(At(from)).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
            const QString name = u'/' + entry.fileName();
            if (entry.isDir())
                Copy(from + name, to + name);
            else
                ASSERT_TRUE(QFile::copy(entry.filePath(), At(to + name)));
        }
    }

    /// Pictures to which the files of a document lead from where they lie.
    std::set<std::string> ListPictures(const QString& document) const {
        // The cut leaves the dot: work/book/a.vrkXml gives "work/book/a.", to which vrkSce is
        // added. The name must end in vrkXml.
        const QString title = document.chopped(QStringLiteral("vrkXml").size());
        const QString text = QString::fromUtf8(Read(document) + Read(title + "vrkSce"));
        const QDir folder(QFileInfo(At(document)).path());
        std::set<std::string> pictures;
        // Takes what follows a quote up to the next quote of either kind. A relative path is then
        // resolved from the folder of the document: ../common/plan.svg in work/book becomes
        // work/common/plan.svg. An absolute one stays.
        static const QRegularExpression name("Filepath Value=[\"']([^\"']*)");
        for (const QRegularExpressionMatch& match : name.globalMatch(text))
            pictures.insert(
                QDir::cleanPath(folder.absoluteFilePath(match.captured(1))).toStdString());
        return pictures;
    }
};

} // namespace

TEST_F(MovedFilesTest, pictures_in_neighbouring_folders_are_those_that_went_along) {
    // Three pictures are called plan.svg. The one beside the document is linked by nothing, so its
    // text would show that a search went by the bare name.
    Write("work/common/pictures/plan.svg", "<svg id='common'/>");
    Write("work/book/pictures/plan.svg", "<svg id='own'/>");
    Write("work/book/plan.svg", "<svg id='beside'/>");
    WriteDocument("work/book/a.vrkXml", Drawing("own", "pictures/plan.svg") +
                                            Drawing("v", At("work/common/pictures/plan.svg")));
    WriteDocument("work/outer/b.vrkXml",
                  R"(<CLitAssyGroup Ident="g" IsInstanceOf="../book/a.vrkXml"/>)");
    Save(*OpenDocument(At("work/book/a.vrkXml")), "work/book/a.vrkXml");
    for (const auto& [from, to] : {std::pair("work", "away"), {"away", "work"}, {"work", "away"}}) {
        // After the move another picture is put at the old place, so a link that still led there
        // would show former and not common.
        Move(from, to);
        // In another edition, for example.
        Write(from + QString("/common/pictures/plan.svg"), "<svg id='former'/>");
        const QString folder = to;
        // The middle pass takes the shared folder out of the tree and saves without it; the last
        // one shows that this save has not lost the link.
        for (const bool isThere : {true, false, true}) {
            SCOPED_TRACE(to + std::string(isThere ? "" : " without common"));
            if (!isThere) Move(qPrintable(folder + "/common"), "common");
            const std::string expected = isThere ? "<svg id='common'/>" : "";
            const LitRef<CLitVornic> core = OpenDocument(At(folder + "/book/a.vrkXml"));
            EXPECT_EQ(Show(*core, "v"), expected);
            EXPECT_EQ(Show(*core, "own"), "<svg id='own'/>");
            EXPECT_EQ(Show(*OpenDocument(At(folder + "/outer/b.vrkXml")), "g.v"), expected);
            const QString errors = QString::fromStdString(ErrorsOf(*core));
            EXPECT_EQ(errors.contains("missing:  ../common/pictures/plan.svg"), !isThere);
            // Saving must neither add nor remove an error. The stored path must lead into the
            // moved tree even while its file is away, which ListPictures can tell since it does
            // not look for the file.
            Save(*core, folder + "/book/a.vrkXml");
            EXPECT_EQ(ErrorsOf(*core), errors.toStdString());
            EXPECT_TRUE(ListPictures(folder + "/book/a.vrkXml")
                            .contains(At(folder + "/common/pictures/plan.svg").toStdString()));
            if (!isThere) Move("common", qPrintable(folder + "/common"));
        }
        // Clears the tree that was made with the other picture, since the next round renames a
        // folder to this name.
        QDir(At(from)).removeRecursively();
    }
    EXPECT_EQ(QDir(At("away/book")).entryList({"*.svg"}).size(), 1);
}

TEST_F(MovedFilesTest, projects_go_on_using_pictures_beside_the_folder_of_their_product) {
    Write("p/pics/plan.svg", "<svg/>");
    WriteDocument("p/product/a.vrkXml", Drawing("v", "../pics/plan.svg"));
    const auto project = LitMake<CLitProjectSet>();
    // The project lies in p, one level above the product, so the picture is outside the product's
    // folder but inside that of the project.
    project->SetProductRoot("product/a.vrkXml");
    ASSERT_TRUE(project->SaveFile(At("p/a.vrkProj")));
    Save(*OpenDocument(At("p/a.vrkProj")), "p/a.vrkProj");
    EXPECT_EQ(ListPictures("p/product/a.vrkXml"), std::set{At("p/pics/plan.svg").toStdString()});
}

TEST_F(MovedFilesTest, a_document_stays_with_the_pictures_in_its_folder) {
    QDir(m_folder.path()).mkdir("sent");
    const QByteArray present = "<svg id='present'/>", later = "<svg id='later'/>";
    for (const bool isFull : {false, true}) {
        SCOPED_TRACE(isFull);
        Write("book/pictures/plan.svg", present);
        WriteDocument("book/a.vrkXml",
                      Drawing("v", isFull ? At("book/pictures/plan.svg") : "pictures/plan.svg"));
        Save(*OpenDocument(At("book/a.vrkXml")), "sent/a.vrk");
        // The document goes through a package and back over itself. Its pictures folder still
        // holds the same bytes, so the link should return to that file and no copy should lie
        // beside the document.
        Save(*OpenDocument(At("sent/a.vrk")), "book/a.vrkXml");
        Write("copy/pictures/plan.svg", present);
        Save(*OpenDocument(At("book/a.vrkXml")), "copy/a.vrkXml");
        for (const QString folder : {"book", "copy"}) {
            Write(folder + "/pictures/plan.svg", later);
            EXPECT_EQ(Show(*OpenDocument(At(folder + "/a.vrkXml")), "v"), later.toStdString());
            EXPECT_EQ(QDir(At(folder)).entryList({"*.svg"}).size(), 0);
        }
        // What differs there is something else.
        Save(*OpenDocument(At("sent/a.vrk")), "book/a.vrkXml");
        // By now book/pictures/plan.svg holds later while the package holds present, so the save
        // must not link to the file merely because its name fits.
        EXPECT_EQ(Show(*OpenDocument(At("book/a.vrkXml")), "v"), present.toStdString());
        QDir(At("book")).removeRecursively();
        QDir(At("copy")).removeRecursively();
    }
}

TEST_F(MovedFilesTest, a_document_whose_folder_is_renamed_meanwhile_keeps_its_links) {
    Write("work/common/plan.svg", "<svg id='common'/>");
    Write("work/m/pictures/plan.svg", "<svg id='own'/>");
    WriteDocument("work/m/part.vrkXml", R"(<CLitAssyGroup Ident="p"/>)");
    WriteDocument("work/products/part.vrkXml", R"(<CLitAssyGroup Ident="q"/>)");
    WriteDocument("work/m/a.vrkXml", R"(<CLitAssyGroup Ident="g" IsInstanceOf="./part.vrkXml"/>)"
                                     R"(<CLitAssyGroup Ident="h" IsInstanceOf=")" +
                                         At("work/products/part.vrkXml").toUtf8() + "\"/>" +
                                         Drawing("own", "pictures/plan.svg") +
                                         Drawing("v", At("work/common/plan.svg")) +
                                         Drawing("w", "../common/plan.svg"));
    QDir(m_folder.path()).mkpath("work/old");
    // Each round starts from what the one before has saved. The second puts the document one level
    // deeper, so ../common must become ../../common; the third moves the tree around it.
    for (const auto& [from, to, document] : {std::tuple("work/m", "work/n", "work/n/a.vrkXml"),
                                             {"work/n", "work/old/n", "work/old/n/a.vrkXml"},
                                             {"work", "away", "away/old/n/a.vrkXml"}}) {
        SCOPED_TRACE(to);
        const QString former = QString(document).replace(to, from);
        const LitRef<CLitVornic> core = OpenDocument(At(former));
        Move(from, to);
        // The old folder is gone, so this save has to fail. It must leave the document fit to be
        // saved at its new place.
        EXPECT_FALSE(core->GetIOManager()->SaveByExtension(At(former), At(former), {}));
        const std::string errors = ErrorsOf(*core);
        for (int save = 0; save < 2; ++save) {
            Save(*core, document);
            EXPECT_EQ(ErrorsOf(*core), errors);
            const QString folder = QString(document).chopped(qsizetype(strlen("a.vrkXml")));
            const QString common = folder.section('/', 0, 0) + "/common/plan.svg";
            // Both v and w lead to one file, so three drawings give two paths.
            EXPECT_EQ(ListPictures(document),
                      (std::set{At(common).toStdString(),
                                At(folder + "pictures/plan.svg").toStdString()}));
            const LitRef<CLitVornic> saved = OpenDocument(At(document));
            for (const char* const product : {"g", "h"}) {
                CLitAssyNode* const node =
                    saved->GetSceneManager()->FindNodeByPath(QString(product));
                ASSERT_TRUE(node);
                EXPECT_TRUE(QFile::exists(node->AsGroup()->GetAbsoluteInstanceOfPath())) << product;
            }
            EXPECT_EQ(Show(*saved, "own"), "<svg id='own'/>");
            for (const char* const drawing : {"v", "w"})
                EXPECT_EQ(Show(*saved, drawing), "<svg id='common'/>") << drawing;
        }
    }
    EXPECT_EQ(QDir(At("away/old/n")).entryList({"*.svg"}).size(), 0);
}

TEST_F(MovedFilesTest, so_does_one_that_was_saved_under_another_name) {
    // In work the pictures move along with the document; in other they stay behind in work. Both
    // rounds must end with a drawing that finds its picture.
    for (const char* const folder : {"work", "other"}) {
        SCOPED_TRACE(folder);
        const QString document = QStringLiteral("%1/b.vrkXml").arg(folder);
        Write("work/pictures/plan.svg", "<svg/>");
        WriteDocument("work/a.vrkXml", Drawing("v", "pictures/plan.svg"));
        QDir(m_folder.path()).mkdir(folder);
        const LitRef<CLitVornic> core = OpenDocument(At("work/a.vrkXml"));
        Save(*core, document);
        core->GetIOManager()->SetSavedPath(At(document));
        Move(folder, "moved");
        Save(*core, "moved/b.vrkXml");
        EXPECT_EQ(ErrorsOf(*core), "");
        EXPECT_EQ(Show("moved/b.vrkXml", "v"), "<svg/>");
        for (const char* const name : {"work", "moved"})
            QDir(At(name)).removeRecursively();
    }
}

TEST_F(MovedFilesTest, a_product_that_was_away_at_a_save_is_found_after_the_move) {
    Write("work/parts/plan.svg", "<svg/>");
    WriteDocument("work/parts/gear.vrkXml", Drawing("v", "plan.svg"));
    WriteDocument("work/m/a.vrkXml", R"(<CLitAssyGroup Ident="g" IsInstanceOf=")" +
                                         At("work/parts/gear.vrkXml").toUtf8() +
                                         R"(" Way="../parts/gear.vrkXml"/>)");
    // The save happens while neither path leads to the product, so they have to be carried over
    // unseen. After the last move the full path is wrong and just the way from m to parts still
    // fits.
    Move("work/parts", "away");
    Save(*OpenDocument(At("work/m/a.vrkXml")), "work/m/a.vrkXml");
    Move("away", "work/parts");
    Move("work", "moved");
    EXPECT_EQ(Show("moved/m/a.vrkXml", "g.v"), "<svg/>");
}

TEST_F(MovedFilesTest, each_copy_of_a_tree_has_its_own_pictures) {
    Write("trunk/common/plan.svg", "<svg id='former'/>");
    WriteDocument("trunk/book/a.vrkXml", Drawing("v", At("trunk/common/plan.svg")));
    Save(*OpenDocument(At("trunk/book/a.vrkXml")), "trunk/book/a.vrkXml");
    Copy("trunk", "branch");
    // The original stays where it is with its former picture during both saves, so a link that
    // preferred the full path would show former.
    Write("branch/common/plan.svg", "<svg id='corrected'/>");
    for (int save = 0; save < 2; ++save) {
        const LitRef<CLitVornic> core = OpenDocument(At("branch/book/a.vrkXml"));
        EXPECT_EQ(Show(*core, "v"), "<svg id='corrected'/>");
        Save(*core, "branch/book/a.vrkXml");
    }
    Move("trunk", "elsewhere");
    EXPECT_EQ(Show("branch/book/a.vrkXml", "v"), "<svg id='corrected'/>");
    // Alone, a document goes on with those that it had.
    Copy("branch/book", "some/where/else");
    // From here ../common would be some/where/common, which does not exist.
    EXPECT_EQ(Show("some/where/else/a.vrkXml", "v"), "<svg id='corrected'/>");
}

TEST_F(MovedFilesTest, people_who_take_turns_change_only_what_they_edit) {
    Write("anna/work/common/plan.svg", "<svg/>");
    ASSERT_TRUE(QImage(2, 2, QImage::Format_RGB32).save(At("anna/work/common/wood.png")));
    WriteDocument("anna/work/book/a.vrkXml", Drawing("v", At("anna/work/common/plan.svg")));
    const LitRef<CLitVornic> core = OpenDocument(At("anna/work/book/a.vrkXml"));
    const auto part = AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "gear", "Gear", 5);
    for (const sglRef<sglDrawable>& drawable : part->GetDrawables()) {
        sglMaterial::TextureLayer& layer = FindMaterial(*drawable)->textureLayers[0];
        layer.name = At("anna/work/common/wood.png").toStdString();
        layer.mapping = 2;
    }
    TakeInEverything(*core);
    Save(*core, "anna/work/book/a.vrkXml");
    Save(*OpenDocument(At("anna/work/book/a.vrkXml")), "anna/work/book/a.vrkXml");
    const auto read = [this](const QString& folder) {
        std::map<std::string, QByteArray> files;
        for (const char* const extension : {"vrkGeom", "vrkSce", "vrkView"})
            files[extension] = Read(folder + "/book/a." + extension);
        return files;
    };
    const auto files = read("anna/work");
    QDir(m_folder.path()).mkpath("home/ben");
    // The two places differ in depth and in length of path, so a full path written into one of
    // these files would change its bytes.
    for (const auto& [from, to] :
         {std::pair("anna/work", "home/ben/work"), {"home/ben/work", "anna/work"}}) {
        Move(from, to);
        const QString document = to + QString("/book/a.vrkXml");
        Save(*OpenDocument(At(document)), document);
        EXPECT_TRUE(read(to) == files) << to;
    }
}

TEST_F(MovedFilesTest, a_document_whose_folder_is_gone_replaces_a_former_copy_as_it_is_shown) {
    Write("mine/pictures/plan.svg", "<svg id='former'/>");
    WriteDocument("mine/a.vrkXml", Drawing("v", "pictures/plan.svg"));
    Save(*OpenDocument(At("mine/a.vrkXml")), "mine/a.vrkXml");
    Copy("mine", "stick");
    Write("stick/pictures/plan.svg", "<svg id='corrected'/>");
    Save(*OpenDocument(At("stick/a.vrkXml")), "stick/a.vrkXml");
    const LitRef<CLitVornic> core = OpenDocument(At("stick/a.vrkXml"));
    Move("stick", "away");
    // Here mine has a picture at the same relative place with the former text, and the folder
    // stick is no longer there to read from. A link kept as it was would show the wrong one.
    Save(*core, "mine/a.vrkXml");
    EXPECT_EQ(Show("mine/a.vrkXml", "v"), "<svg id='corrected'/>");
}

TEST_F(MovedFilesTest, a_document_that_comes_back_from_its_package_shares_its_pictures_again) {
    Write("work/common/plan.svg", "<svg id='common'/>");
    WriteDocument("work/book/a.vrkXml", Drawing("v", "../common/plan.svg"));
    QDir(m_folder.path()).mkdir("sent");
    Save(*OpenDocument(At("work/book/a.vrkXml")), "sent/a.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("sent/a.vrk"));
    for (int save = 0; save < 2; ++save) {
        // The package brings its own picture; since the shared file has the same bytes, both saves
        // are to link it again instead of writing another.
        Save(*core, "work/book/a.vrkXml");
        EXPECT_EQ(ListPictures("work/book/a.vrkXml"),
                  std::set{At("work/common/plan.svg").toStdString()});
    }
    // Now the shared file differs from what the open document holds, so linking it would change
    // the drawing.
    Write("work/common/plan.svg", "<svg id='later'/>");
    Save(*core, "work/book/a.vrkXml");
    EXPECT_EQ(Show("work/book/a.vrkXml", "v"), "<svg id='common'/>");
}

TEST_F(MovedFilesTest, equal_pictures_are_copied_once) {
    // Equality goes by content and not by name: three files called plan.svg give two copies, one
    // for v and w and one for x, and the copies cannot both keep that name.
    for (const char* const name : {"one/plan.svg", "two/plan.svg"})
        Write(name, "<svg id='equal'/>");
    Write("three/plan.svg", "<svg/>");
    WriteDocument("book/a.vrkXml", Drawing("v", "../one/plan.svg") +
                                       Drawing("w", "../two/plan.svg") +
                                       Drawing("x", "../three/plan.svg"));
    QDir(m_folder.path()).mkdir("sent");
    Save(*OpenDocument(At("book/a.vrkXml")), "sent/a.vrkXml");
    EXPECT_EQ(QDir(At("sent")).entryList({"*.svg"}).size(), 2);
    EXPECT_EQ(Show("sent/a.vrkXml", "w"), "<svg id='equal'/>");
    EXPECT_EQ(Show("sent/a.vrkXml", "x"), "<svg/>");
}

TEST_F(MovedFilesTest, a_picture_from_a_data_path_is_packed_and_not_called_missing) {
    Write("library/plan.svg", "<svg/>");
    WriteDocument("book/a.vrkXml", Drawing("v", "plan.svg"));
    GetDataPathSet().SetExtraFolders({At("library")});
    // The set outlives the test, so the guard empties it again even when an assertion ends the
    // test early.
    const auto reset = qScopeGuard([] { GetDataPathSet().SetExtraFolders({}); });
    const LitRef<CLitVornic> core = OpenDocument(At("book/a.vrkXml"));
    Save(*core, "a.vrk");
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_TRUE(CLitVRKReader::ListContents(At("a.vrk")).contains("plan.svg"));
}
