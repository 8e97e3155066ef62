/*
 * Holds what a view says: property sets by part, cameras, the objects in each state and the values
 * of single objects. Copies share the part sets, so these are replaced and never altered in place.
 * Objects that leave the document are taken out of the lists; where they can be loaded again,
 * handles remain, from which they are found later on request. Merging lays one view over another,
 * and the flags of what a view applies to decide how much of each still counts.
 */
#include "engine/views/LitView.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/LitNewId.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <unordered_map>

// Objects

LitViewObjects::LitViewObjects() = default;
LitViewObjects::LitViewObjects(const LitViewObjects& other) = default;
LitViewObjects& LitViewObjects::operator=(const LitViewObjects& other) = default;
LitViewObjects::~LitViewObjects() = default;

const std::vector<LitViewObjects::Object>& LitViewObjects::GetAll() const {
    // Sorting waits until somebody reads, so many inserts in a row cost one sort. B, A, B becomes
    // A, B. Although const, this may rearrange the list, and the reference shows later inserts and
    // removals.
    if (!std::exchange(m_bSorted, true)) {
        std::ranges::sort(m_objects);
        const auto doubles = std::ranges::unique(m_objects);
        m_objects.erase(doubles.begin(), doubles.end());
        m_objects.shrink_to_fit();
    }
    return m_objects;
}

void LitViewObjects::Insert(CLitKAssyGroup* object) {
    if (!object) return;
    m_objects.emplace_back(object);
    m_bSorted = false;
}

void LitViewObjects::Insert(const LitViewObjects& others) {
    if (others.IsEmpty()) return;
    m_objects.insert(m_objects.end(), others.m_objects.begin(), others.m_objects.end());
    m_bSorted = false;
}

bool LitViewObjects::Contains(const CLitKAssyGroup* object) const {
    // The search needs the order that GetAll makes, so `m_objects` mustn't be searched directly.
    return std::ranges::binary_search(GetAll(), object, std::less(), &Object::get);
}

bool LitViewObjects::Remove(const CLitKAssyGroup* object) {
    // Taking elements out doesn't disturb the order, so the flag stays as it is. An unsorted list
    // may hold the object twice; both go, and the count becomes true if there was one.
    return std::erase_if(m_objects, [object](const Object& own) { return own.get() == object; });
}

bool LitViewObjects::Remove(const LitViewObjects& others) {
    return !others.IsEmpty() && std::erase_if(m_objects, [&others](const Object& own) {
        return others.Contains(own.get());
    });
}

// Views

CLitView::CLitView(CLitVornic* core, std::int32_t type)
    : m_pVornic(core),
      m_nType(type),
      m_cameras(LitMake<CLitPropertyMap>()),
      m_configuration(LitMake<CLitPropertyMap>()) {
    // Every view starts with a new id as its name. Copies come through here, too, and keep theirs,
    // as Assign leaves the name alone.
    SetName(NewIdString());
}

CLitView::CLitView(const CLitView& other) : CLitView(other.m_pVornic, other.m_nType) {
    Assign(other);
}

CLitView::~CLitView() = default;

std::size_t CLitView::GetMemoryUsage() const {
    // Of the nodes in which sets keep their elements
    constexpr std::size_t NODE = 4 * sizeof(void*);
    // An estimate. Sets that several views share are counted in full for each of them, and a
    // handle in a state counts with its node: 32 bytes with pointers of 8, plus the element.
    std::size_t size = m_configuration->GetMemoryUsage() + m_cameras->GetMemoryUsage();
    for (const LitRef<CLitPropertySet>& set : m_sets)
        if (set) size += set->GetObjectSize() + set->GetMemoryUsage();
    for (const State& state : m_states)
        size += state.m_objects.GetAll().size() * sizeof(LitViewObjects::Object) +
                state.m_handles.size() * (NODE + sizeof(CLitHandleSet::value_type));
    return size;
}

CLitView& CLitView::Assign(const CLitView& other) {
    if (this == &other) return *this;
    m_pVornic = other.m_pVornic;
    m_nType = other.m_nType;
    m_displayName = other.m_displayName;
    m_bBuiltIn = other.m_bBuiltIn;
    m_bUsedByUpdatableCapture = other.m_bUsedByUpdatableCapture;
    m_bAlwaysSave = other.m_bAlwaysSave;
    m_bHasRenderMode = other.m_bHasRenderMode;
    m_applied = other.m_applied;
    m_changes = other.m_changes;
    // A set is never changed, only replaced.
    m_sets = other.m_sets;
    m_states = other.m_states;
    m_cameras->Assign(*other.m_cameras);
    m_configuration->Assign(*other.m_configuration);
    // Has to come last: whether the picture gets marked depends on IsFullView, which reads the
    // type, flags, sets and cameras assigned above.
    SetThumbnail(other.m_thumbnail, true);
    return *this;
}

// With values of its own; either may be null.
static LitRef<CLitPropertySet> Merged(const CLitPropertySet* own, const CLitPropertySet* added) {
    // The result is a new set in each case. Merging into `own` itself would also change the views
    // that share it.
    const auto merged = own ? LitMake<CLitPropertySet>(*own) : LitMake<CLitPropertySet>();
    if (added) merged->Merge(CLitPropertySet(*added));
    return merged;
}

void CLitView::Merge(const CLitView& other) {
    if (this == &other) return;
    for (std::uint8_t part = 0; part < LIT_PART_COUNT; ++part)
        if (other.m_sets[part]) m_sets[part] = Merged(m_sets[part].get(), other.m_sets[part].get());
    // Cameras aren't merged value by value: the added set replaces the one that this view had for
    // the same camera.
    for (const auto& [camera, set] : other.m_cameras->GetObjectSets())
        m_cameras->SetObjectSet(camera.get(), set ? LitMake<CLitPropertySet>(*set) : nullptr);

    // An object is to be in one state at most, so it is taken out of all of them before it goes
    // into the added one. If it was ghosted here and the other view shows it, it ends up as shown
    // alone. Handles are treated alike.
    for (std::size_t state = 0; state < STATE_COUNT; ++state) {
        const State& added = other.m_states[state];
        for (State& former : m_states) {
            former.m_objects.Remove(added.m_objects);
            for (const LitRef<CLitHandle>& handle : added.m_handles)
                former.m_handles.erase(handle);
        }
        m_states[state].m_objects.Insert(added.m_objects);
        m_states[state].m_handles.insert(added.m_handles.begin(), added.m_handles.end());
    }

    const Applied& added = other.m_applied;
    // What a view says of objects counts only if it applies to them.
    if (!m_applied.m_bObject) {
        m_applied.m_bSelection = added.m_bSelection;
        m_applied.m_bVisibility = added.m_bVisibility;
        m_applied.m_nProperties = added.m_nProperties;
    } else if (added.m_bObject) {
        // Those that it doesn't name are hidden only by a view that says what is shown of all.
        if (m_applied.m_bVisibility == added.m_bVisibility)
            m_applied.m_bSelection &= added.m_bSelection;
        else if (added.m_bVisibility)
            m_applied.m_bSelection = added.m_bSelection;
        m_applied.m_bVisibility |= added.m_bVisibility;
        // 0 gives way to whatever is added, and an added 1 wins. So 2 with 1 added becomes 1,
        // while 1 with 2 added stays 1.
        if (m_applied.m_nProperties == 0 || added.m_nProperties == 1)
            m_applied.m_nProperties = added.m_nProperties;
    }
    m_applied.m_bObject |= added.m_bObject;
    m_applied.m_bDigger |= added.m_bDigger;
    m_applied.m_bZoomFitAll |= added.m_bZoomFitAll;
    m_applied.m_bLocation |= added.m_bLocation;
    m_applied.m_bOpacity |= added.m_bOpacity;
    m_applied.m_bMaterial |= added.m_bMaterial;
    m_applied.m_bLink |= added.m_bLink;
    m_applied.m_bSelectedProperties |= added.m_bSelectedProperties;
    m_applied.m_bHotSpotProperties |= added.m_bHotSpotProperties;

    for (const auto& [object, set] : other.m_configuration->GetObjectSets())
        m_configuration->SetObjectSet(
            object.get(), Merged(m_configuration->FindObjectSet(object.get()), set.get()));
    // Sets that are still known by handle are joined in the same way, by equal handles. They
    // aren't resolved for this.
    for (const auto& [handle, set] : other.m_configuration->GetNamedSets()) {
        const auto own = m_configuration->GetNamedSets().find(handle);
        m_configuration->SetNamedObjectSet(
            handle.get(),
            Merged(own != m_configuration->GetNamedSets().end() ? own->second.get() : nullptr,
                   set.get()));
    }
    m_nType = other.m_nType;
    m_bAlwaysSave = other.m_bAlwaysSave;
    m_bHasRenderMode = true;
    // The picture was taken before the merge and doesn't show what has been added.
    SetThumbnail(nullptr, false);
}

// A set without values counts as none, so callers needn't tell the two apart.
bool CLitView::HasSet(Part part) const { return m_sets[part] && m_sets[part]->GetCount() > 0; }

bool CLitView::IsFullView() const {
    // Each condition excludes views that leave something open: a limit to selected objects or
    // properties, no camera, or no values for the navigator or viewport.
    return m_nType == LIT_VIEW && m_applied.m_bObject && m_applied.m_bVisibility &&
           !m_applied.m_bSelection && m_applied.m_nProperties == 1 && HasSet(LIT_NAVIGATOR) &&
           HasSet(LIT_VIEWPORT) && !m_cameras->IsEmpty();
}

bool CLitView::IsEmpty() const {
    return m_cameras->IsEmpty() && !HasSet(LIT_NAVIGATOR) && !HasSet(LIT_VIEWPORT) &&
           !HasSet(LIT_BOM_INFO) && !HasSet(LIT_DIGGER) && m_configuration->IsEmpty() &&
           std::ranges::all_of(m_states, [](const State& s) { return s.m_objects.IsEmpty(); });
}

void CLitView::SetSet(Part part, const CLitPropertySet& set) {
    // The copy is filtered before it is put in place. The caller's set stays whole, and views that
    // share the former set keep it.
    const auto copy = LitMake<CLitPropertySet>(set);
    copy->KeepFlagged(LIT_PROP_SAVE);
    m_sets[part] = copy;
}

void CLitView::SetCameraMap(const CLitPropertyMap& map) {
    static const std::int32_t s_nName = CLitPropIDServer::Instance().GetID(u"Actor.Name");
    m_cameras->Assign(map);
    // Runs after Assign, on the sets that this view now has. A camera may be listed without a set.
    for (const auto& [camera, set] : m_cameras->GetObjectSets()) {
        if (!set) continue;
        set->KeepFlagged(LIT_PROP_SAVE);
        // Some documents hold it here, too, as it was when the view was made.
        set->RemoveProperty(s_nName);
    }
}

// States

CLitView::State& CLitView::GetActorState(std::int32_t state, bool resolve) {
    State& own = m_states[std::size_t(state)];
    // Without `resolve`, objects known just by handle are missing from the list. An actor that is
    // found again on a later call does no harm, as GetAll drops doubles.
    if (resolve && !own.m_handles.empty()) {
        std::vector<CLitActor*> loaded;
        CLitObjGlobalServer::ResolveHandles(own.m_handles, loaded);
        for (CLitActor* const actor : loaded)
            own.m_objects.Insert(actor);
    }
    return own;
}

bool CLitView::StateContains(std::int32_t state, CLitKAssyGroup* object) {
    // Resolves first, so an object that was loaded after the view was made is found as well.
    return GetActorState(state, true).m_objects.Contains(object);
}

void CLitView::AddToState(std::int32_t state, CLitKAssyGroup* object) {
    GetActorState(state).m_objects.Insert(object);
}

void CLitView::AddAllToState(std::int32_t state, const std::vector<CLitActor*>& objects) {
    for (CLitActor* const object : objects)
        AddToState(state, object);
}

void CLitView::AddHandleToState(std::int32_t state, const LitRef<CLitHandle>& handle) {
    if (handle) GetActorState(state).m_handles.insert(handle);
}

void CLitView::AddActorByVisibility(CLitActor& actor) {
    const std::int32_t mode = actor.GetVisibilityMode();
    // Other modes aren't listed; such an actor is simply missing from these two states.
    if (mode == LIT_MODE_SHOWN || mode == LIT_MODE_GHOSTED) AddToState(mode, &actor);
}

CLitPropertyMap& CLitView::GetPropertyMap(bool resolve) {
    if (resolve) m_configuration->ResolveHandles();
    return *m_configuration;
}

std::uint32_t CLitView::GetPropertyGroup(std::int32_t id) {
    // Built at the first call and kept, since ids are looked up by name.
    static const auto s_groups = [] {
        std::unordered_map<std::int32_t, std::uint32_t> known;
        const auto add = [&known](std::uint32_t group, std::initializer_list<QStringView> names) {
            for (const QStringView name : names)
                known[CLitPropIDServer::Instance().GetID(name)] = group;
        };
        add(LIT_VIEW_LOCATION, {u"Actor.Location"});
        add(LIT_VIEW_OPACITY, {u"Actor.Alpha", LIT_ALPHA_GIVEN});
        add(LIT_VIEW_MATERIAL,
            {u"Actor.Color", LIT_COLOR_GIVEN, u"Actor.Emission", u"Texture.Activation",
             u"Texture.Map.Path", u"Texture.Map.Hidden", u"Texture.Projection.Mode",
             u"Texture.Blending.Mode", u"Texture.Border.Mode", u"Texture.UV.Scale",
             u"Texture.UV.Ratio", u"Texture.Frame.2D", u"Texture.Frame.Gen", u"Actor.Shininess",
             u"Actor.Env.Effect", u"Actor.Env.Map.Path"});
        add(LIT_VIEW_LINK, {u"Link"});
        return known;
    }();
    const auto found = s_groups.find(id);
    // 0 means that the property is in no group. Callers use it as false, or as a mask without
    // bits.
    return found == s_groups.end() ? 0 : found->second;
}

bool CLitView::IsPropertyApplied(std::int32_t id, std::uint32_t groups) const {
    // Only 2 limits the properties. With the opacity group asked for, Actor.Alpha then passes and
    // Actor.Color doesn't; a property in no group fails for whatever groups are given.
    return m_applied.m_nProperties != 2 || GetPropertyGroup(id) & groups;
}

// Objects that come and go

bool CLitView::IsReferenced(CLitModifiable* object) const {
    // Having values is enough to be referenced, for objects of any kind; only groups can be in a
    // state. Handles aren't resolved here.
    if (m_configuration->FindObjectSet(object)) return true;
    auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
    return group && std::ranges::any_of(m_states, [group](const State& state) {
               return state.m_objects.Contains(group);
           });
}

bool CLitView::RemoveObjects(const std::vector<CLitKAssyGroup*>& objects) {
    if (!m_applied.m_bObject) return false;
    const CLitLoadOnDemandManager* const loader =
        m_pVornic ? m_pVornic->GetLoadOnDemandManager() : nullptr;
    // Null unless objects are loaded on demand. Then no handles are kept below, and the objects
    // are just taken out.
    CLitObjGlobalServer* const server =
        loader && loader->IsActive() ? m_pVornic->GetObjGlobalServer() : nullptr;
    // Collected in a sorted list without nulls, as each state is searched for all of them.
    LitViewObjects gone;
    for (CLitKAssyGroup* const object : objects)
        gone.Insert(object);

    bool changed = false;
    for (State& state : m_states) {
        // The handles have to be noted before the objects go, because Contains tells which states
        // held them. An object without an ident leaves no handle.
        if (server)
            for (const auto& object : gone.GetAll())
                if (const QString ident = loader->GetObjectIdent(object.get());
                    !ident.isEmpty() && state.m_objects.Contains(object.get()))
                    state.m_handles.insert(server->GetHandle(ident));
        changed |= state.m_objects.Remove(gone);
    }
    // The values aren't in the states and are dealt with apart: they are rebound by name, with the
    // ident and its server where there is one.
    for (const auto& object : gone.GetAll()) {
        if (!m_configuration->FindObjectSet(object.get())) continue;
        const QString ident = server ? loader->GetObjectIdent(object.get()) : QString();
        m_configuration->RebindByName(object.get(), ident.isEmpty() ? nullptr : server, ident);
        changed = true;
    }
    return changed;
}

void CLitView::ReplaceObject(CLitModifiable& former, CLitModifiable* object) {
    // Held by a reference of its own, so the set lasts while it passes from one object to the
    // other. The states aren't touched: only values move.
    const LitRef<CLitPropertySet> set(m_configuration->FindObjectSet(&former));
    if (!set) return;
    m_configuration->SetObjectSet(object, set);
    m_configuration->RebindByName(&former);
}

// Files

void CLitView::CollectFileReferences(std::set<QString>& files) const {
    std::vector<CLitProperty*> properties;
    // Where the object is at hand, it says itself which files a value refers to. The list is
    // emptied each time because GetProperties adds to it.
    for (const auto& [object, set] : m_configuration->GetObjectSets()) {
        properties.clear();
        if (set) set->GetProperties(properties);
        for (const CLitProperty* property : properties)
            object->CollectFileReference(files, property);
    }
    // From here the values have no object to ask: the sets known by handle and those of the parts
    // are gathered in one list, and the file is read from the value itself.
    properties.clear();
    for (const auto& [handle, set] : m_configuration->GetNamedSets())
        if (set) set->GetProperties(properties);
    for (const LitRef<CLitPropertySet>& set : m_sets)
        if (set) set->GetProperties(properties);
    for (const CLitProperty* property : properties)
        if (const QString file = GetFileAlong(property); !file.isEmpty()) files.insert(file);
}

void CLitView::SetThumbnail(const LitRef<CLitBufferColor>& picture, bool mark) {
    m_thumbnail = picture;
    // Full views and calls without `mark` share the picture as given. The mark follows what the
    // view holds at this moment, so its contents have to be set before the picture.
    if (!mark || !picture || IsFullView()) return;
    // The picture may be shown elsewhere, too.
    m_thumbnail = LitMake<CLitBufferColor>(*picture);
    m_thumbnail->MarkAsPartial();
}
