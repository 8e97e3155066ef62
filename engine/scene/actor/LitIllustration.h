#pragma once

#include "engine/scene/actor/LitActor.h"
#include "sgl/geosets/sglDrawable.h"

#include <algorithm>

/// Whether illustration modes change the actor's colours: those of parts with faces, not those of
/// annotations and wires.
inline bool TakesIllustration(const CLitActor& actor) {
    return !actor.IsSpecialActor() &&
           std::ranges::any_of(actor.GetDrawables(), [](const auto& drawable) {
               return drawable->getPrimitiveClass() == SGL_POLYGONS;
           });
}

/// Whether a coloured illustration is shown, which has such an actor's colours paler.
bool LitIsPale(const CLitActor& actor);
CLitColor LitGetPaleColor(CLitColor color);
