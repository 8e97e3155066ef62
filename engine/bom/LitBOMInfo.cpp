/*
 * Keeps the name, description and former id of each line in the bill of materials, and converts
 * between that map and the property that stores it. The map, the cached list and the stamp
 * describe one state, so whoever changes the map has to deal with all three. Texts that come with
 * an inserted product are held apart, by part, and the document's own texts win over them. They
 * join the stored values only while saving. The factory either loads a document's values or hands
 * over those of an insertion.
 */
#include "engine/bom/LitBOMInfo.h"

#include "engine/bom/LitGroupInfoList.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/edit/LitTreeReferences.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/geometry/LitNewId.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"

#include <algorithm>
#include <set>

namespace {

/// "GroupInfoPropSet". Copies share their list, so reading fills a new one.
class GroupInfoProperty final : public CLitPropPropertySet, public LitINamesObjects {
public:
    GroupInfoProperty() : CLitPropPropertySet(u"GroupInfoPropSet") {
        SetFlag(LIT_PROP_OWN_ELEMENT, true);
        SetMarks(LIT_PROP_DISABLED);
        SetAnimatable(false);
        SetMergeable(false);
        SetVisible(false);
        SetOrder(0);
    }

    GroupInfoProperty* Clone() const override { return new GroupInfoProperty(*this); }

    using CLitPropPropertySet::IsEqual;
    // A shared list settles it at once. Otherwise the contents are compared as maps by id, so
    // neither the order of the entries nor their identity matters.
    bool IsEqual(const CLitProperty* other) const override {
        const auto* const same = dynamic_cast<const GroupInfoProperty*>(other);
        return same && (GetSet() == same->GetSet() ||
                        CLitBOMInfo::ReadGroups(*this) == CLitBOMInfo::ReadGroups(*same));
    }

    bool ReadXml(const platform::XmlElement& parent, const CLitPropertyContext& context) override {
        // Returns before the list is replaced, so a missing element leaves the present values
        // alone.
        if (!parent.child(GetXmlName())) return false;
        SetSet(LitMake<CLitGroupInfoList>());
        return CLitPropPropertySet::ReadXml(parent, context);
    }

    // Makes a copy whose memory ids name the parts that the search returns, or null when nothing
    // changes and no copy is needed.
    LitRef<CLitProperty> MakeMoved(const LitFindTarget& find) const override {
        const auto* const list = dynamic_cast<const CLitGroupInfoList*>(GetSet());
        if (!list) return {};
        // Only a memory id is translated: the part is searched without the leading character and
        // named anew by GetMemoryId. An id whose part isn't found stays as it is.
        const auto name = [&find](const QString& id) {
            const auto* const part = dynamic_cast<const CLitKAssyGroup*>(
                CLitBOMInfo::IsMemoryId(id) ? find(id.sliced(1)) : nullptr);
            return part ? CLitBOMInfo::GetMemoryId(*part) : id;
        };
        CLitGroupInfoList::List entries;
        bool isMoved = false;
        for (const LitRef<CLitGroupInfoPropPropertySet>& entry : list->GetList()) {
            const CLitGroupInfoPropSet* const texts = entry->GetGroupInfo();
            const QString id = texts ? name(texts->GetId()) : QString();
            const QString formerId = texts ? name(texts->GetFormerId()) : QString();
            // An entry without texts, or with both ids unchanged, is shared with the new list
            // instead of being copied.
            if (!texts || (id == texts->GetId() && formerId == texts->GetFormerId())) {
                entries.AddUnique(entry);
                continue;
            }
            isMoved = true;
            // Texts and entry are both cloned, because the original property and its copies still
            // refer to them.
            const LitRef<CLitGroupInfoPropSet> moved = LitClone(*texts);
            moved->SetId(id);
            moved->SetFormerId(formerId);
            const LitRef<CLitGroupInfoPropPropertySet> line = LitClone(*entry);
            line->SetSet(moved);
            entries.AddUnique(line);
        }
        if (!isMoved) return {};
        const auto values = LitMake<CLitGroupInfoList>();
        values->SetList(entries);
        const LitRef<GroupInfoProperty> property = LitClone(*this);
        property->SetSet(values);
        return property;
    }
};

/// Every document has its group information from the start: the element only holds its values.
class CLitBOMInfoFactory : public CLitKObjFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool,
                CLitLoadContext& context) override {
        if (context.m_bAsDocument) return LoadScenario(element, context);
        // An inserted product doesn't replace the texts of the document's lines.
        const CLitKBOMManager* const manager = m_pVornic->GetBOMManager();
        // Without a manager there is nowhere to put the texts, and the null pointer returned below
        // means failure.
        if (manager) TakeIn(element, created, context, manager->GetBOMInfo());
        return manager;
    }
    bool HasSecondPass() const override { return false; }
    bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context) override {
        const CLitKBOMManager* const manager = m_pVornic->GetBOMManager();
        if (manager) LoadValues(element, manager->GetBOMInfo(), context);
        return manager;
    }

private:
    void TakeIn(const platform::XmlElement& element, const LitCreatedObjects& created,
                CLitLoadContext& context, CLitBOMInfo& info) {
        // Read into a temporary value, so that the document's own group information isn't touched.
        GroupInfoProperty value;
        if (!value.ReadXml(XmlSelectNode(element, "Neutral"),
                           {m_pVornic->GetObjGlobalServer(), &info, &context}))
            return;
        const CLitBOMInfo::Groups groups = CLitBOMInfo::ReadGroups(value);
        // Insertion goes under the given parent or, without one, under the root.
        const CLitAssyGroup* const target = context.m_pParentGroup
                                                ? context.m_pParentGroup
                                                : m_pVornic->GetSceneManager()->GetAssyRoot();
        // Also the parts of documents inside that one.
        std::vector<CLitAssyNode*> nodes;
        // Starts only from created groups right under the target; CollectNodes supplies those
        // deeper down.
        for (const LitRef<CLitObject>& object : created)
            if (auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
                node && node->GetParent() == target && node->AsGroup())
                node->AsGroup()->CollectNodes(nodes);
        for (CLitAssyNode* const node : nodes)
            if (node->AsKGroup()) info.TakeIn(*node->AsKGroup(), groups);
    }
};

const LitFactoryRegistrar<CLitBOMInfoFactory> s_bomInfoFactory{"CLitBOMInfo"};

} // namespace

CLitBOMInfo::CLitBOMInfo() : m_stamp(NewIdString()) {}

std::size_t CLitBOMInfo::GetMemoryUsage() const {
    return CLitModifiable::GetMemoryUsage() + m_groups.size() * sizeof(Groups::value_type) +
           (std::size_t(m_stamp.size()) + 1) * sizeof(QChar);
}

// An unknown id yields an empty group, the same value that MakeChangedValue takes as an order to
// erase.
CLitBOMInfo::Group CLitBOMInfo::GetGroup(const QString& id) const {
    const auto found = m_groups.find(id);
    return found == m_groups.end() ? Group() : found->second;
}

// Brought texts count only while the document has none for the id. Once a line has an entry here,
// that entry is shown.
CLitBOMInfo::Group CLitBOMInfo::GetGroupOfLine(const CLitKAssyGroup& firstPart) const {
    const Group* const brought =
        m_groups.contains(firstPart.GetBomId()) ? nullptr : FindBrought(firstPart);
    return brought ? *brought : GetGroup(firstPart.GetBomId());
}

// The leading space sets these ids apart from those of the lines: the ident "42" gives " 42".
QString CLitBOMInfo::GetMemoryId(const CLitKAssyGroup& part) { return u' ' + part.GetIdent(); }

CLitBOMInfo::Group CLitBOMInfo::GetRemembered(const CLitKAssyGroup& part) const {
    return GetGroup(GetMemoryId(part));
}

// The map is sorted, so ids with a leading space stand together from this bound on. Looking at the
// first one is enough.
bool CLitBOMInfo::HasMemories() const {
    const auto first = m_groups.lower_bound(QStringLiteral(" "));
    return first != m_groups.end() && IsMemoryId(first->first);
}

// The address alone isn't proof: the part may be gone and another may have its place in memory, so
// the handle must still lead to it. The id is compared too, because a part that has moved to
// another line no longer brings these texts.
const CLitBOMInfo::Group* CLitBOMInfo::FindBrought(const CLitKAssyGroup& part) const {
    const auto found = m_brought.find(&part);
    return found != m_brought.end() && found->second.m_part->GetTarget() == &part &&
                   found->second.m_id == part.GetBomId()
               ? &found->second.m_group
               : nullptr;
}

// Remembers texts only for a part whose line has some in the inserted product; taking in the same
// part again replaces them.
void CLitBOMInfo::TakeIn(CLitKAssyGroup& part, const Groups& groups) {
    const auto found = groups.find(part.GetBomId());
    if (found != groups.end())
        m_brought[&part] = {LitMake<CLitHandle>(&part), found->first, found->second};
}

void CLitBOMInfo::SetGroupName(const QString& id, const QString& name) {
    // A new stamp and an empty cache belong to the change. With the old list kept,
    // MakePresentValue would go on returning the former name.
    m_stamp = NewIdString();
    m_list = nullptr;
    m_groups[id].m_name = name;
}

// Leaves this object unchanged; an empty group among the changes removes its line.
LitRef<CLitProperty> CLitBOMInfo::MakeChangedValue(const Groups& changes) const {
    Groups groups = m_groups;
    for (const auto& [id, group] : changes)
        if (group == Group())
            groups.erase(id);
        else
            groups[id] = group;
    return MakeValue(groups);
}

// Replays the step from the former value to the new one on the kept value. With former A=1, B=2,
// new A=1, C=3 and kept A=5, B=2, the result is A=5, C=3: B is erased, C is added, and A wasn't
// changed by the step.
LitRef<CLitProperty> CLitBOMInfo::MakeChanged(const CLitProperty& kept, const CLitProperty& former,
                                              const CLitProperty& value) const {
    if (kept.IsEqual(&former)) return LitClone(value);
    Groups groups = ReadGroups(kept);
    const Groups before = ReadGroups(former), after = ReadGroups(value);
    for (const auto& [id, group] : before)
        if (!after.contains(id)) groups.erase(id);
    for (const auto& [id, group] : after)
        if (const auto own = before.find(id); own == before.end() || own->second != group)
            groups[id] = group;
    return MakeValue(groups);
}

LitRef<CLitProperty> CLitBOMInfo::MakeCompleted(const CLitProperty& kept) const {
    Groups groups = ReadGroups(kept);
    const std::size_t count = groups.size();
    // Inserting doesn't overwrite, so the kept texts win and only missing ids are filled in from
    // here.
    groups.insert(m_groups.begin(), m_groups.end());
    if (groups == m_groups) return MakePresentValue();
    return groups.size() == count ? LitClone(kept) : MakeValue(groups);
}

void CLitBOMInfo::SetGroupInfo(CLitPropPropertySet* property) {
    const auto* const value =
        property ? dynamic_cast<CLitGroupInfoList*>(property->GetSet()) : nullptr;
    // The stamp is the id of the list taken last, so setting that list again neither reads it nor
    // notifies anyone.
    if (!value || value->GetGuid() == m_stamp) return;
    m_stamp = value->GetGuid();
    m_list = property->GetValue();
    m_groups = ReadGroups(*property);
    // Sent last, so that observers find the stamp, the list and the groups in agreement.
    Send(&CLitIObsBOMInfo::OnBOMInfoChanged, this, this);
}

CLitBOMInfo::Groups CLitBOMInfo::ReadGroups(const CLitProperty& property) {
    Groups groups;
    const auto* const list = dynamic_cast<const CLitPropPropertySet*>(&property);
    const auto* const value = dynamic_cast<CLitGroupInfoList*>(list ? list->GetSet() : nullptr);
    // Another kind of property or a missing list gives an empty map. If an id occurs twice, the
    // first entry wins.
    for (const LitRef<CLitGroupInfoPropPropertySet>& entry :
         value ? value->GetList() : CLitGroupInfoList::List())
        if (const CLitGroupInfoPropSet* const group = entry->GetGroupInfo())
            groups.try_emplace(group->GetId(), Group{group->GetDescription(), group->GetName(),
                                                     group->GetFormerId()});
    return groups;
}

// Builds a new list in the order of the ids and reuses entries of the cached list where it can.
LitRef<CLitPropPropertySet> CLitBOMInfo::MakeValue(const Groups& groups) const {
    std::map<QString, LitRef<CLitGroupInfoPropPropertySet>> present;
    if (const auto* const list = dynamic_cast<CLitGroupInfoList*>(m_list.get()))
        for (const LitRef<CLitGroupInfoPropPropertySet>& entry : list->GetList())
            if (const CLitGroupInfoPropSet* const texts = entry->GetGroupInfo())
                present.try_emplace(texts->GetId(), entry);
    CLitGroupInfoList::List entries;
    for (const auto& [id, group] : groups) {
        // Reuse is right only while the cached entry tells the same as m_groups; hence the cache
        // must be dropped whenever the map changes.
        if (const auto known = present.find(id); known != present.end() && GetGroup(id) == group) {
            entries.AddUnique(known->second);
            continue;
        }
        const auto entry = LitMake<CLitGroupInfoPropPropertySet>();
        CLitGroupInfoPropSet& texts = *entry->GetGroupInfo();
        texts.SetId(id);
        texts.SetName(group.m_name);
        texts.SetDescription(group.m_description);
        texts.SetFormerId(group.m_formerId);
        entries.AddUnique(entry);
    }
    const auto list = LitMake<CLitGroupInfoList>();
    list->SetList(entries);
    const auto property = LitMake<GroupInfoProperty>();
    property->SetSet(list);
    return property;
}

LitRef<CLitPropPropertySet> CLitBOMInfo::MakePresentValue() const {
    // The list is made when first needed. Later calls wrap the same list in a new property, so its
    // readers share it and must not change it in place.
    if (!m_list) m_list = MakeValue(m_groups)->GetValue();
    const auto property = LitMake<GroupInfoProperty>();
    property->SetSet(m_list);
    return property;
}

LitRef<CLitIModifier> CLitBOMInfo::MakeGroupInfoModifier() {
    return LitBind<&CLitBOMInfo::SetGroupInfo>(this, MakePresentValue());
}

void CLitBOMInfo::GetModifiers(CLitModifierList& list, bool) {
    list.push_back(MakeGroupInfoModifier());
}

LitRef<CLitPropertySet> CLitBOMInfo::MakeStoredSet(const CLitSaveContext* context) const {
    // Looks for one brought part that still exists. If there is none, the neutral set is stored as
    // it stands.
    const auto any = std::ranges::find_if(
        m_brought, [](const auto& entry) { return entry.second.m_part->GetTarget(); });
    if (any == m_brought.end()) return LitRef(GetNeutralSet());

    // Without a context, or when embedding, the texts of parts in linked documents go along;
    // otherwise they are left out.
    const bool isComplete = !context || context->m_bEmbed;
    const LitRef<CLitPropertySet> values =
        GetNeutralSet() ? LitClone(*GetNeutralSet()) : LitMake<CLitPropertySet>();
    const auto* const own = values->Find<CLitPropPropertySet>(u"GroupInfoPropSet");
    Groups groups = own ? ReadGroups(*own) : Groups();
    std::vector<CLitKAssyGroup*> parts;
    // The key is a bare pointer, but the search above has shown that this part is still there.
    any->first->GetVornic()->GetSceneManager()->ListAssyGroups(parts);
    std::set<QString> lines;
    for (const CLitKAssyGroup* const part : parts) {
        // The first part of a line speaks for it, and later ones are skipped. Special actors are
        // passed over before they can claim an id.
        if (part->IsSpecialActor() || !lines.insert(part->GetBomId()).second) continue;
        const Group* const brought = FindBrought(*part);
        // Doesn't replace an entry, so the document's own text for the line is kept.
        if (brought && (isComplete || !LitIsInLinkedDocument(*part)))
            groups.try_emplace(part->GetBomId(), *brought);
    }
    values->SetProperty(MakeValue(groups));
    return values;
}

void CLitBOMInfo::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = parent.appendElement(GetClassName());
    // Holds on to the real neutral set while another takes its place for the writing. It must be
    // put back afterwards, or the brought texts would become the document's own.
    const LitRef<CLitPropertySet> own(GetNeutralSet());
    SetNeutralSet(MakeStoredSet(context));
    SaveNeutral(element, context);
    SetNeutralSet(own);
    SaveTracks(element, context);
}
