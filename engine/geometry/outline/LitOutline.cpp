/*
 * Builds line sets from the edges of triangle meshes, parted into sharp and smooth ones. Both
 * entry points make an edge table, let ClassifyEdges sort its edges with the help of IsCrease, and
 * pass the result to BuildLineSet. That welds the edges before it chains them, as chaining needs a
 * sorted set without doubles. BuildGeodeOutline joins many sets and also looks at the borders
 * between them, whereas BuildGeoSetOutline has one set and returns its sharp lines alone.
 */
#include "engine/geometry/outline/LitOutline.h"

#include "engine/geometry/mesh/LitStatelets.h"
#include "sgl/geosets/sglLineStripSet.h"

#include <algorithm>
#include <array>
#include <iterator>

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
    // For this kind of set normals are relied on to double the vertices along creases. For others
    // the faces themselves are compared.
    const bool hasNormals = set.getStatisticsKind() == SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS &&
                            set.getNormals().isUsable();
    LitEdgeSet edges = ClassifyEdges(table, {}, hasNormals).m_sharp;
    if (edges.empty()) return nullptr;

    // Points that no edge uses keep their default value, as welding and chaining read just the
    // ends of edges.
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

/// Of three faces or more, such as a rib's on a sheet: whether two of them meet in a crease. Which
/// of their sides are fronts says nothing.
static bool IsJunction(std::span<const sglVec3f> normals, float cosine) {
    const auto hasOpposite = [&](const sglVec3f& normal) {
        return std::ranges::any_of(
            normals, [&](const sglVec3f& other) { return normal.dot(other) < -0.9999f; });
    };
    // Where bodies touch, nobody sees the walls between them, which lie back to back.
    std::vector<sglVec3f> seen;
    std::ranges::remove_copy_if(normals, std::back_inserter(seen), hasOpposite);
    // With normals n, -n and m just m is left, and with n, -n, m and -m nothing. All are compared
    // then, or the crease between n and m would be lost.
    if (seen.size() < 2) seen.assign(normals.begin(), normals.end());
    return std::ranges::any_of(seen, [&](const sglVec3f& normal) {
        // The absolute value lets a face and its flipped twin count as parallel. A rib upright on
        // a sheet has a product of 0 and makes a crease.
        return std::ranges::any_of(
            seen, [&](const sglVec3f& other) { return std::abs(normal.dot(other)) < cosine; });
    });
}

bool CLitOutline::IsCrease(const LitEdgeTable& table, const LitEdgeTable::Edge& edge) const {
    const std::size_t faces = table.CountFaces(edge);
    // Here the sign counts: two faces folded back onto each other have a product of -1 and meet in
    // a crease.
    if (faces == 2) return table.GetNormal(edge, 0).dot(table.GetNormal(edge, 1)) < m_fCosine;
    // No real edge has more, but a damaged file may.
    constexpr std::size_t COMPARED = 16;
    std::array<sglVec3f, COMPARED> normals;
    const std::size_t count = std::min(faces, COMPARED);
    for (std::size_t face = 0; face < count; ++face)
        normals[face] = table.GetNormal(edge, face);
    // An edge with a single face is no crease here; ClassifyEdges tests for open borders itself.
    return count > 2 && IsJunction(std::span(normals).first(count), m_fCosine);
}

CLitOutline::Edges CLitOutline::ClassifyEdges(const LitEdgeTable& table,
                                              std::span<const LitEdgeSet> faceBorders,
                                              bool hasNormals) const {
    Edges edges;
    table.ForEachEdge([&](std::uint32_t from, const LitEdgeTable::Edge& edge) {
        // With normals an inner edge isn't compared, since a crease shows up as two borders with
        // one face each.
        if (table.CountFaces(edge) == 1 || (!hasNormals && IsCrease(table, edge)))
            edges.m_sharp.emplace_back(from, edge.m_nTo);
    });
    for (const LitEdgeSet& borders : faceBorders)
        for (const auto& border : borders) {
            const LitEdgeTable::Edge* const edge = table.FindEdge(border.first, border.second);
            // Between sets the faces are compared even if there are normals. An edge may end up in
            // m_sharp from both loops; welding removes the double.
            const bool sharp = edge && (table.CountFaces(*edge) == 1 || IsCrease(table, *edge));
            (sharp ? edges.m_sharp : edges.m_smooth).push_back(border);
        }
    return edges;
}

sglRef<sglLineStripSet> CLitOutline::BuildLineSet(LitEdgeSet edges,
                                                  std::span<const sglVec3f> points) {
    // A tolerance of 0 still joins vertices that were doubled in one place, so a crease is drawn
    // once. Welding can also leave nothing, hence the second test.
    if (!edges.empty()) WeldEdgeSet(points, edges, 0);
    if (edges.empty()) return nullptr;
    const auto lines = MakeLineStripSet(ChainEdgeSet(edges, points), {0, 0, 0.1f, 0.5f});
    ApplyLook(*lines);
    return lines;
}
