#include "platform/SharedLibrary.h"

#include <QLibrary>

namespace platform {

SharedLibrary::SharedLibrary(std::unique_ptr<QLibrary> library) : m_library(std::move(library)) {}

SharedLibrary::~SharedLibrary() { m_library->unload(); }

std::unique_ptr<SharedLibrary> SharedLibrary::load(const std::string& name) {
    auto library = std::make_unique<QLibrary>(QString::fromStdString(name));
    if (!library->load()) return nullptr;
    return std::unique_ptr<SharedLibrary>(new SharedLibrary(std::move(library)));
}

SharedLibrary::Function SharedLibrary::find(const std::string& function) const {
    return m_library->resolve(function.c_str());
}

} // namespace platform
