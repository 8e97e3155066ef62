#pragma once

class CLitRenderer;

/// With motion blur, former frames shine through until the picture rests.
bool LitShowsTrail(const CLitRenderer& renderer);

/// After each frame of the window, with its drawing context current: with motion blur, the next one
/// fades in over it. Pictures for others leave nothing.
void LitLeaveTrail(const CLitRenderer& renderer);
