/*
 * Turns selections of the assembly tree into other forms: down to the actors of a branch, up to
 * the assemblies around them, or back into whole groups when all their parts are there. The
 * collecting walks accept null and go down through groups only, and groups that lack content are
 * carried along beside the actors. ToSelectionMode chooses between the way down and the way up.
 * The filters towards the end work in place on what was collected, and several leave it as it is
 * when nothing would pass.
 */
#include "engine/selection/LitBranches.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

// Depth first, with an actor before those below it. Without `intoActors` the walk stops at the
// first actor on each way down, which may be the node itself; actors nested in it are then not
// listed.
void CollectBranchActors(CLitAssyNode* node, std::vector<CLitActor*>& actors, bool intoActors) {
    const CLitAssyGroup* const group = node ? node->AsGroup() : nullptr;
    if (!group) return;
    if (CLitActor* const actor = node->AsActor()) {
        actors.push_back(actor);
        if (!intoActors) return;
    }
    for (CLitAssyNode& child : group->GetChildren())
        CollectBranchActors(&child, actors, intoActors);
}

void AppendBranchActorsUnique(CLitAssyNode* node, std::vector<CLitActor*>& actors,
                              bool intoActors) {
    // Taken before the walk, so the new ones are compared with what the caller had. Earlier
    // entries keep their places.
    const std::unordered_set<const CLitActor*> known(actors.begin(), actors.end());
    std::vector<CLitActor*> branch;
    CollectBranchActors(node, branch, intoActors);
    for (CLitActor* const actor : branch)
        if (!known.contains(actor)) actors.push_back(actor);
}

/// An assembly is selected with its parts, and with what it lacks.
static void AddMissing(CLitAssyNode* node, CLitSelection& selection) {
    // Actors lack nothing in this sense and end here, as does null.
    CLitAssyGroup* const assembly = node && !node->IsActor() ? node->AsGroup() : nullptr;
    if (!assembly) return;
    selection.AddMissing(*assembly);
    std::vector<CLitAssyNode*> nodes;
    assembly->CollectNodes(nodes);
    for (CLitAssyNode* const below : nodes)
        if (CLitAssyGroup* const group = below->AsGroup(); group && LitLacksContent(*group))
            selection.AddMissing(*group);
}

void CollectBranchSelection(CLitAssyNode* node, CLitSelection& selection, bool intoActors) {
    AddMissing(node, selection);
    std::vector<CLitActor*> actors;
    CollectBranchActors(node, actors, intoActors);
    for (CLitActor* const actor : actors)
        selection.Add(actor);
}

// The walk also goes on through groups that AsKGroup turns down; they are left out themselves, but
// not what is below them.
void CollectGroups(CLitAssyNode* node, CLitSelection& selection, bool recursive) {
    if (!node || !node->AsGroup()) return;
    if (node->AsKGroup()) selection.Add(node);
    if (recursive)
        for (CLitAssyNode& child : node->AsGroup()->GetChildren())
            CollectGroups(&child, selection, true);
}

// Works in turn with AddDescendants, which calls back for each child. The node itself is added
// even when it is no group.
void AddBranchToSelection(CLitAssyNode* node, CLitSelection& selection, bool recursive) {
    if (!node) return;
    selection.Add(node);
    if (recursive) AddDescendants(node, selection);
}

void AddDescendants(CLitAssyNode* node, CLitSelection& selection) {
    if (!node || !node->AsGroup()) return;
    // Children that aren't groups are left out.
    for (CLitAssyNode& child : node->AsGroup()->GetChildren())
        if (child.AsGroup()) AddBranchToSelection(&child, selection, true);
}

/// Nothing else can be selected for it.
static bool AwaitsAllParts(CLitAssyNode* node) {
    std::vector<CLitActor*> actors;
    CollectBranchActors(node, actors, false);
    // A single actor is enough to say no, since the node can then be expanded to something.
    if (!node || !node->AsGroup() || !actors.empty()) return false;
    std::vector<CLitAssyNode*> nodes;
    node->AsGroup()->CollectNodes(nodes);
    return std::ranges::any_of(nodes, [](CLitAssyNode* below) {
        const CLitAssyGroup* const group = below->AsGroup();
        return group && LitLacksContent(*group);
    });
}

// Objects that aren't nodes become null here and add nothing; ToSelectionMode puts them back.
LitRef<CLitSelection> ExpandToActors(const CLitSelection& selection) {
    const auto result = LitMake<CLitSelection>();
    for (const LitRef<CLitModifiable>& group : selection.GetMissing())
        result->AddMissing(*group);
    for (const LitRef<CLitModifiable>& object : selection.GetObjects()) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
        // Expanding such a node would give no actor at all, so it stays in the selection itself.
        if (AwaitsAllParts(node))
            result->Add(node);
        else
            CollectBranchSelection(node, *result, false);
    }
    return result;
}

LitRef<CLitSelection> ToAssemblyLevel(const CLitSelection& selection) {
    // A set, because several parts of one assembly lead to the same group.
    std::unordered_set<CLitKAssyGroup*> assemblies;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects()) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
        CLitAssyGroup* group = node ? node->AsKGroup() : nullptr;
        // Only actors climb, up to the nearest assembly; without one the group ends as null and is
        // dropped. Other groups stand for themselves.
        if (group && group->IsActor())
            while (group && !group->IsAssembly())
                group = group->GetParent();
        if (group && group->AsKGroup()) assemblies.insert(group->AsKGroup());
    }
    const auto result = LitMake<CLitSelection>();
    // With a part of A and a part of B selected, and B below A, both assemblies are found but only
    // A is added.
    for (CLitKAssyGroup* const group : KeepTopLevel({assemblies.begin(), assemblies.end()}))
        result->Add(group);
    return result;
}

// Objects that aren't groups don't count against it, so this also holds for an empty selection or
// one of views alone.
static bool HoldsSpecialActorsOnly(const CLitSelection& selection) {
    return std::ranges::all_of(selection.GetObjects(), [](const LitRef<CLitModifiable>& object) {
        const auto* const group = dynamic_cast<CLitAssyGroup*>(object.get());
        return !group || (group->IsActor() && group->IsSpecialActor());
    });
}

/// An assembly without parts, as when the products in it are missing.
static bool HoldsOneEmptyGroup(const CLitSelection& selection) {
    if (selection.GetCount() != 1) return false;
    auto* const group = dynamic_cast<CLitAssyGroup*>(selection.GetObjects().begin()->get());
    std::vector<CLitActor*> actors;
    // A null group is fine here; it is turned down in the return.
    CollectBranchActors(group, actors, false);
    return group && actors.empty();
}

LitRef<CLitSelection> ToSelectionMode(const CLitSelection& selection, bool assemblies) {
    // These have nothing to convert to, so the caller gets a copy. In assembly mode an empty group
    // still goes through ToAssemblyLevel.
    if (HoldsSpecialActorsOnly(selection) || (!assemblies && HoldsOneEmptyGroup(selection)))
        return LitMake<CLitSelection>(selection);
    const LitRef<CLitSelection> result =
        assemblies ? ToAssemblyLevel(selection) : ExpandToActors(selection);
    // Views, viewports and the like have no other form.
    for (const LitRef<CLitModifiable>& object : selection.GetObjects())
        if (!dynamic_cast<CLitAssyNode*>(object.get())) result->Add(object.get());
    return result;
}

/// Returns whether the objects hold all parts of the branch.
static bool JoinBranch(CLitAssyNode& node, const CLitSelection::ObjectSet& objects,
                       std::vector<CLitAssyNode*>& joined) {
    // A selected node stands for its whole branch, so selected nodes below it don't appear in the
    // result.
    if (objects.contains(LitRef<CLitModifiable>(&node))) {
        joined.push_back(&node);
        return true;
    }
    const CLitAssyGroup* const group = node.AsGroup();
    // Special actors and nodes that aren't groups needn't be selected for the group around them to
    // be whole.
    if (!group || group->IsSpecialActor()) return true;
    const std::size_t first = joined.size();
    // An actor that isn't selected itself makes the branch incomplete, even if all its children
    // are selected.
    bool isWhole = !node.AsActor();
    // The call stands before `&&` so that later children are still visited, and their selected
    // nodes collected, after one has failed.
    for (CLitAssyNode& child : group->GetChildren())
        isWhole = JoinBranch(child, objects, joined) && isWhole;
    // Two selected parts P1 and P2 that fill G become G. If P1 is the only entry, it stays P1, but
    // G still counts as whole for the group above. Roots are never put in place of their parts.
    if (isWhole && joined.size() > first + 1 && !node.AsRoot()) {
        joined.resize(first);
        joined.push_back(&node);
    }
    return isWhole;
}

CLitSelection::ObjectSet JoinWholeGroups(const CLitSelection::ObjectSet& objects) {
    // Each tree is walked once, however many of its nodes are selected.
    std::set<CLitAssyNode*> roots;
    for (const LitRef<CLitModifiable>& object : objects)
        if (auto* const node = dynamic_cast<CLitAssyNode*>(object.get()))
            roots.insert(node->GetRoot());
    std::vector<CLitAssyNode*> joined;
    for (CLitAssyNode* const root : roots)
        JoinBranch(*root, objects, joined);
    return {joined.begin(), joined.end()};
}

std::vector<CLitKAssyGroup*> ListAwaited(const CLitSelection& selection,
                                         const CLitAssyGroup& tree) {
    // Several handles may lead to one group; it is listed once, in no particular order.
    std::unordered_set<CLitKAssyGroup*> groups;
    for (const LitRef<CLitHandle>& handle : selection.GetHandles()) {
        CLitAssyNode* const node = tree.FindOrAwait(handle->GetName());
        CLitKAssyGroup* const group = node ? node->AsKGroup() : nullptr;
        if (group && LitLacksContent(*group)) groups.insert(group);
    }
    return {groups.begin(), groups.end()};
}

// Drops each group that has another of the list somewhere above it; the rest keep their order.
std::vector<CLitKAssyGroup*> KeepTopLevel(const std::vector<CLitKAssyGroup*>& groups) {
    std::unordered_set<const CLitAssyGroup*> parents;
    // A group without children can't be above another one. If none has any, the climb below is
    // skipped altogether.
    for (const CLitKAssyGroup* const group : groups)
        if (group->HasChildren()) parents.insert(group);
    std::vector<CLitKAssyGroup*> top;
    for (CLitKAssyGroup* const group : groups) {
        const CLitAssyGroup* above = parents.empty() ? nullptr : group->GetParent();
        while (above && !parents.contains(above))
            above = above->GetParent();
        if (!above) top.push_back(group);
    }
    return top;
}

// The order stays that of `actors`; an empty `kept` clears the list.
void KeepEntriesIn(std::vector<CLitActor*>& actors, const std::vector<CLitActor*>& kept) {
    const std::unordered_set<const CLitActor*> known(kept.begin(), kept.end());
    std::erase_if(actors, [&known](const CLitActor* actor) { return !known.contains(actor); });
}

void SpareLights(std::vector<CLitActor*>& actors) {
    const auto isLight = [](const CLitActor* actor) { return actor->IsLight(); };
    // A list of lights alone stays, so that lights can still be worked on when nothing else is
    // there.
    if (!std::ranges::all_of(actors, isLight)) std::erase_if(actors, isLight);
}

bool IsOfProduct(const CLitActor& actor) {
    return !actor.HasKind(LIT_KINDS_SPECIAL | LIT_KIND_AXIS | LIT_KIND_POINT | LIT_KIND_TARGET);
}

bool IsOfAssembly(const CLitActor& actor) {
    // The flags are in a class that CLitActor needn't derive from, hence the cast at run time. A
    // special actor without them doesn't belong.
    const auto* const flags = dynamic_cast<const CLitTreeCtrlViz*>(&actor);
    return !actor.IsSpecialActor() || (flags && flags->IsAlwaysListed());
}

// A cutting plane without any opacity still cuts.
bool IsSeen(const CLitActor& actor) {
    return actor.IsVisible() && (actor.IsCuttingPlane() || actor.GetEffectiveAlpha() != 0);
}

bool IsBranchSeen(CLitKAssyGroup& group) {
    std::vector<CLitActor*> actors;
    CollectBranchActors(&group, actors, false);
    // A branch without actors counts as seen, so empty groups aren't filtered out by KeepSeen.
    return actors.empty() ||
           std::ranges::any_of(actors, [](const CLitActor* actor) { return IsSeen(*actor); });
}

bool AreHandlesSeen(CLitKAssyGroup& group) {
    // An overlay goes by its own visibility, whatever its actors say.
    return group.Is2dOverlay() ? group.IsVisible() : IsBranchSeen(group);
}

// Removes what fails the test, but only if something passes: a seen and a hidden object leave the
// seen one, while two hidden ones both stay. A list that had entries never becomes empty.
template <class T>
static void KeepIfAny(std::vector<T*>& objects, bool (*test)(T&)) {
    const auto isKept = [test](T* object) { return test(*object); };
    if (std::ranges::any_of(objects, isKept)) std::erase_if(objects, std::not_fn(isKept));
}

void KeepSeen(std::vector<CLitActor*>& actors) {
    // IsSeen takes a const reference, so its address doesn't fit the test's type; the lambda does,
    // and needs T spelled out.
    KeepIfAny<CLitActor>(actors, [](CLitActor& actor) { return IsSeen(actor); });
}

void KeepSeen(std::vector<CLitKAssyGroup*>& groups) { KeepIfAny(groups, &IsBranchSeen); }

void KeepProduct(std::vector<CLitActor*>& actors) {
    KeepIfAny<CLitActor>(actors, [](CLitActor& actor) { return IsOfProduct(actor); });
}

void RemoveAccompanying(CLitSelection::ObjectSet& objects) {
    const auto isPart = [](const LitRef<CLitModifiable>& object) {
        const auto* const actor = dynamic_cast<const CLitActor*>(object.get());
        return actor && IsOfProduct(*actor);
    };
    // Without a part of the product the others were selected for their own sake, and nothing is
    // removed.
    if (std::ranges::none_of(objects, isPart)) return;
    std::erase_if(objects, [&](const LitRef<CLitModifiable>& object) {
        const auto* const actor = dynamic_cast<const CLitActor*>(object.get());
        // Special actors that aren't always listed stay, as do objects that aren't actors.
        return actor && IsOfAssembly(*actor) && !IsOfProduct(*actor);
    });
}
