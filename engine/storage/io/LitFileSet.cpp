#include "engine/storage/io/LitFileSet.h"

#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitIO.h"
#include "platform/SafeFile.h"

#include <QFile>

#include <algorithm>

namespace {

const QString MARK = QStringLiteral(".saving");

QString GetPlace(const QString& document, const QString& name) {
    return CLitIO::GetFolder(document) + u'/' + name;
}

/// In milliseconds; an older lock was left behind by a computer that can't be asked.
constexpr int STALE_TIME = 600000;

QString GetLockPath(const QString& document) { return document + MARK + QStringLiteral("-lock"); }

QString GetListPath(const QString& document) { return document + MARK + QStringLiteral("-files"); }

/// Puts the new files in their places; one that isn't there has been moved already.
bool MoveFiles(const QString& document, const QStringList& names) {
    bool done = true;
    for (const QString& name : names) {
        const QString place = GetPlace(document, name);
        if (QFile::exists(place + MARK)) done = ReplaceFile(place + MARK, place) && done;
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
        return name.startsWith(title) && !name.contains(u'/') && !name.contains(u'\\');
    });
    if (isOurs) MoveFiles(document, names);
}

} // namespace

LitFileSet::LitFileSet(const QString& document, int patience)
    : m_document(document), m_lock(GetLockPath(document)) {
    m_lock.setStaleLockTime(STALE_TIME);
    if (m_lock.tryLock(patience)) Finish(document);
}

LitFileSet::~LitFileSet() {
    for (const QString& name : m_names)
        QFile::remove(GetPlace(m_document, name) + MARK);
}

QString LitFileSet::Add(const QString& fileName) {
    if (!m_lock.isLocked()) return {};
    m_names << fileName;
    return GetPlace(m_document, fileName) + MARK;
}

bool LitFileSet::Commit() {
    const bool isComplete =
        std::all_of(m_names.begin(), m_names.end(), [this](const QString& name) {
            return QFile::exists(GetPlace(m_document, name) + MARK);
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
