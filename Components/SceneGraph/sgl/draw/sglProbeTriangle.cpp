/*
 * Intersects a ray with a triangle in two steps: first the plane, then a test in two dimensions
 * whether the point lies inside. Cheap rejections come first, and the outputs change only for an
 * accepted hit.
 */
#include "sgl/draw/sglProbe.h"

#include <cmath>

template <typename T>
void sglProbeTemplate<T>::intersectTriangle(sglRaySegment<T>& ray, const sglVec3<T>& a,
                                            const sglVec3<T>& b, const sglVec3<T>& c, int& found) {
    constexpr T PARALLEL = T(1e-6);
    const sglVec3<T> ab = b - a;
    const sglVec3<T> ac = c - a;
    const sglVec3<T> normal = ab.cross(ac);

    const T slope = normal.dot(ray.direction);
    // A negative slope means that the ray runs against the normal and meets the front.
    if (slope >= 0 && (options & SGL_PROBE_FRONT_FACES)) return;
    if (slope <= 0 && (options & SGL_PROBE_BACK_FACES)) return;
    // Also true for triangles without an area.
    if (slope * slope <= PARALLEL * PARALLEL * normal.dot(normal)) return;

    const T t = normal.dot(a - ray.origin) / slope;
    // Written as a negation so that a NaN is rejected too.
    if (!(t > 0 && t < ray.length)) return;

    // Along the axis that the normal is nearest to, the triangle keeps most of its area.
    const T x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
    // Picks the two other axes: 1 and 2 when x is largest, 2 and 0 for y, 0 and 1 for z.
    const int i = x >= y && x >= z ? 1 : y >= z ? 2 : 0;
    const int j = (i + 1) % 3;

    // The point is a + alpha * ab + beta * ac.
    const sglVec3<T> point = ray.origin + t * ray.direction - a;
    const T area = ab[i] * ac[j] - ac[i] * ab[j];
    // Cramer's rule. For a = (0,0,0), b = (4,0,0), c = (0,4,0) and a ray from (1,1,5) along
    // (0,0,-1), t is 5, `area` 16, and `alpha` and `beta` are 0.25 each: a hit.
    const T alpha = (point[i] * ac[j] - ac[i] * point[j]) / area;
    const T beta = (ab[i] * point[j] - point[i] * ab[j]) / area;
    if (!(alpha >= 0 && beta >= 0 && alpha + beta <= 1)) return;

    found = 1;
    ray.length = t;
    if (options & SGL_PROBE_NORMAL) hitNormal = sglVec3f(normal.normalized());
}

template void sglProbeTemplate<float>::intersectTriangle(sglRaySegment<float>&, const sglVec3f&,
                                                         const sglVec3f&, const sglVec3f&, int&);
template void sglProbeTemplate<double>::intersectTriangle(sglRaySegment<double>&, const sglVec3d&,
                                                          const sglVec3d&, const sglVec3d&, int&);
