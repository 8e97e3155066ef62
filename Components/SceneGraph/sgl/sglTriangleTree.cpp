/*
 * Sorts the triangles of a geometry set into a binary tree of boxes and finds the nearest hit of a
 * ray in it. The constructor collects vertex numbers and boxes, build halves the range of
 * triangles recursively, and probe walks the nodes with a stack of its own. Only vertex numbers
 * are kept, so the vertices handed to probe must be those the boxes were made from.
 */
#include "sgl/sglTriangleTree.h"

#include "sgl/sglGeoSet.h"
#include "sgl/sglTriangleWalk.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

constexpr std::uint32_t LEAF_TRIANGLES = 4;

/// Where the ray enters the box, or a value beyond its end when it misses.
template <typename T>
T enterBox(const sglVec3f& min, const sglVec3f& max, const sglRaySegment<T>& ray) {
    const T miss = std::numeric_limits<T>::infinity();
    // Starting at 0 ignores what lies behind the origin; a ray that starts inside the box enters
    // at 0.
    T enter = 0, leave = ray.length;
    for (int i = 0; i < 3; ++i) {
        // A ray parallel to these two sides is between them along its whole length or nowhere.
        // Dividing would give 0 / 0 for an origin exactly on a side.
        if (ray.direction[i] == 0) {
            if (ray.origin[i] < min[i] || ray.origin[i] > max[i]) return miss;
            continue;
        }
        T near = (min[i] - ray.origin[i]) / ray.direction[i];
        T far = (max[i] - ray.origin[i]) / ray.direction[i];
        // A negative direction meets the far side first: from origin 10 along -1, the sides 2 and
        // 4 give 8 and 6, which become 6 and 8.
        if (near > far) std::swap(near, far);
        enter = std::max(enter, near);
        leave = std::min(leave, far);
    }
    return enter <= leave ? enter : miss;
}

/// A little larger than the points inside, so that rounding loses no triangle on a side of the box.
void widen(sglBoxBound& box) {
    constexpr float ROUNDING = 1e-6f;
    for (int i = 0; i < 3; ++i) {
        // The margin grows with the coordinates, as float rounding does: at 1000 it is about
        // 0.001.
        const float margin = ROUNDING * std::max(std::abs(box.min[i]), std::abs(box.max[i]));
        box.min[i] -= margin;
        box.max[i] += margin;
    }
}

} // namespace

sglTriangleTree::sglTriangleTree(const sglGeoSet& set) : m_geometryStamp(set.getGeometryStamp()) {
    const sglGeoTopology topology = set.getTopology();
    const sglIndexPtr* const indices = topology.vertexIndices;
    std::vector<Triangle> triangles;
    std::vector<sglBoxBound> boxes;
    sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), topology.lengths,
                      [&](std::size_t a, std::size_t b, std::size_t c) {
                          Triangle triangle{};
                          sglBoxBound box;
                          const std::size_t corners[] = {a, b, c};
                          for (int i = 0; i < 3; ++i) {
                              // Without an index list the corners are themselves the vertex
                              // numbers.
                              triangle[i] = indices ? (*indices)[corners[i]] : corners[i];
                              box.expandByPoint(set.getVertices().getPoint<float>(triangle[i]));
                          }
                          widen(box);
                          triangles.push_back(triangle);
                          boxes.push_back(box);
                      });

    // build rearranges only these numbers; triangles and boxes stay where they are, so an entry of
    // order is valid for both.
    std::vector<std::uint32_t> order(triangles.size());
    std::iota(order.begin(), order.end(), 0);
    // A split happens from five triangles on and leaves at least two on each side, so the nodes
    // never outnumber the triangles unless there are none.
    m_nodes.reserve(triangles.size());
    m_nodes.emplace_back();
    build(0, 0, order.size(), boxes, order);

    // Stored in the final order, the triangles of each leaf lie side by side and a start and a
    // count describe them.
    m_triangles.reserve(triangles.size());
    for (const std::uint32_t i : order)
        m_triangles.push_back(triangles[i]);
}

void sglTriangleTree::build(std::size_t node, std::uint32_t first, std::uint32_t end,
                            const std::vector<sglBoxBound>& boxes,
                            std::vector<std::uint32_t>& order) {
    sglBoxBound bound, centers;
    // Twice the real centre, which changes nothing when centres are only compared with each other.
    const auto center = [&](std::uint32_t i) { return boxes[i].min + boxes[i].max; };
    for (std::uint32_t i = first; i < end; ++i) {
        bound.expandByBox(boxes[order[i]]);
        centers.expandByPoint(center(order[i]));
    }
    // Entered as a leaf at first; a split below overwrites first and numTriangles but keeps the
    // box.
    m_nodes[node] = {bound.min, first, bound.max, end - first};
    if (end - first <= LEAF_TRIANGLES) return;

    const sglVec3f extent = centers.max - centers.min;
    const int axis = extent.x >= extent.y && extent.x >= extent.z ? 0
                     : extent.y >= extent.z                       ? 1
                                                                  : 2;
    // Halving by count leaves neither side empty even when all centres coincide, so the recursion
    // ends. Nine triangles split into 4 and 5, and the 5 into 2 and 3.
    const std::uint32_t middle = first + (end - first) / 2;
    // A full sort is not needed, only that no centre before middle exceeds one after it on this
    // axis.
    std::nth_element(
        order.begin() + first, order.begin() + middle, order.begin() + end,
        [&](std::uint32_t a, std::uint32_t b) { return center(a)[axis] < center(b)[axis]; });

    const std::size_t children = m_nodes.size();
    // This may move the nodes in memory, which is why build is given an index and not a reference.
    // The two children are neighbours, so the parent stores only the first.
    m_nodes.resize(children + 2);
    m_nodes[node].first = std::uint32_t(children);
    m_nodes[node].numTriangles = 0;
    build(children, first, middle, boxes, order);
    build(children + 1, middle, end, boxes, order);
}

template <typename T>
int sglTriangleTree::probe(sglProbeTemplate<T>& probe, const sglVertexPtr& vertices) const {
    // The root of an empty tree has no triangles and would pass for an inner node with children.
    if (m_triangles.empty()) return 0;

    // Half the triangles go with each step down, so that this is deep enough for any number.
    std::array<std::pair<std::uint32_t, T>, 64> waiting;
    std::size_t numWaiting = 0;
    waiting[numWaiting++] = {0, enterBox(m_nodes[0].min, m_nodes[0].max, probe.segment)};

    int hit = 0;
    while (numWaiting) {
        const auto [index, enter] = waiting[--numWaiting];
        // Checked again on removal because a hit found since may have shortened the segment. Boxes
        // that were missed carry infinity and drop out here too.
        if (!(enter <= probe.segment.length)) continue;

        const Node& node = m_nodes[index];
        for (std::uint32_t i = 0; i < node.numTriangles; ++i) {
            const Triangle& triangle = m_triangles[node.first + i];
            probe.intersectTriangle(probe.segment, vertices.getPoint<T>(triangle[0]),
                                    vertices.getPoint<T>(triangle[1]),
                                    vertices.getPoint<T>(triangle[2]), hit);
        }
        if (node.numTriangles) continue;

        // The nearer child is looked at first: what it shows often hides the other.
        std::pair<std::uint32_t, T> children[2];
        for (std::uint32_t i = 0; i < 2; ++i) {
            const Node& child = m_nodes[node.first + i];
            children[i] = {node.first + i, enterBox(child.min, child.max, probe.segment)};
        }
        // The last one pushed is taken first, so the farther child has to go in first.
        if (children[0].second < children[1].second) std::swap(children[0], children[1]);
        for (const auto& child : children)
            waiting[numWaiting++] = child;
    }
    return hit;
}

// The template's body is visible only here, so both number types are instantiated for callers
// elsewhere.
template int sglTriangleTree::probe(sglProbeTemplate<float>&, const sglVertexPtr&) const;
template int sglTriangleTree::probe(sglProbeTemplate<double>&, const sglVertexPtr&) const;
