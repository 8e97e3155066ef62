/*
 * Prints the placeholder states; the shader program writes only its name and skips the base
 * class's print().
 */
#include "sgl/state/sglInertStatelets.h"

void sglShaderProgram::print(std::ostream& stream, const std::string& indent) const {
    stream << indent << "sglShaderProgram\n";
}

void sglVBO::print(std::ostream& stream, const std::string& indent) const {
    sglObject::print(stream, indent);
    stream << indent << "m_object: 0\n" << indent << "m_enabled: false\n";
}
