/*
 * Checks a parts table on the sheet against the BOM manager behind it, from sorting and callouts
 * to docking, hovering, picking, saving and vector output. SetUp makes three meshes with ids and
 * has the manager sort them; a test then shows the table through an undoable command, renders with
 * Look and reads the rows. After a change to the BOM, the order or the table's position, another
 * Look comes before the row rectangles are used. A reopen puts a new document into m_core, so the
 * table and its manager are fetched from there at each use.
 */
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/callouts/LitSceneDepth.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "engine/render/gl/LitRC.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/vectorize/export/LitVectorizeManager.h"
#include "engine/vectorize/write/LitVectoWriter.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "tests/engine/paper/WidgetFixture.h"

#include <QDir>
#include <QTemporaryDir>

#include <algorithm>
#include <set>

namespace {

/// Three plates in a row above the table, with the BOM ids 1, 2 and 10.
class SheetBomTable : public WidgetFixture {
protected:
    // Cover lands at x = -1 with id 2, Axle at 0 with id 10 and Bolt at 1 with id 1, so m_parts
    // holds the ids in the order 2, 10, 1. That is sorted neither way, and the 10 tells sorting by
    // number (1 2 10) from sorting as text (1 10 2). The manager is notified after the last id is
    // set.
    void SetUp() override {
        WidgetFixture::SetUp();
        float x = -1;
        for (const auto& [name, id] : {std::pair{"Cover", "2"}, {"Axle", "10"}, {"Bolt", "1"}}) {
            m_parts.push_back(AddMesh(name, x++, 0.4f));
            Set<CLitPropString>(*m_parts.back(), u"Actor.BomId", QString(id));
        }
        Bom().NotifyColumnsAndSort();
    }

    CLitKBOMManager& Bom() { return *m_core->GetBOMManager(); }
    CLitVectorImageBOM& Table() { return *Bom().GetBOMImage(); }
    // Goes through the command history, so one Undo takes it back, and renders at once so that
    // RowPixel finds the new rows.
    void SetVisibility(CLitActor& actor, LitVisibilityMode mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->SetActorVisibility(&actor, mode);
        m_core->GetCommandManager()->PushCommand(command);
        Look();
    }
    QString ShownIds() {
        Look();
        QStringList ids;
        for (const auto& row : Table().GetRows())
            ids << row.m_bomId;
        return ids.join(u' ');
    }
    // The centre of the row in millimetres, times 2 pixels each. It doesn't render by itself, and
    // at() throws if the table has no such row.
    QPoint RowPixel(std::size_t row) {
        return (Table().GetRows().at(row).m_rect.center() * 2).toPoint();
    }
    qsizetype CountFiles() { return QDir(m_core->GetWorkFolder()).entryList({"BOM_*.svg"}).size(); }

    std::vector<LitRef<CLitActorMesh>> m_parts;
};

TEST_F(SheetBomTable, FollowsTheBomAndKeepsOneFile) {
    const QImage plain = Look();
    EXPECT_EQ(ShownIds(), "");
    SetVisibility(Table(), LIT_MODE_SHOWN);
    Bom().SetSort("Actor.BomId", true);
    EXPECT_EQ(ShownIds(), "1 2 10");
    EXPECT_NE(Look().pixel(RowPixel(1)), plain.pixel(RowPixel(1)));
    Bom().SetSort("Actor.BomId", false);
    EXPECT_EQ(ShownIds(), "10 2 1");
    // Cover has id 2, so its line goes. The table has had several contents by now, yet a single
    // file may be left in the work folder.
    SetVisibility(*m_parts[0], LIT_MODE_HIDDEN);
    EXPECT_EQ(ShownIds(), "10 1");
    EXPECT_EQ(CountFiles(), 1);

    // The same table isn't written again.
    const QString file = Table().GetFilePath();
    Bom().InvalidateTable();
    Look();
    EXPECT_EQ(Table().GetFilePath(), file);

    // Takes back the two pushed commands: Cover is shown again, then the table is hidden. Sorting
    // must have left no step in the history, or the table would still be on the sheet.
    m_core->GetCommandManager()->Undo();
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(Look(), plain);
}

// One callout on Cover narrows the table to id 2, and moving its target to Axle must bring 10
// instead. The new target is a clone that is set as a property; the callout's present anchor isn't
// altered in place.
TEST_F(SheetBomTable, ListsWhatCalloutsPointAt) {
    SetVisibility(Table(), LIT_MODE_SHOWN);
    const auto callout = AddText<CLitCallout>("", m_parts[0].get(), {});
    EXPECT_EQ(ShownIds(), "2");
    const auto target =
        LitClone(static_cast<CLitAnchor3D&>(*callout->FindAnchor(LIT_ANCHOR_TARGET)));
    target->SetOwner(m_parts[1].get());
    Set<CLitPropAnchor>(*callout, u"Anchor.0", *target);
    EXPECT_EQ(ShownIds(), "10");
}

// Cover and Axle lose their ids and go into a unit each, and both units get id 7. The callout
// finds no id at Cover itself, so its line is that of the unit above. With the callout on Bolt the
// table reads 1 7, and the quantity is x2 because two units share the 7.
TEST_F(SheetBomTable, ACalloutThatShowsANameIsOnTheLineOfTheUnitAroundItsPart) {
    SetVisibility(Table(), LIT_MODE_SHOWN);
    Bom().SetSort("Actor.BomId", true);
    std::vector<LitRef<CLitKAssyGroup>> units;
    for (const int part : {0, 1}) {
        units.push_back(LitMake<CLitKAssyGroup>(m_core.get()));
        GetRoot().AddChild(units.back().get());
        units.back()->AddChild(m_parts[part].get());
        Set<CLitPropString>(*m_parts[part], LIT_BOM_ID, QString());
        Set<CLitPropString>(*units.back(), LIT_BOM_ID, QStringLiteral("7"));
    }
    const auto other = AddText<CLitCallout>("", m_parts[2].get(), {1, 0, 0});
    const auto callout = AddText<CLitCallout>("", m_parts[0].get(), {-1, 0, 0});
    for (const char* const shown : {"Actor.BomId", "Actor.Name"}) {
        SCOPED_TRACE(shown);
        Set<CLitPropString>(*callout, u"Text.LinkedPropertyName", QString(shown));
        EXPECT_EQ(ShownIds(), "1 7");
        EXPECT_EQ(callout->GetDrawText()->GetQuantityText(), "x2");
        GetSelections().OnMouseMove({.m_point = RowPixel(1)});
        EXPECT_EQ(GetSelections().GetBomRowObjects().size(), 3u) << "both units and the callout";
    }
    // There may be more of what is only a part of the unit.
    units[0]->AddChild(AddMesh("Pin", 0, 0.1f).get());
    // The loop has left the callout showing Actor.Name. With Pin in it the first unit holds more
    // than Cover, so the quantity has to go, while the line of the units stays.
    EXPECT_EQ(callout->GetDrawText()->GetQuantityText(), "");
    EXPECT_EQ(ShownIds(), "1 7");
}

TEST_F(SheetBomTable, KeepsItsLinesWhenTheLastCalloutLeavesThePicture) {
    SetVisibility(Table(), LIT_MODE_SHOWN);
    Bom().SetSort("Actor.BomId", true);
    for (const int part : {0, 1})
        Set<CLitPropEnum>(*AddText<CLitCallout>("", m_parts[part].get(), {float(part - 1), 0, 0}),
                          u"Text.CalloutAlignment", std::uint32_t(LIT_ALIGN_PERIMETRIC));
    // The callouts stand at Cover (x = -1) and Axle (x = 0); Bolt has none, so its id 1 isn't
    // listed. With the camera at 1.3 the callout of Cover is out of the picture and 10 remains. At
    // 20 both are out, and the table has the lines of both again instead of being empty.
    for (const auto& [x, ids] : {std::pair(0.0f, "2 10"), {1.3f, "10"}, {20.0f, "2 10"}}) {
        m_viewport->GetCamera()->SetFrame(At(x, 0, 10));
        m_viewport->GetCamera()->SetTargetPosition({x, 0, 0});
        EXPECT_EQ(ShownIds(), ids) << x;
    }
}

TEST_F(SheetBomTable, ShowsNewColorsAtOnceAndComesBackWithAllTheRest) {
    SetVisibility(Table(), LIT_MODE_SHOWN);
    const QRectF first = Table().GetRows().front().m_rect;
    // A point 0.4 mm to the left of and above the upper right corner of the first row, so it lies
    // in the line of titles just over it.
    const QPoint inTitle = ((first.topRight() + QPointF(-0.4, -0.4)) * 2).toPoint();
    Set<CLitPropColor>(Table(), u"Widget.BOM.LabelCellColor", CLitColor(255, 0, 0));
    EXPECT_LT(Look().pixelColor(inTitle).green(), 60);

    CLitUICommands commands(m_viewport.get(), m_core.get());
    GetSelections().Select(m_parts[0].get());
    commands.IsolateSelection(false);
    EXPECT_FALSE(Table().IsVisible());
    commands.ShowAll();
    EXPECT_TRUE(Table().IsVisible());
    // The table is visible before the loop, so the first inversion hides it and the second brings
    // it back.
    for (const bool isVisible : {false, true}) {
        commands.InvertVisibility(false);
        EXPECT_EQ(Table().IsVisible(), isVisible);
    }
}

TEST_F(SheetBomTable, ARowUnderThePointerLightsItsParts) {
    Bom().SetSort("Actor.BomId", true);
    SetVisibility(Table(), LIT_MODE_SHOWN);
    const QImage plain = Look();
    const auto hover = [&](const QPoint& pixel) {
        GetSelections().OnMouseMove({.m_point = pixel});
        return GetSelections().GetBomRowObjects();
    };
    using Groups = std::vector<CLitKAssyGroup*>;
    // Sorted upwards, row 0 stands for Bolt and row 1 for Cover. Hovering row 1 has to change
    // Cover at the left of the picture and the row itself, and leave Bolt at the right and row 0
    // as they are in plain.
    EXPECT_EQ(hover(RowPixel(0)), Groups{m_parts[2].get()});
    EXPECT_EQ(hover(RowPixel(1)), Groups{m_parts[0].get()});
    const QImage lit = Look();
    EXPECT_NE(lit.pixel(100, 120), plain.pixel(100, 120));
    EXPECT_EQ(lit.pixel(500, 120), plain.pixel(500, 120));
    EXPECT_NE(lit.pixel(RowPixel(1)), plain.pixel(RowPixel(1)));
    EXPECT_EQ(lit.pixel(RowPixel(0)), plain.pixel(RowPixel(0)));
    // Half of the colour: the text shows through.
    const QRectF row = Table().GetRows().at(1).m_rect;
    // Lies 0.4 mm inside the upper right corner of the row, on the ground of the cell. A red of
    // 200 there has to become 100, give or take 3, so the highlight colour itself brings hardly
    // any red.
    const QPoint besideText = ((row.topRight() + QPointF(-0.4, 0.4)) * 2).toPoint();
    EXPECT_NEAR(lit.pixelColor(besideText).red(), plain.pixelColor(besideText).red() / 2, 3);
    EXPECT_EQ(hover({300, 5}), Groups{});

    // The pointer leaves the view, or the row goes from below it.
    EXPECT_EQ(hover(RowPixel(0)), Groups{m_parts[2].get()});
    m_viewport->OnMouseLeave();
    EXPECT_EQ(GetSelections().GetBomRowObjects(), Groups{});
    EXPECT_EQ(hover(RowPixel(0)), Groups{m_parts[2].get()});
    // Reversing the order puts another line under the pointer, which hasn't moved. The next move,
    // to a point off the table, must still find the highlight cleared.
    Bom().SetSort("Actor.BomId", false);
    Look();
    EXPECT_EQ(hover({300, 5}), Groups{});

    Bom().SetSort("Actor.BomId", true);
    Look();
    Set<CLitProp<bool>>(Table(), u"Widget.BOM.AdvancedHighlightEnabled", false);
    EXPECT_EQ(hover(RowPixel(1)), Groups{});
}

TEST_F(SheetBomTable, IsPickedAndTintedWhereItsCellsAre) {
    Bom().SetSort("Actor.BomId", true);
    SetVisibility(Table(), LIT_MODE_SHOWN);
    const QImage plain = Look();
    LitValue<CLitSelection> table;
    table->Add(&Table());
    GetSelections().Select(*table);
    const QImage tinted = Look();
    const QRectF last = Table().GetRows().back().m_rect;
    // A point 2 mm below the last cell. The assertion makes sure that it is still inside the
    // table's rectangle, with more than 5 pixels to spare; otherwise the missing tint and the pick
    // depth of 0 would say nothing about the empty part of the table.
    const QPoint below = (QPointF(last.center().x(), last.bottom() + 2) * 2).toPoint();
    ASSERT_LT(below.y(), 2 * Table().GetBottom() - 5);
    for (const std::size_t row : {0, 2})
        EXPECT_NE(tinted.pixel(RowPixel(row)), plain.pixel(RowPixel(row))) << row;
    EXPECT_EQ(tinted.pixel(below), plain.pixel(below));
    EXPECT_NE(Table().GetScreenPickDepth(RowPixel(0).x(), RowPixel(0).y()), 0);
    EXPECT_EQ(Table().GetScreenPickDepth(below.x(), below.y()), 0);

    // The table is still selected while it is hidden. If dropping the selection changed the
    // picture, a tint would have been drawn for a table that isn't seen.
    SetVisibility(Table(), LIT_MODE_HIDDEN);
    const QImage hidden = Look();
    GetSelections().Select(*LitValue<CLitSelection>());
    EXPECT_EQ(Look(), hidden);
}

TEST_F(SheetBomTable, ALabelOfARowIsMadeAndSavedWithTheTable) {
    SetVisibility(Table(), LIT_MODE_SHOWN);
    CLitUIQueryCommands(m_viewport.get(), m_core.get())
        .StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::LABEL));
    const QPoint row = RowPixel(1);
    // The first click picks the row and the second puts the label down. The tool leaves the new
    // label selected, which is how the test gets hold of it.
    Click(row);
    MoveTo({500, 50});
    Click({500, 50});
    const auto* const label = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(label);
    const CLitAnchor& anchor = *label->FindAnchor(LIT_ANCHOR_TARGET);
    EXPECT_EQ(anchor.GetOwner(), &Table());

    // Reopening replaces the document, so label and anchor belong to the former one. The name is
    // copied beforehand and looked up among the new actors.
    const QString name = label->GetName();
    SaveAndReopen();
    const auto& actors = GetScene().GetActors(LitActorCategory::LIT_ALL);
    const auto saved = std::ranges::find(actors, name, &CLitActor::GetName);
    ASSERT_NE(saved, actors.end());
    EXPECT_EQ((*saved)->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), &Table());
}

TEST_F(SheetBomTable, DocksToEachSideOfTheSheet) {
    // A margin of 7 mm is kept: at the bottom 143 + 50 + 7 = 200, at the right 218 + 75 + 7 = 300.
    // The rest of the sheet begins directly at the table's inner edge and has no margin of its
    // own, so below a table at the top it starts at 7 + 50 = 57 and is 143 high.
    const struct {
        LitBomPosition m_nPosition;
        QRectF m_rect, m_rest;
    } cases[] = {{LIT_BOM_BOTTOM, {7, 143, 286, 50}, {0, 0, 300, 143}},
                 {LIT_BOM_TOP, {7, 7, 286, 50}, {0, 57, 300, 143}},
                 {LIT_BOM_LEFT, {7, 7, 75, 186}, {82, 0, 218, 200}},
                 {LIT_BOM_RIGHT, {218, 7, 75, 186}, {0, 0, 218, 200}}};
    SetVisibility(Table(), LIT_MODE_SHOWN);
    for (const auto& [position, rect, rest] : cases) {
        Set<CLitPropEnum>(Table(), u"Widget.BOM.Position", std::uint32_t(position));
        Look();
        EXPECT_EQ(Table().GetDockedRect(), rect);
        EXPECT_EQ(Table().GetRemainingSheet({0, 0, 300, 200}), rest);
        EXPECT_TRUE(rect.adjusted(-1, -1, 1, 1).contains(Table().GetRows().back().m_rect));
        // A docked table has to leave the press unhandled.
        EXPECT_FALSE(Table().OnMouseDown(m_viewport.get(), RowPixel(0)));
    }
}

// The depth map is asked for after the table was set free but before the next rendering, and must
// cover the same points as after it. A map that still used the docked layout would keep the wrong
// part of the sheet clear.
TEST_F(SheetBomTable, LeavesNoRoomForCalloutsWhereItWillBeDrawn) {
    for (int i = 0; i < 20; ++i)
        Set<CLitPropString>(*AddMesh(QString::number(i), 0, 0.4f), u"Actor.BomId",
                            QString::number(100 + i));
    Bom().NotifyColumnsAndSort();
    Set<CLitPropEnum>(Table(), u"Widget.BOM.Position", std::uint32_t(LIT_BOM_RIGHT));
    SetVisibility(Table(), LIT_MODE_SHOWN);
    Look();
    Set<CLitPropEnum>(Table(), u"Widget.BOM.Position", std::uint32_t(LIT_BOM_FREE));
    const auto findCovered = [this] {
        // Both contexts stay in scope while the depth is rendered and read. Then the map is asked
        // at each whole millimetre of the sheet, 300 times 200 points.
        const LitCurrentRC current(m_viewport->GetRenderContext());
        const LitCurrentDC dc(m_viewport->GetRenderer().GetDC());
        const LitDepthMap depth = RenderPaperDepth(*m_viewport, {300, 200});
        std::set<std::pair<int, int>> covered;
        for (int x = 0; x < 300; ++x)
            for (int y = 0; y < 200; ++y)
                if (!depth.IsFree({float(x), float(y)}, {})) covered.emplace(x, y);
        return covered;
    };
    const auto covered = findCovered();
    Look();
    EXPECT_TRUE(covered == findCovered());
}

TEST_F(SheetBomTable, IsWholeHoweverWideItIs) {
    // Collects the texts of an export. A line that was cut off or shortened would not have its
    // exact id in the set.
    struct : CLitVectoWriter {
        void WriteText(const LitVectoText& text) override { m_texts.insert(text.m_text); }
        std::set<QString> m_texts;
    } writer;
    std::set<QString> ids;
    for (int i = 0; i < 40; ++i) {
        const QString id = QStringLiteral("Bearing housing %1").arg(i);
        Set<CLitPropString>(*AddMesh(id, 0, 0.4f), u"Actor.BomId", id);
        ids.insert(id);
    }
    Bom().NotifyColumnsAndSort();
    SetVisibility(Table(), LIT_MODE_SHOWN);
    // On a narrow table the test would prove nothing, hence the assertion. The includes() below
    // needs sorted ranges, which both sets are, and isn't disturbed by further texts such as
    // titles.
    ASSERT_GT(Table().GetImageSize().width(), 220);
    Table().GetImage()->Export({writer}, {});
    EXPECT_TRUE(std::ranges::includes(writer.m_texts, ids));
}

// Docked at the right, the table reports a Left of 218, which is 300 less 75 and 7. The 33 set
// beforehand has to survive both the docking and the file, and comes back once the position is
// free.
TEST_F(SheetBomTable, IsMadeAnewWithItsSettingsFromAFile) {
    SetVisibility(Table(), LIT_MODE_SHOWN);
    Set<Real>(Table(), u"Widget.Left", 33.0f);
    Set<CLitPropEnum>(Table(), u"Widget.BOM.Position", std::uint32_t(LIT_BOM_RIGHT));
    const QString ids = ShownIds();
    // Keeps the former document alive across the reopen, as m_parts still holds actors of it.
    const auto former = m_core;
    SaveAndReopen();
    SetVisibility(Table(), LIT_MODE_SHOWN);
    EXPECT_EQ(ShownIds(), ids);
    EXPECT_EQ(Table().GetLeft(), 218);
    Set<CLitPropEnum>(Table(), u"Widget.BOM.Position", std::uint32_t(LIT_BOM_FREE));
    EXPECT_EQ(Table().GetLeft(), 33);
}

TEST_F(SheetBomTable, StaysWhereItIsDraggedInTheOnlyViewThatShowsIt) {
    // No object may outlive its document.
    std::vector<LitRef<CLitVornic>> documents;
    // The meshes of the fixture would outlive the local list of documents, so they are let go
    // here. The list is declared ahead of the command below and is therefore destroyed after it.
    m_parts.clear();
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    Change<CLitPropEnum>(Table(), u"Widget.BOM.Position", std::uint32_t(LIT_BOM_FREE));
    SetVisibility(Table(), LIT_MODE_SHOWN);
    const auto add = LitMake<CLitCmdChangeListViews>(&GetManager());
    // The view is captured while the table is shown, and the table is hidden afterwards, so going
    // to this view is what brings it up.
    add->AddView(m_core->GetViewManager()->CaptureView(*m_viewport, "Parts list", false).get());
    add->Apply();
    SetVisibility(Table(), LIT_MODE_HIDDEN);
    // The commands object and the manager are fetched in each call, because a reopen replaces
    // m_core. The two ways of showing the view have to give the same result.
    const auto show = [&](bool isOverAnimation) {
        GetManager().SetCameraSmoothTime(0);
        CLitUICommands commands(m_viewport.get(), m_core.get());
        if (isOverAnimation)
            commands.GoToView(0);
        else
            commands.ApplyView(*GetManager().GetViews()[0]);
    };
    float left = 33;
    for (const bool isOverAnimation : {false, true}) {
        SCOPED_TRACE(isOverAnimation);
        show(isOverAnimation);
        ASSERT_TRUE(Table().IsVisible());
        // The table goes to 34 in the first pass and to 35 in the second. The file already holds
        // 34 by then, so an old place can't pass for the new one.
        Change<Real>(Table(), u"Widget.Left", ++left);
        m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
        EXPECT_EQ(Table().GetLeft(), left);
        // Stored before the reopen puts another document into m_core.
        documents.push_back(m_core);
        SaveAtRestAndReopen();
        EXPECT_FALSE(Table().IsVisible());
        show(isOverAnimation);
        EXPECT_TRUE(Table().IsVisible());
        EXPECT_EQ(Table().GetLeft(), left);
    }
}

TEST_F(SheetBomTable, RowsAndTheirPartsAreHotSpotsOfAVectorOutput) {
    SetVisibility(Table(), LIT_MODE_SHOWN);
    m_parts[1]->SetLink(CLitLink(QStringLiteral("https://example.org/axle")));
    const auto ends = LitMake<CLitSelectionHotSpot>(m_core.get());
    ends->SetIdent("Ends");
    ends->Add(m_parts[0].get());
    ends->Add(m_parts[2].get());
    m_core->GetSelectionManager()->OnSelectionGroupAdded(ends.get());

    const QTemporaryDir folder;
    CLitVectorizeManager& vectorizer = *m_core->GetVectorizeManager();
    vectorizer.GetSettings().SetVectorizeOutputHotSpotsCustom(true);
    vectorizer.GetSettings().SetVectorizeOutputHotSpotsFromBomId(true);
    ASSERT_TRUE(vectorizer.Export(folder.filePath(QStringLiteral("view.svg"))));
    const auto& hotSpots = vectorizer.GetWriter()->m_hotSpots;
    // One hot spot for each of the ids 1, 2 and 10, and one for the selection Ends. Each has two
    // outlines: for an id these are its part and then its row, for Ends its two plates.
    ASSERT_EQ(hotSpots.size(), 4u);
    const auto measure = [](const std::vector<sglVec3f>& outline) {
        QPolygonF polygon;
        for (const sglVec3f& point : outline)
            polygon << QPointF(point.x, point.y);
        return polygon.boundingRect();
    };
    std::map<QString, QRectF> rows;
    ASSERT_TRUE(Table().GetRowRects(rows));
    for (const LitRef<CLitHotSpot>& hotSpot : hotSpots) {
        SCOPED_TRACE(hotSpot->m_hotSpotName.toStdString());
        ASSERT_EQ(hotSpot->m_outline.size(), 2u);
        // The first outline is that of a plate in each case, so it ends above the middle of the
        // sheet, which is 200 mm high.
        EXPECT_LT(measure(hotSpot->m_outline[0]).bottom(), 100);
        if (rows.contains(hotSpot->m_hotSpotName)) {
            EXPECT_TRUE(
                IsNear(measure(hotSpot->m_outline[1]), rows.at(hotSpot->m_hotSpotName), 0.1));
        }
        // Axle, with id 10, is the part that was given a link, so the other three hot spots must
        // have none.
        EXPECT_EQ(hotSpot->m_link.isEmpty(), hotSpot->m_hotSpotName != u"10");
    }
}

TEST_F(SheetBomTable, AFreeOneAtTheRightOfASheetThatFollowsTheWindowIsSeenInANarrowerOne) {
    CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
    paper.SetFormatById(CLitPaperServer::VIEWPORT);
    paper.RefreshAll();
    SetVisibility(Table(), LIT_MODE_SHOWN);
    Change<CLitPropEnum>(Table(), u"Widget.BOM.Position", std::uint32_t(LIT_BOM_FREE));
    Look();
    // Puts the right edge of the table on that of the sheet. The width is read after a Look, since
    // being set free may have changed it.
    Change<Real>(Table(), u"Widget.Left", float(paper.GetPaperSize().width()) - Table().GetWidth());
    for (const QSize& size : {SIZE, QSize(300, 400)}) {
        // A resize takes effect through events, hence the wait. The table must then have its
        // centre in the right half and may pass the window's edge by one pixel at most.
        m_window.resize(size);
        ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == size; }));
        const QRectF table = Table().GetScreenRect();
        EXPECT_GT(table.center().x(), size.width() / 2.0);
        EXPECT_LE(table.right(), size.width() + 1);
    }
}

} // namespace
