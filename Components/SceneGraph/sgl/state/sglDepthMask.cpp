/*
 * Leaves the depth mask to the state cache, without calling OpenGL.
 */
#include "sgl/state/sglDepthMask.h"

#include "sgl/state/sglStateCache.h"

void sglDepthMask::apply(sglStateCache& cache) const { cache.updateDepthMask(); }
