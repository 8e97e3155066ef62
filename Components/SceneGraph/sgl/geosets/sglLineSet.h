/*
 * With two corners a primitive and no indices, 5 lines take the first 10 vertices; being lines,
 * they are skipped by triangle probing.
 */
#pragma once

#include "sgl/geosets/sglGeoSet.h"

#include <GL/gl.h>

/// Independent lines, two vertices each.
class sglLineSet : public sglGeoSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_LINES; }
    int getStatisticsKind() const override { return SGL_KIND_LINES; }
    unsigned getPrimitiveMode() const override { return GL_LINES; }
    unsigned getVerticesPerPrimitive() const override { return 2; }
};
