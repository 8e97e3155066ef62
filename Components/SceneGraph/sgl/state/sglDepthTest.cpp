/*
 * Switches the depth test and its function. One table gives both the printed names and the
 * indices, so moving an entry changes the index of its function.
 */
#include "sgl/state/sglDepthTest.h"

#include "sgl/base/sglValueName.h"

namespace {

// The place of a function is its index.
constexpr sglValueName functions[] = {{GL_LESS, "eLESS"},         {GL_ALWAYS, "eALWAYS"},
                                      {GL_LEQUAL, "eLEQUAL"},     {GL_EQUAL, "eEQUAL"},
                                      {GL_GEQUAL, "eGEQUAL"},     {GL_GREATER, "eGREATER"},
                                      {GL_NOTEQUAL, "eNOTEQUAL"}, {GL_NEVER, "eNEVER"}};

} // namespace

sglDepthTest::sglDepthTest(GLenum function) : sglStatelet(sglStateletType::DepthTest) {
    setFunction(function);
}

void sglDepthTest::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "depth func: " << sglNameOf(functions, m_function, "unknown") << '\n';
}

void sglDepthTest::apply(sglStateCache&) const {
    // A test that lets everything pass is switched off instead. OpenGL then writes no depths
    // either, whatever the depth mask says.
    if (m_function == GL_ALWAYS) {
        glDisable(GL_DEPTH_TEST);
        return;
    }
    glDepthFunc(m_function);
    glEnable(GL_DEPTH_TEST);
}

void sglDepthTest::setFunction(GLenum function) {
    m_function = function;
    // GL_LESS, the default, is at place 0 and GL_LEQUAL at place 2.
    m_index = sglPlaceOf(functions, function, m_index);
}
