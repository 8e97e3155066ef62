/*
 * Lists lights with their matrices and, in `apply`, hands them to OpenGL in that order, up to the
 * number it has.
 */
#include "sgl/draw/sglLightProcessor.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/nodes/sglLight.h"

#include <algorithm>

void sglDefaultLightProcessor::addLight(const sglMatrixf& modelView, const sglLight* light) {
    if (light) m_lights.push_back({modelView, light});
}

void sglDefaultLightProcessor::apply() {
    const std::size_t count = std::min(m_lights.size(), std::size_t(sgl::s_num_lights));
    for (std::size_t i = 0; i < count; ++i) {
        // OpenGL transforms a light's position by the modelview matrix current when it is set, so
        // the matrix must come first.
        glLoadMatrixf(m_lights[i].modelView.data());
        m_lights[i].light->apply(GLenum(GL_LIGHT0 + i));
        glEnable(GLenum(GL_LIGHT0 + i));
    }
}
