/*
 * Takes a link's text apart, goes where its scheme says, and then tells the observers, with the
 * link rewritten to the path or address that was really used. Activate leads to Follow, which
 * hands over to views, markers, playback or OpenFile. LitHasTarget asks much the same questions
 * without going anywhere, so a new kind of link concerns both. The rest keeps a set of linked and
 * self-appearing texts, filled as actors come and go, and shows the ones anchored to the part
 * under the mouse. Their former visibility is kept beside them until they are hidden again.
 */
#include "engine/views/LitLinkManager.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkTarget.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/services/LitError.h"
#include "Fennix/services/LitFileIcons.h"
#include "Fennix/values/LitLink.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <algorithm>
#include <array>
#include <utility>

#include <QCursor>
#include <QDesktopServices>
#include <QFile>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMimeDatabase>
#include <QScopeGuard>
#include <QUrl>
#include <QXmlStreamReader>

static const LitManagerRegistrar<CLitLinkManager, CLitIObsLinkManager> s_linkManagerRegistrar;

namespace {

/// Up to and with the first "://", in lower case; empty without one.
QString GetScheme(const QString& text) {
    const qsizetype end = text.indexOf(u"://");
    return end < 0 ? QString() : text.left(end + 3).toLower();
}

/// What stands behind "file://", as it is spelled here; else the whole text.
QString WithoutFileScheme(const QString& text) {
    const QString scheme = QStringLiteral("file://");
    const qsizetype place = text.indexOf(scheme);
    return place < 0 ? text : text.mid(place + scheme.size());
}

// Expects the form that GetScheme returns: lower case, with "://" at the end.
bool IsPlaying(const QString& scheme) {
    return scheme == u"play://" || scheme == u"playmarkersequence://";
}

/// Also without a name, even if a marker has none.
bool PlaysFromPresentTime(const QString& label) {
    return label.isEmpty() || label == LIT_CURRENT_POSITION;
}

// A document may lead to programs; it doesn't start them. The right to execute tells nothing: on
// memory sticks and shares every file has it.
bool IsProgram(const QString& path) {
    constexpr const char* programs[] = {
        "application/x-executable",        "application/x-sharedlib", "application/x-desktop",
        "application/x-ms-dos-executable", "application/x-msi",       "application/x-java-archive"};
    // Qt looks at the name and the content here, so a program that was given another extension can
    // still be recognized. Through inherits(), kinds derived from those in the list count, too.
    const QMimeType type = QMimeDatabase().mimeTypeForFile(path);
    return std::ranges::any_of(programs, [&type](const char* program) {
        return type.inherits(QString::fromLatin1(program));
    });
}

/// What another program saved in a file that only passes would be lost with it. A program that
/// can't write there says so, and offers another place.
void ProtectPassingFile(const QString& path) {
    // All four write bits go, the others stay: 0644 becomes 0444.
    constexpr auto WRITE =
        QFile::WriteOwner | QFile::WriteUser | QFile::WriteGroup | QFile::WriteOther;
    if (QFileInfo(path).isFile() && LitIsPassingFile(path))
        QFile::setPermissions(path, QFile::permissions(path) & ~WRITE);
}

/// People leave "http://" away, and copied addresses may end with a blank, which nobody sees.
QString CompleteAddress(const QString& target) {
    if (QFileInfo::exists(target)) return target;
    const QString address = target.trimmed();
    return address.startsWith(u"www.", Qt::CaseInsensitive) ? "http://" + address : address;
}

bool LeadsToDocument(const CLitLink& link) {
    // The comparison counts on the order of the scheme constants: those from LIT_SCHEME_CONFIG on
    // lead to places within a document, not to files.
    const CLitURI address(link.m_strValue);
    // Views and markers may be called like files.
    if (address.GetScheme() >= LIT_SCHEME_CONFIG) return false;
    const QString file = GetLinkedFile(link);
    const QString& path = file.isEmpty() ? link.m_strValue : file;
    if (CLitIO::GetExtension(file).toLower() == GetProjectExtension()) return true;
    if (!CLitIO::IsDocumentFile(path)) return false;
    // Without a linked file there is no content to look into, and the extension alone decides. A
    // file with the extension "xml" goes on to the test of its root element.
    if (file.isEmpty() || CLitIO::GetExtension(path).toLower() != u"xml") return true;
    // Others use that extension, too.
    QFile content(ToSystemPath(path));
    // The reader may be made before the file is open, since it reads nothing until asked. The
    // order in the condition below matters: open first, then go to the first element.
    QXmlStreamReader xml(&content);
    return content.open(QFile::ReadOnly) && xml.readNextStartElement() &&
           xml.name() == u"DocumentVRK";
}

QUrl GetAddress(const QString& target) {
    // "mailto:" comes without "://" and has to be asked for by itself. The rest is taken as a
    // path, in which signs such as "#" belong to the file name instead of beginning a fragment.
    const bool isUrl =
        target.contains(u"://") || target.startsWith(u"mailto:", Qt::CaseInsensitive);
    return isUrl ? QUrl(target) : QUrl::fromLocalFile(target);
}

/// Links of other kinds may be for the page or the program around the player, which hears of them.
bool IsForEveryone(const QUrl& address) {
    return QStringList{"http", "https", "ftp", "mailto"}.contains(address.scheme());
}

/// Remote files that are fetched for the programs that show them. A browser fetches a page itself,
/// with all that belongs to it.
bool IsForOtherPrograms(const QString& address) {
    // A document is not fetched here, because it is to be opened from its own address. The
    // exception is "xml": only a fetched copy lets LeadsToDocument read whether it really is a
    // document.
    const QString extension = CLitIO::GetExtension(address).toLower();
    return !CLitIO::MayBePage(extension) &&
           (!CLitIO::IsDocumentFile(address) || extension == u"xml");
}

/// Than the one that is shown.
bool HasOtherViews(const CLitVornic& core) {
    const CLitViewportManager& viewports = *core.GetViewportManager();
    // Looking at both ends is enough: if the first and the last view are the present one, there is
    // no other to step to. Without a present view, one that is found counts as another.
    return std::ranges::any_of(std::array{u"ref:first", u"ref:last"}, [&](const char16_t* end) {
        const CLitView* const view = viewports.FindViewByReference(QString::fromUtf16(end));
        return view && view != core.GetCurrentView();
    });
}

/// A hidden one is shown while the mouse rests on the part that it belongs to.
bool AppearsWithPart(const CLitActor& text) {
    // The identifier is looked up once and then kept. A text without this property gives a null
    // pointer, which the cast passes on, and so counts as not appearing.
    static const std::int32_t s_autoShow = CLitPropIDServer::Instance().GetID(u"Text.AutoShow");
    const LitRef<CLitProperty> autoShow = text.GetPropertyById(s_autoShow);
    const auto* const on = dynamic_cast<const CLitProp<bool>*>(autoShow.get());
    return on && on->GetValue();
}

} // namespace

CLitLinkManager::CLitLinkManager() = default;

CLitLinkManager::~CLitLinkManager() = default;

void CLitLinkManager::GetLinkTextsOf(const std::vector<CLitActor*>& targets,
                                     std::vector<CLitActor*>& texts) const {
    // The set makes each owner a quick lookup. A text anchored to several of the targets is still
    // appended once, and what the caller already has in the list stays.
    const std::set<const CLitDraw*> owners(targets.begin(), targets.end());
    // The set also holds texts that are there only because they appear with their part; hence the
    // question whether the link is defined.
    for (const LitRef<CLitActor>& actor : m_linked)
        if (actor->GetLink().IsDefined() &&
            std::ranges::any_of(actor->GetAnchorMap(), [&owners](const auto& entry) {
                return owners.contains(entry.second->GetOwner());
            }))
            texts.push_back(actor.get());
}

void CLitLinkManager::Add(CLitActor* actor) {
    if (actor) m_linked.insert(actor);
}

void CLitLinkManager::Remove(CLitActor* actor) { m_linked.erase(actor); }

CLitLink CLitLinkManager::ResolveLink(const CLitLink& link) const {
    const CLitViewportManager* const viewports =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    return viewports ? viewports->LinkToViewIdent(link) : link;
}

void CLitLinkManager::OnActorsAdded(CLitObject*, const std::vector<CLitActor*>& actors) {
    // There are two ways into the set: a link, which Activate and the icons deal with, or a
    // special actor that appears with its part, which OnToolTip looks for. Both are judged at the
    // time the actor is added.
    for (CLitActor* const actor : actors)
        if (actor->GetLink().IsDefined() || (actor->IsSpecialActor() && AppearsWithPart(*actor)))
            Add(actor);
}

void CLitLinkManager::OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>& actors,
                                      const std::set<CLitKAssyGroup*>&) {
    for (CLitActor* const actor : actors) {
        Remove(actor);
        // An actor that goes while it is shown for the mouse gets its former mode back at once.
        // Its entry has to go, too, or the next ShowTexts would still change an actor that has
        // left the scene.
        const auto shown = m_shownTexts.find(actor);
        if (shown == m_shownTexts.end()) continue;
        // It may come back, without the pointer.
        actor->SetVisibilityMode(shown->second);
        m_shownTexts.erase(shown);
    }
}

// Following

void CLitLinkManager::Activate(const CLitLink& link) {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    // A link is followed only where there is a viewport with a window; otherwise nobody hears of
    // it either.
    if (!link.IsDefined() || !viewport || !viewport->GetWindow()) return;
    // Following may lead to much else, even to letting go of this manager. The reference keeps it
    // alive until the observers have been told.
    const LitRef<CLitLinkManager> held(this);
    // A copy, since Follow rewrites the target. A link without m_bAutoLink is not followed here,
    // only announced as it is; with it, the announcement depends on what Follow returns.
    CLitLink activated = link;
    if (!link.m_bAutoLink || Follow(activated))
        Send(&CLitIObsLinkManager::OnLinkActivated, this, activated);
}

bool CLitLinkManager::Follow(CLitLink& link) {
    // A file that can be found wins over a scheme, so the scheme is taken from the target only
    // after the search.
    QString target = WithoutFileScheme(link.m_strValue);
    if (CLitIOManager* const io = m_pVornic->GetIOManager())
        if (const QString file = LitFindLinkedFile(*io, target, io->FindResourceFile(target));
            !file.isEmpty())
            target = file;
    const QString scheme = GetScheme(target);
    const QString rest = target.mid(scheme.size());
    // Keeps the document alive while a view or the animation changes below.
    const LitRef<CLitVornic> core(m_pVornic);
    bool isThere = true;
    if (scheme == u"view://" || scheme == u"config://")
        isThere = CLitUICommands(core->GetCurrentViewport(), core.get()).ActivateViewLink(rest);
    else if (scheme == u"next://" || scheme == u"previous://" || scheme == u"first://" ||
             scheme == u"last://")
        isThere = Step("ref:" + scheme.chopped(3));
    else if (scheme == u"marker://")
        isThere = GoToMarker(rest);
    else if (IsPlaying(scheme))
        isThere = PlayFrom(rest, scheme != u"play://");
    else {
        // The completed address goes into the link, and the spelling of the document is put aside.
        // If OpenFile leaves the completed form as it is, the old spelling returns; if it puts a
        // local path or a remote address there, that one stays for the observers.
        const QString typed = std::exchange(link.m_strValue, CompleteAddress(target));
        if (!OpenFile(link)) return false;
        // Who hears of it compares it with the links of the document.
        if (link.m_strValue == CompleteAddress(typed)) link.m_strValue = typed;
        return true;
    }
    constexpr int textNowhere = 70004;
    // The user is told, yet the result is true: a view or marker that isn't there doesn't keep the
    // observers from hearing of the link.
    if (!isThere) platform::tell(platform::text(textNowhere));
    return true;
}

bool LitHasTarget(const CLitVornic& core, const CLitLink& link) {
    const CLitIOManager* const io = core.GetIOManager();
    if (!io) return false;
    // From here on the order is that of Follow: file, view, playback, marker, address. Nothing is
    // shown, fetched or opened for the answer.
    const QString target = WithoutFileScheme(link.m_strValue);
    if (!io->FindResourceFile(target).isEmpty()) return true;
    const QString scheme = GetScheme(target);
    const QString rest = target.mid(scheme.size());
    if (scheme == u"view://" || scheme == u"config://") {
        const CLitViewportManager* const viewports = core.GetViewportManager();
        return viewports && viewports->FindViewByReference(rest);
    }
    // Has to come before the search for a marker, since an empty name or LIT_CURRENT_POSITION
    // means no marker at all.
    if (IsPlaying(scheme) && PlaysFromPresentTime(rest)) return true;
    if (scheme == u"marker://" || IsPlaying(scheme)) {
        const CLitKeyframer* const keyframer = core.GetKeyframer();
        return keyframer && keyframer->FindMarkerByReference(rest);
    }
    // The target is looked up as written in the link, before it is completed; a chapter that has
    // moved is then judged by its new place.
    const auto moved = io->m_movedChapters.find(target);
    const CLitURI address(moved != io->m_movedChapters.end() ? moved->second
                                                             : CompleteAddress(target));
    // Steps begin anywhere, and nobody knows who gets a letter.
    if (address.GetScheme() > LIT_SCHEME_CONFIG ||
        target.startsWith(u"mailto:", Qt::CaseInsensitive))
        return true;
    // What is left is a file or an address. It is searched for with LIT_PATH_LINK, as OpenFile
    // does when it resolves a path.
    return LitIsFound(*io, address, LIT_PATH_LINK);
}

bool CLitLinkManager::Step(const QString& reference) {
    // Tells the direction apart twice: which end of the views to go on from when there is no
    // neighbour, and whether a marker ahead is played to or jumped to.
    const bool forward = reference == u"ref:next" || reference == u"ref:last";
    const LitRef<CLitKKeyframer> keyframer(m_pVornic->GetKeyframer());
    // Another click while a step is played asks for the one after it, if there is one.
    if (keyframer && reference == u"ref:next")
        if (const std::int32_t target = keyframer->GetPlaybackTarget();
            float(target) > keyframer->GetTime() && target < keyframer->GetLastMarkerTime())
            keyframer->SetTimePos(float(target), this, true);
    // With markers at 0, 50 and 100 and a step from 0 to 50 that has come to 20, another
    // "ref:next" has just put the time to 50, so that the search starts there. On the way to the
    // last marker the time is left alone.
    const CLitMarker* const marker =
        keyframer ? keyframer->FindMarkerByReference(reference) : nullptr;
    const bool isViewShown = !m_pVornic->IsAnimationMode() || m_pVornic->IsViewInAnimation();
    // People go on from what they see. A document may open with a view, or have nothing else.
    if (!marker || (isViewShown && HasOtherViews(*m_pVornic))) {
        CLitUICommands commands(m_pVornic->GetCurrentViewport(), m_pVornic);
        // When the reference leads to no view, the steps go round: after the last view comes the
        // first, and before the first comes the last.
        return commands.ActivateViewLink(reference) ||
               commands.ActivateViewLink(forward ? QStringLiteral("ref:first")
                                                 : QStringLiteral("ref:last"));
    }
    // A marker ahead is played to, one behind is jumped to. At 70, "ref:next" with a marker at 100
    // plays from 70 to 100, while "ref:previous" with one at 50 sets the time to 50. "ref:last"
    // also jumps if its marker lies behind the present time.
    const std::int32_t time = marker->GetTime(), present = std::int32_t(keyframer->GetTime());
    if (forward && time >= present) {
        keyframer->Stop();
        m_pVornic->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        keyframer->Start(true, false, std::int32_t(keyframer->GetTime()), time);
        return true;
    }
    const auto command = LitMake<CLitCmdChangeTimePos>(keyframer);
    command->SetFrame(time);
    command->Push();
    return true;
}

bool CLitLinkManager::GoToMarker(const QString& label) {
    const LitRef<CLitKKeyframer> keyframer(m_pVornic->GetKeyframer());
    const CLitMarker* const marker = keyframer ? keyframer->FindMarkerByReference(label) : nullptr;
    // False lets Follow tell the user that the link leads nowhere.
    if (!marker) return false;
    const auto command = LitMake<CLitCmdChangeTimePos>(keyframer);
    command->SetFrame(marker->GetTime());
    command->Push();
    return true;
}

bool CLitLinkManager::PlayFrom(const QString& label, bool toNextMarker) {
    const LitRef<CLitKKeyframer> keyframer(m_pVornic->GetKeyframer());
    if (!keyframer) return false;
    const bool fromPresentTime = PlaysFromPresentTime(label);
    const CLitMarker* const marker =
        fromPresentTime ? nullptr : keyframer->FindMarkerByReference(label);
    // Decided before anything is stopped: a link to an unknown marker leaves a running animation
    // as it is.
    if (!marker && !fromPresentTime) return false;
    // -1 says that there is no time to go to: the command is left out and StartAgain goes on from
    // the present time. With a marker, the time is set first and Start plays from there.
    const std::int32_t time = marker ? marker->GetTime() : -1;
    keyframer->Stop();
    m_pVornic->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    if (time >= 0) {
        // Applied directly, whereas Step and GoToMarker push the same command.
        const auto command = LitMake<CLitCmdChangeTimePos>(keyframer);
        command->SetFrame(time);
        command->Apply();
    }
    constexpr int CROSS = 11001;
    if (CLitViewport* const viewport = m_pVornic->GetCurrentViewport()) viewport->SetCursor(CROSS);
    // Who asks for a marker at the end wants to see that one.
    if (time >= 0)
        keyframer->Start(toNextMarker);
    else
        keyframer->StartAgain(toNextMarker);
    return true;
}

bool CLitLinkManager::OpenFile(CLitLink& link) {
    const CLitIOManager* const io = m_pVornic->GetIOManager();
    if (!io) return false;
    // Override cursors pile up in Qt, so each one set must be taken back. The guard does so on
    // every way out of the method.
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto end = qScopeGuard([] { QGuiApplication::restoreOverrideCursor(); });
    const LitRef<CLitVornic> core(m_pVornic);
    const QString target = link.m_strValue;
    const CLitURI address(target);
    CLitURI local;
    // A path that can't be resolved stays in the link as it was, and OpenWithSystem then reports
    // it if no such file exists.
    if (address.GetKind() != LIT_URI_URL) {
        if (io->ResolveURI(address, LIT_PATH_LINK, local)) link.m_strValue = local.ToString();
    } else if (IsForOtherPrograms(target)) {
        const bool isFetched = CLitIO::DownloadResource(address, local);
        // A failed download ends here with a report and false, so nobody hears of the link. If a
        // page came instead, the address stays in the link and goes on to the browser.
        const CFennixGUIServices* const services = CFennixGUIServices::Instance();
        // A page in place of the file, such as one to sign on, is for the browser.
        if (!isFetched && !(services && services->GetLastDownload().m_bIsPage)) {
            LitReportNotFetched(core.get(), target);
            return false;
        }
        if (isFetched) link.m_strValue = local.ToString();
    }
    // Has to wait until the link holds the local copy, because the content of an "xml" file may
    // decide.
    const bool isDocument = LeadsToDocument(link);
    // A copy in the cache isn't the document: nobody would find again what is saved there.
    if (isDocument && address.GetKind() == LIT_URI_URL)
        link.m_strValue = target;
    else if (const QString remote = LitRemoteFolders::Instance().FindAddress(link.m_strValue);
             isDocument && !remote.isEmpty())
        link.m_strValue = remote;
    // A document is not opened here. It stays in the link for the observers, who recognize it with
    // GetDocument.
    if (!isDocument) OpenWithSystem(link.m_strValue);
    return true;
}

QString CLitLinkManager::GetDocument(const CLitLink& link) {
    // Completed in the same way as in Follow, so that both judge the same text. After a fetched
    // "xml" that is no document, the link holds the local path, and its content gives the same
    // answer again.
    const CLitLink complete(CompleteAddress(WithoutFileScheme(link.m_strValue)));
    return LeadsToDocument(complete) ? complete.m_strValue : QString();
}

void CLitLinkManager::OpenWithSystem(const QString& target) {
    const QUrl address = GetAddress(target);
    // The order of the tests matters: first whether the file exists, then whether it is a program,
    // and only then is it handed to the system.
    if (address.isLocalFile() && !QFileInfo::exists(address.path()))
        return LitReportFileError(m_pVornic, LIT_FILE_MISSING, {target});
    if (address.isLocalFile() && IsProgram(address.path())) {
        constexpr int textProgram = 70003;
        const auto error =
            LitMake<CLitError>(CLitError::LIT_FILE_FAILED, platform::text(textProgram, {target}));
        return m_pVornic->Send(&CLitIObsError::OnError, m_pVornic, error.get());
    }
    // Before the file is opened, since the other program finds out then whether it may write.
    if (address.isLocalFile()) ProtectPassingFile(address.path());
    // If this fails, a file is reported as one of unknown kind and an address with a common scheme
    // as not opened. Other schemes pass in silence, as something around the player may deal with
    // them.
    if (QDesktopServices::openUrl(address)) return;
    if (address.isLocalFile())
        LitReportFileError(m_pVornic, LIT_FILE_UNKNOWN_KIND, {target});
    else if (IsForEveryone(address))
        LitReportFileError(m_pVornic, LIT_ADDRESS_NOT_OPENED, {target});
}

LitRef<CLitTexture> CLitLinkManager::GetLinkIcon(const CLitLink& link) const {
    CLitTextureManager* const textures = m_pVornic ? m_pVornic->GetTextureManager() : nullptr;
    if (!textures) return {};
    constexpr int CHAIN = 11155, WEB = 11156, CAMERA = 11228, MARKER = 11229;
    // Lower case is for comparing only; the file icons get the path as it is spelled in the link.
    const QString target = link.m_strValue.toLower();
    const QString scheme = GetScheme(target);
    if (scheme.isEmpty() || scheme == u"file://") {
        CLitFileIcons& icons = CLitFileIcons::Instance();
        const QString file = StripScheme(link.m_strValue);
        if (const int index = target.startsWith(u"www.") ? 0 : icons.GetIconIndex(file))
            return textures->CreateTexture(textures->GetBitmapImage(
                icons.DrawIcon(file), QStringLiteral("Icon%1").arg(index), true));
    }
    int icon = CHAIN;
    if (target.startsWith(u"http:") || target.startsWith(u"https:") || target.startsWith(u"www.") ||
        target.endsWith(u".com"))
        icon = WEB;
    else if (scheme == u"view://" || scheme == u"config://")
        icon = CAMERA;
    else if (scheme == u"marker://")
        icon = MARKER;
    return textures->GetBitmapResourceTexture(icon, true);
}

// Texts that appear with their part

void CLitLinkManager::OnToolTip(CLitObject*, CLitActor* actor) {
    if (!m_pVornic || !actor) return;
    std::vector<CLitActor*> texts;
    for (const LitRef<CLitActor>& linked : m_linked) {
        const auto& anchors = linked->GetAnchorMap();
        if (std::ranges::none_of(
                anchors, [actor](const auto& entry) { return entry.second->GetOwner() == actor; }))
            continue;
        // A hidden text may be shown, and one that is already shown for the mouse stays ours.
        // Without the first test it would count as visible, drop out of the list and vanish at the
        // next call. Texts that are visible for other reasons are left alone.
        const bool isOurs = m_shownTexts.contains(linked) || !linked->IsVisible();
        if (isOurs && AppearsWithPart(*linked)) texts.push_back(linked.get());
    }
    // Annotations under the mouse keep what is shown.
    if (!texts.empty() || !actor->IsSpecialActor()) ShowTexts(texts);
}

void CLitLinkManager::ShowTexts(const std::vector<CLitActor*>& texts) {
    // The new state in full: what is in it will be shown, what was shown and isn't in it goes
    // back.
    std::map<LitRef<CLitActor>, std::int32_t> shown;
    for (CLitActor* const text : texts) {
        // A text that is already shown keeps the mode noted at first. Its present mode is
        // LIT_MODE_SHOWN, and noting that would leave it visible for good.
        const auto known = m_shownTexts.find(text);
        shown.emplace(text,
                      known != m_shownTexts.end() ? known->second : text->GetVisibilityMode());
    }
    // Resting on the same part calls this again and again; the same texts with the same modes need
    // no command.
    if (shown == m_shownTexts) return;
    const auto command = LitMake<CLitCmdChangeVisibility>(m_pVornic->GetViewportManager());
    // Former modes first, then the shown ones. If A was shown and now A and B are to be, A is set
    // back and then shown again together with B.
    for (const auto& [text, mode] : m_shownTexts)
        command->SetActorVisibility(text.get(), mode);
    for (const auto& [text, mode] : shown)
        command->SetActorVisibility(text.get(), LIT_MODE_SHOWN);
    // Stored before the command is applied, so that a call that comes back here meanwhile finds
    // the new state.
    m_shownTexts = std::move(shown);
    command->m_bKeepGhosts = true; // the pointer is all that has moved
    command->Apply();
}
