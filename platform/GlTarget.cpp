/*
 * Draws into a frame buffer of its own instead of a window, and reads the picture back. `create`
 * builds the buffer for drawing and, with several samples, a second plain one into which `read`
 * resolves the picture. Drawing goes between `push` and `pop`, which redirect output and put the
 * former bindings and viewport back. All of it works on the context that is current at the time,
 * so that has to be the one the target was made in.
 */
#include "platform/GlTarget.h"

#include <algorithm>

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>

namespace platform {

namespace {

QOpenGLExtraFunctions& gl() { return *QOpenGLContext::currentContext()->extraFunctions(); }

} // namespace

std::unique_ptr<GlTarget> GlTarget::create(int width, int height, int samples) {
    if (!QOpenGLContext::currentContext() || width <= 0 || height <= 0) return nullptr;
    if (samples > 0) {
        GLint most = 0;
        gl().glGetIntegerv(GL_MAX_SAMPLES, &most);
        // With 8 samples asked for and a limit of 4, it becomes 4; a limit of 0 leaves a plain
        // buffer that needs no resolving.
        samples = std::min(samples, most);
    }
    std::unique_ptr<GlTarget> target(new GlTarget(width, height));
    // On failure the destructor releases whatever had been made by then.
    if (!target->build(target->m_drawn, samples, true)) return nullptr;
    if (samples > 0 && !target->build(target->m_resolved, 0, false)) return nullptr;
    return target;
}

GlTarget::~GlTarget() {
    release(m_drawn);
    release(m_resolved);
}

// Leaves the caller's frame-buffer and render-buffer bindings as they were, also when the buffer
// turns out incomplete.
bool GlTarget::build(Buffer& buffer, int samples, bool withDepth) {
    GLint draw = 0, read = 0, render = 0;
    gl().glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &draw);
    gl().glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &read);
    gl().glGetIntegerv(GL_RENDERBUFFER_BINDING, &render);
    const auto attach = [&](unsigned& name, GLenum format, GLenum attachment) {
        gl().glGenRenderbuffers(1, &name);
        gl().glBindRenderbuffer(GL_RENDERBUFFER, name);
        if (samples > 0)
            gl().glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, m_width,
                                                  m_height);
        else
            gl().glRenderbufferStorage(GL_RENDERBUFFER, format, m_width, m_height);
        gl().glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, name);
    };
    gl().glGenFramebuffers(1, &buffer.object);
    gl().glBindFramebuffer(GL_FRAMEBUFFER, buffer.object);
    attach(buffer.color, GL_RGBA8, GL_COLOR_ATTACHMENT0);
    // Depth and stencil share one render buffer. The resolved buffer goes without, since only
    // colour is copied into it.
    if (withDepth) attach(buffer.depth, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
    const bool complete = gl().glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
    gl().glBindRenderbuffer(GL_RENDERBUFFER, render);
    gl().glBindFramebuffer(GL_DRAW_FRAMEBUFFER, draw);
    gl().glBindFramebuffer(GL_READ_FRAMEBUFFER, read);
    return complete;
}

void GlTarget::release(Buffer& buffer) {
    // Names can't be deleted without a context; they are then left alone.
    if (!QOpenGLContext::currentContext()) return;
    if (buffer.object) gl().glDeleteFramebuffers(1, &buffer.object);
    if (buffer.color) gl().glDeleteRenderbuffers(1, &buffer.color);
    if (buffer.depth) gl().glDeleteRenderbuffers(1, &buffer.depth);
    // Zeroed names make a second release do nothing.
    buffer = {};
}

void GlTarget::push() {
    // Binding GL_FRAMEBUFFER below replaces both the drawing and the reading buffer, so both are
    // saved. There is room for one state only: a second `push` before `pop` would overwrite it.
    gl().glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &m_savedBuffers[0]);
    gl().glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &m_savedBuffers[1]);
    gl().glGetIntegerv(GL_VIEWPORT, m_savedViewport.data());
    gl().glBindFramebuffer(GL_FRAMEBUFFER, m_drawn.object);
    gl().glViewport(0, 0, m_width, m_height);
}

void GlTarget::pop() {
    gl().glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_savedBuffers[0]);
    gl().glBindFramebuffer(GL_READ_FRAMEBUFFER, m_savedBuffers[1]);
    gl().glViewport(m_savedViewport[0], m_savedViewport[1], m_savedViewport[2], m_savedViewport[3]);
}

std::vector<GlTarget::Pixel> GlTarget::read() const {
    std::vector<Pixel> pixels(std::size_t(m_width) * m_height);
    GLint draw = 0, read = 0;
    gl().glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &draw);
    gl().glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &read);
    // glReadPixels can't read a buffer with several samples, so the picture is first resolved into
    // the plain one. Both rectangles are equal, as such a blit demands.
    if (m_resolved.object) {
        // blitting is scissored
        const bool scissored = gl().glIsEnabled(GL_SCISSOR_TEST);
        gl().glDisable(GL_SCISSOR_TEST);
        gl().glBindFramebuffer(GL_READ_FRAMEBUFFER, m_drawn.object);
        gl().glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_resolved.object);
        gl().glBlitFramebuffer(0, 0, m_width, m_height, 0, 0, m_width, m_height,
                               GL_COLOR_BUFFER_BIT, GL_NEAREST);
        if (scissored) gl().glEnable(GL_SCISSOR_TEST);
    }
    gl().glBindFramebuffer(GL_READ_FRAMEBUFFER,
                           m_resolved.object ? m_resolved.object : m_drawn.object);
    // Rows come from the bottom up. At four bytes a pixel they fit the default pack alignment of 4
    // without padding.
    gl().glReadPixels(0, 0, m_width, m_height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    gl().glBindFramebuffer(GL_DRAW_FRAMEBUFFER, draw);
    gl().glBindFramebuffer(GL_READ_FRAMEBUFFER, read);
    return pixels;
}

} // namespace platform
