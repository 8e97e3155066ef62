/*
 * Switches the active texture unit where there are several.
 */
#include "sgl/texture/sglTexturingStatelet.h"

#include "sgl/sgl.h"

void sglTexturingStatelet::selectUnit(unsigned unit) {
    if (sgl::s_num_texture_units > 1) sgl::glActiveTexture(GL_TEXTURE0 + unit);
}
