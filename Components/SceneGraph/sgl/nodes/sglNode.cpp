/*
 * Keeps a node's bound, its dirty bits and the list of its parent groups in step. setDirty carries
 * bits up to the ancestors, while refresh and updateBound compute the bound again and clear them.
 * Groups enter and leave the parent list through addParent and removeParent, which mark the
 * group's bound dirty.
 */
#include "sgl/nodes/sglNode.h"

#include "sgl/nodes/sglChildSpheres.h"
#include "sgl/nodes/sglGroup.h"

#include <algorithm>

sglNode::~sglNode() {
    // forgetChild removes the parent from this list, so the loop ends.
    while (!m_parents.empty())
        m_parents.back()->forgetChild(*this);
}

void sglNode::print(std::ostream& stream, const std::string& indent) const {
    sglObject::print(stream, indent);
    stream << indent << "sglNode: " << m_parents.size() << " parents\n"
           << indent << "Bounds computation mode: ";
    if (m_boundMode == eSTATIC)
        stream << "eSTATIC\n";
    else if (m_boundMode == eDYNAMIC)
        stream << "eDYNAMIC\n";
    else
        stream << "unknown (" << int(m_boundMode) << ")\n";
    stream << indent << "Bounding Sphere: " << m_bound << '\n';
    // Each registered parent holds a reference, so there can't be fewer references than parents.
    if (getRefCount() < m_parents.size())
        stream << indent << "**** Reference Count Error (" << m_parents.size() << ","
               << getRefCount() << ") ****\n";
    stream << indent << "    parent_list capacity = " << m_parents.capacity() << '\n';
    for (std::size_t i = 0; i < m_parents.size(); ++i)
        stream << indent << "    parent " << i << ": " << static_cast<const void*>(m_parents[i])
               << ", name = " << m_parents[i]->getName() << '\n';
}

void sglNode::refresh(const sglFrameStamp&) {
    if (m_boundMode == eSTATIC)
        m_dirty &= ~SGL_DIRTY_BOUND;
    else if (m_dirty & SGL_DIRTY_BOUND)
        computeBound();
    // The bound's bit may survive computeBound, when a group has a child whose bound is outdated.
    m_dirty &= SGL_DIRTY_BOUND;
}

void sglNode::applyInverse(sglMatrixd&) const {}
void sglNode::applyInverse(sglMatrixf&) const {}
int sglNode::probe(sglProbeTemplate<double>&) { return 0; }
int sglNode::probe(sglProbeTemplate<float>&) { return 0; }
void sglNode::pick(sglPick<double>&, unsigned) {}
void sglNode::pick(sglPick<float>&, unsigned) {}

void sglNode::updateBound() {
    if ((m_dirty & SGL_DIRTY_BOUND) && m_boundMode != eSTATIC) computeBound();
}

void sglNode::setDirty(unsigned bits) {
    // A bit that is set here is set in every ancestor already.
    if ((m_dirty & bits) == bits) return;
    m_dirty |= bits;
    for (sglGroup* parent : m_parents) {
        if (auto& spheres = parent->m_childSpheres) {
            const auto& siblings = parent->m_children;
            // A node has one place but may have several large parents, and the last to compute its
            // bound sets it. Where the place doesn't fit, that parent drops its spheres.
            if (m_place < siblings.size() && siblings[m_place] == this)
                spheres->markDirty(m_place, bits);
            else
                spheres.reset();
        }
        // The entry above is marked even if the parent has the bits already, since it tells which
        // child changed.
        if ((parent->m_dirty & bits) != bits) parent->setDirty(bits);
    }
}

const sglSphereBound<float>& sglNode::getBound() {
    updateBound();
    return m_bound;
}

void sglNode::setBound(const sglSphereBound<float>* bound, sglBoundMode mode) {
    // Tells the ancestors first; clearing the node's own bit below leaves theirs set.
    setDirty(SGL_DIRTY_BOUND);
    if (bound) {
        m_bound = *bound;
        m_dirty &= ~SGL_DIRTY_BOUND;
    } else if (mode == eSTATIC) {
        // updateBound ignores static nodes, so the mode is dynamic while the bound is computed
        // once and then frozen.
        m_boundMode = eDYNAMIC;
        updateBound();
        m_dirty &= ~SGL_DIRTY_BOUND;
    }
    m_boundMode = mode;
}

void sglNode::copyTo(sglNode& destination, unsigned mode) const {
    sglObject::copyTo(destination, mode);
    if (m_boundMode == eSTATIC) destination.setBound(&m_bound, eSTATIC);
}

void sglNode::addParent(sglGroup& group) {
    m_parents.push_back(&group);
    // Passing on the node's own bits keeps the rule that a set bit is set in every ancestor.
    group.setDirty(m_dirty | SGL_DIRTY_BOUND);
}

void sglNode::removeParent(sglGroup& group) {
    // Groups go in the reverse order of their coming more often than not.
    const auto found = std::find(m_parents.rbegin(), m_parents.rend(), &group);
    // Reached for nodes that were added without registering.
    if (found == m_parents.rend()) return;
    m_parents.erase(std::size_t(m_parents.rend() - found) - 1);
    group.setDirty(SGL_DIRTY_BOUND);
}

bool sglNode::hasParent(const sglGroup& group) const {
    return std::find(m_parents.rbegin(), m_parents.rend(), &group) != m_parents.rend();
}
