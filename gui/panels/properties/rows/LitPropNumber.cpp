#include "gui/panels/properties/rows/LitPropNumber.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "Fennix/forms/LitSheetWidth.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitWrittenNumber.h"
#include "gui/controls/inputs/LitTypedUnit.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace {

CLitUnit GetShownUnit(std::int32_t type, const CLitVornic* core) {
    return core && core->GetUnitManager() ? core->GetUnitManager()->GetUnit(type) : CLitUnit();
}

/// Of lengths on the sheet; empty for other numbers that are stored without a unit.
QString GetSheetUnit(const CLitProperty& property) {
    if (property.GetName() == u"Text.Height") return QStringLiteral("pt");
    return LitIsSheetWidth(property.GetNameID()) ? QStringLiteral("mm") : QString();
}

/// Numbers that are stored without a unit may stand for angles, shares or dots on the screen.
/// Nothing when the sign behind such a number says something else than what is stored. The maximum
/// is 0 where nothing is known about it.
std::optional<double> ReadPlain(double value, const QString& sign, double maximum) {
    constexpr double PERCENT = 100, BYTE = 255;
    constexpr double RIGHT_ANGLE = 90;
    const auto is = [&sign](QStringView known) {
        return sign.compare(known, Qt::CaseInsensitive) == 0;
    };
    if (is(u"px")) return value;
    const bool isShare = maximum == 1 || maximum == PERCENT || maximum == BYTE;
    if (is(u"%")) return isShare ? std::optional(value * maximum / PERCENT) : std::nullopt;
    const bool isAngle = is(u"°") || is(u"deg") || is(u"degrees");
    // Radians have a smaller range.
    return isAngle && (maximum == 0 || maximum >= RIGHT_ANGLE) ? std::optional(value)
                                                               : std::nullopt;
}

} // namespace

std::optional<LitPropNumber> LitPropNumber::Read(const CLitProperty& property,
                                                 const CLitVornic* core) {
    std::optional<LitPropNumber> result;
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(const auto& number, Plain) {
        const CLitUnit unit = GetShownUnit(number.GetUnitType(), core);
        const bool isWhole = std::is_integral_v<Plain> && KeepsWholeNumbers(unit);
        const auto show = [&](Plain stored) {
            const double shown = unit.ConvertValue(double(stored));
            if constexpr (std::is_integral_v<Plain>)
                return isWhole ? std::round(shown) : shown;
            else
                return GetWrittenNumber(Plain(shown));
        };
        const bool isNamed =
            unit.m_nType == CLitUnit::LIT_UNIT_AREA || unit.m_nType == CLitUnit::LIT_UNIT_VOLUME;
        result = LitPropNumber{
            show(number.GetValue()), {}, isWhole, isNamed ? unit.GetAbbreviation() : QString()};
        if (number.IsLimited())
            result->m_range = {show(number.GetMinimum()), show(number.GetMaximum())};
    });
    return result;
}

std::optional<double> LitPropNumber::Parse(const QString& typed, const CLitProperty& property,
                                           const CLitVornic* core) {
    QString unitName;
    std::optional<double> value = ScanNumber(typed, LitNumberKind::Real, &unitName);
    if (!value) return {};
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(const auto& number, Plain) {
        const CLitUnit shown = GetShownUnit(number.GetUnitType(), core);
        if (!unitName.isEmpty() && shown.m_nType == CLitUnit::LIT_UNIT_NONE) {
            const QString unit = GetSheetUnit(property);
            const bool isPercent = property.GetLabel().contains(u'%');
            value = unit.isEmpty()
                        ? ReadPlain(*value, unitName, isPercent ? 100 : double(number.GetMaximum()))
                        : ConvertTypedUnit(*value, unitName, unit);
        } else if (!unitName.isEmpty()) {
            const std::optional<CLitUnit> unit = FindTypedUnit(shown, unitName);
            if (!unit)
                value.reset();
            else if (unit->m_nRange != shown.m_nRange)
                value = shown.ConvertValue(unit->ConvertBack(*value));
        }
        if (!value || !std::is_integral_v<Plain> || !KeepsWholeNumbers(shown)) return;
        value = DropFraction(*value);
    });
    return value;
}

void LitPropNumber::Write(CLitProperty& property, double shown, const CLitVornic* core) {
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(auto& number, Plain) {
        using Limits = std::numeric_limits<Plain>;
        double stored = GetShownUnit(number.GetUnitType(), core).ConvertBack(shown);
        if (std::is_integral_v<Plain>) stored = std::round(stored);
        number.SetValue(Plain(std::clamp(stored, double(Limits::lowest()), double(Limits::max()))));
    });
}
