/*
 * Picks the function that reads or writes an image by the extension of its path. Two tables, one
 * for readers and one for writers, are filled through the register functions by built-in formats
 * and plug-ins. A look-up that finds nothing loads the matching plug-in and tries once more.
 * Reading has a further resort, a copy with the extension "rgb"; writing has none.
 */
#include "sgl/io/sglImageFile.h"

#include "sgl/base/sglOStream.h"
#include "sgl/io/sglFormatTable.h"
#include "sgl/io/sglPluginRegistry.h"
#include "sgl/nodes/sglPath.h"

namespace {

// Filled by the formats while the program starts, so made on first use.
sglFormatTable<sglImageReader>& imageReaders() {
    static sglFormatTable<sglImageReader> table;
    return table;
}

sglFormatTable<sglImageWriter>& imageWriters() {
    static sglFormatTable<sglImageWriter> table;
    return table;
}

/// Loads the plug-in of an extension that nobody has registered yet.
template <typename Function>
Function findWithPlugin(const sglFormatTable<Function>& table, const std::string& extension) {
    // The table is locked only inside find(), not while the plug-in loads, so functions can be
    // registered meanwhile without a deadlock.
    if (const Function function = table.find(extension)) return function;
    const std::string library = sglFindPluginLibrary(extension);
    if (library.empty()) return nullptr;
    sglLoadPlugin(library);
    return table.find(extension);
}

sglImage readWith(sglImageReader reader, const std::string& path) {
    sglImage image;
    // The image takes over the block that the reader allocated. A reader that fails returns null,
    // which leaves the image without pixels.
    image.pixels.reset(static_cast<std::uint8_t*>(reader(
        path.c_str(), &image.width, &image.height, &image.format, &image.type, &image.byteCount)));
    return image;
}

} // namespace

void sglRegisterImageReader(const std::string& extension, sglImageReader reader) {
    imageReaders().set(extension, reader);
}

void sglRegisterImageWriter(const std::string& extension, sglImageWriter writer) {
    imageWriters().set(extension, writer);
}

sglImageReader sglFindImageReader(const std::string& extension) {
    return findWithPlugin(imageReaders(), extension);
}

sglImageWriter sglFindImageWriter(const std::string& extension) {
    return findWithPlugin(imageWriters(), extension);
}

sglImage sglReadImageFile(const std::string& path) {
    const std::string extension = sgl::getFileExtension(path);
    // A reader that exists has the last word: if it fails, no other copy is looked for.
    if (sglImageReader reader = sglFindImageReader(extension)) return readWith(reader, path);

    // Pictures of other formats often lie beside a converted copy.
    if (sgl::toLower(extension) != "rgb") {
        // Only the letters after the dot are exchanged, so "a.png" becomes "a.rgb".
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
    // The answer of the writer is passed on as it is; the warning below is only for formats
    // without one.
    if (sglImageWriter writer = sglFindImageWriter(sgl::getFileExtension(path)))
        return writer(path.c_str(), pixels, width, height, format, type, options);
    sglOStream(SGL_WARNING) << "Error writing file " << path
                            << "; no writer found for files of this format." << std::endl;
    return false;
}
