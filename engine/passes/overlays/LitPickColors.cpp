/*
 * Draws the displayed actors, widgets and draggable anchors in flat colours that stand for places
 * in a list, and turns a pixel of that picture back into an object. Render empties the list, and
 * each SetPickColor then appends an object and sends its number as a colour. List and buffer
 * therefore belong together, and a look-up has something to find once Render has filled both.
 * Look-ups go from pixel to number to object; the typed ones add a cast.
 */
#include "engine/passes/overlays/LitPickColors.h"

#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <QScopedValueRollback>

#include <GL/gl.h>

void CLitPickColors::Render(CLitGLFrameBuffer& buffer) {
    CLitRC* const rc = m_renderer.GetRC();
    if (!rc || !rc->PushFrameBuffer(&buffer, LIT_ATTACH_COLOR)) return;
    // Set after the buffer has been pushed: when that fails, the list and the buffer of the pass
    // before stay as they are and still match.
    m_pBuffer = &buffer;
    ClearPickIds();
    // BeginPickingProgram and EndPickingProgram do nothing unless this switch is on. It gets its
    // former value back when the function is left.
    const QScopedValueRollback picking(m_renderer.m_switches.m_bPickColors, true);
    m_renderer.DrawBackground(false);
    if (const LitOverlayPainter painter(m_renderer, LIT_PASS_SELECTION); painter) {
        std::vector<CLitActor*> actors;
        m_renderer.GetViewport()->CollectDisplayedActors(actors);
        glDisable(GL_BLEND);
        glDepthMask(GL_TRUE);
        glDepthFunc(GL_LESS);
        for (CLitActor* const& actor : actors) {
            if (actor->Is2dOverlay()) continue;
            PreDrawPickColor(actor);
            painter.DrawActors({&actor, 1}, {});
            EndPickingProgram();
        }
        m_renderer.GetOverlays()->DrawWidgetLayer(LIT_LAYER_FRONT);
        // Anchors are drawn whatever the depth, so that a handle inside of a part can be picked.
        // Where two of them overlap, the later one wins.
        glDepthFunc(GL_ALWAYS);
        DrawAnchorPickIds(actors);
    }
    rc->PopFrameBuffer();
}

void CLitPickColors::DrawAnchorPickIds(const std::vector<CLitActor*>& actors) {
    CLitShaderProgram* const program = BeginPickingProgram();
    if (!program) return;
    for (const CLitActor* const actor : actors)
        for (const auto& [id, anchor] : actor->GetAnchorMap()) {
            if (!anchor->m_bDraggable) continue;
            SetPickColor(*program, anchor.get());
            anchor->Draw(&m_renderer.GetDC());
        }
    EndPickingProgram();
}

CLitShaderProgram* CLitPickColors::BeginPickingProgram() {
    if (!m_renderer.m_switches.m_bPickColors) return nullptr;
    CLitShaderProgram* const program = m_renderer.GetProgram(LIT_PROGRAM_PICKING);
    if (program) program->Begin();
    return program;
}

void CLitPickColors::EndPickingProgram() {
    if (!m_renderer.m_switches.m_bPickColors) return;
    if (CLitShaderProgram* const program = m_renderer.GetProgram(LIT_PROGRAM_PICKING))
        program->End();
}

void CLitPickColors::PreDrawPickColor(CLitActor* actor) {
    CLitShaderProgram* const program = BeginPickingProgram();
    if (!program) return;
    if (actor->GetVisibilityMode() == LIT_MODE_SHOWN &&
        (actor->IsPickable() || actor->IsScreenPicked()))
        SetPickColor(*program, actor);
    else
        SetPickingBackColor(*program);
}

void CLitPickColors::SetPickColor(CLitShaderProgram& program, CLitObject* object) {
    m_objects.emplace_back(object);
    // The object has been appended already, so the size is its number, from 1. Number 300 has the
    // bytes 44, 1 and 0, which gives red 44/255, green 1/255 and no blue.
    const auto getByte = [id = m_objects.size()](int shift) {
        return float(id >> shift & 255) / 255;
    };
    program.SetUniform("vColor", getByte(0), getByte(8), getByte(16), 1);
}

// The program sends this colour to the back, where it hides nothing.
void CLitPickColors::SetPickingBackColor(CLitShaderProgram& program) {
    program.SetUniform("vColor", 0, 0, 1, 1);
}

CLitObject* CLitPickColors::FindPickId(std::uint32_t id) const {
    // Zero and numbers past the end of the list give null. The back colour reads as 255 << 16, or
    // 16711680, so it gives null too as long as fewer objects than that were drawn.
    return id >= 1 && id <= m_objects.size() ? m_objects[id - 1].get() : nullptr;
}

CLitObject* CLitPickColors::ReadPickColorAt(const QPoint& point) const {
    const LitCurrentRC current(m_renderer.GetRC());
    std::array<std::uint8_t, 4> pixel;
    if (!current || !m_pBuffer || !m_pBuffer->ReadPixelRGBA(point.x(), point.y(), pixel))
        return nullptr;
    return FindPickId(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
}

CLitSensor* CLitPickColors::PickSensorAt(const QPoint& point) const {
    return dynamic_cast<CLitSensor*>(ReadPickColorAt(point));
}

CLitAnchor* CLitPickColors::PickAnchorAt(const QPoint& point) const {
    return dynamic_cast<CLitAnchor*>(ReadPickColorAt(point));
}
