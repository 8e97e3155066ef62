#pragma once

class CLitFrame;
class sglGeoSet;

/// Gives an indexed set new arrays without the vertices, normals, colours and texture coordinates
/// that no primitive uses; those that stay keep their order. Other sets that share the former
/// arrays are not affected. Nothing for null and for sets without indices.
void CompactGeoSetVertices(sglGeoSet* set);

/// The least z, in the coordinates of `measured`, of the vertices that are drawn of a set placed by
/// `placed`; the largest double without any. The set stays as it is.
double GetLowestZInFrame(const sglGeoSet* set, const CLitFrame& placed, const CLitFrame& measured);
