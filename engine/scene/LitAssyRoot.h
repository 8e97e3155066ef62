#pragma once

#include "engine/scene/LitAssyGroup.h"
#include "engine/scene/LitIObsAssy.h"
#include "Fennix/LitDispatcher.h"

class CLitObjGlobalServer;
class LitNodeNames;

/// Top of an assembly tree: knows the nodes below by name, and those whose changes wait.
class CLitAssyRoot : public virtual CLitAssyGroup, public CLitDispatcher<CLitIObsAssy> {
public:
    CLitAssyRoot();
    ~CLitAssyRoot() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitAssyRoot); }
    CLitAssyRoot* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;

    CLitAssyRoot* AsRoot() override { return this; }
    QString GetIdent() const override;
    void AppendPropertyCaptions(std::vector<QString>& captions) const override;

    /// Applies the changes that nodes were marked with, each node after those above it, and tells
    /// the observers. Costs nothing, and answers false, when nothing changed. What nodes mark
    /// meanwhile waits for the next publishing.
    bool PublishChanges();
    bool HasPendingChanges() const { return m_bStructureChanged || !m_changed.empty(); }

    /// The first of the nodes of that name, at any depth, in the order in which they came; the
    /// others follow by GetNextNamesake. The root itself isn't among them.
    CLitAssyNode* FindByName(QStringView name) const;

    /// Told of nodes that come or get another name; not owned.
    CLitObjGlobalServer* GetServer() const { return m_pServer; }

protected:
    /// The first changes wait for a publishing.
    virtual void OnChangesPending() {}

private:
    friend class CLitAssyNode;
    friend class CLitAssyGroup;
    friend class CLitObjGlobalServer;

    void OnNodeMarked(CLitAssyNode* node);
    void OnBranchAdded(CLitAssyNode* top);
    void OnBranchRemoved(CLitAssyNode* top);
    void OnNodeRenamed(CLitAssyNode* node, const QString& formerName);
    void NoteChange();
    bool PublishNode(CLitAssyNode* node, std::uint8_t inheritedMarks);

    std::vector<LitRef<CLitAssyNode>> m_changed;
    std::unique_ptr<LitNodeNames> m_names;
    CLitObjGlobalServer* m_pServer = nullptr;
    bool m_bStructureChanged = false;
    bool m_bRoot = true;
};
