#pragma once

#include "engine/commands/history/LitProcessManager.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/scene/kinematics/LitIKSystem.h"
#include "engine/selection/LitIObsSelection.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitIObsKinematicManager.h"
#include "Fennix/object/LitManager.h"

#include <set>
#include <unordered_map>
#include <vector>

class CLitKAssyGroup;
class CLitPropertyMap;

/// Knows the kinematic links of a document and lets the user drag groups that have one: the
/// mechanism follows as its joints allow.
///
/// A mechanism is built from the linked groups that are selected and everything linked above them.
/// Dragging moves goals; the next step solves the mechanism and places its groups.
class CLitKinematicManager : public CLitManager,
                             public CLitIProcessObject,
                             public CLitVornicHandler,
                             public CLitIObsSelection,
                             public CLitDispatcher<CLitIObsKinematicManager> {
public:
    CLitKinematicManager();
    ~CLitKinematicManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKinematicManager); }

    /// Links
    /// @{
    /// Tells the observers, also of a link that is registered already. False then, and for null.
    bool AddLink(const LitRef<CLitKineLink>& link);
    /// False when the link wasn't registered.
    bool RemoveLink(const LitRef<CLitKineLink>& link);
    const std::set<LitRef<CLitKineLink>>& GetLinks() const { return m_links; }
    /// The group's link has changed: the mechanism has to be built anew.
    void NotifyLinksChanged(CLitKAssyGroup* group);
    /// The linked groups with everything above them.
    void CollectLinkedGroups(std::set<CLitAssyGroup*>& groups) const;
    /// The symbols of the visible groups.
    void DrawLinkGizmos() const;
    /// Nothing for a group that is hidden or has no link.
    void DrawLinkGizmo(CLitKAssyGroup& group) const;
    /// @}

    /// Free dragging
    /// @{
    bool StartFreeDragging();
    void StopFreeDragging();
    bool IsFreeDragging() const { return m_bFreeDragging; }
    /// The next drag builds the mechanism first.
    void RequestRebuild() { m_bRebuildRequested = true; }
    bool IsRebuildRequested() const { return m_bRebuildRequested; }
    /// @}

    /// Mechanism
    /// @{
    /// False when there is nothing linked to drag.
    bool RebuildKinematics();
    void Clear();
    /// Seizes the linked group by a point of its own coordinates. One that isn't selected is
    /// dragged alone until the drag ends or the selection changes.
    void SetGrabPoint(CLitKAssyGroup* group, const sglVec3f& point);
    /// The transform is the whole movement since the mechanism was built, in the world.
    void DragLinkedGroup(CLitKAssyGroup* group, const sglMatrixf& transform);
    /// The goals of the group's mechanism; empty when it has none.
    std::vector<LitRef<CLitKineGoal>> CollectDragChain(CLitKAssyGroup* group) const;
    /// Moves the goals of the chain along that belong to children of the group, and so on down.
    void PropagateDrag(CLitKAssyGroup* group, const sglMatrixf& transform,
                       const std::vector<LitRef<CLitKineGoal>>& chain);
    /// Ends a drag as one step of the history.
    /// @{
    void CommitDrag();
    /// Together with other changes, to which it adds its own.
    void CommitDragInto(CLitPropertyMap& changes);
    /// @}
    /// Escape: everything goes back to where the mechanism was built, unless nothing has moved.
    void ResetToBuildPose();
    /// @}

    /// Solves what has to be solved and places the groups; viewports ask for it before they draw.
    void Step() override;

    void OnSelectionChanged(CLitObject*, CLitSelection*) override;

private:
    struct DragGoal {
        LitRef<CLitKineGoal> m_goal;
        CLitIKSystem* m_pSystem;
    };

    bool Build();
    CLitIKSystem* Attach(CLitKAssyGroup* group);
    void AddGoal(CLitKAssyGroup* group, const sglMatrixf& start);
    void ApplySolution();
    void PublishPlaces();
    std::vector<CLitKAssyGroup*> GetDraggedGroups() const;

    std::set<LitRef<CLitKineLink>> m_links;
    std::vector<LitRef<CLitIKSystem>> m_systems;
    std::unordered_map<const CLitKAssyGroup*, CLitIKSystem*> m_systemOfGroup;
    std::unordered_map<const CLitKAssyGroup*, DragGoal> m_goals;
    LitRef<CLitKAssyGroup> m_grabbedGroup;
    bool m_bFreeDragging = false;
    bool m_bRebuildRequested = false;
};
