#pragma once

#include "sgl/base/sglPolytope.h"
#include "sgl/base/sglRaySegment.h"
#include "sgl/sglMatrix.h"

#include <deque>

class sglDrawable;
class sglGeode;
class sglNode;

/// Options of pick and probe traversals: objects to test and results to record.
enum sglProbeOption : unsigned {
    SGL_PROBE_EXACT = 1,         ///< asks each drawable for an exact hit, not its box
    SGL_PROBE_DRAWABLES = 2,     ///< tests and records drawables
    SGL_PROBE_GEODES = 4,        ///< records geodes
    SGL_PROBE_FRONT_FACES = 8,   ///< only triangles that face the ray's origin
    SGL_PROBE_BACK_FACES = 0x10, ///< only triangles that turn away from it
    SGL_PROBE_NORMAL = 0x20,     ///< records the normal of the triangle that was hit
    SGL_PROBE_MATRIX = 0x40,     ///< records the matrix from the hit's coordinates to the root's
    SGL_PROBE_PATH = 0x80,       ///< records the nodes from the root to the geode
    SGL_PROBE_SECOND_POLYTOPE = 0x100000, ///< carries a second volume down the graph

    /// Any of these keeps the accumulated matrix at hand while the traversal runs.
    SGL_PROBE_KEEPS_MATRIX =
        SGL_PROBE_MATRIX | 0x1000 | 0x2000 | 0x80000 | SGL_PROBE_SECOND_POLYTOPE,
};

/// Where a traversal stands in the graph, as far as its options ask to know.
template <typename T>
struct sglProbePlace {
    /// Maps the coordinates of the node being visited to the root's.
    sglMatrix<T> matrix;
    /// In the coordinates of the node being visited.
    sglPolytope<T> secondPolytope;

    /// Goes into the coordinate system that the matrix places.
    void enter(unsigned options, const sglMatrixf& local);
};

/// Finds the nearest thing that a ray hits. Every hit shortens the segment, so that only a nearer
/// one is accepted after it.
template <typename T>
class sglProbeTemplate {
public:
    /// Base of what a traversal reports of one hit.
    struct ProbeResult {
        virtual ~ProbeResult() = default;
        virtual void reset() {}
    };

    explicit sglProbeTemplate(unsigned options = SGL_PROBE_EXACT | SGL_PROBE_DRAWABLES |
                                                 SGL_PROBE_GEODES)
        : options(options) {}

    /// Sends the ray, in the root's coordinates, through the graph; true when it hit.
    bool run(sglNode& root, const sglRaySegment<T>& ray);

    /// Sets `hit` to 1 and shortens the segment when the triangle is hit before its end.
    void intersectTriangle(sglRaySegment<T>& segment, const sglVec3<T>& a, const sglVec3<T>& b,
                           const sglVec3<T>& c, int& hit);

    unsigned options;

    /// State of the traversal, for the nodes it visits.
    /// @{
    sglRaySegment<T> segment; ///< in the coordinates of the node being visited
    sglProbePlace<T> place;
    /// @}

    /// What was hit; none of it is counted.
    /// @{
    bool hit = false;
    sglGeode* hitGeode = nullptr;
    sglDrawable* hitDrawable = nullptr;
    sglMatrix<T> hitMatrix;
    sglVec3f hitNormal; ///< in the drawable's coordinates
    std::deque<sglNode*> hitPath;
    /// @}
};
