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
#include "engine/views/navigation/LitPropVertical.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/property/LitPropIDServer.h"

#include <cmath>
#include <optional>
#include <utility>

namespace {

bool IsEdited(const CLitVornic* core) {
    return core && !core->IsChangingView() && LitIsEditing(*core);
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

struct AxesChange {
    CLitFrame m_former, m_present;
    bool IsNone() const { return m_present.IsNear(m_former); }
};

/// The animation and the view over it, which may have axes of its own.
void TurnWhatOpens(CLitViewport& viewport, const AxesChange& atRest, const AxesChange& inPicture) {
    const CLitVornic* const core = viewport.GetVornic();
    if (!IsEdited(core)) return;
    CLitNavigator& navigator = *viewport.GetNavigator();
    CLitCommandManager& history = *core->GetCommandManager();
    CLitCameraActor* const camera = core->GetViewportManager()->GetCameraActor();
    const auto values = LitMake<CLitCmdKeepValues>(core->GetPropertyManager());
    if (camera && !camera->HasTracks() && !atRest.IsNone())
        if (const auto eye = TurnEye(*camera, atRest.m_former, atRest.m_present))
            values->SetAtRest(*camera, eye);
    if (LitIsInStartView(*core) && !inPicture.IsNone())
        if (const auto place = TurnCamera(*core->GetCurrentView(), navigator, inPicture.m_former,
                                          inPicture.m_present))
            values->SetInView(*core->GetCurrentView(), navigator, place);
    if (!values->IsEmpty()) history.PushCommand(values);
}

/// Undone, the picture is as it was, be it upright or not. Redone, the change turns it again.
class ReturnToView final : public CLitCommand {
public:
    explicit ReturnToView(CLitNavigator& navigator)
        : m_navigator(&navigator), m_view(navigator.GetView()) {}

    std::size_t GetObjectSize() const override { return sizeof(ReturnToView); }
    bool IsIndependent() const override { return true; }
    bool Apply() override {
        if (m_bUndone) m_navigator->SetView(m_view);
        return true;
    }
    bool Swap() override {
        m_bUndone = !m_bUndone;
        return true;
    }
    void Capture() override {}

private:
    const LitRef<CLitNavigator> m_navigator;
    const CLitNavigator::View m_view;
    bool m_bUndone = false;
};

void TurnPicture(CLitViewport& viewport, const AxesChange& axes) {
    const CLitVornic* const core = viewport.GetVornic();
    CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    const CLitCamera* const camera = viewport.GetCamera();
    if (!camera || !history || !history->IsExecuting() || core->IsChangingView() ||
        core->GetKeyframer()->IsChangingTime() || LitIsVerticalOfView(viewport) || axes.IsNone())
        return;
    const auto& [former, present] = axes;
    // A step that the animation shows may be upright only now.
    const auto isUpright = [&seen = camera->GetFrame()](const CLitFrame& vertical) {
        const sglVec3f up = seen.VectorToLocal(vertical.GetZAxis());
        return std::abs(up.x) < 1e-3f && up.y > -1e-3f;
    };
    if (isUpright(present) && !isUpright(former)) return;
    CLitNavigator& navigator = *viewport.GetNavigator();
    navigator.AnnounceChange();
    history->PushCommand(LitMake<ReturnToView>(navigator));
    CLitNavigator::View view = navigator.GetView();
    CLitFrame frame;
    frame.SetMatrix(GetTurn(camera->GetTargetPosition(), former, present) *
                    camera->GetFrame().GetMatrix());
    view.m_location.SetFrame(frame, false);
    navigator.SetView(view);
}

/// Without one, there are none.
std::optional<CLitFrame> GetSystemAxes(const CLitVornic& core) {
    const CLitSceneManager& scene = *core.GetSceneManager();
    if (!scene.GetActiveCS()) return {};
    const CLitFrame system = scene.GetCurrentCSFrame();
    return CLitFrame({}, system.GetXAxis(), system.GetYAxis());
}

/// What a view keeps of a coordinate system that was like that.
LitRef<CLitPropVertical> MakeOwn(const CLitFrame& system) {
    const auto own = LitMake<CLitPropVertical>(u"Navigator.Camera.Vertical");
    own->SetValue(std::uint32_t(LitFindNearestAxis(system.GetZAxis())));
    own->SetAxes(system);
    return own;
}

bool IsOfSystem(const CLitProperty* vertical) {
    const auto* const choice = dynamic_cast<const CLitPropEnum*>(vertical);
    return choice && std::int32_t(choice->GetValue()) == CLitPropVertical::OF_SYSTEM;
}

/// The picture has lost the system that gave its vertical axis, or has got it back in an undo.
void FollowSystem(CLitViewport& viewport, const std::optional<CLitFrame>& former,
                  const std::optional<CLitFrame>& system) {
    static const std::int32_t s_nVertical =
        CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Vertical");
    CLitNavigator& navigator = *viewport.GetNavigator();
    const std::optional<CLitFrame>& own = navigator.GetOwnAxes();
    const bool isView = LitIsVerticalOfView(viewport);
    if (former && isView) {
        const LitRef<CLitPropVertical> kept = MakeOwn(*former);
        navigator.SetVerticalMode(std::int32_t(kept->GetValue()), kept->GetAxes());
    } else if (former && !system) {
        navigator.SetVerticalMode(navigator.GetWorldVerticalMode());
    } else if (system && (isView ? own && own->IsNear(*system)
                                 : IsOfSystem(viewport.GetNeutralProperty(s_nVertical)))) {
        navigator.SetVerticalMode(CLitPropVertical::OF_SYSTEM);
    }
}

/// In views and in the document, for whatever had its vertical axis from the coordinate system.
void KeepAxes(CLitViewport& viewport, const CLitFrame& system) {
    const CLitVornic& core = *viewport.GetVornic();
    if (!IsEdited(&core)) return;
    const LitRef<CLitPropVertical> ofView = MakeOwn(system);
    const std::int32_t id = ofView->GetID();
    const auto values = LitMake<CLitCmdKeepValues>(core.GetPropertyManager());
    // The document has its own again, unless there is another system.
    const auto ofDocument = LitMake<CLitPropVertical>(id);
    ofDocument->SetValue(std::uint32_t(core.GetSceneManager()->GetActiveCS()
                                           ? CLitPropVertical::OF_SYSTEM
                                           : viewport.GetNavigator()->GetWorldVerticalMode()));
    if (IsOfSystem(viewport.GetNeutralProperty(id))) values->SetAtRest(viewport, ofDocument);
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
        const bool isOfDocument = view == core.GetCurrentView() && LitIsInStartView(core) &&
                                  !LitIsVerticalOfView(viewport);
        if (IsOfSystem(view->GetRecord(viewport, id).get()))
            values->SetInView(*view, viewport, isOfDocument ? ofDocument : ofView);
    }
    if (!values->IsEmpty()) core.GetCommandManager()->PushCommand(values);
}

} // namespace

void LitTurnUpright(CLitViewport& viewport, const std::function<void()>& change) {
    const CLitVornic* const core = viewport.GetVornic();
    const CLitNavigator* const navigator = viewport.GetNavigator();
    if (!core || !core->GetSceneManager() || !navigator) return change();
    AxesChange atRest{GetVerticalFrameAtRest(viewport), {}};
    AxesChange inPicture{GetVerticalFrame(*navigator), {}};
    const std::optional<CLitFrame> formerSystem = GetSystemAxes(*core);
    const bool isOfSystem = navigator->GetVerticalMode() == CLitPropVertical::OF_SYSTEM;
    change();
    const std::optional<CLitFrame> system = GetSystemAxes(*core);
    const bool isSame = system && formerSystem ? system->IsNear(*formerSystem)
                                               : system.has_value() == formerSystem.has_value();
    if (!isSame && !core->IsChangingView())
        FollowSystem(viewport, isOfSystem ? formerSystem : std::nullopt, system);
    if (!isSame && formerSystem) KeepAxes(viewport, *formerSystem);
    atRest.m_present = GetVerticalFrameAtRest(viewport);
    inPicture.m_present = GetVerticalFrame(*navigator);
    TurnWhatOpens(viewport, atRest, inPicture);
    TurnPicture(viewport, inPicture);
}
