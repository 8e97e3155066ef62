#include "engine/geometry/outline/LitReverseEngineering.h"

#include "engine/geometry/math/LitCircleFit.h"
#include "engine/geometry/mesh/LitWeldVertices.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "sgl/geosets/sglLineStripSet.h"

#include <algorithm>
#include <array>
#include <limits>

namespace {

using PointRun = std::span<const sglVec3f>;

constexpr double FULL_SWEEP = 2 * std::numbers::pi;
/// Stretches of a circle that are no farther apart touch, in radians.
constexpr double GAP = 0.01;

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

    sglVec3d m_corner, m_in, m_out;
    double m_dIn, m_dOut;
};

/// For each point of the polylines, one after the other, whether edges lead from it to more than
/// two others.
std::vector<bool> FindCrossings(std::span<const LitPolylines> sets) {
    constexpr std::int32_t NONE = -1;
    std::vector<sglVec3f> points;
    for (const LitPolylines& set : sets)
        points.insert(points.end(), set.m_points.begin(), set.m_points.end());
    std::vector<std::int32_t> places(points.size());
    WeldVertices(points.data(), points.size(), places.data(), 0);

    std::vector<std::array<std::int32_t, 2>> neighbours(points.size(), {NONE, NONE});
    std::vector<bool> crossings(points.size());
    const auto join = [&](std::int32_t from, std::int32_t to) {
        for (std::int32_t& neighbour : neighbours[std::size_t(from)]) {
            if (neighbour == NONE) neighbour = to;
            if (neighbour == to) return;
        }
        crossings[std::size_t(from)] = true;
    };
    std::size_t end = 0;
    for (const LitPolylines& set : sets)
        for (const std::uint32_t length : set.m_lengths)
            for (std::size_t i = end + 1, next = end += length; i < next; ++i) {
                join(places[i - 1], places[i]);
                join(places[i], places[i - 1]);
            }
    for (std::size_t i = 0; i < points.size(); ++i)
        crossings[i] = crossings[std::size_t(places[i])];
    return crossings;
}

/// Finds the curves of the polylines of one set.
class CurveFinder {
public:
    CurveFinder(const LitPolylines& polylines, double& deviation) : m_dDeviation(deviation) {
        for (const sglVec3f& point : polylines.m_points)
            m_box.ExtendBy(point);
    }

    /// `isCrossing(k)` tells whether other edges end at a point.
    template <class IsCrossing>
    void Begin(PointRun points, IsCrossing isCrossing) {
        m_points = points;
        m_inArc.assign(points.size(), false);
        m_isEdge.assign(points.size(), false);
        for (std::size_t k = 1; k < points.size(); ++k)
            m_isEdge[k - 1] = isCrossing(k - 1) && isCrossing(k) && IsSharp(k - 1) && IsSharp(k);
    }
    void FindEvenArcs();
    void FindFineArcs();
    void FindLines(CLitReverseEngineering::Lines& lines) const;

    CLitReverseEngineering::Arcs m_arcs;

private:
    using Fit = LitRef<CLitArc> (*)(PointRun, double&);

    Bend GetBendBefore(std::size_t k) const {
        return {m_points[k - 2], m_points[k - 1], m_points[k]};
    }
    /// Whether faces along the polyline would meet there in an edge that is drawn.
    bool IsSharp(std::size_t k) const {
        constexpr double SMOOTH_COSINE = 0.825; // of 0.6 radians
        const std::size_t last = m_points.size() - 1;
        const bool isEnd = k == 0 || k == last;
        if (isEnd && (last < 2 || m_points[0] != m_points[last])) return true;
        const Bend bend =
            isEnd ? Bend(m_points[last - 1], m_points[0], m_points[1]) : GetBendBefore(k + 1);
        return !(bend.GetCosine() >= SMOOTH_COSINE);
    }
    /// Whether an arc may go over both chords before the point.
    bool MayBend(std::size_t k) const {
        return !m_inArc[k - 2] && !m_inArc[k - 1] && !m_isEdge[k - 2] && !m_isEdge[k - 1];
    }
    /// The points from `first` up to, but without, `end`.
    void TakeArc(std::size_t first, std::size_t end, Fit fit);

    double& m_dDeviation;
    CLitBBox m_box;
    PointRun m_points;
    // For each point, whether the chord that starts there belongs to an arc.
    std::vector<bool> m_inArc;
    // Likewise, whether it joins two corners where other edges end, as on a bolt's head: coarse
    // circles have none there, but where the surface beside them is parted.
    std::vector<bool> m_isEdge;
};

void CurveFinder::TakeArc(std::size_t first, std::size_t end, Fit fit) {
    if (end < first + 4) return;
    const LitRef<CLitArc> arc = fit(m_points.subspan(first, end - first), m_dDeviation);
    if (!arc) return;
    m_arcs.push_back(arc);
    std::fill_n(m_inArc.begin() + std::ptrdiff_t(first), end - first - 1, true);
}

void CurveFinder::FindEvenArcs() {
    // The corners of a hexagon lie on a circle too.
    constexpr double CORNER_COSINE = 0.55;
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
        if (chord <= 1e-7 * m_box.GetDiagonal() ||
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
    const auto continues = [&](std::size_t k) {
        if (!MayBend(k)) return false;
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
        TakeArc(first, k, CLitReverseEngineering::FitArcRobust);
        first = k - 1;
        center.reset();
    }
    TakeArc(first, m_points.size(), CLitReverseEngineering::FitArcRobust);
}

void CurveFinder::FindLines(CLitReverseEngineering::Lines& lines) const {
    const auto direction = [&](std::size_t from, std::size_t to) {
        return (m_points[to] - m_points[from]).normalized();
    };
    const std::size_t count = m_points.size();
    for (std::size_t start = 0, end = 1; end < count; start = end++) {
        if (m_inArc[start]) continue;
        while (end + 1 < count && !m_inArc[end] &&
               direction(end - 1, end).dot(direction(end, end + 1)) >= 0.9999f)
            ++end;
        // Short pieces inside a polyline are mostly chords of some curve.
        const float length = m_points[start].distance(m_points[end]);
        const bool counts = start == 0 || end + 1 == count || length > m_box.GetMinSize() / 10 ||
                            std::fabs(direction(start, end).dot(direction(end, end + 1))) < 0.1f;
        if (!counts || length == 0) continue;
        const auto line = LitMake<CLitLine>();
        line->GetFrame().SetFromOriginAndXAxis(m_points[start], direction(start, end));
        line->SetLength(length);
        lines.push_back(line);
    }
}

void FindCurves(const std::vector<sglRef<sglDrawable>>& drawables, bool onlyFine,
                CLitReverseEngineering::Arcs& arcs, CLitReverseEngineering::Lines& lines,
                double& deviation) {
    std::vector<LitPolylines> sets;
    for (const sglRef<sglDrawable>& drawable : drawables)
        if (const auto* const set = dynamic_cast<const sglLineStripSet*>(drawable.get()))
            sets.push_back(ReadPolylines(*set));
    const std::vector<bool> crossings = FindCrossings(sets);
    std::size_t first = 0;
    CLitReverseEngineering::Arcs found;
    for (const LitPolylines& polylines : sets) {
        CurveFinder finder(polylines, deviation);
        polylines.ForEach([&](PointRun points) {
            finder.Begin(points, [&](std::size_t k) { return crossings[first + k]; });
            first += points.size();
            // Rounded vertices blur the bends of a fine circle so much that only its whole shows.
            finder.FindFineArcs();
            if (!onlyFine) finder.FindEvenArcs();
            finder.FindLines(lines);
        });
        found.insert(found.end(), finder.m_arcs.begin(), finder.m_arcs.end());
    }
    CLitReverseEngineering::MergeArcs(found);
    arcs.insert(arcs.end(), found.begin(), found.end());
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

} // namespace

void CLitReverseEngineering::Recognize(const Drawables& polylines, Arcs& arcs, Lines& lines,
                                       double& deviation) {
    FindCurves(polylines, false, arcs, lines, deviation);
}

void CLitReverseEngineering::RecognizeAdvanced(const Drawables& polylines, Arcs& arcs, Lines& lines,
                                               double& deviation) {
    FindCurves(polylines, true, arcs, lines, deviation);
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

LitRef<CLitArc> CLitReverseEngineering::FitArcRobust(PointRun run, double& deviation) {
    double raised = deviation;
    const LitRef<CLitArc> arc = run.size() > 3 ? FitArc(run, raised) : nullptr;
    if (!arc || arc->GetAngle() < std::numbers::pi / 16) return nullptr;
    double squares = 0;
    for (const sglVec3f& point : run)
        squares += std::pow(arc->GetRadius() - point.distance(arc->GetFrame().GetOrigin()), 2);
    const double tolerance = arc->GetRadius() / 1000 + GetRounding(run.front());
    if (std::sqrt(squares / double(run.size() - 1)) > tolerance) return nullptr;
    deviation = raised;
    return arc;
}

void CLitReverseEngineering::MergeArcs(Arcs& arcs) {
    const auto key = [](const LitRef<CLitArc>& arc) {
        const sglVec3f center = arc->GetFrame().GetOrigin();
        return arc->GetRadius() + center.x + center.y + center.z;
    };
    std::ranges::stable_sort(arcs, {}, key);
    Arcs merged;
    for (auto kept = arcs.begin(); kept != arcs.end(); ++kept) {
        if (!*kept) continue;
        const CLitArc& arc = **kept;
        const CLitFrame& frame = arc.GetFrame();
        const double tolerance = 0.01 * arc.GetRadius();
        sglVec3d centers(frame.GetOrigin());
        double radii = arc.GetRadius(), count = 1;
        std::vector<Stretch> stretches{{0, arc.GetAngle()}};
        for (auto next = kept + 1; next != arcs.end(); ++next) {
            if (!*next) continue;
            // The four terms of the keys of one circle differ by a tolerance each at most.
            if (key(*next) - key(*kept) > 4 * tolerance) break;
            const CLitArc& other = **next;
            if (std::fabs(other.GetRadius() - arc.GetRadius()) > tolerance ||
                !other.GetFrame().GetOrigin().equals(frame.GetOrigin(), tolerance) ||
                other.GetFrame().GetZAxis().cross(frame.GetZAxis()).length() > 0.01f)
                continue;
            stretches.push_back(GetStretch(frame, other));
            centers += sglVec3d(other.GetFrame().GetOrigin());
            radii += other.GetRadius();
            ++count;
            *next = nullptr;
        }
        for (const Stretch& stretch : JoinStretches(std::move(stretches))) {
            const auto joined = LitMake<CLitArc>();
            const double angle = stretch.m_dStart;
            joined->GetFrame().SetFromXAndZAxes(sglVec3f(centers / count),
                                                frame.GetXAxis() * float(std::cos(angle)) +
                                                    frame.GetYAxis() * float(std::sin(angle)),
                                                frame.GetZAxis());
            joined->SetRadius(radii / count);
            if (stretch.m_dEnd - angle < FULL_SWEEP - GAP) joined->SetAngle(stretch.m_dEnd - angle);
            merged.push_back(joined);
        }
    }
    arcs = std::move(merged);
}
