/*
 * Keeps a clamped depth range and sends it to OpenGL.
 */
#include "sgl/state/sglDepthRange.h"

#include <algorithm>

#include <GL/gl.h>

sglDepthRange::sglDepthRange(double nearest, double farthest)
    : sglStatelet(sglStateletType::DepthRange) {
    set(nearest, farthest);
}

void sglDepthRange::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "depth range: " << m_nearest << ", " << m_farthest << '\n';
}

void sglDepthRange::apply(sglStateCache&) const { glDepthRange(m_nearest, m_farthest); }

void sglDepthRange::set(double nearest, double farthest) {
    m_nearest = std::clamp(nearest, 0., 1.);
    m_farthest = std::clamp(farthest, 0., 1.);
    // Tests the clamped values, so set(-1, 2) becomes 0 and 1 and still gets index 0. Any other
    // range, such as 0 to 0.5, gets UniqueIndex.
    m_index = m_nearest == 0 && m_farthest == 1 ? 0 : UniqueIndex;
}
