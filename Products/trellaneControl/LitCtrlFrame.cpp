/*
 * Passes what the link, selection and viewport managers of the frame's core report to the host:
 * the observer methods pick an event and a text, and Fire looks up the callback in the registry by
 * m_host. Settings must be loaded before Create, which shows the bars by them. Handlers that wait
 * for a document gather in m_done and are called when the opening ends or the frame is destroyed,
 * unless TakeOver has moved them to a successor.
 */
#include "Products/trellaneControl/LitCtrlFrame.h"

#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIO.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/object/LitObserve.h"
#include "Fennix/values/LitLink.h"
#include "gui/player/LitPWDlgAbout.h"
#include "platform/WindowHold.h"
#include "Products/trellaneControl/LitCtrlWnd.h"

#include <utility>

CLitCtrlFrame::CLitCtrlFrame(CLitCtrlInterface& registry, CLitCtrlInterface::Host host)
    : m_registry(registry), m_host(host) {
    // The core is looked up when the command runs, not here; without a view the dialog gets null.
    AddCommand(COMMAND_ABOUT,
               [this] { CLitPWDlgAbout(GetView() ? GetVornic() : nullptr, this).exec(); });
}

CLitCtrlFrame::~CLitCtrlFrame() {
    // Whoever still waits hears false now. After TakeOver the list is empty, so a replaced frame
    // answers nobody.
    CallDoneHandlers(false);
    if (GetVornic()) Observe(*GetVornic(), false);
}

void CLitCtrlFrame::LoadSettings(const QString& pathOrText) {
    if (!pathOrText.isEmpty()) m_settings->LoadFromXmlFile(pathOrText);
}

void CLitCtrlFrame::Create() {
    CLitPWEmbedFrameWnd::Create();
    CreateVornic();
    ShowBars();
    UpdateBarsFromDocument();
}

void CLitCtrlFrame::ResetBarFlags() {
    // The base class goes first, so that the settings have the last word on the bars below.
    CLitPWEmbedFrameWnd::ResetBarFlags();
    const CLitPWProperties& settings = *m_settings;
    SetBarWanted(COMMAND_VIEWS_PANE, settings.GetConfigurationBarVisibility());
    SetBarWanted(COMMAND_MARKERS_PANE, settings.GetMarkerBarVisibility());
    SetBarWanted(COMMAND_PROPERTIES_PANE, settings.GetPropertyBarVisibility());
    SetBarWanted(COMMAND_COLLABORATION_TOOLBAR, settings.GetCollabToolbarVisibility());
    SetBarWanted(COMMAND_REDLINE_TOOLBAR, settings.GetRedlineToolbarVisibility());
    SetBarWanted(COMMAND_ANNOTATION_TOOLBAR, settings.GetAnnotationToolbarVisibility());
    SetBarWanted(COMMAND_CUTTING_PLANE_TOOLBAR, settings.GetCuttingPlaneToolbarVisibility());
    SetBarWanted(COMMAND_MEASUREMENT_TOOLBAR, settings.GetGeometryToolbarVisibility());
}

void CLitCtrlFrame::ShowBars() {
    const CLitPWProperties& settings = *m_settings;
    WantBar(COMMAND_STANDARD_TOOLBAR, settings.GetStandardToolbarVisibility());
    WantBar(COMMAND_MAIN_3D_TOOLBAR, settings.GetMain3DToolBarVisibility());
    WantBar(COMMAND_RENDER_TOOLBAR, settings.GetRenderToolBarVisibility());
    WantBar(COMMAND_VISIBILITY_TOOLBAR, settings.GetVisibilityToolBarVisibility());
    WantBar(COMMAND_NAVIGATE_TOOLBAR, settings.GetCameraToolBarVisibility());
    WantBar(COMMAND_CAMERA_VIEWS_TOOLBAR, settings.GetCameraViewToolBarVisibility());
    WantBar(COMMAND_TIMELINE, settings.GetTimelineBarVisibility());
    WantBar(COMMAND_STATUS_BAR, settings.GetStatusBarVisibility());
}

void CLitCtrlFrame::CreateVornic() {
    CLitPWEmbedFrameWnd::CreateVornic();
    // The managers belong to the core, so they can be observed only after the base class has made
    // it.
    Observe(*GetVornic(), true);
}

void CLitCtrlFrame::Observe(CLitVornic& core, bool on) {
    LitObserve<CLitIObsLinkManager>(core.GetLinkManager(), this, on);
    LitObserve<CLitIObsSelection>(core.GetSelectionManager(), this, on);
    LitObserve<CLitIObsViewportManager>(core.GetViewportManager(), this, on);
}

CLitOGLWnd* CLitCtrlFrame::CreateView() { return new CLitCtrlWnd(this); }

void CLitCtrlFrame::TakeOver(CLitCtrlFrame& former) {
    ShowBarsLike(former);
    // Leaves the former list empty: otherwise the former frame's destructor would answer false to
    // handlers that now wait for this frame's document.
    m_done = std::exchange(former.m_done, {});
}

void CLitCtrlFrame::OnWorkReplaced() {
    // A frame with user work keeps it and leaves the path to a new frame. The call takes this
    // frame out of the registry, so its Fire returns false from then on.
    if (HasUserWork()) m_registry.OpenInNewInstance(m_host, GetDocumentPath());
}

void CLitCtrlFrame::OnOpeningEnded(bool isRead) {
    CallDoneHandlers(isRead);
    // When an opening fails but a document is still there, the handlers hear false and the host
    // gets no event.
    if (!isRead && !HasDocument()) Fire(VRK_NOT_OPENED, {});
}

void CLitCtrlFrame::CallDoneHandlers(bool isRead) {
    // The list is emptied before the first call, so a handler that adds another one neither
    // disturbs this loop nor is called twice.
    for (const CLitCtrlInterface::Done& done : std::exchange(m_done, {}))
        done(isRead);
}

// Callbacks

bool CLitCtrlFrame::Fire(std::int32_t event, const QString& text) {
    // A frame that goes away has nothing to say any more: the window may have its next player.
    if (m_registry.FindFrame(m_host) != this) return false;
    // A copy: the host may register another callback for the event while this one runs.
    const CLitCtrlInstance::Callback callback = m_registry.FindCallback(m_host, event);
    const platform::WindowHold hold(this);
    // The text lives only until the callback returns, so a host that needs it longer must copy it.
    // False also tells the caller that the host has not dealt with the event.
    return callback.m_pFunction &&
           callback.m_pFunction(text.toStdWString().c_str(), callback.m_pUserData);
}

void CLitCtrlFrame::OnLinkActivated(CLitObject*, const CLitLink& link) {
    // The host comes first: a true answer ends the matter, and otherwise only automatic links are
    // followed.
    if (Fire(VRK_LINK_ACTIVATED, link.m_strValue) || !link.m_bAutoLink) return;
    const QString path = CLitLinkManager::GetDocument(link);
    if (path.isEmpty()) return;
    // A URL is followed without a look at the disk; another path must exist.
    if (CLitURI(path).GetKind() == LIT_URI_URL || CLitIO::PathExists(path))
        FollowLink(path);
    else
        LitReportFileError(GetVornic(), LIT_FILE_MISSING, {path});
}

void CLitCtrlFrame::OnVisibilityModeChanged(CLitObject*, std::int32_t mode,
                                            const std::vector<CLitActor*>& actors) {
    // Events and modes must be numbered in the same order: LIT_MODE_SHOWN gives VRK_SHOWN, and a
    // mode two higher gives the event two higher. For three actors the host gets one call, with
    // the name of the first.
    if (!actors.empty()) Fire(VRK_SHOWN + mode - LIT_MODE_SHOWN, actors.front()->GetDisplayName());
}

void CLitCtrlFrame::OnObjectsDeselected(CLitObject*, CLitSelection* objects) {
    if (!objects || objects->IsEmpty()) return;
    // Only the first object counts: if it is no actor, nothing is fired, even when actors follow.
    if (const auto* const actor = dynamic_cast<CLitActor*>(objects->GetList().front()))
        Fire(VRK_REMOVED_FROM_SELECTION, actor->GetDisplayName());
}

void CLitCtrlFrame::FireHighlight(std::int32_t event, CLitModifiable* object) {
    const auto* const queries =
        dynamic_cast<CLitQueryManager*>(GetVornic()->GetObject<CLitQueryManager>());
    const auto* const actor = dynamic_cast<CLitActor*>(object);
    // Highlights are held back while a query is active; without a query manager they are reported.
    if (actor && !(queries && queries->HasActiveQuery())) Fire(event, actor->GetDisplayName());
}

void CLitCtrlFrame::OnHighlightGained(CLitObject*, CLitModifiable* object) {
    FireHighlight(VRK_HIGHLIGHTED, object);
}

void CLitCtrlFrame::OnHighlightLost(CLitObject*, CLitModifiable* object) {
    FireHighlight(VRK_HIGHLIGHT_LOST, object);
}
