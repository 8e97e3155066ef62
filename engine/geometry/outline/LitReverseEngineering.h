#pragma once

#include "engine/geometry/math/LitCurve.h"
#include "sgl/base/sglRef.h"

#include <span>
#include <vector>

class sglDrawable;

/// Recognises the circular arcs and straight lines that polylines stand for. Arcs are found first,
/// lines on what no arc took; arcs of one circle that touch or overlap become one.
///
/// A deviation is only ever raised, to the largest distance between an arc and one of its chords.
class CLitReverseEngineering {
public:
    using Arcs = std::vector<LitRef<CLitArc>>;
    using Lines = std::vector<LitRef<CLitLine>>;
    /// All line strips of a part, so that it shows which edges meet; other drawables don't count.
    using Drawables = std::vector<sglRef<sglDrawable>>;

    /// Both append to the lists. The mesh that the polylines belong to, if there is one, tells
    /// polygons from coarse circles.
    /// @{
    /// Finds arcs whose chords are equal within 5%.
    static void Recognize(const Drawables& polylines, const Drawables& mesh, Arcs& arcs,
                          Lines& lines, double& deviation);
    /// Allows less even chords, but wants them fine and their points close to the circle.
    static void RecognizeAdvanced(const Drawables& polylines, const Drawables& mesh, Arcs& arcs,
                                  Lines& lines, double& deviation);
    /// @}

    /// The arc from the first point to the last; a full circle when these are one. Null when no
    /// circle fits.
    static LitRef<CLitArc> FitArc(std::span<const sglVec3f> run, double& deviation);
    /// Null also for fewer than four points, for points that stray from the circle and for an arc
    /// of less than pi / 16. `rounding` is how far points may be off for having been rounded.
    static LitRef<CLitArc> FitArcRobust(std::span<const sglVec3f> run, double& deviation,
                                        double rounding = 0);
};
