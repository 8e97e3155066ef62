#include "engine/geometry/outline/LitReverseEngineering.h"

#include "engine/geometry/math/LitCircleFit.h"
#include "engine/geometry/mesh/LitGeometryQueries.h"
#include "engine/geometry/mesh/LitWeldVertices.h"
#include "engine/geometry/outline/LitFlatSides.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/geometry/outline/LitStrays.h"
#include "sgl/geosets/sglLineStripSet.h"

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <utility>

namespace {

using PointRun = std::span<const sglVec3f>;

constexpr double FULL_SWEEP = 2 * std::numbers::pi;
/// The corners of a hexagon lie on a circle, too.
constexpr double CORNER_COSINE = 0.55;
constexpr std::size_t FEW_POINTS = 6;
/// What is shorter is the pole of a ball or the like; a share of the diagonal of the box.
constexpr float LEAST_LENGTH = 1e-7f;
/// Stretches of a circle that are no farther apart touch, in radians.
constexpr double GAP = 0.01;

bool IsLoop(PointRun points) { return points.size() > 3 && points.front() == points.back(); }

/// How far a coordinate of the point may be off for being a float.
double GetRounding(const sglVec3f& point) {
    return std::numeric_limits<float>::epsilon() *
           std::max({std::fabs(point.x), std::fabs(point.y), std::fabs(point.z)});
}

/// From 0 to 2 pi, of a direction in the frame's xy plane.
double GetPolarAngle(const CLitFrame& frame, const sglVec3f& direction) {
    const double angle =
        std::atan2(direction.dot(frame.GetYAxis()), direction.dot(frame.GetXAxis()));
    return angle < 0 ? angle + FULL_SWEEP : angle;
}

/// An arc with the points that it was fitted to.
struct FoundArc {
    LitRef<CLitArc> m_arc;
    PointRun m_run;
};

/// Two chords that follow each other.
struct Bend {
    Bend(const sglVec3f& a, const sglVec3f& b, const sglVec3f& c)
        : m_corner(b),
          m_in(m_corner - sglVec3d(a)),
          m_out(sglVec3d(c) - m_corner),
          m_dIn(m_in.length()),
          m_dOut(m_out.length()) {}

    double GetCosine() const { return m_in.dot(m_out) / (m_dIn * m_dOut); }
    /// Distance of the corner from the line between the ends.
    double GetHeight() const { return m_in.cross(m_out).length() / (m_in + m_out).length(); }
    /// Of the circle through the three points, which must not lie on a line.
    sglVec3d GetCenter() const {
        const sglVec3d normal = m_in.cross(m_out);
        return m_corner + normal.cross(m_out * (m_dIn * m_dIn) + m_in * (m_dOut * m_dOut)) /
                              (2 * normal.dot(normal));
    }

    /// False at a corner, and where a line of one chord meets finer ones.
    bool IsSmooth() const {
        return GetCosine() >= 0.7 && std::min(m_dIn, m_dOut) >= std::max(m_dIn, m_dOut) / 2;
    }
    /// Along the axis of the circle through the three points, the longer the smaller that is.
    sglVec3d GetCurvature() const {
        return m_in.cross(m_out) * (2 / (m_dIn * m_dOut * (m_in + m_out).length()));
    }

    sglVec3d m_corner, m_in, m_out;
    double m_dIn, m_dOut;
};

/// For each point of the polylines, one after the other, to how many others edges lead from it;
/// three stands for more, too.
std::vector<int> CountNeighbours(std::span<const LitPolylines> sets) {
    constexpr std::int32_t NONE = -1;
    std::vector<sglVec3f> points;
    for (const LitPolylines& set : sets)
        points.insert(points.end(), set.m_points.begin(), set.m_points.end());
    std::vector<std::int32_t> places(points.size());
    WeldVertices(points.data(), points.size(), places.data(), 0);

    std::vector<std::array<std::int32_t, 3>> neighbours(points.size(), {NONE, NONE, NONE});
    const auto join = [&](std::int32_t from, std::int32_t to) {
        auto& known = neighbours[std::size_t(from)];
        const auto place = std::ranges::find_if(
            known, [&](std::int32_t neighbour) { return neighbour == NONE || neighbour == to; });
        if (place != known.end()) *place = to;
    };
    std::size_t end = 0;
    for (const LitPolylines& set : sets)
        for (const std::uint32_t length : set.m_lengths)
            for (std::size_t i = end + 1, next = end += length; i < next; ++i) {
                join(places[i - 1], places[i]);
                join(places[i], places[i - 1]);
            }
    std::vector<int> counts;
    for (const std::int32_t place : places)
        counts.push_back(3 - int(std::ranges::count(neighbours[std::size_t(place)], NONE)));
    return counts;
}

/// Finds the curves of the polylines of one set.
class CurveFinder {
public:
    /// `rounding` is how far points may be off for having been stored.
    CurveFinder(const LitPolylines& polylines, bool areOfMesh, double rounding, double& deviation)
        : m_areOfMesh(areOfMesh), m_dRounding(rounding), m_dDeviation(deviation) {
        for (const sglVec3f& point : polylines.m_points)
            m_box.ExtendBy(point);
    }

    /// `neighbours` has a number for each point.
    void Begin(PointRun points, std::span<const int> neighbours, const LitFlatSides& sides) {
        m_points = points;
        m_neighbours = neighbours;
        m_inCurve.assign(points.size(), false);
        m_isEdge.assign(points.size(), false);
        for (std::size_t k = 1; k < points.size(); ++k)
            m_isEdge[k - 1] =
                sides.IsFlat(points[k - 1], points[k])
                    .value_or(IsCrossing(k - 1) && IsCrossing(k) && IsSharp(k - 1) && IsSharp(k));
        for (std::size_t k = 2; k < points.size(); ++k)
            if (sides.IsBetweenFlatFaces(points[k - 2], points[k - 1], points[k]))
                m_isEdge[k - 2] = m_isEdge[k - 1] = true;
        FindJoints();
    }
    void FindEvenArcs();
    void FindFineArcs();
    void FindLines(CLitReverseEngineering::Lines& lines) const;

    std::vector<FoundArc> m_arcs;

private:
    using Fit = std::function<LitRef<CLitArc>(PointRun, double&)>;

    Bend GetBendBefore(std::size_t k) const {
        return {m_points[k - 2], m_points[k - 1], m_points[k]};
    }
    /// Also of the first and the last point of a loop.
    Bend GetBendAt(std::size_t k) const {
        const std::size_t last = m_points.size() - 1;
        return k == 0 || k == last ? Bend(m_points[last - 1], m_points[0], m_points[1])
                                   : GetBendBefore(k + 1);
    }
    bool IsEnd(std::size_t k) const {
        return (k == 0 || k + 1 == m_points.size()) && !IsLoop(m_points);
    }
    /// Whether other edges end at the point.
    bool IsCrossing(std::size_t k) const { return m_neighbours[k] > 2; }
    /// Whether an edge of a mesh is only drawn up to the point, since faces meet more smoothly
    /// beyond it.
    bool FadesOut(std::size_t k) const { return m_areOfMesh && m_neighbours[k] == 1; }
    /// Whether a curve that leads up to the point is over there.
    bool IsCorner(std::size_t k) const {
        return IsCrossing(k) || (IsEnd(k) ? !FadesOut(k) : !GetBendAt(k).IsSmooth());
    }
    /// Whether an arc or an ellipse begins or ends there.
    bool TouchesCurve(std::size_t k) const {
        const std::size_t last = m_points.size() - 1;
        if ((k == 0 || k == last) && IsLoop(m_points)) return m_inCurve[0] || m_inCurve[last - 1];
        return m_inCurve[k] || (k > 0 && m_inCurve[k - 1]);
    }
    /// Whether faces along the polyline would meet there in an edge that is drawn.
    bool IsSharp(std::size_t k) const {
        constexpr double SMOOTH_COSINE = 0.825; // of 0.6 radians
        return IsEnd(k) || !(GetBendAt(k).GetCosine() >= SMOOTH_COSINE);
    }
    /// Ellipses and the like change little by little.
    void FindJoints();
    /// Whether an arc may go over both chords before the point.
    bool MayBend(std::size_t k) const {
        return !m_inCurve[k - 2] && !m_inCurve[k - 1] && !m_isEdge[k - 2] && !m_isEdge[k - 1];
    }
    /// Whether the curve goes on beyond an end of the arc with nearly, but not quite the same
    /// radius, as an ellipse does.
    bool ChangesBeyond(const CLitArc& arc, double tolerance, std::size_t last, int step,
                       std::size_t reach) const;
    /// False where the points stray, as those of a twisted edge do, or where the arc is so short
    /// and flat that rounded ones may lie on a circle of quite another size.
    bool IsProven(const CLitArc& arc, PointRun run, const LitStrays& strays) const;
    /// Whether the points between both lie on the line that joins them, and on no curve.
    bool IsStraight(std::size_t first, std::size_t last) const;
    std::size_t FindEndOfLine(std::size_t start) const;
    /// Whether the polyline goes on there like a flat curve that is finely divided.
    bool BendsGently(std::size_t k) const;
    /// Adds what follows on the arc's circle: the last chords of a spline are shorter than the
    /// others. False when that is nothing.
    bool Prolong(const CLitArc& arc, PointRun& run, double tolerance) const;
    /// The points from `first` up to, but without, `end`.
    void TakeArc(std::size_t first, std::size_t end, const Fit& fit);

    const bool m_areOfMesh;
    const double m_dRounding;
    double& m_dDeviation;
    CLitBBox m_box;
    PointRun m_points;
    // For each point, whether the chord that starts there belongs to an arc or an ellipse.
    std::vector<bool> m_inCurve;
    // Likewise, whether it joins two corners where other edges end, as on a bolt's head: coarse
    // circles have none there, but where the surface beside them is parted.
    std::vector<bool> m_isEdge;
    std::span<const int> m_neighbours;
    // Whether an arc runs there into another one or a line.
    std::vector<bool> m_isJoint;
};

void CurveFinder::FindJoints() {
    m_isJoint.assign(m_points.size(), false);
    if (m_points.size() < 4) return;
    constexpr std::size_t LONGEST_HALF = 4;
    const std::size_t chords = m_points.size() - 1;
    std::vector<sglVec3f> points(m_points.begin(), m_points.end());
    // A loop goes on beyond its first point.
    for (std::size_t k = 1; IsLoop(m_points) && k <= 4 * LONGEST_HALF + 2; ++k)
        points.push_back(m_points[k % chords]);
    const std::size_t count = points.size();
    // The sums of the curvatures before each point, and the last corner or uneven bend there.
    std::vector<sglVec3d> sums(count + 1);
    std::vector<std::size_t> corners(count + 1);
    std::vector<double> changes;
    sglVec3d last;
    for (std::size_t k = 1; k + 1 < count; ++k) {
        const Bend bend(points[k - 1], points[k], points[k + 1]);
        const bool isSmooth = bend.IsSmooth();
        const sglVec3d curvature = isSmooth ? bend.GetCurvature() : sglVec3d();
        if (isSmooth && corners[k] + 1 < k) changes.push_back(curvature.distance(last));
        sums[k + 1] = sums[k] + curvature;
        corners[k + 1] = isSmooth ? corners[k] : k;
        last = curvature;
    }
    if (changes.empty()) return;
    // Rounded points bend this way and that.
    const auto usual = changes.begin() + std::ssize(changes) / 2;
    std::ranges::nth_element(changes, usual);
    for (std::size_t half = 1; half <= LONGEST_HALF; half *= 2)
        for (std::size_t k = 2 * half + 1; k + 2 * half + 1 < count; ++k) {
            if (corners[k + 2 * half + 1] >= k - 2 * half) continue;
            const auto getMean = [&](std::size_t from, std::size_t length) {
                return (sums[from + length] - sums[from]) / double(length);
            };
            const auto getChange = [&](std::size_t from) {
                return getMean(from, half).distance(getMean(from + half, half));
            };
            const sglVec3d before = getMean(k - 2 * half, 2 * half), at = getMean(k, 1),
                           after = getMean(k + 1, 2 * half);
            const double step = before.distance(after);
            constexpr double STEADY = 0.1;
            // At the joint itself one chord of each meets.
            if (step * double(half) > 5 * *usual &&
                std::max(getChange(k - 2 * half), getChange(k + 1)) < STEADY * step &&
                std::min(at.distance(before), at.distance(after)) > STEADY * step)
                m_isJoint[k % chords] = true;
        }
    m_isJoint[chords] = IsLoop(m_points) && m_isJoint[0];
}

bool CurveFinder::ChangesBeyond(const CLitArc& arc, double tolerance, std::size_t last, int step,
                                std::size_t reach) const {
    // Where a line or another arc begins, another edge ends or the bend differs by more.
    constexpr double NEARLY = 0.35;
    const std::size_t chords = m_points.size() - 1;
    const bool isClosed = IsLoop(m_points);
    const auto next = [&](std::size_t k) {
        if (isClosed) return (k + (step > 0 ? 1 : chords - 1)) % chords;
        return step > 0 ? std::min(k + 1, chords) : k - std::min<std::size_t>(k, 1);
    };
    std::size_t before = last - std::size_t(step), k = next(last);
    for (std::size_t count = 0; count < reach; ++count) {
        const Bend bend(m_points[before], m_points[last], m_points[k]);
        const double turn = std::acos(std::min(bend.GetCosine(), 1.0));
        const double usual = (bend.m_dIn + bend.m_dOut) / (2 * arc.GetRadius());
        const double blur = m_dRounding / bend.m_dIn;
        if (IsCrossing(last) || m_isJoint[last] ||
            !(std::fabs(turn - usual) < NEARLY * usual + blur) ||
            std::min(bend.m_dIn, bend.m_dOut) < std::max(bend.m_dIn, bend.m_dOut) / 2)
            return false;
        if (LitStrays(arc, m_points.subspan(k, 1)).GetLargest() > tolerance) return true;
        before = std::exchange(last, std::exchange(k, next(k)));
    }
    return false;
}

bool CurveFinder::IsProven(const CLitArc& arc, PointRun run, const LitStrays& strays) const {
    // Where rounding alone bends a line, the angle of the arc may be that of the rest of its
    // circle.
    double length = 0, shortest = std::numeric_limits<double>::max(), longest = 0;
    for (std::size_t k = 1; k < run.size(); ++k) {
        const double chord = run[k - 1].distance(run[k]);
        length += chord;
        shortest = std::min(shortest, chord);
        longest = std::max(longest, chord);
    }
    const double sweep = std::min(length / arc.GetRadius(), FULL_SWEEP);
    const double height = arc.GetRadius() * (1 - std::cos(sweep / 2));
    const double exact = GetRounding(run.front());
    // A piece of an ellipse or a spline comes closer to some circle than its whole does.
    const auto first = std::size_t(run.data() - m_points.data());
    const bool isWhole = IsLoop(run) || (IsCorner(first) && IsCorner(first + run.size() - 1));
    const double share = isWhole ? 1e-3 : 2.5e-4;
    if (strays.GetLargest() > m_dRounding + 4 * exact + share * height) return false;
    // Four points that mirror each other always lie on a circle: it takes even chords, too.
    if (run.size() < FEW_POINTS &&
        longest - shortest > 2 * (m_dRounding + 2 * exact) + 0.01 * longest)
        return false;
    // A few rounded points may lie on some circle exactly.
    constexpr double LARGEST_SHARE = 0.04; // about that of the radius that may be wrong
    const double stray = strays.GetMean();
    const bool isRounded = run.size() < FEW_POINTS || stray > 2 * exact;
    return std::max(stray, isRounded ? m_dRounding / 3 : exact / 4) <= LARGEST_SHARE * height;
}

void CurveFinder::TakeArc(std::size_t first, std::size_t end, const Fit& fit) {
    if (end < first + 4) return;
    // So few points of any curve may lie on a circle: it takes corners to make them an arc.
    if (end < first + FEW_POINTS && (FadesOut(first) || FadesOut(end - 1))) return;
    // Of rounded points on a line, no circle or ellipse says anything.
    if (IsStraight(first, end - 1)) return;
    const PointRun run = m_points.subspan(first, end - first);
    double raised = m_dDeviation;
    const LitRef<CLitArc> whole = CLitReverseEngineering::FitArc(run, raised);
    if (!whole) return;
    const LitStrays strays(*whole, run);
    if (strays.GetMean() > m_dRounding / 4 && strays.FollowAnEllipse()) {
        // Its pieces would pass for arcs, and its chords for edges.
        std::fill_n(m_inCurve.begin() + std::ptrdiff_t(first), end - first - 1, true);
        return;
    }
    raised = m_dDeviation;
    LitRef<CLitArc> arc = fit(run, raised);
    const double tolerance = 5 * strays.GetMean() + m_dRounding;
    if (!arc || !IsProven(*arc, run, strays) ||
        (run.front() != run.back() && (ChangesBeyond(*arc, tolerance, first, -1, run.size()) ||
                                       ChangesBeyond(*arc, tolerance, end - 1, 1, run.size()))))
        return;
    // The more of its points are known, the better is the circle.
    PointRun longer = run;
    while (arc && Prolong(*arc, longer, 2 * strays.GetLargest() + m_dRounding))
        arc = CLitReverseEngineering::FitArc(longer, raised);
    if (!arc) return;
    m_dDeviation = raised;
    m_arcs.push_back({arc, longer});
    std::fill_n(m_inCurve.begin() + (longer.data() - m_points.data()), longer.size() - 1, true);
}

bool CurveFinder::Prolong(const CLitArc& arc, PointRun& run, double tolerance) const {
    double longest = 0;
    for (std::size_t k = 1; k < run.size(); ++k)
        longest = std::max(longest, double(run[k - 1].distance(run[k])));
    auto first = std::size_t(run.data() - m_points.data()), last = first + run.size() - 1;
    const auto goesOn = [&](std::size_t from, std::size_t to) {
        const std::size_t chord = std::min(from, to);
        return m_points[first] != m_points[last] && !m_inCurve[chord] && !m_isEdge[chord] &&
               !m_isJoint[from] &&
               m_points[from].distance(m_points[to]) <= longest + 2 * m_dRounding &&
               LitStrays(arc, m_points.subspan(to, 1)).GetLargest() <= tolerance;
    };
    while (last + 1 < m_points.size() && goesOn(last, last + 1))
        ++last;
    while (first > 0 && goesOn(first, first - 1))
        --first;
    const std::size_t former = run.size();
    run = m_points.subspan(first, last + 1 - first);
    return run.size() > former;
}

void CurveFinder::FindEvenArcs() {
    std::optional<sglVec3d> center;
    std::size_t first = 0;
    const auto close = [&](std::size_t end) {
        if (center) TakeArc(first, end, CLitReverseEngineering::FitArc);
        center.reset();
    };
    for (std::size_t k = 2; k < m_points.size(); ++k) {
        if (!MayBend(k)) {
            close(k);
            continue;
        }
        const Bend bend = GetBendBefore(k);
        const double chord = std::min(bend.m_dIn, bend.m_dOut), tolerance = 0.05 * chord;
        const double rounding = GetRounding(m_points[k]);
        if (chord <= LEAST_LENGTH * m_box.GetDiagonal() ||
            std::fabs(bend.m_dIn - bend.m_dOut) > tolerance || bend.GetCosine() < CORNER_COSINE ||
            !(bend.GetHeight() > 2 * rounding)) {
            close(k);
            continue;
        }
        // Rounding moves the centre of a flat bend much farther than it moves its points.
        const sglVec3d candidate = bend.GetCenter();
        const double blur = 2 * rounding / bend.GetHeight() * candidate.distance(bend.m_corner);
        if (!center) {
            center = candidate;
            first = k - 2;
        } else if (candidate.equals(*center, tolerance + blur)) {
            center = (*center + candidate) / 2;
        } else {
            close(k);
        }
    }
    close(m_points.size());
}

void CurveFinder::FindFineArcs() {
    std::size_t first = 0;
    std::optional<sglVec3d> center;
    double radius = 0;
    const auto fit = [this](PointRun run, double& deviation) {
        return CLitReverseEngineering::FitArcRobust(run, deviation, m_dRounding);
    };
    const auto continues = [&](std::size_t k) {
        if (!MayBend(k) || m_isJoint[k - 1]) return false;
        const Bend last = GetBendBefore(k);
        if (!(last.GetCosine() >= 0.7) || std::fabs(last.m_dIn - last.m_dOut) > 0.15 * last.m_dIn)
            return false;
        // Towards the end of a circle its first and last point no longer span it.
        if (center)
            return std::fabs(center->distance(sglVec3d(m_points[k])) - radius) < 0.01 * radius;
        const Bend whole(m_points[first], m_points[(first + k) / 2], m_points[k]);
        if (whole.GetCosine() > 0.8) return true; // too straight to tell
        center = whole.GetCenter();
        radius = center->distance(whole.m_corner);
        return true;
    };
    for (std::size_t k = 2; k < m_points.size(); ++k) {
        if (continues(k)) continue;
        TakeArc(first, k, fit);
        first = k - 1;
        center.reset();
    }
    TakeArc(first, m_points.size(), fit);
}

bool CurveFinder::IsStraight(std::size_t first, std::size_t last) const {
    const sglVec3d start(m_points[first]), way = sglVec3d(m_points[last]) - start;
    const double tolerance = 2 * (m_dRounding + GetRounding(m_points[first]));
    for (std::size_t k = first; k < last; ++k) {
        if (m_inCurve[k]) return false;
        const sglVec3d offset = sglVec3d(m_points[k]) - start;
        const double share = std::clamp(offset.dot(way) / way.dot(way), 0.0, 1.0);
        if (!(offset.distance(way * share) <= tolerance)) return false; // also for a loop
    }
    return true;
}

std::size_t CurveFinder::FindEndOfLine(std::size_t start) const {
    std::size_t end = start + 1;
    for (std::size_t step = 1; step > 0;) {
        const bool goesOn = end + step < m_points.size() && IsStraight(start, end + step);
        if (goesOn) end += step;
        step = goesOn ? 2 * step : step / 2;
    }
    return end;
}

bool CurveFinder::BendsGently(std::size_t k) const {
    if (k == 0 || k + 1 == m_points.size() || m_inCurve[k - 1] || m_inCurve[k]) return false;
    const Bend bend = GetBendBefore(k + 1);
    return bend.IsSmooth() && bend.GetCosine() >= 0.9999;
}

void CurveFinder::FindLines(CLitReverseEngineering::Lines& lines) const {
    const auto direction = [&](std::size_t from, std::size_t to) {
        return (m_points[to] - m_points[from]).normalized();
    };
    const std::size_t count = m_points.size();
    for (std::size_t start = 0, end = 1; end < count; start = end++) {
        if (m_inCurve[start]) continue;
        end = FindEndOfLine(start);
        if (BendsGently(start) || BendsGently(end)) continue;
        // Short pieces are mostly chords of some unknown curve, which leads on at one end at least.
        const float length = m_points[start].distance(m_points[end]);
        const auto isOver = [this](std::size_t k) { return IsCorner(k) || TouchesCurve(k); };
        const bool counts = length > m_box.GetMinSize() / 10 || (isOver(start) && isOver(end));
        if (!counts || length <= LEAST_LENGTH * m_box.GetDiagonal()) continue;
        const auto line = LitMake<CLitLine>();
        line->GetFrame().SetFromOriginAndXAxis(m_points[start], direction(start, end));
        line->SetLength(length);
        lines.push_back(line);
    }
}

/// Part of a circle, between angles in its frame. The end may lie beyond a full turn.
struct Stretch {
    double m_dStart, m_dEnd;
};

Stretch GetStretch(const CLitFrame& frame, const CLitArc& arc) {
    const double angle = GetPolarAngle(frame, arc.GetFrame().GetXAxis());
    if (frame.GetZAxis().dot(arc.GetFrame().GetZAxis()) > 0) return {angle, angle + arc.GetAngle()};
    const double start = angle - arc.GetAngle();
    return start < 0 ? Stretch{start + FULL_SWEEP, angle + FULL_SWEEP} : Stretch{start, angle};
}

/// Those that touch or overlap become one.
std::vector<Stretch> JoinStretches(std::vector<Stretch> stretches) {
    std::ranges::sort(stretches, {}, &Stretch::m_dStart);
    std::vector<Stretch> joined;
    const auto extend = [&](const Stretch& next) {
        if (joined.empty() || next.m_dStart > joined.back().m_dEnd + GAP) return false;
        joined.back().m_dEnd = std::max(joined.back().m_dEnd, next.m_dEnd);
        return true;
    };
    for (const Stretch& stretch : stretches)
        if (!extend(stretch)) joined.push_back(stretch);
    // The last one may lead over the start of the circle.
    while (joined.size() > 1 &&
           extend({joined.front().m_dStart + FULL_SWEEP, joined.front().m_dEnd + FULL_SWEEP}))
        joined.erase(joined.begin());
    return joined;
}

/// A circle that grows with each arc that lies on it.
class WholeCircle {
public:
    WholeCircle(const FoundArc& first, double rounding)
        : m_circle(*first.m_arc),
          m_points(first.m_run.begin(), first.m_run.end()),
          m_stretches{{0, first.m_arc->GetAngle()}},
          m_isWhole(IsLoop(first.m_run)),
          m_dRounding(rounding),
          m_dStray(LitStrays(m_circle, m_points).GetLargest()) {}

    /// False when the arc belongs to another circle, be it ever so near.
    bool Add(const FoundArc& arc) {
        // All points of a circle together tell much more of it than each of them.
        constexpr double MEAN_ERROR = 0.1;
        if (m_isWhole && IsLoop(arc.m_run) &&
            LitStrays(m_circle, arc.m_run).GetOffset() > MEAN_ERROR * m_dRounding)
            return false;
        const double stray = std::max(m_dStray, LitStrays(*arc.m_arc, arc.m_run).GetLargest());
        const double tolerance = 2 * stray + m_dRounding;
        const bool fits = LitStrays(m_circle, arc.m_run).GetLargest() <= tolerance;
        m_points.insert(m_points.end(), arc.m_run.begin(), arc.m_run.end());
        if (!fits) {
            // A short arc says little about the rest of its circle.
            const CLitArc circle = Fit(m_points);
            if (LitStrays(circle, m_points).GetLargest() > tolerance) {
                m_points.resize(m_points.size() - arc.m_run.size());
                return false;
            }
            m_circle = circle;
        }
        m_dStray = stray;
        m_stretches.push_back(GetStretch(m_circle.GetFrame(), *arc.m_arc));
        return true;
    }

    /// Those that touch or overlap are one.
    void AppendArcs(CLitReverseEngineering::Arcs& arcs) {
        if (m_stretches.size() > 1) m_circle = Fit(m_points);
        const CLitFrame& frame = m_circle.GetFrame();
        for (const Stretch& stretch : JoinStretches(std::move(m_stretches))) {
            const auto joined = LitMake<CLitArc>();
            const double angle = stretch.m_dStart;
            joined->GetFrame().SetFromXAndZAxes(frame.GetOrigin(),
                                                frame.GetXAxis() * float(std::cos(angle)) +
                                                    frame.GetYAxis() * float(std::sin(angle)),
                                                frame.GetZAxis());
            joined->SetRadius(m_circle.GetRadius());
            if (stretch.m_dEnd - angle < FULL_SWEEP - GAP) joined->SetAngle(stretch.m_dEnd - angle);
            arcs.push_back(joined);
        }
    }

private:
    CLitArc Fit(std::vector<sglVec3f> points) const {
        const CLitFrame& frame = m_circle.GetFrame();
        std::ranges::sort(points, {}, [&](const sglVec3f& point) {
            return GetPolarAngle(frame, point - frame.GetOrigin());
        });
        CLitArc arc = m_circle;
        if (const std::optional<LitCircle> circle = FitCircle(points)) {
            const sglVec3f& z = circle->m_normal;
            const sglVec3f x = frame.GetXAxis() - z * z.dot(frame.GetXAxis());
            arc.GetFrame().SetFromXAndZAxes(circle->m_center, x.normalized(), z);
            arc.SetRadius(circle->m_fRadius);
        }
        return arc;
    }

    CLitArc m_circle;
    std::vector<sglVec3f> m_points;
    std::vector<Stretch> m_stretches;
    const bool m_isWhole;
    const double m_dRounding;
    double m_dStray;
};

void MergeArcs(std::vector<FoundArc> found, double rounding, CLitReverseEngineering::Arcs& arcs) {
    const auto key = [](const FoundArc& arc) {
        const sglVec3f center = arc.m_arc->GetFrame().GetOrigin();
        return arc.m_arc->GetRadius() + center.x + center.y + center.z;
    };
    std::ranges::stable_sort(found, {}, key);
    for (auto kept = found.begin(); kept != found.end(); ++kept) {
        if (!kept->m_arc) continue;
        const CLitArc& arc = *kept->m_arc;
        // Short arcs of one circle differ by as much.
        const double tolerance = 0.01 * arc.GetRadius();
        WholeCircle circle(*kept, rounding);
        for (auto next = kept + 1; next != found.end(); ++next) {
            if (!next->m_arc) continue;
            // The four terms of the keys of one circle differ by a tolerance each at most.
            if (key(*next) - key(*kept) > 4 * tolerance) break;
            const CLitArc& other = *next->m_arc;
            if (std::fabs(other.GetRadius() - arc.GetRadius()) <= tolerance &&
                other.GetFrame().GetOrigin().equals(arc.GetFrame().GetOrigin(), tolerance) &&
                other.GetFrame().GetZAxis().cross(arc.GetFrame().GetZAxis()).length() <= 0.01f &&
                circle.Add(*next))
                next->m_arc = nullptr;
        }
        circle.AppendArcs(arcs);
    }
}

/// Where the loop has a corner, or else where one arc is most likely to run into another, so that
/// none is parted by its first point.
std::size_t FindStart(PointRun loop) {
    const std::size_t chords = loop.size() - 1;
    std::vector<sglVec3d> curvatures;
    for (std::size_t k = 0; k < chords; ++k) {
        const Bend bend(loop[(k + chords - 1) % chords], loop[k], loop[k + 1]);
        if (!bend.IsSmooth()) return k;
        curvatures.push_back(bend.GetCurvature());
    }
    std::size_t start = 0;
    double largest = 0;
    for (std::size_t k = 0; k < chords; ++k) {
        const double change =
            curvatures[(k + chords - 1) % chords].distance(curvatures[(k + 1) % chords]);
        if (change <= largest) continue;
        largest = change;
        start = k;
    }
    return start;
}

void StartLoopsAtJoints(LitPolylines& polylines) {
    auto next = polylines.m_points.begin();
    for (const std::uint32_t length : polylines.m_lengths) {
        const std::span loop(next, length);
        next += length;
        if (!IsLoop(loop)) continue;
        std::rotate(loop.begin(), loop.begin() + std::ptrdiff_t(FindStart(loop)), loop.end() - 1);
        loop.back() = loop.front();
    }
}

/// Points between chords of what is a polygon or a coarse circle.
std::vector<sglVec3f> FindCoarseBends(std::span<const LitPolylines> sets) {
    constexpr double FINEST_COSINE = 0.99; // of a polygon with 44 sides
    std::vector<sglVec3f> found;
    for (const LitPolylines& polylines : sets)
        polylines.ForEach([&](PointRun points) {
            for (std::size_t k = 2; k < points.size(); ++k) {
                const double cosine = Bend(points[k - 2], points[k - 1], points[k]).GetCosine();
                if (cosine < FINEST_COSINE && cosine > CORNER_COSINE)
                    found.insert(found.end(), points.begin() + std::ptrdiff_t(k - 2),
                                 points.begin() + std::ptrdiff_t(k + 1));
            }
        });
    return found;
}

/// How far points are off for having been rounded, be it to decimals or to a grid. The curvature of
/// such points goes up and down from one to the next, that of exact ones rises or falls steadily.
double MeasureRounding(std::span<const LitPolylines> sets) {
    std::vector<double> squares;
    for (const LitPolylines& polylines : sets)
        polylines.ForEach([&](PointRun points) {
            std::array<sglVec3d, 4> curvatures;
            std::size_t known = 0;
            for (std::size_t k = 2; k < points.size(); ++k) {
                const Bend bend(points[k - 2], points[k - 1], points[k]);
                if (!bend.IsSmooth() || !(bend.GetHeight() > 2 * GetRounding(points[k]))) {
                    known = 0;
                    continue;
                }
                std::ranges::rotate(curvatures, curvatures.begin() + 1);
                curvatures.back() = bend.GetCurvature();
                if (++known < curvatures.size()) continue;
                const auto& [a, b, c, d] = curvatures;
                // Negative where the curvature changes steadily, also around its peaks.
                const double swing = (b - c).dot((b - a) + (d - c));
                squares.push_back(std::max(swing, 0.0) * std::pow(bend.m_dIn, 4));
            }
        });
    if (squares.empty()) return 0;
    // A few bends of exact curves swing, too, and a few of rounded ones don't.
    const auto usual = squares.begin() + std::ssize(squares) * 3 / 4;
    std::ranges::nth_element(squares, usual);
    constexpr double LARGEST_ERROR = 0.42; // as a share of what the curvature swings by
    return LARGEST_ERROR * std::sqrt(*usual);
}

void FindCurves(const CLitReverseEngineering::Drawables& drawables,
                const CLitReverseEngineering::Drawables& mesh, bool onlyFine,
                CLitReverseEngineering::Arcs& arcs, CLitReverseEngineering::Lines& lines,
                double& deviation) {
    std::vector<LitPolylines> sets;
    for (const sglRef<sglDrawable>& drawable : drawables)
        if (const auto* const set = dynamic_cast<const sglLineStripSet*>(drawable.get()))
            StartLoopsAtJoints(sets.emplace_back(ReadPolylines(*set)));
    const std::vector<int> neighbours = CountNeighbours(sets);
    const LitFlatSides sides(mesh, FindCoarseBends(sets));
    CLitBBox box;
    for (const LitPolylines& polylines : sets)
        for (const sglVec3f& point : polylines.m_points)
            box.ExtendBy(point);
    const float step = std::max(GetStoredStep(drawables), GetStoredStep(mesh));
    // Also exact points are off a little, for having been calculated.
    const double rounding = std::max({1e-6 * box.GetDiagonal(), step / 2.0, MeasureRounding(sets)});
    std::size_t first = 0;
    std::vector<FoundArc> found;
    for (const LitPolylines& polylines : sets) {
        CurveFinder finder(polylines, !mesh.empty(), rounding, deviation);
        polylines.ForEach([&](PointRun points) {
            finder.Begin(points, std::span(neighbours).subspan(first, points.size()), sides);
            first += points.size();
            // Rounded vertices blur the bends of a fine circle so much that only its whole shows.
            finder.FindFineArcs();
            if (!onlyFine) finder.FindEvenArcs();
            finder.FindLines(lines);
        });
        found.insert(found.end(), finder.m_arcs.begin(), finder.m_arcs.end());
    }
    MergeArcs(std::move(found), rounding, arcs);
}

} // namespace

void CLitReverseEngineering::Recognize(const Drawables& polylines, const Drawables& mesh,
                                       Arcs& arcs, Lines& lines, double& deviation) {
    FindCurves(polylines, mesh, false, arcs, lines, deviation);
}

void CLitReverseEngineering::RecognizeAdvanced(const Drawables& polylines, const Drawables& mesh,
                                               Arcs& arcs, Lines& lines, double& deviation) {
    FindCurves(polylines, mesh, true, arcs, lines, deviation);
}

LitRef<CLitArc> CLitReverseEngineering::FitArc(PointRun run, double& deviation) {
    const std::optional<LitCircle> circle = FitCircle(run);
    if (!circle) return nullptr;
    const sglVec3f& center = circle->m_center;
    const auto arc = LitMake<CLitArc>();
    arc->GetFrame().SetFromXAndZAxes(center, (run.front() - center).normalized(), circle->m_normal);
    arc->SetRadius(circle->m_fRadius);
    if (run.front().distance(run.back()) > 0.01f * run[0].distance(run[1]))
        arc->SetAngle(GetPolarAngle(arc->GetFrame(), run.back() - center));
    for (std::size_t i = 1; i < run.size(); ++i) {
        const sglVec3d middle = (sglVec3d(run[i - 1]) + sglVec3d(run[i])) / 2;
        deviation = std::max(deviation, arc->GetRadius() - middle.distance(sglVec3d(center)));
    }
    return arc;
}

LitRef<CLitArc> CLitReverseEngineering::FitArcRobust(PointRun run, double& deviation,
                                                     double rounding) {
    double raised = deviation;
    const LitRef<CLitArc> arc = run.size() > 3 ? FitArc(run, raised) : nullptr;
    if (!arc || arc->GetAngle() < std::numbers::pi / 16) return nullptr;
    double squares = 0;
    for (const sglVec3f& point : run)
        squares += std::pow(arc->GetRadius() - point.distance(arc->GetFrame().GetOrigin()), 2);
    // Points that are rounded more coarsely than this tell little of a circle.
    const double blur = std::min(rounding / 2, arc->GetRadius() / 400.0);
    const double tolerance = arc->GetRadius() / 1000 + blur + GetRounding(run.front());
    if (std::sqrt(squares / double(run.size() - 1)) > tolerance) return nullptr;
    deviation = raised;
    return arc;
}
