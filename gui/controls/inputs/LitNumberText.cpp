/*
 * Reads numbers as people type them, with either decimal sign, a ratio or a unit behind.
 * ScanNumber matches the number at the front and hands back the rest; ReadTypedNumber takes that
 * rest for a unit and has it converted; ReadNumberField adds the range and the complaint to the
 * user. Whatever path a value takes, FitToKind rounds it for whole kinds and drops it if it
 * doesn't fit.
 */
#include "gui/controls/inputs/LitNumberText.h"

#include "Fennix/values/LitTypedSigns.h"
#include "Fennix/values/LitWrittenNumber.h"
#include "gui/controls/inputs/LitTypedUnit.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QLineEdit>
#include <QRegularExpression>

#include <cmath>
#include <cstdint>
#include <limits>

namespace {

constexpr int TEXT_ENTER_INTEGER = 61712, TEXT_ENTER_NUMBER = 61713;
constexpr int TEXT_ENTER_INTEGER_BETWEEN = 61714, TEXT_ENTER_NUMBER_BETWEEN = 61715;
constexpr int TEXT_ENTER_POSITIVE_INTEGER = 61719;

// Infinity and NaN fail these comparisons, so ratios such as 1/0 and 0/0 give no number.
template <class Number>
bool FitsInto(double value) {
    return value >= std::numeric_limits<Number>::lowest() &&
           value <= std::numeric_limits<Number>::max();
}

bool Fits(double value, LitNumberKind kind) {
    return kind == LitNumberKind::Real     ? FitsInto<float>(value)
           : kind == LitNumberKind::Signed ? FitsInto<std::int32_t>(value)
           : kind == LitNumberKind::Unsigned
               ? FitsInto<std::uint32_t>(value)
               : FitsInto<std::int32_t>(value) || FitsInto<std::uint32_t>(value);
}

// Rounding comes first, so that 2147483647.4 still fits a signed number. Halves go away from zero:
// 2.5 becomes 3 and -2.5 becomes -3.
std::optional<double> FitToKind(double value, LitNumberKind kind) {
    if (kind != LitNumberKind::Real) value = std::round(value);
    return Fits(value, kind) ? std::optional(value) : std::nullopt;
}

QString GetNumberComplaint(LitNumberKind kind, const std::optional<LitNumberRange>& range) {
    const bool real = kind == LitNumberKind::Real;
    if (range)
        return platform::text(
            real ? TEXT_ENTER_NUMBER_BETWEEN : TEXT_ENTER_INTEGER_BETWEEN,
            {FormatForPeople(range->m_fMin, 'g', 10), FormatForPeople(range->m_fMax, 'g', 10)});
    if (real) return platform::text(TEXT_ENTER_NUMBER);
    return platform::text(kind == LitNumberKind::Signed ? TEXT_ENTER_INTEGER
                                                        : TEXT_ENTER_POSITIVE_INTEGER);
}

} // namespace

std::optional<double> ScanNumber(const QString& typed, LitNumberKind kind, QString* rest) {
    const QString text = WithoutThousands(WithUsualSigns(typed));
    // Digits that go on behind it, as in 1,250,000 or 1 250, belong to another number than that at
    // the front. What may be a group of three digits is no fraction of a whole number.
    static const QRegularExpression whole(
        QStringLiteral(R"(^\s*[-+]?\d+([.,;](?!\d{3}(?!\d))\d*)?(?!\W*\d|[eE][-+]?\d))"));
    // The ratio is part of the match: 3/4 is captured whole and gives 0.75, while in 1/2/3 the
    // digits left over prevent any match.
    static const QRegularExpression real(
        QStringLiteral(R"(^\s*[-+]?(\d+[.,;]?\d*|[.,;]\d+)([eE][-+]?\d+)?(\s*/\s*\d+)?(?!\W*\d))"));
    QString digits = (kind == LitNumberKind::Real ? real : whole).match(text).captured();
    if (rest) *rest = text.mid(digits.size()).trimmed();
    const QStringList ratio = digits.replace(u',', u'.').replace(u';', u'.').split(u'/');
    bool read = false;
    double value = ratio.first().toDouble(&read);
    if (ratio.size() > 1) value /= ratio.last().toDouble();
    return read ? FitToKind(value, kind) : std::nullopt;
}

std::optional<double>
ReadTypedNumber(const QString& text, LitNumberKind kind,
                const std::function<std::optional<double>(double, const QString&)>& convert) {
    QString unit;
    const std::optional<double> number = ScanNumber(text, LitNumberKind::Real, &unit);
    // A unit that can't be converted makes the value empty, which differs from the number and so
    // ends as nothing below.
    const std::optional<double> value = number && !unit.isEmpty() ? convert(*number, unit) : number;
    // Whole numbers are read otherwise: 1,250 may be a thousand.
    if (value == number) return ScanNumber(text, kind);
    // Only the converted value is rounded: if the unit multiplies by 10, a typed 1.4 gives 14, not
    // 10.
    return value ? FitToKind(*value, kind) : std::nullopt;
}

std::optional<double> ReadNumberField(QLineEdit& field, LitNumberKind kind,
                                      const std::optional<LitNumberRange>& range,
                                      const QString& unit, bool report) {
    const std::optional<double> value =
        ReadTypedNumber(field.text(), kind, [&unit](double typed, const QString& typedUnit) {
            return ConvertTypedUnit(typed, typedUnit, unit);
        });
    // Both bounds belong to the range, and a whole number is compared after rounding: 10.4 passes
    // a maximum of 10.
    if (value && (!range || (*value >= range->m_fMin && *value <= range->m_fMax))) return value;
    if (!report) return {};
    platform::ask({.text = GetNumberComplaint(kind, range), .owner = field.window()});
    field.setFocus();
    field.selectAll();
    return {};
}
