/*
 * Paints a translucent box between two corners with fixed-function OpenGL, along with its edges,
 * guides and numbers. drawImpl sets up blending, depth and line state, then calls DrawFaces,
 * DrawEdges, DrawAxisGuides and DrawValues in that order; they rely on that state, and the
 * attributes pushed before are popped after the last of them. They read m_corners, which drawImpl
 * may replace for the length of one call. The labels for the numbers are made on first use and
 * then kept.
 */
#include "engine/measurements/distances/LitDrawActorBBox.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <QScopedValueRollback>

#include <GL/gl.h>

namespace {

constexpr int BOX_CORNERS = 8;
// Labels 0 to 2 belong to the edges along x, y and z, so these two fill the remaining places of
// m_labels.
constexpr std::size_t BOX_AREA_LABEL = 3, BOX_VOLUME_LABEL = 4;

// Colours are set per vertex, so a lower endAlpha makes the line fade out; this needs the smooth
// shading that drawImpl turns on. The stipple state is left as set, for the next call or the final
// pop.
void DrawBoxLine(const sglVec3f& from, const sglVec3f& to, const CLitColor& color,
                 std::uint8_t endAlpha, bool dotted) {
    dotted ? glEnable(GL_LINE_STIPPLE) : glDisable(GL_LINE_STIPPLE);
    glBegin(GL_LINES);
    ApplyColorGL(color);
    glVertex3fv(from.data());
    ApplyColorGL(CLitColor(color.GetColorRef(), endAlpha));
    glVertex3fv(to.data());
    glEnd();
}

} // namespace

CLitDrawActorBBox::CLitDrawActorBBox() {
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet()});
}

// Takes the appearance but not the labels; GetLabel makes those when they are needed.
void CLitDrawActorBBox::CopyFrom(const CLitModifiable& source) {
    CLitDrawComponent::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawActorBBox*>(&source))
        LitBoxData::operator=(*other);
    setDirty(SGL_DIRTY_BOUND);
}

void CLitDrawActorBBox::SetCorners(const sglVec3f& first, const sglVec3f& second) {
    m_corners = {first, second};
    setDirty(SGL_DIRTY_BOUND);
}

// Index 5 is binary 101: x and z come from the second corner, y from the first. A set bit means
// the second corner, not the larger coordinate, as the corners may be in any order.
sglVec3f CLitDrawActorBBox::GetCorner(int index) const {
    return {m_corners[index & 1].x, m_corners[index >> 1 & 1].y, m_corners[index >> 2 & 1].z};
}

// Covers the box alone; guides and dimension lines reach beyond it.
void CLitDrawActorBBox::computeBound() {
    m_bound = CLitBBox(m_corners[0], m_corners[1]);
    clearBoundDirty();
}

void CLitDrawActorBBox::drawImpl(const sglTexCoordList&) {
    const CLitDC& dc = CLitDC::GetCurrent();
    const CLitViewport* const viewport = dc.GetViewport();
    // Leaves before the push, so that push and pop stay paired. At zero opacity nothing is drawn
    // for selection either.
    if (!viewport || !viewport->GetCamera() || m_nOpacity == 0) return;
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_CURRENT_BIT |
                 GL_LIGHTING_BIT | GL_LINE_BIT | GL_POLYGON_BIT);
    for (const GLenum capability : {GL_LIGHTING, GL_CULL_FACE, GL_TEXTURE_2D})
        glDisable(capability);
    glShadeModel(GL_SMOOTH);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // The faces are translucent, so they mustn't enter the depth buffer and hide what is drawn
    // after them.
    glDepthMask(GL_FALSE);
    glDepthFunc(GL_LEQUAL);
    glLineWidth(ScreenToDrawnPixels(1));
    glLineStipple(qRound(ScreenToDrawnPixels(1)), LitMarkLook::DOTTED);
    CLitRenderer::SmoothLines();

    const float scale = CLitRenderer::GetMarkerScale();
    // Puts the real corners back on return, so the marker cube below lasts for this call only.
    const QScopedValueRollback corners(m_corners);
    constexpr float MARK_SIZE = 15;
    if (m_bFirstCornerOnly)
        m_corners[1] = m_corners[0] + sglVec3f{MARK_SIZE, MARK_SIZE, MARK_SIZE} * scale;
    // Drawn once more for a selection or a highlight, the faces would hide what is in the box. What
    // is seen through them is left to the mouse.
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    // When picking, edges and shown numbers are still drawn, and it is by these that the box can
    // be hit.
    if (dc.m_nPass == LIT_PASS_ORDINARY && mode != GL_SELECT) DrawFaces();
    DrawEdges(*viewport);
    if (m_axisMark) DrawAxisGuides(*m_axisMark, 200 * scale);
    // Half of a number would read as another one.
    CLitRenderer::DisableClipPlanes();
    // Comes last because faces, edges and guides should still be cut by the clip planes.
    if (viewport->GetVornic()) DrawValues(*viewport->GetVornic(), 20 * scale);
    glPopAttrib();
}

void CLitDrawActorBBox::DrawFaces() const {
    // The box of a part touches the part's faces.
    glEnable(GL_POLYGON_OFFSET_FILL);
    // Negative values pull the faces towards the viewer, so that they win over part faces in the
    // same plane.
    glPolygonOffset(-1, -2);
    // The two opacities multiply: a face alpha of 32 in a box at 128 gives 32 * 128 / 255 = 16.
    ApplyColorGL(CLitColor(m_faceColor.GetColorRef(),
                           std::uint8_t(m_faceColor.m_nAlpha * m_nOpacity / 255)));
    glBegin(GL_QUADS);
    for (int axis = 0; axis < 3; ++axis) {
        // The bits of the two other axes. For x they are 2 and 4, so one face has corners 0, 2, 6,
        // 4 and the opposite one 1, 3, 7, 5. The order walks round the rim; with v before u | v
        // swapped, the quad would cross itself. Opposite faces wind alike, which is harmless as
        // culling is off.
        const int u = 1 << (axis + 1) % 3, v = 1 << (axis + 2) % 3;
        for (const int side : {0, 1 << axis})
            for (const int corner : {0, u, u | v, v})
                glVertex3fv(GetCorner(side | corner).data());
    }
    glEnd();
}

void CLitDrawActorBBox::DrawEdges(const CLitViewport& viewport) const {
    CLitMatRender current;
    current.Capture();
    const CLitFrame eye = current.GetModelViewFrame();
    // Tells whether the viewer is on the outer side of the face through this corner across the
    // axis. With the corner at x = 1 and its opposite at 0, a viewer at 5 gives (5 - 1) * 1 = 4,
    // so it faces him; one at 0.5 gives -0.5. Without perspective the direction of view replaces
    // the viewer's place. Zero counts as facing, so a flat box gets solid lines.
    const auto facesViewer = [&](int corner, int axis) {
        const sglVec3f point = GetCorner(corner);
        const sglVec3f toViewer =
            viewport.GetCamera()->IsPerspective() ? eye.GetOrigin() - point : eye.GetZAxis();
        return toViewer[axis] * (point[axis] - GetCorner(corner ^ 1 << axis)[axis]) >= 0;
    };
    // The face's alpha isn't used here, so the edges stay stronger than the faces.
    const CLitColor color = CLitDrawLineStyle::GetPassColor({std::uint8_t(m_faceColor.m_nRed / 2),
                                                             std::uint8_t(m_faceColor.m_nGreen / 2),
                                                             std::uint8_t(m_faceColor.m_nBlue / 2)},
                                                            float(m_nOpacity) / 255);
    for (int axis = 0; axis < 3; ++axis)
        for (int corner = 0; corner < BOX_CORNERS; ++corner) {
            // Starting only where the bit is clear visits each of the twelve edges once, four per
            // axis.
            if (corner & 1 << axis) continue;
            // An edge is seen when at least one of the two faces that meet in it is.
            const bool seen =
                facesViewer(corner, (axis + 1) % 3) || facesViewer(corner, (axis + 2) % 3);
            DrawBoxLine(GetCorner(corner), GetCorner(corner | 1 << axis), color, color.m_nAlpha,
                        !seen);
        }
}

void CLitDrawActorBBox::DrawAxisGuides(int axis, float length) const {
    constexpr std::uint8_t FAR_ALPHA = 50;
    const CLitColor colors[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
    for (int corner = 0; corner < BOX_CORNERS; ++corner) {
        const sglVec3f point = GetCorner(corner);
        sglVec3f end = point;
        // Leads away from the opposite corner: between x = 1 and x = 4 a length of 10 ends at -9
        // and 14. In a flat box all guides go the positive way.
        end[axis] += point[axis] < GetCorner(corner ^ 1 << axis)[axis] ? -length : length;
        DrawBoxLine(point, end, colors[axis], FAR_ALPHA, true);
    }
}

CLitDrawDimension& CLitDrawActorBBox::GetLabel(std::size_t index, CLitVornic& core) {
    constexpr int TEXT_ALPHA = 100;
    LitRef<CLitDrawDimension>& label = m_labels[index];
    if (!label) {
        label = LitMake<CLitDrawDimension>();
        label->SetVornic(&core);
        label->m_nBackground = LIT_BACKGROUND_NONE;
        label->m_nAttachKind = LIT_ATTACH_MODEL;
        label->m_BorderStyle->m_bShowLine = label->m_bSelectionBar = false;
    }
    // Renewed in each call, unlike the settings above, because opacity and paper sizes may change
    // while the label is kept.
    label->SetTextAlpha(std::uint8_t(TEXT_ALPHA * m_nOpacity / 255));
    if (const CLitPaperOutputManager* const paper = core.GetPaperOutputManager())
        label->TakePaperSizes(*paper);
    return *label;
}

void CLitDrawActorBBox::DrawValues(CLitVornic& core, float distance) {
    const CLitUnitManager* const units = core.GetUnitManager();
    if (!units) return;
    const auto show = [&](std::size_t index, const sglVec3f& point, const QString& text) {
        CLitDrawDimension& label = GetLabel(index, core);
        label.SetTextPosition(point);
        label.m_shown = text;
        label.draw({});
    };
    const sglVec3f &first = m_corners[0], size = m_corners[1] - first;
    for (int axis = 0; axis < 3; ++axis) {
        // The switch shows all three lengths, the mask single ones: 5 gives x and z.
        if (!m_bShowQuotation && !(m_nShownEdges & 1 << axis)) continue;
        // Level dimensions lie beside the face of the first corner, the upright one off its edge.
        const sglVec3f aside{axis == 0 ? 0 : -std::copysign(distance, size.x),
                             axis == 1 ? 0 : -std::copysign(distance, size.y), 0};
        // The sign of the size turns the offset away from the box. For size (4,2,3) and distance
        // 1, x moves by (0,-1,0), y by (-1,0,0) and z by (-1,-1,0); with -4 along x, y would move
        // by (1,0,0).
        const LitSpan edge{first, GetCorner(1 << axis)};
        GetLabel(std::size_t(axis), core).m_line = {
            edge, {edge.m_from + aside, edge.m_to + aside}, false};
        show(std::size_t(axis), edge.GetMiddle() + aside, FormatMeasure(*units, edge));
    }
    // Sizes are signed, hence the absolute values: (-4,2,-3) has area 8 and volume 24.
    const double area = std::abs(double(size.x) * size.y);
    if (m_bShowSurface)
        show(BOX_AREA_LABEL, first + sglVec3f{size.x / 2, size.y / 2, 0},
             units->GetComputedUnit(CLitUnit::LIT_UNIT_AREA).FormatValue(area, true));
    if (m_bShowVolume)
        show(BOX_VOLUME_LABEL, first + size * 0.5f,
             units->GetComputedUnit(CLitUnit::LIT_UNIT_VOLUME)
                 .FormatValue(area * std::abs(size.z), true));
}
