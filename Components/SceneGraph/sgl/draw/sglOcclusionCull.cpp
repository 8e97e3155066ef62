/*
 * Carries one flag as a statelet: the base class gets it too, and `print` adds it by name.
 */
#include "sgl/draw/sglOcclusionCull.h"

#include "sgl/base/sglValueName.h"

sglOcclusionCull::sglOcclusionCull(bool on)
    : sglStatelet(sglStateletType::OcclusionCull, on), m_on(on) {}

void sglOcclusionCull::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "sglOcclusionCull: m_on = " << sglNameOf(m_on) << '\n';
}
