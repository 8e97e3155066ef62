/*
 * Saves documents, opens them again in a fresh core and checks what came back, for packages, XML
 * files with separate geometry, and projects. Most tests start from the three parts of MakeParts
 * or from hand-written XML wrapped by WriteObjects, and judge by part heights and by the collected
 * error texts. Other tests damage, remove or block files to see that the failure is reported and
 * existing files stay as they were. Settings that belong to the whole process are put back before
 * the checks that follow.
 */
#include "engine/commands/LitCmdChangePropertyMap.h"
#include "engine/commands/LitCommandManager.h"
#include "engine/document/LitKPropertyManager.h"
#include "engine/settings/LitPreferences.h"
#include "engine/settings/LitVornicPreferences.h"
#include "engine/storage/LitFileSet.h"
#include "engine/storage/LitGeometryFile.h"
#include "Fennix/LitPropColor.h"
#include "Fennix/LitPropNumerical.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>

namespace {

class LitDocumentTest : public testing::Test {
protected:
    QString At(const QString& name) const { return m_folder.filePath(name); }

    // Idents form the path by which a node is found: a group g2 inside g1 is "g1.g2". The display
    // name plays no part in that.
    static LitRef<CLitKAssyGroup> AddGroup(CLitVornic& core, CLitAssyGroup& parent,
                                           const QString& ident, const QString& name) {
        const auto group = LitMake<CLitKAssyGroup>(&core);
        group->SetName(ident);
        parent.AddChild(group.get());
        group->SetDisplayName(name);
        group->AddNeutralProperty(IdOf(u"Actor.Name"));
        return group;
    }

    /// A plate, a hidden plate of the same shape, and a rod.
    static LitRef<CLitVornic> MakeParts() {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
        const auto plate = AddPart(*core, root, "plate", "Plate", 1);
        const auto copy = AddPart(*core, root, "copy", "Copy", 7);
        // The copy was made at height 7 but now takes a copy of the plate's geode, so its height
        // is 1 from here on. A 7 read back would mean that its first geometry had survived.
        copy->SetGeode(LitCopyGeode(*plate->GetGeometryGeode()).get());
        AddPart(*core, root, "rod", "Rod", 3);
        TakeInEverything(*core);
        copy->SetVisibilityState(LIT_INVISIBLE, true);
        return core;
    }
    // Gives null both when the path leads nowhere and when it leads to a node that isn't an actor.
    static CLitActor* Part(const CLitVornic& core, const char* path) {
        CLitAssyNode* const node = core.GetSceneManager()->FindNodeByPath(QString(path));
        return node ? node->AsActor() : nullptr;
    }
    // The z of the first corner, which tells the parts apart since each is a flat triangle. A
    // missing part, or one that doesn't have exactly one drawable, gives -1, which no part here
    // has as its height.
    static float HeightOf(const CLitVornic& core, const char* path) {
        const CLitActor* const part = Part(core, path);
        if (!part || part->GetDrawables().size() != 1) return -1;
        return same::ListCorners(dynamic_cast<const sglGeoSet&>(*part->GetDrawables()[0]))[0][2];
    }
    // A failed assertion in a helper leaves only the helper; the test itself goes on to its next
    // step.
    void Save(const CLitVornic& core, const char* name, const char* password = "") const {
        ASSERT_TRUE(core.GetIOManager()->SaveByExtension({}, At(name), password));
    }
    void Write(const char* name, const QByteArray& text) const {
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    // Wraps the given elements in the document, server and root elements, so a test only writes
    // the tree below the root.
    void WriteObjects(const char* name, const QByteArray& tree) const {
        Write(name, R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                    R"(<CLitAssyRoot Ident="-1">)" +
                        tree + "</CLitAssyRoot></Server></DocumentVRK>");
    }

    // Looks for a part of the text only, and prints all errors when it isn't found.
    static void ExpectError(const CLitVornic& core, const std::string& text) {
        EXPECT_NE(ErrorsOf(core).find(text), std::string::npos) << ErrorsOf(core);
    }

    // The folder goes away with its files when the fixture does, and each test has a fixture of
    // its own, so equal file names don't collide.
    QTemporaryDir m_folder;
};

} // namespace

TEST_F(LitDocumentTest, an_assembly_of_groups_comes_back) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
    const auto box = AddGroup(*core, root, "g1", QStringLiteral("Gearbox"));
    // The umlaut and the angle brackets have to pass through the encoding and escaping of XML
    // unchanged.
    AddGroup(*core, *box, "g2", QStringLiteral("Ritzel \u00e4 <1>"));
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("a.vrkXml"), {}, false));

    const LitRef<CLitVornic> again = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*again), "");
    CLitAssyNode* const pinion = again->GetSceneManager()->FindNodeByPath("g1.g2");
    ASSERT_TRUE(pinion);
    EXPECT_EQ(pinion->GetDisplayName(), QStringLiteral("Ritzel \u00e4 <1>"));
}

TEST_F(LitDocumentTest, hidden_parts_and_shared_geometry_come_back) {
    Save(*MakeParts(), "a.vrk");
    const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
    EXPECT_EQ(ErrorsOf(*again), "");
    EXPECT_EQ(HeightOf(*again, "plate"), 1);
    EXPECT_EQ(HeightOf(*again, "copy"), 1);
    EXPECT_EQ(HeightOf(*again, "rod"), 3);
    EXPECT_TRUE(Part(*again, "plate")->IsVisible());
    EXPECT_FALSE(Part(*again, "copy")->IsVisible());
    // Equal heights would also hold for two separate copies. Comparing the arrays themselves shows
    // that plate and copy share one after loading, while the rod has its own.
    const auto arraysOf = [&](const char* path) {
        const auto& set = dynamic_cast<const sglGeoSet&>(*Part(*again, path)->GetDrawables()[0]);
        return set.getVertices().getElements();
    };
    EXPECT_EQ(arraysOf("plate"), arraysOf("copy"));
    EXPECT_NE(arraysOf("plate"), arraysOf("rod"));
}

TEST_F(LitDocumentTest, passwords_are_asked_for_until_one_is_right) {
    Save(*MakeParts(), "a.vrk", "open sesame");
    ScriptedPrompts user;
    user.passwords = {"wrong", "open sesame"};
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_EQ(HeightOf(*core, "rod"), 3);
    EXPECT_EQ(core->GetIOManager()->GetPassword(), "open sesame");

    // The right password comes fourth, and the test expects that it is not reached: after three
    // wrong answers the document is given up.
    user.passwords = {"wrong", "wrong", "wrong", "open sesame"};
    const LitRef<CLitVornic> stranger = OpenDocument(At("a.vrk"));
    ExpectError(*stranger, "without its password");
    EXPECT_FALSE(Part(*stranger, "rod"));

    user.passwords.clear(); // cancelled
    ExpectError(*OpenDocument(At("a.vrk")), "without its password");
}

TEST_F(LitDocumentTest, a_document_without_its_geometry_says_so) {
    Save(*MakeParts(), "a.vrkXml");
    // Saving as XML puts the geometry in a file of its own beside the document, so it can be taken
    // away while the tree stays readable. The parts are then still there, with an error about what
    // they lack.
    QFile::remove(At("a.vrkGeom"));
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    ExpectError(*core, "without its geometry");
    EXPECT_TRUE(Part(*core, "rod"));
}

TEST_F(LitDocumentTest, geometry_that_waits_is_saved_all_the_same) {
    Save(*MakeParts(), "a.vrkXml");
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    // Set back right after opening, so that neither the save below nor later tests run with it.
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    EXPECT_EQ(HeightOf(*core, "rod"), 3);
    // The copy is hidden, so its geometry hasn't been loaded at this point. Saving has to bring it
    // along anyway, or the part would be empty in b.vrk.
    EXPECT_TRUE(Part(*core, "copy")->GetDrawables().empty());
    Save(*core, "b.vrk");
    const LitRef<CLitVornic> again = OpenDocument(At("b.vrk"));
    EXPECT_EQ(ErrorsOf(*again), "");
    EXPECT_EQ(HeightOf(*again, "copy"), 1);
}

TEST_F(LitDocumentTest, geometry_that_comes_late_looks_as_its_part_should) {
    const LitRef<CLitVornic> core = MakeParts();
    const auto change = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    const auto color = LitMake<CLitPropColor>(u"Actor.Color");
    color->SetValue({10, 200, 30});
    const auto shininess = LitMake<CLitPropNumerical<float>>(u"Actor.Shininess");
    shininess->SetValue(77);
    change->GetMap().SetProperty(Part(*core, "rod"), color);
    change->GetMap().SetProperty(Part(*core, "rod"), shininess);
    // The values reach the part through a command, as an edit would, and only then is the document
    // saved.
    core->GetCommandManager()->PushCommand(change);
    Part(*core, "rod")->AddNeutralProperty(IdOf(u"Actor.Color"));
    Part(*core, "rod")->AddNeutralProperty(IdOf(u"Actor.Shininess"));
    Save(*core, "a.vrk");

    // Colours are held as fractions, so green 200 is 200/255; times 255 and rounded it is 200
    // again. A part without material gives 0 and 0, which fails the comparison instead of ending
    // the program.
    const auto lookOf = [](const CLitVornic& document) {
        const sglMaterial* const material = Part(document, "rod")->GetFirstMaterial();
        return material ? std::pair(std::lround(255 * material->getDiffuse().y),
                                    std::lround(material->getShininess()))
                        : std::pair(0L, 0L);
    };
    const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> late = OpenDocument(At("a.vrk"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    // The edited document is checked too, so a wrong look after loading can be told from one that
    // was wrong before saving.
    for (const LitRef<CLitVornic>& document : {core, again, late})
        EXPECT_EQ(lookOf(*document), std::pair(200L, 77L));
}

TEST_F(LitDocumentTest, documents_stand_in_documents) {
    Save(*MakeParts(), "part.vrkXml");
    // Two groups take in the same document, one names a file that doesn't exist, and the last
    // names the very file it stands in.
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="left" IsInstanceOf="part.vrkXml"/>)"
                             R"(<CLitAssyGroup Ident="right" IsInstanceOf="part.vrkXml"/>)"
                             R"(<CLitAssyGroup Ident="lost" IsInstanceOf="nowhere.vrkXml"/>)"
                             R"(<CLitAssyGroup Ident="loop" IsInstanceOf="a.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(HeightOf(*core, "left.rod"), 3);
    EXPECT_EQ(HeightOf(*core, "right.rod"), 3);
    CLitAssyNode* const loop = core->GetSceneManager()->FindNodeByPath("loop");
    ASSERT_TRUE(loop);
    // The group that refers to its own document stays, but empty; filling it would go on without
    // end.
    EXPECT_FALSE(loop->AsGroup()->HasChildren());

    ScriptedPrompts user; // whether to go on without what is lost
    Save(*core, "b.vrk");
    EXPECT_EQ(HeightOf(*OpenDocument(At("b.vrk")), "right.rod"), 3);
}

TEST_F(LitDocumentTest, projects_name_their_files) {
    Save(*MakeParts(), "a.vrkProj");
    EXPECT_TRUE(QFile::exists(At("a.vrkXml")));
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkProj"));
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_EQ(HeightOf(*core, "rod"), 3);
    EXPECT_TRUE(core->GetProjectSet());
}

TEST_F(LitDocumentTest, files_that_are_no_documents_are_refused) {
    // Plain text, a document type with an entity in it, and a package of zero bytes are all to end
    // in the same error.
    Write("text.vrkXml", "Dear Sir or Madam,");
    Write("bomb.vrkXml", R"(<!DOCTYPE a [<!ENTITY b "bbbbbbbb">]><DocumentVRK>&b;</DocumentVRK>)");
    Write("empty.vrk", "");
    for (const char* name : {"text.vrkXml", "bomb.vrkXml", "empty.vrk"})
        ExpectError(*OpenDocument(At(name)), "can't be opened");
}

TEST_F(LitDocumentTest, groups_may_be_nested_without_end) {
    // A reader that calls itself for each level would need 50,000 nested calls and could run out
    // of stack. The test passes when opening returns and has reported an error.
    constexpr int DEPTH = 50'000;
    WriteObjects("deep.vrkXml", QByteArray(R"(<CLitAssyGroup Ident="g">)").repeated(DEPTH) +
                                    QByteArray("</CLitAssyGroup>").repeated(DEPTH));
    const LitRef<CLitVornic> core = OpenDocument(At("deep.vrkXml"));
    EXPECT_NE(ErrorsOf(*core), "");
}

TEST_F(LitDocumentTest, unknown_objects_are_left_out) {
    // The unknown element is dropped without an error, and its sibling is still read.
    WriteObjects("a.vrkXml", R"(<CLitTeapot Ident="t"/><CLitAssyGroup Ident="g"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_TRUE(core->GetSceneManager()->FindNodeByPath("g"));
}

TEST_F(LitDocumentTest, each_save_is_a_version) {
    const LitRef<CLitVornic> core = MakeParts();
    Save(*core, "a.vrk");
    Save(*core, "a.vrk");
    const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
    ASSERT_TRUE(again->GetIOManager()->GetVersionHistory());
    // Both saves come from one core to one path; the second adds to the history instead of
    // replacing it, hence two entries.
    EXPECT_EQ(again->GetIOManager()->GetVersionHistory()->m_entries.size(), 2u);
}

TEST_F(LitDocumentTest, a_save_that_fails_changes_nothing) {
    const LitRef<CLitVornic> core = MakeParts();
    Save(*core, "a.vrk");
    // The folder doesn't exist, so nothing can be written there. The earlier file has to remain
    // readable afterwards.
    EXPECT_FALSE(core->GetIOManager()->SaveByExtension({}, At("no/such/folder/a.vrk"), {}));
    ExpectError(*core, "could not be saved");
    EXPECT_EQ(HeightOf(*OpenDocument(At("a.vrk")), "rod"), 3);
}

TEST_F(LitDocumentTest, an_interrupted_save_moves_no_files_of_others) {
    // Lays out what a broken-off save leaves behind: a list of files to finish, and new contents
    // waiting under the added ending. The list names other.txt, which doesn't belong to a.vrkXml,
    // so finishing must leave "mine" in it rather than "yours".
    Write("a.vrkXml.saving-files", "other.txt\na.vrkXml");
    Write("other.txt", "mine");
    Write("other.txt.saving", "yours");
    LitFileSet::FinishSave(At("a.vrkXml"));
    QFile file(At("other.txt"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "mine");
}

TEST_F(LitDocumentTest, a_part_may_be_a_whole_geometry_file) {
    Save(*MakeParts(), "parts.vrkXml");
    // Nothing follows the # sign, so the reference means the whole geometry file and not one piece
    // of it.
    WriteObjects("a.vrkXml", R"(<CLitActorMesh Ident="all" IdentGeom="Ref:Ext:parts.vrkGeom#"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*core), "");
    ASSERT_TRUE(Part(*core, "all"));
    std::size_t corners = 0;
    for (const auto& drawable : Part(*core, "all")->GetDrawables())
        corners += same::ListCorners(dynamic_cast<const sglGeoSet&>(*drawable)).size();
    // Three parts of one triangle each, the hidden one included, make 3 * 3 = 9 corners.
    EXPECT_EQ(corners, 9u);

    Save(*core, "b.vrkXml");
    QFile file(At("b.vrkXml"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // The quote straight after the # sign shows that the reference was saved as it was, still to
    // the whole file.
    EXPECT_TRUE(file.readAll().contains("parts.vrkGeom#\""));
}

TEST_F(LitDocumentTest, a_package_that_has_no_room_to_be_unpacked_says_so) {
    Save(*MakeParts(), "a.vrk");
    Write("file", "in the way");
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString former = preferences.GetPathFolderWork();
    // The work folder is now the path of a plain file, so no folder can be made below it. Both
    // unpacking a.vrk and saving b.vrk are expected to fail.
    preferences.SetPathFolderWork(At("file"));
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    EXPECT_FALSE(MakeParts()->GetIOManager()->SaveByExtension({}, At("b.vrk"), {}));
    preferences.SetPathFolderWork(former);
    ExpectError(*core, "no room to unpack it");
}
