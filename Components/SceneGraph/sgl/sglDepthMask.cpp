/*
 * Applying it just asks the state cache to update its depth mask.
 */
#include "sgl/sglDepthMask.h"

#include "sgl/sglStateCache.h"

void sglDepthMask::apply(sglStateCache& cache) const { cache.updateDepthMask(); }
