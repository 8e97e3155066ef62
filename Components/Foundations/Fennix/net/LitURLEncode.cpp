#include "Fennix/net/LitURLEncode.h"

bool CURLEncode::IsUnsafe(QChar c) {
    constexpr QStringView reserved = u"\"<>%\\^[]`+$,@:;/!#?=&";
    return c.unicode() < 33 || c.unicode() > 122 || reserved.contains(c);
}

QString CURLEncode::EscapeChar(QChar c) {
    return '%' + QString::number(c.unicode(), 16).toUpper().rightJustified(2, '0');
}

QString CURLEncode::Encode(const QString& text) {
    QString encoded;
    for (const QChar c : text)
        encoded += IsUnsafe(c) ? EscapeChar(c) : QString(c);
    return encoded;
}
