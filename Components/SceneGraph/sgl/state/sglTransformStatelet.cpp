/*
 * Loads a matrix into OpenGL and chooses from the scale flags how normals get back to unit length.
 */
#include "sgl/state/sglTransformStatelet.h"

#include "sgl/sgl.h"

#include <GL/gl.h>

namespace {

void loadMatrix(const sglMatrixf& matrix) { glLoadMatrixf(matrix.data()); }
void loadMatrix(const sglMatrixd& matrix) { glLoadMatrixd(matrix.data()); }

void enable(GLenum capability, bool on) { on ? glEnable(capability) : glDisable(capability); }

} // namespace

template <typename T>
void sglTransformStatelet<T>::apply(sglStateCache&) const {
    // Replaces the current matrix instead of multiplying it, so m_matrix has to hold the whole
    // accumulated transform.
    loadMatrix(m_matrix);
    // Without GL_RESCALE_NORMAL both are GL_NORMALIZE: the one to switch on comes last.
    const GLenum rescale = sgl::s_normal_rescale_mode;
    // GL_NORMALIZE copes with any scale, rescaling only with a uniform one; without a scale both
    // end up off.
    if (m_scale.nonUniform) {
        enable(rescale, false);
        enable(GL_NORMALIZE, true);
    } else {
        enable(GL_NORMALIZE, false);
        enable(rescale, m_scale.uniform);
    }
}

template <typename T>
sglVec4f sglTransformStatelet<T>::transformPoint(const sglVec3f& point) const {
    return sglVec4f(TransformVec4(sglVec3<T>(point), T(1), m_matrix));
}

template class sglTransformStatelet<float>;
template class sglTransformStatelet<double>;
