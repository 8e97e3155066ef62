/*
 * Turns a pixel of a viewport into an actor, a point on it, a normal and a nearest vertex, all
 * written into the caller's LitPick. Surfaces are found in two steps: the depth of the picture
 * gives a reference point, then the candidates' geometry is intersected and the surface nearest to
 * that point wins. Thin things such as axes and points go through the selection manager instead,
 * and ghosts are measured from the viewer. The passes of a search share the pick: a null m_pActor
 * means that nothing is found yet and lets the next, more lenient pass run, so a pick should come
 * in without an actor.
 */
#include "engine/views/LitQueryPicking.h"

#include "engine/document/core/LitIRayTarget.h"
#include "engine/document/core/LitISnapGrid.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitQuery.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitSeenArea.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/geosets/sglGeoSet.h"

#include <QScopeGuard>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

/// Redlines have no length: they only mark what lies behind them.
bool IsMark(const CLitActor& actor) {
    return actor.IsPolylineKind() && actor.GetCurveLength() <= 0;
}

/// Tools can work on these, but the depth of the picture doesn't tell where they are.
bool IsThinActor(const CLitActor* actor) {
    return !IsMark(*actor) &&
           actor->HasKind(LIT_KIND_POLYLINE | LIT_KIND_PATH | LIT_KIND_COORDINATE_SYSTEM |
                          LIT_KIND_GRID | LIT_KIND_AXIS | LIT_KIND_POINT | LIT_KIND_LIGHT |
                          LIT_KIND_PANEL | LIT_KIND_2D_OVERLAY);
}

/// Twice as wide as the area in which objects are picked.
QRect GetCurvePickArea(const CLitKSelectionManager& selections, const QPoint& pixel) {
    const QRect area = selections.GetPickArea(pixel);
    // The margin comes from the width for all four sides: an area 10 pixels wide gets 5 more on
    // each side and is 20 wide.
    const int more = area.width() / 2;
    return area.marginsAdded({more, more, more, more});
}

void SetPickedPoint(LitPick& pick, const sglVec3f& point, const sglVec3f& normal) {
    // Point, vertex and surface point become the same, for places that have no mesh of their own
    // to tell them apart.
    pick.m_point = pick.m_hit.m_vNearestVertex = pick.m_hit.m_vSurfacePoint = point;
    pick.m_hit.m_vNormal = normal.normalized();
    // These are in the actor's own coordinates. Left standing, they would belong to an earlier hit
    // and contradict the new world point.
    pick.m_ownPoint = pick.m_ownVertex = std::nullopt;
}

/// Over a cut face, the point of its plane and the part that is cut.
bool FindCutFace(LitPick& pick, const QPoint& pixel, const std::vector<CLitActor*>& candidates,
                 const LitSeenArea& seen) {
    const auto face = LitCutAway(pick.m_viewport).FindFace(pick.m_viewport.GetPickAxis(pixel));
    // A face counts only if its part is a candidate and nothing in the picture hides the point.
    // Otherwise the caller goes on with the real surfaces.
    if (!face || !std::ranges::count(candidates, face->m_pPart) || !seen.Shows(face->m_point))
        return false;
    pick.m_pActor = face->m_pPart;
    SetPickedPoint(pick, face->m_point, face->m_normal);
    // Takes back the vertex that SetPickedPoint has just set, since a point amid a cut face is no
    // corner. FindCloserVertex may put a real one there.
    pick.m_hit.m_vNearestVertex = CLitIntersectResult().m_vNearestVertex;
    return true;
}

/// The candidate whose surface lies nearest to the reference: a ghost, or one of the other parts.
/// Whatever the axis passes within `reach` is hit.
void IntersectCandidates(LitPick& pick, const CLitAxis& ray,
                         const std::vector<CLitActor*>& candidates, const sglVec3f& reference,
                         double reach, bool acceptMisses, bool ghosts) {
    const CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager();
    float nearest = std::numeric_limits<float>::max();
    for (CLitActor* const actor : candidates) {
        const sglGeode* const geode = actor->GetGeometryGeode();
        if (!geode || actor->IsTarget() || actor->IsCameraActor()) continue;
        // `ghosts` chooses which of the two groups this pass sees. What the selection manager has
        // ghosted is left out of both.
        if ((actor->GetVisibilityMode() == LIT_MODE_GHOSTED) != ghosts ||
            (selections && selections->IsGhosted(actor)))
            continue;
        const CLitFrame& frame = actor->GetWorldFrame();
        CLitIntersectResult hit;
        // The geometry is intersected in the actor's own frame, so the world length `reach` is
        // divided by the frame's scale: 1 becomes 0.5 for an X axis of length 2. The scale is read
        // from the X axis alone.
        CLitIntersect::IntersectGeode(*geode, frame.AxisToLocal(ray), frame.PointToLocal(reference),
                                      hit, reach / frame.GetXAxis().length());
        if (hit.m_vSurfacePoint.x == CLitIntersectResult::NOTHING) continue;
        // A result without m_bHit has a nearby surface point that the axis itself misses. Only the
        // lenient passes take it.
        if (!acceptMisses && !hit.m_bHit) continue;
        // Must be copied before Transform, which replaces the local coordinates by those of the
        // world.
        const sglVec3f ownPoint = hit.m_vSurfacePoint, ownVertex = hit.m_vNearestVertex;
        hit.Transform(frame.GetMatrix());
        // Measured in the world, so that parts of different scale can be compared.
        const float distance = hit.m_vSurfacePoint.distance(reference);
        const bool isBehindViewer =
            ray.GetDirection().dot(hit.m_vSurfacePoint - ray.GetOrigin()) < 0;
        // On equal distances the earlier candidate stays.
        if (distance >= nearest || isBehindViewer) continue;
        nearest = distance;
        pick.m_pActor = actor;
        pick.m_ownPoint = ownPoint;
        pick.m_ownVertex = ownVertex;
        pick.m_hit = hit;
        pick.m_point = hit.m_vSurfacePoint;
    }
}

// Of all that could be meant, the one to which the visible surface belongs.
void FindVisible(LitPick& pick, const QPoint& pixel, const std::vector<CLitActor*>& candidates,
                 const LitSeenArea& seen, bool acceptMisses) {
    sglVec3f surface;
    // Without depth at the pixel there is no reference point, and the pick stays as it is. A cut
    // face goes before surfaces, because the mesh has no triangles where it is cut.
    if (candidates.empty() || !pick.m_viewport.ReadPointAtPixel(pixel, surface) ||
        FindCutFace(pick, pixel, candidates, seen))
        return;
    IntersectCandidates(pick, pick.m_viewport.GetPickAxis(pixel), candidates, surface,
                        seen.GetPixelLength(seen.GetDistance(pixel)), acceptMisses, false);
}

// The picture needn't have its depth.
void FindGhost(LitPick& pick, const std::vector<CLitActor*>& candidates) {
    // Measured from the origin of the axis, the nearest ghost is the one closest to the viewer. A
    // reach of 0 and no misses make it an exact hit.
    const CLitAxis ray = pick.m_viewport.GetPickAxis(pick.m_mouse.m_point);
    IntersectCandidates(pick, ray, candidates, ray.GetOrigin(), 0, false, true);
}

/// The nearest pixel beside which the picture falls off towards the pointer. Whoever aims at an
/// outer edge or corner misses the part half of the time.
std::optional<QPoint> FindEdgeBeside(const LitSeenArea& seen, const QPoint& pixel, int reach) {
    constexpr double STEP = 8;
    // Goes outwards ring by ring, so the first edge found is the nearest. Within a ring the
    // straight ways come before the diagonals, which are longer. With a reach of 0 nothing is
    // searched.
    for (int i = 1; i <= reach; ++i)
        for (const QPoint& way : {QPoint(0, 1), QPoint(1, 0), QPoint(0, -1), QPoint(-1, 0),
                                  QPoint(1, 1), QPoint(1, -1), QPoint(-1, -1), QPoint(-1, 1)}) {
            const double distance = seen.GetDistance(pixel + way * i);
            const double before = seen.GetDistance(pixel + way * (i - 1));
            // The outer pixel must be nearer to the viewer by more than 8 pixel lengths: by more
            // than 4 where a pixel is 0.5 long. From empty background, at infinite distance, any
            // part is such a step; between two empty pixels the difference is NaN and the test
            // fails.
            if (before - distance > STEP * seen.GetPixelLength(distance)) return pixel + way * i;
        }
    return {};
}

// The triangle that is hit needn't have the vertex that the pointer is next to: around a bore,
// triangles are thinner than a pixel, and just inside its rim the ray hits the far wall.
void FindCloserVertex(LitPick& pick, const LitSeenArea& seen, int reach) {
    const CLitViewport& viewport = pick.m_viewport;
    const CLitFrame& frame = pick.m_pActor->GetWorldFrame();
    const CLitAxis ray = viewport.GetPickAxis(pick.m_mouse.m_point);
    const sglVec3f point = pick.m_point;
    // Ghosts hide nothing, but the picture may have their depth.
    const bool isCovered = !seen.Shows(pick.m_point);
    // What is cut away can lie less than a few pixels in front of the cut.
    const LitCutAway cut(viewport);
    const bool isCut = cut.Cuts(*pick.m_pActor);
    const auto isSeen = [&](const sglVec3f& vertex, bool isOfCut = false) {
        return (isCovered || seen.Shows(vertex)) &&
               (!isCut || isOfCut ||
                cut.GetAlphaAt(*pick.m_pActor, vertex) == cut.GetGreatestAlpha());
    };
    // Of two corners in one pixel, the one behind is hidden.
    const auto getDistance = [&](const sglVec3f& vertex) {
        constexpr float DEPTH_WEIGHT = 0.25f;
        // A vertex behind the hit pays a quarter of its extra depth: 3 beside the ray and 8 behind
        // counts as 5 and loses to one that is 4 beside it at the depth of the hit. One in front
        // pays nothing.
        return float(std::sqrt(ray.SquaredDistanceTo(vertex))) +
               DEPTH_WEIGHT * std::max((vertex - point).dot(ray.GetDirection()), 0.0f);
    };
    // The scale is a tenth of what the picture is high there.
    const float pixel = 10 * viewport.GetCamera()->GetScaleAtPoint(pick.m_point) /
                        float(viewport.GetSize().height());
    // The limit for a new vertex: with a reach of 6, 12 pixels at the depth of the hit.
    float nearest = 2 * pixel * float(reach);
    // A reference into the pick: assigning to it changes the result.
    sglVec3f& chosen = pick.m_hit.m_vNearestVertex;
    // The vertex from the intersection only lowers the limit. If it lies farther off than that, it
    // still stays until a closer one turns up.
    if (isSeen(chosen))
        nearest = std::min(getDistance(chosen), nearest);
    else
        chosen = CLitIntersectResult().m_vNearestVertex;
    // The part has no vertex of its own where it is cut.
    const auto consider = [&](const sglVec3f& vertex, const std::optional<sglVec3f>& ownVertex) {
        const float distance = getDistance(vertex);
        // Compares the distance first, so that visibility is tested only for vertices that could
        // win. A missing own vertex marks a corner of the cut, which is exempt from the test for
        // being cut away.
        if (distance >= nearest || !isSeen(vertex, !ownVertex)) return;
        nearest = distance;
        chosen = vertex;
        pick.m_ownVertex = ownVertex;
        pick.m_bVertexOfCut = !ownVertex;
    };
    // Looks at the vertices of the whole actor, not just those of the triangle that was hit. The
    // cost grows with the size of its mesh.
    for (const auto& drawable : pick.m_pActor->GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->getVertices().isUsable()) continue;
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i) {
            const sglVec3f vertex = set->getVertices().getPoint<float>(i);
            consider(frame.PointToGlobal(vertex), vertex);
        }
    }
    if (isCut)
        for (const sglVec3f& corner : cut.ListCorners(*pick.m_pActor))
            consider(corner, std::nullopt);
}

/// The axes of a coordinate system are its features.
float GetAxisLength(CLitActor& system) {
    std::vector<LitRef<CLitObject>> axes;
    system.GetRecognizedFeatures(axes);
    // Takes the first axis for all three. Without one the length is 0, and every plane point
    // between the positive axes counts as beyond its square.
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
    // `across` is the axis that stands on the plane: 2 is tried first, which is the XY plane.
    for (const int across : {2, 1, 0}) {
        const sglVec3f point = IntersectAxisWithCoordinatePlane(ray, across);
        // The two coordinates within the plane. The smaller must be positive, and the larger tells
        // whether the square is left: with a size of 10, the point (3, 12, 0) lies beyond.
        const auto [low, high] = std::minmax({point[(across + 1) % 3], point[(across + 2) % 3]});
        const bool beyond = high > size;
        // Pairs compare by their first member, so a hit inside a square beats one beyond. Among
        // squares the one nearest to the viewer wins; planes hit beyond all have 0, so the first
        // one tried stays.
        const std::pair rank{beyond, beyond ? 0 : point.distance(ray.GetOrigin())};
        if (low <= 0 || rank >= nearest) continue;
        nearest = rank;
        sglVec3f normal;
        // The normal is turned towards the viewer, against the direction of the ray.
        normal[across] = ray.GetDirection()[across] < 0 ? 1 : -1;
        const bool atOrigin = !beyond && pick.m_mouse.m_keys & Qt::AltModifier;
        SetPickedPoint(pick, frame.PointToGlobal(atOrigin ? sglVec3f() : point),
                       frame.VectorToGlobal(normal));
    }
}

void FindPointOnThinActor(LitPick& pick, const CLitKSelectionManager& selections) {
    CLitActor& actor = *pick.m_pActor;
    const CLitFrame& frame = actor.GetWorldFrame();
    if (actor.IsPointKind()) return SetPickedPoint(pick, frame.GetOrigin(), {});
    if (actor.IsLight()) return SetPickedPoint(pick, frame.GetOrigin(), frame.GetZAxis());
    // Only the actor is set: an overlay gets no point in space.
    if (actor.Is2dOverlay()) return;
    // A fallback that the branches below refine: the pointer, projected to the view plane through
    // the actor's centre. It stays when no grid node, square or point on the ray is found.
    SetPickedPoint(
        pick,
        selections.ProjectToViewPlane(actor.GetWorldBound().GetCenter(), pick.m_mouse.m_point), {});
    if (auto* const grid = dynamic_cast<CLitISnapGrid*>(&actor)) {
        if (grid->SnapCursorToNode(pick.m_mouse.m_point, pick.m_hit, &pick.m_viewport))
            SetPickedPoint(pick, pick.m_hit.m_vNearestVertex, frame.GetZAxis());
    } else if (actor.IsCoordinateSystem()) {
        FindPointOnCoordinateSystem(pick);
    } else if (const auto* const target = dynamic_cast<const CLitIRayTarget*>(&actor)) {
        const CLitAxis ray = pick.m_viewport.GetPickAxis(pick.m_mouse.m_point);
        pick.m_point =
            target->FindPointOnRay(ray, pick.m_viewport, pick.m_hit).value_or(pick.m_point);
    }
}

} // namespace

CLitActor* PickUnderLabels(CLitKSelectionManager& selections, const QRect& area) {
    struct Label {
        CLitActor* m_pActor;
        bool m_bPickable, m_bScreenPicked;
    };
    std::vector<Label> labels;
    // Each way out of the loop must give the labels their flags back, or they could no longer be
    // picked.
    const auto bringBack = qScopeGuard([&labels] {
        for (const auto& [label, pickable, screenPicked] : labels) {
            label->SetPickable(pickable);
            label->SetScreenPicked(screenPicked);
        }
    });
    CLitActor* mark = nullptr;
    // Each round hides the label on top and picks again, until something else or nothing is found.
    while (true) {
        auto* const actor = dynamic_cast<CLitActor*>(selections.PickAt(area));
        if (!actor) return mark;
        const bool isMark = IsMark(*actor);
        const bool isLabel =
            isMark || actor->IsTextActor() || actor->IsMeasurement() || actor->Is2dArea();
        if (!isLabel) return actor;
        // A label that is returned although both its flags are off can't be hidden any further.
        // Going on would repeat the same pick forever.
        if (!actor->IsPickable() && !actor->IsScreenPicked()) return mark;
        // Keeps the first redline, the one that was picked on top.
        if (isMark && !mark) mark = actor;
        // The flags have to be stored before they are cleared below.
        labels.push_back({actor, actor->IsPickable(), actor->IsScreenPicked()});
        actor->SetPickable(false);
        actor->SetScreenPicked(false);
    }
}

void FindSeenSurface(LitPick& pick, const QPoint& pixel) {
    const LitLensLook look(pick.m_viewport, pixel);
    std::vector<CLitActor*> candidates;
    // Unlike the other searches by pixel, this one keeps special actors among the candidates.
    pick.m_viewport.GetPickCandidates(pixel, candidates);
    if (!candidates.empty())
        FindVisible(pick, pixel, candidates, {pick.m_viewport, pixel, 1}, true);
}

void FindGhost(LitPick& pick) {
    const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
    std::vector<CLitActor*> candidates;
    pick.m_viewport.GetPickCandidates(pick.m_mouse.m_point, candidates);
    std::erase_if(candidates, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
    FindGhost(pick, candidates);
}

void FindSurfaceOf(LitPick& pick, CLitActor& actor) {
    const QPoint& pixel = pick.m_mouse.m_point;
    const LitLensLook look(pick.m_viewport, pixel);
    if (!pick.m_viewport.GetCamera()) return;
    FindVisible(pick, pixel, {&actor}, {pick.m_viewport, pixel, 1}, true);
    // The pass before skips ghosted actors, so this one finds the actor if it is a ghost.
    if (!pick.m_pActor) FindGhost(pick, {&actor});
}

void FindPickedActor(LitPick& pick, bool partsOnly) {
    const QPoint& pixel = pick.m_mouse.m_point;
    CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager();
    std::vector<CLitActor*> candidates;
    if (!pick.m_viewport.GetCamera()) return;
    const LitLensLook look(pick.m_viewport, pixel);
    pick.m_viewport.GetPickCandidates(pixel, candidates);
    // Half the doubled area: 10 pixels for a pick area 10 wide. Without a selection manager it is
    // 0, and no edge is looked for.
    const int reach = selections ? GetCurvePickArea(*selections, pixel).width() / 2 : 0;
    const LitSeenArea seen(pick.m_viewport, pixel, reach + 2);
    // Has to be asked before special actors are erased, so that thin ones among them still count.
    const bool anyThin = !partsOnly && std::ranges::any_of(candidates, IsThinActor);
    std::erase_if(candidates, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
    if (selections && anyThin) {
        CLitActor* const actor = PickUnderLabels(*selections, selections->GetPickArea(pixel));
        // If a solid part is picked instead, the search goes on with surfaces, which give a more
        // exact point.
        if (actor && IsThinActor(actor)) {
            pick.m_pActor = actor;
            return FindPointOnThinActor(pick, *selections);
        }
    }
    // Over another part as far as for picking objects, and twice as far over nothing.
    const bool isOverPart = std::isfinite(seen.GetDistance(pixel));
    const auto edge = FindEdgeBeside(seen, pixel, isOverPart ? reach / 2 : reach);
    std::vector<CLitActor*> beside;
    if (edge) {
        // Asked anew at the edge: the part there needn't be a candidate under the pointer.
        pick.m_viewport.GetPickCandidates(*edge, beside);
        std::erase_if(beside, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
        // The order decides what is meant: an exact hit at the edge, an exact hit under the
        // pointer, then near misses at both in reverse order, and ghosts last.
        FindVisible(pick, *edge, beside, seen, false);
    }
    if (!pick.m_pActor) FindVisible(pick, pixel, candidates, seen, false);
    if (!pick.m_pActor) FindVisible(pick, pixel, candidates, seen, true);
    if (!pick.m_pActor && edge) FindVisible(pick, *edge, beside, seen, true);
    if (!pick.m_pActor) FindGhost(pick, candidates);
    if (pick.m_pActor) FindCloserVertex(pick, seen, reach);
}

void FindPickedNote(LitPick& pick) {
    CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager();
    // Runs after the search for actors and never replaces what that has found.
    if (pick.m_pActor || !selections) return;
    const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
    CLitActor* const actor =
        PickUnderLabels(*selections, selections->GetPickArea(pick.m_mouse.m_point));
    if (!actor || !actor->HasKind(LIT_KIND_PMI | LIT_KIND_COMPOSITE_INTERSECT)) return;
    // FindPointOnThinActor reads the actor from the pick, so it must be set first.
    pick.m_pActor = actor;
    FindPointOnThinActor(pick, *selections);
}

void FindPickedCurve(LitPick& pick) {
    // The pick must have its actor by now, as it is dereferenced here. Without a selection manager
    // the curve stays unchanged.
    if (const CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager())
        pick.m_curve = selections->PickDrawable(
            *pick.m_pActor, GetCurvePickArea(*selections, pick.m_mouse.m_point));
}
