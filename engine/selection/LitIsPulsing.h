#pragma once

class CLitActor;

/// The actor blinks until the user clicks it. Its pulse mode alone doesn't tell: that stays when
/// the time has gone on.
bool LitIsPulsing(const CLitActor& actor);
