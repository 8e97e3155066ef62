/*
 * Draws tiny shapes in several combinations of OpenGL state, so that the driver meets these before
 * a real frame needs them. The steps run in a fixed order and share their state: coloured surfaces
 * go into a small multisampled framebuffer and are copied to the window's, and then lit, textured
 * and plain shapes follow with colour writes off. It needs a current context with the
 * fixed-function pipeline. Between steps it gives way if the thread is asked to stop.
 */
#include "engine/render/gl/LitDriverWarmUp.h"

#include "engine/render/gl/LitGLFrameBuffer.h"

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>
#include <QThread>

#include <utility>

namespace {

/// Pixels a side; as with windows no power of two, for which the driver has programs of their own.
constexpr int SIZE = 10;

QOpenGLExtraFunctions& WarmUpGl() { return *QOpenGLContext::currentContext()->extraFunctions(); }

/// Of a few pixels, bound while it lives: samples as the scene has them.
class SmallFrameBuffer {
public:
    // A shader can read single samples from a texture but not from a renderbuffer, so readsSamples
    // decides which of them holds the colour. Attach works on the bound framebuffer, hence the
    // early Bind.
    SmallFrameBuffer(int samples, bool readsSamples) : m_bReadsSamples(readsSamples) {
        WarmUpGl().glGenFramebuffers(1, &m_nName);
        Bind();
        if (readsSamples) {
            glGenTextures(1, &m_nColor);
            glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, m_nColor);
            // GL_TRUE fixes the places of the samples. OpenGL demands that where a multisampled
            // texture is combined with a renderbuffer, here the depth; otherwise the framebuffer
            // is incomplete.
            WarmUpGl().glTexStorage2DMultisample(GL_TEXTURE_2D_MULTISAMPLE, samples, GL_RGBA8, SIZE,
                                                 SIZE, GL_TRUE);
            WarmUpGl().glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                                              GL_TEXTURE_2D_MULTISAMPLE, m_nColor, 0);
        } else {
            m_nColor = Attach(GL_COLOR_ATTACHMENT0, GL_RGBA8, samples);
        }
        m_nDepth = Attach(GL_DEPTH_STENCIL_ATTACHMENT, GL_DEPTH24_STENCIL8, samples);
    }
    ~SmallFrameBuffer() {
        WarmUpGl().glBindFramebuffer(GL_FRAMEBUFFER, 0);
        WarmUpGl().glDeleteFramebuffers(1, &m_nName);
        // Textures and renderbuffers have separate names, so the colour must be deleted as what it
        // was created.
        if (m_bReadsSamples)
            glDeleteTextures(1, &m_nColor);
        else
            WarmUpGl().glDeleteRenderbuffers(1, &m_nColor);
        WarmUpGl().glDeleteRenderbuffers(1, &m_nDepth);
    }
    SmallFrameBuffer(const SmallFrameBuffer&) = delete;
    SmallFrameBuffer& operator=(const SmallFrameBuffer&) = delete;

    void Bind() const { WarmUpGl().glBindFramebuffer(GL_FRAMEBUFFER, m_nName); }
    GLuint GetColor() const { return m_nColor; }

private:
    static GLuint Attach(GLenum point, GLenum format, int samples) {
        GLuint store = 0;
        WarmUpGl().glGenRenderbuffers(1, &store);
        WarmUpGl().glBindRenderbuffer(GL_RENDERBUFFER, store);
        WarmUpGl().glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, SIZE, SIZE);
        WarmUpGl().glFramebufferRenderbuffer(GL_FRAMEBUFFER, point, GL_RENDERBUFFER, store);
        return store;
    }

    const bool m_bReadsSamples;
    GLuint m_nName = 0;
    GLuint m_nColor = 0;
    GLuint m_nDepth = 0;
};

void DrawSquare() {
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair{0.f, 0.f}, {1.f, 0.f}, {1.f, 1.f}, {0.f, 1.f}}) {
        glColor4f(x, y, 0, 1);
        glVertex2f(x, y);
    }
    glEnd();
}

void DrawSurfaces() {
    DrawSquare();
    glEnable(GL_DEPTH_TEST);
    DrawSquare();
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // Stays off for the later steps, until LitWarmUpDriver pops the attributes.
    glDepthMask(GL_FALSE);
    DrawSquare();
    glDisable(GL_BLEND);
    glDisable(GL_DEPTH_TEST);
}

// The others only show the driver which values go from corners to pixels. What it does with these
// depends on more, and costs little while none are written.

void DrawLit() {
    glEnable(GL_LIGHTING);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, GL_TRUE);
    glNormal3f(0, 0, 1);
    glRectf(0, 0, 1, 1);
    glDisable(GL_LIGHTING);
}

void DrawTextured() {
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    // The default filter wants mipmaps. Without them the texture would be incomplete, and OpenGL
    // would draw as if texturing were off.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, SIZE, SIZE, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    const GLenum capabilities[] = {GL_TEXTURE_2D, GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T};
    for (const GLenum capability : capabilities)
        glEnable(capability);
    glRectf(0, 0, 1, 1);
    DrawSquare();
    for (const GLenum capability : capabilities)
        glDisable(capability);
    glDeleteTextures(1, &texture);
}

void DrawPlain() { glRectf(0, 0, 1, 1); }

} // namespace

void LitWarmUpDriver(int samples, const std::function<CLitShaderProgram*()>& buildMean) {
    // Brings back the viewport, masks and capabilities at the end. Framebuffer bindings aren't
    // attributes: the destructor of the small one leaves 0 bound.
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glViewport(0, 0, SIZE, SIZE);
    {
        const SmallFrameBuffer scene(samples, buildMean != nullptr);
        const auto copyToWindow = [&] {
            glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
            if (buildMean) {
                WarmUpGl().glBindFramebuffer(GL_FRAMEBUFFER, 0);
                // Without a program the copy is skipped, and the remaining steps still run.
                if (CLitShaderProgram* const mean = buildMean())
                    LitDrawSampleMean(*mean, scene.GetColor());
            } else {
                // Just the drawing side changes; the small framebuffer stays bound for reading, as
                // the source of the copy.
                WarmUpGl().glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
                WarmUpGl().glBlitFramebuffer(0, 0, SIZE, SIZE, 0, 0, SIZE, SIZE,
                                             GL_COLOR_BUFFER_BIT, GL_NEAREST);
            }
            glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        };
        // The copy has left the window's framebuffer bound. The textured and plain steps rely on
        // this Bind too.
        const auto drawSceneLit = [&] {
            scene.Bind();
            DrawLit();
        };
        const std::function<void()> steps[] = {DrawSurfaces, copyToWindow, drawSceneLit,
                                               DrawTextured, DrawPlain};
        // A request to stop waits for one step at most. The rest are skipped, while the
        // framebuffer is still deleted and the attributes are popped.
        for (const std::function<void()>& step : steps)
            if (!QThread::currentThread()->isInterruptionRequested()) step();
    }
    glPopAttrib();
}
