#pragma once

#include <functional>

class CLitShaderProgram;

/// A software driver builds a program for each combination of state when it first meets it, for
/// each context anew. This draws, out of sight, a few pixels in the combinations that every first
/// picture has: those of the background, the ground, surfaces with `samples` a pixel, their shadow,
/// and of the copy to the window. `buildMean` gives the program that averages samples; null where
/// the driver does that. Ends early when its thread is asked to.
///
/// For any thread, with a context current that has frame buffers; leaves its state as it was.
void LitWarmUpDriver(int samples, const std::function<CLitShaderProgram*()>& buildMean);
