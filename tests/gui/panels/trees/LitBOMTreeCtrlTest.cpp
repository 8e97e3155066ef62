/*
 * Checks that the tree of bill-of-materials lines agrees with the document, the BOM manager, the
 * property grid and the assembly tree. The fixture numbers four parts, builds the lines and clears
 * the history; a test then edits through simulated clicks and keys or by direct calls. Results are
 * read back as text from Rows() and Selected(), or as quantities from Listed(). Rows() and
 * Listed() let pending updates settle before they read. Tests that type into a property grid make
 * their own and attach it to the core that the fixture holds.
 */
#include "gui/panels/trees/LitBOMTreeCtrl.h"
#include "engine/actors/lights/LitLight.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/services/LitClipboard.h"
#include "gui/panels/properties/LitPropList.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "tests/gui/panels/properties/GridUser.h"
#include "tests/gui/panels/trees/DocumentTreeFixture.h"

#include <QHBoxLayout>
#include <QHeaderView>
#include <QLocale>
#include <QScopeGuard>
#include <QScrollBar>

#include <limits>
#include <random>

namespace {

// Tooth and Shaft share the identifier 3 and so make one line with a quantity of 2. Lid gets no
// identifier and therefore starts without a line.
class LitBOMTreeCtrlTest : public DocumentTreeTest<CLitBOMTreeCtrl> {
protected:
    static constexpr const char* PARTS[] = {"Part10", "Part2", "Tooth", "Shaft", "Lid"};

    void SetUp() override {
        DocumentTreeTest::SetUp();
        // Only the first pair names its type: the element type of the list is deduced from it, and
        // the braced pairs convert to that.
        for (const auto& [part, id] :
             {std::pair("Part10", "10"), {"Part2", "2"}, {"Tooth", "3"}, {"Shaft", "3"}})
            Give(part, id);
        // The lines have to exist before the history is cleared. Loops that undo until nothing is
        // left then stop at this state and don't reach into the setup.
        m_tree.RebuildBOM();
        History().ClearHistory();
    }

    // Sets the identifier on the node itself, and an empty one takes it away. It doesn't rebuild
    // the lines, which is left to the caller.
    void Give(const char* part, const QString& id) {
        const auto value = LitMake<CLitPropString>(u"Actor.BomId");
        value->SetValue(id);
        Node(part).SetBomId(value.get());
    }

    CLitKBOMManager& Bom() { return *m_core->GetBOMManager(); }

    /// Quantities by identifier, as the cells say and as the parts do.
    /// @{
    std::map<QString, int> Listed() {
        Settle();
        std::map<QString, int> lines;
        // Walks the top-level lines only, not the parts below them, until there is no further
        // sibling. Adding up means that two lines with the same identifier would show as a wrong
        // total instead of one hiding the other.
        for (QModelIndex row = m_tree.GetFirstItem(); row.isValid();
             row = row.siblingAtRow(row.row() + 1))
            lines[row.siblingAtColumn(1).data().toString()] +=
                row.siblingAtColumn(2).data().toInt();
        return lines;
    }
    // Counts from the parts, without asking the tree or the manager for quantities. A deleted part
    // has no parent and is left out, as is a hidden one while the filter is on: with Shaft hidden,
    // 3 counts once instead of twice. Groups such as Drive aren't in PARTS, so tests that number a
    // group spell out what they expect.
    std::map<QString, int> Counted() {
        std::map<QString, int> lines;
        for (const char* const name : PARTS)
            if (CLitKAssyGroup& part = Node(name);
                part.GetParent() && !part.GetBomId().isEmpty() &&
                (part.IsVisible() || !Bom().HasFilterFlag(LIT_BOM_VISIBLE_ONLY)))
                ++lines[part.GetBomId()];
        return lines;
    }
    /// @}
    std::string Rows() {
        // In this text a star marks a selected row, a minus a hidden one and a tilde a line of
        // which only some parts are hidden. The rows below an expanded line follow it in
        // parentheses.
        Settle();
        return Describe({});
    }
};

TEST_F(LitBOMTreeCtrlTest, quantities_follow_deleting_and_hiding) {
    // The order is by name, with digits compared as numbers: Part2 comes before Part10, and by
    // identifier Tooth with its 3 would stand between them.
    EXPECT_EQ(Rows(), "Part2 Part10 Tooth");
    EXPECT_EQ(Listed(), (std::map<QString, int>{{"2", 1}, {"3", 2}, {"10", 1}}));
    Click(Find("Tooth"));
    EXPECT_EQ(Selected(), "Shaft Tooth");

    m_tree.expand(Find("Tooth"));
    Click(Find("Shaft"), {}, Part::CHECK_BOX);
    EXPECT_EQ(Rows(), "Part2 Part10 Tooth*~(Shaft*- Tooth*)");
    Bom().ToggleFilterFlag(LIT_BOM_VISIBLE_ONLY);
    EXPECT_EQ(Listed(), Counted());
    Click(Find("Part2"), {}, Part::CHECK_BOX);
    EXPECT_EQ(Rows(), "Part10 Tooth*");

    Click(Find("Part10"));
    Press(Qt::Key_Delete);
    // Part2 is hidden, Part10 deleted and Shaft hidden, which leaves Tooth as the only part
    // counted.
    EXPECT_EQ(Listed(), (std::map<QString, int>{{"3", 1}}));
    while (History().CanUndo())
        History().Undo();
    EXPECT_EQ(Listed(), (std::map<QString, int>{{"2", 1}, {"3", 2}, {"10", 1}}));
}

TEST_F(LitBOMTreeCtrlTest, a_part_without_a_number_is_on_the_line_of_the_group_around_it) {
    Give("Tooth", "");
    Give("Drive", "5");
    m_tree.RebuildBOM();
    // Tooth has no number of its own, so the line of Drive is marked for it. Shaft keeps its 3 and
    // has its own line, which is now named after it. Nothing around Lid has a number, so no line
    // is marked.
    const std::pair<const char*, const char*> cases[] = {{"Tooth", "Drive* Part2 Part10 Shaft"},
                                                         {"Shaft", "Drive Part2 Part10 Shaft*"},
                                                         {"Lid", "Drive Part2 Part10 Shaft"}};
    for (const auto& [part, rows] : cases) {
        Selecting().Select(&Node(part));
        EXPECT_EQ(Rows(), rows) << part;
    }
    Selecting().Select(&Node("Tooth"));
    Settle();
    EXPECT_EQ(m_tree.currentIndex().data(), "Drive");
}

TEST_F(LitBOMTreeCtrlTest, the_line_of_one_assembly_is_about_the_assembly) {
    Give("Drive", "5");
    m_tree.RebuildBOM();
    // The two parts on the line "Tooth" are all that is in it.
    const std::tuple<const char*, Qt::KeyboardModifiers, const char*> clicks[] = {
        {"Drive", {}, "Drive"},
        {"Part2", Qt::ControlModifier, "Drive Part2"},
        {"Drive", Qt::ControlModifier, "Part2"},
        {"Tooth", {}, "Shaft Tooth"},
        {"Drive", Qt::ControlModifier, ""},
        {"Drive", Qt::ControlModifier, "Drive"}};
    // Each click starts from the selection that the one before it left, so the order of the table
    // matters. After Tooth, both parts of Drive are selected and the line of Drive counts as
    // selected too: the next click with Ctrl empties the selection, and the one after that selects
    // Drive.
    for (const auto& [line, keys, selected] : clicks) {
        Click(Find(line), keys);
        EXPECT_EQ(Selected(), selected) << line;
    }

    CLitPropList grid;
    grid.SetVornic(m_core.get());
    ASSERT_TRUE(showActive(grid));
    GridUser(grid).Type("Actor.BomId", "6");
    EXPECT_EQ(Listed(), (std::map<QString, int>{{"2", 1}, {"3", 2}, {"6", 1}, {"10", 1}}));
    // The grid is a local and goes before the core of the fixture does, so it is detached while
    // both still exist.
    grid.SetVornic(nullptr);
}

TEST_F(LitBOMTreeCtrlTest, a_thing_has_one_number_whichever_of_its_solids_or_groups_is_selected) {
    constexpr std::int32_t CAD_PART = 1;
    // This type makes a group count as one part made of the solids in it: Frame of Part10 and
    // Part2, Gear of Tooth alone.
    Node("Frame").StoreNodeType(CAD_PART);
    Node("Gear").StoreNodeType(CAD_PART);
    const auto lamp = LitMake<CLitLight>(m_core.get());
    Node("Drive").AddChild(lamp.get());
    // Under this name the table can select the lamp as it does the other nodes.
    m_nodes["Lamp"] = lamp;
    // Each case gives numbers, selects nodes and says what the grid shows before 8 is typed. With
    // Drive at 5 and Shaft at 6, selecting Tooth and Shaft means all of Drive: 5 is shown, Drive
    // gets the 8 and Shaft keeps its 6. With Shaft alone selected and only Drive numbered, nothing
    // is shown and Shaft gets an 8 of its own beside the 5.
    const struct {
        std::map<const char*, const char*> m_given;
        std::vector<const char*> m_selected;
        const char* m_shown;
        std::map<QString, int> m_listed; // once 8 was typed
    } cases[] = {
        // A part of one solid.
        {{{"Tooth", "1"}}, {"Gear"}, "1", {{"8", 1}}},
        {{{"Gear", "1"}}, {"Tooth"}, "1", {{"8", 1}}},
        // One of two.
        {{{"Part10", "1"}, {"Part2", "1"}}, {"Frame"}, "1", {{"8", 1}}},
        {{{"Part10", "1"}, {"Part2", "1"}}, {"Part2"}, "1", {{"8", 1}}},
        {{{"Part10", "1"}, {"Part2", "1"}}, {"Part10", "Part2"}, "1", {{"8", 1}}},
        {{{"Frame", "1"}}, {"Part2"}, "1", {{"8", 1}}},
        {{{"Part10", "1"}, {"Part2", "2"}}, {"Part2"}, "2", {{"1", 1}, {"8", 1}}},
        // An assembly as a whole, and a part of it.
        {{{"Drive", "5"}}, {"Tooth", "Shaft"}, "5", {{"8", 1}}},
        {{{"Drive", "5"}, {"Shaft", "6"}}, {"Tooth", "Shaft"}, "5", {{"6", 1}, {"8", 1}}},
        {{{"Drive", "5"}}, {"Shaft"}, "", {{"5", 1}, {"8", 1}}},
        {{{"Drive", "5"}, {"Tooth", "6"}, {"Shaft", "6"}},
         {"Tooth", "Shaft"},
         "6",
         {{"5", 1}, {"8", 2}}},
        // Lines of their own, without and with that of the assembly around them.
        {{{"Drive", "5"}, {"Tooth", "6"}, {"Shaft", "7"}},
         {"Tooth", "Shaft"},
         "several",
         {{"5", 1}, {"8", 2}}},
        {{{"Drive", "5"}, {"Tooth", "6"}, {"Shaft", "7"}},
         {"Drive", "Tooth", "Shaft"},
         "several",
         {{"8", 3}}},
        // A lamp has none.
        {{{"Tooth", "6"}, {"Shaft", "6"}}, {"Tooth", "Shaft", "Lamp"}, "6", {{"8", 2}}},
        // Its parts had been given the number.
        {{{"Tooth", "8"}, {"Shaft", "8"}}, {"Drive"}, "", {{"8", 1}}},
    };
    CLitPropList grid;
    grid.SetVornic(m_core.get());
    ASSERT_TRUE(showActive(grid));
    GridUser user(grid);
    // A property that doesn't read as changed stands for numbers that differ and is reported as
    // "several". An empty text is something else: the selection agrees on having no number.
    const auto getShown = [&] {
        user.Reach("Actor.BomId");
        const CLitProperty& shown = grid.FindItem("Actor.BomId")->GetProperty();
        return shown.IsChanged() ? dynamic_cast<const CLitPropString&>(shown).GetValue()
                                 : QStringLiteral("several");
    };
    for (const auto& [given, selected, shown, listed] : cases) {
        SCOPED_TRACE(testing::PrintToString(selected) + " " + shown);
        // Numbers from the case before would otherwise remain, as the undo at the end takes back
        // just the typed one. Groups are cleared as well as parts.
        for (const auto& [name, node] : m_nodes)
            Give(name.c_str(), "");
        for (const auto& [name, number] : given)
            Give(name, number);
        LitValue<CLitSelection> selection;
        for (const char* const name : selected)
            selection->Add(&Node(name));
        // With Lid in between, each case changes the selection, even where two in a row select the
        // same, as the two with Part2 alone do.
        Selecting().Select(&Node("Lid"));
        Selecting().Select(*selection, true);
        EXPECT_EQ(getShown(), shown);
        user.Type("Actor.BomId", "8");
        // Give() set the numbers of this case without a rebuild, so the lines are made here from
        // those and the typed 8 together.
        m_tree.RebuildBOM();
        EXPECT_EQ(Listed(), listed);
        EXPECT_EQ(getShown(), "8");
        // One step has to take the number back from all nodes that got it, which are three when
        // Drive, Tooth and Shaft are selected.
        History().Undo();
        EXPECT_EQ(getShown(), shown);
    }
    grid.SetVornic(nullptr);
}

TEST_F(LitBOMTreeCtrlTest, a_line_keeps_its_name_when_the_assembly_gets_the_number_of_its_parts) {
    // Names the line of identifier 3, not the part Tooth.
    m_tree.model()->setData(Find("Tooth"), "Gearbox");
    CLitPropList grid;
    grid.SetVornic(m_core.get());
    ASSERT_TRUE(showActive(grid));
    LitValue<CLitSelection> assembly;
    assembly->Add(&Node("Drive"));
    Selecting().Select(*assembly, true);
    GridUser(grid).Type("Actor.BomId", "3");
    // Drive now has the 3 itself and is counted as one thing in place of its two parts, so the
    // quantity falls from 2 to 1. The name stays with the line, although what it lists has
    // changed.
    EXPECT_EQ(Listed(), (std::map<QString, int>{{"2", 1}, {"3", 1}, {"10", 1}}));
    EXPECT_EQ(Rows(), "Gearbox* Part2 Part10");
    History().Undo();
    EXPECT_EQ(Listed(), (std::map<QString, int>{{"2", 1}, {"3", 2}, {"10", 1}}));
    EXPECT_EQ(Rows(), "Gearbox Part2 Part10");
    grid.SetVornic(nullptr);
}

TEST_F(LitBOMTreeCtrlTest, a_part_of_one_solid_has_one_name) {
    constexpr std::int32_t CAD_PART = 1;
    Node("Gear").StoreNodeType(CAD_PART);
    // The group and its only solid start with the same name; typing a new one for either has to
    // reach both.
    Node("Gear").SetDisplayName("Tooth");
    CLitPropList grid;
    grid.SetVornic(m_core.get());
    ASSERT_TRUE(showActive(grid));
    for (const char* const selected : {"Gear", "Tooth"}) {
        LitValue<CLitSelection> selection;
        selection->Add(&Node(selected));
        Selecting().Select(*selection, true);
        GridUser(grid).Type("Actor.Name", "Cog");
        for (const char* const name : {"Gear", "Tooth"})
            EXPECT_EQ(Node(name).GetDisplayName(), "Cog") << selected;
        // A name of nothing but blanks isn't taken, so the one typed before it stays.
        GridUser(grid).Type("Actor.Name", " ");
        EXPECT_EQ(Node(selected).GetDisplayName(), "Cog");
        History().Undo();
    }
    grid.SetVornic(nullptr);
}

TEST_F(LitBOMTreeCtrlTest, lines_keep_their_marks_when_a_caption_sorts_them) {
    // Part10 joins the line of Part2. That leaves two lines of two parts each, whose equal
    // quantities give column 2 nothing to sort by.
    Give("Part10", "2");
    Click(Find("Part10"), {}, Part::CHECK_BOX);
    Click(Find("Tooth"));
    // The sequence changes between columns and also repeats one, which turns its direction.
    for (const int column : {0, 1, 2, 1, 0, 0}) {
        emit m_window.GetHeader(column).sectionClicked(column);
        const std::string rows = Rows();
        // Either order will do, as only the marks matter: the minus has to stay with Part10 and
        // the star with Tooth wherever they move.
        EXPECT_TRUE(rows == "Part10- Tooth*" || rows == "Tooth* Part10-") << rows;
    }
}

TEST_F(LitBOMTreeCtrlTest, selected_lines_are_copied_as_a_table) {
    Click(Find("Part2"));
    Click(Find("Part10"), Qt::ControlModifier);
    Press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(GetClipboardText(), "Part2\t2\t1\nPart10\t10\t1");
    m_tree.expand(Find("Tooth"));
    Click(Find("Shaft"));
    Press(Qt::Key_C, Qt::ControlModifier);
    // Copied from below its line, a part counts as one, although the line has a quantity of 2.
    EXPECT_EQ(GetClipboardText(), "Shaft\t3\t1");

    for (const char* const part : {"Part10", "Shaft"})
        Click(Find(part), {}, Part::CHECK_BOX);
    // Selecting everything copies the same in both selection modes. Hidden parts are included, and
    // the expanded line of Tooth appears once, without rows for the parts below it.
    for (const bool assemblies : {false, true}) {
        Selecting().SetSelectionMode(assemblies, false);
        Press(Qt::Key_A, Qt::ControlModifier);
        Press(Qt::Key_C, Qt::ControlModifier);
        EXPECT_EQ(GetClipboardText(), "Part2\t2\t1\nPart10\t10\t1\nTooth\t3\t2") << assemblies;
        // Reduces the selection to one line, so that the second round has to select everything
        // anew.
        Click(Find("Part2"));
    }
    Selecting().SetSelectionMode(false, false);

    // A German spreadsheet takes 2.500000 for millions.
    QLocale::setDefault(QLocale::German);
    // The default locale belongs to the whole process, so it is put back however the test ends.
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    const auto mass = LitMake<CLitPropNumerical<double>>(u"Meta.Mass");
    mass->SetValue(2.5);
    Node("Part2").AddMetaProperty(mass);
    // The identifier is text and has to keep its point, while the mass in the next cell gets a
    // decimal comma.
    Give("Part2", "1.2");
    // The quantity column is made to show the mass instead. Label and property are both set before
    // the one call that announces the change.
    Bom().FindColumn(LIT_BOM_QUANTITY)->SetLabel("Mass");
    Bom().FindColumn(LIT_BOM_QUANTITY)->SetName("Meta.Mass");
    Bom().NotifyColumnsAndSort();
    Click(Find("Part2"));
    Press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(GetClipboardText(), "Part2\t1.2\t2,500000");
}

TEST_F(LitBOMTreeCtrlTest, a_blank_within_a_name_that_is_looked_for_hides_nothing) {
    // A negative interval brings back the platform's own.
    const auto restore = qScopeGuard([] { QApplication::setKeyboardInputInterval(-1); });
    ASSERT_TRUE(Rename("Part2", "Part 2"));
    ASSERT_TRUE(Rename("Part10", "Part 10"));
    Click(Find("Tooth"));
    // With the longest interval, all the keys below belong to one search, however slowly the test
    // runs.
    QApplication::setKeyboardInputInterval(std::numeric_limits<int>::max());
    // The text typed is "part 1", whose last character rules out Part 2. The blank has to extend
    // the search here, not switch the visibility of the selected line.
    for (const char character : {'p', 'a', 'r', 't', ' ', '1'})
        GridUser::Press(character == ' ' ? Qt::Key_Space : Qt::Key_unknown, QString(character));
    EXPECT_EQ(Rows(), "Part 2 Part 10* Tooth");
    // Later it is a key of its own.
    QApplication::setKeyboardInputInterval(0);
    // With no interval left, the blank no longer continues the search and hides the line that was
    // found.
    GridUser::Press(Qt::Key_Space, " ");
    EXPECT_EQ(Rows(), "Part 2 Part 10*- Tooth");
}

TEST_F(LitBOMTreeCtrlTest, an_emptied_name_gives_a_line_back_that_of_its_part) {
    // One line stands for two parts and the other for a single one; both have to fall back to the
    // name of a part.
    for (const auto& [line, rows] :
         {std::pair("Tooth", "Part2 Part10 Tooth*"), {"Part2", "Part2* Part10 Tooth"}}) {
        ASSERT_TRUE(Rename(line, "Hood"));
        ASSERT_TRUE(Rename("Hood", ""));
        EXPECT_EQ(Rows(), rows);
    }
    // A part has nothing else to be called by.
    m_tree.expand(Find("Tooth"));
    ASSERT_TRUE(Rename("Shaft", ""));
    EXPECT_EQ(Node("Shaft").GetDisplayName(), "Shaft");
}

TEST_F(LitBOMTreeCtrlTest, dragging_leaves_the_assembly_alone) {
    m_tree.expand(Find("Tooth"));
    Drag("Shaft", "Part2");
    // Shaft has to stay in Drive, as the rows show lines and not the structure of the document.
    EXPECT_EQ(Node("Shaft").GetParent(), &Node("Drive"));
}

TEST_F(LitBOMTreeCtrlTest, descriptions_order_and_widths_are_the_managers) {
    ASSERT_TRUE(Rename("Tooth", "Axle"));
    m_tree.expand(Find("Axle"));
    // The new name moves the line to the front, but the parts below it keep their own names.
    EXPECT_EQ(Rows(), "Axle*(Shaft* Tooth*) Part2 Part10");
    History().Undo();
    // Below its line, a part is called by its own name.
    ASSERT_TRUE(Rename("Shaft", "Pin"));
    EXPECT_EQ(Rows(), "Part2 Part10 Tooth(Pin* Tooth)");
    History().Undo();
    EXPECT_EQ(Rows(), "Part2 Part10 Tooth(Shaft* Tooth)");

    m_tree.collapseAll();
    emit m_window.GetHeader(1).sectionClicked(1);
    // The first click sorts by identifier and the second turns the order round: 10, 3, 2. Compared
    // as text, 10 would come last.
    emit m_window.GetHeader(1).sectionClicked(1);
    EXPECT_EQ(Rows(), "Part10 Tooth Part2");
    EXPECT_EQ(Bom().GetItemBomId(Bom().GetSortedItems().front().get()), "10");
    m_window.GetHeader(2).resizeSection(2, 77);
    EXPECT_EQ(Bom().GetColumnWidth(LIT_BOM_QUANTITY), 77);

    // Without the column that it was sorted by.
    Bom().FindColumn(LIT_BOM_ID)->SetName("Actor.Name");
    Bom().NotifyColumnsAndSort();
    EXPECT_EQ(Rows(), "Part2 Part10 Tooth");
}

TEST_F(LitBOMTreeCtrlTest, lines_that_the_author_has_sorted_by_what_isnt_shown_stay_so) {
    // False means descending: b for Part10, a for Part2, then Tooth, which has no text. By name
    // Part2 would come first.
    Bom().SetSort("Actor.ToolTip", false);
    for (const auto& [part, text] : {std::pair("Part10", "b"), {"Part2", "a"}}) {
        const auto value = LitMake<CLitPropString>(u"Actor.ToolTip");
        value->SetValue(text);
        Node(part).AsActor()->SetToolTip(value.get());
    }
    Bom().NotifyColumnsAndSort();
    EXPECT_EQ(Rows(), "Part10 Part2 Tooth");
    // Showing the lines mustn't replace the author's sorting; only the click on a caption below
    // does.
    EXPECT_EQ(Bom().GetSortPropertyName(), "Actor.ToolTip");
    emit m_window.GetHeader(0).sectionClicked(0);
    EXPECT_EQ(Rows(), "Part2 Part10 Tooth");
}

TEST_F(LitBOMTreeCtrlTest, a_narrow_pane_shows_every_column_unless_the_user_widens_the_first) {
    m_window.resize(252, 400);
    // The first column is in the tree and the others in a view of their own, which is the parent
    // of their header. A maximum of 0 means that there is nothing to scroll to.
    const auto& cells = dynamic_cast<QAbstractScrollArea&>(*m_window.GetHeader(1).parentWidget());
    EXPECT_EQ(cells.horizontalScrollBar()->maximum(), 0);
    m_window.GetHeader(0).resizeSection(0, 170);
    EXPECT_EQ(m_tree.width(), 170);
}

TEST_F(LitBOMTreeCtrlTest, trees_and_grid_agree_after_any_edits_and_undo_restores_the_document) {
    QWidget window;
    // The layout makes the window the parent of both panels, so it deletes them and the references
    // hold as long as it exists.
    auto& assembly = *new CLitAssemblyTreeCtrl;
    auto& grid = *new CLitPropList;
    auto* const row = new QHBoxLayout(&window);
    row->addWidget(&assembly);
    row->addWidget(&grid);
    assembly.SetVornic(m_core.get());
    grid.SetVornic(m_core.get());
    ASSERT_TRUE(showActive(window));
    GridUser user(grid);

    // Includes the names of the lines, their order and the selection, so undoing has to restore
    // these as well as the values of the parts.
    const auto describeDocument = [this] {
        QStringList values;
        for (const char* const name : PARTS) {
            CLitActor& part = *Node(name).AsActor();
            values << part.GetDisplayName() << part.GetBomId() << QString::number(part.GetAlpha())
                   << QString::number(part.IsVisible());
        }
        for (const auto& line : Bom().GetSortedItems())
            values << Bom().GetItemDescription(line.get());
        return values.join(u' ').toStdString() + Selected();
    };
    const std::string original = describeDocument();

    // Waits for the two panels made here too, since they update some time after an edit and would
    // otherwise be compared in an old state.
    const auto settle = [&] {
        Settle();
        return waitFor([&] { return !grid.IsUpdateWanted() && !assembly.IsUpdateWanted(); });
    };
    ASSERT_TRUE(settle());
    // The fixed seed repeats the same edits in each run, so the step printed on failure can be
    // found again. Each step draws four numbers, whichever edit is chosen; another draw or another
    // edit in the table changes the whole sequence.
    std::mt19937 random(11);
    CLitUICommands view(nullptr, m_core.get());
    for (int step = 0; step < 150; ++step) {
        CLitKAssyGroup& part = Node(PARTS[random() % std::size(PARTS)]);
        // No edit below deletes a part, empties a number or turns the filter on, so there is at
        // least one line and the remainder isn't taken by zero.
        const QModelIndex line =
            m_tree.model()->index(int(random() % m_tree.model()->rowCount()), 0);
        // Just 1 to 4, so that parts often meet on the same line and some numbers are those from
        // the setup.
        const QString number = QString::number(random() % 4 + 1);
        const auto type = [&](const char* key) {
            // The grid may lack the row, depending on what is selected; the step then changes
            // nothing but is still checked.
            if (grid.FindItem(key)) user.Type(key, number);
        };
        const std::function<void()> edits[] = {
            [&] { assembly.SelectOnClick(assembly.FindFirstItem(&part), Qt::NoModifier); },
            [&] { assembly.SelectOnClick(assembly.FindFirstItem(&part), Qt::ControlModifier); },
            [&] { assembly.ToggleVisibility(assembly.FindFirstItem(&part)); },
            [&] { m_tree.SelectOnClick(line, Qt::NoModifier); },
            [&] { m_tree.ToggleVisibility(line); },
            [&] { m_tree.model()->setData(line, "Line " + number); },
            [&] { view.SetSelectionVisibility(LIT_MODE_HIDDEN); },
            [&] { view.ShowAll(); },
            [&] { type("Actor.BomId"); },
            [&] { type("Actor.Name"); },
            [&] {
                if (grid.FindItem("Actor.Alpha"))
                    user.Drag("Actor.Alpha", {0.9, 0.2 * number.toInt()});
            },
            [&] { History().Undo(); }};
        edits[random() % std::size(edits)]();
        ASSERT_TRUE(settle());

        ASSERT_EQ(Listed(), Counted()) << step;
        CLitSelection& selection = *Selecting().GetSelection();
        for (const char* const name : PARTS)
            for (const CLitSelectionGroupsTreeCtrl* const tree :
                 std::initializer_list<CLitSelectionGroupsTreeCtrl*>{&assembly, &m_tree}) {
                const QModelIndex item = tree->FindFirstItem(&Node(name));
                // A part without a line, such as Lid at the start, has nothing to compare in this
                // tree.
                if (!item.isValid()) continue;
                ASSERT_EQ(tree->IsItemSelected(item), selection.Contains(&Node(name))) << step;
                ASSERT_EQ(item.data(Qt::CheckStateRole) == Qt::Checked, Node(name).IsVisible());
            }
        const CLitPropItem* const name = grid.FindItem("Actor.Name");
        // The grid has to show a name for exactly one selected object, and none for an empty
        // selection or for several.
        ASSERT_EQ(name ? name->FormatValue().toStdString() : "",
                  selection.GetCount() == 1 ? Selected() : "")
            << step;
    }
    while (History().CanUndo())
        History().Undo();
    EXPECT_EQ(describeDocument(), original);
    assembly.SetVornic(nullptr);
}

} // namespace
