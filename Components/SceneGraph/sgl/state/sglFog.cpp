/*
 * Sends fog settings to OpenGL, or switches fog off. The settings are fixed by the constructor,
 * and so is the index: 0 without a mode, otherwise UniqueIndex.
 */
#include "sgl/state/sglFog.h"

#include "sgl/base/sglValueName.h"
#include "sgl/sgl.h"

sglFog::sglFog(GLenum mode, float start, float end, float density, GLenum distanceMode,
               const sglVec4f& color)
    : sglStatelet(sglStateletType::Fog, mode ? UniqueIndex : 0),
      m_mode(mode),
      m_start(start),
      m_end(end),
      m_density(density),
      m_distanceMode(distanceMode),
      m_color(color) {}

void sglFog::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName names[] = {
        {0, "disabled"}, {GL_EXP, "EXP"}, {GL_EXP2, "EXP2"}, {GL_LINEAR, "LINEAR"}};
    // A mode that isn't in the table gets no line at all, rather than a made-up name.
    if (const char* mode = sglNameOf(names, m_mode, nullptr))
        stream << indent << "fog mode: " << mode << '\n';
    stream << indent << "color:   " << m_color << '\n'
           << indent << "density: " << m_density << '\n'
           << indent << "start:   " << m_start << '\n'
           << indent << "end:     " << m_end << '\n';
    if (sgl::s_fog_distance)
        stream << indent << "EQ:     "
               << (m_distanceMode == GL_EYE_RADIAL_NV ? "eEYE_RADIAL" : "eEYE_PLANE_ABSOLUTE")
               << '\n';
}

void sglFog::apply(sglStateCache&) const {
    // Without a mode, the colour, density and distances in OpenGL stay as they were; the next fog
    // that is on sends its own.
    if (!m_mode) {
        glDisable(GL_FOG);
        return;
    }
    glFogi(GL_FOG_MODE, m_mode);
    glFogfv(GL_FOG_COLOR, m_color.data());
    glFogf(GL_FOG_DENSITY, m_density);
    glFogf(GL_FOG_START, m_start);
    glFogf(GL_FOG_END, m_end);
    // The distance mode belongs to an NVIDIA extension, and OpenGL reports an error for it where
    // that is missing.
    if (sgl::s_fog_distance) glFogi(GL_FOG_DISTANCE_MODE_NV, m_distanceMode);
    glEnable(GL_FOG);
}
