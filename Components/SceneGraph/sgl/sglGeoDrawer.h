#pragma once

#include "sgl/sglGeoSet.h"

/// Draws drawables one after another in the current context, as OpenGL's state stands. Geometry
/// sets come from buffers that many of them share: they are bound when they change, and sets that
/// lie side by side are drawn with one call. Made for one draw pass, on the stack.
class sglGeoDrawer {
public:
    sglGeoDrawer();
    ~sglGeoDrawer() { release(); }
    sglGeoDrawer(const sglGeoDrawer&) = delete;
    sglGeoDrawer& operator=(const sglGeoDrawer&) = delete;

    /// A geometry set may be drawn later, by the next flush at the latest.
    void draw(sglDrawable& drawable, const sglStateSet& stateSet);
    /// Draws what is waiting. Call it before changing any state of OpenGL.
    void flush();
    /// As flush, and leaves buffers and client arrays as others expect them.
    void release();
};
