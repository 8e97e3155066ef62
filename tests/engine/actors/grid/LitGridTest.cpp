/*
 * Tests the reference grid from the choice of its line steps to the pixels it draws. The first
 * test needs no scene and calls the step chooser directly, while the others put one grid on a
 * stage and change it through properties, anchor drags or its drawable. Snapping and drawing meet
 * in the shown steps: drawing leaves them in the drawable and snapping rounds to them, so tests
 * that snap without having drawn the grid set them by hand.
 */
#include "engine/actors/grid/LitGrid.h"

#include "engine/actors/grid/LitDrawGrid.h"
#include "engine/actors/grid/LitGridSteps.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "tests/engine/actors/StageFixture.h"

namespace {

TEST(GridSteps, FollowTheDecadeOfTheZoom) {
    // Coarse Y is the coarse X times the base Y in these cases: a base of 20 turns 20 into 400,
    // and one of 5 turns 100 into 500. The alphas show the fading between decades: the fine lines
    // stand at 141 for a cell of 0.5 and are gone at 1, where the coarse ones are at 255.
    const struct {
        double m_dCell, m_dBaseY;
        std::array<double, 2> m_coarse;
        int m_nFineAlpha, m_nCoarseAlpha;
    } cases[] = {{35, 1, {100, 100}, 165, 219}, {0.5, 1, {10, 10}, 141, 255},
                 {1, 1, {10, 10}, 0, 255},      {0.02, 1, {10, 10}, 165, 123},
                 {30, 20, {20, 400}, 165, 187}, {30, 5, {100, 500}, 165, 187}};
    for (const auto& expected : cases) {
        const auto steps = LitGridSteps::Choose(expected.m_dCell, {1, expected.m_dBaseY}, false);
        EXPECT_EQ(expected.m_coarse, steps.m_coarse) << expected.m_dCell;
        EXPECT_EQ(expected.m_nFineAlpha, steps.m_nFineAlpha) << expected.m_dCell;
        EXPECT_EQ(expected.m_nCoarseAlpha, steps.m_nCoarseAlpha) << expected.m_dCell;
    }
}

class GridTest : public StageFixture {
protected:
    void SetUp() override {
        StageFixture::SetUp();
        m_grid = AddActor<CLitGrid, CLitDrawGrid>();
    }
    // In the order min x, min y, max x, max y, which the expected arrays below share. An untouched
    // grid gives -20, -15, 20, 15.
    static std::array<float, 4> GetBorders(const CLitGrid& grid) {
        const LitGridRect& rect = grid.GetDrawGrid()->m_rect;
        return {rect.m_min.x, rect.m_min.y, rect.m_max.x, rect.m_max.y};
    }

    LitRef<CLitGrid> m_grid;
};

TEST_F(GridTest, SettingsSurviveSavingAlsoFarFromTheFirstRectangle) {
    // The maximum goes first. Starting from -20 to 20, a minimum of 50 set before it would lie
    // beyond the maximum; this way the rectangle is never inside out.
    for (const auto& [key, value] : {std::pair<QStringView, float>(u"Grid.PntMaxX", 90.0f),
                                     {u"Grid.PntMinX", 50.0f},
                                     {u"Grid.Step.X", 0.5f},
                                     {u"Grid.Alpha", 100.9f}})
        test::ChangeValue<Real>(*m_grid, key, value);
    test::ChangeValue<CLitPropEnum>(*m_grid, u"CuttingPlane.Axis", 4u);
    const LitRef<CLitVornic> opened = SaveAndOpen();
    const CLitGrid* const twin = FindTwin(*opened, *m_grid);
    ASSERT_TRUE(twin);
    EXPECT_EQ((std::array<float, 4>{50, -15, 90, 15}), GetBorders(*twin));
    // Only the X step was set, yet Y follows it. The alpha of 100.9 below comes back as 100,
    // without its fraction.
    EXPECT_EQ(0.5f, ValueOf<Real>(*twin, u"Grid.Step.Y"));
    EXPECT_EQ(100, ValueOf<Real>(*twin, u"Grid.Alpha"));
    EXPECT_TRUE(IsNearPoint({1, 0, 0}, twin->GetLocalFrame().GetZAxis()));

    // Values that make no sense are turned down: a step of 0 leaves 0.5 in place, and axis 0 is
    // read back as 6.
    test::ChangeValue<Real>(*m_grid, u"Grid.Step.X", 0.0f);
    EXPECT_EQ(0.5f, ValueOf<Real>(*m_grid, u"Grid.Step.X"));
    test::ChangeValue<CLitPropEnum>(*m_grid, u"CuttingPlane.Axis", 0u);
    EXPECT_EQ(6u, ValueOf<CLitPropEnum>(*m_grid, u"CuttingPlane.Axis"));
}

TEST_F(GridTest, PointsSnapToTheShownLinesAndTiesTowardsZero) {
    m_grid->GetDrawGrid()->m_shownSteps = {1, 5};
    // With steps of 1 and 5, 7.4 / 5 = 1.48 goes to 5 and -8 / 5 = -1.6 goes to -10. Ties go to
    // the node nearer zero: 1.5 to 1, and -2.5, halfway between -5 and 0, to 0. The height over
    // the grid is kept.
    const std::pair<sglVec3f, sglVec3f> cases[] = {{{2.4f, 7.4f, 3}, {2, 5, 3}},
                                                   {{-0.6f, -8, 0}, {-1, -10, 0}},
                                                   {{1.5f, -2.5f, 0}, {1, 0, 0}}};
    for (const auto& [point, node] : cases) {
        CLitIntersectResult result;
        ASSERT_TRUE(m_grid->SnapPointToNode(point, result));
        EXPECT_TRUE(IsNearPoint(node, result.m_vSurfacePoint));
    }
}

TEST_F(GridTest, ADraggedCornerIsOneUndoableStep) {
    const auto corner = LitMake<CLitAnchor3D>();
    corner->m_nId = CLitGrid::FIRST_CORNER_ANCHOR + 2;
    corner->SetOrigin({7, 3, 0});
    Photograph();
    // The anchor moves the maximum corner. Shift makes a square of the longer side: 27 wide and 18
    // high becomes 27 by 27, so y ends at -15 + 27 = 12. Control mirrors the corner about the
    // center, and both keys together give 14 by 14.
    const std::pair<Qt::KeyboardModifiers, std::array<float, 4>> cases[] = {
        {{}, {-20, -15, 7, 3}},
        {Qt::ShiftModifier, {-20, -15, 7, 12}},
        {Qt::ControlModifier, {-7, -3, 7, 3}},
        {Qt::ControlModifier | Qt::ShiftModifier, {-7, -7, 7, 7}}};
    for (const auto& [keys, borders] : cases) {
        MoveTo({}, keys);
        ASSERT_TRUE(m_grid->OnAnchorDragStart(corner.get()));
        m_grid->OnAnchorDrag(corner.get());
        m_grid->OnAnchorDragEnd(corner.get());
        for (std::size_t i = 0; i < borders.size(); ++i)
            EXPECT_NEAR(borders[i], GetBorders(*m_grid)[i], 1e-3) << keys;
        EXPECT_FALSE(m_grid->GetDrawGrid()->m_bAutoFit);
        // The drag also switched the automatic fit off, and the same single undo has to bring that
        // back along with the borders.
        GetHistory().Undo();
        EXPECT_EQ((std::array<float, 4>{-20, -15, 20, 15}), GetBorders(*m_grid));
        EXPECT_TRUE(m_grid->GetDrawGrid()->m_bAutoFit);
    }
}

TEST_F(GridTest, SeenEdgeOnItIsFollowedAlongItsLine) {
    // The eye lies in the grid's own plane, so the grid is seen as one line and the pointer can
    // tell x but not depth.
    LookFrom({0, -50, 0}, 60);
    Photograph();
    CLitIntersectResult result;
    m_grid->GetDrawGrid()->m_shownSteps = {1, 1};
    ASSERT_TRUE(m_grid->SnapCursorToNode(PixelOf({7, 0, 0}), result, m_viewport.get()));
    EXPECT_TRUE(IsNearPoint({7, 0, 0}, result.m_vSurfacePoint));

    const auto corner = LitMake<CLitAnchor3D>();
    corner->m_nId = CLitGrid::FIRST_CORNER_ANCHOR + 2;
    const auto drag = [&](const sglVec3f& to) {
        corner->SetOrigin(to);
        ASSERT_TRUE(m_grid->OnAnchorDragStart(corner.get()));
        m_grid->OnAnchorDrag(corner.get());
        m_grid->OnAnchorDragEnd(corner.get());
    };
    drag({7, 3, 0});
    EXPECT_NEAR(GetBorders(*m_grid)[2], 7, 1e-3);
    EXPECT_NEAR(GetBorders(*m_grid)[3], 15, 1e-3) << "as deep as before";

    // With the eye in its plane, too, and the pointer far off the line.
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    // Depth 15 is that of the corner itself, and 5 is the distance off the line. The tolerances
    // are wider than before because perspective is on now.
    drag({9, 15, 5});
    EXPECT_NEAR(GetBorders(*m_grid)[2], 9, 0.2);
    EXPECT_NEAR(GetBorders(*m_grid)[3], 15, 1);
}

TEST_F(GridTest, APlayerHidesItButItCanDrawLinesAxesAndCrosshair) {
    CLitDrawGrid& drawable = *m_grid->GetDrawGrid();
    drawable.m_color = {255, 255, 255, 255};
    drawable.m_bAutoFit = false;
    drawable.m_bDisplayScale = drawable.m_bSnapReticule = true;
    drawable.m_rect = {{-15, -8}, {1000, 8}};
    drawable.m_snappedPoint = sglVec3f{-7.5f, 4.5f, 0};
    LookFrom({0, 0, 10}, 20);
    Photograph();
    // Nothing of the grid is in the normal picture, so the lines read below can only come from the
    // direct call.
    EXPECT_EQ(0, ColorAt({2.5f, 0, 0}).red());

    ShowInWorld([&] { drawable.DrawRectangular(); });
    const auto redAt = [&](const sglVec3f& point) {
        return GetPixel(PixelOf(point).x(), PixelOf(point).y()).red();
    };
    EXPECT_EQ((std::array<double, 2>{1, 1}), drawable.m_shownSteps);
    // On the line y = 0 but between two x lines. The next point, at x = -7.5 and y = 1.5, lies on
    // no line of step 1, so only the crosshair can light it, and -17 is outside the rectangle.
    EXPECT_GT(redAt({2.5f, 0, 0}), 60);
    EXPECT_GT(redAt({-7.5f, 1.5f, 0}), 100);
    EXPECT_EQ(0, redAt({-17, 2, 0}));
    // The snapped point lasts for one drawing only and has to be set again for the next.
    EXPECT_FALSE(drawable.m_snappedPoint);
}

} // namespace
