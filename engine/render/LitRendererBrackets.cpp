/*
 * Switches the current context between pixel coordinates, viewer-aligned coordinates and those of
 * the scene, and measures sizes that stay constant on the screen. Each 2D beginning pushes one
 * projection and one modelview matrix, which End2D pops. Since s_b2D is a flag and not a count,
 * these pairs aren't meant to be nested.
 */
#include "engine/render/LitRenderer.h"

#include "engine/annotations/LitMatRender.h"
#include "engine/settings/LitPreferences.h"

#include <cstdlib>

#include <GL/glu.h>

namespace {

/// How many units of the marker scale a gizmo measures.
constexpr float GIZMO_UNITS = 133.33f;

LitRef<CLitMatRender>& SceneView() {
    static LitRef<CLitMatRender> view;
    return view;
}

struct Area {
    GLint x = 0, y = 0, width = 0, height = 0;

    static Area OfViewport() {
        Area area;
        // Writes four integers from x on, so the members must stay together in this order.
        glGetIntegerv(GL_VIEWPORT, &area.x);
        return area;
    }
};

// Multiplies onto the projection that PushProjection has reset, so that a pick matrix can go in
// between. From the top, y is negated first and then moved: at a height of 600, 10 becomes 590.
// The other order would give -610.
void LoadPixels(int width, int height, bool fromTop) {
    gluOrtho2D(0, width, 0, height);
    if (fromTop) {
        glTranslatef(0, float(height), 0);
        glScalef(1, -1, 1);
    }
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
}

void PushProjection(int width, int height) {
    CLitRenderer::DisableClipPlanes();
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
    glViewport(0, 0, width, height);
}

} // namespace

const CLitMatRender* CLitRenderer::GetSceneView() { return SceneView().get(); }

void CLitRenderer::SetSceneView(const LitRef<CLitMatRender>& view) { SceneView() = view; }

void CLitRenderer::Begin2D(int width, int height, bool fromTop, bool) {
    s_b2D = true;
    PushProjection(width, height);
    LoadPixels(width, height, fromTop);
}

void CLitRenderer::Begin2DInViewport(bool fromTop, bool) {
    const Area area = Area::OfViewport();
    Begin2D(area.width, area.height, fromTop);
}

void CLitRenderer::Begin2DPick(const QPoint& corner1, const QPoint& corner2, bool fromTop) {
    s_b2D = true;
    const Area area = Area::OfViewport();
    PushProjection(area.width, area.height);
    GLint whole[4] = {0, 0, area.width, area.height};
    // OpenGL counts y from the bottom: corners at 100 and 140 in a height of 600 give a centre at
    // 480.
    gluPickMatrix((corner1.x() + corner2.x()) / 2, area.height - (corner1.y() + corner2.y()) / 2,
                  std::abs(corner2.x() - corner1.x()), std::abs(corner2.y() - corner1.y()), whole);
    LoadPixels(area.width, area.height, fromTop);
}

void CLitRenderer::End2D() {
    s_b2D = false;
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
}

// The current frame keeps its axes, which are the viewer's, and gets a new origin. Multiplied onto
// the modelview matrix, it cancels the rotation.
void CLitRenderer::BeginViewAlignedAt(const sglVec3f& point) {
    CLitMatRender current;
    current.Capture();
    CLitFrame frame = current.GetModelViewFrame();
    frame.SetOrigin(point);
    frame.PushGLMatrix();
}

void CLitRenderer::EndViewAligned() { glPopMatrix(); }

void CLitRenderer::DisableClipPlanes() {
    for (int plane = 0; plane < 3; ++plane)
        glDisable(GLenum(GL_CLIP_PLANE0 + plane));
}

// Projects the current origin with the scene's matrices, then turns the gizmos' size in pixels at
// that depth into a length. For 120 pixels, one unit is the length of 0.9 pixels.
float CLitRenderer::GetMarkerScale() {
    CLitMatRender current;
    if (!current.Capture()) return 1.0f;
    const CLitMatRender& scene = GetSceneView() ? *GetSceneView() : current;
    // The current origin, carried over through the viewer's coordinates, which both share.
    const sglVec3f seen = current.GetModelViewFrame().PointToLocal({});
    const sglVec3f place = scene.GetProjected(scene.GetModelViewFrame().PointToGlobal(seen), false);
    const auto pixels = float(CLitPreferences::GetInstance().GetGizmosSize());
    return scene.UnProjectVector(place, {pixels, 0, 0}, false).length() / GIZMO_UNITS;
}

void CLitRenderer::SmoothLines() {
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    if (mode != GL_SELECT) glEnable(GL_LINE_SMOOTH);
}
