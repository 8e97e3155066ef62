#pragma once

#include <curl/curl.h>

namespace platform {

/// The functions of the transfer library. It is loaded at its first use: with the thirty libraries
/// that it needs in turn, it would cost every start more than reading a small document does.
struct Curl {
    /// Null when the library isn't installed.
    static const Curl* instance();

    decltype(&curl_easy_init) init;
    decltype(&curl_easy_cleanup) cleanup;
    decltype(&curl_easy_setopt) setOption;
    decltype(&curl_easy_perform) perform;
    decltype(&curl_easy_getinfo) getInfo;
    decltype(&curl_easy_header) header;
    decltype(&curl_easy_strerror) describe;
    decltype(&curl_getdate) parseDate;
};

} // namespace platform
