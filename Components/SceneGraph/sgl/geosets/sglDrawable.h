#pragma once

#include "sgl/base/sglBoxBound.h"
#include "sgl/nodes/sglNode.h"
#include "sgl/state/sglStateSet.h"

#include <memory>
#include <vector>

class sglGeode;
class sglRenderStats;
template <typename T>
class sglPolytope;

/// What a drawable's primitives are: smoothing depends on it.
enum sglPrimitiveClass : int {
    SGL_POINTS = 0,
    SGL_LINES = 1,
    SGL_POLYGONS = 2,
    SGL_OTHER_PRIMITIVES = 3,
};

/// Something to draw, held by any number of geodes: a box, a draw function that the subclass
/// chooses, and the state sets it is drawn with. The first state set is always there.
class sglDrawable : public sglObject {
public:
    using DrawFunction = void (*)(sglDrawable& drawable, const sglTexCoordList& texCoords);

    sglDrawable();
    ~sglDrawable() override;

    void print(std::ostream& stream, const std::string& indent) const override;

    /// @name What subclasses answer
    /// @{
    virtual void accumulateStatistics(sglRenderStats&) const {}
    /// 1 when the ray hits, and its segment then ends at the hit.
    virtual int probe(sglProbeTemplate<double>&) { return 0; }
    virtual int probe(sglProbeTemplate<float>&) { return 0; }
    /// Only a valid drawable is collected for drawing.
    virtual bool isValid() const { return true; }
    virtual sglPrimitiveClass getPrimitiveClass() const { return SGL_OTHER_PRIMITIVES; }
    /// Drawn after the ordinary ones where drawables are sorted by depth.
    virtual bool sortsLast() const { return false; }
    virtual unsigned getNumTriangles() const { return 0; }
    virtual bool getFlag() const { return false; }
    virtual void setFlag(bool) {}
    /// False skips the draw.
    virtual bool preDraw(const sglTexCoordList&) { return true; }
    virtual void postDraw() {}
    /// True while the drawable keeps its geometry in buffer objects: it needs no display lists.
    virtual bool drawsFromBuffers() const { return false; }
    /// False only for a drawable that lies outside the planes of the mask, with view culling on.
    virtual bool cullTest(const sglPolytope<double>& polytope, unsigned planeMask) const;
    virtual bool cullTest(const sglPolytope<float>& polytope, unsigned planeMask) const;
    /// @}

    /// @name Bound
    /// @{
    /// The box, brought up to date first.
    virtual const sglBoxBound& getBound();
    /// The box as the last refresh left it.
    const sglBoxBound& getLastBound() const { return m_bound; }
    /// Rebuilds the box and clears its dirty bit.
    virtual void computeBound() = 0;
    virtual void clearBoundDirty() { m_dirty &= ~SGL_DIRTY_BOUND; }
    virtual void updateBound();
    /// See sglNode::setBound.
    void setBound(const sglBoxBound* bound, sglBoundMode mode);
    sglBoundMode getBoundMode() const { return m_boundMode; }
    /// @}

    /// @name State sets
    /// @{
    std::size_t getNumStateSets() const { return 1 + m_otherStateSets.size(); }
    /// Null when the index is too large.
    sglStateSet* getStateSet(std::size_t index);
    /// The set for a pass: the first that shares a bit with the mask, else the first of all.
    const sglStateSet& findStateSet(int passMask) const;
    sglStateSet* findStateSetById(int id);
    /// Creates the set when there is none with the id. Texture coordinates that aren't usable
    /// leave those of the set as they are.
    void setStateSet(int id, sglStateletList::Statelets statelets, const sglTexCoordPtr& texCoords);
    void setStatelets(int id, sglStateletList::Statelets statelets);
    /// Of the set with id 0 only the contents go. False when there is no such set.
    bool removeStateSet(int id);
    /// Texture coordinates of the first set, one a texture unit.
    void setTexCoords(sglTexCoordList texCoords);
    /// Takes over an array made with new[] as coordinates of the first texture unit.
    void setTexCoordArray(sglVec2f* texCoords);
    /// @}

    /// @name Changes and compiling
    /// @{
    unsigned getDirty() const { return m_dirty; }
    /// With `everyStateSet`, a change of geometry has all display lists compiled anew.
    void setDirty(unsigned bits, bool everyStateSet = true);
    /// Changes whenever the geometry does.
    std::uint32_t getGeometryStamp() const { return m_geometryStamp; }
    bool areDisplayListsEnabled() const { return m_displayListsEnabled; }
    void setDisplayListEnabled(bool on);
    /// Brings the bound and the display lists up to date, in the current context.
    void compile();
    /// Draws at once, with the state that OpenGL is in.
    void draw(const sglTexCoordList& texCoords);
    /// @}

    /// A geode that holds the drawable, or null when the index is too large.
    sglGeode* getParent(std::size_t index) const;
    std::size_t getNumParents() const { return m_parents.size(); }

protected:
    void setDrawFunction(DrawFunction function) { m_drawFunction = function; }

    sglBoxBound m_bound;
    sglBoundMode m_boundMode = eDYNAMIC;
    unsigned char m_dirty = SGL_DIRTY_ALL;

private:
    friend class sglGeode;

    void addParent(sglGeode& geode);
    void removeParent(sglGeode& geode);
    void compileStateSet(sglStateSet& set);
    template <typename F>
    void forEachStateSet(F visit);

    bool m_displayListsEnabled = true;
    std::uint32_t m_geometryStamp = 0;
    sglStateSet m_defaultStateSet{0};
    std::vector<std::unique_ptr<sglStateSet>> m_otherStateSets;
    DrawFunction m_drawFunction = nullptr;
    std::vector<sglGeode*> m_parents;
};
