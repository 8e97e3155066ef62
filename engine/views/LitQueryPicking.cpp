#include "engine/views/LitQueryPicking.h"

#include "engine/document/core/LitISnapGrid.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitQuery.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/geosets/sglGeoSet.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

/// Tools can work on these, but the depth of the picture doesn't tell where they are.
bool IsThinActor(const CLitActor* actor) {
    // Redlines have no length: they only mark what lies behind them.
    if (actor->IsPolylineKind()) return actor->GetCurveLength() > 0;
    return actor->HasKind(LIT_KIND_PATH | LIT_KIND_COORDINATE_SYSTEM | LIT_KIND_GRID |
                          LIT_KIND_AXIS | LIT_KIND_POINT | LIT_KIND_LIGHT | LIT_KIND_PANEL |
                          LIT_KIND_2D_OVERLAY);
}

/// Twice as wide as the area in which objects are picked.
QRect GetCurvePickArea(const CLitKSelectionManager& selections, const QPoint& pixel) {
    const QRect area = selections.GetPickArea(pixel);
    const int more = area.width() / 2;
    return area.marginsAdded({more, more, more, more});
}

void SetPickedPoint(LitPick& pick, const sglVec3f& point, const sglVec3f& normal) {
    pick.m_point = pick.m_hit.m_vNearestVertex = pick.m_hit.m_vSurfacePoint = point;
    pick.m_hit.m_vNormal = normal.normalized();
}

/// The picture may show a part in a pixel whose ray passes it. The hit then lies on any triangle
/// of the nearest plane, and its nearest vertex is of no use.
bool IsMiss(const CLitIntersectResult& hit) {
    CLitBBox triangle(hit.m_vTriangle[0], hit.m_vTriangle[1]);
    triangle.ExtendBy(hit.m_vTriangle[2]);
    const float size = triangle.GetDiagonal();
    triangle.Inflate(size / 1000);
    // Lines and points leave the triangle without a size.
    return size > 0 && !triangle.Contains(hit.m_vSurfacePoint);
}

// Of all that could be meant, the one to which the visible surface belongs.
void IntersectCandidates(LitPick& pick, const QPoint& pixel,
                         const std::vector<CLitActor*>& candidates, bool acceptMisses) {
    sglVec3f seen;
    if (candidates.empty() || !pick.m_viewport.ReadPointAtPixel(pixel, seen)) return;
    const CLitAxis ray = pick.m_viewport.GetPickAxis(pixel);
    const CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager();
    float nearest = std::numeric_limits<float>::max();
    for (CLitActor* const actor : candidates) {
        const sglGeode* const geode = actor->GetGeometryGeode();
        if (!geode || actor->IsTarget() || actor->IsCameraActor()) continue;
        if (selections && selections->IsGhosted(actor)) continue;
        const CLitFrame& frame = actor->GetWorldFrame();
        CLitIntersectResult hit;
        CLitIntersect::IntersectGeode(*geode, frame.AxisToLocal(ray), frame.PointToLocal(seen), hit,
                                      true);
        if (hit.m_vSurfacePoint.x == CLitIntersectResult::NOTHING) continue;
        if (!acceptMisses && IsMiss(hit)) continue;
        hit.Transform(frame.GetMatrix());
        const float distance = hit.m_vSurfacePoint.distance(seen);
        if (distance >= nearest) continue;
        nearest = distance;
        pick.m_pActor = actor;
        pick.m_hit = hit;
        pick.m_point = hit.m_vSurfacePoint;
    }
}

// Whoever aims at an outer edge or corner misses the part half of the time.
void FindPartBeside(LitPick& pick, const std::vector<CLitActor*>& parts, int reach) {
    for (const int distance : {reach / 2, reach})
        for (const QPoint& way : {QPoint(0, 1), QPoint(1, 0), QPoint(0, -1), QPoint(-1, 0),
                                  QPoint(1, 1), QPoint(1, -1), QPoint(-1, -1), QPoint(-1, 1)}) {
            IntersectCandidates(pick, pick.m_mouse.m_point + way * distance, parts, false);
            if (pick.m_pActor) return;
        }
}

// The triangle that is hit needn't have the vertex that the pointer is next to: around a bore,
// triangles are thinner than a pixel, and just inside its rim the ray hits the far wall.
void FindCloserVertex(LitPick& pick, int reach) {
    const CLitViewport& viewport = pick.m_viewport;
    const CLitFrame& frame = pick.m_pActor->GetWorldFrame();
    const CLitAxis ray = frame.AxisToLocal(viewport.GetPickAxis(pick.m_mouse.m_point));
    const sglVec3f point = frame.PointToLocal(pick.m_point);
    const bool isCut = viewport.GetManager()->IsAnyCuttingPlaneEnabled();
    // What lies behind the surface may be hidden, and what lies in front of it may be cut away.
    const auto getDistance = [&](const sglVec3f& vertex) {
        constexpr float DEPTH_WEIGHT = 0.25f;
        const float behind = (vertex - point).dot(ray.GetDirection());
        return float(std::sqrt(ray.SquaredDistanceTo(vertex))) +
               DEPTH_WEIGHT * (isCut ? std::abs(behind) : std::max(behind, 0.0f));
    };
    // The scale is a tenth of what the picture is high there.
    const float pixel = 10 * viewport.GetCamera()->GetScaleAtPoint(pick.m_point) /
                        float(viewport.GetSize().height()) / frame.GetXAxis().length();
    float nearest = std::min(getDistance(frame.PointToLocal(pick.m_hit.m_vNearestVertex)),
                             2 * pixel * float(reach));
    for (const auto& drawable : pick.m_pActor->GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->getVertices().isUsable()) continue;
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i) {
            const sglVec3f vertex = set->getVertices().getPoint<float>(i);
            if (const float distance = getDistance(vertex); distance < nearest) {
                nearest = distance;
                pick.m_hit.m_vNearestVertex = frame.PointToGlobal(vertex);
            }
        }
    }
}

/// The axes of a coordinate system are its features.
float GetAxisLength(CLitActor& system) {
    std::vector<LitRef<CLitObject>> axes;
    system.GetRecognizedFeatures(axes);
    const auto* const axis = axes.empty() ? nullptr : dynamic_cast<CLitLine*>(axes.front().get());
    return axis ? float(axis->GetLength()) : 0;
}

// The nearest of the three squares between the positive axes; with Alt, the origin on that plane.
void FindPointOnCoordinateSystem(LitPick& pick) {
    const CLitFrame& frame = pick.m_pActor->GetWorldFrame();
    const CLitAxis ray = frame.AxisToLocal(pick.m_viewport.GetPickAxis(pick.m_mouse.m_point));
    const float size = GetAxisLength(*pick.m_pActor);
    // A plane that is hit beyond its square counts only while no square is hit.
    std::pair nearest{true, std::numeric_limits<float>::max()};
    for (const int across : {2, 1, 0}) {
        const sglVec3f point = IntersectAxisWithCoordinatePlane(ray, across);
        const auto [low, high] = std::minmax({point[(across + 1) % 3], point[(across + 2) % 3]});
        const bool beyond = high > size;
        const std::pair rank{beyond, beyond ? 0 : point.distance(ray.GetOrigin())};
        if (low <= 0 || rank >= nearest) continue;
        nearest = rank;
        sglVec3f normal;
        normal[across] = ray.GetDirection()[across] < 0 ? 1 : -1;
        const bool atOrigin = !beyond && pick.m_mouse.m_keys & Qt::AltModifier;
        SetPickedPoint(pick, frame.PointToGlobal(atOrigin ? sglVec3f() : point),
                       frame.VectorToGlobal(normal));
    }
}

void FindPointOnThinActor(LitPick& pick, const CLitKSelectionManager& selections,
                          const std::vector<CLitActor*>& parts) {
    CLitActor& actor = *pick.m_pActor;
    const CLitFrame& frame = actor.GetWorldFrame();
    if (actor.IsPointKind()) return SetPickedPoint(pick, frame.GetOrigin(), {0, 1, 0});
    if (actor.IsAxis() || actor.IsLight())
        return SetPickedPoint(pick, frame.GetOrigin(), frame.GetZAxis());
    if (actor.Is2dOverlay()) return;
    SetPickedPoint(
        pick,
        selections.ProjectToViewPlane(actor.GetWorldBound().GetCenter(), pick.m_mouse.m_point), {});
    if (auto* const grid = dynamic_cast<CLitISnapGrid*>(&actor)) {
        SetPickedPoint(
            pick,
            frame.IntersectAxisWithPlane(pick.m_viewport.GetPickAxis(pick.m_mouse.m_point), 2),
            frame.GetZAxis());
        if (grid->SnapCursorToNode(pick.m_mouse.m_point, pick.m_hit, &pick.m_viewport))
            SetPickedPoint(pick, pick.m_hit.m_vNearestVertex, frame.GetZAxis());
    } else if (actor.IsCoordinateSystem()) {
        FindPointOnCoordinateSystem(pick);
    } else if (!actor.IsPanelKind()) {
        // A curve that lies on a part is measured there.
        IntersectCandidates(pick, pick.m_mouse.m_point, parts, false);
        pick.m_pActor = &actor;
    }
}

} // namespace

void FindSeenSurface(LitPick& pick, const QPoint& pixel) {
    std::vector<CLitActor*> candidates;
    pick.m_viewport.GetPickCandidates(pixel, candidates);
    IntersectCandidates(pick, pixel, candidates, true);
}

void FindPickedActor(LitPick& pick) {
    const QPoint& pixel = pick.m_mouse.m_point;
    CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager();
    std::vector<CLitActor*> candidates;
    pick.m_viewport.GetPickCandidates(pixel, candidates);
    const bool anyThin = std::ranges::any_of(candidates, IsThinActor);
    std::erase_if(candidates, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
    if (selections && anyThin) {
        auto* const actor =
            dynamic_cast<CLitActor*>(selections->PickAt(selections->GetPickArea(pixel)));
        if (actor && IsThinActor(actor)) {
            pick.m_pActor = actor;
            return FindPointOnThinActor(pick, *selections, candidates);
        }
    }
    IntersectCandidates(pick, pixel, candidates, false);
    const int reach = selections ? GetCurvePickArea(*selections, pixel).width() / 2 : 0;
    if (!pick.m_pActor) FindPartBeside(pick, candidates, reach);
    if (!pick.m_pActor) IntersectCandidates(pick, pixel, candidates, true);
    if (pick.m_pActor) FindCloserVertex(pick, reach);
}

void FindPickedCurve(LitPick& pick) {
    if (const CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager())
        pick.m_curve = selections->PickDrawable(
            *pick.m_pActor, GetCurvePickArea(*selections, pick.m_mouse.m_point));
}
