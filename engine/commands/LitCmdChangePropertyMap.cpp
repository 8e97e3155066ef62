/*
 * Changes properties of many objects as one command that can be undone and redone. The target map
 * is filled first, then Capture notes the former values, the properties that objects change along
 * with them, and the ids in their neutral sets; Apply then sets the target. Swap exchanges target
 * and former values without applying anything, so an undo or a redo is a Swap followed by Apply.
 * An undo also removes the neutral entries that the change had added. The derived command fills
 * the same map from one set of values for the shown objects.
 */
#include "engine/commands/LitCmdChangePropertyMap.h"

#include "engine/scene/LitActor.h"
#include "engine/scene/LitHandleT.h"
#include "engine/selection/LitSelection.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/LitPropEnum.h"
#include "Fennix/LitPropertySet.h"
#include "Fennix/LitPropIDServer.h"
#include "Fennix/LitPropString.h"
#include "platform/Xml.h"

namespace {

// A copy of what an object has at rest, to be applied; with a filter only the ids that it has.
LitRef<CLitPropertySet> CopyNeutral(const CLitModifiable& object, const CLitPropertySet* filter) {
    // An object without a neutral set yields null and gets no entry in SetNeutral; a filter that
    // matches nothing yields an empty set, which does get one.
    const CLitPropertySet* const neutral = object.GetNeutralSet();
    if (!neutral) return {};
    const auto copy = LitMake<CLitPropertySet>();
    std::vector<CLitProperty*> properties;
    neutral->GetProperties(properties);
    for (const CLitProperty* property : properties) {
        if (filter && !filter->HasProperty(property->GetNameID())) continue;
        const LitRef<CLitProperty> value = LitClone(*property);
        // Capture carries this mark over to the former values, and followers are looked up for
        // marked ones only. It is set on a clone, so the object's own set isn't touched.
        value->SetChanged(true);
        copy->AddProperty(value);
    }
    return copy;
}

void SetNeutral(CLitPropertyMap& map, const CLitSelection::ObjectSet& objects,
                const CLitPropertySet* filter) {
    map.RemoveAll();
    for (const LitRef<CLitModifiable>& object : objects)
        if (const LitRef<CLitPropertySet> values = CopyNeutral(*object, filter))
            map.AddObjectSet(object.get(), values);
}

/// Properties that an object changes by itself when a certain one is set.
struct Followers {
    std::int32_t m_nId;
    std::vector<std::int32_t> m_ids; // ascending
};

// The ids are looked up once, on the first call.
const std::vector<Followers>& GetFollowers() {
    static const std::vector<Followers> s_followers = [] {
        const auto id = [](const QString& name) {
            return CLitPropIDServer::Instance().GetID(name);
        };
        // CaptureFollowers looks one level deep, so chains are spelled out: Texture.Activation
        // lists Texture.Frame.Gen itself, although Texture.Map.Path leads there too.
        std::vector<Followers> list{
            {id("Actor.Name"), {id("Actor.ToolTip"), id("Actor.LinkedToolTipPropertyName")}},
            {id("Actor.ToolTip"), {id("Actor.Name"), id("Actor.LinkedToolTipPropertyName")}},
            {id("Actor.LinkedToolTipProperty"),
             {id("Actor.ToolTip"), id("Actor.LinkedToolTipPropertyName")}},
            {id("Texture.Activation"), {id("Texture.Map.Path"), id("Texture.Frame.Gen")}},
            {id("Texture.Map.Path"), {id("Texture.Frame.Gen")}},
            {id("Texture.Projection.Mode"), {id("Texture.Frame.Gen")}},
            {id("Texture.UV.Scale"), {id("Texture.UV.Ratio")}},
            {id("Actor.Env.Effect"), {id("Texture.Map.Path"), id("Actor.Env.Map.Path")}},
            {id("KinematicLink.Type"),
             {id("KinematicLink.Axis"), id("KinematicLink.BoundariesActivation")}}};
        // Extends the last entry, so KinematicLink.Type must stay at the end of the list. Six
        // freedoms with two limits add 12 ids to its two, from DOF0MinValue to DOF5MaxValue.
        for (int freedom = 0; freedom < 6; ++freedom)
            for (const char* limit : {"KinematicLink.DOF%1MinValue", "KinematicLink.DOF%1MaxValue"})
                list.back().m_ids.push_back(id(QString(limit).arg(freedom)));
        // The ids were listed by name, which says nothing of their numeric order.
        for (Followers& followers : list)
            std::ranges::sort(followers.m_ids);
        return list;
    }();
    return s_followers;
}

// A group without a joint has no limits to lose, and setting them would give it one.
bool HasFollowers(const CLitProperty& value) {
    // The value passed in is the former one. A link type that was 0 has no followers to put back;
    // any other type, and any other property, has.
    const auto* const choice = dynamic_cast<const CLitPropEnum*>(&value);
    return !choice || choice->GetValue() != 0 || value.GetName() != u"KinematicLink.Type";
}

// The property tells what a tool tip shows, which may be the name; what it sets is the text that
// the actor keeps behind that.
void TakeOwnToolTips(CLitPropertyMap& map) {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.ToolTip");
    for (const auto& [object, set] : map.GetObjectSets()) {
        // Entries without a set, without a tool tip or with an unchanged one are left alone, as
        // are objects that aren't actors.
        auto* const text = set ? dynamic_cast<CLitPropString*>(set->FindProperty(s_nId)) : nullptr;
        if (!text || !text->IsChanged()) continue;
        if (const auto* const actor = dynamic_cast<const CLitActor*>(object.get()))
            text->SetValue(actor->GetToolTipText());
    }
}

// Visits ids in the order in which the set lists them; AppendAddedNeutral needs that to be
// ascending.
template <class Function>
void VisitNeutral(const CLitModifiable& object, const Function& function) {
    const CLitPropertySet* const neutral = object.GetNeutralSet();
    if (!neutral) return;
    std::vector<CLitProperty*> properties;
    neutral->GetProperties(properties);
    for (const CLitProperty* property : properties)
        function(property->GetNameID());
}

} // namespace

CLitCmdChangePropertyMap::CLitCmdChangePropertyMap(CLitPropertyManager* manager) {
    SetPropertyManager(manager);
}

// Counts the capacity of the lists, which is what they occupy, rather than their length.
std::size_t CLitCmdChangePropertyMap::GetMemoryUsage() const {
    return m_target->GetMemoryUsage() + m_before->GetMemoryUsage() + m_followers->GetMemoryUsage() +
           m_neutralIds.capacity() * sizeof(m_neutralIds[0]) +
           m_addedNeutral.capacity() * sizeof(m_addedNeutral[0]);
}

void CLitCmdChangePropertyMap::SetFromSelection(const CLitSelection& selection) {
    SetNeutral(*m_target, selection.GetObjects(), nullptr);
}

void CLitCmdChangePropertyMap::SetFromSelectionFiltered(const CLitSelection& selection,
                                                        const CLitPropertySet& filter) {
    // The filter chooses ids; the values still come from the objects.
    SetNeutral(*m_target, selection.GetObjects(), &filter);
}

void CLitCmdChangePropertyMap::SetFromObjects(const std::set<LitRef<CLitModifiable>>& objects) {
    SetNeutral(*m_target, objects, nullptr);
}

// False means that there is no manager and nothing was changed. After a Swap the target holds the
// former values, so applying it is an undo.
bool CLitCmdChangePropertyMap::Apply() {
    CLitPropertyManager* const manager = GetPropertyManager();
    if (!manager) return false;
    if (m_bSwapped) {
        UndoChange(*manager);
        return true;
    }
    // The comparison has to follow the change, as it finds the ids that the neutral sets have
    // gained since Capture. The exchange empties the list, so a redo skips this step and keeps the
    // places found the first time.
    manager->ApplyPropertyMap(*m_target);
    // Redoing adds the same.
    if (!m_neutralIds.empty())
        AppendAddedNeutral(*m_target, std::exchange(m_neutralIds, {}), m_addedNeutral);
    return true;
}

void CLitCmdChangePropertyMap::UndoChange(CLitPropertyManager& manager) {
    // Listed before anything is applied, because putting former values back can itself add neutral
    // entries, which are to go as well.
    const std::vector<std::int32_t> ids = ListNeutral(*m_target);
    manager.ApplyPropertyMap(*m_target);
    // Followers come second: setting the target makes objects change them again, which would
    // overwrite values restored earlier.
    if (!m_followers->IsEmpty()) manager.ApplyPropertyMap(*m_followers);
    // A copy, so that places found during this undo don't pile up in the member over repeated
    // undos.
    Places added = m_addedNeutral;
    AppendAddedNeutral(*m_target, ids, added);
    for (const auto& [object, id] : added) {
        // What has been animated since returns to it.
        CLitPropertySet* const neutral = object->GetTrack(id) ? nullptr : object->GetNeutralSet();
        // A set that becomes empty is dropped altogether, so that the object counts as having no
        // neutral set. One that was empty already stays, since nothing was removed from it.
        if (neutral && neutral->RemoveProperty(id) && neutral->GetCount() == 0)
            object->SetNeutralSet(nullptr);
    }
}

// Flattens the sets into one list with a 0 after each object: ids 3 and 8 on the first object and
// none on the second give 3, 8, 0, 0. This takes for granted that no property has the id 0.
std::vector<std::int32_t> CLitCmdChangePropertyMap::ListNeutral(const CLitPropertyMap& objects) {
    std::vector<std::int32_t> ids;
    for (const auto& [object, set] : objects.GetObjectSets()) {
        VisitNeutral(*object, [&ids](std::int32_t id) { ids.push_back(id); });
        ids.push_back(0);
    }
    return ids;
}

void CLitCmdChangePropertyMap::AppendAddedNeutral(const CLitPropertyMap& objects,
                                                  const std::vector<std::int32_t>& former,
                                                  Places& added) {
    // The caller has filled the map after it was captured.
    if (std::size_t(std::ranges::count(former, 0)) != objects.GetObjectSets().size()) return;
    // Walks both lists in step, which needs the same objects in the same order as when `former`
    // was listed. With 3, 8, 0 before and 3, 5, 8 now, 3 matches, 5 stops at the 8 and is added,
    // and 8 matches.
    auto known = former.begin();
    for (const auto& [object, set] : objects.GetObjectSets()) {
        VisitNeutral(*object, [&, &object = object](std::int32_t id) {
            // Stops at the 0, so the search can't run into the ids of the next object.
            while (*known != 0 && *known < id)
                ++known;
            if (*known != id) added.emplace_back(object.get(), id);
        });
        // Skips what is left of this object and its 0. This also runs for an object that has no
        // neutral set now, or the next one would be compared with the wrong ids.
        while (*known++ != 0) {
        }
    }
}

// The followers stay where they are, as they are applied in an undo alone.
bool CLitCmdChangePropertyMap::Swap() {
    m_target->Swap(*m_before);
    m_bSwapped = !m_bSwapped;
    return true;
}

// To be called once the target is filled and before Apply, while the objects still have their
// former values.
void CLitCmdChangePropertyMap::Capture() {
    // The copy supplies the objects and ids; the values in it are then replaced by the present
    // ones.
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
    // Comes after the marks have been set, because followers are sought only for values marked as
    // changed.
    CaptureFollowers();
    // Both maps need this: a tool tip may be changed itself or follow from a new name.
    TakeOwnToolTips(*m_before);
    TakeOwnToolTips(*m_followers);
    // The state to which Apply compares; places from an earlier run are forgotten, so that an undo
    // doesn't remove them.
    m_neutralIds = ListNeutral(*m_target);
    m_addedNeutral.clear();
}

void CLitCmdChangePropertyMap::CaptureFollowers() {
    m_followers->RemoveAll();
    for (const auto& [object, set] : m_before->GetObjectSets()) {
        if (!set) continue;
        // Goes by the former values, which HasFollowers needs to tell whether there was a joint.
        for (const Followers& followers : GetFollowers()) {
            const CLitProperty* const value = set->FindProperty(followers.m_nId);
            if (!value || !value->IsChanged() || !HasFollowers(*value)) continue;
            // If name and tool tip are both changed, the tool tip is already among the former
            // values and isn't noted as a follower of the name.
            LitVisitModifiers(*object, followers.m_ids, true, [&](const CLitIModifier& modifier) {
                CLitProperty* const follower = modifier.GetProperty();
                // One that is changed too is in its own place.
                if (!follower || set->HasProperty(follower->GetNameID())) return;
                follower->SetChanged(true);
                m_followers->SetProperty(object.get(), follower);
            });
        }
    }
}

// Only the target is written. Former values depend on the objects at the time, so a command that
// was read needs a Capture before it can be undone.
void CLitCmdChangePropertyMap::SaveXml(const platform::XmlElement& parent) const {
    m_target->WriteXml(parent.appendElement("CLitCmdChangePropertyMap"), true);
}

void CLitCmdChangePropertyMap::LoadXml(const platform::XmlElement& element,
                                       CLitObjGlobalServer* server) {
    m_target->ReadXml(element, server, LIT_MATCH_PLAIN_NAME);
}

// Takes the values whose ids the manager shows, and gives each shown object its own clone: two
// objects and three matching ids make six. Without a manager the map is left empty.
void CLitCmdChangePropertySet::SetFromPropertySet(const CLitPropertySet& values) {
    GetMap().RemoveAll();
    CLitPropertyManager* const manager = GetPropertyManager();
    if (!manager) return;
    for (const LitRef<CLitModifiable>& object : manager->GetShownObjects())
        for (const std::int32_t id : manager->GetShownIds())
            if (const CLitProperty* value = values.FindProperty(id))
                GetMap().SetProperty(object.get(), LitClone(*value));
}

// Wraps the element of the base class in one of its own, which LoadXml has to step through by
// taking the first child.
void CLitCmdChangePropertySet::SaveXml(const platform::XmlElement& parent) const {
    CLitCmdChangePropertyMap::SaveXml(parent.appendElement("CLitCmdChangePropertySet"));
}

void CLitCmdChangePropertySet::LoadXml(const platform::XmlElement& element,
                                       CLitObjGlobalServer* server) {
    CLitCmdChangePropertyMap::LoadXml(element.firstChild(), server);
}
