#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

class sglDrawable;
class sglGeoSet;

/// Whether each corner has the normal that the surface has there. Normals that were guessed from
/// the triangles say no more than these.
bool HasNormalsOfSurface(const sglGeoSet& set);

/// Tells edges between flat faces, such as those of a polygonal pocket, from chords along a round
/// one, by the normals of the mesh.
class LitFlatSides {
public:
    /// Of the edges between some points of the mesh.
    LitFlatSides(const std::vector<sglRef<sglDrawable>>& mesh, std::span<const sglVec3f> points);

    /// Nothing where normals say neither: there are none, or the edge is no crease between two
    /// faces.
    std::optional<bool> IsFlat(const sglVec3f& from, const sglVec3f& to) const;
    /// Whether the edges part a round face from two flat ones, which meet at the corner: those of a
    /// nut that is chamfered. The end of a shaft is a single one.
    bool IsBetweenFlatFaces(const sglVec3f& from, const sglVec3f& corner, const sglVec3f& to) const;

private:
    struct Hash {
        std::size_t operator()(const sglVec3f& point) const;
    };
    struct Edge {
        int m_nFaces = 0;
        bool m_bFlat = true;
        bool m_bCrease = false;
        sglVec3f m_normal;
        /// Of a flat face, if there is one.
        sglVec3f m_flatNormal;
    };

    std::optional<std::uint32_t> FindPoint(const sglVec3f& point) const;
    const Edge* FindEdge(const sglVec3f& from, const sglVec3f& to) const;
    void AddFaces(const sglGeoSet& set);

    std::unordered_map<sglVec3f, std::uint32_t, Hash> m_points;
    /// By the numbers of their points, the smaller first.
    std::map<std::pair<std::uint32_t, std::uint32_t>, Edge> m_edges;
};
