/*
 * Turns mouse drags into moves of the curve's anchors. A dragged handle goes through FollowHandle,
 * which corrects its place and passes it to MoveAnchor; a dragged segment goes through
 * DragSegment, which moves a whole part of the curve. Both kinds share m_drag, begun on the press
 * and then committed or cancelled. The split kept in the drawable says that a segment is being
 * dragged; without it, mouse moves and releases go to the base class.
 */
#include "engine/annotations/curves/LitActorCurvePolyline.h"

#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Texts.h"

#include <limits>

namespace {

constexpr int KEEP_TANGENT_PROMPT = 11376;

sglVec3f GetWorldOrigin(const CLitAnchor& anchor) { return anchor.GetWorldFrame().GetOrigin(); }

} // namespace

// Handles

bool CLitActorCurvePolyline::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!anchor || !GetPolyline()) return false;
    m_drag.Begin();
    m_tangents.clear();
    const std::int32_t position = GetAnchorPosition(anchor);
    const CLitAnchor* const own = GetAnchorAt(position);
    if (!own) return true;
    // These lines are fixed when the drag starts, so with Alt the anchor slides along the segments
    // as they were then. An anchor at either end of the order gets only one line, as the position
    // beyond it is invalid.
    for (const CLitAnchor* neighbour : {GetAnchorAt(position - 1), GetAnchorAt(position + 1)})
        if (neighbour)
            m_tangents.emplace_back(own->GetOrigin(), neighbour->GetOrigin() - own->GetOrigin());
    return true;
}

// The handle is cloned, since only the copy is corrected. Without a pointer the handle's own place
// is used, and so it is for a mere line without Alt.
void CLitActorCurvePolyline::FollowHandle(const CLitAnchor& handle) {
    const LitRef<CLitAnchor> moved = LitClone(handle);
    const std::optional<LitDraggedHandle> pointer = LitDraggedHandle::Find(*this, &handle);
    if (pointer && pointer->m_viewport.IsAltDown()) {
        // The tangents are in the coordinates of the anchor's owner, so the ray has to be brought
        // there before distances are compared.
        const CLitDraw* const owner = handle.GetOwner();
        const CLitAxis ray =
            owner ? owner->GetWorldFrame().AxisToLocal(pointer->m_ray) : pointer->m_ray;
        double least = std::numeric_limits<double>::max();
        for (const CLitAxis& tangent : m_tangents) {
            sglVec3f nearest;
            const double distance = tangent.Distance(ray, &nearest);
            // A negative distance means that there is no nearest point. With distances of 3 and 2
            // the second line wins; when they are equal, the later one does.
            if (distance < 0 || distance > least) continue;
            least = distance;
            moved->SetOrigin(nearest);
        }
    } else if (const CLitAnchor* const former = FindAnchor(handle.m_nId); pointer && former) {
        // An area stays in its plane.
        if (const sglVec3f normal = FindFillNormal(); normal != sglVec3f())
            moved->SetOrigin(GetWorldFrame().PointToLocal(FindPointOnPlane(
                pointer->m_viewport, pointer->m_ray, GetWorldOrigin(*former), normal)));
    }
    MoveAnchor(LitMake<CLitPropAnchor>(*moved).get());
}

void CLitActorCurvePolyline::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor || !m_drag.IsActive()) return;
    if (CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr)
        io->ShowPrompt(platform::text(KEEP_TANGENT_PROMPT));
    FollowHandle(*anchor);
}

// The last position is applied before the commit, so that it is part of what is kept.
void CLitActorCurvePolyline::OnAnchorDragEnd(CLitAnchor* anchor) {
    if (anchor && m_drag.IsActive()) FollowHandle(*anchor);
    m_drag.Commit();
}

// Segments

bool CLitActorCurvePolyline::IsDraggingSegment() const {
    return GetPolyline() && GetPolyline()->m_draggedSplit;
}

bool CLitActorCurvePolyline::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    CLitActorCurve::OnMouseDown(viewport, point);
    CLitDrawPolyline* const line = GetPolyline();
    if (!viewport || !line) return false;
    line->m_draggedSplit.reset();
    // A segment needs a third anchor, because one of its ends slides along the neighbouring
    // segment. The old split is dropped first, so that a plain press can't continue an earlier
    // drag.
    if (viewport->IsAltDown() && line->m_bTrackSegment && GetAnchorCount() > 2) {
        line->m_draggedSplit =
            line->FindSplit(GetWorldFrame().AxisToLocal(viewport->GetPickAxis(point)));
        if (line->m_draggedSplit) m_drag.Begin();
    }
    return true;
}

void CLitActorCurvePolyline::DragSegment(const CLitAxis& ray) {
    // Each step starts again from the places at the press, so moves don't add up. If one of the
    // returns below is taken, the curve stays in that state.
    m_drag.Restore();
    const auto [index, after] = *GetPolyline()->m_draggedSplit;
    const auto segment = std::ptrdiff_t(index);
    const CLitAnchor *const start = GetAnchorAt(segment), *const end = GetAnchorAt(segment + 1);
    const CLitAnchor* const beyond = GetAnchorAt(after ? segment + 2 : segment - 1);
    if (!start || !end || !beyond) return;

    // The segment moves under the pointer, and one of its ends slides along its neighbour.
    const sglVec3f direction = GetWorldOrigin(*end) - GetWorldOrigin(*start);
    const sglVec3f sliding = GetWorldOrigin(after ? *end : *start);
    const CLitAxis rail(sliding, sliding - GetWorldOrigin(*beyond));
    sglVec3f pointer, slid;
    // Take a segment from (0,0) to (4,0) whose end slides on the line x = 4. With the pointer at
    // (1,2), the parallel through it meets that line at (4,2), so the shift is (0,2).
    if (ray.Distance({sliding, direction}, &pointer) < 0 ||
        rail.Distance({pointer, direction}, &slid) < 0)
        return;

    std::set<CLitAnchor*> moved;
    // Everything on the segment's side of the sliding end moves along and keeps its shape. With 5
    // anchors and segment 1, anchors 0 to 2 move if the end slides, and 1 to 4 if the start does.
    const std::ptrdiff_t last = after ? segment + 1 : std::ssize(m_anchorOrder) - 1;
    for (std::ptrdiff_t position = after ? 0 : segment; position <= last; ++position) {
        CLitAnchor* const anchor = GetAnchorAt(position);
        // An anchor that stands in the order twice must be shifted only once.
        if (!anchor || !moved.insert(anchor).second) continue;
        const sglVec3f place = GetWorldOrigin(*anchor) + (slid - sliding);
        const CLitDraw* const owner = anchor->GetOwner();
        anchor->SetOrigin(owner ? owner->GetWorldFrame().PointToLocal(place) : place);
    }
    UpdateFromAnchors();
}

void CLitActorCurvePolyline::OnMouseMove(CLitViewport* viewport, const QPoint& press,
                                         const QPoint& current) {
    if (!IsDraggingSegment()) return CLitActorCurve::OnMouseMove(viewport, press, current);
    if (viewport && viewport->IsAltDown()) DragSegment(viewport->GetPickAxis(current));
}

void CLitActorCurvePolyline::OnMouseUp(CLitViewport* viewport, const QPoint& press,
                                       const QPoint& release, CLitPropertyMap* changes) {
    if (!IsDraggingSegment()) return CLitActorCurve::OnMouseUp(viewport, press, release, changes);
    // If Alt is up or there is no map for the changes, nothing is committed, and OnClick below
    // cancels the drag.
    if (viewport && viewport->IsAltDown() && changes) {
        DragSegment(viewport->GetPickAxis(release));
        m_drag.CommitTo(*changes);
    }
    OnClick(viewport, press);
}

void CLitActorCurvePolyline::OnClick(CLitViewport*, const QPoint&) {
    m_drag.Cancel();
    if (CLitDrawPolyline* const line = GetPolyline()) line->m_draggedSplit.reset();
}
