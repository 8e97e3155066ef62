/*
 * Keeps a table layout as one list property whose entries each wrap a property set for a column.
 * Readers fetch that list and walk it in order, comparing keys, while writers either replace the
 * whole list property or change a column in place through the shared entry. Copying a layout
 * clones the entries first, so the two can then be edited apart.
 */
#include "engine/bom/LitColumnTreeList.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitSetting.h"
#include "Fennix/property/LitPropertyList.h"

#include <QDir>

namespace {

using ColumnListProperty = CLitPropertyList<CLitColumnTreePropPropertySet>;
constexpr QStringView COLUMN_LIST_KEY = u"ColumnTreeList.ColumnList";

const LitSetting<CLitPropString>& ColumnKeySetting() {
    static const LitSetting<CLitPropString> setting(u"ColumnTree.Name", LIT_NO_GROUP);
    return setting;
}

} // namespace

LIT_DEFINE_SETTING(CLitColumnTreePropSet, Number, Width, "ColumnTree.Width", LIT_NO_GROUP)
LIT_DEFINE_SETTING(CLitColumnTreePropSet, Flag, CommonRoot, "ColumnTree.CommonRoot", LIT_NO_GROUP)
LIT_DEFINE_SETTING(CLitColumnTreePropSet, Text, Label, "ColumnTree.Label", LIT_NO_GROUP)

CLitColumnTreePropSet::CLitColumnTreePropSet(const QString& key, std::int32_t width,
                                             bool commonRoot) {
    // Qualified, as the method is virtual and this is a constructor. All four settings are
    // written, so a new column has each of them, with an empty label.
    CLitColumnTreePropSet::SetName(key);
    SetWidth(width);
    SetCommonRoot(commonRoot);
    SetLabel({});
}

QString CLitColumnTreePropSet::GetName() const { return ColumnKeySetting().Get(*this); }

void CLitColumnTreePropSet::SetName(const QString& key) { ColumnKeySetting().Set(*this, key); }

CLitColumnTreePropPropertySet::CLitColumnTreePropPropertySet(QStringView name)
    : CLitPropPropertySet(name) {
    SetSet(LitMake<CLitColumnTreePropSet>());
}

CLitColumnTreePropPropertySet::CLitColumnTreePropPropertySet(
    const LitRef<CLitColumnTreePropSet>& column)
    : CLitPropPropertySet(u"ColumnTree") {
    SetSet(column);
}

CLitColumnTreePropPropertySet* CLitColumnTreePropPropertySet::Clone() const {
    // Cloning the inner set keeps a later width change out of the original. An entry without a
    // column yields one with the defaults: empty key, width 100, common root on.
    const CLitColumnTreePropSet* const column = GetColumn();
    return column ? new CLitColumnTreePropPropertySet(LitClone(*column))
                  : new CLitColumnTreePropPropertySet;
}

CLitColumnTreePropSet* CLitColumnTreePropPropertySet::GetColumn() const {
    return dynamic_cast<CLitColumnTreePropSet*>(GetSet());
}

CLitColumnTreeList::CLitColumnTreeList(const QString& name) : m_Name(name) { SetColumnList({}); }

CLitColumnTreeList::CLitColumnTreeList(const CLitColumnTreeList& other)
    : CLitObject(), CLitPropertySet() {
    // The property set base is built afresh, so a manager's other settings stay behind.
    CLitColumnTreeList::Assign(other);
}

CLitColumnTreeList::~CLitColumnTreeList() = default;

CLitColumnTreeList& CLitColumnTreeList::Assign(const CLitColumnTreeList& other) {
    m_Name = other.m_Name;
    // The clone is complete before the list is replaced, so assigning a layout to itself works
    // too.
    SetColumnList(*LitClone(other.GetColumnList()));
    return *this;
}

QStringList CLitColumnTreeList::GetDefaultFiles() const {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    QStringList files;
    // An empty folder is skipped, since QDir would take it as the working directory. The files
    // needn't exist; with the name "_BOMDefault" each path ends in "_BOMDefault.vrkTreeConfig".
    for (const QString& folder : {preferences.GetPathFolderUser(), preferences.GetPathFolderBin()})
        if (!folder.isEmpty()) files.append(QDir(folder).filePath(m_Name + EXTENSION.toString()));
    return files;
}

CLitColumnTreeList::List CLitColumnTreeList::GetColumnList() const {
    const auto* const property = Find<ColumnListProperty>(COLUMN_LIST_KEY);
    return property ? property->GetValue() : List();
}

void CLitColumnTreeList::SetColumnList(const List& list) {
    // A new property, since copies of a set may share the old one's entries.
    const auto property = LitMake<ColumnListProperty>(COLUMN_LIST_KEY);
    property->SetFlag(LIT_PROP_ITEMS_FROM_LIST, false);
    property->SetValue(list);
    SetProperty(property);
}

std::vector<CLitColumnTreePropSet*> CLitColumnTreeList::GetColumns() const {
    std::vector<CLitColumnTreePropSet*> columns;
    for (const LitRef<CLitColumnTreePropPropertySet>& entry : GetColumnList())
        if (CLitColumnTreePropSet* const column = entry->GetColumn()) columns.push_back(column);
    return columns;
}

CLitColumnTreePropSet* CLitColumnTreeList::FindColumn(QStringView key, int* index) const {
    const List list = GetColumnList();
    for (std::size_t place = 0; place < list.GetCount(); ++place) {
        CLitColumnTreePropSet* const column = list[place]->GetColumn();
        // Entries without a column are passed over but still count: if entry 0 has none and entry
        // 1 is "Bom.Quantity", the index is 1, although GetColumns puts that column at 0.
        if (!column || column->GetName() != key) continue;
        if (index) *index = int(place);
        return column;
    }
    if (index) *index = -1;
    return nullptr;
}

std::int32_t CLitColumnTreeList::GetColumnWidth(QStringView key) const {
    const CLitColumnTreePropSet* const column = FindColumn(key);
    return column ? column->GetWidth() : 0;
}

void CLitColumnTreeList::SetColumnWidth(QStringView key, std::int32_t width) {
    // Writes into the entry that the list shares, so SetColumnList isn't needed afterwards.
    if (CLitColumnTreePropSet* const column = FindColumn(key)) column->SetWidth(width);
}

bool CLitColumnTreeList::GetColumnCommonRoot(QStringView key) const {
    const CLitColumnTreePropSet* const column = FindColumn(key);
    return column && column->GetCommonRoot();
}
