/*
 * Puts OpenGL into the state that a kind of drawing needs and takes it back afterwards. Much of it
 * works in pairs: an opening call pushes attributes or matrices and a closing call pops them, so
 * the two must balance. The camera and pixel set-ups share helpers that push an empty projection,
 * multiply a pick region and then the real projection onto it, and push the model view matrix
 * last. Further methods compute clip plane equations, size markers against the view of the scene
 * and ask what the context can do.
 */
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/draw/sglGeoDrawer.h"

#include <algorithm>
#include <cstdlib>

#include <GL/glu.h>

namespace {

/// How many units of the marker scale a gizmo measures.
constexpr float GIZMO_UNITS = 133.33f;

// The colour group holds blending, the logic operation and the draw buffer; the depth group holds
// the test, its function and its mask. State outside these groups, such as the read buffer, does
// not come back with glPopAttrib.
constexpr GLbitfield OVERLAY_STATE =
    GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_LIGHTING_BIT | GL_POLYGON_BIT;

LitRef<CLitMatRender>& SceneView() {
    static LitRef<CLitMatRender> view;
    return view;
}

// Of the viewport for which something is drawn; else what OpenGL draws to.
QSize GetTargetSize() {
    if (const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport())
        if (const QSize size = viewport->GetSize(); !size.isEmpty()) return size;
    GLint area[4] = {};
    glGetIntegerv(GL_VIEWPORT, area);
    return {area[2], area[3]};
}

/// The mirror image may be smaller than the window that it is for.
QSize GetDrawnSize(const QSize& size) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    const CLitRC* const rc = viewport ? viewport->GetRenderContext() : nullptr;
    const CLitGLFrameBuffer* const target = rc ? rc->GetTopFrameBuffer() : nullptr;
    // Without the first test, a missing target and a missing reflection buffer would compare equal
    // as null, and the size would be read through a null pointer.
    const bool mirrored = target && target == rc->GetFrameBuffer(LIT_BUFFER_REFLECTION);
    return mirrored ? QSize(target->GetWidth(), target->GetHeight()) : size;
}

// Leaves GL_PROJECTION selected with an identity matrix, which the callers multiply next. Only the
// viewport follows the smaller mirror image; projections keep counting in the size passed in.
void PushProjection(const QSize& size) {
    const QSize drawn = GetDrawnSize(size);
    glViewport(0, 0, drawn.width(), drawn.height());
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
}

// Leaves GL_MODELVIEW selected, so the projection has to be complete before this call.
void PushModelView() {
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
}

void LoadPixels(int height, const sglWindow& pixels, bool fromTop) {
    gluOrtho2D(pixels.left, pixels.right, pixels.bottom, pixels.top);
    if (fromTop) {
        // The flip sits in the projection, so the model view matrix can start at identity. With a
        // height of 600, y = 10 becomes -10 + 600 = 590, counted from the bottom.
        glTranslatef(0, float(height), 0);
        glScalef(1, -1, 1);
    }
    PushModelView();
}

sglWindow WholeWindow(const QSize& size) {
    return {0, double(size.width()), 0, double(size.height())};
}

// Both corners are counted from the top.
void PickRectangle(const QPoint& corner1, const QPoint& corner2, const QSize& size) {
    GLint whole[4] = {0, 0, size.width(), size.height()};
    // Has to be multiplied before the projection, since it stretches the region to fill the
    // viewport. OpenGL counts y from the bottom: corners (10, 20) and (30, 40) in a height of 600
    // give a centre of (20, 570) and a region of 20 by 20.
    gluPickMatrix((corner1.x() + corner2.x()) / 2.0,
                  size.height() - (corner1.y() + corner2.y()) / 2.0,
                  std::abs(corner2.x() - corner1.x()), std::abs(corner2.y() - corner1.y()), whole);
}

// A tile brings its own window and depth range, and the caller's window is then ignored. The
// result is multiplied onto the current matrix, which keeps a pick region loaded before it.
void MultiplyProjection(const CLitCamera& camera, const sglWindow& window) {
    const LitTile* const tile = LitTile::GetCurrent();
    const sglWindow& shown = tile ? tile->m_frustum : window;
    const double near = tile ? tile->m_dNear : camera.GetNear();
    const double far = tile ? tile->m_dFar : camera.GetFar();
    if (camera.IsPerspective())
        glFrustum(shown.left, shown.right, shown.bottom, shown.top, near, far);
    else
        glOrtho(shown.left, shown.right, shown.bottom, shown.top, near, far);
}

void PushCameraPlace(const CLitCamera& camera) {
    PushModelView();
    glLoadMatrixf(camera.GetFrame().GetInverseMatrix().data());
}

// Depth is tested but not written, so what is blended here cannot hide anything drawn later. The
// depth function is left to the callers.
void BlendOverScene() {
    glShadeModel(GL_SMOOTH);
    glCullFace(GL_BACK);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // Chosen before GL_COLOR_MATERIAL is enabled, because from that moment the current colour
    // overwrites the material properties selected here.
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
}

void SetCapability(GLenum capability, bool on) {
    on ? glEnable(capability) : glDisable(capability);
}

} // namespace

// Overlays

void CLitRenderer::BeginOverlay(bool front) {
    // PopRenderState has to close this. GL_ALWAYS lets the overlay cover the scene whatever its
    // depth.
    glPushAttrib(OVERLAY_STATE);
    glDisable(GL_LIGHTING);
    SetCapability(GL_CULL_FACE, !m_bTwoSided);
    BlendOverScene();
    glDepthFunc(GL_ALWAYS);
    SelectWindowBuffer(front ? GL_FRONT : GL_BACK);
}

// Closes either kind of overlay. The read buffer is in none of the pushed groups, so it is set
// back by hand; glPopAttrib then restores the draw buffer that was in use before.
void CLitRenderer::PopRenderState() {
    SelectWindowBuffer(GL_BACK);
    glPopAttrib();
}

// Unlike BeginOverlay, this keeps lighting as it finds it and lets nearer parts of the scene hide
// the overlay, because GL_LESS passes only what lies in front of the stored depth.
void CLitRenderer::BeginDepthTestedOverlay() {
    glPushAttrib(OVERLAY_STATE);
    SetCapability(GL_CULL_FACE, !m_bTwoSided);
    BlendOverScene();
    glDepthFunc(GL_LESS);
    SelectWindowBuffer(GL_BACK);
}

// Frame buffers have no front and back.
void CLitRenderer::SelectWindowBuffer(unsigned buffer) const {
    const CLitRC* const rc = GetRC();
    if (!rc || !rc->IsWindowTarget()) return;
    glDrawBuffer(buffer);
    glReadBuffer(buffer);
}

// Drawing the same shape twice restores the picture: 0x5A xor 0xFF is 0xA5, and 0xA5 xor 0xFF is
// 0x5A again. Both passes must reach the same pixels for that, hence GL_ALWAYS.
void BeginXorDrawing() {
    glPushAttrib(OVERLAY_STATE);
    glDisable(GL_BLEND);
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glDepthFunc(GL_ALWAYS);
    glDepthMask(GL_FALSE);
    glEnable(GL_COLOR_LOGIC_OP);
    glLogicOp(GL_XOR);
}

void EndXorDrawing() {
    glDisable(GL_COLOR_LOGIC_OP);
    glPopAttrib();
}

// Light and textures

void CLitRenderer::SetGlobalAmbientLight() {
    constexpr float ambient[] = {0.05f, 0.05f, 0.05f, 1};
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, ambient);
}

// Changes lighting state without saving it; SetupHeadlight pushes the attributes before it calls
// this.
void CLitRenderer::SetupSingleLight(const float (&ambient)[4], const float (&diffuse)[4],
                                    const float (&specular)[4]) const {
    glEnable(GL_LIGHTING);
    glEnable(GL_LIGHT0);
    for (int light = 1; light < 5; ++light)
        glDisable(GLenum(GL_LIGHT0 + light));
    glLightModeli(GL_LIGHT_MODEL_LOCAL_VIEWER, 0);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, m_bTwoSided);
    SetGlobalAmbientLight();
    glLightfv(GL_LIGHT0, GL_AMBIENT, ambient);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, diffuse);
    glLightfv(GL_LIGHT0, GL_SPECULAR, specular);

    constexpr float black[] = {0, 0, 0, 1};
    constexpr float white[] = {1, 1, 1, 1};
    constexpr float shine[] = {0.2f, 0.2f, 0.2f, 1};
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, black);
    glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, white);
    glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, shine);
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, black);
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, 60);
    // Once enabled, ambient and diffuse follow the current colour instead of the black and white
    // set above. Specular, emission and shininess keep their values.
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
}

// Leaves one pushed attribute group, with or without a camera, which has to be popped after
// drawing.
void CLitRenderer::SetupHeadlight() {
    glPushAttrib(GL_LIGHTING_BIT);
    constexpr float white[] = {1, 1, 1, 1};
    SetupSingleLight(white, white, white);
    if (const CLitCamera* const camera = GetCamera()) {
        const sglVec3f eye = camera->GetFrame().GetOrigin();
        // A fourth component of 0 makes this a direction and not a place. OpenGL transforms it by
        // the model view matrix current at this call, so that matrix has to be loaded before.
        const float direction[] = {eye.x, eye.y, eye.z, 0};
        glLightfv(GL_LIGHT0, GL_POSITION, direction);
    }
}

void CLitRenderer::ResetTextureUnits() {
    constexpr int units = 4;
    // Counts down so that unit 0 is the active one at the end. Where glActiveTexture is missing,
    // units 3 to 1 are skipped and only the single unit is reset.
    for (int unit = units - 1; unit >= 0; --unit) {
        if (sgl::glActiveTexture)
            sgl::glActiveTexture(GLenum(GL_TEXTURE0 + unit));
        else if (unit)
            continue;
        glMatrixMode(GL_TEXTURE);
        glLoadIdentity();
        glBindTexture(GL_TEXTURE_2D, 0);
        glDisable(GL_TEXTURE_2D);
    }
    glMatrixMode(GL_MODELVIEW);
}

void CLitRenderer::DisableTexGen() {
    for (const GLenum coordinate :
         {GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T, GL_TEXTURE_GEN_R, GL_TEXTURE_GEN_Q})
        glDisable(coordinate);
}

// A null camera stands for the renderer's own. If no projection can be set up, texture generation
// stays as it was.
void CLitRenderer::SetupProjectiveTexGen(CLitCamera* camera) {
    if (!(camera ? SetupProjectionForCamera(camera) : SetupCameraProjection())) return;
    sglMatrixf projection, modelView;
    glGetFloatv(GL_PROJECTION_MATRIX, projection.data());
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView.data());
    // From -1..1 to 0..1.
    constexpr sglMatrixf bias{{0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, 0.5f, 0, 0.5f, 0.5f, 0.5f, 1}};
    const sglMatrixf texture = bias * projection * modelView;
    constexpr GLenum coordinates[] = {GL_S, GL_T, GL_R, GL_Q};
    for (int row = 0; row < 4; ++row) {
        // Matrices are stored by columns, so row 0 consists of elements 0, 4, 8 and 12. OpenGL
        // multiplies an eye plane by the inverse of the model view matrix current at the call. The
        // camera's matrix is still loaded here, so it cancels modelView and leaves bias *
        // projection for eye coordinates; popping earlier would break this.
        const float plane[] = {texture[row], texture[4 + row], texture[8 + row], texture[12 + row]};
        glTexGeni(coordinates[row], GL_TEXTURE_GEN_MODE, GL_EYE_LINEAR);
        glTexGenfv(coordinates[row], GL_EYE_PLANE, plane);
        glEnable(GLenum(GL_TEXTURE_GEN_S + row));
    }
    PopProjectionAndModelView();
}

// Pixels

void CLitRenderer::Begin2D(int width, int height, bool fromTop, bool tiled) {
    // End2D undoes the matrices but not the clip planes switched off here. A caller that still
    // needs them brackets the drawing with SaveClipPlaneStates and ApplyClipPlaneStates.
    s_b2D = true;
    DisableClipPlanes();
    const QSize size(width, height);
    PushProjection(size);
    // The bottom right corner is the last pixel inside the area, so one is added to reach the
    // outer edge. An area of a single pixel would otherwise have no width.
    if (s_pickArea)
        PickRectangle(s_pickArea->topLeft(), s_pickArea->bottomRight() + QPoint(1, 1), size);
    const LitTile* const tile = tiled ? LitTile::GetCurrent() : nullptr;
    LoadPixels(height, tile ? tile->m_pixels : WholeWindow(size), fromTop);
}

void CLitRenderer::Begin2DInViewport(bool fromTop, bool tiled) {
    const QSize size = GetTargetSize();
    Begin2D(size.width(), size.height(), fromTop, tiled);
}

// Takes its region from the corners as they are, and looks neither at s_pickArea nor at the
// current tile.
void CLitRenderer::Begin2DPick(const QPoint& corner1, const QPoint& corner2, bool fromTop) {
    s_b2D = true;
    DisableClipPlanes();
    const QSize size = GetTargetSize();
    PushProjection(size);
    PickRectangle(corner1, corner2, size);
    LoadPixels(size.height(), WholeWindow(size), fromTop);
}

// s_b2D is a flag and not a count, so the end of an inner pair clears it for the outer one too.
void CLitRenderer::End2D() {
    s_b2D = false;
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
}

// Cameras

bool CLitRenderer::LoadCameraMatrices(const CLitCamera* camera, const QSize& size) {
    // Nothing is pushed when this returns false. After true, one PopProjectionAndModelView is due.
    if (!camera || size.isEmpty()) return false;
    PushProjection(size);
    sglWindow window = camera->GetFrustum();
    if (!camera->IsPerspective()) {
        // As wide as the target is for the height that the camera shows.
        const double aspect = double(size.width()) / size.height();
        // Half of the surplus width, taken off at both sides. In a target of 800 by 600, a window
        // 10 wide and 6 high should be 8 wide, so the excess is 1 on each side. A window that is
        // too narrow gives a negative excess and grows.
        const double excess =
            ((window.right - window.left) - aspect * (window.top - window.bottom)) / 2;
        window.left += excess;
        window.right -= excess;
    }
    MultiplyProjection(*camera, window);
    PushCameraPlace(*camera);
    return true;
}

// Owes the same pop as LoadCameraMatrices, but takes the size of the renderer's viewport and
// leaves the camera's frustum unchanged. The corners count only for GL_SELECT.
bool CLitRenderer::LoadCameraMatricesForPick(const CLitCamera* camera, unsigned renderMode,
                                             const QPoint& corner1, const QPoint& corner2) const {
    const QSize size = m_pViewport ? m_pViewport->GetSize() : QSize();
    if (!camera || size.isEmpty()) return false;
    PushProjection(size);
    if (renderMode == GL_SELECT) PickRectangle(corner1, corner2, size);
    MultiplyProjection(*camera, camera->GetFrustum());
    PushCameraPlace(*camera);
    return true;
}

bool CLitRenderer::SetupProjectionForCamera(const CLitCamera* camera) const {
    return LoadCameraMatricesForPick(camera, GL_RENDER, {}, {});
}

bool CLitRenderer::SetupNavigatorProjection(unsigned renderMode, const QPoint& corner1,
                                            const QPoint& corner2) const {
    return LoadCameraMatricesForPick(GetCamera(), renderMode, corner1, corner2);
}

bool CLitRenderer::SetupCameraProjection() const { return SetupProjectionForCamera(GetCamera()); }

void CLitRenderer::PopProjectionAndModelView() {
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
}

void CLitRenderer::CaptureCameraMatrices(const CLitCamera* camera, CLitMatRender& matrices) const {
    // The matrices passed in keep their content when no projection can be set up. Otherwise
    // Capture has to come before the pop, while the camera's matrices are still loaded.
    if (!SetupProjectionForCamera(camera)) return;
    matrices.Capture();
    matrices.SetClipRange(camera->GetNear(), camera->GetFar());
    PopProjectionAndModelView();
}

// Clip planes

void CLitRenderer::DisableClipPlanes() {
    for (int plane = 0; plane < 3; ++plane)
        glDisable(GLenum(GL_CLIP_PLANE0 + plane));
}

// Stores only whether each plane is on. OpenGL keeps the equations of disabled planes, so
// ApplyClipPlaneStates need not set them again.
CLitRenderer::ClipPlanes CLitRenderer::SaveClipPlaneStates() {
    ClipPlanes planes;
    for (std::size_t plane = 0; plane < planes.size(); ++plane)
        planes[plane] = glIsEnabled(GLenum(GL_CLIP_PLANE0 + plane));
    return planes;
}

void CLitRenderer::ApplyClipPlaneStates(const ClipPlanes& planes) const {
    for (std::size_t plane = 0; plane < planes.size(); ++plane)
        SetCapability(GLenum(GL_CLIP_PLANE0 + plane), planes[plane]);
}

// With the number of its clip plane.
template <class Visit>
void CLitRenderer::ForClippingPlanes(Visit visit) const {
    const CLitViewportManager* const manager = GetViewportManager();
    if (!manager) return;
    // Numbers run from 0 in the order of LitGetClipPlanes. Enabling and re-enabling both rely on
    // that order to mean the same plane.
    unsigned number = 0;
    for (const LitIClipPlane* const plane : LitGetClipPlanes(*manager))
        visit(number++, *plane);
}

// OpenGL keeps points whose value in the equation is not negative. For a normal (0, 0, 1), a place
// at z = 5 and a margin of 0.01, the last number is -4.99 with keepsFaces, so z from 4.99 up
// stays; without it the cut moves to 5.01. Flipping negates all four numbers and keeps the other
// side.
void CLitRenderer::EnableClipPlane(const LitIClipPlane& plane, unsigned number, bool flip,
                                   bool keepsFaces) const {
    if (!m_pViewport) return;
    const CLitCamera* const camera = GetCamera();
    const sglVec3f normal = LitGetKeptNormal(plane, camera),
                   place = plane.GetClipFrame().GetOrigin();
    const sglVec3d origin(place);
    const double margin = LitGetClipMargin(place, camera) * (keepsFaces ? 1 : -1);
    const double sign = flip ? -1 : 1;
    const double equation[] = {sign * normal.x, sign * normal.y, sign * normal.z,
                               sign * (margin - sglVec3d(normal).dot(origin))};
    glEnable(GLenum(GL_CLIP_PLANE0 + number));
    // The equation is transformed by the inverse of the model view matrix current now, so the
    // camera's matrix must already be loaded.
    glClipPlane(GLenum(GL_CLIP_PLANE0 + number), equation);
}

void CLitRenderer::EnableCuttingClipPlanes(bool flip) const {
    ForClippingPlanes(
        [&](unsigned number, const LitIClipPlane& plane) { EnableClipPlane(plane, number, flip); });
}

// Relies on equations set earlier, which OpenGL holds in the viewer's coordinates. After the view
// has moved, they have to be set anew by EnableCuttingClipPlanes.
void CLitRenderer::ReenableCuttingClipPlanes() const {
    ForClippingPlanes(
        [](unsigned number, const LitIClipPlane&) { glEnable(GLenum(GL_CLIP_PLANE0 + number)); });
}

void CLitRenderer::DrawItemsHonouringClip(const std::vector<CLitDraw*>& items) {
    const LitValue<CLitDC> former(*m_dc);
    m_dc->m_bLines = true;
    m_dc->m_nWidthFactor = 10;
    CLitDC::GetCurrent().Assign(*m_dc);
    const LitIClipPlane* first = nullptr;
    ForClippingPlanes([&](unsigned number, const LitIClipPlane& plane) {
        if (!number) first = &plane;
    });
    for (CLitDraw* const item : items) {
        // Handles belong to no assembly: no plane cuts them.
        const auto* const actor = dynamic_cast<const CLitActor*>(item);
        // Without any plane an actor is not whole, and plane 0 stays as it is. The state of plane
        // 0 is read before each item and restored after it, so an uncut item does not affect the
        // next.
        const bool whole = !actor || (first && !first->Cuts(*actor));
        const bool cut = glIsEnabled(GL_CLIP_PLANE0);
        if (whole) glDisable(GL_CLIP_PLANE0);
        // Keeps a colour set by one item from reaching the next.
        glPushAttrib(GL_CURRENT_BIT);
        item->Draw(&*m_dc);
        glPopAttrib();
        SetCapability(GL_CLIP_PLANE0, cut);
    }
    m_dc->Assign(*former);
}

// Markers

void CLitRenderer::BeginViewAlignedAt(const sglVec3f& point) {
    // The viewer's frame, moved to the point with its axes kept, makes what is drawn next face the
    // screen. EndViewAligned pops it and needs GL_MODELVIEW to be selected.
    CLitMatRender current;
    current.Capture();
    CLitFrame frame = current.GetModelViewFrame();
    frame.SetOrigin(point);
    frame.PushGLMatrix();
}

void CLitRenderer::EndViewAligned() { glPopMatrix(); }

// Prefers what the current renderer has captured for its frame. Otherwise the view given to
// SetSceneView serves, which may be null.
const CLitMatRender* CLitRenderer::GetSceneView() {
    const CLitRenderer* const renderer = CLitDC::GetCurrent().GetRenderer();
    if (renderer && renderer->m_frameMatrices->IsCaptured()) return renderer->m_frameMatrices.get();
    return SceneView().get();
}

void CLitRenderer::SetSceneView(const LitRef<CLitMatRender>& view) { SceneView() = view; }

// Measures how long the wanted number of pixels is at the current origin and divides by the units
// of a gizmo. With a size of 100 and a pixel ratio of 2, 200 pixels that span 40 units there give
// 40 / 133.33 = 0.3. Returns 1 when the matrices cannot be captured.
float CLitRenderer::GetMarkerScale() {
    CLitMatRender current;
    if (!current.Capture()) return 1.0f;
    const CLitMatRender& scene = GetSceneView() ? *GetSceneView() : current;
    // The current origin, carried over through the viewer's coordinates, which both share.
    const sglVec3f seen = current.GetModelViewFrame().PointToLocal({});
    const sglVec3f place = scene.GetProjected(scene.GetModelViewFrame().PointToGlobal(seen), false);
    const float pixels = float(CLitPreferences::GetInstance().GetGizmosSize()) *
                         CLitDC::GetCurrent().GetPixelRatio();
    const float scale = scene.UnProjectVector(place, {pixels, 0, 0}, false).length() / GIZMO_UNITS;
    const LitTile* const tile = LitTile::GetCurrent();
    return tile ? scale * std::min(tile->m_fSizeScale, tile->m_fLineScale) : scale;
}

void CLitRenderer::SmoothLines() {
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    if (mode != GL_SELECT) glEnable(GL_LINE_SMOOTH);
}

// A stipple is 32 rows of 4 bytes, so i / 4 is the row. Rows alternate between 0x55 and 0xAA,
// which puts a set bit above a clear one.
const std::uint8_t* GetCheckerStipple() {
    static const auto pattern = [] {
        std::array<std::uint8_t, 128> rows;
        for (std::size_t i = 0; i < rows.size(); ++i)
            rows[i] = i / 4 % 2 ? 0xAA : 0x55;
        return rows;
    }();
    return pattern.data();
}

const std::uint8_t* GetHatchStipple() {
    static const auto pattern = [] {
        std::array<std::uint8_t, 128> rows;
        // Rows go 0x11, 0x22, 0x44, 0x88 and start again: one bit in four, moved by one place per
        // row, makes diagonal lines.
        for (std::size_t i = 0; i < rows.size(); ++i)
            rows[i] = std::uint8_t(0x11 << i / 4 % 4);
        return rows;
    }();
    return pattern.data();
}

// Null entries are skipped; any other drawable must have a state set 0, which is dereferenced.
void CLitRenderer::CallDrawables(const Drawables& drawables) {
    sglGeoDrawer drawer;
    for (const sglRef<sglDrawable>& drawable : drawables)
        if (drawable) drawer.draw(*drawable, *drawable->getStateSet(0));
}

// What the context can

CLitShaderProgram* CLitRenderer::GetProgram(int kind) const {
    CLitRC* const rc = GetRC();
    return rc && GetViewportManager() ? rc->GetShaderManager().GetProgram(kind) : nullptr;
}

// Frame buffers count as full colour without a query. Otherwise the bits of the channels are added
// up: 8 + 8 + 8 = 24 is enough, 5 + 6 + 5 = 16 is not.
bool CLitRenderer::HasFullColorTarget() const {
    const CLitRC* const rc = GetRC();
    if (!rc) return false;
    if (rc->UsesFrameBuffers()) return true;
    int bits = 0;
    for (const GLenum channel : {GL_RED_BITS, GL_GREEN_BITS, GL_BLUE_BITS}) {
        GLint count = 0;
        glGetIntegerv(channel, &count);
        bits += count;
    }
    return bits >= 24;
}

bool CLitRenderer::CanUseAuxBuffer() const {
    const CLitRC* const rc = GetRC();
    if (rc && rc->UsesFrameBuffers() && rc->IsWindowTarget()) return true;
    return HasFullColorTarget() && CLitPreferences::GetInstance().GetHardwareSupportAuxBuffer();
}

bool CLitRenderer::CanRenderToTexture() const {
    const CLitRC* const rc = GetRC();
    return rc && rc->GetSupport().m_bFrameBuffers && rc->GetSupport().m_bRectangleTextures;
}

// Needs the buffer as well as the program, and through GetProgram a viewport manager too.
bool CLitRenderer::CanRenderPickingBuffer() const {
    const CLitRC* const rc = GetRC();
    return rc && rc->GetFrameBuffer(LIT_BUFFER_PICKING) && GetProgram(LIT_PROGRAM_PICKING);
}
