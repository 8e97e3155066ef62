#include "engine/bom/LitKBOMManager.h"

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
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

class LitKBOMManagerTest : public testing::Test {
protected:
    LitRef<CLitActorMesh> Add(const QString& name, const QString& bomId) {
        const auto part = AddPart(*m_core, *m_core->GetSceneManager()->GetAssyRoot(),
                                  QStringLiteral("P%1").arg(++m_nParts), name, 0);
        const auto id = LitMake<CLitPropString>(LIT_BOM_ID);
        id->SetValue(bomId);
        part->SetBomId(id.get());
        part->AddNeutralProperty(id->GetID());
        return part;
    }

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

    /// Cells joined by commas, rows by semicolons.
    static std::string Table(const CLitKBOMManager& bom, bool withHeader = false) {
        QStringList rows;
        CLitListBOMCell cells;
        const auto append = [&] {
            QStringList texts;
            for (const CLitBOMCell& cell : std::exchange(cells, {}))
                texts << cell.m_Text;
            rows << texts.join(u',');
        };
        if (withHeader) {
            bom.FillHeaderCells(cells);
            append();
        }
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
            core.GetViewportManager()->ApplyView(view.get());
            EXPECT_EQ(Table(*core.GetBOMManager()), table) << "in a view";
        }
    }

    const LitRef<CLitVornic> m_core = MakeDocument();
    CLitKBOMManager& m_bom = *m_core->GetBOMManager();
    CLitCommandManager& m_commands = *m_core->GetCommandManager();
    int m_nParts = 0;
};

TEST_F(LitKBOMManagerTest, parts_of_one_id_form_a_line_named_after_the_first_in_the_tree) {
    Add("Part10", "a");
    for (int i = 0; i < 9; ++i)
        Add(QStringLiteral("Part2 copy %1").arg(i), "b");
    Add("Part3", "c");
    Add("Part3", "d");
    Add("Without id", "");
    EXPECT_EQ(Table(m_bom, true),
              "Description,BOM ID,Qty;Part2 copy 0,b,9;Part3,c,1;Part3,d,1;Part10,a,1");
    m_bom.SetSort(LIT_BOM_DESCRIPTION.toString(), false);
    EXPECT_EQ(Table(m_bom), "Part10,a,1;Part3,d,1;Part3,c,1;Part2 copy 0,b,9");
    m_bom.SetSort(LIT_BOM_QUANTITY.toString(), true);
    EXPECT_EQ(Table(m_bom), "Part10,a,1;Part3,c,1;Part3,d,1;Part2 copy 0,b,9");
    EXPECT_EQ(m_bom.GetSortedItems(false).size(), 5u);
    EXPECT_EQ(m_bom.GetQuantity(""), 0);
}

TEST_F(LitKBOMManagerTest, a_cell_shows_what_all_parts_of_the_line_agree_on) {
    const auto first = Add("Bolt M6-10", "a"), second = Add("Bolt M6-12", "a");
    TakeInEverything(*m_core);
    const auto cell = [this](const char* key, bool commonRoot) {
        return m_bom.GetCell(m_bom.GetSortedItems().front().get(), key, commonRoot);
    };
    EXPECT_EQ(cell("Actor.Name", true).m_Text, "Bolt M6-1");
    EXPECT_EQ(cell("Actor.Name", false).m_Text, "");
    EXPECT_EQ(cell("Meta.Missing", true).m_Text, "");

    const CLitColor red(255, 0, 0);
    Change<CLitPropColor>(*first, u"Actor.Color", red);
    EXPECT_FALSE(cell("Actor.Color", true).m_Color);
    Change<CLitPropColor>(*second, u"Actor.Color", red);
    EXPECT_TRUE(cell("Actor.Color", true).m_Color == red);

    Add("Bush", "a");
    EXPECT_EQ(cell("Actor.Name", true).m_Text, "B");
}

TEST_F(LitKBOMManagerTest, numbers_are_shown_in_the_units_of_the_document) {
    const auto part = Add("Tank", "a");
    const auto content = LitMake<CLitPropNumerical<float>>(u"Meta.Content");
    content->SetUnitType(CLitUnit::LIT_UNIT_VOLUME);
    content->SetValue(12500);
    const auto stock = LitMake<CLitPropNumerical<CLitULong>>(u"Meta.Stock");
    stock->SetValue(12);
    part->AddMetaProperty(content);
    part->AddMetaProperty(stock);
    TakeInEverything(*m_core);
    const auto cell = [this](const char* key) {
        return m_bom.GetCell(m_bom.GetSortedItems().front().get(), key, false).m_Text;
    };
    EXPECT_EQ(cell("Meta.Content"), "12.50 cm³");
    EXPECT_EQ(cell("Meta.Stock"), "12");

    CLitKUnitManager& units = *m_core->GetUnitManager();
    CLitUnit unit = units.GetVolumeUnit();
    unit.m_nRange = CLitUnit::LIT_UNIT_MILLIMETER;
    units.SetVolumeUnit(unit);
    const std::uint32_t revision = m_bom.GetTableRevision();
    units.Send(&CLitIObsUnit::OnUnitChanged, &units, &unit);
    EXPECT_NE(m_bom.GetTableRevision(), revision);
    EXPECT_EQ(cell("Meta.Content"), "12500.00 mm³");
}

TEST_F(LitKBOMManagerTest, user_numbers_read_as_they_were_entered) {
    const auto part = Add("Tank", "a");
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
    EXPECT_EQ(show(CLitUnit::LIT_UNIT_MILLIMETER), "1234.560000 1.18e-07 0.000400 15 mm");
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
    EXPECT_EQ(names.join(u' ').toStdString(), "d b c a");
}

TEST_F(LitKBOMManagerTest, lines_are_sorted_by_numbers_below_zero_and_by_names_with_a_hyphen) {
    for (const auto& [name, depth] : {std::pair("-10", -10.f), {"-2", -2.5f}, {"-3", 0.f}}) {
        const auto property = LitMake<CLitPropNumerical<float>>(u"Meta.Depth");
        property->SetValue(depth);
        Add(name, name)->AddMetaProperty(property);
    }
    Add("-4", "-4"); // has no depth
    TakeInEverything(*m_core);
    const auto sortBy = [this](const QString& key) {
        m_bom.SetSort(key, true);
        QStringList names;
        for (const LitRef<CLitBOMItem>& item : m_bom.GetSortedItems())
            names << m_bom.GetItemDescription(item.get());
        return names.join(u' ').toStdString();
    };
    EXPECT_EQ(sortBy(LIT_BOM_DESCRIPTION.toString()), "-2 -3 -4 -10");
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
    const auto move = [&] {
        LitValue<CLitSelection> selection;
        selection->Add(first.get());
        const auto command = LitMake<CLitKCmdChangeAssy>(m_core.get());
        command->MoveActors(*selection, third.get());
        m_commands.PushCommand(command);
    };
    // As views are shown for a picture.
    const auto setUnannounced = [&](int mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(m_core->GetViewportManager());
        command->SetActorVisibility(second.get(), mode);
        command->SetNotifying(false);
        command->Apply();
    };
    const struct {
        const char* m_what;
        std::function<void()> m_step;
        int m_nQuantity;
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
    };
    EXPECT_EQ(m_bom.GetQuantity("x"), 3);
    for (const auto& step : steps) {
        const std::uint32_t revision = m_bom.GetTableRevision();
        step.m_step();
        EXPECT_EQ(m_bom.GetQuantity("x"), step.m_nQuantity) << step.m_what;
        EXPECT_EQ(m_bom.GetTableRevision() != revision, step.m_bTableChanges) << step.m_what;
    }
}

TEST_F(LitKBOMManagerTest, the_panes_follow_a_playback_that_ends_by_itself) {
    const auto part = Add("A", "x");
    TakeInEverything(*m_core);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    const auto keys = LitMake<CLitKeyMap>();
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
    properties.OnSelectionChanged(nullptr, &*selection);
    const auto shown = [&] {
        return int(properties.GetShownProperties().Find<CLitPropUChar>(id)->GetValue());
    };
    for (const int visibility : {LIT_MODE_SHOWN, LIT_MODE_HIDDEN}) {
        part->SetVisibilityMode(visibility);
        keyframer.GoToStart();
        EXPECT_EQ(shown(), 200) << visibility;
        const std::uint32_t revision = m_bom.GetTableRevision();
        keyframer.Play(true);
        EXPECT_EQ(shown(), 60) << visibility;
        EXPECT_NE(m_bom.GetTableRevision(), revision) << visibility;
    }
}

TEST_F(LitKBOMManagerTest, renaming_a_line_is_undone_and_redone) {
    Add("Bolt", "1");
    EXPECT_TRUE(m_bom.RenameItem("1", "Screw"));
    EXPECT_FALSE(m_bom.RenameItem("1", "Screw"));
    EXPECT_EQ(Table(m_bom), "Screw,1,1");
    m_commands.Undo();
    EXPECT_EQ(Table(m_bom), "Bolt,1,1");
    m_commands.Redo();
    EXPECT_EQ(Table(m_bom), "Screw,1,1");
}

TEST_F(LitKBOMManagerTest, names_columns_and_order_survive_saving) {
    m_core->GetKeyframer()->SetAutoKey(true);
    Add("Bolt", "1");
    Add("Nut", "2");
    TakeInEverything(*m_core);
    m_bom.RenameItem("1", "Screw <M6>");
    m_bom.FindColumn(LIT_BOM_ID)->SetLabel("Item");
    m_bom.SetSort(LIT_BOM_ID.toString(), false);

    const QTemporaryDir folder;
    const QString path = folder.filePath("a.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    EXPECT_EQ(Table(*OpenDocument(path)->GetBOMManager(), true),
              "Description,Item,Qty;Nut,2,1;Screw <M6>,1,1");
}

TEST_F(LitKBOMManagerTest, lines_keep_the_names_that_the_documents_of_their_parts_give_them) {
    Add("Bolt", "1");
    Add("Nut", "2");
    TakeInEverything(*m_core);
    m_bom.RenameItem("1", "Screw");
    m_bom.RenameItem("2", "Hexagon nut");
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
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
        EXPECT_TRUE(bom.RenameItem("1", ""));
        EXPECT_EQ(Table(bom), "Bolt,1,1;Own,2,2");
        core->GetCommandManager()->Undo();
        for (const char* const saved : {"saved.vrkXml", "saved.vrk"}) {
            SCOPED_TRACE(saved);
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, at(saved), {}));
            ExpectEverywhere(*Open(at(saved)), table);
        }
    }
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
