#include "engine/storage/io/LitRemoteFolders.h"

#include "engine/storage/io/LitIO.h"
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
