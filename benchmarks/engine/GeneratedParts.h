#pragma once

#include "sgl/nodes/sglGroup.h"

#include <cstddef>
#include <string>

namespace bench {

/// The form of the parts' meshes.
enum class MeshForm {
    Triangles, ///< indexed
    Strips,    ///< with one index array: how geometry travels that a CAD system has tessellated
};

/// Parts of 1,000 triangles, each with a shape of its own: a ball whose vertices are moved by
/// seeded noise. They hang under transforms and carry what a document needs.
sglRef<sglGroup> makeParts(int count, MeshForm form);
/// Under which the geometry of a part is found.
std::string partIdentifier(int part);

/// Bytes of the vertex and index arrays below the node, each counted once.
std::size_t measureArrays(const sglNode& node);

} // namespace bench
