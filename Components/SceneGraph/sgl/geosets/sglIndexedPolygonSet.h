#pragma once

#include "sgl/geosets/sglIndexedGeoStripSet.h"

#include <GL/gl.h>

/// Convex polygons, each with the number of indices that its strip length says.
class sglIndexedPolygonSet : public sglIndexedGeoStripSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POLYGONS; }
    int getStatisticsKind() const override { return SGL_KIND_INDEXED_POLYGONS; }
    unsigned getPrimitiveMode() const override { return GL_POLYGON; }
};
