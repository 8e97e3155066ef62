#pragma once

#include "sgl/sglVec.h"

#include <cstddef>
#include <cstdint>
#include <span>

/// What else vertices must share to be one.
struct LitWeldAttributes {
    /// One a vertex; null for none.
    const sglVec3f* normals = nullptr;
    /// How far the cosine between two normals may lie below 1.
    double normalTolerance = 0.1;
    /// For each texture unit a coordinate a vertex.
    std::span<const sglVec2f* const> texCoords = {};
    double texTolerance = 0.01;
};

/// Finds the vertices that are one: `representatives` gets, for each vertex, the index of the one
/// that stands for it, which stands for itself.
void WeldVertices(const sglVec3f* positions, std::size_t count, std::int32_t* representatives,
                  double tolerance, const LitWeldAttributes& attributes = {});
