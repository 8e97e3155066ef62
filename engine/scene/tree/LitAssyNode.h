#pragma once

#include "engine/scene/tree/LitModifiable.h"

class CLitActor;
class CLitAssyGroup;
class CLitAssyRoot;
class CLitKAssyGroup;

/// Changes of a node that wait for the next publishing (CLitAssyRoot::PublishChanges).
enum LitNodeMark : std::uint8_t {
    LIT_NODE_LOCATION = 1,
    /// Colour and opacity.
    LIT_NODE_APPEARANCE = 2,
    LIT_NODE_ALL = 255
};

/// A node of the assembly tree. Its name (GetName) tells it from its siblings; its identifier
/// (GetIdent) joins the names from the top down to it with points and leaves out the root.
class CLitAssyNode : public virtual CLitModifiable {
public:
    CLitAssyNode();
    ~CLitAssyNode() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitAssyNode); }
    CLitAssyNode* Clone() const override = 0;

    /// Also files the node under its new name.
    void SetName(const QString& name) override;
    /// The node's part of identifiers: its name, or "-1" without one.
    QString GetPathName() const;
    QString GetIdent() const override;
    bool IsServerObject() const override { return false; }

    /// The node seen as one of its subclasses; null when it is none. Cheaper than a cast.
    /// @{
    virtual CLitAssyGroup* AsGroup() { return nullptr; }
    virtual CLitAssyRoot* AsRoot() { return nullptr; }
    virtual CLitKAssyGroup* AsKGroup() { return nullptr; }
    virtual CLitActor* AsActor() { return nullptr; }
    bool IsActor() const { return const_cast<CLitAssyNode*>(this)->AsActor(); }
    /// @}

    CLitAssyGroup* GetParent() const { return m_pParent; }
    CLitAssyNode* GetPrevious() const { return m_pPrevious; }
    CLitAssyNode* GetNext() const { return m_next.get(); }
    /// The next node of the tree with the same name.
    CLitAssyNode* GetNextNamesake() const { return m_pNextNamesake; }
    /// Tells the node its parent; only AddChild and RemoveChild change the tree.
    virtual void SetParent(CLitAssyGroup* parent) { m_pParent = parent; }
    virtual bool HasChildren() const { return false; }

    /// The top of the tree, possibly the node itself.
    CLitAssyNode* GetRoot();
    /// Null when the top of the tree is no assembly root.
    CLitAssyRoot* GetAssyRoot();
    /// The number of nodes above.
    int GetDepth() const;
    /// Whether the group stands above the node.
    static bool IsInBranch(const CLitAssyGroup* group, const CLitAssyNode* node);

    /// Marks changes for the next publishing, which hands them down to everything below.
    virtual void SetDirty(std::uint8_t marks);
    /// The marks of the node and of everything above it.
    std::uint8_t GetMarks() const;
    /// Places the node by the world location of its parent, without news of it.
    virtual void RefreshWorldLocation() {}
    /// Does what the node's marks ask for and clears them. Outside a publishing call UpdateNow.
    virtual void ApplyPendingChanges() { m_nMarks = 0; }
    /// Publishing leaves the node and its marks alone: the scene update that follows sees to them.
    virtual bool WaitsForSceneUpdate() const { return false; }
    /// Brings this node up to date at once; its children follow in the next publishing.
    void UpdateNow();

    /// "Actor.Name"
    virtual LitRef<CLitIModifier> MakeNameModifier() = 0;

protected:
    std::uint8_t GetOwnMarks() const { return m_nMarks; }

private:
    friend class CLitAssyGroup;
    friend class CLitAssyRoot;
    friend class LitNodeNames;

    static bool RefreshFromTop(CLitAssyNode* node);

    CLitAssyGroup* m_pParent = nullptr;
    CLitAssyNode* m_pPrevious = nullptr;
    // Siblings hold each other, their group the first.
    LitRef<CLitAssyNode> m_next;
    // The other nodes of the tree with the same name, in the order in which they came. The first
    // one's previous is the last.
    CLitAssyNode* m_pPreviousNamesake = nullptr;
    CLitAssyNode* m_pNextNamesake = nullptr;
    std::uint8_t m_nMarks = 0;
};
