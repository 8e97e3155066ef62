#include "engine/storage/io/LitPresentState.h"

#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/package/LitEntryName.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/net/LitURI.h"

#include <QDir>
#include <QFileInfo>

namespace {

using Saves = LitLinkedPackages::Saves;

/// Empty for a package that none of the passwords opens.
Saves ReadSaves(const QString& package, const QStringList& passwords) {
    // Most have few saves, and a handbook has many chapters.
    constexpr qsizetype MOSTLY_ENOUGH = 1 << 16;
    const QString entry = QString::fromUtf16(LIT_ENTRY_XML);
    for (const QString& password : QStringList(QString()) + passwords)
        for (const qsizetype size : {MOSTLY_ENOUGH, LIT_START_OF_DOCUMENT})
            if (const Saves saves =
                    LitReadSaves(CLitVRKReader::ReadStart(package, entry, password, size));
                !saves.m_all.empty())
                return saves;
    return {};
}

/// The document has been in the state of the packed one. What former versions have exported from
/// CAD gets its identifier with the next save or export, which keeps the note of the first.
bool HasState(const Saves& present, const Saves& packed) {
    if (!packed.m_ident.isEmpty()) return present.HasState(packed);
    if (packed.m_all.empty()) return false;
    const auto& [number, save] = *packed.m_all.rbegin();
    const auto same = present.m_all.find(number);
    return same != present.m_all.end() && same->second == save;
}

/// Where the file lies, seen from the document, also after both were moved or copied together.
/// Empty for what isn't in the document's folder.
QString FindBelow(const QString& document, const QString& reference) {
    const QString folder = CLitIO::GetFolder(document) + u'/';
    const QString path = QDir::cleanPath(QString(reference).replace(u'\\', u'/'));
    const QString way = CLitURI(path).IsRelative() ? folder + path
                        : path.startsWith(folder)  ? path
                                                   : folder + CLitIO::GetFileName(path);
    const QString place = CLitIO::FindPath(QDir::cleanPath(way));
    return LitGetRealPath(place) != LitGetRealPath(document) &&
                   LitIsInFolder(LitGetRealPath(place), LitGetRealPath(folder))
               ? place
               : QString();
}

} // namespace

QString LitFindPresentState(CLitIOManager& io, const QString& reference, const QString& file) {
    const QString document = io.GetDocumentPath();
    if (CLitIO::GetExtension(file).toLower() != GetPackageExtension() || !LitIsPassingFile(file) ||
        document.isEmpty() || LitIsPassingFile(document))
        return file;
    const QString place = FindBelow(document, reference);
    if (place.isEmpty()) return file;
    const Saves packed = ReadSaves(file, io.GetKnownPasswords()),
                present = ReadSaves(place, io.GetKnownPasswords());
    if (!HasState(present, packed)) return file;
    // Unpacked there by hand, it lacks what it has in common with others.
    if (packed.HasState(present) &&
        QFileInfo::exists(CLitIO::GetFolder(place) + u'/' + LIT_ENTRY_LINKED))
        return file;
    io.GetFileOrigins().AddChosen(place);
    return place;
}
