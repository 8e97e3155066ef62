#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// Bitwise operation between the new colour and the one already there.
class sglLogicOp : public sglStatelet {
public:
    explicit sglLogicOp(GLenum operation = GL_COPY);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }

    void setOperation(GLenum operation);

private:
    GLenum m_operation;
};
