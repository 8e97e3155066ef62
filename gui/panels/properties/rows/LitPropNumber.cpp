#include "gui/panels/properties/rows/LitPropNumber.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>
#include <utility>

namespace {

CLitUnit GetShownUnit(std::int32_t type, const CLitVornic* core) {
    return core && core->GetUnitManager() ? core->GetUnitManager()->GetUnit(type) : CLitUnit();
}

/// Signs that people type for units whose abbreviation is another.
constexpr std::pair<QStringView, QStringView> UNIT_SIGNS[] = {
    {u"in", u"\""}, {u"ft", u"'"}, {u"um", u"µm"}, {u"μm", u"µm"}, {u"°", u"Deg"}};

/// Numbers that are stored without a unit may stand for angles, shares or dots on the screen.
/// Nothing when the sign behind such a number says something else than what is stored.
std::optional<double> ReadPlain(double value, const QString& sign, std::optional<double> maximum) {
    constexpr double BYTE = 255;
    constexpr double RIGHT_ANGLE = 90;
    const auto is = [&sign](QStringView known) {
        return sign.compare(known, Qt::CaseInsensitive) == 0;
    };
    if (is(u"px")) return value;
    if (is(u"%")) return maximum == 1 || maximum == BYTE ? value * *maximum / 100 : value;
    const bool isAngle = is(u"°") || is(u"deg") || is(u"degrees");
    // Radians have a smaller range.
    return isAngle && (!maximum || *maximum >= RIGHT_ANGLE) ? std::optional(value) : std::nullopt;
}

/// The unit of the same kind that a person means by this abbreviation or name.
std::optional<CLitUnit> FindUnit(CLitUnit unit, QString name) {
    const auto plain = [](QString text) { return text.replace(u'²', u'2').replace(u'³', u'3'); };
    const QString power = plain(CLitUnit::GetPowerSuffix(unit.m_nType));
    name = plain(name);
    for (const auto& [sign, abbreviation] : UNIT_SIGNS)
        if (name.compare(sign.toString() + power, Qt::CaseInsensitive) == 0)
            name = abbreviation.toString() + power;
    for (unit.m_nRange = 0; unit.GetFactorFromSI() != 0; ++unit.m_nRange)
        for (const QString& known : {unit.GetAbbreviation(), unit.GetFullName()})
            if (plain(known).compare(name, Qt::CaseInsensitive) == 0) return unit;
    return {};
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
            value = ReadPlain(*value, unitName,
                              number.IsLimited() ? std::optional(double(number.GetMaximum()))
                                                 : std::nullopt);
        } else if (!unitName.isEmpty()) {
            const std::optional<CLitUnit> unit = FindUnit(shown, unitName);
            if (!unit)
                value.reset();
            else if (unit->m_nRange != shown.m_nRange)
                value = shown.ConvertValue(unit->ConvertBack(*value));
        }
        if (!value || !std::is_integral_v<Plain> || !KeepsWholeNumbers(shown)) return;
        // A conversion may end just below the whole number that is meant.
        constexpr double TOLERANCE = 1e-6;
        const double whole = std::round(*value);
        value = std::abs(*value - whole) < TOLERANCE ? whole : std::trunc(*value);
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
