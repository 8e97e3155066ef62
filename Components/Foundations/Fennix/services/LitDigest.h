#pragma once

#include <QByteArray>
#include <QString>

/// 32 lower-case digits of the text's MD5: a short, stable name for a long one.
QString MD5HexString(const QString& text);

/// Base64 with padding, without line breaks.
QString EncodeBase64String(const QByteArray& bytes);
/// Skips every character that isn't Base64.
QByteArray DecodeBase64String(const QString& text);
