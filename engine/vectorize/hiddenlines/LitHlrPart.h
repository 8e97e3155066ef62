#pragma once

#include "engine/geometry/mesh/LitMeshTopology.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/vectorize/hiddenlines/LitHlrArcs.h"
#include "engine/vectorize/hiddenlines/LitHlrOccluders.h"
#include "engine/vectorize/hiddenlines/LitHlrResults.h"

#include <memory>

/// The edges and faces of geometry that any number of parts show.
class HlrMesh {
public:
    explicit HlrMesh(std::vector<sglRef<sglDrawable>> drawables)
        : m_drawables(std::move(drawables)) {}

    /// Built by the first thread that asks.
    const CLitMapSegment& GetSegmentMap();

private:
    const std::vector<sglRef<sglDrawable>> m_drawables;
    std::once_flag m_built;
    CLitMapSegment m_map;
};

/// Segments by their kind and by the index of the circle that they lie on.
using HlrPieces = std::map<std::pair<HlrLineKind, int>, HlrSegments>;

/// One object with geometry on its way through hidden-line removal. The user-interface thread fills
/// in what the document says; the steps read nothing else, and work on any thread.
struct HlrPart {
    /// Finds the edges in the view.
    void CollectEdges(const HlrView& view, bool mergeSilhouettes);
    /// Sorts some of the edges, all of one key, into the kinds of the result.
    HlrPieces Classify(const HlrPieces::key_type& key, std::span<const HlrSegment> edges,
                       const HlrOccluders& occluders, bool layered) const;
    /// Makes polylines and arcs of the pieces.
    void BuildLines(const HlrView& view, std::int32_t refinement);

    CLitActor* m_pActor = nullptr;
    /// The first set of its geometry, which has its look.
    sglRef<sglGeoSet> m_geoSet;
    /// Null for a wire, which has no silhouette.
    std::shared_ptr<HlrMesh> m_mesh;
    std::vector<sglRef<sglDrawable>> m_outlines;
    sglMatrixd m_toCamera;
    /// In the part's coordinates: the eye, or the viewing direction of a parallel view.
    sglVec3f m_eye;
    /// With the coverage of its silhouettes.
    HlrTest m_test;
    std::span<const HlrRegion> m_uncut;
    HlrSegments m_sections;
    std::vector<HlrCircle> m_circles;

    HlrPieces m_edges;
    HlrPieces m_pieces;
    /// In window coordinates.
    std::array<LitPolylines, HLR_LINE_KINDS> m_lines;
    std::vector<HlrArc> m_arcs;
};
