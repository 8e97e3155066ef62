#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglMatrix.h"

#include <vector>

class sglDrawable;

/// Around the outermost points of round faces, once the mesh is placed so. They lie between its
/// corners, as its normals tell, but no farther from it than the chordal error: a flat face may
/// have bent normals, too, so that it seems to pass smoothly into others.
CLitBBox FindRoundExtent(const std::vector<sglRef<sglDrawable>>& mesh, const sglMatrixf& place,
                         double chordalError);
