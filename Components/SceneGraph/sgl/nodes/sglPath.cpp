/*
 * Takes apart paths and names written in UTF-8, and looks files up on disk. Text enters
 * std::filesystem through toPath and comes back through fromPath, so the platform's narrow
 * encoding never touches it. Errors of the file system go into an error code and end in a plain
 * false.
 */
#include "sgl/nodes/sglPath.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {

fs::path toPath(std::string_view utf8) {
    std::string text(utf8);
    // On POSIX systems a backslash is an ordinary character of a name, so it has to become a slash
    // to part folders.
    std::replace(text.begin(), text.end(), '\\', '/');
    return fs::path(std::u8string(text.begin(), text.end()));
}

std::string fromPath(const fs::path& path) {
    const std::u8string text = path.u8string();
    return std::string(text.begin(), text.end());
}

std::string after(std::string_view path, std::string_view separators) {
    const std::size_t last = path.find_last_of(separators);
    // "a/b.txt" has its last slash at 1 and gives "b.txt"; a separator at the very end gives an
    // empty string.
    return std::string(last == path.npos ? path : path.substr(last + 1));
}

} // namespace

std::string sgl::getFileExtension(std::string_view path) {
    // The test for a dot comes first because after() returns the whole text when it finds no
    // separator.
    return path.find('.') == path.npos ? std::string() : after(path, ".");
}

std::string sgl::getFileName(std::string_view path) { return after(path, "\\/"); }

std::string sgl::stripFolder(std::string_view path) { return after(path, "\\"); }

bool sgl::fileExists(const std::string& path) {
    std::error_code error;
    const fs::path file = toPath(path);
    return fs::is_regular_file(file, error) && std::ifstream(file, std::ios::binary).is_open();
}

bool sgl::findFileNoCase(const std::string& folder, std::string_view name, std::string& found) {
    const std::string wanted = toLower(name);
    std::error_code error;
    fs::directory_iterator entry(folder.empty() ? fs::path(".") : toPath(folder), error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        const std::string candidate = fromPath(entry->path().filename());
        // Where several names differ in case alone, the first that the folder lists wins, and that
        // order is unspecified.
        if (toLower(candidate) != wanted) continue;
        found = candidate;
        return true;
    }
    return false;
}

std::vector<std::string> sgl::splitString(std::string_view text, std::string_view delimiters) {
    std::vector<std::string> pieces;
    while (!text.empty()) {
        // Without a further delimiter find_first_of gives npos, which becomes the length of the
        // rest. "a,,b," split at "," gives "a", "" and "b".
        const std::size_t end = std::min(text.find_first_of(delimiters), text.size());
        pieces.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return pieces;
}

std::string sgl::toLower(std::string_view text) {
    std::string lower(text);
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return lower;
}
