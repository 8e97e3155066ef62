/*
 * Picks the mesh edges that form the outline seen from an eye point or along a parallel view.
 * Points and normals are first carried into the frame's space, where the eye is given too. An edge
 * then stays if it borders a single face or parts a face seen from the front from one seen from
 * behind. Kept edges still index the mesh's vertices, so the point list is only cut at its end.
 */
#include "engine/geometry/outline/LitSilhouette.h"

#include "engine/geometry/math/LitFrame.h"

namespace {

/// Cosine between a face's normal and the view up to which the face is seen edge-on.
constexpr double EDGE_ON_COSINE = 1e-4;
/// Cosine between the normals of two faces below which they lie back to back.
constexpr double BACK_TO_BACK_COSINE = -0.8;

/// Carries normals so that they stay upright on their faces under an uneven scale too.
class NormalCarrier {
public:
    explicit NormalCarrier(const sglMatrixf& matrix) {
        // Cross products of the columns carry normals as the inverse transpose does, up to a
        // factor, and need no division. A mirroring matrix flips all normals at once, which
        // changes none of the tests below.
        for (int i = 0; i < 3; ++i)
            m_axes[i] =
                sglVec3d(matrix.column((i + 1) % 3)).cross(sglVec3d(matrix.column((i + 2) % 3)));
    }
    sglVec3d operator()(const sglVec3f& normal) const {
        return (m_axes[0] * normal.x + m_axes[1] * normal.y + m_axes[2] * normal.z).normalized();
    }

private:
    sglVec3d m_axes[3];
};

bool DividesFrontFromBack(const sglVec3d& a, const sglVec3d& b, const sglVec3d& view) {
    const double first = a.dot(view), second = b.dot(view);
    return std::fabs(first) <= EDGE_ON_COSINE || std::fabs(second) <= EDGE_ON_COSINE ||
           (first > 0) != (second > 0);
}

bool IsSilhouetteEdge(std::span<const sglVec3d> normals, const sglVec3d& view) {
    if (normals.size() == 1) return true;
    for (std::size_t i = 1; i < normals.size(); ++i)
        for (std::size_t k = 0; k < i; ++k) {
            // Where more than two faces meet, opposite sheets would part front from back in nearly
            // every view, so such pairs don't count.
            if (normals.size() > 2 && normals[i].dot(normals[k]) < BACK_TO_BACK_COSINE) continue;
            if (DividesFrontFromBack(normals[i], normals[k], view)) return true;
        }
    return false;
}

} // namespace

CLitSilhouette::Edges
CLitSilhouette::ExtractFromDrawables(const std::vector<sglRef<sglDrawable>>& drawables,
                                     const sglVec3f& eye, bool parallel, const CLitFrame* frame) {
    return Extract(BuildSegmentMap(drawables, false), eye, parallel, frame);
}

CLitSilhouette::Edges CLitSilhouette::Extract(const CLitMapSegment& mesh, const sglVec3f& eye,
                                              bool parallel, const CLitFrame* frame) {
    Edges found{mesh.m_vertices, {}};
    if (frame)
        for (sglVec3f& point : found.m_points)
            point = frame->PointToGlobal(point);
    const NormalCarrier carry(frame ? frame->GetMatrix() : sglIdentity<float>);

    std::vector<sglVec3d> normals;
    std::size_t used = 0;
    mesh.m_table.ForEachEdge([&](std::uint32_t from, const LitEdgeTable::Edge& edge) {
        normals.clear();
        for (std::size_t face = 0; face < mesh.m_table.CountFaces(edge); ++face)
            normals.push_back(carry(mesh.m_table.GetNormal(edge, face)));
        // Either end of the edge would do, as both lie in the planes of its faces and so give the
        // same signs.
        const sglVec3d view(parallel ? eye : found.m_points[from] - eye);
        if (!IsSilhouetteEdge(normals, view.normalized())) return;
        found.m_edges.emplace_back(from, edge.m_nTo);
        // Looks at the far end only, so it relies on from being the smaller index. Edges 0-3 and
        // 2-5 keep six points.
        used = std::max(used, std::size_t(edge.m_nTo) + 1);
    });
    found.m_points.resize(used);
    return found;
}
