/*
 * Builds rotations, inverts float matrices and compares them. InvertMatrix4x4 takes a short route
 * through cross products when the bottom row is exactly 0, 0, 0, 1, and otherwise works out all
 * sixteen cofactors. Both routes finish reading m before they write out, so the same matrix may be
 * passed for both.
 */
#include "sgl/sglMatrix.h"

sglMatrixf MatrixFromAxisAngle(const sglVec3f& axis, double angle) {
    const sglVec3d a = sglVec3d(axis).normalized();
    // normalized() leaves a zero axis at zero, so the comparison can be exact.
    if (angle == 0 || a == sglVec3d{}) return {};

    const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    sglMatrixd m;
    // Only the upper 3x3 part is set; the rest stays as in the identity. A quarter turn about z
    // has c = 0, s = 1, t = 1, which makes this column {0, 1, 0}: x turns to y.
    m.setColumn(0, {t * a.x * a.x + c, t * a.x * a.y + s * a.z, t * a.x * a.z - s * a.y});
    m.setColumn(1, {t * a.x * a.y - s * a.z, t * a.y * a.y + c, t * a.y * a.z + s * a.x});
    m.setColumn(2, {t * a.x * a.z + s * a.y, t * a.y * a.z - s * a.x, t * a.z * a.z + c});
    return sglMatrixf(m);
}

double Matrix4x4Cofactor(const sglMatrixf& m, int column, int row) {
    static constexpr int others[4][3] = {{1, 2, 3}, {0, 2, 3}, {0, 1, 3}, {0, 1, 2}};
    // Each entry of the table lists the three indices that remain when one is left out. It serves
    // rows and columns alike.
    const int* r = others[row];
    const float* a = &m[4 * others[column][0]];
    const float* b = &m[4 * others[column][1]];
    const float* c = &m[4 * others[column][2]];
    const float determinant = a[r[0]] * (b[r[1]] * c[r[2]] - b[r[2]] * c[r[1]]) -
                              a[r[1]] * (b[r[0]] * c[r[2]] - b[r[2]] * c[r[0]]) +
                              a[r[2]] * (b[r[0]] * c[r[1]] - b[r[1]] * c[r[0]]);
    // Signs alternate like a chessboard: column 0, row 1 has an odd sum and is negated.
    return (row + column) % 2 ? -determinant : determinant;
}

namespace {

// Of a matrix without perspective, as nearly all are.
bool InvertAffine(sglMatrixf& out, const sglMatrixf& m) {
    const sglVec3d x(m.column(0)), y(m.column(1)), z(m.column(2)), origin(m.column(3));
    // Divided by the determinant, these are the rows of the inverse 3x3 part: each is
    // perpendicular to two of the columns and gives the determinant with the third.
    const sglVec3d rows[3] = {y.cross(z), z.cross(x), x.cross(y)};
    const double determinant = x.dot(rows[0]);
    if (std::fabs(determinant) < 1e-16) return false;
    sglMatrixf inverse;
    for (int row = 0; row < 3; ++row) {
        inverse[row] = float(rows[row].x / determinant);
        inverse[4 + row] = float(rows[row].y / determinant);
        inverse[8 + row] = float(rows[row].z / determinant);
        // Undoes the translation after the inverse 3x3 part. With a scale of 2 and origin (4, 0,
        // 0), rows[0] is (4, 0, 0) and the determinant 8, so the entry is -16 / 8 = -2.
        inverse[12 + row] = float(-rows[row].dot(origin) / determinant);
    }
    out = inverse;
    return true;
}

} // namespace

bool InvertMatrix4x4(sglMatrixf& out, const sglMatrixf& m) {
    if (m[3] == 0 && m[7] == 0 && m[11] == 0 && m[15] == 1) return InvertAffine(out, m);
    double cofactors[16];
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            cofactors[4 * column + row] = Matrix4x4Cofactor(m, column, row);

    // Expansion along column 0, whose cofactors are the first four.
    double determinant = 0;
    for (int row = 0; row < 4; ++row)
        determinant += m[row] * cofactors[row];
    if (std::fabs(determinant) < 1e-16) return false;

    // The inverse is the transposed cofactor matrix over the determinant, hence the swapped
    // indices on the right.
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            out[4 * column + row] = float(cofactors[4 * row + column] / determinant);
    return true;
}

bool Matrix4x4IsNear(const sglMatrixf& a, const sglMatrixf& b, double tolerance) {
    // The negated comparison makes a NaN in either matrix count as a difference.
    for (int i = 0; i < 16; ++i)
        if (!(std::fabs(double(a[i]) - double(b[i])) < tolerance)) return false;
    return true;
}
