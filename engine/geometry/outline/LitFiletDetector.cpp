/*
 * Finds the line along the middle of a rounded edge by fitting a cylinder or a torus to the face
 * and cutting its mesh halfway round the bend. FindFiletLine gathers points and normals, derives
 * the tolerance from their box and passes the fitted shape to DetectStraight or DetectRing. Both
 * build a FilletMesh in the coordinates of that shape, ask it which angles the face covers, and
 * cut it where a signed distance is 0. An empty path at any of these steps ends in a null result.
 */
#include "engine/geometry/outline/LitFiletDetector.h"

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/outline/LitOutline.h"
#include "engine/geometry/outline/LitRoundFace.h"
#include "Fennix/object/LitRangeMerger.h"
#include "sgl/geosets/sglLineStripSet.h"

#include <numbers>

namespace {

constexpr std::size_t MOST_FILLET_VERTICES = 1500;
constexpr float HALF_TURN = std::numbers::pi_v<float>;
constexpr float WIDEST_FILLET = 0.75f * HALF_TURN;

struct AngleRange {
    float m_fStart;
    float m_fSpan;

    // May lie beyond half a turn: a range from 170 degrees that spans 40 has its middle at 190.
    // That does no harm to sines and cosines, which is what it is used for.
    float GetMiddle() const { return m_fStart + m_fSpan / 2; }
};

/// The edges of a face, in the coordinates of the surface that it lies on.
class FilletMesh {
public:
    FilletMesh(sglGeoSet& set, const CLitFrame& frame, float tolerance)
        : m_mesh(BuildSegmentMap({sglRef<sglDrawable>(&set)}, true)),
          m_frame(frame),
          m_fSnap(tolerance) {
        for (sglVec3f& vertex : m_mesh.m_vertices)
            vertex = frame.PointToLocal(vertex);
        // Offsets differ by no more than the length of an edge. With a snap of a tenth of the
        // shortest edge at most, both ends of an edge lie on the cut only if it runs nearly along
        // it. Edges without length are left out, as they would bring the snap down to 0.
        ForEachEdge([&](std::uint32_t a, std::uint32_t b) {
            const float length = At(a).distance(At(b));
            if (length > 0) m_fSnap = std::min(m_fSnap, length / 10);
        });
    }

    /// Nothing unless the edges cover one range of the angle.
    template <class Angle>
    std::optional<AngleRange> GetCoverage(Angle angleOf) const {
        CLitRangeMerger merger(-HALF_TURN, HALF_TURN);
        ForEachEdge([&](std::uint32_t a, std::uint32_t b) {
            float from = angleOf(At(a)), to = angleOf(At(b));
            // An edge is taken to cover the shorter way round. From -170 to 170 degrees the span
            // is 340, so the ends are swapped, and 170 to -170 spans 20.
            if (GetSpan(from, to) >= HALF_TURN) std::swap(from, to);
            merger.AddRange(from, to);
        });
        if (merger.GetRanges().size() != 1) return {};
        const auto [from, to] = merger.GetRanges().front();
        return AngleRange{from, GetSpan(from, to)};
    }

    /// The global points where the signed distance `offset` is 0, sorted by `key`; empty unless
    /// they make one path across the face.
    template <class Offset, class Key>
    std::vector<sglVec3f> Cut(Offset offset, Key key) const {
        std::vector<CutPoint> cuts;
        ForEachEdge([&](std::uint32_t a, std::uint32_t b) {
            const float from = offset(At(a)), to = offset(At(b));
            if (std::fabs(from) < m_fSnap) cuts.push_back({At(a), a, a});
            if (std::fabs(to) < m_fSnap) cuts.push_back({At(b), b, b});
            // Both ends have to be clear of the snap, so an edge gives either vertices or a
            // crossing. With a snap of 0.1, offsets of -0.05 and 0.4 yield the first vertex, and
            // -0.3 and 0.4 a point in between.
            if (std::min(from, to) <= -m_fSnap && std::max(from, to) >= m_fSnap)
                cuts.push_back({FindZero(offset, At(a), At(b)), a, b});
        });
        const auto keyOf = [&](const CutPoint& cut) { return key(cut.m_point); };
        std::ranges::stable_sort(cuts, {}, keyOf);
        // A vertex on the cut is found again from each edge that ends there. The copies have equal
        // keys, so sorting puts them side by side.
        cuts.erase(std::ranges::unique(cuts, {}, keyOf).begin(), cuts.end());

        std::vector<sglVec3f> path;
        if (cuts.size() < 2 || !IsConnectedPath(cuts)) return path;
        for (const CutPoint& cut : cuts)
            path.push_back(m_frame.PointToGlobal(cut.m_point));
        return path;
    }

private:
    /// On the edge between two vertices, or at one vertex named twice.
    struct CutPoint {
        sglVec3f m_point;
        std::uint32_t m_nFrom, m_nTo;
    };

    static float GetSpan(float from, float to) {
        // A range that ends below its start runs across the seam at half a turn: 170 to -170
        // degrees gives -340 + 360 = 20.
        return to - from + (to < from ? 2 * HALF_TURN : 0);
    }

    // One step is exact for a plane; a cone takes a few.
    template <class Offset>
    static sglVec3f FindZero(Offset offset, sglVec3f a, sglVec3f b) {
        sglVec3f between;
        for (int step = 0; step < 4; ++step) {
            // Offsets of -1 and 3 put the point at a quarter of the way. The ends need offsets of
            // opposite sign, which keeps the divisor from 0; replacing the end on the same side as
            // the new point preserves that.
            between = a + (b - a) * (offset(a) / (offset(a) - offset(b)));
            if (offset(between) == 0) break;
            ((offset(between) > 0) == (offset(a) > 0) ? a : b) = between;
        }
        return between;
    }

    const sglVec3f& At(std::uint32_t vertex) const { return m_mesh.m_vertices[vertex]; }

    template <class Visit>
    void ForEachEdge(Visit visit) const {
        m_mesh.m_table.ForEachEdge(
            [&](std::uint32_t from, const LitEdgeTable::Edge& edge) { visit(from, edge.m_nTo); });
    }

    bool IsConnectedPath(const std::vector<CutPoint>& cuts) const {
        // Two crossings follow each other if their edges share a vertex, as two sides of a
        // triangle do. Where one of them is a vertex, an edge of the mesh has to join it to an end
        // of the other. A single gap rejects the whole path, since the line would leap over a hole
        // or to another branch.
        const auto apart = [&](const CutPoint& p, const CutPoint& q) {
            const bool onEdges = p.m_nFrom != p.m_nTo && q.m_nFrom != q.m_nTo;
            for (const std::uint32_t a : {p.m_nFrom, p.m_nTo})
                for (const std::uint32_t b : {q.m_nFrom, q.m_nTo})
                    if (onEdges ? a == b : m_mesh.m_table.FindEdge(a, b) != nullptr) return false;
            return true;
        };
        return std::ranges::adjacent_find(cuts, apart) == cuts.end();
    }

    CLitMapSegment m_mesh;
    const CLitFrame& m_frame;
    // A vertex nearer to a cut than this lies on it.
    float m_fSnap;
};

float GetAngleAroundZ(const sglVec3f& point) { return std::atan2(point.y, point.x); }

std::vector<sglVec3f> DetectStraight(sglGeoSet& set, const LitCylinder& cylinder, float tolerance) {
    const FilletMesh mesh(set, cylinder.m_frame, tolerance);
    const std::optional<AngleRange> arc = mesh.GetCoverage(GetAngleAroundZ);
    if (!arc || arc->m_fSpan > WIDEST_FILLET) return {};
    // A gently curved wall is no rounded edge.
    if (arc->m_fSpan < HALF_TURN / 4 && arc->m_fSpan * cylinder.m_fRadius > cylinder.m_fLength)
        return {};
    // The plane through the axis and the middle of the arc. It also meets the far side of the
    // cylinder, but a face of 135 degrees reaches no further than 67.5 from its middle.
    const sglVec3f normal{-std::sin(arc->GetMiddle()), std::cos(arc->GetMiddle()), 0};
    return mesh.Cut([&](const sglVec3f& point) { return point.dot(normal); },
                    [](const sglVec3f& point) { return point.z; });
}

std::vector<sglVec3f> DetectRing(sglGeoSet& set, const LitTorus& torus, float tolerance) {
    const FilletMesh mesh(set, torus.m_frame, std::min(tolerance, torus.m_fRingRadius / 25));
    const auto outward = [&](const sglVec3f& point) {
        return std::hypot(point.x, point.y) - torus.m_fRingRadius;
    };
    const std::optional<AngleRange> tube = mesh.GetCoverage(
        [&](const sglVec3f& point) { return std::atan2(point.z, outward(point)); });
    const std::optional<AngleRange> ring = mesh.GetCoverage(GetAngleAroundZ);
    if (!tube || tube->m_fSpan > WIDEST_FILLET || !ring) return {};

    // The cone through the ring and the middle of the face.
    const float sine = std::sin(tube->GetMiddle()), cosine = std::cos(tube->GetMiddle());
    // Outward and z are coordinates across the tube. The expression is the distance from a line
    // through the tube's centre at the middle angle, and is 0 for every point in that direction.
    std::vector<sglVec3f> path =
        mesh.Cut([&](const sglVec3f& point) { return outward(point) * sine - point.z * cosine; },
                 [&](const sglVec3f& point) {
                     const float angle = GetAngleAroundZ(point);
                     // Keeps a ring that crosses the seam in order: if it starts at 170 degrees, a
                     // point at -170 counts as 190. The small slack stops a point at the very
                     // start from being sent to the end by rounding.
                     return angle < ring->m_fStart - 1e-4f ? angle + 2 * HALF_TURN : angle;
                 });
    // The cut holds each point once, so a full ring is closed by repeating the first.
    if (!path.empty() && ring->m_fSpan > 0.999f * 2 * HALF_TURN) path.push_back(path.front());
    return path;
}

} // namespace

sglRef<sglLineStripSet> CLitFiletDetector::FindFiletLine(sglGeoSet& set) {
    const std::size_t count = set.isValid() ? CountGeoSetVertices(&set) : 0;
    // Points and normals are read below with the same index, which takes a normal for each vertex.
    if (count < 3 || count > MOST_FILLET_VERTICES || set.getNormalBinding() != SGL_PER_VERTEX ||
        geoset::CountNormals(set) < count)
        return nullptr;
    LitRoundFace face;
    CLitBBox box;
    for (std::size_t i = 0; i < count; ++i) {
        face.m_points.push_back(set.getVertices().getPoint<float>(i));
        face.m_normals.push_back(set.getNormals().getNormal(i).normalized());
        box.ExtendBy(face.m_points.back());
    }
    const float tolerance = box.GetDiagonal() / 240;
    // Coordinates that are infinite or not numbers end here, before any fitting.
    if (!std::isfinite(tolerance)) return nullptr;

    LitPolylines line;
    // The torus is tried only if no cylinder fits. A cylinder that yields no path isn't given a
    // second chance as a torus.
    if (const auto cylinder = FitCylinder(face, tolerance))
        line.m_points = DetectStraight(set, *cylinder, tolerance);
    else if (const auto torus = FitTorus(face, tolerance))
        line.m_points = DetectRing(set, *torus, tolerance);
    if (line.m_points.empty()) return nullptr;
    line.m_lengths = {std::uint32_t(line.m_points.size())};
    const auto lines = MakeLineStripSet(line, {1, 0, 0.1f, 0.5f});
    CLitOutline::ApplyLook(*lines, 3);
    return lines;
}
