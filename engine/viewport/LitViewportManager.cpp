/*
 * Holds the viewports of a document and the roles among them: current, main, animation and
 * pointer. SetVornic has to come before AddViewport, which refuses to work without a document. The
 * first viewport added takes the first three roles, and RemoveViewport passes those of a removed
 * one to the first that is left. Tracks of the animation viewport outlive it: they are parked here
 * by the kind of object they belong to and attached to its successor. Many methods just hand a
 * call to the listed viewports or their navigators, and the handlers at the end turn news of
 * commands, tools and time into such calls.
 */
#include "engine/viewport/LitViewportManager.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/LitNewId.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManagerData.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/camera/LitDrawCameraActor.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "platform/Input.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

#include <QWindow>

#include <array>

namespace {

constexpr int TEXT_CAMERA = 10663;
constexpr int TEXT_RESET_DISPLAY = 11245;
constexpr int TEXT_NEUTRAL = 21001;

// Its construction at program start does the registering, so nothing refers to it by name.
const LitManagerRegistrar<CLitViewportManager, CLitIObsViewportManager> s_viewportManagerRegistrar;

// A new object server learns what the viewport manager has already.
const LitDocumentSetUpRegistrar s_setUp([](CLitVornic& core) {
    // Covers the case that viewports came before the server: AddViewport registers them only if a
    // server exists by then. The lookup by name keeps an object from being registered twice.
    CLitViewportManager* const manager = core.GetViewportManager();
    CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
    if (!manager || !server) return;
    CLitCameraActor* const camera = manager->GetCameraActor();
    if (camera && !server->FindModifiable(camera->GetName())) server->RegisterObject({}, camera);
    for (const auto& viewport : manager->GetViewports())
        if (!server->FindModifiable(viewport->GetName()))
            server->RegisterObject({}, viewport.get());
});

} // namespace

bool CLitViewportManager::IsRenderModeOverridden() {
    // The environment is read at the first call and the answer kept for the run; no value but
    // exactly "1" counts.
    static const bool overridden = qgetenv("QM_KVNC_OVERRIDE_RENDER_MODE") == "1";
    return overridden;
}

CLitViewportManager::CLitViewportManager()
    : m_visibility(std::make_unique<VisibilitySets>()), m_views(std::make_unique<ViewLists>()) {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    // The display settings start as those of new documents.
    std::vector<CLitProperty*> settings;
    GetProperties(settings);
    // Each setting is matched by its identifier and gets a clone, so later changes in the document
    // leave the preferences as they are. A setting without a counterpart keeps its initial value.
    for (const CLitProperty* setting : settings)
        if (const CLitProperty* const value = defaults.FindProperty(setting->GetID()))
            SetProperty(LitClone(*value));
    SetGhostAlpha(defaults.GetGhostAlpha());
    // Copied defaults do not count as content: until the manager is initialised, WriteXml writes
    // nothing.
    SetInitialised(false);
    if (IsRenderModeOverridden()) m_nRenderMode = std::int32_t(defaults.GetRenderMode());
}

// The order matters for the tracks: RemoveAllViewports parks those of the animation viewport, so
// the parked ones can only be released after it.
CLitViewportManager::~CLitViewportManager() {
    m_cameraActor = nullptr;
    RemoveAllViewports();
    ClearVisibilitySets();
    ReleaseParkedTracks();
    ReleaseCuttingPlanes();
}

// Viewports are counted by their plain size, without what they own.
std::size_t CLitViewportManager::GetMemoryUsage() const {
    return CLitModifiable::GetMemoryUsage() + CLitPropertySet::GetMemoryUsage() +
           m_viewports.size() * sizeof(CLitViewport) + m_parkedTracks.size() * sizeof(ParkedTrack) +
           m_visibility->GetMemoryUsage();
}

void CLitViewportManager::SetVornic(CLitVornic* core) {
    // Setting the same document again keeps its camera actor; a new one is made only if it is
    // missing.
    if (core == m_pVornic && m_cameraActor) return;
    CLitVornicHandler::SetVornic(core);
    m_cameraActor = nullptr;
    if (!core) return;
    // Made once, with the first document, and kept when another one is set later.
    if (!m_neutralConfiguration) {
        const auto view = LitMake<CLitView>(core, CLitView::LIT_LAYER);
        view->SetDisplayName(platform::text(TEXT_NEUTRAL));
        view->m_bBuiltIn = true;
        m_neutralConfiguration = view;
        m_views->m_configurations->AddUnique(view);
    }
    MakeCameraActor();
}

void CLitViewportManager::MakeCameraActor() {
    const auto camera = LitMake<CLitCameraActor>(m_pVornic);
    m_cameraActor = camera;
    camera->SetDisplayName(platform::text(TEXT_CAMERA));
    // The display name above is a translated text, while this name is the same in every language
    // and can be used to look the actor up.
    camera->SetName(CLitCameraActor::NAME.toString());
    camera->CreateDefaultAnchors();
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = NewIdString().toStdString();
    record->m_bPersistent = false;
    const auto geode = sglMake<sglGeode>();
    geode->addGeometry(sglMake<CLitDrawCameraActor>(camera.get()).get());
    geode->setUserData(record.get());
    camera->SetGeode(geode.get());
}

// Viewports

bool CLitViewportManager::HasViewport(const CLitViewport* viewport) const {
    // Compares addresses without touching the object, so it can be asked about any pointer; null
    // is never found.
    return std::ranges::find(m_viewports, viewport, &LitForwardRef<CLitViewport>::get) !=
           m_viewports.end();
}

CLitViewport* CLitViewportManager::GetFirstViewport() const {
    return m_viewports.empty() ? nullptr : m_viewports.front().get();
}

// Falls back to the first viewport while the pointer is over none, and gives null only if there
// are no viewports.
CLitViewport* CLitViewportManager::GetPointerViewport() const {
    return m_pPointer ? m_pPointer : GetFirstViewport();
}

CLitViewport* CLitViewportManager::FindViewportByNumber(std::uint32_t number) const {
    for (const auto& viewport : m_viewports)
        if (viewport->GetNumber() == number) return viewport.get();
    return nullptr;
}

CLitRC* CLitViewportManager::GetSharedRenderContext() const {
    return m_viewports.empty() ? nullptr : m_viewports.front()->GetRenderContext();
}

bool CLitViewportManager::AddViewport(CLitViewport* viewport) {
    // A viewport that is already listed is refused, so it cannot appear twice.
    if (!m_pVornic || !viewport || HasViewport(viewport)) return false;
    if (CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer()) keyframer->Stop();
    // Has to be listed before the roles are given out, because the three setters ignore a viewport
    // that HasViewport does not find.
    m_viewports.emplace_back(viewport);
    viewport->SetManager(this);
    if (!m_pCurrent) SetCurrentViewport(viewport);
    if (!m_pMain) SetMainViewport(viewport);
    // True for the first viewport and after all were removed. That is also when tracks parked from
    // an earlier animation viewport find a new home.
    if (!m_pAnimation) {
        SetAnimationViewport(viewport);
        AttachParkedTracks(viewport);
    }
    // The name is given before the registration, since the server finds its objects by name.
    viewport->SetName(NewIdString());
    if (CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer())
        server->RegisterObject({}, viewport);

    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    viewport->GetRenderer().LoadBackgroundImage(defaults.GetShownBkImagePath());
    const auto camera = LitMake<CLitPropEnum>(u"Unknown");
    viewport->SetCameraActorIndex(camera.get());
    if (CLitIPaper* const paper = viewport->GetPaper()) paper->UpdateForViewport(*viewport);
    return true;
}

bool CLitViewportManager::RemoveViewport(CLitViewport* viewport) {
    if (!m_pVornic || !viewport) return false;
    // Playback stops even if the viewport turns out not to be listed.
    if (CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer()) keyframer->Stop();
    if (!HasViewport(viewport)) return false;
    // The list may hold the last reference; this one keeps the viewport alive for the steps that
    // follow its erasure.
    const LitForwardRef<CLitViewport> removed(viewport);
    // Must run while the viewport still has the role, as ForgetViewport attaches the parked tracks
    // to the next one.
    if (viewport == m_pAnimation) ParkViewportTracks(*viewport);
    CLitKSelectionManager* const selection = m_pVornic->GetSelectionManager();
    // The whole selection is replaced by an empty one, not just the viewport taken out of it.
    if (selection && selection->GetSelection()->Contains(viewport))
        selection->SetSelection(*LitValue<CLitSelection>());
    if (CLitCameraActor* const camera = viewport->GetCameraActor())
        camera->RemoveObserver(viewport);
    viewport->SetManager(nullptr);
    std::erase_if(m_viewports, [&](const auto& listed) { return listed.get() == viewport; });
    // Comes after the erasure, otherwise the first viewport found as successor could be the
    // removed one itself.
    ForgetViewport(*viewport);
    if (CLitNavigator* const navigator = viewport->GetNavigator()) navigator->SetCamera(nullptr);
    if (CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer())
        server->UnregisterObject({}, viewport);
    return true;
}

// The roles of a viewport that was taken out go to the first one that is left.
void CLitViewportManager::ForgetViewport(CLitViewport& viewport) {
    CLitViewport* const next = GetFirstViewport();
    // The pointer role has no successor; GetPointerViewport falls back by itself until the pointer
    // enters another viewport.
    if (m_pPointer == &viewport) m_pPointer = nullptr;
    if (m_pCurrent == &viewport) {
        // Set directly, because SetCurrentViewport would also stop and redraw the former one.
        // Observers hear of the change even if null is what is left.
        m_pCurrent = next;
        Send(&CLitIObsViewportManager::OnCurrentViewportChanged, this, next);
        if (next) next->Redraw(LIT_REDRAW_OVERLAY);
    }
    if (m_pMain == &viewport) m_pMain = next;
    if (m_pAnimation != &viewport) return;
    m_pAnimation = next;
    if (!next) return;
    // No viewport is drawn while only some of the tracks are attached. If none is left, the tracks
    // stay parked until AddViewport.
    PushRedrawLockAll(true);
    AttachParkedTracks(next);
    PopRedrawLockAll();
}

void CLitViewportManager::RemoveAllViewports() {
    for (const auto& viewport : m_viewports) {
        // Parks the tracks while the role is still known; the roles are cleared only after the
        // loop.
        if (viewport.get() == m_pAnimation) ParkViewportTracks(*viewport);
        viewport->SetManager(nullptr);
    }
    m_viewports.clear();
    m_pCurrent = m_pMain = m_pAnimation = m_pPointer = nullptr;
}

void CLitViewportManager::SetCurrentViewport(CLitViewport* viewport) {
    // Null is accepted and leaves no viewport current, while one that is not listed is ignored.
    if (viewport == m_pCurrent || (viewport && !HasViewport(viewport))) return;
    // The member changes first, so that redraws and observers already find the new viewport in
    // place.
    CLitViewport* const former = std::exchange(m_pCurrent, viewport);
    if (former) {
        if (CLitNavigator* const navigator = former->GetNavigator()) navigator->StopInertia();
        former->Redraw(LIT_REDRAW_OVERLAY);
    }
    if (viewport) viewport->Redraw(LIT_REDRAW_OVERLAY);
    Send(&CLitIObsViewportManager::OnCurrentViewportChanged, this, viewport);
}

void CLitViewportManager::SetMainViewport(CLitViewport* viewport) {
    // Null gives the role up; a viewport that is not listed changes nothing.
    if (!viewport || HasViewport(viewport)) m_pMain = viewport;
}

void CLitViewportManager::SetAnimationViewport(CLitViewport* viewport) {
    if (!viewport || HasViewport(viewport)) m_pAnimation = viewport;
}

void CLitViewportManager::SetPointerViewport(CLitViewport* viewport) {
    if (viewport == m_pPointer || (viewport && !HasViewport(viewport))) return;
    CLitViewport* const former = std::exchange(m_pPointer, viewport);
    // What a tool shows goes along with the pointer.
    const CLitQueryManager* const queries = viewport ? viewport->GetQueries() : nullptr;
    // Moving between viewports without an active tool causes no redraw.
    if (!former || !queries || !queries->HasActiveQuery()) return;
    former->Redraw(LIT_REDRAW_OVERLAY);
    viewport->Redraw(LIT_REDRAW_OVERLAY);
}

// For every viewport

void CLitViewportManager::RedrawAll(int mode) {
    for (const auto& viewport : m_viewports)
        viewport->Redraw(mode);
}

void CLitViewportManager::DrawAll() {
    // Draws at once and skips locked viewports, where RedrawAll just passes a request on.
    for (const auto& viewport : m_viewports)
        if (!viewport->IsRedrawLocked()) viewport->Draw();
}

// Each push needs its pop, and the list must stay the same in between: a viewport added meanwhile
// would get a pop without a push.
void CLitViewportManager::PushRedrawLockAll(bool locked) {
    for (const auto& viewport : m_viewports)
        viewport->PushRedrawLock(locked);
}

void CLitViewportManager::PopRedrawLockAll() {
    for (const auto& viewport : m_viewports)
        viewport->PopRedrawLock();
}

// Other widgets are brought up to date while the locks keep the viewports from drawing along.
void CLitViewportManager::PaintOtherWindows() {
    PushRedrawLockAll(true);
    platform::paintChangedWidgets();
    PopRedrawLockAll();
}

void CLitViewportManager::SetInteractionModeAll(LitViewportMode mode) {
    for (const auto& viewport : m_viewports)
        viewport->SetInteractionMode(mode, false);
}

void CLitViewportManager::InvalidateCachedImages() {
    for (const auto& viewport : m_viewports)
        viewport->DropCachedImage();
}

void CLitViewportManager::SuspendCameraObservation(bool on) {
    for (const auto& viewport : m_viewports)
        viewport->SetCameraObserved(!on);
}

void CLitViewportManager::ResetDisplay(bool ask) {
    if (!m_pVornic) return;
    const platform::Prompt question{.text = platform::text(TEXT_RESET_DISPLAY),
                                    .buttons = platform::PromptButtons::OkCancel,
                                    .icon = platform::PromptIcon::Question};
    // The question is put only if `ask` is set, and any answer but Ok leaves everything as it is.
    if (ask && platform::ask(question) != platform::PromptAnswer::Ok) return;
    CLitSceneManager* const scene = m_pVornic->GetSceneManager();
    // Display objects are released with a render context current, and `current` lives until the
    // end of this statement. Without a viewport there is no context, and the objects stay.
    if (const LitCurrentRC current(GetSharedRenderContext()); current && scene)
        scene->ReleaseDisplayObjects();
    RedrawAll(LIT_REDRAW_FULL);
}

void CLitViewportManager::RefreshRenderers() {
    for (const auto& viewport : m_viewports)
        viewport->GetRenderer().ApplyRenderMode(m_nRenderMode);
    RedrawAll(LIT_REDRAW_FULL);
}

// Navigators

template <class Function>
static void ForEachNavigator(const std::vector<LitForwardRef<CLitViewport>>& viewports,
                             Function function) {
    // Viewports without a navigator are skipped, so the function gets a reference and need not
    // check for null.
    for (const auto& viewport : viewports)
        if (CLitNavigator* const navigator = viewport->GetNavigator()) function(*navigator);
}

// The boxes are dropped first, so that the clip planes and the target distance do not rest on old
// ones.
static void RefreshNavigator(CLitNavigator& navigator) {
    navigator.InvalidateBoxes();
    navigator.UpdateClipPlanes();
    navigator.UpdateTargetDistance();
}

void CLitViewportManager::SetNavigationModeAll(int mode) {
    ForEachNavigator(m_viewports, [&](CLitNavigator& navigator) { navigator.SetMode(mode); });
}

void CLitViewportManager::UpdateClipPlanesAll() {
    ForEachNavigator(m_viewports, [](CLitNavigator& navigator) { navigator.UpdateClipPlanes(); });
}

void CLitViewportManager::UpdateTargetDistanceAll() {
    ForEachNavigator(m_viewports,
                     [](CLitNavigator& navigator) { navigator.UpdateTargetDistance(); });
}

void CLitViewportManager::ClearNavigatorHoldAll() {
    ForEachNavigator(m_viewports, [](CLitNavigator& navigator) { navigator.InvalidateBoxes(); });
}

void CLitViewportManager::RefreshNavigatorsAll() {
    ForEachNavigator(m_viewports, RefreshNavigator);
}

void CLitViewportManager::FitNavigatorsToBox(const CLitBBox& box) {
    ForEachNavigator(m_viewports,
                     [&](CLitNavigator& navigator) { navigator.ExtendClipPlanes(box); });
}

// This and its counterpart look up the current viewport anew, so it should not change between the
// two calls, or another navigator is unblocked.
void CLitViewportManager::BlockNavigatorModifiers() {
    CLitNavigator* const navigator = m_pCurrent ? m_pCurrent->GetNavigator() : nullptr;
    if (navigator) navigator->SetModifiersBlocked(true);
}

void CLitViewportManager::UnblockNavigatorModifiers() {
    CLitNavigator* const navigator = m_pCurrent ? m_pCurrent->GetNavigator() : nullptr;
    if (navigator) navigator->SetModifiersBlocked(false);
}

// The current viewport

int CLitViewportManager::GetWidth() const { return m_pCurrent ? m_pCurrent->GetSize().width() : 0; }

// On false `frame` keeps the value the caller gave it.
bool CLitViewportManager::GetCameraFrame(CLitFrame& frame) const {
    const CLitCamera* const camera = m_pCurrent ? m_pCurrent->GetCamera() : nullptr;
    if (camera) frame = camera->GetFrame();
    return camera;
}

// Asks the main viewport, unlike its neighbours, which work on the current one.
std::optional<sglVec3f> CLitViewportManager::ReadPointAtPixel(const QPoint& pixel) const {
    sglVec3f point;
    if (!m_pMain || !m_pMain->ReadPointAtPixel(pixel, point)) return {};
    return point;
}

std::optional<sglVec3f> CLitViewportManager::GetPointOnViewPlane(const QPoint& pixel,
                                                                 const sglVec3f& through) const {
    // Without a camera there is no ray either, so the one check of `ray` covers both.
    const CLitCamera* const camera = m_pCurrent ? m_pCurrent->GetCamera() : nullptr;
    const auto ray = camera ? m_pCurrent->ScreenToWorld(pixel) : std::nullopt;
    if (!ray) return {};
    const sglVec3f normal = camera->GetFrame().GetZAxis();
    // The plane runs through the given point at a right angle to the camera's z axis. For a ray
    // from (0, 0, 10) along (0, 0, -1), the axis (0, 0, 1) and a point at z = 4, the slope is -1,
    // the distance -6 / -1 = 6 and the result (0, 0, 4).
    const float slope = ray->m_direction.dot(normal);
    // The ray runs parallel to the plane: there is no single point to return, and the division
    // would be by zero.
    if (slope == 0) return {};
    return ray->m_origin + ray->m_direction * ((through - ray->m_origin).dot(normal) / slope);
}

// DrawCurrent checks nothing but that there is a current viewport; locks, a first painting and a
// visible window are asked for here.
bool CLitViewportManager::CanDrawCurrent() const {
    return m_pCurrent && !m_pCurrent->IsRedrawLocked() && m_pCurrent->WasPainted() &&
           m_pCurrent->GetWindow() && m_pCurrent->GetWindow()->isVisible();
}

// Returns the former state, so that a caller can put it back when it is done.
bool CLitViewportManager::SetInTransition(bool on) { return std::exchange(m_bInTransition, on); }

void CLitViewportManager::DrawCurrent() {
    if (m_pCurrent) m_pCurrent->Draw();
}

void CLitViewportManager::RedrawCurrent(int mode) {
    if (!m_pCurrent) return;
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    // During a capture the frame is drawn right away, otherwise the redraw is only requested.
    if (keyframer && keyframer->IsCapturing())
        m_pCurrent->RedrawNow(mode);
    else
        m_pCurrent->Redraw(mode);
}

LitForwardRef<CLitBufferColor> CLitViewportManager::CapturePicture(int width, int height) {
    if (!m_pCurrent || !m_bMayDraw) return nullptr;
    // The whole sheet, whatever the user has zoomed to.
    const bool zoomed =
        m_pCurrent->GetZoom() != 1 || m_pCurrent->GetPan() != std::array<float, 2>{};
    // Saved here and restored below even if no picture could be read, which is why the check for
    // null waits until after that.
    if (zoomed) {
        m_pCurrent->SaveZoom();
        m_pCurrent->ResetZoom();
    }
    LitForwardRef<CLitBufferColor> picture = m_pCurrent->ReadPicture();
    // A window that is narrower than the sheet shows more above and below it.
    if (picture &&
        (LitShowsPaper(*m_pCurrent) || m_pCurrent->GetAspect() < m_pCurrent->GetPaperAspect()))
        if (const auto cropped = CropToPaper(*m_pCurrent, *picture)) picture = cropped;
    if (zoomed) {
        m_pCurrent->RestoreZoom();
        m_pCurrent->Redraw();
    }
    if (!picture) return nullptr;
    // Lists show it on the same screen.
    const QWindow* const window = m_pCurrent->GetWindow();
    // The size is given in logical pixels: 100 by 80 on a screen with a ratio of 2 makes a picture
    // that fits 200 by 160. Without a window the ratio is 1.
    return picture->ScaledToFit(QSize(width, height) * (window ? window->devicePixelRatio() : 1));
}

LitForwardRef<CLitBufferColor>
CLitViewportManager::CropToPaper(const CLitViewport& viewport,
                                 const CLitBufferColor& picture) const {
    auto* const paper = m_pVornic ? m_pVornic->GetInterface<CLitIPaper>() : nullptr;
    // The caller keeps the uncropped picture when null comes back, here or for an empty extent.
    if (!paper) return nullptr;
    // Of the picture the rows are counted from below.
    const QRect extent =
        paper->GetPaperExtent(viewport).toAlignedRect() & QRect(QPoint(), picture.GetSize());
    if (extent.isEmpty()) return nullptr;
    const auto cropped = LitMake<CLitBufferColor>(extent.size(), picture.GetBitsPerPixel());
    // Turns the top-down extent into a row counted from below. With a height of 600 and an extent
    // from row 50 to 449, the copy starts at 600 - 449 - 1 = 150. The intersection above keeps it
    // inside the picture.
    cropped->CopyRect(picture, {extent.x(), picture.GetHeight() - extent.bottom() - 1}, {0, 0},
                      extent.size());
    return cropped;
}

// How everything is drawn

std::int32_t CLitViewportManager::GetOutlineMode() const {
    // Without a current viewport the answer is -1.
    return m_pCurrent ? m_pCurrent->GetRenderer().GetSharedEdgesLevel() : -1;
}

bool CLitViewportManager::AreMeshOutlinesShown() const {
    return m_pCurrent && m_pCurrent->GetRenderer().AreMeshOutlinesOn();
}

void CLitViewportManager::RefreshOutlines() {
    // The outlines are worked out through the renderer of the current viewport alone, but all
    // viewports are redrawn.
    if (m_pCurrent)
        m_pCurrent->GetRenderer().UpdateMeshOutlines(
            m_pVornic->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL));
    RedrawAll(LIT_REDRAW_FULL);
}

void CLitViewportManager::ToggleGroundGrid() {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!m_pCurrent || !scene) return;
    scene->SetGroundGrid(!scene->IsGroundGridOn());
}

// Tracks

static CLitModifiable* GetTrackOwner(CLitViewport& viewport, LitTrackOwner owner) {
    // Translates the kind of owner into the object of this particular viewport. That is how a
    // track taken from one viewport finds its place in another. A navigator or lens may be
    // missing, so both callers check for null.
    switch (owner) {
    case LitTrackOwner::VIEWPORT:
        return &viewport;
    case LitTrackOwner::NAVIGATOR:
        return viewport.GetNavigator();
    case LitTrackOwner::LENS:
        return viewport.GetDiggerAsInspector();
    }
    return nullptr;
}

void CLitViewportManager::ParkViewportTracks(CLitViewport& viewport) {
    std::vector<ParkedTrack> parked;
    for (const auto owner :
         {LitTrackOwner::VIEWPORT, LitTrackOwner::NAVIGATOR, LitTrackOwner::LENS}) {
        CLitModifiable* const object = GetTrackOwner(viewport, owner);
        if (!object || !object->HasTracks()) continue;
        // The tracks are collected before the keyframer forgets the object, so that `parked`
        // already holds them when it does.
        for (const auto& [id, track] : object->GetTracks())
            parked.push_back({track, owner});
        if (CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr)
            keyframer->RemoveObject(object);
    }
    // Tracks found now replace those parked before, but a viewport without any leaves the earlier
    // ones waiting.
    if (!parked.empty()) m_parkedTracks = std::move(parked);
}

void CLitViewportManager::AttachParkedTracks(CLitViewport* viewport) {
    CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    // Checked before the list is emptied: without a viewport or a keyframer the tracks stay
    // parked.
    if (!viewport || !keyframer) return;
    // Takes the list out of the member first, so each track is attached once at most. One whose
    // object or property the new viewport lacks is skipped and not parked again.
    for (const ParkedTrack& parked : std::exchange(m_parkedTracks, {})) {
        CLitModifiable* const object = GetTrackOwner(*viewport, parked.m_owner);
        const LitRef<CLitIModifier> modifier =
            object ? object->FindModifier(parked.m_track->GetPropertyId(), true) : nullptr;
        if (!modifier) continue;
        // The track has to drive the property of the new viewport before the keyframer gets it;
        // until here it was tied to the old one.
        parked.m_track->SetModifier(modifier);
        keyframer->AddTrack(parked.m_track);
    }
}

void CLitViewportManager::ReleaseParkedTracks() { m_parkedTracks.clear(); }

// Properties and news

void CLitViewportManager::GetModifiers(CLitModifierList& list, bool /*all*/) {
    // Listed so that WriteXml stores the layout; ReadXml reads it back under the same name.
    const auto layout = LitMake<CLitPropEnum>(u"Layout");
    layout->SetValue(std::uint32_t(m_nLayout));
    // Only a command changes it.
    list.push_back(LitBind<[](CLitViewportManager&, CLitPropEnum*) {}>(this, layout));
}

void CLitViewportManager::SaveXML(const platform::XmlElement& element, CLitSaveContext* context) {
    WriteXml(element, context);
}

void CLitViewportManager::WriteXml(const platform::XmlElement& element,
                                   CLitSaveContext* context) const {
    if (!IsInitialised()) return;
    CLitManager::WriteXml(element, context);
    CLitModifierList modifiers;
    // The cast is needed because GetModifiers is not const. Here the modifiers serve only to write
    // their properties.
    const_cast<CLitViewportManager*>(this)->GetModifiers(modifiers, true);
    for (const auto& modifier : modifiers)
        modifier->GetProperty()->WriteXml(element);
}

void CLitViewportManager::ReadXml(const platform::XmlElement& element) {
    CLitManager::ReadXml(element);
    // A file without this element leaves the layout as it is.
    if (const platform::XmlElement layout = XmlSelectNode(element, "Layout"))
        m_nLayout = XmlGetIntAttribute(layout, "Value");
    // Not while it is drawn.
    if (m_pVornic && m_pVornic->GetIOManager())
        m_pVornic->GetIOManager()->FetchResources({GetBkLogoPath()});
}

void CLitViewportManager::CollectFileReferences(std::set<QString>& files) const {
    for (const auto& viewport : m_viewports)
        viewport->CollectFileReferences(files);
    // Without a logo the path is empty and must not be listed as a file.
    if (const QString logo = GetBkLogoPath(); !logo.isEmpty()) files.insert(logo);
}

void CLitViewportManager::NotifyViewportZoomChanged(CLitViewport* viewport) {
    Send(&CLitIObsViewportManager::OnViewportZoomChanged, this, viewport);
}

void CLitViewportManager::NotifyWidgetAreaChanged(CLit2dWidgetArea* area) {
    Send(&CLitIObsViewportManager::OnWidgetAreaChanged, this, area);
}

// Steps are recorded in the order in which the user has made them.
void CLitViewportManager::OnHistoryChanging(CLitObject*) {
    // Pictures of markers that are still due show the document as it was opened.
    CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    if (keyframer && m_pCurrent) keyframer->KeepStateForThumbnails();
    // Moves of the view, such as the arrow steps of KeyboardNavigate, may still be waiting for
    // their step in the history. They are recorded now, ahead of the change that is about to come,
    // except when the command manager is changing something aside.
    if (!m_pVornic || !m_pVornic->GetCommandManager()->IsChangingAside())
        ForEachNavigator(m_viewports, [](CLitNavigator& navigator) { navigator.RecordMove(); });
}

// The images may show what the undo has just taken back.
void CLitViewportManager::OnCommandUndone(CLitObject*, CLitCommand*) { InvalidateCachedImages(); }

void CLitViewportManager::OnQueryStarted(CLitObject*, CLitQuery* query) {
    // OnKeyDown and OnKeyUp choose by this mode who gets a key, so every viewport has to switch
    // for the tool to work in each of them.
    if (query) SetInteractionModeAll(LitViewportMode::LIT_QUERY);
}

void CLitViewportManager::OnNoActiveQuery(CLitObject*) {
    SetInteractionModeAll(LitViewportMode::LIT_SELECT);
}

void CLitViewportManager::OnTimeChanged(CLitObject*, float) { RefreshNavigatorsAll(); }

// Playback refreshes just the navigator of the current viewport, where OnTimeChanged does so for
// all of them.
void CLitViewportManager::OnPlayTimeChanged(CLitObject*, float) {
    CLitNavigator* const navigator = m_pCurrent ? m_pCurrent->GetNavigator() : nullptr;
    if (navigator) RefreshNavigator(*navigator);
}
