#pragma once

#include "engine/geometry/mesh/LitMeshTopology.h"
#include "engine/geometry/outline/LitEdgeSet.h"

/// Turns triangles into the lines along their creases and open borders. It only reads the sets that
/// it is given, and works on any thread.
class CLitOutline {
public:
    /// Each is null when there is no such edge.
    struct Lines {
        sglRef<sglLineStripSet> m_sharp;
        /// Where two sets, which stand for two modelled faces, meet without a crease.
        sglRef<sglLineStripSet> m_smooth;
    };

    /// Faces whose normals differ by more than the angle, in radians, meet in a crease.
    explicit CLitOutline(float angle = 0.6f) : m_fCosine(std::cos(angle)) {}

    /// All sets as one mesh.
    Lines BuildGeodeOutline(const std::vector<sglRef<sglDrawable>>& drawables) const;
    /// The sharp lines of one set of triangles; null without any and for other sets.
    sglRef<sglLineStripSet> BuildGeoSetOutline(const sglGeoSet& set) const;

    /// Unlit, smoothed and translucent, as outlines are drawn; the width is in pixels.
    static void ApplyLook(sglDrawable& lines, float width = 1.5f);

private:
    struct Edges {
        LitEdgeSet m_sharp;
        LitEdgeSet m_smooth;
    };

    bool IsCrease(const LitEdgeTable& table, const LitEdgeTable::Edge& edge) const;
    /// Vertices with normals of their own are doubled along creases, which are borders then.
    Edges ClassifyEdges(const LitEdgeTable& table, std::span<const LitEdgeSet> faceBorders,
                        bool hasNormals) const;
    static sglRef<sglLineStripSet> BuildLineSet(LitEdgeSet edges, std::span<const sglVec3f> points);

    float m_fCosine;
};
