#pragma once

#include <memory>
#include <optional>

#include "Fennix/object/LitObject.h"
#include "sgl/sglMatrix.h"

class CLitAxis;
class CLitColor;
template <typename T>
class sglTransform;

/// A placement in space: a matrix that takes local coordinates to global ones, those of the space
/// it is placed in. Two optional control points, in global coordinates, make a frame the key of a
/// curved path.
///
/// The inverse is computed when it is first asked for: threads that share a frame ask beforehand.
class CLitFrame : public CLitObject {
public:
    CLitFrame() = default;
    CLitFrame(const CLitFrame& other);
    explicit CLitFrame(const sglTransform<float>& transform);
    /// Orthonormal, with the direction of x and y as near to `yAxis` as that allows.
    CLitFrame(const sglVec3f& origin, const sglVec3f& xAxis, const sglVec3f& yAxis);
    CLitFrame& operator=(const CLitFrame& other);
    ~CLitFrame() override;

    CLitFrame* Clone() const override;
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    std::size_t GetMemoryUsage() const override;

    /// Exact comparison of matrices and control points.
    bool operator==(const CLitFrame& other) const;
    /// Every entry and coordinate differs by less than the tolerance.
    bool IsNearTol(const CLitFrame& other, double tolerance) const;
    /// The matrices alone, within the tolerance of the default comparator.
    bool IsNear(const CLitFrame& other) const;

    /// True within 1e-7.
    bool IsIdentity() const;
    void SetIdentity();

    const sglMatrixf& GetMatrix() const { return m_matrix ? *m_matrix : sglIdentity<float>; }
    void SetMatrix(const sglMatrixf& matrix);
    /// The identity for a frame that has no inverse.
    const sglMatrixf& GetInverseMatrix() const;
    /// False, with the frame as it was, when `inverse` cannot be inverted.
    bool SetInverseMatrix(const sglMatrixf& inverse);
    void ApplyToTransform(sglTransform<float>* transform) const;

    /// The handles before and after this key of a path; null when there is none.
    const sglVec3f* GetLeftCtrl() const { return m_pLeftCtrl.get(); }
    const sglVec3f* GetRightCtrl() const { return m_pRightCtrl.get(); }
    void SetLeftCtrl(const sglVec3f* point);
    void SetRightCtrl(const sglVec3f* point);
    void ClearCtrlPoints();

    sglVec3f GetOrigin() const;
    void SetOrigin(const sglVec3f& origin);
    void SetOriginXYZ(float x, float y, float z) { SetOrigin({x, y, z}); }
    /// The axes keep their lengths, which are the scale.
    sglVec3f GetXAxis() const;
    sglVec3f GetYAxis() const;
    sglVec3f GetZAxis() const;
    sglVec3f GetScale() const;

    sglVec3f PointToGlobal(const sglVec3f& point) const;
    sglVec3f PointToLocal(const sglVec3f& point) const;
    sglVec3f VectorToGlobal(const sglVec3f& vector) const;
    sglVec3f VectorToLocal(const sglVec3f& vector) const;
    CLitAxis AxisToGlobal(const CLitAxis& axis) const;
    CLitAxis AxisToLocal(const CLitAxis& axis) const;

    /// Points are divided by their fourth coordinate unless that is zero.
    static sglVec3f TransformPoint(const sglMatrixf& matrix, const sglVec3f& point);
    /// Directions take no notice of the origin.
    static sglVec3f TransformVector(const sglMatrixf& matrix, const sglVec3f& vector);
    static CLitAxis TransformAxis(const sglMatrixf& matrix, const CLitAxis& axis);

    /// The first axis keeps its direction, the second is a hint for the plane of both. Without
    /// `orthonormalize` the two are taken as they are.
    void SetFromXAndYAxes(const sglVec3f& origin, const sglVec3f& x, const sglVec3f& yHint,
                          bool orthonormalize = true);
    void SetFromYAndXAxes(const sglVec3f& origin, const sglVec3f& y, const sglVec3f& xHint,
                          bool orthonormalize = true);
    void SetFromXAndZAxes(const sglVec3f& origin, const sglVec3f& x, const sglVec3f& z,
                          bool orthonormalize = true);
    void SetFromYAndZAxes(const sglVec3f& origin, const sglVec3f& y, const sglVec3f& z,
                          bool orthonormalize = true);
    /// The other axes follow from the world's.
    void SetFromOriginAndZAxis(const sglVec3f& origin, const sglVec3f& z);
    void SetFromOriginAndXAxis(const sglVec3f& origin, const sglVec3f& x);

    /// Moves the frame and its control points in global space.
    void ApplyMatrix(const sglMatrixf& matrix);
    /// Becomes the source as the matrix moves it. Cheaper than a copy that is moved: the frame
    /// keeps its memory.
    void SetMoved(const CLitFrame& source, const sglMatrixf& matrix) {
        const sglMatrixf& placed = source.GetMatrix();
        m_matrix = &matrix == &sglIdentity<float> ? placed : matrix * placed;
        m_pInverse.reset();
        if (HasCtrlPoints() || source.HasCtrlPoints()) SetMovedCtrlPoints(source, matrix);
    }
    /// False, with nothing changed, for a frame with control points, which would have to move too.
    bool SetPlainMatrix(const sglMatrixf& matrix) {
        if (HasCtrlPoints()) return false;
        m_matrix = matrix;
        m_pInverse.reset();
        return true;
    }
    void Translate(const sglVec3f& vector);
    void RotateAround(const sglVec3f& center, const sglVec3f& axis, float angle);

    /// Right angles and axes of length 1; the origin and the direction of z (of x) stay.
    void Orthonormalize();
    void OrthonormalizeKeepX();
    CLitFrame CopyOrthonormalized() const;
    /// Gives the axes the length 1 and returns the lengths they had; a zero axis stays, as 1.
    sglVec3f RemoveScale();
    CLitFrame CopyWithoutScale() const;
    /// Splits a scaled or mirrored matrix into a right-handed frame and its scale, negative in z
    /// for a mirrored one. False, with the outputs as they were, for any other matrix.
    static bool DecomposeScale(const sglMatrixf& matrix, sglVec3f& scale, CLitFrame& frame);
    static bool IsMirrored(const sglMatrixf& matrix) {
        return matrix.column(0).cross(matrix.column(1)).dot(matrix.column(2)) < 0;
    }

    /// Angles in radians such that the rotation is Rx * Ry * Rz.
    sglVec3f GetRotationAngles() const;
    static sglMatrixf MakeRotationXYZ(const sglVec3f& angles);
    /// Rz(u) * Rx(v) * Ry(w).
    static sglMatrixf MakeRotationZXY(double u, double v, double w);

    /// Where the axis meets the frame's plane on which the local coordinate is 0; the frame's
    /// origin when it doesn't.
    sglVec3f IntersectAxisWithPlane(const CLitAxis& axis, int coordinate) const;

    /// The caller pops.
    void PushGLMatrix() const;
    void DrawAxes(float length, const CLitColor& color) const;

private:
    sglMatrixf& Matrix();
    bool HasCtrlPoints() const { return m_pLeftCtrl || m_pRightCtrl; }
    void SetMovedCtrlPoints(const CLitFrame& source, const sglMatrixf& matrix);

    // The identity needs none.
    std::optional<sglMatrixf> m_matrix;
    mutable std::unique_ptr<sglMatrixf> m_pInverse;
    std::unique_ptr<sglVec3f> m_pLeftCtrl;
    std::unique_ptr<sglVec3f> m_pRightCtrl;
};
