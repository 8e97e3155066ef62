#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "Fennix/object/LitRef.h"

/// The position of an object: the frame that places it and an optional pivot, a frame without scale
/// that moves rigidly with it.
class CLitLocation {
public:
    CLitLocation() = default;
    /// Copies get a pivot of their own.
    CLitLocation(const CLitLocation& other);
    CLitLocation& operator=(const CLitLocation& other);

    /// Heap memory that the location uses, in bytes.
    std::size_t GetMemoryUsage() const;

    /// A missing pivot counts as one that equals the frame.
    bool operator==(const CLitLocation& other) const;
    bool IsNearTol(const CLitLocation& other, double tolerance) const;

    const CLitFrame& GetFrame() const { return *m_frFrame; }
    /// With `keepPivot` the pivot moves along, otherwise it stays where it is.
    void SetFrame(const CLitFrame& frame, bool keepPivot);

    /// Null when there is no pivot.
    const CLitFrame* FindAttachedFrame() const { return m_pPivot.get(); }
    /// The pivot; a copy of the frame becomes it when there is none.
    CLitFrame& GetAttachedFrame();
    void SetAttachedFrameCopy(const CLitFrame& frame);
    /// Shares the frame, which loses its scale; null removes the pivot.
    void SetAttachedFrame(const LitRef<CLitFrame>& frame);

    /// These move the frame and the pivot.
    void ApplyMatrix(const sglMatrixf& matrix);
    /// Becomes the source as the matrix moves it; see CLitFrame.
    void SetMoved(const CLitLocation& source, const sglMatrixf& matrix) {
        m_frFrame->SetMoved(*source.m_frFrame, matrix);
        if (m_pPivot || source.m_pPivot) SetMovedPivot(source, matrix);
        m_nFlag = source.m_nFlag;
    }
    /// False, with nothing changed, when there is a pivot or a control point to move too.
    bool SetPlainMatrix(const sglMatrixf& matrix) {
        return !m_pPivot && m_frFrame->SetPlainMatrix(matrix);
    }
    void Translate(const sglVec3f& vector);
    void RotateAround(const sglVec3f& center, const sglVec3f& axis, float angle);

    /// Identity, without pivot.
    void Reset() { *this = CLitLocation(); }

    unsigned GetFlag() const { return m_nFlag; }
    void SetFlag(unsigned flag) { m_nFlag = flag; }

private:
    const CLitFrame& Pivot() const { return m_pPivot ? *m_pPivot : *m_frFrame; }
    void SetMovedPivot(const CLitLocation& source, const sglMatrixf& matrix);

    LitValue<CLitFrame> m_frFrame;
    LitRef<CLitFrame> m_pPivot;
    unsigned m_nFlag = 0;
};
