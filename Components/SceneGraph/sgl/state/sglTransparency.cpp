/*
 * Fixes switch and mode at construction; applying leaves blending and depth mask to the state
 * cache.
 */
#include "sgl/state/sglTransparency.h"

#include "sgl/sgl.h"
#include "sgl/state/sglStateCache.h"

// Later changes to the multisample settings don't reach this statelet.
sglTransparency::sglTransparency(bool on)
    : sglStatelet(sglStateletType::Transparency, on ? UniqueIndex : 0),
      m_on(on),
      m_mode(sgl::s_multisample && sgl::s_multisample_alpha ? eMULTISAMPLE : eBLENDED) {}

void sglTransparency::apply(sglStateCache& cache) const {
    cache.updateBlending();
    cache.updateDepthMask();
}
