/*
 * Checks labels that are tied to panels on the sheet, and labels in space whose leaders may end on
 * a panel, a part or nothing. AddLabel makes the first kind, AddText from the fixture the second.
 * The tests drag texts and leader ends with the mouse, then compare rendered ink, anchor owners or
 * projected ends with the pixels expected. Looking before a drag or a measurement matters, since
 * it brings the drawing up to date. Further tests take the labels through undo, animation, views,
 * files, zoom and large images.
 */
#include "engine/paper/text/LitText2d.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/text/LitScreenAnchors.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/values/LitLink.h"
#include "tests/engine/paper/WidgetFixture.h"

namespace {

class Text2d : public WidgetFixture {
protected:
    /// Blue on white; it points at the middle of the panel and begins at the pixel.
    LitRef<CLitText2d> AddLabel(CLit2dWidgetPanel& panel, const QPoint& start) {
        // The target is fixed at the panel's middle before the text is moved, so the start pixel
        // determines the offset between them.
        const auto label = CLitText2d::Create(panel, panel.GetScreenRect().center().toPoint());
        label->SetName(QStringLiteral("Label%1").arg(++m_nLabels));
        // These letters don't reach below the baseline, so the lower left corner of the ink is
        // where the text begins.
        label->SetString("HHH");
        label->MoveTextTo(start);
        CLitLogFont font;
        font.SetPointSize(30);
        label->SetFont(font);
        label->GetDrawText()->SetTextColor({0, 0, 255});
        label->GetDrawText()->SetBkColor({255, 255, 255});
        label->GetDrawText()->m_nAttachKind = LIT_ATTACH_SIMPLE;
        GetRoot().AddChild(label.get());
        LitActorList taken;
        GetScene().TakeIn({label.get()}, taken);
        // Taken last, so that the neutral state includes the text, font and colours set above.
        label->CaptureNeutralSet();
        return label;
    }
    testing::AssertionResult BeginsAt(const QPoint& start) {
        const QRect ink = FindInk(Look());
        // The distances across and down are added and may come to 6 pixels together. Without ink
        // the check fails as well.
        if (!ink.isEmpty() && (ink.bottomLeft() - start).manhattanLength() <= 6)
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "at " << ink.left() << ", " << ink.bottom();
    }

private:
    int m_nLabels = 0;
};

TEST_F(Text2d, ALabelLiesOverItsPanelAndFollowsItButNotTheCamera) {
    const auto panel = AddPanel({100, 100, 200, 100});
    const auto label = AddLabel(*panel, {220, 140});
    // The text begins 20 pixels right of and 10 above the target at (200, 150), which is 10 and 5
    // units of the sheet with y pointing down.
    EXPECT_EQ(label->GetOffset(), sglVec3f(10, -5, 0));
    EXPECT_TRUE(BeginsAt({220, 140}));

    m_viewport->GetCamera()->SetPerspectiveMode(true);
    m_viewport->GetCamera()->SetFrame({{8, 1, 3}, {0, 0, -1}, {0, 1, 0}});
    panel->MoveBy({40, 100}, m_viewport.get());
    // The label has gone the panel's 40 and 100 pixels, and the new camera has added nothing.
    EXPECT_TRUE(BeginsAt({260, 240}));

    m_window.resize(900, 600);
    // The new size arrives through the event loop, so the test has to wait for it.
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == QSize(900, 600); }));
    // The sheet has grown by half: 260 and 240 become 390 and 360.
    EXPECT_TRUE(BeginsAt({390, 360}));
}

TEST_F(Text2d, APanelHidesTheLabelsOfTheOneBelow) {
    const auto lower = AddPanel({100, 100, 200, 100});
    const auto upper = AddPanel({150, 100, 250, 100});
    const auto label = AddLabel(*lower, {220, 140});
    // The text lies over its own panel but under the upper one, which covers it from x 150 on.
    EXPECT_TRUE(FindInk(Look()).isEmpty());
    upper->MoveBy({0, 200}, m_viewport.get());
    EXPECT_TRUE(BeginsAt({220, 140}));
}

TEST_F(Text2d, TheLabelAndItsTargetAreDraggedApart) {
    const auto panel = AddPanel({100, 100, 200, 100}), other = AddPanel({400, 250, 100, 100});
    const auto label = AddLabel(*panel, {220, 80});
    Look();
    Drag({230, 72}, {270, 52});
    // The text was gripped 10 pixels right of and 8 above its start, and moves by the drag's 40
    // and -20 pixels.
    EXPECT_TRUE(BeginsAt({260, 60}));
    GetHistory().Undo();
    EXPECT_TRUE(BeginsAt({220, 80}));

    Drag({200, 150}, {425, 325});
    const CLitAnchor* const target = label->FindAnchor(LIT_ANCHOR_TARGET);
    EXPECT_EQ(target->GetOwner(), other.get());
    // The target is kept as a fraction of its new owner: (25, 75) in a panel of 100 by 100 pixels.
    // The text doesn't move, although its target has changed panels.
    EXPECT_EQ(target->GetOrigin(), sglVec3f(0.25f, 0.75f, 0));
    EXPECT_TRUE(BeginsAt({220, 80}));
    GetHistory().Undo();
    EXPECT_EQ(target->GetOwner(), panel.get());
    EXPECT_TRUE(BeginsAt({220, 80}));
}

TEST_F(Text2d, ALabelOfAPanelThatIsPulledOntoAPartHoldsOnToThat) {
    const auto part = AddMesh("Plate", 0.6f, 0);
    const auto panel = AddPanel({50, 100, 200, 100});
    const auto label = AddLabel(*panel, {220, 80});
    Look();
    Drag({150, 150}, {430, 210});
    EXPECT_EQ(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), part.get());
    EXPECT_TRUE(BeginsAt({220, 80}));
    CLitFrame eye = m_viewport->GetCamera()->GetFrame();
    eye.SetOrigin(eye.GetOrigin() + sglVec3f{0.2f, 0, 0});
    m_viewport->GetCamera()->SetFrame(eye);
    // Held by the part, the label now answers to the camera. At this distance a unit is 200
    // pixels, so 0.2 to the right takes the text 40 to the left.
    EXPECT_TRUE(BeginsAt({180, 80}));
    // The end has gone from 430 to 390 with the part and must be gripped there.
    Drag({390, 210}, {100, 150});
    EXPECT_EQ(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), panel.get());
    EXPECT_TRUE(BeginsAt({180, 80}));
    GetHistory().Undo();
    // The second undo takes back the first drag, so the text returns to its first place on the
    // panel although the camera has moved in between.
    GetHistory().Undo();
    EXPECT_EQ(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), panel.get());
    EXPECT_TRUE(BeginsAt({220, 80}));
}

TEST_F(Text2d, AnEndThatIsPulledOffAPanelStaysWhereItIsDropped) {
    const auto panel = AddPanel({350, 100, 200, 100});
    const auto text = AddText<CLitTextMultiplePoints>("Both", AddMesh("Plate", -0.6f, 0).get(), {});
    AddTextAnchor(*text, 1, panel.get(), {0.25f, 0.5f, 0});
    AddTextAnchor(*text, 2, panel.get(), {0.75f, 0.5f, 0});
    GetSelections().Select(text.get());
    // The two ends start at a quarter and three quarters of the panel's width, at x 400 and 500.
    // Both are dropped outside its rectangle, which spans 350 to 550 and 100 to 200.
    for (const auto& [id, from, to] : {std::tuple(2, QPoint(500, 150), QPoint(580, 320)),
                                       std::tuple(1, QPoint(400, 150), QPoint(320, 350))}) {
        Look();
        Drag(from, to);
        const sglVec2f pixel = GetAnchorPixel(*text->FindAnchor(id), *text, SIZE);
        EXPECT_LE((QPointF(pixel.x, pixel.y) - to).manhattanLength(), 2) << id;
    }
}

TEST_F(Text2d, TheFirstEndOfALabelInSpaceGoesBackWhenItIsPulledIntoAPanel) {
    AddPanel({350, 100, 200, 100});
    const auto part = AddMesh("Plate", -0.6f, 0);
    const auto text = AddText<CLitTextMultiplePoints>("Part", part.get(), {});
    GetSelections().Select(text.get());
    Look();
    const sglVec3f place = text->GetWorldFrame().GetOrigin();
    const auto steps = GetHistory().GetDoneCount();
    Drag(Project(place).toPoint(), {400, 150});
    // The first end holds the label in space, so the panel doesn't take it. Owner and place are as
    // before, and the refused drag leaves no step in the history.
    EXPECT_EQ(text->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), part.get());
    EXPECT_EQ(text->GetWorldFrame().GetOrigin(), place);
    EXPECT_EQ(GetHistory().GetDoneCount(), steps);
}

TEST_F(Text2d, AnEndThatIsDraggedFromSpaceToTheScreenAndOnGoesBackByUndo) {
    const auto panel = AddPanel({350, 250, 200, 100});
    const auto text = AddText<CLitTextMultiplePoints>("Both", AddMesh("Plate", -0.6f, 0).get(), {});
    // With no owner the numbers are a point in space, which the camera shows at (460, 120), the
    // first of the places below.
    AddTextAnchor(*text, 1, nullptr, {0.8f, 0.4f, 0});
    GetSelections().Select(text.get());
    const auto getEnd = [&] {
        Look();
        // The ends are in the label's own frame and must go through its world frame before they
        // are projected. The last one belongs to the anchor added above.
        const std::vector<sglVec3f> ends = text->GetPointsDrawable()->GetLeaderEnds();
        return Project(text->GetWorldFrame().PointToGlobal(ends.back())).toPoint();
    };
    // Empty space, the panel, the empty screen, the part and the panel again.
    const QPoint places[] = {{460, 120}, {500, 300}, {300, 60}, {190, 210}, {400, 300}};
    EXPECT_EQ(getEnd(), places[0]);
    for (std::size_t i = 1; i < std::size(places); ++i) {
        Drag(places[i - 1], places[i]);
        EXPECT_LE((getEnd() - places[i]).manhattanLength(), 2) << i;
    }
    // Counts down from the last place but one, because the first undo already leads there. One
    // drag is one step, also where the end passes between space and screen.
    for (std::size_t i = std::size(places) - 1; i-- > 0;) {
        GetHistory().Undo();
        EXPECT_LE((getEnd() - places[i]).manhattanLength(), 2) << i;
    }
}

TEST_F(Text2d, AnEndThatGoesBetweenThePanelAndAPartLaterStaysOnEachUntilThen) {
    const auto panel = AddPanel({350, 250, 200, 100});
    const auto text = AddText<CLitTextMultiplePoints>("Both", AddMesh("Plate", -0.6f, 0).get(), {});
    AddTextAnchor(*text, 1, panel.get(), {0.25f, 0.5f, 0});
    text->CaptureNeutralSet();
    GetSelections().Select(text.get());
    const auto getEnd = [&](int time) {
        // Time is set before the frame is drawn, so the end that is read belongs to that moment.
        m_core->GetKeyframer()->SetTimePos(float(time), nullptr, true);
        Look();
        return Project(text->GetWorldFrame().PointToGlobal(
                           text->GetPointsDrawable()->GetLeaderEnds().back()))
            .toPoint();
    };
    // The panel, the part, empty space, the panel and the empty screen.
    const QPoint places[] = {{400, 300}, {190, 210}, {300, 60}, {500, 300}, {560, 120}};
    for (int i = 1; i < int(std::size(places)); ++i) {
        // Only sets the time here and draws; the drag after it then makes the change at 10, 20, 30
        // or 40.
        getEnd(10 * i);
        Drag(places[i - 1], places[i]);
    }
    // An end holds its place until the next change and doesn't glide between unlike owners: at 25
    // it is still where it was put at 20, and at 35 where it was put at 30.
    for (const auto& [time, place] : {std::pair(5, places[0]),
                                      {10, places[1]},
                                      {25, places[2]},
                                      {30, places[3]},
                                      {35, places[3]},
                                      {40, places[4]}})
        EXPECT_LE((getEnd(time) - place).manhattanLength(), 2) << time;
}

TEST_F(Text2d, AnEndThatAViewPutsOnAPanelIsInSpaceInTheFile) {
    const auto panel = AddPanel({350, 250, 200, 100});
    const auto text = AddText<CLitTextMultiplePoints>("Both", AddMesh("Plate", -0.6f, 0).get(), {});
    AddTextAnchor(*text, 1, nullptr, {0.8f, 0.4f, 0});
    // This is the state the file must contain; the move to the panel below comes after it.
    text->CaptureNeutralSet();
    const QImage atRest = Look();
    // The new owner and place are written into a copy of the anchor, and MoveAnchor then hands
    // them to the text.
    const auto onPanel = LitMake<CLitPropAnchor>(*text->FindAnchor(1));
    CLitAnchor3D end = onPanel->GetValue();
    end.SetOwner(panel.get());
    end.SetOrigin({0.5f, 0.5f, 0});
    onPanel->SetValue(end);
    text->MoveAnchor(onPanel.get());
    // Makes sure that the move was visible, or the comparison after reopening would prove nothing.
    EXPECT_GT(CountDifferences(Look(), atRest), 100);

    const auto former = m_core;
    SaveAtRestAndReopen();
    EXPECT_LT(CountDifferences(Look(), atRest), 50);
}

TEST_F(Text2d, EndsInEmptySpaceStayWhereAViewHasThemWhenTheDocumentIsOpened) {
    const auto panel = AddPanel({350, 250, 200, 100});
    const auto part = AddMesh("Plate", -0.6f, 0);
    const auto addLabel = [&](const QString& name, const sglVec3f& end) {
        const auto text = AddText<CLitTextMultiplePoints>(name, part.get(), {});
        AddTextAnchor(*text, 1, nullptr, end);
        text->CaptureNeutralSet();
        return text;
    };
    const auto getEnd = [&](const CLitText& text) {
        Look();
        // After reopening, the references in this test still lead to the old document. The label
        // is therefore looked up by its identifier in the current one.
        const auto* const twin = dynamic_cast<CLitTextMultiplePoints*>(
            m_core->GetObjGlobalServer()->FindModifiable(text.GetIdent()));
        return Project(twin->GetWorldFrame().PointToGlobal(
                           twin->GetPointsDrawable()->GetLeaderEnds().back()))
            .toPoint();
    };
    const auto drag = [&](const LitRef<CLitTextMultiplePoints>& text, const QPoint& over,
                          const QPoint& to) {
        GetSelections().Select(text.get());
        // The end is asked for anew before the second drag, as the first has moved it.
        Drag(getEnd(*text), over);
        Drag(getEnd(*text), to);
        EXPECT_LE((getEnd(*text) - to).manhattanLength(), 2);
    };
    // Over the panel an end gets to the screen, over the part into space.
    const QPoint onPanel(500, 300), onPart(190, 210);
    const auto first = addLabel("First", {0.8f, 0.4f, 0}),
               second = addLabel("Second", {1, -0.2f, 0});
    // The neutral state now has the second end on the screen and the first still in space. The
    // drags in the view turn this round, so both changes of kind are tested.
    drag(second, onPanel, {560, 200});
    second->CaptureNeutralSet();
    GetManager().GetViews().AddUnique(
        m_core->GetViewManager()->CaptureView(*m_viewport, QStringLiteral("View"), false));
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
    // The view was captured before these drags, so they have to reach it while it is shown. Going
    // to it after reopening must bring them back.
    drag(first, onPanel, {300, 60});
    drag(second, onPart, {560, 120});

    const auto former = m_core;
    SaveAtRestAndReopen();
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
    // Both ends are compared with the view's places, not with the neutral ones that were saved.
    EXPECT_LE((getEnd(*first) - QPoint(300, 60)).manhattanLength(), 2);
    EXPECT_LE((getEnd(*second) - QPoint(560, 120)).manhattanLength(), 2);
}

TEST_F(Text2d, ALabelKeepsItsPlaceOnThePanelThatIsDraggedWithIt) {
    const auto panel = AddPanel({100, 100, 200, 100});
    const auto label = AddLabel(*panel, {220, 80});
    Look();
    Click({110, 190});
    // The first click is in the panel's lower left corner, away from the target in its middle.
    Click({230, 72}, Qt::ControlModifier);
    ASSERT_EQ(GetSelected().size(), 2u);
    for (const QPoint& grip : {QPoint(110, 190), QPoint(230, 72)}) {
        Drag(grip, grip + QPoint(60, 100));
        // Text and panel go the same 60 and 100 pixels, whichever is gripped. A label that
        // followed its panel and also moved by itself would go twice as far.
        EXPECT_TRUE(BeginsAt({280, 180}));
        EXPECT_TRUE(IsNear(panel->GetScreenRect(), {160, 200, 200, 100}));
        GetHistory().Undo();
        EXPECT_TRUE(BeginsAt({220, 80}));
    }
}

TEST_F(Text2d, ALabelInTheBackgroundLeavesTheClicksToThePartsThatHideIt) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto panel = AddPanel({200, 100, 200, 200});
    const auto label = AddLabel(*panel, {290, 200});
    for (const char* link : {"", "view://next"}) {
        SCOPED_TRACE(link);
        label->SetLink(CLitLink(QString(link)));
        for (const bool behind : {false, true}) {
            // The point clicked below is on the text, and the part lies at the same place. The
            // label wins while its panel is in front, and the part once the panel is in the
            // background, with either link.
            Set<CLitProp<bool>>(*panel, u"Widget.Background", behind);
            Look();
            CLitSensor* const picked =
                GetSelections().PickAt(GetSelections().GetPickArea({300, 192}));
            // The cast gives both branches a common type, as a part and a label are different
            // classes.
            EXPECT_EQ(picked, behind ? static_cast<CLitSensor*>(part.get()) : label.get());
        }
    }
}

TEST_F(Text2d, AFurtherLeaderGoesFromAPanelToAPartAndBack) {
    const auto part = AddMesh("Plate", 1, 0);
    const auto panel = AddPanel({100, 200, 200, 100});
    const auto label = AddLabel(*panel, {220, 80});
    GetSelections().Select(label.get());
    Look();
    auto* const drawable = label->GetPointsDrawable();
    // Collects the points over the icon in steps of 2 pixels, as its place depends on the text's
    // size. The middle of their bounds is a sure grip.
    QPolygon icon;
    for (int x = 150; x < 400; x += 2)
        for (int y = 30; y < 120; y += 2)
            if (drawable->IsOverSecondIcon(m_viewport.get(), {x, y})) icon << QPoint(x, y);
    ASSERT_FALSE(icon.isEmpty());
    const auto endsAt = [&](const QPointF& pixel) {
        Look();
        const auto ends = drawable->GetLeaderEnds();
        return ends.size() == 2 &&
               (Project(label->GetWorldFrame().PointToGlobal(ends[1])) - pixel).manhattanLength() <
                   2;
    };

    // Dragging the icon adds a leader and drops its end on the panel, near the lower left corner.
    Drag(icon.boundingRect().center(), {120, 280});
    EXPECT_TRUE(endsAt({120, 280}));
    Drag({120, 280}, {500, 200});
    EXPECT_EQ(label->FindAnchor(1)->GetOwner(), part.get());
    EXPECT_TRUE(endsAt({500, 200}));
    GetHistory().Undo();
    panel->MoveBy({10, 0}, m_viewport.get());
    // The undo has put the end back on the panel, so it follows the panel by 10 pixels, from 120
    // to 130.
    EXPECT_TRUE(endsAt({130, 280}));

    std::vector<FramedComponent> components;
    label->GetFramedComponents(components);
    // Both leaders must be reported as components, the first one and the one that was added.
    EXPECT_EQ(std::ranges::count(components, CLitText::LEADER, &FramedComponent::m_nNumber), 2);
}

TEST_F(Text2d, ALabelInSpaceHasAFurtherLeaderOnAPanel) {
    const auto part = AddMesh("Plate", 0, 0.4f);
    const auto panel = AddPanel({100, 250, 200, 100});
    const auto label = AddText<CLitTextMultiplePoints>("Both", part.get(), {0, 0, 0});
    label->ShowCrosshair();
    GetSelections().Select(label.get());
    Look();
    std::optional<QPoint> icon;
    // Searches a single row at the height of the text's middle and stops at the first hit. That is
    // the icon's left edge, so 4 pixels are added to grip it inside.
    for (int x = 0; x < SIZE.width() && !icon; ++x)
        if (const QPoint point(x, int(GetBox(*label).center().y()));
            label->GetPointsDrawable()->IsOverSecondIcon(m_viewport.get(), point))
            icon = point + QPoint(4, 0);
    ASSERT_TRUE(icon);
    Drag(*icon, {150, 300});
    const auto endsAt = [&](const QPointF& pixel) {
        Look();
        const auto ends = label->GetPointsDrawable()->GetLeaderEnds();
        return ends.size() == 2 &&
               (Project(label->GetWorldFrame().PointToGlobal(ends[1])) - pixel).manhattanLength() <
                   2;
    };
    EXPECT_TRUE(endsAt({150, 300}));
    m_viewport->GetCamera()->SetFrame({{0.2f, 0.1f, 3}, {0, 0, -1}, {0, 1, 0}});
    // The label hangs on a part in space, but this end lies on the sheet and stays put when the
    // camera moves.
    EXPECT_TRUE(endsAt({150, 300}));
    panel->MoveBy({10, 0}, m_viewport.get());
    EXPECT_TRUE(endsAt({160, 300}));
    GetHistory().Undo();
    // One undo already takes away the new leader, and the label is back to its first anchor. Redo
    // puts the end at 160, on the panel's moved place.
    EXPECT_EQ(label->GetAnchorCount(), 1u);
    GetHistory().Redo();
    EXPECT_TRUE(endsAt({160, 300}));
}

TEST_F(Text2d, LabelsStayWhereTheyAreWhenTheirPanelOrPartIsDeleted) {
    const auto part = AddMesh("Plate", 1, 0.4f);
    const auto panel = AddPanel({100, 250, 200, 100});
    AddLabel(*panel, {220, 200});
    AddText<CLitTextMultiplePoints>("Part", part.get(), {0.1f, 0, 0});
    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({part.get(), panel.get()});
    const QImage before = Look();
    // Without ink here, the comparison after reopening could succeed with two empty sheets.
    EXPECT_FALSE(FindInk(before).isEmpty());

    const auto former = m_core;
    SaveAndReopen();
    EXPECT_LT(CountDifferences(Look(), before), 30);
    for (const CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_SPECIAL))
        if (const auto* const text = dynamic_cast<const CLitTextMultiplePoints*>(actor)) {
            // Labels that have lost their owner must still be in front and offer the icon for
            // further leaders.
            EXPECT_FALSE(text->IsBackground());
            EXPECT_TRUE(text->GetPointsDrawable()->GetSecondIcon()) << "to add leaders";
        }
}

TEST_F(Text2d, TheLabelOfADeletedPanelIsInItsPlaceAlsoWhenTheSheetWasZoomedWhenSaving) {
    const auto panel = AddPanel({100, 250, 200, 100});
    AddLabel(*panel, {220, 200});
    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({panel.get()});
    const QRect ink = FindInk(Look());
    // Zoom and pan are changed only after the ink was measured. The reopened sheet must match the
    // measurement, so neither may find its way into the label's saved place.
    m_viewport->SetZoom(0.5f, false);
    m_viewport->SetPan({30, -20});
    SaveAtRestAndReopen();
    const QRect reopened = FindInk(Look());
    EXPECT_LE((reopened.center() - ink.center()).manhattanLength(), 4)
        << reopened.center().x() << ", " << reopened.center().y();
}

TEST_F(Text2d, LabelsAndLeadersKeepTheirProportionsInATiledImage) {
    const auto panel = AddPanel({100, 100, 200, 100});
    AddLabel(*panel, {220, 80});
    Set<CLitPropEnum>(*panel, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_LINE));
    Set<CLitPropEnum>(*panel, u"ActorCurve.Extremity.End", std::uint32_t(LIT_END_ROUND));
    Set<Real>(*panel, u"ActorCurve.Extremity.Size", 20.0f);
    Set<CLitPropColor>(*panel, u"Text.Attach.Line.Color", CLitColor(0, 0, 255));
    // The panel gets a leader of its own to a point in space, seen at x 500. Its round end reaches
    // 20 pixels further, which gives the right edge of 520.
    panel->SetTarget(nullptr, {1, -0.5f, 0});
    const QRectF seen = FindInk(Look());
    EXPECT_NEAR(seen.right(), 520, 2);

    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSizeX(2400);
    const QImage image = m_viewport->CaptureImage({.m_pSettings = &*settings})->ToImage();
    // Brings the ink of the large image back to the window's size. At four times the width the
    // factor is 0.25, and a right edge of 2080 becomes 520 again.
    const double scale = double(SIZE.width()) / image.width();
    EXPECT_TRUE(
        IsNear(QTransform::fromScale(scale, scale).mapRect(QRectF(FindInk(image))), seen, 2));
}

TEST_F(Text2d, TheLeaderOfALabelOnTheSheetGrowsWithIt) {
    const auto label = AddLabel(*AddPanel({250, 150, 100, 100}), {300, 180});
    Set<CLitPropEnum>(*label, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_USER));
    // 24 and 12 millimetres.
    Set<CLitPropVect>(*label, u"Text.Position.Center", sglVec3f(-90.7f, -45.35f, 0));
    for (const float zoom : {0.5f, 1.0f, 2.0f}) {
        m_viewport->SetZoom(zoom, false);
        Look();
        const QPointF way = Seen(label->FindAnchor(LIT_ANCHOR_ATTACH_CENTER)) -
                            Seen(label->FindAnchor(LIT_ANCHOR_ATTACH_MIDDLE));
        // A smaller zoom value shows the sheet larger: the way is about (-96, -48) at 0.5 and
        // (-24, -12) at 2. Multiplied by the zoom it must stay 48 by 24 pixels, the 24 by 12
        // millimetres at two pixels each.
        EXPECT_LT((way * zoom - QPointF(-48, -24)).manhattanLength(), 3) << zoom;
    }
}

TEST_F(Text2d, BothKindsSurviveAFile) {
    const auto onPaper = AddPanel({20, 100, 100, 100});
    const auto onScreen = AddPanel<CLit2dWidgetText, CLitDraw2dWidgetText>({150, 100, 100, 100});
    // Whether a label is published follows from the kind of panel it is made for.
    EXPECT_TRUE(AddLabel(*onPaper, {30, 60})->IsPublished());
    const auto label = AddLabel(*onScreen, {170, 260});
    EXPECT_FALSE(label->IsPublished());
    Set<CLitPropEnum>(*label, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_USER));
    Set<CLitPropVect>(*label, u"Text.Position.Center", sglVec3f(-30, -20, 0));
    const QImage before = Look();
    // For a label on the screen the numbers are plain pixels: (170, 260) less 30 and 20. On the
    // sheet, 90.7 of them make only 48 pixels at zoom 1.
    EXPECT_EQ(Seen(label->FindAnchor(LIT_ANCHOR_ATTACH_CENTER)), QPoint(140, 240));

    // Keeps a handle on the old core, as labels and panels of the old document are still held
    // here.
    const auto former = m_core;
    SaveAndReopen();
    EXPECT_LT(CountDifferences(Look(), before), 30);
}

} // namespace
