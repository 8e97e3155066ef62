/*
 * Switches OpenGL to plain drawing for the lifetime of one object. The destructor undoes the
 * constructor's steps, so matrix pushes and pops made in between have to balance.
 */
#include "engine/passes/effects/LitPlainGLState.h"

#include "engine/render/gl/LitClipPlanes.h"
#include "sgl/draw/sglEntryPoints.h"

#include <GL/gl.h>

namespace {

constexpr GLenum PLAIN_MATRICES[] = {GL_TEXTURE, GL_PROJECTION, GL_MODELVIEW};

void SelectPlainUnit(int unit) {
    if (sgl::glActiveTexture) sgl::glActiveTexture(GLenum(GL_TEXTURE0 + unit));
}

} // namespace

LitPlainGLState::LitPlainGLState(int width, int height) {
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    // Counts down so that unit 0 is left active: the texture matrix pushed below is then the one
    // of unit 0.
    for (int unit = 3; unit >= 0; --unit) {
        SelectPlainUnit(unit);
        for (const GLenum capability : {GL_TEXTURE_2D, GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T,
                                        GL_TEXTURE_GEN_R, GL_TEXTURE_GEN_Q})
            glDisable(capability);
    }
    for (const GLenum matrix : PLAIN_MATRICES) {
        glMatrixMode(matrix);
        glPushMatrix();
        glLoadIdentity();
    }
    for (const GLenum capability :
         {GL_DEPTH_TEST, GL_STENCIL_TEST, GL_SCISSOR_TEST, GL_ALPHA_TEST, GL_BLEND, GL_LIGHTING,
          GL_CULL_FACE, GL_FOG, GL_POLYGON_STIPPLE, GL_POLYGON_OFFSET_FILL})
        glDisable(capability);
    LitDisableAllClipPlanes();
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glViewport(0, 0, width, height);
}

LitPlainGLState::~LitPlainGLState() {
    // The pop has to reach the texture stack of unit 0, whichever unit was selected meanwhile.
    SelectPlainUnit(0);
    for (const GLenum matrix : PLAIN_MATRICES) {
        glMatrixMode(matrix);
        glPopMatrix();
    }
    // Comes last, as it also brings back the matrix mode and the active unit, which the lines
    // above change.
    glPopAttrib();
}
