#pragma once

#include <cstdint>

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
        m_nMirroredAxes = source.m_nMirroredAxes;
    }
    /// False, with nothing changed, when there is a pivot or a control point to move too.
    bool SetPlainMatrix(const sglMatrixf& matrix) {
        return !m_pPivot && m_frFrame->SetPlainMatrix(matrix);
    }
    void Translate(const sglVec3f& vector);
    void RotateAround(const sglVec3f& center, const sglVec3f& axis, float angle);

    /// Lengths of the placement's axes, negative for the mirrored ones.
    sglVec3f GetSignedScale() const;
    /// A bit for each. What is mirrored along one axis can also be seen as mirrored along another
    /// and turned: the axes that were set hold for any turn, as long as they can be true. Otherwise
    /// it is the one that leaves the smallest turn.
    /// @{
    std::uint8_t GetMirroredAxes() const;
    void SetMirroredAxes(std::uint8_t axes) { m_nMirroredAxes = axes; }
    /// @}

    /// Identity, without pivot.
    void Reset() { *this = CLitLocation(); }

    unsigned GetFlag() const { return m_nFlag; }
    void SetFlag(unsigned flag) { m_nFlag = flag; }

private:
    const CLitFrame& Pivot() const { return m_pPivot ? *m_pPivot : *m_frFrame; }
    void RememberMirroredAxes() {
        if (!m_nMirroredAxes) m_nMirroredAxes = GetMirroredAxes();
    }
    void SetMovedPivot(const CLitLocation& source, const sglMatrixf& matrix);

    LitValue<CLitFrame> m_frFrame;
    LitRef<CLitFrame> m_pPivot;
    unsigned m_nFlag = 0;
    std::uint8_t m_nMirroredAxes = 0;
};
