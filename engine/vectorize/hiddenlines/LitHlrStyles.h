#pragma once

#include "engine/settings/profiles/LitHLRSettings.h"
#include "engine/vectorize/hiddenlines/LitHlrResults.h"

/// Gives lines the material that the settings ask for: their kind's colour, or the look of the
/// actor's geometry. Lines behind an earlier layer get none.
void ApplyStripSetMaterial(const LitHLRSettings& settings, const CLitActor& actor,
                           const sglGeoSet& geometry, sglLineStripSet& strips, HlrLineKind kind);
