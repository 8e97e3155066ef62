#pragma once

#include "sgl/geosets/sglIndexedGeoStripSet.h"

#include <GL/gl.h>

/// Triangle strips with indices of their own for each attribute.
class sglIndexedTriangleStripSet : public sglIndexedGeoStripSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POLYGONS; }
    unsigned getNumTriangles() const override { return countStripTriangles(); }
    int getStatisticsKind() const override { return SGL_KIND_INDEXED_TRIANGLE_STRIPS; }
    unsigned getPrimitiveMode() const override { return GL_TRIANGLE_STRIP; }
};
