/*
 * Runs a pick by setting the traversal state to the root and sending itself through the graph,
 * where `addResult` copies the current state into a hit. Result objects move between the list of
 * hits and a free list.
 */
#include "sgl/draw/sglPick.h"

#include "sgl/nodes/sglNode.h"

template <typename T>
void sglPick<T>::PickResult::reset() {
    geode = nullptr;
    drawable = nullptr;
    matrix = sglIdentity<T>;
    path.clear();
}

template <typename T>
const typename sglPick<T>::Results& sglPick<T>::run(sglNode& root, const sglPolytope<T>& volume) {
    root.getBound();
    clearResults();
    polytope = volume;
    place.matrix = sglIdentity<T>;
    path.clear();
    root.pick(*this, volume.allPlanes());
    return m_results;
}

template <typename T>
void sglPick<T>::addResult(sglGeode* geode, sglDrawable* drawable) {
    std::unique_ptr<PickResult> result;
    if (m_free.empty()) {
        result = std::make_unique<PickResult>();
    } else {
        result = std::move(m_free.back());
        m_free.pop_back();
    }
    // Recycled results were reset by `clearResults`, so fields whose option is off don't show an
    // earlier hit.
    if (options & SGL_PROBE_GEODES) result->geode = geode;
    if (options & SGL_PROBE_DRAWABLES) result->drawable = drawable;
    if (options & SGL_PROBE_PATH) result->path = path;
    if (options & SGL_PROBE_MATRIX) result->matrix = place.matrix;
    m_results.push_back(std::move(result));
}

template <typename T>
void sglPick<T>::clearResults() {
    for (auto& result : m_results) {
        result->reset();
        m_free.push_back(std::move(result));
    }
    // Only null pointers are left after the moves.
    m_results.clear();
}

// The templates are defined here, so other sources can link only to these two types.
template class sglPick<float>;
template class sglPick<double>;
