/*
 * Draws callouts in a window and judges them by pixels, label boxes and lines: how they are laid
 * out, and how they leave and return with the parts they point at. The layout tests fill m_part
 * and m_callouts through AddCallouts, draw with Look, and only then read boxes or lines, since
 * places belong to the frame just drawn. The deletion tests build small assemblies of their own,
 * delete through CLitUICommands and step back with the history. Two tests work as a pair: one
 * starts this same program again to run the other, and compares what two such processes print.
 */
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/paper/text/Lit2dWidgetText.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/annotations/TextFixture.h"

#include <QCoreApplication>
#include <QLineF>
#include <QProcess>

#include <cstdio>

namespace {

class LitCalloutManagerTest : public TextFixture {
protected:
    /// On a plate in the middle of the window, 80 pixels a side.
    void AddCallouts(int count, std::int32_t layout) {
        // All anchors hang on this one plate, so hiding or moving m_part acts on all the callouts
        // at once.
        m_part = AddMesh("Plate", 0, 0);
        for (int i = 0; i < count; ++i) {
            // Turning by 2.4 radians, close to the golden angle, while the radius grows with the
            // root spreads the anchors evenly. At the 200 pixels a unit used further below, the
            // last of 40 anchors lies 0.03 * sqrt(40) = 0.19 units or 38 pixels out, still on the
            // plate, which reaches 40 pixels from its middle.
            const float angle = 2.4f * float(i), radius = 0.03f * std::sqrt(float(i + 1));
            m_callouts.push_back(
                AddText<CLitCallout>(QString::number(i + 1), m_part.get(),
                                     {radius * std::cos(angle), radius * std::sin(angle), 0}));
            m_callouts.back()->SetCalloutAlignment(layout);
        }
    }
    /// From each anchor to the middle of its label.
    std::vector<QLineF> GetLines() {
        // Draws first, so that extents, text positions and projection all belong to the same
        // frame.
        Look();
        std::vector<QLineF> lines;
        for (const LitRef<CLitCallout>& callout : m_callouts) {
            CLitDrawText& label = *callout->GetDrawText();
            const CLitDrawText::Extent extent = label.GetTextExtent(*m_viewport);
            const CLitFrame& frame = callout->GetWorldFrame();
            // The text position is in the callout's own frame and goes through the world frame
            // before it is projected. Window y grows downwards, so the negative quarter of a line
            // height moves the end up into the letters.
            lines.emplace_back(Project(frame.GetOrigin()),
                               Project(frame.PointToGlobal(label.GetTextPosition())) +
                                   QPointF(extent.m_fWidth / 2, -extent.m_fLineHeight / 4));
        }
        return lines;
    }

    LitRef<CLitActorMesh> m_part;
    std::vector<LitRef<CLitCallout>> m_callouts;
};

TEST_F(LitCalloutManagerTest, HurriedFramesShowEachCalloutOnce) {
    AddCallouts(1, LIT_ALIGN_TOP);
    // FindInk gives a single rectangle, so a second copy of the label drawn elsewhere would make
    // it larger.
    const QRect place = FindInk(Look());
    // As a turn of the camera leaves it.
    m_callouts[0]->SetPosition({-0.4f, -0.4f, 0});
    // A hurried frame has to keep to the place of the last whole one: the anchor has moved, the
    // ink may not.
    SetInterruptedMode(m_viewport->GetRenderer(), true);
    m_viewport->Draw();
    EXPECT_EQ(FindInk(m_window.screen()->grabWindow(m_window.winId()).toImage()), place);
}

TEST_F(LitCalloutManagerTest, CalloutsGoWithTheirPartsAndComeBackWithThem) {
    const auto group = AddGroup("Pump");
    const auto plate = AddMesh("Plate", 0, 0, group.get()), lid = AddMesh("Lid", 1, 0);
    const auto one = AddText<CLitCallout>("1", plate.get(), {});
    const auto two = AddText<CLitCallout>("2", lid.get(), {});
    // Points at both parts, by the second anchor added below, so it has to outlive either of them
    // alone.
    const auto both = AddText<CLitCallout>("3", plate.get(), {});
    AddTextAnchor(*both, LIT_ANCHOR_TARGET + 1, lid.get(), {});
    const auto note = AddText("Check", plate.get(), {});
    // Joins the strings of all texts in the scene, so one comparison tells which are left and in
    // what order.
    const auto shown = [&] {
        QString texts;
        for (const CLitActor* const text : GetScene().GetActors(LitActorCategory::LIT_TEXTS))
            texts += dynamic_cast<const CLitText&>(*text).GetTextString();
        return texts.toStdString();
    };
    const auto remove = [&](CLitKAssyGroup& object) {
        CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({&object});
    };
    // The plate goes with its group. Callout 1 loses its only target and leaves, 3 still points at
    // the lid, and the note stays because it is plain text and no callout.
    remove(*group);
    EXPECT_EQ(shown(), "23Check");
    remove(*lid);
    EXPECT_EQ(shown(), "Check");
    // Each deletion is one step together with the callouts it takes along, so two undos bring
    // everything back.
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(shown(), "123Check");

    // The other parts of the line still need their number.
    for (CLitActor* const part : {plate.get(), lid.get()})
        Change<CLitPropString>(*part, u"Actor.BomId", QStringLiteral("1"));
    // The lid now bears the same number as the plate, so even callout 1, whose own target goes, is
    // kept.
    remove(*group);
    EXPECT_EQ(shown(), "123Check");
}

TEST_F(LitCalloutManagerTest, CalloutsOfSubAssembliesStayAsLongAsTheirLine) {
    const auto first = AddGroup("Pump 1"), second = AddGroup("Pump 2");
    const auto housing = AddMesh("Housing", 0, 0, first.get());
    AddMesh("Cover", 0.5f, 0, first.get());
    AddMesh("Housing", 1, 0, second.get());
    const auto lid = AddMesh("Lid", -0.5f, 0);
    // Both pumps bear number 7 and so form one line, which either of them alone keeps in being.
    // The loose lid is given no number.
    for (const auto& pump : {first, second})
        Change<CLitPropString>(*pump, u"Actor.BomId", QStringLiteral("7"));
    const auto callout = AddText<CLitCallout>("", housing.get(), {});
    callout->SetLinkedPropertyName("Actor.BomId");
    // Level 1 takes the number from the housing's parent, the pump, and not from the housing
    // itself.
    callout->SetLinkedParentLevel(1);
    const auto remove = [&](const std::vector<CLitKAssyGroup*>& objects) {
        CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors(objects);
        // A deleted callout has no parent any more. The reference held by the test keeps the
        // object itself alive, so it can still be asked.
        return callout->GetParent() ? callout->GetDrawText()->GetDisplayedText().toStdString()
                                    : "gone";
    };
    EXPECT_EQ(remove({housing.get()}), "7");
    GetHistory().Undo();
    EXPECT_EQ(remove({first.get()}), "7");
    GetHistory().Undo();
    // Both pumps go in one command. Looked at one by one, each would seem to be left over to keep
    // the number.
    EXPECT_EQ(remove({first.get(), second.get()}), "gone");
    GetHistory().Undo();
    // One after another
    EXPECT_EQ(remove({housing.get()}), "7");
    EXPECT_EQ(remove({first.get()}), "7");
    // Deleting something outside the line must not take the callout along, though its own housing
    // is already gone.
    EXPECT_EQ(remove({lid.get()}), "7");
    EXPECT_EQ(remove({second.get()}), "gone");
    // One undo brings back the last pump and the callout with it. The callout returns to the root,
    // even while its first target stays deleted.
    GetHistory().Undo();
    EXPECT_EQ(callout->GetParent(), &GetRoot());
}

TEST_F(LitCalloutManagerTest, EveryLayoutKeepsClearOfTheModelWithoutCrossings) {
    AddCallouts(40, LIT_ALIGN_CIRCLE);
    const QRectF plate(260, 160, 80, 80);
    for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout) {
        SCOPED_TRACE(layout);
        // The same callouts pass through all layouts, so each layout starts from the places that
        // the one before has left.
        for (const LitRef<CLitCallout>& callout : m_callouts)
            callout->SetCalloutAlignment(layout);
        const std::vector<QLineF> lines = GetLines();
        int crossings = 0;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            const QRectF box = GetBox(*m_callouts[i]);
            // The box is drawn in by 4 pixels a side, so a label may touch the rim of the plate
            // but not lie on it.
            EXPECT_FALSE(plate.intersects(box.adjusted(4, 4, -4, -4))) << i;
            EXPECT_TRUE(QRectF({}, SIZE).contains(box)) << i;
            for (std::size_t k = 0; k < i; ++k) {
                EXPECT_FALSE(box.contains(lines[k].p2())) << i << " covers " << k;
                // Only crossings within both segments count, not those of their extensions. As k
                // stays below i, each pair is met once.
                crossings += lines[i].intersects(lines[k]) == QLineF::BoundedIntersection;
            }
        }
        EXPECT_EQ(crossings, 0);
        // Draws once more. With nothing changed, the labels must not jump from one solution to
        // another between frames.
        EXPECT_EQ(GetLines(), lines);
    }
    // Nothing depends on addresses or on earlier frames.
    const QImage picture = Look();
    SaveAndReopen();
    EXPECT_LT(CountDifferences(Look(), picture), 50);
}

TEST_F(LitCalloutManagerTest, EveryLayoutKeepsClearOfLabelsThatStandFree) {
    AddCallouts(12, LIT_ALIGN_CIRCLE);
    for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout) {
        SCOPED_TRACE(layout);
        for (const LitRef<CLitCallout>& callout : m_callouts)
            callout->SetCalloutAlignment(layout);
        // Gives all twelve a place, so that the three freed next have been laid out among the
        // others.
        Look();
        // Callout 0 becomes free in 3D, 5 and 6 become free in 2D. The next draw has to keep the
        // other nine clear of them, and the following round takes all twelve back into its layout.
        for (const std::size_t i : {0u, 5u, 6u})
            m_callouts[i]->SetCalloutAlignment(i ? LIT_ALIGN_FREE_2D : LIT_ALIGN_FREE_3D);
        Look();
        for (std::size_t i = 0; i < m_callouts.size(); ++i)
            for (std::size_t k = 0; k < i; ++k)
                EXPECT_FALSE(GetBox(*m_callouts[i]).intersects(GetBox(*m_callouts[k])))
                    << i << " lies on " << k;
    }
}

TEST_F(LitCalloutManagerTest, QuantitiesBesideLargeCalloutsAreSeenWhole) {
    AddCallouts(4, LIT_ALIGN_CIRCLE);
    // The quantity needs a number to count by. Only one plate bears it, so the switch for
    // quantities of one has to be on as well.
    Set<CLitPropString>(*m_part, u"Actor.BomId", QStringLiteral("1"));
    m_core->GetCalloutManager()->SetShowCalloutExponentX1(true);
    for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout)
        for (const int corner : {LIT_QUANTITY_TOP_RIGHT, LIT_QUANTITY_BOTTOM_LEFT}) {
            for (const LitRef<CLitCallout>& callout : m_callouts) {
                callout->SetCalloutAlignment(layout);
                callout->GetDrawText()->m_nQuantityCorner = corner;
                Set<CLitPropNumerical<std::uint32_t>>(*callout, u"Text.Height", 42);
            }
            Look();
            for (const LitRef<CLitCallout>& callout : m_callouts) {
                CLitDrawText& label = *callout->GetDrawText();
                const LitWindowLabel seen = *label.LayOutInWindow(m_viewport.get());
                QRectF quantity = seen.ToWindow(label.GetQuantityArea(seen));
                // A missing quantity must not pass for one that fits.
                EXPECT_GT(quantity.width(), 10);
                quantity.setTop(quantity.top() + quantity.height() / 4); // no letter is so high
                EXPECT_TRUE(QRectF({}, SIZE).contains(quantity)) << layout << " " << corner;
            }
        }
}

/// What a process of its own says about every layout.
QByteArray GetPrintedLayouts() {
    // Runs this very program again with a filter for the printing test. That test is disabled, so
    // ordinary runs pass it over and the second switch is needed to start it.
    QProcess program;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // With these inherited, the child would run only its own shard of the tests, which need not
    // hold the one asked for.
    environment.remove("GTEST_TOTAL_SHARDS");
    environment.remove("GTEST_SHARD_INDEX");
    program.setProcessEnvironment(environment);
    program.start(
        QCoreApplication::applicationFilePath(),
        {"--gtest_filter=*DISABLED_PrintsEveryLayout", "--gtest_also_run_disabled_tests"});
    EXPECT_TRUE(program.waitForFinished(-1));
    QByteArrayList lines = program.readAllStandardOutput().split('\n');
    // Drops what the test framework itself prints.
    lines.removeIf([](const QByteArray& line) { return !line.startsWith("callout "); });
    return lines.join('\n');
}

TEST_F(LitCalloutManagerTest, EveryProcessPlacesThemAlike) {
    const QByteArray layouts = GetPrintedLayouts();
    // Joined lines have one break fewer than lines. The count also keeps two runs that print
    // nothing from passing as alike.
    EXPECT_EQ(layouts.count('\n') + 1, 40 * LIT_ALIGN_LAYOUT_COUNT);
    EXPECT_EQ(GetPrintedLayouts(), layouts);
}

// What the one above starts.
TEST_F(LitCalloutManagerTest, DISABLED_PrintsEveryLayout) {
    AddCallouts(40, LIT_ALIGN_CIRCLE);
    for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout) {
        for (const LitRef<CLitCallout>& callout : m_callouts)
            callout->SetCalloutAlignment(layout);
        // The format %a writes the exact binary value, so a difference in the last bit shows too,
        // where rounded decimals would hide it.
        for (const QLineF& line : GetLines())
            std::printf("callout %d %a %a\n", layout, line.x2(), line.y2());
    }
}

TEST_F(LitCalloutManagerTest, NoLineStrikesThroughAnotherText) {
    AddCallouts(7, LIT_ALIGN_TOP);
    for (const LitRef<CLitCallout>& callout : m_callouts)
        callout->SetString("Housing half, output side");
    // Taken with the lines still drawn. The second picture, taken without them, shows the bare
    // texts to compare with.
    const QImage struck = Look();
    const std::vector<QLineF> lines = GetLines();
    for (const LitRef<CLitCallout>& callout : m_callouts)
        callout->GetDrawText()->m_nAttachKind = LIT_ATTACH_NONE;
    const QImage clear = Look();
    int crossings = 0;
    for (const LitRef<CLitCallout>& callout : m_callouts) {
        const QRect box = GetBox(*callout).toAlignedRect().adjusted(3, 3, -3, -3);
        const QLineF middle(box.left(), box.center().y(), box.right(), box.center().y());
        // Counts lines that come from a label above this box and meet its middle on their way
        // down. The callout's own line ends inside the box and so is not counted.
        crossings += int(std::ranges::count_if(lines, [&](const QLineF& line) {
            return line.p2().y() < box.top() &&
                   line.intersects(middle) == QLineF::BoundedIntersection;
        }));
        EXPECT_EQ(struck.copy(box), clear.copy(box));
    }
    // Proves that lines did run through other labels. Without any, the equal pictures above would
    // mean nothing.
    EXPECT_GT(crossings, 0);
}

TEST_F(LitCalloutManagerTest, FurtherLinesOfACalloutLieOverItsLabel) {
    AddCallouts(1, LIT_ALIGN_TOP);
    const auto line = sglMake<CLitDrawPolyline>();
    line->m_pLineStyle->m_pLineStroke->m_color = {255, 0, 0, 255};
    line->m_pLineStyle->m_pLineStroke->m_fWidth = 4;
    line->SetPoints({{-3, 0, 0}, {3, 0, 0}});
    const LitRef<CLitCallout>& callout = m_callouts.front();
    callout->GetGeometryGeode()->addGeometry(line.get());
    // The geode is set again after the addition, so that the callout takes up the new drawable.
    // The reference keeps the geode alive meanwhile.
    callout->SetGeode(sglRef(callout->GetGeometryGeode()).get());
    ASSERT_EQ(callout->GetDrawables().size(), 2u);
    Look();
    const QPointF middle = GetBox(*callout).center();
    // Turns pixels into units at 200 a unit: a label 100 pixels above its anchor gives 0.5, which
    // leads the line through the middle of the label.
    const float height =
        float(Project(callout->GetWorldFrame().GetOrigin()).y() - middle.y()) / 200;
    line->SetPoints({{-3, height, 0}, {3, height, 0}});
    const QColor color = Look().pixelColor(middle.toPoint());
    // In grey, black or white, red and blue are alike, so this surplus of red shows that the line
    // lies on top.
    EXPECT_GT(color.red(), color.blue() + 80);
}

TEST_F(LitCalloutManagerTest, CalloutsGoWithTheirPartsAndAnchors) {
    AddCallouts(1, LIT_ALIGN_TOP);
    EXPECT_FALSE(FindInk(Look()).isEmpty());
    GetManager().SetActorVisibilityMode(m_part.get(), LIT_MODE_HIDDEN);
    EXPECT_TRUE(FindInk(Look()).isEmpty());
    GetManager().SetActorVisibilityMode(m_part.get(), LIT_MODE_SHOWN);
    EXPECT_FALSE(FindInk(Look()).isEmpty());
    // Carries the anchor 5 units, or 1000 pixels, out of the window. The label has to vanish then
    // and not wait at the edge.
    m_part->SetLocalFrame(At(5));
    EXPECT_TRUE(FindInk(Look()).isEmpty());
}

TEST_F(LitCalloutManagerTest, TheLayoutStaysOnTheSheetWhileThatIsZoomed) {
    AddCallouts(6, LIT_ALIGN_PERIMETRIC);
    const auto getPlaces = [&](float zoom) {
        m_viewport->SetZoom(zoom, false);
        Look();
        // Taken after the draw, as it depends on the zoom. Places are compared on the sheet,
        // because in the window they differ between the two zooms.
        const LitViewProjection projection = *LitViewProjection::Of(m_viewport.get());
        std::vector<sglVec2f> places;
        for (const QLineF& line : GetLines())
            places.push_back(projection.WindowToPaper({float(line.x2()), float(line.y2())}));
        return places;
    };
    const std::vector<sglVec2f> near = getPlaces(0.8f), nearer = getPlaces(0.6f);
    for (std::size_t i = 0; i < near.size(); ++i)
        EXPECT_LT((near[i] - nearer[i]).length(), 0.01) << i;
}

TEST_F(LitCalloutManagerTest, CalloutsKeepClearOfPanelsWhateverIsShownOfTheSheet) {
    AddCallouts(6, LIT_ALIGN_RIGHT);
    const auto panel = LitMake<CLit2dWidgetTextPaperSpace>(m_core.get());
    panel->SetGeode(MakeAnnotationGeode(sglMake<CLitDraw2dWidgetTextPaperSpace>().get()).get());
    Set<CLitProp<bool>>(*panel, u"Widget.Autofit", false);
    GetRoot().AddChild(panel.get());
    LitActorList taken;
    GetScene().TakeIn({panel.get()}, taken);
    // Takes x from 450 to 600 and y from 0 to 250, on the right side, where this layout wants its
    // labels.
    panel->SetPixelRect({450, 0, 150, 250}, m_viewport.get());
    const struct {
        float zoom;
        std::array<float, 2> pan;
    } cases[] = {{1, {}}, {0.8f, {}}, {2, {}}, {1, {20, -10}}};
    for (const auto& [zoom, pan] : cases) {
        SCOPED_TRACE(testing::Message() << zoom << ", " << pan[0]);
        m_viewport->SetZoom(zoom, false);
        m_viewport->SetPan(pan);
        Look();
        // Asked for after each draw, since zoom and pan may have moved the panel in the window.
        const QRectF rect = panel->GetScreenRect();
        for (const LitRef<CLitCallout>& callout : m_callouts)
            EXPECT_FALSE(rect.contains(GetBox(*callout).center()));
    }
}

TEST_F(LitCalloutManagerTest, DimensionsStandInOneColumnWithCallouts) {
    AddCallouts(1, LIT_ALIGN_LEFT);
    auto* const width = Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
        "Width",
        {Surveyor::Point(m_part.get(), {-0.2f, 0, 0}), Surveyor::Point(m_part.get(), {0.2f, 0, 0})},
        {0, 0.3f, 0});
    width->SetCalloutAlignment(LIT_ALIGN_LEFT);
    Look();
    // Makes sure that the dimension has a real label before the middles are compared.
    ASSERT_GT(GetBox(*width).width(), 30);
    EXPECT_NEAR(GetBox(*width).center().x(), GetBox(*m_callouts.front()).center().x(), 5);
}

TEST_F(LitCalloutManagerTest, PicturesHaveTheCallouts) {
    AddCallouts(5, LIT_ALIGN_LEFT);
    const auto picture = GetManager().CapturePicture(1200, 1200);
    ASSERT_TRUE(picture);
    const QRect ink = FindInk(picture->ToImage());
    EXPECT_FALSE(ink.isEmpty());
    // Ink has to end within the left quarter of the 1200 pixels.
    EXPECT_LT(ink.right(), 300);
}

} // namespace
