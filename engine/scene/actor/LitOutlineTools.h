#pragma once

#include "engine/scene/actor/LitActor.h"

class sglGeoSet;
class sglLineStripSet;
class sglMonoIndexedTriangleStripSet;

/// The work on meshes behind the outline of an actor. The functions are set before the first
/// document; without them actors have empty outlines. The outline worker calls
/// them too.
struct LitOutlineTools {
    static LitOutlineTools& Instance();

    /// Appends the lines along the edges of all sets together that are sharper than the angle, and
    /// along the smooth borders between them.
    std::function<void(const LitDrawableList& sets, float angle, LitDrawableList& sharp,
                       LitDrawableList& smooth)>
        m_outlineAll;
    /// The sharp edges of one set; null without any.
    std::function<sglRef<sglDrawable>(sglGeoSet& set, float angle)> m_outlineSet;
    /// Appends the middle lines of the fillets among the set's connected parts.
    std::function<void(sglMonoIndexedTriangleStripSet& set, LitDrawableList& lines)> m_findFillets;
    /// Appends the arcs and straight lines that the polylines stand for; raises the deviation to
    /// the largest found.
    std::function<void(sglLineStripSet& polylines, double& deviation,
                       std::vector<LitRef<CLitObject>>& arcs,
                       std::vector<LitRef<CLitObject>>& lines)>
        m_recognize;
};
