#pragma once

#include "sgl/base/sglObject.h"

#include <array>

#include <GL/gl.h>

/// Function that GL_COMBINE applies to up to three arguments, for the colour and for the alpha.
class sglTexEnvCombiner : public sglObject {
public:
    struct Function {
        GLenum function = GL_MODULATE;
        float scale = 1;
        int argumentCount = 0; ///< 0 to 3; the driver keeps its own for the rest
        std::array<GLenum, 3> sources{GL_TEXTURE, GL_PREVIOUS, GL_CONSTANT};
        std::array<GLenum, 3> operands{};
    };

    void print(std::ostream& stream, const std::string& indent) const override;
    /// For the texture unit that is selected.
    void apply() const;

    Function rgb{.operands = {GL_SRC_COLOR, GL_SRC_COLOR, GL_SRC_ALPHA}};
    Function alpha{.operands = {GL_SRC_ALPHA, GL_SRC_ALPHA, GL_SRC_ALPHA}};
};
