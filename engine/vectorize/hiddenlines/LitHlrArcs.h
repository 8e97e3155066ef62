#pragma once

#include "engine/geometry/outline/LitPolylines.h"
#include "engine/vectorize/hiddenlines/LitHlrResults.h"

class HlrView;

/// In camera space.
struct HlrCircle {
    sglVec3d m_center;
    /// Of length 1.
    sglVec3d m_normal;
    double m_dRadius;
};

/// In place of the index of a circle.
constexpr int HLR_NO_CIRCLE = -1;

/// The circles of the actor's round edges, each once, without those that a parallel view sees
/// edge-on. None for a scaled actor.
std::vector<HlrCircle> FindOutlineCircles(CLitActor& actor, const sglMatrixd& toCamera,
                                          double tolerance);

/// Takes the chords of circles out of the segments and returns them by the circle's index. A
/// circle's only chord stays where it is.
std::map<int, HlrSegments>
SeparateArcSegments(HlrSegments& segments, std::span<const HlrCircle> circles, double tolerance);

/// The whole ellipse, in window coordinates of a parallel view.
CLitVectoEllipseArc ProjectCircle(const HlrCircle& circle, const HlrView& view);

/// Turns strips that run along the ellipse into arcs of it. Appends the ends of all other segments
/// to `rest`, two by two.
std::vector<CLitVectoEllipseArc> ExtractEllipseArcs(const LitPolylines& strips,
                                                    const CLitVectoEllipseArc& ellipse,
                                                    std::vector<sglVec3f>& rest);

/// An arc whose ends are less than a pixel apart is either the whole ellipse or nothing.
void PruneEllipseArcs(std::vector<HlrArc>& arcs);
