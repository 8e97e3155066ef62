#pragma once

#include "sgl/nodes/sglNode.h"

#include <cstdint>
#include <vector>

/// What a group of many children knows of them without touching them: their spheres, side by side,
/// and which of them are dirty. Children are told by their index.
class sglChildSpheres {
public:
    /// All count as dirty.
    explicit sglChildSpheres(std::size_t count);

    sglSphereBound<float> get(std::size_t index) const {
        return {m_spheres[index].xyz(), m_spheres[index].w};
    }
    /// No child's sphere has changed since it was taken down.
    bool areCurrent() const { return m_current; }

    /// These take sglDirtyBits: those that a child gets, and those that it still has.
    /// @{
    void markDirty(std::size_t index, unsigned bits) {
        Run& run = m_runs[index / RUN];
        if (bits & SGL_DIRTY_GEOMETRY) run.geometry |= bitOf(index);
        if (!(bits & SGL_DIRTY_BOUND)) return;
        run.bounds |= bitOf(index);
        m_current = false;
    }
    void markVisited(std::size_t index, unsigned bits) {
        if (!(bits & SGL_DIRTY_GEOMETRY)) m_runs[index / RUN].geometry &= ~bitOf(index);
    }
    void takeDown(std::size_t index, const sglSphereBound<float>& sphere, unsigned bits);
    /// @}
    /// The children that may have one of the bits, in their order; for SGL_DIRTY_BOUND also those
    /// whose new sphere hasn't been taken down.
    std::vector<std::uint32_t> listDirty(unsigned bits) const;
    /// The first sphere, grown by one after the other. `current`: all were up to date.
    sglSphereBound<float> merge(bool current);

private:
    /// Number of neighbours that are skipped together.
    static constexpr std::size_t RUN = 64;

    struct Run {
        /// A bit a child.
        std::uint64_t bounds = 0, geometry = 0;
        /// Around the spheres, while `measured`.
        sglVec3f min, max;
        bool measured = false;
    };

    static std::uint64_t bitOf(std::size_t index) { return std::uint64_t(1) << index % RUN; }
    void measure(std::size_t run);

    /// Centre and radius.
    std::vector<sglVec4f> m_spheres;
    std::vector<Run> m_runs;
    bool m_current = false;
};
