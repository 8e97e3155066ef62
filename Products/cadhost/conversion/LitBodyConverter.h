#pragma once

#include "platform/CadInterface.h"
#include "sgl/geosets/sglDrawable.h"
#include "sgl/state/sglMaterial.h"

#include <array>
#include <map>
#include <optional>
#include <utility>
#include <vector>

struct LitBkOptions;

/// Nothing where the program names no colour.
std::optional<platform::cad::Material>
GetKnownMaterial(const std::optional<platform::cad::Material>& material);

/// A body as the document shows it.
struct LitConvertedBody {
    struct Face {
        /// Among all faces of the body.
        std::uint32_t m_nIndex;
        sglRef<sglDrawable> m_drawable;
    };
    /// Those that have triangles; none for a body that isn't taken over.
    std::vector<Face> m_faces;
    /// How far triangles may lie from the body, in millimetres; -1 where the program made them.
    float m_fChordalError = -1;
    std::optional<platform::cad::MassProperties> m_mass;
};

/// Makes triangle strips of bodies, with the colour of the face, its feature, the body or the part,
/// whichever is known first. A body is converted once for each colour of parts that it shows.
class LitBodyConverter {
public:
    /// Tolerances in millimetres and radians.
    LitBodyConverter(const LitBkOptions& options, double chord, double angle)
        : m_options(options), m_fChord(chord), m_fAngle(angle) {}

    const LitConvertedBody& Convert(const platform::cad::Body& body,
                                    const platform::cad::Material& partMaterial);

private:
    using Color = std::array<double, 4>;

    bool IsTaken(const platform::cad::Body& body) const;
    /// Appends the triangles that the program draws.
    void AddGraphics(const std::vector<const platform::cad::Face*>& faces, const Color& color,
                     LitConvertedBody& converted);
    /// The same with triangles made for this export. False when the program has none.
    bool AddTessellation(const platform::cad::Body& body,
                         const std::vector<const platform::cad::Face*>& faces, const Color& color,
                         LitConvertedBody& converted);
    void AddFace(std::size_t index, const platform::cad::Face& face, const Color& color,
                 const sglRef<sglDrawable>& drawable, LitConvertedBody& converted);
    const sglRef<sglMaterial>& GetMaterial(const Color& color);

    const LitBkOptions& m_options;
    const double m_fChord;
    const double m_fAngle;
    std::map<std::pair<const platform::cad::Body*, Color>, LitConvertedBody> m_bodies;
    std::map<Color, sglRef<sglMaterial>> m_materials;
};
