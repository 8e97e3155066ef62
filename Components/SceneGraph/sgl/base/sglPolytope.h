#pragma once

#include <array>

#include "sgl/sglMatrix.h"

/// Result of testing a bound against planes.
enum sglContainment : int {
    SGL_OUTSIDE = 0,
    SGL_STRADDLES = 1,
    SGL_INSIDE = 2,
};

/// Convex volume of at most six planes with normals of length 1 that point inwards. The index of a
/// plane is its bit in the plane masks of the traversals.
template <class T>
class sglPolytope {
public:
    static constexpr int MAX_PLANES = 6;

    sglPolytope() = default;
    sglPolytope(const sglPolytope&) = default;
    sglPolytope& operator=(const sglPolytope&) = default;
    virtual ~sglPolytope() = default;

    /// Mask with the bits of all planes.
    unsigned allPlanes() const { return (1u << count) - 1; }

    /// Tests a bound against the planes in the mask; those that it straddles stay in the mask.
    template <class Bound>
    sglContainment testBound(const Bound& bound, unsigned& mask) const {
        unsigned kept = 0;
        for (int i = 0; i < count; ++i) {
            if (!(mask & (1u << i))) continue;
            const sglContainment side = bound.testPlane(planes[i]);
            if (side == SGL_OUTSIDE) {
                mask = 0;
                return SGL_OUTSIDE;
            }
            if (side == SGL_STRADDLES) kept |= 1u << i;
        }
        mask = kept;
        return kept ? SGL_STRADDLES : SGL_INSIDE;
    }

    /// Becomes `source` seen from a child whose coordinates `matrix` takes to the source's.
    template <class M>
    void transform(const sglPolytope& source, const sglMatrix<M>& matrix) {
        count = source.count;
        for (int i = 0; i < count; ++i) {
            const sglVec4<T> p = source.planes[i];
            const auto carried = [&](int c) {
                return T(matrix[c] * p.x + matrix[c + 1] * p.y + matrix[c + 2] * p.z +
                         matrix[c + 3] * p.w);
            };
            sglVec3<T> normal{carried(0), carried(4), carried(8)};
            // A matrix that flattens the normal leaves an infinite distance: all in or all out.
            const T distance = carried(12) / normal.normalize();
            planes[i] = {normal.x, normal.y, normal.z, distance};
        }
    }

    int count = 0;
    std::array<sglVec4<T>, MAX_PLANES> planes{};
};
