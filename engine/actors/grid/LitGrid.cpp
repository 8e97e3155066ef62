/*
 * Implements the grid actor: snapping, turning onto an axis and dragging its handles. The
 * rectangle, steps and color belong to the drawable that GetDrawGrid returns, which can be null.
 * To snap the cursor, a pixel becomes a ray, then a place on the plane in grid coordinates, then a
 * world point that SnapPointToNode rounds to a node. A corner drag copies the rectangle to
 * m_dragStart, computes each new rectangle from that copy, and clears it at the end before m_drag
 * commits.
 */
#include "engine/actors/grid/LitGrid.h"

#include "engine/actors/axes/LitCSFactory.h"
#include "engine/actors/grid/LitDrawGrid.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"

#include <algorithm>
#include <cmath>

namespace {

const LitFactoryRegistrar<CLitCSFactoryOf<CLitGrid, CLitDrawGrid>> s_grids{"CLitGrid"};

constexpr std::uint32_t GRID_AXIS_USER = 0, GRID_AXIS_LAST = 6;

/// A tie goes to the node that is nearer to zero.
float RoundToNode(float coordinate, double step) {
    // With a step of 10, 15 gives ceil(1.0) = 1 and so 10, 16 gives 20, and -15 gives -10. Near
    // zero ceil can yield -0, which copysign turns back to the sign of the coordinate. The step
    // must be above zero.
    return float(std::copysign(std::ceil(std::abs(coordinate) / step - 0.5) * step, coordinate));
}

bool IsSameDirection(const sglVec3f& a, const sglVec3f& b) {
    const sglVec3f apart = a - b;
    return std::max({std::abs(apart.x), std::abs(apart.y), std::abs(apart.z)}) <= 0.001f;
}

/// 0 to 3; empty for other handles.
std::optional<int> GetGridCorner(const CLitAnchor& handle) {
    const int corner = handle.m_nId - CLitGrid::FIRST_CORNER_ANCHOR;
    return corner >= 0 && corner < 4 ? std::optional(corner) : std::nullopt;
}

LitGridRect MoveGridCorner(LitGridRect rect, int corner, const sglVec3f& to, bool square,
                           bool centered) {
    // Corners count counter-clockwise from the least one: 1 and 2 have the greater x, 2 and 3 the
    // greater y.
    const bool upper[] = {corner == 1 || corner == 2, corner >= 2};
    for (int axis = 0; axis < 2; ++axis) {
        float& moved = upper[axis] ? rect.m_max[axis] : rect.m_min[axis];
        float& other = upper[axis] ? rect.m_min[axis] : rect.m_max[axis];
        const float outwards = upper[axis] ? 1 : -1;
        const float from = centered ? 0 : other;
        // Distance from the fixed side, or from the origin if centered, and never below zero, so
        // the rectangle can shrink to nothing but not turn inside out. Moving corner 2 of (0, 0)
        // to (4, 3) to (6, -1) gives (0, 0) to (6, 0).
        float reach = std::max((to[axis] - from) * outwards, 0.0f);
        // Y takes over the extent of X, so X has to be done first. When centered, m_max.x is
        // already half the width.
        if (axis && square) reach = centered ? rect.m_max.x : rect.GetSize().x;
        moved = from + reach * outwards;
        if (centered) other = -moved;
    }
    return rect;
}

} // namespace

CLitGrid* CLitGrid::Clone() const {
    auto* const copy = new CLitGrid(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

CLitDrawGrid* CLitGrid::GetDrawGrid() const { return dynamic_cast<CLitDrawGrid*>(GetDrawCS()); }

bool CLitGrid::IsStayOnTop() const { return GetDrawGrid() && GetDrawGrid()->m_bGridStayOnTop; }

void CLitGrid::ApplyPendingChanges() {
    CLitCS::ApplyPendingChanges();
    // The drawable keeps a copy of the world frame, which scales the lengths in its labels. It is
    // taken after the base class has applied its changes.
    if (GetDrawGrid()) GetDrawGrid()->m_frame = GetWorldFrame();
}

CLitMaterial& CLitGrid::GetMaterial(CLitMaterial& material, bool) const {
    return material = GetDrawGrid() ? CLitMaterial(GetDrawGrid()->m_color) : CLitMaterial();
}

void CLitGrid::UpdateRenderStates(const CLitMaterial& material, unsigned) {
    // Only the diffuse color of a material reaches the grid, alpha included; GetMaterial is the
    // way back.
    if (GetDrawGrid()) GetDrawGrid()->m_color = material.m_diffuse;
}

// Has to follow a change of m_rect, as both the drawable and the actor keep bounds that depend on
// it.
void CLitGrid::OnRectangleChanged() {
    if (GetDrawGrid()) GetDrawGrid()->setDirty(SGL_DIRTY_BOUND);
    InvalidateBound();
}

// Snapping

sglVec3f CLitGrid::ProjectOnPlane(const CLitViewport& viewport, const CLitAxis& ray,
                                  const sglVec3f& beside) const {
    const CLitFrame& frame = GetWorldFrame();
    sglVec3f point = frame.PointToLocal(
        FindPointOnPlane(viewport, ray, frame.PointToGlobal(beside), frame.GetZAxis()));
    point.z = 0;
    return point;
}

sglVec3f CLitGrid::FindPointedPlace(const CLitViewport& viewport, const QPoint& pixel) const {
    const CLitAxis ray = viewport.GetPickAxis(pixel);
    const CLitFrame& frame = GetWorldFrame();
    // The user may see the origin edge on, but look down at a nearer place.
    constexpr float IN_PLANE = 0.002f, BESIDE = 0.02f;
    // Zero when the ray runs along the plane and never meets it. For small slopes the view of the
    // origin decides as well; if it is edge on, the place is sought beside the origin instead,
    // since a crossing could lie very far away.
    const float slope = std::abs(frame.GetZAxis().normalized().dot(ray.GetDirection()));
    if (slope == 0 ||
        (slope < BESIDE && IsSeenEdgeOn(viewport, frame.GetOrigin(), frame.GetZAxis(), IN_PLANE)))
        return ProjectOnPlane(viewport, ray, {});
    sglVec3f point = frame.PointToLocal(frame.IntersectAxisWithPlane(ray, 2));
    point.z = 0;
    return point;
}

bool CLitGrid::SnapPointToNode(const sglVec3f& point, CLitIntersectResult& result) {
    const CLitDrawGrid* const drawable = GetDrawGrid();
    if (!drawable) return false;
    // A grid that was never drawn has its base steps.
    std::array<double, 2> steps = drawable->m_shownSteps;
    if (steps[0] <= 0)
        steps = {drawable->m_dStepX,
                 drawable->m_bKeepSquared ? drawable->m_dStepX : drawable->m_dStepY};
    const sglVec3f local = GetWorldFrame().PointToLocal(point);
    // Only x and y are rounded; the height above the plane stays. With steps of 10, a local point
    // (12, 17, 3) snaps to (10, 20, 3).
    result.m_vSurfacePoint = result.m_vNearestVertex = GetWorldFrame().PointToGlobal(
        {RoundToNode(local.x, steps[0]), RoundToNode(local.y, steps[1]), local.z});
    result.m_vNormal = GetWorldFrame().GetZAxis().normalized();
    return true;
}

bool CLitGrid::SnapCursorToNode(const QPoint& position, CLitIntersectResult& result,
                                CLitViewport* viewport) {
    // The place found is in grid coordinates, while SnapPointToNode expects a world point.
    return viewport &&
           SnapPointToNode(GetWorldFrame().PointToGlobal(FindPointedPlace(*viewport, position)),
                           result);
}

void CLitGrid::SetSnapReticule(bool on) {
    if (GetDrawGrid()) GetDrawGrid()->m_bSnapReticule = on;
}

void CLitGrid::SetSnappedPoint(const sglVec3f& point) {
    if (GetDrawGrid()) GetDrawGrid()->m_snappedPoint = point;
}

// Orientation

// Without an active coordinate system they point against the world's, as those of cutting planes.
sglVec3f CLitGrid::GetReferenceAxis(std::uint32_t axis) const {
    sglVec3f direction;
    // Takes 1 to 6 only, as 0 would give a negative index. Axis 5 is -Y: (5 - 1) % 3 = 1 with the
    // sign -1.
    direction[int(axis - 1) % 3] = axis <= 3 ? 1 : -1;
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    return scene && scene->GetActiveCS() ? scene->GetCurrentCSFrame().VectorToGlobal(direction)
                                         : -direction;
}

std::uint32_t CLitGrid::GetAxis() const {
    // The axis isn't stored but found by comparing normals, so a grid turned in some other way
    // reports the user's normal.
    for (std::uint32_t axis = 1; axis <= GRID_AXIS_LAST; ++axis)
        if (IsSameDirection(GetReferenceAxis(axis), GetLocalFrame().GetZAxis())) return axis;
    return GRID_AXIS_USER;
}

void CLitGrid::SetAxis(std::uint32_t axis) {
    if (axis > GRID_AXIS_LAST || (axis == GRID_AXIS_USER && !m_savedNormal)) return;
    const sglVec3f present = GetLocalFrame().GetZAxis();
    // Saved at the first turn only: after X and then Y, choosing 0 brings back the normal from
    // before X. That choice also empties the field, so the next turn saves anew.
    if (!m_savedNormal) m_savedNormal = present;
    const sglVec3f normal =
        axis == GRID_AXIS_USER ? *std::exchange(m_savedNormal, {}) : GetReferenceAxis(axis);
    if (IsSameDirection(normal, present)) return;
    CLitFrame frame;
    frame.SetFromOriginAndZAxis(GetLocalFrame().GetOrigin(), normal);
    // The new frame comes from an origin and a normal alone, so the old scale has to be carried
    // over.
    KeepScale(frame, GetLocalFrame());
    ChangeFrame(frame);
}

// Handles

bool CLitGrid::OnAnchorDragStart(CLitAnchor* anchor) {
    CLitDrawGrid* const drawable = GetDrawGrid();
    if (!drawable || !CLitCS::OnAnchorDragStart(anchor)) return false;
    m_drag.Begin({u"Actor.Location", u"Grid.AutoFeetScene", u"Grid.PntMinX", u"Grid.PntMinY",
                  u"Grid.PntMaxX", u"Grid.PntMaxY"});
    if (GetGridCorner(*anchor)) {
        // Only corners set m_dragStart, and OnAnchorDrag tells the two kinds of drag apart by it.
        // Automatic fitting is turned off here, which is why its key is among those given to
        // m_drag.
        drawable->m_dragStart = drawable->m_rect;
        drawable->m_bAutoFit = false;
    }
    return true;
}

void CLitGrid::FitToPartUnder(const CLitAnchor& handle) {
    // Works only while Alt is held. OnAnchorDrag has already made sure that there is a drawable.
    const std::optional<LitDraggedHandle> pointer = LitDraggedHandle::Find(*this, &handle);
    CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager();
    if (!pointer || !selections || !pointer->m_viewport.IsAltDown()) return;
    const QRect area = selections->GetPickArea(pointer->GetPixel());
    if (CLitSensor* const part = selections->PickAt(area, false, true))
        GetDrawGrid()->FitToBox(part->GetWorldBound());
}

void CLitGrid::OnAnchorDrag(CLitAnchor* anchor) {
    CLitDrawGrid* const drawable = GetDrawGrid();
    const std::optional<LitDraggedHandle> pointer = LitDraggedHandle::Find(*this, anchor);
    if (!drawable || !pointer || !m_drag.IsActive()) return;
    const CLitViewport& viewport = pointer->m_viewport;
    if (const std::optional<int> corner = GetGridCorner(*anchor); corner && drawable->m_dragStart) {
        const sglVec3f from = drawable->m_dragStart->GetCorners()[std::size_t(*corner)];
        // Starting from the copy rather than the present rectangle lets the shape follow Shift and
        // Ctrl as they are pressed and released, with nothing left over from earlier moves.
        drawable->m_rect = MoveGridCorner(*drawable->m_dragStart, *corner,
                                          ProjectOnPlane(viewport, pointer->m_ray, from),
                                          viewport.IsShiftDown(), viewport.IsCtrlDown());
    } else {
        FitToPartUnder(*anchor);
        CLitCS::OnAnchorDrag(anchor);
    }
    OnRectangleChanged();
    if (viewport.GetNavigator()) viewport.GetNavigator()->ExtendClipPlanes(GetWorldBound());
}

void CLitGrid::OnAnchorDragEnd(CLitAnchor* anchor) {
    // The last move needs m_dragStart and an active m_drag, so it comes before both are ended.
    OnAnchorDrag(anchor);
    if (GetDrawGrid()) GetDrawGrid()->m_dragStart.reset();
    m_drag.Commit();
}

void CLitGrid::AbortAnchorDrag() {
    if (GetDrawGrid()) GetDrawGrid()->m_dragStart.reset();
    CLitCS::AbortAnchorDrag();
}
