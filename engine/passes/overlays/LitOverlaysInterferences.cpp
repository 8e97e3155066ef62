/*
 * Colours the places where the given actors and other actors of the scene penetrate each other, in
 * two colours that swap as time passes. For each pair whose bounds meet, DrawOverlap runs once in
 * either direction and counts faces in the stencil. It clears depth and stencil for every run, so
 * nothing carries over between pairs.
 */
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewportManager.h"

#include <QElapsedTimer>

#include <GL/gl.h>

namespace {

/// Changes every 50 ms, for all renderers together.
bool GetBlinkPhase() {
    static QElapsedTimer sinceChange;
    static bool phase = false;
    if (!sinceChange.isValid()) sinceChange.start();
    // A call flips the phase at most once, however long the pause before it was.
    if (sinceChange.hasExpired(50)) {
        phase = !phase;
        sinceChange.start();
    }
    return phase;
}

bool TakesUpRoom(const CLitActor* actor) {
    return actor->GetVisibilityMode() == LIT_MODE_SHOWN && actor->IsShown() &&
           !actor->IsSpecialActor();
}

/// Colours the front of `surface` where it lies inside `volume`: there the volume has more front
/// faces than back faces before it.
void DrawOverlap(const LitOverlayPainter& painter, CLitActor* surface, CLitActor* volume,
                 const CLitColor& color) {
    glDisable(GL_STENCIL_TEST);
    // glClear obeys the depth mask, which the previous run left off.
    glDepthMask(GL_TRUE);
    glClear(GL_STENCIL_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glDepthFunc(GL_LESS);
    // The surface only leaves its depth, against which the faces of the volume are then tested.
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glEnable(GL_CULL_FACE);
    glCullFace(GL_BACK);
    painter.DrawActors({&surface, 1}, color);

    // Where the surface isn't, the counts of the whole volume cancel.
    glEnable(GL_STENCIL_TEST);
    glStencilFunc(GL_ALWAYS, 0, 255);
    glDepthMask(GL_FALSE);
    // Fronts are counted before backs because GL_DECR stops at 0. A surface behind the whole
    // volume gets 1 - 1 = 0, one inside it 1 - 0 = 1, and one before it 0.
    glStencilOp(GL_KEEP, GL_KEEP, GL_INCR);
    painter.DrawActors({&volume, 1}, color);
    glEnable(GL_POLYGON_OFFSET_FILL);
    // Pulls the back faces nearer, so that one that coincides with the surface still counts as
    // before it. Parts that merely touch thus cancel to 0.
    glPolygonOffset(-0.75f, -1);
    glStencilOp(GL_KEEP, GL_KEEP, GL_DECR);
    glCullFace(GL_FRONT);
    painter.DrawActors({&volume, 1}, color);

    glDisable(GL_POLYGON_OFFSET_FILL);
    glDisable(GL_CULL_FACE);
    glDepthFunc(GL_ALWAYS);
    glStencilFunc(GL_NOTEQUAL, 0, 255);
    glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    // The box serves to cover the surface's pixels; the stencil picks those that are coloured.
    LitOverlayPainter::DrawBox(surface->GetWorldBound(), LIT_BBOX_FACES, color);
}

} // namespace

void CLitOverlays::DrawInterferences(sglView&, const std::vector<CLitActor*>& actors) {
    CLitSceneManager* const scene = m_renderer.GetSceneManager();
    if (actors.empty() || !scene) return;
    const LitOverlayPainter painter(m_renderer, LIT_PASS_SELECTION);
    if (!painter) return;
    CLitColor first(255, 0, 255, 96), second(255, 255, 0, 96);
    if (GetBlinkPhase()) std::swap(first, second);

    LitActorList onScreen;
    m_renderer.CollectInViewport(actors, onScreen);
    glClearStencil(0);
    for (CLitActor* const actor : onScreen) {
        if (!TakesUpRoom(actor)) continue;
        for (CLitActor* const other : scene->GetActors(LitActorCategory::LIT_ALL)) {
            // Spares pairs that can't meet the three drawing passes of each run.
            if (other == actor || !TakesUpRoom(other) ||
                !actor->GetWorldBound().Intersects(other->GetWorldBound()))
                continue;
            DrawOverlap(painter, actor, other, first);
            DrawOverlap(painter, other, actor, second);
        }
    }
    // DrawOverlap ends with depth writing off, and the clear would skip the depth buffer.
    glDepthMask(GL_TRUE);
    glClear(GL_STENCIL_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}
