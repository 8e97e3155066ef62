#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <vector>

class sglMonoIndexedTriangleStripSet;

/// Triangles that share vertices: three indices each.
struct LitTriangles {
    std::vector<sglVec3f> positions;
    /// One a position.
    std::vector<sglVec3f> normals;
    std::vector<std::uint32_t> indices;

    /// Vertices at one place whose normals are alike become one; the arrays stay.
    void Weld();
    /// Drops the triangles without area that have a vertex twice, and the vertices that no triangle
    /// uses. The others are numbered in the order of their first use.
    void Compact();
};

struct LitTriangleStrips {
    /// Number of indices of each strip.
    std::vector<std::uint32_t> lengths;
    std::vector<std::uint32_t> indices;
};

/// The same triangles as strips, without any degenerate one. Large meshes are cut into pieces, so
/// that the work grows with their size.
LitTriangleStrips MakeTriangleStrips(const std::vector<std::uint32_t>& indices,
                                     std::size_t vertexCount);

/// Cuts the strips at triangles that have a vertex twice; all others keep their winding.
LitTriangleStrips SplitDegenerateStrips(const LitTriangleStrips& strips);

sglRef<sglMonoIndexedTriangleStripSet> MakeStripSet(const std::vector<sglVec3f>& positions,
                                                    const std::vector<sglVec3f>& normals,
                                                    const LitTriangleStrips& strips);
