#include "Products/trellanePlayer/MainFrame.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/values/LitLink.h"
#include "gui/controls/frame/LitMenu.h"
#include "platform/GlContext.h"
#include "platform/Texts.h"
#include "platform/Timers.h"
#include "Products/trellanePlayer/ChildView.h"

#include <QDropEvent>
#include <QFileInfo>
#include <QMenuBar>
#include <QScopedValueRollback>
#include <QStatusBar>
#include <QTimer>
#include <QWindow>

namespace {

constexpr int MAIN_MENU = 128;
constexpr int ACCELERATORS = 128;
constexpr int TEXT_OPENING = 75100;

/// In bytes; takes long enough to be noticed.
constexpr qint64 LARGE_FILE = 4'000'000;

/// For a window that is about to appear: milliseconds, and how often.
constexpr int WAIT_TIME = 1;
constexpr int MAXIMUM_WAITS = 500;

bool IsLarge(const QString& path) { return QFileInfo(path).size() >= LARGE_FILE; }

} // namespace

CMainFrame::CMainFrame() {
    CLitIO::SetFormatFlags(0);
    setAcceptDrops(true);
    // Until it is maximised.
    resize(1280, 800);
}

void CMainFrame::Create() {
    CLitPWFrameWnd::Create();
    CreateVornic();
    LoadMenuBar(*menuBar(), MAIN_MENU, GetCommands());
    GetCommands().LoadAccelerators(ACCELERATORS);
    UpdateBarsFromDocument();
}

void CMainFrame::CreateVornic() {
    CLitPWFrameWnd::CreateVornic();
    if (CLitLinkManager* const links = GetVornic()->GetLinkManager())
        links->CLitDispatcher<CLitIObsLinkManager>::AddObserver(this);
}

void CMainFrame::OnLinkActivated(CLitObject*, const CLitLink& link) {
    if (!link.m_bAutoLink) return;
    QString path = link.m_strValue;
    CLitIO::KeepAfter(QStringLiteral("file://"), path);
    if (CLitIO::IsDocumentFile(path)) OpenDocument(path, true);
}

CLitOGLWnd* CMainFrame::CreateView() {
    auto* const view = new CChildView(this);
    view->SetDropHandler([this](const QString& path) { OnFileDropped(path); });
    return view;
}

void CMainFrame::OpenDocument(const QString& path, bool addToRecentList) {
    if (CLitKKeyframer* const keyframer = GetVornic() ? GetVornic()->GetKeyframer() : nullptr)
        keyframer->Stop();
    // The present document goes: a picture of it that is still due would only keep the user
    // waiting.
    if (CLitViewportManager* const viewports =
            GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
        viewports && GetView() && !GetView()->GetPath().isEmpty())
        viewports->PushRedrawLockAll(1);
    m_path = path;
    m_bPathWaits = true;
    platform::callLater(this, [this] { OnDeferredOpen(); });
    if (addToRecentList && m_addRecent) m_addRecent(path);
    UpdateTitle();
}

// While the document is read nothing is painted: what is seen until then is painted before.
bool CMainFrame::WaitsForWindow() {
    if (platform::GlContext::isDriverStarting()) return true;
    // What is there in a moment needn't wait.
    if (!IsLarge(m_path)) return false;
    if (!isVisible() || m_nWaits++ >= MAXIMUM_WAITS) return false;
    const QWindow* const window = windowHandle();
    return window && !window->isExposed();
}

void CMainFrame::OnDeferredOpen() {
    if (!m_bPathWaits) return;
    // Questions and playbacks let events through: what they work on stays until they are over.
    if (m_bOpening || IsInPlayback() || WaitsForWindow()) {
        QTimer::singleShot(WAIT_TIME, this, &CMainFrame::OnDeferredOpen);
        return;
    }
    const QScopedValueRollback busy(m_bOpening, true);
    m_nWaits = 0;
    const QString path = m_path;
    m_bPathWaits = false;
    PrepareNewDocument();
    statusBar()->clearMessage();
    const QString opening = platform::text(TEXT_OPENING, {CLitIO::GetFileName(path)});
    GetVornic()->ShowStatus(opening);
    if (IsLarge(path) && windowHandle() && windowHandle()->isExposed()) repaint();
    // Of this window alone: the question for a password has the usual one.
    setCursor(Qt::WaitCursor);
    CLitVornic& core = *GetVornic();
    core.GetSceneManager()->ClearQueuedModels();
    core.GetIOManager()->OpenModel(path);
    core.GetSceneManager()->UpdateScene({}, 0, 1);
    // The user knows why there is nothing; what has no path can't be saved over that file.
    const CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot();
    const bool isOpen = root && root->GetChildCount() > 0;
    if (!isOpen && !m_bPathWaits) m_path.clear();
    if (GetView()) GetView()->SetPath(isOpen ? path : QString());
    UpdateTitle();
    UpdateAfterLoad();
    // The first picture of a large document takes long, too, and nothing is painted meanwhile.
    if (IsLarge(path)) {
        core.ShowStatus(opening);
        statusBar()->repaint();
    }
    core.ShowStatus({});
    unsetCursor();
    if (GetView()) GetView()->TakeFocus();
}

void CMainFrame::OnDocumentRenamed(const QString& path) {
    if (m_addRecent) m_addRecent(path);
    // Another document waits to be opened, and has the title already.
    if (m_bPathWaits) return;
    m_path = path;
    UpdateTitle();
}

void CMainFrame::SetFrameTitle(const QString& title) {
    m_title = title;
    UpdateTitle();
}

void CMainFrame::UpdateTitle() {
    setWindowTitle(m_path.isEmpty()
                       ? m_title
                       : QStringLiteral("%1 - %2").arg(m_title, CLitIO::GetFileName(m_path)));
}

void CMainFrame::dragEnterEvent(QDragEnterEvent* event) {
    if (!GetDraggedFile(event->mimeData()).isEmpty()) event->acceptProposedAction();
}

void CMainFrame::dropEvent(QDropEvent* event) {
    const QString path = GetDraggedFile(event->mimeData());
    if (path.isEmpty()) return;
    event->acceptProposedAction();
    OnFileDropped(path);
}

void CMainFrame::OnFileDropped(const QString& path) {
    activateWindow();
    OpenDocument(path, true);
}
