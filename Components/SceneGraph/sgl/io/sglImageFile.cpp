#include "sgl/io/sglImageFile.h"

#include "sgl/base/sglOStream.h"
#include "sgl/io/sglPluginRegistry.h"
#include "sgl/nodes/sglPath.h"

#include <map>
#include <mutex>

namespace {

/// Functions by extension in small letters.
template <typename Function>
class Table {
public:
    /// Filled by the formats while the program starts, so made on first use.
    static Table& instance() {
        static Table table;
        return table;
    }

    void set(const std::string& extension, Function function) {
        const std::lock_guard lock(m_mutex);
        if (function)
            m_functions[sgl::toLower(extension)] = function;
        else
            m_functions.erase(sgl::toLower(extension));
    }

    /// Loads the plug-in of an extension that nobody has registered yet.
    Function find(const std::string& extension) {
        const std::string name = sgl::toLower(extension);
        if (Function function = get(name)) return function;
        const std::string library = sglFindPluginLibrary(name);
        if (library.empty()) return nullptr;
        sglLoadPlugin(library);
        return get(name);
    }

private:
    Function get(const std::string& name) {
        const std::lock_guard lock(m_mutex);
        const auto found = m_functions.find(name);
        return found == m_functions.end() ? nullptr : found->second;
    }

    std::mutex m_mutex; // guards m_functions
    std::map<std::string, Function> m_functions;
};

sglImage readWith(sglImageReader reader, const std::string& path) {
    sglImage image;
    image.pixels.reset(static_cast<std::uint8_t*>(reader(
        path.c_str(), &image.width, &image.height, &image.format, &image.type, &image.byteCount)));
    return image;
}

} // namespace

void sglRegisterImageReader(const std::string& extension, sglImageReader reader) {
    Table<sglImageReader>::instance().set(extension, reader);
}

void sglRegisterImageWriter(const std::string& extension, sglImageWriter writer) {
    Table<sglImageWriter>::instance().set(extension, writer);
}

sglImageReader sglFindImageReader(const std::string& extension) {
    return Table<sglImageReader>::instance().find(extension);
}

sglImageWriter sglFindImageWriter(const std::string& extension) {
    return Table<sglImageWriter>::instance().find(extension);
}

sglImage sglReadImageFile(const std::string& path) {
    const std::string extension = sgl::getFileExtension(path);
    if (sglImageReader reader = sglFindImageReader(extension)) return readWith(reader, path);

    // Pictures of other formats often lie beside a converted copy.
    if (sgl::toLower(extension) != "rgb") {
        const std::string candidate = path.substr(0, path.size() - extension.size()) + "rgb";
        std::string found;
        sglImageReader reader = sglFindImageReader("rgb");
        if (reader && sglFindDataFile(candidate, {}, found)) return readWith(reader, found);
    }
    sglOStream(SGL_WARNING) << "Error loading file " << path
                            << "; no reader found for files of this format." << std::endl;
    return {};
}

bool sglWriteImageFile(const std::string& path, const void* pixels, unsigned width, unsigned height,
                       GLenum format, GLenum type, int options) {
    if (sglImageWriter writer = sglFindImageWriter(sgl::getFileExtension(path)))
        return writer(path.c_str(), pixels, width, height, format, type, options);
    sglOStream(SGL_WARNING) << "Error writing file " << path
                            << "; no writer found for files of this format." << std::endl;
    return false;
}
