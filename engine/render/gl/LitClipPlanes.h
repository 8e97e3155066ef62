#pragma once

#include <GL/gl.h>

/// For what covers the screen whatever cuts the scene: cutting planes, the ground or a lens. The
/// caller pushes the GL_ENABLE_BIT or GL_TRANSFORM_BIT attributes.
inline void LitDisableAllClipPlanes() {
    constexpr GLenum COUNT = 6; // every driver has them
    for (GLenum plane = 0; plane < COUNT; ++plane)
        glDisable(GL_CLIP_PLANE0 + plane);
}
