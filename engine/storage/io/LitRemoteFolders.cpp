/*
 * Maps cache folders to the remote folders that their documents came from, and fetches
 * neighbouring files from there on demand. Add registers a folder by the address of one file in
 * it; Fetch, Has and Provide resolve references against that address and share the noted answers
 * until the next Add. Pictures named by full address go another way: AwaitPicture starts a fetch
 * in the background, and OnPictureFetched sets the waiting properties again. The free functions at
 * the end combine both with the local search of CLitIOManager.
 */
#include "engine/storage/io/LitRemoteFolders.h"

#include "engine/document/core/LitVornic.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitDownloads.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/net/LitLogins.h"
#include "Fennix/net/LitRemoteFile.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/services/LitXmlLog.h"

namespace {

/// The document that the object belongs to.
CLitVornic* FindCore(const CLitModifiable& object) {
    if (const auto* const viewport = dynamic_cast<const CLitViewport*>(&object))
        return viewport->GetVornic();
    const auto* const handler = dynamic_cast<const CLitVornicHandler*>(&object);
    return handler ? handler->GetVornic() : nullptr;
}

} // namespace

LitRemoteFolders& LitRemoteFolders::Instance() {
    static LitRemoteFolders folders;
    return folders;
}

CLitURI LitRemoteFolders::Folder::GetAddress(const QString& relativePath) const {
    CLitURI address = m_address;
    address.MakeAbsolute(CLitURI(relativePath));
    return address;
}

QString LitRemoteFolders::Folder::GetCopyPath(const QString& folder,
                                              const QString& relativePath) const {
    // What lies beside the document on the server does so here, too.
    if (LitMakeBareFileName(relativePath) == relativePath) return folder + u'/' + relativePath;
    // For a reference with folders in it, the copy's place is known beforehand only with FTP.
    // Otherwise the result is empty, and Fetch learns the place from the download.
    const CLitURI address = GetAddress(relativePath);
    if (address.GetScheme() != LIT_SCHEME_FTP) return {};
    return LitGetCachePath(CLitPreferences::GetInstance().GetPathFolderCache(), address);
}

void LitRemoteFolders::Add(const QString& localFile, const CLitURI& address, bool areFormerKept) {
    // The notes of all folders go, not just of this one, and so do the servers given up: what was
    // missing may be there by now.
    for (auto& [path, folder] : m_folders)
        folder.m_fetched.clear();
    m_givenUpServers.clear();
    Folder& folder = m_folders[CLitIO::GetFolder(localFile)];
    folder.m_address = address;
    folder.m_bAreFormerKept = areFormerKept;
}

void LitRemoteFolders::AddLast(const QString& localFile) {
    const CFennixGUIServices* const services = CFennixGUIServices::Instance();
    if (!services) return;
    const CFennixGUIServices::DownloadResult last = services->GetLastDownload();
    Add(localFile, last.m_place, last.m_bIsFormerKept);
}

QString LitRemoteFolders::FindAddress(const QString& localFile) const {
    const auto known = m_folders.find(CLitIO::GetFolder(localFile));
    if (known == m_folders.end()) return {};
    return known->second.GetAddress(CLitIO::GetFileName(localFile)).GetEscapedURL();
}

bool LitRemoteFolders::Download(const CLitURI& address, CLitURI& local) {
    const LitResourceState state = LitFindResource(address);
    if (state == LitResourceState::ABSENT) return false;
    const QString server = LitLogins::GetServerName(address);
    const bool isSlow = state == LitResourceState::UNKNOWN;
    if (isSlow && m_givenUpServers.contains(server)) return false;
    if (CLitIO::DownloadResource(address, local)) return true;
    const CFennixGUIServices* const services = CFennixGUIServices::Instance();
    // A server is given up only when it left the first question open and the download then failed
    // with a known result. The next Add clears the list.
    if (isSlow && services && services->GetLastDownload().m_bKnown) m_givenUpServers.insert(server);
    return false;
}

// Tries the reference as it is, then in small letters, then by its bare file name if it leads out
// of the folder. When nothing is there, "../Tex/Wood.PNG" is followed by "../tex/wood.png",
// "wood.png" and "Wood.PNG". Each of these calls notes its own answer, even an empty one, so
// repeated questions end at the lookup.
QString LitRemoteFolders::Fetch(const QString& folder, const QString& relativePath) {
    const auto known = m_folders.find(folder);
    if (known == m_folders.end()) return {};
    // References into a std::map survive insertions, so this one stays valid while the code below
    // adds folders and calls itself.
    std::map<QString, QString>& fetched = known->second.m_fetched;
    if (const auto before = fetched.find(relativePath); before != fetched.end())
        return before->second;

    const bool areFormerKept = known->second.m_bAreFormerKept;
    const CLitURI address = known->second.GetAddress(relativePath);
    CLitURI local(known->second.GetCopyPath(folder, relativePath));
    const bool isFormer = areFormerKept && IsExistingFile(local.ToString());
    if (isFormer || Download(address, local)) {
        const QString copy = local.ToString();
        // The copy landed elsewhere in the cache. That folder is registered as well, so that files
        // lying around the copy can be fetched in turn.
        if (CLitIO::GetFolder(copy) != folder) {
            if (isFormer) LitUseDownloadFolder(CLitIO::GetFolder(copy));
            Folder& other = m_folders[CLitIO::GetFolder(copy)];
            // The last download has to be read before another one takes its place. A former copy
            // involved no download, so its address is the one worked out above.
            other.m_address =
                isFormer ? address : CFennixGUIServices::Instance()->GetLastDownload().m_place;
            other.m_bAreFormerKept = areFormerKept;
        }
        return fetched[relativePath] = copy;
    }
    // Servers can't be searched without regard to case, but files for them often get small letters.
    const QString small = relativePath.toLower();
    QString copy = small == relativePath ? QString() : Fetch(folder, small);
    // Who puts only the document's folder there puts the files from elsewhere into it.
    if (copy.isEmpty() && relativePath.startsWith(u"../"))
        copy = Fetch(folder, CLitIO::GetFileName(relativePath));
    return fetched[relativePath] = copy;
}

bool LitRemoteFolders::Has(const QString& folder, const QString& relativePath) {
    const auto known = m_folders.find(folder);
    if (known == m_folders.end()) return false;
    std::map<QString, QString>& fetched = known->second.m_fetched;
    if (const auto before = fetched.find(relativePath); before != fetched.end())
        return !before->second.isEmpty();
    const QString small = relativePath.toLower();
    if (LitFindResource(known->second.GetAddress(relativePath)) != LitResourceState::ABSENT ||
        (small != relativePath && Has(folder, small)))
        return true;
    // Only misses are noted. A hit has no local path yet, and m_fetched must hold the path that
    // Fetch returns.
    fetched[relativePath].clear();
    return false;
}

bool LitRemoteFolders::Provide(const QString& path) {
    const QString folder = CLitIO::GetFolder(path);
    if (m_folders.contains(folder)) {
        const QString name = CLitIO::GetFileName(path);
        const QString local = Fetch(folder, name);
        if (local != path) CLitIO::DeleteFile(path);
        // The server has the file under neither spelling, so a copy in small letters, which an
        // earlier Fetch may have left, goes too.
        if (local.isEmpty()) CLitIO::DeleteFile(folder + u'/' + name.toLower());
    }
    return IsExistingFile(path);
}

bool LitRemoteFolders::AwaitPicture(const CLitURI& address, CLitModifiable& user,
                                    std::int32_t property) {
    CFennixGUIServices* const services = CFennixGUIServices::Instance();
    if (!services) return false;
    Picture& picture = m_pictures[address.ToString()];
    if (picture.m_answer == Answer::GIVEN) return false;
    // The user is entered before the fetch starts, so that the answer finds it. The key keeps one
    // entry for each object and property however often they ask, and the handle tells later
    // whether the object still exists.
    picture.m_users[{&user, property}] = LitMake<CLitHandle>(&user);
    // Only the request that turns the state to AWAITED goes on to start a fetch; later ones just
    // join the waiting users.
    if (std::exchange(picture.m_answer, Answer::AWAITED) == Answer::AWAITED) return true;
    // ForgetAnswers has left the former copy in place; with a new fetch it no longer counts.
    picture.m_copy.clear();
    services->FetchLater(address,
                         [this, address](const QString& copy) { OnPictureFetched(address, copy); });
    return true;
}

QString LitRemoteFolders::FindPicture(const CLitURI& address) const {
    const auto picture = m_pictures.find(address.ToString());
    return picture == m_pictures.end() ? QString() : picture->second.m_copy;
}

void LitRemoteFolders::OnPictureFetched(const CLitURI& place, const QString& copy) {
    const QString address = place.ToString();
    Picture& picture = m_pictures[address];
    picture.m_copy = copy;
    picture.m_answer = Answer::GIVEN;
    const auto users = std::exchange(picture.m_users, {});
    // A failed fetch is an answer, too: with GIVEN and an empty copy, the picture isn't requested
    // again until ForgetAnswers.
    if (copy.isEmpty())
        return CLitXmlLog::Instance().WriteMessage("Cannot download resource '" +
                                                   HidePasswords(address) + "' !");
    CLitIO::MarkAsDownloaded(copy, HidePasswords(address));
    // People know the copy by its address.
    m_folders.try_emplace(CLitIO::GetFolder(copy), Folder{place, {}});
    std::set<LitRef<CLitVornic>> cores;
    for (const auto& [key, user] : users) {
        CLitModifiable* const object = user->GetTarget();
        if (!object) continue;
        // The unchanged address is applied again now that its copy can be found. Objects without
        // such a modifier skip this and are only redrawn.
        if (const LitRef<CLitIModifier> modifier = object->FindModifier(key.second, true)) {
            auto* const path = dynamic_cast<CLitPropPath*>(modifier->GetProperty());
            // It may have been given another picture meanwhile.
            if (!path || CLitURI(path->GetValue()).ToString() != address) continue;
            modifier->Apply(path);
        }
        if (CLitVornic* const core = FindCore(*object)) cores.insert(core);
    }
    for (const LitRef<CLitVornic>& core : cores)
        core->RedrawAll();
}

void LitRemoteFolders::ForgetAnswers() {
    // Pictures still awaited keep their state, else the next request would start a second fetch
    // beside the running one.
    for (auto& [address, picture] : m_pictures)
        if (picture.m_answer == Answer::GIVEN) picture.m_answer = Answer::NOT_ASKED;
}

QString LitFindBeside(const QString& path) {
    return LitRemoteFolders::Instance().Provide(path) ? path : CLitIO::FindPath(path);
}

QString LitFindGeometry(const QString& documentPath) {
    const QString title = CLitIO::RemoveExtension(documentPath) + u'.';
    // The first candidate found wins, and each may be fetched from the server on the way, so their
    // order matters.
    for (const QString& candidate :
         {title + GetGeometryExtension(false), title + GetGeometryExtension(),
          title + GetShortGeometryExtension(),
          CLitIO::GetFolder(documentPath) + QStringLiteral("/geometry.geom")})
        if (const QString found = LitFindBeside(candidate); !found.isEmpty()) return found;
    return title + GetGeometryExtension(false);
}

bool LitIsFound(const CLitIOManager& io, const CLitURI& reference, std::int32_t kind) {
    // A relative reference is looked up with its whole path, an absolute one by its file name, as
    // if it lay beside the document.
    if (reference.GetKind() == LIT_URI_LOCAL) {
        const QString path = reference.ToString().replace(u'\\', u'/');
        if (LitRemoteFolders::Instance().Has(CLitIO::GetFolder(io.GetNamingPath()),
                                             reference.IsRelative() ? path
                                                                    : CLitIO::GetFileName(path)))
            return true;
    }
    CLitURI place;
    return io.ResolveURI(reference, kind, place);
}

QString LitFindPicture(const CLitIOManager& io, const QString& reference, std::int32_t missing) {
    if (reference.isEmpty()) return reference;
    if (const QString found = io.FindResourceFile(reference, missing); !found.isEmpty())
        return found;
    CLitURI place(reference);
    if (place.GetKind() == LIT_URI_URL) {
        const QString copy = LitRemoteFolders::Instance().FindPicture(place);
        return copy.isEmpty() ? reference : copy;
    }
    bool isInDataPath = false;
    const bool isFound = io.ResolvePath(CLitURI(reference), LIT_PATH_TEXTURE, place, isInDataPath,
                                        true, true, missing);
    // Beside the document, another file may have the name of one that is gone.
    return isFound && (isInDataPath || !io.HasResource(reference)) ? place.GetPath() : reference;
}

bool LitAwaitPicture(const CLitIOManager& io, const QString& reference, CLitModifiable& user,
                     std::int32_t property) {
    const CLitURI address(reference);
    // The last operand may start a fetch, so it must be reached only for an address that has no
    // local resource yet.
    return address.GetKind() == LIT_URI_URL && io.FindResourceFile(reference).isEmpty() &&
           LitRemoteFolders::Instance().AwaitPicture(address, user, property);
}
