/*
 * Takes one viewport's frames from set-up to finish and chooses which kind of pass draws them.
 * BeginView hangs the camera in the scene and gives the view its callback and overriding state;
 * RenderView or RenderViewAccum then go through RenderFrame, and EndView undoes the set-up, so it
 * has to follow with the same camera. RenderFrame runs either a pass with effects, a basic one or
 * an average of several, and adds marks, statistics and the depth of translucent actors
 * afterwards. The statelets are kept from frame to frame and made anew only when the pixel ratio
 * or the look changes.
 */
#include "engine/render/renderer/LitRenderer.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitSeeThroughDepth.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/services/LitAppInfo.h"
#include "sgl/draw/sglView.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglAntiAliasLine.h"
#include "sgl/state/sglAntiAliasPolygon.h"
#include "sgl/state/sglColorMask.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglDepthMask.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglPointSize.h"
#include "sgl/state/sglPolygonOffset.h"
#include "sgl/state/sglPolyStyle.h"
#include "sgl/state/sglShadeModel.h"

#include <algorithm>

namespace {

/// Of the Points mode, in pixels: smaller ones fade away when edges are smoothed.
constexpr float POINT_SIZE = 1.5f;

/// Twice as wide as the model's longest side, under its lowest part.
void FitGroundToScene(CLitIEnvironment& environment, const CLitViewportManager& viewports) {
    // This viewport only supplies the navigator that tells which way is up. Without either of them
    // the ground stays as it was.
    const CLitViewport* const viewport = viewports.GetPointerViewport();
    // Dimensions may reach below the parts.
    CLitBBox box = viewports.ComputeMeshBox();
    if (box.isEmpty()) box = viewports.ComputeSceneBox();
    if (box.isEmpty() || !viewport || !viewport->GetNavigator()) return;
    // In the vertical frame z points up, so min.z is the lowest part and the ground's position is
    // given in that frame too. A box from (0, 0, 0) to (4, 2, 1) yields size 8 around (2, 1, 0).
    box.Transform(GetVerticalFrame(*viewport->GetNavigator()).GetInverseMatrix());
    const float size = 2 * box.GetMaxSize();
    // A scene that is a single point has size 0, and overflowing bounds aren't finite: both leave
    // the ground alone. NaN fails the first test already.
    if (size > 0 && std::isfinite(size))
        environment.FitGround(size, {box.GetCenter().x, box.GetCenter().y, box.min.z});
}

} // namespace

// There is no viewport yet, so the lighting mode is only stored here; SetViewport makes the
// lights. The statelets may be made for the wrong pixel ratio, which BeginView checks before each
// frame.
CLitRenderer::CLitRenderer() : m_frameMatrices(LitMake<CLitMatRender>()) {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    m_background.m_color = defaults.GetViewportBkColor();
    m_background.m_footColor = defaults.GetViewportBkFootColor();
    m_background.m_bGradient = defaults.GetViewportBkGradient();
    m_background.m_bDynamicGradient = defaults.GetViewportBkDynamicGradient();
    m_background.m_nImageFillMode = std::int32_t(defaults.GetViewportBkImageFillMode());
    m_nLightingMode = std::int32_t(defaults.GetLightingMode());
    SetBackCulling(defaults.GetBackCulling());
    m_switches.m_bEmbedded = CLitAppInfo::Instance().IsEmbeddedControl();
    SetInterruptedMode(*this, false);
    CreateStatelets();
}

// Both calls need the renderer's members, which are destroyed only after this body.
CLitRenderer::~CLitRenderer() {
    LeaveFrameBudget(*this);
    DetachLights();
}

// The pointer has to be set first, since the getters for context, camera and scene all start from
// it. The plug-in passes are made last and so receive a renderer that knows its viewport; each may
// turn out null.
void CLitRenderer::SetViewport(CLitViewport* viewport) {
    m_pViewport = viewport;
    m_dc->SetViewport(viewport);
    SetLightingMode(m_nLightingMode);
    m_overlays = LitIOverlays::Make(*this);
    m_screenEffects = LitIScreenEffects::Make(*this);
    m_groundShadow = LitIGroundShadow::Make(*this);
    m_sections = LitISections::Make(*this);
}

// What it belongs to

CLitRC* CLitRenderer::GetRC() const {
    // Null before SetViewport. The getters below pass such a null on, so callers test the result
    // instead of the viewport.
    return m_pViewport ? m_pViewport->GetRenderContext() : nullptr;
}

CLitCamera* CLitRenderer::GetCamera() const {
    return m_pViewport ? m_pViewport->GetCamera() : nullptr;
}

CLitViewportManager* CLitRenderer::GetViewportManager() const {
    return m_pViewport ? m_pViewport->GetManager() : nullptr;
}

CLitVornic* CLitRenderer::GetVornic() const {
    return m_pViewport ? m_pViewport->GetVornic() : nullptr;
}

CLitSceneManager* CLitRenderer::GetSceneManager() const {
    const CLitVornic* const core = GetVornic();
    return core ? core->GetSceneManager() : nullptr;
}

float CLitRenderer::GetPixelRatio() const {
    const CLitRC* const rc = GetRC();
    return rc ? rc->GetPixelRatio() : 1.0f;
}

std::int32_t CLitRenderer::GetRenderMode() const {
    const CLitViewportManager* const manager = GetViewportManager();
    return manager ? manager->GetRenderMode() : LIT_RENDER_SMOOTH;
}

std::int32_t CLitRenderer::GetDrawnMode() const {
    const std::int32_t mode = GetRenderMode();
    // Tests m_bSilhouettes itself, because IsSilhouetteMode is already false while the scene is
    // cut. With silhouettes on, mode 2 becomes 1 as soon as a plane is enabled; mode 5 without
    // silhouettes stays 5. GetRenderMode goes on answering the chosen mode.
    const bool replaced = (m_bSilhouettes || mode == LIT_RENDER_CUSTOM) && IsSceneCut();
    return replaced ? LIT_RENDER_SMOOTH_OUTLINE : mode;
}

bool CLitRenderer::IsSceneCut() const {
    const CLitViewportManager* const manager = GetViewportManager();
    // In a program without sections, enabled planes don't count as a cut.
    return m_sections && manager && manager->IsAnyCuttingPlaneEnabled();
}

// State that holds for a whole view

void CLitRenderer::CreateStatelets() {
    const auto offset = [](float factor, float units) {
        return sglMake<sglPolygonOffset>(factor, units);
    };
    const sglRef<sglStatelet> depthOnly = sglMake<sglColorMask>(false, false, false, false);
    const sglRef<sglStatelet> bothSides = sglMake<sglCullMode>(sglCullMode::eOFF);
    const sglRef<sglStatelet> unlit = sglMake<sglLighting>(false);
    // Not to be seen where only depths are drawn, but drivers take long over each change of colour.
    const sglRef<sglStatelet> anyColor = sglMake<sglMaterial>();

    // Hides the lines of inner parts, which are wider on dense screens and in large images.
    m_fStateletsRatio = ScreenToDrawnPixels(1);
    // The factor scales with a polygon's slope in depth, and negative values bring it nearer. At a
    // ratio of 2 the offset is (-4, -2), so wider lines of inner parts stay covered as well.
    const sglRef<sglStatelet> pulled = offset(-2 * m_fStateletsRatio, -2);

    m_depthStatelets = {depthOnly, anyColor, pulled, bothSides, unlit};
    m_frontDepthStatelets = {depthOnly, anyColor, pulled, unlit};
    // Front faces are culled and GL_LESS is strict: an edge of a back face shows only where it is
    // nearer than the depth already in the buffer, and loses where both are equal.
    m_backLineStatelets = {
        sglMake<sglDepthTest>(GL_LESS),
        sglMake<sglDepthMask>(true),
        sglMake<sglColorMask>(),
        sglMake<sglCullMode>(sglCullMode::eFRONT),
        unlit,
        sglMake<sglPolyFrontStyle>(sglPolyStyle::eLINE),
        sglMake<sglPolyBackStyle>(sglPolyStyle::eLINE),
    };
    m_backDepthStatelets = {depthOnly, anyColor, offset(1, 1), bothSides, unlit};
    m_offsetStatelets = {offset(1, 1)};
    // Lies further back than the (1, 1) of m_offsetStatelets, so depth laid down with this doesn't
    // hide the same surfaces drawn with those.
    m_opaqueOffsetStatelets = {depthOnly, anyColor, offset(1.1f, 4), bothSides, unlit};
}

// Frames mostly look like the one before: the statelets are then the same objects.
void CLitRenderer::ApplyOverrideStatelets(sglView& view) {
    const std::int32_t mode = GetRenderMode();
    // Outlines lie in their faces, which would hide them in patches.
    const bool offset = m_bMeshOutlines || mode == LIT_RENDER_CUSTOM;
    // An offset that was set explicitly wins over the automatic 1. Lighting goes by the drawn
    // mode, not the chosen one: a silhouette mode that falls back to smooth with outlines while
    // the scene is cut is lit again.
    const ViewLook look{
        .m_bTwoSided = m_bTwoSided,
        .m_nPolygonStyle = m_nPolygonStyle,
        .m_bFlatShading = m_bFlatShading,
        .m_fPolygonOffset = m_fPolygonOffset != 0 ? m_fPolygonOffset
                            : offset              ? 1.0f
                                                  : 0.0f,
        .m_bLighting = m_bLighting && !IsUnlitMode(GetDrawnMode()),
        .m_fPointSize = m_nPolygonStyle == sglPolyStyle::ePOINT ? POINT_SIZE : 1.0f,
    };
    // Smooth surfaces take the place of the custom mode while the scene is cut, also for parts that
    // have lines only.
    static const sglRef<sglStatelet> s_colors = sglMake<sglColorMask>();
    const bool colored = mode == LIT_RENDER_CUSTOM && IsSceneCut();
    // The look has no field for the colour mask, so the list itself is searched for it. That works
    // because s_colors is one shared object.
    if (m_viewStatelets.empty() || look != m_viewLook ||
        colored != (std::ranges::count(m_viewStatelets, s_colors) > 0)) {
        m_viewLook = look;
        // The shade model is in the list whatever the look, so an empty list can only mean that
        // none has been made yet.
        m_viewStatelets = {sglMake<sglShadeModel>(GLenum(m_bFlatShading ? GL_FLAT : GL_SMOOTH))};
        const auto add = [&](const sglRef<sglStatelet>& statelet) {
            m_viewStatelets.push_back(statelet);
        };
        // From here on a statelet is added only where the look departs from the default; otherwise
        // the scene's own state stays in force.
        if (look.m_bTwoSided) add(sglMake<sglCullMode>(sglCullMode::eOFF));
        if (look.m_nPolygonStyle) {
            const auto style = sglPolyStyle::Style(look.m_nPolygonStyle);
            add(sglMake<sglPolyBackStyle>(style));
            add(sglMake<sglPolyFrontStyle>(style));
        }
        if (look.m_fPointSize != 1) add(sglMake<sglPointSize>(look.m_fPointSize));
        if (look.m_fPolygonOffset != 0) add(sglMake<sglPolygonOffset>(look.m_fPolygonOffset, 1.0f));
        if (!look.m_bLighting) add(sglMake<sglLighting>(false));
        if (colored) add(s_colors);
    }
    // Compared with what this view holds, not with the former look: another view may come along
    // while the look is unchanged.
    if (view.getOverrideStatelets() != m_viewStatelets) view.setOverrideStatelets(m_viewStatelets);
}

// Frames

bool CLitRenderer::BeginView(const QSize& size, sglView& view, CLitCamera* camera) {
    CLitSceneManager* const scene = GetSceneManager();
    // When this function answers false, view and scene are still untouched, so there is nothing
    // for EndView to undo.
    if (!camera || size.isEmpty() || !scene || !GetViewportManager()) return false;
    CLitDC::GetCurrent().Assign(*m_dc);
    sglTransform<float>* const root = scene->GetSceneRoot();
    if (!root) return false;

    view.setViewport(0, 0, size.width(), size.height());
    // The view keeps a bare pointer to this renderer until EndView, or a pass that paints its own
    // background, takes the callback off.
    view.setPreDrawCallback([](void* self) { static_cast<CLitRenderer*>(self)->PrepareFrame(); },
                            this);
    const CLitColor& color = m_background.m_color;
    view.setClearColor(color.m_nRed / 255.0f, color.m_nGreen / 255.0f, color.m_nBlue / 255.0f, 1);
    root->addChild(&camera->GetNode());
    view.setSceneAndPlatform(scene->GetScene(), camera->GetViewPlatform());
    // The depth offsets depend on this ratio, which may change between frames, for instance with a
    // screen of another density.
    if (m_fStateletsRatio != ScreenToDrawnPixels(1)) CreateStatelets();
    // The flag keeps the search for outlines from running each frame; InvalidateCustomMode asks
    // for it again.
    if (GetRenderMode() == LIT_RENDER_CUSTOM && !m_bCustomModePrepared) EnableCustomModeOutlines();
    ApplyOverrideStatelets(view);
    sgl::s_pixel_scale = ScreenToDrawnPixels(1);
    // The meshes of parts are dense: their lines stay as thin as the screen allows.
    if (m_nPolygonStyle == sglPolyStyle::eLINE) sgl::s_pixel_scale /= GetPixelRatio();
    // EndView asks SmoothsPolygons again to decide whether to take the smoothing off, so the
    // switches and the kind of anti-aliasing must not change in between.
    if (SmoothsPolygons()) SmoothOpaqueActors(true);
    SetGlobalAmbientLight();
    CaptureCameraMatrices(camera, *m_frameMatrices);
    // Hidden, too: it may be shown when it is no longer fitted.
    if (CLitIEnvironment* const environment = scene->GetEnvironment())
        FitGroundToScene(*environment, *GetViewportManager());
    return true;
}

void CLitRenderer::EndView(sglView& view, CLitCamera* camera) {
    CLitSceneManager* const scene = GetSceneManager();
    if (!camera || !scene || !GetViewportManager()) return;
    view.setSceneAndPlatform(nullptr, nullptr);
    view.setPreDrawCallback(nullptr, nullptr);
    if (sglTransform<float>* const root = scene->GetSceneRoot())
        root->removeChild(&camera->GetNode());
    if (SmoothsPolygons()) SmoothOpaqueActors(false);
}

void CLitRenderer::RenderView(sglView& view) { RenderFrame(view, &CLitRenderer::RenderPass); }

void CLitRenderer::RenderViewAccum(sglView& view) {
    const CLitRC* const rc = GetRC();
    // Passing the basic pass also rules out the averaged picture, which RenderFrame makes for
    // RenderPass only.
    RenderFrame(view, rc && rc->UsesFrameBuffers() ? &CLitRenderer::RenderPass
                                                   : &CLitRenderer::RenderPassBasic);
}

void CLitRenderer::RenderFrame(sglView& view, Pass pass) {
    ResetTextureUnits();
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, m_bTwoSided);
    // Unlit modes switch lighting off for this frame alone; the last line restores it.
    const bool lighting = m_bLighting;
    if (!m_switches.m_bKeepLights) {
        if (IsUnlitMode(GetDrawnMode()))
            m_bLighting = false;
        else
            SetLightingMode(m_nLightingMode);
    }
    m_dc->m_nPass = 0;
    if (m_switches.m_bIdlePass || m_switches.m_bHighQualityPass) SetPictureUnfinished(false);
    if (CLitCamera* const camera = GetCamera(); camera && GetVornic()) {
        // Declared out here so that it lives until the end of the block, past
        // DrawTransparentDepth. Picking and the line and point styles do without it.
        std::optional<LitSeeThroughDepth> seeThrough;
        if (!m_switches.m_bPickColors && !m_nPolygonStyle) seeThrough.emplace(GetRC());
        const bool depthOfField = IsDepthOfFieldActive() && camera->IsPerspective();
        // Depth of field and anti-aliasing by frames share one path that averages pictures. A
        // parallel camera gets no depth of field.
        const bool fine = depthOfField || (m_switches.m_bIdleAntiAliasing &&
                                           m_nAntiAliasingKind == LIT_ANTI_ALIASING_FRAMES);
        if (fine && pass == &CLitRenderer::RenderPass) {
            RenderFinePicture(view, *camera, depthOfField);
        } else {
            (this->*pass)(view);
            const bool yielded = LitYieldingPicture::HasYielded();
            if (WasFrameCut() && !yielded) MarkCutFrame();
            if (m_overlays && m_switches.m_bOverlays && !yielded) m_overlays->DrawStatsOverlay();
        }
        // Has to come after the picture: depth of translucent actors written earlier would hide
        // what shows through them.
        DrawTransparentDepth();
    }
    m_bLighting = lighting;
}

// The scene's box, in a translucent dark red.
void CLitRenderer::MarkCutFrame() {
    // On failure no matrices were loaded, so leaving here needs no PopProjectionAndModelView.
    if (!SetupCameraProjection()) return;
    glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT);
    glDisable(GL_LIGHTING);
    // The box is seen through the parts in front of it.
    glDepthFunc(GL_ALWAYS);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glColor4ub(128, 0, 0, 128);
    glLineWidth(GetPixelRatio());
    GetSceneManager()->GetSceneBounds().Draw(LIT_BBOX_OUTLINE);
    glPopAttrib();
    PopProjectionAndModelView();
}

// So that what is translucent can be picked and measured by its depth too.
void CLitRenderer::DrawTransparentDepth() {
    // A cut frame doesn't use up one of the counted frames, since it leaves before the decrement;
    // a vectorized one does.
    if (m_nTransparencyFrames <= 0 || WasFrameCut()) return;
    --m_nTransparencyFrames;
    if (CLitDC::GetCurrent().GetMode() == LitDrawMode::LIT_VECTORIZE) return;
    // While a highlight set is shown, opaque actors are written as well.
    const bool all = m_bHighlightSetOn && !m_highlightSet.IsEmpty();
    Actors translucent;
    CLitMaterial material;
    for (CLitActor* const actor : GetSceneManager()->GetActors(LitActorCategory::LIT_ALL)) {
        if (!actor->IsShown() || actor->GetVisibilityMode() != LIT_MODE_SHOWN) continue;
        const std::uint8_t alpha = actor->GetMaterial(material).m_diffuse.m_nAlpha;
        // Alphas from 31 to 254 count. At 30, about 12 percent, an actor is too faint to be picked
        // in front of others; at 255 it is opaque.
        if (all || (alpha > 30 && alpha < 255)) translucent.push_back(actor);
    }
    if (!translucent.empty()) WriteActorsDepth(translucent);
}

void CLitRenderer::RenderPass(sglView& view) {
    CLitRC* const rc = GetRC();
    // Leaves before the callback is removed, because the basic pass may still rely on it for the
    // background.
    if (m_switches.m_bBasicPass || !rc) return RenderPassBasic(view);
    view.setPreDrawCallback(nullptr, nullptr);
    // Colours stand for numbers here, so no reflection, shadow or effect may be mixed in.
    if (m_switches.m_bPickColors) return DrawScene(view, false);

    const CLitSceneManager* const scene = GetSceneManager();
    // Reflection and shadow are prepared before the scene that shows them. Neither is needed when
    // m_drawBehind replaces the ground.
    if (!IsFrameInterrupted() && !m_drawBehind && IsGroundVisible()) {
        if (rc->UsesFrameBuffers() && scene->IsGroundReflectOn()) DrawGroundReflection(view);
        LitIGroundShadow* const shadow = GetShownGroundShadow();
        if (shadow && !shadow->IsValid()) shadow->RenderGroundShadowTexture(true);
    }
    // The order of the tests matters: StartEffects isn't called for the custom mode, and
    // EndEffects runs only after a StartEffects that returned true.
    if (GetDrawnMode() == LIT_RENDER_CUSTOM || !StartEffects(*rc)) return DrawScene(view, false);
    DrawScene(view, false);
    EndEffects(*rc);
}

void CLitRenderer::RenderPassBasic(sglView& view) {
    const CLitViewportManager* const manager = GetViewportManager();
    if (!manager) return;
    if (IsFrameInterrupted()) {
        // A minimum rate of 0 turns the fast path off: the interrupted mode is ended and the frame
        // drawn in full.
        if (CLitPreferences::GetInstance().GetCameraFpsMin() > 0) return DrawFastPath();
        SetInterruptedMode(*this, false);
    }
    if (GetDrawnMode() == LIT_RENDER_CUSTOM) return DrawCustomMode(view);
    if (IsSilhouetteMode()) {
        // Several passes follow, and the callback would prepare the frame before each view that is
        // drawn, painting over earlier ones. So it is removed and the preparation done once by
        // hand.
        view.setPreDrawCallback(nullptr, nullptr);
        PrepareFrame();
        DrawHiddenLinePasses(view);
    } else {
        DrawPlainPass(view);
    }
    DrawHighlightSet(view);
}

// Smooth edges without frame buffers

bool CLitRenderer::SmoothsPolygons() const {
    const CLitRC* const rc = GetRC();
    // Silhouettes are left out, and with frame buffers this way of smoothing isn't used at all.
    return m_switches.m_bIdleAntiAliasing && m_nAntiAliasingKind == LIT_ANTI_ALIASING_SMOOTH &&
           !m_bSilhouettes && !(rc && rc->UsesFrameBuffers());
}

void CLitRenderer::SmoothOpaqueActors(bool on) {
    // One object of each serves all drawables, so smoothing a large scene creates no state per
    // actor.
    static const sglRef<sglStatelet> s_polygons = sglMake<sglAntiAliasPolygon>(true);
    static const sglRef<sglStatelet> s_lines = sglMake<sglAntiAliasLine>(true);
    CLitMaterial material;
    for (const CLitActor* const actor : GetSceneActors()) {
        // Applies to taking off as well as putting on: an actor whose alpha leaves 255 between the
        // two calls would keep its smoothing.
        if (actor->GetMaterial(material).m_diffuse.m_nAlpha != 255) continue;
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
            if (on) {
                ReplaceStatelet(*drawable, s_polygons);
                ReplaceStatelet(*drawable, s_lines);
            } else {
                RemoveStatelets(*drawable, sglStateletType::AntiAliasPolygon);
                RemoveStatelets(*drawable, sglStateletType::AntiAliasLine);
            }
    }
}
