#include "engine/views/camera/LitUprightCamera.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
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
#include <set>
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

/// Who looks like that sees the axis upright.
bool IsUpright(const CLitFrame& seen, const CLitFrame& vertical) {
    const sglVec3f up = seen.VectorToLocal(vertical.GetZAxis());
    return std::abs(up.x) < 1e-3f && up.y > -1e-3f;
}

/// It was placed for the present axis.
bool StandsUpright(const CLitFrame& seen, const CLitFrame& former, const CLitFrame& present) {
    return IsUpright(seen, present) && !IsUpright(seen, former);
}

/// Null for what doesn't move, such as an eye that rides on a part.
LitRef<CLitProperty> TurnPlace(const CLitProperty* place, const sglVec3f& target,
                               const CLitFrame& former, const CLitFrame& present) {
    const LitRef<CLitProperty> turned = place ? LitClone(*place) : nullptr;
    return turned && MovePlace(*turned, GetTurn(target, former, present), true) ? turned : nullptr;
}

/// Null for an eye that stays as it is.
LitRef<CLitProperty> TurnEye(const CLitProperty* eye, const CLitProperty* target,
                             const CLitFrame& former, const CLitFrame& present) {
    const auto* const from = dynamic_cast<const CLitPropAnchor*>(eye);
    const auto* const to = dynamic_cast<const CLitPropAnchor*>(target);
    if (!from || !to) return nullptr;
    if (StandsUpright(from->GetValue().GetWorldFrame(), former, present)) return nullptr;
    return TurnPlace(from, to->GetValue().GetWorldFrame().GetOrigin(), former, present);
}

/// The way of the camera's eye in the animation, around its target. Null without one.
LitRef<CLitTrack> TurnWay(CLitCameraActor& camera, const CLitFrame& former,
                          const CLitFrame& present) {
    std::set<std::int32_t> frames;
    for (const CLitTrack* const track : {camera.GetEyeTrack(), camera.GetTargetTrack()})
        if (track && !track->IsEmpty())
            for (const auto& [frame, key] : track->GetKeyMap()->GetKeys())
                frames.insert(frame);
    if (frames.empty()) return nullptr;
    const auto findAt = [&camera](std::int32_t anchor, std::int32_t frame) {
        const std::int32_t id = CLitPropAnchor::GetIDOf(anchor);
        CLitTrack* const track = camera.GetTrack(id);
        return track && !track->IsEmpty() ? track->GetValueAt(float(frame))
                                          : LitRef<CLitProperty>(camera.GetNeutralProperty(id));
    };
    const auto keys = LitMake<CLitKeyMap>();
    for (const std::int32_t frame : frames) {
        const LitRef<CLitProperty> eye = findAt(CLitCameraActor::LIT_EYE, frame);
        const LitRef<CLitProperty> target = findAt(CLitCameraActor::LIT_TARGET, frame);
        const LitRef<CLitProperty> turned = TurnEye(eye.get(), target.get(), former, present);
        if (eye) keys->AddKeyValue(frame, turned ? turned : LitClone(*eye));
    }
    const LitRef<CLitTrack> way = CLitCmdChangeTracks::GetOrCopyTrack(
        camera, CLitPropAnchor::GetIDOf(CLitCameraActor::LIT_EYE));
    way->SetKeyMap(keys);
    return way;
}

/// "Actor.Location" of the view's camera. Null if the view doesn't say where that is, or as above.
LitRef<CLitProperty> TurnCamera(const CLitView& view, CLitNavigator& navigator,
                                const CLitFrame& former, const CLitFrame& present) {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const LitRef<CLitProperty> place = view.GetRecord(navigator, s_nLocation);
    const auto* const location = dynamic_cast<const CLitPropLocation*>(place.get());
    const CLitFrame* const target = location ? location->GetValue().FindAttachedFrame() : nullptr;
    if (!target || StandsUpright(location->GetValue().GetFrame(), former, present)) return nullptr;
    return TurnPlace(location, target->GetOrigin(), former, present);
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
    const auto tracks = LitMake<CLitCmdChangeTracks>(core->GetKeyframer());
    if (camera && !atRest.IsNone()) {
        const auto getAtRest = [camera](std::int32_t anchor) {
            return camera->GetNeutralProperty(CLitPropAnchor::GetIDOf(anchor));
        };
        if (const auto eye =
                TurnEye(getAtRest(CLitCameraActor::LIT_EYE), getAtRest(CLitCameraActor::LIT_TARGET),
                        atRest.m_former, atRest.m_present))
            values->SetAtRest(*camera, eye);
        tracks->AddTrack(TurnWay(*camera, atRest.m_former, atRest.m_present));
    }
    if (LitIsInStartView(*core) && !inPicture.IsNone())
        if (const auto place = TurnCamera(*core->GetCurrentView(), navigator, inPicture.m_former,
                                          inPicture.m_present))
            values->SetInView(*core->GetCurrentView(), navigator, place);
    if (!values->IsEmpty()) history.PushCommand(values);
    if (tracks->IsEmpty()) return;
    // What is seen has turned already.
    const CLitNavigator::View seen = navigator.GetView();
    history.PushCommand(tracks);
    navigator.SetView(seen);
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
    if (StandsUpright(camera->GetFrame(), former, present)) return;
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

/// Of "Navigator.Camera.Vertical".
CLitFrame GetAxesOf(const CLitPropEnum& vertical, CLitViewport& viewport) {
    const auto* const own = dynamic_cast<const CLitPropVertical*>(&vertical);
    if (own && own->GetAxes()) return *own->GetAxes();
    const auto mode = std::int32_t(vertical.GetValue());
    if (mode != CLitPropVertical::OF_SYSTEM) return LitGetWorldAxes(mode);
    return GetSystemAxes(*viewport.GetVornic())
        .value_or(LitGetWorldAxes(viewport.GetNavigator()->GetWorldVerticalMode()));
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
    TurnPicture(viewport, inPicture);
    TurnWhatOpens(viewport, atRest, inPicture);
}

LitRef<CLitProperty> LitTurnCamera(const CLitView& view, CLitViewport& viewport,
                                   const CLitProperty& value) {
    const CLitVornic& core = *viewport.GetVornic();
    const LitRef<CLitProperty> record = value.GetName() == u"Navigator.Camera.Vertical"
                                            ? view.GetRecord(viewport, value.GetNameID())
                                            : nullptr;
    const auto* const former = dynamic_cast<const CLitPropEnum*>(record.get());
    const auto* const present = dynamic_cast<const CLitPropEnum*>(&value);
    // What the document opens with has turned already.
    if (!former || !present || (&view == core.GetCurrentView() && LitIsInStartView(core)))
        return nullptr;
    const AxesChange axes{GetAxesOf(*former, viewport), GetAxesOf(*present, viewport)};
    return axes.IsNone()
               ? nullptr
               : TurnCamera(view, *viewport.GetNavigator(), axes.m_former, axes.m_present);
}
