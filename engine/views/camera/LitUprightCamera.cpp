/*
 * Turns the cameras, the seen picture and the ground along when the vertical axis gets another
 * direction. LitTurnUpright reads the axes before and after the change, settles what becomes of a
 * lost coordinate system, and then pushes commands for the picture, the animation's camera, the
 * start view and the ground. A Moment tells where values come from, so TurnCamera and TurnView
 * work alike for the present, a view and a frame of the animation. TurnView turns around the point
 * that is looked at, and KeepWhole then fits the distance or the height.
 */
#include "engine/views/camera/LitUprightCamera.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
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
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace {

// Steps that push commands ask this first. While a view is being applied, or outside of an edit,
// the axes may change without a new entry in the history.
bool IsEdited(const CLitVornic* core) {
    return core && !core->IsChangingView() && LitIsEditing(*core);
}

// Two frames whose z axes are the vertical directions before and after. LitTurnUpright fills in
// m_present after the change, so IsNone has no meaning there until then. Frames that are nearly
// equal count as no change.
struct AxesChange {
    CLitFrame m_former, m_present;
    bool IsNone() const { return m_present.IsNear(m_former); }
};

/// Who looks like that sees the present axis upright: the camera was placed for it.
bool StandsUpright(const CLitFrame& seen, const AxesChange& axes) {
    // In the camera's own coordinates x points to the right and y up, so an axis with nothing
    // along x isn't tilted in the picture. For somebody who looks straight along the axis both are
    // near 0, and the bound of -1e-3 lets that pass as upright, too.
    const auto isUpright = [&seen](const CLitFrame& vertical) {
        const sglVec3f up = seen.VectorToLocal(vertical.GetZAxis());
        return std::abs(up.x) < 1e-3f && up.y > -1e-3f;
    };
    // With Z up before and Y up now, a camera that has Z upright and looks along Y passes both
    // tests. It doesn't count as placed for the new axis, and so it turns.
    return isUpright(axes.m_present) && !isUpright(axes.m_former);
}

/// How the document is now, in a view, or at some time of the animation.
struct Moment {
    /// By the id of the property.
    std::function<LitRef<CLitProperty>(CLitModifiable&, std::int32_t)> m_findValue;
    // Moments differ in what they count as seen, so GetCorners asks here and not the part itself.
    std::function<bool(CLitActor&)> m_isSeen;

    template <class Property>
    LitRef<Property> Find(CLitModifiable& object, QStringView key) const {
        // Null if the moment has no such value or one of another type, so the result has to be
        // checked unless the value is known to exist.
        const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
        return LitRef<Property>(dynamic_cast<Property*>(m_findValue(object, id).get()));
    }
};

// The functions ask when they are called, so a moment made before a change tells how things are
// after it.
Moment GetPresent() {
    return {[](CLitModifiable& object, std::int32_t id) { return object.GetPropertyById(id); },
            [](CLitActor& part) { return part.GetVisibilityMode() == LIT_MODE_SHOWN; }};
}

// Keeps a reference to the view, which has to outlive the moment.
Moment GetMomentOf(CLitView& view) {
    return {[&view](CLitModifiable& object, std::int32_t id) { return view.GetRecord(object, id); },
            [&view](CLitActor& part) { return view.StateContains(LIT_MODE_SHOWN, &part); }};
}

/// Without a frame, at rest.
Moment GetMomentAt(std::optional<std::int32_t> frame) {
    return {[frame](CLitModifiable& object, std::int32_t id) {
                // A property without keys has its value at rest at any frame, so a camera whose
                // eye moves alone still finds its target.
                CLitTrack* const track = frame ? object.GetTrack(id) : nullptr;
                return track && !track->IsEmpty()
                           ? track->GetValueAt(float(*frame))
                           : LitRef<CLitProperty>(object.GetNeutralProperty(id));
            },
            [](CLitActor& part) { return part.GetVisibilityAtRest() == LIT_LIVING; }};
}

/// Of all that is seen, parts and labels, where it and the groups above it stand.
std::vector<std::vector<sglVec3f>> GetCorners(const CLitVornic& core, const Moment& moment) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const auto getPlace = [&](CLitKAssyGroup& group) {
        // A view or a track needn't hold a place for the group. Then the place at rest counts, and
        // without that the frame that the group has now.
        LitRef<CLitProperty> value = moment.m_findValue(group, id);
        if (!value) value = group.GetNeutralProperty(id);
        const auto* const place = dynamic_cast<const CLitPropLocation*>(value.get());
        return place ? place->GetValue().GetFrame() : group.GetLocalFrame();
    };
    std::vector<std::vector<sglVec3f>> corners;
    for (const LitActorCategory category :
         {LitActorCategory::LIT_GEOMETRY, LitActorCategory::LIT_TEXTS})
        for (CLitActor* const actor : core.GetSceneManager()->GetActors(category)) {
            // What measures between parts is as long as these are apart now.
            if (!moment.m_isSeen(*actor) || !actor->IsInSceneBound() || actor->Is2dOverlay() ||
                actor->GetBound().isEmpty() || actor->GetAnchorMap().size() > 1)
                continue;
            // From the actor outward: its own place first, then those of the groups above it,
            // until one has no frame parent. As the places come from the moment, the corners also
            // fit a view that isn't shown.
            CLitFrame frame;
            for (CLitKAssyGroup* group = actor; group; group = group->GetFrameParent())
                frame.ApplyMatrix(getPlace(*group).GetMatrix());
            // The reference holds until the next emplace_back, which may move the lists.
            std::vector<sglVec3f>& own = corners.emplace_back();
            CLitBBox bound = actor->GetBound();
            // Boxes are larger than what they hold.
            bound.ScaleAboutCenter(0.8f);
            bound.GetCorners(own);
            for (sglVec3f& corner : own)
                corner = frame.PointToGlobal(corner);
        }
    return corners;
}

/// How large a picture has to be, before and after the camera turns, to have something whole. The
/// size of a picture is the camera's distance or, in parallel projection, the height.
struct Needs {
    // Both begin at 0, so a negative need, as of something far beyond the middle, has no effect.
    double m_dFormer = 0, m_dPresent = 0;

    // Each side takes the larger need by itself: {4, 9} and {6, 5} together need {6, 9}.
    void Add(const Needs& others) {
        m_dFormer = std::max(m_dFormer, others.m_dFormer);
        m_dPresent = std::max(m_dPresent, others.m_dPresent);
    }
};

/// What was whole around the middle of the picture stays whole, though what was wide may be high
/// now, and a close-up stays as close. Whoever turns back gets the former picture, whatever was
/// tried in between: the spheres around the middle, by the logarithm of their radius, are always
/// the same, and each size has one of its own.
double TurnSize(double size, const std::map<int, Needs>& spheres) {
    if (spheres.empty()) return size;
    // The keys are powers of two: with 3 as the smallest key, least is 8 / 1000 = 0.008. There the
    // needs before and after are equal, so that very close pictures hardly change their size.
    const double least = std::exp2(spheres.begin()->first) / 1000;
    // inner has to start below the first outer, which is at least 0.99 times least. Otherwise the
    // division further down could be by zero.
    Needs inner{least / 2, least / 2}, whole{least, least};
    // A larger sphere needs a larger picture, if only a little.
    double share = 0.99;
    // From the smallest sphere to the largest, as the map is ordered. whole gathers the needs on
    // the way, so neither of them shrinks.
    for (auto sphere = spheres.begin(); sphere != spheres.end(); ++sphere) {
        whole.Add(sphere->second);
        // What lies close together is seen as one.
        if (spheres.contains(sphere->first + 1)) continue;
        // Grows with each group of neighboring spheres and ends at 1 at most: with two groups
        // among four spheres it is 0.9925, then 0.995. So outer lies beyond inner even if a larger
        // sphere needs no more, and a present size leads back to one former size.
        share += 0.01 / double(spheres.size());
        const Needs outer{whole.m_dFormer * share, whole.m_dPresent * share};
        if (size < outer.m_dFormer) {
            // The reciprocals of the sizes are interpolated, which leaves close-ups nearly alone.
            // With a single sphere of key 3 and needs {20, 40}, a size of 10 becomes about 13.3
            // and a size of 1 about 1.03. Below inner, way is more than 1 and the result is still
            // positive.
            const double way =
                (1 / size - 1 / outer.m_dFormer) / (1 / inner.m_dFormer - 1 / outer.m_dFormer);
            return 1 / std::lerp(1 / outer.m_dPresent, 1 / inner.m_dPresent, way);
        }
        // The next group starts where this one ended, so the sizes make no jump in between.
        inner = outer;
    }
    // Beyond the last group the size grows in proportion: with needs {20, 40}, 30 becomes 60.
    return size * inner.m_dPresent / inner.m_dFormer;
}

// Expects a view that has already turned around the center. Former and present eye are then
// equally far from it, and one distance serves for both.
void KeepWhole(CLitNavigator::View& view, const CLitFrame& former, const sglVec3f& center,
               double aspect, const std::vector<std::vector<sglVec3f>>& corners) {
    CLitFrame present = view.m_location.GetFrame();
    // The camera looks along its negative z axis, so a center in front of it gives a positive
    // distance.
    const double distance = -former.PointToLocal(center).z;
    // Half the height of the picture at a size of 1, in either projection.
    const double slope = view.m_bPerspective ? std::tan(view.m_dFieldOfView / 2) : 0.5;
    const double size = view.m_bPerspective ? distance : view.m_dOrthoSize;
    // Negated comparisons also refuse NaN. In perspective this leaves out a center behind the
    // camera, too.
    if (!(size > 0) || !(slope > 0) || !(aspect > 0)) return;
    // The size at which a corner touches the edge of the picture. With a distance of 10, a slope
    // of 0.5 and a corner at (0, 2, -9) it is 2 / 0.5 + 1 = 5: from there the corner is 4 away,
    // where half of the picture is 2 high.
    const auto getNeed = [&](const CLitFrame& eye, const sglVec3f& corner) {
        const sglVec3f seen = eye.PointToLocal(corner);
        return std::max(std::abs(seen.x) / aspect, double(std::abs(seen.y))) / slope +
               (view.m_bPerspective ? seen.z + distance : 0);
    };
    std::map<int, Needs> spheres;
    for (const std::vector<sglVec3f>& own : corners) {
        float radius = 0;
        Needs needs;
        for (const sglVec3f& corner : own) {
            // Depends on the model and the center but not on the eye, so turning back meets the
            // same spheres.
            radius = std::max(radius, corner.distance(center));
            needs.Add({getNeed(former, corner), getNeed(present, corner)});
        }
        // Radii from 8 to below 16 share the key 3. A radius of 0 has no logarithm, and a point in
        // the center needs no room.
        if (radius > 0) spheres[std::ilogb(radius)].Add(needs);
    }
    if (view.m_bPerspective) {
        // The z axis points away from what is seen, so the camera moves back for a larger size and
        // closer for a smaller one.
        present.Translate(present.GetZAxis() * float(TurnSize(size, spheres) - size));
        view.m_location.SetFrame(present, false);
    } else {
        view.m_dOrthoSize = TurnSize(size, spheres);
    }
}

/// Where somebody looks from who turns with the axis, around what he looks at. False for a camera
/// that stays as it is.
bool TurnView(CLitNavigator::View& view, const CLitViewport& viewport, const Moment& moment,
              const AxesChange& axes) {
    // A copy, as the location gets the turned frame below and KeepWhole needs both.
    const CLitFrame former = view.m_location.GetFrame();
    const CLitFrame* const target = view.m_location.FindAttachedFrame();
    // Returns before the view is touched, so callers can go on with it as it was.
    if (!target || StandsUpright(former, axes)) return false;
    const sglVec3f center = target->GetOrigin();
    CLitFrame turned;
    // To be read from right to left: the camera is moved so that the center is the origin, taken
    // out of the former axes, put into the present ones and moved back. What stood along the
    // former vertical now stands along the present one, and the center keeps its place in the
    // picture.
    turned.SetMatrix(sglMatrixf::translation(center) * axes.m_present.GetMatrix() *
                     axes.m_former.GetInverseMatrix() * sglMatrixf::translation(-center) *
                     former.GetMatrix());
    view.m_location.SetFrame(turned, false);
    // Has to follow SetFrame, as KeepWhole takes the present frame from the view.
    KeepWhole(view, former, center, viewport.GetPaperAspect(),
              GetCorners(*viewport.GetVornic(), moment));
    return true;
}

// Null if the moment has no value for that anchor or one of another type.
LitRef<CLitPropAnchor> FindAnchor(CLitModifiable& camera, const Moment& moment,
                                  std::int32_t anchor) {
    const std::int32_t id = CLitPropAnchor::GetIDOf(anchor);
    return LitRef(dynamic_cast<CLitPropAnchor*>(moment.m_findValue(camera, id).get()));
}

/// Of a navigator's camera, or that of the document, with what it looks at.
std::optional<CLitLocation> FindPlace(CLitModifiable& camera, const Moment& moment) {
    // Eye and target count as a pair. If one is missing, the place comes from the camera's
    // location instead.
    const auto eye = FindAnchor(camera, moment, CLitCameraActor::LIT_EYE),
               target = FindAnchor(camera, moment, CLitCameraActor::LIT_TARGET);
    if (eye && target) {
        CLitLocation place;
        place.SetFrame(eye->GetValue().GetWorldFrame(), false);
        // TurnView turns around the attached frame, so the target has to become that.
        place.SetAttachedFrameCopy(target->GetValue().GetWorldFrame());
        return place;
    }
    const auto location = moment.Find<CLitPropLocation>(camera, u"Actor.Location");
    return location ? std::optional(location->GetValue()) : std::nullopt;
}

/// The values that turn such a camera. None for one that stays as it is, such as one that rides on
/// a part.
std::vector<LitRef<CLitProperty>> TurnCamera(const CLitViewport& viewport, CLitModifiable& camera,
                                             const Moment& moment, const AxesChange& axes) {
    // The navigator's view fills in what the camera has no value for, such as a field of view.
    // What the camera does have replaces it below.
    CLitNavigator::View view = viewport.GetNavigator()->GetView();
    const std::optional<CLitLocation> place = FindPlace(camera, moment);
    if (!place) return {};
    view.m_location = *place;
    using Number = CLitPropNumerical<float>;
    const auto projection = moment.Find<CLitProp<bool>>(camera, u"Navigator.Camera.Proj.Persp");
    const auto fieldOfView = moment.Find<Number>(camera, u"Navigator.Camera.Fov");
    const auto height = moment.Find<Number>(camera, u"Navigator.Camera.Height");
    if (projection) view.m_bPerspective = projection->GetValue();
    if (fieldOfView) view.m_dFieldOfView = fieldOfView->GetValue();
    if (height) view.m_dOrthoSize = height->GetValue();

    // Taken before TurnView changes the location, to get the motion between the two.
    const CLitFrame former = view.m_location.GetFrame();
    if (!TurnView(view, viewport, moment, axes)) return {};
    std::vector<LitRef<CLitProperty>> values;
    if (const auto eye = FindAnchor(camera, moment, CLitCameraActor::LIT_EYE)) {
        // A clone, so that the value from the moment stays as it is until a command sets the new
        // one.
        values.push_back(LitClone(*eye));
        // The motion in the world from the former eye to the turned one, with the step back or
        // forth that KeepWhole added.
        const sglMatrixf way = view.m_location.GetFrame().GetMatrix() * former.GetInverseMatrix();
        // An eye that can't be moved gives up the whole turn, so that no part of it gets into a
        // command.
        if (!MovePlace(*values[0], way, true)) return {};
    } else {
        // This value exists: without an eye, FindPlace took the place from it, or the method has
        // returned already.
        const auto location = moment.Find<CLitPropLocation>(camera, u"Actor.Location");
        values.push_back(LitClone(*location));
        static_cast<CLitPropLocation&>(*values[0]).SetValue(view.m_location);
    }
    // In perspective the new size is part of the place. In parallel projection it needs a value of
    // its own, if the camera has one.
    if (height && !view.m_bPerspective) {
        const LitRef<Number> scaled = LitClone(*height);
        scaled->SetValue(float(view.m_dOrthoSize));
        values.push_back(scaled);
    }
    return values;
}

/// What is seen has turned already.
class TurnTracks final : public CLitCmdChangeTracks {
public:
    TurnTracks(CLitKeyframer* keyframer, CLitNavigator& navigator)
        : CLitCmdChangeTracks(keyframer), m_navigator(&navigator) {}

    std::size_t GetObjectSize() const override { return sizeof(TurnTracks); }
    bool Apply() override {
        // Read before the tracks are applied and set again afterwards, so that whatever they do to
        // the view doesn't remain.
        const CLitNavigator::View seen = m_navigator->GetView();
        const bool isApplied = CLitCmdChangeTracks::Apply();
        m_navigator->SetView(seen);
        return isApplied;
    }

private:
    // A counted reference, as the command can outlast the call that made it.
    const LitRef<CLitNavigator> m_navigator;
};

/// The animation and the view over it, which may have axes of its own.
void TurnWhatOpens(CLitViewport& viewport, const AxesChange& atRest, const AxesChange& inPicture) {
    const CLitVornic* const core = viewport.GetVornic();
    CLitNavigator& navigator = *viewport.GetNavigator();
    CLitCommandManager& history = *core->GetCommandManager();
    CLitCameraActor* const camera = core->GetViewportManager()->GetCameraActor();
    // Both are filled first and pushed at the end, so that each TurnCamera below still reads the
    // values from before the turn.
    const auto values = LitMake<CLitCmdKeepValues>(core->GetPropertyManager());
    const auto tracks = LitMake<TurnTracks>(core->GetKeyframer(), navigator);
    if (camera && !atRest.IsNone()) {
        for (const auto& value : TurnCamera(viewport, *camera, GetMomentAt({}), atRest))
            values->SetAtRest(*camera, value);
        std::map<std::int32_t, LitRef<CLitTrack>> ways;
        // The keys of both tracks together: with the eye's at 0 and 100 and the target's at 50,
        // the camera is turned at 0, 50 and 100. The eye needs a key wherever the target has one,
        // since it turns around that.
        std::set<std::int32_t> frames;
        for (const CLitTrack* const track : {camera->GetEyeTrack(), camera->GetTargetTrack()})
            if (track && !track->IsEmpty())
                for (const auto& [frame, key] : track->GetKeyMap()->GetKeys())
                    frames.insert(frame);
        for (const std::int32_t frame : frames)
            for (const auto& value : TurnCamera(viewport, *camera, GetMomentAt(frame), atRest)) {
                // By property, as one frame can give several values, such as an eye and a height.
                LitRef<CLitTrack>& way = ways[value->GetID()];
                if (!way) way = CLitCmdChangeTracks::GetOrCopyTrack(*camera, value->GetID());
                // A track may come without a key map, and the next line needs one.
                if (!way->GetKeyMap()) way->SetKeyMap(LitMake<CLitKeyMap>());
                way->GetKeyMap()->AddKeyValue(frame, value);
            }
        for (const auto& [id, way] : ways)
            tracks->AddTrack(way);
    }
    // The start view goes by the axes in the picture, as it may have others than the document at
    // rest.
    if (LitIsInStartView(*core) && !inPicture.IsNone()) {
        CLitView& view = *core->GetCurrentView();
        for (const auto& value : TurnCamera(viewport, navigator, GetMomentOf(view), inPicture))
            values->SetInView(view, navigator, value);
    }
    if (!values->IsEmpty()) history.PushCommand(values);
    if (!tracks->IsEmpty()) history.PushCommand(tracks);
}

/// What is not fitted of the place of the ground stays as far below the model as it was, and aside.
void MoveGround(const CLitVornic& core, const AxesChange& axes) {
    const CLitIEnvironment* const environment = core.GetSceneManager()->GetEnvironment();
    auto* const ground =
        environment ? dynamic_cast<CLitModifiable*>(environment->GetGroundObject()) : nullptr;
    const CLitBBox model = core.GetViewportManager()->ComputeMeshBox();
    // Without a model there is no underside to measure from.
    if (axes.IsNone() || !ground || model.isEmpty()) return;
    // A ground without such a property counts as not fitted.
    const auto isFitted = [ground](QStringView key) {
        const auto value = GetPresent().Find<CLitProp<bool>>(*ground, key);
        return value && value->GetValue();
    };
    const auto place = GetPresent().Find<CLitPropLocation>(*ground, u"Ground.LocalLocation");
    if (!place || (isFitted(u"Ground.Auto.Center") && isFitted(u"Ground.Auto.Height"))) return;
    // The middle of the model's underside in coordinates of the given axes. For a box from (0, 0,
    // 0) to (10, 20, 30) it is (5, 10, 0) with Z up and (15, 5, 0) with Y up, so that the ground's
    // origin moves by (10, -5, 0).
    const auto getBase = [&model](const CLitFrame& vertical) {
        CLitBBox box = model;
        box.Transform(vertical.GetInverseMatrix());
        return sglVec3f(box.GetCenter().x, box.GetCenter().y, box.min.z);
    };
    CLitLocation location = place->GetValue();
    CLitFrame frame = location.GetFrame();
    frame.SetOrigin(frame.GetOrigin() + getBase(axes.m_present) - getBase(axes.m_former));
    location.SetFrame(frame, true);
    const LitRef<CLitPropLocation> moved = LitClone(*place);
    moved->SetValue(location);
    const auto change = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    change->GetMap().SetProperty(ground, moved);
    // Not used by name, but it has to be alive while the command is pushed.
    const LitEditsSettings everywhere;
    core.GetCommandManager()->PushCommand(change);
}

/// As the camera of the view or of the animation turns: around what that looks at, unless somebody
/// looks elsewhere.
void TurnPicture(const CLitViewport& viewport, const AxesChange& axes) {
    const CLitVornic& core = *viewport.GetVornic();
    CLitNavigator& navigator = *viewport.GetNavigator();
    CLitNavigator::View picture = navigator.GetView();
    std::optional<CLitLocation> kept;
    // A current view goes before the animation. With neither, the picture turns around whatever it
    // has attached itself.
    if (CLitView* const view = core.GetCurrentView())
        kept = FindPlace(navigator, GetMomentOf(*view));
    else if (CLitCameraActor* const camera = core.GetViewportManager()->GetCameraActor())
        kept = FindPlace(*camera, GetMomentAt(std::int32_t(core.GetKeyframer()->GetTime())));
    if (const CLitFrame* const target = kept ? kept->FindAttachedFrame() : nullptr) {
        const sglVec3f seen = picture.m_location.GetFrame().PointToLocal(target->GetOrigin());
        // In front of the camera z is negative, so a target 100 away may be less than 0.1 aside.
        // For one behind the camera the right side is negative and the test fails.
        if (std::hypot(seen.x, seen.y) < -1e-3f * seen.z)
            picture.m_location.SetAttachedFrameCopy(*target);
    }
    // The result isn't needed: a picture that doesn't turn is set again as it was, at most with
    // the target attached.
    TurnView(picture, viewport, GetPresent(), axes);
    navigator.SetView(picture);
}

// Changes the view through TurnPicture. It has its own copy of the axes and a counted viewport,
// since those in LitTurnUpright are local and the command outlasts that call.
class TurnSeen final : public LitReturnToView {
public:
    TurnSeen(const CLitViewport& viewport, const AxesChange& axes)
        : LitReturnToView(*viewport.GetNavigator()), m_viewport(&viewport), m_axes(axes) {}

    std::size_t GetObjectSize() const override { return sizeof(TurnSeen); }

private:
    void ChangeView() override { TurnPicture(*m_viewport, m_axes); }

    const LitRef<const CLitViewport> m_viewport;
    const AxesChange m_axes;
};

/// Without one, there are none.
std::optional<CLitFrame> GetSystemAxes(const CLitVornic& core) {
    const CLitSceneManager& scene = *core.GetSceneManager();
    if (!scene.GetActiveCS()) return {};
    const CLitFrame system = scene.GetCurrentCSFrame();
    // The origin is left out, so a system that is merely moved has the same axes and turns
    // nothing.
    return CLitFrame({}, system.GetXAxis(), system.GetYAxis());
}

/// Of "Navigator.Camera.Vertical".
CLitFrame GetAxesOf(const CLitPropEnum& vertical, CLitViewport& viewport) {
    const auto* const own = dynamic_cast<const CLitPropVertical*>(&vertical);
    // Own axes go before the mode, which is no more than the nearest world axis if MakeOwn has set
    // it.
    if (own && own->GetAxes()) return *own->GetAxes();
    const auto mode = std::int32_t(vertical.GetValue());
    if (mode != CLitPropVertical::OF_SYSTEM) return LitGetWorldAxes(mode);
    return GetSystemAxes(*viewport.GetVornic())
        .value_or(LitGetWorldAxes(viewport.GetNavigator()->GetWorldVerticalMode()));
}

/// What a view keeps of a coordinate system that was like that.
LitRef<CLitPropVertical> MakeOwn(const CLitFrame& system) {
    const auto own = LitMake<CLitPropVertical>(u"Navigator.Camera.Vertical");
    // The plain value is the nearest world axis, the exact direction is in the axes. A system
    // whose z axis is (0, 0.6, 0.8) gets Z up as its value and stays tilted through its axes.
    own->SetValue(std::uint32_t(LitFindNearestAxis(system.GetZAxis())));
    own->SetAxes(system);
    return own;
}

// False for null and for values of another type, so that records can be passed unchecked.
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
    // former is set only if the picture had its axis from the system. A view keeps that direction
    // as its own, whether the system has turned or gone.
    if (former && isView) {
        const LitRef<CLitPropVertical> kept = MakeOwn(*former);
        navigator.SetVerticalMode(std::int32_t(kept->GetValue()), kept->GetAxes());
    } else if (former && !system) {
        // In the document, the last world axis takes over.
        navigator.SetVerticalMode(navigator.GetWorldVerticalMode());
    } else if (system && (isView ? own && own->IsNear(*system)
                                 : IsOfSystem(viewport.GetNeutralProperty(s_nVertical)))) {
        // A view goes back to the system if its own axes match it, the document if its value at
        // rest says so.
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
    // Read after the change, so a value that the change itself has replaced is left alone.
    if (IsOfSystem(viewport.GetNeutralProperty(id))) values->SetAtRest(viewport, ofDocument);
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
        // The start view goes with the document as long as its axis isn't its own. Other views
        // that relied on the system get its former axes.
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
    // The change is made on this path, too, though nothing can turn.
    if (!core || !core->GetSceneManager() || !navigator) return change();
    AxesChange atRest{GetVerticalFrameAtRest(viewport), {}};
    AxesChange inPicture{GetVerticalFrame(*navigator), {}};
    const std::optional<CLitFrame> formerSystem = GetSystemAxes(*core);
    // Has to be asked before the change, as GetVerticalMode answers with a world axis once the
    // system is gone.
    const bool isOfSystem = navigator->GetVerticalMode() == CLitPropVertical::OF_SYSTEM;
    change();
    const std::optional<CLitFrame> system = GetSystemAxes(*core);
    // Two systems are compared by their directions. Otherwise it matters whether one has appeared
    // or gone.
    const bool isSame = system && formerSystem ? system->IsNear(*formerSystem)
                                               : system.has_value() == formerSystem.has_value();
    if (!isSame && !core->IsChangingView())
        FollowSystem(viewport, isOfSystem ? formerSystem : std::nullopt, system);
    if (!isSame && formerSystem) KeepAxes(viewport, *formerSystem);
    // Read after FollowSystem, which may have given the navigator another axis.
    inPicture.m_present = GetVerticalFrame(*navigator);
    // The document's settings reach it also while a view has an axis of its own.
    atRest.m_present = LitEditsSettings::IsOn() && !inPicture.IsNone()
                           ? inPicture.m_present
                           : GetVerticalFrameAtRest(viewport);
    // Comes before the check for an edit, so the thumbnails are dropped whenever the picture's
    // axis changes outside of a change of view.
    if (!inPicture.IsNone() && !core->IsChangingView() && core->GetKeyframer())
        core->GetKeyframer()->DropMarkerThumbnails();
    if (!IsEdited(core)) return;
    if (viewport.GetCamera()) {
        // The picture has to turn first: TurnTracks puts back the view that it finds.
        if (!inPicture.IsNone())
            core->GetCommandManager()->PushCommand(LitMake<TurnSeen>(viewport, inPicture));
        TurnWhatOpens(viewport, atRest, inPicture);
    }
    // Needs no camera, so the ground also moves in a viewport without one.
    MoveGround(*core, atRest);
}

std::vector<LitRef<CLitProperty>> LitTurnCamera(CLitView& view, CLitViewport& viewport,
                                                const CLitProperty& value) {
    const CLitVornic& core = *viewport.GetVornic();
    const LitRef<CLitProperty> record = value.GetName() == u"Navigator.Camera.Vertical"
                                            ? view.GetRecord(viewport, value.GetNameID())
                                            : nullptr;
    const auto* const former = dynamic_cast<const CLitPropEnum*>(record.get());
    const auto* const present = dynamic_cast<const CLitPropEnum*>(&value);
    // What the document opens with has turned already.
    if (!former || !present || (&view == core.GetCurrentView() && LitIsInStartView(core)))
        return {};
    // Both are resolved with the coordinate system as it is now, so two values that lead to the
    // same axes turn nothing.
    const AxesChange axes{GetAxesOf(*former, viewport), GetAxesOf(*present, viewport)};
    if (axes.IsNone()) return {};
    return TurnCamera(viewport, *viewport.GetNavigator(), GetMomentOf(view), axes);
}
