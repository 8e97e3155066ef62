#pragma once

#include "engine/scene/kinematics/LitKineNode.h"
#include "sgl/sglMatrix.h"

#include <array>

/// How a group moves against its parent: "KinematicLink.Type"
enum LitLinkType : std::int32_t {
    LIT_LINK_FREE,
    LIT_LINK_PIVOT,
    LIT_LINK_SPHERICAL,
    LIT_LINK_LINEAR,
    LIT_LINK_RIGID
};

/// How a group may move against its parent. Degrees of freedom 0 to 2 are shifts along X, Y and Z,
/// 3 to 5 turns about them; limits are lengths and radians.
class CLitKineLink : public CLitKineNode {
public:
    /// Doesn't hold the group, which owns the link.
    explicit CLitKineLink(CLitAssyGroup* group);
    ~CLitKineLink() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKineLink); }

    /// The group goes.
    void ClearGroup() { m_pGroup = nullptr; }

    /// The group's world location becomes the pose of rest.
    void SetLocation(const CLitLocation& location);
    /// Back to the pose of rest.
    void Reset();
    /// From the pose of rest to the one solved last, also beyond one turn; 0 for a joint that turns
    /// about several axes.
    double GetTurn() const { return m_fAngle; }

    std::array<bool, 6> m_bFree{false, false, false, false, false, true};
    std::array<double, 6> m_fMin{-150.0, -150.0, -150.0, -3.14159, -3.14159, -3.14159};
    std::array<double, 6> m_fMax{150.0, 150.0, 150.0, 3.14159, 3.14159, 3.14159};
    /// The limits hold.
    bool m_bBoundariesActive = false;
    /// Stays where it is while others are dragged.
    bool m_bPinned = false;
    /// The point by which the group is dragged, in the group's own coordinates, when there is one.
    bool m_bGrabbed = false;
    sglVec3f m_grabPoint;

private:
    friend class LitIKSolver;

    // Against the pose of rest: along the joint's axes, and about the pivot. A joint with a single
    // axis also counts its angle, which a matrix doesn't know beyond one turn.
    sglVec3d m_shift;
    sglMatrixd m_turn;
    double m_fAngle = 0.0;
};
