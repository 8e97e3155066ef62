/*
 * Draws the marks laid over a grid: axes, origin, corner ticks, scale bar and crosshair, and the
 * highlight and measures for dragging a corner. The drawing is immediate OpenGL in the grid's own
 * coordinates, where the grid lies at z = 0 and fills m_rect. Labels go through DrawGridText, and
 * lengths first through FormatGridLength, which applies the scale of m_frame. While m_dragStart is
 * set, DrawAxes leaves its names out, and DrawDragLabels needs it for the old outline.
 */
#include "engine/actors/axes/LitGLShapes.h"
#include "engine/actors/grid/LitDrawGrid.h"
#include "engine/annotations/labels/LitOverlayTexts.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>

#include <GL/gl.h>

// What makes a grid readable: axes, corners, scale and crosshair.

namespace {

constexpr int GRID_MARK_SHADE = 105, GRID_MARK_ALPHA = 150;
constexpr unsigned short GRID_DASHES = 0xF0F0, GRID_DOTS = 0x3333;

void DrawGridText(const sglVec3f& point, const QString& text, const CLitColor& color) {
    constexpr int HEIGHT = 12;
    DrawTextAt(CLitDC::GetCurrent().GetViewport(), point, text, color, HEIGHT, false, true);
}

/// Of a length in the grid's coordinates, which have the scale of the product that it stands in.
QString FormatGridLength(const CLitFrame& grid, double length) {
    // The X axis stands for the scale in both directions: if its length is 0.001, a length of 500
    // is shown as 0.5.
    length *= grid.GetXAxis().length();
    const CLitKUnitManager* const units =
        CLitDC::GetCurrent().GetViewport()->GetVornic()->GetUnitManager();
    return units ? units->GetLengthUnit().FormatValue(length, true) : QString::number(length);
}

CLitColor MakeOpaque(CLitColor color) {
    color.m_nAlpha = 255;
    return color;
}

/// The point of the plane that is seen where this one is, or as near as labels stay readable.
sglVec3f KeepLabelInWindow(const CLitMatRender& view, const sglVec3f& point) {
    // The right side keeps 100 pixels free for the text, the other sides 10. Where a screen pixel
    // is one drawn pixel, a window 800 wide holds x between 10 and 700. In a window too narrow for
    // both, the left margin wins.
    const float margin = ScreenToDrawnPixels(10), textWidth = ScreenToDrawnPixels(100);
    const sglVec3f seen = view.GetProjected(point, false);
    const float x = std::max(margin, std::min(seen.x, float(view.GetWidth()) - textWidth));
    const float y = std::max(margin, std::min(seen.y, float(view.GetHeight()) - margin));
    if (x == seen.x && y == seen.y) return point;
    // The pixel at depths 0 and 1 gives a ray, whose crossing with the grid's plane is the new
    // place. A point that needed no clamping has already been returned unchanged, even if it lies
    // off the plane.
    const sglVec3f near = view.GetUnProjected({x, y, 0}, false);
    return IntersectAxisWithCoordinatePlane({near, view.GetUnProjected({x, y, 1}, false) - near},
                                            2);
}

} // namespace

CLitColor CLitDrawGrid::GetTextColor() const {
    CLitColor color = Darken(210, 210, 172, 255);
    // Set after Darken, so the result has this alpha whatever Darken returned.
    color.m_nAlpha = 100;
    return color;
}

void CLitDrawGrid::DrawDragHighlight() const {
    const auto corners = m_rect.GetCorners();
    SetGLColor(Darken(128, 128, 128, 15));
    DrawVertices(GL_QUADS, {corners[0], corners[1], corners[2], corners[3]});
}

void CLitDrawGrid::DrawAxes() const {
    for (int axis = 0; axis < 2; ++axis) {
        // The X axis runs along y = 0, so it shows only if the rectangle reaches that line: with y
        // from 2 to 5 it is skipped. The same goes for the Y axis and x = 0.
        if (m_rect.m_min[1 - axis] > 0 || m_rect.m_max[1 - axis] < 0) continue;
        const auto at = [axis](float place) {
            sglVec3f point;
            point[axis] = place;
            return point;
        };
        const float from = m_rect.m_min[axis], to = m_rect.m_max[axis];
        SetGLColor(Darken(GRID_MARK_SHADE, GRID_MARK_SHADE, GRID_MARK_SHADE, GRID_MARK_ALPHA));
        glLineWidth(ScreenToDrawnPixels(2.5f));
        // Solid above zero and dashed below: a range of -3 to 5 gives a solid line from 0 to 5 and
        // a dashed one from -3 to 0, while 2 to 5 gives just a solid one.
        if (to > 0) DrawVertices(GL_LINES, {at(std::max(from, 0.0f)), at(to)});
        if (from < 0) {
            const LitLineStipple dashed(GRID_DASHES);
            DrawVertices(GL_LINES, {at(from), at(std::min(to, 0.0f))});
        }
        if (!m_dragStart && m_bDisplayAxisName && !(axis && m_bSingleAxis))
            DrawGridText(at(to), axis ? m_labelY : m_labelX, GetTextColor());
    }
}

void CLitDrawGrid::DrawOrigin() const {
    glEnable(GL_POINT_SMOOTH);
    glPointSize(ScreenToDrawnPixels(8));
    SetGLColor(Darken(0, 0, 0, GRID_MARK_ALPHA));
    DrawVertices(GL_POINTS, {sglVec3f{}});
}

void CLitDrawGrid::DrawCornerTicks() const {
    const auto corners = m_rect.GetCorners();
    // OpenGL accepts no change of line width between glBegin and glEnd, so it is set first.
    glLineWidth(ScreenToDrawnPixels(2.5f));
    glBegin(GL_LINES);
    // The corners go around the rectangle, so the neighbours of corner 0 are 1 and 3, never the
    // opposite 2. Each tick covers a tenth of its side and fades out, since its far end has alpha
    // 0.
    for (std::size_t i = 0; i < corners.size(); ++i)
        for (const std::size_t neighbour : {(i + 1) % 4, (i + 3) % 4}) {
            SetGLColor(Darken(GRID_MARK_SHADE, GRID_MARK_SHADE, GRID_MARK_SHADE, GRID_MARK_ALPHA));
            glVertex3fv(corners[i].data());
            SetGLColor(Darken(GRID_MARK_SHADE, GRID_MARK_SHADE, GRID_MARK_SHADE, 0));
            glVertex3fv((corners[i] + (corners[neighbour] - corners[i]) / 10).data());
        }
    glEnd();
}

void CLitDrawGrid::DrawDragLabels() const {
    // Call this only while m_dragStart is set. Each value stands at the middle of its side: for a
    // rectangle from (0, 0) to (4, 2), "x min" is at (0, 1) and "y max" at (2, 2).
    const auto [low, high] = m_rect;
    const sglVec2f middle = (low + high) / 2;
    const auto label = [&](const char* name, float value, float x, float y) {
        if (m_bDisplayAxisName)
            DrawGridText({x, y, 0}, QLatin1String(name) + FormatGridLength(m_frame, value),
                         Darken(210, 210, 172, 255));
    };
    label("x min = ", low.x, low.x, middle.y);
    label("y min = ", low.y, middle.x, low.y);
    label("x max = ", high.x, high.x, middle.y);
    label("y max = ", high.y, middle.x, high.y);

    const auto corners = m_dragStart->GetCorners();
    glLineWidth(ScreenToDrawnPixels(1));
    SetGLColor(Darken(GRID_MARK_SHADE, GRID_MARK_SHADE, GRID_MARK_SHADE, GRID_MARK_ALPHA));
    const LitLineStipple dotted(GRID_DOTS);
    DrawVertices(GL_LINE_LOOP, {corners[0], corners[1], corners[2], corners[3]});
}

// In the lower right corner; with perspective no length holds for the whole picture.
void CLitDrawGrid::DrawScaleBar(const CLitMatRender& view, double step) const {
    const CLitCamera* const camera = CLitDC::GetCurrent().GetViewport()->GetCamera();
    if (!camera || camera->IsPerspective()) return;
    const float pixel = ScreenToDrawnPixels(1);
    const sglVec3f corner{float(view.GetWidth()) - 50 * pixel, 10 * pixel, 0.5f};
    const sglVec3f right = view.GetUnProjected(corner, false);
    // The bar grows to the left from its fixed right end, along the X axis of the view, so it lies
    // level on the screen. Its length is one step in the grid's coordinates; FormatGridLength
    // scales only the text.
    const sglVec3f left = right - view.GetModelViewFrame().GetXAxis().normalized() * float(step);
    const sglVec3f lift = view.UnProjectVector(corner, {0, 4 * pixel, 0}, false);
    DrawGridText((left + right) / 2 + lift, FormatGridLength(m_frame, step),
                 Darken(210, 210, 172, 255));
    SetGLColor(m_color);
    glLineWidth(3 * pixel);
    DrawVertices(GL_LINES, {right, left});
}

void CLitDrawGrid::DrawCrosshair(const CLitMatRender& view, const LitGridRect& area,
                                 const sglVec3f& point) const {
    if (!m_rect.Contains(point)) return;
    const sglVec3f foot{point.x, point.y, 0};
    glLineWidth(ScreenToDrawnPixels(1));
    SetGLColor(MakeOpaque(m_color));
    {
        // The line to the plane is dashed when the point lies below it, like the negative parts of
        // the axes; 0xFFFF leaves no gaps.
        const LitLineStipple below(point.z < 0 ? GRID_DASHES : 0xFFFF);
        DrawVertices(GL_LINES, {point, foot});
    }
    glLineWidth(ScreenToDrawnPixels(2));
    SetGLColor(MakeOpaque(Darken(100, 100, 50, 255)));
    DrawVertices(GL_LINES, {{point.x, m_rect.m_min.y, 0},
                            {point.x, m_rect.m_max.y, 0},
                            {m_rect.m_min.x, point.y, 0},
                            {m_rect.m_max.x, point.y, 0}});

    const CLitFrame eye = view.GetModelViewFrame();
    // Taken along the axes of the view, so the text moves aside by the same amount on the screen
    // from wherever the grid is seen.
    const sglVec3f offset =
        (eye.GetXAxis() * 8 + eye.GetYAxis() * 4) * CLitRenderer::GetMarkerScale();
    for (int axis = 0; axis < (m_bSingleAxis ? 1 : 2); ++axis) {
        // At the farther end of the line on which the coordinate is the point's.
        const int along = 1 - axis;
        // For the x label this compares y: with an area from 0 to 10 and a point at y = 3, the
        // label goes to y = 10, away from the point.
        const float middle = (area.m_min[along] + area.m_max[along]) / 2;
        sglVec3f place = foot;
        place[along] = point[along] < middle ? area.m_max[along] : area.m_min[along];
        place = m_bNoClip ? place + offset : KeepLabelInWindow(view, place + offset);
        DrawGridText(m_bSingleAxis ? place / 2 : place,
                     (axis ? m_labelY : m_labelX).toLower() + QStringLiteral(" = ") +
                         FormatGridLength(m_frame, point[axis]),
                     MakeOpaque(Darken(150, 150, 100, 255)));
    }
}
