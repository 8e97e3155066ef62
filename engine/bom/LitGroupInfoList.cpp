/*
 * Holds the texts of BOM lines as a list of entries, each wrapping a property set with name,
 * description, identifier and former identifier, beside a guid for the list as a whole. The
 * constructors write these properties at once, so the getters find them from the start.
 */
#include "engine/bom/LitGroupInfoList.h"

#include "engine/geometry/LitNewId.h"
#include "engine/settings/preferences/LitSetting.h"
#include "Fennix/property/LitPropertyList.h"

namespace {

using GroupListProperty = CLitPropertyList<CLitGroupInfoPropPropertySet>;
constexpr QStringView GROUP_LIST_KEY = u"GroupInfo.List";

const LitSetting<CLitPropString>& GroupNameSetting() {
    static const LitSetting<CLitPropString> setting(u"Name", LIT_NO_GROUP);
    return setting;
}

const LitSetting<CLitPropString>& FormerIdSetting() {
    static const LitSetting<CLitPropString> setting(u"FormerId", LIT_NO_GROUP);
    return setting;
}

} // namespace

LIT_DEFINE_SETTING(CLitGroupInfoPropSet, Text, Description, "Description", LIT_NO_GROUP)
LIT_DEFINE_SETTING(CLitGroupInfoPropSet, Text, Id, "Id", LIT_NO_GROUP)
LIT_DEFINE_SETTING(CLitGroupInfoList, Text, Guid, "GroupInfo.Guid", LIT_NO_GROUP)

CLitGroupInfoPropSet::CLitGroupInfoPropSet() {
    CLitGroupInfoPropSet::SetName({});
    SetDescription({});
    SetId({});
    SetFormerId({});
}

QString CLitGroupInfoPropSet::GetName() const { return GroupNameSetting().Get(*this); }

void CLitGroupInfoPropSet::SetName(const QString& name) { GroupNameSetting().Set(*this, name); }

QString CLitGroupInfoPropSet::GetFormerId() const { return FormerIdSetting().Get(*this); }

// The value goes in first, as the property looked up next must exist. With an empty identifier it
// stays readable but isn't marked for saving, which is also the state after construction.
void CLitGroupInfoPropSet::SetFormerId(const QString& id) {
    FormerIdSetting().Set(*this, id);
    // Few lines have one.
    FindProperty(FormerIdSetting().GetID())->SetSave(!id.isEmpty());
}

CLitGroupInfoPropPropertySet::CLitGroupInfoPropPropertySet(QStringView name)
    : CLitPropPropertySet(name) {
    SetSet(LitMake<CLitGroupInfoPropSet>());
}

CLitGroupInfoPropSet* CLitGroupInfoPropPropertySet::GetGroupInfo() const {
    // Null when the entry holds a set of another class.
    return dynamic_cast<CLitGroupInfoPropSet*>(GetSet());
}

CLitGroupInfoList::CLitGroupInfoList() {
    SetList({});
    // Each list built here gets a new identifier, even while it is empty.
    SetGuid(NewIdString());
}

CLitGroupInfoList::List CLitGroupInfoList::GetList() const {
    const auto* const property = Find<GroupListProperty>(GROUP_LIST_KEY);
    return property ? property->GetValue() : List();
}

void CLitGroupInfoList::SetList(const List& list) {
    // The property is replaced, not changed, so whoever still holds the old one keeps its list.
    const auto property = LitMake<GroupListProperty>(GROUP_LIST_KEY);
    property->SetFlag(LIT_PROP_ITEMS_FROM_LIST, false);
    property->SetValue(list);
    SetProperty(property);
}
