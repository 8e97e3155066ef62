/*
 * Checks panels of text, images and image areas on the sheet or the screen, from drawing and
 * picking to dragging, undo, clipboard and files. The tests work on a live viewport of 600 by 400
 * pixels, in which the sheet of 300 by 200 units is seen at two pixels per unit; rectangles given
 * to AddPanel and AddImage are pixels, while Widget properties count in units on the sheet. They
 * act through properties, commands and simulated mouse events and then read the picture from Look.
 * Several call Look before they pick or drag, so that the pointer meets the state just drawn.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/interaction/clipboard/LitCopyPasteManager.h"
#include "engine/interaction/gizmos/LitGizFactTransform.h"
#include "engine/interaction/gizmos/LitGizmo.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/services/LitClipboard.h"
#include "Fennix/values/LitLink.h"
#include "platform/SafeFile.h"
#include "tests/engine/paper/WidgetFixture.h"
#include "tests/support/TurnedPhoto.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

namespace {

using WidgetPanel = WidgetFixture;

// The pulse stays set as a property of the actor after it has run out. What must end is its
// effect: the period of the pulsing actors is 0 again and the selected panel looks as it did
// before.
TEST_F(WidgetPanel, LooksLikeAnyOtherOnceItsPulseIsOver) {
    const auto panel = AddPanel({100, 100, 200, 100}, "Valve");
    GetSelections().Select(panel.get());
    const QImage plain = Look();
    Set<CLitPropEnum>(*panel, u"Actor.Pulse", 1u);
    EXPECT_NE(Look(), plain);
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    EXPECT_EQ(panel->GetPulseMode(), 1);
    EXPECT_EQ(GetSelections().GetPulsingActors().GetPeriod(), 0);
    EXPECT_EQ(Look(), plain);
}

// Whatever the window, the zoom or the size of a saved image, the panel has to take the same part
// of the sheet, and its text the same part of the panel. The measures are therefore turned back
// into sheet units before they are compared.
TEST_F(WidgetPanel, AWidgetAndItsTextKeepTheirShareOfTheSheet) {
    const auto panel = AddPanel({100, 60, 200, 100}, "HHHHHHHHHH");
    ASSERT_EQ(QSizeF(panel->GetWidth(), panel->GetHeight()), QSizeF(100, 50));
    ASSERT_EQ(panel->GetTextDrawable()->GetFont().GetPointSize(), 11);
    // Divided by the two pixels per unit, so that it can be compared at other scales.
    const double textWidth = FindBlue(Look()).width() / 2.0;
    ASSERT_GT(textWidth, 20);
    // Takes the place of the sheet in the picture and derives the scale from its 300 units of
    // width. For the window of 900 by 500 the sheet is 750 wide and starts at 75, so the scale is
    // 2.5 and the panel is expected at (200, 75) with 250 by 125 pixels.
    const auto expectShare = [&](const QImage& picture, const QRectF& sheet) {
        const double scale = sheet.width() / 300;
        EXPECT_TRUE(IsNear(FindGreen(picture),
                           {sheet.topLeft() + QPointF(50, 30) * scale, QSizeF(100, 50) * scale}));
        EXPECT_NEAR(FindBlue(picture).width() / scale, textWidth, 1.5);
    };
    const auto getSheet = [&] {
        return m_core->GetPaperOutputManager()->GetPaperExtent(*m_viewport);
    };
    expectShare(Look(), {0, 0, 600, 400});

    m_window.resize(900, 500);
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == QSize(900, 500); }));
    expectShare(Look(), {75, 0, 750, 500});

    m_viewport->OnMouseWheel({{300, 200}, {}, Qt::ControlModifier}, 120);
    // Makes sure that the wheel had an effect, as the next check would otherwise only repeat the
    // one before.
    ASSERT_GT(std::abs(getSheet().width() - 750), 10);
    expectShare(Look(), getSheet());

    LitValue<CLitImageProperties> large;
    large->SetHiResolution(true);
    large->SetHiResolutionSizeX(2400);
    // Rendered much larger than the window, so the panel and its text have to scale with the
    // picture. The image holds just the sheet, hence its own rectangle as the extent below.
    const auto buffer = m_viewport->CaptureImage({.m_pSettings = &*large, .m_nBitsPerPixel = 24});
    ASSERT_TRUE(buffer);
    const QImage tiled = buffer->ToImage();
    ASSERT_GT(tiled.width(), 1800);
    expectShare(tiled, tiled.rect());
}

// Three notches in a row make one step, the drag another and the notch after it a third. Zooming
// also turns the paper on, and taking back the first step must turn it off again.
TEST_F(WidgetPanel, TheSheetIsZoomedAndMovedInStepsToUndo) {
    CLitPreferences::GetInstance().SetShowPaper(false);
    const auto getPlace = [&] { return std::pair(m_viewport->GetZoom(), m_viewport->GetPan()); };
    m_viewport->SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
    m_viewport->GetNavigator()->SetMode(LIT_NAVIGATION_PAN_PAPER);
    const std::size_t steps = GetHistory().GetDoneCount();
    // Holds the places to return to: the start, the one after zooming and the one after the drag.
    // The last notch isn't in it, being the first thing undone.
    std::vector places{getPlace()};
    for (int notch = 0; notch < 3; ++notch)
        m_viewport->OnMouseWheel({{300, 200}, {}, Qt::ControlModifier}, 120);
    places.push_back(getPlace());
    m_viewport->OnLButtonDown({{300, 200}, Qt::LeftButton, {}});
    // Two moves within one drag, which must still be a single step.
    for (const int x : {310, 350})
        m_viewport->OnMouseMove({{x, 220}, Qt::LeftButton, {}});
    m_viewport->OnLButtonUp({{350, 220}, {}, {}});
    places.push_back(getPlace());
    m_viewport->OnMouseWheel({{300, 200}, {}, Qt::ControlModifier}, -120);
    const auto last = getPlace();
    for (; !places.empty(); places.pop_back()) {
        // Each step must really change something, or the comparison after Undo would mean nothing.
        EXPECT_NE(getPlace(), places.back()) << places.size();
        GetHistory().Undo(); // also while the wheel may go on
        Look();
        // The paper is shown until the last entry is reached, that is, until the zoom that turned
        // it on is undone.
        EXPECT_EQ(CLitPreferences::GetInstance().GetShowPaper(), places.size() > 1);
        EXPECT_EQ(getPlace(), places.back()) << places.size();
    }
    EXPECT_EQ(GetHistory().GetDoneCount(), steps);
    for (int step = 0; step < 3; ++step)
        GetHistory().Redo();
    EXPECT_EQ(getPlace(), last);
}

// Some wheels and touchpads report fractions of the usual 120 per notch. Fifteen events of 8 have
// to add up to the zoom of one event of 120, in both directions.
TEST_F(WidgetPanel, FineStepsOfTheWheelMakeUpANotchOfTheSheetsZoom) {
    const auto turn = [this](int delta, int times) {
        // Starts from a zoom of 1 each time, so that the two ways of turning can be compared.
        m_viewport->ResetZoom();
        for (int step = 0; step < times; ++step)
            m_viewport->OnMouseWheel({{300, 200}, {}, Qt::ControlModifier}, delta);
        return m_viewport->GetZoom();
    };
    for (const int notch : {120, -120}) {
        const float zoom = turn(notch, 1);
        EXPECT_GT(std::abs(zoom - 1), 0.05);
        EXPECT_NEAR(turn(notch / 15, 15), zoom, 1e-3);
    }
}

// The green panel covers x from 200 to 400, the blue one from 350 to 450, so (370, 150) lies in
// both and (300, 200) only in the green one, with the part behind it.
TEST_F(WidgetPanel, DepthAndLayerDecideWhatIsSeenAndPicked) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto lower = AddPanel({200, 100, 200, 200}), upper = AddPanel({350, 100, 100, 100});
    Set<CLitPropColor>(*upper, u"Actor.Color", CLitColor(0, 0, 255));
    // Draws first, so that the pick meets the properties as they were just set.
    const auto pick = [&](const QPoint& point) {
        Look();
        return GetSelections().PickAt(GetSelections().GetPickArea(point));
    };
    EXPECT_EQ(pick({370, 150}), upper.get());
    EXPECT_FALSE(IsGreen(Look().pixel(370, 150)));
    EXPECT_EQ(pick({300, 200}), lower.get());

    // A panel that can't be seen lets the click through to the one below.
    Set<CLitPropUChar>(*upper, u"Actor.Alpha", 0);
    EXPECT_EQ(pick({370, 150}), lower.get());
    GetSelections().Select(upper.get());
    // Once selected, the invisible panel can be picked by its frame, 2 pixels from the left edge
    // at 350, but still not by its middle.
    EXPECT_EQ(pick({352, 150}), upper.get()) << "its frame is seen";
    EXPECT_EQ(pick({370, 150}), lower.get());
    GetSelections().Select(*LitValue<CLitSelection>());
    Set<CLitPropUChar>(*upper, u"Actor.Alpha", 255);

    const std::int32_t front = m_core->GetCurrentWidgetDepth() + 10;
    Set<CLitPropNumerical<std::int32_t>>(*lower, u"Widget.Depth", front);
    // A depth set by hand raises the document's counter to one above it, so that it stays ahead of
    // depths already in use.
    EXPECT_EQ(m_core->GetCurrentWidgetDepth(), front + 1);
    EXPECT_EQ(pick({370, 150}), lower.get());
    EXPECT_TRUE(IsGreen(Look().pixel(370, 150)));

    // In the background a panel lies behind the parts. The part at (300, 200) now wins, while
    // (210, 290) has no part in front and still gives the panel.
    Set<CLitProp<bool>>(*lower, u"Widget.Background", true);
    EXPECT_EQ(pick({300, 200}), part.get());
    EXPECT_EQ(pick({210, 290}), lower.get());
    EXPECT_FALSE(IsGreen(Look().pixel(300, 200)));
    EXPECT_TRUE(IsGreen(Look().pixel(210, 290)));
    EXPECT_EQ(GetSelections().CollectInRectangle({190, 280, 30, 30}).size(), 1u);
    // Even a great depth only orders panels among themselves and doesn't lift one out of the
    // background.
    Set<CLitPropNumerical<std::int32_t>>(*lower, u"Widget.Depth", 30000);
    EXPECT_EQ(pick({300, 200}), part.get());
    EXPECT_EQ(pick({210, 290}), lower.get());
}

// The label has a link, which gives it precedence in picking. That must not let it win against a
// picture that covers it.
TEST_F(WidgetPanel, APictureTakesTheClicksOnALabelThatItHides) {
    const CLitLink link(QStringLiteral("view://next"));
    const auto part = AddMesh("Plate", 0, 0);
    const auto label = AddText("HHHH", part.get(), {0, 0, 0});
    label->SetLink(link);
    // What has a link is asked wherever it lies, and this one before the picture.
    AddPlate<PlainNote>(-1, -0.6f)->SetLink(link);
    Look();
    const QPoint point = GetBox(*label).center().toPoint();
    // Without the picture the label is hit, so the later result is due to the picture alone.
    EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea(point)), label.get());
    // Spans from the label to the place of the part's origin and 60 pixels beyond on each side.
    // Normalizing is needed because the label may lie to the left of the origin or above it, which
    // would give negative lengths.
    const auto image = AddImage(QRectF(point, Project({})).normalized().adjusted(-60, -60, 60, 60));
    Look();
    EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea(point)), image.get());
}

// The image covers the part and the gizmo's place. The arrow must be drawn over it and must also
// be what a click there finds.
TEST_F(WidgetPanel, AGizmoIsHitWhereItIsDrawnOverAPicture) {
    const auto part = AddMesh("Plate", 0, 0);
    AddImage({250, 100, 200, 200});
    const QImage before = Look();
    GetSelections().SetConstraintServer(LitMake<CLitGizFactTransform>(&GetSelections()).get());
    GetSelections().Select(part.get());
    const QImage picture = Look();
    // 0.4 units are 80 pixels, so the point is (380, 200): inside the image, but outside the part,
    // which ends at 340. The highlight of the part can't be mistaken for the arrow.
    const QPoint arrow = Project({0.4f, 0, 0}).toPoint();
    EXPECT_NE(picture.pixel(arrow), before.pixel(arrow));
    EXPECT_TRUE(IsGizmoSensor(GetSelections().PickAt(GetSelections().GetPickArea(arrow))));
}

// The part reaches from 260 to 340 and the panel ends at 300, so the part is half covered. Its
// highlight must show at (330, 210) and leave the panel's pixels as they were.
TEST_F(WidgetPanel, TheColorsOfThePointerAndTheSelectionStayBehindIt) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto panel = AddPanel({200, 100, 100, 200});
    const QImage plain = Look();
    m_viewport->OnMouseMove({{320, 190}});
    const QImage hovered = Look();
    // Ends the hover, so that the second picture shows the color of the selection alone.
    m_viewport->OnMouseLeave();
    GetSelections().Select(part.get());
    for (const QImage& picture : {hovered, Look()}) {
        // Spares 5 pixels along the panel's edges and compares the inside exactly.
        EXPECT_EQ(plain.copy(205, 105, 90, 190), picture.copy(205, 105, 90, 190));
        EXPECT_NE(plain.pixel(330, 210), picture.pixel(330, 210));
    }
    GetSelections().Select(panel.get());
    // Selecting the panel itself does change its pixels, which shows that the comparison above can
    // fail.
    EXPECT_NE(plain.pixel(220, 120), Look().pixel(220, 120));
}

// A panel that covers only the text leaves the label visible and pickable. When it grows over the
// part's place as well, the label disappears and the panel takes the click. Selecting the label
// brings it back to the front.
TEST_F(WidgetPanel, HidesTheLabelOfAPartOnlyAlongWithThePartAndUntilItIsSelected) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto label = AddText("HHH", part.get(), {});
    const QPoint middle = FindInk(Look()).center();
    // 120 by 80 pixels around the middle of the text, before the part's place is included.
    const QRectF onText(middle - QPoint(60, 40), QSizeF(120, 80));
    const auto panel = AddPanel(onText);
    const auto pick = [&] { return GetSelections().PickAt(GetSelections().GetPickArea(middle)); };
    EXPECT_TRUE(FindInk(Look()).contains(middle));
    EXPECT_EQ(pick(), label.get());
    LitValue<CLitImageProperties> large;
    large->SetHiResolution(true);
    large->SetHiResolutionSizeX(2400);
    // The larger picture must follow the same rule as the view and still show the label.
    const auto tiles = m_viewport->CaptureImage({.m_pSettings = &*large, .m_nBitsPerPixel = 24});
    ASSERT_TRUE(tiles);
    EXPECT_FALSE(FindInk(tiles->ToImage()).isEmpty());

    // The united rectangle still covers the text and now also the point where the origin is seen.
    panel->SetPixelRect(onText | QRectF(Project({}), QSizeF(20, 20)), m_viewport.get());
    EXPECT_TRUE(FindInk(Look()).isEmpty());
    EXPECT_EQ(pick(), panel.get());
    GetSelections().Select(label.get());
    EXPECT_TRUE(FindInk(Look()).contains(middle));
    EXPECT_EQ(pick(), label.get());
}

// The leader of a label ends on the panel. It must be drawn over the panel there and not disappear
// behind it.
TEST_F(WidgetPanel, ShowsTheEndOfALeaderThatPointsAtIt) {
    const auto panel = AddPanel({100, 250, 100, 100});
    const QImage plain = Look();
    const auto label = AddText<CLitTextMultiplePoints>("HHH", nullptr, {});
    const auto end = LitMake<CLitAnchor2D>();
    end->m_nId = 1;
    end->SetOwner(panel.get());
    end->SetOrigin({0.5f, 0.5f, 0});
    label->AddAnchor(end.get());
    // The label takes over its new anchor only here, so this has to follow the anchor's setup.
    label->UpdateFromAnchors();
    // The area stays 10 pixels inside the panel, so a change in it can't come from the leader's
    // course outside.
    EXPECT_NE(plain.copy(110, 260, 80, 80), Look().copy(110, 260, 80, 80));
}

// With an opaque background the panel hides the part from the eye and from the pointer alike. With
// a transparent one both reach the part between the letters, while a letter still belongs to the
// panel.
TEST_F(WidgetPanel, WhatIsSeenThroughItCanBePointedAtAndShowsItsSelection) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto panel = AddPanel({200, 100, 200, 200}, "HH");
    // The gap lies within the part, which covers 260 to 340 by 160 to 240, and beside the text.
    const QPoint letter = FindBlue(Look()).center(), gap(330, 230);
    for (const bool seenThrough : {false, true}) {
        Set<CLitPropUChar>(*panel, u"ActorArrow.Bg.Opacity", std::uint8_t(seenThrough ? 0 : 255));
        const QImage plain = Look();
        const auto pick = [&](const QPoint& point) {
            return GetSelections().PickAt(GetSelections().GetPickArea(point));
        };
        EXPECT_EQ(pick(gap) == part.get(), seenThrough);
        EXPECT_EQ(pick(letter), panel.get());
        GetSelections().Select(part.get());
        EXPECT_EQ(plain.pixel(gap) != Look().pixel(gap), seenThrough);
        // Clears the selection, so that the picture taken as plain in the next round has no
        // highlight.
        GetSelections().Select(*LitValue<CLitSelection>());
    }
}

// Each drag is made twice: once to its end and undone in one step, and once broken off with
// Escape, after which the release must not move anything.
TEST_F(WidgetPanel, EachDragIsOneStepToUndo) {
    const QRectF start(100, 100, 200, 100);
    const auto panel = AddPanel(start);
    const struct {
        const char* name;
        // Where the button goes down and up. The panel covers (100, 100) to (300, 200), so the
        // first drag takes the body and the others a corner.
        QPoint from, to;
        bool keepAspect;
        // The corner opposite to the dragged one stays in place. Pulled across it, the panel isn't
        // turned over but stops at 18 by 18 pixels beside (300, 200). With the lock, 300 pixels of
        // width bring 150 of height.
        QRectF expected;
    } cases[] = {{"body", {150, 150}, {190, 170}, false, {140, 120, 200, 100}},
                 {"corner", {300, 200}, {400, 220}, false, {100, 100, 300, 120}},
                 {"across the opposite one", {100, 100}, {500, 300}, false, {282, 182, 18, 18}},
                 {"in proportion", {300, 100}, {400, 50}, true, {100, 50, 300, 150}}};
    for (const auto& drag : cases) {
        SCOPED_TRACE(drag.name);
        Set<CLitProp<bool>>(*panel, u"Widget.KeepAspectRatio", drag.keepAspect);
        GetSelections().Select(panel.get());
        Look();
        Drag(drag.from, drag.to);
        EXPECT_TRUE(IsNear(panel->GetScreenRect(), drag.expected, 0.01));
        // The leader starts in the middle of the panel and has to stay there when the panel is
        // moved or resized.
        EXPECT_LT(
            (ToPoint(panel->GetDrawable2d()->m_arrowOrigin) - panel->GetCenter()).manhattanLength(),
            0.01);
        GetHistory().Undo();
        EXPECT_TRUE(IsNear(panel->GetScreenRect(), start, 0.01));

        // Drawn again after Undo, so that the handles are where the second drag reaches for them.
        Look();
        Press(drag.from);
        MoveTo(drag.to);
        Type(Qt::Key_Escape);
        Release(drag.to);
        EXPECT_TRUE(IsNear(panel->GetScreenRect(), start, 0.01));
    }
}

// The leader starts a quarter of the way across and three quarters down. The panel is at (50, 50)
// with 100 by 20 units, so (75, 65) gives 25 / 100 and 15 / 20. This share must survive each edit
// and each Undo, also when the size follows indirectly from the text.
TEST_F(WidgetPanel, TheLeaderStartsAtItsPlaceInThePanelWhateverIsTyped) {
    const auto panel = AddPanel({100, 100, 200, 40}, "HHHH\nHHHH");
    panel->GetDrawable2d()->m_arrowOrigin = {75, 65, 0};
    // The start set by hand becomes part of the neutral state before the first edit.
    panel->CaptureNeutralSet();
    const auto getPlace = [&] {
        return QPointF(
            (panel->GetDrawable2d()->m_arrowOrigin.x - panel->GetLeft()) / panel->GetWidth(),
            (panel->GetDrawable2d()->m_arrowOrigin.y - panel->GetTop()) / panel->GetHeight());
    };
    const QPointF place = getPlace();
    std::vector<QRectF> rects;
    const auto edit = [&]<class Property>(LitRef<Property> property, auto value) {
        // Remembers the rectangle before the edit, so that the loop at the end can compare each
        // Undo with it in reverse order.
        rects.push_back(panel->GetScreenRect());
        property->SetValue(value);
        panel->ChangeProperty(property, true);
        EXPECT_LT((getPlace() - place).manhattanLength(), 1e-4) << qPrintable(property->GetName());
    };
    edit(LitMake<Real>(u"Widget.Left"), 20.0f);
    edit(LitMake<Real>(u"Widget.Height"), 40.0f);
    edit(LitMake<CLitProp<bool>>(u"Widget.KeepAspectRatio"), true);
    edit(LitMake<Real>(u"Widget.Width"), 50.0f);
    // The height was 40 at a width of 100 when the lock was turned on, so a width of 50 halves it.
    EXPECT_FLOAT_EQ(panel->GetHeight(), 20);
    edit(LitMake<CLitProp<bool>>(u"Widget.Autofit"), true);
    edit(LitMake<CLitPropString>(u"Text.String"), QStringLiteral("H"));
    edit(LitMake<CLitPropNumerical<std::uint32_t>>(u"Text.Height"), 30u);
    const QRectF fitted = panel->GetScreenRect();
    edit(LitMake<CLitProp<bool>>(u"Widget.Autofit"), false);
    // Without the fitting the panel keeps the size that its text last gave it, rather than the one
    // from before.
    EXPECT_TRUE(IsNear(panel->GetScreenRect(), fitted, 0.01));
    for (; !rects.empty(); rects.pop_back()) {
        GetHistory().Undo();
        EXPECT_TRUE(IsNear(panel->GetScreenRect(), rects.back(), 0.01));
        EXPECT_LT((getPlace() - place).manhattanLength(), 1e-4);
    }
}

// A change of unit or lock turns the same place into other numbers, and the picture must not show
// it. Tried for an image and a text on the screen.
TEST_F(WidgetPanel, APanelStaysWhereItIsInAnotherUnitAndWithoutItsLock) {
    const QRectF place(90, 120, 120, 60);
    const LitRef<CLit2dWidgetPanel> panels[] = {
        AddImage<CLit2dWidgetImage, CLitDraw2dWidgetImage>(place),
        AddPanel<CLit2dWidgetText, CLitDraw2dWidgetText>(place, "Screen")};
    // Each of the two switches is turned twice in alternation, which leads through the four
    // combinations and back to the first.
    for (const auto& panel : panels)
        for (const QStringView key : {u"Widget.Relative", u"Widget.KeepAspectRatio",
                                      u"Widget.Relative", u"Widget.KeepAspectRatio"}) {
            const auto value = LitMake<CLitProp<bool>>(key);
            // Reads the present value and sets its opposite, so the test doesn't depend on the
            // defaults of the two kinds.
            value->SetValue(
                !static_cast<CLitProp<bool>&>(*panel->GetPropertyById(value->GetID())).GetValue());
            panel->ChangeProperty(value, true);
            EXPECT_TRUE(IsNear(panel->GetScreenRect(), place, 0.01)) << qPrintable(key.toString());
            EXPECT_LT((ToPoint(panel->GetDrawable2d()->m_arrowOrigin) - panel->GetCenter())
                          .manhattanLength(),
                      0.01);
        }
}

// Turning the lock off and then undoing that gives the image its lock back. Fitting the image to
// its proportions must not push the start of the leader aside either time.
TEST_F(WidgetPanel, TheLeaderOfAnImageStaysWhenTheImageGetsItsLockBack) {
    const auto image = AddImage<CLit2dWidgetImage, CLitDraw2dWidgetImage>({100, 100, 200, 100});
    Set<CLitProp<bool>>(*image, u"Widget.KeepAspectRatio", true);
    image->CaptureNeutralSet();
    // A copy, as the drawable's own value is what the edits might change.
    const sglVec3f start = image->GetDrawable2d()->m_arrowOrigin;
    const auto lock = LitMake<CLitProp<bool>>(u"Widget.KeepAspectRatio");
    lock->SetValue(false);
    image->ChangeProperty(lock, true);
    EXPECT_TRUE(image->GetDrawable2d()->m_arrowOrigin.equals(start, 1e-4));
    GetHistory().Undo();
    EXPECT_TRUE(image->GetDrawable2d()->m_arrowOrigin.equals(start, 1e-4));
}

// The area is created with a width of 300 pixels, which is 150 units on the sheet. The number
// follows the unit, while the rectangle on the screen stays.
TEST_F(WidgetPanel, AnImageAreaStaysWhereItIsInAnotherUnit) {
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(*m_core, 0, true);
    ASSERT_TRUE(area);
    const QRectF place = area->GetScreenRect();
    for (const bool onPaper : {false, true}) {
        const auto value = LitMake<CLitProp<bool>>(u"Widget.PixelMode");
        value->SetValue(onPaper);
        area->ChangeProperty(value, true);
        EXPECT_FLOAT_EQ(area->GetWidth(), onPaper ? 150 : 300);
        EXPECT_TRUE(IsNear(area->GetScreenRect(), place, 0.01));
    }
    GetHistory().Undo();
    EXPECT_TRUE(IsNear(area->GetScreenRect(), place, 0.01));
}

// With the lock on, a square picture keeps the width of 200 pixels and raises the height from 100
// to 200. Undo must bring back the picture and its height together.
TEST_F(WidgetPanel, AnotherPictureBringsItsProportions) {
    const auto image = AddImage({100, 100, 200, 100});
    Set<CLitProp<bool>>(*image, u"Widget.KeepAspectRatio", true);
    QImage square(32, 32, QImage::Format_RGB888);
    square.fill(Qt::green);
    const QTemporaryDir folder;
    ASSERT_TRUE(square.save(folder.filePath("square.bmp")));
    const auto path = LitMake<CLitPropPath>(u"Texture.Map.Path");
    path->SetValue(folder.filePath("square.bmp"));
    image->ChangeProperty(path, true);
    // The leader's start has to follow the new middle of the image, after the change as well as
    // after Undo and Redo.
    const auto expectLeaderInTheMiddle = [&] {
        EXPECT_LT(
            (ToPoint(image->GetDrawable2d()->m_arrowOrigin) - image->GetCenter()).manhattanLength(),
            0.01);
    };
    expectLeaderInTheMiddle();
    EXPECT_TRUE(IsNear(FindGreen(Look()), {100, 100, 200, 200}));
    GetHistory().Undo();
    expectLeaderInTheMiddle();
    // The former picture is green only in its upper half, hence 50 of its 100 pixels.
    EXPECT_TRUE(IsNear(FindGreen(Look()), {100, 100, 200, 50}, 2));
    GetHistory().Redo();
    expectLeaderInTheMiddle();
    SaveAndReopen();
    EXPECT_TRUE(IsNear(FindGreen(Look()), {100, 100, 200, 200}));
}

// One length is typed and the other follows from the lock. The file must hold the derived one too,
// or the reopened panel would have another shape.
TEST_F(WidgetPanel, PanelsThatKeptTheirProportionsHaveThemInTheFile) {
    const struct {
        LitRef<CLit2dWidgetPanel> m_panel;
        QStringView m_key;
        // In sheet units: 150 units are 300 pixels of width, which is 1.5 times the former 200 and
        // raises a height of 40 to 60. In the last case 30 units of height are 60 pixels and bring
        // the width from 160 to 120.
        float m_fLength;
        QRectF m_place;
    } cases[] = {{AddPanel({100, 100, 200, 40}, "HHHH"), u"Widget.Width", 150, {100, 100, 300, 60}},
                 {AddImage({100, 200, 200, 100}), u"Widget.Width", 150, {100, 200, 300, 150}},
                 {AddImage({420, 100, 160, 80}), u"Widget.Height", 30, {420, 100, 120, 60}}};
    for (const auto& [panel, key, length, place] : cases) {
        const auto edit = [&]<class Property>(LitRef<Property> property, auto value) {
            property->SetValue(value);
            panel->ChangeProperty(property, true);
        };
        edit(LitMake<CLitProp<bool>>(u"Widget.KeepAspectRatio"), true);
        edit(LitMake<Real>(key), length);
        EXPECT_TRUE(IsNear(panel->GetScreenRect(), place));
        // The images lose their lock before saving, so that their height can't be derived again
        // from the picture. The text panel has no texture and keeps its lock.
        if (panel->GetShownTexture())
            edit(LitMake<CLitProp<bool>>(u"Widget.KeepAspectRatio"), false);
    }
    const QImage before = Look();
    SaveAtRestAndReopen();
    EXPECT_LT(CountDifferences(Look(), before), 30);
}

// A frozen panel neither moves nor gets selected by a drag. A linked one reserves its body for
// following the link and can be moved by the 3 pixels next to its edge.
TEST_F(WidgetPanel, FrozenPanelsStayAndLinkedOnesMoveByTheirEdge) {
    const QRectF start(100, 100, 200, 100);
    const auto panel = AddPanel(start);
    for (const std::uint32_t mode : {LIT_FREEZE, LIT_FREEZE_IN_PLAYER}) {
        Set<CLitPropEnum>(*panel, u"Widget.Freeze", mode);
        Look();
        Drag({150, 150}, {190, 170});
        EXPECT_EQ(panel->GetScreenRect(), start);
        EXPECT_FALSE(GetSelected().contains(panel.get()));
    }
    Set<CLitPropEnum>(*panel, u"Widget.Freeze", 0u);
    CLitLink link;
    link.m_strValue = "view://next";
    panel->SetLink(link);
    // Begins in the middle, so it mustn't move the panel.
    Drag({150, 150}, {190, 170});
    EXPECT_EQ(panel->GetScreenRect(), start);
    Drag({103, 150}, {123, 150});
    EXPECT_EQ(panel->GetScreenRect(), start.translated(20, 0));
    // Also when a pulse is over.
    Set<CLitPropEnum>(*panel, u"Actor.Pulse", 1u);
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    // The panel has moved by 20 pixels, so its left edge is at 120 and the grip at 123.
    Drag({123, 150}, {143, 150});
    EXPECT_EQ(panel->GetScreenRect(), start.translated(40, 0));
}

// The second panel is pulled to the left, to the lower right and to the top. When the first of the
// two meets an edge both must stop, so that their distance of (160, 100) is kept.
TEST_F(WidgetPanel, SeveralStopTogetherAtTheEdgeOfTheSheet) {
    const auto first = AddPanel({40, 100, 80, 40}), second = AddPanel({200, 200, 80, 40});
    for (const QPoint pointer : {QPoint(20, 170), QPoint(590, 390), QPoint(240, 5)}) {
        // The selection is made anew in each round, but the panels go on from where the last drag
        // left them.
        LitValue<CLitSelection> both;
        both->Add(first.get());
        both->Add(second.get());
        GetSelections().Select(*both);
        Look();
        Drag(second->GetScreenRect().center().toPoint(), pointer);
        EXPECT_EQ(second->GetScreenRect().topLeft() - first->GetScreenRect().topLeft(),
                  QPointF(160, 100));
        EXPECT_TRUE(QRectF(Look().rect()).contains(first->GetScreenRect()));
    }
}

// The pointer moves up by 215 pixels, but the image on the screen has only 60 above it. Both stop
// there, which leaves the panel at 200 - 60 = 140. It must not matter whether the image counts in
// shares of the view or in pixels.
TEST_F(WidgetPanel, WhatIsPlacedInTheViewIsNotDraggedOutOfIt) {
    const auto panel = AddPanel({200, 200, 80, 40});
    const auto badge = AddImage<CLit2dWidgetImage, CLitDraw2dWidgetImage>({40, 60, 80, 40});
    for (const bool relative : {false, true}) {
        Set<CLitProp<bool>>(*badge, u"Widget.Relative", relative);
        // Puts both back, because the round before has moved them and the unit has just changed.
        badge->SetPixelRect({40, 60, 80, 40}, m_viewport.get());
        panel->SetPixelRect({200, 200, 80, 40}, m_viewport.get());
        LitValue<CLitSelection> both;
        both->Add(panel.get());
        both->Add(badge.get());
        GetSelections().Select(*both);
        Look();
        Drag({240, 220}, {240, 5});
        EXPECT_NEAR(badge->GetScreenRect().top(), 0, 0.1) << relative;
        EXPECT_NEAR(panel->GetScreenRect().top(), 140, 0.1) << relative;
    }
    // The rest of a large one can be seen.
    badge->SetPixelRect({0, 0, 900, 40}, m_viewport.get());
    GetSelections().Select(badge.get(), true);
    Look();
    Drag({300, 20}, {100, 20});
    // An image 900 pixels wide can't fit into the view of 600, so it may be moved beyond the edge,
    // here by the full 200 pixels.
    EXPECT_NEAR(badge->GetScreenRect().left(), -200, 0.1);
}

// The end of the leader is dragged from the first part to the second, past a label in front of it.
// From then on it belongs to that part and moves along with it.
TEST_F(WidgetPanel, TheLeaderIsDroppedOnAPartAndFollowsIt) {
    const auto first = AddMesh("First", 0, 0), second = AddMesh("Second", 1, 0);
    const auto panel = AddPanel({40, 180, 80, 40});
    Set<CLitPropEnum>(*panel, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_LINE));
    Set<CLitPropColor>(*panel, u"Text.Attach.Line.Color", CLitColor(0, 0, 255));
    Set<Real>(*panel, u"Text.Attach.Line.Width", 2.0f);
    panel->SetTarget(first.get(), {0, 0, 0});
    // The leader is the blue that reaches farthest to the right, and ends at the first part's
    // origin in the middle of the view.
    EXPECT_NEAR(FindInk(Look()).right(), 300, 3);

    // Lies before the second part, so that the drop has something nearer to the eye that it must
    // ignore.
    AddText("HHH", nullptr, {1, 0, 0.5f}, {0, 0, 0});
    GetSelections().Select(panel.get());
    Look();
    Drag({300, 200}, {500, 200});
    EXPECT_EQ(panel->FindAnchor(LIT_HANDLE_TARGET)->GetOwner(), second.get()) << "not the label";
    EXPECT_EQ(Seen(panel->FindAnchor(LIT_HANDLE_TARGET)), QPoint(500, 200));
    // Takes the selection from the panel, whose handles would otherwise count among the ink.
    GetSelections().Select(first.get());
    second->SetWorldFrame(At(0.25f));
    // The part was built at 1 and its frame is moved by 0.25, so the end is at 300 + 1.25 * 200 =
    // 550.
    EXPECT_NEAR(FindInk(Look()).right(), 550, 5);

    std::vector<FramedComponent> components;
    panel->GetFramedComponents(components);
    ASSERT_EQ(components.size(), 3u);
    CLitDrawComponent::Segments outline;
    components[0].m_pComponent->Vectorize(outline, {}, &m_viewport->GetRenderer().GetDC());
    ASSERT_EQ(outline[0].size(), 4u);
    // The outline comes in units of the scene: the panel's corner at the pixels (40, 180) is (40 -
    // 300) / 200 = -1.3 and (200 - 180) / 200 = 0.1.
    EXPECT_NEAR(outline[0][0][0].x, -1.3, 1e-3);
    EXPECT_NEAR(outline[0][0][0].y, 0.1, 1e-3);
}

// A leader that is turned on for the first time needs an end in the view. The scene's origin would
// be a useless one here, as part and camera both stand 40 units away from it.
TEST_F(WidgetPanel, ANewLeaderPointsAtWhatIsSeenBesideThePanel) {
    const auto panel = AddPanel({100, 250, 200, 100});
    // The origin lies far beyond the edge.
    AddMesh("Plate", 40, 0);
    CLitFrame eye = m_viewport->GetCamera()->GetFrame();
    eye.SetOrigin(eye.GetOrigin() + sglVec3f{40, 0, 0});
    m_viewport->GetCamera()->SetFrame(eye);
    Look();
    // Made as a step in the history, unlike the settings of other tests, because it is undone
    // below.
    Change<CLitPropEnum>(*panel, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_LINE));
    const auto getEnd = [&] { return panel->GetDrawable2d()->GetLeader(m_viewport.get())->m_end; };
    // (450, 300) is at the height of the panel's middle, halfway between its right edge at 300 and
    // that of the view at 600.
    EXPECT_LE((ToPoint(getEnd()) - QPointF(450, 300)).manhattanLength(), 3);
    GetHistory().Undo();
    // Undo also takes back the end that was chosen, not just the kind of leader.
    EXPECT_EQ(panel->FindAnchor(LIT_HANDLE_TARGET)->GetOrigin(), sglVec3f());
}

// The bend of the leader is placed by hand while the sheet is seen enlarged. It must keep its
// place relative to the image at another zoom and in another window.
TEST_F(WidgetPanel, AUserShapedLeaderStaysAtItsPictureHoweverLargeTheSheetIsSeen) {
    const auto part = AddMesh("Part", 1, 0);
    const auto image = AddImage({250, 150, 80, 40});
    Set<CLitPropEnum>(*image, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_USER));
    image->SetTarget(part.get(), {1, 0, 0});
    GetSelections().Select(image.get());
    m_viewport->SetZoom(0.5f, false);
    Look();
    const auto getStart = [&] {
        return ToPoint(image->FindAnchor(LIT_HANDLE_LEADER_CENTER)->GetOrigin());
    };
    // At a zoom of 0.5 the image of 80 by 40 pixels is seen at 160 by 80, so 80 pixels below its
    // middle is exactly one image height. This is the measure that check uses at each size.
    Drag(getStart().toPoint(), image->GetScreenRect().center().toPoint() + QPoint(0, 80));
    const auto check = [&](const char* when) {
        Look();
        const QRectF rect = image->GetScreenRect();
        const QPointF below = rect.center() + QPointF(0, rect.height());
        EXPECT_LT((getStart() - below).manhattanLength(), 3) << when;
    };
    check("enlarged");
    m_viewport->SetZoom(1, false);
    check("whole");
    m_window.resize(900, 600);
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == QSize(900, 600); }));
    check("in a larger window");
}

// The leader runs level from the panel's middle at (100, 200) to the origin at (300, 200), and the
// handle sits beside its midpoint. It can move only across the line, so of the pointer's (230,
// 170) just the height counts. Above the line the curvature turns negative.
TEST_F(WidgetPanel, TheCurveHandleFollowsThePointer) {
    const auto panel = AddPanel({60, 180, 80, 40});
    Set<CLitPropEnum>(*panel, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_ARC_TOOLTIP));
    Set<Real>(*panel, u"Text.Attach.Line.Curvature", 50.0f);
    GetSelections().Select(panel.get());
    Look();
    const auto getHandle = [&] {
        return ToPoint(panel->FindAnchor(LIT_HANDLE_CURVE)->GetOrigin()).toPoint();
    };
    ASSERT_EQ(getHandle(), QPoint(200, 241));
    Drag(getHandle(), {230, 170});
    EXPECT_EQ(getHandle(), QPoint(200, 170));
    EXPECT_LT(panel->GetAttachLine()->m_fCurvature, 0);
}

// What a shape cuts off must be neither seen nor picked, and must not cast a shadow either.
TEST_F(WidgetPanel, ImagesAreCutToTheirShapeForTheEyeThePointerAndTheShadow) {
    const auto image = AddImage({100, 100, 200, 100});
    const QImage plain = Look();
    EXPECT_TRUE(IsNear(FindGreen(plain), {100, 100, 200, 50}, 2));
    // The upper half of the mask is black, which hides the image there. The three points lie in
    // that half, so none of them is shown with the mask.
    Set<CLitPropPath>(*image, u"Texture.Mask", WriteImage("mask.bmp", Qt::black, Qt::white));
    // Seen from the middle (200, 150) in shares of 100 and 50 pixels, the flank is at 0.65 and
    // 0.6. The squares add up to 0.78, so it is inside the ellipse, but the plain sum of 1.25 puts
    // it outside the rhombus. The corner, at 0.9 and 0.9, is outside both.
    const QPoint corner(110, 105), flank(135, 120), middle(200, 130);
    const struct {
        LitImageShape shape;
        bool corner, flank, middle;
    } cases[] = {{LIT_SHAPE_ELLIPSE, false, true, true},
                 {LIT_SHAPE_RHOMBUS, false, false, true},
                 {LIT_SHAPE_USER, false, false, false},
                 {LIT_SHAPE_NONE, true, true, true}};
    for (const auto& cut : cases) {
        SCOPED_TRACE(cut.shape);
        Set<CLitPropEnum>(*image, u"Widget.Shape", std::uint32_t(cut.shape));
        const QImage picture = Look();
        for (const auto& [point, shown] :
             {std::pair{corner, cut.corner}, {flank, cut.flank}, {middle, cut.middle}}) {
            EXPECT_EQ(IsGreen(picture.pixel(point)), shown);
            // A depth of 0 means that the image isn't hit at this point.
            EXPECT_EQ(image->GetScreenPickDepth(point.x(), point.y()) != 0, shown);
        }
    }

    Set<CLitProp<bool>>(*image, u"Widget.ShadowEnable", true);
    Set<CLitPropEnum>(*image, u"Widget.ShadowPredefType", 2u);
    // Compares with the picture taken before the shadow. The limit of 30 keeps small differences
    // from counting as shade.
    const auto isShaded = [&](const QPoint& point) {
        return qGray(Look().pixel(point)) < qGray(plain.pixel(point)) - 30;
    };
    // Two pixels below the lower edge at 200 there is shade, but two pixels above the upper edge
    // there is none.
    EXPECT_TRUE(isShaded({110, 202}));
    EXPECT_FALSE(isShaded({200, 98}));
    Set<CLitPropEnum>(*image, u"Widget.Shape", std::uint32_t(LIT_SHAPE_ELLIPSE));
    // At x = 110 the ellipse already ends at about y = 172, so the shadow no longer reaches the
    // point that it darkened for the rectangle. Below the ellipse's lowest point it is still
    // there.
    EXPECT_FALSE(isShaded({110, 202}));
    EXPECT_TRUE(isShaded({200, 201}));
}

// The shape asks for a mask, but neither path leads to one. The image is then shown uncut instead
// of vanishing.
TEST_F(WidgetPanel, APictureWithoutItsMaskIsShownWhole) {
    const auto image = AddImage({100, 100, 200, 100});
    const QImage plain = Look();
    Set<CLitPropEnum>(*image, u"Widget.Shape", std::uint32_t(LIT_SHAPE_USER));
    for (const char* const mask : {"", "missing.bmp"}) {
        Set<CLitPropPath>(*image, u"Texture.Mask", QString(mask));
        EXPECT_LT(CountDifferences(Look(), plain), 30) << mask;
    }
}

// The mask is given by its bare name and lies in one of the extra folders. It is black throughout,
// so the image disappears only if the mask has been found; without it the image would be shown
// whole.
TEST_F(WidgetPanel, AMaskIsFoundWherePicturesAre) {
    const auto image = AddImage({100, 100, 200, 100});
    const QFileInfo mask(WriteImage("mask.bmp", Qt::black, Qt::black));
    GetDataPathSet().SetExtraFolders({mask.path()});
    // The folders are a setting beyond this document, so they are reset even when the test ends
    // early.
    const auto reset = qScopeGuard([] { GetDataPathSet().SetExtraFolders({}); });
    Set<CLitPropEnum>(*image, u"Widget.Shape", std::uint32_t(LIT_SHAPE_USER));
    Set<CLitPropPath>(*image, u"Texture.Mask", mask.fileName());
    EXPECT_FALSE(FindGreen(Look()).isValid());
}

// The picture's 64 by 32 pixels are shown at 3.125 times their size. The view's (200, 150) falls
// on column 32 in the opaque part, (200, 112) on row 3 in the transparent margin, and x = 237 on
// column 43, which is half transparent.
TEST_F(WidgetPanel, NoShapeShowsWhatIsTransparentInAnImage) {
    // A green drawing; nobody sees that the pixels around it are green, too.
    QImage drawing(64, 32, QImage::Format_ARGB32);
    drawing.fill(qRgba(0, 255, 0, 0));
    for (int y = 8; y < 24; ++y)
        for (int x = 16; x < 48; ++x)
            drawing.setPixel(x, y, x < 40 ? qRgb(0, 255, 0) : qRgba(0, 255, 0, 100));
    const QTemporaryDir folder;
    ASSERT_TRUE(drawing.save(folder.filePath("drawing.png")));
    const auto image = AddImage({100, 100, 200, 100});
    QRgb faint = 0;
    Set<CLitPropPath>(*image, u"Texture.Map.Path", folder.filePath("drawing.png"));
    for (const LitImageShape shape :
         {LIT_SHAPE_NONE, LIT_SHAPE_AUTO, LIT_SHAPE_USER, LIT_SHAPE_ELLIPSE, LIT_SHAPE_RHOMBUS}) {
        SCOPED_TRACE(shape);
        Set<CLitPropEnum>(*image, u"Widget.Shape", std::uint32_t(shape));
        const QImage picture = Look();
        for (const auto& [point, shown] :
             {std::pair{QPoint(200, 150), true}, {QPoint(200, 112), false}}) {
            EXPECT_EQ(IsGreen(picture.pixel(point)), shown);
            EXPECT_EQ(image->GetScreenPickDepth(point.x(), point.y()) != 0, shown);
        }
        const QRgb seen = picture.pixel(237, 150);
        // The first shape in the list sets the measure for the others, so LIT_SHAPE_NONE has to
        // stay in front.
        if (shape == LIT_SHAPE_NONE) faint = seen;
        EXPECT_EQ(seen, faint) << "half transparent";
    }
}

// Covers the two alignments, the cutting of a line that is too wide, and the fitting of the panel
// to its text.
TEST_F(WidgetPanel, TextIsAlignedClippedAndFitted) {
    const auto panel = AddPanel({100, 100, 200, 100}, "H\nHH\n");
    Set<CLitPropNumerical<std::uint32_t>>(*panel, u"Text.Height", 36u);
    // The panel's edges are at 100 and 300, so the text has to begin within 12 pixels of the left
    // one, and end within 12 of the right one once it is aligned there.
    EXPECT_LT(FindInk(Look()).left(), 112);
    Set<CLitPropEnum>(*panel, u"Text.Alignment", std::uint32_t(LIT_LINES_RIGHT));
    EXPECT_GT(FindInk(Look()).right(), 288);

    Set<CLitPropString>(*panel, u"Actor.Name", "HHHHHHHHHHHHHH");
    // The placeholder is replaced by the name set above, whose 14 letters are wider than the
    // panel. The ink must stop at the panel's edge instead of running over it.
    panel->SetText("$(Actor.Name)\nH\n");
    EXPECT_NEAR(FindInk(Look()).left(), 100, 8);
    EXPECT_GE(FindInk(Look()).left(), 100);
    Set<CLitProp<bool>>(*panel, u"Widget.Autofit", true);
    // In sheet units, for the text height of 36 set above: 3.6 * 36 * 0.3527 is about 45.7.
    EXPECT_NEAR(panel->GetHeight(), 3.6 * 36 * 0.3527, 0.01);
    const QImage fitted = Look();
    EXPECT_NEAR(FindInk(fitted).width(), FindGreen(fitted).width() - 14, 4);
    // The text now decides the size, so the corner can't be dragged.
    EXPECT_FALSE(panel->FindAnchor(LIT_HANDLE_TOP_LEFT)->m_bDraggable);
}

// A text on the screen isn't part of the sheet, so zooming the sheet must leave its ink at the
// same pixels, whether the panel is placed in shares of the view or in pixels.
TEST_F(WidgetPanel, ATextOnTheScreenFillsItsPanelHoweverTheSheetIsZoomed) {
    const QRectF place(200, 150, 200, 60);
    const auto panel = AddPanel<CLit2dWidgetText, CLitDraw2dWidgetText>(place, "Pump");
    for (const bool relative : {true, false}) {
        Set<CLitProp<bool>>(*panel, u"Widget.Relative", relative);
        // The place is given again because the unit has just changed, and the zoom goes back to 1
        // for the picture that serves as measure.
        panel->SetPixelRect(place, m_viewport.get());
        m_viewport->SetZoom(1, false);
        const QRect ink = FindInk(Look());
        EXPECT_FALSE(ink.isEmpty());
        for (const float zoom : {0.3f, 3.0f}) {
            m_viewport->SetZoom(zoom, false);
            EXPECT_EQ(FindInk(Look()), ink) << relative << ' ' << zoom;
        }
    }
}

// The number of a new image has to come from the names in the opened file. A counter that started
// again would sooner or later give a name that is taken.
TEST_F(WidgetPanel, NewImagesAreNumberedAfterThoseOfTheFile) {
    AddImage({20, 20, 120, 60})->SetDisplayName("Image 2D 7");
    SaveAndReopen();
    const auto next = CLit2dWidgetImagePaperSpace::Create(*m_viewport, {0, 0, 9, 9}, nullptr, {});
    EXPECT_EQ(next->GetDisplayName(), "Image 2D 8");
}

// Text and image, each on the sheet and on the screen, get settings unlike their defaults. Each
// must have the same properties in a copy, and the document the same picture after reopening.
TEST_F(WidgetPanel, EveryKindOfPanelSurvivesAFileAndACopy) {
    const auto part = AddMesh("Plate", 1, -0.6f);
    const auto text = AddPanel({20, 20, 120, 60}, "Paper");
    const auto image = AddImage({160, 20, 120, 60});
    const auto screenText =
        AddPanel<CLit2dWidgetText, CLitDraw2dWidgetText>({20, 120, 120, 60}, "Screen");
    const auto screenImage =
        AddImage<CLit2dWidgetImage, CLitDraw2dWidgetImage>({160, 120, 120, 60});
    Set<CLitPropEnum>(*image, u"Widget.Shape", std::uint32_t(LIT_SHAPE_USER));
    Set<CLitPropPath>(*image, u"Texture.Mask", WriteImage("mask.bmp", Qt::white, Qt::gray));
    Set<CLitPropEnum>(*screenImage, u"Widget.Shape", std::uint32_t(LIT_SHAPE_ELLIPSE));
    Set<CLitProp<bool>>(*screenImage, u"ActorCurve.Border", true);
    Set<CLitProp<bool>>(*text, u"Widget.ShadowEnable", true);
    // Near a preset, which must not replace it.
    text->GetPaperDrawable()->m_shadow = {17.7f, 255, 0.4f, 0};
    Set<CLitPropEnum>(*screenText, u"Text.DrawAnchor", std::uint32_t(LIT_ATTACH_USER));
    screenText->SetTarget(part.get(), {1, -0.6f, 0});
    // The third argument allows the area to be created; with false, as further down, it is only
    // looked for.
    ASSERT_TRUE(FindOrCreateWidgetArea(*m_core, LIT_AREA_DETAIL_VIEW, true));

    const auto describe = [](const CLitModifiable& object) {
        platform::XmlDocument document;
        document.parse(QByteArray("<Values/>"));
        object.CreatePropertySet()->WriteXml(document.documentElement());
        return document.toText().toStdString();
    };
    for (const CLit2dWidgetPanel* panel : std::initializer_list<CLit2dWidgetPanel*>{
             text.get(), image.get(), screenText.get(), screenImage.get()}) {
        // The copies are compared without attached geometry, and the flag falls back at the end of
        // each round.
        const QScopedValueRollback detached(CLitActor::s_bCloneAttachesGeometry, false);
        EXPECT_EQ(describe(*LitClone(*panel)), describe(*panel));
    }

    const auto former = m_core;
    const QImage before = Look();
    SaveAndReopen();
    // The four panels and the area.
    EXPECT_EQ(GetScene().Get2dWidgets().size(), 5u);
    EXPECT_TRUE(FindOrCreateWidgetArea(*m_core, LIT_AREA_DETAIL_VIEW, false));
    // The kind of an area must survive as well: the reopened one is found as a detail view and not
    // as an area of kind 0.
    EXPECT_FALSE(FindOrCreateWidgetArea(*m_core, 0, false));
    EXPECT_LT(CountDifferences(Look(), before), 30);
}

// An area lets clicks on its inside through to the scene and reacts only at its frame and its
// buttons. One button fits it to what is selected, another closes it.
TEST_F(WidgetPanel, AnAreaIsDraggedByItsFrameFittedAndClosedByItsButtons) {
    const auto part = AddMesh("Plate", 0, 0);
    const QImage plain = Look();
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(*m_core, 0, true, true);
    ASSERT_TRUE(area);
    // Asking for the high-resolution kind finds the area made for kind 0 instead of creating a
    // second one.
    EXPECT_EQ(FindOrCreateWidgetArea(*m_core, LIT_AREA_HI_RES_IMAGE, true), area);
    // In sheet units; on the screen this is (150, 100) with 300 by 200 pixels.
    EXPECT_EQ(area->GetPaperRect(), QRectF(75, 50, 150, 100));
    // Outside the area the view is darkened, inside it stays as it was.
    EXPECT_LT(qGray(Look().pixel(50, 200)), qGray(plain.pixel(50, 200)) - 20);
    EXPECT_EQ(Look().pixel(200, 200), plain.pixel(200, 200));

    Click({300, 200});
    EXPECT_EQ(GetSelected(), Objects{part.get()});
    Click({405, 115});
    // The part is 80 pixels wide and the fit leaves 2 on each side, which gives 258 to 342.
    EXPECT_TRUE(IsNear(area->GetScreenRect(), {258, 158, 84, 84}, 0.1));
    // To an assembly, too, also to that of everything.
    const auto group = AddGroup("Assembly");
    group->AddChild(part.get());
    for (CLitKAssyGroup* const chosen : {group.get(), static_cast<CLitKAssyGroup*>(&GetRoot())}) {
        // The button moves along with the area, so the area returns to its first place to have it
        // at (405, 115) again.
        area->SetPixelRect({150, 100, 300, 200}, m_viewport.get());
        GetSelections().Select(chosen, true);
        Look();
        Click({405, 115});
        EXPECT_TRUE(IsNear(area->GetScreenRect(), {258, 158, 84, 84}, 0.1));
        EXPECT_EQ(GetSelected(), Objects{chosen});
    }
    Set<CLitPropEnum>(*area, u"ActorArea.Shape", std::uint32_t(LIT_AREA_CIRCLE));
    area->FitToActors({part.get()});
    // A circle around the square of 80 pixels has its diagonal as diameter, about 113.
    EXPECT_NEAR(area->GetScreenRect().width(), 80 * std::sqrt(2), 0.1);
    GetHistory().Undo();
    Set<CLitPropEnum>(*area, u"ActorArea.Shape", std::uint32_t(LIT_AREA_RECTANGLE));

    // Undo moves it back at once, whatever is selected, and whatever panel lies below.
    const auto panel = AddPanel({250, 165, 100, 60});
    for (CLitModifiable* const chosen : {static_cast<CLitModifiable*>(m_viewport.get()),
                                         static_cast<CLitModifiable*>(part.get())}) {
        GetSelections().Select(chosen, true);
        Look();
        // Grips the left side of the frame at 258, with the new panel lying below it, and moves it
        // by 100 pixels.
        Drag({260, 220}, {160, 220});
        EXPECT_TRUE(IsNear(area->GetScreenRect(), {158, 158, 84, 84}, 0.1));
        // The dragged area becomes selected when just the viewport was chosen before, but it
        // doesn't take the selection away from a part.
        EXPECT_EQ(GetSelected(), Objects{chosen == part.get() ? chosen : area});
        GetHistory().Undo();
        EXPECT_TRUE(IsNear(area->GetScreenRect(), {258, 158, 84, 84}, 0.1));
    }
    // The click isn't meant for what lies behind the button.
    for (const auto& [chosen, left] : std::vector<std::pair<CLitModifiable*, Objects>>{
             {m_viewport.get(), {m_viewport.get()}}, {group.get(), {group.get()}}, {area, {}}}) {
        GetSelections().Select(chosen, true);
        Look();
        Click({324, 174});
        EXPECT_FALSE(area->IsVisible());
        // Closing leaves the selection alone, except that a selected area drops out of it when it
        // disappears.
        EXPECT_EQ(GetSelected(), left);
        // Shown again for the next round, which needs its button.
        GetManager().SetActorVisibilityMode(area, LIT_MODE_SHOWN);
    }
}

// Five notches back make the sheet smaller than the window. The area's left side must still follow
// the pointer to x = 4, beyond the edge of the sheet.
TEST_F(WidgetPanel, AnAreaIsDraggedOverAllThatIsSeenAlsoBesideTheSheet) {
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(*m_core, 0, true);
    for (int notch = 0; notch < 5; ++notch)
        m_viewport->OnMouseWheel({{300, 200}, {}, Qt::ControlModifier}, -120);
    Look();
    const QRectF start = area->GetScreenRect();
    // On the left side of the frame at half the height of the view.
    const QPoint grip(int(start.left()), 200);
    Drag(grip, {4, 200});
    EXPECT_NEAR(area->GetScreenRect().left(), 4, 2);
}

// The outer document refers to another one that has an area of its own. After loading, saving and
// reopening, the outer one must show its own area or none, but not the one that came in with its
// part.
TEST_F(WidgetPanel, AnAreaStaysWhereItIsWhenOtherDocumentsWithOneJoinIts) {
    CLit2dWidgetArea* area = FindOrCreateWidgetArea(*m_core, 0, true);
    ASSERT_TRUE(area);
    const QTemporaryDir folder;
    const QString unit = folder.filePath("unit.vrkXml"), outer = folder.filePath("outer.vrkXml");
    // Saved while the area exists, so the unit brings one along.
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, unit, {}));
    for (const QByteArray own : {"", R"(<CLit2dWidgetArea Ident="own"><Neutral>
        <Widget.Left Value="20"/><Widget.Top Value="10"/><Widget.Width Value="30"/>
        <Widget.Height Value="40"/></Neutral></CLit2dWidgetArea>)"}) {
        ASSERT_TRUE(platform::saveFile(
            outer, R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                   R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="unit" )"
                   R"(IsInstanceOf="unit.vrkXml"/>)" +
                       own + "</CLitAssyRoot></Server></DocumentVRK>"));
        ShowDocument(outer);
        // Brings in the referenced document only after the outer one is shown, the moment at which
        // its area could replace the other.
        m_core->GetIOManager()->OpenModel(unit);
        m_core->GetSceneManager()->UpdateScene();
        SaveAtRestAndReopen();
        area = FindOrCreateWidgetArea(*m_core, 0, false);
        // Without an area of its own the outer document must not have received one; otherwise the
        // numbers are those from the text above.
        EXPECT_EQ(area ? area->GetPaperRect() : QRectF(),
                  own.isEmpty() ? QRectF() : QRectF(20, 10, 30, 40));
    }
}

// A saved image is cut to the area while that is shown. After it is hidden, the window's shape and
// the visible paper decide what the image contains.
TEST_F(WidgetPanel, SavedImagesShowTheAreaThatIsShown) {
    AddPanel({200, 100, 200, 100});
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(*m_core, 0, true);
    ASSERT_TRUE(area);
    area->SetPixelRect({200, 100, 200, 200}, m_viewport.get());
    CLitImageProperties& profile = *m_core->GetImageManager()->GetCurrentProfile();
    profile.SetHiResolutionSizeX(400);
    const QTemporaryDir folder;
    // Saves the image, reads it back and gives the bounds of the green as shares of its size, so
    // that the results don't depend on the resolution.
    const auto findGreen = [&](bool wholeWindow) {
        const QString path = folder.filePath("image.png");
        EXPECT_TRUE(CLitUICommands(m_viewport.get(), m_core.get())
                        .SaveHighResolutionImage(path, wholeWindow ? LitImageExtent::LIT_WINDOW
                                                                   : LitImageExtent::LIT_SHOWN));
        const QImage image(path);
        const QRectF green = FindGreen(image.convertToFormat(QImage::Format_RGB32));
        return QRectF(green.x() / image.width(), green.y() / image.height(),
                      green.width() / image.width(), green.height() / image.height());
    };
    // The green panel fills the upper half of the area. In the whole window it begins at 200 / 600
    // and 100 / 400.
    EXPECT_TRUE(IsNear(findGreen(false), {0, 0, 1, 0.5}, 0.01));
    EXPECT_TRUE(IsNear(findGreen(true), {1 / 3.0, 0.25, 1 / 3.0, 0.25}, 0.01));
    profile.SetHiResolution(false);
    EXPECT_TRUE(IsNear(findGreen(false), {0, 0, 1, 0.5}, 0.01));
    // Without high resolution the area is saved pixel by pixel as in the view.
    EXPECT_EQ(QImage(folder.filePath("image.png")).size(), QSize(200, 200));
    area->SetVisibilityMode(LIT_MODE_HIDDEN);
    profile.SetHiResolution(true);
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const struct {
        QSize window;
        // With the paper hidden, the shown extent is 900 by 600 pixels in both windows, with the
        // sheet of 600 by 400 in its middle: the green starts at (150 + 200) / 900 = 7/18 and (100
        // + 100) / 600 = 1/3. The whole extent is the window itself, in the narrower direction of
        // which the sheet touches the edges.
        QRectF shown, whole;
    } cases[] = {
        {{600, 600}, {7 / 18.0, 1 / 3.0, 2 / 9.0, 1 / 6.0}, {1 / 3.0, 1 / 3.0, 1 / 3.0, 1 / 6.0}},
        {{900, 400}, {7 / 18.0, 1 / 3.0, 2 / 9.0, 1 / 6.0}, {7 / 18.0, 0.25, 2 / 9.0, 0.25}},
    };
    for (const auto& each : cases) {
        m_window.resize(each.window);
        ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == each.window; }));
        preferences.SetShowPaper(false);
        Look();
        EXPECT_TRUE(IsNear(findGreen(false), each.shown, 0.01)) << each.window.width();
        EXPECT_TRUE(IsNear(findGreen(true), each.whole, 0.01)) << each.window.width();
        preferences.SetShowPaper(true);
        // With the paper shown, the image is the sheet alone, whatever the shape of the window.
        EXPECT_TRUE(IsNear(findGreen(false), {1 / 3.0, 0.25, 1 / 3.0, 0.25}, 0.01)) << "the sheet";
    }
}

// A missing file gives no actor, and an ending in capitals is accepted. The image of 100 by 50
// pixels is centred on the pointer, and one Undo removes it.
TEST_F(WidgetPanel, ADroppedImageAppearsAroundThePointer) {
    EXPECT_FALSE(DropFile(*m_viewport, {300, 200}, "missing.bmp", true));
    const CLitActor* const actor =
        DropFile(*m_viewport, {300, 200}, WriteImage("drop.BMP", Qt::green, Qt::green), true);
    ASSERT_TRUE(actor);
    EXPECT_TRUE(actor->GetDisplayName().startsWith("Image 2D "));
    EXPECT_TRUE(IsNear(FindGreen(Look()), {250, 175, 100, 50}));
    GetHistory().Undo();
    EXPECT_TRUE(FindGreen(Look()).isEmpty());
}

// The pointer leaves the diagonal, so its nearest point on it counts. From the fixed corner the
// old one is at (100, 50) and the pointer at (200, 50): (100 * 200 + 50 * 50) / 12500 = 1.8, which
// gives 180 by 90.
TEST_F(WidgetPanel, ADroppedPhotoKeepsItsProportionsWhenItIsEnlarged) {
    auto* const photo = dynamic_cast<CLit2dWidgetPanel*>(
        DropFile(*m_viewport, {300, 200}, WriteImage("photo.bmp", Qt::green, Qt::blue), true));
    ASSERT_TRUE(photo);
    GetSelections().Select(photo);
    Look();
    Drag({350, 225}, {450, 225});
    EXPECT_TRUE(IsNear(photo->GetScreenRect(), {250, 175, 180, 90}));
    GetHistory().Undo();
    EXPECT_TRUE(IsNear(photo->GetScreenRect(), {250, 175, 100, 50}));
}

// The same path is dropped twice, first red and then corrected to green. Undo removes the second
// copy, and the first must now be seen in green as well.
TEST_F(WidgetPanel, ADroppedDrawingThatWasCorrectedIsSeenSoWhereItWasBefore) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("plan.svg");
    for (const auto& [color, day] : {std::pair{"#ff0000", 1}, {"#00ff00", 2}}) {
        platform::saveFile(path, QByteArray("<svg><rect width='64' height='32' fill='") + color +
                                     "'/></svg>");
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // The days differ so that the second version counts as newer even if both are written
        // within the same moment.
        file.setFileTime(QDateTime(QDate(2020, 1, day), QTime()), QFile::FileModificationTime);
        ASSERT_TRUE(DropFile(*m_viewport, {300, 200}, path, true));
    }
    GetHistory().Undo();
    EXPECT_FALSE(FindGreen(Look()).isEmpty());
}

// The scale of lines depends on the width of the drawing in its file. When a corrected file
// changes that width, the copies placed earlier must get the same scale as a new one, in their
// present and in their neutral values.
TEST_F(WidgetPanel, LinesOfADrawingThatWasCorrectedAreAsThickAsInANewCopy) {
    const QTemporaryDir folder;
    for (const bool onSheet : {true, false}) {
        SCOPED_TRACE(onSheet);
        const QString path = folder.filePath(onSheet ? "sheet.svg" : "scene.svg");
        const auto drop = [&](int width, int day) {
            platform::saveFile(
                path,
                QStringLiteral("<svg><rect width='%1' height='30'/></svg>").arg(width).toUtf8());
            QFile file(path);
            EXPECT_TRUE(file.open(QFile::ReadWrite));
            file.setFileTime(QDateTime(QDate(2020, 1, day), QTime()), QFile::FileModificationTime);
            return DropFile(*m_viewport, {300, 200}, path, onSheet);
        };
        CLitActor* const before = drop(60, 1);
        // Doubles the drawing's width under the same path, while the first copy is still in the
        // document.
        CLitActor* const after = drop(120, 2);
        ASSERT_TRUE(before && after);
        const std::int32_t id = IdOf(u"VectorImage.Scale.Line");
        const auto valueOf = [](const CLitProperty* scale) {
            return dynamic_cast<const Real&>(*scale).GetValue();
        };
        const float expected = valueOf(after->GetPropertyById(id).get());
        EXPECT_NEAR(valueOf(before->GetPropertyById(id).get()), expected, expected / 100);
        // Going back to the neutral value must not bring back the scale of the former file.
        before->ResetToNeutral(id);
        EXPECT_NEAR(valueOf(before->GetPropertyById(id).get()), expected, expected / 100);

        // So it is when that happened while the document was closed.
        const QString document = folder.filePath("loose.vrkXml");
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, document, {}));
        const QString name = after->GetName();
        // Changes the file after the document was saved, so the saved scale no longer fits when
        // the document is opened.
        drop(30, 3);
        ShowDocument(document);
        // Found by its name, because the pointers from before belong to the document that was
        // replaced.
        auto* const opened =
            dynamic_cast<CLitActor*>(m_core->GetObjGlobalServer()->FindModifiable(name));
        ASSERT_TRUE(opened);
        const float twice = valueOf(drop(30, 3)->GetPropertyById(id).get());
        EXPECT_NEAR(valueOf(opened->GetPropertyById(id).get()), twice, twice / 100);
        // Makes sure that the narrower drawing gives a clearly different scale, or the comparison
        // above would prove nothing.
        EXPECT_GT(twice, expected * 1.9f);
        opened->ResetToNeutral(id);
        EXPECT_NEAR(valueOf(opened->GetPropertyById(id).get()), twice, twice / 100);
    }
}

// The photo carries a note that it was taken with the camera turned by a quarter. It has to appear
// upright after a drop and after pasting from another program, while a file rewritten without the
// note is shown as it is.
TEST_F(WidgetPanel, DroppedPhotosStandAsTheCameraWasHeld) {
    for (const char* name : {"first.jpg", "second.jpg"}) {
        const QString path = WriteImage(name, Qt::green, Qt::blue);
        NoteQuarterTurn(path);
        CLitActor* const dropped = DropFile(*m_viewport, {300, 200}, path, true);
        ASSERT_TRUE(dropped);
        // The right half of a picture that is twice as high as it is wide.
        const QRect seen = FindGreen(Look());
        // Upright the photo is twice as high as wide, and its green half is four times as high as
        // wide.
        EXPECT_GT(seen.height(), 3 * seen.width()) << name;
        EXPECT_GT(seen.center().x(), 300) << name;
        // Another program copies such a photo, and ends.
        GetSelections().Select(dropped);
        ASSERT_TRUE(GetSelections().Copy());
        GetHistory().Undo();
        const QString format = CLitCopyPasteManager::GetFormatName();
        const QString upright = m_core->GetIOManager()->FindResourceFile(path);
        const QString theirs = CLitPreferences::GetInstance().GetPathFolderWork() + "/theirs/" +
                               QFileInfo(path).fileName();
        ASSERT_TRUE(QDir().mkpath(QFileInfo(theirs).path()) && QFile::copy(upright, theirs));
        // Plays the other program: the path in the clipboard is replaced by that of a copy in a
        // foreign folder.
        SetClipboardPrivateText(
            GetClipboardPrivateText(format).value_or("").replace(upright, theirs), format);
        ASSERT_TRUE(GetSelections().Paste());
        // The foreign file disappears right after pasting, so the picture checked next must have
        // been taken over by then.
        QFile::remove(theirs);
        const QImage pasted(m_core->GetIOManager()->FindResourceFile(theirs));
        EXPECT_GT(pasted.height(), pasted.width()) << name;
        GetHistory().Undo();
    }
    // A program that has edited such a photo stores it upright.
    const auto* const edited = dynamic_cast<CLit2dWidgetPanel*>(
        DropFile(*m_viewport, {300, 200}, WriteImage("first.jpg", Qt::green, Qt::blue), true));
    ASSERT_TRUE(edited);
    // The path is the one used above, but the photo has its 100 by 50 pixels again: what was noted
    // about the former file must not be applied to the new one.
    EXPECT_TRUE(IsNear(edited->GetScreenRect(), {250, 175, 100, 50}));
}

// A document saved as a package has its own copy of the picture. A different picture dropped later
// from the same path must not replace that copy, nor be replaced by it, for bitmaps, drawings and
// drawings with a separate style sheet.
TEST_F(WidgetPanel, APictureOfAPackageStaysWhenAnotherOneComesFromItsPlace) {
    const QTemporaryDir folder;
    const QString empty = folder.filePath("empty.vrk"), document = folder.filePath("a.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, empty, {}));
    const auto write = [&](const QString& name, const QColor& color) {
        if (!name.endsWith(".svg")) return WriteImage(name, color, color);
        const QString path = folder.filePath(name);
        const QByteArray fill = color.name().toLatin1();
        // Here the color is in the style sheet and the text of the drawing stays the same, so a
        // change can be noticed only by looking at the file it refers to.
        if (name.startsWith("styled")) {
            platform::saveFile(folder.filePath("plan.css"), "rect {fill: " + fill + "}");
            platform::saveFile(path, "<?xml-stylesheet type=\"text/css\" href=\"plan.css\"?>"
                                     "<svg><rect width='64' height='32'/></svg>");
        } else {
            platform::saveFile(path,
                               "<svg><rect width='64' height='32' fill='" + fill + "'/></svg>");
        }
        return path;
    };
    const auto drop = [this](const QString& path, bool onSheet, bool isFirst) {
        CLitActor* const dropped = DropFile(*m_viewport, {isFirst ? 150 : 450, 200}, path, onSheet);
        ASSERT_TRUE(dropped);
        // The widgets are told apart by the pointer's position, so only panels in the scene need
        // different sizes.
        if (!dynamic_cast<CLitPanel*>(dropped)) return;
        // Without parts, they lie in the middle of the scene: the first one is seen on both sides.
        Set<Real>(*dropped, u"Panel.Width", isFirst ? 1.0f : 0.5f);
        Set<Real>(*dropped, u"Panel.Height", 0.3f);
        dropped->CaptureNeutralSet();
    };
    const auto saveAndOpen = [&] {
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, document, {}));
        ShowDocument(document);
    };
    const auto isBlue = [](QRgb color) { return qBlue(color) > 240 && qGreen(color) < 30; };
    for (const char* const name :
         {"sheet.png", "scene.png", "sheet.svg", "scene.svg", "styled sheet.svg"}) {
        SCOPED_TRACE(name);
        const bool onSheet = QByteArrayView(name).contains("sheet");
        // Each kind of file starts from an empty document, without the pictures of the round
        // before.
        ShowDocument(empty);
        drop(write(name, Qt::green), onSheet, true);
        // Also when that happens before it is saved.
        const QString path = write(name, Qt::blue);
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // An old date, so that the new picture can't be recognized by being newer.
        file.setFileTime(QDateTime(QDate(2020, 1, 1), QTime()), QFile::FileModificationTime);
        file.close();
        saveAndOpen();
        // First the blue picture is dropped and undone, and just the green one may be seen. Then
        // it stays, and both must be.
        for (const bool isUndone : {true, false}) {
            drop(path, onSheet, false);
            if (isUndone) GetHistory().Undo();
            // Looks once at the running document and once after it has been saved and opened.
            for (int i = 0; i < 2; ++i) {
                const QImage seen = Look();
                EXPECT_FALSE(FindGreen(seen).isEmpty()) << isUndone << i;
                EXPECT_EQ(FindPixels(seen, isBlue).isEmpty(), isUndone) << i;
                saveAndOpen();
            }
        }
    }
}

// Covers two sides of one file in use: saving a copy must not tie a loose document to the pictures
// of that copy, and a picture corrected on disk must be saved in the version that is seen, on the
// sheet and as the logo.
TEST_F(WidgetPanel, ACorrectedPictureIsSavedAsItsLogoIsSeenAndStaysThatOfALooseDocument) {
    const QTemporaryDir folder;
    const QString document = folder.filePath("a.vrkXml"), package = folder.filePath("a.vrk");
    const auto write = [&](const QColor& color, int day) {
        QImage picture(60, 30, QImage::Format_RGB32);
        picture.fill(color);
        const QString path = folder.filePath("logo.png");
        EXPECT_TRUE(picture.save(path));
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::ReadWrite));
        file.setFileTime(QDateTime(QDate(2020, 1, day), QTime()), QFile::FileModificationTime);
        return path;
    };
    const auto look = [this] {
        // Asks for the final quality first, so that the picture grabbed next isn't a preliminary
        // one.
        m_viewport->RedrawNow(LIT_REDRAW_HIGH_QUALITY);
        return Look();
    };
    const auto save = [this](const QString& target) {
        return m_core->GetIOManager()->SaveByExtension(m_core->GetDocumentPath(), target, {});
    };
    const QString path = write(Qt::green, 1);
    ASSERT_TRUE(DropFile(*m_viewport, {150, 200}, path, true));
    ASSERT_TRUE(save(document));
    ShowDocument(document);
    ASSERT_FALSE(FindGreen(look()).isEmpty());
    // The document goes on using the file when a copy has been saved.
    write(Qt::blue, 2);
    ASSERT_TRUE(m_core->GetSceneManager()->SaveCopy(package));
    ASSERT_TRUE(save(document));
    // Saving the loose document after the copy must not have put further pictures beside it.
    EXPECT_EQ(QDir(folder.path()).entryList({"*.png"}), QStringList("logo.png"));

    CLitViewportManager& settings = *m_core->GetViewportManager();
    settings.SetBkLogoPath(path);
    settings.SetBkLogo(true);
    // Loads the logo in its blue version before the file changes.
    look();
    write(Qt::red, 3);
    const auto isRed = [](QRgb color) { return qRed(color) > 200 && qGreen(color) < 60; };
    const QRect seen = FindPixels(look(), isRed);
    // One picture is at the left of the sheet and the logo in a corner, so their common bounds are
    // wide only if both have turned red.
    EXPECT_GT(seen.width(), 300) << "on the sheet and in the corner";
    ASSERT_TRUE(save(package));
    ShowDocument(package);
    // The package has to contain the red version for both uses.
    EXPECT_EQ(FindPixels(look(), isRed), seen);
}

// A sheet of this format takes the shape of the window. When the window becomes narrower, a panel
// at the right must not fall outside, and it returns to its old place with the old size.
TEST_F(WidgetPanel, WhatStandsOnASheetThatFollowsTheWindowIsSeenInANarrowerOne) {
    CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
    paper.SetFormatById(CLitPaperServer::VIEWPORT);
    paper.RefreshAll();
    const auto panel = AddPanel({450, 100, 140, 100});
    const QRectF former = panel->GetScreenRect();
    for (const QSize& size : {QSize(300, 400), SIZE}) {
        m_window.resize(size);
        ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == size; }));
        // One pixel of tolerance on each side for rounding.
        EXPECT_TRUE(QRectF({-1, -1}, size + QSize(2, 2)).contains(panel->GetScreenRect()));
    }
    EXPECT_TRUE(IsNear(panel->GetScreenRect(), former));

    // The room that it takes there goes and comes with it.
    m_window.resize(300, 400);
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == QSize(300, 400); }));
    const QRectF extent = paper.GetPaperExtent(*m_viewport);
    // The sheet needs more width than the window offers, so it is scaled down and no longer fills
    // the height of 400.
    EXPECT_LT(extent.height(), 399);
    const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
    removal->RemoveActor(panel.get());
    GetHistory().PushCommand(removal);
    // Without the panel nothing needs the extra room, and the sheet fills the window again. The
    // same must hold for cutting, and the reverse for Undo and pasting.
    EXPECT_TRUE(IsNear(paper.GetPaperExtent(*m_viewport), {0, 0, 300, 400}));
    GetHistory().Undo();
    EXPECT_EQ(paper.GetPaperExtent(*m_viewport), extent);
    GetSelections().Select(panel.get());
    ASSERT_TRUE(GetSelections().Cut());
    EXPECT_TRUE(IsNear(paper.GetPaperExtent(*m_viewport), {0, 0, 300, 400}));
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(paper.GetPaperExtent(*m_viewport), extent);
    // Takes back the pasting and then the cutting.
    GetHistory().Undo();
    GetHistory().Undo();

    // A lower sheet keeps its shape.
    const QSizeF sheet = paper.GetPaperSize();
    paper.SetHeight(paper.GetHeight() / 2);
    // Halving the height must halve the width with it.
    EXPECT_EQ(paper.GetPaperSize(), sheet / 2);
}

// The open area demands room on the sheet in the narrow window. Closed by its button it still
// exists, but being invisible it must not make the sheet smaller.
TEST_F(WidgetPanel, AClosedImageAreaTakesNoRoomOnASheetThatFollowsTheWindow) {
    CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
    paper.SetFormatById(CLitPaperServer::VIEWPORT);
    paper.RefreshAll();
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(*m_core, 0, true);
    const QSize size(300, 400);
    m_window.resize(size);
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == size; }));
    EXPECT_TRUE(QRectF({-1, -1}, size + QSize(2, 2)).contains(area->GetScreenRect()));
    Look();
    Click(area->GetAreaDrawable()->GetCloseButton(*m_viewport, false).center().toPoint());
    EXPECT_FALSE(area->IsVisible());
    paper.RefreshAll();
    EXPECT_TRUE(IsNear(paper.GetPaperExtent(*m_viewport), {{0, 0}, QSizeF(size)}));
}

// The panel is dragged at two later times, so it stands at x = 400, 440 and 380 in the course of
// the animation. The narrow window has to leave room for each of these places, not only for the
// one at the present time.
TEST_F(WidgetPanel, WhatIsMovedLaterInTheAnimationIsSeenInANarrowerWindowAtEachTime) {
    CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
    paper.SetFormatById(CLitPaperServer::VIEWPORT);
    paper.RefreshAll();
    const auto panel = AddPanel({400, 100, 140, 100});
    CLitKKeyframer& animation = *m_core->GetKeyframer();
    const auto move = [&](float time, const QPoint& way) {
        // The time is set before the drag, so that the movement belongs to it.
        animation.SetTimePos(time, nullptr, true);
        Look();
        const QPoint middle = panel->GetScreenRect().center().toPoint();
        Drag(middle, middle + way);
    };
    move(100, {40, 0});
    move(200, {-60, 0});
    const QSize size(300, 400);
    m_window.resize(size);
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == size; }));
    for (const float time : {0.0f, 100.0f, 200.0f}) {
        animation.SetTimePos(time, nullptr, true);
        EXPECT_TRUE(QRectF({-1, -1}, size + QSize(2, 2)).contains(panel->GetScreenRect())) << time;
    }
}

// In a window of 600 by 600 the sheet of 600 by 400 leaves 100 pixels free above and below. An
// image dropped or dragged there would be invisible in a lower window, so it is kept where the
// sheet can show it.
TEST_F(WidgetPanel, WhatIsPutNearTheEdgeIsSeenInEveryWindow) {
    const auto resize = [this](const QSize& size) {
        m_window.resize(size);
        return waitFor([&] { return m_viewport->GetSize() == size; });
    };
    ASSERT_TRUE(resize({600, 600}));
    const auto* const picture = dynamic_cast<CLit2dWidgetPanel*>(
        DropFile(*m_viewport, {300, 590}, WriteImage("drop.bmp", Qt::green, Qt::green), true));
    ASSERT_TRUE(picture);
    Look();
    Drag(picture->GetScreenRect().center().toPoint(), {300, 10});
    ASSERT_TRUE(resize({600, 400}));
    // Dragged above the sheet, the image ends at its upper edge.
    EXPECT_TRUE(IsNear(picture->GetScreenRect(), {250, 0, 100, 50}));
    GetHistory().Undo();
    // The drop below the sheet had been moved up as well: the image ends at 385, within the 400
    // pixels of the view.
    EXPECT_TRUE(IsNear(picture->GetScreenRect(), {250, 335, 100, 50}));
}

} // namespace
