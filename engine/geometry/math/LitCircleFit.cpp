/*
 * Fits a circle in two steps: cross products around the middle of the points give the plane, then
 * a linear least-squares problem in that plane gives centre and radius.
 */
#include "engine/geometry/math/LitCircleFit.h"

#include <cmath>

std::optional<LitCircle> FitCircle(std::span<const sglVec3f> points) {
    if (points.size() < 3) return {};
    sglVec3d middle{};
    for (const sglVec3f& point : points)
        middle += sglVec3d(point);
    middle *= 1.0 / double(points.size());

    // The plane of the polygon that the points make.
    sglVec3d normal{};
    double size = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const sglVec3d a = sglVec3d(points[i]) - middle;
        // The points have to follow each other around the circle; in a scattered order the
        // products can cancel out.
        normal += a.cross(sglVec3d(points[(i + 1) % points.size()]) - middle);
        size = std::max(size, a.length());
    }
    // Measured against the size, so that scale doesn't matter, and negated so that NaN is refused
    // too.
    if (!(normal.length() > 1e-6 * size * size)) return {};
    normal.normalize();
    // An axis nearly along the normal would leave next to no cross product.
    sglVec3d u = std::fabs(normal.x) < 0.9 ? sglVec3d{1, 0, 0} : sglVec3d{0, 1, 0};
    u = u.cross(normal);
    u.normalize();
    const sglVec3d v = normal.cross(u);

    // Least squares of x^2 + y^2 = a x + b y + c; the sums of x and y are 0 around the middle.
    double xx = 0, xy = 0, yy = 0, xr = 0, yr = 0, r = 0;
    for (const sglVec3f& point : points) {
        const sglVec3d offset = sglVec3d(point) - middle;
        const double x = offset.dot(u), y = offset.dot(v), square = x * x + y * y;
        xx += x * x;
        xy += x * y;
        yy += y * y;
        xr += x * square;
        yr += y * square;
        r += square;
    }
    const double determinant = xx * yy - xy * xy;
    if (!(determinant > 1e-12 * r * r)) return {};
    const double x = (xr * yy - yr * xy) / determinant / 2;
    const double y = (yr * xx - xr * xy) / determinant / 2;
    // a and b are twice the centre and c is r / n, so the squared radius is c + x^2 + y^2.
    return LitCircle{sglVec3f(middle + u * x + v * y), sglVec3f(normal),
                     float(std::sqrt(r / double(points.size()) + x * x + y * y))};
}
