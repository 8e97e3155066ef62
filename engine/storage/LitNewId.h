#pragma once

#include <QString>
#include <QUuid>

/// A new identifier: so many random bytes as lower-case hexadecimal digits.
inline QString NewIdString(int bytes = 8) {
    return QString::fromLatin1(QUuid::createUuid().toRfc4122().left(bytes).toHex());
}
