#include "engine/views/camera/LitUprightCamera.h"

#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/property/LitPropIDServer.h"

namespace {

/// Null for what doesn't move, such as an eye that rides on a part.
LitRef<CLitProperty> TurnPlace(const CLitProperty* place, const sglVec3f& target,
                               const CLitFrame& former, const CLitFrame& present) {
    const LitRef<CLitProperty> turned = place ? LitClone(*place) : nullptr;
    const sglMatrixf turn = sglMatrixf::translation(target) * present.GetMatrix() *
                            former.GetInverseMatrix() * sglMatrixf::translation(-target);
    return turned && MovePlace(*turned, turn, true) ? turned : nullptr;
}

/// Where the document's camera rests. Null if it doesn't rest anywhere yet.
LitRef<CLitProperty> TurnEye(const CLitCameraActor& camera, const CLitFrame& former,
                             const CLitFrame& present) {
    const auto find = [&camera](std::int32_t anchor) {
        return dynamic_cast<const CLitPropAnchor*>(
            camera.GetNeutralProperty(CLitPropAnchor::GetIDOf(anchor)));
    };
    const CLitPropAnchor* const eye = find(CLitCameraActor::LIT_EYE);
    const CLitPropAnchor* const target = find(CLitCameraActor::LIT_TARGET);
    return target ? TurnPlace(eye, target->GetValue().GetWorldFrame().GetOrigin(), former, present)
                  : nullptr;
}

/// "Actor.Location" of the view's camera; null if the view doesn't say where that is.
LitRef<CLitProperty> TurnCamera(const CLitView& view, CLitNavigator& navigator,
                                const CLitFrame& former, const CLitFrame& present) {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const LitRef<CLitProperty> place = view.GetRecord(navigator, s_nLocation);
    const auto* const location = dynamic_cast<const CLitPropLocation*>(place.get());
    const CLitFrame* const target = location ? location->GetValue().FindAttachedFrame() : nullptr;
    return target ? TurnPlace(location, target->GetOrigin(), former, present) : nullptr;
}

void TurnWhatOpens(CLitViewport& viewport, const CLitFrame& former, const CLitFrame& present) {
    const CLitVornic* const core = viewport.GetVornic();
    if (!core || core->IsChangingView() || !LitIsEditing(*core) || present.IsNear(former)) return;
    CLitNavigator& navigator = *viewport.GetNavigator();
    CLitCommandManager& history = *core->GetCommandManager();
    CLitCameraActor* const camera = core->GetViewportManager()->GetCameraActor();
    const auto values = LitMake<CLitCmdKeepValues>(core->GetPropertyManager());
    if (const auto eye =
            camera && !camera->HasTracks() ? TurnEye(*camera, former, present) : nullptr)
        values->SetAtRest(*camera, eye);
    if (LitIsInStartView(*core))
        if (const auto place = TurnCamera(*core->GetCurrentView(), navigator, former, present))
            values->SetInView(*core->GetCurrentView(), navigator, place);
    if (!values->IsEmpty()) history.PushCommand(values);
}

/// Those that aren't shown stay as they are, with their ground.
void KeepAxesOfViews(CLitViewport& viewport, const CLitFrame& former, const CLitFrame& present) {
    static const std::int32_t s_nVertical =
        CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Vertical");
    const CLitVornic* const core = viewport.GetVornic();
    if (!core || core->IsChangingView() || !LitIsEditing(*core) || present.IsNear(former)) return;
    const auto values = LitMake<CLitCmdKeepValues>(core->GetPropertyManager());
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
        if (view != core->GetCurrentView())
            if (const auto axis =
                    LitGetLastingAxis(view->GetRecord(viewport, s_nVertical).get(), former))
                values->SetInView(*view, viewport, axis);
    if (!values->IsEmpty()) core->GetCommandManager()->PushCommand(values);
}

} // namespace

void LitKeepCameraUpright(CLitViewport& viewport, const CLitFrame& former) {
    const CLitVornic* const core = viewport.GetVornic();
    // A shown view has an axis of its own.
    if (core && LitFindKeeper(*core, viewport, nullptr) != LitKeeper::UPDATED_VIEW)
        TurnWhatOpens(viewport, former, GetVerticalFrame(*viewport.GetNavigator()));
}

void LitKeepCameraUprightAtRest(CLitViewport& viewport, const CLitFrame& former) {
    const CLitFrame present = GetVerticalFrameAtRest(viewport);
    TurnWhatOpens(viewport, former, present);
    KeepAxesOfViews(viewport, former, present);
}
