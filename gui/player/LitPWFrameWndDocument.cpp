/*
 * Replaces the document core of the frame and keeps panes, view and bars in step with it. For a
 * new document the old view is deleted, the old core is detached and released, a new core is
 * equipped and announced, and then a view is created on it. The frame owns the core through
 * m_core, while the panes get plain pointers that must be cleared before it goes. Once attached,
 * the frame observes queries, loading, scene updates and tracks, and refreshes its lists, colours
 * and animation length from that news.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitView.h"
#include "Fennix/object/LitObserve.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitErrorManager.h"
#include "Fennix/services/LitProgressBar.h"
#include "gui/controls/frame/LitStatusBar.h"
#include "gui/panels/LitMarkerListCtrl.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/properties/LitPropList.h"
#include "gui/player/LitDiapoBar.h"
#include "gui/player/LitMarkerBar.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPropertyBar.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/LitPWSceneManager.h"
#include "gui/player/LitTimelineDlg.h"
#include "platform/Timers.h"

#include <QCoreApplication>
#include <QLayout>
#include <QResizeEvent>

#include <utility>

// The document core of the frame: every document gets a new one.

void CLitPWFrameWnd::TakeLeaveOfCore() {
    // The local reference stays on this core to the end, whatever the receivers of the news do to
    // m_core. They hear of the switch away and of the closing while the core is still attached;
    // only then are the panes detached and their pointers cleared. The member itself is left to
    // ReleaseVornic().
    const LitRef<CLitVornic> core = m_core;
    if (!core) return;
    Send(&CLitIObsUIEvent::OnDocumentSwitch, false, LIT_DOC_3D);
    Send(&CLitIObsUIEvent::OnVornicSwitch, false, core.get());
    Send(&CLitIObsUIEvent::OnCloseDocument, LIT_DOC_3D, true);
    Send(&CLitIObsUIEvent::OnCloseVornic, core.get(), true);
    AttachPanes(*core, false);
    core->SetStatusBar({});
    core->SetUIManager(nullptr);
    SetCore(nullptr);
}

// Mirrors the farewell: first the news that the core exists, then that it is the current one. The
// panes are attached before that, so they are ready when the news arrives.
void CLitPWFrameWnd::AnnounceCore() {
    UpdateAnimationLength(); // a core that comes back has its animation already
    // The end of an update in the previous core can no longer arrive here after detaching. A flag
    // left set would make OnTracksChanged() ignore the new core.
    m_bUpdatingScene = false;
    if (m_pStatusBar) AttachPanes(*m_core, true);

    Send(&CLitIObsUIEvent::OnNewDocument, LIT_DOC_3D);
    Send(&CLitIObsUIEvent::OnNewVornic, m_core.get());
    Send(&CLitIObsUIEvent::OnDocumentSwitch, true, LIT_DOC_3D);
    Send(&CLitIObsUIEvent::OnVornicSwitch, true, m_core.get());
}

void CLitPWFrameWnd::CreateVornic() {
    // The chapters of a handbook often have the same password.
    QStringList passwords;
    // The passwords must be copied while the old core still exists. Without one the list stays
    // empty.
    if (const CLitIOManager* const io = m_core ? m_core->GetIOManager() : nullptr)
        passwords = io->GetKnownPasswords();
    // The farewell needs m_core, so it comes before the release.
    TakeLeaveOfCore();
    ReleaseVornic();

    m_core = MakeVornic();
    m_core->SetUIManager(this);
    SetCore(m_core.get());
    m_core->SetErrorManager(LitMake<CLitSErrorManager>());
    m_core->SetProgressBar(m_progressBar);
    for (const QString& password : passwords)
        m_core->GetIOManager()->AddKnownPassword(password);
    if (CLitKKeyframer* const keyframer = m_core->GetKeyframer()) {
        keyframer->SetAutoKey(true);
        // Lets the keyframer ask the frame which input events matter to it.
        keyframer->SetInputTest([this](const QObject& receiver, const QEvent& event) {
            return IsConcernedBy(receiver, event);
        });
    }
    // The announcement comes last, so that its receivers meet a core that has its managers,
    // passwords and input test.
    OnVornicReady();
    AnnounceCore();
}

LitRef<CLitVornic> CLitPWFrameWnd::MakeVornic() {
    const auto core = LitMake<CLitVornic>();
    core->SetSceneManager(CreateSceneManager());
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    return core;
}

void CLitPWFrameWnd::ReleaseVornic() { m_core = nullptr; }

LitRef<CLitSceneManager> CLitPWFrameWnd::CreateSceneManager() {
    return LitMake<CLitPWSceneManager>();
}

CLitOGLWnd* CLitPWFrameWnd::CreateView() { return new CLitOGLWnd(this); }

// Hands out the pointer without ownership, or null on leaving. The panes are tested because a core
// can be set before they exist.
void CLitPWFrameWnd::SetCore(CLitVornic* core) {
    CLitUIManager::SetVornic(core);
    if (m_pDiapoBar) m_pDiapoBar->GetViewList()->SetVornic(core);
    if (m_pMarkerBar) m_pMarkerBar->GetMarkerList()->SetVornic(core);
    if (m_pTimeline) m_pTimeline->SetVornic(core);
}

// Connects or disconnects with the same calls, so whatever is attached here must be detached with
// the same core. The panes are used without a test and must exist, which is why AnnounceCore()
// looks for the status bar first.
void CLitPWFrameWnd::AttachPanes(CLitVornic& core, bool on) {
    LitObserve<CLitIObsQueries>(core.GetQueryManager(), this, on);
    LitObserve<CLitIObsIOManager>(core.GetIOManager(), this, on);
    LitObserve<CLitIObsSceneManager>(core.GetSceneManager(), this, on);
    LitObserve<CLitIObsKeyframer>(core.GetKeyframer(), this, on);
    m_pDiapoBar->GetViewList()->Attach(core, on);
    m_pDiapoBar->SetTreesVornic(on ? &core : nullptr);
    m_pMarkerBar->GetMarkerList()->Attach(core, on);
    m_pPropertyBar->GetPropList().SetVornic(on ? &core : nullptr);
    m_pTimeline->Attach(core, on);
    if (!on) return;
    // Captures the status bar and not the frame. TakeLeaveOfCore() takes the function away from
    // the core again.
    const auto show = [bar = m_pStatusBar](const QString& text) { bar->SetPrompt(text); };
    core.SetStatusBar(show);
    if (core.GetIOManager()) core.GetIOManager()->SetStatusWindow(show);
}

void CLitPWFrameWnd::PrepareNewDocument() {
    SetQueryStatusColours(false);
    m_pStatusBar->SetPrompt({});
    // The view points to the core, so it goes first. The exchange clears m_pView before the
    // destructor runs, so code called from there finds no view instead of a dying one.
    delete std::exchange(m_pView, nullptr);
    CreateVornic();
    // Both bars stay hidden until the new document has filled their lists.
    m_pDiapoBar->hide();
    m_pMarkerBar->hide();
    CreateViewWindow();
}

// The view needs its core before Create(). On failure it is deleted and m_pView is null again, so
// later code can rely on testing that pointer.
bool CLitPWFrameWnd::CreateViewWindow() {
    m_pView = CreateView();
    m_pView->SetVornic(m_core.get());
    if (!m_pView->Create()) {
        delete std::exchange(m_pView, nullptr);
        return false;
    }
    // Like the page on which an embedded player lies.
    if (CLitAppInfo::Instance().GetKind() != CLitAppInfo::LIT_APP_PLAYER)
        m_pView->GetViewport()->SetLetterboxColor(CLitColor{255, 255, 255, 255});
    m_pWorkspace->layout()->addWidget(m_pView);
    // Cameras are fitted to its size.
    m_pView->show();
    // Forces the layout now instead of on the next event round, so the size sent below is the
    // final one.
    m_pWorkspace->layout()->activate();
    // A hidden widget hears of its size only when it is shown.
    QResizeEvent resized(m_pView->size(), {});
    QCoreApplication::sendEvent(m_pView, &resized);
    return true;
}

// No core or no IO manager means no rights at all, so each test of a bit fails by itself and
// callers need no check of their own.
std::uint32_t CLitPWFrameWnd::GetRights() const {
    const CLitIOManager* const io = m_core ? m_core->GetIOManager() : nullptr;
    return io ? GetLoadSaveFlags(io->m_record, 2) : 0;
}

// Wish and permission are kept apart: a tab that one document doesn't allow comes back with the
// next one that does.
bool CLitPWFrameWnd::IsTabShown(Tab tab) const {
    return IsBarWanted(s_tabCommands[tab]) && IsTabAllowed(tab);
}

// A tab that the bar doesn't have is never allowed. The views tab depends on content, the others
// on rights.
bool CLitPWFrameWnd::IsTabAllowed(Tab tab) const {
    if (!m_pDiapoBar->HasTab(tab)) return false;
    switch (tab) {
    case LIT_TAB_VIEWS:
        return m_pDiapoBar->GetViewList()->count() > 0;
    case LIT_TAB_BOM:
        return GetRights() & LIT_RIGHT_BOM;
    default:
        return GetRights() & LIT_RIGHT_TREES;
    }
}

bool CLitPWFrameWnd::IsMarkerBarShown() const {
    return IsBarWanted(COMMAND_MARKERS_PANE) && m_pMarkerBar->GetMarkerList()->count() > 0;
}

// The lists are filled first, because whether the views tab and the marker bar may be shown
// depends on their counts.
void CLitPWFrameWnd::UpdateAfterLoad() {
    m_pDiapoBar->GetViewList()->Fill();
    m_pMarkerBar->GetMarkerList()->Fill();
    UpdateBarsFromDocument();
    if (m_pView) m_pView->ShowDocument();
}

// News of the document

void CLitPWFrameWnd::OnQueryStarted(CLitObject*, CLitQuery*) { SetQueryStatusColours(true); }

// One finished query doesn't end the colours while the manager still has an active one. A sender
// that is no query manager counts as having none.
void CLitPWFrameWnd::OnQueryDone(CLitObject* sender, CLitQuery*) {
    const auto* const queries = dynamic_cast<CLitQueryManager*>(sender);
    SetQueryStatusColours(queries && queries->HasActiveQuery());
}

void CLitPWFrameWnd::OnNoActiveQuery(CLitObject*) { SetQueryStatusColours(false); }

void CLitPWFrameWnd::OnDocumentLoaded(CLitObject*, std::uint32_t code) {
    // A script may insert parts while the user reads why there is no document.
    if (code == LIT_LOADED_MODELS) m_bLoaded = true;
    UpdateAfterLoad();
}

// While the flag is set, OnTracksChanged() does nothing; the length is then worked out once in
// OnUpdateEnd().
void CLitPWFrameWnd::OnUpdateBegin(CLitObject*) { m_bUpdatingScene = true; }

void CLitPWFrameWnd::OnUpdateEnd(CLitObject*, const std::vector<CLitActor*>& loaded) {
    m_bUpdatingScene = false;
    UpdateAnimationLength();
    if (loaded.empty() || m_bOpening) return;
    // The follow-up runs after the update has returned. By then another document may be opening or
    // this one may be gone, so both are tested again.
    platform::callLater(this, [this] {
        if (!m_bOpening && HasDocument()) OnPartsLoaded();
    });
}

void CLitPWFrameWnd::OnTracksChanged(CLitObject*, const std::vector<CLitTrack*>&) {
    if (!m_bUpdatingScene) UpdateAnimationLength();
}

void CLitPWFrameWnd::UpdateAnimationLength() {
    const CLitKKeyframer* const keyframer = m_core ? m_core->GetKeyframer() : nullptr;
    // It begins at frame 0, where everything is at rest that has no key there.
    m_nAnimationLength = keyframer ? keyframer->GetLastKeyTime() : 0;
}
