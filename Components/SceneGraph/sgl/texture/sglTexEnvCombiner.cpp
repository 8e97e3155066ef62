/*
 * Prints the parameters of GL_COMBINE or sends them to the active unit, with one helper for both
 * the colour and the alpha function.
 */
#include "sgl/texture/sglTexEnvCombiner.h"

void sglTexEnvCombiner::print(std::ostream& stream, const std::string& indent) const {
    sglObject::print(stream, indent);
    const auto printFunction = [&](const Function& function, const char* name) {
        stream << indent << name << " function = 0x" << std::hex << function.function
               << ", scale = " << std::dec << function.scale << '\n';
        for (int i = 0; i < function.argumentCount; ++i)
            stream << indent << "  argument " << i << ": source = 0x" << std::hex
                   << function.sources[i] << ", operand = 0x" << function.operands[i] << std::dec
                   << '\n';
    };
    printFunction(rgb, "rgb");
    printFunction(alpha, "alpha");
}

void sglTexEnvCombiner::apply() const {
    // The float call serves for enums as well as scales; enum values are small enough for a float
    // to hold exactly.
    const auto set = [](GLenum name, float value) { glTexEnvf(GL_TEXTURE_ENV, name, value); };
    // The names of the three arguments follow each other: GL_SOURCE0_RGB + 1 is GL_SOURCE1_RGB.
    // The count must not exceed 3, the size of the arrays.
    const auto setArguments = [&](const Function& function, GLenum source, GLenum operand) {
        for (int i = 0; i < function.argumentCount; ++i) {
            set(source + i, float(function.sources[i]));
            set(operand + i, float(function.operands[i]));
        }
    };
    set(GL_COMBINE_RGB, float(rgb.function));
    set(GL_RGB_SCALE, rgb.scale);
    setArguments(rgb, GL_SOURCE0_RGB, GL_OPERAND0_RGB);
    set(GL_COMBINE_ALPHA, float(alpha.function));
    set(GL_ALPHA_SCALE, alpha.scale);
    setArguments(alpha, GL_SOURCE0_ALPHA, GL_OPERAND0_ALPHA);
}
