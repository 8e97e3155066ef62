#pragma once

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
class LitBranchStates {
public:
    /// Groups of the assembly, and selection sets.
    using Groups = std::unordered_set<const CLitObject*>;

    /// Empty for a group without a check box.
    std::optional<Qt::CheckState> GetVisibility(CLitKAssyGroup& group);
    Qt::CheckState GetVisibility(const CLitSelection& set);

    /// A group is complete when it has parts and all of them are selected, or is selected itself.
    /// What lies beside the parts and can't be selected with them is missing, unless the user has
    /// chosen the whole branch.
    bool IsComplete(CLitKAssyGroup& group, const CLitSelection& selection);
    /// It has members and all of them are selected.
    bool IsComplete(const CLitSelection& set, const CLitSelection& selection);

    /// Only the groups above these actors are counted again.
    void OnVisibilityChanged(const std::vector<CLitActor*>& actors);
    void ForgetVisibility();
    void ForgetSelection() { m_complete.clear(); }
    const Groups& GetChosenBranches() const { return m_chosen; }
    void SetChosenBranches(const Groups& groups);
    /// The groups that weren't chosen, but hold a chosen branch in which one of these lies.
    Groups CollectAroundChosen(const std::vector<CLitKAssyGroup*>& groups) const;

private:
    /// Empty for a branch in which nothing can be shown or hidden.
    /// @{
    std::optional<Qt::CheckState> FindVisibility(CLitKAssyGroup& group);
    std::optional<Qt::CheckState> CountVisibility(CLitKAssyGroup& group);
    /// @}
    /// Empty for a branch without parts, which doesn't count in the groups above it.
    std::optional<bool> FindComplete(CLitKAssyGroup& group, const CLitSelection& selection);
    bool IsInChosenBranch(const CLitAssyGroup& group) const;

    // Of groups with children. With a group, all such groups below it are here too.
    std::unordered_map<const CLitAssyGroup*, std::optional<Qt::CheckState>> m_groupVisibility;
    std::unordered_map<const CLitSelection*, Qt::CheckState> m_setVisibility;
    // Of groups with children, and of sets.
    std::unordered_map<const void*, std::optional<bool>> m_complete;
    // Only compared.
    Groups m_chosen;
};
