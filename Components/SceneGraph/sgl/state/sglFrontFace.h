#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// Order of the corners on the front of a polygon.
class sglFrontFace : public sglStatelet {
public:
    explicit sglFrontFace(GLenum winding = GL_CCW);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }

    GLenum getWinding() const { return m_winding; }
    void setWinding(GLenum winding);

private:
    GLenum m_winding;
};

/// Clockwise front faces, for mirrored geometry.
class sglFrontFaceCW : public sglStatelet {
public:
    sglFrontFaceCW() : sglStatelet(sglStateletType::FrontFace, 1) {}

    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }
};
