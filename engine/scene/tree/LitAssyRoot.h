#pragma once

#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/scene/tree/LitIObsAssy.h"
#include "engine/scene/tree/LitNodeNames.h"
#include "Fennix/object/LitDispatcher.h"

#include <span>

class CLitObjGlobalServer;

/// Top of an assembly tree: knows the nodes below by name, and those whose changes wait.
class CLitAssyRoot : public virtual CLitAssyGroup, public CLitDispatcher<CLitIObsAssy> {
public:
    CLitAssyRoot();
    ~CLitAssyRoot() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitAssyRoot); }
    CLitAssyRoot* Clone() const override = 0;

    CLitAssyRoot* AsRoot() override { return this; }
    void AppendPropertyCaptions(std::vector<QString>& captions) const override;

    /// Applies the changes that nodes were marked with, each node after those above it, and tells
    /// the observers. Costs nothing, and answers false, when nothing changed. What nodes mark
    /// meanwhile waits for the next publishing.
    bool PublishChanges();
    bool HasPendingChanges() const {
        return m_bStructureChanged || !m_changed.empty() || GetOwnMarks();
    }

    /// For observers that hear of updated nodes: each of them, parents first; empty otherwise. To
    /// tell them by: an observer before may have taken some out and let them go.
    std::span<const CLitAssyNode* const> GetUpdatedNodes() const { return m_announced; }

    /// Another number whenever nodes have come or gone.
    std::uint32_t GetStructureVersion() const { return m_nStructureVersion; }

    /// The first of the nodes of that name, at any depth, in the order in which they came; the
    /// others follow by GetNextNamesake. The root itself isn't among them.
    CLitAssyNode* FindByName(QStringView name) const { return m_names.Find(name); }

    /// Told of nodes that come or get another name; not owned.
    CLitObjGlobalServer* GetServer() const { return m_pServer; }

    /// Only the top of a tree knows its nodes.
    void SetParent(CLitAssyGroup* parent) override;

protected:
    /// Changes wait for a publishing.
    virtual void OnChangesPending() {}

private:
    friend class CLitAssyNode;
    friend class CLitAssyGroup;
    friend class CLitObjGlobalServer;

    void OnNodeMarked(CLitAssyNode* node);
    void OnBranchAdded(CLitAssyNode* top);
    void OnBranchRemoved(CLitAssyNode* top);
    void OnStructureChanged();
    void FileName(CLitAssyNode* node);
    void ForgetName(CLitAssyNode* node);
    void FileBranch(CLitAssyNode* top);
    void ForgetBranch(CLitAssyNode* top);
    void PublishNode(CLitAssyNode& node, std::uint8_t inheritedMarks);
    void PublishChildren(CLitAssyGroup& group, std::uint8_t marks);

    std::vector<LitRef<CLitAssyNode>> m_changed;
    // Of the running publishing, and kept for their memory: the children of the groups that it is
    // in, and what it has done.
    std::vector<CLitAssyNode*> m_waiting;
    std::vector<const CLitAssyNode*> m_updated;
    std::span<const CLitAssyNode* const> m_announced;
    // Taken out during a publishing, which may still be at them.
    std::vector<LitRef<CLitAssyNode>> m_removed;
    LitNodeNames m_names;
    CLitObjGlobalServer* m_pServer = nullptr;
    std::uint32_t m_nStructureVersion = 0;
    bool m_bStructureChanged = false;
    bool m_bPublishing = false;
};
