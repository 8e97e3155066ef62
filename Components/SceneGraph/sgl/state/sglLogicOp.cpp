/*
 * Switches OpenGL's logic operation on colours. One table gives the printed names and the indices,
 * and apply() relies on the index that setOperation() has found there.
 */
#include "sgl/state/sglLogicOp.h"

#include "sgl/base/sglValueName.h"

namespace {

// The place of an operation is its index.
constexpr sglValueName operations[] = {{GL_COPY, "eCOPY"},
                                       {GL_CLEAR, "eCLEAR"},
                                       {GL_SET, "eSET"},
                                       {GL_COPY_INVERTED, "eCOPY_INVERTED"},
                                       {GL_NOOP, "eNOOP"},
                                       {GL_INVERT, "eINVERT"},
                                       {GL_AND, "eAND"},
                                       {GL_NAND, "eNAND"},
                                       {GL_OR, "eOR"},
                                       {GL_NOR, "eNOR"},
                                       {GL_XOR, "eXOR"},
                                       {GL_EQUIV, "eEQUIV"},
                                       {GL_AND_REVERSE, "eAND_REVERSE"},
                                       {GL_AND_INVERTED, "eAND_INVERTED"},
                                       {GL_OR_REVERSE, "eOR_REVERSE"},
                                       {GL_OR_INVERTED, "eOR_INVERTED"}};

} // namespace

sglLogicOp::sglLogicOp(GLenum operation) : sglStatelet(sglStateletType::LogicOp) {
    setOperation(operation);
}

void sglLogicOp::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "logic op: " << sglNameOf(operations, m_operation, "unknown") << '\n';
}

void sglLogicOp::apply(sglStateCache&) const {
    // Index 0 is GL_COPY, which only replaces the old colour, so the logic operation can be off.
    // It shouldn't stay on for that: OpenGL does no blending while it is enabled. Another entry at
    // the top of the table would be switched off in its place.
    if (m_index == 0) {
        glDisable(GL_COLOR_LOGIC_OP);
        return;
    }
    glLogicOp(m_operation);
    glEnable(GL_COLOR_LOGIC_OP);
}

void sglLogicOp::setOperation(GLenum operation) {
    m_operation = operation;
    // GL_COPY gives 0 and GL_INVERT gives 5.
    m_index = sglPlaceOf(operations, operation, m_index);
}
