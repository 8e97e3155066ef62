/*
 * Checks which file a link leads to once its document has been saved elsewhere, packed, copied or
 * moved together with its folders. The tests write small text files whose content tells the copies
 * apart, make a document with one part, link that part to a file and read the file back through
 * the resource lookup of a document. Link changes only the open document, so a save has to come
 * before a reopened one can show the link. Several cases put a second file of the same name where
 * a wrong lookup would find it.
 */
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/property/LitPropLink.h"
#include "tests/engine/storage/io/FolderFixture.h"

#include <QFile>

namespace {

/// A part that leads to a manual.
class LitLinksOutsideTest : public FolderFixture {
protected:
    // The default is the part that Make adds. Inside an instance the name has the group in front,
    // as in "unit.rod".
    static CLitActor& GetPart(const CLitVornic& core, const char* part = "rod") {
        return dynamic_cast<CLitActor&>(*core.GetObjGlobalServer()->FindModifiable(part));
    }
    static void Link(const CLitVornic& core, const QString& file, bool isPacked) {
        const auto value = LitMake<CLitProp<CLitLink>>(u"Link");
        CLitLink link("file://" + file);
        link.m_bResourcePack = isPacked;
        value->SetValue(link);
        GetPart(core).SetNeutralValue(value.get());
        GetPart(core).ResetToNeutral(IdOf(u"Link"));
    }
    // Gives the content and not the path, since the tests care about which copy is found and not
    // how it is addressed. A file that can't be opened gives an empty string, which differs from
    // the texts the tests expect.
    static std::string ReadManual(const CLitVornic& core, const char* part = "rod") {
        const LitRef<CLitProperty> link = GetPart(core, part).GetPropertyById(IdOf(u"Link"));
        QFile file(core.GetIOManager()->FindResourceFile(
            dynamic_cast<const CLitProp<CLitLink>&>(*link).GetValue().m_strValue));
        return file.open(QFile::ReadOnly) ? file.readAll().toStdString() : "";
    }
    // The document has no link yet. Tests open it from its place and call Link there, so that a
    // relative path has a folder to start from.
    void Make(const QString& document) const {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "rod", "Rod", 3);
        TakeInEverything(*core);
        Save(*core, document);
    }
};

} // namespace

TEST_F(LitLinksOutsideTest, lead_to_the_same_file_from_another_folder) {
    Write("mine/manuals/rod.txt", "mine");
    // The three cases are no other file, one that shares only the file name, and one at the very
    // same relative path. None of them may win over the file the link was made for, as that one
    // still exists.
    for (const char* const extension : {"vrk", "vrkXml"})
        for (const char* const other : {"", "theirs/rod.txt", "theirs/manuals/rod.txt"}) {
            SCOPED_TRACE(testing::Message() << extension << ' ' << other);
            // Clears the document and the other file of the round before, which would otherwise
            // turn the case without another file into one with it.
            QDir(At("theirs")).removeRecursively();
            if (*other) Write(other, "theirs");
            const QString name = QStringLiteral("/gear.") + extension;
            Make("mine" + name);
            const LitRef<CLitVornic> core = OpenDocument(At("mine" + name));
            Link(*core, "manuals/rod.txt", false);
            Save(*core, "theirs" + name);
            // The open document has to keep its way to the file too, not only the copy just
            // written.
            EXPECT_EQ(ReadManual(*core), "mine");
            EXPECT_EQ(ReadManual(*OpenDocument(At("theirs" + name))), "mine");
        }
}

TEST_F(LitLinksOutsideTest, lead_to_what_the_user_leaves_out) {
    Write("mine/manuals/rod.txt", "mine");
    Make("docs/gear.vrk");
    for (const char* const target : {"theirs/gear.vrk", "theirs/gear.vrkXml"}) {
        SCOPED_TRACE(target);
        const LitRef<CLitVornic> core = OpenDocument(At("docs/gear.vrk"));
        // From docs this leads to mine. From of/theirs the same text would lead to of/mine, which
        // doesn't exist, so the saved link can't simply repeat it.
        Link(*core, "../mine/manuals/rod.txt", true);
        // The prompts are shared by both rounds, and the question of the first would be counted
        // again in the second.
        m_user.texts.clear();
        // Answers the question about packing the file, so the link has to work without a packed
        // copy.
        m_user.answers = {platform::PromptAnswer::No};
        Save(*core, QStringLiteral("of/") + target);
        EXPECT_EQ(m_user.texts.filter("rod.txt").size(), 1);
        EXPECT_EQ(ReadManual(*OpenDocument(At(QStringLiteral("of/") + target))), "mine");
    }
}

TEST_F(LitLinksOutsideTest, lead_to_the_same_file_from_a_package_that_a_page_takes) {
    Write("mine/manuals/rod.txt", "mine");
    Make("mine/gear.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("mine/gear.vrk"));
    Link(*core, "manuals/rod.txt", false);
    const CLitIO::WorkFolder folder = CLitIO::CreateWorkFolder(At("mine/gear.vrk"));
    // The package is written into a work folder and then copied as a plain file, so the save isn't
    // told where it will end up. The link must lead back to mine from any such place.
    ASSERT_TRUE(core->GetSceneManager()->SavePackage({}, *folder + "/gear.vrk", {}));
    // QFile::copy doesn't create folders.
    QDir().mkpath(At("page/of/somebody"));
    ASSERT_TRUE(QFile::copy(*folder + "/gear.vrk", At("page/of/somebody/gear.vrk")));
    EXPECT_EQ(ReadManual(*OpenDocument(At("page/of/somebody/gear.vrk"))), "mine");
}

TEST_F(LitLinksOutsideTest, lead_to_the_copy_of_the_file_in_a_copy_of_the_project) {
    // The copy of the manual is either there before the first save into theirs or appears only
    // before the second. Both ways must end with the link on the copy.
    for (const char* const extension : {"vrk", "vrkXml"})
        for (const bool isThereAtOnce : {true, false}) {
            SCOPED_TRACE(testing::Message() << extension << isThereAtOnce);
            const QString name = QStringLiteral("/docs/gear.") + extension;
            Write("mine/manuals/rod.txt", "manual");
            Make("mine" + name);
            const LitRef<CLitVornic> core = OpenDocument(At("mine" + name));
            Link(*core, "../manuals/rod.txt", false);
            if (isThereAtOnce) Write("theirs/manuals/rod.txt", "manual");
            Save(*core, "theirs" + name);
            // Holds whichever file is read, as both have the same text. The two are told apart
            // only further down.
            EXPECT_EQ(ReadManual(*OpenDocument(At("theirs" + name))), "manual");
            Write("theirs/manuals/rod.txt", "manual");
            Save(*core, "theirs" + name);

            // From now on they are two.
            Write("theirs/manuals/rod.txt", "theirs");
            // The save before this found equal files at both places and moved the link to the one
            // beside the new document. Had it stayed with the former project, this would read
            // "manual".
            EXPECT_EQ(ReadManual(*core), "theirs");
            Save(*core, "theirs" + name);
            // With mine gone and theirs renamed, no absolute path into either works any more. Only
            // a link relative to the document can still find the file.
            QDir(At("mine")).removeRecursively();
            ASSERT_TRUE(QDir().rename(At("theirs"), At("sent")));
            EXPECT_EQ(ReadManual(*OpenDocument(At("sent" + name))), "theirs");
            // The next round renames to "sent" again, which fails while a folder of that name
            // exists.
            QDir(At("sent")).removeRecursively();
        }
}

TEST_F(LitLinksOutsideTest, lead_to_the_files_of_a_copied_project_where_the_former_one_is_gone) {
    for (const QString folder : {"docs", "docs/gear"}) {
        SCOPED_TRACE(folder.toStdString());
        Write("mine/manuals/rod.txt", "mine");
        // Differs from the file in mine, so the save can't take it for a copy. It is used only
        // because the linked file is gone later, when the same relative place in theirs is the one
        // left.
        Write("theirs/manuals/rod.txt", "theirs");
        Make("mine/" + folder + "/gear.vrk");
        const LitRef<CLitVornic> core = OpenDocument(At("mine/" + folder + "/gear.vrk"));
        // Gives "../manuals/rod.txt" for docs and "../../manuals/rod.txt" for docs/gear, so the
        // way up is tried with one and with two levels.
        Link(*core, QDir(At("mine/" + folder)).relativeFilePath(At("mine/manuals/rod.txt")), false);
        Save(*core, "theirs/" + folder + "/gear.vrk");
        QDir(At("mine")).removeRecursively();
        EXPECT_EQ(ReadManual(*OpenDocument(At("theirs/" + folder + "/gear.vrk"))), "theirs");
    }
}

TEST_F(LitLinksOutsideTest, never_lead_to_downloads) {
    const QString cache = CLitPreferences::GetInstance().GetPathFolderCache();
    // Makes the folder of the document count as the cache, so that its manual is a download. The
    // preferences are one object for the whole program, hence the former value is kept and put
    // back.
    CLitPreferences::GetInstance().SetPathFolderCache(At("cache"));
    Write("cache/manuals/rod.txt", "downloaded");
    Make("cache/gear.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("cache/gear.vrk"));
    Link(*core, "manuals/rod.txt", false);
    Save(*core, "mine/gear.vrk");
    // From here on the lookup can't tell that the folder was a cache, and the downloaded file is
    // still there. The save itself must have left out the way to it.
    CLitPreferences::GetInstance().SetPathFolderCache(cache);
    // Written after the save, so the link can't have been matched to this file by its content.
    Write("mine/manuals/rod.txt", "mine");
    EXPECT_EQ(ReadManual(*OpenDocument(At("mine/gear.vrk"))), "mine");
}

TEST_F(LitLinksOutsideTest, of_a_linked_product_lead_to_what_lies_beside_that) {
    // The linked product lies beside the machine, below it, or in a folder next to it. Each manual
    // holds the name of its own folder, and the one in site/plant is the wrong answer for the last
    // two.
    const QString folders[] = {"site/plant", "site/plant/unit", "site/library"};
    for (const QString& folder : folders)
        Write(folder + "/manuals/rod.txt", folder.toUtf8());
    for (const QString& folder : folders) {
        SCOPED_TRACE(folder.toStdString());
        const QString unit = folder + "/gear.vrk";
        Make(unit);
        LitRef<CLitVornic> core = OpenDocument(At(unit));
        Link(*core, "manuals/rod.txt", false);
        Save(*core, unit);
        // The machine lies two folders deep, so "../../" leads to the root of the test folder and
        // the path of the unit follows from there.
        Write("site/plant/machine.vrkXml",
              R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
              R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="unit" IsInstanceOf="../../)" +
                  unit.toUtf8() + R"("/></CLitAssyRoot></Server></DocumentVRK>)");
        core = OpenDocument(At("site/plant/machine.vrkXml"));
        EXPECT_EQ(ReadManual(*core, "unit.rod"), folder.toStdString());

        // The package has the part, and is sent with the folders around it.
        Save(*core, "site/plant/machine.vrk");
        // Renaming the outermost folder breaks absolute paths but keeps the places relative to
        // each other.
        ASSERT_TRUE(QDir().rename(At("site"), At("sent")));
        EXPECT_EQ(ReadManual(*OpenDocument(At("sent/plant/machine.vrk")), "unit.rod"),
                  folder.toStdString());
        // The next round writes below "site" again.
        ASSERT_TRUE(QDir().rename(At("sent"), At("site")));
    }
}

TEST_F(LitLinksOutsideTest, put_no_hidden_files_where_other_programs_look_for_settings) {
    // The first pair stops packing the file. The second leaves the link packed but saves as
    // vrkXml.
    for (const auto& [target, isPacked] :
         {std::pair("home/gear.vrk", false), {"home/gear.vrkXml", true}}) {
        SCOPED_TRACE(target);
        QDir(At("home")).removeRecursively();
        Write("author/.profile", "run this");
        Make("gear.vrk");
        LitRef<CLitVornic> core = OpenDocument(At("gear.vrk"));
        Link(*core, At("author/.profile"), true);
        Save(*core, "gear.vrk");
        // From now on the package is the only place that has the file, so the save has to get it
        // from there.
        QDir(At("author")).removeRecursively();
        core = OpenDocument(At("gear.vrk"));
        Link(*core, At("author/.profile"), isPacked);
        Save(*core, target);
        EXPECT_FALSE(QFile::exists(At("home/.profile")));
        // The content must not be lost either: it has to be found under another name or place than
        // home/.profile.
        EXPECT_EQ(ReadManual(*OpenDocument(At(target))), "run this");
    }
}

TEST_F(LitLinksOutsideTest, keep_what_only_the_package_had) {
    // Beside the document lies nothing, a different file of the same name, or one with the same
    // content.
    for (const QByteArray other : {"", "another", "manual"}) {
        SCOPED_TRACE(other.constData());
        Write("author/rod.txt", "manual");
        Make("gear.vrk");
        LitRef<CLitVornic> core = OpenDocument(At("gear.vrk"));
        Link(*core, At("author/rod.txt"), true);
        Save(*core, "gear.vrk");
        QDir(At("author")).removeRecursively();
        // An earlier round may have left this file, and the first case needs the place to be free.
        QFile::remove(At("rod.txt"));
        if (!other.isEmpty()) Write("rod.txt", other);

        core = OpenDocument(At("gear.vrk"));
        Link(*core, At("author/rod.txt"), false);
        Save(*core, "gear.vrk");
        EXPECT_FALSE(CLitVRKReader::ListContents(At("gear.vrk")).contains("rod.txt"));
        // The message is expected when the save has to put the file beside the document. With
        // "manual" already lying there, nothing needs to be written and nothing is said.
        EXPECT_EQ(ErrorsOf(*core).find("no longer packed") != std::string::npos, other != "manual");
        // The next save has nothing left to put there.
        for (int i = 0; i < 2; ++i) {
            // The second pass checks what the save at the end of the first one left behind.
            EXPECT_EQ(ReadManual(*core), "manual");
            EXPECT_EQ(ReadManual(*OpenDocument(At("gear.vrk"))), "manual");
            Save(*core, "gear.vrk");
        }
        QFile beside(At("rod.txt"));
        ASSERT_TRUE(beside.open(QFile::ReadOnly));
        // A foreign file stays as it was. With "another" here and "manual" read above, the kept
        // file must have got a different name.
        EXPECT_EQ(beside.readAll(), other.isEmpty() ? "manual" : other);

        // It came with the document, which may take it in again.
        Link(*core, At("author/rod.txt"), true);
        m_user.texts.clear();
        Save(*core, "gear.vrk");
        // No question this time, unlike when a file that never came with the document is to be
        // packed.
        EXPECT_EQ(m_user.texts, QStringList());
    }
}
