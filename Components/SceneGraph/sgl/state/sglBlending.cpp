/*
 * Hands the blend factors and a constant opacity to OpenGL, and leaves the rest of blending to the
 * state cache. The constructor goes through set(), as later changes do, so the index from the base
 * class stays in step with the on flag.
 */
#include "sgl/state/sglBlending.h"

#include "sgl/base/sglValueName.h"
#include "sgl/state/sglStateCache.h"

sglBlending::sglBlending(GLenum source, GLenum destination, bool on, float opacity)
    : sglStatelet(sglStateletType::Blending), m_opacity(opacity) {
    set(source, destination, on);
}

void sglBlending::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName names[] = {{GL_ZERO, "eZERO"},
                                             {GL_ONE, "eONE"},
                                             {GL_SRC_COLOR, "eSRC_COLOR"},
                                             {GL_ONE_MINUS_SRC_COLOR, "eONE_MINUS_SRC_COLOR"},
                                             {GL_SRC_ALPHA, "eSRC_ALPHA"},
                                             {GL_ONE_MINUS_SRC_ALPHA, "eONE_MINUS_SRC_ALPHA"},
                                             {GL_DST_ALPHA, "eDST_ALPHA"},
                                             {GL_ONE_MINUS_DST_ALPHA, "eONE_MINUS_DST_ALPHA"},
                                             {GL_DST_COLOR, "eDST_COLOR"},
                                             {GL_ONE_MINUS_DST_COLOR, "eONE_MINUS_DST_COLOR"},
                                             {GL_SRC_ALPHA_SATURATE, "eSRC_ALPHA_SATURATE"}};
    stream << indent << "blending " << (m_on ? "on" : "off") << '\n'
           << indent << "blend src func = " << sglNameOf(names, m_source) << '\n'
           << indent << "blend dst func = " << sglNameOf(names, m_destination) << '\n';
}

void sglBlending::apply(sglStateCache& cache) const {
    // The factors are sent even when m_on is false. GL_BLEND isn't switched here; the cache is
    // told last, when they are in place.
    glBlendFunc(m_source, m_destination);
    // Only the alpha of the constant colour carries the opacity, so GL_CONSTANT_COLOR as a factor
    // would mean black.
    glBlendColor(0, 0, 0, m_opacity);
    cache.updateBlending();
}

void sglBlending::set(GLenum source, GLenum destination, bool on) {
    m_source = source;
    m_destination = destination;
    m_on = on;
    // Off is index 0 whatever the factors are. The opacity stays as constructed.
    m_index = on ? UniqueIndex : 0;
}
