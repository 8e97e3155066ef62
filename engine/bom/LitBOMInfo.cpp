#include "engine/bom/LitBOMInfo.h"

#include "engine/bom/LitGroupInfoList.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/geometry/LitNewId.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/property/LitModifier.h"

namespace {

/// "GroupInfoPropSet". Copies share their list, so reading fills a new one.
class GroupInfoProperty final : public CLitPropPropertySet {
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
    bool IsEqual(const CLitProperty* other) const override {
        const auto* const same = dynamic_cast<const GroupInfoProperty*>(other);
        return same && CLitBOMInfo::ReadGroups(*this) == CLitBOMInfo::ReadGroups(*same);
    }

    bool ReadXml(const platform::XmlElement& parent, const CLitPropertyContext& context) override {
        if (!parent.child(GetXmlName())) return false;
        SetSet(LitMake<CLitGroupInfoList>());
        return CLitPropPropertySet::ReadXml(parent, context);
    }
};

/// Every document has its group information from the start: the element only holds its values.
class CLitBOMInfoFactory : public CLitKObjFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        // An inserted product doesn't replace the texts of the document's lines.
        return context.m_bAsDocument && LoadScenario(element, context);
    }
    bool HasSecondPass() const override { return false; }
    bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context) override {
        const CLitKBOMManager* const manager = m_pVornic->GetBOMManager();
        if (manager) LoadValues(element, manager->GetBOMInfo(), context);
        return manager;
    }
};

const LitFactoryRegistrar<CLitBOMInfoFactory> s_bomInfoFactory{"CLitBOMInfo"};

} // namespace

CLitBOMInfo::CLitBOMInfo() : m_stamp(NewIdString()) {}

std::size_t CLitBOMInfo::GetMemoryUsage() const {
    return CLitModifiable::GetMemoryUsage() + m_groups.size() * sizeof(Groups::value_type) +
           (std::size_t(m_stamp.size()) + 1) * sizeof(QChar);
}

CLitBOMInfo::Group CLitBOMInfo::GetGroup(const QString& id) const {
    const auto found = m_groups.find(id);
    return found == m_groups.end() ? Group() : found->second;
}

void CLitBOMInfo::SetGroupName(const QString& id, const QString& name) {
    m_stamp = NewIdString();
    m_groups[id].m_name = name;
}

LitRef<CLitProperty> CLitBOMInfo::MakeRenamedValue(const QString& id, const QString& name) const {
    Groups groups = m_groups;
    groups[id].m_name = name;
    return MakeValue(groups);
}

LitRef<CLitProperty> CLitBOMInfo::MakeExchangedValue(const QString& first,
                                                     const QString& second) const {
    Groups groups = m_groups;
    std::swap(groups[first], groups[second]);
    return MakeValue(groups);
}

void CLitBOMInfo::SetGroupInfo(CLitPropPropertySet* property) {
    const auto* const value =
        property ? dynamic_cast<CLitGroupInfoList*>(property->GetSet()) : nullptr;
    if (!value || value->GetGuid() == m_stamp) return;
    m_stamp = value->GetGuid();
    m_groups = ReadGroups(*property);
    Send(&CLitIObsBOMInfo::OnBOMInfoChanged, this, this);
}

CLitBOMInfo::Groups CLitBOMInfo::ReadGroups(const CLitPropPropertySet& property) {
    Groups groups;
    const auto* const value = dynamic_cast<CLitGroupInfoList*>(property.GetSet());
    for (const LitRef<CLitGroupInfoPropPropertySet>& entry :
         value ? value->GetList() : CLitGroupInfoList::List())
        if (const CLitGroupInfoPropSet* const group = entry->GetGroupInfo())
            groups.try_emplace(group->GetId(), Group{group->GetDescription(), group->GetName()});
    return groups;
}

LitRef<CLitPropPropertySet> CLitBOMInfo::MakeValue(const Groups& groups) {
    CLitGroupInfoList::List entries;
    for (const auto& [id, group] : groups) {
        const auto entry = LitMake<CLitGroupInfoPropPropertySet>();
        CLitGroupInfoPropSet& texts = *entry->GetGroupInfo();
        texts.SetId(id);
        texts.SetName(group.m_name);
        texts.SetDescription(group.m_description);
        entries.AddUnique(entry);
    }
    const auto list = LitMake<CLitGroupInfoList>();
    list->SetList(entries);
    const auto property = LitMake<GroupInfoProperty>();
    property->SetSet(list);
    return property;
}

LitRef<CLitIModifier> CLitBOMInfo::MakeGroupInfoModifier() {
    return LitBind<&CLitBOMInfo::SetGroupInfo>(this, MakeValue(m_groups));
}

void CLitBOMInfo::GetModifiers(CLitModifierList& list, bool) {
    list.push_back(MakeGroupInfoModifier());
}

void CLitBOMInfo::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = parent.appendElement(GetClassName());
    SaveNeutral(element, context);
    SaveTracks(element, context);
}
