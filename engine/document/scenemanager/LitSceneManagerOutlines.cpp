/*
 * Makes the outlines of meshes, either in a worker that leaves the user free or at once with a
 * progress bar. StartOutlineThread sorts out what is needed, builds primitives itself and hands
 * the rest to a CLitOutlineThread; ComputeOutlines does its work before it returns. They share
 * m_outlineThread, which is reset before outlines are cleared, computed or given another angle,
 * because the worker reads the same actors. When the worker is done, its callback drops it and has
 * the viewports refresh.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitOutlineThread.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QProgressBar>

#include <algorithm>
#include <chrono>

namespace {

constexpr int TEXT_OUTLINING = 11138;
constexpr int MESSAGE_INTERVAL = 200; // ms

CLitProgressBar* GetProgressBar(const CLitVornic* core) {
    return core ? core->GetProgressBar() : nullptr;
}

/// The document wants outlines only while they are shown.
bool IsOutlineOnDemand(const CLitVornic& core) {
    return core.GetIOManager() && core.GetIOManager()->GetOutlineOnDemand();
}

/// In the custom render mode each mesh says itself whether it has one.
bool ShowsOutline(const CLitActor& actor, std::int32_t renderMode) {
    // In the custom mode an actor that is no mesh has no outline, as the cast gives null.
    if (renderMode != LIT_RENDER_CUSTOM) return true;
    const auto* const mesh = dynamic_cast<const CLitActorMesh*>(&actor);
    return mesh && mesh->HasOutlinedRendering();
}

/// Outlines that are made sooner than a picture are in the one that is asked for next, instead of
/// in a second one. Like a picture, they don't keep a user waiting who goes on elsewhere.
void AwaitQuickOutlines(const CLitOutlineThread& worker, const CLitViewport& viewport) {
    // Those of ten thousand small parts take less.
    constexpr std::chrono::milliseconds MOMENT{150}, PAUSE{10};
    const std::chrono::duration<double> picture = GetFrameTime(viewport);
    // The limit is the longer of the two times: a picture of 0.4 s allows 400 ms, one of 0.05 s
    // still allows 150 ms.
    const QDeadlineTimer end(
        std::max(MOMENT, std::chrono::duration_cast<std::chrono::milliseconds>(picture)));
    const LitYieldingPicture yielding(viewport.GetWindow());
    if (!LitYieldingPicture::Begin()) return;
    // Waiting in slices of 10 ms lets the loop notice soon that the limit has passed or that the
    // picture should yield. The worker goes on in either case.
    while (worker.IsRunning() && !end.hasExpired() && !LitYieldingPicture::Yields())
        worker.Wait(PAUSE);
}

} // namespace

void CLitSceneManager::StartOutlineThread() {
    if (!m_pVornic || !m_pVornic->GetCurrentViewport()) return;
    CLitViewportManager& viewports = *m_pVornic->GetViewportManager();
    if (!viewports.AreMeshOutlinesShown() && IsOutlineOnDemand(*m_pVornic)) return;
    // Has to be read before StopOutlineThread, which empties the pointer.
    const bool wasOutlining = m_outlineThread != nullptr;
    StopOutlineThread();

    const std::int32_t mode = viewports.GetOutlineMode();
    auto worker = std::make_unique<CLitOutlineThread>(GetProgressBar(m_pVornic), [this] {
        m_outlineThread.reset();
        if (CLitViewportManager* shown = m_pVornic->GetViewportManager()) shown->RefreshOutlines();
    });
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL)) {
        if (!actor->IsMesh() || !actor->NeedsRepresentation(mode)) continue;
        // Primitives are built right here and never reach the worker, so a scene of nothing else
        // needs no thread.
        if (actor->IsPrimitive()) {
            actor->BuildRepresentation(mode);
        } else if (!actor->IsSpecialActor() && actor->IsUpdateEnabled() &&
                   ShowsOutline(*actor, viewports.GetRenderMode())) {
            // The worker changes no node that may be drawn.
            if (actor->IsOutlineAttached()) actor->AttachDrawables(false, mode);
            worker->AddActor(actor);
        }
    }
    if (!worker->HasActors()) {
        // The former worker has made all of them, and can't say so any more.
        if (wasOutlining) viewports.RefreshOutlines();
        return;
    }
    // The member is set before the start, so that GetOutlineThread and the callback already deal
    // with this worker.
    m_outlineThread = std::move(worker);
    m_outlineThread->Start(mode);
    if (viewports.AreMeshOutlinesShown())
        AwaitQuickOutlines(*m_outlineThread, *m_pVornic->GetCurrentViewport());
}

void CLitSceneManager::StopOutlineThread() { m_outlineThread.reset(); }

// Gives null for a worker that has finished but was not dropped yet. The tests for wasOutlining
// look at the pointer itself and still count such a one.
const CLitOutlineThread* CLitSceneManager::GetOutlineThread() const {
    return m_outlineThread && m_outlineThread->IsRunning() ? m_outlineThread.get() : nullptr;
}

bool CLitSceneManager::IsOutlineReady() const {
    return m_root && !GetOutlineThread() && m_bSceneReady;
}

// Unlike StartOutlineThread, this doesn't ask whether a part needs its outline: each enabled mesh
// among the geometry is built, and the caller waits.
void CLitSceneManager::ComputeOutlines() {
    if (!m_pVornic || !m_pVornic->GetCurrentViewport()) return;
    StopOutlineThread();
    const std::int32_t mode = m_pVornic->GetViewportManager()->GetOutlineMode();
    LitActorList parts;
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_GEOMETRY))
        if (actor->IsMesh() && actor->IsUpdateEnabled()) parts.push_back(actor);
    if (parts.empty()) return;

    CLitProgressBar* const progress = GetProgressBar(m_pVornic);
    if (progress) progress->BeginStep(double(parts.size()), platform::text(TEXT_OUTLINING));
    QElapsedTimer sinceMessage;
    sinceMessage.start();
    std::size_t done = 0;
    for (CLitActor* part : parts) {
        ++done;
        // Parts may take far less time than a message, so the text changes at most once in 200 ms.
        // With parts of 1 ms each, that is about one message for 200 parts. The bar itself
        // advances with each part.
        if (progress && sinceMessage.hasExpired(MESSAGE_INTERVAL)) {
            progress->SetMessage(
                CLitOutlineThread::GetProgressText(done, parts.size(), part->GetDisplayName()));
            sinceMessage.restart();
        }
        part->BuildRepresentation(mode);
        if (progress) progress->Advance(1);
    }
    if (progress) progress->EndStep();
}

// A worker that went on could add representations to actors that were just cleared.
void CLitSceneManager::ClearOutlines() {
    StopOutlineThread();
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        actor->ClearRepresentation();
}

// Without a current viewport ComputeOutlines returns at once, and the outlines stay cleared.
void CLitSceneManager::RebuildOutlines() {
    ClearOutlines();
    ComputeOutlines();
}

void CLitSceneManager::SetOutlineAngle(float radians) {
    static const std::int32_t s_nOwn = CLitPropIDServer::Instance().GetID(u"Actor.Outline.Angle");
    // The worker reads it.
    const bool wasOutlining = m_outlineThread != nullptr;
    StopOutlineThread();
    // Meshes with an angle of their own keep it.
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        if (actor->IsMesh() && !actor->HasNeutralProperty(s_nOwn)) actor->SetOutlineAngle(radians);
    // If no worker was there before, none is started, and new outlines are left to the caller.
    if (wasOutlining) StartOutlineThread();
}

void CLitSceneManager::SetOutlineColor(const CLitColor& color) {
    static const std::int32_t s_nOwn = CLitPropIDServer::Instance().GetID(u"Actor.Outline.Color");
    // A mesh with its own colour is given that colour again instead of being skipped, so
    // SetOutlineColor runs for each mesh.
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        if (actor->IsMesh())
            actor->SetOutlineColor(
                actor->HasNeutralProperty(s_nOwn) ? CLitColor(actor->GetOutlineColor()) : color);
}
