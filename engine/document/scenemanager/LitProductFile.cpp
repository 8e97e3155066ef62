/*
 * Boils a product's file down to its name and two short hashes, one of where it lies and one of
 * what it holds, so that a document can recognise it later. The constructor computes them from the
 * disk, ToText and FromText carry them through a document as name/place/content, and IsSame weighs
 * them against each other.
 */
#include "engine/document/scenemanager/LitProductFile.h"

#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/net/LitURI.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace {

QString GetText(const QCryptographicHash& hash) {
    // 16 hexadecimal digits are the first 64 of the hash's 256 bits.
    constexpr qsizetype LENGTH = 16;
    return QString::fromLatin1(hash.result().toHex().left(LENGTH));
}

} // namespace

LitProductFile::LitProductFile(const QString& path) : m_name(CLitIO::GetFileName(path)) {
    if (path.isEmpty()) return;
    QCryptographicHash place(QCryptographicHash::Sha256), content(QCryptographicHash::Sha256);
    // What lay in a folder that has gone may have been moved.
    if (QFileInfo(ToSystemPath(path)).dir().exists()) {
        place.addData(LitGetOrigin(path).toUtf8());
        m_place = GetText(place);
    }
    if (QFile file(ToSystemPath(path)); file.open(QFile::ReadOnly) && content.addData(&file))
        m_content = GetText(content);
}

// No name has that sign.
LitProductFile LitProductFile::FromText(const QString& text) {
    LitProductFile file{QString()};
    // A bare name has no second or third section, so both hashes stay empty.
    file.m_name = text.section(u'/', 0, 0);
    file.m_place = text.section(u'/', 1, 1);
    file.m_content = text.section(u'/', 2, 2);
    return file;
}

QString LitProductFile::ToText() const { return m_name + u'/' + m_place + u'/' + m_content; }

bool LitProductFile::IsSame(const LitProductFile& other) const {
    if (m_name != other.m_name) return false;
    // With a place missing on either side the name alone decides. Where both are known and differ,
    // the contents must be known and equal.
    const bool isKnown = !m_place.isEmpty() && !other.m_place.isEmpty();
    return !isKnown || m_place == other.m_place ||
           (!m_content.isEmpty() && m_content == other.m_content);
}
