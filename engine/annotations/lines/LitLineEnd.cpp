/*
 * Draws the symbols at line ends from one table of outlines at size 1, tessellated when the table
 * is first used. A shape number picks the table entry and decides whether the symbol lies along
 * the line or faces the viewer. Draw turns the size on the sheet into local units, orients the
 * plane, then fills the triangles and traces the outline through DrawPrimitive, so that a
 * collecting batch can take them.
 */
#include "engine/annotations/lines/LitLineEnd.h"

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitDrawComponent.h"
#include "engine/scene/drawn/LitPaperScale.h"

#include <array>
#include <numbers>

#include <GL/gl.h>

namespace {

using EndOutline = std::vector<sglVec3f>;

struct EndShape {
    EndShape(std::int32_t label, EndOutline outline)
        : m_nLabel(label),
          m_outline(std::move(outline)),
          m_triangles(TessellateContours({m_outline})) {}

    std::int32_t m_nLabel;
    // Declared before the triangles, which are tessellated from this member: the constructor's
    // parameter has been moved from by then.
    EndOutline m_outline;
    std::vector<sglVec3f> m_triangles;
};

/// The points are given in 1/`units` of the shape's size.
EndOutline ScaleOutline(float units, std::initializer_list<sglVec2f> points) {
    EndOutline outline;
    for (const sglVec2f& point : points)
        outline.push_back({point.x / units, point.y / units, 0});
    return outline;
}

EndOutline MakeRoundOutline(float radius) {
    constexpr int SIDES = 64;
    EndOutline outline;
    for (int i = 0; i < SIDES; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / SIDES;
        outline.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
    }
    return outline;
}

EndOutline MakeSinusOutline(float sign) {
    EndOutline outline =
        ScaleOutline(8, {{4, 2}, {4, 4}, {1, 4}, {-2, -2}, {-4, -2}, {-4, -4}, {-1, -4}, {2, 2}});
    for (sglVec3f& point : outline)
        point.y *= sign;
    return outline;
}

// The shape number is the index, so the order of the rows must match LitLineEndShape. A negative
// number becomes a huge std::size_t and, like one past the end, gets the empty shape in row 0. The
// reference stays valid, since the table is static.
const EndShape& GetEndShape(std::int32_t shape) {
    // clang-format off
    static const std::array<EndShape, 17> shapes{{
        {11067, {}},
        {11107, ScaleOutline(2, {{-2, -1}, {-2, 1}, {0, 0}})},
        {11108, ScaleOutline(2, {{0, 0}, {-2, 1}, {-1, 0}, {-2, -1}})},
        {11109, ScaleOutline(4, {{0, 0}, {-4, 2}, {-1, 0}, {-4, -2}})},
        {11110, ScaleOutline(2, {{0, 1}, {1, 0}, {0, -1}, {-1, 0}})},
        {11111, MakeRoundOutline(0.5f)},
        {11112, ScaleOutline(24, {{-6, 12}, {-12, 12}, {-3, 0}, {-12, -12}, {-6, -12}, {0, -4},
                                  {6, -12}, {12, -12}, {3, 0}, {12, 12}, {6, 12}, {0, 4}})},
        {11174, ScaleOutline(16, {{8, 1}, {2, 1}, {5, 4}, {4, 5}, {1, 2}, {1, 8}, {-1, 8}, {-1, 2},
                                  {-4, 5}, {-5, 4}, {-2, 1}, {-8, 1}, {-8, -1}, {-2, -1}, {-5, -4},
                                  {-4, -5}, {-1, -2}, {-1, -8}, {1, -8}, {1, -2}, {4, -5}, {5, -4},
                                  {2, -1}, {8, -1}})},
        {11175, ScaleOutline(8, {{4, 1}, {1, 1}, {1, 4}, {-1, 4}, {-1, 1}, {-4, 1}, {-4, -1},
                                 {-1, -1}, {-1, -4}, {1, -4}, {1, -1}, {4, -1}})},
        {11276, ScaleOutline(2, {{-1, 1}, {-1, -1}, {1, -1}, {1, 1}})},
        {11209, ScaleOutline(10, {{-5, 1}, {-5, -1}, {5, -1}, {5, 1}})},
        {11210, MakeSinusOutline(1)},
        {11211, MakeSinusOutline(-1)},
        {11212, MakeRoundOutline(0.25f)},
        {21009, ScaleOutline(40, {{-40, -9}, {-40, 9}, {0, 0}})},
        {-1, ScaleOutline(2, {{-2, 0}, {-2, 1}, {0, 0}})},
        {-1, ScaleOutline(2, {{-2, -1}, {-2, 0}, {0, 0}})},
    }};
    // clang-format on
    return shapes[std::size_t(shape) < shapes.size() ? std::size_t(shape) : 0];
}

} // namespace

// Both strokes of the style must exist, even when it has no border, because their colours and the
// border's width are read in any case.
LitLineEnd::LitLineEnd(std::int32_t shape, const CLitDrawLineStyle& style, float opacity)
    : m_fSize(style.m_fShapeSize),
      m_bOwnColors(true),
      m_fillColor(style.m_pLineStroke->m_color),
      m_borderColor(style.m_pBorderStroke->m_color),
      m_fOpacity(opacity),
      m_bBorder(style.m_bBorder),
      m_fBorderWidth(style.m_pBorderStroke->m_fWidth) {
    SetShape(shape);
}

// Assigning m_nShape directly would leave m_bFaceViewer as it was for the previous shape.
void LitLineEnd::SetShape(std::int32_t shape) {
    m_nShape = shape;
    m_bFaceViewer = FacesViewer(shape);
}

bool LitLineEnd::FacesViewer(std::int32_t shape) {
    return shape == LIT_END_NONE || (shape >= LIT_END_RHOMBUS && shape <= LIT_END_SMALL_ROUND);
}

std::span<const sglVec3f> LitLineEnd::GetOutline(std::int32_t shape) {
    return GetEndShape(shape).m_outline;
}

std::int32_t LitLineEnd::GetLabelId(std::int32_t shape) { return GetEndShape(shape).m_nLabel; }

CLitFrame LitLineEnd::MakeFrame(const sglVec3f& tip, const sglVec3f& direction) {
    const sglVec3f x = direction.length() > 0 ? direction.normalized() : sglVec3f{1, 0, 0};
    CLitFrame frame;
    // The length is the sine of the angle between the line and Z. Within 30 degrees of Z that axis
    // is a poor guide for the frame, so Y takes over.
    if (x.cross({0, 0, 1}).length() > 0.5f)
        frame.SetFromXAndZAxes(tip, x, {0, 0, 1});
    else
        frame.SetFromXAndYAxes(tip, x, {0, 1, 0});
    return frame;
}

CLitFrame LitLineEnd::Orient(const CLitFrame& eye, bool faceViewer) {
    if (faceViewer) return {{}, eye.GetXAxis(), eye.GetYAxis()};
    // At right angles to both the line and the view, which turns the plane to the viewer as far as
    // a fixed X allows. A view along Z gives (0, 0, 1) x (1, 0, 0) = (0, 1, 0).
    const sglVec3f across = eye.GetZAxis().normalized().cross({1, 0, 0});
    // Seen end on, any plane through the line will do.
    return across.length() > 1e-6f ? CLitFrame({}, {1, 0, 0}, across) : CLitFrame();
}

void LitLineEnd::DrawAt(const CLitFrame& frame) const {
    frame.PushGLMatrix();
    Draw();
    glPopMatrix();
}

void LitLineEnd::Draw() const {
    const EndShape& shape = GetEndShape(m_nShape);
    if (shape.m_outline.empty()) return;
    CLitFrame eye;
    const float pixel = CLitDrawComponent::ComputeScreenScaleFactor(eye, {});
    const float length = PaperToDrawnPixels(m_fSize) * pixel * eye.GetXAxis().length();
    // Takes the points by value, because scaling must not touch the shared table.
    const auto draw = [length](GLenum primitive, std::vector<sglVec3f> points) {
        for (sglVec3f& point : points)
            point *= length;
        DrawPrimitive(primitive, points);
    };
    Orient(eye, m_bFaceViewer).PushGLMatrix();
    // The line bit brings back width and stipple, the polygon bit face culling.
    glPushAttrib(GL_LINE_BIT | GL_POLYGON_BIT);
    // The outlines in the table run in either direction, so culling could drop some of the fills.
    glDisable(GL_CULL_FACE);
    if (m_bOwnColors) ApplyColorGL(CLitDrawLineStyle::GetPassColor(m_fillColor, m_fOpacity));
    draw(GL_TRIANGLES, shape.m_triangles);
    // Comes after the fill, so that the outline lies on top of the fill's edge.
    if (m_bBorder) {
        if (m_bOwnColors) ApplyColorGL(m_borderColor, m_fOpacity);
        float width = ScreenToDrawnPixels(m_fBorderWidth);
        ClampLineWidth(width);
        glLineWidth(width);
        glDisable(GL_LINE_STIPPLE);
        CLitRenderer::SmoothLines();
        draw(GL_LINE_LOOP, shape.m_outline);
    }
    glPopAttrib();
    glPopMatrix();
}
