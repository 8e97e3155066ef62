/*
 * Declares the statelet for the alpha test, whose function and reference change only together
 * through set.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// Drops pixels by their alpha.
class sglAlphaTest : public sglStatelet {
public:
    // The defaults let every pixel pass, and apply then disables the test.
    explicit sglAlphaTest(GLenum function = GL_ALWAYS, float reference = 0);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    GLenum getFunction() const { return m_function; }
    /// The reference is clamped to 0..1.
    void set(GLenum function, float reference);

private:
    GLenum m_function;
    float m_reference;
};
