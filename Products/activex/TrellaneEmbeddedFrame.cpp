/*
 * Links the player's frame to the control that owns the settings and the document, passing events
 * one way and asking for bars and cores the other. A core comes from MakeVornic, is handed to the
 * control in OnVornicReady, and is taken from it again in ReleaseVornic. Either side may go first,
 * so each use of m_pControl is preceded by a test for null.
 */
#include "Products/activex/TrellaneEmbeddedFrame.h"

#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewport.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/activex/LitEmbeddedSceneManager.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"

#include <QCloseEvent>
#include <QMouseEvent>
#include <QPointer>
#include <QWindow>

CtrellaneEmbeddedFrame::~CtrellaneEmbeddedFrame() {
    // The control hears of this only while the two are linked; after ReleaseControl the frame goes
    // silently.
    if (m_pControl) m_pControl->OnFrameDestroyed();
}

void CtrellaneEmbeddedFrame::Create() {
    CLitPWEmbedFrameWnd::Create();
    // The container paints what it likes below.
    setAutoFillBackground(true);
    AddCommand(COMMAND_ABOUT, [this] {
        if (m_pControl) m_pControl->AboutBox();
    });
}

void CtrellaneEmbeddedFrame::OnDocumentSaved(const QString& path) {
    CLitPWEmbedFrameWnd::OnDocumentSaved(path);
    if (m_pControl) m_pControl->OnDocumentSaved(path);
}

std::optional<bool> CtrellaneEmbeddedFrame::SaveInHost() {
    // Without a control the answer is no value, the same as for a document that doesn't lie in the
    // page.
    return m_pControl ? m_pControl->SaveShownInPage() : std::nullopt;
}

void CtrellaneEmbeddedFrame::OpenDocumentNow(const QString& path) {
    OpenDocument(path);
    // Runs the opening that OpenDocument has left waiting, so that it happens within this call.
    OnDeferredOpen();
}

void CtrellaneEmbeddedFrame::FollowLinkNow(const QString& path, bool byUser) {
    FollowLink(path, byUser);
    OnDeferredOpen();
}

void CtrellaneEmbeddedFrame::ResetBarFlags() {
    CLitPWEmbedFrameWnd::ResetBarFlags();
    if (!m_pControl) return;
    // The base class sets its own flags first, and the control's settings then override them.
    for (const auto& [command, shown] : m_pControl->GetBars())
        WantBar(command, shown);
}

void CtrellaneEmbeddedFrame::OnBarShown(int command, bool visible) {
    // What is opened in full screen goes with it.
    if (m_pControl && !IsFullScreenMode()) m_pControl->OnBarShown(command, visible);
}

LitRef<CLitVornic> CtrellaneEmbeddedFrame::MakeVornic() {
    // A core that the control already holds without a window is taken over before a new one is
    // made. The hook below is set only if its scene manager is the embedded kind that
    // CreateSceneManager makes.
    LitRef<CLitVornic> core = m_pControl ? m_pControl->TakeUnseenCore() : nullptr;
    if (!core) core = CLitPWEmbedFrameWnd::MakeVornic();
    // Whoever saves or prints the document may keep it longer than the frame lives.
    if (auto* const scene = dynamic_cast<CLitEmbeddedSceneManager*>(core->GetSceneManager()))
        scene->SetFrame(*this, [frame = QPointer(this)] {
            if (frame && frame->m_pControl) frame->m_pControl->OnSceneUpdated();
        });
    return core;
}

void CtrellaneEmbeddedFrame::ReleaseVornic() {
    // The control lets go of the core before the base class releases it.
    if (m_pControl) m_pControl->ReleaseCore();
    CLitPWEmbedFrameWnd::ReleaseVornic();
}

void CtrellaneEmbeddedFrame::OnVornicReady() {
    if (m_pControl) m_pControl->TakeCore(*GetVornic());
}

void CtrellaneEmbeddedFrame::OnVornicReturned() {
    if (m_pControl) m_pControl->ReturnToCore(*GetVornic());
}

LitRef<CLitSceneManager> CtrellaneEmbeddedFrame::CreateSceneManager() {
    return LitMake<CLitEmbeddedSceneManager>();
}

void CtrellaneEmbeddedFrame::OnDocumentOpened() {
    CLitPWEmbedFrameWnd::OnDocumentOpened();
    if (m_pControl) m_pControl->OnDocumentOpened(IsDocumentRead());
}

void CtrellaneEmbeddedFrame::OnOpeningEnded(bool isRead) {
    // Only failure is passed on here; OnDocumentOpened reports the other outcome.
    if (!isRead && m_pControl) m_pControl->OnOpeningFailed();
}

void CtrellaneEmbeddedFrame::closeEvent(QCloseEvent* event) { event->setAccepted(MayClose()); }

bool CtrellaneEmbeddedFrame::eventFilter(QObject* object, QEvent* event) {
    // A click on the scene gives the control the keyboard first.
    if (m_pControl && event->type() == QEvent::MouseButtonRelease && GetView() &&
        object == GetView()->GetViewport()->GetWindow() &&
        static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
        m_pControl->ActivateUi();
    // The click goes on to the base class as well, so activating the control doesn't swallow it.
    return CLitPWEmbedFrameWnd::eventFilter(object, event);
}
