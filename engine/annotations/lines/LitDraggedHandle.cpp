/*
 * Relates a dragged handle to the picture and finds what it is dropped on. Find takes the handle's
 * place and the ray through it from the current viewport. PickDropTarget then names the actor
 * under a pixel, and FindDropPoint the place on that actor, falling back from exact picking to the
 * picture's depth.
 */
#include "engine/annotations/lines/LitDraggedHandle.h"

#include "engine/document/core/LitVornic.h"
#include "engine/measurements/tools/LitReference.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitQuery.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/views/LitQueryPicking.h"

std::optional<LitDraggedHandle> LitDraggedHandle::Find(const CLitActor& actor,
                                                       const CLitAnchor* handle) {
    CLitViewport* const viewport =
        actor.GetVornic() ? actor.GetVornic()->GetCurrentViewport() : nullptr;
    const CLitCamera* const camera = viewport ? viewport->GetCamera() : nullptr;
    if (!handle || !camera) return std::nullopt;
    const sglVec3f point = handle->GetWorldFrame().GetOrigin();
    const CLitFrame& eye = camera->GetFrame();
    // In perspective the ray's direction leads from the eye to the point. In a parallel view it is
    // the same for every point: the camera's negative Z axis.
    return LitDraggedHandle{
        *viewport,
        point,
        {point, camera->IsPerspective() ? point - eye.GetOrigin() : -eye.GetZAxis()}};
}

sglVec2f LitDraggedHandle::Project(const sglVec3f& point) const {
    const sglVec3f window = m_viewport.GetRenderer().GetFrameMatrices().GetProjected(point, true);
    return {window.x, window.y};
}

QPoint LitDraggedHandle::GetPixel() const {
    return GetSeenPixel(m_viewport, m_point, Project(m_point));
}

void KeepScale(CLitFrame& frame, const CLitFrame& former) {
    const sglVec3f scale = former.GetScale();
    sglMatrixf matrix = frame.GetMatrix();
    // Multiplies, so the axes must have length 1 on entry: with a former scale of 2, (0, 1, 0)
    // becomes (0, 2, 0), while an axis already 2 long would become 4. The origin stays as it is.
    for (int axis = 0; axis < 3; ++axis)
        matrix.setColumn(axis, matrix.column(axis) * scale[axis]);
    frame.SetMatrix(matrix);
}

CLitActor* PickDropTarget(CLitActor& dragged, const QPoint& pixel) {
    constexpr int REACH = 2;
    const CLitVornic* const core = dragged.GetVornic();
    CLitKSelectionManager* const selections = core ? core->GetSelectionManager() : nullptr;
    if (!selections) return nullptr;
    // Reaches 2 pixels to each side, so pixel (100, 50) gives the 5 x 5 area from (98, 48) to
    // (102, 52).
    const QRect area = QRect(pixel, QSize(1, 1)).adjusted(-REACH, -REACH, REACH, REACH);
    const bool pickable = dragged.IsPickable();
    // The dragged actor lies under the pointer and would otherwise be found itself. Its former
    // state is restored afterwards, as it may have been unpickable before.
    dragged.SetPickable(false);
    CLitActor* const target = PickUnderLabels(*selections, area);
    dragged.SetPickable(pickable);
    // A cutting plane counts as no hit, and the search goes on with FindGhost at the exact pixel.
    if (target && !target->IsCuttingPlane()) return target;
    CLitViewport* const viewport = core->GetCurrentViewport();
    if (!viewport) return nullptr;
    LitPick pick{{pixel, Qt::NoButton, Qt::NoModifier}, *viewport, viewport->GetRenderer().GetDC()};
    FindGhost(pick);
    return pick.m_pActor;
}

std::optional<sglVec3f> FindDropPoint(const CLitActor& dragged, CLitActor& target,
                                      const QPoint& pixel) {
    const CLitVornic* const core = target.GetVornic();
    CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    if (!viewport || !core->GetSelectionManager()) return {};
    LitPick pick{{pixel, Qt::NoButton, Qt::NoModifier}, *viewport, viewport->GetRenderer().GetDC()};
    // Right beside a thin line, and between its dashes, the picture's depth isn't the line's.
    FindPickedActor(pick);
    // Something else was picked, so the target's own surface is searched. The actor is cleared
    // first, so that it is set below only if that search succeeds.
    if (pick.m_pActor != &target) {
        pick.m_pActor = nullptr;
        FindSurfaceOf(pick, target);
    }
    if (pick.m_pActor)
        return dragged.IsMeasurement() ? LitReference::AtSnappedPoint(pick).GetPoint()
                                       : pick.m_hit.m_vSurfacePoint;
    // The picture's depth is coarser, and may be that of an annotation in front.
    return core->GetSelectionManager()->UnprojectScreenPoint(pixel);
}
