/*
 * Sends four channel switches to OpenGL and packs them into one small index.
 */
#include "sgl/state/sglColorMask.h"

#include "sgl/base/sglValueName.h"

#include <GL/gl.h>

sglColorMask::sglColorMask(bool red, bool green, bool blue, bool alpha)
    : sglStatelet(sglStateletType::ColorMask) {
    set(red, green, blue, alpha);
}

void sglColorMask::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "color mask = (" << sglNameOf(m_red) << ", " << sglNameOf(m_green) << ", "
           << sglNameOf(m_blue) << ", " << sglNameOf(m_alpha) << ")\n";
}

void sglColorMask::apply(sglStateCache&) const { glColorMask(m_red, m_green, m_blue, m_alpha); }

void sglColorMask::set(bool red, bool green, bool blue, bool alpha) {
    m_red = red;
    m_green = green;
    m_blue = blue;
    m_alpha = alpha;
    // One bit for each channel that is left out, so writing all four is 0. With only blue and
    // alpha off it is 4 + 8 = 12.
    m_index = !red + 2 * !green + 4 * !blue + 8 * !alpha;
}
