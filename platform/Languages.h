#pragma once

#include <QString>

/// Folders that hold the texts (platform/Texts.h) of one language.
namespace platform {

/// That of a language which comes with the program.
QString builtInTextsFolder(const QString& code);

/// Makes the folder's texts those that are shown, under this code.
void useTextsOf(const QString& folder, const QString& code);

/// Reads one text of a language that needn't be in use; empty when the folder lacks it.
QString textOf(const QString& folder, int number);

/// Gives the toolkit's own texts (buttons, file dialogs) the language of the texts, and windows the
/// direction in which it is written. For programs whose toolkit nobody else uses.
void translateToolkit();

} // namespace platform
