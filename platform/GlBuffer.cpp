/*
 * Keeps a copy of the vertices in memory and uploads it when it is first bound after a change.
 * Contexts outside the hidden one's group read the copy directly.
 */
#include "platform/GlBuffer.h"

#include "platform/GlContext.h"

#include <QOpenGLContext>
#include <QOpenGLFunctions>

namespace platform {

namespace {

bool isSharedContextCurrent() {
    const GlContext* const current = GlContext::current();
    return current && GlContext::hidden() && current->group() == GlContext::hidden()->group();
}

} // namespace

GlBuffer::~GlBuffer() {
    if (!m_name) return;
    // The name is valid in the whole group, so a current member will do; otherwise the hidden
    // context is made current for the deletion.
    const GlCurrent current(isSharedContextCurrent() ? GlContext::current() : GlContext::hidden());
    if (current) QOpenGLContext::currentContext()->functions()->glDeleteBuffers(1, &m_name);
}

void GlBuffer::assign(std::span<const std::byte> content) {
    m_content.assign(content.begin(), content.end());
    m_uploaded = false;
}

std::size_t GlBuffer::bind() {
    QOpenGLFunctions& gl = *QOpenGLContext::currentContext()->functions();
    const bool hasBuffers = gl.hasOpenGLFeature(QOpenGLFunctions::Buffers);
    if (!hasBuffers || !isSharedContextCurrent()) {
        // With a buffer still bound, the address returned here would be taken for an offset into
        // it.
        if (hasBuffers) gl.glBindBuffer(GL_ARRAY_BUFFER, 0);
        return reinterpret_cast<std::size_t>(m_content.data());
    }
    if (!m_name) gl.glGenBuffers(1, &m_name);
    gl.glBindBuffer(GL_ARRAY_BUFFER, m_name);
    if (!std::exchange(m_uploaded, true))
        gl.glBufferData(GL_ARRAY_BUFFER, qopengl_GLsizeiptr(m_content.size()), m_content.data(),
                        GL_STATIC_DRAW);
    return 0;
}

} // namespace platform
