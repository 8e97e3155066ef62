#pragma once

#include <GL/gl.h>

class CLitViewport;
class sglGroup;
class sglMaterial;

namespace bench {

/// The least that showing some parts costs any program: one call that draws all their triangles.
class PlainDraw {
public:
    /// Of `makeParts`, as triangles. A context that shares the program's objects is current.
    explicit PlainDraw(const sglGroup& parts);

    /// With the frame buffer, the camera and the lights of the viewport, as it draws itself.
    void Draw(CLitViewport& viewport, const sglMaterial& material) const;

private:
    GLuint m_buffers[2] = {};
    GLsizei m_nIndices = 0;
};

} // namespace bench
