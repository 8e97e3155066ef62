#pragma once

/// A software driver builds a program for each combination of state when it first meets it, for
/// each context anew. This draws, out of sight, a few pixels in the combinations that every first
/// picture has: those of the background, of opaque and of translucent surfaces with `samples` a
/// pixel, and of the copy to the window.
///
/// For any thread, with a context current that has frame buffers; leaves its state as it was.
void LitWarmUpDriver(int samples);
