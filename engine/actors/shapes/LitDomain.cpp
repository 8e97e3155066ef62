/*
 * Turns a shape type and a few dimensions into an indexed triangle-strip mesh, or into a two-point
 * strip for a line. ApplyTypeDefaults fills in what the type needs from the dimensions already
 * set, and MakeMesh then picks the builder for the type. The builders of flat and solid shapes
 * collect vertices, indices and strip lengths in a DomainStrips, whose Finish copies them into a
 * geoset with the common look. Disc, cylinder and cone share one routine, the disc being a
 * truncated cone of height zero. MakeMesh takes the dimensions as they stand, so a missing one
 * stays zero in the mesh unless it was derived first.
 */
#include "engine/actors/shapes/LitDomain.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglMaterial.h"

#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr double DOMAIN_TURN = 2 * std::numbers::pi;

// Zero, negative values and NaN all count as not set, so a stored 0 can't be told from a missing
// dimension.
bool IsDimensionSet(float dimension) { return dimension > 1e-10f; }

// The order of the candidates is their priority. With none set the result is 10, so a derived
// dimension is above zero in any case.
float FirstDimensionSet(std::initializer_list<float> candidates) {
    const auto found = std::ranges::find_if(candidates, IsDimensionSet);
    return found == candidates.end() ? 10 : *found;
}

void GiveDomainLook(sglGeoSet& set) {
    const auto material = sglMake<sglMaterial>();
    CLitMaterial(CLitColor(0, 0, 255, 255)).ApplyTo(*material);
    material->setSpecular(1, 1, 1, GL_FRONT_AND_BACK);
    set.setStatelets(0, {NoCullingStatelet(), LightingStatelet(true),
                         sglMake<sglDepthTest>(GL_LESS), SmoothLinesStatelet(), material});
}

/// Triangle strips while they are put together.
struct DomainStrips {
    // Points and normals must stay equally long, because the normals are bound per vertex.
    std::uint32_t AddVertex(const sglVec3f& point, const sglVec3f& normal) {
        m_points.push_back(point);
        m_normals.push_back(normal);
        return std::uint32_t(m_points.size() - 1);
    }
    // Has to come before the first AddIndex of a strip, which counts up the last length and would
    // find none in an empty list.
    void BeginStrip() { m_lengths.push_back(0); }
    void AddIndex(std::uint32_t index) {
        m_indices.push_back(index);
        ++m_lengths.back();
    }
    void AddQuad(const std::array<sglVec3f, 4>& corners, const sglVec3f& normal) {
        const auto first = std::uint32_t(m_points.size());
        for (const sglVec3f& corner : corners)
            AddVertex(corner, normal);
        // The quad becomes two strips of one triangle each, corners 0, 1, 2 and 2, 3, 0. The
        // corners must therefore go round the quad in order, and both triangles keep that turn.
        for (const std::uint32_t start : {0, 2}) {
            BeginStrip();
            for (std::uint32_t i = start; i < start + 3; ++i)
                AddIndex(first + i % 4);
        }
    }

    sglRef<sglGeoSet> Finish() const {
        const auto set = sglMake<sglMonoIndexedTriangleStripSet>();
        set->setNumPrimitives(unsigned(m_lengths.size()));
        set->setVertices(geoset::Copy(m_points));
        set->setNormals(SGL_PER_VERTEX, geoset::Copy(m_normals));
        set->setIndices(geoset::Copy(m_indices));
        set->setStripLengths(geoset::Copy(m_lengths));
        GiveDomainLook(*set);
        return set;
    }

    std::vector<sglVec3f> m_points, m_normals;
    std::vector<std::uint32_t> m_indices, m_lengths;
};

/// Angles count from +Y towards +X.
sglVec3f GetRimPoint(unsigned segment, unsigned segments, float radius, float z) {
    // The modulo brings segment == segments back to exactly the first point, so a closed side has
    // no gap from rounding. With 32 segments, segment 8 is a quarter turn and lies at (radius, 0).
    const double angle = segment % segments * DOMAIN_TURN / segments;
    return {float(radius * std::sin(angle)), float(radius * std::cos(angle)), z};
}

/// One strip that zigzags across the disc.
void AddCap(DomainStrips& strips, unsigned segments, float radius, float z, bool top) {
    const auto add = [&](unsigned segment) {
        strips.AddIndex(strips.AddVertex(GetRimPoint(segment, segments, radius, z),
                                         {0, 0, top ? 1.0f : -1.0f}));
    };
    strips.BeginStrip();
    const unsigned half = segments / 2;
    // Starts at two neighbouring rim points and works outwards on both sides. For 32 segments the
    // top runs 16, 15, 17, 14 and so on to 31, 0. The bottom swaps each pair, which turns its
    // triangles to face -Z.
    for (unsigned k = 0; k < half; ++k) {
        add(top ? half + k : half - 1 - k);
        add(top ? half - 1 - k : half + k);
    }
    // With an odd count the pairs leave out the last point: 5 segments give 2, 1, 3, 0 at the top,
    // and 4 closes the cap.
    if (segments % 2) add(segments - 1);
}

sglRef<sglGeoSet> MakeTruncatedCone(unsigned segments, unsigned stacks, float base, float height,
                                    float bottomRadius, float topRadius, bool caps) {
    DomainStrips strips;
    for (unsigned stack = 0; stack < stacks; ++stack) {
        strips.BeginStrip();
        for (unsigned segment = 0; segment <= segments; ++segment) {
            // The slope of the side gives the normal its Z part: radii 2 and 0 over height 2 give
            // 1, so it points 45 degrees upwards. Height zero is handled apart because the slope
            // would divide by it.
            const sglVec3f normal =
                height == 0 ? sglVec3f{0, 0, 1}
                            : GetRimPoint(segment, segments, 1, (bottomRadius - topRadius) / height)
                                  .normalized();
            // Lower point first, then the upper one; this order makes the side's triangles face
            // outwards. Neighbouring stacks don't share vertices.
            for (const unsigned level : {stack, stack + 1}) {
                const float share = float(level) / float(stacks);
                strips.AddIndex(strips.AddVertex(
                    GetRimPoint(segment, segments, std::lerp(bottomRadius, topRadius, share),
                                base + height * share),
                    normal));
            }
        }
    }
    if (caps) AddCap(strips, segments, bottomRadius, base, false);
    // At a top radius of zero the cap would shrink to a single point, so it is left out.
    if (caps && topRadius > 0) AddCap(strips, segments, topRadius, base + height, true);
    return strips.Finish();
}

} // namespace

bool CLitDomain::Uses(Dimension dimension) const {
    const bool radius = dimension == &CLitDomain::m_fRadius;
    const bool height = dimension == &CLitDomain::m_fHeight;
    const bool side = dimension == &CLitDomain::m_fWidth || dimension == &CLitDomain::m_fDepth;
    switch (m_eType) {
    case LIT_DOMAIN_LINE:
        return height;
    case LIT_DOMAIN_DISC:
    case LIT_DOMAIN_SPHERE:
        return radius;
    case LIT_DOMAIN_SQUARE:
        return side;
    case LIT_DOMAIN_CUBE:
        return side || height;
    // Both radii and the height, thus everything but width and depth.
    case LIT_DOMAIN_CYLINDER:
        return !side;
    default:
        return false;
    }
}

void CLitDomain::ApplyTypeDefaults() {
    // Both values are worked out before the switch overwrites any dimension. If only a height of 8
    // is set, the radius becomes 4 and the side 8; if a radius of 3 is set as well, it comes first
    // and the side becomes 6.
    const float radius = FirstDimensionSet({m_fRadius, m_fHeight / 2, m_fWidth / 2, m_fDepth / 2});
    const float side = FirstDimensionSet({2 * m_fRadius, m_fHeight, m_fWidth, m_fDepth});
    switch (m_eType) {
    case LIT_DOMAIN_LINE:
        m_fHeight = FirstDimensionSet({m_fHeight, m_fWidth, m_fDepth, 2 * m_fRadius});
        break;
    case LIT_DOMAIN_DISC:
    case LIT_DOMAIN_SPHERE:
        m_fRadius = radius;
        break;
    case LIT_DOMAIN_SQUARE:
        m_fWidth = m_fDepth = side;
        break;
    case LIT_DOMAIN_CUBE:
        m_fWidth = m_fDepth = m_fHeight = side;
        break;
    case LIT_DOMAIN_CYLINDER:
        // A top radius that is set keeps both radii as they are. Otherwise both become equal, so a
        // cone with its apex at 0 turns into a cylinder here.
        if (!IsDimensionSet(m_fTopRadius)) m_fRadius = m_fTopRadius = radius;
        // The radius has no say in the height: a sphere of radius 3 that becomes a cylinder gets
        // height 10 if nothing else is set.
        m_fHeight = FirstDimensionSet({m_fHeight, m_fWidth / 2, m_fDepth / 2});
        break;
    default:
        break;
    }
}

sglRef<sglGeoSet> CLitDomain::MakeMesh(float offset) const {
    constexpr unsigned SEGMENTS = 32;
    switch (m_eType) {
    case LIT_DOMAIN_LINE:
        return MakeLine({0, 0, m_fHeight});
    case LIT_DOMAIN_DISC:
        // Equal radii and no height leave the side without area; the caps make the visible disc.
        return MakeFlatRing(offset, SEGMENTS, 1, m_fRadius, m_fRadius, true);
    case LIT_DOMAIN_SQUARE:
        return MakeSquare(m_fWidth, m_fDepth, offset);
    case LIT_DOMAIN_CUBE:
        return MakeBox(m_fWidth, m_fDepth, m_fHeight);
    case LIT_DOMAIN_SPHERE:
        return MakeSphere(SEGMENTS, SEGMENTS, m_fRadius);
    case LIT_DOMAIN_CYLINDER:
        return MakeCylinder(SEGMENTS, 1, m_fHeight, m_fRadius, m_fTopRadius, true);
    default:
        return nullptr;
    }
}

sglRef<sglGeoSet> CLitDomain::MakeLine(const sglVec3f& end) {
    const auto set = sglMake<sglLineStripSet>();
    set->setNumPrimitives(1);
    set->setVertices(geoset::Copy(std::vector{sglVec3f(), end}));
    // The line is lit like the other shapes, so it needs normals too.
    set->setNormals(SGL_PER_VERTEX, geoset::Copy(std::vector(2, sglVec3f{0, 0, 1})));
    set->setStripLengths(geoset::Copy(std::vector<std::uint32_t>{2}));
    GiveDomainLook(*set);
    return set;
}

sglRef<sglGeoSet> CLitDomain::MakeSquare(float width, float depth, float offset) {
    // Only the half width counts for the lift, not the depth: width 20 and offset 1 give z = 0.1.
    const float w = width / 2, d = depth / 2, z = w * offset / 100;
    DomainStrips strips;
    strips.AddQuad({{{-w, -d, z}, {w, -d, z}, {w, d, z}, {-w, d, z}}}, {0, 0, 1});
    return strips.Finish();
}

sglRef<sglGeoSet> CLitDomain::MakeBox(float width, float depth, float height) {
    // Each face brings its own four corners, 24 vertices in all, since a shared corner could hold
    // only one normal and the edges would look rounded. The corners run counterclockwise seen from
    // outside.
    const float w = width / 2, d = depth / 2, h = height;
    DomainStrips strips;
    strips.AddQuad({{{-w, d, 0}, {w, d, 0}, {w, -d, 0}, {-w, -d, 0}}}, {0, 0, -1});
    strips.AddQuad({{{-w, -d, 0}, {w, -d, 0}, {w, -d, h}, {-w, -d, h}}}, {0, -1, 0});
    strips.AddQuad({{{-w, d, 0}, {-w, -d, 0}, {-w, -d, h}, {-w, d, h}}}, {-1, 0, 0});
    strips.AddQuad({{{w, d, 0}, {w, d, h}, {w, -d, h}, {w, -d, 0}}}, {1, 0, 0});
    strips.AddQuad({{{w, d, 0}, {-w, d, 0}, {-w, d, h}, {w, d, h}}}, {0, 1, 0});
    strips.AddQuad({{{-w, -d, h}, {w, -d, h}, {w, d, h}, {-w, d, h}}}, {0, 0, 1});
    return strips.Finish();
}

sglRef<sglGeoSet> CLitDomain::MakeSphere(unsigned slices, unsigned rings, float radius) {
    DomainStrips strips;
    for (unsigned ring = 0; ring < rings; ++ring) {
        // Runs from -90 degrees at ring 0 to +90 at the last ring, both poles included. At least
        // two rings are needed, as a single one would divide zero by zero.
        const double latitude = (double(ring) / (rings - 1) - 0.5) * std::numbers::pi;
        for (unsigned slice = 0; slice < slices; ++slice) {
            const double longitude = slice * DOMAIN_TURN / slices;
            const sglVec3f normal{float(std::cos(longitude) * std::cos(latitude)),
                                  float(std::sin(longitude) * std::cos(latitude)),
                                  float(std::sin(latitude))};
            // Lifted by the radius, so that the sphere touches the XY plane and reaches up to
            // twice its radius.
            strips.AddVertex(normal * radius + sglVec3f{0, 0, radius}, normal);
        }
    }
    for (unsigned ring = 0; ring + 1 < rings; ++ring) {
        strips.BeginStrip();
        for (unsigned slice = 0; slice <= slices; ++slice) {
            // Vertices lie ring by ring, so ring * slices + slice finds one. The slice after the
            // last wraps to 0 and closes the band with the vertices it began with.
            strips.AddIndex((ring + 1) * slices + slice % slices);
            strips.AddIndex(ring * slices + slice % slices);
        }
    }
    return strips.Finish();
}

sglRef<sglGeoSet> CLitDomain::MakeCylinder(unsigned segments, unsigned stacks, float height,
                                           float bottomRadius, float topRadius, bool caps) {
    return MakeTruncatedCone(segments, stacks, 0, height, bottomRadius, topRadius, caps);
}

sglRef<sglGeoSet> CLitDomain::MakeFlatRing(float offset, unsigned segments, unsigned stacks,
                                           float firstRadius, float secondRadius, bool caps) {
    // The lift is a percentage of the first radius: offset 1 and radius 10 give z = 0.1.
    return MakeTruncatedCone(segments, stacks, offset * firstRadius / 100, 0, firstRadius,
                             secondRadius, caps);
}
