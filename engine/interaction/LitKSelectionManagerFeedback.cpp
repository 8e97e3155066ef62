#include "engine/interaction/editing/LitTextEdit.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/passes/overlays/LitToolTip.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitIHotSpot.h"
#include "engine/viewport/LitViewport.h"

// What follows the pointer, drawn over the kept picture of the scene.

void CLitKSelectionManager::DrawPointerFeedback(CLitViewport& viewport) {
    const LitInteraction& state = *m_interaction;
    if (state.m_textEdit && &state.m_textEdit->GetViewport() == &viewport)
        return state.m_textEdit->Draw();
    if (&viewport != GetViewport()) return;
    if (state.m_stroke) state.m_stroke->Draw();
    if (state.m_rubberBand) {
        CLitRenderer::Begin2DInViewport(true);
        state.m_rubberBand->Draw(float(viewport.GetPixelRatio()));
        CLitRenderer::End2D();
    }
    CLitActor* const actor = GetHighlightedActor();
    if (actor && state.m_bToolTipShown) {
        const CLitIHotSpot* const hotSpot = viewport.FindHotSpot(*actor);
        CLitToolTip tip(hotSpot ? hotSpot->GetTooltip() : actor->GetLabelText());
        tip.m_pSource = actor;
        tip.Paint(viewport, state.m_lastPoint);
    }
}

void CLitKSelectionManager::ShowToolTip(CLitViewport& viewport) {
    const LitRef<CLitActor> actor(GetHighlightedActor());
    // What is typed may be a label that stands there only while its part is looked at.
    if (!actor || m_interaction->m_textEdit) return;
    const auto hover = m_interaction->m_hover;
    Send(&CLitIObsSelection::OnToolTip, this, actor.get());
    // Texts that appear with the part leave it marked.
    if (!GetActiveSensor() && actor->IsVisible()) {
        m_interaction->m_hover = hover;
        NotifyHover(nullptr);
    }
    m_interaction->m_bToolTipShown = true;
    viewport.Redraw(LIT_REDRAW_REPAINT);
}
