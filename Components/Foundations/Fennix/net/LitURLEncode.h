#pragma once

#include <QString>

/// Escapes texts for use inside a URL, byte by byte of their UTF-8 form.
class CURLEncode {
public:
    static bool IsUnsafe(char byte);
    /// "%" and two upper-case hexadecimal digits.
    static QString EscapeChar(char byte);
    static QString Encode(const QString& text);
};

/// The path of a URL is held decoded, but for slashes within names: "a%2Fb" is one name.
/// @{
/// To be called before the path is decoded.
QString LitKeepSlashesEscaped(QString path);
/// To be called when each "%" of the path has been escaped, which these have been already.
QString LitRestoreSlashes(QString path);
/// @}
