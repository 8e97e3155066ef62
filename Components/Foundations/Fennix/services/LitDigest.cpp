#include "Fennix/services/LitDigest.h"

#include <QCryptographicHash>

#include <algorithm>

QString MD5HexString(const QString& text) {
    // One byte a character, as far as that holds every character.
    const bool isNarrow =
        std::all_of(text.begin(), text.end(), [](QChar c) { return c.unicode() <= 0xFF; });
    const QByteArray message = isNarrow ? text.toLatin1() : text.toUtf8();
    return QString::fromLatin1(QCryptographicHash::hash(message, QCryptographicHash::Md5).toHex());
}

QString EncodeBase64String(const QByteArray& bytes) {
    return QString::fromLatin1(bytes.toBase64());
}

QByteArray DecodeBase64String(const QString& text) {
    return QByteArray::fromBase64(text.toLatin1());
}
