/*
 * Keeps the outlines of meshes in step with the render mode and draws overlays of whole actors.
 * SetMeshOutlines records whether outlines are wanted and UpdateMeshOutlines applies that mesh by
 * mesh, leaving those that still lack a representation to the outline worker. The custom mode goes
 * through the same path but lets each mesh's rendering decide. Most of this waits until the scene
 * is ready.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"

#include <GL/gl.h>

namespace {

// The cast relies on IsMesh() being true for CLitActorMesh alone.
template <class Visit>
void ForMeshes(const CLitRenderer::Actors& actors, Visit visit) {
    for (CLitActor* const actor : actors)
        if (actor->IsMesh()) visit(static_cast<CLitActorMesh&>(*actor));
}

} // namespace

// Without a scene this is a shared empty list, so callers can loop without a check.
const CLitRenderer::Actors& CLitRenderer::GetSceneActors() const {
    static const Actors s_none;
    CLitSceneManager* const scene = GetSceneManager();
    return scene ? scene->GetActors(LitActorCategory::LIT_ALL) : s_none;
}

void CLitRenderer::SetMeshOutlines(bool on) {
    const CLitSceneManager* const scene = GetSceneManager();
    if (!scene || !scene->IsSceneReady() || on == m_bMeshOutlines) return;
    m_bMeshOutlines = on;
    UpdateMeshOutlines(GetSceneActors());
}

// Outlines that are missing are made by the outline worker, which has this called again.
void CLitRenderer::UpdateMeshOutlines(const Actors& actors) {
    CLitSceneManager* const scene = GetSceneManager();
    if (!scene || !scene->IsSceneReady()) return;
    const bool custom = GetRenderMode() == LIT_RENDER_CUSTOM;
    const CLitIOManager* const settings = GetVornic()->GetIOManager();
    // Ghosted meshes get outlines even with m_bMeshOutlines off, unless the settings ask for
    // outlines on demand.
    const bool outlinesGhosts = !settings || !settings->GetOutlineOnDemand();
    bool missing = false;
    ForMeshes(actors, [&](CLitActorMesh& mesh) {
        // Hidden ones follow when they are shown again.
        if (!mesh.IsShown()) return;
        const bool outlined = (m_bMeshOutlines && (!custom || mesh.HasOutlinedRendering())) ||
                              (outlinesGhosts && mesh.GetVisibilityMode() == LIT_MODE_GHOSTED);
        if (!mesh.NeedsRepresentation(m_nSharedEdgesLevel))
            mesh.AttachDrawables(outlined, m_nSharedEdgesLevel);
        else
            missing = missing || outlined;
    });
    // One worker at a time, and only when a mesh that should be outlined has nothing to attach
    // yet.
    if (missing && !scene->GetOutlineThread()) scene->StartOutlineThread();
}

// Drawables are attached without outlines at the old level first, so the member may change only
// after the loop.
void CLitRenderer::SetSharedEdgesLevel(std::int32_t level) {
    if (level == m_nSharedEdgesLevel) return;
    for (CLitActor* const actor : GetSceneActors()) {
        actor->AttachDrawables(false, m_nSharedEdgesLevel);
        actor->StoreOutlineMode(level);
    }
    m_nSharedEdgesLevel = level;
}

// On leaving, lighting and colour writes are switched on for every mesh, whatever its rendering
// had done to them.
void CLitRenderer::ApplyCustomModeStyles(bool entering) {
    ForMeshes(GetSceneActors(), [&](CLitActorMesh& mesh) {
        if (entering) return mesh.ApplyRendering(mesh.GetRendering());
        mesh.SetLightingEnabled(true);
        mesh.SetColorWritesEnabled(true);
    });
    if (!entering) m_bCustomModePrepared = false;
}

void CLitRenderer::EnableCustomModeOutlines() {
    CLitSceneManager* const scene = GetSceneManager();
    if (!scene || !scene->IsSceneReady()) return;
    m_bCustomModePrepared = true;
    // Cleared first, or SetMeshOutlines would see no change and return without updating the
    // meshes.
    m_bMeshOutlines = false;
    SetMeshOutlines(true);
}

// Overlays of whole actors

void CLitRenderer::SetHighlightSet(const CLitSet<CLitActor>& actors) { m_highlightSet = actors; }

void CLitRenderer::DrawHighlightSet(sglView& view) {
    if (!m_overlays || !m_bHighlightSetOn) return;
    Actors shown;
    for (const LitRef<CLitActor>& actor : m_highlightSet)
        if (actor->IsShown() && actor->GetVisibilityMode() == LIT_MODE_SHOWN)
            shown.push_back(actor.get());
    if (!shown.empty()) m_overlays->DrawInterferences(view, shown);
}

void CLitRenderer::WriteActorsDepth(const Actors& actors) {
    if (!SetupCameraProjection()) return;
    BeginDepthTestedOverlay();
    glDisable(GL_LIGHTING);
    glDisable(GL_BLEND);
    // Only depth is written: the picture stays as it is, while later drawing can be tested against
    // these actors.
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glDepthMask(GL_TRUE);
    if (IsSceneCut()) glDisable(GL_CULL_FACE);
    LitCutAway cut(*m_pViewport);
    for (CLitActor* const actor : actors) {
        if (actor->IsCuttingPlane()) continue;
        const bool mirrored = CLitFrame::IsMirrored(actor->GetWorldFrame().GetMatrix());
        // A mirroring transform reverses the winding of the faces, so their fronts are clockwise.
        glFrontFace(mirrored ? GL_CW : GL_CCW);
        cut.DrawSeen(*actor, [&] {
            actor->PushWorldMatrix();
            CallDrawables(actor->GetDrawables());
            glPopMatrix();
        });
    }
    DisableClipPlanes();
    glPopAttrib();
    PopProjectionAndModelView();
}
