/*
 * Checks the removal of hidden lines on small scenes whose result can be worked out by hand. Most
 * tests put blocks into the scene, choose a view with LookFrom, run Remove and then ask for the
 * lines of one actor by kind; after a change to a setting, a plane or an actor they run Remove
 * again before they ask. Wanted points are given in the world and go through ToPixel, so they
 * follow the view that is set at that moment. The tests with texts, wires and arrows run the
 * remover themselves on other fixtures, and the last one tries the trimmer alone.
 */
#include "engine/actors/shapes/LitActorCurveWire.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/vectorize/hiddenlines/LitVectoTrimer.h"
#include "sgl/state/sglMaterial.h"
#include "tests/engine/annotations/MarkFixture.h"
#include "tests/engine/annotations/TextFixture.h"
#include "tests/engine/vectorize/hiddenlines/HiddenLinesFixture.h"

#include <random>

namespace {

// Adds a comparison of lines with a path and a round body to the fixture. ExpectPath converts its
// points by the current view, so the view must not change between Remove and the comparison.
class HiddenLines : public HiddenLinesFixture {
protected:
    /// The lines are the polyline through these points of the world, and nothing else.
    void ExpectPath(const Lines& lines, const std::vector<sglVec3f>& path) const {
        Lines expected;
        for (std::size_t i = 1; i < path.size(); ++i)
            expected.emplace_back(ToPixel(path[i - 1]), ToPixel(path[i]));
        // Compared both ways: the first pass finds lines that shouldn't be there, the second finds
        // parts that are lacking. The start, middle and end of each line are measured against the
        // other set, so a side that comes in two pieces passes as well as one in a single piece.
        for (const auto& [these, those] : {std::pair(lines, expected), std::pair(expected, lines)})
            for (const QLineF& line : these)
                for (const QPointF& point : {line.p1(), line.center(), line.p2()})
                    EXPECT_LT(GetDistance(those, point), 0.02) << point.x() << " " << point.y();
    }

    // Quads between 24 steps up and 24 steps around, wound so that they face outwards. At the two
    // poles the ring has no width, so the quads there shrink to triangles.
    static test::Corners MakeBall(float radius) {
        constexpr int STEPS = 24;
        // Corners that meet need exactly equal coordinates, or the ball would have slits. So
        // column 24 is computed as column 0, and the ring at k = 24 is set to 0, because std::sin
        // of a rounded pi leaves a tiny rest.
        const auto at = [&](int i, int k) {
            const double up = std::numbers::pi * k / STEPS;
            const double around = 2 * std::numbers::pi * (i % STEPS) / STEPS;
            const double ring = k % STEPS ? std::sin(up) : 0;
            return sglVec3f(
                       sglVec3d{ring * std::cos(around), ring * std::sin(around), -std::cos(up)}) *
                   radius;
        };
        test::Corners corners;
        for (int k = 0; k < STEPS; ++k)
            for (int i = 0; i < STEPS; ++i)
                test::AddQuad(corners, at(i, k), at(i + 1, k), at(i + 1, k + 1), at(i, k + 1));
        return corners;
    }
};

// Seen from above, the front box covers the corner of the back one at (-0.1, -0.1). The back box
// therefore keeps an open path of four lines, which begins and ends at the border of the front
// one. The lower faces lie behind the upper ones and add nothing visible.
TEST_F(HiddenLines, ABoxBeforeABoxCutsItsEdgesWhereTheyPassBehind) {
    const auto front = AddBlock({-0.4f, -0.4f, 1}, {0.2f, 0.2f, 2});
    const auto back = AddBlock({-0.1f, -0.1f, -1}, {0.6f, 0.6f, 0});
    for (const bool perspective : {false, true}) {
        LookFrom({0, 0, 10}, perspective);
        Remove();
        // In perspective the upper face of the front box is 8 away from the eye and that of the
        // back box 10, so the edge at 0.2 falls on 0.2 * 10 / 8 = 0.25 there.
        const float cut = perspective ? 0.2f * 10 / 8 : 0.2f;
        ExpectPath(GetVisible(back.get()), {{cut, -0.1f, 0},
                                            {0.6f, -0.1f, 0},
                                            {0.6f, 0.6f, 0},
                                            {-0.1f, 0.6f, 0},
                                            {-0.1f, cut, 0}});
        ExpectPath(GetVisible(front.get()), {{-0.4f, -0.4f, 2},
                                             {0.2f, -0.4f, 2},
                                             {0.2f, 0.2f, 2},
                                             {-0.4f, 0.2f, 2},
                                             {-0.4f, -0.4f, 2}});
    }

    // The gap is a thousandth of the paper's diagonal for each unit of thickness.
    LookFrom({0, 0, 10}, false);
    GetSettings().m_fThicknessShadows = 10;
    Remove();
    const QSizeF paper = m_viewport->GetPaper()->GetPaperExtent(*m_viewport).size();
    // This is the point where the front box crosses the side at y = -0.1. Without a gap a visible
    // line would start right here, so the distance to the nearest one is the gap. A thickness of
    // 10 asks for 0.01 of the diagonal, and the bounds accept 0.007 to 0.0101.
    const double gap = GetDistance(GetVisible(back.get()), ToPixel({0.2f, -0.1f, 0}));
    EXPECT_GT(gap, 0.007 * std::hypot(paper.width(), paper.height()));
    EXPECT_LT(gap, 0.0101 * std::hypot(paper.width(), paper.height()));
}

// The rod stands through the plate, whose top is at z = 0, so its lines have to be split at a
// place where no edge of the scene crosses them, but a face does.
TEST_F(HiddenLines, ARodEndsWhereItPiercesAPlateAndTouchingFacesKeepTheirEdges) {
    AddBlock({-0.8f, -0.8f, -0.1f}, {0.8f, 0.8f, 0});
    const auto rod = AddBlock({-0.05f, -0.05f, -0.2f}, {0.05f, 0.05f, 0.5f});
    const auto flush = AddBlock({0.4f, 0.4f, -0.05f}, {0.6f, 0.6f, 0});
    LookFrom({3, 2, 10}, false);
    Remove();
    const Lines visible = GetVisible(rod.get());
    // From this eye the +x side of the rod is seen and the -y side isn't, so the edge between them
    // belongs to the outline. It is visible down to z = 0 and hidden from there on, which is why
    // both sets of lines must reach the entry.
    const QPointF entry = ToPixel({0.05f, -0.05f, 0}), inside = ToPixel({0.05f, -0.05f, -0.1f});
    EXPECT_LT(GetDistance(visible, entry), 0.02);
    EXPECT_LT(GetDistance(GetLines(rod.get(), {HLR_HIDDEN}), entry), 0.02);
    EXPECT_GT(GetDistance(visible, inside), 2);
    // The top of this block lies in the plane of the plate's top. Neither face is before the
    // other, so the four edges have to stay, while the rest of the block is inside the plate.
    ExpectPath(
        GetVisible(flush.get()),
        {{0.4f, 0.4f, 0}, {0.6f, 0.4f, 0}, {0.6f, 0.6f, 0}, {0.4f, 0.6f, 0}, {0.4f, 0.4f, 0}});
}

TEST_F(HiddenLines, ASphereHasItsSilhouetteUnderATransparentCoverOnly) {
    const auto ball = AddShape(MakeBall(0.5f));
    // Wider than the ball and above it, so the whole ball is behind the cover.
    const auto cover = AddBlock({-0.8f, -0.8f, 1}, {0.8f, 0.8f, 1.1f});
    Remove();
    EXPECT_TRUE(GetVisible(ball.get()).empty());

    test::ChangeValue<CLitPropUChar>(*cover, u"Actor.Alpha", std::uint8_t(100));
    Remove();
    const double radius = QLineF(ToPixel({}), ToPixel({0.5f, 0, 0})).length();
    EXPECT_TRUE(GetLines(ball.get(), {HLR_EDGES}).empty());
    // The facets of the ball meet at small angles and must not count as edges. What remains is one
    // circle, so the length is about 2 * pi * radius in pixels, with 3 pixels allowed for the
    // corners of the 24 steps.
    EXPECT_NEAR(GetLength(GetVisible(ball.get())), 2 * std::numbers::pi * radius, 3);
    // Lines are black but take over the opacity of their actor: 100 for the cover, 255 for the
    // ball.
    for (const HlrStripSet& set : m_remover->GetResults(HLR_SILHOUETTES))
        EXPECT_EQ(CLitMaterial(*FindMaterial(*set.m_strips)).m_diffuse,
                  CLitColor(0, 0, 0, set.m_pActor == cover.get() ? 100 : 255));
}

// The plane at z = 0 first takes away the upper half of the housing. The section is just an
// outline and doesn't close the housing, so the inner block, which ends at z = -0.1, can be seen
// through the opening.
TEST_F(HiddenLines, ACuttingPlaneRemovesLinesAndFacesAndAddsItsSection) {
    const auto housing = AddBlock({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f});
    const auto inner = AddBlock({-0.2f, -0.2f, -0.3f}, {0.2f, 0.2f, -0.1f});
    const auto plane = test::AddPlane(*m_core, {0, 0, 0}, {0, 0, -1});
    LookFrom({1, 1, 10}, true);
    Remove();
    ExpectPath(GetLines(housing.get(), {HLR_SECTIONS}), {{-0.5f, -0.5f, 0},
                                                         {0.5f, -0.5f, 0},
                                                         {0.5f, 0.5f, 0},
                                                         {-0.5f, 0.5f, 0},
                                                         {-0.5f, -0.5f, 0}});
    EXPECT_GT(GetDistance(GetVisible(housing.get()), ToPixel({-0.5f, -0.5f, 0.5f})), 3);
    EXPECT_FALSE(GetVisible(inner.get()).empty());

    // A ghosted actor isn't cut: it has no section, and its upper corner is back.
    GetManager().SetActorVisibilityMode(housing.get(), LIT_MODE_GHOSTED);
    Remove();
    EXPECT_TRUE(GetLines(housing.get(), {HLR_SECTIONS}).empty());
    EXPECT_LT(GetDistance(GetVisible(housing.get()), ToPixel({-0.5f, -0.5f, 0.5f})), 0.02)
        << "whole, as in the 3D view";
    GetManager().SetActorVisibilityMode(housing.get(), LIT_MODE_SHOWN);

    // SpaceBackAlpha belongs to the side below z = 0 here. With 0 there and 255 on the other side,
    // the upper half stays and the lower one goes. The inner block lies wholly below, so it must
    // not even leave hidden lines.
    test::ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", std::uint8_t(0));
    test::ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", std::uint8_t(255));
    Remove();
    EXPECT_LT(GetDistance(GetVisible(housing.get()), ToPixel({-0.5f, -0.5f, 0.5f})), 0.02);
    EXPECT_TRUE(GetLines(inner.get(), {HLR_EDGES, HLR_SILHOUETTES, HLR_HIDDEN}).empty());

    // With 255 on both sides nothing is taken away, so the corners at both heights are there and
    // the closed housing hides the inner block again. The section is still drawn.
    test::ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", std::uint8_t(255));
    Remove();
    for (const float z : {-0.5f, 0.5f})
        EXPECT_LT(GetDistance(GetVisible(housing.get()), ToPixel({0.5f, 0.5f, z})), 0.02);
    EXPECT_FALSE(GetLines(housing.get(), {HLR_SECTIONS}).empty());
    EXPECT_TRUE(GetVisible(inner.get()).empty());
}

// The plane, the top of the base and the bottom of the column all lie at z = 0.1, where rounding
// could put a face on either side. The column must vanish completely, and the outline of the base
// must be there in one of the three kinds, whichever that is. Several eyes are tried, as the
// outcome must not depend on the direction.
TEST_F(HiddenLines, APlaneOnAFaceLeavesItsOutlineAndNoneOfWhatStandsOnIt) {
    const auto base = AddBlock({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.1f});
    const auto column = AddBlock({-0.2f, -0.2f, 0.1f}, {0.2f, 0.2f, 0.7f});
    test::AddPlane(*m_core, {0, 0, 0.1f}, {0, 0, -1});
    for (const sglVec3f& eye : {sglVec3f{1, 1, 10}, {3, 2, 5}, {-2, 5, 7}, {4, -1, 3}}) {
        LookFrom(eye, true);
        Remove();
        EXPECT_TRUE(GetLines(column.get(), {HLR_EDGES, HLR_SILHOUETTES, HLR_SECTIONS}).empty())
            << eye;
        const Lines lines = GetLines(base.get(), {HLR_EDGES, HLR_SILHOUETTES, HLR_SECTIONS});
        // One point on each of the four sides of the top, away from the corners and the middles.
        for (const auto& [x, y] :
             {std::pair(0.5f, 0.1f), {-0.5f, 0.1f}, {0.1f, 0.5f}, {0.1f, -0.5f}})
            EXPECT_LT(GetDistance(lines, ToPixel({x, y, 0.1f})), 0.1) << eye << x << y;
    }
}

// The first plane keeps what is below z = 0, the second what is left of x = 0.2, and together they
// leave the part that both keep. Straight from above in a parallel view, the upright lines of the
// second section shrink to points.
TEST_F(HiddenLines, TwoCuttingPlanesLeaveWhatBothKeepOrWhatEitherCutsAway) {
    const auto block = AddBlock({-0.5f, -0.4f, -0.5f}, {0.5f, 0.4f, 0.5f});
    const auto plane = test::AddPlane(*m_core, {0, 0, 0}, {0, 0, -1});
    test::AddPlane(*m_core, {0.2f, 0, 0}, {-1, 0, 0});
    LookFrom({0, 0, 10}, false);
    Remove();
    // The last line is where the second plane cuts the far side.
    ExpectPath(GetLines(block.get(), {HLR_SECTIONS}), {{0.2f, 0.4f, 0},
                                                       {-0.5f, 0.4f, 0},
                                                       {-0.5f, -0.4f, 0},
                                                       {0.2f, -0.4f, 0},
                                                       {0.2f, 0.4f, -0.5f}});

    // Only the first plane is turned round, yet the result is everything that was cut away before:
    // whatever is above z = 0 or beyond x = 0.2. The top face at z = 0.5 is therefore whole, on
    // both sides of the second plane.
    test::ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", std::uint8_t(0));
    test::ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", std::uint8_t(255));
    Remove();
    ExpectPath(GetVisible(block.get()), {{-0.5f, -0.4f, 0.5f},
                                         {0.5f, -0.4f, 0.5f},
                                         {0.5f, 0.4f, 0.5f},
                                         {-0.5f, 0.4f, 0.5f},
                                         {-0.5f, -0.4f, 0.5f}});
}

TEST_F(HiddenLines, FacesTurnedAwayHideNothingWhereTheyAreCulled) {
    const auto behind = AddBlock({-0.2f, -0.2f, -1}, {0.2f, 0.2f, -0.5f});
    test::Corners sheet;
    // These corners run clockwise when seen from +z, so the sheet faces away from the viewer. It
    // covers the block behind it unless such faces are culled.
    test::AddQuad(sheet, {-0.5f, -0.5f, 0}, {-0.5f, 0.5f, 0}, {0.5f, 0.5f, 0}, {0.5f, -0.5f, 0});
    AddShape(sheet);
    for (const bool culled : {false, true}) {
        GetSettings().m_bBackCulling = culled;
        Remove();
        EXPECT_EQ(GetVisible(behind.get()).empty(), !culled);
    }
}

TEST_F(HiddenLines, AHousingAroundTheCameraHidesWhatIsOutside) {
    // The walls reach from z = -20 to 20, past the eye at z = 10. Parts of them are behind the
    // eye, where a perspective projection gives no usable position, and still they must hide the
    // block beside the housing.
    AddBlock({-0.3f, -0.3f, -20}, {0.3f, 0.3f, 20});
    const auto inside = AddBlock({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 1});
    const auto outside = AddBlock({0.5f, -0.1f, 0}, {0.7f, 0.1f, 1});
    LookFrom({0, 0, 10}, true);
    Remove();
    EXPECT_FALSE(GetVisible(inside.get()).empty());
    EXPECT_TRUE(GetVisible(outside.get()).empty());
    EXPECT_FALSE(GetLines(outside.get(), {HLR_HIDDEN}).empty());
}

TEST_F(HiddenLines, TheRimsOfATiltedCylinderBecomeEllipses) {
    AddShape(test::MakeTubeCorners(0.4f, 0, 0.8f));
    GetSettings().m_bEllipses = GetSettings().m_bMergeOutlineAndSilhouette = true;
    // The eye is 10 away: 8.66 along the ground and 5 up, an elevation of 30 degrees. A level
    // circle then looks sin(30°) = 1/2 as high as it is wide.
    const sglVec3f eye = sglVec3f{0.6f, 0.8f, 0} * 8.660254f + sglVec3f{0, 0, 5};
    LookFrom(eye, false);
    Remove();
    // The direction (0.8, -0.6, 0) is at right angles to the view, so its length isn't
    // foreshortened and gives the pixels for one unit of the world.
    const double unit = QLineF(ToPixel({}), ToPixel({0.8f, -0.6f, 0})).length();
    // One full ellipse for the near rim, and two arcs for the far one, which is half visible and
    // half hidden.
    ASSERT_EQ(m_remover->GetArcs().size(), 3u);
    for (const HlrArc& arc : m_remover->GetArcs()) {
        const CLitVectoEllipseArc& ellipse = arc.m_ellipse;
        EXPECT_NEAR(ellipse.m_fRadiusX, 0.4 * unit, 0.05);
        EXPECT_NEAR(ellipse.m_fRadiusY, ellipse.m_fRadiusX / 2, 0.05);
        // The near rim is whole. Of the far one, the half towards the eye is seen.
        const float side = arc.m_kind == HLR_HIDDEN ? -0.4f : 0.4f;
        // The point of the rim that is nearest to the eye, or the farthest one for the hidden arc.
        // It must lie on the ellipse and also within the sector of the arc, which tells the two
        // halves apart.
        const QPointF pixel =
            ToPixel({0.6f * side, 0.8f * side, ellipse.m_bFullEllipse ? 0.4f : -0.4f});
        const sglVec3f point{float(pixel.x()), float(pixel.y()), 0};
        EXPECT_LT(ellipse.ProjectPoint(point).distance(point), 0.05);
        EXPECT_TRUE(ellipse.IsInSector(point));
    }
    // The two straight sides; the rims must not come as lines a second time.
    EXPECT_EQ(GetVisible(nullptr).size(), 2u);

    LookFrom(eye, true);
    Remove();
    EXPECT_TRUE(m_remover->GetArcs().empty());
}

TEST_F(HiddenLines, SilhouettesBeforeOtherObjectsAreEdgesInTheModeOfTheWholeModel) {
    AddBlock({-0.8f, -0.8f, -1}, {0.8f, 0.8f, -0.9f});
    const auto small = AddBlock({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0.2f});
    LookFrom({1, 2, 10}, false);
    for (const auto mode : {LIT_SILHOUETTES_OF_ACTORS, LIT_SILHOUETTES_OF_MODEL}) {
        m_remover->SetSilhouetteMode(mode);
        Remove();
        // The outline of a box seen from a corner has 6 sides, and 3 more edges meet at the near
        // corner, which makes 9 visible ones. In the mode of the whole model the plate behind
        // surrounds that outline, so the 6 change their kind but none is lost.
        EXPECT_EQ(GetLines(small.get(), {HLR_SILHOUETTES}).size(),
                  mode == LIT_SILHOUETTES_OF_MODEL ? 0u : 6u);
        EXPECT_EQ(GetVisible(small.get()).size(), 9u);
    }
}

TEST_F(HiddenLines, WhatAnEarlierLayerHidesIsKeptApart) {
    AddBlock({-0.8f, -0.8f, 1}, {0.8f, 0.8f, 1.1f});
    const auto later = AddBlock({-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0.2f});
    GetManager().SetRenderMode(LIT_RENDER_CUSTOM);
    // The value has to be set on the modifier's property first, as Apply is what hands it on to
    // the actor.
    const LitRef<CLitIModifier> priority = later->MakePriorityModifier();
    dynamic_cast<CLitPropEnum&>(*priority->GetProperty()).SetValue(4);
    priority->Apply(priority->GetProperty());
    LookFrom({1, 2, 10}, false);
    Remove();
    EXPECT_TRUE(GetVisible(later.get()).empty());
    // The same 6 outline edges and 3 inner ones as without a cover, but in kinds of their own. The
    // 3 edges at the back are hidden by the box itself and don't belong here.
    EXPECT_EQ(GetLines(later.get(), {HLR_SILHOUETTES_BEHIND_LAYER}).size(), 6u);
    EXPECT_EQ(GetLines(later.get(), {HLR_EDGES_BEHIND_LAYER}).size(), 3u);
}

TEST_F(HiddenLines, APanelKeepsWhatLiesInItsShape) {
    // A large block of which only the corner at the origin is near the panel. That corner is in
    // the middle of the panel, so two edges run from there to its border: 100 and 50 pixels in the
    // rectangle, 50 and 50 in the circle.
    AddBlock({0, 0, 0}, {5, 5, 1});
    CLit2dWidgetArea* const area = FindOrCreateWidgetArea(*m_core, LIT_AREA_DETAIL_VIEW, true);
    ASSERT_TRUE(area);
    area->GetAreaDrawable()->m_nShape = LIT_AREA_RECTANGLE;
    area->SetPixelRect({200, 150, 200, 100}, m_viewport.get());
    m_remover->SetClipPanel(area);
    Remove();
    EXPECT_NEAR(GetLength(GetVisible(nullptr)), 100 + 50, 0.5);
    area->GetAreaDrawable()->m_nShape = LIT_AREA_CIRCLE;
    Remove();
    EXPECT_NEAR(GetLength(GetVisible(nullptr)), 50 + 50, 0.5);
}

TEST_F(HiddenLines, RandomScenesAgreeWithRays) {
    std::mt19937 random(7);
    const auto next = [&](float reach) {
        // Thousandths from -reach to reach: a remainder of 0 gives -1, 1000 gives 0 and 2000 gives
        // 1, times the reach.
        const auto one = [&] { return (float(random() % 2001) / 1000 - 1) * reach; };
        return sglVec3f{one(), one(), one()};
    };
    for (int i = 0; i < 24; ++i) {
        CLitFrame place(next(0.45f), next(1), next(1));
        // Sizes are 0.15 give or take 0.08, so they never reach zero. Every fourth shape has a
        // negative height, which mirrors it and reverses the winding of its faces.
        const sglVec3f scale = sglVec3f{0.15f, 0.15f, i % 4 ? 0.15f : -0.15f} + next(0.08f);
        place.SetMatrix(place.GetMatrix() * test::MakeScaled(scale).GetMatrix());
        AddShape(i % 3 ? test::MakeCubeCorners() : test::MakeTubeCorners(1, 0.6f, 2, 16), place);
    }
    for (const bool perspective : {false, true, true}) {
        LookFrom(next(1).normalized() * 4, perspective, 2.6);
        ExpectAgreementWithRays(24);
    }
}

using HiddenLinesOfTexts = TextFixture;

TEST_F(HiddenLinesOfTexts, ALeaderIsGivenInTheWindowAndOpensAGapInEdges) {
    const auto part =
        test::AddSolid(*m_core, test::MakeCubeCorners(), test::MakeScaled({0.3f, 0.3f, 0.3f}));
    const auto text = AddText(QStringLiteral("Cube"), part.get(), {0, 0, 1}, {0.7f, 0.1f, 0.5f});
    const auto remover = LitMake<CLitVectorizeHiddenLineRemoval>();
    remover->SetObjects({part.get(), text.get()});
    for (const bool shown : {true, false}) {
        remover->m_settings.m_bShowAnnotations = shown;
        ASSERT_TRUE(remover->Execute(m_viewport.get()));
        ASSERT_EQ(remover->GetResults(HLR_SILHOUETTES).size(), 1u);
        // The outline of the cube is closed, so its first and last points are equal. The leader
        // runs from the middle across it, and the gap there opens the ring while annotations are
        // shown.
        const LitPolylines rim = ReadPolylines(*remover->GetResults(HLR_SILHOUETTES)[0].m_strips);
        EXPECT_EQ(rim.m_points.front() != rim.m_points.back(), shown);
    }
    ASSERT_EQ(remover->GetPublications().size(), 1u);
    // Starts far off, so that the test fails if there is no segment at all. One end of the leader
    // must be at (300, 200) in the window, where the point that the text belongs to is seen.
    double nearest = 1e9;
    for (const HlrComponentEdges& component : remover->GetPublications()[0].m_components)
        for (const auto& [number, lines] : component.m_segments)
            for (const HlrSegment& segment : lines.m_visible)
                for (const sglVec3d& end : segment)
                    nearest = std::min(nearest, std::hypot(end.x - 300, end.y - 200));
    EXPECT_LT(nearest, 1);
}

using HiddenLinesOfMarks = MarkFixture;

TEST_F(HiddenLinesOfMarks, WiresAndArrowsDisappearInThePartThatTheyPassThrough) {
    const auto part =
        test::AddSolid(*m_core, test::MakeCubeCorners(), test::MakeScaled({0.4f, 0.4f, 0.4f}));
    const auto strips = sglMake<sglLineStripSet>();
    strips->setNumPrimitives(1);
    strips->setVertices(geoset::Copy(std::vector<sglVec3f>{{-1, 0.2f, 0}, {1, 0.2f, 0}}));
    strips->setStripLengths(geoset::Copy(std::vector<std::uint32_t>{2}));
    const auto wire = LitMake<CLitActorCurveWire>(m_core.get());
    wire->SetGeode(MakeGeode({strips}).get());
    test::AddToScene(*wire, nullptr);
    const auto arrow =
        AddMark<CLitRLArrowLinear, CLitDrawRLArrowLinear>({{-1, -0.1f, 0}, {1, -0.1f, 0}});
    Set<CLitProp<bool>>(*arrow, u"Text.StayOnTop", false);

    const auto remover = LitMake<CLitVectorizeHiddenLineRemoval>();
    // Without this the hidden pieces, which are measured below, would not be asked for.
    remover->m_settings.m_bShowHiddenLines = true;
    remover->SetObjects({part.get(), wire.get(), arrow.get()});
    ASSERT_TRUE(remover->Execute(m_viewport.get()));
    for (const CLitActor* const actor : std::initializer_list<CLitActor*>{wire.get(), arrow.get()})
        for (const bool hidden : {false, true}) {
            SCOPED_TRACE(hidden);
            float length = 0;
            for (const HlrLineKind kind : {HLR_EDGES, HLR_SILHOUETTES, HLR_HIDDEN})
                for (const HlrStripSet& set : remover->GetResults(kind))
                    if (set.m_pActor == actor && (kind == HLR_HIDDEN) == hidden)
                        ReadPolylines(*set.m_strips).ForEach([&](std::span<const sglVec3f> p) {
                            for (std::size_t i = 1; i < p.size(); ++i) {
                                // The middle of the piece, counted from the centre of the window
                                // in units of the world. The cube reaches from -0.4 to 0.4, so a
                                // piece must be hidden exactly if its middle is in there.
                                const float x = (p[i - 1].x + p[i].x) / 2 - 2 * UNIT;
                                EXPECT_EQ(std::abs(x) < 0.4f * UNIT, hidden);
                                length += p[i - 1].distance(p[i]);
                            }
                        });
            // Wire and arrow are 2 long. The cube swallows 0.8 and leaves 1.2; a little less is
            // accepted.
            EXPECT_GT(length, (hidden ? 0.79f : 1.19f) * UNIT);
        }
}

// Both lines stop 2 short of the corner at (200, 0), one on each side of it. Snapping moves the
// two ends into the corner. With a leader through that very point the ends are there on purpose
// and must stay. The far end at the origin has no neighbour and never moves.
TEST(Trimmer, LinesMeetAtTheirCornerUnlessALeaderPassesThere) {
    for (const bool leader : {false, true}) {
        LitPolylines lines{{{0, 0, 0}, {198, 0, 0}, {200, 2, 0}, {200, 200, 0}}, {2, 2}};
        CLitVectoTrimer trimmer(CLitBBox({0, 0, 0}, {200, 200, 0}, true));
        trimmer.AddStripSet(lines);
        if (leader) trimmer.AddKeepOut({{190, 10, 0}, {210, -10, 0}}, 1);
        trimmer.SnapStripEnds(lines);
        EXPECT_EQ(lines.m_points[1].equals({200, 0, 0}, 1e-3), !leader);
        EXPECT_EQ(lines.m_points[2].equals({200, 0, 0}, 1e-3), !leader);
        EXPECT_EQ(lines.m_points[0], sglVec3f{});
    }
}

} // namespace
