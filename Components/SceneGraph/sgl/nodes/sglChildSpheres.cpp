/*
 * Merges the spheres of many children into one without visiting those that can't matter. Children
 * are grouped in runs of 64, each with dirty bits and a box around its spheres. takeDown stores a
 * sphere and voids the box of its run; merge measures such boxes anew, then passes over whole
 * runs, and single spheres, that already lie inside the result.
 */
#include "sgl/nodes/sglChildSpheres.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace {

// Adds up the squared distance to the farthest corner, axis by axis. A box from -1 to 1 lies in a
// sphere of radius 2 around the origin, as 3 < 4.
bool holdsBox(const sglSphereBound<float>& sphere, const sglVec3f& min, const sglVec3f& max) {
    double farthest = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const double center = sphere.center[axis];
        const double way = std::max(max[axis] - center, center - min[axis]);
        farthest += way * way;
    }
    return farthest < double(sphere.radius) * sphere.radius;
}

/// Without a root, and so with room to spare.
bool holdsSphere(const sglSphereBound<float>& sphere, const sglSphereBound<float>& other) {
    // The factor leaves a margin for rounding. Radii 10 and 2 leave 7.999, so centres 7 apart
    // pass. `room` must be positive before it is squared, or a larger sphere could seem to fit.
    const float room = sphere.radius * 0.9999f - other.radius;
    const sglVec3f apart = other.center - sphere.center;
    return other.radius >= 0 && room > 0 && apart.dot(apart) < room * room;
}

} // namespace

// Rounds up: 130 children need 3 runs. Bits beyond the last child stay zero, so listDirty never
// names one that doesn't exist.
sglChildSpheres::sglChildSpheres(std::size_t count)
    : m_spheres(count), m_runs((count + RUN - 1) / RUN) {
    for (std::size_t i = 0; i < count; ++i)
        markDirty(i, SGL_DIRTY_ALL);
}

void sglChildSpheres::takeDown(std::size_t index, const sglSphereBound<float>& sphere,
                               unsigned bits) {
    m_spheres[index] = {sphere.center.x, sphere.center.y, sphere.center.z, sphere.radius};
    Run& run = m_runs[index / RUN];
    run.measured = false;
    // A child that is still dirty keeps its bit and is listed again.
    if (!(bits & SGL_DIRTY_BOUND)) run.bounds &= ~bitOf(index);
    markVisited(index, bits);
}

std::vector<std::uint32_t> sglChildSpheres::listDirty(unsigned bits) const {
    std::vector<std::uint32_t> list;
    for (std::size_t run = 0; run < m_runs.size(); ++run) {
        std::uint64_t left = (bits & SGL_DIRTY_BOUND ? m_runs[run].bounds : 0) |
                             (bits & SGL_DIRTY_GEOMETRY ? m_runs[run].geometry : 0);
        // Clears the lowest set bit each time: bits 0 and 5 of run 1 give the children 64 and 69.
        for (; left; left &= left - 1)
            list.push_back(std::uint32_t(run * RUN) + std::uint32_t(std::countr_zero(left)));
    }
    return list;
}

void sglChildSpheres::measure(std::size_t run) {
    sglBoxBound box;
    for (std::size_t i = run * RUN; i < std::min((run + 1) * RUN, m_spheres.size()); ++i) {
        const sglSphereBound<float> sphere = get(i);
        if (sphere.isEmpty()) continue;
        const float reach =
            sphere.isInfinite() ? std::numeric_limits<float>::infinity() : sphere.radius;
        box.expandByPoint(sphere.center - sglVec3f{reach, reach, reach});
        box.expandByPoint(sphere.center + sglVec3f{reach, reach, reach});
    }
    m_runs[run].min = box.min;
    m_runs[run].max = box.max;
    m_runs[run].measured = true;
}

// Needs at least one child.
sglSphereBound<float> sglChildSpheres::merge(bool current) {
    m_current = current;
    sglSphereBound<float> all = get(0);
    for (std::size_t run = 0; run < m_runs.size(); ++run) {
        if (!m_runs[run].measured) measure(run);
        if (holdsBox(all, m_runs[run].min, m_runs[run].max)) continue;
        const std::size_t end = std::min((run + 1) * RUN, m_spheres.size());
        // Child 0 is where the result began, so the first run starts at 1.
        for (std::size_t i = std::max<std::size_t>(run * RUN, 1); i < end; ++i)
            if (!holdsSphere(all, get(i))) all.expandBySphere(get(i));
    }
    return all;
}
