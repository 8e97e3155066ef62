#pragma once

#include <string>
#include <vector>

// Libraries that read and write the formats that aren't built in. A library is loaded the first
// time a file of one of its extensions is met, and at most once. Extensions are written without
// their dot, in any case.

/// Sets up the data paths and the known extensions. A plug-in folder, when given, is where all
/// libraries lie; some formats are registered only when the mask has their bit.
void sglInitPluginRegistry(int formatMask, const std::string& pluginFolder = {});

/// Gives the files of an extension to a library, named without what the system adds to its name.
void sglRegisterPluginExtension(const std::string& extension, const std::string& library);
/// The library of an extension; empty when it has none.
std::string sglFindPluginLibrary(const std::string& extension);

/// Loads a library and registers the readers and writers that it exports. False, without another
/// attempt, when it couldn't be loaded before.
bool sglLoadPlugin(const std::string& library);
/// Drops the library of an extension with all its readers and writers; the next use loads it anew.
void sglUnloadPlugin(const std::string& extension);

/// Finds a file that a document names, whatever the case of its letters: as it is named, then in
/// the directory, then in the folders of the data path. `found` is empty when there is none.
bool sglFindDataFile(const std::string& name, const std::string& directory, std::string& found);

namespace sgl {

/// Where data files are looked for; the current folder when the list is empty.
void setDataPathList(std::vector<std::string> folders);
std::vector<std::string> getDataPathList();

} // namespace sgl
