#pragma once

#include "sgl/geosets/sglMonoIndexedGeoStripSet.h"

#include <GL/gl.h>

/// Triangle strips with one index array: the form in which loaded CAD geometry travels.
class sglMonoIndexedTriangleStripSet : public sglMonoIndexedGeoStripSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POLYGONS; }
    unsigned getNumTriangles() const override { return countStripTriangles(); }
    int getStatisticsKind() const override { return SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS; }
    unsigned getPrimitiveMode() const override { return GL_TRIANGLE_STRIP; }
};
