/*
 * Turns bodies of the CAD program into drawables, one for each face that has triangles, and
 * remembers the results. Convert is the entry: it settles the colour, looks the body up by address
 * and colour, and for a new one collects faces from the program's own strips or from a
 * tessellation made within the tolerances. Both ways end in AddFace, which gives the drawable its
 * material. Lengths come in metres and leave in millimetres. Bodies have to stay at their
 * addresses while the converter is used, since these are part of the key.
 */
#include "Products/cadhost/conversion/LitBodyConverter.h"

#include "engine/geometry/mesh/LitStatelets.h"
#include "Products/cadhost/conversion/LitMassProperties.h"
#include "Products/cadhost/conversion/LitTriangleStrips.h"
#include "Products/cadhost/LitBkOptions.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <numeric>

using namespace platform::cad;

namespace {

// What the document keeps of a material. The last value is the opacity.
std::array<double, 4> GetColor(const Material& material) {
    // This array is also the key by which bodies and materials are found again, so what isn't in
    // it can't tell two materials apart.
    return {material.red, material.green, material.blue, 1 - material.transparency};
}

std::vector<sglVec3f> ReadVectors(const std::vector<float>& numbers, float scale) {
    // Three numbers make a vector; one or two left over at the end are ignored.
    std::vector<sglVec3f> vectors(numbers.size() / 3);
    for (std::size_t i = 0; i < vectors.size(); ++i)
        vectors[i] = sglVec3f{numbers[3 * i], numbers[3 * i + 1], numbers[3 * i + 2]} * scale;
    return vectors;
}

sglRef<sglDrawable> MakeDrawable(const Strips& strips) {
    const std::size_t count =
        std::accumulate(strips.lengths.begin(), strips.lengths.end(), std::size_t(0));
    // The lengths have to account for exactly the vertices given, with three numbers each: strips
    // of 4 and 3 vertices need 21 positions and 21 normals. Otherwise the indices made below would
    // point past the vectors, or miss some.
    if (count == 0 || strips.positions.size() != 3 * count || strips.normals.size() != 3 * count)
        return nullptr;
    LitTriangles vertices{ReadVectors(strips.positions, float(MILLIMETRES_PER_METRE)),
                          ReadVectors(strips.normals, 1), std::vector<std::uint32_t>(count)};
    std::iota(vertices.indices.begin(), vertices.indices.end(), 0);
    // The strip lengths are used again after this, so the indices have to keep their count and
    // order. A step that took some out would shift all strips behind them.
    vertices.Weld();
    return MakeStripSet(vertices.positions, vertices.normals,
                        {strips.lengths, std::move(vertices.indices)});
}

// Null without triangles, and for those whose vertices aren't there.
sglRef<sglDrawable> MakeDrawable(const std::vector<Tessellation::Triangle>& triangles,
                                 const std::vector<Tessellation::Vertex>& vertices) {
    LitTriangles corners;
    corners.positions.reserve(3 * triangles.size());
    corners.normals.reserve(3 * triangles.size());
    for (const Tessellation::Triangle& triangle : triangles)
        for (const std::uint32_t index : triangle) {
            // One bad index gives up the whole face, as the caller then gets no drawable.
            if (index >= vertices.size()) return nullptr;
            const auto& [position, normal] = vertices[index];
            // Scaled as doubles and only then narrowed, so that the rounding to float happens
            // once. Normals are directions and aren't scaled.
            corners.positions.emplace_back(sglVec3d{position[0], position[1], position[2]} *
                                           MILLIMETRES_PER_METRE);
            corners.normals.emplace_back(sglVec3d{normal[0], normal[1], normal[2]});
        }
    // At first each corner has a vertex of its own, numbered in order. Welding then lets triangles
    // share vertices, without which they couldn't be joined to strips.
    corners.indices.resize(corners.positions.size());
    std::iota(corners.indices.begin(), corners.indices.end(), 0);
    corners.Weld();
    corners.Compact();
    // Checked again here, as there may have been no triangles to begin with, or none left by now.
    if (corners.indices.empty()) return nullptr;
    return MakeStripSet(corners.positions, corners.normals,
                        MakeTriangleStrips(corners.indices, corners.positions.size()));
}

} // namespace

std::optional<Material> GetKnownMaterial(const std::optional<Material>& material) {
    if (!material) return std::nullopt;
    const auto& [red, green, blue, ambient, diffuse, specular, shininess, transparency, emission] =
        *material;
    // A single negative value makes the whole material unknown, even if its colour looks usable.
    // Zeros are known values, so black counts as a colour.
    const double least =
        std::min({red, green, blue, ambient, diffuse, specular, shininess, transparency, emission});
    return least < 0 ? std::nullopt : material;
}

const LitConvertedBody& LitBodyConverter::Convert(const Body& body, const Material& partMaterial) {
    const std::optional<Material> own = GetKnownMaterial(body.material());
    const Color color = GetColor(own ? *own : partMaterial);
    // The colour in the key is the one that takes effect. A body with its own colour is thus
    // converted once whatever part it is in, while one without is converted anew for a red and for
    // a blue part. Entries of a map don't move, so the returned reference stays valid during later
    // conversions.
    const auto [place, isNew] = m_bodies.try_emplace({&body, color});
    LitConvertedBody& converted = place->second;
    // A body that isn't taken leaves its empty entry behind, which answers the next request as
    // well.
    if (!isNew || !IsTaken(body)) return converted;

    const auto faces = body.faces();
    if (!faces) return converted;
    // The program's strips also step in when the tessellation fails. That can't double faces,
    // because AddTessellation returns false before it adds the first one.
    if (m_options.m_bImportGraphicData || !AddTessellation(body, *faces, color, converted))
        AddGraphics(*faces, color, converted);
    converted.m_mass = body.massProperties(1);
    return converted;
}

bool LitBodyConverter::IsTaken(const Body& body) const {
    // Being hidden is tested apart from the kind: a hidden sheet needs both options. Kinds other
    // than solid and sheet are left out whatever the options say.
    if (!body.isVisible() && !m_options.m_bImportNoShow) return false;
    const std::int32_t kind = body.kind();
    return kind == Body::Solid || (kind == Body::Sheet && m_options.m_bImportFreeFaces);
}

void LitBodyConverter::AddGraphics(const std::vector<const Face*>& faces, const Color& color,
                                   LitConvertedBody& converted) {
    // The index counts all faces, also those without strips, so that it still names the same face
    // of the body.
    for (std::size_t i = 0; i < faces.size(); ++i)
        if (const auto strips = faces[i]->strips())
            AddFace(i, *faces[i], color, MakeDrawable(*strips), converted);
}

bool LitBodyConverter::AddTessellation(const Body& body, const std::vector<const Face*>& faces,
                                       const Color& color, LitConvertedBody& converted) {
    // The chord goes back to metres, 0.1 mm being 0.0001, while the angle stays in radians.
    const auto tessellation = body.tessellate(m_fChord / MILLIMETRES_PER_METRE, m_fAngle);
    if (!tessellation || tessellation->vertices.empty()) return false;
    // The lists belong together by position, and the shorter one ends the loop.
    for (std::size_t i = 0; i < faces.size() && i < tessellation->faces.size(); ++i)
        AddFace(i, *faces[i], color, MakeDrawable(tessellation->faces[i], tessellation->vertices),
                converted);
    converted.m_fChordalError = float(m_fChord);
    return true;
}

void LitBodyConverter::AddFace(std::size_t index, const Face& face, const Color& color,
                               const sglRef<sglDrawable>& drawable, LitConvertedBody& converted) {
    if (!drawable) return;
    std::optional<Material> own = GetKnownMaterial(face.material());
    // The feature is asked only if the face has no known colour. What is left is the colour passed
    // in, which Convert took from the body or the part.
    if (const Feature* const feature = own ? nullptr : face.feature())
        own = GetKnownMaterial(feature->material());
    drawable->setStatelets(0, {GetMaterial(own ? GetColor(*own) : color), LightingStatelet(true)});
    converted.m_faces.push_back({std::uint32_t(index), drawable});
}

const sglRef<sglMaterial>& LitBodyConverter::GetMaterial(const Color& color) {
    // The first request for a colour creates an empty entry, which is filled below. Faces of equal
    // colour share one material, so a change to it would show on all of them.
    sglRef<sglMaterial>& material = m_materials[color];
    if (material) return material;
    constexpr GLenum SIDES = GL_FRONT_AND_BACK;
    const auto [red, green, blue, alpha] = color;
    material = sglMake<sglMaterial>();
    material->setDiffuse(float(red), float(green), float(blue), SIDES);
    material->setAlpha(float(alpha), SIDES);
    // From here on the values are fixed, since the colour holds none for them.
    material->setShininess(64, SIDES);
    material->setAmbient(0.2f, 0.2f, 0.2f, SIDES);
    material->setSpecular(1, 1, 1, SIDES);
    return material;
}
