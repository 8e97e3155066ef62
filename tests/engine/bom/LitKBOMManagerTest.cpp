/*
 * Builds small documents, changes them as the editor would and compares the resulting bill of
 * materials as one line of text. Parts are put into the tree with numbers, changes go through
 * undoable commands, and the rows are then read back from the manager. The first tests deal with
 * how parts form lines and what a cell shows, the next ones with units, sorting and the table
 * revision that tells when to refresh. The rest follow names given to lines through renumbering,
 * undo, views, saving and documents put into one another.
 */
#include "engine/bom/LitKBOMManager.h"

#include "engine/actors/lights/LitLight.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/bom/LitBOMInfo.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

class LitKBOMManagerTest : public testing::Test {
protected:
    // The internal names run P1, P2 and so on in the order of the calls, whatever the display
    // name. Tests that have several parts of one display name address them by these. The part goes
    // directly below the root; a test that wants it in a group adds it there afterwards.
    LitRef<CLitActorMesh> Add(const QString& name, const QString& bomId) {
        const auto part = AddPart(*m_core, *m_core->GetSceneManager()->GetAssyRoot(),
                                  QStringLiteral("P%1").arg(++m_nParts), name, 0);
        const auto id = LitMake<CLitPropString>(LIT_BOM_ID);
        id->SetValue(bomId);
        part->SetBomId(id.get());
        part->AddNeutralProperty(id->GetID());
        return part;
    }

    // Pushes a command instead of setting the value on the object, so Undo can take it back.
    // Property is named by the caller and the value converted to its ValueType, which lets a brace
    // list such as {1, 2, 3} stand for a colour.
    template <class Property>
    void Change(CLitModifiable& object, QStringView key, typename Property::ValueType value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(&object, property);
        m_commands.PushCommand(command);
    }

    void Hide(CLitActor& part) {
        const auto command = LitMake<CLitCmdChangeVisibility>(m_core->GetViewportManager());
        command->SetActorVisibility(&part, LIT_MODE_HIDDEN);
        m_commands.PushCommand(command);
    }

    /// As in Properties; the parts have names or identifiers with commas between them.
    static void Renumber(CLitVornic& core, const char* names, const char* line) {
        const QStringList parts = QString(names).split(u',');
        const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        for (CLitActor* const part : core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL)) {
            // A display name selects each part that bears it, an identifier such as P2 a single
            // one. A name that contains a comma could not be found, as the list is split there.
            if (!parts.contains(part->GetDisplayName()) && !parts.contains(part->GetIdent()))
                continue;
            const auto id = LitMake<CLitPropString>(LIT_BOM_ID);
            // An empty text takes the part off its line, after which the table no longer lists it.
            id->SetValue(line);
            command->GetMap().SetProperty(part, id);
        }
        // Has to run when the map holds the new numbers and before the push: the names of lines
        // then change in the same command, and one Undo takes back both the number and the name.
        core.GetBOMManager()->TakeTextsAlong(command->GetMap());
        core.GetCommandManager()->PushCommand(command);
    }

    /// Cells joined by commas, rows by semicolons.
    static std::string Table(const CLitKBOMManager& bom, bool withHeader = false) {
        QStringList rows;
        CLitListBOMCell cells;
        const auto append = [&] {
            QStringList texts;
            // Taking the cells out with exchange leaves the list empty for the next row, which
            // would otherwise begin with the cells of this one.
            for (const CLitBOMCell& cell : std::exchange(cells, {}))
                texts << cell.m_Text;
            rows << texts.join(u',');
        };
        if (withHeader) {
            bom.FillHeaderCells(cells);
            append();
        }
        // Asks for the items in the present sort order, without the parts that have no number, so
        // the text checks the order as well as the contents.
        for (const LitRef<CLitBOMItem>& item : bom.GetSortedItems()) {
            bom.FillRowCells(item.get(), cells);
            append();
        }
        return rows.join(u';').toStdString();
    }

    /// With a viewport, in which views can be shown.
    static LitRef<CLitVornic> Open(const QString& path) {
        LitRef<CLitVornic> core = OpenDocument(path);
        core->GetViewportManager()->AddViewport(LitMake<CLitViewport>().get());
        return core;
    }

    // The tree is the XML of the children of the root. A failed ASSERT leaves just this function,
    // and the test that called it goes on without the file. The file is closed when the function
    // returns, so it can be opened right afterwards.
    static void WriteDocument(const QString& path, const QByteArray& tree) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                   R"(<CLitAssyRoot Ident="-1">)" +
                   tree + "</CLitAssyRoot></Server></DocumentVRK>");
    }

    /// At rest and in each view.
    static void ExpectEverywhere(CLitVornic& core, const std::string& table) {
        EXPECT_EQ(Table(*core.GetBOMManager()), table);
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
            // The views are applied one after the other and the document stays in the last one.
            // Without views just the state at rest is compared.
            core.GetViewportManager()->ApplyView(view.get());
            EXPECT_EQ(Table(*core.GetBOMManager()), table) << "in a view";
        }
    }

    // Declared ahead of the references below, which point to managers of this document. It has no
    // viewport until a test adds one.
    const LitRef<CLitVornic> m_core = MakeDocument();
    CLitKBOMManager& m_bom = *m_core->GetBOMManager();
    CLitCommandManager& m_commands = *m_core->GetCommandManager();
    int m_nParts = 0;
};

TEST_F(LitKBOMManagerTest, parts_of_one_id_form_a_line_named_after_the_first_in_the_tree) {
    Add("Part10", "a");
    // The nine parts have different names, and the line takes that of the first, "Part2 copy 0".
    for (int i = 0; i < 9; ++i)
        Add(QStringLiteral("Part2 copy %1").arg(i), "b");
    Add("Part3", "c");
    Add("Part3", "d");
    Add("Without id", "");
    // Digits in names are compared as numbers, so Part2 comes before Part10. The two lines called
    // Part3 are ordered by their number, c before d.
    EXPECT_EQ(Table(m_bom, true),
              "Description,BOM ID,Qty;Part2 copy 0,b,9;Part3,c,1;Part3,d,1;Part10,a,1");
    m_bom.SetSort(LIT_BOM_DESCRIPTION.toString(), false);
    // Descending order turns the whole list round, also lines of the same name: d now comes before
    // c.
    EXPECT_EQ(Table(m_bom), "Part10,a,1;Part3,d,1;Part3,c,1;Part2 copy 0,b,9");
    m_bom.SetSort(LIT_BOM_QUANTITY.toString(), true);
    // Three lines have the quantity 1 and follow one another as a, c, d; the nine parts of b come
    // last.
    EXPECT_EQ(Table(m_bom), "Part10,a,1;Part3,c,1;Part3,d,1;Part2 copy 0,b,9");
    // With false the part without a number has an item too: a, b, c and d make four, and it is the
    // fifth. Its quantity is 0 nevertheless.
    EXPECT_EQ(m_bom.GetSortedItems(false).size(), 5u);
    EXPECT_EQ(m_bom.GetQuantity(""), 0);
}

TEST_F(LitKBOMManagerTest, a_part_of_several_solids_that_is_numbered_as_a_whole_counts_once) {
    // Makes a group of the given node type with one solid for each number in the list. The group
    // gets no number itself, so it has to be recognised as one part from its type and the numbers
    // of its solids.
    const auto add = [this](const char* name, std::int32_t type, const QStringList& numbers) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetDisplayName(name);
        group->StoreNodeType(type);
        m_core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
        for (const QString& number : numbers)
            group->AddChild(Add("Solid", number).get());
        return group;
    };
    constexpr std::int32_t PART = 1, ASSEMBLY = 2;
    add("Motor", PART, {"1", "1", "1"});
    add("Motor", PART, {"1", "1", "1"});
    add("Frame", PART, {"2", "2", "3"});
    add("Bolts", ASSEMBLY, {"4", "4", "4"});
    EXPECT_EQ(Table(m_bom), "Motor,1,2;Solid,2,2;Solid,3,1;Solid,4,3");
    EXPECT_EQ(m_bom.GetQuantity("1"), 2);
    EXPECT_EQ(m_bom.GetQuantity("2"), 2);
    EXPECT_EQ(m_bom.GetQuantity("4"), 3);

    // Where instances have names of their own, the line has that of their component, also for a
    // solid without a name.
    LitRef<CLitKAssyGroup> cover;
    // All four groups get the same component and instance name as metadata. The two called Cover:1
    // are listed as Cover, while Lid and Plate keep the names they have. In the last two groups
    // one solid has no number, which does not keep the line from being named after the whole part.
    for (const auto& [name, numbers] : {std::pair("Cover:1", QStringList{"5", "5"}),
                                        {"Lid", {"6", "6"}},
                                        {"Plate", {"7", ""}},
                                        {"Cover:1", {"8", ""}}}) {
        cover = add(name, PART, numbers);
        // Gives the solids a name that must not appear in the table, in place of "Solid".
        for (CLitAssyNode& solid : cover->GetChildren())
            solid.SetDisplayName("Cover:1-body-1");
        for (const auto& [key, text] :
             {std::pair(u"Meta.BKComponentName", "Cover"), {u"Meta.BKInstanceName", "Cover:1-1"}}) {
            const auto value = LitMake<CLitPropString>(key);
            value->SetValue(text);
            cover->AddMetaProperty(value);
        }
    }
    EXPECT_EQ(Table(m_bom),
              "Cover,5,1;Cover,8,1;Lid,6,1;Motor,1,2;Plate,7,1;Solid,2,2;Solid,3,1;Solid,4,3");

    const std::uint32_t revision = m_bom.GetTableRevision();
    Change<CLitPropString>(*cover, u"Meta.BKComponentName", "Hood");
    EXPECT_EQ(Table(m_bom),
              "Cover,5,1;Hood,8,1;Lid,6,1;Motor,1,2;Plate,7,1;Solid,2,2;Solid,3,1;Solid,4,3");
    EXPECT_NE(m_bom.GetTableRevision(), revision);
}

TEST_F(LitKBOMManagerTest, a_part_of_several_solids_is_as_large_as_they_are_together) {
    constexpr std::int32_t NONE = 0, PART = 1;
    // Sorting by number keeps the line of the newest case at the end, since the cases run from a
    // to f. The loop relies on this when it takes the last item.
    m_bom.SetSort(LIT_BOM_ID.toString(), true);
    const struct {
        std::int32_t m_type;
        /// Numbers of the group and of its solids, and their volumes: -1 where nobody knows it.
        const char* m_whole;
        const char* m_number;
        std::vector<float> m_volumes;
        const char* m_shown;
    } cases[] = {
        {PART, "", "a", {1000, 1000}, "2.00 cm³"}, {PART, "", "b", {1000, 2000, 4000}, "7.00 cm³"},
        {PART, "c", "", {1000, 2000}, "3.00 cm³"}, {PART, "", "d", {1000, -1}, ""},
        {NONE, "", "e", {1000, 1000}, "1.00 cm³"}, {NONE, "", "f", {1000, 2000}, ""}};
    // Volumes are in mm³, so 1000 reads as 1.00 cm³. For a part the solids are added up: 1000,
    // 2000 and 4000 give 7.00 cm³, and one unknown volume empties the cell. Without the part type
    // the solids are separate pieces, so e shows the 1.00 cm³ they share and f, with 1000 and
    // 2000, shows nothing.
    for (const auto& [type, whole, number, volumes, shown] : cases) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->StoreNodeType(type);
        m_core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
        const auto id = LitMake<CLitPropString>(LIT_BOM_ID);
        // Empty except in case c, where the group has the number and its solids have none.
        id->SetValue(whole);
        group->SetBomId(id.get());
        for (const float volume : volumes) {
            const LitRef<CLitActorMesh> solid = Add("Solid", number);
            solid->StoreVolume(volume);
            group->AddChild(solid.get());
        }
        const LitRef<CLitBOMItem> line = m_bom.GetSortedItems().back();
        // In each case one of the two numbers is empty, so joining them gives the number of the
        // line. It is an ASSERT because the volume of another line would say nothing about this
        // case.
        ASSERT_EQ(m_bom.GetItemBomId(line.get()), QString(number) + whole);
        EXPECT_EQ(m_bom.GetCell(line.get(), "Actor.Prop.Volume", true).m_Text, shown)
            << number << whole;
    }
}

TEST_F(LitKBOMManagerTest, a_part_that_others_have_joined_in_its_document_still_counts_once) {
    constexpr std::int32_t PART = 1, ASSEMBLY = 2;
    CLitKAssyRoot& root = *m_core->GetSceneManager()->GetAssyRoot();
    root.SetDisplayName("Lid");
    // Here the root itself is the part, with its two solids directly below it. The groups added
    // next must not make it fall apart into two pieces.
    root.StoreNodeType(PART);
    for (int i = 0; i < 2; ++i)
        Add("Solid", "1");
    for (const std::int32_t type : {PART, ASSEMBLY}) {
        const auto other = LitMake<CLitKAssyGroup>(m_core.get());
        other->SetDisplayName("Other");
        other->StoreNodeType(type);
        root.AddChild(other.get());
        // The number follows from the type: the part's screws get 2, those of the assembly get 3.
        // The first pair counts as one piece called Other, the second as two screws.
        for (int i = 0; i < 2; ++i)
            other->AddChild(Add("Screw", QString::number(type + 1)).get());
    }
    EXPECT_EQ(Table(m_bom), "Lid,1,1;Other,2,1;Screw,3,2");
}

TEST_F(LitKBOMManagerTest, a_part_of_several_solids_counts_once_in_a_document_that_it_has_joined) {
    constexpr std::int32_t PART = 1;
    CLitKAssyRoot& root = *m_core->GetSceneManager()->GetAssyRoot();
    root.StoreNodeType(PART);
    // The root has to be known as a part in the file as well, since the other document learns it
    // from there.
    root.AddNeutralProperty(IdOf(u"Assy.NodeType"));
    for (int i = 0; i < 2; ++i)
        Add("Solid", "1");
    const QTemporaryDir folder;
    const auto at = [&folder](const char* name) { return folder.filePath(name); };
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, at("Lid.vrkXml"), {}));
    WriteDocument(at("pump.vrkXml"), R"(<CLitAssyGroup Ident="housing"/>)");
    const LitRef<CLitVornic> core = Open(at("pump.vrkXml"));
    // Puts the same file in twice. The four solids all have the number 1 and must give the
    // quantity 2, one for each time the part was added.
    for (int i = 0; i < 2; ++i) {
        core->GetIOManager()->OpenModel(at("Lid.vrkXml"));
        core->GetSceneManager()->UpdateScene();
    }
    // No display name was given to the root; the expected Lid agrees with the name of its file.
    EXPECT_EQ(Table(*core->GetBOMManager()), "Lid,1,2");
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, at("saved.vrkXml"), {}));
    // Saving the joined document must keep the two parts apart, or the quantity would change when
    // it is opened again.
    EXPECT_EQ(Table(*Open(at("saved.vrkXml"))->GetBOMManager()), "Lid,1,2");
}

TEST_F(LitKBOMManagerTest, a_cell_shows_what_all_parts_of_the_line_agree_on) {
    const auto first = Add("Bolt M6-10", "a"), second = Add("Bolt M6-12", "a");
    TakeInEverything(*m_core);
    // Reads the first item, which is the only one, as all parts of this test are on line a. The
    // items are fetched anew at each call, because the changes in between may replace them.
    const auto cell = [this](const char* key, bool commonRoot) {
        return m_bom.GetCell(m_bom.GetSortedItems().front().get(), key, commonRoot);
    };
    // With commonRoot the cell shows the beginning that the names share, without it nothing as
    // soon as they differ.
    EXPECT_EQ(cell("Actor.Name", true).m_Text, "Bolt M6-1");
    EXPECT_EQ(cell("Actor.Name", false).m_Text, "");
    EXPECT_EQ(cell("Meta.Missing", true).m_Text, "");

    const CLitColor red(255, 0, 0);
    Change<CLitPropColor>(*first, u"Actor.Color", red);
    // One red part is not enough; the colour appears when the second has it too.
    EXPECT_FALSE(cell("Actor.Color", true).m_Color);
    Change<CLitPropColor>(*second, u"Actor.Color", red);
    EXPECT_TRUE(cell("Actor.Color", true).m_Color == red);

    Add("Bush", "a");
    EXPECT_EQ(cell("Actor.Name", true).m_Text, "B");

    // Bought and Built both begin with B, but a choice has no common beginning: the cell is empty
    // unless the parts agree on the whole value.
    for (const auto& [part, key] : {std::pair(first, "Bought"), {second, "Built"}}) {
        const auto choice = LitMake<CLitPropEnumString>(u"Meta.Make");
        choice->AddItem("Bought", "Bought");
        choice->AddItem("Built", "Built");
        choice->SetValue(key);
        part->AddMetaProperty(choice);
    }
    EXPECT_EQ(cell("Meta.Make", true).m_Text, "");

    // The last one was entered in inches.
    for (const auto& [length, other, expected] :
         {std::tuple(1000.0f, 1000.008f, ""), {28.0f, 28.000002f, "28.00 mm"}}) {
        // The float 28.000002 is the direct neighbour of 28 and counts as equal, whereas 1000 and
        // 1000.008 are many steps apart and do not. The part called Bush has no length, which does
        // not empty the cell.
        for (const auto& [part, value] : {std::pair(first, length), {second, other}}) {
            const auto measured = LitMake<CLitPropNumerical<float>>(u"Meta.Length");
            measured->SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
            measured->SetValue(value);
            part->AddMetaProperty(measured);
        }
        EXPECT_EQ(cell("Meta.Length", true).m_Text, expected);
    }
}

TEST_F(LitKBOMManagerTest, numbers_are_shown_in_the_units_of_the_document) {
    const auto part = Add("Tank", "a");
    const auto content = LitMake<CLitPropNumerical<float>>(u"Meta.Content");
    content->SetUnitType(CLitUnit::LIT_UNIT_VOLUME);
    content->SetValue(12500);
    // An integer without a unit, to be shown as plain 12 without decimals.
    const auto stock = LitMake<CLitPropNumerical<CLitULong>>(u"Meta.Stock");
    stock->SetValue(12);
    part->AddMetaProperty(content);
    part->AddMetaProperty(stock);
    TakeInEverything(*m_core);
    const auto cell = [this](const char* key) {
        return m_bom.GetCell(m_bom.GetSortedItems().front().get(), key, false).m_Text;
    };
    // Values are kept in millimetres: 12500 mm³ are 12.50 cm³.
    EXPECT_EQ(cell("Meta.Content"), "12.50 cm³");
    EXPECT_EQ(cell("Meta.Stock"), "12");

    CLitKUnitManager& units = *m_core->GetUnitManager();
    CLitUnit unit = units.GetVolumeUnit();
    unit.m_nRange = CLitUnit::LIT_UNIT_MILLIMETER;
    units.SetVolumeUnit(unit);
    // Read after the unit has been set and before observers are told, so the comparison below
    // shows that the notification moves the revision.
    const std::uint32_t revision = m_bom.GetTableRevision();
    units.Send(&CLitIObsUnit::OnUnitChanged, &units, &unit);
    EXPECT_NE(m_bom.GetTableRevision(), revision);
    EXPECT_EQ(cell("Meta.Content"), "12500.00 mm³");
}

TEST_F(LitKBOMManagerTest, user_numbers_read_as_they_were_entered) {
    const auto part = Add("Tank", "a");
    // The type of the property follows from the argument: float for the first two, then double and
    // int.
    const auto add = [&]<class Number>(const char16_t* name, Number value, int unit) {
        const auto property = LitMake<CLitPropNumerical<Number>>(name);
        property->SetValue(value);
        property->SetUnitType(unit);
        part->AddMetaProperty(property);
    };
    add(u"Meta.Mass", 1234.56f, CLitUnit::LIT_UNIT_NONE);
    add(u"Meta.Expansion", 1.18e-07f, CLitUnit::LIT_UNIT_NONE);
    add(u"Meta.Leak", 0.0004, CLitUnit::LIT_UNIT_NONE);
    add(u"Meta.Height", 15, CLitUnit::LIT_UNIT_LENGTH);
    TakeInEverything(*m_core);
    const auto show = [&](int range) {
        CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
        unit.m_nRange = range;
        m_core->GetUnitManager()->SetLengthUnit(unit);
        QStringList texts;
        for (const char* const key : {"Meta.Mass", "Meta.Expansion", "Meta.Leak", "Meta.Height"})
            texts << m_bom.GetCell(m_bom.GetSortedItems().front().get(), key, false).m_Text;
        return texts.join(u' ').toStdString();
    };
    // Printed with six decimals, the float nearest to 1234.56 would end in 0059, so the digits are
    // cut to what a float can hold before zeros are added. The very small number would become
    // 0.000000 and is written with an exponent instead. The integer length stays 15 as long as the
    // unit needs no conversion.
    EXPECT_EQ(show(CLitUnit::LIT_UNIT_MILLIMETER), "1234.560000 1.18e-07 0.000400 15 mm");
    // A change of the length unit reaches the height alone: 15 mm become 1.50 cm, with decimals
    // now, and the numbers without a unit stay as they were.
    EXPECT_EQ(show(CLitUnit::LIT_UNIT_CENTIMETER), "1234.560000 1.18e-07 0.000400 1.50 cm");
}

TEST_F(LitKBOMManagerTest, the_table_leaves_out_properties_that_the_document_lacks) {
    Add("Tank", "a");
    TakeInEverything(*m_core);
    CLitColumnTreeList::List columns;
    for (const QString& key : {LIT_BOM_ID.toString(), QStringLiteral("Meta.Missing")})
        columns.AddUnique(
            LitMake<CLitColumnTreePropPropertySet>(LitMake<CLitColumnTreePropSet>(key)));
    m_bom.SetColumnList(columns);
    // The column that no part can fill is missing from the header and from the row, so no empty
    // cell remains.
    EXPECT_EQ(Table(m_bom, true), "BOM ID;a");
}

TEST_F(LitKBOMManagerTest, lines_are_sorted_by_date) {
    for (const auto& [name, day] : {std::pair("a", QDate(2026, 12, 1)),
                                    {"b", QDate(2025, 1, 15)},
                                    {"c", QDate(2025, 6, 9)}}) {
        const auto due = LitMake<CLitProp<QDateTime>>(u"Meta.Due");
        due->SetValue(day.startOfDay());
        Add(name, name)->AddMetaProperty(due);
    }
    Add("d", "d");
    TakeInEverything(*m_core);
    m_bom.SetSort("Meta.Due", true);
    QStringList names;
    for (const LitRef<CLitBOMItem>& item : m_bom.GetSortedItems())
        names << m_bom.GetItemDescription(item.get());
    // The part without a date comes first, then January and June 2025, then December 2026, so the
    // year counts before the month.
    EXPECT_EQ(names.join(u' ').toStdString(), "d b c a");
}

TEST_F(LitKBOMManagerTest, lines_are_sorted_by_numbers_below_zero_and_by_names_with_a_hyphen) {
    for (const auto& [name, depth] : {std::pair("-10", -10.f), {"-2", -2.5f}, {"-3", 0.f}}) {
        const auto property = LitMake<CLitPropNumerical<float>>(u"Meta.Depth");
        property->SetValue(depth);
        Add(name, name)->AddMetaProperty(property);
    }
    // Shows that a missing value is not taken for zero: it sorts ahead of -10, while the real 0 of
    // the part called -3 comes last.
    Add("-4", "-4"); // has no depth
    TakeInEverything(*m_core);
    const auto sortBy = [this](const QString& key) {
        m_bom.SetSort(key, true);
        QStringList names;
        for (const LitRef<CLitBOMItem>& item : m_bom.GetSortedItems())
            names << m_bom.GetItemDescription(item.get());
        return names.join(u' ').toStdString();
    };
    // In a name the hyphen is no minus sign, so the digits behind it decide: 2, 3, 4, 10. Read as
    // negative numbers the names would come in the reverse order.
    EXPECT_EQ(sortBy(LIT_BOM_DESCRIPTION.toString()), "-2 -3 -4 -10");
    // Here the values do count as negative: -10, then -2.5, then 0.
    EXPECT_EQ(sortBy("Meta.Depth"), "-4 -10 -2 -3");
}

TEST_F(LitKBOMManagerTest, quantities_and_the_table_follow_the_document) {
    m_core->GetKeyframer()->SetAutoKey(false);
    const auto first = Add("A", "x"), second = Add("B", "x"), third = Add("C", "x");
    TakeInEverything(*m_core);
    const auto remove = [&] {
        const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
        command->RemoveActor(second.get());
        m_commands.PushCommand(command);
    };
    // Hangs the first part below the third. The quantity stays the same, but the table depends on
    // the order of the tree, since a line is named after its first part.
    const auto move = [&] {
        LitValue<CLitSelection> selection;
        selection->Add(first.get());
        const auto command = LitMake<CLitKCmdChangeAssy>(m_core.get());
        command->MoveActors(*selection, third.get());
        m_commands.PushCommand(command);
    };
    // The new scale is derived from the present one so that each call really changes it: the third
    // part goes from 1 to 2 in one step and from 2 to 3 in a later one.
    const auto stretch = [&](CLitActor& part) {
        Change<CLitPropNumerical<float>>(part, u"Scale.X", 1 + part.GetWorldFrame().GetXAxis().x);
    };
    // As views are shown for a picture.
    const auto setUnannounced = [&](int mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(m_core->GetViewportManager());
        command->SetActorVisibility(second.get(), mode);
        // Applied directly, without the command manager and without telling observers. Undo
        // therefore knows nothing of it, and the revision stays, but a quantity asked for
        // afterwards must still be right.
        command->SetNotifying(false);
        command->Apply();
    };
    // Each step starts from the state that the one before has left, so their order matters. With
    // the filter on, hiding the first part leaves 2 of 3, hiding the third leaves 1, and hiding
    // the second unannounced leaves 0. The undo step takes back the deletion directly before it.
    const struct {
        const char* m_what;
        std::function<void()> m_step;
        int m_nQuantity;
        // Tells whether the revision has to move. Colour, hiding without the filter, a repeated
        // sort order and a scale while no volume is listed change nothing that the table shows;
        // once volumes are a column, the same scaling does.
        bool m_bTableChanges;
    } steps[] = {
        {"colour",
         [&] {
             Change<CLitPropColor>(*first, u"Actor.Color", {1, 2, 3});
         },
         3, false},
        {"name", [&] { Change<CLitPropString>(*first, u"Actor.Name", "D"); }, 3, true},
        {"hide", [&] { Hide(*first); }, 3, false},
        {"visible only", [&] { m_bom.ToggleFilterFlag(LIT_BOM_VISIBLE_ONLY); }, 2, true},
        {"hide another", [&] { Hide(*third); }, 1, true},
        {"hide unannounced", [&] { setUnannounced(LIT_MODE_HIDDEN); }, 0, false},
        {"show unannounced", [&] { setUnannounced(LIT_MODE_SHOWN); }, 1, false},
        {"all again", [&] { m_bom.ToggleFilterFlag(LIT_BOM_VISIBLE_ONLY); }, 3, true},
        {"delete", remove, 2, true},
        {"undo", [&] { m_commands.Undo(); }, 3, true},
        {"other id", [&] { Change<CLitPropString>(*second, LIT_BOM_ID, "y"); }, 2, true},
        {"move in the tree", move, 2, true},
        {"same sort", [&] { m_bom.SetSort(LIT_BOM_DESCRIPTION.toString(), true); }, 2, false},
        {"scale unlisted", [&] { stretch(*third); }, 2, false},
        {"list volumes",
         [&] {
             CLitColumnTreeList::List columns;
             columns.AddUnique(LitMake<CLitColumnTreePropPropertySet>(
                 LitMake<CLitColumnTreePropSet>(QStringLiteral("Actor.Prop.Volume"))));
             m_bom.SetColumnList(columns);
             m_bom.NotifyColumnsAndSort();
         },
         2, true},
        {"scale", [&] { stretch(*third); }, 2, true},
    };
    EXPECT_EQ(m_bom.GetQuantity("x"), 3);
    for (const auto& step : steps) {
        // Taken anew for each step, so that a change is put down to the step that caused it.
        const std::uint32_t revision = m_bom.GetTableRevision();
        step.m_step();
        EXPECT_EQ(m_bom.GetQuantity("x"), step.m_nQuantity) << step.m_what;
        EXPECT_EQ(m_bom.GetTableRevision() != revision, step.m_bTableChanges) << step.m_what;
    }
}

TEST_F(LitKBOMManagerTest, a_numbered_unit_is_hidden_with_its_parts_though_its_lamps_shine) {
    const auto unit = LitMake<CLitKAssyGroup>(m_core.get());
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(unit.get());
    // The unit has a number of its own, so it forms the line u besides the line x of the part
    // inside it.
    Change<CLitPropString>(*unit, LIT_BOM_ID, "u");
    const auto part = Add("A", "x");
    const auto lamp = LitMake<CLitLight>(m_core.get());
    unit->AddChild(part.get());
    unit->AddChild(lamp.get());
    TakeInEverything(*m_core);
    m_bom.ToggleFilterFlag(LIT_BOM_VISIBLE_ONLY);
    EXPECT_EQ(m_bom.GetQuantity("u"), 1);
    // The unit itself is not touched. It drops out of the count because its solid is hidden, and
    // the lamp that stays visible must not hold it in the table.
    Hide(*part);
    EXPECT_TRUE(lamp->IsVisible());
    EXPECT_EQ(m_bom.GetQuantity("u"), 0);
    m_commands.Undo();
    EXPECT_EQ(m_bom.GetQuantity("u"), 1);
}

TEST_F(LitKBOMManagerTest, the_panes_follow_a_playback_that_ends_by_itself) {
    const auto part = Add("A", "x");
    TakeInEverything(*m_core);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    const auto keys = LitMake<CLitKeyMap>();
    // The alpha value is 200 at the start and 60 at both 5 and 60, so it reads 60 wherever between
    // those two times the playback ends.
    for (const auto& [time, alpha] : {std::pair(0, 200), {5, 60}, {60, 60}}) {
        const auto value = LitMake<CLitPropUChar>(id);
        value->SetValue(std::uint8_t(alpha));
        keys->AddKeyValue(time, value);
    }
    const auto track = LitMake<CLitTrack>(part->FindModifier(id, true));
    track->SetKeyMap(keys);
    keyframer.AddTrack(track);
    keyframer.AddMarker(LitMake<CLitMarker>(5, QStringLiteral("M")));
    keyframer.ReapplyTime();

    CLitPropertyManager& properties = *m_core->GetPropertyManager();
    LitValue<CLitSelection> selection;
    selection->Add(part.get());
    // Called by hand in place of a real selection, so that the list of shown properties is filled
    // from the part.
    properties.OnSelectionChanged(nullptr, &*selection);
    const auto shown = [&] {
        return int(properties.GetShownProperties().Find<CLitPropUChar>(id)->GetValue());
    };
    // The second round has the part hidden: the panes must follow even when there is nothing to
    // see in the scene.
    for (const int visibility : {LIT_MODE_SHOWN, LIT_MODE_HIDDEN}) {
        part->SetVisibilityMode(visibility);
        // Sets the shown value back to 200. Without this the second round would begin with 60 and
        // pass even if the playback updated nothing.
        keyframer.GoToStart();
        EXPECT_EQ(shown(), 200) << visibility;
        // The revision is read after the jump to the start, so the difference below belongs to the
        // playback.
        const std::uint32_t revision = m_bom.GetTableRevision();
        keyframer.Play(true);
        EXPECT_EQ(shown(), 60) << visibility;
        EXPECT_NE(m_bom.GetTableRevision(), revision) << visibility;
    }
}

TEST_F(LitKBOMManagerTest, renaming_a_line_is_undone_and_redone) {
    Add("Bolt", "1");
    EXPECT_TRUE(m_bom.RenameItem("1", "Screw"));
    // Giving a line the name it already has reports false and adds no command. Otherwise the
    // single Undo below would take back this call and leave Screw in the table.
    EXPECT_FALSE(m_bom.RenameItem("1", "Screw"));
    EXPECT_EQ(Table(m_bom), "Screw,1,1");
    m_commands.Undo();
    EXPECT_EQ(Table(m_bom), "Bolt,1,1");
    m_commands.Redo();
    EXPECT_EQ(Table(m_bom), "Screw,1,1");
}

TEST_F(LitKBOMManagerTest, a_line_keeps_its_name_for_parts_that_are_not_loaded) {
    const auto part = Add("Plate", "5");
    TakeInEverything(*m_core);
    m_bom.RenameItem("5", "Cover");
    const auto branch = LitMake<CLitKAssyGroup>(m_core.get());
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(branch.get());
    // Refers to a document that is not loaded, so parts with the number 5 may still turn up from
    // there.
    branch->SetInstance("other.vrk", "/other.vrk", true, false);
    ASSERT_TRUE(m_bom.AwaitsParts());

    const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
    // Puts the change into the map without pushing it, so that the caller makes one command of it.
    m_bom.RenumberLine(*part, "7", command->GetMap());
    m_commands.PushCommand(command);
    EXPECT_EQ(Table(m_bom), "Cover,7,1");
    EXPECT_EQ(m_bom.GetBOMInfo().GetGroup("5").m_name, "Cover");
}

TEST_F(LitKBOMManagerTest, names_columns_and_order_survive_saving) {
    // Automatic keying is on while the line is renamed, and the name has to reach the file in this
    // mode too.
    m_core->GetKeyframer()->SetAutoKey(true);
    Add("Bolt", "1");
    Add("Nut", "2");
    TakeInEverything(*m_core);
    // The angle brackets have a meaning in XML, so the name comes back whole only if it is
    // escaped.
    m_bom.RenameItem("1", "Screw <M6>");
    m_bom.FindColumn(LIT_BOM_ID)->SetLabel("Item");
    // Descending by number puts Nut on 2 before the screw on 1, the opposite of the order by
    // description, so the result shows that the sort order was read.
    m_bom.SetSort(LIT_BOM_ID.toString(), false);

    const QTemporaryDir folder;
    const QString path = folder.filePath("a.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    EXPECT_EQ(Table(*OpenDocument(path)->GetBOMManager(), true),
              "Description,Item,Qty;Nut,2,1;Screw <M6>,1,1");
}

TEST_F(LitKBOMManagerTest, a_name_follows_parts_that_are_renumbered_before_and_after_saving) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("saved.vrkXml");
    for (const char* const name : {"Cover", "Fan", "Ring"})
        Add(name, "1");
    Add("Bolt", "2");
    TakeInEverything(*m_core);
    m_bom.RenameItem("1", "Kit");
    Renumber(*m_core, "Cover", "3");
    // Cover leaves alone and goes by its own name; Kit stays with the two parts that remain on the
    // line.
    EXPECT_EQ(Table(m_bom), "Bolt,2,1;Cover,3,1;Kit,1,2");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    // The file is opened afresh for each round, so the second does not see the changes of the
    // first.
    for (const bool isJoined : {false, true}) {
        const LitRef<CLitVornic> core = Open(path);
        if (isJoined) Renumber(*core, "Bolt", "3");
        Renumber(*core, "Fan", "3");
        Renumber(*core, "Ring", "3");
        // With a part that was never there, it is another line.
        EXPECT_EQ(Table(*core->GetBOMManager()), isJoined ? "Cover,3,4" : "Bolt,2,1;Kit,3,3");
        core->GetCommandManager()->Undo();
        EXPECT_EQ(Table(*core->GetBOMManager()),
                  isJoined ? "Cover,3,3;Kit,1,1" : "Bolt,2,1;Cover,3,2;Kit,1,1");
    }
    // Or that are saved without a number.
    m_bom.RenameItem("2", "Pin");
    Renumber(*m_core, "Bolt", "");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> core = Open(path);
    // The bolt was on no line when it was saved, so the name Pin has to be stored for the part and
    // not just for a number.
    Renumber(*core, "Bolt", "4");
    EXPECT_EQ(Table(*core->GetBOMManager()), "Cover,3,1;Kit,1,2;Pin,4,1");
}

TEST_F(LitKBOMManagerTest, names_follow_their_parts_through_lines_that_are_taken) {
    for (const auto& [name, line] : {std::pair("Housing", "5"), {"Cover", "7"}, {"Seal", "8"}})
        Add(name, line);
    TakeInEverything(*m_core);
    m_bom.RenameItem("5", "Pump");
    m_bom.RenameItem("7", "Lid");
    const struct {
        const char* m_part;
        const char* m_line;
        const char* m_table;
    } steps[] = {
        // By mistake
        {"Housing", "7", "Lid,7,2;Seal,8,1"},
        {"Housing", "6", "Lid,7,1;Pump,6,1;Seal,8,1"},
        // Each line makes room for the one before
        {"Housing", "7", "Lid,7,2;Seal,8,1"},
        {"Cover", "8", "Cover,8,2;Pump,7,1"},
        {"Seal", "9", "Lid,8,1;Pump,7,1;Seal,9,1"},
        // One without a name
        {"Seal", "8", "Lid,8,2;Pump,7,1"},
        {"Cover", "9", "Lid,9,1;Pump,7,1;Seal,8,1"},
        // Whole lines, with a part that has come to them
        {"Housing", "9", "Lid,9,2;Seal,8,1"},
        {"Housing,Cover", "6", "Lid,6,2;Seal,8,1"},
        {"Housing", "8", "Housing,8,2;Lid,6,1"},
        {"Housing,Seal", "5", "Housing,5,2;Lid,6,1"},
        {"Housing", "7", "Lid,6,1;Pump,7,1;Seal,5,1"},
    };
    for (const auto& [part, line, table] : steps) {
        Renumber(*m_core, part, line);
        EXPECT_EQ(Table(m_bom), table) << part << " to " << line;
    }
}

TEST_F(LitKBOMManagerTest, parts_have_their_names_again_after_a_move_in_the_tree) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetName("Kit");
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
    for (const auto& [name, line] : {std::pair("Bolt", "3"), {"Gasket", "5"}, {"Ring", "6"}})
        Add(name, line);
    TakeInEverything(*m_core);
    m_core->GetViewportManager()->AddViewport(LitMake<CLitViewport>().get());
    m_bom.RenameItem("5", "Seal");
    m_bom.RenameItem("6", "Washer");
    // Ring loses its number before it gets a new one, whereas Gasket goes directly from 5 to 3.
    // Both ways must keep the name for later.
    Renumber(*m_core, "Ring", "");
    Renumber(*m_core, "Gasket,Ring", "3");
    const LitRef<CLitView> view(m_core->GetViewportManager()->CaptureView().get());
    m_core->GetViewportManager()->GetViews().AddUnique(view);

    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    // P2 and P3 are Gasket and Ring, which were added second and third.
    for (const QStringView part : {u"P2", u"P3"})
        move->SetParent(m_core->GetSceneManager()->GetAssyRoot()->FindByName(part), group.get());
    m_commands.PushCommand(move);
    const QTemporaryDir folder;
    const QString path = folder.filePath("saved.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    const auto expectNames = [](CLitVornic& core, const char* when) {
        SCOPED_TRACE(when);
        Renumber(core, "Gasket", "5");
        Renumber(core, "Ring", "6");
        ExpectEverywhere(core, "Bolt,3,1;Seal,5,1;Washer,6,1");
        core.GetCommandManager()->Undo();
        core.GetCommandManager()->Undo();
    };
    expectNames(*m_core, "moved");
    expectNames(*Open(path), "saved");
    m_commands.Undo();
    expectNames(*m_core, "undone");
}

TEST_F(LitKBOMManagerTest, a_part_without_a_number_leaves_the_name_of_a_line_that_it_was_on) {
    Add("Cover", "7");
    Add("Housing", "");
    TakeInEverything(*m_core);
    m_bom.RenameItem("7", "Lid");
    for (const auto& [part, line] :
         {std::pair("Housing", "7"), {"Housing", "9"}, {"Cover", ""}, {"Housing", "11"}})
        Renumber(*m_core, part, line);
    EXPECT_EQ(Table(m_bom), "Housing,11,1");
}

TEST_F(LitKBOMManagerTest, a_line_keeps_its_name_when_the_parts_that_had_it_first_are_deleted) {
    const auto cover = Add("Cover", "7");
    Add("Fan", "");
    Add("Ring", "");
    TakeInEverything(*m_core);
    m_bom.RenameItem("7", "Kit");
    // Both join under the name Kit, which was given when Cover alone was on the line.
    Renumber(*m_core, "Fan,Ring", "7");
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    command->RemoveActor(cover.get());
    m_commands.PushCommand(command);
    for (const char* const line : {"9", "3"}) {
        Renumber(*m_core, "Fan,Ring", line);
        EXPECT_EQ(Table(m_bom), QString("Kit,%1,2").arg(line).toStdString());
    }
}

TEST_F(LitKBOMManagerTest, equal_parts_keep_the_name_of_their_line_when_the_first_leaves_it) {
    for (const char* const line : {"7", "2", "3"})
        Add("Screw", line);
    TakeInEverything(*m_core);
    m_bom.RenameItem("7", "M5 x 20");
    // The three display names are equal, so the parts are addressed by their internal names.
    for (const char* const part : {"P2", "P3"})
        Renumber(*m_core, part, "7");
    // P2 and P3 came to the line after it was named, but they equal P1, so the name fits those
    // that stay as well as the one that leaves.
    Renumber(*m_core, "P1", "8");
    EXPECT_EQ(Table(m_bom), "M5 x 20,7,2;M5 x 20,8,1");
}

TEST_F(LitKBOMManagerTest, equal_parts_are_known_by_their_geometry_where_their_names_are_numbered) {
    for (const char* const name : {"Screw", "Screw-1", "Screw_2", "Lid 1", "Lid 2"}) {
        const LitRef<CLitActorMesh> part = Add(name, QString(name).startsWith("Lid") ? "2" : "7");
        auto& record = dynamic_cast<CLitUserData&>(*part->GetGeode()->getUserData());
        // The three screws share one identifier although their display names differ; each lid has
        // its own. The names alone would look equally numbered in both cases.
        record.m_strIdent = name[0] == 'S' ? "Screw" : name;
    }
    TakeInEverything(*m_core);
    m_bom.RenameItem("7", "M5 x 20");
    m_bom.RenameItem("2", "Lids");
    Renumber(*m_core, "Screw-1", "8");
    Renumber(*m_core, "Lid 2", "3");
    EXPECT_EQ(Table(m_bom), "Lid 2,3,1;Lids,2,1;M5 x 20,7,2;M5 x 20,8,1");
}

TEST_F(LitKBOMManagerTest, a_part_that_was_taken_out_of_a_line_keeps_its_own_name) {
    for (const char* const name : {"Cover", "Fan", "Ring"})
        Add(name, "1");
    TakeInEverything(*m_core);
    m_bom.RenameItem("1", "Kit");
    // Cover leaves first and loses the name Kit. Fan and Ring follow one at a time, and when both
    // have arrived the line is Kit again.
    for (const auto& [part, line] : {std::pair("Cover", "2"), {"Fan", "4"}, {"Ring", "4"}})
        Renumber(*m_core, part, line);
    EXPECT_EQ(Table(m_bom), "Cover,2,1;Kit,4,2");
    Renumber(*m_core, "Cover", "3");
    EXPECT_EQ(Table(m_bom), "Cover,3,1;Kit,4,2");
    m_bom.RenameItem("4", "Set");
    // Cover goes back to a number it had before. It must show neither the old name Kit nor the new
    // one, Set, which belongs to the line it left.
    Renumber(*m_core, "Cover", "2");
    EXPECT_EQ(Table(m_bom), "Cover,2,1;Set,4,2");
}

TEST_F(LitKBOMManagerTest, lines_keep_the_names_that_the_documents_of_their_parts_give_them) {
    Add("Bolt", "1");
    Add("Nut", "2");
    TakeInEverything(*m_core);
    m_bom.RenameItem("1", "Screw");
    m_bom.RenameItem("2", "Hexagon nut");
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    // The view keeps a record of the names as well, so both sources travel with the inner document
    // into the others.
    view->CaptureBOMInfo(m_bom.GetBOMInfo());
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    const QTemporaryDir folder;
    const auto at = [&folder](const char* name) { return folder.filePath(name); };
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, at("inner.vrkXml"), {}));
    const QByteArray own = R"(<CLitAssyGroup Ident="own"><Neutral><Actor.BomId Value="2"/>)"
                           R"(<Actor.Name Value="Own"/></Neutral></CLitAssyGroup>)";
    WriteDocument(at("merged.vrkXml"), own);
    WriteDocument(at("around.vrkXml"),
                  own + R"(<CLitAssyGroup Ident="a" IsInstanceOf="inner.vrkXml"/>)");

    for (const char* const name : {"merged.vrkXml", "around.vrkXml"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> core = Open(at(name));
        // One document gets the inner one merged in by opening it, the other refers to it as an
        // instance. The expectations are the same for both.
        if (QString(name) == "merged.vrkXml") {
            core->GetIOManager()->OpenModel(at("inner.vrkXml"));
            core->GetSceneManager()->UpdateScene();
        }
        CLitKBOMManager& bom = *core->GetBOMManager();
        // The document's own parts come first.
        const std::string table = "Own,2,2;Screw,1,1";
        EXPECT_EQ(Table(bom), table);
        CLitViewportManager& viewports = *core->GetViewportManager();
        ASSERT_TRUE(viewports.GetFirstUserView());
        viewports.ApplyView(viewports.GetFirstUserView());
        EXPECT_EQ(Table(bom), table) << "in a view of the other document";
        // This one knows none of the names.
        const auto ownView = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
        ownView->CaptureBOMInfo(bom.GetBOMInfo());
        viewports.GetViews().AddUnique(ownView);
        // An empty name removes the given one and the part's own, Bolt, appears. The Undo below
        // restores Screw before the document is saved.
        EXPECT_TRUE(bom.RenameItem("1", ""));
        EXPECT_EQ(Table(bom), "Bolt,1,1;Own,2,2");
        core->GetCommandManager()->Undo();
        for (const char* const saved : {"saved.vrkXml", "saved.vrk"}) {
            SCOPED_TRACE(saved);
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, at(saved), {}));
            // Compares the table at rest, in the view that came with the inner document and in the
            // one added here, for both file formats.
            ExpectEverywhere(*Open(at(saved)), table);
        }
    }
}

TEST_F(LitKBOMManagerTest, a_renamed_line_of_an_inserted_product_keeps_its_description) {
    const QTemporaryDir folder;
    const auto at = [&folder](const char* name) { return folder.filePath(name); };
    Add("Bolt", "1");
    TakeInEverything(*m_core);
    CLitBOMInfo& info = m_bom.GetBOMInfo();
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
    // Sets description and name together by way of a changed value of the info object, as
    // RenameItem takes a name alone.
    command->GetMap().SetProperty(&info, info.MakeChangedValue({{"1", {"Zinc-plated", "Screw"}}}));
    m_core->GetCommandManager()->PushCommand(command);
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, at("inner.vrkXml"), {}));

    WriteDocument(at("outer.vrkXml"), R"(<CLitAssyGroup Ident="own"/>)");
    const LitRef<CLitVornic> core = Open(at("outer.vrkXml"));
    core->GetIOManager()->OpenModel(at("inner.vrkXml"));
    core->GetSceneManager()->UpdateScene();
    // The description comes from the inserted document. The new name must be stored together with
    // it, or Zinc-plated would be lost when the outer document is saved.
    EXPECT_TRUE(core->GetBOMManager()->RenameItem("1", "Hexagon screw"));
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, at("saved.vrkXml"), {}));
    EXPECT_EQ(Open(at("saved.vrkXml"))->GetBOMManager()->GetBOMInfo().GetGroup("1"),
              (CLitBOMInfo::Group{"Zinc-plated", "Hexagon screw"}));
}

TEST_F(LitKBOMManagerTest, a_name_that_was_removed_stays_away_in_views_that_lack_other_lines) {
    const QTemporaryDir folder;
    const auto at = [&folder](const char* name) { return folder.filePath(name); };
    const LitRef<CLitActorMesh> part = Add("Bolt", "1");
    TakeInEverything(*m_core);
    m_bom.RenameItem("1", "Screw");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, at("inner.vrkXml"), {}));
    Change<CLitPropString>(*part, LIT_BOM_ID, "7");
    m_bom.RenameItem("7", "Pin");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, at("other.vrkXml"), {}));
    WriteDocument(at("around.vrkXml"), R"(<CLitAssyGroup Ident="a" IsInstanceOf="inner.vrkXml"/>)");

    const LitRef<CLitVornic> core = Open(at("around.vrkXml"));
    EXPECT_TRUE(core->GetBOMManager()->RenameItem("1", ""));
    const LitRef<CLitView> view(core->GetViewportManager()->CaptureView().get());
    core->GetViewportManager()->GetViews().AddUnique(view);
    core->GetIOManager()->OpenModel(at("other.vrkXml"));
    core->GetSceneManager()->UpdateScene();
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, at("saved.vrkXml"), {}));
    ExpectEverywhere(*Open(at("saved.vrkXml")), "Bolt,1,1;Pin,7,1");
}

} // namespace
