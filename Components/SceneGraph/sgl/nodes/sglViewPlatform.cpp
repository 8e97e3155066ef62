/*
 * Derives the view matrix from the place of a camera's node in the graph. The matrix is computed
 * at each call by climbing to the root, so it follows every transform above without any notice of
 * change. The platform itself draws nothing.
 */
#include "sgl/nodes/sglViewPlatform.h"

#include "sgl/nodes/sglGroup.h"

namespace {

template <typename T>
sglMatrix<T> viewMatrix(const sglNode& platform, bool rotated) {
    sglMatrix<T> matrix;
    // Follows the first parent at each level: a platform that hangs under several groups sees from
    // the first one only. Plain groups are asked as well as transforms.
    for (const sglNode* node = platform.getParent(0); node; node = node->getParent(0))
        node->applyInverse(matrix);
    // Rows (1 0 0 0), (0 0 -1 0), (0 1 0 0), (0 0 0 1).
    if (rotated) matrix = matrix * sglMatrix<T>{{1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1}};
    return matrix;
}

} // namespace

sglViewPlatform::sglViewPlatform(sglCamera* camera) : m_camera(camera) {}

void sglViewPlatform::print(std::ostream& stream, const std::string& indent) const {
    const char* const line = ".....................................";
    sglNode::print(stream, indent);
    stream << indent << "rotx_mode " << (m_rotated ? "enabled" : "disabled") << '\n'
           << indent << line << '\n';
    if (m_camera) m_camera->print(stream, indent);
    stream << indent << line << '\n';
}

sglViewPlatform* sglViewPlatform::clone(unsigned mode) const {
    auto* copy = new sglViewPlatform(m_camera.get());
    copyTo(*copy, mode);
    // The rotation belongs to this class, so the base's copyTo doesn't carry it over.
    copy->m_rotated = m_rotated;
    return copy;
}

void sglViewPlatform::computeBound() {
    m_bound = {};
    // Clears the bit of the bound alone and leaves a geometry bit standing.
    m_dirty &= ~SGL_DIRTY_BOUND;
}

void sglViewPlatform::getViewMatrix(sglMatrixf& matrix) const {
    matrix = viewMatrix<float>(*this, m_rotated);
}

void sglViewPlatform::getViewMatrix(sglMatrixd& matrix) const {
    matrix = viewMatrix<double>(*this, m_rotated);
}
