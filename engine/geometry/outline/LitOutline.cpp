#include "engine/geometry/outline/LitOutline.h"

#include "engine/geometry/mesh/LitStatelets.h"
#include "sgl/geosets/sglLineStripSet.h"

CLitOutline::Lines
CLitOutline::BuildGeodeOutline(const std::vector<sglRef<sglDrawable>>& drawables) const {
    const LitMergedEdges mesh = BuildMergedEdgeTable(drawables);
    Edges edges = ClassifyEdges(mesh.m_table, mesh.m_borders, !mesh.m_normals.empty());
    return {BuildLineSet(std::move(edges.m_sharp), mesh.m_vertices),
            BuildLineSet(std::move(edges.m_smooth), mesh.m_vertices)};
}

sglRef<sglLineStripSet> CLitOutline::BuildGeoSetOutline(const sglGeoSet& set) const {
    if (set.getPrimitiveClass() == SGL_LINES) return nullptr;
    const LitEdgeTable table = BuildEdgeTable(&set);
    const bool hasNormals = set.getStatisticsKind() == SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS &&
                            set.getNormals().isUsable();
    LitEdgeSet edges = ClassifyEdges(table, {}, hasNormals).m_sharp;
    if (edges.empty()) return nullptr;

    std::vector<sglVec3f> points(table.GetVertexCount());
    for (const auto& [a, b] : edges) {
        points[a] = set.getVertices().getPoint<float>(a);
        points[b] = set.getVertices().getPoint<float>(b);
    }
    return BuildLineSet(std::move(edges), points);
}

void CLitOutline::ApplyLook(sglDrawable& lines, float width) {
    lines.setStatelets(0, {TransparencyStatelet(), LightingStatelet(false),
                           LineWidthStatelet(width), SmoothLinesStatelet()});
}

bool CLitOutline::IsCrease(const LitEdgeTable& table, const LitEdgeTable::Edge& edge) const {
    return table.CountFaces(edge) == 2 &&
           table.GetNormal(edge, 0).dot(table.GetNormal(edge, 1)) < m_fCosine;
}

CLitOutline::Edges CLitOutline::ClassifyEdges(const LitEdgeTable& table,
                                              std::span<const LitEdgeSet> faceBorders,
                                              bool hasNormals) const {
    Edges edges;
    table.ForEachEdge([&](std::uint32_t from, const LitEdgeTable::Edge& edge) {
        if (table.CountFaces(edge) == 1 || (!hasNormals && IsCrease(table, edge)))
            edges.m_sharp.emplace_back(from, edge.m_nTo);
    });
    for (const LitEdgeSet& borders : faceBorders)
        for (const auto& border : borders) {
            const LitEdgeTable::Edge* const edge = table.FindEdge(border.first, border.second);
            const bool sharp = edge && (table.CountFaces(*edge) == 1 || IsCrease(table, *edge));
            (sharp ? edges.m_sharp : edges.m_smooth).push_back(border);
        }
    return edges;
}

sglRef<sglLineStripSet> CLitOutline::BuildLineSet(LitEdgeSet edges,
                                                  std::span<const sglVec3f> points) {
    if (!edges.empty()) WeldEdgeSet(points, edges, 0);
    if (edges.empty()) return nullptr;
    const auto lines = MakeLineStripSet(ChainEdgeSet(edges, points), {0, 0, 0.1f, 0.5f});
    ApplyLook(*lines);
    return lines;
}
