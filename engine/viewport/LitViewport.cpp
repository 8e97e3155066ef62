/*
 * Ties a viewport to its window, manager and document, lets its navigator follow the camera actor,
 * and exchanges the lenses laid over the picture. The document is reached through the manager and
 * the camera through the navigator, so most methods test for null on the way. Camera events pass
 * one common gate before they reach the navigator. Lenses are mostly switched by commands, and one
 * lens can be put aside while the digger is shown. Teardown frees graphics resources while the
 * render context still exists.
 */
#include "engine/viewport/LitViewport.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportScheduler.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/services/LitXmlLog.h"

#include <QWindow>

namespace {

// Only ever counted up, so the number of a destroyed viewport isn't given out again.
std::int32_t s_nCreated = 0;

const QString SOURCE_NAME = QStringLiteral("LitViewport");

} // namespace

CLitViewport::CLitViewport()
    : m_nSerialNumber(s_nCreated++),
      m_renderer(LitMake<CLitRenderer>()),
      m_timers([this](int timer) { OnTimer(timer); }),
      m_scheduler(std::make_unique<Scheduler>([this] { RunRequestedRedraw(); })) {
    // The set holds bare pointers, so the destructor has to take this one out again.
    CLitDC::GetLiveViewports().insert(this);
    m_navigator = LitMake<CLitNavigator>(this);
    m_renderer->SetViewport(this);
    // The first press of a double-click may have been for a link that led to this document.
    m_bOneClick = true;
}

// After OnDestroy this is a second release: the lenses and the navigator are null by then and are
// skipped.
CLitViewport::~CLitViewport() {
    CLitDC::GetLiveViewports().erase(this);
    ReleaseResources();
}

// The former context goes before a new one is made. The stored picture goes with it, as it lay in
// that context's frame buffers.
void CLitViewport::SetRenderWindow(QWindow* window) {
    m_renderContext = nullptr;
    m_picture = Picture::LIT_NONE;
    m_pWindow = window;
    if (window) m_renderContext = LitMake<CLitRC>(window);
}

void CLitViewport::SetOffscreen() {
    // Clears the former window, context and picture first; the new context then belongs to no
    // window.
    SetRenderWindow(nullptr);
    m_renderContext = LitMake<CLitRC>(nullptr);
}

void CLitViewport::SetManager(CLitViewportManager* manager) {
    // A number chosen under another manager means nothing in the new document, so it returns to
    // -1. Setting the same manager again keeps the number.
    if (std::exchange(m_pManager, manager) != manager) m_nCameraActor = -1;
    if (CLitCamera* const camera = GetCamera()) camera->SetVornic(GetVornic());
}

CLitVornic* CLitViewport::GetVornic() const {
    return m_pManager ? m_pManager->GetVornic() : nullptr;
}

CLitCamera* CLitViewport::GetCamera() const {
    return m_navigator ? m_navigator->GetCamera() : nullptr;
}

// Number 0 looks for the bare NAME, number 2 for NAME followed by "2". If no camera actor has that
// identifier, the manager's own is returned. A document implies a manager, so m_pManager needs no
// test at the end.
CLitCameraActor* CLitViewport::GetCameraActor() const {
    const CLitVornic* const core = GetVornic();
    if (!core) return nullptr;
    CLitObjGlobalServer* const server = core->GetObjGlobalServer();
    QString ident = CLitCameraActor::NAME.toString();
    if (m_nCameraActor != 0) ident += QString::number(m_nCameraActor);
    auto* const camera =
        server ? dynamic_cast<CLitCameraActor*>(server->FindModifiable(ident)) : nullptr;
    return camera ? camera : m_pManager->GetCameraActor();
}

CLitKSelectionManager* CLitViewport::GetSelectionManager() const {
    const CLitVornic* const core = GetVornic();
    return core ? core->GetSelectionManager() : nullptr;
}

CLitIPaper* CLitViewport::GetPaper() const {
    const CLitVornic* const core = GetVornic();
    return core ? core->GetInterface<CLitIPaper>() : nullptr;
}

CLitITextEditing* CLitViewport::GetTextEditing() const {
    CLitKSelectionManager* const selections = GetSelectionManager();
    return selections ? selections->GetTextEditing() : nullptr;
}

bool CLitViewport::IsPlaying() const {
    const CLitVornic* const core = GetVornic();
    return core && core->GetKeyframer() && core->GetKeyframer()->IsRunning();
}

CLitQueryManager* CLitViewport::GetQueries() const {
    const CLitVornic* const core = GetVornic();
    return core ? core->GetManager<CLitQueryManager>() : nullptr;
}

bool CLitViewport::HasActiveQuery() const {
    const CLitQueryManager* const queries = GetQueries();
    return queries && queries->HasActiveQuery();
}

// Taking leave

void CLitViewport::OnDestroy() {
    // The manager lets go of the viewport.
    const LitRef<CLitViewport> held(this);
    CLitXmlLog::Instance().OpenBlock(QStringLiteral("CLitViewport::OnDestroy(\t)"), SOURCE_NAME,
                                     __LINE__);
    // The current CLitDC must not go on naming a viewport that is being taken down.
    if (CLitDC::GetCurrent().GetViewport() == this) CLitDC::GetCurrent().SetViewport(nullptr);
    if (m_navigator) m_navigator->CancelInteraction();
    if (m_pManager) {
        CLitVornic* const core = GetVornic();
        // Asked before RemoveViewport, which changes the list. Display objects are released only
        // with the last viewport, since the others still draw the same scene, and only if its
        // context can be made current.
        const bool last = m_pManager->HasViewport(this) && m_pManager->GetViewports().size() == 1;
        if (last && core && core->GetSceneManager()) {
            const LitCurrentRC current(m_renderContext.get());
            if (current) core->GetSceneManager()->ReleaseDisplayObjects();
        }
        m_pManager->RemoveViewport(this);
    }
    DropCachedImage();
    ReleaseResources();
    CLitXmlLog::Instance().CloseBlock(QString(), __LINE__);
}

void CLitViewport::ReleaseResources() {
    // Timers and the pending redraw go first, so that neither calls into a viewport that is half
    // taken apart.
    m_timers.stopAll();
    m_requestedRedraw.reset();
    m_hotSpots.clear();
    // After ShowDigger the same lens is both m_inspector and m_digger, and is then detached twice.
    for (CLitInspector* lens : {m_inspector.get(), m_savedInspector.get(), GetDiggerAsInspector()})
        if (lens) lens->DetachViewport();
    m_inspector = nullptr;
    m_savedInspector = nullptr;
    {
        // What these have in the graphics memory can only be freed now.
        const LitCurrentRC current(m_renderContext.get());
        m_digger = nullptr;
        m_renderer->DetachLights();
        if (LitIGroundShadow* const shadow = m_renderer->GetGroundShadow())
            shadow->ReleaseGroundShadowTexture();
    }
    // Must stay behind the block above, which needs the context to be current.
    m_renderContext = nullptr;
    m_pWindow = nullptr;
    // Detached before the reference is dropped, because the navigator was made with a pointer to
    // this viewport and others may still hold it.
    if (m_navigator) m_navigator->DetachViewport();
    m_navigator = nullptr;
}

void CLitViewport::DropCachedImage() {
    m_picture = Picture::LIT_NONE;
    if (LitIGroundShadow* const shadow = m_renderer->GetGroundShadow())
        shadow->InvalidateGroundShadow();
}

// Camera and scene

void CLitViewport::UpdateClipPlanes() {
    if (m_navigator) m_navigator->UpdateClipPlanes();
}

void CLitViewport::UpdateTargetDistance() {
    if (m_navigator) m_navigator->UpdateTargetDistance();
}

void CLitViewport::FitNavigatorToBox(const CLitBBox& bound) {
    if (m_navigator) m_navigator->ExtendClipPlanes(bound);
}

void CLitViewport::CollectShownActors(std::vector<CLitActor*>& actors) const {
    if (m_pManager) m_pManager->CollectShownActors(actors);
}

void CLitViewport::CollectDisplayedActors(std::vector<CLitActor*>& actors) const {
    if (m_pManager) m_pManager->CollectDisplayedActors(actors);
}

void CLitViewport::ResetDisplayWithPrompt() {
    if (m_pManager) m_pManager->ResetDisplay(true);
}

// Outside animation mode, and while a view is being changed, an observed camera is followed
// without further conditions. Otherwise the navigator must be shown, in camera play mode and
// without suspended modifiers, and the actor must be prepared or linked to it.
bool CLitViewport::ForwardsCameraEvents() const {
    const CLitVornic* const core = GetVornic();
    if (!m_bCameraObserved || !core) return false;
    if (!core->IsAnimationMode() || core->IsChangingView()) return true;
    // The timeline moves the view only where the author has made the camera a part of it.
    if (!m_navigator || !m_navigator->IsShown() || !m_navigator->GetCameraPlayMode() ||
        m_navigator->AreModifiersSuspended())
        return false;
    const CLitCameraActor* const actor = GetCameraActor();
    return actor && (actor->IsPrepared() || m_navigator->IsLinkedToCameraActor());
}

/// Null when it doesn't follow its camera actor. An edit that brings another picture is undone with
/// the former one, which may be the user's own.
static CLitNavigator* GetFollower(const CLitViewport& viewport) {
    // Getting the follower also announces a change, so callers rule out their own reasons for
    // ignoring an event before they ask for it.
    CLitNavigator* const navigator =
        viewport.ForwardsCameraEvents() ? viewport.GetNavigator() : nullptr;
    if (navigator) navigator->AnnounceChange();
    return navigator;
}

void CLitViewport::OnCameraLocationChanged(CLitActor* camera, CLitPropLocation* location) {
    // The cast is unchecked: whoever reports a location here must pass a camera actor.
    if (CLitNavigator* const navigator = GetFollower(*this))
        navigator->FollowCamera(static_cast<const CLitCameraActor&>(*camera), location);
}

void CLitViewport::OnCameraProjectionChanged(CLitActor* camera, CLitProp<bool>* on) {
    CLitNavigator* const navigator = on ? GetFollower(*this) : nullptr;
    if (!navigator) return;
    // When an animation gets its camera back, the kind of projection stays the user's: the lens
    // comes with the location.
    const CLitVornic& core = *GetVornic();
    // True while the keyframer plays in animation mode and no view is being changed.
    const bool isPutBack = core.IsAnimationMode() && !core.IsChangingView() &&
                           core.GetKeyframer() && core.GetKeyframer()->IsPlaying();
    // During such playback, a camera with a location track but no projection track leaves the
    // user's projection alone. One with a projection track, or without any tracks, still sets it.
    if (!isPutBack || !camera->HasTracks() || camera->GetTrack(on->GetID()))
        navigator->SetPerspective(on);
}

// While an animation plays, the lens comes with the location.

void CLitViewport::OnCameraHeightChanged(CLitActor*, CLitPropNumerical<float>* height) {
    // IsPlaying is tested first, so that a height ignored during playback isn't announced as a
    // change either.
    CLitNavigator* const navigator = IsPlaying() ? nullptr : GetFollower(*this);
    if (navigator) navigator->SetHeight(height);
}

void CLitViewport::OnCameraFovChanged(CLitActor*, CLitPropNumerical<float>* fov) {
    CLitNavigator* const navigator = IsPlaying() ? nullptr : GetFollower(*this);
    if (navigator) navigator->SetFov(fov);
}

// The lens

bool CLitViewport::IsInspectorActive() const { return m_inspector && m_inspector->IsEnabled(); }

CLitDigger* CLitViewport::GetDigger() {
    // Without a maker nothing is stored, so a later call tries again once s_pMakeDigger is set.
    if (!m_digger && s_pMakeDigger) m_digger = s_pMakeDigger(*this);
    return m_digger.get();
}

CLitInspector* CLitViewport::GetDiggerAsInspector() const {
    return dynamic_cast<CLitInspector*>(m_digger.GetObject().get());
}

// Does nothing when the lens already has the wanted state, which lets callers ask again without
// adding another command. Enabling and placing share one property map, and so one command.
void CLitViewport::EnableInspector(CLitInspector& inspector, bool on) {
    CLitVornic* const core = GetVornic();
    if (!core || !core->GetCommandManager() || inspector.IsEnabled() == on) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    inspector.AppendEnabled(command->GetMap(), on);
    if (on) inspector.AppendPlaceInSight(command->GetMap());
    command->SetEdit(false);
    core->GetCommandManager()->PushCommand(command);
}

void CLitViewport::SetInspector(LitForwardRef<CLitInspector> inspector, bool restore) {
    // Read before ReleaseTarget, which may take the target away.
    const bool wasOverPicture = m_inspector && m_inspector->HasTarget();
    // When the lens answers true to the release and no other is to replace it, it stays as the
    // current one.
    if (m_inspector && m_inspector->ReleaseTarget(restore) && !inspector) return;
    const LitForwardRef<CLitInspector> former = std::exchange(m_inspector, inspector);
    // Passing the lens that is already current doesn't switch it off in between.
    if (former && former.get() != inspector.get()) {
        // As it was opened for that.
        if (wasOverPicture)
            former->SetEnabled(false);
        else
            EnableInspector(*former, false);
    }
    // Adds no command if the lens is enabled by now, as it is when ShowDigger has just done so.
    if (inspector) EnableInspector(*inspector, true);
}

bool CLitViewport::InspectorPickRect(const QPoint& corner1, const QPoint& corner2) {
    return IsInspectorActive() && m_inspector->BeginPick(corner1, corner2);
}

void CLitViewport::InspectorEndPick() {
    if (IsInspectorActive()) m_inspector->EndPick();
}

bool CLitViewport::ShowDigger() {
    // A lens put aside blocks a second call, which would otherwise overwrite it.
    if (m_savedInspector || !GetDigger()) return false;
    CLitInspector* const digger = GetDiggerAsInspector();
    if (!digger) return false;
    // The digger is never put aside for itself, or HideDigger would bring it back instead of
    // closing it. Without a former lens, m_savedInspector stays null.
    if (m_inspector.get() != digger) m_savedInspector = m_inspector;
    CLitVornic* const core = GetVornic();
    // Starts at the origin, like the pointer's position. In a viewport of 800 by 600, a pointer at
    // (900, 50) lies outside, and the lens opens around the centre, (399, 299).
    const QRect picture({}, GetSize());
    const auto cursor = GetCursorPos();
    if (core && core->GetCommandManager() && cursor) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
        // The key or button may be pressed while the pointer is over a pane or a bar.
        digger->PrepareOpening(picture.contains(*cursor) ? *cursor : picture.center(),
                               command->GetMap());
        // In the same step, or undoing it would first move the lens.
        digger->AppendEnabled(command->GetMap(), true);
        command->SetEdit(false);
        core->GetCommandManager()->PushCommand(command);
    }
    // Makes the digger the current lens. If the command above was skipped for want of a pointer
    // position, this also enables it, with a place of its own choosing.
    SetInspector(digger);
    if (m_renderContext) m_renderContext->PopSavedImage();
    Redraw();
    return true;
}

bool CLitViewport::HideDigger() {
    // The saved lens is taken out before SetInspector runs, so ShowDigger can be used again. If
    // none was saved, null is passed and the current lens is switched off, unless its
    // ReleaseTarget keeps it.
    SetInspector(std::exchange(m_savedInspector, nullptr));
    if (m_renderContext) m_renderContext->PopSavedImage();
    Redraw();
    return true;
}
