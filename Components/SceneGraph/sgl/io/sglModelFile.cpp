/*
 * Reads and writes model files by looking up a function for the lower-case extension. On a miss
 * findOrLoad() loads the plug-in named by the registry, which calls back into the register
 * functions here and so fills the same tables, and then looks again. The function found runs with
 * the locale switched for reading numbers. For a few extensions the plug-in is also unloaded,
 * before a read or after a write, so that the next file gets a new one.
 */
#include "sgl/io/sglModelFile.h"

#include "sgl/base/sglOStream.h"
#include "sgl/io/sglFormatTable.h"
#include "sgl/io/sglPluginRegistry.h"
#include "sgl/io/sglTextModels.h"
#include "sgl/nodes/sglPath.h"

#include <filesystem>

void (*sglErrorReportCallback)(const std::string& text, int level) = nullptr;

namespace {

sglFormatTable<sglModelReader>& readers() {
    // Created at the first call, so other files may register functions while the program's static
    // objects are still being built. The three entries need no plug-in.
    static sglFormatTable<sglModelReader> table{
        {"cmb", &sglLoadFile_cmb}, {"scm", &sglLoadFile_scm}, {"xan", &sglLoadFile_xan}};
    return table;
}

sglFormatTable<sglModelWriter>& writers() {
    static sglFormatTable<sglModelWriter> table;
    return table;
}

/// Numbers in files have a point, whatever the user's locale.
class ReadingLocale {
public:
    // The destructor puts the saved locale back on every way out, exceptions included. Copying is
    // forbidden because a copy would restore it a second time.
    ReadingLocale() : m_saved(sgl::switchLocaleForReading()) {}
    ~ReadingLocale() { sgl::restoreLocale(m_saved); }
    ReadingLocale(const ReadingLocale&) = delete;
    ReadingLocale& operator=(const ReadingLocale&) = delete;

private:
    const std::string m_saved;
};

void report(const std::string& problem) {
    // Without a callback the text is dropped.
    if (sglErrorReportCallback) sglErrorReportCallback("*** ERROR *** : " + problem, 6);
}

/// The function of an extension, after loading the plug-in that should bring it. False when the
/// plug-in couldn't be loaded, which has then been reported.
template <typename F>
bool findOrLoad(const sglFormatTable<F>& table, const std::string& extension,
                const std::string& pluginExtension, F& function) {
    // True with a null function means that no library is known or that it brought nothing for this
    // extension; the callers report that themselves.
    function = table.find(extension);
    if (function) return true;
    const std::string library = sglFindPluginLibrary(pluginExtension);
    if (library.empty()) return true;
    if (!sglLoadPlugin(library)) {
        report("Unable to load DLL : " + library);
        return false;
    }
    // Looks under the plug-in's name because the library registers under that one. For "wrl" a
    // reader of that name wins; otherwise the library of "wrl2" is loaded and its reader is found
    // here, at later files too.
    function = table.find(pluginExtension);
    return true;
}

} // namespace

sglRef<sglNode> sglReadModelFile(const std::string& path, unsigned options) {
    const std::string extension = sgl::toLower(sgl::getFileExtension(path));
    // This library must be fresh for every file.
    if (extension == "jt" && readers().find(extension)) {
        sglUnloadPlugin(extension);
        // Also removes a reader that didn't come from the plug-in, so the lookup below misses and
        // loads the library again.
        readers().set(extension, nullptr);
    }

    sglModelReader reader = nullptr;
    if (!findOrLoad(readers(), extension, extension == "wrl" ? "wrl2" : extension, reader))
        return nullptr;
    if (!reader) {
        report("Unable to get reader for : " + path);
        sglOStream(SGL_WARNING) << "*** ERROR *** Error loading file " << path
                                << "; no reader found for files of this format." << std::endl;
        return nullptr;
    }
    const ReadingLocale locale;
    const sglRef<sglNode> model = reader(path.c_str(), options);
    // A model without a name gets that of its file: "parts/wheel.xan" gives "wheel".
    if (model && model->getName().empty())
        model->setName(std::filesystem::path(path).stem().string());
    return model;
}

bool sglWriteModelFile(const std::string& path, sglNode* node) {
    const std::string extension = sgl::toLower(sgl::getFileExtension(path));
    sglModelWriter writer = nullptr;
    if (!findOrLoad(writers(), extension, extension, writer)) return false;
    if (!writer) {
        report("Unable to get writer for : " + path);
        return false;
    }

    bool written = false;
    {
        // The inner block restores the locale before the library is unloaded.
        const ReadingLocale locale;
        written = writer(path.c_str(), node);
    }
    // These libraries must be fresh for every file.
    if (extension == "jt" || extension == "u3d") {
        // The table must not keep a function of a library that is about to go.
        writers().set(extension, nullptr);
        sglUnloadPlugin(extension);
    }
    return written;
}

void sglRegisterModelReader(const std::string& extension, sglModelReader reader) {
    readers().set(extension, reader);
}

void sglRegisterModelWriter(const std::string& extension, sglModelWriter writer) {
    writers().set(extension, writer);
}

sglModelReader sglFindModelReader(const std::string& extension) {
    return readers().find(extension);
}

sglModelWriter sglFindModelWriter(const std::string& extension) {
    return writers().find(extension);
}
