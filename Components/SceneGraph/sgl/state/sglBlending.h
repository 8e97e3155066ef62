#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// How a new colour mixes with the one already there.
class sglBlending : public sglStatelet {
public:
    /// `opacity` is what GL_CONSTANT_ALPHA stands for.
    explicit sglBlending(GLenum source = GL_SRC_ALPHA, GLenum destination = GL_ONE_MINUS_SRC_ALPHA,
                         bool on = false, float opacity = 1);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    bool isOn() const { return m_on; }
    GLenum getSource() const { return m_source; }
    void set(GLenum source, GLenum destination, bool on);

private:
    GLenum m_source;
    GLenum m_destination;
    float m_opacity;
    bool m_on;
};
