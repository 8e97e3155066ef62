/*
 * Converts numbers to and from text without regard to the user's locale, and gives integer
 * attributes of XML elements their text. Reading a real number tries a quick way with integer
 * arithmetic first and falls back on the library for long numbers, exponents and texts without
 * digits. Writing goes through one small template around to_chars. The writer with six decimals
 * reads its own result back to see whether it lost something.
 */
#include "Fennix/forms/LitXml.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <limits>

namespace {

const char* skipBlanks(const char* text) {
    while (*text == ' ' || (*text >= '\t' && *text <= '\r'))
        ++text;
    return text;
}

bool isDigit(char c) { return c >= '0' && c <= '9'; }

/// Rounded once: by way of double, some floats would come back as their neighbours.
template <class Real>
Real parseAnyReal(const char* text) {
    // Declared out here because text may point into it until the end of the function.
    std::string withPoint;
    if (std::strchr(text, ',')) {
        withPoint = text;
        std::replace(withPoint.begin(), withPoint.end(), ',', '.');
        text = withPoint.c_str();
    }
    // from_chars takes a minus sign but no plus sign.
    if (*text == '+') ++text;
    Real value = 0;
    const auto [end, error] = std::from_chars(text, text + std::strlen(text), value);
    // For a text that is no number from_chars leaves value untouched, which gives the 0 set above.
    if (error != std::errc::result_out_of_range) return value;
    // Too large or too small: only strtod says which.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    // As a double, 1e400 becomes infinity and 1e-400 becomes 0. The locale is made once and kept.
    return Real(strtod_l(text, nullptr, plain));
}

template <class Real>
Real parseReal(const char* text) {
    text = skipBlanks(text);
    const char* at = text;
    const bool isNegative = *at == '-';
    if (isNegative || *at == '+') ++at;
    std::uint64_t number = 0;
    const char* const first = at;
    // A very long number may wrap around here, which is harmless for an unsigned type: the count
    // of digits sends it to parseAnyReal below.
    for (; isDigit(*at); ++at)
        number = number * 10 + std::uint64_t(*at - '0');
    std::ptrdiff_t digits = at - first;
    std::ptrdiff_t decimals = 0;
    if (*at == '.' || *at == ',') {
        const char* const point = at++;
        for (; isDigit(*at); ++at)
            number = number * 10 + std::uint64_t(*at - '0');
        decimals = at - point - 1;
        digits += decimals;
    }
    // So many digits are exact in a double, and so is the power of ten: one division rounds once.
    constexpr double powers[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    // At most 15 digits pass, leading zeros included, so decimals stays within the table. For
    // "-12,5" number is 125 and decimals is 1, which gives 12.5 and then -12.5.
    if (digits == 0 || digits >= std::ssize(powers) || *at == 'e' || *at == 'E')
        return parseAnyReal<Real>(text);
    const double value = double(number) / powers[decimals];
    return Real(isNegative ? -value : value);
}

template <class... Format>
std::string formatted(Format... format) {
    // The longest double has 309 digits before the point; with sign and point, that leaves room
    // for 33 decimals.
    char text[344];
    return {text, std::to_chars(text, text + sizeof text, format...).ptr};
}

template <class Real>
std::string formattedDecimals(Real value) {
    // 0.5 stays "0.500000", but 1e-7 would become "0.000000" and read back as 0, so it is written
    // as "1e-07".
    const std::string text = FormatFixed(value, 6);
    return parseReal<Real>(text.c_str()) == value ? text : FormatExact(value);
}

} // namespace

void XmlSetAttribute(const platform::XmlElement& element, const platform::XmlText& name,
                     std::int32_t value) {
    element.setAttribute(name, FormatInteger(value));
}

std::int32_t XmlGetIntAttribute(const platform::XmlElement& element,
                                const platform::XmlText& name) {
    const char* text = element.rawAttribute(name);
    return text ? ParseInteger(text) : 0;
}

float ParseFloatAnyLocale(const char* text) { return parseReal<float>(text); }
float ParseFloatAnyLocale(const QString& text) {
    return ParseFloatAnyLocale(text.toUtf8().constData());
}
double ParseDoubleAnyLocale(const char* text) { return parseReal<double>(text); }
double ParseDoubleAnyLocale(const QString& text) {
    return ParseDoubleAnyLocale(text.toUtf8().constData());
}

std::int32_t ParseInteger(const char* text) {
    text = skipBlanks(text);
    const bool isNegative = *text == '-';
    if (isNegative || *text == '+') ++text;
    constexpr std::int64_t highest = std::numeric_limits<std::int32_t>::max();
    std::int64_t value = 0;
    // Held at 2147483648, one above the highest, so that value can't overflow and the lowest
    // negative number can still be reached. A positive number loses that one below.
    for (; isDigit(*text); ++text)
        value = std::min(value * 10 + (*text - '0'), highest + 1);
    return std::int32_t(isNegative ? -value : std::min(value, highest));
}

std::int32_t ParseInteger(const QString& text) { return ParseInteger(text.toUtf8().constData()); }

std::string FormatInteger(std::int32_t value) { return formatted(value); }
std::string FormatFixed(double value, int decimals) {
    return formatted(value, std::chars_format::fixed, decimals);
}
std::string FormatExact(float value) {
    const float size = std::fabs(value);
    // Within these bounds the number has no exponent: 2500000 is written in full, 12500000 as
    // "1.25e+07". The double's version leaves the choice to to_chars, which takes the shorter
    // form.
    const bool isPlain = size == 0 || (size >= 1e-4f && size < 1e7f);
    return formatted(value, isPlain ? std::chars_format::fixed : std::chars_format::scientific);
}
std::string FormatExact(double value) { return formatted(value); }
std::string FormatDecimals(float value) { return formattedDecimals(value); }
std::string FormatDecimals(double value) { return formattedDecimals(value); }
