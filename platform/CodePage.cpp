/*
 * Converts texts in the Windows code page of the default locale to UTF-8, choosing the code page
 * by script and then by language.
 */
#include "platform/CodePage.h"

#include <QLocale>
#include <QStringDecoder>

namespace platform {

// The script goes first because a language may have several: Serbian in Cyrillic gives
// windows-1251, while in Latin script it falls through to the second switch and gives
// windows-1250.
static const char* codePageOf(const QLocale& locale) {
    switch (locale.script()) {
    case QLocale::CyrillicScript:
        return "windows-1251";
    case QLocale::GreekScript:
        return "windows-1253";
    case QLocale::HebrewScript:
        return "windows-1255";
    case QLocale::ArabicScript:
        return "windows-1256";
    case QLocale::ThaiScript:
        return "windows-874";
    case QLocale::JapaneseScript:
        return "windows-932";
    case QLocale::SimplifiedHanScript:
        return "windows-936";
    case QLocale::KoreanScript:
        return "windows-949";
    case QLocale::TraditionalHanScript:
        return "windows-950";
    default:
        break;
    }
    switch (locale.language()) {
    case QLocale::Albanian:
    case QLocale::Bosnian:
    case QLocale::Croatian:
    case QLocale::Czech:
    case QLocale::Hungarian:
    case QLocale::Polish:
    case QLocale::Romanian:
    case QLocale::Serbian:
    case QLocale::Slovak:
    case QLocale::Slovenian:
        return "windows-1250";
    case QLocale::Azerbaijani:
    case QLocale::Turkish:
        return "windows-1254";
    case QLocale::Estonian:
    case QLocale::Latvian:
    case QLocale::Lithuanian:
        return "windows-1257";
    case QLocale::Vietnamese:
        return "windows-1258";
    default:
        return "windows-1252";
    }
}

std::string fromCodePage(const std::string& text) {
    QStringDecoder decoder(codePageOf(QLocale()));
    // Qt may have no converter for the code page. Then each byte becomes the Latin-1 character of
    // the same number, so the conversion still yields a text.
    const QString decoded =
        decoder.isValid() ? decoder(QByteArrayView(text)) : QString::fromLatin1(text);
    return decoded.toStdString();
}

// Valid UTF-8, and so plain ASCII, is returned unchanged: the bytes C3 A9 stay "é", while a lone
// E9 is invalid and gets decoded.
std::string toUtf8(const std::string& text) {
    return QUtf8StringView(text).isValidUtf8() ? text : fromCodePage(text);
}

} // namespace platform
