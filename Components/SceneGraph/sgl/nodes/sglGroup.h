#pragma once

#include "sgl/nodes/sglNode.h"

class sglChildSpheres;

/// Node with an ordered list of children, each held by a reference. A node may stand in the list
/// several times; it then counts as one child.
class sglGroup : public sglNode {
public:
    static constexpr std::size_t NotFound = std::size_t(-1);

    sglGroup();
    ~sglGroup() override;

    void print(std::ostream& stream, const std::string& indent) const override;

    void refresh(const sglFrameStamp& frame) override;
    int probe(sglProbeTemplate<double>& traverser) override;
    int probe(sglProbeTemplate<float>& traverser) override;
    void pick(sglPick<double>& traverser, unsigned planeMask) override;
    void pick(sglPick<float>& traverser, unsigned planeMask) override;
    void cull(sglCull<double>& traverser, unsigned planeMask) override;
    void cull(sglCull<float>& traverser, unsigned planeMask) override;
    sglGroup* clone(unsigned mode) const override;
    void computeBound() override;
    void updateBound() override;

    std::size_t getNumChildren() const { return m_children.size(); }
    /// Null when the index is too large.
    sglNode* getChild(std::size_t index) const {
        return index < m_children.size() ? m_children[index] : nullptr;
    }
    /// The first index from `start` on that holds the node, or NotFound.
    std::size_t indexOfChild(const sglNode* node, std::size_t start = 0) const;

    /// Appends the node. A group that only gathers nodes for a while doesn't register as a parent:
    /// changes below the nodes then don't reach it.
    virtual bool addChild(sglNode* node, bool registerParent = true);
    /// Takes out the entry and answers its node, or null when the index is too large.
    virtual sglRef<sglNode> removeChildAt(std::size_t index);
    /// Takes out the node's last entry and answers the node, or null when it is no child.
    virtual sglRef<sglNode> removeChild(sglNode* node);
    virtual bool insertChild(std::size_t index, sglNode* node);
    /// Puts the node in the place of another, which it answers; null when that can't be done.
    virtual sglRef<sglNode> replaceChild(std::size_t index, sglNode* node);

    void copyTo(sglGroup& destination, unsigned mode) const;

protected:
    /// Visit the children that the traverser's volume or ray can meet, in their order.
    /// @{
    template <typename T>
    int probeChildren(sglProbeTemplate<T>& traverser);
    template <typename T>
    void pickChildren(sglPick<T>& traverser, unsigned planeMask);
    template <typename T>
    void cullChildren(sglCull<T>& traverser, unsigned planeMask);
    /// @}

private:
    friend class sglNode;

    template <typename T>
    int probeInPlace(sglProbeTemplate<T>& traverser);
    template <typename T>
    void pickInPlace(sglPick<T>& traverser, unsigned planeMask);
    template <typename T>
    void cullInPlace(sglCull<T>& traverser, unsigned planeMask);

    template <typename Function>
    void forEachDirtyChild(unsigned bits, Function function);
    /// Null while they may not be true, and in small groups.
    const sglChildSpheres* getCurrentSpheres() const;
    void computeBoundOfMany();

    bool isChild(const sglNode& node) const;
    void acquireChild(sglNode& node, bool registerParent);
    /// Called when an entry of the node has gone: lets go of the node unless another is left.
    void releaseChild(sglNode& node);
    /// Takes out a child that is being destroyed.
    void forgetChild(sglNode& node);

    /// One reference is held for all entries of a node.
    sglPointerList<sglNode> m_children;
    /// Most visits meet few of many children, and few of them move: the others needn't be touched.
    /// Made with the bound of a large group, and dropped when children come or go.
    std::unique_ptr<sglChildSpheres> m_childSpheres;
    /// Entries of nodes that stand in the list before already.
    std::uint32_t m_repeated = 0;
    /// Some child may not know this group as a parent.
    bool m_hasUnregistered = false;
};
