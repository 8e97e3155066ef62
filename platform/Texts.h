#pragma once

#include <QString>
#include <QStringList>

/// Texts shown to the user, by number.
///
/// They lie in `resources/texts/<language>/<folder>.txt` (a three-letter language code, the folder
/// of the code that shows them), one a line, in UTF-8: `10524 Process...`. In a text, `\n` is a new
/// line, `\t` a tab, `\\` a backslash and `\s` a blank at either end; a line that begins with `#`
/// is a remark. A new file is found by where it lies. What a language lacks appears in English
/// (ENU).
///
/// Numbers below 65536 are those of the product's string table. A text without such a number takes
/// a free one above 70000; no number has two texts.
namespace platform {

/// Empty where there is no such text.
QString text(int number);

/// The text with its places filled: %1 to %9 by position, %s, %d, %i, %u and %ld by order.
QString text(int number, const QStringList& arguments);
QString fillText(const QString& text, const QStringList& arguments);

bool hasText(int number);

/// One line of a text that has several: a command's help for the status bar is line 0, its tool tip
/// line 1.
QString textLine(int number, int line);

/// Three-letter code of the language shown, "ENU" at start.
QString textLanguage();

/// False, and nothing changes, when there are no texts in that language.
bool setTextLanguage(const QString& code);

/// The languages that have texts, English first.
QStringList textLanguages();

} // namespace platform
