/*
 * Copies OpenGL's matrices and viewport and converts from that copy, so that only Capture needs a
 * context. GLU converts single points, and vectors and boxes are built from such points. The tests
 * for what is visible work on rows of projection times modelview instead, and don't check that
 * something was captured.
 */
#include "engine/render/renderer/LitMatRender.h"

#include "platform/GlContext.h"

#include <algorithm>
#include <cmath>

#include <GL/glu.h>

bool CLitMatRender::Capture() {
    m_bCaptured = platform::GlContext::current() != nullptr;
    if (!m_bCaptured) return false;
    glMatrixMode(GL_MODELVIEW);
    glGetDoublev(GL_PROJECTION_MATRIX, m_projection.data());
    glGetDoublev(GL_MODELVIEW_MATRIX, m_modelView.data());
    glGetIntegerv(GL_VIEWPORT, m_viewport.data());
    return true;
}

sglVec3f CLitMatRender::GetProjected(const sglVec3f& point, bool fromTop) const {
    if (!m_bCaptured) return {};
    double x = 0, y = 0, depth = 0;
    if (!gluProject(point[0], point[1], point[2], m_modelView.data(), m_projection.data(),
                    m_viewport.data(), &x, &y, &depth))
        return point;
    return {float(x), float(fromTop ? GetHeight() - y : y), float(depth)};
}

sglVec3f CLitMatRender::GetUnProjected(const sglVec3f& windowPoint, bool fromTop) const {
    if (!m_bCaptured) return {};
    const double fromBottom = fromTop ? GetHeight() - windowPoint[1] : windowPoint[1];
    double x = 0, y = 0, z = 0;
    if (!gluUnProject(windowPoint[0], fromBottom, windowPoint[2], m_modelView.data(),
                      m_projection.data(), m_viewport.data(), &x, &y, &z))
        return windowPoint;
    return {float(x), float(y), float(z)};
}

sglVec3f CLitMatRender::GetProjectedFromOrigin(const sglVec3f& vector, bool fromTop) const {
    return GetProjected(vector, fromTop) - GetProjected({}, fromTop);
}

sglVec3f CLitMatRender::UnProjectVector(const sglVec3f& windowPoint, const sglVec3f& windowVector,
                                        bool fromTop) const {
    // The third coordinate of windowVector plays no part: both ends keep the depth of windowPoint.
    const sglVec3f end{windowPoint[0] + windowVector[0], windowPoint[1] + windowVector[1],
                       windowPoint[2]};
    return GetUnProjected(end, fromTop) - GetUnProjected(windowPoint, fromTop);
}

CLitBBox CLitMatRender::ProjectBox(const CLitBBox& box, bool fromTop) const {
    CLitBBox projected(true);
    std::vector<sglVec3f> corners;
    box.GetCorners(corners);
    for (const sglVec3f& corner : corners)
        projected.ExtendBy(GetProjected(corner, fromTop));
    return projected;
}

// One entry of projection times modelview. OpenGL stores matrices by columns, so row 3 and column
// 2 of either lie at 3 + 4 * 2 = 11.
double CLitMatRender::GetClip(int row, int column) const {
    double sum = 0;
    for (int i = 0; i < 4; ++i)
        sum += m_projection[row + 4 * i] * m_modelView[i + 4 * column];
    return sum;
}

// Takes the point's w in clip space, which is 1 everywhere without perspective.
bool CLitMatRender::IsInFront(const sglVec3f& point) const {
    return GetClip(3, 0) * point.x + GetClip(3, 1) * point.y + GetClip(3, 2) * point.z +
               GetClip(3, 3) >
           0;
}

// Measures each end by z + w in clip space, which is zero on the near plane and positive beyond
// it.
bool CLitMatRender::ClipToFront(sglVec3f& from, sglVec3f& to) const {
    const auto getDepth = [this](const sglVec3f& point) {
        double depth = GetClip(2, 3) + GetClip(3, 3);
        for (int i = 0; i < 3; ++i)
            depth += (GetClip(2, i) + GetClip(3, i)) * point[i];
        return depth;
    };
    const double first = getDepth(from), last = getDepth(to);
    if (first <= 0 && last <= 0) return false;
    // With depths of -1 and 3 the edge lies at -1 / (-1 - 3) = 0.25 of the way. Equal depths make
    // the division meaningless, but both are positive then and neither end is replaced.
    const sglVec3f edge = from + (to - from) * float(first / (first - last));
    if (first < 0) from = edge;
    if (last < 0) to = edge;
    return true;
}

sglPolytope<float> CLitMatRender::GetSeenSpace() const {
    // Room for wide lines at the edges.
    constexpr double MARGIN = 0.02;
    // Keeps x from -1.02 w to 1.02 w in clip space, and y likewise: four planes, none for near or
    // far. Dividing by the normal's length makes a plane's value at a point a distance in the
    // scene.
    sglPolytope<float> space;
    for (const int row : {0, 1})
        for (const int sign : {1, -1}) {
            sglVec4f plane;
            for (int i = 0; i < 4; ++i)
                plane[i] = float((1 + MARGIN) * GetClip(3, i) + sign * GetClip(row, i));
            space.planes[space.count++] = plane / plane.xyz().length();
        }
    return space;
}

CLitFrame CLitMatRender::GetModelViewFrame() const {
    CLitFrame frame;
    if (!m_bCaptured) return frame;
    sglMatrixf matrix;
    std::copy(m_modelView.begin(), m_modelView.end(), matrix.data());
    frame.SetInverseMatrix(matrix);
    return frame;
}

void CLitMatRender::SetClipRange(double a, double b) {
    // For -100 and 0.5, near becomes 0.5 and far 100. Capture leaves both alone.
    std::tie(m_dNear, m_dFar) = std::minmax({std::abs(a), std::abs(b)});
}
