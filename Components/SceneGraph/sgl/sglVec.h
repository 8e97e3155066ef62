/*
 * Small value types whose arithmetic rests on a few binary operators: the compound assignments and
 * the scalar-first product call those and add no formula of their own. Conversion between number
 * types is explicit, so precision is not lost unnoticed. They have no constructors, which keeps
 * them aggregates that braces can fill in component order.
 */
#pragma once

#include <cmath>
#include <ostream>

// Plain vectors of 2, 3 and 4 numbers, tightly packed, as OpenGL reads them.
// Braces set the components (`sglVec3f{1, 2, 3}`); without them a vector is zero.

template <class T>
struct sglVec2 {
    // data() hands out the address of x, so the components must stay in this order with nothing
    // between them.
    T x{}, y{};

    // Indices are not checked: any value but 0 selects y.
    constexpr T& operator[](int i) { return i == 0 ? x : y; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : y; }
    const T* data() const { return &x; }

    constexpr T dot(const sglVec2& b) const { return x * b.x + y * b.y; }
    T length() const { return std::sqrt(dot(*this)); }

    template <class U>
    constexpr explicit operator sglVec2<U>() const {
        return {U(x), U(y)};
    }

    // Exact comparison by component: 0 equals -0, and a vector holding NaN does not equal itself.
    constexpr bool operator==(const sglVec2&) const = default;
    constexpr sglVec2& operator+=(const sglVec2& b) { return *this = *this + b; }
    constexpr sglVec2& operator-=(const sglVec2& b) { return *this = *this - b; }
    constexpr sglVec2& operator*=(T s) { return *this = *this * s; }
    // The divisor is passed by value, so a component of the same vector may be given: {4, 2}
    // divided by its own x becomes {1, 0.5}.
    constexpr sglVec2& operator/=(T s) { return *this = *this / s; }
    constexpr sglVec2 operator-() const { return {-x, -y}; }

    friend constexpr sglVec2 operator+(const sglVec2& a, const sglVec2& b) {
        return {a.x + b.x, a.y + b.y};
    }
    friend constexpr sglVec2 operator-(const sglVec2& a, const sglVec2& b) {
        return {a.x - b.x, a.y - b.y};
    }
    friend constexpr sglVec2 operator*(const sglVec2& a, T s) { return {a.x * s, a.y * s}; }
    friend constexpr sglVec2 operator*(T s, const sglVec2& a) { return a * s; }
    // A zero divisor is not caught; floating-point components become infinite or NaN.
    friend constexpr sglVec2 operator/(const sglVec2& a, T s) { return {a.x / s, a.y / s}; }
    friend std::ostream& operator<<(std::ostream& out, const sglVec2& v) {
        return out << '(' << v.x << ", " << v.y << ')';
    }
};

template <class T>
struct sglVec3 {
    T x{}, y{}, z{};

    // Any index other than 0 and 1 selects z.
    constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
    const T* data() const { return &x; }

    constexpr T dot(const sglVec3& b) const { return x * b.x + y * b.y + z * b.z; }
    // Perpendicular to both operands, with x × y = z: {1, 0, 0} and {0, 1, 0} give {0, 0, 1}.
    // Swapping the operands flips the sign, so callers must keep their order.
    constexpr sglVec3 cross(const sglVec3& b) const {
        return {y * b.z - z * b.y, z * b.x - x * b.z, x * b.y - y * b.x};
    }
    // The squares are summed in T, so a float component of 1e20 already overflows to infinity
    // although the length itself would fit.
    T length() const { return std::sqrt(dot(*this)); }
    T distance(const sglVec3& b) const { return (*this - b).length(); }

    /// True when every coordinate differs by strictly less than the tolerance.
    bool equals(const sglVec3& b, double tolerance) const {
        // Subtracting in double avoids a further rounding to float before the test. NaN fails it,
        // and so does a tolerance of 0, even for equal vectors.
        return std::fabs(double(x) - double(b.x)) < tolerance &&
               std::fabs(double(y) - double(b.y)) < tolerance &&
               std::fabs(double(z) - double(b.z)) < tolerance;
    }

    /// Makes the length 1 and returns the former length; a zero vector stays as it is.
    T normalize() {
        const T former = length();
        // Without the test a zero vector would turn into NaN. {3, 0, 4} returns 5 and becomes
        // {0.6, 0, 0.8}.
        if (former != 0) *this /= former;
        return former;
    }
    // Works on a copy and drops the former length. A zero vector comes back as zero, so callers
    // that need a direction have to test for it.
    sglVec3 normalized() const {
        sglVec3 unit = *this;
        unit.normalize();
        return unit;
    }

    template <class U>
    constexpr explicit operator sglVec3<U>() const {
        // Each component is cast on its own; going from double to float rounds.
        return {U(x), U(y), U(z)};
    }

    constexpr bool operator==(const sglVec3&) const = default;
    constexpr sglVec3& operator+=(const sglVec3& b) { return *this = *this + b; }
    constexpr sglVec3& operator-=(const sglVec3& b) { return *this = *this - b; }
    constexpr sglVec3& operator*=(T s) { return *this = *this * s; }
    constexpr sglVec3& operator/=(T s) { return *this = *this / s; }
    constexpr sglVec3 operator-() const { return {-x, -y, -z}; }

    friend constexpr sglVec3 operator+(const sglVec3& a, const sglVec3& b) {
        return {a.x + b.x, a.y + b.y, a.z + b.z};
    }
    friend constexpr sglVec3 operator-(const sglVec3& a, const sglVec3& b) {
        return {a.x - b.x, a.y - b.y, a.z - b.z};
    }
    friend constexpr sglVec3 operator*(const sglVec3& a, T s) {
        return {a.x * s, a.y * s, a.z * s};
    }
    friend constexpr sglVec3 operator*(T s, const sglVec3& a) { return a * s; }
    friend constexpr sglVec3 operator/(const sglVec3& a, T s) {
        return {a.x / s, a.y / s, a.z / s};
    }
    friend std::ostream& operator<<(std::ostream& out, const sglVec3& v) {
        return out << '(' << v.x << ", " << v.y << ", " << v.z << ')';
    }
};

template <class T>
struct sglVec4 {
    T x{}, y{}, z{}, w{};

    // Any index other than 0, 1 and 2 selects w.
    constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    const T* data() const { return &x; }
    // Drops w without dividing by it: {2, 4, 6, 2} gives {2, 4, 6}, not {1, 2, 3}.
    constexpr sglVec3<T> xyz() const { return {x, y, z}; }

    constexpr T dot(const sglVec4& b) const { return x * b.x + y * b.y + z * b.z + w * b.w; }
    T length() const { return std::sqrt(dot(*this)); }

    /// Makes the length 1 and returns the former length; a zero vector stays as it is.
    T normalize() {
        // w counts towards the length and is scaled too: {0, 3, 0, 4} returns 5 and becomes {0,
        // 0.6, 0, 0.8}.
        const T former = length();
        if (former != 0) *this /= former;
        return former;
    }

    template <class U>
    constexpr explicit operator sglVec4<U>() const {
        return {U(x), U(y), U(z), U(w)};
    }

    constexpr bool operator==(const sglVec4&) const = default;
    constexpr sglVec4& operator+=(const sglVec4& b) { return *this = *this + b; }
    constexpr sglVec4& operator-=(const sglVec4& b) { return *this = *this - b; }
    constexpr sglVec4& operator*=(T s) { return *this = *this * s; }
    constexpr sglVec4& operator/=(T s) { return *this = *this / s; }
    constexpr sglVec4 operator-() const { return {-x, -y, -z, -w}; }

    friend constexpr sglVec4 operator+(const sglVec4& a, const sglVec4& b) {
        return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
    }
    friend constexpr sglVec4 operator-(const sglVec4& a, const sglVec4& b) {
        return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
    }
    friend constexpr sglVec4 operator*(const sglVec4& a, T s) {
        return {a.x * s, a.y * s, a.z * s, a.w * s};
    }
    friend constexpr sglVec4 operator*(T s, const sglVec4& a) { return a * s; }
    friend constexpr sglVec4 operator/(const sglVec4& a, T s) {
        return {a.x / s, a.y / s, a.z / s, a.w / s};
    }
    friend std::ostream& operator<<(std::ostream& out, const sglVec4& v) {
        return out << '(' << v.x << ", " << v.y << ", " << v.z << ", " << v.w << ')';
    }
};

using sglVec2f = sglVec2<float>;
using sglVec2d = sglVec2<double>;
using sglVec3f = sglVec3<float>;
using sglVec3d = sglVec3<double>;
using sglVec4f = sglVec4<float>;
using sglVec4d = sglVec4<double>;
