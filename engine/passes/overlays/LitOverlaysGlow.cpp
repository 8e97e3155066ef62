/*
 * Renders the highlighted actors as white shapes into the saved frame buffer, reduces them to
 * edges, blurs these and blends the result over the bound target in the highlight colour. The
 * stencil of the saved buffer carries the shapes past the filters to the step that blanks their
 * inside. The order of these steps is therefore fixed, and all of them are confined to a screen
 * rectangle around the actors.
 */
#include "engine/passes/effects/LitPlainGLState.h"
#include "engine/passes/effects/LitScreenEffects.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"

#include <vector>

#include <GL/gl.h>

// The light around what is highlighted: the outline of its shape, blurred.

namespace {

// Holds the white shapes, then their edges, then the blurred light. What it held before is lost
// within the drawn area.
constexpr LitAttachment GLOW_IMAGE = LIT_ATTACH_DEPTH_COLOR;
/// In pixels of an ordinary screen, to either side of the outline.
constexpr float GLOW_REACH = 5;
constexpr float GLOW_STRENGTH = 4.5f;
constexpr int BLUR_BY_SIZE = 2;

void SetGlowScissor(const QRect& area) {
    glEnable(GL_SCISSOR_TEST);
    glScissor(area.x(), area.y(), area.width(), area.height());
}

} // namespace

// An excluded actor takes its whole branch with it, since the test comes before the branch is
// collected.
void CLitOverlays::DrawHighlightedActor(const LitOverlayPainter& painter, CLitActor& actor) {
    if (actor.IsSelectionExcluded()) return;
    std::vector<CLitActor*> branch;
    actor.CollectActors(branch);
    painter.DrawActors(branch, {255, 255, 255});
}

void CLitOverlays::DrawGlow(const LitHighlight& highlight) {
    CLitRC& rc = *m_renderer.GetRC();
    CLitGLFrameBuffer* const image = rc.GetFrameBuffer(LIT_BUFFER_SAVED);
    const QSize size = rc.GetSize();
    // While the window changes its size, the buffers still have the former one.
    if (!image || QSize(image->GetWidth(), image->GetHeight()) != size) return;
    const float ratio = rc.GetPixelRatio();
    // Cut to whole pixels: a ratio of 1.5 gives a reach of 7 and a margin of 8.
    const int reach = int(GLOW_REACH * ratio);

    if (!rc.PushFrameBuffer(image, GLOW_IMAGE | LIT_ATTACH_DEPTH_STENCIL)) return;
    const int margin = reach + 1;
    QRect lit, drawn;
    if (const LitOverlayPainter painter(m_renderer, LIT_PASS_HIGHLIGHT); painter) {
        lit = painter.GetScreenArea(highlight.m_actors, margin);
        // The filters read the neighbours of each pixel.
        drawn = lit.adjusted(-margin, -margin, margin, margin) & QRect({}, size);
        glPushAttrib(GL_ENABLE_BIT | GL_SCISSOR_BIT | GL_STENCIL_BUFFER_BIT);
        SetGlowScissor(drawn);
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT);
        painter.SetOneLayer(true);
        for (CLitActor* const actor : highlight.m_actors)
            DrawHighlightedActor(painter, *actor);
        glPopAttrib();
    }
    rc.PopFrameBuffer();
    // Also empty when the painter didn't start. The test waits for the pop, so that returning
    // leaves the frame buffer stack balanced.
    if (lit.isEmpty()) return;

    image->ApplyFilter(m_renderer.GetProgram(LIT_PROGRAM_EDGE_DETECT), GLOW_IMAGE, drawn);
    LitScreenEffects::BlurArea(m_renderer, BLUR_BY_SIZE, *image, GLOW_IMAGE, GLOW_STRENGTH * ratio,
                               reach, drawn);

    // The actors themselves stay as they are.
    if (rc.PushFrameBuffer(image, GLOW_IMAGE | LIT_ATTACH_DEPTH_STENCIL)) {
        {
            const LitPlainGLState state(size.width(), size.height());
            SetGlowScissor(lit);
            glEnable(GL_STENCIL_TEST);
            // Passes only where the actors left a mark in the stencil, so the transparent black
            // erases the light inside their shapes and keeps it outside.
            glStencilFunc(GL_NOTEQUAL, 0, ~0u);
            glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
            glColor4f(0, 0, 0, 0);
            image->DrawQuad(-1, 1, 2, -2);
        }
        rc.PopFrameBuffer();
    }
    LitOverlayPainter painter(m_renderer, LIT_PASS_HIGHLIGHT);
    if (!painter) return;
    painter.SetBehindPanels(true);
    const LitPlainGLState state(size.width(), size.height());
    SetGlowScissor(lit);
    glEnable(GL_STENCIL_TEST);
    glEnable(GL_BLEND);
    // The combiner below has already multiplied the colour by the opacity. At an opacity of 0.5 a
    // red of 200 adds 100 to half of what the target holds.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
    if (!image->BindTexture(GLOW_IMAGE)) return;
    // Only its opacity counts: not every actor draws itself in the colour that it is given.
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_COMBINE);
    // Red, green and blue become the highlight colour times the opacity of the image. Alpha keeps
    // the default combination, image times primary colour, and the primary is opaque.
    glTexEnvi(GL_TEXTURE_ENV, GL_COMBINE_RGB, GL_MODULATE);
    glTexEnvi(GL_TEXTURE_ENV, GL_SOURCE0_RGB, GL_PRIMARY_COLOR);
    glTexEnvi(GL_TEXTURE_ENV, GL_SOURCE1_RGB, GL_TEXTURE);
    glTexEnvi(GL_TEXTURE_ENV, GL_OPERAND1_RGB, GL_SRC_ALPHA);
    LitOverlayPainter::SetColor(WithOpacity(highlight.m_color, 255));
    image->DrawQuad(-1, 1, 2, -2);
    image->UnbindTexture(GLOW_IMAGE);
}
