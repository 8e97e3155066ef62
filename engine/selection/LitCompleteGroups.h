#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

class CLitKAssyGroup;
class CLitSelection;

/// Which assemblies and selection sets are selected with all that is in them. Each is counted when
/// it is first asked for, and kept until its owner reports another selection.
class LitCompleteGroups {
public:
    /// A group is complete when it has parts and all of them are selected, or is selected itself.
    /// What lies beside the parts and can't be selected with them is missing, unless the user has
    /// chosen the whole branch.
    bool IsComplete(CLitKAssyGroup& group, const CLitSelection& selection);
    /// It has members and all of them are selected.
    bool IsComplete(const CLitSelection& set, const CLitSelection& selection);
    void ForgetSelection() { m_complete.clear(); }

    /// The selected objects as the user means them who deletes or moves them: several parts stand
    /// for the assemblies that they make up, a single one only if its assembly was chosen. What
    /// lies around a chosen assembly, or around the object that was pointed at, isn't meant.
    std::vector<CLitKAssyGroup*> CollectMeant(const CLitSelection& selection,
                                              const CLitKAssyGroup* pointed = nullptr);

private:
    /// Empty for a branch without parts, which doesn't count in the groups above it.
    std::optional<bool> FindComplete(CLitKAssyGroup& group, const CLitSelection& selection);

    // Of groups with children, and of sets.
    std::unordered_map<const void*, std::optional<bool>> m_complete;
};
