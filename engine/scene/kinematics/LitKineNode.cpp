/*
 * Keeps two world poses for a group in a mechanism, rest and current, and turns either into
 * coordinates of the group's parent. A link's SetLocation stores the rest pose and then resets the
 * joint to it. Parent coordinates are taken against the same kind of pose of the parent's link,
 * rest with rest and current with current, so a place can be read before the groups themselves
 * have been moved.
 */
#include "engine/scene/kinematics/LitKineNode.h"

#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitProductUnit.h"
#include "engine/scene/kinematics/LitKineLink.h"

// The mirrored axes are bits: 1, 2 and 4 for the placement's columns 0, 1 and 2. For each one set,
// the pivot is reflected in the plane through the placement's origin, so a point 3 along that axis
// comes to -3. A pivot that has the wanted handedness already is returned unchanged.
CLitFrame GetJointPivot(CLitAssyGroup* group, const CLitLocation& place, bool leftHanded) {
    const CLitFrame* const pivot = place.FindAttachedFrame();
    CLitFrame frame = pivot ? *pivot : place.GetFrame();
    const CLitKAssyGroup* const placed = group ? group->AsKGroup() : nullptr;
    if (!placed || CLitFrame::IsMirrored(frame.GetMatrix()) == leftHanded) return frame;
    const sglMatrixf& placement = place.GetFrame().GetMatrix();
    for (int axis = 0; axis < 3; ++axis) {
        if (!(placed->GetLocalLocation().GetMirroredAxes() & (1 << axis))) continue;
        const sglVec3f normal = placement.column(axis).normalized();
        const auto reflect = [&normal](const sglVec3f& v) {
            return v - normal * (2 * v.dot(normal));
        };
        sglMatrixf matrix = frame.GetMatrix();
        for (int c = 0; c < 3; ++c)
            matrix.setColumn(c, reflect(matrix.column(c)));
        // The origin is a point, so it is reflected relative to the placement's; the axes above
        // are mere directions.
        matrix.setColumn(3, reflect(matrix.column(3) - placement.column(3)) + placement.column(3));
        frame.SetMatrix(matrix);
    }
    return frame;
}

CLitKineNode::CLitKineNode(CLitAssyGroup* group, bool hold)
    : m_pGroup(group), m_heldGroup(hold ? group : nullptr) {}

CLitKineNode::CLitKineNode(CLitAssyGroup* group) : CLitKineNode(group, true) {}

CLitKineNode::~CLitKineNode() = default;

void CLitKineNode::SetRest(const CLitLocation& location) {
    m_rest = location;
    // Called for its effect, before the copy, so that both poses carry the pivot.
    m_rest.GetAttachedFrame();
    m_current = m_rest;
}

void CLitKineNode::SetCurrent(const CLitLocation& location) {
    m_current = location;
    m_current.GetAttachedFrame();
}

// `parent` is where the parent's link stands; null for a parent that isn't part of the mechanism.
CLitLocation CLitKineNode::InParent(const CLitLocation& location,
                                    const CLitLocation* parent) const {
    CLitLocation local = location;
    CLitAssyGroup* const group = m_pGroup ? m_pGroup->GetParent() : nullptr;
    if (parent)
        local.ApplyMatrix(parent->GetFrame().GetInverseMatrix());
    else if (const CLitKAssyGroup* placed = group ? group->AsKGroup() : nullptr)
        local.ApplyMatrix(placed->GetWorldFrame().GetInverseMatrix());
    return local;
}

CLitLocation CLitKineNode::GetSolvedLocation() const {
    return InParent(m_current, m_pParent ? &m_pParent->m_current : nullptr);
}

CLitLocation CLitKineNode::GetRestLocation() const {
    return InParent(m_rest, m_pParent ? &m_pParent->m_rest : nullptr);
}

CLitKineLink::CLitKineLink(CLitAssyGroup* group) : CLitKineNode(group, false) {
    // Until somebody says more, the joint moves as far as it did in the product's own document.
    const CLitAssyGroup* const parent = group ? group->GetParent() : nullptr;
    const double scale = parent ? LitGetUnitScale(*parent) : 1;
    // Only the first three limits are lengths; angles don't depend on units. A scale of 0.1 makes
    // 150 into 15.
    for (int axis = 0; axis < 3; ++axis) {
        m_fMin[std::size_t(axis)] *= scale;
        m_fMax[std::size_t(axis)] *= scale;
    }
}

CLitKineLink::~CLitKineLink() = default;

void CLitKineLink::SetLocation(const CLitLocation& location) {
    SetRest(location);
    Reset();
}

void CLitKineLink::Reset() {
    SetCurrent(GetRest());
    m_shift = {};
    m_turn = {};
    m_fAngle = 0.0;
}
