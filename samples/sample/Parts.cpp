/*
 * Models the motor's parts as triangle meshes, by extruding outlines along z and turning profiles
 * about z, then adding the pieces together. Outlines and profiles run counter-clockwise, which
 * Extrude and Lathe expect. Many dimensions are shared between functions without a common
 * constant: a bore in one repeats a shaft's radius in another, and heights continue from part to
 * part. Whoever changes one size has to look for its counterpart. Bolt circles and gears come from
 * the header's constants, which keeps holes in neighbouring parts in line.
 */
#include "samples/sample/Parts.h"

#include <cmath>
#include <numbers>

namespace {

// A multiple of three, so that the carrier's three arms come out alike, 32 corners apart. At
// radius 60 the flat sides stray about 0.03 mm from the true circle.
constexpr int FINE = 96;

float Degrees(float degrees) { return degrees * PI / 180; }

/// A ring with broken edges.
Mesh MakeRing(float inner, float outer, float bottom, float top, float edge = 0.5f) {
    // Edge has to stay below half the ring's width and height, or the corners meet or cross. A
    // ring 1 mm wide can't take the default of 0.5.
    return Lathe({{inner + edge, bottom},
                  {outer - edge, bottom},
                  {outer, bottom + edge},
                  {outer, top - edge},
                  {outer - edge, top},
                  {inner + edge, top},
                  {inner, top - edge},
                  {inner, bottom + edge}},
                 FINE);
}

std::vector<Outline> Join(std::vector<Outline> holes, const std::vector<Outline>& others) {
    holes.insert(holes.end(), others.begin(), others.end());
    return holes;
}

// Corners lie farther out than flats, by 2/√3: a hexagon 6 across flats needs a circle of radius
// 3.46.
Outline MakeHexagon(float acrossFlats) { return MakeCircle(acrossFlats / std::sqrt(3.0f), 6); }

constexpr float BALL = 3.2f;
// Midway between the bearing's bore and its outside, (10 + 21) / 2.
constexpr float BALL_CIRCLE = 15.5f;
constexpr float BEARING_WIDTH = 12;

/// The groove in which the balls run, from one height to another.
std::vector<Point> MakeGroove(float side, bool upwards) {
    // Eleven points from -58 to 58 degrees. With side 1 the groove is deepest at 15.5 + 3.25 =
    // 18.75, while the balls reach 18.7: the extra 0.05 keeps the surfaces apart.
    constexpr int steps = 10;
    constexpr float reach = 58;
    std::vector<Point> groove;
    for (int i = 0; i <= steps; ++i) {
        // Upwards, i = 0 gives -58 degrees and a height of 3.24, i = 10 gives 58 degrees and 8.76.
        // Downwards swaps the two, as a profile's inner side needs.
        const float angle = Degrees((upwards ? 1 : -1) * reach * (2 * float(i) / steps - 1));
        groove.push_back({BALL_CIRCLE + side * (BALL + 0.05f) * std::cos(angle),
                          BEARING_WIDTH / 2 + (BALL + 0.05f) * std::sin(angle)});
    }
    return groove;
}

} // namespace

std::vector<Outline> MakeHoles(int count, float circle, float radius, float angle) {
    std::vector<Outline> holes;
    for (int i = 0; i < count; ++i) {
        // The angle is in radians. A count of 0 never gets here and yields an empty list.
        const float at = angle + 2 * PI * float(i) / float(count);
        holes.push_back(MakeCircle(radius, 24, {circle * std::cos(at), circle * std::sin(at)}));
    }
    return holes;
}

Mesh MakeScrew(float diameter, float length) {
    const float radius = diameter / 2;
    // A diameter of 5 gives a head of radius 4.25 and height 5, with a socket 4 across flats that
    // goes down to 2.25.
    const float head = 1.7f * radius;
    const float floor = 0.45f * diameter;
    Mesh screw = Extrude(MakeCircle(head, 32), {MakeHexagon(0.8f * diameter)}, floor, diameter);
    // The solid floor under the socket, which has no hole of its own.
    screw.Add(Lathe({{0, 0}, {head, 0}, {head, floor}, {0, floor}}, 32));
    // Threads are drawn as grooves.
    const float pitch = 0.32f * radius + 0.2f;
    // At least 2 mm below the head stay out of the thread's length. With diameter 5, a length of
    // 10 gives 8 and a length of 30 gives 17. std::min keeps short screws from having their thread
    // run into the head.
    const float threadLength = std::min(length - 2, 2.2f * diameter + 6);
    std::vector<Point> shank{{0, -length}, {0.7f * radius, -length}};
    // Each pass adds a crest half a pitch below z and a root at z, so the heights keep rising and
    // the profile doesn't fold back.
    for (float z = -length + pitch; z < -length + threadLength; z += pitch) {
        shank.push_back({radius, z - pitch / 2});
        shank.push_back({0.84f * radius, z});
    }
    // A last crest ends the thread at full radius. When the thread's length is length - 2, it lies
    // below the head as long as the pitch is under 4.
    shank.push_back({radius, -length + threadLength + pitch / 2});
    shank.push_back({radius, 0});
    shank.push_back({0, 0});
    return screw.Add(Lathe(shank, 24));
}

Mesh MakeBearingOuterRing() {
    std::vector<Point> profile{{17.3f, 0},
                               {20.4f, 0},
                               {21, 0.6f},
                               {21, BEARING_WIDTH - 0.6f},
                               {20.4f, BEARING_WIDTH},
                               {17.3f, BEARING_WIDTH}};
    // The groove closes the profile on its inner side, which is walked from top to bottom; hence
    // downwards.
    for (const Point& point : MakeGroove(1, false))
        profile.push_back(point);
    return Lathe(profile, FINE);
}

Mesh MakeBearingInnerRing() {
    std::vector<Point> profile{{10.6f, 0}, {13.7f, 0}};
    // Here the groove is on the outer side, walked upwards, and is followed by the top and the
    // bore.
    std::vector<Point> groove = MakeGroove(-1, true);
    profile.insert(profile.end(), groove.begin(), groove.end());
    for (const Point& point : {Point{13.7f, BEARING_WIDTH}, Point{10.6f, BEARING_WIDTH},
                               Point{10, BEARING_WIDTH - 0.6f}, Point{10, 0.6f}})
        profile.push_back(point);
    return Lathe(profile, FINE);
}

Mesh MakeBearingBalls() {
    constexpr int count = 9;
    // A thin ring through the balls' centres. Its width of 1 demands the small edge.
    Mesh balls = MakeRing(BALL_CIRCLE - 0.5f, BALL_CIRCLE + 0.5f, BEARING_WIDTH / 2 - 2,
                          BEARING_WIDTH / 2 + 2, 0.1f);
    const Mesh ball = MakeBall(BALL, 20);
    // Each ball is first moved out to the circle, then turned about the axis; in the other order
    // they would all land in one place. Neighbours are 10.6 apart, and a ball measures 6.4.
    for (int i = 0; i < count; ++i)
        balls.Add(ball, TurnBy(2 * PI * float(i) / count) *
                            sglMatrixf::translation({BALL_CIRCLE, 0, BEARING_WIDTH / 2}));
    return balls;
}

Mesh MakeSealRing(float radius) {
    std::vector<Point> section;
    for (const Point& point : MakeCircle(0.9f, 16, {radius, 0}))
        section.push_back(point);
    return Lathe(section, FINE);
}

Mesh MakeMotorHousing() {
    // Cooling ribs, and between them four lugs for the tie bolts.
    constexpr int ribs = 44;
    Outline outline;
    for (int i = 0; i < ribs; ++i) {
        const float angle = 2 * PI * float(i) / ribs;
        // Ribs 5 and 6 of each group of eleven, so 5, 6, 16, 17 and so on. The groove between them
        // is filled up to the outer radius.
        const bool isLug = i % 11 >= 5 && i % 11 <= 6;
        const float step = 2 * PI / ribs;
        // A tie bolt's hole spans radii 51.4 to 56.6 and would break through a groove whose foot
        // is at 49.
        const float foot = isLug ? 58.5f : 49;
        for (const auto& [part, radius] : {std::pair{0.05f, foot}, std::pair{0.45f, foot},
                                           std::pair{0.52f, 58.5f}, std::pair{0.98f, 58.5f}})
            outline.push_back(
                {radius * std::cos(angle + part * step), radius * std::sin(angle + part * step)});
    }
    // The lug's middle is where rib 6 begins, six steps round. Four holes are 11 steps apart and
    // so meet the other lugs, too; this needs ribs to stay a multiple of four.
    const float lug = 2 * PI * 6 / ribs;
    return Extrude(outline,
                   Join({MakeCircle(45.5f, FINE)}, MakeHoles(4, TIE_BOLT_CIRCLE, 2.6f, lug)), -118,
                   -22);
}

Mesh MakeStatorCore() {
    constexpr int poles = 6;
    // Bore and winding slots form a single hole, walked once round through the six poles.
    Outline hole;
    for (int pole = 0; pole < poles; ++pole) {
        const float center = 2 * PI * float(pole) / poles;
        const auto add = [&hole](float radius, float angle) {
            hole.push_back({radius * std::cos(angle), radius * std::sin(angle)});
        };
        // The pole's face, 34 degrees wide. Its radius of 28.2 leaves 0.6 of air around the
        // rotor's 27.6.
        for (int i = -4; i <= 4; ++i)
            add(28.2f, center + Degrees(17) * float(i) / 4);
        // The angle steps back from 17 to 12 and 10 degrees, which undercuts the pole's shoe. The
        // slot then widens to 50 degrees and returns to 43, where the next pole's face begins: 60
        // - 17.
        add(30, center + Degrees(17));
        add(30.5f, center + Degrees(12));
        for (int i = 0; i <= 4; ++i)
            add(41.5f, center + Degrees(10 + 40 * float(i) / 4));
        add(30.5f, center + Degrees(48));
        add(30, center + Degrees(43));
    }
    return Extrude(MakeCircle(45.4f, FINE), {hole}, -100, -45);
}

Mesh MakeCoil() {
    // A few layers of wire around the pole.
    Mesh coil;
    for (int layer = 0; layer < 4; ++layer)
        for (int row = 0; row < 2; ++row) {
            // Layers and rows are 2.4 apart and the wire is 2.5 thick, so turns touch without
            // gaps.
            const float radius = 32.2f + 2.4f * float(layer);
            const float gap = 2.4f * float(row);
            std::vector<sglVec3f> path;
            // The corner radius grows with the gap, which keeps the outer row parallel to the
            // inner one. The loop stands upright at x = radius, centred on -72.5, the middle of
            // the stator core.
            for (const Point& point : MakeRectangle(16.5f + 2 * gap, 62 + 2 * gap, 4 + gap))
                path.push_back({radius, point.x, point.y - 72.5f});
            coil.Add(Sweep(path, 1.25f, 10));
        }
    return coil;
}

Mesh MakeMotorShaft() {
    // Starting and ending on radius 0 makes the turned body solid. The steps fit other parts: 6
    // the fan and the sun gear, 10 the bearings, 12 the rotor core.
    return Lathe({{0, -142},
                  {5.4f, -142},
                  {6, -141.4f},
                  {6, -118},
                  {10, -118},
                  {10, -101},
                  {12, -101},
                  {12, -24},
                  {10, -24},
                  {10, -7},
                  {6, -7},
                  {6, 20.4f},
                  {5.4f, 21},
                  {0, 21}},
                 FINE);
}

Mesh MakeRotorCore() {
    return Extrude(MakeCircle(27.6f, FINE), Join({MakeCircle(12, FINE)}, MakeHoles(8, 20, 3)), -100,
                   -45);
}

Mesh MakeFan() {
    constexpr int blades = 9;
    Mesh fan = MakeRing(6, 13, -140, -129);
    // The disc overlaps the hub in radius, and the blades reach 0.5 into the disc, so the fan
    // looks like one piece.
    fan.Add(MakeRing(12, 43, -130.5f, -129, 0.2f));
    Outline blade;
    constexpr int steps = 8;
    // Side 0 runs outwards along one face of the blade, side 1 back inwards along the other, which
    // closes the outline counter-clockwise.
    for (int side = 0; side < 2; ++side)
        for (int i = 0; i <= steps; ++i) {
            const float part = float(side ? steps - i : i) / steps;
            const float radius = 12.5f + 30 * part;
            // Dividing by the radius turns a thickness of 1.2 mm into an angle: 0.096 at the root,
            // 0.028 at the tip. The squared term sweeps the blade by 0.7 radians.
            const float angle = 0.7f * part * part + (side ? 1.2f : 0) / radius;
            blade.push_back({radius * std::cos(angle), radius * std::sin(angle)});
        }
    const Mesh one = Extrude(blade, {}, -139, -130);
    for (int i = 0; i < blades; ++i)
        fan.Add(one, TurnBy(2 * PI * float(i) / blades));
    return fan;
}

Mesh MakeFanCover() {
    std::vector<Outline> inlets;
    for (int ring = 0; ring < 4; ++ring)
        for (int i = 0; i < 6; ++i) {
            // Slots start at 17, 25, 33 and 41 and are 4 wide. They cover 48 of each 60 degrees,
            // which leaves spokes of 12.
            const float radius = 17 + 8 * float(ring);
            inlets.push_back(MakeSector(radius, radius + 4, Degrees(60 * float(i) + 6),
                                        Degrees(60 * float(i) + 54), 12));
        }
    Mesh cover = Extrude(MakeCircle(58.5f, FINE), inlets, -153.5f, -152);
    return cover.Add(Lathe({{57, -152},
                            {60, -150},
                            {60, -120},
                            {59, -120},
                            {59, -149.6f},
                            {56.6f, -151.2f},
                            {56.6f, -152}},
                           FINE));
}

Mesh MakeEndShield() {
    // The same angle as in MakeMotorHousing, with its 44 ribs repeated here; the tie bolts fit
    // only while both agree.
    const float lug = 2 * PI * 6 / 44;
    Mesh shield =
        Extrude(MakeCircle(58.5f, FINE),
                Join({MakeCircle(11, 48)}, MakeHoles(4, TIE_BOLT_CIRCLE, 2.6f, lug)), -126, -118);
    return shield.Add(
        Lathe({{21, -118}, {45.4f, -118}, {45.4f, -114}, {26, -114}, {25, -105.5f}, {21, -105.5f}},
              FINE));
}

Mesh MakeTerminalBox() {
    Mesh box = Extrude(MakeRectangle(46, 38, 5), {MakeRectangle(40, 32, 3)}, 2, 20);
    return box.Add(Extrude(MakeRectangle(46, 38, 5), {}, 0, 2));
}

Mesh MakeTerminalBoard() {
    Mesh board = Extrude(MakeRectangle(34, 24, 2), {}, 2, 8);
    for (const float x : {-5.5f, 5.5f})
        board.Add(Extrude(MakeRectangle(1.2f, 10, 0.5f, {x, -6.5f}), {}, 8, 13));
    return board;
}

Mesh MakeTerminals() {
    Mesh stud = Lathe({{0, 8}, {1.8f, 8}, {1.8f, 16.5f}, {1.3f, 17}, {0, 17}}, 24);
    stud.Add(MakeRing(1.8f, 4.2f, 9, 9.8f, 0.2f));
    stud.Add(Extrude(MakeHexagon(6), {}, 9.8f, 12.6f));
    Mesh terminals = Extrude(MakeRectangle(31, 7, 3, {0, 6}), {}, 8, 9);
    for (const float x : {-11.0f, 0.0f, 11.0f}) {
        terminals.Add(stud, sglMatrixf::translation({x, 6, 0}));
        // One millimetre lower than the other row, whose washers lie on the bridge between 8 and
        // 9. Here they rest on the board itself, at 8.
        terminals.Add(stud, sglMatrixf::translation({x, -6, -1}));
    }
    return terminals;
}

Mesh MakeTerminalLid() {
    return Extrude(MakeRectangle(47, 39, 5.5f), MakeHoles(2, 20.5f, 1.6f), 0, 3);
}

Mesh MakeCableGland() {
    Mesh gland = Extrude(MakeHexagon(15), {MakeCircle(4, 32)}, 0, 5);
    gland.Add(MakeRing(4, 6.8f, 5, 11, 0.8f));
    return gland.Add(MakeRing(0.1f, 3.9f, -4, 26, 0.1f));
}

Mesh MakeRatingPlate() {
    return Extrude(MakeRectangle(44, 20, 2),
                   {MakeCircle(1, 16, {-19, 0}), MakeCircle(1, 16, {19, 0})}, 0, 0.8f);
}

Mesh MakeSunGear() { return Extrude(SUN.MakeOutline(), {MakeCircle(6, 48)}, 1, 19); }

Mesh MakePlanetGear() { return Extrude(PLANET.MakeOutline(), {MakeCircle(7, 48)}, 1, 19); }

// Fits between the planet's bore of 7 and the pin's radius of 5.
Mesh MakePlanetBush() { return MakeRing(5, 7, 0.5f, 19.5f, 0.3f); }

Mesh MakePlanetPin() {
    // Long enough to pass through the carrier's plate, from -6 to -1, and its front, from 20.5 to
    // 26.
    return Lathe({{0, -6}, {4.4f, -6}, {5, -5.4f}, {5, 26.4f}, {4.4f, 27}, {0, 27}}, 48);
}

/// Three arms, one for each planet, so that the teeth can be seen between them.
static Outline MakeCarrierOutline() {
    Outline outline;
    for (int i = 0; i < FINE; ++i) {
        const float angle = 2 * PI * float(i) / FINE;
        // The radius is 36.5 at 0, 120 and 240 degrees, where the pins go, 20 midway between, and
        // about 26.3 at 30 degrees. The base of the power can't be negative, for which pow would
        // return NaN.
        const float radius = 20 + 16.5f * std::pow((1 + std::cos(3 * angle)) / 2, 1.4f);
        outline.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
    return outline;
}

Mesh MakeCarrier() {
    Mesh carrier = Extrude(MakeCarrierOutline(), MakeHoles(3, PLANET_ORBIT, 5), 20.5f, 26);
    return carrier.Add(Lathe({{0, 26},
                              {14, 26},
                              {14, 31.5f},
                              {10, 31.5f},
                              {10, 59},
                              {9.5f, 59.5f},
                              {9.5f, 96},
                              {8.7f, 97},
                              {0, 97}},
                             FINE));
}

Mesh MakeCarrierPlate() {
    return Extrude(MakeCarrierOutline(),
                   Join({MakeCircle(16, FINE)}, MakeHoles(3, PLANET_ORBIT, 5)), -6, -1);
}

// The corner radius stays just under half the width; at 3 the short sides would vanish.
Mesh MakeKey() { return Extrude(MakeRectangle(26, 6, 2.95f), {}, 0, 6); }

Mesh MakeRingGear() {
    // The teeth are cut as a hole. Turning them by this angle lets them mesh with planets that
    // stand where the carrier's pins are.
    const Outline teeth = Turned(RING.MakeOutline(true), GetRingAngle(SUN, PLANET, RING));
    return Extrude(MakeCircle(60, FINE), Join({teeth}, MakeHoles(HOUSING_BOLTS, BOLT_CIRCLE, 2.7f)),
                   0, 20);
}

Mesh MakeMotorSideHousing() {
    Mesh housing =
        Extrude(MakeCircle(60, FINE),
                Join({MakeCircle(46, FINE)}, MakeHoles(HOUSING_BOLTS, BOLT_CIRCLE, 2.5f)), -10, 0);
    return housing.Add(Lathe({{11, -22},
                              {58.5f, -22},
                              {60, -20.5f},
                              {60, -10},
                              {46, -10},
                              {30, -10},
                              {27, -7.5f},
                              {21, -7.5f},
                              {21, -20},
                              {11, -20}},
                             FINE));
}

Mesh MakeOutputHousing() {
    const std::vector<Outline> bolts = MakeHoles(HOUSING_BOLTS, BOLT_CIRCLE, 2.7f);
    Mesh housing = Extrude(MakeCircle(60, FINE), Join({MakeCircle(43, FINE)}, bolts), 20, 38);
    // Windows through which the gears are seen.
    std::vector<Outline> holes{MakeCircle(27, FINE)};
    // Windows span 7 to 53 degrees of each sixth, which leaves webs in line with the bolts at 0,
    // 60 and so on. The cover's screws at 30 degrees lie outside them, since the windows end at
    // radius 42.
    for (int i = 0; i < HOUSING_BOLTS; ++i)
        holes.push_back(
            MakeSector(30.5f, 42, Degrees(60 * float(i) + 7), Degrees(60 * float(i) + 53), 14));
    holes = Join(Join(holes, bolts), MakeHoles(3, COVER_SCREW_CIRCLE, 1.4f, Degrees(30)));
    housing.Add(Extrude(MakeCircle(60, FINE), holes, 38, 44));
    return housing.Add(Lathe({{21, 32}, {27, 32}, {27, 64}, {26, 65}, {21, 65}}, FINE));
}

Mesh MakeClearCover() {
    // Leaves 0.5 to the housing's face at 44 and 0.3 around its boss, and ends inside the bolt
    // holes, which begin at 51.3. The screw holes use the housing's circle and angle.
    return Extrude(
        MakeCircle(49, FINE),
        Join({MakeCircle(27.3f, FINE)}, MakeHoles(3, COVER_SCREW_CIRCLE, 1.6f, Degrees(30))), 44.5f,
        47.3f);
}

Mesh MakeShaftSeal() {
    // The lip's tip, at 9.6, stays 0.1 off the shaft's radius of 9.5.
    return Lathe({{12, 59},
                  {21, 59},
                  {21, 65},
                  {19, 65},
                  {19, 60.5f},
                  {12.5f, 60.5f},
                  {10.2f, 64},
                  {9.6f, 63},
                  {11, 60}},
                 FINE);
}
