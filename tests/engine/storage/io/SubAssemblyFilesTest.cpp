/*
 * Opens, changes and saves documents that refer to other document files, and checks by reopening
 * them, or by the questions put to the user, what is kept by reference, what is copied and what is
 * lost. SetUp gives a test its own folder with lib/gear.vrkXml, a product of one part, and
 * mine/a.vrkXml, whose group g refers to it, so that part has the path g.gear. Tests edit these
 * files as text with Replace to get newer, older or changed ones. ScriptedPrompts collects the
 * questions and answers them, so a test that counts them again has to clear the texts first.
 */
#include "engine/actors/lights/LitLight.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitSelection.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglLight.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QScopeGuard>

#include <functional>

using platform::PromptAnswer;

namespace {

/// A document, and another one in a folder beside it, which it only names.
class SubAssemblyFilesTest : public testing::Test {
protected:
    // The gear is made by the engine, which also writes lib/gear.vrkGeom for its shapes. The
    // document beside it is written by hand, so it holds nothing but the reference. The path in it
    // is relative to mine, hence the "../".
    void SetUp() override {
        QDir(m_folder.path()).mkdir("mine");
        QDir(m_folder.path()).mkdir("lib");
        const LitRef<CLitVornic> gear = MakeDocument();
        gear->GetSceneManager()->CreateScene();
        AddPart(*gear, *gear->GetSceneManager()->GetAssyRoot(), "gear", "Gear", 5);
        TakeInEverything(*gear);
        ASSERT_TRUE(Save(*gear, "lib/gear.vrkXml"));
        QFile file(At("mine/a.vrkXml"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                   R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="g" )"
                   R"(IsInstanceOf="../lib/gear.vrkXml"/></CLitAssyRoot></Server></DocumentVRK>)");
    }
    QString At(const QString& name) const { return m_folder.filePath(name); }
    // Replaces former wherever it occurs in the file. The check that it occurs comes before the
    // file is emptied: a text that is no longer written that way fails the test here, instead of
    // letting it run on an unchanged file.
    void Replace(const char* name, const char* former, const char* text) const {
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        const QByteArray content = file.readAll();
        ASSERT_TRUE(content.contains(former)) << content.toStdString();
        // Without this, a shorter text would leave the end of the old one behind it.
        file.resize(0);
        file.write(QByteArray(content).replace(former, text));
    }
    bool Save(const CLitVornic& core, const char* name) const {
        // Nothing was hidden for a look.
        core.GetViewManager()->m_shownForLook.Keep(core);
        // The extension of the name chooses the format: vrkXml is stored with a vrkGeom file
        // beside it and goes on referring to linked documents, while vrk is a package that takes
        // them in. The result is false when the user answers a question with No.
        return core.GetIOManager()->SaveByExtension(core.GetDocumentPath(), At(name), {});
    }
    static LitRef<CLitView> AddView(CLitVornic& core, const char* name) {
        const auto view = LitMake<CLitView>(&core, CLitView::LIT_VIEW);
        view->SetName(name);
        core.GetViewportManager()->GetViews().AddUnique(view);
        return view;
    }
    /// The gear gets a view of itself, "v".
    void AddViewToGear() const {
        const LitRef<CLitVornic> gear = OpenDocument(At("lib/gear.vrkXml"));
        // The view lists the gear as shown, so that tests can tell from the part in it, and from
        // the group of that part, which product a view came with.
        AddView(*gear, "v")
            ->AddToState(
                LIT_MODE_SHOWN,
                gear->GetSceneManager()->FindNodeByPath(QStringLiteral("gear"))->AsActor());
        ASSERT_TRUE(Save(*gear, "lib/gear.vrkXml"));
    }

    QTemporaryDir m_folder;
    ScriptedPrompts m_user;
};

} // namespace

// With LoadProduct off, the gear isn't loaded on opening, so a copy or a package has to ask about
// it. The copy is made first: if what was loaded for it counted as loaded for the document, the
// package after it would no longer ask.
TEST_F(SubAssemblyFilesTest, what_a_copy_has_loaded_is_not_packed_unasked_afterwards) {
    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    // The preferences are one object for the whole process. The guard puts this one back also when
    // an assertion leaves the test early.
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    preferences.SetLoadProduct(false);
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    for (const char* const text : {"copy", "package"}) {
        m_user.texts.clear();
        EXPECT_TRUE(text == std::string("copy") ? core->GetSceneManager()->SaveCopy(At("b.vrk"))
                                                : Save(*core, "c.vrk"));
        // One question in both rounds, as the texts are cleared before each of them. A 0 for
        // "package" would mean that the copy had left its mark on the document.
        EXPECT_EQ(m_user.texts.filter("gear.vrkXml").size(), 1) << text;
    }
}

// An element that the reader doesn't know, CLitNew, stands for content that is lacking after
// loading. It is lost when its file is overwritten or when its product is stored in full, but not
// while the product is stored by reference.
TEST_F(SubAssemblyFilesTest, what_a_linked_document_lacks_is_lost_when_it_is_stored_in_full) {
    // The copies are made before CLitNew is put into the gear, so other.vrkXml lacks nothing and
    // shows that storing in full alone raises no question.
    for (const QString extension : {"vrkXml", "vrkGeom"})
        ASSERT_TRUE(QFile::copy(At("lib/gear." + extension), At("lib/other." + extension)));
    Replace("lib/gear.vrkXml", "</CLitAssyRoot>", "<CLitNew/></CLitAssyRoot>");
    Replace("mine/a.vrkXml", "</CLitAssyRoot>",
            R"(<CLitAssyGroup Ident="o" IsInstanceOf="../lib/other.vrkXml"/></CLitAssyRoot>)");
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    CLitCommandManager& commands = *core->GetCommandManager();
    const auto removePart = [&](const char* path) {
        const auto command = LitMake<CLitCmdChangeActors>(core.get());
        command->RemoveActor(core->GetSceneManager()->FindNodeByPath(QString(path)));
        ASSERT_TRUE(command->HasMoves());
        commands.PushCommand(command);
    };
    // The answer is No, so the save succeeds exactly when nothing is asked. The answers are set
    // anew on each call, because one that wasn't needed could otherwise remain for the next.
    const auto expectQuestions = [&](const char* name, int count) {
        m_user.texts.clear();
        m_user.answers = {PromptAnswer::No};
        EXPECT_EQ(Save(*core, name), count == 0);
        EXPECT_EQ(m_user.texts.size(), count);
    };
    // This would replace the very file that has the unknown element. The refusal also keeps that
    // file as it is for the steps below.
    expectQuestions("lib/gear.vrkXml", 1);
    expectQuestions("mine/a.vrkXml", 0);
    // Without its part, o can't be stored by reference any more, but its file had nothing that is
    // lacking: 0 questions.
    removePart("o.gear");
    expectQuestions("mine/a.vrkXml", 0);
    // Now the same happens to g, whose file has the unknown element: 1 question. Undoing the
    // removal makes it a reference again, so the count goes back to 0, and redoing brings the
    // question back.
    removePart("g.gear");
    expectQuestions("mine/a.vrkXml", 1);
    commands.Undo();
    expectQuestions("mine/a.vrkXml", 0);
    commands.Redo();
    expectQuestions("mine/a.vrkXml", 1);
    commands.Undo();
    expectQuestions("mine/a.vrkXml", 0);
    // After the part, the group itself goes. Nothing of the linked document is stored then, so
    // there is nothing left to ask about, although the removal of g.gear alone would have raised
    // the question.
    removePart("g.gear");
    removePart("g");
    expectQuestions("mine/a.vrkXml", 0);
}

// The part p names a geometry file that doesn't exist. Saving the document in its own place keeps
// that name and loses nothing. Saving it as lib/away.vrkXml would write a lib/away.vrkGeom and so
// take the place of the file that p refers to.
TEST_F(SubAssemblyFilesTest, what_the_geometry_file_of_a_part_lacks_is_lost_when_it_is_replaced) {
    Replace(
        "mine/a.vrkXml", "</CLitAssyRoot>",
        R"(<CLitActorMesh Ident="p" IdentGeom="Ref:Ext:../lib/away.vrkGeom#1"/></CLitAssyRoot>)");
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    // The first name comes again after the refused save, to show that the refusal left the
    // document as it was.
    for (const char* const name : {"mine/a.vrkXml", "lib/away.vrkXml", "mine/a.vrkXml"}) {
        SCOPED_TRACE(name);
        m_user.texts.clear();
        m_user.answers = {PromptAnswer::No};
        const bool isReplaced = name == std::string("lib/away.vrkXml");
        EXPECT_EQ(Save(*core, name), !isReplaced);
        EXPECT_EQ(m_user.texts.size(), isReplaced);
    }
}

// The document is saved over lib/gear.vrkXml while the geometry file of the gear is away, so the
// save puts a new file under the name that the gear refers to. The gear must stay without shapes
// then, rather than take those of another part from the new file.
TEST_F(SubAssemblyFilesTest, geometry_that_is_away_isnt_looked_for_in_a_file_that_replaces_it) {
    QFile::remove(At("lib/gear.vrkGeom"));
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "own", "Own", 3);
    TakeInEverything(*core);
    const auto* const gear =
        dynamic_cast<CLitActor*>(core->GetSceneManager()->FindNodeByPath("g.gear"));
    ASSERT_TRUE(gear);
    auto* const own = dynamic_cast<CLitActor*>(core->GetSceneManager()->FindNodeByPath("own"));
    // The shapes of own get the reference of the gear as their identifier. A search for the gear
    // by that text alone would find them, which is the mix-up that the test looks for.
    dynamic_cast<CLitUserData&>(*own->GetGeode()->getUserData()).m_strIdent =
        gear->GetExternalReference().toStdString();
    ASSERT_TRUE(Save(*core, "lib/gear.vrkXml"));
    const LitRef<CLitVornic> saved = OpenDocument(At("lib/gear.vrkXml"));
    const auto isShown = [&saved](const char* path) {
        const auto* const part = dynamic_cast<CLitActor*>(
            saved->GetSceneManager()->FindNodeByPath(QString::fromLatin1(path)));
        // A part that isn't found counts as not shown, just like one without shapes.
        return part && !part->GetDrawables().empty();
    };
    EXPECT_TRUE(isShown("own"));
    EXPECT_FALSE(isShown("g.gear"));
}

// The folder of the test becomes the cache folder, so the files in lib count as downloaded. A
// reference to them is no reason to skip the question then: even a plain vrkXml asks, unlike in
// the next test, where the same file is away without being in the cache.
TEST_F(SubAssemblyFilesTest, every_save_loses_what_downloaded_files_lack) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString former = preferences.GetPathFolderCache();
    // The former folder is read before it is changed, as other tests in the process go on using
    // the same preferences.
    const auto restore = qScopeGuard([&] { preferences.SetPathFolderCache(former); });
    preferences.SetPathFolderCache(m_folder.path());
    QFile::remove(At("lib/gear.vrkGeom"));
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    m_user.answers = {PromptAnswer::No};
    EXPECT_FALSE(Save(*core, "b.vrkXml"));
    EXPECT_EQ(m_user.texts.size(), 1);
}

// The geometry file of the gear is gone, but it belongs to somebody else's document. Two plain
// saves go on referring to it and ask nothing. A package has to hold the shapes itself, and so it
// asks once.
TEST_F(SubAssemblyFilesTest, only_a_package_loses_what_the_files_of_others_lack) {
    QFile::remove(At("lib/gear.vrkGeom"));
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    EXPECT_NE(ErrorsOf(*core).find("gear.vrkGeom"), std::string::npos) << ErrorsOf(*core);
    EXPECT_TRUE(Save(*core, "mine/a.vrkXml"));
    // Also when that is stored with the document, its parts go on naming their file.
    LitNoteEditedContent(*core->GetSceneManager()->FindNodeByPath("g")->AsGroup());
    EXPECT_TRUE(Save(*core, "mine/a.vrkXml"));
    // The texts weren't cleared since the document was opened, so this covers both saves above.
    // The list is still empty afterwards, which is why the package below comes to a total of 1.
    EXPECT_EQ(m_user.texts, QStringList());
    core->GetIOManager()->SetComplete(false);
    m_user.answers = {PromptAnswer::No};
    EXPECT_FALSE(Save(*core, "b.vrk"));
    EXPECT_EQ(m_user.texts.size(), 1);
}

// A part is moved out of the linked product, so that product is stored with the document and no
// longer follows its file. The height tells which of the two is shown: 5 is the state that was
// edited, 7 is what the file has later.
TEST_F(SubAssemblyFilesTest,
       what_is_edited_in_a_linked_document_keeps_its_shapes_when_that_changes) {
    const auto writeGear = [this](float height) {
        const LitRef<CLitVornic> gear = MakeDocument();
        gear->GetSceneManager()->CreateScene();
        for (const char* const name : {"gear", "pin"})
            AddPart(*gear, *gear->GetSceneManager()->GetAssyRoot(), name, name, height);
        TakeInEverything(*gear);
        ASSERT_TRUE(Save(*gear, "lib/gear.vrkXml"));
    };
    // This replaces the gear of SetUp by one with two parts, so that g still has a pin after the
    // gear was taken out of it.
    writeGear(5);
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    // The gear goes from g to the root, which changes its path from "g.gear" to "gear". The pin
    // stays behind as "g.pin", and both have to keep their shapes.
    const auto command = LitMake<CLitKCmdChangeAssy>(core.get());
    command->SetParent(core->GetSceneManager()->FindNodeByPath("g.gear")->AsActor(),
                       core->GetSceneManager()->GetAssyRoot());
    core->GetCommandManager()->PushCommand(command);
    // The second save must not tell the user again: the list of errors still has one entry after
    // it, the one that names gear.vrkXml.
    for (int i = 0; i < 2; ++i)
        ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    EXPECT_EQ(core->GetErrorManager()->GetErrors().size(), 1u) << "told of the copy";
    EXPECT_NE(ErrorsOf(*core).find("gear.vrkXml"), std::string::npos) << ErrorsOf(*core);
    // The file changes behind the back of the document, which is stored in full by now. Reopened,
    // it must show 5 for both parts, whether they were moved or not.
    writeGear(7);
    const LitRef<CLitVornic> saved = OpenDocument(At("mine/a.vrkXml"));
    EXPECT_EQ(ErrorsOf(*saved), "");
    for (const char* const part : {"gear", "g.pin"}) {
        const auto* const actor =
            dynamic_cast<CLitActor*>(saved->GetSceneManager()->FindNodeByPath(part));
        ASSERT_TRUE(actor) << part;
        ASSERT_FALSE(actor->GetDrawables().empty()) << part;
        EXPECT_NEAR(actor->GetDrawablesBound().max.z, 5, 0.01) << part;
    }
    // As long as the document refers to the other one, it shows what that has now.
    core->GetCommandManager()->Undo();
    // The move is undone, so g is a reference again and is stored as one.
    ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    const LitRef<CLitVornic> undone = OpenDocument(At("mine/a.vrkXml"));
    const auto& gear =
        dynamic_cast<CLitActor&>(*undone->GetSceneManager()->FindNodeByPath("g.gear"));
    // The open document had loaded the gear when its height was 5. The 7 therefore comes from the
    // file and not from anything that was stored with the document.
    EXPECT_NEAR(gear.GetDrawablesBound().max.z, 7, 0.01);
}

// A changed name or visibility of a part can be kept beside the reference to its product. A
// deleted part or a renamed view of the product can't, so the product is stored in full until such
// a change is undone. After each step the test compares the open group and the one read back from
// the saved file.
TEST_F(SubAssemblyFilesTest,
       a_linked_document_is_stored_by_reference_unless_more_changes_than_how_its_parts_rest) {
    {
        const LitRef<CLitVornic> linked = OpenDocument(At("lib/gear.vrkXml"));
        const auto view = LitMake<CLitView>(linked.get(), CLitView::LIT_VIEW);
        // The view gets a display name, because the test looks it up and renames it by that.
        view->SetDisplayName("Front");
        linked->GetViewportManager()->GetViews().AddUnique(view);
        ASSERT_TRUE(Save(*linked, "lib/gear.vrkXml"));
    }
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    CLitCommandManager& commands = *core->GetCommandManager();
    CLitAssyGroup& group = *core->GetSceneManager()->FindNodeByPath("g")->AsGroup();
    // The node is kept by reference for the whole test, also while it is deleted: undoing the
    // removal brings back the same node, and its parent is null in between.
    CLitActor& gear = *core->GetSceneManager()->FindNodeByPath("g.gear")->AsActor();
    const auto show = [&](int mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(core->GetViewportManager());
        command->SetActorVisibility(&gear, mode);
        commands.PushCommand(command);
    };
    const auto rename = [&](const char* name) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
        const auto value = LitMake<CLitPropString>(IdOf(u"Actor.Name"));
        value->SetValue(name);
        command->GetMap().SetProperty(&gear, value);
        commands.PushCommand(command);
    };
    const auto remove = [&] {
        const auto command = LitMake<CLitCmdChangeActors>(core.get());
        command->RemoveActor(&gear);
        commands.PushCommand(command);
    };
    const auto findView = [](const CLitVornic& document, const char* name) -> CLitView* {
        for (const LitRef<CLitView>& view : document.GetViewportManager()->GetViews())
            if (view->GetDisplayName() == QLatin1String(name)) return view.get();
        return nullptr;
    };
    const auto renameView = [&] {
        const auto command = LitMake<CLitCmdChangeListViews>(core->GetViewportManager());
        command->RenameView(findView(*core, "Front"), "Rear");
        commands.PushCommand(command);
    };
    // The steps build on each other, and on one undo history, so their order matters. For example,
    // "back" undoes nothing but the deletion before it, so the gear returns hidden, as "hidden
    // before it is deleted" left it.
    const struct {
        const char* step;
        std::function<void()> take;
        bool isReference;
    } steps[] = {
        {"renamed", [&] { rename("Wheel"); }, true},
        {"hidden, too", [&] { show(LIT_MODE_HIDDEN); }, true},
        {"has its name again", [&] { rename("Gear"); }, true},
        {"is shown again, too", [&] { show(LIT_MODE_SHOWN); }, true},
        {"undone", [&] { commands.Undo(); }, true},
        {"redone", [&] { commands.Redo(); }, true},
        {"hidden before it is deleted", [&] { show(LIT_MODE_HIDDEN); }, true},
        {"deleted", remove, false},
        {"back", [&] { commands.Undo(); }, true},
        {"has another view", renameView, false},
        {"shown, but has another view", [&] { show(LIT_MODE_SHOWN); }, false},
    };
    {
        // A page that shows something there all the time takes back its own steps.
        const platform::Unattended script([](const QString&) {});
        // An even i gives "Wheel" and an odd one "Gear", so each of the 50 commands changes the
        // name and the last one, i = 49, leaves "Gear".
        for (int i = 0; i < 50; ++i)
            rename(i % 2 ? "Gear" : "Wheel");
        // Undo gives false once nothing is left, so the steps below start from an empty history
        // and from the product as it was loaded.
        while (commands.Undo()) {
        }
    }
    EXPECT_FALSE(commands.CanUndo());
    EXPECT_EQ(gear.GetDisplayName(), "Gear");
    for (const auto& [step, take, isReference] : steps) {
        SCOPED_TRACE(step);
        take();
        // The path of the open group is checked before the save, so a failure shows whether the
        // edit or the file got it wrong.
        EXPECT_EQ(!group.GetInstanceOfPath().isEmpty(), isReference);
        ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
        const LitRef<CLitVornic> saved = OpenDocument(At("mine/a.vrkXml"));
        const CLitAssyGroup& product = *saved->GetSceneManager()->FindNodeByPath("g")->AsGroup();
        EXPECT_EQ(!product.GetInstanceOfPath().isEmpty(), isReference);
        const CLitAssyNode* const part = product.GetFirstChild();
        // Right after "deleted", the gear has no parent and the saved group no child. There is
        // nothing more to compare then, and the loop goes on with the next step.
        ASSERT_EQ(bool(part), gear.GetParent() != nullptr);
        if (!part) continue;
        EXPECT_EQ(part->GetDisplayName(), gear.GetDisplayName());
        EXPECT_EQ(product.GetFirstChild()->AsActor()->IsVisible(), gear.IsVisible());
    }
    // The new name of the view came from the product, but is now stored with the document, since
    // the last two steps leave it stored in full.
    EXPECT_TRUE(findView(*OpenDocument(At("mine/a.vrkXml")), "Rear"));
}

// Builds a file as older documents had it: the mark is coloured 1, 2, 3, but its neutral colour is
// still the one from before, and nothing says that it rests as it was left. Merging this file into
// another document has to make the colour that was left the neutral one. It is done for two length
// units.
TEST_F(SubAssemblyFilesTest, marks_of_older_documents_are_merged_as_they_were_left) {
    const std::int32_t id = IdOf(u"Actor.Color");
    for (const std::int32_t unit : {CLitUnit::LIT_UNIT_MILLIMETER, CLitUnit::LIT_UNIT_INCH}) {
        SCOPED_TRACE(unit);
        const LitRef<CLitVornic> made = MakeDocument();
        made->GetSceneManager()->CreateScene();
        CLitUnit length = made->GetUnitManager()->GetLengthUnit();
        length.SetRangeLitToSI(unit);
        made->GetUnitManager()->SetLengthUnit(length);
        const auto mark = LitMake<CLitRedline>(made.get());
        mark->CLitObject::SetName("mark");
        mark->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawPolyline>().get()).get());
        made->GetSceneManager()->GetAssyRoot()->AddChild(mark.get());
        mark->CaptureNeutralSet();
        // This is taken before the colour changes, since it is written back as the neutral value
        // further down.
        const LitRef<CLitProperty> first(mark->GetNeutralProperty(id));
        ASSERT_TRUE(first);
        const auto recolor = LitMake<CLitCmdChangePropertyMap>(made->GetPropertyManager());
        const auto color = LitMake<CLitPropColor>(id);
        color->SetValue(CLitColor(1, 2, 3));
        recolor->GetMap().SetProperty(mark.get(), color);
        made->GetCommandManager()->PushCommand(recolor);
        // They used to rest as they were first made.
        mark->SetNeutralValue(first.get());
        ASSERT_TRUE(Save(*made, "older.vrkXml"));
        // Without this attribute the file looks older to the reader. With it, the neutral colour
        // would be taken as it stands in the file.
        Replace("older.vrkXml", " RestsAsLeft=\"1\"", "");

        const LitRef<CLitVornic> core = OpenDocument(At("lib/gear.vrkXml"));
        // The gear document was opened first, so the file is merged into one that already has
        // content.
        core->GetIOManager()->OpenModel(At("older.vrkXml"));
        core->GetSceneManager()->UpdateScene();
        const CLitActor* merged = nullptr;
        for (const CLitActor* const actor :
             core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (actor->GetName() == u"mark") merged = actor;
        ASSERT_TRUE(merged);
        const auto* const rest = dynamic_cast<CLitPropColor*>(merged->GetNeutralProperty(id));
        ASSERT_TRUE(rest);
        // The expected value is the colour that was left, not the one in first, which the file
        // gives as neutral.
        EXPECT_EQ(rest->GetValue(), CLitColor(1, 2, 3));
    }
}

// A stroke, an arrow and a light are anchored to g.gear, which then gets another identifier in its
// file, so the anchors find no owner. They must stay at the place that was saved with them, over
// several saves, and be attached again once the part is back.
TEST_F(SubAssemblyFilesTest, marks_and_lights_stay_in_their_place_while_their_part_is_lacking) {
    LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    CLitSceneManager& scene = *core->GetSceneManager();
    CLitFrame moved;
    moved.SetOrigin({3, 0, 0});
    auto& group = dynamic_cast<CLitKAssyGroup&>(*scene.FindNodeByPath("g"));
    group.SetLocalFrame(moved);
    // The moved place is noted as the group's own neutral value, apart from the product that it
    // refers to.
    group.AddNeutralProperty(IdOf(u"Actor.Location"));
    scene.GetSceneRoot();
    const auto add = [&](const char* name, const LitRef<CLitActor>& mark, sglDrawable* drawable) {
        mark->CLitObject::SetName(name);
        mark->SetGeode(MakeAnnotationGeode(drawable).get());
        scene.GetAssyRoot()->AddChild(mark.get());
        // Lights use other anchor numbers than the two marks. In both pairs the first number is
        // even, so its anchor has y = 0 and the second has y = 1.
        for (const std::int32_t id : mark->IsLight() ? std::array{1000, 1001} : std::array{0, 1}) {
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = id;
            anchor->SetOwner(scene.FindNodeByPath("g.gear"));
            anchor->SetOrigin({0.5f, float(id % 2), 0});
            // An anchor that the mark already has under this number is taken off before the new
            // one is added under the same number.
            mark->RemoveAnchor(mark->FindAnchor(id));
            mark->AddAnchor(anchor.get());
        }
        // The place has to be worked out from the anchors first, since it is then captured as the
        // state in which the mark rests.
        mark->UpdateFromAnchors();
        mark->CaptureNeutralSet();
    };
    add("stroke", LitMake<CLitRedline>(core.get()), sglMake<CLitDrawPolyline>().get());
    add("arrow", LitMake<CLitRLArrowLinear>(core.get()), sglMake<CLitDrawRLArrowLinear>().get());
    add("light", LitMake<CLitLight>(core.get()), sglMake<CLitDrawLight>().get());
    // This goes through core, which open replaces. The scene and group above belong to the first
    // document and are used only before that.
    const auto find = [&core](const char* name) -> CLitActor& {
        core->GetSceneManager()->GetSceneRoot();
        return dynamic_cast<CLitActor&>(*core->GetSceneManager()->FindNodeByPath(name));
    };
    const char* const names[] = {"stroke", "arrow", "light"};
    const auto open = [&](bool isPartThere) {
        core = OpenDocument(At("mine/a.vrkXml"));
        for (const char* const name : names) {
            const CLitActor& mark = find(name);
            // The group lies at x = 3 and the first anchor at 0.5 within the part, which makes
            // 3.5. The place is the same whether the part is there or not; only the owner of the
            // anchor differs.
            EXPECT_TRUE(mark.GetWorldFrame().GetOrigin().equals({3.5f, 0, 0}, 1e-4f)) << name;
            EXPECT_EQ(bool(mark.GetAnchorMap().begin()->second->GetOwner()), isPartThere);
        }
        EXPECT_FALSE(find("arrow").GetWorldBound().isEmpty());
    };
    ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    Replace("lib/gear.vrkXml", "Ident=\"gear\"", "Ident=\"wheel\"");
    // The first round reads what was saved with the part in place. The second reads what was saved
    // while it was lacking, so the place must also survive a save without an owner.
    for (int i = 0; i < 2; ++i) {
        open(false);
        ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    }
    Replace("lib/gear.vrkXml", "Ident=\"wheel\"", "Ident=\"gear\"");
    open(true);

    // Older documents don't say where it was.
    Replace("lib/gear.vrkXml", "Ident=\"gear\"", "Ident=\"wheel\"");
    // With this name gone from the file, neither the part nor the stored place is known. The arrow
    // then shows nothing and the light is off, instead of both turning up somewhere wrong.
    Replace("mine/a.vrkXml", "GlobalFrame", "Unknown");
    core = OpenDocument(At("mine/a.vrkXml"));
    EXPECT_TRUE(find("arrow").GetWorldBound().isEmpty());
    EXPECT_FALSE(dynamic_cast<CLitLight&>(find("light")).GetSceneLight()->isOn());
}

// Two products are inserted, one from a folder below the document and one from a folder beside it.
// Then the document's folder is renamed, and later the whole project is copied. The references
// have to lead to the files that moved along, even if those at the former place still exist.
TEST_F(SubAssemblyFilesTest, products_that_are_inserted_from_its_folder_move_with_the_document) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto restore = qScopeGuard([&] { preferences.SetDataPathResolveRelativePath(false); });
    preferences.SetDataPathResolveRelativePath(true);
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    QDir(At("mine")).mkdir("parts");
    for (const char* const extension : {".vrkXml", ".vrkGeom"})
        ASSERT_TRUE(QFile::copy(At(QString("lib/gear") + extension),
                                At(QString("mine/parts/new") + extension)));
    // The groups are named after the files, so the parts get the paths "new.gear" and "gear.gear".
    for (const char* const file : {"mine/parts/new.vrkXml", "lib/gear.vrkXml"})
        ASSERT_TRUE(core->GetSceneManager()->InsertProduct(At(file), nullptr,
                                                           QFileInfo(file).baseName(), true));
    ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    ASSERT_TRUE(QDir(m_folder.path()).rename("mine", "yours"));
    // The document is also saved again at its new place. Later calls with the same file thus read
    // references that were written there.
    const auto expectGear = [this](const char* document, const char* name) {
        SCOPED_TRACE(document);
        const LitRef<CLitVornic> moved = OpenDocument(At(document));
        EXPECT_EQ(ErrorsOf(*moved), "");
        EXPECT_TRUE(moved->GetSceneManager()->GetAssyRoot()->FindByPath(QString("new.gear")));
        const CLitAssyNode* const gear = moved->GetSceneManager()->FindNodeByPath("gear.gear");
        ASSERT_TRUE(gear);
        EXPECT_EQ(gear->GetDisplayName(), name);
        ASSERT_TRUE(Save(*moved, document));
    };
    // The product in parts moved with the document. The other one is still found beside the
    // renamed folder, in lib.
    expectGear("yours/a.vrkXml", "Gear");

    // The next revision begins as a copy of the whole project.
    for (const char* const folder : {"v2/yours/parts", "v2/lib"})
        ASSERT_TRUE(QDir(m_folder.path()).mkpath(folder));
    for (const QString file : {"yours/a.vrkXml", "yours/parts/new.vrkXml",
                               "yours/parts/new.vrkGeom", "lib/gear.vrkXml", "lib/gear.vrkGeom"})
        ASSERT_TRUE(QFile::copy(At(file), At("v2/" + file)));
    // The two copies of the gear now differ in the name of the part, which tells from which
    // project it was loaded. The copied document has to show "Large" and the first one still
    // "Gear".
    Replace("v2/lib/gear.vrkXml", "\"Gear\"", "\"Large\"");
    expectGear("v2/yours/a.vrkXml", "Large");
    expectGear("yours/a.vrkXml", "Gear");
    // A revision from CAD is a document of its own.
    Replace("v2/lib/gear.vrkXml", "FileIdent=\"", "FileIdent=\"other");
    // There is no folder "none", so in the first round nothing is renamed and the gear of the
    // first project is still there. In the second round lib is gone. The copy has to take the gear
    // beside it in both cases, although its identifier is another one now.
    for (const char* const away : {"none", "lib"}) {
        // The copy was saved by expectGear, so it is made afresh from the first document. It has
        // to be removed for that, because QFile::copy doesn't overwrite a file.
        QFile::remove(At("v2/yours/a.vrkXml"));
        ASSERT_TRUE(QFile::copy(At("yours/a.vrkXml"), At("v2/yours/a.vrkXml")));
        QDir(m_folder.path()).rename(away, "away");
        expectGear("v2/yours/a.vrkXml", "Large");
    }
}

// The link "current" leads to lib when the product is inserted, and to new when the document is
// opened again. "Large" exists only in new, so the reference has to be stored with the link in it.
// If it held the folder behind the link, the part would still be called "Gear".
TEST_F(SubAssemblyFilesTest, a_product_that_is_named_through_a_link_is_the_one_that_it_leads_to) {
    QDir(m_folder.path()).mkdir("new");
    for (const QString file : {"gear.vrkXml", "gear.vrkGeom"})
        ASSERT_TRUE(QFile::copy(At("lib/" + file), At("new/" + file)));
    Replace("new/gear.vrkXml", "\"Gear\"", "\"Large\"");
    ASSERT_TRUE(QFile::link(At("lib"), At("current")));
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    ASSERT_TRUE(
        core->GetSceneManager()->InsertProduct(At("current/gear.vrkXml"), nullptr, "gear", true));
    ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    QFile::remove(At("current"));
    ASSERT_TRUE(QFile::link(At("new"), At("current")));
    const LitRef<CLitVornic> saved = OpenDocument(At("mine/a.vrkXml"));
    EXPECT_EQ(saved->GetSceneManager()->FindNodeByPath("gear.gear")->GetDisplayName(), "Large");
}

// When a product is changed in the document and then inserted again from its file, the new copy
// has the change too. This must hold in the same session, after saves in both formats and after
// reopening, without touching products from other files.
TEST_F(SubAssemblyFilesTest, a_changed_product_is_inserted_again_with_its_changes_after_a_save) {
    // Both packages are called wheel.vrk and come from the same gear, but the part is "Gear" in
    // lib and "Large" in mine. They can't be told apart by file name. The gear document gets its
    // former text back in the end.
    ASSERT_TRUE(Save(*OpenDocument(At("lib/gear.vrkXml")), "lib/wheel.vrk"));
    Replace("lib/gear.vrkXml", "\"Gear\"", "\"Large\"");
    ASSERT_TRUE(Save(*OpenDocument(At("lib/gear.vrkXml")), "mine/wheel.vrk"));
    Replace("lib/gear.vrkXml", "\"Large\"", "\"Gear\"");
    LitRef<CLitVornic> core = OpenDocument(At("lib/gear.vrkXml"));
    // Gives the part of the inserted product, or null if nothing was inserted. The group name is
    // the same in all calls, so it can't help to tell the products apart.
    const auto insert = [&](const char* file) -> CLitAssyNode* {
        CLitKAssyGroup* const product =
            core->GetSceneManager()->InsertProduct(At(file), nullptr, "motor", true);
        return product ? product->GetFirstChild() : nullptr;
    };
    CLitAssyNode* const part = insert("lib/wheel.vrk");
    ASSERT_TRUE(part);
    const auto rename = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    const auto name = LitMake<CLitPropString>(IdOf(u"Actor.Name"));
    name->SetValue("Changed");
    rename->GetMap().SetProperty(part->AsActor(), name);
    core->GetCommandManager()->PushCommand(rename);
    // The first round, without a name, tests the document before it was ever saved. The others
    // save it, insert once more in the same session, and then go on with the reopened file, so
    // each round starts from what the one before has stored.
    for (const char* const document : {"", "b.vrkXml", "c.vrk", "b.vrkXml"}) {
        SCOPED_TRACE(document);
        if (*document) {
            ASSERT_TRUE(Save(*core, document));
            core->GetIOManager()->SetComplete(false);
            EXPECT_EQ(insert("lib/wheel.vrk")->GetDisplayName(), "Changed");
            core = OpenDocument(At(document));
        }
        EXPECT_EQ(insert("lib/wheel.vrk")->GetDisplayName(), "Changed");
        // These two were not changed and must come as their files have them, "Gear" and "Large".
        // Neither may get "Changed" from the other product.
        EXPECT_EQ(insert("lib/gear.vrkXml")->GetDisplayName(), "Gear");
        EXPECT_EQ(insert("mine/wheel.vrk")->GetDisplayName(), "Large");
    }
    // The copy has the same content as lib/wheel.vrk and so counts as the same product. The
    // wheel.vrk in mine has the same name but other content, and it didn't.
    ASSERT_TRUE(QFile::copy(At("lib/wheel.vrk"), At("wheel.vrk")));
    EXPECT_EQ(insert("wheel.vrk")->GetDisplayName(), "Changed") << "the same in another place";

    // Older documents don't say from which file it came.
    Replace("b.vrkXml", "Assy.File", "Unknown");
    Replace("b.vrkXml", " KnowsProducts=\"1\"", "");
    // The second round reads what the first one has saved, so the change has to be recognised both
    // from the older file and from the one written after it.
    for (int i = 0; i < 2; ++i) {
        core = OpenDocument(At("b.vrkXml"));
        EXPECT_EQ(insert("lib/wheel.vrk")->GetDisplayName(), "Changed");
        ASSERT_TRUE(Save(*core, "b.vrkXml"));
    }
}

// Two groups, g and h, refer to the same gear, so its view "v" comes twice and needs two names.
// These names have to stay with their groups when a group is moved and when the products aren't
// loaded for a while, as links would otherwise lead to the wrong view.
TEST_F(SubAssemblyFilesTest, its_views_keep_the_names_by_which_links_know_them) {
    AddViewToGear();
    Replace("mine/a.vrkXml", "</CLitAssyRoot>",
            R"(<CLitAssyGroup Ident="h" IsInstanceOf="../lib/gear.vrkXml"/>)"
            R"(<CLitAssyGroup Ident="all"/></CLitAssyRoot>)");
    LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    // Maps the name of a group to the name of the view that shows the part in it. The group's own
    // name is the key, not its path, so g keeps its entry after it was moved into all.
    const auto listByGroup = [&core] {
        std::map<std::string, std::string> names;
        for (const LitRef<CLitView>& own : core->GetViewportManager()->GetViews())
            if (!own->m_bBuiltIn)
                for (const auto& part : own->GetActorState(LIT_MODE_SHOWN).m_objects.GetAll())
                    names[part->GetParent()->GetName().toStdString()] =
                        own->GetName().toStdString();
        return names;
    };
    const auto names = listByGroup();
    ASSERT_EQ(names.size(), 2u);
    EXPECT_NE(names.at("g"), names.at("h"));

    const auto find = [&core](const char* path) {
        return core->GetSceneManager()->FindNodeByPath(QString(path))->AsKGroup();
    };
    LitValue<CLitSelection> first;
    first->Add(find("g"));
    const auto move = LitMake<CLitKCmdChangeAssy>(core.get());
    // The path of the group becomes "all.g", and g now comes after h in the document. Names that
    // were given out by path or by order would change here.
    move->MoveActors(*first, find("all"));
    core->GetCommandManager()->PushCommand(move);
    ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    core = OpenDocument(At("mine/a.vrkXml"));
    ASSERT_TRUE(find("all.g"));
    EXPECT_EQ(listByGroup(), names);

    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    preferences.SetLoadProduct(false);
    // The views aren't there while the products aren't loaded, so their names have to be kept in
    // some other way. The second round saves a document that was itself saved without them.
    for (int time = 0; time < 2; ++time) {
        core = OpenDocument(At("mine/a.vrkXml"));
        EXPECT_EQ(listByGroup().size(), 0u);
        ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    }
    // The groups are loaded one at a time with h first, while g came first when the names were
    // given. The same map must result all the same.
    for (const char* const group : {"h", "all.g"})
        core->GetLoadOnDemandManager()->LoadGroups({find(group)});
    EXPECT_EQ(listByGroup(), names);
}

// The machine holds the gear twice, directly and within the unit, so there are two views "v". The
// link of the lid was made in the unit and must lead to the view of the gear there, unit.g.gear,
// under whatever name that view has in the machine.
TEST_F(SubAssemblyFilesTest, its_links_lead_to_the_views_of_the_products_in_it) {
    AddViewToGear();
    const auto find = [](const CLitVornic& core, const char* path) {
        return core.GetSceneManager()->FindNodeByPath(QString(path))->AsKGroup();
    };
    {
        const LitRef<CLitVornic> unit = OpenDocument(At("mine/a.vrkXml"));
        AddPart(*unit, *unit->GetSceneManager()->GetAssyRoot(), "lid", "Lid", 5);
        const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
        // In the unit alone the name "v" is enough, as just one view has it.
        link->SetValue(CLitLink("view://v"));
        find(*unit, "lid")->SetNeutralValue(link.get());
        ASSERT_TRUE(Save(*unit, "mine/a.vrkXml"));
    }
    QFile file(At("machine.vrkXml"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
               R"(<CLitAssyRoot Ident="-1">)"
               R"(<CLitAssyGroup Ident="gear" IsInstanceOf="lib/gear.vrkXml"/>)"
               R"(<CLitAssyGroup Ident="unit" IsInstanceOf="mine/a.vrkXml"/>)"
               R"(</CLitAssyRoot></Server></DocumentVRK>)");
    // The text has to be on disk before the file is opened below. In SetUp the end of the function
    // sees to that.
    file.close();
    // The first round reads the file written by hand and the second the one that the engine saved,
    // where the link and the names must still agree.
    for (int time = 0; time < 2; ++time) {
        const LitRef<CLitVornic> core = OpenDocument(At("machine.vrkXml"));
        const QString link = find(*core, "unit.lid")->AsActor()->GetLink().m_strValue;
        int shown = 0;
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            if (link == "view://" + view->GetName())
                shown += view->StateContains(LIT_MODE_SHOWN, find(*core, "unit.g.gear")->AsActor());
        // Exactly one view has the name in the link and shows the gear of the unit. It is 0 if the
        // link leads to the other gear or nowhere.
        EXPECT_EQ(shown, 1) << link.toStdString();
        ASSERT_TRUE(Save(*core, "machine.vrkXml"));
    }
}

// The view of the gear comes with the linked file, the other two belong to the document. The order
// "v one two" must be the same after each save and reopening, although m_bAlwaysSave is off for
// the two.
TEST_F(SubAssemblyFilesTest, views_from_a_file_stay_behind_its_views) {
    AddViewToGear();
    LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    for (const char* const name : {"one", "two"})
        AddView(*core, name)->m_bAlwaysSave = false;
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
        core = OpenDocument(At("mine/a.vrkXml"));
        std::string names;
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            if (!view->m_bBuiltIn) names += view->GetName().toStdString() + ' ';
        EXPECT_EQ(names, "v one two ");
    }
}

// While the gear is away, the document is opened and saved without the view "v". Once the file is
// back, that view has to return to its place before the others instead of going to the end.
TEST_F(SubAssemblyFilesTest, views_stay_behind_those_of_a_file_that_was_missing_meanwhile) {
    AddViewToGear();
    LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    for (const char* const name : {"one", "two", "three"})
        AddView(*core, name);
    ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    for (const bool isRenamed : {false, true}) {
        ASSERT_TRUE(QFile::rename(At("lib/gear.vrkXml"), At("lib/away.vrkXml")));
        core = OpenDocument(At("mine/a.vrkXml"));
        // The command is pushed in both rounds, but it has a change only in the second. The rename
        // concerns the display name, so the names that are compared stay "one", "two" and "three".
        const auto command = LitMake<CLitCmdChangeListViews>(core->GetViewportManager());
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            if (isRenamed && view->GetName() == u"one") command->RenameView(view.get(), "First");
        core->GetCommandManager()->PushCommand(command);
        ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
        ASSERT_TRUE(QFile::rename(At("lib/away.vrkXml"), At("lib/gear.vrkXml")));
        core = OpenDocument(At("mine/a.vrkXml"));
        std::string names;
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            if (!view->m_bBuiltIn) names += view->GetName().toStdString() + ' ';
        EXPECT_EQ(names, "v one two three ") << isRenamed;
    }
}

// The order of views is changed while one of them, "v" from the missing gear, isn't there. When
// the file is back, "v" has to appear where the expected text puts it: behind the view that it
// followed before, with moved and deleted ones left out of account.
TEST_F(SubAssemblyFilesTest, views_are_moved_and_deleted_while_the_file_before_them_is_missing) {
    AddViewToGear();
    LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    CLitViewportManager* manager = core->GetViewportManager();
    // The manager is captured by reference, since it is replaced with the document in each round
    // below.
    const auto getView = [&manager](const char* name) {
        return manager->FindViewByReference(QString("guid:") + name);
    };
    for (const char* const name : {"zero", "one", "two"})
        AddView(*core, name);
    const auto moveToFront = [&](const char* name) {
        const auto order = LitMake<CLitCmdChangeViewsOrder>(manager);
        order->MoveViewBefore(getView(name), manager->GetFirstUserView());
        core->GetCommandManager()->PushCommand(order);
    };
    // The views were "v zero one two". After this the document has a view of its own before the
    // one from the file.
    moveToFront("zero");
    ASSERT_TRUE(Save(*core, "mine/a.vrkXml"));
    // The second text shows the rule: "one" goes to the front, and "v" still follows "zero", as in
    // the first. In the third case the move is undone, so the order must be as if nothing had
    // happened.
    const std::pair<std::function<void()>, const char*> changes[] = {
        {[] {}, "zero v one two "},
        {[&] { moveToFront("one"); }, "one zero v two "},
        {[&] {
             moveToFront("one");
             core->GetCommandManager()->Undo();
         },
         "zero v one two "},
        {[&] {
             const auto removal = LitMake<CLitCmdChangeListViews>(manager);
             removal->RemoveView(getView("one"));
             core->GetCommandManager()->PushCommand(removal);
         },
         "zero v two "},
    };
    for (const auto& [change, expected] : changes) {
        ASSERT_TRUE(QFile::rename(At("lib/gear.vrkXml"), At("lib/away.vrkXml")));
        core = OpenDocument(At("mine/a.vrkXml"));
        manager = core->GetViewportManager();
        change();
        // The result goes to b.vrkXml, so that a.vrkXml remains the same starting point for each
        // of the changes.
        ASSERT_TRUE(Save(*core, "mine/b.vrkXml"));
        ASSERT_TRUE(QFile::rename(At("lib/away.vrkXml"), At("lib/gear.vrkXml")));
        core = OpenDocument(At("mine/b.vrkXml"));
        std::string names;
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            if (!view->m_bBuiltIn) names += view->GetName().toStdString() + ' ';
        EXPECT_EQ(names, expected);
    }
}

// The user agrees to replace the gear file, and its unknown element is lost with that. The
// document still has the gear loaded from the former file, but a package that is made later must
// not ask the same thing again.
TEST_F(SubAssemblyFilesTest, what_a_replaced_file_lacked_is_asked_about_once) {
    Replace("lib/gear.vrkXml", "</CLitAssyRoot>", "<CLitNew/></CLitAssyRoot>");
    const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
    m_user.answers = {PromptAnswer::Yes};
    EXPECT_TRUE(Save(*core, "lib/gear.vrkXml"));
    ASSERT_EQ(m_user.texts.size(), 1);
    core->GetIOManager()->SetComplete(false);
    EXPECT_TRUE(Save(*core, "b.vrk"));
    // The texts are kept from the first save on, so the one question counts for both saves
    // together. Others could follow it in the package without failing the test.
    EXPECT_EQ(m_user.texts.count(m_user.texts.first()), 1);
}

// Swapping shapes between g.gear and a part outside changes the product itself, so it can't be
// stored by reference any more. The first round, with a gear that lacks nothing, shows that the
// swap alone raises no such question.
TEST_F(SubAssemblyFilesTest, what_a_linked_document_lacks_is_lost_when_a_part_of_it_is_reshaped) {
    for (const bool isLacking : {false, true}) {
        SCOPED_TRACE(isLacking);
        // The file is changed on disk before it is opened, so just the second round has an element
        // that the reader doesn't know.
        if (isLacking) Replace("lib/gear.vrkXml", "</CLitAssyRoot>", "<CLitNew/></CLitAssyRoot>");
        const LitRef<CLitVornic> core = OpenDocument(At("mine/a.vrkXml"));
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "own", "Own", 3);
        TakeInEverything(*core);
        const auto find = [&core](const char* path) {
            return dynamic_cast<CLitActor*>(
                core->GetSceneManager()->FindNodeByPath(QString::fromLatin1(path)));
        };
        ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(find("g.gear"), find("own")));
        for (const char* const name : {"b.vrkXml", "b.vrk"}) {
            m_user.texts.clear();
            m_user.answers = {PromptAnswer::No};
            Save(*core, name);
            // The number of questions with this text is compared with the flag: 0 in the first
            // round and 1 in the second, for the plain file as well as the package. The result of
            // the save isn't checked here.
            EXPECT_EQ(m_user.texts.filter("Parts of the document").size(), isLacking) << name;
        }
    }
}
