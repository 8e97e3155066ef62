/*
 * Decides whether a group or a selection set is wholly selected, and from that which groups the
 * selection stands for. FindComplete walks down a branch and answers yes, no, or nothing for a
 * branch without parts; the IsComplete functions turn this into a bool, and CollectMeant climbs
 * from selected actors to their complete assemblies. Answers are kept by address in one map for
 * groups and sets alike, without noting the selection they came from, so ForgetSelection must run
 * before another selection is asked about.
 */
#include "engine/selection/LitCompleteGroups.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/selection/LitBranches.h"

#include <algorithm>
#include <unordered_set>

namespace {

bool IsChosen(CLitAssyGroup& group, const CLitSelection& selection) {
    return selection.GetMissing().contains(LitRef<CLitModifiable>(&group));
}

// The group itself counts as well as those above it. Without missing members the climb is skipped.
bool IsInChosenBranch(CLitAssyGroup& group, const CLitSelection& selection) {
    CLitAssyGroup* above = selection.GetMissing().empty() ? nullptr : &group;
    while (above && !IsChosen(*above, selection))
        above = above->GetParent();
    return above;
}

} // namespace

bool LitCompleteGroups::IsComplete(CLitKAssyGroup& group, const CLitSelection& selection) {
    return !selection.IsEmpty() && FindComplete(group, selection).value_or(false);
}

// Direct selection, actors and groups without children are answered before the map is looked at,
// and aren't stored in it.
std::optional<bool> LitCompleteGroups::FindComplete(CLitKAssyGroup& group,
                                                    const CLitSelection& selection) {
    if (selection.Contains(&group)) return true;
    if (group.IsActor()) return false;
    // Content that hasn't been read can't be selected.
    if (!group.HasChildren())
        return LitLacksContent(group) && !IsChosen(group, selection) ? std::optional(false)
                                                                     : std::nullopt;
    if (const auto known = m_complete.find(&group); known != m_complete.end()) return known->second;
    std::optional<bool> complete;
    bool hasMarks = false;
    for (CLitAssyNode& node : group.GetChildren()) {
        CLitKAssyGroup* const child = node.AsKGroup();
        if (!child || (child->IsActor() && !IsOfAssembly(*child->AsActor()))) {
            hasMarks = true;
            continue;
        }
        // An empty answer leaves the result alone and a false one ends the loop: yes, empty, yes
        // makes yes; yes, no makes no.
        if (const std::optional<bool> part = FindComplete(*child, selection)) complete = part;
        if (complete == false) break;
    }
    // Who selects parts doesn't mean a group of annotations beside them.
    if (!complete && hasMarks && !IsInChosenBranch(group, selection)) complete = false;
    return m_complete[&group] = complete;
}

bool LitCompleteGroups::IsComplete(const CLitSelection& set, const CLitSelection& selection) {
    if (const auto known = m_complete.find(&set); known != m_complete.end())
        return known->second == true;
    const auto isSelected = [&](const LitRef<CLitModifiable>& member) {
        if (selection.Contains(member.get())) return true;
        auto* const group = dynamic_cast<CLitKAssyGroup*>(member.get());
        return group && IsComplete(*group, selection);
    };
    // Without the first test an empty set would be complete, since all_of is true for no members.
    const bool complete = !set.IsEmpty() && std::ranges::all_of(set.GetObjects(), isSelected);
    m_complete[&set] = complete;
    return complete;
}

std::vector<CLitKAssyGroup*> LitCompleteGroups::CollectMeant(const CLitSelection& selection,
                                                             const CLitKAssyGroup* pointed) {
    std::vector<CLitKAssyGroup*> groups;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects())
        if (auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get()))
            groups.push_back(group);
    // Labels and the like that are selected with a part don't make it several.
    const auto isPart = [](CLitKAssyGroup* group) {
        return !group->IsActor() || IsOfAssembly(*group->AsActor());
    };
    const auto part = std::ranges::find_if(groups, isPart);
    // A lone part acts as the object pointed at, so that the climb below stops before its
    // assembly. The iterator is valid here because the count is one.
    if (std::ranges::count_if(groups, isPart) == 1 && !IsInChosenBranch(**part, selection))
        pointed = *part;

    std::unordered_set<const CLitAssyGroup*> around;
    for (const LitRef<CLitModifiable>& chosen : selection.GetMissing()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(chosen.get());
        if (!group) continue;
        // No actor below such a group can be selected yet to lead up to it, so it joins directly.
        if (LitLacksContent(*group)) groups.push_back(group);
        if (!IsComplete(*group, selection)) continue;
        for (CLitAssyGroup* above = group->GetParent(); above; above = above->GetParent())
            if (!IsChosen(*above, selection)) around.insert(above);
    }

    std::unordered_set<CLitKAssyGroup*> complete;
    for (const CLitKAssyGroup* const group : groups)
        for (CLitAssyGroup* above = group->IsActor() ? group->GetParent() : nullptr; above;
             above = above->GetParent()) {
            // Passed over but not the end of the climb, since a chosen assembly may lie further
            // up.
            if (around.contains(above)) continue;
            CLitKAssyGroup* const assembly = above->AsKGroup();
            // The insertion comes last, so that only assemblies that pass the other tests get in.
            // If A holds the selected actors a and b, a adds A and climbs on; b finds A there and
            // stops. KeepTopLevel then drops a and b, which lie below A.
            if (!assembly || assembly->AsRoot() || CLitAssyNode::IsInBranch(assembly, pointed) ||
                !IsComplete(*assembly, selection) || !complete.insert(assembly).second)
                break;
        }
    groups.insert(groups.end(), complete.begin(), complete.end());
    return KeepTopLevel(groups);
}
