/*
 * Converts between numbers and the text that people type, read and copy, mostly by settling which
 * sign parts the decimals. GetDecimalSign supplies the desktop's sign to FormatForPeople and
 * GetCopiedNumber, while FormatWrittenNumber takes its sign from the caller. WithoutThousands and
 * GetCopiedNumber change only the number at the front of a text.
 */
#include "Fennix/values/LitWrittenNumber.h"

#include "Fennix/forms/LitXml.h"
#include "Fennix/values/LitUnit.h"

#include <QLocale>
#include <QRegularExpression>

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

char GetDecimalSign() {
    const QString sign = QLocale().decimalPoint();
    return sign.size() == 1 && sign[0].unicode() < 128 ? char(sign[0].unicode()) : '.';
}

QString FormatForPeople(double value, char format, int precision) {
    return QString::number(value, format, precision).replace(u'.', QLatin1Char(GetDecimalSign()));
}

QString GetCopiedNumber(QString shown) {
    // A date has several such signs.
    static const QRegularExpression s_fraction(
        QStringLiteral(R"(^(-?\d*)[.,;](?=\d+(?![\d.,;])))"));
    return shown.replace(s_fraction, QStringLiteral("\\1") + QLatin1Char(GetDecimalSign()));
}

QString WithoutThousands(const QString& text) {
    static const QRegularExpression s_thousands(
        QStringLiteral(R"(^\s*[-+]?[1-9]\d{0,2}([.,])\d{3}(?:\1\d{3})*(?=(?!\1)[.,]\d))"));
    const QRegularExpressionMatch found = s_thousands.match(text);
    // For 1.250,50 the match is 1.250 and its first group the point, which leaves 1250 and then
    // ,50. Without a match the captured part is empty and the text comes back unchanged.
    return found.captured().remove(found.captured(1)) + text.mid(found.capturedLength());
}

bool KeepsWholeNumbers(const CLitUnit& unit) {
    constexpr double TOLERANCE = 1e-9;
    const double factor = unit.GetFactor();
    // The tolerance grows with the factor. A factor of 0.1 rounds to 0 and fails, as does 25.4.
    return std::abs(factor - std::round(factor)) < TOLERANCE * factor;
}
