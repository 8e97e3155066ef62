/*
 * Builds small solids from triangles, measures them by clicking at pixels, and checks both which
 * point or edge was caught and which size is shown. Use starts a tool, sends the clicks and
 * returns what is selected at the end; ReadCoordinates and ListSizes build on the scene that this
 * leaves. Most expectations rest on the view's scale: 200 pixels a unit, with the origin at about
 * pixel (300, 200) and the view along z. Measurements stay in the scene until they are undone, so
 * tests that measure repeatedly undo between readings. Later tests change, save, reopen or paste
 * parts and check that the readings follow, stay, or are reported as outdated.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/interaction/clipboard/LitCopyPasteManager.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/base/LitChangedParts.h"
#include "engine/measurements/distances/LitActorBBox.h"
#include "engine/measurements/distances/LitDrawActorBBox.h"
#include "engine/measurements/tools/LitCmdAddDimensions.h"
#include "engine/measurements/tools/LitQueryActorBBox.h"
#include "engine/measurements/tools/LitQueryEdges.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitQueryRLCircle.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/services/LitClipboard.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/annotations/TextFixture.h"

namespace {

/// Solids that the tools measure with clicks.
class LitMeasuringSolidsTest : public TextFixture {
protected:
    // The upper right corner of the window, away from the parts, where a click places the label of
    // a finished measurement.
    static constexpr QPoint LABEL_PLACE{590, 10};

    void SetUp() override {
        TextFixture::SetUp();
        CLitUnit length = m_core->GetUnitManager()->GetLengthUnit();
        length.m_nPrecision = 4;
        m_core->GetUnitManager()->SetLengthUnit(length);
    }

    /// Of half that width, upright in the view.
    LitRef<CLitActorMesh> AddBlock(const sglVec3f& middle, const sglVec3f& half) {
        return test::AddSolid(*m_core, test::MakeCubeCorners(), test::MakeScaled(half, middle));
    }
    // Null comes back when the clicks leave no single actor selected, for instance when the tool
    // found nothing or still waits for more clicks. Passing too few pixels on purpose leaves the
    // tool running, so that a test can go on clicking itself.
    template <class Tool, class... Arguments>
    CLitActor* Use(const std::vector<QPoint>& pixels, Arguments... arguments) {
        m_viewport->RedrawNow();
        CLitUIQueryCommands(m_viewport.get(), m_core.get()).StartTool(LitMake<Tool>(arguments...));
        for (const QPoint& pixel : pixels)
            Click(pixel);
        return dynamic_cast<CLitActor*>(GetSelections().GetSingleSelectedGroup());
    }
    /// What the tool for coordinates reads there.
    sglVec3f ReadCoordinates(const QPoint& pixel) {
        CLitActor* const label =
            Use<CLitQueryText1Point>({pixel, LABEL_PLACE}, LitLabelMode::COORDINATES);
        const sglVec3f place = label ? label->GetWorldFrame().GetOrigin() : sglVec3f();
        GetHistory().Undo();
        return place;
    }
    /// What the measurements say, in order.
    QStringList ListSizes() {
        LitActorList actors;
        GetScene().GetAllActors(actors);
        QStringList sizes;
        for (CLitActor* const actor : actors)
            if (actor->IsMeasurement()) sizes << dynamic_cast<CLitText&>(*actor).GetTextString();
        sizes.sort();
        return sizes;
    }
    static void ExpectNear(const sglVec3f& a, const sglVec3f& b, double tolerance) {
        EXPECT_TRUE(a.equals(b, tolerance)) << a << " is not " << b;
    }
};

} // namespace

// One corner of the front face is off the plane z = 0 by less than a float can show beside the
// other sizes. Nine pixels across the face must still meet it.
TEST_F(LitMeasuringSolidsTest, FacesInACoordinatePlaneAreHitDespiteRounding) {
    constexpr float ROUNDED = -8.9e-16f;
    test::Corners corners;
    test::AddQuad(corners, {-0.5f, -0.3f, 0}, {0.5f, -0.3f, 0}, {0.5f, 0.3f, ROUNDED},
                  {-0.5f, 0.3f, 0});
    // A second face slopes away behind the first, so a ray that slips through the front one reads
    // a z of -0.2 or less instead of 0.
    test::AddQuad(corners, {-0.5f, -0.3f, -0.2f}, {0.5f, -0.3f, -0.2f}, {0.5f, 0.3f, -0.3f},
                  {-0.5f, 0.3f, -0.3f});
    test::AddSolid(*m_core, corners);
    for (int x = 220; x <= 380; x += 20)
        EXPECT_NEAR(ReadCoordinates({x, 190}).z, 0, 1e-5) << x;
}

// The corner of the small block is at about pixel (340, 160). From a pixel or so beside it the
// corner itself is caught, although the larger plate behind fills those pixels too.
TEST_F(LitMeasuringSolidsTest, WhatIsInFrontIsCaughtFromJustBesideIt) {
    AddBlock({0, 0, 0}, {0.2f, 0.2f, 0.1f});
    AddBlock({0, 0, -3}, {1, 0.8f, 0.1f});
    for (const QPoint& pixel : {QPoint(339, 161), QPoint(341, 159), QPoint(341, 161)})
        ExpectNear(ReadCoordinates(pixel), {0.2f, 0.2f, 0.1f}, 1e-4);
    // Ten pixels off is too far for the corner, so the plate's own front face is read, at z = -3 +
    // 0.1.
    ExpectNear(ReadCoordinates({350, 150}), {0.25f, 0.25f, -2.9f}, 0.01);
}

// The label starts on the right corner and is dragged to two pixels beside the left one. Its point
// must end exactly on that corner, not where the pointer was let go.
TEST_F(LitMeasuringSolidsTest, ThePointOfALabelIsCaughtByTheCornerThatItIsPulledTo) {
    AddBlock({}, {0.4f, 0.3f, 0.1f});
    const sglVec3f right{0.4f, 0.3f, 0.1f}, left{-0.4f, 0.3f, 0.1f};
    const QPoint start = Project(right).toPoint();
    const CLitActor* const label =
        Use<CLitQueryText1Point>({start, LABEL_PLACE}, LitLabelMode::COORDINATES);
    ASSERT_TRUE(label);
    Look();
    Drag(start, Project(left).toPoint() + QPoint(2, 2));
    ExpectNear(label->GetWorldFrame().GetOrigin(), left, 1e-5);
}

// The block's upper side is seen edge-on, so its front and back edges share the same pixels; the
// front one, at z = 1, is expected. The wide block behind would give z = -4.9 if the edge were
// missed.
TEST_F(LitMeasuringSolidsTest, PointsOfAnEdgeLieUnderThePointerThoughAFaceIsSeenEdgeOn) {
    AddBlock({0, 0, -5}, {1.4f, 0.9f, 0.1f});
    // The middle of a pixel may pass the edge that the pixel shows.
    for (const float height : {0.3f, 0.301f, 0.302f, 0.303f, 0.304f}) {
        const auto block = AddBlock({}, {0.7f, height, 1});
        // The middle of pixel x is at (x + 0.5 - 300) / 200, which is the 299.5 here.
        for (const int x : {190, 245, 330, 410})
            ExpectNear(ReadCoordinates({x, 139}), {(float(x) - 299.5f) / 200, height, 1}, 0.005);
        // Hidden, so that the next height is measured on its own block only.
        GetManager().SetActorVisibilityMode(block.get(), LIT_MODE_HIDDEN);
    }
}

// The bevel rises only 0.015, which puts its two edges three pixels apart: y = 0.3 is row 140 with
// a length of 0.6, y = 0.315 is row 137 with a length of 0.8. The size thus tells which edge was
// taken.
TEST_F(LitMeasuringSolidsTest, OfBothEdgesOfAChamferTheOneUnderThePointerIsMeasured) {
    test::Corners corners;
    test::AddQuad(corners, {-0.3f, -0.3f, 0.3f}, {0.3f, -0.3f, 0.3f}, {0.3f, 0.3f, 0.3f},
                  {-0.3f, 0.3f, 0.3f});
    test::AddQuad(corners, {-0.3f, 0.3f, 0.3f}, {0.3f, 0.3f, 0.3f}, {0.4f, 0.315f, 0.25f},
                  {-0.4f, 0.315f, 0.25f});
    test::AddSolid(*m_core, corners);
    for (const auto& [row, size] : {std::pair(140, "0.6000 mm"), {137, "0.8000 mm"}}) {
        EXPECT_TRUE(Use<CLitQueryQuotationLinear>({{300, row}, LABEL_PLACE}));
        EXPECT_EQ(ListSizes(), QStringList(size)) << row;
        GetHistory().Undo();
    }
}

TEST_F(LitMeasuringSolidsTest, AnEdgeInFrontIsMeasuredNotOneThatItsFaceHides) {
    // Behind the front face, a wider one ends three pixels lower.
    test::Corners corners;
    test::AddQuad(corners, {-0.3f, -0.3f, 0.3f}, {0.3f, -0.3f, 0.3f}, {0.3f, 0.3f, 0.3f},
                  {-0.3f, 0.3f, 0.3f});
    // This face looks backwards and its upper edge, at y = 0.285, is row 143. It is 0.5 long, so a
    // hidden edge that was caught would show as 0.5000 mm.
    test::AddQuad(corners, {-0.25f, 0.285f, -0.3f}, {0.25f, 0.285f, -0.3f}, {0.25f, -0.2f, -0.3f},
                  {-0.25f, -0.2f, -0.3f});
    test::AddSolid(*m_core, corners);
    // This block stands in front of everything. Neither hidden nor ghosted may it keep the clicks
    // from the edges behind it.
    const auto ghost = AddBlock({0, 0, 1}, {1, 0.8f, 0.1f});
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_GHOSTED}) {
        GetManager().SetActorVisibilityMode(ghost.get(), mode);
        // Even on row 143, directly over the hidden edge, the visible one three rows up is taken.
        for (const int row : {140, 141, 142, 143}) {
            EXPECT_TRUE(Use<CLitQueryQuotationLinear>({{300, row}, LABEL_PLACE}));
            EXPECT_EQ(ListSizes(), QStringList("0.6000 mm")) << row << ", " << mode;
            GetHistory().Undo();
        }
    }
}

// The front half has a bore of radius 0.2 and the rear half one of 0.23. The wider rim is covered
// by the front face, so it may be measured only when the edges are drawn through or the part is
// translucent.
TEST_F(LitMeasuringSolidsTest, AHiddenEdgeIsMeasuredOnlyWhereItIsDrawn) {
    // A bore that widens behind the front face
    test::Corners corners = test::MakeTubeCorners(0.9f, 0.2f, 0.2f);
    for (const sglVec3f& corner : test::MakeTubeCorners(0.9f, 0.23f, 0.2f))
        corners.push_back(corner - sglVec3f{0, 0, 0.2f});
    const auto part = test::AddSolid(*m_core, corners);
    // Gives the number and the unit, the last two words of the text, or nothing if no measurement
    // was made. It undoes only what was made, since otherwise an earlier command would be taken
    // back.
    const auto measure = [&](const QPoint& pixel) {
        const QString size =
            Use<CLitQueryQuotationDiameter>({pixel, LABEL_PLACE}) ? ListSizes().join("") : "";
        if (!size.isEmpty()) GetHistory().Undo();
        return size.section(' ', -2).toStdString();
    };
    // Radius 0.2 ends at pixel 340 and radius 0.23 at 346, so the second pixel is on the front
    // face, next to the covered rim.
    const QPoint rim(340, 200), beside(347, 200);
    EXPECT_EQ(measure(rim), "0.4000 mm");
    EXPECT_EQ(measure(beside), "");
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_WIREFRAME);
    EXPECT_EQ(measure(beside), "0.4600 mm");
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
    test::ChangeValue<CLitPropUChar>(*part, u"Actor.Alpha", std::uint8_t(100));
    EXPECT_EQ(measure(beside), "0.4600 mm") << "through glass";
}

// A flat disc carries a small round of radius 0.1, centred 0.7 from the disc's axis, and is tilted
// towards the viewer. The clicks are on the small circle's nearest and farthest points from that
// axis, 0.6 and 0.8, and both must give its diameter of 0.2, not the disc's 1.8.
TEST_F(LitMeasuringSolidsTest, TheEdgeOfAHoleIsMeasuredAlsoWhereTheAxisOfTheRimCrossesIt) {
    test::Corners corners = test::MakeTubeCorners(0.9f, 0, 0.05f);
    for (const sglVec3f& corner : test::MakeTubeCorners(0.1f, 0, 0.1f))
        corners.push_back(corner + sglVec3f{0, 0.7f, 0});
    CLitFrame turned;
    turned.SetFromOriginAndZAxis({}, sglVec3f(0, 1, 1).normalized());
    test::AddSolid(*m_core, corners, turned);
    for (const float y : {0.6f, 0.8f}) {
        const QPoint edge = Project(turned.PointToGlobal({0, y, 0.05f})).toPoint();
        EXPECT_TRUE(Use<CLitQueryQuotationDiameter>({edge, LABEL_PLACE}));
        EXPECT_TRUE(ListSizes().join("").contains("0.2000 mm")) << y;
        GetHistory().Undo();
    }
}

// One corner of the left block is clicked, then that block is hidden while the tool still waits.
// Three corners of the right block follow and then the label, so the circle must be built from
// these three alone.
TEST_F(LitMeasuringSolidsTest, ACircleIsBegunAnewWhenItsPartIsHidden) {
    const auto hidden = AddBlock({-0.6f, 0, 0}, {0.3f, 0.3f, 0.1f});
    AddBlock({0.6f, 0, 0}, {0.3f, 0.3f, 0.1f});
    // The result is not used: after one click there is no measurement yet.
    Use<CLitQueryQuotationRadius3Points>({{122, 142}}, true);
    GetManager().SetActorVisibilityMode(hidden.get(), LIT_MODE_HIDDEN);
    m_viewport->RedrawNow();
    for (const QPoint& pixel : {QPoint(362, 142), {478, 142}, {478, 258}, LABEL_PLACE})
        Click(pixel);
    EXPECT_EQ(ListSizes().size(), 1);
}

// Each cut takes off the front of the block, and points, surface axis, distances and drawn circles
// must all refer to the cut face instead of the front face at z = 0.3 that was there before.
TEST_F(LitMeasuringSolidsTest, InASectionTheCutFaceIsMeasured) {
    const auto block = AddBlock({}, {0.5f, 0.4f, 0.3f});
    // The second cut is tilted: its plane is z = 0.05 + 0.3x + 0.1y. At the corner (0.5, 0.4) that
    // is 0.24, still below the front face, so the whole face is cut.
    const struct {
        sglVec3f origin, kept;
    } cuts[] = {{{0, 0, 0.1234f}, {0, 0, -1}},
                {{0, 0, 0.05f}, {0.3f, 0.1f, -1}},
                // Two pixels below the upper face.
                {{0, 0, 0.29f}, {0, 0, -1}}};
    for (const auto& [origin, kept] : cuts) {
        const auto plane = test::AddPlane(*m_core, origin, kept);
        const sglVec3f normal = kept.normalized();
        // Beside a corner of the cut, that is meant.
        for (const auto& [pixel, x, y] : {std::tuple(QPoint(300, 200), 0.0f, 0.0f),
                                          {QPoint(250, 230), -0.25f, -0.15f},
                                          {QPoint(398, 122), 0.5f, 0.4f}}) {
            // Only x and y are given for each pixel; that z is right follows from the distance to
            // the plane, which must be zero.
            const sglVec3f point = ReadCoordinates(pixel);
            EXPECT_NEAR((point - origin).dot(normal), 0, 1e-5);
            ExpectNear(point, {x, y, point.z}, 0.003);
        }
        const auto surface = GetSelections().GetSurfaceAxis(*block, {300, 200});
        ASSERT_TRUE(surface);
        EXPECT_NEAR((surface->GetOrigin() - origin).dot(normal), 0, 1e-5);
        // The surface faces away from the side that is kept.
        ExpectNear(surface->GetDirection(), -normal, 1e-5);

        CLitActor* const distance =
            Use<CLitQueryQuotationBetweenPoints>({{250, 200}, {330, 200}, LABEL_PLACE});
        ASSERT_TRUE(distance);
        // Eighty pixels are 0.4 in x, and on a tilted face the distance is longer by the slope.
        // For the second cut the slope is 0.3, which gives 0.4 * sqrt(1.09) = 0.4176; y is the
        // same for both points and adds nothing.
        const double slope = normal.x / normal.z;
        EXPECT_NEAR(
            dynamic_cast<CLitText&>(*distance).GetTextString().section(' ', 0, 0).toDouble(),
            0.4 * std::sqrt(1 + slope * slope), 2e-4);
        GetHistory().Undo();

        auto* const circle =
            dynamic_cast<CLitRLCircle*>(Use<CLitQueryRLCircle>({{300, 200}, {340, 200}}));
        ASSERT_TRUE(circle);
        GetSelections().Select(circle, false);
        // The circle lies on the cut face, and more than 50 pixels must change once it is undone:
        // it is really drawn there and is not cut off with the front.
        const QImage marked = Look();
        GetHistory().Undo();
        EXPECT_GT(CountDifferences(marked, Look()), 50);
        // Each cut is to act alone, so this one is switched off before the next.
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }
}

// The head reaches from z = 0 to 1.2 and the shank from -0.8 to 0, and the plane lies exactly
// where they meet. What remains is the shank, whose corners at z = 0 are to be caught although the
// head's wider underside was in the same plane.
TEST_F(LitMeasuringSolidsTest, CornersOfAShankAreCaughtWhereASectionTakesOffItsHead) {
    test::Corners screw;
    for (const auto& [size, height] : {std::pair(0.6f, 0.6f), std::pair(0.4f, -0.4f)})
        for (const sglVec3f& corner : test::MakeCubeCorners())
            screw.push_back(corner * size + sglVec3f{0, 0, height});
    test::AddSolid(*m_core, screw);
    test::AddPlane(*m_core, {}, {0, 0, -1});
    for (const float side : {-0.4f, 0.4f}) {
        const QPointF corner = Project({side, side, 0});
        // One pixel towards the middle of the shank; screen rows grow downwards, so the signs of x
        // and y are opposite.
        const QPoint inwards(side < 0 ? 1 : -1, side < 0 ? -1 : 1);
        ExpectNear(ReadCoordinates(corner.toPoint() + inwards), {side, side, 0}, 1e-5);
    }
}

// These corners are no vertices of the block: they arise where two or three cuts cross each other
// or a side. They are clicked two pixels to the left and one below, which for some of them is
// outside what remains.
TEST_F(LitMeasuringSolidsTest, CornersAreCaughtWhereSeveralCutsMeet) {
    AddBlock({}, {0.5f, 0.4f, 0.3f});
    const auto expectCorner = [&](const sglVec3f& corner) {
        ExpectNear(ReadCoordinates(Project(corner).toPoint() + QPoint(-2, 1)), corner, 1e-5);
    };
    test::AddPlane(*m_core, {0, 0, 0.1234f}, {0, 0, -1});
    test::AddPlane(*m_core, {0.2345f, 0, 0}, {-1, 0, 0});
    expectCorner({0.2345f, 0.4f, 0.1234f});
    expectCorner({0.2345f, -0.4f, 0.1234f});
    test::AddPlane(*m_core, {0, 0.1357f, 0}, {0, -1, 0});
    // Here three cuts meet, while the next corner is where two of them meet the block's own left
    // side.
    expectCorner({0.2345f, 0.1357f, 0.1234f});
    expectCorner({-0.5f, 0.1357f, 0.1234f});
}

// The vertices are squeezed in x by the factor that the frame stretches them with, so the tube
// looks round while its own coordinates are ten times too wide or too narrow. Distances to a
// corner must therefore be compared as seen, not in the part's coordinates.
TEST_F(LitMeasuringSolidsTest, CornersOfAStretchedPartAreCaughtAsTheyAreSeen) {
    constexpr int SIDES = 32;
    constexpr float BORE = 0.3f, TOP = 0.2f;
    for (const float stretch : {0.1f, 10.0f}) {
        test::Corners corners = test::MakeTubeCorners(0.5f, BORE, 2 * TOP, SIDES);
        for (sglVec3f& corner : corners)
            corner.x /= stretch;
        const auto tube = test::AddSolid(*m_core, corners, test::MakeScaled({stretch, 1, 1}));
        // With 32 sides these corners are at 78.75 and 168.75 degrees, one near the y axis and one
        // near the x axis, so the stretch acts differently on the edges beside them.
        for (const int side : {7, 15}) {
            const double angle = 2 * std::numbers::pi * side / SIDES;
            const sglVec3f outwards{float(std::cos(angle)), float(std::sin(angle)), 0};
            const sglVec3f corner = outwards * BORE + sglVec3f{0, 0, TOP};
            // 0.01 outwards is two pixels, onto the ring between bore and outside.
            const QPoint beside = Project(corner + outwards * 0.01f).toPoint();
            ExpectNear(ReadCoordinates(beside), corner, 1e-5);
        }
        GetManager().SetActorVisibilityMode(tube.get(), LIT_MODE_HIDDEN);
    }
}

TEST_F(LitMeasuringSolidsTest, ACutFaceIsClickedNotWhatLiesBehindIt) {
    // A bar in a tube that is a little too narrow for it.
    const auto cut = AddBlock({}, {0.16f, 0.7f, 0.16f});
    CLitFrame upright;
    upright.SetFromOriginAndZAxis({}, {0, 1, 0});
    test::AddSolid(*m_core, test::MakeTubeCorners(0.5f, 0.15f, 0.6f, 64), upright);
    for (const bool front : {false, true}) {
        // Tilted, so that the face is nearer on one side of the pointer than under it.
        const sglVec3f kept{0.3f, 0, -1};
        // The plane is turned round in the second pass, and the alphas of its two sides are
        // swapped with it. The two changes cancel, so the same half is seen both times, once
        // through either setting.
        const auto plane = test::AddPlane(*m_core, {}, front ? -kept : kept);
        for (const bool back : {true, false})
            test::ChangeValue<CLitPropUChar>(
                *plane, back ? u"CuttingPlane.SpaceBackAlpha" : u"CuttingPlane.SpaceFrontAlpha",
                std::uint8_t(back == front ? 0 : 255));
        m_viewport->RedrawNow();
        // Both pixels are within 0.1 of the middle, well inside the bar's cut face.
        for (const QPoint& pixel : {QPoint(300, 200), QPoint(315, 180)})
            EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea(pixel)), cut.get());
        EXPECT_NEAR(ReadCoordinates({300, 200}).z, 0, 0.01);
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }
}

// The plane stands at x = 0.1, parallel to the view, and takes off the right part of the block. A
// click on what is left reads the front face at z = 0.3, and one at x = 0.3 finds nothing, neither
// the plane nor the part that was cut away.
TEST_F(LitMeasuringSolidsTest, ACuttingPlaneThatIsSeenEdgeOnIsNotClicked) {
    AddBlock({}, {0.5f, 0.4f, 0.3f});
    test::AddPlane(*m_core, {0.1f, 0, 0}, {-1, 0, 0});
    ExpectNear(ReadCoordinates({250, 190}), {-0.25f, 0.05f, 0.3f}, 0.01);
    EXPECT_FALSE(GetSelections().PickAt(GetSelections().GetPickArea({360, 190})))
        << "where the block is cut away";
}

// The dimensions are made first and the block is then doubled through its frame. The sizes are
// twice the new half widths: 0.8, 0.4 and 0.2.
TEST_F(LitMeasuringSolidsTest, TheOverallDimensionsOfAPartGrowWithIt) {
    const auto block = AddBlock({}, {0.2f, 0.1f, 0.05f});
    GetSelections().Select(block.get());
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
    block->SetLocalFrame(test::MakeScaled({0.4f, 0.2f, 0.1f}));
    Look();
    EXPECT_EQ(ListSizes(), QStringList({"0.2000 mm", "0.4000 mm", "0.8000 mm"}));
}

// The two blocks together take up 0.4 by 0.2 by 0.2. The group that was measured is moved by 5
// after the dimensions were made, and the document is saved and reopened, so both the places and
// the sizes have to survive that.
TEST_F(LitMeasuringSolidsTest, TheOverallDimensionsOfAnAssemblyGoWithItWhenItIsMoved) {
    const auto machine = AddGroup("Machine"), gearbox = AddGroup("Gearbox", machine.get());
    AddGroup("Base", machine.get());
    for (const auto& half : {sglVec3f{0.2f, 0.1f, 0.05f}, sglVec3f{0.1f, 0.1f, 0.1f}})
        gearbox->AddChild(AddBlock({}, half).get());
    GetSelections().Select(gearbox.get());
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
    const auto move = LitMake<CLitCmdTransform>(m_core.get());
    move->SetFromWorldMatrix({gearbox.get()}, sglMatrixf::translation({5, 0, 0}), {});
    GetHistory().PushCommand(move);
    gearbox->CaptureNeutralSet();
    SaveAtRestAndReopen();
    int moved = 0;
    // Everything was near x = 0 before, so a dimension beyond 4 has moved along; the actors are
    // taken from the reopened scene.
    for (const CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_ALL))
        moved += actor->IsMeasurement() && actor->GetWorldFrame().GetOrigin().x > 4;
    EXPECT_EQ(moved, 3);
    EXPECT_EQ(ListSizes(), QStringList({"0.2000 mm", "0.2000 mm", "0.4000 mm"}));
}

// The plate is 0.0002 thick in its own coordinates, and only the product's scale of 1000 makes
// that 0.2. A limit for flat parts that ignored the scale would drop this dimension.
TEST_F(LitMeasuringSolidsTest, AThinPlateOfAProductInMetresHasAThickness) {
    const auto product = AddGroup("In metres");
    product->SetLocalFrame(test::MakeScaled({1000, 1000, 1000}));
    const auto plate = test::AddSolid(*m_core, test::MakeCubeCorners(),
                                      test::MakeScaled({5e-4f, 1e-4f, 2e-4f}), product.get());
    // As its vertices have it.
    ASSERT_TRUE(plate->GetGeometryGeode());
    // The scale goes from the frame into the vertices, and the frame is then reset, so the plate
    // keeps its size in the scene. Both steps are needed together: either alone would change it.
    CLitOptimizer::TransformGeode(plate->GetGeometryGeode(), plate->GetLocalFrame().GetMatrix(),
                                  true);
    plate->SetLocalFrame({});
    GetSelections().Select(plate.get());
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
    EXPECT_EQ(ListSizes(), QStringList({"0.2000 mm", "0.4000 mm", "1.0000 mm"}));
}

// The sheet is 0.02 wide in x, 0.8 in y and 1.0 in z, so the dimension of 1.0 is the one that runs
// along the view.
TEST_F(LitMeasuringSolidsTest, TheHeightOfASheetStandsBesideTheLinesOfItsOtherDimensions) {
    GetSelections().Select(AddBlock({}, {0.01f, 0.4f, 0.5f}).get());
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
    const CLitText* height = nullptr;
    for (const CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_TEXTS))
        if (const auto* const size = dynamic_cast<const CLitText*>(actor);
            size && size->GetTextString() == "1.0000 mm")
            height = size;
    ASSERT_TRUE(height);
    // The text stands at the upper front corner, 0.2 to the right of the sheet's side at x = 0.01.
    ExpectNear(height->GetWorldFrame().PointToGlobal(height->GetDrawText()->GetTextPosition()),
               {0.21f, 0.4f, 0.5f}, 1e-4);
}

// The block is 2.6 wide, which is 520 pixels of about 600, so little room is left beside it for
// the texts.
TEST_F(LitMeasuringSolidsTest, TheOverallDimensionsOfAPartThatFillsTheWindowCanBeRead) {
    GetSelections().Select(AddBlock({}, {1.3f, 0.4f, 0.3f}).get());
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
    // A pixel of tolerance on each side.
    const QRectF window = QRectF({}, m_viewport->GetSize()).adjusted(-1, -1, 1, 1);
    int read = 0;
    for (const CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_TEXTS)) {
        const auto* const size = dynamic_cast<const CLitText*>(actor);
        const auto layout =
            size ? size->GetDrawText()->LayOutInWindow(m_viewport.get()) : std::nullopt;
        // A text counts as read only if it is laid out at all and its whole box is within the
        // window.
        read += layout && window.contains(layout->ToWindow(layout->GetBox()));
    }
    EXPECT_EQ(read, 3);
}

// The tube is turned by 45 degrees and doubled by its group: 0.6 across becomes 1.2 and 0.4 in
// height becomes 0.8. A box put around the corners of the turned box would be 1.2 * sqrt(2), about
// 1.7, wide.
TEST_F(LitMeasuringSolidsTest, ABoxAroundATurnedPartIsAsLargeAsThePart) {
    const auto group = AddGroup("Turned");
    CLitFrame turned({}, sglVec3f{1, 1, 0}.normalized(), sglVec3f{-1, 1, 0}.normalized());
    turned.ApplyMatrix(test::MakeScaled({2, 2, 2}).GetMatrix());
    group->SetLocalFrame(turned);
    test::AddSolid(*m_core, test::MakeTubeCorners(0.3f, 0, 0.4f, 64), {}, group.get());
    // The tool is started without clicks, because the part is first pointed at and then clicked
    // with Alt held down.
    Use<CLitQueryActorBBox>({});
    MoveTo({300, 200}, Qt::AltModifier);
    Click({300, 200}, Qt::AltModifier);
    const auto* const box =
        dynamic_cast<CLitActorBBox*>(GetScene().GetActors(LitActorCategory::LIT_ALL).back());
    ASSERT_TRUE(box);
    const auto& corners = box->GetDrawable()->m_corners;
    ExpectNear(corners[1] - corners[0], {1.2f, 1.2f, 0.8f}, 1e-3);
}

// One part is hidden and one has an alpha of zero, and both are larger than the one that is seen.
// The sizes must be 0.4, 0.2 and 0.1, those of the visible part, whether nothing or the whole
// group is selected.
TEST_F(LitMeasuringSolidsTest, OverallDimensionsLeaveOutWhatIsNotSeen) {
    const auto group = AddGroup("Assembly");
    const auto seen = AddBlock({}, {0.2f, 0.1f, 0.05f}), hidden = AddBlock({}, {0.4f, 0.4f, 0.4f}),
               clear = AddBlock({}, {0.5f, 0.5f, 0.5f});
    for (const auto& part : {seen, hidden, clear})
        group->AddChild(part.get());
    GetManager().SetActorVisibilityMode(hidden.get(), LIT_MODE_HIDDEN);
    test::ChangeValue<CLitPropUChar>(*clear, u"Actor.Alpha", std::uint8_t(0));
    for (const bool selected : {false, true}) {
        if (selected) GetSelections().Select(group.get(), true);
        CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
        EXPECT_EQ(ListSizes(), QStringList({"0.1000 mm", "0.2000 mm", "0.4000 mm"})) << selected;
        GetHistory().Undo();
    }
    // With nothing visible left there is nothing to measure, and no dimensions are made.
    GetSelections().Select(nullptr);
    for (const auto& part : {seen, clear})
        GetManager().SetActorVisibilityMode(part.get(), LIT_MODE_HIDDEN);
    CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
    EXPECT_EQ(ListSizes(), QStringList());
}

// The plane goes through the middle of the block and is turned to keep one half after another, the
// last along a slanted direction. The three dimensions are made anew each time, and must be placed
// where that cut does not hide them.
TEST_F(LitMeasuringSolidsTest, OverallDimensionsAreAllSeenInASection) {
    AddBlock({}, {0.4f, 0.2f, 0.1f});
    const auto plane = test::AddPlane(*m_core, {}, {1, 0, 0});
    for (const sglVec3f& kept :
         {sglVec3f{1, 0, 0}, {-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {-1, -1, 1}}) {
        CLitFrame place;
        place.SetFromOriginAndZAxis({}, kept);
        plane->SetLocalFrame(place);
        CLitUIQueryCommands(m_viewport.get(), m_core.get()).AddDimensions();
        int seen = 0;
        for (const CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_ALL))
            seen += actor->IsMeasurement() && !IsHiddenByCuttingPlanes(*actor, *m_viewport);
        EXPECT_EQ(seen, 3) << kept.x << ' ' << kept.y << ' ' << kept.z;
        GetHistory().Undo();
    }
}

// A measurement that starts at a bore's centre has its point in empty space, which a cut can take
// away while part of the rim still stands. It should stay visible then, and go only when the rim
// is cut off as well.
TEST_F(LitMeasuringSolidsTest, WhatIsMeasuredFromTheMiddleOfABoreIsSeenWithItsRim) {
    constexpr float MIDDLES[] = {-0.6f, 0.6f};
    for (const float x : MIDDLES) {
        test::Corners corners = test::MakeTubeCorners(0.3f, 0.2f, 0.1f);
        // A small cube above each ring, from y = 0.75 to 0.85, belongs to the same part. It
        // remains when the ring is cut off completely, so the part as a whole is never gone.
        for (const sglVec3f& corner : test::MakeCubeCorners())
            corners.push_back(corner * 0.05f + sglVec3f{0, 0.8f, 0});
        test::AddSolid(*m_core, corners, {{x, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    }
    // A little beyond the axes
    const auto plane = test::AddPlane(*m_core, {0, 0.02f, 0}, {0, 1, 0});
    const auto clickOnRims = [&](std::initializer_list<float> middles) {
        // With Alt the click on the upper point of the rim takes the whole circle, so the distance
        // of 1.2 is measured between the centres.
        for (const float x : middles)
            Click(Project({x, 0.2f, 0.05f}).toPoint(), Qt::AltModifier);
        Click(LABEL_PLACE);
        return dynamic_cast<CLitActor*>(GetSelections().GetSingleSelectedGroup());
    };
    Use<CLitQueryQuotationBetweenPoints>({});
    const CLitActor* const distance = clickOnRims({MIDDLES[0], MIDDLES[1]});
    EXPECT_EQ(ListSizes(), QStringList("1.2000 mm"));
    Use<CLitQueryText1Point>({}, LitLabelMode::COORDINATES);
    const CLitActor* const coordinates = clickOnRims({MIDDLES[0]});
    // At y = 0.02 the centres are cut off but the upper rims, up to 0.2, remain; at 0.5 the rings,
    // which end at 0.3, are gone.
    for (const auto& [y, hidden] : {std::pair(0.02f, false), {0.5f, true}}) {
        // The two axes given here make the plane's third axis point along +y, the side that is
        // kept, as when it was added.
        plane->SetLocalFrame({{0, y, 0}, {0, 0, 1}, {1, 0, 0}});
        for (const CLitActor* const measurement : {distance, coordinates}) {
            ASSERT_TRUE(measurement && measurement->IsMeasurement());
            EXPECT_EQ(IsHiddenByCuttingPlanes(*measurement, *m_viewport), hidden)
                << measurement->GetDisplayName().toStdString() << ' ' << y;
        }
    }
}

// The solid is a quarter of a disc, so its round edge ends at the two flat sides. Its length must
// be 0.8 * pi / 2 = 1.2566, not the 5.0265 of a full circle.
TEST_F(LitMeasuringSolidsTest, ARoundEdgeIsAsLongAsItRuns) {
    constexpr int SIDES = 16;
    constexpr float RADIUS = 0.8f, TOP = 0.1f;
    const double quarter = std::numbers::pi / 2;
    const auto at = [&](int side, float z) {
        const double angle = quarter * side / SIDES;
        return sglVec3f{float(RADIUS * std::cos(angle)), float(RADIUS * std::sin(angle)), z};
    };
    const sglVec3f above{0, 0, TOP}, below{0, 0, -TOP};
    test::Corners corners;
    for (int i = 0; i < SIDES; ++i) {
        corners.insert(corners.end(), {above, at(i, TOP), at(i + 1, TOP)});
        corners.insert(corners.end(), {below, at(i + 1, -TOP), at(i, -TOP)});
        test::AddQuad(corners, at(i, -TOP), at(i + 1, -TOP), at(i + 1, TOP), at(i, TOP));
    }
    test::AddQuad(corners, below, at(0, -TOP), at(0, TOP), above);
    test::AddQuad(corners, at(SIDES, -TOP), below, above, at(SIDES, TOP));
    test::AddSolid(*m_core, corners);

    Use<CLitQueryQuotationArc>({});
    const sglVec3f middle = at(SIDES / 2, TOP);
    Click(Project(middle).toPoint(), Qt::AltModifier);
    Click(LABEL_PLACE);
    auto* const arc = dynamic_cast<CLitText*>(GetSelections().GetSingleSelectedGroup());
    ASSERT_TRUE(arc);
    // Sixteen straight pieces are about 0.0005 shorter than the true arc, which the tolerance
    // covers.
    EXPECT_NEAR(arc->GetTextString().section(' ', -2, -2).toDouble(), RADIUS * quarter, 0.002);
}

// A reading is reported when the edge it was taken from has another size in the new geometry, and
// only then. The same has to hold for pasted copies, which are compared with the part as it is at
// that moment.
TEST_F(LitMeasuringSolidsTest, ReadingsOfEdgesThatHaveAnotherSizeNowAreTold) {
    // The ring's outer radius is fixed, while the bore and the length of a bar beside it vary. The
    // bar starts at x = 0.6 whatever its width, so its far end is what moves.
    const auto makePart = [](float bore, float width) {
        test::Corners corners = test::MakeTubeCorners(0.3f, bore, 0.4f, 64);
        for (const sglVec3f& corner : test::MakeCubeCorners())
            corners.push_back(
                {0.6f + (corner.x + 1) * width / 2, corner.y * 0.2f, corner.z * 0.2f});
        return corners;
    };
    const auto part =
        test::AddSolid(*m_core, makePart(0.1f, 0.4f), test::MakeScaled({2, 2, 2}, {}));
    LitValue<CLitSelection> measurements;
    using Diameter = CLitQueryQuotationDiameter;
    // The part is doubled, so the outer rim at 0.3 is at y = 0.6, row 80; the bore is at row 160
    // and the bar's upper edge at row 120.
    const QString rim = Use<Diameter>({{300, 80}, {300, 20}})->GetDisplayName();
    const QString bore = Use<CLitQueryQuotationRadius>({{300, 160}, {300, 20}})->GetDisplayName();
    const QString edge = Use<CLitQueryQuotationLinear>({{580, 120}, {560, 20}})->GetDisplayName();
    const auto overall = LitMake<CLitCmdAddDimensions>(*m_core);
    overall->SetObjects({part.get()});
    GetHistory().PushCommand(overall);
    for (CLitActor* const measurement : GetScene().GetActors(LitActorCategory::LIT_TEXTS))
        measurements->Add(measurement);
    const struct {
        float bore, width;
        QStringList told;
    } cases[] = {{0.1f, 0.4f, {}}, {0.12f, 0.4f, {bore}}, {0.1f, 0.5f, {edge}}};
    GetSelections().SetSelection(*measurements);
    ASSERT_TRUE(GetSelections().Copy());
    // Checks each of the three names both ways, told or not, and clears the errors so that the
    // next check sees only new ones.
    const auto expectTold = [&](const QStringList& told) {
        const std::string message = ErrorsOf(*m_core);
        for (const QString& reading : {rim, bore, edge})
            EXPECT_EQ(message.find(reading.toStdString()) != message.npos, told.contains(reading))
                << message;
        m_core->GetErrorManager()->RemoveAllErrors();
        return message;
    };
    for (const auto& [radius, width, told] : cases) {
        const auto other = test::AddSolid(*m_core, makePart(radius, width));
        // The part keeps its identity and gets the other geometry; the second swap at the end of
        // the round gives both theirs back, so each case starts from the first geometry.
        ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(part.get(), other.get()));
        TellOfChangedParts(*m_core);
        expectTold(told);
        ASSERT_TRUE(GetSelections().Paste());
        expectTold(told);
        GetHistory().Undo();
        ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(part.get(), other.get()));
        GetManager().SetActorVisibilityMode(other.get(), LIT_MODE_HIDDEN);
    }
    // Another document lacks the part, and has others.
    AddBlock({0, 0, 3}, {1, 1, 1});
    const QString format = CLitCopyPasteManager::GetFormatName();
    // The part's name in the copied text is changed, so the pasted measurements find no part to
    // belong to. The readings are then told without sizes, as there is nothing to compare with.
    SetClipboardPrivateText(GetClipboardPrivateText(format)->replace(part->GetName(), "Elsewhere"),
                            format);
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(expectTold({rim, bore, edge}).find(" mm"), std::string::npos);
}

// The edges are 0.6 and 0.4, and slightly different sizes are typed over them. After saving and
// reopening, the typed sizes must still be shown, and the difference from the edge must not be
// reported as a changed part.
TEST_F(LitMeasuringSolidsTest, TypedSizesArentTakenForFormerOnes) {
    test::Corners corners = test::MakeTubeCorners(0.3f, 0.1f, 0.4f, 64);
    for (const sglVec3f& corner : test::MakeCubeCorners())
        corners.push_back(corner * 0.2f - sglVec3f(1, 0, 0));
    test::AddSolid(*m_core, corners);
    using Size = CLitPropNumerical<float>;
    Change<Size>(*Use<CLitQueryQuotationDiameter>({{300, 140}, {300, 20}}), u"Actor.Radius", 0.61f);
    Change<Size>(*Use<CLitQueryQuotationLinear>({{100, 160}, {100, 20}}), u"Length", 0.41f);
    SaveAtRestAndReopen();
    // The diameter's text starts with blanks, so it sorts ahead of the smaller length; simplified
    // removes them for the comparison.
    EXPECT_EQ(ListSizes().join(u' ').simplified().toStdString(), "0.6100 mm 0.4100 mm");
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
}

// A typed size is no animated or view-dependent value: typed at time 50 it must show at 0 and 25
// too, and typed in one view it must show in the other.
TEST_F(LitMeasuringSolidsTest, TypedSizesAreTheSameInAllViewsAndAtAllTimes) {
    test::AddSolid(*m_core, test::MakeTubeCorners(0.3f, 0.1f, 0.4f, 64));
    AddBlock({-1, 0, 0}, {0.2f, 0.2f, 0.2f});
    CLitActor* const bore = Use<CLitQueryQuotationDiameter>({{300, 140}, {300, 20}});
    CLitActor* const edge = Use<CLitQueryQuotationLinear>({{100, 160}, {100, 20}});
    const auto type = [&](float size) {
        Change<CLitPropNumerical<float>>(*bore, u"Actor.Radius", size);
        Change<CLitPropNumerical<float>>(*edge, u"Length", size);
    };
    const auto readSizes = [this] { return ListSizes().join(u' ').simplified().toStdString(); };
    CLitKeyframer& keyframer = *m_core->GetKeyframer();
    keyframer.SetTimePos(50, nullptr, true);
    type(0.7f);
    for (const float time : {0, 25, 50}) {
        keyframer.SetTimePos(time, nullptr, true);
        EXPECT_EQ(readSizes(), "0.7000 mm 0.7000 mm") << time;
    }
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // Both views are captured while the sizes are 0.7. Applying the second one after 0.8 was typed
    // must not bring the 0.7 back.
    std::vector<LitRef<CLitView>> views;
    for (const char* const name : {"Edited", "Other"}) {
        views.push_back(m_core->GetViewManager()->CaptureView(*m_viewport, name, false));
        m_core->GetViewportManager()->GetViews().AddUnique(views.back());
    }
    commands.ApplyView(*views[0]);
    type(0.8f);
    commands.ApplyView(*views[1]);
    EXPECT_EQ(readSizes(), "0.8000 mm 0.8000 mm");
}

// Saving with fewer bits or reduced accuracy shifts vertices a little, so the edges no longer have
// quite the sizes that were measured. That is rounding and not a new version of the part, and
// nothing may be reported.
TEST_F(LitMeasuringSolidsTest, ReadingsOutliveCoarseFiles) {
    for (const auto& [bits, reduced] :
         {std::pair(32u, false), {32u, true}, {16u, false}, {8u, false}}) {
        SCOPED_TRACE(bits);
        const CLitFrame turned = test::MakeScaled({100, 100, 100}, {});
        test::Corners corners = test::MakeTubeCorners(0.3f, 0.1f, 0.4f, 64);
        for (const sglVec3f& corner : test::MakeCubeCorners())
            corners.push_back({0.2f * corner.x - 1.06f, 0.3f * corner.y, 0.2f * corner.z});
        test::AddSolid(*m_core, corners, turned);
        // The part is a hundred times larger than in the other tests, so the camera is fitted to
        // it first and the pixels are projected afterwards instead of being fixed.
        m_viewport->GetNavigator()->ZoomAll(*m_viewport->GetCamera());
        m_viewport->RedrawNow();
        for (const float radius : {0.3f, 0.1f}) {
            const QPoint edge = Project(turned.PointToGlobal({0, radius, 0.2f})).toPoint();
            EXPECT_TRUE(Use<CLitQueryQuotationDiameter>({edge, LABEL_PLACE}));
        }
        const QPoint side = Project(turned.PointToGlobal({-1.06f, 0.3f, 0.2f})).toPoint();
        EXPECT_TRUE(Use<CLitQueryQuotationLinear>({side, LABEL_PLACE}));
        m_core->GetIOManager()->SetIOCompressionBits(bits);
        m_core->GetIOManager()->SetIOReduceAccuracy(reduced);
        SaveAtRestAndReopen();
        // The parts stay as they are.
        m_core->GetIOManager()->SetIOReduceAccuracy(false);
        // The second save is exact, so the readings are also compared with parts that were rounded
        // before, under settings that no longer show it.
        m_core->GetIOManager()->SetIOCompressionBits(32);
        SaveAtRestAndReopen();
        LitActorList actors;
        GetScene().GetAllActors(actors);
        TellOfChangedParts(*m_core);
        EXPECT_EQ(ErrorsOf(*m_core), "");
        ASSERT_EQ(ListSizes().size(), 3);
        // Removes the parts and their measurements before the next setting; the list was filled
        // beforehand, so removing children does not disturb the loop.
        for (CLitActor* const actor : actors)
            if (actor->IsMesh() || actor->IsMeasurement()) GetRoot().RemoveChild(actor);
    }
}

TEST_F(LitMeasuringSolidsTest, NewVersionsOfSmallPartsAreToldAlsoFromCoarseFiles) {
    const auto addBlock = [this](float length) {
        test::Corners corners = test::MakeCubeCorners();
        // The left end stays at x = -1.2 for either length.
        for (sglVec3f& corner : corners)
            corner = {(corner.x + 1) * length / 2 - 1.2f, 0.2f * corner.y, 0.2f * corner.z};
        test::AddSolid(*m_core, corners);
    };
    addBlock(0.4f);
    EXPECT_TRUE(Use<CLitQueryQuotationLinear>({{100, 160}, {100, 20}}));
    // Added only after the measurement, since it takes up the same place and the click is meant
    // for the first block.
    addBlock(0.44f);
    m_core->GetIOManager()->SetIOReduceAccuracy(true);
    m_core->GetIOManager()->SetIOReduceAccuracyValue(0.05f);
    SaveAtRestAndReopen();
    m_core->GetIOManager()->SetIOReduceAccuracy(false);
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
    const LitActorList parts = GetScene().GetActors(LitActorCategory::LIT_GEOMETRY);
    ASSERT_EQ(parts.size(), 2);
    ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(parts[0], parts[1]));
    TellOfChangedParts(*m_core);
    EXPECT_NE(ErrorsOf(*m_core), "");
}

// Sizes are those in the scene, with the part's scale included, as far as the edge is still a
// circle.
TEST_F(LitMeasuringSolidsTest, EdgesOfStretchedPartsAreAsLongAsTheyAreSeen) {
    AddBlock({-0.9f, 0, 0}, {0.5f, 0.4f, 0.3f});
    const auto tube =
        test::AddSolid(*m_core, test::MakeTubeCorners(0.3f, 0.15f, 0.4f, 64), CLitFrame());
    const auto read = [&](CLitActor* measurement) {
        auto* const text = dynamic_cast<CLitText*>(measurement);
        const QString value = text ? text->GetTextString().section(' ', -2) : QString();
        GetHistory().Undo();
        return value.toStdString();
    };
    EXPECT_EQ(read(Use<CLitQueryQuotationLinear>({{120, 120}, {120, 60}})), "1.0000 mm");
    const struct {
        sglVec3f scale;
        const char *diameter, *radius;
    } cases[] = {{{1, 1, 1}, "0.6000 mm", "0.3000 mm"},
                 {{1.5f, 1.5f, 1.5f}, "0.9000 mm", "0.4500 mm"},
                 {{-1.5f, 1.5f, 4}, "0.9000 mm", "0.4500 mm"},
                 {{1, 1.5f, 1}, "", ""}};
    for (const auto& [scale, diameter, radius] : cases) {
        SCOPED_TRACE(scale.x);
        tube->SetLocalFrame(test::MakeScaled(scale, {0.6f, 0, 0}));
        const QPoint rim(420, 200 - int(60 * scale.y));
        EXPECT_EQ(read(Use<CLitQueryQuotationDiameter>({rim, {420, 20}})), diameter);
        EXPECT_EQ(read(Use<CLitQueryQuotationRadius>({rim, {420, 20}})), radius);
        // On the ellipse the tool found no circle and may still be waiting; it is ended before the
        // next case.
        Type(Qt::Key_Escape);
    }
}

// With a radius of 20 the centre is far outside the view and only a short piece of the circle
// exists, so an arrow to some other point of the circle would point at nothing.
TEST_F(LitMeasuringSolidsTest, TheArrowOfARadiusPointsAtTheArcThatIsSeen) {
    // A shallow arc in the middle of the view, in a tilted plane.
    const sglVec3f right{1, 0, 0}, up = sglVec3f{0, 1, 1}.normalized();
    const sglVec3f outward = (up + right).normalized(), along = (up - right).normalized();
    constexpr float RADIUS = 20, HALF = 0.02f;
    // The first vector is the centre, the other two are directions: towards the start of the arc
    // and at right angles to it. The arc begins HALF before the outward direction and sweeps over
    // twice that, so its middle is at the origin.
    LitReference arc(LitReference::ARC,
                     {outward * -RADIUS, outward * std::cos(HALF) - along * std::sin(HALF),
                      outward * std::sin(HALF) + along * std::cos(HALF)},
                     nullptr);
    arc.m_fSize = RADIUS;
    arc.m_fSweep = 2 * HALF;
    for (const QPoint& label : {QPoint(300, 160), QPoint(300, 240), QPoint(340, 160)}) {
        const auto radius = CLitQueryQuotationRadius::BuildQuotation(
            {*m_viewport, label, LitPlacement::PREVIEW}, arc);
        const auto target =
            radius->GetDrawableAs<CLitDrawQuotationCircle>()->GetLeaderTarget().value_or(
                sglVec3f());
        // Half the arc is 0.02 * 20 = 0.4 long, so each of its points is nearer to the origin than
        // that.
        EXPECT_LT(radius->GetWorldFrame().PointToGlobal(target).length(), HALF * RADIUS);
    }
}

TEST_F(LitMeasuringSolidsTest, TheArrowOfARadiusFromThreePointsPointsAtThem) {
    // A sheet whose upper edge is a shallow arc.
    constexpr float RADIUS = 5, HALF = 0.1f;
    constexpr int SIDES = 8;
    // Sides 0 to 8 go from -0.1 to 0.1 radians, with side 4 at the origin and the centre at (0,
    // -5). The ends are at about (-0.5, -0.025) and (0.5, -0.025).
    const auto at = [](int side) {
        const float angle = HALF * (2 * float(side) / SIDES - 1);
        return sglVec3f{RADIUS * std::sin(angle), RADIUS * (std::cos(angle) - 1), 0};
    };
    test::Corners corners;
    for (int i = 0; i < SIDES; ++i)
        test::AddQuad(corners, {at(i).x, -0.5f, 0}, {at(i + 1).x, -0.5f, 0}, at(i + 1), at(i));
    test::AddSolid(*m_core, corners);
    // From left to right, backwards, and with the middle point first: the arrow must not depend on
    // the order of the clicks.
    for (const std::array<int, 3>& order : {std::array{0, 4, 8}, {8, 4, 0}, {4, 0, 8}}) {
        std::vector<QPoint> pixels;
        for (const int side : order)
            pixels.push_back(Project(at(side)).toPoint() + QPoint(0, 1));
        pixels.emplace_back(300, 20);
        const auto* const radius =
            dynamic_cast<const CLitQuotation*>(Use<CLitQueryQuotationRadius3Points>(pixels, true));
        ASSERT_TRUE(radius);
        EXPECT_EQ(ListSizes(), QStringList("R = 5.0000 mm"));
        const sglVec3f target =
            radius->GetDrawableAs<CLitDrawQuotationCircle>()->GetLeaderTarget().value_or(
                sglVec3f());
        // The clicked points are within 0.1 * 5 = 0.5 of the origin, and so must the arrow's tip
        // be.
        EXPECT_LT(radius->GetWorldFrame().PointToGlobal(target).length(), HALF * RADIUS);
        GetHistory().Undo();
    }
}
