#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/passes/overlays/LitOverlayStep.h"
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/draw/sglDrawTogether.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <QScopedValueRollback>

#include <GL/gl.h>

namespace {

/// Texts with an automatic layout keep clear of the model, so they come when it has been drawn.
void DrawAutoPlacedTexts(CLitRenderer& renderer) {
    CLitViewport& viewport = *renderer.GetViewport();
    CLitCalloutManager* const callouts = renderer.GetVornic()->GetCalloutManager();
    // A picture that is taken for the lens or for a panel is seen from elsewhere.
    if (!callouts || viewport.IsPreparingFrame()) return;
    const auto isCutAway = [&](CLitText* text) { return IsHiddenByCuttingPlanes(*text, viewport); };
    std::vector<CLitText*> texts = callouts->CollectPlacedTexts();
    std::erase_if(texts, isCutAway);
    if (texts.empty()) return;
    // Each tile shows its share of the texts, where the last picture on the screen has put them.
    if (!LitTile::GetCurrent()) {
        std::vector<CLitText*> free = callouts->CollectFreeTexts();
        std::erase_if(free, isCutAway);
        LitRunOverlayStep(LitOverlayStep::LIT_PANEL_DEPTHS, renderer);
        callouts->LayoutCallouts(texts, free, viewport,
                                 CLitCalloutManager::NeedsOffscreenLayout(viewport));
    }

    const LitOverlayPainter painter(renderer, LIT_PASS_ORDINARY);
    if (!painter) return;
    glDisable(GL_DEPTH_TEST);
    {
        const QScopedValueRollback round(CLitDrawText::s_eRound, LitLabelRound::LIT_LINES);
        sglDrawTogether together;
        for (CLitText* const text : texts) {
            together.begin(*text->GetDrawText(), true);
            text->PushWorldMatrix();
            text->GetDrawText()->draw({});
            glPopMatrix();
        }
    }
    const QScopedValueRollback round(CLitDrawText::s_eRound, LitLabelRound::LIT_TEXTS);
    sglDrawTogether together;
    for (CLitText* const text : texts) {
        // Others have lines or frames of their own over the label.
        if (text->GetDrawables().size() == 1)
            together.begin(*text->GetDrawText(), true);
        else
            sglDrawTogether::flush();
        text->Draw(&renderer.GetDC());
    }
}

void DrawTextsOnPanels(CLitRenderer& renderer) {
    LitActorList texts = renderer.GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS);
    std::erase_if(texts, [&renderer](const CLitActor* text) {
        return !text->IsVisible() || !LitIsOnPanels(text) ||
               IsHiddenByCuttingPlanes(*text, *renderer.GetViewport());
    });
    if (texts.empty()) return;
    const LitOverlayPainter painter(renderer, LIT_PASS_ORDINARY);
    if (!painter) return;
    glDisable(GL_DEPTH_TEST);
    for (CLitActor* const text : texts)
        text->Draw(&renderer.GetDC());
}

const LitOverlayRegistrar s_textOverlayRegistrar(LitOverlayStep::LIT_TEXTS, DrawAutoPlacedTexts);
const LitOverlayRegistrar s_textsOnPanelsRegistrar(LitOverlayStep::LIT_TEXTS_ON_PANELS,
                                                   DrawTextsOnPanels);

} // namespace
