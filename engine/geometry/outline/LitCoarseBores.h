#pragma once

#include "engine/geometry/outline/LitReverseEngineering.h"

/// The walls of a bore that was cut into seven to ten sides meet in edges, as those of a prism do,
/// and its rims are recognised as lines. Puts circles in their place where the walls of the mesh
/// face the middle: bars and heads of bolts have such sides, and sockets have six. A pocket of that
/// shape has normals that tell.
void RecognizeCoarseBores(const CLitReverseEngineering::Drawables& outline,
                          const CLitReverseEngineering::Drawables& mesh,
                          CLitReverseEngineering::Arcs& arcs, CLitReverseEngineering::Lines& lines,
                          double& deviation);
