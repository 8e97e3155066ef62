/*
 * Remembers which package holds a copy of each of a document's files, with size and check value,
 * so that a file that has gone can be unpacked again. AddUnpacked and SetWritten fill two lists,
 * m_unpacked by place and m_written by reference; SetContent strikes out copies that no longer
 * match a file. RestoreUnpacked and Restore both go through Unpack, which takes an entry only
 * while the package still holds the expected content. SetOwn relies on what SetWritten has
 * recorded, so it comes after it.
 */
#include "engine/storage/io/LitPackedFiles.h"

#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "Fennix/services/LitCrc32.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <ranges>

namespace {

QString GetEntryKey(const QString& place) { return CLitIO::GetFileName(place).toLower(); }

// The cheap size comparison comes first, so a file of another size isn't read here. With a check
// value of 0 the size alone decides.
bool HasContent(const QString& file, const LitEntryContent& content) {
    return content.m_size == std::uint64_t(QFileInfo(file).size()) &&
           (content.m_checkValue == 0 || content.m_checkValue == Crc32ComputeFile(file));
}

using Contents = std::map<QString, LitEntryContent>;

/// Of a package that may have been replaced. It is asked for with each file that isn't there.
const Contents& ListPresentContents(const QString& package) {
    struct Known {
        QDateTime m_time;
        Contents m_contents;
    };
    static std::map<QString, Known> s_known;
    Known& known = s_known[package];
    const QDateTime time = QFileInfo(package).lastModified();
    // A new entry's invalid time equals that of a missing package, so nothing is read for one that
    // was never there; otherwise a changed time has the contents listed anew.
    if (known.m_time != time) known = {time, CLitVRKReader::ListContents(package)};
    return known.m_contents;
}

/// It still has that content for the file.
bool IsIn(const Contents& contents, const QString& place, const LitEntryContent& content) {
    const auto present = contents.find(GetEntryKey(place));
    return present != contents.end() && present->second == content;
}

/// Of the file from which an entry was made.
LitEntryContent GetSource(const QString& file, const LitEntryContent& entry) {
    const auto size = std::uint64_t(QFileInfo(file).size());
    // Drawings name their style sheets anew, and packages are separated from those inside them.
    if (CLitIO::GetExtension(file).toLower() != u"svg" && size == entry.m_size) return entry;
    // Reached for each svg and for a source whose size differs from its entry's; others count as
    // equal to the entry without being read.
    return {size, Crc32ComputeFile(file)};
}

} // namespace

void LitPackedFiles::AddUnpacked(const QString& package, const QString& folder) {
    const QString source = LitGetRealPath(package);
    // One that has itself been unpacked comes back before what it holds.
    std::vector<Copy> around;
    // If C was unpacked from B and B from A, this collects B's copy of C, then A's copy of B.
    // Inserted in reverse, B comes back before C is looked for in it.
    for (QString inner = source; CLitIO::FindWorkFolder(inner); inner = around.back().m_package) {
        const QString outer = LitGetRealPath(LitGetPackageOfFolder(CLitIO::GetFolder(inner)));
        const auto packed = CLitVRKReader::ListContents(outer);
        const auto content = packed.find(GetEntryKey(inner));
        if (content == packed.end()) break;
        around.push_back({outer, inner, content->second, content->second});
    }
    m_unpacked.insert(m_unpacked.end(), around.rbegin(), around.rend());
    auto contents = CLitVRKReader::ListContents(source);
    for (const QString& name : QDir(folder).entryList(QDir::Files | QDir::Hidden))
        m_unpacked.push_back(
            {source, folder + u'/' + name, contents[name.toLower()], contents[name.toLower()]});
}

void LitPackedFiles::SetWritten(const QString& package, const std::map<QString, QString>& copies,
                                const std::map<QString, QString>& sources) {
    const QString written = LitGetRealPath(package);
    auto contents = CLitVRKReader::ListContents(written);
    const auto isReplaced = [&](const Copy& copy) { return copy.m_package == written; };
    // Each package has its geometry under the same name.
    const QString geometry = QString::fromUtf16(LIT_ENTRY_GEOMETRY).toLower();
    // What lay in the replaced package is gone, except the geometry, whose entry name stays the
    // same; its copies get the new content below.
    std::erase_if(m_unpacked, [&](const Copy& copy) {
        return isReplaced(copy) && GetEntryKey(copy.m_place) != geometry;
    });
    for (Copy& copy : m_unpacked)
        if (isReplaced(copy)) copy.m_content = copy.m_source = contents[geometry];
    for (auto& [reference, known] : m_written)
        std::erase_if(known, isReplaced);
    std::erase_if(m_written, [](const auto& known) { return known.second.empty(); });
    for (const auto& [reference, place] : copies) {
        const LitEntryContent content = contents[GetEntryKey(place)];
        std::vector<Copy>& known = m_written[reference];
        // Copies in other packages stay as a reserve as long as they hold the same content; the
        // new one goes to the end, where Restore begins.
        std::erase_if(known, [&](const Copy& copy) { return copy.m_content != content; });
        const auto source = sources.find(reference);
        known.push_back({written, place, content,
                         source == sources.end() ? content : GetSource(source->second, content)});
    }
}

void LitPackedFiles::SetOwn(bool isPackage) {
    // Takes a snapshot of the references, so later changes to m_written don't alter it. After
    // saving loose files it is empty, and HoldsOther is false for everything.
    m_own.clear();
    if (isPackage)
        for (const auto& [reference, known] : m_written)
            m_own.insert(reference);
}

bool LitPackedFiles::IsMadeFrom(const Copy& copy, const QString& file) {
    return HasContent(file, copy.m_content) || HasContent(file, copy.m_source);
}

// If SetContent has struck out the last copy of an own reference, its empty list stays in
// m_written and this returns true.
bool LitPackedFiles::HoldsOther(const QString& reference, const QString& file) const {
    const auto known = m_written.find(reference);
    return m_own.contains(reference) && known != m_written.end() &&
           !std::ranges::any_of(known->second,
                                [&file](const Copy& copy) { return IsMadeFrom(copy, file); });
}

void LitPackedFiles::SetContent(const QString& reference, const QString& file) {
    // A missing file says nothing about its content, so its copies are kept for bringing it back.
    if (!QFileInfo(file).isFile()) return;
    const auto isOther = [&file](const Copy& copy) { return !IsMadeFrom(copy, file); };
    std::erase_if(m_unpacked,
                  [&](const Copy& copy) { return copy.m_place == file && isOther(copy); });
    if (const auto known = m_written.find(reference); known != m_written.end())
        std::erase_if(known->second, isOther);
}

bool LitPackedFiles::Unpack(const Copy& copy, const QStringList& passwords) {
    // A file that is there is accepted whatever it holds.
    if (QFileInfo::exists(copy.m_place)) return true;
    if (!IsIn(ListPresentContents(copy.m_package), copy.m_place, copy.m_content)) return false;
    const QString folder = CLitIO::GetFolder(copy.m_place);
    if (!CLitIO::RestoreWorkFolder(folder)) CLitIO::CreateFolder(folder, true);
    // No password is tried first, then the known ones until one works: with two known there are at
    // most three tries.
    const QStringList candidates = QStringList(QString()) + passwords;
    return std::ranges::any_of(candidates, [&](const QString& password) {
        QString place;
        const bool isPackage =
            CLitIO::GetExtension(copy.m_place).toLower() == GetPackageExtension();
        return (!isPackage || LitUnpackBeside(copy.m_package, folder, password)) &&
               CLitVRKReader::UnpackEntry(copy.m_package, CLitIO::GetFileName(copy.m_place), folder,
                                          password, place) == CLitVRKReader::LIT_UNPACKED;
    });
}

void LitPackedFiles::RestoreUnpacked(const QStringList& passwords) const {
    std::map<QString, const Contents*> packages;
    for (const Copy& copy : m_unpacked) {
        // Contents are fetched at a package's first copy, by when an outer package listed earlier
        // may have brought it back.
        const Contents*& contents = packages[copy.m_package];
        if (!contents) contents = &ListPresentContents(copy.m_package);
        if (IsIn(*contents, copy.m_place, copy.m_content)) Unpack(copy, passwords);
    }
}

QString LitPackedFiles::Restore(const QString& reference, const QStringList& passwords) const {
    const auto known = m_written.find(reference);
    if (known == m_written.end()) return {};
    for (const Copy& copy : known->second | std::views::reverse) {
        if (!Unpack(copy, passwords)) continue;
        // A drawing finds its style sheets beside it, by their names in its package.
        if (copy.m_place.endsWith(u".svg", Qt::CaseInsensitive))
            for (const Copy& sheet : m_written | std::views::values | std::views::join)
                if (sheet.m_package == copy.m_package &&
                    sheet.m_place.endsWith(u".css", Qt::CaseInsensitive))
                    Unpack(sheet, passwords);
        return copy.m_place;
    }
    return {};
}
