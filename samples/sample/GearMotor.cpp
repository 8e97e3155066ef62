/*
 * Puts a planetary gear motor together as a tree of groups in the document and hands back
 * references to the groups and parts that are needed later. One builder does the work, first the
 * motor, then the gearbox: each step hangs its parts into the tree and notes those to be found
 * again in the struct it returns. On the way it collects fasteners, bearings and seals, which
 * become named selections once both halves exist. The machine is laid out with its axis along z,
 * and one matrix at the top turns that to the world's x axis. At the end the scene takes in the
 * finished tree.
 */
#include "samples/sample/GearMotor.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "samples/sample/Parts.h"
#include "samples/sample/Workshop.h"

#include <numbers>

namespace {

constexpr Finish PAINT{0.10f, 0.30f, 0.52f, 0.4f};
constexpr Finish ALUMINIUM{0.72f, 0.74f, 0.77f, 0.5f};
constexpr Finish STEEL{0.56f, 0.58f, 0.62f, 0.9f};
constexpr Finish HARDENED{0.42f, 0.45f, 0.50f, 0.9f};
constexpr Finish BLACK_STEEL{0.16f, 0.17f, 0.19f, 0.6f};
constexpr Finish SHEETS{0.33f, 0.34f, 0.37f, 0.2f};
constexpr Finish BRONZE{0.76f, 0.53f, 0.25f, 0.8f};
constexpr Finish COPPER{0.80f, 0.40f, 0.20f, 0.7f};
constexpr Finish RUBBER{0.07f, 0.07f, 0.08f, 0.1f};
constexpr Finish PLASTIC{0.20f, 0.22f, 0.24f, 0.3f};
constexpr Finish CERAMIC{0.88f, 0.86f, 0.80f, 0.2f};
constexpr Finish ORANGE{0.93f, 0.45f, 0.10f, 0.4f};
// The only finish with a fifth value; the others leave it to the default of Finish.
constexpr Finish CLEAR{0.70f, 0.86f, 0.95f, 1.0f, 0.28f};

sglMatrixf Up(float z) { return sglMatrixf::translation({0, 0, z}); }

/// On a circle about the axis, turned along with it.
sglMatrixf Around(float angle, float radius, float z) {
    // The right matrix works first: the part is moved out along x, then swung about z, so its own
    // x axis points away from the machine's. Around(PI, 20.5f, 23) ends at x -20.5 and z 23 with
    // the part's x axis turned to minus x.
    return TurnBy(angle) * sglMatrixf::translation({radius, 0, z});
}

/// With the local z axis pointing away from the machine's, at a height of the machine and an angle.
sglMatrixf Outwards(float angle, float radius, float z) {
    // The columns tell where the part's axes go: x along the machine's axis, y stays, z to minus
    // x. At minus radius this already points outwards, and the added PI brings the part from there
    // to the angle asked for. With angle 0 and radius 6.2 the origin goes from x -6.2 to x 6.2,
    // and the part's z axis from minus x to plus x.
    sglMatrixf upright;
    upright.setColumn(0, {0, 0, 1});
    upright.setColumn(1, {0, 1, 0});
    upright.setColumn(2, {-1, 0, 0});
    return TurnBy(angle + PI) * sglMatrixf::translation({-radius, 0, z}) * upright;
}

// Loops count from 0 and names from 1: number 0 of "Coil" becomes "Coil 1". The name is filled in
// before the number, so it must not hold a place marker such as %1 itself.
QString Numbered(const char* name, int number) {
    return QStringLiteral("%1 %2").arg(QLatin1String(name)).arg(number + 1);
}

// Good for one machine: the bearing shapes, the lists and m_motor fill up during Build and are
// never cleared. The three lists hold bare pointers, but whatever they point to is also held by a
// reference in m_motor.
class Builder {
public:
    explicit Builder(CLitVornic& core) : m_workshop(core) {}

    GearMotor Build(CLitAssyGroup& root) {
        // Sends the machine's x to the world's y, its y to z and its z to x. That is a turn
        // without mirroring, so screws and faces keep their sense.
        sglMatrixf lying;
        lying.setColumn(0, {0, 1, 0});
        lying.setColumn(1, {0, 0, 1});
        lying.setColumn(2, {1, 0, 0});
        const auto machine =
            m_workshop.AddGroup(root, QStringLiteral("Planetary gear motor"), lying);
        AddMotor(*m_workshop.AddGroup(*machine, QStringLiteral("Motor")));
        m_motor.m_gearbox = m_workshop.AddGroup(*machine, QStringLiteral("Gearbox"));
        AddGearbox(*m_motor.m_gearbox);
        // The lists are complete only now: AddMotor brings the tie bolts, lid screws and rear
        // bearing, AddGearbox all the rest, including every seal.
        m_workshop.AddSelection(QStringLiteral("Fasteners"), m_fasteners);
        m_workshop.AddSelection(QStringLiteral("Bearings"), m_bearings);
        m_workshop.AddSelection(QStringLiteral("Seals"), m_seals);
        return m_motor;
    }

private:
    using Node = GearMotor::Node;

    /// With a single part of its shape.
    Node Add(CLitAssyGroup& parent, const char* name, const Mesh& mesh, const Finish& finish,
             const Article& article, const sglMatrixf& place = sglIdentity<float>) {
        // Makes a new shape on each call. What occurs several times, such as coils and screws,
        // calls MakeShape once and AddPart for each place instead.
        const Workshop::Shape shape = m_workshop.MakeShape(name, mesh, finish, article);
        return m_workshop.AddPart(parent, QLatin1String(name), shape, place);
    }

    /// Answers the group; its balls run with the shaft.
    Node AddBearing(CLitAssyGroup& parent, const QString& name, float z, std::vector<Node>& balls) {
        static const Article article{QStringLiteral("DIN 625-6004"),
                                     QStringLiteral("Bearing steel 100Cr6")};
        // The first bearing makes the three shapes and the later ones share them. The outer ring's
        // geometry answers for all three, so they have to be made together.
        if (!m_outerRing.m_geometry) {
            m_outerRing =
                m_workshop.MakeShape("Bearing outer ring", MakeBearingOuterRing(), STEEL, article);
            m_innerRing =
                m_workshop.MakeShape("Bearing inner ring", MakeBearingInnerRing(), STEEL, article);
            m_balls = m_workshop.MakeShape("Bearing balls", MakeBearingBalls(), BRONZE, article);
        }
        const auto bearing = m_workshop.AddGroup(parent, name, Up(z));
        m_workshop.AddPart(*bearing, QStringLiteral("Outer ring"), m_outerRing);
        m_workshop.AddPart(*bearing, QStringLiteral("Inner ring"), m_innerRing);
        // The caller chooses the list by the shaft the bearing runs with, not by the group it
        // hangs in.
        balls.push_back(m_workshop.AddPart(*bearing, QStringLiteral("Balls and cage"), m_balls));
        m_bearings.push_back(bearing.get());
        return bearing;
    }

    // The number in a name comes from the length of the caller's list, so an empty list starts at
    // 1 and a list handed in again would go on counting. Each screw is noted twice, in the list of
    // its kind and in m_fasteners for the selection.
    void AddScrews(CLitAssyGroup& parent, const char* name, const Workshop::Shape& shape,
                   const std::vector<sglMatrixf>& places, std::vector<Node>& screws) {
        for (const sglMatrixf& place : places) {
            screws.push_back(
                m_workshop.AddPart(parent, Numbered(name, int(screws.size())), shape, place));
            m_fasteners.push_back(screws.back().get());
        }
    }

    void AddMotor(CLitAssyGroup& motor);
    void AddTerminalBox(CLitAssyGroup& motor);
    void AddGearbox(CLitAssyGroup& gearbox);
    void AddOutputSide(CLitAssyGroup& gearbox);
    void AddPlanetStage(CLitAssyGroup& gearbox);

    Workshop m_workshop;
    Workshop::Shape m_outerRing;
    Workshop::Shape m_innerRing;
    Workshop::Shape m_balls;
    GearMotor m_motor;
    std::vector<CLitKAssyGroup*> m_fasteners;
    std::vector<CLitKAssyGroup*> m_bearings;
    std::vector<CLitKAssyGroup*> m_seals;
};

void Builder::AddMotor(CLitAssyGroup& motor) {
    const auto stator = m_workshop.AddGroup(motor, QStringLiteral("Stator"));
    m_motor.m_housing = Add(*stator, "Motor housing", MakeMotorHousing(), PAINT,
                            {"PG60-101", "Aluminium EN AW-6060"});
    m_motor.m_statorCore = Add(*stator, "Stator core", MakeStatorCore(), SHEETS,
                               {"PG60-102", "Electrical steel M330-50A"});
    // One shape for six parts, 60 degrees apart: Coil 1 lies at 0 degrees, Coil 4 at 180.
    const Workshop::Shape coil =
        m_workshop.MakeShape("Coil", MakeCoil(), COPPER, {"PG60-103", "Enamelled copper wire"});
    for (int i = 0; i < 6; ++i)
        m_motor.m_coils.push_back(
            m_workshop.AddPart(*stator, Numbered("Coil", i), coil, TurnBy(PI / 3 * float(i))));
    // Opposite the terminal box: minus a quarter turn puts the plate at y -58.5, while the box
    // sits at y 58.5.
    m_motor.m_plate = Add(*stator, "Rating plate", MakeRatingPlate(), ALUMINIUM,
                          {"PG60-104", "Aluminium, printed"}, Outwards(-PI / 2, 58.5f, -70));

    // Shaft, rotor core and sun gear share this group, so moving m_rotor takes all three along.
    // The fan hangs beside it, directly under the motor.
    const auto rotor = m_workshop.AddGroup(motor, QStringLiteral("Rotor"));
    m_motor.m_rotor = rotor;
    Add(*rotor, "Motor shaft", MakeMotorShaft(), STEEL, {"PG60-111", "Steel C45E"});
    m_motor.m_rotorCore = Add(*rotor, "Rotor core", MakeRotorCore(), SHEETS,
                              {"PG60-112", "Electrical steel M330-50A"});
    m_motor.m_sunGear = Add(*rotor, "Sun gear z18", MakeSunGear(), HARDENED,
                            {"PG60-113", "Case-hardened steel 16MnCr5"});
    // It comes off before the end shield, which comes off before the rotor.
    m_motor.m_fan = Add(motor, "Fan", MakeFan(), ORANGE, {"PG60-114", "Polyamide PA6-GF30"});

    // These balls come first in m_motorBalls. AddGearbox adds those of the front bearing, which
    // hangs in the gearbox but runs with the same shaft.
    m_motor.m_rearBearing =
        AddBearing(motor, QStringLiteral("Rear bearing"), -118, m_motor.m_motorBalls);
    m_motor.m_endShield = Add(motor, "End shield", MakeEndShield(), ALUMINIUM,
                              {"PG60-121", "Cast aluminium EN AC-44300"});
    m_motor.m_fanCover =
        Add(motor, "Fan cover", MakeFanCover(), PLASTIC, {"PG60-122", "Sheet steel DC01"});
    const Workshop::Shape bolt = m_workshop.MakeShape("Screw M5x25", MakeScrew(5, 25), BLACK_STEEL,
                                                      {"ISO 4762-M5x25", "Steel 8.8"});
    // Half a turn about the x axis, so that the screws point the other way. Both y and z change
    // sign, because reversing z alone would mirror the screw.
    sglMatrixf backwards;
    backwards.setColumn(1, {0, -1, 0});
    backwards.setColumn(2, {0, 0, -1});
    std::vector<sglMatrixf> places;
    // Steps of 11 out of 44 are quarter turns, and the first screw stands at 6 out of 44: about
    // 49, 139, 229 and 319 degrees.
    for (int i = 0; i < 4; ++i)
        places.push_back(Around(2 * PI * (6 + 11 * float(i)) / 44, TIE_BOLT_CIRCLE, -126) *
                         backwards);
    AddScrews(motor, "End shield screw", bolt, places, m_motor.m_tieBolts);
    AddTerminalBox(motor);
}

// Everything below is placed in the axes of the box, where z points away from the motor and x runs
// along the motor's axis. The 20 of the lid is therefore a distance outwards, not a height of the
// machine.
void Builder::AddTerminalBox(CLitAssyGroup& motor) {
    const auto box =
        m_workshop.AddGroup(motor, QStringLiteral("Terminal box"), Outwards(PI / 2, 58.5f, -72));
    m_motor.m_terminalBox = box;
    Add(*box, "Terminal housing", MakeTerminalBox(), PAINT, {"PG60-131", "Polycarbonate"});
    Add(*box, "Terminal board", MakeTerminalBoard(), CERAMIC, {"DIN 46294-K1M4", "Steatite"});
    Add(*box, "Terminals", MakeTerminals(), BRONZE, {"PG60-133", "Brass CW614N"});
    m_motor.m_terminalLid = Add(*box, "Terminal lid", MakeTerminalLid(), PLASTIC,
                                {"PG60-132", "Polycarbonate"}, Up(20));
    // Tips the gland over so that its z axis points to minus y of the box. Its y axis goes to z,
    // which keeps this a turn rather than a mirroring.
    sglMatrixf sideways;
    sideways.setColumn(0, {1, 0, 0});
    sideways.setColumn(1, {0, 0, 1});
    sideways.setColumn(2, {0, -1, 0});
    m_motor.m_cableGland =
        Add(*box, "Cable gland", MakeCableGland(), RUBBER, {"EN 62444-M16", "Polyamide PA6"},
            sglMatrixf::translation({0, -19, 10}) * sideways);
    const Workshop::Shape screw = m_workshop.MakeShape("Screw M3x10", MakeScrew(3, 10), STEEL,
                                                       {"ISO 4762-M3x10", "Stainless steel A2"});
    // The angles 0 and PI put the screws at x 20.5 and -20.5 of the box, in a row along the motor.
    AddScrews(*box, "Lid screw", screw, {Around(0, 20.5f, 23), Around(PI, 20.5f, 23)},
              m_motor.m_lidScrews);
}

void Builder::AddGearbox(CLitAssyGroup& gearbox) {
    const auto motorSide = m_workshop.AddGroup(gearbox, QStringLiteral("Motor side"));
    m_motor.m_motorSide = motorSide;
    Add(*motorSide, "Housing half, motor side", MakeMotorSideHousing(), ALUMINIUM,
        {"PG60-201", "Cast aluminium EN AC-44300"});
    m_motor.m_frontBearing =
        AddBearing(*motorSide, QStringLiteral("Front bearing"), -20, m_motor.m_motorBalls);
    // One shape for two rings: on the motor side at height 0, on the output side at height 20.
    const Workshop::Shape seal = m_workshop.MakeShape("O-ring 96x1.8", MakeSealRing(48.5f), RUBBER,
                                                      {"ISO 3601-96x1.8", "Rubber NBR 70"});
    m_motor.m_motorSeal =
        m_workshop.AddPart(*motorSide, QStringLiteral("O-ring, motor side"), seal, Up(0));

    m_motor.m_ringGear = Add(gearbox, "Ring gear z54", MakeRingGear(), HARDENED,
                             {"PG60-202", "Heat-treated steel 42CrMo4"});
    AddPlanetStage(gearbox);
    // Has to run before the next line, since it sets the m_outputSide under which the second
    // O-ring is hung. It also adds the shaft seal, which so comes first in m_seals.
    AddOutputSide(gearbox);
    m_motor.m_outputSeal = m_workshop.AddPart(*m_motor.m_outputSide,
                                              QStringLiteral("O-ring, output side"), seal, Up(20));
    m_seals.push_back(m_motor.m_motorSeal.get());
    m_seals.push_back(m_motor.m_outputSeal.get());

    const Workshop::Shape bolt = m_workshop.MakeShape("Screw M5x50", MakeScrew(5, 50), BLACK_STEEL,
                                                      {"ISO 4762-M5x50", "Steel 8.8"});
    std::vector<sglMatrixf> places;
    for (int i = 0; i < HOUSING_BOLTS; ++i)
        places.push_back(Around(2 * PI * float(i) / HOUSING_BOLTS, BOLT_CIRCLE, 44));
    AddScrews(gearbox, "Housing screw", bolt, places, m_motor.m_housingBolts);
}

// Carrier, plate, key and planets hang in one group, so the stage can turn and come off as a
// whole. Each planet is a group of its own within it, with its gear, bush and pin around that
// group's origin.
void Builder::AddPlanetStage(CLitAssyGroup& gearbox) {
    const auto stage = m_workshop.AddGroup(gearbox, QStringLiteral("Planet stage"));
    m_motor.m_planetStage = stage;
    m_motor.m_carrier = Add(*stage, "Planet carrier with output shaft", MakeCarrier(), STEEL,
                            {"PG60-211", "Heat-treated steel 42CrMo4"});
    m_motor.m_carrierPlate =
        Add(*stage, "Carrier plate", MakeCarrierPlate(), STEEL, {"PG60-212", "Steel C45E"});
    m_motor.m_key = Add(*stage, "Key 6x6x26", MakeKey(), BLACK_STEEL,
                        {"DIN 6885-A6x6x26", "Steel C45"}, Outwards(0, 6.2f, 80));

    const Workshop::Shape gear = m_workshop.MakeShape("Planet gear z18", MakePlanetGear(), HARDENED,
                                                      {"PG60-213", "Case-hardened steel 16MnCr5"});
    const Workshop::Shape bush =
        m_workshop.MakeShape("Planet bush", MakePlanetBush(), BRONZE, {"PG60-214", "Bronze CuSn8"});
    const Workshop::Shape pin = m_workshop.MakeShape("Planet pin", MakePlanetPin(), STEEL,
                                                     {"PG60-215", "Bearing steel 100Cr6"});
    for (int i = 0; i < 3; ++i) {
        const float direction = 2 * PI * float(i) / 3;
        // The x axis of a planet points away from the sun.
        const auto planet =
            m_workshop.AddGroup(*stage, Numbered("Planet", i), Around(direction, PLANET_ORBIT, 0));
        // GetPlanetAngle counts from the x axis of the stage, but the planet's group is already
        // turned by direction, which is therefore taken off. With 18 teeth on both gears, as the
        // names say, a pitch is 20 degrees: the second planet at 120 degrees gets 120 + 180 + 6.5
        // * 20 = 430, less 120 makes 310. The first gets 190 and the third 430, so all three stand
        // half a pitch off a multiple of 20.
        const float turned = GetPlanetAngle(SUN, PLANET, direction) - direction;
        // The lists of planets, gears, bushes and pins grow in step: the same index means the same
        // planet in each.
        m_motor.m_planets.push_back(planet);
        m_motor.m_planetGears.push_back(
            m_workshop.AddPart(*planet, QStringLiteral("Planet gear z18"), gear, TurnBy(turned)));
        m_motor.m_planetBushes.push_back(m_workshop.AddPart(*planet, QStringLiteral("Bush"), bush));
        m_motor.m_planetPins.push_back(m_workshop.AddPart(*planet, QStringLiteral("Pin"), pin));
    }
}

void Builder::AddOutputSide(CLitAssyGroup& gearbox) {
    const auto side = m_workshop.AddGroup(gearbox, QStringLiteral("Output side"));
    m_motor.m_outputSide = side;
    m_motor.m_outputHousing = Add(*side, "Housing half, output side", MakeOutputHousing(),
                                  ALUMINIUM, {"PG60-221", "Cast aluminium EN AC-44300"});
    // The two bearings sit at heights 32 and 46, and both add their balls to m_outputBalls.
    for (int i = 0; i < 2; ++i)
        m_motor.m_outputBearings.push_back(AddBearing(*side, Numbered("Output bearing", i),
                                                      32 + 14 * float(i), m_motor.m_outputBalls));
    m_motor.m_shaftSeal =
        Add(*side, "Shaft seal", MakeShaftSeal(), RUBBER, {"ISO 6194-20x42x6", "Rubber NBR 70"});
    m_seals.push_back(m_motor.m_shaftSeal.get());
    m_motor.m_clearCover =
        Add(*side, "Clear cover", MakeClearCover(), CLEAR, {"PG60-222", "Polycarbonate, clear"});
    const Workshop::Shape screw = m_workshop.MakeShape("Screw M3x8", MakeScrew(3, 8), STEEL,
                                                       {"ISO 4762-M3x8", "Stainless steel A2"});
    std::vector<sglMatrixf> places;
    // Three screws a third of a turn apart, the first at 30 degrees, then 150 and 270.
    for (int i = 0; i < 3; ++i)
        places.push_back(Around(PI / 6 + 2 * PI * float(i) / 3, COVER_SCREW_CIRCLE, 47));
    AddScrews(*side, "Cover screw", screw, places, m_motor.m_coverScrews);
}

} // namespace

// The scene manager and its assembly root must exist already. The builder is gone after this call;
// its result lives on in the copied struct.
GearMotor BuildGearMotor(CLitVornic& core) {
    CLitSceneManager& scene = *core.GetSceneManager();
    const GearMotor motor = Builder(core).Build(*scene.GetAssyRoot());
    LitActorList actors;
    // Relies on the machine being the root's first child, as it is when the root was empty before.
    // The tree is handed over only when complete.
    scene.TakeIn({scene.GetAssyRoot()->GetFirstChild()}, actors);
    return motor;
}
