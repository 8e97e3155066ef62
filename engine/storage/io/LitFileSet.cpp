#include "engine/storage/io/LitFileSet.h"

#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitIO.h"
#include "platform/SafeFile.h"

#include <QDir>
#include <QFile>

#include <algorithm>

namespace {

QString GetPassingPath(const QString& file, const QString& purpose = {}) {
    return platform::passingPath(file, QStringLiteral(".saving") + purpose);
}

QString GetPlace(const QString& document, const QString& name) {
    return CLitIO::GetFolder(document) + u'/' + name;
}

bool IsSameName(const QString& a, const QString& b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

/// The name that a file of the document has already, which may differ in case. Not where another
/// document does so, too: the file may be that one's.
QString GetPresentName(const QString& document, const QString& name) {
    const QStringList names =
        QDir(CLitIO::GetFolder(document)).entryList(QDir::Files | QDir::Hidden | QDir::System);
    const QString own = CLitIO::GetFileName(document);
    const bool isTwin = std::ranges::any_of(
        names, [&own](const QString& other) { return other != own && IsSameName(other, own); });
    if (isTwin || names.contains(name)) return name;
    const auto present = std::ranges::find_if(
        names, [&name](const QString& other) { return IsSameName(other, name); });
    return present == names.end() ? name : *present;
}

/// In milliseconds; an older lock was left behind by a computer that can't be asked.
constexpr int STALE_TIME = 600000;

QString GetListPath(const QString& document) { return GetPassingPath(document, "-files"); }

/// Puts the new files in their places; one that isn't there has been moved already.
bool MoveFiles(const QString& document, const QStringList& names) {
    bool done = true;
    for (const QString& name : names) {
        const QString place = GetPlace(document, name);
        const QString written = GetPassingPath(place);
        if (QFile::exists(written)) done = ReplaceFile(written, place) && done;
    }
    if (done) QFile::remove(GetListPath(document));
    return done;
}

/// The lock is held.
void Finish(const QString& document) {
    QFile list(GetListPath(document));
    if (!list.open(QFile::ReadOnly)) return;
    constexpr qint64 maxSize = 10000;
    const QStringList names = QString::fromUtf8(list.read(maxSize)).split(u'\n');
    list.close();
    // The list may come from anybody: it moves nothing but the document's own files.
    const QString title = CLitIO::GetFileTitle(document) + u'.';
    const bool isOurs = std::all_of(names.begin(), names.end(), [&title](const QString& name) {
        return name.startsWith(title, Qt::CaseInsensitive) && !name.contains(u'/') &&
               !name.contains(u'\\');
    });
    if (isOurs) MoveFiles(document, names);
}

bool TryLock(QLockFile& lock, int patience) {
    // A program that ended while it made its lock has left one that names nobody: without a name it
    // would count until it is old. What a living program holds can't be removed.
    constexpr int longestWriting = 1000;
    if (lock.tryLock(std::min(patience, longestWriting))) return true;
    qint64 program = 0;
    QString computer;
    QString name;
    if (!lock.getLockInfo(&program, &computer, &name)) lock.removeStaleLockFile();
    return lock.tryLock(patience);
}

} // namespace

LitFileSet::LitFileSet(const QString& document, int patience)
    : m_document(document), m_lock(GetPassingPath(document, "-lock")) {
    m_lock.setStaleLockTime(STALE_TIME);
    Lock(patience);
}

LitFileSet::~LitFileSet() {
    for (const QString& name : m_names)
        QFile::remove(GetWritten(name));
}

void LitFileSet::Lock(int patience) {
    if (TryLock(m_lock, patience)) Finish(m_document);
}

QString LitFileSet::GetWritten(const QString& name) const {
    return GetPassingPath(GetPlace(m_document, name), m_aside);
}

bool LitFileSet::AskMeanwhile(const std::function<bool()>& ask) {
    const auto rename = [this](const QString& aside) {
        for (const QString& name : m_names)
            QFile::rename(GetWritten(name), GetPassingPath(GetPlace(m_document, name), aside));
        m_aside = aside;
    };
    rename(u'-' + CLitIO::NewIdString(8));
    m_lock.unlock();
    if (!ask()) return false;
    Lock(PATIENCE);
    if (m_lock.isLocked()) rename({});
    return true;
}

QString LitFileSet::Add(const QString& fileName) {
    const QString name = GetPresentName(m_document, fileName);
    if (!m_lock.isLocked() || IsWriteProtected(GetPlace(m_document, name))) return {};
    m_names << name;
    return GetWritten(name);
}

bool LitFileSet::Commit() {
    const bool isComplete =
        m_lock.isLocked() && std::ranges::all_of(m_names, [this](const QString& name) {
            return QFile::exists(GetWritten(name));
        });
    if (!isComplete) return false;
    if (!platform::saveFile(GetListPath(m_document), m_names.join(u'\n').toUtf8())) return false;
    // From here on the new document is the one that counts.
    const QStringList names = std::exchange(m_names, {});
    return MoveFiles(m_document, names);
}

void LitFileSet::FinishSave(const QString& document) {
    if (QFile::exists(GetListPath(document))) const LitFileSet finished(document);
}
