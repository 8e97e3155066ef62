/*
 * Splits line segments into visible and hidden pieces by testing them against triangles in camera
 * space. A tree of occluder boxes leads to the occluders that a segment may meet, and each of
 * these has a tree of its own triangles, which Reader fills when it is first needed. Probe carries
 * one segment through both trees and keeps the stretches, as fractions from 0 to 1, that are still
 * open; the walk ends early once none is left. Probe counts on Reader's triangles being
 * counter-clockwise in the picture, and on z growing towards the eye.
 */
#include "engine/vectorize/hiddenlines/LitHlrOccluders.h"

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "sgl/geosets/sglTriangleWalk.h"

namespace {

/// Twice the area of the triangle in x and y; positive when it is counter-clockwise.
double GetFlatArea(const sglVec3d& a, const sglVec3d& b, const sglVec3d& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

double GetFlatDistance(const sglVec3d& a, const sglVec3d& b) {
    return sglVec2d{b.x - a.x, b.y - a.y}.length();
}

double GetLargestExtent(const HlrTriangle& t) {
    double largest = 0;
    for (int i = 0; i < 3; ++i) {
        const sglVec3d side = t[(i + 1) % 3] - t[i];
        largest = std::max({largest, std::abs(side.x), std::abs(side.y), std::abs(side.z)});
    }
    return largest;
}

/// Moves each corner outwards along both of its sides.
void EnlargeTriangle(HlrTriangle& t, double distance, bool flat) {
    // At a right angle, a distance of 2 moves both sides out by 2; at sharp corners the move nears
    // twice the distance, which is why GetMargin doubles it.
    HlrTriangle sides;
    for (int i = 0; i < 3; ++i) {
        sides[i] = t[(i + 1) % 3] - t[i];
        if (flat) sides[i].z = 0;
        sides[i].normalize();
    }
    for (int i = 0; i < 3; ++i)
        t[i] += (sides[(i + 2) % 3] - sides[i]) * distance;
}

bool IsInLayers(const HlrTest& test, std::int32_t layer) {
    // For layer 2, EARLIER_LAYERS takes 0 and 1, and the remaining choice takes 2 and above.
    return test.m_layers == HlrTest::ALL_LAYERS ||
           (test.m_layers == HlrTest::EARLIER_LAYERS) == (layer < test.m_nLayer);
}

} // namespace

/// Takes an occluder's triangles into camera space, cuts them and turns them to the eye.
class HlrOccluders::Reader {
public:
    Reader(const HlrOccluders& owner, const HlrOccluder& occluder, Triangles& triangles)
        : m_owner(owner),
          m_occluder(occluder),
          m_triangles(triangles),
          m_regions(occluder.m_uncut.begin(), occluder.m_uncut.end()) {
        const HlrRegion& front = owner.m_view.GetFrontRegion();
        // An empty list means uncut, yet the front region must still apply: one region without
        // sides stands for all of space.
        if (m_regions.empty()) m_regions.emplace_back();
        for (HlrRegion& region : m_regions)
            region.insert(region.end(), front.begin(), front.end());
    }

    void Read() {
        for (const auto& drawable : m_occluder.m_drawables)
            if (const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get()))
                ReadSet(*set);
        // Bands are in camera space already and hide from both sides.
        for (const HlrTriangle& band : m_occluder.m_bands) {
            const std::uint32_t first = AppendPoints(band);
            AddCut({first, first + 1, first + 2}, false);
        }
        m_triangles.m_tree = HlrBoxTree(std::move(m_items));
    }

private:
    using Corners = std::array<std::uint32_t, 3>;

    std::uint32_t AppendPoints(std::span<const sglVec3d> points) {
        const auto first = std::uint32_t(m_triangles.m_points.size());
        m_triangles.m_points.insert(m_triangles.m_points.end(), points.begin(), points.end());
        return first;
    }

    void ReadSet(const sglGeoSet& set) {
        const sglGeoTopology topology = set.getTopology();
        const sglIndexPtr* const indices = topology.vertexIndices;
        if (!set.isValid() || (indices && !indices->isUsable()) ||
            (topology.lengths && !topology.lengths->isUsable()))
            return;
        const sglMatrixd& matrix = m_occluder.m_toCamera;
        const std::size_t first = m_triangles.m_points.size(), count = geoset::CountVertices(set);
        for (std::size_t i = 0; i < count; ++i)
            m_triangles.m_points.push_back(
                TransformPoint4x4d(matrix, set.getVertices().getPoint<float>(i)));

        // A negative determinant means that the matrix mirrors, which turns the triangles round;
        // swapping two corners undoes that, or back culling would drop the front faces.
        const bool mirrored = matrix.column(0).cross(matrix.column(1)).dot(matrix.column(2)) < 0;
        const auto at = [&](std::size_t corner) {
            return std::uint32_t(first + (indices ? (*indices)[corner] : corner));
        };
        sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), topology.lengths,
                          [&](std::size_t a, std::size_t b, std::size_t c) {
                              if (mirrored) std::swap(b, c);
                              AddCut({at(a), at(b), at(c)}, m_owner.m_bBackCulling);
                          });
    }

    void AddCut(const Corners& corners, bool oneSided) {
        const std::vector<sglVec3d>& points = m_triangles.m_points;
        // A copy, because AppendPoints may move the points.
        const HlrTriangle triangle{points[corners[0]], points[corners[1]], points[corners[2]]};
        for (const HlrRegion& region : m_regions) {
            // A triangle wholly inside one region keeps its shared corners, and the other regions
            // can be skipped because they don't overlap this one.
            if (std::ranges::all_of(region, [&](const HlrHalfSpace& side) {
                    return side.GetHeight(triangle[0]) >= 0 && side.GetHeight(triangle[1]) >= 0 &&
                           side.GetHeight(triangle[2]) >= 0;
                }))
                return Add(corners, oneSided);
            std::vector<sglVec3d> polygon(triangle.begin(), triangle.end());
            ClipPolygon(polygon, region);
            const std::uint32_t first = AppendPoints(polygon);
            // Splits the convex polygon into a fan: 5 corners give 3 triangles around the first,
            // and fewer than 3 give none.
            for (std::uint32_t i = 2; i < polygon.size(); ++i)
                Add({first, first + i - 1, first + i}, oneSided);
        }
    }

    void Add(Corners corners, bool oneSided) {
        HlrTriangle flat;
        HlrBox box;
        for (int i = 0; i < 3; ++i) {
            flat[i] = m_owner.m_view.Project(m_triangles.m_points[corners[i]]);
            box.Add(sglVec3f(flat[i]));
        }
        // Seen edge-on, a triangle hides nothing. The test also fails for NaN.
        const double area = GetFlatArea(flat[0], flat[1], flat[2]);
        // Twice the area over the length is about the triangle's height. With a tolerance of 1, a
        // triangle 50 long needs a value above 5, so a height above 0.1. The cap on the length
        // keeps triangles that reach far beyond the window from being dropped too soon.
        const double size = GetFlatDistance(sglVec3d(box.m_low), sglVec3d(box.m_high));
        const double thinnest = 0.1 * m_owner.m_view.GetTolerance();
        if (!(std::abs(area) > thinnest * std::min(size, m_owner.m_view.GetWindowDiagonal())))
            return;
        // Grown before the window test, since tolerance and gap let a triangle act beyond its
        // outline.
        box.Grow(m_owner.GetMargin(m_occluder));
        if ((area < 0 && oneSided) || !box.Overlaps(m_owner.m_window)) return;
        // From here on the triangle is counter-clockwise in the picture, so its normal points to
        // the eye and its inside is where all three flat areas are positive.
        if (area < 0) std::swap(corners[1], corners[2]);
        // The index is that of the corners pushed next.
        m_items.push_back({box, std::uint32_t(m_triangles.m_corners.size())});
        m_triangles.m_corners.push_back(corners);
    }

    const HlrOccluders& m_owner;
    const HlrOccluder& m_occluder;
    Triangles& m_triangles;
    std::vector<HlrRegion> m_regions;
    std::vector<HlrBoxTree::Item> m_items;
};

/// One segment under test, with the stretches of it that nothing has hidden yet.
class HlrOccluders::Probe {
public:
    explicit Probe(const HlrView& view) : m_view(view) {}

    void Start(const HlrSegment& segment) {
        m_segment = segment;
        m_flat = {m_view.Project(segment[0]), m_view.Project(segment[1])};
        m_across = {m_flat[0].y - m_flat[1].y, m_flat[1].x - m_flat[0].x};
        m_open.assign(1, {});
        UpdateBox();
    }

    /// Whether the box overlaps what is open, and with `byDepth` reaches in front of it.
    bool Meets(const HlrBox& box, bool byDepth) const {
        if (!box.Overlaps(m_box) || (byDepth && box.m_high.z < m_box.m_low.z)) return false;
        // Tests whether the segment's line passes through the box, with both sides of the
        // comparison doubled. For a segment from (0, 0) to (10, 10), a box from (6, 0) to (8, 2)
        // overlaps the bounding box, but 120 exceeds 40: the line misses it.
        const double left = box.m_low.x - m_flat[0].x, right = box.m_high.x - m_flat[0].x;
        const double bottom = box.m_low.y - m_flat[0].y, top = box.m_high.y - m_flat[0].y;
        return std::abs(m_across.x * (left + right) + m_across.y * (bottom + top)) <=
               std::abs(m_across.x) * (right - left) + std::abs(m_across.y) * (top - bottom);
    }

    /// Takes away what the triangle hides or, with `covers`, lies over or under. False when nothing
    /// is left.
    bool Hide(const HlrTriangle& triangle, double threshold, bool covers, double expansion) {
        // Starts as the whole segment, and both tests narrow it: first to what lies behind the
        // plane, then to what lies within the outline.
        HlrInterval hidden;
        if (FindBehind(triangle, threshold, covers, hidden) &&
            KeepInside(triangle, expansion, hidden))
            Subtract(hidden);
        return !m_open.empty();
    }

    void Finish(HlrSegments& visible, HlrSegments& hidden) const {
        // What lies between the open stretches is hidden: open 0 to 0.2 and 0.6 to 1 give one
        // hidden piece from 0.2 to 0.6. Without open stretches the whole segment is hidden.
        double done = 0;
        const auto hideUpTo = [&](double end) {
            if (end > done) hidden.push_back(HlrInterval{done, end}.Of(m_segment));
        };
        for (const HlrInterval& open : m_open) {
            hideUpTo(open.m_dFrom);
            visible.push_back(open.Of(m_segment));
            done = open.m_dTo;
        }
        hideUpTo(1);
    }

private:
    bool FindBehind(const HlrTriangle& t, double threshold, bool covers,
                    HlrInterval& behind) const {
        const sglVec3d normal = (t[1] - t[0]).cross(t[2] - t[0]);
        // Heights over the plane, multiplied by the normal's length, as is the slack below.
        const double from = normal.dot(m_segment[0] - t[0]), to = normal.dot(m_segment[1] - t[0]);
        if (!covers && from >= 0 && to >= 0) return false;
        // Small triangles get a smaller slack: with an extent of 4 and a threshold of 1 it is 0.4.
        const double slack = std::min(threshold, 0.1 * GetLargestExtent(t)) * normal.length();
        // Depth doesn't count here, but a line that lies in the triangle's own plane isn't covered
        // by it.
        if (covers) return std::abs(from) >= slack || std::abs(to) >= slack;
        // At least one end must be clearly behind; then the part behind the plane is kept, so
        // heights of 2 and -6 leave 0.25 to 1.
        return (from <= -slack || to <= -slack) && behind.Keep(-from, -to);
    }

    bool KeepInside(const HlrTriangle& triangle, double expansion, HlrInterval& inside) const {
        HlrTriangle flat{m_view.Project(triangle[0]), m_view.Project(triangle[1]),
                         m_view.Project(triangle[2])};
        if (expansion > 0) EnlargeTriangle(flat, expansion, m_view.IsPerspective());
        for (int i = 0; i < 3; ++i) {
            const sglVec3d &a = flat[i], &b = flat[(i + 1) % 3];
            // Negative outside this side. With areas of -1 and 1 and weights of 1 and 3, the
            // products -1 and 3 put the crossing at 0.25 in space, though it is halfway in the
            // picture.
            const double from = GetFlatArea(a, b, m_flat[0]), to = GetFlatArea(a, b, m_flat[1]);
            if (from >= 0 && to >= 0) continue;
            // A segment on the line of a side is inside.
            const double slack = m_view.GetTolerance() * GetFlatDistance(a, b);
            if (std::abs(from) <= slack && std::abs(to) <= slack) continue;
            // The weights make the function linear along the segment in space.
            if (!inside.Keep(from * m_view.GetWeight(m_segment[0]),
                             to * m_view.GetWeight(m_segment[1])))
                return false;
        }
        return true;
    }

    /// Rounding leaves such stretches between neighbouring triangles and at shared corners.
    bool IsNegligible(const HlrInterval& stretch) const {
        if (stretch.m_dTo <= stretch.m_dFrom) return true;
        // More than half of the segment always counts, or a segment shorter than the tolerance
        // could never be hidden.
        if (stretch.m_dTo - stretch.m_dFrom > 0.5) return false;
        const auto [a, b] = stretch.Of(m_segment);
        return GetFlatDistance(m_view.Project(a), m_view.Project(b)) < m_view.GetTolerance();
    }

    void Subtract(const HlrInterval& hidden) {
        if (IsNegligible(hidden)) return;
        m_rest.clear();
        for (const HlrInterval& open : m_open) {
            if (open.m_dTo <= hidden.m_dFrom || hidden.m_dTo <= open.m_dFrom) {
                m_rest.push_back(open);
                continue;
            }
            // Either remainder may come out reversed and is then dropped. Hiding 0.2 to 0.6 leaves
            // 0 to 0.2 and 0.6 to 1 of a whole segment, but nothing of a stretch from 0.3 to 0.5.
            for (const HlrInterval rest :
                 {HlrInterval{open.m_dFrom, hidden.m_dFrom}, HlrInterval{hidden.m_dTo, open.m_dTo}})
                if (!IsNegligible(rest)) m_rest.push_back(rest);
        }
        m_open.swap(m_rest);
        // The box shrinks during the walk, so that later tests can pass over more of the tree.
        // UpdateBox needs at least one stretch.
        if (!m_open.empty()) UpdateBox();
    }

    void UpdateBox() {
        m_box = {};
        const HlrInterval span{m_open.front().m_dFrom, m_open.back().m_dTo};
        for (const sglVec3d& end : span.Of(m_segment))
            m_box.Add(sglVec3f(m_view.Project(end)));
    }

    const HlrView& m_view;
    HlrSegment m_segment;
    /// On the picture plane, and at a right angle to it there.
    HlrSegment m_flat;
    sglVec2d m_across;
    /// Ascending and apart; the box is around them all.
    std::vector<HlrInterval> m_open, m_rest;
    HlrBox m_box;
};

// The expansion is a fraction of the window's diagonal; a negative one counts as 0.
HlrOccluders::HlrOccluders(const HlrView& view, std::vector<HlrOccluder> occluders,
                           double expansion, bool backCulling)
    : m_view(view),
      m_occluders(std::move(occluders)),
      m_dExpansion(std::max(expansion, 0.0) * view.GetWindowDiagonal()),
      m_bBackCulling(backCulling),
      m_triangles(m_occluders.size()) {
    for (const QPointF& corner :
         {view.GetViewWindow().topLeft(), view.GetViewWindow().bottomRight()})
        m_window.Add({float(corner.x()), float(corner.y()), 0});
    std::vector<HlrBoxTree::Item> items;
    for (std::uint32_t i = 0; i < m_occluders.size(); ++i)
        if (const HlrBox box = GetBox(m_occluders[i]); box.Overlaps(m_window))
            items.push_back({box, i});
    m_tree = HlrBoxTree(std::move(items));
}

float HlrOccluders::GetMargin(const HlrOccluder& occluder) const {
    return float(2 * m_view.GetTolerance() + (occluder.m_bCastsGap ? 2 * m_dExpansion : 0));
}

HlrBox HlrOccluders::GetBox(const HlrOccluder& occluder) const {
    CLitBBox bound;
    for (const auto& drawable : occluder.m_drawables)
        bound.Merge(drawable->getBound());
    std::vector<sglVec3f> corners;
    if (!bound.isEmpty()) bound.GetCorners(corners);

    HlrBox box;
    bool reachesEye = false;
    const auto add = [&](const sglVec3d& point) {
        if (m_view.GetWeight(point) > 0)
            box.Add(sglVec3f(m_view.Project(point)));
        else
            reachesEye = true;
    };
    for (const sglVec3f& corner : corners)
        add(TransformPoint4x4d(occluder.m_toCamera, corner));
    for (const HlrTriangle& band : occluder.m_bands)
        std::ranges::for_each(band, add);
    // With no point in front of the eye the box stays empty and overlaps nothing. This must be
    // tested before the window is added.
    if (box.m_low.x > box.m_high.x) return {};
    // What reaches the eye may cover any part of the picture, so the box takes in the whole
    // window.
    if (reachesEye) {
        box.Add(m_window.m_low);
        box.Add(m_window.m_high);
    }
    box.Grow(GetMargin(occluder));
    return box;
}

const HlrOccluders::Triangles& HlrOccluders::GetTriangles(std::size_t occluder) const {
    Triangles& triangles = m_triangles[occluder];
    // Several threads may ask at once: one reads while the others wait, and later calls find the
    // triangles ready.
    std::call_once(triangles.m_read,
                   [&] { Reader(*this, m_occluders[occluder], triangles).Read(); });
    return triangles;
}

bool HlrOccluders::Hide(Probe& probe, const HlrTest& test, std::size_t index) const {
    const HlrOccluder& occluder = m_occluders[index];
    const bool own = occluder.m_pOwner == test.m_pOwner;
    // True means that the walk goes on to the next occluder.
    if ((own && test.m_bSkipsOwn) || !IsInLayers(test, occluder.m_nLayer)) return true;
    const bool covers = test.m_coverage == HlrTest::ALL_COVERAGE ||
                        (own && test.m_coverage == HlrTest::OWN_COVERAGE);
    // An object casts no gap on its own lines.
    const double expansion = !own && occluder.m_bCastsGap ? m_dExpansion : 0;
    const Triangles& triangles = GetTriangles(index);
    const std::vector<sglVec3d>& points = triangles.m_points;
    // Where covering counts, triangles behind the line matter too, so depth must not rule out
    // boxes.
    return triangles.m_tree.Walk([&](const HlrBox& box) { return probe.Meets(box, !covers); },
                                 [&](std::uint32_t triangle) {
                                     const auto [a, b, c] = triangles.m_corners[triangle];
                                     return probe.Hide({points[a], points[b], points[c]},
                                                       test.m_dThreshold, covers, expansion);
                                 });
}

void HlrOccluders::Split(std::span<const HlrSegment> segments, const HlrTest& test,
                         HlrSegments& visible, HlrSegments& hidden) const {
    // An object's own box always reaches in front of its lines.
    const bool byDepth = test.m_coverage != HlrTest::ALL_COVERAGE;
    Probe probe(m_view);
    for (const HlrSegment& segment : segments) {
        probe.Start(segment);
        // An early stop only means that nothing is open, so the result isn't needed: Finish sorts
        // the pieces either way.
        m_tree.Walk([&](const HlrBox& box) { return probe.Meets(box, byDepth); },
                    [&](std::uint32_t occluder) { return Hide(probe, test, occluder); });
        probe.Finish(visible, hidden);
    }
}
