/*
 * Drives the measuring and labelling tools with simulated pointer moves, clicks and keys, and
 * checks what they leave in the picture, the selection and the undo history. A typical test fills
 * the scene, calls Look(), starts a tool and clicks fixed pixels. The text that a tool makes is
 * then found as the single selected group, and its target anchor tells which actor was hit. In the
 * starting view the world origin lies at pixel (300, 200) and one unit spans 200 pixels, so
 * another window size or camera in the fixture would invalidate the literal positions.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/actors/pmi/LitDrawText3DTexture.h"
#include "engine/actors/shapes/LitActorPoint.h"
#include "engine/actors/shapes/LitDrawPoint.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/measurements/tools/LitQueryFaces.h"
#include "engine/measurements/tools/LitQueryPlanes.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitQueryRLCircle.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/measurements/tools/LitQueryTextMultiplePoints.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "engine/paper/magnets/LitActorMagnetLine.h"
#include "engine/paper/text/LitText2d.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/values/LitLink.h"
#include "tests/engine/paper/WidgetFixture.h"

namespace {

class LitToolsOnWidgetsTest : public WidgetFixture {
protected:
    // Builds a new command object at each call. A tool started through one is found again through
    // the next, so the active tool can't be kept in the returned object itself.
    CLitUIQueryCommands GetTools() { return {m_viewport.get(), m_core.get()}; }
    static bool IsLabelYellow(QRgb c) { return qRed(c) > 245 && qGreen(c) > 245 && qBlue(c) < 170; }
    /// Makes a label with clicks on what it points at and where it stands.
    const CLitKAssyGroup* PutLabel(const QPoint& target, const QPoint& place) {
        // The first click fixes the target and the second the place. The result is whatever is
        // selected afterwards, so callers check it for null before they read an anchor.
        Look();
        GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::LABEL));
        Click(target);
        Click(place);
        GetTools().StopTool();
        return GetSelections().GetSingleSelectedGroup();
    }
    /// The window as it is.
    QImage Grab() { return m_window.screen()->grabWindow(m_window.winId()).toImage(); }
};

} // namespace

TEST_F(LitToolsOnWidgetsTest, APreviewLiesOverThePictureAndLeavesNothingBehind) {
    const auto part = AddMesh("Plate", 0, 0);
    const QImage before = Look();
    GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::LABEL));
    // Hovering alone shows the label, here about 60 pixels right of the pointer and 54 above it.
    // The preview may not observe the part, and Escape must restore the picture pixel for pixel.
    MoveTo({300, 200});
    EXPECT_TRUE(FindPixels(Grab(), IsLabelYellow).contains(360, 146));
    EXPECT_TRUE(part->CLitDispatcher<CLitIObsActor>::GetObservers().empty());
    Type(Qt::Key_Escape);
    EXPECT_EQ(Look(), before);
    EXPECT_FALSE(GetHistory().CanUndo());
}

TEST_F(LitToolsOnWidgetsTest, AnUndoTakesBackTheClicksOfTheToolBeforeWhatIsFinished) {
    AddMesh("Plate", 0, 0);
    Look();
    const auto begin = [this] {
        GetTools().StartTool(LitMake<CLitQueryQuotationBetweenPoints>());
        Click({265, 165});
        Click({335, 235});
    };
    begin();
    Click({400, 300});
    const std::size_t finished = GetHistory().GetDoneCount();
    EXPECT_GT(finished, 0u);
    begin();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // The second distance has two points but no text yet. The first undo drops one point and the
    // second the other, while the tool goes on waiting; the third finds no click left and ends the
    // tool. Only the fourth, below, reaches the finished distance.
    for (const bool isAtWork : {true, true, false}) {
        commands.Undo();
        EXPECT_EQ(bool(GetTools().GetActiveTool()), isAtWork);
        EXPECT_EQ(GetHistory().GetDoneCount(), finished);
    }
    commands.Undo();
    EXPECT_LT(GetHistory().GetDoneCount(), finished);
}

TEST_F(LitToolsOnWidgetsTest, ADistanceFromAPointThatTheEyeHasPassedIsSeenAtThePointer) {
    AddMesh("Plate", 0, 0);
    CLitCamera& camera = *m_viewport->GetCamera();
    camera.SetOrthographic(false);
    camera.SetFrame(At(0, 0, 3));
    camera.SetTargetPosition({});
    Look();
    // The eye stands at z = 3 and looks at the origin, so the first point, at z = 9, lies behind
    // it. The text must take its place from the pointer pixel (450, 100) and still come out in
    // front of the eye.
    const LitReference references[] = {LitReference::MakePoint({0, 0, 9}, nullptr),
                                       LitReference::MakePoint({}, nullptr)};
    const LitRef<CLitQuotation> distance = CLitQueryQuotationBetweenPoints::BuildQuotation(
        {*m_viewport, {450, 100}, LitPlacement::PREVIEW}, references);
    const CLitDrawText& label = *distance->GetDrawText();
    const sglVec3f place = label.GetWorldFrame().PointToGlobal(label.GetTextPosition());
    EXPECT_TRUE(LitViewProjection::Of(m_viewport.get())->IsInFront(place));
    EXPECT_TRUE(IsNear({Project(place), QSizeF()}, {450, 100, 0, 0}));
}

TEST_F(LitToolsOnWidgetsTest, AChainGoesOnFromTheLastDistanceThatIsStillThere) {
    AddMesh("Plate", 0, 0);
    Look();
    const auto tool = LitMake<CLitQueryQuotationBetweenPoints>();
    tool->SetMode(MeasurementMode::Chain);
    // The clicks below go on without another StartTool(), so the tool has to stay active after a
    // distance is finished.
    tool->m_nRepeatCount = -1;
    GetTools().StartTool(tool);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // Where the first point of the distance lies that the clicks make.
    const auto measure = [this](const std::vector<QPoint>& pixels) {
        for (const QPoint& pixel : pixels)
            Click(pixel);
        const auto* const made = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
        // Without a selected text the result is (0, 0), far from the four corners, so expect()
        // fails and no null pointer is used.
        return made ? Seen(made->FindAnchor(0)) : QPoint();
    };
    const QPoint a{265, 165}, b{335, 165}, c{335, 235}, d{265, 235}, label{450, 300};
    const auto expect = [](const QPoint& seen, const QPoint& meant) {
        EXPECT_LE((seen - meant).manhattanLength(), 2);
    };
    // The first distance needs both a and b; the next starts at b and needs only c. Once b-c is
    // undone, b is the end of the last distance again, so d is measured from b. After two more
    // undos no distance is left, and the chain begins afresh with c and d.
    expect(measure({a, b, label}), a);
    expect(measure({c, label}), b);
    commands.Undo();
    expect(measure({d, label}), b);
    commands.Undo();
    commands.Undo();
    expect(measure({c, d, label}), c);
}

TEST_F(LitToolsOnWidgetsTest, ADoubleClickMakesNoCircle) {
    AddMesh("Plate", 0, 0);
    Look();
    GetTools().StartTool(LitMake<CLitQueryRLCircle>());
    Click({300, 200});
    // A second click on the centre would give a radius of 0, so it is passed over while the centre
    // stays taken. The click 30 pixels to the right then completes the circle.
    Click({300, 200});
    EXPECT_FALSE(GetHistory().CanUndo());
    Click({330, 200});
    EXPECT_TRUE(GetHistory().CanUndo());
}

TEST_F(LitToolsOnWidgetsTest, ADoubleClickFixesOnlyTheCornerOfAnAngle) {
    AddMesh("Plate", 0, 0);
    Look();
    GetTools().StartTool(LitMake<CLitQueryQuotationAngle>());
    // The repeated corner is dropped, since an arm from (300, 200) to itself has no direction. The
    // arms are then (30, 0) and (0, 30) pixels, which makes 90 degrees, and the last click places
    // the text.
    for (const QPoint& pixel : {QPoint(300, 200), {300, 200}, {330, 200}, {300, 230}, {400, 300}})
        Click(pixel);
    const auto* const angle = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(angle);
    EXPECT_EQ(angle->GetTextString().trimmed(), "90.00 Deg");
}

TEST_F(LitToolsOnWidgetsTest, AnUndoEndsAToolThatHasBeenGivenItsCurvesInsteadOfDroppingOne) {
    const auto first = AddMesh("First", 0, 0), second = AddMesh("Second", 0.5f, 0);
    const auto tool = LitMake<CLitQueryTextMultiplePoints>();
    tool->SetInitialActors({first.get(), second.get()});
    GetTools().StartTool(tool);
    // The two actors came from SetInitialActors() and not from clicks, so there is no click to
    // take back and one undo ends the tool.
    CLitUICommands(m_viewport.get(), m_core.get()).Undo();
    EXPECT_FALSE(GetTools().GetActiveTool());
}

TEST_F(LitToolsOnWidgetsTest, ALabelOnAPanelIsA2dTextThatMovesWithIt) {
    const auto panel = AddPanel({100, 100, 200, 100});
    Look();
    GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::LABEL));
    Click({150, 150});
    MoveTo({400, 300});
    EXPECT_TRUE(FindPixels(Grab(), IsLabelYellow).contains(410, 296));
    Click({400, 300});

    auto* const label =
        dynamic_cast<CLitText2dPaperSpace*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(label);
    const CLitAnchor& anchor = *label->FindAnchor(LIT_ANCHOR_TARGET);
    EXPECT_EQ(anchor.GetOwner(), panel.get());
    // The anchor is held as a share of the panel: (150 - 100) / 200 = 0.25 of its width and (150 -
    // 100) / 100 = 0.5 of its height.
    EXPECT_TRUE(anchor.GetOrigin().equals({0.25f, 0.5f, 0}, 0.01));

    // Where its leader ends, the panel is meant again.
    Look();
    GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::LABEL));
    Click({150, 150});
    Click({500, 50});
    auto* const other =
        dynamic_cast<CLitText2dPaperSpace*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(other && other != label);
    EXPECT_EQ(other->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), panel.get());

    panel->MoveBy({20, 10}, m_viewport.get());
    EXPECT_EQ(label->GetTextPixel(*m_viewport)->toPoint(), QPoint(420, 310));

    // The sheet is zoomed before the text is placed.
    Look();
    GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::LABEL));
    Click({270, 160});
    // The panel now starts at (120, 110), so the target lies at (270 - 120) / 200 = 0.75 and (160
    // - 110) / 100 = 0.5. That share must outlast a zoom between the two clicks.
    m_viewport->SetZoom(1.5f, true);
    Look();
    Click({500, 350});
    const auto* const zoomed = GetSelections().GetSingleSelectedGroup();
    ASSERT_TRUE(zoomed && zoomed != other);
    EXPECT_TRUE(zoomed->FindAnchor(LIT_ANCHOR_TARGET)->GetOrigin().equals({0.75f, 0.5f, 0}, 0.01));
}

TEST_F(LitToolsOnWidgetsTest, ALabelLiesOnThePhotoThatIsSeenAlsoWhereThatIsTransparentOrFrozen) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto frozen = AddPanel({250, 150, 40, 40}), blank = AddPanel({20, 20, 100, 80}),
               frame = AddPanel({0, 0, 600, 400});
    for (const auto& panel : {blank, frame}) {
        Set<CLitPropUChar>(*panel, u"ActorArrow.Bg.Opacity", std::uint8_t(0));
        panel->GetDrawable2d()->m_border->m_bBorder = false;
    }
    for (const auto& panel : {frozen, frame})
        panel->GetDrawable2d()->m_nFreezeMode = LIT_FREEZE_IN_PLAYER;
    // A panel lets the click through only when it is both transparent and frozen. The one at (270,
    // 170) is frozen but keeps its background, the one at (70, 60) is transparent but not frozen,
    // so both are taken. At (310, 210) only the frame covers the plate, and it is both, so the
    // plate is meant. At (500, 60) nothing lies under the frame and the anchor has no owner.
    for (const auto& [pixel, target] : {std::pair<QPoint, CLitActor*>{{270, 170}, frozen.get()},
                                        {{310, 210}, part.get()},
                                        {{70, 60}, blank.get()},
                                        {{500, 60}, nullptr}}) {
        const CLitKAssyGroup* const label = PutLabel(pixel, {400, 350});
        ASSERT_TRUE(label);
        EXPECT_EQ(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), target) << pixel.x();
        GetHistory().Undo();
    }
}

TEST_F(LitToolsOnWidgetsTest, ALabelIsTakenWhereItLiesOverTheNextPanel) {
    const auto panel = AddPanel({100, 100, 100, 100}), next = AddPanel({300, 100, 200, 100});
    const CLitKAssyGroup* const label = PutLabel({150, 150}, {350, 150});
    ASSERT_TRUE(label);
    Look();
    // This pixel lies in the text and also in the second panel, which reaches from x = 300 to 500;
    // the label has to win.
    EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea({360, 146})), label);
}

TEST_F(LitToolsOnWidgetsTest, ALabelPointsAtAToleranceWhereItLiesBesideThePart) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto tolerance = AddWidget<CLitActorCompositePmi, CLitDrawText3DTexture>();
    auto& text = dynamic_cast<CLitDrawText3DTexture&>(*tolerance->GetDrawables()[0]);
    text.m_bEnabled = true;
    text.SetText("HHHH");
    text.SetSize(0.5f);
    tolerance->AddComponent(&text);
    // (392, 150) lies to the right of the plate, whose edge is near x = 340, so only the text can
    // be hit there. At (320, 180) the plate is preferred. Either way the leader must end in the
    // plane z = 0.
    for (const auto& [pixel, target] :
         {std::pair<QPoint, CLitActor*>{{392, 150}, tolerance.get()}, {{320, 180}, part.get()}}) {
        const CLitKAssyGroup* const label = PutLabel(pixel, {400, 350});
        ASSERT_TRUE(label);
        const CLitAnchor& end = *label->FindAnchor(LIT_ANCHOR_TARGET);
        EXPECT_EQ(end.GetOwner(), target);
        EXPECT_NEAR(end.GetWorldFrame().GetOrigin().z, 0, 1e-3);
        GetHistory().Undo();
    }
}

TEST_F(LitToolsOnWidgetsTest, PreviewsOfLabelsTakeNoDepth) {
    const auto panel = AddPanel({100, 100, 200, 100});
    Look();
    GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::LABEL));
    MoveTo({150, 150});
    EXPECT_FALSE(FindPixels(Grab(), IsLabelYellow).isEmpty());
    MoveTo({250, 150});
    // The tool has shown its preview at two places by now. If one had claimed a depth of its own,
    // the difference would exceed 1.
    EXPECT_EQ(AddPanel({400, 100, 100, 100})->GetDepth(), panel->GetDepth() + 1);
}

TEST_F(LitToolsOnWidgetsTest, NothingIsMeasuredToAPanelOnTheSheet) {
    AddMesh("Plate", 0, 0);
    AddPanel({100, 100, 100, 100});
    Look();
    // The element type is spelled out because the tools are of different classes, from which a
    // braced list can't deduce one.
    for (const LitRef<CLitQuery>& tool : std::initializer_list<LitRef<CLitQuery>>{
             LitMake<CLitQueryQuotationBetweenPoints>(), LitMake<CLitQueryRLCircle>(),
             LitMake<CLitQueryText1Point>(LitLabelMode::COORDINATES)}) {
        GetTools().StartTool(tool);
        const QString prompt = tool->m_strPrompt;
        MoveTo({300, 200});
        MoveTo({150, 150});
        Click({150, 150});
        // Neither hovering over the plate and the panel nor clicking the panel may move the tool
        // on from the prompt it started with.
        EXPECT_EQ(tool->m_strPrompt, prompt);
        GetTools().StopTool();
    }
}

TEST_F(LitToolsOnWidgetsTest, APointIsNoPlane) {
    AddMesh("Plate", 0, 0);
    AddWidget<CLitActorPoint, CLitDrawPoint>();
    Look();
    for (const LitRef<CLitQuery>& tool : std::initializer_list<LitRef<CLitQuery>>{
             LitMake<CLitQueryQuotationPlanePoint>(), LitMake<CLitQueryQuotationBetweenPlanes>()}) {
        GetTools().StartTool(tool);
        Click({300, 200});
        // StepBack() returns true only if there was a click to take back, so it tells whether the
        // tool accepted one. The point stands at pixel (300, 200); at (330, 230) the click meets
        // the plate alone.
        EXPECT_FALSE(tool->StepBack()) << "has taken the point";
        Click({330, 230});
        EXPECT_TRUE(tool->StepBack()) << "hasn't taken the plate";
    }
}

TEST_F(LitToolsOnWidgetsTest, WhatLiesUnderTheFrameOfAnAreaIsMeasured) {
    const auto part = AddMesh("Plate", 0, 0);
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(*m_core, 0, true);
    ASSERT_TRUE(area);
    // The left side of the area runs along x = 300 from y = 150 to 250, right across the plate. An
    // ordinary pick at (300, 200) therefore gives the area, while the tool must look past it.
    area->SetPixelRect({300, 150, 200, 100}, m_viewport.get());
    Look();
    const auto pick = [this] {
        return GetSelections().PickAt(GetSelections().GetPickArea({300, 200}));
    };
    ASSERT_EQ(pick(), area);
    GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::COORDINATES));
    Click({300, 200});
    Click({500, 50});
    const auto* const label = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(label);
    EXPECT_EQ(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), part.get());
    Look();
    EXPECT_EQ(pick(), area) << "can still be dragged";
}

TEST_F(LitToolsOnWidgetsTest, MagneticLinesTurnAboutTheirMiddlesInOneStep) {
    AddMesh("Plate", 0, 0);
    const auto line = AddWidget<CLitActorMagnetLine, CLitDrawMagnetLine>();
    line->SetPointA({20, 50, 0});
    line->SetPointB({80, 50, 0});
    line->CaptureNeutralSet();
    Look();
    line->OnToolClick(CLitDrawMagnetLine::MAGNET_TOOL, m_viewport.get());
    Click({300, 200});
    ASSERT_TRUE(GetTools().GetActiveTool()) << "the middle of the plate is no edge";

    // Near the top of the right edge, whose far end lies below.
    MoveTo({339, 175});
    Click({339, 175});
    EXPECT_FALSE(GetTools().GetActiveTool());
    // The line makes a quarter turn about its middle (50, 50): A goes from (20, 50) to (50, 80)
    // and B from (80, 50) to (50, 20), each still 30 away from it. A single undo must bring back
    // both ends.
    EXPECT_TRUE(line->GetPointA().equals({50, 80, 0}, 1e-3));
    EXPECT_TRUE(line->GetPointB().equals({50, 20, 0}, 1e-3));
    GetHistory().Undo();
    EXPECT_TRUE(line->GetPointA().equals({20, 50, 0}, 1e-3));
    EXPECT_TRUE(line->GetPointB().equals({80, 50, 0}, 1e-3));
}

TEST_F(LitToolsOnWidgetsTest, ALinkTextCarriesItsLinkAndPointsAtItsPart) {
    const auto part = AddMesh("Plate", 0, 0);
    Look();
    const CLitLink link("http://example.org/manual");
    for (const bool anchored : {true, false}) {
        const LitRef<CLitText> text =
            CreateLinkText(m_viewport.get(), part.get(), {400, 100}, {0.1f, 0, 0}, link, anchored);
        // The text comes back without a parent; adding it is left to the caller, here through an
        // undoable command.
        EXPECT_FALSE(text->GetParent());
        const auto add = LitMake<CLitCmdChangeActors>(m_core.get());
        add->AddActor(text.get());
        GetHistory().PushCommand(add);
        EXPECT_EQ(text->GetTextString(), "Link example....");
        EXPECT_EQ(text->GetLink().m_strValue, link.m_strValue);
        EXPECT_EQ(text->GetAnchorCount(), anchored ? 1u : 0u);
        EXPECT_TRUE(text->GetWorldFrame().GetOrigin().equals({0.1f, 0, 0}, 1e-5));
        EXPECT_TRUE(GetBox(*text).contains(405, 97));
    }
    // The scheme is dropped, and eight characters of the rest are shown, followed by three dots if
    // there are more. The path counts too: the address with a port has ten characters and is cut
    // right behind the port. Both file paths have exactly eight and stay whole, and the drive
    // letter isn't mistaken for a scheme.
    for (const auto& [address, shown] : {std::pair{"https://www.example.org", "Link www.exam..."},
                                         {"mailto:a@b.org", "Link a@b.org"},
                                         {"b.org:80/a", "Link b.org:80..."},
                                         {"/a/b.pdf", "Link /a/b.pdf"},
                                         {"C:\\b.pdf", "Link C:\\b.pdf"}})
        EXPECT_EQ(CreateLinkText(m_viewport.get(), part.get(), {}, {}, CLitLink(address), true)
                      ->GetTextString(),
                  shown);
}

TEST_F(LitToolsOnWidgetsTest, CoordinateSystemsOfferTheirPlanes) {
    const auto system = AddWidget<CLitCS, CLitDrawCS>();
    system->SetLocalFrame(At(0.5f, 0.25f, 0));
    system->SetEnabled(true);
    Look();
    GetTools().StartTool(LitMake<CLitQueryText1Point>(LitLabelMode::COORDINATES));
    // The system stands at (0.5, 0.25), which is pixel (400, 150). Ten pixels further right make
    // 10 / 200 = 0.05, so the text gives x from the origin of the system and not 0.55 from that of
    // the world.
    Click({410, 149});
    Click({500, 50});
    const auto* const label = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(label);
    EXPECT_EQ(label->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), system.get());
    EXPECT_TRUE(label->GetTextString().startsWith("x = 0.05"))
        << label->GetTextString().toStdString();
    GetHistory().Undo();

    GetTools().StartTool(LitMake<CLitQueryCuttingPlane>(true));
    Click({410, 149});
    const auto& planes = GetManager().GetCuttingPlanes();
    ASSERT_EQ(planes.size(), 1u);
    EXPECT_TRUE(planes[0]->GetWorldFrame().GetZAxis().equals({0, 0, -1}, 1e-5));
}

TEST_F(LitToolsOnWidgetsTest, ThePlaneOfAnAssemblyAlsoCutsPartsThatAreAddedLater) {
    const auto pump = AddGroup("Pump");
    AddMesh("Case", 0, 0, pump.get());
    AddMesh("Rotor", 0.5f, 0, pump.get());
    AddMesh("Motor", 1, 0);
    Look();
    // The pump is selected as a whole before the tool starts, so the plane is meant for the group
    // and not just for the mesh under the click.
    LitValue<CLitSelection> chosen;
    chosen->Add(pump.get());
    const auto selecting = LitMake<CLitKCmdChangeSelection>(&GetSelections());
    selecting->SetSelection(*chosen);
    GetHistory().PushCommand(selecting);
    GetTools().StartTool(LitMake<CLitQueryCuttingPlane>(true));
    Click({300, 200});
    ASSERT_EQ(GetManager().GetCuttingPlanes().size(), 1u);

    AddMesh("Seal", 0, 0.5f, pump.get());
    // The second round checks the reopened document. Planes and actors are looked up anew each
    // time and compared by sorted names, so neither old pointers nor the order in the scene
    // matter. Motor is outside the group and must not appear.
    for (const bool reopened : {false, true}) {
        if (reopened) SaveAndReopen();
        ASSERT_EQ(GetManager().GetCuttingPlanes().size(), 1u);
        const auto& plane = dynamic_cast<CLitCuttingPlane&>(*GetManager().GetCuttingPlanes()[0]);
        QStringList cut;
        for (const CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_ALL))
            if (actor->IsMesh() && plane.Cuts(*actor)) cut += actor->GetDisplayName();
        cut.sort();
        EXPECT_EQ(cut.join(' '), "Case Rotor Seal") << reopened;
    }
}
