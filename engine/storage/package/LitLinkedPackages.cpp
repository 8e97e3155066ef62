#include "engine/storage/package/LitLinkedPackages.h"

#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitVersionHistory.h"
#include "engine/storage/package/LitEntryName.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QXmlStreamReader>

#include <algorithm>
#include <span>

#include <zip.h>

namespace {

using Files = LitLinkedPackages::Files;

/// Begins the names of packages to which only others lead: under their own ones they would be taken
/// for missing files of the document.
constexpr QChar HIDDEN = u'~';
/// Leads from a folder to the package that was unpacked there.
const QString PACKAGE_OF_FOLDER = QStringLiteral("~package");

/// Begins the references of locked packages to what they have had inside them: nobody can read
/// their own ones.
const QString OF_ENTRY = QStringLiteral("entry:");

bool IsPackage(const QString& name) {
    return CLitIO::GetExtension(name).toLower() == GetPackageExtension();
}

/// Its first bytes at most.
QByteArray ReadEntry(zip_t* archive, const char* name, qsizetype size) {
    zip_file_t* const file = zip_fopen(archive, name, ZIP_FL_NOCASE);
    if (!file) return {};
    QByteArray text(size, 0);
    qsizetype done = 0;
    for (zip_int64_t count = 1; count > 0 && done < size; done += count)
        count = std::max<zip_int64_t>(
            zip_fread(file, text.data() + done, zip_uint64_t(size - done)), 0);
    zip_fclose(file);
    text.truncate(done);
    return text;
}

struct Summary {
    /// The password doesn't open it.
    bool m_bLocked = false;
    QString m_state;
    LitLinkedPackages::Saves m_saves;
    /// All that have the package's extension, and their sizes together.
    QStringList m_packages;
    std::uint64_t m_size = 0;
    bool m_hasList = false;
    /// From references to entries in lower case.
    Files m_resources;
    /// By references, to where its author had them, seen from it.
    Files m_ways;
    /// By such entries, the references with which packages inside it lead back to it.
    std::multimap<QString, QString> m_waysBack;
};

/// Of a package that has another password only which document it is, if one of the others opens it:
/// nothing leaves it.
Summary Summarise(const QString& package, const QString& password = {},
                  const QStringList& others = {}) {
    const QString xml = QString::fromUtf16(LIT_ENTRY_XML);
    Summary summary;
    summary.m_bLocked = CLitVRKReader::IsEncrypted(package) &&
                        CLitVRKReader::ReadStart(package, xml, password, 1).isEmpty();
    if (summary.m_bLocked) {
        summary.m_saves = LitReadPackageSaves(package, others);
        return summary;
    }
    zip_t* const archive = zip_open(QFile::encodeName(ToSystemPath(package)), ZIP_RDONLY, nullptr);
    if (!archive) return {};
    const std::unique_ptr<zip_t, decltype(&zip_discard)> owner(archive, &zip_discard);
    if (!password.isEmpty()) zip_set_default_password(archive, password.toUtf8());
    QStringList own;
    const zip_int64_t count = zip_get_num_entries(archive, 0);
    qsizetype resources = 0, list = 0;
    bool hasCheckValues = true;
    for (zip_int64_t index = 0; index < count; ++index) {
        zip_stat_t stat;
        if (zip_stat_index(archive, zip_uint64_t(index), 0, &stat) != 0 || !stat.name) return {};
        const QString name = QString::fromUtf8(stat.name);
        if (IsPackage(name)) {
            summary.m_packages << name;
            summary.m_size += stat.size;
        } else if (name == QLatin1String(LIT_ENTRY_LINKED)) {
            summary.m_hasList = true;
            summary.m_size += stat.size;
        } else {
            own << QStringLiteral("%1/%2/%3").arg(name.toLower()).arg(stat.size).arg(stat.crc);
            hasCheckValues &= stat.crc != 0 || stat.size == 0;
        }
        constexpr zip_uint64_t ENOUGH = 16 << 20;
        if (name == QLatin1String(LIT_ENTRY_RESOURCES))
            resources = qsizetype(std::min(stat.size, ENOUGH));
        if (name == QLatin1String(LIT_ENTRY_LINKED)) list = qsizetype(std::min(stat.size, ENOUGH));
    }
    own.sort();
    // Encryption may have replaced them.
    if (hasCheckValues) summary.m_state = own.join(u'\n');
    const QByteArray start = ReadEntry(archive, xml.toUtf8(), LIT_START_OF_DOCUMENT);
    summary.m_saves = LitReadSaves(start);
    summary.m_ways = LitReadWaysToChapters(start);
    platform::XmlDocument document;
    if (document.parse(ReadEntry(archive, LIT_ENTRY_RESOURCES, resources)))
        for (const platform::XmlElement& resource : document.documentElement().children("Resource"))
            summary.m_resources[resource.attribute("Reference")] =
                resource.attribute("Entry").toLower();
    if (summary.m_hasList && document.parse(ReadEntry(archive, LIT_ENTRY_LINKED, list)))
        for (const platform::XmlElement& holder : document.documentElement().children("Package"))
            for (const platform::XmlElement& resource : holder.children("Resource"))
                if (resource.attribute("Entry").isEmpty())
                    summary.m_waysBack.emplace(holder.attribute("Entry").toLower(),
                                               resource.attribute("Reference"));
    return summary;
}

/// With the first of the passwords that opens it.
Summary SummariseOpened(const QString& package, const QStringList& passwords, QString& password) {
    Summary summary = Summarise(package);
    for (qsizetype i = 0; summary.m_bLocked && i < passwords.size(); ++i)
        summary = Summarise(package, password = passwords[i]);
    return summary;
}

/// The package refers to what is inside it under that name.
bool IsNamed(const Summary& summary, const QString& name) {
    return std::ranges::any_of(summary.m_resources, [entry = name.toLower()](const auto& resource) {
        return resource.second == entry;
    });
}

/// Of the packages in a folder, by their names: the files to which they lead, by their references.
std::map<QString, Files> ReadList(const QString& folder) {
    const QString list = folder + u'/' + LIT_ENTRY_LINKED;
    platform::XmlDocument document;
    std::map<QString, Files> links;
    // Elsewhere it is anybody's file.
    if (!QFileInfo::exists(list) || !CLitIO::FindWorkFolder(list) || !document.load(list))
        return links;
    const QString package = LitGetRealPath(LitGetPackageOfFolder(folder));
    std::optional<Files> beside;
    for (const platform::XmlElement& holder : document.documentElement().children("Package"))
        for (const platform::XmlElement& resource : holder.children("Resource")) {
            const QString entry = resource.attribute("Entry");
            if (!entry.isEmpty() && !IsEntryName(entry)) continue;
            QString& file = links[holder.attribute("Entry")][resource.attribute("Reference")];
            file = entry.isEmpty() ? package : folder + u'/' + entry;
            if (QFileInfo::exists(file)) continue;
            // The package may have come without it in another one that has it, too.
            if (!beside)
                beside = ReadList(CLitIO::GetFolder(package))[CLitIO::GetFileName(package)];
            if (const auto other = beside->find(OF_ENTRY + entry.toLower()); other != beside->end())
                file = other->second;
        }
    return links;
}

const Files& ListBeside(LitLinkedPackages::Lists& lists, const QString& package) {
    const auto [list, isNew] = lists.try_emplace(CLitIO::GetFolder(package));
    if (isNew) list->second = ReadList(list->first);
    return list->second[CLitIO::GetFileName(package)];
}

/// Of the package itself, by an empty name, and of those inside it, by their entries. Blocks of
/// lines, with an empty one between them.
std::map<QString, LitLinkedPackages::Saves> ReadMarks(const QString& package) {
    std::map<QString, LitLinkedPackages::Saves> marks;
    const QString text = QString::fromUtf8(CLitVRKReader::ReadComment(package));
    for (const QString& block : text.split(QStringLiteral("\n\n"))) {
        QStringList lines = block.split(u'\n');
        const QString entry = marks.empty() ? QString() : lines.takeFirst();
        if (lines.size() < 3) break;
        LitLinkedPackages::Saves& saves = marks[entry];
        saves.m_ident = lines[0];
        for (qsizetype i = 1; i + 1 < lines.size(); i += 2)
            saves.m_all[lines[i].toInt()] = lines[i + 1];
    }
    return marks;
}

/// For marks of documents that lie deeper in a locked package than its entries: their names are
/// nobody's business. Those of entries may come instead.
QString GetMarkedName(const QString& name) {
    if (name.isEmpty() || name.startsWith(u'/')) return name;
    return u'/' + LitGetSaveMark((name.startsWith(HIDDEN) ? name.mid(1) : name) + u'\n');
}

/// The file beside a package that refers to it so, or has had it inside under that name. Null when
/// there is none.
const QString* FindBeside(const Files& beside, const QString& reference, const QString& entry) {
    for (const QString& name : {reference, OF_ENTRY + entry})
        if (const auto file = beside.find(name); file != beside.end()) return &file->second;
    return nullptr;
}

/// How much may be unpacked of what is inside the package. What a stranger has made may grow
/// without end.
std::uint64_t GetRoom(const QString& package) {
    // Packages are compressed already, and few are in others that are in others.
    constexpr std::uint64_t LEVELS = 20, SMALL = 1 << 20;
    return SMALL + LEVELS * std::uint64_t(QFileInfo(package).size());
}

struct Content {
    Summary m_summary;
    /// With which it was opened.
    QString m_password;
    /// What was unpacked.
    QStringList m_entries;
    /// The packages to which it leads, by its references: unpacked, or beside it.
    Files m_files;
    CLitVRKReader::Result m_result = CLitVRKReader::LIT_UNPACKED;
};

/// Unpacks the packages inside one into the folder, with the first of the passwords that opens it.
/// What needs more room stays where it is.
Content ReadContent(const QString& package, const QStringList& passwords, const Files& beside,
                    const QString& folder, std::uint64_t& room) {
    Content content;
    content.m_summary = SummariseOpened(package, passwords, content.m_password);
    const Summary& summary = content.m_summary;
    // Others may have been put there by other programs, and mean something to these.
    const auto isMeant = [&](const QString& name) {
        return summary.m_hasList || IsNamed(summary, name);
    };
    if (summary.m_size <= room) {
        room -= summary.m_size;
        std::ranges::copy_if(summary.m_packages, std::back_inserter(content.m_entries), isMeant);
        if (summary.m_hasList) content.m_entries << LIT_ENTRY_LINKED;
    }
    Files inside;
    CLitIO::CreateFolder(folder, true);
    for (const QString& name : content.m_entries) {
        content.m_result = CLitVRKReader::UnpackEntry(package, name, folder, content.m_password,
                                                      inside[name.toLower()]);
        if (content.m_result != CLitVRKReader::LIT_UNPACKED) return content;
    }
    LitSetPackageOfFolder(folder, package);
    for (const auto& [reference, entry] : summary.m_resources) {
        const auto own = inside.find(entry);
        const QString* const file =
            own == inside.end() ? FindBeside(beside, reference, entry) : &own->second;
        if (file && IsPackage(entry)) content.m_files[reference] = *file;
    }
    return content;
}

/// Writes a copy that lacks some entries and has others in addition, with the same password and
/// the marks that go with it.
bool WriteChanged(const QString& target, const QString& package, const QStringList& lacking,
                  const Files& added, const QString& password = {}, const QByteArray& marks = {}) {
    zip_t* const archive = CLitIO::CopyFile(package, target)
                               ? zip_open(QFile::encodeName(target), 0, nullptr)
                               : nullptr;
    bool isWritten = archive;
    for (const QString& name : lacking) {
        const zip_int64_t index = isWritten ? zip_name_locate(archive, name.toUtf8(), 0) : -1;
        isWritten = index >= 0 && zip_delete(archive, zip_uint64_t(index)) == 0;
    }
    for (const auto& [name, file] : added) {
        zip_source_t* const source =
            isWritten ? zip_source_file(archive, QFile::encodeName(file), 0, -1) : nullptr;
        const zip_int64_t index =
            source ? zip_file_add(archive, name.toUtf8(), source, ZIP_FL_ENC_UTF_8) : -1;
        if (source && index < 0) zip_source_free(source);
        isWritten =
            index >= 0 &&
            zip_set_file_compression(archive, zip_uint64_t(index), ZIP_CM_STORE, 0) == 0 &&
            (password.isEmpty() || zip_file_set_encryption(archive, zip_uint64_t(index),
                                                           ZIP_EM_AES_256, password.toUtf8()) == 0);
    }
    if (isWritten && !password.isEmpty())
        isWritten = zip_set_archive_comment(archive, marks, zip_uint16_t(marks.size())) == 0;
    if (isWritten && zip_close(archive) == 0) return true;
    if (archive) zip_discard(archive);
    QFile::remove(target);
    return false;
}

} // namespace

QString LitGetPlace(const QString& document, const QString& reference) {
    return QDir::cleanPath(
        CLitURI(document).Combine(CLitURI(QString(reference).replace(u'\\', u'/'))));
}

LitLinkedPackages::LitLinkedPackages(const QString& place, const QString& former,
                                     const Saves& saves, const QString& state,
                                     const QString& password, const QStringList& others,
                                     LitPackedDocuments* packed)
    : m_documents{{{}, QDir::cleanPath(place)}},
      m_former(former),
      m_password(password),
      m_otherPasswords(others),
      m_packed(packed) {
    // Linked packages that came with the document lead back to what it has become.
    for (const QString& file : {place, former})
        if (!file.isEmpty()) m_known[LitGetRealPath(file)] = 0;
    if (!state.isEmpty()) m_states[state] = 0;
    m_documents[0].m_saves = saves;
    m_present[{m_documents[0].m_place, saves.m_ident}] = 0;
    if (!former.isEmpty()) m_present[{QDir::cleanPath(former), saves.m_ident}] = 0;
}

void LitLinkedPackages::Add(const QString& known, const QString& entry, const QString& reference) {
    const std::size_t index = m_documents.size();
    const QString place = LitGetPlace(m_documents[0].m_place, reference);
    const QString package = FindLater(place, known);
    m_documents.push_back({package, place, entry, index});
    m_nLinked = index;
    m_known[LitGetRealPath(package)] = index;
    const Summary summary = Summarise(package, m_password, m_otherPasswords);
    if (!summary.m_state.isEmpty()) m_states[summary.m_state] = index;
    m_present[{place, summary.m_saves.m_ident}] = index;
    m_documents[index].m_saves = summary.m_saves;
    m_room += GetRoom(package);
}

/// Of two locked packages, the first one has a later state of a document inside it.
static bool HoldsLater(const QString& package, const QString& other) {
    const auto others = ReadMarks(other);
    return std::ranges::any_of(ReadMarks(package), [&others](const auto& mark) {
        const LitLinkedPackages::Saves& saves = mark.second;
        return std::ranges::any_of(others, [&](const auto& known) {
            return GetMarkedName(known.first) == GetMarkedName(mark.first) &&
                   saves.IsLaterThan(known.second);
        });
    });
}

QString LitLinkedPackages::FindLater(const QString& place, const QString& file) {
    if (!m_packed) return file;
    const Saves known = LitReadPackageSaves(file, QStringList(m_password) + m_otherPasswords);
    // Nobody can tell what a locked one holds, but it was brought up to date when it was packed.
    const LitPackedDocuments::Document* const packed =
        m_packed->Find(place, known, known.HasMarksAlone());
    const bool isOpen =
        packed && (packed->m_password.isEmpty() || packed->m_password == m_password);
    const bool isLater = isOpen && (!known.HasMarksAlone() || packed->m_saves.HasState(known));
    // Only its password would bring both together.
    const bool isKeptLocked = isOpen && !isLater && HoldsLater(packed->m_file, file);
    if (isKeptLocked) m_keptLocked.insert(CLitIO::GetFileName(place));
    const bool isPacked = isLater || isKeptLocked;
    m_packed->AddHeld(place, isPacked ? packed->m_saves : known);
    return isPacked ? packed->m_file : file;
}

void LitLinkedPackages::Open(std::size_t index, std::size_t bundle) {
    m_opened.insert(bundle);
    if (index > m_nLinked) m_opened.insert(m_documents[index].m_bundle);
}

std::size_t LitLinkedPackages::Find(const QString& package, const QString& place,
                                    std::size_t holder) {
    const std::size_t bundle = m_documents[holder].m_bundle;
    const auto [known, isNew] = m_known.try_emplace(LitGetRealPath(package), m_documents.size());
    if (!isNew) return known->second;
    const Summary summary = Summarise(package, m_password, m_otherPasswords);
    auto present = m_present.find({place, summary.m_saves.m_ident});
    // Chapters may name it as it was called before: one that was linked only afterwards names a
    // file beside itself, or beside the document. Those that were made from it themselves have
    // names of their own, and so has what they name.
    const QString &ident = summary.m_saves.m_ident, folder = CLitIO::GetFolder(place);
    if (present == m_present.end() && !ident.isEmpty() &&
        m_documents[holder].m_saves.m_ident != ident &&
        (folder == CLitIO::GetFolder(m_documents[0].m_place) ||
         folder == CLitIO::GetFolder(m_documents[bundle].m_place)))
        present = m_present.find({m_documents[0].m_place, ident});
    // A later state than the one that is being packed would be lost.
    if (present != m_present.end() &&
        !m_documents[present->second].m_saves.HasState(summary.m_saves))
        present = m_present.end();
    const auto same = m_states.find(summary.m_state);
    if (present == m_present.end() && same == m_states.end()) {
        if (!summary.m_state.isEmpty()) m_states[summary.m_state] = m_documents.size();
        m_documents.push_back({package, place, {}, bundle});
        m_documents.back().m_saves = summary.m_saves;
        return known->second;
    }
    known->second = present == m_present.end() ? same->second : present->second;
    Open(known->second, bundle);
    return known->second;
}

bool LitLinkedPackages::Saves::SharesSave(const Saves& other) const {
    return std::ranges::any_of(other.m_all, [this](const auto& save) {
        const auto own = m_all.find(save.first);
        return own != m_all.end() && LitIsSameSave(own->second, save.second);
    });
}

bool LitLinkedPackages::Saves::HasState(const Saves& other) const {
    if (m_all.empty() || other.m_all.empty()) return false;
    const auto& [number, save] = *other.m_all.rbegin();
    // Of what lies inside a locked package only the last save is known.
    if (m_all.size() == 1 && number < m_all.begin()->first) return m_ident == other.m_ident;
    const auto has = [&](const std::map<int, QString>& saves) {
        const auto own = saves.find(number);
        return own != saves.end() && LitIsSameSave(own->second, save);
    };
    // What former versions have exported from CAD gets its identifier with the next save or export,
    // which keeps the note of the first.
    return (m_ident == other.m_ident || other.m_ident.isEmpty()) && (has(m_all) || has(m_cleaned));
}

bool LitLinkedPackages::IsEdition(std::size_t index) const {
    const Document& document = m_documents[index];
    if (document.m_saves.m_all.empty()) return false;
    // Saving it there may have been a save of its own.
    Saves before = document.m_saves;
    before.m_all.erase(std::prev(before.m_all.end()));
    const auto isFormer = [&](const Document& other) {
        // Chapters that were made from each other have names of their own.
        return other.m_place != document.m_place &&
               CLitIO::GetFileName(other.m_place) == CLitIO::GetFileName(document.m_place) &&
               other.m_saves.m_all != document.m_saves.m_all &&
               (other.m_saves.HasState(document.m_saves) || other.m_saves.HasState(before));
    };
    return std::any_of(m_documents.begin(), m_documents.begin() + std::ptrdiff_t(m_nLinked) + 1,
                       isFormer);
}

/// The package with all that it leads to inside it, as that is now. `beside` are the files that it
/// lacks. The package itself when it is so already; empty when that can't be made.
static QString MakePresent(const QString& package, const Files& beside,
                           const QStringList& passwords, const QString& folder,
                           LitPackedDocuments* packed) {
    if (folder.isEmpty()) return {};
    std::uint64_t room = GetRoom(package);
    const Content content =
        ReadContent(package, passwords, beside, folder + QStringLiteral("/inside"), room);
    const Summary& summary = content.m_summary;
    const QString& password = content.m_password;
    // What it had in common with the package in which it came lies beside it, wherever that goes.
    const auto isOfEntry = [](const auto& link) { return link.first.startsWith(OF_ENTRY); };
    if (summary.m_bLocked) return std::ranges::all_of(beside, isOfEntry) ? package : QString();
    if (content.m_result != CLitVRKReader::LIT_UNPACKED) return {};
    // Without its own, packages with several passwords that lead to each other come to an end.
    QStringList others = passwords;
    others.removeAll(password);
    LitLinkedPackages linked(package, package, summary.m_saves, summary.m_state, password, others,
                             packed);
    const QString target = folder + u'/' + CLitIO::GetFileName(package);
    std::set<QString> names = GetReservedEntryNames(), added;
    for (const QString& name : summary.m_packages)
        if (!content.m_entries.contains(name)) names.insert(name.toLower());
    for (const auto& [reference, file] : content.m_files) {
        const QString& entry = summary.m_resources.at(reference);
        // Several references may name one file.
        if (names.contains(entry) || !added.insert(entry).second) continue;
        if (!QFileInfo(file).isFile()) return {};
        linked.Add(LitFindPresentState(package, reference, summary.m_ways, file, passwords), entry,
                   reference);
    }
    if (added.empty()) return package;
    names.merge(added);
    const std::optional<Files> files = linked.Finish(names);
    if (!files ||
        !WriteChanged(target, package, content.m_entries, *files, password, linked.WriteMarks())) {
        CLitXmlLog::Instance().WriteMessage("*** ERROR *** completing " + package);
        return {};
    }
    CLitIO::CopyDownloadMark(package, target);
    return target;
}

void LitLinkedPackages::Explore(std::size_t index) {
    // The list grows meanwhile.
    const Document document = m_documents[index];
    const Files& beside = ListBeside(m_lists, document.m_file);
    const QString folder = MakeFolder();
    const Content content =
        ReadContent(document.m_file, QStringList(m_password), beside, folder, m_room);
    const Summary& summary = content.m_summary;
    if (summary.m_bLocked) {
        m_documents[index].m_beside = &beside;
        // What has left it with a package of the same password goes back into it.
        if (!beside.empty()) PutTogether(index);
        LeaveOut(index);
        return;
    }
    if (IsEdition(index) && beside.empty()) return;
    if (content.m_result == CLitVRKReader::LIT_UNPACKED)
        m_documents[index].m_separated = content.m_entries;

    const QStringList passwords = QStringList(m_password) + m_otherPasswords;
    for (const auto& [reference, file] : content.m_files) {
        if (index <= m_nLinked && CLitIO::GetFolder(file) != folder) m_opened.insert(index);
        const auto known = m_known.find(LitGetRealPath(file));
        if (known != m_known.end() && known->second == 0) {
            m_documents[index].m_links[reference] = 0;
            continue;
        }
        if (known == m_known.end() && !QFileInfo(file).isFile()) {
            CLitXmlLog::Instance().WriteMessage("*** WARNING *** : Can't read resource file : " +
                                                reference);
            continue;
        }
        const QString place = LitGetPlace(document.m_place, reference);
        const QString present =
            FindLater(place, LitFindPresentState(document.m_file, reference, summary.m_ways, file,
                                                 passwords));
        const std::size_t linked = Find(present, place, index);
        m_documents[index].m_links[reference] = linked;
        if (present == file) continue;
        m_room += GetRoom(present);
        // What was made from the document may have been packed without what it leads to.
        const bool isDoubtful = summary.m_waysBack.contains(summary.m_resources.at(reference)) &&
                                m_documents[linked].m_saves.m_ident == summary.m_saves.m_ident;
        if (isDoubtful || m_documents[linked].m_bundle != document.m_bundle ||
            !LitReadPackageSaves(file, passwords).HasState(m_documents[linked].m_saves))
            Open(linked, document.m_bundle);
    }
}

bool LitLinkedPackages::PutTogether(std::size_t index) {
    Document& document = m_documents[index];
    const QString file =
        MakePresent(document.m_file, *document.m_beside, m_otherPasswords, MakeFolder(), m_packed);
    if (file.isEmpty() || file == document.m_file) return false;
    document.m_file = file;
    // It isn't as it lies in the linked package any more.
    Open(index, document.m_bundle);
    return true;
}

bool LitLinkedPackages::LeaveOut(std::size_t index) {
    m_documents[index].m_separated.clear();
    m_documents[index].m_isOutdated = false;
    const Document document = m_documents[index];
    const Files& beside = *document.m_beside;
    const auto contents = CLitVRKReader::ListContents(document.m_file);
    // Seen from the document, also when all were moved together.
    const QDir former(CLitIO::GetFolder(document.m_place));
    const QDir folder(LitIsPassingFile(document.m_file) ? former.path()
                                                        : CLitIO::GetFolder(document.m_file));
    const QDir package(CLitIO::GetFolder(CLitIO::FindUnpackedDocument(document.m_file)));
    Files ways;
    for (const QString& password : m_otherPasswords)
        for (const auto& [reference, entry] : Summarise(document.m_file, password).m_resources)
            ways[entry] = former.relativeFilePath(LitGetPlace(document.m_place, reference));
    Files around;
    for (const QDir& place : {package, folder})
        for (const QString& name : place.entryList(QDir::Files))
            if (IsPackage(name)) around[GetMarkedName(name)] = place.absoluteFilePath(name);
    bool hasChangedInside = false;
    for (const auto& [entry, saves] : ReadMarks(document.m_file)) {
        // What has changed deeper inside can only be told.
        if (const auto deeper = around.find(entry); deeper != around.end()) {
            const Saves present = LitReadPackageSaves(deeper->second, m_otherPasswords);
            hasChangedInside |= present.IsLaterThan(saves);
        }
        if (!IsEntryName(entry)) continue;
        const bool isInside = contents.contains(entry.toLower());
        const QString& way = ways.try_emplace(entry.toLower(), entry).first->second;
        const QString chosen = QDir::cleanPath(folder.absoluteFilePath(way));
        // Whoever was sent the handbook has beside it what he has changed.
        const QString place = m_known.contains(LitGetRealPath(chosen)) || QFileInfo::exists(chosen)
                                  ? chosen
                                  : package.absoluteFilePath(CLitIO::GetFileName(way));
        const QString named = QDir::cleanPath(former.absoluteFilePath(way));
        const auto known = m_known.find(LitGetRealPath(place));
        const Saves present = known != m_known.end() ? m_documents[known->second].m_saves
                                                     : LitReadPackageSaves(place, m_otherPasswords);
        const bool isThere = present.HasState(saves);
        const auto isHeld = [&](const Document& other) {
            // Where an earlier state is kept, that one is meant.
            return other.m_saves.HasState(saves) && (!isThere || present.HasState(other.m_saves));
        };
        const auto held = std::ranges::find_if(m_documents, isHeld);
        const QString reference = OF_ENTRY + entry.toLower();
        const auto other = beside.find(reference);
        if (held != m_documents.end())
            m_documents[index].m_links[reference] = std::size_t(held - m_documents.begin());
        else if (!isInside && other != beside.end())
            m_documents[index].m_links[reference] = Find(other->second, named, index);
        // Rings of such documents come to an end only where each of them goes by itself.
        else if (isInside && isThere && CLitVRKReader::IsEncrypted(place))
            m_documents[index].m_links[reference] = Find(place, named, index);
        else {
            m_documents[index].m_isOutdated |= isInside && present.IsLaterThan(saves);
            continue;
        }
        if (isInside) m_documents[index].m_separated << entry;
        Open(m_documents[index].m_links[reference], document.m_bundle);
    }
    const auto isPackage = [](const auto& entry) { return IsPackage(entry.first); };
    const bool hasOthers =
        std::ranges::count_if(contents, isPackage) > m_documents[index].m_separated.size();
    m_documents[index].m_isOutdated |= hasOthers && hasChangedInside;
    return !hasOthers;
}

std::optional<QString> LitLinkedPackages::Separate(const Document& document) {
    if (document.m_separated.isEmpty()) return document.m_file;
    const QString folder = MakeFolder();
    const QString file = folder + u'/' + CLitIO::GetFileName(document.m_file);
    if (folder.isEmpty() || !WriteChanged(file, document.m_file, document.m_separated, {}))
        return {};
    return file;
}

/// Chapters that lie beside it, and are packed as they are now, go on naming it as it was called
/// when they were linked.
void LitLinkedPackages::AddFormerPlaces() {
    const Summary former = Summarise(m_former, m_password);
    const Document& own = m_documents[0];
    for (const auto& [reference, entry] : former.m_resources) {
        // Those that were made from it itself name others.
        if (m_present.contains({LitGetPlace(own.m_place, reference), own.m_saves.m_ident}))
            continue;
        const auto [first, last] = former.m_waysBack.equal_range(entry);
        for (auto way = first; way != last; ++way)
            m_present.try_emplace(
                {LitGetPlace(LitGetPlace(m_former, reference), way->second), own.m_saves.m_ident},
                0);
    }
}

std::optional<Files> LitLinkedPackages::Finish(std::set<QString>& names) {
    if (m_nLinked > 0 && !m_former.isEmpty()) AddFormerPlaces();
    for (std::size_t i = 1; i < m_documents.size(); ++i)
        Explore(i);
    // Only now it is known what the new package has anyway.
    for (std::size_t i = 1; i < m_documents.size(); ++i) {
        if (!m_documents[i].m_beside || LeaveOut(i) || !PutTogether(i)) continue;
        const std::size_t known = m_documents.size();
        LeaveOut(i);
        m_documents[i].m_isOutdated = false;
        for (std::size_t added = known; added < m_documents.size(); ++added)
            Explore(added);
    }
    platform::XmlDocument list;
    const platform::XmlElement root = list.root().appendElement("LinkedPackages");
    Files files;
    std::vector<std::size_t> packed;
    for (std::size_t i = 1; i <= m_nLinked; ++i)
        packed.push_back(i);
    for (std::size_t i = 0; i < packed.size(); ++i) {
        const Document& document = m_documents[packed[i]];
        if (!m_opened.contains(document.m_bundle)) {
            files[document.m_entry] = document.m_file;
            continue;
        }
        const std::optional<QString> file = Separate(document);
        if (!file) return {};
        files[document.m_entry] = *file;
        if (document.m_links.empty()) continue;
        const platform::XmlElement holder = root.appendElement("Package");
        holder.setAttribute("Entry", document.m_entry);
        for (const auto& [reference, index] : document.m_links) {
            QString& entry = m_documents[index].m_entry;
            if (index != 0 && entry.isEmpty()) {
                entry =
                    MakeEntryName(HIDDEN + CLitIO::GetFileName(m_documents[index].m_place), names);
                packed.push_back(index);
            }
            const platform::XmlElement resource = holder.appendElement("Resource");
            resource.setAttribute("Reference", reference);
            if (index != 0) resource.setAttribute("Entry", entry);
        }
    }
    if (!root.firstChild()) return files;
    const QString folder = MakeFolder(), path = folder + u'/' + LIT_ENTRY_LINKED;
    if (folder.isEmpty() || !list.save(path)) return {};
    files[LIT_ENTRY_LINKED] = path;
    return files;
}

QString LitLinkedPackages::MakeFolder() {
    // What the user saves beside the document counts for what comes from it, too.
    if (!m_folder)
        m_folder =
            CLitIO::CreateWorkFolder(m_former.isEmpty() ? QStringLiteral("linked") : m_former);
    const QString folder = m_folder ? *m_folder + u'/' + QString::number(++m_nFolders) : QString();
    return !folder.isEmpty() && CLitIO::CreateFolder(folder) ? folder : QString();
}

namespace {

/// Unpacks what is inside a package, and inside that.
class PackageReader {
public:
    PackageReader(const QString& folder, const QStringList& passwords,
                  LitPackedDocuments::Documents& documents, std::uint64_t room)
        : m_folder(folder), m_passwords(passwords), m_documents(documents), m_room(room) {}

    /// `password` is that of the locked package around it; none for one that the user has himself.
    /// False when there is no room.
    bool Read(const QString& package, const QString& place, const QString* password) {
        if (!m_known.insert(LitGetRealPath(package)).second) return true;
        const Content content =
            ReadContent(package, m_passwords, ListBeside(m_lists, package),
                        m_folder + u'/' + QString::number(m_known.size()), m_room);
        const QString& own = content.m_password;
        const QString locked = !password ? QString() : own.isEmpty() ? *password : own;
        bool isWhole = content.m_result != CLitVRKReader::LIT_NO_ROOM;
        for (const auto& [reference, file] : content.m_files) {
            // They may lead back to the one that holds them.
            if (!LitIsPassingFile(file)) continue;
            const QString where = LitGetPlace(place, reference);
            const LitLinkedPackages::Saves saves = LitReadPackageSaves(file, m_passwords);
            LitPackedDocuments::Document& known = m_documents[{where, saves.m_ident}];
            if (known.m_file.isEmpty() || !known.m_saves.HasState(saves))
                known = {file, saves, locked};
            isWhole &= Read(file, where, &locked);
        }
        return isWhole;
    }

private:
    const QString m_folder;
    const QStringList& m_passwords;
    LitPackedDocuments::Documents& m_documents;
    std::uint64_t m_room;
    std::set<QString> m_known;
    LitLinkedPackages::Lists m_lists;
};

} // namespace

LitPackedDocuments::LitPackedDocuments(const QString& document, QStringList packages,
                                       QStringList passwords)
    : m_document(QDir::cleanPath(document)),
      m_packages(std::move(packages)),
      m_passwords(std::move(passwords)),
      m_saves(IsPackage(document) ? LitReadPackageSaves(document, m_passwords)
                                  : LitLinkedPackages::Saves()) {}

bool LitPackedDocuments::HasOtherEdition(const Documents& documents) const {
    return std::ranges::any_of(documents, [this](const auto& other) {
        const auto& [place, ident] = other.first;
        // Chapters that were made from each other have names of their own.
        return ident == m_saves.m_ident && place != m_document &&
               CLitIO::GetFileName(place) == CLitIO::GetFileName(m_document) &&
               !m_saves.HasState(other.second.m_saves) && QFileInfo::exists(place);
    });
}

void LitPackedDocuments::Read(const QString& package, Documents& documents) {
    const LitLinkedPackages::Saves saves = LitReadPackageSaves(package, m_passwords);
    documents = {{{QDir::cleanPath(package), saves.m_ident}, {package, saves, {}}}};
    m_folders.push_back(CLitIO::CreateWorkFolder(package));
    m_isWhole &= m_folders.back() &&
                 PackageReader(*m_folders.back(), m_passwords, documents, GetRoom(package))
                     .Read(package, QDir::cleanPath(package), nullptr);
}

LitPackedDocuments::Documents& LitPackedDocuments::List(const QString& package) {
    // They are asked for with each link, and seldom hold anything later.
    struct Known {
        QDateTime m_time;
        std::size_t m_passwords = 0;
        Documents m_documents;
    };
    static std::map<QString, Known> s_known;
    Known& known = s_known[package];
    const std::size_t passwords = qHash(m_passwords);
    const QDateTime time = QFileInfo(package).lastModified();
    if (known.m_time != time || known.m_passwords != passwords) {
        Read(package, known.m_documents);
        known.m_time = m_isWhole ? time : QDateTime();
        known.m_passwords = passwords;
    }
    return known.m_documents;
}

const LitPackedDocuments::Document* LitPackedDocuments::Unpack(const QString& package,
                                                               const Documents::key_type& key) {
    Documents& documents = List(package);
    if (!IsExistingFile(documents[key].m_file)) Read(package, documents);
    const auto document = documents.find(key);
    if (document == documents.end()) return nullptr;
    m_folders.push_back(CLitIO::FindWorkFolder(document->second.m_file));
    return &document->second;
}

const LitPackedDocuments::Document*
LitPackedDocuments::Find(const QString& place, const LitLinkedPackages::Saves& saves, bool isAny) {
    const Documents::key_type key{place, saves.m_ident};
    const Document* latest = nullptr;
    for (const QString& package : m_packages) {
        if (!IsPackage(package)) continue;
        const Documents& documents = List(package);
        const auto packed = documents.find(key);
        if (packed == documents.end()) continue;
        const bool isMeant = isAny || packed->second.m_saves.IsLaterThan(saves);
        if (!isMeant || HasOtherEdition(documents)) continue;
        const Document* const document = Unpack(package, key);
        if (document && (!latest || document->m_saves.HasState(latest->m_saves))) latest = document;
    }
    return latest;
}

/// Whoever opens the package needs the password from now on.
static bool Lock(const QString& package, const QString& password) {
    zip_t* const archive = zip_open(QFile::encodeName(package), 0, nullptr);
    if (!archive) return false;
    bool isLocked = true;
    for (zip_int64_t i = 0; i < zip_get_num_entries(archive, 0); ++i)
        isLocked &= zip_file_set_encryption(archive, zip_uint64_t(i), ZIP_EM_AES_256,
                                            password.toUtf8()) == 0;
    if (isLocked && zip_close(archive) == 0) return true;
    zip_discard(archive);
    return false;
}

/// As a whole or not at all.
static bool KeepCopy(const QString& package, const QString& path, const QString& password) {
    const QString copy = CLitIO::GetFolder(path) + u'/' + CLitIO::NewIdString(8);
    if (CLitIO::CopyFile(package, copy) &&
        (password.isEmpty() || CLitVRKReader::IsEncrypted(copy) || Lock(copy, password)) &&
        QFile::rename(copy, path))
        return true;
    QFile::remove(copy);
    return false;
}

/// The document is still the same as the packed one, or has gone on from it under its name. With
/// another name it is what somebody has made from it.
static bool StandsFor(const QString& place, const LitLinkedPackages::Saves& saves,
                      const LitPackedDocuments::Documents::value_type& packed) {
    const LitLinkedPackages::Saves& former = packed.second.m_saves;
    return saves.HasState(former) &&
           (LitGetDocumentName(place) == LitGetDocumentName(packed.first.first) ||
            former.HasState(saves));
}

void LitPackedDocuments::AddHeld(const QString& file) {
    for (const auto& [key, document] : List(file))
        AddHeld(key.first, document.m_saves);
}

std::optional<QStringList> LitPackedDocuments::KeepLeftOut(const QString& target,
                                                           const QStringList& packages,
                                                           const QStringList& held,
                                                           const QString& password) {
    constexpr int TEXT_NAME = 70038;
    // The whole names may leave no room for each other.
    constexpr qsizetype RECOGNISABLE = 40;
    const QString folder = CLitIO::GetFolder(target) + u'/';
    std::set<QString> used;
    QStringList names;
    const auto giveUp = [&]() -> std::optional<QStringList> {
        for (const QString& kept : names)
            QFile::remove(folder + kept);
        return {};
    };
    for (const QString& package : packages) {
        if (!IsPackage(package) || !IsExistingFile(package)) continue;
        // Unpacking may make a new list.
        Documents left = List(package);
        if (!m_isWhole) return giveUp();
        const auto isHeld = [&](const auto& packed) {
            return packed.second.m_saves.m_all.empty() || packed.second.m_file == package ||
                   std::ranges::any_of(m_held, [&](const auto& held) {
                       return StandsFor(held.first, held.second, packed);
                   });
        };
        AddHeld(package, LitReadPackageSaves(package, m_passwords));
        if (std::erase_if(left, isHeld); left.empty()) continue;

        std::set<QString> files;
        for (const QDir& place : {QDir(folder), QDir(CLitIO::GetFolder(package))})
            for (const QString& name : place.entryList(QDir::Files))
                files.insert(place.absoluteFilePath(name));
        for (const auto& [key, document] : left)
            files.insert(key.first);
        for (const QString& file : files) {
            if (!IsPackage(file) || packages.contains(file)) continue;
            const LitLinkedPackages::Saves saves = LitReadPackageSaves(file, m_passwords);
            if (std::ranges::any_of(
                    left, [&](const auto& packed) { return StandsFor(file, saves, packed); }))
                AddHeld(file);
        }
        std::erase_if(left, isHeld);
        // Not all that is packed was looked at.
        for (const QString& file : left.empty() ? QStringList() : held)
            AddHeld(file);

        // What has others inside it is larger than these.
        std::multimap<qint64, std::pair<QString, Documents::key_type>, std::greater<>> copies;
        for (const auto& packed : left) {
            const Document* const document =
                isHeld(packed) ? nullptr : Unpack(package, packed.first);
            if (!document) continue;
            const QString whole = LitMakeWhole(document->m_file, m_passwords);
            const QString& file = whole.isEmpty() ? document->m_file : whole;
            copies.emplace(QFileInfo(file).size(), std::pair(file, packed.first));
        }
        for (const auto& [size, copy] : copies) {
            const auto& [file, key] = copy;
            const auto packed = left.find(key);
            if (isHeld(*packed)) continue;
            const QString title =
                platform::text(TEXT_NAME, {CLitIO::GetFileTitle(key.first).left(RECOGNISABLE),
                                           CLitIO::GetFileTitle(package).left(RECOGNISABLE)});
            QString name;
            do
                name = MakeEntryName(title + u'.' + GetPackageExtension(), used);
            while (QFileInfo::exists(folder + name));
            const QString& own = packed->second.m_password;
            if (!KeepCopy(file, folder + name, own.isEmpty() ? password : own)) return giveUp();
            names << name;
            AddHeld(file);
        }
    }
    return names;
}

/// Texts of saves have several lines.
static bool IsMark(const QString& save) { return !save.isEmpty() && !save.contains(u'\n'); }

bool LitLinkedPackages::Saves::HasMarksAlone() const {
    return !m_all.empty() && IsMark(m_all.begin()->second);
}

QString LitGetSaveMark(const QString& save) {
    constexpr qsizetype length = 4;
    if (IsMark(save)) return save;
    return QString::fromLatin1(
        QCryptographicHash::hash(save.toUtf8(), QCryptographicHash::Sha256).toHex().left(length));
}

bool LitIsSameSave(const QString& save, const QString& other) {
    return save == other ||
           ((IsMark(save) || IsMark(other)) && LitGetSaveMark(save) == LitGetSaveMark(other));
}

/// Numbers and marks in turn.
static QStringList ListMarks(const LitLinkedPackages::Saves& saves) {
    // The comment of an archive is short. The first save is that of all copies.
    constexpr std::size_t LAST = 1000;
    std::map<int, QString> all = saves.m_all;
    all.insert(saves.m_cleaned.begin(), saves.m_cleaned.end());
    QStringList marks;
    std::size_t left = all.size();
    for (const auto& [number, save] : all)
        if (left-- <= LAST || marks.isEmpty())
            marks << QString::number(number) << LitGetSaveMark(save);
    return marks;
}

QString LitMarkSaves(const CLitVersionHistoryList& history) {
    platform::XmlDocument document;
    history.WriteXml(document.root().appendElement("Document"));
    return ListMarks(LitReadSaves(document.toUtf8())).join(u' ');
}

QByteArray LitLinkedPackages::WriteMarks() const {
    constexpr qsizetype LONGEST = 60'000;
    const Saves& own = m_documents[0].m_saves;
    if (own.m_ident.isEmpty() || own.m_all.empty()) return {};
    QByteArray text = (own.m_ident + u'\n' + ListMarks(own).join(u'\n')).toUtf8();
    std::set<QString> names;
    for (const Document& document : std::span(m_documents).subspan(1)) {
        const QString name = document.m_entry.isEmpty()
                                 ? GetMarkedName(CLitIO::GetFileName(document.m_place))
                                 : document.m_entry;
        if (document.m_saves.m_ident.isEmpty() || document.m_saves.m_all.empty() ||
            !names.insert(name).second)
            continue;
        const auto& [number, save] = *document.m_saves.m_all.rbegin();
        const QByteArray packed = QStringList{QString(), name, document.m_saves.m_ident,
                                              QString::number(number), LitGetSaveMark(save)}
                                      .join(u'\n')
                                      .toUtf8();
        if (text.size() + packed.size() > LONGEST) break;
        text += '\n' + packed;
    }
    return text;
}

QStringList LitLinkedPackages::ListOutdated() const {
    std::set<QString> names = m_keptLocked;
    for (const Document& document : m_documents)
        if (document.m_isOutdated) names.insert(CLitIO::GetFileName(document.m_place));
    return QStringList(names.begin(), names.end());
}

QStringList LitLinkedPackages::ListParted() const {
    const QString folder = CLitIO::GetFolder(m_documents[0].m_place) + u'/';
    const QStringList passwords = QStringList(m_password) + m_otherPasswords;
    std::set<QString> names;
    for (const Document& document : std::span(m_documents).subspan(1)) {
        const QString name = CLitIO::GetFileName(document.m_place);
        if (!m_known.contains(LitGetRealPath(folder + name)) &&
            LitReadPackageSaves(folder + name, passwords).HasPartedFrom(document.m_saves))
            names.insert(name);
    }
    return QStringList(names.begin(), names.end());
}

LitLinkedPackages::Saves LitReadSaves(const QByteArray& xml) {
    QXmlStreamReader reader(xml);
    LitLinkedPackages::Saves saves;
    if (!reader.readNextStartElement()) return saves;
    saves.m_ident = reader.attributes().value(QLatin1String("FileIdent")).toString();
    bool isHistory = false;
    int number = 0;
    QString save;
    while (!reader.atEnd()) {
        reader.readNext();
        const QStringView name = reader.name();
        const bool isSave = isHistory && name == u"CLitVersionHistory";
        if (reader.isEndElement() && name == u"VersionHistory") return saves;
        // The note that a history was cleaned has the number of the save before it.
        if (reader.isEndElement() && isSave) saves.m_all.emplace(number, save);
        if (!reader.isStartElement()) continue;
        isHistory |= name == u"VersionHistory";
        if (isSave) {
            save.clear();
            const QStringList marks =
                reader.attributes().value(QLatin1String("Cleaned")).toString().split(u' ');
            for (qsizetype i = 0; i + 1 < marks.size(); i += 2)
                saves.m_cleaned.emplace(marks[i].toInt(), marks[i + 1]);
            continue;
        }
        if (isHistory && name == u"AutoSaveNumber")
            number = reader.attributes().value(QLatin1String("Value")).toInt();
        for (const QXmlStreamAttribute& attribute : reader.attributes())
            if (isHistory) save += attribute.value().toString() + u'\n';
    }
    // What is cut off tells nothing.
    saves.m_all.clear();
    return saves;
}

LitLinkedPackages::Saves LitReadPackageSaves(const QString& package, const QStringList& passwords) {
    // Most have few saves, and a handbook has many chapters.
    constexpr qsizetype MOSTLY_ENOUGH = 1 << 16;
    const QString entry = QString::fromUtf16(LIT_ENTRY_XML);
    for (const QString& password : QStringList(QString()) + passwords)
        for (const qsizetype size : {MOSTLY_ENOUGH, LIT_START_OF_DOCUMENT})
            if (const LitLinkedPackages::Saves saves =
                    LitReadSaves(CLitVRKReader::ReadStart(package, entry, password, size));
                !saves.m_all.empty())
                return saves;
    return ReadMarks(package)[QString()];
}

QString LitGetPackageState(const QString& package) {
    return IsPackage(package) ? Summarise(package).m_state : QString();
}

QString LitGetDocumentName(const QString& path) {
    const CLitURI address(path);
    if (address.GetKind() == LIT_URI_URL && !address.GetFileName().isEmpty())
        return address.GetFileName();
    const QString name = CLitIO::GetFileName(path);
    return name.startsWith(HIDDEN) && CLitIO::FindWorkFolder(path) ? name.mid(1) : name;
}

QString LitGetPackageOfFolder(const QString& folder) {
    return QFileInfo(folder + u'/' + PACKAGE_OF_FOLDER).symLinkTarget();
}

void LitSetPackageOfFolder(const QString& folder, const QString& package) {
    QFile::link(QFileInfo(ToSystemPath(package)).absoluteFilePath(),
                folder + u'/' + PACKAGE_OF_FOLDER);
}

void LitMovePackageOfFolder(const QString& folder, const QString& former, const QString& package) {
    if (LitGetPackageOfFolder(folder) == QFileInfo(ToSystemPath(former)).absoluteFilePath() &&
        QFile::remove(folder + u'/' + PACKAGE_OF_FOLDER))
        LitSetPackageOfFolder(folder, package);
}

Files LitListBeside(const QString& package, const QString& folder) {
    LitLinkedPackages::Lists lists;
    const Files& beside = ListBeside(lists, package);
    platform::XmlDocument document;
    Files files;
    if (beside.empty() || !document.load(folder + u'/' + LIT_ENTRY_RESOURCES)) return files;
    for (const platform::XmlElement& resource : document.documentElement().children("Resource")) {
        const QString reference = resource.attribute("Reference");
        const QString entry = resource.attribute("Entry").toLower();
        const QString* const file = FindBeside(beside, reference, entry);
        if (file && !QFileInfo::exists(folder + u'/' + entry)) files[reference] = *file;
    }
    return files;
}

bool LitIsLedBackTo(const QString& package, const QString& reference,
                    const QStringList& passwords) {
    return std::ranges::any_of(QStringList(QString()) + passwords, [&](const QString& password) {
        return std::ranges::any_of(Summarise(package, password).m_waysBack,
                                   [&](const auto& way) { return way.second == reference; });
    });
}

QStringList LitListLostPackages(const QString& document, QStringList packages) {
    LitLinkedPackages::Lists lists;
    std::set<QString> known(packages.begin(), packages.end());
    // They lead back to what it has become.
    known.insert(LitGetRealPath(document));
    QStringList lost;
    for (qsizetype i = 0; i < packages.size(); ++i) {
        for (const auto& [reference, file] : ListBeside(lists, packages[i])) {
            if (!known.insert(file).second) continue;
            if (QFileInfo(file).isFile())
                packages << file;
            else
                lost << reference;
        }
    }
    return lost;
}

bool LitUnpackBeside(const QString& package, const QString& folder, const QString& password) {
    if (!CLitVRKReader::ListContents(package).contains(LIT_ENTRY_LINKED)) return true;
    const auto unpack = [&](const QString& entry) {
        QString path = folder + u'/' + entry;
        return QFileInfo::exists(path) ||
               CLitVRKReader::UnpackEntry(package, entry, folder, password, path) ==
                   CLitVRKReader::LIT_UNPACKED;
    };
    platform::XmlDocument document;
    if (!unpack(LIT_ENTRY_LINKED) || !document.load(folder + u'/' + LIT_ENTRY_LINKED)) return false;
    LitSetPackageOfFolder(folder, package);
    std::set<QString> entries;
    for (const platform::XmlElement& holder : document.documentElement().children("Package"))
        for (const platform::XmlElement& resource : holder.children("Resource"))
            entries.insert(resource.attribute("Entry"));
    entries.erase(QString());
    return std::ranges::all_of(entries, unpack);
}

QString LitMakeWhole(const QString& package, const QStringList& passwords) {
    LitLinkedPackages::Lists lists;
    const Files& beside = ListBeside(lists, package);
    if (beside.empty()) return package;
    return MakePresent(package, beside, passwords,
                       CLitIO::GetFolder(package) + u'/' + CLitIO::NewIdString(8), nullptr);
}
