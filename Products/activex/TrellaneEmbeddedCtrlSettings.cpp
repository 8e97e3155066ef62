/*
 * Reads a page's stored settings into the control and writes them back, together with the document
 * itself when that is to lie in the page. Both directions go through one table of names and
 * fields; the stored file name, text and bytes are only carriers, handed on and emptied at once. A
 * loaded package is held in m_document, and if there is a window it is unpacked into a work folder
 * and opened from there. On the way out, save takes the home document, which need not be the one
 * shown, and packs its file or a package written from a core.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitVersionHistory.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUnaskedChanges.h"
#include "Fennix/net/LitRemoteFile.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Prompts.h"
#include "platform/Timers.h"
#include "Products/activex/LitPackedDocument.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"
#include "Products/activex/TrellaneEmbeddedFrame.h"

#include <QCoreApplication>
#include <QScopedValueRollback>

#include <utility>

// What a page keeps of the control: its settings, and on demand the document itself.

namespace {

// Each save writes this into the bag. No entry of the table below carries a higher number.
constexpr std::uint32_t SETTINGS_VERSION = 0x40012;

/// A document that no window shows; null when it can't be read.
LitRef<CLitVornic> OpenUnseen(const QString& file, const QStringList& passwords) {
    auto core = LitMake<CLitVornic>();
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    // The passwords are added before OpenModel runs, since a protected file needs them while it is
    // read.
    for (const QString& password : passwords)
        core->GetIOManager()->AddKnownPassword(password);
    // It receives the look of the document: background, lens and render settings.
    core->GetViewportManager()->AddViewport(LitMake<CLitViewport>().get());
    if (!core->GetIOManager()->OpenModel(file)) return {};
    core->GetSceneManager()->UpdateScene();
    // A file that opens but leaves nothing under the assembly root counts as unreadable too.
    // PackDocument then gets a null core and returns nothing, instead of writing an empty package.
    if (!core->GetSceneManager()->GetAssyRoot()->HasChildren()) return {};
    return core;
}

} // namespace

// load and save each build the table anew and run it over the same fields, so one entry here
// serves both directions. The names are what stored pages contain: an entry renamed without
// keeping its old name would no longer find its value.
platform::PersistenceTable<CtrellaneEmbeddedCtrl> CtrellaneEmbeddedCtrl::MakePersistenceTable() {
    using Ctrl = CtrellaneEmbeddedCtrl;
    platform::PersistenceTable<Ctrl> table;
    table.entry("UseGUID", &Ctrl::m_bUseGUID, false, 0x20006)
        .entry("StopIfLessThan32Bits", &Ctrl::m_bStopIfLessThan32Bits, false, 0x30004)
        .entry("StartupView", &Ctrl::m_startupView, {}, 0x30005)
        .entry("EventsMask", &Ctrl::m_nStoredEventsMask, LIT_EVENT_SELECTION, 0x40008)
        .entry("RenderGroundShadow", &Ctrl::m_bRenderGroundShadow, false)
        .entry("RenderMode", &Ctrl::m_nRenderMode, 0)
        .entry("CameraPlayMode", &Ctrl::m_bCameraPlayMode, true)
        .entry("AntiAliasingOnIdle", &Ctrl::m_bAntiAliasingOnIdle, false)
        .entry("GroundGrid", &Ctrl::m_bGroundGrid, false)
        .entry("AutoPlay", &Ctrl::m_bAutoPlay, false)
        .entry("FileName", &Ctrl::m_storedFileName, {})
        .entry("ShowDiapoBar", &Ctrl::m_bShowViewBar, true, 0x10004)
        .entry("ShowMarkerBar", &Ctrl::m_bShowMarkerBar, true, 0x10004)
        .entry("ShowStandardToolBar", &Ctrl::m_bShowStandardToolBar, true, 0x10004)
        .entry("ShowRenderToolBar", &Ctrl::m_bShowRenderToolBar, false, 0x10004)
        .entry("ShowCameraToolBar", &Ctrl::m_bShowCameraToolBar, false, 0x10004)
        .entry("ShowTimelineBar", &Ctrl::m_bShowTimelineBar, true, 0x10006)
        .entry("ShowStatusBar", &Ctrl::m_bShowStatusBar, false, 0x10006)
        .entry("ShowCollabToolBar", &Ctrl::m_bShowCollabToolBar, true, 0x10006)
        .firstNamed("ShowCollabBar");
    table.entry("ShowRedlineToolBar", &Ctrl::m_bShowRedlineToolBar, false, 0x10006)
        .firstNamed("ShowRedlineBar");
    table.entry("ShowAnnotationToolBar", &Ctrl::m_bShowAnnotationToolBar, false, 0x10006)
        .firstNamed("ShowAnnotationBar");
    table.entry("ShowCuttingPlaneToolBar", &Ctrl::m_bShowCuttingPlaneToolBar, false, 0x10006)
        .firstNamed("ShowCuttingPlaneBar");
    // ShowViewBar further down and ShowDiapoBar above are two names for one field, m_bShowViewBar.
    table.entry("ShowGeometryToolBar", &Ctrl::m_bShowGeometryToolBar, false, 0x10008)
        .entry("ShowMain3DToolBar", &Ctrl::m_bShowMain3DToolBar, true, 0x10009)
        .entry("ShowVisibilityToolBar", &Ctrl::m_bShowVisibilityToolBar, false, 0x10009)
        .entry("ShowCameraViewToolBar", &Ctrl::m_bShowCameraViewToolBar, false, 0x10009)
        .entry("Zelvic3DPack", &Ctrl::m_bZelvic3DPack, false, 0x20000)
        .entry("Zelvic3D", &Ctrl::m_storedBytes, {}, 0x20000)
        .entry("Zelvic3DString", &Ctrl::m_storedText, {}, 0x40004)
        .entry("BorderMask", &Ctrl::m_bBorderMask, false, 0x20001)
        .entry("ShowPropertyBar", &Ctrl::m_bShowPropertyBar, false, 0x20002)
        .entry("CameraSmoothTime", &Ctrl::m_nCameraSmoothTime, GetDefaultSmoothTime(), 0x20004)
        .entry("ShowMeasurementToolBar", &Ctrl::m_bShowMeasurementToolBar, false, 0x20006)
        .entry("NoHighlight", &Ctrl::m_bNoHighlight, false, 0x20006)
        .entry("ShowTreesBar", &Ctrl::m_bShowTreesBar, false, 0x30000)
        .entry("ProgressBackColor", &Ctrl::m_progressBackColor, QStringLiteral("255,255,255"),
               0x30003)
        .entry("ProgressFrontColor", &Ctrl::m_progressFrontColor, QStringLiteral("0,0,64"), 0x30003)
        .entry("WarningIfLessThan32Bits", &Ctrl::m_bWarningIfLessThan32Bits, true, 0x30003)
        .entry("ShowViewBar", &Ctrl::m_bShowViewBar, true, 0x30007)
        .entry("ShowAssemblyTreeBar", &Ctrl::m_bShowAssemblyTreeBar, false, 0x30007)
        .entry("ShowCollabTreeBar", &Ctrl::m_bShowCollabTreeBar, false, 0x30007)
        .entry("ShowBOMTreeBar", &Ctrl::m_bShowBOMTreeBar, false, 0x30007);
    return table;
}

// The table only fills fields. The calls after it carry the values on to the bars, the core and
// the document, so it has to run before them.
void CtrellaneEmbeddedCtrl::load(const platform::PropertyBag& bag) {
    SetReadyState(LIT_LOADING);
    MakePersistenceTable().load(*this, bag);
    // A page may know one of a toolbar's two names only.
    for (const auto& [command, shown] : GetBars())
        OnBarShown(command, shown);
    SetEventsMask(m_nStoredEventsMask);
    if (m_core) m_core->SetStartViewName(m_startupView);
    m_document.m_name = std::exchange(m_storedFileName, {});
    m_document.m_packed.reset();
    m_home.reset();
    if (!m_document.m_name.isEmpty()) SetFileName(m_document.m_name);
    OnNoHighlight();
    OnProgressFrontColor();
    OnProgressBackColor();
    // Otherwise the user's own preference holds.
    if (m_bAntiAliasingOnIdle) OnAntiAliasingOnIdle();
    const QString text = std::exchange(m_storedText, {});
    const QByteArray bytes = std::exchange(m_storedBytes, {});
    std::optional<LitPackedDocument> packed;
    // The text wins when a page holds both forms; save itself fills only the text. With the flag
    // off neither is used, and the document comes from its file name alone.
    if (m_bZelvic3DPack)
        packed = text.isEmpty() ? LitPackedDocument::FromBytes(bytes)
                                : LitPackedDocument::FromText(text);
    if (packed) {
        LeaveDocumentFor({});
        m_document.m_packed = std::move(packed);
        // Otherwise when there is a window to show it.
        if (GetWindow()) UnpackDocument();
    }
    // This comes last, so that a page just read counts as unmodified whatever the calls above have
    // marked.
    SetModified(false);
}

void CtrellaneEmbeddedCtrl::UnpackDocument() {
    // Needs m_packed to be set, as load has done just before the call.
    const LitPackedDocument& packed = *m_document.m_packed;
    const CLitIO::WorkFolder folder = CLitIO::CreateWorkFolder(packed.m_path);
    m_document.m_workFolder = folder;
    m_document.m_file = folder ? packed.Unpack(*folder) : QString();
    if (!m_document.m_file.isEmpty()) return OpenLocalFile(m_document.m_file);
    // A known kind is reported as trouble with the work folder even when the folder was made and
    // Unpack gave no file. An unknown kind is reported as such in either case.
    const LitFileError error = packed.IsKnown() ? LIT_FILE_NO_WORK_FOLDER : LIT_FILE_UNKNOWN_KIND;
    const QStringList arguments{LitMakeBareFileName(packed.m_path),
                                CLitPreferences::GetInstance().GetPathFolderWork()};
    // The container is in the middle of something.
    platform::callLater(qApp, [core = m_core, error, arguments] {
        // This runs after the method has returned, so it works on copies and on its own reference
        // to the core, and doesn't touch the control.
        LitReportFileError(core.get(), error, arguments);
    });
}

// Edits count only for a document without a name, which lies in the page alone. One with a name
// has its own file to be saved to.
bool CtrellaneEmbeddedCtrl::isModified() const {
    return m_bModified || (m_document.m_name.isEmpty() && IsEdited(m_document));
}

// Asks the home document rather than the one shown, so work that was saved into the page still
// counts after a link has led elsewhere.
bool CtrellaneEmbeddedCtrl::hasWorkForContainer() const {
    const Document& home = GetHome();
    return m_bModified && home.m_name.isEmpty() && home.m_packed;
}

// Only the document on screen can have edits, so any other gives false. Without the test for an
// empty file, a document not yet opened would match an empty path.
bool CtrellaneEmbeddedCtrl::IsEdited(const Document& document) const {
    return !document.m_file.isEmpty() && document.m_file == GetDocumentPath() &&
           (m_frame->HasUnsavedChanges() || m_frame->HasUnsavedWork());
}

bool CtrellaneEmbeddedCtrl::SaveInPage(Document& document) {
    const QString package = CLitIO::RemoveExtension(document.m_file) + u'.' + GetPackageExtension();
    const QString former = std::exchange(document.m_file, package);
    const QString folder = CLitIO::GetFolder(package);
    // Somebody may have emptied the folder, and the new package takes its pictures from the old.
    const bool isThere =
        CLitIO::PathExists(former) ||
        (CLitIO::RestoreWorkFolder(folder) && !document.m_packed->Unpack(folder).isEmpty());
    if (isThere) m_frame->GetView()->TakeIntoViewUnasked();
    const bool isSaved = isThere && m_frame->GetView()->SaveDocumentAs(package);
    if (!isSaved) document.m_file = former;
    return isSaved;
}

// True means saved into the page, and false that TakeIntoView declined before anything was
// written. No value means that the shown document doesn't lie in the page alone, or that its
// package couldn't be written.
std::optional<bool> CtrellaneEmbeddedCtrl::SaveShownInPage() {
    // The user may save before a link leads on.
    Document& shown = GetShown();
    const bool isInPage = m_pSite && shown.m_name.isEmpty() && shown.m_packed;
    if (!isInPage || shown.m_file != GetDocumentPath()) return std::nullopt;
    if (!m_frame->GetView()->TakeIntoView()) return false;
    if (!SaveInPage(shown)) return std::nullopt;
    // The file may be gone before the page is saved.
    if (auto packed = LitPackedDocument::FromFile(shown.m_file)) shown.m_packed = std::move(packed);
    // So far the new package is held only by this control and its work folder. The mark shows that
    // the page itself still has to be saved.
    SetModified(true);
    return true;
}

std::optional<LitPackedDocument>
CtrellaneEmbeddedCtrl::PackDocument(const Document& document) const {
    const QString& file = document.m_file;
    // In lower case plan.XML passes the test for xml below just as plan.xml does.
    const QString extension = CLitIO::GetExtension(file).toLower();
    const bool isXml = extension == GetDocumentXmlExtension() ||
                       extension == GetProjectExtension() || extension == u"xml";
    // What lies in the page alone was saved for it.
    if (document.m_name.isEmpty()) return LitPackedDocument::FromFile(file);
    const bool isShown = !file.isEmpty() && GetDocumentPath() == file;
    // Others may have replaced or removed the file since it was read.
    const bool isAsRead =
        !isShown || (CLitIO::PathExists(file) && !m_frame->GetView()->HaveOthersSaved(file));
    if (!isXml && !IsEdited(document) && isAsRead) return LitPackedDocument::FromFile(file);
    // Geometry, views and scenarios of the others lie beside them.
    LitRef<CLitVornic> core = m_core;
    if (!isShown) {
        // Covers only the opening of the unseen document: the block ends before the package is
        // written.
        const platform::Unattended unseen(&LogUnasked);
        core = OpenUnseen(file, m_core ? m_core->GetIOManager()->GetKnownPasswords()
                                       : m_coreSwitches.m_passwords);
    }
    const CLitIO::WorkFolder folder = core ? CLitIO::CreateWorkFolder(file) : nullptr;
    if (!folder) return {};
    const QString package =
        *folder + u'/' + CLitIO::GetFileTitle(file) + u'.' + GetPackageExtension();
    CLitIOManager& io = *core->GetIOManager();
    // Put back after SavePackage, so that the shown document keeps its own version history
    // although a copy was saved from its core.
    const LitRef<CLitVersionHistoryList> history = io.CopyVersionHistory();
    const LitViewForCopy view(*core);
    // The file of the document keeps the values that nobody defines.
    const QScopedValueRollback unasked(core->GetPropertyManager()->m_bLosesUnasked, true);
    const bool isSaved = core->GetSceneManager()->SavePackage({}, package, io.GetPassword());
    io.SetVersionHistory(history);
    if (isSaved) return LitPackedDocument::FromFile(package);
    // If no package came about, a single file still goes in as it is on disk, without unsaved
    // edits. An XML document gives nothing, since it would arrive without the files beside it.
    return isXml ? std::nullopt : LitPackedDocument::FromFile(file);
}

void CtrellaneEmbeddedCtrl::save(platform::PropertyBag& bag) {
    m_nStoredEventsMask = GetEventsMask();
    Document& home = GetHome();
    // What lies in the page alone stays there.
    if (home.m_name.isEmpty() && home.m_packed) {
        // The flag has to be on before the packing below. With it off, m_packed would be cleared
        // there, and with it the only copy of the document.
        m_bZelvic3DPack = true;
        if (IsEdited(home)) SaveInPage(home);
    }
    auto packed = m_bZelvic3DPack ? PackDocument(home) : std::nullopt;
    // What can't be read any more stays in the page as it was.
    if (packed || !m_bZelvic3DPack) home.m_packed = std::move(packed);
    // One of the two is filled, not both. With the flag off, a document named plans/a.xml leaves
    // just that name; with the flag on and a package made, the name stays empty.
    if (home.m_packed)
        m_storedText = home.m_packed->ToText();
    else
        m_storedFileName = home.m_name;
    bag.version = SETTINGS_VERSION;
    MakePersistenceTable().save(*this, bag);
    m_storedFileName.clear();
    m_storedText.clear();
    SetModified(false);
}
