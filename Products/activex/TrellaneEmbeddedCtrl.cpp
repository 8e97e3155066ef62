#include "Products/activex/TrellaneEmbeddedCtrl.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPicturePause.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/services/LitDialogHelper.h"
#include "Fennix/services/LitErrorManager.h"
#include "Fennix/services/LitXmlLog.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWDlgAbout.h"
#include "gui/player/LitTypingPause.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "Products/activex/LitEmbeddedSceneManager.h"
#include "Products/activex/TrellaneEmbeddedApp.h"
#include "Products/activex/TrellaneEmbeddedFrame.h"

#include <QApplication>
#include <QPainter>
#include <QScopedValueRollback>
#include <QThread>

#include <utility>

// The control as an object: its document core, its window, and its picture without one.

namespace {

constexpr int TEXT_CONTROL_NAME = 1;
constexpr QPoint NAME_PLACE(5, 2);

/// The largest rectangle of the picture's shape in the middle of the bounds.
QRect FitPicture(const QSize& picture, const QRect& bounds) {
    QRect place({}, picture.scaled(bounds.size(), Qt::KeepAspectRatio));
    place.moveCenter(bounds.center());
    return place;
}

} // namespace

CtrellaneEmbeddedCtrl::CtrellaneEmbeddedCtrl()
    : TableDispatch(GetTable()),
      m_timers([this](int timer) { OnTimer(timer); }),
      m_fileNamePath(
          {[this] { OnDownloadBegin(); },
           [this](std::uint64_t bytes, std::uint64_t total) { ShowDownloadProgress(bytes, total); },
           [this](const QString& path) { OnDownloadComplete(path); },
           [this](const QString& reason) { OnDownloadFailed(reason); }}) {
    // Belongs to its container, not to those who hold it for a moment.
    AddRef();
    MakeUnseenCore();
    QObject::connect(qApp, &QApplication::focusChanged, &m_timers,
                     [this](QWidget*, QWidget* focus) { OnFocusChanged(focus); });
}

CtrellaneEmbeddedCtrl::~CtrellaneEmbeddedCtrl() {
    if (m_frame) {
        CtrellaneEmbeddedCtrl::setSite(nullptr);
        m_frame->ReleaseControl();
        // Something may still be at work in it.
        m_frame->Retire();
        OnFrameDestroyed();
    }
    ReleaseCore();
}

void CtrellaneEmbeddedCtrl::setSite(platform::Site* site) {
    m_pSite = site;
    // The page has removed the control, which its scripts may keep. A program that ends has asked
    // its user already, or wants no question.
    if (!site && m_frame && QThread::currentThread()->loopLevel() > 0) m_frame->OfferLater();
}

platform::InvokeResult CtrellaneEmbeddedCtrl::invoke(std::int32_t id, platform::InvokeKind kind,
                                                     const QVariantList& arguments) {
    const Hold hold(*this);
    const platform::Unattended script(&LogUnasked);
    const auto member = GetTable().typeInfo().members.find(id);
    const bool onlyReads = kind == platform::InvokeKind::Get ||
                           member == GetTable().typeInfo().members.end() ||
                           member->second.name.startsWith(u"Get");
    m_bPictureDue |= !onlyReads;
    const platform::InvokeResult result = TableDispatch::invoke(id, kind, arguments);
    if (!onlyReads) TellOfPicture();
    return result;
}

void CtrellaneEmbeddedCtrl::LogUnasked(const QString& text) {
    CLitXmlLog::Instance().WriteMessage("*** WARNING *** : not asked for a script : " + text);
}

QString CtrellaneEmbeddedCtrl::classId() const { return CtrellaneEmbeddedApp::s_controlId; }

QStringList CtrellaneEmbeddedCtrl::propertyPages() const {
    return {CtrellaneEmbeddedApp::s_generalPageId, CtrellaneEmbeddedApp::s_layoutPageId};
}

// Document core

void CtrellaneEmbeddedCtrl::MakeUnseenCore() {
    ReleaseCore();
    m_unseenCore = LitMake<CLitVornic>();
    m_unseenCore->SetSceneManager(LitMake<CLitEmbeddedSceneManager>());
    m_unseenCore->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    m_unseenCore->SetErrorManager(LitMake<CLitSErrorManager>());
    m_unseenCore->GetSceneManager()->CreateScene();
    TakeCore(*m_unseenCore);
}

LitRef<CLitVornic> CtrellaneEmbeddedCtrl::TakeUnseenCore() {
    const bool isFile = !m_frame->GetDocumentPath().isEmpty();
    // The first window comes before the document that the page names.
    if (!m_unseenCore || (!isFile && IsFileAwaited())) return nullptr;
    const LitRef<CLitVornic> core = std::exchange(m_unseenCore, nullptr);
    CLitSceneManager& scene = *core->GetSceneManager();
    if (!isFile || !scene.GetAssyRoot()->HasChildren()) return core;
    // A file is read into an empty document, and what scripts have built for it joins it then.
    const CLitIO::WorkFolder folder = CLitIO::CreateWorkFolder({});
    const QString built = folder ? *folder + "/built.vrk" : QString();
    if (folder && scene.SaveCopy(built)) {
        m_merges.prepend(built);
        m_mergeFolder = folder;
        m_timers.start(LIT_TIMER_MERGE, 0);
    }
    return nullptr;
}

void CtrellaneEmbeddedCtrl::ReturnToShownCore() {
    if (m_frame && m_unseenCore) {
        ReleaseCore();
        m_unseenCore = nullptr;
        ReturnToCore(*m_frame->GetVornic());
    }
    ReturnToFormerDocument();
    // The user may have started it meanwhile.
    const CLitKKeyframer* const keyframer = m_frame ? m_core->GetKeyframer() : nullptr;
    if (keyframer && keyframer->HasPlayback()) NotifyPlayBegin(keyframer->GetTime());
}

void CtrellaneEmbeddedCtrl::ReturnToFormerDocument() {
    if (!m_former) return;
    const Document missing = std::exchange(m_document, m_former->m_document);
    m_home = m_former->m_home;
    m_former.reset();
    // They were for the missing one.
    m_merges.clear();
    // What lay in the page stays there, also if the page was saved meanwhile. Otherwise the page
    // goes on naming the missing one.
    if (GetHome().m_packed)
        SetModified(true);
    else
        m_home = missing;
    if (GetWindow() && m_document.m_packed && m_document.m_file.isEmpty()) UnpackDocument();
}

void CtrellaneEmbeddedCtrl::ReleaseCore() {
    if (!m_core) return;
    if (const CLitIOManager* const io = m_core->GetIOManager())
        m_coreSwitches.m_passwords = io->GetKnownPasswords();
    if (const CLitKKeyframer* const keyframer = m_core->GetKeyframer())
        m_coreSwitches.m_bAutoKey = keyframer->IsAutoKey();
    if (const CLitKSelectionManager* const selection = m_core->GetSelectionManager())
        m_coreSwitches.m_bAssemblyMode = selection->GetAssemblyMode();
    if (const CLitSceneManager* const scene = m_core->GetSceneManager())
        m_coreSwitches.m_bMeasurementsPersist = scene->m_bMeasurementsPersist;
    m_coreSwitches.m_bAssemblyIndicator = m_core->m_switches.m_bAssemblySelectionIndicator;
    m_coreSwitches.m_bKinematics = IsKinematicActivated();
    SetVornic(nullptr);
    m_core = nullptr;
}

void CtrellaneEmbeddedCtrl::ReturnToCore(CLitVornic& shown) {
    CLitVornic& core = m_unseenCore ? *m_unseenCore : shown;
    m_core = &core;
    SetVornic(&core);
    ObserveCore(true);
    ReturnFromLink();
}

void CtrellaneEmbeddedCtrl::TakeCore(CLitVornic& shown) {
    CLitVornic& core = m_unseenCore ? *m_unseenCore : shown;
    m_core = &core;
    if (!m_unseenCore && m_frame->IsOpening()) m_document.m_bHasCore = true;
    SetVornic(&core);
    ObserveCore(true);
    core.SetStartViewName(GetStartupView());
    if (CLitIOManager* const io = core.GetIOManager())
        for (const QString& password : m_coreSwitches.m_passwords)
            io->AddKnownPassword(password);
    if (CLitKKeyframer* const keyframer = core.GetKeyframer())
        keyframer->SetAutoKey(m_coreSwitches.m_bAutoKey);
    if (CLitKSelectionManager* const selection = core.GetSelectionManager()) {
        selection->SetSelectionMode(m_coreSwitches.m_bAssemblyMode, false);
        selection->PauseHighlight(CLitKSelectionManager::LIT_PAUSED_BY_HOST, m_bNoHighlight);
    }
    if (CLitSceneManager* const scene = core.GetSceneManager())
        scene->m_bMeasurementsPersist = m_coreSwitches.m_bMeasurementsPersist;
    core.m_switches.m_bAssemblySelectionIndicator = m_coreSwitches.m_bAssemblyIndicator;
    if (m_coreSwitches.m_bKinematics) SetKinematicActivated(true);
}

CLitViewport* CtrellaneEmbeddedCtrl::GetCurrentViewport() const {
    return m_core ? m_core->GetCurrentViewport() : nullptr;
}

CLitViewport* CtrellaneEmbeddedCtrl::GetShownViewport() const {
    const CLitVornic* const core = m_frame ? m_frame->GetVornic() : nullptr;
    return core ? core->GetCurrentViewport() : nullptr;
}

void CtrellaneEmbeddedCtrl::Redraw() const {
    if (CLitViewport* const viewport = GetCurrentViewport()) viewport->Redraw();
}

QString CtrellaneEmbeddedCtrl::GetDocumentPath() const {
    if (m_unseenCore || !m_frame || !m_frame->GetView()) return {};
    const QString& path = m_frame->GetView()->GetPath();
    if (!path.isEmpty() || !HasParts()) return path;
    // Scripts hear of its parts before the view has the path.
    if (m_frame->IsOpening()) return m_core->GetDocumentPath();
    // A script may have built what wasn't there yet.
    const Document& document = GetShown();
    return document.m_bHasCore && !CLitIO::PathExists(document.m_file) ? document.m_file : path;
}

bool CtrellaneEmbeddedCtrl::HasParts() const {
    const CLitSceneManager* const scene = m_core ? m_core->GetSceneManager() : nullptr;
    return scene && !scene->IsUpdating() && scene->GetAssyRoot() &&
           scene->GetAssyRoot()->HasChildren();
}

bool CtrellaneEmbeddedCtrl::IsDocumentMissing() const {
    return !m_document.m_file.isEmpty() && GetDocumentPath().isEmpty() && !HasParts();
}

bool CtrellaneEmbeddedCtrl::MaySaveTo(const QString& path) const {
    const Document& document = GetShown();
    const auto isNamed = [file = LitGetRealPath(document.m_file)](const QString& other) {
        return LitGetRealPath(other) == file;
    };
    const QString ownPath = GetDocumentPath();
    if (!ownPath.isEmpty()) return isNamed(ownPath);
    if (document.m_name.isEmpty() && !document.m_packed) return true;
    // What a script has built in its place.
    return document.m_bHasCore && HasParts() && !isNamed(path);
}

// Window

CtrellaneEmbeddedFrame* CtrellaneEmbeddedCtrl::GetWindow() const {
    return m_frame && m_frame->IsEmbedded() ? m_frame : nullptr;
}

QWidget* CtrellaneEmbeddedCtrl::activate() {
    if (GetWindow()) return m_frame;
    QWidget* const parent = m_pSite ? m_pSite->parentWidget() : nullptr;
    if (!parent) return nullptr;
    // There may have been no room for it, or the work folder was emptied.
    const QString& file = m_document.m_file;
    if (m_document.m_name.isEmpty() && m_document.m_packed &&
        (file.isEmpty() || (!m_frame && !CLitIO::PathExists(file))))
        UnpackDocument();
    if (m_frame) {
        WakeFrame(*parent);
        return GetWindow();
    }
    m_frame = new CtrellaneEmbeddedFrame(*this);
    m_frame->Create();
    if (!m_frame->Embed(parent->winId(), {{}, extent()})) {
        delete m_frame;
        return nullptr;
    }
    m_frame->PrepareNewDocument();
    // Mostly there is nothing to see but the colour of the page.
    m_frame->GetVornic()->GetSceneManager()->CreateScene();
    m_frame->GetVornic()->GetSceneManager()->ShowFirstParts();
    if (CLitViewport* const viewport = GetShownViewport())
        viewport->GetRenderer().m_switches.m_bEmbedded = m_bBorderMask;
    ApplyAmbientBackColor();
    m_frame->UpdateAfterLoad();
    if (IsLowColorDepth()) WarnLowColorDepth();
    if (m_fileNamePath.IsDownloading()) ShowDownloadProgress(0, 0);
    ArmDeferredOpen();
    m_timers.start(LIT_TIMER_UI, 0);
    return m_frame;
}

void CtrellaneEmbeddedCtrl::deactivate() {
    if (!GetWindow()) return;
    m_progress.reset();
    if (m_frame->GetView()) const LitTypingPause typing(*m_frame->GetView());
    // Scripts hear of what was typed.
    if (!GetWindow()) return;
    const bool isLoadDue = m_timers.isRunning(LIT_TIMER_LOAD);
    RestFrame();
    OnWindowLost();
    if (isLoadDue) m_timers.start(LIT_TIMER_LOAD, 0);
    ArmDeferredOpen();
}

bool CtrellaneEmbeddedCtrl::hasWaitingWork() const {
    return m_frame && !GetWindow() && m_frame->HasUnsavedWork();
}

void CtrellaneEmbeddedCtrl::TakePicture() {
    CLitViewport* const viewport = m_frame && !m_frame->IsOpening() ? GetShownViewport() : nullptr;
    if (!viewport || (GetWindow() && !viewport->WasPainted())) return;
    const LitPicturePause typing(*m_frame->GetVornic());
    m_frame->GetVornic()->GetLinkManager()->TakeBackTexts();
    if (const auto picture = viewport->ReadPicture()) m_picture = picture->ToImage();
    m_bPictureDue = false;
}

void CtrellaneEmbeddedCtrl::TellOfPicture() const {
    if (m_pSite && m_bPictureDue && !GetWindow()) m_pSite->onPictureChanged();
}

void CtrellaneEmbeddedCtrl::RestFrame() {
    Stop();
    TakePicture();
    // The next document is asked for again with the next window, and so is the user.
    if (m_frame->IsDocumentAwaited() && !m_linkOrigin) m_pendingFile = m_document.m_file;
    m_frame->ForgetWaitingDocument();
    m_frame->RestWindows();
    // Dialogs and menus that somebody waits for end with this.
    for (QWidget* const window : m_frame->findChildren<QWidget*>())
        if (window->isWindow() && window->isVisible()) window->hide();
    m_frame->Detach();
}

void CtrellaneEmbeddedCtrl::WakeFrame(const QWidget& parent) {
    if (!m_frame->Embed(parent.winId(), {{}, extent()})) return;
    m_frame->WakeWindows();
    for (const auto& [command, shown] : GetBars())
        m_frame->WantBar(command, shown);
    CLitSceneManager* const scene = m_frame->GetVornic()->GetSceneManager();
    static_cast<CLitEmbeddedSceneManager*>(scene)->ShowAgreement();
    ApplyAmbientBackColor();
    ArmDeferredOpen();
    m_timers.start(LIT_TIMER_PLAY, 0);
    m_timers.start(LIT_TIMER_UI, 0);
}

void CtrellaneEmbeddedCtrl::OnFrameDestroyed() {
    m_frame = nullptr;
    m_former.reset();
    OnWindowLost();
}

void CtrellaneEmbeddedCtrl::OnWindowLost() {
    m_progress.reset();
    m_timers.stopAll();
    if (std::exchange(m_bUiActive, false) && m_pSite) m_pSite->onUiActivated(false);
}

void CtrellaneEmbeddedCtrl::ActivateUi() {
    if (!GetWindow() || std::exchange(m_bUiActive, true)) return;
    const QWidget* const focus = QApplication::focusWidget();
    if (m_frame->isActiveWindow() && m_frame->GetView() && !(focus && m_frame->isAncestorOf(focus)))
        m_frame->GetView()->TakeFocus();
    if (m_pSite) m_pSite->onUiActivated(true);
}

void CtrellaneEmbeddedCtrl::OnFocusChanged(const QWidget* focus) {
    // Without a widget the 3D view has the keyboard, or another program.
    if (!focus || !GetWindow()) return;
    if (m_frame->isAncestorOf(focus))
        ActivateUi();
    else if (std::exchange(m_bUiActive, false) && m_pSite)
        m_pSite->onUiActivated(false);
}

void CtrellaneEmbeddedCtrl::AboutBox() {
    CtrellaneEmbeddedFrame* const window = GetWindow();
    const bool shows3D = window && window->GetView();
    CLitPWDlgAbout(shows3D ? m_core.get() : nullptr, window).exec();
}

void CtrellaneEmbeddedCtrl::draw(QPainter& painter, const QRect& bounds) {
    if (m_nHolds == 0 && (GetWindow() || m_bPictureDue)) TakePicture();
    if (!m_picture.isNull()) {
        painter.drawImage(FitPicture(m_picture.size(), bounds), m_picture);
        return;
    }
    painter.save();
    painter.setPen(Qt::black);
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(bounds.adjusted(0, 0, -1, -1));
    painter.drawText(QRect(bounds.topLeft() + NAME_PLACE, bounds.bottomRight()),
                     Qt::AlignLeft | Qt::AlignTop, platform::text(TEXT_CONTROL_NAME));
    painter.restore();
}

// Work that waits until nothing else is going on

bool CtrellaneEmbeddedCtrl::IsBusy() const {
    return m_nHolds > 0 || (m_frame && m_frame->IsInUse());
}

// The call needs nothing any more, and an event from which it comes holds the window. It can return
// only after those of other controls that have begun to wait since, and the next document doesn't
// wait for them.
void CtrellaneEmbeddedCtrl::WaitForPlayEnd(CLitKeyframer& keyframer) {
    if (m_bTellsPlayEnd) return;
    const QScopedValueRollback waiting(m_nHolds, 0);
    // The page, and any event that has to wait for it, would stay for good.
    keyframer.WaitForEnd(false);
}

void CtrellaneEmbeddedCtrl::OnTimer(int timer) {
    // Also not in the middle of another control's work, which lets timers through.
    if (IsBusy() || CLitDialogHelper::IsInputBlocked()) {
        m_timers.start(timer, s_nBusyPeriod);
        return;
    }
    m_timers.stop(timer);
    m_bPictureDue = true;
    const auto self = shared_from_this();
    switch (timer) {
    case LIT_TIMER_PENDING_FILE:
        OpenPendingFile();
        break;
    case LIT_TIMER_LOAD:
        LoadFileName();
        break;
    case LIT_TIMER_MERGE:
        MergeNext();
        break;
    case LIT_TIMER_PLAY:
        StartAutoPlay();
        break;
    case LIT_TIMER_UI:
        ActivateUi();
        break;
    }
    TellOfPicture();
}

CtrellaneEmbeddedCtrl::Hold::Hold(CtrellaneEmbeddedCtrl& control)
    : m_control(control.weak_from_this().lock()),
      m_core(control.m_core),
      m_nHolds(control.m_nHolds) {
    ++m_nHolds;
}

CtrellaneEmbeddedCtrl::Hold::~Hold() {
    --m_nHolds;
    // Whoever has called goes on with the control.
    if (m_control.use_count() == 1) platform::callLater(qApp, [control = std::move(m_control)] {});
}
