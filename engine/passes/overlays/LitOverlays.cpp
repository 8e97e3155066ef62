/*
 * Draws what lies over the scene of a frame: widgets, logo, pivot, texts, captions and compass.
 * The order of the calls decides what covers what, as most of it is drawn without a depth
 * comparison. Switches of the renderer choose the parts, and pictures made in tiles leave out what
 * belongs to the screen only. Texts and compass come from functions registered for overlay steps,
 * and points and objects on top go through a LitOverlayPainter. The logo's path and texture are
 * kept from frame to frame.
 */
#include "engine/passes/overlays/LitOverlays.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/passes/overlays/LitOverlayStep.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Texts.h"

#include <algorithm>
#include <cassert>

#include <GL/gl.h>

namespace {

constexpr int TEXT_OUTLINE_IN_PROGRESS = 11138;
constexpr int TEXT_FLY_SPEED = 11244;
constexpr int TEXT_MAIN_VIEWPORT = 21038;

/// "TypeSettings": frames without decorations.
constexpr std::uint32_t PLAIN_SETTINGS = 2;

// Sets the factory while globals are initialised, so the renderer can make its overlays through
// the interface alone.
const struct OverlaysRegistrar {
    OverlaysRegistrar() {
        LitIOverlays::s_pMake = [](CLitRenderer& renderer) -> std::unique_ptr<LitIOverlays> {
            return std::make_unique<CLitOverlays>(renderer);
        };
    }
} s_overlaysRegistrar;

LitActorList CollectWidgetLayer(const CLitRenderer& renderer, bool back) {
    LitActorList widgets;
    for (CLitActor* const actor : renderer.GetSceneManager()->Get2dOverlays()) {
        // The compass is left to its own step, which runs after the widgets.
        if (actor->IsBackground() == back && actor->IsVisible() && !actor->IsCompass())
            widgets.push_back(actor);
    }
    // Stable, so widgets of equal order keep the sequence of the scene manager and don't swap
    // places between frames.
    std::ranges::stable_sort(widgets, {}, &CLitActor::GetOverlayOrder);
    return widgets;
}

} // namespace

CLitOverlays::CLitOverlays(CLitRenderer& renderer) : m_renderer(renderer), m_pickColors(renderer) {}

CLitOverlays::~CLitOverlays() = default;

CLitOverlays& CLitOverlays::Of(const CLitRenderer& renderer) {
    // The cast relies on the factory above having made the object; the type is checked only where
    // asserts are on.
    assert(dynamic_cast<CLitOverlays*>(renderer.GetOverlays()));
    return static_cast<CLitOverlays&>(*renderer.GetOverlays());
}

void CLitOverlays::DrawWidgetLayer(int layer) {
    if (!m_renderer.GetSceneManager()) return;
    const bool front = layer == LIT_LAYER_FRONT;
    if (const LitActorList widgets = CollectWidgetLayer(m_renderer, !front); !widgets.empty()) {
        glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        // Front widgets ignore the depth but write it, for which the test has to be on: GL writes
        // no depth while it is off. Back widgets, and all widgets in tiles, leave the depth
        // unchanged.
        glDepthFunc(GL_ALWAYS);
        front ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
        glDepthMask(front && !LitTile::GetCurrent());
        glDisable(GL_LIGHTING);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        CLitRenderer::ResetTextureUnits();
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
        for (CLitActor* const widget : widgets) {
            m_pickColors.PreDrawPickColor(widget);
            widget->Draw(&m_renderer.GetDC());
            m_pickColors.EndPickingProgram();
        }
        glPopAttrib();
    }
    // Independent of the widgets: the sheet is drawn even if the layer is empty, but not while
    // picking colours are drawn.
    if (front && !m_renderer.m_switches.m_bPickColors && LitShowsPaper(*m_renderer.GetViewport()))
        m_renderer.DrawPaperSheet();
}

void CLitOverlays::DrawStatsOverlay() {
    if (!m_renderer.GetRC() || !m_renderer.GetSceneManager()) return;
    const CLitRenderer::Switches& switches = m_renderer.m_switches;
    const bool onScreen = !LitTile::GetCurrent();
    glPushAttrib(GL_ENABLE_BIT);
    glDisable(GL_STENCIL_TEST);

    // It leads over to the page around the window, which no picture has.
    if (switches.m_bMessages && switches.m_bEmbedded &&
        CLitPreferences::GetInstance().GetTypeSettings() != PLAIN_SETTINGS)
        m_renderer.DrawFrameShade();
    if (onScreen) DrawPivot();
    DrawLogo();
    // Before the front widgets, so that panels cover these texts; those that lie on panels follow
    // after the widgets.
    DrawTextAnnotations();
    if (!m_renderer.GetViewport()->IsPreparingFrame()) {
        DrawWidgetLayer(LIT_LAYER_FRONT);
        if (switches.m_bAnnotations)
            LitRunOverlayStep(LitOverlayStep::LIT_TEXTS_ON_PANELS, m_renderer);
    }
    // Drawn after the widgets, so a panel can't cover the message.
    if (onScreen) m_renderer.DrawCaption(GetMessage());
    if (switches.m_bCompass && switches.m_bCompassAllowed)
        LitRunOverlayStep(LitOverlayStep::LIT_COMPASS, m_renderer);
    glPopAttrib();
}

void CLitOverlays::DrawTextAnnotations() {
    if (m_renderer.m_switches.m_bAnnotations)
        LitRunOverlayStep(LitOverlayStep::LIT_TEXTS, m_renderer);
}

// The point that the camera orbits around, while the user turns it.
void CLitOverlays::DrawPivot() {
    const CLitNavigator* const navigator = m_renderer.GetViewport()->GetNavigator();
    if (!navigator || !navigator->ShowsPivot()) return;
    const LitOverlayPainter painter(m_renderer, LIT_PASS_ORDINARY);
    if (!painter) return;
    const sglVec3f pivot = m_renderer.GetCamera()->GetTargetPosition();
    // The red point of 5 lies on the half transparent white one of 9, which leaves a rim of 2
    // pixels around it.
    painter.DrawPoint(pivot, 9, {255, 255, 255, 128});
    painter.DrawPoint(pivot, 5, {255, 0, 0, 255});
}

void CLitOverlays::DrawLogo() {
    const CLitViewportManager& settings = *m_renderer.GetViewportManager();
    if (!settings.GetBkLogo()) return;
    const QString path = settings.GetBkLogoPath();
    // Dropped at once, because LoadLogo keeps the former picture if it finds no file, and that one
    // belongs to another path.
    if (path != m_logoPath) m_logo = nullptr;
    // The disk is asked about a file that may have come or changed while the user rests only.
    const CLitRenderer::Switches& switches = m_renderer.m_switches;
    const bool rests = switches.m_bIdlePass || switches.m_bHighQualityPass;
    // A new path is loaded in any frame. A missing or outdated picture is tried again only in
    // frames drawn at rest.
    if (path != m_logoPath || (rests && (!m_logo || m_logo->GetImage()->IsOutdated())))
        LoadLogo(path);
    if (m_logo) m_renderer.DrawLogo(*m_logo);
}

// A file that can't be read, as while it is being written, leaves the former picture.
void CLitOverlays::LoadLogo(const QString& path) {
    // Noted before the file is looked for; otherwise a missing file would look like a new path and
    // be searched for in every frame.
    m_logoPath = path;
    static const std::int32_t s_nPath = CLitPropIDServer::Instance().GetID(u"BkLogoPath");
    const CLitVornic& core = *m_renderer.GetVornic();
    const CLitIOManager& files = *core.GetIOManager();
    // Stands before the early return, so it is reached for a file that can't be found yet as well.
    LitAwaitPicture(files, path, *m_renderer.GetViewportManager(), s_nPath);
    const QString file = files.FindResourceFile(LitFindPicture(files, path, LIT_MISSING_IGNORED));
    if (file.isEmpty()) return;
    // Refreshed before the texture is fetched, since the file may have changed under the same
    // name.
    core.GetTextureManager()->RefreshImage(file);
    m_logo = core.GetTextureManager()->GetTexture(file);
}

// The first case that applies wins: outlines in progress, flying, then the name of the main
// viewport. With messages off, the first two give an empty text and don't fall through to the
// third, which doesn't depend on that switch.
QString CLitOverlays::GetMessage() const {
    const CLitViewport& viewport = *m_renderer.GetViewport();
    const CLitNavigator* const navigator = viewport.GetNavigator();
    const auto& viewports = m_renderer.GetViewportManager()->GetViewports();
    const bool wanted = m_renderer.m_switches.m_bMessages;
    const bool flying = viewport.GetInteractionMode() == LitViewportMode::LIT_NAVIGATE &&
                        navigator && IsFlyMode(navigator->GetMode());
    if (m_renderer.GetSceneManager()->GetOutlineThread())
        return wanted ? QStringLiteral("   %1...").arg(platform::text(TEXT_OUTLINE_IN_PROGRESS))
                      : QString();
    if (flying)
        return wanted ? QStringLiteral("    %1 %2")
                            .arg(platform::text(TEXT_FLY_SPEED))
                            .arg(navigator->GetFlySpeed() * 1000, 3, 'f', 1)
                      : QString();
    // Only with several viewports does the first one need to be told apart.
    return viewports.size() > 1 && viewports.front().get() == &viewport
               ? platform::text(TEXT_MAIN_VIEWPORT)
               : QString();
}

void CLitOverlays::DrawObjectsOnTop(const std::vector<CLitDraw*>& objects) {
    if (objects.empty()) return;
    const LitOverlayPainter painter(m_renderer, LIT_PASS_ORDINARY);
    if (!painter) return;
    // The painter starts unlit, so light is set up after it. Its depth test always passes, so
    // later objects in the list cover earlier ones.
    m_renderer.SetupHeadlight();
    for (CLitDraw* const object : objects)
        object->Draw(&m_renderer.GetDC());
    glPopAttrib();
}

void CLitOverlays::DrawPickingBuffer() {
    // Asked first, as the picking buffer is dereferenced without a test of its own.
    if (m_renderer.CanRenderPickingBuffer())
        m_pickColors.Render(*m_renderer.GetRC()->GetFrameBuffer(LIT_BUFFER_PICKING));
}
