#pragma once

#include "engine/geometry/math/LitLocation.h"
#include "Fennix/object/LitObject.h"

class CLitAssyGroup;

/// The pivot of a group that stands in a place of the world, as joints see it. When a group is
/// mirrored its pivot stays as it is, but its joints are mirrored along.
CLitFrame GetJointPivot(CLitAssyGroup* group, const CLitLocation& place, bool leftHanded);

/// A group as part of a mechanism: where it stood when the mechanism was built, and where the last
/// solving puts it. Locations are in world coordinates; the attached frame is the pivot.
class CLitKineNode : public CLitObject {
public:
    /// Holds the group.
    explicit CLitKineNode(CLitAssyGroup* group);
    ~CLitKineNode() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKineNode); }

    CLitAssyGroup* GetGroup() const { return m_pGroup; }

    const CLitLocation& GetRest() const { return m_rest; }
    /// Also where the group stands now. Without a pivot the placement is it.
    void SetRest(const CLitLocation& location);
    const CLitLocation& GetCurrent() const { return m_current; }
    void SetCurrent(const CLitLocation& location);

    /// In the coordinates of the group's parent in the tree.
    CLitLocation GetSolvedLocation() const;
    CLitLocation GetRestLocation() const;

protected:
    CLitKineNode(CLitAssyGroup* group, bool hold);

    CLitAssyGroup* m_pGroup;
    // The link of the group's parent, when it belongs to the same mechanism.
    const CLitKineNode* m_pParent = nullptr;

private:
    friend class CLitIKSystem;
    friend class LitIKSolver;

    CLitLocation InParent(const CLitLocation& location, const CLitLocation* parent) const;

    LitRef<CLitObject> m_heldGroup;
    CLitLocation m_rest;
    CLitLocation m_current;
};
