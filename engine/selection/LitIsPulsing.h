#pragma once

class CLitActor;

/// The actor blinks until the user clicks it. Its pulse mode alone doesn't tell: that stays when
/// the time has gone on.
bool LitIsPulsing(const CLitActor& actor);

/// The actor has a pulse that is on at the present time: an animated one is so at its keys.
bool LitIsToPulse(const CLitActor& actor);
