/*
 * Tests what the mouse does to highlighting and selection: hovering, clicks with and without keys,
 * bands, filters, links, hot spots and cursors. A test puts flat parts into the scene, calls
 * Show() and feeds made-up events to the viewport, mainly through the fixture's MoveTo, Click and
 * Drag. It then reads the result from the selection manager, the command history, the window's
 * cursor or its pixels. A click or a band on nothing selects the viewport itself, so a cleared
 * selection is compared with m_viewport, while an empty set means that nothing has been selected
 * at all.
 */
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/values/LitLink.h"
#include "tests/engine/interaction/SelectingFixture.h"

#include <QScreen>

#include <GL/gl.h>

namespace {

using LitSelectingByMouseTest = SelectingFixture;

// Puts gains and losses of the highlight into one list, so that their order and any repeated
// notice show up in a single comparison.
struct HoverListener : CLitIObsSelection {
    void OnHighlightGained(CLitObject*, CLitModifiable* object) override {
        m_events << "+" + object->GetName();
    }
    void OnHighlightLost(CLitObject*, CLitModifiable* object) override {
        m_events << "-" + object->GetName();
    }
    QStringList m_events;
};

// The places -1 and -0.9 lie on the same plate, which reaches from -1.2 to -0.8, so they give one
// "+Part1". The empty place at 0 gives only "-Part2", and leaving the viewport takes the last mark
// away.
TEST_F(LitSelectingByMouseTest, HoverTellsOfEachObjectOnceAndNeverDrawsTheScene) {
    AddPlate(-1, 0);
    AddPlate(1, 0);
    Show();
    m_viewport->RedrawNow();
    m_viewport->KillTimer(CLitViewport::LIT_TIMER_THUMBNAILS);
    const auto listener = LitMake<HoverListener>();
    GetSelections().AddObserver(listener.get());
    const int frames = m_viewport->GetFrameCount();
    for (const double x : {-1.0, -0.9, 1.0, 0.0, 1.0}) {
        MoveTo(Pixel(x, 0));
        QCoreApplication::sendPostedEvents();
    }
    m_viewport->OnMouseLeave();
    EXPECT_EQ(listener->m_events.join(' '), "+Part1 -Part1 +Part2 -Part2 +Part2 -Part2");
    EXPECT_EQ(m_viewport->GetFrameCount(), frames);
    GetSelections().RemoveObserver(listener.get());
}

TEST_F(LitSelectingByMouseTest, WhatTurnsAwayFromThePointerIsNoLongerMarked) {
    AddPlate(0, 0);
    Show();
    MoveTo(Pixel(0, 0));
    ASSERT_TRUE(GetSelections().GetActiveSensor());
    // The fixture's helpers know the left button only, so the right one is sent to the viewport
    // directly.
    m_viewport->OnRButtonDown({Pixel(0, 0), Qt::RightButton, {}});
    m_viewport->OnMouseMove({Pixel(1, 0), Qt::RightButton, {}});
    EXPECT_FALSE(GetSelections().GetActiveSensor());
    m_viewport->OnRButtonUp({Pixel(1, 0), Qt::NoButton, {}});
}

// Applies a command from within the tooltip's notice, while the selection manager is still calling
// its observers. m_command must be set before, as it is used unchecked.
struct Shower : CLitIObsSelection {
    void OnToolTip(CLitObject*, CLitActor*) override { m_command->Apply(); }
    LitRef<CLitCmdChangeVisibility> m_command;
};

TEST_F(LitSelectingByMouseTest, WhatAppearsWithAPartLeavesItMarked) {
    const auto plate = AddPlate(0, 0), note = AddPlate(1, 0);
    Show();
    const auto shower = LitMake<Shower>();
    shower->m_command = LitMake<CLitCmdChangeVisibility>(m_core->GetViewportManager());
    shower->m_command->SetActorVisibility(note.get(), LIT_MODE_GHOSTED);
    GetSelections().AddObserver(shower.get());
    MoveTo(Pixel(0, 0));
    GetSelections().ShowToolTip(*m_viewport);
    EXPECT_EQ(note->GetVisibilityMode(), LIT_MODE_GHOSTED);
    EXPECT_EQ(GetSelections().GetHighlightedActor(), plate.get());
    GetSelections().RemoveObserver(shower.get());
}

// The notches belong to one interaction, which the moves and posted events between them mustn't
// end. The history stays at 0 until the navigator closes it and then gets a single step.
TEST_F(LitSelectingByMouseTest, TheWheelOverAPartMakesOneStep) {
    AddPlate(0, 0);
    Show();
    m_viewport->RedrawNow();
    for (int notch = 0; notch < 3; ++notch) {
        MoveTo(Pixel(0, 0));
        m_viewport->OnMouseWheel({Pixel(0, 0), {}, {}}, 120);
        QCoreApplication::sendPostedEvents();
        EXPECT_EQ(GetHistory().GetDoneCount(), 0u);
    }
    m_viewport->GetNavigator()->CancelInteraction();
    EXPECT_EQ(GetHistory().GetDoneCount(), 1u);
}

TEST_F(LitSelectingByMouseTest, AMovedPartIsFoundInItsNewPlace) {
    const auto plate = AddPlate(-1, 0);
    Show();
    MoveTo(Pixel(-1, 0));
    // The corners are built around x = -1, so a frame shifted by 2 brings the plate to x = 1.
    plate->SetLocalFrame(At(2));
    m_viewport->Redraw();
    // Still inside the old outline, which reached 0.2 up, so a sensor left behind would be found
    // here.
    MoveTo(Pixel(-1, 0.1));
    EXPECT_FALSE(GetSelections().GetActiveSensor());
    MoveTo(Pixel(1, 0));
    EXPECT_EQ(GetSelections().GetHighlightedActor(), plate.get());
}

TEST_F(LitSelectingByMouseTest, ClicksSelectAddAndRemoveAndOnlyChangesAreSteps) {
    const auto group = AddGroup("Group");
    const auto left = AddPlate(-1, 0, 0, group.get()), right = AddPlate(1, 0, 0, group.get());
    Show();
    // steps is the whole count after the click, not its increase. The second click on the left
    // plate leaves it at 1, Ctrl on the empty place at 2, and the last click at 5, since none of
    // them changes the selection.
    const struct {
        double x;
        Qt::KeyboardModifiers keys;
        Objects selected;
        std::size_t steps;
    } clicks[] = {
        {0, {}, {m_viewport.get()}, 0},
        {-1, {}, {left.get()}, 1},
        {-1, {}, {left.get()}, 1},
        {1, Qt::ControlModifier, {left.get(), right.get()}, 2},
        {0, Qt::ControlModifier, {left.get(), right.get()}, 2},
        {-1, Qt::ShiftModifier, {right.get()}, 3},
        {-1, Qt::AltModifier, {group.get()}, 4},
        {1, Qt::AltModifier | Qt::ShiftModifier, {m_viewport.get()}, 5},
        {0, {}, {m_viewport.get()}, 5},
    };
    for (const auto& click : clicks) {
        SCOPED_TRACE(&click - clicks);
        Click(Pixel(click.x, 0), click.keys);
        EXPECT_EQ(GetSelected(), click.selected);
        EXPECT_EQ(GetHistory().GetDoneCount(), click.steps);
    }
    // Takes back the fifth step, which removed the group. The group returns as a whole, because
    // the undo doesn't look at the keys.
    GetHistory().Undo();
    EXPECT_EQ(GetSelected(), Objects{group.get()}) << "although Alt is up now";
}

TEST_F(LitSelectingByMouseTest, AnAssemblyThatIsSelectedAsAWholeLosesSingleParts) {
    const auto group = AddGroup("Group");
    AddPlate(-1, 0, 0, group.get());
    const auto right = AddPlate(1, 0, 0, group.get());
    Show();
    // The selection holds only the group, so Shift can't just take the left plate out of it. The
    // group gives way to its remaining child.
    GetSelections().Select(group.get(), true);
    Click(Pixel(-1, 0), Qt::ShiftModifier);
    EXPECT_EQ(GetSelected(), Objects{right.get()});
}

// The left plate's own group isn't selected, only Unit above it. So Alt and Shift have to look
// further up for the assembly to take out.
TEST_F(LitSelectingByMouseTest, InAssemblyModeAPartDeselectsTheAssemblyThatItIsSelectedWith) {
    const auto unit = AddGroup("Unit");
    AddPlate(-1, 0, 0, AddGroup("Group", unit.get()).get());
    const auto other = AddGroup("Other");
    AddPlate(1, 0, 0, other.get());
    Show();
    GetSelections().Select(unit.get(), true);
    Click(Pixel(1, 0), Qt::AltModifier | Qt::ControlModifier);
    EXPECT_EQ(GetSelected(), (Objects{unit.get(), other.get()}));
    Click(Pixel(-1, 0), Qt::AltModifier | Qt::ShiftModifier);
    EXPECT_EQ(GetSelected(), Objects{other.get()});
}

// At a sensitivity of 4 a way of 4 pixels in x and y is a click and 5 a band. At 0 a way of 2 must
// still be a click, so a slight tremble is forgiven there too.
TEST_F(LitSelectingByMouseTest, FourPixelsAreAClickAndFiveABand) {
    const auto plate = AddPlate(0, 0);
    Show();
    for (const auto& [sensitivity, way] : {std::pair(4, 4), std::pair(0, 2)}) {
        CLitPreferences::GetInstance().SetMouseSensitivity(std::uint32_t(sensitivity));
        // A band to the left doesn't enclose the plate.
        Drag(Pixel(0, 0), Pixel(0, 0) - QPoint(5, 5));
        EXPECT_EQ(GetSelected(), Objects{m_viewport.get()}) << sensitivity;
        Drag(Pixel(0, 0), Pixel(0, 0) - QPoint(way, way));
        EXPECT_EQ(GetSelected(), Objects{plate.get()}) << sensitivity;
    }
}

TEST_F(LitSelectingByMouseTest, ABandTakesWhatItTouchesToTheRightAndWhatItEnclosesToTheLeft) {
    // The second plate lies one unit straight behind the first, so a band has to take covered
    // parts too.
    const auto small = AddPlate(-1.5f, 0), behind = AddPlate(-1.5f, 0, -1);
    // Four bars around an opening from 0.2 to 1.4 in x and from -0.6 to 0.6 in y, so a band can
    // lie inside the ring's box and miss the ring.
    const auto ring =
        AddPart({MakeRectangle({0, -0.8, 1.6, 0.2}), MakeRectangle({0, 0.6, 1.6, 0.2}),
                 MakeRectangle({0, -0.8, 0.2, 1.6}), MakeRectangle({1.4, -0.8, 0.2, 1.6})});
    // Its box reaches beyond a band that holds all of it.
    const auto turned = AddPart({MakeLitTriangle()});
    CLitFrame frame;
    frame.SetFromXAndZAxes({-0.7f, -0.5f, 0}, sglVec3f{1, 1, 0}.normalized(), {0, 0, 1});
    frame.SetMatrix(frame.GetMatrix() *
                    sglMatrixf{{.5f, 0, 0, 0, 0, .5f, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}});
    turned->SetLocalFrame(frame);
    Show();
    const Objects nothing{m_viewport.get()};
    // The first two bands lie in the ring's opening and get nothing either way. The third runs to
    // the right and cuts the ring's left bar, which is enough; the fourth runs to the left, cuts
    // the same bar and leaves the ring out.
    const struct {
        QPoint from, to;
        Objects selected;
    } bands[] = {
        {Pixel(0.4, 0.4), Pixel(1.2, -0.4), nothing},
        {Pixel(1.2, 0.4), Pixel(0.4, -0.4), nothing},
        {Pixel(-1.9, 0.5), Pixel(0.1, 0.1), {small.get(), behind.get(), ring.get()}},
        {Pixel(0.1, 0.5), Pixel(-1.9, -0.3), {small.get(), behind.get()}},
        {Pixel(-0.2, -0.05), Pixel(-1.2, -0.7), {turned.get()}},
        {Pixel(1.9, -0.9), Pixel(-0.1, 0.9), {ring.get()}},
    };
    for (const auto& band : bands) {
        Drag(band.from, band.to);
        EXPECT_EQ(GetSelected(), band.selected) << &band - bands;
    }
    Drag(Pixel(-1.9, 0.5), Pixel(-1.4, 0), Qt::ControlModifier);
    EXPECT_EQ(GetSelected(), (Objects{ring.get(), small.get(), behind.get()}));
    // Covers y from 0.5 to 0.9: it meets the ring's upper bar at 0.6 to 0.8 but not the plates,
    // which end at 0.2, so Shift removes the ring alone.
    Drag(Pixel(-1.9, 0.9), Pixel(1.9, 0.5), Qt::ShiftModifier);
    EXPECT_EQ(GetSelected(), (Objects{small.get(), behind.get()}));
}

TEST_F(LitSelectingByMouseTest, TheBandIsSeenWhileItIsPulledAndEscapeDropsIt) {
    const auto plate = AddPlate(0, 0);
    Show();
    // Looks at the band's upper edge, at y = 10 where the pull starts. One of four neighbouring
    // pixels is enough, so gaps in the line do no harm.
    const auto isBandShown = [this] {
        return std::ranges::any_of(std::array{30, 31, 32, 33}, [this](int x) {
            return GetPixel(x, 10) == QColor(0, 250, 250);
        });
    };
    Press({20, 10});
    MoveTo({150, 90});
    EXPECT_TRUE(waitFor(isBandShown));
    Type(Qt::Key_Escape);
    EXPECT_TRUE(waitFor(std::not_fn(isBandShown)));
    Release({150, 90});
    // Not even the viewport is selected, as it would be after a band over nothing.
    EXPECT_EQ(GetSelected(), Objects{});
}

TEST_F(LitSelectingByMouseTest, FiltersAndTheLockKeepObjectsOut) {
    const auto part = AddPlate(-1, 0);
    const auto note = AddPlate<PlainNote>(1, 0);
    Show();
    const auto selectBoth = [this] { Drag(Pixel(-1.9, 0.9), Pixel(1.9, -0.9)); };
    GetSelections().SetGeometryFilter(false);
    selectBoth();
    EXPECT_EQ(GetSelected(), Objects{note.get()});
    GetSelections().SetGeometryFilter(true);
    GetSelections().SetCollaborationFilter(false);
    selectBoth();
    EXPECT_EQ(GetSelected(), Objects{part.get()});
    GetSelections().SetCollaborationFilter(true);
    // Both filters are open again, so only the lock can keep the band and the click from changing
    // the selection.
    GetSelections().SetLockSelection(true);
    selectBoth();
    Click(Pixel(1, 0));
    EXPECT_EQ(GetSelected(), Objects{part.get()});
}

// The note lies in front, at z = 1. Filtered out, it lets hover and click through to the part.
// With a link it is highlighted again, yet it still can't be dragged, and Ctrl makes the click
// pass through to the part.
TEST_F(LitSelectingByMouseTest, WhatTheFilterKeepsOutLeavesTheMouseToThePartBehind) {
    const auto part = AddPlate(0, 0);
    const auto note = AddPlate<PlainNote>(0, 0, 1);
    Show();
    GetSelections().SetCollaborationFilter(false);
    MoveTo(Pixel(0, 0));
    EXPECT_EQ(GetSelections().GetHighlightedActor(), part.get());
    Click(Pixel(0, 0));
    EXPECT_EQ(GetSelected(), Objects{part.get()});
    Press(Pixel(0, 0));
    MoveTo(Pixel(0.5, 0));
    EXPECT_FALSE(GetSelections().HasDraggedObjects());
    Release(Pixel(0.5, 0));

    CLitLink link;
    link.m_strValue = "next://";
    note->SetLink(link);
    MoveTo(Pixel(0, 0));
    EXPECT_EQ(GetSelections().GetHighlightedActor(), note.get());
    Press(Pixel(0, 0));
    MoveTo(Pixel(0.5, 0));
    EXPECT_FALSE(GetSelections().HasDraggedObjects());
    Release(Pixel(0.5, 0));
    GetSelections().Select(nullptr);
    Click(Pixel(0, 0), Qt::ControlModifier);
    EXPECT_EQ(GetSelected(), Objects{part.get()});
}

// Counts how often its link is followed and reports success, as the raised counter isn't zero.
// m_bOnSheet lets one object stand for a part or for an overlay.
struct Linked : PlainPart {
    using PlainPart::PlainPart;
    bool FollowLink() override { return ++m_nFollowed; }
    std::uint32_t GetKinds() const override {
        return m_bOnSheet ? LIT_KIND_2D_OVERLAY : PlainPart::GetKinds();
    }
    int m_nFollowed = 0;
    bool m_bOnSheet = false;
};

TEST_F(LitSelectingByMouseTest, AClickFollowsALinkUnlessAKeyIsHeld) {
    const auto plate = AddPlate<Linked>(0, 0);
    CLitLink link;
    link.m_strValue = "next://";
    plate->SetLink(link);
    const auto hotSpotWithoutLink = LitMake<CLitSelectionHotSpot>(m_core.get());
    hotSpotWithoutLink->Add(plate.get());
    m_core->GetHotSpotManager()->Add(hotSpotWithoutLink);
    CLitPreferences::GetInstance().SetToolTip(false);
    GetSelections().SetLockHighlight(true);
    Show();
    MoveTo(Pixel(0, 0));
    EXPECT_EQ(m_window.cursor().shape(), Qt::PointingHandCursor) << "even without highlighting";
    Click(Pixel(0, 0));
    EXPECT_EQ(plate->m_nFollowed, 1);
    EXPECT_EQ(GetSelected(), Objects{});
    Click(Pixel(0, 0), Qt::ControlModifier);
    EXPECT_EQ(plate->m_nFollowed, 1);
    EXPECT_EQ(GetSelected(), Objects{plate.get()});
}

TEST_F(LitSelectingByMouseTest, ADoubleClickFollowsALinkOnceUnlessItIsAButtonForSteps) {
    const auto plate = AddPlate<Linked>(0, 0);
    Show();
    const struct {
        const char* link;
        bool isOnSheet;
        int times;
    } cases[] = {
        {"view://Inside", false, 1},
        {"next://", false, 1},
        {"manual.pdf", true, 1},
        {"next://", true, 2},
    };
    const QPoint place = Pixel(0, 0);
    for (const auto& [link, isOnSheet, times] : cases) {
        SCOPED_TRACE(testing::Message() << link << (isOnSheet ? " on the sheet" : ""));
        plate->SetLink(CLitLink(link));
        plate->m_bOnSheet = isOnSheet;
        plate->m_nFollowed = 0;
        Click(Pixel(1, 0));
        Click(place);
        m_viewport->OnLButtonDown({place, Qt::LeftButton, {}}, true);
        EXPECT_FALSE(m_viewport->OnLButtonDblClk({place, Qt::LeftButton, {}}));
        Release(place);
        EXPECT_EQ(plate->m_nFollowed, times);
    }
}

TEST_F(LitSelectingByMouseTest, TheOthersOfAHotSpotAreMarkedWhereTheyAreShown) {
    const auto plate = AddPlate(-1, 0), shown = AddPlate(0, 0), hidden = AddPlate(1, 0);
    const auto hotSpot = LitMake<CLitSelectionHotSpot>(m_core.get());
    for (const auto& member : {plate, shown, hidden})
        hotSpot->Add(member.get());
    m_core->GetHotSpotManager()->Add(hotSpot);
    Show();
    GetManager().SetActorVisibilityMode(hidden.get(), LIT_MODE_HIDDEN);
    // The picture comes from the screen, so the viewport is redrawn and OpenGL has finished before
    // it is taken. Window 0 is the whole screen in Qt, and the offset of 40 must match the
    // window's place there.
    const auto photograph = [&] {
        m_viewport->RedrawNow();
        const LitCurrentRC current(m_viewport->GetRenderContext());
        glFinish();
        return m_window.screen()->grabWindow(0, 40, 40, WIDTH, HEIGHT).toImage();
    };
    const QImage before = photograph();
    MoveTo(Pixel(-1, 0));
    const QImage marked = photograph();
    EXPECT_NE(marked.pixel(Pixel(0, 0)), before.pixel(Pixel(0, 0)));
    EXPECT_EQ(marked.pixel(Pixel(1, 0)), before.pixel(Pixel(1, 0)));
}

TEST_F(LitSelectingByMouseTest, ClicksTakeWhatTheCustomModeDrawsInFront) {
    const auto front = AddPlate<CLitActorMesh>(0, 0, 0.5f), behind = AddPlate<CLitActorMesh>(0, 0);
    // The higher priority counts only in the custom mode; before that the plate that is nearer by
    // 0.5 gets the click.
    behind->SetPriority(2);
    Show();
    Click(Pixel(0, 0));
    EXPECT_EQ(GetSelected(), Objects{front.get()});
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    m_viewport->RedrawNow();
    MoveTo(Pixel(1, 0));
    Click(Pixel(0, 0));
    EXPECT_EQ(GetSelected(), Objects{behind.get()});
}

TEST_F(LitSelectingByMouseTest, ASmallPartIsMeantThoughLargeOnesBehindItReachFurtherToTheFront) {
    const auto screw = AddPlate<CLitActorMesh>(0, 0, 0.01f);
    std::vector<LitRef<CLitActorMesh>> panels;
    for (int i = 0; i < 8; ++i)
        panels.push_back(AddPart<CLitActorMesh>({MakeRectangle({-4, -4, 8, 8}, -0.1f * float(i))}));
    Show();
    // Seen along this diagonal, a panel's corner at (4, 4, 0) lies 8 / 1.73 = 4.6 towards the
    // viewer and the screw only about 0.2. Sorting by the nearest point would put the panels
    // first, though the screw is in front at the pointer.
    const sglVec3f back = sglVec3f{1, 1, 1}.normalized();
    CLitFrame frame;
    frame.SetFromXAndZAxes(back * 10, sglVec3f{0, 1, 0}.cross(back), back);
    m_viewport->GetCamera()->SetFrame(frame);
    m_viewport->RedrawNow();
    MoveTo(Pixel(0, 0));
    EXPECT_EQ(GetSelections().GetHighlightedActor(), screw.get());
    Type(Qt::Key_Tab);
    EXPECT_EQ(GetSelections().GetHighlightedActor(), panels[0].get());
}

TEST_F(LitSelectingByMouseTest, TheCursorHasAPictureForWhatAPressWouldDo) {
    AddPlate(0, 0);
    Show();
    const auto expect = [this](int cursor) {
        EXPECT_EQ(GetSelections().ChooseCursor(), cursor);
        EXPECT_EQ(m_window.cursor().shape(), Qt::BitmapCursor) << cursor;
    };
    MoveTo(Pixel(1, 0));
    expect(11001);
    EXPECT_EQ(m_window.cursor().hotSpot(), QPoint(15, 13));
    MoveTo(Pixel(0, 0));
    expect(11270);
    GetSelections().SetSelectionMode(true, false);
    MoveTo(Pixel(0, 0.1));
    expect(11271);
    // Pressed beside the plate and held, so the moves pull a band, whose cursor differs between
    // right and left as its way of selecting does.
    Press(Pixel(1, 0));
    MoveTo(Pixel(1.5, 0.5));
    expect(11147);
    MoveTo(Pixel(0.5, 0.5));
    expect(11145);
}

} // namespace
