/*
 * Hands the size limits, fade threshold and distance attenuation of points to OpenGL, where it
 * supports them, and gives the default values an index that the state cache can compare.
 */
#include "sgl/state/sglPointParameters.h"

#include "sgl/sgl.h"

#include <GL/gl.h>

sglPointParameters::sglPointParameters(float constant, float linear, float quadratic,
                                       float fadeThreshold, float minimumSize, float maximumSize)
    : sglStatelet(sglStateletType::PointParameters),
      m_attenuation{constant, linear, quadratic},
      m_fadeThreshold(fadeThreshold),
      m_minimumSize(minimumSize),
      m_maximumSize(maximumSize) {
    // Attenuation 1, 0, 0 divides by 1 at every distance, so sizes stay as they are. The other
    // three are compared with the values that sgl holds at this moment.
    const bool isDefault = constant == 1 && linear == 0 && quadratic == 0 &&
                           fadeThreshold == sgl::s_point_fade_threshold &&
                           minimumSize == sgl::s_point_size_min &&
                           maximumSize == sgl::s_point_size_max;
    m_index = isDefault ? 0 : UniqueIndex;
}

void sglPointParameters::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "point param A = " << m_attenuation[0] << '\n'
           << indent << "point param B = " << m_attenuation[1] << '\n'
           << indent << "point param C = " << m_attenuation[2] << '\n'
           << indent << "fade threshold = " << m_fadeThreshold << '\n'
           << indent << "point min size = " << m_minimumSize << '\n'
           << indent << "point max size = " << m_maximumSize << '\n';
}

void sglPointParameters::apply(sglStateCache&) const {
    if (!sgl::s_point_parameters) return;
    sgl::glPointParameterf(GL_POINT_SIZE_MIN, m_minimumSize);
    sgl::glPointParameterf(GL_POINT_SIZE_MAX, m_maximumSize);
    sgl::glPointParameterf(GL_POINT_FADE_THRESHOLD_SIZE, m_fadeThreshold);
    // OpenGL multiplies the size by the square root of 1 / (A + B d + C d^2). With 0, 0, 0.25 at a
    // distance of 4 the divisor is 4, so a size of 8 becomes 4 before the limits clamp it.
    sgl::glPointParameterfv(GL_POINT_DISTANCE_ATTENUATION, m_attenuation);
}
