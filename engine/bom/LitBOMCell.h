#pragma once

#include "Fennix/values/LitColor.h"

#include <QString>

#include <optional>
#include <vector>

class CLitProperty;
class CLitUnitManager;

/// One cell of the bill of materials.
struct CLitBOMCell {
    bool operator==(const CLitBOMCell&) const = default;

    QString m_Text;
    /// Set when the column shows a colour on which all parts of the line agree.
    std::optional<CLitColor> m_Color;
    /// The column's key.
    QString m_Key;
    /// Of a number or a date: by it the cell is sorted instead of its text.
    std::optional<double> m_rank = std::nullopt;
};

using CLitListBOMCell = std::vector<CLitBOMCell>;

/// A property's value in the column with that key; the property may be null.
CLitBOMCell LitMakeBOMCell(const CLitProperty* property, const QString& key,
                           const CLitUnitManager* units);

/// Order of a column's cells for people: empty ones, numbers and dates, texts.
bool LitBOMCellLess(const CLitBOMCell& a, const CLitBOMCell& b);
