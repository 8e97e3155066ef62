/*
 * Checks the assembly tree against the document behind it: selecting, hiding, deleting, dragging,
 * renaming, sorting, columns and the loading of referenced products. The tests change the
 * fixture's document through clicks, keys, commands or direct calls and then compare the rows and
 * their marks as strings. An object can have rows in several sections, below the root and below a
 * selection set for instance, and Find takes the topmost one that is open. Selecting goes through
 * the command history like other edits, so a test that undoes something has to count its clicks as
 * well.
 */
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"

#include "engine/actors/lights/LitLight.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitKDisplayDataManager.h"
#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitCADView.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropString.h"
#include "gui/panels/dialogs/LitActorSearch.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"
#include "tests/gui/panels/trees/DocumentTreeFixture.h"

#include <QAccessible>
#include <QHeaderView>
#include <QScrollBar>

#include <random>

namespace {

class LitAssemblyTreeCtrlTest : public DocumentTreeTest<CLitAssemblyTreeCtrl> {
protected:
    // The set is added by a command, so it is a step in the history. Tests that undo everything
    // clear the history after this call, or the set would vanish, too.
    void AddSet(const QString& name, std::initializer_list<const char*> members) {
        const auto set = LitMake<CLitSelection>();
        set->SetIdent(name);
        set->SetDisplayName(name);
        for (const char* member : members)
            set->Add(&Node(member));
        const auto command = LitMake<CLitCmdChangeSelectionGroups>(&Selecting());
        command->AddGroup(set.get());
        History().PushCommand(command);
    }

    /// Adds the group to an assembly, whose parts are then picked one by one and deleted.
    void DeletePartsBeside(CLitKAssyGroup& group) {
        // The group keeps Drive from becoming empty. Gear has no such content: it loses Tooth, its
        // only part, and goes with it. Drive itself is not clicked, as that would choose it as a
        // whole.
        Node("Drive").AddChild(&group);
        m_tree.ExpandAll(true);
        Click(Find("Tooth"));
        Click(Find("Shaft"), Qt::ControlModifier);
        Press(Qt::Key_Delete);
    }

    void ShowColumns(std::initializer_list<const char*> keys) {
        CLitColumnTreeList::List columns;
        for (const char* key : keys)
            columns.AddUnique(LitMake<CLitColumnTreePropPropertySet>(
                LitMake<CLitColumnTreePropSet>(QString(key), 200)));
        CLitKDisplayDataManager& layout = *m_core->GetDisplayDataManager();
        layout.SetColumnList(columns);
        layout.SetMultiColumn(true);
        // Observers are told only after the list and the mode are both set, so that they find a
        // complete layout.
        layout.Send(&CLitIObsTreePropSet::OnTreeColumnsChanged, &layout, &layout);
        runEvents();
    }
};

TEST_F(LitAssemblyTreeCtrlTest, opens_with_the_root_and_sorts_on_demand_keeping_what_is_open) {
    // An invalid parent stands for the top level, so this lists all sections. At first only the
    // root is open.
    EXPECT_EQ(Describe({}), "Root(Frame Drive Lid) Scenarios Views Selection sets Hotspots");
    Click(Find("Frame"), {}, Part::BUTTON);
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive Lid");
    m_tree.ToggleAlphabeticSort();
    // Numbers within names are compared as numbers, so Part2 comes before Part10. The order is a
    // matter of display and adds no step to undo.
    EXPECT_EQ(Below("Root"), "Drive Frame(Part2 Part10) Lid");
    EXPECT_FALSE(History().CanUndo());
    // Columns from a file bring their order along.
    m_core->GetDisplayDataManager()->SetAlphabeticSort(false);
    // Even an empty list sends the notice of changed columns, after which the rows are back in the
    // order of the document, with Frame still open.
    ShowColumns({});
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive Lid");
}

TEST_F(LitAssemblyTreeCtrlTest, clicks_and_keys_select_in_the_document) {
    m_tree.ExpandAll(true);
    // Each step starts from the selection that the one before has left. The Shift-click goes from
    // Lid up to Tooth and takes Shaft in between; Shift+Down then moves the end of the range from
    // Tooth to Shaft, which drops Tooth; Up without Shift leaves Shaft for the row above, Tooth. A
    // left click on an assembly selects its parts, a right click the assembly itself, and a
    // Ctrl-click on Tooth then turns Drive into the rest of its parts, Shaft.
    const struct {
        std::function<void()> m_step;
        const char* m_selected;
    } steps[] = {
        {[&] { Click(Find("Part2")); }, "Part2"},
        {[&] { Click(Find("Lid"), Qt::ControlModifier); }, "Lid Part2"},
        {[&] { Click(Find("Part2"), Qt::ControlModifier); }, "Lid"},
        {[&] { Click(Find("Gear"), Qt::ControlModifier); }, "Lid Tooth"},
        {[&] { Click(Find("Lid")); }, "Lid"},
        {[&] { Click(Find("Tooth"), Qt::ShiftModifier); }, "Lid Shaft Tooth"},
        {[&] { Press(Qt::Key_Down, Qt::ShiftModifier); }, "Lid Shaft"},
        {[&] { Press(Qt::Key_Up); }, "Tooth"},
        {[&] { Click(Find("Frame")); }, "Part10 Part2"},
        {[&] { Click(Find("Drive"), {}, Part::LABEL, Qt::RightButton); }, "Drive"},
        {[&] { Click(Find("Drive"), Qt::ControlModifier); }, ""},
        {[&] { Click(Find("Drive"), {}, Part::LABEL, Qt::RightButton); }, "Drive"},
        {[&] { Click(Find("Tooth"), Qt::ControlModifier); }, "Shaft"},
        {[&] {
             // This point lies below the last row, and pressing there clears the selection.
             SendMouse(QEvent::MouseButtonPress, {50, 580});
         },
         ""},
    };
    for (const auto& [step, selected] : steps) {
        const std::size_t done = History().GetDoneCount();
        step();
        EXPECT_EQ(Selected(), selected);
        // A step is one command even if it changes many objects or leaves nothing selected, so one
        // undo takes back one click.
        EXPECT_EQ(History().GetDoneCount(), done + 1) << selected;
    }
    Click(Find("Lid"));
    // Clicking what is already selected, with either button, changes nothing and must not fill the
    // history with empty steps.
    const std::size_t done = History().GetDoneCount();
    Click(Find("Lid"));
    Click(Find("Lid"), {}, Part::LABEL, Qt::RightButton);
    EXPECT_EQ(History().GetDoneCount(), done);
}

TEST_F(LitAssemblyTreeCtrlTest, screen_readers_hear_which_rows_are_selected) {
    m_tree.ExpandAll(true);
    QAccessibleInterface* const tree = QAccessible::queryAccessibleInterface(&m_tree);
    // Reads the first column through the accessibility interface and collects the names of the
    // cells described as "Selected". It doesn't call Settle, so the answer has to be right as soon
    // as the selection has changed.
    const auto told = [&] {
        QStringList rows;
        for (int row = 0; row < tree->tableInterface()->rowCount(); ++row)
            if (const QAccessibleInterface* const cell = tree->tableInterface()->cellAt(row, 0);
                cell->text(QAccessible::Description) == "Selected")
                rows << cell->text(QAccessible::Name);
        return rows.join(u' ').toStdString();
    };
    EXPECT_EQ(told(), "");
    Click(Find("Shaft"));
    Press(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(told(), "Shaft Lid");
    // The selection comes from the document this time and not from a click, and has to replace
    // both rows.
    Selecting().Select(&Node("Part2"));
    EXPECT_EQ(told(), "Part2");
}

TEST_F(LitAssemblyTreeCtrlTest, labels_stay_selected_when_parts_are_added) {
    const auto label = LitMake<CLitText>(m_core.get());
    label->SetDisplayName("Label");
    Node("Root").AddChild(label.get());
    TakeInEverything(*m_core);
    // The label is selected in the document and not by its row. The Ctrl-clicks may only add Lid
    // to what is there and take it off again; a selection rebuilt from marked parts alone would
    // lose the label.
    Selecting().Select(label.get());
    Click(Find("Lid"), Qt::ControlModifier);
    EXPECT_EQ(Selected(), "Label Lid");
    Click(Find("Lid"), Qt::ControlModifier);
    EXPECT_EQ(Selected(), "Label");
}

TEST_F(LitAssemblyTreeCtrlTest, a_click_below_the_rows_selects_the_view_until_something_else_is) {
    const auto viewport = LitMake<CLitViewport>();
    m_core->GetViewportManager()->AddViewport(viewport.get());
    // One row stands for an object, the other is a mere heading; the click into the empty area has
    // to work after both.
    for (const char* const row : {"Lid", "Views"}) {
        Click(Find(row));
        SendMouse(QEvent::MouseButtonPress, {50, 580});
        EXPECT_EQ(Selecting().GetSelection()->GetSingleViewport(), viewport.get()) << row;
        // The view gives way even to a click with Ctrl, which otherwise adds to the selection.
        Click(Find("Drive"), Qt::ControlModifier);
        EXPECT_EQ(Selected(), "Shaft Tooth");
    }
}

TEST_F(LitAssemblyTreeCtrlTest, the_point_in_focus_is_no_part_of_the_product) {
    // The result isn't used: the call is made for its effect on the scene, which must not show in
    // the rows, in a selection of everything or among the geometry.
    m_core->GetSceneManager()->GetTargetObject();
    EXPECT_EQ(Below("Root"), "Frame Drive Lid");
    const char* const parts = "Lid Part10 Part2 Shaft Tooth";
    Click(Find("Root"));
    EXPECT_EQ(Selected(), parts);
    Selecting().SelectAll();
    EXPECT_EQ(Selected(), parts);
    // The five are Part10, Part2, Tooth, Shaft and Lid.
    EXPECT_EQ(m_core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).size(), 5);
}

TEST_F(LitAssemblyTreeCtrlTest, in_assembly_mode_the_row_of_a_part_toggles_its_assembly) {
    m_tree.ExpandAll(true);
    // In this mode a click on a part stands for the assembly around it: Part2 selects Frame, and
    // the same click again takes Frame off.
    Selecting().SetSelectionMode(true, false);
    for (const char* selected : {"Frame", ""}) {
        Click(Find("Part2"), Qt::ControlModifier);
        EXPECT_EQ(Selected(), selected);
    }
}

TEST_F(LitAssemblyTreeCtrlTest, a_locked_selection_stays) {
    Selecting().Select(&Node("Lid"));
    // From here on come the ways to change a selection: clicks with either button, keys, a switch
    // of the mode, a search and a deletion. One check at the end is enough, as Lid has to outlast
    // them all.
    Selecting().SetLockSelection(true);
    Click(Find("Frame"));
    Click(Find("Lid"), Qt::ControlModifier);
    Click(Find("Drive"), {}, Part::LABEL, Qt::RightButton);
    Press(Qt::Key_Up);
    Selecting().SetSelectionMode(true, true);
    LitActorSearch search;
    const auto name = LitMake<CLitPropString>(u"Actor.Name");
    name->SetValue("Part2");
    search.m_reference = name;
    search.Run(m_tree, LitActorSearch::Way::NEXT);
    Press(Qt::Key_Delete);
    EXPECT_EQ(Selected(), "Lid");
}

TEST_F(LitAssemblyTreeCtrlTest, an_empty_assembly_is_neither_hidden_nor_left_out_of_a_selection) {
    for (const char* const name : {"Gear", "Drive", "Root"}) {
        const auto empty = LitMake<CLitKAssyGroup>(m_core.get());
        empty->SetDisplayName("Empty");
        Node(name).AddChild(empty.get());
    }
    m_tree.ExpandAll(true);
    // An empty assembly has nothing to show, so its own box is unchecked. It doesn't count for the
    // boxes above it, which would otherwise be partly checked although all parts are visible.
    EXPECT_EQ(Find("Root").data(Qt::CheckStateRole), Qt::Checked);
    EXPECT_EQ(Find("Drive").data(Qt::CheckStateRole), Qt::Checked);
    Click(Find("Drive"));
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive*(Gear*(Tooth* Empty-) Shaft* Empty-) Lid");
    Press(Qt::Key_Delete);
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Lid Empty-");
}

TEST_F(LitAssemblyTreeCtrlTest, an_assembly_with_unloaded_content_isnt_deleted_with_its_parts) {
    const auto unloaded = LitMake<CLitKAssyGroup>(m_core.get());
    unloaded->SetDisplayName("Unloaded");
    // In these tests a path with the flags true and false stands for a product that could be
    // loaded but isn't yet; an empty path with false and true stands for one that is missing.
    unloaded->SetInstance("pump.vrkXml", "/models/pump.vrkXml", true, false);
    DeletePartsBeside(*unloaded);
    // Drive has lost all its parts and its box is unchecked, but it must stay, since deleting it
    // would take along content that nobody has seen or chosen.
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive-(Unloaded-) Lid");
}

TEST_F(LitAssemblyTreeCtrlTest, a_group_of_annotations_isnt_deleted_with_the_parts_beside_it) {
    const auto marks = LitMake<CLitKAssyGroup>(m_core.get());
    marks->SetDisplayName("Marks");
    // The annotation adds no row below Marks, so the group looks empty in the tree. It must not be
    // treated as empty when the parts beside it go.
    marks->AddChild(LitMake<CLitText>(m_core.get()).get());
    DeletePartsBeside(*marks);
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive-(Marks-) Lid");
}

TEST_F(LitAssemblyTreeCtrlTest, an_assembly_that_was_clicked_is_deleted_with_all_that_is_in_it) {
    const auto unloaded = LitMake<CLitKAssyGroup>(m_core.get());
    unloaded->SetDisplayName("Unloaded");
    unloaded->SetInstance("pump.vrkXml", "/models/pump.vrkXml", true, false);
    Node("Gear").AddChild(unloaded.get());
    const auto marks = LitMake<CLitKAssyGroup>(m_core.get());
    marks->SetDisplayName("Marks");
    marks->AddChild(LitMake<CLitText>(m_core.get()).get());
    Node("Drive").AddChild(marks.get());
    m_tree.ExpandAll(true);
    // The click chooses Drive as a whole. The rows of Gear and Drive are marked although Unloaded
    // and Marks contain nothing that could be marked.
    Click(Find("Drive"));
    EXPECT_EQ(Below("Root"),
              "Frame(Part10 Part2) Drive*(Gear*(Tooth* Unloaded-) Shaft* Marks-) Lid");
    // Somebody selects the same parts elsewhere.
    Selecting().Select(&Node("Lid"));
    // The same two parts, selected through the document, don't amount to choosing the assembly:
    // Tooth and Shaft are marked, but not Gear and Drive, which contain more than these.
    LitValue<CLitSelection> parts;
    parts->Add(&Node("Tooth"));
    parts->Add(&Node("Shaft"));
    Selecting().Select(*parts);
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive(Gear(Tooth* Unloaded-) Shaft* Marks-) Lid");
    Click(Find("Lid"));
    Click(Find("Drive"), Qt::ControlModifier);
    Press(Qt::Key_Delete);
    // Unloaded and Marks are gone as well, because Drive was clicked and not just its parts.
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2)");
    History().Undo();
    EXPECT_EQ(Below("Root"),
              "Frame(Part10 Part2) Drive*~(Gear*~(Tooth* Unloaded-) Shaft* Marks-) Lid*");
}

TEST_F(LitAssemblyTreeCtrlTest, an_assembly_isnt_deleted_with_the_only_one_in_it) {
    const auto plant = LitMake<CLitKAssyGroup>(m_core.get());
    plant->SetDisplayName("Plant");
    Node("Root").AddChild(plant.get());
    // Adding a node to another assembly takes it out of the one where it was, so the root no
    // longer lists Frame by itself.
    plant->AddChild(&Node("Frame"));
    m_tree.ExpandAll(true);
    // This selects Part10 and Part2, which are also all the parts of Plant. What counts is the row
    // that was clicked: Frame goes and Plant stays behind, empty.
    Click(Find("Frame"));
    Press(Qt::Key_Delete);
    EXPECT_EQ(Below("Root"), "Drive(Gear(Tooth) Shaft) Lid Plant-");
}

TEST_F(LitAssemblyTreeCtrlTest, assemblies_leave_the_one_around_them_when_all_in_it_are_chosen) {
    const auto plant = LitMake<CLitKAssyGroup>(m_core.get());
    plant->SetName("Plant");
    plant->SetDisplayName("Plant");
    Node("Root").AddChild(plant.get());
    plant->AddChild(&Node("Frame"));
    plant->AddChild(&Node("Drive"));
    // The plain click on Lid drops the former choice, and the Ctrl-clicks then toggle one row
    // each. Lid therefore stays chosen unless it is listed itself: "Lid", "Frame", "Drive" ends
    // with Frame and Drive only.
    const auto choose = [this](std::initializer_list<const char*> rows) {
        m_tree.ExpandAll(true);
        Click(Find("Lid"));
        for (const char* const row : rows)
            Click(Find(row), Qt::ControlModifier);
    };
    choose({"Lid", "Frame", "Drive"});
    // The second round deletes what the undo has selected again, and it has to know as well as the
    // first that Frame and Drive were chosen, not Plant.
    for (int time = 0; time < 2; ++time) {
        Press(Qt::Key_Delete);
        EXPECT_EQ(Below("Root"), "Lid Plant-");
        History().Undo();
        Settle();
    }

    choose({"Gear", "Shaft"});
    Drag("Lid", "Frame");
    // Gear and Shaft are all that Drive contained, yet Drive isn't moved along, as its own row
    // wasn't chosen. Gear arrives as an assembly with its branch closed.
    EXPECT_EQ(Below("Plant"), "Frame(Part10 Part2 Lid* Gear* Shaft*) Drive-");
    History().Undo();

    // The one around them is chosen, too.
    choose({"Plant"});
    Press(Qt::Key_Delete);
    // Lid and Plant were chosen, and Plant takes Frame and Drive with it, so nothing is left below
    // the root.
    EXPECT_EQ(Below("Root"), "");
}

TEST_F(LitAssemblyTreeCtrlTest, an_assembly_that_comes_back_selected_leaves_the_one_around_it) {
    const auto plant = LitMake<CLitKAssyGroup>(m_core.get());
    plant->SetDisplayName("Plant");
    Node("Root").AddChild(plant.get());
    plant->AddChild(&Node("Frame"));
    // Each detour leaves the selection of Frame and comes back to it through the history.
    // Afterwards the tree must still know that Frame was chosen and not Plant, although both have
    // the same parts.
    const struct {
        const char* m_name;
        std::function<void()> m_detour;
    } cases[] = {
        {"another row",
         [&] {
             Click(Find("Lid"));
             History().Undo();
         }},
        {"one more row",
         [&] {
             Click(Find("Lid"), Qt::ControlModifier);
             History().Undo();
         }},
        {"a part in the view",
         [&] {
             // This command goes straight to the history, so the tree has no click of its own to
             // go by.
             const auto select = LitMake<CLitKCmdChangeSelection>(&Selecting());
             LitValue<CLitSelection> lid;
             lid->Add(&Node("Lid"));
             select->SetSelection(*lid);
             History().PushCommand(select);
             History().Undo();
         }},
        {"redone",
         [&] {
             History().Undo();
             History().Redo();
         }},
        {"hidden in between",
         [&] {
             CLitUICommands(nullptr, m_core.get()).SetSelectionVisibility(LIT_MODE_HIDDEN);
             Click(Find("Lid"));
             // The first undo takes back the click on Lid, the second the hiding, and Frame is
             // selected and visible again.
             History().Undo();
             History().Undo();
         }},
    };
    for (const auto& [name, detour] : cases) {
        m_tree.ExpandAll(true);
        // Gives the history a selection before that of Frame, so that the "redone" case has
        // something to go back to.
        Click(Find("Drive"));
        Click(Find("Frame"));
        detour();
        Settle();
        Press(Qt::Key_Delete);
        EXPECT_EQ(Below("Root"), "Drive(Gear(Tooth) Shaft) Lid Plant-") << name;
        // Brings Frame back for the next case.
        History().Undo();
        Settle();
    }
}

TEST_F(LitAssemblyTreeCtrlTest, an_assembly_that_an_undo_selects_again_is_deleted_whole) {
    m_tree.ExpandAll(true);
    Click(Find("Drive"));
    Click(Find("Gear"));
    // Goes from Gear back to Drive, so the deletion has to take Shaft and Drive itself along with
    // Gear.
    History().Undo();
    Settle();
    Press(Qt::Key_Delete);
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Lid");
}

TEST_F(LitAssemblyTreeCtrlTest, a_selection_made_elsewhere_is_shown_with_its_complete_groups) {
    AddSet("Moving", {"Tooth", "Shaft"});
    m_tree.expand(Find("Selection sets"));
    Selecting().Select(&Node("Tooth"));
    // The tree has opened Drive and Gear to show the selected part. Gear is marked because Tooth
    // is all it contains; Drive isn't, as Shaft is missing from the selection.
    EXPECT_EQ(Below("Root"), "Frame Drive(Gear*(Tooth*) Shaft) Lid");
    // The set has Shaft in it as well, so it isn't complete and stays unmarked.
    EXPECT_EQ(Below("Selection sets"), "Moving");
    EXPECT_EQ(m_tree.currentIndex(), Find("Tooth"));

    Click(Find("Moving"));
    m_tree.expand(Find("Moving"));
    // With Tooth and Shaft selected Drive is complete, too, and gets its mark although the click
    // was on a row in another section.
    EXPECT_EQ(Below("Root"), "Frame Drive*(Gear*(Tooth*) Shaft*) Lid");
    EXPECT_EQ(Below("Selection sets"), "Moving*(Shaft* Tooth*)");
    // The current row stays where the user clicked and doesn't jump to the first selected part, or
    // the arrow keys would go on from there.
    EXPECT_EQ(m_tree.currentIndex(), Find("Moving"));
}

TEST_F(LitAssemblyTreeCtrlTest, check_boxes_hide_and_show_in_one_step_each) {
    AddSet("Some", {"Tooth", "Lid"});
    m_tree.ExpandAll(true);
    Click(Find("Tooth"), {}, Part::CHECK_BOX);
    // Gear has no other part than Tooth and counts as hidden, Drive still shows Shaft and is
    // partly hidden.
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive~(Gear-(Tooth-) Shaft) Lid");
    // The members of a set are listed by name, Lid before Tooth, whatever the order in which they
    // were added.
    EXPECT_EQ(Below("Selection sets"), "Some~(Lid Tooth-)");
    Click(Find("Drive"), {}, Part::CHECK_BOX);
    // A click on the box of a partly hidden assembly hides the rest of it. The undo then shows
    // only Shaft again, since Tooth was hidden by an earlier step.
    EXPECT_EQ(Below("Drive"), "Gear-(Tooth-) Shaft-");
    History().Undo();
    EXPECT_EQ(Below("Drive"), "Gear-(Tooth-) Shaft");
    // Clicks on check boxes must leave the selection alone.
    EXPECT_EQ(Selected(), "");

    Click(Find("Some"));
    // Tooth is still hidden at this point and Lid is not, so the first key hides what is left of
    // the set and the second shows both.
    Press(Qt::Key_Space);
    EXPECT_EQ(Below("Selection sets"), "Some*-(Lid*- Tooth*-)");
    Press(Qt::Key_Space);
    EXPECT_EQ(Below("Selection sets"), "Some*(Lid* Tooth*)");
}

TEST_F(LitAssemblyTreeCtrlTest, what_is_missing_is_hidden_and_shown_with_its_assembly) {
    const auto missing = LitMake<CLitKAssyGroup>(m_core.get());
    missing->SetName("Missing");
    missing->SetDisplayName("Missing");
    missing->SetInstance("gone.vrkXml", {}, false, true);
    Node("Drive").AddChild(missing.get());
    m_core->GetSceneManager()->NotifySceneUpdated();
    // The first click hides Drive, the second shows it. The product has no parts to carry this
    // state, so the mode is kept under its identifier.
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
        Click(Find("Drive"), {}, Part::CHECK_BOX);
        EXPECT_EQ(m_core->GetViewManager()->m_missingContent[missing->GetIdent()], mode);
    }
    // Showing Drive must not complain about the product that can't be found.
    EXPECT_EQ(ErrorsOf(*m_core), "") << "the rest of the assembly is there";
    m_tree.ExpandAll(true);
    // The commands, after clicks that select the parts that are there.
    CLitUICommands commands(nullptr, m_core.get());
    const auto hide = [&] { commands.SetSelectionVisibility(LIT_MODE_HIDDEN); };
    // Each entry goes on from the state left by the one before. Hiding Gear doesn't touch the
    // missing product beside it, hiding Drive does; isolating Drive shows it again, and isolating
    // Gear hides it with the rest.
    const struct {
        const char* row;
        Qt::KeyboardModifiers keys;
        std::function<void()> command;
        std::int32_t expected;
    } clicks[] = {
        {"Gear", {}, hide, LIT_MODE_SHOWN},
        {"Drive", {}, hide, LIT_MODE_HIDDEN},
        {"Drive", {}, [&] { commands.IsolateSelection(false); }, LIT_MODE_SHOWN},
        {"Gear", {}, [&] { commands.IsolateSelection(false); }, LIT_MODE_HIDDEN},
        {"Drive", Qt::ControlModifier, [&] { commands.IsolateSelection(true); }, LIT_MODE_SHOWN},
        {"Missing", Qt::ControlModifier, hide, LIT_MODE_SHOWN}};
    for (const auto& [row, keys, command, expected] : clicks) {
        Click(Find(row), keys);
        command();
        EXPECT_EQ(m_core->GetViewManager()->m_missingContent[missing->GetIdent()], expected) << row;
    }
    // Here the missing product is asked for by itself and not as a part of Drive, so now its file
    // is named in an error.
    Click(Find("Missing"), {}, Part::CHECK_BOX);
    EXPECT_NE(ErrorsOf(*m_core).find("gone.vrkXml"), std::string::npos);

    // With another file name the next error can't be mistaken for the one above.
    missing->SetInstance("lost.vrkXml", {}, false, true);
    const auto set = LitMake<CLitSelection>();
    set->SetDisplayName("Rims");
    // The handle names a part inside the missing product. It is the only member of the set, so a
    // click on the set's box leads to the product's file.
    set->AddHandle(m_core->GetObjGlobalServer()->GetHandle(missing->GetIdent() + ".Rim"));
    const auto command = LitMake<CLitCmdChangeSelectionGroups>(&Selecting());
    command->AddGroup(set.get());
    History().PushCommand(command);
    m_tree.ExpandAll(true);
    Click(Find("Rims"), {}, Part::CHECK_BOX);
    EXPECT_NE(ErrorsOf(*m_core).find("lost.vrkXml"), std::string::npos);
}

TEST_F(LitAssemblyTreeCtrlTest, a_click_selects_an_assembly_whose_products_are_all_missing) {
    const auto pumps = LitMake<CLitKAssyGroup>(m_core.get());
    const auto missing = LitMake<CLitKAssyGroup>(m_core.get());
    pumps->SetDisplayName("Pumps");
    missing->SetInstance("gone.vrkXml", {}, false, true);
    pumps->AddChild(missing.get());
    Node("Drive").AddChild(pumps.get());
    m_core->GetSceneManager()->NotifySceneUpdated();
    m_tree.ExpandAll(true);
    // There are no parts that could be selected in place of the assembly, so it is selected
    // itself; otherwise the click would seem to do nothing.
    Click(Find("Pumps"));
    EXPECT_EQ(Selected(), "Pumps");
}

TEST_F(LitAssemblyTreeCtrlTest, several_assemblies_are_selected_together_before_their_parts_come) {
    for (const char* const name : {"A", "B", "C"}) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetDisplayName(name);
        group->SetInstance("pump.vrkXml", "/models/pump.vrkXml", true, false);
        Node("Root").AddChild(group.get());
    }
    m_core->GetSceneManager()->NotifySceneUpdated();
    m_tree.ExpandAll(true);
    // As long as their parts aren't loaded, these assemblies are selected themselves. Each click
    // goes on from the last one: Shift takes in B between A and C, Ctrl removes it and later adds
    // it again, with an ordinary part in between.
    const struct {
        const char* row;
        Qt::KeyboardModifiers keys;
        const char* selected;
    } clicks[] = {{"A", {}, "A"},
                  {"C", Qt::ShiftModifier, "A B C"},
                  {"B", Qt::ControlModifier, "A C"},
                  {"Lid", Qt::ControlModifier, "A C Lid"},
                  {"B", Qt::ControlModifier, "A B C Lid"}};
    for (const auto& [row, keys, selected] : clicks) {
        Click(Find(row), keys);
        EXPECT_EQ(Selected(), selected);
    }
}

TEST_F(LitAssemblyTreeCtrlTest, lights_shine_on_when_the_assembly_around_them_is_hidden) {
    const auto lights = LitMake<CLitKAssyGroup>(m_core.get());
    lights->SetDisplayName("Lights");
    Node("Gear").AddChild(lights.get());
    const auto lamp = LitMake<CLitLight>(m_core.get());
    lamp->SetDisplayName("Lamp");
    lights->AddChild(lamp.get());
    TakeInEverything(*m_core);
    m_tree.ExpandAll(true);
    const auto toggle = [this](const char* row) { Click(Find(row), {}, Part::CHECK_BOX); };
    // Hiding the root leaves the lamp on, and Gear still counts as hidden, as lights have no say
    // in the box above them. Only the boxes of Lights and Lamp switch the lamp off. Showing the
    // root switches it on again. The last step hides by command with the lamp among what is
    // selected, and it stays on all the same.
    const std::pair<std::function<void()>, const char*> steps[] = {
        {[] {}, "Gear(Tooth Lights(Lamp)) Shaft"},
        {[&] { toggle("Root"); }, "Gear-(Tooth- Lights(Lamp)) Shaft-"},
        {[&] { toggle("Lights"); }, "Gear-(Tooth- Lights-(Lamp-)) Shaft-"},
        {[&] { toggle("Lamp"); }, "Gear-(Tooth- Lights(Lamp)) Shaft-"},
        {[&] { toggle("Lamp"); }, "Gear-(Tooth- Lights-(Lamp-)) Shaft-"},
        {[&] { toggle("Root"); }, "Gear(Tooth Lights(Lamp)) Shaft"},
        {[&] {
             Selecting().Select(&Node("Root"));
             CLitUICommands(nullptr, m_core.get()).SetSelectionVisibility(LIT_MODE_HIDDEN);
         },
         "Gear*-(Tooth*- Lights*(Lamp*)) Shaft*-"}};
    for (const auto& [step, rows] : steps) {
        step();
        EXPECT_EQ(Below("Drive"), rows);
    }
}

TEST_F(LitAssemblyTreeCtrlTest, what_is_clicked_is_found_where_lines_begin_on_the_right) {
    // Place now measures from the right edge, so the box, the label and the button are hit only if
    // the tree looks for them there, too.
    m_tree.setLayoutDirection(Qt::RightToLeft);
    m_tree.ExpandAll(true);
    Click(Find("Tooth"), {}, Part::CHECK_BOX);
    EXPECT_EQ(Below("Drive"), "Gear-(Tooth-) Shaft");
    Click(Find("Shaft"));
    EXPECT_EQ(Selected(), "Shaft");
    Click(Find("Gear"), {}, Part::BUTTON);
    EXPECT_FALSE(m_tree.isExpanded(Find("Gear")));
}

// The tree counts only what has changed; a new one counts everything.
TEST_F(LitAssemblyTreeCtrlTest, after_any_edits_it_shows_what_a_new_tree_would) {
    AddSet("Some", {"Gear", "Part2"});
    // The final loop undoes all there is and must stop at this state, with the set still in place.
    History().ClearHistory();
    m_tree.ExpandAll(true);
    const std::string original = Describe({});
    // A fixed seed gives the same edits in each run, so a failing step can be repeated.
    std::mt19937 random(7);
    for (int step = 0; step < 90; ++step) {
        // One of the nine rows of the assembly.
        QModelIndex item = m_tree.GetFirstItem();
        // The rows are Root, Frame, Part10, Part2, Drive, Gear, Tooth, Shaft and Lid: at most
        // eight steps down, which ends at Lid. This relies on the branches being open.
        for (auto row = random() % 9; row > 0; --row)
            item = m_tree.indexBelow(item);
        CLitUICommands view(nullptr, m_core.get());
        const std::function<void()> edits[] = {
            [&] { Click(item); },
            [&] { Click(item, Qt::ControlModifier); },
            [&] { Click(item, {}, Part::CHECK_BOX); },
            [&] { view.SetSelectionVisibility(LIT_MODE_HIDDEN); },
            [&] { view.InvertVisibility(false); },
            [&] { Selecting().Select(&Node("Shaft")); },
            [&] { m_window.setVisible(m_window.isHidden()); },
            [&] { History().Undo(); },
        };
        edits[random() % std::size(edits)]();
        Settle();
        // A hidden tree has put off its update, so there is nothing to compare yet. The edits go
        // on meanwhile, and the tree has to catch up with several at once later.
        if (m_window.isHidden()) continue;

        const std::string shown = Describe({});
        // Setting the same document again builds the rows from scratch. The branches have to be
        // opened again before the two texts can be compared.
        m_tree.SetVornic(m_core.get());
        m_tree.ExpandAll(true);
        // Stops at the first difference, since later steps would only repeat it.
        ASSERT_EQ(Describe({}), shown) << "step " << step;
    }
    while (History().CanUndo())
        History().Undo();
    // The last edits may have left the window hidden, and then the tree wouldn't follow the undone
    // steps.
    m_window.show();
    Settle();
    EXPECT_EQ(Describe({}), original);
}

TEST_F(LitAssemblyTreeCtrlTest, renaming_changes_every_row_of_the_object_and_is_undone) {
    AddSet("Some", {"Lid"});
    m_tree.ExpandAll(true);
    // Escape still counts as a rename that opened and closed an editor. That the name hasn't
    // changed shows in the next call, which has to find "Lid" again; the same goes for the blank
    // names.
    ASSERT_TRUE(Rename("Lid", "Unwanted", Qt::Key_Escape));
    for (const char* const blank : {"", " "})
        ASSERT_TRUE(Rename("Lid", blank));
    // The tag has to appear as typed and not be taken for markup.
    ASSERT_TRUE(Rename("Lid", "<b>Cap"));
    EXPECT_EQ(Below("Some"), "<b>Cap*");
    History().Undo();
    EXPECT_EQ(Below("Some"), "Lid*");

    constexpr std::int32_t CAD_PART = 1;
    Node("Gear").StoreNodeType(CAD_PART);
    // The part inside now has the same name as the CAD part around it. Find takes the upper row,
    // that of Gear, and the new name has to reach Tooth as well.
    Node("Tooth").SetDisplayName("Gear");
    ASSERT_TRUE(Rename("Gear", "Cog"));
    EXPECT_EQ(Node("Tooth").GetDisplayName(), "Cog");
    History().Undo();

    ASSERT_TRUE(Rename("Some", "Other"));
    EXPECT_EQ(Below("Selection sets"), "Other*(Lid*)");
    // The root and the headings of the sections have no name to edit, so F2 opens nothing.
    EXPECT_FALSE(Rename("Root", "x"));
    EXPECT_FALSE(Rename("Views", "x"));

    // The pattern covers the properties of actors, their names included, so F2 must not open an
    // editor on a part.
    CLitPreferences::GetInstance().SetDisableMatchingProperties("actor\\..*");
    EXPECT_FALSE(Rename("Shaft", "x"));
    // The preferences are shared by the whole process and would otherwise keep later tests from
    // renaming.
    CLitPreferences::GetInstance().SetDisableMatchingProperties({});
}

TEST_F(LitAssemblyTreeCtrlTest,
       views_are_listed_unless_filtered_out_and_those_of_cad_data_renamed) {
    CLitViewportManager& manager = *m_core->GetViewportManager();
    const auto add = LitMake<CLitCmdChangeListViews>(&manager);
    std::vector<LitRef<CLitView>> views;
    for (const char* const name : {"Front", "Top"}) {
        const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
        view->SetName(QString(name));
        view->SetDisplayName(name);
        add->AddView(view.get());
        views.push_back(view);
    }
    const auto fromCad = LitMake<CLitCADView>(m_core.get(), CLitView::LIT_CAD_VIEW);
    fromCad->SetDisplayName("Section A");
    add->AddView(fromCad.get());
    History().PushCommand(add);
    Settle();
    m_tree.ExpandAll(true);
    // Find takes the upper "Views", the heading of the section; the list of ordinary views below
    // it has the same name.
    EXPECT_EQ(Below("Views"), "Views(Front Top) Layers CAD Views(Section A) Captures");
    // The filter lets only Top through. It applies to ordinary views, while those from CAD data
    // stay listed.
    manager.FilterViews({views[1].get()});
    EXPECT_EQ(Below("Views"), "Views(Top) Layers CAD Views(Section A) Captures");

    ASSERT_TRUE(Rename("Section A", "Section B"));
    // The click at the start of the rename has selected the view, hence the mark, which also
    // outlasts the undo.
    EXPECT_EQ(Below("CAD Views"), "Section B*");
    EXPECT_EQ(fromCad->GetDisplayName(), "Section B");
    History().Undo();
    EXPECT_EQ(Below("CAD Views"), "Section A*");
}

TEST_F(LitAssemblyTreeCtrlTest, dropping_moves_the_selection_into_an_assembly) {
    m_tree.ExpandAll(true);
    const auto parentOf = [this](const char* name) { return Node(name).GetParent()->GetName(); };
    // Three drags that must change nothing: one is called off by Escape, one ends on a row that is
    // no assembly, and one would put Drive inside its own child.
    Drag("Shaft", "Frame", Qt::Key_Escape);
    Drag("Shaft", "Views");
    Drag("Drive", "Gear");
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive*(Gear*(Tooth*) Shaft*) Lid");

    // The assembly moves as a whole, although its parts are what is selected.
    Click(Find("Gear"));
    Drag("Gear", "Frame");
    EXPECT_EQ(parentOf("Gear"), "Frame");
    // Moving the selected parts one by one would have put Tooth directly into Frame and left Gear
    // behind.
    EXPECT_EQ(parentOf("Tooth"), "Gear");
    History().Undo();

    // So it does with others, whichever of them is dragged.
    Click(Find("Gear"));
    Click(Find("Lid"), Qt::ControlModifier);
    // The dragged row is Lid, but Gear was clicked as an assembly and has to arrive as one.
    Drag("Lid", "Frame");
    EXPECT_EQ(parentOf("Lid"), "Frame");
    EXPECT_EQ(parentOf("Gear"), "Frame");
    EXPECT_EQ(parentOf("Tooth"), "Gear");
    History().Undo();

    // A part is dragged out of the selected assembly.
    Click(Find("Drive"));
    // The dragged row was selected only as a part of Drive. It moves alone, and Gear stays with
    // the rest of the selection.
    Drag("Shaft", "Frame");
    EXPECT_EQ(parentOf("Shaft"), "Frame");
    EXPECT_EQ(parentOf("Gear"), "Drive");
    EXPECT_EQ(parentOf("Tooth"), "Gear");
    History().Undo();

    Click(Find("Lid"));
    Click(Find("Part2"), Qt::ControlModifier);
    Drag("Lid", "Drive");
    // The moved parts go to the end in the order they had in the tree, Part2 before Lid, although
    // Lid was clicked first.
    EXPECT_EQ(Below("Root"), "Frame(Part10) Drive(Gear(Tooth) Shaft Part2* Lid*)");
}

TEST_F(LitAssemblyTreeCtrlTest, dropping_between_the_members_of_a_set_moves_nothing) {
    AddSet("Some", {"Tooth", "Lid"});
    m_tree.ExpandAll(true);
    // With the root closed, Find can reach these two only below the set; otherwise it would take
    // their rows in the assembly.
    m_tree.collapse(Find("Root"));
    // A set doesn't own its members, so a drop on one of them must not change which assembly the
    // part belongs to.
    Drag("Tooth", "Lid");
    EXPECT_EQ(Node("Tooth").GetParent(), &Node("Gear"));
}

TEST_F(LitAssemblyTreeCtrlTest, deleted_parts_leave_all_sections_and_come_back) {
    AddSet("Some", {"Part2", "Lid"});
    m_tree.ExpandAll(true);
    Click(Find("Part2"));
    Press(Qt::Key_Delete);
    EXPECT_EQ(Below("Frame"), "Part10");
    // The deletion also takes the part out of the set, and a single undo has to restore both
    // places.
    EXPECT_EQ(Below("Some"), "Lid");
    History().Undo();
    EXPECT_EQ(Below("Frame"), "Part10 Part2*");
    EXPECT_EQ(Below("Some"), "Lid Part2*");

    // Keys go on with the whole assembly.
    Click(Find("Frame"));
    Press(Qt::Key_Delete);
    History().Undo();
    Settle();
    // Frame is chosen again after the undo, so the key acts on both of its parts and not just on
    // the row that is current.
    Press(Qt::Key_Space);
    EXPECT_EQ(Below("Frame"), "Part10*- Part2*-");
}

TEST_F(LitAssemblyTreeCtrlTest, selection_sets_are_deleted_without_their_parts) {
    AddSet("Frames", {"Frame"});
    AddSet("Lids", {"Lid"});
    m_tree.ExpandAll(true);
    const std::string parts = Below("Root");
    Click(Find("Frames"));
    // The first press deletes the set. The second finds no chosen set any more and must not go on
    // to delete the parts of Frame.
    for (int time = 0; time < 2; ++time)
        Press(Qt::Key_Delete);
    EXPECT_EQ(Below("Selection sets"), "Lids(Lid)");
    EXPECT_EQ(Below("Root"), parts);

    History().Undo();
    // The set comes back chosen, so the Ctrl-click that follows adds Lids to it and one key
    // deletes both.
    EXPECT_EQ(Below("Selection sets"), "Frames*(Frame*) Lids(Lid)");
    Click(Find("Lids"), Qt::ControlModifier);
    Press(Qt::Key_Delete);
    EXPECT_EQ(Below("Selection sets"), "");
    EXPECT_EQ(Below("Root"), parts);

    // A part that was chosen beside a set goes with it.
    History().Undo();
    Click(Find("Frames"));
    Click(Find("Lid"), Qt::ControlModifier);
    const std::string chosen = Below("Root");
    Press(Qt::Key_Delete);
    // Frames was chosen as a set and leaves its assembly alone. Lid was chosen as a part and is
    // deleted, and with its only member gone the set Lids goes, too.
    EXPECT_EQ(Below("Selection sets"), "");
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2) Drive(Gear(Tooth) Shaft)");
    // One undo restores both sets, the part and what was chosen, because the deletion is a single
    // step.
    History().Undo();
    EXPECT_EQ(Below("Selection sets"), "Frames*(Frame*) Lids*(Lid*)");
    EXPECT_EQ(Below("Root"), chosen);
}

TEST_F(LitAssemblyTreeCtrlTest, an_assembly_chosen_beside_a_set_of_its_parts_is_deleted_with_it) {
    AddSet("Some", {"Part2"});
    m_tree.ExpandAll(true);
    Selecting().SetSelectionMode(true, false);
    // Selects Part2 through its set. The next click adds Frame, which contains that part, so the
    // deletion has to take the whole assembly and not just leave it out as the content of a set.
    Click(Find("Some"));
    Click(Find("Frame"), Qt::ControlModifier);
    Press(Qt::Key_Delete);
    EXPECT_EQ(Below("Selection sets"), "");
    EXPECT_EQ(Below("Root"), "Drive(Gear(Tooth) Shaft) Lid");
}

TEST_F(LitAssemblyTreeCtrlTest, what_was_open_is_open_again_when_an_undo_brings_it_back) {
    AddSet("Some", {"Part10", "Part2"});
    History().ClearHistory();
    m_tree.ExpandAll(true);
    Click(Find("Frame"));
    const std::string original = Describe({});
    // The second round works on rows that an undo has brought back.
    for (int round = 0; round < 2; ++round) {
        // Without Part10 and Part2 the set is empty and disappears together with Frame, so the
        // undo has two open branches to restore in different sections.
        Press(Qt::Key_Delete);
        EXPECT_EQ(Below("Root"), "Drive(Gear(Tooth) Shaft) Lid");
        EXPECT_EQ(Below("Selection sets"), "");
        History().Undo(); // in one step
        Settle();
        EXPECT_EQ(Describe({}), original);
    }
}

TEST_F(LitAssemblyTreeCtrlTest, referenced_products_are_loaded_from_the_menu_and_by_their_icon) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("wheel.vrkXml"), late = folder.filePath("late.vrkXml");
    const LitRef<CLitVornic> wheel = MakeDocument();
    AddPart(*wheel, *wheel->GetSceneManager()->GetAssyRoot(), "Rim", "Rim", 0);
    const auto label = LitMake<CLitText>(wheel.get());
    label->SetName("Label");
    // The label is stored as invisible. The end of the test checks that neither loading nor
    // showing the product has made it visible.
    label->SetVisibilityState(LIT_INVISIBLE, true);
    wheel->GetSceneManager()->GetAssyRoot()->AddChild(label.get());
    TakeInEverything(*wheel);
    ASSERT_TRUE(wheel->GetIOManager()->SaveByExtension({}, path, {}));
    // Left, Right and Spare refer to the file that was just saved. Late refers to one that doesn't
    // exist yet and is marked as missing.
    for (const char* name : {"Left", "Right", "Late", "Spare"}) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetName(QString(name));
        group->SetDisplayName(name);
        // Comparing with a std::string compares the text; two plain pointers would be compared by
        // address.
        if (name == std::string("Late"))
            group->SetInstance(late, {}, false, true);
        else
            group->SetInstance(path, path, true, false);
        Node("Root").AddChild(group.get());
    }
    m_core->GetSceneManager()->NotifySceneUpdated();

    Click(Find("Left"), {}, Part::LABEL, Qt::RightButton);
    // The right click has selected Left, and this is called directly instead of opening a menu.
    // Right refers to the same file but must stay unloaded.
    m_tree.LoadOnDemand(false);
    EXPECT_EQ(Below("Left"), "Rim");
    EXPECT_EQ(Below("Right"), "");

    const auto doubleClickIcon = [this](const char* name) {
        // The icon lies 22 pixels behind the check box, which is 31 pixels from the start of the
        // row.
        SendMouse(QEvent::MouseButtonDblClick, Place(Find(name), Part::CHECK_BOX) + QPoint(22, 0));
    };
    doubleClickIcon("Right");
    EXPECT_EQ(Below("Right"), "Rim");

    Click(Find("Late"));
    // Selecting a product that is missing is no error; only the attempt to load it is.
    EXPECT_EQ(ErrorsOf(*m_core), "");
    m_tree.LoadOnDemand(false);
    EXPECT_NE(ErrorsOf(*m_core).find("late.vrkXml"), std::string::npos);
    // Now the file exists, and a double click on the icon has to find it without anything else
    // being changed.
    ASSERT_TRUE(wheel->GetIOManager()->SaveByExtension({}, late, {}));
    doubleClickIcon("Late");
    EXPECT_EQ(Below("Late"), "Rim");

    const auto command = LitMake<CLitCmdChangeSelectionGroups>(&Selecting());
    for (const char* const name : {"Rims", "More rims"}) {
        const auto set = LitMake<CLitSelection>();
        set->SetDisplayName(name);
        // Refers to a part of Spare, which isn't loaded, so the handle has no object behind it
        // yet.
        set->AddHandle(m_core->GetObjGlobalServer()->GetHandle("Spare.Rim"));
        if (name == std::string("More rims"))
            set->Add(m_core->GetSceneManager()->FindNodeByPath("Left.Rim")->AsKGroup());
        command->AddGroup(set.get());
    }
    History().PushCommand(command);
    m_tree.ExpandAll(true);
    // One member, the rim of Left, is visible and the other isn't loaded, which counts as hidden.
    EXPECT_EQ(Find("More rims").data(Qt::CheckStateRole), Qt::PartiallyChecked);
    // Showing the set has to load Spare first. Its rim is in both sets, so the other one becomes
    // fully checked as well.
    Click(Find("Rims"), {}, Part::CHECK_BOX);
    EXPECT_EQ(Below("Rims"), "Rim");
    EXPECT_EQ(Find("More rims").data(Qt::CheckStateRole), Qt::Checked);
    History().Undo();
    Settle();
    EXPECT_EQ(Find("Rims").data(Qt::CheckStateRole), Qt::Unchecked);
    History().Redo();
    Settle();
    for (const char* const path : {"Right.Label", "Late.Label"}) {
        CLitAssyNode* const hidden = m_core->GetSceneManager()->FindNodeByPath(path);
        ASSERT_TRUE(hidden);
        EXPECT_FALSE(hidden->AsActor()->IsVisible());
    }
}

TEST_F(LitAssemblyTreeCtrlTest, a_hidden_tree_catches_up_once_when_it_is_shown) {
    int resets = 0;
    // Declared after the counter and so destroyed before it, which ends the connection while the
    // counter still exists.
    QObject context;
    QObject::connect(m_tree.model(), &QAbstractItemModel::modelReset, &context, [&] { ++resets; });
    m_window.hide();
    for (const char* name : {"A", "B", "C"}) {
        AddSet(name, {"Lid"});
        Settle();
    }
    Selecting().Select(&Node("Part2"));
    EXPECT_EQ(resets, 0);
    m_window.show();
    EXPECT_EQ(Below("Selection sets"), "A B C");
    EXPECT_EQ(Below("Root"), "Frame(Part10 Part2*) Drive Lid");
    // Three new sets and a selection are taken in by a single rebuild, when the tree is shown,
    // rather than by one for each change.
    EXPECT_EQ(resets, 1);
}

TEST_F(LitAssemblyTreeCtrlTest, the_pointer_highlights_an_actor_until_it_leaves) {
    // A move without a button held is hovering; with one it would be a drag.
    SendMouse(QEvent::MouseMove, Place(Find("Lid")), {}, Qt::NoButton);
    EXPECT_EQ(Selecting().GetHighlightedActor(), Node("Lid").AsActor());
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(m_tree.viewport(), &leave);
    EXPECT_FALSE(Selecting().GetHighlightedActor());
}

TEST_F(LitAssemblyTreeCtrlTest, holds_nothing_of_a_document_that_is_taken_from_it) {
    // Adding zero returns the number of references without changing it. The count from before the
    // branch was opened has to be reached again in the end.
    const std::int32_t holders = Node("Tooth").AddRef(0);
    m_tree.ExpandAll(true);
    SendMouse(QEvent::MouseMove, Place(Find("Gear")), {}, Qt::NoButton);
    // Read while Gear has its row and the pointer is on it, so it includes what the tree holds for
    // both.
    const std::int32_t gearHolders = Node("Gear").AddRef(0);
    m_tree.SetVornic(nullptr);
    EXPECT_EQ(Node("Tooth").AddRef(0), holders);
    EXPECT_EQ(Node("Gear").AddRef(0), gearHolders - 2);
    EXPECT_EQ(Describe({}), "");
}

TEST_F(LitAssemblyTreeCtrlTest, a_hyphen_makes_a_number_negative_but_no_name) {
    const auto depth = LitMake<CLitMetaPropertyDef>(u"Meta.Depth");
    depth->SetType("float");
    depth->SetDefaultLabel("Depth");
    m_core->GetPropertyManager()->AddDefinition(depth);
    // As names, "-2" and "-10" are ordered by 2 and 10, the hyphen being mere text. As values of
    // the float property, -10 comes before -2.5, so the order is reversed.
    for (const auto& [part, name, value] :
         {std::tuple("Part10", "-10", -10.f), {"Part2", "-2", -2.5f}}) {
        const auto property = depth->CreateProperty();
        dynamic_cast<CLitProp<float>&>(*property).SetValue(value);
        Node(part).AsActor()->AddMetaProperty(property);
        Node(part).SetDisplayName(name);
    }
    ShowColumns({"Meta.Depth", "Actor.Name"});
    m_tree.ExpandAll(true);
    // Column 0 is the tree itself, 1 the number and 2 the name.
    for (const auto& [column, order] : {std::pair(0, "-2 -10"), {1, "-10 -2"}, {2, "-2 -10"}}) {
        m_window.SetSort(column, true);
        EXPECT_EQ(Below("Frame"), order) << column;
    }
}

TEST_F(LitAssemblyTreeCtrlTest, columns_show_properties_sort_and_scroll_apart_from_the_tree) {
    Node("Lid").SetOwnColor({255, 0, 0}, true);
    ShowColumns({"Actor.Name", "Meta.Unknown", "Actor.Color"});
    // The tree and two properties: the key without a definition gets no column.
    ASSERT_EQ(m_tree.model()->columnCount(), 3);
    EXPECT_EQ(m_tree.model()->headerData(1, Qt::Horizontal), "Name");
    EXPECT_EQ(Find("Frame").siblingAtColumn(1).data(), "Frame");

    QHeaderView& captions = m_window.GetHeader(1);
    const auto click = [&](const QWidget& widget, const QPoint& point) {
        ASSERT_TRUE(sendInput(
            widget, {QStringLiteral("at %1,%2").arg(point.x()).arg(point.y()), "click 1"}));
    };
    click(captions, {50, 8});
    // The click is real input that arrives later, so the result has to be waited for.
    EXPECT_TRUE(waitFor([&] { return Below("Root") == "Drive Frame Lid"; }));
    m_window.SetSort(1, false);
    EXPECT_EQ(Below("Root"), "Lid Frame Drive");

    // A click on a cell selects its row.
    const int y = captions.height() + Place(Find("Lid")).y();
    click(m_window, {300, y});
    EXPECT_TRUE(waitFor([&] { return Selected() == "Lid"; }));

    const auto colorAt = [&](int x) { return m_window.grab().toImage().pixelColor(x, y); };
    // The name cell at this point has the colour of the selected row. Once the cells are scrolled
    // to their end, the same point shows the cell with the part's own colour, red.
    EXPECT_EQ(colorAt(300), m_tree.GetRowColor(Find("Lid")));
    auto& cells = dynamic_cast<QAbstractScrollArea&>(*captions.parentWidget());
    cells.horizontalScrollBar()->setValue(1000);
    EXPECT_EQ(colorAt(300), QColor(Qt::red));
    // Only the cells have moved; the names of the rows must stay in sight.
    EXPECT_EQ(m_tree.horizontalScrollBar()->value(), 0);

    captions.resizeSection(2, 77);
    m_window.GetHeader(0).resizeSection(0, 180);
    // Widths set by dragging a caption are kept in the document under the key of the property, so
    // they stay with it when the columns are arranged anew.
    EXPECT_EQ(m_core->GetDisplayDataManager()->GetColumnWidth(u"Actor.Color"), 77);
    EXPECT_EQ(m_core->GetDisplayDataManager()->GetTreeColumnWidth(), 180);
    EXPECT_EQ(m_tree.width(), 180);
    // On either side of the border.
    for (const int x : {178, 181}) {
        const int before = m_tree.width();
        ASSERT_TRUE(sendInput(m_window, {QStringLiteral("at %1,8").arg(x), "mousedown 1",
                                         QStringLiteral("at %1,8").arg(x + 20),
                                         QStringLiteral("at %1,8").arg(x + 30), "mouseup 1"}));
        EXPECT_TRUE(waitFor([&] { return m_tree.width() == before + 30; }));
        // Puts the border back, so that the second point lies beside it again.
        m_window.GetHeader(0).resizeSection(0, 180);
    }

    ShowColumns({});
    EXPECT_FALSE(m_window.IsColumnMode());
}

TEST_F(LitAssemblyTreeCtrlTest, a_part_shows_the_number_that_its_solids_have) {
    constexpr std::int32_t CAD_PART = 1;
    Node("Frame").StoreNodeType(CAD_PART);
    ShowColumns({"Actor.BomId"});
    const auto number = LitMake<CLitPropString>(u"Actor.BomId");
    // The part shows a number only if its solids agree: with 7 on Part2 alone it shows nothing,
    // with 7 on both it shows 7, and with 8 on Part10 nothing again.
    for (const auto& [solid, id, shown] :
         {std::tuple{"Part2", "7", ""}, {"Part10", "7", "7"}, {"Part10", "8", ""}}) {
        number->SetValue(id);
        Node(solid).SetBomId(number.get());
        EXPECT_EQ(Find("Frame").siblingAtColumn(1).data(), shown);
    }
}

TEST_F(LitAssemblyTreeCtrlTest, stays_sorted_by_the_same_property_when_columns_change) {
    const auto give = [this](const char* node, const QString& id) {
        const auto value = LitMake<CLitPropString>(u"Actor.BomId");
        value->SetValue(id);
        Node(node).SetBomId(value.get());
    };
    // The numbers run against the order in the document, so sorting by them reverses the rows.
    give("Frame", "3");
    give("Drive", "2");
    give("Lid", "1");
    const auto isSortedBy = [this](int column, const char* rows) {
        EXPECT_EQ(m_window.GetSortColumn(), column);
        EXPECT_EQ(Below("Root"), rows);
    };
    ShowColumns({"Actor.Name", "Actor.Color", "Actor.BomId"});
    emit m_window.GetHeader(3).sectionClicked(3);
    isSortedBy(3, "Lid Drive Frame");
    // The property has moved from column 3 to column 1, and the sorting has to follow it there
    // instead of staying with the position.
    ShowColumns({"Actor.BomId", "Actor.Name", "Actor.Color"});
    isSortedBy(1, "Lid Drive Frame");
    ShowColumns({"Actor.Name"});
    // Without its column the sorting ends, and the rows are back in the order of the document. It
    // isn't taken up again when the column returns.
    isSortedBy(-1, "Frame Drive Lid");
    ShowColumns({"Actor.Name", "Actor.BomId"});
    isSortedBy(-1, "Frame Drive Lid");

    emit m_window.GetHeader(0).sectionClicked(0);
    isSortedBy(0, "Drive Frame Lid");
    ShowColumns({"Actor.Name"});
    // The tree's own column is there whichever properties are shown, so sorting by it outlasts the
    // change.
    isSortedBy(0, "Drive Frame Lid");
    // No caption shows or changes it any more.
    ShowColumns({});
    isSortedBy(-1, "Frame Drive Lid");
}

} // namespace

TEST_F(LitAssemblyTreeCtrlTest, lists_scenarios_also_below_their_nodes_and_says_when_to_reload) {
    const QTemporaryDir folder;
    // This attribute ties the scenario to Frame by its identifier, which is what gives it a second
    // row there.
    const QByteArray node = "NetGuid='" + Node("Frame").GetIdent().toUtf8() + "'";
    // The second file includes the first one by name, so both have to be in the same folder before
    // the outer one is loaded.
    for (const auto& [name, text] :
         {std::pair("lift.vrkSce", scenario::File({})),
          {"all.vrkSce", scenario::File(scenario::Child(0, "lift.vrkSce", node))}}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text));
    }
    CLitScenarioManager& scenarios = *m_core->GetScenarioManager();
    ASSERT_TRUE(scenarios.LoadScenario(folder.filePath("all.vrkSce")));
    Settle();
    m_tree.ExpandAll(true);
    EXPECT_EQ(Below("Scenarios"), "all(lift)");
    EXPECT_EQ(Below("Frame"), "Part10 Part2 lift");

    const LitRef<CLitScenario> lift = scenarios.GetRootScenario().GetChildren()[0];
    // Gives the next click something to replace: afterwards the scenario has to be selected and
    // Lid no longer.
    Click(Find("Lid"));
    // Of the two rows with this name, Find takes the upper one, below Frame.
    Click(Find("lift"));
    EXPECT_TRUE(Selecting().GetSelection()->Contains(lift.get()));
    EXPECT_FALSE(Selecting().GetSelection()->Contains(&Node("Lid")));
    // The included scenario now differs from what was loaded, and the heading of the section has
    // to say so.
    lift->SetStartTime(5);
    EXPECT_TRUE(Find("Scenarios (Need to Be Reloaded)").isValid());
}
