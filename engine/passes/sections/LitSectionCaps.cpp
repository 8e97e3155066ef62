/*
 * Closes the cross-sections that a plane leaves open, with the stencil buffer as a counter. The
 * constructor measures in the plane's coordinates how far the hatching spreads, FindSolids selects
 * the sections, and Draw sets up the state and hands them to DrawCap, together or one at a time.
 * DrawCap counts windings, fills where the count isn't 0, adds lines there and sets the counts
 * back to 0. The next cap relies on that, since Draw clears the stencil just once. The helpers
 * leave OpenGL's state changed, because Draw pushes it before and pops it after.
 */
#include "engine/passes/sections/LitSectionCaps.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/drawn/LitActorMesh.h"

#include <numbers>

#include <GL/gl.h>

namespace {

constexpr std::uint32_t DIAGONAL_DEGREES = 45;
/// On each side of a cap's middle, whatever a document asks for.
constexpr int MOST_HATCH_LINES = 2000;

void CoverArea(const CLitBBox& area) { glRectf(area.min.x, area.min.y, area.max.x, area.max.y); }

// Front faces add 1 and back faces take 1 away. A solid's outline gives 1 and a bore in it -1,
// together 0, which stays open; two overlapping solids give 2, which is closed. The counter must
// wrap: seen from the plane's other side the signs swap, and 1 becomes 255 in 8 bits, still not 0,
// where clamping would lose it.
void CountWindings(std::span<const LitPartSection* const> sections) {
    glStencilFunc(GL_ALWAYS, 0, ~0u);
    glEnable(GL_CULL_FACE);
    for (const GLenum culled : {GL_BACK, GL_FRONT}) {
        glCullFace(culled);
        glStencilOp(GL_KEEP, GL_KEEP, culled == GL_BACK ? GL_INCR_WRAP : GL_DECR_WRAP);
        for (const LitPartSection* const section : sections) {
            glVertexPointer(3, GL_FLOAT, 0, section->m_fan.data());
            glDrawArrays(GL_TRIANGLES, 0, GLsizei(section->m_fan.size()));
        }
    }
    glDisable(GL_CULL_FACE);
}

} // namespace

LitSectionCaps::LitSectionCaps(const CLitCuttingPlane& plane, const CLitBBox& model,
                               const Style& style)
    : m_plane(plane), m_model(model), m_style(style) {
    if (m_model.isEmpty()) return;
    m_model.Transform(plane.GetLocalFrame().GetInverseMatrix());
    m_fHatched = m_model.GetSize().x + m_model.GetSize().y;
    CLitBBox cut;
    for (const LitPartSection& section : plane.GetSections())
        if (section.IsCapped()) cut.Merge(section.m_box);
    if (cut.isEmpty()) return;
    // What is cut of a large model may be small. Halved, so that the lines stay where they are
    // while the plane is moved.
    const float size = cut.GetSize().x + cut.GetSize().y;
    // With 1000 for the model and 30 for the cut, this goes through 500, 250 and 125 to 62.5, the
    // first that isn't above 120. Each halving puts a new line between two old ones. For a size of
    // 0 it would go on down to 0, and no lines would be left.
    while (size > 0 && m_fHatched > 4 * size)
        m_fHatched /= 2;
}

LitSectionCaps::Sections LitSectionCaps::FindSolids() const {
    Sections solids;
    const CLitSceneManager& scene = *m_plane.GetVornic()->GetSceneManager();
    for (const LitPartSection& section : m_plane.GetSections())
        // The lens draws with some of the parts only.
        if (section.IsCapped() && scene.IsRegistered(section.m_part.get()))
            solids.push_back(&section);
    return solids;
}

void LitSectionCaps::Draw(const Sections& solids) const {
    const LitSectionSettings& settings = m_plane.GetSettings();
    if (solids.empty()) return;

    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT |
                 GL_POLYGON_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glEnableClientState(GL_VERTEX_ARRAY);
    m_plane.GetLocalFrame().PushGLMatrix();
    glDisable(GL_LIGHTING);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glDepthMask(GL_TRUE);
    glDepthFunc(GL_LESS);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // Behind faces that lie in the plane, by as much as rounded vertices may tilt either: a whole
    // pixel's slope would put the cap of a thin sheet behind the sheet's other side.
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1.0f / 32, 1);
    glEnable(GL_STENCIL_TEST);
    glStencilMask(~0u);
    glClearStencil(0);
    glClear(GL_STENCIL_BUFFER_BIT);

    // A count of 0 means no hatching. An angle setting of 30 gives lines at 75 degrees, or at 45
    // without m_bAdvanced.
    const CappingHatch common{
        m_style.m_bHatched ? settings.m_nHatch : 0, settings.m_lineColor, settings.m_nLineThickness,
        DIAGONAL_DEGREES + (m_style.m_bAdvanced ? settings.m_nHatchAngle : 0), m_model.GetCenter()};
    const bool byActor = m_style.m_bHatched && m_style.m_bAdvanced && settings.m_bHatchByActor;
    CLitColor plain = settings.m_cappingColor;
    plain.m_nAlpha = m_style.m_nAlpha;
    // Colours or hatching by actor need a count for each solid alone. Otherwise all share one
    // count and one fill, which joins overlapping solids.
    if (byActor || m_style.m_bActorColors) {
        CLitMaterial material;
        for (const LitPartSection* const& section : solids) {
            CappingHatch hatch = common;
            if (byActor) ApplyActorHatch(*section->m_part, hatch);
            CLitColor color = plain;
            if (m_style.m_bActorColors) {
                color = section->m_part->GetMaterial(material).m_diffuse;
                color.m_nAlpha = std::uint8_t(color.m_nAlpha * m_style.m_nAlpha / 255);
            }
            DrawCap({&section, 1}, color, hatch);
        }
    } else {
        DrawCap(solids, plain, common);
    }
    glPopMatrix();
    glPopClientAttrib();
    glPopAttrib();
}

// Starts from the plane's hatching and replaces what the mesh has set to something other than the
// FIRST_ values. The angle is added instead: 45 and a mesh's 20 give 65. Actors that aren't meshes
// get just their own centre.
void LitSectionCaps::ApplyActorHatch(CLitActor& part, CappingHatch& hatch) const {
    hatch.m_center = m_plane.GetLocalFrame().PointToLocal(part.GetWorldBound().GetCenter());
    const auto* const mesh = dynamic_cast<const CLitActorMesh*>(&part);
    if (!mesh) return;
    if (mesh->GetHatchPlane() != CLitActorMesh::FIRST_HATCH_PLANE)
        hatch.m_nCount = mesh->GetHatchPlane();
    if (mesh->GetHatchThickness() != CLitActorMesh::FIRST_HATCH_THICKNESS)
        hatch.m_nThickness = mesh->GetHatchThickness();
    if (mesh->GetHatchColor() != CLitActorMesh::FIRST_HATCH_COLOR)
        hatch.m_color = mesh->GetHatchColor();
    hatch.m_nAngle += mesh->GetHatchAngle();
}

// The stencil buffer is 0 before and after.
void LitSectionCaps::DrawCap(std::span<const LitPartSection* const> sections,
                             const CLitColor& color, const CappingHatch& hatch) const {
    if ((color.m_nAlpha < 255) != m_style.m_bTranslucent) return;
    CLitBBox area;
    for (const LitPartSection* const section : sections)
        area.Merge(section->m_box);
    // The margin lets the rectangle reach the counted pixels at the rim despite rounding. One left
    // out would keep its count and spoil the next cap.
    area.Inflate(area.GetDiagonal() / 20);

    // Hidden parts must count too, or the windings would be incomplete.
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    CountWindings(sections);

    const bool isLined = m_style.m_bHatched && m_plane.GetSettings().m_bLineShown;
    const bool isDrawnOn = hatch.m_nCount || isLined;
    // What is hidden of the cap leaves the stencil, and so gets no lines.
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glStencilFunc(GL_NOTEQUAL, 0, ~0u);
    // Failing the depth test sets the count to 0. If no lines follow, passing does so as well, and
    // this one fill also clears the counts.
    glStencilOp(GL_KEEP, GL_ZERO, isDrawnOn ? GL_KEEP : GL_ZERO);
    glEnable(GL_DEPTH_TEST);
    if (m_style.m_bTranslucent) glEnable(GL_BLEND);
    SetColor(color, color.m_nAlpha);
    CoverArea(area);
    if (!isDrawnOn) return;

    glDisable(GL_DEPTH_TEST);
    glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    // The cap stays as opaque as it is.
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);
    glEnable(GL_BLEND);
    glEnable(GL_LINE_SMOOTH);
    if (hatch.m_nCount) DrawHatch(area, hatch, color.m_nAlpha);
    if (isLined) DrawCuttingLine(sections);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    // Clears the counts that were kept for the lines, without touching the picture.
    glStencilOp(GL_KEEP, GL_ZERO, GL_ZERO);
    CoverArea(area);
}

// The lines are placed from hatch.m_center, so they stay put when the area changes. If it lies 11
// across from the area's middle and the spacing is 4, the remainder is -1, and the third line from
// there, at 11, runs through it.
void LitSectionCaps::DrawHatch(const CLitBBox& area, const CappingHatch& hatch,
                               std::uint8_t alpha) const {
    const float spacing = m_fHatched / float(hatch.m_nCount);
    if (!(spacing > 0)) return;
    const float angle = float(hatch.m_nAngle % 360) * std::numbers::pi_v<float> / 180;
    const sglVec3f along{std::cos(angle), std::sin(angle), 0}, across{-along.y, along.x, 0};
    const float reach = area.GetDiagonal() / 2;
    // The point of the lines that is nearest to the middle of the area.
    const sglVec3f middle =
        area.GetCenter() +
        across * std::remainder(across.dot(hatch.m_center - area.GetCenter()), spacing);
    const int lines = int(std::min(reach / spacing + 1, float(MOST_HATCH_LINES)));

    glLineWidth(float(std::max(hatch.m_nThickness - 1, 1)) * m_style.m_fLineScale);
    SetColor(hatch.m_color, alpha);
    glBegin(GL_LINES);
    for (int line = -lines; line <= lines; ++line)
        for (const float end : {-reach, reach})
            glVertex3fv((middle + across * (float(line) * spacing) + along * end).data());
    glEnd();
}

// All across its width, a line has the depth of its middle: drawn later, with the plane, it would
// lose what lies on a slanted cap.
void LitSectionCaps::DrawCuttingLine(std::span<const LitPartSection* const> sections) const {
    const LitSectionSettings& settings = m_plane.GetSettings();
    glLineWidth(float(settings.m_nLineThickness) * m_style.m_fLineScale);
    // Three components set the alpha to 1, so the line is opaque on translucent caps too.
    // m_fBrightness isn't applied.
    glColor3ub(settings.m_lineColor.m_nRed, settings.m_lineColor.m_nGreen,
               settings.m_lineColor.m_nBlue);
    for (const LitPartSection* const section : sections) {
        glVertexPointer(3, GL_FLOAT, 0, section->m_ends.data());
        glDrawArrays(GL_LINES, 0, GLsizei(section->m_ends.size()));
    }
}

void LitSectionCaps::SetColor(const CLitColor& color, std::uint8_t alpha) const {
    const float scale = m_style.m_fBrightness / 255;
    glColor4f(color.m_nRed * scale, color.m_nGreen * scale, color.m_nBlue * scale, alpha / 255.0f);
}
