#include "engine/geometry/math/LitLocation.h"

CLitLocation::CLitLocation(const CLitLocation& other) { *this = other; }

CLitLocation& CLitLocation::operator=(const CLitLocation& other) {
    if (this == &other) return *this;
    m_frFrame = other.m_frFrame;
    m_pPivot = other.m_pPivot ? LitClone(*other.m_pPivot) : nullptr;
    m_nFlag = other.m_nFlag;
    return *this;
}

std::size_t CLitLocation::GetMemoryUsage() const {
    return m_frFrame->GetMemoryUsage() + (m_pPivot ? sizeof(CLitFrame) : 0);
}

bool CLitLocation::operator==(const CLitLocation& other) const {
    return *m_frFrame == *other.m_frFrame && m_nFlag == other.m_nFlag && Pivot() == other.Pivot();
}

bool CLitLocation::IsNearTol(const CLitLocation& other, double tolerance) const {
    return m_frFrame->IsNearTol(*other.m_frFrame, tolerance) && m_nFlag == other.m_nFlag &&
           Pivot().IsNearTol(other.Pivot(), tolerance);
}

void CLitLocation::SetFrame(const CLitFrame& frame, bool keepPivot) {
    // A copy: the frame may be the pivot itself.
    const CLitFrame moved = frame;
    if (keepPivot && m_pPivot) {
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

void CLitLocation::ApplyMatrix(const sglMatrixf& matrix) {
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
    m_frFrame->Translate(vector);
    if (m_pPivot) m_pPivot->Translate(vector);
}

void CLitLocation::RotateAround(const sglVec3f& center, const sglVec3f& axis, float angle) {
    m_frFrame->RotateAround(center, axis, angle);
    if (m_pPivot) m_pPivot->RotateAround(center, axis, angle);
}
