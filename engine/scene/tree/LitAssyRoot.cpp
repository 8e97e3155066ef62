/*
 * Keeps the names and pending changes of a whole tree and publishes them. Marked nodes gather in
 * m_changed; PublishChanges starts at the topmost marked ones, and PublishNode and PublishChildren
 * call each other downwards, handing on the marks. What was applied goes to m_updated and is shown
 * to the observers at the end through m_announced. Branches that come or go pass through
 * OnBranchAdded and OnBranchRemoved, which keep m_names in step.
 */
#include "engine/scene/tree/LitAssyRoot.h"

#include "engine/scene/tree/LitObjGlobalServer.h"
#include "Fennix/property/LitModifier.h"

#include <utility>

namespace {

// Calls the function for the node and everything below it, parents first.
template <class Function>
void Visit(CLitAssyNode& node, const Function& function) {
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

// A root below another node files nothing, as GetAssyRoot then asks the top of the whole tree.
// Once it is a top again, it files everything below itself anew, but not itself.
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
    // m_waiting and m_updated hold plain pointers, so the whole branch is kept alive until the
    // publishing is through with them.
    if (m_bPublishing) Visit(*top, [this](CLitAssyNode& node) { m_removed.emplace_back(&node); });
    OnStructureChanged();
    OnChangesPending();
}

void CLitAssyRoot::OnStructureChanged() {
    m_bStructureChanged = true;
    ++m_nStructureVersion;
}

inline void CLitAssyRoot::PublishNode(CLitAssyNode& node, std::uint8_t inheritedMarks) {
    // The member is cleared below, so the children get their marks from this copy. A node that
    // waits for the scene update keeps the combined marks, and its children are still served.
    const std::uint8_t marks = node.m_nMarks |= inheritedMarks;
    if (!marks) return;
    if (!node.WaitsForSceneUpdate()) {
        node.ApplyPendingChanges();
        node.m_nMarks = 0;
        m_updated.push_back(&node);
    }
    CLitAssyGroup* const group = node.AsGroup();
    if (group && group->GetFirstChild()) PublishChildren(*group, marks);
}

void CLitAssyRoot::PublishChildren(CLitAssyGroup& group, std::uint8_t marks) {
    // m_waiting serves as a stack for all levels. With three children at 0 to 2, a nested group
    // puts its own from 3 on and cuts back to 3 at its end. Indices survive the reallocation that
    // such growth can cause; iterators wouldn't.
    const std::size_t first = m_waiting.size();
    if (marks != LIT_NODE_LOCATION || !group.CarryChildren(m_updated, m_waiting))
        for (CLitAssyNode& child : group.GetChildren())
            m_waiting.push_back(&child);
    // An observer may take any of them out meanwhile.
    for (std::size_t i = first; i < m_waiting.size(); ++i)
        if (m_waiting[i]->m_pParent == &group) PublishNode(*m_waiting[i], marks);
    m_waiting.resize(first);
    if (marks & LIT_NODE_LOCATION) group.OnChildrenFollowed();
}

bool CLitAssyRoot::PublishChanges() {
    if (m_bPublishing || !HasPendingChanges()) return false;
    m_bPublishing = true;
    // Emptied first, so that nodes marked meanwhile land in a fresh list for the next publishing.
    const std::vector<LitRef<CLitAssyNode>> changed = std::exchange(m_changed, {});
    // Their bounds change with the nodes' places.
    std::vector<LitRef<CLitAssyGroup>> parentsOfMoved;
    // Has to run before the marks are cleared. Only neighbours are compared: the parents P, P, Q,
    // P give P, Q, P.
    for (const LitRef<CLitAssyNode>& node : changed) {
        CLitAssyGroup* const parent = node->m_pParent;
        if (parent && node->m_nMarks & LIT_NODE_LOCATION &&
            (parentsOfMoved.empty() || parentsOfMoved.back() != parent))
            parentsOfMoved.emplace_back(parent);
    }

    PublishNode(*this, 0);
    for (const LitRef<CLitAssyNode>& node : changed) {
        if (!node->m_nMarks) continue;
        // What is above goes first, and then reaches this node.
        CLitAssyNode* first = node.get();
        CLitAssyNode* top = first;
        while (CLitAssyNode* const parent = top->m_pParent) {
            if (parent->m_nMarks && !parent->WaitsForSceneUpdate()) first = parent;
            top = parent;
        }
        // A node that has left this tree keeps its marks.
        if (top == this) PublishNode(*first, 0);
    }
    for (const LitRef<CLitAssyGroup>& parent : parentsOfMoved)
        parent->OnChildrenMoved();
    m_bPublishing = false;
    m_removed.clear();
    if (!std::exchange(m_bStructureChanged, false) && m_updated.empty()) return false;
    // An observer may publish further changes.
    std::vector<const CLitAssyNode*> updated = std::exchange(m_updated, {});
    // Points at the local list while the observers are told. A publishing started by an observer
    // sets its own list and then puts this one back.
    const auto outer = std::exchange(m_announced, updated);
    Send(&CLitIObsAssy::OnNodesUpdated, this);
    m_announced = outer;
    updated.clear();
    m_updated = std::move(updated);
    return true;
}
