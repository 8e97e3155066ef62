#include "Fennix/net/LitURI.h"

#include "platform/Curl.h"

#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include <algorithm>
#include <memory>
#include <optional>

namespace {

struct FolderEntry {
    QString name;
    bool isFolder = false;
};
using FolderEntries = std::vector<FolderEntry>;

std::optional<FolderEntries> listLocal(const CLitURI& folder) {
    const QDir place(ToSystemPath(folder.GetURL()));
    if (!place.exists() || !place.isReadable()) return {};
    FolderEntries entries;
    const auto filter = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QFileInfo& info : place.entryInfoList(filter))
        entries.push_back({info.fileName(), info.isDir()});
    return entries;
}

using Transfer = std::unique_ptr<CURL, decltype(&curl_easy_cleanup)>;

/// Once it is known to be there.
const platform::Curl& library() { return *platform::Curl::instance(); }

Transfer startTransfer(const CLitURI& folder, const char* scheme, const QByteArray& path) {
    constexpr long patienceInSeconds = 15;
    Transfer transfer(library().init(), library().cleanup);
    CURL* const curl = transfer.get();
    const QByteArray url =
        scheme + folder.GetHost().toUtf8() + ':' + QByteArray::number(folder.GetPort()) + path;
    library().setOption(curl, CURLOPT_URL, url.constData());
    if (!folder.GetUserName().isEmpty()) {
        library().setOption(curl, CURLOPT_USERNAME, folder.GetUserName().toUtf8().constData());
        library().setOption(curl, CURLOPT_PASSWORD, folder.GetPassword().toUtf8().constData());
    }
    library().setOption(curl, CURLOPT_CONNECTTIMEOUT, patienceInSeconds);
    library().setOption(curl, CURLOPT_NOSIGNAL, 1L);
    return transfer;
}

QByteArray folderPath(const CLitURI& folder) {
    const QByteArray path = QUrl::toPercentEncoding(folder.GetPath(), "/");
    return path.endsWith('/') ? path : path + '/';
}

std::optional<FolderEntries> listFTP(const CLitURI& folder) {
    const Transfer transfer = startTransfer(folder, "ftp://", folderPath(folder) + '*');
    FolderEntries entries;
    using Found = long (*)(const void*, void*, int);
    const Found found = [](const void* info, void* list, int) -> long {
        const auto& file = *static_cast<const curl_fileinfo*>(info);
        static_cast<FolderEntries*>(list)->push_back(
            {QString::fromUtf8(file.filename), file.filetype == CURLFILETYPE_DIRECTORY});
        return CURL_CHUNK_BGN_FUNC_SKIP;
    };
    library().setOption(transfer.get(), CURLOPT_WILDCARDMATCH, 1L);
    library().setOption(transfer.get(), CURLOPT_CHUNK_BGN_FUNCTION, found);
    library().setOption(transfer.get(), CURLOPT_CHUNK_DATA, &entries);
    const CURLcode result = library().perform(transfer.get());
    // A folder without files is reported as a file that isn't there.
    if (result != CURLE_OK && result != CURLE_REMOTE_FILE_NOT_FOUND) return {};
    return entries;
}

std::optional<FolderEntries> listGopher(const CLitURI& folder) {
    // "1" asks for a menu.
    const Transfer transfer = startTransfer(folder, "gopher://", "/1" + folderPath(folder));
    QByteArray menu;
    using Write = std::size_t (*)(const char*, std::size_t, std::size_t, void*);
    const Write write = [](const char* data, std::size_t size, std::size_t count, void* text) {
        static_cast<QByteArray*>(text)->append(data, qsizetype(size * count));
        return size * count;
    };
    library().setOption(transfer.get(), CURLOPT_WRITEFUNCTION, write);
    library().setOption(transfer.get(), CURLOPT_WRITEDATA, &menu);
    if (library().perform(transfer.get()) != CURLE_OK) return {};
    // A line each: type, name, tab, place; "i" and "3" are remarks.
    FolderEntries entries;
    for (const QByteArray& line : menu.split('\n')) {
        const qsizetype end = line.indexOf('\t');
        if (end > 1 && line[0] != 'i' && line[0] != '3')
            entries.push_back({QString::fromUtf8(line.mid(1, end - 1)), line[0] == '1'});
    }
    return entries;
}

std::optional<FolderEntries> listFolder(const CLitURI& folder) {
    if (folder.GetKind() == LIT_URI_LOCAL || folder.GetKind() == LIT_URI_UNC)
        return listLocal(folder);
    if (folder.GetKind() != LIT_URI_URL || !platform::Curl::instance()) return {};
    if (folder.GetScheme() == LIT_SCHEME_FTP) return listFTP(folder);
    if (folder.GetScheme() == LIT_SCHEME_GOPHER) return listGopher(folder);
    return {};
}

/// "*" and the end of the name from its last dot on.
QString patternOf(const QString& name) {
    return '*' + name.mid(std::max<qsizetype>(name.lastIndexOf('.'), 0)).toLower();
}

} // namespace

bool CLitURI::ListFiles(const QStringList& patterns, QStringList& list, unsigned excluded) const {
    if (m_bFile) return false;
    const auto entries = listFolder(*this);
    if (!entries) return false;

    QStringList folders;
    for (const FolderEntry& entry : *entries) {
        if ((excluded & LIT_EXCLUDE_HIDDEN) && entry.name.startsWith(u'.')) continue;
        const bool isWanted =
            entry.isFolder ? !(excluded & LIT_EXCLUDE_FOLDERS)
                           : patterns.isEmpty() ||
                                 patterns.contains(patternOf(entry.name), Qt::CaseInsensitive);
        if (!isWanted) continue;
        CLitURI found(*this);
        found.MakeAbsolute(CLitURI(entry.name));
        (entry.isFolder ? folders : list) << found.GetURL();
    }
    std::sort(folders.begin(), folders.end(), LessNoCase);
    std::sort(list.begin(), list.end(), LessNoCase);
    list = folders + list;
    return true;
}

bool ListFilesOfFolders(const std::vector<CLitURI>& folders, const QStringList& patterns,
                        QStringList& list, unsigned excluded) {
    bool isRead = false;
    for (const CLitURI& folder : folders)
        isRead |= folder.ListFiles(patterns, list, excluded);
    return isRead;
}
