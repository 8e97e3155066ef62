/*
 * Checks that what a document changes in the products it links to outlasts saving and opening,
 * also when the product files change, are missing or are loaded late. The fixture writes a pump, a
 * machine with that pump and a book with both into a temporary folder. A test edits an opened
 * document, mostly through commands, saves it, and often rewrites the pump before opening the
 * document again, which is when the new version shows. Describe turns the parts into a line of
 * text to compare. A second fixture does the same for colours and opacities.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeMarkers.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/state/sglMaterial.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QImage>
#include <QScopeGuard>

namespace {

/// A handbook that names a pump twice, and a machine that has one, too.
class EditedProductsTest : public testing::Test {
protected:
    void SetUp() override {
        // The preferences are one instance for the whole process, so TearDown switches this off
        // for the tests that follow.
        CLitPreferences::GetInstance().SetDataPathResolveRelativePath(true);
        // The pump is a real document with geometry, whereas the machine and the book are bare
        // text that links to other files. The parts of the book so get paths such as a.cover and
        // m.p.cover.
        WritePump(5, {"cover", "housing"});
        Write("machine", {{"p", "pump"}});
        Write("book", {{"a", "pump"}, {"b", "pump"}, {"m", "machine"}});
    }
    void TearDown() override {
        CLitPreferences::GetInstance().SetDataPathResolveRelativePath(false);
    }
    QString At(const QString& name) const { return m_folder.filePath(name); }
    // Keep comes first, since a change of visibility that is not kept doesn't reach the file;
    // products_that_were_hidden_while_they_were_away_come_hidden saves without it to show that.
    bool Save(const CLitVornic& core, const char* name) const {
        // Nothing was hidden for a look.
        core.GetViewManager()->m_shownForLook.Keep(core);
        return core.GetIOManager()->SaveByExtension(core.GetDocumentPath(), At(name), {});
    }
    /// All parts have that height.
    void WritePump(float height, std::initializer_list<const char*> parts) const {
        // A further call writes over the pump, with other parts or another height, and so makes
        // the next version of the product. Documents that are open already keep the parts they
        // have.
        const LitRef<CLitVornic> pump = MakeDocument();
        pump->GetSceneManager()->CreateScene();
        for (const char* const part : parts)
            AddPart(*pump, *pump->GetSceneManager()->GetAssyRoot(), part, part, height);
        TakeInEverything(*pump);
        ASSERT_TRUE(Save(*pump, "pump.vrkXml"));
    }
    void Write(const QString& title,
               std::initializer_list<std::pair<const char*, const char*>> products) const {
        // The pair {"a", "pump"} becomes a group with the ident a that is an instance of
        // pump.vrkXml, a path relative to the written file. Names go into the XML as they are, so
        // they can't have quotes or ampersands in them.
        QByteArray groups;
        for (const auto& [ident, product] : products)
            groups += QByteArray("<CLitAssyGroup Ident='") + ident + "' IsInstanceOf='" + product +
                      ".vrkXml'/>";
        QFile file(At(title + ".vrkXml"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write("<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'>"
                   "<CLitAssyRoot Ident='-1'>" +
                   groups + "</CLitAssyRoot></Server></DocumentVRK>");
    }

    // The path has to lead to an actor, as the cast to a reference throws std::bad_cast for
    // another kind of node. Tests that need a group use FindNodeByPath or FindModifiable
    // themselves.
    static CLitActor& Part(const CLitVornic& core, const char* path) {
        return dynamic_cast<CLitActor&>(
            *core.GetSceneManager()->FindNodeByPath(QString::fromLatin1(path)));
    }
    // Goes through the command manager, as an action of the user would, so that a test can take it
    // back with Undo.
    static void Show(CLitVornic& core, const char* path, int mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(core.GetViewportManager());
        command->SetActorVisibility(&Part(core, path), mode);
        core.GetCommandManager()->PushCommand(command);
    }
    // The numbers in these tests begin with a colon, so that Describe gives b.cover:1 5 and not
    // b.cover1 5. An empty number stands for having none.
    static void Number(CLitVornic& core, const char* path, const char* number) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        const auto value = LitMake<CLitPropString>(IdOf(u"Actor.BomId"));
        value->SetValue(number);
        command->GetMap().SetProperty(&Part(core, path), value);
        core.GetCommandManager()->PushCommand(command);
    }
    /// The parts with their heights, their numbers, and brackets around what is hidden.
    static std::string Describe(const CLitVornic& core) {
        LitActorList actors;
        core.GetSceneManager()->GetAssyRoot()->CollectActors(actors);
        std::string text;
        for (CLitActor* const actor : actors) {
            if (actor->IsSpecialActor()) continue;
            // The height is the upper end of the bounds in z, rounded by adding a half and cutting
            // off the rest: 6.9 becomes 7. A visible b.cover with the number :1 and a height of 5
            // gives "b.cover:1 5", a hidden one the same in brackets.
            const std::string part = actor->GetIdent().toStdString() +
                                     actor->GetBomId().toStdString() + ' ' +
                                     std::to_string(int(actor->GetDrawablesBound().max.z + 0.5f));
            text += (text.empty() ? "" : ", ") + (actor->IsVisible() ? part : '(' + part + ')');
        }
        return text;
    }

    // A new folder for each test, removed along with the fixture, so tests may overwrite, rename
    // and delete files in it.
    QTemporaryDir m_folder;
    ScriptedPrompts m_user;
};

} // namespace

TEST_F(EditedProductsTest, parts_stay_hidden_and_numbered_in_the_next_versions_of_their_product) {
    // The book has the pump three times: as a, as b, and as m.p by way of the machine. Each gets
    // other edits, so one that strayed from its own pump to another would show in the text.
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    Show(*core, "a.cover", LIT_MODE_HIDDEN);
    Number(*core, "b.cover", ":1");
    Show(*core, "m.p.housing", LIT_MODE_HIDDEN);
    Number(*core, "m.p.cover", ":2");
    const std::string edited = "(a.cover 5), a.housing 5, b.cover:1 5, b.housing 5, "
                               "m.p.cover:2 5, (m.p.housing 5)";
    EXPECT_EQ(Describe(*core), edited);
    QDir(m_folder.path()).mkdir("copy");
    // The same document goes into four files. The one in copy lies a folder deeper, so its links
    // have to lead up again to the pump and the machine; the loop over the versions below relies
    // on that.
    for (const char* const name : {"book.vrkXml", "copy/book.vrkXml", "book.vrkProj", "book.vrk"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(Save(*core, name));
        EXPECT_EQ(Describe(*OpenDocument(At(name))), edited);
    }
    EXPECT_EQ(ErrorsOf(*core).find("copies"), std::string::npos) << ErrorsOf(*core);
    // The package comes back, after somebody has gone on with it.
    ASSERT_TRUE(Save(*OpenDocument(At("book.vrk")), "copy/sent.vrk"));
    ASSERT_TRUE(Save(*OpenDocument(At("copy/sent.vrk")), "returned.vrkXml"));

    // Each version is opened from what was saved with the one before, so edits have to outlast a
    // version without their part. The second has no cover, yet in the third a.cover is hidden and
    // b.cover has its number again. The second also leaves the hidden housing as the sole part of
    // m.p, which must not hide the cover that returns there.
    const struct {
        std::initializer_list<const char*> parts;
        std::string expected;
    } versions[] = {
        {{"cover", "screw", "housing"},
         "(a.cover 7), a.screw 7, a.housing 7, b.cover:1 7, b.screw 7, b.housing 7, "
         "m.p.cover:2 7, m.p.screw 7, (m.p.housing 7)"},
        {{"housing"}, "a.housing 7, b.housing 7, (m.p.housing 7)"},
        {{"cover"}, "(a.cover 7), b.cover:1 7, m.p.cover:2 7"},
    };
    for (const auto& [parts, expected] : versions) {
        SCOPED_TRACE(expected);
        WritePump(7, parts);
        for (const char* const name : {"book.vrkXml", "copy/book.vrkXml", "returned.vrkXml"}) {
            const LitRef<CLitVornic> next = OpenDocument(At(name));
            EXPECT_EQ(Describe(*next), expected) << name;
            EXPECT_EQ(ErrorsOf(*next), "");
            ASSERT_TRUE(Save(*next, name));
        }
    }
}

TEST_F(EditedProductsTest, what_comes_to_a_hidden_product_is_hidden) {
    // A second pump in the same machine that nobody hides. With m.p hidden as a whole, the new
    // screw of m.q still has to be in sight.
    Write("machine", {{"p", "pump"}, {"q", "pump"}});
    LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    for (const char* const part : {"a.cover", "a.housing", "m.p.cover", "m.p.housing", "b.cover"})
        Show(*core, part, LIT_MODE_HIDDEN);
    // After the undo, b has one hidden part and one in sight. It doesn't count as a hidden
    // product, so its new screw is shown, unlike those of a and m.p.
    Show(*core, "b.housing", LIT_MODE_HIDDEN);
    core->GetCommandManager()->Undo();
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    WritePump(7, {"cover", "screw"});
    core = OpenDocument(At("book.vrkXml"));
    EXPECT_EQ(Describe(*core), "(a.cover 7), (a.screw 7), (b.cover 7), b.screw 7, "
                               "(m.p.cover 7), (m.p.screw 7), m.q.cover 7, m.q.screw 7");
    // Parts that came hidden with their product can be shown one by one. Here the cover of a is
    // shown and its screw stays hidden, in m.p it is the other way round, and both must be read
    // back like that.
    Show(*core, "a.cover", LIT_MODE_SHOWN);
    Show(*core, "m.p.screw", LIT_MODE_SHOWN);
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))),
              "a.cover 7, (a.screw 7), (b.cover 7), b.screw 7, "
              "(m.p.cover 7), m.p.screw 7, m.q.cover 7, m.q.screw 7");
}

TEST_F(EditedProductsTest, what_is_moved_into_a_hidden_product_stays_in_sight) {
    LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    for (const char* const part : {"a.cover", "a.housing"})
        Show(*core, part, LIT_MODE_HIDDEN);
    const auto move = LitMake<CLitKCmdChangeAssy>(core.get());
    // The visible b.cover goes into a, whose own two parts are hidden.
    move->SetParent(&Part(*core, "b.cover"),
                    core->GetSceneManager()->FindNodeByPath("a")->AsGroup());
    core->GetCommandManager()->PushCommand(move);
    // What the document shows after the move is itself the expected text, since this step is about
    // the way through the file.
    const std::string present = Describe(*core);
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))), present);

    // With the cover back in b, a holds hidden parts alone and is a hidden product again: the
    // screw of the next version is hidden in a and shown in b.
    core->GetCommandManager()->Undo();
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    WritePump(5, {"cover", "screw"});
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))),
              "(a.cover 5), (a.screw 5), b.cover 5, b.screw 5, m.p.cover 5, m.p.screw 5");
}

TEST_F(EditedProductsTest, what_is_moved_out_of_a_hidden_product_stays_hidden) {
    LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    for (const char* const part : {"a.cover", "a.housing", "m.p.cover", "m.p.housing"})
        Show(*core, part, LIT_MODE_HIDDEN);
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    // The screw comes with this version and is hidden because its product was, without a command
    // of its own. Once moved out it has no such product around it, so the saved file has to say
    // itself that it is hidden.
    WritePump(7, {"cover", "screw"});
    core = OpenDocument(At("book.vrkXml"));
    const auto move = LitMake<CLitKCmdChangeAssy>(core.get());
    // Both moves go into one command before it is pushed, so the two paths are still those from
    // before the move. Afterwards the parts are found at the top, as screw, p.cover and p.screw.
    for (const char* const moved : {"a.screw", "m.p"})
        move->SetParent(core->GetSceneManager()->FindNodeByPath(moved),
                        core->GetSceneManager()->GetAssyRoot());
    core->GetCommandManager()->PushCommand(move);
    ASSERT_TRUE(Save(*core, "moved.vrkXml"));
    EXPECT_EQ(Describe(*OpenDocument(At("moved.vrkXml"))),
              "(a.cover 7), b.cover 7, b.screw 7, (screw 7), (p.cover 7), (p.screw 7)");
}

TEST_F(EditedProductsTest, what_is_as_the_product_has_it_again_follows_that) {
    LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    // The first save records a hidden cover with a number, the second is made after both were set
    // back to what the pump has. Nothing of the cover may then be left in the book as a change.
    Show(*core, "a.cover", LIT_MODE_HIDDEN);
    Number(*core, "a.cover", ":1");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    core = OpenDocument(At("book.vrkXml"));
    Show(*core, "a.cover", LIT_MODE_SHOWN);
    Number(*core, "a.cover", "");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));

    // Now the pump hides and numbers its cover. The cover of a has to follow just like that of b,
    // which was never touched; a leftover "shown" or an empty number in the book would keep it
    // from doing so.
    core = OpenDocument(At("pump.vrkXml"));
    Show(*core, "cover", LIT_MODE_HIDDEN);
    Number(*core, "cover", ":3");
    ASSERT_TRUE(Save(*core, "pump.vrkXml"));
    core = OpenDocument(At("book.vrkXml"));
    const std::string followed = "(a.cover:3 5), a.housing 5, (b.cover:3 5), b.housing 5, "
                                 "(m.p.cover:3 5), m.p.housing 5";
    EXPECT_EQ(Describe(*core), followed);

    // What the machine says of its pump is the machine's affair.
    core = OpenDocument(At("machine.vrkXml"));
    // The machine overrides the pump for its own p.cover, so the book sees m.p.cover while a.cover
    // and b.cover stay hidden. The book in turn puts :4 over the :3 that comes from the pump.
    Show(*core, "p.cover", LIT_MODE_SHOWN);
    ASSERT_TRUE(Save(*core, "machine.vrkXml"));
    core = OpenDocument(At("book.vrkXml"));
    Number(*core, "m.p.cover", ":4");
    // The first turn describes the document as edited, the second the one read back from the file,
    // and both must give the same.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Describe(*core), "(a.cover:3 5), a.housing 5, (b.cover:3 5), b.housing 5, "
                                   "m.p.cover:4 5, m.p.housing 5");
        ASSERT_TRUE(Save(*core, "book.vrkXml"));
        core = OpenDocument(At("book.vrkXml"));
    }
}

TEST_F(EditedProductsTest, links_to_a_renamed_marker_lead_there_also_after_a_save) {
    LitRef<CLitVornic> core = OpenDocument(At("pump.vrkXml"));
    const auto edit = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink("marker://Open"));
    edit->GetMap().SetProperty(&Part(*core, "cover"), link);
    core->GetCommandManager()->PushCommand(edit);
    ASSERT_TRUE(Save(*core, "pump.vrkXml"));

    core = OpenDocument(At("book.vrkXml"));
    const LitRef<CLitKeyframer> keyframer(core->GetKeyframer());
    // The marker is added directly and not by a command, so the Undo below takes back the new name
    // and leaves the marker.
    keyframer->AddMarker(LitMake<CLitMarker>(10, "Open"));
    const auto rename = LitMake<CLitCmdChangeMarkers>(keyframer);
    rename->RenameMarker(keyframer->FindMarker(10), "Cover off");
    core->GetCommandManager()->PushCommand(rename);
    // The link belongs to the pump, but the marker to the book. The new target therefore has to be
    // saved in the book as a change to a.cover, and after the undo the link has to lead to the old
    // name again.
    ASSERT_TRUE(Save(*core, "renamed.vrkXml"));
    core->GetCommandManager()->Undo();
    ASSERT_TRUE(Save(*core, "undone.vrkXml"));
    for (const auto& [name, expected] :
         {std::pair{"renamed.vrkXml", "marker://Cover off"}, {"undone.vrkXml", "marker://Open"}})
        EXPECT_EQ(Part(*OpenDocument(At(name)), "a.cover").GetLink().m_strValue,
                  QLatin1String(expected));
}

TEST_F(EditedProductsTest, products_that_come_late_or_not_at_all_keep_what_was_changed_in_them) {
    LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    Show(*core, "a.cover", LIT_MODE_HIDDEN);
    Number(*core, "m.p.housing", ":1");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    const std::string edited = "(a.cover 5), a.housing 5, b.cover 5, b.housing 5, "
                               "m.p.cover 5, m.p.housing:1 5";
    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    // Switches loading on again even if a failed assertion leaves the test early, as the
    // preferences outlive the test.
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    preferences.SetLoadProduct(false);
    // Opened without its products, the document has no parts to which the changes could belong.
    // Saving it in this state still has to write them, or they would be missing when the products
    // are loaded afterwards.
    core = OpenDocument(At("book.vrkXml"));
    EXPECT_EQ(Describe(*core), "");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    // Done twice, because the group p that links to the pump is part of the machine and is there
    // only once the machine has been loaded.
    core->GetLoadOnDemandManager()->LoadGroups({core->GetSceneManager()->GetAssyRoot()});
    core->GetLoadOnDemandManager()->LoadGroups({core->GetSceneManager()->GetAssyRoot()});
    EXPECT_EQ(Describe(*core), edited);
    preferences.SetLoadProduct(true);

    // Now the file is missing although loading is on. The machine is still found but has no parts
    // of its own, so the description is empty again, and once more a save must not lose the
    // changes.
    ASSERT_TRUE(QFile::rename(At("pump.vrkXml"), At("away.vrkXml")));
    core = OpenDocument(At("book.vrkXml"));
    EXPECT_EQ(Describe(*core), "");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    ASSERT_TRUE(QFile::rename(At("away.vrkXml"), At("pump.vrkXml")));
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))), edited);

    // Former programs don't know the list.
    QFile file(At("book.vrkXml"));
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray text = file.readAll().replace("ListChanged", "Unknown");
    // The new text is shorter, as Unknown has fewer letters than ListChanged. Without emptying the
    // file first, the end of the old text would stay behind the new one.
    file.resize(0);
    file.write(text);
    file.close();
    core = OpenDocument(At("book.vrkXml"));
    // An entry with a name that isn't known is passed over without a message. The changes in it
    // are gone, while the products themselves are complete.
    EXPECT_EQ(ErrorsOf(*core), "");
    EXPECT_EQ(Describe(*core), "a.cover 5, a.housing 5, b.cover 5, b.housing 5, "
                               "m.p.cover 5, m.p.housing 5");
}

TEST_F(EditedProductsTest, products_that_were_hidden_while_they_were_away_come_hidden) {
    // The steps build on each other, as each one opens the book that the last one saved. The first
    // is saved without Keep and the second is undone, so neither leaves a trace. The third hides m
    // and the fourth a. The fifth shows m but isn't kept, so it takes the sixth to bring m back
    // into sight.
    const struct {
        const char* top;
        std::int32_t mode;
        bool undo, keeps;
        const char* expected;
    } steps[] = {
        {"a", LIT_MODE_HIDDEN, false, false, "a.cover 5, a.housing 5, m.p.cover 5, m.p.housing 5"},
        {"a", LIT_MODE_HIDDEN, true, true, "a.cover 5, a.housing 5, m.p.cover 5, m.p.housing 5"},
        {"m", LIT_MODE_HIDDEN, false, true,
         "a.cover 5, a.housing 5, (m.p.cover 5), (m.p.housing 5)"},
        {"a", LIT_MODE_HIDDEN, false, true,
         "(a.cover 5), (a.housing 5), (m.p.cover 5), (m.p.housing 5)"},
        {"m", LIT_MODE_SHOWN, false, false,
         "(a.cover 5), (a.housing 5), (m.p.cover 5), (m.p.housing 5)"},
        {"m", LIT_MODE_SHOWN, false, true,
         "(a.cover 5), (a.housing 5), m.p.cover 5, m.p.housing 5"}};
    Write("book", {{"a", "pump"}, {"m", "machine"}});
    for (const auto& [top, mode, undo, keeps, expected] : steps) {
        // The pump is away from before the opening until after the save, so there are no actors to
        // hide. That is why the command below is given the group in place of its parts.
        ASSERT_TRUE(QFile::rename(At("pump.vrkXml"), At("away.vrkXml")));
        const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
        const auto command = LitMake<CLitCmdChangeVisibility>(core->GetViewportManager());
        command->SetMissingVisibility({core->GetSceneManager()->FindNodeByPath(top)->AsKGroup()},
                                      mode);
        core->GetCommandManager()->PushCommand(command);
        if (undo) core->GetCommandManager()->Undo();
        if (keeps) core->GetViewManager()->m_shownForLook.Keep(*core);
        // Doesn't go through the fixture's Save, which would call Keep in each step, also in those
        // that are to do without it.
        ASSERT_TRUE(
            core->GetIOManager()->SaveByExtension(core->GetDocumentPath(), At("book.vrkXml"), {}));
        ASSERT_TRUE(QFile::rename(At("away.vrkXml"), At("pump.vrkXml")));
        EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))), expected);
    }
}

TEST_F(EditedProductsTest, products_that_only_a_package_needs_stay_out_of_the_picture) {
    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    preferences.SetLoadProduct(false);
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    core->GetLoadOnDemandManager()->LoadGroups(
        {core->GetSceneManager()->FindNodeByPath("a")->AsKGroup()});
    // A package has to contain its products, so saving it brings in b and m, too. In the open
    // document they come hidden, since nobody had asked to see them, but the package must not
    // record them as hidden.
    ASSERT_TRUE(Save(*core, "book.vrk"));
    EXPECT_EQ(Describe(*core), "a.cover 5, a.housing 5, (b.cover 5), (b.housing 5), "
                               "(m.p.cover 5), (m.p.housing 5)");
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrk"))),
              "a.cover 5, a.housing 5, b.cover 5, b.housing 5, m.p.cover 5, m.p.housing 5");
}

TEST_F(EditedProductsTest, a_product_that_was_away_at_a_save_is_linked_again_by_the_next_one) {
    const auto read = [this] {
        QFile file(At("book.vrkXml"));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    };
    // The pump consists of two files, which have to go together. The prefix is empty for the
    // folder itself and "share/" for the one below.
    const auto move = [this](const QString& from, const QString& to) {
        for (const char* const name : {"pump.vrkXml", "pump.vrkGeom"})
            ASSERT_TRUE(QFile::rename(At(from + name), At(to + name)));
    };
    QDir(m_folder.path()).mkdir("share");
    Write("book", {{"a", "pump"}});
    {
        const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
        Number(*core, "a.cover", ":1");
        // The pump disappears while its parts are open in the book. The save then can't link to it
        // and stores copies of the parts, so the next opening shows them without the pump and the
        // file has no IsInstanceOf.
        move("", "share/");
        ASSERT_TRUE(Save(*core, "book.vrkXml"));
    }
    const std::string edited = "a.cover:1 5, a.housing 5";
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    EXPECT_EQ(Describe(*core), edited);
    EXPECT_FALSE(read().contains("IsInstanceOf="));
    // This document was opened from the file with the copies and is saved once more without the
    // pump. The file still has to remember where the parts came from, as the save after the pump's
    // return is to link to it again.
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    move("share/", "");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    EXPECT_TRUE(read().contains("IsInstanceOf="));
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))), edited);
    // The share comes and goes.
    move("", "share/");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    EXPECT_FALSE(read().contains("IsInstanceOf="));
    move("share/", "");
    // Here the pump is back before the file with the copies is opened, and a newly opened
    // document, too, must turn them into a link when it is saved.
    ASSERT_TRUE(Save(*OpenDocument(At("book.vrkXml")), "book.vrkXml"));
    EXPECT_TRUE(read().contains("IsInstanceOf="));
}

TEST_F(EditedProductsTest, a_part_deleted_while_its_product_is_away_is_told_to_cut_the_link) {
    QDir folder(m_folder.path());
    folder.mkdir("share");
    for (const char* const name : {"pump.vrkXml", "pump.vrkGeom"})
        ASSERT_TRUE(QFile::copy(At(name), At(QString("share/") + name)));
    // The part is deleted once in the document that still had the link when it was opened, and
    // once in one that was opened from the file with the copies.
    for (const bool isReopened : {false, true}) {
        SCOPED_TRACE(isReopened);
        Write("book", {{"a", "share/pump"}});
        LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
        ASSERT_TRUE(folder.rename("share", "away"));
        ASSERT_TRUE(Save(*core, "book.vrkXml"));
        if (isReopened) core = OpenDocument(At("book.vrkXml"));
        CLitUICommands(nullptr, core.get()).DeleteActors({Part(*core, "a.cover").AsKGroup()});
        // Deleting gives no message by itself. It comes with the save that follows, and names the
        // full path of the product that is no longer linked.
        EXPECT_EQ(ErrorsOf(*core).find("holds copies"), std::string::npos) << ErrorsOf(*core);
        ASSERT_TRUE(Save(*core, "book.vrkXml"));
        const std::string told = ErrorsOf(*core);
        EXPECT_NE(told.find("holds copies of them now:  " + At("share/pump.vrkXml").toStdString()),
                  std::string::npos)
            << told;
        // Puts the folder back, as the book of the next round links to share/pump again.
        ASSERT_TRUE(folder.rename("away", "share"));
    }
}

TEST_F(EditedProductsTest, who_was_sent_a_package_hears_nothing_of_products_he_never_had) {
    QDir(m_folder.path()).mkdir("sent");
    ASSERT_TRUE(Save(*OpenDocument(At("book.vrkXml")), "book.vrk"));
    ASSERT_TRUE(QFile::copy(At("book.vrk"), At("sent/book.vrk")));
    const std::string told = "holds copies of them now:  " + At("pump.vrkXml").toStdString();
    // The same package in two places: beside the pump and the machine, and alone in a folder
    // without them. Only in the first is there a product whose link can be lost.
    for (const char* const package : {"sent/book.vrk", "book.vrk"}) {
        const LitRef<CLitVornic> core = OpenDocument(At(package));
        CLitUICommands(nullptr, core.get()).DeleteActors({Part(*core, "a.cover").AsKGroup()});
        for (int i = 0; i < 2; ++i)
            ASSERT_TRUE(Save(*core, "sent/own.vrkXml"));
        const std::string errors = ErrorsOf(*core);
        const bool hasProducts = std::string(package) == "book.vrk";
        // For the package that was sent, even the beginning of the message is looked for, so that
        // it fails whatever path the message might name.
        EXPECT_EQ(errors.find(hasProducts ? told : "holds copies") != std::string::npos,
                  hasProducts)
            << errors;
    }
}

TEST_F(EditedProductsTest, files_given_to_parts_of_a_missing_product_go_with_the_document) {
    QImage picture(4, 4, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QDir(m_folder.path()).mkdir("copy");
    // The folder copy already has pictures of the same names, of 2 by 2 pixels instead of 4 by 4.
    // If the document used those in place of its own, the comparison at the end would tell by the
    // size alone.
    for (const char* const name : {"given.png", "linked.png", "seen.png"}) {
        ASSERT_TRUE(picture.save(At(name)));
        ASSERT_TRUE(QImage(2, 2, QImage::Format_RGB32).save(At("copy/") + name));
    }
    const auto makePath = [](const char* name) {
        const auto path = LitMake<CLitPropPath>(u"Texture.Map.Path");
        path->SetValue(name);
        return path;
    };
    LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    // The part gets its files in three ways: as a texture and as a link, both by this command, and
    // as a texture in the properties of a view. The last is no change to the part itself, so it
    // has to be found separately.
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    command->GetMap().SetProperty(&Part(*core, "a.cover"), makePath("given.png"));
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink("file://linked.png"));
    command->GetMap().SetProperty(&Part(*core, "a.cover"), link);
    core->GetCommandManager()->PushCommand(command);
    const auto view = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
    view->GetPropertyMap().SetProperty(&Part(*core, "a.cover"), makePath("seen.png"));
    core->GetViewportManager()->GetViews().AddUnique(view);
    ASSERT_TRUE(Save(*core, "book.vrkXml"));

    // The book is saved into the other folder while the pump is missing. The files are then named
    // by changes to parts that aren't there, and have to be taken along nevertheless.
    ASSERT_TRUE(QFile::rename(At("pump.vrkXml"), At("away.vrkXml")));
    ASSERT_TRUE(Save(*OpenDocument(At("book.vrkXml")), "copy/book.vrkXml"));
    ASSERT_TRUE(QFile::rename(At("away.vrkXml"), At("pump.vrkXml")));

    core = OpenDocument(At("copy/book.vrkXml"));
    CLitActor& cover = Part(*core, "a.cover");
    const LitRef<CLitPropertySet> seen(
        (*core->GetViewportManager()->GetViews().begin())->GetPropertyMap().FindObjectSet(&cover));
    ASSERT_TRUE(seen);
    for (const LitRef<CLitProperty>& value :
         {cover.GetPropertyById(IdOf(u"Texture.Map.Path")), cover.GetPropertyById(IdOf(u"Link")),
          LitRef(seen->FindProperty(IdOf(u"Texture.Map.Path")))}) {
        // The path is looked up as the opened document would do it, and the picture found there
        // has to be the red one.
        const QString file = core->GetIOManager()->FindResourceFile(GetFileAlong(value.get()));
        EXPECT_EQ(QImage(file), picture) << file.toStdString();
    }
}

TEST_F(EditedProductsTest, moved_parts_go_as_far_from_where_they_rest_in_the_next_version) {
    const auto writePump = [this](const QByteArray& groups) {
        QFile file(At("pump.vrkXml"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write("<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'>"
                   "<CLitAssyRoot Ident='-1'>" +
                   groups + "</CLitAssyRoot></Server></DocumentVRK>");
    };
    // The attributes begin with the quoted ident and may go on with others, as the cover with its
    // FormerPaths does below. The children come after the place of the group and lie in its frame.
    const auto makeGroup = [](const QByteArray& attributes, const QByteArray& frame,
                              const QByteArray& children = {}) {
        return "<CLitAssyGroup Ident=" + attributes + "><Neutral><Actor.Location><Frame>" + frame +
               "</Frame><Pivot/></Actor.Location></Neutral>" + children + "</CLitAssyGroup>";
    };
    const QByteArray axes = "<VX X='1' Y='0' Z='0'/><VY X='0' Y='1' Z='0'/>";
    // The y axis of the house points along the world's z. What lies 70 along y in it is therefore
    // 70 higher than its origin at 150, which the second version of the pump makes use of.
    const QByteArray house = "<Origin X='0' Y='0' Z='150'/><VX X='1' Y='0' Z='0'/>"
                             "<VY X='0' Y='0' Z='1'/>";
    writePump(makeGroup("'house'", house) +
              makeGroup("'cover'", "<Origin X='0' Y='0' Z='200'/>" + axes) +
              makeGroup("'foot'", "<Origin X='0' Y='0' Z='1'/>" + axes));

    const std::int32_t placeId = IdOf(u"Actor.Location");
    const auto makePlace = [placeId](float height) {
        CLitFrame frame;
        frame.SetOrigin({0, 0, height});
        CLitLocation location;
        location.SetFrame(frame, false);
        const auto place = LitMake<CLitPropLocation>(placeId);
        place->SetValue(location);
        return place;
    };
    // The pump of this test is made of groups without geometry, so groups are looked up here and
    // not actors.
    const auto find = [](const CLitVornic& core, const char* path) -> CLitKAssyGroup& {
        return dynamic_cast<CLitKAssyGroup&>(*core.GetObjGlobalServer()->FindModifiable(path));
    };
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    CLitKAssyGroup &cover = find(*core, "a.cover"), &foot = find(*core, "a.foot");
    const auto view = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
    view->SetName("v");
    core->GetViewportManager()->GetViews().AddUnique(view);
    // Three changes of place, each to be kept as a distance from the pump's own: the view has the
    // cover at 240, which is 40 above its 200, the foot goes from 1 to 8, which is 7 higher, and
    // at time 10 the cover is at 300, which is 100 higher.
    view->SetRecord(cover, placeId, makePlace(240));
    // The value is set directly and not by a command, so the edit has to be noted here, before the
    // foot changes.
    LitNoteEdited(foot);
    foot.SetNeutralValue(makePlace(8).get());
    // The time is set before the command is pushed, so the 300 hold from time 10 on and the cover
    // still rests at 200 at the start.
    core->GetKeyframer()->SetTimePos(10, nullptr, true);
    const auto move = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    move->GetMap().SetProperty(&cover, makePlace(300));
    core->GetCommandManager()->PushCommand(move);
    ASSERT_TRUE(Save(*core, "book.vrkXml"));

    // The second turn opens what the first one saved, so distances that were lost or added twice
    // by a save would show. The place of the view, which is put on the part just before the save,
    // must leave no trace in the file either.
    const auto expectHeights = [&](float rest, float standing) {
        for (int i = 0; i < 2; ++i) {
            const LitRef<CLitVornic> opened = OpenDocument(At("book.vrkXml"));
            CLitKAssyGroup& part = find(*opened, "a.cover");
            const auto getHeight = [](const CLitKAssyGroup& group) {
                group.GetVornic()->GetSceneManager()->GetSceneRoot();
                return group.GetWorldFrame().GetOrigin().z;
            };
            EXPECT_FLOAT_EQ(getHeight(part), rest);
            EXPECT_FLOAT_EQ(getHeight(find(*opened, "a.foot")), standing);
            opened->GetKeyframer()->SetTimePos(10, nullptr, true);
            EXPECT_FLOAT_EQ(getHeight(part), rest + 100);
            const LitRef<CLitProperty> record =
                opened->GetViewportManager()->GetViews()[0]->GetRecord(part, placeId);
            ASSERT_TRUE(record);
            part.SetLocalFrame(dynamic_cast<CLitPropLocation&>(*record).GetValue().GetFrame());
            EXPECT_FLOAT_EQ(getHeight(part), rest + 40);
            ASSERT_TRUE(Save(*opened, "book.vrkXml"));
        }
    };
    expectHeights(200, 8);
    // 20 higher, and in a group that is turned.
    writePump(makeGroup("'house'", house,
                        makeGroup("'cover' FormerPaths='cover'",
                                  "<Origin X='0' Y='70' Z='0'/><VX X='1' Y='0' Z='0'/>"
                                  "<VY X='0' Y='0' Z='-1'/>")) +
              makeGroup("'foot'", "<Origin X='0' Y='0' Z='6'/>" + axes));
    // The cover now rests at 150 + 70 = 220, so it has to be at 220 + 100 = 320 at time 10 and at
    // 220 + 40 = 260 in the view. The foot stands at 6 + 7 = 13. The FormerPaths of the cover let
    // a.cover still lead to it, although it has moved into the house.
    expectHeights(220, 13);
}

namespace {

/// The product has a drive with a colour and an opacity of its own, as CAD gives them.
class LooksOfProductsTest : public EditedProductsTest {
protected:
    void WriteDrive(const CLitColor& color,
                    std::initializer_list<const char*> parts = {"motor", "shaft"},
                    std::initializer_list<const char*> inBox = {}) const {
        const LitRef<CLitVornic> pump = MakeDocument();
        pump->GetSceneManager()->CreateScene();
        const auto drive = LitMake<CLitKAssyGroup>(pump.get());
        drive->SetName("drive");
        pump->GetSceneManager()->GetAssyRoot()->AddChild(drive.get());
        for (const char* const part : parts)
            AddPart(*pump, *drive, part, part, 5);
        // The box lies in the drive beside the other parts and is there even if it stays empty.
        // CollectActors gives its parts after those of the drive.
        const auto box = LitMake<CLitKAssyGroup>(pump.get());
        box->SetName("box");
        drive->AddChild(box.get());
        for (const char* const part : inBox)
            AddPart(*pump, *box, part, part, 5);
        TakeInEverything(*pump);
        // Colour and opacity are two properties, so the alpha of the colour is set separately. It
        // counts even if the colour is marked as undefined, which gives a drive that has an
        // opacity alone.
        drive->SetNeutralValue(MakeColor(color).get());
        drive->SetNeutralValue(MakeOpacity(color.m_nAlpha).get());
        ASSERT_TRUE(Save(*pump, "pump.vrkXml"));
    }
    static LitRef<CLitProperty> MakeColor(const CLitColor& color) {
        const auto property = LitMake<CLitPropColor>(u"Actor.Color");
        property->SetValue(color);
        return property;
    }
    static LitRef<CLitProperty> MakeOpacity(std::uint8_t opacity) {
        const auto property = LitMake<CLitPropUChar>(u"Actor.Alpha");
        property->SetValue(opacity);
        return property;
    }
    /// As in the properties pane
    static void Give(const CLitVornic& core, const char* path,
                     std::initializer_list<LitRef<CLitProperty>> values) {
        const auto set = LitMake<CLitPropertySet>();
        for (const LitRef<CLitProperty>& value : values)
            set->SetProperty(value);
        // The command isn't told which node to change but works on the selection, so the node has
        // to be selected first.
        core.GetSelectionManager()->Select(core.GetSceneManager()->FindNodeByPath(path));
        const auto command = LitMake<CLitCmdChangePropertySet>(core.GetPropertyManager());
        command->SetFromPropertySet(*set);
        core.GetCommandManager()->PushCommand(command);
    }
    /// What is seen of the parts of that group.
    static std::string Describe(const CLitVornic& core, const QString& group = "a.drive") {
        // Changes have to be published before the colours are read. This method hides the Describe
        // of the base class, so tests of this fixture compare looks and not heights.
        core.GetSceneManager()->GetAssyRoot()->PublishChanges();
        LitActorList actors;
        core.GetSceneManager()->FindNodeByPath(group)->AsGroup()->CollectActors(actors);
        QStringList looks;
        for (const CLitActor* const actor : actors) {
            // The effective colour takes the groups around the part into account. A part gives its
            // red, green, blue and opacity, such as "200 100 0 100".
            const CLitColor& color = actor->GetEffectiveColor();
            looks << QStringLiteral("%1 %2 %3 %4")
                         .arg(color.m_nRed)
                         .arg(color.m_nGreen)
                         .arg(color.m_nBlue)
                         .arg(color.m_nAlpha);
        }
        return looks.join(", ").toStdString();
    }
};

} // namespace

TEST_F(LooksOfProductsTest, what_nobody_has_coloured_follows_its_group_in_the_next_version) {
    WriteDrive({200, 100, 0, 100});
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    const std::string original = Describe(*core);
    EXPECT_EQ(original, "200 100 0 100, 200 100 0 100");
    Give(*core, "a.drive.motor", {MakeColor({0, 0, 255}), MakeOpacity(250)});
    const std::string changed = "0 0 255 250, 200 100 0 100";
    EXPECT_EQ(Describe(*core), changed);
    core->GetCommandManager()->Undo();
    EXPECT_EQ(Describe(*core), original);
    core->GetCommandManager()->Redo();
    EXPECT_EQ(Describe(*core), changed);
    for (const char* const name : {"book.vrk", "book.vrkXml"}) {
        ASSERT_TRUE(Save(*core, name));
        EXPECT_EQ(Describe(*OpenDocument(At(name))), changed) << name;
    }
    // What is around the handbook counts for all of it.
    Write("hall", {{"glass", "book"}});
    const LitRef<CLitVornic> hall = OpenDocument(At("hall.vrkXml"));
    // The opacity of an outer group is multiplied with that of the parts: 250 * 128 / 255 gives
    // 125 and 100 * 128 / 255 gives 50, each cut to a whole number.
    hall->GetSceneManager()->FindNodeByPath("glass")->SetNeutralValue(MakeOpacity(128).get());
    ASSERT_TRUE(Save(*hall, "hall.vrkXml"));
    EXPECT_EQ(Describe(*OpenDocument(At("hall.vrkXml")), "glass.a.drive"),
              "0 0 255 125, 200 100 0 50");
    // One more document around the hall, without an opacity of its own, must leave these numbers
    // as they are.
    Write("plant", {{"hall", "hall"}});
    EXPECT_EQ(Describe(*OpenDocument(At("plant.vrkXml")), "hall.glass.a.drive"),
              "0 0 255 125, 200 100 0 50");

    // A drive without a colour lets the geometry of its parts be seen, which is red and opaque:
    // 255 0 0 255.
    CLitColor none;
    none.m_bDefined = false;
    const std::pair<CLitColor, std::string> versions[] = {
        {{0, 200, 200, 150}, "0 0 255 250, 0 200 200 150, 0 200 200 150"},
        {none, "0 0 255 250, 255 0 0 255, 255 0 0 255"},
        {{9, 9, 9, 9}, "0 0 255 250, 9 9 9 9, 9 9 9 9"}};
    // The motor keeps what it was given, while the shaft and the new fan take the look of the
    // drive. The book is saved in each round, so a look that was written down for the shaft as its
    // own would show in the next one.
    for (const auto& [color, expected] : versions) {
        WriteDrive(color, {"motor", "shaft", "fan"});
        const LitRef<CLitVornic> next = OpenDocument(At("book.vrkXml"));
        EXPECT_EQ(Describe(*next), expected);
        ASSERT_TRUE(Save(*next, "book.vrkXml"));
    }
}

TEST_F(LooksOfProductsTest, what_was_coloured_stays_so_when_its_group_gets_its_first_colour) {
    CLitColor none;
    none.m_bDefined = false;
    WriteDrive(none);
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    Give(*core, "a.drive.motor", {MakeColor({0, 0, 255})});
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    // When the motor was coloured, there was no colour on its group to override. Its blue has to
    // hold nevertheless once the drive has one, while the untouched shaft takes that of the drive.
    WriteDrive({0, 200, 200});
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))), "0 0 255 255, 0 200 200 255");
}

TEST_F(LooksOfProductsTest, typed_opacities_stay_in_the_next_version_of_their_product) {
    // In the first two cases the typed 102 is what the motor shows already. It counts as an edit
    // all the same: when the next version is opaque, the motor stays at 102 and the shaft goes to
    // 255. In the last case, the final value typed for the motor has to win over the first.
    const struct {
        const char* m_text;
        float m_fTime;
        std::vector<std::pair<const char*, std::uint8_t>> m_typed;
        const char* m_seen;
        const char* m_next;
    } cases[] = {
        {"a later step",
         10,
         {{"a.drive.motor", 102}},
         "255 0 0 102, 255 0 0 102",
         "255 0 0 102, 255 0 0 255"},
        {"the first step",
         0,
         {{"a.drive.motor", 102}},
         "255 0 0 102, 255 0 0 102",
         "255 0 0 102, 255 0 0 255"},
        {"all opaque but one",
         0,
         {{"a.drive.motor", 255}, {"a.drive.shaft", 255}, {"a.drive.motor", 102}},
         "255 0 0 102, 255 0 0 255",
         "255 0 0 102, 255 0 0 255"},
    };
    // The colours are marked as undefined, so only their opacities reach the drive, 102 for the
    // first. The red in the expected texts is that of the geometry.
    CLitColor glass(0, 0, 0, 102), opaque;
    glass.m_bDefined = opaque.m_bDefined = false;
    for (const auto& [text, time, typed, seen, next] : cases) {
        SCOPED_TRACE(text);
        // A file left beside the book by the case before would otherwise go with the book that is
        // written anew. In the first case there is none, and remove then just returns false.
        QFile::remove(At("book.vrkSce"));
        Write("book", {{"a", "pump"}});
        WriteDrive(glass);
        const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
        core->GetKeyframer()->SetTimePos(time, nullptr, true);
        for (const auto& [part, opacity] : typed)
            Give(*core, part, {MakeOpacity(opacity)});
        EXPECT_EQ(Describe(*core), seen);
        ASSERT_TRUE(Save(*core, "book.vrkXml"));
        WriteDrive(opaque);
        const LitRef<CLitVornic> opened = OpenDocument(At("book.vrkXml"));
        // The new document needs the same time as the edited one had, or the later step wouldn't
        // have been reached yet.
        opened->GetKeyframer()->SetTimePos(time, nullptr, true);
        EXPECT_EQ(Describe(*opened), next);
    }
}

TEST_F(EditedProductsTest, until_the_step_that_changes_them_parts_look_as_in_the_next_version) {
    const auto writePump = [this](const QByteArray& opacity) {
        QFile file(At("pump.vrkXml"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write("<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'>"
                   "<CLitAssyRoot Ident='-1'><CLitAssyGroup Ident='cover'><Neutral>"
                   "<Actor.Alpha Value='" +
                   opacity + "'/></Neutral></CLitAssyGroup></CLitAssyRoot></Server></DocumentVRK>");
    };
    const auto getOpacity = [this](CLitVornic& core) {
        std::string numbers;
        // Three times before the step at 100 and the step itself. A space follows each number, so
        // the expected texts end with one, too.
        for (const float time : {0, 50, 90, 100}) {
            core.GetKeyframer()->SetTimePos(time, nullptr, true);
            const auto cover = core.GetObjGlobalServer()->FindModifiable("a.cover");
            numbers += std::to_string(dynamic_cast<CLitKAssyGroup&>(*cover).GetAlpha()) + ' ';
        }
        return numbers;
    };
    writePump("200");
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    core->GetKeyframer()->AddMarker(LitMake<CLitMarker>(100, "Step"));
    core->GetKeyframer()->SetTimePos(100, nullptr, true);
    const auto opacity = LitMake<CLitPropUChar>(IdOf(u"Actor.Alpha"));
    opacity->SetValue(50);
    const auto fade = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    fade->GetMap().SetProperty(core->GetObjGlobalServer()->FindModifiable("a.cover"), opacity);
    core->GetCommandManager()->PushCommand(fade);
    // The opacity changes at the step and not gradually towards it, as there are still 200 at time
    // 90.
    EXPECT_EQ(getOpacity(*core), "200 200 200 50 ");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    // The 200 were never set in the book, so the time before the step has to follow the pump to
    // 120. The 50 are the book's own and stay.
    writePump("120");
    EXPECT_EQ(getOpacity(*OpenDocument(At("book.vrkXml"))), "120 120 120 50 ");
}

TEST_F(LooksOfProductsTest, parts_fade_from_the_look_of_their_geometry_also_after_a_save) {
    const LitRef<CLitVornic> pump = MakeDocument();
    pump->GetSceneManager()->CreateScene();
    const auto drive = LitMake<CLitKAssyGroup>(pump.get());
    drive->SetName("drive");
    pump->GetSceneManager()->GetAssyRoot()->AddChild(drive.get());
    const LitRef<CLitActorMesh> motor = AddPart(*pump, *drive, "motor", "motor", 5);
    const auto glass = sglMake<sglMaterial>();
    // As bytes, the green of 0.8 is 204 and the opacity of 0.4 is 102. Neither the motor nor its
    // group has a colour property, so the material alone gives the look at the start.
    glass->setDiffuse(0, 0.8f, 0, GL_FRONT_AND_BACK);
    glass->setAlpha(0.4f, GL_FRONT_AND_BACK);
    motor->GetDrawables().front()->setStatelets(0, {glass});
    TakeInEverything(*pump);
    ASSERT_TRUE(Save(*pump, "pump.vrkXml"));

    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    core->GetKeyframer()->SetTimePos(60, nullptr, true);
    Give(*core, "a.drive.motor", {MakeColor({200, 0, 0}), MakeOpacity(202)});
    const auto describeHalfWay = [](const LitRef<CLitVornic>& document) {
        document->GetKeyframer()->SetTimePos(30, nullptr, true);
        return Describe(*document);
    };
    // At 30 of 60, each number is midway: red from 0 to 200 gives 100, green from 204 to 0 gives
    // 102, and the opacity from 102 to 202 gives 152. After the save the start must still be the
    // look of the material.
    EXPECT_EQ(describeHalfWay(core), "100 102 0 152");
    ASSERT_TRUE(Save(*core, "book.vrkXml"));
    EXPECT_EQ(describeHalfWay(OpenDocument(At("book.vrkXml"))), "100 102 0 152");
}

TEST_F(LooksOfProductsTest, what_lies_beside_a_coloured_assembly_follows_their_group) {
    WriteDrive({200, 100, 0, 100}, {"shaft"}, {"motor", "fan"});
    const LitRef<CLitVornic> core = OpenDocument(At("book.vrkXml"));
    core->GetSelectionManager()->SetSelectionMode(true, false);
    const std::string original = Describe(*core);
    // The box is coloured as a whole, which changes the motor and the fan in it. The shaft comes
    // first in the text, lies outside the box and keeps the look of the drive.
    Give(*core, "a.drive.box", {MakeColor({0, 0, 255}), MakeOpacity(250)});
    EXPECT_EQ(Describe(*core), "200 100 0 100, 0 0 255 250, 0 0 255 250");
    core->GetCommandManager()->Undo();
    EXPECT_EQ(Describe(*core), original);
    core->GetCommandManager()->Redo();
    for (const char* const name : {"book.vrk", "book.vrkXml"}) {
        ASSERT_TRUE(Save(*core, name));
        EXPECT_EQ(Describe(*OpenDocument(At(name))), "200 100 0 100, 0 0 255 250, 0 0 255 250");
    }
    // The key is new in the box and has to be blue like the others there, which shows that the
    // colour was saved for the box and not just for the parts it had. The shaft goes with the new
    // colour of the drive.
    WriteDrive({0, 200, 200, 150}, {"shaft"}, {"motor", "fan", "key"});
    EXPECT_EQ(Describe(*OpenDocument(At("book.vrkXml"))),
              "0 200 200 150, 0 0 255 250, 0 0 255 250, 0 0 255 250");
}
