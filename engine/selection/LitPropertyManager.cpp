/*
 * Gathers the properties that the selected objects share and applies changed values to objects. A
 * new selection, time or value merely marks the gathered data as outdated and tells the observers;
 * the next getter runs Gather. Some properties belong to other objects than the selected ones,
 * such as whole groups or parts, and m_owners remembers which, for GetObjectsOf. Values go in
 * through ApplyPropertyMap, which works with the modifiers of each object. After SaveState, the
 * values present before a change are kept until RestoreState puts them back.
 */
#include "engine/selection/LitPropertyManager.h"

#include "engine/document/core/LitPropertyText.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitRealLength.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitCommonProperties.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitPropertyWatcher.h"
#include "engine/selection/LitSelection.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"

namespace {

/// Where an object is shows in other values, such as the depth of a cutting plane.
bool ChangesShownValues(const CLitPropertySet& set) {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    std::vector<CLitProperty*> properties;
    set.GetProperties(properties);
    return std::ranges::any_of(properties, [](const CLitProperty* property) {
        return property->IsVisible() || property->GetNameID() == s_nLocation;
    });
}

/// The properties, ascending, that say where a group stands and how it can move.
std::vector<std::int32_t> ListPlacement(CLitKAssyGroup& group) {
    // The location modifier has to stay first, since the test for a track below uses list.front().
    CLitModifierList list{group.MakeLocationModifier(), group.MakeScaleXModifier(),
                          group.MakeScaleYModifier(),   group.MakeScaleZModifier(),
                          group.MakeLinkTypeModifier(), group.MakePathCenterModifier()};
    group.AppendKinematicModifiers(list, true);
    // Interpolation and time function are listed only if the location has a track.
    if (group.GetTrack(list.front()->GetPropertyID())) {
        list.push_back(group.MakeInterpolationModeModifier());
        list.push_back(group.MakeTimeFunctionModifier());
    }
    std::vector<std::int32_t> ids;
    for (const LitRef<CLitIModifier>& modifier : list)
        ids.push_back(modifier->GetPropertyID());
    // Must be ascending, because GatherShared and GetObjectsOf search these ids by bisection.
    std::ranges::sort(ids);
    return ids;
}

/// The visible properties that all objects have in common, and their ids, ascending; on demand only
/// some of these, which are ascending, too.
///
/// One object after the other: together, the properties of ten thousand objects fill the memory.
void GatherShared(const std::set<LitRef<CLitModifiable>>& objects, std::vector<std::int32_t>& ids,
                  CLitPropertySet& shared, const std::vector<std::int32_t>* wanted = nullptr) {
    // Both results are emptied first, so that the early return below leaves them empty.
    ids.clear();
    shared.RemoveAll();
    // What is one object's own may take long to find out for all of them.
    const auto isOffered = [several = objects.size() > 1](const CLitProperty& property) {
        return property.IsVisible() && (!several || property.IsMergeable());
    };
    LitCommonProperties common;
    std::vector<std::int32_t> found;
    bool first = true;
    for (const LitRef<CLitModifiable>& object : objects) {
        const auto visible = LitMake<CLitPropertySet>();
        const auto take = [&](const CLitIModifier& modifier) {
            CLitProperty* const property = modifier.GetProperty();
            // The first object alone decides what is offered; later ones can only narrow it. If a
            // later object has the property hidden, its id stays but no value is added for that
            // object.
            if (!property || (first && !isOffered(*property))) return;
            if (wanted && !std::ranges::binary_search(*wanted, modifier.GetPropertyID())) return;
            found.push_back(modifier.GetPropertyID());
            if (property->IsVisible())
                visible->AddProperty(LitToSeenValue(*object, LitRef(property)));
        };
        found.clear();
        // A label would list all of its properties to find out whether it offers one.
        const auto* const node = dynamic_cast<const CLitAssyGroup*>(object.get());
        // The first object has to list everything, because ids is still empty at that point.
        if (!first && node && !node->IsSpecialActor()) {
            LitVisitModifiers(*object, ids, false, take);
        } else {
            CLitModifierList offered;
            object->GetModifiers(offered, false);
            for (const LitRef<CLitIModifier>& modifier : offered)
                if (modifier &&
                    (first || std::ranges::binary_search(ids, modifier->GetPropertyID())))
                    take(*modifier);
        }
        std::ranges::sort(found);
        // Several modifiers may report the same id; sorting has put equal ones side by side, as
        // unique needs.
        found.erase(std::ranges::unique(found).begin(), found.end());
        // From the second object on, found holds only ids that were in ids before, so this is the
        // intersection so far. If the first object offers 3, 5 and 9 and the second has 5, 9 and
        // 12, then 5 and 9 remain.
        ids = found;
        if (ids.empty()) return;
        common.Add(object->GetKind(), visible);
        first = false;
    }
    common.AddTo(shared);
    if (objects.size() > 1) shared.KeepFlagged(LIT_PROP_MERGEABLE);
    // The pointers are copied to a separate list, since RemoveProperty changes the set during the
    // loop.
    std::vector<CLitProperty*> properties;
    shared.GetProperties(properties);
    // Objects that came later lacked these.
    for (const CLitProperty* property : properties)
        if (const std::int32_t id = property->GetNameID(); !std::ranges::binary_search(ids, id))
            shared.RemoveProperty(id);
}

} // namespace

CLitPropertyManager::CLitPropertyManager() = default;

CLitPropertyManager::~CLitPropertyManager() = default;

// A null selection leaves the shown properties as they are; an empty one clears them.
void CLitPropertyManager::OnSelectionChanged(CLitObject*, CLitSelection* selection) {
    if (!selection) return;
    Clear();
    m_objects = selection->GetObjects();
    // Set after Clear, which marks everything as gathered. With objects, the work waits for the
    // next getter.
    m_bGathered = m_objects.empty();
    Send(&CLitIObsProperties::OnShownPropertiesChanged, this);
}

void CLitPropertyManager::OnTimeChanged(CLitObject*, float) { RefreshSelection(); }

void CLitPropertyManager::OnPlayEnd(CLitObject*, float) { RefreshSelection(); }

void CLitPropertyManager::RefreshSelection() {
    // While suspended, the data is neither marked as outdated nor are observers told.
    if (m_bRefreshSuspended) return;
    m_bGathered = m_objects.empty();
    Send(&CLitIObsProperties::OnShownPropertiesChanged, this);
}

void CLitPropertyManager::Clear() {
    m_properties->RemoveAll();
    m_ids.clear();
    m_bGathered = true;
    // The references move into locals and are released when the function ends. Should an object be
    // destroyed by that and call back, it finds the members already empty.
    const std::set<LitRef<CLitModifiable>> objects = std::exchange(m_objects, {});
    const std::set<LitRef<CLitModifiable>> members = std::exchange(m_members, {});
    const std::vector<Owners> owners = std::exchange(m_owners, {});
}

void CLitPropertyManager::Gather() {
    // With nothing selected, the object from FindUnselected takes the place of a selection. It
    // stays in m_objects, so later calls treat it like a selected one.
    if (CLitModifiable* const object = m_objects.empty() ? FindUnselected() : nullptr) {
        m_objects.emplace(object);
        m_bGathered = false;
    }
    if (m_bGathered) return;
    // Set before the work, so that a getter called during gathering doesn't start it again.
    m_bGathered = true;
    m_owners.clear();
    m_members = m_objects;
    RemoveAccompanying(m_members);
    GatherShared(m_members, m_ids, *m_properties);
    if (m_ids.empty()) return;
    // Has to follow the gathering above, because ShowOf replaces entries in m_ids and
    // m_properties. GatherMetaProperties comes last, as it leaves out ids that are shown by then.
    if (m_objects.size() > 1) GatherPlacement();
    GatherMetaProperties();
}

void CLitPropertyManager::GatherPlacement() {
    const CLitSelection::ObjectSet units = JoinWholeGroups(m_objects);
    // If joining yields the selected objects themselves, their placement is already gathered.
    // Otherwise the first unit supplies the list of ids, and ShowOf reduces it to what all units
    // share.
    auto* const group = units.empty() || units == m_objects
                            ? nullptr
                            : dynamic_cast<CLitKAssyGroup*>(units.begin()->get());
    if (group) ShowOf(units, ListPlacement(*group));
}

void CLitPropertyManager::GatherMetaProperties() {
    std::set<LitRef<CLitModifiable>> parts;
    for (const LitRef<CLitModifiable>& object : m_members) {
        CLitKAssyGroup* const part = LitFindPartOfSolid(*object);
        // A single member without a part means that no meta properties are shown at all. Members
        // of the same part lead to one entry in the set.
        if (!part) return;
        parts.emplace(part);
    }
    if (parts.empty()) return;
    std::vector<std::int32_t> ids;
    for (const auto& [id, property] : (*parts.begin())->GetMetaProperties())
        if (!std::ranges::binary_search(m_ids, id)) ids.push_back(id);
    if (!ids.empty()) ShowOf(std::move(parts), std::move(ids));
}

// Shows the given ids with the values of the owners instead of those of the members. The ids must
// be ascending, as they are searched by bisection here and in GetObjectsOf. Ids that the owners
// don't share vanish: with 2, 5 and 7 shown, ids 5 and 8 and only 8 in common, 2, 7 and 8 are
// shown afterwards.
void CLitPropertyManager::ShowOf(std::set<LitRef<CLitModifiable>> owners,
                                 std::vector<std::int32_t> ids) {
    std::vector<std::int32_t> common;
    LitValue<CLitPropertySet> properties;
    GatherShared(owners, common, *properties, &ids);
    for (const std::int32_t id : ids) {
        m_properties->RemoveProperty(id);
        std::erase(m_ids, id);
        if (!std::ranges::binary_search(common, id)) continue;
        m_ids.push_back(id);
        // An id can be common without a property in the set; it is then listed in m_ids alone.
        if (CLitProperty* const property = properties->FindProperty(id))
            m_properties->AddProperty(property);
    }
    // New ids were appended at the end, and the searches in m_ids need ascending order.
    std::ranges::sort(m_ids);
    m_owners.push_back({std::move(owners), std::move(ids)});
}

// Ids that no entry of m_owners claims belong to m_members. The reference may become invalid with
// the next gathering or Clear, which empty these containers.
const std::set<LitRef<CLitModifiable>>& CLitPropertyManager::GetObjectsOf(std::int32_t id) {
    Gather();
    const auto owners = std::ranges::find_if(m_owners, [id](const Owners& candidate) {
        return std::ranges::binary_search(candidate.m_ids, id);
    });
    return owners == m_owners.end() ? m_members : owners->m_objects;
}

CLitPropertySet& CLitPropertyManager::GetShownProperties() {
    Gather();
    return *m_properties;
}

const std::vector<std::int32_t>& CLitPropertyManager::GetShownIds() {
    Gather();
    return m_ids;
}

bool CLitPropertyManager::IsShown(CLitModifiable* object) {
    // The object is looked up first, so asking about one that isn't selected doesn't set off the
    // gathering.
    return object && m_objects.count(LitRef(object)) && !GetShownIds().empty();
}

void CLitPropertyManager::ApplyPropertyMap(CLitPropertyMap& map) {
    if (m_bRestoring) return;
    // Counts nested calls, as applying a value can lead back here. The watcher's OnChanged and the
    // refresh are left to the outermost call.
    ++m_nApplying;
    for (const auto& [object, set] : map.GetObjectSets()) {
        if (!set) continue;
        ApplyToObject(*object, *set);
        if (CLitModifiable::Watcher* const watcher = CLitModifiable::GetWatcher();
            watcher && m_nApplying == 1)
            watcher->OnChanged();
        // Adds up over all objects and nested calls. ApplyToObject has already reduced the set to
        // its changed values, so unchanged ones cause no refresh.
        m_bRefreshNeeded =
            m_bRefreshNeeded || ((m_objects.contains(object) ||
                                  std::ranges::any_of(m_owners,
                                                      [&object](const Owners& owners) {
                                                          return owners.m_objects.contains(object);
                                                      })) &&
                                 ChangesShownValues(*set));
    }
    // The flag is reset before refreshing. A nested call leaves it set, so the outermost one
    // refreshes once for all of them.
    if (--m_nApplying == 0 && std::exchange(m_bRefreshNeeded, false)) RefreshSelection();
    // The map may stand on the caller's stack, and observers hold it for a moment.
    map.AddRef();
    Send(&CLitIObsProperties::OnPropertiesChanged, this, &map);
    map.ReleaseRef();
}

void CLitPropertyManager::ApplyToObject(CLitModifiable& object, CLitPropertySet& values) {
    // Observers take what is in the map for what was applied, and set keys for it.
    values.KeepFlagged(LIT_PROP_CHANGED);
    std::vector<std::int32_t> ids;
    values.GetIDs(ids, LIT_PROP_CHANGED);
    if (ids.empty()) return;
    // Must run before the modifiers do, while the object still has its old values.
    if (!m_states.empty()) KeepState(object, ids);
    if (auto* const watcher = dynamic_cast<LitPropertyWatcher*>(CLitModifiable::GetWatcher()))
        watcher->OnSetting(object, ids);
    LitVisitModifiers(object, ids, true, [&](CLitIModifier& modifier) {
        const std::int32_t id = modifier.GetPropertyID();
        const LitRef<CLitProperty> value = values.FindProperty(id);
        const CLitProperty* const present = modifier.GetProperty();
        // The visit may offer an id for which the set has no value; such a modifier is left alone.
        if (!value) return;
        if (present) {
            value->CopyBase(*present);
            value->SetChanged(true);
            // To which the property returns when its animation goes.
            if (!object.GetTrack(id) && !object.HasNeutralProperty(id))
                object.SetNeutralValue(present);
        }
        modifier.Apply(value.get());
    });
}

// Fills the newest state only. The first value kept for an object and id stays: if one goes from
// 10 to 20 and then to 30, RestoreState brings back 10.
void CLitPropertyManager::KeepState(CLitModifiable& object, const std::vector<std::int32_t>& ids) {
    CLitPropertyMap& state = *m_states.back();
    const CLitPropertySet* const kept = state.FindObjectSet(&object);
    std::vector<std::int32_t> missing;
    std::ranges::copy_if(ids, std::back_inserter(missing),
                         [kept](std::int32_t id) { return !kept || !kept->HasProperty(id); });
    if (missing.empty()) return;
    LitVisitModifiers(object, missing, true, [&](const CLitIModifier& modifier) {
        // Pressing a button again doesn't take its effect back.
        if (CLitProperty* const present = modifier.GetProperty();
            present && !dynamic_cast<CLitPropAction*>(present))
            state.SetProperty(&object, present);
    });
}

void CLitPropertyManager::SaveState() { m_states.push_back(LitMake<CLitPropertyMap>()); }

void CLitPropertyManager::RestoreState() {
    if (!m_states.empty()) {
        // What the setters apply meanwhile follows from the old values.
        m_bRestoring = true;
        // This reference keeps the state alive after it leaves the stack.
        const LitRef<CLitPropertyMap> state = m_states.back();
        m_states.pop_back();
        for (const auto& [object, set] : state->GetObjectSets()) {
            std::vector<std::int32_t> ids;
            set->GetIDs(ids, 0xff);
            // Goes to the modifiers directly, because ApplyPropertyMap returns at once while
            // m_bRestoring is set.
            LitVisitModifiers(*object, ids, true, [&set = set](CLitIModifier& modifier) {
                modifier.Apply(set->FindProperty(modifier.GetPropertyID()));
            });
        }
        m_bRestoring = false;
    }
    // Runs even when no state was saved.
    RefreshSelection();
}

LitPropertyGroup CLitPropertyManager::GetGroupInfo(std::int32_t group) {
    // By the number of the group.
    constexpr std::int32_t orders[] = {
        -1,    312,   404,   401,    402,   403,   311,   405,   500,   501,   599,   598,   600,
        600,   1000,  800,   250,    251,   4,     5,     314,   2,     300,   301,   1001,  313,
        870,   10000, 700,   10001,  10002, 10003, 10004, 10005, 10006, 10007, 10008, 10009, 10010,
        10011, 10012, 10013, 100000, 900,   1003,  1004,  1,     850,   1103,  1100,  1101,  1102,
        1005,  1006,  1007,  1008,   1009,  1200,  3,     6,     1002,  9500,  9510,  9520,  9530,
        9540,  9550,  9570,  9580,   9590,  9600,  9610,  9620,  9630,  10100, 10110, 10120, 10130,
        10140, 10150, 10160, 10165,  10170, 10180, 10190, 10200, 10205, 10210, 10220, 10225, 10230,
        10240, 10250, 10260, 10270,  1201,  96,    1202,  98,    100001};
    constexpr int captions = 71000, last = 100002;
    // A number outside the table gives an empty caption and 100002, which is larger than every
    // order in it. Group 3, for example, gets text 71003 and order 401; groups 12 and 13 share
    // order 600.
    if (group < 0 || std::size_t(group) >= std::size(orders)) return {QString(), last};
    return {platform::text(captions + group), orders[group]};
}

QString CLitPropertyManager::GetLinkedPropertyText(const CLitModifiable* object,
                                                   const QString& name,
                                                   const CLitUnitManager* units) {
    if (!object || name.isEmpty()) return {};
    // A name with a space that isn't a meta property name is no property id here; the text then
    // comes from Actor.Name.
    const bool isLevel = name.contains(u' ') && !CLitModifiable::IsMetaPropertyName(name);
    const LitRef<CLitProperty> property = FindShownProperty(
        *object, CLitPropIDServer::Instance().GetID(isLevel ? u"Actor.Name" : QStringView(name)));
    return GetPropertyDisplayText(property.get(), units);
}
