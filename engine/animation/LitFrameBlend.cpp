/*
 * Blends placements by splitting each matrix into a rigid movement and a stretch, blending these
 * apart and multiplying them together again. LitPose does the splitting; the later pose of a pair
 * is built against the earlier one, so that their parts can be compared. Rotations go as unit
 * quaternions from fromRotation through slerp to makeFrame, while stretches are mixed entry by
 * entry. Origins follow a straight line, a Bezier curve or a Hermite curve, depending on the
 * function called.
 */
#include "engine/animation/LitFrameBlend.h"

#include <algorithm>
#include <cmath>

namespace {

using Quaternion = sglVec4d;

/// Apart by less than this, two rotations are blended in a straight line.
constexpr double CLOSE = 1e-5;

// The product turns by b first, then by a.
Quaternion multiply(const Quaternion& a, const Quaternion& b) {
    const sglVec3d u = a.xyz(), v = b.xyz();
    const sglVec3d xyz = u.cross(v) + v * a.w + u * b.w;
    return {xyz.x, xyz.y, xyz.z, a.w * b.w - u.dot(v)};
}

Quaternion conjugate(const Quaternion& q) { return {-q.x, -q.y, -q.z, q.w}; }

/// Half the rotation vector.
sglVec3d logarithm(const Quaternion& q) {
    // A quarter turn has a sine and a w of 0.707, which gives a length of pi/4. Near zero, angle
    // and sine agree, so nothing is divided.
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
    // Each case gives the quaternion times some factor, which normalizing removes. A quarter turn
    // about Z has a trace of 1 and gives (0, 0, 2, 2); a half turn about X has -1 and gives (4, 0,
    // 0, 0).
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

CLitFrame makeFrame(const Quaternion& q, const sglMatrixf& stretch, const sglVec3f& origin) {
    sglMatrixf matrix = sglMatrixf::translation(origin);
    for (int c = 0; c < 3; ++c) {
        // Turns the column by q directly, as v + 2w(q x v) + 2q x (q x v). This holds only for a q
        // of unit length.
        const sglVec3d axis(stretch.column(c)), twice = q.xyz().cross(axis) * 2.0;
        matrix.setColumn(c, sglVec3f(axis + twice * q.w + q.xyz().cross(twice)));
    }
    CLitFrame frame;
    frame.SetMatrix(matrix);
    return frame;
}

// Takes the signs as they come, so callers wanting the shorter way use nearest first. The straight
// blend falls short of unit length; callers normalize the final result.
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

} // namespace

LitPose::LitPose(const CLitFrame& frame) : m_bMirrored(CLitFrame::IsMirrored(frame.GetMatrix())) {
    const sglMatrixf& matrix = frame.GetMatrix();
    // Z comes from a cross product, so the rigid axes are right-handed even if the matrix is
    // mirrored. The mirroring is then left in the stretch, as a negative Z entry.
    const sglVec3f x = matrix.column(0).normalized(), z = x.cross(matrix.column(1)).normalized(),
                   y = z.cross(x);
    m_rigid.setColumn(0, x);
    m_rigid.setColumn(1, y);
    m_rigid.setColumn(2, z);
    m_rigid.setColumn(3, matrix.column(3));
    for (int c = 0; c < 3; ++c) {
        const sglVec3f axis = matrix.column(c);
        m_stretch.setColumn(c, {axis.dot(x), axis.dot(y), axis.dot(z)});
    }
}

LitPose::LitPose(const CLitFrame& frame, const LitPose& neighbour) : LitPose(frame) {
    // Two poses that are both mirrored, or both not, must share the same half turn to be
    // comparable.
    m_nHalfTurn = neighbour.m_nHalfTurn;
    if (m_bMirrored != neighbour.m_bMirrored) {
        // The more the axes agree, the smaller is the turn. Half a turn about one reverses the
        // others.
        const auto agreement = [&](int axis) {
            return m_rigid.column(axis).dot(neighbour.m_rigid.column(axis));
        };
        m_nHalfTurn = 3;
        float least = -float(CLOSE);
        for (int axis = 0; axis < 3; ++axis) {
            // These two axes would be reversed, which helps most where their sum is most negative.
            // Agreements of 1, -1 and -1 give -2 for axis 0; reversing Y and Z then makes all
            // three agree.
            const float others = agreement((axis + 1) % 3) + agreement((axis + 2) % 3);
            if (others < least) {
                least = others;
                m_nHalfTurn = axis;
            }
        }
    }
    if (m_nHalfTurn == 3) return;
    for (int axis = 0; axis < 3; ++axis) {
        if (axis == m_nHalfTurn) continue;
        // Two columns here and the same two rows of the stretch change sign, so the product of
        // both parts stays the same and the rigid axes stay right-handed.
        m_rigid.setColumn(axis, -m_rigid.column(axis));
        for (int c = 0; c < 3; ++c)
            m_stretch[4 * c + axis] = -m_stretch[4 * c + axis];
    }
}

sglMatrixf LitPose::GetInverseRigid() const {
    sglMatrixf inverse;
    const sglVec3f origin = m_rigid.column(3);
    for (int r = 0; r < 3; ++r) {
        const sglVec3f axis = m_rigid.column(r);
        for (int c = 0; c < 3; ++c)
            inverse[4 * c + r] = axis[c];
        inverse[12 + r] = -axis.dot(origin);
    }
    return inverse;
}

// Between a mirrored and an unmirrored pose the object becomes flat on its way: an entry going
// from 1 to -1 is 0 halfway.
sglMatrixf LerpStretch(const LitPose& from, const LitPose& to, float u) {
    sglMatrixf stretch;
    for (int c = 0; c < 3; ++c)
        stretch.setColumn(c, lerp(from.GetStretch().column(c), to.GetStretch().column(c), u));
    return stretch;
}

CLitFrame LerpFrame(const CLitFrame& from, const CLitFrame& to, float u, bool withScale) {
    // The ends return the keys themselves, control points included; frames in between are made
    // from a matrix alone.
    if (u <= 0) return from;
    if (u >= 1) return to;
    const LitPose a(from), b(to, a);
    return makeFrame(blendRotations(fromRotation(a.GetRigid()), fromRotation(b.GetRigid()), u),
                     withScale ? LerpStretch(a, b, u) : sglMatrixf(),
                     lerp(from.GetOrigin(), to.GetOrigin(), u));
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
    // What is to stay where it is doesn't swing.
    if (*path.m_frames[1] == *path.m_frames[2]) return *path.m_frames[1];
    const auto& [t0, t1, t2, t3] = path.m_times;
    const LitPose from(*path.m_frames[1]), to(*path.m_frames[2], from),
        before(*path.m_frames[0], from), after(*path.m_frames[3], to);

    const sglVec3f p0 = path.m_frames[0]->GetOrigin(), p1 = path.m_frames[1]->GetOrigin(),
                   p2 = path.m_frames[2]->GetOrigin(), p3 = path.m_frames[3]->GetOrigin();
    // The path leaves and arrives in the direction of the keys around.
    const float leavingShare = t2 == t0 ? 1 : (t2 - t1) / (t2 - t0);
    const float arrivingShare = t3 == t1 ? 1 : (t2 - t1) / (t3 - t1);
    // Scaling by the share of time keeps the speed continuous across a key when intervals differ
    // in length. Keys at 0, 1, 3 and 4 make both shares 2/3.
    const sglVec3f leaving = (p2 - p0) * leavingShare;
    const sglVec3f arriving = (p3 - p1) * arrivingShare;
    const float u2 = u * u, u3 = u2 * u;
    const sglVec3f origin = p1 * (2 * u3 - 3 * u2 + 1) + leaving * (u3 - 2 * u2 + u) +
                            p2 * (3 * u2 - 2 * u3) + arriving * (u3 - u2);

    // A quaternion and its negative are the same rotation, so signs are aligned from key to key
    // along the path.
    const Quaternion q0 = fromRotation(before.GetRigid()),
                     q1 = nearest(fromRotation(from.GetRigid()), q0),
                     q2 = nearest(fromRotation(to.GetRigid()), q1),
                     q3 = nearest(fromRotation(after.GetRigid()), q2);
    const auto control = [](const Quaternion& previous, const Quaternion& key,
                            const Quaternion& next) {
        const Quaternion inverse = conjugate(key);
        // Equal turns before and after the key cancel each other here, and the control rotation is
        // then the key itself.
        const sglVec3d bend =
            logarithm(multiply(inverse, next)) + logarithm(multiply(inverse, previous));
        return multiply(key, exponential(bend * -0.25));
    };
    // The outer weight is 0 at both ends, so the curve meets the keys there; halfway it is 0.5 and
    // the controls pull hardest.
    Quaternion rotation = slerp(
        slerp(q1, q2, u), slerp(control(q0, q1, q2), control(q1, q2, q3), u), 2 * u * (1 - u));
    rotation.normalize();
    return makeFrame(rotation, LerpStretch(from, to, u), origin);
}
