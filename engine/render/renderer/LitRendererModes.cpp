#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/renderer/LitCoveredMeshes.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitIllustration.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglCullDrawablePool.h"
#include "sgl/draw/sglGeoDrawer.h"
#include "sgl/draw/sglView.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglPolyStyle.h"
#include "sgl/state/sglStateCache.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <utility>

#include <GL/gl.h>

namespace {

/// What a render mode makes of the scene.
struct Mode {
    std::int32_t m_nPolygonStyle = 0;
    bool m_bFlatShading = false;
    bool m_bOutlines = false;
    bool m_bSilhouettes = false;
};

constexpr std::array<Mode, 12> MODES = {{
    {},
    {.m_bOutlines = true},
    {.m_bOutlines = true, .m_bSilhouettes = true},
    {.m_bOutlines = true, .m_bSilhouettes = true},
    {.m_bOutlines = true, .m_bSilhouettes = true},
    {.m_bFlatShading = true},
    {.m_nPolygonStyle = sglPolyStyle::eLINE},
    {.m_nPolygonStyle = sglPolyStyle::ePOINT},
    {.m_bOutlines = true, .m_bSilhouettes = true},
    {.m_bOutlines = true, .m_bSilhouettes = true},
    {.m_bOutlines = true},
    {},
}};

bool IsIllustration(std::int32_t mode) {
    return mode >= LIT_RENDER_ILLUSTRATION && mode <= LIT_RENDER_PLAIN_ILLUSTRATION;
}

/// Has the following passes leave out one kind of drawables.
class Without {
public:
    explicit Without(bool& kind) : m_kind(kind), m_bFormer(std::exchange(kind, false)) {}
    ~Without() { m_kind = m_bFormer; }
    Without(const Without&) = delete;

private:
    bool& m_kind;
    bool m_bFormer;
};

/// Materials apply only the colour and width of their lines.
class AsLines {
public:
    AsLines() {
        sglMaterial::lineColorMode = 1;
        // The surface hides the half of a line that lies on its edge.
        sglMaterial::lineWidthFactor = ScreenToDrawnPixels(2);
    }
    ~AsLines() {
        sglMaterial::lineColorMode = 0;
        sglMaterial::lineWidthFactor = 1;
    }
};

CLitRenderer::Statelets LeaveOut(int type, CLitRenderer::Statelets statelets) {
    std::erase_if(statelets, [type](const auto& statelet) { return statelet->getType() == type; });
    return statelets;
}

} // namespace

// The colours of an illustration stand in for the actors' own, which each actor keeps meanwhile as
// the material that it is drawn with outside of the scene.
void CLitRenderer::ApplyRenderMode(std::int32_t mode) {
    CLitViewportManager* const manager = GetViewportManager();
    if (!manager || mode < 0 || mode >= int(MODES.size())) return;
    manager->SetRenderMode(mode);
    const CLitSceneManager* const scene = GetSceneManager();
    if (scene && scene->IsUpdating() && !scene->IsSceneReady()) return;
    const std::int32_t former = manager->GetModeOfParts();
    if (former != mode && former == LIT_RENDER_CUSTOM) ApplyCustomModeStyles(false);
    manager->SetModeOfParts(mode);
    if (IsIllustration(former) && !IsIllustration(mode)) RestoreMaterials();
    if (IsIllustration(mode)) KeepMaterials();

    const Mode& look = MODES[mode];
    m_nPolygonStyle = look.m_nPolygonStyle;
    m_bFlatShading = look.m_bFlatShading;
    SetMeshOutlines(look.m_bOutlines);
    // Which meshes had one was up to each.
    if (former != mode && former == LIT_RENDER_CUSTOM) UpdateMeshOutlines(GetSceneActors());
    SetSilhouetteMode(look.m_bSilhouettes);
    if (IsIllustration(mode)) PaintIllustration(mode == LIT_RENDER_COLOR_ILLUSTRATION);
    if (mode == LIT_RENDER_CUSTOM) ApplyCustomModeStyles(true);
}

// Those of actors that have come since the illustration was chosen, too.
void CLitRenderer::KeepMaterials() {
    CLitMaterial material;
    for (CLitActor* const actor : GetSceneActors())
        if (TakesIllustration(*actor) && !actor->CLitDraw::GetMaterial())
            actor->SetMaterial(LitMake<CLitMaterial>(actor->GetMaterial(material)));
}

void CLitRenderer::RestoreMaterials() {
    CLitMaterial shown;
    for (CLitActor* const actor : GetSceneActors()) {
        const CLitMaterial* const own =
            static_cast<const CLitActor*>(actor)->CLitDraw::GetMaterial();
        if (!own || actor->IsSpecialActor()) continue;
        CLitMaterial material = *own;
        material.m_diffuse.m_nAlpha = actor->GetMaterial(shown).m_diffuse.m_nAlpha;
        actor->UpdateRenderStates(material);
        actor->SetMaterial(nullptr);
    }
}

void CLitRenderer::PaintIllustration(bool colored) {
    CLitMaterial shown;
    for (CLitActor* const actor : GetSceneActors()) {
        if (!TakesIllustration(*actor)) continue;
        const std::uint8_t alpha = actor->GetMaterial(shown).m_diffuse.m_nAlpha;
        CLitMaterial paint(CLitColor(255, 255, 255));
        if (colored) {
            const CLitMaterial* const own = actor->CLitDraw::GetMaterial();
            paint = own ? *own : shown;
            paint.m_diffuse = LitGetPaleColor(paint.m_diffuse);
        }
        paint.m_diffuse.m_nAlpha = alpha;
        actor->UpdateRenderStates(paint);
    }
}

// Surfaces are pushed back to keep their outlines in front of them, steep ones farthest. Where all
// is drawn at once, walls inside a part shine through these.
void CLitRenderer::DrawSurfaces(sglView& view) {
    DrawView(view, LeaveOut(sglStateletType::PolygonOffset, m_viewStatelets));
    // Once is enough for the effects.
    sgl::s_after_unsorted_hook = nullptr;
    if (sgl::s_surface_hook) CLitShaderProgram::UseNone();
}

void CLitRenderer::DrawSurfaceDepth(sglView& view, const Statelets& statelets) {
    glDepthMask(GL_TRUE);
    glClear(GL_DEPTH_BUFFER_BIT);
    DrawView(view, statelets);
}

void CLitRenderer::DrawOutlinedView(sglView& view) {
    const QScopedValueRollback effects(sgl::s_after_unsorted_hook);
    std::optional<LitHiddenActors> covered;
    {
        const Without transparent(sgl::s_draw_sorted);
        covered.emplace(LitDrawSurfaces(*this, [&] { DrawSurfaces(view); }));
        const QScopedValueRollback unlit(sgl::s_surface_hook, {});
        DrawSurfaceDepth(view, m_bTwoSided
                                   ? m_backDepthStatelets
                                   : LeaveOut(sglStateletType::CullMode, m_backDepthStatelets));
    }
    const Without opaque(sgl::s_draw_unsorted);
    DrawView(view, m_viewStatelets);
}

// Surfaces, then the lines of the back faces that reach out from behind them
void CLitRenderer::DrawHiddenLinePasses(sglView& view) {
    const bool onlyLines = GetRenderMode() == LIT_RENDER_SILHOUETTE;
    const QScopedValueRollback effects(sgl::s_after_unsorted_hook);
    std::optional<LitHiddenActors> covered;
    Actors meshes, others;
    if (onlyLines)
        for (CLitActor* const actor : LitCollectDrawnActors(*GetViewportManager()))
            (actor->IsMesh() ? meshes : others).push_back(actor);
    {
        const LitHiddenActors annotations(std::move(others));
        const Without transparent(sgl::s_draw_sorted);
        if (!onlyLines) covered.emplace(LitDrawSurfaces(*this, [&] { DrawSurfaces(view); }));
        // Lighting programs would give the lines the light of their faces.
        const QScopedValueRollback unlit(sgl::s_surface_hook, {});
        const auto drawDepth = [&] {
            DrawView(view, m_bTwoSided ? m_depthStatelets : m_frontDepthStatelets);
        };
        if (onlyLines)
            covered.emplace(LitDrawSurfaces(*this, drawDepth));
        else
            drawDepth();
        // Once, and under the lines: a glow would swallow them.
        sgl::s_after_unsorted_hook = nullptr;
        {
            const AsLines lines;
            DrawView(view, m_backLineStatelets);
        }
        // For what comes after.
        DrawSurfaceDepth(view, m_backDepthStatelets);
    }
    if (onlyLines) {
        // Silhouettes are seen through what is translucent.
        const LitHiddenActors surfaces(std::move(meshes));
        return DrawView(view, m_viewStatelets);
    }
    const Without opaque(sgl::s_draw_unsorted);
    DrawView(view, m_viewStatelets);
}

void CLitRenderer::DrawViewWithEdges(sglView& view) {
    DrawView(view, m_depthStatelets);
    const AsLines lines;
    DrawView(view, m_backLineStatelets);
}

// The custom mode: each mesh as its own rendering says, in layers by priority

namespace {

/// What is drawn in one layer. Other actors than meshes only take part.
struct Layer {
    CLitRenderer::Actors m_silhouettes;
    CLitRenderer::Actors m_edges;
    CLitRenderer::Actors m_others;
};

/// Enables the actors of the priority and hides the others.
Layer ChooseLayer(const CLitRenderer::Actors& displayed, int priority, bool allHaveEdges) {
    Layer layer;
    CLitMaterial material;
    for (CLitActor* const actor : displayed) {
        const std::uint8_t alpha = actor->GetMaterial(material).m_diffuse.m_nAlpha;
        const bool belongs = actor->GetPriority() == priority && alpha != 0;
        LitEnableGeode(*actor, belongs);
        if (!belongs || !actor->IsMesh()) continue;
        const std::int32_t rendering = static_cast<CLitActorMesh*>(actor)->GetRendering();
        const bool opaque = alpha == 255;
        if (opaque && rendering == LIT_RENDERING_SILHOUETTE)
            layer.m_silhouettes.push_back(actor);
        else if (opaque && actor->GetVisibilityMode() == LIT_MODE_SHOWN &&
                 (allHaveEdges || rendering == LIT_RENDERING_TECHNICAL ||
                  rendering == LIT_RENDERING_FLAT_TECHNICAL))
            layer.m_edges.push_back(actor);
        else
            layer.m_others.push_back(actor);
    }
    return layer;
}

constexpr int LAYERS = 6;

} // namespace

void CLitRenderer::DrawCustomMode(sglView& view) {
    view.setPreDrawCallback(nullptr, nullptr);
    PrepareFrame();
    DrawCustomModeLayers(view);
    DrawHighlightSet(view);
}

// The stencil buffer holds whose a pixel is: a layer is drawn over those below, and shines faintly
// through those above where it lies in front of them.
void CLitRenderer::DrawCustomModeLayers(sglView& view) {
    const CLitViewportManager* const manager = GetViewportManager();
    if (!manager) return;
    const Actors displayed = LitCollectDrawnActors(*manager);

    glDepthMask(GL_TRUE);
    glClearStencil(0);
    glClear(GL_STENCIL_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glEnable(GL_STENCIL_TEST);
    for (int number = 0; number < LAYERS; ++number) {
        // The last one is of those without a priority.
        const bool last = number == LAYERS - 1;
        const Layer layer = ChooseLayer(displayed, 2 - number, m_bSilhouettes);
        const int owner = LAYERS - 1 - number;
        for (const bool covered : {false, true}) {
            if (covered && number == 0) continue;
            glStencilFunc(covered ? GL_LESS : GL_GEQUAL, owner, covered ? 127 : 255);
            glStencilOp(GL_KEEP, GL_KEEP, covered ? GL_KEEP : GL_REPLACE);
            if (last) DrawView(view, m_viewStatelets);
            if (!layer.m_edges.empty() || !layer.m_others.empty()) {
                const LitHiddenActors silhouettes(layer.m_silhouettes);
                if (covered) {
                    DrawView(view, m_opaqueOffsetStatelets);
                    Actors faint = layer.m_edges;
                    std::ranges::copy_if(layer.m_others, std::back_inserter(faint),
                                         &CLitActor::IsOutlineAttached);
                    DrawFaintly(faint);
                } else {
                    DrawView(view, m_viewStatelets);
                }
            }
            if (!(layer.m_silhouettes.empty() && layer.m_edges.empty())) {
                const LitHiddenActors others(layer.m_others);
                if (!layer.m_silhouettes.empty()) {
                    const LitHiddenActors edges(layer.m_edges);
                    DrawView(view, m_offsetStatelets);
                }
                DrawViewWithEdges(view);
            }
            glDepthMask(GL_TRUE);
            glDisable(GL_BLEND);
        }
    }
    glDisable(GL_STENCIL_TEST);
    for (const CLitActor* const actor : displayed)
        LitEnableGeode(*actor, true);
    ApplyOverrideStatelets(view);
}

// Surfaces and outlines with the opacity that the meshes have behind others.
void CLitRenderer::DrawFaintly(const Actors& meshes) const {
    if (meshes.empty() || !SetupCameraProjection()) return;
    // The mirror image moves the camera's node alone.
    const CLitFrame eye(GetCamera()->GetNode());
    const bool reflected = CLitFrame::IsMirrored(eye.GetMatrix());
    glLoadMatrixf(eye.GetInverseMatrix().data());
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_LIGHTING_BIT | GL_POLYGON_BIT |
                 GL_LINE_BIT | GL_ENABLE_BIT | GL_CURRENT_BIT);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    SetupFastLight();
    glPolygonOffset(m_fPolygonOffset != 0 ? m_fPolygonOffset : 1, 1);
    CLitMaterial material;
    sglGeoDrawer drawer;
    for (const CLitActor* const actor : meshes) {
        const int opacity = static_cast<const CLitActorMesh*>(actor)->GetLayerOpacity();
        if (!opacity) continue;
        const CLitColor& color = actor->GetMaterial(material).m_diffuse;
        const auto alpha = GLubyte(opacity * color.m_nAlpha / 255);
        const CLitColor& line = actor->GetOutlineColor();
        const bool mirrored = CLitFrame::IsMirrored(actor->GetWorldFrame().GetMatrix());
        glFrontFace(mirrored != reflected ? GL_CW : GL_CCW);
        actor->PushWorldMatrix();
        glEnable(GL_POLYGON_OFFSET_FILL);
        glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, alpha);
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables()) {
            const auto* const lighting = FindStatelet<sglLighting>(*drawable);
            lighting && !lighting->isOn() ? glDisable(GL_LIGHTING) : glEnable(GL_LIGHTING);
            drawer.draw(*drawable, *drawable->getStateSet(0));
            drawer.flush();
        }
        drawer.release();
        glDisable(GL_POLYGON_OFFSET_FILL);
        glDisable(GL_LIGHTING);
        glLineWidth(ScreenToDrawnPixels(actor->GetOutlineWidth()));
        SmoothLines();
        glColor4ub(line.m_nRed, line.m_nGreen, line.m_nBlue, alpha);
        CallDrawables(actor->SelectOutline(actor->GetOutlineMode()));
        glEnable(GL_LIGHTING);
        glPopMatrix();
    }
    glPopAttrib();
    PopProjectionAndModelView();
}
