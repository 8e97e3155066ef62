/*
 * Names the primitive as a line strip; the base class supplies the lengths, and triangle probing
 * passes these sets by.
 */
#pragma once

#include "sgl/geosets/sglGeoStripSet.h"

#include <GL/gl.h>

/// Polylines: outlines, edges, curves.
class sglLineStripSet : public sglGeoStripSet {
public:
    sglPrimitiveClass getPrimitiveClass() const override { return SGL_LINES; }
    int getStatisticsKind() const override { return SGL_KIND_LINE_STRIPS; }
    unsigned getPrimitiveMode() const override { return GL_LINE_STRIP; }
};
