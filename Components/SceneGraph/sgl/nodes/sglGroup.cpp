/*
 * Keeps an ordered list of children and hands probes, picks and culls on to them after a test of
 * the group's own sphere. Dirty bits climb from a child to its parents; refresh and updateBound go
 * down to the dirty children first and merge their spheres afterwards. Large groups also keep the
 * spheres side by side, so that a child can be ruled out without being touched. Entries come and
 * go through acquireChild and releaseChild, which hold one reference and at most one parent entry
 * for a node, however often it is listed.
 */
#include "sgl/nodes/sglGroup.h"

#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglCull.h"
#include "sgl/draw/sglPick.h"
#include "sgl/nodes/sglChildSpheres.h"

#include <algorithm>
#include <unordered_set>

namespace {

/// From this many children on a group keeps their spheres together.
constexpr std::size_t MANY = 16;

} // namespace

// The loops below ask anew for each child, since a visit may make the spheres outdated or drop
// them.
const sglChildSpheres* sglGroup::getCurrentSpheres() const {
    return m_childSpheres && m_childSpheres->areCurrent() ? m_childSpheres.get() : nullptr;
}

template <typename Function>
void sglGroup::forEachDirtyChild(unsigned bits, Function function) {
    const auto visit = [&](std::size_t index) {
        if (m_children[index]->getDirty() & bits) function(*m_children[index]);
        // Tested again after the call, because the function may have dropped the spheres. The bits
        // passed on are those left after the visit, not those that led to it.
        if (m_childSpheres) m_childSpheres->markVisited(index, m_children[index]->getDirty());
    };
    if (m_childSpheres) {
        for (const std::uint32_t index : m_childSpheres->listDirty(bits))
            visit(index);
        return;
    }
    for (std::size_t i = 0; i < m_children.size(); ++i)
        visit(i);
}

template <typename T>
int sglGroup::probeChildren(sglProbeTemplate<T>& traverser) {
    int answer = 0;
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        if (const sglChildSpheres* spheres = getCurrentSpheres()) {
            // The test gets a copy, so the traverser's segment stays as the children before left
            // it. A hit doesn't end the loop: later children are probed too.
            sglRaySegment<T> segment = traverser.segment;
            if (spheres->get(i).testRay(segment) == 0) continue;
        }
        if (m_children[i]->probe(traverser) == 1) answer = 1;
    }
    return answer;
}

template <typename T>
void sglGroup::pickChildren(sglPick<T>& traverser, unsigned planeMask) {
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        // Starts from the group's mask for each child, so one sphere's test can't change what its
        // siblings are tested against. With a mask of 0 no planes are left to test and the spheres
        // aren't asked for.
        unsigned childMask = planeMask;
        const sglChildSpheres* const spheres = planeMask ? getCurrentSpheres() : nullptr;
        if (spheres && !spheres->get(i).testPolytope(traverser.polytope, childMask)) continue;
        m_children[i]->pick(traverser, childMask);
    }
}

template <typename T>
void sglGroup::cullChildren(sglCull<T>& traverser, unsigned planeMask) {
    // A child group records its bound before testing it, so while bounds are shown the children
    // must be visited even when they are out of view.
    const bool tested = planeMask && sgl::s_view_culling_enabled && !traverser.showBounds;
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        unsigned childMask = planeMask;
        const sglChildSpheres* const spheres = tested ? getCurrentSpheres() : nullptr;
        if (spheres && !spheres->get(i).testPolytope(traverser.getFrustum(), childMask)) continue;
        m_children[i]->cull(traverser, childMask);
    }
}

// The templates are defined in this file alone, so derived classes elsewhere can link only to the
// instances made here.
template int sglGroup::probeChildren(sglProbeTemplate<float>&);
template int sglGroup::probeChildren(sglProbeTemplate<double>&);
template void sglGroup::pickChildren(sglPick<float>&, unsigned);
template void sglGroup::pickChildren(sglPick<double>&, unsigned);
template void sglGroup::cullChildren(sglCull<float>&, unsigned);
template void sglGroup::cullChildren(sglCull<double>&, unsigned);

// Defined here rather than in the header, where sglChildSpheres is an incomplete type that the
// unique_ptr couldn't delete.
sglGroup::sglGroup() = default;

sglGroup::~sglGroup() {
    m_childSpheres.reset();
    std::unordered_set<sglNode*> released;
    while (!m_children.empty()) {
        sglNode* const child = m_children.back();
        m_children.erase(m_children.size() - 1);
        // All entries of a node share one reference, given back at the first entry met. For A, B,
        // A the last A releases the node; the first is then only compared by address, as the node
        // may be gone.
        if (m_repeated && !released.insert(child).second) continue;
        // Must come before the release: a node destroyed while it still knew this parent would
        // call forgetChild and have its reference dropped twice.
        child->removeParent(*this);
        child->release();
    }
}

void sglGroup::print(std::ostream& stream, const std::string& indent) const {
    sglNode::print(stream, indent);
    stream << indent << "sglGroup: " << m_children.size() << " children\n"
           << indent << "    child_list capacity = " << m_children.capacity() << '\n';
    for (std::size_t i = 0; i < m_children.size(); ++i)
        stream << indent << "    child " << i << ": " << static_cast<const void*>(m_children[i])
               << ", name = " << m_children[i]->getName() << '\n';
}

void sglGroup::refresh(const sglFrameStamp& frame) {
    // What a child couldn't compile stays to be done, for this group as well.
    unsigned left = 0;
    // Children go first, because sglNode::refresh may compute this group's bound from theirs.
    forEachDirtyChild(SGL_DIRTY_ALL, [&](sglNode& child) {
        child.refresh(frame);
        left |= child.getDirty();
    });
    sglNode::refresh(frame);
    // Added after sglNode::refresh, which clears all bits but the bound's. A parent being
    // refreshed reads the bit through getDirty in the same way.
    m_dirty |= left & SGL_DIRTY_GEOMETRY;
}

int sglGroup::probe(sglProbeTemplate<double>& traverser) { return probeInPlace(traverser); }
int sglGroup::probe(sglProbeTemplate<float>& traverser) { return probeInPlace(traverser); }

template <typename T>
int sglGroup::probeInPlace(sglProbeTemplate<T>& traverser) {
    if (m_children.empty()) return 0;
    sglRaySegment<T> segment = traverser.segment;
    if (m_bound.testRay(segment) == 0) return 0;
    const int answer = probeChildren(traverser);
    // Runs while the recursion unwinds: an inner group puts itself in first and the outer one goes
    // before it, so the path reads from the top down.
    if (answer && (traverser.options & SGL_PROBE_PATH)) traverser.hitPath.push_front(this);
    return answer;
}

void sglGroup::pick(sglPick<double>& traverser, unsigned mask) { pickInPlace(traverser, mask); }
void sglGroup::pick(sglPick<float>& traverser, unsigned mask) { pickInPlace(traverser, mask); }

template <typename T>
void sglGroup::pickInPlace(sglPick<T>& traverser, unsigned planeMask) {
    if (m_children.empty()) return;
    if (planeMask && !m_bound.testPolytope(traverser.polytope, planeMask)) return;
    // The early returns stand above this line, so each push has its pop.
    if (traverser.options & SGL_PROBE_PATH) traverser.path.push_back(this);
    pickChildren(traverser, planeMask);
    if (traverser.options & SGL_PROBE_PATH) traverser.path.pop_back();
}

void sglGroup::cull(sglCull<double>& traverser, unsigned mask) { cullInPlace(traverser, mask); }
void sglGroup::cull(sglCull<float>& traverser, unsigned mask) { cullInPlace(traverser, mask); }

template <typename T>
void sglGroup::cullInPlace(sglCull<T>& traverser, unsigned planeMask) {
    traverser.recordBound(m_bound);
    if (m_children.empty()) return;
    if (sgl::s_view_culling_enabled && planeMask &&
        !m_bound.testPolytope(traverser.getFrustum(), planeMask))
        return;
    cullChildren(traverser, planeMask);
}

sglGroup* sglGroup::clone(unsigned mode) const {
    auto* copy = new sglGroup;
    copyTo(*copy, mode);
    return copy;
}

// Merges the children's last bounds without updating them; updateBound and refresh see to that
// beforehand. The group's bit is cleared first and set again when a child's bound is still
// outdated, so the group stays due for another computation.
void sglGroup::computeBound() {
    m_dirty &= ~SGL_DIRTY_BOUND;
    if (m_children.empty()) {
        m_bound.radius = 0;
        return;
    }
    // Kept spheres need one place for each child and word of its changes. A repeated node has
    // several places, and an unregistered one doesn't report, so such groups take the plain loop
    // at any size.
    if (m_children.size() >= MANY && !m_hasUnregistered && !m_repeated) return computeBoundOfMany();
    m_bound = m_children[0]->getLastBound();
    m_dirty |= m_children[0]->getDirty() & SGL_DIRTY_BOUND;
    for (std::size_t i = 1; i < m_children.size(); ++i) {
        m_bound.expandBySphere(m_children[i]->getLastBound());
        m_dirty |= m_children[i]->getDirty() & SGL_DIRTY_BOUND;
    }
}

void sglGroup::computeBoundOfMany() {
    if (!m_childSpheres) m_childSpheres = std::make_unique<sglChildSpheres>(m_children.size());
    // Only children listed with an outdated bound are read again; the rest keep the spheres taken
    // down earlier.
    for (const std::uint32_t index : m_childSpheres->listDirty(SGL_DIRTY_BOUND)) {
        sglNode& child = *m_children[index];
        // Lets sglNode::setDirty mark the right entry without a search.
        child.m_place = index;
        m_childSpheres->takeDown(index, child.getLastBound(), child.getDirty());
        m_dirty |= child.getDirty() & SGL_DIRTY_BOUND;
    }
    // The argument is true when no child's bound was left outdated.
    m_bound = m_childSpheres->merge(!(m_dirty & SGL_DIRTY_BOUND));
}

void sglGroup::updateBound() {
    if (!(m_dirty & SGL_DIRTY_BOUND) || m_boundMode == eSTATIC) return;
    // Must precede computeBound, which reads the children's bounds as they stand. A static child
    // keeps its bit here, and so does this group, until a refresh clears it.
    forEachDirtyChild(SGL_DIRTY_BOUND, [](sglNode& child) { child.updateBound(); });
    computeBound();
}

std::size_t sglGroup::indexOfChild(const sglNode* node, std::size_t start) const {
    // Also keeps the iterator below from being moved past the end.
    if (start >= m_children.size()) return NotFound;
    const auto found = std::find(m_children.begin() + start, m_children.end(), node);
    return found == m_children.end() ? NotFound : std::size_t(found - m_children.begin());
}

bool sglGroup::addChild(sglNode* node, bool registerParent) {
    if (!node) {
        sglOStream(SGL_WARNING) << "sglGroup::addChild error: trying to add a NULL child."
                                << std::endl;
        return false;
    }
    // Comes before the entry is added: isChild would otherwise find the new entry and count a
    // first arrival as a repetition, without taking a reference.
    acquireChild(*node, registerParent);
    m_children.push_back(node);
    return true;
}

bool sglGroup::insertChild(std::size_t index, sglNode* node) {
    if (!node) {
        sglOStream(SGL_WARNING) << "sglGroup::insertChild error: trying to insert a NULL child."
                                << std::endl;
        return false;
    }
    // An index equal to the size is allowed and appends.
    if (index > m_children.size()) {
        sglOStream(SGL_WARNING)
            << "sglGroup::insertChild error: trying to insert with invalid index = " << index
            << std::endl;
        return false;
    }
    acquireChild(*node, true);
    m_children.insert(index, node);
    return true;
}

sglRef<sglNode> sglGroup::removeChildAt(std::size_t index) {
    if (index >= m_children.size()) {
        sglOStream(SGL_WARNING)
            << "sglGroup::removeChildAt error: trying to remove with invalid index = " << index
            << std::endl;
        return nullptr;
    }
    // Holds the node for the caller while the group gives up its own reference. The entry is
    // erased before releaseChild, which looks for entries that remain.
    sglRef<sglNode> node(m_children[index]);
    m_children.erase(index);
    releaseChild(*node);
    return node;
}

sglRef<sglNode> sglGroup::removeChild(sglNode* node) {
    if (!node) {
        sglOStream(SGL_WARNING) << "sglGroup::removeChild error: trying to remove a NULL child."
                                << std::endl;
        return nullptr;
    }
    const auto found = std::find(m_children.rbegin(), m_children.rend(), node);
    if (found == m_children.rend()) {
        sglOStream(SGL_WARNING) << "sglGroup::removeChild error: could not find referenced child."
                                << std::endl;
        return nullptr;
    }
    // Turns the reverse position into an index: with 5 entries and the match at 3, rend - found is
    // 4, less 1 is 3. An override of removeChildAt sees this removal too.
    return removeChildAt(std::size_t(m_children.rend() - found) - 1);
}

sglRef<sglNode> sglGroup::replaceChild(std::size_t index, sglNode* node) {
    if (!node) {
        sglOStream(SGL_WARNING)
            << "sglGroup::replaceChild error: trying to replace a child with a NULL child."
            << std::endl;
        return nullptr;
    }
    if (index >= m_children.size()) {
        sglOStream(SGL_WARNING)
            << "sglGroup::replaceChild error: trying to replace with invalid index = " << index
            << std::endl;
        return nullptr;
    }
    sglRef<sglNode> former(m_children[index]);
    if (former == node) return former;
    // Taken in while the list is still the old one, and the former child released only after the
    // overwrite. Putting B in the place of A in A, B counts one repetition, gives B, B and lets A
    // go.
    acquireChild(*node, true);
    m_children[index] = node;
    releaseChild(*former);
    return former;
}

void sglGroup::copyTo(sglGroup& destination, unsigned mode) const {
    sglNode::copyTo(destination, mode);
    if (&destination == this || !(mode & SGL_COPY_STRUCTURE)) return;
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        // A repeated child is cloned once. For A, B, A the third entry finds first = 0 and adds
        // the copy's child 0 again, so the copy has the same sharing.
        const std::size_t first = m_repeated ? indexOfChild(m_children[i]) : i;
        // The clone's temporary holder lives until the statement ends, when the destination has
        // its own reference. The copy registers as a parent even where this group didn't.
        if (first == i)
            destination.addChild(sglClone(*m_children[i], mode).get());
        else
            destination.addChild(destination.getChild(first));
    }
}

bool sglGroup::isChild(const sglNode& node) const {
    // Searches the shorter list: for a node with one parent in a group of 1000 children, that is
    // one comparison. The parent list can't be relied on once a child was added unregistered.
    if (m_hasUnregistered || m_children.size() <= node.getNumParents())
        return indexOfChild(&node) != NotFound;
    return node.hasParent(*this);
}

void sglGroup::acquireChild(sglNode& node, bool registerParent) {
    // The kept spheres go by index, so a change of the list makes them useless.
    m_childSpheres.reset();
    if (isChild(node)) {
        ++m_repeated;
        return;
    }
    node.addRef();
    // Once set, the flag stays, even after the unregistered child has left.
    if (registerParent)
        node.addParent(*this);
    else
        m_hasUnregistered = true;
}

void sglGroup::releaseChild(sglNode& node) {
    m_childSpheres.reset();
    // Needs the entry to be out of the list already. If another one is left, only the count goes
    // down, and the reference and parent entry stay with it.
    if (m_repeated && indexOfChild(&node) != NotFound) {
        --m_repeated;
        return;
    }
    node.removeParent(*this);
    dropReference(node);
}

void sglGroup::forgetChild(sglNode& node) {
    m_childSpheres.reset();
    const std::size_t entries = m_children.eraseAll(&node);
    if (entries) {
        // Three entries had counted as two repetitions, so two are taken off.
        m_repeated -= std::uint32_t(entries - 1);
        dropReference(node);
    }
    // Done even when no entry was found: the loop in ~sglNode ends only because each call shortens
    // the node's parent list.
    node.removeParent(*this);
}
