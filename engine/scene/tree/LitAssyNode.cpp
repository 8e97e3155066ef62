/*
 * Names, marks and places the nodes of a tree, mostly by walking up m_pParent. SetName takes a
 * node out of the name lists and files it again. SetDirty records a change in m_nMarks and reports
 * it to the top, if that is an assembly root. UpdateNow does the pending work of one node ahead of
 * the publishing.
 */
#include "engine/scene/tree/LitAssyNode.h"

#include "engine/scene/tree/LitAssyRoot.h"

#include <QVarLengthArray>

CLitAssyNode::CLitAssyNode() = default;

CLitAssyNode::~CLitAssyNode() = default;

QString CLitAssyNode::GetPathName() const {
    static const QString s_unnamed = QStringLiteral("-1");
    QString name = GetName();
    return name.isEmpty() ? s_unnamed : name;
}

void CLitAssyNode::SetName(const QString& name) {
    CLitAssyRoot* const root = m_pParent ? GetAssyRoot() : nullptr;
    // The lists are searched by the current name, so the node has to leave them before the change.
    // A node without a parent is in none.
    if (m_pParent) m_pParent->ForgetName(this);
    if (root) root->ForgetName(this);
    CLitObject::SetName(name);
    if (m_pParent) m_pParent->FileName(this);
    if (root) root->FileName(this);
}

QString CLitAssyNode::GetIdent() const {
    if (!m_pParent) return GetPathName();
    QVarLengthArray<QString, 16> names;
    // Each name counts one point too many, which the -1 makes up for: "A" and "B" give -1 + 2 + 2
    // = 3, for "A.B".
    qsizetype length = -1;
    const CLitAssyNode* node = this;
    while (node->m_pParent) {
        names.append(node->GetPathName());
        length += names.back().size() + 1;
        CLitAssyGroup* const parent = node->m_pParent;
        // A top that is no assembly root still belongs to the identifier, and the loop would end
        // before it.
        if (!parent->m_pParent && !parent->AsRoot()) {
            names.append(parent->GetPathName());
            length += names.back().size() + 1;
        }
        node = parent;
    }
    QString ident;
    ident.reserve(length);
    for (qsizetype i = names.size(); i-- > 0;) {
        ident += names[i];
        if (i) ident += u'.';
    }
    return ident;
}

CLitAssyNode* CLitAssyNode::GetRoot() {
    CLitAssyNode* node = this;
    while (node->m_pParent)
        node = node->m_pParent;
    return node;
}

CLitAssyRoot* CLitAssyNode::GetAssyRoot() { return GetRoot()->AsRoot(); }

int CLitAssyNode::GetDepth() const {
    int depth = 0;
    for (const CLitAssyNode* node = m_pParent; node; node = node->m_pParent)
        ++depth;
    return depth;
}

bool CLitAssyNode::IsInBranch(const CLitAssyGroup* group, const CLitAssyNode* node) {
    if (!group || !node) return false;
    const CLitAssyGroup* above = node->m_pParent;
    while (above && above != group)
        above = above->m_pParent;
    return above;
}

void CLitAssyNode::SetDirty(std::uint8_t marks) {
    if ((m_nMarks | marks) == m_nMarks) return;
    m_nMarks |= marks;
    if (CLitAssyRoot* root = GetAssyRoot()) root->OnNodeMarked(this);
}

std::uint8_t CLitAssyNode::GetMarks() const {
    std::uint8_t marks = m_nMarks;
    for (const CLitAssyNode* node = m_pParent; node; node = node->m_pParent)
        marks |= node->m_nMarks;
    return marks;
}

// Returns whether the node's place may have changed.
bool CLitAssyNode::RefreshFromTop(CLitAssyNode* node) {
    if (!node) return false;
    // The recursion reaches the top first. Once one node is placed anew, so is each one below it
    // on this path, marked or not.
    if (!RefreshFromTop(node->m_pParent) && !(node->m_nMarks & LIT_NODE_LOCATION)) return false;
    node->RefreshWorldLocation();
    return true;
}

void CLitAssyNode::UpdateNow() {
    RefreshFromTop(m_pParent);
    const std::uint8_t marks = m_nMarks;
    // Lends the node the marks from above for this call: its own 2 and a parent's 1 act as 3.
    // Restoring the 2 afterwards leaves the children's share to the next publishing.
    m_nMarks = GetMarks();
    ApplyPendingChanges();
    m_nMarks = marks;
}
