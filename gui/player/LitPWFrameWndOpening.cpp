#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/GlContext.h"
#include "platform/Texts.h"
#include "platform/Timers.h"
#include "platform/WindowHold.h"

#include <QFileInfo>
#include <QScopedValueRollback>
#include <QStatusBar>
#include <QTimer>
#include <QWindow>

// Opening a document: whoever asks goes on, and the frame reads it when it has the time.

namespace {

constexpr int TEXT_OPENING = 75100;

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

void CLitPWFrameWnd::OpenDocument(const QString& path) {
    if (CLitKKeyframer* const keyframer = m_core ? m_core->GetKeyframer() : nullptr)
        keyframer->Stop();
    // The present document goes: a picture of it that is still due would only keep the user
    // waiting.
    if (CLitViewportManager* const viewports = m_core ? m_core->GetViewportManager() : nullptr;
        viewports && m_pView && !m_pView->GetPath().isEmpty() && !IsInUse())
        viewports->PushRedrawLockAll(true);
    m_path = path;
    m_bPathWaits = true;
    platform::callLater(this, [this] { OnDeferredOpen(); });
    OnPathChanged();
}

bool CLitPWFrameWnd::IsInUse() const {
    return m_bOpening || m_nPlaybacks > 0 || platform::WindowHold::isOn(*this);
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
    const QScopedValueRollback busy(m_bOpening, true);
    m_nWaits = 0;
    const QString path = m_path;
    m_bPathWaits = false;
    PrepareNewDocument();
    statusBar()->clearMessage();
    if (path.isEmpty()) {
        // Without a scene the view would stay black.
        m_core->GetSceneManager()->UpdateScene({}, 0, 1);
        UpdateAfterLoad();
    } else {
        ReadDocument(path);
    }
    OnDocumentOpened();
}

void CLitPWFrameWnd::ReadDocument(const QString& path) {
    CLitVornic& core = *m_core;
    const QString opening = platform::text(TEXT_OPENING, {CLitIO::GetFileName(path)});
    core.ShowStatus(opening);
    if (IsLarge(path) && windowHandle() && windowHandle()->isExposed()) repaint();
    // Of this window alone: the question for a password has the usual one.
    setCursor(Qt::WaitCursor);
    core.GetSceneManager()->ClearQueuedModels();
    core.GetIOManager()->OpenModel(path);
    core.GetSceneManager()->UpdateScene({}, 0, 1);
    // The user knows why there is nothing; what has no path can't be saved over that file.
    const CLitKAssyRoot* const root = core.GetSceneManager()->GetAssyRoot();
    const bool isOpen = root && root->GetChildCount() > 0;
    if (!isOpen && !m_bPathWaits) m_path.clear();
    if (m_pView) m_pView->SetPath(isOpen ? path : QString());
    OnPathChanged();
    UpdateAfterLoad();
    // The first picture of a large document takes long, too, and nothing is painted meanwhile.
    if (IsLarge(path)) {
        core.ShowStatus(opening);
        statusBar()->repaint();
    }
    ClearStatusWithPicture(*this, core);
    unsetCursor();
}

void CLitPWFrameWnd::OnDocumentRenamed(const QString& path) {
    // Another document waits to be opened.
    if (m_bPathWaits) return;
    m_path = path;
    OnPathChanged();
}
