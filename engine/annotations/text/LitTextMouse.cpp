/*
 * Picks a text label with the mouse, and moves the label or its anchors. Picking first drops a
 * label whose area in the window is far from the ray, and leaves the rest to the full test. Both
 * kinds of drag share m_drag: it begins with the names of the properties that may change, restores
 * them before a new step, and commits or cancels at the end. A step is thus worked out from the
 * state before the drag. A moving anchor is previewed through a copy, and is attached to what lies
 * under it only when dropped.
 */
#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/annotations/text/LitScreenAnchors.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitLensLook.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/values/LitLink.h"
#include "platform/Cursors.h"

#include <QScopedValueRollback>

// Picking

double CLitText::PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) {
    // Drawing a label to pick it costs much more than finding that it is far away.
    if (dc && ray && GetComponents().empty() && !IsNearRay(dc->GetViewport(), *ray)) return -1;
    // The full test also runs without a dc or a ray, and for a text with components, since
    // IsNearRay measures nothing but the label and its leaders.
    return CLitActorComposite::PickDepth(dc, buffer, ray);
}

// A false answer means the label can't be picked at all, so the method returns true whenever the
// box and the leader ends don't give a usable area. Only a label that was measured and lies
// outside the enlarged area is ruled out.
bool CLitText::IsNearRay(const CLitViewport* viewport, const CLitAxis& ray) const {
    CLitDrawText* const label = GetDrawText();
    const std::optional<LitWindowLabel> layout =
        label ? label->LayOutInWindow(viewport) : std::nullopt;
    const auto* const several = dynamic_cast<const CLitDrawTextToCofG*>(label);
    if (!layout || viewport->IsInspectorActive() || label->m_nAttachKind == LIT_ATTACH_USER ||
        (several && several->m_nDrawStyle != LIT_POINTS_ATTACH_LINES))
        return true;

    const LitViewProjection projection = *LitViewProjection::Of(viewport);
    const auto project = [&](const sglVec3f& point) {
        const sglVec2f seen = projection.Project(GetWorldFrame().PointToGlobal(point));
        return QPointF(seen.x, seen.y);
    };
    const QRectF box = layout->ToWindow(layout->GetBox());
    QRectF area = box;
    for (const sglVec3f& end : label->GetLeaderEnds()) {
        // A point behind the viewer has no meaningful place in the window, so the area can't be
        // bounded and the full test has to decide.
        if (!projection.IsInFront(GetWorldFrame().PointToGlobal(end))) return true;
        // Qt ignores a rectangle without width and height when uniting, so the end gets a size of
        // one pixel to count.
        area |= QRectF(project(end), QSizeF(1, 1));
    }
    // Room for the shape around the box, for icons, line ends and the bend of a tail.
    constexpr double POINTER_REACH = 40;
    const QRectF& bulging = label->m_nAttachKind == LIT_ATTACH_ARC_TOOLTIP ? area : box;
    // For a box of 100 by 20 at a pixel ratio of 1, and no arc tooltip, the room is 50 + 40 + 40 =
    // 130 pixels on each side.
    const double room = std::max(bulging.width(), bulging.height()) / 2 + 2 * box.height() +
                        POINTER_REACH * viewport->GetPixelRatio();
    const sglVec3f direction = ray.GetDirection().normalized();
    // This is the point of the ray at the depth of the text. The direction has length one, so the
    // dot product is a distance along the ray, and its absolute value keeps the point ahead of the
    // origin.
    const sglVec3f nearest =
        ray.GetOrigin() +
        direction * std::abs(direction.dot(label->GetTextPosition() - ray.GetOrigin()));
    return area.adjusted(-room, -room, room, room).contains(project(nearest));
}

bool CLitText::HasIcon() const {
    const auto* const label = dynamic_cast<const CLitDrawTextToCofG*>(GetDrawText());
    return label && label->GetSecondIcon();
}

bool CLitText::IsOverSecondIcon() const {
    auto* const label = dynamic_cast<CLitDrawTextToCofG*>(GetDrawText());
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetPointerViewport() : nullptr;
    const std::optional<QPoint> cursor = viewport ? viewport->GetCursorPos() : std::nullopt;
    return label && cursor && label->IsOverSecondIcon(viewport, *cursor);
}

void CLitText::SetHoverCursor() {
    constexpr int CROSSHAIR_CURSOR = 11476;
    if (IsOverSecondIcon())
        platform::showCursor(CROSSHAIR_CURSOR);
    else
        CLitActorComposite::SetHoverCursor();
}

// The label

void CLitText::AppendDragModifiers(CLitModifierList& list) {
    if (GetDrawText()) list.push_back(MakeOwnModifier(u"Text.Position"));
}

bool CLitText::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    CLitDrawText* const label = GetDrawText();
    // A press on the icon of a defined link starts no drag.
    if (!label || (GetLink().IsDefined() && label->IsOverLinkIcon(viewport, point))) return false;
    BeginLabelDrag();
    return true;
}

void CLitText::BeginLabelDrag() {
    m_bMoving = true;
    if (GetCalloutAlignment() == LIT_ALIGN_FREE_3D)
        m_drag.Begin({u"Text.Position", u"Quotation.Sector"});
    else
        m_drag.Begin(
            {u"Text.Position", u"Text.Callout2D", u"Text.CalloutAlignment", u"Quotation.Sector"});
}

void CLitText::OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) {
    if (!viewport || !GetDrawText()) return;
    if (!m_drag.IsActive()) BeginLabelDrag();
    MoveLabel(*viewport, press, current);
}

void CLitText::MoveLabel(CLitViewport& viewport, const QPoint& press, const QPoint& current) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&viewport);
    if (!projection) return;
    // The way is measured from the press, not from the last move, so the former position must be
    // back before it is read. Otherwise moves to 10 and then 15 pixels from the press would add up
    // to 25.
    m_drag.Restore();
    m_pAttachedLine = nullptr;
    CLitDrawText& label = *GetDrawText();
    const sglVec3f start = GetWorldFrame().PointToGlobal(label.GetTextPosition());
    const sglVec2f way{float(current.x() - press.x()), float(current.y() - press.y())};
    // Passing the start again as the reference point keeps the label at its former depth while it
    // follows the mouse across the window.
    const sglVec3f position = GetWorldFrame().PointToLocal(
        projection->Unproject(projection->Project(start) + way, start));

    if (viewport.IsAltDown()) {
        ForceFree3D();
        SetPosition(GetTextPoint(position));
        return OnLabelDragged();
    }
    if (IsPlacedAsCallout())
        SetCalloutAlignment(IsMeasurement() ? LIT_ALIGN_FREE_3D : LIT_ALIGN_FREE_2D);
    SetPosition(position);
    // The label projects the position it has now, so the new position in space has to be set
    // before this.
    SetCalloutPosition(label.ProjectToPaper(*projection));
    OnLabelDragged();
}

void CLitText::OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                         CLitPropertyMap* changes) {
    m_bMoving = false;
    const QPoint way = release - press;
    // A way of one pixel on both axes still counts as a click: (1, -1) cancels the drag, while (2,
    // 0) moves the label.
    const bool moved = std::abs(way.x()) > 1 || std::abs(way.y()) > 1;
    if (!viewport || !changes || !moved || !m_drag.IsActive() || !GetDrawText())
        return m_drag.Cancel();
    // The release may lie beyond the last reported move, so the label is placed once more before
    // the values are committed.
    MoveLabel(*viewport, press, release);
    m_drag.CommitTo(*changes);
}

void CLitText::OnClick(CLitViewport*, const QPoint&) {
    m_bMoving = false;
    m_drag.Cancel();
}

// Anchors

bool CLitText::OnAnchorDragStart(CLitAnchor*) {
    // The list covers what MoveDraggedAnchor can change besides the anchor: the text position, the
    // kind of attachment and the two control points. A property that is changed there but not
    // named here wouldn't be restored between steps.
    m_drag.Begin(
        {u"Text.Position", u"Text.DrawAnchor", u"Text.Position.Middle", u"Text.Position.Center"});
    return true;
}

void CLitText::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor || !GetDrawText()) return;
    // The preview changes the owner and the frame of a copy, so the dragged anchor itself keeps
    // them until it is dropped.
    const LitRef<CLitAnchor> dragged = LitClone(*anchor);
    if (LacksOwner(*dragged)) {
        // The text would stay where its part was.
        dragged->SetOwner(nullptr);
        dragged->SetWorldFrame(anchor->GetWorldFrame());
    }
    MakeAnchorRelative(*dragged, *this, GetViewport());
    MoveDraggedAnchor(*dragged);
}

void CLitText::OnAnchorDragEnd(CLitAnchor* anchor) {
    if (!anchor || !GetDrawText()) return m_drag.Cancel();
    if (!m_drag.IsActive()) OnAnchorDragStart(anchor);
    // Read before the drop, which may replace the owner. The comparison below uses it to tell
    // whether the label points at something else now.
    const CLitDraw* const formerOwner = anchor->GetOwner();
    AttachDroppedAnchor(*anchor);
    // AttachDroppedAnchor cancels the drag when it refuses the drop, and then there is nothing to
    // move or commit.
    if (!m_drag.IsActive()) return;
    MoveDraggedAnchor(*anchor);
    m_drag.Commit();

    if (anchor->GetOwner() == formerOwner || IsControlAnchor(anchor->m_nId)) return;
    OnTargetsChanged();
    // The grid offers the properties of the new part.
    CLitKPropertyManager* const properties = m_pVornic ? m_pVornic->GetPropertyManager() : nullptr;
    if (!properties) return;
    // The flag goes back to its former value when the method returns, so only this refresh is
    // forced.
    const QScopedValueRollback rebuild(properties->m_bForcedRebuild, true);
    properties->RefreshSelection();
}

void CLitText::AbortAnchorDrag() { m_drag.Cancel(); }

void CLitText::MoveDraggedAnchor(const CLitAnchor& dragged) {
    m_drag.Restore();
    if (IsControlAnchor(dragged.m_nId)) return MoveControlPoint(dragged);
    CLitDrawText& label = *GetDrawText();
    // Dragging a point of a label without a leader gives it one. This comes after the restore,
    // which would undo it, and is therefore repeated at each step.
    if (label.m_nAttachKind == LIT_ATTACH_NONE) label.m_nAttachKind = LIT_ATTACH_MODEL;

    // The label stays where it is while its target moves.
    const sglVec3f place = GetWorldFrame().PointToGlobal(label.GetTextPosition());
    MoveAnchor(LitMake<CLitPropAnchor>(dragged).get());
    // Moving the target may move the frame of the text too, so the kept place is made local again
    // with the new frame. If an unrotated frame goes from x = 0 to x = 5, a text at x = 8 in the
    // world changes from 8 to 3 locally.
    if (dragged.m_nId == LIT_ANCHOR_TARGET) SetPosition(GetWorldFrame().PointToLocal(place));
}

// The points are kept in coordinates that face the viewer and begin at the text position.
void CLitText::MoveControlPoint(const CLitAnchor& dragged) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    if (!projection) return;
    CLitDrawText& label = *GetDrawText();
    // A difference of two points is a direction with a length, so it is turned into the camera's
    // frame as a vector, without the camera's own position.
    const sglVec3f offset = dragged.GetWorldFrame().GetOrigin() -
                            GetWorldFrame().PointToGlobal(label.GetTextPosition());
    (dragged.m_nId == LIT_ANCHOR_ATTACH_MIDDLE ? label.m_positionMiddle : label.m_positionCenter) =
        projection->GetCameraFrame().VectorToLocal(offset);
}

std::optional<QPoint> CLitText::GetDraggedPixel(const CLitAnchor& anchor) const {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    if (!projection) return {};
    const sglVec3f point = anchor.GetWorldFrame().GetOrigin();
    if (dynamic_cast<const CLitAnchor2D*>(&anchor))
        return QPointF(anchor.GetOrigin().x, anchor.GetOrigin().y).toPoint();
    return GetSeenPixel(*GetViewport(), point, projection->Project(point));
}

/// Points on the screen that belong to nothing else count from the panel of the label's first one.
/// Null when the anchor is that one itself, or there is no panel.
static LitRef<CLitHandle> FindSharedPanel(const CLitText& text, std::int32_t id) {
    for (const auto& [otherId, other] : text.GetAnchorMap())
        if (dynamic_cast<const CLitAnchor2D*>(other.get()))
            return otherId == id ? nullptr : other->GetOwnerHandle();
    return nullptr;
}

void CLitText::AttachDroppedAnchor(CLitAnchor& anchor) {
    const CLitViewport* const viewport = GetViewport();
    const std::optional<QPoint> pixel = GetDraggedPixel(anchor);
    // With Alt held the anchor isn't attached to what lies under the mouse. Control anchors shape
    // the label and never take a target.
    if (!pixel || IsControlAnchor(anchor.m_nId) || viewport->IsAltDown())
        return MakeAnchorRelative(anchor, *this, viewport);

    CLitActor* const target = PickDropTarget(*this, *pixel);
    const bool isOnScreen = target && target->Is2dOverlay();
    // A grid is no target, and empty space is one only when free anchors are allowed.
    if (target ? target->IsGrid() : !AllowsFreeAnchors())
        return MakeAnchorRelative(anchor, *this, viewport);
    // The text stands in space, where its first point is: that one goes back.
    if (isOnScreen && anchor.m_nId == LIT_ANCHOR_TARGET) return m_drag.Cancel();
    if (isOnScreen || (!target && dynamic_cast<const CLitAnchor2D*>(&anchor))) {
        anchor.SetOwner(target);
        if (!target) anchor.SetOwnerHandle(FindSharedPanel(*this, anchor.m_nId));
        return PutAnchorOnPixel(anchor, *pixel, *this, viewport);
    }
    // The frame is read before the owner changes and written back after it, so that the anchor
    // keeps its place in the world. On a target the origin moves to the point found under the
    // pixel, or stays if none is found.
    CLitFrame frame = anchor.GetWorldFrame();
    if (target) frame.SetOrigin(FindDropPoint(*this, *target, *pixel).value_or(frame.GetOrigin()));
    anchor.SetOwner(target);
    anchor.SetWorldFrame(frame);
}
