/*
 * Prints the flag of an on/off state after what the base class prints.
 */
#include "sgl/state/sglBooleanStatelet.h"

#include "sgl/base/sglValueName.h"

void sglBooleanStatelet::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "sglBooleanStatelet: m_on = " << sglNameOf(m_on) << '\n';
}
