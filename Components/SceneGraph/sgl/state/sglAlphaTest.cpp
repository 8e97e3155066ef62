/*
 * Keeps a comparison function and a reference value and hands them to OpenGL's alpha test. The
 * constructor and later changes share set, which also derives the inherited m_index from the
 * function.
 */
#include "sgl/state/sglAlphaTest.h"

#include "sgl/base/sglValueName.h"

#include <algorithm>

sglAlphaTest::sglAlphaTest(GLenum function, float reference)
    : sglStatelet(sglStateletType::AlphaTest) {
    set(function, reference);
}

void sglAlphaTest::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    static constexpr sglValueName names[] = {{GL_NEVER, "eNEVER"},     {GL_LESS, "eLESS"},
                                             {GL_EQUAL, "eEQUAL"},     {GL_LEQUAL, "eLEQUAL"},
                                             {GL_GREATER, "eGREATER"}, {GL_NOTEQUAL, "eNOTEQUAL"},
                                             {GL_GEQUAL, "eGEQUAL"},   {GL_ALWAYS, "eALWAYS"}};
    stream << indent << "alpha func: " << sglNameOf(names, m_function, "unknown")
           << ", alpha_ref = " << m_reference << '\n';
}

void sglAlphaTest::apply(sglStateCache&) const {
    // A test that passes everything is switched off instead, and the reference is then not sent.
    if (m_function == GL_ALWAYS) {
        glDisable(GL_ALPHA_TEST);
        return;
    }
    glAlphaFunc(m_function, m_reference);
    glEnable(GL_ALPHA_TEST);
}

void sglAlphaTest::set(GLenum function, float reference) {
    m_function = function;
    m_reference = std::clamp(reference, 0.f, 1.f);
    // The reference has no influence on GL_ALWAYS and GL_NEVER, so each has a fixed index; for the
    // other functions it matters, and they get UniqueIndex.
    m_index = function == GL_ALWAYS ? 0 : function == GL_NEVER ? 1 : UniqueIndex;
}
