#include "Fennix/LitXml.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cstdlib>
#include <limits>

namespace {

bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

std::string_view withoutBlanks(std::string_view text) {
    text.remove_prefix(std::find_if_not(text.begin(), text.end(), isBlank) - text.begin());
    return text;
}

double parseReal(std::string_view text) {
    std::string withPoint;
    if (text.find(',') != text.npos) {
        withPoint = text;
        std::replace(withPoint.begin(), withPoint.end(), ',', '.');
        text = withPoint;
    }
    text = withoutBlanks(text);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc::result_out_of_range) return value;
    // Too large or too small: only strtod says which.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(std::string(text.data(), end).c_str(), nullptr, plain);
}

template <class... Format>
std::string formatted(Format... format) {
    char text[344];
    return {text, std::to_chars(text, text + sizeof text, format...).ptr};
}

} // namespace

void XmlSetAttribute(const platform::XmlElement& element, const platform::XmlText& name,
                     std::int32_t value) {
    element.setAttribute(name, FormatInteger(value));
}

std::int32_t XmlGetIntAttribute(const platform::XmlElement& element,
                                const platform::XmlText& name) {
    const char* text = element.rawAttribute(name);
    return text ? ParseInteger(std::string_view(text)) : 0;
}

float ParseFloatAnyLocale(std::string_view text) { return float(parseReal(text)); }
float ParseFloatAnyLocale(const QString& text) { return float(parseReal(text.toStdString())); }
double ParseDoubleAnyLocale(std::string_view text) { return parseReal(text); }
double ParseDoubleAnyLocale(const QString& text) { return parseReal(text.toStdString()); }

std::int32_t ParseInteger(std::string_view text) {
    text = withoutBlanks(text);
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    constexpr std::int64_t highest = std::numeric_limits<std::int32_t>::max();
    std::int64_t value = 0;
    for (const char c : text) {
        if (c < '0' || c > '9') break;
        value = std::min(value * 10 + (c - '0'), highest + 1);
    }
    return std::int32_t(isNegative ? -value : std::min(value, highest));
}

std::int32_t ParseInteger(const QString& text) { return ParseInteger(text.toStdString()); }

std::string FormatInteger(std::int32_t value) { return formatted(value); }
std::string FormatGeneral(double value, int digits) {
    return formatted(value, std::chars_format::general, digits);
}
std::string FormatFixed(double value, int decimals) {
    return formatted(value, std::chars_format::fixed, decimals);
}
