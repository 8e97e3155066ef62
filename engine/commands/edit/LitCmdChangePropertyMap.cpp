/*
 * Sets property values on any number of objects through the property manager, and can put the
 * former ones back. The values wait in a target map. Capture fills a second map with what the same
 * objects have at that moment and creates the record; Swap exchanges the two maps, and Apply sends
 * whichever is the target then. So Capture has to come before the first Apply that is to be
 * undone. The derived command fills the target from one property set, with a separate copy of each
 * value for each object that shows it.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"

#include "engine/commands/edit/LitHandDownLook.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/commands/keys/LitCmdChangeNeutralProperties.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/group/LitRealLength.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/LitSelection.h"
#include "engine/views/camera/LitCameraActor.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropLogFont.h"
#include "platform/AskOnce.h"
#include "platform/Xml.h"

#include <algorithm>
#include <utility>

namespace {

// A copy of what an object has at rest, to be applied; with a filter only these ids.
LitRef<CLitPropertySet> CopyNeutral(const CLitModifiable& object,
                                    const std::set<std::int32_t>* filter) {
    const CLitPropertySet* const neutral = object.GetNeutralSet();
    if (!neutral) return {};
    const auto copy = LitMake<CLitPropertySet>();
    std::vector<CLitProperty*> properties;
    neutral->GetProperties(properties);
    for (const CLitProperty* property : properties) {
        if (filter && !filter->contains(property->GetNameID())) continue;
        // A copy, because marking the object's own neutral value would alter it. The mark matters
        // later: CollectChanged lists marked values only, and Capture carries it over to the
        // former ones.
        const LitRef<CLitProperty> value = LitClone(*property);
        value->SetChanged(true);
        copy->AddProperty(value);
    }
    return copy;
}

// Replaces what the map held. An object without a neutral set is left out, while one whose values
// the filter all rejects is still handed over with an empty set.
void SetNeutral(CLitPropertyMap& map, const CLitSelection::ObjectSet& objects,
                const std::set<std::int32_t>* filter) {
    map.RemoveAll();
    for (const LitRef<CLitModifiable>& object : objects)
        if (const LitRef<CLitPropertySet> values = CopyNeutral(*object, filter))
            map.AddObjectSet(object.get(), values);
}

// Does nothing unless both the value and what the object has under the same id are fonts. The
// value is altered in place, so it must be a copy that belongs to this object alone.
void TakeRestOfFont(const CLitModifiable& object, CLitProperty& value) {
    auto* const font = dynamic_cast<CLitPropLogFont*>(&value);
    const LitRef<CLitProperty> present = font ? object.GetPropertyById(value.GetNameID()) : nullptr;
    if (const auto* const former = dynamic_cast<const CLitPropLogFont*>(present.get()))
        font->TakeRestFrom(former->GetValue());
}

} // namespace

CLitCmdChangePropertyMap::CLitCmdChangePropertyMap(CLitPropertyManager* manager) {
    SetPropertyManager(manager);
}

CLitCmdChangePropertyMap::~CLitCmdChangePropertyMap() = default;

std::size_t CLitCmdChangePropertyMap::GetMemoryUsage() const {
    return m_target->GetMemoryUsage() + m_before->GetMemoryUsage() +
           (m_record ? m_record->GetMemoryUsage() : 0);
}

void CLitCmdChangePropertyMap::SetFromSelection(const CLitSelection& selection) {
    SetNeutral(*m_target, selection.GetObjects(), nullptr);
}

void CLitCmdChangePropertyMap::SetFromSelectionFiltered(const CLitSelection& selection,
                                                        const CLitPropertySet& filter) {
    const std::set<std::int32_t> ids = LitListWithCompanions(filter);
    SetNeutral(*m_target, selection.GetObjects(), &ids);
}

void CLitCmdChangePropertyMap::SetFromObjects(const std::set<LitRef<CLitModifiable>>& objects) {
    SetNeutral(*m_target, objects, nullptr);
}

void CLitCmdChangePropertyMap::SetValues(CLitPropertyManager& manager) {
    manager.ApplyPropertyMap(*m_target);
}

bool CLitCmdChangePropertyMap::Apply() {
    CLitPropertyManager* const manager = GetPropertyManager();
    if (!manager) return false;
    const platform::AskOnce asking;
    const auto setValues = [this, manager] { SetValues(*manager); };
    // Only Record runs this, so neither an undo nor a command without a record announces anything.
    // Above MANY objects the announcements are left out and the values are set straight away.
    const auto announceAndSet = [&] {
        const auto& sets = m_target->GetObjectSets();
        if (sets.size() <= LitEditRecord::MANY)
            for (const auto& [object, set] : sets)
                object->AnnounceChange();
        setValues();
    };
    // A redo has been swapped twice, so the flag is false again and it goes through Record like
    // the first run.
    if (!m_record)
        setValues();
    else if (m_bSwapped)
        m_record->Undo(*manager, setValues);
    else
        m_record->Record(*manager, announceAndSet);
    return true;
}

// Compares three values once the command has been applied: the former, the present and the one to
// be set. Only a value that the object refused counts as no effect: with 3 before, 5 to be set and
// 3 now, the loop goes on. With 5 before, 5 to be set and 5 now, the answer is true, as it is when
// 3 has become 4.
bool CLitCmdChangePropertyMap::HasEffect() const {
    if (!m_record || m_record->HasEffect()) return true;
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : m_target->GetObjectSets()) {
        const CLitPropertySet* const before = m_before->FindObjectSet(object.get());
        values.clear();
        if (set) set->GetProperties(values);
        for (const CLitProperty* const value : values) {
            const std::int32_t id = value->GetNameID();
            const CLitProperty* const former = before ? before->FindProperty(id) : nullptr;
            const LitRef<CLitProperty> present = object->GetPropertyById(id);
            // An object that has got what it had may still have taken it: a file may be another one
            // by now.
            if (dynamic_cast<const CLitPropAction*>(value) || !former || !present ||
                !LitObjectState::HaveSameValue(*former, *present) ||
                LitObjectState::HaveSameValue(*value, *present))
                return true;
        }
    }
    return false;
}

// Adds to the ids that the caller passes and clears none. Values in the map that aren't marked as
// changed are passed over.
void CLitCmdChangePropertyMap::CollectChanged(LitValueIds& ids) const {
    if (m_record) m_record->CollectChanged(ids);
    std::vector<std::int32_t> own;
    for (const auto& [object, set] : m_target->GetObjectSets()) {
        own.clear();
        if (set) set->GetIDs(own, LIT_PROP_CHANGED);
        for (const std::int32_t id : own)
            ids.emplace(object.get(), id);
    }
}

bool CLitCmdChangePropertyMap::Swap() {
    // Nothing reaches the objects until the next Apply. The flag has to turn together with the
    // maps, since Apply tells an undo by it.
    m_target->Swap(*m_before);
    m_bSwapped = !m_bSwapped;
    return true;
}

void CLitCmdChangePropertyMap::Capture() {
    // The target serves as a pattern for which objects and ids to read; CaptureValues then
    // replaces the copied values by the present ones.
    m_before->Assign(*m_target);
    m_before->CaptureValues();
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : m_before->GetObjectSets()) {
        const CLitPropertySet* const target = m_target->FindObjectSet(object.get());
        if (!set || !target) continue;
        values.clear();
        set->GetProperties(values);
        // What isn't changed isn't put back either.
        for (CLitProperty* value : values) {
            const CLitProperty* const change = target->FindProperty(value->GetNameID());
            value->SetChanged(change && change->IsChanged());
        }
    }
    m_record = std::make_unique<LitEditRecord>();
}

bool CLitCmdChangePropertyMap::IsIndependent() const {
    if (KeepsRedo()) return true;
    std::vector<CLitProperty*> values;
    // The vector isn't cleared between objects, so that the values of all of them are looked at
    // together. A map without values and named sets is independent.
    for (const auto& [object, set] : m_target->GetObjectSets())
        if (set) set->GetProperties(values);
    return m_target->GetNamedSets().empty() &&
           std::ranges::none_of(values, [](const CLitProperty* value) {
               return dynamic_cast<const CLitPropAction*>(value);
           });
}

// Only the target is written, so a command that has been read must be captured before it can be
// undone.
void CLitCmdChangePropertyMap::SaveXml(const platform::XmlElement& parent) const {
    m_target->WriteXml(parent.appendElement("CLitCmdChangePropertyMap"), true);
}

void CLitCmdChangePropertyMap::LoadXml(const platform::XmlElement& element,
                                       CLitObjGlobalServer* server) {
    m_target->ReadXml(element, server, LIT_MATCH_PLAIN_NAME);
}

// Without a manager the map is left empty, not as it was. Values whose id the manager doesn't show
// are ignored.
void CLitCmdChangePropertySet::SetFromPropertySet(const CLitPropertySet& values) {
    GetMap().RemoveAll();
    CLitPropertyManager* const manager = GetPropertyManager();
    if (!manager) return;
    for (const std::int32_t id : manager->GetShownIds())
        if (const CLitProperty* const value = values.FindProperty(id))
            for (const LitRef<CLitModifiable>& object : manager->GetObjectsOf(id)) {
                // Each object needs its own copy, because the next two calls fit the value to that
                // object.
                const LitRef<CLitProperty> own = LitClone(*value);
                LitFromRealLength(*object, *own);
                TakeRestOfFont(*object, *own);
                GetMap().SetProperty(object.get(), own);
            }
    // These work on the map as a whole, so they have to wait until the loop has filled it.
    LitTakeAlong(GetMap());
    LitHandDownLook(GetMap());
    LitNoteGiven(GetMap());
    CLitCameraActor::LockPresentDistance(GetMap());
}

void CLitCmdChangePropertySet::SaveXml(const platform::XmlElement& parent) const {
    CLitCmdChangePropertyMap::SaveXml(parent.appendElement("CLitCmdChangePropertySet"));
}

void CLitCmdChangePropertySet::LoadXml(const platform::XmlElement& element,
                                       CLitObjGlobalServer* server) {
    // SaveXml has put the element of the base class inside the one of this class, so reading goes
    // one level down first.
    CLitCmdChangePropertyMap::LoadXml(element.firstChild(), server);
}
