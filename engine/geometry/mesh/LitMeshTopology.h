#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

class sglDrawable;
class sglGeoSet;

/// Vertices that the primitives of a set use, and the entries of its vertex indices. 0 for null and
/// for other sets than points, line strips, triangles and indexed triangles or strips of them.
/// @{
std::size_t CountGeoSetVertices(const sglGeoSet* set);
std::size_t CountGeoSetIndices(const sglGeoSet* set);
/// @}

/// The edges of a mesh with the faces that share them, side by side in a few arrays: a model of ten
/// million triangles has fifteen million edges. An edge is kept once, with its smaller vertex.
/// Where two bodies touch, the wall between them doesn't count among the faces of its edges.
class LitEdgeTable {
public:
    class Builder;

    struct Edge {
        /// The larger vertex.
        std::uint32_t m_nTo;
        /// Of its faces among those of all edges.
        std::uint32_t m_nFirstFace;
    };

    /// 0 for an empty table.
    std::size_t GetVertexCount() const {
        return m_firstEdges.empty() ? 0 : m_firstEdges.size() - 1;
    }
    /// Edges from the vertex to larger ones, in their order.
    std::span<const Edge> GetEdges(std::uint32_t vertex) const {
        return {m_edges.data() + m_firstEdges[vertex], m_edges.data() + m_firstEdges[vertex + 1]};
    }
    /// Calls `visit(vertex, edge)` for every edge, in that order.
    template <class Visit>
    void ForEachEdge(Visit visit) const {
        for (std::uint32_t vertex = 0; vertex < GetVertexCount(); ++vertex)
            for (const Edge& edge : GetEdges(vertex))
                visit(vertex, edge);
    }
    /// One face for the edge of a border, two inside a surface.
    std::size_t CountFaces(const Edge& edge) const {
        return (&edge + 1)->m_nFirstFace - edge.m_nFirstFace;
    }
    /// Of length 1, in the order of the faces; segments of lines have (1, 0, 0), and a triangle
    /// too thin to have a normal has that of a neighbour.
    const sglVec3f& GetNormal(const Edge& edge, std::size_t face) const {
        return m_normals[m_faces[edge.m_nFirstFace + face]];
    }
    /// Null when no edge joins the vertices.
    const Edge* FindEdge(std::uint32_t a, std::uint32_t b) const;

private:
    // Of each vertex, and one behind the last.
    std::vector<std::uint32_t> m_firstEdges;
    // With one more behind the last, which only ends its faces.
    std::vector<Edge> m_edges;
    std::vector<std::uint32_t> m_faces;
    std::vector<sglVec3f> m_normals;
};

/// Empty for a set without triangles or line strips.
LitEdgeTable BuildEdgeTable(const sglGeoSet* set);

/// Several sets as one mesh: vertices at the same place are one, unless their normals differ.
struct CLitMapSegment {
    LitEdgeTable m_table;
    /// Of all sets, one after the other; edges name the first of those that are one.
    std::vector<sglVec3f> m_vertices;
    /// Empty unless they were asked for and every set is one of single-indexed strips with normals.
    std::vector<sglVec3f> m_normals;
};
CLitMapSegment BuildSegmentMap(const std::vector<sglRef<sglDrawable>>& drawables, bool withNormals);

/// The same, with normals, and with the borders of its sets.
struct LitMergedEdges : CLitMapSegment {
    /// Edges, smaller vertex first, in ascending order, that are the border of one set alone; a
    /// list for each set.
    using Borders = std::vector<std::pair<std::uint32_t, std::uint32_t>>;
    std::vector<Borders> m_borders;
};
LitMergedEdges BuildMergedEdgeTable(const std::vector<sglRef<sglDrawable>>& drawables);
