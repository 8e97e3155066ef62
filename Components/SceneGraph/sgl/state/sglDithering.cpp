/*
 * Switches OpenGL's dithering to match the flag of the base class.
 */
#include "sgl/state/sglDithering.h"

#include <GL/gl.h>

void sglDithering::apply(sglStateCache&) const {
    isOn() ? glEnable(GL_DITHER) : glDisable(GL_DITHER);
}
