#pragma once

#include <algorithm>

/// Compares numbers with a tolerance. Values that differ by exactly the tolerance count as equal;
/// what is not a number equals nothing. The range is only stored and compared.
template <class T>
class CLitCmp {
public:
    constexpr explicit CLitCmp(T tolerance, T a = T(-2e12), T b = T(2e12))
        : m_tTolerance(tolerance), m_tMin(std::min(a, b)), m_tMax(std::max(a, b)) {}

    /// The process-wide comparator that geometry is compared with. Whoever widens its tolerance for
    /// a while puts the former value back.
    static CLitCmp& Default() {
        static constinit CLitCmp cmp(1e-10f);
        return cmp;
    }

    constexpr T GetTolerance() const { return m_tTolerance; }
    constexpr void SetTolerance(T tolerance) { m_tTolerance = tolerance; }
    constexpr void SetRange(T a, T b) {
        m_tMin = std::min(a, b);
        m_tMax = std::max(a, b);
    }

    constexpr bool IsZero(T x) const { return x <= m_tTolerance && x >= -m_tTolerance; }
    constexpr bool IsEqual(T a, T b) const { return IsZero(b - a); }
    constexpr bool IsLess(T a, T b) const { return a < b - m_tTolerance; }
    constexpr bool IsLessOrEqual(T a, T b) const { return a <= b + m_tTolerance; }
    constexpr bool IsGreater(T a, T b) const { return a > b + m_tTolerance; }
    constexpr bool IsGreaterOrEqual(T a, T b) const { return a >= b - m_tTolerance; }
    constexpr bool IsPositive(T x) const { return IsGreater(x, 0); }
    constexpr bool IsNonNegative(T x) const { return IsGreaterOrEqual(x, 0); }
    constexpr bool IsNegative(T x) const { return IsLess(x, 0); }
    constexpr bool IsNonPositive(T x) const { return IsLessOrEqual(x, 0); }
    /// The bounds may come in either order.
    constexpr bool IsBetween(T x, T a, T b) const {
        return IsGreaterOrEqual(x, std::min(a, b)) && IsLessOrEqual(x, std::max(a, b));
    }

    /// Same tolerance and same range.
    constexpr bool operator==(const CLitCmp&) const = default;

private:
    T m_tTolerance;
    T m_tMin;
    T m_tMax;
};
