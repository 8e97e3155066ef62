#pragma once

#include "sgl/geosets/sglDrawable.h"
#include "sgl/nodes/sglNode.h"

/// Leaf that holds drawables, each entry by a reference. The drawable with the most triangles
/// stands first, the others in the order of their coming.
class sglGeode : public sglNode {
public:
    static constexpr std::size_t NotFound = std::size_t(-1);

    sglGeode() = default;
    ~sglGeode() override;

    void print(std::ostream& stream, const std::string& indent) const override;

    void refresh(const sglFrameStamp& frame) override;
    int probe(sglProbeTemplate<double>& traverser) override;
    int probe(sglProbeTemplate<float>& traverser) override;
    void pick(sglPick<double>& traverser, unsigned planeMask) override;
    void pick(sglPick<float>& traverser, unsigned planeMask) override;
    void cull(sglCull<double>& traverser, unsigned planeMask) override;
    void cull(sglCull<float>& traverser, unsigned planeMask) override;
    sglGeode* clone(unsigned mode) const override;
    void computeBound() override;
    void updateBound() override;

    std::size_t getNumGeometries() const { return m_drawables.size(); }
    /// Null when the index is too large.
    sglDrawable* getGeometry(std::size_t index) const;
    /// The first index that holds the drawable, or NotFound.
    std::size_t indexOfGeometry(const sglDrawable* drawable) const;

    bool addGeometry(sglDrawable* drawable);
    bool insertGeometry(std::size_t index, sglDrawable* drawable);
    /// Takes out the drawable's first entry and answers the drawable, or null when it isn't held.
    sglRef<sglDrawable> removeGeometry(sglDrawable* drawable);
    /// Takes out all that the test picks, in one pass.
    void removeGeometries(const std::function<bool(const sglDrawable& drawable)>& test);

    /// False hides everything the geode holds.
    bool isCullEnabled() const { return m_cullEnabled; }
    void setCullEnabled(bool on) { m_cullEnabled = on; }

    /// The copy shares the drawables.
    void copyTo(sglGeode& destination, unsigned mode) const;

private:
    friend class sglDrawable;

    /// Takes out a drawable that is being destroyed.
    void forgetGeometry(sglDrawable& drawable);

    /// One reference is held for each entry.
    std::vector<sglDrawable*> m_drawables;
    bool m_cullEnabled = true;
};
