/*
 * Reads zip packages through libzip: it unpacks them into a folder, fetches single entries or
 * reports what the archive states about them. Unpack first sifts the names, then checks methods,
 * sizes and disk space before it writes anything, and shares the entries among up to four threads.
 * The results of the entries together decide between a wrong password, a lack of room and damage.
 * A large geometry file can be left to a thread that goes on after Unpack has returned. Each
 * public method opens the archive anew, so nothing is kept between calls.
 */
#include "engine/storage/package/LitVRKPackage.h"

#include "engine/storage/geometryfile/LitGrowingFile.h"
#include "engine/storage/geometryfile/LitWorkers.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/package/LitEntryName.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitXmlLog.h"

#include "platform/Xml.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>
#include <QStorageInfo>

#include <algorithm>
#include <atomic>
#include <limits>
#include <map>
#include <optional>
#include <vector>

#include <fcntl.h>
#include <unistd.h>
#include <zip.h>

namespace {

/// Not worth a thread.
constexpr zip_uint64_t SMALL_PACKAGE = 1 << 20;

/// An archive that is being read.
class Archive {
public:
    // A failure leaves m_archive null, which users have to test before they pass it on. A password
    // is merely stored here; whether it fits shows when an entry is opened.
    Archive(const QString& path, const QString& password) {
        const QByteArray name = QFile::encodeName(ToSystemPath(path));
        // Packages that pages show begin with a mark of their own, before which nothing counts.
        QFile file(ToSystemPath(path));
        // The mark is the three letters before the "PK" with which the zip data begins. Skipping
        // them makes the offsets inside the archive count from its real start. The length of -1
        // means up to the end of the file.
        const int start = file.open(QIODevice::ReadOnly) && file.read(5) == "VRKPK" ? 3 : 0;
        zip_source_t* const source = zip_source_file_create(name, zip_uint64_t(start), -1, nullptr);
        if (!source) return;
        // On success the archive owns the source and frees it; after a failure it still belongs to
        // this constructor.
        m_archive = zip_open_from_source(source, ZIP_RDONLY, nullptr);
        if (!m_archive)
            zip_source_free(source);
        else if (!password.isEmpty())
            zip_set_default_password(m_archive, password.toUtf8());
    }
    ~Archive() {
        // Closes without writing, which is enough for an archive that is only read.
        if (m_archive) zip_discard(m_archive);
    }
    // A copy would discard the same archive twice.
    Archive(const Archive&) = delete;
    Archive& operator=(const Archive&) = delete;

    operator zip_t*() const { return m_archive; }

private:
    zip_t* m_archive = nullptr;
};

struct Entry {
    zip_uint64_t index = 0;
    QString name;
    QString path;
    // Its `name` points into the archive and is gone once that is closed, which is why the entry
    // has a copy of the name.
    zip_stat_t stat;
    CLitVRKReader::Result result = CLitVRKReader::LIT_UNPACKED;

    bool IsEncrypted() const { return stat.encryption_method != ZIP_EM_NONE; }
};

/// Deflate can't make more of a byte, and the others hardly.
zip_uint64_t getMaxRatio(const zip_stat_t& stat) {
    return stat.comp_method == ZIP_CM_STORE || stat.comp_method == ZIP_CM_DEFLATE ? 1032 : 100'000;
}

void log(const QString& text) { CLitXmlLog::Instance().WriteMessage(text); }

bool isXml(const Entry& entry) {
    return entry.name.compare(QStringView(LIT_ENTRY_XML), Qt::CaseInsensitive) == 0;
}

bool isGeometry(const Entry& entry) {
    return entry.name.compare(QStringView(LIT_ENTRY_GEOMETRY), Qt::CaseInsensitive) == 0;
}

/// False when the size that the entry claims can't be true.
bool isPlausible(const Entry& entry) {
    constexpr zip_uint64_t needed = ZIP_STAT_SIZE | ZIP_STAT_COMP_SIZE | ZIP_STAT_COMP_METHOD;
    // Divides instead of multiplying, so that a huge claim can't overflow. 1000 deflated bytes
    // pass for up to 1,033,031 bytes, since 1,033,031 / 1032 is still 1000.
    return (entry.stat.valid & needed) == needed &&
           entry.stat.size / getMaxRatio(entry.stat) <= entry.stat.comp_size;
}

/// Bytes that fit into a folder. Where the system can't tell (some containers), the disk decides.
std::uint64_t getRoom(const QString& folder) {
    const std::int64_t room = QStorageInfo(ToSystemPath(folder)).bytesAvailable();
    return room < 0 ? std::numeric_limits<std::uint64_t>::max() : std::uint64_t(room);
}

/// All entries fit into the folder together.
bool hasRoom(const std::vector<Entry>& entries, const QString& folder) {
    // Subtracts from the room instead of adding up sizes, whose sum could overflow. With 100 bytes
    // free, entries of 60 and 50 fail at the second, as 40 are left. Implausible entries don't
    // count, because unpack() refuses them before it creates a file.
    std::uint64_t room = getRoom(folder);
    for (const Entry& entry : entries) {
        if (!isPlausible(entry)) continue;
        if (entry.stat.size > room) return false;
        room -= entry.stat.size;
    }
    return true;
}

/// Neither an old file nor what a link leads to is written to.
int createFile(const Entry& entry) {
    // Answers -1 also when the name is taken. The file is closed in programs that this process
    // starts.
    return open(QFile::encodeName(entry.path), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC,
                0644);
}

/// One form of encryption has a code of its own in place of the check value. The library tests that
/// code, but then misses the check value, too.
bool LacksCheckValue(const Entry& entry) {
    // Traditional PKWARE encryption keeps the check value of the content, so a zero there is an
    // ordinary value and a mismatch is real damage.
    return entry.stat.crc == 0 && entry.stat.encryption_method != ZIP_EM_NONE &&
           entry.stat.encryption_method != ZIP_EM_TRAD_PKWARE;
}

/// As it is packed, an entry is tested by its code alone.
bool IsAuthentic(zip_t* archive, const Entry& entry) {
    // The packed bytes of a stored entry are its content, so a second reading would tell nothing
    // new.
    if (entry.stat.comp_method == ZIP_CM_STORE) return true;
    // Reads the entry decrypted but still compressed, and throws the bytes away: what matters is
    // whether the reading reaches the end without an error. The initial count of 1 merely lets the
    // loop begin.
    zip_file_t* const source = zip_fopen_index(archive, entry.index, ZIP_FL_COMPRESSED);
    std::vector<char> buffer(32 << 10);
    zip_int64_t count = source ? 1 : -1;
    while (count > 0)
        count = zip_fread(source, buffer.data(), buffer.size());
    return source && zip_fclose(source) == 0 && count == 0;
}

/// Closes both files.
CLitVRKReader::Result copyEntry(zip_t* archive, const Entry& entry, zip_file_t* source, int file,
                                LitGrowingFile* growing = nullptr) {
    // The claimed size is the limit. An entry of 40000 bytes arrives as 32768 and 7232, and the
    // condition still allows one more read, whose 0 marks the end. If that read brings more bytes,
    // they are counted but not written, and the entry is damaged.
    const zip_uint64_t size = entry.stat.size;
    zip_uint64_t written = 0;
    // Without a source or a file the loop doesn't run, and the negative count makes the result
    // LIT_DAMAGED further down.
    zip_int64_t count = source && file >= 0 ? 0 : -1;
    bool isWritten = true;
    std::vector<char> buffer(32 << 10);
    while (count >= 0 && isWritten && written <= size &&
           (count = zip_fread(source, buffer.data(), buffer.size())) > 0) {
        written += zip_uint64_t(count);
        isWritten = written > size || write(file, buffer.data(), std::size_t(count)) == count;
        // Reported after the write, so that a reader of the growing file is never promised bytes
        // that aren't there yet.
        if (isWritten && written <= size && growing) growing->SetWritten(std::int64_t(written));
    }
    if (file >= 0) close(file);
    // The check value is tested when the entry has been read to its end.
    const int failure = source ? zip_fclose(source) : ZIP_ER_OPEN;
    // A short write ends the loop early, which would look like damage below, so it is answered
    // first.
    if (!isWritten) return CLitVRKReader::LIT_NO_ROOM;
    // A failed check value is forgiven only where the entry has none, and then the code has to
    // hold. The count isn't asked in that case, but the length still has to match.
    const bool isSound = failure == ZIP_ER_CRC && LacksCheckValue(entry)
                             ? IsAuthentic(archive, entry)
                             : failure == ZIP_ER_OK && count == 0;
    return isSound && written == size ? CLitVRKReader::LIT_UNPACKED : CLitVRKReader::LIT_DAMAGED;
}

/// Writes an entry to its file, which is new.
CLitVRKReader::Result unpack(zip_t* archive, const Entry& entry) {
    // Refused before a file is created.
    if (!isPlausible(entry)) return CLitVRKReader::LIT_DAMAGED;
    zip_file_t* const source = zip_fopen_index(archive, entry.index, 0);
    if (!source) {
        // Fetched at once, because a later call on the same archive can replace the error.
        const int code = zip_error_code_zip(zip_get_error(archive));
        const bool isPassword = code == ZIP_ER_NOPASSWD || code == ZIP_ER_WRONGPASSWD;
        return isPassword ? CLitVRKReader::LIT_WRONG_PASSWORD : CLitVRKReader::LIT_DAMAGED;
    }
    // Negative if the file can't be created, for instance because one exists. The removal below
    // tests this, so that a file that isn't from this call survives.
    const int file = createFile(entry);
    const CLitVRKReader::Result result = copyEntry(archive, entry, source, file);
    // Geometry has check values of its own, which tell how much of it is sound.
    if (result != CLitVRKReader::LIT_UNPACKED && file >= 0 && !isGeometry(entry))
        QFile::remove(entry.path);
    return result;
}

/// The file is there at once, and grows on a thread of its own. Empty when there can't be one.
std::future<void> unpackMeanwhile(const QString& package, const QString& password,
                                  const Entry& entry) {
    // Created on the calling thread, so that the path is valid as soon as the function returns and
    // a failure shows as an empty future.
    const int file = isPlausible(entry) ? createFile(entry) : -1;
    if (file < 0) return {};
    CLitIO::CopyDownloadMark(package, entry.path);
    // Announced before the thread starts, so that the file is known as growing before its first
    // byte arrives.
    const auto growing = LitGrowingFile::Announce(entry.path, std::int64_t(entry.stat.size));
    // Everything is captured by value, and the archive is opened again, since the caller's is
    // closed when Unpack returns. A future from std::async waits in its destructor, so dropping it
    // blocks until the file is finished.
    return std::async(std::launch::async, [=] {
        // Runs however the task ends, also by an exception, so the file doesn't stay marked as
        // growing.
        const auto end = qScopeGuard([&growing] { growing->End(); });
        const Archive archive(package, password);
        // Called even without an archive, because copyEntry is what closes the file.
        copyEntry(archive, entry, archive ? zip_fopen_index(archive, entry.index, 0) : nullptr,
                  file, growing.get());
    });
}

/// Takes the geometry out of the list, if it is large and comes with a document.
std::optional<Entry> takeLargeGeometry(std::vector<Entry>& entries) {
    // Geometry below 1 MiB packed, or without an XML entry beside it, stays in the list and is
    // unpacked with the others.
    const auto geometry = std::ranges::find_if(entries, isGeometry);
    if (geometry == entries.end() || geometry->stat.comp_size < SMALL_PACKAGE ||
        std::ranges::none_of(entries, isXml))
        return {};
    // Copied first, since erasing invalidates the iterator.
    const Entry entry = *geometry;
    entries.erase(geometry);
    return entry;
}

/// The entries that may become files, each name once. Those of a package that was made to do harm
/// may be called anything.
std::vector<Entry> listEntries(zip_t* archive, const QString& folder) {
    std::vector<Entry> entries;
    std::set<QString> names;
    const QString target = QFileInfo(ToSystemPath(folder)).absoluteFilePath();
    const zip_int64_t count = zip_get_num_entries(archive, 0);
    for (zip_int64_t index = 0; index < count; ++index) {
        Entry entry;
        entry.index = zip_uint64_t(index);
        zip_stat_init(&entry.stat);
        if (zip_stat_index(archive, entry.index, 0, &entry.stat) != 0 || !entry.stat.name) continue;
        entry.name = QString::fromUtf8(entry.stat.name);
        entry.path = target + '/' + entry.name;
        // The name has to be acceptable, the path has to lie directly in the folder, and the name
        // must be new regardless of case: after "image.bmp", an "Image.BMP" is left out. The name
        // is inserted last, so a refused entry doesn't occupy it.
        if (!IsEntryName(entry.name) || QFileInfo(entry.path).absolutePath() != target ||
            !names.insert(entry.name.toLower()).second) {
            log("*** WARNING *** : entry of the package left out : " + entry.name);
            continue;
        }
        entries.push_back(entry);
    }
    return entries;
}

/// Which of the files stand for which references of the document. One without an entry leads to the
/// package itself.
void readResources(const QString& package, const CLitVRKReader::ResourceMap& files,
                   CLitVRKReader::ResourceMap& resources) {
    // The keys of `files` are in lower case, so the names from the list are lowered before the
    // lookup. Without a readable list the references stay as they are.
    const auto list = files.find(LIT_ENTRY_RESOURCES);
    platform::XmlDocument document;
    if (list == files.end() || !document.load(list->second)) return;
    for (const platform::XmlElement& resource : document.documentElement().children("Resource")) {
        const QString reference = resource.attribute("Reference");
        const QString entry = resource.attribute("Entry").toLower();
        // An entry that is named but was not unpacked gives its reference no path, so the document
        // finds it missing.
        const auto file = files.find(entry);
        if (reference.isEmpty()) continue;
        if (entry.isEmpty()) resources[reference] = package;
        if (file != files.end()) resources[reference] = file->second;
    }
}

} // namespace

bool IsEntryName(const QString& name) {
    // Names that Windows reserves for devices, where the superscript digits count like the
    // ordinary ones. The set is built at the first call.
    static const std::set<QString> devices = [] {
        std::set<QString> names{"con", "prn", "aux", "nul", "conin$", "conout$"};
        for (const QChar digit : QStringView(u"0123456789¹²³"))
            names.insert({QString("com") + digit, QString("lpt") + digit});
        return names;
    }();
    // Windows drops a space or dot at the end, so two names could mean one file; the test for the
    // dot also refuses "." and "..". The limit of 255 is in bytes of UTF-8, as usual for Linux
    // file systems, not in characters.
    if (name.isEmpty() || name.endsWith(' ') || name.endsWith('.') || name.toUtf8().size() > 255)
        return false;
    // A device with an extension is the device.
    const QString title = name.section('.', 0, 0).trimmed().toLower();
    // "CON.txt" gives the title "con" and is refused, and so is "con .txt" after trimming. The
    // replacement character shows that the bytes in the archive were no valid UTF-8.
    return !devices.contains(title) && std::none_of(name.begin(), name.end(), [](QChar c) {
        return c == '/' || c == '\\' || c == ':' || c.unicode() < 32 || c.unicode() == 127 ||
               c == QChar::ReplacementCharacter;
    });
}

// In lower case, so a name has to be lowered before it is looked up here.
std::set<QString> GetReservedEntryNames() {
    std::set<QString> names{"manifest.xml", LIT_ENTRY_RESOURCES, LIT_ENTRY_LINKED};
    for (const char16_t* name : {LIT_ENTRY_XML, LIT_ENTRY_GEOMETRY, LIT_ENTRY_PICTURE})
        names.insert(QString::fromUtf16(name).toLower());
    return names;
}

CLitVRKReader::Result CLitVRKReader::Unpack(const QString& package, const QString& folder,
                                            const QString& password, ResourceMap& resources,
                                            std::future<void>* geometry) {
    const Archive archive(package, password);
    if (!archive || !CLitIO::FolderExists(folder)) return LIT_CANNOT_OPEN;
    std::vector<Entry> entries = listEntries(archive, folder);
    // The largest first, so that the threads end together.
    std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
        return a.stat.comp_size > b.stat.comp_size;
    });

    // Looks at all entries before the first file is written, so these refusals leave the folder
    // untouched.
    for (const Entry& entry : entries) {
        if (!zip_compression_method_supported(entry.stat.comp_method, 0)) return LIT_UNKNOWN_METHOD;
        if (isXml(entry) && entry.stat.size > platform::XmlDocument::maxFileSize())
            return LIT_TOO_LARGE;
    }
    // Comes before the geometry is taken out of the list, so that its size counts too.
    if (!hasRoom(entries, folder)) return LIT_NO_ROOM;
    const std::optional<Entry> later = geometry ? takeLargeGeometry(entries) : std::nullopt;
    // Hands each index to exactly one thread, so that results are set without a lock. The list
    // must not change until the threads are done.
    std::atomic<std::size_t> next = 0;
    const auto unpackEntries = [&](zip_t* source) {
        for (std::size_t i; (i = next++) < entries.size();)
            entries[i].result = unpack(source, entries[i]);
    };
    {
        // An archive serves one thread: the others open the package once more, which a small one
        // isn't worth.
        const bool isSmall = entries.empty() || entries.front().stat.comp_size < SMALL_PACKAGE;
        LitWorkers workers(!isSmall);
        std::vector<std::future<void>> others;
        // With this thread there are at most four: 2 entries get one helper, 10 get three. The
        // largest entry comes first, so it alone decides whether helpers are worth it.
        for (std::size_t i = 1; !isSmall && i < std::min<std::size_t>(entries.size(), 4); ++i)
            others.push_back(workers.Run([&] {
                const Archive again(package, password);
                // A helper that can't open the package takes no entry, and the remaining threads
                // do its share.
                if (again) unpackEntries(again);
            }));
        unpackEntries(archive);
        for (auto& other : others)
            other.get();
    }

    // A geometry file set aside for later isn't in the list and has no say in these results.
    const auto has = [&](Result result) {
        return std::any_of(entries.begin(), entries.end(),
                           [=](const Entry& entry) { return entry.result == result; });
    };
    // A password may pass the short test of the old cipher by chance, but then nothing unpacks.
    const bool isWrongPassword =
        has(LIT_WRONG_PASSWORD) ||
        (has(LIT_DAMAGED) && std::none_of(entries.begin(), entries.end(), [](const Entry& entry) {
             return entry.result == LIT_UNPACKED || !entry.IsEncrypted();
         }));
    ResourceMap files;
    for (const Entry& entry : entries) {
        // Nothing may remain after a wrong password. unpack() has already removed other failed
        // files itself, but leaves damaged geometry for this loop.
        if (isWrongPassword) {
            // The next attempt starts anew.
            if (entry.result == LIT_UNPACKED || isGeometry(entry)) QFile::remove(entry.path);
        } else if (entry.result != LIT_UNPACKED) {
            log("*** ERROR *** unpacking " + entry.name);
        } else {
            CLitIO::CopyDownloadMark(package, entry.path);
            // Only files that passed their test are listed. Damaged geometry stays in the folder,
            // and the result tells of it.
            files[entry.name.toLower()] = entry.path;
        }
    }
    if (isWrongPassword) return LIT_WRONG_PASSWORD;
    if (has(LIT_NO_ROOM)) return LIT_NO_ROOM;
    // Starts last, when the password has proved right and the other files had room; the returns
    // above would otherwise leave a thread writing into the folder.
    if (later) *geometry = unpackMeanwhile(package, password, *later);
    readResources(package, files, resources);
    // Resources are filled in even for a damaged package. An archive without a single usable entry
    // counts as damaged, and so does one whose large geometry file couldn't be created.
    return has(LIT_DAMAGED) || entries.empty() || (later && !geometry->valid()) ? LIT_DAMAGED
                                                                                : LIT_UNPACKED;
}

CLitVRKReader::Result CLitVRKReader::UnpackEntry(const QString& package, const QString& name,
                                                 const QString& folder, const QString& password,
                                                 QString& path) {
    const Archive archive(package, password);
    // The name also becomes the name of the file, in the caller's spelling, so it has to pass the
    // same test as those in a package.
    if (!archive || !CLitIO::FolderExists(folder) || !IsEntryName(name)) return LIT_CANNOT_OPEN;
    const zip_int64_t index = zip_name_locate(archive, name.toUtf8(), ZIP_FL_NOCASE);
    // Its name stays empty, so unpack() doesn't recognise geometry here and removes a damaged file
    // of any kind.
    Entry entry;
    if (index < 0 || zip_stat_index(archive, zip_uint64_t(index), 0, &entry.stat) != 0)
        return LIT_CANNOT_OPEN;
    entry.index = zip_uint64_t(index);
    entry.path = ToSystemPath(folder) + '/' + name;
    // createFile refuses a name that is taken, so an earlier file has to go first.
    QFile::remove(entry.path);
    const Result result = hasRoom({entry}, folder) ? unpack(archive, entry) : LIT_NO_ROOM;
    if (result != LIT_UNPACKED) return result;
    CLitIO::CopyDownloadMark(package, entry.path);
    // Set on success only; after a failure the caller's path is unchanged.
    path = entry.path;
    return LIT_UNPACKED;
}

QByteArray CLitVRKReader::ReadStart(const QString& package, const QString& entry,
                                    const QString& password, qsizetype size) {
    const Archive archive(package, password);
    zip_file_t* const file = archive ? zip_fopen(archive, entry.toUtf8(), ZIP_FL_NOCASE) : nullptr;
    if (!file) return {};
    // Uninitialised, so it is cut to what was really read. After an error, the bytes read before
    // it are still returned.
    QByteArray text(size, Qt::Uninitialized);
    qsizetype done = 0;
    // A read may bring fewer bytes than asked for, hence the loop. The maximum keeps a count of -1
    // from shortening what is there.
    for (zip_int64_t count = 1; count > 0 && done < size; done += std::max<zip_int64_t>(count, 0))
        count = zip_fread(file, text.data() + done, zip_uint64_t(size - done));
    zip_fclose(file);
    text.truncate(done);
    return text;
}

// Where names differ only in case, the last entry wins. A package that can't be opened gives an
// empty map.
std::map<QString, LitEntryContent> CLitVRKReader::ListContents(const QString& package) {
    std::map<QString, LitEntryContent> contents;
    const Archive archive(package, {});
    const zip_int64_t count = archive ? zip_get_num_entries(archive, 0) : 0;
    for (zip_int64_t index = 0; index < count; ++index)
        if (zip_stat_t stat;
            zip_stat_index(archive, zip_uint64_t(index), 0, &stat) == 0 && stat.name)
            contents[QString::fromUtf8(stat.name).toLower()] = {stat.size, stat.crc};
    return contents;
}

// One encrypted entry is enough. A file that can't be opened counts as not encrypted.
bool CLitVRKReader::IsEncrypted(const QString& package) {
    const Archive archive(package, {});
    if (!archive) return false;
    const zip_int64_t count = zip_get_num_entries(archive, 0);
    for (zip_int64_t index = 0; index < count; ++index) {
        zip_stat_t stat;
        if (zip_stat_index(archive, zip_uint64_t(index), 0, &stat) == 0 &&
            stat.encryption_method != ZIP_EM_NONE)
            return true;
    }
    return false;
}

QByteArray CLitVRKReader::ReadComment(const QString& package) {
    const Archive archive(package, {});
    int size = 0;
    const char* const text = archive ? zip_get_archive_comment(archive, &size, 0) : nullptr;
    // The text belongs to the archive, so it is copied before that closes.
    return {text, text ? size : 0};
}

// Adds up what the archive claims, without unpacking or testing anything.
std::uint64_t CLitVRKReader::GetUnpackedSize(const QString& package) {
    const Archive archive(package, {});
    if (!archive) return 0;
    std::uint64_t size = 0;
    const zip_int64_t count = zip_get_num_entries(archive, 0);
    for (zip_int64_t index = 0; index < count; ++index)
        if (zip_stat_t stat; zip_stat_index(archive, zip_uint64_t(index), 0, &stat) == 0)
            size += stat.size;
    return size;
}
