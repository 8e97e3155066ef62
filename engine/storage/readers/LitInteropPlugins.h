#pragma once

#include <QString>

/// Reads which library reads and writes the files of which extension ("InteropPlugins.xml" beside
/// the program) and tells the scene graph. Answers the number of extensions.
int RegisterInteropPlugins(const QString& path);
/// The list of the running program.
int RegisterInteropPlugins();
