#pragma once

#include <string>

namespace platform {

/// A text of a program from before Unicode as UTF-8. It is in the code page that Windows has for
/// the user's language.
std::string fromCodePage(const std::string& text);
/// The same for one that may already be UTF-8.
std::string toUtf8(const std::string& text);

} // namespace platform
