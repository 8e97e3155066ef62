#pragma once

#include <limits>
#include <ostream>

#include "sgl/base/sglBoxBound.h"

/// Sphere; with radius 0 it bounds nothing, with a negative radius everything.
template <class T>
class sglSphereBound : public sglBound {
public:
    sglSphereBound() = default;
    sglSphereBound(const sglVec3<T>& center, T radius) : radius(radius), center(center) {}

    bool isEmpty() const { return radius == 0; }
    bool isInfinite() const { return radius < 0; }

    void setFromBox(const sglBoxBound& box);
    void expandBySphere(const sglSphereBound& other);
    /// Moves the centre by the matrix and scales the radius as far as the matrix stretches
    /// anything.
    void transform(const sglMatrix<T>& matrix);

    template <class P>
    sglContainment testPlane(const sglVec4<P>& plane) const {
        if (radius < 0) return SGL_STRADDLES;
        if (radius == 0) return SGL_OUTSIDE;
        const P distance = plane.x * center.x + plane.y * center.y + plane.z * center.z + plane.w;
        if (distance - radius > 0) return SGL_INSIDE;
        return distance + radius < 0 ? SGL_OUTSIDE : SGL_STRADDLES;
    }
    /// Tests the planes in the mask; those that the sphere straddles stay in it.
    template <class P>
    sglContainment testPolytope(const sglPolytope<P>& polytope, unsigned& mask) const;

    /// 0 for a miss, 1 for a hit, which shortens the ray, 2 when the ray starts inside.
    template <class P>
    int testRay(sglRaySegment<P>& ray) const;

    void draw() const override;

    T radius = 0;
    sglVec3<T> center;
};

template <class T>
std::ostream& operator<<(std::ostream& out, const sglSphereBound<T>& sphere);

template <class T>
template <class P>
sglContainment sglSphereBound<T>::testPolytope(const sglPolytope<P>& polytope,
                                               unsigned& mask) const {
    if (radius < 0) {
        mask = polytope.allPlanes();
        return SGL_STRADDLES;
    }
    return polytope.testBound(*this, mask);
}

template <class T>
template <class P>
int sglSphereBound<T>::testRay(sglRaySegment<P>& ray) const {
    if (radius == 0) return 0;
    if (radius < 0) return 2;
    const sglVec3<P> toCenter = sglVec3<P>(center) - ray.origin;
    const P beyond = toCenter.dot(toCenter) - P(radius) * P(radius);
    if (beyond < 0) return 2;

    // Rays keep their parameters in scaled coordinates, so their direction may have any length.
    const P square = ray.direction.dot(ray.direction);
    const P along = toCenter.dot(ray.direction);
    const P discriminant = along * along - square * beyond;
    if (along < 0 || discriminant < 0 || square == 0) return 0;
    const P t = (along - std::sqrt(discriminant)) / square;
    if (t > ray.length) return 0;
    ray.length = t;
    return 1;
}

extern template class sglSphereBound<float>;
