/*
 * Ties the camera, the fly speed and the compass to properties, and lets an animation lead the
 * camera. The Make methods pair a property that holds the present value with the setter that takes
 * it back; the camera's setters do nothing while IsUserBusy holds. FollowCamera leaves a busy user
 * alone, and during play blends from the user's view back to the animation before following it
 * directly. Stepping marks a navigator for its lifetime, so that a view with the look flag is
 * kept.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitICompass.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/values/LitUnit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

/// Texts of the string table.
enum Label : std::int32_t { LABEL_NONE = -1, LABEL_SIZE = 11663, LABEL_GEOMETRY = 11665 };

std::int32_t GetId(QStringView key) { return CLitPropIDServer::Instance().GetID(key); }

// Null where a link of the chain is missing, so callers test just the result.
CLitKKeyframer* FindKeyframer(const CLitViewport* viewport) {
    const CLitVornic* const core = viewport ? viewport->GetVornic() : nullptr;
    return core ? core->GetKeyframer() : nullptr;
}

CLitICompass* GetCompass(const CLitViewport* viewport) {
    const CLitVornic* const core = viewport ? viewport->GetVornic() : nullptr;
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    return scene ? dynamic_cast<CLitICompass*>(scene->GetCompassObject()) : nullptr;
}

} // namespace

// An animation doesn't take the camera out of the user's hand.
bool CLitNavigator::IsUserBusy() const {
    // Either a step keeps the look, or the user moves the shown camera while the animation runs.
    // The camera's setters refuse new values then.
    const CLitKKeyframer* const keyframer = FindKeyframer(m_pViewport);
    return KeepsLook() || (keyframer && keyframer->IsRunning() && IsShown() && IsBusy());
}

bool CLitNavigator::IsAwayFromAnimation() const {
    return m_bLook && m_pViewport && m_pViewport->ForwardsCameraEvents();
}

// Needs a live Stepping as well as the flag, so outside a step the look alone doesn't keep the
// animation out.
bool CLitNavigator::KeepsLook() const { return m_bStepping && m_bLook && IsShown(); }

// Whoever comes from a view sees the animation.
CLitNavigator::Stepping::Stepping(const CLitVornic& core) {
    const CLitViewport* const viewport = core.GetCurrentViewport();
    if (!viewport || !core.IsAnimationMode() || core.IsViewInAnimation()) return;
    // Held until the destructor, so the mark is taken from the same navigator even if another
    // viewport has become current by then.
    m_navigator = LitRef(viewport->GetNavigator());
    if (m_navigator) m_navigator->m_bStepping = true;
}

CLitNavigator::Stepping::~Stepping() {
    if (m_navigator) m_navigator->m_bStepping = false;
}

// Projection

bool CLitNavigator::IsPerspective() const { return m_camera && m_camera->IsPerspective(); }

void CLitNavigator::SetPerspective(CLitProp<bool>* property) {
    if (!property || !m_camera || !m_pViewport || IsUserBusy()) return;
    if (property->GetValue() == m_camera->IsPerspective()) return;
    View view = GetView();
    view.m_bPerspective = property->GetValue();
    // Without a kept value above 0 there is nothing to return to. Written as a negation, the test
    // also catches a value that is not a number.
    const bool isFirst = !((view.m_bPerspective ? view.m_dFieldOfView : view.m_dOrthoSize) > 0);
    SetView(isFirst ? GetViewInOtherProjection() : view);
    AddNeutralProperty(property->GetID());
}

void CLitNavigator::SetHeight(CLitPropNumerical<float>* property) {
    if (!property || !m_pViewport || IsUserBusy()) return;
    // Kept in perspective too, for the next switch; the camera takes a height just when it uses
    // one and it is above 0.
    m_fFormerHeight = property->GetValue();
    if (m_camera && !m_camera->IsPerspective() && m_fFormerHeight > 0)
        m_camera->SetOrthoSize(m_fFormerHeight);
}

void CLitNavigator::SetFov(CLitPropNumerical<float>* property) {
    if (!property || !m_pViewport || IsUserBusy()) return;
    m_fFormerFov = property->GetValue();
    if (m_camera && m_camera->IsPerspective() && m_fFormerFov > 0)
        SetFieldOfView(*m_camera, m_fFormerFov);
}

void CLitNavigator::SetRoom(CLitPropString* property) {
    if (!property || !m_pViewport || IsUserBusy()) return;
    m_pViewport->ReturnToRoom(
        LitWindowRoom::FromText(property->GetValue(), m_pViewport->GetPixelRatio()));
}

void CLitNavigator::SetCameraLocation(CLitPropLocation* property) {
    if (!property || !m_camera || !m_pViewport || IsUserBusy()) return;
    // An unchanged location costs no new clip planes and leaves the boxes valid.
    if (m_camera->GetLocation() == property->GetValue()) return;
    m_camera->SetLocation(property->GetValue());
    m_bBoxesValid = false;
    const CLitKKeyframer* const keyframer = FindKeyframer(m_pViewport);
    // During play the location and the stale mark must do: clip planes and target distance aren't
    // renewed here for each step.
    if (keyframer && keyframer->IsRunning()) return;
    UpdateClipPlanes();
    UpdateTargetDistance();
}

// In the other kind of projection, what lies at the target is as large.
CLitNavigator::View CLitNavigator::GetViewOf(const CLitCameraActor& camera,
                                             const CLitLocation& location, bool perspective) const {
    View view = GetView();
    view.m_bPerspective = perspective;
    view.m_location = location;
    const CLitFrame* const target = location.FindAttachedFrame();
    const double distance =
        target ? target->GetOrigin().distance(location.GetFrame().GetOrigin()) : 0;
    // A camera of the same kind gives its value directly. Otherwise the size at the target is
    // matched: a height of 10 at distance 5 becomes 90 degrees, and the reverse. At distance 0 the
    // height would be 0, so the present one stays.
    if (view.m_bPerspective && camera.IsPerspective())
        view.m_dFieldOfView = camera.GetFieldOfView();
    else if (view.m_bPerspective)
        view.m_dFieldOfView = 2 * std::atan2(camera.GetHeight() / 2, distance);
    else if (!camera.IsPerspective())
        view.m_dOrthoSize = camera.GetHeight();
    else if (distance > 0)
        view.m_dOrthoSize = 2 * distance * std::tan(camera.GetFieldOfView() / 2);
    return view;
}

void CLitNavigator::FollowCamera(const CLitCameraActor& camera, CLitPropLocation* property) {
    // Where the animation's camera rests, no locations come: the way back goes on after that.
    constexpr qint64 LONGEST_STEP = 200;
    if (!property || !m_camera || !m_pViewport) return;
    const CLitKKeyframer* const keyframer = FindKeyframer(m_pViewport);
    const bool plays = keyframer && keyframer->IsRunning();
    const float time = keyframer ? keyframer->GetTime() : 0;
    // A pause goes to a whole frame, and leaves the camera in the user's hand, too.
    const bool goesOn = plays || std::abs(time - m_fFollowedTime) < 1;
    m_fFollowedTime = time;
    // Forgetting the followed view makes the next call that gets past this line during play start
    // a way back from the user's view.
    if (KeepsLook() || (goesOn && IsShown() && IsBusy())) return m_followed.reset();
    m_bLook = false;
    // A picture that moves would change its size time and again.
    if (!plays)
        m_pViewport->ReturnToRoom(
            LitWindowRoom::FromText(camera.GetRoom(), m_pViewport->GetPixelRatio()));
    // The kind of projection stays the user's.
    const CLitVornic* const core = m_pViewport->GetVornic();
    const bool isAnimation = core && core->IsAnimationMode() && !core->IsChangingView();
    // Taken out when used, so it decides one call; later calls keep the projection the camera has
    // by then.
    const std::optional<bool> own =
        isAnimation ? std::exchange(m_animationPerspective, {}) : std::nullopt;
    const View to = GetViewOf(camera, property->GetValue(), own.value_or(IsPerspective()));
    // At rest the camera goes straight to its place. During play, a view other than the one the
    // last call left means that something else moved the camera, and a way back starts there.
    if (!plays) {
        m_return.reset();
    } else if (!m_followed || !m_followed->LooksLike(GetView())) {
        CenterTarget();
        m_return = {GetView(), 0, {}};
        m_return->m_sinceStep.start();
    }
    if (m_return) {
        const auto length = float(m_pViewport->GetManager()->GetCameraSmoothTime());
        // Adds the time since the last call, but at most 200: after a rest of 3000 milliseconds
        // the way back goes on where it was and doesn't jump to its end.
        m_return->m_fMilliseconds += float(std::min(m_return->m_sinceStep.restart(), LONGEST_STEP));
        // A length of 0 fails this test, so nothing is divided by it and the way back ends at
        // once. With 100 of 400 gone, Blend gets 0.25.
        if (m_return->m_fMilliseconds < length)
            SetView(Blend(m_return->m_from, to, m_return->m_fMilliseconds / length));
        else
            m_return.reset();
    }
    // No else: when the way back has just ended, this same call puts the camera at the goal. A
    // busy user was ruled out above, so SetCameraLocation doesn't refuse.
    if (!m_return) {
        SetProjection(to);
        SetCameraLocation(property);
    }
    m_followed = GetView();
}

void CLitNavigator::SetFlySpeed(CLitPropNumerical<float>* property) {
    if (property) m_fFlySpeed = property->GetValue();
}

// Lists

namespace {

// The first value is no change, so the mark is cleared after it is set. Property types that have a
// unit get none.
template <class Property>
LitRef<Property> Make(QStringView key, const typename Property::ValueType& value,
                      std::int32_t label = LABEL_NONE) {
    const auto property = LitMake<Property>(key);
    property->SetLabelId(label);
    property->SetValue(value);
    property->ResetChanged();
    if constexpr (requires { property->SetUnitType(0); })
        property->SetUnitType(CLitUnit::LIT_UNIT_NONE);
    return property;
}

using Float = CLitPropNumerical<float>;

} // namespace

LitRef<CLitIModifier> CLitNavigator::MakeLocationModifier() {
    return LitBind<&CLitNavigator::SetCameraLocation>(
        this, Make<CLitPropLocation>(u"Actor.Location",
                                     m_camera ? m_camera->GetLocation() : CLitLocation()));
}

LitRef<CLitIModifier> CLitNavigator::MakePerspectiveModifier() {
    return LitBind<&CLitNavigator::SetPerspective>(
        this, Make<CLitProp<bool>>(u"Navigator.Camera.Proj.Persp", IsPerspective()));
}

LitRef<CLitIModifier> CLitNavigator::MakeHeightModifier() {
    // The camera has the height when it uses one; in perspective the kept one is offered, so both
    // values stay available.
    const bool own = m_camera && !m_camera->IsPerspective();
    return LitBind<&CLitNavigator::SetHeight>(
        this, Make<Float>(u"Navigator.Camera.Height",
                          own ? float(m_camera->GetOrthoSize()) : m_fFormerHeight));
}

LitRef<CLitIModifier> CLitNavigator::MakeFovModifier() {
    return LitBind<&CLitNavigator::SetFov>(
        this, Make<Float>(u"Navigator.Camera.Fov",
                          IsPerspective() ? float(m_camera->GetFieldOfView()) : m_fFormerFov));
}

// Writes the text with the same pixel ratio that SetRoom reads it with.
LitRef<CLitIModifier> CLitNavigator::MakeRoomModifier() {
    return LitBind<&CLitNavigator::SetRoom>(
        this, Make<CLitPropString>(u"Navigator.Camera.Room",
                                   m_pViewport
                                       ? m_pViewport->GetRoom().ToText(m_pViewport->GetPixelRatio())
                                       : QString()));
}

LitRef<CLitIModifier> CLitNavigator::MakeFlySpeedModifier() {
    return LitBind<&CLitNavigator::SetFlySpeed>(this,
                                                Make<Float>(u"Navigator.Fly.Speed", m_fFlySpeed));
}

void CLitNavigator::GetModifiers(CLitModifierList& list, bool all) {
    AppendCameraModifiers(list, all);
    list.push_back(MakeFlySpeedModifier());
    AppendCompassModifiers(list);
}

// The compass is one a scene; each viewport offers its settings, so that views keep them.

template <class Property>
LitRef<CLitIModifier> CLitNavigator::MakeCompassModifier(QStringView key,
                                                         const typename Property::ValueType& value,
                                                         std::int32_t label) {
    const auto property = Make<Property>(key, value, label);
    // The value passed in stands when there is no compass. What the compass writes over it is no
    // change either, so the mark is cleared again.
    if (const CLitICompass* const compass = GetCompass(m_pViewport))
        compass->ReadProperty(*property);
    property->ResetChanged();
    return LitBind<&CLitNavigator::SetCompassProperty>(this, property);
}

// The values here are defaults, 80 pixels and a part of 0.1 for the sizes. They enter the
// properties before the compass is asked.
void CLitNavigator::AppendCompassModifiers(CLitModifierList& list) {
    constexpr int PIXELS = 80;
    constexpr float PART = 0.1f;
    using Flag = CLitProp<bool>;
    list.push_back(MakeCompassModifier<Flag>(u"Navigator.Compass.SensitifMode", false, LABEL_SIZE));
    list.push_back(MakeCompassModifier<CLitPropNumerical<std::int32_t>>(
        u"Navigator.Compass.SizePixel", PIXELS, LABEL_SIZE));
    list.push_back(MakeCompassModifier<Flag>(u"Navigator.Compass.AbsoluteSize", false, LABEL_SIZE));
    list.push_back(MakeCompassModifier<Float>(u"Navigator.Compass.Size", PART, LABEL_SIZE));
    list.push_back(
        MakeCompassModifier<CLitPropVect>(u"Navigator.Compass.Translation", {}, LABEL_NONE));
    list.push_back(
        MakeCompassModifier<CLitPropPath>(u"Navigator.Compass.GeomPath", {}, LABEL_GEOMETRY));
    list.push_back(MakeCompassModifier<Flag>(u"Navigator.Compass.Visibility", true, LABEL_NONE));
    list.push_back(
        MakeCompassModifier<CLitPropFrame>(u"Navigator.Compass.Frame.Alignment", {}, LABEL_NONE));
}

void CLitNavigator::AddCompassProperties(CLitPropertySet& set) {
    CLitModifierList modifiers;
    AppendCompassModifiers(modifiers);
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        set.SetProperty(modifier->GetProperty());
}

void CLitNavigator::SetCompassProperty(CLitProperty* property) {
    CLitICompass* const compass = GetCompass(m_pViewport);
    if (property && compass) compass->ApplyProperty(*property);
}

// As an object of the document

void CLitNavigator::SetShown(bool on) {
    // Asked before the base class changes it, or a first showing couldn't be told from a repeated
    // one.
    const bool appears = on && !IsShown();
    CLitCameraModifiers::SetShown(on);
    const CLitKKeyframer* const keyframer = FindKeyframer(m_pViewport);
    // The keyframer is found through the viewport, so past this line the viewport exists, too.
    if (!appears || !keyframer) return;
    ApplyTimeChange(-1, keyframer->GetTime());
    if (CLitCameraActor* const actor = m_pViewport->GetCameraActor()) actor->UpdateLocation();
    m_pViewport->GetManager()->RedrawAll(LIT_REDRAW_FULL);
}

// Objects return to their values at rest; the user's view stays.
void CLitNavigator::ResetToNeutral(std::int32_t id) {
    // Names are turned into ids for the comparison. An id from NAMES is left as it is; others go
    // to the base class.
    if (std::ranges::find(NAMES, id, GetId) == std::end(NAMES))
        CLitCameraModifiers::ResetToNeutral(id);
}

void CLitNavigator::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = XmlAppendElement(parent, GetClassName());
    XmlSetAttribute(element, "Ident", GetName());
    SaveNeutral(element, context);
    SaveTracks(element, context);
}
