/*
 * Builds the timeline of the gear motor: the gears run for 240 units of time, then the machine is
 * taken apart in chapters that end at 960. The chapters add markers and moves to one Choreography,
 * which gathers keys for each object and gives them to the keyframer as tracks in Finish. A move
 * starts where the object's previous call has left it, so the moves of an object must be made in
 * order of time, across chapters too.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "samples/sample/GearMotor.h"
#include "samples/sample/Parts.h"

#include <cmath>
#include <map>
#include <numbers>

namespace {

/// Moves objects over time, each from where its last move has left it. Ways are those of the group
/// that the object belongs to; turns are about the object's own axis.
class Choreography {
public:
    explicit Choreography(CLitVornic& core) : m_core(core) {}

    // Markers reach the keyframer at once, while moves wait for Finish.
    void Mark(int time, const char* label) {
        m_core.GetKeyframer()->AddMarker(LitMake<CLitMarker>(time, QLatin1String(label)));
    }

    // The way is multiplied in front of the start, so it keeps to the group's axes however far the
    // object has turned. The key at `from` repeats the start and holds the object still since its
    // last move: the rotor's key at 770 equals the one at 240, without which it would creep out
    // during the takedown.
    void Move(const GearMotor::Node& node, int from, int to, const sglVec3f& way, float turn = 0) {
        Path& path = m_paths[node];
        if (path.m_places.empty()) path.m_last = node->GetLocalFrame().GetMatrix();
        // Between two keys a part takes the shortest way round.
        const int steps = std::max(1, int(std::ceil(std::fabs(turn) / (PI / 2) - 1e-3f)));
        // Six pi make 12 steps and 13 keys; the small amount taken off keeps rounding errors from
        // adding a step. The start is copied because the loop overwrites m_last, and each key is
        // reckoned from it.
        const sglMatrixf start = path.m_last;
        for (int i = 0; i <= steps; ++i) {
            const float part = float(i) / float(steps);
            path.m_last = sglMatrixf::translation(way * part) * start * TurnBy(turn * part);
            // Times are rounded to whole units: 12 steps from 270 to 300 fall on 270, 273, 275,
            // 278 and so on. Steps that round to the same time overwrite each other, so a move
            // needs at least as many units as steps.
            path.m_places[from + int(std::lround(float(to - from) * part))] = path.m_last;
        }
        // Turning parts run evenly, others begin and end gently.
        path.m_bGentle = path.m_bGentle && steps == 1;
    }
    void Move(const std::vector<GearMotor::Node>& nodes, int from, int to, const sglVec3f& way,
              float turn = 0) {
        for (const GearMotor::Node& node : nodes)
            Move(node, from, to, way, turn);
    }

    /// Gives the moves to the document's timeline.
    void Finish() {
        // Makes one track for each object, with the keys of all its moves. The paths are kept
        // afterwards, so this is to be called once, after the last move.
        std::vector<LitRef<CLitTrack>> tracks;
        for (const auto& [node, path] : m_paths) {
            if (path.m_bGentle) MakeGentle(*node);
            const LitRef<CLitIModifier> modifier = node->MakeLocationModifier();
            const auto keys = LitMake<CLitKeyMap>();
            for (const auto& [time, matrix] : path.m_places) {
                // Each key needs a property of its own, or setting the next value would change the
                // keys before it.
                const auto location =
                    LitClone(dynamic_cast<CLitPropLocation&>(*modifier->GetProperty()));
                CLitFrame frame;
                frame.SetMatrix(matrix);
                CLitLocation value;
                value.SetFrame(frame, true);
                location->SetValue(value);
                keys->AddKeyValue(time, location);
            }
            const auto track = LitMake<CLitTrack>(modifier);
            track->SetKeyMap(keys);
            tracks.push_back(track);
        }
        m_core.GetKeyframer()->AddTracks(tracks);
    }

private:
    // m_places is sorted by time, while m_last follows the order of calls. m_bGentle holds for the
    // whole path, as the time function belongs to the object: one move of more than a quarter turn
    // clears it for good, so the housing bolts run evenly on their straight way out too.
    struct Path {
        std::map<int, sglMatrixf> m_places;
        sglMatrixf m_last;
        bool m_bGentle = true;
    };

    // Sets the time function on the object and also makes it a value of rest, which the document
    // holds.
    static void MakeGentle(CLitKAssyGroup& node) {
        const LitRef<CLitIModifier> modifier = node.MakeTimeFunctionModifier();
        auto& function = dynamic_cast<CLitPropEnum&>(*modifier->GetProperty());
        function.SetValue(1);
        node.SetTimeFunction(&function);
        node.AddNeutralProperty(modifier->GetPropertyID());
    }

    CLitVornic& m_core;
    std::map<GearMotor::Node, Path> m_paths;
};

// Positive ways lead towards the output side, negative ones towards the fan.
constexpr sglVec3f Along(float z) { return {0, 0, z}; }

/// Four turns of the motor make one of the output shaft.
void Run(Choreography& play, const GearMotor& motor, int from, int to) {
    constexpr float turns = 4;
    constexpr float full = 2 * PI;
    // The ring stands still, the sun drives and the carrier is the output. With a ring of three
    // times the sun's teeth the ratio is 1 + 3 = 4, and four turns give one. Seen from the carrier
    // the sun then makes 4 - 1 = 3 turns, and the planets turn the other way, by 3 times sun teeth
    // over planet teeth.
    const float ratio = 1 + float(RING.m_nTeeth) / float(SUN.m_nTeeth);
    const float output = turns / ratio;
    const float planets = -(turns - output) * float(SUN.m_nTeeth) / float(PLANET.m_nTeeth);
    // The balls of a bearing run at about two fifths of its shaft.
    constexpr float balls = 0.4f;
    play.Move(motor.m_rotor, from, to, {}, turns * full);
    play.Move(motor.m_fan, from, to, {}, turns * full);
    play.Move(motor.m_planetStage, from, to, {}, output * full);
    play.Move(motor.m_planetGears, from, to, {}, planets * full);
    play.Move(motor.m_motorBalls, from, to, {}, turns * balls * full);
    play.Move(motor.m_outputBalls, from, to, {}, output * balls * full);
}

// Three whole turns, so that a screw ends at the angle it began with.
constexpr float UNSCREW = 6 * PI;

void OpenGearbox(Choreography& play, const GearMotor& motor) {
    play.Mark(270, "Take off the clear cover");
    play.Move(motor.m_coverScrews, 270, 300, Along(24), UNSCREW);
    play.Move(motor.m_coverScrews, 300, 320, Along(40));
    play.Move(motor.m_clearCover, 315, 340, Along(48));

    play.Mark(350, "Open the housing");
    // Ways add up: the bolts end at 56 + 185 = 241. On the second move they go as far as the
    // output side but start 5 units earlier, so they stay ahead of it.
    play.Move(motor.m_housingBolts, 350, 385, Along(56), UNSCREW);
    play.Move(motor.m_housingBolts, 395, 435, Along(185));
    play.Move(motor.m_outputSide, 400, 440, Along(185));

    play.Mark(450, "Pull out the planet stage");
    play.Move(motor.m_planetStage, 450, 490, Along(110));
    play.Move(motor.m_ringGear, 480, 510, Along(24));
}

void TakePlanetsApart(Choreography& play, const GearMotor& motor) {
    play.Mark(520, "Take the planets out of the carrier");
    play.Move(motor.m_carrierPlate, 520, 540, Along(-50));
    // The pins are out at 550, just when the gears set off sideways. The bushes travel with the
    // gears, by the same way and times, and slide out of them only afterwards.
    play.Move(motor.m_planetPins, 525, 550, Along(-36));
    play.Move(motor.m_planetGears, 550, 580, {34, 0, 0});
    play.Move(motor.m_planetBushes, 550, 580, {34, 0, 0});
    play.Move(motor.m_planetBushes, 580, 595, Along(24));
    play.Move(motor.m_key, 560, 580, {12, 0, 0});
}

void TakeOutputSideApart(Choreography& play, const GearMotor& motor) {
    play.Mark(600, "Press out the output bearings");
    play.Move(motor.m_shaftSeal, 600, 625, Along(50));
    play.Move(motor.m_outputBearings[1], 610, 635, Along(34));
    play.Move(motor.m_outputBearings[0], 610, 640, Along(-36));
    play.Move(motor.m_outputSeal, 620, 640, Along(-12));
}

// What lies farther out goes farther: 275 for the fan cover, 240 for the fan, 26 + 192 = 218 for
// the bolts, then 190, 160 and 118. This keeps the parts in their order along the shaft with gaps
// between them.
void OpenMotor(Choreography& play, const GearMotor& motor) {
    play.Mark(650, "Take off fan and end shield");
    play.Move(motor.m_fanCover, 650, 680, Along(-275));
    play.Move(motor.m_fan, 670, 700, Along(-240));
    play.Move(motor.m_tieBolts, 690, 720, Along(-26), UNSCREW);
    play.Move(motor.m_tieBolts, 725, 755, Along(-192));
    play.Move(motor.m_endShield, 730, 760, Along(-190));
    play.Move(motor.m_rearBearing, 730, 765, Along(-160));

    play.Mark(770, "Pull out the rotor");
    play.Move(motor.m_rotor, 770, 810, Along(-118));

    play.Mark(820, "Press out the stator");
    play.Move(motor.m_gearbox, 820, 850, Along(88));
    // Core and coils share times and way, so they stay together; change both lines alike.
    play.Move(motor.m_statorCore, 835, 865, Along(98));
    play.Move(motor.m_coils, 835, 865, Along(98));
    play.Move(motor.m_frontBearing, 850, 870, Along(-22));
    play.Move(motor.m_motorSeal, 850, 870, Along(9));

    play.Mark(880, "Open the terminal box");
    play.Move(motor.m_lidScrews, 880, 910, Along(20), UNSCREW);
    play.Move(motor.m_lidScrews, 910, 925, Along(24));
    play.Move(motor.m_terminalLid, 915, 935, Along(22));
    play.Move(motor.m_cableGland, 915, 935, {0, -30, 0});
    play.Move(motor.m_terminalBox, 935, 955, {0, 16, 0});
    play.Move(motor.m_plate, 935, 955, {0, -14, 0});
    play.Mark(960, "All parts");
}

} // namespace

void AnimateGearMotor(CLitVornic& core, const GearMotor& motor) {
    // Run has to come first, since the rotor, the fan and the planet stage are pulled out later
    // from where it leaves them.
    Choreography play(core);
    play.Mark(0, "The gears at work");
    Run(play, motor, 0, 240);
    OpenGearbox(play, motor);
    TakePlanetsApart(play, motor);
    TakeOutputSideApart(play, motor);
    OpenMotor(play, motor);
    play.Finish();
}
