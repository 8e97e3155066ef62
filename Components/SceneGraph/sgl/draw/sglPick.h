#pragma once

#include "sgl/draw/sglProbe.h"

#include <memory>
#include <vector>

/// Collects everything inside a convex volume. Results of earlier runs are used again, so that
/// repeated picks don't allocate.
template <typename T>
class sglPick {
public:
    /// One hit. Fields that the options don't ask for stay empty; nothing is counted.
    struct PickResult : sglProbeTemplate<T>::ProbeResult {
        void reset() override;

        sglGeode* geode = nullptr;
        sglDrawable* drawable = nullptr;
        sglMatrix<T> matrix;
        std::vector<sglNode*> path;
    };
    using Results = std::vector<std::unique_ptr<PickResult>>;

    /// Takes SGL_PROBE_DRAWABLES, _GEODES, _MATRIX and _PATH.
    explicit sglPick(unsigned options = SGL_PROBE_DRAWABLES | SGL_PROBE_GEODES)
        : options(options) {}

    /// Picks below the root, in whose coordinates the volume is; the former results go.
    const Results& run(sglNode& root, const sglPolytope<T>& volume);

    /// In the order in which the nodes were met: depth first, children and drawables in theirs.
    const Results& getResults() const { return m_results; }
    void addResult(sglGeode* geode, sglDrawable* drawable);
    void clearResults();

    unsigned options;

    /// State of the traversal, for the nodes it visits.
    /// @{
    sglPolytope<T> polytope; ///< in the coordinates of the node being visited
    sglProbePlace<T> place;
    std::vector<sglNode*> path; ///< from the root to the node being visited
    /// @}

private:
    Results m_results;
    Results m_free;
};
