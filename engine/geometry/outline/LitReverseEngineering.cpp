#include "engine/geometry/outline/LitReverseEngineering.h"

#include "engine/geometry/math/LitCircleFit.h"
#include "engine/geometry/outline/LitPolylines.h"

#include <algorithm>
#include <limits>

namespace {

using PointRun = std::span<const sglVec3f>;

constexpr double FULL_SWEEP = 2 * std::numbers::pi;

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

/// Finds the curves of the polylines of one set.
class CurveFinder {
public:
    CurveFinder(const LitPolylines& polylines, double& deviation) : m_dDeviation(deviation) {
        for (const sglVec3f& point : polylines.m_points)
            m_box.ExtendBy(point);
    }

    void Begin(PointRun points) {
        m_points = points;
        m_inArc.assign(points.size(), false);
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
    /// The points from `first` up to, but without, `end`.
    void TakeArc(std::size_t first, std::size_t end, Fit fit);

    double& m_dDeviation;
    CLitBBox m_box;
    PointRun m_points;
    // For each point, whether the chord that starts there belongs to an arc.
    std::vector<bool> m_inArc;
};

void CurveFinder::TakeArc(std::size_t first, std::size_t end, Fit fit) {
    if (end < first + 4) return;
    const LitRef<CLitArc> arc = fit(m_points.subspan(first, end - first), m_dDeviation);
    if (!arc) return;
    m_arcs.push_back(arc);
    std::fill_n(m_inArc.begin() + std::ptrdiff_t(first), end - first - 1, true);
}

void CurveFinder::FindEvenArcs() {
    // The corners of a square lie on a circle too.
    constexpr double CORNER_COSINE = 0.1;
    std::optional<sglVec3d> center;
    std::size_t first = 0;
    const auto close = [&](std::size_t end) {
        if (center) TakeArc(first, end, CLitReverseEngineering::FitArc);
        center.reset();
    };
    for (std::size_t k = 2; k < m_points.size(); ++k) {
        if (m_inArc[k - 2] || m_inArc[k - 1]) {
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

void FindCurves(const sglLineStripSet& set, bool onlyFine, CLitReverseEngineering::Arcs& arcs,
                CLitReverseEngineering::Lines& lines, double& deviation) {
    const LitPolylines polylines = ReadPolylines(set);
    CurveFinder finder(polylines, deviation);
    polylines.ForEach([&](PointRun points) {
        finder.Begin(points);
        // Rounded vertices blur the bends of a fine circle so much that only its whole shows.
        finder.FindFineArcs();
        if (!onlyFine) finder.FindEvenArcs();
        finder.FindLines(lines);
    });
    CLitReverseEngineering::MergeArcs(finder.m_arcs);
    arcs.insert(arcs.end(), finder.m_arcs.begin(), finder.m_arcs.end());
}

/// Widens the arc so that it covers another one on its circle.
void CoverArc(CLitArc& arc, const CLitArc& other) {
    constexpr double GAP = 1e-3;
    CLitFrame& frame = arc.GetFrame();
    double start = GetPolarAngle(frame, other.GetFrame().GetXAxis());
    if (start > FULL_SWEEP - GAP) start = 0;
    const double end = start + other.GetAngle();
    double sweep = std::max(arc.GetAngle(), end);
    if (start > arc.GetAngle() + GAP && end > FULL_SWEEP - GAP) {
        // The other one leads up to its start.
        sweep = std::max(other.GetAngle(), FULL_SWEEP - start + arc.GetAngle());
        frame.SetFromXAndZAxes(frame.GetOrigin(), other.GetFrame().GetXAxis(), frame.GetZAxis());
    }
    if (sweep > FULL_SWEEP - GAP)
        arc.SetFull();
    else
        arc.SetAngle(sweep);
}

} // namespace

void CLitReverseEngineering::Recognize(const sglLineStripSet& polylines, Arcs& arcs, Lines& lines,
                                       double& deviation) {
    FindCurves(polylines, false, arcs, lines, deviation);
}

void CLitReverseEngineering::RecognizeAdvanced(const sglLineStripSet& polylines, Arcs& arcs,
                                               Lines& lines, double& deviation) {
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
    for (auto kept = arcs.begin(); kept != arcs.end(); ++kept) {
        if (!*kept) continue;
        CLitArc& arc = **kept;
        const double tolerance = 0.01 * arc.GetRadius();
        sglVec3d centers(arc.GetFrame().GetOrigin());
        double radii = arc.GetRadius(), count = 1;
        for (auto next = kept + 1; next != arcs.end(); ++next) {
            if (!*next) continue;
            // The four terms of the keys of one circle differ by a tolerance each at most.
            if (key(*next) - key(*kept) > 4 * tolerance) break;
            const CLitArc& other = **next;
            if (std::fabs(other.GetRadius() - arc.GetRadius()) > tolerance ||
                !other.GetFrame().GetOrigin().equals(arc.GetFrame().GetOrigin(), tolerance) ||
                !other.GetFrame().GetZAxis().equals(arc.GetFrame().GetZAxis(), 0.01))
                continue;
            CoverArc(arc, other);
            centers += sglVec3d(other.GetFrame().GetOrigin());
            radii += other.GetRadius();
            ++count;
            *next = nullptr;
        }
        arc.GetFrame().SetOrigin(sglVec3f(centers / count));
        arc.SetRadius(radii / count);
    }
    std::erase_if(arcs, [](const LitRef<CLitArc>& arc) { return !arc; });
}
