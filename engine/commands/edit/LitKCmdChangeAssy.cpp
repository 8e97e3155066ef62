#include "engine/commands/edit/LitKCmdChangeAssy.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

namespace {

std::int32_t GetLocationId() {
    static const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    return id;
}

/// Annotations stand in the world, and stay where they belong in the tree.
bool IsBound(const CLitKAssyGroup& group) {
    return group.IsSpecialActor() && !group.IsLight() && !group.IsCoordinateSystem() &&
           !group.IsPmi();
}

sglMatrixf GetSurroundings(const CLitKAssyGroup& group) {
    const CLitKAssyGroup* const parent = group.GetFrameParent();
    return parent ? parent->GetWorldFrame().GetMatrix() : sglIdentity<float>;
}

LitRef<CLitProperty> CopyMoved(const CLitProperty& property, const sglMatrixf& matrix) {
    const LitRef<CLitProperty> copy = LitClone(property);
    if (auto* const location = dynamic_cast<CLitPropLocation*>(copy.get())) {
        CLitLocation moved;
        moved.SetMoved(location->GetValue(), matrix);
        location->SetValue(moved);
    }
    return copy;
}

} // namespace

CLitKCmdChangeAssy::CLitKCmdChangeAssy(CLitVornic* core) : m_pVornic(core) {}

CLitKCmdChangeAssy::~CLitKCmdChangeAssy() = default;

std::size_t CLitKCmdChangeAssy::GetMemoryUsage() const {
    return CLitCmdChangeAssy::GetMemoryUsage() +
           m_before.size() * (sizeof(decltype(m_before)::value_type) + 2 * sizeof(void*));
}

void CLitKCmdChangeAssy::MoveActors(const CLitSelection& selection, CLitAssyGroup* parent) {
    const CLitKAssyGroup* const target = parent ? parent->AsKGroup() : nullptr;
    if (!m_pVornic || (target && (target->IsSpecialActor() || target->IsAxis()))) return;
    const bool isBusy = LitIsLoadingOnDemand(*m_pVornic);
    const bool isTargetLoaded =
        !parent || (parent->IsInstanceLoaded() && !CLitAssyGroup::IsBranchPartlyLoaded(parent));
    bool isLoaded = true;
    const auto move = [&](CLitAssyNode& node) {
        const CLitKAssyGroup* const group = node.AsKGroup();
        if (group && IsBound(*group)) return;
        if (isBusy || !node.AsGroup() ||
            (isTargetLoaded && !CLitAssyGroup::IsBranchPartlyLoaded(&node)))
            SetParent(&node, parent);
        else
            isLoaded = false;
    };

    std::set<CLitAssyGroup*> above;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects()) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
        if (!node) continue;
        if (node->GetParent())
            node->GetParent()->AddWithAncestors(above);
        else
            move(*node);
    }
    const auto visit = [&](const auto& visit, const CLitAssyGroup& group) -> void {
        for (CLitAssyNode& child : group.GetChildren()) {
            if (selection.Contains(&child)) move(child);
            if (above.contains(child.AsGroup())) visit(visit, *child.AsGroup());
        }
    };
    for (const CLitAssyGroup* group : above)
        if (!group->GetParent()) visit(visit, *group);
    if (!isLoaded) LitWarnNotLoaded("BranchNotFullyLoadedMoveActors");
}

// Placement

CLitKCmdChangeAssy::Placement CLitKCmdChangeAssy::GetPlacement(const CLitKAssyGroup& group) {
    const CLitProperty* const neutral = group.GetNeutralProperty(GetLocationId());
    const CLitTrack* const track = group.GetTrack(GetLocationId());
    // A copy of the keys: other commands change those of the track, and undo that elsewhere.
    const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
    return {group.GetLocalLocation(), neutral ? LitClone(*neutral) : nullptr,
            keys ? LitClone(*keys) : nullptr};
}

void CLitKCmdChangeAssy::SetPlacement(CLitKAssyGroup& group, const Placement& placement) {
    CLitPropertySet* const neutral = group.GetNeutralSet();
    if (placement.m_neutral)
        group.SetNeutralValue(placement.m_neutral.get());
    else if (neutral && neutral->RemoveProperty(GetLocationId()) && neutral->GetCount() == 0)
        group.SetNeutralSet(nullptr);
    if (CLitTrack* const track = group.GetTrack(GetLocationId()); track && placement.m_keys)
        track->SetKeyMap(LitClone(*placement.m_keys));
    group.SetLocalLocation(placement.m_location);
}

void CLitKCmdChangeAssy::MovePlacement(CLitKAssyGroup& group, const sglMatrixf& matrix) {
    if (!group.HasNeutralProperty(GetLocationId())) group.AddNeutralProperty(GetLocationId());
    Placement placement = GetPlacement(group);
    placement.m_location.ApplyMatrix(matrix);
    placement.m_neutral = CopyMoved(*placement.m_neutral, matrix);
    if (placement.m_keys) {
        const auto keys = LitMake<CLitKeyMap>();
        for (const auto& [time, key] : placement.m_keys->GetKeys())
            keys->AddKeyValue(time, CopyMoved(*key->GetValue(), matrix));
        placement.m_keys = keys;
    }
    SetPlacement(group, placement);
}

// Applying

bool CLitKCmdChangeAssy::DropSourcedTracks(CLitAssyNode& node) {
    std::vector<CLitAssyNode*> nodes{&node};
    if (CLitAssyGroup* const group = node.AsGroup()) {
        nodes.clear();
        group->CollectNodes(nodes);
    }
    for (const CLitAssyNode* const below : nodes)
        for (const auto& [id, track] : below->GetTracks())
            if (track->GetOrigin()) m_dropped.push_back(track);
    return node.RemoveSourcedTracks();
}

bool CLitKCmdChangeAssy::Apply() {
    if (!m_pVornic) return false;
    struct Moved {
        CLitKAssyGroup* m_pGroup;
        sglMatrixf m_surroundings;
    };
    std::vector<Moved> moved;
    std::set<CLitAssyGroup*> upToDate;
    const auto update = [&upToDate](CLitAssyGroup* group) {
        if (group && upToDate.insert(group).second) group->UpdateNow();
    };
    bool hasDropped = false, isSpecial = true, hasChildren = false;
    for (const Move& move : GetMoves()) {
        CLitAssyNode& node = *move.m_node;
        if (node.GetParent() == move.m_target.m_parent) continue;
        if (!m_bSwapped) hasDropped |= DropSourcedTracks(node);
        hasChildren |= node.HasChildren();
        CLitKAssyGroup* const group = node.AsKGroup();
        isSpecial &= group && IsBound(*group);
        if (!group) continue;
        update(node.GetParent());
        update(move.m_target.m_parent.get());
        moved.push_back({group, GetSurroundings(*group)});
    }
    const Change change = MoveNodes();

    for (const auto& [group, surroundings] : moved) {
        if (m_bSwapped) {
            if (const auto before = m_before.find(group); before != m_before.end())
                SetPlacement(*group, before->second);
        } else if (!m_bKeepLocalPlacement && !group->IsPointKind() && group->GetParent()) {
            CLitFrame present;
            present.SetMatrix(GetSurroundings(*group));
            if (present.GetMatrix() != surroundings)
                MovePlacement(*group, present.GetInverseMatrix() * surroundings);
        }
        group->SetDirty(LIT_NODE_ALL);
    }

    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    if (m_bSwapped && !m_dropped.empty() && keyframer) {
        keyframer->AddTracks(std::exchange(m_dropped, {}));
        hasDropped = true;
    }
    if (hasDropped && keyframer)
        keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, this, std::vector<CLitTrack*>());
    if (CLitScenarioManager* const manager = m_pVornic->GetScenarioManager();
        manager && hasChildren) {
        if (!m_bSwapped) m_bNeededReload = manager->IsModified();
        manager->SetModified(!m_bSwapped || m_bNeededReload);
    }
    Notify(change, isSpecial);
    if (m_bRefreshTime && keyframer && m_pVornic->IsAnimationMode()) keyframer->ReapplyTime();
    return true;
}

void CLitKCmdChangeAssy::Notify(const Change& change, bool isSpecial) {
    std::vector<CLitAssyNode*> nodes;
    for (const Move& move : GetMoves())
        if (CLitAssyGroup* const group = move.m_node->AsGroup(); group && !group->GetParent())
            group->CollectNodes(nodes);
    std::set<CLitKAssyGroup*> groups;
    std::vector<CLitActor*> actors;
    for (CLitAssyNode* const node : nodes) {
        if (CLitKAssyGroup* const group = node->AsKGroup()) groups.insert(group);
        if (CLitActor* const actor = node->AsActor()) actors.push_back(actor);
    }
    if (groups.empty())
        m_forgotten.Return(*m_pVornic, this);
    else
        m_forgotten.Remove(*m_pVornic, actors, groups);
    if (change.m_pRoot && !isSpecial)
        change.m_pRoot->Send(&CLitIObsAssy::OnAssyChanged, this, change.m_groups);
}

bool CLitKCmdChangeAssy::Swap() {
    m_bSwapped = !m_bSwapped;
    return CLitCmdChangeAssy::Swap();
}

void CLitKCmdChangeAssy::Capture() {
    CLitCmdChangeAssy::Capture();
    m_before.clear();
    for (const Move& move : GetMoves())
        if (const CLitKAssyGroup* const group = move.m_node->AsKGroup())
            m_before.emplace(group, GetPlacement(*group));
}
