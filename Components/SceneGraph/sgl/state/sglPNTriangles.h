/*
 * Declares the statelet for curved triangles, which is off unless asked for and has no setters, so
 * the index chosen in the constructor stays right.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

#include <GL/gl.h>

/// Curved triangles, tessellated by the graphics card where it knows how.
class sglPNTriangles : public sglStatelet {
public:
    explicit sglPNTriangles(int level = 1, GLenum pointMode = GL_PN_TRIANGLES_POINT_MODE_CUBIC_ATI,
                            GLenum normalMode = GL_PN_TRIANGLES_NORMAL_MODE_QUADRATIC_ATI,
                            bool on = false);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    // The index tells only on from off, not one level or mode from another.
    bool hasUniqueValues() const override { return true; }

private:
    int m_level;
    GLenum m_pointMode;
    GLenum m_normalMode;
    bool m_on;
};
