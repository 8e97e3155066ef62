#pragma once

#include <cstddef>

/// A value of a statelet with its word for print().
struct sglValueName {
    unsigned value;
    const char* name;
};

/// Answers `unknown` for a value that the table doesn't have.
template <std::size_t N>
const char* sglNameOf(const sglValueName (&names)[N], unsigned value, const char* unknown = "") {
    for (const sglValueName& entry : names)
        if (entry.value == value) return entry.name;
    return unknown;
}

/// Index of a value in the table, or `unknown`.
template <std::size_t N>
int sglPlaceOf(const sglValueName (&names)[N], unsigned value, int unknown) {
    for (std::size_t i = 0; i < N; ++i)
        if (names[i].value == value) return int(i);
    return unknown;
}

inline const char* sglNameOf(bool value) { return value ? "true" : "false"; }
