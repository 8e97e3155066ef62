/*
 * Computes normals for triangle meshes so that gentle bends look smooth and sharp edges stay
 * sharp, and separately snaps strip vertices together. Each CreaseNormals function writes a face's
 * normal to the output at its corners and records the face and those corners in a Sharing. Only
 * then does Smooth run, adding the normals of similar faces at the same row to what the output
 * already holds, and scaling to unit length. What counts as a row, and whether corners share an
 * output slot, differs between the functions and decides where edges can stay sharp.
 */
#include "engine/geometry/mesh/LitCreaseNormals.h"

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitWeldVertices.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace {

/// Cosine between the normals of two faces that are smoothed together.
constexpr float s_fCrease = 0.8f;
/// Each face at a vertex is compared with so many others: no real mesh has more of them, and one
/// that a damaged file makes up costs no hours.
constexpr std::size_t s_nMaxNeighbours = 256;

/// Which faces meet at a vertex, and the normal that each of them writes there.
class Sharing {
public:
    Sharing(std::size_t rows, std::size_t faces) : m_rows(rows) {
        m_normals.reserve(faces);
        m_corners.reserve(3 * faces);
    }

    /// Faces are added in their order.
    void AddFace(const sglVec3f& normal) { m_normals.push_back(normal); }
    /// The last face added has a corner at the vertex.
    void AddCorner(std::uint32_t row, std::uint32_t normal) {
        // Refers to the face by its place in m_normals, so AddFace has to come before the corners
        // of that face.
        m_corners.push_back({row, std::uint32_t(m_normals.size() - 1), normal});
    }

    void Smooth(sglVec3f* normals) const {
        std::vector<sglVec3f> directions(m_normals);
        for (sglVec3f& direction : directions)
            direction.normalize();

        // Corners by vertex, each list in the order of the faces.
        std::vector<std::uint32_t> ends(m_rows + 1);
        // Counting sort. Corner counts of 2, 0 and 3 first become the starts 0, 2 and 2; placing
        // the corners then moves each start on to the end of its row, 2, 2 and 5, which the loop
        // below relies on. Each row must be less than m_rows, or the counts are written out of
        // bounds.
        for (const Corner& corner : m_corners)
            ++ends[corner.row + 1];
        for (std::size_t row = 0; row < m_rows; ++row)
            ends[row + 1] += ends[row];
        std::vector<Corner> sorted(m_corners.size());
        for (const Corner& corner : m_corners)
            sorted[ends[corner.row]++] = corner;

        std::size_t first = 0;
        for (std::size_t row = 0; row < m_rows; first = ends[row++])
            for (std::size_t i = first; i < ends[row]; ++i) {
                const Corner& corner = sorted[i];
                const std::size_t last = std::min<std::size_t>(ends[row], i + 1 + s_nMaxNeighbours);
                // Each pair is visited once and serves both corners, so a corner gets up to 256
                // faces from before it and 256 from after it. The work therefore grows linearly
                // with the corners, even when all of them lie at one vertex.
                for (std::size_t j = i + 1; j < last; ++j) {
                    const Corner& other = sorted[j];
                    // Faces 30 degrees apart have a cosine of 0.87 and are joined; at 45 degrees
                    // it is 0.71 and the edge stays. The test goes by pairs: of faces at 0, 30 and
                    // 60 degrees, the middle one joins both others, which do not join each other.
                    if (directions[corner.face].dot(directions[other.face]) <= s_fCrease) continue;
                    // Adds the normal as recorded, not its unit direction, so its length acts as a
                    // weight.
                    normals[corner.normal] += m_normals[other.face];
                    normals[other.normal] += m_normals[corner.face];
                }
                normals[corner.normal].normalize();
            }
    }

private:
    struct Corner {
        std::uint32_t row;
        std::uint32_t face;
        std::uint32_t normal;
    };

    const std::size_t m_rows;
    std::vector<sglVec3f> m_normals;
    std::vector<Corner> m_corners;
};

sglVec3f FaceNormal(const sglVec3f& a, const sglVec3f& b, const sglVec3f& c) {
    // Its length is twice the triangle's area, which CreaseNormalsTriangles uses as a weight.
    const sglVec3f normal = (b - a).cross(c - a);
    // Positions far out give infinite products.
    return std::isfinite(normal.dot(normal)) ? normal : sglVec3f{};
}

/// Calls the function for each triangle of the strips: the place of its first index, and whether it
/// is the first of its strip and turned the other way.
template <class F>
void ForEachStripTriangle(const std::uint32_t* lengths, std::size_t strips, F function) {
    std::size_t start = 0;
    // Lengths of 5 and 4 give triangles at 0, 1, 2 and 5, 6, of which 1 and 6 are turned. Adding 2
    // to i, rather than subtracting it from the length, keeps strips shorter than two indices from
    // wrapping around.
    for (std::size_t strip = 0; strip < strips; start += lengths[strip++])
        for (std::size_t i = 0; i + 2 < lengths[strip]; ++i)
            function(start + i, i == 0, i % 2 == 1);
}

std::size_t CountStripTriangles(const std::uint32_t* lengths, std::size_t strips) {
    std::size_t count = 0;
    for (std::size_t strip = 0; strip < strips; ++strip)
        count += lengths[strip] > 2 ? lengths[strip] - 2 : 0;
    return count;
}

} // namespace

void CreaseNormalsIndexedTriangles(const sglVec3f* positions, const std::uint32_t* indices,
                                   std::size_t triangles, sglVec3f* normals) {
    // Without indices there is no largest one to read below.
    if (triangles == 0) return;
    const std::size_t corners = 3 * triangles;
    Sharing sharing(std::size_t(*std::max_element(indices, indices + corners)) + 1, triangles);
    for (std::size_t corner = 0; corner < corners; corner += 3) {
        const std::uint32_t* const triangle = indices + corner;
        const sglVec3f normal =
            FaceNormal(positions[triangle[0]], positions[triangle[1]], positions[triangle[2]])
                .normalized();
        sharing.AddFace(normal);
        for (std::size_t k = 0; k < 3; ++k) {
            normals[corner + k] = normal;
            // The row is the vertex but the slot is the corner's own, so faces across a sharp edge
            // can keep different normals at one vertex.
            sharing.AddCorner(triangle[k], std::uint32_t(corner + k));
        }
    }
    sharing.Smooth(normals);
}

void CreaseNormalsIndexedStrips(const sglVec3f* positions, const std::uint32_t* lengths,
                                const std::uint32_t* indices, std::size_t strips, std::size_t rows,
                                sglVec3f* normals) {
    // Places in strips of fewer than three indices belong to no triangle and keep this zero.
    std::fill_n(normals, rows, sglVec3f{});
    Sharing sharing(rows, CountStripTriangles(lengths, strips));
    ForEachStripTriangle(lengths, strips, [&](std::size_t at, bool isFirst, bool isTurned) {
        const sglVec3f &a = positions[indices[at]], &b = positions[indices[at + 1]],
                       &c = positions[indices[at + 2]];
        sglVec3f normal = FaceNormal(a, b, c).normalized();
        if (isTurned) normal = -normal;
        // The triangle before has just written its normal at the place before this one, so a
        // degenerate triangle takes over that normal. The first of a strip has none before it and
        // gets the x axis.
        if (normal == sglVec3f{} || a.equals(b, 0.001) || b.equals(c, 0.001) || a.equals(c, 0.001))
            // It only leads the strip on.
            normal = isFirst ? sglVec3f{1, 0, 0} : normals[at - 1];
        sharing.AddFace(normal);
        for (std::size_t k = at; k < at + 3; ++k) {
            normals[k] = normal;
            // The row is the place in the index list, not the vertex, so only neighbouring
            // triangles of one strip are smoothed together; strips that touch stay apart.
            sharing.AddCorner(std::uint32_t(k), std::uint32_t(k));
        }
    });
    sharing.Smooth(normals);
}

void CreaseNormalsMonoIndexedStrips(const sglVec3f* positions, const std::uint32_t* lengths,
                                    const std::uint32_t* indices, std::size_t strips,
                                    std::size_t vertices, sglVec3f* normals) {
    std::fill_n(normals, vertices, sglVec3f{});
    Sharing sharing(vertices, CountStripTriangles(lengths, strips));
    ForEachStripTriangle(lengths, strips, [&](std::size_t at, bool, bool isTurned) {
        const std::uint32_t* const triangle = indices + at;
        sglVec3f normal =
            FaceNormal(positions[triangle[0]], positions[triangle[1]], positions[triangle[2]])
                .normalized();
        // Without area it says nothing of the surface at its vertices, which others share.
        if (normal == sglVec3f{}) return;
        if (isTurned) normal = -normal;
        sharing.AddFace(normal);
        for (std::size_t k = 0; k < 3; ++k) {
            normals[triangle[k]] = normal;
            // Row and slot are both the vertex, so all faces there end up with one normal.
            sharing.AddCorner(triangle[k], triangle[k]);
        }
    });
    sharing.Smooth(normals);
}

void CreaseNormalsTriangles(const sglVec3f* positions, std::size_t vertices, sglVec3f* normals) {
    std::vector<std::int32_t> welded(vertices);
    WeldVertices(positions, vertices, welded.data(), 0.001);
    Sharing sharing(vertices, vertices / 3);
    for (std::size_t corner = 0; corner + 2 < vertices; corner += 3) {
        // Large faces weigh more.
        const sglVec3f normal =
            FaceNormal(positions[corner], positions[corner + 1], positions[corner + 2]);
        // Not scaled to unit length: a face of area 3 counts three times as much as one of area 1.
        // Smooth brings the written normals to unit length at the end.
        sharing.AddFace(normal);
        for (std::size_t k = corner; k < corner + 3; ++k) {
            normals[k] = normal;
            sharing.AddCorner(std::uint32_t(welded[k]), std::uint32_t(k));
        }
    }
    sharing.Smooth(normals);
}

void SnapStripSetVertices(sglGeode* geode, double percentage) {
    const double share = percentage / 100;
    // Written as a negation so that a percentage that is not a number is refused too.
    if (!geode || !(share > 0 && share <= 0.1)) return;

    struct Part {
        sglMonoIndexedTriangleStripSet* set;
        std::size_t count;
    };
    std::vector<Part> parts;
    std::size_t total = 0;
    bool withNormals = true;
    for (std::size_t i = 0; i < geode->getNumGeometries(); ++i) {
        auto* set = dynamic_cast<sglMonoIndexedTriangleStripSet*>(geode->getGeometry(i));
        if (!set || !set->getVertices().isUsable() || !set->getIndices().isUsable() ||
            !set->getStripLengths().isUsable())
            continue;
        // The highest index in use plus one, which also becomes the length of the new arrays.
        const std::size_t count = geoset::CountVertices(*set);
        parts.push_back({set, count});
        total += count;
        withNormals = withNormals && set->getNormals().isUsable() &&
                      set->getNormalBinding() == SGL_PER_VERTEX;
    }
    if (total == 0) return;

    std::vector<sglVec3f> positions, normals;
    positions.reserve(total);
    CLitBBox box;
    for (const Part& part : parts)
        for (std::size_t i = 0; i < part.count; ++i) {
            positions.push_back(part.set->getVertices().getPoint<float>(i));
            box.ExtendBy(positions.back());
            if (withNormals) normals.push_back(part.set->getNormals().getNormal(i));
        }

    std::vector<std::int32_t> representatives(total);
    // All sets are welded as one list, so vertices of different sets can snap together. At 1
    // percent, a box diagonal of 50 gives a distance of 0.5.
    WeldVertices(positions.data(), total, representatives.data(), share * box.GetDiagonal(),
                 {.normals = withNormals ? normals.data() : nullptr});

    std::size_t first = 0;
    for (const Part& part : parts) {
        // Arrays of their own: others may share the old ones.
        auto newPositions = std::make_unique_for_overwrite<sglVec3f[]>(part.count);
        auto newNormals = std::make_unique_for_overwrite<sglVec3f[]>(withNormals ? part.count : 0);
        for (std::size_t i = 0; i < part.count; ++i) {
            // Counts through the joined list, hence the offset by the sets before; the source may
            // lie in another set.
            const std::int32_t source = representatives[first + i];
            newPositions[i] = positions[source];
            if (withNormals) newNormals[i] = normals[source];
        }
        first += part.count;
        part.set->setVertices(sglMake<sglDeleteableDataPtr<sglVec3f>>(std::move(newPositions)));
        if (withNormals)
            part.set->setNormals(SGL_PER_VERTEX,
                                 sglMake<sglDeleteableDataPtr<sglVec3f>>(std::move(newNormals)));
    }
}
