#pragma once

#include "Fennix/values/LitColor.h"
#include "platform/Xml.h"

#include <QString>

#include <cmath>
#include <initializer_list>
#include <utility>

/// Texts of an SVG document.
namespace svg {

/// With a point and so many decimals, whatever the locale.
inline QString Number(double value, int decimals = 6) {
    return QString::number(std::isfinite(value) ? value : 0, 'f', decimals);
}

inline QString Millimetres(double value) { return Number(value, 3) + "mm"; }

inline QString Color(const CLitColor& color) {
    return QString::asprintf("#%02x%02x%02x", color.m_nRed, color.m_nGreen, color.m_nBlue);
}

/// Replaces the characters that no XML document may hold.
inline QString Printable(QString text) {
    for (QChar& character : text) {
        const char16_t code = character.unicode();
        if ((code < u' ' && code != u'\t' && code != u'\n' && code != u'\r') || code >= 0xFFFE)
            character = QChar::ReplacementCharacter;
    }
    return text;
}

/// Appends a child element with the attributes in their order.
inline platform::XmlElement Add(const platform::XmlElement& parent, const char* name,
                                std::initializer_list<std::pair<const char*, QString>> attributes) {
    const platform::XmlElement element = parent.appendElement(name);
    for (const auto& [attribute, value] : attributes)
        element.setAttribute(attribute, value);
    return element;
}

} // namespace svg
