#pragma once

class CLitRenderer;

/// After each frame of the window, with its drawing context current: with motion blur, the next one
/// fades in over it. Pictures for others leave nothing.
void LitLeaveTrail(const CLitRenderer& renderer);
