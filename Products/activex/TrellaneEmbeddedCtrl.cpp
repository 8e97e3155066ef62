#include "Products/activex/TrellaneEmbeddedCtrl.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitViewport.h"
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
    const auto core = LitMake<CLitVornic>();
    core->SetSceneManager(LitMake<CLitEmbeddedSceneManager>());
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    core->SetErrorManager(LitMake<CLitSErrorManager>());
    core->GetSceneManager()->CreateScene();
    m_unseenCore = core;
    TakeCore(*core);
    QObject::connect(qApp, &QApplication::focusChanged, &m_timers,
                     [this](QWidget*, QWidget* focus) { OnFocusChanged(focus); });
}

CtrellaneEmbeddedCtrl::~CtrellaneEmbeddedCtrl() {
    if (m_frame) {
        Retire(*m_frame);
        OnFrameDestroyed();
    }
    ReleaseCore();
}

platform::InvokeResult CtrellaneEmbeddedCtrl::invoke(std::int32_t id, platform::InvokeKind kind,
                                                     const QVariantList& arguments) {
    const Hold hold(*this);
    const platform::Unattended script(&LogUnasked);
    return TableDispatch::invoke(id, kind, arguments);
}

void CtrellaneEmbeddedCtrl::LogUnasked(const QString& text) {
    CLitXmlLog::Instance().WriteMessage("*** WARNING *** : not asked for a script : " + text);
}

QString CtrellaneEmbeddedCtrl::classId() const { return CtrellaneEmbeddedApp::s_controlId; }

QStringList CtrellaneEmbeddedCtrl::propertyPages() const {
    return {CtrellaneEmbeddedApp::s_generalPageId, CtrellaneEmbeddedApp::s_layoutPageId};
}

// Document core

LitRef<CLitVornic> CtrellaneEmbeddedCtrl::TakeUnseenCore() {
    return std::exchange(m_unseenCore, nullptr);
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

void CtrellaneEmbeddedCtrl::ReturnToCore(CLitVornic& core) {
    m_core = &core;
    SetVornic(&core);
    ObserveCore(true);
    ReturnFromLink();
}

void CtrellaneEmbeddedCtrl::TakeCore(CLitVornic& core) {
    m_core = &core;
    m_bLinkLeadsOn = true;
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

void CtrellaneEmbeddedCtrl::Redraw() const {
    if (CLitViewport* const viewport = GetCurrentViewport()) viewport->Redraw();
}

QString CtrellaneEmbeddedCtrl::GetDocumentPath() const {
    if (!m_frame || !m_frame->GetView()) return {};
    const QString& path = m_frame->GetView()->GetPath();
    if (!path.isEmpty() || !m_frame->IsOpening() || !m_core) return path;
    // Scripts hear of its parts before the view has the path.
    const CLitSceneManager* const scene = m_core->GetSceneManager();
    const CLitKAssyRoot* const root = scene->IsSceneReady() ? scene->GetAssyRoot() : nullptr;
    return root && root->HasChildren() ? m_core->GetDocumentPath() : path;
}

bool CtrellaneEmbeddedCtrl::LacksDocument() const {
    const Document& document = IsAtLinkOrigin() ? *m_linkOrigin : m_document;
    const bool isNamed = !document.m_name.isEmpty() || document.m_packed;
    const QString path = GetDocumentPath();
    return (isNamed && path.isEmpty()) || LitGetRealPath(path) != LitGetRealPath(document.m_file);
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
    m_core->GetSceneManager()->CreateScene();
    m_core->GetSceneManager()->ShowFirstParts();
    if (CLitViewport* const viewport = GetCurrentViewport())
        viewport->GetRenderer().m_switches.m_bEmbedded = m_bBorderMask;
    ApplyAmbientBackColor();
    m_frame->UpdateAfterLoad();
    if (IsLowColorDepth()) WarnLowColorDepth();
    if (m_fileNamePath.IsDownloading()) ShowDownloadProgress(0, 0);
    AskForMissingDocument();
    ArmDeferredOpen();
    m_timers.start(LIT_TIMER_UI, 0);
    return m_frame;
}

void CtrellaneEmbeddedCtrl::deactivate() {
    if (!GetWindow()) return;
    CLitViewport* const viewport = GetCurrentViewport();
    if (!IsBusy() && viewport && viewport->WasPainted())
        if (const auto picture = viewport->ReadPicture()) m_picture = picture->ToImage();
    m_progress.reset();
    if (m_frame->GetView()) const LitTypingPause typing(*m_frame->GetView());
    // Scripts hear of what was typed.
    if (!GetWindow()) return;
    const bool isLoadDue = m_timers.isRunning(LIT_TIMER_LOAD);
    RestFrame();
    OnWindowLost();
    if (isLoadDue) LoadFileName();
}

bool CtrellaneEmbeddedCtrl::hasWaitingWork() const {
    return m_frame && !GetWindow() && m_core && m_core->GetCommandManager()->IsModified();
}

void CtrellaneEmbeddedCtrl::RestFrame() {
    Stop();
    // The next document is asked for again with the next window, and so is the user.
    if (m_frame->IsDocumentAwaited() && !m_linkOrigin) m_pendingFile = m_document.m_file;
    m_frame->ForgetWaitingDocument();
    for (QWidget* const window : m_frame->findChildren<QWidget*>()) {
        if (!window->isWindow() || !window->isVisible()) continue;
        // Dialogs and menus that somebody waits for end with this.
        const bool returns = !window->isModal() && window->windowType() != Qt::Popup;
        if (returns) m_restingWindows.emplace_back(window);
        window->hide();
        // The frame shows its panes again when a script brings parts.
        window->setAttribute(Qt::WA_DontShowOnScreen, returns);
    }
    m_frame->Detach();
}

void CtrellaneEmbeddedCtrl::WakeFrame(const QWidget& parent) {
    if (!m_frame->Embed(parent.winId(), {{}, extent()})) return;
    for (const QPointer<QWidget>& window : std::exchange(m_restingWindows, {})) {
        if (!window) continue;
        window->hide();
        window->setAttribute(Qt::WA_DontShowOnScreen, false);
        window->show();
    }
    for (const auto& [command, shown] : GetBars())
        m_frame->WantBar(command, shown);
    ApplyAmbientBackColor();
    AskForMissingDocument();
    ArmDeferredOpen();
    m_timers.start(LIT_TIMER_PLAY, 0);
    m_timers.start(LIT_TIMER_UI, 0);
}

void CtrellaneEmbeddedCtrl::Retire(CtrellaneEmbeddedFrame& frame) {
    frame.ReleaseControl();
    // Something may still be at work in it.
    frame.Retire();
}

void CtrellaneEmbeddedCtrl::OnFrameDestroyed() {
    m_frame = nullptr;
    OnWindowLost();
}

void CtrellaneEmbeddedCtrl::OnWindowLost() {
    m_progress.reset();
    m_timers.stopAll();
    if (std::exchange(m_bMergeDownload, false)) {
        // Begins anew with the next window.
        m_fileNamePath.Reset();
        m_pendingFile.reset();
    }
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
    CLitViewport* const viewport = GetCurrentViewport();
    if (GetWindow() && !IsBusy() && viewport && viewport->WasPainted())
        if (const auto picture = viewport->ReadPicture()) m_picture = picture->ToImage();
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

void CtrellaneEmbeddedCtrl::OnTimer(int timer) {
    // Also not in the middle of another control's work, which lets timers through.
    if (IsBusy() || CLitDialogHelper::IsInputBlocked()) {
        m_timers.start(timer, s_nBusyPeriod);
        return;
    }
    m_timers.stop(timer);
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
