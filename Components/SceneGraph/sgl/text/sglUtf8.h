#pragma once

#include <string_view>

namespace sgl {

/// Takes the first character off a UTF-8 text that isn't empty. A broken sequence counts as one
/// U+FFFD a byte.
char32_t nextCharacter(std::string_view& text);

} // namespace sgl
