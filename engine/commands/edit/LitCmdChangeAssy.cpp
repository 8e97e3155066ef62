/*
 * Moves nodes to other parents in the assembly tree, or out of it, as one change that can be
 * reversed. SetParent only notes targets, with one move per node. Capture then records where the
 * nodes stand, which must happen before Apply moves them. Swap exchanges targets and former
 * places, so that the next Apply leads back.
 */
#include "engine/commands/edit/LitCmdChangeAssy.h"

#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/storage/io/LitIO.h"

/// What is anchored to the groups goes where they are at rest.
static void TakeOut(CLitAssyGroup& parent, CLitAssyNode& node) {
    // The branch is listed before it's detached, because both loops need the same groups:
    // LeaveAtRest while they still hang on the parent, SendLocation once they are off.
    std::vector<CLitAssyNode*> nodes{&node};
    if (CLitAssyGroup* const group = node.AsGroup()) {
        nodes.clear();
        group->CollectNodes(nodes);
    }
    for (CLitAssyNode* const leaving : nodes)
        if (CLitKAssyGroup* const group = leaving->AsKGroup()) group->LeaveAtRest();
    parent.RemoveChild(&node);
    for (CLitAssyNode* const gone : nodes)
        if (CLitKAssyGroup* const group = gone->AsKGroup()) group->SendLocation();
}

CLitCmdChangeAssy::CLitCmdChangeAssy() = default;

CLitCmdChangeAssy::~CLitCmdChangeAssy() = default;

std::size_t CLitCmdChangeAssy::GetMemoryUsage() const {
    return m_moves.capacity() * sizeof(Move) +
           m_places.size() * (sizeof(decltype(m_places)::value_type) + 2 * sizeof(void*));
}

bool CLitCmdChangeAssy::SetParent(CLitAssyNode* node, CLitAssyGroup* parent) {
    static int s_nUnnamed = 0;
    if (!node || node->GetParent() == parent || node == parent) return false;
    // A group can't go below itself: that would close a ring and cut the branch off from the root.
    if (CLitAssyGroup* const group = node->AsGroup())
        if (parent && CLitAssyNode::IsInBranch(group, parent)) return false;
    if (node->GetPathName() == u"-1") node->SetName(CLitIO::NewIdString());
    // A node that is moved again keeps its entry and only gets another target. The map holds
    // indices, as pointers into the vector would break when it grows.
    const auto [place, isNew] = m_places.try_emplace(node, m_moves.size());
    if (isNew) m_moves.push_back({node, {}, {}});
    Place& target = m_moves[place->second].m_target;
    target.m_parent = parent;
    const QString& name = node->GetDisplayName();
    // Made up once, as "_Assy 0", "_Assy 1" and so on, and kept if the target changes again. Nodes
    // that are taken out need none.
    if (parent && !target.m_bHasDisplayName && (name.isEmpty() || name == u"Unknown")) {
        target.m_displayName = QStringLiteral("_Assy %1").arg(s_nUnnamed++);
        target.m_bHasDisplayName = true;
    }
    return true;
}

void CLitCmdChangeAssy::ClearMoves() {
    m_places.clear();
    m_moves.clear();
}

bool CLitCmdChangeAssy::IsTakenOut(const CLitAssyNode* node) const {
    // Searches upwards, so a node also counts as taken out if this was noted for a group above it.
    for (; node; node = node->GetParent())
        if (const auto place = m_places.find(node);
            place != m_places.end() && !m_moves[place->second].m_target.m_parent)
            return true;
    return false;
}

bool CLitCmdChangeAssy::PutInPlace(Move& move) {
    CLitAssyNode& node = *move.m_node;
    Place& target = move.m_target;
    CLitAssyGroup* const parent = target.m_parent.get();
    // False means that nothing was inserted, and MoveNodes then doesn't report the parent as
    // changed.
    if (parent && node.GetParent() == parent) return false;
    if (parent) {
        // Empty on the way forward, when the node keeps its own name; after Swap it's the captured
        // one.
        if (target.m_name.isEmpty()) target.m_name = node.GetPathName();
        // While it was away, a file that was merged may have brought one of that name.
        if (parent->FindChild(target.m_name)) target.m_name = CLitIO::NewIdString();
    }
    if (!target.m_name.isEmpty() && target.m_name != node.GetName()) node.SetName(target.m_name);
    if (target.m_bHasDisplayName) node.SetDisplayName(target.m_displayName);
    return parent && parent->AddChild(&node, target.m_next.get());
}

CLitCmdChangeAssy::Change CLitCmdChangeAssy::MoveNodes() {
    Change change;
    const auto note = [&change](CLitAssyGroup* group) {
        if (change.m_groups.insert(group).second && !change.m_pRoot)
            change.m_pRoot = group->GetAssyRoot();
    };
    // All nodes are detached before the first is inserted. If two nodes named "7" trade parents,
    // neither finds its name taken by the other and is renamed.
    for (const Move& move : m_moves) {
        CLitAssyGroup* const former = move.m_node->GetParent();
        if (!former || former == move.m_target.m_parent) continue;
        note(former);
        if (move.m_target.m_parent)
            former->RemoveChild(move.m_node.get());
        else
            TakeOut(*former, *move.m_node);
    }

    // The sibling behind a node comes before it.
    std::vector<bool> isPlaced(m_moves.size());
    std::vector<std::size_t> waiting;
    for (std::size_t first = 0; first < m_moves.size(); ++first) {
        // Follows the chain of next siblings and then places it from its end. With A before B
        // before C, the stack holds A, B, C; C goes in first, so that B and then A find their
        // sibling in place. Marking nodes when they are stacked ends the loop at a repeated node,
        // and also where the next sibling isn't moved itself, since the index stays the same.
        for (std::size_t i = first; !isPlaced[i];) {
            isPlaced[i] = true;
            waiting.push_back(i);
            const auto next = m_places.find(m_moves[i].m_target.m_next.get());
            if (next != m_places.end()) i = next->second;
        }
        for (; !waiting.empty(); waiting.pop_back())
            if (Move& move = m_moves[waiting.back()]; PutInPlace(move))
                note(move.m_target.m_parent.get());
    }
    return change;
}

bool CLitCmdChangeAssy::Apply() {
    const Change change = MoveNodes();
    // One message covers all moves, with the parents that lost or gained nodes.
    if (change.m_pRoot && IsNotifying())
        change.m_pRoot->Send(&CLitIObsAssy::OnAssyChanged, this, change.m_groups);
    return true;
}

void CLitCmdChangeAssy::MarkScenarios(CLitVornic& core) {
    CLitScenarioManager* const manager = core.GetScenarioManager();
    if (!manager) return;
    // Going forward, the flag is saved and then set. Going back, it gets its saved value: a tree
    // that was unmodified before is so again, and one that was modified stays modified.
    if (!m_bSwapped) m_bNeededReload = manager->IsTreeModified();
    manager->SetTreeModified(!m_bSwapped || m_bNeededReload);
}

bool CLitCmdChangeAssy::Swap() {
    m_bSwapped = !m_bSwapped;
    for (Move& move : m_moves)
        std::swap(move.m_target, move.m_before);
    return true;
}

void CLitCmdChangeAssy::Capture() {
    // The last field is taken from the target, so that undo puts the display name back only if the
    // move changes it.
    for (auto& [node, target, before] : m_moves) {
        before = {node->GetParent(), node->GetNext(), node->GetName(), node->GetDisplayName(),
                  target.m_bHasDisplayName};
    }
}
