/*
 * Computes texture coordinates for the triangles of a geode by planar, cylindrical or spherical
 * projection. GenerateTextureCoordinates finds the geode, joins the bounds of its geometries into
 * one box and brings that into the frame's coordinates. A Generator then visits each geometry,
 * works out from its class how the vertices are laid out, and installs the projected coordinates.
 * Since the geometries share the box, the texture runs on from one to the next.
 */
#include "engine/geometry/mesh/LitTextureProjection.h"

#include "sgl/geosets/sglIndexedGeoStripSet.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglMonoIndexedGeoStripSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglGroup.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr float s_fPi = std::numbers::pi_v<float>;
// Lengths below this count as 0, so that nothing is divided by them.
constexpr float s_fNull = 1e-16f;

// With a range from 2 to 6, 3 gives 0.25. A range without width gives 0 instead of a division by
// zero; values outside the range are not clamped.
float Share(float value, float minimum, float maximum) {
    return maximum > minimum ? (value - minimum) / (maximum - minimum) : 0.0f;
}

// Rises to 1 at half a turn and falls back to 0: a quarter turn and three quarters both give 0.5.
float Unroll(float angle) { return (angle <= s_fPi ? angle : 2 * s_fPi - angle) / s_fPi; }

class Generator {
public:
    /// `box` holds all that shares the texture, in the frame's coordinates.
    Generator(const CLitFrameTex& frame, const CLitBBox& box) : m_frame(frame), m_box(box) {}

    void Visit(sglDrawable& drawable) {
        // Here ByIndex is enough: no separate indices are set for the coordinates, as Indexed does
        // for the sets further down.
        if (auto* strips = dynamic_cast<sglMonoIndexedGeoStripSet*>(&drawable)) {
            if (strips->getStripLengths().isUsable())
                ByIndex(*strips, strips->getIndices(),
                        CountIndices(strips->getStripLengths(), strips->getNumPrimitives()));
        } else if (auto* triangles = dynamic_cast<sglTriangleSet*>(&drawable)) {
            InOrder(*triangles, std::size_t(3) * triangles->getNumPrimitives());
        } else if (auto* plain = dynamic_cast<sglTriangleStripSet*>(&drawable)) {
            if (plain->getStripLengths().isUsable())
                InOrder(*plain, CountIndices(plain->getStripLengths(), plain->getNumPrimitives()));
        } else if (auto* indexed = dynamic_cast<sglIndexedGeoStripSet*>(&drawable)) {
            if (indexed->getStripLengths().isUsable())
                Indexed(*indexed,
                        CountIndices(indexed->getStripLengths(), indexed->getNumPrimitives()));
        } else if (auto* mesh = dynamic_cast<sglIndexedTriangleSet*>(&drawable)) {
            Indexed(*mesh, std::size_t(3) * mesh->getNumPrimitives());
        }
    }

private:
    // Strips of 4, 5 and 3 give 12. The lengths must be usable, which callers check first.
    static std::size_t CountIndices(const sglIndexPtr& lengths, unsigned strips) {
        std::size_t count = 0;
        for (unsigned i = 0; i < strips; ++i)
            count += lengths[i];
        return count;
    }

    // The new coordinates are numbered like the vertices, so the vertex indices serve for them
    // too, with the same holder, offset and stride.
    void Indexed(sglIndexedGeoSet& set, std::size_t count) {
        const sglIndexPtr& indices = set.getVertexIndices();
        if (!ByIndex(set, indices, count)) return;
        const auto* const first = static_cast<const char*>(indices.getHolder()->getData());
        // Counted in bytes from the start of the holder's data, as the elements may begin further
        // in.
        const auto offset = reinterpret_cast<const char*>(indices.getElements()) - first;
        set.setTexCoordIndices(indices.getHolder(), offset, indices.getStride());
    }

    // The array reaches up to the highest index, but only places that an index names are
    // projected: 0, 2, 5 and 2 give six places and three projections. False means that the set was
    // left as it was.
    bool ByIndex(sglGeoSet& set, const sglIndexPtr& indices, std::size_t count) {
        if (!set.getVertices().isUsable() || !indices.isUsable() || !count) return false;
        std::uint32_t highest = 0;
        for (std::size_t i = 0; i < count; ++i)
            highest = std::max(highest, indices[i]);
        // When all indices are 0, every triangle is a single point and needs no texture.
        if (!highest) return false;

        auto coords = std::make_unique<sglVec2f[]>(std::size_t(highest) + 1);
        std::vector<bool> done(std::size_t(highest) + 1);
        for (std::size_t i = 0; i < count; ++i) {
            const std::uint32_t vertex = indices[i];
            if (done[vertex]) continue;
            done[vertex] = true;
            coords[vertex] = Project(set, vertex);
        }
        Install(set, std::move(coords));
        return true;
    }

    // Without indices each corner has its own entry, so a place shared by two triangles is
    // projected twice.
    void InOrder(sglGeoSet& set, std::size_t count) {
        if (!set.getVertices().isUsable() || !count) return;
        auto coords = std::make_unique<sglVec2f[]>(count);
        for (std::size_t i = 0; i < count; ++i)
            coords[i] = Project(set, i);
        Install(set, std::move(coords));
    }

    sglVec2f Project(const sglGeoSet& set, std::size_t vertex) const {
        return ProjectTextureCoordinate(set.getVertices().getPoint<float>(vertex), m_frame, m_box);
    }
    static void Install(sglGeoSet& set, std::unique_ptr<sglVec2f[]> coords) {
        // The data object takes over the array, which therefore outlives this call.
        set.setTexCoords({sglTexCoordPtr(sglMake<sglDeleteableDataPtr<sglVec2f>>(std::move(coords)),
                                         SGL_FLOAT, 2)});
    }

    const CLitFrameTex& m_frame;
    const CLitBBox& m_box;
};

} // namespace

LitCylindrical ToCylindrical(const sglVec3f& point) {
    LitCylindrical result;
    result.r = std::hypot(point.x, point.y);
    result.z = point.z;
    // On the axis there is no angle to find; theta stays 0.
    if (result.r < s_fNull) return result;
    // Rounding can push the quotient just past 1, where acos would give no number.
    result.theta = std::acos(std::clamp(point.x / result.r, -1.0f, 1.0f));
    // The arc cosine covers only half a turn: for (0, -1) it gives pi / 2, which becomes 3 / 2 pi
    // here.
    if (point.y < 0) result.theta = 2 * s_fPi - result.theta;
    return result;
}

sglVec2f ProjectTextureCoordinate(const sglVec3f& point, const CLitFrameTex& frame,
                                  const CLitBBox& box) {
    const sglVec3f p = frame.PointToLocal(point);
    const LitCylindrical around = ToCylindrical(p);
    switch (frame.GetProjectionMode()) {
    case LIT_PROJECTION_PLANAR:
        return {Share(p.x, box.min.x, box.max.x), Share(p.y, box.min.y, box.max.y)};
    case LIT_PROJECTION_CYLINDRICAL:
        return {Unroll(around.theta), Share(p.z, box.min.z, box.max.z)};
    case LIT_PROJECTION_SPHERICAL: {
        const float distance = p.length();
        // The frame's origin has no direction; it counts as lying on the equator, where v is 0.5.
        // The poles get 0 and 1.
        const float elevation =
            distance < s_fNull ? 0.0f : std::asin(std::clamp(p.z / distance, -1.0f, 1.0f));
        return {Unroll(around.theta), (elevation / (s_fPi / 2) + 1) * 0.5f};
    }
    default:
        return {};
    }
}

void GenerateTextureCoordinates(sglNode* node, const CLitFrameTex& frame) {
    const std::int32_t mode = frame.GetProjectionMode();
    if (mode < LIT_PROJECTION_PLANAR || mode > LIT_PROJECTION_SPHERICAL) return;
    // Follows first children only. A group without children leaves null, which ends the loop and
    // fails the cast to a geode.
    while (auto* group = dynamic_cast<sglGroup*>(node))
        node = group->getNumChildren() ? group->getChild(0) : nullptr;
    auto* const geode = dynamic_cast<sglGeode*>(node);
    if (!geode) return;
    CLitBBox box;
    for (std::size_t i = 0; i < geode->getNumGeometries(); ++i)
        box.expandByBox(geode->getGeometry(i)->getBound());
    // Has to come before the projection, which compares the box with points already in the frame's
    // coordinates.
    box.Transform(frame.GetInverseMatrix());
    Generator generator(frame, box);
    for (std::size_t i = 0; i < geode->getNumGeometries(); ++i)
        generator.Visit(*geode->getGeometry(i));
}
