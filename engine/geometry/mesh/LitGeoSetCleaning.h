#pragma once

class sglGeoSet;

/// Has the normals and texture coordinates of indexed triangles and strips follow the indices of
/// the vertices, so that equal shapes have equal arrays. A set with a vertex that has several
/// normals or coordinates stays as it is, like all other sets.
void CleanGeoSet(sglGeoSet& set);
