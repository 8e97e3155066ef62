#include "Fennix/values/LitWrittenNumber.h"

#include "Fennix/forms/LitXml.h"
#include "Fennix/values/LitUnit.h"

#include <algorithm>
#include <cmath>

double GetWrittenNumber(float value) { return ParseDoubleAnyLocale(FormatExact(value).c_str()); }

QString FormatWrittenNumber(double value, int decimals, char separator) {
    CLitUnit plain;
    plain.m_nPrecision = decimals;
    const QString fixed = plain.FormatConverted(value, false);
    const QString digits = QString::number(value, 'g', std::max(decimals, 1));
    const auto getError = [value](const QString& text) {
        return std::abs(text.toDouble() - value);
    };
    QString text = getError(digits) < getError(fixed) ? digits : fixed;
    return text.replace(u'.', QLatin1Char(separator));
}

bool KeepsWholeNumbers(const CLitUnit& unit) {
    constexpr double TOLERANCE = 1e-9;
    const double factor = unit.GetFactor();
    return std::abs(factor - std::round(factor)) < TOLERANCE * factor;
}
