/*
 * Recovers cylinders and tori from the points and normals of a tessellated face. Both fits compare
 * pairs of normals to find an axis or plane, lay a frame along it, and reduce the rest to one flat
 * problem: lines that should run through a common centre. For a cylinder these lines are the
 * normals seen along the axis. For a torus, circles across the tube are gathered first, and lines
 * through their centres then lead to the middle of the ring. A fit that fails at some step returns
 * nothing, so no partial result gets out.
 */
#include "engine/geometry/outline/LitRoundFace.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitBBox.h"

#include <algorithm>
#include <map>

namespace {

/// The cosine of 87 degrees.
constexpr float DIRECTION_TOLERANCE = 0.05233596f;

// The limit is a cosine of about 0.948, so directions up to some 18.6 degrees apart count as
// parallel, and opposite ones do too.
bool AreNearlyParallel(const sglVec3f& a, const sglVec3f& b) {
    return std::fabs(a.dot(b)) > 1 - DIRECTION_TOLERANCE;
}

CLitFrame MakeFrameAlong(const sglVec3f& origin, const sglVec3f& z) {
    CLitFrame frame;
    frame.SetFromOriginAndZAxis(origin, z);
    return frame;
}

/// Lines in an xy plane that start on a circle and run through its centre.
class Spokes {
public:
    struct Circle {
        sglVec3f m_center;
        float m_fRadius;
    };

    /// False when a line starts there already.
    bool Add(const sglVec3f& start, const sglVec3f& direction) {
        const sglVec3f flat{start.x, start.y, 0};
        // The comparison is exact. Points above each other that differ by rounding both stay,
        // which does little harm, as their lines are nearly parallel and are not crossed with each
        // other.
        if (std::ranges::find(m_lines, flat, &CLitAxis::GetOrigin) != m_lines.end()) return false;
        m_lines.emplace_back(flat, sglVec3f{direction.x, direction.y, 0});
        return true;
    }
    std::size_t GetCount() const { return m_lines.size(); }

    /// Around the mean of the crossings; nothing when a line starts too far from it.
    std::optional<Circle> FitCircleCentre(float tolerance) const {
        sglVec3d centers;
        double radii = 0, count = 0;
        for (std::size_t i = 0; i < m_lines.size(); ++i)
            for (std::size_t k = 0; k < i; ++k) {
                const CLitAxis &a = m_lines[i], &b = m_lines[k];
                sglVec3f crossing;
                // Lines within about 8 degrees of each other are left out, since a small error in
                // direction would move their crossing far away.
                if (std::fabs(a.GetDirection().dot(b.GetDirection())) > 0.99f ||
                    a.Distance(b, &crossing) < 0)
                    continue;
                centers += sglVec3d(crossing);
                radii += (crossing.distance(a.GetOrigin()) + crossing.distance(b.GetOrigin())) / 2;
                ++count;
            }
        if (count == 0) return {};
        const Circle circle{sglVec3f(centers / count), float(radii / count)};
        // Small circles get a tighter limit: with a tolerance of 0.5 and a radius of 5 it is 0.2.
        // Lines that took part in no crossing are tested as well.
        tolerance = std::min(tolerance, circle.m_fRadius / 25);
        for (const CLitAxis& line : m_lines)
            if (std::fabs(line.GetOrigin().distance(circle.m_center) - circle.m_fRadius) >
                tolerance)
                return {};
        return circle;
    }

private:
    std::vector<CLitAxis> m_lines;
};

/// The direction that all normals stand upright on; nothing for a flat face and without one.
std::optional<sglVec3f> FindCylinderAxis(const std::vector<sglVec3f>& normals) {
    sglVec3d sum;
    for (std::size_t i = 0; i < normals.size(); ++i)
        for (std::size_t k = i + 1; k < normals.size(); ++k) {
            if (AreNearlyParallel(normals[i], normals[k])) continue;
            sglVec3f across = normals[i].cross(normals[k]);
            if (across.normalize() == 0) continue;
            // One pair that disagrees with the sum so far ends the search. This is what turns down
            // balls, whose normals give axes in many directions.
            if (sum != sglVec3d{} && !AreNearlyParallel(across, sglVec3f(sum.normalized())))
                return {};
            // The sign of a cross product depends on the order of the pair, so it is flipped to
            // agree with the sum; otherwise the axes could cancel out.
            sum += sglVec3d(sglVec3d(across).dot(sum) < 0 ? -across : across);
        }
    if (sum == sglVec3d{}) return {};
    return sglVec3f(sum.normalized());
}

/// A circle across the tube of a torus.
struct TubeSection {
    sglVec3f m_center;
    sglVec3f m_direction;
    float m_fRadius;
};

/// The circle on which two points lie whose normals meet.
std::optional<TubeSection> FindTubeSection(const LitRoundFace& face, std::size_t i, std::size_t k,
                                           float tolerance) {
    const sglVec3f &p = face.m_points[i], &q = face.m_points[k];
    const sglVec3f direction = face.m_normals[i].cross(face.m_normals[k]).normalized();
    // Both points must lie in one plane upright on the direction, or no circle around it can hold
    // them.
    if (std::fabs(direction.dot(q - p)) > tolerance) return {};
    sglVec3f a, b;
    const double gap = CLitAxis(p, face.m_normals[i]).Distance({q, face.m_normals[k]}, &a, &b);
    if (gap < 0 || gap > tolerance) return {};
    const sglVec3f center = (a + b) / 2;
    if (std::fabs(p.distance(center) - q.distance(center)) > tolerance) return {};
    return TubeSection{center, direction, (p.distance(center) + q.distance(center)) / 2};
}

std::vector<TubeSection> FindTubeSections(const LitRoundFace& face, float tolerance) {
    CLitBBox box;
    for (const sglVec3f& point : face.m_points)
        box.ExtendBy(point);
    // Keeps points across the ring from being paired. A whole ring of radius 10 with a tube of 2,
    // lying flat, has a box of 24 by 24 by 4, so the reach is 6.92, while points of one tube
    // circle are at most 4 apart.
    const float reach = 1.73f * box.GetMinSize();
    std::vector<TubeSection> sections;
    for (std::size_t i = 0; i < face.m_points.size(); ++i)
        for (std::size_t k = i + 1; k < face.m_points.size(); ++k) {
            if (AreNearlyParallel(face.m_normals[i], face.m_normals[k]) ||
                face.m_points[i].distance(face.m_points[k]) > reach)
                continue;
            const std::optional<TubeSection> found = FindTubeSection(face, i, k, tolerance);
            const auto isSame = [&](const TubeSection& known) {
                return AreNearlyParallel(known.m_direction, found->m_direction) &&
                       known.m_center.distance(found->m_center) < tolerance;
            };
            // The test of found has to come first, because isSame reads from it.
            if (found && std::ranges::none_of(sections, isSame)) sections.push_back(*found);
        }
    return sections;
}

/// The radius that most sections have, each place counting once; the smaller among equals.
float FindCommonRadius(const std::vector<TubeSection>& sections, float tolerance) {
    // Points at one height on a torus also have normals that meet, on its axis, and may give many
    // sections with that same centre but other directions. Counting a place once keeps them from
    // outvoting the real tube circles, whose centres are spread along the ring.
    std::vector<TubeSection> counted;
    std::map<float, int> counts;
    for (const TubeSection& section : sections) {
        const auto isSame = [&](const TubeSection& other) {
            return std::fabs(other.m_fRadius - section.m_fRadius) < tolerance &&
                   other.m_center.distance(section.m_center) < tolerance;
        };
        if (std::ranges::any_of(counted, isSame)) continue;
        counted.push_back(section);
        // A bin keeps the first radius it was made for. With a tolerance of 0.1 and a bin at 2, a
        // radius of 2.05 searches from 1.95, finds 2 and joins it.
        const auto bin = counts.lower_bound(section.m_fRadius - tolerance);
        const bool fits = bin != counts.end() && bin->first <= section.m_fRadius + tolerance;
        ++counts[fits ? bin->first : section.m_fRadius];
    }
    // There must be at least one section, or this reads past the end of the map; FitTorus has made
    // sure of three.
    return std::ranges::max_element(counts, {}, [](const auto& bin) { return bin.second; })->first;
}

/// The plane of the first two sections that lie on one ring.
std::optional<CLitAxis> EstimateRingPlane(const std::vector<TubeSection>& sections,
                                          float tolerance) {
    for (const TubeSection& a : sections)
        for (const TubeSection& b : sections) {
            if (AreNearlyParallel(a.m_direction, b.m_direction)) continue;
            // The direction of a tube circle runs along the ring, so two of them that differ span
            // the ring's plane.
            const CLitAxis normal(a.m_center, a.m_direction.cross(b.m_direction));
            if (std::fabs(normal.GetDirection().dot(a.m_center - b.m_center)) <= tolerance)
                return normal;
        }
    return {};
}

/// Least squares through the centres, as heights over the estimated plane.
CLitFrame FitPlane(const std::vector<TubeSection>& sections, const sglVec3f& estimate) {
    sglVec3d sum;
    for (const TubeSection& section : sections)
        sum += sglVec3d(section.m_center);
    const CLitFrame frame = MakeFrameAlong(sglVec3f(sum / double(sections.size())), estimate);
    double xx = 0, xy = 0, yy = 0, xz = 0, yz = 0;
    for (const TubeSection& section : sections) {
        const sglVec3d p(frame.PointToLocal(section.m_center));
        xx += p.x * p.x;
        xy += p.x * p.y;
        yy += p.y * p.y;
        xz += p.x * p.z;
        yz += p.y * p.z;
    }
    // Solves z = a * x + b * y for the least squared error and scales (-a, -b, 1) by the
    // determinant, which avoids a division. Centres at (1, 0, 0.1), (-1, 0, -0.1), (0, 1, 0) and
    // (0, -1, 0) give (-0.4, 0, 4), a slope of 0.1 along x.
    const sglVec3d normal{yz * xy - xz * yy, xz * xy - yz * xx, xx * yy - xy * xy};
    // The determinant is zero when the centres lie on one line; the estimate then stands.
    if (!(normal.z > 0)) return frame;
    return MakeFrameAlong(frame.GetOrigin(), frame.VectorToGlobal(sglVec3f(normal.normalized())));
}

} // namespace

std::optional<LitCylinder> FitCylinder(const LitRoundFace& face, float tolerance) {
    const std::optional<sglVec3f> axis = FindCylinderAxis(face.m_normals);
    if (!axis) return {};
    CLitFrame frame = MakeFrameAlong(face.m_points.front(), *axis);
    Spokes spokes;
    // Zero is a true start for both, as the first point is the frame's origin.
    float low = 0, high = 0;
    for (std::size_t i = 0; i < face.m_points.size(); ++i) {
        const sglVec3f point = frame.PointToLocal(face.m_points[i]);
        spokes.Add(point, frame.VectorToLocal(face.m_normals[i]));
        low = std::min(low, point.z);
        high = std::max(high, point.z);
    }
    const auto circle = spokes.FitCircleCentre(tolerance);
    if (!circle) return {};
    frame.SetOrigin(frame.PointToGlobal(circle->m_center + sglVec3f{0, 0, low}));
    return LitCylinder{frame, circle->m_fRadius, high - low};
}

std::optional<LitTorus> FitTorus(const LitRoundFace& face, float tolerance) {
    std::vector<TubeSection> sections = FindTubeSections(face, tolerance);
    if (sections.size() < 3) return {};
    const float common = FindCommonRadius(sections, tolerance);
    std::erase_if(sections, [&](const TubeSection& section) {
        return std::fabs(section.m_fRadius - common) >= tolerance;
    });
    const std::optional<CLitAxis> plane = EstimateRingPlane(sections, tolerance);
    if (!plane) return {};
    const sglVec3f& normal = plane->GetDirection();
    // Drops circles that don't stand upright on the ring's plane, or whose centres lie off it.
    std::erase_if(sections, [&](const TubeSection& section) {
        return std::fabs(normal.dot(section.m_direction)) > DIRECTION_TOLERANCE ||
               std::fabs(normal.dot(section.m_center - plane->GetOrigin())) > tolerance;
    });
    if (sections.size() < 3) return {};

    CLitFrame frame = FitPlane(sections, normal);
    Spokes spokes;
    float radii = 0;
    for (const TubeSection& section : sections) {
        const sglVec3f along = frame.VectorToLocal(section.m_direction);
        // A quarter turn makes the ring's direction point to its centre: at (10, 0) it is (0, 1)
        // and becomes (1, 0). Radii are summed only for lines that were added, so that GetCount()
        // is the right divisor below.
        if (spokes.Add(frame.PointToLocal(section.m_center), {along.y, -along.x, 0}))
            radii += section.m_fRadius;
    }
    const auto ring = spokes.FitCircleCentre(tolerance);
    if (spokes.GetCount() < 3 || !ring) return {};
    frame.SetOrigin(frame.PointToGlobal(ring->m_center));

    const LitTorus torus{frame, ring->m_fRadius, radii / float(spokes.GetCount())};
    tolerance = std::min(tolerance, torus.m_fRingRadius / 25);
    for (const sglVec3f& point : face.m_points) {
        const sglVec3f p = frame.PointToLocal(point);
        // Distance to the circle in the middle of the tube. With a ring of 10 and a tube of 2, the
        // point (11, 0, 1.732) gives hypot(1.732, 1) = 2.
        const float fromRing = std::hypot(p.z, std::hypot(p.x, p.y) - torus.m_fRingRadius);
        if (std::fabs(fromRing - torus.m_fTubeRadius) > tolerance) return {};
    }
    return torus;
}
