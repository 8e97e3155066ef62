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
#include "engine/views/navigation/LitReturnToView.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <set>
#include <utility>
#include <vector>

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

std::int32_t GetLocationId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    return s_nId;
}

/// Within the group above it. Null for where it rests.
CLitFrame GetPlace(const CLitKAssyGroup& group, const CLitProperty* place) {
    const auto* const location = dynamic_cast<const CLitPropLocation*>(
        place ? place : group.GetNeutralProperty(GetLocationId()));
    return location ? location->GetValue().GetFrame() : group.GetLocalFrame();
}

/// The corners of the parts that pass the test, where they and the groups above them stand.
std::vector<sglVec3f> GetCorners(const CLitVornic& core,
                                 const std::function<bool(CLitActor&)>& isSeen,
                                 const std::function<CLitFrame(CLitKAssyGroup&)>& getPlace) {
    std::vector<sglVec3f> corners;
    for (CLitActor* const part :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY)) {
        if (!isSeen(*part) || part->GetBound().isEmpty()) continue;
        CLitFrame frame;
        for (CLitKAssyGroup* group = part; group; group = group->GetFrameParent())
            frame.ApplyMatrix(getPlace(*group).GetMatrix());
        std::vector<sglVec3f> own;
        part->GetBound().GetCorners(own);
        for (const sglVec3f& corner : own)
            corners.push_back(frame.PointToGlobal(corner));
    }
    return corners;
}

/// What a picture shows, and through which lens.
struct Shown {
    std::vector<sglVec3f> m_corners;
    /// 0 in parallel projection.
    double m_dFieldOfView;
};

/// The camera says by the ids of its values what its lens is like. Null for as it is at present.
double GetFieldOfView(const CLitCamera& camera,
                      const std::function<LitRef<CLitProperty>(std::int32_t)>& findValue) {
    const auto find = [&findValue](QStringView key) {
        return findValue(CLitPropIDServer::Instance().GetID(key));
    };
    const LitRef<CLitProperty> projection = find(u"Navigator.Camera.Proj.Persp");
    const LitRef<CLitProperty> opening = find(u"Navigator.Camera.Fov");
    const auto* const isPerspective = dynamic_cast<const CLitProp<bool>*>(projection.get());
    const auto* const fov = dynamic_cast<const CLitPropNumerical<float>*>(opening.get());
    if (!(isPerspective ? isPerspective->GetValue() : camera.IsPerspective())) return 0;
    return fov && fov->GetValue() > 0 ? double(fov->GetValue()) : camera.GetFieldOfView();
}

/// How far the camera moves away once it has turned: parts that were whole in the picture fill as
/// much of it again, though what was wide may be high now.
float GetStepBack(const CLitViewport& viewport, const Shown& shown, const CLitFrame& former,
                  const CLitFrame& present) {
    const QSize size = viewport.GetSize();
    if (size.isEmpty() || !(shown.m_dFieldOfView > 0)) return 0;
    const double height = std::tan(shown.m_dFieldOfView / 2);
    const double width = height * size.width() / size.height();
    const auto getNeed = [&](const sglVec3f& point) {
        return std::max(std::abs(point.x) / width, std::abs(point.y) / height);
    };
    double filled = 0;
    for (const sglVec3f& corner : shown.m_corners) {
        const sglVec3f seen = former.PointToLocal(corner);
        if (seen.z >= 0) return 0;
        filled = std::max(filled, getNeed(seen) / -seen.z);
    }
    // Boxes are larger than what they hold.
    constexpr double WHOLE = 1.2;
    if (!(filled > 0) || filled > WHOLE) return 0;
    double back = -std::numeric_limits<double>::infinity();
    for (const sglVec3f& corner : shown.m_corners) {
        const sglVec3f seen = present.PointToLocal(corner);
        back = std::max(back, getNeed(seen) / filled + seen.z);
    }
    return float(back);
}

struct AxesChange {
    CLitFrame m_former, m_present;
    bool IsNone() const { return m_present.IsNear(m_former); }
};

/// Where somebody looks from who has turned with the axis.
CLitFrame TurnSight(const CLitViewport& viewport, const CLitFrame& seen, const sglVec3f& target,
                    const Shown& shown, const AxesChange& axes) {
    CLitFrame turned;
    turned.SetMatrix(GetTurn(target, axes.m_former, axes.m_present) * seen.GetMatrix());
    turned.Translate(turned.GetZAxis() * GetStepBack(viewport, shown, seen, turned));
    return turned;
}

/// Null for an eye that stays as it is, such as one that rides on a part.
LitRef<CLitProperty> TurnEye(const CLitViewport& viewport, const CLitProperty* eye,
                             const CLitProperty* target, const Shown& shown,
                             const AxesChange& axes) {
    const auto* const from = dynamic_cast<const CLitPropAnchor*>(eye);
    const auto* const to = dynamic_cast<const CLitPropAnchor*>(target);
    if (!from || !to) return nullptr;
    const CLitFrame seen = from->GetValue().GetWorldFrame();
    if (StandsUpright(seen, axes.m_former, axes.m_present)) return nullptr;
    const CLitFrame turned =
        TurnSight(viewport, seen, to->GetValue().GetWorldFrame().GetOrigin(), shown, axes);
    const LitRef<CLitProperty> place = LitClone(*eye);
    return MovePlace(*place, turned.GetMatrix() * seen.GetInverseMatrix(), true) ? place : nullptr;
}

/// As the animation has them at that time.
Shown GetShownAt(const CLitViewport& viewport, CLitCameraActor& camera, std::int32_t time) {
    const auto findValue = [time](CLitModifiable& object, std::int32_t id) {
        CLitTrack* const track = object.GetTrack(id);
        return track && !track->IsEmpty() ? track->GetValueAt(float(time))
                                          : LitRef<CLitProperty>(object.GetNeutralProperty(id));
    };
    std::vector<sglVec3f> corners = GetCorners(
        *viewport.GetVornic(),
        [](CLitActor& part) { return part.GetVisibilityAtRest() == LIT_LIVING; },
        [&findValue](CLitKAssyGroup& group) {
            return GetPlace(group, findValue(group, GetLocationId()).get());
        });
    return {std::move(corners), GetFieldOfView(*viewport.GetCamera(), [&](std::int32_t id) {
                return findValue(camera, id);
            })};
}

/// The way of the camera's eye in the animation, around its target. Null without one.
LitRef<CLitTrack> TurnWay(const CLitViewport& viewport, CLitCameraActor& camera,
                          const AxesChange& axes) {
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
        const LitRef<CLitProperty> turned =
            TurnEye(viewport, eye.get(), target.get(), GetShownAt(viewport, camera, frame), axes);
        if (eye) keys->AddKeyValue(frame, turned ? turned : LitClone(*eye));
    }
    const LitRef<CLitTrack> way = CLitCmdChangeTracks::GetOrCopyTrack(
        camera, CLitPropAnchor::GetIDOf(CLitCameraActor::LIT_EYE));
    way->SetKeyMap(keys);
    return way;
}

/// "Actor.Location" of the view's camera. Null if the view doesn't say where that is, or as above.
LitRef<CLitProperty> TurnCamera(const CLitViewport& viewport, CLitView& view,
                                const AxesChange& axes) {
    const LitRef<CLitProperty> place = view.GetRecord(*viewport.GetNavigator(), GetLocationId());
    const auto* const location = dynamic_cast<const CLitPropLocation*>(place.get());
    const CLitFrame* const target = location ? location->GetValue().FindAttachedFrame() : nullptr;
    if (!target || StandsUpright(location->GetValue().GetFrame(), axes.m_former, axes.m_present))
        return nullptr;
    std::vector<sglVec3f> corners = GetCorners(
        *viewport.GetVornic(),
        [&view](CLitActor& part) { return view.StateContains(LIT_MODE_SHOWN, &part); },
        [&view](CLitKAssyGroup& group) {
            return GetPlace(group, view.GetRecord(group, GetLocationId()).get());
        });
    const Shown shown{std::move(corners),
                      GetFieldOfView(*viewport.GetCamera(), [&](std::int32_t id) {
                          return view.GetRecord(*viewport.GetNavigator(), id);
                      })};
    const LitRef<CLitPropLocation> turned = LitClone(*location);
    CLitLocation sight = location->GetValue();
    sight.SetFrame(TurnSight(viewport, sight.GetFrame(), target->GetOrigin(), shown, axes), false);
    turned->SetValue(sight);
    return turned;
}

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
        if (const auto eye = TurnEye(viewport, getAtRest(CLitCameraActor::LIT_EYE),
                                     getAtRest(CLitCameraActor::LIT_TARGET),
                                     GetShownAt(viewport, *camera, 0), atRest))
            values->SetAtRest(*camera, eye);
        tracks->AddTrack(TurnWay(viewport, *camera, atRest));
    }
    if (LitIsInStartView(*core) && !inPicture.IsNone())
        if (const auto place = TurnCamera(viewport, *core->GetCurrentView(), inPicture))
            values->SetInView(*core->GetCurrentView(), navigator, place);
    if (!values->IsEmpty()) history.PushCommand(values);
    if (tracks->IsEmpty()) return;
    // What is seen has turned already.
    const CLitNavigator::View seen = navigator.GetView();
    history.PushCommand(tracks);
    navigator.SetView(seen);
}

void TurnPicture(CLitViewport& viewport, const AxesChange& axes) {
    const CLitVornic* const core = viewport.GetVornic();
    CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    const CLitCamera* const camera = viewport.GetCamera();
    if (!camera || !history || !history->IsExecuting() || core->IsChangingView() ||
        core->GetKeyframer()->IsChangingTime() || LitIsVerticalOfView(viewport) || axes.IsNone())
        return;
    // A step that the animation shows may be upright only now.
    if (StandsUpright(camera->GetFrame(), axes.m_former, axes.m_present)) return;
    CLitNavigator& navigator = *viewport.GetNavigator();
    navigator.AnnounceChange();
    // Redone, the change turns it again.
    history->PushCommand(LitMake<LitReturnToView>(navigator));
    CLitNavigator::View view = navigator.GetView();
    std::vector<sglVec3f> corners = GetCorners(
        *core, [](CLitActor& part) { return part.GetVisibilityState() == LIT_LIVING; },
        [](CLitKAssyGroup& group) { return group.GetLocalFrame(); });
    const Shown shown{std::move(corners), camera->IsPerspective() ? camera->GetFieldOfView() : 0};
    view.m_location.SetFrame(
        TurnSight(viewport, camera->GetFrame(), camera->GetTargetPosition(), shown, axes), false);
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

LitRef<CLitProperty> LitTurnCamera(CLitView& view, CLitViewport& viewport,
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
    return axes.IsNone() ? nullptr : TurnCamera(viewport, view, axes);
}
