/*
 * One corner a primitive and no indices: n points take the first n vertices, and triangle probing
 * skips them.
 */
#pragma once

#include "sgl/geosets/sglGeoSet.h"

#include <GL/gl.h>

/// Independent points.
class sglPointSet : public sglGeoSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_POINTS; }
    int getStatisticsKind() const override { return SGL_KIND_POINTS; }
    unsigned getPrimitiveMode() const override { return GL_POINTS; }
    unsigned getVerticesPerPrimitive() const override { return 1; }
};
