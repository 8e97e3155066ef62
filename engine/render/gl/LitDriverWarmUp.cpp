#include "engine/render/gl/LitDriverWarmUp.h"

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>

namespace {

/// Pixels a side; as with windows no power of two, for which the driver has programs of their own.
constexpr int SIZE = 10;

/// To the frame buffer that is bound.
GLuint Attach(QOpenGLExtraFunctions& gl, GLenum point, GLenum format, int samples) {
    GLuint store = 0;
    gl.glGenRenderbuffers(1, &store);
    gl.glBindRenderbuffer(GL_RENDERBUFFER, store);
    gl.glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, SIZE, SIZE);
    gl.glFramebufferRenderbuffer(GL_FRAMEBUFFER, point, GL_RENDERBUFFER, store);
    return store;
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

void LitWarmUpDriver(int samples) {
    QOpenGLExtraFunctions& gl = *QOpenGLContext::currentContext()->extraFunctions();
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glViewport(0, 0, SIZE, SIZE);
    GLuint buffer = 0;
    gl.glGenFramebuffers(1, &buffer);
    gl.glBindFramebuffer(GL_FRAMEBUFFER, buffer);
    const GLuint stores[] = {Attach(gl, GL_COLOR_ATTACHMENT0, GL_RGBA8, samples),
                             Attach(gl, GL_DEPTH_STENCIL_ATTACHMENT, GL_DEPTH24_STENCIL8, samples)};

    DrawSquare();
    glEnable(GL_DEPTH_TEST);
    DrawSquare();
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glDepthMask(GL_FALSE);
    DrawSquare();
    gl.glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    gl.glBlitFramebuffer(0, 0, SIZE, SIZE, 0, 0, SIZE, SIZE, GL_COLOR_BUFFER_BIT, GL_NEAREST);

    gl.glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glPopAttrib();
    gl.glDeleteFramebuffers(1, &buffer);
    gl.glDeleteRenderbuffers(2, stores);
}
