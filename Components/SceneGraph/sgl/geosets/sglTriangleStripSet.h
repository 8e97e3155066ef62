/*
 * Marks a strip geoset as polygons drawn with GL_TRIANGLE_STRIP, and leaves the counts of
 * triangles and vertices to its base class.
 */
#pragma once

#include "sgl/geosets/sglGeoStripSet.h"

#include <GL/gl.h>

/// Triangle strips over consecutive vertices.
class sglTriangleStripSet : public sglGeoStripSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POLYGONS; }
    int getStatisticsKind() const override { return SGL_KIND_TRIANGLE_STRIPS; }
    unsigned getPrimitiveMode() const override { return GL_TRIANGLE_STRIP; }
};
