/*
 * Keeps a light's handles, its frame, its drawn cone and the scene graph's light in agreement. The
 * source and target handles are what is saved, so UpdateFromAnchors derives the frame, the cone
 * and the cut-off handle from them and ends in UpdateSceneLight. In the other direction,
 * ApplyPendingChanges brings free handles after a frame that was moved from outside, and
 * SetLocation turns a requested frame into changes of the handles. Drags go through the same paths
 * within a transaction. The settings themselves live in the drawable, so without one these updates
 * do nothing.
 */
#include "engine/actors/lights/LitLight.h"

#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitCopyComponents.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Texts.h"
#include "sgl/nodes/sglLight.h"

#include <algorithm>
#include <cmath>
#include <typeinfo>

namespace {

class CLitLightFactory : public CLitAnnotationFactoryOf<CLitLight, CLitDrawLight> {
protected:
    // Older documents have an intensity of 0 for lights that are off at rest, also for those that
    // their animation switches on.
    void Complete(CLitActor& actor, const platform::XmlElement&, CLitLoadContext&) override {
        auto& light = static_cast<CLitLight&>(actor);
        if (light.GetDrawLight()->m_bOn || light.GetDrawLight()->m_fIntensity > 0) return;
        // This also makes 1 the remembered intensity. The light stays dark, since UpdateSceneLight
        // uses 0 for a light that is off.
        light.SetIntensity(1);
        light.AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Light.Intensity"));
    }
};

const LitFactoryRegistrar<CLitLightFactory> s_lights{"CLitLight"};

enum LightText : int {
    TEXT_LIGHT_KEEP_ATTACHED = 11423,
    /// Those of the other handles follow in their order.
    TEXT_LIGHT_MOVE = 11510
};

/// The light, replaced by a new one unless it is of exactly that class.
template <class Light>
Light& NeedSceneLight(sglRef<sglLight>& light) {
    // The exact class is compared because a cast would also accept a subclass, and a light of the
    // former type could then survive a change of type. A replacement changes the pointer that
    // GetSceneLight returns.
    const sglLight* const present = light.get();
    if (!present || typeid(*present) != typeid(Light)) light = sglMake<Light>();
    return static_cast<Light&>(*light);
}

// Alpha is not dimmed: a red of 200 at intensity 0.5 becomes 100 / 255, about 0.39, while an alpha
// of 255 stays 1.
sglVec4f ScaleLightColor(const CLitColor& color, float intensity) {
    return sglVec4f{color.m_nRed * intensity, color.m_nGreen * intensity, color.m_nBlue * intensity,
                    float(color.m_nAlpha)} /
           255.0f;
}

// Moves the origin in world coordinates and leaves the handle's orientation as it is.
void MoveLightHandle(CLitAnchor& handle, const sglVec3f& point) {
    CLitFrame frame = handle.GetWorldFrame();
    frame.SetOrigin(point);
    handle.SetWorldFrame(frame);
}

} // namespace

CLitLight::CLitLight(CLitVornic* core) : CLitActor(core) {
    m_nTreeFlags = 6;
    m_bInEffectPasses = false;
    for (const Handle id : {SOURCE, TARGET, CUT_OFF}) {
        const auto handle = LitMake<CLitAnchor3D>();
        handle->m_nId = id;
        handle->m_bVisible = false;
        // The cut-off handle can be left out of files, since its place follows from the cut-off
        // angle and the other two handles.
        handle->m_bSaved = id != CUT_OFF;
        // Starts the target at the default cone length, so that a new light has a direction; two
        // handles in one place would give none.
        if (id == TARGET) handle->SetOrigin({0, 0, LitLightSettings().m_fConeLength});
        AddAnchor(handle.get());
    }
}

CLitLight::~CLitLight() = default;

CLitLight* CLitLight::Clone() const {
    auto* const copy = new CLitLight(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitLight::CopyFrom(const CLitModifiable& source) {
    const auto* const light = dynamic_cast<const CLitLight*>(&source);
    if (!light) return CLitActor::CopyFrom(source);
    // These come before UpdateFromAnchors, which computes the cone's radius from the cut-off.
    m_fLastIntensity = light->m_fLastIntensity;
    m_fCutOff = light->m_fCutOff;
    m_fExponent = light->m_fExponent;
    // The constructor has already made three handles; they must go before the source's are copied
    // in.
    RemoveAllAnchors();
    CopyComponentsAndAnchors(*this, *light);
    m_observed.ObserveOwners(*this);
    UpdateFromAnchors();
    CLitKAssyGroup::CopyFrom(source);
}

CLitDrawLight* CLitLight::GetDrawLight() const {
    // Only the first drawable counts; one of another class gives null, as an empty geode does.
    return GetDrawables().empty() ? nullptr
                                  : dynamic_cast<CLitDrawLight*>(GetDrawables().front().get());
}

void CLitLight::SetGeode(sglNode* node) {
    CLitActor::SetGeode(node);
    // A new geode brings its own settings, so the cone and the scene light have to be derived
    // again. Before there is a geode, UpdateFromAnchors returns early.
    UpdateFromAnchors();
}

// Settings

void CLitLight::SetOn(bool on) {
    CLitDrawLight* const settings = GetDrawLight();
    if (!settings || std::exchange(settings->m_bOn, on) == on) return;
    // Only switching on a light of intensity 0 during an edit goes further. Set to 0.7, then to 0,
    // then off and on again, it returns to 0.7.
    if (!on || settings->m_fIntensity > 0 || !m_pVornic || !LitIsEditing(*m_pVornic)) return;
    // As a change, so that it is kept where the switch is.
    const auto intensity = LitMake<CLitPropNumerical<float>>(u"Light.Intensity");
    intensity->SetValue(m_fLastIntensity);
    ChangeProperty(intensity, false);
}

void CLitLight::SetIntensity(float intensity) {
    CLitDrawLight* const settings = GetDrawLight();
    // NaN and infinity are ignored. A 0 is stored but not remembered, so SetOn can bring back the
    // value before it. The scene light takes the new value at the next UpdateSceneLight.
    if (!settings || !std::isfinite(intensity)) return;
    settings->m_fIntensity = intensity;
    if (intensity > 0) m_fLastIntensity = intensity;
}

void CLitLight::SetCutOff(float radians) {
    // Negative values and NaN end as 0. At the upper limit of 45 degrees the tangent is 1, so the
    // cone's radius never exceeds its length beyond rounding.
    m_fCutOff = radians > 0 ? std::min(radians, MAX_CUT_OFF) : 0;
    UpdateFromAnchors();
}

void CLitLight::UpdateSceneLight() {
    CLitDrawLight* const settings = GetDrawLight();
    if (!settings) return;
    // Read from the world frame, so a caller that moves the light must set the frame before
    // calling this.
    const sglVec3f source = GetWorldFrame().GetOrigin(), aim = GetWorldFrame().GetZAxis();
    switch (settings->m_eType) {
    case LIT_LIGHT_SPOT: {
        auto& spot = NeedSceneLight<sglSpotLight>(m_light);
        spot.setPosition(source);
        spot.setDirection(aim);
        spot.setCutoff(m_fCutOff);
        spot.setExponent(m_fExponent);
        break;
    }
    case LIT_LIGHT_POSITIONAL:
        NeedSceneLight<sglPositionalLight>(m_light).setPosition(source);
        break;
    case LIT_LIGHT_DIRECTIONAL:
        // The reverse of the spot's direction: this vector points from the target back to the
        // source.
        NeedSceneLight<sglDirectionalLight>(m_light).setDirection(-aim);
        break;
    }
    // A light that is switched on still stays dark while it lacks a place.
    const bool isOn = settings->m_bOn && !LacksPlace(*this);
    m_light->setOn(isOn);
    const float intensity = isOn ? settings->m_fIntensity : 0;
    m_light->ambient = ScaleLightColor(settings->m_ambient, intensity);
    m_light->diffuse = ScaleLightColor(settings->m_diffuse, intensity);
    m_light->specular = ScaleLightColor(settings->m_specular, intensity);
    // The symbol's box depends on the type and the cone, which may just have changed.
    settings->setDirty(SGL_DIRTY_BOUND);
}

// Placement

sglVec3f CLitLight::GetHandlePoint(Handle handle) const {
    // The handle must exist; callers check that first.
    return FindAnchor(handle)->GetWorldFrame().GetOrigin();
}

void CLitLight::UpdateFromAnchors() {
    CLitDrawLight* const settings = GetDrawLight();
    if (!settings || !FindAnchor(SOURCE) || !FindAnchor(TARGET) || !FindAnchor(CUT_OFF)) return;
    const sglVec3f source = GetHandlePoint(SOURCE), aim = GetHandlePoint(TARGET) - source;
    CLitFrame frame = GetWorldFrame();
    frame.SetOrigin(source);
    constexpr float DEGENERATE = 1e-7f;
    // With both handles in one place there is no axis to normalize: the light moves but keeps its
    // old orientation.
    if (aim.length() > DEGENERATE) frame.SetFromOriginAndZAxis(source, aim.normalized());
    // An unchanged frame is not set again, so repeated calls leave it alone.
    if (!(frame == GetWorldFrame())) SetWorldFrame(frame);

    settings->m_fConeLength = aim.length();
    // A cut-off of 45 degrees over a distance of 10 gives radius 10, and with the direction (1, 0,
    // 0) the cut-off handle goes to (10, 0, 10) in the light's frame.
    settings->m_fConeRadius = std::tan(m_fCutOff) * aim.length();
    MoveLightHandle(*FindAnchor(CUT_OFF),
                    frame.PointToGlobal(m_handleDirection * settings->m_fConeRadius +
                                        sglVec3f{0, 0, settings->m_fConeLength}));
    UpdateSceneLight();
}

// The group that it stands in may have taken it along.
void CLitLight::ApplyPendingChanges() {
    CLitActor::ApplyPendingChanges();
    if (!GetDrawLight()) return;
    const CLitFrame& frame = GetWorldFrame();
    const float length = GetDrawLight()->m_fConeLength;
    for (const Handle id : {SOURCE, TARGET}) {
        CLitAnchor* const handle = FindAnchor(id);
        // A handle with an owner goes with its part and must not be pulled along by the light.
        if (!handle || handle->GetOwnerHandle()) continue;
        const sglVec3f point =
            frame.GetOrigin() + frame.GetZAxis().normalized() * (id == TARGET ? length : 0);
        // The frame was made of the handles: taken back again and again, its rounding adds up.
        const float rounding = 1e-6f * (point.length() + length);
        // The tolerance grows with the coordinates: 1000 from the world's origin and with a cone
        // of 10 it is about 0.001.
        if (!GetHandlePoint(id).equals(point, rounding)) MoveLightHandle(*handle, point);
    }
    UpdateSceneLight();
}

void CLitLight::SetLocation(CLitPropLocation* property) {
    if (!property || !GetDrawLight() || property->GetValue() == GetLocalLocation()) return;
    // The property holds a local location, while the handles are moved in world coordinates.
    const CLitFrame frame = FrameToWorld(property->GetValue().GetFrame());
    const float length = GetDrawLight()->m_fConeLength;
    // As changes of their own, since it is the handles that are saved.
    for (const Handle id : {SOURCE, TARGET}) {
        // A clone carries the new place into the change, so the real handle is not altered ahead
        // of it. Only the origin and the Z axis of the requested frame reach the handles; a roll
        // about Z does not.
        const LitRef<CLitAnchor> handle = LitClone(*FindAnchor(id));
        MoveLightHandle(*handle, frame.GetOrigin() +
                                     frame.GetZAxis().normalized() * (id == TARGET ? length : 0));
        ChangeProperty(LitMake<CLitPropAnchor>(*handle), false);
    }
}

void CLitLight::AppendAnchorModifiers(CLitModifierList& list) {
    // The cut-off handle is left out: the cut-off property stands for it.
    for (const Handle id : {SOURCE, TARGET})
        if (FindAnchor(id)) list.push_back(MakeAnchorModifier(id, true));
}

void CLitLight::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const handle = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    if (!handle) return;
    *handle = property->GetValue();
    // The new value may name another owner, so the observed groups are renewed before the frame is
    // derived.
    m_observed.ObserveOwners(*this);
    UpdateFromAnchors();
    InvalidateBound();
}

void CLitLight::FollowAnchorOwner(CLitKAssyGroup& owner) {
    // The light's own moves come from UpdateFromAnchors; observing itself would feed them back.
    if (&owner != this) m_observed.Observe(owner);
}

void CLitLight::OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) {
    // A part that carries a handle has moved, so the light is aimed anew.
    if (group && location) UpdateFromAnchors();
}

// Handles

void CLitLight::DrawAnchors(CLitDC* dc) {
    if (!m_pVornic || m_pVornic->IsAuthoringMode()) CLitActor::DrawAnchors(dc);
}

bool CLitLight::OnAnchorDragStart(CLitAnchor*) {
    // The cut-off is named because dragging its handle sets the angle directly, not through a
    // change of a handle.
    m_drag.Begin({u"Light.Spot.CutOff"});
    return true;
}

void CLitLight::ShowDragPrompt(std::int32_t handle) const {
    // The offset picks the text: 11510 for the source, 11511 for the target and 11512 for the
    // cut-off.
    QString prompt = platform::text(TEXT_LIGHT_MOVE + handle - SOURCE);
    if (handle != CUT_OFF)
        prompt += QStringLiteral(" / %1 : %2")
                      .arg(platform::text(TEXT_LIGHT_KEEP_ATTACHED), GetDisplayName());
    if (CLitIOManager* const io = m_pVornic->GetIOManager()) io->ShowPrompt(prompt);
}

void CLitLight::DropOnPart(CLitAnchor& handle) {
    constexpr float SEARCH_RADIUS = 100;
    constexpr int SEARCH_RINGS = 10, SEARCH_SECTORS = 16;
    const std::optional<LitDraggedHandle> pointer = LitDraggedHandle::Find(*this, &handle);
    CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager();
    if (!pointer || !selections || pointer->m_viewport.IsAltDown()) return;
    const QPoint pixel = pointer->GetPixel();
    auto* const part =
        dynamic_cast<CLitActor*>(selections->PickAt(selections->GetPickArea(pixel), false, true));
    // Starts at the pointer's own point, which stands if no part is hit or no surface point is
    // found near the pixel.
    sglVec3f point = pointer->m_point, surface;
    if (part && pointer->m_viewport.ReadPointNearPixel(pixel, surface, SEARCH_RADIUS, SEARCH_RINGS,
                                                       SEARCH_SECTORS))
        point = surface;
    // Dropping the target beside all parts passes null and so detaches it. The owner is set before
    // the move, so that the world point set last is the one that holds.
    if (handle.m_nId == TARGET) handle.SetOwner(part);
    MoveLightHandle(handle, point);
}

void CLitLight::SetCutOffFromHandle(const sglVec3f& point) {
    const float length = GetDrawLight()->m_fConeLength;
    const sglVec3f local = GetWorldFrame().PointToLocal(point), aside{local.x, local.y, 0};
    // On the axis there is no sideways direction, and the previous one is kept.
    if (aside.length() > 0) m_handleDirection = aside.normalized();
    // A handle 5 away from the target with a cone of 10 gives atan(0.5), about 26.6 degrees;
    // beyond 10, SetCutOff limits it to 45.
    SetCutOff(std::atan2((point - GetHandlePoint(TARGET)).length(), length));
}

void CLitLight::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor || !FindAnchor(anchor->m_nId) || !m_pVornic || !GetDrawLight()) return;
    ShowDragPrompt(anchor->m_nId);
    DropOnPart(*anchor);
    // The cut-off handle's place is turned into an angle, and UpdateFromAnchors then puts the
    // handle back on the rim.
    if (anchor->m_nId == CUT_OFF)
        SetCutOffFromHandle(anchor->GetWorldFrame().GetOrigin());
    else
        MoveAnchor(LitMake<CLitPropAnchor>(*anchor).get());
}

void CLitLight::OnAnchorDragEnd(CLitAnchor* anchor) {
    // Applies the final position before the transaction is committed.
    OnAnchorDrag(anchor);
    m_drag.Commit();
}

void CLitLight::AbortAnchorDrag() { m_drag.Cancel(); }
