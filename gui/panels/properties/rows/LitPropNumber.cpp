/*
 * Turns a stored number property into what a row shows, reads typed text back into a shown number,
 * and stores a shown number again. Read, Parse and Write pick the property's actual number type
 * through LitVisitNumber and take the unit from the document, so the three must agree on that
 * unit. Parse changes nothing: its result is a shown value that goes to Write, which converts it
 * back to the stored unit, rounds and clamps it.
 */
#include "gui/panels/properties/rows/LitPropNumber.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitWrittenNumber.h"
#include "gui/controls/inputs/LitTypedUnit.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace {

// Without a document or a unit manager this is a default CLitUnit, so the callers need no case of
// their own for it.
CLitUnit GetShownUnit(std::int32_t type, const CLitVornic* core) {
    return core && core->GetUnitManager() ? core->GetUnitManager()->GetUnit(type) : CLitUnit();
}

/// What stands behind a plain number. So many of it are stored as `m_fStored`.
struct PlainSign {
    QStringView m_sign;
    double m_fTyped = 1, m_fStored = 1;
};

constexpr PlainSign GetPlainSign(LitPlainUnit unit) {
    switch (unit) {
    case LitPlainUnit::None:
        return {};
    case LitPlainUnit::Millimetre:
        return {u"mm"};
    case LitPlainUnit::Point:
        return {u"pt"};
    case LitPlainUnit::Pixel:
        return {u"px"};
    case LitPlainUnit::Degree:
        return {u"deg"};
    case LitPlainUnit::Radian:
        return {u"rad"};
    case LitPlainUnit::Percent:
        return {u"%"};
    case LitPlainUnit::Share:
        return {u"%", 100, 1};
    // 100 typed stand for 255 stored: 50 % becomes 50 * 255 / 100 = 127.5, which Write rounds to
    // 128 for a whole-number type.
    case LitPlainUnit::ByteShare:
        return {u"%", 100, 255};
    }
    return {};
}

// For numbers without a document unit. The typed unit is first converted to the property's own
// sign, then scaled to the stored number.
std::optional<double> ReadPlain(double value, const QString& typedUnit, LitPlainUnit unit) {
    const auto [sign, typed, stored] = GetPlainSign(unit);
    const std::optional<double> read = ConvertTypedUnit(value, typedUnit, sign.toString());
    return read ? std::optional(*read * stored / typed) : std::nullopt;
}

std::optional<double> ReadQuantity(double value, const QString& typedUnit, const CLitUnit& shown) {
    const std::optional<CLitUnit> unit = FindTypedUnit(shown, typedUnit);
    if (!unit) return {};
    // In the shown unit itself the number stays exactly as typed. Otherwise it goes through the
    // stored value: 25 mm are converted back to it, then on to 2.5 cm.
    return unit->m_nRange == shown.m_nRange ? value : shown.ConvertValue(unit->ConvertBack(value));
}

} // namespace

std::optional<LitPropNumber> LitPropNumber::Read(const CLitProperty& property,
                                                 const CLitVornic* core) {
    std::optional<LitPropNumber> result;
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(const auto& number, Plain) {
        const CLitUnit unit = GetShownUnit(number.GetUnitType(), core);
        // An integer type alone isn't enough: in a unit that doesn't keep whole numbers, a stored
        // integer may be shown with a fraction.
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
            show(number.GetValue()), {},  isWhole, isNamed ? unit.GetAbbreviation() : QString(),
            number.IsLimited(),      unit};
        // Equal bounds without a limit mean that there is no range, and FindRowBuilder then
        // chooses a plain edit row instead of a slider.
        if (number.IsLimited() || number.GetMaximum() > number.GetMinimum())
            result->m_range = {show(number.GetMinimum()), show(number.GetMaximum())};
    });
    return result;
}

std::optional<double> LitPropNumber::Parse(const QString& typed, const CLitProperty& property,
                                           const CLitVornic* core) {
    std::optional<double> value;
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(const auto& number, Plain) {
        const CLitUnit shown = GetShownUnit(number.GetUnitType(), core);
        const bool isWhole = std::is_integral_v<Plain> && KeepsWholeNumbers(shown);
        value = ReadTypedNumber(typed, isWhole ? LitNumberKind::Whole : LitNumberKind::Real,
                                [&](double typedValue, const QString& unit) {
                                    return shown.m_nType == CLitUnit::LIT_UNIT_NONE
                                               ? ReadPlain(typedValue, unit, number.GetPlainUnit())
                                               : ReadQuantity(typedValue, unit, shown);
                                });
    });
    return value;
}

void LitPropNumber::Write(CLitProperty& property, double shown, const CLitVornic* core) {
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(auto& number, Plain) {
        using Limits = std::numeric_limits<Plain>;
        double stored = GetShownUnit(number.GetUnitType(), core).ConvertBack(shown);
        // The cast below cuts off the fraction, so 2.9999 left by a unit conversion would be
        // stored as 2.
        if (std::is_integral_v<Plain>) stored = std::round(stored);
        // Clamped before the cast, because converting a double that an integer type can't hold is
        // undefined. For an unsigned 8-bit type 300 becomes 255.
        number.SetValue(Plain(std::clamp(stored, double(Limits::lowest()), double(Limits::max()))));
    });
}
