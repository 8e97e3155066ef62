#pragma once

#include "sgl/sglVec.h"

#include <cstddef>
#include <cstdint>

class sglGeode;

/// Smooth normals for meshes that have none. Faces that meet at less than about 37 degrees are
/// averaged, so that edges stay sharp. Indices must lie within the positions.
/// @{
/// Three normals a triangle, in the order of the indices.
void CreaseNormalsIndexedTriangles(const sglVec3f* positions, const std::uint32_t* indices,
                                   std::size_t triangles, sglVec3f* normals);
/// A normal for each of the `rows` indices.
void CreaseNormalsIndexedStrips(const sglVec3f* positions, const std::uint32_t* lengths,
                                const std::uint32_t* indices, std::size_t strips, std::size_t rows,
                                sglVec3f* normals);
/// A normal for each vertex.
void CreaseNormalsMonoIndexedStrips(const sglVec3f* positions, const std::uint32_t* lengths,
                                    const std::uint32_t* indices, std::size_t strips,
                                    std::size_t vertices, sglVec3f* normals);
/// A normal for each vertex of triangles that share none; corners at one place count as shared.
void CreaseNormalsTriangles(const sglVec3f* positions, std::size_t vertices, sglVec3f* normals);
/// @}

/// Snaps together the vertices of the geode's single-index strips that lie closer than so many
/// percent of its size, at most 10.
void SnapStripSetVertices(sglGeode* geode, double percentage);
