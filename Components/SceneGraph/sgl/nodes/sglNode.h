#pragma once

#include "sgl/base/sglObject.h"
#include "sgl/base/sglPointerList.h"
#include "sgl/base/sglSphereBound.h"
#include "sgl/sglMatrix.h"

#include <vector>

class sglGroup;
struct sglFrameStamp;
template <typename T>
class sglCull;
template <typename T>
class sglPick;
template <typename T>
class sglProbeTemplate;

/// Whether a bound follows what lies inside it.
enum sglBoundMode : int {
    eSTATIC = 0,  ///< set from outside, never recomputed
    eDYNAMIC = 1, ///< recomputed when dirty
};

/// What a node or drawable has to bring up to date; the bits climb to every parent at once.
enum sglDirtyBits : unsigned char {
    SGL_DIRTY_BOUND = 1,
    SGL_DIRTY_GEOMETRY = 2, ///< display lists or buffers below must be built anew
    SGL_DIRTY_ALL = 3,
};

/// Element of the scene graph. A node may hang under several groups, but never below itself.
class sglNode : public sglObject {
public:
    ~sglNode() override;

    void print(std::ostream& stream, const std::string& indent) const override;

    /// The visits of a frame and of a pick. A group passes them on to its children.
    /// @{
    /// Brings the bound and the geometry up to date. Only dirty nodes are visited.
    virtual void refresh(const sglFrameStamp& frame);
    /// Replaces the matrix by its product with the inverse of the node's own transform.
    virtual void applyInverse(sglMatrixd& matrix) const;
    virtual void applyInverse(sglMatrixf& matrix) const;
    /// Finds the nearest hit along the ray: 0 a miss, 1 a hit, 2 the ray starts inside the bound
    /// and nothing more precise was asked for.
    virtual int probe(sglProbeTemplate<double>& traverser);
    virtual int probe(sglProbeTemplate<float>& traverser);
    /// Collects what lies in the pick volume. The mask has a bit a plane that is still to be
    /// tested.
    virtual void pick(sglPick<double>& traverser, unsigned planeMask);
    virtual void pick(sglPick<float>& traverser, unsigned planeMask);
    /// Collects what is visible.
    virtual void cull(sglCull<double>& traverser, unsigned planeMask) = 0;
    virtual void cull(sglCull<float>& traverser, unsigned planeMask) = 0;
    /// @}

    /// A new node of the same class; callers use sglClone. The mode takes sglCopyMode bits.
    virtual sglNode* clone(unsigned mode) const = 0;
    /// Recomputes the bound from what lies inside and clears its dirty bit.
    virtual void computeBound() = 0;
    /// Recomputes the bound if it is dirty and dynamic.
    virtual void updateBound();
    void setDirty(unsigned bits);

    unsigned getDirty() const { return m_dirty; }

    /// The sphere around the node, in its parents' coordinates, brought up to date first.
    const sglSphereBound<float>& getBound();
    /// The sphere as the last refresh left it.
    const sglSphereBound<float>& getLastBound() const { return m_bound; }
    sglBoundMode getBoundMode() const { return m_boundMode; }
    /// Sets the sphere, or the mode alone when it is null: a static bound without a sphere is
    /// computed now and then kept.
    void setBound(const sglSphereBound<float>* bound, sglBoundMode mode);

    /// A group that holds the node, or null when the index is too large.
    sglGroup* getParent(std::size_t index) const {
        return index < m_parents.size() ? m_parents[index] : nullptr;
    }
    std::size_t getNumParents() const { return m_parents.size(); }

    /// Belongs to whoever built the node; drawing hands it to the hooks around each drawable.
    void* getOwner() const { return m_owner; }
    void setOwner(void* owner) { m_owner = owner; }

    void copyTo(sglNode& destination, unsigned mode) const;

protected:
    sglNode() = default;

    sglSphereBound<float> m_bound;
    sglBoundMode m_boundMode = eDYNAMIC;
    unsigned char m_dirty = SGL_DIRTY_BOUND;

private:
    friend class sglGroup;

    void addParent(sglGroup& group);
    void removeParent(sglGroup& group);
    bool hasParent(const sglGroup& group) const;

    sglPointerList<sglGroup> m_parents;
    void* m_owner = nullptr;
    /// The node's index in the group of many children that looked at it last.
    std::uint32_t m_place = 0;
};
