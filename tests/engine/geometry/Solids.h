#pragma once

#include "sgl/sglMatrix.h"

#include <numbers>
#include <vector>

/// Closed surfaces as separate triangles, three corners each, counter-clockwise from outside.
namespace test {

using Corners = std::vector<sglVec3f>;

inline void AddQuad(Corners& corners, const sglVec3f& a, const sglVec3f& b, const sglVec3f& c,
                    const sglVec3f& d) {
    corners.insert(corners.end(), {a, b, c, a, c, d});
}

/// From -1 to 1 on each axis.
inline Corners MakeCubeCorners() {
    Corners corners;
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {-1.0f, 1.0f}) {
            sglVec3f n, u, v;
            n[axis] = u[(axis + 1) % 3] = side;
            v[(axis + 2) % 3] = 1;
            AddQuad(corners, n - u - v, n + u - v, n + u + v, n - u + v);
        }
    return corners;
}

/// Around the z axis, from -length / 2 to length / 2, with a ring of vertices at z = 0. Without an
/// inner radius it is a cylinder.
inline Corners MakeTubeCorners(float outer, float inner, float length, int sides = 48) {
    const auto at = [&](float radius, int side, float z) {
        const double angle = 2 * std::numbers::pi * (side % sides) / sides;
        return sglVec3f{float(radius * std::cos(angle)), float(radius * std::sin(angle)), z};
    };
    const float half = length / 2;
    const sglVec2f profile[] = {{inner, -half}, {outer, -half}, {outer, 0},    {outer, half},
                                {inner, half},  {inner, 0},     {inner, -half}};
    Corners corners;
    for (int step = 0; step < (inner > 0 ? 6 : 4); ++step)
        for (int i = 0; i < sides; ++i) {
            const sglVec2f &from = profile[step], &to = profile[step + 1];
            AddQuad(corners, at(from.x, i, from.y), at(from.x, i + 1, from.y),
                    at(to.x, i + 1, to.y), at(to.x, i, to.y));
        }
    return corners;
}

/// A ball around the origin, in `steps` bands from pole to pole.
inline Corners MakeBallCorners(float radius, int steps = 24) {
    const auto at = [&](int band, int side) {
        const double up = std::numbers::pi * band / steps, round = std::numbers::pi * side / steps;
        return sglVec3f{float(std::sin(up) * std::cos(round)),
                        float(std::sin(up) * std::sin(round)), float(-std::cos(up))} *
               radius;
    };
    Corners corners;
    for (int band = 0; band < steps; ++band)
        for (int side = 0; side < 2 * steps; ++side)
            AddQuad(corners, at(band, side), at(band, side + 1), at(band + 1, side + 1),
                    at(band + 1, side));
    return corners;
}

} // namespace test
