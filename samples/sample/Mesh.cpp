/*
 * Builds solid shapes from flat outlines and turns them into geometry that the scene can draw. An
 * outline is extruded, a profile turned about the z axis, or a round section led along a closed
 * path; each gives a mesh of positions and indices, and meshes can be merged with a placement. The
 * flat ends of an extrusion are cut into triangles by the GLU tessellator. All these steps may add
 * several vertices at one place, because MakeGeoSet joins equal ones before it works out the
 * normals.
 */
#include "samples/sample/Mesh.h"

#include "engine/geometry/mesh/LitCreaseNormals.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <memory>
#include <numbers>
#include <tuple>

#include <GL/glu.h>

namespace {

// Copies the values into an array of its own that the returned object takes over, so the vector
// may go afterwards.
template <class T>
sglRef<sglDataPtr> MakeArray(const std::vector<T>& values) {
    auto array = std::make_unique<T[]>(values.size());
    std::ranges::copy(values, array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

// Compares exactly, without tolerance: two vertices become one only if their coordinates come out
// as the same floats.
auto Key(const sglVec3f& v) { return std::tuple(v.x, v.y, v.z); }

/// Cuts an outline with holes into triangles, three corners each.
class Tessellator {
public:
    Tessellator() : m_tessellator(gluNewTess()) {
        // With the normal given, triangles come out counterclockwise as seen from above, which
        // Extrude relies on for its ends.
        gluTessNormal(m_tessellator, 0, 0, 1);
        Set(GLU_TESS_VERTEX_DATA, &OnVertex);
        Set(GLU_TESS_COMBINE_DATA, &OnCombine);
        // Asking for edges has everything come as single triangles.
        Set(GLU_TESS_EDGE_FLAG_DATA, &OnEdge);
    }
    ~Tessellator() { gluDeleteTess(m_tessellator); }
    Tessellator(const Tessellator&) = delete;
    Tessellator& operator=(const Tessellator&) = delete;

    // Meant for one cut per object: the corners are moved out at the end, while m_places keeps its
    // contents. The pointer to this object comes back as self in the callbacks.
    std::vector<Point> Cut(const Outline& outline, const std::vector<Outline>& holes) {
        gluTessBeginPolygon(m_tessellator, this);
        AddContour(outline);
        for (const Outline& hole : holes)
            AddContour(hole);
        gluTessEndPolygon(m_tessellator);
        return std::move(m_corners);
    }

private:
    struct Corner {
        double m_place[3];
    };

    // GLU takes all callbacks as one pointer type, so the compiler no longer checks them: each
    // function must have exactly the parameters that its event passes.
    template <class Function>
    void Set(GLenum event, Function* function) {
        gluTessCallback(m_tessellator, event, reinterpret_cast<void (*)()>(function));
    }

    // GLU keeps the address of each corner and hands it back in OnVertex, which may happen as late
    // as gluTessEndPolygon. The corners must stay where they are until then; in a growing vector
    // the earlier ones would move.
    void AddContour(const Outline& contour) {
        gluTessBeginContour(m_tessellator);
        for (const Point& point : contour) {
            Corner& corner = m_places.emplace_back(Corner{{point.x, point.y, 0}});
            gluTessVertex(m_tessellator, corner.m_place, &corner);
        }
        gluTessEndContour(m_tessellator);
    }

    // The way from float to double and back changes nothing, so these corners equal those of the
    // walls and MakeGeoSet can join them.
    static void OnVertex(void* corner, void* self) {
        const double* const place = static_cast<const Corner*>(corner)->m_place;
        static_cast<Tessellator*>(self)->m_corners.push_back({float(place[0]), float(place[1])});
    }
    // Called where contours cross or touch and a corner is needed that no outline has. It is kept
    // in m_places as well, as its address comes back in OnVertex.
    static void OnCombine(double place[3], void* [4], float[4], void** made, void* self) {
        *made = &static_cast<Tessellator*>(self)->m_places.emplace_back(
            Corner{{place[0], place[1], 0}});
    }
    static void OnEdge(GLboolean, void*) {}

    GLUtesselator* m_tessellator;
    // References to these stay valid.
    std::deque<Corner> m_places;
    std::vector<Point> m_corners;
};

} // namespace

std::uint32_t Mesh::AddVertex(const sglVec3f& position) {
    m_positions.push_back(position);
    return std::uint32_t(m_positions.size() - 1);
}

// The length of the cross product is twice the area, so triangles without area are dropped. Lathe
// needs this where a profile touches the axis and one side of a quad shrinks to a point. Vertices
// left over do no harm, as MakeGeoSet takes only those with an index.
void Mesh::AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    const sglVec3f normal =
        (m_positions[b] - m_positions[a]).cross(m_positions[c] - m_positions[a]);
    if (normal.length() > 1e-9f) m_indices.insert(m_indices.end(), {a, b, c});
}

void Mesh::AddQuad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    AddTriangle(a, b, c);
    AddTriangle(a, c, d);
}

// The indices are shifted by the vertices already here: with 8 of them, index 2 of the other mesh
// becomes 10. The other mesh must not be this one, as its arrays are read while these grow, and a
// mirroring place would turn the triangles inside out.
Mesh& Mesh::Add(const Mesh& other, const sglMatrixf& place) {
    const auto first = std::uint32_t(m_positions.size());
    for (const sglVec3f& position : other.m_positions)
        m_positions.push_back(TransformVec4(position, 1.0f, place).xyz());
    for (const std::uint32_t index : other.m_indices)
        m_indices.push_back(first + index);
    return *this;
}

sglRef<sglGeoSet> Mesh::MakeGeoSet() const {
    // Vertices at one place are one, so that edges are known as such.
    std::map<std::tuple<float, float, float>, std::uint32_t> known;
    std::vector<sglVec3f> positions;
    std::vector<std::uint32_t> indices;
    // A box extruded from four corners arrives with 28 vertices, 12 for its ends and 16 for its
    // walls. Its 36 indices remain, but point to 8 positions.
    for (const std::uint32_t index : m_indices) {
        const auto [place, isNew] =
            known.try_emplace(Key(m_positions[index]), std::uint32_t(positions.size()));
        if (isNew) positions.push_back(m_positions[index]);
        indices.push_back(place->second);
    }
    // One normal for each corner of each triangle, in the order of the indices. A position can
    // thus have several normals, which is why they get indices of their own.
    std::vector<sglVec3f> corners(indices.size());
    CreaseNormalsIndexedTriangles(positions.data(), indices.data(), indices.size() / 3,
                                  corners.data());
    // The same map now serves for normals; old entries would give indices into the wrong array.
    known.clear();
    std::vector<sglVec3f> normals;
    std::vector<std::uint32_t> normalIndices;
    for (const sglVec3f& normal : corners) {
        const auto [place, isNew] = known.try_emplace(Key(normal), std::uint32_t(normals.size()));
        if (isNew) normals.push_back(normal);
        normalIndices.push_back(place->second);
    }

    const auto set = sglMake<sglIndexedTriangleSet>();
    set->setNumPrimitives(unsigned(indices.size() / 3));
    set->setVertices(MakeArray(positions));
    set->setVertexIndices(MakeArray(indices));
    set->setNormals(SGL_PER_VERTEX, MakeArray(normals));
    set->setNormalIndices(MakeArray(normalIndices));
    return set;
}

sglMatrixf TurnBy(float angle) { return MatrixFromAxisAngle(sglVec3f{0, 0, 1}, angle); }

// The last point is not the first one again: four corners lie at 0, 90, 180 and 270 degrees, and
// whoever uses the outline closes it.
Outline MakeCircle(float radius, int corners, Point center) {
    Outline circle;
    for (int i = 0; i < corners; ++i) {
        const float angle = 2 * PI * float(i) / float(corners);
        circle.push_back(
            {center.x + radius * std::cos(angle), center.y + radius * std::sin(angle)});
    }
    return circle;
}

// The points in the array are the centres of the corner arcs: for 20 by 10 with radius 2 they lie
// at x 8 or -8 and y 3 or -3. Each arc has 7 points over a quarter turn, 28 in all,
// counterclockwise. The radius must not exceed half the shorter side; with 0 the points of an arc
// coincide, and Extrude gets walls without area, which are dropped.
Outline MakeRectangle(float width, float height, float cornerRadius, Point center) {
    constexpr int steps = 6;
    const float x = width / 2 - cornerRadius;
    const float y = height / 2 - cornerRadius;
    const Point corners[] = {{x, y}, {-x, y}, {-x, -y}, {x, -y}};
    Outline outline;
    for (int corner = 0; corner < 4; ++corner)
        for (int i = 0; i <= steps; ++i) {
            const float angle = PI / 2 * (float(corner) + float(i) / steps);
            outline.push_back({center.x + corners[corner].x + cornerRadius * std::cos(angle),
                               center.y + corners[corner].y + cornerRadius * std::sin(angle)});
        }
    return outline;
}

// Runs out along the outer arc and back along the inner one, so it is counterclockwise if from is
// less than to. With 4 for corners it has 10 points, 5 on each arc.
Outline MakeSector(float innerRadius, float outerRadius, float from, float to, int corners) {
    Outline outline;
    for (int i = 0; i <= corners; ++i) {
        const float angle = from + (to - from) * float(i) / float(corners);
        outline.push_back({outerRadius * std::cos(angle), outerRadius * std::sin(angle)});
    }
    for (int i = corners; i >= 0; --i) {
        const float angle = from + (to - from) * float(i) / float(corners);
        outline.push_back({innerRadius * std::cos(angle), innerRadius * std::sin(angle)});
    }
    return outline;
}

Outline Turned(Outline outline, float angle) {
    const float c = std::cos(angle);
    const float s = std::sin(angle);
    for (Point& point : outline)
        point = {c * point.x - s * point.y, s * point.x + c * point.y};
    return outline;
}

// Expects the outline and also the holes counterclockwise, and bottom below top; otherwise the
// walls face inwards.
Mesh Extrude(const Outline& outline, const std::vector<Outline>& holes, float bottom, float top) {
    Mesh mesh;
    const std::vector<Point> corners = Tessellator().Cut(outline, holes);
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
        std::uint32_t above[3], below[3];
        for (int k = 0; k < 3; ++k) {
            above[k] = mesh.AddVertex({corners[i + k].x, corners[i + k].y, top});
            below[k] = mesh.AddVertex({corners[i + k].x, corners[i + k].y, bottom});
        }
        mesh.AddTriangle(above[0], above[1], above[2]);
        // The reverse order makes the lower end face downwards.
        mesh.AddTriangle(below[2], below[1], below[0]);
    }
    const auto addWall = [&](const Outline& contour, bool isHole) {
        for (std::size_t i = 0; i < contour.size(); ++i) {
            Point a = contour[i];
            Point b = contour[(i + 1) % contour.size()];
            // The wall of a hole has to face its middle, away from the material, so its edges are
            // walked backwards.
            if (isHole) std::swap(a, b);
            mesh.AddQuad(mesh.AddVertex({a.x, a.y, bottom}), mesh.AddVertex({b.x, b.y, bottom}),
                         mesh.AddVertex({b.x, b.y, top}), mesh.AddVertex({a.x, a.y, top}));
        }
    };
    addWall(outline, false);
    for (const Outline& hole : holes)
        addWall(hole, true);
    return mesh;
}

// A point's x is the distance from the axis and its y the height. The profile is closed, its last
// point joined to the first, and has to run counterclockwise in that plane for the surface to face
// outwards.
Mesh Lathe(const std::vector<Point>& profile, int corners) {
    Mesh mesh;
    std::vector<std::uint32_t> vertices;
    for (int turn = 0; turn < corners; ++turn) {
        const float angle = 2 * PI * float(turn) / float(corners);
        for (const Point& point : profile)
            vertices.push_back(
                mesh.AddVertex({point.x * std::cos(angle), point.x * std::sin(angle), point.y}));
    }
    const std::size_t size = profile.size();
    for (std::size_t turn = 0; turn < std::size_t(corners); ++turn)
        for (std::size_t i = 0; i < size; ++i) {
            const std::size_t next = (turn + 1) % std::size_t(corners);
            const std::size_t k = (i + 1) % size;
            mesh.AddQuad(vertices[turn * size + i], vertices[next * size + i],
                         vertices[next * size + k], vertices[turn * size + k]);
        }
    return mesh;
}

Mesh Sweep(const std::vector<sglVec3f>& path, float radius, int corners) {
    Mesh mesh;
    std::vector<std::uint32_t> vertices;
    const std::size_t size = path.size();
    // Sections that keep to the plane of the path don't twist the wire.
    sglVec3f up;
    // Each product is twice the area of a triangle with path[0], as a vector square to the plane.
    // For a square of side 10 they add up to a length of 200. The path must enclose an area, since
    // a straight one gives no direction.
    for (std::size_t i = 0; i < size; ++i)
        up += (path[i] - path[0]).cross(path[(i + 1) % size] - path[0]);
    up = up.normalized();
    for (std::size_t i = 0; i < size; ++i) {
        // The direction at a point is taken from its two neighbours, and the path is closed, so
        // the first follows the last. Adding size before taking 1 off keeps the unsigned index
        // from running below 0.
        const sglVec3f along = (path[(i + 1) % size] - path[(i + size - 1) % size]).normalized();
        const sglVec3f side = along.cross(up);
        for (int k = 0; k < corners; ++k) {
            const float angle = 2 * PI * float(k) / float(corners);
            vertices.push_back(mesh.AddVertex(path[i] + side * (radius * std::cos(angle)) +
                                              up * (radius * std::sin(angle))));
        }
    }
    const auto count = std::size_t(corners);
    for (std::size_t i = 0; i < size; ++i)
        for (std::size_t k = 0; k < count; ++k) {
            const std::size_t next = (i + 1) % size;
            const std::size_t turn = (k + 1) % count;
            mesh.AddQuad(vertices[i * count + k], vertices[i * count + turn],
                         vertices[next * count + turn], vertices[next * count + k]);
        }
    return mesh;
}

// With 12 corners the profile has 7 points from pole to pole, 30 degrees apart. The poles get
// exactly 0, as the cosine there comes out slightly off: only then do their vertices become one
// and the empty triangles drop out. The edge that closes the profile runs along the axis and
// vanishes the same way.
Mesh MakeBall(float radius, int corners) {
    std::vector<Point> profile;
    const int half = corners / 2;
    for (int i = 0; i <= half; ++i) {
        const float angle = PI * (float(i) / float(half) - 0.5f);
        profile.push_back(
            {i == 0 || i == half ? 0 : radius * std::cos(angle), radius * std::sin(angle)});
    }
    return Lathe(profile, corners);
}
