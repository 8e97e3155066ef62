/*
 * Takes one object from its geometry to finished lines in steps that hand over through its
 * members. CollectEdges turns outlines, mesh and sections into camera-space segments in m_edges,
 * filed by kind and circle. Classify cuts such segments at the occluders and returns the pieces
 * without changing the part; they must be in m_pieces before BuildLines projects and joins them.
 * CollectEdges uses up the mesh and the sections, and BuildLines the pieces, so neither can be
 * repeated on the same part.
 */
#include "engine/vectorize/hiddenlines/LitHlrPart.h"

#include "engine/geometry/outline/LitSilhouette.h"
#include "engine/vectorize/hiddenlines/LitHlrCuts.h"

namespace {

/// Welds the ends of segments, which are given two by two in window coordinates, chains them and
/// drops the points that make no difference at the refinement, from 0 to 100.
LitPolylines BuildWindowStrips(const std::vector<sglVec3f>& ends, std::int32_t refinement) {
    CLitBBox extent(true);
    LitEdgeSet edges;
    for (std::uint32_t i = 0; i < ends.size(); i += 2) {
        extent.ExtendBy(ends[i]);
        extent.ExtendBy(ends[i + 1]);
        edges.emplace_back(i, i + 1);
    }
    if (edges.empty()) return {};
    const double size = extent.GetDiagonal();
    // Both tolerances follow the diagonal of these ends. At 1000 pixels, ends within 0.1 pixel are
    // welded, and the tolerance for dropping points is 1 pixel at refinement 0, 0.55 at 50 and 0.1
    // at 100.
    WeldEdgeSet(ends, edges, 1e-4 * size);
    const double share = std::lerp(0.001, 0.0001, std::clamp(refinement, 0, 100) / 100.0);
    return SimplifyPolylines(float(share * size), ChainEdgeSet(edges, ends));
}

} // namespace

// Parts that share the mesh may ask at the same time; the others wait until the first has finished
// the table.
const CLitMapSegment& HlrMesh::GetSegmentMap() {
    std::call_once(m_built, [this] { m_map = BuildSegmentMap(m_drawables, false); });
    return m_map;
}

void HlrPart::CollectEdges(const HlrView& view, bool mergeSilhouettes) {
    HlrSegments features, silhouettes;
    for (const auto& drawable : m_outlines)
        if (const auto* const strips = dynamic_cast<const sglLineStripSet*>(drawable.get()))
            AppendLineStripSegments(*strips, m_toCamera, features);
    // The last part that lets go of a mesh frees its table.
    if (const std::shared_ptr<HlrMesh> mesh = std::move(m_mesh)) {
        const CLitSilhouette::Edges found =
            CLitSilhouette::Extract(mesh->GetSegmentMap(), m_eye, !view.IsPerspective());
        for (const auto& [a, b] : found.m_edges)
            silhouettes.push_back({TransformPoint4x4d(m_toCamera, found.m_points[a]),
                                   TransformPoint4x4d(m_toCamera, found.m_points[b])});
    }
    // An edge can be both a feature and a silhouette. It stays a silhouette and leaves the
    // features, so that merging the lists below doesn't bring it in twice.
    RemoveMatchingSegments(silhouettes, features, m_test.m_dThreshold);
    if (mergeSilhouettes)
        std::ranges::copy(std::exchange(silhouettes, {}), std::back_inserter(features));

    // An empty m_uncut has to skip the first clipping, since ClipSegments keeps nothing when it is
    // given no regions.
    const auto add = [&](HlrLineKind kind, HlrSegments segments) {
        const bool section = kind == HLR_SECTIONS;
        if (!section && !m_uncut.empty()) segments = ClipSegments(segments, m_uncut);
        // The kept region includes the front region, so this has to come before Project, which
        // divides by the depth in perspective.
        segments = ClipSegments(segments, view.GetKeptRegion());
        // What runs along the line of sight is no line in the picture.
        std::erase_if(segments, [&](const HlrSegment& segment) {
            const sglVec3d way = view.Project(segment[1]) - view.Project(segment[0]);
            return !(sglVec2d{way.x, way.y}.length() > view.GetTolerance());
        });
        if (!section)
            for (auto& [circle, chords] :
                 SeparateArcSegments(segments, m_circles, 10 * m_test.m_dThreshold))
                m_edges[{kind, circle}] = std::move(chords);
        if (!segments.empty()) m_edges[{kind, HLR_NO_CIRCLE}] = std::move(segments);
    };
    add(HLR_EDGES, std::move(features));
    add(HLR_SILHOUETTES, std::move(silhouettes));
    add(HLR_SECTIONS, std::move(m_sections));
}

// Example with coverage on: a silhouette that is covered from 0.4 of its length on, and behind
// something from 0.7 on, gives a silhouette up to 0.4, an edge up to 0.7 and a hidden line for the
// rest.
HlrPieces HlrPart::Classify(const HlrPieces::key_type& key, std::span<const HlrSegment> edges,
                            const HlrOccluders& occluders, bool layered) const {
    HlrPieces pieces;
    const auto list = [&](HlrLineKind kind) -> HlrSegments& { return pieces[{kind, key.second}]; };
    const auto split = [&](std::span<const HlrSegment> segments, HlrTest::Layers layers,
                           HlrTest::Coverage coverage, HlrSegments& hidden) {
        HlrTest test = m_test;
        test.m_layers = layers;
        test.m_coverage = coverage;
        HlrSegments visible;
        occluders.Split(segments, test, visible, hidden);
        return visible;
    };
    const auto byDepth = [&](std::span<const HlrSegment> segments) {
        return split(segments, HlrTest::OWN_AND_LATER_LAYERS, HlrTest::NO_COVERAGE,
                     list(HLR_HIDDEN));
    };
    // With layers, what survived so far is tested once more, against the earlier ones. The last
    // assignment replaces the list, so each kind may be kept once per call.
    const auto keep = [&](HlrSegments segments, HlrLineKind kind) {
        if (layered)
            segments = split(segments, HlrTest::EARLIER_LAYERS, HlrTest::NO_COVERAGE,
                             list(kind == HLR_SILHOUETTES ? HLR_SILHOUETTES_BEHIND_LAYER
                                                          : HLR_EDGES_BEHIND_LAYER));
        list(kind) = std::move(segments);
    };

    if (key.first != HLR_SILHOUETTES || m_test.m_coverage == HlrTest::NO_COVERAGE) {
        keep(byDepth(edges), key.first);
        return pieces;
    }
    // A silhouette that doesn't stand against the background is an ordinary edge.
    HlrSegments covered;
    keep(split(edges, HlrTest::OWN_AND_LATER_LAYERS, m_test.m_coverage, covered), HLR_SILHOUETTES);
    keep(byDepth(covered), HLR_EDGES);
    return pieces;
}

void HlrPart::BuildLines(const HlrView& view, std::int32_t refinement) {
    std::array<std::vector<sglVec3f>, HLR_LINE_KINDS> straight;
    for (const auto& [key, segments] : std::exchange(m_pieces, {})) {
        const auto [kind, circle] = key;
        // Every segment adds its two ends in a row, the pairing that BuildWindowStrips relies on.
        std::vector<sglVec3f> chords;
        for (const HlrSegment& segment : segments)
            for (const sglVec3d& end : segment)
                (circle == HLR_NO_CIRCLE ? straight[kind] : chords)
                    .push_back(sglVec3f(view.ToWindow(end)));
        if (chords.empty()) continue;
        for (const CLitVectoEllipseArc& arc :
             ExtractEllipseArcs(BuildWindowStrips(chords, refinement),
                                ProjectCircle(m_circles[circle], view), straight[kind]))
            m_arcs.push_back({m_pActor, kind, arc});
    }
    // Strips wait until all pieces are read: keys with different circles share a kind, and
    // ExtractEllipseArcs is handed the same lists.
    for (int kind = 0; kind < HLR_LINE_KINDS; ++kind)
        m_lines[kind] = BuildWindowStrips(straight[kind], refinement);
}
