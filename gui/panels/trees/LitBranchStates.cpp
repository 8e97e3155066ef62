/*
 * Works out the check boxes of the assembly tree and of selection sets from the visibility of the
 * actors below them. FindVisibility and CountVisibility call each other down the branch, and what
 * they find for groups with children is kept, so that tree and sets share it. Child lights are
 * passed over on the way down; the two GetVisibility methods turn to lights only when nothing else
 * gave a state. The kept states hold only as long as changes are reported through
 * OnVisibilityChanged or ForgetVisibility.
 */
#include "gui/panels/trees/LitBranchStates.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitSelection.h"

#include <algorithm>

namespace {

/// Values of "Assy.NodeType".
constexpr std::int32_t NODE_TYPE_CAD_VIEW = 4;
constexpr std::int32_t NODE_TYPE_CAD_PART = 5;

/// Adds up the states of check boxes.
class CheckStateSum {
public:
    // Equal states stay as they are and differing ones become partial, which nothing added later
    // can undo: checked, unchecked, checked ends as partially checked. An empty state changes
    // nothing.
    void Add(std::optional<Qt::CheckState> state) {
        if (state) m_state = !m_state || m_state == state ? *state : Qt::PartiallyChecked;
    }
    /// Empty when nothing was added.
    std::optional<Qt::CheckState> Get() const { return m_state; }

private:
    std::optional<Qt::CheckState> m_state;
};

/// Lights don't go with the group in which they lie: they count only where there is nothing else.
std::optional<Qt::CheckState> CountLights(CLitKAssyGroup& group) {
    std::vector<CLitActor*> actors;
    group.CollectActors(actors);
    CheckStateSum sum;
    for (const CLitActor* const actor : actors)
        if (actor->IsLight()) sum.Add(actor->IsVisible() ? Qt::Checked : Qt::Unchecked);
    return sum.Get();
}

} // namespace

// A special actor without the CLitTreeCtrlViz interface can't ask to be listed and stays out.
bool IsShownInBranch(const CLitKAssyGroup& group) {
    if (!group.IsSpecialActor()) return true;
    const auto* const flags = dynamic_cast<const CLitTreeCtrlViz*>(&group);
    return flags && flags->IsAlwaysListed();
}

// The default is the reverse of that in IsShownInBranch: a member without the interface is listed.
bool IsShownAsMember(const CLitModifiable& member) {
    const auto* const flags = dynamic_cast<const CLitTreeCtrlViz*>(&member);
    return !flags || flags->IsShownInTree();
}

bool CanShowCheckBox(const CLitKAssyGroup& group) {
    return !group.IsCADView() && group.GetNodeType() != NODE_TYPE_CAD_VIEW &&
           group.GetNodeType() != NODE_TYPE_CAD_PART;
}

std::optional<Qt::CheckState> LitBranchStates::GetVisibility(CLitKAssyGroup& group) {
    if (!CanShowCheckBox(group)) return {};
    const std::optional<Qt::CheckState> state = FindVisibility(group);
    // An empty result means that there is no box at all, so a group with nothing to count, not
    // even lights, gets an unchecked one.
    return state ? *state : CountLights(group).value_or(Qt::Unchecked);
}

std::optional<Qt::CheckState> LitBranchStates::FindVisibility(CLitKAssyGroup& group) {
    if (!CanShowCheckBox(group)) return {};
    // Childless groups are counted afresh each time and never enter the map.
    if (!group.HasChildren()) return CountVisibility(group);
    // An entry may hold an empty state; that is an answer too and isn't counted again.
    if (const auto known = m_groupVisibility.find(&group); known != m_groupVisibility.end())
        return known->second;
    // The recursion enters the groups below first, so a group is never known before those that it
    // counts.
    const std::optional<Qt::CheckState> state = CountVisibility(group);
    return m_groupVisibility[&group] = state;
}

std::optional<Qt::CheckState> LitBranchStates::CountVisibility(CLitKAssyGroup& group) {
    CheckStateSum sum;
    // A group that is an actor counts along with its children: visible itself, with its only child
    // hidden, it is partially checked.
    if (group.IsActor()) sum.Add(group.IsVisible() ? Qt::Checked : Qt::Unchecked);
    // Showing it loads what it refers to.
    if (!group.HasChildren() && !group.IsInstanceLoaded()) sum.Add(Qt::Unchecked);
    for (CLitAssyNode& node : group.GetChildren())
        if (CLitKAssyGroup* const child = node.AsKGroup();
            child && !child->IsLight() && (child->HasChildren() || IsShownInBranch(*child)))
            sum.Add(FindVisibility(*child));
    return sum.Get();
}

Qt::CheckState LitBranchStates::GetVisibility(const CLitSelection& set, const CLitAssyGroup& tree) {
    if (const auto known = m_setVisibility.find(&set); known != m_setVisibility.end())
        return known->second;
    CheckStateSum sum;
    for (const LitRef<CLitModifiable>& member : set.GetObjects())
        if (auto* const group = dynamic_cast<CLitKAssyGroup*>(member.get());
            group && IsShownAsMember(*member)) {
            const std::optional<Qt::CheckState> state = FindVisibility(*group);
            sum.Add(state ? state : CountLights(*group));
        }
    // One awaited member is enough to turn a set whose listed members are all visible from checked
    // to partially checked.
    if (!ListAwaited(set, tree).empty()) sum.Add(Qt::Unchecked);
    return m_setVisibility[&set] = sum.Get().value_or(Qt::Unchecked);
}

void LitBranchStates::OnVisibilityChanged(const std::vector<CLitActor*>& actors) {
    // Nothing here leads from an actor to the sets that contain it, so every set is counted again.
    m_setVisibility.clear();
    for (CLitActor* const actor : actors) {
        if (m_groupVisibility.empty()) return;
        if (actor->HasChildren()) m_groupVisibility.erase(actor);
        // Above a group that isn't known, none is known that counts it.
        CLitAssyGroup* group = actor->GetParent();
        // Erasing yields 0 for an unknown group, which ends the climb. Of two changed siblings,
        // the second therefore stops at their common parent.
        while (group && m_groupVisibility.erase(group))
            group = group->GetParent();
    }
}

void LitBranchStates::ForgetVisibility() {
    m_groupVisibility.clear();
    m_setVisibility.clear();
}
