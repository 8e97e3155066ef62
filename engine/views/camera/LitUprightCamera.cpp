#include "engine/views/camera/LitUprightCamera.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"

#include <cmath>
#include <utility>

namespace {

/// "Navigator.Camera.Vertical" that comes from the coordinate system
constexpr std::int32_t OF_SYSTEM = 6;

bool IsEdited(const CLitVornic* core) {
    return core && !core->IsChangingView() && LitIsEditing(*core);
}

/// Its vertical axis is the view's own.
bool IsOfView(CLitViewport& viewport) {
    return LitFindKeeper(*viewport.GetVornic(), viewport, nullptr) == LitKeeper::UPDATED_VIEW;
}

/// Around what is looked at, as the vertical axis has turned.
sglMatrixf GetTurn(const sglVec3f& target, const CLitFrame& former, const CLitFrame& present) {
    return sglMatrixf::translation(target) * present.GetMatrix() * former.GetInverseMatrix() *
           sglMatrixf::translation(-target);
}

/// Null for what doesn't move, such as an eye that rides on a part.
LitRef<CLitProperty> TurnPlace(const CLitProperty* place, const sglVec3f& target,
                               const CLitFrame& former, const CLitFrame& present) {
    const LitRef<CLitProperty> turned = place ? LitClone(*place) : nullptr;
    return turned && MovePlace(*turned, GetTurn(target, former, present), true) ? turned : nullptr;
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
    if (!IsEdited(core) || present.IsNear(former)) return;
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

/// Also when the step is undone or redone: the ground is below each time.
void TurnPicture(CLitViewport& viewport, const CLitFrame& former, const CLitFrame& present) {
    const CLitVornic* const core = viewport.GetVornic();
    const CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    const CLitCamera* const camera = viewport.GetCamera();
    if (!camera || !history || !(history->IsExecuting() || history->IsUndoing()) ||
        core->IsChangingView() || core->GetKeyframer()->IsChangingTime() || IsOfView(viewport) ||
        present.IsNear(former))
        return;
    // A step that the animation shows may be upright only now.
    const auto isUpright = [&seen = camera->GetFrame()](const CLitFrame& vertical) {
        const sglVec3f up = seen.VectorToLocal(vertical.GetZAxis());
        return std::abs(up.x) < 1e-3f && up.y > -1e-3f;
    };
    if (isUpright(present) && !isUpright(former)) return;
    CLitNavigator& navigator = *viewport.GetNavigator();
    navigator.AnnounceChange();
    CLitNavigator::View view = navigator.GetView();
    CLitFrame frame;
    frame.SetMatrix(GetTurn(camera->GetTargetPosition(), former, present) *
                    camera->GetFrame().GetMatrix());
    view.m_location.SetFrame(frame, false);
    navigator.SetView(view);
}

/// In the picture that is shown. The camera stays.
class ChangeAxis final : public CLitCommand {
public:
    ChangeAxis(CLitNavigator& navigator, std::int32_t axis)
        : m_navigator(&navigator), m_nAxis(axis) {}

    std::size_t GetObjectSize() const override { return sizeof(ChangeAxis); }
    bool IsIndependent() const override { return true; }
    bool Apply() override {
        m_navigator->SetVerticalMode(m_nAxis);
        return true;
    }
    bool Swap() override {
        std::swap(m_nAxis, m_nFormer);
        return true;
    }
    void Capture() override {}

private:
    const LitRef<CLitNavigator> m_navigator;
    std::int32_t m_nAxis;
    std::int32_t m_nFormer = OF_SYSTEM;
};

} // namespace

void LitKeepCameraUpright(CLitViewport& viewport, const CLitFrame& former) {
    // A shown view has an axis of its own.
    if (viewport.GetVornic() && !IsOfView(viewport))
        TurnWhatOpens(viewport, former, GetVerticalFrame(*viewport.GetNavigator()));
}

void LitKeepCameraUprightAtRest(CLitViewport& viewport, const CLitFrame& former) {
    const CLitFrame present = GetVerticalFrameAtRest(viewport);
    TurnWhatOpens(viewport, former, present);
    TurnPicture(viewport, former, present);
}

void LitKeepAxisOf(const CLitFrame& system, CLitViewport& viewport) {
    static const std::int32_t s_nVertical =
        CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Vertical");
    const CLitVornic* const core = viewport.GetVornic();
    CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    if (!history || !history->IsExecuting() || core->IsChangingView()) return;
    CLitNavigator& navigator = *viewport.GetNavigator();
    const std::int32_t nearest = LitFindNearestAxis(system.GetZAxis());
    // Redone, too: a value that is restored later would turn the camera.
    if (navigator.IsVerticalOfSystem() && IsOfView(viewport))
        history->PushCommand(LitMake<ChangeAxis>(navigator, nearest));
    if (!LitIsEditing(*core)) return;
    const auto values = LitMake<CLitCmdKeepValues>(core->GetPropertyManager());
    const auto replace = [&](const CLitProperty* axis, std::int32_t other, const auto& set) {
        const auto* const choice = dynamic_cast<const CLitPropEnum*>(axis);
        if (!choice || choice->GetValue() != OF_SYSTEM) return;
        const auto lasting = LitClone(*choice);
        lasting->SetValue(std::uint32_t(other));
        set(lasting);
    };
    // The document has its own again, unless there is another system.
    const std::int32_t own =
        core->GetSceneManager()->GetActiveCS() ? OF_SYSTEM : navigator.GetWorldVerticalMode();
    replace(viewport.GetNeutralProperty(s_nVertical), own,
            [&](const auto& axis) { values->SetAtRest(viewport, axis); });
    for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews()) {
        const bool isOfDocument = view == core->GetCurrentView() && LitIsInStartView(*core);
        replace(view->GetRecord(viewport, s_nVertical).get(), isOfDocument ? own : nearest,
                [&](const auto& axis) { values->SetInView(*view, viewport, axis); });
    }
    if (!values->IsEmpty()) history->PushCommand(values);
}
