/*
 * Draws the lens's actors without the nearest ones and, for the x-ray, adds those again as
 * translucent ghosts. Both rely on the actors coming sorted from near to far, so that the peeled
 * ones are the first in the list. GetPeeledCount sets the border between the two groups. The x-ray
 * draws the solid rest first and then blends the ghosts over it.
 */
#include "engine/paper/lens/LitDigOnionSkin.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "sgl/geosets/sglDrawable.h"

#include <algorithm>

#include <GL/gl.h>

namespace {

/// Of 255: the deepest ghost's surfaces, and the outlines of all.
constexpr float GHOST_ALPHA = 32, GHOST_OUTLINE_ALPHA = 96;

/// With a constant opacity, since geometry may have colours of its own.
void DrawGhostDrawables(const LitDrawableList& drawables, const CLitColor& color, float alpha) {
    // Below 1 of 255 nothing would be seen. The constant set next takes effect only with the
    // GL_CONSTANT_ALPHA blending that the x-ray's Render sets up.
    if (alpha < 1) return;
    glBlendColor(0, 0, 0, alpha / 255);
    glColor3ub(color.m_nRed, color.m_nGreen, color.m_nBlue);
    CLitRenderer::CallDrawables(drawables);
}

void DrawGhost(CLitActor& actor, float alpha, bool mayBuildOutline) {
    CLitMaterial material;
    // A part whose own material is fully transparent leaves no ghost, not even an outline.
    if (!actor.GetMaterial(material).m_diffuse.m_nAlpha) return;
    const std::int32_t mode = actor.GetOutlineMode();
    if (mayBuildOutline && actor.NeedsRepresentation(mode)) actor.BuildRepresentation(mode);
    actor.PushWorldMatrix();
    glEnable(GL_LIGHTING);
    DrawGhostDrawables(actor.GetDrawables(), material.m_diffuse, alpha);
    glDisable(GL_LIGHTING);
    DrawGhostDrawables(actor.SelectOutline(mode), actor.GetOutlineColor(), GHOST_OUTLINE_ALPHA);
    glPopMatrix();
}

} // namespace

std::size_t CLitDigOnionSkin::GetPeeledCount(std::size_t actors) const {
    // Rounds down: of 10 actors, a share of 0.35 peels 3. The limit keeps a rounded-up product
    // from reaching past the end of the list.
    return std::min(std::size_t(float(actors) * GetShare()), actors);
}

void CLitDigOnionSkin::Render(CLitRenderer& renderer, sglView& view, const Actors& actors) {
    // The call is virtual: when the x-ray runs this method, its own count applies, and one actor
    // more is left out.
    const auto peeled = std::ptrdiff_t(GetPeeledCount(actors.size()));
    DrawScene(renderer, view, Actors(actors.begin() + peeled, actors.end()));
}

std::size_t CLitDigXRay::GetPeeledCount(std::size_t actors) const {
    // Even at depth 0 the nearest actor is a ghost; with no actors the count stays 0.
    return std::min(CLitDigOnionSkin::GetPeeledCount(actors) + 1, actors);
}

void CLitDigXRay::Render(CLitRenderer& renderer, sglView& view, const Actors& actors) {
    CLitDigOnionSkin::Render(renderer, view, actors);
    if (!renderer.SetupCameraProjection()) return;
    CLitRenderer::ResetTextureUnits();
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT);
    renderer.BeginDepthTestedOverlay();
    renderer.SetupHeadlight();
    glEnable(GL_NORMALIZE);
    glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
    glLineWidth(ScreenToDrawnPixels(1));
    if (renderer.IsSceneCut()) glDisable(GL_CULL_FACE);
    LitCutAway cut(*renderer.GetViewport());

    // Seen from both sides, a part covers each pixel twice.
    const float deepest = renderer.IsTwoSided() ? GHOST_ALPHA / 2 : GHOST_ALPHA;
    // The count without the extra actor, which is the index of the deepest ghost unless all are
    // peeled.
    const std::size_t last = CLitDigOnionSkin::GetPeeledCount(actors.size());
    const bool mayBuildOutlines = renderer.GetSceneManager()->IsOutlineReady();
    // From the deepest to the nearest, so that each ghost blends over those behind it.
    for (std::size_t i = GetPeeledCount(actors.size()); i-- > 0;) {
        if (actors[i]->IsSpecialActor()) continue;
        // Squared below, this makes near ghosts fade quickly. With `last` = 3 and one-sided
        // drawing, the opacities from the deepest on are 32, about 14, about 3.6 and 0; the
        // nearest keeps only its outline. If `last` is 0, the single ghost is an outline too.
        const float share = last ? float(i) / float(last) : 0;
        cut.DrawSeen(*actors[i],
                     [&] { DrawGhost(*actors[i], deepest * share * share, mayBuildOutlines); });
    }
    glPopAttrib();
    glPopAttrib();
    glPopAttrib();
    CLitRenderer::PopProjectionAndModelView();
}
