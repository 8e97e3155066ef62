#pragma once

#include "engine/scene/kinematics/LitKineLink.h"
#include "Fennix/object/LitRef.h"
#include "sgl/sglMatrix.h"

#include <unordered_map>
#include <vector>

/// Where a link is wanted: the point at the origin of the start matrix belongs to the link and
/// should come to the origin of the target.
class CLitKineGoal : public CLitObject {
public:
    CLitKineGoal() = default;
    ~CLitKineGoal() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKineGoal); }

    CLitKineLink* GetLink() const { return m_link.get(); }
    void SetLink(const LitRef<CLitKineLink>& link) { m_link = link; }
    const sglMatrixf& GetStart() const { return m_start; }
    /// Also the target.
    void SetStart(const sglMatrixf& matrix) { m_start = m_target = matrix; }
    const sglMatrixf& GetTarget() const { return m_target; }
    void SetTarget(const sglMatrixf& matrix) { m_target = matrix; }
    void Reset() { m_target = m_start; }

private:
    LitRef<CLitKineLink> m_link;
    sglMatrixf m_start = sglIdentity<float>;
    sglMatrixf m_target = sglIdentity<float>;
};

/// A mechanism: the links that hang below one fixed group, and the goals of those that are dragged
/// or held.
class CLitIKSystem : public CLitObject {
public:
    CLitIKSystem() = default;
    ~CLitIKSystem() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitIKSystem); }

    /// These answer false for null.
    /// @{
    bool SetRootNode(const LitRef<CLitKineNode>& node);
    /// The link of a parent comes before those below it.
    bool AddNode(const LitRef<CLitKineLink>& link);
    bool AddGoal(const LitRef<CLitKineGoal>& goal);
    /// @}
    CLitKineNode* GetRootNode() const { return m_root.get(); }
    /// The links, without the root.
    const std::vector<LitRef<CLitKineLink>>& GetNodes() const { return m_links; }
    const std::vector<LitRef<CLitKineGoal>>& GetGoals() const { return m_goals; }

    bool IsEnabled() const { return m_bEnabled; }
    void SetEnabled(bool on) { m_bEnabled = on; }
    bool NeedsSolution() const { return m_bNeedsSolution; }
    /// A goal has moved.
    void SetNeedsSolution() { m_bNeedsSolution = m_bMoved = true; }
    /// Since the last Reset or Update.
    bool HasMoved() const { return m_bMoved; }

    /// Moves the links until the goals are reached as well as the joints allow; true when all are.
    bool Solve();
    /// Places the links on their way from the pose of rest, 0, to the one solved last, 1.
    void PlaceOnWay(double part);
    /// Links and goals go back to the pose of rest.
    void Reset();
    /// The present pose becomes that of rest.
    void Update();

private:
    LitRef<CLitKineNode> m_root;
    std::vector<LitRef<CLitKineLink>> m_links;
    std::unordered_map<const CLitAssyGroup*, CLitKineLink*> m_linkOfGroup;
    std::vector<LitRef<CLitKineGoal>> m_goals;
    bool m_bEnabled = true;
    bool m_bNeedsSolution = false;
    bool m_bMoved = false;
};
