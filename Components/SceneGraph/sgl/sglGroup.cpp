#include "sgl/sglGroup.h"

#include "sgl/sglCull.h"
#include "sgl/sglOStream.h"
#include "sgl/sglPick.h"

#include <algorithm>
#include <unordered_set>

namespace {

template <typename T>
int probeChildren(sglGroup& group, const std::vector<sglNode*>& children,
                  sglProbeTemplate<T>& traverser) {
    if (children.empty()) return 0;
    sglRaySegment<T> segment = traverser.segment;
    if (group.getLastBound().testRay(segment) == 0) return 0;

    int answer = 0;
    for (sglNode* child : children)
        if (child->probe(traverser) == 1) answer = 1;
    if (answer == 1 && (traverser.options & SGL_PROBE_PATH)) traverser.hitPath.push_front(&group);
    return answer;
}

template <typename T>
void pickChildren(sglGroup& group, const std::vector<sglNode*>& children, sglPick<T>& traverser,
                  unsigned planeMask) {
    if (children.empty()) return;
    if (planeMask && !group.getLastBound().testPolytope(traverser.polytope, planeMask)) return;

    if (traverser.options & SGL_PROBE_PATH) traverser.path.push_back(&group);
    for (sglNode* child : children)
        child->pick(traverser, planeMask);
    if (traverser.options & SGL_PROBE_PATH) traverser.path.pop_back();
}

template <typename T>
void cullChildren(sglGroup& group, const std::vector<sglNode*>& children, sglCull<T>& traverser,
                  unsigned planeMask) {
    traverser.recordBound(group.getLastBound());
    if (children.empty()) return;
    if (sgl::s_view_culling_enabled && planeMask &&
        !group.getLastBound().testPolytope(traverser.getFrustum(), planeMask))
        return;
    for (sglNode* child : children)
        child->cull(traverser, planeMask);
}

} // namespace

sglGroup::~sglGroup() {
    std::vector<sglNode*> children;
    children.swap(m_children);
    std::unordered_set<sglNode*> released;
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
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

int sglGroup::probe(sglProbeTemplate<double>& traverser) {
    return probeChildren(*this, m_children, traverser);
}

int sglGroup::probe(sglProbeTemplate<float>& traverser) {
    return probeChildren(*this, m_children, traverser);
}

void sglGroup::pick(sglPick<double>& traverser, unsigned planeMask) {
    pickChildren(*this, m_children, traverser, planeMask);
}

void sglGroup::pick(sglPick<float>& traverser, unsigned planeMask) {
    pickChildren(*this, m_children, traverser, planeMask);
}

void sglGroup::cull(sglCull<double>& traverser, unsigned planeMask) {
    cullChildren(*this, m_children, traverser, planeMask);
}

void sglGroup::cull(sglCull<float>& traverser, unsigned planeMask) {
    cullChildren(*this, m_children, traverser, planeMask);
}

sglGroup* sglGroup::clone(unsigned mode) const {
    auto* copy = new sglGroup;
    copyTo(*copy, mode);
    return copy;
}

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
}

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
    acquireChild(*node, true);
    m_children[index] = node;
    releaseChild(*former);
    return former;
}

void sglGroup::copyTo(sglGroup& destination, unsigned mode) const {
    sglNode::copyTo(destination, mode);
    if (&destination == this || !(mode & SGL_COPY_STRUCTURE)) return;
    for (std::size_t i = 0; i < m_children.size(); ++i) {
        const std::size_t first = m_repeated ? indexOfChild(m_children[i]) : i;
        if (first == i)
            destination.addChild(sglClone(*m_children[i], mode).get());
        else
            destination.addChild(destination.getChild(first));
    }
}

bool sglGroup::isChild(const sglNode& node) const {
    if (m_hasUnregistered || m_children.size() <= node.getNumParents())
        return indexOfChild(&node) != NotFound;
    return node.hasParent(*this);
}

void sglGroup::acquireChild(sglNode& node, bool registerParent) {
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
    if (m_repeated && indexOfChild(&node) != NotFound) {
        --m_repeated;
        return;
    }
    node.removeParent(*this);
    dropReference(node);
}

void sglGroup::forgetChild(sglNode& node) {
    const std::size_t entries = std::erase(m_children, &node);
    if (entries) {
        m_repeated -= entries - 1;
        dropReference(node);
    }
    node.removeParent(*this);
}
