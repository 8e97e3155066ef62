#include "engine/annotations/labels/LitPixelGrid.h"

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
    const double tolerance = across.x / 100;
    const bool upright = std::abs(across.y) < tolerance && std::abs(upwards.x) < tolerance &&
                         std::abs(upwards.y - across.x) < tolerance;
    if (!upright) return {};
    const auto pixel = float(length / across.x);
    return LitPixelGrid({float(std::round(origin.x) - origin.x) * pixel,
                         float(std::round(origin.y) - origin.y) * pixel * up},
                        pixel, flip);
}

void LitPixelGrid::MultiplyMatrix() const {
    glTranslatef(m_corner.x, m_corner.y, 0);
    glScalef(m_fPixel, m_bFlip ? -m_fPixel : m_fPixel, m_fPixel);
}
