#include "engine/animation/LitFrameBlend.h"

#include <algorithm>
#include <cmath>

namespace {

using Quaternion = sglVec4d;

/// Apart by less than this, two rotations are blended in a straight line.
constexpr double CLOSE = 1e-5;

Quaternion multiply(const Quaternion& a, const Quaternion& b) {
    const sglVec3d u = a.xyz(), v = b.xyz();
    const sglVec3d xyz = u.cross(v) + v * a.w + u * b.w;
    return {xyz.x, xyz.y, xyz.z, a.w * b.w - u.dot(v)};
}

Quaternion conjugate(const Quaternion& q) { return {-q.x, -q.y, -q.z, q.w}; }

/// Half the rotation vector.
sglVec3d logarithm(const Quaternion& q) {
    const sglVec3d axis = q.xyz();
    const double sine = axis.length();
    return sine < 1e-12 ? axis : axis * (std::atan2(sine, q.w) / sine);
}

Quaternion exponential(const sglVec3d& v) {
    const double angle = v.length();
    const sglVec3d axis = angle < 1e-12 ? v : v * (std::sin(angle) / angle);
    return {axis.x, axis.y, axis.z, std::cos(angle)};
}

Quaternion fromRotation(const sglMatrixf& m) {
    // The largest part is the one that can be divided by.
    const double xx = m[0], yy = m[5], zz = m[10];
    Quaternion q;
    if (const double trace = xx + yy + zz; trace > 0) {
        q = {m[6] - m[9], m[8] - m[2], m[1] - m[4], trace + 1};
    } else if (xx >= yy && xx >= zz) {
        q = {1 + xx - yy - zz, double(m[1]) + m[4], double(m[8]) + m[2], double(m[6]) - m[9]};
    } else if (yy >= zz) {
        q = {double(m[1]) + m[4], 1 + yy - xx - zz, double(m[6]) + m[9], double(m[8]) - m[2]};
    } else {
        q = {double(m[8]) + m[2], double(m[6]) + m[9], 1 + zz - xx - yy, double(m[1]) - m[4]};
    }
    q.normalize();
    return q;
}

sglMatrixf toMatrix(const Quaternion& q, const sglVec3f& scale, const sglVec3f& origin) {
    const auto rotated = [&](const sglVec3d& axis, float length) {
        const sglVec3d twice = q.xyz().cross(axis) * 2.0;
        return sglVec3f(axis + twice * q.w + q.xyz().cross(twice)) * length;
    };
    sglMatrixf matrix = sglMatrixf::translation(origin);
    matrix.setColumn(0, rotated({1, 0, 0}, scale.x));
    matrix.setColumn(1, rotated({0, 1, 0}, scale.y));
    matrix.setColumn(2, rotated({0, 0, 1}, scale.z));
    return matrix;
}

struct Pose {
    explicit Pose(const CLitFrame& frame) : origin(frame.GetOrigin()) {
        CLitFrame unscaled;
        const bool scaled = CLitFrame::DecomposeScale(frame.GetMatrix(), scale, unscaled);
        rotation = fromRotation(scaled ? unscaled.GetMatrix() : frame.GetMatrix());
    }

    Quaternion rotation;
    sglVec3f scale{1, 1, 1};
    sglVec3f origin;
};

Quaternion slerp(const Quaternion& a, const Quaternion& b, double u) {
    const double cosine = a.dot(b);
    double before = 1 - u, after = u;
    if (1 - cosine > CLOSE) {
        const double angle = std::acos(std::clamp(cosine, -1.0, 1.0)), sine = std::sin(angle);
        // Opposite ones have no way between them.
        if (sine > CLOSE) {
            before = std::sin((1 - u) * angle) / sine;
            after = std::sin(u * angle) / sine;
        }
    }
    return a * before + b * after;
}

/// Of the two quaternions of a rotation the one nearer to another.
Quaternion nearest(const Quaternion& q, const Quaternion& other) {
    return q.dot(other) < 0 ? -q : q;
}

Quaternion blendRotations(const Quaternion& from, const Quaternion& to, double u) {
    Quaternion blended = slerp(from, nearest(to, from), u);
    blended.normalize();
    return blended;
}

template <class T>
T lerp(const T& a, const T& b, float u) {
    return a + (b - a) * u;
}

CLitFrame makeFrame(const Quaternion& rotation, const sglVec3f& scale, const sglVec3f& origin) {
    CLitFrame frame;
    frame.SetMatrix(toMatrix(rotation, scale, origin));
    return frame;
}

} // namespace

CLitFrame LerpFrame(const CLitFrame& from, const CLitFrame& to, float u, bool withScale) {
    if (u <= 0) return from;
    if (u >= 1) return to;
    const Pose a(from), b(to);
    const sglVec3f scale = withScale ? lerp(a.scale, b.scale, u) : sglVec3f{1, 1, 1};
    return makeFrame(blendRotations(a.rotation, b.rotation, u), scale, lerp(a.origin, b.origin, u));
}

CLitFrame BezierFrame(const CLitFrame& from, const CLitFrame& to, float u) {
    CLitFrame frame = LerpFrame(from, to, u);
    const sglVec3f *leaving = from.GetRightCtrl(), *arriving = to.GetLeftCtrl();
    if (leaving && arriving && u > 0 && u < 1) {
        const float v = 1 - u;
        frame.SetOrigin(from.GetOrigin() * (v * v * v) + *leaving * (3 * v * v * u) +
                        *arriving * (3 * v * u * u) + to.GetOrigin() * (u * u * u));
    }
    return frame;
}

CLitFrame CubicFrame(const LitFramePath& path, float u) {
    const auto& [t0, t1, t2, t3] = path.m_times;
    const Pose before(*path.m_frames[0]), from(*path.m_frames[1]), to(*path.m_frames[2]),
        after(*path.m_frames[3]);

    // The path leaves and arrives in the direction of the keys around.
    const float leavingShare = t2 == t0 ? 1 : (t2 - t1) / (t2 - t0);
    const float arrivingShare = t3 == t1 ? 1 : (t2 - t1) / (t3 - t1);
    const sglVec3f leaving = (to.origin - before.origin) * leavingShare;
    const sglVec3f arriving = (after.origin - from.origin) * arrivingShare;
    const float u2 = u * u, u3 = u2 * u;
    const sglVec3f origin = from.origin * (2 * u3 - 3 * u2 + 1) + leaving * (u3 - 2 * u2 + u) +
                            to.origin * (3 * u2 - 2 * u3) + arriving * (u3 - u2);

    const Quaternion q0 = before.rotation, q1 = nearest(from.rotation, q0),
                     q2 = nearest(to.rotation, q1), q3 = nearest(after.rotation, q2);
    const auto control = [](const Quaternion& previous, const Quaternion& key,
                            const Quaternion& next) {
        const Quaternion inverse = conjugate(key);
        const sglVec3d bend =
            logarithm(multiply(inverse, next)) + logarithm(multiply(inverse, previous));
        return multiply(key, exponential(bend * -0.25));
    };
    Quaternion rotation = slerp(
        slerp(q1, q2, u), slerp(control(q0, q1, q2), control(q1, q2, q3), u), 2 * u * (1 - u));
    rotation.normalize();
    return makeFrame(rotation, lerp(from.scale, to.scale, u), origin);
}
