/*
 * Reads the window's depth into memory on construction and draws it back on destruction, so the
 * code in between may overwrite the depth buffer. An empty array means that nothing was borrowed,
 * and the destructor then leaves GL alone.
 */
#include "engine/passes/overlays/LitBorrowedDepth.h"

#include "engine/render/gl/LitRC.h"

#include <GL/gl.h>

LitBorrowedDepth::LitBorrowedDepth(const CLitRC& rc) {
    if (rc.UsesFrameBuffers() || rc.GetSize().isEmpty()) return;
    m_size = rc.GetSize();
    m_depth.resize(std::size_t(m_size.width()) * std::size_t(m_size.height()));
    glReadPixels(0, 0, m_size.width(), m_size.height(), GL_DEPTH_COMPONENT, GL_UNSIGNED_INT,
                 m_depth.data());
}

LitBorrowedDepth::~LitBorrowedDepth() {
    if (m_depth.empty()) return;
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    for (const GLenum test : {GL_SCISSOR_TEST, GL_STENCIL_TEST, GL_ALPHA_TEST, GL_LIGHTING})
        glDisable(test);
    // Depth is written only while the depth test is on, so it is enabled with a comparison that
    // passes everywhere.
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_ALWAYS);
    glDepthMask(GL_TRUE);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
        glMatrixMode(matrix);
        glPushMatrix();
        glLoadIdentity();
    }
    // With both matrices at identity this is the lower left corner of the viewport. A raster
    // position that was clipped would make glDrawPixels draw nothing.
    glRasterPos2i(-1, -1);
    glDrawPixels(m_size.width(), m_size.height(), GL_DEPTH_COMPONENT, GL_UNSIGNED_INT,
                 m_depth.data());
    for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
        glMatrixMode(matrix);
        glPopMatrix();
    }
    glPopAttrib();
}
