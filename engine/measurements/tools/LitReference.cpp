/*
 * Turns what the pointer hits into points, planes, lines and arcs that stay attached to an actor.
 * The constructor takes a world frame and stores it in the coordinates of the anchor owner;
 * GetFrame() applies the owner's present placement, so the reference follows when the actor moves.
 * Without an anchor owner the stored frame simply remains in the world. The finders build the
 * reference from world coordinates first and then, where the actor's own point is known, overwrite
 * the origin with it to avoid rounding.
 */
#include "engine/measurements/tools/LitReference.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitScreenAnchors.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/measure/LitMeasure.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/selection/LitQuery.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitViewport.h"

namespace {

/// Size and place of a curve of the picked actor, carried into the world.
LitReference MakeCurveReference(const LitPick& pick, LitReference::Shape shape, double size) {
    // The frame of the curve is in the actor's coordinates. It goes to the world here because the
    // constructor expects that, and the constructor takes it back.
    CLitFrame world = pick.m_curve->GetFrame();
    world.ApplyMatrix(pick.m_pActor->GetWorldFrame().GetMatrix());
    // Built from x and y, so that an arc of a mirrored part keeps its sense.
    LitReference curve(shape, {world.GetOrigin(), world.GetXAxis(), world.GetYAxis()},
                       pick.m_pActor);
    // Replaces the origin that has just gone to the world and back, and so may have been rounded,
    // by the exact one.
    curve.SetOwnPoint(pick.m_curve->GetFrame().GetOrigin());
    // The world's x axis carries the scale of the part: if it has length 2, a radius of 5 becomes
    // 10. One axis is enough, since a line runs along x and FindArc() lets only arcs through that
    // are still round.
    curve.m_fSize = float(size * world.GetXAxis().length());
    curve.m_bOfShape = true;
    return curve;
}

/// On a part that is stretched along one direction, most circles become ellipses.
bool IsStillRound(const CLitArc& arc, const CLitFrame& placement) {
    CLitFrame placed = arc.GetFrame();
    placed.ApplyMatrix(placement.GetMatrix());
    return GetScaleOfCircle(placed).has_value();
}

} // namespace

// Needs at least two references; the count isn't checked.
sglVec3f GetMiddle(LitReferences references) {
    return (references[0].GetPoint() + references[1].GetPoint()) * 0.5f;
}

bool IsAltHeld(const LitPick& pick) { return pick.m_mouse.m_keys & Qt::AltModifier; }

// GetAnchorOwner() reads m_actor, so the frame is first taken as it is and converted in the body,
// when the actor is set.
LitReference::LitReference(Shape shape, const CLitFrame& frame, CLitActor* actor)
    : m_nShape(shape), m_actor(actor), m_frame(frame) {
    if (const CLitActor* const owner = GetAnchorOwner())
        m_frame.ApplyMatrix(owner->GetWorldFrame().GetInverseMatrix());
}

LitReference LitReference::MakePoint(const sglVec3f& point, CLitActor* actor, LitAttachKind kind) {
    LitReference reference(POINT, {point, {1, 0, 0}, {0, 1, 0}}, actor);
    reference.m_nKind = kind;
    return reference;
}

LitReference LitReference::AtPointer(const LitPick& pick) {
    LitReference point = MakePoint(pick.m_hit.m_vSurfacePoint, pick.m_pActor);
    point.SetOwnPoint(pick.m_ownPoint);
    return point;
}

LitReference LitReference::AtSurface(const LitPick& pick) {
    LitReference point = MakePoint(pick.m_point, pick.m_pActor);
    point.SetOwnPoint(pick.m_ownPoint);
    return point;
}

LitReference LitReference::AtVertex(const LitPick& pick) {
    // NOTHING in x marks a hit without a vertex, whose coordinates must not be used as a point.
    if (pick.m_hit.m_vNearestVertex.x == CLitIntersectResult::NOTHING) return AtSurface(pick);
    LitReference vertex = MakePoint(pick.m_hit.m_vNearestVertex, pick.m_pActor, LIT_ATTACH_VERTEX);
    vertex.SetOwnPoint(pick.m_ownVertex);
    // A vertex that only a cut has made is no corner of the actor's own shape.
    vertex.m_bOfShape = !pick.m_bVertexOfCut;
    return vertex;
}

LitReference LitReference::AtSnappedPoint(const LitPick& pick) {
    const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&pick.m_viewport);
    // The distance to the vertex is compared in pixels, which takes a projection.
    if (!projection || !pick.m_pActor) return AtSurface(pick);
    // Without a vertex this is the surface point already, so either outcome of the comparison
    // below is right.
    LitReference vertex = AtVertex(pick);
    const QPoint& pointer = pick.m_mouse.m_point;
    const sglVec2f way =
        projection->Project(vertex.GetPoint()) - sglVec2f{float(pointer.x()), float(pointer.y())};
    // The preference is scaled to the pixels of the viewport: a sensitivity of 5 at a pixel ratio
    // of 2 reaches 10 pixels.
    const double reach =
        CLitPreferences::GetInstance().GetMouseSensitivity() * pick.m_viewport.GetPixelRatio();
    return way.length() <= reach ? vertex : AtSurface(pick);
}

std::optional<LitReference> LitReference::FindPlane(const LitPick& pick) {
    constexpr float NO_NORMAL = 1e-7f;
    // A normal of practically zero length gives no direction for the z axis.
    if (!pick.m_pActor || pick.m_hit.m_vNormal.equals({}, NO_NORMAL)) return {};
    CLitFrame frame;
    frame.SetFromOriginAndZAxis(pick.m_point, pick.m_hit.m_vNormal);
    LitReference plane(PLANE, frame, pick.m_pActor);
    plane.SetOwnPoint(pick.m_ownPoint);
    return plane;
}

std::optional<LitReference> LitReference::FindLine(const LitPick& pick) {
    // The cast also yields null when no curve was picked. A picked curve must come with its actor,
    // which is used unchecked from here on.
    const auto* const line = dynamic_cast<const CLitLine*>(pick.m_curve.get());
    if (!line) return {};
    return MakeCurveReference(pick, LINE, line->GetLength());
}

std::optional<LitReference> LitReference::FindArc(const LitPick& pick) {
    const auto* const arc = dynamic_cast<const CLitArc*>(pick.m_curve.get());
    if (!arc || !IsStillRound(*arc, pick.m_pActor->GetWorldFrame())) return {};
    LitReference reference = MakeCurveReference(pick, ARC, arc->GetRadius());
    // The sweep needs no scaling: arcs that have become ellipses were turned away above, and even
    // scaling keeps angles.
    reference.m_fSweep = float(arc->GetAngle());
    return reference;
}

std::optional<LitReference> LitReference::FindArcCenter(const LitPick& pick) {
    const auto* const arc = dynamic_cast<const CLitArc*>(pick.m_curve.get());
    // Unlike in FindArc(), a stretched part is no obstacle: the circle becomes an ellipse, but its
    // centre is still carried to the centre.
    if (!arc) return {};
    const sglVec3f point = arc->GetFrame().GetOrigin();
    LitReference center = MakePoint(pick.m_pActor->GetWorldFrame().PointToGlobal(point),
                                    pick.m_pActor, LIT_ATTACH_VERTEX);
    center.SetOwnPoint(point);
    center.m_bOfShape = true;
    return center;
}

std::optional<LitReference> LitReference::FindArcCenterOr(const LitPick& pick, LitReference point) {
    // The point of a coordinate system is its origin then, also next to an axis.
    const bool isSystem = pick.m_pActor && pick.m_pActor->IsCoordinateSystem();
    return IsAltHeld(pick) && pick.m_curve && !isSystem ? FindArcCenter(pick) : std::move(point);
}

CLitFrame LitReference::GetFrame() const {
    CLitFrame frame = m_frame;
    if (const CLitActor* const owner = GetAnchorOwner())
        frame.ApplyMatrix(owner->GetWorldFrame().GetMatrix());
    return frame;
}

sglVec3f LitReference::GetWayFrom(const LitReference& other) const {
    // Different actors have only the world in common. For the same one, the difference is taken
    // before going to the world: near 1,000,000 neighbouring floats are 0.0625 apart, so two
    // points at a distance of 0.01 could coincide there. If both actors are null, the stored
    // frames are in the world already.
    if (m_actor != other.m_actor) return GetPoint() - other.GetPoint();
    const sglVec3f way = m_frame.GetOrigin() - other.m_frame.GetOrigin();
    const CLitActor* const owner = GetAnchorOwner();
    return owner ? owner->GetWorldFrame().VectorToGlobal(way) : way;
}

// Needs an actor. The pixel is kept as an anchor on the widget, not as a number, so GetPixel() can
// work it out anew for the present viewport size; that one may be called only after this.
void LitReference::SetPixel(const QPoint& pixel, const CLitViewport& viewport) {
    m_onWidget = LitMake<CLitAnchor2D>();
    m_onWidget->SetOwner(m_actor.get());
    PutAnchorOnPixel(*m_onWidget, pixel, *m_actor, &viewport);
}

QPoint LitReference::GetPixel(const CLitViewport& viewport) const {
    const sglVec2f pixel = GetAnchorPixel(*m_onWidget, *m_actor, viewport.GetSize());
    return QPointF(pixel.x, pixel.y).toPoint();
}

bool LitReference::IsLost() const { return m_actor && HasLeftTheDocument(*m_actor); }

// Decides whether m_frame is in the actor's coordinates or in the world. The constructor,
// SetOwnPoint() and GetFrame() all rely on it, so the answer has to stay the same while a
// reference lives; otherwise a frame would be read in the wrong coordinates. Grids and 2D overlays
// hold no anchors. Other special actors do if they have a curve length, where 0 counts, or are of
// one of the kinds listed.
CLitActor* LitReference::GetAnchorOwner() const {
    if (!m_actor || m_actor->IsGrid() || m_actor->Is2dOverlay()) return nullptr;
    const bool holdsAnchors = !m_actor->IsSpecialActor() || m_actor->GetCurveLength() >= 0 ||
                              m_actor->HasKind(LIT_KIND_COORDINATE_SYSTEM | LIT_KIND_PANEL |
                                               LIT_KIND_PMI | LIT_KIND_COMPOSITE_INTERSECT);
    return holdsAnchors ? m_actor.get() : nullptr;
}
