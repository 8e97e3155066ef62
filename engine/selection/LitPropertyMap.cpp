/*
 * Records property values for several objects in two ordered maps, one keyed by the object itself,
 * one by a handle that stands for an object not found yet. ReadXml fills both: an element that
 * finds its object goes to the first, one that has just an identifier waits in the second until
 * ResolveHandles moves it over, and RebindByName goes the other way. Sets are reference-counted:
 * setting, adding and merging share them, while copying a map clones them. Either map may hold a
 * null set, so code that looks into a set has to check it first.
 */
#include "engine/selection/LitPropertyMap.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/scene/group/LitPlaceFromRest.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitCommonProperties.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Xml.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

using platform::XmlElement;

namespace {

// Stands in documents for an object that can't be referred to.
bool IsNoIdent(const QString& ident) { return ident.size() == 1 && ident[0] == QChar(0xffff); }

// A handle with a target gives the target's current identifier, which may differ from the handle's
// own name; without target and name the result is "-1".
QString IdentOf(const CLitHandle& handle) {
    if (const CLitModifiable* object = handle.GetTarget()) return object->GetIdent();
    const QString name = handle.GetName();
    return name.isEmpty() ? QStringLiteral("-1") : name;
}

template <class Map, class Key>
void Set(Map& map, Key* key, const LitRef<CLitPropertySet>& set) {
    if (key) map[LitRef<Key>(key)] = set;
}

// An entry whose set is null counts as present, too: try_emplace leaves it alone and the result is
// false.
template <class Map, class Key>
bool Add(Map& map, Key* key, const LitRef<CLitPropertySet>& set) {
    return key && map.try_emplace(LitRef<Key>(key), set).second;
}

// Null stays null, so a copied map has the same entries as its source.
LitRef<CLitPropertySet> Copy(const LitRef<CLitPropertySet>& set) {
    return set ? LitClone(*set) : nullptr;
}

// What was recorded is to be applied.
void MarkChanged(const CLitPropertySet& set) {
    std::vector<CLitProperty*> properties;
    set.GetProperties(properties);
    for (CLitProperty* property : properties)
        property->SetChanged(true);
}

} // namespace

CLitPropertyMap::CLitPropertyMap() = default;

// The call is qualified because virtual dispatch doesn't reach derived classes during
// construction.
CLitPropertyMap::CLitPropertyMap(const CLitPropertyMap& other) : CLitObject() {
    CLitPropertyMap::Assign(other);
}

CLitPropertyMap::~CLitPropertyMap() = default;

void CLitPropertyMap::Dump() const {
    for (const auto& [object, set] : m_objects)
        if (set) set->Dump();
    for (const auto& [handle, set] : m_named)
        if (set) set->Dump();
}

// An estimate: with pointers of 8 bytes an entry counts 6 * 8 = 48, so three objects and one
// handle give 192 bytes before their sets are added. A set that several entries share is counted
// for each of them.
std::size_t CLitPropertyMap::GetMemoryUsage() const {
    // A tree node: colour, three links, key and value.
    std::size_t size = (m_objects.size() + m_named.size()) * 6 * sizeof(void*);
    for (const auto& [object, set] : m_objects)
        if (set) size += set->GetObjectSize() + set->GetMemoryUsage();
    for (const auto& [handle, set] : m_named)
        if (set) size += set->GetObjectSize() + set->GetMemoryUsage();
    return size;
}

CLitPropertyMap& CLitPropertyMap::Assign(const CLitPropertyMap& other) {
    // Without this check RemoveAll would empty the source before it is copied.
    if (&other == this) return *this;
    RemoveAll();
    // Both maps have the same order.
    for (const auto& [object, set] : other.m_objects)
        m_objects.emplace_hint(m_objects.end(), object, Copy(set));
    for (const auto& [handle, set] : other.m_named)
        m_named.emplace_hint(m_named.end(), handle, Copy(set));
    return *this;
}

void CLitPropertyMap::Swap(CLitPropertyMap& other) {
    m_objects.swap(other.m_objects);
    m_named.swap(other.m_named);
}

// Null may also mean that the object is recorded with a null set. The map keeps the ownership, so
// the pointer mustn't outlive the entry unless the caller takes a reference.
CLitPropertySet* CLitPropertyMap::FindObjectSet(CLitModifiable* object) const {
    const auto place = object ? m_objects.find(LitRef(object)) : m_objects.end();
    return place == m_objects.end() ? nullptr : place->second.get();
}

void CLitPropertyMap::SetObjectSet(CLitModifiable* object, const LitRef<CLitPropertySet>& set) {
    Set(m_objects, object, set);
}

void CLitPropertyMap::SetNamedObjectSet(CLitHandle* handle, const LitRef<CLitPropertySet>& set) {
    Set(m_named, handle, set);
}

bool CLitPropertyMap::AddObjectSet(CLitModifiable* object, const LitRef<CLitPropertySet>& set) {
    return Add(m_objects, object, set);
}

bool CLitPropertyMap::AddNamedObjectSet(CLitHandle* handle, const LitRef<CLitPropertySet>& set) {
    return Add(m_named, handle, set);
}

// Creates the entry and its set on demand. A set that came in through SetObjectSet or MergeFrom is
// shared, so the property shows up for its other holders as well.
void CLitPropertyMap::SetProperty(CLitModifiable* object, const LitRef<CLitProperty>& property) {
    if (!object) return;
    LitRef<CLitPropertySet>& set = m_objects[LitRef(object)];
    if (!set) set = LitMake<CLitPropertySet>();
    set->SetProperty(property);
}

// True means that the object is recorded, not that its set had the property. A set that becomes
// empty takes its entry along.
bool CLitPropertyMap::RemoveProperty(CLitModifiable* object, const CLitProperty* property) {
    const auto place = object ? m_objects.find(LitRef(object)) : m_objects.end();
    if (!property || place == m_objects.end()) return false;
    // A reference of its own, since RebindByName below takes the entry out of the map.
    const LitRef<CLitPropertySet> set = place->second;
    if (!set) return true;
    set->RemoveProperty(property->GetNameID());
    if (set->GetCount() == 0) RebindByName(object);
    return true;
}

bool CLitPropertyMap::RebindByName(CLitModifiable* object, CLitObjGlobalServer* server,
                                   const QString& name) {
    const auto place = object ? m_objects.find(LitRef(object)) : m_objects.end();
    if (place == m_objects.end()) return false;
    // The object may go with the entry.
    const auto entry = m_objects.extract(place);
    // Replaces what already waited under that handle. Without server or name the values are
    // dropped with the entry, and the result is still true.
    if (server && !name.isEmpty()) m_named[server->GetHandle(name)] = entry.mapped();
    return true;
}

// The values replace a set that the object already has; they aren't merged into it. Handles
// without a target stay for a later call.
void CLitPropertyMap::ResolveHandles() {
    for (auto next = m_named.begin(); next != m_named.end();) {
        const std::vector<CLitModifiable*> targets = LitListTargets(*next->first);
        // The first target takes over the set itself and each further one gets a clone, so that a
        // later edit of one object's values leaves the others alone: with three targets, one set
        // is moved and two are cloned.
        for (CLitModifiable* const object : targets)
            m_objects[LitRef(object)] =
                object == targets.front() || !next->second ? next->second : LitClone(*next->second);
        // The iterator advances through erase's result, because the erased one is no longer valid.
        next = targets.empty() ? std::next(next) : m_named.erase(next);
    }
}

void CLitPropertyMap::RemoveAll() {
    // Emptied first: whatever goes with an entry finds the map without it.
    const ObjectSets objects = std::exchange(m_objects, {});
    const NamedSets named = std::exchange(m_named, {});
}

// An object in both maps gets the other map's whole set, not a mix of the two. The sets are
// shared, so later edits show in both maps. Waiting values aren't taken over.
void CLitPropertyMap::MergeFrom(const CLitPropertyMap& other) {
    if (&other == this) return;
    for (const auto& [object, set] : other.m_objects)
        m_objects[object] = set;
}

void CLitPropertyMap::CaptureValues() {
    std::vector<CLitProperty*> properties;
    std::vector<std::int32_t> ids;
    for (const auto& [object, set] : m_objects) {
        if (!set) continue;
        properties.clear();
        set->GetProperties(properties);
        // The ids are noted before the visit, because SetProperty may release the very properties
        // that the raw pointers refer to.
        ids.clear();
        for (const CLitProperty* property : properties)
            ids.push_back(property->GetNameID());
        LitVisitModifiers(*object, ids, true, [&set = set](const CLitIModifier& modifier) {
            // Cloned, so that the record doesn't follow later changes of the object. Where a
            // modifier gives no property, the recorded value stays.
            if (const CLitProperty* value = modifier.GetProperty())
                set->SetProperty(LitClone(*value));
        });
    }
}

// Appends to the list without clearing it. The pointers are borrowed: they hold as long as the map
// or someone else keeps the objects.
void CLitPropertyMap::CollectObjects(std::vector<CLitModifiable*>& list) const {
    for (const auto& [object, set] : m_objects)
        list.push_back(object.get());
}

void CLitPropertyMap::CollectObjects(std::set<LitRef<CLitModifiable>>& set) const {
    for (const auto& [object, properties] : m_objects)
        set.insert(object);
}

void CLitPropertyMap::CollectCommonProperties(CLitPropertySet& target) const {
    LitCommonProperties common;
    for (const auto& [object, set] : m_objects) {
        // An object with a null set takes no part in the comparison.
        if (!set) continue;
        // The comparison gets a fresh set for each object instead of the one that the map holds.
        const auto members = LitMake<CLitPropertySet>();
        members->Merge(*set);
        common.Add(object->GetKind(), members);
    }
    common.AddTo(target);
}

void CLitPropertyMap::WriteXml(const XmlElement& parent, bool byIdentifier) const {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    // Where the objects lie in memory decides nothing: equal documents give equal files.
    struct Entry {
        QString m_name, m_ident;
        const CLitModifiable* m_pObject;
        const CLitPropertySet* m_pSet;
    };
    std::vector<Entry> entries;
    for (const auto& [object, set] : m_objects)
        if (set)
            entries.push_back({byIdentifier ? QString() : object->GetDisplayName(),
                               object->GetIdent(), object.get(), set.get()});
    // By identifier the names are all empty, so the identifier alone decides. Otherwise the name
    // comes first: "Axis" with "9" precedes "Bolt" with "7", though by identifier "7" would lead.
    std::ranges::stable_sort(
        entries, {}, [](const Entry& entry) { return std::tie(entry.m_name, entry.m_ident); });
    for (const Entry& entry : entries) {
        const XmlElement element = parent.appendElement("CLitModifiable");
        if (!byIdentifier) element.setAttribute("Name", entry.m_name);
        element.setAttribute("Ident", entry.m_ident);
        entry.m_pSet->WriteXml(element);
        // The location comes from the object, not from the set, so it is at hand even if the map
        // records none.
        LitWriteRest(element, *entry.m_pObject, entry.m_pObject->GetNeutralProperty(s_nPlace));
    }
    // Waiting values have no object to ask for a display name, so they are written by identifier
    // only.
    if (!byIdentifier) return;
    for (const auto& [handle, set] : m_named) {
        const QString ident = IdentOf(*handle);
        if (!set || IsNoIdent(ident)) continue;
        const XmlElement element = parent.appendElement("CLitModifiable");
        element.setAttribute("Ident", ident);
        set->WriteXml(element);
    }
}

/// Their type follows from the value, too: one of numbers may hold a text.
static LitRef<CLitPropertySet> ReadUserProperties(const XmlElement& element,
                                                  const CLitObjGlobalServer& server) {
    const auto set = LitMake<CLitPropertySet>();
    const auto* const handler = dynamic_cast<const CLitVornicHandler*>(&server);
    CLitKPropertyManager* const definitions =
        handler && handler->GetVornic() ? handler->GetVornic()->GetPropertyManager() : nullptr;
    // Just a server that belongs to a document has definitions; for others the set stays empty and
    // the caller fills it from the element alone.
    if (!definitions) return set;
    definitions->CollectObjectMetaProperties(element, *set);
    set->ReadXml(element);
    return set;
}

// Looks for objects by identifier first, then by display name; if both fail, the values wait under
// the identifier. Without a server nothing is read.
void CLitPropertyMap::ReadXml(const XmlElement& element, CLitObjGlobalServer* server,
                              std::uint32_t matches, CLitLoadContext* context) {
    if (!server) return;
    const CLitPropertyContext surroundings{.m_pServer = server, .m_pLoad = context};
    const auto record = [&](CLitModifiable* object, const XmlElement& child) {
        const LitRef<CLitPropertySet> set = object->ReadNeutralValues(child, surroundings);
        // An element without usable values leaves an earlier set of the object in place.
        if (!set || set->GetCount() == 0) return;
        MarkChanged(*set);
        SetObjectSet(object, set);
    };

    std::vector<CLitModifiable*> objects;
    LitNamesakes namesakes;
    for (const XmlElement& child : element) {
        const QString ident = child.attribute("Ident"), name = child.attribute("Name");
        objects.clear();
        if (!ident.isEmpty()) server->CollectNamed(ident, matches, context, objects);
        // The namesakes live through the whole loop, so elements with the same identifier are seen
        // in relation to each other. Several matches skip this step, and each gets the values.
        if (objects.size() == 1) objects[0] = namesakes.GetNext(objects[0]);
        if (objects.empty() && !name.isEmpty())
            if (CLitModifiable* const object = server->FindByDisplayName(name))
                objects.push_back(object);
        for (CLitModifiable* const object : objects)
            record(object, child);
        // Without an identifier there is nothing to wait under, so such an element is dropped.
        if (!objects.empty() || ident.isEmpty()) continue;

        const LitRef<CLitPropertySet> set = ReadUserProperties(child, *server);
        // No object is there to tell the types, so the values are made from the element itself,
        // after the user properties whose definitions are known.
        set->CreateFromXml(child, *server);
        if (set->GetCount() == 0) continue;
        MarkChanged(*set);
        m_named[server->GetNamedHandle(ident, context)] = set;
    }
}

// ReadXml walks the children of the element it is given, so reading this text back takes the
// "CLitPropertyMap" element.
QString CLitPropertyMap::ToXmlText(bool byIdentifier) const {
    platform::XmlDocument document;
    WriteXml(document.root().appendElement("CLitPropertyMap"), byIdentifier);
    return document.toText();
}
