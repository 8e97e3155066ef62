#include "engine/render/gl/LitDriverWarmUp.h"

#include <QOpenGLContext>
#include <QOpenGLFunctions>

namespace {

/// Pixels a side.
constexpr int SIZE = 8;

GLuint Attach(QOpenGLFunctions& gl, GLenum point, GLint storage, GLenum format, GLenum type) {
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_RECTANGLE, texture);
    glTexImage2D(GL_TEXTURE_RECTANGLE, 0, storage, SIZE, SIZE, 0, format, type, nullptr);
    gl.glFramebufferTexture2D(GL_FRAMEBUFFER, point, GL_TEXTURE_RECTANGLE, texture, 0);
    return texture;
}

void DrawSquare() {
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair{0.f, 0.f}, {1.f, 0.f}, {1.f, 1.f}, {0.f, 1.f}}) {
        glColor4f(x, y, 0, 1);
        glVertex2f(x, y);
    }
    glEnd();
}

} // namespace

void LitWarmUpDriver() {
    QOpenGLFunctions& gl = *QOpenGLContext::currentContext()->functions();
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glViewport(0, 0, SIZE, SIZE);
    GLuint buffer = 0;
    gl.glGenFramebuffers(1, &buffer);
    gl.glBindFramebuffer(GL_FRAMEBUFFER, buffer);
    const GLuint textures[] = {
        Attach(gl, GL_COLOR_ATTACHMENT0, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE),
        Attach(gl, GL_DEPTH_STENCIL_ATTACHMENT, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL,
               GL_UNSIGNED_INT_24_8)};

    DrawSquare();
    glEnable(GL_DEPTH_TEST);
    DrawSquare();
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glDepthMask(GL_FALSE);
    DrawSquare();

    gl.glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glPopAttrib();
    gl.glDeleteFramebuffers(1, &buffer);
    glDeleteTextures(2, textures);
}
