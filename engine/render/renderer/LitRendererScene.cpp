/*
 * Draws the scene with all that lies behind it. DrawScene picks one way of drawing by fixed
 * precedence, from the interruptible fast path through cuts and outlined modes down to a plain
 * DrawView. Background, ground, shadow and back widgets come first, through DrawBehindScene or
 * PrepareFrame, both of which may be replaced by m_drawBehind and blend with the trail of former
 * frames. DrawGroundReflection runs DrawScene once more with a mirrored camera into its own buffer
 * and then restores the view. Much of the code changes GL state, so pushes, pops and scopes must
 * stay paired.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitCoveredMeshes.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/render/renderer/LitTrail.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglView.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglStateCache.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <utility>

#include <GL/gl.h>

namespace {

/// Keeps the depth buffer as it is for a scope.
class WithoutDepthWrites {
public:
    // The former mask is read back from GL, so scopes may nest.
    WithoutDepthWrites() {
        glGetBooleanv(GL_DEPTH_WRITEMASK, &m_bWritten);
        glDepthMask(GL_FALSE);
    }
    ~WithoutDepthWrites() { glDepthMask(m_bWritten); }

private:
    GLboolean m_bWritten;
};

/// With motion blur, what is drawn behind the scene while this lives fades in over what the
/// window's former frames have left: all of it together, since what is translucent would add up
/// from frame to frame. A picture at rest begins a new trail.
class OverTrail {
public:
    explicit OverTrail(const CLitRenderer& renderer)
        : m_pRC(renderer.GetRC()),
          m_opacity(renderer.m_background.m_nAlpha / 255.0f),
          m_bFadesIn(LitShowsTrail(renderer)) {
        CLitRC* const rc = m_pRC;
        CLitGLFrameBuffer* const scene = rc ? rc->GetFrameBuffer(LIT_BUFFER_SCENE) : nullptr;
        // Under other conditions m_pTrail stays null and the destructor does nothing. The scene's
        // buffer has to be the current target, since that is what the destructor reads and draws
        // over.
        if (!scene || rc->GetTopFrameBuffer() != scene || !renderer.m_background.m_bMotionBlur ||
            !renderer.m_background.m_bGradient || renderer.m_switches.m_bPickColors ||
            CLitDC::GetCurrent().GetMode() != LitDrawMode::LIT_SCREEN)
            return;
        CLitGLFrameBuffer* const trail = rc->GetFrameBuffer(LIT_BUFFER_TRAIL);
        if (!trail->Create(scene->GetWidth(), scene->GetHeight(), LIT_ATTACH_COLOR)) return;
        m_pScene = scene;
        m_pTrail = trail;
    }
    ~OverTrail() {
        if (!m_pTrail) return;
        // There is nothing to fade from in a new trail, nor for a picture at rest, so the scene's
        // colours become the trail.
        if (m_pTrail->TakeNew() || !m_bFadesIn) {
            m_pScene->CopyColorTo(m_pTrail);
            return;
        }
        m_pScene->Resolve(LIT_ATTACH_COLOR);
        if (!m_pRC->PushFrameBuffer(m_pTrail, LIT_ATTACH_COLOR)) return;
        const LitFlatDrawing flat(true);
        // The blend changes colours only; the trail keeps its alpha.
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
        glEnable(GL_BLEND);
        // The background's alpha is the share of the new frame: 51 gives 0.2, so a fifth comes
        // from this frame and four fifths from the trail.
        glBlendColor(0, 0, 0, m_opacity);
        glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
        m_pScene->DrawFullScreen();
        m_pRC->PopFrameBuffer();
        glDisable(GL_BLEND);
        // Back in the scene's buffer, the blended result replaces what was drawn there, before the
        // scene itself is drawn over it.
        m_pTrail->DrawFullScreen();
    }
    OverTrail(const OverTrail&) = delete;
    OverTrail& operator=(const OverTrail&) = delete;

private:
    CLitRC* const m_pRC;
    const float m_opacity;
    const bool m_bFadesIn;
    CLitGLFrameBuffer* m_pScene = nullptr;
    CLitGLFrameBuffer* m_pTrail = nullptr;
};

/// Maps the scene to its image in the ground.
sglMatrixf GetReflection(const CLitSceneManager& scene) {
    // The scene must have an environment. With the unit normal n and the ground's distance h from
    // the origin, a point p goes to p - 2(n·p)n + 2hn. For a level ground at z = 5, the third
    // column becomes (0, 0, -1) and the offset (0, 0, 10), so z = 3 lands at 7.
    const CLitFrame ground = scene.GetEnvironment()->GetGroundFrame();
    const sglVec3f normal = ground.GetZAxis().normalized();
    const float height = normal.dot(ground.GetOrigin());
    sglMatrixf reflection;
    const float n[] = {normal.x, normal.y, normal.z};
    for (int axis = 0; axis < 3; ++axis)
        reflection.setColumn(axis, reflection.column(axis) - normal * (2 * n[axis]));
    reflection.setColumn(3, normal * (2 * height));
    return reflection;
}

// A drawable without a lighting statelet of its own counts as lit.
bool IsUnlit(const sglDrawable& drawable) {
    const auto& statelets = GetStatelets(drawable);
    const auto lighting =
        std::ranges::find(statelets, sglStateletType::Lighting, &sglStatelet::getType);
    return lighting != statelets.end() && !static_cast<const sglLighting&>(**lighting).isOn();
}

bool DrawsTiles() { return CLitDC::GetCurrent().GetMode() == LitDrawMode::LIT_TILES; }

} // namespace

void CLitRenderer::DrawView(sglView& view) {
    view.updateScene();
    view.cull();
    view.draw();
}

// The overrides stay set on the view afterwards; a caller that needs the former ones has to set
// them again.
void CLitRenderer::DrawView(sglView& view, const Statelets& overrides) {
    view.setOverrideStatelets(overrides);
    DrawView(view);
}

void CLitRenderer::DrawScene(sglView& view, bool reflected) {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    // An interrupted frame takes the fast path only if the preferences set a minimum frame rate.
    // That path calls PrepareFrame itself, hence no DrawBehindScene here.
    if (IsFrameInterrupted() && preferences.GetCameraFpsMin() > 0) {
        DrawFastPath();
    } else {
        DrawBehindScene(reflected);
        // With this the silhouettes aren't drawn from geometry, so the hidden-line passes are
        // skipped.
        const bool byProgram = m_screenEffects && preferences.GetHardwareSupportSilhouetteShader();
        if (IsSceneCut())
            m_sections->DrawCutScene(
                view, reflected ? std::optional(GetReflection(*GetSceneManager())) : std::nullopt);
        else if (GetDrawnMode() == LIT_RENDER_CUSTOM)
            DrawCustomModeLayers(view);
        else if (m_bSilhouettes && !reflected && !byProgram)
            DrawHiddenLinePasses(view);
        else if (m_bMeshOutlines && !m_bSilhouettes && !reflected &&
                 (m_switches.m_bIdlePass || m_switches.m_bHighQualityPass))
            DrawOutlinedView(view);
        else if (LitLikeFrames* const frames = reflected ? nullptr : LitLikeFrames::GetCurrent())
            frames->DrawScene(*this, [&view] { DrawView(view); });
        else
            DrawView(view);
    }
    ResetTextureUnits();
}

void CLitRenderer::DrawBehindScene(bool reflected) {
    if (reflected) {
        // Drawn before the clip plane is enabled, so that the plane doesn't cut the background.
        // DrawGroundReflection has set the plane and disables it when it is done.
        DrawBackground(true);
        // It holds the ground; what lies below that has no mirror image.
        glEnable(GL_CLIP_PLANE0 + LitCutAway::SPARE_PLANE);
        return;
    }
    if (m_drawBehind) return m_drawBehind();
    // Lives until the function returns, by either way out, so the ground and its shadow are
    // blended together with the background.
    const OverTrail blurred(*this);
    DrawBackground(false);
    DrawBackWidgets();
    if (!IsGroundVisible()) return;
    DrawGround();
    LitIGroundShadow* const shadow = GetShownGroundShadow();
    if (shadow && !m_switches.m_bPickColors) shadow->DrawGroundShadowFromFrameBuffer();
}

bool LitShowsTrail(const CLitRenderer& renderer) {
    const CLitRenderer::Switches& switches = renderer.m_switches;
    return renderer.m_background.m_bMotionBlur && !switches.m_bIdlePass &&
           !switches.m_bHighQualityPass;
}

// What can be seen through leaves nothing: laid under itself in each frame, it would turn solid.
void LitLeaveTrail(const CLitRenderer& renderer) {
    CLitRC* const rc = renderer.GetRC();
    CLitGLFrameBuffer* const scene = rc ? rc->GetFrameBuffer(LIT_BUFFER_SCENE) : nullptr;
    CLitGLFrameBuffer* const trail = rc ? rc->GetFrameBuffer(LIT_BUFFER_TRAIL) : nullptr;
    // Without a trail made by OverTrail there is nothing to update.
    if (!scene || !trail || !trail->IsCreated()) return;
    // Once motion blur or the gradient is off, the buffer is given back; OverTrail creates it
    // again when needed.
    if (!renderer.m_background.m_bMotionBlur || !renderer.m_background.m_bGradient)
        return trail->ReleaseGLObjects();
    scene->Resolve(LIT_ATTACH_COLOR);
    if (!rc->PushFrameBuffer(trail, LIT_ATTACH_COLOR)) return;
    glPushAttrib(GL_VIEWPORT_BIT);
    glViewport(0, 0, trail->GetWidth(), trail->GetHeight());
    {
        const LitFlatDrawing flat(true);
        for (const GLenum test : {GL_BLEND, GL_SCISSOR_TEST, GL_STENCIL_TEST})
            glDisable(test);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        // Translucent surfaces before a solid one leave no less of its alpha, and one alone before
        // the background has as much only when it is nearly solid.
        constexpr float SOLID = 0.74f;
        // The test is strict: an alpha of 189 / 255 passes and replaces the trail's pixel, 188 /
        // 255 fails and leaves what OverTrail has put there.
        glEnable(GL_ALPHA_TEST);
        glAlphaFunc(GL_GREATER, SOLID);
        scene->DrawFullScreen();
    }
    glPopAttrib();
    rc->PopFrameBuffer();
}

void CLitRenderer::DrawPlainPass(sglView& view) {
    // PrepareFrame is called directly below, so the view must not run a callback of its own before
    // drawing.
    view.setPreDrawCallback(nullptr, nullptr);
    PrepareFrame();
    if (IsSceneCut())
        m_sections->DrawCutScene(view);
    else
        DrawView(view);
    glDisable(GL_DEPTH_TEST);
}

// Background and ground

void CLitRenderer::DrawBackWidgets() {
    if (!m_overlays) return;
    // Widgets leave no depth behind, so the scene drawn later covers them wherever it has a
    // surface.
    const WithoutDepthWrites keep;
    m_overlays->DrawWidgetLayer(LIT_LAYER_BACK);
}

void CLitRenderer::PrepareFrame() {
    if (m_drawBehind) return m_drawBehind();
    const bool clearsDepth = m_switches.m_bClearDepth;
    const bool clearsColor = m_switches.m_bClearColor;
    // With this setting the frame gets a plain clear and the widgets, but no ground, shadow or
    // trail.
    if (CLitPreferences::GetInstance().GetTypeSettings() == 2) {
        ClearTarget();
        if (clearsColor) DrawBackWidgets();
        return;
    }
    ResetTextureUnits();
    const OverTrail blurred(*this);
    LitIGroundShadow* const shadow = GetShownGroundShadow();
    // Done before the target is cleared and painted, and only for passes that start a new picture.
    if (shadow && clearsColor) RefreshGroundShadow(*shadow);

    const bool plain = !m_background.m_bGradient && !m_backgroundTexture;
    // One clear does it all when the background is a single colour. An image background counts as
    // one even if a gradient or texture is set; otherwise depth is cleared alone and the
    // background painted.
    if (clearsDepth && clearsColor && (plain || m_imageBackground)) {
        ClearTarget();
    } else {
        glDisable(GL_SCISSOR_TEST);
        if (clearsDepth) glClear(GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        if (clearsColor) PaintBackground(false);
    }
    if (IsGroundVisible()) DrawGround();
    if (shadow) shadow->DrawGroundShadow();
    if (clearsColor) DrawBackWidgets();
}

// Of the images that the document makes.
const CLitImageProperties& CLitRenderer::GetImageSettings() const {
    // The renderer's own settings win over the document's current profile, and defaults stand in
    // when there is neither.
    if (m_pImageSettings) return *m_pImageSettings;
    static const LitValue<CLitImageProperties> s_defaults;
    const CLitVornic* const core = GetVornic();
    CLitImageManager* const images = core ? core->GetImageManager() : nullptr;
    const CLitImageProperties* const profile = images ? images->GetCurrentProfile() : nullptr;
    return profile ? *profile : *s_defaults;
}

void CLitRenderer::ClearTarget() {
    // A colour set for images takes precedence over that of the view.
    const CLitColor color = m_imageBackground.value_or(m_background.m_color);
    glClearColor(color.m_nRed / 255.0f, color.m_nGreen / 255.0f, color.m_nBlue / 255.0f,
                 color.m_nAlpha / 255.0f);
    // Left on by the view, for its own part of the target.
    glDisable(GL_SCISSOR_TEST);
    GLbitfield buffers = 0;
    // Together they take one pass instead of two.
    if (m_switches.m_bClearDepth) buffers |= GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT;
    if (m_switches.m_bClearColor) buffers |= GL_COLOR_BUFFER_BIT;
    glClear(buffers);
    if (m_switches.m_bClearColor) ClearSpareColor();
}

LitIGroundShadow* CLitRenderer::GetShownGroundShadow() const {
    return AreGroundShadowsOn() ? m_groundShadow.get() : nullptr;
}

// A shadow that was made for one moment of an animation isn't that of the next one.
void CLitRenderer::RefreshGroundShadow(LitIGroundShadow& shadow) {
    const CLitVornic* const core = GetVornic();
    // When former frames shine through the blur, the shadow isn't remade for each moment.
    const bool keepsFrames = m_background.m_bMotionBlur && m_background.m_nAlpha != 255;
    // The flag changes only while an animation runs. After it stops, a shadow that followed it
    // goes on being updated in each frame until a later run changes the flag.
    if (core && core->GetKeyframer() && core->GetKeyframer()->IsRunning())
        m_bShadowFollowsAnimation = !keepsFrames;
    if (m_bShadowFollowsAnimation && !keepsFrames)
        shadow.UpdateGroundShadowTexture(false);
    else if (!shadow.IsValid())
        shadow.UpdateGroundShadowTexture(true);
}

bool CLitRenderer::IsGroundVisible() const {
    const CLitSceneManager* const scene = GetSceneManager();
    const CLitIEnvironment* const ground = scene ? scene->GetEnvironment() : nullptr;
    return ground && ground->IsGroundGridOn() && ground->IsGroundVisible();
}

void CLitRenderer::SetGroundOn(bool on) {
    if (CLitSceneManager* const scene = GetSceneManager()) scene->SetGroundGrid(on);
}

bool CLitRenderer::AreGroundShadowsOn() const {
    const CLitSceneManager* const scene = GetSceneManager();
    return scene && scene->AreGroundShadowsOn();
}

void CLitRenderer::DrawGround() {
    // Tiles leave the ground out when the image settings ask for the high-resolution grid.
    if (DrawsTiles() && GetImageSettings().GetHiResolutionGrid()) return;
    CLitSceneManager* const scene = GetSceneManager();
    CLitIEnvironment* const environment = scene ? scene->GetEnvironment() : nullptr;
    if (!environment) return;
    // An empty scene shows no ground. The projection is set up last in the condition, because once
    // it succeeds it must be undone by PopProjectionAndModelView.
    if (GetViewportManager()->ComputeSceneBox().isEmpty() || !SetupCameraProjection()) return;
    environment->GetGroundFrame().PushGLMatrix();
    environment->DrawGround();
    glPopMatrix();
    PopProjectionAndModelView();
}

// The scene seen in the ground, for the ground to show.
void CLitRenderer::DrawGroundReflection(sglView& view) {
    CLitSceneManager* const scene = GetSceneManager();
    CLitIEnvironment* const environment = scene ? scene->GetEnvironment() : nullptr;
    sglTransform<float>* const root = scene ? scene->GetSceneRoot() : nullptr;
    CLitRC* const rc = GetRC();
    CLitGLFrameBuffer* const mirror = rc ? rc->GetFrameBuffer(LIT_BUFFER_REFLECTION) : nullptr;
    CLitCamera* const camera = GetCamera();
    // All is checked before anything is changed, so the early returns leave the view as it was.
    if (!environment || !root || !mirror || !camera || !CanRenderToTexture() || !IsGroundVisible())
        return;

    QSize size = m_pViewport->GetSize();
    const std::uint32_t code = CLitPreferences::GetInstance().GetHardwareSupportMirrorBufferSize();
    // A limit of zero means none. Each side is bounded by itself: 1920 x 1080 with a limit of 1024
    // becomes 1024 x 1024.
    if (const int limit = CLitPreferences::GetBufferSize(code))
        size = size.boundedTo({limit, limit});
    if (!mirror->Create(size.width(), size.height(), LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL) ||
        !rc->PushFrameBuffer(mirror, LIT_ATTACH_COLOR))
        return;

    const CLitFrame ground = environment->GetGroundFrame();
    const sglVec3f normal = ground.GetZAxis().normalized();
    const float height = normal.dot(ground.GetOrigin());

    sglTransform<float>* const annotations = scene->GetCollaborationsNode();
    // Annotations have no mirror image. The reference keeps the node alive while it is out of the
    // graph, and is null if it wasn't there to begin with.
    const sglRef<sglNode> kept = root->removeChild(annotations);
    int x, y, width, rows;
    view.getViewport(x, y, width, rows);
    view.setViewport(0, 0, size.width(), size.height());
    sglTransform<float>& node = camera->GetNode();
    const sglMatrixf place = node.getMatrix();
    // Moving the camera instead of the scene leaves the actors' frames untouched. The former
    // matrix is put back at the end.
    node.setMatrix(GetReflection(*scene) * place);
    if (SetupCameraProjection()) {
        // Positive below the ground: with the ground at z = 5 the plane is (0, 0, -1, 5), which
        // gives 2 at z = 3 and -1 at z = 6.
        const double plane[4] = {-normal.x, -normal.y, -normal.z, height};
        // GL converts the plane with the modelview matrix of this moment and keeps it in eye
        // coordinates, so it has to be set between set-up and pop, and holds after the pop.
        glClipPlane(GL_CLIP_PLANE0 + LitCutAway::SPARE_PLANE, plane);
        PopProjectionAndModelView();
    }
    // Fronts are backs in a mirror.
    Statelets statelets = m_viewStatelets;
    // The mirrored camera reverses the winding, so culling would remove the faces that should be
    // seen.
    if (!m_bTwoSided) statelets.push_back(sglMake<sglCullMode>(sglCullMode::eOFF));
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, false);
    {
        // Some modes draw the scene in several passes, each with the view's statelets.
        const QScopedValueRollback mirrored(m_viewStatelets, std::move(statelets));
        view.setOverrideStatelets(m_viewStatelets);
        DrawScene(view, true);
    }
    glDisable(GL_CLIP_PLANE0 + LitCutAway::SPARE_PLANE);
    rc->PopFrameBuffer();
    if (m_screenEffects && scene->IsGroundReflectBlurOn()) {
        constexpr int REACH = 3;
        // The blur should look equally wide at any drawing scale. If 3 screen pixels are 3 drawn
        // ones, the first argument is 0; if they are 6, it is 2.
        const int reach = int(ScreenToDrawnPixels(REACH));
        m_screenEffects->BlurAttachment(reach > REACH ? 2 : 0, *mirror, LIT_ATTACH_COLOR, 1, reach);
    }

    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, m_bTwoSided);
    view.setOverrideStatelets(m_viewStatelets);
    node.setMatrix(place);
    view.setViewport(x, y, width, rows);
    if (kept) root->addChild(kept.get());
}

// Actors on the screen

void CLitRenderer::CollectInRect(const Actors& actors, const QPoint& corner1, const QPoint& corner2,
                                 Actors& found) const {
    // The area is flat, at depth 0, and the actors' boxes are projected to meet it.
    const CLitBBox area({float(corner1.x()), float(corner1.y()), 0},
                        {float(corner2.x()), float(corner2.y()), 0}, true);
    // Null entries are skipped, and actors that ask to be picked without their bound are taken
    // untested. Results are added to what the list already holds.
    for (CLitActor* const actor : actors)
        if (actor && (actor->m_bPickWithoutBound ||
                      m_frameMatrices->ProjectBox(actor->GetWorldBound(), true).Intersects(area)))
            found.push_back(actor);
}

void CLitRenderer::CollectInViewport(const Actors& actors, Actors& found) const {
    if (!m_pViewport) return;
    const QSize size = m_pViewport->GetSize();
    CollectInRect(actors, {}, {size.width(), size.height()}, found);
}

// The cheaper way while the user moves

void CLitRenderer::BuildFastPathOrder() {
    m_fastPath.clear();
    // Remembered so that DrawFastPath can tell when the set of visible actors has changed and the
    // order is stale.
    m_nFastPathVersion = GetViewportManager()->GetVisibilityVersion();
    std::vector<CLitActor*> actors;
    GetViewportManager()->CollectDisplayedActors(actors);
    m_fastPath.reserve(actors.size());
    CLitMaterial material;
    for (CLitActor* const actor : actors) {
        // Texts that find their places themselves come when the scene has been drawn.
        if (actor->Is2dOverlay() || actor->IsCuttingPlane() || actor->IsPlacedAsCallout()) continue;
        const float size = actor->GetWorldBound().GetDiagonal();
        const bool opaque = actor->GetMaterial(material).m_diffuse.m_nAlpha == 255;
        // Sorted upwards, this puts opaque actors first and large ones ahead of small: sizes 100
        // and 10 give -100 and -10. Translucent ones follow with 0.01 and 0.1, again large first.
        // A size of zero is kept from the division.
        m_fastPath.push_back({opaque || size == 0 ? -size : 1 / size, actor});
    }
    std::stable_sort(m_fastPath.begin(), m_fastPath.end(),
                     [](const auto& a, const auto& b) { return a.m_fKey < b.m_fKey; });
    // What the user works on is there before the time is over.
    const CLitKSelectionManager* const selections = m_pViewport->GetSelectionManager();
    if (!selections || selections->GetSelection()->IsEmpty()) return;
    const Actors selected = selections->GetSelectedActors();
    const std::unordered_set<const CLitActor*> first(selected.begin(), selected.end());
    // Stable, so the order by size holds within the selected actors and within the rest.
    std::ranges::stable_partition(
        m_fastPath, [&first](const auto& entry) { return first.contains(entry.m_pActor); });
}

void CLitRenderer::DrawFastPath() {
    if (!GetViewportManager()) return;
    PrepareFrame();
    if (m_fastPath.empty() || m_nFastPathVersion != GetViewportManager()->GetVisibilityVersion())
        BuildFastPathOrder();
    const bool cut = IsSceneCut();
    if (cut) m_sections->DrawCaps();
    // From here on every way out has to pass the pops at the end, which is why an interrupt breaks
    // out of the loop instead of returning.
    if (!SetupCameraProjection()) return;

    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_LIGHTING_BIT | GL_POLYGON_BIT |
                 GL_ENABLE_BIT | GL_CURRENT_BIT);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LESS);
    // Must precede the lines for the cut, as it sets face culling itself.
    SetupFastLight();
    // An opened part shows its inside.
    if (cut) glDisable(GL_CULL_FACE);
    LitCutAway cutAway(*m_pViewport);

    const sglPolytope<float> seen = m_frameMatrices->GetSeenSpace();
    // The interrupt check runs about thirty times per frame: with 300 actors the step is 10, so it
    // comes after every eleventh. Below 30 actors the step is 0 and it follows each one drawn.
    const std::size_t step = m_fastPath.size() / 30;
    std::size_t sinceCheck = 0;
    glPolygonStipple(GetCheckerStipple());
    sglGeoDrawer drawer;
    CLitMaterial material;
    bool wasMirrored = false, wasUnlit = false;
    // Matches wasMirrored starting as false, since the loop sets the winding only on a change.
    glFrontFace(GL_CCW);
    for (const FastPathActor& entry : m_fastPath) {
        ++sinceCheck;
        CLitActor& actor = *entry.m_pActor;
        const CLitColor color = actor.GetMaterial(material).m_diffuse;
        unsigned planes = seen.allPlanes();
        // Fully transparent actors and those outside the view are skipped, but still count towards
        // the next check.
        if (!color.m_nAlpha || !seen.testBound(actor.GetWorldBound(), planes)) continue;
        // Translucent actors are drawn through a stipple pattern, which needs no blending and no
        // sorting by depth.
        if (color.m_nAlpha == 255)
            glDisable(GL_POLYGON_STIPPLE);
        else
            glEnable(GL_POLYGON_STIPPLE);
        glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
        const bool mirrored = CLitFrame::IsMirrored(actor.GetWorldFrame().GetMatrix());
        if (std::exchange(wasMirrored, mirrored) != mirrored)
            glFrontFace(mirrored ? GL_CW : GL_CCW);
        cutAway.DrawSeen(actor, [&] {
            actor.PushWorldMatrix();
            for (const sglRef<sglDrawable>& drawable : actor.GetDrawables()) {
                const bool unlit = IsUnlit(*drawable);
                if (std::exchange(wasUnlit, unlit) != unlit) {
                    // What the drawer has gathered must go out under the lighting it was meant
                    // for.
                    drawer.flush();
                    unlit ? glDisable(GL_LIGHTING) : glEnable(GL_LIGHTING);
                }
                drawer.draw(*drawable, *drawable->getStateSet(0));
            }
            drawer.flush();
            glPopMatrix();
        });
        if (sinceCheck <= step) continue;
        // The rest stays undrawn in this frame; by the sort order that is the small and the
        // translucent actors.
        if (CheckFrameInterrupt()) break;
        sinceCheck = 0;
    }
    drawer.release();
    DisableClipPlanes();
    glPopAttrib();
    PopProjectionAndModelView();
    if (cut) m_sections->DrawPlanes();
}

// One light from the eye, and colours as they are set.
void CLitRenderer::SetupFastLight() const {
    const float d = m_fDiffuseScale;
    const float s = 0.2f * m_fSpecularScale;
    const float diffuse[] = {d, d, d, 1};
    const float specular[] = {s, s, s, 1};
    constexpr float black[] = {0, 0, 0, 0};
    SetupSingleLight(black, diffuse, specular);
    // Parts may be scaled.
    glEnable(GL_NORMALIZE);
    // From the eye.
    glPushMatrix();
    // GL transforms a light's position by the current modelview matrix. With the identity the
    // direction is fixed to the eye, and the last component of 0 makes the light directional.
    glLoadIdentity();
    constexpr float direction[] = {0, 0, 1, 0};
    glLightfv(GL_LIGHT0, GL_POSITION, direction);
    glPopMatrix();
    if (m_bTwoSided)
        glDisable(GL_CULL_FACE);
    else
        glEnable(GL_CULL_FACE);
}
