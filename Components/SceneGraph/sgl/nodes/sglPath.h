#pragma once

#include <string>
#include <string_view>
#include <vector>

// Paths and names of files as documents write them: UTF-8, with either slash.
namespace sgl {

/// After the last dot; empty without one.
std::string getFileExtension(std::string_view path);
/// After the last slash of either kind.
std::string getFileName(std::string_view path);
/// After the last backslash.
std::string stripFolder(std::string_view path);
/// True when the file can be read.
bool fileExists(const std::string& path);
/// Finds a name whatever the case of its letters A to Z; `found` is the name as the folder has it.
bool findFileNoCase(const std::string& folder, std::string_view name, std::string& found);
/// Splits at each delimiter; an empty last piece is dropped.
std::vector<std::string> splitString(std::string_view text, std::string_view delimiters);
/// Capitals A to Z become small letters.
std::string toLower(std::string_view text);

} // namespace sgl
