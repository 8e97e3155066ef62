/*
 * Builds the arrows and planes of the moving gizmo, turns the pointer's position into a
 * translation in its frame, and draws guide lines and a grid during the drag. ProjectPointer finds
 * a point on the arrow's axis or in the plane, and MatrixForPointer moves by its difference from
 * the grabbed point. GetPlaneAxes serves the projection and the drawing alike, so that both work
 * on the same axes.
 */
#include "engine/interaction/gizmos/LitGizTrans.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/actors/grid/LitDrawGrid.h"
#include "engine/interaction/gizmos/LitGizmoDrawing.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <cassert>

#include <GL/gl.h>

namespace {

sglVec3f GetUnitAxis(int index) {
    sglVec3f axis;
    axis[index] = 1;
    return axis;
}

QString GetAxisLetter(int index) { return QChar(u'X' + index); }

/// Through the origin, bolder on the side of the vector. What the scene hides is dotted and yellow.
void DrawGuideLine(const sglVec3f& vector) {
    constexpr unsigned short DOTS = 0x1111;
    {
        const CLitColor yellow(255, 255, 0, 128);
        const LitLineStipple dotted(DOTS);
        // GL_GREATER passes where the scene lies in front of the line. GL_LEQUAL below then draws
        // the parts in sight, and stays set for what is drawn next.
        glDepthFunc(GL_GREATER);
        LitGizmoDrawing::DrawLine({}, vector, 2, yellow);
        LitGizmoDrawing::DrawLine({}, -vector, 1, yellow);
        LitGizmoDrawing::DrawPoint({}, 6, yellow);
    }
    glDepthFunc(GL_LEQUAL);
    LitGizmoDrawing::DrawLine({}, vector, 2, GetGizmoWhite(150));
    LitGizmoDrawing::DrawPoint({}, 6, GetGizmoWhite(150));
    const LitLineStipple dashed(LIT_GIZMO_DASHES);
    LitGizmoDrawing::DrawLine({}, -vector, 1, GetGizmoWhite(150));
}

} // namespace

void CLitGizTrans::BuildComponents() {
    ClearComponents();
    const std::uint8_t high = IsPivotEdit() ? 102 : 255, low = IsPivotEdit() ? 50 : 20;
    // Z comes first, because a feature's gizmo ends after it: CreateForAxis and CreateForCurve put
    // their direction on Z. m_bFeature must therefore be set before the parts are built.
    for (const LitGizmoHandleId id : {LIT_HANDLE_Z, LIT_HANDLE_X, LIT_HANDLE_Y}) {
        CLitFrame frame;
        if (id != LIT_HANDLE_Z) frame.SetFromOriginAndZAxis({}, GetUnitAxis(id));
        const auto arrow = LitMake<CLitSensAxis>(id, frame);
        const auto level = [&](LitGizmoHandleId axis) { return axis == id ? high : low; };
        arrow->m_color = {level(LIT_HANDLE_X), level(LIT_HANDLE_Y), level(LIT_HANDLE_Z), 255};
        arrow->SetLabel(GetAxisLetter(id));
        if (id == LIT_HANDLE_Z) arrow->m_fConePosition = 0.6f;
        AddComponent(arrow);
        if (m_bFeature) return;
    }

    const auto addPlane = [this](LitGizmoHandleId id, const CLitFrame& frame) {
        const auto plane = LitMake<CLitSensPlane>(id, frame);
        plane->m_fillColor = IsPivotEdit() ? CLitColor(105, 121, 194, 40) : GetGizmoColor(150);
        plane->m_bDisc = id == LIT_HANDLE_XY;
        plane->SetRadii(0.35f, plane->m_bDisc ? 0.35f : 0.45f);
        AddComponent(plane);
    };
    addPlane(LIT_HANDLE_YZ, {{}, {0, 0, 1}, {0, 1, 0}});
    addPlane(LIT_HANDLE_ZX, {{}, {0, 0, 1}, {1, 0, 0}});
    addPlane(LIT_HANDLE_XY, {});
}

LitGizmoHandleId& CLitGizTrans::GetDefaultHandle() const {
    static LitGizmoHandleId s_nHandle = LIT_HANDLE_XY;
    return s_nHandle;
}

std::array<int, 2> CLitGizTrans::GetPlaneAxes() const {
    // Indexed by handle. For an arrow the first is its own axis and the second gives the grid its
    // other side; for a plane they are the two it spans.
    constexpr std::array<int, 2> AXES[] = {{0, 1}, {1, 0}, {2, 0}, {0, 1}, {0, 2}, {1, 2}};
    assert(GetEffectiveHandle() <= LIT_HANDLE_YZ);
    return AXES[GetEffectiveHandle()];
}

// From the pointer to a translation

sglVec3f CLitGizTrans::ProjectPointer(const QPoint& pixel) const {
    constexpr float END_ON = 0.1f;
    const CLitViewport* const viewport = GetViewport();
    if (!viewport) return {};
    const auto [first, second] = GetPlaneAxes();
    const CLitFrame& frame = GetLocalFrame();
    const CLitAxis ray = viewport->GetPickAxis(pixel);
    // Found in the world and then brought into the gizmo's frame. The three axis indices add up to
    // 3, so for axes 0 and 2 the plane's normal is 3 - 0 - 2 = 1, the Y axis.
    return frame.PointToLocal(
        IsArrowDrag() ? FindPointOnAxis(*viewport, ray, frame.GetOrigin(),
                                        frame.VectorToGlobal(GetHandleAxis()), END_ON)
                      : FindPointOnPlane(*viewport, ray, frame.GetOrigin(),
                                         frame.VectorToGlobal(GetUnitAxis(3 - first - second))));
}

sglMatrixf CLitGizTrans::MatrixForValue(float value) const {
    return sglMatrixf::translation(GetHandleAxis() * value);
}

sglMatrixf CLitGizTrans::MatrixForPointer(const QPoint& pixel) {
    const sglVec3f way = ProjectPointer(pixel) - m_startPoint;
    // The value is the distance with a sign: on the X arrow a way of (-3, 0, 0) gives -3. The
    // matrix takes the way itself, which keeps both parts of a move in a plane.
    m_fValue = way.dot(GetHandleAxis()) < 0 ? -way.length() : way.length();
    return sglMatrixf::translation(way);
}

// Drawing

void CLitGizTrans::DrawDrag(CLitDC& dc) {
    const CLitViewport& viewport = *dc.GetViewport();
    const CLitRC& context = *viewport.GetRenderContext();
    // The depth tests of the guide lines need the scene's depth, which a different target doesn't
    // have by itself.
    if (CLitGLFrameBuffer* const scene = context.GetFrameBuffer(LIT_BUFFER_SCENE);
        scene && scene != context.GetTopFrameBuffer())
        scene->CopyDepthToTarget(QRect({}, context.GetSize()));

    const LitGizmoDrawing drawing(1);
    glEnable(GL_DEPTH_TEST);
    const float length = 100 * viewport.GetManager()->ComputeSceneBox().GetMaxSize();
    const auto [first, second] = GetPlaneAxes();
    DrawGuideLine(GetUnitAxis(first) * length);
    if (!IsArrowDrag()) DrawGuideLine(GetUnitAxis(second) * length);
    DrawDragGrid();
}

// From the origin to where the drag has taken it.
void CLitGizTrans::DrawDragGrid() const {
    const auto [first, second] = GetPlaneAxes();
    const CLitFrame plane({}, GetUnitAxis(first), GetUnitAxis(second));
    const sglVec3f way = m_dragPoint - m_startPoint;

    const auto grid = sglMake<CLitDrawGrid>();
    grid->m_frame.SetMoved(plane, GetLocalFrame().GetMatrix());
    grid->m_bAutoFit = false;
    grid->m_color = GetGizmoGrey(220, 204);
    grid->m_bGridStayOnTop = true;
    grid->m_fFadeStart = 0.3267f;
    grid->m_labelX = GetAxisLetter(first) + u'+';
    grid->m_labelY = GetAxisLetter(second) + u'+';
    grid->m_bSingleAxis = IsArrowDrag();
    // The square round the origin keeps the grid visible for a short drag. A way of 5 along the
    // first axis stretches it to the range from -1 to 5 there, before it is inflated.
    grid->m_rect = {{-1, -1}, {1, 1}};
    grid->ExtendToPoint(way[first], way[second]);
    grid->Inflate(1.2f);
    // The way counts from the gizmo's origin, so the reticule marks the origin's new place, not
    // the pointer.
    grid->m_snappedPoint = GetLocalFrame().PointToGlobal(way);
    grid->m_bSnapReticule = true;
    plane.PushGLMatrix();
    grid->DrawRectangular();
    glPopMatrix();
}
