#pragma once

#include <QString>

/// Escapes texts for use inside a URL. Every UTF-16 unit is escaped on its own, so a character
/// beyond U+00FF takes more than two digits.
class CURLEncode {
public:
    static bool IsUnsafe(QChar c);
    /// "%" and at least two upper-case hexadecimal digits.
    static QString EscapeChar(QChar c);
    static QString Encode(const QString& text);
};

/// The path of a URL is held decoded, but for slashes within names: "a%2Fb" is one name.
/// @{
/// To be called before the path is decoded.
QString LitKeepSlashesEscaped(QString path);
/// To be called when each "%" of the path has been escaped, which these have been already.
QString LitRestoreSlashes(QString path);
/// @}
