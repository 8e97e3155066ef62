/*
 * Copies, stores and applies the properties of an object, reaching its values through modifiers
 * that GetModifiers makes on request. CopyPropertiesFrom takes neutral values first, then current
 * values, then tracks, and finds the matching modifiers with ModifierFinder. Neutral values sit in
 * m_neutralSet; a host value goes before one as long as that neutral property stays in place.
 * Rarer state such as style, tracks, meta and label properties is in m_extras, which is made on
 * the first write, so readers have to expect null.
 */
#include "engine/scene/tree/LitModifiable.h"

#include "engine/animation/LitInterpolator.h"
#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/scene/tree/LitModifiableExtras.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <utility>

namespace {

// A null text takes nothing, an empty one still its terminator of 2 bytes; "ab" takes 6.
std::size_t TextSize(const QString& text) {
    return text.isNull() ? 0 : (std::size_t(text.size()) + 1) * sizeof(QChar);
}

const CLitPropertyIdMap s_noProperties;

} // namespace

CLitModifiable::CLitModifiable() = default;

CLitModifiable::~CLitModifiable() {
    CLitHandle::ReleaseHandlesOf(*this);
    // Others may hold the tracks.
    for (const auto& [id, track] : GetTracks())
        if (CLitIModifier* modifier = track->GetModifier()) modifier->DetachOwner();
}

CLitModifiable::Extras& CLitModifiable::NeedExtras() {
    if (!m_extras) m_extras = std::make_unique<Extras>();
    return *m_extras;
}

std::size_t CLitModifiable::GetMemoryUsage() const {
    // A tree node of a map: colour, three links, key and value.
    constexpr std::size_t entry = 6 * sizeof(void*);
    std::size_t size = TextSize(m_displayName);
    if (m_neutralSet) size += m_neutralSet->GetObjectSize() + m_neutralSet->GetMemoryUsage();
    // Counts the map nodes, not the tracks and properties they refer to. With 8-byte pointers two
    // tracks and one meta-property add 3 * 48 = 144 bytes.
    if (m_extras)
        size += sizeof(Extras) + TextSize(m_extras->m_style) +
                entry * (m_extras->m_tracks.size() + m_extras->m_metaProperties.size() +
                         m_extras->m_labelProperties.size());
    return size;
}

QString CLitModifiable::GetIdent() const { return GetName(); }

void CLitModifiable::SetDisplayName(const QString& name) {
    m_displayName = name;
    ++s_nDisplayNameStamp;
}

QString CLitModifiable::GetStyle() const { return m_extras ? m_extras->m_style : QString(); }

void CLitModifiable::SetStyle(const QString& style) {
    // Clearing a style that was never set doesn't make extras for it.
    if (m_extras || !style.isEmpty()) NeedExtras().m_style = style;
}

void CLitModifiable::CopyFrom(const CLitModifiable& source) {
    SetName(source.GetName());
    CopyPropertiesFrom(source, true, s_bCopyProperties, s_bCopyTracks, false, true);
}

// A copy that is marked is saved only where the object it was copied from isn't.
LitRef<CLitProperty> CLitModifiable::MarkCopied(LitRef<CLitProperty> copy, bool mark) {
    if (!mark) return copy;
    copy->SetMarks(copy->GetMarks() | LIT_PROP_DISABLED);
    // Asked while LIT_PROP_SAVE is still as the source had it; only copies that ShouldSave accepts
    // get the other flag.
    if (copy->ShouldSave()) copy->SetFlag(LIT_PROP_SAVE_WITH_NEUTRAL, true);
    copy->SetFlag(LIT_PROP_SAVE, false);
    return copy;
}

void CLitModifiable::CopyPropertiesFrom(const CLitModifiable& source, bool copyNeutral,
                                        bool copyProperties, bool copyTracks, bool markCopied,
                                        bool overwrite) {
    // What had a neutral value before stays as it is.
    std::set<std::int32_t> kept;
    if (!overwrite && m_neutralSet) {
        std::vector<CLitProperty*> values;
        m_neutralSet->GetProperties(values);
        for (const CLitProperty* value : values)
            kept.insert(value->GetID());
    }

    if (copyNeutral && source.m_neutralSet) {
        if (!m_neutralSet) SetNeutralSet(LitMake<CLitPropertySet>());
        std::vector<CLitProperty*> values;
        source.m_neutralSet->GetProperties(values);
        for (const CLitProperty* value : values)
            if (!kept.count(value->GetID()))
                m_neutralSet->SetProperty(MarkCopied(LitClone(*value), markCopied));
    }
    // Meta-properties come along even when current values don't. Otherwise the loop over the
    // source's modifiers below takes care of those it lists.
    if (!copyProperties) {
        for (const auto& [id, property] : source.GetMetaProperties())
            if (!kept.count(id)) AddMetaProperty(MarkCopied(LitClone(*property), markCopied));
        if (!copyTracks) return;
    }

    // The setters may pass this object on. It may just be under construction and without a
    // reference, so that a counted pointer would delete it.
    AddRef(1);
    ModifierFinder modifiers(*this);
    if (copyProperties) {
        auto* const group = dynamic_cast<CLitAssyGroup*>(this);
        const auto* const sourceGroup = dynamic_cast<const CLitAssyGroup*>(&source);
        // Only invisibility is carried over here; any other state of the source leaves this group
        // as it is.
        if (group && sourceGroup && sourceGroup->GetVisibilityState() == LIT_INVISIBLE)
            group->SetVisibilityState(LIT_INVISIBLE, false, sourceGroup->IsVisibilityAlone());

        CLitModifierList values;
        const_cast<CLitModifiable&>(source).GetModifiers(values, true);
        for (const LitRef<CLitIModifier>& listed : values) {
            CLitProperty* const value = listed ? listed->GetProperty() : nullptr;
            if (!value) continue;
            const std::int32_t id = value->GetID();
            // Read before MarkCopied, which takes LIT_PROP_SAVE away.
            const bool saved = value->ShouldSave();
            const bool meta = IsMetaPropertyName(value->GetName());
            if (kept.count(id) || !(saved || meta)) continue;
            MarkCopied(value, markCopied);
            CLitIModifier* modifier = modifiers.Find(id);
            // This object lacks the meta-property. SetMetaProperty only replaces, so the entry has
            // to be added first, and the finder is given a modifier because a list it has already
            // drawn up doesn't contain the new property.
            if (!modifier && meta) {
                modifiers.Add(LitBind<&CLitModifiable::SetMetaProperty>(this, LitRef(value)));
                AddMetaProperty(value);
                modifier = modifiers.Find(id);
            }
            if (modifier && saved) modifier->Apply(value);
        }
    }
    if (copyTracks && m_pKeyframer && source.HasTracks()) {
        std::vector<LitRef<CLitTrack>> tracks;
        for (const auto& [id, track] : source.GetTracks()) {
            CLitIModifier* const modifier = kept.count(id) ? nullptr : modifiers.Find(id);
            if (!modifier) continue;
            tracks.push_back(LitClone(*track));
            tracks.back()->SetModifier(modifier);
            // Each owner has its own way between the keys.
            tracks.back()->SetInterpolator({});
        }
        if (!tracks.empty()) m_pKeyframer->AddTracks(tracks);
    }
    // Takes back the AddRef above. A return between the two would leave the count one too high.
    ReleaseRef(1);
}

// Searches m_entries, which is sorted by id with one entry for each. On a miss, an owner that
// prefers lookup is asked for this one property and the answer is kept, null too. Any other owner
// is asked once for all its modifiers, and the search runs again.
CLitIModifier* CLitModifiable::ModifierFinder::Find(std::int32_t id) {
    const auto place = std::ranges::lower_bound(m_entries, id, {}, &Entry::m_nID);
    if (place != m_entries.end() && place->m_nID == id) return place->m_modifier.get();
    if (m_owner.PrefersModifierLookup())
        return m_entries.insert(place, {id, m_owner.FindModifier(id, true)})->m_modifier.get();
    if (m_bAllKnown) return nullptr;
    // Set before the search repeats, so that an unknown id ends in null and not in another round.
    m_bAllKnown = true;
    CLitModifierList list;
    m_owner.GetModifiers(list, true);
    // What was added before stays in front of its like.
    for (LitRef<CLitIModifier>& modifier : list)
        if (modifier) m_entries.push_back({modifier->GetPropertyID(), std::move(modifier)});
    // Stable, so that an added 7 and the listed 3, 7, 5 become 3, 5, added 7, listed 7, of which
    // unique keeps the added one.
    std::ranges::stable_sort(m_entries, {}, &Entry::m_nID);
    const auto repeated = std::ranges::unique(m_entries, {}, &Entry::m_nID);
    m_entries.erase(repeated.begin(), repeated.end());
    return Find(id);
}

void CLitModifiable::ModifierFinder::Add(const LitRef<CLitIModifier>& modifier) {
    const std::int32_t id = modifier->GetPropertyID();
    const auto place = std::ranges::lower_bound(m_entries, id, {}, &Entry::m_nID);
    // The entry may hold null from an earlier lookup that found nothing; it is filled rather than
    // doubled.
    if (place != m_entries.end() && place->m_nID == id)
        place->m_modifier = modifier;
    else
        m_entries.insert(place, {id, modifier});
}

// Leaves the finder empty, but m_bAllKnown stays: once the full list was drawn up, it isn't
// fetched again, and Find answers null for whatever Add doesn't bring.
void CLitModifiable::ModifierFinder::MoveTo(CLitModifierList& list) {
    for (Entry& entry : m_entries)
        if (entry.m_modifier) list.push_back(std::move(entry.m_modifier));
    m_entries.clear();
}

// Builds the whole list for a single hit. A subclass with a cheaper way can override this and say
// so through PrefersModifierLookup.
LitRef<CLitIModifier> CLitModifiable::FindModifier(std::int32_t id, bool all) {
    CLitModifierList list;
    GetModifiers(list, all);
    for (const LitRef<CLitIModifier>& modifier : list)
        if (modifier && modifier->GetPropertyID() == id) return modifier;
    return {};
}

LitRef<CLitProperty> CLitModifiable::GetPropertyById(std::int32_t id) const {
    // Modifiers can change their owner; here only their values are taken.
    const LitRef<CLitIModifier> modifier =
        const_cast<CLitModifiable*>(this)->FindModifier(id, true);
    // The modifier goes at the end of the call; the returned reference keeps its value.
    return modifier ? modifier->GetProperty() : nullptr;
}

void CLitModifiable::AddPropertiesTo(CLitPropertySet* set) const {
    if (!set) return;
    CLitModifierList list;
    const_cast<CLitModifiable*>(this)->GetModifiers(list, true);
    for (const LitRef<CLitIModifier>& modifier : list)
        if (modifier && modifier->GetProperty()) set->AddProperty(modifier->GetProperty());
}

LitRef<CLitPropertySet> CLitModifiable::CreatePropertySet() const {
    const auto set = LitMake<CLitPropertySet>();
    AddPropertiesTo(set.get());
    return set;
}

void CLitModifiable::AppendPropertyCaptions(std::vector<QString>&) const {}

void CLitModifiable::ResolveLinkProperty(CLitProperty*) {}

void CLitModifiable::SetNeutralSet(const LitRef<CLitPropertySet>& set) {
    // The watcher hears of it first and still finds the former set.
    AnnounceChange();
    m_neutralSet = set;
}

CLitProperty* CLitModifiable::GetNeutralProperty(std::int32_t id) const {
    return m_neutralSet ? m_neutralSet->FindProperty(id) : nullptr;
}

void CLitModifiable::AddNeutralProperty(std::int32_t id) {
    if (!m_neutralSet) SetNeutralSet(LitMake<CLitPropertySet>());
    // An unknown id gives null here, and then no value is stored.
    SetNeutralValue(GetPropertyById(id).get());
}

void CLitModifiable::SetNeutralValue(const CLitProperty* property) {
    PutNeutralProperty(property ? LitClone(*property) : nullptr);
}

void CLitModifiable::PutNeutralProperty(const LitRef<CLitProperty>& property) {
    AnnounceChange();
    // Also runs for a null property, so the object then has a set, if only an empty one.
    if (!m_neutralSet) SetNeutralSet(LitMake<CLitPropertySet>());
    if (property) m_neutralSet->SetProperty(property);
}

void CLitModifiable::CaptureNeutralSet() {
    // The properties were made for this set and belong to nobody else.
    SetNeutralSet(CreatePropertySet());
}

void CLitModifiable::ApplyNeutralValue(CLitIModifier* modifier) {
    if (!modifier) return;
    const std::int32_t id = modifier->GetPropertyID();
    // A host value that still counts goes before the neutral one. With neither, Apply gets null.
    CLitProperty* const host = GetHostValue(id);
    // The object may replace the value while it takes it over.
    const LitRef<CLitProperty> value(host ? host : GetNeutralProperty(id));
    modifier->Apply(value.get());
}

// The value must not be null. Next to it goes the neutral property of this moment, by which
// GetHostValue later tells whether the host value still counts; the neutral set itself isn't
// touched.
void CLitModifiable::ApplyHostValue(const LitRef<CLitProperty>& value) {
    const LitRef<CLitIModifier> modifier = FindModifier(value->GetNameID(), true);
    if (!modifier) return;
    modifier->Apply(value.get());
    const std::int32_t id = modifier->GetPropertyID();
    NeedExtras().m_hostValues[id] = {value, GetNeutralProperty(id)};
}

// Compares property objects, not their values. With no neutral property then and now, null equals
// null and the host value counts. An outdated entry stays in the map and counts again if the same
// neutral object is put back.
CLitProperty* CLitModifiable::GetHostValue(std::int32_t id) const {
    if (!m_extras) return nullptr;
    const auto place = m_extras->m_hostValues.find(id);
    if (place == m_extras->m_hostValues.end()) return nullptr;
    // An edit has replaced the neutral value.
    return place->second.m_neutral == GetNeutralProperty(id) ? place->second.m_value.get()
                                                             : nullptr;
}

void CLitModifiable::ResetToNeutral(std::int32_t id) {
    ApplyNeutralValue(FindModifier(id, true).get());
}

bool CLitModifiable::IsMetaPropertyName(QStringView name) {
    // The point belongs to the prefix: "Meta.Author" is such a name, "metadata" isn't.
    return name.startsWith(u"meta.", Qt::CaseInsensitive);
}

const CLitPropertyIdMap& CLitModifiable::GetMetaProperties() const {
    return m_extras ? m_extras->m_metaProperties : s_noProperties;
}

bool CLitModifiable::AddMetaProperty(const LitRef<CLitProperty>& property) {
    if (!property || !IsMetaPropertyName(property->GetName())) return false;
    NeedExtras().m_metaProperties[property->GetID()] = property;
    return true;
}

// A modifier may still be around after its property was removed; applying it then doesn't bring
// the property back.
void CLitModifiable::SetMetaProperty(CLitProperty* property) {
    if (!property || !m_extras) return;
    const auto place = m_extras->m_metaProperties.find(property->GetID());
    // One property may be applied to many objects.
    if (place != m_extras->m_metaProperties.end()) place->second = LitClone(*property);
}

bool CLitModifiable::RemoveMetaProperty(std::int32_t id) {
    return m_extras && m_extras->m_metaProperties.erase(id);
}

void CLitModifiable::ReleaseMetaProperties() {
    if (m_extras) m_extras->m_metaProperties.clear();
}

void CLitModifiable::AppendMetaPropertyModifiers(CLitModifierList& list) {
    // Each modifier gets a clone, so that work on its value leaves the stored one alone until it
    // is applied.
    for (const auto& [id, property] : GetMetaProperties())
        list.push_back(LitBind<&CLitModifiable::SetMetaProperty>(this, LitClone(*property)));
}

void CLitModifiable::CreateLabelPropertySet(CLitPropertyIdMap&) {}

// Builds the map on the first request and keeps it until ClearLabelProperties. An empty result
// isn't kept, so an object without labels tries again at the next request.
const CLitPropertyIdMap& CLitModifiable::GetLabelProperties() {
    // Building may ask other objects for theirs, and these this one again.
    static bool s_bBuilding = false;
    // The flag is shared by all objects. A request that comes in while one of them builds gets
    // what is there already, perhaps the empty map, and this ends circular requests.
    if (!s_bBuilding && (!m_extras || m_extras->m_labelProperties.empty())) {
        CLitPropertyIdMap labels;
        s_bBuilding = true;
        CreateLabelPropertySet(labels);
        s_bBuilding = false;
        if (!labels.empty()) NeedExtras().m_labelProperties = std::move(labels);
    }
    return m_extras ? m_extras->m_labelProperties : s_noProperties;
}

// The next request builds the map anew; a reference handed out earlier shows it empty until then.
void CLitModifiable::ClearLabelProperties() {
    if (m_extras) m_extras->m_labelProperties.clear();
}
