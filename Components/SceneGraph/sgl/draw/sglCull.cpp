/*
 * Turns a visit of the scene into drawables paired with their state and transform, then draws
 * them. `setup` puts the view and the root state in place; visited nodes then push and pop
 * transforms in pairs and hand over drawables, whose state tables come from `resolve`. `draw`
 * sorts the pool and runs it through the state cache, then adds the bounds to be shown. Collected
 * items point into the stores that `setup` rewinds, so they last for one pass.
 */
#include "sgl/draw/sglCull.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/geosets/sglDrawable.h"

#include <cmath>

bool sgl::s_view_culling_enabled = true;

/// From the middle of a box to its near and far sides, along the view.
template <typename T>
static float getReach(const sglMatrix<T>& toEye, const sglBoxBound& box) {
    // The absolute values pick the farthest corner for each axis, so one sum serves both sides.
    // Unrotated, a box from (0, 0, 2) to (4, 4, 6) has a reach of 2.
    const sglVec3f half = (box.max - box.min) * 0.5f;
    return float(std::abs(toEye.column(0).z) * half.x + std::abs(toEye.column(1).z) * half.y +
                 std::abs(toEye.column(2).z) * half.z);
}

template <typename T>
sglCull<T>::sglCull() : m_lightProcessor(sglMake<sglDefaultLightProcessor>()) {
    m_pool.setSortTypes({sglStateletType::Transform});
}

template <typename T>
void sglCull<T>::setup(const sglFrameStamp& frame, const sglMatrix<T>& view,
                       const sglFrustum<T>& frustum, const Statelets& defaults,
                       const Statelets& overrides) {
    m_frame = frame;
    // Outdates every entry of m_resolved without touching it. Fresh entries hold pass 0, which the
    // first pass, 1, doesn't match.
    ++m_pass;
    m_lightProcessor->clear();
    m_transforms.rewind();
    m_tables.rewind();
    m_pool.clear();
    m_bounds.clear();

    m_places.clear();
    m_frustums.resize(1);
    m_frustums[0].transform(frustum, view);
    m_places.push_back({&addTransform(view, sglScaleFlags::of(view)), 0});

    m_rootTable.statelets.assign(sgl::s_num_statelet_types, nullptr);
    m_locked.assign(sgl::s_num_statelet_types, false);
    for (const auto& statelet : defaults)
        replace(m_rootTable, statelet.get());
    // Overrides come after the defaults, which their locks would keep out. The lock also makes a
    // second override of the same type fail.
    for (const auto& statelet : overrides)
        if (statelet && replace(m_rootTable, statelet.get())) m_locked[statelet->getType()] = true;
    m_rootTable.classify();
}

/// False when an override holds the statelet's type, or the driver has no such texture unit.
template <typename T>
bool sglCull<T>::replace(sglStateTable& table, const sglStatelet* statelet) const {
    const int type = statelet->getType();
    if (type < 0 || type >= int(table.statelets.size()) || m_locked[type]) return false;
    table.statelets[type] = statelet;
    return true;
}

template <typename T>
const sglTransformStatelet<T>& sglCull<T>::addTransform(const sglMatrix<T>& matrix,
                                                        const sglScaleFlags& scale) {
    auto& statelet = m_transforms.take();
    statelet.set(matrix, scale);
    // Counts in the order of coming, the view being first, so that drawables grouped by transform
    // often arrive already sorted.
    statelet.setIndex(int(m_transforms.getNumUsed()) - 1);
    return statelet;
}

template <typename T>
void sglCull<T>::pushTransform(const sglMatrixf& local, const sglScaleFlags& scale,
                               unsigned planeMask) {
    const Place above = m_places.back();
    Place place{&addTransform(above.transform->getMatrix() * sglMatrix<T>(local),
                              above.transform->getScale() | scale),
                above.frustum};
    if (planeMask) {
        // Deeper frustums belong to branches that the traversal has left.
        ++place.frustum;
        // This may move the frustums in memory, which is why places hold indices and the parent's
        // is looked up afterwards.
        if (place.frustum == m_frustums.size()) m_frustums.emplace_back();
        m_frustums[place.frustum].transform(m_frustums[above.frustum], local);
    }
    m_places.push_back(place);
}

template <typename T>
void sglCull<T>::addDrawable(sglDrawable& drawable, const sglStateSet& stateSet) {
    if (!drawable.isValid()) return;
    const sglStateTable& table = resolve(stateSet.getStatelets());
    const sglBoxBound& box = drawable.getLastBound();
    const sglDrawItem item{&drawable, &stateSet, &table, &getTransform()};
    const sglStateTable::Order order = table.orderOf(drawable);
    if (order == sglStateTable::Grouped) {
        m_pool.addGrouped(item);
    } else {
        const bool backToFront = order == sglStateTable::BackToFront;
        sglVec3f place = getTransform().transformPoint((box.min + box.max) * 0.5f).xyz();
        const float reach = getReach(getTransform().getMatrix(), box);
        // The eye looks along negative z. With the middle at -10 and a reach of 2, back to front
        // sorts by the far side at -12, otherwise by the near one at -8.
        place.z += backToFront ? -reach : reach;
        m_pool.addByDistance(item, backToFront, place);
    }
    if (table.highlighted) m_bounds.push_back({item.transform, &box});
}

template <typename T>
const sglStateTable& sglCull<T>::resolve(const sglStateletList& list) {
    if (list.empty()) return m_rootTable;
    if (list.getIndex() >= m_resolved.size()) m_resolved.resize(list.getIndex() + 1);
    Resolved& resolved = m_resolved[list.getIndex()];
    // The table is shared by all drawables with this list in the pass. The serial number must
    // match too, since the index alone doesn't prove that the entry was made for this list.
    if (resolved.pass == m_pass && resolved.list == list.getSerial()) return *resolved.table;

    sglStateTable& table = m_tables.take();
    table.statelets = m_rootTable.statelets;
    for (const auto& statelet : list)
        replace(table, statelet.get());
    table.classify();
    resolved = {list.getSerial(), m_pass, &table};
    return table;
}

template <typename T>
void sglCull<T>::draw() {
    glMatrixMode(GL_MODELVIEW);
    m_pool.sort();
    const sglDrawItem* first = m_pool.getFirst();
    // What follows the unsorted drawables works on the background alone, too.
    const bool hooked = sgl::s_after_unsorted_hook && !m_places.empty();
    if (!first && m_bounds.empty() && !hooked) return;

    glPushAttrib(GL_ALL_ATTRIB_BITS & ~GL_TEXTURE_BIT);
    glPushClientAttrib(GL_CLIENT_ALL_ATTRIB_BITS);
    glPushMatrix();
    if (first) {
        m_lightProcessor->apply();
        m_cache.reset(*first->table, *first->transform);
    } else {
        // Only bounds or the hook are left to draw, so the cache starts from the root state and
        // the view's transform.
        m_cache.reset(m_rootTable, *m_places.front().transform);
    }
    m_pool.draw(m_cache);
    drawBounds();
    m_cache.finish();
    glPopMatrix();
    glPopClientAttrib();
    glPopAttrib();
}

template <typename T>
void sglCull<T>::drawBounds() {
    for (const ShownBound& shown : m_bounds) {
        m_cache.apply(m_rootTable, *shown.transform);
        // The bound draws past the cache, so the state must be in place before the color is set.
        m_cache.flush();
        glColor3f(1, 1, 1);
        shown.bound->draw();
    }
}

template class sglCull<float>;
template class sglCull<double>;
