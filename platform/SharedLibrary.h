#pragma once

#include <memory>
#include <string>

class QLibrary;

namespace platform {

/// A library loaded while the program runs, and unloaded with this object.
class SharedLibrary {
public:
    using Function = void (*)();

    /// The name has neither prefix nor suffix: the system's own are added. Without a folder the
    /// system's library path is searched. Null when there is no such library.
    static std::unique_ptr<SharedLibrary> load(const std::string& name);
    ~SharedLibrary();
    SharedLibrary(const SharedLibrary&) = delete;
    SharedLibrary& operator=(const SharedLibrary&) = delete;

    /// The full path of the library or program that holds this function or static object; empty
    /// for any other address.
    static std::string pathOf(const void* address);

    /// Null when the library exports no such function.
    Function find(const std::string& function) const;

private:
    explicit SharedLibrary(std::unique_ptr<QLibrary> library);
    std::unique_ptr<QLibrary> m_library;
};

} // namespace platform
