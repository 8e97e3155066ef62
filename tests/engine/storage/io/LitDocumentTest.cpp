/*
 * Saves documents to a temporary folder, opens them again and compares what comes back: corner
 * heights, visibility, views, links, version numbers, recorded errors and the questions put to the
 * user. The first fixture builds small documents in memory or writes their XML by hand, and
 * resolves relative names against its folder. LitHandbookTest builds on it for packages that link
 * to each other, dates its saves from a shared counter and marks a chapter's saves by adding a
 * group whose name is kept in m_states. A test therefore has to save a chapter before it can
 * compare what a link leads to with that map. Settings kept in singletons outlive a test, so the
 * tests put them back after use.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdLoadOnDemand.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "engine/storage/io/LitFileSet.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitProgressBar.h"
#include "sgl/io/LitDBRoot.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QImage>
#include <QProcess>
#include <QScopeGuard>
#include <QWidget>

#include <array>
#include <random>
#include <tuple>

#include <zip.h>

using platform::PromptAnswer;

namespace {

// GoogleTest builds a new fixture object for each test, so the files of one test aren't seen by
// the next. What does outlive a test are the preference singletons and the pending project set,
// which the tests have to reset or use up themselves.
class LitDocumentTest : public testing::Test {
protected:
    // Takes a name relative to the temporary folder. QTemporaryDir::filePath refuses an absolute
    // path and returns an empty string, so pass the result of At straight to the program and don't
    // put it through At again.
    QString At(const QString& name) const { return m_folder.filePath(name); }

    // The identifier, by which FindNodeByPath finds the group, is set before the group joins its
    // parent; the display name is a separate value. The latter is also listed as a neutral
    // property, and the test that reads a display name back after a save uses groups made here.
    static LitRef<CLitKAssyGroup> AddGroup(CLitVornic& core, CLitAssyGroup& parent,
                                           const QString& ident, const QString& name) {
        // The returned reference and the tree both refer to the group, so callers may drop the
        // result, as most of them do, once the parent has taken it.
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
        // The last argument ends up as the height that HeightOf reads: 1 for the plate and 3 for
        // the rod. Many tests rely on these two numbers to tell which geometry a part has
        // received.
        const auto plate = AddPart(*core, root, "plate", "Plate", 1);
        const auto copy = AddPart(*core, root, "copy", "Copy", 7);
        // The copy is made with height 7 but then takes a copy of the plate's geode, so HeightOf
        // gives 1 for it. A 7 after a round trip would mean that the part came back with the wrong
        // geometry.
        copy->SetGeode(LitCopyGeode(*plate->GetGeometryGeode()).get());
        AddPart(*core, root, "rod", "Rod", 3);
        TakeInEverything(*core);
        // Hidden after the parts have been taken in. Tests that open a document with visible parts
        // alone count on this one to be left without drawables, while the plate and the rod get
        // theirs.
        copy->SetVisibilityState(LIT_INVISIBLE, true);
        return core;
    }
    // Levels of the path are separated by dots, as in "left.rod". The result is null when there is
    // no such node and also when the node is a group and not an actor, so a test that isn't sure
    // of the path has to check before it dereferences.
    static CLitActor* Part(const CLitVornic& core, const char* path) {
        CLitAssyNode* const node = core.GetSceneManager()->FindNodeByPath(QString(path));
        return node ? node->AsActor() : nullptr;
    }
    // Gives the z of the first corner, which stands for the whole part because the test shapes are
    // flat. The result is -1 for a missing part, for one without geometry and for one with several
    // drawables; tests use it to state that geometry hasn't been loaded.
    static float HeightOf(const CLitVornic& core, const char* path) {
        const CLitActor* const part = Part(core, path);
        // A part that has been split into two drawables is reported like a missing one, so a check
        // for a height also checks that the geometry is still in one piece.
        if (!part || part->GetDrawables().size() != 1) return -1;
        return same::ListCorners(dynamic_cast<const sglGeoSet&>(*part->GetDrawables()[0]))[0][2];
    }
    // Passes the document's present path along with the target, since what a save has to bring
    // along depends on where the document came from. A failing ASSERT_TRUE leaves this helper
    // alone: the failure is recorded, but the test that called it goes on.
    void Save(const CLitVornic& core, const char* name, const char* password = "") const {
        ASSERT_TRUE(
            core.GetIOManager()->SaveByExtension(core.GetDocumentPath(), At(name), password));
    }
    // Opening for writing empties a file that exists, and the QFile flushes and closes it at the
    // end of the scope, so the text is on disk when the helper returns. Folders aren't created
    // here; a test has to make them first.
    void Write(const QString& name, const QByteArray& text) const {
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    // Wraps a fragment of XML in a document, so that a test can state a tree that the program
    // itself might not write: repeated identifiers, references to missing files or unknown
    // elements. The fragment is inserted unchanged and must therefore be well-formed and escaped.
    void WriteObjects(const char* name, const QByteArray& tree) const {
        Write(name, R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                    R"(<CLitAssyRoot Ident="-1">)" +
                        tree + "</CLitAssyRoot></Server></DocumentVRK>");
    }

    /// A product with a number of its own.
    void WriteNumbered(const QByteArray& name, const QByteArray& number) const {
        // The number needs two entries to be read: a definition of Meta.Number as a string and a
        // value at the root. The one group inside carries the name of the product, so a test can
        // find "gearbox" in the tree after that product has joined another document.
        Write(
            name + ".vrkXml",
            R"(<DocumentVRK Version="6.9"><Server Type="PropertyDefinitions">)"
            R"(<MetaProperties><Meta Name="Meta.Number" Type="string"/></MetaProperties></Server>)"
            R"(<Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1"><Neutral>)"
            R"(<Meta.Number Value=")" +
                number + R"("/></Neutral><CLitAssyGroup Ident=")" + name +
                R"("/></CLitAssyRoot></Server></DocumentVRK>)");
    }
    // Turns a null node, a missing property and a value of another type into an empty string. A
    // comparison with the expected number then fails with a readable message and nothing is
    // dereferenced.
    static QString NumberOf(const CLitAssyNode* node) {
        const LitRef<CLitProperty> value =
            node ? node->GetPropertyById(IdOf(u"Meta.Number")) : nullptr;
        const auto* const text = dynamic_cast<const CLitPropString*>(value.get());
        return text ? text->GetValue() : QString();
    }

    // A file that can't be opened gives the same empty array as an empty file. Where that
    // difference matters, the tests ask QFile::exists instead.
    QByteArray Read(const QString& name) const {
        QFile file(At(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    /// The names of the files that a package carries beside the document, in order.
    std::string ListResources(const char* package) const {
        // Unpacks into a folder of its own and lists the text files there by name, joined with
        // blanks, for example "manual.txt manual_1.txt". Resources with other extensions don't
        // appear, which is why tests of pictures and packages ask ListContents instead.
        const QTemporaryDir folder;
        CLitVRKReader::ResourceMap resources;
        CLitVRKReader::Unpack(At(package), folder.path(), {}, resources);
        return QDir(folder.path()).entryList({"*.txt"}).join(u' ').toStdString();
    }
    /// A part whose link asks for a file to be packed.
    static void Link(CLitActor& part, const QString& file) {
        CLitLink link;
        link.m_strValue = "file://" + file;
        link.m_bResourcePack = true;
        const auto value = LitMake<CLitProp<CLitLink>>(u"Link");
        value->SetValue(link);
        part.SetNeutralValue(value.get());
    }

    /// Two drawings, each with a style sheet of its own, which are called the same.
    void LinkDrawings(const CLitVornic& core) const {
        // For the pair "rod" and "red" this gives red/red.svg, which names red/looks/own.css, and
        // the text of that sheet is "red". Both sheets have the same file name, so their content
        // is what tells whether a drawing still has its own.
        for (const auto& [part, color] : DRAWINGS) {
            QDir(m_folder.path()).mkpath(QString::fromLatin1(color) + "/looks");
            const QString plan = QStringLiteral("%1/%1.svg").arg(color);
            // The reference is relative to the drawing and not to the document. Whoever copies the
            // drawing elsewhere has to bring the sheet along so that it can still be found from
            // there.
            Write(plan, R"(<?xml-stylesheet type="text/css" href="looks/own.css"?><svg/>)");
            Write(QStringLiteral("%1/looks/own.css").arg(color), color);
            Link(*Part(core, part), At(plan));
        }
    }
    // Follows the link of each drawing in a freshly opened document, lists the sheets that the
    // drawing finds from its new place and compares the text of the single one with the colour. A
    // sheet that was mixed up shows as "blue" where "red" was wanted.
    void ExpectLooks(const char* document) const {
        const LitRef<CLitVornic> saved = OpenDocument(At(document));
        for (const auto& [part, color] : DRAWINGS) {
            const QString plan =
                saved->GetIOManager()->FindResourceFile(Part(*saved, part)->GetLink().m_strValue);
            const QStringList sheets = LitListStyleSheets(plan);
            ASSERT_EQ(sheets.size(), 1) << document;
            QFile sheet(sheets[0]);
            ASSERT_TRUE(sheet.open(QFile::ReadOnly));
            EXPECT_EQ(sheet.readAll(), color) << document;
        }
    }

    /// Gives it geometry with a texture.
    static void Paint(CLitActor& part, const QString& picture) {
        // Replaces the whole geode of the part with one triangle at height 3, so a painted rod
        // still measures 3 but another part changes its height. The picture is named by the
        // material inside the geometry and not by a property, which takes a different way through
        // saving.
        const auto set = test::MakeTriangles({{0, 0, 3}, {1, 0, 3}, {0, 1, 3}});
        sglMaterial::TextureLayer& layer = FindMaterial(*set)->textureLayers[0];
        layer.name = picture.toStdString();
        layer.mapping = 2;
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(set.get());
        geode->setUserData(sglMake<CLitUserData>().get());
        part.SetGeode(geode.get());
    }

    // Looks for the text anywhere in the joined errors, so it neither counts them nor minds
    // further ones. Tests that care about the number also ask for the size of GetErrors.
    static void ExpectError(const CLitVornic& core, const std::string& text) {
        EXPECT_NE(ErrorsOf(core).find(text), std::string::npos) << ErrorsOf(core);
    }

    /// None of them can be read. Its view "v" shows all.
    LitRef<CLitVornic> OpenWithoutItsParts() const {
        // Three different reasons why a part can't come: "damaged.vrk" exists but holds two bytes,
        // "missing.vrk" doesn't exist, and the geometry "lost.vrkGeom" doesn't either. The view
        // already names "late.rod", a part that can be resolved once the file behind "late" has
        // been supplied.
        Write("damaged.vrk", "PK");
        Write("outer.vrkXml",
              R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable"><CLitAssyRoot>)"
              R"(<CLitAssyGroup Ident="sub" IsInstanceOf="damaged.vrk"/>)"
              R"(<CLitAssyGroup Ident="late" IsInstanceOf="missing.vrk"/>)"
              R"(<CLitActorMesh Ident="part" IdentGeom="Ref:Ext:lost.vrkGeom#"/></CLitAssyRoot>)"
              R"(</Server><Server Type="CLitList"><CLitView Type="1" Ident="v">)"
              R"(<Living>sub#late.rod#part#</Living></CLitView></Server></DocumentVRK>)");
        return OpenDocument(At("outer.vrkXml"));
    }

    // Pairs a part of MakeParts with a colour. The colour serves as the name of a folder, as the
    // name of the drawing in it and as the text of its style sheet.
    static constexpr std::pair<const char*, const char*> DRAWINGS[] = {{"rod", "red"},
                                                                       {"plate", "blue"}};
    // Deleted with all that is in it when the fixture goes, as QTemporaryDir does by default.
    QTemporaryDir m_folder;
};

} // namespace

// The same property name is defined with one type by the outer document and with another by the
// sub-assembly. The values of all three groups are expected as texts, whichever of the two
// documents calls the property a number.
TEST_F(LitDocumentTest, user_properties_are_what_the_document_defines_not_its_sub_assemblies) {
    // Differs from WriteNumbered in that the type is a parameter and the values stand at groups
    // inside the tree, not at the root.
    const auto write = [this](const char* name, const QByteArray& type, const QByteArray& tree) {
        Write(name, R"(<DocumentVRK Version="6.9"><Server Type="PropertyDefinitions">)"
                    R"(<MetaProperties><Meta Name="Meta.Number" Type=")" +
                        type +
                        R"("/></MetaProperties></Server>)"
                        R"(<Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1">)" +
                        tree + "</CLitAssyRoot></Server></DocumentVRK>");
    };
    const auto group = [](const QByteArray& ident, const QByteArray& number) {
        return "<CLitAssyGroup Ident=\"" + ident + "\"><Neutral><Meta.Number Value=\"" + number +
               "\"/></Neutral></CLitAssyGroup>";
    };
    // What is no number stays a text under the name of one.
    for (const auto& [outer, inner, bought] :
         {std::tuple("string", "int", "7"), {"int", "string", "SC-3"}}) {
        // In the first case the inner file defines an integer and the value is "7"; in the second
        // the outer one does, while its own values are "SC-1" and "SC-2". These can't be
        // converted, so reading them as numbers would lose them.
        SCOPED_TRACE(outer);
        write("inner.vrkXml", inner, group("i", bought));
        // One group stands before the sub-assembly and one behind it. The second shows whether the
        // definitions of the inner file have replaced those of the outer one for the rest of the
        // reading.
        write("outer.vrkXml", outer,
              group("before", "SC-1") +
                  R"(<CLitAssyGroup Ident="bought" IsInstanceOf="inner.vrkXml"/>)" +
                  group("after", "SC-2"));
        // The first round reads the hand-written file and saves it; the second reads that result,
        // so the values have to survive the writing too.
        for (const char* name : {"outer.vrkXml", "saved.vrkXml"}) {
            const LitRef<CLitVornic> core = OpenDocument(At(name));
            for (const auto& [path, number] :
                 {std::pair("before", "SC-1"), {"after", "SC-2"}, {"bought.i", bought}}) {
                CLitAssyNode* const node = core->GetSceneManager()->FindNodeByPath(path);
                ASSERT_TRUE(node) << path;
                const LitRef<CLitProperty> value = node->GetPropertyById(IdOf(u"Meta.Number"));
                ASSERT_TRUE(value) << path;
                // The cast is to a reference, so a value that came back with another type throws
                // std::bad_cast and fails the test here.
                EXPECT_EQ(dynamic_cast<const CLitPropString&>(*value).GetValue(), number) << path;
            }
            Save(*core, "saved.vrkXml");
        }
    }
}

TEST_F(LitDocumentTest, the_whole_product_keeps_its_user_properties_also_when_another_joins_it) {
    // Each product gets its own name as its number, so the text found at the root says whose
    // number it is.
    for (const char* const name : {"machine", "gearbox"})
        WriteNumbered(name, name);
    const LitRef<CLitVornic> core = OpenDocument(At("machine.vrkXml"));
    EXPECT_EQ(NumberOf(core->GetSceneManager()->GetAssyRoot()), "machine");
    // Opening a model in a document that already has one adds to it. The newcomer becomes a node
    // of the tree, and the properties of the root have to remain those of the product that was
    // there first.
    ASSERT_TRUE(core->GetIOManager()->OpenModel(At("gearbox.vrkXml")));
    core->GetSceneManager()->UpdateScene();
    ASSERT_TRUE(core->GetSceneManager()->FindNodeByPath("gearbox"));
    EXPECT_EQ(NumberOf(core->GetSceneManager()->GetAssyRoot()), "machine");
    Save(*core, "saved.vrkXml");
    EXPECT_EQ(NumberOf(OpenDocument(At("saved.vrkXml"))->GetSceneManager()->GetAssyRoot()),
              "machine");
}

// Compares two insertions of one product: "linked" stays untouched and follows the file, while
// "own" gets a number by an edit in this document. The edit must win over each later version of
// the file.
TEST_F(LitDocumentTest, a_linked_product_has_the_user_properties_of_its_present_version) {
    WriteNumbered("machine", "M-1");
    WriteNumbered("gearbox", "G-1");
    LitRef<CLitVornic> core = OpenDocument(At("machine.vrkXml"));
    for (const char* const name : {"linked", "own"})
        ASSERT_TRUE(
            core->GetSceneManager()->InsertProduct(At("gearbox.vrkXml"), nullptr, name, true));
    // Captures the reference to the document and not the document itself, so after core is
    // assigned again the lambda searches the newly opened one. The nodes it returned earlier
    // belong to the former document.
    const auto find = [&core](const char* name) {
        return core->GetSceneManager()->FindNodeByPath(name);
    };
    EXPECT_EQ(NumberOf(find("linked")), "G-1");
    // The change goes through the property manager and the command manager, as an edit of a user
    // would, so the document knows it as its own and stores it beside the link.
    const auto renumber = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    const auto number = LitMake<CLitPropString>(IdOf(u"Meta.Number"));
    number->SetValue("4711");
    renumber->GetMap().SetProperty(find("own")->AsGroup(), number);
    core->GetCommandManager()->PushCommand(renumber);

    Save(*core, "book.vrkXml");
    // The product gets its next number after the book was saved. A book that had stored the number
    // instead of the link would still say "G-1".
    WriteNumbered("gearbox", "G-2");
    // A package holds the product itself.
    for (const char* const book : {"book.vrkXml", "book.vrk"}) {
        // The first round opens the loose book, saves it as a package and deletes the product. The
        // second opens that package and has to find "G-2" in it, since there is no file left to
        // read it from.
        SCOPED_TRACE(book);
        core = OpenDocument(At(book));
        EXPECT_EQ(NumberOf(find("linked")), "G-2");
        EXPECT_EQ(NumberOf(find("own")), "4711");
        Save(*core, "book.vrk");
        QFile::remove(At("gearbox.vrkXml"));
    }
    // The product is back, in its next version, and linked again.
    WriteNumbered("gearbox", "G-3");
    // Saving the package's document in the loose format makes it name the product again, so the
    // next opening has to give "G-3" and not the "G-2" that the package held.
    Save(*core, "book.vrkXml");
    core = OpenDocument(At("book.vrkXml"));
    EXPECT_EQ(NumberOf(find("linked")), "G-3");
    EXPECT_EQ(NumberOf(find("own")), "4711");
}

// Distinguishes two ways in which a product gets into a document: by a reference in a hand-written
// file, where its own colour at the root has no effect on the groups inside, and by InsertProduct,
// where it does.
TEST_F(LitDocumentTest, a_product_that_is_inserted_has_its_colour_but_for_what_was_given_another) {
    // The colour of the root is the one thing that varies. "case" has no colour and "cover" has
    // green with the mark that it was given, so the two show what is inherited and what is kept.
    const auto write = [this](const QByteArray& color) {
        Write("gearbox.vrkXml",
              R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
              R"(<CLitAssyRoot Ident="-1"><Neutral><Actor.Color )" +
                  color +
                  R"(/><Actor.Alpha Value="100"/></Neutral><CLitAssyGroup Ident="case"/>)"
                  R"(<CLitAssyGroup Ident="cover"><Neutral><Actor.Color R="0" G="255" B="0"/>)"
                  R"(<Actor.Color.Given Value="1"/></Neutral></CLitAssyGroup>)"
                  R"(</CLitAssyRoot></Server></DocumentVRK>)");
    };
    write(R"(R="255" G="0" B="0")");
    WriteObjects("old.vrkXml", R"(<CLitAssyGroup Ident="old" IsInstanceOf="gearbox.vrkXml"/>)");
    LitRef<CLitVornic> core = OpenDocument(At("old.vrkXml"));
    ASSERT_TRUE(core->GetSceneManager()->InsertProduct(At("gearbox.vrkXml"), nullptr, "new", true));
    // Describes the colour and opacity as seen, for example "255 0 0 100". An undefined colour
    // gives -1 in place of red, which can't be mistaken for a real component.
    const auto describe = [&core](const char* path) {
        const auto* const group = core->GetSceneManager()->FindNodeByPath(path)->AsKGroup();
        const CLitColor color = LitGetSeenColor(*group);
        return QString("%1 %2 %3 %4")
            .arg(color.m_bDefined ? color.m_nRed : -1)
            .arg(color.m_nGreen)
            .arg(color.m_nBlue)
            .arg(LitGetSeenAlpha(*group))
            .toStdString();
    };
    const std::string old = describe("old.case");
    // The group in the old document has no colour at all, and the same text is expected again
    // after each later opening.
    EXPECT_EQ(old.substr(0, 2), "-1");
    EXPECT_EQ(describe("new.case"), "255 0 0 100");
    EXPECT_EQ(describe("new.cover"), "0 255 0 100");
    Save(*core, "book.vrkXml");
    // The inherited colour may not be stored at the group itself. If it were, the group would keep
    // red after the product has turned blue, which the loop below checks.
    EXPECT_FALSE(Read("book.vrkXml").contains("case")) << "an edit that nobody has made";
    write(R"(R="0" G="0" B="255")");
    // The first round saves the package that the second one opens, so both formats are expected to
    // give the same three descriptions.
    for (const char* const book : {"book.vrkXml", "book.vrk"}) {
        SCOPED_TRACE(book);
        core = OpenDocument(At(book));
        EXPECT_EQ(describe("old.case"), old);
        EXPECT_EQ(describe("new.case"), "0 0 255 100");
        EXPECT_EQ(describe("new.cover"), "0 255 0 100");
        Save(*core, "book.vrk");
    }
}

TEST_F(LitDocumentTest, an_assembly_of_groups_comes_back) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
    const auto box = AddGroup(*core, root, "g1", QStringLiteral("Gearbox"));
    // The name holds a letter outside ASCII and angle brackets, so it comes back intact just when
    // the encoding and the escaping in the XML both work.
    AddGroup(*core, *box, "g2", QStringLiteral("Ritzel \u00e4 <1>"));
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("a.vrkXml"), {}, false));

    const LitRef<CLitVornic> again = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*again), "");
    // The path is built from the identifiers g1 and g2; the display names play no part in finding
    // a node.
    CLitAssyNode* const pinion = again->GetSceneManager()->FindNodeByPath("g1.g2");
    ASSERT_TRUE(pinion);
    EXPECT_EQ(pinion->GetDisplayName(), QStringLiteral("Ritzel \u00e4 <1>"));
}

TEST_F(LitDocumentTest, an_annotation_beside_the_tree_is_taken_into_it) {
    // The circle stands behind the closed root element but inside the same section. It has to be
    // found at the top level of the tree, and after a save, which writes it from there, it has to
    // be found again.
    Write("beside.vrkXml",
          R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
          R"(<CLitAssyRoot Ident="-1"/><CLitRLCircle Ident="mark"/></Server></DocumentVRK>)");
    const LitRef<CLitVornic> core = OpenDocument(At("beside.vrkXml"));
    ASSERT_TRUE(Part(*core, "mark"));
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("saved.vrkXml"), {}, false));
    EXPECT_TRUE(Part(*OpenDocument(At("saved.vrkXml")), "mark"));
}

TEST_F(LitDocumentTest, hidden_parts_and_shared_geometry_come_back) {
    Save(*MakeParts(), "a.vrk");
    const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
    EXPECT_EQ(ErrorsOf(*again), "");
    EXPECT_EQ(HeightOf(*again, "plate"), 1);
    EXPECT_EQ(HeightOf(*again, "copy"), 1);
    EXPECT_EQ(HeightOf(*again, "rod"), 3);
    // The heights show that the geometry has come, the visibility is checked apart from it: the
    // copy keeps its geometry although it is hidden.
    EXPECT_TRUE(Part(*again, "plate")->IsVisible());
    EXPECT_FALSE(Part(*again, "copy")->IsVisible());
    // Hands out the elements of the vertex array behind a part's first drawable. Plate and copy
    // have to agree, and the comparison with the rod shows that the check can tell two shapes
    // apart.
    const auto arraysOf = [&](const char* path) {
        const auto& set = dynamic_cast<const sglGeoSet&>(*Part(*again, path)->GetDrawables()[0]);
        return set.getVertices().getElements();
    };
    EXPECT_EQ(arraysOf("plate"), arraysOf("copy"));
    EXPECT_NE(arraysOf("plate"), arraysOf("rod"));
}

TEST_F(LitDocumentTest, nobody_sees_a_document_that_is_being_saved) {
    /// Each step comes after a long time.
    struct SlowBar : CLitProgressBar {
        using CLitProgressBar::CLitProgressBar;
        // Each call claims that 10000 more units have passed, so the bar finds itself due for an
        // update at each step and has no reason to skip one for lack of time. Without this a quick
        // save could pass the test because the bar never came to its turn.
        std::int64_t GetTime() const override { return m_nTime += 10000; }
        // Mutable because GetTime is const in the base class. It starts from the real time, so the
        // clock of the bar doesn't run backwards.
        mutable std::int64_t m_nTime = CLitProgressBar::GetTime();
    };
    bool isSeen = false;
    QWidget window;
    const auto bar = LitMake<SlowBar>(&window);
    const LitRef<CLitVornic> core = MakeParts();
    core->SetProgressBar(bar.get());
    for (const char* const name : {"a.vrk", "a.vrkXml"}) {
        SCOPED_TRACE(name);
        isSeen = false;
        // A queued call is run when the window's thread handles its events. It therefore records
        // whether the work in between has let the event loop run, and with it a repaint of a
        // document that is half saved.
        QMetaObject::invokeMethod(
            &window, [&] { isSeen = true; }, Qt::QueuedConnection);
        Save(*core, name);
        EXPECT_FALSE(isSeen);
        // The same bar outside a save does let events through. This also proves that the queued
        // call was waiting and that the check before it wasn't passed for want of an event.
        bar->BeginStep(1);
        bar->EndStep();
        EXPECT_TRUE(isSeen) << "other work goes on letting others in";
    }
}

TEST_F(LitDocumentTest, passwords_are_asked_for_until_one_is_right) {
    Save(*MakeParts(), "a.vrk", "open sesame");
    ScriptedPrompts user;
    // The scripted answers are used in order: the first is refused, the second opens the package.
    // GetPassword then returns the one that worked, which a later save needs.
    user.passwords = {"wrong", "open sesame"};
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_EQ(HeightOf(*core, "rod"), 3);
    EXPECT_EQ(core->GetIOManager()->GetPassword(), "open sesame");

    // The right answer comes fourth and isn't reached: after three wrong ones the document is
    // given up with an error, and no part of it is there.
    user.passwords = {"wrong", "wrong", "wrong", "open sesame"};
    const LitRef<CLitVornic> stranger = OpenDocument(At("a.vrk"));
    ExpectError(*stranger, "without its password");
    EXPECT_FALSE(Part(*stranger, "rod"));

    user.passwords.clear(); // cancelled
    ExpectError(*OpenDocument(At("a.vrk")), "without its password");
}

// Passwords pasted from a table cell may bring a line break along. Three things vary here: a break
// at the end of the answer, one at the end of the stored password, and one in the middle.
TEST_F(LitDocumentTest, a_password_is_right_with_and_without_the_line_breaks_of_pasted_cells) {
    const struct {
        const char* password;
        const char* answer;
    } cases[] = {{"gear", "gear\n"},
                 {"gear\n", "gear"},
                 {"gear\r\n", "gear"},
                 {"gear1", "gear\n1"},
                 {"gear\n1", "gear\n1"}};
    for (const auto& [password, answer] : cases) {
        SCOPED_TRACE(testing::PrintToString(password));
        Save(*MakeParts(), "a.vrk", password);
        ScriptedPrompts user;
        user.passwords = {answer};
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
        EXPECT_EQ(HeightOf(*core, "rod"), 3);
        // What the document keeps is the password with which the file was locked and not what was
        // typed. For the first pair the answer is "gear" with a break, and the document has to
        // remember "gear".
        EXPECT_EQ(core->GetIOManager()->GetPassword(), password);
    }
}

TEST_F(LitDocumentTest, a_document_has_no_password_but_its_own) {
    Save(*MakeParts(), "open.vrk");
    Save(*MakeParts(), "locked.vrk", "gear");
    Save(*MakeParts(), "other.vrk", "wheel");
    // The locked package is used twice, as "a" and as "c", with another one between them. The case
    // at the end of the table supplies two passwords for these three uses.
    WriteObjects("around.vrkXml", R"(<CLitAssyGroup Ident="a" IsInstanceOf="locked.vrk"/>)"
                                  R"(<CLitAssyGroup Ident="b" IsInstanceOf="other.vrk"/>)"
                                  R"(<CLitAssyGroup Ident="c" IsInstanceOf="locked.vrk"/>)");
    // Each row gives the password that the document had before, the file it opens, a file that is
    // then merged, the answers of the user in order, and the password that the document should
    // have in the end. The first row shows that a former password doesn't stick to a package that
    // has none.
    const struct {
        const char* former;
        const char* opened;
        const char* merged;
        std::deque<QString> typed;
        const char* password;
    } cases[] = {
        {"gear", "open.vrk", "", {}, ""},
        {"gear", "locked.vrk", "", {}, "gear"},
        {"", "locked.vrk", "other.vrk", {"gear", "wheel"}, "gear"},
        {"", "locked.vrk", "open.vrk", {"gear"}, "gear"},
        // What is locked doesn't get into an open package by itself.
        {"", "open.vrk", "other.vrk", {"wheel"}, "wheel"},
        // Each is asked for once.
        {"", "around.vrkXml", "", {"gear", "wheel"}, "gear"},
    };
    for (const auto& [former, opened, merged, typed, password] : cases) {
        SCOPED_TRACE(testing::Message() << former << ", " << opened << ", " << merged);
        ScriptedPrompts user;
        user.passwords = typed;
        const LitRef<CLitVornic> core = MakeDocument();
        // Set before anything is opened, as when a window is used for one document after another.
        core->GetIOManager()->SetPassword(former);
        for (const char* name : {opened, merged}) {
            // An empty name in the table means that nothing is merged in this row.
            if (!*name) continue;
            core->GetIOManager()->OpenModel(At(name));
            core->GetSceneManager()->UpdateScene();
        }
        EXPECT_EQ(ErrorsOf(*core), "");
        // None of the prepared answers may be left over. Together with the absence of errors this
        // says that the user was asked exactly as often as the row provides for.
        EXPECT_TRUE(user.passwords.empty());
        EXPECT_EQ(core->GetIOManager()->GetPassword(), password);
    }

    // One that can be read in part stays locked.
    QByteArray package = Read("locked.vrk");
    // Counted from the first place where the entry's name occurs. The name itself has 15
    // characters, so 60 bytes further on lies the content of the geometry.
    constexpr int INTO_DATA = 60;
    // Four bytes replace four others, so the length of the package and the offsets in its
    // directory remain right and the entry alone is damaged.
    Write("locked.vrk", package.replace(package.indexOf("product.vrkGeom") + INTO_DATA, 4, "oops"));
    ScriptedPrompts user;
    user.passwords = {"gear"};
    const LitRef<CLitVornic> core = OpenDocument(At("locked.vrk"));
    // The tree is read from another entry and still comes, hence the part is there. The password
    // has to be kept as well, or the next save would write the rest of a locked document openly.
    EXPECT_TRUE(Part(*core, "rod"));
    EXPECT_EQ(core->GetIOManager()->GetPassword(), "gear");
}

// Opens the same file twice in one document, so the identifier of the view occurs twice. The
// second view has to get a name of its own, and the link of the second rod has to follow it there.
TEST_F(LitDocumentTest, a_variant_that_is_merged_brings_its_views) {
    const LitRef<CLitVornic> made = MakeParts();
    const auto front = LitMake<CLitView>(made.get(), CLitView::LIT_VIEW);
    front->SetName("v");
    front->SetDisplayName("Front");
    front->AddToState(LIT_MODE_SHOWN, Part(*made, "rod"));
    made->GetViewportManager()->GetViews().AddUnique(front);
    // The link names the view once by its identifier, once by its display name and once with the
    // config scheme. In each case the link is expected to end in the identifier once the document
    // has been merged.
    for (const auto& [name, link] :
         {std::pair("a.vrk", "view://v"), {"a.vrkXml", "view://Front"}, {"b.vrk", "config://v"}}) {
        SCOPED_TRACE(name);
        const auto value = LitMake<CLitProp<CLitLink>>(u"Link");
        value->SetValue(CLitLink(link));
        Part(*made, "rod")->SetNeutralValue(value.get());
        Save(*made, name);
        const LitRef<CLitVornic> core = OpenDocument(At(name));
        // Leaves out the built-in views, which a document has without having stored them, and
        // evaluates anew at each call because views are added in between.
        const auto list = [&core] {
            QStringList views;
            for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
                if (!view->m_bBuiltIn) views << view->GetName();
            return views;
        };
        ASSERT_EQ(list(), QStringList("v"));
        CLitAssyGroup& root = *core->GetSceneManager()->GetAssyRoot();
        // Remembers the number of nodes, so that a merge which brings views but no parts doesn't
        // pass.
        const std::uint32_t count = std::uint32_t(root.GetChildCount());
        core->GetIOManager()->OpenModel(At(name));
        core->GetSceneManager()->UpdateScene();
        ASSERT_EQ(list().size(), 2);
        EXPECT_EQ(list()[0], "v");
        ASSERT_GT(std::uint32_t(root.GetChildCount()), count);
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews()) {
            if (view->m_bBuiltIn) continue;
            int shown = 0;
            // Of the two rods, a view may show just its own, and the link of a rod ends in the
            // name of a view exactly when that view shows it. This ties part, link and view of one
            // copy together and catches a mix-up in any direction.
            for (CLitAssyNode& child : root.GetChildren()) {
                CLitActor* const part = child.AsActor();
                if (!part || part->GetDisplayName() != u"Rod") continue;
                const bool isOwn = view->StateContains(LIT_MODE_SHOWN, part);
                shown += isOwn;
                EXPECT_EQ(part->GetLink().m_strValue.endsWith("://" + view->GetName()), isOwn);
            }
            // Each of the two views shows one rod. Without this count a view that shows none would
            // pass the loop, since no comparison inside it would fail.
            EXPECT_EQ(shown, 1);
        }
    }
}

// A link can be stored in three places: at the part, as a value of a key in the animation, and as
// an override in a view. Here it stands in the last two, which have to be renamed along with the
// view.
TEST_F(LitDocumentTest, links_of_a_merged_variant_lead_to_its_views_at_all_times_and_in_all_views) {
    const LitRef<CLitVornic> made = MakeParts();
    CLitActor& rod = *Part(*made, "rod");
    const std::int32_t id = IdOf(u"Link");
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink("view://v"));
    const auto track = LitMake<CLitTrack>(rod.FindModifier(id, true));
    track->SetKeyMap(LitMake<CLitKeyMap>());
    track->GetKeyMap()->AddKeyValue(0, link);
    made->GetKeyframer()->AddTracks({track});
    const auto front = LitMake<CLitView>(made.get(), CLitView::LIT_VIEW);
    front->SetName("v");
    // A clone is stored, so the view and the key of the track have values of their own and one
    // can't be corrected by way of the other.
    front->GetPropertyMap().SetProperty(&rod, LitClone(*link));
    made->GetViewportManager()->GetViews().AddUnique(front);
    Save(*made, "a.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    core->GetIOManager()->OpenModel(At("a.vrk"));
    core->GetSceneManager()->UpdateScene();

    int count = 0;
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
        for (const auto& [part, values] : view->GetPropertyMap().GetObjectSets()) {
            // Counts the overrides that were visited. Two are expected, one for the view that was
            // there and one for the merged one; with none the loop would check nothing and still
            // pass.
            ++count;
            const auto& keys = part->GetTrack(id)->GetKeyMap()->GetKeys();
            // Compares the override in the view and the first key of the track for the same part.
            // Both have to name the view in which the part was found and not the one that had this
            // identifier before.
            for (CLitProperty* const value :
                 {values->FindProperty(id), keys.begin()->second->GetValue()})
                EXPECT_EQ(dynamic_cast<CLitProp<CLitLink>&>(*value).GetValue().m_strValue,
                          "view://" + view->GetName());
        }
    EXPECT_EQ(count, 2);
}

// Saving in the loose format puts the geometry into a file of its own beside the document. Without
// it the error has to name the reason, but the tree and its parts are still opened.
TEST_F(LitDocumentTest, a_document_without_its_geometry_says_so) {
    Save(*MakeParts(), "a.vrkXml");
    QFile::remove(At("a.vrkGeom"));
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    ExpectError(*core, "without its geometry");
    EXPECT_TRUE(Part(*core, "rod"));
}

TEST_F(LitDocumentTest, a_document_without_the_file_of_its_animation_or_views_says_so) {
    const LitRef<CLitVornic> made = MakeParts();
    Save(*made, "plain.vrkXml");
    // A document with neither animation nor views of its own has nothing to miss, so the absence
    // of these two files gives no error.
    for (const char* const empty : {"plain.vrkSce", "plain.vrkView"})
        QFile::remove(At(empty));
    EXPECT_EQ(ErrorsOf(*OpenDocument(At("plain.vrkXml"))), "");

    // The view and the marker give each of the two files some content. From then on the absence of
    // either is a loss that has to be told.
    const auto view = LitMake<CLitView>(made.get(), CLitView::LIT_VIEW);
    view->SetName(QStringLiteral("v"));
    view->m_bAlwaysSave = false;
    made->GetViewportManager()->GetViews().AddUnique(view);
    made->GetKeyframer()->AddMarker(LitMake<CLitMarker>(30, "Step"));
    for (const char* const file : {"a.vrkSce", "a.vrkView"}) {
        SCOPED_TRACE(file);
        // Saved anew in each round, which brings back the file that the round before has deleted.
        Save(*made, "a.vrkXml");
        EXPECT_EQ(ErrorsOf(*OpenDocument(At("a.vrkXml"))), "");
        QFile::remove(At(file));
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        ExpectError(*core, file);
        ScriptedPrompts user;
        // The user declines to save without what is missing. The save then returns false after one
        // question, and it doesn't put an empty file in place of the lost one, which might still
        // turn up.
        user.answers = {platform::PromptAnswer::No};
        EXPECT_FALSE(core->GetIOManager()->SaveByExtension(At("a.vrkXml"), At("a.vrkXml"), {}));
        EXPECT_EQ(user.texts.size(), 1);
        EXPECT_FALSE(QFile::exists(At(file)));
    }
}

TEST_F(LitDocumentTest, geometry_that_waits_is_saved_all_the_same) {
    Save(*MakeParts(), "a.vrkXml");
    // The preference is a singleton and is switched on for the one opening alone. It is reset at
    // once, before anything can fail, so that neither the later openings here nor other tests are
    // affected.
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    EXPECT_EQ(HeightOf(*core, "rod"), 3);
    // The hidden copy has been left waiting. The package that is saved next has to hold its
    // geometry nevertheless, so the save must fetch what the document hasn't loaded.
    EXPECT_TRUE(Part(*core, "copy")->GetDrawables().empty());
    Save(*core, "b.vrk");
    const LitRef<CLitVornic> again = OpenDocument(At("b.vrk"));
    EXPECT_EQ(ErrorsOf(*again), "");
    EXPECT_EQ(HeightOf(*again, "copy"), 1);
}

TEST_F(LitDocumentTest, parts_that_are_seen_have_their_geometry_whatever_waits) {
    const LitRef<CLitVornic> made = MakeParts();
    Part(*made, "copy")->SetVisibilityState(LIT_INVISIBLE, true);
    Save(*made, "a.vrkXml");
    // Runs the same check with two settings of the project set, given as pointers to member
    // functions. With either of them the visible rod has its geometry and the hidden copy has
    // none.
    for (const auto set :
         {&CLitProjectSet::SetLoadVisibleActorsOnly, &CLitProjectSet::SetLoadScenario}) {
        // The pending project set is taken up by the next document that is opened, as another test
        // here shows, so it has to be made again for each round.
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        ((*CLitProjectSet::Pending()).*set)(true);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        EXPECT_EQ(HeightOf(*core, "rod"), 3);
        EXPECT_EQ(HeightOf(*core, "copy"), -1);
    }
}

TEST_F(LitDocumentTest, people_hear_once_of_geometry_that_is_gone_when_it_is_wanted) {
    // The unit is opened once directly and once as a part of a plant. In the second case the path
    // of the rod begins with "unit.", and the missing file belongs to the inner document.
    WriteObjects("plant.vrkXml", R"(<CLitAssyGroup Ident="unit" IsInstanceOf="unit.vrkXml"/>)");
    for (const char* const name : {"unit.vrkXml", "plant.vrkXml"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> unit = MakeParts();
        // The rod is hidden so that its geometry is left waiting and a later request has something
        // to fetch.
        Part(*unit, "rod")->SetVisibilityState(LIT_INVISIBLE, true);
        Save(*unit, "unit.vrkXml");
        const bool isOwn = name == std::string("unit.vrkXml");
        // The geometry is either away when the document is opened, which is told at once, or
        // disappears afterwards, which can't be known until somebody wants it. In both cases there
        // has to be one error in the end.
        for (const bool isGoneLater : {false, true}) {
            if (!isGoneLater) QFile::rename(At("unit.vrkGeom"), At("elsewhere"));
            CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
            const LitRef<CLitVornic> core = OpenDocument(At(name));
            CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
            EXPECT_EQ(core->GetErrorManager()->GetErrors().size(), isGoneLater ? 0 : 1);
            if (isGoneLater) QFile::remove(At("unit.vrkGeom"));
            // Asked for twice. The second request fails for the same reason as the first and may
            // not add another message.
            for (int i = 0; i < 2; ++i)
                core->GetLoadOnDemandManager()->LoadForActors(
                    {Part(*core, isOwn ? "rod" : "unit.rod")});
            EXPECT_EQ(core->GetErrorManager()->GetErrors().size(), 1);
            ExpectError(*core, "unit.vrkGeom");
            // Puts the file back for the next round, in which it has to be there when the document
            // is opened.
            if (!isGoneLater) QFile::rename(At("elsewhere"), At("unit.vrkGeom"));
        }
    }
}

// A product that stays linked keeps its geometry in its own file, so saving the document around it
// needs none of it. This is the counterpart of the test in which waiting geometry belongs to the
// document and has to be fetched.
TEST_F(LitDocumentTest, a_save_reads_nothing_of_the_products_that_stay_linked) {
    for (const char* const product : {"unit.vrkXml", "unit.vrk"}) {
        SCOPED_TRACE(product);
        Save(*MakeParts(), product);
        WriteObjects("a.vrkXml", QByteArray(R"(<CLitAssyGroup Ident="unit" IsInstanceOf=")") +
                                     product + R"("/>)");
        const LitRef<CLitVornic> made = OpenDocument(At("a.vrkXml"));
        // Gives the linked part an opacity of 50 by an edit in the outer document. The save
        // without the geometry still has to keep this value.
        const auto change = LitMake<CLitCmdChangePropertyMap>(made->GetPropertyManager());
        const auto opacity = LitMake<CLitPropUChar>(u"Actor.Alpha");
        opacity->SetValue(50);
        change->GetMap().SetProperty(Part(*made, "unit.copy"), opacity);
        made->GetCommandManager()->PushCommand(change);
        Save(*made, "a.vrkXml");

        CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
        Save(*core, "a.vrkXml");
        // Still without drawables after the save, which shows that the save hasn't loaded them on
        // the way.
        EXPECT_TRUE(Part(*core, "unit.copy")->GetDrawables().empty());
        const LitRef<CLitVornic> again = OpenDocument(At("a.vrkXml"));
        // A full opening shows that nothing was lost by this: the height 1 comes from the product
        // and the 50 from the document around it.
        EXPECT_EQ(HeightOf(*again, "unit.copy"), 1);
        EXPECT_EQ(Part(*again, "unit.copy")->GetAlpha(), 50);
    }
}

// The order makes this hard: the part is removed before its geometry was loaded, and then the save
// replaces the file that holds the geometry. Undo brings the part back, and by then the file no
// longer contains it.
TEST_F(LitDocumentTest, a_part_that_is_deleted_before_its_geometry_has_come_is_whole_after_undo) {
    const LitRef<CLitVornic> made = MakeParts();
    Part(*made, "rod")->SetVisibilityState(LIT_INVISIBLE, true);
    for (const char* name : {"a.vrkXml", "a.vrkProj", "a.vrk"}) {
        Save(*made, name);
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadVisibleActorsOnly(true);
        const LitRef<CLitVornic> core = OpenDocument(At(name));
        // Makes sure that the geometry is really waiting; otherwise the rest would pass without
        // testing anything.
        ASSERT_EQ(HeightOf(*core, "rod"), -1) << name;
        const auto removal = LitMake<CLitCmdChangeActors>(core.get());
        removal->RemoveActors({Part(*core, "rod")});
        core->GetCommandManager()->PushCommand(removal);
        // Saves over the file from which the document came. What the removed part may need again
        // has to be taken from there before it is replaced.
        Save(*core, name);
        core->GetCommandManager()->Undo();
        // Undo restores the part and this request its geometry. The part has to be hidden as it
        // was before, so fetching its geometry may not show it.
        core->GetLoadOnDemandManager()->LoadForActors({Part(*core, "rod")});
        EXPECT_EQ(HeightOf(*core, "rod"), 3) << name;
        EXPECT_FALSE(Part(*core, "rod")->IsVisible()) << name;
    }
}

TEST_F(LitDocumentTest, an_agreement_holds_though_geometry_comes_late) {
    const LitRef<CLitVornic> made = MakeParts();
    Part(*made, "rod")->SetVisibilityState(LIT_INVISIBLE, true);
    Save(*made, "a.vrkXml");
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    // Set after the opening, while the geometry of the hidden parts is still waiting. The save
    // loads that from the file, and the text of the document must not be overwritten by what the
    // file says.
    core->GetIOManager()->SetSignature(true, {}, "Confidential", 0, 0);
    Save(*core, "b.vrk");
    EXPECT_EQ(OpenDocument(At("b.vrk"))->GetIOManager()->GetAgreementText(), "Confidential");
}

TEST_F(LitDocumentTest, somebodys_document_has_no_agreement_of_the_users_own) {
    Save(*MakeParts(), "a.vrkXml");
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    // Turns on the user's default for new documents. The guard turns it off again even if an
    // assertion ends the test early.
    defaults.SetSignature(true);
    const auto restore = qScopeGuard([&defaults] { defaults.SetSignature(false); });
    // The second round opens the document without its geometry. The settings that a document lacks
    // have to be read the same way when a part of it is missing.
    for (const bool hasGeometry : {true, false}) {
        if (!hasGeometry) QFile::remove(At("a.vrkGeom"));
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        const LitSignature& signature = core->GetIOManager()->m_record.m_signature;
        EXPECT_FALSE(signature.m_bOn) << hasGeometry;
        // One that it gets later is shown.
        EXPECT_EQ(signature.m_nMode, LitSignature::LIT_AGREEMENT_SHOW) << hasGeometry;
    }
}

TEST_F(LitDocumentTest, geometry_that_comes_late_looks_as_its_part_should) {
    const LitRef<CLitVornic> core = MakeParts();
    const auto change = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    // The three components differ, and the check below looks at green alone: 200 can't come from
    // 10 or 30, nor from a default of 0 or 255.
    const auto color = LitMake<CLitPropColor>(u"Actor.Color");
    color->SetValue({10, 200, 30});
    const auto shininess = LitMake<CLitPropNumerical<float>>(u"Actor.Shininess");
    shininess->SetValue(77);
    change->GetMap().SetProperty(Part(*core, "rod"), color);
    change->GetMap().SetProperty(Part(*core, "rod"), shininess);
    core->GetCommandManager()->PushCommand(change);
    // Listed as neutral properties of the part after the command has set them, so that they are
    // saved as values of the part itself.
    Part(*core, "rod")->AddNeutralProperty(IdOf(u"Actor.Color"));
    Part(*core, "rod")->AddNeutralProperty(IdOf(u"Actor.Shininess"));
    Save(*core, "a.vrk");

    // Computes the green component from the material as 255 times its diffuse value, rounded, and
    // the shininess likewise. Without a material the pair is 0 and 0, which differs from what is
    // wanted.
    const auto lookOf = [](const CLitVornic& document) {
        const sglMaterial* const material = Part(document, "rod")->GetFirstMaterial();
        return material ? std::pair(std::lround(255 * material->getDiffuse().y),
                                    std::lround(material->getShininess()))
                        : std::pair(0L, 0L);
    };
    // Compares the document in memory with two openings of its file: one that loads everything and
    // one that loads visible parts alone. The material has to look the same in all three.
    const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> late = OpenDocument(At("a.vrk"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    for (const LitRef<CLitVornic>& document : {core, again, late})
        EXPECT_EQ(lookOf(*document), std::pair(200L, 77L));
}

TEST_F(LitDocumentTest, documents_stand_in_documents) {
    Save(*MakeParts(), "part.vrkXml");
    // Four references: the same file twice, one that doesn't exist, and the document itself. The
    // first two have to give two separate sub-assemblies, the last would never come to an end
    // without a limit.
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="left" IsInstanceOf="part.vrkXml"/>)"
                             R"(<CLitAssyGroup Ident="right" IsInstanceOf="part.vrkXml"/>)"
                             R"(<CLitAssyGroup Ident="lost" IsInstanceOf="nowhere.vrkXml"/>)"
                             R"(<CLitAssyGroup Ident="loop" IsInstanceOf="a.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(HeightOf(*core, "left.rod"), 3);
    EXPECT_EQ(HeightOf(*core, "right.rod"), 3);
    CLitAssyNode* const loop = core->GetSceneManager()->FindNodeByPath("loop");
    ASSERT_TRUE(loop);
    // The group that refers back to the document stays in the tree but remains empty, so that
    // saving still has the reference to write.
    EXPECT_FALSE(loop->AsGroup()->HasChildren());

    ExpectError(*core, R"(It refers to "nowhere.vrkXml", which is missing)");
    ExpectError(*core, R"(have no end; they were cut off at "a.vrkXml")");
    // Both problems are told in one message about the document and not in one message for each
    // reference.
    EXPECT_EQ(core->GetErrorManager()->GetErrors().size(), 1u);

    ScriptedPrompts user;
    Save(*core, "b.vrk");
    EXPECT_EQ(user.texts.size(), 1); // whether to go on without what is lost
    // The package that was saved in spite of the missing file has to be complete in what was
    // there.
    EXPECT_EQ(HeightOf(*OpenDocument(At("b.vrk")), "right.rod"), 3);
}

TEST_F(LitDocumentTest, siblings_of_the_same_identifier_are_told_apart_each_time) {
    // Three siblings are called "bolt" and a fourth is called "bolt2", a name that a simple
    // counter would produce for one of the others.
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="bolt"/><CLitAssyGroup Ident="bolt"/>)"
                             R"(<CLitAssyGroup Ident="bolt2"/><CLitAssyGroup Ident="bolt"/>)");
    const auto listNames = [&] {
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        QStringList names;
        for (CLitAssyNode& node : core->GetSceneManager()->GetAssyRoot()->GetChildren()) {
            names << node.GetIdent();
            // The new identifier has to work as a path, and the node found by it has to be this
            // very one and not a sibling.
            EXPECT_EQ(core->GetSceneManager()->FindNodeByPath(node.GetIdent()), &node);
        }
        return names.join(u' ').toStdString();
    };
    const std::string names = listNames();
    EXPECT_TRUE(names.starts_with("bolt bolt~")) << names;
    EXPECT_NE(names.find(" bolt2 "), std::string::npos) << names;
    // Opening the file again gives the same identifiers. Links, views and animations refer to
    // parts by them and would lead elsewhere if they were drawn anew each time.
    EXPECT_EQ(listNames(), names);
}

TEST_F(LitDocumentTest, a_document_that_replaces_one_of_its_own_takes_that_in) {
    // Puts another document between the machine and the motor, so that the file to be replaced is
    // named two levels down and not by the document itself.
    WriteObjects("middle.vrkXml", R"(<CLitAssyGroup Ident="m" IsInstanceOf="motor.vrkXml"/>)");
    // Each row gives the tree of the machine, the path to the rod in it, and whether the
    // sub-assembly counts as edited before the save.
    const struct {
        const char *group, *rod;
        bool isEdited;
    } cases[] = {{R"(<CLitAssyGroup Ident="m" IsInstanceOf="motor.vrkXml"/>)", "m.rod", false},
                 {R"(<CLitAssyGroup Ident="m" IsInstanceOf="motor.vrkXml"/>)", "m.rod", true},
                 {R"(<CLitAssyGroup Ident="o" IsInstanceOf="middle.vrkXml"/>)", "o.m.rod", false}};
    for (const auto& [group, rod, isEdited] : cases) {
        SCOPED_TRACE(testing::Message() << rod << (isEdited ? ", edited" : ""));
        // Written anew for each row, because the row before has replaced this file with the
        // machine.
        Save(*MakeParts(), "motor.vrkXml");
        WriteObjects("machine.vrkXml", group);
        const LitRef<CLitVornic> core = OpenDocument(At("machine.vrkXml"));
        ASSERT_EQ(HeightOf(*core, rod), 3);
        // Then it is stored in full, but not its geometry.
        if (isEdited) Part(*core, rod)->GetParent()->SetInstance({}, {}, false, true);
        // The first save writes the machine over the motor that it names, so it can't go on naming
        // it and has to hold its parts itself. The second one is made by the same document, whose
        // former source is gone by now.
        for (int i = 0; i < 2; ++i) {
            Save(*core, "motor.vrkXml");
            const LitRef<CLitVornic> again = OpenDocument(At("motor.vrkXml"));
            EXPECT_EQ(ErrorsOf(*again), "");
            EXPECT_EQ(HeightOf(*again, rod), 3);
        }
    }
}

TEST_F(LitDocumentTest, texts_of_a_sub_assembly_refer_to_its_own_parts) {
    const LitRef<CLitVornic> inner = MakeParts();
    const auto text = LitMake<CLitPropString>(u"Actor.ToolTip");
    // The text refers to the part "rod" and to "1", which isn't the name of a part in the
    // sub-assembly. Inside another document the first has to become "left.rod" while the second is
    // left as it is.
    text->SetValue("$(rod#Actor.Name) in $(1#Actor.Name)");
    Part(*inner, "plate")->SetNeutralValue(text.get());
    Save(*inner, "part.vrkXml");
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="left" IsInstanceOf="part.vrkXml"/>)"
                             R"(<CLitAssyGroup Ident="right" IsInstanceOf="part.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    // Reads the stored text and not the one that would be shown, so the references are still
    // visible in it.
    const auto getText = [&](const char* path) {
        return dynamic_cast<const CLitPropString&>(
                   *Part(*core, path)->GetNeutralProperty(text->GetID()))
            .GetValue();
    };
    EXPECT_EQ(getText("left.plate"), "$(left.rod#Actor.Name) in $(1#Actor.Name)");
    EXPECT_EQ(getText("right.plate"), "$(right.rod#Actor.Name) in $(1#Actor.Name)");
}

// The geometry of a loose document lies in a single file for all of its parts. Reading a
// sub-assembly with a geometry file of its own in the middle may not disturb which shape the parts
// behind it get.
TEST_F(LitDocumentTest, parts_behind_a_sub_assembly_keep_their_geometry) {
    Save(*MakeParts(), "part.vrkXml");
    Save(*MakeParts(), "a.vrkXml");
    QByteArray xml = Read("a.vrkXml");
    // Inserted before the last mesh, so at least one part of the document itself is read after the
    // sub-assembly.
    xml.insert(xml.lastIndexOf("<CLitActorMesh"),
               R"(<CLitAssyGroup Ident="sub" IsInstanceOf="part.vrkXml"/>)");
    Write("a.vrkXml", xml);
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_EQ(HeightOf(*core, "sub.rod"), 3);
    EXPECT_EQ(HeightOf(*core, "rod"), 3);
}

TEST_F(LitDocumentTest, sub_assemblies_are_found_from_another_folder) {
    Save(*MakeParts(), "part.vrkXml");
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="sub" IsInstanceOf="part.vrkXml"/>)");
    QDir(m_folder.path()).mkdir("copies");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const bool former = preferences.GetDataPathResolveRelativePath();
    // Switched on for this one save into another folder and then set back. The copy has to find
    // the sub-assembly from its new place, although "part.vrkXml" doesn't lie beside it.
    preferences.SetDataPathResolveRelativePath(true);
    Save(*core, "copies/a.vrkXml");
    preferences.SetDataPathResolveRelativePath(former);
    EXPECT_EQ(HeightOf(*OpenDocument(At("copies/a.vrkXml")), "sub.rod"), 3);
}

// Views list the shown parts by path, and "a#b#" means two whole sub-assemblies. Such an entry has
// to outlast a save and an opening during which the sub-assembly can't be resolved.
TEST_F(LitDocumentTest, views_go_on_showing_sub_assemblies_that_arent_there_now) {
    Save(*MakeParts(), "a.vrkXml");
    Save(*MakeParts(), "b.vrkXml");
    const auto view = [](const QByteArray& ident, const QByteArray& living) {
        return R"(<CLitView Type="1" Ident=")" + ident + R"("><Navigator><Navigator.Camera.Fov )" +
               R"(Value="0.7"/></Navigator><Camera><CLitModifiable Ident="CameraActorId">)" +
               R"(<Navigator.Camera.Fov Value="0.7"/></CLitModifiable></Camera><Viewport>)" +
               R"(<Viewport.Bk.Color R="9" G="9" B="9"/></Viewport><Living>)" + living +
               "</Living></CLitView>";
    };
    Write("outer.vrkXml",
          R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
          R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="a" IsInstanceOf="a.vrkXml"/>)"
          R"(<CLitAssyGroup Ident="b" IsInstanceOf="b.vrkXml"/></CLitAssyRoot></Server>)"
          R"(<Server Type="CLitList">)" +
              view("one", "a#") + view("both", "a#b#") + "</Server></DocumentVRK>");
    // Both views show "a.rod", and only the one called "both" shows "b.rod". The comparison of the
    // two booleans covers the case that has to be true and the one that has to be false.
    const auto expectViews = [](const CLitVornic& core) {
        for (const LitRef<CLitView>& shown : core.GetViewportManager()->GetViews()) {
            if (shown->m_bBuiltIn) continue;
            SCOPED_TRACE(shown->GetName().toStdString());
            EXPECT_TRUE(shown->IsFullView());
            EXPECT_TRUE(shown->StateContains(LIT_MODE_SHOWN, Part(core, "a.rod")));
            EXPECT_EQ(shown->StateContains(LIT_MODE_SHOWN, Part(core, "b.rod")),
                      shown->GetName() == u"both");
        }
    };

    // The second product is away while the document is opened and saved, and back before the
    // result is opened. A save that dropped the unresolved entry would make the view "both" show
    // too little.
    QFile::rename(At("b.vrkXml"), At("elsewhere"));
    Save(*OpenDocument(At("outer.vrkXml")), "saved.vrkXml");
    QFile::rename(At("elsewhere"), At("b.vrkXml"));
    expectViews(*OpenDocument(At("saved.vrkXml")));

    // The other way for a product to be absent: none is loaded at first, and then LoadGroups
    // brings them in. The views have to take up the parts at that time, without a second opening.
    CLitVornicPreferences::GetInstance().SetLoadProduct(false);
    const LitRef<CLitVornic> late = OpenDocument(At("outer.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadProduct(true);
    EXPECT_FALSE(Part(*late, "a.rod"));
    late->GetLoadOnDemandManager()->LoadGroups({late->GetSceneManager()->GetAssyRoot()});
    expectViews(*late);
}

TEST_F(LitDocumentTest, views_dont_try_again_what_couldnt_be_read) {
    // An observer that counts the updates of the scene. Loading begins with one, so the number
    // tells how often the document has tried to load something.
    struct : CLitIObsSceneManager {
        void OnActorsAdded(CLitObject*, const std::vector<CLitActor*>&) override {}
        void OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>&,
                             const std::set<CLitKAssyGroup*>&) override {}
        void OnUpdateBegin(CLitObject*) override { ++m_nLoads; }
        int m_nLoads = 0;
    } counter;
    const LitRef<CLitVornic> core = OpenWithoutItsParts();
    CLitLoadOnDemandManager& loader = *core->GetLoadOnDemandManager();
    CLitView* const view = core->GetViewportManager()->FindViewByReference("v");
    ASSERT_TRUE(view);
    const auto show = LitMake<CLitCmdLoadOnDemand>(&loader);
    show->SetView(view);
    show->Apply(); // The document has looked for the part in its own file alone.
    // Added after the first attempt, so that one isn't counted. The second attempt has to leave
    // both the count and the errors as they are, since none of the files has changed.
    core->GetSceneManager()->AddObserver(&counter);
    const std::string told = ErrorsOf(*core);
    show->Apply();
    EXPECT_EQ(counter.m_nLoads, 0);
    EXPECT_EQ(ErrorsOf(*core), told);

    CLitAssyNode* const sub = core->GetSceneManager()->FindNodeByPath(QStringLiteral("sub"));
    const auto removal = LitMake<CLitCmdChangeActors>(core.get());
    // The sub-assembly that couldn't be read can still be chosen for removal. The command is
    // filled but neither applied nor pushed, so "sub" remains for the check at the end of the
    // test.
    EXPECT_EQ(removal->RemoveActor(sub), CLitCmdChangeActors::LIT_DONE);

    // Somebody has brought both.
    Save(*MakeParts(), "lost.vrkXml");
    const auto showPart = LitMake<CLitCmdChangeVisibility>(core->GetViewportManager());
    // Showing a single part is a direct request, and it finds the geometry that has been supplied
    // in the meantime.
    showPart->SetActorVisibility(Part(*core, "part"), LIT_MODE_SHOWN);
    showPart->Apply();
    EXPECT_TRUE(Part(*core, "part")->GetGeode());
    counter.m_nLoads = 0;
    // Replaces the damaged file by a readable one. The next request has to notice this and load
    // it, with one update for everything and not one for each group.
    Save(*MakeParts(), "damaged.vrk");
    loader.LoadGroups({core->GetSceneManager()->GetAssyRoot()});
    EXPECT_EQ(counter.m_nLoads, 1);
    core->GetSceneManager()->RemoveObserver(&counter);
    EXPECT_EQ(HeightOf(*core, "sub.rod"), 3);
}

// The counterpart of the test before: once the three files exist, applying the same command again
// has to bring in the parts that it couldn't get at first.
TEST_F(LitDocumentTest, views_show_what_can_be_read_again) {
    const LitRef<CLitVornic> core = OpenWithoutItsParts();
    const auto show = LitMake<CLitCmdLoadOnDemand>(core->GetLoadOnDemandManager());
    show->SetView(core->GetViewportManager()->FindViewByReference("v"));
    show->Apply();
    EXPECT_FALSE(Part(*core, "part")->GetGeode());
    // Supplies the files under exactly the names that the document refers to. For the last one the
    // loose format is chosen, because it writes "lost.vrkGeom" beside the document.
    for (const char* const name : {"damaged.vrk", "missing.vrk", "lost.vrkXml"})
        Save(*MakeParts(), name);
    show->Apply();
    EXPECT_TRUE(Part(*core, "part")->GetGeode());
    EXPECT_EQ(HeightOf(*core, "sub.rod"), 3);
    EXPECT_EQ(HeightOf(*core, "late.rod"), 3);
}

TEST_F(LitDocumentTest, a_product_that_cant_be_read_is_tried_once_however_often_it_is_used) {
    // Without prepared answers each question for a password ends without one, and the texts list
    // how many questions there were.
    ScriptedPrompts user; // who doesn't know the password
    Save(*MakeParts(), "locked.vrk", "gear");
    WriteObjects("unit.vrkXml", R"(<CLitAssyGroup Ident="c" IsInstanceOf="locked.vrk"/>)");
    // The locked package is used three times, twice directly and once inside another document. One
    // question has to do for all of them.
    WriteObjects("plant.vrkXml", R"(<CLitAssyGroup Ident="a" IsInstanceOf="locked.vrk"/>)"
                                 R"(<CLitAssyGroup Ident="b" IsInstanceOf="locked.vrk"/>)"
                                 R"(<CLitAssyGroup Ident="unit" IsInstanceOf="unit.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("plant.vrkXml"));
    EXPECT_EQ(user.texts.size(), 1);
    // Asks for everything below the root again and returns the number of errors so far, so two
    // calls can be compared.
    const auto load = [&core] {
        core->GetLoadOnDemandManager()->LoadGroups({core->GetSceneManager()->GetAssyRoot()});
        return core->GetErrorManager()->GetErrors().size();
    };
    // A new request by the user is a new attempt: the password is asked for once more, in contrast
    // to the repeated uses within one opening.
    const std::size_t told = load();
    EXPECT_EQ(user.texts.size(), 2) << "somebody has asked for it again";
    QFile::remove(At("locked.vrk"));
    // The file is gone now, which is another reason than the missing password. One further error
    // is expected for this, although the package had failed before.
    EXPECT_EQ(load(), told + 1);
}

TEST_F(LitDocumentTest, a_product_that_was_missing_can_be_loaded_once_it_is_there) {
    QDir(m_folder.path()).mkdir("library");
    // The inner document names "b.vrkXml" relative to its own folder, so the file that is missing
    // is library/b.vrkXml and not one beside the outer document.
    WriteObjects("library/inner.vrkXml", R"(<CLitAssyGroup Ident="b" IsInstanceOf="b.vrkXml"/>)");
    WriteObjects("outer.vrkXml",
                 R"(<CLitAssyGroup Ident="a" IsInstanceOf="a.vrkXml"/>)"
                 R"(<CLitAssyGroup Ident="inner" IsInstanceOf="library/inner.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("outer.vrkXml"));
    Save(*MakeParts(), "a.vrkXml");
    Save(*MakeParts(), "library/b.vrkXml");
    // One request from the root reaches both gaps, the one at the top level and the one inside a
    // sub-assembly that had been read.
    core->GetLoadOnDemandManager()->LoadGroups({core->GetSceneManager()->GetAssyRoot()});
    EXPECT_EQ(HeightOf(*core, "a.rod"), 3);
    EXPECT_EQ(HeightOf(*core, "inner.b.rod"), 3);
}

TEST_F(LitDocumentTest, a_product_comes_when_a_command_shows_it) {
    for (const char* const name : {"a.vrkXml", "b.vrkXml", "c.vrkXml"})
        Save(*MakeParts(), name);
    WriteObjects("plant.vrkXml", R"(<CLitAssyGroup Ident="a" IsInstanceOf="a.vrkXml"/>)"
                                 R"(<CLitAssyGroup Ident="b" IsInstanceOf="b.vrkXml"/>)"
                                 R"(<CLitAssyGroup Ident="c" IsInstanceOf="c.vrkXml"/>)");
    CLitVornicPreferences::GetInstance().SetLoadProduct(false);
    // Opened without its products: the three groups exist, but there are no parts below them until
    // something asks for them.
    const LitRef<CLitVornic> core = OpenDocument(At("plant.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadProduct(true);
    const auto select = [&core](const char* group) {
        core->GetSelectionManager()->Select(
            core->GetSceneManager()->FindNodeByPath(QString(group))->AsKGroup());
    };
    // Checks for the part before asking whether it is visible, since the part of a product that
    // hasn't been loaded doesn't exist.
    const auto isShown = [&core](const char* part) {
        return Part(*core, part) && Part(*core, part)->IsVisible();
    };
    // The commands work without a window, hence the null for it, and act on the selection of the
    // document.
    CLitUICommands commands(nullptr, core.get());
    select("a");
    commands.SetSelectionVisibility(LIT_MODE_SHOWN);
    EXPECT_TRUE(isShown("a.rod"));
    // Undo hides the product again but doesn't unload it: the next line finds the part and asks
    // for the visibility that will be stored.
    core->GetCommandManager()->Undo();
    EXPECT_FALSE(isShown("a.rod"));
    EXPECT_EQ(Part(*core, "a.rod")->GetVisibilityAtRest(), LIT_LIVING) << "for the next to open it";
    core->GetCommandManager()->Redo();
    EXPECT_TRUE(isShown("a.rod"));
    select("b");
    // Isolating the second product loads it and hides the first one. The third is neither shown
    // nor loaded, as it isn't needed for this.
    commands.IsolateSelection(false);
    EXPECT_FALSE(isShown("a.rod"));
    EXPECT_TRUE(isShown("b.rod"));
    EXPECT_FALSE(Part(*core, "c.rod"));
    core->GetCommandManager()->Undo();
    EXPECT_TRUE(isShown("a.rod"));
    EXPECT_FALSE(isShown("b.rod"));
    commands.ShowAll();
    EXPECT_TRUE(isShown("c.rod"));
    // Takes back the command that showed everything. The state is then that of the first product
    // alone, and it has to be the same in both modes of the program.
    core->GetCommandManager()->Undo();
    for (const LitVornicMode mode :
         {LitVornicMode::LIT_VIEW_MODE, LitVornicMode::LIT_ANIMATION_MODE}) {
        core->SetMode(mode);
        EXPECT_TRUE(isShown("a.rod"));
        EXPECT_FALSE(isShown("b.rod"));
        EXPECT_FALSE(isShown("c.rod"));
    }

    CLitVornicPreferences::GetInstance().SetLoadProduct(false);
    const LitRef<CLitVornic> inverted = OpenDocument(At("plant.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadProduct(true);
    // Counts over a fixed list of paths and treats a missing part as hidden, so the number is also
    // right while some products haven't been loaded.
    const auto countShown = [&inverted] {
        return std::ranges::count_if(std::array{"a.rod", "b.rod", "c.rod"}, [&](const char* part) {
            return Part(*inverted, part) && Part(*inverted, part)->IsVisible();
        });
    };
    CLitUICommands invertedCommands(nullptr, inverted.get());
    inverted->GetSelectionManager()->Select(
        inverted->GetSceneManager()->FindNodeByPath(QString("a"))->AsKGroup());
    invertedCommands.SetSelectionVisibility(LIT_MODE_SHOWN);
    // Inverting starts with one product shown and two that aren't loaded. It has to load these,
    // since they are what becomes visible: the first is hidden and two are counted.
    invertedCommands.InvertVisibility(false);
    EXPECT_FALSE(Part(*inverted, "a.rod")->IsVisible());
    EXPECT_EQ(countShown(), 2);
    inverted->GetCommandManager()->Undo();
    EXPECT_TRUE(Part(*inverted, "a.rod")->IsVisible());
    // Undo leads back to the one that was shown. The other two have been loaded by now and have to
    // be hidden explicitly.
    EXPECT_EQ(countShown(), 1);
}

TEST_F(LitDocumentTest, a_head_product_leaves_the_documents_inside_it_alone) {
    Save(*MakeParts(), "inner.vrkXml");
    WriteObjects("sub.vrkXml", R"(<CLitAssyGroup Ident="inner" IsInstanceOf="inner.vrkXml"/>)");
    WriteObjects("outer.vrkXml", R"(<CLitAssyGroup Ident="sub" IsInstanceOf="sub.vrkXml"/>)");
    CLitVornicPreferences::GetInstance().SetLoadProduct(false);
    const LitRef<CLitVornic> core = OpenDocument(At("outer.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadProduct(true);
    CLitLoadOnDemandManager& loader = *core->GetLoadOnDemandManager();
    // The first round loads the product with its head alone: the group "sub.inner" appears, but
    // its own document isn't opened and the rod is missing. The second lifts the restriction and
    // the same request goes all the way down.
    for (const bool headOnly : {true, false}) {
        loader.m_bHeadOnly = headOnly;
        loader.LoadGroups(
            {core->GetSceneManager()->FindNodeByPath(QStringLiteral("sub"))->AsKGroup()});
        EXPECT_TRUE(core->GetSceneManager()->FindNodeByPath(QStringLiteral("sub.inner")));
        EXPECT_EQ(HeightOf(*core, "sub.inner.rod"), headOnly ? -1 : 3);
    }
}

TEST_F(LitDocumentTest, a_sub_assembly_changes_neither_the_axes_nor_the_sections_around_it) {
    // Writes a coordinate system that calls itself enabled. Both the sub-assembly and the document
    // around it contain one, and just one of them can be the current one.
    const auto system = [](const QByteArray& name) {
        return "<CLitCS Ident=\"" + name +
               R"("><Neutral><CoordinateSystem.Enabled Value="1"/></Neutral></CLitCS>)";
    };
    const auto plane = [](const char* name) {
        return QByteArray("<CLitCuttingPlane Ident=\"") + name + "\"/>";
    };
    Save(*MakeParts(), "sub.vrkXml");
    // Adds to a saved document by replacing its closing tag, which occurs once. The tag has to be
    // part of the replacement, or the XML would no longer be well-formed.
    Write("sub.vrkXml", Read("sub.vrkXml")
                            .replace("</CLitAssyRoot>",
                                     system("axes") + plane("p") + plane("q") + "</CLitAssyRoot>"));
    Save(*MakeParts(), "outer.vrkXml");
    Write("outer.vrkXml",
          Read("outer.vrkXml")
              .replace("</CLitAssyRoot>",
                       R"(<CLitAssyGroup Ident="sub" IsInstanceOf="sub.vrkXml"/>)" + system("own") +
                           plane("a") + plane("b") + "</CLitAssyRoot>"));
    // Runs once with the products loaded on opening and once with them brought in by LoadGroups,
    // which is called in both rounds. The result may not depend on when the sub-assembly arrived.
    for (const bool isLate : {false, true}) {
        SCOPED_TRACE(isLate);
        CLitVornicPreferences::GetInstance().SetLoadProduct(!isLate);
        const LitRef<CLitVornic> core = OpenDocument(At("outer.vrkXml"));
        CLitVornicPreferences::GetInstance().SetLoadProduct(true);
        core->GetLoadOnDemandManager()->LoadGroups({core->GetSceneManager()->GetAssyRoot()});
        // Reads the property of the actor itself, so the answer is what the document has made of
        // the file and not what was written in it.
        const auto isCurrent = [&](const char* name) {
            const LitRef<CLitProperty> value =
                Part(*core, name)->GetPropertyById(IdOf(u"CoordinateSystem.Enabled"));
            return dynamic_cast<const CLitProp<bool>&>(*value).GetValue();
        };
        EXPECT_TRUE(isCurrent("own"));
        EXPECT_FALSE(isCurrent("sub.axes"));
        QStringList shown;
        for (const auto& cutting : core->GetViewportManager()->GetCuttingPlanes())
            shown << cutting->GetIdent();
        // Sorted, as the order of the planes isn't what is tested. Of the two planes in the
        // sub-assembly "sub.p" is there and "sub.q" isn't, while both planes of the document are.
        shown.sort();
        EXPECT_EQ(shown, (QStringList{"a", "b", "sub.p"}));
        const auto& inner = dynamic_cast<const CLitCuttingPlane&>(*Part(*core, "sub.p"));
        // A plane from a sub-assembly cuts the parts of that sub-assembly and spares those of the
        // document around it.
        EXPECT_TRUE(inner.AffectsActor(Part(*core, "sub.rod")));
        EXPECT_FALSE(inner.AffectsActor(Part(*core, "rod")));
    }
}

TEST_F(LitDocumentTest, the_section_of_a_sub_assembly_also_cuts_what_is_added_to_that_later) {
    Save(*MakeParts(), "sub.vrkXml");
    Write("sub.vrkXml",
          Read("sub.vrkXml")
              .replace("</CLitAssyRoot>", R"(<CLitCuttingPlane Ident="p"/></CLitAssyRoot>)"));
    WriteObjects("outer.vrkXml", R"(<CLitAssyGroup Ident="sub" IsInstanceOf="sub.vrkXml"/>)");
    LitRef<CLitVornic> core = OpenDocument(At("outer.vrkXml"));
    // The first round works on the document that names the sub-assembly, the second on a package
    // saved from it. The plane has to cover the new parts of its unit after that save just as
    // before.
    for (const char* const name : {"first", "second"}) {
        const auto& section = dynamic_cast<const CLitCuttingPlane&>(*Part(*core, "sub.p"));
        EXPECT_TRUE(section.AffectsActor(Part(*core, "sub.rod")));
        CLitAssyGroup& unit = *Part(*core, "sub.rod")->GetParent();
        // A part that is added to the unit now belongs to the section at once, while one added to
        // the root under the same name doesn't. The plane therefore can't rely on a list of parts
        // made on opening.
        EXPECT_TRUE(section.AffectsActor(AddPart(*core, unit, name, name, 5).get()));
        EXPECT_FALSE(section.AffectsActor(
            AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), name, name, 5).get()));
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("whole.vrk"), {}));
        core = OpenDocument(At("whole.vrk"));
    }
}

TEST_F(LitDocumentTest, what_a_late_sub_assembly_brings_removes_nothing_of_the_document) {
    // Also writes the closing tag of the document, because the callers replace that tag with the
    // result.
    const auto makeViews = [](const QByteArray& views) {
        return R"(<Server Type="CLitList">)" + views + "</Server></DocumentVRK>";
    };
    // The layer in the sub-assembly has the identifier -1 in one round and 7 in the other. The
    // document has a view with 7, so in the second round two different objects share an
    // identifier.
    for (const QByteArray ident : {"-1", "7"}) {
        SCOPED_TRACE(ident.toStdString());
        Save(*MakeParts(), "part.vrkXml");
        Write("part.vrkXml",
              Read("part.vrkXml")
                  .replace("</DocumentVRK>", makeViews(R"(<CLitView Type="2" Ident=")" + ident +
                                                       R"(" Name="Layer"/>)")));
        WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="sub" IsInstanceOf="part.vrkXml"/>)");
        Write("a.vrkXml", Read("a.vrkXml")
                              .replace("</DocumentVRK>",
                                       makeViews(R"(<CLitView Type="1" Ident="7" Name="Own"/>)")));
        CLitVornicPreferences::GetInstance().SetLoadProduct(false);
        const LitRef<CLitVornic> late = OpenDocument(At("a.vrkXml"));
        CLitVornicPreferences::GetInstance().SetLoadProduct(true);
        late->GetLoadOnDemandManager()->LoadGroups({late->GetSceneManager()->GetAssyRoot()});
        Save(*late, "b.vrkXml");
        const LitRef<CLitVornic> again = OpenDocument(At("b.vrkXml"));
        EXPECT_EQ(HeightOf(*again, "sub.rod"), 3);
        // Collects views and layers of the document saved after the late loading. Both names have
        // to be there; if one object had replaced the other, the set would have one entry.
        std::set<std::string> names;
        for (const std::int32_t kind : {CLitView::LIT_VIEW, CLitView::LIT_LAYER})
            for (const LitRef<CLitView>& view : again->GetViewportManager()->GetViews(kind))
                if (!view->m_bBuiltIn) names.insert(view->GetDisplayName().toStdString());
        EXPECT_EQ(names, (std::set<std::string>{"Layer", "Own"}));
    }
}

TEST_F(LitDocumentTest, a_document_that_joins_another_one_brings_its_animation) {
    Save(*MakeParts(), "a.vrkXml");
    Save(*MakeParts(), "b.vrkXml");
    // The animations move different parts: the rod of the first document to 5 and the plate of the
    // second to 7. Each document has parts of both names, so a track applied to the wrong one
    // shows in the places.
    Write("a.vrkSce", scenario::File({}, scenario::Moves("rod", {{0, 5}})));
    Write("b.vrkSce", scenario::File({}, scenario::Moves("plate", {{0, 7}})));
    // The same content as a project, so that joining is tested for a document that names its files
    // as well.
    Save(*OpenDocument(At("b.vrkXml")), "c.vrkProj");
    for (const char* const name : {"b.vrkXml", "c.vrkProj"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        // Remembers the actors that were there before the merge. Display names occur twice
        // afterwards, and these pointers tell the two documents apart.
        std::vector<CLitActor*> former =
            core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
        core->GetIOManager()->OpenModel(At(name));
        core->GetSceneManager()->UpdateScene();
        EXPECT_EQ(ErrorsOf(*core), "");
        // The key is made of the document and the display name, as in "a Rod", and the value is
        // the x of the part's world frame. Six entries are expected, of which two differ from 0.
        std::map<std::string, float> places;
        for (CLitActor* const part :
             core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
            places[(std::ranges::count(former, part) ? "a " : "b ") +
                   part->GetDisplayName().toStdString()] = part->GetWorldFrame().GetOrigin().x;
        const std::map<std::string, float> expected{{"a Copy", 0}, {"a Plate", 0}, {"a Rod", 5},
                                                    {"b Copy", 0}, {"b Plate", 7}, {"b Rod", 0}};
        EXPECT_EQ(places, expected);
    }
}

TEST_F(LitDocumentTest, siblings_of_one_identifier_each_get_what_the_document_says_of_them) {
    Save(*MakeParts(), "a.vrkXml");
    // Gives the rod the identifier of the plate. The two parts are then told apart by their
    // display names, "Plate" and "Rod", and by their order.
    QByteArray xml = Read("a.vrkXml").replace(R"(Ident="rod")", R"(Ident="plate")");
    // The selection and the view both list "plate#plate#", one entry for each of the two parts. If
    // both entries led to the first part, the second would be missing from them.
    xml.insert(xml.lastIndexOf("</DocumentVRK>"),
               R"(<Server Type="CLitList"><CLitSelection Name="S" Ident="s">plate#plate#)"
               R"(</CLitSelection><CLitView Type="1" Ident="v"><Living>plate#plate#</Living>)"
               R"(</CLitView></Server>)");
    // Adds the display name to a track, in front of an attribute that each track has. The part is
    // at x when the document opens, and the second key merely makes it a movement.
    const auto moves = [](const QByteArray& name, float x) {
        return scenario::Moves("plate", {{0, x}, {10, x + 1}})
            .replace("NetGuid", "Name=\"" + name + "\" NetGuid");
    };
    // Tracks with names go to the parts with these names: 5 and 7. A single one for "Rod" leaves
    // the plate at 0, and tracks with empty names are handed out in order.
    for (const auto& [tracks, places] :
         {std::pair(moves("Plate", 5) + moves("Rod", 7), std::pair(5, 7)),
          {moves("Rod", 7), {0, 7}},
          {moves("", 5) + moves("", 7), {5, 7}}}) {
        SCOPED_TRACE(tracks.toStdString());
        Write("a.vrkXml", xml);
        Write("a.vrkSce", scenario::File({}, tracks));
        // The second file is the one saved in the first round, so the assignment has to survive a
        // save in which the identifiers have been made distinct.
        for (const char* const name : {"a.vrkXml", "b.vrkXml"}) {
            const LitRef<CLitVornic> core = OpenDocument(At(name));
            std::vector<CLitActor*> parts;
            for (CLitActor* const part :
                 core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
                if (part->GetName().startsWith("plate")) parts.push_back(part);
            ASSERT_EQ(parts.size(), 2u);
            // The order in the list isn't relied on. After the swap the first entry is the plate,
            // as the expected pairs assume.
            if (parts[0]->GetDisplayName() != u"Plate") std::swap(parts[0], parts[1]);
            const auto getPlace = [](CLitActor* part) {
                return int(part->GetWorldFrame().GetOrigin().x);
            };
            EXPECT_EQ(std::pair(getPlace(parts[0]), getPlace(parts[1])), places);
            for (CLitActor* const part : parts) {
                EXPECT_TRUE(core->GetSelectionManager()->FindGroupByName("S")->Contains(part));
                for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
                    EXPECT_TRUE(view->m_bBuiltIn || view->StateContains(LIT_MODE_SHOWN, part));
            }
            Save(*core, "b.vrkXml");
        }
    }
}

// Three groups are called "g", and the part "q" is in the second and the third of them. A
// reference "g.q" can't be resolved by taking the first group of that name, since that one holds
// "p".
TEST_F(LitDocumentTest, parts_are_found_in_groups_that_had_the_identifier_of_another) {
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="g"><CLitActor Ident="p"/></CLitAssyGroup>)"
                             R"(<CLitAssyGroup Ident="g"><CLitActor Ident="q"/></CLitAssyGroup>)"
                             R"(<CLitAssyGroup Ident="g"><CLitActor Ident="q"/></CLitAssyGroup>)"
                             R"(<CLitCuttingPlane Ident="c"><ListActors>g.q#g.q#</ListActors>)"
                             R"(</CLitCuttingPlane>)");
    QByteArray xml = Read("a.vrkXml");
    xml.insert(xml.lastIndexOf("</DocumentVRK>"),
               R"(<Server Type="CLitList"><CLitSelection Name="S" Ident="s">g.q#g.q#)"
               R"(</CLitSelection><CLitView Type="1" Ident="v"><Living>g.q#g.q#</Living>)"
               R"(</CLitView></Server>)");
    Write("a.vrkXml", xml);
    // One track for "g.q", which fits two parts. It has to move one of them, which is counted at
    // the end, and not both or none.
    Write("a.vrkSce", scenario::File({}, scenario::Moves("g.q", {{0, 5}, {10, 6}})));
    for (const char* const name : {"a.vrkXml", "b.vrkXml"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At(name));
        const CLitCuttingPlane* plane = nullptr;
        std::vector<CLitActor*> parts;
        // Collects the plane and the three parts in one pass. The parts are recognized by an
        // identifier that begins with "g", because their groups may have been given new ones.
        for (CLitActor* const actor : core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (const auto* const found = dynamic_cast<CLitCuttingPlane*>(actor))
                plane = found;
            else if (actor->GetIdent().startsWith(u'g'))
                parts.push_back(actor);
        ASSERT_EQ(parts.size(), 3u);
        ASSERT_TRUE(plane);
        int moved = 0;
        for (CLitActor* const part : parts) {
            SCOPED_TRACE(part->GetIdent().toStdString());
            const bool isNamed = part->GetName() == u"q";
            moved += part->GetWorldFrame().GetOrigin().x == 5;
            // The list of the plane, the selection and the view use the same kind of reference.
            // Each has to contain both parts named "q" and must not contain the one named "p".
            EXPECT_EQ(plane->ContainsActor(part), isNamed);
            EXPECT_EQ(core->GetSelectionManager()->FindGroupByName("S")->Contains(part), isNamed);
            for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
                EXPECT_TRUE(view->m_bBuiltIn ||
                            view->StateContains(LIT_MODE_SHOWN, part) == isNamed);
        }
        EXPECT_EQ(moved, 1);
        Save(*core, "b.vrkXml");
    }
}

TEST_F(LitDocumentTest, a_renamed_part_keeps_its_animation_beside_a_sibling_of_its_former_name) {
    Save(*MakeParts(), "a.vrkXml");
    // The rod gets an identifier of the form that the program gives to a sibling with a repeated
    // name, although no part named "plate" had to be renamed in this file.
    Write("a.vrkXml", Read("a.vrkXml").replace(R"(Ident="rod")", R"(Ident="plate~3")"));
    const auto moves = [](const QByteArray& identifier, float x) {
        return scenario::Moves(identifier, {{0, x}, {10, x + 1}})
            .replace("NetGuid", "Name=\"Rod\" NetGuid");
    };
    // Both tracks carry the name "Rod", but their identifiers differ. The first belongs to the
    // plate by its identifier and to the rod by its name, and the identifier has to decide: 5 for
    // the plate, 7 for the other.
    Write("a.vrkSce", scenario::File({}, moves("plate", 5) + moves("plate~3", 7)));
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(Part(*core, "plate")->GetWorldFrame().GetOrigin().x, 5);
    EXPECT_EQ(Part(*core, "plate~3")->GetWorldFrame().GetOrigin().x, 7);
}

TEST_F(LitDocumentTest, a_chain_of_documents_is_cut_off) {
    // Forty documents, each of which names the next one. There is no circle in this, so what stops
    // the opening is the depth and not a document that occurs twice.
    for (int i = 0; i < 40; ++i)
        WriteObjects(QByteArray::number(i) + ".vrkXml",
                     R"(<CLitAssyGroup Ident="g" IsInstanceOf=")" + QByteArray::number(i + 1) +
                         R"(.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("0.vrkXml"));
    ExpectError(*core, R"(0.vrkXml" was opened only in part)");
    // The first levels have to be there in spite of the error; the chain is shortened and not
    // rejected as a whole.
    EXPECT_TRUE(core->GetSceneManager()->FindNodeByPath("g.g.g"));
}

TEST_F(LitDocumentTest, a_large_package_is_read_while_it_is_unpacked) {
    // 200 parts with 3000 corners each give 600,000 corners, enough for reading and unpacking to
    // overlap.
    constexpr int PARTS = 200, CORNERS = 3000;
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    // The generator has its default seed, so each run makes the same corners. Their random places
    // compress badly, which keeps the package large.
    std::mt19937 random;
    for (int i = 0; i < PARTS; ++i) {
        const auto part = AddPart(*core, *core->GetSceneManager()->GetAssyRoot(),
                                  QStringLiteral("p%1").arg(i), "Part", 0);
        std::vector<sglVec3f> corners;
        // The height of a part is its number in the loop. After damage to the file HeightOf can
        // therefore tell for a single part whether it has come back.
        while (corners.size() < CORNERS)
            corners.push_back({float(random() % 999), float(random() % 999), float(i)});
        const auto geode = LitCopyGeode(*part->GetGeometryGeode());
        geode->removeGeometry(geode->getGeometry(0));
        geode->addGeometry(test::MakeTriangles(corners).get());
        part->SetGeode(geode.get());
    }
    TakeInEverything(*core);
    // With the password the first answer is wrong, so the reading starts once in vain and has to
    // begin again. The empty password is the case without a lock.
    for (const char* password : {"open sesame", ""}) {
        Save(*core, "a.vrk", password);
        ScriptedPrompts user;
        user.passwords = {"wrong", password};
        const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
        EXPECT_EQ(ErrorsOf(*again), "");
        // Allows a difference of 0.02, as corners may be stored with less precision than they have
        // in memory.
        ExpectSameDocument(*core, *again, 0.02f);
    }

    // What stands before a damaged place is kept.
    QByteArray package = Read("a.vrk");
    // A small package might be read completely before the damage matters, so the test insists on
    // more than a mebibyte.
    ASSERT_GT(package.size(), 1 << 20);
    // Overwrites 1000 bytes at three quarters with as many others, so neither the length nor the
    // directory at the end changes. Part 50 lies well before that place and is expected, the last
    // part behind it is not.
    Write("a.vrk", package.replace(package.size() * 3 / 4, 1000, QByteArray(1000, 'x')));
    const LitRef<CLitVornic> damaged = OpenDocument(At("a.vrk"));
    ExpectError(*damaged, R"(a.vrk" is damaged)");
    EXPECT_EQ(HeightOf(*damaged, "p50"), 50);
    EXPECT_EQ(HeightOf(*damaged, "p199"), -1);
}

TEST_F(LitDocumentTest, bombs_are_refused) {
    // The directory of the archive says how large the XML becomes.
    Save(*MakeParts(), "a.vrk");
    QByteArray package = Read("a.vrk");
    // In a ZIP archive the central directory entry begins with the signature PK 1 2, and the size
    // after unpacking follows 24 bytes from there, in four bytes with the lowest first. The value
    // written here claims almost 4 GiB.
    constexpr int SIZE_OFFSET = 24;
    Write("a.vrk", package.replace(package.indexOf("PK\1\2") + SIZE_OFFSET, 4, "\xf0\xff\xff\xff"));
    ExpectError(*OpenDocument(At("a.vrk")), R"(a.vrk" can't be opened)");

    // The definitions are to be read from a device that never ends. No message is checked: the
    // test passes when the call returns, which reading up to the end of the file would not.
    Write("b.vrkXml", R"(<DocumentVRK><Server Type="PropertyDefinitions" FileName="/dev/zero"/>)"
                      "</DocumentVRK>");
    OpenDocument(At("b.vrkXml"));
}

TEST_F(LitDocumentTest, a_package_takes_along_only_what_is_the_documents_own) {
    QDir(m_folder.path()).mkpath("mail/.hidden");
    for (const char* name : {"secret.txt", "mail/own.txt", "mail/.hidden/key.txt"})
        Write(name, "text");
    // A symbolic link inside the folder of the document that leads out of it. Judged by its path
    // it would belong to the document, judged by its target it doesn't.
    QFile::link(At("secret.txt"), At("mail/link.txt"));
    // The reference as it stands in the document and the file expected in the package. A name
    // below the document's folder is packed; one outside it, behind a symbolic link or in a hidden
    // folder is not.
    const struct {
        QString reference;
        const char* packed;
    } cases[] = {{"own.txt", "own.txt"}, {At("mail/own.txt"), "own.txt"},
                 {At("secret.txt"), ""}, {"../secret.txt", ""},
                 {"link.txt", ""},       {".hidden/key.txt", ""}};
    for (const auto& [reference, packed] : cases) {
        SCOPED_TRACE(reference.toStdString());
        const LitRef<CLitVornic> stranger = MakeParts();
        // A placeholder is saved and then replaced in the XML, so the reference is one that came
        // with the file. A link set in the open document could count as made by the user.
        Link(*Part(*stranger, "rod"), "what the stranger wants");
        Save(*stranger, "mail/a.vrkXml");
        Write("mail/a.vrkXml",
              Read("mail/a.vrkXml").replace("what the stranger wants", reference.toUtf8()));
        ScriptedPrompts user;
        user.answers = {PromptAnswer::No};
        Save(*OpenDocument(At("mail/a.vrkXml")), "b.vrk");
        EXPECT_EQ(ListResources("b.vrk"), packed);
        // What belongs to the document is packed without a question. For the rest the user is
        // asked once and says no.
        EXPECT_EQ(user.texts.size(), *packed ? 0 : 1);
    }
}

TEST_F(LitDocumentTest, a_picture_that_the_user_leaves_out_stays_out_when_its_file_is_gone) {
    Save(*MakeParts(), "a.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    const QTemporaryDir elsewhere;
    const QString photo = elsewhere.filePath("photo.png");
    ASSERT_TRUE(QImage(2, 2, QImage::Format_RGB32).save(photo));
    Paint(*Part(*core, "rod"), photo);
    // Loads the picture, so its pixels are in memory when the file is deleted. The second save
    // could pack it from there, but the user has declined this picture already.
    ASSERT_TRUE(core->GetTextureManager()->GetImage(photo));
    ScriptedPrompts user;
    user.answers = {PromptAnswer::No};
    for (const char* const name : {"b.vrk", "c.vrk"}) {
        Save(*core, name);
        EXPECT_FALSE(CLitVRKReader::ListContents(At(name)).contains("photo.png")) << name;
        QFile::remove(photo);
    }
    // One question for two saves: the answer holds for the document and isn't asked for again when
    // the file has gone.
    EXPECT_EQ(user.texts.size(), 1);
}

TEST_F(LitDocumentTest, a_package_takes_along_what_lies_in_data_paths) {
    QDir(m_folder.path()).mkpath("library");
    Write("library/own.txt", "text");
    // The folder is registered as one of the user's data paths, so what lies in it may be packed
    // unasked, although it isn't beside the document. The setting is global and is reset by the
    // guard.
    GetDataPathSet().SetExtraFolders({At("library")});
    const auto reset = qScopeGuard([] { GetDataPathSet().SetExtraFolders({}); });
    const LitRef<CLitVornic> core = MakeParts();
    Link(*Part(*core, "rod"), "own.txt");
    Save(*core, "a.vrk");
    EXPECT_EQ(ListResources("a.vrk"), "own.txt");
}

TEST_F(LitDocumentTest, an_accuracy_that_suits_no_part_is_refused_once) {
    const LitRef<CLitVornic> core = MakeParts();
    core->GetIOManager()->SetIOReduceAccuracy(true);
    for (const char* const name : {"a.vrk", "a.vrkXml"}) {
        // Set again for each format, since the save that refuses the value may change it. After
        // the first save neither the same document nor one opened from its file may raise the
        // question again.
        core->GetIOManager()->SetIOReduceAccuracyValue(50);
        ScriptedPrompts user;
        Save(*core, name);
        EXPECT_EQ(user.texts.size(), 1);
        Save(*core, name);
        Save(*OpenDocument(At(name)), "b.vrk");
        EXPECT_EQ(user.texts.size(), 1) << user.texts.join(u'|').toStdString();
    }
}

TEST_F(LitDocumentTest, reduced_accuracy_rounds_geometry_once) {
    const LitRef<CLitVornic> core = MakeParts();
    // Two triangles of very different size, 100 and 1, so that an accuracy that depends on the
    // extent of a part would differ between them.
    for (const auto& [name, size] : {std::pair{"rod", 100.0f}, {"plate", 1.0f}}) {
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(test::MakeTriangles({{0, 0, 0}, {size, 0, 0}, {0, size, 0}}).get());
        geode->setUserData(sglMake<CLitUserData>().get());
        Part(*core, name)->SetGeode(geode.get());
    }
    core->GetIOManager()->SetIOReduceAccuracy(true);
    Save(*core, "a.vrk");
    const LitRef<CLitVornic> once = OpenDocument(At("a.vrk"));
    CLitFrame moved;
    // Moves the parts to odd places. If the second reduction started from positions in the scene
    // instead of from the local corners, these offsets would make it round differently.
    moved.SetOrigin({0.03f, 7.04f, 0.05f});
    for (const char* const name : {"rod", "plate"})
        Part(*once, name)->SetLocalFrame(moved);
    // Saved in between with the reduction turned off, then turned on again in the next document.
    // The corners that are already rounded have to pass through both saves unchanged.
    once->GetIOManager()->SetIOReduceAccuracy(false);
    Save(*once, "b.vrk");
    const LitRef<CLitVornic> kept = OpenDocument(At("b.vrk"));
    kept->GetIOManager()->SetIOReduceAccuracy(true);
    Save(*kept, "c.vrk");
    const LitRef<CLitVornic> twice = OpenDocument(At("c.vrk"));
    for (const char* const name : {"rod", "plate"}) {
        const auto list = [&](const CLitVornic& document) {
            const CLitActor& part = *Part(document, name);
            return same::ListCorners(dynamic_cast<const sglGeoSet&>(*part.GetDrawables()[0]));
        };
        // Rounding has to change the corners at first, or the comparison below would hold without
        // having tested anything. The second reduction then has to return exactly the same ones.
        EXPECT_NE(list(*once), list(*core)) << name;
        EXPECT_EQ(list(*twice), list(*once)) << name;
    }
}

TEST_F(LitDocumentTest, a_new_document_has_the_same_accuracy_in_any_unit) {
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    const CLitUnit before = defaults.GetLengthUnit();
    const auto reset = qScopeGuard([&] { defaults.SetLengthUnit(before); });
    CLitUnit metres = before;
    metres.m_nRange = CLitUnit::LIT_UNIT_METER;
    defaults.SetLengthUnit(metres);
    // The value is given in the unit of the document: 0.0001 metres, a tenth of a millimetre.
    // Without the conversion a document in metres would get a number meant for another unit.
    EXPECT_FLOAT_EQ(MakeParts()->GetIOManager()->GetIOReduceAccuracyValue(), 1e-4f);
}

TEST_F(LitDocumentTest, a_package_takes_along_what_the_program_makes_for_a_loose_document) {
    Save(*MakeParts(), "a.vrkXml");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    // The file lies in the work folder of the open document and not beside it. It was made for the
    // document, so it has to be packed without a question.
    QFile made(core->GetWorkFolder() + "/made.txt");
    ASSERT_TRUE(made.open(QFile::WriteOnly));
    made.close();
    Link(*Part(*core, "rod"), made.fileName());
    ScriptedPrompts user;
    Save(*core, "b.vrk");
    EXPECT_EQ(ListResources("b.vrk"), "made.txt");
    EXPECT_EQ(user.texts, QStringList());
}

TEST_F(LitDocumentTest, a_file_that_is_chosen_again_replaces_what_a_package_brought_of_it) {
    const QString note = At("note.txt");
    // Reads the note by way of the document, which decides whether the packed copy or the file on
    // disk counts. A file that can't be opened gives an empty text.
    const auto readNote = [&](const CLitVornic& core) {
        QFile file(core.GetIOManager()->FindResourceFile(note));
        return file.open(QFile::ReadOnly) ? file.readAll().toStdString() : "";
    };
    Write("note.txt", "former");
    const LitRef<CLitVornic> core = MakeParts();
    Link(*Part(*core, "rod"), note);
    Save(*core, "a.vrk");
    Write("note.txt", "corrected");

    const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
    // The document goes on using the copy that its package brought, although the file has been
    // corrected. This is the state that choosing the file again has to overcome.
    EXPECT_EQ(readNote(*again), "former");
    // Both calls belong to choosing a file: one makes the document use the file on disk, the other
    // records that the user picked it, so the save needn't ask.
    again->GetIOManager()->SetChosenFile(note);
    again->GetIOManager()->GetFileOrigins().AddChosen(note);
    Save(*again, "b.vrk");
    // Deleted before the check, so the text can come from the new package alone.
    QFile::remove(note);
    EXPECT_EQ(readNote(*OpenDocument(At("b.vrk"))), "corrected");
}

TEST_F(LitDocumentTest, documents_inside_others_keep_their_own_files_of_the_same_name) {
    // Five documents with files of the same names. The content of each file is the name of its
    // folder, empty for the outermost document, so the text read later says whose file was found.
    for (const char* folder : {"", "Pump", "Motor", "Case", "copy"}) {
        QDir(m_folder.path()).mkpath(folder);
        const LitRef<CLitVornic> core = MakeParts();
        const std::string path = *folder ? folder + std::string("/") : "";
        // One of them comes as a package.
        const bool isPacked = path == "Case/";
        const QString place = isPacked ? At("Case/") : QString();
        // The document in the Case folder refers to its files by full paths, because it is saved
        // as a package and its files are taken in; the others use bare names.
        Link(*Part(*core, "rod"), place + "own.txt");
        Write((path + "own.txt").c_str(), folder);
        // Its geometry names another one.
        Paint(*Part(*core, "rod"), place + "skin.png");
        Write((path + "skin.png").c_str(), folder);
        Save(*core, (path + (isPacked ? "a.vrk" : "a.vrkXml")).c_str());
    }
    // One of the references uses backslashes as Windows does, the others slashes. All have to be
    // resolved relative to the outer document.
    Write("a.vrkXml",
          Read("a.vrkXml")
              .replace("</CLitAssyRoot>",
                       R"(<CLitAssyGroup Ident="p" IsInstanceOf="Pump\\a.vrkXml"/>)"
                       R"(<CLitAssyGroup Ident="m" IsInstanceOf="Motor/a.vrkXml"/>)"
                       R"(<CLitAssyGroup Ident="c" IsInstanceOf="Case/a.vrk"/></CLitAssyRoot>)"));
    // For each of four parts it reads the linked text and then the file named by the texture, each
    // followed by a comma. The outer document's files are empty, hence the two commas at the start
    // of the expected text.
    const auto readLinks = [](const CLitVornic& core) {
        std::string texts;
        for (const char* part : {"rod", "p.rod", "m.rod", "c.rod"}) {
            const LitRef<CLitProperty> property = Part(core, part)->GetPropertyById(IdOf(u"Link"));
            const auto& link = dynamic_cast<const CLitProp<CLitLink>&>(*property);
            const std::string& skin =
                FindMaterial(*Part(core, part)->GetDrawables()[0])->textureLayers[0].name;
            for (const QString& name : {link.GetValue().m_strValue, QString::fromStdString(skin)}) {
                QFile file(core.GetIOManager()->FindResourceFile(name));
                EXPECT_TRUE(file.open(QFile::ReadOnly)) << part << ' ' << name.toStdString();
                texts += file.readAll().toStdString() + ',';
            }
        }
        return texts;
    };
    // From one to the next, each of which has to bring them along. In the last folder another
    // document has a file of that name.
    for (const char* name : {"a.vrkXml", "b.vrk", "copy/b.vrkXml", "c.vrkProj"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At(name));
        EXPECT_EQ(readLinks(*core), ",,Pump,Pump,Motor,Motor,Case,Case,");
        // Each round saves under the name that the next one opens: loose, package, loose in
        // another folder, project, package. A file that was lost or mixed up on one step is missed
        // at the next.
        const std::string next = std::string(name) == "a.vrkXml"        ? "b.vrk"
                                 : std::string(name) == "b.vrk"         ? "copy/b.vrkXml"
                                 : std::string(name) == "copy/b.vrkXml" ? "c.vrkProj"
                                                                        : "d.vrk";
        Save(*core, next.c_str());
        // What has been saved along is the document's own: nobody is asked.
        Save(*core, "again.vrk");
        EXPECT_EQ(ErrorsOf(*core), "");
    }
    // The folder had files of these names before the document was saved there. They belong to
    // another document and have to be unchanged, so the newcomers need other names.
    EXPECT_EQ(Read("copy/own.txt") + Read("copy/skin.png"), "copycopy");
}

// The links are set with full paths, as a file dialog gives them. After the save and the renaming
// of the folder these paths no longer exist, so the files are found just when their place relative
// to the document was kept.
TEST_F(LitDocumentTest, files_below_a_document_are_moved_with_it) {
    QDir(m_folder.path()).mkpath("mine/pictures");
    Write("mine/pictures/a.txt", "text");
    Write("mine/pictures/skin.png", "skin");
    Save(*MakeParts(), "mine/a.vrkXml");
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    // As they are chosen or dropped.
    Link(*Part(*core, "rod"), At("mine/pictures/a.txt"));
    Paint(*Part(*core, "rod"), At("mine/pictures/skin.png"));
    Save(*core, "mine/a.vrkXml");
    ASSERT_TRUE(QDir(m_folder.path()).rename("mine", "yours"));

    const LitRef<CLitVornic> moved = OpenDocument(At("yours/a.vrkXml"));
    const CLitActor& rod = *Part(*moved, "rod");
    const LitRef<CLitProperty> link = rod.GetPropertyById(IdOf(u"Link"));
    const QString text = dynamic_cast<const CLitProp<CLitLink>&>(*link).GetValue().m_strValue;
    const std::string& skin = FindMaterial(*rod.GetDrawables()[0])->textureLayers[0].name;
    const CLitIOManager& io = *moved->GetIOManager();
    EXPECT_EQ(io.FindResourceFile(text), At("yours/pictures/a.txt"));
    EXPECT_EQ(io.FindResourceFile(QString::fromStdString(skin)), At("yours/pictures/skin.png"));
}

TEST_F(LitDocumentTest, a_copy_elsewhere_says_what_it_lacks_and_shows_nothing_else_instead) {
    for (const char* folder : {"Motor", "far"})
        QDir(m_folder.path()).mkpath(folder);
    const LitRef<CLitVornic> made = MakeParts();
    // The outer document names a picture that isn't there, while the sub-assembly has one of the
    // same name. The part of the outer one has to stay without a picture and may not borrow that
    // of the other.
    Paint(*Part(*made, "rod"), "skin.png");
    Write("Motor/skin.png", "Motor");
    Save(*made, "Motor/a.vrkXml");
    Save(*made, "a.vrkXml");
    Write("a.vrkXml",
          Read("a.vrkXml")
              .replace("</CLitAssyRoot>", R"(<CLitAssyGroup Ident="m" )"
                                          R"(IsInstanceOf="Motor/a.vrkXml"/></CLitAssyRoot>)"));
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetDataPathResolveRelativePath(true);
    const auto restore = qScopeGuard([&] { preferences.SetDataPathResolveRelativePath(false); });
    for (const char* name : {"far/b.vrkXml", "far/b.vrk"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        Save(*core, name);
        ExpectError(*core, "skin.png");
        // In the loose format the sub-assembly remains a file that the copy refers to, and the
        // message mentions it. A package holds the sub-assembly itself, so it isn't mentioned
        // there.
        EXPECT_EQ(ErrorsOf(*core).find("Motor/a.vrkXml") != std::string::npos,
                  QString(name).endsWith("Xml"));
        const LitRef<CLitVornic> copy = OpenDocument(At(name));
        const auto isFound = [&](const char* part) {
            return !copy->GetIOManager()
                        ->FindResourceFile(QString::fromStdString(
                            FindMaterial(*Part(*copy, part)->GetDrawables()[0])
                                ->textureLayers[0]
                                .name))
                        .isEmpty();
        };
        // The copy still lacks what was missing before, while the rod of the sub-assembly still
        // finds its own picture.
        EXPECT_FALSE(isFound("rod"));
        EXPECT_TRUE(isFound("m.rod"));
    }
}

TEST_F(LitDocumentTest, a_package_that_leads_to_itself_is_not_packed_into_itself) {
    Save(*MakeParts(), "a.vrk");
    LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    Link(*Part(*core, "rod"), At("a.vrk"));
    Save(*core, "a.vrk");
    // A mail program gives it another name.
    ASSERT_TRUE(QFile::rename(At("a.vrk"), At("a (1).vrk")));
    for (int i = 0; i < 2; ++i) {
        core = OpenDocument(At("a (1).vrk"));
        EXPECT_FALSE(CLitVRKReader::ListContents(At("a (1).vrk")).contains("a.vrk"));
        // The link to the former name is recognized as one to the document itself and leads to the
        // file under its present name. In the second round the document has been saved under that
        // name as well.
        EXPECT_EQ(core->GetIOManager()->FindResourceFile(At("a.vrk")), At("a (1).vrk"));
        Save(*core, "a (1).vrk");
    }
}

/// The chapters of a handbook and its contents, each with a part for each, which leads there.
class LitHandbookTest : public LitDocumentTest {
protected:
    // Each name serves both as a file without its extension and as a part inside each handbook
    // document, and the part of a name links to the file of that name.
    static constexpr std::array NAMES{"contents", "a", "b", "c", "d"};

    /// Users need more than a second for each: no two are the same.
    void Save(const CLitVornic& core, const char* name, const char* password = "") {
        // Hides the method of the base class; it isn't virtual, so helpers defined there don't
        // come through here. It prepares the entry of the version history before the save and
        // gives it a date of its own, one minute later for each save in the test.
        CLitVersionHistoryList& history = *core.GetIOManager()->GetVersionHistory();
        history.m_pending = LitMake<CLitVersionHistory>();
        // The save number continues the counter stored in the document. Number and date together
        // make each save recognizable, which the comparison of two files of one document depends
        // on.
        history.m_pending->SetAutoSaveNumber(++history.m_nSaveCounter);
        history.m_pending->SetDateTime(QDateTime({2027, 1, 1}, {}).addSecs(60 * ++m_nSaves));
        LitDocumentTest::Save(core, name, password);
    }
    /// The user saves one once more, and chooses the others as they are now.
    void SaveChapter(const QString& name, const std::vector<QString>& others) {
        // Opens the chapter if it exists and builds it with one part for each name if not. Former
        // links and states therefore remain, and a call with no others means that the chapter is
        // just saved once more.
        const QString file = name + ".vrk";
        const bool isThere = QFileInfo::exists(At(file));
        const LitRef<CLitVornic> core = isThere ? OpenDocument(At(file)) : MakeDocument();
        if (!isThere) {
            core->GetSceneManager()->CreateScene();
            for (const char* const part : NAMES)
                AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), part, part, 1);
            TakeInEverything(*core);
        }
        // The counter also rises in Save, so the numbers have gaps: a first chapter gets the state
        // "a1", its save counts 2, and the next chapter begins at 3. States are unique within a
        // test for this reason.
        const QString state = QStringLiteral("%1%2").arg(name).arg(++m_nSaves);
        // States pile up in a file, since none is removed. Finding an old one proves nothing about
        // age, so tests look for the latest state, or for the absence of a later one.
        AddGroup(*core, *core->GetSceneManager()->GetAssyRoot(), state, state);
        m_states[name] = state;
        // Leaves out the chapter itself and the files that don't exist yet, so the order in which
        // chapters are first saved decides which links they get.
        for (const QString& other : others)
            if (other != name && QFileInfo::exists(At(other + ".vrk")))
                Choose(*core, CLitIO::GetFileName(other), At(other + ".vrk"));
        Save(*core, file.toUtf8());
    }
    /// Each leads to the next one. The first, the handbook, holds the last one as a colleague has
    /// changed it; the author's own file of that is as it was before.
    void TakeBackChanged(const std::vector<QString>& chapters) {
        // For the chapters a, b and c it saves c, then b with a link to c, then a with a link to
        // b. Later m_states holds the colleague's state of the last one, which only the handbook
        // contains.
        const QString last = chapters.back(), file = last + ".vrk", handbook = chapters[0] + ".vrk";
        SaveChapter(last, {});
        for (std::size_t i = chapters.size() - 1; i > 0; --i)
            SaveChapter(chapters[i - 1], {chapters[i]});
        // Keeps the bytes of the last chapter, lets a colleague save it again and has the handbook
        // take that in. Writing the bytes back then leaves the author with the older file.
        const QByteArray former = Read(file);
        SaveChapter(last, {});
        Save(*OpenDocument(At(handbook)), handbook.toUtf8());
        Write(file, former);
    }
    /// Only the first save and the last one stay in the history.
    void SaveCleaned(const QString& name) {
        SaveChapter(name, {});
        const LitRef<CLitVornic> core = OpenDocument(At(name + ".vrk"));
        CLitVersionHistoryList& history = *core->GetIOManager()->GetVersionHistory();
        const auto note = LitMake<CLitVersionHistory>("1.0.1", history.m_nSaveCounter++, "cleaned",
                                                      QDateTime(), QString(), QString());
        // The saves have to be marked before the list is cut, as the note is made from the entries
        // that are about to go. It is what later tells that the removed saves once belonged to
        // this document.
        note->m_cleaned = LitMarkSaves(history);
        history.m_entries = {history.m_entries.front(), history.m_entries.back(), note};
        Save(*core, (name + ".vrk").toUtf8());
    }
    // Does what a choice in a dialog amounts to: it sets the link, has the document use the file
    // on disk and not a packed copy, and records the file as chosen so that no question follows.
    static void Choose(const CLitVornic& core, const QString& part, const QString& file) {
        Link(*Part(core, part.toUtf8()), file);
        core.GetIOManager()->SetChosenFile(file);
        core.GetIOManager()->GetFileOrigins().AddChosen(file);
    }
    // In the first round a chapter links just to those saved before it: "contents" to none, "a" to
    // one, and "d" to four. From the second round on each links to the other four, so tests of
    // mutual links use at least two.
    void SaveAll(int rounds) {
        for (int i = 0; i < rounds; ++i)
            for (const char* const name : NAMES)
                SaveChapter(name, {NAMES.begin(), NAMES.end()});
    }
    /// To somebody who has nothing else of it.
    void Send(const QString& name, const QString& target) {
        // Moves one package away and deletes the remaining handbook files at the top level, so
        // whatever a link finds afterwards has to come out of the package. Files in subfolders are
        // left for the test to remove.
        QDir(m_folder.path()).mkdir("mail");
        ASSERT_TRUE(QFile::rename(At(name + ".vrk"), At(target)));
        for (const char* const other : NAMES)
            QFile::remove(At(other + QStringLiteral(".vrk")));
    }
    static LitRef<CLitVornic> OpenLocked(const QString& path) {
        const LitRef<CLitVornic> core = MakeDocument();
        // Knows the password "gear" in advance, so no question is asked. The path is announced by
        // KeepWorkFolder before the model is opened, and the scene is updated afterwards, as parts
        // can't be found before that.
        core->GetIOManager()->AddKnownPassword("gear");
        core->GetIOManager()->KeepWorkFolder(path);
        core->GetIOManager()->OpenModel(path);
        core->GetSceneManager()->UpdateScene();
        return core;
    }
    // Gives the file that the document would use for the link of a part. For a packed chapter this
    // is a file unpacked by the document, so tests open it while that document is still there.
    static QString Follow(const CLitVornic& core, const QString& name) {
        return core.GetIOManager()->FindResourceFile(
            Part(core, name.toUtf8())->GetLink().m_strValue);
    }
    static bool HasState(const CLitVornic& core, const QString& state) {
        return core.GetSceneManager()->FindNodeByPath(state);
    }
    /// Each leads to the states that were packed last, and these do so, too.
    void ExpectLinks(const QString& path, const QString& name, int depth = 2) {
        // Opens a document, checks its latest state and goes on with its four links until the
        // depth is used up. With the depth 2 this opens 1 + 4 + 16 = 21 documents, with 3 it is
        // 85.
        const LitRef<CLitVornic> core = OpenDocument(path);
        ASSERT_TRUE(HasState(*core, m_states[name]))
            << name.toStdString() << ' ' << depth << ' ' << path.toStdString();
        for (const char* const other : NAMES)
            if (depth > 0 && other != name) ExpectLinks(Follow(*core, other), other, depth - 1);
    }

    // The latest state of each chapter under the name passed to SaveChapter, including a folder if
    // there was one. Asking for an unknown name inserts an empty one.
    std::map<QString, QString> m_states;
    // Shared by the names of the states and the dates of the saves, so it has to grow with each of
    // them.
    int m_nSaves = 0;
};

TEST_F(LitHandbookTest, a_handbook_takes_along_the_chapters_that_lie_where_it_is_saved) {
    SaveChapter("a", {});
    SaveChapter("contents", {"a"});
    Send("contents", "mail/contents.vrk");
    QDir(m_folder.path()).mkdir("work");
    const LitRef<CLitVornic> handbook = OpenDocument(At("mail/contents.vrk"));
    const LitRef<CLitVornic> chapter = OpenDocument(Follow(*handbook, "a"));
    AddGroup(*chapter, *chapter->GetSceneManager()->GetAssyRoot(), "changed", "changed");
    // The changed chapter is saved in the folder into which the handbook goes next. It lies beside
    // the new handbook and is newer than the packed one, so the save has to take it.
    Save(*chapter, "work/a.vrk");
    Save(*handbook, "work/contents.vrk");
    // Removes the loose chapter, so that the last check can be met by the packed one alone.
    QFile::remove(At("work/a.vrk"));
    EXPECT_TRUE(
        HasState(*OpenDocument(Follow(*OpenDocument(At("work/contents.vrk")), "a")), "changed"));
}

TEST_F(LitHandbookTest, chapters_that_lead_to_each_other_are_in_each_package_once) {
    SaveAll(2);
    // The size after two rounds, when each chapter links to each other one. Packages that held
    // each other would grow with each further round, so two more may add a quarter at most.
    const qint64 size = QFileInfo(At("d.vrk")).size();
    SaveAll(2);
    EXPECT_LT(QFileInfo(At("d.vrk")).size(), size + size / 4);
    Save(*OpenDocument(At("d.vrk")), "d.vrkXml");
    // Saving loosely puts the packed chapters beside the document. Those that are there already
    // count as the same, so there are no second copies with a number in the name.
    EXPECT_EQ(QDir(m_folder.path()).entryList({"*_1.*"}).join(u' ').toStdString(), "");

    // The name that a mail program or a browser gives to a second download. Links to the former
    // name have to lead to this file nevertheless.
    Send("d", "mail/d (1).vrk");
    ExpectLinks(At("mail/d (1).vrk"), "d", 3);
    const LitRef<CLitVornic> sent = OpenDocument(At("mail/d (1).vrk"));
    for (const char* const folder : {"loose", "sent"})
        QDir(m_folder.path()).mkdir(folder);
    // Takes one of the unpacked chapters and saves it as a document of its own. It has to bring
    // the others along, which until then lay in the package around it.
    Save(*OpenDocument(Follow(*sent, "a")), "sent/a.vrk");
    ExpectLinks(At("sent/a.vrk"), "a");
    EXPECT_LT(QFileInfo(At("sent/a.vrk")).size(), size + size / 4);
    Save(*sent, "mail/d (1).vrk");
    ExpectLinks(At("mail/d (1).vrk"), "d");
    EXPECT_LT(QFileInfo(At("mail/d (1).vrk")).size(), size + size / 4);
    Save(*sent, "loose/d.vrkXml");
    ExpectLinks(At("loose/d.vrkXml"), "d");
}

TEST_F(LitHandbookTest, chapters_come_back_from_the_package_when_their_files_are_gone) {
    SaveAll(2);
    Send("d", "mail/d.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("mail/d.vrk"));
    const QString chapter = Follow(*core, "a");
    // Confirms that the link leads to an unpacked copy and not to a file of the user, as that is
    // what the loop goes on to delete.
    ASSERT_TRUE(LitIsPassingFile(chapter));
    for (int i = 0; i < 2; ++i) {
        // Deletes the unpacked chapters while the document is open. The save has to get them from
        // the package again, and the second round does so from the package that the first has
        // written.
        QDir(QFileInfo(chapter).path()).removeRecursively();
        Save(*core, "mail/d.vrk");
        EXPECT_EQ(ErrorsOf(*core), "");
        ExpectLinks(At("mail/d.vrk"), "d");
    }
}

TEST_F(LitHandbookTest, a_page_that_comes_back_leads_to_the_chapters_that_are_there) {
    SaveChapter("a", {});
    SaveChapter("b", {});
    SaveChapter("contents", {"a", "b"});
    // On another computer.
    Send("contents", "mail/contents.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("mail/contents.vrk"));
    QDir(m_folder.path()).mkdir("home");
    for (const char* const name : {"a", "b"})
        ASSERT_TRUE(QFile::copy(Follow(*core, name), At(QStringLiteral("home/%1.vrk").arg(name))));
    // The chapter "a" is saved again in the folder where the page is going to be, so there it is
    // newer than the packed one.
    Save(*OpenDocument(At("home/a.vrk")), "home/a.vrk");
    // The chapter "b" is changed where it was unpacked, so here the packed one is newer than the
    // file in the target folder.
    const LitRef<CLitVornic> changed = OpenDocument(Follow(*core, "b"));
    ASSERT_TRUE(changed->GetIOManager()->SaveByExtension({}, Follow(*core, "b"), {}));
    Save(*core, "home/contents.vrkXml");
    const LitRef<CLitVornic> page = OpenDocument(At("home/contents.vrkXml"));
    EXPECT_EQ(Follow(*page, "a").toStdString(), At("home/a.vrk").toStdString());
    // For "a" the page uses the file that is there. For "b" the changed one has to be kept as
    // well, and as the name is taken it becomes b_1.vrk and the user is told.
    EXPECT_EQ(Follow(*page, "b").toStdString(), At("home/b_1.vrk").toStdString());
    EXPECT_NE(ErrorsOf(*core).find("beside it:  b_1.vrk"), std::string::npos) << ErrorsOf(*core);
}

TEST_F(LitHandbookTest, who_saves_a_package_over_its_loose_files_goes_on_with_the_chapters_there) {
    const ScriptedPrompts user;
    // Each row gives the package that is saved and the name of the folder at the time of the last
    // save. In the third the package lies in the folder of the loose document itself.
    for (const auto& [package, moved] : {std::pair{"sent.vrk", "manual"},
                                         {"sent.vrk", "moved"},
                                         {"manual/book/contents.vrk", "manual"}}) {
        SCOPED_TRACE(std::string(package) + ' ' + moved);
        for (const char* const folder : {"manual/book", "manual/chapters"})
            QDir(m_folder.path()).mkpath(folder);
        SaveChapter("manual/book/a", {});
        SaveChapter("manual/chapters/b", {});
        SaveChapter("manual/book/contents", {"manual/book/a", "manual/chapters/b"});
        // Goes from a package to loose files and back to a package. The package therefore knows
        // where its chapters were, relative to the loose document.
        Save(*OpenDocument(At("manual/book/contents.vrk")), "manual/book/contents.vrkXml");
        Save(*OpenDocument(At("manual/book/contents.vrkXml")), package);
        const LitRef<CLitVornic> core = OpenDocument(At(package));
        const QString folder = moved + QString("/"), book = folder + "book/contents.vrkXml";
        ASSERT_TRUE(folder == "manual/" || QDir(m_folder.path()).rename("manual", moved));
        Save(*core, book.toUtf8());
        // Afterwards the open document belongs to the loose file, as it does when a user chooses a
        // new name. Its links are then resolved from there.
        core->SetDocumentPath(At(book));
        // The chapter lies in the folder beside the book. It is found there, so no second copy may
        // be put next to the document.
        EXPECT_FALSE(QFile::exists(At(folder + "book/b.vrk")));
        for (const char* const name : {"book/a", "chapters/b"}) {
            // Made anew.
            const QString chapter = folder + name;
            // Deleted and saved from nothing, so the file in this place is another document with
            // the same name. Both the open document and one opened anew have to go to it.
            QFile::remove(At(chapter + ".vrk"));
            SaveChapter(chapter, {});
            for (const LitRef<CLitVornic>& open : {core, OpenDocument(At(book))}) {
                CLitActor& part = *Part(*open, QFileInfo(chapter).fileName().toUtf8());
                // FollowLink brings the link up to date, and the text read after it is the path to
                // which it leads now.
                EXPECT_TRUE(part.FollowLink());
                EXPECT_EQ(part.GetLink().m_strValue.toStdString(),
                          At(chapter + ".vrk").toStdString());
            }
        }
        QDir(At(folder)).removeRecursively();
    }
}

TEST_F(LitHandbookTest, who_saves_a_package_over_its_loose_files_hears_of_chapters_changed_in_it) {
    const ScriptedPrompts user;
    for (const char* const folder : {"manual/book/parts", "manual/chapters"})
        QDir(m_folder.path()).mkpath(folder);
    const QString book = "manual/book/contents";
    for (const char* const name :
         {"manual/book/parts/a", "manual/book/parts/c", "manual/chapters/b"})
        SaveChapter(name, {});
    SaveChapter(book, {"manual/book/parts/a", "manual/book/parts/c", "manual/chapters/b"});
    Save(*OpenDocument(At(book + ".vrk")), (book + ".vrkXml").toUtf8());
    Save(*OpenDocument(At(book + ".vrkXml")), "sent.vrk");
    ASSERT_TRUE(QDir(m_folder.path()).rename("manual", "moved"));
    const LitRef<CLitVornic> core = OpenDocument(At("sent.vrk"));
    for (const char* const name : {"a", "b"}) {
        // Two of three chapters are changed where the package was unpacked, while their files in
        // the moved folder keep the state they had. The third stays the same and has no place in
        // the message.
        const QString chapter = Follow(*core, name);
        ASSERT_TRUE(OpenDocument(chapter)->GetIOManager()->SaveByExtension({}, chapter, {}));
    }
    Save(*core, "moved/book/contents.vrkXml");
    EXPECT_NE(ErrorsOf(*core).find("beside it:  b.vrk a.vrk"), std::string::npos)
        << ErrorsOf(*core);
}

TEST_F(LitHandbookTest, a_chapter_that_is_changed_where_it_was_unpacked_keeps_its_new_links) {
    SaveAll(2);
    SaveChapter("b", {});
    const LitRef<CLitVornic> core = OpenDocument(At("d.vrk"));
    const QString chapter = Follow(*core, "a");
    const LitRef<CLitVornic> changed = OpenDocument(chapter);
    // The chapter gets a newer version of a link directly in the unpacked file. When the handbook
    // is saved, that link has to win over the older state that the handbook itself holds.
    Choose(*changed, "b", At("b.vrk"));
    ASSERT_TRUE(changed->GetIOManager()->SaveByExtension({}, chapter, {}));
    Save(*core, "d.vrk");
    // The file is deleted, so the new state of "b" has to be found inside the package. The link to
    // "d" has to lead back to the handbook and not to a packed copy of it.
    QFile::remove(At("b.vrk"));
    const LitRef<CLitVornic> sent = OpenDocument(Follow(*OpenDocument(At("d.vrk")), "a"));
    EXPECT_TRUE(HasState(*OpenDocument(Follow(*sent, "b")), m_states["b"]));
    EXPECT_TRUE(HasState(*OpenDocument(Follow(*sent, "c")), m_states["c"]));
    EXPECT_EQ(Follow(*sent, "d"), At("d.vrk"));
}

TEST_F(LitHandbookTest, a_package_stays_when_the_new_one_would_lack_a_chapter) {
    SaveAll(2);
    const LitRef<CLitVornic> core = OpenDocument(At("d.vrk"));
    const QByteArray former = Read("d.vrk");
    Write("file", "in the way");
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString folder = preferences.GetPathFolderWork();
    // Names an ordinary file as the work folder, so no folder can be made below it and the
    // chapters can't be unpacked. The save has to fail before it has touched the package.
    preferences.SetPathFolderWork(At("file"));
    const bool isSaved = core->GetIOManager()->SaveByExtension({}, At("d.vrk"), {});
    // Set back before the results are checked, since the setting is global.
    preferences.SetPathFolderWork(folder);
    EXPECT_FALSE(isSaved);
    EXPECT_EQ(Read("d.vrk"), former);
}

TEST_F(LitHandbookTest, a_link_to_an_earlier_edition_leads_there) {
    SaveChapter("b", {});
    SaveChapter("contents", {"b"});
    // Both names are kept here, because later saves replace them in m_states.
    const QString edition = m_states["contents"], formerChapter = m_states["b"];
    QDir(m_folder.path()).mkdir("2023");
    Save(*OpenDocument(At("contents.vrk")), "2023/contents.vrk");
    SaveChapter("a", {"contents"});
    const LitRef<CLitVornic> chapter = OpenDocument(At("a.vrk"));
    // The chapter leads to the handbook twice: by "contents" to the present one and by "d" to the
    // edition. Both are the same document with different histories, so a comparison by identity
    // alone would merge them.
    Choose(*chapter, "d", At("2023/contents.vrk"));
    Save(*chapter, "a.vrk");
    SaveChapter("b", {"contents"});
    SaveChapter("contents", {"a", "b"});
    QDir(At("2023")).removeRecursively();
    Send("contents", "mail/contents.vrk");

    const LitRef<CLitVornic> core = OpenDocument(At("mail/contents.vrk"));
    const LitRef<CLitVornic> sent = OpenDocument(Follow(*core, "a"));
    // The link to the present handbook leads to the file that was sent, while the edition comes
    // out of the package. The latter has the state of its time and lacks the latest one.
    EXPECT_EQ(Follow(*sent, "contents"), At("mail/contents.vrk"));
    const LitRef<CLitVornic> former = OpenDocument(Follow(*sent, "d"));
    EXPECT_TRUE(HasState(*former, edition));
    EXPECT_FALSE(HasState(*former, m_states["contents"]));
    // Each handbook leads to a chapter "b" that fits it, the edition to the former one and the
    // sent handbook to the latest.
    EXPECT_TRUE(HasState(*OpenDocument(Follow(*former, "b")), formerChapter));
    EXPECT_TRUE(HasState(*OpenDocument(Follow(*core, "b")), m_states["b"]));
}

TEST_F(LitHandbookTest, an_edition_keeps_chapters_that_lead_back) {
    // Without its former place, these lead to the state that they were made with.
    for (const bool isPlaceKnown : {true, false}) {
        SCOPED_TRACE(isPlaceKnown);
        SaveChapter("contents", {});
        SaveChapter("a", {"contents"});
        // Stays the same, and is in both.
        SaveChapter("b", {});
        QDir(m_folder.path()).mkdir("2023");
        LitRef<CLitVornic> core = OpenDocument(At("contents.vrk"));
        // Forgetting the path makes the edition a document whose origin isn't known. The chapters
        // that lead back then have no place to compare with.
        if (!isPlaceKnown) core->SetDocumentPath({});
        for (const char* const chapter : {"a", "b"})
            Choose(*core, chapter, At(chapter + QString(".vrk")));
        Save(*core, "2023/contents.vrk");
        SaveChapter("a", {"contents"});
        SaveChapter("contents", {"a", "b"});
        core = OpenDocument(At("contents.vrk"));
        Choose(*core, "d", At("2023/contents.vrk"));
        Save(*core, "contents.vrk");
        SaveChapter("contents", {});
        QDir(At("2023")).removeRecursively();
        QDir(At("mail")).removeRecursively();
        Send("contents", "mail/contents.vrk");
        // The edition now exists just inside the package, two levels down from the file that was
        // sent.
        core = OpenDocument(At("mail/contents.vrk"));
        EXPECT_TRUE(HasState(*OpenDocument(Follow(*core, "a")), m_states["a"]));

        // As the player does, which has one document at a time.
        for (const auto& [link, name] :
             {std::pair{"d", "contents"}, {"a", "a"}, {"contents", "contents"}}) {
            const QString file = Follow(*core, link);
            ASSERT_TRUE(QFileInfo::exists(file)) << link;
            // Opens the next file before the former document is released, and announces its path
            // first. The unpacked files of the former one have to live that long, as the next lies
            // among them.
            const LitRef<CLitVornic> next = MakeDocument();
            next->GetIOManager()->KeepWorkFolder(file);
            next->GetIOManager()->OpenModel(file);
            next->GetSceneManager()->UpdateScene();
            // Going from the edition to its chapter and from there back to the contents may not
            // end at the present state. The comparison is with the latest states, none of which
            // the edition has seen.
            EXPECT_FALSE(HasState(*next, m_states[name])) << link;
            core = next;
        }
    }
}

TEST_F(LitHandbookTest, what_several_chapters_lead_to_is_packed_once) {
    SaveChapter("d", {});
    SaveChapter("c", {"d"});
    SaveChapter("b", {"c", "d"});
    SaveChapter("a", {"b", "c", "d"});
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    for (const char* const chapter : {"b", "c"}) {
        const QString file = Follow(*core, chapter);
        // The chapter "d" is linked from three places. It lies beside the others in the outer
        // package, so the inner ones don't hold it, and their links have to find it there.
        EXPECT_FALSE(CLitVRKReader::ListContents(file).contains("d.vrk")) << chapter;
        EXPECT_TRUE(HasState(*OpenDocument(Follow(*OpenDocument(file), "d")), m_states["d"]));
    }
}

TEST_F(LitHandbookTest, a_handbook_that_several_documents_name_is_packed_once) {
    SaveChapter("contents", {});
    SaveChapter("a", {"contents"});
    SaveChapter("contents", {"a"});
    SaveChapter("b", {"contents"});
    SaveChapter("c", {"b", "contents"});
    SaveChapter("d", {"b", "c", "contents"});
    const LitRef<CLitVornic> core = OpenDocument(At("d.vrk"));
    // The handbook itself is among the files that the chapters name. It lies in the outer package
    // once, and the packed chapters leave it out.
    for (const char* const chapter : {"b", "c"})
        EXPECT_FALSE(CLitVRKReader::ListContents(Follow(*core, chapter)).contains("contents.vrk"))
            << chapter;
    // Goes from the outer document to the handbook and on to its chapter. Though the unpacked file
    // may be called otherwise, the document's name has to be "a.vrk".
    const QString file = Follow(*OpenDocument(Follow(*core, "contents")), "a");
    EXPECT_EQ(LitGetDocumentName(file), "a.vrk") << file.toStdString();
}

TEST_F(LitHandbookTest, chapters_lead_to_the_present_state_of_what_is_packed_beside_them) {
    SaveChapter("d", {});
    SaveChapter("a", {"d"});
    // Saved after the chapter that links to it, so "a" was packed with an older "d". The contents
    // hold both, and within them the newer one has to count for "a" too.
    SaveChapter("d", {});
    SaveChapter("contents", {"a", "d"});
    const LitRef<CLitVornic> core = OpenDocument(At("contents.vrk"));
    EXPECT_TRUE(
        HasState(*OpenDocument(Follow(*OpenDocument(Follow(*core, "a")), "d")), m_states["d"]));
}

TEST_F(LitHandbookTest, chapters_that_lead_only_to_each_other_are_packed_once) {
    // After three rounds each has been saved with the other one in it, which in turn held the
    // first. The package that takes in both may store each of them once and has to remove the
    // inner copies.
    for (int i = 0; i < 3; ++i) {
        SaveChapter("a", {"b"});
        SaveChapter("b", {"a"});
    }
    SaveChapter("contents", {"a", "b"});
    const LitRef<CLitVornic> core = OpenDocument(At("contents.vrk"));
    for (const auto& [chapter, next] : {std::pair{"a", "b"}, {"b", "a"}}) {
        const QString file = Follow(*core, chapter);
        EXPECT_FALSE(CLitVRKReader::ListContents(file).contains(next + QString(".vrk")));
        EXPECT_TRUE(HasState(*OpenDocument(Follow(*OpenDocument(file), next)), m_states[next]));
    }
}

TEST_F(LitHandbookTest, chapters_that_were_made_from_each_other_lead_back) {
    SaveChapter("contents", {});
    SaveChapter("a", {"contents"});
    QDir(m_folder.path()).mkdir("more");
    // The files "b" and "c" are saved from "a", so the three share the beginning of their history.
    // They are separate documents all the same, and each has to lead back to the handbook.
    Save(*OpenDocument(At("a.vrk")), "b.vrk");
    Save(*OpenDocument(At("a.vrk")), "more/c.vrk");
    SaveChapter("contents", {"a", "b"});
    LitRef<CLitVornic> core = OpenDocument(At("contents.vrk"));
    // The third lies in another folder and is linked in a separate step, after the handbook has
    // taken in the first two.
    Choose(*core, "c", At("more/c.vrk"));
    Save(*core, "contents.vrk");
    Send("contents", "mail/contents.vrk");
    core = OpenDocument(At("mail/contents.vrk"));
    for (const char* const chapter : {"a", "b", "c"})
        EXPECT_EQ(Follow(*OpenDocument(Follow(*core, chapter)), "contents"),
                  At("mail/contents.vrk"))
            << chapter;
}

TEST_F(LitHandbookTest, a_cleaned_history_changes_nothing) {
    SaveAll(3);
    const LitRef<CLitVornic> core = OpenDocument(At("d.vrk"));
    auto& saves = core->GetIOManager()->GetVersionHistory()->m_entries;
    // Removes the saves between the first and the last. This needs at least two entries, which the
    // three rounds before provide; the states of the chapters can then no longer be compared by a
    // complete list.
    saves.erase(saves.begin() + 1, saves.end() - 1);
    Save(*core, "d.vrk");
    SaveChapter("d", {NAMES.begin(), NAMES.end()});
    Send("d", "mail/d.vrk");
    ExpectLinks(At("mail/d.vrk"), "d");
}

TEST_F(LitHandbookTest, a_save_takes_along_chapters_as_they_are_now) {
    QDir(m_folder.path()).mkdir("out");
    // The handbook is saved under its own name, in another folder under the same name, and in
    // another folder under a new one. The chapter it names lies in the first folder in all three
    // cases.
    for (const char* const contents : {"contents.vrk", "out/contents.vrk", "out/book.vrk"}) {
        SCOPED_TRACE(contents);
        SaveChapter("a", {});
        const QByteArray former = Read("a.vrk");
        SaveChapter("b", {});
        SaveChapter("contents", {"a"});
        // The author goes on there.
        Save(*OpenDocument(At("contents.vrk")), contents);
        // One more save by the author: opens the handbook, saves it, expects no message and
        // returns the chapter as packed, read from the file just written.
        const auto save = [&] {
            const LitRef<CLitVornic> core = OpenDocument(At(contents));
            Save(*core, contents);
            EXPECT_EQ(ErrorsOf(*core), "");
            return OpenDocument(Follow(*OpenDocument(At(contents)), "a"));
        };
        SaveChapter("a", {});
        EXPECT_TRUE(HasState(*save(), m_states["a"]));
        // Neither an older state nor another document replaces it.
        for (const QByteArray& other : {former, Read("b.vrk"), QByteArray("text")}) {
            Write("a.vrk", other);
            EXPECT_TRUE(HasState(*save(), m_states["a"]));
        }
        // With no file there at all, the packed chapter is kept as it was.
        QFile::remove(At("a.vrk"));
        EXPECT_TRUE(HasState(*save(), m_states["a"]));
    }
}

TEST_F(LitHandbookTest, a_save_takes_along_what_chapters_lead_to_as_it_is_now) {
    // Four chapters in a chain, whose last one leads back to the first if it is a ring. The folder
    // may be renamed after the first saves, and the chapters may lie in one folder or in several.
    const struct {
        std::array<QString, 4> names;
        const char* folder;
        bool isRing;
    } cases[] = {{{"a", "b", "c", "d"}, "manual/", false},
                 {{"a", "b", "c", "d"}, "manual/", true},
                 {{"a", "1/b", "2/c", "3/d"}, "moved/", false}};
    for (const auto& [names, folder, isRing] : cases)
        for (const std::size_t changed : {2, 3}) {
            SCOPED_TRACE(folder + names[changed].toStdString() + (isRing ? " in a ring" : ""));
            std::map<QString, QString> states;
            const auto save = [&](const QString& place, std::size_t i) {
                // The last one links to the first just in a ring; the remainder by 4 leads from
                // index 3 back to 0.
                const bool isLinked = i < 3 || isRing;
                SaveChapter(place + names[i], isLinked ? std::vector{place + names[(i + 1) % 4]}
                                                       : std::vector<QString>());
                states[QFileInfo(names[i]).fileName()] = m_states[place + names[i]];
            };
            for (const QString& name : names)
                QDir(m_folder.path()).mkpath(CLitIO::GetFolder("manual/" + name));
            // Saved from the last to the first, as a chapter can be linked only when its file
            // exists. In a ring the last one is saved again afterwards, when the first is there.
            for (const std::size_t i : {3, 2, 1, 0})
                save("manual/", i);
            if (isRing) save("manual/", 3);
            QDir(m_folder.path()).rename("manual", folder);
            const QString place = folder;
            const auto saveAgain = [&](std::size_t i) {
                SaveChapter(place + names[i], {});
                states[QFileInfo(names[i]).fileName()] = m_states[place + names[i]];
            };
            // The changed chapter lies two or three steps away from the handbook, and those
            // between aren't saved again. Saving the first one has to bring the change into the
            // package all the same.
            saveAgain(changed);
            saveAgain(0);
            Send(place + "a", "mail/a.vrk");
            QDir(At(folder)).removeRecursively();

            // Keeps each document open while the next is followed, because the files further on
            // may have been unpacked by it.
            std::vector<LitRef<CLitVornic>> opened{OpenDocument(At("mail/a.vrk"))};
            for (const char* const name : {"b", "c", "d", "a"}) {
                // Going on to "a" makes sense just in a ring; in a chain the last chapter has no
                // such link.
                if (*name == 'a' && !isRing) break;
                opened.push_back(OpenDocument(Follow(*opened.back(), name)));
                EXPECT_TRUE(HasState(*opened.back(), states[name])) << name;
            }
            QFile::remove(At("mail/a.vrk"));
        }
}

TEST_F(LitHandbookTest, a_locked_chapter_takes_along_what_it_leads_to_as_it_is_now) {
    for (const QString changed : {"c", "d"}) {
        SCOPED_TRACE(changed.toStdString());
        SaveChapter("d", {});
        SaveChapter("c", {"d"});
        SaveChapter("b", {"c"});
        // Locks the chapter in the middle. What it leads to can be looked up only with its
        // password, so a save without it can't bring "c" and "d" up to date inside it.
        Save(*OpenDocument(At("b.vrk")), "b.vrk", "gear");
        SaveChapter("a", {"b"});
        SaveChapter("d", {"a"});
        SaveChapter(changed, {});
        // Opened without the password: the save succeeds but has to say which chapter may be out
        // of date. The second attempt knows the password and has nothing to report.
        const LitRef<CLitVornic> stranger = OpenDocument(At("a.vrk"));
        Save(*stranger, "a.vrk");
        ExpectError(*stranger, "b.vrk");
        LitRef<CLitVornic> core = OpenLocked(At("a.vrk"));
        Save(*core, "a.vrk");
        EXPECT_EQ(ErrorsOf(*core), "");
        Send("a", "mail/a.vrk");
        core = OpenLocked(At("mail/a.vrk"));
        for (const char* const name : {"b", "c", "d"}) {
            const QString file = Follow(*core, name);
            // Only with the chapter's password.
            EXPECT_EQ(CLitVRKReader::IsEncrypted(file), *name == 'b') << name;
            core = OpenLocked(file);
            EXPECT_TRUE(HasState(*core, m_states[name])) << name;
        }
        // The last chapter leads back to the handbook, and this has to be the file that was sent.
        EXPECT_EQ(Follow(*core, "a").toStdString(), At("mail/a.vrk").toStdString());
        EXPECT_FALSE(CLitVRKReader::ListContents(At("mail/a.vrk")).contains("~c.vrk"));
        QFile::remove(At("mail/a.vrk"));
    }
}

TEST_F(LitHandbookTest, what_a_chapter_leads_to_counts_beside_the_handbook_that_brought_both) {
    SaveChapter("c", {});
    SaveChapter("b", {"c"});
    SaveChapter("a", {"b"});
    Send("a", "mail/a.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("mail/a.vrk"));
    const LitRef<CLitVornic> chapter = OpenDocument(Follow(*core, "b"));
    const LitRef<CLitVornic> changed = OpenDocument(Follow(*chapter, "c"));
    AddGroup(*changed, *changed->GetSceneManager()->GetAssyRoot(), "later", "later");
    // Saved beside the handbook under the plain name, while the link in the chapter gives the full
    // path of a file that has been deleted.
    Save(*changed, "mail/c.vrk");
    CLitIOManager& io = *chapter->GetIOManager();
    const QString link = At("c.vrk");
    // The chapter itself was unpacked elsewhere, so the file can't be found beside it. It is found
    // beside the handbook that brought the chapter and the older state of "c".
    EXPECT_EQ(LitFindLinkedFile(io, link, io.FindResourceFile(link)).toStdString(),
              At("mail/c.vrk").toStdString());
    // Also for whoever gets the next one.
    Save(*core, "mail/a.vrk");
    // With the file gone, the change has to have been packed by the save of the handbook in the
    // line before.
    QFile::remove(At("mail/c.vrk"));
    const LitRef<CLitVornic> sent = OpenDocument(At("mail/a.vrk"));
    const LitRef<CLitVornic> sentChapter = OpenDocument(Follow(*sent, "b"));
    EXPECT_TRUE(HasState(*OpenDocument(Follow(*sentChapter, "c")), "later"));
}

TEST_F(LitHandbookTest, a_handbook_that_comes_back_shows_what_was_changed_behind_its_chapters) {
    QDir folder(m_folder.path());
    // As the player does, which has one document at a time.
    const auto open = [](const QString& file, const CLitVornic* former) {
        const LitRef<CLitVornic> core = MakeDocument();
        CLitIOManager& io = *core->GetIOManager();
        io.AddKnownPassword("gear");
        if (former) {
            io.m_shownBefore = former->GetIOManager()->m_shownBefore;
            io.m_shownBefore.prepend(former->GetIOManager()->GetDocumentPath());
        }
        io.KeepWorkFolder(file);
        io.OpenModel(file);
        core->GetSceneManager()->UpdateScene();
        return core;
    };
    // Follows the links from the handbook up to the wanted chapter. Names are compared as texts,
    // so for "c" it goes through "b" and "c" and stops at "d".
    const auto walk = [&](const char* book, const std::string& last) {
        LitRef<CLitVornic> core = open(At(book), nullptr);
        for (const char* const name : {"b", "c", "d"}) {
            if (name > last) break;
            CLitIOManager& io = *core->GetIOManager();
            // The prefix is removed because the search takes a path, and FindResourceFile supplies
            // the packed copy as a fallback.
            const QString link = QString(Part(*core, name)->GetLink().m_strValue).remove("file://");
            core = open(LitFindLinkedFile(io, link, io.FindResourceFile(link)), core.get());
        }
        return core;
    };
    const auto save = [&](const QString& name, const char* password = "") {
        Save(*open(At(name + ".vrk"), nullptr), (name + ".vrk").toUtf8(), password);
    };
    // Each row says which chapter is changed on the other computer, what the author saves in the
    // meantime or afterwards, whether the chapter "b" is locked, and whether the files began as
    // copies of one document.
    const struct {
        const char* changed;
        /// What the author saves once more, while the handbook is away or when it is back.
        const char* between = nullptr;
        bool isBack = false;
        const char* password = "";
        /// All were made from one.
        bool isCopied = false;
    } cases[] = {{"d"},
                 {"d", nullptr, false, "", true},
                 {"d", "b", true, "", true},
                 {"d", "b"},
                 {"d", "b", true},
                 {"d", "c"},
                 {"d", "c", true},
                 {"c", nullptr, false, "gear"},
                 {"d", nullptr, false, "gear"},
                 {"d", "b", true, "gear"},
                 {"c", "b", false, "gear"},
                 {"c", "b", true, "gear"}};
    for (const auto& [changed, between, isBack, password, isCopied] : cases) {
        SCOPED_TRACE(std::string(changed) + (between ? between : "") + (isBack ? " later" : "") +
                     password + (isCopied ? " copied" : ""));
        for (const char* const name : {"home", "mail"})
            folder.mkdir(name);
        SaveChapter("home/d", {});
        // The chapters are copied from one file, so they share their identity and their first
        // save. The source is saved again to have a history of its own.
        if (isCopied) {
            for (const char* const name : {"home/a.vrk", "home/b.vrk", "home/c.vrk"})
                ASSERT_TRUE(QFile::copy(At("home/d.vrk"), At(name)));
            SaveChapter("home/d", {});
        }
        SaveChapter("home/c", {"home/d"});
        SaveChapter("home/b", {"home/c"});
        save("home/b", password);
        SaveChapter("home/a", {"home/b"});
        // The author's folder is renamed, so that nothing on the other computer can find it by its
        // path.
        ASSERT_TRUE(folder.rename("home", "away"));
        ASSERT_TRUE(QFile::copy(At("away/a.vrk"), At("mail/a.vrk")));
        // On the other computer the chapter is reached through the handbook, changed and saved
        // beside it. Saving the handbook takes it in, and then the loose file is deleted.
        const LitRef<CLitVornic> later = walk("mail/a.vrk", changed);
        AddGroup(*later, *later->GetSceneManager()->GetAssyRoot(), "later", "later");
        const QString beside = QStringLiteral("mail/%1.vrk").arg(changed);
        Save(*later, beside.toUtf8());
        save("mail/a");
        QFile::remove(At(beside));

        ASSERT_TRUE(folder.rename("away", "home"));
        const QString saved = between ? QStringLiteral("home/%1").arg(between) : QString();
        // In these rows the author saves the chapter between before the handbook is back. It is
        // newer than the packed one then but still holds the older state of what was changed.
        if (between && !isBack) save(saved, password);
        QFile::remove(At("home/a.vrk"));
        ASSERT_TRUE(QFile::rename(At("mail/a.vrk"), At("home/a.vrk")));
        // The author opens the returned handbook with the older chapters beside it. Following the
        // links has to lead to the change and not to the files that happen to lie there.
        EXPECT_TRUE(HasState(*walk("home/a.vrk", changed), "later"));
        // Also for whoever gets the next one.
        save("home/a");
        // In these rows the author saves the chapter between after the handbook has come back, so
        // the two can differ in either direction.
        if (isBack) save(saved, password);
        // A locked one has to be opened for that.
        if (isBack && *password) {
            // Opened without the password, the handbook can't look into the locked chapter, and
            // saving it has to say so.
            const LitRef<CLitVornic> core = OpenDocument(At("home/a.vrk"));
            Save(*core, "home/a.vrk");
            ExpectError(*core, "b.vrk");
        }
        EXPECT_TRUE(HasState(*walk("home/a.vrk", changed), "later"));
        save("home/a");
        // Sends the handbook on once more, now without the author's folder, so the change has to
        // be in the package.
        ASSERT_TRUE(QFile::rename(At("home/a.vrk"), At("mail/a.vrk")));
        ASSERT_TRUE(folder.rename("home", "away"));
        EXPECT_TRUE(HasState(*walk("mail/a.vrk", changed), "later"));
        for (const char* const name : {"away", "mail"}) {
            // Nothing of this is a conflict, as just one side has changed the chapter. Copies with
            // "(from" in the name would be wrong here.
            EXPECT_EQ(QDir(At(name)).entryList({"* (from *"}).join(u' ').toStdString(), "");
            QDir(At(name)).removeRecursively();
        }
    }
}

// Two people have changed the same chapter from the same state. The author's file counts for the
// links, and the other state, which the handbook alone holds, is put beside it under a name that
// tells where it came from.
TEST_F(LitHandbookTest, what_only_the_handbook_holds_stays_beside_it_when_the_author_has_his_own) {
    const struct {
        const char* handbook;
        const char* chapter;
        bool isCleaned = false;
    } cases[] = {{"", ""}, {"gear", ""}, {"", "gear"}, {"", "", true}};
    const QString kept = At("c (from a).vrk");
    for (const auto& [handbook, chapter, isCleaned] : cases) {
        SCOPED_TRACE(std::string(handbook) + '/' + chapter + (isCleaned ? " cleaned" : ""));
        const auto save = [&] {
            const LitRef<CLitVornic> core = OpenLocked(At("a.vrk"));
            Save(*core, "a.vrk", handbook);
            return core;
        };
        SaveChapter("c", {});
        SaveChapter("b", {"c"});
        Save(*OpenDocument(At("b.vrk")), "b.vrk", chapter);
        SaveChapter("a", {"b"});
        // The common state from which both start. It is written back after the handbook has taken
        // in the colleague's save, and the author's own save follows from there.
        const QByteArray former = Read("c.vrk");
        SaveChapter("c", {});
        const QString others = m_states["c"];
        save();
        Write("c.vrk", former);
        // In the last row the history of the author's file is thinned out as well, so the two
        // can't be compared save by save.
        const auto saveOwn = [&] {
            SaveChapter("c", {});
            if (isCleaned) SaveCleaned("c");
        };
        saveOwn();
        // The first save after both have changed something reports the extra file. Its name is
        // made of the chapter and the handbook.
        ExpectError(*save(), "c (from a).vrk");
        EXPECT_TRUE(HasState(*OpenLocked(kept), others));
        // The extra file is locked if either the handbook or the chapter between was, so what was
        // protected in a package doesn't end up in the open beside it.
        EXPECT_EQ(CLitVRKReader::IsEncrypted(kept), *handbook || *chapter);
        const LitRef<CLitVornic> core = OpenLocked(Follow(*OpenLocked(At("a.vrk")), "b"));
        EXPECT_TRUE(HasState(*OpenLocked(Follow(*core, "c")), m_states["c"]));
        // Once is enough.
        saveOwn();
        // The author goes on working, and saves again. The colleague's state has been put aside
        // already, so there is neither a second file nor a message.
        EXPECT_EQ(ErrorsOf(*save()), "");
        for (const QString& file : {kept, At("a.vrk"), At("b.vrk"), At("c.vrk")})
            QFile::remove(file);
    }
    // Who can't decide has each state once.
    SaveChapter("c", {});
    SaveChapter("b", {"c"});
    SaveChapter("a", {"b"});
    const QByteArray first = Read("c.vrk");
    SaveChapter("c", {});
    const QByteArray own = Read("c.vrk");
    Save(*OpenDocument(At("a.vrk")), "a.vrk");
    Write("c.vrk", first);
    SaveChapter("c", {});
    const QByteArray others = Read("c.vrk");
    // The user goes back and forth between the two states six times. Each is put aside once, so
    // two extra files are there in the end.
    for (int i = 0; i < 3; ++i)
        for (const QByteArray& chosen : {others, own}) {
            Write("c.vrk", chosen);
            Save(*OpenDocument(At("a.vrk")), "a.vrk");
        }
    EXPECT_EQ(QDir(m_folder.path()).entryList({"* (from *"}).size(), 2);
    for (const QString& file : QDir(m_folder.path()).entryList({"*.vrk"}))
        QFile::remove(At(file));
    // So it is when the author has locked the chapter between.
    TakeBackChanged({"a", "b", "c"});
    Save(*OpenDocument(At("b.vrk")), "b.vrk", "gear");
    Save(*OpenDocument(At("a.vrk")), "a.vrk");
    // With the chapter between locked and the handbook opened without its password, the
    // colleague's state still has to end up in a readable file.
    EXPECT_TRUE(HasState(*OpenDocument(kept), m_states["c"]));
}

TEST_F(LitHandbookTest, what_a_colleague_has_changed_is_in_some_file_wherever_a_handbook_is_saved) {
    // Six ways in which the place of the author's own chapter or the link to it changes before the
    // handbook is saved. In each the colleague's state might get lost, as the handbook no longer
    // refers to the chapter in the same way.
    enum { RENAMED, MOVED, SAVED_AS, LOOSE, UNLINKED, MADE_ANOTHER };
    for (const int way : {RENAMED, MOVED, SAVED_AS, LOOSE, UNLINKED, MADE_ANOTHER}) {
        SCOPED_TRACE(way);
        QDir folder(m_folder.path());
        for (const char* const name : {"home", "mail"})
            folder.mkdir(name);
        SaveChapter("home/c", {});
        SaveChapter("home/b", {"home/c"});
        SaveChapter("home/a", {"home/b"});
        const QByteArray former = Read("home/c.vrk");
        SaveChapter("home/c", {});
        const QString others = m_states["home/c"];
        // The handbook takes in the colleague's state of "c"; after that the author's former file
        // is put back. From here on this state exists in the handbook alone.
        Save(*OpenDocument(At("home/a.vrk")), "home/a.vrk");
        // Another document made from the colleague's state lies in the folder. It mustn't be taken
        // for the chapter itself, or nothing would be put aside.
        if (way == MADE_ANOTHER) Save(*OpenDocument(At("home/c.vrk")), "home/d.vrk");
        Write("home/c.vrk", former);
        if (way == SAVED_AS || way == MADE_ANOTHER) SaveChapter("home/c", {});
        if (way == RENAMED) {
            ASSERT_TRUE(folder.rename("home/c.vrk", "home/d.vrk"));
            const LitRef<CLitVornic> chapter = OpenDocument(At("home/b.vrk"));
            Choose(*chapter, "c", At("home/d.vrk"));
            Save(*chapter, "home/b.vrk");
        }
        // The whole folder is renamed, and the chapter between gives up its link to "c".
        if (way == MOVED) {
            ASSERT_TRUE(folder.rename("home", "moved"));
            const LitRef<CLitVornic> chapter = OpenDocument(At("moved/b.vrk"));
            Link(*Part(*chapter, "c"), {});
            Save(*chapter, "moved/b.vrk");
        }
        // The handbook is opened where it came by mail but saved loosely into the author's folder.
        if (way == LOOSE) folder.rename("home/a.vrk", "mail/a.vrk");
        const QString opened = way == LOOSE   ? "mail/a.vrk"
                               : way == MOVED ? "moved/a.vrk"
                                              : "home/a.vrk";
        const QString saved = way == LOOSE      ? "home/a.vrkXml"
                              : way == SAVED_AS ? "home/e.vrk"
                                                : opened;
        const LitRef<CLitVornic> core = OpenDocument(At(opened));
        if (way == UNLINKED) Link(*Part(*core, "b"), {});
        Save(*core, saved.toUtf8());
        // The extra file is expected in the folder into which the handbook is saved and not in the
        // one from which it was opened.
        const QString kept = CLitIO::GetFolder(At(saved)) + "/c (from a).vrk";
        ExpectError(*core, "c (from a).vrk");
        EXPECT_TRUE(HasState(*OpenDocument(kept), others));
        // Once is enough.
        const LitRef<CLitVornic> again = OpenDocument(At(opened));
        Save(*again, saved.toUtf8());
        EXPECT_EQ(ErrorsOf(*again), "");
        EXPECT_EQ(QDir(CLitIO::GetFolder(kept)).entryList({"* (from *"}).join(u' ').toStdString(),
                  "c (from a).vrk");
        for (const char* const name : {"home", "mail", "moved"})
            QDir(At(name)).removeRecursively();
    }
}

TEST_F(LitHandbookTest, chapters_that_are_made_in_one_window_lead_to_the_first_one) {
    SaveChapter("d", {});
    const LitRef<CLitVornic> core = OpenDocument(At("d.vrk"));
    QString place = At("d.vrk");
    for (const char* const name : {"c", "b", "a"}) {
        // Puts the new path into place and returns the one before it, so each document can be
        // linked to the one made just before: "c" to "d", "b" to "c", "a" to "b".
        const QString former = std::exchange(place, At(name + QString(".vrk")));
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension(former, place, {}));
        // Tells the open document that it now belongs to the new file, as the program does after
        // saving under another name.
        core->GetIOManager()->SetSavedPath(place);
        for (const char* const part : NAMES)
            Link(*Part(*core, part), {});
        Choose(*core, CLitIO::GetFileTitle(former), former);
        const QString state = QStringLiteral("is %1").arg(name);
        AddGroup(*core, *core->GetSceneManager()->GetAssyRoot(), state, state);
        // Saved twice, because from the second time on the package already holds the chapter that
        // it leads to, and both have grown out of the same history.
        for (int i = 0; i < 2; ++i)
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension(place, place, {}));
        EXPECT_EQ(ErrorsOf(*core), "");
    }
    const QString copy = At("copy.vrk");
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension(copy, copy, {}));
    Send("a", "mail/a.vrk");
    for (const QString& sent : {At("mail/a.vrk"), copy}) {
        LitRef<CLitVornic> chapter = OpenDocument(sent);
        for (const char* const name : {"b", "c", "d"}) {
            chapter = OpenDocument(Follow(*chapter, name));
            // Each document has the state added under its own name. The first one, "d", was there
            // before and has none, and "is a" may be found in none of those behind.
            EXPECT_EQ(HasState(*chapter, QStringLiteral("is %1").arg(name)), *name != 'd') << name;
            EXPECT_FALSE(HasState(*chapter, "is a")) << name;
        }
    }
}

TEST_F(LitHandbookTest, of_two_that_have_changed_a_chapter_the_author_sees_his_own) {
    const QString kept = At("b (from a).vrk");
    // The author's save is once the later and once the earlier of the two. The date may not
    // decide, since the author expects to see the file in the folder.
    for (const bool isOwnLast : {true, false}) {
        SCOPED_TRACE(isOwnLast);
        SaveChapter("b", {});
        SaveChapter("a", {"b"});
        const QByteArray former = Read("b.vrk");
        SaveChapter("b", {});
        const QString others = m_states["b"];
        const QByteArray first = Read("b.vrk");
        Write("b.vrk", former);
        SaveChapter("b", {});
        const QByteArray last = Read("b.vrk");
        // The handbook first takes in the save that isn't the author's; then the author's file is
        // put in place, and the handbook is saved again.
        Write("b.vrk", isOwnLast ? first : last);
        Save(*OpenDocument(At("a.vrk")), "a.vrk");
        Write("b.vrk", isOwnLast ? last : first);
        Save(*OpenDocument(At("a.vrk")), "a.vrk");
        // The variable "others" holds the state of the earlier save. It is the author's own in the
        // round in which that save counts as his.
        const QString own = isOwnLast ? m_states["b"] : others;
        EXPECT_TRUE(HasState(*OpenDocument(Follow(*OpenDocument(At("a.vrk")), "b")), own));
        EXPECT_TRUE(QFileInfo::exists(kept));
        for (const QString& file : {kept, At("a.vrk"), At("b.vrk")})
            QFile::remove(file);
    }
}

TEST_F(LitHandbookTest, who_changes_a_locked_chapter_that_a_colleague_has_saved_sees_his_own) {
    for (const bool isMoreChanged : {false, true}) {
        SCOPED_TRACE(isMoreChanged);
        // Opens the locked chapter with its password, adds a state and locks it again. The
        // handbook itself is opened without the password throughout.
        const auto save = [this](const QString& state) {
            const LitRef<CLitVornic> core = OpenLocked(At("b.vrk"));
            AddGroup(*core, *core->GetSceneManager()->GetAssyRoot(), state, state);
            Save(*core, "b.vrk", "gear");
        };
        SaveChapter("c", {});
        SaveChapter("b", {"c"});
        save("first");
        SaveChapter("a", {"b"});
        const QByteArray former = Read("b.vrk"), formerChapter = Read("c.vrk");
        // In the second round the colleague has changed the chapter behind the locked one as well.
        if (isMoreChanged) SaveChapter("c", {});
        save("others");
        Save(*OpenDocument(At("a.vrk")), "a.vrk");
        Write("b.vrk", former);
        Write("c.vrk", formerChapter);
        save("own");
        LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
        Save(*core, "a.vrk");
        // If just the locked chapter differs, the colleague's one is put beside it. If there is
        // more behind it, the message names the chapter that has to be opened first.
        ExpectError(*core, isMoreChanged ? "b.vrk" : "b (from a).vrk");
        core = OpenDocument(At("a.vrk"));
        const QString link = QString(Part(*core, "b")->GetLink().m_strValue).remove("file://");
        CLitIOManager& io = *core->GetIOManager();
        // In both cases the link has to lead to the author's own file, which is locked, so its
        // state is read with the password known.
        EXPECT_TRUE(
            HasState(*OpenLocked(LitFindLinkedFile(io, link, io.FindResourceFile(link))), "own"));
        EXPECT_TRUE(isMoreChanged || HasState(*OpenLocked(At("b (from a).vrk")), "others"));
        for (const QString& file : QDir(m_folder.path()).entryList({"*.vrk"}))
            QFile::remove(At(file));
    }
}

TEST_F(LitHandbookTest, a_handbook_that_began_as_a_copy_keeps_the_chapters_of_its_own_machine) {
    SaveChapter("a", {});
    SaveChapter("b", {"a"});
    SaveChapter("c", {"b"});
    SaveChapter("d", {"c"});
    for (const char* const folder : {"next", "mail"})
        ASSERT_TRUE(QDir(m_folder.path()).mkdir(folder));
    // The copies begin with the same history as their sources, and the links inside them still
    // give the paths of the first machine.
    for (const char* const name : {"a.vrk", "b.vrk", "c.vrk", "d.vrk"})
        ASSERT_TRUE(QFile::copy(At(name), At(QStringLiteral("next/") + name)));
    const auto change = [&](const char* file, const char* state) {
        const LitRef<CLitVornic> core = OpenDocument(At(file));
        AddGroup(*core, *core->GetSceneManager()->GetAssyRoot(), state, state);
        Save(*core, file);
    };
    change("next/a.vrk", "next machine");
    change("next/b.vrk", "next chapter");
    change("next/c.vrk", "next chapter");
    change("next/d.vrk", "next handbook");
    change("a.vrk", "former machine");
    // The chapters of the second machine now exist only inside its handbook, while files of the
    // same names lie one folder up with the first machine's state.
    for (const char* const name : {"next/a.vrk", "next/b.vrk", "next/c.vrk"})
        QFile::remove(At(name));
    ASSERT_TRUE(QFile::copy(At("next/d.vrk"), At("mail/d.vrk")));
    // In the second folder the first machine's chapter lies directly beside the handbook, which is
    // the place where a changed chapter would be expected.
    ASSERT_TRUE(QFile::copy(At("a.vrk"), At("mail/a.vrk")));
    for (const char* const handbook : {"next/d.vrk", "mail/d.vrk"}) {
        SCOPED_TRACE(handbook);
        for (int i = 0; i < 2; ++i) {
            const LitRef<CLitVornic> core = OpenDocument(At(handbook));
            std::vector<LitRef<CLitVornic>> opened{core};
            for (const char* const name : {"c", "b", "a"}) {
                opened.push_back(OpenDocument(Follow(*opened.back(), name)));
                // All chapters on the way have to be those of the second machine, whatever lies at
                // the paths in the links. The check is repeated after a save.
                EXPECT_TRUE(
                    HasState(*opened.back(), *name == 'a' ? "next machine" : "next chapter"))
                    << name;
            }
            Save(*core, handbook);
            // The one beside it may be what the user has changed.
            EXPECT_EQ(ErrorsOf(*core).find("  a.vrk") != std::string::npos,
                      QString(handbook).startsWith("mail"));
        }
    }
}

TEST_F(LitHandbookTest, a_handbook_has_what_was_changed_behind_a_locked_chapter_further_down) {
    // The change lies behind two chapters, and the nearer one of them is then locked. The handbook
    // alone holds the colleague's state of the last one.
    TakeBackChanged({"a", "b", "c", "d"});
    Save(*OpenDocument(At("c.vrk")), "c.vrk", "gear");
    Save(*OpenDocument(At("b.vrk")), "b.vrk");
    Save(*OpenLocked(At("a.vrk")), "a.vrk");
    LitRef<CLitVornic> chapter = OpenLocked(At("a.vrk"));
    // Follows the chain down to the last chapter with the password known. Finding the colleague's
    // state there shows that it was carried past the locked chapter.
    for (const char* const name : {"b", "c", "d"})
        chapter = OpenLocked(Follow(*chapter, name));
    EXPECT_TRUE(HasState(*chapter, m_states["d"]));
}

TEST_F(LitHandbookTest, who_got_a_handbook_hears_that_a_locked_chapter_lacks_what_lies_beside_it) {
    SaveChapter("c", {});
    SaveChapter("b", {"c"});
    Save(*OpenDocument(At("b.vrk")), "b.vrk", "gear");
    SaveChapter("a", {"b"});
    SaveChapter("c", {});
    QDir(m_folder.path()).mkdir("mail");
    // The newer state of the last chapter lies beside the handbook. It can't be put into the
    // locked chapter without the password, so the save has to name that one.
    ASSERT_TRUE(QFile::rename(At("c.vrk"), At("mail/c.vrk")));
    Send("a", "mail/a.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("mail/a.vrk"));
    Save(*core, "mail/a.vrk");
    ExpectError(*core, "b.vrk");
}

TEST_F(LitHandbookTest, chapters_that_were_made_from_each_other_lead_to_each_other) {
    // Former versions have taken what such a chapter leads to for the document itself.
    const auto packAsBefore = [this] {
        ASSERT_TRUE(QFile::copy(At("c.vrk"), At("packed.vrk")));
        // Edits an archive directly: removes one entry and adds the given files. libzip reads the
        // sources when the archive is closed, so these files have to exist until then.
        const auto change = [this](const char* name, const char* removed,
                                   const std::map<const char*, const char*>& added) {
            zip_t* const archive = zip_open(QFile::encodeName(At(name)), 0, nullptr);
            zip_delete(archive, zip_uint64_t(zip_name_locate(archive, removed, 0)));
            for (const auto& [entry, file] : added)
                zip_file_add(archive, entry,
                             zip_source_file(archive, QFile::encodeName(At(file)), 0, -1), 0);
            ASSERT_EQ(zip_close(archive), 0);
        };
        // The list says that within the packed "c.vrk" the link to "d.vrk" stands for the package
        // that holds it. With that, the chapter behind isn't packed separately.
        Write("list.xml", "<LinkedPackages><Package Entry=\"c.vrk\"><Resource Reference=\"" +
                              At("d.vrk").toUtf8() + "\"/></Package></LinkedPackages>");
        // Takes "d" out of the copy of "c" and puts this copy and the list into "b", which gives a
        // package as former versions have written it.
        change("packed.vrk", "d.vrk", {});
        change("b.vrk", "c.vrk", {{"c.vrk", "packed.vrk"}, {"linked-packages.xml", "list.xml"}});
        QFile::remove(At("packed.vrk"));
    };
    // The chain is made by the present program, rebuilt in the former layout, or rebuilt and then
    // saved again without the chapters beside it.
    enum { NEW, PACKED_BEFORE, SAVED_AGAIN };
    for (const int state : {NEW, PACKED_BEFORE, SAVED_AGAIN}) {
        SCOPED_TRACE(state);
        SaveChapter("d", {});
        // All four begin as copies of one file, so they can't be told apart by the identity with
        // which they started.
        for (const char* const name : {"a.vrk", "b.vrk", "c.vrk"})
            ASSERT_TRUE(QFile::copy(At("d.vrk"), At(name)));
        SaveChapter("c", {"d"});
        SaveChapter("b", {"c"});
        if (state != NEW) packAsBefore();
        if (state == SAVED_AGAIN) {
            SaveChapter("b", {});
            for (const char* const name : {"c.vrk", "d.vrk"})
                QFile::remove(At(name));
        }
        SaveChapter("a", {"b"});
        Send("a", "mail/a.vrk");
        LitRef<CLitVornic> core = OpenDocument(At("mail/a.vrk"));
        for (const QString name : {"b", "c", "d"}) {
            core = OpenDocument(Follow(*core, name));
            for (const char* const other : {"a", "b", "c"})
                EXPECT_EQ(HasState(*core, m_states[other]), name == other)
                    << name.toStdString() << other;
        }
        QFile::remove(At("mail/a.vrk"));
    }
}

TEST_F(LitHandbookTest, an_edition_keeps_its_chapters_also_when_one_came_from_later_ones) {
    QDir(m_folder.path()).mkdir("2023");
    SaveChapter("b", {});
    SaveChapter("contents", {"b"});
    const QString former = m_states["b"];
    Save(*OpenDocument(At("contents.vrk")), "2023/contents.vrk");
    SaveChapter("b", {});
    // The handbook is saved three more times after the edition was made, and the chapter too. The
    // edition is thereby clearly older than what was shown before it.
    for (int i = 0; i < 3; ++i)
        SaveChapter("contents", {"b"});
    SaveChapter("a", {"b", "contents"});
    for (int i = 0; i < 2; ++i) {
        const LitRef<CLitVornic> core = OpenDocument(At("2023/contents.vrk"));
        CLitIOManager& io = *core->GetIOManager();
        // The edition is reached through a later chapter and the present handbook. These would
        // offer the newer "b", but the edition has to keep the one with which it was saved.
        io.m_shownBefore = {At("a.vrk"), At("contents.vrk")};
        const QString link = At("b.vrk");
        const QString file = LitFindLinkedFile(io, link, io.FindResourceFile(link));
        EXPECT_TRUE(HasState(*OpenDocument(file), former));
        EXPECT_FALSE(HasState(*OpenDocument(file), m_states["b"]));
        // The second round repeats the search after the edition itself has been saved again, which
        // mustn't count as bringing it up to date.
        Save(*core, "2023/contents.vrk");
    }
}

TEST_F(LitHandbookTest, who_names_a_file_of_this_computer_doesnt_get_it) {
    SaveChapter("a", {});
    SaveChapter("a", {});
    const QByteArray own = Read("a.vrk");
    // A stranger may know its identifier, too, but none of its saves.
    const LitRef<CLitVornic> forged = OpenDocument(At("a.vrk"));
    // Clears the history of a document that otherwise comes from the user's own file. It shares
    // the identity, but none of the saves by which two states of one document are compared.
    forged->GetIOManager()->GetVersionHistory()->Clear();
    forged->GetIOManager()->GetVersionHistory()->m_nSaveCounter = -1;
    AddGroup(*forged, *forged->GetSceneManager()->GetAssyRoot(), "forged", "forged");
    Save(*forged, "a.vrk");
    SaveChapter("contents", {"a"});
    Write("a.vrk", own);
    // The user's own chapter is back in its place when the received handbook is saved. As the
    // packed one can't be shown to be a former state of it, the file isn't taken in, and the link
    // still leads to the packed one.
    Save(*OpenDocument(At("contents.vrk")), "contents.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("contents.vrk"));
    EXPECT_TRUE(HasState(*OpenDocument(Follow(*core, "a")), "forged"));
}

TEST_F(LitHandbookTest, chapters_lead_back_to_a_document_that_is_saved_under_another_name) {
    // Whether the handbook linked to the chapter before it was saved under another name, chose it
    // once more just before, or chose it for the first time afterwards.
    enum Linked { BEFORE, AGAIN, AFTERWARDS };
    for (const char* const folder : {"sent", "chapters"})
        QDir(m_folder.path()).mkdir(folder);
    const auto expectBack = [&](const QString& name, const char* place, Linked linked) {
        SCOPED_TRACE(name.toStdString() + ' ' + place + ' ' + std::to_string(linked));
        const QString file = name + ".vrk";
        SaveChapter("contents", {});
        SaveChapter(name, {"contents"});
        if (linked != AFTERWARDS) SaveChapter("contents", {name});
        SaveChapter(name, {"contents"});
        LitRef<CLitVornic> core = OpenDocument(At("contents.vrk"));
        if (linked == AGAIN) Choose(*core, "a", At(file));
        Save(*core, place);
        if (linked == AFTERWARDS) {
            core = OpenDocument(At(place));
            Choose(*core, "a", At(file));
            Save(*core, place);
        }
        for (int i = 0; i < 2; ++i) {
            SCOPED_TRACE(i);
            core = OpenDocument(At(place));
            const LitRef<CLitVornic> chapter = OpenDocument(Follow(*core, "a"));
            EXPECT_TRUE(HasState(*chapter, m_states[name]));
            // The link inside the chapter still says "contents.vrk". Opened from the handbook
            // under its new name, it has to lead there and not to the file under the former name,
            // which still exists.
            EXPECT_EQ(Follow(*chapter, "contents").toStdString(), At(place).toStdString());
            Save(*core, place);
        }
        for (const QString& other : {QString("contents.vrk"), file, QString(place)})
            QFile::remove(At(other));
    };
    // Three targets with five combinations each give fifteen runs: the chapter in the other folder
    // is left out when it is linked afterwards.
    for (const char* const place : {"book.vrk", "sent/contents.vrk", "sent/book.vrk"})
        for (const Linked linked : {BEFORE, AGAIN, AFTERWARDS})
            for (const char* const name : {"a", "chapters/a"})
                if (linked != AFTERWARDS || *name == 'a') expectBack(name, place, linked);
}

TEST_F(LitHandbookTest, a_chapter_leads_back_to_the_renamed_handbook_from_which_one_came) {
    QDir(m_folder.path()).mkdir("sent");
    SaveChapter("contents", {});
    SaveChapter("a", {"contents"});
    SaveChapter("contents", {"a"});
    Save(*OpenDocument(At("contents.vrk")), "sent/book.vrk");
    const LitRef<CLitVornic> chapter = OpenDocument(At("a.vrk"));
    CLitIOManager& io = *chapter->GetIOManager();
    // States that the renamed handbook was shown before the chapter. The link names the former
    // file, so this counts as long as it exists, and the renamed one takes its place once it has
    // been deleted.
    io.m_shownBefore = {At("sent/book.vrk")};
    const auto follow = [&](const QString& link) {
        return LitFindLinkedFile(io, link, io.FindResourceFile(link)).toStdString();
    };
    EXPECT_EQ(follow(At("contents.vrk")), At("contents.vrk").toStdString());
    QFile::remove(At("contents.vrk"));
    EXPECT_EQ(follow(At("contents.vrk")), At("sent/book.vrk").toStdString());
    // If another document was shown before, there is no handbook to go back to, and the link leads
    // to the copy that the chapter itself holds.
    io.m_shownBefore = {At("a.vrk")};
    EXPECT_TRUE(LitIsPassingFile(QString::fromStdString(follow(At("contents.vrk")))));
}

TEST_F(LitHandbookTest, a_copied_folder_has_its_own_chapters_which_lead_back) {
    SaveChapter("contents", {});
    SaveChapter("a", {"contents"});
    SaveChapter("contents", {"a"});
    QDir(m_folder.path()).mkdir("2025");
    // Copied outside the program, so the links in the copies give the paths of the first folder,
    // where chapters with the same identity still lie.
    for (const char* const file : {"a.vrk", "contents.vrk"})
        ASSERT_TRUE(QFile::copy(At(file), At(QString("2025/") + file)));
    // The chapter in the first folder gets ahead of the copy. It still isn't the one that the
    // copied handbook means.
    SaveChapter("a", {});
    const QString contents = At("2025/contents.vrk");
    for (const char* const file : {"2025/a.vrk", "2025/contents.vrk"}) {
        const LitRef<CLitVornic> core = OpenDocument(At(file));
        AddGroup(*core, *core->GetSceneManager()->GetAssyRoot(), "later", "later");
        Save(*core, file);
    }
    const LitRef<CLitVornic> core = OpenDocument(contents);
    const LitRef<CLitVornic> chapter = OpenDocument(Follow(*core, "a"));
    EXPECT_TRUE(HasState(*chapter, "later"));
    EXPECT_EQ(Follow(*chapter, "contents"), contents);
}

TEST_F(LitHandbookTest, chapters_in_other_folders_count_after_the_whole_manual_was_moved) {
    for (const char* const folder : {"manual", "manual/book", "manual/chapters"})
        QDir(m_folder.path()).mkdir(folder);
    // Adds a state and a link to the file if one is given. It differs from SaveChapter in starting
    // from MakeParts and in using the rod for the link.
    const auto save = [this](const char* file, const char* link) {
        const LitRef<CLitVornic> core =
            QFileInfo::exists(At(file)) ? OpenDocument(At(file)) : MakeParts();
        const QString state = QStringLiteral("state%1").arg(++m_nSaves);
        AddGroup(*core, *core->GetSceneManager()->GetAssyRoot(), state, state);
        if (link) Choose(*core, "rod", At(link));
        Save(*core, file);
        return state;
    };
    // FollowLink looks for the chapter at its present place and updates the link, whose text then
    // gives the path that was found.
    const auto open = [this](const QString& contents) {
        const LitRef<CLitVornic> core = OpenDocument(At(contents));
        EXPECT_TRUE(Part(*core, "rod")->FollowLink());
        return Part(*core, "rod")->GetLink().m_strValue;
    };
    save("manual/chapters/a.vrk", nullptr);
    save("manual/book/contents.vrk", "manual/chapters/a.vrk");
    for (const QString place : {"2025", "2026"}) {
        SCOPED_TRACE(place.toStdString());
        // Moves the folder with everything in it, so the full paths that were stored no longer
        // exist, while the way from the book to its chapter is the same.
        ASSERT_TRUE(QFile::rename(At("manual"), At(place)));
        const QString contents = place + "/book/contents.vrk";
        for (int i = 0; i < 2; ++i) {
            const QString chapter = place + "/chapters/a.vrk";
            const QString state = save(chapter.toUtf8(), nullptr);
            // The loose chapter was just saved and is newer than the packed one, so the link has
            // to lead to the file and not into the package.
            EXPECT_EQ(open(contents).toStdString(), At(chapter).toStdString());
            // The next save takes it along.
            Save(*OpenDocument(At(contents)), contents.toUtf8());
            const LitRef<CLitVornic> core = OpenDocument(At(contents));
            EXPECT_TRUE(HasState(*OpenDocument(Follow(*core, "rod")), state));
        }
        ASSERT_TRUE(QFile::rename(At(place), At("manual")));
    }
}

TEST_F(LitHandbookTest, locked_chapters_stay_up_to_date_where_the_password_is_known) {
    const LitRef<CLitVornic> chapter = MakeParts(), contents = MakeParts();
    Save(*chapter, "a.vrk", "secret");
    Choose(*contents, "rod", At("a.vrk"));
    Save(*contents, "contents.vrk", "secret");
    // Saved once more, so the chapter on disk is newer than the one in the handbook. Both are
    // locked, and comparing them takes the password.
    Save(*chapter, "a.vrk", "secret");
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetIOManager()->AddKnownPassword("secret");
    core->GetIOManager()->OpenModel(At("contents.vrk"));
    core->GetSceneManager()->UpdateScene();
    Save(*core, "contents.vrk");
    const LitRef<CLitVornic> saved = OpenDocument(At("contents.vrk"));
    QFile packed(Follow(*saved, "rod"));
    ASSERT_TRUE(packed.open(QFile::ReadOnly));
    // The packed chapter has to be the file on disk byte for byte: it was replaced by the newer
    // one and stayed locked, although the handbook was saved without a password.
    EXPECT_EQ(packed.readAll(), Read("a.vrk"));
}

TEST_F(LitHandbookTest, a_link_leads_to_the_locked_chapter_as_it_is_now) {
    SaveChapter("a", {});
    SaveChapter("contents", {"a"});
    const QString chapter = At("a.vrk");
    // Opens the handbook anew for each password and returns the file to which the link leads. An
    // empty password stands for a user who knows none.
    const auto follow = [&](const char* password) {
        const LitRef<CLitVornic> core = OpenDocument(At("contents.vrk"));
        CLitIOManager& io = *core->GetIOManager();
        io.AddKnownPassword(password);
        return LitFindLinkedFile(io, chapter, io.FindResourceFile(chapter)).toStdString();
    };
    // Locks the chapter on disk, while the handbook still holds it unlocked. It can't be read
    // without the password, but it is the same chapter, so the link leads to it either way.
    Save(*OpenDocument(chapter), "a.vrk", "gear");
    for (const char* const password : {"", "gear"})
        EXPECT_EQ(follow(password), chapter.toStdString()) << password;
    // Another document of that name counts only until its password is known.
    Save(*MakeParts(), "a.vrk", "gear");
    // With its password known, the locked file can be read and turns out to be a different
    // document. The link then leads to the packed chapter again.
    EXPECT_NE(follow("gear"), chapter.toStdString());
}

TEST_F(LitHandbookTest, a_link_leads_to_the_chapter_whose_password_was_changed) {
    SaveChapter("a", {});
    const QString chapter = At("a.vrk");
    const LitRef<CLitVornic> core = OpenDocument(chapter);
    // The chapter is locked before the handbook takes it in, so here the packed copy is the one
    // with the former password.
    Save(*core, "a.vrk", "gear");
    SaveChapter("contents", {"a"});
    const auto follow = [&](const char* password) {
        const LitRef<CLitVornic> contents = OpenDocument(At("contents.vrk"));
        CLitIOManager& io = *contents->GetIOManager();
        io.AddKnownPassword(password);
        return LitFindLinkedFile(io, chapter, io.FindResourceFile(chapter)).toStdString();
    };
    // The same document is saved with another password. Whether that is known or not, the link has
    // to lead to the file.
    Save(*core, "a.vrk", "new");
    for (const char* const password : {"", "new"})
        EXPECT_EQ(follow(password), chapter.toStdString()) << password;
    // Or taken off, also when the parts have changed since.
    Save(*core, "a.vrk");
    EXPECT_EQ(follow(""), chapter.toStdString());
    // A new part changes the content beyond what a new password would, so the chapter has to be
    // recognized by its history and not by equal parts.
    AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "new", "New", 1);
    TakeInEverything(*core);
    Save(*core, "a.vrk");
    EXPECT_EQ(follow(""), chapter.toStdString());
    // Whoever gets the next package isn't asked for it, either.
    Save(*OpenDocument(At("contents.vrk")), "contents.vrk");
    const LitRef<CLitVornic> contents = OpenDocument(At("contents.vrk"));
    const QString packed = contents->GetIOManager()->FindResourceFile(chapter);
    // The handbook takes in the chapter that is no longer locked, and the packed copy has to be an
    // existing file without a lock.
    EXPECT_TRUE(QFileInfo(packed).isFile() && !CLitVRKReader::IsEncrypted(packed));
    // Another document of that name isn't shown in its place.
    Save(*MakeParts(), "a.vrk");
    EXPECT_NE(follow(""), chapter.toStdString());
}

TEST_F(LitHandbookTest, a_ring_of_locked_chapters_doesnt_grow) {
    // Each chapter in the ring gets a password of its own, and the lambda below knows all four of
    // them, so none stays closed.
    const std::array passwords{"gear", "new", "third", "fourth"};
    const auto open = [&](const QString& path) {
        LitRef<CLitVornic> core = MakeDocument();
        for (const char* const password : passwords)
            core->GetIOManager()->AddKnownPassword(password);
        core->GetIOManager()->KeepWorkFolder(path);
        core->GetIOManager()->OpenModel(path);
        core->GetSceneManager()->UpdateScene();
        return core;
    };
    // Three arrangements: one folder, several folders, and several folders with a link from each
    // chapter to each of the others.
    const struct {
        std::array<QString, 4> names;
        bool isEachLinked;
    } cases[] = {{{"ring/a", "ring/b", "ring/c", "ring/d"}, false},
                 {{"ring/x/a", "ring/y/b", "ring/z/c", "ring/z/d"}, false},
                 {{"ring/x/a", "ring/y/b", "ring/z/c", "ring/z/d"}, true}};
    for (const auto& [names, isEachLinked] : cases) {
        SCOPED_TRACE(names[1].toStdString() + (isEachLinked ? ", each leads to all" : ""));
        for (const QString& name : names) {
            QDir(m_folder.path()).mkpath(CLitIO::GetFolder(name));
            SaveChapter(name, {});
        }
        for (const int i : {3, 2, 1, 0})
            SaveChapter(names[i], {names[(i + 1) % 4]});
        for (int i = 0; isEachLinked && i < 4; ++i)
            SaveChapter(names[i], {names.begin(), names.end()});
        std::vector<qint64> sizes;
        QString folder = "ring";
        // Cuts the first four letters, "ring", from the name and puts the present folder in their
        // place, as the folder is renamed halfway.
        const auto find = [&](const QString& name) { return folder + name.mid(4) + ".vrk"; };
        for (int round = 0; round < 6; ++round) {
            for (int i = 0; i < 4; ++i)
                Save(*open(At(find(names[i]))), find(names[i]).toUtf8(), passwords[i]);
            sizes.push_back(QFileInfo(At(find(names[0]))).size());
            // The folder moves after the third round. The sizes before that are of packages that
            // know their chapters at the former paths, the later ones of those that had to find
            // them anew.
            if (round != 2) continue;
            ASSERT_TRUE(QDir(m_folder.path()).rename(folder, "moved"));
            folder = "moved";
        }
        // From the third round to the sixth the first package may grow by less than a tenth.
        // Packages that held each other would grow with each round.
        EXPECT_LT(sizes.back(), sizes[2] + sizes[2] / 10) << testing::PrintToString(sizes);
        Send(CLitIO::RemoveExtension(find(names[0])), "mail/a.vrk");
        QDir(At(folder)).removeRecursively();
        LitRef<CLitVornic> core = open(At("mail/a.vrk"));
        // Goes once around the ring and one step further, so the link from the last chapter back
        // to the first is followed as well.
        for (const int i : {1, 2, 3, 0, 1}) {
            const LitRef<CLitVornic> next = open(Follow(*core, CLitIO::GetFileName(names[i])));
            ASSERT_TRUE(HasState(*next, m_states[names[i]])) << names[i].toStdString();
            core = next;
        }
        QFile::remove(At("mail/a.vrk"));
    }
}

TEST_F(LitHandbookTest, a_locked_chapter_keeps_the_edition_to_which_it_leads) {
    QDir(m_folder.path()).mkdir("2023");
    SaveChapter("a", {});
    const QString edition = m_states["a"];
    // A plain copy, so the edition and the later handbook share their history up to this point.
    ASSERT_TRUE(QFile::copy(At("a.vrk"), At("2023/a.vrk")));
    SaveChapter("b", {});
    const LitRef<CLitVornic> chapter = OpenDocument(At("b.vrk"));
    // The locked chapter leads to the edition and not to the present handbook, which is then saved
    // with a link to this chapter. Bringing it up to date may not replace the edition by its
    // successor.
    Choose(*chapter, "a", At("2023/a.vrk"));
    Save(*chapter, "b.vrk", "gear");
    SaveChapter("a", {"b"});
    Save(*OpenLocked(At("a.vrk")), "a.vrk");
    QDir(At("2023")).removeRecursively();
    Send("a", "mail/a.vrk");
    const LitRef<CLitVornic> core = OpenLocked(At("mail/a.vrk")),
                             sent = OpenLocked(Follow(*core, "b"));
    EXPECT_TRUE(HasState(*OpenLocked(Follow(*sent, "a")), edition));
    EXPECT_FALSE(HasState(*OpenLocked(Follow(*sent, "a")), m_states["a"]));
}

TEST_F(LitHandbookTest, chapters_that_lead_to_each_other_dont_grow_when_they_are_locked) {
    const std::vector<const char*> all{"gear", "new", "third"};
    const auto open = [](const QString& path, const std::vector<const char*>& passwords) {
        LitRef<CLitVornic> core = MakeDocument();
        for (const char* const password : passwords)
            core->GetIOManager()->AddKnownPassword(password);
        core->GetIOManager()->KeepWorkFolder(path);
        core->GetIOManager()->OpenModel(path);
        core->GetSceneManager()->UpdateScene();
        return core;
    };
    // The passwords of the chapter "b" and of the contents; "a" has "gear" in each case. In the
    // last row each file is opened with its own password alone, so the chapters inside it stay
    // closed.
    const struct {
        const char* b;
        const char* contents;
        bool knowsAll = true;
    } cases[] = {
        {"", ""}, {"gear", "gear"}, {"new", ""}, {"new", "third"}, {"new", "third", false}};
    for (const auto& [b, contents, knowsAll] : cases) {
        SCOPED_TRACE(std::string(b) + ' ' + contents + (knowsAll ? "" : ", each opened alone"));
        // The second saves of "a" and "b" add the links to files that didn't exist at first, so
        // that all three lead to each other.
        SaveChapter("a", {});
        SaveChapter("b", {"a"});
        SaveChapter("contents", {"a", "b"});
        SaveChapter("a", {"b", "contents"});
        SaveChapter("b", {"a", "contents"});
        std::vector<qint64> sizes;
        for (int i = 0; i < 6; ++i) {
            for (const auto& [file, password] :
                 {std::pair{"a.vrk", "gear"}, {"b.vrk", b}, {"contents.vrk", contents}})
                Save(*open(At(file), knowsAll ? all : std::vector{password}), file, password);
            // The sum of two packages, because a chapter left out of one of them might turn up in
            // the other.
            sizes.push_back(QFileInfo(At("a.vrk")).size() + QFileInfo(At("contents.vrk")).size());
        }
        EXPECT_LT(sizes.back(), sizes[2] + sizes[2] / 10) << testing::PrintToString(sizes);
        Send("contents", "mail/contents.vrk");
        // Also when the password of the one that holds them is changed or taken off, and when they
        // come to lie beside it.
        for (const auto& [target, password] : {std::pair{"mail/contents.vrk", contents},
                                               {"mail/contents.vrk", "gear"},
                                               {"mail/contents.vrkXml", ""},
                                               {"mail/contents.vrk", "new"},
                                               {"mail/contents.vrk", ""}}) {
            SCOPED_TRACE(std::string(target) + ' ' + password);
            // Starts from the sent file in each round. Where the target is the same file, the next
            // round opens the result, so the password changes several times in a row.
            LitRef<CLitVornic> core = open(At("mail/contents.vrk"), all);
            Save(*core, target, password);
            core = open(At(target), all);
            // Walks back and forth between the chapters and ends at the handbook, each time with
            // the latest state.
            for (const char* const name : {"b", "a", "b", "contents"}) {
                const LitRef<CLitVornic> next = open(Follow(*core, name), all);
                ASSERT_TRUE(HasState(*next, m_states[name])) << name;
                core = next;
            }
        }
        QDir(At("mail")).removeRecursively();
    }
}

TEST_F(LitHandbookTest, chapters_that_lead_to_each_other_stay_up_to_date) {
    SaveAll(2);
    const qint64 size = QFileInfo(At("d.vrk")).size();
    for (int i = 0; i < 3; ++i)
        for (const char* const name : NAMES)
            SaveChapter(name, {});
    EXPECT_LT(QFileInfo(At("d.vrk")).size(), size + size / 4);
    Send("d", "mail/d.vrk");
    ExpectLinks(At("mail/d.vrk"), "d", 3);
}

TEST_F(LitHandbookTest, loose_documents_lead_to_chapters_as_they_are_now) {
    QDir(m_folder.path()).mkdir("sent");
    SaveChapter("a", {});
    SaveChapter("contents", {"a"});
    // The chapter is saved after the contents, so the packed one is older than the file.
    SaveChapter("a", {});
    const ScriptedPrompts user;
    // In the first folder the chapter lies beside the loose document and is used there. In the
    // second it has to be put beside it, in its present state and not as it was packed.
    for (const char* const folder : {"", "sent/"}) {
        const QString loose = folder + QString("contents.vrkXml");
        Save(*OpenDocument(At("contents.vrk")), loose.toUtf8());
        const QString chapter = Follow(*OpenDocument(At(loose)), "a");
        EXPECT_EQ(chapter, At(folder + QString("a.vrk")));
        EXPECT_TRUE(HasState(*OpenDocument(chapter), m_states["a"]));
    }
    EXPECT_EQ(user.texts, QStringList());
}

TEST_F(LitHandbookTest, an_edition_that_is_saved_again_keeps_the_chapters_of_its_time) {
    SaveChapter("a", {});
    SaveChapter("contents", {"a"});
    QDir(m_folder.path()).mkdir("2023");
    Save(*OpenDocument(At("contents.vrk")), "2023/contents.vrk");
    SaveChapter("a", {});
    for (int i = 0; i < 2; ++i)
        SaveChapter("contents", {});
    // The edition and the present handbook name the same chapter and are both saved now. The
    // edition has to keep the state with which it was made, and the present one takes the latest.
    for (const auto& [contents, isPresent] :
         {std::pair{"2023/contents.vrk", false}, {"contents.vrk", true}}) {
        Save(*OpenDocument(At(contents)), contents);
        const LitRef<CLitVornic> core = OpenDocument(At(contents));
        EXPECT_EQ(HasState(*OpenDocument(Follow(*core, "a")), m_states["a"]), isPresent)
            << contents;
    }
}

TEST_F(LitHandbookTest, the_user_is_told_what_the_chapters_of_a_merged_document_lack) {
    SaveAll(2);
    Send("d", "mail/d.vrk");
    const LitRef<CLitVornic> core = MakeParts();
    Save(*core, "own.vrk");
    // Joins the sent handbook to another document. The links to its chapters are now part of that
    // document and need a package that isn't its own.
    core->GetIOManager()->OpenModel(At("mail/d.vrk"));
    core->GetSceneManager()->UpdateScene();
    Save(*core, "own.vrk");
    EXPECT_EQ(ErrorsOf(*core), "");
    QFile::remove(At("mail/d.vrk"));
    // By now the source has been deleted. The document can't get everything from it any more, and
    // the user has to be told by its name.
    Save(*core, "own.vrk");
    ExpectError(*core, "/d.vrk");
}

TEST_F(LitHandbookTest, a_chapter_that_has_nothing_in_common_with_others_is_packed_as_it_is) {
    SaveChapter("c", {});
    SaveChapter("b", {"c"});
    SaveChapter("a", {"b"});
    SaveChapter("contents", {"a"});
    const QTemporaryDir folder;
    CLitVRKReader::ResourceMap resources;
    CLitVRKReader::Unpack(At("contents.vrk"), folder.path(), {}, resources);
    QFile packed(folder.filePath("a.vrk"));
    ASSERT_TRUE(packed.open(QFile::ReadOnly));
    // The chapter shares no links with others in the handbook, so there is nothing to leave out of
    // it. It is packed without being written anew, which the comparison of the bytes shows.
    EXPECT_EQ(packed.readAll(), Read("a.vrk"));
}

// Their geometry and products lie beside them.
TEST_F(LitHandbookTest, loose_documents_are_never_taken_along_alone) {
    for (const char* const folder : {"book", "sent"})
        QDir(m_folder.path()).mkdir(folder);
    Save(*MakeParts(), "book/contents.vrkXml");
    SaveChapter("a", {});
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    // Chosen explicitly, yet a loose document isn't taken along: the file alone would be without
    // its geometry. The error names it, and the link goes on leading to its place.
    Choose(*core, "contents", At("book/contents.vrkXml"));
    for (const char* const chapter : {"a.vrk", "sent/a.vrkXml"}) {
        SCOPED_TRACE(chapter);
        Save(*core, chapter);
        ExpectError(*core, "book/contents.vrkXml");
        EXPECT_EQ(Follow(*OpenDocument(At(chapter)), "contents"), At("book/contents.vrkXml"));
    }
    EXPECT_FALSE(CLitVRKReader::ListContents(At("a.vrk")).contains("contents.vrkxml"));
    EXPECT_FALSE(QFile::exists(At("sent/contents.vrkXml")));
}

TEST_F(LitHandbookTest, a_published_package_leads_to_the_loose_chapters_of_its_handbook) {
    for (const char* const folder : {"manual", "manual/chapters", "server"})
        QDir(m_folder.path()).mkdir(folder);
    const QString chapter = At("manual/chapters/a.vrkXml");
    Save(*MakeParts(), "manual/chapters/a.vrkXml");
    Save(*MakeParts(), "manual/contents.vrkXml");
    const LitRef<CLitVornic> core = OpenDocument(At("manual/contents.vrkXml"));
    Choose(*core, "rod", chapter);
    Save(*core, "manual/contents.vrkXml");
    const LitRef<CLitVornic> contents = OpenDocument(At("manual/contents.vrkXml"));
    // The second time it is saved from its new place.
    for (int i = 0; i < 2; ++i) {
        // Saved as a package in a folder apart from the manual. The chapter is loose and can't be
        // packed, so the link has to go on leading to the manual.
        Save(*contents, "server/contents.vrk");
        // Makes the open document belong to the package, so the second save starts from there.
        contents->SetDocumentPath(At("server/contents.vrk"));
        EXPECT_EQ(Follow(*contents, "rod").toStdString(), chapter.toStdString());
        EXPECT_EQ(Follow(*OpenDocument(At("server/contents.vrk")), "rod").toStdString(),
                  chapter.toStdString());
    }
    // Both may still be moved together.
    Save(*contents, "manual/contents.vrk");
    ASSERT_TRUE(QDir(m_folder.path()).rename("manual", "archive"));
    // This time the package lies in the manual. After the folder has been renamed the link has to
    // follow the way from the document to the chapter, since the full path is gone.
    EXPECT_EQ(Follow(*OpenDocument(At("archive/contents.vrk")), "rod").toStdString(),
              At("archive/chapters/a.vrkXml").toStdString());
}

TEST_F(LitHandbookTest, a_loose_document_finds_chapters_that_were_moved_with_it) {
    for (const char* const folder : {"manual", "manual/book", "manual/chapters"})
        QDir(m_folder.path()).mkdir(folder);
    const QString chapter = "manual/chapters/a", other = "manual/chapters/b";
    SaveChapter(chapter, {});
    SaveChapter(other, {});
    Save(*MakeParts(), "manual/book/contents.vrkXml");
    const LitRef<CLitVornic> core = OpenDocument(At("manual/book/contents.vrkXml"));
    // The three links lead to a package, to another package that is replaced later, and to a loose
    // document. All lie in a folder beside that of the book.
    Choose(*core, "plate", At(chapter + ".vrk"));
    Choose(*core, "rod", At(other + ".vrk"));
    Save(*MakeParts(), "manual/chapters/loose.vrkXml");
    Choose(*core, "copy", At("manual/chapters/loose.vrkXml"));
    Save(*core, "manual/book/contents.vrkXml");
    // It goes on, while another document comes in the place of the other one.
    SaveChapter(chapter, {});
    // Deleted and made anew, so this is another document under the same name. A loose handbook
    // holds no copy to compare it with, and the link has to accept what is there.
    QFile::remove(At(other + ".vrk"));
    SaveChapter(other, {});
    for (const auto& [former, place] : {std::pair{"manual", "server"}, {"server", "archive"}}) {
        SCOPED_TRACE(place);
        ASSERT_TRUE(QDir(m_folder.path()).rename(former, place));
        const QString contents = QStringLiteral("%1/book/contents.vrkXml").arg(place);
        const LitRef<CLitVornic> moved = OpenDocument(At(contents));
        EXPECT_EQ(Follow(*moved, "plate").toStdString(),
                  At(QStringLiteral("%1/chapters/a.vrk").arg(place)).toStdString());
        EXPECT_EQ(Follow(*moved, "copy").toStdString(),
                  At(QStringLiteral("%1/chapters/loose.vrkXml").arg(place)).toStdString());
        EXPECT_EQ(Follow(*moved, "rod").toStdString(),
                  At(QStringLiteral("%1/chapters/b.vrk").arg(place)).toStdString());
        Save(*moved, contents.toUtf8());
        // From the desktop, for example.
        const QString shortcut = At(place + QString(".vrkXml"));
        ASSERT_TRUE(QDir(m_folder.path()).rename(place, "elsewhere"));
        // The document is opened by a symbolic link that lies outside its folder. The chapters
        // have to be found from the real place of the file, and both paths are resolved before
        // they are compared.
        ASSERT_TRUE(QFile::link(At("elsewhere/book/contents.vrkXml"), shortcut));
        EXPECT_EQ(LitGetRealPath(Follow(*OpenDocument(shortcut), "plate")).toStdString(),
                  LitGetRealPath(At("elsewhere/chapters/a.vrk")).toStdString());
        ASSERT_TRUE(QDir(m_folder.path()).rename("elsewhere", place));
    }
    // Finding the chapters after a move may not lead to copies beside the document.
    EXPECT_EQ(QDir(At("archive/book")).entryList({"*.vrk"}).size(), 0);
}

TEST_F(LitHandbookTest, a_copied_manual_goes_on_with_its_own_chapters) {
    for (const char* const folder : {"first", "first/book", "first/chapters"})
        QDir(m_folder.path()).mkdir(folder);
    const QString packed = "/chapters/a.vrk", loose = "/chapters/b.vrkXml";
    Save(*MakeParts(), ("first" + packed).toUtf8());
    Save(*MakeParts(), ("first" + loose).toUtf8());
    // The same links once in a loose document and once in a package, since the package holds a
    // copy of the packed chapter and the loose one doesn't.
    for (const char* const name : {"/book/contents.vrkXml", "/book/contents.vrk"}) {
        Save(*MakeParts(), (QString("first") + name).toUtf8());
        const LitRef<CLitVornic> core = OpenDocument(At(QString("first") + name));
        Choose(*core, "rod", At("first" + packed));
        Choose(*core, "copy", At("first" + loose));
        Save(*core, (QString("first") + name).toUtf8());
    }
    for (const auto& [former, place] : {std::pair{"first", "second"}, {"second", "third"}}) {
        // Copies the folder with the cp command and deletes the former one at the end of the
        // round. During the round both exist, and the copy still has to use its own chapters.
        ASSERT_EQ(QProcess::execute("cp", {"-r", At(former), At(place)}), 0);
        // Also with others that have taken their places.
        const bool isReplaced = place == std::string("third");
        for (const QString& chapter : {packed, loose})
            if (isReplaced) Save(*MakeParts(), (place + chapter).toUtf8());
        for (const char* const name : {"/book/contents.vrkXml", "/book/contents.vrk"})
            for (int i = 0; i < 2; ++i) {
                SCOPED_TRACE(place + std::string(name) + std::to_string(i));
                const LitRef<CLitVornic> core = OpenDocument(At(QString(place) + name));
                for (const auto& [part, chapter] : {std::pair{"rod", packed}, {"copy", loose}}) {
                    // Follows the link as a click would before its text is read, so the reference
                    // is up to date.
                    Part(*core, part)->FollowLink();
                    QString reference = Part(*core, part)->GetLink().m_strValue;
                    reference.remove("file://");
                    CLitIOManager& io = *core->GetIOManager();
                    const QString file =
                        LitFindLinkedFile(io, reference, io.FindResourceFile(reference));
                    // A package holds the one that it means.
                    if (isReplaced && chapter == packed && !QString(name).endsWith("Xml"))
                        EXPECT_TRUE(LitIsPassingFile(file)) << file.toStdString();
                    else
                        EXPECT_EQ(file.toStdString(), At(place + chapter).toStdString());
                }
                // Saves under the same name, so the second round works with paths that were stored
                // from the new place.
                Save(*core, (QString(place) + name).toUtf8());
            }
        QDir(At(former)).removeRecursively();
    }
}

TEST_F(LitHandbookTest, return_keeps_chapters_and_pictures_alone) {
    QDir(m_folder.path()).mkdir("book");
    SaveChapter("a", {});
    Save(*OpenDocument(At("a.vrk")), "book/contents.vrkXml");
    Write("sky.png", "picture");
    Write("key.txt", "secret");
    // Which answer the Return key stands for: yes for a document or a picture, no for a text file
    // whose content the program can't judge.
    for (const auto& [name, onReturn] : {std::pair{"a.vrk", PromptAnswer::Yes},
                                         {"sky.png", PromptAnswer::Yes},
                                         {"key.txt", PromptAnswer::No}})
        for (const bool isScript : {false, true}) {
            SCOPED_TRACE(name + std::string(isScript ? " by script" : ""));
            const LitRef<CLitVornic> core = OpenDocument(At("book/contents.vrkXml"));
            Link(*Part(*core, "a"), At(name));
            ScriptedPrompts user;
            // The script answers with what Return would give, so whether the file is packed
            // follows from that default alone.
            user.answers = {onReturn};
            std::optional<platform::Unattended> script;
            // With an unattended run in effect nobody can be asked, and the file is then left out
            // whatever the default is. The object lasts for the rest of this round.
            if (isScript) script.emplace([](const QString&) {});
            Save(*core, "sent.vrk");
            EXPECT_EQ(CLitVRKReader::ListContents(At("sent.vrk")).contains(name),
                      !isScript && onReturn == PromptAnswer::Yes);
            if (isScript) continue;
            ASSERT_EQ(user.prompts.size(), 1u);
            EXPECT_EQ(user.prompts[0].onReturn, onReturn);
        }
}

TEST_F(LitDocumentTest, who_gives_up_a_save_has_answered_nothing) {
    QDir(m_folder.path()).mkdir("book");
    Save(*MakeParts(), "book/contents.vrkXml");
    const LitRef<CLitVornic> core = OpenDocument(At("book/contents.vrkXml"));
    for (const auto& [part, name] : {std::pair{"rod", "sky.svg"}, {"copy", "key.txt"}}) {
        Write(name, "content");
        Link(*Part(*core, part), At(name));
    }
    ScriptedPrompts user;
    // The first question is answered with no and the second is cancelled, which ends the save. The
    // answer already given may not be remembered.
    user.answers = {PromptAnswer::No, PromptAnswer::Cancel};
    EXPECT_FALSE(core->GetIOManager()->SaveByExtension({}, At("b.vrk"), {}));
    Save(*core, "b.vrk");
    // Two questions in the save that was given up and the same two in the next one. Had the no
    // been kept, there would be three, and one file would be missing from the package.
    EXPECT_EQ(user.texts.size(), 4);
    const auto packed = CLitVRKReader::ListContents(At("b.vrk"));
    EXPECT_TRUE(packed.contains("sky.svg") && packed.contains("key.txt"));
}

TEST_F(LitDocumentTest, the_user_decides_about_files_from_elsewhere) {
    for (const char* name : {"brought.txt", "beside.txt", "chosen.txt"})
        Write(name, "text");
    const LitRef<CLitVornic> made = MakeParts();
    Link(*Part(*made, "plate"), At("brought.txt"));
    Save(*made, "a.vrk");

    // Four kinds of files meet here: one that the package brought, one that was chosen in a
    // dialog, one that is merely linked, and in the end the last one after it has been chosen too.
    for (const auto& [answer, packed] :
         {std::pair{PromptAnswer::No, "brought.txt chosen.txt"},
          {PromptAnswer::Yes, "beside.txt brought.txt chosen.txt"}}) {
        SCOPED_TRACE(packed);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
        ScriptedPrompts user;
        // The scripted dialog returns this file. Asking for it through the platform is what makes
        // it count as chosen by the user.
        user.files = {{{At("chosen.txt")}}};
        Link(*Part(*core, "copy"), platform::askForFile({}).path());
        Link(*Part(*core, "rod"), At("beside.txt"));
        user.answers = {PromptAnswer::Cancel, answer};
        QFile::remove(At("b.vrk"));
        // The question is cancelled first: the save returns false and leaves no file behind.
        EXPECT_FALSE(core->GetIOManager()->SaveByExtension({}, At("b.vrk"), {}));
        EXPECT_FALSE(QFile::exists(At("b.vrk")));
        // The second save has to keep to the answer of the first without asking again.
        for (int i = 0; i < 2; ++i) {
            Save(*core, "b.vrk");
            EXPECT_EQ(ListResources("b.vrk"), packed);
        }
        // Whoever wants it after all chooses it.
        core->GetIOManager()->GetFileOrigins().AddChosen(At("beside.txt"));
        Save(*core, "b.vrk");
        EXPECT_EQ(ListResources("b.vrk"), "beside.txt brought.txt chosen.txt");
        // Two questions altogether: the cancelled one and the answered one. Neither the repeated
        // save nor the chosen file has led to another.
        ASSERT_EQ(user.texts.size(), 2);
        EXPECT_TRUE(user.texts[0].contains("beside.txt"));
        EXPECT_EQ(ErrorsOf(*core), "");
    }
}

TEST_F(LitDocumentTest, files_of_a_document_that_is_only_named_go_into_packages_alone) {
    for (const char* const folder : {"mine", "bought", "sent"})
        QDir(m_folder.path()).mkdir(folder);
    Write("bought/manual.txt", "text");
    const LitRef<CLitVornic> gear = MakeParts();
    Link(*Part(*gear, "rod"), At("bought/manual.txt"));
    Save(*gear, "bought/gear.vrkXml");
    WriteObjects("mine/a.vrkXml",
                 R"(<CLitAssyGroup Ident="g" IsInstanceOf="../bought/gear.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    ScriptedPrompts user;
    // The loose copy goes on naming the bought document, and that keeps its manual beside itself.
    // So there is nothing to copy and nothing to ask.
    Save(*core, "sent/a.vrkXml");
    EXPECT_EQ(user.texts, QStringList());
    Save(*core, "a.vrk");
    // A package has to hold the bought document, and with it the manual. Now the question is due,
    // and it comes once.
    EXPECT_EQ(user.texts.filter("manual.txt").size(), 1);
    EXPECT_EQ(ListResources("a.vrk"), "manual.txt");
}

TEST_F(LitDocumentTest, a_picture_given_to_a_part_of_another_document_goes_with_this_one) {
    for (const char* const folder : {"bought", "sent"})
        QDir(m_folder.path()).mkdir(folder);
    // Sets the picture by a command, as an edit of the outer document, even if the part belongs to
    // a linked one.
    const auto give = [this](const CLitVornic& core, const char* part, const QString& name) {
        QImage(4, 4, QImage::Format_RGB32).save(At(name));
        const auto change = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        const auto picture = LitMake<CLitPropPath>(u"Texture.Map.Path");
        picture->SetValue(At(name));
        change->GetMap().SetProperty(Part(core, part), picture);
        core.GetCommandManager()->PushCommand(change);
    };
    const LitRef<CLitVornic> gear = MakeParts();
    give(*gear, "rod", "bought/own.png");
    Save(*gear, "bought/gear.vrkXml");
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="g" IsInstanceOf="bought/gear.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    give(*core, "g.rod", "given.png");
    // The sub-assembly is still linked after the edit. Its own picture therefore stays with it,
    // and just the one given here has to go along.
    EXPECT_NE(Part(*core, "g.rod")->GetParent()->GetInstanceOfPath(), "");
    Save(*core, "sent/a.vrkXml");
    EXPECT_TRUE(QFile::exists(At("sent/given.png")));
    EXPECT_FALSE(QFile::exists(At("sent/own.png")));
}

TEST_F(LitDocumentTest, a_reflection_is_packed_as_it_is_seen) {
    // Writes a picture of one colour under a fixed name and sets the time of the file by hand, so
    // two versions differ in time even when they are written within one second.
    const auto write = [this](const QColor& color, int year) {
        QImage picture(4, 4, QImage::Format_RGB32);
        picture.fill(color);
        ASSERT_TRUE(picture.save(At("sky.png")));
        QFile file(At("sky.png"));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        file.setFileTime(QDateTime(QDate(year, 1, 1), QTime()), QFile::FileModificationTime);
    };
    write(Qt::red, 2020);
    const LitRef<CLitVornic> core = MakeParts();
    core->GetIOManager()->GetFileOrigins().AddChosen(At("sky.png"));
    CLitActor& rod = *Part(*core, "rod");
    // Applies the value to the part, so it shows at once, and lists it as neutral so that it is
    // saved. For a picture this is also the moment in which the file is read.
    const auto apply = [&rod](CLitProperty& value) {
        rod.FindModifier(value.GetID(), true)->Apply(&value);
        rod.AddNeutralProperty(value.GetID());
    };
    const auto effect = LitMake<CLitPropEnum>(u"Actor.Env.Effect");
    effect->SetValue(std::uint32_t(LIT_ENV_CHROMIC));
    apply(*effect);
    const auto picture = LitMake<CLitPropPath>(u"Actor.Env.Map.Path");
    picture->SetValue(At("sky.png"));
    apply(*picture);
    // The file turns green after the part has taken it up as red. The first package has to hold
    // the red that is on the screen.
    write(Qt::green, 2021);
    for (const bool isGivenAgain : {false, true}) {
        SCOPED_TRACE(isGivenAgain);
        if (isGivenAgain) apply(*picture);
        Save(*core, "a.vrk");
        const LitRef<CLitVornic> opened = OpenDocument(At("a.vrk"));
        const CLitTexture* const seen = Part(*opened, "rod")->GetTexture(1);
        ASSERT_TRUE(seen && seen->GetImage() && seen->GetImage()->HasPixels());
        // Looks at the red component of a pixel: 255 for the picture as it was seen, 0 once the
        // path has been applied again and the green one was read.
        EXPECT_EQ(seen->GetImage()->GetPixel(0, 0)[0], isGivenAgain ? 0 : 255);
    }
}

TEST_F(LitDocumentTest, a_linked_file_counts_also_when_the_package_holds_another_of_its_name) {
    for (const char* folder : {"one", "two"}) {
        QDir(m_folder.path()).mkdir(folder);
        Write(QStringLiteral("%1/manual.txt").arg(folder), folder);
    }
    const LitRef<CLitVornic> made = MakeParts();
    Link(*Part(*made, "rod"), At("one/manual.txt"));
    Save(*made, "a.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    // A second file of the same name from another folder. The package brought the first, and a
    // search by name alone would give that one for both parts.
    Link(*Part(*core, "plate"), At("two/manual.txt"));
    core->GetIOManager()->GetFileOrigins().AddChosen(At("two/manual.txt"));
    Save(*core, "b.vrk");
    // Both folders are deleted before the check, so the two texts have to come out of the package
    // under different names.
    QDir(At("one")).removeRecursively();
    QDir(At("two")).removeRecursively();
    const LitRef<CLitVornic> saved = OpenDocument(At("b.vrk"));
    for (const auto& [part, text] : {std::pair{"rod", "one"}, {"plate", "two"}}) {
        QFile file(
            saved->GetIOManager()->FindResourceFile(Part(*saved, part)->GetLink().m_strValue));
        ASSERT_TRUE(file.open(QFile::ReadOnly)) << part;
        EXPECT_EQ(file.readAll(), text);
    }
}

TEST_F(LitDocumentTest, a_package_keeps_what_it_holds_when_the_files_are_gone) {
    for (const char* folder : {"one", "two"}) {
        QDir(m_folder.path()).mkdir(folder);
        Write(QStringLiteral("%1/manual.txt").arg(folder), folder);
    }
    const LitRef<CLitVornic> made = MakeParts();
    Link(*Part(*made, "rod"), At("two/manual.txt"));
    Save(*made, "a.vrk", "secret");
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetIOManager()->AddKnownPassword("secret");
    core->GetIOManager()->OpenModel(At("a.vrk"));
    core->GetSceneManager()->UpdateScene();
    Link(*Part(*core, "plate"), At("one/manual.txt"));
    core->GetIOManager()->GetFileOrigins().AddChosen(At("one/manual.txt"));
    // In the new package the files have changed their names.
    Save(*core, "b.vrk");
    QDir(At("one")).removeRecursively();
    QDir(At("two")).removeRecursively();
    // Saves to the same file twice, then to another and back. Each time the copies have to be
    // taken from a package, which may be the very one that is being replaced.
    for (const char* const name : {"b.vrk", "b.vrk", "c.vrk", "b.vrk"}) {
        SCOPED_TRACE(name);
        // Deletes the folder into which the files were unpacked, so the save can't simply copy
        // them from there.
        QDir(core->GetIOManager()->CopyPathList().value(0)).removeRecursively();
        Save(*core, name);
        const LitRef<CLitVornic> saved = OpenDocument(At(name));
        for (const auto& [part, text] : {std::pair{"rod", "two"}, {"plate", "one"}}) {
            QFile file(
                saved->GetIOManager()->FindResourceFile(Part(*saved, part)->GetLink().m_strValue));
            ASSERT_TRUE(file.open(QFile::ReadOnly)) << part;
            EXPECT_EQ(file.readAll(), text);
        }
    }
    // It was saved with copies beside it, and their folder was moved.
    QDir(m_folder.path()).mkdir("far");
    Save(*core, "far/d.vrkXml");
    ASSERT_TRUE(QDir(m_folder.path()).rename("far", "farther"));
    // Saved from the package after the loose copies have moved away. Both files are still
    // expected, the second with a number because the names collide.
    Save(*core, "d.vrk");
    EXPECT_EQ(ListResources("d.vrk"), "manual.txt manual_1.txt");
    // Nobody has it any more.
    for (const char* const name : {"a.vrk", "b.vrk", "c.vrk", "d.vrk"})
        QFile::remove(At(name));
    QDir(core->GetWorkFolder()).removeRecursively();
    QDir(core->GetIOManager()->CopyPathList().value(0)).removeRecursively();
    // With the packages and the unpacked copies gone, the file can't be found anywhere. The save
    // still succeeds, but it has to name what is missing.
    EXPECT_TRUE(core->GetIOManager()->SaveByExtension(At("b.vrk"), At("b.vrk"), {}));
    ExpectError(*core, "manual.txt");
}

TEST_F(LitDocumentTest, a_package_takes_a_file_again_that_was_away_for_a_while) {
    const LitRef<CLitVornic> core = MakeParts();
    Link(*Part(*core, "rod"), At("manual.txt"));
    Write("manual.txt", "former");
    Save(*core, "a.vrk");
    for (const char* const text : {"corrected", "once more"}) {
        QFile::remove(At("manual.txt"));
        // Saved while the file is away: the package that is being replaced has to hand its copy on
        // to the new one.
        Save(*core, "a.vrk");
        EXPECT_EQ(ListResources("a.vrk"), "manual.txt");
        Write("manual.txt", text);
        Save(*core, "a.vrk");
        const LitRef<CLitVornic> saved = OpenDocument(At("a.vrk"));
        QFile packed(saved->GetIOManager()->FindResourceFile(At("manual.txt")));
        ASSERT_TRUE(packed.open(QFile::ReadOnly));
        // Once the file is back, its new text counts and not the copy that was kept in the
        // meantime. The second round checks that this works after a copy was kept once.
        EXPECT_EQ(packed.readAll(), text);
    }
}

// A lost file may be replaced by an earlier copy just when that is what the document last had. The
// two rounds give copies with another text: an older one of the document itself, and one of a
// different document.
TEST_F(LitDocumentTest, copies_of_anything_else_never_stand_for_a_file_that_is_gone) {
    const auto save = [this](const CLitVornic& core, const char* text, const char* name) {
        Write("stick/manual.txt", text);
        Save(core, name);
    };
    for (const bool isOwn : {true, false}) {
        SCOPED_TRACE(isOwn ? "corrected since" : "package of another document");
        QDir(m_folder.path()).mkdir("stick");
        const LitRef<CLitVornic> core = MakeParts(), other = MakeParts();
        for (const CLitVornic* document : {core.get(), other.get()})
            Link(*Part(*document, "rod"), At("stick/manual.txt"));
        save(*core, "old", "a.vrk");
        if (isOwn) {
            // The loose save puts a newer copy beside the document, which is then deleted. What
            // remains is the old text in the package, and packing that silently would undo the
            // correction.
            save(*core, "new", "b.vrkXml");
            QFile::remove(At("manual.txt"));
        } else {
            // Another document replaces the package under the same name, so the entry there was
            // never this document's file.
            save(*other, "others", "a.vrk");
        }
        QDir(At("stick")).removeRecursively();
        Save(*core, "c.vrk");
        EXPECT_EQ(ListResources("c.vrk"), "");
        // Nothing is packed in either round, and the error names the file.
        ExpectError(*core, "manual.txt");
    }
}

TEST_F(LitDocumentTest, drawings_take_their_style_sheets_along) {
    for (const char* folder : {"looks", "far"})
        QDir(m_folder.path()).mkpath(folder);
    Write("looks/own.css", ".a{fill:red}");
    Write("secret.txt", "text");
    // One of the two sheets lies in a folder below the drawing, the other names a text file that
    // isn't a style sheet by its name. The first belongs to the drawing, the second has to be
    // asked about.
    Write("plan.svg", R"(<?xml-stylesheet type="text/css" href="looks/own.css"?>)"
                      R"(<?xml-stylesheet type="text/css" href="secret.txt"?><svg/>)");
    Save(*MakeParts(), "a.vrk");
    for (const auto& [name, place] : {std::pair{"b.vrk", ""}, {"far/b.vrkXml", "far"}}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
        Link(*Part(*core, "rod"), At("plan.svg"));
        core->GetIOManager()->GetFileOrigins().AddChosen(At("plan.svg"));
        ScriptedPrompts user;
        user.answers = {PromptAnswer::No};
        Save(*core, name);
        ASSERT_EQ(user.texts.size(), 1);
        // The question mentions just the doubtful file. The other goes along without a word.
        EXPECT_TRUE(user.texts[0].contains("secret.txt") && !user.texts[0].contains("own.css"));

        const LitRef<CLitVornic> saved = OpenDocument(At(name));
        const QString plan =
            *place ? At("far/plan.svg") : saved->GetIOManager()->FindResourceFile(At("plan.svg"));
        EXPECT_NE(plan, At("plan.svg"));
        // The sheet ends up directly beside the drawing and no longer in a folder of its own, so
        // the reference inside the drawing has to have been adapted. The declined one isn't
        // listed.
        EXPECT_EQ(LitListStyleSheets(plan), QStringList(QFileInfo(plan).dir().filePath("own.css")));
    }
}

// Follows two drawings through a chain of saves in both formats. Their sheets share a name, so in
// one folder at least one has to be renamed, and the drawing has to be told.
TEST_F(LitDocumentTest,
       drawings_keep_their_looks_beside_others_whose_style_sheets_are_called_the_same) {
    const LitRef<CLitVornic> made = MakeParts();
    LinkDrawings(*made);
    // Its own one is missing, and no other takes its place.
    Write("bare.svg", R"(<?xml-stylesheet type="text/css" href="lost/own.css"?><svg/>)");
    Link(*Part(*made, "copy"), At("bare.svg"));
    for (const char* folder : {"far", "farther"})
        QDir(m_folder.path()).mkdir(folder);
    Save(*made, "a.vrk");
    // From a package, and from where a document was saved before.
    for (const auto& [from, to] : {std::pair{"a.vrk", "b.vrk"},
                                   {"b.vrk", "far/c.vrkXml"},
                                   {"far/c.vrkXml", "d.vrk"},
                                   {"far/c.vrkXml", "farther/e.vrkXml"},
                                   {"b.vrk", "farther/f.vrkXml"}}) {
        // Each step opens the result of an earlier one, so an error in the names would be carried
        // on and show at the next.
        Save(*OpenDocument(At(from)), to);
        ExpectLooks(to);
        const LitRef<CLitVornic> saved = OpenDocument(At(to));
        const QString bare =
            saved->GetIOManager()->FindResourceFile(Part(*saved, "copy")->GetLink().m_strValue);
        EXPECT_TRUE(QFile::exists(bare));
        // The drawing whose sheet never existed still has none, although sheets of that name have
        // been put beside it by now.
        EXPECT_EQ(LitListStyleSheets(bare), QStringList()) << to;
    }
}

TEST_F(LitDocumentTest, drawings_come_back_together_with_their_style_sheets) {
    for (const std::vector<QString>& lost : {std::vector<QString>{"red/red.svg", "blue/blue.svg"},
                                             {"red/looks/own.css", "blue/looks/own.css"},
                                             {"red/red.svg", "blue/looks/own.css"}}) {
        SCOPED_TRACE(lost[0].toStdString());
        const LitRef<CLitVornic> core = MakeParts();
        LinkDrawings(*core);
        // Encrypted, short entries have no check value.
        Save(*core, "a.vrk", "secret");
        // Chooses the files again, so the document would use those on disk. Some of them are then
        // deleted, and the copies in the package have to take their place.
        for (const char* const file :
             {"red/red.svg", "blue/blue.svg", "red/looks/own.css", "blue/looks/own.css"})
            core->GetIOManager()->SetChosenFile(At(file));
        for (const QString& file : lost)
            QFile::remove(At(file));
        // The drawing or its sheet may be missing, or one of each. What comes back from the
        // package has to be joined with what is on disk, and the second round does this with a
        // package written that way.
        for (int i = 0; i < 2; ++i) {
            Save(*core, "a.vrk");
            ExpectLooks("a.vrk");
        }
    }
}

TEST_F(LitDocumentTest, documents_from_elsewhere_are_not_packed_unasked) {
    Save(*MakeParts(), "secret.vrkXml");
    QDir(m_folder.path()).mkdir("mail");
    // The two ways in which a document can refer to another one's geometry: as a sub-assembly, and
    // directly by the geometry file.
    for (const char* tree :
         {R"(<CLitAssyGroup Ident="a" IsInstanceOf="../secret.vrkXml"/>)",
          R"(<CLitActorMesh Ident="a" IdentGeom="Ref:Ext:../secret.vrkGeom#"/>)"}) {
        WriteObjects("mail/a.vrkXml", tree);
        ScriptedPrompts user;
        user.answers = {PromptAnswer::No};
        // The file lies outside the folder of the document, and the user declines. Without it the
        // package would be incomplete, so there is no save at all.
        EXPECT_FALSE(OpenDocument(At("mail/a.vrkXml"))
                         ->GetIOManager()
                         ->SaveByExtension({}, At("b.vrk"), {}));
        EXPECT_TRUE(user.texts.value(0).contains("secret.vrkGeom"));
    }
}

TEST_F(LitDocumentTest, a_project_goes_on_with_the_history_of_its_document) {
    Save(*MakeParts(), "a.vrk");
    Save(*OpenDocument(At("a.vrk")), "a.vrkProj");
    Save(*OpenDocument(At("a.vrkProj")), "a.vrkProj");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkProj"));
    QStringList versions;
    for (const auto& entry : core->GetProjectSet()->GetVersionHistory().m_entries)
        versions << entry->GetVersionNumber();
    // One version from the package and two from the saves of the project. The project begins with
    // the history of the document from which it was made.
    EXPECT_EQ(versions, (QStringList{"1.0.0", "1.0.1", "1.0.2"}));
}

TEST_F(LitDocumentTest, a_project_finds_its_files_also_when_it_was_named_from_the_working_folder) {
    ASSERT_TRUE(QDir(At("")).mkdir("sub"));
    for (const char* const name : {"a.vrkProj", "sub/a.vrkProj"}) {
        SCOPED_TRACE(name);
        // The path is relative to the folder in which the program runs, as on a command line. The
        // project still has to name its files relative to itself, without that folder.
        const QString path = QDir().relativeFilePath(At(name));
        // The second save is that of an open project.
        for (int save = 0; save < 2; ++save) {
            // The first save makes the project from a new document, the second one has a project
            // that was opened by the relative path.
            const LitRef<CLitVornic> core = save ? OpenDocument(path) : MakeParts();
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension(core->GetDocumentPath(), path, {}));
            EXPECT_EQ(core->GetProjectSet()->GetProductRoot(), "a.vrkXml");
            EXPECT_EQ(core->GetProjectSet()->GetViewRoot(), "a.vrkView");
        }
    }
}

TEST_F(LitDocumentTest, a_package_made_of_a_project_has_all_of_its_versions) {
    Save(*MakeParts(), "a.vrkProj");
    Save(*OpenDocument(At("a.vrkProj")), "a.vrkProj");
    // Another program has made the product anew.
    platform::XmlDocument product;
    ASSERT_TRUE(product.load(At("a.vrkXml")));
    // Removes the history from the product, which leaves the project's own list as the one place
    // where the earlier versions can be found.
    for (const platform::XmlElement& section : product.documentElement().children("Server"))
        if (const platform::XmlElement history = section.child("VersionHistory")) history.remove();
    ASSERT_TRUE(product.save(At("a.vrkXml")));
    Save(*OpenDocument(At("a.vrkProj")), "b.vrk");
    const LitRef<CLitVornic> core = OpenDocument(At("b.vrk"));
    QStringList versions;
    for (const auto& entry : core->GetIOManager()->GetVersionHistory()->m_entries)
        versions << entry->GetVersionNumber();
    EXPECT_EQ(versions, (QStringList{"1.0.0", "1.0.1", "1.0.2"}));
}

TEST_F(LitDocumentTest, no_version_of_a_project_means_two_saves) {
    // Files say what the clock showed, not in which zone.
    const QByteArray zone = qgetenv("TZ");
    // Distinguishes a variable that was unset from an empty one: a null array means that it has to
    // be removed again.
    const auto restore =
        qScopeGuard([&zone] { zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone); });
    // A zone nine hours ahead of UTC. A time that is written without its zone and then read as UTC
    // would differ, and one save would seem to be two.
    qputenv("TZ", "<+09>-9");
    Save(*MakeParts(), "a.vrkProj");
    LitRef<CLitVornic> core = OpenDocument(At("a.vrkProj"));
    // Reads the list of the project if there is one and that of the document otherwise, and refers
    // to the variable, so it also works after another document was opened.
    const auto getHistory = [&core] {
        const CLitProjectSet* const project = core->GetProjectSet();
        return (project ? project->GetVersionHistory() : *core->GetIOManager()->GetVersionHistory())
            .GetHistoryText();
    };
    Save(*core, "copy.vrk");
    const QString history = getHistory();
    Save(*core, "a.vrkProj");
    // Two line breaks separate three entries. The text begins with the latest save and ends with
    // the former history, so nothing in between was doubled or changed.
    EXPECT_EQ(getHistory().count("\r\n"), 2);
    EXPECT_TRUE(getHistory().startsWith("1.0.2 (3)"));
    EXPECT_TRUE(getHistory().endsWith(history));
    core = OpenDocument(At("copy.vrk"));
    EXPECT_EQ(getHistory(), history);
}

TEST_F(LitDocumentTest, a_prepared_save_of_a_project_follows_those_of_its_document_alone) {
    // As the document's properties do, which leave the date to the save.
    const auto prepare = [](CLitVersionHistoryList& history, const QDateTime& date) {
        history.m_previousVersion = history.m_currentVersion;
        history.m_currentVersion = history.GetOfferedVersion();
        history.m_nSaveCounter = history.GetNextSaveNumber();
        history.m_pending = LitMake<CLitVersionHistory>(
            history.m_currentVersion, history.m_nSaveCounter, QString(), date, QString(), "");
    };
    const LitRef<CLitVornic> made = MakeParts();
    prepare(*made->GetIOManager()->GetVersionHistory(), {QDate(2020, 5, 17), QTime(12, 0)});
    Save(*made, "a.vrkProj");
    // Saves the product by itself, without the project, so its history is one entry ahead of the
    // project's.
    Save(*OpenDocument(At("a.vrkXml")), "a.vrkXml");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkProj"));
    CLitVersionHistoryList& history = core->GetProjectSet()->GetVersionHistory();
    // Both lists are prepared, that of the project and that of the document. The one save that
    // follows may add one entry and not one for each.
    prepare(history, {});
    prepare(*core->GetIOManager()->GetVersionHistory(), {});
    Save(*core, "a.vrkProj");
    QStringList saves;
    for (const auto& entry : history.m_entries)
        saves << QStringLiteral("%1 (%2)").arg(entry->GetVersionNumber(),
                                               QString::number(entry->GetAutoSaveNumber()));
    EXPECT_EQ(saves, (QStringList{"1.0.0 (1)", "1.0.1 (2)", "1.0.2 (3)"}));
}

TEST_F(LitDocumentTest, a_project_replaces_no_product_but_its_own) {
    QDir(m_folder.path()).mkpath("mail/parts");
    // Each row gives the product named by the project, where that file lies, the project that is
    // saved, and the product file that may be written.
    const struct {
        const char *named, *product, *project, *written;
    } cases[] = {
        {"../mine.vrkXml", "mine.vrkXml", "mail/a.vrkProj", "mail/a.vrkXml"},
        {"mine.vrkXml", "mail/mine.vrkXml", "b.vrkProj", "b.vrkXml"},
        {"parts/p.vrkXml", "mail/parts/p.vrkXml", "mail/a.vrkProj", "mail/parts/p.vrkXml"}};
    for (const auto& [named, product, target, written] : cases) {
        SCOPED_TRACE(named);
        Save(*MakeParts(), product);
        // Remembers the user's file and the one about to be written. In the first row the project
        // names a product outside its folder, which has to remain as it is while a new one is
        // written beside the project.
        const QByteArray mine = Read("mine.vrkXml"), before = Read(written);
        const auto project = LitMake<CLitProjectSet>();
        project->SetProductRoot(named);
        // Written directly as a project file, so it can name a product that the program itself
        // wouldn't have chosen.
        ASSERT_TRUE(project->SaveFile(At("mail/a.vrkProj")));
        Save(*OpenDocument(At("mail/a.vrkProj")), target);
        EXPECT_EQ(Read("mine.vrkXml"), mine);
        EXPECT_NE(Read(written), before);
        // Whatever was written, the project has to be complete when it is opened again.
        EXPECT_EQ(HeightOf(*OpenDocument(At(target)), "rod"), 3);
    }
}

TEST_F(LitDocumentTest, files_beside_the_product_of_a_project_go_along) {
    for (const char* folder : {"parts", "far"})
        QDir(m_folder.path()).mkpath(folder);
    Write("parts/manual.txt", "text");
    const LitRef<CLitVornic> made = MakeParts();
    // The link has no folder, so it is meant relative to the product in "parts" and not to the
    // project above it.
    Link(*Part(*made, "rod"), "manual.txt");
    Save(*made, "parts/p.vrkXml");
    const auto project = LitMake<CLitProjectSet>();
    project->SetProductRoot("parts/p.vrkXml");
    ASSERT_TRUE(project->SaveFile(At("a.vrkProj")));
    const ScriptedPrompts user;
    Save(*OpenDocument(At("a.vrkProj")), "b.vrk");
    EXPECT_EQ(ListResources("b.vrk"), "manual.txt");
    Save(*OpenDocument(At("a.vrkProj")), "far/b.vrkXml");
    EXPECT_EQ(Read("far/manual.txt"), "text");
    EXPECT_EQ(user.texts, QStringList());
}

TEST_F(LitDocumentTest, a_project_replaces_only_the_files_that_it_has_read) {
    // The animation and the views that the project names, the project that is saved, and the files
    // that may be replaced by this. If the project names none, those beside the product aren't its
    // own.
    const struct {
        const char *scenario, *views, *target, *replaced;
    } cases[] = {{"", "", "a.vrkProj", "p.vrkXml"},
                 {"b.vrkSce", "b.vrkView", "a.vrkProj", "b.vrkSce b.vrkView p.vrkXml"},
                 {"b.vrkSce", "b.vrkView", "c.vrkProj", ""}};
    const QByteArray mark = "<!-- as it was -->";
    for (const auto& [scenario, views, target, replaced] : cases) {
        SCOPED_TRACE(testing::Message() << target << " with " << scenario);
        Save(*MakeParts(), "p.vrkXml");
        Write("b.vrkSce", Read("p.vrkSce"));
        Write("b.vrkView", Read("p.vrkView"));
        const QStringList files{"b.vrkSce", "b.vrkView", "p.vrkSce", "p.vrkView", "p.vrkXml"};
        // Adds a comment behind the XML of each file. A file that is written anew loses it, so its
        // absence tells that the file was replaced.
        for (const QString& file : files)
            Write(qPrintable(file), Read(file) + mark);
        const auto project = LitMake<CLitProjectSet>();
        project->SetProductRoot("p.vrkXml");
        project->SetScenarioRoot(scenario);
        project->SetViewRoot(views);
        ASSERT_TRUE(project->SaveFile(At("a.vrkProj")));

        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkProj"));
        // Saved twice, since after the first time the document knows other files as its own, and
        // the second may not reach further than the first.
        Save(*core, target);
        Save(*core, target);
        QStringList changed;
        for (const QString& file : files)
            if (!Read(file).endsWith(mark)) changed << file;
        EXPECT_EQ(changed.join(u' ').toStdString(), replaced);
        const LitRef<CLitVornic> again = OpenDocument(At(target));
        // Leaving files alone mustn't mean that something is missing from the project.
        EXPECT_EQ(ErrorsOf(*again), "");
        EXPECT_EQ(HeightOf(*again, "rod"), 3);
    }
}

TEST_F(LitDocumentTest, settings_from_the_open_dialog_hold_for_one_document) {
    Save(*MakeParts(), "a.vrk");
    CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
    CLitProjectSet::Pending()->SetLoadVisibleActorsOnly(true);
    // The pending settings are used up by the first opening, in which the hidden copy has no
    // geometry. The next opening has the usual settings and gives 1.
    EXPECT_EQ(HeightOf(*OpenDocument(At("a.vrk")), "copy"), -1);
    EXPECT_EQ(HeightOf(*OpenDocument(At("a.vrk")), "copy"), 1);
}

TEST_F(LitDocumentTest, rights_hold_while_geometry_waits) {
    const LitRef<CLitVornic> core = MakeParts();
    Part(*core, "rod")->SetVisibilityState(LIT_INVISIBLE, true);
    // With the copy hidden from the start, all three parts are invisible now, and no geometry has
    // to be read on opening.
    Part(*core, "plate")->SetVisibilityState(LIT_INVISIBLE, true);
    core->GetIOManager()->m_record.m_bHasRights = true;
    core->GetIOManager()->m_record.m_nRights = LIT_RIGHT_BOM;
    Save(*core, "a.vrk");
    CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
    CLitProjectSet::Pending()->SetLoadScenario(true);
    // The rights have to be known from the file although the geometry in it hasn't been touched.
    EXPECT_EQ(GetLoadSaveFlags(OpenDocument(At("a.vrk"))->GetIOManager()->m_record, 0),
              std::uint32_t(LIT_RIGHT_BOM));
}

TEST_F(LitDocumentTest, projects_name_their_files) {
    Save(*MakeParts(), "a.vrkProj");
    // The project file itself holds no parts. They are found through the files that it names, and
    // this one has to lie beside it.
    EXPECT_TRUE(QFile::exists(At("a.vrkXml")));
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkProj"));
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_EQ(HeightOf(*core, "rod"), 3);
    EXPECT_TRUE(core->GetProjectSet());
}

TEST_F(LitDocumentTest, files_that_are_no_documents_are_refused) {
    // A text that isn't XML, a document with an entity definition and a file of no length: all
    // three are refused with the same words.
    Write("text.vrkXml", "Dear Sir or Madam,");
    Write("bomb.vrkXml", R"(<!DOCTYPE a [<!ENTITY b "bbbbbbbb">]><DocumentVRK>&b;</DocumentVRK>)");
    Write("empty.vrk", "");
    for (const char* name : {"text.vrkXml", "bomb.vrkXml", "empty.vrk"})
        ExpectError(*OpenDocument(At(name)), "can't be opened");
}

TEST_F(LitDocumentTest, groups_may_be_nested_without_end) {
    // Far more levels than a reader that calls itself for each level could take on an ordinary
    // stack. The test passes if the opening returns and reports something.
    constexpr int DEPTH = 50'000;
    WriteObjects("deep.vrkXml", QByteArray(R"(<CLitAssyGroup Ident="g">)").repeated(DEPTH) +
                                    QByteArray("</CLitAssyGroup>").repeated(DEPTH));
    const LitRef<CLitVornic> core = OpenDocument(At("deep.vrkXml"));
    EXPECT_NE(ErrorsOf(*core), "");
}

TEST_F(LitDocumentTest, levels_count_on_in_documents_within_documents) {
    // Neither of the files exceeds 512 levels by itself, but together they have 400 + 1 + 400 =
    // 801. The limit is reached just when the count goes on across the border between the
    // documents.
    constexpr int DEPTH = 400;
    WriteObjects("deep.vrkXml", QByteArray(R"(<CLitAssyGroup Ident="g">)").repeated(DEPTH) +
                                    R"(<CLitAssyGroup Ident="i" IsInstanceOf="inner.vrkXml"/>)" +
                                    QByteArray("</CLitAssyGroup>").repeated(DEPTH));
    WriteObjects("inner.vrkXml", QByteArray(R"(<CLitAssyGroup Ident="g">)").repeated(DEPTH) +
                                     QByteArray("</CLitAssyGroup>").repeated(DEPTH));
    const LitRef<CLitVornic> core = OpenDocument(At("deep.vrkXml"));
    std::vector<CLitKAssyGroup*> groups;
    core->GetSceneManager()->ListAssyGroups(groups);
    // The deepest group lies at exactly 512, so everything above the limit was kept and nothing
    // below it came in.
    EXPECT_EQ(std::ranges::max(groups, {}, &CLitKAssyGroup::GetDepth)->GetDepth(), 512);
}

TEST_F(LitDocumentTest, a_package_inside_a_document_brings_its_pictures_from_the_web) {
    const LitRef<CLitVornic> core = MakeParts();
    const auto path = LitMake<CLitPropPath>(u"Texture.Map.Path");
    path->SetValue("http://127.0.0.1:1/skin.png");
    Part(*core, "rod")->SetNeutralValue(path.get());
    QImage skin(2, 2, QImage::Format_RGB32);
    skin.fill(Qt::red);
    ASSERT_TRUE(skin.save(At("skin.png")));
    // Supplies the picture for the web path from a file, as if it had been fetched before. The
    // package takes it along, and the outer document has to find it by the same path without the
    // web.
    core->GetIOManager()->SetResource(path->GetValue(), At("skin.png"));
    Save(*core, "inner.vrk");
    QFile::remove(At("skin.png"));

    WriteObjects("outer.vrkXml", R"(<CLitAssyGroup Ident="p" IsInstanceOf="inner.vrk"/>)");
    const LitRef<CLitVornic> outer = OpenDocument(At("outer.vrkXml"));
    ASSERT_TRUE(Part(*outer, "p.rod"));
    const auto* const found = dynamic_cast<const CLitPropPath*>(
        Part(*outer, "p.rod")->GetNeutralProperty(IdOf(path->GetName())));
    ASSERT_TRUE(found);
    // Compares the pixels, so it has to be this picture and not merely some file.
    EXPECT_EQ(QImage(outer->GetIOManager()->FindResourceFile(found->GetValue())), skin);
}

TEST_F(LitDocumentTest, an_animation_or_views_alone_are_no_document) {
    Save(*MakeParts(), "a.vrkXml");
    // The two files that a loose document puts beside itself can't stand alone. The message tells
    // the user what to do instead of calling them damaged.
    for (const char* name : {"a.vrkSce", "a.vrkView"})
        ExpectError(*OpenDocument(At(name)), "Open the document first");
}

TEST_F(LitDocumentTest, unknown_objects_and_values_are_left_out) {
    for (
        const char* const objects :
        {R"(<CLitTeapot Ident="t"/><CLitAssyGroup Ident="g"/>)",
         R"(<CLitAssyGroup Ident="g"><Neutral><Meta.Cost Value="1"/></Neutral></CLitAssyGroup>)"}) {
        SCOPED_TRACE(objects);
        WriteObjects("a.vrkXml", objects);
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        EXPECT_EQ(ErrorsOf(*core), "");
        EXPECT_TRUE(core->GetSceneManager()->FindNodeByPath("g"));

        // Nobody loses them unasked.
        const QByteArray before = Read("a.vrkXml");
        ScriptedPrompts user;
        user.answers = {PromptAnswer::No};
        // The save knows what was left out on opening and asks before it writes a file without it.
        // After a no the file is the same byte for byte.
        EXPECT_FALSE(core->GetIOManager()->SaveByExtension({}, At("a.vrkXml"), {}));
        EXPECT_TRUE(user.texts.value(0).contains("Saving will remove them"));
        EXPECT_EQ(Read("a.vrkXml"), before);
    }
}

TEST_F(LitDocumentTest, undefined_values_of_sub_assemblies_are_not_packed_away_unasked) {
    WriteObjects("inner.vrkXml", R"(<CLitAssyGroup Ident="g"><Neutral><Meta.Cost Value="1"/>)"
                                 "</Neutral></CLitAssyGroup>");
    WriteObjects("outer.vrkXml", R"(<CLitAssyGroup Ident="i" IsInstanceOf="inner.vrkXml"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("outer.vrkXml"));
    ScriptedPrompts user;
    // They stay in their file.
    Save(*core, "copy.vrkXml");
    EXPECT_EQ(user.texts.size(), 0);
    user.answers = {PromptAnswer::No};
    // A package has to hold the sub-assembly itself, and the value that has no definition would be
    // lost on the way. So it is asked here and not in the loose format.
    EXPECT_FALSE(core->GetIOManager()->SaveByExtension({}, At("copy.vrk"), {}));
    EXPECT_TRUE(user.texts.value(0).contains("Saving will remove them"));
}

TEST_F(LitDocumentTest, what_stands_in_damaged_files_beside_a_document_isnt_saved_away_unasked) {
    const QByteArray document = R"(<DocumentVRK Version="6.9">)"
                                R"(<Server Type="PropertyDefinitions" FileName="props.xml"/>)"
                                R"(<Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1">)"
                                R"(<CLitAssyGroup Ident="g"><Neutral><Meta.Number Value="SC-1"/>)"
                                R"(</Neutral></CLitAssyGroup></CLitAssyRoot></Server>)"
                                R"(</DocumentVRK>)";
    // The project names the product and the views expressly, while the document refers to its
    // definitions by a file name.
    const auto project = LitMake<CLitProjectSet>();
    project->SetProductRoot("a.vrkXml");
    project->SetViewRoot("a.vrkView");
    const QByteArray definitions = R"(<MetaProperties><Meta Name="Meta.Number" Type="String"/>)"
                                   R"(</MetaProperties>)";
    const QByteArray views = R"(<ViewsVRK Version="6.9"><Server Type="CLitList">)"
                             R"(<CLitView Ident="v" Name="Front"/></Server></ViewsVRK>)";
    // Each row gives the file that is opened, the contents of the two files beside it, and the
    // name of the one that is missed, or an empty text if nothing is. Content cut short by five
    // bytes is no longer well-formed XML.
    const struct {
        const char* opened;
        QByteArray definitions;
        QByteArray views;
        const char* missed;
    } cases[] = {
        {"a.vrkXml", definitions, views, ""},
        {"a.vrkXml", {}, views, "props.xml"},
        {"a.vrkXml", definitions.chopped(5), views, "props.xml"},
        {"a.vrkXml", definitions, views.chopped(5), "a.vrkView"},
        {"a.vrkXml", definitions, {}, ""},
        {"a.vrkProj", definitions, views, ""},
        {"a.vrkProj", definitions, views.chopped(5), "a.vrkView"},
        {"a.vrkProj", definitions, {}, "a.vrkView"},
    };
    for (const auto& [opened, ofProperties, ofViews, missed] : cases) {
        SCOPED_TRACE(testing::Message() << opened << " without " << missed);
        Write("a.vrkXml", document);
        ASSERT_TRUE(project->SaveFile(At("a.vrkProj")));
        for (const auto& [name, text] :
             {std::pair("props.xml", ofProperties), std::pair("a.vrkView", ofViews)}) {
            QFile::remove(At(name));
            // An empty content stands for a file that doesn't exist. For the loose document a
            // missing view file is normal, as it may never have had views; for a project that
            // names it, this is a loss.
            if (!text.isEmpty()) Write(name, text);
        }
        const LitRef<CLitVornic> core = OpenDocument(At(opened));
        ScriptedPrompts user;
        user.answers = {PromptAnswer::No};
        const bool isSaved = core->GetIOManager()->SaveByExtension(At(opened), At(opened), {});
        // The save goes through just when nothing is missed. Otherwise there is one question, and
        // the no in the script ends it.
        EXPECT_EQ(isSaved, !*missed);
        EXPECT_EQ(user.texts.size(), *missed ? 1 : 0);
        if (*missed)
            ExpectError(*core, missed);
        else
            EXPECT_EQ(ErrorsOf(*core), "");
    }
}

// One view is stored in the document and two in the file beside it. The order of the whole list
// has to be kept across both.
TEST_F(LitDocumentTest, views_keep_their_order_wherever_they_are_stored) {
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="g"/>)");
    Write("a.vrkXml",
          Read("a.vrkXml")
              .replace("</DocumentVRK>", R"(<Server Type="CLitList"><CLitView Ident="1"/>)"
                                         "</Server></DocumentVRK>"));
    Write("a.vrkView", R"(<ViewsVRK Version="6.9"><Server Type="CLitList"><CLitView Ident="2"/>)"
                       R"(<CLitView Ident="3"/></Server></ViewsVRK>)");
    const auto listViews = [](const CLitVornic& core) {
        QString names;
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
            if (!view->m_bBuiltIn) names += view->GetName();
        return names.toStdString();
    };
    // New ones are added at the end, in the middle, and at the beginning.
    std::string wanted = "123";
    // From "123" the places 3, 2 and 0 give "123d", "12c3d" and "a12c3d", as the letter of a new
    // view is "a" plus its place. The positions are at the end, between old views and at the
    // front.
    for (const std::size_t place : {3, 2, 0}) {
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        ASSERT_EQ(listViews(*core), wanted);
        const auto view = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
        const char name = char('a' + place);
        view->SetName(QString(QLatin1Char(name)));
        core->GetViewportManager()->GetViews().InsertUnique(view, place);
        wanted.insert(place, 1, name);
        Save(*core, "a.vrkXml");
    }
    EXPECT_EQ(listViews(*OpenDocument(At("a.vrkXml"))), wanted);
}

TEST_F(LitDocumentTest, views_of_sub_assemblies_keep_the_order_that_a_document_gives_them) {
    for (const auto& [file, views] :
         {std::pair("a.vrkXml", R"(<CLitView Ident="1"/><CLitView Ident="2"/>)"),
          std::pair("b.vrkXml", R"(<CLitView Ident="3"/>)")}) {
        WriteObjects(file, R"(<CLitAssyGroup Ident="g"/>)");
        Write(file, Read(file).replace("</DocumentVRK>", QByteArray(R"(<Server Type="CLitList">)") +
                                                             views + "</Server></DocumentVRK>"));
    }
    WriteObjects("around.vrkXml", R"(<CLitAssyGroup Ident="a" IsInstanceOf="a.vrkXml"/>)"
                                  R"(<CLitAssyGroup Ident="b" IsInstanceOf="b.vrkXml"/>)");
    const auto listViews = [](const CLitVornic& core) {
        QString names;
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
            if (!view->m_bBuiltIn) names += view->GetName();
        return names.toStdString();
    };
    const LitRef<CLitVornic> core = OpenDocument(At("around.vrkXml"));
    CLitViewportManager& manager = *core->GetViewportManager();
    const auto own = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
    own->SetName("o");
    manager.GetViews().AddUnique(own);
    ASSERT_EQ(listViews(*core), "123o");
    const auto order = LitMake<CLitCmdChangeViewsOrder>(&manager);
    // Moving before null means moving to the end. Starting with "123o", the steps for o, 2 and 1
    // give "123o", "13o2" and "3o21".
    for (const char* const name : {"o", "2", "1"})
        order->MoveViewBefore(manager.FindViewByReference(QString("guid:") + name), nullptr);
    core->GetCommandManager()->PushCommand(order);
    Save(*core, "around.vrkXml");
    EXPECT_EQ(listViews(*OpenDocument(At("around.vrkXml"))), "3o21");

    CLitVornicPreferences::GetInstance().SetLoadProduct(false);
    const LitRef<CLitVornic> late = OpenDocument(At("around.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadProduct(true);
    // Before the sub-assemblies are loaded, the document has its own view alone. When the others
    // arrive they have to take the places that the stored order gives them and not simply follow
    // at the end.
    EXPECT_EQ(listViews(*late), "o");
    late->GetLoadOnDemandManager()->LoadGroups({late->GetSceneManager()->GetAssyRoot()});
    EXPECT_EQ(listViews(*late), "3o21");

    core->GetCommandManager()->Undo();
    Save(*core, "around.vrkXml");
    // After undo the order is the natural one again, so the file needn't state any.
    EXPECT_FALSE(Read("around.vrkXml").contains("OrderOfViews"));
}

TEST_F(LitDocumentTest, views_of_one_identifier_are_all_kept) {
    // Three views share one identifier, once -1 and once an ordinary number. They can be told
    // apart by nothing but their display names and their order.
    for (const QByteArray ident : {"-1", "7"}) {
        SCOPED_TRACE(ident.toStdString());
        QByteArray views = R"(<Server Type="CLitList">)";
        for (const char* const name : {"Front", "Top", "Back"})
            views += R"(<CLitView Ident=")" + ident + R"(" Name=")" + name + R"("/>)";
        views += "</Server>";
        WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="g"/>)");
        Write("a.vrkXml", Read("a.vrkXml").replace("</DocumentVRK>", views + "</DocumentVRK>"));
        WriteObjects("around.vrkXml", R"(<CLitAssyGroup Ident="sub" IsInstanceOf="a.vrkXml"/>)");
        // The file is opened directly, as a sub-assembly and as the package that the first round
        // has saved. In each case there have to be three views with three different identifiers,
        // in the order of the file.
        for (const char* const opened : {"a.vrkXml", "around.vrkXml", "b.vrk"}) {
            const LitRef<CLitVornic> core = OpenDocument(At(opened));
            QStringList names;
            std::set<QString> idents;
            for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews()) {
                if (view->m_bBuiltIn) continue;
                names << view->GetDisplayName();
                idents.insert(view->GetName());
            }
            EXPECT_EQ(names.join(u',').toStdString(), "Front,Top,Back") << opened;
            EXPECT_EQ(idents.size(), 3u) << opened;
            if (opened == QByteArray("a.vrkXml")) Save(*core, "b.vrk");
        }
    }
}

TEST_F(LitDocumentTest, views_beside_a_sub_assembly_come_with_it) {
    WriteObjects("part.vrkXml", R"(<CLitAssyGroup Ident="g"/>)");
    Write("part.vrkView", R"(<ViewsVRK Version="6.9"><Server Type="CLitList">)"
                          R"(<CLitView Ident="1" Name="Front"/></Server></ViewsVRK>)");
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="sub" IsInstanceOf="part.vrkXml"/>)");
    // The document around it has another view of that name.
    Write("a.vrkView", Read("part.vrkView").replace("Front", "Whole"));
    const auto listViews = [](const CLitVornic& core) {
        QStringList names;
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
            if (!view->m_bBuiltIn) names << view->GetDisplayName();
        return names.join(u',').toStdString();
    };
    // It stays with its document, and goes into a package.
    for (const char* name : {"a.vrkXml", "a.vrkXml", "b.vrk"}) {
        const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
        EXPECT_EQ(listViews(*core), "Whole,Front");
        Save(*core, name);
    }
    // The view of the sub-assembly isn't copied into the files of the outer document. It would
    // otherwise be doubled when the sub-assembly brings it along again.
    EXPECT_FALSE((Read("a.vrkXml") + Read("a.vrkView")).contains("Front"));
    EXPECT_EQ(listViews(*OpenDocument(At("b.vrk"))), "Whole,Front");
}

TEST_F(LitDocumentTest, a_name_may_be_long) {
    for (const QByteArray part : {"Montage ", "組立"})
        for (const char* extension : {".vrk", ".vrkXml", ".vrkProj"}) {
            // The geometry beside it fills the 255 bytes.
            constexpr int longest = 247;
            // Repeats the text as often as it fits and fills up with the letter a. Eight bytes fit
            // 30 times and leave 7; the Japanese word has six bytes in UTF-8, fits 41 times and
            // leaves 1.
            const QByteArray name = part.repeated(longest / part.size()) +
                                    QByteArray(longest % part.size(), 'a') + extension;
            Save(*MakeParts(), name);
            const LitRef<CLitVornic> core = OpenDocument(At(name));
            EXPECT_EQ(ErrorsOf(*core), "");
            EXPECT_EQ(HeightOf(*core, "rod"), 3);
            const QByteArray geometry = name.chopped(qstrlen(extension)) + ".vrkGeom";
            Save(*core, geometry);
            EXPECT_TRUE(CLitVRKLoader().Load(At(geometry)));
        }
    // Files that are written under a passing name would exceed the limit if something were added
    // to the name. None of them may be left over.
    EXPECT_EQ(QDir(m_folder.path()).entryList({"*.saving*"}), QStringList());
}

TEST_F(LitDocumentTest, a_package_beside_a_model_keeps_what_people_have_made_of_it) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto restore = qScopeGuard([&] {
        preferences.SetIOVRKAlwaysGenerated(false);
        preferences.SetIOOpenVRKFileIfExist(false);
    });
    preferences.SetIOVRKAlwaysGenerated(true);
    preferences.SetIOOpenVRKFileIfExist(true);
    // Gives the model a time of one day in the future, so it is newer than any package beside it.
    // The program then has a reason to generate the package anew.
    const auto openNewModel = [&] {
        Write("rotor.scm", "0 0 0  0.1 0.1 0.1  1 0 0  1 1 1  20 1\n1 3  3  0 0 0  1 0 0  0 1 0");
        QFile model(At("rotor.scm"));
        EXPECT_TRUE(model.open(QFile::ReadWrite));
        model.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime);
        model.close();
        return OpenDocument(model.fileName());
    };
    openNewModel();
    const QByteArray generated = Read("rotor.vrk");
    openNewModel();
    // A generated package may be replaced by the next one, and the bytes show that this was done.
    EXPECT_NE(Read("rotor.vrk"), generated);

    const LitRef<CLitVornic> core = OpenDocument(At("rotor.vrk"));
    CLitAssyGroup& root = *core->GetSceneManager()->GetAssyRoot();
    Write("skin.png", "picture");
    Paint(*AddPart(*core, root, "rod", "Rod", 3), At("skin.png"));
    TakeInEverything(*core);
    core->GetIOManager()->GetFileOrigins().AddChosen(At("skin.png"));
    // Now a user has added a part and saved the package under the same name. From here on it
    // contains work that can't be made again from the model.
    Save(*core, "rotor.vrk");
    const QByteArray saved = Read("rotor.vrk");
    openNewModel();
    // The model is newer once more, but the package has to stay exactly as the user left it.
    EXPECT_EQ(Read("rotor.vrk"), saved);

    // Opened in place of the model, it has its pictures.
    QFile::remove(At("skin.png"));
    EXPECT_NE(openNewModel()->GetIOManager()->FindResourceFile(At("skin.png")), "");
}

TEST_F(LitDocumentTest, a_package_beside_a_model_holds_the_model_alone) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    preferences.SetIOVRKAlwaysGenerated(true);
    const auto restore = qScopeGuard([&] { preferences.SetIOVRKAlwaysGenerated(false); });
    Write("rotor.scm", "0 0 0  0.1 0.1 0.1  1 0 0  1 1 1  20 1\n1 3  3  0 0 0  1 0 0  0 1 0");
    Save(*MakeParts(), "locked.vrk", "gear");
    ScriptedPrompts user;
    user.passwords = {"gear"};
    const LitRef<CLitVornic> core = OpenDocument(At("locked.vrk"));
    // Merges the model into an open document that is locked. A package generated now would hold
    // the content of that document under the model's name and without its lock.
    core->GetIOManager()->OpenModel(At("rotor.scm"));
    core->GetSceneManager()->UpdateScene();
    EXPECT_FALSE(QFile::exists(At("rotor.vrk")));

    const LitRef<CLitVornic> model = OpenDocument(At("rotor.scm"));
    EXPECT_TRUE(QFile::exists(At("rotor.vrk")));
    // Generating a package isn't a save by the user, so its history is empty. The tests above rely
    // on this difference to protect what people have saved.
    EXPECT_TRUE(model->GetIOManager()->GetVersionHistory()->m_entries.empty()) << "nobody saved it";
}

TEST_F(LitDocumentTest, a_geometry_file_alone_becomes_an_assembly_with_its_layers) {
    const LitRef<CLitVornic> core = MakeParts();
    // Gives the geode a layer name in its user data, which is stored in the geometry file itself.
    // A geometry file has no tree, so this is the one hint about the group of a part.
    static_cast<CLitUserData*>(Part(*core, "rod")->GetGeode()->getUserData())->m_strLayerName =
        "Steel";
    Save(*core, "a.vrkGeom");
    const LitRef<CLitVornic> again = OpenDocument(At("a.vrkGeom"));
    EXPECT_EQ(ErrorsOf(*again), "");
    EXPECT_EQ(again->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).size(), 3u);
    again->GetIOManager()->OpenModel(At("a.vrkGeom"));
    again->GetSceneManager()->UpdateScene();
    const CLitSelection* const layer = again->GetSelectionManager()->FindGroupByName("Steel");
    ASSERT_TRUE(layer);
    // The file is opened twice in one document. The rods of both openings belong to one selection
    // of that name and not to two.
    EXPECT_EQ(layer->GetCount(), 2u);
}

TEST_F(LitDocumentTest, a_private_document_stays_private) {
    for (const char* name : {"a.vrk", "a.vrkXml"}) {
        Save(*MakeParts(), name);
        // The permissions are set on the file between two saves. As a save replaces the file by a
        // new one, it has to carry them over, or others could read it afterwards.
        QFile::setPermissions(At(name), QFile::ReadOwner | QFile::WriteOwner);
        Save(*MakeParts(), name);
        EXPECT_FALSE(QFile::permissions(At(name)) & QFile::ReadOther) << name;
    }
}

TEST_F(LitDocumentTest, what_is_chosen_for_opening_holds_for_the_document) {
    for (const char* name : {"a.vrk", "a.vrkXml", "a.vrkProj"}) {
        Save(*MakeParts(), name);
        for (const bool isOn : {false, true}) {
            CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
            // Tries both values of the setting, so the result can't be just the default. The
            // pending set is made anew because each opening uses it up.
            CLitProjectSet::Pending()->SetLoadOnVisibility(isOn);
            EXPECT_EQ(OpenDocument(At(name))->GetLoadOnDemandManager()->IsOn(), isOn) << name;
        }
    }
}

TEST_F(LitDocumentTest, a_document_opens_as_it_is_at_its_present_time) {
    for (const char* name : {"a.vrk", "a.vrkXml", "a.vrkProj"}) {
        const LitRef<CLitVornic> core = MakeParts();
        CLitActor& rod = *Part(*core, "rod");
        const auto makeColor = [](std::uint8_t red) {
            const auto color = LitMake<CLitPropColor>(u"Actor.Color");
            color->SetValue({red, 100, 30});
            return color;
        };
        // The neutral colour has a red of 10 and the key at the time 0 one of 200. After opening,
        // the part has to show the value of the animation at the present time and not the one at
        // rest.
        rod.SetNeutralValue(makeColor(10).get());
        const auto track = LitMake<CLitTrack>(rod.FindModifier(IdOf(u"Actor.Color"), true));
        track->SetKeyMap(LitMake<CLitKeyMap>());
        track->GetKeyMap()->AddKeyValue(0, makeColor(200));
        core->GetKeyframer()->AddTracks({track});
        Save(*core, name);
        const LitRef<CLitVornic> again = OpenDocument(At(name));
        EXPECT_TRUE(again->IsAnimationMode());
        const LitRef<CLitProperty> shown =
            Part(*again, "rod")->GetPropertyById(IdOf(u"Actor.Color"));
        EXPECT_EQ(dynamic_cast<CLitPropColor&>(*shown).GetValue().m_nRed, 200) << name;
    }
}

TEST_F(LitDocumentTest, a_link_leads_to_the_document_that_is_saved) {
    QDir(m_folder.path()).mkdir("far");
    for (const QString name : {"a.vrk", "a.vrkXml"}) {
        // The symbolic link leads to a file that doesn't exist yet. The first save has to create
        // that file, the second to replace it, and the link itself has to remain a link.
        ASSERT_TRUE(QFile::link("far/" + name, At(name)));
        const LitRef<CLitVornic> core = MakeParts();
        Save(*core, qPrintable(name));
        Save(*core, qPrintable(name));
        EXPECT_TRUE(QFileInfo(At(name)).isSymLink());
        EXPECT_EQ(HeightOf(*OpenDocument(At("far/" + name)), "rod"), 3) << qPrintable(name);
    }
    // Entries for the two links and nothing else: geometry and other files belong beside the real
    // document in the other folder.
    EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files).size(), 2) << "nothing beside the links";
}

TEST_F(LitDocumentTest, names_may_differ_in_upper_and_lower_case) {
    QDir(m_folder.path()).mkdir("Maps");
    Write("Maps/Wood.JPG", "far");
    Write("steel.jpg", "beside");
    const LitRef<CLitVornic> core = MakeParts();
    core->SetDocumentPath(At("a.vrkXml"));
    const CLitIOManager& io = *core->GetIOManager();
    // References as they come from Windows, with backslashes, other capitals and a drive. The
    // first is found in its folder; of the second just the file name can be found beside the
    // document.
    for (const auto& [reference, file] :
         {std::pair("maps\\wood.jpg", "Maps/Wood.JPG"), {"C:\\Textures\\STEEL.jpg", "steel.jpg"}}) {
        CLitURI resolved;
        EXPECT_TRUE(io.ResolveURI(CLitURI(reference), LIT_PATH_TEXTURE, resolved)) << reference;
        EXPECT_EQ(resolved.ToString(), At(file));
        EXPECT_EQ(io.FindResourceFile(reference), At(file));
    }
    // The name itself counts first, and nothing is written under another one.
    Write("Steel.jpg", "");
    // With both spellings in the folder the exact one is taken, whether or not it came later.
    EXPECT_EQ(io.FindResourceFile("Steel.jpg"), At("Steel.jpg"));
    // Two names that differ in capitals alone are two documents. The search that ignores them
    // mustn't be used for the target of a save.
    Save(*core, "A.vrk");
    Save(*core, "a.vrk");
    EXPECT_TRUE(QFile::exists(At("A.vrk")) && QFile::exists(At("a.vrk")));
}

TEST_F(LitDocumentTest, only_one_program_at_a_time_replaces_a_document) {
    const LitRef<CLitVornic> core = MakeParts();
    {
        // The first set holds the lock for this name until the end of the block. A second one with
        // no time to wait gets an empty name back, which stands for a refusal.
        LitFileSet first(At("a.vrkXml"));
        EXPECT_NE(first.Add("a.vrkXml"), "");
        EXPECT_EQ(LitFileSet(At("a.vrkXml"), 0).Add("a.vrkXml"), "");
    }
    // After the block the lock is released, so the save goes through and leaves no passing files.
    Save(*core, "a.vrkXml");
    EXPECT_EQ(QDir(m_folder.path()).entryList({"*.saving*"}), QStringList());
}

TEST_F(LitDocumentTest, others_wait_with_a_save_while_files_are_replaced_but_not_for_a_person) {
    const LitRef<CLitVornic> core = MakeParts();
    for (const char* const name : {"a.vrk", "a.vrkXml"}) {
        SCOPED_TRACE(name);
        // Tries to reserve the file without waiting and releases it at once, as the set is a
        // temporary object. The result tells whether another program could save at this moment.
        const auto maySave = [&] { return !LitFileSet(At(name), 0).Add(name).isEmpty(); };
        bool isAsked = false;
        // Called when the files are ready to be replaced. The lock is held before and after the
        // question but is given up while somebody is asked, who may take a long time.
        core->GetIOManager()->m_mayReplace = [&](const LitAskMeanwhile& askMeanwhile) {
            EXPECT_FALSE(maySave());
            isAsked = askMeanwhile([&] {
                EXPECT_TRUE(maySave());
                // Another document is saved to the same place during the question. This works
                // because the lock is open, and it mustn't disturb the save that is waiting.
                Save(*MakeParts(), name);
                return true;
            });
            EXPECT_FALSE(maySave());
            return isAsked;
        };
        Save(*core, name);
        EXPECT_TRUE(isAsked);
        // The save that began first finishes last, so its identity is the one found in the file.
        EXPECT_EQ(OpenDocument(At(name))->GetIOManager()->GetFileIdent(),
                  core->GetIOManager()->GetFileIdent());
    }
    EXPECT_EQ(QDir(m_folder.path()).entryList({"*.saving*"}), QStringList());
}

TEST_F(LitDocumentTest, a_lock_that_names_nobody_holds_up_no_save) {
    // An empty lock file, such as remains when a program ends at the wrong moment. Nobody can be
    // asked whether it still holds, so it is passed over and removed.
    Write("a.vrkXml.saving-lock", "");
    Save(*MakeParts(), "a.vrkXml");
    EXPECT_EQ(QDir(m_folder.path()).entryList({"*.saving*"}), QStringList());
}

TEST_F(LitDocumentTest, each_save_is_a_version) {
    const LitRef<CLitVornic> core = MakeParts();
    Save(*core, "a.vrk");
    Save(*core, "a.vrk");
    const LitRef<CLitVornic> again = OpenDocument(At("a.vrk"));
    ASSERT_TRUE(again->GetIOManager()->GetVersionHistory());
    EXPECT_EQ(again->GetIOManager()->GetVersionHistory()->m_entries.size(), 2u);

    // For each form of a version number, even an empty one or one with letters, the next number
    // has to compare as greater. Otherwise a later save would be taken for an earlier one.
    for (const QString version : {"", "1.0.9", "2", "1.0.0.7", "B", "Rev B"})
        EXPECT_TRUE(CLitVersionHistoryList::IsVersionGreater(
            CLitVersionHistoryList::NextVersionNumber(version), version))
            << qPrintable(version);
}

TEST_F(LitDocumentTest, a_save_that_fails_changes_nothing) {
    const LitRef<CLitVornic> core = MakeParts();
    Save(*core, "a.vrk");
    // One letter more than the longest name that another test accepts: 248 and the eight bytes of
    // the geometry's extension make 256.
    const QString longName(248, u'a');
    const std::pair<QString, const char*> cases[] = {
        {"no/such/folder/a.vrk", "could not be saved.  There is no folder"},
        {"no/such/folder/a.vrkXml", "could not be saved.  There is no folder"},
        {longName + ".vrkXml", "could not be saved.  Its name is too long."},
        {longName + ".vrkProj", "could not be saved.  Its name is too long."}};
    for (const auto& [name, message] : cases) {
        // Clears the errors, so the count in each round is of this save alone. A failure that
        // passes through several layers may still be told just once.
        core->GetErrorManager()->RemoveAllErrors();
        EXPECT_FALSE(core->GetIOManager()->SaveByExtension({}, At(name), {}));
        ASSERT_EQ(core->GetErrorManager()->GetErrors().size(), 1u) << "told once";
        ExpectError(*core, message);
    }
    // A name that is too long for one of the files has to be noticed before any of them is
    // written.
    EXPECT_EQ(QDir(m_folder.path()).entryList({"aaa*"}), QStringList());
    EXPECT_EQ(HeightOf(*OpenDocument(At("a.vrk")), "rod"), 3);
}

TEST_F(LitDocumentTest, an_interrupted_save_moves_no_files_of_others) {
    // The list that an interrupted save leaves behind, from which it could be finished. Here it
    // also names a file that has nothing to do with the document.
    Write("a.vrkXml.saving-files", "other.txt\na.vrkXml");
    Write("other.txt", "mine");
    Write("other.txt.saving", "yours");
    // Finishes what was begun. The foreign file has to keep its content although a file of the
    // matching passing name lies beside it.
    LitFileSet::FinishSave(At("a.vrkXml"));
    QFile file(At("other.txt"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "mine");
}

TEST_F(LitDocumentTest, a_part_may_be_a_whole_geometry_file) {
    Save(*MakeParts(), "parts.vrkXml");
    // The reference ends behind the number sign and names no single shape, which means the whole
    // file.
    WriteObjects("a.vrkXml", R"(<CLitActorMesh Ident="all" IdentGeom="Ref:Ext:parts.vrkGeom#"/>)");
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*core), "");
    ASSERT_TRUE(Part(*core, "all"));
    std::size_t corners = 0;
    for (const auto& drawable : Part(*core, "all")->GetDrawables())
        corners += same::ListCorners(dynamic_cast<const sglGeoSet&>(*drawable)).size();
    // Three parts with one triangle each give nine corners. The part has to contain all of them,
    // including those of the hidden copy.
    EXPECT_EQ(corners, 9u);

    Save(*core, "b.vrkXml");
    QFile file(At("b.vrkXml"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // The saved document still refers to the whole file in the same form, so the three shapes
    // haven't been taken apart or copied.
    EXPECT_TRUE(file.readAll().contains("parts.vrkGeom#\""));
}

TEST_F(LitDocumentTest, a_whole_geometry_file_that_waits_is_found_beside_its_own_document) {
    QDir(m_folder.path()).mkdir("sub");
    Save(*MakeParts(), "sub/parts.vrkXml");
    // The reference is relative to the document in the folder "sub". It has to be resolved from
    // there even though the outer document is the one that is open.
    WriteObjects("sub/b.vrkXml",
                 R"(<CLitActorMesh Ident="all" IdentGeom="Ref:Ext:parts.vrkGeom#"/>)");
    WriteObjects("a.vrkXml", R"(<CLitAssyGroup Ident="g" IsInstanceOf="sub/b.vrkXml"/>)");
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    ASSERT_TRUE(Part(*core, "g.all"));
    // The part itself is visible, so its geometry has to be there in spite of the setting that
    // leaves hidden parts waiting.
    EXPECT_FALSE(Part(*core, "g.all")->GetDrawables().empty());
}

TEST_F(LitDocumentTest, a_package_that_has_no_room_to_be_unpacked_says_so) {
    Save(*MakeParts(), "a.vrk");
    Write("file", "in the way");
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString former = preferences.GetPathFolderWork();
    // An ordinary file stands where the work folder should be, so nothing can be unpacked below
    // it. Opening has to name this reason, and saving a package has to fail as well.
    preferences.SetPathFolderWork(At("file"));
    const LitRef<CLitVornic> core = OpenDocument(At("a.vrk"));
    EXPECT_FALSE(MakeParts()->GetIOManager()->SaveByExtension({}, At("b.vrk"), {}));
    // Set back before the last check, as the preference is shared by all tests of the program.
    preferences.SetPathFolderWork(former);
    ExpectError(*core, "no room to unpack it");
}
