#pragma once

#include <cstdint>

/// How objects are found by text, beside their full identifiers.
enum LitObjectMatch : std::uint32_t {
    LIT_MATCH_IDENTIFIER = 0,
    /// Every object whose identifier ends with the text.
    LIT_MATCH_SUFFIX = 1,
    /// The object of that name at any depth.
    LIT_MATCH_PLAIN_NAME = 2,
    /// The only object that matches when leading names are dropped.
    LIT_MATCH_UNIQUE_SUFFIX = 4
};
