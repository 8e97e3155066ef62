#pragma once

#include "sgl/geosets/sglGeoSet.h"

/// A copy with arrays of its own, so that it can be changed without changing the source. It has
/// floats for vertices, a normal for each vertex, one colour (lines and points only) and the
/// source's statelets. Null for an empty set and for any but triangles, their indexed and
/// single-indexed strips, indexed triangles, line strips and points.
sglRef<sglGeoSet> CopyGeoSet(const sglDrawable* drawable);
