#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "Fennix/net/LitRemoteFile.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitXmlLog.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace {

/// Documents come from everywhere: inside, paths have forward slashes.
QString WithSlashes(QString path) { return path.replace(u'\\', u'/'); }

QString Join(const QString& folder, const QString& path) {
    return QDir::cleanPath(WithSlashes(folder) + u'/' + path);
}

/// By which a file is looked for that isn't at its place. A page's address is no such name.
QString GetSoughtName(const QString& path) {
    return path.startsWith(u"www.", Qt::CaseInsensitive) ? path : CLitIO::GetFileName(path);
}

/// The file below the folder: by its way there, else by its name alone. Empty when there is none.
QString FindBelow(const QString& folder, const QString& relativePath, const QString& name) {
    if (folder.isEmpty()) return {};
    for (const QString& path : {relativePath, name})
        if (const QString found = path.isEmpty() ? QString() : CLitIO::FindPath(Join(folder, path));
            !found.isEmpty())
            return found;
    return {};
}

} // namespace

void CLitIOManager::AddPath(const QString& folder) {
    if (!folder.isEmpty() && !m_pathList.contains(folder)) m_pathList << folder;
}

void CLitIOManager::AddResources(const std::map<QString, QString>& resources, bool isOwn) {
    // Documents inside this one have files of the same names.
    if (!isOwn) m_resourcesOf[m_pathList.last()] = resources;
    for (const auto& [reference, path] : resources)
        if (isOwn) m_resources[reference] = path;
}

QString CLitIOManager::FindOwnFile(const QString& document, const QString& reference) {
    // Pictures that the program itself holds.
    if (reference.isEmpty() || reference.contains(u"%QM%")) return {};
    const QString folder = CLitIO::GetFolder(document);
    const std::map<QString, QString>& unpacked = m_resourcesOf[folder];
    // What has an address is there only if it was packed.
    if (reference.contains(u"://") && !unpacked.contains(reference)) return {};
    const QString path = WithSlashes(reference);
    const bool isRelative = CLitURI(path).IsRelative();
    const QString name = CLitIO::GetFileName(path);
    const auto known = unpacked.find(reference);
    QString file = known != unpacked.end() ? known->second
                   : isRelative            ? QString()
                                           : CLitIO::FindPath(path);
    if (file.isEmpty()) file = LitRemoteFolders::Instance().Fetch(folder, isRelative ? path : name);
    if (file.isEmpty()) file = FindBelow(folder, isRelative ? path : QString(), name);
    if (!file.isEmpty()) m_resources[file] = file;
    return file;
}

void CLitIOManager::SetOwnFile(const QString& document, const QString& reference,
                               const QString& file) {
    m_resourcesOf[CLitIO::GetFolder(document)][reference] = file;
}

void CLitIOManager::PushFolder(const CLitURI& file) {
    const QString folder = file.IsFile() ? CLitIO::GetFolder(file.ToString()) : file.ToString();
    const bool isRelative = CLitURI(folder, false).IsRelative() && !m_folders.isEmpty();
    m_folders << (isRelative ? Join(m_folders.last(), folder) : WithSlashes(folder));
}

void CLitIOManager::PopFolder() {
    if (!m_folders.isEmpty()) m_folders.removeLast();
}

QStringList CLitIOManager::ListOwnFolders() const {
    QStringList folders;
    if (!m_folders.isEmpty()) folders << m_folders.last();
    for (const QString& document : {m_projectFiles.m_product, GetDocumentPath()})
        if (!document.isEmpty()) folders << CLitIO::GetFolder(document);
    return folders + m_pathList;
}

bool CLitIOManager::ResolvePath(const CLitURI& reference, std::int32_t kind, CLitURI& resolved,
                                bool& foundInDataPath, bool verify, bool useDataPaths,
                                std::int32_t missing) const {
    foundInDataPath = false;
    if (reference.GetKind() == LIT_URI_URL || reference.GetKind() == LIT_URI_NONE) {
        resolved = reference;
        // Whoever fetches it asks for the login.
        return !verify || CheckURLExists(reference, LitLockedResource::PRESENT);
    }
    const QString path = WithSlashes(reference.ToString());
    const auto found = [&resolved](const QString& place) {
        if (!place.isEmpty()) resolved = CLitURI(place);
        return !place.isEmpty();
    };
    const bool isRelative = reference.IsRelative();
    if (!isRelative && found(verify ? CLitIO::FindPath(path) : path)) return true;

    const QString relativePath = isRelative ? path : QString();
    const QString name = GetSoughtName(path);
    const QStringList folders = ListOwnFolders();
    const auto isIn = [&](const QStringList& places) {
        return !name.isEmpty() && std::ranges::any_of(places, [&](const QString& folder) {
            return found(FindBelow(folder, relativePath, isRelative ? QString() : name));
        });
    };
    LitRemoteFolders& remote = LitRemoteFolders::Instance();
    if (verify && !name.isEmpty() && !folders.isEmpty() && remote.Contains(folders.first())) {
        // What came in a package needn't be fetched. Of a file that its author had elsewhere, the
        // name leads to the copy beside the document.
        if (isIn(m_pathList)) return true;
        if (found(remote.Fetch(folders.first(), isRelative ? path : name))) return true;
    }
    if (isIn(folders)) return true;

    const auto* const list = GetDataPathSet().GetList(kind);
    if (useDataPaths && !name.isEmpty()) {
        QStringList dataPaths = verify ? GetDataPathSet().GetExtraFolders() : QStringList();
        if (list)
            for (const LitRef<CLitPropDataPath>& entry : list->GetValue())
                dataPaths << entry->GetValue();
        if (!verify && !dataPaths.isEmpty()) {
            foundInDataPath = true;
            return found(Join(dataPaths.first(), path));
        }
        for (const QString& folder : dataPaths)
            if (found(FindBelow(folder, relativePath, name))) return foundInDataPath = true;
    }
    if (!verify && isRelative && !path.isEmpty() && !folders.isEmpty()) {
        // Nobody can put it where a package is unpacked, but beside the package.
        const auto place = std::ranges::find_if_not(folders, &LitIsPassingFile);
        return found(Join(place != folders.end() ? *place : folders.first(), path));
    }

    if (missing == LIT_MISSING_IGNORED) return false;
    CLitXmlLog::Instance().WriteMessage(
        (useDataPaths && !list ? QStringLiteral("CLitIOManager::ResolvePath(). Cannot resolve '%1"
                                                ". Empty datapath")
                               : QStringLiteral("CLitIOManager::ResolvePath() : NOT found '%1' !"))
            .arg(reference.ToString()));
    return false;
}

bool CLitIOManager::ResolveURI(const CLitURI& reference, std::int32_t kind, CLitURI& resolved,
                               bool verify, bool useDataPaths, std::int32_t missing) const {
    bool foundInDataPath = false;
    return ResolvePath(reference, kind, resolved, foundInDataPath, verify, useDataPaths, missing);
}

void CLitIOManager::FetchResources(const std::vector<QString>& references) {
    const QString folder = CLitIO::GetFolder(GetNamingPath());
    if (!LitRemoteFolders::Instance().Contains(folder)) return;
    for (const QString& reference : references) {
        if (reference.isEmpty() || reference.contains(u"%QM%") || reference.contains(u"://") ||
            !FindResourceFile(reference).isEmpty())
            continue;
        const QString path = WithSlashes(reference);
        const auto moved = m_movedChapters.find(reference);
        const QString file = LitRemoteFolders::Instance().Fetch(
            folder, moved != m_movedChapters.end() ? moved->second
                    : CLitURI(path).IsRelative()   ? path
                                                   : CLitIO::GetFileName(path));
        if (file.isEmpty()) continue;
        SetResource(reference, file);
        m_movedChapters.erase(reference);
    }
}

QString CLitIOManager::SetChosenFile(const QString& path) {
    const QString former = FindResourceFile(path);
    const QFileInfo file(path);
    if (!file.isAbsolute() || !file.isFile()) return former;
    // Where the document names it already, no step to undo says that it has changed.
    CLitCommandManager* const commands = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    if (commands && HasResource(path)) commands->SetModified();
    SetResource(path, path);
    return former;
}

QString CLitIOManager::FindResourceFile(const QString& reference, std::int32_t missing) const {
    // Pictures that the program itself holds.
    if (reference.contains(u"%QM%")) return {};
    QString path = reference;
    if (path.startsWith(u"file://", Qt::CaseInsensitive)) path.remove(0, 7);
    if (path.isEmpty()) return {};
    const bool isKnown = HasResource(path);
    if (isKnown) {
        const QString& file = m_resources.at(path);
        if (CLitIO::PathExists(file)) return file;
        // People tidy up, also what was unpacked for a document that is open.
        if (std::ranges::any_of(m_workFolders, [&file](const CLitIO::WorkFolder& folder) {
                return file.startsWith(*folder + u'/');
            })) {
            for (const CLitIO::WorkFolder& folder : m_workFolders)
                CLitIO::RestoreWorkFolder(*folder);
            m_packedFiles.RestoreUnpacked(m_knownPasswords);
            if (CLitIO::PathExists(file)) return file;
            if (const QString copy = m_packedFiles.Restore(path, m_knownPasswords); !copy.isEmpty())
                return copy;
        }
    }
    // Other addresses lead elsewhere, whatever is called the same here.
    if (path.contains(u"://")) return {};

    path = WithSlashes(path);
    const bool isRelative = CLitURI(path).IsRelative();
    const QString name = GetSoughtName(path);
    // Files of the same name may have come each with the folder that it lay in.
    const QString relativePath =
        isRelative ? path : CLitIO::GetFileName(CLitIO::GetFolder(path)) + u'/' + name;
    // What a package brought of it is known above.
    if (!isRelative)
        if (const QString found = CLitIO::FindPath(path); !found.isEmpty()) return found;
    // The document means one that is gone: others of the same name mean nothing.
    if (isKnown) return {};
    for (const QString& folder : m_pathList)
        if (const QString found =
                m_resourcesOf.contains(folder) ? QString() : FindBelow(folder, relativePath, name);
            !found.isEmpty())
            return found;

    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    // It may name files from elsewhere.
    for (const QString& document : {m_projectFiles.m_product, GetDocumentPath()}) {
        const QString own = document.isEmpty() ? QString() : CLitIO::GetFolder(document);
        if (const QString found = FindBelow(own, relativePath, name); !found.isEmpty())
            return found;
    }
    for (const QString& folder : {preferences.GetPathFolderMaps(), preferences.GetPathFolderWork()})
        if (const QString found = FindBelow(folder, {}, name); !found.isEmpty()) return found;
    // From a copy of a project, "../../former/manuals/a.txt" led to the file of the former one:
    // here it is "../manuals/a.txt".
    QStringList way = QDir::cleanPath(path).split(u'/');
    for (qsizetype up; (up = way.lastIndexOf(u"..")) >= 0 && up + 2 < way.size();) {
        way.remove(up, 2);
        if (const QString found =
                FindBelow(CLitIO::GetFolder(GetDocumentPath()), way.join(u'/'), {});
            !found.isEmpty())
            return found;
    }

    if (missing != LIT_MISSING_IGNORED && !reference.contains(u"://"))
        CLitXmlLog::Instance().WriteMessage(
            (missing == LIT_MISSING_ERROR
                 ? QStringLiteral("*** ERROR *** : Can't find resource file : ")
                 : QStringLiteral("*** WARNING *** : Can't find resource file : ")) +
            reference);
    return {};
}
