#include "engine/bom/LitBOMCell.h"

#include "engine/document/core/LitPropertyText.h"
#include "Fennix/object/LitNaturalLess.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitVisitNumber.h"

static bool IsNegative(const CLitBOMCell& cell) {
    return cell.m_bNumber && cell.m_Text.startsWith(u'-');
}

CLitBOMCell LitMakeBOMCell(const CLitProperty* property, const QString& key,
                           const CLitUnitManager* units) {
    CLitBOMCell cell{GetPropertyDisplayText(property, units), {}, key};
    if (!property) return cell;
    if (const auto* const color = dynamic_cast<const CLitPropColor*>(property))
        cell.m_Color = color->GetValue();
    if (!dynamic_cast<const CLitPropEnum*>(property))
        LitVisitNumber<CLitPropNumerical>(*property,
                                          [&](const auto&, auto) { cell.m_bNumber = true; });
    return cell;
}

bool LitBOMCellLess(const CLitBOMCell& a, const CLitBOMCell& b) {
    const bool isNegative = IsNegative(a);
    if (isNegative != IsNegative(b)) return isNegative ? !b.m_Text.isEmpty() : a.m_Text.isEmpty();
    if (!isNegative) return NaturalLess(a.m_Text, b.m_Text);
    return NaturalLess(QStringView(b.m_Text).sliced(1), QStringView(a.m_Text).sliced(1));
}
