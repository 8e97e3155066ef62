#include "engine/storage/io/LitRemoteFolders.h"

#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/net/LitRemoteFile.h"

LitRemoteFolders& LitRemoteFolders::Instance() {
    static LitRemoteFolders folders;
    return folders;
}

void LitRemoteFolders::Add(const QString& localFile, const CLitURI& address) {
    for (auto& [path, folder] : m_folders)
        folder.m_fetched.clear();
    m_folders[CLitIO::GetFolder(localFile)].m_address = address;
}

QString LitRemoteFolders::FindAddress(const QString& localFile) const {
    const auto known = m_folders.find(CLitIO::GetFolder(localFile));
    if (known == m_folders.end()) return {};
    CLitURI address = known->second.m_address;
    address.MakeAbsolute(CLitURI(CLitIO::GetFileName(localFile)));
    return address.ToString();
}

QString LitRemoteFolders::Fetch(const QString& folder, const QString& relativePath) {
    const auto known = m_folders.find(folder);
    if (known == m_folders.end()) return {};
    std::map<QString, QString>& fetched = known->second.m_fetched;
    if (const auto before = fetched.find(relativePath); before != fetched.end())
        return before->second;

    CLitURI address = known->second.m_address;
    address.MakeAbsolute(CLitURI(relativePath));
    // What lies beside the document on the server does so here, too.
    const bool isBeside = LitMakeBareFileName(relativePath) == relativePath;
    CLitURI local(isBeside ? folder + u'/' + relativePath : QString());
    if (CheckURLExists(address, LitLockedResource::PRESENT) &&
        CLitIO::DownloadResource(address, local)) {
        m_folders[CLitIO::GetFolder(local.ToString())].m_address = address;
        return fetched[relativePath] = local.ToString();
    }
    // Servers can't be searched without regard to case, but files for them often get small letters.
    const QString small = relativePath.toLower();
    return fetched[relativePath] = small == relativePath ? QString() : Fetch(folder, small);
}

bool LitRemoteFolders::Provide(const QString& path) {
    const QString folder = CLitIO::GetFolder(path);
    if (m_folders.contains(folder)) {
        const QString name = CLitIO::GetFileName(path);
        const QString local = Fetch(folder, name);
        if (local != path) CLitIO::DeleteFile(path);
        if (local.isEmpty()) CLitIO::DeleteFile(folder + u'/' + name.toLower());
    }
    return IsExistingFile(path);
}

QString LitRemoteFolders::Fetch(const CLitURI& address) {
    const auto [copy, isNew] = m_copies.try_emplace(address.ToString());
    CLitURI local;
    if (isNew && CheckURLExists(address, LitLockedResource::PRESENT) &&
        CLitIO::DownloadResource(address, local))
        copy->second = local.GetPath();
    return copy->second;
}

QString LitFindPicture(const CLitIOManager& io, const QString& reference, std::int32_t missing) {
    if (reference.isEmpty()) return reference;
    if (const QString found = io.FindResourceFile(reference, missing); !found.isEmpty())
        return found;
    CLitURI place(reference);
    if (place.GetKind() == LIT_URI_URL) {
        const QString copy = LitRemoteFolders::Instance().Fetch(place);
        return copy.isEmpty() ? reference : copy;
    }
    return io.ResolveURI(CLitURI(reference), LIT_PATH_TEXTURE, place) ? place.GetPath() : reference;
}
