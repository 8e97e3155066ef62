/*
 * Declares the depth comparison as an OpenGL function value. Its index is derived from that value,
 * so changes have to go through setFunction(), as the constructor's do.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// How depths are compared; GL_ALWAYS draws over everything.
class sglDepthTest : public sglStatelet {
public:
    explicit sglDepthTest(GLenum function = GL_LESS);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }

    GLenum getFunction() const { return m_function; }
    void setFunction(GLenum function);

private:
    GLenum m_function;
};
