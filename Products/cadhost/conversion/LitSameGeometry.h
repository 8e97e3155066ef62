#pragma once

#include <cstddef>

class CLitActorMesh;
class sglGeoSet;

/// Whether two meshes look the same but for their place and, where each has a single colour, that
/// colour. The comparison is exact and takes the geometry as it came, whatever colours groups have
/// given it since.
bool IsSameGeometry(const CLitActorMesh& a, const CLitActorMesh& b);
/// The same for their triangles alone.
bool IsSameGeoSet(const sglGeoSet& a, const sglGeoSet& b);
/// Equal for meshes with the same geometry.
std::size_t HashGeometry(const CLitActorMesh& mesh);
