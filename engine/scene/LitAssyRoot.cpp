/*
 * Keeps an index of names and a list of marked nodes for the tree below, and hands out the marks
 * in one pass. Marks collect in m_changed until PublishChanges takes the list, applies it from the
 * top down through PublishNode and then tells the observers. Nodes marked during that pass land in
 * the emptied list and wait for the next one.
 */
#include "engine/scene/LitAssyRoot.h"

#include "engine/scene/LitObjGlobalServer.h"
#include "Fennix/LitModifier.h"

#include <utility>

namespace {

// Calls the function for the node and everything below it, parents first.
template <class Function>
void Visit(CLitAssyNode& node, const Function& function) {
    // The function must not add or take out nodes, since the children are being iterated around
    // it.
    function(node);
    if (CLitAssyGroup* group = node.AsGroup())
        for (CLitAssyNode& child : group->GetChildren())
            Visit(child, function);
}

} // namespace

CLitAssyRoot::CLitAssyRoot() {
    SetDisplayName(QStringLiteral("Root"));
    SetName(QStringLiteral("-1"));
}

CLitAssyRoot::~CLitAssyRoot() {
    if (m_pServer) m_pServer->OnRootGone(this);
}

void CLitAssyRoot::AppendPropertyCaptions(std::vector<QString>& captions) const {
    captions.push_back(
        const_cast<CLitAssyRoot*>(this)->MakeNameModifier()->GetProperty()->GetLabelAndName());
}

// Below a parent the index stays empty. Once the parent is gone, it is filled again from the
// children, so the root itself is never filed here.
void CLitAssyRoot::SetParent(CLitAssyGroup* parent) {
    CLitAssyGroup::SetParent(parent);
    m_names.Clear();
    m_changed.clear();
    if (parent) return;
    for (CLitAssyNode& child : GetChildren())
        FileBranch(&child);
}

void CLitAssyRoot::FileName(CLitAssyNode* node) {
    m_names.Add(node, node->GetPathName());
    if (m_pServer) m_pServer->BindHandles(node, QString());
}

void CLitAssyRoot::ForgetName(CLitAssyNode* node) { m_names.Remove(node, node->GetPathName()); }

void CLitAssyRoot::FileBranch(CLitAssyNode* top) {
    Visit(*top, [this](CLitAssyNode& node) { FileName(&node); });
}

void CLitAssyRoot::ForgetBranch(CLitAssyNode* top) {
    Visit(*top, [this](CLitAssyNode& node) { ForgetName(&node); });
}

void CLitAssyRoot::OnNodeMarked(CLitAssyNode* node) {
    // The root knows its own marks.
    if (node != this) m_changed.emplace_back(node);
    OnChangesPending();
}

void CLitAssyRoot::OnBranchAdded(CLitAssyNode* top) {
    FileBranch(top);
    OnStructureChanged();
    OnNodeMarked(top);
}

void CLitAssyRoot::OnBranchRemoved(CLitAssyNode* top) {
    ForgetBranch(top);
    // PublishNode walks with plain pointers, so a branch taken out meanwhile is kept alive until
    // the pass ends.
    if (m_bPublishing) m_removed.emplace_back(top);
    OnStructureChanged();
    OnChangesPending();
}

void CLitAssyRoot::OnStructureChanged() {
    m_bStructureChanged = true;
    ++m_nStructureVersion;
}

// Whether any node was applied.
bool CLitAssyRoot::PublishNode(CLitAssyNode& node, std::uint8_t inheritedMarks) {
    const std::uint8_t marks = node.m_nMarks |= inheritedMarks;
    // An unmarked node ends the descent even when something below it is marked; PublishChanges
    // reaches such nodes through its own list.
    if (!marks) return false;
    bool applied = false;
    if (!node.WaitsForSceneUpdate()) {
        node.ApplyPendingChanges();
        node.m_nMarks = 0;
        applied = true;
    }
    CLitAssyGroup* const group = node.AsGroup();
    if (!group) return applied;
    for (CLitAssyNode* child = group->GetFirstChild(); child;) {
        CLitAssyNode* const next = child->GetNext();
        // The children get the marks even when this node itself still waits and keeps its own.
        applied |= PublishNode(*child, marks);
        if (next && next->m_pParent != group) {
            // Somebody took it out, and with it the way to those behind it.
            for (CLitAssyNode& other : group->GetChildren())
                other.SetDirty(marks);
            break;
        }
        child = next;
    }
    return applied;
}

bool CLitAssyRoot::PublishChanges() {
    if (m_bPublishing || !HasPendingChanges()) return false;
    m_bPublishing = true;
    std::vector<LitRef<CLitAssyNode>> changed = std::exchange(m_changed, {});
    // Their bounds change with the nodes' places.
    std::vector<LitRef<CLitAssyGroup>> parentsOfMoved;
    for (const LitRef<CLitAssyNode>& node : changed) {
        CLitAssyGroup* const parent = node->m_pParent;
        // Only neighbours in the list are compared: children of P, P, Q, P give P, Q, P, and P is
        // told twice.
        if (parent && node->m_nMarks & LIT_NODE_LOCATION &&
            (parentsOfMoved.empty() || parentsOfMoved.back() != parent))
            parentsOfMoved.emplace_back(parent);
    }

    bool applied = PublishNode(*this, 0);
    if (applied) changed.emplace_back(this);
    for (const LitRef<CLitAssyNode>& node : changed) {
        if (!node->m_nMarks) continue;
        // What is above goes first, and then reaches this node.
        CLitAssyNode* first = node.get();
        // Finds the highest marked ancestor that can be applied. With B and its child C both
        // marked, C's entry starts at B, which passes its marks down to C; B's own entry then
        // finds no marks and is skipped. A walk that doesn't end at this root means that the node
        // has left the tree.
        CLitAssyNode* top = first;
        while (CLitAssyNode* const parent = top->m_pParent) {
            if (parent->m_nMarks && !parent->WaitsForSceneUpdate()) first = parent;
            top = parent;
        }
        if (top == this) applied |= PublishNode(*first, 0);
    }
    for (const LitRef<CLitAssyGroup>& parent : parentsOfMoved)
        parent->OnChildrenChanged();
    m_bPublishing = false;
    // A node added or removed is news for the observers even when no mark was applied.
    applied |= std::exchange(m_bStructureChanged, false);
    m_removed.clear();
    if (!applied) return false;
    // An observer may publish further changes.
    changed.swap(m_updated);
    Send(&CLitIObsAssy::OnNodesUpdated, this);
    changed.swap(m_updated);
    return true;
}
