#pragma once

#include "gui/controls/sheets/LitPageRow.h"

#include <QString>

#include <cstdint>
#include <map>
#include <vector>

class CLitPropEnum;
class CLitPropertySet;

/// What the grids of settings call the values of enumerations, by the id of the property.
struct LitEnumLabel {
    std::int32_t m_nValue = 0;
    QString m_label;
};
using EnumLabelTable = std::map<std::int32_t, std::vector<LitEnumLabel>>;

/// In the present language.
EnumLabelTable BuildEnumLabelTable();
/// The labels of one enumeration that the table knows, for a list on a page.
LitPageRow::Items GetEnumItems(QStringView key);
/// Replaces the items of every enumeration of the set that the table knows.
void ApplyEnumLabels(const EnumLabelTable& table, const CLitPropertySet& set);
/// False, and the items stay, when the table doesn't know the property.
bool ApplyEnumLabelsToProperty(const EnumLabelTable& table, CLitPropEnum& property);
