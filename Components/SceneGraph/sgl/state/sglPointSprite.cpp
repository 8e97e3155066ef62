/*
 * Switches point sprites on or off where OpenGL has them.
 */
#include "sgl/state/sglPointSprite.h"

#include "sgl/sgl.h"

#include <GL/gl.h>

void sglPointSprite::apply(sglStateCache&) const {
    if (!sgl::s_point_sprite) return;
    isOn() ? glEnable(GL_POINT_SPRITE) : glDisable(GL_POINT_SPRITE);
}
