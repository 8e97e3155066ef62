/*
 * Turns the state of a camera actor into properties and back: setters take values in, modifiers
 * expose them, and whole sets are captured, loaded and saved. Eye and target are anchors, so a
 * location that comes from a document or a navigator is split into anchor properties, while the
 * actor's own location is marked for saving only as long as m_bLockLocation is set. A view is
 * taken over by a command applied under LitUntrackedChange, with the viewports' observation of
 * cameras suspended. Saving may swap the neutral set for the view on screen, writes the element,
 * and then puts the former set back.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"

#include <QScopeGuard>

namespace {

constexpr int GROUP_ANIMATION = 8;

/// In the property grid, but without keys.
template <class Property>
LitRef<Property> MakeSetting(QStringView key, int label, int order, int group = 0) {
    const auto property = LitMake<Property>(key);
    property->SetLabelId(label);
    property->SetAnimatable(false);
    // Narrowed to 16 bits, so callers have to keep the order between 0 and 65535.
    property->SetOrder(std::uint16_t(order));
    property->SetGroup(group);
    return property;
}

} // namespace

// Setters

void CLitCameraActor::SetPerspective(CLitProp<bool>* property) {
    // The base stores the value before the message goes out, so an observer that asks the camera
    // already reads the new one. The message is also sent when the value is the same as before.
    CLitCameraModifiers::SetPerspective(property);
    CLitDispatcher<CLitIObsCamera>::Send(&CLitIObsCamera::OnCameraProjectionChanged, this,
                                         property);
}

void CLitCameraActor::SetHeight(CLitPropNumerical<float>* property) {
    CLitCameraModifiers::SetHeight(property);
    CLitDispatcher<CLitIObsCamera>::Send(&CLitIObsCamera::OnCameraHeightChanged, this, property);
}

void CLitCameraActor::SetFov(CLitPropNumerical<float>* property) {
    CLitCameraModifiers::SetFov(property);
    CLitDispatcher<CLitIObsCamera>::Send(&CLitIObsCamera::OnCameraFovChanged, this, property);
}

void CLitCameraActor::SetRoom(CLitPropString* property) {
    // Equal text ends here, so UpdateLocation runs only for a real change.
    if (!property || property->GetValue() == GetRoom()) return;
    CLitCameraModifiers::SetRoom(property);
    UpdateLocation();
}

// Shared by the five on/off setters below. `freedom` refers to the member itself, so the
// comparison sees the stored value and the assignment changes it; null or an equal value returns
// before UpdateLocation.
void CLitCameraActor::SetFreedom(bool& freedom, const CLitProp<bool>* property) {
    if (!property || property->GetValue() == freedom) return;
    freedom = property->GetValue();
    UpdateLocation();
}

void CLitCameraActor::SetArcball(CLitProp<bool>* property) { SetFreedom(m_bArcball, property); }
void CLitCameraActor::SetPitch(CLitProp<bool>* property) { SetFreedom(m_bPitch, property); }
void CLitCameraActor::SetRoll(CLitProp<bool>* property) { SetFreedom(m_bRoll, property); }
void CLitCameraActor::SetYaw(CLitProp<bool>* property) { SetFreedom(m_bYaw, property); }
void CLitCameraActor::SetLockDistCOI(CLitProp<bool>* property) {
    SetFreedom(m_bLockDistCOI, property);
}

void CLitCameraActor::SetDistCOI(CLitPropNumerical<float>* property) {
    if (!property || property->GetValue() == m_fDistCOI) return;
    m_fDistCOI = property->GetValue();
    UpdateLocation();
}

// When a change is about to turn the distance lock on, adds the present anchor distance to the
// same map, so that lock and distance arrive together. It has to run before the map is applied,
// because it compares the new lock value with the member that still holds the old one.
void CLitCameraActor::LockPresentDistance(CLitPropertyMap& map) {
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    for (CLitModifiable* const object : objects) {
        const auto* const camera = dynamic_cast<const CLitCameraActor*>(object);
        const auto* const lock =
            camera ? map.FindObjectSet(object)->Find<CLitProp<bool>>(u"Camera.LockDistCOI")
                   : nullptr;
        // Passes over objects that are no cameras, sets without the lock, a lock being turned off,
        // and cameras that are locked already: their stored distance must not be replaced by the
        // present one.
        if (!lock || !lock->GetValue() || camera->m_bLockDistCOI) continue;
        const auto distance = LitMake<CLitPropNumerical<float>>(u"Camera.DistCOI");
        distance->SetValue(camera->GetAnchorDistance());
        map.SetProperty(object, distance);
    }
}

// Modifiers

LitRef<CLitIModifier> CLitCameraActor::MakeLocationModifier() {
    const auto property = LitMake<CLitPropLocation>(GetLocationId());
    property->SetValue(GetLocalLocation());
    property->SetLabelId(11021);
    // The keys and values of older documents are read through it.
    property->SetSave(m_bLockLocation);
    // Keys are possible only while the flag is set, which LoadNeutral and LoadTracks do for their
    // own duration. At other times eye and target carry the motion.
    property->SetAnimatable(m_bLockLocation);
    return LitBind<&CLitCameraActor::SetLocation>(this, property);
}

LitRef<CLitIModifier> CLitCameraActor::MakeColorModifier() {
    const auto property = MakeSetting<CLitPropColor>(u"Actor.Color", 10711, 3);
    property->SetValue(GetOwnColor());
    return LitBind<&CLitAssyGroup::SetColor>(this, property);
}

void CLitCameraActor::AppendAnchorModifiers(CLitModifierList& list) {
    // Target is listed before eye, and an anchor that has no modifier is left out.
    for (const std::int32_t anchor : {LIT_TARGET, LIT_EYE})
        if (const LitRef<CLitIModifier> modifier = MakeAnchorModifier(anchor, true))
            list.push_back(modifier);
}

void CLitCameraActor::GetModifiers(CLitModifierList& list, bool all) {
    const bool isLinear = GetInterpolationMode() == 0;
    list.push_back(MakeNameModifier());
    list.push_back(MakeColorModifier());

    const auto path =
        MakeSetting<CLitPropEnum>(u"Navigator.Camera.Interpolator", 11062, 15, GROUP_ANIMATION);
    path->AddItemById(0, 11197, 0);
    path->AddItemById(2, 11281, 1);
    path->AddItemById(5, 21010, 2);
    path->SetValue(std::uint32_t(GetInterpolationMode()));
    list.push_back(LitBind<&CLitCameraActor::SetInterpolationMode>(this, path));

    const auto arcball =
        MakeSetting<CLitProp<bool>>(u"Navigator.Camera.Arcball", 11558, 15, GROUP_ANIMATION);
    // Outside mode 0 the property is hidden but stays in the list, so it can still be found and
    // its value isn't lost.
    arcball->SetVisible(isLinear);
    arcball->SetValue(m_bArcball);
    list.push_back(LitBind<&CLitCameraActor::SetArcball>(this, arcball));

    AppendCameraModifiers(list, all);
    AppendAnchorModifiers(list);
    // In mode 0 with arcball on, the short list ends here. With `all` the angles and the distance
    // lock are listed regardless, so a search of the full list doesn't depend on the present mode.
    if (!all && isLinear && m_bArcball) return;

    const auto roll = MakeSetting<CLitProp<bool>>(u"Camera.Roll", 21025, 4);
    const auto pitch = MakeSetting<CLitProp<bool>>(u"Camera.Pitch", 21026, 5);
    const auto yaw = MakeSetting<CLitProp<bool>>(u"Camera.Yaw", 21027, 6);
    const auto lock = MakeSetting<CLitProp<bool>>(u"Camera.LockDistCOI", 21028, 7);
    roll->SetValue(m_bRoll);
    pitch->SetValue(m_bPitch);
    yaw->SetValue(m_bYaw);
    lock->SetValue(m_bLockDistCOI);
    list.push_back(LitBind<&CLitCameraActor::SetPitch>(this, pitch));
    list.push_back(LitBind<&CLitCameraActor::SetRoll>(this, roll));
    list.push_back(LitBind<&CLitCameraActor::SetYaw>(this, yaw));
    list.push_back(LitBind<&CLitCameraActor::SetLockDistCOI>(this, lock));
    // The distance matters only while it is locked, so the short list has it just then.
    if (!all && !m_bLockDistCOI) return;
    const auto distance = MakeSetting<CLitPropNumerical<float>>(u"Camera.DistCOI", 21029, 8);
    distance->SetValue(m_fDistCOI);
    list.push_back(LitBind<&CLitCameraActor::SetDistCOI>(this, distance));
}

LitRef<CLitIModifier> CLitCameraActor::FindModifier(std::int32_t id, bool all) {
    // The qualified call goes straight to the lookup of CLitModifiable, past any override in a
    // base between the two.
    return CLitModifiable::FindModifier(id, all);
}

// Views

void CLitCameraActor::CaptureFromViewport() {
    // Without a document, a viewport or a navigator the view stays as it is, and only the stored
    // distance is brought up to date.
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr;
    if (navigator) ApplyStateUntracked(*navigator->CreatePropertySet());
    // Has to follow the change above, which may have moved the anchors. It is written directly
    // rather than through SetDistCOI, so no UpdateLocation follows.
    m_fDistCOI = GetAnchorDistance();
}

void CLitCameraActor::ApplyStateUntracked(const CLitPropertySet& state) {
    if (!m_pVornic) return;
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    // False only while the keyframer plays and isn't touched while busy. No keyframer, or one that
    // stands still, gives true.
    const bool touches = !keyframer || !keyframer->IsPlaying() || keyframer->IsTouchedWhileBusy();
    const LitUntrackedChange untracked(keyframer, touches);
    // The view stays where it is.
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (viewports) viewports->SuspendCameraObservation(true);
    // Declared right after the suspension, so that observation resumes on every way out, an
    // exception from the command included.
    const auto resume = qScopeGuard([viewports] {
        if (viewports) viewports->SuspendCameraObservation(false);
    });
    // Works on a clone: the state is const here, and its properties are marked as changed below.
    const LitRef<CLitPropertySet> values = LitClone(state);
    std::vector<CLitProperty*> properties;
    values->GetProperties(properties);
    for (CLitProperty* const property : properties)
        property->SetChanged(true); // else the command leaves it alone
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    command->GetMap().SetObjectSet(this, values);
    command->Apply();
}

LitRef<CLitPropertySet> CLitCameraActor::CaptureViewState(bool attached) {
    // Finds out which properties the camera would have with the view on screen: it keeps the
    // present set, takes the view over, reads the set again, and applies the former one. The new
    // set must be read before the former one is applied, or both would be alike.
    const LitRef<CLitPropertySet> former = CreatePropertySet();
    CaptureFromViewport();
    const LitRef<CLitPropertySet> state = CreatePropertySet();
    ApplyStateUntracked(*former);
    if (!attached) return state;
    for (const std::int32_t anchor : {LIT_TARGET, LIT_EYE}) {
        const std::int32_t id = CLitPropAnchor::GetIDOf(anchor);
        const auto* const before = former->Find<CLitPropAnchor>(id);
        const auto* const after = state->Find<CLitPropAnchor>(id);
        // Only an anchor that had an owner before and has none in the captured view is attached
        // again. One that got an owner with the view keeps it.
        if (!before || !after || !before->GetValue().GetOwner() || after->GetValue().GetOwner())
            continue;
        CLitAnchor3D ridden(after->GetValue());
        // The place in the world is read while the anchor is still free, and written back once it
        // has its owner. With an unrotated owner at (10, 0, 0) and an eye at (12, 0, 5) in the
        // world, the anchor ends up at (2, 0, 5) relative to its owner.
        const CLitFrame place = ridden.GetWorldFrame();
        ridden.SetOwnerHandle(before->GetValue().GetOwnerHandle());
        ridden.SetWorldFrame(place);
        // Cloned from the former property, so that its other settings stay and only the value is
        // new.
        const LitRef<CLitPropAnchor> property = LitClone(*before);
        property->SetValue(ridden);
        state->SetProperty(property);
    }
    return state;
}

LitRef<CLitPropertySet> CLitCameraActor::LoadViewState(const platform::XmlElement& element) {
    const LitRef<CLitPropertySet> state = CreatePropertySet();
    // Navigators write the location of their camera under a name of its own.
    const auto stored = LitMake<CLitPropLocation>(u"Navigator.Camera.Location");
    if (const auto* const location = state->Find<CLitPropLocation>(GetLocationId()))
        stored->SetValue(location->GetValue());
    // The actor's own location gives way to the one under the navigator's name, which is the name
    // that the element uses.
    state->RemoveProperty(GetLocationId());
    state->SetProperty(stored);

    CLitPropertyContext context;
    context.m_pOwner = this;
    if (m_pVornic)
        context.m_pServer =
            dynamic_cast<CLitObjGlobalServer*>(m_pVornic->GetObject<CLitAObjGlobalServer>());
    state->ReadXmlAndPrune(element, context);
    // Pruning may have taken the location out, and then there is nothing to split into anchors.
    if (!state->HasProperty(stored->GetID())) return state;
    // It only carried the value in. In the result, eye and target say where the camera is.
    state->RemoveProperty(stored->GetID());
    for (const auto& anchor : MakeAnchorProperties(stored->GetValue()))
        state->SetProperty(anchor);
    return state;
}

// Documents

bool CLitCameraActor::IsLeftToUser() const {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    // Only the camera that the current viewport looks through can be left to the user; for another
    // one, the view on screen says nothing.
    if (!viewport || viewport->GetCameraActor() != this) return false;
    const CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    const CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    // One that has seen nothing yet is fitted to the scene when the document is opened.
    const bool hasSeen = HasNeutralProperty(CLitPropAnchor::GetIDOf(LIT_EYE));
    // Keys at time 0 don't count as an animation: a last key time of 0 passes, one of 0.5 makes
    // the answer false.
    return hasSeen && !IsPrepared() && !m_bLockDistCOI && viewports &&
           !viewports->GetFirstUserView() && keyframer && keyframer->GetLastKeyTime() <= 0;
}

LitRef<CLitPropertySet> CLitCameraActor::MakeRestFromViewport() const {
    // Starts from a copy of the neutral set and lays the navigator's camera values over it, so
    // that properties which the navigator doesn't have are kept. A location is split into anchors
    // on the way. Without a navigator the copy is returned as it is. The caller has to make sure
    // that there are a document and a neutral set.
    const LitRef<CLitPropertySet> rest = LitClone(*GetNeutralSet());
    const CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
    CLitModifierList modifiers;
    if (CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr)
        navigator->AppendCameraModifiers(modifiers, true);
    for (const LitRef<CLitIModifier>& modifier : modifiers) {
        const LitRef<CLitProperty> value(modifier->GetProperty());
        const auto* const location = dynamic_cast<const CLitPropLocation*>(value.get());
        if (!location)
            rest->SetProperty(value);
        else
            for (const auto& anchor : MakeAnchorProperties(location->GetValue()))
                rest->SetProperty(anchor);
    }
    return rest;
}

// Answers a null reference when there is no viewport manager, it has no camera, or the view of its
// camera isn't left to the user.
LitRef<CLitCameraActor> CLitCameraActor::FindUnprepared(const CLitVornic& core) {
    const CLitViewportManager* const viewports = core.GetViewportManager();
    CLitCameraActor* const camera = viewports ? viewports->GetCameraActor() : nullptr;
    return LitRef(camera && camera->IsLeftToUser() ? camera : nullptr);
}

// Fits the neutral set to the whole scene and then gives the navigator back the view it had.
// Document, scene manager, current viewport, navigator and neutral set have to exist.
void CLitCameraActor::FitRest() {
    CLitNavigator& navigator = *m_pVornic->GetCurrentViewport()->GetNavigator();
    const CLitNavigator::View seen = navigator.GetView();
    m_pVornic->GetSceneManager()->GetSceneRoot(); // what has just come stands in its place
    m_pVornic->GetCurrentViewport()->SetRoom({});
    navigator.ZoomAll(*navigator.GetCamera());
    // Reads the present values of the navigator, so it has to stand between the zoom and the
    // return to the former view.
    SetNeutralSet(MakeRestFromViewport());
    navigator.SetView(seen);
}

void CLitCameraActor::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (!context || !context->m_bAnnotations || !context->m_bModifiables) return;
    // Only the file takes over what the user sees: the open document keeps its camera.
    const LitRef<CLitPropertySet> rest(GetNeutralSet());
    const CLitCommandManager* const history = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    // With an empty command history the neutral set is written as it stands, whatever the
    // navigator shows.
    const bool wasUsed = history && !history->GetHistory().empty();
    if (wasUsed && IsLeftToUser()) SetNeutralSet(MakeRestFromViewport());
    WriteElement(parent, context);
    SetNeutralSet(rest);
}

// While the base loads, the flag makes MakeLocationModifier offer a location that can be saved and
// have keys, so that a stored one is accepted. It is then replaced by neutral values for the
// anchors.
void CLitCameraActor::LoadNeutral(const platform::XmlElement& element,
                                  const CLitPropertyContext& context) {
    m_bLockLocation = true;
    const auto unlock = qScopeGuard([this] { m_bLockLocation = false; });
    CLitPub::LoadNeutral(element, context);
    // Older documents store where the camera is.
    const LitRef<CLitProperty> location(GetNeutralProperty(GetLocationId()));
    const auto* const stored = dynamic_cast<const CLitPropLocation*>(location.get());
    if (!stored) return;
    for (const auto& anchor : MakeAnchorProperties(stored->GetValue()))
        SetNeutralValue(anchor.get());
    // Removed once its value has been split, so that the neutral set doesn't state the place
    // twice, as a location and as anchors.
    GetNeutralSet()->RemoveProperty(GetLocationId());
}

// Keys of the location, which older documents have, become keys of eye and target.
void CLitCameraActor::ConvertLocationTrack(CLitTrackMap& tracks) {
    const auto found = tracks.find(GetLocationId());
    if (found == tracks.end()) return;
    // Takes a reference of its own before the entry that holds the track is erased.
    const LitRef<CLitTrack> locations = found->second;
    tracks.erase(found);
    if (locations->IsEmpty()) return;
    std::map<std::int32_t, LitRef<CLitKeyMap>> keys;
    for (const auto& [time, key] : locations->GetKeyMap()->GetKeys()) {
        const auto* const value = dynamic_cast<const CLitPropLocation*>(key->GetValue());
        if (!value) continue;
        // One location key becomes a key for each anchor at the same time: locations at times 0
        // and 2 give an eye track and a target track, both with keys at 0 and 2.
        for (const auto& anchor : MakeAnchorProperties(value->GetValue())) {
            LitRef<CLitKeyMap>& map = keys[anchor->GetID()];
            if (!map) map = LitMake<CLitKeyMap>();
            map->AddKeyValue(time, anchor);
        }
    }
    for (const auto& [id, map] : keys) {
        const auto track = LitMake<CLitTrack>(FindModifier(id, true));
        track->SetKeyMap(map);
        track->SetOfAnimation();
        // Replaces a track that was loaded for the same anchor.
        tracks[id] = track;
    }
}

void CLitCameraActor::LoadTracks(const platform::XmlElement& element,
                                 const CLitPropertyContext& context, CLitKeyframer* keyframer,
                                 const std::set<QString>* excludedNames, CLitTrackMap* target) {
    m_bLockLocation = true;
    const auto unlock = qScopeGuard([this] { m_bLockLocation = false; });
    CLitTrackMap loaded;
    // The base gets no keyframer but a local map, so that location tracks can be converted before
    // they reach `target` or the keyframer.
    CLitPub::LoadTracks(element, context, nullptr, excludedNames, &loaded);
    ConvertLocationTrack(loaded);
    if (CLitPropertySet* const neutral = GetNeutralSet()) neutral->RemoveProperty(GetLocationId());
    // Merging keeps what `target` already has: a loaded track with the same id stays behind in the
    // local map and goes away with it.
    if (target) return target->merge(loaded);
    if (!keyframer || loaded.empty()) return;
    std::vector<LitRef<CLitTrack>> tracks;
    std::vector<CLitTrack*> changed;
    for (const auto& [id, track] : loaded) {
        tracks.push_back(track);
        changed.push_back(track.get());
    }
    // The whole batch is added before the one message is sent, so observers find all the tracks in
    // place.
    keyframer->AddTracks(tracks);
    keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, keyframer, changed);
}
