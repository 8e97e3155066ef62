#include "engine/commands/edit/LitKCmdKineUpdate.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"

#include <algorithm>
#include <utility>

namespace {

CLitKAssyGroup* ParentOf(const CLitAssyNode& node) {
    CLitAssyGroup* const parent = node.GetParent();
    return parent ? parent->AsKGroup() : nullptr;
}

LitRef<CLitPropLocation> MakeLocation(const CLitLocation& location) {
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    property->SetValue(location);
    return property;
}

/// Calls `visit` with every group that the mechanisms place, and its link.
template <class Visit>
void ForEachGroup(const std::vector<LitRef<CLitIKSystem>>& systems, Visit visit) {
    for (const LitRef<CLitIKSystem>& system : systems) {
        if (!system->IsEnabled()) continue;
        for (const LitRef<CLitKineLink>& link : system->GetNodes())
            if (CLitAssyGroup* group = link->GetGroup()) visit(*group->AsKGroup(), *link);
    }
}

} // namespace

bool CLitKinematicManager::StartFreeDragging() {
    m_bFreeDragging = true;
    m_pVornic->RedrawAll();
    return RebuildKinematics();
}

void CLitKinematicManager::StopFreeDragging() {
    m_bFreeDragging = false;
    m_grabbedGroup.reset();
    Clear();
    m_pVornic->RedrawAll();
}

void CLitKinematicManager::Clear() {
    m_goals.clear();
    m_systemOfGroup.clear();
    m_systems.clear();
    SetDone(true);
}

bool CLitKinematicManager::RebuildKinematics() {
    m_bRebuildRequested = false;
    Clear();
    if (Build()) return true;
    Clear();
    return false;
}

bool CLitKinematicManager::Build() {
    for (const LitRef<CLitKineLink>& link : m_links)
        link->m_bPinned = false;

    const auto isDragged = [this](const CLitKAssyGroup* group) {
        return m_goals.count(group) != 0;
    };
    for (CLitKAssyGroup* group : GetDraggedGroups()) {
        const CLitKineLink& link = *group->GetKineLink();
        const sglMatrixf& world = group->GetWorldFrame().GetMatrix();
        bool follows = false;
        for (CLitKAssyGroup* above = ParentOf(*group); above && !follows; above = ParentOf(*above))
            follows = isDragged(above);
        if (follows) group->GetKineLink()->m_bPinned = true;
        AddGoal(group, link.m_bGrabbed && !follows
                           ? world * sglMatrixf::translation(link.m_grabPoint)
                           : world);
    }
    if (m_goals.empty()) return false;

    for (const LitRef<CLitIKSystem>& system : m_systems)
        system->Solve();
    ApplySolution();
    m_pVornic->RedrawAll();
    return true;
}

// The linked ones of the selection. Outer groups come first: what is dragged with them only keeps
// its place on them.
std::vector<CLitKAssyGroup*> CLitKinematicManager::GetDraggedGroups() const {
    const CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!selections || m_links.empty()) return {};
    if (m_grabbedGroup && !selections->GetSelection()->Contains(m_grabbedGroup.get()))
        return {m_grabbedGroup.get()};
    std::vector<std::pair<int, CLitKAssyGroup*>> groups;
    for (const LitRef<CLitModifiable>& object : selections->GetSelection()->GetObjects()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        if (group && group->IsLinked()) groups.emplace_back(group->GetDepth(), group);
    }
    std::stable_sort(groups.begin(), groups.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<CLitKAssyGroup*> sorted;
    for (const auto& [depth, group] : groups)
        sorted.push_back(group);
    return sorted;
}

// The mechanism that moves the group, with the group's link and those above it.
CLitIKSystem* CLitKinematicManager::Attach(CLitKAssyGroup* group) {
    const auto known = m_systemOfGroup.find(group);
    if (known != m_systemOfGroup.end()) return known->second;
    CLitIKSystem* system = nullptr;
    if (!group->IsLinked()) {
        // The fixed base of a mechanism.
        const auto base = LitMake<CLitIKSystem>();
        const auto node = LitMake<CLitKineNode>(group);
        node->SetRest(group->GetWorldLocation());
        base->SetRootNode(node);
        m_systems.push_back(base);
        system = base.get();
    } else if (CLitKAssyGroup* parent = ParentOf(*group); parent && (system = Attach(parent))) {
        group->GetKineLink()->SetLocation(group->GetWorldLocation());
        system->AddNode(group->GetKineLink());
    }
    m_systemOfGroup[group] = system;
    return system;
}

void CLitKinematicManager::AddGoal(CLitKAssyGroup* group, const sglMatrixf& start) {
    CLitIKSystem* const system = Attach(group);
    if (!system || m_goals.count(group)) return;
    const auto goal = LitMake<CLitKineGoal>();
    goal->SetLink(group->GetKineLink());
    goal->SetStart(start);
    system->AddGoal(goal);
    m_goals[group] = {goal, system};
}

void CLitKinematicManager::SetGrabPoint(CLitKAssyGroup* group, const sglVec3f& point) {
    for (const LitRef<CLitKineLink>& link : m_links)
        link->m_bGrabbed = false;
    if (CLitKineLink* link = group->GetKineLink()) {
        link->m_bGrabbed = true;
        link->m_grabPoint = point;
    }
    m_grabbedGroup = group;
    RebuildKinematics();
}

void CLitKinematicManager::DragLinkedGroup(CLitKAssyGroup* group, const sglMatrixf& transform) {
    const auto place = m_goals.find(group);
    if (place == m_goals.end()) return;
    const DragGoal& dragged = place->second;
    dragged.m_goal->SetTarget(transform * dragged.m_goal->GetStart());
    dragged.m_pSystem->SetNeedsSolution();
    SetDone(false);
}

std::vector<LitRef<CLitKineGoal>>
CLitKinematicManager::CollectDragChain(CLitKAssyGroup* group) const {
    const auto place = m_goals.find(group);
    if (place == m_goals.end()) return {};
    return place->second.m_pSystem->GetGoals();
}

void CLitKinematicManager::PropagateDrag(CLitKAssyGroup* group, const sglMatrixf& transform,
                                         const std::vector<LitRef<CLitKineGoal>>& chain) {
    for (const LitRef<CLitKineGoal>& goal : chain) {
        CLitAssyGroup* const held = goal->GetLink() ? goal->GetLink()->GetGroup() : nullptr;
        const CLitAssyGroup* above = held ? held->GetParent() : nullptr;
        while (above && above != group)
            above = above->GetParent();
        if (above) DragLinkedGroup(held->AsKGroup(), transform);
    }
}

void CLitKinematicManager::Step() {
    for (const LitRef<CLitIKSystem>& system : m_systems)
        if (system->IsEnabled() && system->NeedsSolution()) system->Solve();
    ApplySolution();
    SetDone(true);
}

void CLitKinematicManager::ApplySolution() {
    ForEachGroup(m_systems, [](CLitKAssyGroup& group, const CLitKineLink& link) {
        group.SetLocation(MakeLocation(link.GetSolvedLocation()).get());
    });
    PublishPlaces();
}

void CLitKinematicManager::PublishPlaces() {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (CLitKAssyRoot* root = scene ? scene->GetAssyRoot() : nullptr) root->PublishChanges();
}

void CLitKinematicManager::CommitDrag() {
    const auto changes = LitMake<CLitPropertyMap>();
    CommitDragInto(*changes);
}

void CLitKinematicManager::CommitDragInto(CLitPropertyMap& changes) {
    CLitCommandManager* const commands = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    if (!commands) return;
    ForEachGroup(m_systems, [&changes](CLitKAssyGroup& group, const CLitKineLink& link) {
        changes.SetProperty(&group, MakeLocation(link.GetSolvedLocation()));
    });
    if (changes.IsEmpty()) return;
    // The command takes down where the groups stand, and undo leads there.
    ForEachGroup(m_systems, [](CLitKAssyGroup& group, const CLitKineLink& link) {
        group.SetLocation(MakeLocation(link.GetRestLocation()).get());
    });
    PublishPlaces();
    LitTakeAlong(changes);
    const auto command = LitMake<CLitKCmdKineUpdate>(m_pVornic);
    command->SetMap(changes);
    commands->PushCommand(command);
    m_grabbedGroup.reset();
    // Escape takes back nothing that is in the history.
    Clear();
    PublishPlaces();
}

void CLitKinematicManager::OnSelectionChanged(CLitObject*, CLitSelection*) {
    m_grabbedGroup.reset();
    RequestRebuild();
}

void CLitKinematicManager::ResetToBuildPose() {
    const auto hasMoved = [](const LitRef<CLitIKSystem>& system) { return system->HasMoved(); };
    if (!m_bFreeDragging || std::none_of(m_systems.begin(), m_systems.end(), hasMoved)) return;
    for (const LitRef<CLitIKSystem>& system : m_systems)
        system->Reset();
    ApplySolution();
    m_grabbedGroup.reset();
    Clear();
}
