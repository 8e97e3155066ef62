/*
 * Turns axes, planes and points into distances, angles and circles. Lines that stay farther apart
 * than the tolerance and planes that are parallel give a LitSpan, the others a LitAngle. Both line
 * functions start from MeasureBetweenAxes with the same parallel limit, so a sector and the angle
 * it selects refer to the same vertex. CircleFromThreePoints does the fitting for
 * LitMeasuredArc::Fit, which adds the start and the sweep.
 */
#include "engine/geometry/measure/LitMeasure.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

/// Vectors count as zero up to this in each coordinate.
constexpr float NULL_VECTOR = 1e-7f;
/// Three points lie on a line up to this sine of the angle between them.
constexpr double STRAIGHT_SINE = 1e-6;
/// Lines and planes are parallel up to this angle, in radians.
constexpr double PARALLEL = 0.01;
/// How far the direction of a line may be off for being made of rounded points, in radians.
constexpr double DIRECTION_BLUR = 1e-5;

bool IsNullVector(const sglVec3f& vector) { return vector.equals({}, NULL_VECTOR); }

// Cuts both planes at right angles to their common edge. The vertex is reached from the second
// origin, within its own plane, and the first origin is slid along the edge into that section. For
// z = 0 with origin (3, 5, 0) and x = 0 with origin (0, 0, 2), the vertex is (0, 0, 0) and the
// arms end at (3, 0, 0) and (0, 0, 2). Parallel planes have no edge, so the caller must sort them
// out first.
LitAngle MeasureAcrossEdge(const CLitFrame& first, const CLitFrame& second) {
    const sglVec3d normal(first.GetZAxis()), origin(first.GetOrigin()), other(second.GetOrigin());
    const sglVec3d edge = normal.cross(sglVec3d(second.GetZAxis())).normalized();
    const sglVec3d across = sglVec3d(second.GetZAxis()).cross(edge);
    const sglVec3d vertex = other + across * ((origin - other).dot(normal) / across.dot(normal));
    // An origin that lies on the edge belongs to either half of its plane.
    const auto onArm = [&](const sglVec3d& point, const sglVec3d& direction) {
        const double rounding = 1e-5 * origin.distance(other);
        return sglVec3f(point.distance(vertex) > rounding ? point : vertex + direction);
    };
    return {sglVec3f(vertex), onArm(origin + edge * (other - origin).dot(edge), normal.cross(edge)),
            onArm(other, across)};
}

} // namespace

CLitFrame LitSpan::GetFrame() const {
    CLitFrame frame;
    frame.SetFromOriginAndXAxis(m_from,
                                IsNullVector(m_to - m_from) ? sglVec3f{1, 0, 0} : m_to - m_from);
    return frame;
}

double LitAngle::GetValue() const {
    const sglVec3d first = sglVec3d(m_first) - sglVec3d(m_vertex);
    const sglVec3d second = sglVec3d(m_second) - sglVec3d(m_vertex);
    const double sine = first.cross(second).length(), cosine = first.dot(second);
    // An arm without length can make the dot product negative zero, for which atan2 gives pi
    // instead of 0.
    return sine == 0 && cosine == 0 ? 0 : std::atan2(sine, cosine);
}

CLitFrame LitAngle::GetFrame() const {
    constexpr float STRAIGHT = 1e-5f;
    const sglVec3f x = (m_first - m_vertex).normalized(), y = (m_second - m_vertex).normalized();
    return x.cross(y).length() > STRAIGHT ? CLitFrame(m_vertex, x, y)
                                          : LitSpan{m_vertex, m_first}.GetFrame();
}

LitSpan MeasureBetweenAxes(const CLitAxis& first, const CLitAxis& second, double tolerance) {
    LitSpan span{first.GetOrigin(), second.GetOrigin()};
    first.DistanceTol(second, tolerance, &span.m_from, &span.m_to);
    return span;
}

LitSpan MeasureToAxis(const CLitAxis& axis, const sglVec3f& point) {
    LitSpan span{{}, point};
    axis.ProjectPoint(point, span.m_from);
    return span;
}

LitSpan MeasureToPlane(const CLitFrame& plane, const sglVec3f& point) {
    const sglVec3f normal = plane.GetZAxis().normalized();
    return {point - normal * normal.dot(point - plane.GetOrigin()), point};
}

LitSector LitSector::Find(const CLitAxis& first, const CLitAxis& second, const sglVec3f& inside) {
    const sglVec3f vertex = MeasureBetweenAxes(first, second, 1 - std::cos(PARALLEL)).m_from;
    const sglVec3f a = first.GetDirection(), b = second.GetDirection();
    const sglVec3f normal = a.cross(b), offset = inside - vertex;
    // With the offset written as s * a + t * b, the first product has the sign of -s and the
    // second that of t. For a = x, b = y and an offset of (2, -3, 0), the first arm goes forward
    // and the second back.
    return {.m_bFirstBack = b.cross(offset).dot(normal) > 0,
            .m_bSecondBack = a.cross(offset).dot(normal) <= 0};
}

LitSpanOrAngle MeasureBetweenLines(const CLitAxis& first, const CLitAxis& second,
                                   const LitSector& sector, float tolerance) {
    const LitSpan span = MeasureBetweenAxes(first, second, 1 - std::cos(PARALLEL));
    const sglVec3f& vertex = span.m_from;
    // The flatter the angle, the less is known of the plane that both lines lie in.
    const double sine = first.GetDirection().cross(second.GetDirection()).length();
    const double apart = first.GetOrigin().distance(second.GetOrigin());
    // Direction errors grow with the distance to the crossing and with flatness: at a sine of 0.1
    // and origins 1000 apart, 0.1 is added to the tolerance. Parallel lines get nothing extra.
    const double blur = sine > PARALLEL ? DIRECTION_BLUR / sine * apart : 0;
    if (span.GetLength() > tolerance + blur) return span;
    // Lines that are nearly parallel meet far away, where short arms would lose their direction.
    const float reach = std::max(1.0f, vertex.length());
    const sglVec3f a = first.GetDirection() * (sector.m_bFirstBack ? -reach : reach);
    const sglVec3f b = second.GetDirection() * (sector.m_bSecondBack ? -reach : reach);
    // Counted the same way round in all four.
    return sector.m_bFirstBack == sector.m_bSecondBack ? LitAngle{vertex, vertex + a, vertex + b}
                                                       : LitAngle{vertex, vertex + b, vertex + a};
}

LitSpanOrAngle MeasureBetweenPlanes(const CLitFrame& first, const CLitFrame& second) {
    const sglVec3f other = second.GetZAxis();
    // Planes that face opposite ways are parallel too, so the normals are brought to the same side
    // before comparing.
    const sglVec3f own = first.GetZAxis().dot(other) < 0 ? -first.GetZAxis() : first.GetZAxis();
    if (LitAngle{{}, own, other}.GetValue() >= PARALLEL) return MeasureAcrossEdge(first, second);
    const sglVec3f normal = (own + other).normalized();
    const sglVec3f offset = second.GetOrigin() - first.GetOrigin();
    const sglVec3f gap = normal * normal.dot(offset);
    // Half of the offset within the planes: origins (0, 0, 0) and (6, 0, 4) with normal z give a
    // span from (3, 0, 0) to (3, 0, 4).
    const sglVec3f start = first.GetOrigin() + (offset - gap) * 0.5f;
    return LitSpan{start, start + gap};
}

void OrientTowardCursor(CLitLine& line, const CLitAxis& ray) {
    CLitFrame& frame = line.GetFrame();
    sglVec3f nearest = frame.GetOrigin();
    CLitAxis(frame.GetOrigin(), frame.GetXAxis()).Distance(ray, &nearest);
    // On a line of length 10, a nearest point at local x = 7 moves the origin to x = 10 and
    // reverses the axis; the line still covers the same stretch.
    if (frame.PointToLocal(nearest).x > line.GetLength() / 2)
        frame.SetFromOriginAndXAxis(frame.PointToGlobal({float(line.GetLength()), 0, 0}),
                                    -frame.GetXAxis());
}

bool CircleFromThreePoints(CLitArc& arc, const sglVec3f& a, const sglVec3f& b, const sglVec3f& c) {
    const sglVec3d u = sglVec3d(a) - sglVec3d(b), v = sglVec3d(c) - sglVec3d(b);
    const sglVec3d normal = u.cross(v);
    // The cross product's length is |u| |v| times the sine, so this limit does not depend on
    // scale. Coinciding points give 0 <= 0 and fail as well.
    if (!std::isfinite(normal.length()) ||
        normal.length() <= STRAIGHT_SINE * u.length() * v.length())
        return false;
    // For a = (2, 0, 0), b = (0, 0, 0) and c = (0, 2, 0) this gives (1, 1, 0), the way from b to
    // the centre.
    const sglVec3d toCenter =
        (v * u.dot(u) - u * v.dot(v)).cross(normal) * (0.5 / normal.dot(normal));
    arc.SetRadius(toCenter.length());
    arc.GetFrame().SetFromOriginAndZAxis(sglVec3f(sglVec3d(b) + toCenter),
                                         sglVec3f(normal.normalized()));
    return true;
}

std::optional<float> GetScaleOfCircle(const CLitFrame& frame) {
    constexpr float TOLERANCE = 1e-3f;
    const sglVec3f x = frame.GetXAxis(), y = frame.GetYAxis();
    const float scale = x.length();
    const bool isRound = std::abs(scale - y.length()) <= TOLERANCE * scale &&
                         std::abs(x.dot(y)) <= TOLERANCE * scale * scale;
    return isRound ? std::optional(scale) : std::nullopt;
}

std::optional<LitMeasuredArc> LitMeasuredArc::Fit(const LitArcPoints& points) {
    constexpr float TURN = 2 * std::numbers::pi_v<float>;
    const sglVec3f& start = points[LIT_ARC_START];
    LitMeasuredArc arc;
    arc.m_bWholeCircle = !IsNullVector(points[LIT_ARC_CIRCLE]);
    CLitArc circle;
    if (!CircleFromThreePoints(circle, start, points[LIT_ARC_MIDDLE],
                               points[arc.m_bWholeCircle ? LIT_ARC_CIRCLE : LIT_ARC_END]))
        return {};
    arc.m_fRadius = float(circle.GetRadius());
    arc.m_frame.SetFromXAndZAxes(start, circle.GetFrame().GetOrigin() - start,
                                 circle.GetFrame().GetZAxis());
    const sglVec3f end = arc.m_frame.PointToLocal(points[LIT_ARC_END]);
    // Inverts GetPoint: radius - x is the cosine part and y the sine part. An end at x = radius, y
    // = -radius gives -pi/2, which becomes three quarters of a turn, since the arc sets out along
    // positive y.
    const float angle = std::atan2(end.y, arc.m_fRadius - end.x);
    arc.m_fSweep = arc.m_bWholeCircle ? TURN : angle < 0 ? angle + TURN : angle;
    return arc;
}
