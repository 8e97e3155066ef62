/*
 * Loads the transfer library at run time and hands out its functions as one table, which is
 * complete or not there at all.
 */
#include "platform/Curl.h"

#include <QLibrary>

#include <optional>

namespace platform {

namespace {

constexpr int CURL_INTERFACE_VERSION = 4;

std::optional<Curl> load() {
    // Stays loaded until the process ends.
    QLibrary library(QStringLiteral("curl"), CURL_INTERFACE_VERSION);
    // Returns the pointer it has stored, so the chain below stops at the first function that is
    // missing.
    const auto find = [&]<class Function>(Function& function, const char* name) {
        return function = reinterpret_cast<Function>(library.resolve(name));
    };
    Curl curl{};
    if (find(curl.init, "curl_easy_init") && find(curl.cleanup, "curl_easy_cleanup") &&
        find(curl.setOption, "curl_easy_setopt") && find(curl.perform, "curl_easy_perform") &&
        find(curl.getInfo, "curl_easy_getinfo") && find(curl.header, "curl_easy_header") &&
        find(curl.describe, "curl_easy_strerror") && find(curl.parseDate, "curl_getdate"))
        return curl;
    return {};
}

} // namespace

// The result of the first call is kept, a failure too: load isn't tried again.
const Curl* Curl::instance() {
    static const std::optional<Curl> curl = load();
    return curl ? &*curl : nullptr;
}

} // namespace platform
