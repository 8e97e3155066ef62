/*
 * Holds a chain of cubic Bézier pieces in one list of control points, edits it, samples it and
 * wraps it in a tube. Piece k uses the points 3k to 3k + 3, so neighbouring pieces share an end.
 * SetTessellation undoes Tessellate and depends on the same SAMPLES. BuildTube puts a ring of
 * vertices around each sample and joins neighbouring rings by triangle strips.
 */
#include "engine/geometry/math/LitBezier.h"

#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Both ends of a piece count, so n pieces make 31 n + 1 points.
constexpr int SAMPLES = 32;

sglVec3f Direction(sglVec3f vector) {
    vector.normalize();
    return vector;
}

// The handle on the other side of the point, in line with this one.
sglVec3f Opposite(const sglVec3f& point, const sglVec3f& handle, const sglVec3f& former) {
    // Only the length of the former handle survives: around (0, 0, 0), the handle (-1, 0, 0) turns
    // (0, 2, 0) to (2, 0, 0).
    return point + Direction(point - handle) * (former - point).length();
}

// Of length 1; where points lie together, that of the line before them.
std::vector<sglVec3f> GetTangents(const std::vector<sglVec3f>& line) {
    std::vector<sglVec3f> tangents(line.size());
    const sglVec3f* last = nullptr;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const std::size_t before = i ? i - 1 : 0;
        const std::size_t after = std::min(i + 1, line.size() - 1);
        const sglVec3f chord = line[after] - line[before];
        // `last` points into tangents, which got its full size above, so the address holds. Where
        // the line starts with repeated points there is no tangent to reuse yet, and z stands in.
        tangents[i] = chord.length() > 0 ? Direction(chord) : last ? *last : sglVec3f{0, 0, 1};
        last = &tangents[i];
    }
    return tangents;
}

// The corner of the ring that lies nearest to the line, so that tubes aren't twisted.
std::size_t FindNearest(const sglVec3f* ring, std::size_t count, const sglVec3f& origin,
                        const sglVec3f& direction) {
    const auto distance = [&](const sglVec3f& corner) {
        const sglVec3f offset = corner - origin;
        return (offset - direction * offset.dot(direction)).length();
    };
    return std::size_t(std::min_element(ring, ring + count,
                                        [&](const sglVec3f& a, const sglVec3f& b) {
                                            return distance(a) < distance(b);
                                        }) -
                       ring);
}

} // namespace

bool CLitBezier::SetControlPoints(std::vector<sglVec3f> points) {
    // The size is compared first, because the unsigned difference would wrap below 4.
    if (points.size() < 4 || (points.size() - 4) % 3) return false;
    m_points = std::move(points);
    return true;
}

bool CLitBezier::SetTessellation(const std::vector<sglVec3f>& points) {
    constexpr std::size_t STEPS = SAMPLES - 1;
    if (points.size() < SAMPLES || (points.size() - 1) % STEPS) return false;
    m_points = {points.front()};
    for (std::size_t start = 0; start + 1 < points.size(); start += STEPS) {
        const sglVec3d from(points[start]), to(points[start + STEPS]);
        // What the two handles add to a sample; p and q are their weights there.
        const auto sample = [&](std::size_t i, double& p, double& q) {
            const double t = double(i) / STEPS, s = 1 - t;
            p = 3 * s * s * t;
            q = 3 * s * t * t;
            return sglVec3d(points[start + i]) - from * (s * s * s) - to * (t * t * t);
        };
        double p1, q1, p2, q2;
        // Samples 10 and 21 of 31 give two linear equations for the two handles.
        const sglVec3d first = sample(STEPS / 3, p1, q1),
                       second = sample(STEPS - STEPS / 3, p2, q2);
        // Cramer's rule. The weights are about 0.444 and 0.211 at sample 10 and swapped at 21, so
        // the determinant is about 0.15 for every piece and the division holds.
        const double determinant = p1 * q2 - p2 * q1;
        m_points.push_back(sglVec3f((first * q2 - second * q1) / determinant));
        m_points.push_back(sglVec3f((second * p1 - first * p2) / determinant));
        m_points.push_back(points[start + STEPS]);
    }
    return true;
}

bool CLitBezier::SetControlPoint(std::size_t index, const sglVec3f& point) {
    if (index >= m_points.size()) return false;
    m_points[index] = point;
    return true;
}

bool CLitBezier::MoveControlPoint(std::size_t index, const sglVec3f& point) {
    if (index >= m_points.size()) return false;
    // Points on the curve have indexes divisible by 3 and take their handles along. Handle 2
    // belongs to point 3 and turns handle 4, and the other way round. Handle 1 and the last handle
    // have no partner.
    if (index % 3 == 0) {
        const sglVec3f offset = point - m_points[index];
        if (index) m_points[index - 1] += offset;
        if (index + 1 < m_points.size()) m_points[index + 1] += offset;
    } else if (index % 3 == 2) {
        if (index + 2 < m_points.size())
            m_points[index + 2] = Opposite(m_points[index + 1], point, m_points[index + 2]);
    } else if (index >= 4) {
        m_points[index - 2] = Opposite(m_points[index - 1], point, m_points[index - 2]);
    }
    // Written last, since the offset above needs the old place.
    m_points[index] = point;
    return true;
}

sglVec3f CLitBezier::GetPoint(std::size_t piece, float t) const {
    if (3 * piece + 3 >= m_points.size()) return {};
    const sglVec3f* const p = &m_points[3 * piece];
    const float s = 1 - t;
    return p[0] * (s * s * s) + p[1] * (3 * s * s * t) + p[2] * (3 * s * t * t) +
           p[3] * (t * t * t);
}

void CLitBezier::Tessellate(std::vector<sglVec3f>& points) const {
    // Pieces after the first start at sample 1, because their sample 0 is the end of the piece
    // before and would double a point.
    for (std::size_t piece = 0; 3 * piece + 3 < m_points.size(); ++piece)
        for (int i = piece ? 1 : 0; i < SAMPLES; ++i)
            points.push_back(GetPoint(piece, float(i) / (SAMPLES - 1)));
}

sglRef<sglMonoIndexedTriangleStripSet> CLitBezier::BuildTube(float radius, unsigned sides) const {
    std::vector<sglVec3f> line;
    Tessellate(line);
    if (line.empty() || sides < 3) return {};

    const std::size_t sections = line.size() - 1;
    const std::vector<sglVec3f> tangents = GetTangents(line);
    auto vertices = std::make_unique<sglVec3f[]>(line.size() * sides);
    auto normals = std::make_unique<sglVec3f[]>(line.size() * sides);
    for (std::size_t i = 0; i < line.size(); ++i) {
        const sglVec3f& tangent = tangents[i];
        // For a tangent along z this gives u = x and v = y. A tangent along y leaves no cross
        // product, so x is taken.
        sglVec3f u = sglVec3f{0, 1, 0}.cross(tangent);
        u = u.length() < 1e-7f ? sglVec3f{1, 0, 0} : Direction(u);
        const sglVec3f v = tangent.cross(u);
        for (unsigned j = 0; j < sides; ++j) {
            const float angle = 2 * std::numbers::pi_v<float> * float(j) / float(sides);
            const sglVec3f normal = u * std::cos(angle) + v * std::sin(angle);
            normals[i * sides + j] = normal;
            vertices[i * sides + j] = line[i] + normal * radius;
        }
    }

    // The first pair comes again at the end to close the section, so 6 sides need 14 indices.
    const std::uint32_t length = 2 * sides + 2;
    auto indices = std::make_unique<std::uint32_t[]>(sections * length);
    auto lengths = std::make_unique<std::uint32_t[]>(sections);
    std::uint32_t* next = indices.get();
    for (std::size_t section = 0; section < sections; ++section) {
        const auto ring = std::uint32_t(section * sides), above = ring + sides;
        // u can jump between neighbouring rings when the tangent passes the y direction, so corner
        // 0 of the upper ring is paired with the closest corner below, not with the same number.
        const std::size_t first =
            FindNearest(&vertices[ring], sides, vertices[above], tangents[section]);
        for (unsigned j = 0; j <= sides; ++j) {
            *next++ = above + j % sides;
            *next++ = ring + std::uint32_t((first + j) % sides);
        }
        lengths[section] = length;
    }

    const auto tube = sglMake<sglMonoIndexedTriangleStripSet>();
    tube->setNumPrimitives(unsigned(sections));
    // The arrays move into the tube from here on, so the loops that read the vertices have to be
    // done.
    tube->setVertices(sglMake<sglDeleteableDataPtr<sglVec3f>>(std::move(vertices)));
    tube->setNormals(SGL_PER_VERTEX, sglMake<sglDeleteableDataPtr<sglVec3f>>(std::move(normals)));
    tube->setIndices(sglMake<sglDeleteableDataPtr<std::uint32_t>>(std::move(indices)));
    tube->setStripLengths(sglMake<sglDeleteableDataPtr<std::uint32_t>>(std::move(lengths)));
    return tube;
}
