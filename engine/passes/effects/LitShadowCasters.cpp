/*
 * Gathers the actors that throw shadows when it is constructed, and gives them out in two forms:
 * as a list of surfaces with matrices and bounding planes, or drawn directly with OpenGL.
 * GetFingerprint lets a caller see whether an earlier shadow still fits, without producing either.
 * These three methods look up the cut-away of the renderer's viewport afresh, so that viewport has
 * to exist. The actors are held by plain pointers and have to outlive the object.
 */
#include "engine/passes/effects/LitShadowCasters.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglGeoDrawer.h"
#include "sgl/geosets/sglGeoSet.h"

#include <QHashFunctions>

#include <cmath>
#include <set>

#include <GL/gl.h>

namespace {

/// From this opacity on, a surface hides more than it shows.
constexpr int SOLID = 128;

// Compares bits, not values: 0.0 and -0.0 give different hashes, though the placement is the same.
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
    // One call need not finish the list, so whatever still needs preparing is offered again until
    // nothing is left.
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
        // The bounds are those of this moment; a part that moves later is not followed.
        m_box.Merge(actor->GetWorldBound());
    }
}

std::size_t LitShadowCasters::GetFingerprint(std::span<const float> values) const {
    std::size_t hash = qHashBits(values.data(), values.size_bytes());
    const LitCutAway cut(*m_renderer.GetViewport());
    hash = cut.GetFingerprint(hash);
    for (const CLitActor* const actor : m_actors) {
        // The hash so far seeds the next one, so the order of the actors counts too.
        hash = qHashMulti(HashPlacement(actor->GetWorldFrame(), hash), GetCasterOpacity(*actor));
        // The address shows that a drawable was replaced, the stamp that its geometry changed in
        // place.
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
            hash = qHashMulti(hash, drawable.get(), drawable->getGeometryStamp());
        hash = qHashMulti(hash, cut.FindPlanes(*actor));
    }
    return hash;
}

std::vector<LitShadowCaster> LitShadowCasters::ListSurfaces(const sglMatrixf& toPixels,
                                                            const sglVec4f& ground) const {
    const LitCutAway cut(*m_renderer.GetViewport());
    const sglVec3f up = ground.xyz();
    std::vector<LitShadowCaster> surfaces;
    for (CLitActor* const actor : m_actors) {
        const sglMatrixf& place = actor->GetWorldFrame().GetMatrix();
        const CLitBBox& box = actor->GetWorldBound();
        const sglVec3f half = box.GetSize() / 2;
        // How far the box extends from its centre along the normal. With half sizes (1, 2, 3) and
        // the normal (0, 0, 1) it is 3: a centre at height 2 means that the box dips below the
        // plane, one at height 5 that it does not. Parts above the plane are spared the cutting.
        const float reach = half.dot({std::fabs(up.x), std::fabs(up.y), std::fabs(up.z)});
        const bool reachesBelow = up.dot(box.GetCenter()) + ground.w < reach;
        const auto add = [&](int opacity, std::vector<sglVec4f> bounds) {
            if (reachesBelow) bounds.push_back(ground);
            // Takes the plane from the world into the actor's own coordinates, where the surface's
            // points are. If the actor is moved up by 5, the plane (0, 0, 1, 0) becomes (0, 0, 1,
            // 5), and its own point at z = -5 lies on it.
            for (sglVec4f& plane : bounds) {
                const sglVec3f normal = plane.xyz();
                plane = {normal.dot(place.column(0)), normal.dot(place.column(1)),
                         normal.dot(place.column(2)), normal.dot(place.column(3)) + plane.w};
            }
            for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
                if (const auto* const surface = dynamic_cast<const sglGeoSet*>(drawable.get());
                    surface && ThrowsShadow(*surface) && surface->isValid())
                    surfaces.push_back({surface, toPixels * place, bounds, std::uint8_t(opacity)});
        };
        const int opacity = GetCasterOpacity(*actor);
        const LitCutAway::Planes planes = cut.FindPlanes(*actor);
        // A cut part is listed once for each piece, with that piece's planes and a scaled opacity:
        // 200 with a piece's alpha of 64 gives 200 * 64 / 255 = 50.
        if (!planes)
            add(opacity, {});
        else
            for (const LitCutAway::Piece& piece : cut.GetPieces(planes))
                add(opacity * piece.m_nAlpha / 255, cut.GetBounds(piece));
    }
    return surfaces;
}

template <class Choose>
void LitShadowCasters::DrawPiece(sglGeoDrawer& drawer, int alpha, Choose choose) const {
    for (const CLitActor* const actor : m_actors) {
        // An opacity of 200 passes with an alpha of 255, but an alpha of 128 leaves 200 * 128 /
        // 255 = 100, which is below SOLID.
        if (GetCasterOpacity(*actor) * alpha / 255 < SOLID || !choose(*actor)) continue;
        actor->PushWorldMatrix();
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
            if (ThrowsShadow(*drawable)) drawer.draw(*drawable, *drawable->getStateSet(0));
        // What the drawer has held back must still be drawn under this actor's matrix, so this
        // precedes the pop.
        drawer.flush();
        glPopMatrix();
    }
}

void LitShadowCasters::DrawSolid() const {
    sglGeoDrawer drawer;
    PrepareNew(m_actors, drawer);
    const LitCutAway cut(*m_renderer.GetViewport());
    CLitRenderer::DisableClipPlanes();
    DrawPiece(drawer, 255, [&](const CLitActor& actor) { return !cut.Cuts(actor); });
    // Each different set of planes is kept once, so the clip planes change for each piece and not
    // for each actor.
    std::set<LitCutAway::Planes> cuts;
    for (const CLitActor* const actor : m_actors)
        cuts.insert(cut.FindPlanes(*actor));
    // 0 stands for no planes; those actors have been drawn by the call above.
    cuts.erase(0);
    for (const LitCutAway::Planes planes : cuts)
        for (const LitCutAway::Piece& piece : cut.GetPieces(planes)) {
            // Clip planes are fixed under the modelview matrix of the moment, so they are set
            // while it is still the world's, before DrawPiece pushes those of the actors.
            cut.ClipTo(piece);
            DrawPiece(drawer, piece.m_nAlpha,
                      [&](const CLitActor& actor) { return cut.FindPlanes(actor) == planes; });
        }
    CLitRenderer::DisableClipPlanes();
    drawer.release();
}
