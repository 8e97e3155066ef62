/*
 * Answers what is selected, without changing the selection. One kind of query filters the objects
 * of the selection itself by class and then by a test on the actor. The other starts from the
 * selected groups and collects the actors in their branches, so it also finds actors that aren't
 * selected themselves. The queries for unselected actors build on the second kind and subtract its
 * result from the actors of the scene.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"

#include <algorithm>

// What is selected, by kind and by branch.

namespace {

using SelectedActors = CLitKSelectionManager::Actors;

// Objects of other classes are skipped, so the result holds no null. With two actors and a
// viewport selected, T = CLitActor gives the two actors.
template <class T>
std::vector<T*> GetMembersOfClass(const CLitSelection& selection) {
    std::vector<T*> members;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects())
        if (T* const member = dynamic_cast<T*>(object.get())) members.push_back(member);
    return members;
}

// Stops at the first match and builds no list, unlike GetMembersOfClass.
template <class T>
bool HasMemberOfClass(const CLitSelection& selection) {
    return std::ranges::any_of(selection.GetObjects(), [](const LitRef<CLitModifiable>& object) {
        return dynamic_cast<T*>(object.get()) != nullptr;
    });
}

// Works on its own copy of the list. The test gets a reference, so the list must not contain null.
template <class Test>
SelectedActors KeepActorsIf(SelectedActors actors, Test test) {
    std::erase_if(actors, [&test](const CLitActor* actor) { return !test(*actor); });
    return actors;
}

// Gives an empty list when there is no document core or no scene manager.
SelectedActors GetOtherActors(const CLitKSelectionManager& manager, LitActorCategory category,
                              std::uint32_t excludedKinds) {
    CLitSceneManager* const scene =
        manager.GetVornic() ? manager.GetVornic()->GetSceneManager() : nullptr;
    if (!scene) return {};
    // Branches count here: an actor below a selected group is treated as selected, though the
    // selection holds just the group.
    const std::set<CLitActor*> selected = manager.CollectSelectedActors();
    SelectedActors others = scene->GetActors(category);
    std::erase_if(others, [&](CLitActor* actor) {
        return actor->HasKind(excludedKinds) || selected.contains(actor);
    });
    return others;
}

} // namespace

SelectedActors CLitKSelectionManager::GetSelectedActors() const {
    return GetMembersOfClass<CLitActor>(*GetSelection());
}

CLitKSelectionManager::Groups CLitKSelectionManager::GetSelectedGroups() const {
    return GetMembersOfClass<CLitKAssyGroup>(*GetSelection());
}

// The list is a copy, so narrowing it with KeepSeen leaves the selection alone.
CLitKSelectionManager::Groups CLitKSelectionManager::GetSeenGroups() const {
    Groups groups = GetSelectedGroups();
    KeepSeen(groups);
    return groups;
}

std::set<CLitKAssyGroup*> CLitKSelectionManager::GetSelectedGroupSet() const {
    const Groups groups = GetSelectedGroups();
    return {groups.begin(), groups.end()};
}

// Filters by CLitAssyGroup, whereas GetSelectedGroupSet filters by CLitKAssyGroup.
std::set<CLitAssyGroup*> CLitKSelectionManager::GetSelectedAssyGroupSet() const {
    const auto groups = GetMembersOfClass<CLitAssyGroup>(*GetSelection());
    return {groups.begin(), groups.end()};
}

SelectedActors CLitKSelectionManager::GetSelectedActorsByVisibility(std::int32_t mode) const {
    return KeepActorsIf(GetSelectedActors(), [mode](const CLitActor& actor) {
        return actor.GetVisibilityMode() == mode;
    });
}

// Leaves out the compass as well as cameras.
SelectedActors CLitKSelectionManager::GetSelectedActorsExceptCameras() const {
    return KeepActorsIf(GetSelectedActors(), [](const CLitActor& actor) {
        return !actor.HasKind(LIT_KIND_CAMERA | LIT_KIND_COMPASS);
    });
}

// A curve length of 0 still counts as a curve; a negative one doesn't, unless the geometry is a
// pipe.
SelectedActors CLitKSelectionManager::GetSelectedCurves() const {
    return KeepActorsIf(GetSelectedActors(), [](const CLitActor& actor) {
        return actor.GetCurveLength() >= 0 || actor.GetGeometryType() == LIT_GEOMETRY_PIPE;
    });
}

SelectedActors CLitKSelectionManager::GetSelectedCuttingPlanes() const {
    return KeepActorsIf(GetSelectedActors(),
                        [](const CLitActor& actor) { return actor.IsCuttingPlane(); });
}

bool CLitKSelectionManager::HasSelectedActor() const {
    return HasMemberOfClass<CLitActor>(*GetSelection());
}

bool CLitKSelectionManager::HasSelectedGroup() const {
    return HasMemberOfClass<CLitKAssyGroup>(*GetSelection());
}

// A top-level group that is no actor is dropped, and nothing from below it takes its place.
SelectedActors CLitKSelectionManager::GetTopLevelSelectedActors() const {
    Actors actors;
    for (CLitKAssyGroup* const group : KeepTopLevel(GetSeenGroups()))
        if (CLitActor* const actor = group->AsActor()) actors.push_back(actor);
    return actors;
}

// The whole selection must consist of one object. A group selected together with a viewport gives
// null, as does a single object of another class.
CLitKAssyGroup* CLitKSelectionManager::GetSingleSelectedGroup() const {
    const CLitSelection::ObjectSet& objects = GetSelection()->GetObjects();
    return objects.size() == 1 ? dynamic_cast<CLitKAssyGroup*>(objects.begin()->get()) : nullptr;
}

// The set removes duplicates, which arise when a group and something in its branch are both
// selected.
std::set<CLitActor*> CLitKSelectionManager::CollectSelectedActors() const {
    Actors actors;
    for (CLitKAssyGroup* const group : GetSelectedGroups())
        CollectBranchActors(group, actors, false);
    return {actors.begin(), actors.end()};
}

// Special actors are removed after the branches are collected, so those inside a selected group
// go, too.
std::set<CLitActor*> CLitKSelectionManager::CollectSelectedParts() const {
    std::set<CLitActor*> parts = CollectSelectedActors();
    std::erase_if(parts, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
    return parts;
}

SelectedActors CLitKSelectionManager::CollectUnselectedActors() const {
    return GetOtherActors(*this, LitActorCategory::LIT_ALL,
                          LIT_KIND_CUTTING_PLANE | LIT_KIND_GROUND | LIT_KIND_COMPASS);
}

// Differs from CollectUnselectedActors in two ways: it asks for the visible category, and it
// doesn't exclude the compass.
SelectedActors CLitKSelectionManager::CollectUnselectedSceneActors() const {
    return GetOtherActors(*this, LitActorCategory::LIT_VISIBLE,
                          LIT_KIND_CUTTING_PLANE | LIT_KIND_GROUND);
}

CLitBBox CLitKSelectionManager::GetSelectionBounds() const {
    const std::set<CLitActor*> actors = CollectSelectedActors();
    return GetActorsWorldBox({actors.begin(), actors.end()});
}

// Narrows the caller's list to the selected branches, but only if a selected group other than the
// ignored one is no special actor. With nothing selected, or special actors alone, the list stays
// whole. Once there is such a group, the branches of selected special actors count as well.
void CLitKSelectionManager::KeepSelectedIn(Actors& actors, const CLitActor* ignored) const {
    Actors selected;
    bool hasProduct = false;
    for (CLitKAssyGroup* const group : GetSelectedGroups()) {
        if (group == ignored) continue;
        hasProduct |= !group->IsSpecialActor();
        CollectBranchActors(group, selected, false);
    }
    if (hasProduct) KeepEntriesIn(actors, selected);
}
