/*
 * Turns camera settings into a window on the near plane and hands that window to OpenGL. Each
 * setter stores the window with the near and far distances, then builds m_frustum from the same
 * values; apply() uses only the stored numbers, while getFrustum() serves the built volume. The
 * perspective camera can be set by angles or by a window, and m_explicitFrustum remembers which
 * came last.
 */
#include "sgl/nodes/sglCamera.h"

#include "sgl/base/sglOStream.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <GL/gl.h>

namespace {

using std::numbers::pi;

void printWindow(std::ostream& stream, const std::string& indent, const sglWindow& window) {
    stream << indent << "right/left = " << window.right << '/' << window.left << '\n'
           << indent << "bottom/top = " << window.bottom << '/' << window.top << '\n';
}

} // namespace

void sglCamera::print(std::ostream& stream, const std::string& indent) const {
    sglObject::print(stream, indent);
    stream << indent << "near/far = " << m_near << '/' << m_far << '\n';
}

// The window is about 0.0552 by 0.0414 to each side of the axis, from 0.1 * tan(22.5 degrees). The
// horizontal angle follows setPerspective's rule: pi/4 * 4/3 = pi/3.
sglPerspectiveCamera::sglPerspectiveCamera() : m_horizontalFieldOfView(pi / 3) {
    const double top = m_near * std::tan(pi / 8);
    m_window = {-top * 4 / 3, top * 4 / 3, -top, top};
    m_perspective.fieldOfView = pi / 4;
    buildFrustum("sglPerspectiveCamera::sglPerspectiveCamera error: ");
}

bool sglPerspectiveCamera::buildFrustum(const char* reporter) {
    if (m_frustum.buildPerspective(m_window.left, m_window.right, m_window.bottom, m_window.top,
                                   m_near, m_far))
        return true;
    sglOStream(SGL_WARNING) << reporter << "sglFrustum::buildPerspective failed" << std::endl;
    return false;
}

bool sglPerspectiveCamera::setPerspective(const Perspective& wanted) {
    const bool valid = wanted.fieldOfView > 0 && wanted.fieldOfView <= pi && wanted.aspect > 0 &&
                       wanted.near > 0 && wanted.far > 0;
    // Nothing may be stored before this test, as a refused call has to leave the camera as it was.
    // NaN fails the comparisons too.
    if (!valid) return false;
    m_explicitFrustum = false;
    m_perspective = wanted;
    // Planes given in the wrong order are swapped.
    m_near = std::min(wanted.near, wanted.far);
    m_far = std::max(wanted.near, wanted.far);

    double width = 0; // half of it, like the height
    double height = std::tan(wanted.fieldOfView / 2) * m_near;
    // For 90 degrees, near 1, aspect 0.5 and threshold 1, the half height starts at 1; the half
    // width becomes 1 and the half height 2, so the 90 degrees now span the width.
    if (wanted.aspectThreshold > wanted.aspect) {
        width = height * wanted.aspectThreshold;
        height = width / wanted.aspect;
        m_horizontalFieldOfView = wanted.fieldOfView / wanted.aspect;
    } else {
        width = height * wanted.aspect;
        m_horizontalFieldOfView = wanted.fieldOfView * wanted.aspect;
    }
    // `width` and `height` are halves, hence the 2. With a half width of 1, a shift of 0.5 moves
    // the edges from -1 and 1 to 0 and 2; a zoom of 0.5 then makes them 0 and 1.
    const double right = wanted.shift.x * 2 * width;
    const double down = wanted.shift.y * 2 * height;
    m_window = {(right - width) * wanted.zoom, (right + width) * wanted.zoom,
                (-height - down) * wanted.zoom, (height - down) * wanted.zoom};
    return buildFrustum("sglPerspectiveCamera error: ");
}

// Fills the argument even when it returns false; field of view, zoom and shift are then those of
// the last setPerspective or the constructor.
bool sglPerspectiveCamera::getPerspective(Perspective& perspective) const {
    perspective = m_perspective;
    perspective.aspect = m_frustum.aspect;
    perspective.near = m_near;
    perspective.far = m_far;
    return !m_explicitFrustum;
}

bool sglPerspectiveCamera::setFrustum(const sglWindow& window, double near, double far) {
    m_explicitFrustum = true;
    m_window = window;
    m_near = near;
    m_far = far;
    // The difference of two angles also suits windows off the axis: with near 1, edges -1 and 1
    // give 90 degrees, 0 and 1 give 45.
    m_horizontalFieldOfView = std::atan2(window.right, near) - std::atan2(window.left, near);
    return buildFrustum("sglPerspectiveCamera error: ");
}

void sglPerspectiveCamera::apply() const {
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glFrustum(m_window.left, m_window.right, m_window.bottom, m_window.top, m_near, m_far);
}

void sglPerspectiveCamera::print(std::ostream& stream, const std::string& indent) const {
    sglCamera::print(stream, indent);
    if (m_explicitFrustum)
        printWindow(stream, indent, m_window);
    else
        stream << indent << "fovy = " << m_frustum.fovy << '\n'
               << indent << "aspect = " << m_frustum.aspect << '\n';
}

// Passes the members' defaults through the setter, so that m_frustum is built as well.
sglOrthographicCamera::sglOrthographicCamera() { setOrtho(m_window, m_near, m_far); }

bool sglOrthographicCamera::setOrtho(const sglWindow& window, double near, double far) {
    // Stored before the build, so the new values stay even when it fails.
    m_window = window;
    m_near = near;
    m_far = far;
    if (m_frustum.buildOrtho(window.left, window.right, window.bottom, window.top, near, far))
        return true;
    sglOStream(SGL_WARNING) << "sglOrthographicCamera error: "
                            << "sglFrustum::buildOrtho failed" << std::endl;
    return false;
}

void sglOrthographicCamera::apply() const {
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(m_window.left, m_window.right, m_window.bottom, m_window.top, m_near, m_far);
}

void sglOrthographicCamera::print(std::ostream& stream, const std::string& indent) const {
    sglCamera::print(stream, indent);
    printWindow(stream, indent, m_window);
}
