/*
 * Answers what lies under the pointer: sensors, a part behind another, anchors, curves, surface
 * axes and points in space. PickSensors is the main path. It asks the picking buffer if the
 * renderer has one, and otherwise, or if that answer must be passed over, collects and ranks
 * candidates, drops ghosts and returns the front hit. Anchors and curves are instead drawn one at
 * a time in a pick pass of their own, and the depths compared. Where a LitLensLook is made, it
 * comes before the drawing or reading that it applies to and lives until that is done.
 */
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/interaction/gizmos/LitGizmo.h"
#include "engine/interaction/picking/LitCandidates.h"
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitQuery.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitSeenArea.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryPicking.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include <GL/gl.h>

// What lies at a point of the viewport.

namespace {

/// Product information that lies within this of the nearest is hovered with it.
constexpr double SAME_PMI_DEPTH = 1e-4;

/// A square whose side is "MouseSensitivity" times the factor.
QRect GetSquareAround(const QPoint& point, const CLitViewport* viewport, int factor) {
    // With a sensitivity of 10, a pixel ratio of 1.5 and factor 1 the side is 15, its half is cut
    // to 7, and the square is 14 pixels wide. The lower limit keeps it from vanishing at a
    // sensitivity of 0. The side is always even, so the point can be found again as the top left
    // corner plus half the size.
    const double side = factor * double(CLitPreferences::GetInstance().GetMouseSensitivity()) *
                        (viewport ? viewport->GetPixelRatio() : 1);
    const int half = int(std::clamp(side / 2, 1.0, 10000.0));
    return {point - QPoint(half, half), QSize(2 * half, 2 * half)};
}

bool IsPmiSensor(const CLitSensor* sensor) {
    const auto* const actor = dynamic_cast<const CLitActor*>(sensor);
    return actor && actor->IsPmi();
}

/// By the colours of the picking buffer: the object at the point, or the one whose handle is there.
CLitSensor* RenderPickAt(CLitViewport& viewport, const QPoint& point) {
    auto* const overlays = dynamic_cast<CLitOverlays*>(viewport.GetRenderer().GetOverlays());
    // Without overlays of this type there are no pick colours to read, and nothing is found.
    if (!overlays) return nullptr;
    const CLitPickColors& colors = overlays->GetPickColors();
    // An anchor's handle wins over the object at the same pixel, and stands for the sensor that
    // owns it.
    const CLitAnchor* const anchor = colors.PickAnchorAt(point);
    return anchor ? anchor->m_pSensor : colors.PickSensorAt(point);
}

struct PickedCurve {
    LitForwardRef<CLitCurve> m_curve;
    double m_dDepth;
    /// Of the curve, in the world.
    sglVec3f m_point;
    /// The actor's own surface under the pointer lies in front of it.
    bool m_bCovered = false;
    // Rounded to whole pixels, so that curves about equally far from the pointer tie and the depth
    // decides.
    long m_nPixelsAside = 0;

    // Smaller is better, compared from left to right: an uncovered curve 3 pixels aside beats a
    // covered one right under the pointer, whatever their depths.
    auto GetRank() const { return std::tuple(m_bCovered, m_nPixelsAside, m_dDepth); }
};

/// Leaves of an actor's curves those that are seen, and says how they lie to the pixel.
void RankSeenCurves(std::vector<PickedCurve>& curves, CLitActor& actor, CLitViewport& viewport,
                    const QPoint& pixel, int reach) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    // Without a projection the curves keep their defaults, uncovered and 0 pixels aside, so that
    // depth alone ranks them.
    if (curves.empty() || !projection) return;
    const CLitAxis ray = viewport.GetPickAxis(pixel);
    const std::optional<CLitAxis> surface =
        viewport.GetSelectionManager()->GetSurfaceAxis(actor, pixel);
    const LitSeenArea seen(viewport, pixel, reach + 2);
    CLitMaterial material;
    // Only an opaque mesh loses its hidden curves. With glass, or an actor that isn't a mesh, they
    // stay and are merely ranked behind the uncovered ones.
    const bool isOpaque = actor.IsMesh() && actor.GetMaterial(material).m_diffuse.m_nAlpha == 255;
    // Ghosts and what is being dragged hide nothing, but the picture may have their depth.
    const bool isOverlaid = surface && seen.Hides(surface->GetOrigin());
    std::erase_if(curves, [&](PickedCurve& curve) {
        const sglVec3f& point = curve.m_point;
        // The size of a pixel at the depth of the point, which turns distances in the world into
        // pixels.
        const float length = projection->GetPixelLength(point);
        // A point 0.6 away from the ray, where a pixel measures 0.25, is 2.4 and so 2 pixels
        // aside.
        curve.m_nPixelsAside = std::lround(std::sqrt(ray.SquaredDistanceTo(point)) / length);
        // Measures how far the point lies behind the surface along its normal, and allows half the
        // reach. With a reach of 8 and pixels of 0.25, a curve is covered when it is more than 1
        // unit behind. Without this margin, edges of the surface itself could count as covered.
        curve.m_bCovered = surface && (surface->GetOrigin() - point).dot(surface->GetDirection()) >
                                          float(reach) / 2 * length;
        // If something else hides the actor's own surface, the picture can't judge its curves, and
        // the surface under the pointer decides instead.
        return isOpaque && (isOverlaid ? curve.m_bCovered : seen.Hides(point));
    });
}

/// Somewhere in the area the picture shows the background, or a surface at that pick depth.
bool IsDepthSeenIn(CLitViewport& viewport, const QRect& area, double depth) {
    constexpr double TOLERANCE = 0.0005;
    // The area is cut to the viewport because it may reach beyond its edges. A depth of 1 is that
    // of the empty background, and a pick depth of 1.2 matches picture depths from 0.5995 to
    // 0.6005.
    return std::ranges::any_of(
        viewport.ReadDepths(area & QRect({}, viewport.GetSize())),
        [depth](float seen) { return seen == 1 || std::abs(seen - depth / 2) <= TOLERANCE; });
}

} // namespace

QRect CLitKSelectionManager::GetPickArea(const QPoint& point) const {
    return GetSquareAround(point, GetViewport(), 1);
}

// Anchors are found from four times as far as sensors.
QRect CLitKSelectionManager::GetAnchorPickArea(const QPoint& point) const {
    return GetSquareAround(point, GetViewport(), 4);
}

CLitKSelectionManager::Sensors CLitKSelectionManager::PickSensors(const QRect& area, bool linksOnly,
                                                                  bool meshesOnly, bool forTools) {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return {};
    // Candidates are chosen by the depth of the picture.
    viewport->CatchUp();
    // QRect::center() would lie one pixel short of the middle of a square with an even side, so
    // the point is worked out from the corner.
    const QPoint half(area.width() / 2, area.height() / 2);
    // With Ctrl or Shift held, a link no longer saves an actor from being passed over.
    const bool followsLinks = !(GetKeys() & (Qt::ControlModifier | Qt::ShiftModifier));
    // Tools see every actor, and sensors that aren't actors are never passed over.
    const auto isPassedOver = [&](const CLitSensor* sensor) {
        const auto* const actor = forTools ? nullptr : dynamic_cast<const CLitActor*>(sensor);
        return actor && IsPassedOver(*actor) && !(followsLinks && HasLink(*actor));
    };
    if (viewport->GetRenderer().CanRenderPickingBuffer()) {
        CLitSensor* const sensor = RenderPickAt(*viewport, area.topLeft() + half);
        // Pointing at nothing ends the ghosting.
        if (!sensor) ClearGhosts();
        // The buffer doesn't tell what lies behind.
        if (!IsGhosted(sensor) && !isPassedOver(sensor))
            return sensor ? Sensors{sensor} : Sensors{};
    }
    // Actors behind the seen surface are asked for only when the pick isn't for a tool and
    // m_bSelectCollaboration is off.
    Sensors candidates = CollectCandidates(*viewport, area.topLeft() + half, linksOnly, meshesOnly,
                                           !forTools && !m_bSelectCollaboration);
    std::erase_if(candidates, isPassedOver);
    if (CLitPreferences::GetInstance().GetGizmos() && !meshesOnly) {
        const std::vector<CLitGizmo*> gizmos = GetGizmos();
        // Gizmos are tried before everything else, the last of the list first. A hit on one can
        // then end the ranking before any actor is drawn.
        candidates.insert(candidates.begin(), gizmos.rbegin(), gizmos.rend());
    }
    const auto isGhosted = [this](const CLitSensor* sensor) { return IsGhosted(sensor); };
    std::vector<LitRankedSensor> ranked;
    {
        // The braces end the look as soon as the ranking is done.
        const LitLensLook look(*viewport, area.topLeft() + half);
        ranked = RankCandidates(*viewport, candidates, area);
    }
    // This must come before ghosts are removed: a pointer over a ghost has hit something, and the
    // ghosts stay.
    if (ranked.empty()) ClearGhosts();
    std::erase_if(ranked, [&](const LitRankedSensor& entry) { return isGhosted(entry.m_pSensor); });

    Sensors picked;
    for (const auto& [sensor, key] : ranked) {
        // The first hit is always taken. Others follow only while they and the first are product
        // information and their keys are within 0.0001 of its key. The first that doesn't fit ends
        // the list, even if a fitting one lies behind it.
        if (!picked.empty() && !(IsPmiSensor(picked.front()) && IsPmiSensor(sensor) &&
                                 key - ranked.front().m_dKey <= SAME_PMI_DEPTH))
            break;
        picked.push_back(sensor);
    }
    return picked;
}

CLitSensor* CLitKSelectionManager::PickAt(const QRect& area, bool linksOnly, bool meshesOnly) {
    // Picks as a tool does, so actors that the selection would pass over can be returned too.
    const Sensors picked = PickSensors(area, linksOnly, meshesOnly, true);
    return picked.empty() ? nullptr : picked.front();
}

CLitActor* CLitKSelectionManager::PickPartBehind(const CLitActor& cover,
                                                 const QPoint& pixel) const {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return nullptr;
    std::vector<CLitActor*> actors;
    // The hidden ones are needed, since the part that is sought lies behind the cover.
    viewport->GetPickCandidates(pixel, actors, true);
    Sensors parts;
    for (CLitActor* const actor : actors)
        if (actor->IsMesh() && actor != &cover) parts.push_back(actor);
    // Five by five pixels with the given one in the middle, whatever the mouse sensitivity.
    const QRect area(pixel - QPoint(2, 2), QSize(5, 5));
    const std::vector<LitRankedSensor> ranked = RankCandidates(*viewport, parts, area);
    return ranked.empty() ? nullptr : dynamic_cast<CLitActor*>(ranked.front().m_pSensor);
}

CLitAnchor* CLitKSelectionManager::PickAnchor(CLitKAssyGroup& group, const QRect& area) const {
    CLitViewport* const viewport = GetViewport();
    if (!viewport || !group.GetAnchorCount()) return nullptr;
    // A joint is dragged as a whole.
    const CLitKinematicManager* const kinematics = m_pVornic->GetKinematicManager();
    if (group.GetKineLink() && kinematics && kinematics->IsFreeDragging()) return nullptr;
    const LitLensLook look(*viewport, area.center());
    LitPickPass pass(*viewport, area);
    if (!pass) return nullptr;

    CLitAnchor* best = nullptr;
    double nearest = std::numeric_limits<double>::max();
    for (const auto& entry : group.GetAnchorMap()) {
        CLitAnchor& anchor = *entry.second;
        if (!anchor.m_bVisible || !anchor.m_bDraggable) continue;
        // Each anchor is drawn alone, so its depth can't be mistaken for that of another.
        const double depth = pass.GetDepth([&anchor](CLitDC* dc) { anchor.Draw(dc); });
        // A negative depth means that the anchor isn't in the area. Of equal depths the first in
        // the map wins.
        if (depth < 0 || depth >= nearest) continue;
        // Tested before the anchor is taken, so one that is cut away doesn't keep a farther one
        // from being picked.
        if (group.IsActor() && dynamic_cast<CLitAnchor3D*>(&anchor) &&
            pass.IsCutAway(*group.AsActor(), anchor.GetWorldFrame().GetOrigin()))
            continue;
        best = &anchor;
        nearest = depth;
    }
    return best;
}

LitForwardRef<CLitCurve> CLitKSelectionManager::PickDrawable(CLitActor& actor,
                                                             const QRect& area) const {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return nullptr;
    // Some actors make their features when they are asked for them.
    std::vector<LitRef<CLitObject>> features;
    actor.GetRecognizedFeatures(features);
    const CLitFrame& frame = actor.GetWorldFrame();
    const int reach = area.width() / 2;
    const QPoint middle = area.topLeft() + QPoint(reach, area.height() / 2);
    const LitLensLook look(*viewport, middle);
    std::vector<PickedCurve> picked;
    // Adds the curves that are drawn in the area, or their axes. Each round has its own pass,
    // which ends before the curves are ranked.
    const auto pick = [&](bool byAxis) {
        LitPickPass pass(*viewport, area);
        if (!pass) return;
        // The curves are in the actor's coordinates, so the ray is brought there, and the points
        // found are taken back to the world.
        const CLitAxis ray = frame.AxisToLocal(pass.GetRay());
        // The right Alt key leaves out what other surfaces hide, be they as clear as glass.
        const bool visibleOnly = GetKeys().testFlag(Qt::GroupSwitchModifier);
        for (const LitRef<CLitObject>& feature : features) {
            auto* const curve = dynamic_cast<CLitCurve*>(feature.get());
            if (!curve) continue;
            // The box is checked in the world first, which spares drawing curves that lie outside
            // the area.
            CLitBBox bound = curve->GetBound();
            bound.Transform(frame.GetMatrix());
            if (pass.Classify(bound.min, bound.max) == LitPickPass::Overlap::LIT_OUTSIDE) continue;
            const auto draw = [&](CLitDC*) {
                // The matrix pushed here is popped after the curve is drawn, so the stack is level
                // again for the next one.
                actor.PushWorldMatrix();
                byAxis ? curve->RenderAxis() : curve->Render(false);
                glPopMatrix();
            };
            const double depth = pass.GetDepth(draw, &actor);
            if (depth < 0 || (visibleOnly && !IsDepthSeenIn(*viewport, area, depth))) continue;
            const sglVec3f point =
                byAxis ? curve->FindForemostPoint(ray) : curve->FindNearestPoint(ray);
            picked.push_back({curve, depth, frame.PointToGlobal(point)});
        }
    };
    // The axis of an arc counts where there is no edge.
    for (const bool byAxis : {false, true}) {
        // The second round is reached only if no edge was left after the ranking, so edges and
        // axes never compete with each other.
        pick(byAxis);
        RankSeenCurves(picked, actor, *viewport, middle, reach);
        if (!picked.empty())
            return std::ranges::min_element(picked, {}, &PickedCurve::GetRank)->m_curve;
    }
    return nullptr;
}

std::optional<CLitAxis> CLitKSelectionManager::GetSurfaceAxis(CLitActor& actor,
                                                              const QPoint& pixel) const {
    CLitViewport* const viewport = GetViewport();
    if (!viewport) return {};
    // Stands for a pointer at the pixel with no button or key held, as the search works on a pick
    // event.
    LitPick pick{{pixel, Qt::NoButton, Qt::NoModifier}, *viewport, viewport->GetRenderer().GetDC()};
    FindSurfaceOf(pick, actor);
    // No actor in the result means that the pixel misses this one. Otherwise the axis starts at
    // the point hit and follows the normal there.
    if (!pick.m_pActor) return {};
    return CLitAxis(pick.m_point, pick.m_hit.m_vNormal);
}

std::optional<sglVec3f> CLitKSelectionManager::UnprojectScreenPoint(const QPoint& pixel) const {
    const CLitViewportManager* const viewports = GetViewportManager();
    if (!viewports || !GetViewport()) return {};
    const LitLensLook look(*GetViewport(), pixel);
    return viewports->ReadPointAtPixel(pixel);
}

sglVec3f CLitKSelectionManager::ProjectToViewPlane(const sglVec3f& reference,
                                                   const QPoint& pixel) const {
    const CLitViewportManager* const viewports = GetViewportManager();
    if (!viewports) return reference;
    // If the pixel gives no point on the plane, the reference comes back unchanged, so callers
    // always get a usable point.
    return viewports->GetPointOnViewPlane(pixel, reference).value_or(reference);
}
