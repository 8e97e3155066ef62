#include "engine/passes/effects/LitShadowCasters.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglGeoDrawer.h"

#include <QHashFunctions>

#include <set>
#include <utility>

#include <GL/gl.h>

namespace {

/// From this opacity on, a surface hides more than it shows.
constexpr int SOLID = 128;

std::size_t HashPlacement(const CLitFrame& frame, std::size_t seed) {
    return qHashBits(frame.GetMatrix().data(), 16 * sizeof(float), seed);
}

std::uint8_t GetCasterOpacity(const CLitActor& actor) {
    CLitMaterial material;
    return actor.GetMaterial(material).m_diffuse.m_nAlpha;
}

bool ThrowsShadow(const sglDrawable& drawable) {
    return drawable.getPrimitiveClass() == SGL_POLYGONS;
}

/// In the first picture of a scene the shadow is the first that draws its parts.
void PrepareNew(const std::vector<CLitActor*>& actors, sglGeoDrawer& drawer) {
    std::vector<sglGeoDrawer::Coming> coming;
    for (const CLitActor* const actor : actors)
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
            if (ThrowsShadow(*drawable) && sglGeoDrawer::needsPreparing(*drawable))
                coming.push_back({drawable.get(), drawable->getStateSet(0)});
    while (!coming.empty()) {
        drawer.prepare(coming);
        std::erase_if(coming, [](const sglGeoDrawer::Coming& next) {
            return !sglGeoDrawer::needsPreparing(*next.drawable);
        });
    }
}

} // namespace

LitShadowCasters::LitShadowCasters(const CLitRenderer& renderer) : m_renderer(renderer) {
    if (!renderer.GetViewportManager()) return;
    for (CLitActor* const actor : renderer.GetViewportManager()->GetVisibilitySet(LIT_MODE_SHOWN)) {
        if (!actor->m_bInEffectPasses || !actor->IsOrdinaryActor() || actor->IsPublication() ||
            actor->IsTarget() || !actor->IsShown() || GetCasterOpacity(*actor) == 0)
            continue;
        m_actors.push_back(actor);
        m_box.Merge(actor->GetWorldBound());
    }
}

std::size_t LitShadowCasters::GetFingerprint(std::span<const float> values) const {
    std::size_t hash = qHashBits(values.data(), values.size_bytes());
    const LitCutAway cut(*m_renderer.GetViewport());
    hash = cut.GetFingerprint(hash);
    for (const CLitActor* const actor : m_actors) {
        hash = qHashMulti(HashPlacement(actor->GetWorldFrame(), hash), GetCasterOpacity(*actor));
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
            hash = qHashMulti(hash, drawable.get(), drawable->getGeometryStamp());
        hash = qHashMulti(hash, cut.FindPlanes(*actor));
    }
    return hash;
}

template <class Choose>
void LitShadowCasters::DrawPiece(sglGeoDrawer& drawer, int alpha, int leastOpacity,
                                 Choose choose) const {
    int lastOpacity = -1;
    for (const CLitActor* const actor : m_actors) {
        const int opacity = GetCasterOpacity(*actor) * alpha / 255;
        if (opacity < leastOpacity || !choose(*actor)) continue;
        if (std::exchange(lastOpacity, opacity) != opacity)
            glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, sglVec4f{0, 0, 0, opacity / 255.0f}.data());
        actor->PushWorldMatrix();
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
            if (ThrowsShadow(*drawable)) drawer.draw(*drawable, *drawable->getStateSet(0));
        drawer.flush();
        glPopMatrix();
    }
}

void LitShadowCasters::Draw() const { DrawFrom(1); }

void LitShadowCasters::DrawSolid() const { DrawFrom(SOLID); }

void LitShadowCasters::DrawFrom(int leastOpacity) const {
    // The colour comes from the material, because geometry sets send colours of their own.
    constexpr float white[] = {1, 1, 1, 1};
    glPushAttrib(GL_LIGHTING_BIT);
    glEnable(GL_LIGHTING);
    glDisable(GL_COLOR_MATERIAL);
    for (GLenum light = GL_LIGHT0; light <= GL_LIGHT7; ++light)
        glDisable(light);
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, white);
    sglGeoDrawer drawer;
    PrepareNew(m_actors, drawer);
    const LitCutAway cut(*m_renderer.GetViewport());
    CLitRenderer::DisableClipPlanes();
    DrawPiece(drawer, 255, leastOpacity, [&](const CLitActor& actor) { return !cut.Cuts(actor); });
    std::set<LitCutAway::Planes> cuts;
    for (const CLitActor* const actor : m_actors)
        cuts.insert(cut.FindPlanes(*actor));
    cuts.erase(0);
    for (const LitCutAway::Planes planes : cuts)
        for (const LitCutAway::Piece& piece : cut.GetPieces(planes)) {
            cut.ClipTo(piece);
            DrawPiece(drawer, piece.m_nAlpha, leastOpacity,
                      [&](const CLitActor& actor) { return cut.FindPlanes(actor) == planes; });
        }
    CLitRenderer::DisableClipPlanes();
    drawer.release();
    glPopAttrib();
}
