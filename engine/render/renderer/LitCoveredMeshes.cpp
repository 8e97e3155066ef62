/*
 * Finds the opaque meshes that lie behind the surfaces drawn so far, so that later passes can do
 * without them. The depths in the top frame buffer tell which boxes are hidden, and the innermost
 * LitLikeFrames hands the list on to the next frame. That frame is drawn without the listed meshes
 * first; then its own depths show which of them have come into view, and a second pass adds these.
 * Meshes are left out by switching off their geodes, which must be on again before the drawn
 * actors are collected.
 */
#include "engine/render/renderer/LitCoveredMeshes.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitOcclusionMap.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglCullDrawablePool.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/nodes/sglGeode.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <iterator>
#include <span>
#include <unordered_set>

namespace {

/// With fewer parts it takes longer to find out which of them are covered.
constexpr std::size_t MANY_PARTS = 500;

/// Opaque meshes behind the surfaces that were drawn last.
CLitRenderer::Actors FindCoveredMeshes(const CLitRenderer& renderer) {
    // Each early return gives an empty list: nothing is known to be covered, so everything gets
    // drawn.
    const CLitRC* const rc = renderer.GetRC();
    CLitGLFrameBuffer* const surfaces = rc ? rc->GetTopFrameBuffer() : nullptr;
    if (!surfaces) return {};
    CLitRenderer::Actors meshes;
    renderer.GetViewportManager()->CollectShownMeshActors(meshes);
    if (meshes.size() < MANY_PARTS || !renderer.SetupCameraProjection()) return {};
    const auto matrices = LitMake<CLitMatRender>();
    matrices->Capture();
    CLitRenderer::PopProjectionAndModelView();
    const LitOcclusionMap depths(*surfaces, *matrices);
    CLitMaterial material;
    std::erase_if(meshes, [&](CLitActor* mesh) {
        return mesh->GetMaterial(material).m_diffuse.m_nAlpha != 255 ||
               !depths.IsHidden(mesh->GetWorldBound());
    });
    return meshes;
}

// Takes the first list out of the second: {B} and {A, B, D} give {A, D}.
CLitRenderer::Actors LeaveOut(const CLitRenderer::Actors& some, CLitRenderer::Actors actors) {
    const std::unordered_set<const CLitActor*> left(some.begin(), some.end());
    std::erase_if(actors, [&left](const CLitActor* actor) { return left.contains(actor); });
    return actors;
}

/// Those in groups of which any sample can be seen.
CLitRenderer::Actors KeepSeen(const CLitRenderer::Actors& meshes, std::size_t group) {
    // Rounded up, as the last group may be smaller: 130 meshes in groups of 64 need (130 + 63) /
    // 64 = 3 queries, the last one for 2 meshes.
    std::vector<GLuint> queries((meshes.size() + group - 1) / group);
    sgl::glGenQueries(GLsizei(queries.size()), queries.data());
    const auto getMeshes = [&](std::size_t query) {
        const std::size_t first = query * group;
        return std::span(meshes).subspan(first, std::min(group, meshes.size() - first));
    };
    for (std::size_t i = 0; i < queries.size(); ++i) {
        sgl::glBeginQuery(GL_SAMPLES_PASSED, queries[i]);
        for (CLitActor* const mesh : getMeshes(i))
            mesh->GetWorldBound().Draw(LIT_BBOX_FACES);
        sgl::glEndQuery(GL_SAMPLES_PASSED);
    }
    CLitRenderer::Actors seen;
    // Reading a result waits for the graphics card, so it starts only after all boxes have been
    // sent.
    for (std::size_t i = 0; i < queries.size(); ++i) {
        GLuint samples = 0;
        sgl::glGetQueryObjectuiv(queries[i], GL_QUERY_RESULT, &samples);
        if (samples) std::ranges::copy(getMeshes(i), std::back_inserter(seen));
    }
    sgl::glDeleteQueries(GLsizei(queries.size()), queries.data());
    return seen;
}

/// Of covered meshes, those whose boxes can be seen all the same: gaps between the surfaces may be
/// narrower than a pixel, whose depth is that of one of its samples.
CLitRenderer::Actors FindSeenThroughGaps(const CLitRenderer& renderer,
                                         const CLitRenderer::Actors& covered) {
    const CLitGLFrameBuffer* const surfaces = renderer.GetRC()->GetTopFrameBuffer();
    if (!surfaces || !surfaces->IsMultisampled()) return {};
    // When the test can't be made, all count as seen: that costs time, but leaves no holes.
    if (!sgl::s_occlusion_test || !renderer.SetupCameraProjection()) return covered;
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT | GL_POLYGON_BIT);
    for (const GLenum test : {GL_CULL_FACE, GL_ALPHA_TEST, GL_POLYGON_OFFSET_FILL})
        glDisable(test);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    // The boxes are only measured. With the masks on they would appear in the picture, and their
    // depths would hide other things.
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glDepthMask(GL_FALSE);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    // Few gaps are so narrow: mostly a whole group lies behind the surfaces.
    constexpr std::size_t GROUP = 64;
    const CLitRenderer::Actors seen = KeepSeen(KeepSeen(covered, GROUP), 1);
    glPopAttrib();
    CLitRenderer::PopProjectionAndModelView();
    return seen;
}

} // namespace

void LitEnableGeode(const CLitActor& actor, bool on) {
    if (sglGeode* const geode = actor.GetGeometryGeode()) geode->setCullEnabled(on);
}

// Those already switched off must stay out: LitHiddenActors switches on its whole list at the end.
// An actor without a geode counts as drawn.
CLitRenderer::Actors LitCollectDrawnActors(const CLitViewportManager& manager) {
    CLitRenderer::Actors actors;
    manager.CollectDisplayedActors(actors);
    std::erase_if(actors, [](const CLitActor* actor) {
        const sglGeode* const geode = actor->GetGeometryGeode();
        return geode && !geode->isCullEnabled();
    });
    return actors;
}

CLitRenderer::Actors LitDrawSurfaces(const CLitRenderer& renderer,
                                     const std::function<void()>& draw) {
    LitLikeFrames* const frames = LitLikeFrames::GetCurrent();
    CLitRenderer::Actors covered;
    if (!frames || frames->m_covered.empty()) {
        draw();
        covered = FindCoveredMeshes(renderer);
    } else {
        CLitRenderer::Actors appeared;
        {
            // The surfaces aren't complete yet, so the effects wait for the second pass.
            const QScopedValueRollback effects(sgl::s_after_unsorted_hook, {});
            const LitHiddenActors late(frames->m_covered);
            draw();
            covered = FindCoveredMeshes(renderer);
            // What was left out and isn't surely covered now. With A, B, C left out, A, B, D
            // covered now and B seen through a gap, {A, D} is surely covered, and B and C are
            // drawn below.
            appeared = LeaveOut(LeaveOut(FindSeenThroughGaps(renderer, covered), covered),
                                std::move(frames->m_covered));
        }
        const LitHiddenActors others(
            LeaveOut(appeared, LitCollectDrawnActors(*renderer.GetViewportManager())));
        draw();
    }
    if (frames) frames->m_covered = covered;
    return covered;
}

// Reads the depths that the picture before has left, so it must come before they are cleared.
// Nested objects have to end in reverse order.
LitLikeFrames::LitLikeFrames(const CLitRenderer& renderer)
    : m_covered(FindCoveredMeshes(renderer)), m_pOuter(std::exchange(s_pInnermost, this)) {}

void LitLikeFrames::DrawScene(const CLitRenderer& renderer, const std::function<void()>& draw) {
    const QScopedValueRollback effects(sgl::s_after_unsorted_hook);
    {
        const QScopedValueRollback transparent(sgl::s_draw_sorted, false);
        LitDrawSurfaces(renderer, draw);
    }
    // Once is enough for the effects.
    sgl::s_after_unsorted_hook = nullptr;
    // Transparent parts come last, when the depths of all surfaces are there to hide them.
    const QScopedValueRollback opaque(sgl::s_draw_unsorted, false);
    draw();
}
