/*
 * Keeps a camera's location in step with two anchors, the eye and the target, which can be
 * dragged, attached to other parts or animated by tracks. Edits replace an anchor first and then
 * ask for an update. The update takes either the anchors as they stand or, in arcball animation,
 * the keys around the time, and turns both through the same rules for pitch, yaw, roll and
 * distance into one location. That location is stored and sent to the camera observers. The
 * interpolation mode decides both how tracks interpolate and whether the keyed route may be used,
 * so changing it also refreshes the location.
 */
#include "engine/views/camera/LitCameraActor.h"

#include "engine/animation/LitInterpolLocation.h"
#include "engine/animation/LitInterpolValue.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommand.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitInterpolAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/camera/LitDrawCameraActor.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "sgl/nodes/sglGeode.h"

#include <QScopeGuard>

#include <algorithm>
#include <ranges>

namespace {

// Values without a name here get linear interpolators from the two factories below, but
// FollowsKeys accepts 0 alone, so such a mode never orbits.
enum PathMode : std::int32_t { LINEAR = 0, BEZIER = 2, SMOOTH = 5 };

// The tolerance applies to each component and not to the length, and callers also pass vectors
// that are not normalized.
bool IsZero(const sglVec3f& vector) {
    constexpr float TOLERANCE = 1e-7f;
    return std::abs(vector.x) <= TOLERANCE && std::abs(vector.y) <= TOLERANCE &&
           std::abs(vector.z) <= TOLERANCE;
}

LitRef<CLitAnchor3D> MakeAnchor(std::int32_t id, const CLitFrame& frame) {
    const auto anchor = LitMake<CLitAnchor3D>();
    // The qualified assignment copies the frame part alone, so id, shape and the drag flag are set
    // separately afterwards.
    anchor->CLitFrame::operator=(frame);
    anchor->m_nId = id;
    anchor->m_bDraggable = true;
    anchor->m_nShape = id == CLitCameraActor::LIT_EYE ? LIT_ANCHOR_SQUARE : LIT_ANCHOR_DIAMOND;
    return anchor;
}

} // namespace

CLitCameraActor::CLitCameraActor(CLitVornic* core) : CLitPub(core) {
    SetVisibilityState(LIT_INVISIBLE, false);
    m_bPickWithoutBound = true;
}

// Delegates to the ordinary constructor, so the setup there runs first and CopyFrom then fills an
// object that already has its document core.
CLitCameraActor::CLitCameraActor(const CLitCameraActor& other)
    : CLitCameraActor(other.GetVornic()) {
    CLitCameraActor::CopyFrom(other);
}

CLitCameraActor::~CLitCameraActor() { CLitCameraActor::SetGeode(nullptr); }

void CLitCameraActor::CopyFrom(const CLitModifiable& source) {
    if (const auto* const camera = dynamic_cast<const CLitCameraActor*>(&source)) {
        m_bArcball = camera->m_bArcball;
        m_bPitch = camera->m_bPitch;
        m_bRoll = camera->m_bRoll;
        m_bYaw = camera->m_bYaw;
        m_bLockDistCOI = camera->m_bLockDistCOI;
        m_fDistCOI = camera->m_fDistCOI;
        m_bPerspective = camera->m_bPerspective;
        m_fHeight = camera->m_fHeight;
        m_fFov = camera->m_fFov;
    }
    // The base part is copied even when the source is not a camera. Observing comes last so that
    // it looks at the anchors as the base copy leaves them.
    CLitPub::CopyFrom(source);
    m_observed.ObserveOwners(*this);
}

// The number is parsed from what follows the NAME prefix and cached, with -1 meaning not parsed
// yet. A name ending in 7 right after the prefix gives 7; toInt gives 0 when no number follows.
// SetName must reset the cache, or the old number would stay.
std::int32_t CLitCameraActor::GetCameraId() const {
    if (m_nCameraId == -1) m_nCameraId = GetName().mid(NAME.size()).toInt();
    return m_nCameraId;
}

void CLitCameraActor::SetName(const QString& name) {
    CLitPub::SetName(name);
    m_nCameraId = -1;
}

// The drawable holds a pointer back to this camera. The old one is released before the new one is
// bound, so passing the same node again still ends with the owner set. The destructor passes null,
// which keeps a drawable that outlives the camera from pointing at it. Just the first geometry of
// a geode is considered.
void CLitCameraActor::SetGeode(sglNode* node) {
    const auto setOwner = [](const sglGeode* geode, CLitCameraActor* owner) {
        if (!geode || geode->getNumGeometries() == 0) return;
        if (auto* const drawable = dynamic_cast<CLitDrawCameraActor*>(geode->getGeometry(0)))
            drawable->SetOwner(owner);
    };
    setOwner(GetGeometryGeode(), nullptr);
    setOwner(dynamic_cast<sglGeode*>(node), this);
    CLitPub::SetGeode(node);
}

// Eye and target

void CLitCameraActor::CreateDefaultAnchors() {
    // With the target at the origin, the default eye is about 173.2 away from it.
    CLitFrame eye;
    eye.SetOrigin({100, 100, 100});
    AddAnchor(MakeAnchor(LIT_EYE, eye).get());
    AddAnchor(MakeAnchor(LIT_TARGET, CLitFrame()).get());
}

// Overwrites the existing anchor of the same id and ignores an id the camera does not have. The
// assignment can change the owner, so the observed owners are refreshed each time. The camera
// location stays as it was until the caller updates it.
void CLitCameraActor::PlaceAnchor(const CLitAnchor& anchor) {
    CLitAnchor* const own = FindAnchor(anchor.m_nId);
    if (!own) return;
    *own = anchor;
    m_observed.ObserveOwners(*this);
}

void CLitCameraActor::MoveAnchor(CLitPropAnchor* property) {
    if (!property) return;
    PlaceAnchor(property->GetValue());
    UpdateLocation();
}

std::array<LitRef<CLitPropAnchor>, 2>
CLitCameraActor::MakeAnchorProperties(const CLitLocation& location) {
    // A location without an attached frame puts the target on the eye itself, and
    // ComputeCameraLocation then gets a zero viewing vector.
    const CLitFrame* const target = location.FindAttachedFrame();
    return {
        LitMake<CLitPropAnchor>(*MakeAnchor(LIT_TARGET, target ? *target : location.GetFrame())),
        LitMake<CLitPropAnchor>(*MakeAnchor(LIT_EYE, location.GetFrame()))};
}

CLitTrack* CLitCameraActor::GetEyeTrack() const {
    return GetTrack(CLitPropAnchor::GetIDOf(LIT_EYE));
}
CLitTrack* CLitCameraActor::GetTargetTrack() const {
    return GetTrack(CLitPropAnchor::GetIDOf(LIT_TARGET));
}

bool CLitCameraActor::IsEyeAnchorAttached() const {
    const CLitAnchor* const anchor = FindAnchor(LIT_EYE);
    return anchor && anchor->GetOwner();
}

bool CLitCameraActor::IsTargetAnchorAttached() const {
    const CLitAnchor* const anchor = FindAnchor(LIT_TARGET);
    return anchor && anchor->GetOwner();
}

bool CLitCameraActor::IsPrepared() const {
    return HasTracks() || IsEyeAnchorAttached() || IsTargetAnchorAttached();
}

// The identity for a missing one.
static CLitFrame GetAnchorFrame(const CLitCameraActor& camera, std::int32_t id) {
    const CLitAnchor* const anchor = camera.FindAnchor(id);
    return anchor ? anchor->GetWorldFrame() : CLitFrame();
}

// Measured between world positions, so attached anchors count where their parts carry them. A
// missing anchor counts as lying at the origin.
float CLitCameraActor::GetAnchorDistance() const {
    return GetAnchorFrame(*this, LIT_EYE)
        .GetOrigin()
        .distance(GetAnchorFrame(*this, LIT_TARGET).GetOrigin());
}

// Location

void CLitCameraActor::SetLocation(CLitPropLocation* property) {
    if (!property || m_bLockLocation) return;
    // Both anchors are placed before the single update, so observers never get a location made of
    // a new target and an old eye. The result is recomputed from the anchors and may differ from
    // the frame passed in, for example when roll is off.
    for (const auto& anchor : MakeAnchorProperties(property->GetValue()))
        PlaceAnchor(anchor->GetValue());
    UpdateLocation();
}

// Tells whether the location comes from the keys instead of the current anchors. All the
// conditions must hold together, and without a document core the answer is no.
bool CLitCameraActor::FollowsKeys() const {
    return m_pVornic && m_pVornic->IsAnimationMode() && m_bArcball &&
           GetInterpolationMode() == LINEAR && !m_pVornic->IsChangingView();
}

void CLitCameraActor::UpdateLocation() {
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    // While playing, every new time computes the location once.
    if (FollowsKeys() && keyframer && keyframer->IsRunning()) return;
    UpdateLocationAt(keyframer ? keyframer->GetTime() : 0);
}

void CLitCameraActor::UpdateLocationAt(float time) {
    ApplyLocation(FollowsKeys() ? ComputeTrackLocation(time) : ComputeAnchorLocation());
}

void CLitCameraActor::ApplyLocation(const CLitLocation& location) {
    // An equal location is not stored again, but observers are still told, so they must cope with
    // repeated notices.
    if (!(location == GetLocalLocation())) SetLocalLocation(location);
    const auto property = LitMake<CLitPropLocation>(GetLocationId());
    property->SetValue(location);
    CLitDispatcher<CLitIObsCamera>::Send(&CLitIObsCamera::OnCameraLocationChanged, this,
                                         property.get());
}

CLitLocation CLitCameraActor::ComputeAnchorLocation() const {
    return ComputeCameraLocation(GetAnchorFrame(*this, LIT_EYE), GetAnchorFrame(*this, LIT_TARGET));
}

// Builds the eye frame with its Z axis pointing from the target back to the eye. First the eye may
// be shifted, then its axes are turned, and last the distance is set, because that last step runs
// along the final Z axis. Without a navigator on the first viewport there is no up direction to
// use, and a default location is returned.
CLitLocation CLitCameraActor::ComputeCameraLocation(const CLitFrame& eyeFrame,
                                                    const CLitFrame& target) const {
    CLitLocation location;
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetFirstViewport() : nullptr;
    const CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr;
    if (!navigator) return location;

    CLitFrame eye(eyeFrame);
    const sglVec3f center = target.GetOrigin();
    const float distance = std::abs(m_fDistCOI);
    const auto keepDistance = [&] { eye.SetOrigin(center + eye.GetZAxis() * distance); };
    // The eye moves until the target lies in its plane of that coordinate.
    const auto level = [&](int coordinate) {
        // With world-aligned eye axes, an eye at (0,0,0) and the target at (3,4,-10), coordinate 1
        // moves the eye to (0,4,0) and coordinate 0 then to (3,4,0). The target is now straight
        // ahead and the eye's axes have not turned.
        sglVec3f way = eye.VectorToLocal(center - eye.GetOrigin());
        way[coordinate] = 0;
        eye.SetOrigin(center - eye.VectorToGlobal(way));
    };
    // With both turns off, the eye goes straight onto its own Z axis through the target, so the
    // two shifts below find nothing left to move.
    if (!m_bPitch && !m_bYaw && m_bLockDistCOI) keepDistance();
    if (!m_bPitch) level(1);
    if (!m_bYaw) level(0);

    const sglVec3f back = eye.GetOrigin() - center;
    if (m_bRoll) {
        // Upright as far as it was.
        const sglVec3f z = back.normalized();
        // If eye and target coincide, z is zero and the old axes stay. If the camera looks along
        // its own Y axis, the cross product vanishes and the old X axis serves instead.
        const sglVec3f x = eye.GetYAxis().cross(z);
        if (!IsZero(z))
            eye.SetFromXAndZAxes(eye.GetOrigin(), IsZero(x) ? eye.GetXAxis() : x.normalized(), z);
    } else {
        // With the vertical axis (0,0,1) and back (0,-10,0), x is (10,0,0) and back cross x is
        // (0,0,100), so Y points up and X stays level.
        const sglVec3f x = navigator->GetVerticalAxisVector().cross(back);
        // Straight up or down, the front tells where up is.
        if (IsZero(x))
            eye.SetFromXAndYAxes(eye.GetOrigin(), navigator->GetUpAxis(),
                                 back.dot(navigator->GetVerticalAxisVector()) < 0
                                     ? -navigator->GetFrontAxis()
                                     : navigator->GetFrontAxis());
        else
            eye.SetFromXAndYAxes(eye.GetOrigin(), x, back.cross(x));
    }
    if (m_bLockDistCOI) keepDistance();
    location.SetFrame(eye, false);
    // The target travels along inside the location, which lets MakeAnchorProperties recover both
    // anchors from it later.
    location.SetAttachedFrameCopy(target);
    return location;
}

// Frames of keys; at frame 0 there is always a value.
static auto ListLaterFrames(const CLitKeyMap& keys) {
    return keys.GetKeys() | std::views::keys |
           std::views::filter([](std::int32_t frame) { return frame > 0; });
}

// Computes the camera location at the keys on either side of the time and interpolates between
// those locations, instead of interpolating eye and target separately. Anything that prevents this
// falls back to the current anchors.
CLitLocation CLitCameraActor::ComputeTrackLocation(float time) {
    CLitTrack* const eyes = GetEyeTrack();
    CLitTrack* const targets = GetTargetTrack();
    // The eye circles only where both have their keys together. Else each goes its own way.
    if (!eyes || !targets || eyes->IsEmpty() || targets->IsEmpty() ||
        !std::ranges::equal(ListLaterFrames(*eyes->GetKeyMap()),
                            ListLaterFrames(*targets->GetKeyMap())))
        return ComputeAnchorLocation();

    // The places around the time.
    const CLitKeyMap::Keys& keys = eyes->GetKeyMap()->GetKeys();
    // With keys at 0, 10 and 20, time 10.5 gives frames 10 and 20, and time 25 gives 20 alone. If
    // the first key is at 5, time 3 gives 0 and 5. Negative times count as 0.
    const auto next = keys.upper_bound(std::max(std::int32_t(std::floor(time)), 0));
    std::vector<std::int32_t> frames{next == keys.begin() ? 0 : std::prev(next)->first};
    if (next != keys.end()) frames.push_back(next->first);
    const auto locations = LitMake<CLitKeyMap>();
    for (const std::int32_t frame : frames) {
        // The values are asked from the tracks and not read from the keys, since frame 0 may have
        // a key in one track and none in the other.
        const LitRef<CLitProperty> eye = eyes->GetValueAt(float(frame));
        const LitRef<CLitProperty> target = targets->GetValueAt(float(frame));
        const auto* const eyeValue = dynamic_cast<const CLitPropAnchor*>(eye.get());
        const auto* const targetValue = dynamic_cast<const CLitPropAnchor*>(target.get());
        if (!eyeValue || !targetValue) continue;
        const auto property = LitMake<CLitPropLocation>(GetLocationId());
        property->SetValue(ComputeCameraLocation(eyeValue->GetValue().GetWorldFrame(),
                                                 targetValue->GetValue().GetWorldFrame()));
        locations->AddKeyValue(frame, property);
    }
    // With the time function of groups.
    const LitRef<CLitInterpolator> interpolator = CLitPub::CreateInterpolator(GetLocationId());
    if (auto* const orbit = dynamic_cast<CLitInterpolLinearLocation*>(interpolator.get()))
        orbit->SetLocationMode(CLitInterpolLinearLocation::ORBIT);
    interpolator->SetKeyMap(locations);
    const LitRef<CLitProperty> value = interpolator->Interpolate(time);
    const auto* const location = dynamic_cast<CLitPropLocation*>(value.get());
    return location ? location->GetValue() : ComputeAnchorLocation();
}

// Places are handled by MovePlace first. The listed lengths are not places, so they just take the
// scale, read from the length of the matrix's second column: with a scale of 2, a height of 150
// becomes 300.
bool CLitCameraActor::MoveCameraValue(CLitProperty& value, const sglMatrixf& place) {
    static const std::int32_t s_lengths[] = {
        CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Height"),
        CLitPropIDServer::Instance().GetID(u"Camera.DistCOI")};
    if (MovePlace(value, place, true)) return true;
    auto* const length = dynamic_cast<CLitPropNumerical<float>*>(&value);
    // A height below 0 stands for none.
    if (!length || !std::ranges::count(s_lengths, value.GetID()) || length->GetValue() <= 0)
        return false;
    length->SetValue(length->GetValue() * place.column(1).length());
    return true;
}

// Of a part that carries the eye or the target, which may move later than the time changes.
void CLitCameraActor::OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) {
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    // UpdateLocation would return early during playback that follows keys, and a carrier that
    // moves after the time change would be missed. Hence the direct call.
    if (group && location && keyframer) UpdateLocationAt(keyframer->GetTime());
}

void CLitCameraActor::ApplyTimeChange(float from, float to) {
    // The base class goes first, so the location is computed from whatever it has set for the new
    // time.
    CLitPub::ApplyTimeChange(from, to);
    UpdateLocationAt(to);
}

// In BEZIER mode the eye gets a Bezier path while the target stays linear. SMOOTH treats both
// alike.
static LitRef<CLitInterpolator> MakePathInterpolator(std::int32_t anchor, std::int32_t mode) {
    if (mode == SMOOTH) return LitMake<CLitInterpolCubicAnchor>();
    if (mode == BEZIER && anchor == CLitCameraActor::LIT_EYE)
        return LitMake<CLitInterpolBezierAnchor>();
    return LitMake<CLitInterpolLinearAnchor>();
}

// Numbers have no Bezier form here, so BEZIER falls to linear for field of view and height.
static LitRef<CLitInterpolator> MakeNumberInterpolator(std::int32_t mode) {
    if (mode == SMOOTH) return LitMake<CLitInterpolCubicNum<float>>();
    return LitMake<CLitInterpolLinearNum<float>>();
}

LitRef<CLitInterpolator> CLitCameraActor::CreateInterpolator(std::int32_t id) {
    static const std::int32_t fov = CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Fov");
    static const std::int32_t height =
        CLitPropIDServer::Instance().GetID(u"Navigator.Camera.Height");
    if (id == fov || id == height) return MakeNumberInterpolator(GetInterpolationMode());
    for (const std::int32_t anchor : {LIT_EYE, LIT_TARGET})
        if (id == CLitPropAnchor::GetIDOf(anchor))
            return MakePathInterpolator(anchor, GetInterpolationMode());
    return CLitPub::CreateInterpolator(id);
}

void CLitCameraActor::SetInterpolationMode(CLitPropEnum* property) {
    if (!property || std::int32_t(property->GetValue()) == GetInterpolationMode()) return;
    // The mode must be stored before the loop, because CreateInterpolator reads it back. A track
    // for which no interpolator is made keeps the one it has.
    StoreInterpolationMode(std::int32_t(property->GetValue()));
    for (const auto& [id, track] : GetTracks())
        if (const LitRef<CLitInterpolator> interpolator = CreateInterpolator(id))
            track->SetInterpolator(interpolator);
    UpdateLocation();
}

// Drags

// The current viewport takes over what the camera does, unless the user moves it.
void CLitCameraActor::FollowCamera(bool on) const {
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (viewport) viewport->SetCameraObserved(on);
}

void CLitCameraActor::OnMouseUp(CLitViewport* viewport, const QPoint& previous,
                                const QPoint& release, CLitPropertyMap* changes) {
    CLitPub::OnMouseUp(viewport, previous, release, changes);
    // Uses the viewport where the button was released, which need not be the current one that
    // FollowCamera switches.
    if (viewport) viewport->SetCameraObserved(true);
}

// Observation stops while a part is dragged, and both a finished drag and a plain click turn it on
// again.
void CLitCameraActor::OnDragStart(CLitKAssyGroup*) { FollowCamera(false); }
void CLitCameraActor::OnDragEnd(CLitKAssyGroup*) { FollowCamera(true); }
void CLitCameraActor::OnClick(CLitKAssyGroup*) { FollowCamera(true); }
