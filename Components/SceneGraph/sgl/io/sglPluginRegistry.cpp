/*
 * Keeps track of which plug-in library serves which file extension, loads libraries on demand and
 * finds data files. sglInitPluginRegistry() fills the table of extensions without loading
 * anything; sglLoadPlugin() later loads a library and registers its exports with the image and
 * model code, and keeps a function for each that takes it back. sglUnloadPlugin() runs those and
 * forgets the library, so that it can be loaded anew. All of this state, and the folders searched
 * for data, sits in one object behind one mutex that isn't recursive, so no function may call
 * another that locks it while holding it.
 */
#include "sgl/io/sglPluginRegistry.h"

#include "platform/SharedLibrary.h"
#include "sgl/base/sglOStream.h"
#include "sgl/io/sglImageFile.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/nodes/sglPath.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <sstream>

namespace {

// One library may serve several extensions, so its registrations are collected here and taken back
// together.
struct Plugin {
    /// Null when it couldn't be loaded; it is not tried again.
    std::unique_ptr<platform::SharedLibrary> module;
    /// Take back what the library registered.
    std::vector<std::function<void()>> registrations;
};

struct Registry {
    /// Guards all of it. Taken before the locks of the readers and writers, never after one.
    std::mutex mutex;
    // Keys are in lower case; values have the plug-in folder in front already.
    std::map<std::string, std::string> libraries; ///< by extension
    std::map<std::string, Plugin> plugins;        ///< by library, once loading was tried
    std::string folder;
    std::vector<std::string> dataPath{"."};
};

Registry& registry() {
    // Never destroyed: what the libraries made may go after it.
    static auto* instance = new Registry;
    return *instance;
}

struct KnownExtensions {
    // Separated by spaces; each gets its own entry in the registry.
    const char* extensions;
    const char* library;
    int maskBit; ///< 0 for always
};

// Some are no extensions of files but names for another way of reading.
constexpr KnownExtensions knownExtensions[] = {
    {"vrk geom vrkgeom", "LitInteropVRK", 0},
    {"obj", "LitInteropOBJ", 0},
    {"3ds", "LitInterop3DS", 0},
    {"stl", "LitInteropSTL", 0},
    {"wrl", "LitInteropVRML", 0},
    {"wrl2", "LitInteropOPENVRML", 0},
    {"xaml", "LitInteropXAML", 0},
    {"u3d", "LitInteropU3D", 0},
    {"pdf", "LitInteropPDF", 0},
    {"nerb", "LitInteropNERB", 0},
    {"sat sab", "LitInteropCAD", 0x4},
    {"igs iges", "LitInteropIGES", 0x8},
    {"vda", "LitInteropVDA", 0x10},
    {"model mod session tarvikv4ditto tarvikv4withoutditto", "LitInteropTarvikV4", 0x20},
    {"model2D", "LitInteropTarvikV4", 0x20000},
    {"exp dlv dlv3 trvexp", "LitInteropTarvikV4", 0x20},
    {"tarvikv4pipe", "LitInteropTarvikV4", 0x4000},
    {"stp step", "LitInteropSTP", 0x40},
    {"asm xas prt xpr", "LitInteropPROE", 0x80},
    {"x_t xmt_txt x_b xmt_bin", "LitInteropPARASOLID", 0x400},
    {"blkprt blkasm ipt iam", "LitInteropBKCOM", 0},
    {"prt_ug", "LitInteropUG", 0x800},
    {"trvpart trvshape", "LitInteropTarvikV5", 0x100},
    {"hsf", "LitInteropHSF", 0x100},
    {"pvh pvhwithoutinit trvproduct", "LitInteropTarvikV5", 0x100},
    {"trvdrawing", "LitInteropTarvikV5", 0x40000},
    {"partner_plugin", "LitInteropXCAD", 0},
    {"flt", "sglflt", 0},
    {"md3", "sglmd3", 0},
    {"txp", "sgltxp", 0},
    {"tiff tif", "LitSGImpTiff", 0},
    {"jpeg jpg", "sgljpeg", 0},
    {"png", "sglpng", 0},
};

// Changes just the letters a to z, whatever the locale, to match the names of exports: "3ds" gives
// "3DS" and "x_t" gives "X_T".
std::string toUpper(std::string text) {
    for (char& c : text)
        if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
    return text;
}

/// Hands a function that the library exports to those who look for the extension.
template <typename F>
void registerExport(Plugin& plugin, const std::string& function, const std::string& extension,
                    void (*registerFunction)(const std::string&, F)) {
    const auto found = reinterpret_cast<F>(plugin.module->find(function));
    // Normal for most names asked for, as a library exports only what it supports.
    if (!found) return;
    registerFunction(extension, found);
    // Captures copies, since the references of this call are gone when the function runs.
    plugin.registrations.push_back([=] { registerFunction(extension, nullptr); });
}

/// The name as the folder has it, with the folder in front.
bool findIn(const std::string& folder, const std::string& name, std::string& found) {
    std::string actual;
    if (!sgl::findFileNoCase(folder, name, actual)) return false;
    // Adds a slash only where one is needed; an empty folder gives the bare name.
    found = folder.empty() || folder.back() == '/' ? folder + actual : folder + '/' + actual;
    return sgl::fileExists(found);
}

} // namespace

void sglInitPluginRegistry(int formatMask, const std::string& pluginFolder) {
    const char* dataPath = std::getenv("SGL_DATA_PATH");
    // Folders are separated by semicolons. Without the variable the list is empty, which
    // setDataPathList() replaces by the current folder.
    sgl::setDataPathList(dataPath ? sgl::splitString(dataPath, ";") : std::vector<std::string>());
    {
        // The lock ends with this block because sglRegisterPluginExtension() takes the same mutex.
        // The folder has to be set first, as it goes into each library name.
        const std::lock_guard lock(registry().mutex);
        registry().folder = pluginFolder;
    }
    for (const KnownExtensions& known : knownExtensions) {
        // With a mask of 0x24 the entries with 0x4 and 0x20 are registered, besides those with 0.
        if (known.maskBit && !(formatMask & known.maskBit)) continue;
        for (const std::string& extension : sgl::splitString(known.extensions, " "))
            sglRegisterPluginExtension(extension, known.library);
    }
}

void sglRegisterPluginExtension(const std::string& extension, const std::string& library) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    // Replaces an earlier library of the extension. If the new one is already loaded, its exports
    // aren't registered for this extension until it is unloaded and loaded again, because
    // sglLoadPlugin() does that only at the first load.
    all.libraries[sgl::toLower(extension)] =
        all.folder.empty() ? library : all.folder + '/' + library;
}

std::string sglFindPluginLibrary(const std::string& extension) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    const auto found = all.libraries.find(sgl::toLower(extension));
    return found == all.libraries.end() ? std::string() : found->second;
}

bool sglLoadPlugin(const std::string& library) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    // The entry is made before loading, so a failure is remembered as well and later calls return
    // false at once.
    const auto [entry, isNew] = all.plugins.try_emplace(library);
    Plugin& plugin = entry->second;
    if (!isNew) return plugin.module != nullptr;

    // The mutex is held meanwhile, so code that runs as the library loads must not call functions
    // here that take it.
    plugin.module = platform::SharedLibrary::load(library);
    if (!plugin.module) {
        sglOStream(SGL_WARNING) << "Error loading dll: " << library << std::endl;
        return false;
    }
    // Loading for one extension serves all that name this library, so the others need no second
    // load.
    for (const auto& [extension, owner] : all.libraries) {
        if (owner != library) continue;
        const std::string suffix = toUpper(extension);
        registerExport(plugin, "loadImage" + suffix, extension, sglRegisterImageReader);
        registerExport(plugin, "writeImage" + suffix, extension, sglRegisterImageWriter);
        // The order counts: where a library exports both, the next call replaces this reader.
        registerExport(plugin, "loadModel" + suffix, extension, sglRegisterModelReader);
        // A library with this one reads all its extensions through it.
        registerExport(plugin, "loadModelVRK", extension, sglRegisterModelReader);
        registerExport(plugin, "writeModel" + suffix, extension, sglRegisterModelWriter);
    }
    return true;
}

// Functions obtained from the library earlier must not be called afterwards. The extension stays
// known, so the next lookup can load it again; an entry left by a failed load goes too, which
// allows another try.
void sglUnloadPlugin(const std::string& extension) {
    Registry& all = registry();
    const std::lock_guard lock(all.mutex);
    const auto library = all.libraries.find(sgl::toLower(extension));
    if (library == all.libraries.end()) return;
    const auto plugin = all.plugins.find(library->second);
    if (plugin == all.plugins.end()) return;
    // Has to run before the entry is erased, while the tables still hold functions of the library.
    for (const auto& takeBack : plugin->second.registrations)
        takeBack();
    all.plugins.erase(plugin);
}

// Tries the name as given, then its own folder without regard to case, then `directory`, then the
// data path. `found` serves as working space on the way and is cleared if nothing fits.
bool sglFindDataFile(const std::string& name, const std::string& directory, std::string& found) {
    std::string path = name;
    std::replace(path.begin(), path.end(), '\\', '/');
    found = path;
    if (sgl::fileExists(path)) return true;

    const std::string base = sgl::getFileName(path);
    // Keeps its final slash, and is empty for a bare name.
    const std::string folder = path.substr(0, path.size() - base.size());
    if (findIn(folder, base, found)) return true;

    const auto tryBelow = [&](std::string root) {
        while (!root.empty() && (root.back() == '/' || root.back() == '\\'))
            root.pop_back();
        // The file name alone comes before the name with its folder. For "tex\Wood.png" and the
        // root "data" these are data/Wood.png and data/tex/Wood.png, each first as written and
        // then ignoring case.
        for (const std::string& place : {root + '/', root + '/' + folder}) {
            found = place + base;
            if (sgl::fileExists(found) || findIn(place, base, found)) return true;
        }
        return false;
    };
    if (!directory.empty() && tryBelow(directory)) return true;
    // Works on a copy of the list, so the mutex isn't held while the disk is searched.
    for (const std::string& root : sgl::getDataPathList())
        if (tryBelow(root)) return true;
    found.clear();
    return false;
}

void sgl::setDataPathList(std::vector<std::string> folders) {
    // Keeps the list from ever being empty, so a search covers at least the current folder.
    if (folders.empty()) folders = {"."};
    const std::lock_guard lock(registry().mutex);
    registry().dataPath = std::move(folders);
}

std::vector<std::string> sgl::getDataPathList() {
    const std::lock_guard lock(registry().mutex);
    // The copy is made before the lock is released, so a change by another thread can't disturb
    // the caller.
    return registry().dataPath;
}
