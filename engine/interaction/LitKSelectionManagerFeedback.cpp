#include "engine/interaction/LitInteraction.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <GL/gl.h>

// What follows the pointer, drawn over the kept picture of the scene.

namespace {

void DrawHoveredDetail(const LitHover& hover, const CLitActor& actor, CLitViewport& viewport) {
    CLitRenderer& renderer = viewport.GetRenderer();
    if (!renderer.SetupCameraProjection()) return;
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT);
    glDisable(GL_LIGHTING);
    glDisable(GL_DEPTH_TEST);
    const CLitColor color = viewport.GetManager()->GetHighLightColor();
    glColor3ub(color.m_nRed, color.m_nGreen, color.m_nBlue);
    glLineWidth(3 * float(viewport.GetPixelRatio()));
    if (hover.m_feature) {
        actor.PushWorldMatrix();
        hover.m_feature->Render(true);
        glPopMatrix();
    } else {
        const sglVec3f foot = hover.m_axis->GetOrigin();
        const sglVec3f tip = foot + hover.m_axis->GetDirection().normalized() *
                                        viewport.GetCamera()->GetScaleAtPoint(foot);
        glBegin(GL_LINES);
        glVertex3f(foot.x, foot.y, foot.z);
        glVertex3f(tip.x, tip.y, tip.z);
        glEnd();
    }
    glPopAttrib();
    CLitRenderer::PopProjectionAndModelView();
}

} // namespace

void CLitKSelectionManager::DrawPointerFeedback(CLitViewport& viewport) {
    if (&viewport != GetViewport()) return;
    const LitInteraction& state = *m_interaction;
    const CLitActor* const actor = GetHighlightedActor();
    if (actor && (state.m_hover.m_feature || state.m_hover.m_axis))
        DrawHoveredDetail(state.m_hover, *actor, viewport);
    if (state.m_rubberBand) {
        CLitRenderer::Begin2DInViewport(true);
        state.m_rubberBand->Draw(float(viewport.GetPixelRatio()));
        CLitRenderer::End2D();
    }
}

void CLitKSelectionManager::ShowToolTip(CLitViewport&) {
    if (CLitActor* const actor = GetHighlightedActor())
        Send(&CLitIObsSelection::OnToolTip, this, actor);
}
