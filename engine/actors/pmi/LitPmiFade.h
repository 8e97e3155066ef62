#pragma once

/// The opacity that is left of `alpha` in the XY plane of the current GL coordinates: with the
/// viewport setting "PmiAutoFade", what is seen from the side or from behind fades away.
float FadePmiAlpha(float alpha);
