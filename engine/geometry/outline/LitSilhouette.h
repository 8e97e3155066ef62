#pragma once

#include "engine/geometry/mesh/LitMeshTopology.h"
#include "engine/geometry/outline/LitEdgeSet.h"

class CLitFrame;

/// The edges that bound a mesh as an eye sees it: those between a face turned towards the eye and
/// one turned away, those of faces seen edge-on, and open borders.
class CLitSilhouette {
public:
    /// In the coordinates of the eye.
    struct Edges {
        std::vector<sglVec3f> m_points;
        LitEdgeSet m_edges;
    };

    /// `eye` is a point, or the viewing direction of a parallel view. The frame, if any, carries
    /// the mesh into the coordinates of the eye.
    /// @{
    static Edges ExtractFromDrawables(const std::vector<sglRef<sglDrawable>>& drawables,
                                      const sglVec3f& eye, bool parallel,
                                      const CLitFrame* frame = nullptr);
    static Edges Extract(const CLitMapSegment& mesh, const sglVec3f& eye, bool parallel,
                         const CLitFrame* frame = nullptr);
    /// @}
};
