/*
 * Loads a texture matrix for one unit. setMatrix decides beforehand whether the matrix differs
 * from the identity, and apply relies on that.
 */
#include "sgl/texture/sglTextureMatrix.h"

#include <GL/gl.h>

sglTextureMatrix::sglTextureMatrix() : sglTexturingStatelet(sglStateletType::TextureMatrix) {}

void sglTextureMatrix::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "matrix = (";
    for (int i = 0; i < 16; ++i)
        stream << (i % 4 == 0 ? "(" : ",") << m_matrix[i] << (i % 4 == 3 ? ")" : "");
    stream << ")\n";
}

void sglTextureMatrix::apply(sglStateCache&, unsigned unit) const {
    selectUnit(unit);
    glMatrixMode(GL_TEXTURE);
    if (m_on)
        glLoadMatrixf(m_matrix.data());
    else
        glLoadIdentity();
    // The matrix mode is shared GL state; left at GL_TEXTURE, later changes meant for the
    // modelview matrix would land here.
    glMatrixMode(GL_MODELVIEW);
}

void sglTextureMatrix::setMatrix(const sglMatrixf* matrix) {
    m_matrix = matrix ? *matrix : sglMatrixf();
    m_on = !Matrix4x4IsNear(m_matrix, sglIdentity<float>, 1e-7f);
    m_index = m_on ? UniqueIndex : 0;
}
