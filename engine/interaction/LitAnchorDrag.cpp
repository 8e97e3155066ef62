#include "engine/interaction/LitAnchorDrag.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitSnapManager.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitLensLook.h"

#include <cassert>

LitAnchorDrag::LitAnchorDrag(CLitKAssyGroup& group, CLitAnchor& anchor, const QPoint& start)
    : m_group(&group), m_original(LitClone(anchor)), m_start(start) {
    assert(group.GetVornic());
    group.OnAnchorDragStart(&anchor);
}

sglVec3f LitAnchorDrag::Snap(CLitViewport& viewport, const QPoint& point,
                             const sglVec3f& place) const {
    CLitSnapManager* const snap = m_group->GetVornic()->GetSnapManager();
    if (!snap || m_group->IsGrid() || m_group->IsPanelKind()) return place;
    CLitIntersectResult caught;
    const bool snapped = snap->Snap(point, place, &viewport.GetRenderer().GetDC(), caught, false);
    snap->ConfirmSnap(snapped);
    snap->EndSnap();
    return snapped ? caught.m_vSurfacePoint : place;
}

LitRef<CLitAnchor> LitAnchorDrag::MakeMovedCopy(CLitViewport& viewport, const QPoint& point) const {
    const LitRef<CLitAnchor> moved = LitClone(*m_original);
    moved->m_pSensor = m_group.get();
    if (dynamic_cast<CLitAnchor2D*>(moved.get())) {
        sglVec3f origin{float(point.x()), float(point.y()), 0};
        if (const QSize size = viewport.GetSize(); moved->IsPercentMode() && !size.isEmpty())
            origin = {origin.x * 100 / float(size.width()), origin.y * 100 / float(size.height()),
                      0};
        moved->SetOrigin(origin);
        return moved;
    }
    CLitFrame frame = moved->GetWorldFrame();
    const CLitKSelectionManager& selection = *m_group->GetVornic()->GetSelectionManager();
    const auto project = [&] {
        const LitLensLook look(viewport, point);
        return selection.ProjectToViewPlane(frame.GetOrigin(), point);
    };
    frame.SetOrigin(Snap(viewport, point, project()));
    moved->SetWorldFrame(frame);
    return moved;
}

void LitAnchorDrag::PutBack() {
    CLitAnchor* const anchor = GetAnchor();
    if (!anchor || anchor->IsEqual(*m_original)) return;
    *anchor = *m_original;
    m_group->InvalidateBound();
}

void LitAnchorDrag::Move(CLitViewport& viewport, const QPoint& point) {
    PutBack();
    m_group->OnAnchorDrag(MakeMovedCopy(viewport, point).get());
}

void LitAnchorDrag::Finish(CLitViewport& viewport, const QPoint& point) {
    if (viewport.IsWithinClick(m_start, point)) return Cancel();
    PutBack();
    const LitRef<CLitAnchor> dropped = MakeMovedCopy(viewport, point);
    m_group->OnAnchorDragEnd(dropped.get());
}

void LitAnchorDrag::Cancel() {
    PutBack();
    m_group->AbortAnchorDrag();
}
