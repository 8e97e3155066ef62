/*
 * Holds the drawables of one node and leads the ray, pick and cull traversals to them, with one
 * template for both precisions. An entry in m_drawables goes with a reference and a parent link,
 * which insertion adds and removal takes back. Bounds come from below: updateBound refreshes dirty
 * drawables, and computeBound joins their boxes into the node's sphere. Dirty bits that a drawable
 * can't get rid of are passed on to the geode, so that it is visited again.
 */
#include "sgl/nodes/sglGeode.h"

#include "sgl/base/sglOStream.h"
#include "sgl/draw/sglCull.h"
#include "sgl/draw/sglPick.h"

#include <algorithm>

namespace {

/// What a ray finds in a geode, by the precision that the options ask for.
template <typename T>
int probeDrawables(sglGeode& geode, const std::vector<sglDrawable*>& drawables,
                   sglProbeTemplate<T>& traverser) {
    // A copy, so that a test without a hit leaves the traverser's segment alone.
    sglRaySegment<T> segment = traverser.segment;
    const int start = geode.getLastBound().testRay(segment);
    if (start == 0) return 0;

    const unsigned options = traverser.options;
    // Without these options the geode's sphere alone decides. An answer of 2 is passed on without
    // recording a hit.
    if (!(options & (SGL_PROBE_EXACT | SGL_PROBE_DRAWABLES))) {
        if (start == 2) return 2;
        traverser.segment = segment;
        traverser.hitGeode = &geode;
        traverser.hit = true;
        return 1;
    }

    int answer = 0;
    for (sglDrawable* drawable : drawables) {
        if (options & SGL_PROBE_EXACT) {
            if (drawable->probe(traverser) != 1) continue;
        } else {
            // Starts afresh from the traverser's segment, which drops whatever a failed test did
            // to the copy. After a hit the copy is stored back, so the next drawables are tested
            // against it, and a later hit replaces the earlier one.
            segment = traverser.segment;
            if (drawable->getLastBound().testRay(segment) != 1) continue;
            traverser.segment = segment;
        }
        if (options & SGL_PROBE_DRAWABLES) traverser.hitDrawable = drawable;
        if (options & SGL_PROBE_GEODES) traverser.hitGeode = &geode;
        traverser.hit = true;
        answer = 1;
    }
    return answer;
}

template <typename T>
int probeGeode(sglGeode& geode, const std::vector<sglDrawable*>& drawables,
               sglProbeTemplate<T>& traverser) {
    const int answer = probeDrawables(geode, drawables, traverser);
    // Matrix and path are written only for a hit; otherwise those of an earlier hit elsewhere
    // stay.
    if (answer != 1) return answer;
    if (traverser.options & SGL_PROBE_MATRIX) traverser.hitMatrix = traverser.place.matrix;
    // The groups above put themselves in front on the way back.
    if (traverser.options & SGL_PROBE_PATH) traverser.hitPath.assign(1, &geode);
    return 1;
}

template <typename T>
void pickDrawables(sglGeode& geode, const std::vector<sglDrawable*>& drawables,
                   sglPick<T>& traverser, unsigned planeMask) {
    if (!geode.getLastBound().testPolytope(traverser.polytope, planeMask)) return;

    // Pushed before the results are added, so that the path ends with this geode while addResult
    // runs. The early return above comes before the push, which keeps push and pop paired.
    if (traverser.options & SGL_PROBE_PATH) traverser.path.push_back(&geode);
    // Drawables take precedence when both options are set; with neither, nothing is added.
    if (traverser.options & SGL_PROBE_DRAWABLES) {
        for (sglDrawable* drawable : drawables)
            if (drawable->cullTest(traverser.polytope, planeMask))
                traverser.addResult(&geode, drawable);
    } else if (traverser.options & SGL_PROBE_GEODES) {
        traverser.addResult(&geode, nullptr);
    }
    if (traverser.options & SGL_PROBE_PATH) traverser.path.pop_back();
}

template <typename T>
void cullDrawables(sglGeode& geode, const std::vector<sglDrawable*>& drawables,
                   sglCull<T>& traverser, unsigned planeMask) {
    // Comes before the returns, so the bound is recorded even when nothing of the geode is drawn.
    traverser.recordBound(geode.getLastBound());
    // Switching off isCullEnabled means that no drawables are added, not that they are added
    // untested.
    if (!geode.isCullEnabled() || drawables.empty()) return;
    if (sgl::s_view_culling_enabled && planeMask &&
        !geode.getLastBound().testPolytope(traverser.getFrustum(), planeMask))
        return;
    for (sglDrawable* drawable : drawables)
        if (drawable->cullTest(traverser.getFrustum(), planeMask))
            traverser.addDrawable(*drawable, drawable->findStateSet(traverser.passMask));
}

} // namespace

// Each drawable leaves the list before it is told, so the list never holds one that has been
// released. release() comes last because it may end the drawable's life.
sglGeode::~sglGeode() {
    while (!m_drawables.empty()) {
        sglDrawable* drawable = m_drawables.back();
        m_drawables.pop_back();
        drawable->removeParent(*this);
        drawable->release();
    }
}

void sglGeode::print(std::ostream& stream, const std::string& indent) const {
    sglNode::print(stream, indent);
    stream << indent << "sglGeode, " << m_drawables.size() << " geometries\n";
    for (std::size_t i = 0; i < m_drawables.size(); ++i)
        stream << indent << "    geometry " << i << ": " << static_cast<const void*>(m_drawables[i])
               << '\n';
}

void sglGeode::refresh(const sglFrameStamp& frame) {
    // What couldn't be compiled stays to be done.
    unsigned left = 0;
    for (sglDrawable* drawable : m_drawables) {
        if (!drawable->getDirty()) continue;
        drawable->compile();
        left |= drawable->getDirty();
    }
    sglNode::refresh(frame);
    // Added after sglNode::refresh, so that these bits stay set whatever the base does with
    // m_dirty.
    m_dirty |= left & SGL_DIRTY_GEOMETRY;
}

// Virtual methods can't be templates, hence an overload for each precision here and below.
int sglGeode::probe(sglProbeTemplate<double>& traverser) {
    return probeGeode(*this, m_drawables, traverser);
}

int sglGeode::probe(sglProbeTemplate<float>& traverser) {
    return probeGeode(*this, m_drawables, traverser);
}

void sglGeode::pick(sglPick<double>& traverser, unsigned planeMask) {
    pickDrawables(*this, m_drawables, traverser, planeMask);
}

void sglGeode::pick(sglPick<float>& traverser, unsigned planeMask) {
    pickDrawables(*this, m_drawables, traverser, planeMask);
}

void sglGeode::cull(sglCull<double>& traverser, unsigned planeMask) {
    cullDrawables(*this, m_drawables, traverser, planeMask);
}

void sglGeode::cull(sglCull<float>& traverser, unsigned planeMask) {
    cullDrawables(*this, m_drawables, traverser, planeMask);
}

sglGeode* sglGeode::clone(unsigned mode) const {
    auto* copy = new sglGeode;
    copyTo(*copy, mode);
    return copy;
}

void sglGeode::computeBound() {
    // Cleared first, then set again by any drawable whose bound is still dirty after it was asked
    // for its box.
    m_dirty &= ~SGL_DIRTY_BOUND;
    sglBoxBound box;
    for (sglDrawable* drawable : m_drawables) {
        box.expandByBox(drawable->getBound());
        m_dirty |= drawable->getDirty() & SGL_DIRTY_BOUND;
    }
    m_bound.setFromBox(box);
}

// The drawables go first, since computeBound reads their boxes. A static bound is left as it is,
// and its dirty bit too.
void sglGeode::updateBound() {
    if (!(m_dirty & SGL_DIRTY_BOUND) || m_boundMode == eSTATIC) return;
    for (sglDrawable* drawable : m_drawables)
        if (drawable->getDirty() & SGL_DIRTY_BOUND) drawable->updateBound();
    computeBound();
}

sglDrawable* sglGeode::getGeometry(std::size_t index) const {
    return index < m_drawables.size() ? m_drawables[index] : nullptr;
}

std::size_t sglGeode::indexOfGeometry(const sglDrawable* drawable) const {
    const auto found = std::find(m_drawables.begin(), m_drawables.end(), drawable);
    return found == m_drawables.end() ? NotFound : std::size_t(found - m_drawables.begin());
}

bool sglGeode::addGeometry(sglDrawable* drawable) {
    if (!drawable) {
        sglOStream(SGL_WARNING) << "sglGeode::addGeometry error: trying to add a NULL geometry."
                                << std::endl;
        return false;
    }
    // Compares with the front only, so the largest stays there but the rest isn't sorted: 100, 50,
    // 200 and 60 triangles end up as 200, 100, 50, 60. Indices of earlier drawables may therefore
    // shift.
    const bool isLargest = !m_drawables.empty() &&
                           m_drawables.front()->getNumTriangles() < drawable->getNumTriangles();
    return insertGeometry(isLargest ? 0 : m_drawables.size(), drawable);
}

// An index equal to the size appends. Nothing looks for duplicates: a drawable inserted twice has
// two entries and two references.
bool sglGeode::insertGeometry(std::size_t index, sglDrawable* drawable) {
    if (!drawable) {
        sglOStream(SGL_WARNING)
            << "sglGeode::insertGeometry error: trying to insert a NULL geometry." << std::endl;
        return false;
    }
    if (index > m_drawables.size()) {
        sglOStream(SGL_WARNING)
            << "sglGeode::insertGeometry error: trying to insert with invalid index = " << index
            << std::endl;
        return false;
    }
    m_drawables.insert(m_drawables.begin() + index, drawable);
    drawable->addRef();
    drawable->addParent(*this);
    return true;
}

sglRef<sglDrawable> sglGeode::removeGeometry(sglDrawable* drawable) {
    if (!drawable) {
        sglOStream(SGL_WARNING)
            << "sglGeode::removeGeometry error: trying to remove a NULL geometry." << std::endl;
        return nullptr;
    }
    const std::size_t index = indexOfGeometry(drawable);
    if (index == NotFound) {
        sglOStream(SGL_WARNING)
            << "sglGeode::removeGeometry error: could not find referenced geometry." << std::endl;
        return nullptr;
    }
    // Holds the drawable before the list's reference is dropped, so that it survives until the
    // caller has it. If it was inserted twice, only its first entry goes.
    sglRef<sglDrawable> removed(drawable);
    m_drawables.erase(m_drawables.begin() + index);
    drawable->removeParent(*this);
    dropReference(*drawable);
    return removed;
}

void sglGeode::removeGeometries(const std::function<bool(const sglDrawable& drawable)>& test) {
    // Keeps the order of those that stay. `test` must not add or remove geometries here, as that
    // would invalidate the iterators in use.
    const auto rest = std::stable_partition(m_drawables.begin(), m_drawables.end(),
                                            [&](const sglDrawable* d) { return !test(*d); });
    // These references have to be taken before the erase, which throws away the only pointers to
    // the drawables that the loop below needs.
    const std::vector<sglRef<sglDrawable>> removed(rest, m_drawables.end());
    m_drawables.erase(rest, m_drawables.end());
    for (const auto& drawable : removed) {
        drawable->removeParent(*this);
        dropReference(*drawable);
    }
}

void sglGeode::copyTo(sglGeode& destination, unsigned mode) const {
    sglNode::copyTo(destination, mode);
    // Copying onto itself would add to the list that the loop is walking through.
    if (&destination == this || !(mode & SGL_COPY_STRUCTURE)) return;
    // The drawables are shared, not cloned, and join those that the destination already has.
    // addGeometry may change their order: 50 and 100 triangles arrive as 100, 50.
    for (sglDrawable* drawable : m_drawables)
        destination.addGeometry(drawable);
}

// Takes out one entry, if there is one, but ends the parent link in either case. Unlike
// removeGeometry it holds no reference, so the caller has to keep the drawable alive throughout
// the call.
void sglGeode::forgetGeometry(sglDrawable& drawable) {
    const std::size_t index = indexOfGeometry(&drawable);
    if (index != NotFound) {
        m_drawables.erase(m_drawables.begin() + index);
        dropReference(drawable);
    }
    drawable.removeParent(*this);
}
