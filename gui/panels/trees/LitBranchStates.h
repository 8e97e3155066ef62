#pragma once

#include "engine/selection/LitCompleteGroups.h"

#include <Qt>

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class CLitActor;
class CLitAssyGroup;
class CLitKAssyGroup;
class CLitModifiable;
class CLitObject;
class CLitSelection;

/// The assembly tree lists everything but the special actors that don't ask to be listed.
bool IsShownInBranch(const CLitKAssyGroup& group);
/// A selection set lists every member but those that ask not to be listed.
bool IsShownAsMember(const CLitModifiable& member);
/// Views from CAD data, and the nodes that hold them, have no visibility of their own.
bool CanShowCheckBox(const CLitKAssyGroup& group);

/// How much of a branch or of a selection set is visible, and whether all of it is selected. Each
/// is counted when it is first asked for, and kept until its owner reports a change.
class LitBranchStates : public LitCompleteGroups {
public:
    /// Groups of the assembly, and selection sets.
    using Groups = std::unordered_set<const CLitObject*>;

    /// Empty for a group without a check box.
    std::optional<Qt::CheckState> GetVisibility(CLitKAssyGroup& group);
    /// Members that the tree still awaits aren't seen.
    Qt::CheckState GetVisibility(const CLitSelection& set, const CLitAssyGroup& tree);

    /// Only the groups above these actors are counted again.
    void OnVisibilityChanged(const std::vector<CLitActor*>& actors);
    void ForgetVisibility();
    const Groups& GetChosenBranches() const { return m_chosen; }
    void SetChosenBranches(const Groups& groups) { m_chosen = groups; }

private:
    /// Empty for a branch in which nothing can be shown or hidden.
    /// @{
    std::optional<Qt::CheckState> FindVisibility(CLitKAssyGroup& group);
    std::optional<Qt::CheckState> CountVisibility(CLitKAssyGroup& group);
    /// @}

    // Of groups with children. With a group, all such groups below it are here too.
    std::unordered_map<const CLitAssyGroup*, std::optional<Qt::CheckState>> m_groupVisibility;
    std::unordered_map<const CLitSelection*, Qt::CheckState> m_setVisibility;
    // Only compared.
    Groups m_chosen;
};
