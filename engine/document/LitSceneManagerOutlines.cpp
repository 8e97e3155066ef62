/*
 * Builds the outlines of mesh actors, either in a worker that StartOutlineThread sets up or at
 * once in ComputeOutlines, with a progress bar. At most one worker is held, in m_outlineThread,
 * and it is dropped before outlines are built anew or cleared. Both ways need a document with a
 * current viewport and do nothing without one.
 */
#include "engine/document/LitOutlineThread.h"
#include "engine/document/LitSceneManager.h"
#include "engine/document/LitVornic.h"
#include "Fennix/LitProgressBar.h"
#include "Fennix/LitProp.h"
#include "platform/Texts.h"

#include <QProgressBar>

namespace {

constexpr int TEXT_OUTLINING = 11138;

CLitProgressBar* GetProgressBar(const CLitVornic* core) {
    return core ? core->GetProgressBar() : nullptr;
}

/// The document wants outlines only while they are shown.
bool IsOutlineOnDemand(const CLitVornic& core) {
    const auto* const settings =
        dynamic_cast<const CLitPropertySet*>(core.GetObject<CLitIOManager>());
    const auto* const property =
        settings ? settings->Find<CLitProp<bool>>(u"OutlineOnDemand") : nullptr;
    // Without such a property, outlines are not on demand, and the worker is started even while
    // they are hidden.
    return property && property->GetValue();
}

} // namespace

void CLitSceneManager::StartOutlineThread() {
    if (!m_pVornic || !m_pVornic->GetCurrentViewport()) return;
    CLitIViewports& viewports = *m_pVornic->GetViewports();
    // Returns before the stop below, so a worker that is already running goes on.
    if (!viewports.AreMeshOutlinesShown() && IsOutlineOnDemand(*m_pVornic)) return;
    StopOutlineThread();

    const std::int32_t mode = viewports.GetOutlineMode();
    auto worker = std::make_unique<CLitOutlineThread>(GetProgressBar(m_pVornic), [this] {
        // The worker is gone before the views refresh, so GetOutlineThread gives null by then and
        // no longer keeps IsOutlineReady from being true.
        m_outlineThread.reset();
        if (CLitIViewports* shown = m_pVornic->GetViewports()) shown->RefreshOutlines();
    });
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL)) {
        if (!actor->IsMesh() || !actor->NeedsRepresentation(mode)) continue;
        // Primitives are built right here and don't count as work for the worker; a scene of
        // nothing else ends at the check below without a thread.
        if (actor->IsPrimitive()) {
            actor->BuildRepresentation(mode);
        } else if (!actor->IsSpecialActor() && actor->IsUpdateEnabled()) {
            // The worker changes no node that may be drawn.
            if (actor->IsOutlineAttached()) actor->AttachDrawables(false, mode);
            worker->AddActor(actor);
        }
    }
    if (!worker->HasActors()) return;
    // The worker has to be in the member before it starts, because its callback resets that member
    // when the work is done.
    m_outlineThread = std::move(worker);
    m_outlineThread->Start(mode);
}

void CLitSceneManager::StopOutlineThread() { m_outlineThread.reset(); }

const CLitOutlineThread* CLitSceneManager::GetOutlineThread() const {
    return m_outlineThread && m_outlineThread->IsRunning() ? m_outlineThread.get() : nullptr;
}

bool CLitSceneManager::IsOutlineReady() const {
    // An empty scene without a root isn't ready, nor is one whose worker still runs.
    return m_root && !GetOutlineThread() && m_bSceneReady;
}

void CLitSceneManager::ComputeOutlines() {
    if (!m_pVornic || !m_pVornic->GetCurrentViewport()) return;
    StopOutlineThread();
    const std::int32_t mode = m_pVornic->GetViewports()->GetOutlineMode();
    // The parts are collected first because the progress bar needs their number: with 40 parts,
    // each one advances it by 1 of 40.
    LitActorList parts;
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_GEOMETRY))
        if (actor->IsMesh() && actor->IsUpdateEnabled()) parts.push_back(actor);
    if (parts.empty()) return;

    CLitProgressBar* const progress = GetProgressBar(m_pVornic);
    if (progress) progress->BeginStep(double(parts.size()), platform::text(TEXT_OUTLINING));
    for (CLitActor* part : parts) {
        part->BuildRepresentation(mode);
        if (progress) progress->Advance(1);
    }
    if (progress) progress->EndStep();
}

void CLitSceneManager::ClearOutlines() {
    // The worker builds representations of these same actors, so it has to go before they are
    // cleared.
    StopOutlineThread();
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        actor->ClearRepresentation();
}

void CLitSceneManager::RebuildOutlines() {
    ClearOutlines();
    ComputeOutlines();
}

void CLitSceneManager::SetOutlineAngle(float radians) {
    // Goes through all the actors, hidden or not, but passes the angle to meshes only;
    // RebuildOutlines isn't called from here.
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        if (actor->IsMesh()) actor->SetOutlineAngle(radians);
}

void CLitSceneManager::SetOutlineColor(const CLitColor& color) {
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
        if (actor->IsMesh()) actor->SetOutlineColor(color);
}
