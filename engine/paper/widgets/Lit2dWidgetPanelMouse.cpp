/*
 * Finds the panel under a pixel and turns mouse and handle drags into changes of a panel's
 * rectangle and leader. A drag begins by naming the properties it may change to m_drag; each move
 * restores them and applies the whole way from the start again, and the end commits or cancels.
 * Corner and leader handles are worked with in device pixels and mapped back to the panel's own
 * units before they are stored. After a change of geometry UpdateHandles puts the handles back
 * where the drawable now has its rectangle and leader.
 */
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/LitDraggedSize.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitIsPulsing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitLink.h"

#include <algorithm>
#include <cassert>

namespace {

/// The chord of a curved leader. The curve handle lies on the arc, beside the chord's middle.
class LeaderChord {
public:
    // When start and target coincide, the normal stays (0, 0), so that the handle falls on the
    // middle and no division by zero occurs.
    explicit LeaderChord(const LitLeader& leader)
        : m_middle(ToPoint(leader.m_start + leader.m_target) / 2) {
        const QPointF half = ToPoint(leader.m_target) - m_middle;
        m_dHalf = std::hypot(half.x(), half.y());
        if (m_dHalf > 0) m_normal = QPointF(-half.y(), half.x()) / m_dHalf;
    }

    // A curvature of 100 gives a half circle, as the arc's center then lies on the chord. With
    // half a chord of 10 and a curvature of 50, the center is 10 away, the radius 14.14 and the
    // handle 4.14 beside the middle. The least curvature keeps a straight leader from dividing by
    // zero; its handle lies practically on the chord.
    QPointF GetHandle(double curvature) const {
        constexpr double LEAST_CURVATURE = 0.001;
        const double toCenter =
            m_dHalf * 100 / std::max(std::abs(curvature), LEAST_CURVATURE) - m_dHalf;
        const double rise = std::hypot(toCenter, m_dHalf) - toCenter;
        return m_middle + m_normal * (curvature > 0 ? rise : -rise);
    }

    // The inverse of GetHandle. Only the distance along the normal counts, limited to half the
    // chord, so the result stays within -100 to 100. With half a chord of 10 and a handle 5 beside
    // it, the center is 75 / 10 = 7.5 away and the curvature 1000 / 17.5 = 57.1.
    double GetCurvature(const QPointF& handle) const {
        const double rise =
            std::clamp(QPointF::dotProduct(handle - m_middle, m_normal), -m_dHalf, m_dHalf);
        // On the chord there is no finite radius, and the next line would divide by zero.
        if (rise == 0) return 0;
        const double toCenter = (m_dHalf * m_dHalf - rise * rise) / (2 * std::abs(rise));
        return std::copysign(100 * m_dHalf / (toCenter + m_dHalf), rise);
    }

private:
    QPointF m_middle, m_normal;
    double m_dHalf;
};

bool IsCornerHandle(std::int32_t id) {
    return id >= LIT_HANDLE_TOP_LEFT && id <= LIT_HANDLE_BOTTOM_LEFT;
}

template <class Anchor>
void AddPanelHandle(CLitSensor& panel, std::int32_t id, bool saved = true) {
    const auto handle = LitMake<Anchor>();
    handle->m_nId = id;
    handle->m_bSaved = saved;
    handle->m_bDraggable = true;
    panel.AddAnchor(handle.get());
}

// A panel without a leader lacks some handles, so a missing one is skipped. Visibility and
// draggability change together: a hidden handle can't be taken hold of.
void PlacePanelHandle(const CLitSensor& panel, std::int32_t id, const QPointF& place, bool shown) {
    CLitAnchor* const handle = panel.FindAnchor(id);
    if (!handle) return;
    handle->SetOrigin(ToVector(place));
    handle->m_bVisible = handle->m_bDraggable = shown;
}

} // namespace

// Keeps two candidates in one pass, the topmost panel that shows something at the pixel and the
// topmost that is transparent there.
CLit2dWidgetPanel* LitFindPanelAt(const CLitViewport& viewport, const QPoint& pixel, bool blank) {
    LitActorList widgets = viewport.GetVornic()->GetSceneManager()->Get2dWidgets();
    // The lens lies over them.
    if (viewport.IsInspectorActive()) viewport.GetInspector()->FilterPickList(pixel, widgets);
    CLit2dWidgetPanel *shown = nullptr, *transparent = nullptr;
    for (CLitActor* const actor : widgets) {
        auto* const panel = dynamic_cast<CLit2dWidgetPanel*>(actor);
        if (!panel || !panel->IsSeen() || panel->IsBackground() || panel->Is2dArea() ||
            !panel->GetScreenRect().contains(pixel))
            continue;
        const bool isShown = panel->IsSeenAt(pixel);
        if (!isShown && panel->IsFrozen()) continue;
        CLit2dWidgetPanel*& top = isShown ? shown : transparent;
        // With equal depths the later one in the list wins.
        if (!top || panel->GetDepth() >= top->GetDepth()) top = panel;
    }
    // A panel that shows something always goes first; the transparent one is returned only with
    // `blank`. Otherwise the result is null when nothing is shown there.
    return shown || !blank ? shown : transparent;
}

// The panel as a whole

bool CLit2dWidgetPanel::IsSeenAt(const QPointF& pixel) const {
    const QRectF rect = GetScreenRect();
    if (!IsSeen() || rect.isEmpty() || !rect.contains(pixel)) return false;
    const QPointF way = pixel - rect.topLeft();
    // The drawable is asked in fractions of the rectangle: 50 pixels into a width of 200 is 0.25.
    // The check for an empty rectangle above keeps this from dividing by zero.
    return GetDrawable2d()->IsOpaqueAt({way.x() / rect.width(), way.y() / rect.height()});
}

// Returns 0 for a miss. m_bLinkArea is reset first and set only on a hit, so it tells whether the
// last pick fell inside the margin. A panel that is excluded from selection can still be hit if it
// has a link.
double CLit2dWidgetPanel::GetScreenPickDepth(int x, int y) {
    constexpr double DRAG_MARGIN = 5;
    m_bLinkArea = false;
    const QRectF rect = GetScreenRect();
    const QPointF point(x, y);
    if (!IsVisible() || IsReplaced() || rect.isEmpty() || !rect.contains(point) ||
        (IsSelectionExcluded() && !GetLink().IsDefined()))
        return 0;
    // A panel with a link is dragged by its edge.
    const double margin = LitIsPulsing(*this) ? 0 : DRAG_MARGIN * GetViewport()->GetPixelRatio();
    const bool isInside = x > rect.left() + margin && x < rect.right() - margin &&
                          y > rect.top() + margin && y < rect.bottom() - margin;
    // While it is selected its frame is seen, however faint the panel is there.
    const CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    const bool isOnFrame = !isInside && selections && selections->GetSelection()->Contains(this);
    if (!isOnFrame && !IsSeenAt(point)) return 0;
    m_bLinkArea = isInside;
    return GetPickValue();
}

// The same keys as OnMouseDown gives to the drag, so keep the two lists alike.
void CLit2dWidgetPanel::AppendDragModifiers(CLitModifierList& list) {
    if (GetDrawable2d() && !IsFrozen())
        AppendPanelModifiers(list, true, {u"Widget.Left", u"Widget.Top", u"Widget.Arrow.Origin"});
}

// With an active link the press is refused, so no drag begins and OnMouseMove does nothing.
bool CLit2dWidgetPanel::OnMouseDown(CLitViewport*, const QPoint&) {
    if (!GetDrawable2d() || IsFrozen() || (IsLinkActive() && GetLink().IsDefined())) return false;
    m_pAttachedLine = nullptr;
    m_bMoving = true;
    m_drag.Begin({u"Widget.Left", u"Widget.Top", u"Widget.Arrow.Origin"});
    return true;
}

void CLit2dWidgetPanel::OnMouseMove(CLitViewport* viewport, const QPoint& press,
                                    const QPoint& current) {
    if (!viewport || !m_drag.IsActive()) return;
    m_pAttachedLine = nullptr;
    // The way is counted from the press, not from the last event. Without restoring, moves to 10
    // and then 25 pixels from the press would add up to 35.
    m_drag.Restore();
    MoveBy(LimitDrag(current - press, *viewport), viewport);
}

// A panel that lies beyond the edge already goes no further.
QPointF CLit2dWidgetPanel::LimitDrag(QPointF way, const CLitViewport& viewport) const {
    // The smaller component is dropped; when both are equal, the panel moves vertically.
    if (viewport.IsShiftDown()) (std::abs(way.x()) <= std::abs(way.y()) ? way.rx() : way.ry()) = 0;
    const CLitPaperOutputManager* const paper =
        m_pVornic ? m_pVornic->GetPaperOutputManager() : nullptr;
    if (!paper || !GetDrawable2d()) return way;
    const QRectF rect = GetDrawable2d()->GetPixelRect(&viewport).normalized();
    const QRectF view({}, viewport.GetSize());
    QRectF room = view;
    if (GetUnits() == LitWidgetUnits::LIT_MILLIMETRES) {
        room = paper->GetPaperExtent(viewport);
        // Pictures are taken of all that is seen, beside the sheet as well.
        if (Is2dArea()) room |= view;
    }
    // What is larger than the room can be dragged until its other edge is seen.
    const auto limit = [](double length, double toStart, double toEnd) {
        // Including 0 means that staying in place is always allowed. A panel from 100 to 300 in a
        // room from 0 to 1000 may go from -100 to 700; one from 0 to 1500 from -500 to 0; one from
        // -50 to 150 from 0 to 850, thus not further out.
        const auto [least, most] = std::minmax({0.0, toStart, toEnd});
        return std::clamp(length, least, most);
    };
    return {limit(way.x(), room.left() - rect.left(), room.right() - rect.right()),
            limit(way.y(), room.top() - rect.top(), room.bottom() - rect.bottom())};
}

void CLit2dWidgetPanel::OnMouseUp(CLitViewport* viewport, const QPoint& press,
                                  const QPoint& release, CLitPropertyMap* changes) {
    // The release may be at another pixel than the last move, so the final position is applied
    // before the commit. Without a map to take the changes, the drag is undone.
    OnMouseMove(viewport, press, release);
    m_bMoving = false;
    changes ? m_drag.CommitTo(*changes) : m_drag.Cancel();
}

// A press that turns out to be a click has already begun a drag in OnMouseDown, which must end
// here without a change.
void CLit2dWidgetPanel::OnClick(CLitViewport*, const QPoint&) {
    m_bMoving = false;
    m_drag.Cancel();
}

// Placing the handles

QPointF CLit2dWidgetPanel::GetCorner(const QRectF& rect, std::int32_t corner) {
    assert(IsCornerHandle(corner));
    // The order is that of the LitPanelHandle values, clockwise from the top left. MoveHandle
    // relies on it to find the opposite corner.
    return std::array{rect.topLeft(), rect.topRight(), rect.bottomRight(),
                      rect.bottomLeft()}[std::size_t(corner)];
}

// A panel that can have a leader needs its drawable by now, since CreateTextHandles reads the
// attach kind from it.
void CLit2dWidgetPanel::CreateHandles() {
    for (std::int32_t corner = 0; IsCornerHandle(corner); ++corner)
        AddPanelHandle<CLitAnchor2D>(*this, corner);
    if (CanHaveLeader()) {
        AddPanelHandle<CLitAnchor3D>(*this, LIT_HANDLE_TARGET);
        AddPanelHandle<CLitAnchor2D>(*this, LIT_HANDLE_ARROW_ORIGIN);
        AddPanelHandle<CLitAnchor2D>(*this, LIT_HANDLE_CURVE);
        CreateTextHandles();
    }
    UpdateHandles();
}

// Brings the two handles in line with the attach kind, so it has to run again whenever that
// changes. They are not saved.
void CLit2dWidgetPanel::CreateTextHandles() {
    for (const std::int32_t id : {LIT_HANDLE_LEADER_MIDDLE, LIT_HANDLE_LEADER_CENTER})
        if (GetDrawable2d()->m_nAttachKind == LIT_ATTACH_USER)
            AddPanelHandle<CLitAnchor2D>(*this, id, false);
        else
            RemoveAnchor(FindAnchor(id));
}

void CLit2dWidgetPanel::SetDrawAnchor(CLitPropEnum* property) {
    if (!property || !GetDrawable2d()) return;
    // Must be read before the base class stores the new kind. Only a leader that is switched on by
    // an edit gets a new target; one from a file or an undo keeps its own.
    const bool isNew = GetDrawable2d()->m_nAttachKind == LIT_ATTACH_NONE;
    CLitModifierAttach::SetDrawAnchor(property);
    if (isNew && IsBeingEdited()) PlaceNewTarget();
    CreateTextHandles();
    UpdateHandles();
    if (GetDrawable2d()->m_nAttachKind != LIT_ATTACH_USER) return;
    for (const QStringView key : {u"Text.Position.Middle", u"Text.Position.Center"})
        if (const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
            !HasNeutralProperty(id))
            AddNeutralProperty(id);
}

// One that nobody has placed yet lies at the origin, which may be out of sight: there it couldn't
// be taken hold of. It comes to the side where there is more room.
void CLit2dWidgetPanel::PlaceNewTarget() {
    const CLitAnchor* const target = FindAnchor(LIT_HANDLE_TARGET);
    const CLitViewport* const viewport = GetViewport();
    if (!target || target->GetOwnerHandle() || target->GetOrigin() != sglVec3f() || !viewport)
        return;
    const QRectF rect = GetScreenRect();
    const double right = viewport->GetSize().width();
    // Halfway between the panel and the farther edge of the view. In a view 1000 wide, a panel
    // from 600 to 900 gets 300, and one from 100 to 300 gets 650.
    const double beside =
        rect.left() > right - rect.right() ? rect.left() / 2 : (rect.right() + right) / 2;
    sglVec3f seen;
    viewport->ReadPointAtPixel(QPointF(beside, rect.center().y()).toPoint(), seen);
    // The anchor itself is left alone; a moved copy goes through ChangeProperty, so that placing
    // it is a part of the edit.
    const LitRef<CLitAnchor> placed = LitClone(*target);
    placed->SetOrigin(seen);
    ChangeProperty(LitMake<CLitPropAnchor>(*placed), false);
}

void CLit2dWidgetPanel::UpdateHandles() {
    if (!GetDrawable2d()) return;
    const QRectF rect = GetDrawable2d()->GetPixelRect(GetViewport());
    for (std::int32_t corner = 0; IsCornerHandle(corner); ++corner)
        PlacePanelHandle(*this, corner, GetCorner(rect, corner), !IsFrozen() && IsResizable());
    UpdateLeaderHandles();
}

// The target is brought up to date first, because the leader is computed from it. Without a leader
// the handles are placed by a default one, but hidden.
void CLit2dWidgetPanel::UpdateLeaderHandles() {
    UpdateFromAnchors();
    const std::optional<LitLeader> seen = GetDrawable2d()->GetLeader(GetViewport());
    const LitLeader leader = seen.value_or(LitLeader());
    const bool shown = seen && !IsFrozen();
    // The target lies in space, so unlike the others it isn't moved to a pixel here.
    if (CLitAnchor* const target = FindAnchor(LIT_HANDLE_TARGET)) target->m_bVisible = shown;
    // Hidden for a user-shaped leader, whose center handle lies on the same point.
    PlacePanelHandle(*this, LIT_HANDLE_ARROW_ORIGIN, ToPoint(leader.m_start),
                     shown && leader.m_nKind != LIT_ATTACH_USER);
    PlacePanelHandle(*this, LIT_HANDLE_LEADER_MIDDLE, ToPoint(leader.m_elbow), shown);
    PlacePanelHandle(*this, LIT_HANDLE_LEADER_CENTER, ToPoint(leader.m_start), shown);
    PlacePanelHandle(*this, LIT_HANDLE_CURVE,
                     LeaderChord(leader).GetHandle(GetAttachLine()->m_fCurvature),
                     shown && leader.IsTail());
}

// Dragging the handles

bool CLit2dWidgetPanel::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!anchor || !GetDrawable2d() || IsFrozen()) return false;
    m_bDraggingHandle = IsCornerHandle(anchor->m_nId);
    // One list serves all handles, so it has to cover whatever DragCorner and DragLeaderHandle
    // write. A new property that they change belongs here too.
    m_drag.Begin({u"Widget.Left", u"Widget.Top", u"Widget.Width", u"Widget.Height",
                  u"Widget.Arrow.Origin", u"Text.Position.Middle", u"Text.Position.Center",
                  u"Text.Attach.Line.Width", u"Text.Attach.Line.Curvature",
                  u"VectorImage.Scale.Line"});
    return true;
}

void CLit2dWidgetPanel::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor || !m_drag.IsActive() || !GetViewport()) return;
    // Each step starts from the state before the drag; otherwise the scaling of the line width in
    // DragCorner would multiply with every event.
    m_drag.Restore();
    if (anchor->m_nId == LIT_HANDLE_TARGET)
        MoveAnchor(LitMake<CLitPropAnchor>(*anchor).get());
    else if (IsCornerHandle(anchor->m_nId))
        DragCorner(anchor->m_nId, ToPoint(anchor->GetOrigin()));
    else
        DragLeaderHandle(anchor->m_nId, ToPoint(anchor->GetOrigin()));
    // The geometry may not have followed the pointer, for example at the minimum size, so the
    // handles go back to where it really is.
    UpdateHandles();
}

void CLit2dWidgetPanel::OnAnchorDragEnd(CLitAnchor* anchor) {
    // The owner and the point must be in the anchor before OnAnchorDrag makes a property of it.
    if (anchor && anchor->m_nId == LIT_HANDLE_TARGET) AttachDroppedTarget(*anchor);
    OnAnchorDrag(anchor);
    m_bDraggingHandle = false;
    m_drag.Commit();
}

void CLit2dWidgetPanel::AbortAnchorDrag() {
    m_bDraggingHandle = false;
    m_drag.Cancel();
}

// A curved leader keeps its share of the width.
void CLit2dWidgetPanel::DragCorner(std::int32_t corner, const QPointF& point) {
    CLitDraw2dWidget& drawable = *GetDrawable2d();
    // Taken before the rectangle changes, as both the leader's origin and the line width are
    // scaled against it. From 200 to 300 pixels wide, the line becomes 1.5 times as wide.
    const QRectF before = GetScreenRect();
    UpdateRectFromHandles(MoveHandle(before, corner, point));
    drawable.m_arrowOrigin = FollowRect(drawable.m_arrowOrigin, before);
    if (before.width() != 0 && drawable.m_nAttachKind == LIT_ATTACH_ARC_TOOLTIP)
        drawable.m_lineStyle->m_pLineStroke->m_fWidth *=
            float(GetScreenRect().width() / before.width());
}

QRectF CLit2dWidgetPanel::MoveHandle(const QRectF& rect, std::int32_t corner,
                                     const QPointF& point) const {
    // The opposite corner stays where it is.
    const QPointF fixed = GetCorner(rect, (corner + 2) % 4);
    // Signs that point away from the fixed corner, such as (-1, -1) for the top left, so sizes are
    // positive on the handle's own side. With the fixed corner at (300, 200) and the pointer at
    // (50, 80), the size is 250 by 120.
    const QPointF outwards = GetCorner({-1, -1, 2, 2}, corner);
    const QSizeF toPointer((point.x() - fixed.x()) * outwards.x(),
                           (point.y() - fixed.y()) * outwards.y());
    const double least = CLitPaperOutputManager::PaperToScreenLength(GetViewport(), MINIMUM_SIZE);

    // Percentages have other proportions than what is seen.
    double aspect = GetUnits() == LitWidgetUnits::LIT_PERCENT ? rect.height() / rect.width()
                                                              : std::abs(GetImageHeightForWidth(1));
    if (m_nResizeMode == ResizeMode::LIT_CIRCUMSCRIBED) aspect = 1;
    const bool proportional = GetDrawable2d()->m_bKeepAspectRatio ||
                              m_nResizeMode != ResizeMode::LIT_FREE || GetViewport()->IsShiftDown();
    // An aspect of 0 stands for free resizing. It is also passed when the aspect isn't finite, as
    // with a width of 0.
    const QSizeF size =
        LitGetDraggedSize(toPointer, proportional && std::isfinite(aspect) ? aspect : 0, least);
    return QRectF(fixed, QSizeF(size.width() * outwards.x(), size.height() * outwards.y()))
        .normalized();
}

void CLit2dWidgetPanel::UpdateRectFromHandles(const QRectF& rect) {
    CLitDraw2dWidget& drawable = *GetDrawable2d();
    QRectF own = drawable.GetMapping(GetViewport()).inverted().mapRect(rect);
    if (m_nResizeMode == ResizeMode::LIT_CIRCUMSCRIBED) {
        // The side of the handles' square is the panel's diagonal, which is split by the present
        // proportions. A panel of 40 by 30 has a square of 50; dragged to 100 it becomes 80 by 60.
        // The old size must be read before SetSize, and the center set again because setSize keeps
        // the top left corner.
        const QPointF center = own.center();
        const double angle = std::atan2(GetHeight(), GetWidth());
        own.setSize(QSizeF(std::cos(angle), std::sin(angle)) * own.height());
        own.moveCenter(center);
    }
    drawable.SetPosition(float(own.left()), float(own.top()));
    drawable.SetSize(float(own.width()), float(own.height()));
}

void CLit2dWidgetPanel::DragLeaderHandle(std::int32_t id, const QPointF& point) {
    CLitDraw2dWidget& drawable = *GetDrawable2d();
    const QTransform mapping = drawable.GetMapping(GetViewport());
    if (id == LIT_HANDLE_ARROW_ORIGIN) {
        drawable.m_arrowOrigin = ToVector(mapping.inverted().map(point));
    } else if (id == LIT_HANDLE_LEADER_MIDDLE || id == LIT_HANDLE_LEADER_CENTER) {
        // The two points are stored as offsets from the leader's origin, through a mapping of
        // their own, so they follow when the origin moves.
        const QPointF offset = point - mapping.map(ToPoint(drawable.m_arrowOrigin));
        (id == LIT_HANDLE_LEADER_MIDDLE ? drawable.m_positionMiddle : drawable.m_positionCenter) =
            ToVector(drawable.GetOffsetMapping(GetViewport()).inverted().map(offset));
    } else if (const std::optional<LitLeader> leader = drawable.GetLeader(GetViewport());
               leader && id == LIT_HANDLE_CURVE) {
        drawable.m_lineStyle->m_fCurvature = float(LeaderChord(*leader).GetCurvature(point));
    }
}

void CLit2dWidgetPanel::AttachDroppedTarget(CLitAnchor& anchor) {
    constexpr int SEARCH_RINGS = 10, SEARCH_SECTORS = 16;
    constexpr float SEARCH_RADIUS = 100;
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    if (!projection || !m_pVornic->GetSelectionManager()) return;
    CLitFrame frame = anchor.GetWorldFrame();
    const sglVec2f seen = projection->Project(frame.GetOrigin());
    const QPoint pixel = QPointF(seen.x, seen.y).toPoint();

    // What is hit becomes the owner, except for 2D overlays. The point is preferably on the
    // owner's surface, else the nearest found around the pixel, and failing both stays where it
    // was dropped.
    CLitActor* owner = PickDropTarget(*this, pixel);
    if (owner && owner->Is2dOverlay()) owner = nullptr;
    const CLitViewport& viewport = projection->GetViewport();
    const float radius = SEARCH_RADIUS * float(viewport.GetPixelRatio());
    sglVec3f nearby;
    if (const auto surface = owner ? FindDropPoint(*this, *owner, pixel) : std::nullopt)
        frame.SetOrigin(*surface);
    else if (viewport.ReadPointNearPixel(pixel, nearby, radius, SEARCH_RINGS, SEARCH_SECTORS))
        frame.SetOrigin(nearby);
    // The frame was read in the world and is set again after the owner has changed, so that the
    // target keeps its place in the world.
    anchor.SetOwner(owner);
    anchor.SetWorldFrame(frame);
}
