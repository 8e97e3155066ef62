/*
 * Draws the lens's content once, off to the side, and then pastes it as a disk into later
 * pictures. Take has to come first: it records the square that was drawn, and the disk and the
 * depths are read back from it until Clear or ReleaseGLObjects. Both storage paths keep the
 * picture at the coordinates of the render target, so the readers differ only in where they fetch
 * from.
 */
#include "engine/paper/lens/LitLensPicture.h"

#include "engine/paper/lens/LitLensView.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitFlatDrawing.h"

#include <bit>
#include <numbers>

void LitLensPicture::Take(CLitRC& rc, const LitLensView& view, const std::function<void()>& draw) {
    CLitGLFrameBuffer* const buffer = rc.GetFrameBuffer(LIT_BUFFER_LENS);
    // Having no frame buffer counts as success, because the window then serves as the target. Only
    // a failed push leaves the lens without a picture.
    m_bTaken = !buffer || rc.PushFrameBuffer(buffer, LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL);
    if (!m_bTaken) return;
    m_square = view.GetTargetSquare();
    // This only sets the box. It limits drawing just while GL_SCISSOR_TEST is on, and that test is
    // off once Take is through with `draw`.
    glScissor(m_square.x(), m_square.y(), m_square.width(), m_square.height());
    draw();
    glDisable(GL_SCISSOR_TEST);
    if (!buffer) return CopyFromWindow(rc.GetSize());
    rc.PopFrameBuffer();
    buffer->Resolve(LIT_ATTACH_COLOR);
}

void LitLensPicture::CopyFromWindow(const QSize& size) {
    if (!m_nTexture) glGenTextures(1, &m_nTexture);
    glBindTexture(GL_TEXTURE_2D, m_nTexture);
    // Drivers without frame buffers may know only powers of two.
    const QSize needed(int(std::bit_ceil(unsigned(size.width()))),
                       int(std::bit_ceil(unsigned(size.height()))));
    // Storage is allocated anew only when the rounded size changes: a window of 1000 by 600 needs
    // 1024 by 1024, and so does one of 900 by 700.
    if (std::exchange(m_textureSize, needed) != needed) {
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, needed.width(), needed.height(), 0, GL_RGB,
                     GL_UNSIGNED_BYTE, nullptr);
        // The default minifying filter expects mipmaps, without which the texture would be
        // incomplete and not be applied.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    }
    glReadBuffer(GL_BACK);
    glCopyTexSubImage2D(GL_TEXTURE_2D, 0, m_square.x(), m_square.y(), m_square.x(), m_square.y(),
                        m_square.width(), m_square.height());
    glBindTexture(GL_TEXTURE_2D, 0);
    m_depths.resize(std::size_t(m_square.width()) * m_square.height());
    // The depths are fetched at once, as the next picture drawn in the window overwrites them.
    glReadPixels(m_square.x(), m_square.y(), m_square.width(), m_square.height(),
                 GL_DEPTH_COMPONENT, GL_FLOAT, m_depths.data());
}

std::vector<float> LitLensPicture::ReadDepths(const CLitRC& rc, const QRect& pixels) const {
    if (!m_bTaken) return {};
    std::vector<float> depths(std::size_t(pixels.width()) * pixels.height(), 1.0f);
    const QRect drawn = pixels & m_square;
    CLitGLFrameBuffer* const buffer = rc.GetFrameBuffer(LIT_BUFFER_LENS);
    // `source` is the rectangle whose rows `read` holds: just the overlap from a frame buffer, but
    // the whole square from the kept depths.
    const QRect source = buffer ? drawn : m_square;
    const std::vector<float> read =
        buffer && !drawn.isEmpty() ? buffer->ReadDepths(drawn) : m_depths;
    if (read.empty()) return depths;
    // For 4 by 2 pixels from (10, 20) and a square 100 wide from (12, 20), pixel (12, 21) goes to
    // index 6. It comes from index 2 of a frame buffer's overlap, or from index 100 of the kept
    // depths. An empty overlap runs no step.
    for (int y = drawn.top(); y <= drawn.bottom(); ++y)
        for (int x = drawn.left(); x <= drawn.right(); ++x)
            depths[std::size_t((y - pixels.y()) * pixels.width() + x - pixels.x())] =
                read[std::size_t((y - source.y()) * source.width() + x - source.x())];
    return depths;
}

void LitLensPicture::DrawTexturedDisk(CLitRC& rc, const LitLensView& view,
                                      const LitLensCircle& circle) const {
    if (!m_bTaken) return;
    const LitFlatDrawing flat(true);
    glDisable(GL_BLEND);
    CLitGLFrameBuffer* const buffer = rc.GetFrameBuffer(LIT_BUFFER_LENS);
    if (!buffer)
        glBindTexture(GL_TEXTURE_2D, m_nTexture);
    else if (!buffer->BindTexture(LIT_ATTACH_COLOR))
        return;
    glEnable(buffer ? buffer->GetTextureTarget() : GL_TEXTURE_2D);
    // The textures of frame buffers are read by the pixel.
    const QSize unit = buffer ? QSize(1, 1) : m_textureSize;
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    glColor4f(1, 1, 1, 1);
    glBegin(GL_TRIANGLE_FAN);
    const int count = circle.GetSegmentCount();
    for (int i = 0; i < count; ++i) {
        const QPointF pixel = circle.GetRimPoint(2 * std::numbers::pi * i / count);
        const QPointF texel = view.ToTarget(pixel);
        glTexCoord2d(texel.x() / unit.width(), texel.y() / unit.height());
        glVertex2d(pixel.x(), pixel.y());
    }
    glEnd();
    if (buffer) buffer->UnbindTexture(LIT_ATTACH_COLOR);
}

void LitLensPicture::ReleaseGLObjects() {
    // Resetting the size along with the name matters: a new texture has no storage, and
    // CopyFromWindow allocates it only when the size differs.
    if (m_nTexture) glDeleteTextures(1, &m_nTexture);
    *this = {};
}
