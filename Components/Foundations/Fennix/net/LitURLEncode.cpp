#include "Fennix/net/LitURLEncode.h"

#include <QRegularExpression>

#include <cstdint>
#include <string_view>

bool CURLEncode::IsUnsafe(char byte) {
    constexpr std::string_view reserved = "\"<>%\\^[]`+$,@:;/!#?=&";
    return byte < 33 || byte > 122 || reserved.find(byte) != reserved.npos;
}

QString CURLEncode::EscapeChar(char byte) {
    return '%' + QString::number(std::uint8_t(byte), 16).toUpper().rightJustified(2, '0');
}

QString CURLEncode::Encode(const QString& text) {
    QString encoded;
    for (const char byte : text.toUtf8())
        encoded += IsUnsafe(byte) ? EscapeChar(byte) : QString(QLatin1Char(byte));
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
