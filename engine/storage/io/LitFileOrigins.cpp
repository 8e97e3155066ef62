/*
 * Keeps track of where a document's files come from and asks the user before a package takes in
 * those that aren't its own. While a document is read or changed, the Add methods collect its own
 * files and folders and the sources of its content. ConfirmPacking and ConfirmResources later hold
 * content and resources against these sets through IsOwn, and ask about the rest. Paths are
 * compared as plain texts, so both sides must first be resolved by LitGetOrigin or LitGetRealPath.
 * The answers stay in m_answers for later saves, but are put back when the user gives up.
 */
#include "engine/storage/io/LitFileOrigins.h"

#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Folders.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QDir>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <QStandardPaths>

#include <algorithm>
#include <optional>
#include <utility>

using platform::PromptAnswer;
using platform::PromptButtons;

namespace {

// The set hands over the names sorted and each once; LitListFiles shortens a long list.
PromptAnswer AskAbout(const std::set<QString>& files, int text, PromptButtons buttons,
                      std::optional<PromptAnswer> onReturn = {}) {
    const QStringList names(files.begin(), files.end());
    return platform::ask({.text = HidePasswords(platform::text(text, {LitListFiles(names)})),
                          .buttons = buttons,
                          .onReturn = onReturn});
}

} // namespace

// Works upwards until it meets something that exists, resolves that, and adds the missing names
// again. If "/data/link" leads to "/store" and holds no folder "new", then "/data/link/new/a.png"
// becomes "/store/new/a.png". An empty path stays empty and doesn't turn into the current folder.
QString LitGetRealPath(const QString& path) {
    if (path.isEmpty()) return {};
    QFileInfo file(ToSystemPath(path));
    // Links that lead nowhere say where it would be, unless they lead to each other.
    constexpr int MOST_LINKS = 40;
    // A link without a target doesn't count as existing, so canonicalFilePath() would give nothing
    // for it. The limit ends circles of links.
    for (int links = 0; !file.exists() && file.isSymLink() && links < MOST_LINKS; ++links)
        file.setFile(file.symLinkTarget());
    if (file.exists()) return file.canonicalFilePath();
    // Such are addresses on the web, and the places of files on other systems.
    if (file.isRelative() && !file.dir().exists()) return file.filePath();
    return QDir::cleanPath(LitGetRealPath(file.path()) + u'/' + file.fileName());
}

// The address comes first, so that a downloaded file is known by it and not by the place of its
// copy.
QString LitGetOrigin(const QString& path) {
    const QString address = LitRemoteFolders::Instance().FindAddress(path);
    return address.isEmpty() ? LitGetRealPath(path) : address;
}

QString LitGetVisibleName(const QString& file) {
    QString name = CLitIO::GetFileName(file);
    // "..plan.png" becomes "plan.png"; a name of dots alone becomes empty.
    while (name.startsWith(u'.'))
        name.remove(0, 1);
    return name;
}

QString LitGetWay(const QString& folder, const QString& file) {
    const QString place = LitGetRealPath(file);
    const QString way = QDir(LitGetRealPath(folder)).relativeFilePath(place);
    // A way that climbs up to the root ends with the whole path: from "/home/a" to "/mnt/p.png" it
    // is "../../mnt/p.png", so the file is returned as given. From "/home/a/docs" to
    // "/home/a/pics/p.png" it is "../pics/p.png", which is kept.
    return way.endsWith(place) ? file : way;
}

bool LitIsInFolder(const QString& file, const QString& folder) {
    // The slash at the end keeps "/data/maps2/a.png" out of "/data/maps".
    const QString start = folder.endsWith(u'/') ? folder : folder + u'/';
    // The search for hidden names starts at the slash that ends the folder, so the folder itself
    // may be hidden: "/home/u/.work" holds "/home/u/.work/a.png", but not
    // "/home/u/.work/.tmp/a.png". An empty folder must be refused, as it would become "/" and hold
    // every absolute path.
    return !folder.isEmpty() && file.startsWith(start) && file.indexOf(u"/.", start.size() - 1) < 0;
}

bool LitIsPicture(const QString& path) {
    const QString extension = CLitIO::GetExtension(path).toLower();
    return CLitIO::IsImageFileExtension(path) || extension == u"svg" || extension == u"css";
}

bool LitIsPassingFile(const QString& path) {
    const QString file = LitGetRealPath(path);
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    return !file.isEmpty() &&
           (LitIsInFolder(file, LitGetRealPath(preferences.GetPathFolderWork())) ||
            LitIsInFolder(file, LitGetRealPath(preferences.GetPathFolderCache())));
}

bool LitIsMadeForLook(const QString& path) {
    const QString file = LitGetRealPath(path);
    // Unlike LitIsInFolder, this accepts hidden names on the way, which are just what the test
    // below looks for. A location that the system doesn't name gives an empty path, which would
    // otherwise match all absolute ones.
    const auto isBelow = [&file](const QString& folder) {
        const QString real = LitGetRealPath(folder);
        return !real.isEmpty() && file.startsWith(real + u'/');
    };
    if (isBelow(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation)))
        return true;
    // People work in the temporary folder, too; what is made for a look is hidden or protected, or
    // its maker has removed it since.
    const QString temporary = platform::temporaryFolder();
    // An existing, writable "/tmp/plan.vrk" is taken for the user's work, while
    // "/tmp/.mail/plan.vrk" counts as made for a look.
    return isBelow(temporary) && (!LitIsInFolder(file, LitGetRealPath(temporary)) ||
                                  IsWriteProtected(file) || !QFileInfo::exists(file));
}

QStringList LitListOwnStyleSheets(const QString& drawing) {
    const QString folder = LitGetRealPath(CLitIO::GetFolder(drawing));
    QStringList sheets = LitListStyleSheets(drawing);
    // Both tests use the real path, so a link beside the drawing that leads out of its folder, or
    // to another kind of file, is dropped. The remaining entries keep the form in which they were
    // listed.
    sheets.removeIf([&folder](const QString& sheet) {
        const QString file = LitGetRealPath(sheet);
        return !LitIsPicture(file) || !LitIsInFolder(file, folder);
    });
    return sheets;
}

void LitFileOrigins::AddOpened(const QString& path) {
    // From now on the confirmations below ask; before that they let everything pass.
    m_bHasRead = true;
    AddChosen(path);
    // A package brings all that it needs; beside it lies whatever else was downloaded.
    if (CLitIO::GetExtension(path).toLower() == GetPackageExtension()) return;
    const QString address = LitRemoteFolders::Instance().FindAddress(path);
    // The folder is resolved, not the document: if the document itself is a link, the folder in
    // which the link lies becomes its own. For a download it is the folder of the address.
    const QString folder = CLitIO::GetFolder(
        address.isEmpty() ? LitGetRealPath(CLitIO::GetFolder(path)) + u'/' : address);
    const QString home = LitGetRealPath(QDir::homePath());
    // The home folder, and those above it such as "/home" or "/", would make nearly all of the
    // user's files count as the document's own.
    if (folder != home && !LitIsInFolder(home, folder)) {
        m_ownFolders.insert(folder);
        return;
    }
    // Everything that the user has lies below that one.
    const QString title = folder + u'/' + CLitIO::GetFileTitle(path) + u'.';
    // So "plan.vrkXml" in the home folder brings only itself and "plan.vrkGeom", besides the style
    // sheets that AddChosen has found.
    m_ownFiles.insert(title + GetDocumentXmlExtension(false));
    m_ownFiles.insert(title + GetGeometryExtension(false));
}

void LitFileOrigins::AddChosen(const QString& path) {
    const CLitURI place(path);
    // The key must have the form in which IsOwn later gets the file: an escaped address, or the
    // origin of a path. A drawing's own style sheets are entered too, so that nobody is asked
    // about them separately.
    m_ownFiles.insert(place.GetKind() == LIT_URI_URL ? place.GetEscapedURL() : LitGetOrigin(path));
    for (const QString& sheet : LitListOwnStyleSheets(path))
        m_ownFiles.insert(LitGetOrigin(sheet));
}

void LitFileOrigins::AddContent(const QString& path) {
    m_bHasRead = true;
    // Only noted as a source, not made the document's own: ConfirmPacking asks about it unless
    // another rule covers it.
    if (const QString file = LitGetOrigin(path); !file.isEmpty()) m_content.insert(file);
}

void LitFileOrigins::AddUnpacked(const QString& folder) {
    m_ownFolders.insert(LitGetRealPath(folder));
}

void LitFileOrigins::AddReference(const QString& path, const QString& reference) {
    // The reference is what the document says, the path what it was resolved to. GetReference
    // finds the path only in the same spelling.
    if (!CLitURI(reference).IsRelative()) m_namedInFull.insert(path);
}

QString LitFileOrigins::GetReference(const QString& path, const QString& documentPath) const {
    const CLitURI file(path);
    // Without a document path there is nothing to start from, so the path stays as it is.
    if (documentPath.isEmpty() || file.IsRelative() || m_namedInFull.contains(path)) return path;
    const QString way = file.MakeRelative(CLitURI(documentPath));
    return way.startsWith(u"./") ? way.sliced(2) : way;
}

QStringList LitFileOrigins::ListOwnFolders() const {
    QStringList folders = GetDataPathSet().GetExtraFolders();
    folders << platform::resourcesFolder() << CLitPreferences::GetInstance().GetPathFolderMaps();
    for (std::int32_t kind = LIT_PATH_GLOBAL; kind <= LIT_PATH_OTHER; ++kind)
        if (const auto* const list = GetDataPathSet().GetList(kind))
            for (const LitRef<CLitPropDataPath>& entry : list->GetValue())
                folders << entry->GetValue();
    // Done before the folders are resolved, which needs the file system for each. Empty entries
    // may remain, since LitIsInFolder finds nothing in them.
    folders.removeDuplicates();
    for (QString& folder : folders)
        folder = LitGetRealPath(folder);
    return folders;
}

// Expects the file as LitGetOrigin gives it, and the folders from ListOwnFolders, which callers
// fetch once for all their files.
bool LitFileOrigins::IsOwn(const QString& file, const QStringList& folders) const {
    if (m_ownFiles.contains(file) || m_answers.m_agreed.contains(file) || platform::wasChosen(file))
        return true;
    const auto holds = [&file](const QString& folder) { return LitIsInFolder(file, folder); };
    // Ten thousand packages may have been unpacked: the file's own folders are fewer.
    for (QString folder = file; folder.size() > 1;) {
        // For "/a/b/c.png" this looks up "/a/b", then "/a".
        folder = CLitIO::GetFolder(folder);
        // Finding the folder isn't enough: with "/data" as an own folder, "/data/.x/a.png" is
        // still foreign, unless "/data/.x" is entered itself.
        if (m_ownFolders.contains(folder) && holds(folder)) return true;
    }
    return std::ranges::any_of(folders, holds);
}

bool LitFileOrigins::ConfirmPacking(std::vector<LitPackageResource>& resources,
                                    QSet<QString>& geometry) {
    // The set is emptied here and serves as the result from now on, so on each return it holds
    // only files that the package is to name.
    const QSet<QString> sources = std::exchange(geometry, {});
    if (!m_bHasRead) return true;
    constexpr int contentText = 71136;
    // Restores the former answers on each return before commit(), also when the user agrees to the
    // content and then cancels the question about resources.
    QScopedValueRollback answers(m_answers);
    const QStringList folders = ListOwnFolders();
    std::set<QString> foreign;
    for (const QString& file : m_content)
        if (!IsOwn(file, folders)) foreign.insert(file);
    // For a script, foreign sources of geometry are taken off the list of questions and named in
    // the package instead. Files in the work or cache folder are not, because such a name would
    // soon lead nowhere.
    if (!foreign.empty() && platform::Unattended::isScriptAtWork())
        for (const QString& file : sources)
            if (!LitIsPassingFile(file) && foreign.erase(LitGetOrigin(file))) geometry.insert(file);
    if (!foreign.empty() &&
        AskAbout(foreign, contentText, PromptButtons::YesNo) != PromptAnswer::Yes)
        return false;
    // Must come before the resources are checked: IsOwn accepts agreed files, so a file that is
    // both content and resource is asked about once.
    m_answers.m_agreed.merge(foreign);
    if (!ConfirmResources(resources)) return false;
    answers.commit();
    return true;
}

bool LitFileOrigins::ConfirmResources(std::vector<LitPackageResource>& resources) {
    if (!m_bHasRead) return true;
    constexpr int resourcesText = 71135;
    // Who gives up has answered nothing.
    QScopedValueRollback answers(m_answers);
    const QStringList folders = ListOwnFolders();
    // Pictures that the program makes for a document are there, or in the document's folder below.
    const QString work = LitGetRealPath(CLitPreferences::GetInstance().GetPathFolderWork());
    const auto isMade = [&work](const QString& file) {
        return CLitIO::GetFolder(file) == work || CLitIO::FindWorkFolder(file);
    };
    // A reference into m_answers, so the rollback above covers what is added through it.
    std::set<QString>& leftOut = m_answers.m_leftOut;
    // `foreign` keeps all files that aren't the document's own, even those refused earlier. Only
    // the ones without an answer go on to `shown` and `others`, which are asked about separately.
    // Resources that don't exist as files raise no question.
    std::set<QString> foreign, shown, others;
    for (const LitPackageResource& resource : resources)
        if (const QString file = LitGetOrigin(resource.m_path);
            QFileInfo(resource.m_path).isFile() && !IsOwn(file, folders) && !isMade(file))
            foreign.insert(file);
    for (const QString& file : foreign)
        if (!leftOut.contains(file))
            (LitIsPicture(file) || CLitIO::GetExtension(file).toLower() == GetPackageExtension()
                 ? shown
                 : others)
                .insert(file);
    // False only when the user cancels. Yes and No both go on, and the files move to the set of
    // that answer.
    const auto ask = [&](std::set<QString>& files, PromptAnswer onReturn) {
        if (files.empty()) return true;
        const PromptAnswer answer =
            AskAbout(files, resourcesText, PromptButtons::YesNoCancel, onReturn);
        if (answer == PromptAnswer::Cancel) return false;
        (answer == PromptAnswer::Yes ? m_answers.m_agreed : leftOut).merge(files);
        return true;
    };
    // A document is nothing without its pictures and chapters, so these stay unless the user says
    // otherwise. Anything else may be a private file that a stranger's document has named. A
    // script, which may be a stranger's, has nobody who reads the question.
    const bool isRead = !platform::Unattended::isScriptAtWork();
    // Cancelling the first question skips the second; cancelling the second also discards the
    // answer to the first.
    if (!ask(shown, isRead ? PromptAnswer::Yes : PromptAnswer::No) ||
        !ask(others, PromptAnswer::No))
        return false;
    answers.commit();
    std::erase_if(resources, [&](const LitPackageResource& resource) {
        const QString file = LitGetOrigin(resource.m_path);
        // Being left out once isn't enough: a file refused earlier and chosen by the user since
        // then is the document's own, so it isn't in `foreign` and stays in the package.
        const bool isLeftOut = foreign.contains(file) && leftOut.contains(file);
        if (isLeftOut)
            CLitXmlLog::Instance().WriteMessage("*** WARNING *** : file not packed : " + file);
        return isLeftOut;
    });
    return true;
}
