/*
 * Solves the geometry of an ellipse or an elliptical arc by turning it into questions about the
 * unit circle. ToUnitCircle undoes the rotation and divides by the radii, FromUnitCircle reverses
 * that, and neither knows the centre, so callers subtract it before and add it after. Parameters,
 * tangents, line intersections and the centre itself are worked out on the circle and mapped back.
 * The sector tests read m_center and m_bLargeArc, so both have to fit the end points first.
 */
#include "engine/vectorize/LitVectoEllipseArc.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>
#include <optional>

namespace {

constexpr double FULL_TURN = 2 * std::numbers::pi;

// Positive when b lies less than half a turn counter-clockwise from a, negative when clockwise,
// and 0 when the two are parallel.
double CrossInPlane(const sglVec3f& a, const sglVec3f& b) {
    return double(a.x) * b.y - double(a.y) * b.x;
}

/// Keeps the first of two candidates that are equally near.
void KeepNearer(std::optional<sglVec3f>& best, const sglVec3f& candidate,
                const sglVec3f& reference) {
    if (!best || candidate.distance(reference) < best->distance(reference)) best = candidate;
}

} // namespace

// With no rotation and radii 2 and 1, (2, 1) becomes (1, 1). The z is dropped, and neither radius
// may be 0.
sglVec2d CLitVectoEllipseArc::ToUnitCircle(const sglVec3f& vector) const {
    const double cosine = std::cos(double(m_fRotation)), sine = std::sin(double(m_fRotation));
    return {(vector.x * cosine + vector.y * sine) / m_fRadiusX,
            (vector.y * cosine - vector.x * sine) / m_fRadiusY};
}

sglVec3f CLitVectoEllipseArc::FromUnitCircle(const sglVec2d& vector) const {
    const double cosine = std::cos(double(m_fRotation)), sine = std::sin(double(m_fRotation));
    const double x = vector.x * m_fRadiusX, y = vector.y * m_fRadiusY;
    return {float(x * cosine - y * sine), float(x * sine + y * cosine), 0};
}

double CLitVectoEllipseArc::GetParameter(const sglVec3f& point) const {
    const sglVec2d unit = ToUnitCircle(point - m_center);
    return std::atan2(unit.y, unit.x);
}

sglVec3f CLitVectoEllipseArc::GetPointAt(double parameter) const {
    return m_center + FromUnitCircle({std::cos(parameter), std::sin(parameter)});
}

std::pair<double, double> CLitVectoEllipseArc::GetParameterRange() const {
    if (m_bFullEllipse) return {0, FULL_TURN};
    const double from = GetParameter(m_start), to = GetParameter(m_end);
    // The angle jumps from pi to -pi, so an arc across that place has its end raised by a turn: 3
    // to -3 becomes 3 to about 3.28. Equal ends give an empty range, not a whole turn.
    return {from, to < from ? to + FULL_TURN : to};
}

bool CLitVectoEllipseArc::IsInSector(const sglVec3f& point) const {
    if (m_bFullEllipse) return true;
    const bool afterStart = CrossInPlane(m_start - m_center, point - m_center) > 0;
    const bool beforeEnd = CrossInPlane(m_end - m_center, point - m_center) < 0;
    // With the start at 0 and the end at 90 degrees, 45 passes both tests and 135 only the first,
    // so a small sector needs both. Beyond half a turn the two half-planes together make up the
    // sector, so one is enough.
    return m_bLargeArc ? afterStart || beforeEnd : afterStart && beforeEnd;
}

float CLitVectoEllipseArc::DistanceOutsideSector(const sglVec3f& point) const {
    if (IsInSector(point)) return 0;
    const sglVec3f toStart = m_start - point, toEnd = m_end - point;
    return std::min(toStart.dot(toStart), toEnd.dot(toEnd));
}

bool CLitVectoEllipseArc::IsNearArc(const sglVec3f& point) const {
    constexpr float LEAST_COSINE = 0.92f;
    if (IsInSector(point)) return true;
    const sglVec3f way = point - m_center;
    // The centre has no direction, so it is turned away before the vector is normalised.
    if (std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)}) <= 1e-7f) return false;
    const sglVec3f direction = way.normalized();
    return direction.dot((m_start - m_center).normalized()) > LEAST_COSINE ||
           direction.dot((m_end - m_center).normalized()) > LEAST_COSINE;
}

// Depends on m_center, so it has to run again after the centre or an end moves; otherwise
// IsInSector combines its two tests the wrong way.
void CLitVectoEllipseArc::UpdateLargeArcFlag() {
    m_bLargeArc = CrossInPlane(m_start - m_center, m_end - m_center) < 0;
}

float CLitVectoEllipseArc::GetNormal(const sglVec3f& point, sglVec3f& normal) const {
    const sglVec2d unit = ToUnitCircle(point - m_center);
    // In the ellipse's axes the gradient of (x/rx)² + (y/ry)² is (2x/rx², 2y/ry²). unit.x is x/rx
    // already and FromUnitCircle multiplies by rx again, which leaves the division by rx² to do
    // here.
    const sglVec3f gradient = FromUnitCircle({2 * unit.x / (double(m_fRadiusX) * m_fRadiusX),
                                              2 * unit.y / (double(m_fRadiusY) * m_fRadiusY)});
    normal = gradient.normalized();
    return gradient.length();
}

void CLitVectoEllipseArc::ComputeCenter() {
    assert(m_fRadiusX > 0 && m_fRadiusY > 0);
    // On the unit circle the centre lies on the perpendicular through the middle of the chord.
    const sglVec2d half = ToUnitCircle((m_end - m_start) * 0.5f);
    const double reach = std::hypot(half.x, half.y);
    m_center = (m_start + m_end) * 0.5f;
    m_center.z = 0;
    // The chord is at least as long as the diameter: scaling both radii by reach makes it exactly
    // the diameter, with its middle as the centre.
    if (reach >= 1) {
        m_fRadiusX *= float(reach);
        m_fRadiusY *= float(reach);
    } else if (reach > 0) {
        // Of the two possible centres, equal flags choose the one to the right of the chord. From
        // (1, 0) to (0, 1) with radii 1, a small arc with sweep has half = (-0.5, 0.5) and offset
        // 1, which moves the centre from (0.5, 0.5) to (0, 0).
        const double side = m_bLargeArc == m_bSweep ? -1 : 1;
        const double offset = side * std::sqrt(1 - reach * reach) / reach;
        m_center = m_center + FromUnitCircle({-half.y * offset, half.x * offset});
    }
}

// Both ends are included, so n points make n - 1 steps. A count of 1 gives just the point at
// `from`, without dividing by zero.
void CLitVectoEllipseArc::AppendPoints(std::vector<sglVec3f>& points, double from, double to,
                                       int count) const {
    for (int i = 0; i < count; ++i)
        points.push_back(GetPointAt(from + i * (to - from) / std::max(count - 1, 1)));
}

void CLitVectoEllipseArc::Tessellate(std::vector<sglVec3f>& points, int count) const {
    auto [from, to] = GetParameterRange();
    // The range always increases, so going against the sweep means the other way round: 0 to 90
    // degrees becomes 0 to -270.
    if (!m_bFullEllipse && !m_bSweep && to > from) to -= FULL_TURN;
    AppendPoints(points, from, to, count);
}

CLitBBox CLitVectoEllipseArc::GetBound() const {
    const auto [from, to] = GetParameterRange();
    std::vector<sglVec3f> points;
    // On a whole ellipse the 32 steps are 11.25 degrees each, so every eighth one lands on the end
    // of an axis.
    AppendPoints(points, from, to, 33);
    CLitBBox box;
    for (const sglVec3f& point : points)
        box.ExtendBy(point);
    return box;
}

bool CLitVectoEllipseArc::IntersectSegment(sglVec3f& point, const sglVec3f& a, const sglVec3f& b,
                                           bool asLine) const {
    // |origin + t way| = 1, with t from 0 at a to 1 at b.
    const sglVec2d origin = ToUnitCircle(a - m_center), way = ToUnitCircle(b - a);
    const double square = way.x * way.x + way.y * way.y;
    const double cross = origin.x * way.y - origin.y * way.x;
    // A quarter of the usual discriminant of the quadratic in t, shortened with |o|²|w|² = (o·w)²
    // + (o×w)². For the unit circle and a line from (-2, 0) to (2, 0) it is 16, so middle is 0.5,
    // spread 0.25, and t is 0.75 or 0.25.
    const double discriminant = square - cross * cross;
    // Fails when a and b coincide or the line passes the ellipse by. The negated comparisons
    // reject NaN as well.
    if (!(square > 0) || !(discriminant >= 0)) return false;
    const double middle = -(origin.x * way.x + origin.y * way.y) / square;
    const double spread = std::sqrt(discriminant) / square;

    std::optional<sglVec3f> best;
    for (const double t : {middle + spread, middle - spread}) {
        if (!asLine && (t < 0 || t > 1)) continue;
        const sglVec3f hit =
            m_center + FromUnitCircle({origin.x + t * way.x, origin.y + t * way.y});
        if (best && spread > 0 && hit.distance(*best) < std::min(m_fRadiusX, m_fRadiusY) / 10)
            return false;
        KeepNearer(best, hit, point);
    }
    if (best) point = *best;
    return best.has_value();
}

bool CLitVectoEllipseArc::IntersectEllipse(sglVec3f& point,
                                           const CLitVectoEllipseArc& other) const {
    constexpr int CHORDS = 89;
    std::optional<sglVec3f> best;
    if (other.m_center == m_center && other.m_fRadiusX == m_fRadiusX &&
        other.m_fRadiusY == m_fRadiusY) {
        best = other.m_start;
        KeepNearer(best, other.m_end, point);
    } else {
        std::vector<sglVec3f> corners;
        // The other ellipse is taken whole, as a closed chain of chords, so the hits lie exactly
        // on this ellipse but only nearly on the other.
        other.AppendPoints(corners, 0, FULL_TURN, CHORDS + 1);
        for (std::size_t i = 0; i < CHORDS; ++i)
            if (sglVec3f hit = point; IntersectSegment(hit, corners[i], corners[i + 1], false))
                KeepNearer(best, hit, point);
    }
    // Written last, because until here `point` is the reference by which the hits are compared.
    if (best) point = *best;
    return best.has_value();
}

bool CLitVectoEllipseArc::TangentPointParallelTo(sglVec3f& point, const sglVec3f& direction) const {
    // On the unit circle the radius is perpendicular to the tangent.
    const sglVec2d tangent = ToUnitCircle(direction);
    const double length = std::hypot(tangent.x, tangent.y);
    if (!(length > 0)) return false;
    // The opposite point has a parallel tangent too, so both are candidates. For radii 2 and 1 and
    // the direction (1, 0) they are (0, 1) and (0, -1) from the centre.
    const sglVec3f radius = FromUnitCircle({-tangent.y / length, tangent.x / length});
    std::optional<sglVec3f> best = m_center + radius;
    KeepNearer(best, m_center - radius, point);
    point = *best;
    return true;
}
