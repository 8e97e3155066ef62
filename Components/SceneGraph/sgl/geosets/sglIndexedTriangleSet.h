/*
 * Describes each primitive as one triangle with three indexed corners, so the number of triangles
 * is the number of primitives and rays can hit them.
 */
#pragma once

#include "sgl/geosets/sglIndexedGeoSet.h"

#include <GL/gl.h>

/// Independent triangles, three indices each.
class sglIndexedTriangleSet : public sglIndexedGeoSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POLYGONS; }
    unsigned getNumTriangles() const override { return getNumPrimitives(); }
    int getStatisticsKind() const override { return SGL_KIND_INDEXED_TRIANGLES; }
    unsigned getPrimitiveMode() const override { return GL_TRIANGLES; }
    unsigned getVerticesPerPrimitive() const override { return 3; }
};
