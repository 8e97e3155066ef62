/*
 * Drives the lens of a paper viewport with pointer, key and menu events and judges it by pixels,
 * selections, saved states and the undo history. The fixture lays coloured plates around the
 * middle of the window; most tests then call Open(), act on the rim or the buttons, and read the
 * picture back through Look(). Without perspective one world unit covers 200 pixels, and the
 * zooming lens doubles distances from its centre. The lens's own properties count in units of two
 * pixels, so a radius of 50 is 100 pixels on the screen.
 */
#include "engine/paper/lens/LitDigger.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/measurements/tools/LitQueryRLCircle.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"
#include "engine/passes/images/LitRendererHighResolution.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/forms/LitReadingState.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/services/LitAppInfo.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/paper/WidgetFixture.h"
#include "tests/support/ScriptedPrompts.h"
#include "tests/support/SmallDisk.h"

#include <QFile>
#include <QInputMethodQueryEvent>
#include <QLineF>
#include <QScopedValueRollback>
#include <QScopeGuard>

namespace {

/// A large red plate hides a green one of 80 pixels a side; a blue one lies far to the right. The
/// lens has a radius of 100 pixels. The parameter says whether the context has frame buffers.
class LensTest : public WidgetFixture, public testing::WithParamInterface<bool> {
protected:
    // The world's origin is seen at this pixel. With 200 pixels to a unit and y pointing up in the
    // world, the world point (0.1, -0.1) is seen at (320, 220).
    static constexpr QPoint MIDDLE{300, 200};

    void SetUp() override {
        // The preferences are set before the base class sets up, so that what it builds already
        // finds them.
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(GetParam());
        CLitPreferences::GetInstance().SetShowDiggerCP(false);
        WidgetFixture::SetUp();
        m_outer = AddShell({-0.8, -0.8, 1.6, 1.6}, 0.5f, {255, 0, 0});
        m_inner = AddShell({-0.2, -0.2, 0.4, 0.4}, -0.5f, {0, 255, 0});
        m_beside = AddShell({1, -0.1, 0.2, 0.2}, 0, {0, 0, 255});
    }
    void TearDown() override {
        WidgetFixture::TearDown();
        // The preferences are one shared instance. Without this the values of one test would carry
        // over into the tests that run after it. They are set to true, not to what they were
        // before SetUp().
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(true);
        CLitPreferences::GetInstance().SetShowDiggerCP(true);
    }

    // The rectangle is given in world units as left, bottom, width and height, so a width of 0.4
    // makes the plate of 80 pixels. A larger z is nearer to the viewer: the red plate at 0.5 hides
    // the green one at -0.5.
    LitRef<CLitActorMesh> AddShell(const QRectF& rect, float z, const CLitColor& color) {
        const auto part = AddPart<CLitActorMesh>({MakeRectangle(rect, z)});
        m_core->GetObjGlobalServer()->RegisterGeode(part->GetGeometryGeode());
        Set<CLitPropColor>(*part, u"Actor.Color", color);
        return part;
    }

    CLitDigger& GetLens() { return *m_viewport->GetDigger(); }
    /// From the menu, and put down with a click.
    void Open(LitLensButton renderer) {
        // This toggles, so Open() expects that the lens is closed; with an open lens it would
        // close it.
        CLitUICommands(m_viewport.get(), m_core.get()).ToggleDigger();
        Click(MIDDLE);
        m_viewport->RedrawNow();
        // The tools button comes first, since it brings up the buttons of the renderers. A lens
        // that has been reopened from a capture needs this click again.
        ClickButton(LIT_BUTTON_TOOLS);
        ClickButton(renderer);
    }
    // The position is read from the lens at the moment of the call, so it follows the lens after a
    // move or a change of size. A point kept from before such a drag would miss the button.
    QPoint GetButton(LitLensButton kind) { return GetLens().GetButton(kind).GetCenter().toPoint(); }
    void ClickButton(LitLensButton kind) { Click(GetButton(kind)); }
    // In these tests a drag that starts at 90 or 170 degrees moves the lens, while one that starts
    // at 230 degrees changes its radius.
    QPoint GetRim(double degrees) {
        return GetLens().GetCircle().GetRimPoint(qDegreesToRadians(degrees)).toPoint();
    }
    // The knob sits on the rim at an angle that depends on the depth, so it has to be looked up
    // again after the depth has changed.
    QPoint GetKnob() {
        return GetRim(qRadiansToDegrees(GetLens().GetDepthSlider().GetKnobAngle()));
    }
    // A whole click and a second press are followed by OnLButtonUp() with true in place of the
    // plain release. Tests that go on to use buttons or the rim of the reopened lens call
    // Release() first.
    void DoubleClick(const QPoint& point) {
        Look();
        Click(point);
        Press(point);
        CLitUICommands(m_viewport.get(), m_core.get()).OnLButtonUp(true, {point});
    }
    // The pointers own nothing. Undo, redo and reopening the document can take the actors away or
    // replace them, so tests ask again instead of keeping the result.
    std::vector<CLit2dWidgetImagePaperSpaceFromDigger*> GetCaptures() {
        std::vector<CLit2dWidgetImagePaperSpaceFromDigger*> captures;
        for (CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_ALL))
            if (auto* const capture = dynamic_cast<CLit2dWidgetImagePaperSpaceFromDigger*>(actor))
                captures.push_back(capture);
        return captures;
    }

    /// The colour that outweighs the others: 'r', 'g', 'b', or '-'.
    static char GetHue(const QImage& picture, const QPoint& pixel) {
        // The value of a colour in HSV is its largest component, so the component that equals it
        // is the dominant one. (200, 40, 40) has a saturation of 204 and gives 'r'; white and grey
        // have a saturation of 0 and give '-', as do pale mixtures below 150.
        const QColor c = picture.pixelColor(pixel);
        if (c.hsvSaturation() < 150) return '-';
        return c.red() == c.value() ? 'r' : c.green() == c.value() ? 'g' : 'b';
    }
    char GetHue(const QPoint& pixel) { return GetHue(Look(), pixel); }

    /// Beside the cross.
    const QPoint m_inside = MIDDLE + QPoint(20, 20);
    LitRef<CLitActorMesh> m_outer, m_inner, m_beside;
};

TEST_P(LensTest, ItStaysWhenTheReleaseOfADragGoesToAnotherWindow) {
    Open(LIT_BUTTON_ZOOM);
    const QPoint rim = GetRim(90);
    Press(rim);
    MoveTo(rim + QPoint(30, 0));
    // A move that reports no button stands for a release that went elsewhere. The drag ends at the
    // last position with the button down, so the rim stays at 30 pixels instead of going on to 90,
    // and a single undo then takes the whole drag back.
    m_viewport->OnMouseMove({rim + QPoint(90, 0), Qt::NoButton, {}});
    EXPECT_EQ(GetRim(90), rim + QPoint(30, 0));
    GetHistory().Undo();
    EXPECT_EQ(GetRim(90), rim);
}

TEST_P(LensTest, WhatAToolMakesInTheLensIsAsLargeThereAsItsPreview) {
    Open(LIT_BUTTON_ZOOM);
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).StartTool(LitMake<CLitQueryRLCircle>());
    Click(m_inside);
    Click(m_inside + QPoint(30, 0));
    const CLitKAssyGroup* const circle = GetSelections().GetSingleSelectedGroup();
    ASSERT_TRUE(circle && circle->IsRedlineCircle());
    const float radius = dynamic_cast<const CLitRLCircle&>(*circle).GetDrawable()->m_fRadius;
    // While this object lives, the viewport projects as the lens shows things at the given pixel,
    // so it has to exist before the projection is made. The rim is then found at x = 350, where
    // the second click was. In the plain picture the same point lies half as far from the middle,
    // at x = 325.
    const LitLensLook look(*m_viewport, m_inside);
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(m_viewport.get());
    const sglVec2f rim = projection->Project(circle->GetWorldFrame().PointToGlobal({radius, 0, 0}));
    EXPECT_NEAR(rim.x, m_inside.x() + 30, 1);
    EXPECT_NEAR(rim.y, m_inside.y(), 1);
}

TEST_P(LensTest, HandlesAreTakenAndDroppedWhereItShowsThem) {
    Open(LIT_BUTTON_ZOOM);
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).StartTool(LitMake<CLitQueryRLCircle>());
    // Both points are inside the radius of 100 pixels: start lies 64 from the middle and end 67.
    // The drag therefore begins and ends in the magnified picture, and the handle of the centre
    // must be found where the first click was made, not where the circle lies without the lens.
    const QPoint start = MIDDLE + QPoint(50, 40), end = MIDDLE + QPoint(-60, 30);
    Click(start);
    Click(start + QPoint(30, 0));
    Look();
    Drag(start, end);
    const CLitKAssyGroup& circle = *GetSelections().GetSingleSelectedGroup();
    const LitLensLook look(*m_viewport, end);
    const sglVec2f seen =
        LitViewProjection::Of(m_viewport.get())->Project(circle.GetWorldFrame().GetOrigin());
    EXPECT_NEAR(seen.x, end.x(), 1);
    EXPECT_NEAR(seen.y, end.y(), 1);
}

TEST_P(LensTest, ThePenDrawsInTheLensWhereThePointerIs) {
    Open(LIT_BUTTON_ZOOM);
    // Its edge runs through the lens, and nothing lies beside it.
    m_outer->SetWorldFrame(At(-0.7f, 0, 0));
    m_inner->SetWorldFrame(At(-0.7f, 0, 0));
    Look();
    GetSelections().SetRedlineMode(true);
    // The red plate's right edge is now at x = 0.1, which is 20 pixels from the middle and is
    // shown at 40. The stroke starts at 20 on the plate, while 45 and 60 lie over the empty
    // background, so the change of colour at 45 can come from the stroke alone.
    const QPoint end = MIDDLE + QPoint(60, 20), between = MIDDLE + QPoint(45, 20);
    const QRgb background = Look().pixel(between);
    Press(m_inside);
    MoveTo(end);
    // This is read before the release: the unfinished stroke must already be seen along the path
    // of the pointer.
    EXPECT_NE(Look().pixel(between), background);
    Release(end);
    LitActorList redlines;
    GetScene().GetActorsByClassName("CLitRedline", redlines);
    ASSERT_EQ(redlines.size(), 1u);
    const CLitDrawPolyline& line = *GetPolylineDrawable(*redlines[0]);
    const LitLensLook look(*m_viewport, m_inside);
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(m_viewport.get());
    // The first and the last point of the stroke are stored in the redline's own frame. Taken to
    // the world and projected through the lens, they must come back to the pixels where the pen
    // was put down and lifted, though the last one has no part under it.
    for (const auto& [point, pixel] :
         {std::pair(line.m_vPoints.front(), m_inside), {line.m_vPoints.back(), end}}) {
        const sglVec2f seen =
            projection->Project(redlines[0]->GetWorldFrame().PointToGlobal(point));
        EXPECT_NEAR(seen.x, pixel.x(), 1);
        EXPECT_NEAR(seen.y, pixel.y(), 1);
    }
}

TEST_P(LensTest, ThePenDrawsOnThePartThatItShowsInsteadOfThePhotoBelow) {
    // The photo covers the pixels from (250, 150) to (350, 250), so both ends of the stroke lie on
    // it. Without the lens the pen draws on the photo; with the lens over it, on the red plate,
    // which zooming doesn't peel.
    const auto photo = AddImage({MIDDLE - QPoint(50, 50), QSizeF(100, 100)});
    for (const bool open : {false, true}) {
        if (open) Open(LIT_BUTTON_ZOOM);
        GetSelections().SetRedlineMode(true);
        Drag(m_inside, m_inside + QPoint(20, 0));
        GetSelections().SetRedlineMode(false);
        LitActorList strokes;
        // The two passes make strokes of different classes. Searching for one class finds a single
        // stroke even in the second pass, when the first stroke is still in the scene.
        GetScene().GetActorsByClassName(open ? "CLitRedline" : "CLitRedline2d", strokes);
        ASSERT_EQ(strokes.size(), 1u);
        EXPECT_EQ(strokes[0]->FindAnchor(0)->GetOwner(),
                  open ? static_cast<CLitActor*>(m_outer.get()) : photo.get());
    }
}

TEST_P(LensTest, EachRendererShowsTheInnerPartAndLeavesTheRestOfThePictureAlone) {
    const QImage plain = Look();
    ASSERT_EQ(GetHue(plain, m_inside), 'r');
    Open(LIT_BUTTON_ZOOM);
    // For the onion skin, half of the two parts is one part. For the cutting plane, half of the
    // depth puts the cut between the plates at 0.5 and -0.5. In X-ray, 0.1 leaves enough of the
    // green plate to count as a hue.
    for (const auto& [renderer, depth] : {std::pair{LIT_BUTTON_ONION_SKIN, 0.5f},
                                          {LIT_BUTTON_X_RAY, 0.1f},
                                          {LIT_BUTTON_CUTTING_PLANE, 0.5f}}) {
        SCOPED_TRACE(renderer);
        ClickButton(renderer);
        GetLens().GetCurrentRenderer().m_fDepth = depth;
        // The pointer is taken to an empty corner, because a part under it would be lit and would
        // change the colours that are compared.
        MoveTo({5, 5});
        const QImage picture = Look();
        EXPECT_EQ(GetHue(picture, m_inside), 'g');
        // This pixel is 63 from the middle and so in the lens, but 60 to the right, past the green
        // plate that ends at 40. With the red plate gone, nothing of a clear hue is left there.
        EXPECT_EQ(GetHue(picture, MIDDLE + QPoint(60, 20)), '-');
        int changed = 0;
        for (int y = 0; y < plain.height(); ++y)
            for (int x = 0; x < plain.width(); ++x)
                changed += QLineF(MIDDLE, QPoint(x, y)).length() > 132 &&
                           plain.pixel(x, y) != picture.pixel(x, y);
        EXPECT_EQ(changed, 0);

        Click(m_inside);
        EXPECT_EQ(GetSelected(), Objects{m_inner.get()});
        // A click on empty ground drops the selection, so the next renderer starts without a
        // selected part.
        Click({5, 5});
    }
}

TEST_P(LensTest, ASelectedPartThatIsPeeledAwayCoversNothing) {
    // The click comes before the lens opens and selects the red plate in front. The lens then
    // peels that same part, whose selection must neither be drawn over the green plate nor be
    // lost.
    Click(m_inside);
    Open(LIT_BUTTON_ONION_SKIN);
    for (const LitLensButton renderer : {LIT_BUTTON_ONION_SKIN, LIT_BUTTON_X_RAY}) {
        ClickButton(renderer);
        GetLens().GetCurrentRenderer().m_fDepth = renderer == LIT_BUTTON_X_RAY ? 0.1f : 0.5f;
        // The second position is 130 pixels below the middle: outside the lens, but still on the
        // red plate, which reaches down to 160. The pointer then rests on the very part that the
        // lens takes away.
        for (const QPoint pointer : {QPoint(5, 5), MIDDLE + QPoint(0, 130)}) {
            MoveTo(pointer);
            EXPECT_EQ(GetHue(m_inside), 'g') << renderer;
        }
    }
    EXPECT_EQ(GetSelected(), Objects{m_outer.get()});
}

TEST_P(LensTest, ALockedLensTakesOnlyWhatItShows) {
    Open(LIT_BUTTON_ZOOM);
    for (const LitLensButton renderer : {LIT_BUTTON_ZOOM, LIT_BUTTON_CUTTING_PLANE}) {
        SCOPED_TRACE(renderer);
        ClickButton(renderer);
        // So small a depth takes nothing of the plates away, so what is missing below is missing
        // because of the lock.
        GetLens().GetCurrentRenderer().m_fDepth = 0.01f;
        ClickButton(LIT_BUTTON_LOCK);
        // The lens is locked at the middle, where it covers x from 200 to 400 and the blue plate
        // at 500 to 540 isn't in it. Moved by 200 it lies over that plate, but must neither show
        // nor select it.
        Drag(GetRim(90), GetRim(90) + QPoint(200, 0));
        ASSERT_EQ(GetHue({520, 200}), '-');
        Click({520, 200});
        EXPECT_NE(GetSelected(), Objects{m_beside.get()});
        // The lens goes back to the middle, so that the next renderer is locked without the blue
        // plate too.
        Drag(GetRim(90), GetRim(90) - QPoint(200, 0));
    }
}

TEST_P(LensTest, ToolsMeasureWhatTheLensShows) {
    struct Probe : CLitQuery {
        // Keeps what the pick reports for the latest click: the actor, the point on its surface
        // and the nearest vertex. The checks read these fields after each click.
        bool OnClickSurface(const LitPick& pick) override {
            m_pActor = pick.m_pActor;
            m_point = pick.m_point;
            m_corner = pick.m_hit.m_vNearestVertex;
            return true;
        }
        CLitActor* m_pActor = nullptr;
        sglVec3f m_point, m_corner;
    };
    Open(LIT_BUTTON_ZOOM);
    const auto probe = LitMake<Probe>();
    // One probe has to answer all four clicks below, so it must not be finished after the first.
    probe->SetRepeatCount(-1);
    m_core->GetQueryManager()->PushQuery(probe);
    m_viewport->SetInteractionMode(LitViewportMode::LIT_QUERY);
    const auto measure = [&](LitLensButton renderer, float depth, const QPoint& pixel) {
        Set<CLitPropEnum>(GetLens(), u"Digger.Renderer", std::uint32_t(renderer));
        GetLens().GetCurrentRenderer().m_fDepth = depth;
        Look();
        Click(pixel);
    };
    measure(LIT_BUTTON_CUTTING_PLANE, 0.5f, m_inside);
    EXPECT_EQ(probe->m_pActor, m_inner.get());
    // The click is 20 pixels right of the middle and 20 below it, which is 0.1 and -0.1 in the
    // world. The z of -0.5 shows that the cut plate in front was passed over.
    EXPECT_LT(probe->m_point.distance({0.1f, -0.1f, -0.5f}), 0.01);

    measure(LIT_BUTTON_ZOOM, 0.5f, MIDDLE + QPoint(40, 20));
    EXPECT_EQ(probe->m_pActor, m_outer.get());
    // Zooming halves the distance from the middle: 40 and 20 pixels on the screen are 20 and 10 in
    // the scene, which makes 0.1 and -0.05 in the world.
    EXPECT_LT(probe->m_point.distance({0.1f, -0.05f, 0.5f}), 0.01);

    // Its corner is seen farther from the middle than it lies.
    m_outer->SetWorldFrame(At(0, 0, -2));
    // The pixel 55 to the right and 55 up stands for 27.5, so it hits the green plate, which ends
    // at 40; read without the lens it would miss. The corner lies at 40 and is seen at 80, so the
    // nearest vertex too has to be sought in the lens's terms.
    measure(LIT_BUTTON_ZOOM, 0.3f, MIDDLE + QPoint(55, -55));
    EXPECT_EQ(probe->m_pActor, m_inner.get());
    EXPECT_LT(probe->m_corner.distance({0.2f, 0.2f, -0.5f}), 1e-4);

    // This pixel is 220 from the middle and thus outside the lens, where the plain scale holds:
    // 220 / 200 = 1.1.
    measure(LIT_BUTTON_ZOOM, 0.5f, {520, 200});
    EXPECT_EQ(probe->m_pActor, m_beside.get()) << "beside the lens";
    EXPECT_LT(probe->m_point.distance({1.1f, 0, 0}), 0.01);
}

TEST_P(LensTest, WhatAToolAimsAtIsLitAsTheLensShowsIt) {
    if (!GetParam()) GTEST_SKIP() << "the lens's picture would need a whole frame";
    struct Probe : CLitQuery {
        // Asks for the picked actor itself to be lit, so that moving the pointer over the green
        // plate has an effect that can be seen.
        CLitActor* GetHighlightedActor(CLitActor* picked) const override { return picked; }
    };
    m_outer->SetWorldFrame(At(0, 0, -2));
    Open(LIT_BUTTON_ZOOM);
    m_core->GetQueryManager()->PushQuery(LitMake<Probe>());
    m_viewport->SetInteractionMode(LitViewportMode::LIT_QUERY);
    // The window is read from the screen and not through Look(), so the check sees what the move
    // of the pointer alone has brought there.
    const auto grab = [this] { return m_window.screen()->grabWindow(m_window.winId()).toImage(); };
    // The green plate ends 40 pixels from the middle and at 80 in the lens. At 60 to the right it
    // is therefore seen in the lens alone, and a change there means that the magnified picture was
    // lit, not just the plain one.
    const QPoint onlyInLens = MIDDLE + QPoint(60, -30);
    const QRgb plain = Look().pixel(onlyInLens);
    MoveTo(m_inside);
    EXPECT_NE(grab().pixel(onlyInLens), plain);
    MoveTo({5, 5});
    EXPECT_EQ(Look().pixel(onlyInLens), plain);
}

TEST_P(LensTest, AClickIntoATypedLabelPutsTheCaretWhereTheLensShowsIt) {
    const auto text = AddText("Seal", m_outer.get(), {}, {-0.1f, -0.2f, 0});
    Open(LIT_BUTTON_ZOOM);
    GetSelections().Select(text.get());
    Look();
    Type(Qt::Key_F2);
    QRect seen;
    {
        // The block limits the life of this object: the box is measured as the lens shows it, and
        // the events after the block meet the viewport in its ordinary state.
        const LitLensLook look(*m_viewport, MIDDLE);
        seen = GetBox(*text).toRect();
    }
    // The place in the lens and the plain place of the label must be apart, or the click could hit
    // the text without regard to the lens.
    ASSERT_FALSE(seen.intersects(GetBox(*text).toRect()));
    // Three pixels from the left edge the caret goes before the first letter, so the typed A gives
    // "ASeal". At the plain place of the text this click would not even meet the label.
    Click({seen.left() + 3, seen.center().y()});
    m_viewport->OnChar("A");
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), "ASeal");
    // An input method asks the window for the caret in the same way to place its own window. The
    // answer too must lie where the lens shows the label.
    QInputMethodQueryEvent query(Qt::ImCursorRectangle);
    QCoreApplication::sendEvent(&m_window, &query);
    EXPECT_TRUE(QRectF(seen).contains(query.value(Qt::ImCursorRectangle).toRectF().center()));
    Click({5, 5});
    EXPECT_FALSE(text->IsEditing());
}

TEST_P(LensTest, XRayLeavesAGhostOfWhatOnionSkinTakesAway) {
    // The blue plate lies between the red one and the green one, so there are three parts over
    // each other at the pixel that is read.
    AddShell({-0.7, -0.7, 1.4, 1.4}, 0.2f, {0, 0, 255});
    Open(LIT_BUTTON_X_RAY);
    const QColor ghost = Look().pixelColor(m_inside);
    EXPECT_GT(ghost.green(), 150);
    ClickButton(LIT_BUTTON_ONION_SKIN);
    // Of three parts 0.7 takes two away, the red and the blue one, and the green plate is seen
    // without them. In X-ray the blue plate still adds to the colour, so its blue must be higher
    // by more than 8.
    GetLens().GetCurrentRenderer().m_fDepth = 0.7f;
    EXPECT_GT(ghost.blue(), Look().pixelColor(m_inside).blue() + 8);
}

TEST_P(LensTest, ZoomMagnifiesAroundItsCentreOnTheScreenAndInLargeImages) {
    m_outer->SetWorldFrame(At(0, 0, -2));
    for (const bool perspective : {false, true}) {
        // In the second pass the lens is still open from the first. It is taken off so that the
        // reference rectangle is measured in the plain picture.
        m_viewport->SetInspector(nullptr);
        m_viewport->GetCamera()->SetPerspectiveMode(perspective);
        const QRect plain = FindPixels(Look(), [](QRgb c) { return qGreen(c) > 2 * qRed(c) + 99; });
        // The position set below, (155, 102.5), is this pixel in units of two pixels. It is off
        // the middle, so a zoom around the middle of the window would put the plate in the wrong
        // place.
        const QPointF center(310, 205);
        m_viewport->SetInspector(&GetLens());
        Set<CLitPropEnum>(GetLens(), u"Digger.Renderer", LIT_BUTTON_ZOOM);
        Set<CLitPropVect>(GetLens(), u"Digger.Position", sglVec3f{155, 102.5f, 0});
        Set<Real>(GetLens(), u"Digger.Radius", 90.0f);
        // Without perspective the plate begins at (260, 160), which is (-50, -45) from the centre.
        // Doubled, that gives a corner at (210, 115) and a side of 160 pixels, which the radius of
        // 180 pixels takes in entirely.
        const QRectF twice(center + (plain.topLeft() - center) * 2, plain.size() * 2);
        const auto find = [](const QImage& picture) {
            return FindPixels(picture, [](QRgb c) { return qGreen(c) > 2 * qRed(c) + 99; });
        };
        EXPECT_TRUE(IsNear(find(Look()), twice, 2));

        // The large image has twice the window's size, so the expected rectangle is doubled once
        // more, and the tolerance with it.
        const auto large = CLitRendererHighResolution(*m_viewport, QRectF({}, SIZE))
                               .Render(SIZE * 2, *LitValue<CLitImageProperties>(), 24);
        EXPECT_TRUE(IsNear(find(large->ToImage()), {twice.topLeft() * 2, twice.size() * 2}, 4));
    }
}

TEST_P(LensTest, ALensThatPeelsNothingShowsThePictureUnderItInEveryRenderMode) {
    // The red plate now lies behind the green one with its corner at (-0.1, 0.1), seen at (280,
    // 180). The compared square thus holds both plates, their edges and empty background.
    m_outer->SetWorldFrame(At(0.7f, 0.9f, -2));
    Open(LIT_BUTTON_ONION_SKIN);
    // The corners of this square are 85 pixels from the middle, so it stays clear of the rim and
    // of what is drawn on it.
    const QRect inside(MIDDLE - QPoint(60, 60), QSize(120, 120));
    for (int mode = LIT_RENDER_SMOOTH; mode <= LIT_RENDER_CUSTOM; ++mode) {
        m_viewport->GetRenderer().ApplyRenderMode(mode);
        GetScene().ComputeOutlines();
        GetLens().GetCurrentRenderer().m_fDepth = 0;
        const QImage plain = Look().copy(inside);
        // A hundredth of the parts in the lens is less than one, so nothing is peeled. The picture
        // must be the same as at depth 0, to the pixel, in each of the modes.
        GetLens().GetCurrentRenderer().m_fDepth = 0.01f;
        EXPECT_EQ(CountDifferences(Look().copy(inside), plain), 0) << "mode " << mode;
    }
}

TEST_P(LensTest, ShowsNestedShellsAsTheWindowDoesWithoutTheOuterOne) {
    // The plates are moved five units up, out of the picture, so that the solids below are alone
    // in the lens.
    m_outer->SetWorldFrame(At(0, 5, 0));
    m_inner->SetWorldFrame(At(0, 5, 0));
    const auto shell = [this](float size, const CLitColor& color) {
        const auto part =
            test::AddSolid(*m_core, test::MakeCubeCorners(), test::MakeScaled({size, size, size}));
        Set<CLitPropColor>(*part, u"Actor.Color", color);
        return part;
    };
    const auto outer = shell(0.5f, {200, 0, 0});
    shell(0.15f, {0, 200, 0});
    // Its caps, like the layers of the custom mode, need the stencil buffer for themselves.
    const auto plane = test::AddPlane(*m_core, {0, 0, 0.05f}, {0.2f, 0, -1});
    // Where hatching lines lie depends on all that is shown.
    test::ChangeValue<CLitPropNumerical<std::uint32_t>>(*plane, u"CuttingPlane.Hatch", 0u);
    Open(LIT_BUTTON_ONION_SKIN);
    MoveTo({5, 5});
    const QRect inside(MIDDLE - QPoint(60, 60), QSize(120, 120));
    // The pass with the plane comes first, because the other one hides the plane and doesn't show
    // it again.
    for (const bool cut : {true, false}) {
        if (!cut) GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
        for (const int mode : {LIT_RENDER_SMOOTH, LIT_RENDER_TECHNICAL, LIT_RENDER_CUSTOM}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", cut " << cut);
            m_viewport->GetRenderer().ApplyRenderMode(mode);
            GetScene().ComputeOutlines();
            // The plane is peeled first.
            GetLens().GetCurrentRenderer().m_fDepth = cut ? 0.7f : 0.5f;
            const QImage lens = Look();
            EXPECT_NE(GetHue(lens, m_inside), '-');
            // At 50 pixels both ways the lens is beyond the inner shell but still over the outer
            // one, so an empty pixel proves that the outer shell is gone. At depth 0 the same
            // pixel has a hue again.
            EXPECT_EQ(GetHue(lens, MIDDLE + QPoint(50, 50)), '-');
            GetLens().GetCurrentRenderer().m_fDepth = 0;
            EXPECT_NE(GetHue(MIDDLE + QPoint(50, 50)), '-');
            // The reference is the scene with the outer shell hidden by hand and the lens at depth
            // 0. It must match the peeled picture exactly. The shell is shown again afterwards,
            // since the next mode needs it.
            GetManager().SetActorVisibilityMode(outer.get(), LIT_MODE_HIDDEN);
            EXPECT_EQ(CountDifferences(Look().copy(inside), lens.copy(inside)), 0);
            GetManager().SetActorVisibilityMode(outer.get(), LIT_MODE_SHOWN);
        }
    }
}

TEST_P(LensTest, APartUnderThePointerIsLitInTheLensToo) {
    Open(LIT_BUTTON_ZOOM);
    Click({5, 5});
    const QColor plain = Look().pixelColor(m_inside);
    // The pointer and the measured pixel lie on opposite sides of the middle, on the same red
    // plate. The light is read from the green channel, which is low in a red part and has room to
    // rise.
    MoveTo(MIDDLE - QPoint(20, 20));
    EXPECT_GT(Look().pixelColor(m_inside).green(), plain.green() + 30);
    MoveTo({5, 5});
    EXPECT_EQ(Look().pixelColor(m_inside), plain);
}

TEST_P(LensTest, TheCutTakesAwayASelectedPartAndLeavesTheOthersTheirColours) {
    // Selected before the lens opens, the red plate is the one that the cut then removes. It has
    // to stay selected without tinting the green plate that comes into sight.
    Click(m_inside);
    Open(LIT_BUTTON_CUTTING_PLANE);
    GetLens().GetCurrentRenderer().m_fDepth = 0.5f;
    MoveTo({5, 5});
    const QImage picture = Look();
    EXPECT_EQ(GetSelected(), Objects{m_outer.get()});
    EXPECT_EQ(GetHue(picture, m_inside), 'g');

    // Outlines change the way in which it is drawn.
    m_core->GetSelectionManager()->Select(nullptr);
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    GetScene().ComputeOutlines();
    const QColor unselected = Look().pixelColor(m_inside);
    Click(m_inside);
    MoveTo({5, 5});
    EXPECT_EQ(GetSelected(), Objects{m_inner.get()});
    const QImage selected = Look();
    int tinted = 0;
    // One differing pixel among eight in a row is enough, so the check doesn't depend on how the
    // mark of a selection is spread over the part.
    for (int x = 0; x < 8; ++x)
        tinted += selected.pixelColor(m_inside + QPoint(x, 0)) != unselected;
    EXPECT_GT(tinted, 0);
    // The selection and the mode return to what they were when the first picture was taken, so
    // that the plane switched on next is what makes the difference.
    m_core->GetSelectionManager()->Select(m_outer.get());
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);

    CLitPreferences::GetInstance().SetShowDiggerCP(true);
    const QImage plane = Look();
    // The plane appears where the lens was empty, 60 pixels to the right, and doesn't change the
    // colour of the green plate, which is 20 pixels from the middle.
    EXPECT_EQ(plane.pixelColor(m_inside), picture.pixelColor(m_inside));
    EXPECT_NE(plane.pixelColor(MIDDLE + QPoint(60, 20)),
              picture.pixelColor(MIDDLE + QPoint(60, 20)));
}

TEST_P(LensTest, TheDepthOfTheCutIsThatOfWhatLiesInTheLens) {
    // This plate lies far back but beside the lens, so it must not stretch the range of depths. If
    // it did, a depth of 0.1 would reach about 5 units back, to z = -4.5, and the green plate at
    // -0.5 would be gone already.
    AddShell({1, -0.1, 0.2, 0.2}, -50, {0, 0, 255});
    Open(LIT_BUTTON_CUTTING_PLANE);
    // Between the plates at 0.5 and -0.5 a depth of 0.1 cuts at about 0.4 and 0.9 at about -0.4,
    // so green is seen both times. At 1.0 the cut has passed the last plate.
    for (const auto& [depth, hue] : {std::pair{0.1f, 'g'}, {0.9f, 'g'}, {1.0f, '-'}}) {
        GetLens().GetCurrentRenderer().m_fDepth = depth;
        MoveTo({5, 5});
        EXPECT_EQ(GetHue(m_inside), hue) << depth;
    }
}

TEST_P(LensTest, AFineImageShowsTheCut) {
    CLitCamera& camera = *m_viewport->GetCamera();
    camera.SetPerspectiveMode(true);
    // The depth set next makes near + depth × (far - near) equal to the camera's z, which puts the
    // cut at z = 0. With the camera at 10, near 1 and far 19, it is 9 / 18 = 0.5, and 1 + 0.5 × 18
    // is 10 again.
    Open(LIT_BUTTON_CUTTING_PLANE);
    // Between the plates.
    GetLens().GetCurrentRenderer().m_fDepth =
        float((camera.GetFrame().GetOrigin().z - camera.GetNear()) /
              (camera.GetFar() - camera.GetNear()));
    MoveTo({5, 5});
    // From so far the plate is small.
    const QPoint inside = MIDDLE + QPoint(4, 4);
    ASSERT_EQ(GetHue(inside), 'g');
    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionAA(true);
    // Both an opaque and a translucent plate are tried. The fine image is rendered at the window's
    // size, so the same pixel can be compared, with 3 steps of tolerance for the smoothing.
    for (const int alpha : {255, 77}) {
        Set<CLitPropUChar>(*m_inner, u"Actor.Alpha", std::uint8_t(alpha));
        const QColor seen = Look().pixelColor(inside);
        const auto image =
            CLitRendererHighResolution(*m_viewport, QRectF({}, SIZE)).Render(SIZE, *settings, 24);
        const QColor fine = image->ToImage().pixelColor(inside);
        EXPECT_NEAR(fine.red(), seen.red(), 3) << alpha;
        EXPECT_NEAR(fine.green(), seen.green(), 3) << alpha;
    }
}

TEST_P(LensTest, TheCutHasARedRim) {
    m_outer->SetWorldFrame(At(0, 5, 0));
    // A green slope through all depths.
    const auto slope = AddShell({-2, -0.1, 4, 0.2}, 0, {0, 255, 0});
    // The long side of the strip rises towards the viewer from left to right. Moved down by 0.3,
    // its middle is seen at y = 200 + 60 = 260, the row that is read below.
    slope->SetWorldFrame(CLitFrame({0, -0.3f, 0}, {1, 0, 0.5f}, {0, 1, 0}));
    Open(LIT_BUTTON_CUTTING_PLANE);
    const QImage picture = Look();
    QString seen;
    // In this row the lens reaches 80 pixels to either side of the middle, so the 60 that are read
    // stay inside. Runs of one hue are reduced to a letter: green behind the cut, red at its rim
    // and nothing where the strip is cut away give "gr-".
    for (int x = 240; x < 360; ++x)
        if (const QChar hue(GetHue(picture, {x, 260})); !seen.endsWith(hue)) seen += hue;
    EXPECT_TRUE(seen.startsWith(u'g') && seen.contains(u'r') && seen.endsWith(u'-'))
        << qPrintable(seen);
}

TEST_P(LensTest, OpensAtThePointerAndFollowsItAtAnyWindowSize) {
    for (const QSize size : {SIZE, QSize(450, 250)}) {
        m_window.resize(size);
        // The new size and the pointer's position arrive as events of the window system. Without
        // waiting for both, the key could open the lens with the old values.
        ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == size; }));
        const QPoint pointer(211, 123);
        QCursor::setPos(m_window.mapToGlobal(pointer));
        ASSERT_TRUE(waitFor([&] { return m_viewport->GetCursorPos() == pointer; }));
        Type(Qt::Key_X);
        EXPECT_EQ(GetLens().GetCircle().m_center.toPoint(), pointer);
        // A scale of 0.5 means that a pixel on the screen covers half a pixel of the plain
        // picture, so the lens magnifies twice.
        EXPECT_EQ(GetLens().GetScaleAt(pointer), 0.5);
        Drag(GetRim(170), GetRim(170) + QPoint(31, -17));
        EXPECT_EQ(GetLens().GetCircle().m_center.toPoint(), pointer + QPoint(31, -17));
        // The key closes the lens again, which the next window size needs in order to open it
        // anew.
        Type(Qt::Key_X);
        EXPECT_FALSE(m_viewport->IsInspectorActive());
    }
}

TEST_P(LensTest, OpensOnWhatLiesUnderThePointerAfterALookElsewhere) {
    Open(LIT_BUTTON_ZOOM);
    Look();
    // Dropping this button on a point makes the lens show that point at its centre while the lens
    // stays where it is. The measured pixel, 20 from the centre both ways, then shows the scene 10
    // pixels from (520, 200), which is still on the blue plate.
    Drag(GetButton(LIT_BUTTON_INTEREST), {520, 200});
    ASSERT_EQ(GetHue(m_inside), 'b');
    Type(Qt::Key_X);
    ASSERT_FALSE(m_viewport->IsInspectorActive());
    QCursor::setPos(m_window.mapToGlobal(MIDDLE));
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetCursorPos() == MIDDLE; }));
    Type(Qt::Key_X);
    ASSERT_TRUE(m_viewport->IsInspectorActive());
    EXPECT_NE(GetHue(m_inside), 'b');
}

TEST_P(LensTest, UndoingItsOpeningDoesntMoveItFirst) {
    Type(Qt::Key_X);
    const QPointF center = GetLens().GetCircle().m_center;
    while (m_viewport->IsInspectorActive()) {
        // The centre is compared before each undo while the lens is open, so a step that only
        // shifted it on the way to closing would be noticed.
        ASSERT_EQ(GetLens().GetCircle().m_center, center);
        GetHistory().Undo();
    }
}

TEST_P(LensTest, EachDragIsOneStepToUndo) {
    Open(LIT_BUTTON_ZOOM);
    const auto describe = [this] {
        // Gathers a value for each thing that the drags below can change, so that a state before
        // and after can be compared as a whole.
        const LitDiggerState s = GetLens().SaveState();
        return std::vector<float>{s.m_position.x,      s.m_fRadius,         s.m_fDepth,
                                  float(s.m_bLightOn), s.m_lightPosition.x, float(s.m_bInterestOn),
                                  s.m_interest.x};
    };
    // The drags move the lens, change its radius, turn the knob of the depth, and drop the light
    // and the point of interest. The starting points are worked out once, which holds because each
    // drag is undone before the next.
    const std::pair<QPoint, QPoint> drags[] = {{GetRim(90), GetRim(90) + QPoint(30, 0)},
                                               {GetRim(230), MIDDLE + QPoint(-70, 0)},
                                               {GetKnob(), GetRim(60)},
                                               {GetButton(LIT_BUTTON_LIGHT), m_inside},
                                               {GetButton(LIT_BUTTON_INTEREST), {520, 200}}};
    for (const auto& [from, to] : drags) {
        SCOPED_TRACE(&from - &drags[0].first);
        Look();
        const std::vector<float> before = describe();
        Drag(from, to);
        const std::vector<float> after = describe();
        EXPECT_NE(after, before);
        GetHistory().Undo();
        EXPECT_EQ(describe(), before);
        GetHistory().Redo();
        EXPECT_EQ(describe(), after);
        // The drag of the point of interest comes last and stays redone. Through it the lens must
        // show the blue plate, and a click there must select what is seen and not what lies under
        // the lens in the plain picture.
        if (GetLens().SaveState().m_bInterestOn) {
            EXPECT_EQ(GetHue(m_inside), 'b');
            Click(m_inside);
            EXPECT_EQ(GetSelected(), Objects{m_beside.get()});
        } else {
            GetHistory().Undo();
        }
    }
}

TEST_P(LensTest, AClickThatMovesNothingIsNoStepToUndo) {
    Open(LIT_BUTTON_ZOOM);
    const std::size_t steps = GetHistory().GetDoneCount();
    // The last of these handles is the button of the renderer that is already chosen. Choosing it
    // again changes nothing either, so it must add no step.
    for (const QPoint& handle : {GetRim(90), GetRim(230), GetKnob(), GetButton(LIT_BUTTON_LIGHT),
                                 GetButton(LIT_BUTTON_ZOOM)}) {
        Look();
        Click(handle);
        EXPECT_EQ(GetHistory().GetDoneCount(), steps);
    }
}

TEST_P(LensTest, EscapeAndTheRightButtonTakeADragBack) {
    Open(LIT_BUTTON_ZOOM);
    const LitLensCircle before = GetLens().GetCircle();
    const std::size_t steps = GetHistory().GetDoneCount();
    for (const bool escape : {true, false})
        for (const double handle : {90, 230}) {
            Look();
            Press(GetRim(handle));
            MoveTo(MIDDLE + QPoint(-70, 10));
            EXPECT_NE(GetLens().GetCircle().GetSquare(), before.GetSquare());
            // The drag is broken off while the left button is still down, either with the key or
            // with the right button, whose event reports both.
            if (escape)
                Type(Qt::Key_Escape);
            else
                m_viewport->OnRButtonDown({MIDDLE, Qt::LeftButton | Qt::RightButton});
            Release(MIDDLE + QPoint(-70, 10));
            if (!escape) m_viewport->OnRButtonUp({MIDDLE});
            // The late release and a further move must not take up the abandoned drag. The square
            // has to be the one from before, and no step may be left in the history.
            MoveTo(MIDDLE);
            EXPECT_TRUE(IsNear(GetLens().GetCircle().GetSquare(), before.GetSquare()));
        }
    EXPECT_EQ(GetHistory().GetDoneCount(), steps);
}

TEST_P(LensTest, ALockedPartMayBeDeleted) {
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_LOCK);
    // The two locked parts are the red and the green plate; the blue one lies outside the lens.
    ASSERT_EQ(GetLens().GetCurrentRenderer().GetLockedActors().size(), 2u);
    {
        const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
        // The test gives up its own reference, and the command, which never enters the history,
        // ends with the block. Neither keeps the deleted part alive afterwards, while the lens had
        // it among its locked actors.
        command->RemoveActor(std::exchange(m_inner, nullptr).get());
        command->Apply();
    }
    EXPECT_EQ(GetHue(m_inside), 'r');
    Click(m_inside);
    EXPECT_EQ(GetSelected(), Objects{m_outer.get()});
}

TEST_P(LensTest, ACaptureSurvivesAFileAndOpensTheSameLensAgain) {
    Open(LIT_BUTTON_CUTTING_PLANE);
    ClickButton(LIT_BUTTON_LOCK);
    const LitDiggerState captured = GetLens().SaveState();
    ClickButton(LIT_BUTTON_CAPTURE);
    EXPECT_FALSE(m_viewport->IsInspectorActive());
    EXPECT_EQ(GetHue(m_inside), 'g');
    // This pixel is 127 from the middle: in the corner of the picture's square but outside the
    // circle. The red plate seen there shows that the picture covers the round part alone.
    EXPECT_EQ(GetHue(MIDDLE + QPoint(90, 90)), 'r');
    GetHistory().Undo();
    EXPECT_TRUE(GetCaptures().empty());
    GetHistory().Redo();
    // It goes with the document.
    const QString path = GetCaptures().front()->GetTexture(0)->GetImagePath();
    EXPECT_TRUE(path.startsWith(m_core->GetWorkFolder() + u'/'));
    // Whoever may read the document may read its pictures.
    QFile other(m_core->GetWorkFolder() + "/other");
    // A file created in the plain way gets the usual permissions of the system, and those of the
    // picture are compared with them.
    ASSERT_TRUE(other.open(QIODevice::WriteOnly));
    EXPECT_EQ(QFile::permissions(path), other.permissions());

    SaveAndReopen();
    ASSERT_EQ(GetCaptures().size(), 1u);
    EXPECT_EQ(GetHue(m_inside), 'g');
    // The double click opens the lens from the picture. The picture itself is then not seen, since
    // the lens shows the live scene in its place.
    DoubleClick(m_inside);
    ASSERT_TRUE(m_viewport->IsInspectorActive());
    EXPECT_FALSE(GetCaptures().front()->IsSeen());
    const LitDiggerState reopened = GetLens().SaveState();
    EXPECT_EQ(reopened.m_nRenderer, captured.m_nRenderer);
    EXPECT_EQ(reopened.m_lockedActors, captured.m_lockedActors);
    EXPECT_NEAR(reopened.m_dNear, captured.m_dNear, 1e-3);
    // A radius of 100 pixels around (300, 200) gives the square from (200, 100) with a side of
    // 200.
    EXPECT_TRUE(IsNear(GetLens().GetCircle().GetSquare(), {200, 100, 200, 200}));

    // Captured again, the same widget shows the new picture.
    Release(m_inside);
    ClickButton(LIT_BUTTON_TOOLS);
    ClickButton(LIT_BUTTON_ZOOM);
    ClickButton(LIT_BUTTON_CAPTURE);
    ASSERT_EQ(GetCaptures().size(), 1u);
    EXPECT_TRUE(GetCaptures().front()->IsVisible());
    EXPECT_EQ(GetCaptures().front()->m_lens.m_nRenderer, LIT_BUTTON_ZOOM);
    // Zooming peels nothing, so the new picture shows the red plate where the old one was green.
    // The hue thus tells the two pictures apart, before and after the file is read.
    EXPECT_EQ(GetHue(m_inside), 'r');
    SaveAndReopen();
    EXPECT_EQ(GetHue(m_inside), 'r');
}

TEST_P(LensTest, APictureThatIsTakenAgainIsTheNewOneAtAnyTimeOfTheAnimation) {
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_CAPTURE);
    // The picture is replaced at time 10. Were the new one stored as a key at that time, going
    // back to 0 would bring the first picture up again.
    m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
    DoubleClick(m_inside);
    Release(m_inside);
    ClickButton(LIT_BUTTON_CAPTURE);
    ASSERT_EQ(GetCaptures().size(), 1u);
    const QString retaken = GetCaptures().front()->GetTexture(0)->GetImagePath();
    m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
    EXPECT_EQ(GetCaptures().front()->GetTexture(0)->GetImagePath(), retaken);
}

TEST_P(LensTest, APictureThatCouldntBeWrittenIsTakenAgainInItsPlace) {
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_CAPTURE);
    // The radius of the user's own lens is set apart from the captured 50, so that the last check
    // can tell which of the two is in the viewport.
    Set<Real>(GetLens(), u"Digger.Radius", 20.0f);
    DoubleClick(m_inside);
    Release(m_inside);
    {
        // The disk is small within this block only. The attempt in it fails with a single prompt
        // and leaves the lens over its picture, so the next click on the button replaces the
        // picture instead of adding a second.
        const SmallDisk disk(20);
        ScriptedPrompts prompts;
        prompts.answers = {platform::PromptAnswer::Ok};
        ClickButton(LIT_BUTTON_CAPTURE);
        EXPECT_EQ(prompts.texts.size(), 1u);
    }
    ClickButton(LIT_BUTTON_CAPTURE);
    EXPECT_EQ(GetCaptures().size(), 1u);
    EXPECT_FALSE(m_viewport->IsInspectorActive());
    EXPECT_EQ(GetLens().GetRadius(), 20);
}

TEST_P(LensTest, NothingIsCapturedWhereTheAuthorGrantsNoAnnotations) {
    CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_PLAYER);
    // The kind belongs to a shared instance, so it is set back when the test ends; later tests
    // would otherwise run as the player.
    const auto restore = qScopeGuard([] { CLitAppInfo::Instance().SetKind(0); });
    LitDocumentRecord& record = m_core->GetIOManager()->m_record;
    record.m_bHasRights = true;
    // The other default rights stay granted, so the refusal can be put down to the one that is
    // removed.
    record.m_nRights = LIT_RIGHTS_DEFAULT & ~LIT_RIGHT_ANNOTATIONS;
    Open(LIT_BUTTON_ZOOM);
    ClickButton(LIT_BUTTON_CAPTURE);
    EXPECT_TRUE(GetCaptures().empty());
}

TEST_P(LensTest, ACaptureInAWideWindowIsAsFineAsTheLens) {
    // The profile asks for half the window's width. If the picture of the lens were scaled by
    // that, its 200 pixels would shrink to about 100, well below the 194 that are demanded.
    m_core->GetImageManager()->GetCurrentProfile()->SetHiResolutionSizeX(SIZE.width() / 2);
    Open(LIT_BUTTON_ZOOM);
    ClickButton(LIT_BUTTON_CAPTURE);
    ASSERT_EQ(GetCaptures().size(), 1u);
    EXPECT_GE(GetCaptures().front()->GetTexture(0)->GetImage()->GetWidth(), 194u);
}

TEST_P(LensTest, AnOpenLensComesBackFromACapture) {
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_CAPTURE);
    Open(LIT_BUTTON_X_RAY);
    // The second lens is moved to x = 470, so its left edge is at 370 and the picture under the
    // middle is free for the double click at (240, 220).
    Drag(GetRim(90), GetRim(90) + QPoint(170, 0));
    const QRectF own = GetLens().GetCircle().GetSquare();
    DoubleClick(MIDDLE + QPoint(-60, 20));
    ASSERT_TRUE(GetLens().GetSourceWidget());
    EXPECT_FALSE(IsNear(GetLens().GetCircle().GetSquare(), own));
    // Hiding the lens over a picture brings back the one that was open before, at its own place,
    // and doesn't close the lens altogether.
    m_viewport->HideDigger();
    EXPECT_TRUE(m_viewport->IsInspectorActive());
    EXPECT_TRUE(IsNear(GetLens().GetCircle().GetSquare(), own));
}

TEST_P(LensTest, APictureThatWasOpenedLeavesNothingInTheLens) {
    Open(LIT_BUTTON_X_RAY);
    ClickButton(LIT_BUTTON_LOCK);
    ClickButton(LIT_BUTTON_CAPTURE);
    SaveAndReopen();
    // The radius and the renderer of the user's own lens are made different from the captured ones
    // before the picture is opened. After the lens is hidden they must be back, with nothing left
    // of the picture's values.
    Set<Real>(GetLens(), u"Digger.Radius", 20.0f);
    Set<CLitPropEnum>(GetLens(), u"Digger.Renderer", LIT_BUTTON_ZOOM);
    DoubleClick(m_inside);
    ASSERT_TRUE(GetLens().GetCurrentRenderer().HasLockedActors());
    EXPECT_NEAR(GetLens().GetRadius(), 50, 0.1);
    m_viewport->HideDigger();
    EXPECT_FALSE(m_viewport->IsInspectorActive());
    EXPECT_EQ(GetLens().GetRadius(), 20);
    // Going back to the captured renderer shows whether the lock of the picture has stayed behind
    // in it.
    Set<CLitPropEnum>(GetLens(), u"Digger.Renderer", LIT_BUTTON_X_RAY);
    EXPECT_FALSE(GetLens().GetCurrentRenderer().HasLockedActors());
}

TEST_P(LensTest, ACaptureIsThereAfterAVisitToAView) {
    // The view is made before the lens opens, so it is a view without a lens.
    const auto view =
        m_core->GetManager<CLitViewManager>()->CreateViewFromViewport(*m_viewport, "Plain", false);
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_CAPTURE);
    DoubleClick(m_inside);
    ASSERT_TRUE(GetLens().GetSourceWidget());
    GetHistory().SetSaved();
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
    EXPECT_FALSE(m_viewport->IsInspectorActive() || GetCaptures().front()->IsSeen());
    // Applying the view can be undone, yet it doesn't count as a change to the document that was
    // marked as saved just before.
    EXPECT_FALSE(GetHistory().IsModified());
    // That is one step, and the next undo is for what came before.
    GetHistory().Undo();
    EXPECT_FALSE(m_viewport->IsInspectorActive());
    EXPECT_TRUE(GetCaptures().front()->IsSeen());
    GetHistory().Undo();
    EXPECT_FALSE(m_viewport->IsInspectorActive());
    GetHistory().Redo();
    GetHistory().Redo();
    EXPECT_FALSE(m_viewport->IsInspectorActive() || GetCaptures().front()->IsSeen());
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    // Once the lens is taken off in the animation mode, the picture has to be seen again and must
    // not stay hidden from the time when the lens lay over it.
    m_viewport->SetInspector(nullptr);
    EXPECT_TRUE(GetCaptures().front()->IsSeen());
}

TEST_P(LensTest, MarkersHavePicturesWithoutIt) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto marker = LitMake<CLitMarker>(10, "End");
    keyframer.AddMarker(marker);
    const auto photograph = [&](bool missingOnly) {
        // The old picture is dropped first, so a new one is made even when just the missing ones
        // are asked for.
        keyframer.DropMarkerThumbnails();
        keyframer.MakeMarkerThumbnails(missingOnly);
        return marker->GetThumbnail()->ToImage();
    };
    const QImage plain = photograph(true);
    Open(LIT_BUTTON_ONION_SKIN);
    // The lens must be left open and in place by the making of the pictures, though it may not
    // appear in them.
    const QRectF place = GetLens().GetCircle().GetSquare();
    for (const bool missingOnly : {true, false}) {
        EXPECT_TRUE(photograph(missingOnly) == plain) << missingOnly;
        EXPECT_TRUE(m_viewport->IsInspectorActive());
        EXPECT_EQ(GetLens().GetCircle().GetSquare(), place);
    }
}

TEST_P(LensTest, WhatItDoesOverAPictureIsOverWhenItLeavesThat) {
    const auto view =
        m_core->GetManager<CLitViewManager>()->CreateViewFromViewport(*m_viewport, "Plain", false);
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_CAPTURE);
    for (const bool byView : {false, true}) {
        // A step is done and undone before the lens is reopened, so it waits to be redone. What is
        // done over the picture must not cost the document this step.
        const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
        removal->RemoveActor(m_beside.get());
        GetHistory().PushCommand(removal);
        GetHistory().Undo();
        DoubleClick(m_inside);
        Release(m_inside);
        const QRectF place = GetLens().GetCircle().GetSquare();
        m_core->GetKeyframer()->SetTimePos(byView ? 20 : 10, nullptr, true);
        // Moving the lens over its picture can be undone and redone there as usual: the undo
        // returns it to its place and leaves it attached to the picture.
        Drag(GetRim(90), GetRim(90) + QPoint(30, 0));
        GetHistory().Undo();
        ASSERT_TRUE(GetLens().GetSourceWidget());
        EXPECT_TRUE(IsNear(GetLens().GetCircle().GetSquare(), place));
        GetHistory().Redo();
        if (byView)
            CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
        else
            Type(Qt::Key_X);
        EXPECT_FALSE(m_viewport->IsInspectorActive());
        // After the lens is left, this redoes the removal that was waiting, not something done
        // over the picture. The blue plate is then out of the scene; the test's reference keeps it
        // alive for the question.
        GetHistory().Redo();
        EXPECT_FALSE(m_beside->GetAssyRoot());
        EXPECT_FALSE(m_viewport->IsInspectorActive());
        // Going back through the whole history, none of the steps may open the lens again while
        // the picture exists.
        while (!GetCaptures().empty()) {
            GetHistory().Undo();
            EXPECT_FALSE(!GetCaptures().empty() && m_viewport->IsInspectorActive());
        }
        GetHistory().Redo();
        ASSERT_FALSE(GetCaptures().empty());
        EXPECT_TRUE(GetCaptures().front()->IsSeen());
        while (GetHistory().CanRedo())
            GetHistory().Redo();
        EXPECT_FALSE(m_viewport->IsInspectorActive());
        // The removal is the last step that was redone. Taking it back puts the blue plate into
        // the scene for the second pass.
        GetHistory().Undo();
    }
}

TEST_P(LensTest, OpensInSightWhereverItWasLeft) {
    Open(LIT_BUTTON_ONION_SKIN);
    // The lens is pushed far out on the left, where no part of it would be in sight.
    Drag(GetRim(90), GetRim(90) - QPoint(3000, 0));
    CLitUICommands commands(m_viewport.get(), m_core.get());
    commands.ToggleDigger();
    ASSERT_FALSE(m_viewport->IsInspectorActive());
    commands.ToggleDigger();
    EXPECT_TRUE(GetLens().IsInLens(MIDDLE));
    EXPECT_EQ(GetHue(m_inside), 'g');
}

TEST_P(LensTest, NoDragMakesItLargerThanTheView) {
    Open(LIT_BUTTON_ONION_SKIN);
    Drag(GetRim(230), GetRim(230) - QPoint(3000, 0));
    EXPECT_GT(GetLens().GetCircle().m_dRadius, 200);
    // The window's corner is 361 pixels from the middle. With the centre in place, the two checks
    // keep the radius between 200 pixels and that, whereas the drag asked for thousands.
    EXPECT_FALSE(GetLens().IsInLens({0, 0}));
}

TEST_P(LensTest, AButtonIsPressedByWhoeverHasClickedOnIt) {
    Open(LIT_BUTTON_ONION_SKIN);
    // The press falls on empty ground and just the release falls on the button, which must not
    // choose the renderer.
    Press({5, 5});
    Release(GetButton(LIT_BUTTON_ZOOM));
    EXPECT_EQ(GetLens().SaveState().m_nRenderer, LIT_BUTTON_ONION_SKIN);
}

TEST_P(LensTest, TheLensOfAViewLiesOverNoPicture) {
    Open(LIT_BUTTON_ONION_SKIN);
    // The view records the lens 170 pixels off the middle and with the onion skin. The picture is
    // later taken at the middle with the zoom, so place and renderer both tell whose lens is open.
    Drag(GetRim(90), GetRim(90) + QPoint(170, 0));
    const QRectF place = GetLens().GetCircle().GetSquare();
    const auto view =
        m_core->GetManager<CLitViewManager>()->CreateViewFromViewport(*m_viewport, "Lens", false);
    Drag(GetRim(90), GetRim(90) - QPoint(170, 0));
    ClickButton(LIT_BUTTON_ZOOM);
    ClickButton(LIT_BUTTON_CAPTURE);
    DoubleClick(m_inside);
    ASSERT_TRUE(GetLens().GetSourceWidget());
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
    // The lens of the view takes over and is no longer tied to the picture over which it was
    // opened.
    EXPECT_FALSE(GetLens().GetSourceWidget());
    EXPECT_TRUE(IsNear(GetLens().GetCircle().GetSquare(), place));
    EXPECT_EQ(GetLens().SaveState().m_nRenderer, LIT_BUTTON_ONION_SKIN);
    // When the view is left again, the picture is there without it.
    GetHistory().Undo();
    EXPECT_FALSE(m_viewport->IsInspectorActive());
    EXPECT_TRUE(GetCaptures().front()->IsSeen());
    DoubleClick(m_inside);
    EXPECT_TRUE(GetLens().GetSourceWidget());
}

TEST_P(LensTest, StaysOverItsPictureWhileOthersTakePicturesOfViews) {
    const auto view =
        m_core->GetManager<CLitViewManager>()->CreateViewFromViewport(*m_viewport, "Plain", false);
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_CAPTURE);
    Set<Real>(GetLens(), u"Digger.Radius", 20.0f);
    DoubleClick(m_inside);
    const CLitActor* const picture = GetLens().GetSourceWidget();
    ASSERT_TRUE(picture);
    // Pictures of views are taken with each view's own lens, and this view has none. Afterwards
    // the lens must lie over its picture again with the captured radius, and the user's radius of
    // 20 must still come back when it is hidden.
    m_core->GetViewportManager()->MakeViewThumbnails(false, false);
    EXPECT_EQ(GetLens().GetSourceWidget(), picture);
    EXPECT_NEAR(GetLens().GetRadius(), 50, 0.1);
    EXPECT_EQ(GetHue(m_inside), 'g');
    m_viewport->HideDigger();
    EXPECT_EQ(GetLens().GetRadius(), 20);
}

TEST_P(LensTest, AClickOnAButtonThatCanBeDraggedChangesNothing) {
    Open(LIT_BUTTON_ZOOM);
    Drag(GetRim(90), GetRim(90) + QPoint(170, 0));
    GetLens().GetCurrentRenderer().m_bLightOn = true;
    Look();
    for (const LitLensButton button : {LIT_BUTTON_INTEREST, LIT_BUTTON_LIGHT})
        for (const int tremor : {0, 1}) {
            Press(GetButton(button));
            if (tremor) MoveTo(GetButton(button) + QPoint(tremor, 0));
            Release(GetButton(button) + QPoint(tremor, 0));
            EXPECT_FALSE(GetLens().SaveState().m_bInterestOn) << tremor;
            EXPECT_TRUE(GetLens().SaveState().m_bLightOn) << tremor;
        }
}

TEST_P(LensTest, UndoingTheReopeningShowsThePictureAgain) {
    Open(LIT_BUTTON_ONION_SKIN);
    ClickButton(LIT_BUTTON_CAPTURE);
    DoubleClick(m_inside);
    ASSERT_TRUE(GetLens().GetSourceWidget());
    // This takes back the reopening and not the capture: the lens closes and its picture is in the
    // scene again.
    GetHistory().Undo();
    EXPECT_FALSE(m_viewport->IsInspectorActive());
    EXPECT_TRUE(GetCaptures().front()->IsVisible());
}

TEST_P(LensTest, APictureOnTheScreenKeepsItsLensInACopyAndInAFile) {
    const auto picture =
        AddImage<CLit2dWidgetImageFromDigger, CLitDraw2dWidgetImage>({10, 10, 64, 32});
    // These values must travel with the picture. 12.5 has an exact binary form and a short decimal
    // one, so it can be compared for equality even after the file.
    picture->m_lens.m_nRenderer = LIT_BUTTON_X_RAY;
    picture->m_lens.m_dFar = 12.5;
    EXPECT_EQ(LitClone(*picture)->m_lens.m_dFar, 12.5);
    SaveAndReopen();
    LitActorList found;
    GetScene().GetActorsByClassName(picture->GetClassName(), found);
    ASSERT_EQ(found.size(), 1u);
    // The actor is cast by reference to the part that holds the lens. If a different kind of
    // object came back from the file, the cast would throw and the test would fail.
    const LitDiggerState& lens = dynamic_cast<LitCapturedLens&>(*found.front()).m_lens;
    EXPECT_EQ(lens.m_nRenderer, LIT_BUTTON_X_RAY);
    EXPECT_EQ(lens.m_dFar, 12.5);
}

TEST_P(LensTest, AViewBringsItsLensBack) {
    Open(LIT_BUTTON_ONION_SKIN);
    const auto view =
        m_core->GetManager<CLitViewManager>()->CreateViewFromViewport(*m_viewport, "Inside", false);
    ClickButton(LIT_BUTTON_ZOOM);
    // The lens is changed, moved and closed after the view was made, so the green at the end can
    // come from the values in the view alone.
    Drag(GetRim(90), GetRim(90) + QPoint(150, 0));
    Type(Qt::Key_X);
    ASSERT_EQ(GetHue(m_inside), 'r');
    // Neither who looks through the lens nor the view's picture adds it to the animation.
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    m_core->GetViewportManager()->MakeViewThumbnails(false, false);
    EXPECT_EQ(GetHue(m_inside), 'r');
    EXPECT_FALSE(GetLens().HasTracks());
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
    EXPECT_EQ(GetHue(m_inside), 'g');
}

TEST_P(LensTest, ALensIsLockedInItsOwnViewOnly) {
    constexpr QPoint BESIDE{520, 200};
    const auto getViews = [this]() -> CLitFList<CLitView>& {
        return m_core->GetViewportManager()->GetViews();
    };
    const auto capture = [&](const QString& name) {
        getViews().AddUnique(
            m_core->GetManager<CLitViewManager>()->CaptureView(*m_viewport, name, false));
    };
    const auto show = [&](std::size_t view) {
        CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*getViews()[view]);
    };
    Open(LIT_BUTTON_CUTTING_PLANE);
    // With nearly nothing cut away, the blue plate is missing from the lens because of the lock
    // and not because of the cut.
    GetLens().GetCurrentRenderer().m_fDepth = 0.01f;
    Drag(GetRim(90), GetRim(90) + QPoint(200, 0));
    capture("Free");
    Drag(GetRim(90), GetRim(90) - QPoint(200, 0));
    // The lens is locked at the middle and then moved to where the first view has it. The two
    // views thus agree in the place of the lens and differ in the lock, which decides whether the
    // blue plate is seen.
    ClickButton(LIT_BUTTON_LOCK);
    Drag(GetRim(90), GetRim(90) + QPoint(200, 0));
    ASSERT_EQ(GetHue(BESIDE), '-');
    const double near = GetLens().SaveState().m_dNear;
    capture("Locked");
    for (const bool isRead : {false, true}) {
        SCOPED_TRACE(isRead ? "read from a file" : "as captured");
        platform::XmlDocument document;
        const platform::XmlElement file = document.root().appendElement("ViewsVRK");
        for (const LitRef<CLitView>& view : getViews())
            view->SaveXML(file, nullptr);
        // The views are cleared after they have been written. They are then created from the
        // elements in the same order, so 0 is still the free one and 1 the locked one.
        if (isRead) getViews().Clear();
        CLitLoadContext loading;
        LitCreatedObjects created;
        for (const platform::XmlElement& view : file)
            if (isRead) m_core->GetObjGlobalServer()->CreateObject(view, created, true, loading);
        show(0);
        EXPECT_EQ(GetHue(BESIDE), 'b');
        // Pictures are taken with each view's own lens, but the user keeps the present one.
        m_core->GetViewportManager()->MakeViewThumbnails(false, false);
        EXPECT_EQ(GetHue(BESIDE), 'b');
        show(1);
        EXPECT_EQ(GetHue(BESIDE), '-');
        EXPECT_NEAR(GetLens().SaveState().m_dNear, near, 1e-3);
        m_core->GetViewportManager()->MakeViewThumbnails(false, false);
        EXPECT_EQ(GetHue(BESIDE), '-');
    }
}

TEST_P(LensTest, LensesOfOldDocumentsAreMeasuredByTheirOwnPaper) {
    // The version is set for the loading below and returns to its former value when the test ends.
    const QScopedValueRollback<double> version(LoadingDocumentVersion(), 6);
    for (const char* const text :
         {"<CLitViewport><CLitDigger><Neutral><Digger.Radius Value='0.25'/></Neutral></CLitDigger>"
          "</CLitViewport>",
          "<CLitView><Digger><Digger.Radius Value='0.25'/></Digger></CLitView>"}) {
        SCOPED_TRACE(text);
        platform::XmlDocument document;
        ASSERT_TRUE(document.parse(QByteArray(text)));
        // The expected 75 is 0.25 of a width of 300. Measured by the sheet left over here, the
        // radius would be 0.25 × 420 = 105.
        LitPaperExtents::Current() = {420, 297}; // of a document that was opened before
        CLitLoadContext loading;
        loading.m_bAsDocument = true;
        LitCreatedObjects created;
        ASSERT_TRUE(m_core->GetObjGlobalServer()->CreateObject(document.documentElement(), created,
                                                               true, loading));
        const CLitFList<CLitView>& views = m_core->GetViewportManager()->GetViews();
        // The first text sets the lens of the viewport and makes no view, so the radius is read
        // from the lens. The second makes a view, and the radius is read from its set of values.
        const CLitPropertySet* const values =
            views.GetCount() ? views[0]->GetSet(CLitView::LIT_DIGGER) : nullptr;
        EXPECT_EQ(values ? values->Find<Real>(u"Digger.Radius")->GetValue() : GetLens().GetRadius(),
                  75);
    }
}

TEST_P(LensTest, ALensThatOpensAnewIsUnlocked) {
    constexpr QPoint BESIDE{520, 200};
    Open(LIT_BUTTON_ONION_SKIN);
    // Two renderers are locked, since each keeps its own locked parts. The lens opens anew with
    // the second of them, and the first must be unlocked as well.
    for (const LitLensButton renderer : {LIT_BUTTON_ONION_SKIN, LIT_BUTTON_ZOOM}) {
        ClickButton(renderer);
        ClickButton(LIT_BUTTON_LOCK);
    }
    Type(Qt::Key_X);
    QCursor::setPos(m_window.mapToGlobal(BESIDE));
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetCursorPos() == BESIDE; }));
    Type(Qt::Key_X);
    // In the zoom this pixel shows the scene 10 pixels from the centre, which is on the blue
    // plate. With the old lock the plate wouldn't be seen.
    EXPECT_EQ(GetHue(BESIDE + QPoint(20, 20)), 'b');
    ClickButton(LIT_BUTTON_ONION_SKIN);
    EXPECT_FALSE(GetLens().GetCurrentRenderer().HasLockedActors());
}

TEST_P(LensTest, ALensStaysLockedWhileTheTimeMovesAndPartsAreHidden) {
    Type(Qt::Key_X);
    ClickButton(LIT_BUTTON_TOOLS);
    ClickButton(LIT_BUTTON_LOCK);
    CLitDigRenderer& renderer = GetLens().GetCurrentRenderer();
    const auto locked = renderer.GetLockedActors();
    ASSERT_FALSE(locked.empty());
    // With automatic keys off, the turn of the knob adds no key, and the time is moved while the
    // lens has a depth of its own.
    m_core->GetKeyframer()->SetAutoKey(false);
    Drag(GetKnob(), GetRim(120));
    m_core->GetKeyframer()->SetTimePos(50, nullptr, true);
    EXPECT_EQ(renderer.GetLockedActors(), locked);

    CLitViewportManager& viewports = *m_core->GetViewportManager();
    viewports.GetViews().AddUnique(
        m_core->GetManager<CLitViewManager>()->CaptureView(*m_viewport, "View", false));
    // A locked part is hidden while the view's picture is taken and shown again afterwards. The
    // list must not lose it in between, nor change its order.
    viewports.SetActorVisibilityMode(locked.front(), LIT_MODE_HIDDEN);
    viewports.MakeViewThumbnails(false, false);
    viewports.SetActorVisibilityMode(locked.front(), LIT_MODE_SHOWN);
    EXPECT_EQ(renderer.GetLockedActors(), locked);
}

TEST_P(LensTest, ValuesThatNoLensCanHaveAreRefused) {
    Open(LIT_BUTTON_X_RAY);
    // Each value is set through its property, as a file or a panel would do it. What is refused
    // must leave the former value standing: the X-ray and the radius of 50.
    Set<CLitPropEnum>(GetLens(), u"Digger.Renderer", 4u);
    Set<Real>(GetLens(), u"Digger.Radius", 1e30f);
    Set<Real>(GetLens().GetCurrentRenderer(), u"Digger.Depth", 1e30f);
    EXPECT_EQ(GetLens().SaveState().m_nRenderer, LIT_BUTTON_X_RAY);
    EXPECT_EQ(GetLens().GetRadius(), 50);
    EXPECT_EQ(GetHue(m_inside), '-');
}

// Each test above runs once with the parameter false and once with it true.
INSTANTIATE_TEST_SUITE_P(WithAndWithoutFrameBuffers, LensTest, testing::Bool());

} // namespace
