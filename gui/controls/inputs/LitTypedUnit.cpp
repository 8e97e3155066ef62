/*
 * Brings typed and shown unit names into one plain form, looks them up among the units of a kind,
 * and converts values between two units. FindTypedUnit walks through the ranges of one kind;
 * ConvertTypedUnit tries it for lengths, angles and times, and handles points itself by way of
 * inches.
 */
#include "gui/controls/inputs/LitTypedUnit.h"

#include <utility>

namespace {

/// What people type for units which are shown by another name. Grad is German for degree.
constexpr std::pair<QStringView, QStringView> UNIT_SIGNS[] = {
    {u"in", u"\""},   {u"inch", u"\""},       {u"ft", u"'"},      {u"foot", u"'"},
    {u"um", u"µm"},   {u"μm", u"µm"},         {u"°", u"deg"},     {u"px", u"pixel"},
    {u"sec", u"s"},   {u"min", u"mn"},        {u"minute", u"mn"}, {u"point", u"pt"},
    {u"zoll", u"\""}, {u"zentimeter", u"cm"}, {u"grad", u"deg"}};

constexpr QStringView POINT = u"pt";
constexpr double POINTS_PER_INCH = 72;

/// Without the dot of an abbreviation and the s of a plural.
QString GetPlainName(const QString& name) {
    // So "mm²" and "mm2" are the same.
    QString plain = name.toLower().replace(u'²', u'2').replace(u'³', u'3');
    if (plain.endsWith(u'.')) plain.chop(1);
    // The dot has gone first, so "pts." becomes "pt". Names of two letters keep their s, or "ms"
    // would turn into "m".
    if (plain.size() > 2 && plain.endsWith(u's')) plain.chop(1);
    return plain;
}

QString GetShownName(const QString& typed, const QString& power = {}) {
    const QString name = GetPlainName(typed);
    // The power is added to both sides: with "2", the typed "ft2" matches "ft" and becomes "'2".
    for (const auto& [sign, shown] : UNIT_SIGNS)
        if (name == sign.toString() + power) return shown.toString() + power;
    return name;
}

} // namespace

std::optional<CLitUnit> FindTypedUnit(CLitUnit unit, const QString& name) {
    // Who sees gradians sees them called Grad.
    if (GetPlainName(name) == GetPlainName(unit.GetAbbreviation())) return unit;
    const QString shown = GetShownName(name, GetPlainName(CLitUnit::GetPowerSuffix(unit.m_nType)));
    // A factor of 0 marks the end of the ranges. Only the range of the copy changes, so the unit
    // found keeps the kind and the other settings of the one passed in.
    for (unit.m_nRange = 0; unit.GetFactorFromSI() != 0; ++unit.m_nRange)
        for (const QString& known : {unit.GetAbbreviation(), unit.GetFullName()})
            if (GetPlainName(known) == shown) return unit;
    return {};
}

std::optional<double> ConvertTypedUnit(double value, const QString& typed, const QString& shown) {
    const QString from = GetShownName(typed), to = GetShownName(shown);
    // Equal names need no lookup, so this also serves units of other kinds.
    if (from == to) return value;
    const QString inch = QStringLiteral("\"");
    // 36 pt are 0.5 inches. The recursion ends after one step, as the case of points on both sides
    // is settled above.
    if (from == POINT) return ConvertTypedUnit(value / POINTS_PER_INCH, inch, shown);
    // The factor may come first because lengths are proportional: 25.4 mm become 1828.8 mm, which
    // are 72 inches, and so 72 pt.
    if (to == POINT) return ConvertTypedUnit(value * POINTS_PER_INCH, typed, inch);
    for (const CLitUnit::Type type :
         {CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_ANGLE, CLitUnit::LIT_UNIT_TIME}) {
        const CLitUnit any(type, 0, 0, '.', CLitUnit::LIT_UNIT_SHORT_NAME, 1);
        const std::optional<CLitUnit> fromUnit = FindTypedUnit(any, from);
        const std::optional<CLitUnit> toUnit = FindTypedUnit(any, to);
        // Both must belong to the same kind; a length and a time never meet here.
        if (fromUnit && toUnit) return toUnit->ConvertValue(fromUnit->ConvertBack(value));
    }
    return {};
}
