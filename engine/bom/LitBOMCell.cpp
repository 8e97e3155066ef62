/*
 * Makes a cell from a property and sorts the cells of a column. The rank found when the cell is
 * made later decides whether it is compared as a number or as text.
 */
#include "engine/bom/LitBOMCell.h"

#include "engine/document/core/LitPropertyText.h"
#include "Fennix/object/LitNaturalLess.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitVisitNumber.h"

#include <cmath>

static std::optional<double> FindRank(const CLitProperty& property) {
    std::optional<double> rank;
    // Dates rank by milliseconds since the epoch. Choices get no rank, so they sort by their shown
    // text and not by their number.
    if (const auto* const date = dynamic_cast<const CLitProp<QDateTime>*>(&property)) {
        if (date->GetValue().isValid()) rank = double(date->GetValue().toMSecsSinceEpoch());
    } else if (!dynamic_cast<const CLitPropEnum*>(&property)) {
        LitVisitNumber<CLitPropNumerical>(property,
                                          [&rank]<class Plain>(const auto& number, Plain) {
                                              const double value = double(number.GetValue());
                                              // Not-a-number compares as less than nothing, which
                                              // would break the order needed for sorting.
                                              if (!std::isnan(value)) rank = value;
                                          });
    }
    return rank;
}

CLitBOMCell LitMakeBOMCell(const CLitProperty* property, const QString& key,
                           const CLitUnitManager* units) {
    CLitBOMCell cell{GetPropertyDisplayText(property, units), {}, key};
    if (!property) return cell;
    if (const auto* const color = dynamic_cast<const CLitPropColor*>(property))
        cell.m_Color = color->GetValue();
    cell.m_rank = FindRank(*property);
    return cell;
}

// Kinds compare first: empty, then 9, then 10, then "A2", then "A10".
bool LitBOMCellLess(const CLitBOMCell& a, const CLitBOMCell& b) {
    const auto getKind = [](const CLitBOMCell& cell) {
        return cell.m_Text.isEmpty() ? 0 : cell.m_rank ? 1 : 2;
    };
    const int kind = getKind(a);
    if (kind != getKind(b)) return kind < getKind(b);
    return kind == 1 ? *a.m_rank < *b.m_rank : NaturalLess(a.m_Text, b.m_Text);
}
