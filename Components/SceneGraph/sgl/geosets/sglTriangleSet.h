/*
 * Describes a geoset drawn as GL_TRIANGLES: each primitive takes three vertices and is one
 * triangle, so 4 primitives use 12 vertices and count as 4 triangles.
 */
#pragma once

#include "sgl/geosets/sglGeoSet.h"

#include <GL/gl.h>

/// Independent triangles, three vertices each.
class sglTriangleSet : public sglGeoSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POLYGONS; }
    unsigned getNumTriangles() const override { return getNumPrimitives(); }
    int getStatisticsKind() const override { return SGL_KIND_TRIANGLES; }
    unsigned getPrimitiveMode() const override { return GL_TRIANGLES; }
    unsigned getVerticesPerPrimitive() const override { return 3; }
};
