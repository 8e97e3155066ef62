#pragma once

#include "engine/vectorize/hiddenlines/LitHlrBoxTree.h"
#include "engine/vectorize/hiddenlines/LitHlrView.h"
#include "sgl/base/sglRef.h"
#include "sgl/geosets/sglDrawable.h"

#include <deque>
#include <mutex>

using HlrTriangle = std::array<sglVec3d, 3>;

/// Area in which an opaque object hides lines.
struct HlrOccluder {
    /// Tells the object's own lines from those of others.
    const void* m_pOwner = nullptr;
    std::int32_t m_nLayer = 0;
    /// Enlarged for the lines of other objects, so that these stop short of it.
    bool m_bCastsGap = false;
    std::vector<sglRef<sglDrawable>> m_drawables;
    /// Of the drawables.
    sglMatrixd m_toCamera;
    /// Triangles in camera space, along the lines of an annotation.
    std::vector<HlrTriangle> m_bands;
    /// What the cutting planes leave of space; empty when the object isn't cut. Not owned.
    std::span<const HlrRegion> m_uncut;
};

/// Which occluders count for a line, and how.
struct HlrTest {
    enum Layers { ALL_LAYERS, OWN_AND_LATER_LAYERS, EARLIER_LAYERS };
    /// Triangles that take a line away also where they lie behind it.
    enum Coverage { NO_COVERAGE, OWN_COVERAGE, ALL_COVERAGE };

    const void* m_pOwner = nullptr;
    /// Lines this near to the plane of a triangle lie in it.
    double m_dThreshold = 0;
    std::int32_t m_nLayer = 0;
    Layers m_layers = ALL_LAYERS;
    Coverage m_coverage = NO_COVERAGE;
    bool m_bSkipsOwn = false;
};

/// The triangles that hide lines in one view, in a tree of objects with a tree of triangles each.
/// An object's triangles are read when the first line comes near it, so that those deep inside a
/// product never are.
class HlrOccluders {
public:
    /// `expansion` is the gap around occluders, as a part of the view window's diagonal. The view
    /// must outlive the object.
    HlrOccluders(const HlrView& view, std::vector<HlrOccluder> occluders, double expansion,
                 bool backCulling);

    /// Appends the visible and the hidden pieces of the segments, which must lie in the view's
    /// front region. Any number of threads may call it.
    void Split(std::span<const HlrSegment> segments, const HlrTest& test, HlrSegments& visible,
               HlrSegments& hidden) const;

private:
    struct Triangles {
        std::once_flag m_read;
        std::vector<sglVec3d> m_points;
        /// Counter-clockwise as the eye sees them.
        std::vector<std::array<std::uint32_t, 3>> m_corners;
        HlrBoxTree m_tree;
    };
    class Reader;
    class Probe;

    HlrBox GetBox(const HlrOccluder& occluder) const;
    float GetMargin(const HlrOccluder& occluder) const;
    const Triangles& GetTriangles(std::size_t occluder) const;
    /// False when nothing of the probe is left.
    bool Hide(Probe& probe, const HlrTest& test, std::size_t occluder) const;

    const HlrView& m_view;
    const std::vector<HlrOccluder> m_occluders;
    /// On the picture plane.
    const double m_dExpansion;
    const bool m_bBackCulling;
    HlrBox m_window;
    HlrBoxTree m_tree;
    /// By occluder; each is written once, under its flag.
    mutable std::deque<Triangles> m_triangles;
};
