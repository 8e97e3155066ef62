/*
 * Builds a package as a new zip archive beside the target and lets it take the target's place only
 * once it is complete, so a failed save leaves the old package as it was. CLitVRKWriter::Write
 * drives the work: document, geometry and picture first, then the resources under names that
 * MakeEntryName keeps apart, then the list of them. WrittenArchive owns the zip handle and drops
 * the archive unless Close succeeds. libzip reads its sources when the archive is closed, so files
 * handed to it have to stay on the disk until then. The last two functions set and use the mark
 * that tells a generated package from one that was saved.
 */
#include "engine/storage/package/LitVRKPackage.h"

#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitFileSet.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/storage/package/LitArchiveFile.h"
#include "engine/storage/package/LitDeflateSource.h"
#include "engine/storage/package/LitEntryName.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitXmlLog.h"

#include "platform/Xml.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryFile>

#include <memory>
#include <set>

namespace {

/// An archive ends with a comment behind its length, which is 0 without one.
constexpr QByteArrayView NO_COMMENT("\0\0", 2);
// Two bytes of length, low byte first, then the 9 letters: 2 + 9 = 11. The size is given because
// the text holds a zero, at which a plain string would end.
constexpr QByteArrayView COMMENT_OF_GENERATED("\x09\0generated", 11);

// Compares the last 11 bytes of the file. One that is shorter or can't be opened counts as not
// generated.
bool isGenerated(const QString& package) {
    QFile file(package);
    return file.open(QFile::ReadOnly) && file.seek(file.size() - COMMENT_OF_GENERATED.size()) &&
           file.readAll() == COMMENT_OF_GENERATED;
}

bool isPackage(const QString& path) {
    return CLitIO::GetExtension(path).toLower() == GetPackageExtension();
}

/// Deflating these once more gains nothing.
bool isCompressed(const QString& path) {
    static const std::set<QString> extensions{"vrkgeom", "geom", "vrk", "jpg", "jpeg",
                                              "jpe",     "png",  "zip", "gz",  "mp4"};
    return extensions.contains(CLitIO::GetExtension(path).toLower());
}

/// An archive that is being written. Dropped unless it is closed.
class WrittenArchive {
public:
    // On failure m_archive stays null, and AddFile and Close then return false. ZIP_EXCL refuses
    // an archive that is there already.
    WrittenArchive(const QString& path, const QString& password) : m_password(password.toUtf8()) {
        zip_source_t* const file = MakeArchiveFile(path);
        if (!file) return;
        m_archive = zip_open_from_source(file, ZIP_CREATE | ZIP_EXCL, nullptr);
        // libzip takes over the source only when it opens the archive; otherwise it is still ours
        // to free.
        if (!m_archive) zip_source_free(file);
    }
    ~WrittenArchive() {
        if (m_archive) zip_discard(m_archive);
    }
    WrittenArchive(const WrittenArchive&) = delete;
    WrittenArchive& operator=(const WrittenArchive&) = delete;

    // Returns false as soon as one step fails. The entry may be in the archive by then, so the
    // caller has to give up the whole archive and not just this file.
    bool AddFile(const QString& name, const QString& path) {
        if (!m_archive) return false;
        zip_source_t* const source = MakeDeflateSource(path, isCompressed(path), m_workers);
        if (!source) return false;
        const zip_int64_t entry = zip_file_add(m_archive, name.toUtf8(), source, ZIP_FL_ENC_UTF_8);
        // As with the archive itself, a source that wasn't added still belongs to the caller.
        if (entry < 0) {
            zip_source_free(source);
            return false;
        }
        const auto index = zip_uint64_t(entry);
        return zip_set_file_compression(m_archive, index, ZIP_CM_DEFLATE, 0) == 0 &&
               (m_password.isEmpty() ||
                zip_file_set_encryption(m_archive, index, ZIP_EM_AES_256, m_password) == 0);
    }

    bool SetComment(const QByteArray& text) {
        return zip_set_archive_comment(m_archive, text, zip_uint16_t(text.size())) == 0;
    }

    /// Everything is written now.
    bool Close() {
        // A failed zip_close leaves the handle valid, so m_archive is kept and the destructor
        // discards it. After success the handle is gone and must not be touched again.
        if (!m_archive || zip_close(m_archive) != 0) return false;
        m_archive = nullptr;
        return true;
    }

private:
    const QByteArray m_password;
    // The destructor's body runs before the members go, so the archive and its sources are dropped
    // while the workers still exist.
    LitWorkers m_workers;
    zip_t* m_archive = nullptr;
};

/// The text of a drawing whose style sheets have other names in the package, where those of several
/// drawings may have had the same. Empty for other files.
QByteArray renameStyleSheets(const QString& path, const std::map<QString, QString>& entries) {
    std::map<QString, QString> names;
    for (const QString& sheet : LitListStyleSheets(path))
        if (const auto entry = entries.find(sheet);
            entry != entries.end() && entry->second != CLitIO::GetFileName(sheet))
            names.insert(*entry);
    return names.empty() ? QByteArray() : LitRenameStyleSheets(path, names);
}

} // namespace

// Names are compared in lower case, so used has to hold lower-case names; the chosen one is added
// to it. With plan.svg taken, Plan.svg becomes Plan_1.svg, then Plan_2.svg: the number is put
// behind the first title each time and doesn't pile up.
QString MakeEntryName(const QString& path, std::set<QString>& used) {
    QString name = CLitIO::GetFileName(path);
    if (!IsEntryName(name)) name = "_" + CLitIO::CleanName(name);
    const QString extension = CLitIO::GetExtension(name);
    const QString title = CLitIO::RemoveExtension(name);
    for (int number = 1; !used.insert(name.toLower()).second; ++number) {
        name = title + '_' + QString::number(number);
        if (!extension.isEmpty()) name += '.' + extension;
    }
    return name;
}

// An empty xml or geometry is left out. Returns true only when the target has been replaced;
// otherwise the new files are removed and the sources stay, whatever deleteSources says.
bool CLitVRKWriter::Write(const QString& package, const QString& geometry, const QString& xml,
                          const std::vector<LitPackageResource>& resources, bool deleteSources) {
    const QString target = FollowLink(ToSystemPath(package));
    // The whole name may leave no room for more.
    constexpr qsizetype recognisable = 40;
    const QString newPackage = CLitIO::GetFolder(target) + u'/' +
                               CLitIO::GetFileName(target).left(recognisable) + u'.' +
                               CLitIO::NewIdString(8);
    // The list of resources is written beside, too, and goes with its package.
    const QString list = newPackage + ".xml";
    QFile document(ToSystemPath(xml));
    const QByteArray start =
        document.open(QFile::ReadOnly) ? document.read(LIT_START_OF_DOCUMENT) : QByteArray();
    // Declared before linked, which keeps a pointer to it, and so destroyed after it.
    LitPackedDocuments packed(m_document, QStringList(m_document) + m_handbooks, m_knownPasswords);
    LitLinkedPackages linked(QFileInfo(ToSystemPath(package)).absoluteFilePath(), m_document,
                             LitReadSaves(start), {}, m_password, m_knownPasswords, &packed);
    // Outside the try block, so that the changed copies of drawings outlive the archive that reads
    // them in Close.
    std::vector<std::unique_ptr<QTemporaryFile>> drawings;
    bool isWritten = false;
    m_entries.clear();
    try {
        WrittenArchive archive(newPackage, m_password);
        isWritten = (xml.isEmpty() ||
                     archive.AddFile(QString::fromUtf16(LIT_ENTRY_XML), ToSystemPath(xml))) &&
                    (geometry.isEmpty() || archive.AddFile(QString::fromUtf16(LIT_ENTRY_GEOMETRY),
                                                           ToSystemPath(geometry)));
        // It would show what the password hides.
        if (isWritten && m_password.isEmpty() && IsExistingFile(m_picture))
            isWritten =
                archive.AddFile(QString::fromUtf16(LIT_ENTRY_PICTURE), ToSystemPath(m_picture));
        if (isWritten) {
            platform::XmlDocument document;
            const platform::XmlElement root = document.root().appendElement("Resources");
            std::set<QString> used = GetReservedEntryNames();
            // Nothing else may be found under the names of missing files.
            for (const LitPackageResource& resource : resources) {
                // This pass goes over all resources before the first name is given. In a single
                // pass, a file could get the name of a missing one that comes later in the list.
                if (resource.m_path.isEmpty())
                    used.insert(CLitIO::GetFileName(resource.m_reference).toLower());
                for (const QString& name : LitListMissingStyleSheets(resource.m_path))
                    used.insert(name.toLower());
            }
            std::map<QString, QString> entries;
            const QString place = LitGetRealPath(target);
            for (const LitPackageResource& resource : resources) {
                if (resource.m_path.isEmpty()) continue;
                // A document that leads to itself would grow with each save.
                if (LitGetRealPath(resource.m_path) == place) {
                    // Keeps its reference but gets no entry, so it is neither packed nor found in
                    // m_entries.
                    root.appendElement("Resource").setAttribute("Reference", resource.m_reference);
                    continue;
                }
                const QString file = QFileInfo(ToSystemPath(resource.m_path)).absoluteFilePath();
                if (!QFileInfo(file).isFile() || !QFileInfo(file).isReadable()) {
                    // A resource that can't be read is left out with a warning; the save itself
                    // goes on.
                    CLitXmlLog::Instance().WriteMessage(
                        "*** WARNING *** : Can't read resource file : " + resource.m_reference);
                    continue;
                }
                // Several references may name one file.
                QString& entry = entries[file];
                // A new key has an empty name, so just the first reference to a file makes one.
                // Two references to one picture give two Resource elements with the same Entry.
                if (entry.isEmpty()) {
                    entry = MakeEntryName(file, used);
                    if (isPackage(file)) linked.Add(file, entry, resource.m_reference);
                }
                const platform::XmlElement element = root.appendElement("Resource");
                element.setAttribute("Reference", resource.m_reference);
                element.setAttribute("Entry", entry);
                m_entries[resource.m_reference] = entry;
            }
            // Comes after the loop, when the names of all resources are in used. Without a value
            // the save has failed, and the loop below has nothing to add.
            const auto packages = linked.Finish(used);
            isWritten &= packages.has_value();
            m_outdated = linked.ListOutdated();
            m_parted = linked.ListParted();
            for (const auto& [entry, file] : packages.value_or(LitLinkedPackages::Files()))
                isWritten &= archive.AddFile(entry, file);
            // A separate loop, since a style sheet may have got its name after the drawing that
            // uses it. Packages are skipped because linked has supplied the files for them.
            for (const auto& [file, entry] : entries) {
                if (isPackage(file)) continue;
                const QByteArray drawing = renameStyleSheets(file, entries);
                if (!drawing.isEmpty()) {
                    QTemporaryFile& copy =
                        *drawings.emplace_back(std::make_unique<QTemporaryFile>());
                    // The archive reads the copy by its file name, so the text has to be flushed
                    // to the disk.
                    isWritten &=
                        copy.open() && copy.write(drawing) == drawing.size() && copy.flush();
                }
                isWritten &=
                    archive.AddFile(entry, drawing.isEmpty() ? file : drawings.back()->fileName());
            }
            if (!root.children("Resource").empty())
                isWritten =
                    isWritten && document.save(list) && archive.AddFile(LIT_ENTRY_RESOURCES, list);
        }
        if (!m_password.isEmpty()) isWritten = isWritten && archive.SetComment(linked.WriteMarks());
        isWritten = isWritten && archive.Close();
    } catch (const std::bad_alloc&) {
        isWritten = false;
    }
    std::optional<QStringList> leftOut;
    std::optional<LitFileSet> turn;
    // From here on isWritten implies that turn has a value, which askMeanwhile relies on. If
    // m_mayReplace refuses, leftOut stays without a value and the save ends like a failed one.
    if (isWritten) turn.emplace(target);
    const auto askMeanwhile = [&turn](const auto& ask) { return turn->AskMeanwhile(ask); };
    if (isWritten && (!m_mayReplace || m_mayReplace(askMeanwhile)))
        leftOut = packed.KeepLeftOut(target, {m_saved, target}, {newPackage}, m_password);
    m_leftOut = leftOut.value_or(QStringList());
    m_hasRoom = packed.IsWhole();
    isWritten = leftOut && ReplaceFile(newPackage, target);

    // Not earlier: the archive reads the list while it is closed.
    QFile::remove(list);
    if (!isWritten) {
        QFile::remove(newPackage);
        for (const QString& name : m_leftOut)
            QFile::remove(CLitIO::GetFolder(target) + u'/' + name);
        CLitXmlLog::Instance().WriteMessage("*** ERROR *** saving " + package);
        return false;
    }
    if (deleteSources) {
        CLitIO::DeleteFile(xml);
        CLitIO::DeleteFile(geometry);
    }
    return true;
}

// Only a package without a comment is marked. peek leaves the position at the two zero bytes, so
// the mark overwrites them and the file grows by 9 bytes.
void LitMarkGenerated(const QString& package) {
    QFile file(ToSystemPath(package));
    if (file.open(QFile::ReadWrite | QFile::ExistingOnly) &&
        file.seek(file.size() - NO_COMMENT.size()) && file.peek(NO_COMMENT.size()) == NO_COMMENT)
        file.write(COMMENT_OF_GENERATED.data(), COMMENT_OF_GENERATED.size());
}

// A package as new as its model or newer stands for it. An older one does so only without the
// mark: if the model was changed at 11:00, a generated package from 10:00 doesn't count, but one
// that was saved does.
bool LitDoesPackageStandFor(const QString& package, const QString& model) {
    const QFileInfo file(ToSystemPath(package));
    return file.isFile() && (file.lastModified() >= QFileInfo(ToSystemPath(model)).lastModified() ||
                             !isGenerated(file.filePath()));
}
