#pragma once

#include "sgl/geosets/sglDrawable.h"

/// A drawable of the scene graph whose drawing is a virtual operation.
class CLitDrawHack : public sglDrawable {
public:
    CLitDrawHack();

protected:
    /// Draws at once, in the state that OpenGL is in.
    virtual void drawImpl(const sglTexCoordList&) {}
};
