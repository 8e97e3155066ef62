/*
 * Builds the record of a vector illustration from the current viewport by running a chain of
 * passes over it. Export prepares the view, calls the Build steps one after another on a fresh
 * save record, and publishes that record in m_writer once all of them have succeeded. Each step
 * reads the settings members, returns true early when its feature is off, and returns false to
 * stop the export. The steps choose their actors through CollectActors, because the actors in a
 * picture decide what can cover what. Colours, fills, hot spots, caps and shadow are traced from
 * pictures, while a separate remover computes the hidden lines.
 */
#include "engine/vectorize/export/LitVectorizeManager.h"

#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/vectorize/export/LitHotSpotSources.h"
#include "engine/vectorize/export/LitVectorizeColorRegions.h"
#include "engine/vectorize/hiddenlines/LitVectorizeHiddenLineRemoval.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

#include <set>

namespace {

const LitManagerRegistrar<CLitVectorizeManager> s_vectorizeManagerRegistrar;

constexpr int TEXT_VECTORIZE_SETTING = 11261;
constexpr int TEXT_GENERATING_HOT_SPOTS = 11676;

/// Sizes of the traced pictures; see CLitVectorizeColorRegions.
constexpr std::int32_t HOT_SPOT_DETAILS = 0, SHADOW_DETAILS = 50, FILL_DETAILS = 100,
                       FINE_CAP_DETAILS = 200;

// A text counts only while it is placed as a callout and has a draw text whose placement is
// hidden; for other actors the cast gives null and the answer is false.
bool IsCalloutOutOfView(const CLitActor& actor) {
    const auto* const text = dynamic_cast<const CLitText*>(&actor);
    return text && text->IsPlacedAsCallout() && text->GetDrawText() &&
           text->GetDrawText()->m_bPlacementHidden;
}

// Depth testing of the shape or of its lines is enough. CollectActors uses this to keep redline
// arrows that take part in the scene, and BuildShapeFills to find the shapes to fill.
bool IsInSceneShape(const CLitActor* actor) {
    const auto* const publication = dynamic_cast<const CLitPub*>(actor);
    return publication && (publication->IsDepthTested() || publication->HasDepthTestedLines());
}

} // namespace

CLitVectorizeManager::CLitVectorizeManager()
    : CLitProfileManager(TEXT_VECTORIZE_SETTING, QStringLiteral(".vrkVectoSet")),
      CLitKProfileManager(LIT_PATH_VECTORIZATION) {}

LitRef<CLitProfileProperties> CLitVectorizeManager::NewSet() const {
    return LitMake<CLitVectorizeProperties>();
}

CLitVectorizeProperties* CLitVectorizeManager::GetCurrentSettings() {
    return dynamic_cast<CLitVectorizeProperties*>(GetCurrentProfile());
}

void CLitVectorizeManager::SetPanel(CLit2dWidgetPanel* panel) {
    m_panel = LitRef<CLit2dWidgetPanel>(panel);
}

// Without a bar in m_pProgress the document must be set. Export checks that before a step can get
// here.
CLitProgressBar* CLitVectorizeManager::GetProgress() const {
    return m_pProgress ? m_pProgress : m_pVornic->GetProgressBar();
}

CLitVectorizeManager::Actors CLitVectorizeManager::CollectActors(ActorKind kind) const {
    Actors actors;
    if (m_pVornic && m_pVornic->GetViewportManager())
        m_pVornic->GetViewportManager()->CollectDisplayedActors(actors);
    CLitMaterial material;
    // Special actors are dropped here just for PARTS. With IN_SCENE they remain, and the callers
    // thin them out by their own rules.
    std::erase_if(actors, [&](CLitActor* actor) {
        if (kind == PARTS && actor->IsSpecialActor()) return true;
        if (kind == IN_SCENE &&
            (actor->IsCompass() || (actor->IsRedlineArrow() && !IsInSceneShape(actor))))
            return true;
        return actor->Is2dArea() || actor->IsMagnetLine() || IsCalloutOutOfView(*actor) ||
               !actor->GetMaterial(material).m_diffuse.m_nAlpha;
    });
    return actors;
}

bool CLitVectorizeManager::Export(const QString& path) {
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (path.isEmpty() || !QFileInfo(path).dir().exists() || !viewport ||
        !m_pVornic->GetSceneManager())
        return false;

    // Decided before anything changes, because the guard below must restore a zoom only if one was
    // saved.
    const bool zoomed = viewport->GetZoom() != 1 || viewport->GetPan() != std::array<float, 2>{};
    CLitCalloutManager* const callouts = m_pVornic->GetCalloutManager();
    viewport->PushRedrawLock(true);
    if (callouts) callouts->m_bWidestFrozen = true;
    if (zoomed) {
        viewport->SaveZoom();
        viewport->ResetZoom();
    }
    // Runs on every return below, also when a step is cancelled. It undoes the changes in reverse
    // order, and the redraw comes last, when this function's lock is gone.
    const auto restore = qScopeGuard([&] {
        if (zoomed) viewport->RestoreZoom();
        if (callouts) callouts->m_bWidestFrozen = false;
        viewport->PopRedrawLock();
        viewport->Redraw();
    });
    // Callouts find their places, and the camera its clip planes.
    viewport->Draw(false, false);

    // Filled apart from m_writer, so a cancelled step can't leave a half-filled record there. The
    // chain stops at the first step that returns false.
    const auto save = LitMake<CLitVectorizeSave>();
    if (!BuildColorRegions(*viewport, *save) || !BuildShapeFills(*viewport, *save) ||
        !BuildHotSpots(*viewport, *save) || !BuildSectionRegions(*viewport, *save) ||
        !BuildShadow(*viewport, *save) || !BuildHiddenLines(*viewport, *save))
        return false;
    save->m_pDocument = m_pVornic;
    // The passes have ended by now, and with them their enlargement of the viewport, so this is
    // its ordinary size.
    save->m_size = viewport->GetSize();
    save->m_actors = m_pVornic->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
    save->m_panel = m_panel;
    save->SetSettings(m_hlr);
    m_writer = save;
    return true;
}

bool CLitVectorizeManager::BuildColorRegions(CLitViewport& viewport,
                                             CLitVectorizeSave& save) const {
    if (!m_region.m_bEnable) return true;
    std::optional<CLitVectorizeColorRegions::ShadowBlend> shadows;
    if (m_settings->GetVectorizeShadowsEnable())
        shadows = {m_settings->GetVectorizeShadowsFillColor(),
                   std::int32_t(m_settings->GetVectorizeShadowsTransparency())};
    // The pass is a temporary, so the viewport stays enlarged just until the end of this
    // statement.
    return CLitVectorizeColorRegions(viewport, CollectActors(PARTS), m_region.m_nDetails,
                                     m_panel.get())
        .TraceColors(m_region, m_hlr.m_bEnable, shadows, save.m_regionResults);
}

bool CLitVectorizeManager::BuildShapeFills(CLitViewport& viewport, CLitVectorizeSave& save) const {
    Actors actors = CollectActors(IN_SCENE), shapes;
    std::ranges::copy_if(actors, std::back_inserter(shapes), IsInSceneShape);
    if (!m_hlr.m_bEnable || !m_hlr.m_bShowAnnotations || shapes.empty()) return true;
    // Parts stay in the picture because they can cover the shapes. Other special actors must go,
    // or they would take area away from the fills.
    std::erase_if(
        actors, [](CLitActor* actor) { return actor->IsSpecialActor() && !IsInSceneShape(actor); });
    const CLitVectorizeColorRegions pass(viewport, actors, FILL_DETAILS, m_panel.get());
    for (CLitActor* const shape : shapes) {
        LitRef<CLitRasterToVector> fill;
        if (!pass.TraceActors({shape}, fill)) return false;
        if (fill) save.m_regionResults[shape] = fill;
    }
    return true;
}

bool CLitVectorizeManager::BuildHotSpots(CLitViewport& viewport, CLitVectorizeSave& save) const {
    const bool fromBom = m_settings->GetVectorizeOutputHotSpotsFromBomId();
    Actors actors = CollectActors(IN_SCENE);
    std::vector<LitHotSpotSource> sources;
    if (m_settings->GetVectorizeOutputHotSpots())
        BuildActorLinkHotSpots(*m_pVornic, actors, fromBom, sources);
    if (m_settings->GetVectorizeOutputHotSpotsCustom()) BuildCustomHotSpots(*m_pVornic, sources);
    if (fromBom && !m_panel) BuildBomHotSpots(*m_pVornic, actors, sources);
    if (sources.empty()) return true;

    // Of the special actors, only those that are hot spots themselves cover others.
    std::set<CLitActor*> members;
    for (const LitHotSpotSource& source : sources)
        members.insert(source.m_actors.begin(), source.m_actors.end());
    std::erase_if(actors, [&](CLitActor* actor) {
        return actor->IsSpecialActor() &&
               (!m_hlr.m_bShowAnnotations || actor->Is2dOverlay() || !members.contains(actor));
    });
    // Both are measured before the pass below enlarges the viewport. The factor turns traced
    // pixels into paper lengths, and the height serves to flip y: with a height of 297, a point at
    // y = 10 ends at 287.
    const float pixel = CLitPaperOutputManager::ScreenToPaperLength(&viewport, 1.0f);
    const float height = viewport.GetPaper() ? float(viewport.GetPaper()->GetPaperSize().height())
                                             : float(viewport.GetSize().height());

    CLitProgressBar* const progress = GetProgress();
    if (progress)
        progress->BeginStep(double(sources.size()), platform::text(TEXT_GENERATING_HOT_SPOTS));
    const auto step = qScopeGuard([progress] {
        if (progress) progress->EndStep();
    });
    const CLitVectorizeColorRegions pass(viewport, actors, HOT_SPOT_DETAILS, m_panel.get());
    for (const auto& [hotSpot, shown, row] : sources) {
        LitRef<CLitRasterToVector> mask;
        // The bar advances by one for each source, matching the total given to BeginStep, and also
        // reports a cancel.
        if (!pass.TraceActors(shown, mask) || (progress && progress->Advance(1))) return false;
        if (mask) {
            mask->SetScale(mask->GetScale() * pixel);
            mask->GetPaths(hotSpot->m_outline);
        }
        // Writers count from the top of the page.
        for (std::vector<sglVec3f>& path : hotSpot->m_outline)
            for (sglVec3f& point : path)
                point.y = height - point.y;
        // The row's corners are added after the flip, so they go in unchanged.
        if (row)
            hotSpot->m_outline.push_back({ToVector(row->topLeft()), ToVector(row->bottomLeft()),
                                          ToVector(row->bottomRight()), ToVector(row->topRight())});
        // Kept even when none of its actors is seen, so a hot spot may get its outline from the
        // row alone.
        save.m_hotSpots.push_back(hotSpot);
    }
    return true;
}

bool CLitVectorizeManager::BuildSectionRegions(CLitViewport& viewport,
                                               CLitVectorizeSave& save) const {
    if (!viewport.GetRenderer().IsSceneCut()) return true;
    // By the size formula of the pass, 200 details give pictures of about (1 + 0.02 * 200) * 512 =
    // 2560 pixels a side, and 100 details give 1536.
    const std::int32_t details =
        m_settings->GetVectorizeHighQualityCapping() ? FINE_CAP_DETAILS : FILL_DETAILS;
    return CLitVectorizeColorRegions(viewport, CollectActors(PARTS), details, m_panel.get())
        .VectorizeSections(save.m_overlayResults);
}

bool CLitVectorizeManager::BuildShadow(CLitViewport& viewport, CLitVectorizeSave& save) const {
    // With colour regions on, TraceColors already blends the shadows into the colours, so a region
    // of their own would show them twice.
    if (m_region.m_bEnable || !m_settings->GetVectorizeShadowsEnable()) return true;
    return CLitVectorizeColorRegions(viewport, CollectActors(PARTS), SHADOW_DETAILS, m_panel.get())
        .TraceShadow(save.m_shadow);
}

bool CLitVectorizeManager::BuildHiddenLines(CLitViewport& viewport, CLitVectorizeSave& save) const {
    const auto remover = LitMake<CLitVectorizeHiddenLineRemoval>();
    // Stored before the check, so that the record holds a remover even when hidden lines are off;
    // it just hasn't been executed then.
    save.m_hiddenLines = remover;
    if (!m_hlr.m_bEnable) return true;
    if (CLitVectorImageBOM* const table = FindBomTable(m_pVornic)) table->Invalidate();
    remover->m_settings = m_hlr;
    remover->m_pProgress = GetProgress();
    remover->SetSilhouetteMode(std::int32_t(m_settings->GetVectorizeHLRSilhouetteMode()));
    remover->SetObjects(CollectActors(ALL_VISIBLE));
    remover->SetClipPanel(m_panel.get());
    return remover->Execute(&viewport);
}
