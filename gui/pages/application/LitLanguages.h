#pragma once

#include <QStringList>

/// The interface in other languages. Each is installed as a folder that is named after the program
/// and the language's code ("KavroPlayerFRA") and holds:
///
/// - its texts (platform/Texts.h), among them 15000, the language's own name;
/// - a file "version" with the four numbers of the program that it was made for;
/// - perhaps its picture, "15000.png".

/// Appends the folders that fit this version of the program: those beside it first, then those of
/// the players' installation and of "PathFolderBin". An empty code stands for every language.
void FindLanguageLibraries(const QString& prefix, QStringList& folders, const QString& code);

/// The three letters at the end of its name.
QString GetLanguageOfFolder(const QString& folder);

/// At the start, before any window is made: the preferred language, or the only one installed while
/// none is preferred. Without it the interface stays English.
void LoadInterfaceLanguage(const QString& prefix);
