#pragma once

#include <QString>
#include <QUuid>

/// A new identifier: so many random bytes as lower-case hexadecimal digits.
inline QString NewIdString(int bytes = 8) {
    return QString::fromLatin1(QUuid::createUuid().toRfc4122().left(bytes).toHex());
}

/// An identifier made from a text that users see: a letter, then the text up to the first "|",
/// without the signs that mean something in paths and identifiers.
inline QString MakeIdentifier(QChar letter, const QString& text) {
    QString identifier = letter + text.section(u'|', 0, 0);
    for (QChar& sign : identifier)
        if (QStringView(u".#\"*/:<>?\\").contains(sign)) sign = u'_';
    for (qsizetype i = identifier.size(); i-- > 0 && identifier[i] == u' ';)
        identifier[i] = u'_';
    return identifier;
}
