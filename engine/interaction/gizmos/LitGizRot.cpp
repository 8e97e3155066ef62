/*
 * Turns the pointer's position into a rotation in the gizmo's own frame, commits it and draws the
 * drag. For a ring, ProjectPointer finds a point in the ring's plane, GetSweptAngle measures it
 * from the grabbed point, and SnapAngle may round it; the result stays in m_fValue, from which the
 * drawing takes its arc and label. The ball skips these steps and turns about the camera's axes by
 * the pointer's distance from the origin. CommitValue may divide a big turn over several frames of
 * an animation.
 */
#include "engine/interaction/gizmos/LitGizRot.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/labels/LitOverlayTexts.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitSnapManager.h"
#include "engine/interaction/gizmos/LitGizmoDrawing.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitUntakenChanges.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <GL/gl.h>

namespace {

constexpr double HALF_TURN = std::numbers::pi;
constexpr double SNAP_STEP = HALF_TURN / 4, SNAP_TOLERANCE = HALF_TURN / 36;

std::vector<sglVec3f> MakeSweptArc(float radius, double angle) {
    constexpr int SEGMENTS = 64;
    std::vector<sglVec3f> arc;
    for (int i = 0; i <= SEGMENTS; ++i)
        arc.push_back(LitGizmoDrawing::OnCircle(radius, angle * i / SEGMENTS));
    return arc;
}

} // namespace

void CLitGizRot::BuildComponents() {
    ClearComponents();
    AddComponent(LitMake<CLitSensRotCenter>());
    const std::uint8_t full = IsPivotEdit() ? 102 : 255;
    // The colours are those of the rings' axis markers, which together form the usual tripod.
    const auto addRing = [this](LitGizmoHandleId id, const CLitFrame& frame, CLitColor color) {
        const auto ring = LitMake<CLitSensRot>(id, frame);
        ring->m_color = color;
        ring->m_fillColor = GetGizmoColor(IsPivotEdit() ? 40 : 150);
        ring->m_bMarkerAlongZ = id == LIT_HANDLE_Z;
        AddComponent(ring);
    };
    addRing(LIT_HANDLE_X, {{}, {0, 0, 1}, {0, 1, 0}}, {0, full, 0, 255});
    addRing(LIT_HANDLE_Y, {{}, {0, 0, 1}, {1, 0, 0}}, {full, 0, 0, 255});
    addRing(LIT_HANDLE_Z, {}, {0, 0, full, 255});
}

LitGizmoHandleId& CLitGizRot::GetDefaultHandle() const {
    static LitGizmoHandleId s_nHandle = LIT_HANDLE_CENTER;
    return s_nHandle;
}

// From the pointer to a rotation

sglVec3f CLitGizRot::ProjectPointer(const QPoint& pixel) const {
    const CLitAxis ray = GetPointerRay(pixel);
    const int coordinate = std::min(GetEffectiveHandle(), LIT_HANDLE_Z);
    const CLitFrame& frame = GetLocalFrame();
    if (!GetViewport() ||
        !IsSeenEdgeOn(*GetViewport(), frame.GetOrigin(), frame.VectorToGlobal(GetHandleAxis())))
        return IntersectAxisWithCoordinatePlane(ray, coordinate);
    // The ring looks like a line: the pointer holds its near side.
    sglVec3f across, away = ray.GetDirection();
    ray.ProjectPoint({}, across);
    // Without the part along the ring's axis, both vectors lie in its plane. Taking the part along
    // the view out of across then leaves the sideways distance from the centre.
    across[coordinate] = away[coordinate] = 0;
    away.normalize();
    across -= away * away.dot(across);
    const float radius = CLitSensRot::RADIUS * GetScale();
    const float reach = across.length();
    // Beyond the ring the point stays on its rim. Within it, the depth follows from the circle:
    // with a radius of 5 and a reach of 3 the point comes 4 towards the viewer, as 25 - 9 = 16.
    if (reach >= radius) return across * (radius / reach);
    return across - away * std::sqrt(radius * radius - reach * reach);
}

bool CLitGizRot::IsSnapping() const {
    const CLitSnapManager* const snap = GetVornic()->GetSnapManager();
    return snap && snap->IsAngleSnapping();
}

double CLitGizRot::SnapAngle(double radians) const {
    // 42 degrees is 3 from 45 and becomes 45; 38 is 7 away and stays.
    const double nearest = std::round(radians / SNAP_STEP) * SNAP_STEP;
    return IsSnapping() && std::abs(nearest - radians) <= SNAP_TOLERANCE ? nearest : radians;
}

double CLitGizRot::GetSweptAngle(const sglVec3f& point) const {
    const double angle = OrientedAngle(m_startPoint, point, GetHandleAxis());
    // Takes the shorter way: 270 degrees becomes -90, while exactly half a turn stays positive.
    return angle > HALF_TURN ? angle - 2 * HALF_TURN : angle;
}

sglMatrixf CLitGizRot::MatrixForValue(float value) const {
    return MatrixFromAxisAngle(GetHandleAxis(), value);
}

sglMatrixf CLitGizRot::MatrixForPointer(const QPoint& pixel) {
    if (GetEffectiveHandle() == LIT_HANDLE_CENTER) return MatrixForFreeRotation(pixel);
    m_fValue = float(SnapAngle(GetSweptAngle(ProjectPointer(pixel))));
    return MatrixForValue(m_fValue);
}

// Two turns across the viewport, counted from the gizmo's origin.
sglMatrixf CLitGizRot::MatrixForFreeRotation(const QPoint& pixel) const {
    constexpr double DEAD_ZONE = 7;
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    if (!projection) return {};
    const sglVec2f center = projection->Project(GetLocalFrame().GetOrigin());
    const double dx = pixel.x() - double(center.x), dy = pixel.y() - double(center.y);
    // Near the origin nothing turns. The zone is a square, since the larger of the two distances
    // counts, and it grows with the pixel ratio to look the same size on dense screens.
    if (std::max(std::abs(dx), std::abs(dy)) < DEAD_ZONE * GetViewport()->GetPixelRatio())
        return {};
    const QSize size = GetViewport()->GetSize();
    const CLitFrame& camera = projection->GetCameraFrame();
    // Mirrored axes turn the other way round.
    const double turns = CLitFrame::IsMirrored(GetLocalFrame().GetMatrix()) ? -2 : 2;
    // The camera's axes are brought into the gizmo's frame, in which the matrix applies. In a
    // viewport 800 pixels wide, 200 pixels to the right of the origin make 2 pi * 2 * 200 / 800 =
    // pi, half a turn.
    return MatrixFromAxisAngle(GetLocalFrame().VectorToLocal(camera.GetXAxis()),
                               2 * HALF_TURN * turns * dy / size.height()) *
           MatrixFromAxisAngle(GetLocalFrame().VectorToLocal(camera.GetYAxis()),
                               2 * HALF_TURN * turns * dx / size.width());
}

// Typed angles

float CLitGizRot::FindFormerKeyTime(float time) const {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    std::int32_t latest = 0;
    for (const CLitKAssyGroup* const group : m_pSelectionManager->GetSeenGroups()) {
        const CLitTrack* const track = group->GetTrack(s_nLocation);
        if (!track || track->IsEmpty()) continue;
        // The search begins a frame earlier, so that a key at the current frame doesn't count as
        // the former one.
        const std::int32_t key =
            track->GetKeyMap()->FindKeyAtOrBefore(std::int32_t(time - 1))->GetTime();
        if (float(key) < time) latest = std::max(latest, key);
    }
    return float(latest);
}

void CLitGizRot::CommitValue(float value) {
    CLitKKeyframer* const keyframer = GetVornic()->GetKeyframer();
    const float time = keyframer ? keyframer->GetTime() : 0;
    const double size = std::abs(value);
    const auto isAnimated = [this](CLitKAssyGroup* target) {
        return LitAnimatesPlace(*GetVornic(), *target);
    };
    // Without a keyframer the time is 0, which keeps the later tests from using the null pointer.
    // The limit lies 0.05 radians below half a turn, at about 177 degrees. Several selected
    // objects are split only below five turns; a single one has no such limit.
    const bool isSplit = time > 0 && std::ranges::any_of(GetTargets(), isAnimated) &&
                         keyframer->IsAutoKey() && size >= HALF_TURN - 0.05 &&
                         (m_pSelectionManager->GetSingleSelectedGroup() || size < 10 * HALF_TURN);
    if (!isSplit) return CLitGizTransform::CommitValue(value);

    // Thirds of a turn; more steps than frames would overwrite each other's keys.
    const float start = FindFormerKeyTime(time);
    // A full turn gives 3 steps, but 2 if the former key is just two frames back. The inner max
    // keeps the upper bound from falling below 1, as clamp requires.
    const int steps =
        int(std::clamp(std::round(size * 1.5 / HALF_TURN), 1.0, std::max(1.0, 1.0 * time - start)));
    for (int step = 1; step <= steps; ++step) {
        // A full turn from a key at frame 10 to frame 40 stops at 20.25, 30.25 and 40.25. The
        // quarter outweighs rounding errors, which could otherwise put the time just below the
        // frame.
        keyframer->SetTimePos(start + float(step) * (time - start) / float(steps) + 0.25f,
                              static_cast<CLitModifiable*>(this), false);
        const sglMatrixf turn = MatrixForValue(value / float(steps));
        CommitTransform(turn);
        CLitFrame turned;
        // The gizmo turns along with the objects, so that the next step starts where this one
        // ended.
        turned.SetMatrix(GetLocalFrame().GetMatrix() * turn);
        SetGizmoFrame(turned);
    }
}

// Drawing

void CLitGizRot::DrawDrag(CLitDC& dc) {
    const LitGizmoDrawing drawing(GetScale());
    const LitGizmoHandleId handle = GetEffectiveHandle();
    if (handle == LIT_HANDLE_CENTER) return LitGizmoDrawing::DrawPoint({}, 16, GetGizmoWhite(150));

    const sglVec3f axis = GetHandleAxis();
    {
        constexpr float AXIS_LENGTH = 195;
        const LitLineStipple dashed(LIT_GIZMO_DASHES);
        const auto level = [&](int i) { return std::uint8_t(255 * axis[i]); };
        LitGizmoDrawing::DrawLine(axis * -AXIS_LENGTH, axis * AXIS_LENGTH, 1,
                                  {level(0), level(1), level(2), 200});
    }
    // The centre has no direction.
    if (m_startPoint.length() == 0) return;
    const float radius = m_dragPoint.length() / GetScale();
    // X points to the grabbed point and Y a quarter turn on about the ring's axis, so the helpers
    // can draw in the XY plane with angle 0 at the start of the drag.
    CLitFrame({}, m_startPoint, axis.cross(m_startPoint)).PushGLMatrix();
    DrawArc(dc, radius);
    DrawRadii(radius);
    LitGizmoDrawing::DrawSector({}, MakeSweptArc(0.75f * radius, m_fValue), GetGizmoColor(200),
                                GetGizmoColor(0));
    glPopMatrix();
}

// Dark on white, so that it shows on any background.
void CLitGizRot::DrawArc(const CLitDC& dc, float radius) const {
    constexpr int LABEL_PIXELS = 15;
    const std::vector<sglVec3f> arc = MakeSweptArc(0.85f * radius, m_fValue);
    const QString label = GetVornic()->GetUnitManager()->GetAngleUnit().FormatValue(m_fValue, true);
    const sglVec3f outward = LitGizmoDrawing::OnCircle(1, m_fValue);
    // The tangent at the arc's end, in the direction of the drag. Close to 0, outward is (1, 0, 0)
    // and forward (0, 1, 0), or (0, -1, 0) for a negative turn.
    const sglVec3f forward = sglVec3f{-outward.y, outward.x, 0} * (m_fValue < 0 ? -1.0f : 1.0f);
    for (const bool dark : {false, true}) {
        CLitColor color = dark ? GetGizmoColor(150) : GetGizmoWhite(200);
        LitGizmoDrawing::DrawStrip(arc, dark ? 2 : 3, color);
        color.m_nAlpha = 255;
        DrawTextAt(dc.GetViewport(), arc[arc.size() / 2] + sglVec3f{dark ? 0.16f : 0.15f, 0.15f, 0},
                   label, color, LABEL_PIXELS, false, false);
        SetGLColor(color);
        const sglVec3f base = arc.back() - forward * 0.07f;
        DrawVertices(GL_TRIANGLES, {base - outward * 0.05f, arc.back(), base + outward * 0.05f});
    }
}

void CLitGizRot::DrawRadii(float radius) const {
    for (int step = 0; IsSnapping() && step < 8; ++step) {
        const sglVec3f mark = LitGizmoDrawing::OnCircle(radius, step * SNAP_STEP);
        LitGizmoDrawing::DrawPoint(mark, 5, GetGizmoWhite(127));
        LitGizmoDrawing::DrawPoint(mark, 4, GetGizmoColor(75));
    }
    const sglVec3f end = LitGizmoDrawing::OnCircle(radius, m_fValue);
    // m_fValue holds the snapped angle, while the pointer still gives the raw one: 45 and 43
    // degrees differ by about 0.035 radians. The tolerance covers the rounding to float.
    const bool isSnapped = std::abs(GetSweptAngle(m_dragPoint) - m_fValue) > 1e-4;
    LitGizmoDrawing::DrawLine({}, {radius, 0, 0}, 2, GetGizmoWhite(150));
    LitGizmoDrawing::DrawLine({}, end, isSnapped ? 4 : 1, GetGizmoWhite(150));
    if (!isSnapped) return;
    LitGizmoDrawing::DrawPoint(end, 5, GetGizmoColor(150));
    LitGizmoDrawing::DrawLine({}, end, 3, GetGizmoColor(150));
}
