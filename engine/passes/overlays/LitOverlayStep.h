#pragma once

class CLitRenderer;

/// Steps of the overlay pass that other folders fill, in the order in which they run after the
/// scene of a frame.
enum class LitOverlayStep {
    /// The depth becomes 0 where panels lie in front of the scene. Not in tiles.
    LIT_PANEL_DEPTHS,
    /// Texts that are laid out on the screen are placed and drawn. Not in tiles, and only while the
    /// renderer's annotation switch is on.
    LIT_TEXTS,
    /// Texts that lie on panels are drawn over these.
    LIT_TEXTS_ON_PANELS,
    /// Over the front widgets and the messages, while the renderer's compass switches are on.
    LIT_COMPASS
};

/// Adds a function to a step; it is called with the renderer's context and drawing context current
/// and leaves the GL state as it found it. One registrar stands at namespace scope in the
/// function's source.
struct LitOverlayRegistrar {
    LitOverlayRegistrar(LitOverlayStep step, void (*run)(CLitRenderer& renderer));
};

void LitRunOverlayStep(LitOverlayStep step, CLitRenderer& renderer);
