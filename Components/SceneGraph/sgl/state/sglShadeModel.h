#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// Colours blended across a polygon, or one colour for all of it.
class sglShadeModel : public sglStatelet {
public:
    explicit sglShadeModel(GLenum mode = GL_SMOOTH);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }

    GLenum getMode() const { return m_mode; }
    void setMode(GLenum mode);

private:
    GLenum m_mode;
};
