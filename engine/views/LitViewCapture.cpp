/*
 * Copies saved properties of live objects into a view's sets and maps, and later writes them out
 * as a property map for whoever applies the view. Things that exist once (navigator, viewport,
 * group information, lens) have a set per part; cameras and scene objects have entries in maps
 * keyed by object. An object without an entry counts as being at rest, so capturing leaves out
 * unchanged values and applying puts resting values back. Order matters: the viewport's settings
 * must be captured before the objects' properties, and hot spots after them. Output is always made
 * of copies, so later changes to it don't reach the view.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelection.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitUnseen.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/camera/LitTargetObject.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewProperties.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

// What a view takes from the scene, and what it gives back.

namespace {

std::int32_t GetId(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }

// The look-up by name runs once, on the first call; the identifier is then kept for the rest of
// the run.
std::int32_t GetLocationId() {
    static const std::int32_t s_id = GetId(u"Actor.Location");
    return s_id;
}

std::int32_t GetActorNameId() {
    static const std::int32_t s_id = GetId(u"Actor.Name");
    return s_id;
}

// GetCompassSet copies exactly these out of the navigator's set, which holds camera values as
// well. A compass property missing here would be stored but not counted as one of the compass.
constexpr QStringView COMPASS_NAMES[] = {u"Navigator.Compass.SizePixel",
                                         u"Navigator.Compass.AbsoluteSize",
                                         u"Navigator.Compass.Size",
                                         u"Navigator.Compass.Translation",
                                         u"Navigator.Compass.GeomPath",
                                         u"Navigator.Compass.Visibility",
                                         u"Navigator.Compass.Frame.Alignment",
                                         u"Navigator.Compass.SensitifMode"};

// The result can still be null with a core that has no viewport, so callers have to test it. A
// result that isn't null also proves that the core isn't.
CLitViewport* FindViewport(const CLitVornic* core) {
    if (!core) return nullptr;
    return core->GetCurrentViewport() ? core->GetCurrentViewport() : core->GetFirstViewport();
}

/// To be compared with the value at rest, which may be null: while a part is hidden or a ghost,
/// some of its values are marked as read-only.
LitRef<CLitProperty> MarkAsAtRest(const LitRef<CLitProperty>& value, const CLitProperty* rest) {
    // The value may belong to the live object, so its marks are changed on a clone. Without a
    // difference in marks the same reference comes back, and nothing is allocated.
    if (!value || !rest || value->GetMarks() == rest->GetMarks()) return value;
    const LitRef<CLitProperty> marked = LitClone(*value);
    marked->SetMarks(rest->GetMarks());
    return marked;
}

// Changes the set that it is given and returns the same one, so it must get a set made for the
// purpose and not one that an object still uses.
LitRef<CLitPropertySet> KeepCameraValues(const LitRef<CLitPropertySet>& set) {
    set->KeepFlagged(LIT_PROP_SAVE);
    set->RemoveProperty(GetLocationId());
    set->RemoveProperty(GetActorNameId());
    return set;
}

} // namespace

// Settings

void CLitView::Capture(Part part, const CLitModifiable& source) {
    // Works on a copy and swaps it in at the end: whoever holds a reference to the former set sees
    // no change. A bare pointer from GetSet, however, may dangle after this call.
    const auto set =
        m_sets[part] ? LitMake<CLitPropertySet>(*m_sets[part]) : LitMake<CLitPropertySet>();
    source.AddPropertiesTo(set.get());
    set->KeepFlagged(LIT_PROP_SAVE);
    m_sets[part] = set;
}

// The compass shares the navigator's set with the camera. Starting from the stored set keeps
// camera values that were captured before.
void CLitView::CaptureCompass(CLitNavigator& navigator) {
    const auto set = m_sets[LIT_NAVIGATOR] ? LitMake<CLitPropertySet>(*m_sets[LIT_NAVIGATOR])
                                           : LitMake<CLitPropertySet>();
    navigator.AddCompassProperties(*set);
    set->KeepFlagged(LIT_PROP_SAVE);
    m_sets[LIT_NAVIGATOR] = set;
}

// Three cases for each kind of content: with a renderer its values are captured; with a lens that
// lacks the kind, the stored set stays as it is; without a lens the set is dropped. The cast of a
// null lens gives null, so the loop needs no test of its own.
void CLitView::CaptureDigger(CLitInspector* digger) {
    auto* const renderers = dynamic_cast<CLitILensRenderers*>(digger);
    for (const Part part : LENS_PARTS) {
        CLitModifiable* const renderer = renderers ? renderers->GetLensRenderer(part) : nullptr;
        if (renderer)
            Capture(part, *renderer);
        else if (!digger)
            m_sets[part] = nullptr;
    }
    if (digger)
        Capture(LIT_DIGGER, *digger);
    else
        m_sets[LIT_DIGGER] = nullptr;
}

// Never null, and always a copy: the caller may change it without touching the view.
LitRef<CLitPropertySet> CLitView::GetNavigatorSetWithoutCamera() const {
    if (!m_sets[LIT_NAVIGATOR]) return LitMake<CLitPropertySet>();
    const auto set = LitMake<CLitPropertySet>(*m_sets[LIT_NAVIGATOR]);
    for (const QStringView name : CLitCameraModifiers::NAMES)
        set->RemoveProperty(GetId(name));
    return set;
}

LitRef<CLitPropertySet> CLitView::GetCompassSet() const {
    const auto set = LitMake<CLitPropertySet>();
    if (!m_sets[LIT_NAVIGATOR]) return set;
    for (const QStringView name : COMPASS_NAMES)
        if (const CLitProperty* const value = m_sets[LIT_NAVIGATOR]->FindPropertyByName(name))
            set->SetProperty(LitClone(*value));
    return set;
}

// A view that says nothing of the compass doesn't hide it: only a stored value of false gives true
// here.
bool CLitView::IsCompassHidden() const {
    const auto* const shown =
        m_sets[LIT_NAVIGATOR]
            ? m_sets[LIT_NAVIGATOR]->Find<CLitProp<bool>>(u"Navigator.Compass.Visibility")
            : nullptr;
    return shown && !shown->GetValue();
}

// When there is no viewport, manager or scene, it returns before the map is emptied, so cameras
// that were captured earlier survive.
void CLitView::CaptureCameras() {
    const CLitViewport* const viewport = FindViewport(m_pVornic);
    if (!viewport || !viewport->GetManager() || !m_pVornic->GetSceneManager()) return;
    m_cameras->RemoveAll();
    // The camera is moved there and back.
    const LitUnseen unseen;
    // The viewport's own camera is taken by way of its view state, the others by their plain
    // property sets. The loop below skips it by address, or its entry would be written a second
    // time from the plain set.
    CLitCameraActor* const camera = viewport->GetCameraActor();
    if (camera) m_cameras->SetObjectSet(camera, KeepCameraValues(camera->CaptureViewState(true)));
    std::vector<CLitActor*> others;
    m_pVornic->GetSceneManager()->GetCameraActors(others);
    for (CLitActor* const other : others)
        if (other != camera && dynamic_cast<CLitCameraActor*>(other))
            m_cameras->SetObjectSet(other, KeepCameraValues(other->CreatePropertySet()));
}

// Objects

void CLitView::CollectCarriers(const CLitKAssyGroup& object, std::set<const CLitDraw*>& carriers) {
    // Inserting first and descending only when the carrier is new ends the recursion, even where
    // two annotations are attached to each other.
    const auto add = [&carriers](const CLitDraw* carrier) {
        // What carries it in turn decides, too, where it stands.
        if (carriers.insert(carrier).second)
            if (const auto* const group = dynamic_cast<const CLitKAssyGroup*>(carrier))
                CollectCarriers(*group, carriers);
    };
    // Groups that aren't actors are passed over. For a part in two nested plain groups below
    // another part, that other part is added, and the recursion goes on from there.
    CLitAssyGroup* above = object.GetParent();
    while (above && !above->IsActor())
        above = above->GetParent();
    if (above) add(above->AsActor());
    // Anchors without an owner and those that the object owns itself carry nothing.
    for (const auto& [id, anchor] : object.GetAnchorMap())
        if (anchor->GetOwner() && anchor->GetOwner() != &object) add(anchor->GetOwner());
    // Replaced planes go in directly and not through the function above: what carries them isn't
    // followed.
    if (const auto* const cut =
            object.IsCuttingPlane() ? dynamic_cast<const LitIClipPlane*>(&object) : nullptr)
        for (const LitIClipPlane::Replaced& replaced : cut->GetReplaced())
            carriers.insert(replaced.m_pPlane);
}

/// It rests wherever the user has turned around last. What was sharp in a view stays so.
static void CaptureFocus(CLitView& view) {
    // Reads the view's stored setting, not the live viewport. If the viewport's settings weren't
    // captured before, or depth of field is off in them, no focus is recorded.
    const CLitPropertySet* const settings = view.GetSet(CLitView::LIT_VIEWPORT);
    const auto* const isUsed =
        settings ? settings->Find<CLitProp<bool>>(u"Viewport.OnIdleDepthOfField") : nullptr;
    if (!isUsed || !isUsed->GetValue()) return;
    const CLitVornic& core = *view.GetVornic();
    CLitTargetObject* focus = CLitTargetObject::Find(core);
    // As long as nothing was turned around, it is the middle of the parts.
    if (!focus && core.GetCurrentViewport()->GetNavigator()->GetLastPivot())
        focus = core.GetSceneManager()->GetTargetObject();
    // The focus obeys the view's restrictions like any other value: a view limited to other
    // groups, or to objects that don't include it, gets none.
    const std::int32_t id = CLitPropAnchor::GetIDOf(CLitTargetObject::ANCHOR);
    if (focus && view.IsRecording(*focus, id))
        view.SetRecord(*focus, id, focus->GetPropertyById(id));
}

// Empties the configuration first, which also drops what CaptureHotSpots has put there; hot spots
// must therefore be captured afterwards. Without a current viewport and navigator the
// configuration stays empty and the type of the view isn't changed.
void CLitView::CaptureProperties(const std::vector<CLitModifiable*>& objects,
                                 std::uint32_t groups) {
    m_configuration->RemoveAll();
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (!viewport || !viewport->GetNavigator()) return;
    // A value that has no counterpart at rest counts as unchanged, since nothing could be restored
    // from it. Locations are compared as places, other values by equality.
    const auto isChanged = [](const CLitModifiable& object, const CLitProperty& value,
                              const CLitProperty* neutral) {
        if (!neutral) return false;
        return dynamic_cast<const CLitPropLocation*>(&value)
                   ? !LitIsSamePlace(object, value, neutral)
                   : !value.IsEqual(neutral);
    };
    const auto isWanted = [&](const CLitProperty& value) {
        return value.GetNameID() != GetActorNameId() &&
               IsPropertyApplied(value.GetNameID(), groups);
    };

    std::vector<CLitProperty*> neutral;
    for (CLitModifiable* const object : objects) {
        const auto values = LitMake<CLitPropertySet>();
        // Of parts and groups only what has a value at rest can be elsewhere.
        if (object->PrefersModifierLookup() && !m_applied.m_bSelection) {
            // This way starts from the values at rest and looks up the present one for each; the
            // other way starts from the object's modifiers. An object without values at rest can't
            // differ from them and gets no entry.
            if (!object->GetNeutralSet()) continue;
            neutral.clear();
            object->GetNeutralSet()->GetProperties(neutral);
            for (const CLitProperty* const rest : neutral) {
                if (!isWanted(*rest)) continue;
                const LitRef<CLitProperty> value =
                    MarkAsAtRest(object->GetPropertyById(rest->GetNameID()), rest);
                if (value && value->ShouldSave() && isChanged(*object, *value, rest))
                    values->SetProperty(value);
            }
        } else {
            CLitModifierList modifiers;
            object->GetModifiers(modifiers, true);
            for (const LitRef<CLitIModifier>& modifier : modifiers) {
                const CLitProperty* const rest =
                    object->GetNeutralProperty(modifier->GetPropertyID());
                const LitRef<CLitProperty> value = MarkAsAtRest(modifier->GetProperty(), rest);
                // For a view of chosen objects, values are stored even when they equal the ones at
                // rest, because such a view states what its objects look like rather than how they
                // differ.
                if (value && value->ShouldSave() && isWanted(*value) &&
                    (m_applied.m_bSelection || isChanged(*object, *value, rest)))
                    values->SetProperty(value);
            }
        }
        // No empty entries: GetRecord and ShowsAtRest take a missing value to mean that the object
        // is at rest.
        if (values->GetCount() > 0) m_configuration->SetObjectSet(object, values);
    }
    // The type has to be set before the focus is captured, because IsRecording refuses everything
    // for other types.
    m_nType = LIT_VIEW;
    CaptureFocus(*this);
}

// Adds to the configuration without emptying it, and stores every saved value without comparing it
// with one at rest.
void CLitView::CaptureHotSpots(const std::vector<CLitModifiable*>& hotSpots) {
    for (CLitModifiable* const hotSpot : hotSpots) {
        const LitRef<CLitPropertySet> values = hotSpot->CreatePropertySet();
        values->KeepFlagged(LIT_PROP_SAVE);
        m_configuration->SetObjectSet(hotSpot, values);
    }
}

CLitModifiable* CLitView::GetBOMInfo() const {
    auto* const owner = m_pVornic ? m_pVornic->GetInterface<CLitIBOMInfoOwner>() : nullptr;
    return owner ? owner->GetBOMInfoObject() : nullptr;
}

// An empty result sends GetRecord and SetRecord to the maps. A lens counts as a part only while
// the view has settings for it. Missing group information is null and so never equals the address
// of an object.
std::optional<CLitView::Part> CLitView::FindPart(const CLitModifiable& object) const {
    if (object.IsViewport()) return LIT_VIEWPORT;
    if (&object == GetBOMInfo()) return LIT_BOM_INFO;
    if (dynamic_cast<const CLitNavigator*>(&object)) return LIT_NAVIGATOR;
    if (HasSet(LIT_DIGGER) && dynamic_cast<const CLitInspector*>(&object)) return LIT_DIGGER;
    return {};
}

// Both may know a camera: then the configuration counts.
static CLitPropertyMap& FindMapWith(CLitPropertyMap& configuration, CLitPropertyMap& cameras,
                                    CLitModifiable& object, std::int32_t id) {
    const auto has = [&](const CLitPropertyMap& map) {
        const CLitPropertySet* const set = map.FindObjectSet(&object);
        return set && set->HasProperty(id);
    };
    // The cameras' map is chosen only when it alone has the value. If both or neither have it, the
    // configuration is used, so a new value for a camera goes there.
    return has(cameras) && !has(configuration) ? cameras : configuration;
}

LitRef<CLitProperty> CLitView::GetRecord(CLitModifiable& object, std::int32_t id) const {
    const std::optional<Part> part = FindPart(object);
    const CLitPropertySet* const set =
        part ? m_sets[*part].get()
             : FindMapWith(*m_configuration, *m_cameras, object, id).FindObjectSet(&object);
    // This is the stored property itself, not a copy; a caller that wants to change it should
    // clone it.
    return set ? set->FindProperty(id) : nullptr;
}

void CLitView::SetRecord(CLitModifiable& object, std::int32_t id,
                         const LitRef<CLitProperty>& value) {
    // Fetched before anything changes, since removal from a map takes the property and not its
    // identifier.
    const LitRef<CLitProperty> former = GetRecord(object, id);
    if (const std::optional<Part> part = FindPart(object)) {
        const auto set =
            m_sets[*part] ? LitMake<CLitPropertySet>(*m_sets[*part]) : LitMake<CLitPropertySet>();
        // Removing comes first, so a null value simply leaves the property out, and any other
        // takes the place of the former one.
        set->RemoveProperty(id);
        if (value) set->SetProperty(LitClone(*value));
        m_sets[*part] = set;
        return;
    }
    CLitPropertyMap& map = FindMapWith(*m_configuration, *m_cameras, object, id);
    if (value)
        map.SetProperty(&object, LitClone(*value));
    else
        map.RemoveProperty(&object, former.get());
}

// Tells whether the view is about such a value, not whether it has one. With a restriction to
// chosen objects, the object must already be referenced by the view.
bool CLitView::IsRecording(CLitModifiable& object, std::int32_t id) const {
    return m_nType == LIT_VIEW && m_applied.m_bObject && m_applied.m_nProperties != 0 &&
           IsPropertyApplied(id, GetAppliedGroups()) &&
           (!m_applied.m_bSelection || IsReferenced(&object));
}

bool CLitView::ShowsAtRest(CLitKAssyGroup& object, std::int32_t id) {
    // Only mode 1 returns unnamed values to rest, and a view of chosen objects leaves the others
    // alone; in both other cases a missing record says nothing about what is seen. Without applied
    // visibility the states don't matter.
    return m_applied.m_nProperties == 1 && !m_applied.m_bSelection && IsRecording(object, id) &&
           !GetRecord(object, id) &&
           (!m_applied.m_bVisibility || GetActorState(LIT_MODE_SHOWN).m_objects.Contains(&object) ||
            GetActorState(LIT_MODE_GHOSTED).m_objects.Contains(&object));
}

// Applying

std::uint32_t CLitView::GetAppliedGroups() const {
    // The flags become one bit mask: location and material together give 1 | 4 = 5.
    return (m_applied.m_bLocation ? LIT_VIEW_LOCATION : 0u) |
           (m_applied.m_bOpacity ? LIT_VIEW_OPACITY : 0u) |
           (m_applied.m_bMaterial ? LIT_VIEW_MATERIAL : 0u) |
           (m_applied.m_bLink ? LIT_VIEW_LINK : 0u);
}

void CLitView::AppendSettings(CLitViewport& viewport, CLitPropertyMap& map) const {
    // Skips objects that don't exist and sets that are missing or empty, so the calls below
    // needn't test for either.
    const auto record = [&](CLitModifiable* object, Part part) {
        if (object && HasSet(part))
            map.SetObjectSet(object, LitMake<CLitPropertySet>(*m_sets[part]));
    };
    record(viewport.GetNavigator(), LIT_NAVIGATOR);
    record(&viewport, LIT_VIEWPORT);
    if (m_nType == LIT_VIEW) record(GetBOMInfo(), LIT_BOM_INFO);

    // As values like all others: whoever shows a view edits nothing.
    if (!HasSet(LIT_DIGGER)) {
        // Turning the lens off is itself written as values in the map. If the view doesn't concern
        // the lens, an active one stays on.
        if (m_applied.m_bDigger && viewport.IsInspectorActive())
            viewport.GetInspector()->AppendEnabled(map, false);
        return;
    }
    viewport.GetDigger(); // made on first use
    CLitInspector* const digger = viewport.GetDiggerAsInspector();
    if (!digger) return;
    record(digger, LIT_DIGGER);
    if (auto* const renderers = dynamic_cast<CLitILensRenderers*>(digger))
        for (const Part part : LENS_PARTS)
            record(renderers->GetLensRenderer(part), part);
}

// The map must already hold the view's own values: they are looked up there, and a property found
// is left alone. Called with an empty map, it would send those objects back to rest too.
void CLitView::AppendObjectsAtRest(CLitPropertyMap& map, CLitPropertyMap& hidden,
                                   std::map<CLitModifiable*, QString>& identifiers) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene || m_nType != LIT_VIEW || !m_applied.m_bObject || m_applied.m_nProperties == 0)
        return;
    // Objects loaded since the view was made are resolved first; otherwise they would be missing
    // from both lists and be taken for hidden.
    const LitViewObjects& shown = GetActorState(LIT_MODE_SHOWN, true).m_objects;
    const LitViewObjects& ghosts = GetActorState(LIT_MODE_GHOSTED, true).m_objects;
    // Only a load gives an identifier another object.
    const bool loads = scene->GetAssyRoot() && scene->GetAssyRoot()->HasUnloadedContent();
    // All other objects stay as they are here, so nothing returns to rest and only identifiers are
    // collected.
    if (m_applied.m_bSelection) {
        for (const LitViewObjects* const objects : {&ghosts, &shown})
            for (const LitRef<CLitKAssyGroup>& object : objects->GetAll())
                if (loads) identifiers.emplace(object.get(), object->GetIdent());
        return;
    }

    std::set<const CLitDraw*> carriers;
    for (const LitViewObjects* const objects : {&ghosts, &shown})
        for (const LitRef<CLitKAssyGroup>& object : objects->GetAll())
            CollectCarriers(*object, carriers);
    std::vector<CLitKAssyGroup*> groups;
    scene->ListAssyGroups(groups);
    std::vector<std::int32_t> ids;
    for (CLitKAssyGroup* const group : groups) {
        // A part that isn't shown but has a visible annotation attached to it is a carrier. It
        // isn't counted as hidden, as its return moves something that people see.
        const bool isHidden = m_applied.m_bVisibility && group->AsActor() &&
                              !shown.Contains(group) && !ghosts.Contains(group) &&
                              !carriers.contains(group);
        // The view says itself where cameras stand.
        if (isHidden && group->IsCameraActor()) continue;
        // Noted before the test of the mode, so that groups are listed even when mode 2 or a lack
        // of values at rest ends their turn.
        if (loads) identifiers.emplace(group, group->GetIdent());
        if (m_applied.m_nProperties == 2 || !group->GetNeutralSet()) continue;
        const CLitPropertySet* const own = map.FindObjectSet(group);
        ids.clear();
        // The visit is confined to saved properties that have a value at rest, as that value is
        // cloned below.
        group->GetNeutralSet()->GetIDs(ids, LIT_PROP_SAVE);
        LitVisitModifiers(*group, ids, true, [&](const CLitIModifier& modifier) {
            const std::int32_t id = modifier.GetPropertyID();
            if (own && own->HasProperty(id)) return;
            const CLitProperty* const rest = group->GetNeutralProperty(id);
            // What rests already isn't touched.
            const LitRef<CLitProperty> value = MarkAsAtRest(modifier.GetProperty(), rest);
            // Without a present value the comparison is skipped and the one at rest is written.
            if (value && value->IsEqual(rest)) return;
            (isHidden ? hidden : map).SetProperty(group, LitClone(*rest));
        });
    }
}

// Returns false before anything is written, so the caller's properties are untouched then.
bool CLitView::FillViewProperties(CLitViewProperties& properties) {
    if (m_nType != LIT_VIEW || !m_pVornic) return false;
    // The settings of the navigator may be those of the compass alone.
    const CLitPropertySet* const navigator = GetSet(LIT_NAVIGATOR);
    // A navigator's set alone proves nothing; it must contain a location for the camera to count.
    properties.SetCamera(!m_cameras->IsEmpty() ||
                         (navigator && navigator->HasProperty(GetLocationId())));
    properties.SetCompass(GetCompassSet()->GetCount() > 0);
    properties.SetZoomFitAll(m_applied.m_bZoomFitAll);
    properties.SetViewport(HasSet(LIT_VIEWPORT));
    properties.SetDigger(m_applied.m_bDigger);
    properties.SetObject(m_applied.m_bObject);
    properties.SetSelection(m_applied.m_bSelection ? 1 : 0);
    properties.SetVisibility(m_applied.m_bVisibility);
    properties.SetProperties(m_applied.m_nProperties);
    properties.SetSelectedProperties(m_applied.m_bSelectedProperties);
    properties.SetBOMDescription(HasSet(LIT_BOM_INFO));
    properties.SetHotSpotProperties(m_applied.m_bHotSpotProperties);
    // For a view that doesn't concern objects, the groups and the list of objects are left as the
    // caller passed them.
    if (!m_applied.m_bObject) return true;

    const auto objects = LitMake<CLitSelection>();
    for (std::int32_t state = 0; state < STATE_COUNT; ++state)
        for (const LitRef<CLitKAssyGroup>& object : GetActorState(state, true).m_objects.GetAll())
            objects->Add(object.get());
    std::uint32_t groups = GetAppliedGroups();
    // Only in mode 2 without chosen properties are the groups also derived from the stored values.
    // With location applied (1) and a stored value of the material group (4), the result is 1 | 4
    // = 5.
    const bool findsGroups = m_applied.m_nProperties == 2 && !m_applied.m_bSelectedProperties;
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : GetPropertyMap(true).GetObjectSets()) {
        objects->Add(object.get());
        if (!findsGroups || !set) continue;
        values.clear();
        set->GetProperties(values);
        // Annotations that were made in the view are opaque there, whatever it is about.
        const auto* const node = dynamic_cast<const CLitKAssyGroup*>(object.get());
        // Left out for these actors: their stored opacity would otherwise make the view look as if
        // it were about opacity.
        const std::uint32_t known = node && node->IsSpecialActor() ? LIT_VIEW_OPACITY : 0u;
        for (const CLitProperty* const value : values)
            for (const std::uint32_t group :
                 {LIT_VIEW_LOCATION, LIT_VIEW_OPACITY, LIT_VIEW_MATERIAL, LIT_VIEW_LINK})
                if (group != known && IsPropertyApplied(value->GetNameID(), group)) groups |= group;
    }
    properties.SetPropLocation(groups & LIT_VIEW_LOCATION);
    properties.SetPropOpacity(groups & LIT_VIEW_OPACITY);
    properties.SetPropMaterial(groups & LIT_VIEW_MATERIAL);
    properties.SetPropLink(groups & LIT_VIEW_LINK);

    // The objects were gathered in any case, but are handed over only when the view is limited to
    // them.
    if (m_applied.m_bSelection) properties.m_objects = objects;
    return true;
}
