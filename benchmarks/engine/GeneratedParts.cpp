/*
 * Generates a scene of dented spheres, repeatable from the part number, and measures the arrays of
 * such a scene. Each part gets its points from shape, its normals from smoothNormals and its
 * connectivity from triangleIndices or stripIndices. These agree on one numbering, set by
 * vertexAt, in which the points of the rings come first and the two poles last. makeParts wraps
 * the meshes in geodes and transforms and lays them out in a cube.
 */
#include "benchmarks/engine/GeneratedParts.h"

#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglMaterial.h"

#include <array>
#include <cmath>
#include <numbers>
#include <random>
#include <set>
#include <vector>

namespace bench {
namespace {

constexpr int rings = 20, sectors = 25;
// That is 502 vertices and 1000 triangles: 19 bands between rings with 50 each, and 25 around each
// pole.
constexpr int vertices = rings * sectors + 2, triangles = 2 * rings * sectors;
// The noise takes a radius up to 55 at most, so neighbours 120 apart don't touch.
constexpr float size = 50, distance = 120;

using Points = std::vector<sglVec3f>;
using Indices = std::vector<std::uint32_t>;

template <class T>
sglRef<sglDataPtr> hold(const std::vector<T>& values) {
    // A copy of its own, because the vectors handed in are mostly locals. It is filled at once, so
    // it needn't be zeroed first.
    auto array = std::make_unique_for_overwrite<T[]>(values.size());
    std::copy(values.begin(), values.end(), array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

/// Rings from pole to pole; the poles stand last.
std::uint32_t vertexAt(int ring, int sector) {
    // Ring -1 is the first pole, vertex 500, and ring 20 the other, vertex 501. Sector 25 wraps to
    // 0, which closes the ring: (3, 25) gives 75.
    if (ring < 0) return vertices - 2;
    if (ring == rings) return vertices - 1;
    return std::uint32_t(ring * sectors + sector % sectors);
}

Indices triangleIndices() {
    Indices indices;
    for (int ring = -1; ring < rings; ++ring)
        for (int sector = 0; sector < sectors; ++sector) {
            const std::uint32_t a = vertexAt(ring, sector), b = vertexAt(ring, sector + 1);
            const std::uint32_t c = vertexAt(ring + 1, sector), d = vertexAt(ring + 1, sector + 1);
            // At a pole two corners of the cell coincide, and the triangle between them is left
            // out. Elsewhere a cell gives two: ring 0, sector 0 gives (0, 25, 26) and (0, 26, 1),
            // which face outwards.
            if (c != d) indices.insert(indices.end(), {a, c, d});
            if (a != b) indices.insert(indices.end(), {a, d, b});
        }
    return indices;
}

/// A strip between each two rings; the poles lie in triangles of no size.
void stripIndices(Indices& indices, Indices& lengths) {
    for (int ring = -1; ring < rings; ++ring) {
        // Runs one past the last sector to return to the start, so a strip has 52 indices.
        for (int sector = 0; sector <= sectors; ++sector)
            indices.insert(indices.end(), {vertexAt(ring, sector), vertexAt(ring + 1, sector)});
        lengths.push_back(2 * (sectors + 1));
    }
}

Points shape(int part) {
    // Seeded with the part's number, so that a part has the same shape whenever it is made.
    std::mt19937 random(part);
    std::uniform_real_distribution<float> noise(0.9f, 1.1f);
    Points points;
    for (int ring = 0; ring < rings; ++ring)
        for (int sector = 0; sector < sectors; ++sector) {
            // The rings divide the way between the poles into 21 steps, so none of them falls on a
            // pole.
            const float polar = std::numbers::pi_v<float> * float(ring + 1) / (rings + 1);
            const float around = 2 * std::numbers::pi_v<float> * float(sector) / sectors;
            points.push_back(sglVec3f{std::sin(polar) * std::cos(around),
                                      std::sin(polar) * std::sin(around), std::cos(polar)} *
                             (size * noise(random)));
        }
    // The poles have to be added last and in this order, because vertexAt counts on them at 500
    // and 501.
    points.push_back({0, 0, size * noise(random)});
    points.push_back({0, 0, -size * noise(random)});
    return points;
}

Points smoothNormals(const Points& points, const Indices& indices) {
    Points normals(points.size());
    for (std::size_t i = 0; i < indices.size(); i += 3) {
        const sglVec3f& a = points[indices[i]];
        // Left at its length, which is twice the triangle's area, so that larger triangles weigh
        // more in the sum.
        const sglVec3f normal = (points[indices[i + 1]] - a).cross(points[indices[i + 2]] - a);
        for (int k = 0; k < 3; ++k)
            normals[indices[i + k]] += normal;
    }
    for (sglVec3f& normal : normals)
        normal.normalize();
    return normals;
}

sglRef<sglGeoSet> makeMesh(int part, MeshForm form) {
    // The connectivity is the same for all parts, so it is worked out once. Normals come from
    // these triangles in both forms, so the shading doesn't depend on the form.
    static const Indices indices = triangleIndices();
    const Points points = shape(part);
    const auto normals = hold(smoothNormals(points, indices));
    if (form == MeshForm::Triangles) {
        const auto set = sglMake<sglIndexedTriangleSet>();
        set->setNumPrimitives(triangles);
        set->setVertices(hold(points));
        set->setNormals(SGL_PER_VERTEX, normals);
        // One array serves vertices and normals, and measureArrays counts it once.
        const auto held = hold(indices);
        set->setVertexIndices(held);
        set->setNormalIndices(held);
        return set;
    }
    Indices strips, lengths;
    stripIndices(strips, lengths);
    const auto set = sglMake<sglMonoIndexedTriangleStripSet>();
    // A primitive is a whole strip here, 21 in all, but a single triangle in the other form.
    // addHolders depends on that difference.
    set->setNumPrimitives(unsigned(lengths.size()));
    set->setVertices(hold(points));
    set->setNormals(SGL_PER_VERTEX, normals);
    set->setIndices(hold(strips));
    set->setStripLengths(hold(lengths));
    return set;
}

void addHolders(const sglNode& node, std::set<const sglDataPtr*>& holders, std::size_t& bytes) {
    const auto add = [&](const sglGeoSetDataPtr& array, std::size_t count, std::size_t element) {
        // The insertion succeeds the first time a holder is met, so shared arrays count once.
        // Those without a holder are passed over.
        if (array.getHolder() && holders.insert(array.getHolder()).second) bytes += count * element;
    };
    if (const auto* group = dynamic_cast<const sglGroup*>(&node))
        for (std::size_t i = 0; i < group->getNumChildren(); ++i)
            addHolders(*group->getChild(i), holders, bytes);
    const auto* geode = dynamic_cast<const sglGeode*>(&node);
    for (std::size_t i = 0; geode && i < geode->getNumGeometries(); ++i) {
        const auto& set = dynamic_cast<const sglGeoSet&>(*geode->getGeometry(i));
        const sglGeoTopology topology = set.getTopology();
        // Triangles have 3 * 1000 corners. With strip lengths the corners are their sum instead,
        // 21 * 52 = 1092.
        std::size_t corners = 3 * std::size_t(set.getNumPrimitives());
        if (topology.lengths) {
            corners = 0;
            for (unsigned strip = 0; strip < set.getNumPrimitives(); ++strip)
                corners += (*topology.lengths)[strip];
            add(*topology.lengths, set.getNumPrimitives(), sizeof(std::uint32_t));
        }
        // Takes the vertex count from the constant and not from the set, so the sum is right just
        // for meshes made here.
        add(set.getVertices(), vertices, sizeof(sglVec3f));
        add(set.getNormals(), vertices, sizeof(sglVec3f));
        for (const sglIndexPtr* indices : {topology.vertexIndices, topology.normalIndices})
            if (indices) add(*indices, corners, sizeof(std::uint32_t));
    }
}

} // namespace

std::string partIdentifier(int part) {
    char text[17];
    // Counts from one, so no part has an identifier of all zeros: part 9 becomes 000000000000000a.
    // The buffer holds 16 digits and the terminator.
    std::snprintf(text, sizeof text, "%016x", unsigned(part) + 1);
    return text;
}

sglRef<sglGroup> makeParts(int count, MeshForm form) {
    // A few looks for all of them.
    std::array<sglRef<sglStatelet>, 50> materials;
    for (std::size_t i = 0; i < materials.size(); ++i) {
        const auto material = sglMake<sglMaterial>();
        // Five steps of red, five of green and two of blue make 50 distinct colours. Number 37
        // gives 0.5, 0.5 and 1.
        material->setDiffuse(float(i % 5) / 4, float(i / 5 % 5) / 4, float(i / 25),
                             GL_FRONT_AND_BACK);
        materials[i] = material;
    }
    const sglRef<sglStatelet> lighting = sglMake<sglLighting>(true);
    // The smallest cube that holds them all: 10,000 parts need a side of 22. Part 500 then stands
    // at (16, 0, 1), times the distance.
    const int side = int(std::ceil(std::cbrt(count)));

    auto root = sglMake<sglGroup>();
    for (int part = 0; part < count; ++part) {
        const auto mesh = makeMesh(part, form);
        // Materials repeat after 50 parts, and the lighting is one object for all.
        mesh->setStatelets(0, {materials[part % materials.size()], lighting});
        const auto userData = sglMake<CLitUserData>();
        userData->m_strIdent = partIdentifier(part);
        userData->m_strDescription = "Part " + std::to_string(part);
        const auto geode = sglMake<sglGeode>();
        geode->setUserData(userData);
        geode->addGeometry(mesh.get());
        const auto transform = sglMake<sglTransform<float>>();
        transform->setMatrix(sglMatrixf::translation(
            sglVec3f{float(part % side), float(part / side % side), float(part / side / side)} *
            distance));
        transform->addChild(geode.get());
        root->addChild(transform.get());
    }
    return root;
}

std::size_t measureArrays(const sglNode& node) {
    std::set<const sglDataPtr*> holders;
    std::size_t bytes = 0;
    addHolders(node, holders, bytes);
    return bytes;
}

} // namespace bench
