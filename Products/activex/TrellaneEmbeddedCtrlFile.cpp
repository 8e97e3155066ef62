#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropIDServer.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"
#include "Products/activex/TrellaneEmbeddedFrame.h"

#include <QApplication>
#include <QDir>
#include <QPalette>
#include <QScreen>

#include <utility>

// From a file name to the document that the control shows.

namespace {

constexpr int PENDING_FILE_DELAY = 1000; // ms
/// X servers call a pixel of 32 bits without transparency 24 bits deep.
constexpr int FULL_DEPTH = 24;

constexpr int TEXT_LOW_DEPTH = 84000;
constexpr int TEXT_DOWNLOADING = 84001;
constexpr int TEXT_DOWNLOADED_PART = 84002;
constexpr int TEXT_NOT_DOWNLOADED = 84003;

/// "512 Kb", "3.00 Mb"
QString FormatSize(std::uint64_t bytes) {
    const std::uint64_t kilobytes = bytes / 1024;
    if (kilobytes < 1024) return QStringLiteral("%1 Kb").arg(kilobytes);
    return QStringLiteral("%1 Mb").arg(double(kilobytes) / 1024, 0, 'f', 2);
}

} // namespace

void CtrellaneEmbeddedCtrl::TakeFileName(const QString& name) {
    m_document = {name, ResolveSource(name), {}};
    m_document.m_bHasCore = false;
    m_linkOrigin.reset();
    m_fileNamePath.Reset();
    m_merges.clear();
    m_bMergeDownload = false;
    m_pendingFile.reset();
    m_timers.stop(LIT_TIMER_LOAD);
}

void CtrellaneEmbeddedCtrl::LeaveDocumentFor(const QString& name) {
    Stop();
    // What was given last is for the next one.
    m_core->GetIOManager()->ReturnPassword();
    // What lies in the page may not have been shown yet.
    if (GetShown().m_packed || (m_frame && !m_unseenCore && !IsDocumentMissing()))
        m_former = {GetShown(), m_home};
    MakeUnseenCore();
    TakeFileName(name);
}

void CtrellaneEmbeddedCtrl::SetFileName(const QString& name) {
    const QString extension = CLitIO::GetExtension(name).toLower();
    const bool joins = extension == GetViewsExtension() || extension == GetScenarioExtension();
    if (joins && (m_document.m_packed || !m_document.m_file.isEmpty() || HasParts())) {
        // Into the document that is open or on its way, which stays that of the page.
        m_merges << ResolveSource(name);
        m_timers.start(LIT_TIMER_MERGE, 0);
        return;
    }
    const LitRef<CLitVornic> former = m_core;
    const bool wasPlaying = former->GetKeyframer()->HasPlayback();
    LeaveDocumentFor(name);
    m_home.reset();
    SetModified(true);
    // This call is the only thing that goes on.
    const bool isAlone = m_nHolds <= 1 && !wasPlaying && !(m_frame && m_frame->IsInUse());
    // A user who has something to save is asked when the call is over.
    const bool isDue =
        !GetWindow() || ((name.isEmpty() || !m_drawingName.isEmpty()) && !m_frame->HasUserWork());
    if (isAlone && isDue)
        LoadFileName();
    else
        m_timers.start(LIT_TIMER_LOAD, 0);
    // The page hears no more of the former document.
    if (wasPlaying) NotifyPlayEnd(former->GetKeyframer()->GetTime());
}

void CtrellaneEmbeddedCtrl::SetDrawingName(const QString& name) {
    m_drawingName = name;
    SetFileName(name);
}

void CtrellaneEmbeddedCtrl::OpenDocument(const QString& path) {
    // A link that leads nowhere leaves what is shown.
    const QString place = ResolveSource(path);
    if (CLitURI(place).GetKind() != LIT_URI_URL && !CLitIO::PathExists(place))
        return LitReportFileError(m_core.get(), LIT_FILE_MISSING, {place});
    const Document origin = m_linkOrigin.value_or(m_document);
    Stop();
    TakeFileName(path);
    m_linkOrigin = origin;
    m_bLinkIsOfScript = m_nHolds > 0;
    m_timers.start(LIT_TIMER_LOAD, 0);
}

bool CtrellaneEmbeddedCtrl::IsFollowingLink() const {
    return m_bTellsLink || (m_linkOrigin && !m_document.m_bHasCore);
}

void CtrellaneEmbeddedCtrl::ReturnFromLink() {
    if (m_linkOrigin) m_document = *std::exchange(m_linkOrigin, {});
}

QString CtrellaneEmbeddedCtrl::ResolveName(const QString& name) const {
    if (name.startsWith(u"file://", Qt::CaseInsensitive)) return CLitURI(name).ToString();
    const QUrl base = m_pSite ? m_pSite->baseAddress() : QUrl();
    if (name.isEmpty() || name.contains(u':') || base.isEmpty()) return name;
    // On a page from a server such a name means the server, but for what the script has saved here.
    if (name.startsWith(u'/') && (base.isLocalFile() || CLitIO::PathExists(name))) return name;
    const QString path = QString(name).replace(u'\\', u'/');
    // A file's name may hold what has a meaning in an address.
    if (base.isLocalFile())
        return QDir::cleanPath(QFileInfo(base.toLocalFile()).path() + u'/' + path);
    return base.resolved(QUrl(path)).toString();
}

bool CtrellaneEmbeddedCtrl::IsDownloaded(const QString& place) {
    return place.contains(u"http://") || place.startsWith(u"https://");
}

void CtrellaneEmbeddedCtrl::LoadFileName() {
    m_timers.stop(LIT_TIMER_PENDING_FILE);
    const QString place = ResolveSource(m_document.m_name);
    if (IsDownloaded(place)) {
        m_fileNamePath.Open(place);
        ShowDownloadProgress(0, 0);
    } else {
        OpenLocalFile(place);
    }
}

void CtrellaneEmbeddedCtrl::OpenLocalFile(const QString& path) {
    m_document.m_bDownloaded = false;
    if (MayOpen()) return LoadDocumentFile(path);
    // The first window shows what scripts have built.
    if (m_frame || !path.isEmpty()) m_pendingFile = path;
}

void CtrellaneEmbeddedCtrl::LoadDocumentFile(const QString& name) {
    if (IsLowColorDepth() && m_bStopIfLessThan32Bits) return ReturnToShownCore();
    const QString path = CLitPWFrameWnd::FindFile(name);
    m_document.m_file = path;
    m_document.m_workFolder = CLitIO::FindWorkFolder(path);
    m_progress.reset();
    // Whatever there is to ask or to tell waits for the next window.
    std::optional<platform::Unattended> unseen;
    if (!GetWindow()) unseen.emplace(&LogUnasked);
    // The page has nothing else of what lies in it, unless a script has built another one.
    if (m_former && (!m_former->GetHome().m_packed || (m_unseenCore && HasParts())))
        m_former.reset();
    if (m_linkOrigin || m_former)
        m_frame->FollowLinkNow(path, m_linkOrigin && !m_bLinkIsOfScript);
    else
        m_frame->OpenDocumentNow(path);
}

void CtrellaneEmbeddedCtrl::OnOpeningFailed() {
    ReturnFromLink();
    if (!m_former || IsFileAwaited()) return;
    if (GetWindow() && m_nHolds == 0) {
        ReturnToShownCore();
        return SetReadyState(LIT_COMPLETE);
    }
    // The user is asked for a password, or told what is wrong, when the script's call is over, or
    // in the next window. Until then the document is on its way.
    if (!m_unseenCore) MakeUnseenCore();
    m_document.m_bHasCore = false;
    m_pendingFile = m_document.m_file;
    if (GetWindow()) m_timers.start(LIT_TIMER_PENDING_FILE, 0);
}

void CtrellaneEmbeddedCtrl::OnDocumentOpened(bool isRead) {
    // A script has already named the next one, or the former one is back.
    if (m_unseenCore || (m_former && !isRead)) return;
    m_former.reset();
    if (isRead) {
        m_bAutoPlayDue = true;
        StartAutoPlay();
    } else {
        // A script may have built something meanwhile.
        m_core->GetSceneManager()->ShowFirstParts();
        // The user is asked for a password, or told what is wrong, when the script's call is over.
        if (GetWindow() && m_nHolds > 0 && IsDocumentMissing())
            m_timers.start(LIT_TIMER_PENDING_FILE, 0);
    }
    if (!m_home) m_home = m_linkOrigin;
    m_linkOrigin.reset();
    // A link may lead back.
    if (m_home && m_home->m_file == m_document.m_file) m_document = *std::exchange(m_home, {});
    CLitViewport* const viewport = GetCurrentViewport();
    if (viewport && CLitIO::GetExtension(m_document.m_file).toLower() == GetGeometryExtension())
        CLitUICommands(viewport, m_core.get()).ZoomFitAll();
    // One that was downloaded has told so before.
    if (!m_document.m_file.isEmpty()) SetReadyState(LIT_COMPLETE);
}

void CtrellaneEmbeddedCtrl::OnDocumentSaved(const QString& path) {
    m_frame->GetVornic()->GetIOManager()->KeepPassword();
    // The user may save before the next one is there, also where there was none before it.
    Document& saved = m_former && !m_document.m_bHasCore ? m_former->m_document : GetShown();
    if (!saved.m_bHasCore) return;
    if (path == saved.m_file) {
        // What the page holds is now out of date.
        if (m_bZelvic3DPack && !m_home) SetModified(true);
        return;
    }
    // Beside the page, or below it, the document goes where the page goes.
    const QUrl page = m_pSite ? m_pSite->baseAddress() : QUrl();
    const QString way = QFileInfo(page.toLocalFile()).dir().relativeFilePath(path);
    const bool isBelow = page.isLocalFile() && !way.startsWith(u"..") && ResolveName(way) == path;
    saved = {isBelow ? way : path, path, CLitIO::FindWorkFolder(path)};
    if (!m_home) SetModified(true);
}

bool CtrellaneEmbeddedCtrl::MayOpen() const {
    return m_frame && (GetWindow() || !m_frame->HasUserWork());
}

void CtrellaneEmbeddedCtrl::ArmDeferredOpen() {
    if (m_pendingFile ? MayOpen() : GetWindow() && IsDocumentMissing())
        m_timers.start(LIT_TIMER_PENDING_FILE, PENDING_FILE_DELAY);
    if (!m_merges.isEmpty()) m_timers.start(LIT_TIMER_MERGE, PENDING_FILE_DELAY);
}

void CtrellaneEmbeddedCtrl::OpenPendingFile() {
    if (!IsFileAwaited() && IsDocumentMissing()) m_pendingFile = m_document.m_file;
    if (!m_pendingFile) return;
    const QString path = *std::exchange(m_pendingFile, {});
    const CLitIO::WorkFolder folder = std::exchange(m_pendingFolder, nullptr);
    LoadDocumentFile(path);
}

void CtrellaneEmbeddedCtrl::StartAutoPlay() {
    if (!m_bAutoPlay || !m_bAutoPlayDue || !GetWindow() || !HasParts()) return;
    // Also not before what is still to come.
    if (IsBusy() || IsFileAwaited() || !m_merges.isEmpty()) {
        m_timers.start(LIT_TIMER_PLAY, s_nBusyPeriod);
        return;
    }
    m_bAutoPlayDue = false;
    const CLitKKeyframer* const keyframer = m_core->GetKeyframer();
    const CLitIOManager* const io = m_core->GetIOManager();
    constexpr std::int32_t viewMode = 1;
    if (keyframer && !keyframer->IsRunning() && io && io->GetLaunchAction() != viewMode)
        StartPlay();
}

// Downloads

bool CtrellaneEmbeddedCtrl::DownloadAndMerge(const QString& name) {
    m_merges << ResolveSource(name);
    MergeNext();
    return true;
}

bool CtrellaneEmbeddedCtrl::IsFileAwaited() const {
    return (m_frame && m_frame->IsDocumentAwaited()) || m_timers.isRunning(LIT_TIMER_LOAD) ||
           m_timers.isRunning(LIT_TIMER_PENDING_FILE) || m_pendingFile ||
           m_fileNamePath.IsDownloading() || (m_core && m_core->GetSceneManager()->IsUpdating());
}

void CtrellaneEmbeddedCtrl::MergeNext() {
    while (!m_merges.isEmpty() && m_frame && !IsFileAwaited()) {
        m_bMergeDownload = IsDownloaded(m_merges.first());
        if (m_bMergeDownload)
            m_fileNamePath.Open(m_merges.first());
        else
            MergeNow(m_merges.takeFirst());
    }
    if (!m_merges.isEmpty() && MayOpen()) m_timers.start(LIT_TIMER_MERGE, s_nBusyPeriod);
}

void CtrellaneEmbeddedCtrl::MergeNow(const QString& path) {
    // What is told last says what is missing in the end.
    QString failure;
    {
        const platform::Unattended script([&](const QString& text) {
            LogUnasked(text);
            failure = text;
        });
        const std::optional<bool> joins = m_frame->ReadIntoDocument(path);
        if (!joins) {
            MergeFile(path);
        } else if (*joins) {
            // Scripts wait for it as for parts.
            OnUpdateBegin(nullptr);
            OnUpdateEnd(nullptr, {});
            SetModified(true);
        }
    }
    if (!failure.isEmpty()) ReportError(std::int32_t(platform::Status::Failed), failure, 0);
    StartAutoPlay();
}

void CtrellaneEmbeddedCtrl::OnDownloadBegin() { m_pendingFile.reset(); }

void CtrellaneEmbeddedCtrl::OnDownloadComplete(const QString& path) {
    SetReadyState(LIT_COMPLETE);
    if (std::exchange(m_bMergeDownload, false)) {
        m_progress.reset();
        m_merges.first() = path;
        m_mergeFolder = CLitIO::FindWorkFolder(path);
        m_timers.start(LIT_TIMER_MERGE, 0);
        return;
    }
    m_document.m_file = path;
    m_document.m_bDownloaded = true;
    m_pendingFile = path;
    m_pendingFolder = CLitIO::FindWorkFolder(path);
    ArmDeferredOpen();
}

void CtrellaneEmbeddedCtrl::OnDownloadFailed(const QString& reason) {
    const QString name = m_bMergeDownload ? m_merges.takeFirst() : m_document.m_name;
    if (m_linkOrigin) {
        ReturnFromLink();
    } else if (!m_bMergeDownload) {
        m_document.m_file.clear();
        m_document.m_bHasCore = true;
        // What scripts have built in its place is shown. Otherwise the document before it stays.
        if (!HasParts())
            ReturnToShownCore();
        else if (m_frame)
            m_pendingFile.emplace();
        ArmDeferredOpen();
    }
    m_bMergeDownload = false;
    SetReadyState(LIT_COMPLETE);
    m_progress.reset();
    Redraw();
    ReportError(std::int32_t(platform::Status::Failed),
                reason.isEmpty() ? platform::text(TEXT_NOT_DOWNLOADED, {name}) : reason, 0);
}

void CtrellaneEmbeddedCtrl::ShowDownloadProgress(std::uint64_t bytes, std::uint64_t total) {
    CLitViewport* const viewport = GetWindow() ? GetShownViewport() : nullptr;
    if (!viewport) return;
    QString message = platform::text(TEXT_DOWNLOADING);
    if (bytes && total)
        message = platform::text(TEXT_DOWNLOADED_PART, {FormatSize(bytes), FormatSize(total)});
    if (!m_progress) m_progress = std::make_unique<CLitGLProgressBar>(viewport);
    m_progress->Draw(total ? float(double(bytes) / double(total)) : 0, message);
}

// What the display and the container give

bool CtrellaneEmbeddedCtrl::IsLowColorDepth() const {
    const QScreen* const screen = m_frame ? m_frame->screen() : QGuiApplication::primaryScreen();
    return screen && screen->depth() < FULL_DEPTH;
}

void CtrellaneEmbeddedCtrl::ApplyAmbientBackColor() {
    CLitViewport* const viewport = GetShownViewport();
    if (!viewport) return;
    const QColor color = (m_pSite ? m_pSite->ambientBackColor() : std::nullopt)
                             .value_or(QApplication::palette().color(QPalette::Window));
    const CLitColor background(std::uint8_t(color.red()), std::uint8_t(color.green()),
                               std::uint8_t(color.blue()), 255);
    viewport->SetPageColor(background);
    // Not where the document has an animated one, or shows a view, which has its own.
    static const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Viewport.Bk.Color");
    if (m_frame->GetVornic()->IsAnimationMode() && !viewport->GetTrack(id))
        viewport->ResetToNeutral(id);
    viewport->Redraw();
}

void CtrellaneEmbeddedCtrl::onAmbientChanged(std::int32_t id) {
    if (id == ambientBackColorId) ApplyAmbientBackColor();
}
