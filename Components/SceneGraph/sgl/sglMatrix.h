#pragma once

#include <array>

#include "sgl/sglVec.h"

/// A 4x4 matrix in OpenGL's order: element (row r, column c) stands at index 4c + r. Columns 0 to 2
/// are the images of the axes, column 3 the origin. A new matrix is the identity.
template <class T>
struct sglMatrix {
    std::array<T, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    constexpr T& operator[](int i) { return m[i]; }
    constexpr const T& operator[](int i) const { return m[i]; }
    T* data() { return m.data(); }
    const T* data() const { return m.data(); }

    constexpr sglVec3<T> column(int c) const { return {m[4 * c], m[4 * c + 1], m[4 * c + 2]}; }
    constexpr void setColumn(int c, const sglVec3<T>& v) {
        m[4 * c] = v.x;
        m[4 * c + 1] = v.y;
        m[4 * c + 2] = v.z;
    }

    static constexpr sglMatrix translation(const sglVec3<T>& v) {
        return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, v.x, v.y, v.z, 1}};
    }

    constexpr bool operator==(const sglMatrix&) const = default;

    template <class U>
    constexpr explicit operator sglMatrix<U>() const {
        sglMatrix<U> out;
        for (int i = 0; i < 16; ++i)
            out[i] = U(m[i]);
        return out;
    }
};

using sglMatrixf = sglMatrix<float>;
using sglMatrixd = sglMatrix<double>;

/// The one identity that stands for every absent matrix.
template <class T>
inline constexpr sglMatrix<T> sglIdentity{};

/// The product t × a: applies a first, then t. Matrices compose as parent × local.
template <class T>
constexpr sglMatrix<T> operator*(const sglMatrix<T>& t, const sglMatrix<T>& a) {
    sglMatrix<T> out;
    for (int c = 0; c < 16; c += 4)
        for (int r = 0; r < 4; ++r)
            out.m[c + r] = t.m[r] * a.m[c] + t.m[4 + r] * a.m[c + 1] + t.m[8 + r] * a.m[c + 2] +
                           t.m[12 + r] * a.m[c + 3];
    return out;
}

template <class T>
constexpr sglVec4<T> operator*(const sglMatrix<T>& m, const sglVec4<T>& v) {
    return {m[0] * v.x + m[4] * v.y + m[8] * v.z + m[12] * v.w,
            m[1] * v.x + m[5] * v.y + m[9] * v.z + m[13] * v.w,
            m[2] * v.x + m[6] * v.y + m[10] * v.z + m[14] * v.w,
            m[3] * v.x + m[7] * v.y + m[11] * v.z + m[15] * v.w};
}

/// m × (p, w).
template <class T>
constexpr sglVec4<T> TransformVec4(const sglVec3<T>& p, T w, const sglMatrix<T>& m) {
    return m * sglVec4<T>{p.x, p.y, p.z, w};
}

/// The product that applies a first and then b, whatever the reading order: b × a.
template <class T>
constexpr sglMatrix<T> Matrix4x4Product(const sglMatrix<T>& a, const sglMatrix<T>& b) {
    return b * a;
}

/// Right-handed rotation by `angle` radians about the axis, which need not have length 1;
/// the identity when either is zero.
sglMatrixf MatrixFromAxisAngle(const sglVec3f& axis, double angle);

/// Signed determinant of what is left of m without the column and the row.
double Matrix4x4Cofactor(const sglMatrixf& m, int column, int row);

/// False, with `out` as it was, when the determinant lies within 1e-16 of zero.
bool InvertMatrix4x4(sglMatrixf& out, const sglMatrixf& m);

/// True when every entry differs by strictly less than the tolerance.
bool Matrix4x4IsNear(const sglMatrixf& a, const sglMatrixf& b, double tolerance);
