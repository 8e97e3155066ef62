/*
 * Checks measurements between lines, planes and points on arcs, and the frames used to show them.
 * Nearly parallel or skew input gives a length, while input that meets gives an angle, so both
 * kinds of result are turned into one signed number for the tables. Directions are mostly given as
 * headings in the XY plane, which lets the expected angles be read off as differences of degrees.
 */
#include "engine/geometry/measure/LitMeasure.h"

#include <gtest/gtest.h>

namespace {

constexpr double DEGREE = std::numbers::pi / 180;

sglVec3f Heading(double degrees) {
    return {float(std::cos(degrees * DEGREE)), float(std::sin(degrees * DEGREE)), 0};
}

CLitFrame PlaneThrough(const sglVec3f& origin, const sglVec3f& normal) {
    CLitFrame plane;
    plane.SetFromOriginAndZAxis(origin, normal);
    return plane;
}

/// Angles in degrees, and negative.
double AsNumber(const LitSpanOrAngle& measure) {
    // The sign keeps a length of 60 from passing for an angle of 60 degrees.
    const auto* const span = std::get_if<LitSpan>(&measure);
    return span ? span->GetLength() : -std::get<LitAngle>(measure).GetValue() / DEGREE;
}

TEST(LitMeasure, LinesGiveTheirDistanceOrTheAngleThatHoldsThePoint) {
    // The first line is the X axis and the tolerance is 0.01. At half a degree lines still count
    // as parallel, and the length is taken from the second line's origin, here 10 or 0.2.
    // Otherwise the gap decides: 0.02 is a length, 0.005 an angle. Lines at 0 and 60 degrees form
    // sectors of 60 and 120 degrees, and the inside point picks one: heading 100 lies between 60
    // and 180, which gives 120.
    const struct {
        CLitAxis second;
        sglVec3f inside;
        double expected;
    } cases[] = {{{{3, 10, 0}, Heading(0)}, {}, 10},
                 {{{3, 10, 0}, Heading(0.5)}, {}, 10},
                 {{{3, 0.2f, 0}, Heading(0.5)}, {}, 0.2},
                 // These meet a metre away, in a plane that their rounded ends barely show.
                 {{{30, 30, 0.001f}, Heading(1.5)}, {30, 15, 0}, -1.5},
                 {{{30, 30, 0}, Heading(5)}, {30, 15, 0}, -5},
                 {{{30, 30, 2}, Heading(5)}, {}, 2},
                 {{{7, 0, 4}, Heading(90)}, {}, 4},
                 {{{0, 0, 0.02f}, Heading(60)}, {}, 0.02},
                 {{{0, 0, 0.005f}, Heading(60)}, Heading(30), -60},
                 {{{}, Heading(60)}, Heading(100), -120},
                 {{{}, Heading(60)}, Heading(200), -60},
                 {{{}, Heading(60)}, Heading(300), -120},
                 {{{}, Heading(-60)}, Heading(-30), -60}};
    for (const auto& [second, inside, expected] : cases) {
        const CLitAxis first({}, Heading(0));
        const LitSpanOrAngle measure =
            MeasureBetweenLines(first, second, LitSector::Find(first, second, inside), 0.01f);
        EXPECT_NEAR(AsNumber(measure), expected, 1e-4);
        if (const auto* const angle = std::get_if<LitAngle>(&measure)) {
            // In the angle's own frame the first arm is X and the sweep runs counterclockwise, so
            // a point inside has a polar angle between 0 and the value.
            const sglVec3f seen = angle->GetFrame().PointToLocal(inside);
            EXPECT_GT(std::atan2(seen.y, seen.x), 0);
            EXPECT_LT(std::atan2(seen.y, seen.x), angle->GetValue());
        }
    }
}

TEST(LitMeasure, PlanesGiveTheirGapOrTheAngleBetweenTheHalvesOfTheirOrigins) {
    // The first plane is y = 0 with its origin on the positive X side. The sign of a normal
    // doesn't matter, but the side of the common edge where an origin lies does: an origin at
    // heading 30 gives 30 degrees, and one at 210 in the same plane gives 150. An origin on the
    // edge itself picks no side, and the right angle is 90 either way.
    const struct {
        sglVec3f origin, normal;
        double expected;
    } cases[] = {{{9, 10, 4}, Heading(90), 10},
                 {{9, -10, 4}, Heading(-90), 10},
                 {{5, 10, 0}, Heading(90.5), 10},
                 {Heading(30) * 3 + sglVec3f{0, 0, 8}, Heading(120), -30},
                 {Heading(30) * 3, Heading(-60), -30},
                 {Heading(210) * 3, Heading(120), -150},
                 {{}, Heading(0), -90},
                 // The units may be large, and the point near the edge.
                 {Heading(210) * 9e-5f, Heading(120), -150}};
    for (const auto& [origin, normal, expected] : cases)
        EXPECT_NEAR(AsNumber(MeasureBetweenPlanes(PlaneThrough({5, 0, 0}, Heading(90)),
                                                  PlaneThrough(origin, normal))),
                    expected, 1e-3);
}

TEST(LitMeasure, AnArcRunsFromStartToEndThroughItsMiddlePoint) {
    const auto on = [](double degrees) { return Heading(degrees) * 10 + sglVec3f{3, 4, 5}; };
    // Points come as start, end, middle and a fourth. From 0 to 90 through 45 is 90 degrees, but
    // through 100 the arc must go the other way round, which is 270. When start and end coincide,
    // the fourth supplies the third distinct point that a circle needs.
    const struct {
        LitArcPoints points;
        double degrees;
    } cases[] = {{{on(0), on(90), on(45), {}}, 90},
                 {{on(0), on(90), on(225), {}}, 270},
                 {{on(0), on(90), on(100), {}}, 270},
                 {{on(0), on(180), on(300), {}}, 180},
                 {{on(0), on(0), on(45), on(200)}, 360}};
    for (const auto& [points, degrees] : cases) {
        const std::optional<LitMeasuredArc> arc = LitMeasuredArc::Fit(points);
        ASSERT_TRUE(arc);
        EXPECT_NEAR(arc->GetLength(), 10 * degrees * DEGREE, 1e-3);
        EXPECT_LT(arc->m_frame.PointToGlobal(arc->GetPoint(arc->m_fSweep)).distance(points[1]),
                  1e-3);
    }
    // Three points on a straight line determine no circle, so there is no arc.
    EXPECT_FALSE(LitMeasuredArc::Fit({{{1, 1, 1}, {3, 3, 3}, {2, 2, 2}, {}}}));
    // The units may be large.
    constexpr float TINY = 1e-4f;
    // The cross product of these chords is about 4e-9. A fixed limit such as 1e-6 would take the
    // points for a straight line.
    EXPECT_TRUE(
        LitMeasuredArc::Fit({Heading(0) * TINY, Heading(90) * TINY, Heading(45) * TINY, {}}));
}

TEST(LitMeasure, ALineStartsAtTheEndThatIsNearerToTheCursor) {
    for (const auto& [cursor, start] : {std::pair(4.0f, 0.0f), std::pair(6.0f, 10.0f)}) {
        CLitLine line;
        line.SetLength(10);
        // The ray looks straight down at x = 4 or x = 6 on a line from 0 to 10. For 6 the line is
        // turned round to start at 10, and its far end must then be at 0, so it still covers the
        // same stretch.
        OrientTowardCursor(line, {{cursor, 1, 5}, {0, 0, -1}});
        EXPECT_EQ(line.GetFrame().GetOrigin().x, start);
        EXPECT_EQ(line.GetFrame().PointToGlobal({10, 0, 0}).x, 10 - start);
    }
}

TEST(LitMeasure, ArmsThatSpanNoPlaneStillHaveAFrame) {
    // Opposite arms and a zero arm both have a zero cross product, which can't be normalized. Unit
    // scale shows that the frame got proper axes all the same.
    for (const LitAngle& angle : {LitAngle{{}, {0, 0, 2}, {0, 0, -1}}, LitAngle{{}, {}, {1, 0, 0}}})
        EXPECT_TRUE(angle.GetFrame().GetScale().equals({1, 1, 1}, 1e-6f));
}

} // namespace
