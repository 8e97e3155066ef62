/*
 * Loads a library through QLibrary, hands out its functions, and tells which file holds an
 * address. Objects come from load() alone, after the library has loaded, so the destructor can
 * unload without asking.
 */
#include "platform/SharedLibrary.h"

#include <QFileInfo>
#include <QLibrary>

#include <dlfcn.h>
#include <link.h>

namespace platform {

SharedLibrary::SharedLibrary(std::unique_ptr<QLibrary> library) : m_library(std::move(library)) {}

SharedLibrary::~SharedLibrary() { m_library->unload(); }

std::unique_ptr<SharedLibrary> SharedLibrary::load(const std::string& name) {
    auto library = std::make_unique<QLibrary>(QString::fromStdString(name));
    if (!library->load()) return nullptr;
    return std::unique_ptr<SharedLibrary>(new SharedLibrary(std::move(library)));
}

std::string SharedLibrary::pathOf(const void* address) {
    Dl_info info = {};
    link_map* module = nullptr;
    // With RTLD_DL_LINKMAP the call stores the module's link_map in `module`. Zero means that no
    // module holds the address, and `module` must not be read then.
    if (!::dladdr1(address, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP)) return {};
    // The program itself has no name in the loader's list.
    const char* const name = *module->l_name ? module->l_name : "/proc/self/exe";
    return QFileInfo(QFile::decodeName(name)).canonicalFilePath().toStdString();
}

SharedLibrary::Function SharedLibrary::find(const std::string& function) const {
    return m_library->resolve(function.c_str());
}

} // namespace platform
