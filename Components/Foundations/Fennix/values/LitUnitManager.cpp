/*
 * Keeps one display unit for each of four kinds of quantity as a named property in a property set,
 * and formats numbers with them. The getters and setters all go through unitOf and setUnit, so the
 * set is the one place where a unit is stored. GetUnit chooses among them by kind; GetComputedUnit
 * and FormatFloatProperty build on it. The property set's constructor stores the defaults, so all
 * four units are there before a caller asks.
 */
#include "Fennix/values/LitUnitManager.h"

#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitWrittenNumber.h"

namespace {

const QString kLength = QStringLiteral("Unit.Length");
const QString kAngle = QStringLiteral("Unit.Angle");
const QString kArea = QStringLiteral("Unit.Area");
const QString kVolume = QStringLiteral("Unit.Volume");

// No locale says how many decimals it likes; two is what nearly all systems start with.
constexpr std::int32_t kPrecision = 2;

using UnitProperty = CLitProp<CLitUnit>;

CLitUnit unitOf(const CLitPropertySet& set, const QString& name) {
    const auto* property = set.Find<UnitProperty>(name);
    return property ? property->GetValue() : CLitUnit();
}

// A property found in the set is changed in place, so whoever else holds it sees the new unit. A
// new one gets its value before the set receives it.
void setUnit(CLitPropertySet& set, const QString& name, const CLitUnit& unit) {
    LitRef<UnitProperty> property(set.Find<UnitProperty>(name));
    if (!property) property = LitMake<UnitProperty>(name);
    property->SetValue(unit);
    set.SetProperty(property);
}

} // namespace

CLitUnitManagerPropSet::CLitUnitManagerPropSet() { SetLocaleDefaults(); }

CLitUnit CLitUnitManagerPropSet::GetLengthUnit() const { return unitOf(*this, kLength); }
CLitUnit CLitUnitManagerPropSet::GetAngleUnit() const { return unitOf(*this, kAngle); }
CLitUnit CLitUnitManagerPropSet::GetAreaUnit() const { return unitOf(*this, kArea); }
CLitUnit CLitUnitManagerPropSet::GetVolumeUnit() const { return unitOf(*this, kVolume); }

void CLitUnitManagerPropSet::SetLengthUnit(const CLitUnit& unit) { setUnit(*this, kLength, unit); }
void CLitUnitManagerPropSet::SetAngleUnit(const CLitUnit& unit) { setUnit(*this, kAngle, unit); }
void CLitUnitManagerPropSet::SetAreaUnit(const CLitUnit& unit) { setUnit(*this, kArea, unit); }
void CLitUnitManagerPropSet::SetVolumeUnit(const CLitUnit& unit) { setUnit(*this, kVolume, unit); }

void CLitUnitManagerPropSet::SetLocaleDefaults() {
    // The decimal sign is read once and captured, so the four units are sure to agree on it.
    const auto unit = [separator = GetDecimalSign()](std::int32_t type, std::int32_t range) {
        return CLitUnit(type, range, kPrecision, separator, CLitUnit::LIT_UNIT_SHORT_NAME, 1);
    };
    SetLengthUnit(unit(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_MILLIMETER));
    SetAngleUnit(unit(CLitUnit::LIT_UNIT_ANGLE, 0));
    SetAreaUnit(unit(CLitUnit::LIT_UNIT_AREA, CLitUnit::LIT_UNIT_CENTIMETER));
    SetVolumeUnit(unit(CLitUnit::LIT_UNIT_VOLUME, CLitUnit::LIT_UNIT_CENTIMETER));
}

CLitUnit CLitUnitManager::GetUnit(std::int32_t type) const {
    switch (type) {
    case CLitUnit::LIT_UNIT_LENGTH:
        return GetLengthUnit();
    case CLitUnit::LIT_UNIT_ANGLE:
        return GetAngleUnit();
    case CLitUnit::LIT_UNIT_AREA:
        return GetAreaUnit();
    case CLitUnit::LIT_UNIT_VOLUME:
        return GetVolumeUnit();
    default:
        // Plain numbers stand beside the others.
        CLitUnit plain;
        // Borrows the sign of the length unit, so that a plain number is written like the lengths
        // next to it.
        plain.m_cSeparator = GetLengthUnit().m_cSeparator;
        return plain;
    }
}

CLitUnit CLitUnitManager::GetComputedUnit(std::int32_t type) const {
    CLitUnit unit = GetUnit(type);
    // The unit is a copy, so the stored one keeps its own factor. Only the factor is taken from
    // the length unit; the kind, precision and separator stay those of the requested unit.
    unit.SetRangeLitToSI(GetLengthUnit().GetRangeLitToSI());
    return unit;
}

QString CLitUnitManager::FormatFloatProperty(const CLitProperty* property, bool withName) const {
    // The cast answers null for a null pointer as well as for a property that holds no float, so
    // both end in the empty text.
    const auto* number = dynamic_cast<const CLitPropNumerical<float>*>(property);
    if (!number) return {};
    return GetUnit(number->GetUnitType()).FormatValue(number->GetValue(), withName);
}
