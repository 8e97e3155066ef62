#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/animation/scenario/LitScenarioReader.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/measurements/base/LitFormerSizes.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitErrorManager.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/GlContext.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/Timers.h"
#include "platform/WindowHold.h"

#include <QFileInfo>
#include <QLayout>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QStatusBar>
#include <QTimer>
#include <QWindow>

#include <memory>
#include <optional>
#include <utility>

// Opening a document: whoever asks goes on, and the frame reads it when it has the time.

namespace {

constexpr int TEXT_OPENING = 75100;
constexpr int TEXT_NO_VIEWS = 75101;

/// In bytes, unpacked; takes long enough to be noticed.
constexpr std::uint64_t LARGE_FILE = 4'000'000;

/// For the end of what is at work, in milliseconds.
constexpr int BUSY_TIME = 20;
/// For a window that is about to appear: milliseconds, and how often.
constexpr int WAIT_TIME = 1;
constexpr int MAXIMUM_WAITS = 500;

/// Thousands of equal parts make a small package.
bool IsLarge(const QString& path) {
    if (path.isEmpty()) return false;
    return std::uint64_t(QFileInfo(path).size()) >= LARGE_FILE ||
           CLitVRKReader::GetUnpackedSize(path) >= LARGE_FILE;
}

std::size_t CountViews(const CLitViewportManager& viewports) {
    std::size_t count = 0;
    for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
        count += viewports.GetViews(kind).GetCount();
    return count;
}

/// The status bar tells what is going on until there is something to see.
void ClearStatusWithPicture(CLitPWFrameWnd& frame, const CLitVornic& core) {
    if (frame.GetVornic() != &core) return; // its own document says what happens
    const CLitViewport* const viewport = core.GetCurrentViewport();
    const bool isDue = viewport && !viewport->WasPainted() && frame.windowHandle() &&
                       frame.windowHandle()->isExposed() && frame.GetView() &&
                       frame.GetView()->isVisible();
    if (!isDue) return core.ShowStatus({});
    QTimer::singleShot(WAIT_TIME, &frame, [&] { ClearStatusWithPicture(frame, core); });
}

} // namespace

QString CLitPWFrameWnd::FindFile(const QString& name) {
    const QString file = CLitIO::FindPath(CLitURI(name).ToString());
    return file.isEmpty() ? name : QFileInfo(file).absoluteFilePath();
}

void CLitPWFrameWnd::OpenDocument(const QString& path) {
    if (CLitKKeyframer* const keyframer = m_core ? m_core->GetKeyframer() : nullptr;
        keyframer && keyframer->IsRunning()) {
        keyframer->Stop(true);
        keyframer->ArmAutoPlay();
    }
    // The present document goes: a picture of it that is still due would only keep the user
    // waiting.
    if (m_pView && !m_pView->GetPath().isEmpty() && !IsInUse()) KeepStill(true);
    m_path = path;
    m_bPathWaits = true;
    m_bFollowsLink = false;
    platform::callLater(this, [this] { OnDeferredOpen(); });
    OnPathChanged();
}

void CLitPWFrameWnd::FollowLink(const QString& path) {
    OpenDocument(path);
    m_bFollowsLink = true;
}

bool CLitPWFrameWnd::IsInUse() const { return m_bOpening || platform::WindowHold::isOn(*this); }

void CLitPWFrameWnd::KeepStill(bool on) {
    const LitRef<CLitVornic> core = on ? m_core : m_stillCore;
    CLitViewportManager* const viewports = core ? core->GetViewportManager() : nullptr;
    if (!viewports || on == (m_stillCore != nullptr)) return;
    if (on)
        viewports->PushRedrawLockAll(true);
    else
        viewports->PopRedrawLockAll();
    m_stillCore = on ? core : nullptr;
}

void CLitPWFrameWnd::ShowOpenPath() {
    // The next one may wait already.
    if (m_bPathWaits) return;
    m_path = m_pView ? m_pView->GetPath() : QString();
    OnPathChanged();
}

struct CLitPWFrameWnd::Former {
    LitRef<CLitVornic> m_core;
    // Before its core.
    std::unique_ptr<CLitOGLWnd> m_view;
};

bool CLitPWFrameWnd::HasDocument() const {
    if (!m_pView) return false;
    const CLitKAssyRoot* const root = m_core->GetSceneManager()->GetAssyRoot();
    return !m_pView->GetPath().isEmpty() || (root && root->HasChildren());
}

std::unique_ptr<CLitPWFrameWnd::Former> CLitPWFrameWnd::SetAsideDocument() {
    if (!IsDocumentKept() || !HasDocument()) return nullptr;
    KeepStill(true);
    m_pView->hide();
    m_pWorkspace->layout()->removeWidget(m_pView);
    return std::make_unique<Former>(m_core,
                                    std::unique_ptr<CLitOGLWnd>(std::exchange(m_pView, nullptr)));
}

void CLitPWFrameWnd::ReturnTo(Former& former) {
    delete std::exchange(m_pView, nullptr);
    TakeLeaveOfCore();
    ReleaseVornic();
    m_core = former.m_core;
    m_core->SetUIManager(this);
    SetCore(m_core.get());
    OnVornicReturned();
    AnnounceCore();
    m_pView = former.m_view.release();
    m_pWorkspace->layout()->addWidget(m_pView);
    m_pView->show();
    KeepStill(false);
    ShowOpenPath();
    UpdateAfterLoad();
}

// While the document is read nothing is painted: what is seen until then is painted before.
bool CLitPWFrameWnd::WaitsForWindow() {
    if (platform::GlContext::isDriverStarting()) return true;
    // What is there in a moment needn't wait.
    if (!IsLarge(m_path)) return false;
    if (!isVisible() || m_nWaits++ >= MAXIMUM_WAITS) return false;
    const QWindow* const window = windowHandle();
    return window && !window->isExposed();
}

void CLitPWFrameWnd::OnDeferredOpen() {
    if (!m_bPathWaits) return;
    const bool isInUse = IsInUse();
    if (isInUse || WaitsForWindow()) {
        QTimer::singleShot(isInUse ? BUSY_TIME : WAIT_TIME, this, &CLitPWFrameWnd::OnDeferredOpen);
        return;
    }
    CLitKKeyframer* const keyframer = m_core ? m_core->GetKeyframer() : nullptr;
    const bool isPlayed = keyframer && (keyframer->IsRunning() || keyframer->IsAutoPlayArmed());
    if (keyframer) keyframer->Finish();
    if (!IsDocumentKept() && !JoinsDocument(m_path) && HasUnsavedWork()) {
        KeepStill(false);
        OnWorkReplaced();
        if (!m_bPathWaits) return;
    }
    const QScopedValueRollback busy(m_bOpening, true);
    m_nWaits = 0;
    const QString path = m_path;
    m_bPathWaits = false;
    bool isRead = false;
    const auto end = qScopeGuard([this, &isRead] {
        // What was chosen for this file holds for no other one, whether it is opened or not.
        if (!m_bPathWaits) CLitProjectSet::Pending() = nullptr;
        OnOpeningEnded(isRead);
    });
    // Who stays goes on watching.
    auto playOn = qScopeGuard([this, &isRead, isPlayed] {
        if (isPlayed && !isRead) m_core->GetKeyframer()->ArmAutoPlay();
    });
    if (const std::optional<bool> joins = ReadIntoDocument(path)) {
        isRead = *joins;
        return;
    }
    if (IsDocumentKept()) {
        ShowOpenPath();
        KeepStill(false);
        CLitURI place;
        if (!path.isEmpty() && !m_core->GetIOManager()->FindModel(path, place)) return;
        if (!MayLeaveDocument()) return;
        if (!m_bPathWaits) m_path = path;
        OnPathChanged();
    }
    // The chapters of a handbook lead back to it, also when it was saved under another name. What
    // is opened otherwise has nothing to do with it.
    QStringList shown;
    if (m_bFollowsLink && m_pView) {
        const CLitIOManager& io = *m_core->GetIOManager();
        shown = QStringList(io.GetDocumentPath()) + io.m_shownBefore;
        shown.removeDuplicates();
    }
    const std::unique_ptr<Former> former = SetAsideDocument();
    if (!former) {
        m_stillCore = nullptr;
        playOn.dismiss();
    }
    // A link may lead to a file that was unpacked with the present document.
    const CLitIO::WorkFolder folder = CLitIO::FindWorkFolder(path);
    PrepareNewDocument();
    m_core->GetIOManager()->m_shownBefore = shown;
    m_core->GetIOManager()->KeepWorkFolder(path);
    statusBar()->clearMessage();
    m_bLoaded = false;
    if (path.isEmpty()) {
        // Without a scene the view would stay black.
        m_core->GetSceneManager()->UpdateScene({}, 0, 1);
        UpdateAfterLoad();
        isRead = true;
    } else if (former) {
        // Errors are told when there is a document to be seen again.
        const LitRef<CLitVornic> core = m_core;
        const LitRef<CLitErrorManager> usual = core->GetErrorManager();
        const auto errors = LitMake<CLitErrorManager>();
        core->SetErrorManager(errors);
        isRead = ReadDocument(path);
        core->SetErrorManager(usual);
        if (!isRead) ReturnTo(*former);
        for (const LitRef<CLitError>& error : errors->GetErrors())
            usual->OnError(core.get(), error.get());
    } else {
        isRead = ReadDocument(path);
    }
    m_stillCore = nullptr;
    if (IsDocumentRead()) ForgetSizesToldToOthers(*m_core, m_path);
    OnDocumentOpened();
}

void CLitPWFrameWnd::ForgetWaitingDocument() {
    if (!std::exchange(m_bPathWaits, false)) return;
    KeepStill(false);
    OnOpeningEnded(false);
}

bool CLitPWFrameWnd::JoinsDocument(const QString& path) const {
    const QString extension = CLitIO::GetExtension(path).toLower();
    return (extension == GetScenarioExtension() || extension == GetViewsExtension()) &&
           HasDocument();
}

std::optional<bool> CLitPWFrameWnd::ReadIntoDocument(const QString& path) {
    if (!JoinsDocument(path)) return {};
    const bool isScenario = CLitIO::GetExtension(path).toLower() == GetScenarioExtension();
    ShowOpenPath();
    KeepStill(false);

    CLitVornic& core = *m_core;
    CLitURI place, file;
    if (!core.GetIOManager()->FindModel(path, place)) return false;
    bool isRead = CLitIO::DownloadResource(place, file);
    if (isRead && isScenario) {
        CLitScenarioManager& scenarios = *core.GetScenarioManager();
        isRead = scenarios.CanLoadScenario(file.ToString());
        if (isRead && !LitScenarioReader(core, LitScenarioReader::DOCUMENT, {})
                           .SuitsDocument(file.ToString())) {
            LitReportFileError(&core, LIT_FILE_OF_OTHER_PARTS, {path});
            return false;
        }
        if (isRead && !MayReplaceAnimation()) return false;
        isRead = isRead && scenarios.LoadScenario(file.ToString());
        if (isRead) core.GetCommandManager()->SetModified();
    } else if (isRead) {
        CLitViewportManager& viewports = *core.GetViewportManager();
        const CLitView* last = nullptr;
        for (const LitRef<CLitView>& view : viewports.GetViews())
            last = view.get();
        const std::size_t count = CountViews(viewports);
        isRead = viewports.ImportViews(file.ToString(), last,
                                       core.GetObjGlobalServer()->IsResolutionForced(), false);
        // Pages may bring the same views each time.
        if (isRead && IsDocumentKept() && CountViews(viewports) == count)
            platform::tell(platform::text(TEXT_NO_VIEWS, {path}),
                           platform::PromptIcon::Information);
    }
    if (isRead) {
        core.GetIOManager()->GetFileOrigins().AddOpened(file.ToString());
        UpdateAfterLoad();
    } else {
        LitReportFileError(&core, LIT_FILE_UNREADABLE, {path});
    }
    return isRead;
}

bool CLitPWFrameWnd::ReadDocument(const QString& path) {
    CLitVornic& core = *m_core;
    const QString opening = platform::text(TEXT_OPENING, {LitGetDocumentName(path)});
    core.ShowStatus(opening);
    if (IsLarge(path) && windowHandle() && windowHandle()->isExposed()) repaint();
    // Of this window alone: the question for a password has the usual one.
    setCursor(Qt::WaitCursor);
    core.GetSceneManager()->ClearQueuedModels();
    // Reading takes a while, and its messages may stay open.
    const CLitOGLWnd::FileStates states = CLitOGLWnd::GetFileStates(path);
    // Scripts that hear of the document in a moment may print it at once, under its name.
    if (core.GetIOManager()->OpenModel(path) && m_pView) m_pView->SetPath(path, states);
    core.GetSceneManager()->UpdateScene({}, 0, 1);
    // The user knows why there is nothing; what has no path can't be saved over that file. A
    // template has no parts yet.
    const CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot();
    const bool isOpen =
        m_bLoaded && ((root && root->GetChildCount() > 0) || !core.GetIOManager()->IsIncomplete());
    if (!isOpen && !m_bPathWaits) m_path.clear();
    if (m_pView) m_pView->SetPath(isOpen ? path : QString(), states);
    OnPathChanged();
    UpdateAfterLoad();
    core.GetCommandManager()->SetOpened();
    // The first picture of a large document takes long, too, and nothing is painted meanwhile.
    if (IsLarge(path)) {
        core.ShowStatus(opening);
        statusBar()->repaint();
    }
    ClearStatusWithPicture(*this, core);
    unsetCursor();
    return m_bLoaded;
}

void CLitPWFrameWnd::OnDocumentSaved(const QString& path) {
    RememberToldSizes(*m_core, path);
    // Another document waits to be opened.
    if (m_bPathWaits) return;
    m_path = path;
    OnPathChanged();
}
