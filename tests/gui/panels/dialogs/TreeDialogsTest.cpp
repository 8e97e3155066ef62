/*
 * Tests the actor search and the dialog for tree columns on an assembly tree with a small
 * document. A search test sets options on one search object, runs it with a text, a direction and
 * a property key, and reads the result from the selection or from the printed state of the tree.
 * The dialog tests press controls by id, take the answers to file prompts from a script, and then
 * compare the layout in the document with the columns in the tree. The search object lives as long
 * as the test, because later steps depend on what the first one started from.
 */
#include "engine/actors/lights/LitLight.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitKDisplayDataManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitViewManager.h"
#include "gui/controls/frame/LitCommands.h"
#include "gui/controls/lists/LitListBox.h"
#include "gui/panels/dialogs/LitActorSearch.h"
#include "gui/panels/dialogs/LitDlgTreeColumnsSelect.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/gui/panels/trees/DocumentTreeFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QAbstractButton>

namespace {

class LitActorSearchTest : public DocumentTreeTest<CLitAssemblyTreeCtrl> {
protected:
    using Way = LitActorSearch::Way;

    // The key names the property that is compared, and the text becomes the value of a new
    // reference property. Just that reference is replaced, so the options a test has set stay in
    // force from step to step.
    bool Search(const QString& text, Way way, QStringView key = u"Actor.Name") {
        const auto value = LitMake<CLitPropString>(key);
        value->SetValue(text);
        m_search.m_reference = value;
        return m_search.Run(m_tree, way);
    }

    LitActorSearch m_search;
};

TEST_F(LitActorSearchTest, steps_through_parts_and_assemblies_in_both_directions) {
    // The steps have to be the same when the window is hidden.
    for (const bool hidden : {false, true}) {
        m_window.setHidden(hidden);
        Selecting().Select(&Node("Lid"));
        // "A" occurs, in either case, in Frame, Part10, Part2, Gear and Shaft, which is also their
        // order in the tree. An assembly is read as the parts below it: Frame as "Part10 Part2"
        // and Gear as "Tooth". After Shaft the search goes round to Frame, and one step back from
        // there gives Shaft again.
        for (const auto& [way, found] : {std::pair(Way::NEXT, "Part10 Part2"),
                                         {Way::NEXT, "Part10"},
                                         {Way::NEXT, "Part2"},
                                         {Way::NEXT, "Tooth"},
                                         {Way::NEXT, "Shaft"},
                                         {Way::NEXT, "Part10 Part2"},
                                         {Way::PREVIOUS, "Shaft"}}) {
            ASSERT_TRUE(Search("A", way));
            Settle();
            EXPECT_EQ(Selected(), found);
        }
    }
}

TEST_F(LitActorSearchTest, steps_over_the_only_solid_of_a_part_that_was_found) {
    for (const char* const name : {"Gear", "Tooth", "Lid"})
        Node(name).SetDisplayName("Bolt");
    // Holds pointers, since all three nodes now show the same name.
    std::vector<const CLitModifiable*> found;
    for (const Way way : {Way::NEXT, Way::NEXT, Way::NEXT, Way::PREVIOUS, Way::PREVIOUS}) {
        ASSERT_TRUE(Search("Bolt", way));
        found.push_back(Selecting().GetSelection()->GetList().front());
    }
    const CLitModifiable *const tooth = &Node("Tooth"), *const lid = &Node("Lid");
    // Gear and its only solid Tooth both match but count as one stop. So the steps alternate
    // between Tooth and Lid, going round at the ends in both directions.
    EXPECT_EQ(found, (std::vector{tooth, lid, tooth, lid, tooth}));
}

TEST_F(LitActorSearchTest, options_narrow_the_search) {
    // By default a text matches anywhere and in either case. "i" is in Lid and in Drive: without
    // nodes Lid remains, without leaves Drive, read as its parts Shaft and Tooth. The pattern
    // wants two digits, which Part10 has and Part2 hasn't. A lone bracket is no valid pattern and
    // finds nothing.
    const struct {
        const char* text;
        std::function<void(LitActorSearch&)> set;
        const char* found;
    } cases[] = {
        {"part", [](auto&) {}, "Part10 Part2"},
        {"part", [](auto& search) { search.m_bMatchCase = true; }, ""},
        {"i", [](auto& search) { search.m_bIgnoreNodes = true; }, "Lid"},
        {"i", [](auto& search) { search.m_bIgnoreLeaves = true; }, "Shaft Tooth"},
        {"t", [](auto& search) { search.m_nScope = LitActorSearch::SELECTION; }, "Shaft"},
        {"^P.*\\d\\d", [](auto& search) { search.m_nOperator = LIT_OPERATOR_MATCH; }, "Part10"},
        {"(", [](auto& search) { search.m_nOperator = LIT_OPERATOR_MATCH; }, ""}};
    for (const auto& [text, set, found] : cases) {
        // Shaft is the scope of the case that searches the selection. The search object is then
        // replaced by a new one, so that no option reaches the next case.
        Selecting().Select(&Node("Shaft"));
        set(m_search = {});
        // Without a match the selection isn't read, as it may still hold something from before.
        EXPECT_EQ(Search(text, Way::ALL) ? Selected() : "", found) << text;
    }
}

TEST_F(LitActorSearchTest, finds_the_part_in_sight_whose_component_has_the_number) {
    constexpr std::int32_t CAD_PART = 1;
    Node("Gear").StoreNodeType(CAD_PART);
    const auto number = LitMake<CLitPropString>(LIT_BOM_ID);
    number->SetValue("12");
    Node("Gear").SetBomId(number.get());
    // Gives Gear a second child beside Tooth that must not be found in its place.
    const auto lamp = LitMake<CLitLight>(m_core.get());
    Node("Gear").AddChild(lamp.get());
    TakeInEverything(*m_core);
    m_search.m_nOperator = LIT_OPERATOR_EQUAL;
    // The number is stored at Gear alone. Where the scope is what is visible or selected, the
    // search ends at the part Tooth below it; among all actors it ends at Gear itself.
    for (const auto& [scope, found] : {std::pair(LitActorSearch::VISIBLE_ACTORS, "Tooth"),
                                       {LitActorSearch::SELECTION, "Tooth"},
                                       {LitActorSearch::ALL_ACTORS, "Gear"}}) {
        Selecting().Select(&Node("Tooth"));
        m_search.m_nScope = scope;
        // The second step comes round to it again.
        for (int step = 0; step < 2; ++step) {
            EXPECT_TRUE(Search("12", Way::NEXT, LIT_BOM_ID)) << found;
            // Selected() would read "Tooth" for Gear too, so the current row is compared instead.
            EXPECT_EQ(m_tree.currentIndex().data(), found);
        }
    }
}

// Each find replaces the selection. The search must therefore remember the three nodes that were
// selected before its first step, or the second step would have just one left to look in.
TEST_F(LitActorSearchTest, steps_through_what_was_selected_before_the_first) {
    m_search.m_nScope = LitActorSearch::SELECTION;
    const auto selection = LitMake<CLitSelection>();
    for (const char* const name : {"Part10", "Part2", "Shaft"})
        selection->Add(&Node(name));
    Selecting().Select(*selection);
    std::vector<std::string> found;
    for (int step = 0; step < 3; ++step) {
        ASSERT_TRUE(Search("Part", Way::NEXT));
        Settle();
        found.push_back(Selected());
    }
    // Where the caret is after several were selected doesn't matter.
    EXPECT_EQ(std::set(found.begin(), found.end()), (std::set<std::string>{"Part10", "Part2"}));
    // Shaft is in the scope but doesn't match, so there are two stops and the third step is back
    // at the first.
    EXPECT_EQ(found[2], found[0]);
    EXPECT_NE(found[1], found[0]);
    // The user selects something else.
    Selecting().Select(&Node("Lid"));
    // A selection made by the user becomes the new scope, and Lid doesn't contain the text.
    EXPECT_FALSE(Search("Part", Way::NEXT));
}

TEST_F(LitActorSearchTest, steps_through_what_was_visible_before_the_first_hid_the_others) {
    m_search.m_nScope = LitActorSearch::VISIBLE_ACTORS;
    m_search.m_bHideOthers = true;
    m_tree.ExpandAll(true);
    // Shaft has a "t" as well, but it is hidden before the first step and so never becomes a stop.
    Click(Find("Shaft"), {}, Part::CHECK_BOX);
    // Each step hides all but its find. The steps still go through Part10, Part2 and Tooth, which
    // were visible at the start, and go round in both directions.
    for (const auto& [way, found] : {std::pair(Way::NEXT, "Part10"),
                                     {Way::NEXT, "Part2"},
                                     {Way::NEXT, "Tooth"},
                                     {Way::NEXT, "Part10"},
                                     {Way::PREVIOUS, "Tooth"}}) {
        ASSERT_TRUE(Search("t", way));
        Settle();
        EXPECT_EQ(Selected(), found);
    }
    // The user shows something else.
    Click(Find("Lid"), {}, Part::CHECK_BOX);
    // Now Tooth from the last step and Lid are visible, and neither contains the text. Had the
    // earlier scope been kept, Part10 would be found.
    EXPECT_FALSE(Search("Part", Way::NEXT));
}

TEST_F(LitActorSearchTest, hiding_spares_the_matches_and_is_one_step) {
    m_search.m_bShow = false;
    m_search.m_bHideOthers = true;
    m_tree.ExpandAll(true);
    // Leaves the search as the only thing that can be undone, which the last check depends on.
    History().ClearHistory();
    const std::string before = Below("Root");
    ASSERT_TRUE(Search("Part", Way::ALL));
    // There is nothing left to hide in this run, and a single Undo must still lead back to the
    // state before both.
    ASSERT_TRUE(Search("Part", Way::ALL));
    // A "-" marks what is hidden. Frame doesn't match but holds the matches, so it is spared with
    // them.
    EXPECT_EQ(Below("Root"), "Frame*(Part10* Part2*) Drive-(Gear-(Tooth-) Shaft-) Lid-");
    History().Undo();
    EXPECT_EQ(Below("Root"), before);
    EXPECT_FALSE(History().CanUndo());
}

TEST_F(LitActorSearchTest, what_is_missing_is_hidden_with_the_others_and_shown_with_its_assembly) {
    // An assembly whose file doesn't exist has no content to hide or show, so its mode is kept by
    // its identifier in the view manager.
    const auto missing = LitMake<CLitKAssyGroup>(m_core.get());
    missing->SetName("Missing");
    missing->SetInstance("gone.vrkXml", {}, false, true);
    Node("Drive").AddChild(missing.get());
    m_search.m_bHideOthers = true;
    // The first search hides it along with the rest of Drive. The second finds Drive and must turn
    // the same entry back to shown, so the order of the two matters.
    for (const auto& [text, mode] :
         {std::pair("Part", LIT_MODE_HIDDEN), {"Drive", LIT_MODE_SHOWN}}) {
        ASSERT_TRUE(Search(text, Way::ALL));
        EXPECT_EQ(m_core->GetViewManager()->m_missingContent[missing->GetIdent()], mode) << text;
    }
}

TEST_F(LitActorSearchTest, ghosting_leaves_hidden_parts_hidden) {
    m_search.m_bGhostOthers = true;
    m_tree.ExpandAll(true);
    // Lid is hidden beforehand and must keep its "-", as a ghost would bring it back into sight.
    Click(Find("Lid"), {}, Part::CHECK_BOX);
    ASSERT_TRUE(Search("Part", Way::ALL));
    EXPECT_EQ(Below("Root"), "Frame*(Part10* Part2*) Drive(Gear(Tooth) Shaft) Lid-");
}

TEST_F(LitActorSearchTest, shows_the_parts_of_an_assembly_also_when_no_part_is_searched) {
    m_tree.ExpandAll(true);
    Click(Find("Root"), {}, Part::CHECK_BOX);
    // With leaves left out, Frame can match but its parts can't. They have to be shown with it all
    // the same, since everything was hidden by the click on Root.
    m_search.m_bIgnoreLeaves = true;
    ASSERT_TRUE(Search("Frame", Way::ALL));
    EXPECT_EQ(Below("Root"), "Frame*(Part10* Part2*) Drive-(Gear-(Tooth-) Shaft-) Lid-");
}

class LitDlgTreeColumnsSelectTest : public DocumentTreeTest<CLitAssemblyTreeCtrl> {
protected:
    using Dialog = CLitDlgTreeColumnsSelect;

    // A click on a disabled button does nothing, so a test can't press what a user couldn't.
    static void Push(Dialog& dialog, int id) { FindControl<QAbstractButton>(dialog, id)->click(); }
    // Entries end with the key in brackets, which finds them whatever their label is. The former
    // selection is cleared, so that one column is added at a time.
    static void AddColumn(Dialog& dialog, const QString& key) {
        auto& list = *FindControl<QListWidget>(dialog, Dialog::ID_AVAILABLE);
        list.setCurrentItem(list.findItems("(" + key + ")", Qt::MatchEndsWith).value(0),
                            QItemSelectionModel::ClearAndSelect);
        Push(dialog, Dialog::ID_ADD);
    }
    // A column that doesn't exist has an empty key. A tree with one added column therefore reads
    // as its key and a blank.
    QString Columns() {
        runEvents();
        return m_tree.GetColumnKey(1) + " " + m_tree.GetColumnKey(2);
    }

    UserFolder m_folder;
    ScriptedPrompts m_prompts;
};

TEST_F(LitDlgTreeColumnsSelectTest, only_what_is_applied_reaches_the_tree) {
    // Saving the default writes to the user folder, so that is moved into the temporary one.
    CLitPreferences::GetInstance().SetPathFolderUser(m_folder.path("user"));
    const QString file = m_folder.path("mine.vrkTreeConfig");
    {
        CLitDlgAssemblyTreeColumnsSelect dialog(*m_core, nullptr);
        dialog.show();
        Push(dialog, Dialog::ID_MULTI_COLUMNS);
        const QString plain = m_folder.path("plain.vrkTreeConfig");
        m_prompts.files = {{{plain}}};
        Push(dialog, Dialog::ID_SAVE);
        EXPECT_TRUE(QFileInfo::exists(plain));
        AddColumn(dialog, "Actor.BomId");
        Push(dialog, Dialog::ID_APPLY);
        AddColumn(dialog, "Actor.Color");
        // Row 1 is Actor.Color, the last of two. It can't go down, and going up puts it before
        // Actor.BomId, the order that is then saved.
        FindControl<QListWidget>(dialog, Dialog::ID_DISPLAYED)->setCurrentRow(1);
        EXPECT_FALSE(dialog.GetCommands().Run(COMMAND_MOVE_COLUMN_DOWN));
        EXPECT_TRUE(dialog.GetCommands().Run(COMMAND_MOVE_COLUMN_UP));
        m_prompts.files = {{{file}}};
        Push(dialog, Dialog::ID_SAVE);
        Push(dialog, Dialog::ID_SET_DEFAULT);
        Push(dialog, LIT_ID_CANCEL);
    }
    // Actor.Color was added after Apply and given up by Cancel.
    EXPECT_EQ(Columns(), "Actor.BomId ");
    // The default was taken from the dialog's own list and so has both columns, though the second
    // was never applied here.
    EXPECT_EQ(MakeDocument()->GetDisplayDataManager()->GetColumns().size(), 2u);

    for (const int button : {LIT_ID_CANCEL, LIT_ID_OK}) {
        CLitDlgAssemblyTreeColumnsSelect dialog(*m_core, nullptr);
        dialog.show();
        // The second file doesn't exist. Loading it must leave the columns of the first in the
        // dialog and give one message, which makes two over both rounds.
        m_prompts.files = {{{file}}, {{m_folder.path("missing")}}};
        Push(dialog, Dialog::ID_LOAD);
        Push(dialog, Dialog::ID_LOAD);
        Push(dialog, button);
        EXPECT_EQ(m_core->GetDisplayDataManager()->GetColumns().size(),
                  button == LIT_ID_OK ? 2 : 1);
    }
    EXPECT_EQ(Columns(), "Actor.Color Actor.BomId");
    EXPECT_EQ(m_prompts.texts.size(), 2);
    // The preferences are shared by the whole process and would lead later tests to a folder that
    // is gone.
    CLitPreferences::GetInstance().SetPathFolderUser({});
}

TEST_F(LitDlgTreeColumnsSelectTest, keeps_columns_whose_property_only_other_documents_have) {
    CLitKDisplayDataManager& layout = *m_core->GetDisplayDataManager();
    // The document has a column for a property it doesn't define. The dialog can't offer it as
    // available, yet OK must keep it with its width of 70 while another is added.
    CLitColumnTreeList::List columns;
    columns.AddUnique(LitMake<CLitColumnTreePropPropertySet>(
        LitMake<CLitColumnTreePropSet>(QStringLiteral("Meta.Supplier"), 70)));
    layout.SetColumnList(columns);
    layout.SetMultiColumn(true);
    CLitDlgAssemblyTreeColumnsSelect dialog(*m_core, nullptr);
    dialog.show();
    AddColumn(dialog, "Actor.Color");
    Push(dialog, LIT_ID_OK);
    EXPECT_EQ(layout.GetColumns().size(), 2u);
    EXPECT_EQ(layout.GetColumnWidth(u"Meta.Supplier"), 70);
}

TEST_F(LitDlgTreeColumnsSelectTest, columns_of_a_table_get_captions_and_common_roots) {
    CLitKBOMManager& bom = *m_core->GetBOMManager();
    Dialog dialog;
    dialog.SetVornic(m_core.get());
    dialog.SetColumnList(&bom);
    dialog.m_bTableLayout = dialog.m_bCanRename = true;
    dialog.show();
    AddColumn(dialog, "Actor.Name");
    auto& displayed = *FindControl<CLitListBox>(dialog, Dialog::ID_DISPLAYED);
    // The added column is the last one. The button and the command below work on the current row.
    displayed.setCurrentRow(displayed.count() - 1);
    Push(dialog, Dialog::ID_COMMON_ROOT);
    ASSERT_TRUE(dialog.GetCommands().Run(COMMAND_RENAME_COLUMN));
    // The editor is still open when OK is pressed, so OK has to take over its text as well.
    displayed.findChild<QLineEdit*>()->setText("Title");
    // From here on only OK can make the document count as modified.
    m_core->GetCommandManager()->SetSaved();
    Push(dialog, LIT_ID_OK);
    EXPECT_TRUE(m_core->GetCommandManager()->IsModified());
    EXPECT_EQ(bom.GetColumnLabel(u"Actor.Name"), "Title");
    EXPECT_FALSE(bom.GetColumnCommonRoot(u"Actor.Name"));
}

} // namespace
