/*
 * Keeps an ordered list of child nodes, joins their spheres to its own bound and uses these
 * spheres to leave out subtrees when it probes, picks or culls. A node may stand in the list
 * several times but counts as one child, with one reference and at most one parent link;
 * m_repeated counts the surplus entries. m_childSpheres is either empty or runs parallel to
 * m_children, so a change of the list or of a bound must clear it. acquireChild has to run before
 * an entry is put in, releaseChild after one is taken out.
 */
#include "sgl/sglGroup.h"

#include "sgl/sglCull.h"
#include "sgl/sglOStream.h"
#include "sgl/sglPick.h"

#include <algorithm>
#include <unordered_set>

namespace {

/// From this many children on a group keeps their spheres together.
constexpr std::size_t MANY = 16;

sglSphereBound<float> toSphere(const sglVec4f& packed) { return {packed.xyz(), packed.w}; }

} // namespace

template <typename T>
int sglGroup::probeChildren(sglProbeTemplate<T>& traverser) {
    int answer = 0;
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        if (!m_childSpheres.empty()) {
            // Copied anew for each child: the test can't alter the traverser's segment, and a
            // change by an earlier child still counts.
            sglRaySegment<T> segment = traverser.segment;
            if (toSphere(m_childSpheres[i]).testRay(segment) == 0) continue;
        }
        if (m_children[i]->probe(traverser) == 1) answer = 1;
    }
    return answer;
}

// planeMask names the planes still to be tested. With 0 the spheres are passed over, and each
// child starts from the group's mask, not from what the test of a sibling left.
template <typename T>
void sglGroup::pickChildren(sglPick<T>& traverser, unsigned planeMask) {
    const bool many = planeMask && !m_childSpheres.empty();
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        unsigned childMask = planeMask;
        if (many && !toSphere(m_childSpheres[i]).testPolytope(traverser.polytope, childMask))
            continue;
        m_children[i]->pick(traverser, childMask);
    }
}

template <typename T>
void sglGroup::cullChildren(sglCull<T>& traverser, unsigned planeMask) {
    // A group records its bound before it is culled, so while bounds are shown even children
    // outside the frustum must be visited.
    const bool many = planeMask && !m_childSpheres.empty() && sgl::s_view_culling_enabled &&
                      !traverser.showBounds;
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        unsigned childMask = planeMask;
        if (many && !toSphere(m_childSpheres[i]).testPolytope(traverser.getFrustum(), childMask))
            continue;
        m_children[i]->cull(traverser, childMask);
    }
}

template int sglGroup::probeChildren(sglProbeTemplate<float>&);
template int sglGroup::probeChildren(sglProbeTemplate<double>&);
template void sglGroup::pickChildren(sglPick<float>&, unsigned);
template void sglGroup::pickChildren(sglPick<double>&, unsigned);
template void sglGroup::cullChildren(sglCull<float>&, unsigned);
template void sglGroup::cullChildren(sglCull<double>&, unsigned);

sglGroup::~sglGroup() {
    // Swapped out first, so anything that looks at the group while its children go finds it empty.
    std::vector<sglNode*> children;
    children.swap(m_children);
    std::unordered_set<sglNode*> released;
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        // A repeated child holds one reference: for A, B, A the last A is released and the first
        // one skipped.
        if (m_repeated && !released.insert(*child).second) continue;
        (*child)->removeParent(*this);
        (*child)->release();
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
    for (sglNode* child : m_children) {
        if (!child->getDirty()) continue;
        child->refresh(frame);
        left |= child->getDirty();
    }
    sglNode::refresh(frame);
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
    // Added in front as the calls return, so the path begins with the outermost group.
    if (answer && (traverser.options & SGL_PROBE_PATH)) traverser.hitPath.push_front(this);
    return answer;
}

void sglGroup::pick(sglPick<double>& traverser, unsigned mask) { pickInPlace(traverser, mask); }
void sglGroup::pick(sglPick<float>& traverser, unsigned mask) { pickInPlace(traverser, mask); }

template <typename T>
void sglGroup::pickInPlace(sglPick<T>& traverser, unsigned planeMask) {
    if (m_children.empty()) return;
    if (planeMask && !m_bound.testPolytope(traverser.polytope, planeMask)) return;
    // Unlike a probe, a pick carries the path along on the way down, so each push needs its pop.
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

// Works from the last bounds of the children, without updating them. A child that is still out of
// date leaves the bit set here too, so a later updateBound tries again.
void sglGroup::computeBound() {
    m_dirty &= ~SGL_DIRTY_BOUND;
    if (m_children.empty()) {
        m_bound.radius = 0;
        return;
    }
    m_bound = m_children.front()->getLastBound();
    m_dirty |= m_children.front()->getDirty() & SGL_DIRTY_BOUND;
    for (std::size_t i = 1; i < m_children.size(); ++i) {
        m_bound.expandBySphere(m_children[i]->getLastBound());
        m_dirty |= m_children[i]->getDirty() & SGL_DIRTY_BOUND;
    }

    m_childSpheres.clear();
    // The spheres are kept from 16 children on, and just while they can be relied on: an
    // unregistered child has no parent link to report a change through, and a dirty bound may be
    // wrong.
    if (m_children.size() < MANY || m_hasUnregistered || (m_dirty & SGL_DIRTY_BOUND)) return;
    m_childSpheres.reserve(m_children.size());
    for (const sglNode* child : m_children) {
        const sglSphereBound<float>& sphere = child->getLastBound();
        m_childSpheres.push_back(
            {sphere.center.x, sphere.center.y, sphere.center.z, sphere.radius});
    }
}

void sglGroup::setDirty(unsigned bits) {
    // A stale sphere could leave out a child that has moved into view. Until computeBound packs
    // them again, the children are visited without this test.
    if (bits & SGL_DIRTY_BOUND) m_childSpheres.clear();
    sglNode::setDirty(bits);
}

// Children come first, because computeBound reads their results. A static bound stays as it is,
// and so does its dirty bit.
void sglGroup::updateBound() {
    if (!(m_dirty & SGL_DIRTY_BOUND) || m_boundMode == eSTATIC) return;
    for (sglNode* child : m_children)
        if (child->getDirty() & SGL_DIRTY_BOUND) child->updateBound();
    computeBound();
}

sglNode* sglGroup::getChild(std::size_t index) const {
    return index < m_children.size() ? m_children[index] : nullptr;
}

std::size_t sglGroup::indexOfChild(const sglNode* node, std::size_t start) const {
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
    if (index > m_children.size()) {
        sglOStream(SGL_WARNING)
            << "sglGroup::insertChild error: trying to insert with invalid index = " << index
            << std::endl;
        return false;
    }
    acquireChild(*node, true);
    m_children.insert(m_children.begin() + index, node);
    return true;
}

sglRef<sglNode> sglGroup::removeChildAt(std::size_t index) {
    if (index >= m_children.size()) {
        sglOStream(SGL_WARNING)
            << "sglGroup::removeChildAt error: trying to remove with invalid index = " << index
            << std::endl;
        return nullptr;
    }
    // Holds the node while the group gives up its reference, and hands it to the caller.
    sglRef<sglNode> node(m_children[index]);
    m_children.erase(m_children.begin() + index);
    releaseChild(*node);
    return node;
}

sglRef<sglNode> sglGroup::removeChild(sglNode* node) {
    if (!node) {
        sglOStream(SGL_WARNING) << "sglGroup::removeChild error: trying to remove a NULL child."
                                << std::endl;
        return nullptr;
    }
    // The last entry goes first: in A, B, A the search stops at distance 3 from rend, which makes
    // index 2.
    const auto found = std::find(m_children.rbegin(), m_children.rend(), node);
    if (found == m_children.rend()) {
        sglOStream(SGL_WARNING) << "sglGroup::removeChild error: could not find referenced child."
                                << std::endl;
        return nullptr;
    }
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
    // The new node is looked up before it is in the list, the former one after it has left, so the
    // count of repeats comes out right. Replacing the second A of A, A by B leaves m_repeated at
    // 0.
    acquireChild(*node, true);
    m_children[index] = node;
    releaseChild(*former);
    return former;
}

void sglGroup::copyTo(sglGroup& destination, unsigned mode) const {
    sglNode::copyTo(destination, mode);
    // Copying to itself would append children to the list being walked, without end.
    if (&destination == this || !(mode & SGL_COPY_STRUCTURE)) return;
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        // A repeated child is cloned once: A, B, A gives A1, B1, A1. The index found here fits the
        // copy only if that had no children before.
        const std::size_t first = m_repeated ? indexOfChild(m_children[i]) : i;
        if (first == i)
            destination.addChild(sglClone(*m_children[i], mode).get());
        else
            destination.addChild(destination.getChild(first));
    }
}

bool sglGroup::isChild(const sglNode& node) const {
    // Searches the shorter of two lists, the children here or the parents there. The parents can't
    // tell of an unregistered child.
    if (m_hasUnregistered || m_children.size() <= node.getNumParents())
        return indexOfChild(&node) != NotFound;
    return node.hasParent(*this);
}

void sglGroup::acquireChild(sglNode& node, bool registerParent) {
    m_childSpheres.clear();
    if (isChild(node)) {
        ++m_repeated;
        return;
    }
    node.addRef();
    if (registerParent)
        node.addParent(*this);
    else
        m_hasUnregistered = true;
}

void sglGroup::releaseChild(sglNode& node) {
    m_childSpheres.clear();
    // After removing one A from A, B, A another is found, so m_repeated falls to 0 and the
    // reference stays. The next removal of A drops it.
    if (m_repeated && indexOfChild(&node) != NotFound) {
        --m_repeated;
        return;
    }
    node.removeParent(*this);
    dropReference(node);
}

void sglGroup::forgetChild(sglNode& node) {
    m_childSpheres.clear();
    // Takes out all entries at once: with A, B, A two go, m_repeated loses 1 and one reference is
    // dropped.
    const std::size_t entries = std::erase(m_children, &node);
    if (entries) {
        m_repeated -= entries - 1;
        dropReference(node);
    }
    node.removeParent(*this);
}
