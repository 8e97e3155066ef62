#pragma once

#include "Fennix/object/LitRef.h"
#include "sgl/sglMatrix.h"

class CLitProperty;

/// By how much an edit stretches an object along its own axes, and whether it mirrors it. Where the
/// object stands doesn't matter.
class LitScaleChange {
public:
    /// Values that aren't placements, or null, differ in nothing.
    LitScaleChange(const CLitProperty* before, const CLitProperty& after);

    explicit operator bool() const { return m_nMirroredAxes || m_factors != NONE; }
    /// The placement with that change, or as it is if it had another scale than the object before
    /// the edit.
    LitRef<CLitProperty> ApplyTo(CLitProperty& place) const;

private:
    static constexpr sglVec3f NONE{1, 1, 1};

    /// Placement before the edit
    sglMatrixf m_before;
    sglVec3f m_factors = NONE;
    /// A bit for the one that changes its direction
    std::uint8_t m_nMirroredAxes = 0;
};
