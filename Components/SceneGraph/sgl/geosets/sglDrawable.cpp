/*
 * Keeps a drawable's box, state sets and display lists current, and passes changes on to the
 * geodes that hold it. Setters record what is stale in `m_dirty`, and `setDirty` hands those bits
 * to the parents. Later `compile` refreshes the box and records one display list for each state
 * set, running the subclass's draw function between `glNewList` and `glEndList`. Parents are plain
 * pointers, so the destructor has to detach from them.
 */
#include "sgl/geosets/sglDrawable.h"

#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglCull.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>

#include <GL/gl.h>

namespace {

template <typename T>
bool isVisible(const sglBoxBound& bound, const sglPolytope<T>& polytope, unsigned planeMask) {
    // A mask of 0 leaves no plane to test, so the drawable counts as visible.
    if (planeMask == 0 || !sgl::s_view_culling_enabled) return true;
    return bound.testPolytope(polytope, planeMask) != SGL_OUTSIDE;
}

} // namespace

sglDrawable::sglDrawable() = default;

sglDrawable::~sglDrawable() {
    // Each `forgetGeometry` has to take an entry out of `m_parents`, or the loop doesn't end.
    while (!m_parents.empty())
        m_parents.back()->forgetGeometry(*this);
}

void sglDrawable::print(std::ostream& stream, const std::string& indent) const {
    sglObject::print(stream, indent);
    stream << indent << "Bounding box: " << m_bound << '\n'
           << indent << "# parents = " << m_parents.size() << ", parent geodes:\n";
    for (const sglGeode* parent : m_parents)
        stream << indent << "        " << static_cast<const void*>(parent) << '\n';
    stream << indent << "Number of states: " << getNumStateSets() << '\n';
}

bool sglDrawable::cullTest(const sglPolytope<double>& polytope, unsigned planeMask) const {
    return isVisible(m_bound, polytope, planeMask);
}

bool sglDrawable::cullTest(const sglPolytope<float>& polytope, unsigned planeMask) const {
    return isVisible(m_bound, polytope, planeMask);
}

const sglBoxBound& sglDrawable::getBound() {
    updateBound();
    return m_bound;
}

void sglDrawable::updateBound() {
    // A static box isn't recomputed here, and its dirty bit is left as it is.
    if ((m_dirty & SGL_DIRTY_BOUND) && m_boundMode != eSTATIC) computeBound();
}

void sglDrawable::setBound(const sglBoxBound* bound, sglBoundMode mode) {
    // Comes first so that the parents learn of the change, even when the bit is cleared again
    // below.
    setDirty(SGL_DIRTY_BOUND);
    if (bound) {
        m_bound = *bound;
        clearBoundDirty();
    } else if (mode == eSTATIC) {
        // `updateBound` skips static boxes, so the mode is dynamic just long enough to compute the
        // box once. Without a box and in another mode, the bit stays set and the next `getBound`
        // computes it.
        m_boundMode = eDYNAMIC;
        updateBound();
        clearBoundDirty();
    }
    m_boundMode = mode;
}

sglStateSet* sglDrawable::getStateSet(std::size_t index) {
    if (index == 0) return &m_defaultStateSet;
    return index <= m_otherStateSets.size() ? m_otherStateSets[index - 1].get() : nullptr;
}

// The earliest match wins: with sets 2 and 6 in this order, mask 2 finds set 2 and mask 4 finds
// set 6.
const sglStateSet& sglDrawable::findStateSet(int passMask) const {
    if (passMask)
        for (const auto& set : m_otherStateSets)
            if (set->getId() & passMask) return *set;
    return m_defaultStateSet;
}

sglStateSet* sglDrawable::findStateSetById(int id) {
    if (id == m_defaultStateSet.getId()) return &m_defaultStateSet;
    for (const auto& set : m_otherStateSets)
        if (set->getId() == id) return set.get();
    return nullptr;
}

template <typename F>
void sglDrawable::forEachStateSet(F visit) {
    visit(m_defaultStateSet);
    for (const auto& set : m_otherStateSets)
        visit(*set);
}

void sglDrawable::setStateSet(int id, sglStateletList::Statelets statelets,
                              const sglTexCoordPtr& texCoords) {
    sglStateSet* set = findStateSetById(id);
    const bool isNew = !set;
    if (isNew) set = m_otherStateSets.emplace_back(std::make_unique<sglStateSet>(id)).get();
    set->m_statelets = sglStateletList::intern(std::move(statelets));
    if (texCoords.isUsable()) set->setTexCoords({texCoords});
    // Statelets aren't part of a display list, so replacing them alone leaves the geometry clean.
    if (isNew || texCoords.isUsable()) setDirty(SGL_DIRTY_GEOMETRY, false);
}

void sglDrawable::setStatelets(int id, sglStateletList::Statelets statelets) {
    setStateSet(id, std::move(statelets), sglTexCoordPtr());
}

bool sglDrawable::removeStateSet(int id) {
    if (id == 0) {
        m_defaultStateSet.m_statelets = sglStateletList::intern({});
        setTexCoords({});
        return true;
    }
    return std::erase_if(m_otherStateSets, [id](const auto& set) { return set->getId() == id; });
}

void sglDrawable::setTexCoords(sglTexCoordList texCoords) {
    if (texCoords.empty() && m_defaultStateSet.getTexCoords().empty()) return;
    m_defaultStateSet.setTexCoords(std::move(texCoords));
    setDirty(SGL_DIRTY_GEOMETRY, false);
}

void sglDrawable::setTexCoordArray(sglVec2f* texCoords) {
    // The pointer object owns the array from here on, so the caller must not delete it.
    const sglTexCoordPtr pointer(sglMake<sglDeleteableDataPtr<sglVec2f>>(texCoords), SGL_FLOAT, 2);
    m_defaultStateSet.setTexCoords({pointer});
    setDirty(SGL_DIRTY_GEOMETRY, false);
}

void sglDrawable::setDirty(unsigned bits, bool everyStateSet) {
    if (bits & SGL_DIRTY_GEOMETRY) {
        if (everyStateSet) {
            // Stamped before the early return below, so that repeated changes count even while the
            // drawable is still dirty.
            ++m_geometryStamp;
            forEachStateSet([](sglStateSet& set) { set.m_dirty = true; });
        }
        // Without display lists there is nothing to compile: a call with the geometry bit alone
        // ends up with no bits and returns below without telling the parents.
        if (!m_displayListsEnabled) bits &= ~SGL_DIRTY_GEOMETRY;
    }
    // The parents have heard of these bits already; `addParent` gives them to geodes that join
    // later.
    if ((m_dirty & bits) == bits) return;
    m_dirty |= bits;
    for (sglGeode* parent : m_parents)
        parent->setDirty(m_dirty);
}

void sglDrawable::setDisplayListEnabled(bool on) {
    if (on == m_displayListsEnabled) return;
    // Must be set before `setDirty`, which drops the geometry bit while lists are off.
    m_displayListsEnabled = on;
    if (on) {
        setDirty(SGL_DIRTY_GEOMETRY);
        return;
    }
    forEachStateSet([](sglStateSet& set) {
        if (set.m_displayList) set.m_displayList->giveBack();
        set.m_dirty = true;
    });
}

void sglDrawable::compile() {
    // The box goes first because `compileStateSet` reads it to decide whether there is anything to
    // draw.
    if (m_dirty & SGL_DIRTY_BOUND) {
        if (m_boundMode == eSTATIC)
            clearBoundDirty();
        else
            computeBound();
    }
    if (!(m_dirty & SGL_DIRTY_GEOMETRY)) return;
    if (m_displayListsEnabled && !drawsFromBuffers()) {
        // They stay to be compiled by a context that draws from them.
        if (!sgl::s_display_lists_enabled) return;
        forEachStateSet([this](sglStateSet& set) { compileStateSet(set); });
    }
    m_dirty &= ~SGL_DIRTY_GEOMETRY;
}

void sglDrawable::compileStateSet(sglStateSet& set) {
    if (!set.m_displayList) set.m_displayList = std::make_shared<sglDisplayList>();
    // An id of 0 means that no list is allocated, so one has to be recorded even if the set itself
    // hasn't changed.
    if (set.m_displayList->getId() == 0) set.m_dirty = true;
    if (!set.m_dirty || !set.m_displayList->allocate()) return;
    glNewList(set.m_displayList->getId(), GL_COMPILE);
    // An empty box still gives a valid, empty list.
    if (!m_bound.isEmpty()) draw(set.getTexCoords());
    glEndList();
    set.m_dirty = false;
}

void sglDrawable::draw(const sglTexCoordList& texCoords) {
    if (!m_drawFunction) {
        sglOStream(SGL_WARNING) << "No draw func." << getClassName() << std::endl;
        return;
    }
    // When `preDraw` declines, `postDraw` is skipped too.
    if (!preDraw(texCoords)) return;
    m_drawFunction(*this, texCoords);
    postDraw();
}

sglGeode* sglDrawable::getParent(std::size_t index) const {
    return index < m_parents.size() ? m_parents[index] : nullptr;
}

void sglDrawable::addParent(sglGeode& geode) {
    m_parents.push_back(&geode);
    // The geode's own box may have to grow, so its bound is marked even if the drawable is clean.
    geode.setDirty(m_dirty | SGL_DIRTY_BOUND);
}

void sglDrawable::removeParent(sglGeode& geode) {
    const auto found = std::find(m_parents.begin(), m_parents.end(), &geode);
    // Takes out a single entry, so a geode that was added twice stays a parent until its second
    // removal.
    if (found != m_parents.end()) m_parents.erase(found);
    geode.setDirty(SGL_DIRTY_BOUND);
}
