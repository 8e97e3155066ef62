#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitProp.h"

#include <QApplication>
#include <QScopedValueRollback>

#include <cmath>

#include <GL/gl.h>

// What the camera shows: planes, target, rectangles, the whole scene.

namespace {

/// The farthest depth over the nearest. Any more, and surfaces far away couldn't be told apart.
constexpr double MOST_DEPTHS = 1000;

CLitBBox ToCamera(CLitBBox box, const CLitCamera& camera) {
    if (!box.isEmpty()) box.Transform(camera.GetFrame().GetInverseMatrix());
    return box;
}

/// Where a pixel lies in a picture, as a point before the eye: at depth 1 with perspective, else on
/// the eye's own plane.
sglVec3f GetRay(const CLitCamera& camera, const QPointF& pixel, const QSize& size) {
    const sglWindow& window = camera.GetFrustum();
    const double unit = camera.IsPerspective() ? 1 / camera.GetNear() : 1;
    const double x = window.left + (window.right - window.left) * pixel.x() / size.width();
    const double y = window.top - (window.top - window.bottom) * pixel.y() / size.height();
    return {float(x * unit), float(y * unit), camera.IsPerspective() ? -1.0f : 0.0f};
}

/// Where it lies before the camera. Empty for what is beside the picture.
CLitBBox GetBoxInPicture(CLitActor& actor, const CLitCamera& camera) {
    CLitBBox box = ToCamera(actor.GetWorldBound(), camera);
    if (box.isEmpty()) return box;
    if (camera.IsPerspective()) {
        if (box.min.z >= 0) return CLitBBox();
        box.max.z = std::min(box.max.z, box.min.z * 0.001f);
    }
    // Measured on the near plane; the near side of the box reaches farthest out.
    const sglWindow& window = camera.GetFrustum();
    const double scale = camera.IsPerspective() ? camera.GetNear() / -box.max.z : 1;
    const double farScale = camera.IsPerspective() ? camera.GetNear() / -box.min.z : 1;
    const auto isOutside = [&](double low, double high, double from, double to) {
        return std::min(low * scale, low * farScale) > to ||
               std::max(high * scale, high * farScale) < from;
    };
    const bool isBeside = isOutside(box.min.x, box.max.x, window.left, window.right) ||
                          isOutside(box.min.y, box.max.y, window.bottom, window.top);
    return isBeside ? CLitBBox() : box;
}

CLitBBox GetGizmosBoundIn(CLitViewport* viewport) {
    const CLitKSelectionManager* const selections =
        viewport ? viewport->GetSelectionManager() : nullptr;
    if (!selections) return CLitBBox();
    LitValue<CLitDC> dc;
    dc->SetViewport(viewport);
    return selections->GetGizmosBound(*dc);
}

} // namespace

// Boxes in the camera's coordinates; what lies before it has a negative z.

CLitBBox CLitNavigator::GetSceneBox(const CLitCamera& camera) const {
    const CLitViewportManager* const manager = m_pViewport ? m_pViewport->GetManager() : nullptr;
    return manager ? ToCamera(manager->ComputeVisibleBoxes().m_all, camera) : CLitBBox();
}

// Of the parts that the picture shows.
CLitBBox CLitNavigator::GetBoxInSight(const CLitCamera& camera) const {
    CLitBBox sight;
    const CLitViewportManager* const manager = m_pViewport ? m_pViewport->GetManager() : nullptr;
    if (!manager) return sight;
    for (CLitActor* const actor : manager->GetVisibilitySet(LIT_MODE_SHOWN))
        if (!actor->IsSpecialActor() && !actor->IsTarget() && IsSeen(*actor))
            sight.Merge(GetBoxInPicture(*actor, camera));
    return sight;
}

// Of what is to be seen of it.
bool CLitNavigator::GetSelectionBox(CLitBBox& box) const {
    const CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    if (!core || !core->GetSelectionManager()) return false;
    std::vector<CLitKAssyGroup*> objects = core->GetSelectionManager()->GetSelectedGroups();
    std::erase_if(objects, [](CLitKAssyGroup* object) { return !IsBranchSeen(*object); });
    box = LitGetBoxToShow(*m_pViewport->GetManager(), objects);
    return !box.isEmpty();
}

bool CLitNavigator::MissesScene() const {
    return m_camera && m_pViewport && !m_pViewport->GetSize().isEmpty() &&
           !m_pViewport->GetManager()->ComputeMeshBox().isEmpty() &&
           GetBoxInSight(*m_camera).isEmpty();
}

bool CLitNavigator::ShowsNotes() const {
    const auto isInPicture = [this](CLitActor* actor) {
        return actor->IsPublication() && IsSeen(*actor) &&
               (actor->Is2dOverlay() || !GetBoxInPicture(*actor, *m_camera).isEmpty());
    };
    return std::ranges::any_of(m_pViewport->GetManager()->GetVisibilitySet(LIT_MODE_SHOWN),
                               isInPicture);
}

// Planes and target

void CLitNavigator::UpdateClipPlanes() {
    if (m_camera) FitClipPlanes(*m_camera);
}

void CLitNavigator::FitClipPlanes(CLitCamera& camera) {
    CLitBBox box = GetSceneBox(camera);
    if (box.isEmpty()) return;
    // Gizmos have their size for the camera that the user looks through.
    if (&camera == m_camera.get()) box.Merge(ToCamera(GetGizmosBoundIn(m_pViewport), camera));
    const double front = -box.max.z, back = -box.min.z;
    if (!camera.IsPerspective()) {
        // Nobody sees where the eye is, and so what lies behind it is shown too.
        const double margin = box.GetDiagonal() / 2;
        // The planes around a mere point would be one.
        if (margin > 1e-6 * std::abs(back)) camera.SetNearFar(front - margin, back + margin);
        return;
    }
    if (back <= 0) return;
    const double near = std::max(front - 0.01 * (back - front), back / MOST_DEPTHS);
    camera.SetNearFar(near / 2, back * 1.5);
}

void CLitNavigator::ExtendClipPlanes(const CLitBBox& bound) {
    if (!m_camera) return;
    const CLitBBox box = ToCamera(bound, *m_camera);
    if (box.isEmpty() || box.min.z >= 0) return;
    const double far = std::max(m_camera->GetFar(), double(-box.min.z));
    const double near =
        box.max.z < 0 ? std::min(m_camera->GetNear(), double(-box.max.z)) : far / MOST_DEPTHS;
    m_camera->SetNearFar(near, far);
}

// Without perspective nobody sees where the eye is. What the view turns around lies before it.
void CLitNavigator::StepOutOfScene() {
    const CLitBBox scene = GetSceneBox(*m_camera);
    if (m_camera->IsPerspective() || scene.isEmpty() || scene.max.z < 0) return;
    const sglVec3f target = m_camera->GetTargetPosition();
    CLitFrame frame = m_camera->GetFrame();
    frame.Translate(frame.GetZAxis() * (scene.max.z + scene.GetDiagonal() / 2));
    m_camera->SetFrame(frame);
    m_camera->SetTargetPosition(target);
    m_bBoxesValid = false;
    UpdateClipPlanes();
}

// Into the middle of the selection, or of what is to be seen.
void CLitNavigator::UpdateTargetDistance() {
    const CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    if (!m_camera || !core) return;
    if (m_buttons == Qt::NoButton) CenterTarget();
    // A drag keeps its pivot.
    if (m_buttons != Qt::NoButton || (core->GetKeyframer() && core->GetKeyframer()->IsRunning()))
        return;
    if (!m_bBoxesValid) {
        CLitBBox selection;
        m_sight =
            GetSelectionBox(selection) ? ToCamera(selection, *m_camera) : GetBoxInSight(*m_camera);
        m_bBoxesValid = true;
    }
    if (m_sight.isEmpty()) return;
    const float front = m_camera->IsPerspective() ? std::min(m_sight.max.z, 0.0f) : m_sight.max.z;
    const float middle = (m_sight.min.z + front) / 2;
    if (middle < 0) m_camera->SetTargetDistance(-middle);
}

// Camera actors and views look at the target: beside the view axis it would turn them.
void CLitNavigator::CenterTarget() {
    const sglVec3f target = m_camera->GetFrame().PointToLocal(m_camera->GetTargetPosition());
    if (std::hypot(target.x, target.y) > 1e-4f * std::abs(target.z))
        m_camera->SetTargetDistance(target.z);
}

std::optional<sglVec3f> CLitNavigator::FindSurface(const QPoint& pixel) const {
    m_pViewport->CatchUp();
    sglVec3f surface;
    if (!m_pViewport->ReadPointAtPixel(pixel, surface)) return {};
    return surface;
}

// Of what is to be seen there, or of the target.
double CLitNavigator::GetDepthAt(const QPoint& pixel) const {
    const std::optional<sglVec3f> surface = FindSurface(pixel);
    return surface ? -m_camera->GetFrame().PointToLocal(*surface).z : m_camera->GetTargetDistance();
}

// Zoom to a place

void CLitNavigator::SetFieldOfView(CLitCamera& camera, double fieldOfView) const {
    if (m_pViewport)
        camera.SetFieldOfView(fieldOfView, m_pViewport->GetPaperAspect(),
                              m_pViewport->GetSeenZoom(), m_pViewport->GetPanFraction());
}

// The camera moves sideways and never turns: a front view stays one.
void CLitNavigator::Rescale(CLitCamera& camera, double scale, const QPointF& before,
                            const QPointF& after, double depth) {
    const QSize size = m_pViewport->GetSize();
    if (size.isEmpty() || !(scale > 0)) return;
    const sglVec3f from = GetRay(camera, before, size);
    sglVec3f way;
    if (camera.IsPerspective()) {
        const double steps = GetStepsBack(camera, scale);
        SetFieldOfView(camera,
                       2 * std::atan(std::tan(camera.GetFieldOfView() / 2) * scale / steps));
        way = (from - GetRay(camera, after, size) * float(steps)) * float(depth);
    } else {
        camera.SetOrthoSize(camera.GetOrthoSize() * scale);
        way = from - GetRay(camera, after, size);
    }
    CLitFrame frame = camera.GetFrame();
    frame.Translate(frame.VectorToGlobal(way));
    camera.SetFrame(frame);
}

// Closer in, the picture would tremble for lack of digits; farther out, the model would be lost.
double CLitNavigator::LimitScale(double scale, double depth) const {
    constexpr double NEAREST = 1e-4, FARTHEST = 50;
    const CLitViewportManager* const manager = m_pViewport->GetManager();
    if (!manager) return scale;
    const CLitBBox box = manager->ComputeVisibleBoxes().m_model;
    const sglWindow& window = m_camera->GetFrustum();
    double height = window.top - window.bottom;
    if (m_camera->IsPerspective()) height *= depth / m_camera->GetNear();
    if (box.isEmpty() || !(box.GetDiagonal() > 0) || !(height > 0)) return 1;
    const double all = box.GetDiagonal() / height;
    return std::clamp(scale, std::min(all * NEAREST, 1.0), std::max(all * FARTHEST, 1.0));
}

// Outward the lens opens as far as it should, then the camera steps back; inward it first comes
// back to where it had stepped from, so that both ways lead through the same pictures. Answers how
// many times as far away the camera is to be.
double CLitNavigator::GetStepsBack(const CLitCamera& camera, double scale) const {
    const double widest =
        std::tan(CLitPreferences::GetInstance().GetCameraPerspectiveDefault() / 2);
    const double opening = std::tan(camera.GetFieldOfView() / 2);
    if (scale > 1) return scale / std::clamp(widest / opening, 1.0, scale);
    const CLitBBox scene = GetSceneBox(camera);
    const double home = scene.GetDiagonal() / 2 / std::sin(std::atan(widest));
    const double away = -scene.GetCenter().z;
    if (opening < widest * 0.999 || !(home > 0) || away <= home) return 1;
    return std::max(scale, home / away);
}

// The largest part of the rectangle, around its middle, that has the shape of the view.
QRectF CLitNavigator::FitRectToViewAspect(const QPoint& corner1, const QPoint& corner2) const {
    QRectF rect = QRectF(corner1, corner2).normalized();
    const double aspect = m_pViewport->GetAspect();
    if (aspect <= 0) return {};
    const double width = std::min(rect.width(), rect.height() * aspect);
    const QPointF center = rect.center();
    rect.setSize({width, width / aspect});
    rect.moveCenter(center);
    return rect;
}

// Drawn to the right it fills the view; else the view fits into it.
void CLitNavigator::ZoomToRect(const QPoint& corner1, const QPoint& corner2) {
    const QRectF rect = FitRectToViewAspect(corner1, corner2);
    if (rect.width() < 1 || rect.height() < 1) return QApplication::beep();
    const QSize size = m_pViewport->GetSize();
    const QPointF middle(size.width() / 2.0, size.height() / 2.0);
    const double scale = rect.height() / size.height();
    const double depth = GetDepthAt(rect.center().toPoint());
    if (corner1.x() < corner2.x())
        Rescale(*m_camera, LimitScale(scale, depth), rect.center(), middle, depth);
    else
        Rescale(*m_camera, LimitScale(1 / scale, depth), middle, rect.center(), depth);
    m_bBoxesValid = false;
    UpdateClipPlanes();
}

void CLitNavigator::ZoomToRectSmooth(const QPoint& corner1, const QPoint& corner2) {
    if (!m_camera || !m_pViewport) return;
    const View from = GetView();
    ZoomToRect(corner1, corner2);
    Glide(from, GetView());
}

void CLitNavigator::DrawZoomAreaFrame() const {
    if (!m_pViewport || !m_bMoved || !IsAreaMode(m_nDragMode)) return;
    const QRectF whole = QRectF(m_pressPoint, m_lastPoint).normalized();
    const QRectF part = FitRectToViewAspect(m_pressPoint, m_lastPoint);
    const double pixel = m_pViewport->GetPixelRatio();
    const double arm = 5 * pixel, least = 50 * pixel;
    const auto drawRect = [](const QRectF& rect) {
        glBegin(GL_LINE_LOOP);
        for (const QPointF& point :
             {rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()})
            glVertex2d(point.x() + 0.5, point.y() + 0.5);
        glEnd();
    };
    CLitRenderer::Begin2DInViewport(true);
    glPushAttrib(GL_ENABLE_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
    for (const GLenum state : {GL_LIGHTING, GL_DEPTH_TEST, GL_BLEND, GL_TEXTURE_2D})
        glDisable(state);
    glLineWidth(float(pixel));
    glColor3ub(0, 160, 200);
    drawRect(whole);
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(int(std::lround(pixel)), 0x1111);
    drawRect(part);
    if (part.width() > least && part.height() > least) {
        const QPointF middle = part.center();
        const bool inward = m_nDragMode == LIT_NAVIGATION_AREA_IN;
        if (inward) glDisable(GL_LINE_STIPPLE); // too short for dots
        glBegin(GL_LINES);
        if (inward) {
            glVertex2d(middle.x() - arm, middle.y());
            glVertex2d(middle.x() + arm, middle.y());
            glVertex2d(middle.x(), middle.y() - arm);
            glVertex2d(middle.x(), middle.y() + arm);
        } else {
            glVertex2d(part.left(), part.top());
            glVertex2d(part.right(), part.bottom());
            glVertex2d(part.right(), part.top());
            glVertex2d(part.left(), part.bottom());
        }
        glEnd();
    }
    glPopAttrib();
    CLitRenderer::End2D();
}

// Zoom to fit

// What is fitted into the sheet is seen where the sheet is.
void CLitNavigator::FitSheet() {
    if (!m_bMoving) return;
    if (!LitShowsPaper(*m_pViewport)) return m_pViewport->SetRoom({});
    const QRectF window({}, m_pViewport->GetSize());
    const QRectF sheet = m_pViewport->GetPaper()->GetPaperExtent(*m_pViewport);
    if (window.adjusted(-1, -1, 1, 1).contains(sheet)) return;
    EndViewZoom();
    m_pViewport->ResetZoom();
}

void CLitNavigator::ZoomToSphere(CLitCamera& camera, const sglVec3f& center, float radius,
                                 const QSize& size, bool defaultFieldOfView, bool fitPlanes,
                                 bool alongAxis) {
    if (size.height() <= 0 || !(radius > 0)) return;
    CLitFrame frame = camera.GetFrame();
    // A camera from a document may have no direction.
    if (!(frame.GetZAxis().cross(frame.GetXAxis()).length() > 1e-7f))
        frame.SetFromOriginAndZAxis({}, frame.GetZAxis().length() > 1e-7f ? frame.GetZAxis()
                                                                          : sglVec3f{1, 0, 0});
    frame.Orthonormalize();
    const sglVec3f axis = frame.GetZAxis();
    // Along the view axis the sphere may lie beside it.
    const sglVec3f local = frame.PointToLocal(center);
    const sglVec3f target = alongAxis ? frame.PointToGlobal({0, 0, local.z}) : center;
    // Field of view and size span the height; in narrow windows what the paper is wide.
    const double shorter = std::min(
        1.0, std::max(double(size.width()) / size.height(), m_pViewport->GetPaperAspect()));
    float distance = 2 * radius;
    if (camera.IsPerspective()) {
        SetFieldOfView(camera,
                       defaultFieldOfView
                           ? double(CLitPreferences::GetInstance().GetCameraPerspectiveDefault())
                           : camera.GetFieldOfView());
        const double opening = std::tan(camera.GetFieldOfView() / 2) * shorter;
        // The sides of the view touch the sphere nearer to the eye than its centre.
        const float beside = alongAxis ? std::hypot(local.x, local.y) : 0;
        distance = float(radius / std::sin(std::atan(opening)) + beside / opening);
        // Any nearer, and the near plane of a large scene would cut the sphere open: the lens
        // narrows instead, also when the camera then turns around it.
        const CLitBBox scene = m_pViewport->GetManager()->ComputeVisibleBoxes().m_all;
        const float farthest =
            scene.isEmpty() ? 0 : target.distance(scene.GetCenter()) + scene.GetDiagonal() / 2;
        const float least = radius + farthest / float(MOST_DEPTHS);
        if (distance < least) {
            const double narrowed = std::tan(camera.GetFieldOfView() / 2) * distance / least;
            SetFieldOfView(camera, 2 * std::atan(narrowed));
            distance = least;
        }
    } else {
        camera.SetOrthoSize(2 * radius / shorter);
    }
    frame.SetOrigin(target + axis * distance);
    camera.SetFrame(frame);
    camera.SetTargetPosition(target);
    if (!fitPlanes) return;
    m_bBoxesValid = false;
    FitClipPlanes(camera);
}

namespace {

/// What is fitted has room on the sheet where one is shown.
QSize GetRoom(const CLitViewport& viewport) {
    return LitShowsPaper(viewport) ? viewport.GetPaperSizeInPixels() : viewport.GetSize();
}

} // namespace

void CLitNavigator::ZoomToBox(CLitCamera& camera, const CLitBBox& box, bool defaultFieldOfView,
                              bool fitPlanes) {
    if (m_pViewport && !box.isEmpty())
        ZoomToSphere(camera, box.GetCenter(), box.GetDiagonal() / 2, GetRoom(*m_pViewport),
                     defaultFieldOfView, fitPlanes);
}

void CLitNavigator::ZoomAll(CLitCamera& camera, bool defaultFieldOfView, bool fitPlanes) {
    if (m_pViewport && m_pViewport->GetManager())
        ZoomToBox(camera, m_pViewport->GetManager()->ComputeSceneBox(), defaultFieldOfView,
                  fitPlanes);
}

namespace {

/// For images that want some air around the scene.
constexpr float WIDE = 1.2f;

} // namespace

void CLitNavigator::ZoomAllWide(CLitCamera& camera, const QSize& size, bool defaultFieldOfView,
                                bool fitPlanes) {
    if (!m_pViewport || !m_pViewport->GetManager()) return;
    const CLitBBox box = m_pViewport->GetManager()->ComputeSceneBox();
    if (!box.isEmpty())
        ZoomToSphere(camera, box.GetCenter(), box.GetDiagonal() / 2 * WIDE, size,
                     defaultFieldOfView, fitPlanes);
}

void CLitNavigator::ZoomAllAlongAxis(CLitCamera& camera, const QSize& size, bool defaultFieldOfView,
                                     bool fitPlanes) {
    if (!m_pViewport || !m_pViewport->GetManager()) return;
    const CLitBBox box = m_pViewport->GetManager()->ComputeSceneBox();
    if (!box.isEmpty())
        ZoomToSphere(camera, box.GetCenter(), box.GetDiagonal() / 2 * WIDE, size,
                     defaultFieldOfView, fitPlanes, true);
}

void CLitNavigator::ZoomAllSmooth(bool redraw, bool defaultFieldOfView, bool fitPlanes) {
    if (!m_pViewport || !m_pViewport->GetManager()) return;
    const CLitBBox box = m_pViewport->GetManager()->ComputeSceneBox();
    if (!box.isEmpty())
        ZoomToSphereSmooth(box.GetCenter(), box.GetDiagonal() / 2, redraw, defaultFieldOfView,
                           fitPlanes, m_bMoving);
}

void CLitNavigator::ZoomToBoxSmooth(const CLitBBox& box, bool redraw, bool defaultFieldOfView,
                                    bool fitPlanes) {
    if (!box.isEmpty())
        ZoomToSphereSmooth(box.GetCenter(), box.GetDiagonal() / 2, redraw, defaultFieldOfView,
                           fitPlanes);
}

void CLitNavigator::ZoomToSphereSmooth(const sglVec3f& center, float radius, bool redraw,
                                       bool defaultFieldOfView, bool fitPlanes, bool withTexts) {
    if (!m_camera || !m_pViewport) return;
    const double zoom = m_pViewport->GetSeenZoom();
    LitTextRoom room = m_pViewport->GetTextRoom();
    if (withTexts) room.Note(*m_pViewport);
    FitSheet();
    View from = GetView();
    ZoomToSphere(*m_camera, center, radius, GetRoom(*m_pViewport), defaultFieldOfView, fitPlanes);
    if (withTexts) {
        room.m_shown = room.TakeInAll(*m_pViewport);
        StepBackFor(room);
    }
    StepOutOfScene();
    from.Widen(zoom / m_pViewport->GetSeenZoom());
    Glide(from, GetView());
    if (redraw && m_pViewport) m_pViewport->Redraw();
}

// The room becomes the camera's own. Texts keep their size, and with perspective what they belong
// to moves by more or less than the middle does. Hence step by step.
void CLitNavigator::StepBackFor(LitTextRoom& room) {
    constexpr int STEPS = 6;
    constexpr double MOST_MORE = 1.5, LEAST = 0.001;
    if (LitShowsPaper(*m_pViewport)) return;
    for (int step = 0; step < STEPS; ++step) {
        m_pViewport->SetRoom(room.m_shown);
        const double scale = m_pViewport->GetSeenZoom();
        const auto [x, y] = m_pViewport->GetPanFraction();
        m_pViewport->SetRoom({});
        if (std::max({scale - 1, std::abs(double(x)), std::abs(double(y))}) < LEAST) return;
        // There isn't enough for all.
        if (step > 0 && scale > MOST_MORE) return;
        const QSizeF size = m_pViewport->GetSize();
        const sglVec3f target = m_camera->GetTargetPosition();
        Rescale(*m_camera, scale, {size.width() / 2, size.height() / 2},
                {(0.5 - x) * size.width(), (0.5 - y) * size.height()},
                m_camera->GetTargetDistance());
        m_camera->SetTargetDistance(m_camera->GetFrame().PointToLocal(target).z);
        m_bBoxesValid = false;
        UpdateClipPlanes();
        room.Follow(*m_pViewport);
        room.m_shown = room.Fit(*m_pViewport);
    }
}

void CLitNavigator::ZoomAllNoAbort() {
    if (m_bZoomLocked) return;
    const QScopedValueRollback<bool> keeping(m_bKeepGliding, true);
    ZoomAllSmooth();
}

// What lies at the target stays as large.
CLitNavigator::View CLitNavigator::GetViewInOtherProjection() const {
    View view = GetView();
    const double distance = m_camera->GetTargetDistance();
    view.m_bPerspective = !view.m_bPerspective;
    if (!view.m_bPerspective) {
        view.m_dOrthoSize =
            2 * std::max(distance, m_camera->GetNear()) * std::tan(view.m_dFieldOfView / 2);
        return view;
    }
    if (!(view.m_dFieldOfView > 0))
        view.m_dFieldOfView = CLitPreferences::GetInstance().GetCameraPerspectiveDefault();
    // As far away as the lens needs it; if that is within what is seen, before it with a longer
    // lens.
    const double half = view.m_dOrthoSize / 2;
    const CLitBBox sight = GetBoxInSight(*m_camera);
    const double before = sight.isEmpty() ? 0 : distance + sight.max.z;
    const double away = std::max(half / std::tan(view.m_dFieldOfView / 2), before);
    view.m_dFieldOfView = 2 * std::atan(half / away);
    CLitFrame frame = m_camera->GetFrame();
    frame.Translate(frame.GetZAxis() * float(away - distance));
    view.m_location.SetFrame(frame, false);
    return view;
}

void CLitNavigator::SwitchProjection() {
    if (!m_camera || !m_pViewport) return;
    UpdateTargetDistance();
    const View other = GetViewInOtherProjection();
    const auto projection = LitMake<CLitProp<bool>>(u"Navigator.Camera.Proj.Persp");
    projection->SetValue(other.m_bPerspective);
    SetPerspective(projection.get());
    if (IsPerspective() != other.m_bPerspective) return;
    m_animationPerspective.reset(); // the user's choice holds there, too
    SetView(other);
    StepOutOfScene();
}

// Directions

void CLitNavigator::OrientCamera(const sglVec3f& eye, const sglVec3f& direction, const sglVec3f& up,
                                 int fit) {
    if (!m_camera || !m_pViewport) return;
    if (m_bZoomLocked) fit = 0;
    const double zoom = m_pViewport->GetSeenZoom();
    if (fit) FitSheet();
    View from = GetView();
    from.Widen(zoom / m_pViewport->GetSeenZoom());
    CLitFrame frame;
    frame.SetFromYAndZAxes(eye, up, -direction);
    m_camera->SetFrame(frame);
    m_camera->SetTargetDistance(direction.length());
    CLitBBox selection;
    if (fit == 2 && GetSelectionBox(selection))
        ZoomToBox(*m_camera, selection);
    else if (fit == 1 || fit == 2)
        ZoomAll(*m_camera);
    m_bBoxesValid = false;
    UpdateClipPlanes();
    StepOutOfScene();
    Glide(from, GetView());
}

void CLitNavigator::OrientCameraDirection(const sglVec3f& eye, const sglVec3f& direction, int fit) {
    const sglVec3f ahead = direction.normalized(), vertical = GetVerticalAxisVector();
    const sglVec3f side = vertical.cross(ahead);
    sglVec3f up = ahead.cross(side);
    // Straight up or down, the front tells where up is.
    if (side.length() < 1e-4f) up = ahead.dot(vertical) < 0 ? GetFrontAxis() : -GetFrontAxis();
    OrientCamera(eye, direction, up, fit);
}

void CLitNavigator::LookAlong(const sglVec3f& direction, int fit) {
    if (!m_camera) return;
    const float distance = m_camera->GetTargetDistance();
    const sglVec3f way = direction.normalized() * (distance > 1e-6f ? distance : 1);
    OrientCameraDirection(m_camera->GetTargetPosition() - way, way, fit);
}
