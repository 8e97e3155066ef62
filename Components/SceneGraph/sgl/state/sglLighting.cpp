/*
 * Switches OpenGL's lighting to match the flag of the base class.
 */
#include "sgl/state/sglLighting.h"

#include <GL/gl.h>

void sglLighting::apply(sglStateCache&) const {
    isOn() ? glEnable(GL_LIGHTING) : glDisable(GL_LIGHTING);
}
