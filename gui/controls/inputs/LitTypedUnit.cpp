#include "gui/controls/inputs/LitTypedUnit.h"

#include <utility>

namespace {

/// Signs that people type for units which are shown by another.
constexpr std::pair<QStringView, QStringView> UNIT_SIGNS[] = {{u"in", u"\""}, {u"ft", u"'"},
                                                              {u"um", u"µm"}, {u"μm", u"µm"},
                                                              {u"°", u"Deg"}, {u"px", u"Pixels"}};

constexpr QStringView POINT = u"pt";
constexpr double POINTS_PER_INCH = 72;

bool IsSameName(QStringView one, QStringView other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

QString GetShownName(const QString& typed, const QString& power = {}) {
    for (const auto& [sign, shown] : UNIT_SIGNS)
        if (IsSameName(typed, sign.toString() + power)) return shown.toString() + power;
    return typed;
}

} // namespace

std::optional<CLitUnit> FindTypedUnit(CLitUnit unit, const QString& name) {
    const auto plain = [](QString text) { return text.replace(u'²', u'2').replace(u'³', u'3'); };
    const QString shown = GetShownName(plain(name), plain(CLitUnit::GetPowerSuffix(unit.m_nType)));
    for (unit.m_nRange = 0; unit.GetFactorFromSI() != 0; ++unit.m_nRange)
        for (const QString& known : {unit.GetAbbreviation(), unit.GetFullName()})
            if (IsSameName(plain(known), shown)) return unit;
    return {};
}

std::optional<double> ConvertTypedUnit(double value, const QString& typed, const QString& shown) {
    if (IsSameName(GetShownName(typed), shown)) return value;
    const QString inch = QStringLiteral("\"");
    if (IsSameName(typed, POINT)) return ConvertTypedUnit(value / POINTS_PER_INCH, inch, shown);
    if (IsSameName(shown, POINT)) return ConvertTypedUnit(value * POINTS_PER_INCH, typed, inch);
    for (const CLitUnit::Type type : {CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_ANGLE}) {
        const CLitUnit any(type, 0, 0, '.', CLitUnit::LIT_UNIT_SHORT_NAME, 1);
        const std::optional<CLitUnit> from = FindTypedUnit(any, typed);
        const std::optional<CLitUnit> to = FindTypedUnit(any, shown);
        if (from && to) return to->ConvertValue(from->ConvertBack(value));
    }
    return {};
}
