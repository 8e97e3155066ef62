/*
 * Checks the way from a mesh to its outline and from there to circles, arcs and lines, and also
 * the silhouette. Placing puts solids at different scales and positions, CLitOutline turns them
 * into polylines, and RecognizeIn passes these to the recognizer and gathers what it finds. Other
 * tests skip the mesh and draw polylines whose exact curves are known, often rounded as stored
 * files have them. Most of these compare counts first, then radii, angles or lengths, and sort
 * what was found where its order isn't given.
 */
#include "engine/geometry/outline/LitOutline.h"

#include "engine/geometry/mesh/LitVertexWeldGrid.h"
#include "engine/geometry/outline/LitCoarseBores.h"
#include "engine/geometry/outline/LitReverseEngineering.h"
#include "engine/geometry/outline/LitSilhouette.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "tests/engine/geometry/GeoSets.h"
#include "tests/engine/geometry/Solids.h"

#include <gtest/gtest.h>

namespace {

using namespace test;

// A way to place a unit solid in space. GetFrame gives the matrix, which tests also use to work
// out where a point of the solid must have gone.
struct Placing {
    const char* m_name;
    sglVec3f m_scale;
    sglVec3f m_offset;

    CLitFrame GetFrame() const {
        CLitFrame frame;
        // Turns about a slanted axis, so that edges of the solid don't run along the coordinate
        // axes.
        frame.RotateAround({}, sglVec3f{1, 2, 3}.normalized(), 0.7f);
        sglMatrixf matrix = frame.GetMatrix();
        // Scaling the columns stretches the solid along its own axes before it is turned. The
        // offset in column 3 is set afterwards and is therefore not scaled.
        for (int axis = 0; axis < 3; ++axis)
            matrix.setColumn(axis, matrix.column(axis) * m_scale[axis]);
        matrix.setColumn(3, m_offset);
        frame.SetMatrix(matrix);
        return frame;
    }
    // Takes the corners by value and keeps their order. A negative scale therefore leaves the
    // triangles inside out, which some tests have to skip.
    sglRef<sglTriangleSet> Place(Corners corners) const {
        const CLitFrame frame = GetFrame();
        for (sglVec3f& corner : corners)
            corner = frame.PointToGlobal(corner);
        return MakeTriangles(corners);
    }
};

// The silhouette test takes the stretched one by its index, 2, so new entries belong at the end.
const Placing PLACINGS[] = {{"millimetres", {10, 10, 10}, {}},
                            {"metres", {0.002f, 0.002f, 0.002f}, {0.1f, 0, 0}},
                            {"mirrored and stretched", {-5, 5, 40}, {}},
                            {"far from the origin", {5, 5, 5}, {9000, -4000, 2000}}};

std::size_t CountSegments(const sglRef<sglLineStripSet>& lines) {
    if (!lines) return 0;
    const LitPolylines polylines = ReadPolylines(*lines);
    // A polyline of n points has n - 1 segments, so one is taken off for each polyline. A closed
    // rim of 49 points, for example, has 48.
    return polylines.m_points.size() - polylines.m_lengths.size();
}

struct Curves {
    CLitReverseEngineering::Arcs m_arcs;
    CLitReverseEngineering::Lines m_lines;
    double m_dDeviation = -1;
};

// Both recognizers take the same arguments, so one of them is chosen and called in one step.
// Without a mesh the lines have to speak for themselves.
Curves RecognizeIn(const CLitReverseEngineering::Drawables& lines, bool advanced,
                   const CLitReverseEngineering::Drawables& mesh = {}) {
    Curves found;
    (advanced ? CLitReverseEngineering::RecognizeAdvanced : CLitReverseEngineering::Recognize)(
        lines, mesh, found.m_arcs, found.m_lines, found.m_dDeviation);
    return found;
}

/// As files hold them that have rounded them to the step, if that isn't 0.
sglRef<sglLineStripSet> MakeStored(const LitPolylines& lines, float step) {
    const sglRef<sglLineStripSet> set = MakeLineStripSet(lines, {});
    const auto data = sglMake<CLitUserDataGeoset>();
    // Tells the recognizer how coarse the points are. Tests that use MakeLineStripSet alone leave
    // it to find out from the points.
    data->m_fRoundedTo = step;
    set->setUserData(data);
    return set;
}

TEST(LitOutline, ACubeHasTwelveEdgesThatAreRecognizedAsLines) {
    for (const Placing& placing : PLACINGS) {
        SCOPED_TRACE(placing.m_name);
        const auto cube = placing.Place(MakeCubeCorners());
        const auto lines = CLitOutline().BuildGeoSetOutline(*cube);
        // A cube of 12 triangles has 18 edges, of which 6 are diagonals of its sides. These lie in
        // flat faces and must not show.
        ASSERT_EQ(CountSegments(lines), 12u);
        EXPECT_EQ(CountSegments(CLitOutline().BuildGeodeOutline({cube}).m_sharp), 12u);
        for (const bool advanced : {false, true}) {
            const Curves found = RecognizeIn({lines}, advanced);
            EXPECT_EQ(found.m_arcs.size(), 0u);
            EXPECT_EQ(found.m_lines.size(), 12u);
        }
    }
}

TEST(LitOutline, ACylinderHasTwoRimsThatAreRecognizedAsCircles) {
    for (const Placing& placing : PLACINGS)
        for (const bool advanced : {false, true}) {
            SCOPED_TRACE(testing::Message() << placing.m_name << ", advanced " << advanced);
            const auto lines =
                CLitOutline().BuildGeoSetOutline(*placing.Place(MakeTubeCorners(1, 0, 2)));
            ASSERT_TRUE(lines);
            // Each rim has 48 chords, and its first point is repeated at the end. The wall bends
            // by 7.5 degrees from one side to the next, which is too little for an edge.
            EXPECT_EQ(ReadPolylines(*lines).m_lengths, (std::vector<std::uint32_t>{49, 49}));

            const Curves found = RecognizeIn({lines}, advanced);
            EXPECT_EQ(found.m_lines.size(), 0u);
            ASSERT_EQ(found.m_arcs.size(), 2u);
            // Taken from y, because the x of the mirrored placing is negative.
            const float radius = placing.m_scale.y;
            for (const LitRef<CLitArc>& rim : found.m_arcs) {
                const sglVec3f center = rim->GetFrame().GetOrigin();
                EXPECT_NEAR(rim->GetRadius(), radius, radius / 1000);
                // Either rim may come first, so its centre is compared with both ends of the
                // cylinder and the nearer one counts.
                EXPECT_LT(std::min(center.distance(placing.GetFrame().PointToGlobal({0, 0, 1})),
                                   center.distance(placing.GetFrame().PointToGlobal({0, 0, -1}))),
                          radius / 1000);
                EXPECT_NEAR(rim->GetAngle(), 2 * std::numbers::pi, 1e-5);
            }
            // The middle of a chord lies inside the circle by 1 - cos(180 / 48 degrees), which is
            // 0.00214 of the radius.
            EXPECT_NEAR(found.m_dDeviation, radius * 0.00214, radius * 0.0003);
        }
}

TEST(LitOutline, RimsAreCirclesHundredsOfMetresFromTheOrigin) {
    for (const float distance : {1e5f, 2e5f, 4e5f})
        for (const float radius : {10.0f, 60.0f}) {
            SCOPED_TRACE(testing::Message() << radius << " at " << distance);
            const Placing placing{"far", {radius, radius, 20}, {distance, -distance / 2, 0}};
            const auto lines =
                CLitOutline().BuildGeoSetOutline(*placing.Place(MakeTubeCorners(1, 0, 2)));
            ASSERT_TRUE(lines);
            const Curves found = RecognizeIn({lines}, false);
            ASSERT_EQ(found.m_arcs.size(), 2u);
            // The tolerance follows what a float can hold: at 4e5 neighbouring values are 0.03
            // apart, and 0.04 is allowed.
            EXPECT_NEAR(found.m_arcs[0]->GetRadius(), radius, distance * 1e-7);
        }
}

TEST(LitOutline, ASliverInAFlatFaceMakesNoEdge) {
    // The diagonal of a square has a vertex on one side only; a triangle without area closes it.
    const sglVec3f a{0, 0, 0}, b{2, 0, 0}, c{2, 2, 0}, d{0, 2, 0}, middle{1, 1, 0};
    for (const Placing& placing : PLACINGS) {
        // The triangle a b c has the whole diagonal, but on the other side it is cut in two at the
        // middle. The flat triangle a c middle links the whole to its halves; if it were dropped,
        // the diagonal would look like an open border.
        const auto square = placing.Place({a, b, c, a, c, middle, a, middle, d, middle, c, d});
        EXPECT_EQ(CountSegments(CLitOutline().BuildGeoSetOutline(*square)), 4u) << placing.m_name;
    }
}

TEST(LitOutline, TheBorderOfTwoFacesIsSharpOrSmoothButNotBoth) {
    const sglVec3f a{0, 0, 0}, b{1, 0, 0}, c{0, 1, 0};
    // The second triangle is tilted by 8 degrees at a height of 0.1 and by 70 at a height of 2.
    // The four outer edges are sharp either way, and the shared one has to be in exactly one of
    // the two lists.
    for (const float height : {0.1f, 2.0f}) {
        const CLitOutline::Lines lines = CLitOutline().BuildGeodeOutline(
            {MakeTriangles({a, b, c}), MakeTriangles({b, {1, 1, height}, c})});
        EXPECT_EQ(CountSegments(lines.m_sharp), height > 1 ? 5u : 4u);
        EXPECT_EQ(CountSegments(lines.m_smooth), height > 1 ? 0u : 1u);
    }
}

TEST(LitOutline, ARibOnASheetHasAnEdgeThere) {
    Corners corners;
    AddQuad(corners, {-1, 0, 0}, {0, 0, 0}, {0, 1, 0}, {-1, 1, 0});
    AddQuad(corners, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0});
    AddQuad(corners, {0, 0, 0}, {0, 1, 0}, {0, 1, 1}, {0, 0, 1});
    for (const Placing& placing : PLACINGS) {
        SCOPED_TRACE(placing.m_name);
        const auto sheet = placing.Place(corners);
        // Each half of the sheet has three free edges and so has the rib, which makes 9. The tenth
        // is where the three faces meet; without the rib it would lie in a flat sheet and not
        // show.
        EXPECT_EQ(CountSegments(CLitOutline().BuildGeoSetOutline(*sheet)), 10u);
        EXPECT_EQ(CountSegments(CLitOutline().BuildGeodeOutline({sheet}).m_sharp), 10u);
    }
}

TEST(LitOutline, TheWallBetweenTwoBodiesOfAPartIsNoEdgeOfTheSurfaceAroundThem) {
    const sglVec3f side{1, 2, 3};
    for (const Placing& placing : PLACINGS)
        for (const bool tapers : {false, true}) {
            SCOPED_TRACE(testing::Message() << placing.m_name << ", tapers " << tapers);
            Corners bodies = MakeCubeCorners();
            // The second body stands on top of the first. If it tapers, its upper corners move in
            // to a quarter of the width at half the height, so its sides lean by 37 degrees.
            for (sglVec3f corner : MakeCubeCorners()) {
                if (corner.z > 0 && tapers) corner = {corner.x / 4, corner.y / 4, 0};
                bodies.push_back(corner + sglVec3f{0, 0, 2});
            }
            const auto part = placing.Place(bodies);
            // Both ends, and four edges along each body; where they meet, only a crease.
            const bool stretched = placing.m_scale.z > placing.m_scale.y;
            // The ends have 4 edges each and the bodies 4 each along their sides, which makes 16.
            // The taper adds the 4 where the bodies meet, but not in the stretched placing, where
            // z grows eight times as much as y and the sides lean by just 5 degrees.
            const std::size_t edges = tapers && !stretched ? 20 : 16;
            EXPECT_EQ(CountSegments(CLitOutline().BuildGeoSetOutline(*part)), edges);
            EXPECT_EQ(CountSegments(CLitOutline().BuildGeodeOutline({part}).m_sharp), edges);
            // The mirrored one is inside out.
            if (tapers || stretched) continue;
            const sglVec3f view = placing.GetFrame().VectorToGlobal(side);
            // A box seen at a slant has an outline of 6 edges. The two that run along both bodies
            // are cut in half where these meet, which makes 8.
            EXPECT_EQ(CLitSilhouette::ExtractFromDrawables({part}, view, true).m_edges.size(), 8u);
        }
}

TEST(LitReverseEngineering, ASlotIsTwoHalfCirclesAndTwoLinesWhereverItsPolylineStarts) {
    std::vector<sglVec3f> slot;
    // Each side gives a half circle of 17 points and radius 3 around x = 10 or x = -10.
    // Multiplying by -1 turns the second one by half a turn, so the loop keeps its direction and
    // the straight parts arise between the two.
    for (const int side : {1, -1})
        for (int i = 0; i <= 16; ++i) {
            const float angle = std::numbers::pi_v<float> * (float(i) / 16 - 0.5f);
            slot.push_back(sglVec3f{10 + 3 * std::cos(angle), 3 * std::sin(angle), 0} *
                           float(side));
        }
    // Points 0 and 16 are the ends of the first half circle. The other starts lie inside it, so
    // that the polyline's own ends cut that arc in two and the pieces have to be put together
    // again.
    for (const int start : {0, 1, 6, 10, 15, 16})
        for (const bool advanced : {false, true}) {
            SCOPED_TRACE(testing::Message() << start << ", advanced " << advanced);
            LitPolylines loop{slot, {std::uint32_t(slot.size() + 1)}};
            // Rotates the open loop first and then repeats its new first point, which gives the 35
            // points announced above.
            std::rotate(loop.m_points.begin(), loop.m_points.begin() + start, loop.m_points.end());
            loop.m_points.push_back(loop.m_points.front());
            // Of a part that is much larger.
            constexpr float LENGTH = 400;
            // Two edges of 400 make the slot, which is 26 long, small within its part. Any
            // tolerance that grows with the part is thereby put to the test.
            for (const sglVec3f& corner : {sglVec3f{200, 200, 0}, {200, -200, 0}, {200, -200, 400}})
                loop.m_points.push_back(corner);
            loop.m_lengths.push_back(3);
            const Curves found = RecognizeIn({MakeLineStripSet(loop, {})}, advanced);
            ASSERT_EQ(found.m_lines.size(), 4u);
            EXPECT_EQ(found.m_arcs.size(), 2u);
            // The lines are expected in the order of the input, so the slot's two come first.
            for (std::size_t i = 0; i < 4; ++i)
                EXPECT_NEAR(found.m_lines[i]->GetLength(), i < 2 ? 20 : LENGTH, 1e-3);
            for (const LitRef<CLitArc>& arc : found.m_arcs) {
                EXPECT_NEAR(arc->GetAngle(), std::numbers::pi, 1e-3);
                // In the arc's own frame its middle lies on the y axis, here at a distance of 3.
                // In the world that is the far end of the slot, at x = 13 or -13.
                EXPECT_NEAR(std::fabs(arc->GetFrame().PointToGlobal({0, 3, 0}).x), 13, 1e-3);
            }
        }
}

TEST(LitReverseEngineering, EdgesOfAPrismAreLinesAndThoseOfACoarseBoreACircle) {
    constexpr float RADIUS = 10;
    const auto at = [](int corner, int corners, float height) {
        const float angle = 2 * std::numbers::pi_v<float> * float(corner) / float(corners);
        return sglVec3f{RADIUS * std::cos(angle), RADIUS * std::sin(angle), height};
    };
    // Edges that two faces share are counted twice. Five corners with five walls give 2 * 5 lines
    // from the rims and 5 * 4 from the walls, 30 in all. Where the rims are circles, just the two
    // upright ends of each wall are left, so 12 corners with 4 walls give 8 lines.
    const struct {
        int corners, walls;
        std::size_t circles, lines;
    } cases[] = {{5, 5, 0, 30}, {6, 6, 0, 36}, {8, 8, 0, 48}, {8, 1, 2, 2},
                 {8, 2, 2, 4},  {12, 1, 2, 2}, {12, 4, 2, 8}, {48, 2, 2, 4}};
    for (const bool advanced : {false, true})
        for (const auto& [corners, walls, circles, lines] : cases) {
            SCOPED_TRACE(testing::Message() << corners << " corners, " << walls << " walls");
            // The border of each face, as the faces of modelled parts have them.
            CLitReverseEngineering::Drawables faces;
            const auto add = [&](const std::vector<sglVec3f>& points) {
                faces.push_back(MakeLineStripSet({points, {std::uint32_t(points.size())}}, {}));
            };
            for (const float height : {0.0f, 4.0f}) {
                std::vector<sglVec3f> rim;
                // The rim starts and ends at corner 1, while the first wall starts at corner 0, so
                // the same edges come from different starting points.
                for (int i = 0; i <= corners; ++i)
                    rim.push_back(at((i + 1) % corners, corners, height));
                add(rim);
            }
            for (int wall = 0; wall < walls; ++wall) {
                // Splits the corners among the walls: with 8 corners and 2 walls, the first goes
                // from 0 to 4 and the second from 4 to 8.
                const int first = wall * corners / walls, last = (wall + 1) * corners / walls;
                std::vector<sglVec3f> border;
                for (int i = first; i <= last; ++i)
                    border.push_back(at(i % corners, corners, 0));
                // Goes back along the upper rim, so that the border runs once around the wall and
                // just has to be closed.
                for (int i = last; i >= first; --i)
                    border.push_back(at(i % corners, corners, 4));
                border.push_back(border.front());
                add(border);
            }
            const Curves found = RecognizeIn(faces, advanced);
            EXPECT_EQ(found.m_arcs.size(), circles);
            EXPECT_EQ(found.m_lines.size(), lines);
            for (const LitRef<CLitArc>& arc : found.m_arcs)
                EXPECT_NEAR(arc->GetAngle(), 2 * std::numbers::pi, 1e-3);
        }
}

TEST(LitReverseEngineering, ACoarseBoreOfOneMeshHasCirclesButAPrismAndASocketHaveNone) {
    // The last column counts the circles after both steps. With 12 sides the outer rims are
    // circles as well as those of the bore, hence 4; with 8 or 10 the bore alone has them.
    const struct {
        int sides;
        bool isBore;
        std::size_t circles;
    } cases[] = {{6, true, 0}, {8, true, 2}, {8, false, 0}, {10, true, 2}, {12, true, 4}};
    for (const Placing& placing : PLACINGS)
        for (const auto& [sides, isBore, circles] : cases) {
            if (placing.m_scale.x < 0) continue; // inside out
            SCOPED_TRACE(testing::Message() << placing.m_name << ", " << sides << " sides");
            const CLitReverseEngineering::Drawables mesh{
                placing.Place(MakeTubeCorners(1, isBore ? 0.5f : 0, 2, sides))};
            const CLitReverseEngineering::Drawables outline{
                CLitOutline().BuildGeodeOutline(mesh).m_sharp};
            // The first step finds what lines alone can tell. RecognizeCoarseBores then changes
            // the same lists with the help of the mesh, so the number of lines has to be kept
            // before it runs.
            Curves found = RecognizeIn(outline, false);
            const std::size_t edges = found.m_lines.size();
            RecognizeCoarseBores(outline, mesh, found.m_arcs, found.m_lines, found.m_dDeviation);
            EXPECT_EQ(found.m_arcs.size(), circles);
            // The sides of those that had been recognised were no lines.
            const std::size_t replaced = sides < 12 ? circles * std::size_t(sides) : 0;
            EXPECT_EQ(found.m_lines.size(), edges - replaced);
        }
}

// The same tube is built twice and differs in its normals alone: flat for each wall, or pointing
// straight away from or towards the axis as on a round surface.
TEST(LitReverseEngineering, NormalsTellAPocketOfFlatWallsFromACoarseBore) {
    for (const int sides : {7, 8, 10, 12, 24, 36})
        for (const bool isRound : {false, true}) {
            SCOPED_TRACE(testing::Message() << sides << " sides, round " << isRound);
            const Corners corners = MakeTubeCorners(100, 50, 40, sides);
            std::vector<sglVec3f> normals;
            for (std::size_t i = 0; i < corners.size(); ++i) {
                // The corners come in threes, so this is the first corner of the triangle that
                // corner i belongs to.
                const sglVec3f* const face = &corners[i - i % 3];
                sglVec3f normal = (face[1] - face[0]).cross(face[2] - face[0]).normalized();
                const sglVec3f outward{corners[i].x, corners[i].y, 0};
                // The ends of the tube have normals along z and stay flat. On the walls the face's
                // own normal decides the sign, as that of the bore points towards the axis.
                if (isRound && std::fabs(normal.z) < 0.5f)
                    normal = outward.normalized() * (normal.dot(outward) < 0 ? -1.0f : 1.0f);
                normals.push_back(normal);
            }
            const auto tube = MakeTriangles(corners);
            tube->setNormals(SGL_PER_VERTEX, MakeArray(normals));
            const auto outline = CLitOutline().BuildGeodeOutline({tube}).m_sharp;
            Curves found = RecognizeIn({outline}, false, {tube});
            RecognizeCoarseBores({outline}, {tube}, found.m_arcs, found.m_lines,
                                 found.m_dDeviation);
            const auto isRim = [](const auto& arc) {
                // Looks at the bore of radius 50 alone, as the outer wall of radius 100 may be
                // recognized or not without bearing on this test.
                return std::fabs(arc->GetRadius() - 50) < 0.01;
            };
            EXPECT_EQ(std::ranges::count_if(found.m_arcs, isRim), isRound ? 2 : 0);
            const auto isSide = [&](const auto& line) {
                // A side of the bore is 2 * 50 * sin(180 degrees / sides) long, for 8 sides 38.27.
                // Flat walls must leave these lines at both ends of the tube, round ones must
                // leave none.
                return std::fabs(line->GetLength() - 100 * std::sin(std::numbers::pi / sides)) <
                       0.01;
            };
            EXPECT_EQ(std::ranges::count_if(found.m_lines, isSide), isRound ? 0 : 2 * sides);
        }
}

TEST(LitReverseEngineering, NearCirclesKeepTheirDiametersAndEllipsesHaveNone) {
    struct Loop {
        float width, depth, height;
    };
    // The diameters are listed in ascending order, as those found get sorted. A bore of 100 that
    // is inclined by some degrees is cut as an ellipse of the width 100 / cos: 100.24 at 4
    // degrees, 100.75 at 7 and 106.42 at 20. None of these may pass for a circle.
    const struct {
        const char* name;
        std::vector<Loop> loops;
        std::vector<float> diameters;
    } cases[] = {
        {"bore with a chamfer", {{100, 100, 39.8f}, {100.4f, 100.4f, 40}}, {100, 100.4f}},
        {"ends of a pipe",
         {{1000, 1000, 0}, {992, 992, 0}, {1000, 1000, 300}, {992, 992, 300}},
         {992, 992, 1000, 1000}},
        {"thin washer", {{100, 100, 0}, {100, 100, 0.3f}}, {100, 100}},
        {"shoulder of a long shaft",
         {{100, 100, 0}, {100, 100, 1500}, {99.8f, 99.8f, 1500}, {99.8f, 99.8f, 3000}},
         {99.8f, 99.8f, 100, 100}},
        {"bore inclined by 4 degrees", {{100.24f, 100, 0}}, {}},
        {"by 7", {{100.75f, 100, 0}}, {}},
        {"by 20", {{106.42f, 100, 0}}, {}},
    };
    for (const auto& [name, loops, diameters] : cases)
        for (const bool isStored : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << ", stored " << isStored);
            constexpr int CHORDS = 72;
            LitPolylines rims;
            for (const auto& [width, depth, height] : loops) {
                rims.m_lengths.push_back(CHORDS + 1);
                for (int i = 0; i <= CHORDS; ++i) {
                    const float angle = 2 * std::numbers::pi_v<float> * float(i % CHORDS) / CHORDS;
                    sglVec3f point{width / 2 * std::cos(angle), depth / 2 * std::sin(angle),
                                   height};
                    // A 65535th of the larger of width and height, for the pipe about 0.015. That
                    // is more than the 0.01 by which a diameter may be off, so single points
                    // aren't enough to measure it.
                    const float step = std::max(width, loops.back().height) / 65535;
                    for (int axis = 0; axis < 2 && isStored; ++axis)
                        point[axis] = std::round(point[axis] / step) * step;
                    rims.m_points.push_back(point);
                }
            }
            const Curves curves = RecognizeIn({MakeLineStripSet(rims, {})}, false);
            EXPECT_LE(curves.m_lines.size(), 2u);
            std::vector<float> found;
            for (const auto& arc : curves.m_arcs)
                found.push_back(float(2 * arc->GetRadius()));
            std::ranges::sort(found);
            ASSERT_EQ(found.size(), diameters.size());
            for (std::size_t i = 0; i < found.size(); ++i)
                EXPECT_NEAR(found[i], diameters[i], 0.01f);
        }
}

TEST(LitReverseEngineering, AnOvalIsFourArcsWhereverItsPolylineStarts) {
    constexpr double TURN = std::numbers::pi / 4;
    // Places the centres so that the arcs meet without a corner. The first ends at 45 degrees in
    // (14.14, 7.07), and there the second, of radius 20, begins in the same direction.
    const double offset = 10 / std::sqrt(2);
    const struct {
        double x, y, radius;
    } arcs[] = {{offset, 0, 10}, {0, -offset, 20}, {-offset, 0, 10}, {0, offset, 20}};
    for (const int chords : {3, 6, 12})
        for (int start = 0; start < 2 * chords; ++start) {
            SCOPED_TRACE(testing::Message() << chords << " chords an arc, from " << start);
            LitPolylines loop{{}, {std::uint32_t(4 * chords + 1)}};
            for (int i = 0; i <= 4 * chords; ++i) {
                const int point = (i + start) % (4 * chords);
                const auto& [x, y, radius] = arcs[point / chords];
                // Each arc goes over a quarter turn, and arc k starts at 90 * k - 45 degrees. A
                // point where two arcs meet counts as the first of the later one.
                const double angle = TURN * (2.0 * point / chords - 1);
                loop.m_points.push_back(
                    {float(x + radius * std::cos(angle)), float(y + radius * std::sin(angle)), 0});
            }
            const Curves found = RecognizeIn({MakeLineStripSet(loop, {})}, false);
            EXPECT_EQ(found.m_lines.size(), 0u);
            ASSERT_EQ(found.m_arcs.size(), 4u);
            for (const LitRef<CLitArc>& arc : found.m_arcs) {
                EXPECT_NEAR(arc->GetRadius(), arc->GetRadius() < 15 ? 10 : 20, 0.01);
                EXPECT_NEAR(arc->GetAngle(), 2 * TURN, 0.01);
            }
        }
}

TEST(LitReverseEngineering, PiecesOfOtherCurvesAreNoArcs) {
    using Curve = sglVec3d (*)(double);
    // The curves look like arcs for a stretch, but are none: they climb out of the plane, as the
    // spring does by 18 units in almost three turns, or their radius changes, as in the ellipse of
    // 10 by 10.2.
    const struct {
        const char* name;
        Curve at;
        double from, to;
        int chords;
    } cases[] = {
        {"spring",
         [](double t) {
             return sglVec3d{10 * std::cos(t), 10 * std::sin(t), t};
         },
         0, 18, 72},
        {"quarter of a thread",
         [](double t) {
             return sglVec3d{4 * std::cos(t), 4 * std::sin(t), 0.2 * t};
         },
         0, 1.57, 6},
        {"twisted wire at a bend",
         [](double t) {
             const double radius = 4 + 1.25 * std::cos(2 * t);
             return sglVec3d{radius * std::cos(t), radius * std::sin(t), 1.25 * std::sin(2 * t)};
         },
         0, 1.57, 6},
        {"coarse rim of an inclined bore",
         [](double t) {
             return sglVec3d{10 * std::cos(t), 10.2 * std::sin(t), 0};
         },
         0, 2 * std::numbers::pi, 16},
        {"flat ellipse",
         [](double t) {
             return sglVec3d{10 * std::cos(t), 30 * std::sin(t), 0};
         },
         0, 2 * std::numbers::pi, 24},
        {"coarse arch",
         [](double t) {
             return sglVec3d{10 * t, 4 - t * t, 0};
         },
         -2, 2, 3},
        {"spiral",
         [](double t) {
             return sglVec3d{(10 + t) * std::cos(t), (10 + t) * std::sin(t), 0};
         },
         0, 3, 16},
    };
    for (const auto& [name, at, from, to, chords] : cases)
        for (const bool advanced : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << ", advanced " << advanced);
            LitPolylines curve{{}, {std::uint32_t(chords + 1)}};
            for (int i = 0; i <= chords; ++i)
                curve.m_points.push_back(sglVec3f(at(from + (to - from) * i / chords)));
            // The cosine and sine of a full turn don't give the start back exactly. The last point
            // is therefore copied from the first, so that the curve counts as closed.
            if (curve.m_points.front().equals(curve.m_points.back(), 1e-4f))
                curve.m_points.back() = curve.m_points.front();
            EXPECT_EQ(RecognizeIn({MakeLineStripSet(curve, {})}, advanced).m_arcs.size(), 0u);
        }
}

TEST(LitReverseEngineering, FinelyDividedEdgesAreLinesOnlyIfTheyAreStraight) {
    // The corner lies at x = 400, and both of its sides rise by 1 in 1, so it must give two lines
    // of 565.7 and 848.5. The flat curve turns by just a thousandth of a radian per chord and must
    // still not pass for a line.
    const struct {
        const char* name;
        double (*at)(double);
        int chords;
        std::vector<double> lengths;
    } cases[] = {
        {"slope", [](double x) { return 0.3 * x; }, 2000, {std::hypot(1000, 300)}},
        {"corner",
         [](double x) { return std::fabs(x - 400); },
         2000,
         {400 * std::sqrt(2), 600 * std::sqrt(2)}},
        {"wave", [](double x) { return 10 * std::sin(x / 80); }, 1000, {}},
        {"flat curve", [](double x) { return x * x / 20000; }, 100, {}},
    };
    for (const auto& [name, at, chords, lengths] : cases)
        for (const bool isStored : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << ", stored " << isStored);
            LitPolylines edge{{}, {std::uint32_t(chords + 1)}};
            constexpr float step = 1000.0f / 65535;
            for (int i = 0; i <= chords; ++i) {
                const double x = 1000.0 * i / chords;
                // Just y gets rounded. With 2000 chords x grows by 0.5, so a step of 0.015 in y
                // can tilt a single chord by almost 2 degrees although the edge is straight.
                const double y = isStored ? std::round(at(x) / step) * step : at(x);
                edge.m_points.push_back({float(x), float(y), 0});
            }
            std::vector<double> found;
            for (const auto& line :
                 RecognizeIn({MakeStored(edge, isStored ? step : 0)}, false).m_lines)
                found.push_back(line->GetLength());
            std::ranges::sort(found);
            ASSERT_EQ(found.size(), lengths.size());
            for (std::size_t i = 0; i < found.size(); ++i)
                EXPECT_NEAR(found[i], lengths[i], 0.05);
        }
}

TEST(LitReverseEngineering, AFewChordsWhereACreaseFadesOutAreNoArc) {
    for (const int chords : {3, 12}) {
        LitPolylines crease{{}, {std::uint32_t(chords + 2)}};
        for (int i = 0; i <= chords; ++i) {
            // The curve goes over one radian in either case, in chords of 19 degrees or of 5, and
            // then runs on in one long chord that bends off just a little.
            const float angle = float(i) / float(chords);
            crease.m_points.push_back({10 * std::sin(angle), 10 * std::cos(angle), 0});
        }
        crease.m_points.push_back({30, -20, 0});
        const CLitReverseEngineering::Drawables lines{MakeLineStripSet(crease, {})};
        const CLitReverseEngineering::Drawables mesh{MakeTriangles(MakeCubeCorners())};
        // With a mesh, 3 chords are too few for an arc. The same lines without a mesh are taken
        // for a wire, and there 3 are enough. The cube has nothing to do with the curve; what
        // counts is that there is a mesh.
        EXPECT_EQ(RecognizeIn(lines, false, mesh).m_arcs.size(), chords > 3 ? 1u : 0u);
        EXPECT_EQ(RecognizeIn(lines, false).m_arcs.size(), 1u) << "a wire";
    }
}

TEST(LitReverseEngineering, ArcsOfOneCircleAreOneOnlyWhereTheyTouch) {
    using Sweeps = std::vector<int>;
    // Angles are in degrees, and an arc may go past 360 or backwards. In the third case 300 to 400
    // ends at 40 and overlaps 30 to 90, which makes one arc of 150; 200 to 150 touches neither and
    // stays an arc of 50.
    const struct {
        std::vector<std::pair<int, int>> arcs;
        Sweeps sweeps;
    } cases[] = {{{{0, 100}, {180, 280}}, {100, 100}},
                 {{{0, 90}, {180, 270}, {90, 180}}, {270}},
                 {{{300, 400}, {30, 90}, {200, 150}}, {50, 150}},
                 {{{0, 180}, {360, 180}}, {360}},
                 {{{350, 380}, {10, 200}, {190, 355}}, {360}}};
    for (const auto& [pieces, sweeps] : cases) {
        CLitReverseEngineering::Drawables lines;
        for (const auto& [from, to] : pieces) {
            std::vector<sglVec3f> points;
            for (int i = 0; i <= 20; ++i) {
                const double angle = (from + (to - from) * i / 20.0) * std::numbers::pi / 180;
                points.push_back({float(5 * std::cos(angle)), float(5 * std::sin(angle)), 1});
            }
            lines.push_back(MakeLineStripSet({points, {21}}, {}));
        }
        Sweeps found;
        for (const LitRef<CLitArc>& arc : RecognizeIn(lines, false).m_arcs)
            found.push_back(int(std::lround(arc->GetAngle() * 180 / std::numbers::pi)));
        // The arcs may come in any order, so the sweeps are sorted, and the expected ones have to
        // be listed in ascending order.
        std::ranges::sort(found);
        EXPECT_EQ(found, sweeps);
    }
}

TEST(LitReverseEngineering, AFineCircleOfRoundedVerticesIsOneCircle) {
    constexpr float STEP = 120.0f / 65535; // as coarse as documents store a part of that size
    // The worst case is 180 corners at a radius of 1.4. A chord is then 0.049 long, and a rounding
    // step of 0.0018 tilts it by 2.1 degrees, as much as the circle turns from one corner to the
    // next. The step isn't passed on to the recognizer here.
    for (const int corners : {24, 96, 180})
        for (const float radius : {1.4f, 21.0f, 60.0f}) {
            SCOPED_TRACE(testing::Message() << corners << " corners, radius " << radius);
            LitPolylines loop{{}, {std::uint32_t(corners + 1)}};
            for (int i = 0; i <= corners; ++i) {
                const float angle =
                    2 * std::numbers::pi_v<float> * float(i % corners) / float(corners);
                loop.m_points.push_back({std::round(radius * std::cos(angle) / STEP) * STEP,
                                         std::round(radius * std::sin(angle) / STEP) * STEP, 0});
            }
            const Curves found = RecognizeIn({MakeLineStripSet(loop, {})}, false);
            ASSERT_EQ(found.m_arcs.size(), 1u);
            EXPECT_NEAR(found.m_arcs[0]->GetRadius(), radius, radius / 1000);
            EXPECT_NEAR(found.m_arcs[0]->GetAngle(), 2 * std::numbers::pi, 1e-3);
        }
}

TEST(LitReverseEngineering, ArcsOfSplinesAreWholeThoughTheirLastChordsAreShorter) {
    for (const int quarters : {1, 2, 4})
        for (const float step : {0.0f, 0.002f}) {
            SCOPED_TRACE(testing::Message() << quarters << " quarters, stored to " << step);
            std::vector<sglVec3f> points;
            const auto add = [&](int degrees) {
                const float angle = std::numbers::pi_v<float> * float(degrees % 360) / 180;
                sglVec3f point{10 * std::cos(angle), 10 * std::sin(angle), 0};
                for (int axis = 0; axis < 2 && step > 0; ++axis)
                    point[axis] = std::round(point[axis] / step) * step;
                points.push_back(point);
            };
            for (int quarter = 0; quarter < quarters; ++quarter)
                for (int degrees = 0; degrees < 90; degrees += 12)
                    add(90 * quarter + degrees);
            // Adds the end of the last quarter. After four quarters 360 becomes 0 in the function
            // above, so the circle closes exactly.
            add(90 * quarters);
            const Curves found =
                RecognizeIn({MakeStored({points, {std::uint32_t(points.size())}}, step)}, false);
            EXPECT_EQ(found.m_lines.size(), 0u);
            ASSERT_EQ(found.m_arcs.size(), 1u);
            EXPECT_NEAR(found.m_arcs[0]->GetRadius(), 10, 0.002);
            EXPECT_NEAR(found.m_arcs[0]->GetAngle(), quarters * std::numbers::pi / 2, 1e-3);
        }
}

TEST(LitReverseEngineering, ArcsThatRunIntoEachOtherAreTwoWhereAnEdgePartsThem) {
    constexpr int STEPS = 20;
    for (const float second : {12.0f, 15.0f, 20.0f}) {
        std::vector<sglVec3f> profile;
        const auto add = [&](float radius, const sglVec3f& center, int from, int to) {
            for (int i = from; i <= to; ++i) {
                const float angle = float(i) * 0.1f;
                profile.push_back(center + sglVec3f{std::cos(angle), std::sin(angle), 0} * radius);
            }
        };
        add(10, {}, 0, STEPS);
        const sglVec3f corner = profile.back();
        // Moves the centre along the radius through the corner, so that both arcs have the same
        // direction there. For a radius of 12 the centre is at -0.2 times the corner, which is 12
        // away from it.
        add(second, corner * (1 - second / 10), STEPS + 1, STEPS + 9);
        // The second polyline is an edge that leaves the corner at a right angle. Nothing else
        // marks the place where the one arc ends and the other begins.
        const Curves found =
            RecognizeIn({MakeLineStripSet({profile, {std::uint32_t(profile.size())}}, {}),
                         MakeLineStripSet({{corner, corner + sglVec3f{0, 0, 5}}, {2}}, {})},
                        false);
        ASSERT_EQ(found.m_arcs.size(), 2u) << second;
        // The sum of the radii is the same whichever arc comes first.
        EXPECT_NEAR(found.m_arcs[0]->GetRadius() + found.m_arcs[1]->GetRadius(), 10 + second, 0.01);
    }
}

TEST(LitReverseEngineering, ArcsKeepTheirRadiiWhereOthersOrFineLinesTouchThem) {
    // Of a radius, to the right where it is negative; a line has none, but a length.
    struct Piece {
        double radius, degrees, length;
    };
    const struct {
        const char* name;
        std::vector<Piece> pieces;
    } cases[] = {
        {"S-bend", {{10, 60, 0}, {-20, 30, 0}}},
        {"even S-bend", {{10, 45, 0}, {-10, 45, 0}}},
        {"short S-bend", {{10, 40, 0}, {-12, 25, 0}}},
        {"arc and line", {{10, 60, 0}, {0, 0, 10}}},
        {"short arc and line", {{10, 40, 0}, {0, 0, 15}}},
        {"line, arc and line", {{0, 0, 10}, {10, 50, 0}, {0, 0, 10}}},
        {"alike", {{10, 90, 0}, {12, 90, 0}}},
        {"nearly alike", {{10, 90, 0}, {11, 60, 0}}},
        {"flatter", {{10, 60, 0}, {15, 60, 0}}},
        {"three", {{10, 90, 0}, {12, 60, 0}, {9, 90, 0}}},
        {"half as round", {{10, 60, 0}, {20, 30, 0}}},
        {"little between", {{5, 90, 0}, {0, 0, 1.3}, {5, 90, 0}}},
    };
    for (const auto& [name, pieces] : cases)
        for (const double chord : {1.0, 0.5})
            for (const bool isStored : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << name << ", chords of " << chord << ", stored " << isStored);
                std::vector<std::pair<double, double>> arcs, found; // radii and lengths
                std::vector<sglVec3f> profile;
                // Draws the profile like a pen that has a position and a heading, so each piece
                // goes on smoothly where the last one ended.
                double x = 0, y = 0, heading = 0.3;
                const auto add = [&] {
                    const auto store = [&](double value) {
                        constexpr double STEP = 20.0 / 65535;
                        return float(isStored ? std::round(value / STEP) * STEP : value);
                    };
                    profile.push_back({store(x), store(y), 0});
                };
                add();
                for (const auto& [radius, degrees, length] : pieces) {
                    const double sweep = degrees * std::numbers::pi / 180;
                    const double whole = radius != 0 ? std::fabs(radius) * sweep : length;
                    // An arc of radius 10 over 60 degrees is 10.47 long, which gives 10 chords of
                    // nearly the wanted length 1.
                    const auto steps = std::lround(whole / chord);
                    const double turn = (radius < 0 ? -sweep : sweep) / double(steps);
                    // The length of the chord, not of the arc, so that the points lie on the
                    // circle. A line has no radius and is just divided evenly.
                    const double step = radius != 0 ? 2 * std::fabs(radius * std::sin(turn / 2))
                                                    : length / double(steps);
                    for (long i = 0; i < steps; ++i) {
                        // A chord points halfway between the directions at its two ends, so half
                        // of the turn goes in here and the whole turn into the heading afterwards.
                        x += step * std::cos(heading + turn / 2);
                        y += step * std::sin(heading + turn / 2);
                        heading += turn;
                        add();
                    }
                    // Lines aren't noted, so an arc found in a straight piece makes the counts
                    // differ.
                    if (radius != 0) arcs.emplace_back(std::fabs(radius), whole);
                }
                for (const LitRef<CLitArc>& arc :
                     RecognizeIn({MakeLineStripSet({profile, {std::uint32_t(profile.size())}}, {})},
                                 false)
                         .m_arcs)
                    found.emplace_back(arc->GetRadius(), arc->GetRadius() * arc->GetAngle());
                std::ranges::sort(arcs);
                std::ranges::sort(found);
                ASSERT_EQ(found.size(), arcs.size());
                for (std::size_t i = 0; i < found.size(); ++i) {
                    EXPECT_NEAR(found[i].first, arcs[i].first, arcs[i].first / 100);
                    // The place where two pieces meet may be off by half a chord, whereas a radius
                    // must be right to one percent.
                    EXPECT_NEAR(found[i].second, arcs[i].second, chord / 2);
                }
            }
}

TEST(LitReverseEngineering, RoundedCornersAreArcsThoughPointsAreLessExactThanInDocuments) {
    // The plate is 120 long, and documents would store that in steps of 0.0018. This step is six
    // times as coarse.
    constexpr double RADIUS = 10, STEP = 0.011;
    constexpr int CHORDS = 8;
    LitPolylines plate{{}, {4 * (CHORDS + 1) + 1}};
    for (int corner = 0; corner < 4; ++corner)
        for (int i = 0; i <= CHORDS; ++i) {
            const double angle = std::numbers::pi / 2 * (corner + double(i) / CHORDS);
            const auto store = [](double value) { return float(std::round(value / STEP) * STEP); };
            // Corners 0 and 3 lie on the right and 0 and 1 at the top, so the loop goes round
            // anticlockwise. The straight sides arise between the last point of one corner and the
            // first of the next.
            plate.m_points.push_back(
                {store((corner % 3 == 0 ? 50 : -50) + RADIUS * std::cos(angle)),
                 store((corner < 2 ? 30 : -30) + RADIUS * std::sin(angle)), 0});
        }
    plate.m_points.push_back(plate.m_points.front());
    const Curves found = RecognizeIn({MakeLineStripSet(plate, {})}, false);
    EXPECT_EQ(found.m_lines.size(), 4u);
    ASSERT_EQ(found.m_arcs.size(), 4u);
    for (const LitRef<CLitArc>& arc : found.m_arcs)
        EXPECT_NEAR(arc->GetRadius(), RADIUS, 0.02);
}

TEST(LitReverseEngineering, OfRoundedPointsOnlyArcsHaveARadius) {
    using Curve = sglVec3d (*)(double);
    const Curve circle = [](double t) { return sglVec3d{std::cos(t), std::sin(t), 0}; };
    const Curve ellipse = [](double t) { return sglVec3d{std::cos(t), 1.4 * std::sin(t), 0}; };
    const Curve spring = [](double t) { return sglVec3d{std::cos(t), std::sin(t), 0.2 * t}; };
    const struct {
        const char* name;
        Curve at;
        double size, turns;
        int chords;
        bool isArc;
    } cases[] = {
        {"small corner", circle, 3, 0.25, 8, true},
        {"rounded corner", circle, 5, 0.25, 6, true},
        {"fine corner", circle, 10, 0.25, 12, true},
        {"half circle", circle, 5, 0.5, 12, true},
        {"fine half circle", circle, 5, 0.5, 24, true},
        {"bore", circle, 5, 1, 48, true},
        {"half ellipse", ellipse, 10, 0.5, 24, false},
        {"ellipse", ellipse, 10, 1, 24, false},
        {"spring", spring, 10, 3, 72, false},
    };
    // Points get coarse in two ways, by rounding to hundredths or by a grid of that cell size,
    // whose lines needn't lie at round numbers. The box has to hold all the curves, as the grid
    // leaves points outside it alone.
    CLitBBox box;
    box.ExtendBy({-100, -100, -100});
    box.ExtendBy({100, 100, 100});
    CLitVertexWeldGrid grid;
    grid.SetBox(box);
    ASSERT_TRUE(grid.SetCellSize(0.01f));
    for (const auto& [name, at, size, turns, chords, isArc] : cases)
        for (const bool isOnGrid : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << ", on a grid " << isOnGrid);
            constexpr int CURVES = 4;
            LitPolylines part;
            for (int curve = 0; curve < CURVES; ++curve) {
                for (int i = 0; i <= chords; ++i) {
                    // Each of the four copies starts one radian further round and is shifted by
                    // 25.123, so the rounding hits it in different places.
                    const double angle = 2 * std::numbers::pi * turns * i / chords + 0.4 + curve;
                    sglVec3f point(at(angle) * size + sglVec3d{25.123 * curve, 7.456, 0});
                    for (int axis = 0; axis < 3 && !isOnGrid; ++axis)
                        point[axis] = std::round(point[axis] * 100) / 100;
                    part.m_points.push_back(isOnGrid ? grid.SnapPoint(point) : point);
                }
                part.m_lengths.push_back(std::uint32_t(chords + 1));
            }
            const Curves found = RecognizeIn({MakeLineStripSet(part, {})}, false);
            // It is all or nothing: four arcs, one for each copy, or none. An ellipse that gives
            // an arc in just one of its copies fails too.
            EXPECT_EQ(found.m_arcs.size(), isArc ? CURVES : 0u);
            for (const LitRef<CLitArc>& arc : found.m_arcs)
                EXPECT_NEAR(arc->GetRadius(), size, 0.01 * size);
        }
}

TEST(LitReverseEngineering, TheTipsOfManyTeethHaveTheirDiameterOrNone) {
    // The step is a 65535th of the diameter, about 0.015, and it is passed on with the lines.
    constexpr float DIAMETER = 1000, STEP = DIAMETER / 65535;
    for (const int teeth : {12, 100, 1000})
        for (const int chords : {3, 4, 8}) {
            LitPolylines tips;
            for (int tooth = 0; tooth < teeth; ++tooth) {
                tips.m_lengths.push_back(std::uint32_t(chords + 1));
                for (int i = 0; i <= chords; ++i) {
                    // A tip covers 0.4 of the space for a tooth: 12 degrees with 12 teeth, 1.44
                    // with 100 and 0.144 with 1000. With 100 teeth the tip rises above its chord
                    // by 0.04, less than three steps, so no radius can be read from it, and no arc
                    // is better than one with a wrong diameter.
                    const double angle = 2 * std::numbers::pi * (tooth + 0.4 * i / chords) / teeth;
                    const auto store = [](double value) {
                        return float(std::round(DIAMETER / 2 * value / STEP) * STEP);
                    };
                    tips.m_points.push_back({store(std::cos(angle)), store(std::sin(angle)), 0});
                }
            }
            const Curves found = RecognizeIn({MakeStored(tips, STEP)}, false);
            EXPECT_EQ(found.m_arcs.size(), teeth == 12 ? 12u : 0u);
            for (const LitRef<CLitArc>& arc : found.m_arcs)
                EXPECT_NEAR(2 * arc->GetRadius(), DIAMETER, 0.1) << teeth << ", " << chords;
        }
}

TEST(LitSilhouette, OfACubeDependsOnWhereTheEyeIs) {
    const Placing stretched = PLACINGS[2];
    const CLitFrame frame = stretched.GetFrame();
    // A cube seen at a slant has an outline of 6 edges. From (0, 0, 9) and (0.9, 0.9, 1.5) just
    // the upper side is in view, which gives 4, and from (5, 0, 9) two sides are, which gives 6
    // again. From inside no side faces the eye, so there is no outline.
    const struct {
        sglVec3f eye;
        bool parallel;
        std::size_t edges;
    } cases[] = {{{1, 2, 3}, true, 6},
                 {{0, 0, 9}, false, 4},
                 {{0.9f, 0.9f, 1.5f}, false, 4},
                 {{5, 0, 9}, false, 6},
                 {{0, 0, 0}, false, 0}};
    const auto cube = MakeTriangles(MakeCubeCorners());
    for (const auto& c : cases) {
        EXPECT_EQ(CLitSilhouette::ExtractFromDrawables({cube}, c.eye, c.parallel).m_edges.size(),
                  c.edges);
        // With a frame the cube stays as it is and the eye is given in world coordinates. A
        // direction must not be shifted by the frame's offset, but a position must, hence the two
        // functions. The counts stay the same even though this frame mirrors and stretches.
        const sglVec3f eye = c.parallel ? frame.VectorToGlobal(c.eye) : frame.PointToGlobal(c.eye);
        EXPECT_EQ(
            CLitSilhouette::ExtractFromDrawables({cube}, eye, c.parallel, &frame).m_edges.size(),
            c.edges);
    }
    EXPECT_TRUE(CLitSilhouette::ExtractFromDrawables({}, {0, 0, 1}, true).m_points.empty());
}

} // namespace
