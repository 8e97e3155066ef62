#pragma once

#include "sgl/base/sglPolytope.h"

/// The volume a camera sees, in its own coordinates (looking along -z).
template <class T>
class sglFrustum : public sglPolytope<T> {
public:
    /// Window on the near plane and the distances of near and far plane. False when the volume is
    /// flat, which leaves no planes, or when `near` is not positive, which changes nothing.
    bool buildPerspective(double left, double right, double bottom, double top, double near,
                          double far) {
        if (near <= 0) return false;
        orthographic = false;
        fovy = std::atan2(top, near) - std::atan2(bottom, near);
        return build(left, right, bottom, top, near, far, far / near);
    }
    bool buildOrtho(double left, double right, double bottom, double top, double near, double far) {
        orthographic = true;
        fovy = -1;
        return build(left, right, bottom, top, near, far, 1);
    }

    bool orthographic = true;
    double aspect = 1;
    /// Vertical field of view in radians; -1 without perspective.
    double fovy = -1;

private:
    bool build(double left, double right, double bottom, double top, double near, double far,
               double farScale) {
        aspect = (right - left) / (top - bottom);
        this->count = 0;
        // Bit 0 of a corner's index is right, bit 1 top, bit 2 far.
        std::array<sglVec3d, 8> corners;
        sglVec3d middle;
        for (int i = 0; i < 8; ++i) {
            const double scale = i & 4 ? farScale : 1;
            corners[i] = {(i & 1 ? right : left) * scale, (i & 2 ? top : bottom) * scale,
                          i & 4 ? -far : -near};
            middle += corners[i] / 8.0;
        }
        // Left, top, right, bottom, near, far.
        static constexpr int faces[6][3] = {{0, 2, 4}, {2, 3, 6}, {1, 3, 5},
                                            {0, 1, 4}, {0, 1, 2}, {4, 5, 6}};
        for (int i = 0; i < 6; ++i) {
            const sglVec3d& p = corners[faces[i][0]];
            sglVec3d normal = (corners[faces[i][1]] - p).cross(corners[faces[i][2]] - p);
            if (normal.normalize() == 0) return false;
            if (normal.dot(middle - p) < 0) normal = -normal;
            this->planes[i] = {T(normal.x), T(normal.y), T(normal.z), T(-normal.dot(p))};
        }
        this->count = 6;
        return true;
    }
};
