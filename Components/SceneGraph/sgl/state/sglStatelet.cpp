/*
 * Prints the type before the index, since a wrapper learns its index in getType().
 */
#include "sgl/state/sglStatelet.h"

void sglStatelet::print(std::ostream& stream, const std::string& indent) const {
    sglObject::print(stream, indent);
    stream << indent << "sglStatelet: getType() = " << getType() << '\n'
           << indent << "sglStatelet: m_index = " << m_index << '\n';
}
