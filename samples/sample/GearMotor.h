#pragma once

#include "engine/scene/group/LitKAssyGroup.h"

#include <vector>

class CLitVornic;

/// What the animation takes in its hands.
struct GearMotor {
    using Node = LitRef<CLitKAssyGroup>;

    // Groups that come off as one.
    Node m_terminalBox, m_rotor, m_rearBearing, m_frontBearing;
    Node m_gearbox, m_motorSide, m_outputSide, m_planetStage;
    std::vector<Node> m_planets;
    std::vector<Node> m_outputBearings;

    Node m_housing, m_statorCore, m_endShield, m_fanCover, m_fan, m_rotorCore, m_sunGear, m_plate;
    Node m_terminalLid, m_cableGland;
    Node m_ringGear, m_outputHousing, m_clearCover, m_shaftSeal, m_carrier, m_carrierPlate, m_key;
    Node m_motorSeal, m_outputSeal;
    std::vector<Node> m_coils, m_tieBolts, m_housingBolts, m_coverScrews, m_lidScrews;
    /// Gear, bush and pin of each planet.
    std::vector<Node> m_planetGears, m_planetBushes, m_planetPins;
    /// Cages that run with their shafts.
    std::vector<Node> m_motorBalls, m_outputBalls;
};

/// Builds the assembly under the document's root, with its axis along the world's x axis.
GearMotor BuildGearMotor(CLitVornic& core);

/// An animation with markers: the gears run, then everything comes apart in the order in which a
/// fitter would do it.
void AnimateGearMotor(CLitVornic& core, const GearMotor& motor);

/// Lights, saved views (of the whole, its inside, details and all parts) with their labels and
/// callouts, and the camera that follows the animation.
void AddViews(CLitVornic& core, const GearMotor& motor);
