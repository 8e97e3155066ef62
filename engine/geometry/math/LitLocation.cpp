/*
 * Keeps the frame of an object and its optional pivot in step while they are moved, copied and
 * compared. Changes that may turn or mirror the frame first record which axes count as mirrored,
 * because the matrix alone can't tell that afterwards.
 */
#include "engine/geometry/math/LitLocation.h"

#include <bit>

CLitLocation::CLitLocation(const CLitLocation& other) { *this = other; }

CLitLocation& CLitLocation::operator=(const CLitLocation& other) {
    if (this == &other) return *this;
    m_frFrame = other.m_frFrame;
    // With a shared pivot, moving one location would also move the other's.
    m_pPivot = other.m_pPivot ? LitClone(*other.m_pPivot) : nullptr;
    m_nFlag = other.m_nFlag;
    m_nMirroredAxes = other.m_nMirroredAxes;
    return *this;
}

std::size_t CLitLocation::GetMemoryUsage() const {
    return m_frFrame->GetMemoryUsage() + (m_pPivot ? sizeof(CLitFrame) : 0);
}

bool CLitLocation::operator==(const CLitLocation& other) const {
    // The mirrored axes aren't compared: they are only a way to read the same matrix.
    return *m_frFrame == *other.m_frFrame && m_nFlag == other.m_nFlag && Pivot() == other.Pivot();
}

// The tolerance is a length. Axes have one of their own: a part may be turned a little in a machine
// of any size.
static bool IsSamePlace(const CLitFrame& a, const CLitFrame& b, double tolerance) {
    constexpr float SAME_AXIS = 1e-5f;
    sglMatrixf matrix = a.GetMatrix();
    for (int i = 0; i < 3; ++i) {
        const sglVec3f axis = matrix.column(i);
        // Relative to the axis, so scale doesn't matter: an axis of length 100 may differ by
        // 0.001.
        if (axis.distance(b.GetMatrix().column(i)) > SAME_AXIS * axis.length()) return false;
    }
    // Only the points are left to be compared.
    matrix.setColumn(3, b.GetOrigin());
    // Gets the axes of a and the origin of b, so that IsNearTol sees no difference in the axes.
    CLitFrame aligned = b;
    aligned.SetMatrix(matrix);
    return a.IsNearTol(aligned, tolerance);
}

bool CLitLocation::IsNearTol(const CLitLocation& other, double tolerance) const {
    return m_nFlag == other.m_nFlag && IsSamePlace(*m_frFrame, *other.m_frFrame, tolerance) &&
           IsSamePlace(Pivot(), other.Pivot(), tolerance);
}

void CLitLocation::SetFrame(const CLitFrame& frame, bool keepPivot) {
    RememberMirroredAxes();
    // A copy: the frame may be the pivot itself.
    const CLitFrame moved = frame;
    if (keepPivot && m_pPivot) {
        // Must use the old frame, so it comes before the assignment. With the frame going from x =
        // 2 to x = 10, a pivot at 5 becomes 3 in the frame and ends at 13.
        m_pPivot->ApplyMatrix(m_frFrame->GetInverseMatrix());
        m_pPivot->ApplyMatrix(moved.GetMatrix());
    }
    *m_frFrame = moved;
}

CLitFrame& CLitLocation::GetAttachedFrame() {
    if (!m_pPivot) SetAttachedFrameCopy(*m_frFrame);
    return *m_pPivot;
}

void CLitLocation::SetAttachedFrameCopy(const CLitFrame& frame) {
    SetAttachedFrame(LitMake<CLitFrame>(frame));
}

void CLitLocation::SetAttachedFrame(const LitRef<CLitFrame>& frame) {
    if (frame) frame->RemoveScale();
    m_pPivot = frame;
}

sglVec3f CLitLocation::GetSignedScale() const {
    sglVec3f scale = m_frFrame->GetScale();
    const std::uint8_t mirrored = GetMirroredAxes();
    for (int axis = 0; axis < 3; ++axis)
        if (mirrored & (1 << axis)) scale[axis] = -scale[axis];
    return scale;
}

std::uint8_t CLitLocation::GetMirroredAxes() const {
    const sglMatrixf& matrix = m_frFrame->GetMatrix();
    const bool isMirrored = CLitFrame::IsMirrored(matrix);
    // An odd number of mirrored axes makes a mirrored matrix. The recorded axes hold while the
    // parity fits: two of them suit an unmirrored matrix, one doesn't.
    if (isMirrored == (std::popcount(m_nMirroredAxes) % 2 == 1)) return m_nMirroredAxes;
    if (!isMirrored) return 0;
    const auto getCosine = [&](int axis) { return matrix.column(axis).normalized()[axis]; };
    int mirrored = 2;
    // The axis that points most against its own direction wins; ties prefer z, then y. Cosines 1,
    // -1, 1 give y, bit value 2.
    for (const int axis : {1, 0})
        if (getCosine(axis) < getCosine(mirrored)) mirrored = axis;
    return std::uint8_t(1 << mirrored);
}

void CLitLocation::ApplyMatrix(const sglMatrixf& matrix) {
    RememberMirroredAxes();
    // A copy, as the argument may refer to the frame's own matrix, which changes before the
    // pivot's turn.
    const sglMatrixf moved = matrix;
    m_frFrame->ApplyMatrix(moved);
    if (m_pPivot) m_pPivot->ApplyMatrix(moved);
}

void CLitLocation::SetMovedPivot(const CLitLocation& source, const sglMatrixf& matrix) {
    if (!source.m_pPivot) return m_pPivot.reset();
    if (!m_pPivot) m_pPivot = LitMake<CLitFrame>();
    m_pPivot->SetMoved(*source.m_pPivot, matrix);
}

void CLitLocation::Translate(const sglVec3f& vector) {
    // A shift leaves the axes alone, so none need to be recorded.
    m_frFrame->Translate(vector);
    if (m_pPivot) m_pPivot->Translate(vector);
}

void CLitLocation::RotateAround(const sglVec3f& center, const sglVec3f& axis, float angle) {
    RememberMirroredAxes();
    m_frFrame->RotateAround(center, axis, angle);
    if (m_pPivot) m_pPivot->RotateAround(center, axis, angle);
}
