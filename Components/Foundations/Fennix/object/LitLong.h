#pragma once

#include <cstdint>

/// A 32-bit `long` of files and peers: the same numbers as an int, but a property type of its own.
template <class Number>
class CLitLongT {
public:
    constexpr CLitLongT(Number value = 0) : m_nValue(value) {}
    constexpr operator Number() const { return m_nValue; }

private:
    Number m_nValue;
};

using CLitLong = CLitLongT<std::int32_t>;
using CLitULong = CLitLongT<std::uint32_t>;
