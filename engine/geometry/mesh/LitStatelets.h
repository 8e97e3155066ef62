#pragma once

#include "sgl/geosets/sglDrawable.h"

class CLitColor;
class sglGeoSet;
class sglMaterial;

/// Statelets of drawables. Many drawables share one, since the renderer sorts by lists of them: a
/// drawable is changed by giving it another list, never by changing what the list holds.

/// The statelets of the drawable's first state set.
inline const sglStateletList::Statelets& GetStatelets(const sglDrawable& drawable) {
    return const_cast<sglDrawable&>(drawable).getStateSet(0)->getStatelets().get();
}

/// The first statelet of that class; null when there is none.
template <class Statelet>
Statelet* FindStatelet(const sglDrawable& drawable) {
    for (const auto& statelet : GetStatelets(drawable))
        if (auto* found = dynamic_cast<Statelet*>(statelet.get())) return found;
    return nullptr;
}

/// The same for a material, at less cost.
sglMaterial* FindMaterial(const sglDrawable& drawable);

/// Lines and points show a colour, not a material.
void PaintLines(sglGeoSet& lines, const CLitColor& color);

/// Puts it in the place of the first of its type, or behind the others.
void ReplaceStatelet(sglDrawable& drawable, const sglRef<sglStatelet>& statelet);
void RemoveStatelets(sglDrawable& drawable, int type);

/// Shared ones. Any thread may ask.
/// @{
const sglRef<sglStatelet>& LightingStatelet(bool on);
/// What is transparent, as the screen's samples allow it at the moment.
sglRef<sglStatelet> TransparencyStatelet();
const sglRef<sglStatelet>& SmoothLinesStatelet();
const sglRef<sglStatelet>& NoCullingStatelet();
const sglRef<sglStatelet>& ClockwiseStatelet();
/// The depth test that always passes.
const sglRef<sglStatelet>& OnTopStatelet();
sglRef<sglStatelet> LineWidthStatelet(float width);
/// @}
