#pragma once

#include "samples/sample/Gears.h"

/// Shapes of a planetary gear motor, each about its own z axis. Those that stand for a place in the
/// motor have the heights that they have there: the gears lie between 0 and 20, the motor below.

/// The planets run between sun and ring; three of them fit in evenly.
inline constexpr Gear SUN{18, 1.5f};
inline constexpr Gear PLANET{18, 1.5f};
inline constexpr Gear RING{54, 1.5f};
inline constexpr float PLANET_ORBIT = 27;
inline constexpr float BOLT_CIRCLE = 54;
inline constexpr float COVER_SCREW_CIRCLE = 46;
inline constexpr float TIE_BOLT_CIRCLE = 54;
inline constexpr int HOUSING_BOLTS = 6;

/// Holes evenly on a circle, the first at an angle.
std::vector<Outline> MakeHoles(int count, float circle, float radius, float angle = 0);

/// A socket head screw; its head stands on 0, its thread points down.
Mesh MakeScrew(float diameter, float length);
/// A deep groove ball bearing 20 x 42 x 12
/// @{
Mesh MakeBearingOuterRing();
Mesh MakeBearingInnerRing();
Mesh MakeBearingBalls();
/// @}
Mesh MakeSealRing(float radius);

Mesh MakeMotorHousing();
Mesh MakeStatorCore();
/// Around the pole on the x axis.
Mesh MakeCoil();
Mesh MakeMotorShaft();
Mesh MakeRotorCore();
Mesh MakeFan();
Mesh MakeFanCover();
Mesh MakeEndShield();
Mesh MakeTerminalBox();
Mesh MakeTerminalBoard();
/// Six studs with their nuts, bridged for a star connection.
Mesh MakeTerminals();
Mesh MakeTerminalLid();
Mesh MakeCableGland();
Mesh MakeRatingPlate();

Mesh MakeSunGear();
Mesh MakePlanetGear();
Mesh MakePlanetBush();
Mesh MakePlanetPin();
/// Front plate, webs and output shaft in one piece.
Mesh MakeCarrier();
Mesh MakeCarrierPlate();
Mesh MakeKey();
Mesh MakeRingGear();
Mesh MakeMotorSideHousing();
Mesh MakeOutputHousing();
Mesh MakeClearCover();
Mesh MakeShaftSeal();
