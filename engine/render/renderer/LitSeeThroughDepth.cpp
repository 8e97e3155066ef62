/*
 * While it lives, it is the current depth target; between begin() and end(), drawing goes to a
 * depth-only buffer the size of the top frame buffer, whose texture end() returns.
 */
#include "engine/render/renderer/LitSeeThroughDepth.h"

#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"

#include <utility>

#include <GL/gl.h>

LitSeeThroughDepth::LitSeeThroughDepth(CLitRC* rc)
    : m_pRC(rc), m_pOuter(std::exchange(sgl::s_depth_target, this)) {}

// Targets nest, so they must be destroyed in the reverse order of their construction.
LitSeeThroughDepth::~LitSeeThroughDepth() { sgl::s_depth_target = m_pOuter; }

bool LitSeeThroughDepth::begin() {
    const CLitGLFrameBuffer* const picture = m_pRC ? m_pRC->GetTopFrameBuffer() : nullptr;
    if (!picture || !sglDepthSplit::isSupported()) return false;
    CLitGLFrameBuffer* const depth = m_pRC->GetFrameBuffer(LIT_BUFFER_SEE_THROUGH);
    if (!depth->Create(picture->GetWidth(), picture->GetHeight(), LIT_ATTACH_DEPTH) ||
        !m_pRC->PushFrameBuffer(depth, LIT_ATTACH_DEPTH))
        return false;
    // glClear obeys the scissor box and the depth mask, so both are opened for the clear and then
    // restored.
    glPushAttrib(GL_DEPTH_BUFFER_BIT | GL_SCISSOR_BIT);
    glDisable(GL_SCISSOR_TEST);
    glDepthMask(GL_TRUE);
    glClear(GL_DEPTH_BUFFER_BIT);
    glPopAttrib();
    return true;
}

// Call it only after begin() has returned true: the pop belongs to that push.
unsigned LitSeeThroughDepth::end() {
    m_pRC->PopFrameBuffer();
    return m_pRC->GetFrameBuffer(LIT_BUFFER_SEE_THROUGH)->GetTexture(LIT_ATTACH_DEPTH);
}
