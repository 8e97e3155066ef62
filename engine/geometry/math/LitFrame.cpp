/*
 * Holds a placement as a 4x4 matrix with a cached inverse and two optional control points, and
 * converts points, directions and axes between local and global space with it. An absent m_matrix
 * stands for the identity, so code reads it through GetMatrix or tests it first. GetInverseMatrix
 * fills the inverse on demand, and whatever changes the matrix has to drop or replace that cache.
 * The setters that build a frame from axes end in SetMatrix and leave the control points alone,
 * while ApplyMatrix moves the points along with the matrix.
 */
#include "engine/geometry/math/LitFrame.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <GL/gl.h>

#include "engine/geometry/math/LitAxis.h"
#include "Fennix/property/LitCmp.h"
#include "Fennix/values/LitColor.h"
#include "sgl/nodes/sglTransform.h"

namespace {

constexpr double kNull = 1e-7;

template <class T>
std::unique_ptr<T> copyOf(const T* value) {
    return value ? std::make_unique<T>(*value) : nullptr;
}

/// Both absent, or both present and accepted by `same`.
template <class Same>
bool sameCtrl(const sglVec3f* a, const sglVec3f* b, Same same) {
    // With a null on either side the pointers are equal only if both are null.
    return a && b ? same(*a, *b) : a == b;
}

sglMatrixf placement(const sglVec3f& x, const sglVec3f& y, const sglVec3f& z,
                     const sglVec3f& origin) {
    sglMatrixf matrix;
    matrix.setColumn(0, x);
    matrix.setColumn(1, y);
    matrix.setColumn(2, z);
    matrix.setColumn(3, origin);
    return matrix;
}

} // namespace

// A cached inverse is copied too, so the copy needn't compute it again.
CLitFrame::CLitFrame(const CLitFrame& other)
    : CLitObject(other),
      m_matrix(other.m_matrix),
      m_pInverse(copyOf(other.m_pInverse.get())),
      m_pLeftCtrl(copyOf(other.GetLeftCtrl())),
      m_pRightCtrl(copyOf(other.GetRightCtrl())) {}

CLitFrame::CLitFrame(const sglTransform<float>& transform) { SetMatrix(transform.getMatrix()); }

CLitFrame::CLitFrame(const sglVec3f& origin, const sglVec3f& xAxis, const sglVec3f& yAxis) {
    SetFromXAndYAxes(origin, xAxis, yAxis);
}

CLitFrame& CLitFrame::operator=(const CLitFrame& other) {
    if (this == &other) return *this;
    m_matrix = other.m_matrix;
    m_pInverse = copyOf(other.m_pInverse.get());
    SetLeftCtrl(other.GetLeftCtrl());
    SetRightCtrl(other.GetRightCtrl());
    return *this;
}

CLitFrame::~CLitFrame() = default;

CLitFrame* CLitFrame::Clone() const { return new CLitFrame(*this); }

std::size_t CLitFrame::GetMemoryUsage() const {
    return (m_pLeftCtrl ? sizeof(sglVec3f) : 0) + (m_pRightCtrl ? sizeof(sglVec3f) : 0);
}

// Goes through GetMatrix because a frame can hold a stored identity, for one after SetOrigin({0,
// 0, 0}), and must still equal a frame without a matrix.
bool CLitFrame::operator==(const CLitFrame& other) const {
    const auto same = [](const sglVec3f& a, const sglVec3f& b) { return a == b; };
    return sameCtrl(GetLeftCtrl(), other.GetLeftCtrl(), same) &&
           sameCtrl(GetRightCtrl(), other.GetRightCtrl(), same) && GetMatrix() == other.GetMatrix();
}

bool CLitFrame::IsNearTol(const CLitFrame& other, double tolerance) const {
    const auto near = [&](const sglVec3f& a, const sglVec3f& b) { return a.equals(b, tolerance); };
    return sameCtrl(GetLeftCtrl(), other.GetLeftCtrl(), near) &&
           sameCtrl(GetRightCtrl(), other.GetRightCtrl(), near) &&
           Matrix4x4IsNear(GetMatrix(), other.GetMatrix(), tolerance);
}

bool CLitFrame::IsNear(const CLitFrame& other) const {
    return Matrix4x4IsNear(GetMatrix(), other.GetMatrix(),
                           CLitCmp<float>::Default().GetTolerance());
}

// Control points have no say here, nor does SetIdentity clear them.
bool CLitFrame::IsIdentity() const {
    return !m_matrix || Matrix4x4IsNear(*m_matrix, sglIdentity<float>, kNull);
}

void CLitFrame::SetIdentity() {
    m_matrix.reset();
    m_pInverse.reset();
}

void CLitFrame::SetMatrix(const sglMatrixf& matrix) {
    if (m_matrix && &matrix == &*m_matrix) return;
    // This test is exact: an entry that is off by 1e-9 is kept, although IsIdentity overlooks it.
    if (matrix == sglIdentity<float>) return SetIdentity();
    // The matrix may be this frame's own inverse.
    Matrix() = matrix;
    m_pInverse.reset();
}

/// The matrix for writing; drop the inverse afterwards.
sglMatrixf& CLitFrame::Matrix() {
    // SetOrigin writes a single column of what it gets here, so a new matrix has to start out as
    // the identity.
    if (!m_matrix) m_matrix.emplace();
    return *m_matrix;
}

// The reference is good only until the matrix next changes, since that may free the inverse.
const sglMatrixf& CLitFrame::GetInverseMatrix() const {
    if (!m_matrix) return sglIdentity<float>;
    if (!m_pInverse) {
        m_pInverse = std::make_unique<sglMatrixf>();
        InvertMatrix4x4(*m_pInverse, *m_matrix);
    }
    return *m_pInverse;
}

bool CLitFrame::SetInverseMatrix(const sglMatrixf& inverse) {
    if (&inverse == m_pInverse.get()) return true;
    // Inverting into a local keeps the frame untouched if it fails.
    sglMatrixf matrix;
    if (!InvertMatrix4x4(matrix, inverse)) return false;
    // Copied before the matrix is written, as `inverse` may refer to this frame's own matrix.
    // GetInverseMatrix then returns the very values passed in, free of the rounding of a second
    // inversion.
    m_pInverse = std::make_unique<sglMatrixf>(inverse);
    Matrix() = matrix;
    return true;
}

void CLitFrame::ApplyToTransform(sglTransform<float>* transform) const {
    if (!transform) return;
    // The inverse goes along only if it is cached or the frame is the identity; asking for it in
    // the other case would compute it just for this call.
    if (m_matrix && !m_pInverse)
        transform->setMatrix(*m_matrix);
    else
        transform->setMatrix(GetMatrix(), GetInverseMatrix());
}

// The copy is made before the old point is freed, so a frame may be handed its own control point.
void CLitFrame::SetLeftCtrl(const sglVec3f* point) { m_pLeftCtrl = copyOf(point); }

void CLitFrame::SetRightCtrl(const sglVec3f* point) { m_pRightCtrl = copyOf(point); }

void CLitFrame::ClearCtrlPoints() {
    m_pLeftCtrl.reset();
    m_pRightCtrl.reset();
}

// Taken through TransformPoint, so that a fourth coordinate other than 1 is divided out, which
// reading column 3 would not do.
sglVec3f CLitFrame::GetOrigin() const { return PointToGlobal({0, 0, 0}); }

// Control points stay where they are; Translate takes them along.
void CLitFrame::SetOrigin(const sglVec3f& origin) {
    Matrix().setColumn(3, origin);
    m_pInverse.reset();
}

sglVec3f CLitFrame::GetXAxis() const { return VectorToGlobal({1, 0, 0}); }

sglVec3f CLitFrame::GetYAxis() const { return VectorToGlobal({0, 1, 0}); }

sglVec3f CLitFrame::GetZAxis() const { return VectorToGlobal({0, 0, 1}); }

// Lengths of the first three columns, four floats each: a column (0, 3, 4, 0) gives 5. Lengths are
// never negative, so a mirrored frame doesn't show here; DecomposeScale tells.
sglVec3f CLitFrame::GetScale() const {
    const auto length = [&](int c) {
        const float* column = &GetMatrix()[4 * c];
        return sglVec4f{column[0], column[1], column[2], column[3]}.length();
    };
    return {length(0), length(1), length(2)};
}

sglVec3f CLitFrame::PointToGlobal(const sglVec3f& point) const {
    return m_matrix ? TransformPoint(*m_matrix, point) : point;
}

sglVec3f CLitFrame::PointToLocal(const sglVec3f& point) const {
    return m_matrix ? TransformPoint(GetInverseMatrix(), point) : point;
}

sglVec3f CLitFrame::VectorToGlobal(const sglVec3f& vector) const {
    return m_matrix ? TransformVector(*m_matrix, vector) : vector;
}

sglVec3f CLitFrame::VectorToLocal(const sglVec3f& vector) const {
    return m_matrix ? TransformVector(GetInverseMatrix(), vector) : vector;
}

CLitAxis CLitFrame::AxisToGlobal(const CLitAxis& axis) const {
    return TransformAxis(GetMatrix(), axis);
}

CLitAxis CLitFrame::AxisToLocal(const CLitAxis& axis) const {
    return TransformAxis(GetInverseMatrix(), axis);
}

sglVec3f CLitFrame::TransformPoint(const sglMatrixf& matrix, const sglVec3f& point) {
    const sglVec4f p = TransformVec4(point, 1.0f, matrix);
    // A result of (2, 4, 6) with w = 2 becomes (1, 2, 3). A w near zero would blow the point up,
    // so it is left undivided.
    if (p.w == 1 || CLitCmp<float>::Default().IsZero(p.w)) return p.xyz();
    return p.xyz() / p.w;
}

// The fourth coordinate 0 cancels the translation, but also the matrix's last entry, which is
// added back to get the divisor that a point would have. With a last entry of 2 and otherwise the
// identity, (4, 0, 0) becomes (2, 0, 0).
sglVec3f CLitFrame::TransformVector(const sglMatrixf& matrix, const sglVec3f& vector) {
    const sglVec4f v = TransformVec4(vector, 0.0f, matrix);
    const float w = v.w + matrix[15];
    if (w == 1 || CLitCmp<float>::Default().IsZero(w)) return v.xyz();
    return sglVec3f(sglVec3d(v.xyz()) / double(w));
}

CLitAxis CLitFrame::TransformAxis(const sglMatrixf& matrix, const CLitAxis& axis) {
    return {TransformPoint(matrix, axis.GetOrigin()), TransformVector(matrix, axis.GetDirection())};
}

// Right-handed by construction: z is x cross yHint, and y is then rebuilt from z and x. From x =
// (2, 0, 0) and yHint = (1, 1, 0) come the axes (1, 0, 0), (0, 1, 0) and (0, 0, 1). The two must
// not be parallel, or z has no direction. Without orthonormalizing, z gets the length of the cross
// product, so x = (2, 0, 0) and y = (0, 3, 0) give z = (0, 0, 6).
void CLitFrame::SetFromXAndYAxes(const sglVec3f& origin, const sglVec3f& x, const sglVec3f& yHint,
                                 bool orthonormalize) {
    const sglVec3f z = x.cross(yHint);
    if (orthonormalize) {
        const sglVec3f unitX = x.normalized(), unitZ = z.normalized();
        SetMatrix(placement(unitX, unitZ.cross(unitX), unitZ, origin));
    } else {
        SetMatrix(placement(x, yHint, z, origin));
    }
}

// Here y keeps its direction and x gives way; the order of both cross products keeps the frame
// right-handed.
void CLitFrame::SetFromYAndXAxes(const sglVec3f& origin, const sglVec3f& y, const sglVec3f& xHint,
                                 bool orthonormalize) {
    const sglVec3f z = xHint.cross(y);
    if (orthonormalize) {
        const sglVec3f unitY = y.normalized(), unitZ = z.normalized();
        SetMatrix(placement(unitY.cross(unitZ), unitY, unitZ, origin));
    } else {
        SetMatrix(placement(xHint, y, z, origin));
    }
}

void CLitFrame::SetFromXAndZAxes(const sglVec3f& origin, const sglVec3f& x, const sglVec3f& z,
                                 bool orthonormalize) {
    SetFromXAndYAxes(origin, x, z.cross(x), orthonormalize);
}

// The cross product passed as x is already perpendicular to y, so y keeps its direction although
// it goes in as the hint. A z that isn't perpendicular to y is tilted until it is.
void CLitFrame::SetFromYAndZAxes(const sglVec3f& origin, const sglVec3f& y, const sglVec3f& z,
                                 bool orthonormalize) {
    SetFromXAndYAxes(origin, y.cross(z), y, orthonormalize);
}

void CLitFrame::SetFromOriginAndZAxis(const sglVec3f& origin, const sglVec3f& z) {
    const sglVec3f unitZ = z.normalized();
    sglVec3f x = sglVec3f{0, 1, 0}.cross(unitZ);
    // For z along the world's y axis the cross product vanishes, and the world's x axis,
    // perpendicular to it, steps in.
    if (x.equals({}, kNull)) x = {1, 0, 0};
    SetFromXAndZAxes(origin, x, unitZ);
}

void CLitFrame::SetFromOriginAndXAxis(const sglVec3f& origin, const sglVec3f& x) {
    const sglVec3f unitX = x.normalized();
    sglVec3f yHint = sglVec3f{0, 0, 1}.cross(unitX);
    // The same for x along the world's z axis: x = (0, 0, 1) gets y = (0, 1, 0) and so z = (-1, 0,
    // 0).
    if (yHint.equals({}, kNull)) yHint = {0, 1, 0};
    SetFromXAndYAxes(origin, unitX, yHint);
}

void CLitFrame::ApplyMatrix(const sglMatrixf& matrix) {
    if (&matrix == &sglIdentity<float>) return;
    // A copy: the matrix may be one of this frame's own.
    const sglMatrixf moved = matrix;
    // The new matrix goes on the left, so it acts in global space, after the placement. The
    // identity test also keeps an absent matrix from being dereferenced.
    SetMatrix(IsIdentity() ? moved : moved * *m_matrix);
    for (const auto& ctrl : {m_pLeftCtrl.get(), m_pRightCtrl.get()})
        if (ctrl) *ctrl = TransformPoint(moved, *ctrl);
}

// Part of SetMoved: each point is replaced by the source's moved one, or cleared if the source has
// none.
void CLitFrame::SetMovedCtrlPoints(const CLitFrame& source, const sglMatrixf& matrix) {
    const auto move = [&matrix](std::unique_ptr<sglVec3f>& ctrl, const sglVec3f* from) {
        if (ctrl || from)
            ctrl = from ? std::make_unique<sglVec3f>(TransformPoint(matrix, *from)) : nullptr;
    };
    move(m_pLeftCtrl, source.GetLeftCtrl());
    move(m_pRightCtrl, source.GetRightCtrl());
}

void CLitFrame::Translate(const sglVec3f& vector) { ApplyMatrix(sglMatrixf::translation(vector)); }

void CLitFrame::RotateAround(const sglVec3f& center, const sglVec3f& axis, float angle) {
    // Read from right to left: the center goes to the origin, the turn happens there, and the
    // center goes back to its place.
    ApplyMatrix(sglMatrixf::translation(center) * MatrixFromAxisAngle(axis, angle) *
                sglMatrixf::translation(-center));
}

// The y axis is never read, only rebuilt as z cross x, so a mirrored frame comes out right-handed
// with its y axis turned round.
void CLitFrame::Orthonormalize() {
    const sglVec3f z = GetZAxis().normalized();
    const sglVec3f y = z.cross(GetXAxis()).normalized();
    SetMatrix(placement(y.cross(z), y, z, GetOrigin()));
}

// Now z gives way instead of x, and y is again rebuilt from both.
void CLitFrame::OrthonormalizeKeepX() {
    const sglVec3f x = GetXAxis().normalized();
    const sglVec3f y = GetZAxis().cross(x).normalized();
    SetMatrix(placement(x, y, x.cross(y), GetOrigin()));
}

CLitFrame CLitFrame::CopyOrthonormalized() const {
    CLitFrame copy(*this);
    copy.Orthonormalize();
    return copy;
}

sglVec3f CLitFrame::RemoveScale() {
    // Axes of length 1 are a few roundings off, and stay as they are.
    constexpr CLitCmp<float> cmp(1e-6f);
    sglVec3f scale = GetScale();
    if (cmp.IsEqual(scale.x, 1) && cmp.IsEqual(scale.y, 1) && cmp.IsEqual(scale.z, 1)) return scale;

    sglMatrixf matrix = GetMatrix();
    for (int c = 0; c < 3; ++c) {
        // A zero axis has no direction to restore; dividing by 1 leaves it zero instead of making
        // it NaN.
        if (scale[c] == 0) scale[c] = 1;
        for (int i = 4 * c; i < 4 * c + 4; ++i)
            matrix[i] /= scale[c];
    }
    SetMatrix(matrix);
    return scale;
}

CLitFrame CLitFrame::CopyWithoutScale() const {
    CLitFrame copy(*this);
    copy.RemoveScale();
    return copy;
}

// The frame's z is always x cross y, so for a mirrored matrix it points against the matrix's own
// z, and the negative scale makes up for that. Axes of (2, 0, 0), (0, 3, 0) and (0, 0, -4) give
// the scale (2, 3, -4) and an identity rotation.
bool CLitFrame::DecomposeScale(const sglMatrixf& matrix, sglVec3f& scale, CLitFrame& frame) {
    const sglVec3f x = TransformVector(matrix, {1, 0, 0}), y = TransformVector(matrix, {0, 1, 0}),
                   z = TransformVector(matrix, {0, 0, 1});
    const sglVec3f lengths{x.length(), y.length(), z.length()};
    const bool mirrored = IsMirrored(matrix);
    const CLitCmp<float> cmp(1e-4f);
    // Only lengths and handedness count: unit axes at skewed angles return false too.
    if (!mirrored && cmp.IsZero(lengths.x - 1) && cmp.IsZero(lengths.y - 1) &&
        cmp.IsZero(lengths.z - 1))
        return false;

    frame.SetFromXAndYAxes(TransformPoint(matrix, {0, 0, 0}), x.normalized(), y.normalized());
    scale = {lengths.x, lengths.y, mirrored ? -lengths.z : lengths.z};
    return true;
}

// Reads the angles back from the entries that MakeRotationXYZ fills, so the two must change
// together: m[8] is the sine of the second angle, and m[9], m[10], m[4] and m[0] hold the others
// times its cosine.
sglVec3f CLitFrame::GetRotationAngles() const {
    sglVec3f scale;
    CLitFrame unscaled;
    const sglMatrixf& m =
        DecomposeScale(GetMatrix(), scale, unscaled) ? unscaled.GetMatrix() : GetMatrix();

    // Rounding may leave the sine just outside its range.
    const float ry = std::asin(std::clamp(m[8], -1.0f, 1.0f));
    // An arcsine lies within a quarter turn of zero, so this cosine isn't negative beyond
    // rounding, and dividing by it keeps the signs that atan2 needs.
    const float c = std::cos(ry);
    // Looking along the second axis, the first and the third turn about the same line.
    if (c <= 0.0005f) return {0, ry, std::atan2(m[1], m[5])};
    const sglVec3f angles{std::atan2(-m[9] / c, m[10] / c), ry, std::atan2(-m[4] / c, m[0] / c)};
    // More than a quarter turn about the second axis is also half a turn about each of the others.
    constexpr float half = std::numbers::pi_v<float>;
    // Two triples describe each rotation, and a large sum picks the other one. A turn of 120
    // degrees about the second axis first reads as 180, 60, 180 in size, 420 in all; being above
    // 270, it becomes 0, 120, 0.
    if (std::abs(angles.x) + std::abs(ry) + std::abs(angles.z) <= 1.5f * half) return angles;
    return {angles.x - std::copysign(half, angles.x), std::copysign(half, ry) - ry,
            angles.z - std::copysign(half, angles.z)};
}

sglMatrixf CLitFrame::MakeRotationXYZ(const sglVec3f& angles) {
    const float sx = std::sin(angles.x), cx = std::cos(angles.x), sy = std::sin(angles.y),
                cy = std::cos(angles.y), sz = std::sin(angles.z), cz = std::cos(angles.z);
    return placement({cy * cz, cx * sz + sx * sy * cz, sx * sz - cx * sy * cz},
                     {-cy * sz, cx * cz - sx * sy * sz, sx * cz + cx * sy * sz},
                     {sy, -sx * cy, cx * cy}, {});
}

// A point is turned by w first, then v, then u. The angles are narrowed to float before the sines
// are taken.
sglMatrixf CLitFrame::MakeRotationZXY(double u, double v, double w) {
    const float su = std::sin(float(u)), cu = std::cos(float(u)), sv = std::sin(float(v)),
                cv = std::cos(float(v)), sw = std::sin(float(w)), cw = std::cos(float(w));
    return placement({cu * cw - su * sv * sw, cu * sv * sw + su * cw, -sw * cv},
                     {-su * cv, cu * cv, sv},
                     {su * sv * cw + cu * sw, su * sw - cu * sv * cw, cw * cv}, {});
}

// In local space the plane is a coordinate plane, so the axis is taken there and the hit brought
// back.
sglVec3f CLitFrame::IntersectAxisWithPlane(const CLitAxis& axis, int coordinate) const {
    return PointToGlobal(IntersectAxisWithCoordinatePlane(AxisToLocal(axis), coordinate));
}

void CLitFrame::PushGLMatrix() const {
    glPushMatrix();
    // OpenGL reads the 16 floats column by column, which is how the matrix stores them.
    glMultMatrixf(GetMatrix().data());
}

void CLitFrame::DrawAxes(float length, const CLitColor& color) const {
    const sglVec3f origin = GetOrigin();
    const auto setColor = [&] {
        glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
    };
    glPushAttrib(GL_LINE_BIT);
    glBegin(GL_LINES);
    setColor();
    // The axes keep their scale, so an axis of length 2 is drawn twice as long as `length`.
    for (const sglVec3f& axis : {GetXAxis(), GetYAxis(), GetZAxis()}) {
        glVertex3fv(origin.data());
        glVertex3fv((origin + axis * length).data());
    }
    glEnd();
    glPointSize(15);
    setColor();
    glBegin(GL_POINTS);
    glVertex3fv(origin.data());
    glEnd();
    // The point size isn't among the line attributes saved above, so it is put back to 1 by hand.
    glPointSize(1);
    glPopAttrib();
}
