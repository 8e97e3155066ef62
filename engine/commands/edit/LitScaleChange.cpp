/*
 * Takes the scale of a placement from the lengths of its three matrix columns and compares two
 * placements axis by axis. The constructor keeps a factor for each axis, negative where the edit
 * mirrors; ApplyTo multiplies the columns of another placement by them, provided its scale and
 * handedness match those before the edit.
 */
#include "engine/commands/edit/LitScaleChange.h"

#include "engine/geometry/math/LitPropFrame.h"

#include <cmath>

/// Placements are the product of others, and rounded.
static bool IsSameLength(float a, float b) { return std::abs(a - b) <= 1e-4f * std::abs(a); }

LitScaleChange::LitScaleChange(const CLitProperty* before, const CLitProperty& after) {
    const auto* const from = dynamic_cast<const CLitPropLocation*>(before);
    const auto* const to = dynamic_cast<const CLitPropLocation*>(&after);
    if (!from || !to) return;
    m_before = from->GetValue().GetFrame().GetMatrix();
    const sglMatrixf& matrix = to->GetValue().GetFrame().GetMatrix();
    sglVec3f factors = NONE;
    int turned = 0;
    float smallest = 1;
    for (int axis = 0; axis < 3; ++axis) {
        const sglVec3f a = m_before.column(axis), b = matrix.column(axis);
        // What is flat has no direction to stretch.
        if (a.length() == 0 || b.length() == 0) return;
        // From length 2 to length 3 the factor is 1.5; a mere rotation leaves all three at 1.
        if (!IsSameLength(a.length(), b.length())) factors[axis] = b.length() / a.length();
        const float cosine = a.normalized().dot(b.normalized());
        if (cosine < smallest) {
            smallest = cosine;
            turned = axis;
        }
    }
    // The axis that has turned most takes the minus sign. With y reversed the cosines are 1, -1,
    // 1, so factors[1] is negated and the mask is 1 << 1 = 2.
    if (CLitFrame::IsMirrored(m_before) != CLitFrame::IsMirrored(matrix)) {
        factors[turned] = -factors[turned];
        m_nMirroredAxes = std::uint8_t(1 << turned);
    }
    // Set last, so that a flat axis found on the way leaves no partial change.
    m_factors = factors;
}

LitRef<CLitProperty> LitScaleChange::ApplyTo(CLitProperty& place) const {
    const auto* const former = dynamic_cast<const CLitPropLocation*>(&place);
    if (!former || !*this) return LitRef(&place);
    CLitFrame frame = former->GetValue().GetFrame();
    sglMatrixf matrix = frame.GetMatrix();
    if (CLitFrame::IsMirrored(matrix) != CLitFrame::IsMirrored(m_before)) return LitRef(&place);
    for (int axis = 0; axis < 3; ++axis) {
        if (!IsSameLength(m_before.column(axis).length(), matrix.column(axis).length()))
            return LitRef(&place);
        matrix.setColumn(axis, matrix.column(axis) * m_factors[axis]);
    }
    frame.SetMatrix(matrix);
    CLitLocation location = former->GetValue();
    location.SetFrame(frame, false);
    // Mirroring the same axis again clears its bit: 2 ^ 2 = 0.
    if (m_nMirroredAxes)
        location.SetMirroredAxes(
            std::uint8_t(former->GetValue().GetMirroredAxes() ^ m_nMirroredAxes));
    const LitRef<CLitPropLocation> changed = LitClone(*former);
    changed->SetValue(location);
    return changed;
}
