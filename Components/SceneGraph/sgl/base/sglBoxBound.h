#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <ostream>

#include "sgl/base/sglBound.h"
#include "sgl/base/sglPolytope.h"
#include "sgl/base/sglRaySegment.h"

/// Axis-aligned box; empty when new.
class sglBoxBound : public sglBound {
public:
    sglBoxBound() = default;
    sglBoxBound(const sglVec3f& minimum, const sglVec3f& maximum) : min(minimum), max(maximum) {}

    void setEmpty() { *this = sglBoxBound(); }
    bool isEmpty() const { return min.x > max.x; }

    void expandByPoint(const sglVec3f& p) {
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    }
    void expandByBox(const sglBoxBound& other) {
        if (other.isEmpty()) return;
        expandByPoint(other.min);
        expandByPoint(other.max);
    }
    /// Grows by `count` vertices of 2, 3 or 4 components `byteStride` apart: consecutive ones, or
    /// those that `indices` name (`indexStride` indices apart). The element type is a code of the
    /// data pointers; short, int, float and double are known, others answer false. Vertices of two
    /// components lie at z = 0, those of four are divided by the last.
    bool expandByVertices(const void* first, int type, int components, std::ptrdiff_t byteStride,
                          std::size_t count, const std::uint32_t* indices = nullptr,
                          std::ptrdiff_t indexStride = 1);

    sglContainment testPlane(const sglVec4f& plane) const;
    sglContainment testPlane(const sglVec4d& plane) const { return testPlane(sglVec4f(plane)); }
    /// Tests the planes in the mask; those that the box straddles stay in it.
    template <class T>
    sglContainment testPolytope(const sglPolytope<T>& polytope, unsigned& mask) const;

    /// 0 for a miss, 1 for a hit, which shortens the ray, 2 when the ray starts inside.
    template <class T>
    int testRay(sglRaySegment<T>& ray) const;

    void draw() const override;
    /// Draws the faces.
    void drawSolid() const;

    sglVec3f min{LARGEST, LARGEST, LARGEST};
    sglVec3f max{-LARGEST, -LARGEST, -LARGEST};

private:
    static constexpr float LARGEST = std::numeric_limits<float>::max();
};

std::ostream& operator<<(std::ostream& out, const sglBoxBound& box);

inline sglContainment sglBoxBound::testPlane(const sglVec4f& plane) const {
    if (isEmpty()) return SGL_OUTSIDE;
    // The corners that lie farthest along the normal and farthest against it.
    const sglVec3f inner{plane.x > 0 ? max.x : min.x, plane.y > 0 ? max.y : min.y,
                         plane.z > 0 ? max.z : min.z};
    const sglVec3f outer{plane.x > 0 ? min.x : max.x, plane.y > 0 ? min.y : max.y,
                         plane.z > 0 ? min.z : max.z};
    if (plane.xyz().dot(inner) + plane.w < 0) return SGL_OUTSIDE;
    return plane.xyz().dot(outer) + plane.w >= 0 ? SGL_INSIDE : SGL_STRADDLES;
}

template <class T>
sglContainment sglBoxBound::testPolytope(const sglPolytope<T>& polytope, unsigned& mask) const {
    return polytope.testBound(*this, mask);
}

template <class T>
int sglBoxBound::testRay(sglRaySegment<T>& ray) const {
    if (isEmpty()) return 0;

    // On each axis where the origin lies beside the box, the ray enters through the nearer face.
    bool inside = true;
    sglVec3<T> parameters{-1, -1, -1};
    for (int i = 0; i < 3; ++i) {
        const T origin = ray.origin[i];
        if (origin >= min[i] && origin <= max[i]) continue;
        inside = false;
        const T face = origin < min[i] ? min[i] : max[i];
        if (ray.direction[i] != 0) parameters[i] = (face - origin) / ray.direction[i];
    }
    if (inside) return 2;

    int entry = 0;
    for (int i = 1; i < 3; ++i)
        if (parameters[i] > parameters[entry]) entry = i;
    const T t = parameters[entry];
    if (!(t >= 0 && t <= ray.length)) return 0;

    for (int i = 0; i < 3; ++i) {
        if (i == entry) continue;
        const T hit = ray.origin[i] + t * ray.direction[i];
        if (!(hit >= min[i] && hit <= max[i])) return 0;
    }
    ray.length = t;
    return 1;
}
