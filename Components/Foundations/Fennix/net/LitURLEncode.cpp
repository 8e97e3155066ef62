#include "Fennix/net/LitURLEncode.h"

#include <QRegularExpression>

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

// A name may also hold the text "%2F", which is escaped as "%252F": that stays as it is, too.

QString LitKeepSlashesEscaped(QString path) {
    static const QRegularExpression slash(QStringLiteral("%(?=(25)*2[Ff])"));
    return path.replace(slash, QStringLiteral("%25"));
}

QString LitRestoreSlashes(QString path) {
    static const QRegularExpression slash(QStringLiteral("%25(?=(25)*2[Ff])"));
    return path.replace(slash, QStringLiteral("%"));
}
