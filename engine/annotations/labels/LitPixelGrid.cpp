/*
 * Finds out from OpenGL's matrices how the current XY plane falls on the viewport's pixels, so
 * that drawing can keep to whole pixels and be skipped outside the target. Find projects the
 * origin and a step along each axis. The grid holds for the matrices, viewport, tile and scissor
 * box of that moment and must be found again when they change.
 */
#include "engine/annotations/labels/LitPixelGrid.h"

#include "engine/render/gl/LitTile.h"
#include "sgl/sglMatrix.h"

#include <GL/gl.h>

std::optional<LitPixelGrid> LitPixelGrid::Find(float length, bool flip) {
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    if (mode != GL_RENDER) return {};
    sglMatrixd projection, modelView;
    GLint area[4] = {};
    glGetDoublev(GL_PROJECTION_MATRIX, projection.data());
    glGetDoublev(GL_MODELVIEW_MATRIX, modelView.data());
    glGetIntegerv(GL_VIEWPORT, area);
    const auto project = [&](double x, double y) {
        const sglVec4<double> clip = projection * (modelView * sglVec4<double>{x, y, 0, 1});
        return sglVec2d{(clip.x / clip.w + 1) * area[2] / 2, (clip.y / clip.w + 1) * area[3] / 2};
    };

    const float up = flip ? -1 : 1;
    const sglVec2d origin = project(0, 0);
    const sglVec2d across = project(length, 0) - origin, upwards = project(0, up * length) - origin;
    // An edge-on or mirrored plane makes this zero or less, which no absolute value is below. It
    // is refused, and the division by across.x is never by zero.
    const double tolerance = across.x / 100;
    const bool upright = std::abs(across.y) < tolerance && std::abs(upwards.x) < tolerance &&
                         std::abs(upwards.y - across.x) < tolerance;
    if (!upright) return {};
    const auto pixel = float(length / across.x);
    // An origin at pixel 12.3 has its corner at 12; with pixels 0.5 long that is -0.15 in the
    // current coordinates.
    const sglVec2d corner{std::round(origin.x), std::round(origin.y)};
    QRectF target(0, 0, area[2], area[3]);
    if (const LitTile* const tile = LitTile::GetCurrent()) {
        const sglWindow& taken = tile->m_taken;
        target &= QRectF(QPointF(taken.left * area[2], taken.bottom * area[3]),
                         QPointF(taken.right * area[2], taken.top * area[3]));
    }
    if (glIsEnabled(GL_SCISSOR_TEST)) {
        GLint box[4] = {};
        glGetIntegerv(GL_SCISSOR_BOX, box);
        // The scissor box counts from the window's corner, the projected points from the
        // viewport's.
        target &= QRectF(box[0] - area[0], box[1] - area[1], box[2], box[3]);
    }
    return LitPixelGrid(
        {float(corner.x - origin.x) * pixel, float(corner.y - origin.y) * pixel * up}, pixel, flip,
        target.translated(-corner.x, -corner.y));
}

// Rectangles that merely touch at an edge do not count.
bool LitPixelGrid::Shows(const QRectF& pixels) const {
    return pixels.left() < m_target.right() && pixels.right() > m_target.left() &&
           pixels.top() < m_target.bottom() && pixels.bottom() > m_target.top();
}

bool LitPixelGrid::ShowsAround(const QRectF& area, double margin) const {
    const auto toPixels = [this](const QPointF& point) {
        return QPointF(point.x() - m_corner.x, (point.y() - m_corner.y) * (m_bFlip ? -1 : 1)) /
               m_fPixel;
    };
    // With flip the height comes out negative, and Shows needs ordered edges.
    return Shows(QRectF(toPixels(area.topLeft()), toPixels(area.bottomRight()))
                     .normalized()
                     .adjusted(-margin, -margin, margin, margin));
}

void LitPixelGrid::MultiplyMatrix() const {
    // The corner is a length in the old coordinates, so the shift must come before the scaling.
    glTranslatef(m_corner.x, m_corner.y, 0);
    glScalef(m_fPixel, m_bFlip ? -m_fPixel : m_fPixel, m_fPixel);
}
