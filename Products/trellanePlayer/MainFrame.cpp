#include "Products/trellanePlayer/MainFrame.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/measurements/base/LitChangedParts.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/storage/io/LitDownloads.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/vectorize/LitVectorImageManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/values/LitLink.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/player/LitTypingPause.h"
#include "platform/Profile.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "Products/trellanePlayer/ChildView.h"

#include <QApplication>
#include <QCursor>
#include <QDropEvent>
#include <QMenuBar>
#include <QSessionManager>

#include <functional>
#include <utility>

namespace {

constexpr int MAIN_MENU = 128;
constexpr int ACCELERATORS = 128;

constexpr int TEXT_PICTURE_NOT_SUPPORTED = 10543;
constexpr int TEXT_REPLACE_ANIMATION = 75113;

bool IsPicture(const QString& path) {
    return CLitIO::IsImageFileExtension(path) || CLitVectorImageManager::IsVectorImageFile(path);
}

/// Empty for none. One that was saved as several files is opened by the file that leads to the
/// others. Without any, views or an animation for the open one, which may have their pictures with
/// them.
QString FindDocument(const QStringList& paths) {
    for (const QString& extension :
         {GetProjectExtension(), GetDocumentXmlExtension(), GetPackageExtension(),
          QStringLiteral("xml"), GetGeometryExtension(), GetShortGeometryExtension(),
          GetViewsExtension(), GetScenarioExtension()})
        for (const QString& path : paths)
            if (CLitIO::GetExtension(path).toLower() == extension) return path;
    return {};
}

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
    // The user logs off or shuts the computer down. This is the only time that the desktop waits
    // for an answer.
    connect(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager& session) {
        if (!HasUnsavedWork()) return;
        if (!session.allowsInteraction())
            KeepUnsavedWork();
        else if (!OfferToSave())
            session.cancel();
    });
}

void CMainFrame::CreateVornic() {
    CLitPWFrameWnd::CreateVornic();
    if (CLitLinkManager* const links = GetVornic()->GetLinkManager())
        links->CLitDispatcher<CLitIObsLinkManager>::AddObserver(this);
}

void CMainFrame::OnLinkActivated(CLitObject*, const CLitLink& link) {
    if (!link.m_bAutoLink) return;
    const QString path = CLitLinkManager::GetDocument(link);
    if (path.isEmpty()) return;
    // The same person reads on.
    m_newRecentFile = path;
    FollowLink(path);
}

CLitOGLWnd* CMainFrame::CreateView() {
    auto* const view = new CChildView(this);
    view->SetDropHandler([this](const QStringList& paths) { OnFilesDropped(paths); });
    return view;
}

void CMainFrame::OpenDocument(const QString& path, bool addToRecentList) {
    m_newRecentFile = addToRecentList ? path : QString();
    // Somebody else may have come.
    if (path != GetDocumentPath()) m_toldSizes.clear();
    CLitPWFrameWnd::OpenDocument(path);
}

void CMainFrame::OnDocumentOpened() {
    const QString recent = std::exchange(m_newRecentFile, {});
    if (!GetView()) return;
    // What was unpacked for another document goes with that one.
    if (!recent.isEmpty() && GetView()->GetPath() == recent && !CLitIO::FindWorkFolder(recent) &&
        m_addRecent)
        m_addRecent(recent);
    GetView()->TakeFocus();
    if (!IsDocumentRead()) return;
    if (!GetVornic()->GetIOManager()->GetDownloadedPath().isEmpty()) LitDeleteOldDownloads();
    TellOfChanges();
}

void CMainFrame::TellOfChanges() {
    // Whoever reads a wrong number is told. What stands where a part was may be meant to: that is
    // told once.
    const platform::RegistryKey lostParts =
        platform::applicationProfile().subkey(QStringLiteral("Lost Parts"));
    // Earlier versions kept the passwords of addresses.
    for (const QString& name : lostParts.valueNames())
        if (HidePasswords(name) != name) lostParts.removeValue(name);
    const QString path = HidePasswords(GetDocumentPath());
    const QStringList lost =
        lostParts.text(path).value_or(QString()).split(u'\n', Qt::SkipEmptyParts);
    const LitChangedParts present = TellOfChangedParts(*GetVornic(), {m_toldSizes[path], lost});
    m_toldSizes[path] = present.m_formerSizes;
    if (present.m_lost.isEmpty() && !lost.isEmpty())
        lostParts.removeValue(path);
    else if (present.m_lost != lost)
        lostParts.setValue(path, present.m_lost.join(u'\n'));
}

QString CMainFrame::KeepUnsavedWork() {
    if (IsOpening() || !HasUnsavedWork()) return {};
    const QString file = GetView()->KeepUnsavedWork();
    // Whoever starts the program again finds it there.
    if (!file.isEmpty() && m_addRecent) m_addRecent(file);
    return file;
}

bool CMainFrame::MayReplaceAnimation() {
    const LitTypingPause typing(*GetView());
    // Also when it is saved: the next save would write the other one.
    const CLitKeyframer& keyframer = *GetVornic()->GetKeyframer();
    const bool hasAnimation =
        !keyframer.GetAnimatedObjects().empty() || !keyframer.GetMarkers().empty();
    if (!hasAnimation && !GetVornic()->GetCommandManager()->IsModified()) return true;
    const QString name = LitGetDocumentName(GetView()->GetPath());
    return platform::ask({.text = platform::text(TEXT_REPLACE_ANIMATION, {name}),
                          .buttons = platform::PromptButtons::YesNo,
                          .onReturn = platform::PromptAnswer::No,
                          .owner = this}) == platform::PromptAnswer::Yes &&
           GetView()->TakeIntoView(false);
}

void CMainFrame::OnDocumentSaved(const QString& path) {
    if (m_addRecent) m_addRecent(path);
    CLitPWFrameWnd::OnDocumentSaved(path);
}

void CMainFrame::SetFrameTitle(const QString& title) {
    m_title = title;
    UpdateTitle();
}

void CMainFrame::UpdateTitle() {
    const QString& path = GetDocumentPath();
    setWindowTitle(path.isEmpty()
                       ? m_title
                       : QStringLiteral("%1 - %2").arg(m_title, LitGetDocumentName(path)));
}

bool CMainFrame::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::Quit || !event->spontaneous())
        return CLitPWFrameWnd::eventFilter(object, event);
    // The desktop logs the user off, who has been asked before; closing the window would ask
    // again.
    QApplication::exit();
    return true;
}

void CMainFrame::dragEnterEvent(QDragEnterEvent* event) {
    if (!GetDraggedFiles(event->mimeData()).isEmpty()) event->acceptProposedAction();
}

void CMainFrame::dropEvent(QDropEvent* event) {
    const QStringList paths = GetDraggedFiles(event->mimeData());
    if (paths.isEmpty()) return;
    event->acceptProposedAction();
    OnFilesDropped(paths);
}

void CMainFrame::OnFilesDropped(const QStringList& paths) {
    activateWindow();
    // A document takes the place of the open one, and only one can.
    const QString document = FindDocument(paths);
    if (!document.isEmpty()) return OpenDocument(document, true);
    QStringList pictures = paths;
    pictures.removeIf(std::not_fn(IsPicture));
    if (HasDocument() && !pictures.isEmpty()) return InsertPictures(pictures);
    OpenDocument(paths.first(), true);
}

void CMainFrame::InsertPictures(const QStringList& paths) {
    {
        // What was typed is a step of its own.
        const LitTypingPause typing(*GetView());
    }
    GetView()->TakeFocus();
    if (!(GetRights() & LIT_RIGHT_ANNOTATIONS)) return;
    const QPoint pixel = GetView()->ScreenToPixel(QCursor::pos());
    QStringList failed = DropFiles(*GetView()->GetViewport(), pixel, paths);
    // What is wrong with an image has been said when it was read.
    failed.removeIf([](const QString& path) {
        return CLitVectorImageManager::IsVectorImageFile(path) ||
               CLitIO::IsImageFileExtension(path);
    });
    if (!failed.isEmpty()) platform::tell(platform::text(TEXT_PICTURE_NOT_SUPPORTED));
}
